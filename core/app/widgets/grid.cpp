/*
 * Draws equal cells in rows and lets mouse or keys select one. Cells are numbered row by row, and
 * cellRect() turns a number into a place for painting, hit tests, the focus frame and speech. User
 * input ends in choose(), which selects and then fires cellSelected; setSelectedCell() called from
 * code changes the selection silently. The pattern grid at the end fills the cells with hatches
 * from a list that is ordered by columns, so it converts each cell number first.
 */
#include "core/app/widgets/grid.h"

#include "core/app/speech/speech.h"
#include "core/app/style/draw_help.h"
#include "core/paint/hatch.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

namespace {

// Presents the grid's cells as parts to the speech code. It holds a bare pointer and reads the
// grid at each call, so nothing here has to be kept up to date.
class SpokenGrid final : public Speaking {
public:
    explicit SpokenGrid(const KGridCtrlEx *grid)
        : m_grid(grid)
    {
    }
    int partCount() const override { return m_grid->cellCount(); }
    SpokenPart part(int index) const override
    {
        SpokenPart part;
        part.name = m_grid->cellName(index);
        part.isSelected = index == m_grid->selectedCell();
        part.place = m_grid->cellRect(index);
        return part;
    }
    int currentPart() const override { return m_grid->selectedCell(); }

private:
    const KGridCtrlEx *const m_grid;
};

// The variable exists so that the registration runs while static objects are set up.
const bool speaks = speech::add<KGridCtrlEx, SpokenGrid>();

}

KGridCtrlEx::KGridCtrlEx(QWidget *parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    // Without it, moves would arrive only while a button is held, and no cell would light up under
    // the mouse.
    setMouseTracking(true);
}

QSize KGridCtrlEx::scaledCell() const
{
    return KQIVStyle::dpiScaledSize(m_cell);
}

void KGridCtrlEx::setCellCount(int count)
{
    m_count = count;
    if (m_selected >= count)
        m_selected = -1;
    updateGeometry();
    update();
}

void KGridCtrlEx::setColumnCount(int columns)
{
    // cellRect() and sizeHint() divide by it.
    m_columns = qMax(1, columns);
    updateGeometry();
}

void KGridCtrlEx::setCellSize(const QSize &size)
{
    m_cell = size;
    updateGeometry();
}

void KGridCtrlEx::setCellSpace(int space)
{
    m_space = space;
    updateGeometry();
}

void KGridCtrlEx::setVisibilityRowCount(int rows)
{
    m_visibleRows = rows;
    updateGeometry();
}

void KGridCtrlEx::setSelectedCell(int cell)
{
    cell = cell < m_count ? cell : -1;
    if (cell == m_selected)
        return;
    m_selected = cell;
    update();
}

QRect KGridCtrlEx::cellRect(int cell) const
{
    const QSize size = scaledCell();
    // Cell 10 in 8 columns is column 2, row 1: with cells of 32 by 24 and no space, 64 to the
    // right and 24 down.
    return QRect(contentsRect().topLeft() + QPoint(cell % m_columns * (size.width() + m_space), cell / m_columns * (size.height() + m_space)), size);
}

int KGridCtrlEx::cellAt(const QPoint &point) const
{
    for (int cell = 0; cell < m_count; ++cell) {
        if (cellRect(cell).contains(point))
            return cell;
    }
    return -1;
}

QSize KGridCtrlEx::sizeHint() const
{
    // Rounded up, so a last row that isn't full counts: 50 cells in 8 columns give 57 / 8 = 7
    // rows.
    const int rows = m_visibleRows ? m_visibleRows : (m_count + m_columns - 1) / m_columns;
    const QMargins around = contentsMargins();
    return QSize(m_columns * (scaledCell().width() + m_space) + around.left() + around.right(), rows * (scaledCell().height() + m_space) + around.top() + around.bottom());
}

void KGridCtrlEx::paintSelection(QPainter *painter, const QRect &rect, int cell)
{
    const KSkinColors &colors = KAppSkin::instance()->colors();
    const bool selected = cell == m_selected;
    KDrawHelper::drawBorder(painter, rect, selected || cell == m_hovered ? colors.accent : colors.line);
    // A second line inside the first tells the selected cell from one that is merely hovered,
    // which has the same colour.
    if (selected)
        KDrawHelper::drawBorder(painter, rect.adjusted(1, 1, -1, -1), colors.accent);
}

void KGridCtrlEx::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    for (int cell = 0; cell < m_count; ++cell) {
        const QRect rect = cellRect(cell);
        if (!event->rect().intersects(rect))
            continue;
        paintCellContent(&painter, rect, cell);
        paintSelection(&painter, rect, cell);
    }
    if (hasFocus() && m_selected >= 0)
        KDrawHelpFunc::drawFocusRect(&painter, cellRect(m_selected).adjusted(2, 2, -2, -2));
}

void KGridCtrlEx::choose(int cell)
{
    // The arrow keys pass their targets unchecked, so this is what stops them at the first and
    // last cell.
    if (cell < 0 || cell >= m_count)
        return;
    // Compared before setSelectedCell() overwrites it; a click on the selected cell fires nothing.
    const bool changed = cell != m_selected;
    setSelectedCell(cell);
    if (changed)
        fireItemSelected(cell);
}

