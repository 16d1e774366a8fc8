// Mouse and keys of a show.
#include "core/app/popup/tool_tip.h"
#include "core/app/speech/speech.h"
#include "core/base/notify_records.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/layer/document.h"
#include "core/layer/document_rights.h"
#include "modules/player/show_view.h"
#include "modules/player/spoken_steps.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/show_media.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/script_objects.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/shapes/ink_helper.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_geometry.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_links.h"
#include "vyn/ui/views/spoken_shape.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QAccessible>
#include <QCoreApplication>
#include <QCursor>
#include <QMimeData>
#include <QToolTip>

#include <algorithm>
#include <optional>

// Turns mouse moves, clicks and keys of a running show into slide steps, followed links, ink
// strokes and media commands. A mouse event goes from takeMouse first to useTool, then a click to
// clickObject, and what neither uses becomes a step forward or back through run(). Keys take a
// similar path in OnKeyboard, where Tab points at clickable places and Enter clicks them through
// the same clickObject. Hits are tested by actionAt and shapeAt, which allow for what the steps in
// m_played have moved or hidden. News of films and sounds comes from comparing what plays now with
// m_toldMedia. A followed action or a notified listener may change the slide or end the show, so
// the code copies what it needs and tests m_order again.
constexpr int PointerRestTime = 3000;

void KShowView::showPointer()
{
    // With a light, or when the pointer is set to Never, the cursor stays hidden, so the rest
    // timer isn't touched either.
    if (m_pointer.arrow == ShowPointer::Never || m_pointer.isLight())
        return;
    GetCursor()->setVisible(true);
    // Another move of the mouse starts the timer anew, so the arrow rests only after the mouse
    // has. Pen and eraser stay visible, as their tool isn't Arrow.
    if (m_pointer.arrow == ShowPointer::Automatic && m_pointer.tool == ShowPointer::Arrow)
        m_pointerRests.start(PointerRestTime);
    else
        m_pointerRests.stop();
}

// Reads m_pointer.at for the choice between hand and arrow, so callers set that place first, as
// takeMouse and pointToNext do.
void KShowView::updateCursor()
{
    GetCursor()->setVisible(!m_pointer.isLight() && m_pointer.arrow != ShowPointer::Never);
    if (m_pointer.tool == ShowPointer::Pen)
        GetCursor()->setCursor(CursorPen);
    else if (m_pointer.tool == ShowPointer::Eraser)
        GetCursor()->setCursor(CursorCross);
    else
        GetCursor()->setCursor(actionAt(m_pointer.at, SlideAction::OnClick) || beginsSomething(m_pointer.at) ? CursorHand : CursorDefault);
}

// ---- Places that do something ----

bool KShowView::beginsSomething(const QPoint &point) const
{
    // If not even the first sequence begun by a shape exists, the condition stops here and spares
    // the search of shapeAt on each move of the mouse.
    constexpr int FirstOfShapes = 1;
    return m_scene && !m_cover.isValid() && !m_transition && m_scene->timeLine().has(FirstOfShapes, 0)
        && m_scene->timeLine().sequenceOfShape(shapeAt(point)) > 0;
}

// Gives the number of the shape at a point of the view, or 0 for none. With an action in above,
// the search is for what covers that action; actionAt uses it to reject covered links.
unsigned KShowView::shapeAt(const QPoint &point, const SlideAction *above) const
{
    if (!m_scene || !m_order->slide()) // the last one is seen until the show has closed
        return 0;
    const QRect slide = slideRect();
    const QSizeF page = getSlideSizeF(m_order->slide()->getPresentation());
    // Pixels become twips: with a page 14400 twips wide on a slide rectangle of 960 pixels the
    // factor is 15, so a point 100 pixels from the left edge is at 1500. The width serves for both
    // axes, which needs a slide rectangle with the proportions of the page. The result is a
    // function that undoes, shape by shape, the movement that played steps have caused.
    const auto unmoved = m_scene->unmoved(QPointF(point - slide.topLeft()) * (page.width() / slide.width()), page, m_played);
    const auto isShown = [this](unsigned one) { return m_scene->isShown(one, m_played, 0, mediumLooks()); };
    const auto begins = [this](unsigned one) { return m_scene->timeLine().sequenceOfShape(one) > 0; };
    return ::shapeAt(m_order->slide(), [&](unsigned one) { return unmoved(one, 0); }, isShown, begins, above);
}

// Finds the action of this kind of event at a point. The result points into m_actions and lasts no
// longer than that list, so whoever may change the slide while using it has to copy the action
// first. It is null while a cover, a transition or a full-screen medium hides the slide.
const SlideAction *KShowView::actionAt(const QPoint &point, SlideAction::Event event)
{
    const QRect slide = slideRect();
    if (!m_order->slide() || m_cover.isValid() || m_transition || !slide.contains(point) || (m_scene && m_scene->fullScreenMedium(mediumLooks())))
        return nullptr;
    // The actions are read once, at the first question about the slide, and kept for the many
    // moves of the mouse that follow.
    if (!m_actions)
        m_actions = slideActions(m_order->slide(), m_scenes->generator());
    const QSizeF page = getSlideSizeF(m_order->slide()->getPresentation());
    const QPointF twips = QPointF(point - slide.topLeft()) * (page.width() / slide.width());
    // Without a scene nothing has moved, so the same point serves for each shape.
    const auto unmoved = m_scene ? m_scene->unmoved(twips, page, m_played) : [twips](unsigned, int) { return twips; };
    // The first action that is hit and shown decides. If a shape lies above it the answer is null
    // at once, and later actions aren't tried.
    for (const SlideAction &action : *m_actions) {
        // A link within text has no shape of its own; whether it is shown and where it has moved
        // depends on the shape that holds the text.
        const unsigned shape = action.shape ? action.shape : action.textOf;
        if (action.event == event && action.place.containsPoint(unmoved(shape, action.pagesAbove), Qt::WindingFill)
            && (!m_scene || m_scene->isShown(shape, m_played, action.pagesAbove, mediumLooks(), action.paragraph)))
            return shapeAt(point, &action) ? nullptr : &action;
    }
    return nullptr;
}

