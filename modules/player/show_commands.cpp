// What the speaker can ask of a show.
#include "core/app/dialog/shell_dialog.h"
#include "core/app/speech/speech.h"
#include "core/layer/command.h"
#include "core/layer/document.h"
#include "core/layer/document_rights.h"
#include "core/layer/shell_service.h"
#include "core/runtime/telling.h"
#include "core/runtime/text_table.h"
#include "core/store/trans_guard.h"
#include "modules/player/rehearsal.h"
#include "modules/player/show_view.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/ink_helper.h"
#include "vyn/commands/show/show.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide.h"

#include <QCoreApplication>

#include <algorithm>

using zbase::tv_stdptr;

// Gives the dialog's own answer, or DialogCancelled when there is no shell or the dialog can't be
// made, so callers treat a failure like a refusal.
static int runDialog(int id, IUnknown *object, IUnknown *environment, void *answer)
{
    tv_stdptr<IShellDialog> dialog;
    const auto shell = KVApplication::getInstance()->shellService();
    return shell && SUCCEEDED(shell->NewDialog(id, object, environment, nullptr, answer, dialog.put())) ? dialog->ShowModal()
                                                                                                     : DialogCancelled;
}

/// The document takes the show away; not before this call has returned.
void KShowView::finish()
{
    if (m_preview) {
        stopClock();
        QTimer::singleShot(0, [preview = m_preview] { preview->Finished(); });
        return;
    }
    m_sounds.stop();
    // Holds the view until the timer has run, as the caller may let go of it first.
    const tv_stdptr<vynoldapi::SlideShowView> self(this);
    QTimer::singleShot(0, [self, this] { finishNow(); });
}

/// What became of it has been decided.
static void dropInkBackup(IKPresentationInfo *document)
{
    if (auto *presentation = dynamic_cast<KVPresentation *>(document))
        presentation->autoSave().setPending(QStringLiteral("ink"), nullptr);
}

// Where a show's window is, or (0, 0) without one. finishNow compares places to see whether
// another show stands where this one stood.
static QPoint placeOf(vynoldapi::SlideShowWindow *show)
{
    int x = 0, y = 0;
    if (show)
        static_cast<KVSlideShowWindow *>(show)->GetPosition(&x, &y);
    return { x, y };
}

// Ends the show first and asks about ink and times afterwards. What the questions need is copied
// out beforehand, because the view may be gone by the time they are answered.
void KShowView::finishNow()
{
    if (!m_order) // ended meanwhile
        return;
    if (m_preview)
        return finish();
    const tv_stdptr<vynoldapi::SlideShowView> self(this);
    noteTime();
    // Has to come before the ink is copied, since it ends the stroke under way.
    uncover();
    const auto document = m_document;
    const auto application = m_show->object<IKApplication>();
    // Taken out instead of copied, so that these times can't be offered a second time.
    const RehearsedSlides rehearsed = std::exchange(m_rehearsed, {});
    const ShowInk ink = m_ink;
    const auto narration = m_narration;
    const QPoint place = placeOf(m_show->object<vynoldapi::SlideShowWindow>().get());
    if (!document || document->ExitSlideShow() == E_FAIL)
        return;
    // Looked up after this show has ended, so it can be another show that runs on.
    const tv_stdptr<vynoldapi::SlideShowWindow> waiting(KVApplication::getInstance()->slideShowWindows()->activeWindow());
    // It may be closed before its dialog, and this with it.
    const auto keep = [=, shown = document.get()] {
        constexpr int Keep = 6;
        const tv_stdptr<IKPresentationInfo> document(shown);
        const auto file = zbase::queryInterface<IKDocument>(shown);
        bool keepsInk = false;
        if (!ink.isEmpty() && mayKeepInk(file.get())) {
            // Any answer but Keep lets the ink go.
            keepsInk = runDialog(SaveInkDialog, nullptr, nullptr, nullptr) == Keep;
            // The question has brought the editor before the audience.
            if (waiting && !waiting->IsDestroyed() && placeOf(waiting.get()) == place)
                waiting->Activate();
        }
        if (!rehearsed.empty() && mayDo(file.get(), RightEdit))
            keepTimes(document.get(), application.get(), rehearsed, narration.get());
        // Boards take over the times that their slides have now.
        if (keepsInk)
            ink.keep(file.get());
        // Not earlier: until the question is answered the backup is still needed.
        dropInkBackup(document.get());
    };
    changeAfterDialogs(document.get(), keep);
}

