/*
 * Shows the effects of a slide as a scrolling list, optionally with a time ruler below, and
 * reports what the user does with them through signals. Data comes in through setRows; layoutRows
 * then flattens inherited effects, groups and folded runs into m_lines, which painting positions,
 * hit testing, keys and tips all share. An index into m_lines holds only until the next layout, so
 * whatever has to outlast one is remembered by effect id and looked up again with lineOf. A press
 * is first only noted, becomes a row or bar drag once the pointer has moved enough, and ends in
 * endDrag.
 */
#include "vyn/ui/panes/animation/effect_list.h"

#include "core/app/popup/tool_tip.h"
#include "core/app/style/style.h"
#include "core/app/view/pull.h"
#include "vyn/ui/panes/animation/time_ruler.h"

#include <QApplication>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QScrollBar>

#include <algorithm>
#include <cmath>

KxVynAnimationList::KxVynAnimationList(QWidget *parent)
    : QAbstractScrollArea(parent)
    , m_ruler(new KxVynTimeRuler(this))
{
    setFocusPolicy(Qt::StrongFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFrameShape(QFrame::StyledPanel);
    setAccessibleName(tr("Effects of the slide"));
    // Without tracking, moves would arrive only while a button is held, and the hover and cursor
    // feedback in mouseMoveEvent would never run.
    viewport()->setMouseTracking(true);
    connect(m_ruler, &KxVynTimeRuler::changed, viewport(), QOverload<>::of(&QWidget::update));
    layoutRows();
}

QSize KxVynAnimationList::sizeHint() const
{
    return { px(280), px(300) };
}

QSize KxVynAnimationList::minimumSizeHint() const
{
    return { px(160), px(110) };
}

// ---- What it shows ----

void KxVynAnimationList::setRows(std::vector<AnimationGroup> groups, std::vector<InheritedEffectRecord> inherited)
{
    // Equal data leaves a running drag and the scroll position alone. The check on m_lines still
    // lets a list without lines be laid out.
    if (groups == m_groups && inherited == m_inherited && !m_lines.empty())
        return;
    // A drag holds line and row indexes of the old data, so it has to end before the groups are
    // replaced.
    endDrag();
    // The current line is remembered by id, as its index may mean another effect after the layout.
    // Id 0 stands for no effect, so a title, strip or inherited line is not restored and m_current
    // becomes -1.
    const int current = m_current >= 0 && m_current < int(m_lines.size()) && m_lines[size_t(m_current)].kind == AnimationItem::Effect ? row(m_lines[size_t(m_current)]).id : 0;
    m_groups = std::move(groups);
    m_inherited = std::move(inherited);
    m_hovered = -1;
    // This has to follow the move into m_groups, because find searches the new rows. Ids that have
    // vanished are dropped without selectionEdited, since it is not the user who changed the
    // selection.
    m_selected.erase(std::remove_if(m_selected.begin(), m_selected.end(), [this](int id) { return !find(id); }), m_selected.end());
    layoutRows();
    m_current = lineOf(current);
}

bool KxVynAnimationList::isEmpty() const
{
    return std::all_of(m_groups.begin(), m_groups.end(), [](const AnimationGroup &group) { return group.rows.empty(); });
}

// The pointer leads into m_groups and is valid only until the next setRows. An unknown id gives
// null.
const ItemEffectInfo *KxVynAnimationList::find(int id) const
{
    for (const AnimationGroup &group : m_groups) {
        for (const ItemEffectInfo &row : group.rows) {
            if (row.id == id)
                return &row;
        }
    }
    return nullptr;
}

void KxVynAnimationList::showTimeline(bool on)
{
    m_showsTimes = on;
    layoutRows();
}

// A negative click means that nothing is playing. Calls for the same click only move the marker;
// the list scrolls just when the click changes, so that the user can scroll freely in between.
void KxVynAnimationList::setPlayPosition(int click, double seconds)
{
    // The exchange stores the new click and compares the old one in a single step, so a repeated
    // call with the same negative click returns before it repaints anything.
    const bool isNew = std::exchange(m_playedClick, click) != click;
    if (!isNew && click < 0)
        return;
    m_playedTime = seconds;
    m_ruler->setMarker(click < 0 ? -1 : seconds);
    for (const AnimationItem &line : m_lines) {
        // Only the first line of the click in the first group is brought into view; the break
        // keeps later effects of the same click from scrolling it away again.
        if (isNew && click >= 0 && line.group == 0 && line.kind == AnimationItem::Effect && row(line).click == click) {
            ensureVisible(line);
            break;
        }
    }
    viewport()->update();
}

// The names get 68 percent of the width, but at least px(120): a viewport 300 wide starts its
// timeline at 204, if px(120) is less than that.
int KxVynAnimationList::timelineLeft() const
{
    return qMax(px(120), viewport()->width() * 68 / 100);
}

// Rebuilds m_lines from the groups, the folds and m_open, then fits the scroll bar and the ruler
// to the result. It has to run after each change to one of these or to the size. Tops are counted
// from the start of the content, without the scroll offset, which rectOf subtracts.
void KxVynAnimationList::layoutRows()
{
    const bool hasTimes = m_showsTimes && !isEmpty();
    m_ruler->setVisible(hasTimes);
    // The margin comes before the scroll range is worked out, as it takes the ruler's height away
    // from the viewport.
    setViewportMargins(0, 0, 0, hasTimes ? m_ruler->sizeHint().height() : 0);
    m_lines.clear();
    const int height = qMax(fontMetrics().height(), px(16)) + px(10);
    int top = px(2);
    const auto add = [&](AnimationItem line, int lineHeight) {
        line.top = top;
        line.height = lineHeight;
        top += lineHeight;
        m_lines.push_back(line);
    };
    for (int i = 0; i < int(m_inherited.size()); ++i)
        add({ AnimationItem::Inherited, 0, i }, height);
    for (int g = 0; g < int(m_groups.size()); ++g) {
        const auto &rows = m_groups[size_t(g)].rows;
        // Effects can be dragged back to the slide's own clicks.
        const bool isEmptyPlace = g == 0 && rows.empty() && m_groups.size() > 1;
        if (!m_groups[size_t(g)].title.isEmpty() || isEmptyPlace)
            add({ AnimationItem::Title, g, 0 }, height);
        auto fold = m_groups[size_t(g)].folds.begin();
        const auto end = m_groups[size_t(g)].folds.end();
        // Open runs whose end has not been reached yet, the innermost last, so that nested runs
        // close in the right order.
        std::vector<std::pair<int, int>> around;
        // Each pass adds one effect line. With a fold from 2 to 5 that is closed, last jumps to 5
        // and a single line with row 2 and count 4 stands for all; when it is open, rows 2, 3, 4
        // and 5 get a line each.
        for (int first = 0, last = 0; first < int(rows.size()); first = last + 1) {
            last = first;
            if (fold != end && fold->first == first) {
                around.push_back(*fold);
                if (!m_open.count(rows[size_t(first)].text))
                    last = fold->second;
            }
            add({ AnimationItem::Effect, g, first, last - first + 1 }, height);
            // The strip goes below the last line of its run and stores the last row, unlike an
            // effect line, which stores its first. For the fold from 2 to 5 it has row 5 and count
            // 4, open or closed. Runs that end at the same row each get a strip, the inner one
            // first.
            for (; !around.empty() && around.back().second == last; around.pop_back())
                add({ AnimationItem::Fold, g, last, last - around.back().first + 1 }, px(14));
            // Moves on to the next fold behind the rows just covered. Folds inside a closed run
            // are skipped in this way, while those inside an open one are still found, since last
            // is then only its current row.
            fold = std::find_if(fold, end, [last](const auto &next) { return next.first > last; });
        }
    }
    // The range ends at 0 when everything fits, so the list can't be scrolled past its content.
    verticalScrollBar()->setRange(0, qMax(0, top + px(2) - viewport()->height()));
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(height);
    m_ruler->setGeometry(frameWidth(), this->height() - frameWidth() - m_ruler->sizeHint().height(), width() - 2 * frameWidth(), m_ruler->sizeHint().height());
    m_ruler->setOrigin(timelineLeft() + px(6));
    viewport()->update();
}

void KxVynAnimationList::resizeEvent(QResizeEvent *event)
{
    QAbstractScrollArea::resizeEvent(event);
    layoutRows();
}

void KxVynAnimationList::scrollContentsBy(int, int)
{
    viewport()->update();
}

// Turns a line's place in the content into viewport coordinates; all hit tests go through it and
// so follow the scroll bar.
QRect KxVynAnimationList::rectOf(const AnimationItem &line) const
{
    return { px(2), line.top - verticalScrollBar()->value(), viewport()->width() - px(4), line.height };
}

/// At the end of the name, where it opens the menu of the current row.
QRect KxVynAnimationList::menuRect(const AnimationItem &line) const
{
    const QRect rect = rectOf(line);
    // With the ruler shown, the arrow stays left of the timeline so that it doesn't cover the
    // bars.
    const int right = m_ruler->isVisible() ? timelineLeft() - px(4) : rect.right();
    return { right - px(18), rect.top() + px(3), px(18), rect.height() - px(6) };
}

// Only the height of the point counts. The bottom of a QRect is its last pixel row, so both
// comparisons include their limits without neighbouring lines overlapping.
int KxVynAnimationList::lineAt(const QPoint &point) const
{
    for (int i = 0; i < int(m_lines.size()); ++i) {
        const QRect rect = rectOf(m_lines[size_t(i)]);
        if (point.y() >= rect.top() && point.y() <= rect.bottom())
            return i;
    }
    return -1;
}

// Finds the line that shows an effect, which may be a folded line covering several. Strips are
// never returned, though their row is that of an effect.
int KxVynAnimationList::lineOf(int id) const
{
    for (int i = 0; i < int(m_lines.size()); ++i) {
        const std::vector<int> ids = m_lines[size_t(i)].kind == AnimationItem::Effect ? idsOf(m_lines[size_t(i)]) : std::vector<int>();
        if (std::find(ids.begin(), ids.end(), id) != ids.end())
            return i;
    }
    return -1;
}

std::vector<int> KxVynAnimationList::idsOf(const AnimationItem &line) const
{
    std::vector<int> ids;
    if (line.kind == AnimationItem::Effect) {
        for (int i = 0; i < line.count; ++i)
            ids.push_back(m_groups[size_t(line.group)].rows[size_t(line.row + i)].id);
    }
    return ids;
}

void KxVynAnimationList::ensureVisible(const AnimationItem &line)
{
    QScrollBar *bar = verticalScrollBar();
    // Scrolls no further than needed. For a line at 500 with height 26 in a viewport 300 high the
    // value must lie between 226 and 500, so 100 becomes 226, 600 becomes 500 and 300 stays.
    bar->setValue(qBound(line.top + line.height - viewport()->height(), bar->value(), line.top));
    if (line.kind == AnimationItem::Effect && m_ruler->isVisible())
        m_ruler->ensureVisible(row(line).begin);
}

std::pair<unsigned, int> KxVynAnimationList::textOf(const AnimationItem &strip) const
{
    // Goes from the last row of the run back to its first, whose text is the key in m_open: row 5
    // with count 4 gives row 2.
    return m_groups[size_t(strip.group)].rows[size_t(strip.row - strip.count + 1)].text;
}

// The strip is taken by value because setUnfolded rebuilds m_lines, where the caller found it.
void KxVynAnimationList::toggleRun(AnimationItem strip)
{
    auto open = m_open;
    // erase returns 0 if the run was closed, which opens it. Otherwise the run has just been taken
    // out and is about to close.
    if (!open.erase(textOf(strip))) {
        open.insert(textOf(strip));
    } else {
        // What can't be told apart any more is selected as a whole.
        strip.kind = AnimationItem::Effect;
        // Turns the strip into an effect line for the whole run, from its first row on, since
        // idsOf counts forward and returns nothing for a strip.
        strip.row -= strip.count - 1;
        const std::vector<int> ids = idsOf(strip);
        if (std::any_of(ids.begin(), ids.end(), [this](int id) { return isSelected(id); })) {
            std::vector<int> chosen = m_selected;
            for (const int id : ids) {
                if (!isSelected(id))
                    chosen.push_back(id);
            }
            select(chosen);
        }
    }
    setUnfolded(open);
    Q_EMIT foldingEdited();
}

// Emits nothing itself, so folding can be set from outside without being reported as an edit by
// the user; toggleRun adds that signal.
void KxVynAnimationList::setUnfolded(const std::set<std::pair<unsigned, int>> &texts)
{
    if (texts == m_open)
        return;
    // The current line stays what it is.
    const AnimationItem *current = m_current >= 0 && !m_lines[size_t(m_current)].isFixed() ? &m_lines[size_t(m_current)] : nullptr;
    const int id = current ? row(*current).id : 0;
    const bool isStrip = current && current->kind == AnimationItem::Fold;
    m_open = texts;
    layoutRows();
    m_current = lineOf(id);
    // The id of a strip is that of its run's last row, and lineOf finds the effect line showing
    // this row. The strip lies below it.
    if (isStrip && m_current >= 0)
        ++m_current;
}

// ---- Selection ----

bool KxVynAnimationList::isSelected(int id) const
{
    return std::find(m_selected.begin(), m_selected.end(), id) != m_selected.end();
}

// Takes over a selection from outside without emitting selectionEdited, unlike select. The last id
// decides what is scrolled into view.
void KxVynAnimationList::setSelected(const std::vector<int> &ids)
{
    if (ids == m_selected)
        return;
    m_selected = ids;
    const int line = ids.empty() ? -1 : lineOf(ids.back());
    // During a drag the list must not scroll under the pointer, nor the current line move.
    // Otherwise a current line that is itself selected is kept, and only one outside the selection
    // gives way.
    if (line >= 0 && m_drag == NoDrag) {
        if (m_current < 0 || m_lines[size_t(m_current)].kind != AnimationItem::Effect || !isSelected(row(m_lines[size_t(m_current)]).id))
            m_current = line, m_anchor = ids.back();
        ensureVisible(m_lines[size_t(line)]);
    }
    viewport()->update();
}

/// Told even when nothing is new in the list: shapes may be selected, too, and count until then.
void KxVynAnimationList::select(std::vector<int> ids)
{
    m_selected = std::move(ids);
    viewport()->update();
    Q_EMIT selectionEdited();
}

void KxVynAnimationList::selectAll()
{
    std::vector<int> ids;
    for (const AnimationGroup &group : m_groups) {
        for (const ItemEffectInfo &row : group.rows)
            ids.push_back(row.id);
    }
    select(ids);
}

void KxVynAnimationList::setCurrent(int line)
{
    m_current = line;
    if (line >= 0)
        ensureVisible(m_lines[size_t(line)]);
    viewport()->update();
}

/// All from the anchor.
void KxVynAnimationList::selectTo(int line)
{
    // The anchor is an id and so survives a new layout. If its effect is gone, the range starts
    // anew at the given line.
    int anchor = lineOf(m_anchor);
    if (anchor < 0) {
        anchor = line;
        m_anchor = row(m_lines[size_t(line)]).id;
    }
    std::vector<int> ids;
    for (int i = qMin(anchor, line); i <= qMax(anchor, line); ++i) {
        const std::vector<int> own = idsOf(m_lines[size_t(i)]);
        ids.insert(ids.end(), own.begin(), own.end());
    }
    select(ids);
}

void KxVynAnimationList::toggle(int line)
{
    std::vector<int> ids = m_selected;
    const std::vector<int> own = idsOf(m_lines[size_t(line)]);
    // A folded line switches as a whole, and its first effect decides which way. With effects 4
    // and 5 on the line and only 5 selected, both end up selected.
    const bool wasSelected = !own.empty() && isSelected(own.front());
    for (const int id : own) {
        // Removing each id first keeps it from being in the list twice when part of the line was
        // selected already.
        ids.erase(std::remove(ids.begin(), ids.end(), id), ids.end());
        if (!wasSelected)
            ids.push_back(id);
    }
    m_anchor = row(m_lines[size_t(line)]).id;
    select(ids);
}

void KxVynAnimationList::openMenu(int line)
{
    if (line < 0 || m_lines[size_t(line)].kind != AnimationItem::Effect)
        return;
    // A copy, since select emits a signal and m_lines may be rebuilt by whoever handles it.
    const AnimationItem effect = m_lines[size_t(line)];
    // The keys may stand on another effect than the selected ones.
    if (!isSelected(row(effect).id))
        select(idsOf(effect));
    const QRect button = menuRect(effect);
    Q_EMIT menuRequested({ viewport()->mapToGlobal(button.topLeft()), button.size() });
}

// ---- Mouse ----

void KxVynAnimationList::mousePressEvent(QMouseEvent *event)
{
    const int hit = lineAt(event->pos());
    m_press = event->pos();
    m_since = event->timestamp();
    m_pressed = hit;
    m_drag = NoDrag;
    m_selectsOnRelease = false;
    if (hit < 0 || m_lines[size_t(hit)].isFixed()) {
        // A left click on empty space or an inherited effect clears the selection; one on a title
        // leaves it as it is.
        if (event->button() == Qt::LeftButton && (hit < 0 || m_lines[size_t(hit)].kind == AnimationItem::Inherited))
            select({});
        return;
    }
    const AnimationItem line = m_lines[size_t(hit)];
    if (line.kind == AnimationItem::Fold) {
        m_pressed = -1; // soon another line lies there
        if (event->button() == Qt::LeftButton)
            toggleRun(line);
        return;
    }
    const bool wasSelected = isSelected(row(line).id);
    if (event->modifiers() & Qt::ShiftModifier)
        selectTo(hit);
    else if (event->modifiers() & Qt::ControlModifier)
        toggle(hit);
    else if (!wasSelected)
        select(idsOf(line));
    else
        m_selectsOnRelease = event->button() == Qt::LeftButton && !menuRect(line).contains(event->pos());
    // With Shift the anchor has to stay for the next range, and toggle sets it itself.
    if (!(event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier)))
        m_anchor = row(line).id;
    setCurrent(hit);
    if (event->button() != Qt::LeftButton)
        return;
    m_part = hitTestTimeBar(line, event->pos());
    m_pressTime = m_ruler->posToTime(event->pos().x());
    // A Ctrl click may just have deselected the effect, and then there is nothing to drag.
    m_drag = isSelected(row(line).id) ? Pressed : NoDrag;
}

