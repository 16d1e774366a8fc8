#include "vyn/application/windows/main_window_event.h"

#include "core/base/notify_records.h"
#include "core/layer/command_ids.h"
#include "core/layer/uil_global.h"
#include "core/runtime/exec_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/taskpanes/task_pane_data.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/window_tools.h"
#include "vyn/io/filters/file_types.h"

#include <algorithm>

namespace {

constexpr int Running = 12;
constexpr auto HandledInvisibly = HRESULT(0x80020002);

template <size_t N>
bool isOneOf(const ULONG (&ids)[N], ULONG id)
{
    return std::find(std::begin(ids), std::end(ids), id) != std::end(ids);
}

/// Masters are only offered where masters are shown.
constexpr ULONG kMasterCommands[] = { 7015, 7026, 7027, 7028, 7030 };

bool passesOn(HRESULT result)
{
    return result == NotHandled || result == NotRouted;
}

HRESULT normalised(HRESULT result)
{
    return (result >= 0 && result <= 2) || result == HandledInvisibly ? result : NotRouted;
}

HRESULT answer(void *out, ZVALUE value)
{
    if (out)
        *static_cast<ZVALUE *>(out) = value;
    return S_OK;
}

}

HRESULT KCommandFilter::Get(const GUID *, ULONG code, void *, void *out)
{
    if (!m_enabled || code >> 16 != m_kind)
        return NotHandled;
    answer(out, m_answer);
    return m_allowed.count(code & 0xFFFF) ? NotHandled : S_OK;
}

HRESULT KCommandFilter::Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *)
{
    return !m_enabled || m_allowed.count(id) ? NotHandled : S_OK;
}

void KVMainWindowEvent::init(KVMainWindow *window)
{
    m_window = window;
    if (const auto commands = WindowTools::get().commandDispatcher)
        commands(window->GetApplication(), MainWindowCommands, -1, m_dispatcher.put());
}

IKMainWindow *KVMainWindowEvent::GetMainWindow()
{
    return m_window;
}

KVMainWindowEvent::Context KVMainWindowEvent::context() const
{
    Context context;
    context.window = m_window ? m_window->activeDocumentWindow() : nullptr;
    if (!context.window)
        return context;
    int32_t type = ViewType::None;
    context.window->get_ViewType(&type);
    context.viewType = type;
    context.usesWindow = context.window->GetWindowState() != 1;
    context.pane = type == ViewType::Presenter ? context.window->findPaneByKind(PresenterShowView)
        : type == ViewType::Reading            ? context.window->findPaneByKind(ReadingView)
                                               : context.window->activePane();
    return context;
}

/// In the order in which they are asked.
std::vector<ICommandDispatcherEx *> KVMainWindowEvent::dispatchers(const Context &context) const
{
    std::vector<ICommandDispatcherEx *> all;
    if (context.usesWindow)
        all = { context.window->activePageDispatcher(), context.window->windowDispatcher() };
    all.push_back(m_dispatcher.get());
    all.erase(std::remove(all.begin(), all.end(), nullptr), all.end());
    return all;
}

HRESULT KVMainWindowEvent::Get(const GUID *group, ULONG code, void *in, void *out)
{
    const uint32_t kind = code >> 16;
    const ULONG id = code & 0xFFFF;
    const Context context = this->context();
    if (group && *group == commandGroup(CmdTabType))
        return context.pane ? context.pane->Get(group, code, in, out) : NotRouted;
    if (kind == StateEnabled && context.pane && context.pane->GetKind() == NotesView && commandMay(id, NotInNotes))
        return answer(out, 0);
    for (const auto &filter : m_filters) {
        filter->update(m_window->GetApplication());
        const HRESULT result = filter->Get(group, code, in, out);
        if (!passesOn(result))
            return result;
    }

    HRESULT result = NotHandled;
    if (context.usesWindow && id == CmdSelectObjects)
        return kind ? answer(out, 1) : S_OK;
    if (!context.pane && kind == StateEnabled)
        return answer(out, commandMay(id, WithoutPane));
    if (context.usesWindow && context.pane)
        result = context.pane->Get(group, code, in, out);
    if (!context.usesWindow && kind == StateVisible && isOneOf(kMasterCommands, id))
        return answer(out, 0);
    for (ICommandDispatcherEx *dispatcher : dispatchers(context)) {
        if (result != NotHandled)
            break;
        result = dispatcher->Get(group, code, in, out);
    }
    if (kind == StateVisible && id == CmdFont)
        return answer(out, 1);
    return result == NotHandled ? answer(out, 0) : normalised(result);
}