/// Scripts go on as soon as this returns, so the show must have ended by then.
HRESULT KShowView::Exit()
{
    // Leaving the show may release the view; this reference keeps it until the call returns.
    const tv_stdptr<KShowView> alive(this);
    if (m_preview)
        return finish(), S_OK;
    if (waitsForTelling([alive] { alive->Exit(); }))
        return S_OK;
    const auto document = m_document;
    noteTime();
    // Nothing is asked on this way out, unlike in finishNow, so the backup goes at once.
    dropInkBackup(document.get());
    return document ? document->ExitSlideShow() : E_FAIL;
}

// Ink belongs to a pair of slide and cover colour. A black board over slide 5 is thus another
// sheet than slide 5 itself or a white board over it.
InkSheet KShowView::sheet() const
{
    if (!m_order)
        return { {}, m_cover };
    // Past the end a board belongs to the last slide that people saw.
    const bool isPastEnd = m_order->isAtEnd() && m_cover.isValid();
    return { tv_stdptr<ISlide>(isPastEnd ? m_order->before() : m_order->slide()), m_cover };
}

// Ink that is already part of the slide as shapes. Empty on a board, past the end, or without the
// right to edit. Reads m_order unchecked, so a show must be running.
std::vector<drawing::AbstractShape *> KShowView::keptInk() const
{
    const bool isPossible = !m_cover.isValid() && m_order->slide() && mayDo(m_show->object<IKDocument>().get(), RightEdit);
    return isPossible ? inkOf(m_order->slide()) : std::vector<drawing::AbstractShape *>();
}

void KShowView::uncover()
{
    // Ended before the colour goes, because sheet() depends on the colour and the stroke belongs
    // to the old sheet.
    m_ink.end();
    m_cover = QColor();
}

// Has to be called after m_paused, m_cover or m_isUnseen change. Being unseen outweighs a cover:
// then all media rest, under a cover only those of the slides.
void KShowView::restUnseen()
{
    m_pictures->setResting(m_paused || m_cover.isValid());
    m_media->setResting(m_isUnseen ? ShowMedia::Everything : m_cover.isValid() ? ShowMedia::OfSlides : ShowMedia::Nothing);
}

void KShowView::cover(const QColor &color)
{
    // Asking for the same colour again takes the cover off. Black over white changes the board,
    // and an invalid colour uncovers in any case.
    const bool isOn = color.isValid() && m_cover != color;
    uncover();
    if (isOn) {
        m_cover = color;
        hideMediaBar();
    }
    restUnseen();
    if (!m_film)
        speech::say(QCoreApplication::translate("KShowView", !isOn ? "Show Slide" : color == Qt::black ? "Black Screen" : "White Screen"));
    note(ShowInput::Cover, { m_cover });
    InvalidateRect(nullptr);
    // goOn is left out when no show is running.
    if (m_order)
        goOn();
}