void KxVynAnimationList::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint point = event->pos();
    const bool isEdge = m_part != NoPart && m_part != Body; // a click elsewhere chooses the effect
    // The edges of a bar also pass the time of the press to isPull, while the body and the rest of
    // the row use isDrag.
    if (m_drag == Pressed && (isEdge ? isPull(m_press, m_since, *event) : isDrag(m_press, *event)) && isEnabled()) {
        const AnimationItem line = m_lines[size_t(m_pressed)];
        m_drag = m_part != NoPart ? BarDrag : RowDrag;
        // Keeps the effect as it was when the drag began.
        m_dragged = row(line);
        m_selectsOnRelease = false;
        // Rows are moved as one block. If other effects stand between the selected ones, only the
        // pressed line is dragged.
        if (m_drag == RowDrag && !isSelectionContiguous())
            select(idsOf(line));
    }
    if (m_drag == BarDrag) {
        dragTimeBar(point);
        return;
    }
    if (m_drag == RowDrag) {
        updateDragTarget(point);
        return;
    }
    // With a button held but no drag, the hover state stays as it was.
    if (event->buttons())
        return;
    const int hit = lineAt(point);
    const bool isEffect = hit >= 0 && m_lines[size_t(hit)].kind == AnimationItem::Effect;
    const BarPart part = isEffect ? hitTestTimeBar(m_lines[size_t(hit)], point) : NoPart;
    const bool overMenu = isEffect && hit == m_current && menuRect(m_lines[size_t(hit)]).contains(point);
    const Qt::CursorShape ofRow = isEffect && !overMenu ? Qt::SizeVerCursor : Qt::ArrowCursor;
    viewport()->setCursor(part == NoPart ? ofRow : part == Body ? Qt::SizeHorCursor : Qt::SplitHCursor);
    if (hit != m_hovered || overMenu != m_overMenu) {
        m_hovered = hit;
        m_overMenu = overMenu;
        viewport()->update();
        Q_EMIT hovered(isEffect ? row(m_lines[size_t(hit)]).id : 0);
    }
}

