
/*
 * Carries out the commands of the file menu: beginning, opening, saving, mailing, printing,
 * exporting and closing presentations, and managing their windows. Each handler is a static object
 * at the end, registered under its command names; one that serves several names tells them apart
 * by the id in the call. Those that need a document derive from DocumentCommand, which finds the
 * active presentation, fails without one and greys the command. Handlers keep hardly any state:
 * what must last, such as the way of printing, goes to the program's settings.
 */
#include "core/api/enums.h"
#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/base/parameters.h"
#include "core/layer/command_ids.h"
#include "core/layer/document_rights.h"
#include "core/layer/shell_service.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/print_out.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/failure_text.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/commands/design/design_commands.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace {

KVApplication *program()
{
    return KVApplication::getInstance();
}

KVPresentation *active()
{
    return program()->activePresentation();
}

// No presentation gives false, and so does a count that can't be read, since slides then stays 0.
bool hasSlides(KVPresentation *presentation)
{
    int slides = 0;
    if (presentation)
        presentation->coreDocument()->slides()->getCount(&slides);
    return slides > 0;
}

class KCommand_NewFile final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // Two ids ask for the template outright. CmdRecentNewFile follows the setting: 1 means blank,
    // and any other number means the template. Every other id begins blank. Both run and tell ask
    // here, so the caption fits what happens.
    static bool usesTemplate(ULONG id)
    {
        constexpr int AlwaysBlank = 1;
        return id == CmdNewFileFromDefaultTemplate || id == CmdTaskpaneNewFileFromDefaultTemplate
            || (id == CmdRecentNewFile && program()->settings()->number(Setting::NewFileBehavior) != AlwaysBlank);
    }
    HRESULT run(const CommandCall &call) override
    {
        QString standard = usesTemplate(call.id) ? program()->settings()->text(Setting::UserDefaultTemplateFile) : QString();
        // Without its file, people still want to begin.
        if (!QFileInfo(standard).isFile())
            standard.clear();
        // Must come before newPresentation, which is what begins the document on this way.
        if (!standard.isEmpty())
            program()->setTemplates(wstr(standard), wstr(standard));
        // With a template, S_FALSE only serves to get past the next test to newPresentation.
        // Without one the user's own blank template is tried first, and newPresentation steps in
        // when that gives anything but S_OK.
        HRESULT hr = standard.isEmpty() ? program()->openUserBlankTemplate() : S_FALSE;
        if (hr != S_OK)
            hr = program()->newPresentation();
        if (SUCCEEDED(hr))
            showDesigns();
        return hr;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        static const NamedText blank { "New Blank Presentation" },
            fromTemplate { "New from Default Template" },
            templateHint { "New From Default Template" };
        item.setEnabled(true);
        // The caption is left alone for this id, but the hint below is set for all of them.
        if (call.id != CmdNewBlankFile) // its buttons say it shorter
            item.setCaption((usesTemplate(call.id) ? fromTemplate : blank).characters());
        item.setHint((usesTemplate(call.id) ? templateHint : blank).characters());
    }
};

class KCommand_OpenFile final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        return runOpenDialog(program());
    }
};

/// Works with the active document, and is off without one.
class DocumentCommand : public CommandHandler {
    using CommandHandler::CommandHandler;
    // Final, so derived classes write the other run instead and can rely on a presentation that
    // isn't null.
    HRESULT run(const CommandCall &) final
    {
        KVPresentation *presentation = active();
        return presentation ? run(presentation) : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) final { item.setEnabled(active() && can(active())); }
    virtual HRESULT run(KVPresentation *presentation) = 0;
    // Asked only when there is an active presentation; it decides about the button and isn't asked
    // again by run.
    virtual bool can(KVPresentation *) { return true; }
};

class KCommand_SaveFile final : public DocumentCommand {
    using DocumentCommand::DocumentCommand;
    HRESULT run(KVPresentation *presentation) override
    {
        // A presentation that was never saved has no path to reach and goes straight on. If the
        // file can't be reached, the command stops here with S_FALSE, before anything is written.
        if (presentation->hasFile() && reach({ presentation->fullPath() }) != S_OK)
            return S_FALSE;
        presentation->noticeLostFile();
        // A file that somebody deleted is written again.
        const bool isThere = presentation->hasFile() && QFileInfo::exists(presentation->fullPath());
        // Nothing is written only if there are no changes and the file is still there. Saved but
        // deleted, changed, or never given a file: each of these goes to saveByUser.
        return presentation->isSaved() && isThere ? S_FALSE : saveByUser(presentation, SaveWay::GoesOn);
    }
};

