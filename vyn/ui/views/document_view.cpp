/*
 * Passes what happens to the widget of one pane on to the core view behind it: mouse, keys, wheel,
 * touch, input methods and drags. Mouse and key events go through event() first, which drops those
 * that a running show forbids and remembers the text selection at a press, so that the release can
 * tell whether something new was selected. Wheel and pinch share m_zoomPoint and m_zooming, which
 * hold for one call into the core view while viewGetViewZoomPointNotify answers from them. Details
 * of the pane come from IKPaneInfo, and views without it get plainer behaviour.
 */
#include "vyn/ui/views/document_view.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/style/draw_help.h"
#include "core/app/view/ime.h"
#include "core/app/view/scroll_bar.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/base/notify_records.h"
#include "core/layer/share_info.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/windows/front.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/ui/comments/comment_card.h"
#include "vyn/ui/media/slide_media_bar.h"
#include "vyn/view/controls/document_control.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QWheelEvent>

namespace {

// Qt counts turns in eighths of a degree, so 120 is the 15-degree notch of a common mouse wheel.
constexpr int WheelStep = 120;

zbase::tv_stdptr<IKPaneInfo> paneInfo(IKView *view)
{
    return zbase::queryInterface<IKPaneInfo>(view);
}

bool isShowRunning()
{
    // Without an application or a window list the loop doesn't run, and no show counts as running.
    IKApplication *application = KxApplication::coreApplication();
    IKCoreObjects *windows = application ? application->windows() : nullptr;
    for (uint32_t i = 0; windows && i < windows->GetCount(); ++i) {
        // One that somebody reads in a document window, or a preview, disturbs no other window.
        if (static_cast<IKWindow *>(static_cast<IKVynWindow *>(windows->GetItem(i)))->GetWindowKind() == IKWindow::ShowWindow)
            return true;
    }
    return false;
}

IKVynApplication *program()
{
    return static_cast<IKVynApplication *>(KxApplication::coreApplication());
}

/// With a tool.
bool isDrawing()
{
    const GlobalFilterMgr *tools = program() ? program()->getGlobalFilterMgr() : nullptr;
    return tools && tools->activeShareInfo(ShareDrawingTools);
}

/// Fingers turn slides there.
bool showsSlides(int pane)
{
    return pane == PresenterShowView || pane == ReadingView;
}

}

KxVynView::KxVynView(QWidget *parent, IKView *view, KxScrollBar *horizontal, KxScrollBar *vertical, const QString &name)
    : KxView(parent, view, horizontal, vertical, name)
    , m_ime(this)
{
    // A widget without a core view stays bare: no input method, no event target, no gestures.
    if (!view)
        return;
    view->SetIme(&m_ime);
    Set_ViewEvent(view->GetViewEvent());
    Set_ActionTarget(view->GetActionTarget());
    if (comments())
        m_comments = new KxCommentWidget(this);
    // No pointer is kept: the bar is a child of this widget, and Qt deletes it along with it.
    if (view->GetDocumentControl())
        new KxVynMediaBarWidget(this);
    // Panes that show slides need holding and panning as well, for fingers that turn slides; the
    // others get along with pinching.
    enableGesture(showsSlides(paneKind()) ? KxGesture::TapAndHold | KxGesture::Pan | KxGesture::Pinch : KxGesture::Pinch);
}

KxVynView::~KxVynView()
{
    // The core view holds a bare pointer to a member of this widget, so it has to be taken back
    // before the member goes. If another input method was set since, that one stays.
    if (coreView() && coreView()->GetIme() == &m_ime)
        coreView()->SetIme(nullptr);
    if (comments())
        comments()->setPopup(nullptr);
}

KCommentHandler *KxVynView::comments() const
{
    // A control of another type gives null here, just as a view without any control does.
    const auto *control = coreView() ? dynamic_cast<VynAbstractDocumentControl *>(coreView()->GetDocumentControl()) : nullptr;
    return control ? control->comments() : nullptr;
}

