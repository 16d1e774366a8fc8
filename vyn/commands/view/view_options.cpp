// What is shown around and over slides.
#include "core/api/enums.h"
#include "core/app/application/application.h"
#include "core/app/dialog/about_box.h"
#include "core/app/dialog/message_box.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/base/files.h"
#include "core/base/strings.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/layer/view.h"
#include "core/runtime/dirs.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/services/options.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/view/view_types.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QGuiApplication>
#include <QUrl>

#include <functional>
#include <utility>

namespace {

/// A page is edited, on which lines can lie.
bool isOnPage()
{
    // The view is checked before its kind is read, so having no view simply gives false. The
    // sorter doesn't count, even if a page is selected in it.
    IKVynView *view = selection::view();
    return view && view->GetKind() != SorterView && selection::page();
}

/// On or off, for the whole program or the active document.
class SwitchCommand : public CommandHandler {
public:
    // The three functions are only stored here and are called later, when the command is run or
    // asked about. No copy of the state is kept, so a change made elsewhere shows at the next
    // question.
    SwitchCommand(const NamedCommands &commands, std::function<bool()> isOn, std::function<void(bool)> set, std::function<bool()> isUseful = {})
        : CommandHandler(commands)
        , m_isOn(std::move(isOn))
        , m_set(std::move(set))
        , m_isUseful(std::move(isUseful))
    {
    }
    HRESULT run(const CommandCall &) override
    {
        // Reads the state afresh and passes on its opposite. The setter returns nothing, so S_OK
        // says only that it was called.
        m_set(!m_isOn());
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // The empty function has to be tested first, since calling an empty std::function throws.
        item.setEnabled(!m_isUseful || m_isUseful());
        item.setChecked(m_isOn());
    }

private:
    std::function<bool()> m_isOn;
    std::function<void(bool)> m_set;
    std::function<bool()> m_isUseful; ///< always, when there is none
};

class KCommand_ArrangeWindow final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Only CmdCascade cascades; the other name this handler is registered under ends up tiled.
        // The result of Arrange goes back to the caller unchanged.
        return KVApplication::getInstance()->appWindows()->Arrange(call.id == CmdCascade ? oldapi::vyArrangeCascade : oldapi::vyArrangeTiled);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(KVApplication::getInstance()->appWindows()->GetCount() > 0);
    }
};

/// Only slides that are edited have rulers.
class KCommand_Ruler final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        return options()->put_ShowRuler(!isShown());
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // The active view may be missing or may not offer IKPaneInfo. Either way the kind falls
        // back to SorterView, one of the three kinds that disable the item, so no separate null
        // check is needed.
        const auto pane = zbase::queryInterface<IKPaneInfo>(KVApplication::getInstance()->activeView());
        const int kind = pane ? pane->GetPaneKind() : int(SorterView);
        item.setEnabled(kind != SorterView && kind != PrintPreviewView && kind != ReadingView);
        item.setChecked(isShown());
    }
    static KVOptions *options() { return KVApplication::getInstance()->options(); }
    static bool isShown()
    {
        // A failed read counts as hidden, so the item is unchecked and the next run asks for the
        // ruler to be shown.
        BOOL shown = 0;
        return SUCCEEDED(options()->get_ShowRuler(&shown)) && shown;
    }
};

bool isPrintPreviewView()
{
    // Without a view that offers IKPaneInfo the answer is false, so callers treat that case like
    // ordinary editing.
    const auto pane = zbase::queryInterface<IKPaneInfo>(KVApplication::getInstance()->activeView());
    return pane && pane->GetPaneKind() == PrintPreviewView;
}

/// The panes at the side, with the one that was there last.
class KCommand_TaskPane final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        KxTaskPaneContainer *panes = taskPanes();
        if (!panes)
            return E_FAIL;
        // In print preview the command succeeds without doing anything, and the stored setting
        // keeps its value.
        if (isPrintPreviewView())
            return S_OK;
        // Taken before anything changes, because both the branch below and the saved setting
        // depend on it.
        const bool show = !panes->isVisible();
        // A container with no active item would have nothing to show, so the format pane is
        // activated instead. When an item is active, or when hiding, only the visibility changes
        // and the item stays for next time.
        if (show && !panes->activeItem())
            panes->activateItem(PaneFormat);
        else
            panes->setVisible(show);
        // The setting holds numbers and not a bool: visible is written as 2, not 1.
        constexpr int Hidden = 0, Shown = 2;
        KVApplication::getInstance()->settings()->SetValue(Setting::ShowTaskPane, show ? Shown : Hidden);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const KxTaskPaneContainer *panes = taskPanes();
        // The container is tested first here and in the next line, as there may be none.
        item.setEnabled(panes && KVApplication::getInstance()->activePresentation() && !isPrintPreviewView());
        item.setChecked(panes && panes->isVisible());
    }
};

