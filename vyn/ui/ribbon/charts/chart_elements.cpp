// What a chart has beside its values: each entry of the menus tells whether it is there, and puts it in or takes it out.
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/drawing/shape.h"
#include "core/runtime/texts.h"
#include "vyn/commands/charts/charts.h"

using namespace chart;

namespace {

const NamedText kStep { "zav_chart", "Chart Element", "ChartElement" };

Node *axisFor(const Node &root, const QString &which, bool secondary = false)
{
    return axisOf(root, which == QLatin1String("category") ? CategoryAxis : ValueAxis, secondary);
}

const Node *firstLabels(const Node &root)
{
    for (const Node *series : seriesOf(root)) {
        const Node *labels = series->find("c:dLbls");
        if (labels && (labels->flag("c:showVal") || labels->flag("c:showPercent") || labels->flag("c:showCatName") || labels->flag("c:showSerName")))
            return labels;
    }
    return nullptr;
}

bool hasInGroups(const Node &root, const QByteArray &path)
{
    const std::vector<Node *> groups = groupsOf(root);
    return std::any_of(groups.begin(), groups.end(), [&](const Node *group) { return group->find(path.constData()); });
}


void toggleGrid(Node &root, const QString &which, const char *name)
{
    // Lines that go across belong to the axis beside them.
    Node *axis = axisFor(root, which);
    if (!axis)
        return;
    if (axis->find(name))
        axis->remove(name);
    else
        setLine(*axis->make(name), "<a:ln w=\"9525\"><a:solidFill><a:schemeClr val=\"tx1\"><a:lumMod val=\"15000\"/><a:lumOff val=\"85000\"/></a:schemeClr>"
                                   "</a:solidFill></a:ln>");
}

struct Element {
    const char *kind;
    bool (*isOn)(const Node &root, const QString &which);
    void (*apply)(Node &root, const QString &which);
};

const Element kElements[] = {
    { "axis",
        [](const Node &root, const QString &which) {
            const Node *axis = axisFor(root, which);
            return axis && !axis->flag("c:delete");
        },
        [](Node &root, const QString &which) {
            if (Node *axis = axisFor(root, which))
                axis->set("c:delete", !axis->flag("c:delete"));
        } },
    { "axis2",
        [](const Node &root, const QString &which) {
            const Node *axis = axisFor(root, which, true);
            return axis && !axis->flag("c:delete");
        },
        [](Node &root, const QString &which) {
            if (Node *axis = axisFor(root, which, true))
                axis->set("c:delete", !axis->flag("c:delete"));
        } },
    { "axistitle",
        [](const Node &root, const QString &which) {
            const Node *axis = axisFor(root, which);
            return axis && axis->find("c:title");
        },
        [](Node &root, const QString &which) {
            if (Node *axis = axisFor(root, which))
                setTitle(*axis, axis->find("c:title") ? QString() : QString(QLatin1String("")));
        } },
    { "title",
        [](const Node &root, const QString &which) {
            const Node *title = root.find("c:chart/c:title");
            return which == QLatin1String("none") ? !title : title && title->flag("c:overlay") == (which == QLatin1String("overlay"));
        },
        [](Node &root, const QString &which) {
            Node *chart = root.make("c:chart");
            if (which == QLatin1String("none")) {
                setTitle(*chart, QString());
                return;
            }
            setTitle(*chart, QLatin1String(""));
            chart->set("c:title/c:overlay", which == QLatin1String("overlay"));
        } },
    { "labels",
        [](const Node &root, const QString &which) {
            const Node *labels = firstLabels(root);
            return which == QLatin1String("none") ? !labels
                                                  : labels && labels->value("c:dLblPos") == (which == QLatin1String("auto") ? QString() : which);
        },
        [](Node &root, const QString &which) {
            const PartRef part = charts::element();
            setLabels(root, part.part == Part::Series ? part.series : -1, which == QLatin1String("auto") ? QByteArray() : which.toLatin1());
        } },
    { "table",
        [](const Node &root, const QString &which) {
            const Node *table = root.find("c:chart/c:plotArea/c:dTable");
            return which == QLatin1String("none") ? !table : table && table->flag("c:showKeys") == (which == QLatin1String("keys"));
        },
        [](Node &root, const QString &which) { setDataTable(root, which != QLatin1String("none"), which == QLatin1String("keys")); } },
    { "errors",
        [](const Node &root, const QString &which) {
            for (const Node *series : seriesOf(root)) {
                if (series->find("c:errBars"))
                    return series->value("c:errBars/c:errValType") == which;
            }
            return which == QLatin1String("none");
        },
        [](Node &root, const QString &which) {
            const PartRef part = charts::element();
            const bool none = which == QLatin1String("none");
            setErrorBars(root, part.part == Part::Series ? part.series : -1, none ? QByteArray() : which.toLatin1(),
                which == QLatin1String("percentage") ? 5 : 1);
        } },
    { "grid",
        [](const Node &root, const QString &which) {
            const Node *axis = axisFor(root, which);
            return axis && axis->find("c:majorGridlines");
        },
        [](Node &root, const QString &which) { toggleGrid(root, which, "c:majorGridlines"); } },
    { "minorgrid",
        [](const Node &root, const QString &which) {
            const Node *axis = axisFor(root, which);
            return axis && axis->find("c:minorGridlines");
        },
        [](Node &root, const QString &which) { toggleGrid(root, which, "c:minorGridlines"); } },
    { "legend",
        [](const Node &root, const QString &which) {
            const Node *legend = root.find("c:chart/c:legend");
            return which == QLatin1String("none") ? !legend : legend && legend->value("c:legendPos", QStringLiteral("r")) == which;
        },
        [](Node &root, const QString &which) { setLegend(root, which == QLatin1String("none") ? 0 : which[0].toLatin1()); } },
    { "lines", [](const Node &root, const QString &which) { return hasInGroups(root, "c:" + which.toLatin1()); },
        [](Node &root, const QString &which) {
            const QByteArray name = "c:" + which.toLatin1();
            const bool on = !hasInGroups(root, name);
            for (Node *group : groupsOf(root)) {
                const bool can = group->is("c:lineChart") || group->is("c:stockChart") || (group->is("c:areaChart") && name == "c:dropLines");
                group->remove(name.constData());
                if (!on || !can)
                    continue;
                Node *lines = group->make(name.constData());
                if (name == "c:upDownBars") {
                    lines->set("c:gapWidth", 150);
                    lines->make("c:upBars");
                    lines->make("c:downBars");
                }
            }
        } },
    { "trend",
        [](const Node &root, const QString &which) {
            for (const Node *series : seriesOf(root)) {
                if (series->find("c:trendline"))
                    return series->value("c:trendline/c:trendlineType") == which;
            }
            return which == QLatin1String("none");
        },
        [](Node &root, const QString &which) {
            const PartRef part = charts::element();
            const std::vector<Node *> all = seriesOf(root);
            const int first = all.empty() ? -1 : int(all.front()->number("c:idx"));
            if (which == QLatin1String("none"))
                addTrendline(root, part.part == Part::Series ? part.series : -1, {});
            else
                addTrendline(root, part.part == Part::Series ? part.series : first, which.toLatin1());
        } },
};

class KxVynChartElementCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        const Node *root = charts::shown();
        const Element *element = this->element();
        setEnabled(charts::canChange() && root && element && isPossible(*root));
        setCheckState(root && element && element->isOn(*root, which()) ? Qt::Checked : Qt::Unchecked);
    }
    void onTriggered() override
    {
        if (const Element *element = this->element())
            charts::change(kStep, [&](Node &root) { element->apply(root, which()); });
    }

