/*
 * Reads and sets how the selected slides come into view, or the selected masters where these are
 * edited. targets() decides which pages an operation works on, and handOn carries a new transition
 * down to the pages that follow. A page has to be set before handOn is called for it, because
 * handOn reads the value back from the page. The first failure ends an operation and is returned.
 * The automatic preview is apart from this: a setting of the application that is switched and read
 * here.
 */
#include "vyn/commands/transitions/transitions.h"

#include "core/app/application/application.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/application.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <set>

using zbase::tv_stdptr;

namespace {

const NamedText changeStep { "Slide Transition" };

IKSettings *settings()
{
    return KVApplication::getInstance()->settings();
}

std::vector<ISlideBase *> targets()
{
    // Without a view the selected slides are taken. A master view without selection info gives an
    // empty list, which callers must expect.
    IKVynView *view = selection::view();
    if (view && (view->GetKind() == MasterView || view->GetKind() == MasterThumbnailsView)) {
        const auto masters = selection::info() ? selection::info()->GetSelectedMasters() : std::vector<IMasterBase *>();
        return { masters.begin(), masters.end() };
    }
    const std::vector<ISlide *> slides = selection::slides();
    return { slides.begin(), slides.end() };
}

/// What follows a master or layout comes into view as that does.
HRESULT handOn(ISlideBase *page)
{
    // The recursion ends at pages that are not of master kind, as their list is empty.
    const KEzuSlideTransition transition = slideTransition(page);
    const std::vector<ISlideBase *> following =
        page->isMasterKind() ? followingSlides(page) : std::vector<ISlideBase *>();
    for (ISlideBase *slide : following) {
        // Set before the recursion, which takes the transition from this slide and not from the
        // page above it.
        HRESULT hr = setSlideTransition(slide, transition);
        if (SUCCEEDED(hr))
            hr = handOn(slide);
        if (FAILED(hr))
            return hr;
    }
    return S_OK;
}

class KCommand_SlideTransApplyToAll final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const auto current = targets();
        IPresentation *presentation = selection::presentation();
        if (current.empty() || !presentation)
            return E_FAIL;
        // Held as a copy, because the loop may overwrite the page it came from.
        const KEzuSlideTransition transition = slideTransition(current.front());
        // masterItem gives null past the last master, which ends the loop.
        for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
            HRESULT hr = setSlideTransition(master, transition);
            if (SUCCEEDED(hr))
                hr = handOn(master);
            if (FAILED(hr))
                return hr;
        }
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(transitions::isTransitionEditable());
    }
};

class KCommand_SlideAutoPreview final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        // The setting holds a number, so the negation turns 0 into 1 and anything else into 0.
        return settings()->SetValue(Setting::PlayAutoPreview, !settings()->number(Setting::PlayAutoPreview));
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(!targets().empty());
        item.setChecked(transitions::isPreviewed());
    }
};

}

std::vector<KEzuSlideTransition> transitions::selected()
{
    // One entry for each target, in their order. With no target the list is empty, and common then
    // returns its mixed value.
    std::vector<KEzuSlideTransition> found;
    for (ISlideBase *page : targets())
        found.push_back(slideTransition(page));
    return found;
}

/// Notes pages and handouts don't come into view in shows.
static bool showsSlides()
{
    IKVynView *view = selection::view();
    IKVynViewPage *page = view ? view->GetViewPage() : nullptr;
    // No view or no page counts as None, and so as a place that shows no slides.
    const int type = page ? page->GetViewType() : int(ViewType::None);
    return type == ViewType::Normal || type == ViewType::SlideSorter || type == ViewType::SlideMaster;
}

bool transitions::isTransitionEditable()
{
    return selection::mayChange() && showsSlides() && !targets().empty();
}

HRESULT transitions::change(const std::function<void(KEzuSlideTransition &)> &change)
{
    return selection::change(changeStep, [&] {
        for (ISlideBase *page : targets()) {
            HRESULT hr = changeTransition(page, change);
            if (SUCCEEDED(hr))
                hr = handOn(page);
            if (FAILED(hr))
                return hr;
        }
        return S_OK;
    });
}

HRESULT transitions::applyToMaster()
{
    return selection::change(changeStep, [] {
        std::set<IMaster *> done;
        for (ISlideBase *slide : targets()) {
            IMaster *master = masterOf(slide);
            // The first selected slide of a master decides. If slides 2 and 3 follow master A and
            // slide 5 follows B, A takes the transition of 2 and B that of 5. Slide 3 is passed
            // over here, since A is in the set already.
            if (!master || !done.insert(master).second)
                continue;
            HRESULT hr = setSlideTransition(master, slideTransition(slide));
            if (SUCCEEDED(hr))
                hr = handOn(master);
            if (FAILED(hr))
                return hr;
        }
        return S_OK;
    });
}

bool transitions::isPreviewed()
{
    return settings()->number(Setting::PlayAutoPreview);
}

// The second string is the same text as changeStep. This handler's run doesn't go through
// selection::change, where the other operations pass that text.
static KCommand_SlideTransApplyToAll applyToAll({ { "SlideTransApplyToAll", "Slide Transition" } }, Changes);
static KCommand_SlideAutoPreview autoPreview({ "SlideAutoPreview" });
