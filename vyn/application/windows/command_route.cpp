/*
 * Brings a command, or a question about its state, to whoever can answer it. runCommand and
 * askCommand pass gates first and then try the pane, a running slide show, the command's handler
 * and a button of the main window, going on while the answer is NotHandled. Every call puts a
 * Frame on a stack, from which CommandCall::current reads. s_outermost tells a command that people
 * started from one that runs inside it, and listeners hear only of the former. stateOf gathers a
 * whole state through a series of questions that starts with StateRefresh and finishes with
 * StateEnd.
 */
#include "vyn/application/windows/command_route.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/command/legacy_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/preview.h"
#include "core/app/window/main_window.h"
#include "core/base/strings.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_global.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/services.h"
#include "core/runtime/statistics.h"
#include "core/runtime/texts.h"
#include "core/runtime/typing.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/application/windows/command_reasons.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/document/presentation.h"

#include <algorithm>
#include <map>
#include <optional>

namespace {

/// Masters are only offered where masters are shown.
constexpr uint32_t kMasterCommands[] = { CmdDuplicateSlideMaster, CmdNewSlideMaster, CmdNewSlideLayout, CmdDeleteMaster,
    CmdRenameMaster };

/// Who inserts something is done with painting formats.
constexpr uint32_t kEndPainters[] = { CmdMovieFile, CmdSoundFile, CmdInsertClipArt, CmdInsertPictureFromFile, CmdPaste };

// Without a place for the value it still succeeds, so a caller can ask just whether a question is
// answered.
HRESULT answer(void *out, ZVALUE value)
{
    if (out)
        *static_cast<ZVALUE *>(out) = value;
    return S_OK;
}

// ---- What runs at the moment ----

/// A call while it runs or is asked. Each lies on the stack above the one that it came from.
class Frame {
public:
    // Keeps a pointer and no copy, so the call has to outlive the frame. m_outer takes the old top
    // before the body replaces it.
    explicit Frame(const CommandCall &call)
        : call(&call)
        , m_work(call.window.get())
        , m_outer(s_top)
    {
        s_top = this;
    }
    // Right only when frames end in reverse order, which holds as long as they are local
    // variables.
    ~Frame() { s_top = m_outer; }
    Frame(const Frame &) = delete;

    // Looks at the top frame alone: when its work isn't here, the answer is null, even if a frame
    // below it would fit.
    static const Frame *current() { return s_top && s_top->m_work.isHere() ? s_top : nullptr; }

    const CommandCall *const call;

private:
    const Front::Work m_work;
    Frame *const m_outer;
    static Frame *s_top;
};
Frame *Frame::s_top = nullptr;

// ---- Where a command goes ----

struct Place {
    explicit Place(const CommandCall &call)
        : window(call.window.get())
    {
        // Without a window the pane stays null and the view type None, which the callers take as
        // "no pane to ask".
        if (!window)
            return;
        window->get_ViewType(&viewType);
        // In the presenter and reading views the pane of the show takes commands, whichever pane
        // is active.
        pane = viewType == ViewType::Presenter ? window->findPaneByKind(PresenterShowView)
            : viewType == ViewType::Reading    ? window->findPaneByKind(ReadingView)
                                               : window->activePane();
    }