void KxVynAnimationList::mouseReleaseEvent(QMouseEvent *event)
{
    const Drag drag = m_drag;
    if (drag == BarDrag) {
        commitTimeBarDrag();
    } else if (drag == RowDrag) {
        // endDrag resets the target, so it is copied first. The signal comes last because its
        // handler may replace the rows, and by then no drag may be left.
        const int group = m_dropGroup, index = m_dropIndex;
        endDrag();
        if (group >= 0)
            Q_EMIT dropped(group, index);
        return;
    }
    endDrag();
    const int hit = lineAt(event->pos());
    if (hit >= 0 && hit == m_pressed && event->button() == Qt::RightButton && m_lines[size_t(hit)].kind == AnimationItem::Inherited) {
        // Its commands may change the list.
        Q_EMIT inheritedMenuRequested(event->globalPos(), m_inherited[size_t(m_lines[size_t(hit)].row)].isOfMaster);
        return;
    }
    // A click counts only if it is released on the line where it was pressed. Strips never get
    // here, as their press sets m_pressed to -1.
    if (drag == BarDrag || hit < 0 || hit != m_pressed || m_lines[size_t(hit)].kind != AnimationItem::Effect)
        return;
    const AnimationItem line = m_lines[size_t(hit)];
    if (event->button() == Qt::RightButton) {
        Q_EMIT menuRequested({ event->globalPos(), QSize(1, 1) });
    } else if (event->button() == Qt::LeftButton && menuRect(line).contains(m_press) && menuRect(line).contains(event->pos())) {
        openMenu(hit);
    } else if (m_selectsOnRelease) {
        select(idsOf(line));
    }
}

