/*
 * Shows the comments of the displayed slide as small labelled bubbles and lets people select,
 * drag, open, write and delete them. markers() works out all places anew from the document, and
 * painting, hits and cards use its result, so they agree. A press keeps the comment in m_pressed,
 * moves change only m_moved, and drop() writes the new position as one step of the history. A new
 * comment goes from add() through edit() to setText() or leaveEmpty(); the serial number of the
 * newest step decides whether its text joins the step that made it and whether an empty one may be
 * undone.
 */
#include "vyn/view/painting/comment_markers.h"

#include "core/base/strings.h"
#include "core/edit/uil_base.h"
#include "core/layer/document_rights.h"
#include "core/layer/root_model.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/store/transaction_tool.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comment_numbers.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/visuals/document_visual.h"
#include "vyn/view/visuals/slide_visual.h"

#include <QClipboard>
#include <QGuiApplication>
#include <algorithm>
#include <cmath>
#include <vector>

namespace {

/// By the author, in the order of the states at rest, under the pointer, selected.
constexpr struct {
    // line is for the outline, paper for the inside. drawCommentMarker() counts on eight rows.
    QRgb line[3], paper[3];
} kColors[] = {
    { { 0xFFEC874B, 0xFFE57D40, 0xFFD97236 }, { 0xFFFFE8C7, 0xFFFADBAF, 0xFFF2CE9B } },
    { { 0xFF09ACB5, 0xFF03A2AB, 0xFF0099A1 }, { 0xFFC7FCFF, 0xFFAFF6FA, 0xFF9BEEF2 } },
    { { 0xFFD72828, 0xFFCC1F1F, 0xFFBF1313 }, { 0xFFFFC7C7, 0xFFFAAFAF, 0xFFF29B9B } },
    { { 0xFF99B210, 0xFFA2BD0B, 0xFF90A803 }, { 0xFFF1FFC7, 0xFFE7FAAF, 0xFFDBF296 } },
    { { 0xFF1575CE, 0xFF0C6BC4, 0xFF0260B8 }, { 0xFFC7E4FF, 0xFFAFD6FA, 0xFF9BC8F2 } },
    { { 0xFFC911AB, 0xFFBF08A1, 0xFFB30095 }, { 0xFFFFC7F6, 0xFFFAAFED, 0xFFF29BE4 } },
    { { 0xFF0DAC2F, 0xFF0AA12A, 0xFF039422 }, { 0xFFC7FFD3, 0xFFAFFABF, 0xFF9BF2AE } },
    { { 0xFF571FE2, 0xFF4D16D9, 0xFF430CCC }, { 0xFFD7C7FF, 0xFFC4AFFA, 0xFFB49BF2 } },
};
constexpr QRgb kLabelColor = 0xFF523002;
// Counted from when the pointer comes upon a marker; moving about on the same one doesn't start it
// again.
constexpr int kPreviewDelay = 500; // milliseconds

// markers() measures labels with this font and paint() draws with it. Both must use the same one,
// or labels no longer fit their bubbles.
QFont labelFont()
{
    QFont font(zrt::l10n::getString(QStringLiteral("DEFAULT_FONT")));
    font.setPixelSize(int(drawing::dpiScaled(12)));
    return font;
}

/// "AB3": who wrote it, and which of his comments it is. Empty for comments of nobody.
QString labelOf(IComment *comment)
{
    QString author = toQString(comment->GetAuthorInitials());
    // Without initials the first letter of the name does. With neither the label stays empty, and
    // markers() leaves the comment out, so it can't be clicked either.
    if (author.isEmpty())
        author = toQString(comment->GetAuthorName()).left(1);
    return author.isEmpty() ? author : author + QString::number(comment->GetIndex());
}

}

const SlideVisual *KCommentHandler::slideVisual() const
{
    const auto *document = dynamic_cast<const VynDocumentVisual *>(m_control->getVisual());
    return document ? document->getDisplayedSlideVisual() : nullptr;
}

ISlide *KCommentHandler::slide() const
{
    const SlideVisual *visual = slideVisual();
    return visual ? dynamic_cast<ISlide *>(visual->getCoreSlide()) : nullptr;
}