class KCommand_SaveAs final : public DocumentCommand {
    using DocumentCommand::DocumentCommand;
    HRESULT run(KVPresentation *presentation) override { return saveAsByUser(presentation, SaveWay::GoesOn); }
};

/// As it is now, saved or not.
class KCommand_SendMail final : public DocumentCommand {
    using DocumentCommand::DocumentCommand;
    HRESULT run(KVPresentation *presentation) override
    {
        presentation->saving().takeExpected();
        const HRESULT hr = mailPresentation(presentation);
        // A missing mail program has its own text; other failures are explained like those of an
        // export, with the name of the copy. The user sees the message and the caller still gets
        // the code.
        if (FAILED(hr))
            program()->showMessageBox(hr == NoMailProgram ? QCoreApplication::translate("vyn_vynuil", "No program for mail was found.")
                                                          : exportFailureText(nameOfCopy(presentation), hr),
                BoxWarning);
        return hr;
    }
};

/// Through the page of the file menu, at once with the same settings as before, or the way that was taken last.
class KCommand_PrintDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // These numbers are kept in the settings as RecentPrintMode, so WithPage has to stay 0 and
    // Directly 1, or the choice that people made last would be read as the other one.
    enum Mode { WithPage, Directly };

    HRESULT run(const CommandCall &call) override
    {
        KVPresentation *presentation = active();
        const int recent = program()->settings()->number(Setting::RecentPrintMode);
        // CmdPrint takes the page and CmdRecentPrint whatever is stored; the remaining two, direct
        // and manual duplex, print at once. After a direct print 1 is stored, so the next
        // CmdRecentPrint prints directly too.
        const int mode = call.id == CmdPrint ? WithPage : call.id == CmdRecentPrint ? recent : int(Directly);
        // Comes before the setting is written, so that pressing the button without a document
        // doesn't change the remembered way.
        if (!presentation)
            return E_FAIL;
        if (mode != recent)
            program()->settings()->SetValue(Setting::RecentPrintMode, mode);
        announcePrinting(presentation);
        // Manual duplex matters on this way only, because its id always leads to Directly.
        if (mode == Directly)
            return printWithCurrentSettings(presentation, call.id == CmdPrintManualDuplex);
        // A value other than 0 brings up the dialog in place of the file menu's page; without the
        // value, 0 holds and the page is used.
        if (_zav_RegQueryValueI(RootVyn, u"Application Settings", ShowPrintDialogKey, 0))
            return openDialog(presentation);
        KxMainWindow *window = KxApplication::currentMainWindow();
        if (window)
            window->openFileMenu(QStringLiteral("Print"));
        return window ? S_OK : E_FAIL;
    }
    // Leaving the dialog by its preview button turns the active window to the preview. Any other
    // result, cancelling included, is S_OK.
    static HRESULT openDialog(KVPresentation *presentation)
    {
        const int result = runDialog(PrintDialog, static_cast<IKPresentationInfo *>(presentation));
        KVDocumentWindow *window = getActiveDocumentWindow();
        return result == PrintDialogPreview && window ? window->showViewType(ViewType::PrintPreview) : S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(hasSlides(active()));
        // Only this button changes its caption, as it has to say which way it will take.
        if (call.id == CmdRecentPrint) {
            const bool directly = program()->settings()->number(Setting::RecentPrintMode) == Directly;
            item.setCaption(directly ? NamedText("Print directly").characters() : NamedText("Print").characters());
        }
    }
};

/// Panes that list files to begin or go on with.
class KCommand_BackupManagement final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        KxTaskPaneContainer *panes = taskPanes();
        if (!panes)
            return E_FAIL;
        // Checked here as well as in tell, because a command can be run without its button having
        // been asked.
        if (!isAllowed(call))
            return E_ACCESSDENIED;
        // Pressed again, people want more than the pane offers.
        if (call.id == CmdNewFile && panes->isActivated(PaneNewDocument))
            return openNewFromTemplateDialog();
        // Pressing the backup command again only activates its pane once more; the dialog above
        // belongs to CmdNewFile.
        panes->activateItem(paneOf(call));
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const KxTaskPaneContainer *panes = taskPanes();
        item.setChecked(panes && panes->isActivated(paneOf(call)));
        item.setEnabled(isAllowed(call));
    }
    /// A backup is a copy.
    static bool isAllowed(const CommandCall &call)
    {
        // Hence it needs the right to save under another name. CmdNewFile copies nothing and is
        // allowed without asking.
        return call.id != CmdBackupManagement || mayDo(call.window ? call.window->GetPresentation() : nullptr, RightSaveAs);
    }
    static int paneOf(const CommandCall &call) { return call.id == CmdNewFile ? PaneNewDocument : PaneBackup; }
};

