/*
 * Moves the zoom of the speaker's notes along a fixed row of percentages and keeps the result as a
 * font size in points. Two registered commands call it with 1 and -1 while the presenter page is
 * active; 0 steps applies the stored size without writing it.
 */
#include "vyn/ui/views/pages/podium_comment_zoom.h"

#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/application.h"

#include <algorithm>

void zoomPodiumComment(IKVynView *notes, int steps)
{
    constexpr int levels[] = { 10, 20, 25, 33, 50, 66, 75, 100, 125, 150, 200, 300, 400 };
    constexpr double PointsAt100 = 12;
    IKSettings *settings = KVApplication::getInstance()->settings();
    const auto pane = zbase::queryInterface<IKPaneInfo>(notes);
    if (!pane || !settings)
        return;
    // Points become percent: 14 points give about 116.7.
    const double last = settings->number(Setting::SlideShowPresenterNotesFontSize) * 100 / PointsAt100;
    // Rounded points rarely hit a level exactly, so the nearest one counts: 116.7 leads to 125. On
    // a tie the smaller level wins, as it comes first.
    const int *level = std::min_element(std::begin(levels), std::end(levels), [last](int a, int b) { return qAbs(a - last) < qAbs(b - last); });
    // The ends hold: one step up from 400 stays at 400, one down from 10 stays at 10.
    level = qBound(std::begin(levels), level + steps, std::end(levels) - 1);
    pane->SetZoomPercent(*level);
    // One step up from 125 is 150, stored as 18 points. With 0 steps the stored size stays as it
    // was, not rounded to a level.
    if (steps)
        settings->SetValue(Setting::SlideShowPresenterNotesFontSize, qRound(*level * PointsAt100 / 100));
}

namespace {

template <int Steps>
class KxPodiumCommentZoomTriggerCommandBase : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void onTriggered() override
    {
        auto *window = dynamic_cast<IKVynWindow *>(KVApplication::getInstance()->activeWindow());
        IKVynViewPage *page = window ? window->GetActiveViewPage() : nullptr;
        if (page && page->GetIndex() == ViewPage::Presenter)
            zoomPodiumComment(window->GetPaneByKind(PresenterNotesView), Steps);
    }
};
using KxPodiumCommentZoomInCommand = KxPodiumCommentZoomTriggerCommandBase<1>;
using KxPodiumCommentZoomOutCommand = KxPodiumCommentZoomTriggerCommandBase<-1>;

const KCommandRegistration<KxPodiumCommentZoomInCommand, KxMainWindow> s_in(u"KxPodiumCommentZoomInCommand");
const KCommandRegistration<KxPodiumCommentZoomOutCommand, KxMainWindow> s_out(u"KxPodiumCommentZoomOutCommand");

}
