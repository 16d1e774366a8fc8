#include "vyn/application/presentation/serving/play_file.h"

#include "core/base/notify_sink.h"
#include "vyn/api/interfaces/player.h"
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

#include <algorithm>

using vynoldapi::SlideShowWindow;
using zbase::tv_stdptr;

namespace {

/// A show that a link began.
class FollowedShow : public QObject, public KxWindowCoreNotify {
public:
    /// from: has the link. closes: the presentation was opened for it alone.
    FollowedShow(KVPresentation *presentation, SlideShowWindow *show, SlideShowWindow *from, bool closes)
        : KxWindowCoreNotify(show, this)
        , m_show(show)
        , m_first(firstBefore(from))
        , m_presentation(closes ? presentation : nullptr)
    {
        s_running.push_back(this);
    }

    /// The last one first. Other talks may run beside them.
    static std::vector<tv_stdptr<SlideShowWindow>> showsSince(SlideShowWindow *earlier)
    {
        std::vector<tv_stdptr<SlideShowWindow>> shows;
        for (auto own = s_running.rbegin(); own != s_running.rend() && (*own)->m_show != earlier; ++own) {
            if ((*own)->m_first == firstBefore(earlier))
                shows.emplace_back((*own)->m_show);
        }
        return shows;
    }

protected:
    bool destroyNotify(zavNotify *) override
    {
        s_running.erase(std::remove(s_running.begin(), s_running.end(), this), s_running.end());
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

    /// The show that people began themselves.
    static const SlideShowWindow *firstBefore(const SlideShowWindow *show)
    {
        const auto own = std::find_if(s_running.begin(), s_running.end(), [show](const FollowedShow *each) { return each->m_show == show; });
        return own == s_running.end() ? show : (*own)->m_first;
    }

    static inline std::vector<FollowedShow *> s_running; ///< as they began

    SlideShowWindow *const m_show;
    const SlideShowWindow *const m_first; ///< only compared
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
    const tv_stdptr<SlideShowWindow> former(presentation->showWindows()->activeWindow()), from(KVApplication::getInstance()->slideShowWindows()->activeWindow());
    const HRESULT result = presentation->StartSlideShow(qMax(0, numberOfPlace(presentation->coreDocument(), place)));
    SlideShowWindow *show = presentation->showWindows()->activeWindow();
    if (result == S_OK && show && show == former) {
        // Whoever followed a link back to an earlier show has left these, and doesn't want to end them one by one.
        for (const auto &left : FollowedShow::showsSince(show)) {
            if (auto *view = static_cast<IKVynView *>(left->GetActiveShowView()))
                view->GetActionTarget()->Exec(nullptr, ShowCommand::EndShow, {}, nullptr); // soon, as what was drawn may be kept
        }
    } else if (result == S_OK && show) {
        new FollowedShow(presentation, show, from.get(), closes);
    } else if (closes) {
        presentation->Close(VARIANT_FALSE);
    }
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

void endShowsSince(SlideShowWindow *earlier)
{
    for (const auto &show : FollowedShow::showsSince(earlier)) {
        if (const auto view = zbase::queryInterface<vynoldapi::SlideShowView>(show->GetActiveShowView()))
            view->Exit();
    }
}
