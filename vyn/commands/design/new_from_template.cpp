/*
 * Makes new presentations from a template file, from a design of the pool or from an existing
 * presentation, and defines the commands for it. The first two ways meet in newFromFile(), which
 * sets the program's templates, creates the presentation and then may bring up the design pane.
 * The third opens the chosen file as an untitled document instead. Leaving either dialog without a
 * choice gives S_FALSE and creates nothing.
 */
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/task_pane.h"
#include "core/base/strings.h"
#include "core/layer/command_ids.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/design/design_commands.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/io/filters/file_types.h"

#include <QCoreApplication>

// Visible panes switch to the designs each time. Hidden ones are opened only if the setting is 2
// and no earlier call has got through, as `isFirst` is cleared by whichever call first activates
// the pane. Calls that return early leave it set.
void showDesigns()
{
    constexpr int AlwaysAtStart = 2;
    static bool isFirst = true;
    KxTaskPaneContainer *panes = taskPanes();
    if (!panes || !(panes->isVisible() || (isFirst && KVApplication::getInstance()->settings()->number(Setting::ShowTaskPane) == AlwaysAtStart)))
        return;
    isFirst = false;
    panes->activateItem(PaneSlideDesign);
}

HRESULT newFromFile(const QString &path)
{
    KVApplication *program = KVApplication::getInstance();
    const QString standard = program->settings()->text(Setting::UserDefaultTemplateFile);
    // Has to come before newPresentation(), which is given no path itself. The path may be empty,
    // as when the design command finds no template.
    program->setTemplates(wstr(path), wstr(standard));
    const HRESULT hr = program->newPresentation();
    if (SUCCEEDED(hr))
        showDesigns();
    return hr;
}

HRESULT openNewFromTemplateDialog()
{
    QString path;
    return runDialog(NewFromTemplateDialog, nullptr, &path) == DialogConfirmed ? newFromFile(path) : S_FALSE;
}

HRESULT newFromExisting()
{
    // The patterns are joined by spaces inside the brackets, so "*.a" and "*.b" would give
    // "Presentations (*.a *.b)".
    const QString path = askForFile(nullptr, QCoreApplication::translate("vyn_vynuil", "New from Existing Presentation"),
        { QCoreApplication::translate("vyn_vynuil", "Presentations") + QStringLiteral(" (%1)").arg(openPatterns().join(QLatin1Char(' '))),
            QCoreApplication::translate("vyn_vynuil", "All Files (*)") },
        KVApplication::getInstance()->settings()->text(Setting::LastOpenFilePath));
    if (path.isEmpty())
        return S_FALSE;
    VynOpenArgs args;
    args.untitled = true;
    args.addToRecentFiles = false;
    // The outcome of the opening is not looked at here, so the S_OK below says only that it was
    // started.
    KVApplication::getInstance()->presentations()->startOpening(path, args);
    return S_OK;
}

namespace {

class KCommand_TemplateOnMyComputer final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override { return openNewFromTemplateDialog(); }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // Without a window the view stays None, which leaves the command enabled.
        KVDocumentWindow *window = getActiveDocumentWindow();
        int32_t view = ViewType::None;
        if (window)
            window->get_ViewType(&view);
        item.setEnabled(view != ViewType::NotesPage && view != ViewType::HandoutMaster);
    }
};

/// With the design of a number, else the one that was used last.
class KCommand_FromDesignTemplate final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        KVDesignTemplatePool &pool = KVDesignTemplatePool::instance();
        // An index in the call wins over a value, and Recent counts only when the call has
        // neither. If the pool has no such template, newFromFile() gets an empty path.
        const KVDesignTemplate *chosen = pool.templateAt(call.number(StateIndex, call.number(StateValue, KVDesignTemplatePool::Recent)));
        return newFromFile(chosen ? chosen->path() : QString());
    }
};

class KCommand_ExistPres final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        return newFromExisting();
    }
};

}

// One handler object for each command, living as long as the program and given the name of its
// command.
static KCommand_TemplateOnMyComputer templates({ "TemplatesOnMyComputer" });
static KCommand_FromDesignTemplate design({ "FromDesignTemplate" });
static KCommand_ExistPres existing({ "NewFileFromExisting" });