// The active presentation only serves as a condition, since the base class fails without one; run
// then goes through all that are open.
class KCommand_SaveAllFiles final : public DocumentCommand {
    using DocumentCommand::DocumentCommand;
    HRESULT run(KVPresentation *) override
    {
        HRESULT result = S_OK;
        KVPresentations *all = program()->presentations();
        for (uint32_t i = 0; i < all->GetCount(); ++i) {
            KVPresentation *presentation = all->presentationAt(i);
            // Those that can't be written or have no changes are passed over without a question.
            if (presentation->IsReadOnly() || presentation->isSaved())
                continue;
            // Who is asked for a name sees what it is for.
            vynoldapi::DocumentWindow *window = presentation->documentWindows()->activeWindow();
            if (!presentation->hasFile() && window)
                window->Activate();
            const HRESULT hr = saveByUser(presentation);
            // One failure doesn't keep the others from being saved. The last failure is returned:
            // E_FAIL followed by S_OK gives E_FAIL. S_FALSE isn't a failure and leaves the result
            // as it was.
            result = FAILED(hr) ? hr : result;
        }
        return result;
    }
};

class KCommand_CloseFile final : public DocumentCommand {
    using DocumentCommand::DocumentCommand;
    HRESULT run(KVPresentation *presentation) override
    {
        // Closes the presentation as a whole and passes its active window along, whereas
        // KCommand_CloseWindow closes just that one window.
        return closeForUser(presentation, presentation->documentWindows()->activeWindow());
    }
};

/// Opens a dialog about the active document.
class DialogCommand final : public DocumentCommand {
public:
    DialogCommand(const NamedCommands &commands, int id)
        : DocumentCommand(commands)
        , m_id(id)
    {
    }

private:
    HRESULT run(KVPresentation *presentation) override
    {
        zbase::tv_stdptr<IShellDialog> dialog;
        const auto shell = program()->shellService();
        if (!shell)
            return E_FAIL;
        // Asked before the dialog is made, so a refusal ends the export with S_FALSE and no dialog
        // appears. The dialogs for properties and passwords skip this.
        if ((m_id == ExportPdfDialog || m_id == ExportOfdDialog) && !mayFixPages(presentation))
            return S_FALSE;
        IUnknown *object = static_cast<IKPresentationInfo *>(presentation);
        const HRESULT hr = shell->NewDialog(m_id, object, nullptr, nullptr, nullptr, dialog.put());
        if (SUCCEEDED(hr))
            dialog->ShowModal();
        // Tells whether the dialog could be made. How people left it isn't passed on.
        return hr;
    }
    bool can(KVPresentation *presentation) override
    {
        // An export needs at least one slide; the other dialogs work with an empty presentation
        // too.
        return (m_id != ExportPdfDialog && m_id != ExportOfdDialog) || hasSlides(presentation);
    }
    // Fixed for the life of the object: one class serves four commands, which differ in this
    // number only.
    const int m_id;
};

/// Beside the one that people have, so that they see both.
class KCommand_NewWindow final : public DocumentCommand {
    using DocumentCommand::DocumentCommand;
    HRESULT run(KVPresentation *presentation) override
    {
        zbase::tv_stdptr<vynoldapi::DocumentWindow> window;
        // Taken before the new window is made, since afterwards the active window may be the new
        // one, which would then be told to look like itself.
        auto *shown = static_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow());
        HRESULT result = presentation->createWindow(window.put());
        auto *fresh = static_cast<KVDocumentWindow *>(window.get());
        // Each step runs only if the one before succeeded, so fresh isn't used when no window was
        // made. The view is copied last, once the window is in its new place.
        if (SUCCEEDED(result))
            result = program()->moveToNewWindow(fresh);
        if (SUCCEEDED(result) && shown)
            fresh->showSameAs(shown);
        return result;
    }
};

/// The window itself, with the tab that it had.
class KCommand_MoveToNewWindow final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override { return isOneOfSeveral(call) ? program()->moveToNewWindow(call.window.get()) : S_FALSE; }
    void tell(const CommandCall &call, ICommandItem &item) override { item.setEnabled(isOneOfSeveral(call)); }
    // A window that is alone in its main window already has one to itself, so there is nothing to
    // move. A call without a window counts the same.
    static bool isOneOfSeveral(const CommandCall &call)
    {
        IKMainWindow *main = call.window ? call.window->GetMainWindow() : nullptr;
        return main && main->windows()->GetCount() > 1;
    }
};