// Carries out a command by number. E_FAIL means that no show is running, S_FALSE that there was
// nowhere to move to; what isn't known here goes on to runTool, which may answer NotHandled.
HRESULT KShowView::run(uint32_t command)
{
    if (!m_order)
        return E_FAIL;
    const auto showIf = [this](bool moved) { return moved ? (showSlide(AtOnce), S_OK) : S_FALSE; };
    switch (command) {
    case ShowCommand::Next:
    case ShowCommand::RehearsalNext: moveOn(); return S_OK;
    case ShowCommand::NextSlide:
        // Counts every step of the slide as done, so that moving on leaves the slide: with three
        // steps m_nextStep becomes 3, whichever was next.
        m_nextStep = m_scene ? m_scene->timeLine().stepCount() : 0;
        moveOn();
        return S_OK;
    case ShowCommand::Previous: moveBack(); return S_OK;
    case ShowCommand::PreviousSlide: return showIf(m_order->previous());
    case ShowCommand::First: return showIf(m_order->first());
    case ShowCommand::Last: return showIf(m_order->last());
    case ShowCommand::LastViewed: return m_order->lastViewed() ? (showSlide(AsLeft), S_OK) : S_FALSE;
    case ShowCommand::AllSlides: chooseSlide(); return S_OK;
    case ShowCommand::ReadingMenu: openMenu(QRect(QPoint(), m_size).bottomRight()); return S_OK;
    case ShowCommand::BlackScreen: cover(Qt::black); return S_OK;
    case ShowCommand::WhiteScreen: cover(Qt::white); return S_OK;
    case ShowCommand::EndBlackScreen: cover(QColor()); return S_OK;
    case ShowCommand::SpeakerNotes: runDialog(SpeakerNotesDialog, m_order->slide(), nullptr, nullptr); return S_OK;
    case ShowCommand::Help: runDialog(ShowHelpDialog, nullptr, nullptr, nullptr); return S_OK;
    case ShowCommand::RehearsalPause: return run(m_paused ? ShowCommand::Resume : ShowCommand::Pause);
    // Starts the rehearsal of this slide afresh: time, clicks and its narration are dropped, and a
    // pause is lifted before the slide is shown again.
    case ShowCommand::RehearsalRepeat:
        stopClock();
        m_spent = 0;
        m_clicks.clear();
        if (m_narration) {
            m_narration->setPaused(false);
            m_narration->forget(m_order->slide());
        }
        setPaused(false);
        showSlide(AtOnce);
        return S_OK;
    case ShowCommand::Pause:
        note(ShowInput::Hold, { true });
        setPaused(true);
        if (m_narration)
            m_narration->setPaused(true);
        // A transition keeps its clock while paused. Resume counts on this and returns early in
        // that case.
        if (!m_transition) {
            stopClock();
            m_tick.invalidate();
        }
        return S_OK;
    case ShowCommand::Resume:
        note(ShowInput::Hold, { false });
        if (m_narration)
            m_narration->setPaused(false);
        setPaused(false);
        if (m_transition)
            return S_OK;
        goOn();
        return S_OK;
    // This one returns before the show has ended, while SyncExitShow ends it within the call.
    case ShowCommand::EndShow: finish(); return S_OK;
    case ShowCommand::SyncExitShow: finishNow(); return S_OK;
    default: return runTool(command);
    }
}