int KxVynView::paneKind() const
{
    const auto info = paneInfo(coreView());
    return info ? info->GetPaneKind() : 0;
}

// ---- Events ----

/// The presenter's program is in sight beside the show: only going to another slide by the thumbnails is safe then.
bool KxVynView::isRefusedDuringShow(const QEvent &event) const
{
    const int kind = paneKind();
    // Panes outside this list, such as the show itself, keep getting their events.
    if (kind != ThumbnailsView && kind != SlideView && kind != OutlineView && kind != SorterView
        && kind != MasterThumbnailsView && kind != MasterView)
        return false;
    if (!isShowRunning())
        return false;
    if (event.type() == QEvent::KeyPress) {
        const int key = static_cast<const QKeyEvent &>(event).key();
        // True means refused. Arrow keys pass only while no text is edited: Down may go to the
        // next slide, but the same key inside a text box is held back.
        return selection::editedText() || (key != Qt::Key_Up && key != Qt::Key_Down && key != Qt::Key_Left && key != Qt::Key_Right);
    }
    if (event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonRelease)
        return kind != ThumbnailsView || static_cast<const QMouseEvent &>(event).button() != Qt::LeftButton;
    // What has no exception above ends here: moves, double clicks and released keys.
    return true;
}

/// Thumbnails and outline share a place: they are told when they come back.
void KxVynView::tellSidePane()
{
    const int kind = paneKind();
    IKWindow *window = coreView() ? coreView()->GetWindow() : nullptr;
    // Both kinds of side pane send the same event; its argument says which of them has come into
    // sight.
    if (!window || !viewEvent() || (kind != ThumbnailsView && kind != OutlineView))
        return;
    if (const auto events = zbase::queryInterface<IGeneralEvent>(window))
        events->OnEvent(SidePaneShown, kind == OutlineView ? ViewType::Outline : ViewType::Thumbnails, 0);
}

bool KxVynView::event(QEvent *event)
{
    switch (int(event->type())) {
    case IdleRefreshEvent:
        if (viewEvent())
            viewEvent()->OnEvent(ViewIdle, 0, 0);
        break;
    case QEvent::Show:
        tellSidePane();
        break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        // A click or key ends a turn of the wheel. Otherwise 80 left from an earlier turn and a
        // new 40 would add up to a step that nobody meant.
        if (event->type() != QEvent::MouseMove) // hands on a touch pad never keep still
            m_wheel = QPoint();
        // True tells Qt that the event is dealt with, so the base class never sees it.
        if (isRefusedDuringShow(*event))
            return true;
        break;
    }
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick) {
        // This must come before the base class handles the press, which may move the selection.
        // Null with an empty range stands for no edited text.
        const drawing::TextFrameControl *text = selection::editedText();
        m_textBefore = text;
        m_rangeBefore = text ? selection::rangeIn(text) : TxBeanGCPRange();
    }
    if (event->type() != QEvent::MouseButtonRelease)
        return KxView::event(event);
    // Handling the release can run code that deletes this view, so members are read afterwards
    // only if the guard still holds.
    const QPointer<KxVynView> alive(this);
    const bool taken = KxView::event(event);
    if (alive && m_subWindow && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton)
        offerFormats(static_cast<QMouseEvent *>(event)->globalPos());
    return taken;
}

/// For text that the mouse has just selected; with a drawing tool, the next stroke may begin where they would lie.
void KxVynView::offerFormats(const QPoint &position)
{
    drawing::TextFrameControl *text = selection::editedText();
    const TxBeanGCPRange range = text ? selection::rangeIn(text) : TxBeanGCPRange();
    // Compares with the state at the press. A range of start 3 and length 0 that became start 3
    // and length 5 is new, while a click that leaves the five letters selected offers nothing
    // again.
    const bool isSame = text == m_textBefore && range.start == m_rangeBefore.start && range.length == m_rangeBefore.length;
    if (!text || !range.length || isSame || isDrawing())
        return;
    // Above the line: whoever changes the look of large letters wants to see them.
    QFont font;
    const auto pane = zbase::queryInterface<IKPaneInfo>(coreView());
    // Without a font the bar opens right at the pointer; with one of 48 pixels it opens 48 pixels
    // higher.
    const int height = pane && SUCCEEDED(pane->GetTypingFont(&font)) ? font.pixelSize() : 0;
    m_subWindow->mainWindow()->showMiniToolBar(QStringLiteral("Text Edit Popup Menu"), true, position - QPoint(0, height));
}