    KVDocumentWindow *window;
    KVPane *pane = nullptr; ///< the one that takes commands
    int32_t viewType = ViewType::None;
};

/// Null where it couldn't do anything: most handlers work in a document.
ICommandHandle *handlerOf(const CommandCall &call)
{
    // Null as well for a number that has no info. The rule WithoutPane lets a handler work without
    // a window.
    const CommandInfo *info = commandInfo(call.id);
    return info && (call.window || info->rules & WithoutPane) ? info->handler : nullptr;
}

HRESULT askHandler(ICommandHandle *handler, uint32_t code, void *in, void *out)
{
    static std::map<uint32_t, ICommandItem> told; // between the questions of one refresh
    // The lower 16 bits are the command and the upper ones the kind of question, so all questions
    // about one command share an item: 0x30FA0 and 0x50FA0 both lead to 0x0FA0, which is 4000. A
    // reference into a map stays valid when a nested question adds another item.
    ICommandItem &item = told[code & 0xFFFF];
    item.handler = handler;
    return commandState(&item, code, in, out, KVApplication::getInstance());
}

/// A show that fills a screen has a window of its own, which scripts don't reach. Null for what shows don't know.
IKView *showFor(const CommandCall &call)
{
    const CommandInfo *info = commandInfo(call.id);
    // Only commands that are marked as taken by a show get this far; for others the handler comes
    // next.
    if (!call.window || !info || info->unhandled != WhyUnhandled::TakenByShow)
        return nullptr;
    const auto *presentation = dynamic_cast<KVPresentation *>(call.window->GetPresentation());
    KVAppSlideShowWindows *shows = presentation ? presentation->showWindows() : nullptr;
    vynoldapi::SlideShowWindow *show = shows ? shows->activeWindow() : nullptr;
    return show ? show->GetActiveView() : nullptr;
}

/// Some commands are only buttons of the main window. Null for those that would ask the core again.
KCommand *buttonFor(const CommandCall &call)
{
    const KxMainWindow *window = KxApplication::currentMainWindow();
    // Buttons belong to one main window, so a call that is meant for another one finds none here.
    const CommandInfo *info = window && window->commands() && window->coreMainWindow() == call.mainWindow ? commandInfo(call.id) : nullptr;
    KCommand *button = info ? window->commands()->findCommand(QLatin1String(info->name)) : nullptr;
    const bool works = qobject_cast<KTriggerCommand *>(button) || qobject_cast<KComboBoxCommand *>(button);
    return works && !dynamic_cast<KLegacyBinding *>(button) ? button : nullptr;
}

/// Menus hide what makes no sense.
bool isOn(const KCommand *button)
{
    return button->isEnabled() && button->isVisible();
}

HRESULT press(KCommand *button, const CommandCall &call)
{
    // The button may not have caught up with the document yet, and isOn reads what this updates.
    button->instantUpdate();
    if (!isOn(button))
        return E_ACCESSDENIED;
    if (auto *box = qobject_cast<KComboBoxCommand *>(button)) {
        // An index picks from the list, otherwise the text counts: with three entries, 1 gives the
        // second one, while a missing number becomes -1, lies outside the list and leaves
        // call.text().
        const QString text = box->itemList().value(call.number(StateValue, -1), call.text());
        if (text.isEmpty())
            return E_INVALIDARG;
        box->comboBoxTriggered(text);
    } else {
        button->trigger();
    }
    return S_OK;
}

HRESULT askButton(KCommand *button, uint32_t kind, void *out)
{
    const auto *box = qobject_cast<KComboBoxCommand *>(button);
    switch (kind) {
    case StateRefresh: button->instantUpdate(); return S_OK;
    case StateEnabled: return answer(out, isOn(button));
    case StateVisible: return answer(out, button->isVisible());
    case StateChecked: return answer(out, button->checkedHint());
    // Only a combo box has a value. The cast gives both branches the same type.
    case StateValue: return box ? answer(out, box->selectedIndex()) : HRESULT(NotHandled);
    case StateEnd: return S_OK;
    default: return NotHandled;
    }
}

// ---- Gates ----

/// Those that refuse a run and grey the button, too.
bool isOpen(const CommandCall &call)
{
    auto *presentation = call.window ? dynamic_cast<KVPresentation *>(call.window->GetPresentation()) : nullptr;
    // Without a presentation there is nothing to protect, so the gate stays open; askCommand and
    // handlerOf deal with the missing window.
    if (!presentation || !presentation->coreDocument())
        return true;
    // whatIsMissing in command_reasons.cpp tests the same conditions in the same order. A new gate
    // here needs its sentence there, or people read a reason that doesn't fit.
    return (!presentation->IsBusy() || commandMay(call.id, WhileBusy))
        && (presentation->coreDocument()->canEdit() || commandMay(call.id, WhileProtected)) && !isForbidden(presentation, call.id);
}

/// People hear of it only when they try: the button stays on.
bool isForItsKeeper(const CommandCall &call)
{
    constexpr uint32_t Landing[] = { CmdSaveAs, CmdPrintPreview, CmdPrint, CmdPrintDirect, CmdSaveBackgroundPicture, CmdSaveasPicture };
    auto *presentation = call.window ? dynamic_cast<KVPresentation *>(call.window->GetPresentation()) : nullptr;
    // A presentation with a file of its own passes, and so does any command that isn't in the
    // list. True means that people have already seen the message, and route then answers S_FALSE.
    if (!presentation || presentation->hasFile() || !presentation->protection().isKeptElsewhere()
        || !std::count(std::begin(Landing), std::end(Landing), call.id))
        return false;
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("noLandDocCmdInterrupt"), {});
    const NamedText why("Another program keeps this presentation. Save or print it there.");
    presentation->application()->showMessageBox(why.text(), BoxInformation);
    return true;
}