// Opens nothing itself: the link goes as a notice to whoever listens to the show's window, and
// without such a window nothing happens.
void KShowView::followLink(const ClickedLink &clicked)
{
    if (const auto window = m_show->object<vynoldapi::SlideShowWindow>()) {
        zavNotfiyArg1<ClickedLink> link(NotifyShowLink, window.get(), clicked);
        window->FireCoreNotify(&link);
    }
}

// Carries out one action by its kind. The caller passes a copy, not an element of m_actions,
// because the action is read again after the slide may have changed.
void KShowView::follow(const SlideAction &action)
{
    // Holds copies and its own pointers, since it travels with the link and may be called after
    // this method has returned. It marks links of text that were clicked, not those of whole
    // shapes, and does nothing once the show has lost its m_order.
    const auto markLink = [show = zbase::tv_stdptr<KShowView>(this), slide = zbase::tv_stdptr<ISlide>(m_order->slide()), action] {
        if (action.shape || action.kind != OpenLink || action.event != SlideAction::OnClick || !show->m_order)
            return;
        markFollowed(slide.get(), action.address, action.slide);
        show->documentChanged(PresentationEvent::SlideContent, slide.get());
    };
    // A link within the presentation has no listener to report that it was opened, so it is marked
    // here. Others carry markLink along in followLink.
    if (action.address.isEmpty())
        markLink();
    // Indexed with action.kind, so the entries must keep the order of the kinds from NoAction to
    // EndShow. A new kind between them needs its entry here, or the wrong command runs. The first
    // entry is a filler, as the test below excludes NoAction.
    static constexpr uint32_t jumps[] = { 0, ShowCommand::NextSlide, ShowCommand::PreviousSlide, ShowCommand::First,
        ShowCommand::Last, ShowCommand::LastViewed, ShowCommand::EndShow };
    if (action.kind > NoAction && action.kind <= EndShow) {
        run(jumps[action.kind]);
    } else if ((action.kind == OpenLink || action.kind == RunProgram) && !action.address.isEmpty()) {
        // Address and slide are joined as in a URL: "talk" with slide "5" becomes "talk#5", and
        // without a slide the address goes alone.
        followLink({ action.slide.isEmpty() ? action.address : action.address + QLatin1Char('#') + action.slide, action.kind == RunProgram, markLink });
    } else if (action.kind == RunMacro) {
        // Nobody runs anything by moving the mouse. Not within the click: the macro may close what was clicked.
        if (action.event == SlideAction::OnClick)
            QMetaObject::invokeMethod(qApp, [document = m_document, macro = action.address, asker = Asker::of(m_document.query<IKDocument>().get())] {
                // Runs from the event loop with copies of document, macro and asker. The view
                // isn't captured, so this works even if the show has closed in the meantime.
                changeAfterDialogs(document.get(), [=] { KMacroStore::instance().run(macro, asker, nullptr, nullptr); });
            }, Qt::QueuedConnection);
    } else if (action.kind == RunVerb && action.event == SlideAction::OnClick) {
        ISlideBase *page = m_order->slide(); // things on others bear the same numbers
        // Climbs one page for each count: with pagesAbove 1 it stops at the page that the slide
        // follows. If the chain ends sooner, page is null, no shape is found and nothing opens.
        for (int above = action.pagesAbove; page && above; --above)
            page = page->getFollowedSlide();
        drawing::AbstractShape *shape = page ? shapeOfSlide(page, action.shape) : nullptr;
        auto *presentation = shape ? dynamic_cast<KVPresentation *>(documentOf(shape)) : nullptr;
        // An object with a file to show goes the way of links, through the listener; one without
        // is opened directly.
        const QString shown = presentation ? OpenedObjects::get().fileToShow(presentation, shape) : QString();
        if (!shown.isEmpty())
            followLink({ shown, links::mayBeGuessed(shape) });
        else if (presentation)
            OpenedObjects::get().open(presentation, shape, true);
    } else if (action.kind == CustomShow) {
        PlayNamedShow(action.show, action.returns);
    } else if (!action.slide.isEmpty()) {
        // An OpenLink with an empty address gets this far, as the branch for links asks for an
        // address. The slide is shown only if goByLink accepts the target.
        if (goByLink(slideOfAction(m_order->slide(), action.slide)))
            showSlide(AsLeft);
    }
    // Comes last and for each kind, even one whose branch did nothing, so a place may have a sound
    // alone.
    playSound(action.sound);
}

