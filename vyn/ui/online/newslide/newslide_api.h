#pragma once
// What a page that offers slides can have the program do.
#include "core/app/view/web_view.h"
#include "core/runtime/services.h"

#include <QElapsedTimer>
#include <QPointer>

class KInsertOnlineSlide;
class KxNewSlideWebGalleryView;
struct ISlide;
struct SlideTemplate;

class KxNewSlideJsApi {
public:
    explicit KxNewSlideJsApi(KxNewSlideWebGalleryView *view) : m_view(view) { }
    QHash<QString, KxWebViewContainer::Method> methods();
    /// People see the page from now on.
    void setShowTime() { m_shown.start(); }

private:
    void insertOnlineSlide(const QJsonObject &arguments);
    void insertLocalSlide(const QJsonObject &arguments);
    void uploadTimeInfo(const QJsonObject &arguments);

    KxNewSlideWebGalleryView *const m_view;
    QElapsedTimer m_shown;
    QPointer<KInsertOnlineSlide> m_insert; ///< the last one
};

/// The slide that the active window works with; null without one.
ISlide *getCurrentSlide();
/// Of what the page calls "data": the first file that it lists.
SlideTemplate offeredSlide(const QJsonObject &data);
/// What the log says of a download that the page asked for; seconds: how long it took.
ZDcInfoC::Fields resourceDownload(const QJsonObject &request, qint64 start, qint64 seconds, const ZDownloadErrorInfo &error);
