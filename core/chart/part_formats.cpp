/*
 * Presents one element of a chart through the general interface for formats. formatsOf() makes a
 * target, whose read() checks that the element is there and hands the visitor a single item. The
 * item passes calls on to the chart with the element's PartRef and keeps no format itself; it
 * lives only as long as the visit.
 */
#include "core/chart/part_formats.h"

#include "core/chart/chart_parts.h"

using drawing::Color;
using drawing::Fill;
using drawing::Outline;

namespace chart {

namespace {

class ElementItem final : public FormatItem {
public:
    ElementItem(KCTChartLayer *chart, const PartRef &part)
        : m_chart(chart)
        , m_part(part)
    {
    }
    Fill fill() override { return m_chart->fillOf(m_part); }
    bool setFill(const Fill &fill) override
    {
        // No chart lies in a group, and lines have no inside.
        return fill.type() != drawing::FillGroup && !(rowOf(m_part.part).can & PartRow::IsLine) && SUCCEEDED(m_chart->setFill(m_part, fill));
    }
    bool showFill(bool show) override
    {
        if (!show)
            return setFill(Fill::No);
        if (fill().type() != drawing::FillNone)
            return true;
        // The default Fill is written first and the result read back; accent1 comes only if the
        // element still shows none. Elements that are lines refuse both, so a line without a fill
        // gives false.
        setFill({});
        return fill().type() != drawing::FillNone || setFill(Fill(Color(Color::Accent1)));
    }
    Outline line() override { return m_chart->lineOf(m_part); }
    // Writes nothing: a hidden line comes back in the text colour, all else as it was, ready for
    // showLine().
    Outline ownLine() override
    {
        Outline line = this->line();
        if (line.fill().type() == drawing::FillNone)
            line.setFill(Fill(Color(Color::Text1)));
        return line;
    }
    bool setLine(const Outline &line) override { return SUCCEEDED(m_chart->setLine(m_part, line)); }
    bool showLine(bool show) override
    {
        if (show == (line().fill().type() != drawing::FillNone))
            return true;
        if (show)
            return setLine(ownLine());
        // Only the fill of the line is replaced; the rest of the outline is written back as it was
        // read.
        Outline hidden = line();
        hidden.setFill(Fill::No);
        return setLine(hidden);
    }
    drawing::EffectList effects() override { return m_chart->effectsOf(m_part); }
    bool setEffects(const drawing::EffectList &effects) override { return SUCCEEDED(m_chart->setEffects(m_part, effects)); }
    drawing::Shape3D shape3D() override { return m_chart->bodyOf(m_part); }
    bool setShape3D(const drawing::Shape3D &body) override { return SUCCEEDED(m_chart->setBody(m_part, body)); }
    drawing::Scene3D scene() override { return m_chart->spaceOf(m_part); }
    bool setScene(const drawing::Scene3D &space) override { return SUCCEEDED(m_chart->setSpace(m_part, space)); }
    bool setStyle(const drawing::ShapeStyle &style) override { return m_chart->setStyle(m_part, style), true; }
    drawing::AbstractShape *host() override { return m_chart->frame(); }

private:
    KCTChartLayer *m_chart;
    const PartRef m_part;
};

class ElementTarget final : public FormatTarget {
public:
    ElementTarget(KCTChartLayer *chart, const PartRef &part)
        : m_chart(chart)
        , m_part(part)
    {
    }
    bool read(FormatReach, const Visit &visit) override
    {
        // Signs at the points of a line have no element before their first format.
        const PartRef needed = m_part.part == Part::Marker ? PartRef { Part::Series, m_part.series } : m_part;
        // False without a visit if the chart is free, since it then has no owner, or if the
        // element isn't found.
        if (!owner() || !findPart(m_chart->shown(), needed, false))
            return false;
        ElementItem item(m_chart.get(), m_part);
        visit(item);
        return true;
    }
    AbstractModel *owner() override { return m_chart->isFree() ? nullptr : m_chart.get(); }

private:
    const ObjectRef<KCTChartLayer> m_chart;
    const PartRef m_part;
};

}

FormatTargetPtr KCTChartLayer::formats(FormatsFor who)
{
    // Only the user's selection counts; for others, or with nothing selected, it is the chart
    // area.
    const PartRef selected = who == FormatsFor::User ? selectedElement() : PartRef();
    return formatsOf(this, selected.part == Part::None ? PartRef { Part::ChartArea } : selected);
}

FormatTargetPtr formatsOf(KCTChartLayer *chart, const PartRef &part)
{
    // Nothing is looked up yet: a missing element shows when read() fails.
    return std::make_shared<ElementTarget>(chart, part);
}

}