// Called on each move of the mouse. Drawing tools, a kiosk, a cover or a transition count as no
// medium at all, which also takes away a bar that is still there.
void KShowView::showMediaBar(const QPoint &point)
{
    const QRect slide = slideRect();
    QRectF place;
    const bool isDrawing = m_pointer.tool == ShowPointer::Pen || m_pointer.tool == ShowPointer::Eraser;
    const bool isFree = m_scene && !m_transition && !m_cover.isValid() && !isDrawing && !IsAtKiosk();
    const unsigned medium = isFree ? m_scene->mediumAt(point - slide.topLeft(), m_played, mediumLooks(), &place) : 0;
    if (medium != m_controlled)
        hideMediaBar();
    // The bar may have gone by itself, when the mouse was elsewhere.
    if (!medium)
        return;
    drawing::AbstractShape *shape = medium ? mediumOfSlide(m_order->slide(), medium) : nullptr;
    // Pages of the web get no bar, since they have no film or sound here to control.
    const auto window = shape && webPageOf(shape->media()).isEmpty() ? m_show->object<vynoldapi::SlideShowWindow>() : nullptr;
    if (!window)
        return;
    zavPlayerMediaBarNotify bar(NotifyPlayerMediaBarFirst, window.get());
    place.translate(slide.topLeft());
    const QRect pixels = place.toAlignedRect();
    // Right and bottom are computed because QRect::right() is one pixel short: left 10 and width
    // 100 give 110 here, but right() would say 109.
    int left = pixels.left(), top = pixels.top(), right = left + pixels.width(), bottom = top + pixels.height();
    MapToGlobal(&left, &top);
    MapToGlobal(&right, &bottom);
    bar.rect = QRectF(QPointF(left, top), QPointF(right, bottom));
    // The bar belongs to the view under the mouse: the speaker's pane if the mouse is there, else
    // the pane of the show, else the show itself.
    bar.view = m_podium && m_isSpeakersMouse ? m_podium->pane() : m_pane ? m_pane.get() : static_cast<IKView *>(static_cast<vynoldapi::SlideShowView *>(this));
    // bar.control is a bare pointer, so this one has to live until the notice has been fired.
    const zbase::tv_stdptr<IKMediaGraph> graph = graphForBar(medium);
    if (!graph)
        return;
    bar.control = graph.get();
    // Set only when a graph was found, so hideMediaBar sends its notice only for a bar that was
    // announced.
    m_controlled = medium;
    window->FireCoreNotify(&bar);
}

// Clears m_controlled while testing it, so a second call sends nothing.
void KShowView::hideMediaBar()
{
    const auto window = std::exchange(m_controlled, 0) ? m_show->object<vynoldapi::SlideShowWindow>() : nullptr;
    if (!window)
        return;
    zavPlayerMediaBarNotify bar(NotifyPlayerMediaBarFirst + 1, window.get());
    bar.hideNow = true;
    window->FireCoreNotify(&bar);
}

void KShowView::hover(const QPoint &point)
{
    showMediaBar(point);
    const SlideAction *click = actionAt(point, SlideAction::OnClick);
    const SlideAction *over = actionAt(point, SlideAction::OnHover);
    // The tip of the click wins over that of hovering; an action for clicks without a tip leaves
    // room for the other.
    const SlideAction *tipped = click && !click->tip.isEmpty() ? click : over;
    // Nobody calls a server without knowing which.
    const QString host = webPageAt(point).address.host(QUrl::FullyEncoded); // letters of other scripts look like ours
    const QString tip = !host.isEmpty() ? QCoreApplication::translate("vyn_vynuil", "Click to open %1").arg(host) : tipped ? tipped->tip : QString();
    int x = point.x(), y = point.y();
    MapToGlobal(&x, &y);
    if (!tip.isEmpty())
        KToolTip::showPlainText({ x, y }, tip);
    else if (QToolTip::isVisible())
        QToolTip::hideText();
    // Once for each time that the mouse comes.
    const QPointF middle = over ? over->place.boundingRect().center() : QPointF(-1, -1);
    // The middle of the place stands for the action: moves within it find the same middle and stop
    // here. Off any place (-1, -1) is stored, so coming back counts as new and acts again.
    if (std::exchange(m_hovered, middle) == middle || !over)
        return;
    // What leaves the presentation, or ends its show, needs a click: the audience may see the speaker's notes then.
    const bool ends = over->kind == EndShow || (over->kind == NextSlide && !m_order->after());
    // Such actions give only their sound here. Others are followed with a copy, because following
    // may replace the list that over points into.
    if ((over->kind == OpenLink && !over->address.isEmpty()) || over->kind == RunProgram || ends)
        playSound(over->sound);
    else
        follow(SlideAction(*over));
}

// A command of this class alone: runMedia sends it to m_media->open instead of run.
static constexpr char Open[] = "open";

// Gets media ready before their cues are due. The test is for the beginning of the command, so
// "play" and "playFrom(0)" both count, while "pause" doesn't.
void KShowView::openMedia(const std::vector<SlideCue> &cues)
{
    for (const SlideCue &cue : cues) {
        if (cue.command.startsWith(QLatin1String("play")))
            runMedia(cue.shape, QLatin1String(Open));
    }
}

// Takes the current page and its time line, so a scene must exist.
void KShowView::runMedia(unsigned shape, const QString &command)
{
    runMedia(page(), m_scene->timeLine(), shape, command);
}

// Gives the medium if the show may play it itself, else null. Web pages are left out, and so are
// narrations when the show has m_narration or runs without narration.
const drawing::AbstractShape *KShowView::ownMedium(ISlideBase *slide, unsigned medium) const
{
    const drawing::AbstractShape *object = mediumOfSlide(slide, medium);
    return object && webPageOf(object->media()).isEmpty() && !((m_narration || m_show->ShowsWithoutNarration()) && Narration::isNarration(object)) ? object : nullptr;
}

// Does nothing for shape 0, an empty command or a medium that ownMedium refuses. The folder passed
// on is the document's path up to its last slash: "/talks/a" gives "/talks".
void KShowView::runMedia(ISlideBase *slide, const SlideTimeLine &timeLine, unsigned shape, const QString &command)
{
    if (!shape || command.isEmpty())
        return;
    // Pages of the web wait for a click: a presentation may not call its author when it is shown.
    const QString folder = m_show->GetDocumentPath().section(QLatin1Char('/'), 0, -2);
    if (!ownMedium(slide, shape))
        return;
    // Opening sends no news from here; the next tellMedia finds the medium if it is listed as
    // playing by then.
    if (command == QLatin1String(Open))
        return m_media->open(slide, shape, timeLine.mediaUse(shape), folder);
    m_media->run(slide, shape, command, timeLine.mediaUse(shape), folder);
    tellMedia();
}