class KCommand_GridDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // The cast decides which interface of the presentation is handed over as IUnknown. The
        // dialog gets its object through that pointer, so keep the interface when changing this
        // call.
        return presentation ? showViewDialog(GridDialog, static_cast<IKPresentationInfo *>(presentation)) : E_FAIL;
    }
    // The same condition as for the grid and guides switches below, so all three are enabled and
    // disabled together.
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(isOnPage()); }
};

class KCommand_OptionsDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Menus may lead to a certain page.
        int page = call.number(StateIndex, -1);
        // Page 0 is a real page, so only a negative number means that none was asked for, and then
        // a null pointer is passed. The pointer leads to a local variable, so it may be used only
        // until this method returns.
        return runDialog(OptionsDialog, nullptr, page >= 0 ? &page : nullptr) ? S_OK : E_FAIL;
    }
};

/// A page for the browser, which people can keep open beside their work.
class KCommand_Help final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        // An empty result means the file wasn't found. That is the only case in which this command
        // fails.
        const QString page = zrt::i18n::requireFile(QStringLiteral("help/index.html"));
        if (page.isEmpty()) {
            KVApplication::getInstance()->showMessageBox(NamedText("Help files not found, or the help files encounter an error.").text(), BoxError);
            return E_FAIL;
        }
        // When the page can't be opened, the message gives its path, so that people can open it
        // themselves. The command still counts as done.
        if (!Gate::openOwn(QUrl::fromLocalFile(page)))
            KVApplication::getInstance()->showMessageBox(
                withNames(QCoreApplication::translate("vyn_vynuil", "No browser could be started. You find the help in this file:\n%1"), { page }),
                BoxInformation);
        return S_OK;
    }
};

class KCommand_About final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        showAboutBox(dialogParent(), QCoreApplication::translate("vyn_vynuil", "Makes, edits, shows and prints presentations."));
        return S_OK;
    }
};

/// From pane to pane, to the status bar and the ribbon, and round again.
class KCommand_NextPane final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        KxMainWindow *window = KxApplication::currentMainWindow();
        // S_FALSE means that there was nothing to do, here and at the end of activateNext(), and
        // is not an error.
        if (!window)
            return S_FALSE;
        if (!window->isActiveWindow())
            return activateNext(); // for scripts, whose window hasn't the keys
        window->moveFocus(1);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(KxApplication::currentMainWindow()); }

private:
    static HRESULT activateNext()
    {
        KVDocumentWindow *window = getActiveDocumentWindow();
        KVPane *now = window ? window->activePane() : nullptr;
        // Each pair leads from the active pane to the next. Thumbnails, slide and notes form a
        // ring; the outline leads into it, but nothing leads back to the outline. The two master
        // panes alternate with each other.
        constexpr std::pair<int, int> order[] = { { ThumbnailsView, SlideView }, { OutlineView, SlideView }, { SlideView, NotesView },
            { NotesView, ThumbnailsView }, { MasterThumbnailsView, MasterView }, { MasterView, MasterThumbnailsView } };
        for (const auto &[from, to] : order) {
            // A window is sure to exist here, because without one there is no active pane either.
            // Each kind stands only once on the left, so if its partner isn't found, the remaining
            // pairs don't match and the result is S_FALSE.
            KVPane *next = now && now->GetKind() == from ? window->findPaneByKind(to) : nullptr;
            if (next)
                return goOnIn(next), S_OK;
        }
        return S_FALSE;
    }
};