/// Notes what runs, for the report after a crash.
HRESULT KVMainWindowEvent::runInStage(ULONG id, const std::function<HRESULT()> &run)
{
    const zbase::tv_stdptr<KVMainWindowEvent> alive(this);
    const bool noted = id >= 1000 && id <= 65535 && _zav_GetProcessStage() == Running;
    const QByteArray name = QByteArray::number(id);
    if (noted)
        _zav_SetProcessStage(int(id));
    KExceptExitOpChecker::getInstance()->EnterOp(4, name.constData(), nullptr, 0);
    const HRESULT result = run();
    KExceptExitOpChecker::getInstance()->LeaveOp(4, name.constData(), false);
    if (noted && _zav_GetProcessStage() == int(id))
        _zav_SetProcessStage(Running);
    return result;
}

HRESULT KVMainWindowEvent::Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    return runInStage(id, [&] {
        Context context = this->context();
        if (group && *group == commandGroup(CmdTabType) && context.pane
            && context.pane->Exec(group, id, option, arguments) == S_OK)
            return S_OK;
        if (context.viewType == ViewType::PrintPreview && id == CmdPrint)
            return S_OK;
        // A drag that a command interrupts would end with the wrong shapes.
        if (context.pane && hasLocalOrCaptureUilState(context.pane) && !isTouchEndNoMouseReleased(context.pane)
            && !commandMay(id, WhileDragging))
            return S_OK;
        for (const auto &filter : m_filters) {
            filter->update(m_window->GetApplication());
            const HRESULT result = filter->Exec(group, id, option, arguments);
            if (!passesOn(result))
                return result;
        }

        HRESULT result = NotHandled;
        if (context.usesWindow && context.pane) {
            if (id == CmdSelectObjects)
                return S_OK;
            // New shapes are drawn on the slide, whichever pane people came from.
            const int drawn = context.viewType == ViewType::Normal ? int(SlideView)
                : context.viewType == ViewType::SlideMaster        ? int(MasterView)
                                                                   : -1;
            if (KVPane *slide = id == CmdDynamicShape && drawn >= 0 ? context.window->findPaneByKind(drawn) : nullptr) {
                slide->Activate();
                context.pane = slide;
            }
            result = context.pane->Exec(group, id, option, arguments);
        }
        // The command may have changed what the window shows.
        for (ICommandDispatcherEx *dispatcher : dispatchers(context)) {
            if (result != NotHandled)
                break;
            const zbase::tv_stdptr<ICommandDispatcherEx> held(dispatcher);
            result = held->Exec(group, id, option, arguments);
        }
        return normalised(result);
    });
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
    for (const QString &path : paths) {
        zbase::tv_stdptr<KVPresentation> opened;
        if (path.isEmpty())
            application->NewDocument({ 0, true, m_window }, nullptr);
        else if (FAILED(application->presentations()->openFile(path, args, opened.put())) || !opened)
            continue;
        // Files of shows are opened to be shown.
        if (!path.isEmpty()
            && (opened->format() == FormatPps || opened->format() == FormatPpsx || opened->format() == FormatPpsm)) {
            zavVynMainWinDelayShowPpsNotify show(m_window, static_cast<vynoldapi::_Presentation *>(opened.get()));
            m_window->FireCoreNotify(&show);
        }
    }
    return S_OK;
}

HRESULT KVMainWindowEvent::OnEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    if (code == OpenFilesEvent && a)
        return openFiles(*reinterpret_cast<const QStringList *>(a));
    if (code == ViewIdle && m_window)
        m_window->taskPaneData().refresh();
    const Context context = this->context();
    if (!context.window)
        return HRESULT(a);
    if (code == ViewIdle)
        return context.window->OnEvent(code, a, b) == 2 ? 2 : HRESULT(a);
    const bool followsShow = context.viewType == ViewType::Presenter || context.viewType == ViewType::Reading;
    return followsShow && context.pane ? context.pane->OnEvent(code, a, b) : HRESULT(a);
}