void KxVynAnimationList::mouseDoubleClickEvent(QMouseEvent *event)
{
    const int hit = lineAt(event->pos());
    // Qt sends this instead of the second press, so m_pressed still is the line of the first
    // click, and both clicks must have hit the same one.
    if (event->button() != Qt::LeftButton || hit < 0 || hit != m_pressed || m_lines[size_t(hit)].kind != AnimationItem::Effect || menuRect(m_lines[size_t(hit)]).contains(event->pos()))
        return;
    Q_EMIT optionsRequested(hitTestTimeBar(m_lines[size_t(hit)], event->pos()) != NoPart);
}

/// The menu opens when the button is released, as that of the arrow does.
void KxVynAnimationList::contextMenuEvent(QContextMenuEvent *event)
{
    event->accept();
}

void KxVynAnimationList::updateAutoScrollTimer(bool isNear)
{
    constexpr int Pace = 120;
    if (!isNear)
        m_scrolling.stop();
    else if (!m_scrolling.isActive())
        m_scrolling.start(Pace, this);
}

/// No other effects stand between the selected ones.
bool KxVynAnimationList::isSelectionContiguous() const
{
    // Counts the unselected effects after the first selected one, across all groups. Selected rows
    // 2 and 3 of five are fine; 2, 3 and 5 fail at row 5, because row 4 came between. An empty
    // selection gives false.
    int between = 0, count = 0;
    for (const AnimationGroup &group : m_groups) {
        for (const ItemEffectInfo &own : group.rows) {
            if (!isSelected(own.id))
                between += count > 0;
            else if (between > 0)
                return false;
            else
                ++count;
        }
    }
    return count > 0;
}