// Null when no slide is shown. Code that has got comments from here relies on slide() and
// slideVisual() not being null either.
zbase::tv_stdptr<IComments> KCommentHandler::comments() const
{
    zbase::tv_stdptr<IComments> comments;
    if (ISlide *slide = this->slide())
        slide->getComments(comments.put());
    return comments;
}

// In the order of the document, in device pixels. Later markers lie over earlier ones, both in
// paint() and in at().
QVector<KCommentHandler::Marker> KCommentHandler::markers() const
{
    QVector<Marker> found;
    const SlideVisual *visual = slideVisual();
    const auto comments = this->comments();
    if (!comments || !comments->Count() || !slide()->getPresentation()->getDataFlag(DKPresentationData::ShowsComments))
        return found;
    const QTransform toDevice = visual->calcTransFromCurrent2Device();
    const QFontMetrics metrics(labelFont());
    const QRect page = toDevice.mapRect(visual->rect()).toRect();
    struct Row {
        QPoint begin;
        QRect last; ///< its lowest line
    };
    // Each row begins with a marker at its true place. Those that would cover it are lined up
    // beside it, so where one stands depends on all before it.
    std::vector<Row> rows;
    for (int i = 0; i < comments->Count(); ++i) {
        Marker marker;
        int x = 0, y = 0;
        if (FAILED(comments->Item(i, marker.comment.put())) || FAILED(marker.comment->GetPosition(&x, &y)))
            continue;
        marker.label = labelOf(marker.comment.get());
        if (marker.label.isEmpty())
            continue;
        const QPoint corner = toDevice.map(QPointF(x, y)).toPoint();
        // The additions leave room around the label; 4 pixels of the height are for the tail.
        marker.rect = QRect(corner, QSize(metrics.horizontalAdvance(marker.label) + 11, metrics.height() + 9));
        // Answers and comments on the whole slide have the same place, or nearly so. All can be seen and clicked beside each other.
        constexpr int Gap = 2;
        // Compared with the beginning of the row, not with its last marker, so a row can't creep
        // on over the slide. At a height of 24, corners up to 11 pixels away in both directions
        // belong to it.
        const auto row = std::find_if(rows.begin(), rows.end(), [&](const Row &row) {
            const QPoint way = row.begin - corner;
            return std::max(std::abs(way.x()), std::abs(way.y())) < marker.rect.height() / 2;
        });
        if (row == rows.end()) {
            rows.push_back({ corner, marker.rect });
        } else {
            // right() of a QRect is its last pixel: behind one that covers 100 to 129 the next
            // begins at 131, with one pixel free between them.
            marker.rect.moveTopLeft(row->last.topRight() + QPoint(Gap, 0));
            // Past the right edge of the slide it goes to the left end of the line instead, and if
            // that is too far as well, to a new line below the beginning.
            if (marker.rect.right() > page.right())
                marker.rect.moveTopRight(row->last.topLeft() - QPoint(Gap, 0));
            if (marker.rect.left() < page.left())
                marker.rect.moveTopLeft({ row->begin.x(), row->last.bottom() + Gap });
            // On the same line the rectangle grows, so that the next finds both ends: 100 to 129
            // and 131 to 160 become 100 to 160. A new line starts with this marker alone.
            row->last = marker.rect.top() == row->last.top() ? row->last | marker.rect : marker.rect;
        }
        // Comes last, after the row has noted the place at rest, so the others stay where they are
        // while this one is dragged.
        if (m_dragging && marker.comment == m_pressed)
            marker.rect.translate(m_moved);
        found.append(marker);
    }
    return found;
}

KCommentHandler::Comment KCommentHandler::at(const QPoint &point) const
{
    // Backwards, as the last marker is painted on top and should take the click.
    const QVector<Marker> all = markers();
    for (int i = all.size() - 1; i >= 0; --i) {
        if (all[i].rect.contains(point))
            return all[i].comment;
    }
    return {};
}

// ------------------------------------------------------------------------------------------------------------ painting

