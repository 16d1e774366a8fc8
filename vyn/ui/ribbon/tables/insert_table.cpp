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
    }
    QSize sizeHint() const override
    {
        return { Columns * step() + 2 * margin(), Rows * step() + 2 * margin() + px(TitleHeight) };
    }

protected:
    void mouseMoveEvent(QMouseEvent *event) override
    {
        const QPoint point = event->pos() - QPoint(margin(), margin() + px(TitleHeight));
        const QSize size(qBound(1, point.x() / step() + 1, Columns), qBound(1, point.y() / step() + 1, Rows));
        if (std::exchange(m_size, size) != size)
            update();
    }
    void leaveEvent(QEvent *) override
    {
        m_size = {};
        update();
    }
    void mouseReleaseEvent(QMouseEvent *) override
    {
        const QSize size = m_size;
        m_menu->close();
        tables::insert(size.height(), size.width());
    }
    void paintEvent(QPaintEvent *) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        QPainter painter(this);
        painter.setPen(c.text);
        const QString title = m_size.isEmpty()
            ? QCoreApplication::translate("Tables", "Insert Table")
            : QCoreApplication::translate("Tables", "%1 x %2 Table").arg(m_size.width()).arg(m_size.height());
        painter.drawText(QRect(margin(), 0, width(), px(TitleHeight)), Qt::AlignVCenter, title);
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
