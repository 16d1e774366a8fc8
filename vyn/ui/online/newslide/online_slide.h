#pragma once
// Ready-made slides of services, on their way into a presentation.
#include "core/runtime/downloads.h"
#include "vyn/ui/online/newslide/template_store.h"

#include <QPointer>

class ZDownloadWindow;

/// The first slide of the file behind the selected ones, as one undo step.
HRESULT applyDownloadedSlides(const QString &file, const QString &password, KTemplateStore::Design design);

/// One slide. Goes with the presentation, and by itself when it is done or given up.
class KInsertOnlineSlide : public QObject {
    Q_OBJECT
public:
    KInsertOnlineSlide(KVPresentation *presentation, const SlideTemplate &slide, KTemplateStore::Design design);
    ~KInsertOnlineSlide() override;
    /// showsWindow: people see how far it is, and can try again. False when the file has no name that we take.
    bool startInsert(bool showsWindow);

Q_SIGNALS:
    void downloadSuccess();
    void downloadFailure(const ZDownloadErrorInfo &error);
    void success();
    void failure(HRESULT hr);

private:
    void download();
    void fetchFonts();
    void onDownloadSuccess(const QString &file);
    void onDownloadFailure(const ZDownloadErrorInfo &error);

    KVPresentation *const m_presentation;
    const SlideTemplate m_slide;
    const KTemplateStore::Design m_design;
    QPointer<ZDownloadWindow> m_window;
};