// Commands with a value read it from the arguments; all others go to run, which needs none. The
// ink colour is tested apart because valueOf has no integer for it.
HRESULT KShowView::Exec(const GUID *group, ULONG id, OLECMDEXECOPT, IDataPump *arguments)
{
    ZVALUE value = 0;
    int *const setting = valueOf(id);
    if (!setting && id != ShowCommand::InkColor)
        return run(id);
    if (!m_order || !arguments || FAILED(arguments->Get(group, stateCode(StateValue, id), nullptr, &value)))
        return E_INVALIDARG;
    if (setting) {
        // The scale is held within 100 to 300, the darkness within 10 to 100 and both sizes within
        // 5 to 95: a scale of 500 becomes 300, a size of 0 becomes 5.
        const bool isScale = id == ShowCommand::MagnifierScale, isMask = id == ShowCommand::SpotlightMask;
        *setting = qBound(isScale ? 100 : isMask ? 10 : 5, int(value), isScale ? 300 : isMask ? 100 : 95);
        noteLight();
        InvalidateRect(nullptr);
        return S_OK;
    }
    // Red is in the lowest byte: 0xFF8000 gives red 0, green 128 and blue 255. Higher bits are
    // ignored, so the ink is opaque.
    m_pointer.inkColor = QColor(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
    choose(ShowPointer::Pen);
    return S_OK;
}

// ---- What buttons beside the show ask ----

int *KShowView::valueOf(uint32_t command)
{
    // Exec writes through this pointer and Get reads through it, so both agree on which commands
    // carry a number; null means none.
    switch (command) {
    case ShowCommand::MagnifierScale: return &m_pointer.lights.magnification;
    case ShowCommand::MagnifierSize: return &m_pointer.lights.magnifierSize;
    case ShowCommand::SpotlightMask: return &m_pointer.lights.darkness;
    case ShowCommand::SpotlightSize: return &m_pointer.lights.spotSize;
    default: return nullptr;
    }
}

// On and Off are for choices that can be seen as pressed, Impossible for what can't be done now.
// Off also serves for plain commands that are available. The caller must make sure that m_order is
// there, as Get does.
KShowView::CommandState KShowView::stateOf(uint32_t command) const
{
    const auto on = [](bool isOn) { return isOn ? On : Off; };
    const auto possible = [](bool isPossible) { return isPossible ? Off : Impossible; };
    const auto isPen = [this](InkStroke::Pen pen) { return m_pointer.tool == ShowPointer::Pen && m_pointer.pen == pen; };
    const auto isForm = [this](InkStroke::Form form) { return m_pointer.tool == ShowPointer::Pen && m_pointer.form == form; };
    switch (command) {
    case ShowCommand::Previous:
    // On the first slide there may still be steps to take back.
    case ShowCommand::PreviousSlide: return possible(m_order->before() || m_nextStep > 0);
    case ShowCommand::Next:
    case ShowCommand::NextSlide:
    case ShowCommand::SpeakerNotes: return possible(!m_order->isAtEnd());
    case ShowCommand::Pause: return possible(!m_paused);
    case ShowCommand::Resume: return possible(m_paused);
    case ShowCommand::EndBlackScreen: return possible(m_cover.isValid());
    // Has to ask for the same two kinds of ink that EraserAll removes in runTool.
    case ShowCommand::EraserAll: return possible(m_ink.isOn(sheet()) || !keptInk().empty());
    case ShowCommand::First:
    case ShowCommand::Last:
    case ShowCommand::AllSlides:
    case ShowCommand::LastViewed:
    case ShowCommand::ReadingMenu:
    case ShowCommand::Help:
    case ShowCommand::EndShow:
    case ShowCommand::InkColor:
    case ShowCommand::MagnifierScale:
    case ShowCommand::MagnifierSize:
    case ShowCommand::SpotlightMask:
    case ShowCommand::SpotlightSize: return Off;
    case ShowCommand::BlackScreen: return on(m_cover == Qt::black);
    case ShowCommand::WhiteScreen: return on(m_cover == Qt::white);
    case ShowCommand::Arrowhead: return on(m_pointer.tool == ShowPointer::Arrow);
    case ShowCommand::BallpointPen: return on(isPen(InkStroke::Ballpoint));
    case ShowCommand::WatercolorPen: return on(isPen(InkStroke::Felt));
    case ShowCommand::Highlighter: return on(isPen(InkStroke::Highlighter));
    case ShowCommand::DrawScribble: return on(isForm(InkStroke::Scribble));
    case ShowCommand::DrawLine: return on(isForm(InkStroke::Line));
    case ShowCommand::DrawWave: return on(isForm(InkStroke::Wave));
    case ShowCommand::DrawRectangle: return on(isForm(InkStroke::Rectangle));
    case ShowCommand::EraserOne: return on(m_pointer.tool == ShowPointer::Eraser);
    case ShowCommand::ShowHideInk: return on(m_showsInk);
    case ShowCommand::LaserPen: return on(m_pointer.tool == ShowPointer::Laser);
    case ShowCommand::Magnifier: return on(m_pointer.tool == ShowPointer::Magnifier);
    case ShowCommand::Spotlight: return on(m_pointer.tool == ShowPointer::Spotlight);
    default: return Unknown;
    }
}

// The lower 16 bits of the code name the command, the upper ones what is asked about it. Without a
// show every command is NotHandled.
HRESULT KShowView::Get(const GUID *, ULONG code, void *, void *out)
{
    const uint32_t command = code & 0xFFFF;
    const CommandState state = m_order ? stateOf(command) : Unknown;
    if (state == Unknown)
        return NotHandled;
    const QColor ink = m_pointer.inkColor;
    ZVALUE answer = 0;
    switch (code >> 16) {
    case StateRefresh: return S_OK;
    case StateVisible: answer = 1; break;
    case StateEnabled: answer = state != Impossible; break;
    case StateChecked: answer = state == On; break;
    case StateValue:
        // Commands without a number of their own answer with the ink colour, in the byte order
        // that Exec reads but with the opacity on top: opaque red is 0xFF0000FF.
        answer = valueOf(command) ? *valueOf(command) : ZVALUE(ink.red() | ink.green() << 8 | ink.blue() << 16 | uint32_t(ink.alpha()) << 24);
        break;
    default: return E_NOTIMPL;
    }
    // A caller may pass no place for the answer and learn just from the result whether the command
    // is handled.
    if (out)
        *static_cast<ZVALUE *>(out) = answer;
    return S_OK;
}

// ---- Pens and lights ----

HRESULT KShowView::runTool(uint32_t command)
{
    // Asking for the tool in use goes back to the arrow. Pens and forms don't toggle; choosing one
    // again keeps it.
    const auto toggle = [this](ShowPointer::Tool tool) { choose(m_pointer.tool == tool ? ShowPointer::Arrow : tool); };
    const auto draw = [this](InkStroke::Form form) {
        m_pointer.form = form;
        choose(ShowPointer::Pen);
    };
    switch (command) {
    case ShowCommand::Arrowhead: choose(ShowPointer::Arrow); break;
    case ShowCommand::BallpointPen: choosePen(InkStroke::Ballpoint); break;
    case ShowCommand::WatercolorPen: choosePen(InkStroke::Felt); break;
    case ShowCommand::Highlighter: choosePen(InkStroke::Highlighter); break;
    case ShowCommand::DrawScribble: draw(InkStroke::Scribble); break;
    case ShowCommand::DrawLine: draw(InkStroke::Line); break;
    case ShowCommand::DrawWave: draw(InkStroke::Wave); break;
    case ShowCommand::DrawRectangle: draw(InkStroke::Rectangle); break;
    case ShowCommand::EraserOne: toggle(ShowPointer::Eraser); break;
    case ShowCommand::EraserAll:
        // What was kept goes only when nothing newer is there.
        if (m_ink.isOn(sheet())) {
            m_ink.erase(sheet());
            backUpInk();
            note(ShowInput::InkErase);
        } else if (const auto kept = keptInk(); !kept.empty()) {
            // All the shapes go within one transaction, not one for each.
            KTransToolGuard step(GetPresentation()->GetTextTransactionTool(), "Erase Ink");
            for (drawing::AbstractShape *shape : kept)
                deleteShape(shape);
            step.done = true;
        }
        break;
    case ShowCommand::ShowHideInk:
        m_showsInk = !m_showsInk;
        note(ShowInput::InkShown, { m_showsInk });
        break;
    case ShowCommand::LaserPen:
    case ShowCommand::LaserPenShortcut: toggle(ShowPointer::Laser); break;
    case ShowCommand::Magnifier:
    case ShowCommand::MagnifierShortcut: toggle(ShowPointer::Magnifier); break;
    case ShowCommand::Spotlight:
    case ShowCommand::SpotlightShortcut: toggle(ShowPointer::Spotlight); break;
    default: return NotHandled;
    }
    // Erasing and hiding ink don't pass through choose, so the repaint has to be asked for here.
    InvalidateRect(nullptr);
    return S_OK;
}

/// For those who can't see the pointer.
static QString inWords(const ShowPointer &pointer)
{
    // Both lists are indexed by enum values, so their order must follow InkStroke::Pen and
    // ShowPointer::Tool. The null entry stands at the pen's place and isn't read, as the pens have
    // their own list.
    static constexpr const char *pens[] = { "&Ballpoint Pen", "&Felt Tip Pen", "&Highlighter" };
    static constexpr const char *tools[] = { "&Arrow", nullptr, "E&raser", "&Laser Pointer", "&Magnifier", "S&potlight" };
    return withoutAccessKey(QCoreApplication::translate("KShowView", pointer.tool == ShowPointer::Pen ? pens[pointer.pen] : tools[pointer.tool]));
}

// Changes the tool and brings everything that depends on it up to date. For a pen, m_pointer.pen,
// form and inkColor must be set before, since the cursor and the spoken words are made from
// m_pointer.
void KShowView::choose(ShowPointer::Tool tool)
{
    m_pointer.tool = tool;
    if (tool == ShowPointer::Pen || tool == ShowPointer::Eraser)
        hideMediaBar();
    noteLight();
    goOn();
    // Whoever picks a tool wants to see it, so a pointer hidden for good becomes automatic again.
    if (m_pointer.arrow == ShowPointer::Never)
        m_pointer.arrow = ShowPointer::Automatic;
    updateCursor();
    showPointer();
    InvalidateRect(nullptr);
    speech::sayUnlessHeard(inWords(m_pointer)); // a menu has told it
}

// The two colours change places only on the way into or out of the highlighter: ballpoint to felt
// tip keeps the colour, ballpoint to highlighter swaps it, and going back swaps again. The old pen
// is compared, so it is replaced afterwards.
void KShowView::choosePen(InkStroke::Pen pen)
{
    // A marker in the colour of the pen would hide what it marks.
    if ((pen == InkStroke::Highlighter) != (m_pointer.pen == InkStroke::Highlighter))
        std::swap(m_pointer.inkColor, m_pointer.otherColor);
    m_pointer.pen = pen;
    choose(ShowPointer::Pen);
}

// Sets the arrow without choose, which would turn Never back into Automatic.
void KShowView::setArrow(ShowPointer::Visibility arrow)
{
    m_pointer.tool = ShowPointer::Arrow;
    m_pointer.arrow = arrow;
    noteLight();
    updateCursor();
    GetCursor()->setVisible(arrow != ShowPointer::Never);
    showPointer();
}

// ---- Slides by number or name ----

bool KShowView::goToNumber(int number)
{
    // A custom show has an order of its own, in which presenter view tells the places. One that was chosen on the way is left.
    if (m_order->slides()->GetRange() == IKShowSlides::NamedShow && m_left.empty())
        return m_order->goTo(number - 1);
    const auto presentation = m_show->object<IPresentation>();
    int first = 1, count = 0;
    presentation->pageSetup()->getFirstSlideNumber(&first);
    presentation->slides()->getCount(&count);
    // Slides are numbered from what the page setup says: if the first is 5, number 7 is at index
    // 2. Numbers outside the presentation are refused before item is asked.
    const int index = number - first;
    return index >= 0 && index < count && goByLink(presentation->slides()->item(index));
}

void KShowView::chooseSlide()
{
    // Past the end the index can lie behind the last slide, so the last one is proposed.
    int chosen = qMin(m_order->index(), m_order->slides()->GetCount() - 1);
    const tv_stdptr<vynoldapi::SlideShowView> self(this);
    // The show may end while the dialog is open, hence the second look at m_order; self keeps the
    // view alive until then.
    if (runDialog(BrowseSlidesDialog, static_cast<vynoldapi::SlideShowView *>(this), nullptr, &chosen) != DialogConfirmed || !m_order)
        return;
    // The upper half tells which list was shown. A slide of the show itself is taken at its place there.
    const int place = chosen & 0xFFFF;
    // GotoSlide is given a number from 1, GoTo an index from 0: a choice of 3 becomes GotoSlide(3)
    // or GoTo(2).
    if (chosen >> 16 == IKShowSlides::AllSlides)
        GotoSlide(place);
    else
        GoTo(place - 1);
}

HRESULT KShowView::PlayNamedShow(const QString &name, bool returns)
{
    tv_stdptr<IKShowSlides> slides;
    if (!m_order || FAILED(m_show->GetNamedShow(name, slides.put())))
        return E_FAIL;
    // A copy of the order remembers the place, so that resumeLeft or goByLink can take it up
    // again.
    m_left.push_back({ *m_order, returns });
    // What runs until somebody stops it doesn't stop behind a show that was chosen on the way.
    const bool loops = m_show->IsLoopUntilStopped() && !isAwaited();
    m_order.emplace(m_show->object<IPresentation>().get(), slides.get(), 0, loops, m_order->slide());
    showSlide(WithTransition);
    return S_OK;
}

// Goes back to the innermost left show that wanted to be returned to. False leaves everything as
// it was.
bool KShowView::resumeLeft()
{
    const auto waiting = std::find_if(m_left.rbegin(), m_left.rend(), [](const LeftShow &left) { return left.goesOn; });
    if (waiting == m_left.rend())
        return false;
    m_order.emplace(waiting->order);
    // Removes that show and all that were left after it: with A to be returned to and then B not,
    // A goes on and both entries go. The base of a reverse iterator lies one behind its element,
    // hence the minus one.
    m_left.erase(waiting.base() - 1, m_left.end());
    return true;
}

// Leaves shows chosen on the way, innermost first, until one has the slide, whether or not they
// were to be returned to. If none has it, the outermost is left to decide what go does.
bool KShowView::goByLink(ISlide *slide)
{
    while (!m_left.empty() && !m_order->has(slide)) {
        m_order.emplace(m_left.back().order);
        m_left.pop_back();
    }
    return m_order->go(slide);
}
