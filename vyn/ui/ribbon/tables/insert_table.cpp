// New tables: their size is drawn with the pointer over a grid.
#include "core/app/command/command_factory.h"
#include "core/app/ribbon/menu.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/layer/input.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/slides/slide_base.h"

#include <QMouseEvent>
#include <QPainter>
#include <QWidgetAction>

namespace {

class SizeGrid : public QWidget {
public:
    explicit SizeGrid(QMenu *menu)
        : QWidget(menu)
        , m_menu(menu)
    {
        setMouseTracking(true);
        setFocusPolicy(Qt::TabFocus);
        choose({});
    }
    QSize sizeHint() const override
    {
        return { Columns * step() + 2 * margin(), Rows * step() + 2 * margin() + px(TitleHeight) };
    }

protected:
    void mouseMoveEvent(QMouseEvent *event) override
    {
        const QPoint point = event->pos() - QPoint(margin(), margin() + px(TitleHeight));
        choose(QSize(qBound(1, point.x() / step() + 1, Columns), qBound(1, point.y() / step() + 1, Rows)));
    }
    void leaveEvent(QEvent *) override { choose({}); }
    void mouseReleaseEvent(QMouseEvent *) override { insert(); }
    void focusInEvent(QFocusEvent *) override
    {
        if (m_size.isEmpty())
            choose({ 1, 1 });
    }
    void focusOutEvent(QFocusEvent *) override { choose({}); }
    void keyPressEvent(QKeyEvent *event) override
    {
        const int key = event->key(), right = (key == Qt::Key_Right) - (key == Qt::Key_Left), down = (key == Qt::Key_Down) - (key == Qt::Key_Up);
        const QSize size = m_size + QSize(right, down);
        if (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Space)
            insert();
        else if ((right || down) && QRect(1, 1, Columns, Rows).contains(size.width(), size.height()))
            choose(size);
        else
            QWidget::keyPressEvent(event); // the menu goes on to its next entry
    }
    void paintEvent(QPaintEvent *) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        QPainter painter(this);
        painter.setPen(c.text);
        painter.drawText(QRect(margin(), 0, width(), px(TitleHeight)), Qt::AlignVCenter, accessibleName());
        for (int row = 0; row < Rows; ++row) {
            for (int column = 0; column < Columns; ++column) {
                const bool isMeant = column < m_size.width() && row < m_size.height();
                const QRect cell(margin() + column * step(), margin() + px(TitleHeight) + row * step(), step() - px(3),
                    step() - px(3));
                painter.setPen(isMeant ? c.accent : c.line);
                painter.setBrush(isMeant ? QBrush(c.hover) : QBrush(Qt::NoBrush));
                painter.drawRect(cell);
            }
        }
    }

private:
    void choose(QSize size)
    {
        m_size = size;
        setAccessibleName(size.isEmpty() ? QCoreApplication::translate("Tables", "Insert Table")
                                         : QCoreApplication::translate("Tables", "%1 x %2 Table").arg(size.width()).arg(size.height()));
        update();
    }
    void insert()
    {
        const QSize size = m_size;
        m_menu->close();
        tables::insert(size.height(), size.width());
    }

    static constexpr int Columns = 10, Rows = 8, TitleHeight = 24;
    static int step() { return px(20); }
    static int margin() { return px(8); }

    QMenu *m_menu;
    QSize m_size;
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
        menu->insertAction(menu->actions().value(0), grid);
        return menu;
    }
};

const KCommandRegistration<KxVynInsertTableCommand, KxMainWindow> insertTable(u"KxVynInsertTableCommand");

}
