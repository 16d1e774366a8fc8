// New tables: their size is drawn with the pointer over a grid.
#include "core/app/application/finger.h"
#include "core/app/command/command_factory.h"
#include "core/app/ribbon/menu.h"
#include "core/app/style/draw_help.h"
#include "core/app/widgets/grid.h"
#include "core/app/window/main_window.h"
#include "core/layer/input.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/slides/slide_base.h"

#include <QMouseEvent>
#include <QPainter>
#include <QWidgetAction>

namespace {

/// The cell at the lower right corner of the new table. Fingers draw over it, too, though it lies in a menu.
class SizeGrid : public KGridCtrlEx, public FingerGround {
public:
    explicit SizeGrid(QMenu *menu)
        : KGridCtrlEx(menu)
        , m_menu(menu)
    {
        // The keyboard reaches the grid with Tab; focusInEvent() then gives the arrow keys a cell
        // to start from.
        setFocusPolicy(Qt::TabFocus);
        setColumnCount(Columns);
        setCellCount(Columns * Rows);
        setCellSize({ 17, 17 });
        setCellSpace(px(3));
        // The top margin is the strip of 32 pixels in which paintEvent() writes the size. Both
        // numbers have to change together.
        setContentsMargins(px(8), px(32), px(8), px(8));
    }
    QString cellName(int cell) const override
    {
        // Cell 23 lies in column 4 and row 3 and reads "4 x 3 Table", columns first. Without a
        // cell the plain title stands there.
        return cell < 0 ? QCoreApplication::translate("Tables", "Insert Table")
                        : QCoreApplication::translate("Tables", "%1 x %2 Table").arg(columnsTo(cell)).arg(rowsTo(cell));
    }

    Use fingerUse() const override { return AsMouse; }
    void scrollBy(const QPointF &) override { }

protected:
    void mouseMoveEvent(QMouseEvent *event) override
    {
        const QPoint point = event->pos() - contentsRect().topLeft();
        // The distance between two left edges includes the space between cells, so the pointer in
        // a gap still counts for the cell before it. Points outside the grid are left to choose(),
        // which clamps them.
        const int step = cellRect(1).left() - cellRect(0).left();
        choose(point.x() / step, point.y() / step);
    }
    void leaveEvent(QEvent *) override { setSelectedCell(-1); }
    void mousePressEvent(QMouseEvent *) override { }
    void mouseReleaseEvent(QMouseEvent *) override { insert(); }
    void focusInEvent(QFocusEvent *) override
    {
        // A cell that the pointer has already chosen is kept.
        if (selectedCell() < 0)
            setSelectedCell(0);
    }
    void focusOutEvent(QFocusEvent *) override { setSelectedCell(-1); }
    void keyPressEvent(QKeyEvent *event) override
    {
        // Each difference is -1, 0 or 1, so one sum below serves all four arrows.
        const int key = event->key(), right = (key == Qt::Key_Right) - (key == Qt::Key_Left), down = (key == Qt::Key_Down) - (key == Qt::Key_Up);
        const int column = columnsTo(selectedCell()) - 1 + right, row = rowsTo(selectedCell()) - 1 + down;
        if (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Space)
            insert();
        else if ((right || down) && QRect(0, 0, Columns, Rows).contains(column, row))
            choose(column, row);
        else
            QWidget::keyPressEvent(event); // the menu goes on to its next entry
    }
    void paintEvent(QPaintEvent *event) override
    {
        KGridCtrlEx::paintEvent(event);
        QPainter painter(this);
        painter.setPen(KAppSkin::instance()->colors().text);
        painter.drawText(QRect(px(8), 0, width(), px(32)), Qt::AlignVCenter, cellName(selectedCell()));
    }
    void paintSelection(QPainter *painter, const QRect &rect, int cell) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        // With cell 23 selected these are the 12 cells of columns 1 to 4 in rows 1 to 3. Without a
        // selection both limits are 0 and no cell is meant.
        const bool isMeant = columnsTo(cell) <= columnsTo(selectedCell()) && rowsTo(cell) <= rowsTo(selectedCell());
        painter->setPen(isMeant ? c.accent : c.fieldBorder);
        painter->setBrush(isMeant ? QBrush(c.hover) : QBrush(Qt::NoBrush));
        // An outline drawn by drawRect() reaches one pixel further right and down than its
        // rectangle.
        painter->drawRect(rect.adjusted(0, 0, -1, -1));
    }

private:
    static constexpr int Columns = 10, Rows = 8;

    // Counted from 1, so that 0 can stand for no cell.
    static int columnsTo(int cell) { return cell < 0 ? 0 : cell % Columns + 1; }
    static int rowsTo(int cell) { return cell < 0 ? 0 : cell / Columns + 1; }
    // Takes column and row from 0: column 3 in row 2 gives cell 23.
    void choose(int column, int row) { setSelectedCell(qBound(0, row, Rows - 1) * Columns + qBound(0, column, Columns - 1)); }
    void insert()
    {
        // Read before the menu closes, because losing the pointer or the focus sets the selection
        // back to -1.
        const int cell = selectedCell();
        m_menu->close();
        tables::insert(rowsTo(cell), columnsTo(cell));
    }

    QMenu *m_menu;
};

class KxVynInsertTableCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override { setEnabled(selection::slide() && selection::activePaneKind() != SorterView && selection::mayChange()); }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        auto *menu = new KMenuWidget(this, parent);
        auto *grid = new QWidgetAction(menu);
        grid->setDefaultWidget(new SizeGrid(menu));
        // The grid goes above the entries that the menu already has. In an empty menu value(0) is
        // null, and insertAction() then appends.
        menu->insertAction(menu->actions().value(0), grid);
        return menu;
    }
};

const KCommandRegistration<KxVynInsertTableCommand, KxMainWindow> insertTable(u"KxVynInsertTableCommand");

}