/// A drag that a command interrupts would end with the wrong shapes.
bool disturbsDrag(const CommandCall &call, KVPane *pane)
{
    // Without a pane there is no drag to disturb. Commands with the rule WhileDragging may run in
    // the middle of one.
    return pane && !commandMay(call.id, WhileDragging) && hasLocalOrCaptureUilState(pane)
        && !isTouchEndNoMouseReleased(pane);
}

// ---- Running ----

/// Notes what runs, for the report after a crash.
class RunningCommand {
public:
    explicit RunningCommand(uint32_t id)
        : m_stage(id)
        , m_name(QByteArray::number(id))
    {
        KExceptExitOpChecker::getInstance()->EnterOp(4, m_name.constData(), nullptr, 0);
    }
    ~RunningCommand() { KExceptExitOpChecker::getInstance()->LeaveOp(4, m_name.constData(), false); }

private:
    const ProcessStageScope m_stage;
    // A member, so that the text handed to EnterOp lives until LeaveOp gets the same pointer.
    const QByteArray m_name;
};

/// Null while none runs.
const CommandCall *s_outermost = nullptr;
std::vector<CommandListener *> &listeners()
{
    static std::vector<CommandListener *> all;
    return all;
}

HRESULT route(const CommandCall &call)
{
    const GUID group = commandGroup(call.id);
    Place place(call);
    // The gates come before anything that changes state, so a refused command leaves the format
    // painter and the active pane as they were.
    if (!isOpen(call) || disturbsDrag(call, place.pane))
        return E_ACCESSDENIED;
    if (isForItsKeeper(call))
        return S_FALSE;
    // Nothing to do: askCommand reports this command as on and checked wherever there is a pane.
    if (call.id == CmdSelectObjects && place.pane)
        return S_OK;
    GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
    // When the painter doesn't take the click, the command goes on to the pane like others.
    if (call.id == CmdFormatPainter && tools && tools->clickFormatPainter(call.option & ExecuteUntilCancelled))
        return S_OK;
    // New shapes are drawn on the slide, whichever pane people came from.
    const int drawn = place.viewType == ViewType::Normal ? int(SlideView)
        : place.viewType == ViewType::SlideMaster        ? int(MasterView)
                                                         : -1;
    // Only the normal and master views have such a pane; elsewhere drawn is -1 and the active pane
    // keeps the command. Replacing place.pane matters as much as activating it, since Exec below
    // goes to place.pane.
    if (KVPane *slide = call.id == CmdDynamicShape && drawn >= 0 ? place.window->findPaneByKind(drawn) : nullptr) {
        slide->ActivatePane();
        place.pane = slide;
    }
    // Holds the pane until the end, because the command may close its window while Exec still runs
    // in it.
    const zbase::tv_stdptr<IKView> alive(place.pane);
    HRESULT result = place.pane ? place.pane->Exec(&group, call.id, call.option, call.arguments) : NotHandled;
    // Any answer but NotHandled is final, failures too, so a command that failed in the pane isn't
    // tried a second time elsewhere.
    if (result != NotHandled)
        return result;
    // When there is a show, the handler isn't tried, and what the show doesn't handle goes on to
    // the button.
    if (const zbase::tv_stdptr<IKView> show { showFor(call) }) // the command may end it
        result = show->GetActionTarget()->Exec(&group, call.id, call.option, call.arguments);
    else if (ICommandHandle *handler = handlerOf(call))
        result = handler->Exec(&group, call.id, call.option, call.arguments, KVApplication::getInstance());
    if (result != NotHandled)
        return result;
    KCommand *button = buttonFor(call);
    return button ? press(button, call) : result;
}

/// People can stop what takes long.
HRESULT routeWithBreaks(const CommandCall &call)
{
    // What is only tried as a preview runs without breaks, and so does a call without a
    // presentation.
    auto *presentation = call.window && !call.preview ? dynamic_cast<KVPresentation *>(call.window->GetPresentation()) : nullptr;
    // Declared before breaks and therefore released after it, so the presentation still exists
    // when LongCommand ends.
    const zbase::tv_stdptr<KVPresentation> alive(presentation); // the command may close it
    std::optional<LongCommand> breaks;
    if (presentation)
        breaks.emplace(presentation);
    return route(call);
}

}

// Whether this is a preview is noted when the call is made, and routeWithBreaks goes by that note.
CommandCall::CommandCall(uint32_t id, KVMainWindow *mainWindow, KVDocumentWindow *window, IDataPump *arguments)
    : id(id)
    , arguments(arguments)
    , mainWindow(mainWindow)
    , window(window)
    , preview(KTransPreview::isApplying())
{
}

CommandCall::CommandCall(const CommandCall &) = default;
CommandCall::~CommandCall() = default;