void KShowView::describeMedium(const ShowMedia::Playing &playing, const drawing::AbstractShape *object, zavVynSldShowWinMediaNotify *notice) const
{
    const int kind = object->media()->mediaKind();
    // The address of the medium is its identity: tellMedia compares it to match old and new
    // notices.
    notice->media = reinterpret_cast<ZVALUE>(object->media());
    notice->kind = kind == MediaVideo ? ShowMediumNews::Film : kind == MediaSound ? ShowMediumNews::Sound : ShowMediumNews::Other;
    notice->source = object->media()->text(MediaLink);
    // A medium may go on after its slide has left. It has no place on the present one, so the
    // rectangle keeps its initial value.
    if (!m_scene || m_scene->slide() != playing.slide)
        return;
    const QRectF place = m_scene->placeOfMedium(playing.medium, mediumLooks()).translated(slideRect().topLeft());
    // With m_ratio 2, a place at (10, 20) of 100 by 50 becomes left 20, top 40, right 220, bottom
    // 140.
    const QRect pixels = QRectF(place.topLeft() * m_ratio, place.size() * m_ratio).toRect();
    notice->rect = { pixels.left(), pixels.top(), pixels.left() + pixels.width(), pixels.top() + pixels.height() };
}

/// Companions of the show follow its films and sounds, whoever plays them.
void KShowView::tellMedia()
{
    using Notice = zavVynSldShowWinMediaNotify;
    const auto window = m_preview ? nullptr : m_show->object<vynoldapi::SlideShowWindow>();
    if (!window)
        return;
    // News is gathered first and sent at the end, when m_toldMedia is up to date. A listener that
    // leads back here is then compared with the new list and hears nothing twice.
    std::vector<std::pair<Notice, ShowMediumNews::Action>> news;
    std::vector<ToldMedium> now, former = std::exchange(m_toldMedia, {});
    // Queues a notice and, for media of the present slide, has it spoken too. Moves aren't spoken,
    // nor is a beginning in the paused state.
    const auto add = [&](const ToldMedium &medium, ShowMediumNews::Action action) {
        news.emplace_back(medium.notice, action);
        const auto [slide, shape, isPaused] = medium.playing;
        // Some are opened before they begin.
        const bool isHeard = action != ShowMediumNews::Moves && !(action == ShowMediumNews::Begins && isPaused);
        if (isHeard && m_scene && m_scene->slide() == slide && ownMedium(slide, shape))
            speakMedium(mediumOfSlide(slide, shape), action == ShowMediumNews::Ends ? "Stop" : isPaused ? "Pause" : "Play");
    };
    // Traced: if A and B were told before and now A is paused and C is new, the news is Pauses for
    // A, Begins for C and, from the loop below, Ends for B.
    for (const ShowMedia::Playing &playing : m_media->playing()) {
        const drawing::AbstractShape *object = mediumOfSlide(playing.slide, playing.medium);
        if (!object)
            continue;
        now.push_back({ playing, Notice(window.get()) });
        Notice &notice = now.back().notice;
        describeMedium(playing, object, &notice);
        const auto told = std::find_if(former.begin(), former.end(), [&notice](const ToldMedium &each) { return each.notice.media == notice.media; });
        if (told == former.end()) {
            add(now.back(), ShowMediumNews::Begins);
            continue;
        }
        // Place and pause are compared separately, so one medium can give two notices in one
        // round.
        if (!(told->notice.rect == notice.rect))
            add(now.back(), ShowMediumNews::Moves);
        if (told->playing.isPaused != playing.isPaused)
            add(now.back(), playing.isPaused ? ShowMediumNews::Pauses : ShowMediumNews::GoesOn);
        // Zero marks the old entry as found again; what still has its medium after the loop has
        // ended.
        told->notice.media = 0;
    }
    for (const ToldMedium &gone : former) {
        if (gone.notice.media)
            add(gone, ShowMediumNews::Ends);
    }
    // Must come before the notices go out, as a listener may cause another call.
    m_toldMedia = std::move(now);
    for (auto &[notice, action] : news) {
        notice.action = action;
        window->FireCoreNotify(&notice);
    }
}

// The address is empty when no web page lies there, and callers test just that. The rectangle is
// multiplied by m_ratio, as in describeMedium.
ClickedWebPage KShowView::webPageAt(const QPoint &point)
{
    const QRect slide = slideRect();
    QRectF place;
    const bool isFree = m_scene && !m_transition && !m_cover.isValid();
    const unsigned medium = isFree ? m_scene->mediumAt(point - slide.topLeft(), m_played, mediumLooks(), &place) : 0;
    drawing::AbstractShape *shape = medium ? mediumOfSlide(m_order->slide(), medium) : nullptr;
    place.translate(slide.topLeft());
    return { shape ? webPageOf(shape->media()) : QUrl(), QRectF(place.topLeft() * m_ratio, place.size() * m_ratio), shape };
}

// Plays one step of a sequence that a click, a key or a bookmark has set off. An unknown sequence
// is ignored, which also keeps the division below from meeting a count of zero.
void KShowView::playTriggered(int sequence)
{
    if (!m_scene || !m_scene->timeLine().has(sequence, 0))
        return;
    // The next of its steps; after the last one it begins again.
    const auto isOfSequence = [=](const PlayedStep &step) { return step.sequence == sequence; };
    const auto last = std::find_if(m_played.rbegin(), m_played.rend(), isOfSequence);
    const SlideTimeLine &line = m_scene->timeLine();
    // With three steps, the last played being 2, (2 + 1) % 3 gives 0 and the sequence starts over;
    // if none was played it starts with 0.
    const int next = last == m_played.rend() ? 0 : (last->step + 1) % line.stepCount(sequence);
    // Looks from the end for the latest time this very step was played. If there is one,
    // mayRestart decides by its time whether the step may run again; otherwise the click has no
    // effect.
    const auto former = std::find_if(m_played.rbegin(), m_played.rend(), [&](const PlayedStep &step) { return isOfSequence(step) && step.step == next; });
    if (former == m_played.rend() || line.mayRestart(sequence, next, former->time))
        playStep(sequence, next);
}