/// Into another group the effects of a text go together.
bool KxVynAnimationList::takesTextsWholeTo(int group) const
{
    std::set<int> chosen, left; // runs
    for (int g = 0; g < int(m_groups.size()); ++g) {
        for (const ItemEffectInfo &own : m_groups[size_t(g)].rows) {
            // Rows of the target group are left out, so parts of a text can still be reordered
            // within their own group. If run 3 has two effects in another group, both must be
            // selected to move; with one, the run is in both sets.
            if (g != group && own.run)
                (isSelected(own.id) ? chosen : left).insert(own.run);
        }
    }
    return std::none_of(chosen.begin(), chosen.end(), [&](int run) { return left.count(run); });
}

/// Where the selected effects would go: between the rows, never into a folded text.
void KxVynAnimationList::updateDragTarget(const QPoint &point)
{
    const int edge = px(16);
    updateAutoScrollTimer(point.y() < edge || point.y() > viewport()->height() - edge);
    m_dropGroup = m_dropIndex = m_dropY = -1;
    if (viewport()->rect().contains(point)) {
        int hit = lineAt(point);
        // A point beside all lines counts as being on the last one, so effects can be dropped in
        // the empty space below.
        if (hit < 0)
            hit = int(m_lines.size()) - 1;
        const AnimationItem &line = m_lines[size_t(hit)];
        const QRect rect = rectOf(line);
        const bool isBelow = line.kind == AnimationItem::Fold || (line.kind == AnimationItem::Effect && point.y() > rect.center().y());
        m_dropGroup = line.group;
        // The index is the row before which the selection goes, counted while it is still in
        // place. A folded line with row 2 and count 4 gives 2 in its upper half and 6 in its
        // lower; its strip, with row 5, also gives 6. Fixed lines lead to the top of their group.
        m_dropIndex = line.isFixed() ? 0 : line.row + (isBelow ? line.kind == AnimationItem::Fold ? 1 : line.count : 0);
        m_dropY = isBelow || line.isFixed() ? rect.bottom() + 1 : rect.top();
        // Beside themselves nothing would change.
        const auto &rows = m_groups[size_t(line.group)].rows;
        const bool afterOwn = m_dropIndex > 0 && isSelected(rows[size_t(m_dropIndex - 1)].id);
        const bool beforeOwn = m_dropIndex < int(rows.size()) && isSelected(rows[size_t(m_dropIndex)].id);
        // Refusing a place clears only the group, so m_dropGroup has to be checked before the
        // index is used.
        if (afterOwn || beforeOwn || line.kind == AnimationItem::Inherited || !takesTextsWholeTo(line.group))
            m_dropGroup = -1;
    }
    // Names the effect after which the selection would go. 0 means either the top of a group or no
    // valid place.
    Q_EMIT dropPlaceChanged(m_dropGroup >= 0 && m_dropIndex > 0 ? m_groups[size_t(m_dropGroup)].rows[size_t(m_dropIndex - 1)].id : 0);
    viewport()->setCursor(m_dropGroup < 0 ? Qt::ForbiddenCursor : Qt::DragMoveCursor);
    viewport()->update();
}