void KGridCtrlEx::fireItemDoubleClick(int cell)
{
    Q_EMIT cellDoubleClicked(cell);
}

void KGridCtrlEx::fireItemSelected(int cell)
{
    Q_EMIT cellSelected(cell);
}

void KGridCtrlEx::mousePressEvent(QMouseEvent *event)
{
    const int cell = cellAt(event->pos());
    if (event->button() != Qt::LeftButton || cell < 0)
        return;
    choose(cell);
}

void KGridCtrlEx::mouseDoubleClickEvent(QMouseEvent *event)
{
    const int cell = cellAt(event->pos());
    if (cell >= 0)
        fireItemDoubleClick(cell);
}

void KGridCtrlEx::mouseMoveEvent(QMouseEvent *event)
{
    const int cell = cellAt(event->pos());
    if (cell != m_hovered) {
        m_hovered = cell;
        update();
    }
}

void KGridCtrlEx::leaveEvent(QEvent *)
{
    m_hovered = -1;
    update();
}

void KGridCtrlEx::keyPressEvent(QKeyEvent *event)
{
    // With nothing selected this is 0 as well, so Right needs its own case to reach cell 0 instead
    // of 1.
    const int from = qMax(0, m_selected);
    switch (event->key()) {
    case Qt::Key_Left: return choose(from - 1);
    case Qt::Key_Right: return choose(m_selected < 0 ? 0 : from + 1);
    case Qt::Key_Up: return choose(from - m_columns);
    case Qt::Key_Down: return choose(from + m_columns);
    case Qt::Key_Home: return choose(0);
    case Qt::Key_End: return choose(m_count - 1);
    default: break;
    }
    QWidget::keyPressEvent(event);
}

// From light to dark, then lines, then weaves.
const QVector<int> KPatternGrid::s_patternType2IndexMap {
    zpt::HatchPct5, zpt::HatchPct10, zpt::HatchPct20, zpt::HatchPct25, zpt::HatchPct30, zpt::HatchPct40,
    zpt::HatchPct50, zpt::HatchPct60, zpt::HatchPct70, zpt::HatchPct75, zpt::HatchPct80, zpt::HatchPct90,
    zpt::HatchLtDnDiag, zpt::HatchLtUpDiag, zpt::HatchDkDnDiag, zpt::HatchDkUpDiag, zpt::HatchWdDnDiag, zpt::HatchWdUpDiag,
    zpt::HatchLtVert, zpt::HatchLtHorz, zpt::HatchNarVert, zpt::HatchNarHorz, zpt::HatchDkVert, zpt::HatchDkHorz,
    zpt::HatchDashDnDiag, zpt::HatchDashUpDiag, zpt::HatchDashHorz, zpt::HatchDashVert, zpt::HatchSmConfetti, zpt::HatchLgConfetti,
    zpt::HatchZigZag, zpt::HatchWave, zpt::HatchDiagBrick, zpt::HatchHorzBrick, zpt::HatchWeave, zpt::HatchPlaid,
    zpt::HatchDivot, zpt::HatchDotGrid, zpt::HatchDotDmnd, zpt::HatchShingle, zpt::HatchTrellis, zpt::HatchSphere,
    zpt::HatchSmGrid, zpt::HatchLgGrid, zpt::HatchSmCheck, zpt::HatchLgCheck, zpt::HatchOpenDmnd, zpt::HatchSolidDmnd,
};

KPatternGrid::KPatternGrid(QWidget *parent)
    : KGridCtrlEx(parent)
{
    setCellCount(s_patternType2IndexMap.size());
    setColumnCount(8);
}

void KPatternGrid::setForegroundColor(const QColor &color)
{
    m_fore = color;
    update();
}

void KPatternGrid::setBackgroundColor(const QColor &color)
{
    m_back = color;
    update();
}

int KPatternGrid::convertToVerticalIndex(int cell) const
{
    // Cell 9 in 8 columns and 6 rows is column 1, row 1, so 1 * 6 + 1 = 7, the eighth hatch of the
    // list. The 48 cells fill all 6 rows, so each list index comes up once.
    const int rows = (cellCount() + columnCount() - 1) / columnCount();
    return cell < 0 ? -1 : cell % columnCount() * rows + cell / columnCount();
}

int KPatternGrid::hatchOf(int cell) const
{
    // value() gives -1 for an index outside the list, also for the -1 of no cell.
    return s_patternType2IndexMap.value(convertToVerticalIndex(cell), -1);
}

int KPatternGrid::selectedPattern() const
{
    return selectedCell() < 0 ? -1 : hatchOf(selectedCell());
}

QString KPatternGrid::cellName(int cell) const
{
    return tr("Pattern %1").arg(convertToVerticalIndex(cell) + 1);
}

// A hatch that isn't in the list clears the selection; neither outcome fires cellSelected.
void KPatternGrid::setPatternTypeSelect(int hatch)
{
    for (int cell = 0; cell < cellCount(); ++cell) {
        if (hatchOf(cell) == hatch)
            return setSelectedCell(cell);
    }
    setSelectedCell(-1);
}

void KPatternGrid::paintCellContent(QPainter *painter, const QRect &rect, int cell)
{
    // The inset leaves room for the two border lines of paintSelection().
    painter->fillRect(rect.adjusted(2, 2, -2, -2), QBrush(zpt::createPatternImage(hatchOf(cell), m_fore, m_back)));
}