CommandCall CommandCall::here(uint32_t id, IDataPump *arguments)
{
    KVApplication *application = KVApplication::getInstance();
    KVPresentation *presentation = application->activePresentation();
    KVDocumentWindows *windows = presentation ? presentation->documentWindows() : nullptr;
    auto *window = windows ? static_cast<KVDocumentWindow *>(windows->activeWindow()) : nullptr;
    // The main window of the document window comes first, so both belong together; the active one
    // serves when no document window is found.
    IKMainWindow *mainWindow = window ? window->GetMainWindow() : application->activeMainWindow();
    return { id, static_cast<KVMainWindow *>(mainWindow), window, arguments };
}

int CommandCall::number(uint32_t kind, int standard) const
{
    ZVALUE value = standard;
    const GUID group = commandGroup(id);
    // Arguments are asked with the same codes as states. A missing source and a failed answer both
    // give the standard.
    return arguments && SUCCEEDED(arguments->Get(&group, stateCode(kind, id), nullptr, &value)) ? int(value) : standard;
}

QString CommandCall::text() const
{
    ZVALUE value = 0;
    const GUID group = commandGroup(id);
    if (!arguments || FAILED(arguments->Get(&group, stateCode(StateText, id), nullptr, &value)))
        return {};
    // The string comes as a number that holds its pointer and belongs to the caller, so it is
    // copied and then freed.
    const BSTR text = reinterpret_cast<BSTR>(value);
    const QString answer = bstrToQString(text);
    SysFreeString(text);
    return answer;
}

HRESULT CommandCall::change(const std::function<HRESULT()> &edit) const
{
    // The command has to be a known one, as its info names the step for undo.
    return change(commandInfo(id)->text, edit);
}

HRESULT CommandCall::change(const NamedText &name, const std::function<HRESULT()> &edit) const
{
    IKDocument *document = window ? window->GetPresentation() : nullptr;
    if (!document)
        return E_FAIL;
    KTransToolGuard step(document->GetTextTransactionTool(), name);
    const HRESULT result = edit();
    // Only S_OK marks the step as done. S_FALSE and errors leave the mark unset, so an edit that
    // changed something has to return S_OK.
    step.done = result == S_OK;
    return result;
}

HRESULT CommandValue::Get(const GUID *, ULONG code, void *, void *out)
{
    if (!out)
        return E_POINTER;
    ZVALUE &answer = *static_cast<ZVALUE *>(out);
    // As a number, true becomes "1" when it is asked as text; the bool itself would give "true".
    const QVariant value = m_value.type() == QVariant::Bool ? QVariant(m_value.toInt()) : m_value;
    // The kind is in the upper 16 bits. Text is a new BSTR that the caller frees; other kinds get
    // a rounded number, so 2.5 gives 3 and text that is no number gives 0.
    answer = code >> 16 == StateText ? reinterpret_cast<ZVALUE>(bstrFrom(value.toString())) : qRound64(value.toDouble());
    return S_OK;
}

HRESULT CommandValue::GetData(const WCHAR *name, VARIANT *out)
{
    // A map is searched by name, while a single value answers to every name. A missing key gives
    // an invalid value, which is refused below like anything else that isn't a string.
    const QVariant value = m_value.type() == QVariant::Map ? m_value.toMap().value(toQString(name)) : m_value;
    if (value.type() != QVariant::String)
        return E_NOTIMPL;
    out->vt = VT_BSTR;
    out->bstrVal = bstrFrom(value.toString());
    return S_OK;
}

// The pointer is good only while that call runs or is asked, since the frame doesn't own it.
const CommandCall *CommandCall::current()
{
    const Frame *frame = Frame::current();
    return frame ? frame->call : nullptr;
}

HRESULT runCommand(const CommandCall &call)
{
    KTransPreview::endCurrent(); // or the command's work would be taken back with what is only tried
    // Declared before the frame, so the main window outlives it even when the command closes that
    // window.
    const zbase::tv_stdptr<IKMainWindow> alive(call.mainWindow);
    const Frame frame(call);
    const RunningCommand noted(call.id);
    // A command inside another one is only routed: it isn't counted, listeners don't hear of it,
    // and the outer one's breaks go on.
    if (s_outermost)
        return route(call);

    endTyping(); // what is still being composed would take the command's work along when it is given up
    s_outermost = &call;
    GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
    if (tools && std::count(std::begin(kEndPainters), std::end(kEndPainters), call.id))
        tools->deActive(SharePainters);
    StatisticsManager::getInstance().count("commands", int(call.id));
    const auto told = listeners(); // they may stop listening meanwhile
    for (CommandListener *listener : told)
        listener->commandBegins(call);
    const HRESULT result = routeWithBreaks(call);
    for (CommandListener *listener : told) {
        // A listener that left during the command may be gone, so its pointer is compared but not
        // used.
        if (std::count(listeners().begin(), listeners().end(), listener))
            listener->commandEnded(call, result);
    }
    // Cleared after the listeners have been told, so a command that one of them starts counts as
    // nested and doesn't set off another round.
    s_outermost = nullptr;
    return result;
}