/// Whoever converts written text again says which letters the new ones replace, as seen from the caret.
void KxVynView::inputMethodEvent(QInputMethodEvent *event)
{
    QString text;
    int anchor = 0, cursor = 0;
    // Ordinary typing replaces nothing and skips this, going straight to the base class.
    const auto pane = event->replacementLength() > 0 ? zbase::queryInterface<IKPaneInfo>(coreView()) : nullptr;
    if (pane && SUCCEEDED(pane->GetEditedParagraph(&text, &anchor, &cursor))) {
        // Selects the old letters so that what the base class inserts takes their place. With the
        // caret at 8, a start of -3 and a length of 3, letters 5 to 8 are selected.
        pane->SelectInParagraph(cursor + event->replacementStart(), event->replacementLength());
        // With neither final nor composed text nothing would overwrite the selection, so a Delete
        // key removes it.
        if (event->commitString().isEmpty() && event->preeditString().isEmpty() && viewEvent())
            viewEvent()->OnKeyboard(KeyDown, KeyDelete, 0);
    }
    KxView::inputMethodEvent(event);
}

/// The list of writings opens below this place. In a vertical line that is below the word, or it would cover what is composed.
static QRect placeOfComposed(const ZxIme *ime, QRect caret)
{
    // A caret wider than it is high marks a vertical line. Horizontal lines, and moments without
    // composing, keep the plain caret rectangle.
    const drawing::TextFrameControl *text = ime && ime->isComposing() && caret.width() > caret.height() ? selection::editedText() : nullptr;
    if (!text)
        return caret;
    // The insertion point lies inside the composed text, so the input method's own cursor is
    // subtracted to find where that text begins. With the insertion at 12, a cursor of 2 and four
    // composed letters, the result joins the carets at 10 and 14.
    const int start = text->getTextSelection(false)->getInsertion() - ime->cursor();
    return text->caretAt(start) | text->caretAt(start + ime->composed().size());
}

QVariant KxVynView::inputMethodQuery(Qt::InputMethodQuery query) const
{
    if (query == Qt::ImCursorRectangle)
        return placeOfComposed(zxime(), KxView::inputMethodQuery(query).toRect());
    // Presenter panes show text that nobody types in.
    const int kind = coreView() ? coreView()->GetKind() : 0;
    // The second test relies on the presenter's note and outline kinds standing next to each other
    // in their enumeration.
    const bool presenter = kind == PresenterShowView || (kind >= PresenterNotesView && kind <= PresenterOutlineView);
    if (query == Qt::ImEnabled && presenter)
        return false;
    if (query == Qt::ImFont) {
        QFont font;
        const auto pane = zbase::queryInterface<IKPaneInfo>(coreView());
        return pane && SUCCEEDED(pane->GetTypingFont(&font)) ? QVariant(font) : KxView::inputMethodQuery(query);
    }
    // Input methods convert what stands around the caret again, and learn from it.
    QString text;
    int anchor = 0, cursor = 0;
    // Only these four queries need the paragraph; the others go to the base class without fetching
    // it.
    const bool aboutText = query == Qt::ImSurroundingText || query == Qt::ImCurrentSelection
        || query == Qt::ImCursorPosition || query == Qt::ImAnchorPosition;
    const auto pane = aboutText ? zbase::queryInterface<IKPaneInfo>(coreView()) : nullptr;
    if (!pane || FAILED(pane->GetEditedParagraph(&text, &anchor, &cursor)))
        return KxView::inputMethodQuery(query);
    switch (query) {
    case Qt::ImSurroundingText:
        return text;
    case Qt::ImCurrentSelection:
        // Anchor and cursor are positions in the paragraph's text, and people also select
        // backwards: anchor 9 and cursor 4 give the five letters from 4 on.
        return text.mid(qMin(anchor, cursor), qAbs(anchor - cursor));
    case Qt::ImAnchorPosition:
        return anchor;
    // Only the cursor position is left by now, as the paragraph is fetched for no other query.
    default:
        return cursor;
    }
}