void KShowView::followMedia()
{
    if (m_media)
        tellMedia();
    // Comes after tellMedia, so listeners hear of media during a transition too, while bookmarks
    // wait.
    if (!m_scene || m_transition || m_film)
        return;
    for (const auto &[medium, bookmark] : m_media->passedBookmarks()) {
        const int sequence = m_scene->timeLine().sequenceOfBookmark(medium, bookmark);
        // Triggered sequences have numbers above 0; anything else means that no sequence hangs on
        // this bookmark.
        if (sequence > 0)
            playTriggered(sequence);
    }
}

/// Whether a listener answers.
static bool tellOfClick(drawing::AbstractShape *control)
{
    auto *presentation = dynamic_cast<KVPresentation *>(documentOf(control));
    // The script object is made for this event alone. True needs all of it: a presentation, the
    // object and a fireEvent that returns false.
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    return presentation && SUCCEEDED(createZavShape(presentation, control, shape.put()))
        && !presentation->application()->fireEvent(shape.get(), EventControlClicked, 0, control->nameValue());
}

// True means that the click is used up; false lets takeMouse go on to the next step. Web pages
// come first, then the sequence of the shape, its action, controls and at last a plain film or
// sound.
bool KShowView::clickObject(const QPoint &point)
{
    if (!m_scene || m_transition || m_cover.isValid())
        return false;
    const ClickedWebPage web = webPageAt(point);
    if (const auto window = web.address.isEmpty() ? nullptr : m_show->object<vynoldapi::SlideShowWindow>()) {
        zavNotfiyArg1<ClickedWebPage> notify(NotifyShowWebPage, window.get(), web);
        window->FireCoreNotify(&notify);
        return true;
    }
    const QRect slide = slideRect();
    const SlideAction *found = actionAt(point, SlideAction::OnClick);
    const std::optional<SlideAction> action = found ? std::optional(*found) : std::nullopt; // who hears of a step may change the slide
    // Only shapes of the slide play something.
    const unsigned film = m_scene->fullScreenMedium(mediumLooks());
    // A full-screen medium takes the click wherever it falls. An action on a page above gives 0,
    // since its number could belong to a different shape of this slide.
    const unsigned shape = film ? film : action ? (action->pagesAbove ? 0 : action->shape) : shapeAt(point);
    if (!m_scene->isShown(shape, m_played, 0, mediumLooks()))
        return false;
    const int sequence = m_scene->timeLine().sequenceOfShape(shape);
    // PlayMedium isn't followed as an action: it falls through to togglePause below unless a
    // sequence has answered.
    const bool isAction = action && action->kind != PlayMedium;
    // Before its link leads to another slide.
    if (sequence > 0)
        playTriggered(sequence);
    if (isAction)
        follow(*action);
    // Returns without touching the slide again, as the link may have led elsewhere or ended the
    // show.
    if (isAction || sequence > 0)
        return true;
    if (drawing::AbstractShape *control = shapeOfSlide(m_order->slide(), shape); control && control->isControlShape() && (tellOfClick(control) || !m_order)) // whoever heard it may have ended the show
        return true;
    QRectF place;
    // Without a shape the search goes by the places of media, as for the media bar.
    const unsigned medium = shape ? shape : m_scene->mediumAt(point - slide.topLeft(), m_played, mediumLooks(), &place);
    if (!mediumOfSlide(m_order->slide(), medium))
        return false;
    togglePause(medium);
    return true;
}

// Clicks and keys both end here, so either way the command is noted as input before it runs.
void KShowView::togglePause(unsigned medium)
{
    const QString command = QStringLiteral("togglePause");
    note(ShowInput::Medium, { medium, command });
    runMedia(medium, command);
}

bool KShowView::playByKey()
{
    if (!m_scene || m_transition || m_cover.isValid())
        return false;
    const std::vector<ShowMedia::Playing> playing = m_media->playing();
    // Lowest first: 0 for media in the playing list, 1 for those m_media doesn't have yet, 2 for
    // those it has but doesn't list as playing. So the key first reaches what runs, then what is
    // new, then what can be repeated.
    const auto rank = [&](unsigned medium) {
        const bool isPlaying = std::any_of(playing.begin(), playing.end(), [=](const ShowMedia::Playing &each) { return each.slide == page() && each.medium == medium; });
        return isPlaying ? 0 : m_media->has(page(), medium) ? 2 : 1;
    };
    std::vector<unsigned> media = m_scene->media();
    // remove_if only moves the wanted media to the front; what lies behind last is left over and
    // must not be read, so the search ends there.
    const auto last = std::remove_if(media.begin(), media.end(), [this](unsigned medium) { return !ownMedium(page(), medium) || !m_scene->isShown(medium, m_played, 0, mediumLooks()); });
    const auto next = std::min_element(media.begin(), last, [&](unsigned a, unsigned b) { return rank(a) < rank(b); });
    if (next == last)
        return false;
    // A medium with its own sequence is played through it, just as a click would do.
    if (const int sequence = m_scene->timeLine().sequenceOfShape(*next); sequence > 0)
        playTriggered(sequence);
    else
        togglePause(*next);
    return true;
}

