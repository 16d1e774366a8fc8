// Ticks for all series and categories of a chart: what has none is hidden, and comes back with the next tick.
#include "core/app/command/command_factory.h"
#include "core/app/ribbon/menu.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/runtime/texts.h"
#include "vyn/commands/charts/charts.h"

#include <QCoreApplication>
#include <QTreeWidget>
#include <QWidgetAction>

using namespace chart;

namespace {

const NamedText kStep { "Filter Chart" };

class FilterList : public QTreeWidget {
public:
    explicit FilterList(QWidget *parent)
        : QTreeWidget(parent)
    {
        setHeaderHidden(true);
        setRootIsDecorated(false);
        setMinimumWidth(px(220));
        setFrameShape(QFrame::NoFrame); // the menu has one
        setIndentation(px(16));
        // Filling comes before the connection: itemChanged also fires for data that code sets, so
        // each new row would reach apply() as if somebody had ticked it.
        fill();
        connect(this, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem *item) { apply(item); });
    }

private:
    // Where a row keeps its number: the c:idx of a series, or the place of a category in the list
    // of names, from 0. Titles have none.
    enum { Index = Qt::UserRole };

    static QSize rowSize() { return { px(40), px(28) }; }
    QTreeWidgetItem *addTitle(const QString &text)
    {
        auto *title = new QTreeWidgetItem(this, { text });
        // Without the flags for ticking and selecting, a title can't be changed by a click. So
        // apply() gets only rows, and may use their parent() without a test.
        title->setFlags(Qt::ItemIsEnabled);
        title->setExpanded(true);
        title->setSizeHint(0, rowSize());
        return title;
    }
    static void addRow(QTreeWidgetItem *title, const QString &text, int index)
    {
        auto *item = new QTreeWidgetItem(title, { text });
        item->setData(0, Index, index);
        item->setSizeHint(0, rowSize());
    }
    void fill()
    {
        KCTChartLayerControl *control = charts::active();
        if (!control)
            return;
        const Node &root = control->chart()->shown();
        m_series = addTitle(QCoreApplication::translate("Charts", "Series"));
        for (const Node *series : allSeriesOf(root)) {
            // The number from the markup, not the place in this loop: isSeriesShown() and
            // setSeriesFiltered() are later asked with it.
            const int index = int(series->number("c:idx"));
            addRow(m_series, codeOf(root, { Part::Series, index }), index);
        }
        // A linked workbook hides its rows itself: ours would take its place, and the chart would never be updated again.
        const QStringList names = charts::withCells() ? categoryNames(root, control->chart()->workbook().get()) : QStringList();
        // Stays null where there are no names, so the loop below adds nothing and showTicks()
        // passes the categories over.
        m_categories = names.isEmpty() ? nullptr : addTitle(QCoreApplication::translate("Charts", "Categories"));
        for (int i = 0; i < names.size(); ++i)
            addRow(m_categories, names[i], i);
        showTicks();
        // Titles count as rows too: 3 series and 4 categories make 2 + 7 = 9 rows, and the height
        // is that of 9. With 30 rows it is that of 16.
        int rows = topLevelItemCount();
        for (int i = 0; i < topLevelItemCount(); ++i)
            rows += topLevelItem(i)->childCount();
        constexpr int MostRows = 16; // more are scrolled to
        setFixedHeight(qMin(rows, MostRows) * rowSize().height() + px(2));
    }
    /// The rows stay: the toolkit still works with the one that was pressed.
    void showTicks()
    {
        // Ticks set here would otherwise come back through itemChanged into apply(), which calls
        // this method again.
        const QSignalBlocker quiet(this);
        KCTChartLayerControl *control = charts::active();
        if (!control)
            return;
        const Node &root = control->chart()->shown();
        const std::set<int> hidden = hiddenCategories(root);
        for (int i = 0; m_series && i < m_series->childCount(); ++i)
            m_series->child(i)->setCheckState(0, isSeriesShown(root, m_series->child(i)->data(0, Index).toInt()) ? Qt::Checked : Qt::Unchecked);
        for (int i = 0; m_categories && i < m_categories->childCount(); ++i)
            m_categories->child(i)->setCheckState(0, hidden.count(i) ? Qt::Unchecked : Qt::Checked);
    }
    void apply(QTreeWidgetItem *item)
    {
        KCTChartLayerControl *control = charts::active();
        const bool isShown = item->checkState(0) == Qt::Checked;
        const int index = item->data(0, Index).toInt();
        // The last one stays, or there would be no chart to see.
        bool isLast = !isShown;
        // The row already has its new state here. Of three rows with two unticked, unticking the
        // third finds all of them unticked, so isLast stays true and neither branch below runs. A
        // row that was just ticked starts with false and can't be the last.
        for (int i = 0; i < item->parent()->childCount(); ++i)
            isLast &= item->parent()->child(i)->checkState(0) == Qt::Unchecked;
        if (control && !isLast && item->parent() == m_series) {
            charts::change(kStep, [&](Node &root) { setSeriesFiltered(root, index, !isShown); });
        } else if (control && !isLast) {
            // Categories need the workbook as well as the chart, so they go through changeData(),
            // while series change the chart's markup alone.
            charts::changeData(control->chart(), kStep, [&](Node &root, Workbook &book) {
                // Read again from the chart that is being changed, so that only this one category
                // differs from what was hidden before.
                std::set<int> hidden = hiddenCategories(root);
                isShown ? void(hidden.erase(index)) : void(hidden.insert(index));
                setHiddenCategories(root, book, hidden);
            });
        }
        // Ticks are taken from the chart again, whatever happened above: a refused last row gets
        // its tick back here.
        showTicks();
    }

    QTreeWidgetItem *m_series = nullptr, *m_categories = nullptr;
};

class KxVynChartFilterCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override { setEnabled(charts::canChange()); }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        auto *menu = new KMenuWidget(this, parent);
        auto *list = new QWidgetAction(menu);
        // A new list for each call, as FilterList reads the series and categories only when it is
        // made. The action owns the widget that it is given.
        list->setDefaultWidget(new FilterList(menu));
        menu->addAction(list);
        return menu;
    }
};

const KCommandRegistration<KxVynChartFilterCommand, KxMainWindow> filter(u"KxVynChartFilterCommand");

}