HRESULT askCommand(const CommandCall &call, uint32_t kind, void *in, void *out)
{
    const Frame frame(call);
    const GUID group = commandGroup(call.id);
    const uint32_t code = stateCode(kind, call.id);
    const Place place(call);
    // Comes before the gates, because the hint is wanted for commands that they turn off.
    if (kind == StateHint)
        return answer(out, reinterpret_cast<ZVALUE>(bstrFrom(reasonOff(call))));
    if (kind == StateEnabled) {
        // These answers need no handler. A command that passes without a pane counts as enabled,
        // and its handler isn't asked.
        if (!isOpen(call) || (!place.pane && !commandMay(call.id, WithoutPane))
            || (place.pane && place.pane->GetKind() == NotesView && commandMay(call.id, NotInNotes)))
            return answer(out, 0);
        if (!place.pane)
            return answer(out, 1);
    }
    // Whatever is selected by now, it can be switched off.
    const GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
    if (kind == StateEnabled && call.id == CmdFormatPainter && tools && tools->isFormatPainterOn())
        return answer(out, 1);
    if (place.pane && call.id == CmdSelectObjects)
        return !kind ? S_OK : kind == StateVisible || kind == StateEnabled || kind == StateChecked ? answer(out, 1) : HRESULT(NotHandled);
    if (!place.window && kind == StateVisible
        && std::find(std::begin(kMasterCommands), std::end(kMasterCommands), call.id) != std::end(kMasterCommands))
        return answer(out, 0);
    // Greyed, not gone: people see what they could do with a presentation.
    const CommandInfo *info = commandInfo(call.id);
    // Here the command has a handler that needs a window, so isOffered decides whether it shows
    // without one.
    if (!place.window && kind == StateVisible && info && info->handler && !handlerOf(call))
        return answer(out, info->handler->isOffered(call.id));

    // Each step below runs only while the result is NotHandled, so the pane's answer goes before
    // the others.
    HRESULT result = place.pane ? place.pane->Get(&group, code, in, out) : NotHandled;
    if (IKView *show = result == NotHandled ? showFor(call) : nullptr)
        result = show->GetActionTarget()->Get(&group, code, in, out);
    if (ICommandHandle *handler = result == NotHandled ? handlerOf(call) : nullptr)
        result = askHandler(handler, code, in, out);
    if (KCommand *button = result == NotHandled ? buttonFor(call) : nullptr)
        result = askButton(button, kind, out);
    // CmdFont stays visible whatever the chain above answered.
    return kind == StateVisible && call.id == CmdFont ? answer(out, 1) : result;
}

CommandState stateOf(const CommandCall &call)
{
    CommandState state;
    // The standard stands in for a failed question and also for one that succeeds without writing
    // a value.
    const auto ask = [&](uint32_t kind, ZVALUE standard) {
        ZVALUE value = standard;
        return SUCCEEDED(askCommand(call, kind, nullptr, &value)) ? value : standard;
    };
    const auto askText = [&](uint32_t kind) {
        const BSTR text = reinterpret_cast<BSTR>(ask(kind, 0));
        const QString answer = bstrToQString(text);
        SysFreeString(text);
        return answer;
    };
    // Has to come first: it brings buttons up to date, and its answer shows whether anybody knows
    // the command. An unknown one is off without being asked for StateEnabled.
    state.known = askCommand(call, StateRefresh, nullptr, nullptr) != NotHandled;
    state.enabled = state.known && ask(StateEnabled, 0);
    state.checked = ask(StateChecked, 0) != 0;
    state.value = int(ask(StateValue, NoValue));
    state.caption = askText(StateCaption);
    state.text = askText(StateText);
    // Closes the series that StateRefresh began, for unknown commands too; the answer doesn't
    // matter.
    askCommand(call, StateEnd, nullptr, nullptr);
    return state;
}

void listenToCommands(CommandListener *listener, bool on)
{
    auto &all = listeners();
    // Removing first keeps each listener in the list once: one that registers again moves to the
    // end and doesn't hear everything twice.
    all.erase(std::remove(all.begin(), all.end(), listener), all.end());
    if (on)
        all.push_back(listener);
}