void KxVynView::wheelEvent(QWheelEvent *event)
{
    // Accepted even when nothing follows, or Qt would offer the turn to the parent widget.
    event->accept();
    if (!viewEvent() || (KxApplication::instance() && KxApplication::instance()->isShellLocked()))
        return;
    const QPoint delta = event->angleDelta();
    // A slanted turn counts as a vertical one; the sideways part is added only when there is no
    // vertical part.
    if (delta.y())
        m_wheel.ry() += delta.y();
    else
        m_wheel.rx() += delta.x();
    // Touch pads turn in small portions; documents move in whole steps.
    if (qAbs(m_wheel.y()) < WheelStep && qAbs(m_wheel.x()) < WheelStep)
        return;
    const ZAV_ShiftState shift = _QtButtons_to_ZavShiftState(event->buttons());
    const QPoint point = event->position().toPoint();
    // One event may hold several steps: 300 makes two of them and leaves 60, which is dropped at
    // the end.
    while (qAbs(m_wheel.y()) >= WheelStep) {
        const bool forward = m_wheel.y() > 0;
        m_wheel.ry() -= forward ? WheelStep : -WheelStep;
        m_zoomPoint = point;
        // Set for this one call only. If the core view zooms because Ctrl is down, it asks for the
        // point to keep in place and gets the pointer's position.
        m_zooming = shift & CtrlKey;
        viewEvent()->OnMouse(
            int((forward ? MouseWheelForward : MouseWheelBack) & 0xFFFF), -1, shift, point.x(), point.y());
        m_zooming = false;
    }
    // Without a horizontal bar nothing would shorten the rest, so the test for the bar also keeps
    // this loop from running on forever.
    while (horizontalBar() && qAbs(m_wheel.x()) >= WheelStep) {
        const int step = m_wheel.x() > 0 ? WheelStep : -WheelStep;
        m_wheel.rx() -= step;
        // A step to the positive side lowers the bar's value by 480, one to the other side raises
        // it by as much.
        horizontalBar()->getScrollObject()->setValue(horizontalBar()->getScrollObject()->value() - 4 * step);
        onHorzScrollReleased();
    }
    // What remains is below a step on both axes, or sideways without a bar. Dropping it keeps a
    // slight sideways drift from adding up over many vertical steps.
    m_wheel = QPoint();
}

void KxVynView::resizeEvent(QResizeEvent *event)
{
    KxView::resizeEvent(event);
    // Posted, so the window hears of it after this resize is finished. Qt deletes the event once
    // it is delivered.
    if (m_subWindow)
        QCoreApplication::postEvent(m_subWindow, new KEvent(ViewResizedEvent));
}

// ---- Touch ----

FingerGround::Use KxVynView::fingerUse() const
{
    if (!paneInfo(coreView()) || showsSlides(paneKind()))
        return AsMouse;
    switch (paneKind()) {
    case SlideView:
    case MasterView:
    case NotesPageView:
    case HandoutMasterView:
    case NotesMasterView:
        return isDrawing() ? AsMouse : MovesObjects; // a stroke begins at once
    default:
        return Scrolls;
    }
}