// Collects the points that Tab visits: centres of actions and shapes, each kept only if a click on
// that very point would do something.
std::vector<QPoint> KShowView::clickPlaces()
{
    std::vector<QPoint> places;
    const QRect slide = slideRect();
    if (!m_scene || !m_order->slide())
        return places;
    // Pixels for each twip, the inverse of the factor in shapeAt.
    const double scale = slide.width() / getSlideSizeF(m_order->slide()->getPresentation()).width();
    const auto add = [&](const QRectF &place) {
        const QPoint point = slide.topLeft() + (place.center() * scale).toPoint();
        // A shape and its action often share a centre; the search in places keeps Tab from
        // stopping there twice.
        if ((actionAt(point, SlideAction::OnClick) || beginsSomething(point)) && std::find(places.begin(), places.end(), point) == places.end())
            places.push_back(point);
    };
    actionAt(slide.center(), SlideAction::OnClick); // reads them
    // Goes through a copy, which is empty if actionAt returned before it read the list.
    for (const SlideAction &action : m_actions.value_or(std::vector<SlideAction>()))
        add(action.place.boundingRect());
    const VynShapeTree *shapes = m_order->slide()->getShapeTree();
    for (int i = 0; i < shapes->childCount(); ++i)
        add(calcShapeAchorRect(shapes->childAt(i)));
    // Reading order, by rows and then from the left: (20, 40), (300, 10), (5, 10) become (5, 10),
    // (300, 10), (20, 40).
    std::sort(places.begin(), places.end(), [](const QPoint &a, const QPoint &b) { return std::make_pair(a.y(), a.x()) < std::make_pair(b.y(), b.x()); });
    return places;
}

// The author's tip comes first, else the content of the shape. The result is empty if neither is
// there.
QString KShowView::placeInWords(const QPoint &point)
{
    const SlideAction *action = actionAt(point, SlideAction::OnClick);
    if (action && !action->tip.isEmpty())
        return action->tip;
    ISlideBase *page = m_order->slide();
    for (int above = action ? action->pagesAbove : 0; page && above; --above)
        page = page->getFollowedSlide();
    // Without an action it is the shape at the point; with one it is its shape or, for a link in
    // text, the shape around the text. It is looked up on the page that the action lies on, as
    // numbers repeat between pages.
    drawing::AbstractShape *shape = page ? shapeOfSlide(page, !action ? shapeAt(point) : action->shape ? action->shape : action->textOf) : nullptr;
    return shape ? contentInWords(shape) : QString();
}

bool KShowView::pointToNext(bool isForward)
{
    const std::vector<QPoint> places = clickPlaces();
    const int count = int(places.size());
    constexpr int Near = 3; // the pointer lies on whole pixels of another view
    // Horizontal and vertical distance are added: (101, 52) is 3 from (100, 50) and still counts
    // as there.
    const auto isHere = [this](const QPoint &place) { return (place - m_pointer.at).manhattanLength() <= Near; };
    const int here = m_pointsByKey ? int(std::find_if(places.begin(), places.end(), isHere) - places.begin()) : count;
    // Here equal to count means nowhere yet, so it starts with the first place or, backwards, the
    // last. Of four places, forward from 3 gives 4, which is out of range: the method returns
    // false, and the next Tab starts anew with 0.
    const int next = here == count ? (isForward ? 0 : count - 1) : here + (isForward ? 1 : -1);
    m_pointsByKey = next >= 0 && next < count;
    if (!m_pointsByKey)
        return false;
    // Before updateCursor and placeInWords, which both ask about this place.
    m_pointer.at = places[size_t(next)];
    int x = m_pointer.at.x(), y = m_pointer.at.y();
    MapToGlobal(&x, &y);
    QCursor::setPos(x, y);
    showPointer();
    updateCursor();
    if (QAccessible::isActive())
        speech::say(placeInWords(m_pointer.at));
    return true;
}

bool KShowView::takePictures(const QMimeData &pictures, const QPoint *point)
{
    ISlide *slide = m_order ? m_order->slide() : nullptr;
    if (!slide || m_cover.isValid() || IsAtKiosk() || !mayDo(m_show->object<IKDocument>().get(), RightEdit))
        return false;
    // Without a point the caller only asks whether pictures may be dropped here.
    if (!point)
        return true;
    // From twips to EMU, 635 to the twip. As partOf gives fractions of the slide, the middle of a
    // page 14400 twips wide lies at 0.5 * 9144000 = 4572000.
    const QSizeF page = getSlideSizeF(slide->getPresentation()) * EmuPerTwip;
    const QPointF part = partOf(*point);
    QList<drawing::AbstractShape *> added;
    return scriptObjects().dropOntoPage(&pictures, slide->getShapeTree(), { part.x() * page.width(), part.y() * page.height() }, &added,
               zbase::tv_stdptr<IKShapeRange>().put())
        == S_OK;
}

// ---- The mouse ----

/// It belongs to the document only when the show is over, which may take an hour.
void KShowView::backUpInk() const
{
    auto *presentation = m_preview || m_film ? nullptr : dynamic_cast<KVPresentation *>(m_document.get());
    if (!presentation || !mayKeepInk(presentation))
        return;
    // The lambda holds a copy of the ink as it is now, so each finished stroke and each erasure
    // has to call this again.
    presentation->autoSave().setPending(QStringLiteral("ink"), [ink = m_ink] { ink.put(); });
}