void KxVynAnimationList::timerEvent(QTimerEvent *event)
{
    if (event->timerId() != m_scrolling.timerId())
        return QAbstractScrollArea::timerEvent(event);
    // The pointer may rest near the edge without sending moves, so its position is asked for on
    // each tick.
    const QPoint point = viewport()->mapFromGlobal(QCursor::pos());
    if (m_drag == BarDrag) {
        const int view = viewport()->width() - timelineLeft();
        // A bar drag scrolls the time instead of the rows, by a quarter of the visible timeline,
        // towards the half in which the pointer is.
        m_ruler->scrollBy(point.x() < timelineLeft() + view / 2 ? -view / 4 : view / 4);
        return dragTimeBar(point);
    }
    QScrollBar *bar = verticalScrollBar();
    bar->setValue(bar->value() + (point.y() < viewport()->height() / 2 ? -bar->singleStep() : bar->singleStep()));
    // The rows have moved under the pointer, so the target is worked out again; this also stops
    // the timer once the pointer is away from the edge.
    updateDragTarget(point);
}

// Also called when no drag is running, as after a plain click, so it only resets state and commits
// nothing.
void KxVynAnimationList::endDrag()
{
    m_drag = NoDrag;
    m_dropGroup = m_dropIndex = m_dropY = -1;
    m_scrolling.stop();
    Q_EMIT dropPlaceChanged(0);
    viewport()->setCursor(Qt::ArrowCursor);
    viewport()->update();
}