void KxVynView::scrollBy(const QPointF &delta)
{
    IKViewportService *viewport = coreView() ? coreView()->GetViewportService() : nullptr;
    if (!viewport || !horizontalBar() || !verticalBar())
        return;
    // DPtoLP converts positions, not distances, so the origin is converted too and subtracted. If
    // (0, 0) becomes (100, 50) and (0, 30) becomes (100, 80), the way is 30 down.
    POINT points[] = { { 0, 0 }, { int(delta.x()), int(delta.y()) } };
    viewport->DPtoLP(points, 2);
    const auto move = [](KxScrollBar *bar, int by) {
        // Subtracting makes the content follow the finger: pulling down lowers the value and shows
        // what lies above.
        bar->getScrollObject()->setValue(bar->getScrollObject()->value() - by);
    };
    if (int(delta.y())) {
        move(verticalBar(), points[1].y - points[0].y);
        onVertScrollReleased();
    }
    if (int(delta.x())) {
        move(horizontalBar(), points[1].x - points[0].x);
        onHorzScrollReleased();
    }
}

void KxVynView::zoomAt(const QPoint &point, int percent)
{
    const auto info = paneInfo(coreView());
    float now = 0;
    // Equal whole percentages need no work, which spares the core view a zoom for tiny moves of
    // the fingers.
    if (!info || FAILED(info->GetZoom(&now)) || int(now) == percent)
        return;
    m_zoomPoint = point;
    // While SetZoomPercent runs, the notification below finds the point between the fingers;
    // afterwards the flag must be off again so that other zooms aren't drawn there.
    m_zooming = true;
    info->SetZoomPercent(percent);
    m_zooming = false;
}

bool KxVynView::onViewTouchGesture(KxGesture *gesture)
{
    const auto info = paneInfo(coreView());
    if (!info || (gesture->type != KxGesture::Pinch && gesture->type != KxGesture::Pan))
        return KxView::onViewTouchGesture(gesture);
    // Later updates count from the zoom at the start, not from the last update. From 80 percent, a
    // scale of 1.5 gives 120 and a scale of 6 stops at 400. If GetZoom fails, the earlier value
    // stays, 100 at first.
    if (gesture->state == KxGesture::Started)
        info->GetZoom(&m_pinchStart);
    else if (gesture->state != KxGesture::Updated)
        gesture->setContinueScroll(gesture->trigger == KxGesture::ByPan);
    else if (gesture->trigger == KxGesture::ByPan)
        scrollBy(gesture->delta);
    else
        zoomAt(gesture->centre.toPoint(), int(qBound(10.0, gesture->scale * m_pinchStart, 400.0)));
    return true;
}

bool KxVynView::viewGetViewZoomPointNotify(IKView *, zavNotify *notify)
{
    auto *ask = static_cast<zavGetViewZoomPointNotify *>(notify);
    // Outside a zoom by wheel or fingers the question stays unanswered.
    if (m_zooming) {
        ask->point = { m_zoomPoint.x(), m_zoomPoint.y() };
        ask->answered = true;
    }
    return true;
}

// ---- Drags from elsewhere: the program prepares for a drop ----

void KxVynView::dragEnterEvent(QDragEnterEvent *event)
{
    // The window opens them, wherever they fall.
    if (!presentationsIn(event->mimeData()).isEmpty())
        return event->ignore();
    KxView::dragEnterEvent(event);
    // Only an accepted drag prepares the program; leaving and dropping both end that state again.
    if (event->isAccepted() && program())
        program()->enterDropProcess();
}

void KxVynView::dragLeaveEvent(QDragLeaveEvent *event)
{
    KxView::dragLeaveEvent(event);
    if (program())
        program()->leaveDropProcess();
}

void KxVynView::dropEvent(QDropEvent *event)
{
    // Cards of other panes lie there as well.
    for (const KxVynView *view : window()->findChildren<KxVynView *>()) {
        // Panes without comments have no card, and the guarded pointer is also null once a card
        // was deleted.
        if (view->m_comments)
            view->m_comments->hide();
    }
    KxView::dropEvent(event);
    if (program())
        program()->leaveDropProcess();
}

// ---- Focus ----

void KxVynView::viewActivated()
{
    KxView::viewActivated();
    // It may lie beside the one where people worked before.
    if (IKWindow *window = coreView() ? coreView()->GetWindow() : nullptr)
        Front::get().bring(static_cast<IKVynWindow *>(window));
}