// True means that the tool has used the event, so that takeMouse neither hovers nor steps on.
bool KShowView::useTool(uint32_t action, int button, ZAV_ShiftState shift, const QPoint &point)
{
    const QRect slide = slideRect();
    // A dark or white screen is a board to draw on.
    const InkSheet sheet = this->sheet();
    if (m_transition || !sheet.slide || slide.isEmpty())
        return false;
    const QPointF part = partOf(point);
    // A press counts for the left button, and a move counts as a drag only while that button is
    // down.
    const bool isPressed = action == MousePress && button == 0, isDragged = action == mouseAction(MouseMove) && shift & LeftButton;
    if (m_pointer.tool == ShowPointer::Eraser) {
        // Strokes of this show are tried first. Only if none is hit does the eraser turn to ink
        // kept in the document, at one point given as a line from place to place.
        if ((isPressed || isDragged) && m_ink.eraseAt(sheet, part)) {
            backUpInk();
            note(ShowInput::InkErase, { part });
            InvalidateRect(nullptr);
        } else if ((isPressed || isDragged) && !keptInk().empty()) {
            const QSizeF page = getSlideSizeF(sheet.slide->getPresentation());
            const QPointF place(part.x() * page.width(), part.y() * page.height());
            eraseInk(sheet.slide->getShapeTree(), GetPresentation()->GetTextTransactionTool(), { place, place });
        }
        // Click and release are used up even if nothing was erased, or the show would step on.
        // Plain moves give false and still hover.
        return isPressed || isDragged || ((action == MouseClick || action == MouseRelease) && button == 0);
    }
    if (m_pointer.tool != ShowPointer::Pen)
        return false;
    if (isPressed) {
        m_ink.begin({ sheet, m_pointer.pen, m_pointer.form, m_pointer.inkColor }, part);
        note(ShowInput::InkBegin, { m_pointer.pen, m_pointer.form, m_pointer.inkColor, part });
    } else if (isDragged) {
        m_ink.draw(part);
        note(ShowInput::InkDraw, { part });
    } else if (action == MouseRelease) {
        m_ink.end();
        backUpInk();
    } else {
        // The left click that belongs to a stroke must not turn the slide; wheel, right button and
        // plain moves go on to takeMouse.
        return action == MouseClick && button == 0;
    }
    InvalidateRect(nullptr);
    return true;
}

/// Nobody meant to draw it.
void KShowView::dropStroke()
{
    if (!m_ink.isDrawing())
        return;
    // A copy, since eraseAt may take the stroke out of the list while its points are still needed
    // for the note.
    const InkStroke stroke = m_ink.strokes().back();
    m_ink.eraseAt(stroke.sheet, stroke.points.first());
    note(ShowInput::InkErase, { stroke.points.first() });
    backUpInk();
    InvalidateRect(nullptr);
}

// Handles the mouse of both the audience's view and the speaker's. Place and side are stored
// first, because the tools, the cursor and the media bar read them.
HRESULT KShowView::takeMouse(bool ofSpeaker, int action, int button, ZAV_ShiftState shift, const QPoint &point)
{
    if (!m_order)
        return NotHandled;
    m_isSpeakersMouse = ofSpeaker;
    m_pointer.at = point;
    noteVisitor();
    if (useTool(uint32_t(action), button, shift, point)) {
        showPointer();
        return S_OK;
    }
    const bool isKiosk = IsAtKiosk();
    switch (uint32_t(action)) {
    case mouseAction(MouseMove):
        showPointer();
        updateCursor();
        // The light is painted by the view itself, so each move needs a repaint.
        if (m_pointer.isLight()) {
            noteLight();
            InvalidateRect(nullptr);
        }
        hover(point);
        return S_OK;
    // A hand that trembles still clicks, but with a light people point along the words.
    case MouseDragQuery: return m_pointer.isLight() ? HRESULT(StartLocalDrag) : HRESULT(NoDrag);
    // At a kiosk the wheel is used up without effect. Forward it also stops at the end, so that
    // turning it too far doesn't close the show.
    case mouseAction(MouseWheelForward): return isKiosk ? S_OK : run(ShowCommand::Previous);
    case mouseAction(MouseWheelBack): return isKiosk || m_order->isAtEnd() ? S_OK : run(ShowCommand::Next);
    case MouseClick: m_typed = 0; break;
    default: return NotHandled;
    }
    // IgnoreLeftRelease in OnEvent sets this for a single left click; the exchange clears it at
    // once.
    if (button == 0 && std::exchange(m_ignoresClick, false))
        return S_OK;
    if (button == 0 && clickObject(point))
        return S_OK;
    // Visitors of a kiosk can use what lies on the slide, but a click beside it doesn't turn it.
    if (isKiosk)
        return S_OK;
    // A slide that doesn't advance on click still plays its steps: of three, a click with
    // m_nextStep 2 goes on, with 3 it is swallowed.
    if (button == 0 && !m_advancesOnClick && !m_cover.isValid()
        && (!m_scene || m_nextStep >= m_scene->timeLine().stepCount()))
        return S_OK;
    if (button == 1 && m_show->GetRightClickMenu()) {
        openMenu(point);
        return S_OK;
    }
    return run(button == 0 ? ShowCommand::Next : ShowCommand::Previous);
}

// ---- Keys ----

bool KShowView::typeDigit(ULONG key)
{
    // Digits of the main row and of the number pad count alike; -1 is any other key.
    const int digit = key >= '0' && key <= '9' ? int(key - '0')
        : key >= KeyNumpad0 && key <= KeyNumpad0 + 9 ? int(key - KeyNumpad0)
                                                     : -1;
    if (digit < 0)
        return false;
    // 1 and then 2 give 12. The number has six digits at most: after 123456 a 7 begins a new one,
    // so it can't overflow.
    m_typed = m_typed > 99999 ? digit : m_typed * 10 + digit;
    return true;
}