void KCommentHandler::drawCommentMarker(zpt::PainterExt *painter, const Marker &marker) const
{
    const int state = marker.comment == m_selected ? 2 : marker.comment == m_hovered ? 1 : 0;
    // Index 10 gets row 2, and a negative one such as -3 gets row 3 instead of reaching outside
    // the table.
    const auto &colors = kColors[qAbs(marker.comment->GetAuthorColorIndex()) % 8];
    constexpr double Radius = 6, Tail = 4;
    // Half a pixel inwards puts a thin outline on the middle of pixels. With a height of 24 the
    // body ends at 19.5 and the tail at 23.5, still within the marker.
    const QRectF body = QRectF(marker.rect).adjusted(0.5, 0.5, -0.5, -0.5 - Tail);
    QPainterPath bubble;
    bubble.addRoundedRect(body, Radius, Radius);
    QPainterPath tail;
    // Begins above the rounded corner, so that the tail fills it. Only the united path is drawn,
    // or a line would run between body and tail.
    tail.moveTo(body.left(), body.bottom() - Radius);
    tail.lineTo(body.left(), body.bottom() + Tail);
    tail.lineTo(body.left() + Radius, body.bottom());
    tail.closeSubpath();
    painter->setPen(QColor(colors.line[state]));
    painter->setBrush(QColor(colors.paper[state]));
    painter->painter()->drawPath(bubble.united(tail));
    painter->setPen(QColor(kLabelColor));
    painter->painter()->drawText(body, Qt::AlignCenter, marker.label);
}

void KCommentHandler::paint(zpt::PainterExt *painter)
{
    const QVector<Marker> all = markers();
    if (all.isEmpty())
        return;
    zpt::GraphicsStorer state(painter->painter());
    // The markers are in device pixels already; the transform of the view would be applied to them
    // a second time.
    painter->resetTransform();
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter->setFont(labelFont());
    for (const Marker &marker : all)
        drawCommentMarker(painter, marker);
}

void KCommentHandler::repaint() const
{
    if (IKView *view = m_control->getView())
        view->InvalidateRect(nullptr);
}

// --------------------------------------------------------------------------------------------------------------- mouse

QRect KCommentHandler::commentMarkerRect(IComment *comment) const
{
    // Looks through all markers, since the place of one depends on those before it. Empty if the
    // comment isn't on the displayed slide, has no label or comments aren't shown.
    for (const Marker &marker : markers()) {
        if (marker.comment.get() == comment)
            return marker.rect;
    }
    return {};
}

// m_selected may hold a comment that was deleted or that stands on another slide. It counts only
// while the displayed slide has it.
IComment *KCommentHandler::selected() const
{
    const auto comments = this->comments();
    return m_selected && comments && comments->IndexOf(m_selected.get()) >= 0 ? m_selected.get() : nullptr;
}

void KCommentHandler::select(IComment *comment)
{
    if (m_selected.get() == comment)
        return;
    m_selected = comment;
    repaint();
}

void KCommentHandler::hover(const Comment &comment)
{
    if (comment == m_hovered)
        return;
    // The old timer goes first, so at most one waits for a preview. -1 stands for none, also when
    // the pointer has left the markers.
    ITimer *timer = m_control->getTimer();
    if (m_hoverTimer >= 0 && timer)
        timer->stop(m_hoverTimer);
    m_hoverTimer = comment && timer ? timer->start(kPreviewDelay) : -1;
    // Only on leaving a marker. Coming from the bare slide leaves a card alone that open() may
    // have put there.
    if (m_popup && m_hovered)
        m_popup->hide();
    m_hovered = comment;
    repaint();
}

void KCommentHandler::onTimer(int id)
{
    // Waits for the next tick while a button is down, so that the undoing in dropEmpty() doesn't
    // fall between press and release.
    if (id == m_emptyTimer && id >= 0 && QGuiApplication::mouseButtons() == Qt::NoButton)
        dropEmpty();
    if (id != m_hoverTimer || id < 0)
        return;
    // The preview is wanted once, so the timer is stopped at its first tick.
    if (ITimer *timer = m_control->getTimer())
        timer->stop(id);
    m_hoverTimer = -1;
    if (m_popup && m_hovered && !m_dragging)
        m_popup->preview(m_hovered.get(), commentMarkerRect(m_hovered.get()));
}

