// What a chart has beside its values: each entry of the menus tells whether it is there, and puts it in or takes it out.
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_rules.h"
#include "core/chart/chart_switches.h"
#include "core/chart/chart_view.h"
#include "core/drawing/shape.h"
#include "core/runtime/texts.h"
#include "vyn/commands/charts/charts.h"

using namespace chart;

namespace {

const NamedText kStep { "Chart Element" };

/// A number of `applyElement`; or a kind of trend line that has none, or `lines` that are there or not, whatever others are.
/// With `toggles`, the number is that of nothing, and each bit adds one thing to it.
/// `turned` is the number for charts whose bars lie: their values run from left to right.
class KxVynChartElementCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        const Node *root = charts::shown();
        setEnabled(charts::canChange() && root && isPossible(*root));
        setCheckState(root && isOn(*root) ? Qt::Checked : Qt::Unchecked);
    }
    void onTriggered() override
    {
        const PartRef before = shownTitle();
        charts::change(kStep, [this](Node &root) {
            const PartRef selected = charts::element();
            if (!trend().isEmpty()) {
                setTrendlines(root, seriesMeantBy(selected), trend());
            } else if (!lines().isEmpty()) {
                showLines(root, lines().constData(), !showsLines(root, lines().constData()));
            } else {
                applyElement(root, toggled() ? number() + (things(root) ^ toggled()) : number(), selected);
            }
        });
        // Whoever asks for a title types its words next.
        if (const PartRef title = shownTitle(); title.part != Part::None && title != before)
            charts::active()->selectElement(title);
    }

private:
    int number() const
    {
        const Node *root = charts::shown();
        const QVariant turned = property("turned");
        const bool isTurned = turned.isValid() && root && !groupsOf(*root).empty() && groupsOf(*root).front()->value("c:barDir") == QLatin1String("bar");
        return isTurned ? turned.toInt() : property("element").toInt();
    }
    int toggled() const { return property("toggles").toInt(); }
    PartRef shownTitle() const
    {
        const Node *root = charts::shown();
        return root ? titleBy(*root, number()) : PartRef();
    }
    int things(const Node &root) const { return elementNow(root, number()) - number(); }
    QByteArray trend() const { return property("trend").toByteArray(); }
    QByteArray lines() const { return property("lines").toByteArray(); }
    bool isOn(const Node &root) const
    {
        if (!lines().isEmpty())
            return showsLines(root, lines().constData());
        if (trend().isEmpty())
            return toggled() ? things(root) & toggled() : elementNow(root, number()) == number();
        const int meant = seriesMeantBy(charts::element());
        for (const Node *series : seriesOf(root)) {
            if (series->find("c:trendline") && (meant < 0 || meant == int(series->number("c:idx"))))
                return series->value("c:trendline/c:trendlineType") == QLatin1String(trend());
        }
        return false;
    }
    bool isPossible(const Node &root) const
    {
        const bool isTrend = number() / 100 == 6 || !trend().isEmpty(), isErrorBar = number() / 100 == 7;
        if (!lines().isEmpty())
            return canShowLines(root, lines().constData());
        if (isTrend || isErrorBar) {
            const std::vector<Node *> all = seriesOf(root);
            return std::any_of(all.begin(), all.end(), [&](const Node *series) {
                return allowsInSeries(groupOf(root, series)->name(), isTrend ? "c:trendline" : "c:errBars");
            });
        }
        if (!hasPlaceForLabels(root, number(), charts::element()))
            return false;
        // What lies along axes needs them; secondary ones are there or not.
        constexpr int FirstOfAxes = 300, Secondary[] = { 312, 318, 336, 340, 358, 362 };
        const bool isSecondary = std::find(std::begin(Secondary), std::end(Secondary), number()) != std::end(Secondary);
        return number() < FirstOfAxes || axisOf(root, ValueAxis, isSecondary);
    }
};

/// Looks of single elements go, that of the whole stays.
class KxVynChartResetCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(charts::canChange()); }
    void onTriggered() override
    {
        charts::recolor("Reset to Match Style", 1, [](Node &root) { applyStyle(root, 1); });
    }
};

/// All elements by name; the chosen one is selected.
class KxVynChartElementsCommand : public KComboBoxCommand {
public:
    using KComboBoxCommand::KComboBoxCommand;
    void update() override
    {
        KCTChartLayerControl *control = charts::active();
        setEnabled(control);
        if (!control || !isNeedUpdate())
            return;
        const QByteArray &markup = control->chart()->markup();
        const bool isChanged = markup.constData() != m_known.constData();
        const Node *root = charts::shown();
        if (isChanged) {
            m_known = markup;
            m_parts = control->chart()->scene(control->chart()->frame()->extents() / EmuPerTwip)->parts();
            m_single = {};
        }
        PartRef now = control->selectedElement();
        if (now.part == Part::None)
            now = { Part::ChartArea };
        // Of bars, labels and the like there may be thousands: only the selected one has a name here.
        const auto isListed = [&] { return std::find(m_parts.begin(), m_parts.end(), now) != m_parts.end(); };
        if (isChanged || (!isListed() && root)) {
            if (m_single.part != Part::None)
                m_parts.pop_back();
            m_single = isListed() ? PartRef() : now;
            if (m_single.part != Part::None)
                m_parts.push_back(m_single);
            QStringList names;
            for (const PartRef &part : m_parts)
                names.append(nameOf(*root, part).replace(QLatin1Char(';'), QLatin1Char(',')));
            setItems(names.join(QLatin1Char(';')));
        }
        const auto found = std::find(m_parts.begin(), m_parts.end(), now);
        const int index = found == m_parts.end() ? -1 : int(found - m_parts.begin());
        if (index != selectedIndex())
            setSelectedIndex(index);
    }
    void comboBoxTriggered(const QString &text) override
    {
        const int index = itemList().indexOf(text);
        KCTChartLayerControl *control = charts::active();
        if (control && index >= 0 && size_t(index) < m_parts.size())
            control->selectElement(m_parts[size_t(index)].part == Part::ChartArea ? PartRef() : m_parts[size_t(index)]);
    }

private:
    QByteArray m_known;
    std::vector<PartRef> m_parts;
    PartRef m_single; ///< the last of them, where it is one of many
};

const KCommandRegistration<KxVynChartElementCommand, KxMainWindow> element(u"KxVynChartElementCommand");
const KCommandRegistration<KxVynChartResetCommand, KxMainWindow> reset(u"KxVynChartResetCommand");
const KCommandRegistration<KxVynChartElementsCommand, KxMainWindow> elements(u"KxVynChartElementsCommand");

}