namespace {

// Pairs a key code, which for letters is the capital, with the command it runs.
struct Key {
    uint32_t key;
    uint32_t command;
};
// Searched last in OnKeyboard. Digits, H, S, A, Tab and the menu key are dealt with earlier, so
// outside a kiosk an entry for H, S, A or a digit would have no effect here.
constexpr Key kKeys[] = {
    { KeyEscape, ShowCommand::EndShow },
    { KeyMinus, ShowCommand::EndShow },
    { KeySubtract, ShowCommand::EndShow },
    { KeySpace, ShowCommand::Next },
    { KeyEnter, ShowCommand::Next },
    { KeyRight, ShowCommand::Next },
    { KeyDownArrow, ShowCommand::Next },
    { KeyPageDown, ShowCommand::Next },
    { 'N', ShowCommand::Next },
    { KeyBackspace, ShowCommand::Previous },
    { KeyLeft, ShowCommand::Previous },
    { KeyUpArrow, ShowCommand::Previous },
    { KeyPageUp, ShowCommand::Previous },
    { 'P', ShowCommand::Previous },
    { KeyHome, ShowCommand::First },
    { KeyEnd, ShowCommand::Last },
    { 'E', ShowCommand::EraserAll },
    { 'B', ShowCommand::BlackScreen },
    { KeyPeriod, ShowCommand::BlackScreen },
    { KeyDecimal, ShowCommand::BlackScreen },
    { 'W', ShowCommand::WhiteScreen },
    { KeyComma, ShowCommand::WhiteScreen },
    { KeyF1, ShowCommand::Help },
};
// With Ctrl only this table counts, and its letters differ from the plain ones: P takes the pen
// instead of going back, E the eraser instead of erasing everything.
constexpr Key kKeysWithCtrl[] = {
    { 'P', ShowCommand::BallpointPen },
    { 'I', ShowCommand::Highlighter },
    { 'A', ShowCommand::Arrowhead },
    { 'E', ShowCommand::EraserOne },
    { 'M', ShowCommand::ShowHideInk },
    { 'L', ShowCommand::LaserPenShortcut },
    { 'S', ShowCommand::AllSlides },
};

}

// The order of the tests matters: Alt and Ctrl first, then Escape for a tool in hand, Tab and
// Enter for pointed places, typed numbers, single letters and at last the table. NotHandled leaves
// a key to others.
HRESULT KShowView::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (!m_order || event != KeyDown)
        return NotHandled;
    const bool isKiosk = IsAtKiosk();
    noteVisitor();
    if (shift & AltKey)
        return key == 'P' && !isKiosk && playByKey() ? S_OK : NotHandled;
    if (shift & CtrlKey) {
        for (const Key &entry : kKeysWithCtrl) {
            if (entry.key == key && !isKiosk)
                return run(entry.command);
        }
        return NotHandled;
    }
    // The tool is put down first.
    if (m_pointer.tool != ShowPointer::Arrow && key == KeyEscape)
        return run(ShowCommand::Arrowhead);
    if (key == KeyTab && m_pointer.tool == ShowPointer::Arrow) {
        // Keys come from the speaker's side whenever there is one, so pointing happens in that
        // view.
        m_isSpeakersMouse = bool(m_podium);
        return pointToNext(!(shift & ShiftKey)) ? S_OK : NotHandled;
    }
    // Any key but Shift ends the pointing; Shift is spared because Shift+Tab goes backwards. If
    // the click finds nothing, Enter goes on and means the next step.
    if (key != KeyShift && std::exchange(m_pointsByKey, false) && key == KeyEnter && clickObject(m_pointer.at))
        return S_OK;
    if (!isKiosk) {
        if (typeDigit(key))
            return S_OK;
        // Some keyboards need Shift for each digit.
        if (const int number = key == KeyShift ? 0 : std::exchange(m_typed, 0); number && key == KeyEnter) {
            // 1, 2, Enter leads to number 12. Enter is used up even if there is no such slide,
            // while any other key but Shift drops the number.
            if (goToNumber(number))
                showSlide(WithTransition);
            return S_OK;
        }
        switch (key) {
        case 'H':
            m_order->nextOfAll();
            showSlide(AtOnce);
            return S_OK;
        case 'S': return run(m_paused ? ShowCommand::Resume : ShowCommand::Pause);
        case 'A':
            setArrow(m_pointer.arrow == ShowPointer::Never ? ShowPointer::Automatic : ShowPointer::Never);
            return S_OK;
        case KeyMenu:
            m_isSpeakersMouse = bool(m_podium); // the audience needn't read it
            // An x below zero is no place on the slide, so the menu opens at its corner.
            if (m_show->GetRightClickMenu())
                openMenu(m_pointer.at.x() < 0 ? slideRect().topLeft() : m_pointer.at);
            return S_OK;
        }
    }
    for (const Key &entry : kKeys) {
        // Whoever stands before a kiosk presses anything; only Escape is meant.
        if (entry.key == key && (!isKiosk || key == KeyEscape))
            return run(entry.command);
    }
    return NotHandled;
}

HRESULT KShowView::OnEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    // A timer with another number falls through to NotHandled.
    if (code == TimerExpired && m_order && int(a) == m_clock) {
        pass(int(b));
        return S_OK;
    }
    if (code == IgnoreLeftRelease)
        m_ignoresClick = a != 0;
    else if (code == PressBecameGesture)
        dropStroke();
    else
        return NotHandled;
    return S_OK;
}

HRESULT KShowView::OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    switch (code) {
    case ClientSizeChanged:
        // Sizes that come while the show rests are dropped; SomebodyLooks asks for the size again.
        if (!m_rests && a > 0 && b > 0)
            SetClientSize(int(a), int(b));
        return S_OK;
    case NobodyLooks:
        m_isUnseen = true;
        restUnseen();
        m_sounds.setResting(true);
        // Remembers that the pause came from here. A show that the speaker had paused stays paused
        // when somebody looks again.
        if (!m_paused && SUCCEEDED(run(ShowCommand::Pause)))
            m_rests = true;
        return S_OK;
    case SomebodyLooks: {
        m_isUnseen = false;
        restUnseen();
        m_sounds.setResting(false);
        if (std::exchange(m_rests, false))
            run(ShowCommand::Resume);
        // Makes up for changes of size that were ignored during the rest; an empty pane is left
        // out.
        int width = 0, height = 0;
        if (m_pane)
            m_pane->GetClientSize(&width, &height);
        if (width > 0 && height > 0)
            SetClientSize(width, height);
        return S_OK;
    }
    default: return E_FAIL;
    }
}