// Nothing is written to the document yet. Outside the view m_moved keeps its last value, so
// letting go there drops the comment where it was last seen inside.
HRESULT KCommentHandler::moveDraggedComment(const QPoint &point)
{
    int width = 0, height = 0;
    m_control->getView()->GetClientSize(&width, &height);
    const bool inside = QRect(0, 0, width, height).contains(point);
    m_control->getCursor()->setCursor(inside ? int(CursorArrow) : int(CursorRefused));
    if (inside)
        m_moved = point - m_pressPoint;
    m_dragging = true;
    repaint();
    return S_OK;
}

HRESULT KCommentHandler::drop()
{
    const Comment comment = m_pressed;
    // Must come before the resets: markers() adds m_moved only for m_pressed while m_dragging is
    // set.
    const QRect shown = commentMarkerRect(comment.get());
    const bool isMoved = m_dragging && !m_moved.isNull() && !shown.isNull();
    m_pressed.reset();
    m_moved = {};
    m_dragging = false;
    // A plain click ends here and leaves no step in the history.
    if (!isMoved)
        return S_OK;
    // The cast needs no check: the marker has a rectangle, so slideVisual() has already found a
    // visual of this type.
    const auto *document = static_cast<const VynDocumentVisual *>(m_control->getVisual());
    const SlideVisual *slide = document->getDisplayedSlideVisual();
    const QTransform toDevice = slide ? slide->calcTransFromCurrent2Device() : QTransform();
    const double scale = slide ? toDevice.m11() : 0;
    int x = 0, y = 0;
    if (scale > 0 && SUCCEEDED(comment->GetPosition(&x, &y))) {
        // Measured from the comment's own place, not from where the press began. One at 100 that
        // stood in a row at 131 and was dragged by 50 is at 181, so it moves by 81 pixels; at a
        // scale of 0.05 that makes 1620 units of the slide.
        const QPoint moved = shown.topLeft() - toDevice.map(QPointF(x, y)).toPoint(); // it may have begun beside others of its place
        KTransToolGuard step(m_control->getTransactionTool(), "Move Object");
        if (SUCCEEDED(
                comment->SetPosition(x + int(std::lround(moved.x() / scale)), y + int(std::lround(moved.y() / scale)))))
            step.done = 1;
    }
    repaint();
    return S_OK;
}

