#include "vyn/application/presentation/serving/play_file.h"

#include "core/base/notify_sink.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/show/slide_show_windows.h"

#include <QCoreApplication>

using zbase::tv_stdptr;

namespace {

/// Closes a presentation that was opened only for its show.
class ClosesAfterShow : public QObject, public KxWindowCoreNotify {
public:
    ClosesAfterShow(KVPresentation *presentation, IKWindow *show)
        : KxWindowCoreNotify(show, this)
        , m_presentation(presentation)
    {
    }

protected:
    bool destroyNotify(zavNotify *) override
    {
        // Its show is ending just now.
        QMetaObject::invokeMethod(qApp, [presentation = std::exchange(m_presentation, nullptr)] {
            if (presentation && presentation->isSaved()) // else somebody has found it and works on it
                presentation->Close(VARIANT_FALSE);
        }, Qt::QueuedConnection);
        deleteLater();
        return true;
    }

private:
    tv_stdptr<KVPresentation> m_presentation;
};

}

HRESULT playFile(const QString &path, int firstSlide)
{
    KVPresentations *all = KVApplication::getInstance()->presentations();
    tv_stdptr<KVPresentation> presentation(all->findByPath(path));
    const bool isOpen = bool(presentation);
    if (!isOpen) {
        VynOpenArgs arguments;
        arguments.readOnly = true;
        arguments.withWindow = false;
        const HRESULT hr = all->openFile(path, arguments, presentation.put());
        if (FAILED(hr) || !presentation)
            return FAILED(hr) ? hr : E_FAIL;
    }
    const HRESULT result = presentation->StartSlideShow(qMax(0, firstSlide));
    vynoldapi::SlideShowWindow *show = presentation->showWindows()->activeWindow();
    if (isOpen)
        return result;
    if (result == S_OK && show)
        new ClosesAfterShow(presentation.get(), show);
    else
        presentation->Close(VARIANT_FALSE);
    return result;
}
