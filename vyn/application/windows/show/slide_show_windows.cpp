/*
 * Finds the show windows of a presentation or of the whole program, and settles what becomes of a
 * running show when a user closes something. activeWindow() is the base: the program-wide list
 * takes one show from each presentation through it, and the closing functions ask it for the show
 * to end. closeForUser() calls mayLeaveShow() before leaveShow(), because the latter no longer
 * asks whether the show may end. Changes that have to wait for a dialog are WaitingChange objects
 * among the children of the presentation's notices(), where leaveShow() finds those still due.
 */
#include "vyn/application/windows/show/slide_show_windows.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/base/list_place.h"
#include "core/base/share.h"
#include "core/runtime/name_list.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/show/slide_show_window.h"

#include <QApplication>
#include <QFileInfo>
#include <QPointer>
#include <QScreen>

using vynoldapi::SlideShowWindow;

SlideShowWindow *KVAppSlideShowWindows::activeWindow() const
{
    const auto isShow = [](SlideShowWindow *window) {
        return window && static_cast<IKVynWindow *>(window)->GetWindowKind() != KVSlideShowWindow::PreviewShow;
    };
    // The front window may be a preview or null, so the loop goes on through the items until one
    // passes. With a preview and then a full-screen show, neither in front, it passes over item 0
    // and stops with item 1.
    auto *active = static_cast<SlideShowWindow *>(Front::get().among(m_items));
    for (size_t i = 0; i < m_items.size() && !isShow(active); ++i)
        active = static_cast<SlideShowWindow *>(m_items[i]);
    // Tested again, since the loop may also end on a last item that is a preview.
    return isShow(active) ? active : nullptr;
}

HRESULT KVAppSlideShowWindows::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(GetCount());
    return S_OK;
}

HRESULT KVAppSlideShowWindows::Item(int32_t index, SlideShowWindow **result)
{
    return zbase::share(itemAt(uint32_t(listPlace(index))), result);
}

// A presentation counts once however many show windows it has, and not at all with previews only.
// The order is that of the presentations, and the pointers carry no reference.
static std::vector<SlideShowWindow *> runningShows()
{
    std::vector<SlideShowWindow *> shows;
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; i < presentations->GetCount(); ++i) {
        if (SlideShowWindow *show = presentations->presentationAt(i)->showWindows()->activeWindow())
            shows.push_back(show);
    }
    return shows;
}

HRESULT KVAppSlideShowWindows::get_RunningCount(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(runningShows().size());
    return S_OK;
}

HRESULT KVAppSlideShowWindows::RunningItem(int32_t index, SlideShowWindow **result)
{
    constexpr auto OutOfBounds = HRESULT(0x8000000B);
    const std::vector<SlideShowWindow *> shows = runningShows();
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    // Indexes start at 1: with two shows, 1 and 2 give shows[0] and shows[1], while 0 and 3 give
    // OutOfBounds and a null result. The list is made anew on each call, so an index may mean
    // another show once one has started or ended.
    return index < 1 || index > int32_t(shows.size()) ? OutOfBounds : zbase::share(shows[size_t(index - 1)], result);
}

namespace {

/// Goes with its presentation if nobody makes it before.
struct WaitingChange final : QObject {
    WaitingChange(QObject *presentation, const std::function<void()> &change)
        : QObject(presentation)
        , change(change)
    {
    }
    void make()
    {
        // A copy, because the member dies with the object. Deleting before the call also takes the
        // object out of the children of notices(), so a change that itself leads to leaveShow()
        // can't be made twice.
        const auto due = change;
        delete this;
        due();
    }
    const std::function<void()> change;
};

}

void changeAfterDialogs(IKPresentationInfo *document, const std::function<void()> &change)
{
    auto *presentation = dynamic_cast<KVPresentation *>(document);
    // Without a modal dialog, or for a document of another class, the change is made before this
    // function returns.
    if (!presentation || !QApplication::activeModalWidget())
        return change();
    auto *waiting = new WaitingChange(&presentation->notices(), change);
    // Either this callback or leaveShow() makes the change, whichever comes first.
    presentation->undo().whenIdle(waiting, [waiting] { waiting->make(); });
}

bool isShownElsewhere(KVPresentation *presentation)
{
    auto *show = presentation->showWindows() ? static_cast<KVSlideShowWindow *>(presentation->showWindows()->activeWindow()) : nullptr;
    const QWidget *main = KxApplication::currentMainWindow();
    int x = 0, y = 0;
    if (show)
        show->GetPosition(&x, &y);
    // A show with a desk, or one inside a document window, doesn't count. With the main window on
    // a screen of 1920 by 1080 at the origin, a show at (1920, 0) is elsewhere and one at (0, 0)
    // is not.
    return show && main && show->hasOwnWidget() && !show->GetDeskWindow() && !main->screen()->geometry().contains(x, y);
}

bool mayLeaveShow(KVPresentation *presentation)
{
    const QString question = QCoreApplication::translate("ClosePrompt", "“%1” is being shown. Do you want to end the show?");
    const QStringList buttons { QCoreApplication::translate("ClosePrompt", "End Show"), QCoreApplication::translate("ClosePrompt", "Cancel") };
    // Without a show elsewhere the answer is true and no question appears. Any answer but
    // AnswerYes keeps the show.
    return !isShownElsewhere(presentation)
        || KxApplication::ExecMessageBox(withFile(question, presentation->fullPath()), {}, BoxYesNo | BoxWarning | BoxSecondDefault, buttons)
        == AnswerYes;
}

void leaveShow(KVPresentation *presentation)
{
    SlideShowWindow *show = presentation->showWindows() ? presentation->showWindows()->activeWindow() : nullptr;
    if (auto *view = show ? static_cast<IKVynView *>(show->GetActiveShowView()) : nullptr)
        view->GetActionTarget()->Exec(nullptr, ShowCommand::SyncExitShow, {}, nullptr);
    presentation->ExitSlideShow(); // also one that never began to play
    // Copied first, because make() deletes its object and so changes the list of children. A
    // QPointer turns null if one change destroys another part, and the cast then skips it.
    std::vector<QPointer<QObject>> parts;
    for (QObject *part : presentation->notices().children())
        parts.emplace_back(part);
    for (const QPointer<QObject> &part : parts) {
        if (auto *waiting = dynamic_cast<WaitingChange *>(part.data()))
            waiting->make();
    }
}

HRESULT closeForUser(KVPresentation *presentation, vynoldapi::DocumentWindow *window)
{
    // The last window closes the whole presentation, so the question about the show is not asked
    // on this path.
    if (presentation->documentWindows()->GetCount() < 2)
        return presentation->Close(VARIANT_TRUE);
    // S_FALSE is a success code: a caller that tests only SUCCEEDED() doesn't notice that the
    // window stayed.
    if (!mayLeaveShow(presentation))
        return S_FALSE;
    leaveShow(presentation); // or the window would stay
    return window ? window->Close() : S_FALSE;
}
