/*
 * Switches the active document window between its views, leads from a slide to the master or
 * layout it follows, and tells toolbars which group of tools suits the view. Each command starts
 * from the active document window and asks it for its present view type. That type decides what
 * has to happen before a switch, which item is checked and which group number is reported. No
 * state is kept between calls, so the window is the only source of truth.
 */
#include "vyn/commands/view/view_types.h"

#include "core/layer/command_ids.h"
#include "core/runtime/log.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/application/windows/views/thumbnail_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"

namespace {

int viewTypeOf(ULONG id)
{
    // Used both for switching and for the check mark, so the two can't disagree. CmdNormal has no
    // case of its own and comes out of the default.
    switch (id) {
    case CmdSlideSorter: return ViewType::SlideSorter;
    case CmdNotesPage: return ViewType::NotesPage;
    case CmdSlideMaster: return ViewType::SlideMaster;
    case CmdHandoutMaster: return ViewType::HandoutMaster;
    case CmdNotesMaster: return ViewType::NotesMaster;
    default: return ViewType::Normal;
    }
}

class KCommand_ViewType final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        KVDocumentWindow *window = getActiveDocumentWindow();
        int32_t now = 0;
        if (!window || FAILED(window->get_ViewType(&now)))
            return E_FAIL;
        // A running show has to be left before the window changes its view. If the window's
        // presentation is of another class, the cast gives null and this step is skipped.
        if (now == ViewType::Reading || now == ViewType::Presenter) {
            if (auto *presentation = dynamic_cast<KVPresentation *>(window->GetPresentation()))
                leaveShow(presentation);
        }
        // Choosing Normal in the normal view brings back the thumbnails if they were hidden. It
        // relies on the type read at the start, so coming from another view leaves them as they
        // are.
        if (call.id == CmdNormal && now == ViewType::Normal)
            window->GetThumbnailWindow()->SetVisible(1);
        if (FAILED(window->showViewType(viewTypeOf(call.id))))
            return E_FAIL;
        // Reached only after the switch succeeded, so failed attempts aren't logged.
        KxLogger::writeOperation(KVApplication::getInstance()->activePresentation(), QLatin1String("Change view to ") + QLatin1String(loggedName(call.id)));
        return S_OK;
    }
    static const char *loggedName(ULONG id)
    {
        // Has the same cases as viewTypeOf(). A new view command needs an entry in both, or it is
        // logged as Normal.
        switch (id) {
        case CmdSlideSorter: return "SlideSorter";
        case CmdNotesPage: return "NotesPage";
        case CmdSlideMaster: return "SlideMaster";
        case CmdHandoutMaster: return "HandoutMaster";
        case CmdNotesMaster: return "NotesMaster";
        default: return "Normal";
        }
    }

    void tell(const CommandCall &call, ICommandItem &item) override
    {
        KVDocumentWindow *window = getActiveDocumentWindow();
        int32_t now = ViewType::Normal;
        // Without a window or a view type the item is left untouched, with neither state nor
        // caption set.
        if (!window || FAILED(window->get_ViewType(&now)))
            return;
        constexpr int minimised = 1;
        item.setEnabled(window->GetWindowState() != minimised);
        item.setChecked(viewTypeOf(call.id) == now);
        // Static, so that the characters given to the item stay valid after this call.
        static const NamedText normal { "Normal" }, restoring { "Normal (Restore Panes)" };
        // The caption announces what run() will do: with the thumbnails hidden in the normal view,
        // the command restores them.
        if (call.id == CmdNormal)
            item.setCaption((now == ViewType::Normal && !window->GetThumbnailWindow()->IsVisible() ? restoring : normal).characters());
    }
};

/// From a slide to its master or layout, from a layout to its master.
class KCommand_ViewMaster final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        KVDocumentWindow *window = getActiveDocumentWindow();
        const auto selected = selection::info();
        zbase::tv_stdptr<ISlide> slide;
        zbase::tv_stdptr<IMasterBase> shown;
        if (!window || !selected)
            return E_FAIL;
        selected->GetDisplayedSlide(slide.put());
        selected->GetDisplayedMaster(shown.put());
        // A slide leads to what it follows. When no slide is displayed, the start is the master or
        // layout that is on show.
        IMasterBase *wanted = slide ? slide->getFollowedSlide() : shown.get();
        // Without a slide a layout or master is already displayed, so ViewLayout has nowhere to
        // go.
        if (!wanted || (!slide && call.id == CmdViewLayout))
            return S_FALSE;
        // ViewMaster goes one step further. From a slide that follows a layout, wanted is first
        // the layout and then the layout's master; a master that follows nothing stays as it is.
        if (call.id == CmdViewMaster && wanted->getFollowedSlide())
            wanted = wanted->getFollowedSlide();
        if (wanted == shown.get())
            return S_FALSE;
        // Only a slide needs the change of view; otherwise a master is already displayed. The
        // change must come before the selection.
        const HRESULT result = slide ? window->showViewType(ViewType::SlideMaster) : S_OK;
        // The selection is asked for again, because the one above was taken before the view
        // changed.
        return SUCCEEDED(result) ? selection::info()->SelectMaster(wanted, 0) : result;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(getActiveDocumentWindow()); }
};

/// Tells which tools suit the view.
class KCommand_ToolbarGroup final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override { return S_FALSE; }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        enum { Slides = 1, Sorter = 2, Show = 3, Masters = 4, Preview = 5, Reading = 6 };
        KVDocumentWindow *window = getActiveDocumentWindow();
        // Stays Normal when there is no window, which then reports the Slides group.
        int32_t view = ViewType::Normal;
        if (window)
            window->get_ViewType(&view);
        // The types not named here, such as the notes page and the handout and notes masters, fall
        // through to Slides.
        item.setValue(view == ViewType::SlideMaster || view == ViewType::MasterThumbnails || view == ViewType::TitleMaster ? Masters
                : view == ViewType::SlideSorter                                                                             ? Sorter
                : view == ViewType::PrintPreview                                                                            ? Preview
                : view == ViewType::Presenter                                                                               ? Show
                : view == ViewType::Reading                                                                                 ? Reading
                                                                                                                            : Slides);
    }
};

}

static KCommand_ViewType viewType({ "Normal", "SlideSorter", "NotesPage", "SlideMaster", "HandoutMaster", "NotesMaster" });
static KCommand_ViewMaster viewMaster({ "ViewMaster", "ViewLayout" });
static KCommand_ToolbarGroup toolbarGroup({ "ToolbarGroup" });