// What isn't about a marker is answered with NotHandled. While a comment is pressed, moves and the
// release belong to it wherever the pointer is, so these tests come before the search under the
// pointer.
HRESULT KCommentHandler::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPoint &point)
{
    constexpr ZAV_ShiftState Buttons = LeftButton | RightButton | MiddleButton;
    if (event == MouseMove && m_pressed)
        return moveDraggedComment(point);
    if (event == MouseRelease && m_pressed)
        return drop();
    // Another press gets through, so a press whose release never came doesn't block the mouse for
    // good.
    if (m_pressed && event != MousePress)
        return S_OK;
    // The button went down elsewhere, so this is the drag of something else and markers don't
    // light up on its way.
    if (event == MouseMove && shift & Buttons)
        return NotHandled;
    const Comment comment = at(point);
    if (event == MouseMove) {
        hover(comment);
        if (comment)
            m_control->getCursor()->setCursor(CursorArrow);
        return comment ? S_OK : NotHandled;
    }
    if (!comment) {
        // Takes the selection away, but the press still goes on to whatever lies there.
        if (event == MousePress)
            select(nullptr);
        return NotHandled;
    }
    switch (event) {
    case MousePress:
        hover({});
        select(comment.get());
        // Without the right to edit m_pressed isn't set, so the comment can be selected but not
        // dragged.
        if (m_control->canEdit()) {
            m_pressed = comment;
            m_pressPoint = point;
        }
        break;
    case MouseClick:
        // Also the second one: a card that opens between press and release would take the release.
        shift &SecondPress ? edit(comment.get()) : open(comment.get());
        break;
    case MouseRightRelease: {
        hover({}); // or the preview comes up over the menu
        select(comment.get());
        // The menu gets its place in the coordinates of the control's visual, so the device point
        // is mapped back.
        const QPointF place = m_control->getVisual()->calcTransFromCurrent2Device().inverted().map(QPointF(point));
        return showPopupMenu(m_control, place.x(), place.y(), u"Comment Popup Menu");
    }
    }
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------------- changes

void KCommentHandler::open(IComment *comment)
{
    if (m_popup)
        m_popup->show(comment, commentMarkerRect(comment));
}

void KCommentHandler::edit(IComment *comment)
{
    if (m_popup)
        m_popup->hide(); // that of another comment
    // Only the comment that add() has just made counts, and only for its first editing, as m_new
    // is cleared here. The newest step is then the one that inserted it, and m_step keeps its
    // number for setText() and dropEmpty().
    m_stepMadeIt = comment && comment == m_new.get();
    m_step = m_stepMadeIt ? newestStep() : 0;
    m_new.reset();
    if (m_popup && m_control->canEdit())
        m_popup->edit(comment, commentMarkerRect(comment));
}

// For a comment that was closed without words. Only one whose step made it is taken back; an older
// one that was emptied stays. A timer puts this off until no button is down; where none can be had
// it happens at once.
void KCommentHandler::leaveEmpty(IComment *comment)
{
    constexpr int Look = 20; // milliseconds
    ITimer *timer = m_control->getTimer();
    if (!std::exchange(m_stepMadeIt, false))
        return;
    m_empty = comment;
    if (m_emptyTimer < 0 && timer)
        m_emptyTimer = timer->start(Look);
    if (m_emptyTimer < 0)
        dropEmpty();
}

void KCommentHandler::dropEmpty()
{
    ITimer *timer = m_control->getTimer();
    if (m_emptyTimer >= 0 && timer)
        timer->stop(std::exchange(m_emptyTimer, -1));
    const Comment comment = std::exchange(m_empty, {});
    // Undo takes back the newest step, whatever it is. So this must still be the one that made the
    // comment, and the comment must still have no text.
    if (!comment || m_step != newestStep() || !toQString(comment->GetText()).isEmpty())
        return;
    IKTextTransactionTool *history = m_control->getTransactionTool();
    if (history->Undo(0, 1) == S_OK)
        history->ClearRedo(); // nobody wants it back
}

// 0 when there is no slide or no history. setText() therefore asks whether m_step is set before it
// compares the two.
uint32_t KCommentHandler::newestStep() const
{
    const auto *slide = dynamic_cast<const AbstractLayer *>(this->slide());
    AbstractRootModel *root = slide ? slide->getRootModel() : nullptr;
    const KTransactionTool *history = root ? root->transactionTool() : nullptr;
    return history ? history->newestSerial() : 0;
}

void KCommentHandler::goTo(IComment *comment)
{
    select(comment);
    int x = 0, y = 0;
    const auto pane = zbase::queryInterface<IKPaneInfo>(m_control->getView());
    zbase::tv_stdptr<IRenderInfo> places;
    QRectF page;
    if (!pane || FAILED(pane->GetPaneAgent()->QueryService(iidOf<IRenderInfo>(), places.putVoid()))
        || FAILED(places->GetItemRect(0, &page)) || FAILED(comment->GetPosition(&x, &y)))
        return;
    // The marker has a fixed size in pixels, while scrolling needs units of the slide: 40 pixels
    // at a scale of 0.05 are 800.
    const QSizeF size = slideVisual()->calcTransFromCurrent2Device().inverted().mapRect(QRectF(commentMarkerRect(comment))).size();
    pane->GetPaneAgent()->ScrollToRect(QRectF(page.topLeft() + QPointF(x, y), size).toAlignedRect());
    repaint();
}

HRESULT KCommentHandler::add(QPoint place, IComment **out)
{
    constexpr int NextPlace = 390;
    const auto comments = this->comments();
    zbase::tv_stdptr<ICommentAuthors> authors;
    if (!comments || FAILED(slide()->getPresentation()->getCommentAuthors(authors.put())))
        return E_FAIL;
    // A comment at exactly the same place pushes the new one on, and the search begins again, as
    // the next place may be that of one already passed. With others at 10 and 400 in both
    // directions, a comment meant for 10 ends at 790.
    for (int i = 0; i < comments->Count(); ++i) {
        zbase::tv_stdptr<IComment> other;
        int x = 0, y = 0;
        if (SUCCEEDED(comments->Item(i, other.put())) && SUCCEEDED(other->GetPosition(&x, &y))
            && QPoint(x, y) == place) {
            place += QPoint(NextPlace, NextPlace);
            i = -1;
        }
    }
    KTransToolGuard step(m_control->getTransactionTool(), "Insert Comment");
    zbase::tv_stdptr<IComment> comment;
    HRESULT hr = comments->Add(comment.put());
    if (SUCCEEDED(hr))
        hr = signComment(comment.get(), authors.get());
    if (SUCCEEDED(hr))
        hr = comment->SetPosition(place.x(), place.y());
    // done isn't set yet, so a half-made comment isn't kept as a step, and out stays untouched.
    if (FAILED(hr))
        return hr;
    step.done = 1;
    // Tells edit() that this comment is fresh. m_new holds a reference of its own; the one in out
    // belongs to the caller.
    m_new = comment;
    *out = comment.detach();
    return S_OK;
}

HRESULT KCommentHandler::setText(IComment *comment, const QString &text)
{
    ISlide *slide = this->slide();
    if (!slide)
        return E_FAIL;
    // If nothing else was done since, the text is merged into the step before: inserting a comment
    // and writing it is then undone at once.
    const bool goesOn = m_step && m_step == newestStep();
    HRESULT hr = S_OK;
    {
        // The guard ends with these braces, and it has to before newestStep() is asked below, or
        // that wouldn't know of this step yet.
        KTransToolGuard step(m_control->getTransactionTool(), "Edit Comment", goesOn ? CommitMerge : CommitStep);
        hr = claimComment(slide, comment);
        // S_FALSE counts as success too, so the text is set in either case; only here does the
        // time have to be renewed separately.
        if (hr == S_FALSE)
            hr = updateCommentTime(comment);
        if (SUCCEEDED(hr))
            hr = comment->SetText(wstr(text));
        step.done = SUCCEEDED(hr);
    }
    // After saving, even what goes on is a step of its own.
    const uint32_t newest = newestStep();
    // If the number has changed, the newest step holds only the text, and undoing it wouldn't
    // remove the comment. leaveEmpty() must then do nothing.
    m_stepMadeIt = m_stepMadeIt && newest == m_step;
    m_step = newest;
    repaint();
    return hr;
}

QString KCommentHandler::fullText(IComment *comment)
{
    int year = 0, month = 0, day = 0;
    comment->GetDate(&year, &month, nullptr, &day, nullptr, nullptr, nullptr, nullptr);
    return QStringLiteral("%1 %2/%3/%4\n%5")
        .arg(toQString(comment->GetAuthorName())).arg(year).arg(month).arg(day).arg(toQString(comment->GetText()));
}

HRESULT KCommentHandler::copy(IKDocument *document, const QString &text)
{
    // Asked here and not only by menus through mayCopy(), so that the other copy() is covered as
    // well.
    if (!mayDo(document, RightCopy))
        return E_ACCESSDENIED;
    QGuiApplication::clipboard()->setText(wordsForOthers(text));
    return S_OK;
}

bool KCommentHandler::mayCopy() const
{
    return mayDo(m_control->getDocument(), RightCopy);
}

HRESULT KCommentHandler::copy(IComment *comment) const
{
    return copy(m_control->getDocument(), fullText(comment));
}

HRESULT KCommentHandler::remove(IComment *comment)
{
    const auto comments = this->comments();
    // The right is checked before a step begins. m_selected may go on holding the removed comment,
    // which selected() allows for.
    if (!comments || !m_control->canEdit())
        return E_FAIL;
    KTransToolGuard step(m_control->getTransactionTool(), "Delete Comment");
    const HRESULT hr = comments->Remove(comment);
    step.done = SUCCEEDED(hr);
    repaint();
    return hr;
}
