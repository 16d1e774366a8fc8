#include "vyn/application/presentation/serving/play_file.h"

#include "core/base/notify_sink.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_links.h"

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
        // Its show is ending just now, and may ask whether to keep what was drawn.
        QMetaObject::invokeMethod(qApp, [presentation = std::exchange(m_presentation, nullptr)] {
            if (KVPresentation *shown = presentation.get(); shown && !shown->IsDestroyed())
                changeAfterDialogs(shown, [shown] { leave(shown); });
        }, Qt::QueuedConnection);
        deleteLater();
        return true;
    }

private:
    static void leave(KVPresentation *presentation)
    {
        if (presentation->isSaved())
            presentation->Close(VARIANT_FALSE);
        else if (!presentation->documentWindows()->GetCount())
            presentation->NewWindow(nullptr); // for people to save what they keep
    }

    tv_stdptr<KVPresentation> m_presentation;
};

/// From 1; 0 when there is no such slide. By now it may stand elsewhere.
int numberOfPlace(IPresentation *presentation, const QString &place)
{
    if (!place.contains(QLatin1Char(',')))
        return place.toInt();
    const int linked = slideOfLink(presentation, 0, place);
    ISlides *slides = presentation->slides();
    if (linked >= 0 && numberOf(slides->item(linked)) == place.section(QLatin1Char(','), 0, 0).toInt())
        return linked + 1;
    const QString title = place.section(QLatin1Char(','), 2);
    for (int i = 0; ISlide *slide = title.isEmpty() ? nullptr : slides->item(i); ++i) {
        if (getSlideTitleText(slide) == title)
            return i + 1;
    }
    return linked + 1;
}

/// closes: nobody else has it open.
HRESULT play(KVPresentation *presentation, const QString &place, bool closes)
{
    const HRESULT result = presentation->StartSlideShow(qMax(0, numberOfPlace(presentation->coreDocument(), place)));
    vynoldapi::SlideShowWindow *show = presentation->showWindows()->activeWindow();
    if (!closes)
        return result;
    if (result == S_OK && show)
        new ClosesAfterShow(presentation, show);
    else
        presentation->Close(VARIANT_FALSE);
    return result;
}

}

HRESULT playFile(const QString &path, const QString &place)
{
    KVPresentations *all = KVApplication::getInstance()->presentations();
    if (const tv_stdptr<KVPresentation> open(all->findByPath(path)); open)
        return play(open.get(), place, false);
    VynOpenArgs arguments;
    arguments.readOnly = true;
    arguments.withWindow = false;
    if (isConverted(formatOfPath(path))) {
        // Another program needs seconds for it, and the present show goes on meanwhile.
        all->startOpening(path, arguments, [place](KVPresentation *opened) {
            if (opened)
                play(opened, place, true);
        });
        return S_OK;
    }
    tv_stdptr<KVPresentation> presentation;
    const HRESULT hr = all->openFile(path, arguments, presentation.put());
    return FAILED(hr) || !presentation ? (FAILED(hr) ? hr : E_FAIL) : play(presentation.get(), place, true);
}