// ---- Keys ----

bool KxVynAnimationList::event(QEvent *event)
{
    if (event->type() == QEvent::ShortcutOverride) {
        // These mean effects here, whatever they do elsewhere in the window.
        const auto *key = static_cast<QKeyEvent *>(event);
        if (key->matches(QKeySequence::SelectAll) || key->key() == Qt::Key_Delete || key->key() == Qt::Key_Backspace) {
            // Accepting the override makes Qt deliver the key as an ordinary press to this widget
            // instead of triggering a shortcut.
            event->accept();
            return true;
        }
    }
    if (event->type() == QEvent::KeyPress)
        Q_EMIT aboutToBeUsed();
    return QAbstractScrollArea::event(event);
}

void KxVynAnimationList::keyPressEvent(QKeyEvent *event)
{
    // From here on there is at least one effect and so at least one line, which navigate relies on
    // when it reads the first one.
    if (isEmpty())
        return QAbstractScrollArea::keyPressEvent(event);
    if (event->matches(QKeySequence::SelectAll))
        return selectAll();
    switch (event->key()) {
    case Qt::Key_Escape:
        // Escape is used up only to cancel a drag; otherwise it goes on, for example to close a
        // surrounding dialog.
        if (m_drag == NoDrag)
            return QAbstractScrollArea::keyPressEvent(event);
        endDrag();
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (m_current >= 0 && m_lines[size_t(m_current)].kind == AnimationItem::Fold) {
            toggleRun(m_lines[size_t(m_current)]);
            // Looked up again after the layout; setUnfolded has kept m_current on the strip. If
            // the run is now closed and selected, the current line moves up to the effect line
            // that stands for it.
            const AnimationItem &strip = m_lines[size_t(m_current)];
            if (!isOpen(strip) && isSelected(row(strip).id))
                setCurrent(m_current - 1);
        } else if (!m_selected.empty()) {
            Q_EMIT optionsRequested(false);
        }
        break;
    case Qt::Key_Delete:
    case Qt::Key_Backspace: Q_EMIT removeRequested(); break;
    case Qt::Key_Space:
        if (m_current >= 0 && m_lines[size_t(m_current)].kind == AnimationItem::Fold)
            toggleRun(m_lines[size_t(m_current)]);
        else if (m_current >= 0)
            toggle(m_current);
        break;
    case Qt::Key_Menu: openMenu(m_current); break;
    case Qt::Key_Down:
        event->modifiers() & Qt::AltModifier ? openMenu(m_current) : navigate(event);
        break;
    case Qt::Key_Up:
    case Qt::Key_Home:
    case Qt::Key_End:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: navigate(event); break;
    default: QAbstractScrollArea::keyPressEvent(event);
    }
}

void KxVynAnimationList::navigate(QKeyEvent *event)
{
    const int count = int(m_lines.size());
    // A page is one line less than fits, so that one stays in sight: 300 divided by 26 gives 11,
    // and the step is 10.
    const int page = qMax(1, viewport()->height() / qMax(1, m_lines.front().height) - 1);
    int step = 1, target = m_current;
    switch (event->key()) {
    // Without a current line, Up starts at the bottom, while Down gets -1 + 1 and starts at the
    // top.
    case Qt::Key_Up: target = m_current < 0 ? count - 1 : m_current - 1, step = -1; break;
    case Qt::Key_Down: target = m_current + 1; break;
    case Qt::Key_Home: target = 0; break;
    case Qt::Key_End: target = count - 1, step = -1; break;
    // The step is the direction in which unsuitable lines are skipped. Page Up and Home look
    // downwards and Page Down and End upwards, so a title at the very top leads to the first
    // effect below it.
    case Qt::Key_PageUp: target = qMax(0, m_current - page); break;
    default: target = qMin(count - 1, m_current + page), step = -1; break;
    }
    const bool isLineByLine = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down;
    // Strips can be reached only line by line with Up and Down; the longer jumps end on effects.
    while (target >= 0 && target < count && (m_lines[size_t(target)].isFixed() || (!isLineByLine && m_lines[size_t(target)].kind == AnimationItem::Fold)))
        target += step;
    if (target < 0 || target >= count)
        return;
    const Qt::KeyboardModifiers keys = event->modifiers();
    if (m_lines[size_t(target)].kind == AnimationItem::Effect) {
        // Shift with Ctrl adds the target without removing anything, Shift alone selects from the
        // anchor, and Ctrl alone moves just the current line, which Space can then toggle.
        if ((keys & Qt::ShiftModifier) && (keys & Qt::ControlModifier)) {
            if (!isSelected(row(m_lines[size_t(target)]).id))
                toggle(target);
        } else if (keys & Qt::ShiftModifier) {
            selectTo(target);
        } else if (!(keys & Qt::ControlModifier)) {
            m_anchor = row(m_lines[size_t(target)]).id;
            select(idsOf(m_lines[size_t(target)]));
        }
    }
    setCurrent(target);
}

