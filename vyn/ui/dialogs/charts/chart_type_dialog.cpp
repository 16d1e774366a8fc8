// Asks for the kind of a chart: families to the left, their kinds as pictures, and how the chosen one will look.
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/draw_help.h"
#include "core/chart/chart_painter.h"
#include "core/chart/chart_template.h"
#include "core/chart/chart_view.h"
#include "core/runtime/texts.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/ui/dialogs/charts/chart_sample.h"
#include "vyn/ui/registration.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QDir>
#include <QHBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QVBoxLayout>

using namespace chart;

namespace {

// The row in the list of families is the index into this table, so its order is the order on
// screen. A type belongs to a row if familyOf returns one of the values in that row.
constexpr struct {
    const char *name;
    std::initializer_list<ChartType> types;
} kFamilies[] = {
    { "Column", { ColumnFamily, ChartType(0xE0000) } },
    { "Line", { LineFamily, ChartType(0x40000) } },
    { "Pie", { PieFamily, Pie3DFamily, OfPieFamily } },
    { "Doughnut", { DoughnutFamily } },
    { "Bar", { BarFamily, ChartType(0xC0000) } },
    { "Area", { AreaFamily, ChartType(0x20000) } },
    { "X Y (Scatter)", { ScatterFamily } },
    { "Bubble", { BubbleFamily } },
    { "Stock", { StockFamily } },
    { "Surface", { ChartType(0x1200000), SurfaceFamily } },
    { "Radar", { RadarFamily } },
    { "Combined", { Combination } },
};

bool isIn(int family, ChartType type)
{
    const auto &types = kFamilies[family].types;
    return std::find(types.begin(), types.end(), familyOf(type)) != types.end();
}

// Choosing a family refills the list of kinds, and choosing a kind renews the name and the
// preview; the constructor starts this chain by selecting rows. Having no kind selected is a state
// of its own: the preview then shows the present chart, if there is one, and choice returns an
// empty result.
class KxChartTypeDlg : public KxStyleDialog {
public:
    KxChartTypeDlg(QWidget *parent, ChartType now, const charts::Outcome &outcome)
        : KxStyleDialog(parent)
        , m_outcome(outcome)
        , m_families(new QListWidget(this))
        , m_kinds(new QListWidget(this))
        , m_name(new QLabel(this))
        , m_preview(new QLabel(this))
    {
        setWindowTitle(now ? QCoreApplication::translate("Charts", "Change Chart Type") : QCoreApplication::translate("Charts", "Insert Chart"));
        setWndClassName(this, "KxChartTypeDlg");
        for (const auto &family : kFamilies)
            m_families->addItem(QCoreApplication::translate("Charts", family.name));
        // Looks that people kept from other charts.
        const QDir folder(templateFolder());
        for (const QString &name : folder.entryList({ QStringLiteral("*.crtx") }, QDir::Files, QDir::Name))
            m_templates.append(folder.filePath(name));
        // Added last, and only if there are templates, so its row equals the size of kFamilies, by
        // which showFamily recognises it.
        if (!m_templates.isEmpty())
            m_families->addItem(QCoreApplication::translate("Charts", "Templates"));
        m_families->setFixedWidth(px(130));
        m_kinds->setViewMode(QListView::IconMode);
        m_kinds->setMovement(QListView::Static);
        m_kinds->setResizeMode(QListView::Adjust);
        m_kinds->setIconSize({ px(72), px(54) });
        m_kinds->setSpacing(px(4));
        m_kinds->setFixedHeight(px(150));
        m_kinds->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        m_preview->setMinimumSize(px(480), px(300));
        m_preview->setAlignment(Qt::AlignCenter);

        auto *right = new QVBoxLayout;
        right->addWidget(m_kinds);
        right->addWidget(m_name);
        right->addWidget(m_preview, 1);
        auto *upper = new QHBoxLayout;
        upper->addWidget(m_families);
        upper->addLayout(right, 1);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
        auto *all = new QVBoxLayout(this);
        all->addLayout(upper, 1);
        all->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        // These connections have to stand before the first setCurrentRow below, which fills the
        // kinds and the preview through them.
        connect(m_families, &QListWidget::currentRowChanged, this, [this](int row) { showFamily(row); });
        connect(m_kinds, &QListWidget::currentRowChanged, this, [this] { showKind(); });
        connect(m_kinds, &QListWidget::itemDoubleClicked, this, &QDialog::accept);

        // Without a present type the first family is opened.
        int start = 0;
        for (int i = 0; i < int(std::size(kFamilies)); ++i) {
            if (now && isIn(i, now))
                start = i;
        }
        m_families->setCurrentRow(start);
        // showFamily has already selected the first kind. If no picture matches now, that row is
        // still current after the loop and is cleared below; otherwise pressing OK would turn the
        // chart into a kind that nobody picked.
        for (int i = 0; i < m_kinds->count(); ++i) {
            if (typeAt(i) == now)
                m_kinds->setCurrentRow(i);
        }
        // Charts can be combined in more ways than there are pictures.
        if (now && (now == Combination || typeAt(m_kinds->currentRow()) != now))
            m_kinds->setCurrentRow(-1);
    }
    /// None: the chart stays as it is.
    charts::Choice choice() const
    {
        // An empty selection must not get as far as typeAt, which answers ColumnClustered for a
        // row that does not exist.
        if (m_kinds->selectedItems().isEmpty())
            return {};
        const QString file = fileAt(m_kinds->currentRow());
        // A template travels as NoChartType with its file, a built-in kind as its type with an
        // empty file.
        return { file.isEmpty() ? typeAt(m_kinds->currentRow()) : NoChartType, file };
    }

private:
    ChartType typeAt(int row) const
    {
        const QListWidgetItem *item = m_kinds->item(row);
        return item ? ChartType(item->data(Qt::UserRole).toUInt()) : ColumnClustered;
    }
    // FileRole is set by showTemplates alone, so an empty string tells a built-in kind from a
    // template.
    QString fileAt(int row) const { return m_kinds->item(row) ? m_kinds->item(row)->data(FileRole).toString() : QString(); }
    void showTemplates()
    {
        for (const QString &file : qAsConst(m_templates)) {
            // A template that gives no chart is listed all the same, without a picture, and
            // showKind leaves its preview blank.
            const std::unique_ptr<Node> chart = readTemplate(file);
            auto *item = new QListWidgetItem(chart ? QIcon(chartSample(*chart, m_kinds->iconSize(), ChartSample::Small)) : QIcon(), QString(), m_kinds);
            item->setToolTip(QFileInfo(file).completeBaseName());
            item->setData(FileRole, file);
        }
        m_kinds->setCurrentRow(0);
    }
    void showFamily(int row)
    {
        if (row < 0)
            return;
        {
            // Clearing can change the current row, which would run showKind for a list about to be
            // refilled. The blocker ends before the refill, so that setCurrentRow(0) is heard and
            // draws the preview.
            const QSignalBlocker isFilled(m_kinds);
            m_kinds->clear();
        }
        if (row >= int(std::size(kFamilies)))
            return showTemplates();
        for (const ChartKind &kind : chartKinds()) {
            if (!kind.offered || !isIn(row, kind.type))
                continue;
            auto *item = new QListWidgetItem(QIcon(chartSample(kind.type, m_kinds->iconSize(), ChartSample::Small)), QString(), m_kinds);
            item->setToolTip(nameOf(kind));
            item->setData(Qt::UserRole, uint(kind.type));
        }
        m_kinds->setCurrentRow(0);
    }
    void showKind()
    {
        if (m_kinds->selectedItems().isEmpty()) {
            // The chart is cloned because chartSample edits the tree it gets. Without an outcome
            // or an active chart the preview is emptied.
            const KCTChartLayer *now = m_outcome && charts::active() ? charts::active()->chart() : nullptr;
            m_name->clear();
            m_preview->setPixmap(now ? chartSample(*now->shown().clone(), m_preview->minimumSize(), ChartSample::Whole, now->theme()) : QPixmap());
            return;
        }
        const QString file = fileAt(m_kinds->currentRow());
        const ChartType type = typeAt(m_kinds->currentRow());
        std::unique_ptr<Node> chart = file.isEmpty() ? nullptr : readTemplate(file);
        m_name->setText(file.isEmpty() ? nameOf(kindOf(type)) : QFileInfo(file).completeBaseName());
        // Has to stop here for an unreadable template: a null chart would otherwise be taken for a
        // built-in kind below, though the item holds no type.
        if (!file.isEmpty() && !chart)
            return m_preview->clear();
        // The outcome makes the chart to be shown from the type or the template, whose tree stays
        // alive until the call has returned. Without an outcome, a template is shown as it is and
        // a kind as a new chart.
        if (m_outcome)
            chart = m_outcome(type, chart.get());
        drawing::IThemeAgent *theme = m_outcome ? charts::active()->chart()->theme() : nullptr;
        m_preview->setPixmap(chart ? chartSample(*chart, m_preview->minimumSize(), ChartSample::Whole, theme)
                                   : chartSample(type, m_preview->minimumSize(), ChartSample::Whole));
    }
    static QString nameOf(const ChartKind &kind) { return QCoreApplication::translate("Charts", kind.name); }

    enum { FileRole = Qt::UserRole + 1 };
    const charts::Outcome m_outcome;
    QStringList m_templates;
    QListWidget *m_families, *m_kinds;
    QLabel *m_name, *m_preview;
};

}

// Hands both questions over as functions, so that the dialog class can stay local to this file.
void registerChartTypes()
{
    charts::Windows windows;
    // Cancel gives the same empty choice as OK with no kind selected.
    windows.askForType = [](ChartType now, const charts::Outcome &outcome) {
        KxChartTypeDlg dialog(QApplication::activeWindow(), now, outcome);
        return runModal(&dialog) == QDialog::Accepted ? dialog.choice() : charts::Choice();
    };
    windows.askForTemplateName = [] {
        const QString path = askForPlace(QApplication::activeWindow(), QCoreApplication::translate("Charts", "Save Chart Template"), templateFolder(),
            QCoreApplication::translate("Charts", "Chart Template Files") + QLatin1String(" (*.crtx)"));
        // An empty path means that no place was chosen; it is returned as it is and not passed to
        // templatePath.
        return path.isEmpty() ? path : templatePath(path);
    };
    charts::setWindows(windows);
}