private:
    QString kind() const { return property("what").toString().section(QLatin1Char(' '), 0, 0); }
    QString which() const { return property("what").toString().section(QLatin1Char(' '), 1); }
    const Element *element() const
    {
        for (const Element &each : kElements) {
            if (kind() == QLatin1String(each.kind))
                return &each;
        }
        return nullptr;
    }
    bool isPossible(const Node &root) const
    {
        const QString kind = this->kind();
        if (kind == QLatin1String("axis2"))
            return axisFor(root, which(), true);
        if (kind.startsWith(QLatin1String("axis")) || kind.endsWith(QLatin1String("grid")))
            return axisFor(root, which());
        if (kind == QLatin1String("lines") || kind == QLatin1String("errors") || kind == QLatin1String("trend") || kind == QLatin1String("table"))
            return axisOf(root, ValueAxis);
        return true;
    }
};

class KxVynChartLayoutCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(charts::canChange()); }
    void onTriggered() override
    {
        static const NamedText name { "zav_chart", "Quick Layout", "ChartQuickLayout" };
        const int index = property("index").toInt();
        charts::change(name, [index](Node &root) { applyLayout(root, index); });
    }
};

/// Looks of single elements go, that of the whole stays.
class KxVynChartResetCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(charts::canChange()); }
    void onTriggered() override
    {
        static const NamedText name { "zav_chart", "Reset to Match Style", "ChartResetStyle" };
        charts::change(name, [](Node &root) {
            applyPalette(root, 1);
            applyStyle(root, 1);
        });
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
        if (markup.constData() != m_known.constData()) {
            m_known = markup;
            m_parts = { PartRef { Part::ChartArea }, PartRef { Part::PlotArea } };
            const auto scene = control->chart()->scene(control->chart()->frame()->extents() / 635);
            const auto add = [this](PartRef part) {
                part.point = part.part == Part::Trendline || part.part == Part::ErrorBars ? part.point : -1;
                if (part.part == Part::LegendEntry)
                    part = { Part::Legend };
                if (part.part != Part::None && std::find(m_parts.begin(), m_parts.end(), part) == m_parts.end())
                    m_parts.push_back(part);
            };
            for (const SceneItem &item : scene->items)
                add(item.of);
            for (const SceneText &text : scene->texts)
                add(text.of);
            QStringList names;
            const Node *root = charts::shown();
            for (const PartRef &part : m_parts)
                names.append(nameOf(*root, part).replace(QLatin1Char(';'), QLatin1Char(',')));
            setItems(names.join(QLatin1Char(';')));
        }
        PartRef now = control->selectedElement();
        if (now.part == Part::None)
            now = { Part::ChartArea };
        else if (now.part != Part::Trendline && now.part != Part::ErrorBars)
            now.point = -1;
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
};

const KCommandRegistration<KxVynChartElementCommand, KxMainWindow> element(u"KxVynChartElementCommand");
const KCommandRegistration<KxVynChartLayoutCommand, KxMainWindow> layout(u"KxVynChartLayoutCommand");
const KCommandRegistration<KxVynChartResetCommand, KxMainWindow> reset(u"KxVynChartResetCommand");
const KCommandRegistration<KxVynChartElementsCommand, KxMainWindow> elements(u"KxVynChartElementsCommand");

}