void KxVynAnimationList::focusInEvent(QFocusEvent *event)
{
    QAbstractScrollArea::focusInEvent(event);
    // A mouse press sets the current line itself. With the keyboard the first line that isn't
    // fixed is taken; if there is none, the search yields the size of m_lines, which the next
    // check turns into -1.
    if (m_current < 0 && !m_lines.empty() && event->reason() != Qt::MouseFocusReason)
        m_current = int(std::find_if(m_lines.begin(), m_lines.end(), [](const AnimationItem &line) { return !line.isFixed(); }) - m_lines.begin());
    if (m_current >= int(m_lines.size()))
        m_current = -1;
    viewport()->update();
}

void KxVynAnimationList::focusOutEvent(QFocusEvent *event)
{
    QAbstractScrollArea::focusOutEvent(event);
    viewport()->update();
}

// ---- Tips ----

bool KxVynAnimationList::viewportEvent(QEvent *event)
{
    // Sent before the base class passes the event on to the mouse handlers, so listeners hear of
    // it before the selection changes.
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick)
        Q_EMIT aboutToBeUsed();
    if (event->type() == QEvent::ToolTip) {
        const auto *help = static_cast<QHelpEvent *>(event);
        const int hit = lineAt(help->pos());
        const bool isEffect = hit >= 0 && m_lines[size_t(hit)].kind == AnimationItem::Effect;
        const BarPart part = isEffect ? hitTestTimeBar(m_lines[size_t(hit)], help->pos()) : NoPart;
        KToolTip::showPlainText(help->globalPos(), hit < 0 ? QString() : rowToolTip(m_lines[size_t(hit)], part), viewport());
        return true;
    }
    // No mouse move follows once the pointer has left, so the hover state is cleared here.
    if (event->type() == QEvent::Leave && m_hovered >= 0) {
        m_hovered = -1;
        viewport()->update();
        Q_EMIT hovered(0);
    }
    return QAbstractScrollArea::viewportEvent(event);
}

QString KxVynAnimationList::tipOfPieces(const ItemEffectInfo &row)
{
    return (row.areWords ? tr("By word: %1") : tr("By letter: %1")).arg(textOfSeconds(row.duration));
}

QString KxVynAnimationList::rowToolTip(const AnimationItem &line, BarPart part) const
{
    if (line.kind == AnimationItem::Fold)
        return isOpen(line) ? tr("Click to hide contents") : tr("Click to expand contents");
    if (line.kind == AnimationItem::Inherited) {
        const InheritedEffectRecord &own = m_inherited[size_t(line.row)];
        return startKindHint(own.start) + QLatin1Char('\n') + effectCatalogueName(own.preset) + QStringLiteral(": ") + own.place;
    }
    if (line.kind == AnimationItem::Title)
        return m_groups[size_t(line.group)].title;
    const ItemEffectInfo &own = row(line);
    if (part == FirstPiece)
        return tipOfPieces(own);
    if (part == PassEnd)
        return tr("Loop: %1").arg(textOfSeconds(own.duration));
    if (part != NoPart) {
        const QString start = tr("Start: %1").arg(textOfSeconds(own.begin));
        // The open ends are checked before the sum below, which is meaningful only for a finite
        // length: begin 1.5 and length 2 give an end of 3.5. An effect without length shows its
        // start alone.
        if (own.passes == KEzuEffect::UntilNextClick)
            return tr("%1, end: next click").arg(start);
        if (std::isinf(own.length))
            return tr("%1, end: next slide").arg(start);
        return own.length > 0 ? tr("%1, end: %2").arg(start, textOfSeconds(own.begin + own.length)) : start;
    }
    // A folded line stands for several effects, so it names their common object instead of the
    // target of the first one.
    return startKindHint(own.start) + QLatin1Char('\n') + own.effect + QStringLiteral(": ") + (line.count > 1 ? own.object : own.target);
}