/// Where the presentation is saved, in the program for files.
class KCommand_OpenFileFolder final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const QString path = folder();
        // An empty path is no directory, so having no folder ends in E_FAIL. The directory is
        // checked first, and nothing is opened if it has gone since the file was saved.
        return QFileInfo(path).isDir() && Gate::openOwn(QUrl::fromLocalFile(path)) ? S_OK : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(!folder().isEmpty()); }
    static QString folder()
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // A name without a slash has no folder yet. "/work/talks/a.x" gives "/work/talks", while
        // "Talk1" gives an empty string, which disables the item.
        const QString file = presentation ? presentation->fullPath() : QString();
        // Backups lie among the program's own.
        return file.contains(QLatin1Char('/')) && !_zav_IsBackupOrRecorveryFile(wstr(file)) ? QFileInfo(file).path() : QString();
    }
};

KVMainWindow *mainWindow()
{
    // Goes through the interface and then down to the class. Neither cast is checked at run time,
    // so the active main window must really be a KVMainWindow.
    return static_cast<KVMainWindow *>(
        static_cast<IKVynMainWindow *>(KVApplication::getInstance()->activeMainWindow()));
}

oldapi::ZavTriState triState(bool on)
{
    // VARIANT_TRUE is -1, not 1, so casting the bool directly would give a different number.
    return oldapi::ZavTriState(on ? VARIANT_TRUE : VARIANT_FALSE);
}

}

static KVApplication *program()
{
    // The functions below call this when they run. The static objects that hold them are built
    // before main() starts, so they must not fetch the application while being built.
    return KVApplication::getInstance();
}

// The state is read from the settings, but changed through the application's own setter, the one
// that also takes a tri-state. Any number other than 0 counts as on.
static SwitchCommand grid({ "ShowHideGrid", "DisplayGrid" }, [] { return program()->settings()->number(Setting::ShowGridLine) != 0; },
    [](bool on) { program()->put_ShowGridLines(triState(on)); }, isOnPage);
static SwitchCommand guides({ "DisplayGuides" }, [] { return program()->settings()->number(Setting::ShowGuideLine) != 0; },
    [](bool on) { program()->put_ShowGuideLines(triState(on)); }, isOnPage);
// This state belongs to the active presentation and not to the program. Without a presentation it
// reads as off, and setting it does nothing.
static SwitchCommand comments({ "ShowHideMark" },
    [] {
        oldapi::ZavTriState shown {};
        KVPresentation *presentation = program()->activePresentation();
        return presentation && SUCCEEDED(forScripts(presentation)->get_DisplayComments(&shown)) && int(shown);
    },
    [](bool on) {
        if (KVPresentation *presentation = program()->activePresentation())
            forScripts(presentation)->put_DisplayComments(triState(on));
    });
// The window itself is asked, so the check mark follows it even when full screen was left in
// another way.
static SwitchCommand fullScreen({ "FullScreenModeOnMenu" },
    [] { return mainWindow()->isFullScreen(); }, [](bool on) { mainWindow()->setFullScreen(on); });
static SwitchCommand smartGuides({ "DisplaySmartGuides" }, [] { return program()->getShowSmartGuideLines() != 0; },
    [](bool on) { program()->setShowSmartGuideLines(on); });
// Enabled only while guides are shown, judged by the same setting that DisplayGuides reads. A
// failed read counts as off.
static SwitchCommand followGuides({ "ObjectsFollowGuides" },
    [] {
        int follow = 0;
        return SUCCEEDED(program()->getObjectFollowGuideLine(&follow)) && follow;
    },
    [](bool on) { program()->setObjectFollowGuideLine(on); }, [] { return program()->settings()->number(Setting::ShowGuideLine) != 0; });
static KCommand_NextPane nextPane({ "NextPane" });
static KCommand_OpenFileFolder openFolder({ "OpenFileFolder" });
// The order of the names doesn't matter, since the handler tells the commands apart by the id in
// the call.
static KCommand_ArrangeWindow arrangeWindows({ "Cascade", "ArrangeWindow" });
static KCommand_Ruler ruler({ "Ruler" });
static KCommand_TaskPane taskPane({ "TaskPane" });
static KCommand_GridDlg gridDialog({ "GridGuides" });
// All three names open the same dialog; what differs is the page number that a call may carry.
static KCommand_OptionsDlg options({ "Options", "DocumentTabOptionsPopuMenu", "OptionsDlgTab" });
static KCommand_Help help({ "Help" });
static KCommand_About about({ "About" });
