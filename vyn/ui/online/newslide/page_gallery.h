#pragma once
#include "core/app/view/web_view.h"
#include "vyn/ui/online/newslide/presentation_info.h"

#include <QDialog>
#include <QElapsedTimer>

struct SlideTemplate;

/// The page of a service that offers slides, beside the work. Its address is the setting "slidesPage"; slides that it hands
/// over come from the service "slides".
class KxNewSlideWebGalleryView : public QDialog {
    Q_OBJECT
public:
    static bool isAvailable();
    /// Shows the one there is.
    static void open(QWidget *parent);

    /// What the page can call, see the names.
    QHash<QString, KxWebViewContainer::Method> methods();

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    explicit KxNewSlideWebGalleryView(QWidget *parent);
    /// Calls a function of the page, if it has that.
    void notify(const QString &function, const QJsonValue &argument = {});
    QJsonValue insertOnlineSlide(const QJsonObject &arguments);

    KxWebViewContainer *m_page;
    QElapsedTimer m_shown;
};

/// Of what the page calls "data": the first file that it lists.
SlideTemplate offeredSlide(const QJsonObject &data);