class KCommand_CloseWindow final : public DocumentCommand {
    using DocumentCommand::DocumentCommand;
    HRESULT run(KVPresentation *presentation) override
    {
        vynoldapi::DocumentWindow *window = presentation->documentWindows()->activeWindow();
        return window ? window->Close() : E_FAIL;
    }
};

class KCommand_Exit final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        return program()->Quit();
    }
};

/// "/home/ann/Documents/Tal…/Budget 2026.pptx": the name matters most.
QString shortened(const QString &path)
{
    constexpr int Longest = 44, LongestName = 29, ShortFolder = 10, NameStart = 27;
    // The folder keeps its last slash. A path without any slash is all name, and the folder is
    // empty.
    const QString name = path.section(QLatin1Char('/'), -1), folder = path.left(path.size() - name.size());
    if (path.size() <= Longest)
        return path;
    // The name stays whole and the folder gets what is left of 44: a name of 16 characters leaves
    // the first 28 of the folder, followed by "…/".
    if (name.size() <= LongestName)
        return folder.left(Longest - name.size()) + QStringLiteral("…/") + name;
    // Here both parts are cut. A name of 40 characters keeps its first 27 and loses its ending; a
    // folder of 30 keeps its first 10, while one of up to 10 stays whole.
    return (folder.size() <= ShortFolder ? folder : folder.left(ShortFolder) + QStringLiteral("…/")) + name.left(NameStart) + QStringLiteral("…");
}

class KCommand_RecentFiles final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        KRecentFiles *files = program()->recentFiles();
        const int index = call.number(StateIndex, -1);
        // Counts from zero, in the order in which GetStrings lists the files. A call without an
        // index gets -1 and fails, as does one past the end.
        return index < 0 || index >= int(files->GetCount()) ? E_FAIL : files->fileAt(index)->Open(nullptr);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // Follows the setting, not the number of files, so an empty list can still be enabled.
        item.setEnabled(program()->settings()->number(Setting::RecentlyUsedFileCountEnable) > 0);
    }
    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        m_names.clear();
        KRecentFiles *files = program()->recentFiles();
        for (int i = 0; i < int(files->GetCount()); ++i)
            m_names.addString(shortened(files->fileAt(i)->path()));
        // The item gets a pointer to the member, not to a local list, so the strings are still
        // there after this returns. They last until the next call clears them.
        item->setStringList(&m_names);
        return S_OK;
    }
    KROStringsImpl m_names;
};

}

// The names decide the ids that reach the handler, so a name added here also needs a look at
// usesTemplate and tell, which treat unknown ids as blank.
static KCommand_NewFile newFile({ "NewBlankFile", "NewFileFromDefaultTemplate", "TaskpaneNewBlankFile", "TaskpaneNewFileFromDefaultTemplate", "RecentNewFile", "NewFileFromOstvaleTemplates" });
static KCommand_OpenFile openFile({ "OpenFile" });
static KCommand_SaveFile saveFile({ "SaveFile" });
// NewFile shows the pane for new documents, while NewBlankFile above begins one at once.
static KCommand_BackupManagement backups({ "NewFile", "BackupManagement" });
static KCommand_SaveAs saveAs({ "SaveAs" });
static KCommand_SaveAllFiles saveAll({ "SaveAllFiles" });
static KCommand_SendMail sendMail({ "SendMail" });
static KCommand_PrintDlg print({ "Print", "PrintDirect", "RecentPrint", "PrintManualDuplex" });
static KCommand_CloseFile closeFile({ "CloseFile" });
static DialogCommand properties({ "Properties" }, PropertiesDialog);
static DialogCommand encrypt({ "Encrypt" }, PasswordsDialog);
static DialogCommand pdf({ "PrintToPDF" }, ExportPdfDialog);
static DialogCommand ofd({ "PrintToOFD" }, ExportOfdDialog);
static KCommand_NewWindow newWindow({ "NewWindow" });
static KCommand_MoveToNewWindow moveToNewWindow({ "MoveToNewWindow" });
static KCommand_CloseWindow closeWindow({ "CloseWindow" });
static KCommand_RecentFiles recent({ "RecentFileList" });
static KCommand_Exit ending({ "Exit" });
