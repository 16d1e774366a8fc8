/*
 * Receives the commands and events of one main window and sends them on. Get and Exec pack the
 * command number, the main window and the document window in front into a CommandCall for
 * askCommand and runCommand, and normalised narrows down their answers. OnEvent reads file lists
 * through the raw pointer in its first value, and what no branch takes goes to the presenter or
 * reading pane if that view is in front. The window is a plain pointer set by init, and null
 * before that and after forgetWindow.
 */
#include "vyn/application/windows/main_window_event.h"

#include "core/base/notify_records.h"
#include "core/layer/command_ids.h"
#include "core/runtime/exec_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/taskpanes/task_pane_data.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/file_requests.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/io/filters/file_types.h"

// Lets 0, 1, 2 and HandledInvisibly through and turns the rest into NotRouted: 1 stays 1, while
// E_FAIL becomes NotRouted.
static HRESULT normalised(HRESULT result)
{
    constexpr auto HandledInvisibly = HRESULT(0x80020002);
    return (result >= 0 && result <= 2) || result == HandledInvisibly ? result : NotRouted;
}

IKMainWindow *KVMainWindowEvent::GetMainWindow()
{
    return m_window;
}

/// A minimised window takes no commands.
CommandCall KVMainWindowEvent::call(ULONG id, IDataPump *arguments) const
{
    KVDocumentWindow *window = m_window ? m_window->activeDocumentWindow() : nullptr;
    return { id, m_window, window && window->GetWindowState() != 1 ? window : nullptr, arguments };
}

HRESULT KVMainWindowEvent::Get(const GUID *, ULONG code, void *in, void *out)
{
    // The low 16 bits of code name the command, the high ones what is asked about it: 0x00030010
    // asks question 3 of command 0x10.
    const HRESULT result = askCommand(call(code & 0xFFFF), code >> 16, in, out);
    if (result != NotHandled)
        return normalised(result);
    // A question that nobody answers counts as answered with 0.
    if (out)
        *static_cast<ZVALUE *>(out) = 0;
    return S_OK;
}

HRESULT KVMainWindowEvent::Exec(const GUID *, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    CommandCall call = this->call(id, arguments);
    call.option = option;
    const HRESULT result = runCommand(call);
    // A refusal has been seen on the button already.
    return result == E_ACCESSDENIED ? S_OK : normalised(result);
}

HRESULT KVMainWindowEvent::GetTargetType(const GUID *, ULONG *type)
{
    *type = IActionTarget::MainWindow;
    return S_OK;
}

/// One that can't be opened doesn't stop the others; the user has been told.
HRESULT KVMainWindowEvent::openFiles(const QStringList &paths)
{
    KVApplication *application = KVApplication::getInstance();
    if (!application->presentations())
        return E_UNEXPECTED;
    VynOpenArgs args;
    args.targetWindow = m_window;
    // Holds its own pointer to the window, since m_window may be cleared by forgetWindow before
    // the callback runs.
    const auto show = [window = zbase::tv_stdptr<KVMainWindow>(m_window)](KVPresentation *opened) { showIfShowFile(window.get(), opened); };
    for (const QString &path : paths) {
        if (path.isEmpty())
            application->NewDocument({ 0, true, m_window }, nullptr);
        else {
            // args serves all paths in turn, so both fields are set anew for each one.
            args.runsAtOnce = isShowFormat(formatOfPath(path));
            args.untitled = formatMadeFrom(formatOfPath(path)) != 0; // who wants to change the template itself opens it in the file menu
            application->presentations()->startOpening(path, args, show);
        }
    }
    return S_OK;
}

HRESULT KVMainWindowEvent::OnEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    const ProcessStageScope noted(code);
    if (code == OpenFilesEvent)
        return a ? openFiles(*reinterpret_cast<const QStringList *>(a)) : Exec(nullptr, CmdNewBlankFile, OLECMDEXECOPT_DODEFAULT, nullptr);
    if (code == OpenRequestEvent && !a)
        return E_UNEXPECTED;
    if (code == OpenRequestEvent)
        return openFileRequest(m_window, *reinterpret_cast<const QStringList *>(a), b ? *reinterpret_cast<const QVariantMap *>(b) : QVariantMap());
    if (code == PrintFilesEvent && a)
        return printFileList(*reinterpret_cast<const QStringList *>(a));
    if (code == ConvertFilesEvent && a)
        return convertFileList(*reinterpret_cast<const QStringList *>(a));
    // Doesn't return: idle time is meant for the document window below, too.
    if (code == ViewIdle && m_window)
        m_window->taskPaneData().refresh();
    KVDocumentWindow *window = m_window ? m_window->activeDocumentWindow() : nullptr;
    // Events that nobody takes are answered with their own first value.
    if (!window)
        return HRESULT(a);
    if (code == ViewIdle) {
        window->OnEvent(code, a, b);
        return HRESULT(a);
    }
    // Stays None if the window can't tell its type, and then no pane is asked.
    int32_t viewType = ViewType::None;
    window->get_ViewType(&viewType);
    KVPane *show = viewType == ViewType::Presenter ? window->findPaneByKind(PresenterShowView)
        : viewType == ViewType::Reading            ? window->findPaneByKind(ReadingView)
                                                   : nullptr;
    return show ? show->OnEvent(code, a, b) : HRESULT(a);
}
