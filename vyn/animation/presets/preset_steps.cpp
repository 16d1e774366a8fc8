/*
 * Turns the step lines of a catalogue entry into the behaviour elements of an effect's timing
 * markup, and converts colours to and from markup. behavioursOf fills in the values of a variant,
 * Step takes each line apart, and KEzuPresetBuilder picks a writer by the first word. Each writer
 * goes through addCommon for timing, target and attribute names. One builder serves all lines of a
 * preset in their order, because it remembers how far they reach in time and a closing "hide"
 * depends on that.
 */
#include "vyn/animation/presets/preset_steps.h"

#include "core/base/file_units.h"
#include "core/drawing/angle.h"
#include "core/markup/dml.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"
#include "vyn/animation/model/animation_effect.h"

#include <cmath>

namespace {

/// One line of the table: a few words, and what follows them between bars.
class Step {
public:
    // "set style.visibility 1 hold | hidden" gives the words set, style.visibility, 1 and hold,
    // and the part "hidden". The bar separates only with a space on both sides.
    explicit Step(const QString &line)
        : m_parts(line.split(QLatin1String(" | ")))
        , m_words(m_parts.takeFirst().split(QLatin1Char(' '), Qt::SkipEmptyParts))
    {
    }
    // An index beyond the last word gives an empty string, so short lines need no check.
    QString word(int index) const { return m_words.value(index); }
    // Compares whole words: "delay=0" is found by setting("delay") but not by has("delay").
    bool has(const char *word) const { return m_words.contains(QLatin1String(word)); }
    /// Of "delay=500".
    QString setting(const char *name) const
    {
        const QString begin = QLatin1String(name) + QLatin1Char('=');
        for (const QString &word : m_words) {
            if (word.startsWith(begin))
                return word.mid(begin.size());
        }
        return {};
    }
    /// Of "| from VALUE"; null when there is none.
    QString part(const char *name) const
    {
        const QString begin = QLatin1String(name) + QLatin1Char(' ');
        for (const QString &part : m_parts) {
            if (part.startsWith(begin))
                return part.mid(begin.size());
        }
        return {};
    }
    const QStringList &parts() const { return m_parts; }

private:
    // The order matters: m_words is made from the first element taken out of m_parts, which
    // therefore has to be initialised before it.
    QStringList m_parts, m_words;
};

MarkupElement schemeColor(const QString &name)
{
    MarkupElement color { "a:schemeClr" };
    color.set("val", name);
    return color;
}

class KEzuPresetBuilder {
public:
    KEzuPresetBuilder(int kind, unsigned shape)
        : m_kind(kind)
        , m_shape(shape)
    {
    }

    // The word after the name is usually the length, but set, anim, filter and color have another
    // one before it. A first word that isn't listed here makes the line a command, with its first
    // part as the call.
    MarkupElement write(const Step &step)
    {
        const QString name = step.word(0);
        if (name == QLatin1String("show"))
            return writeSet(Step(QStringLiteral("set style.visibility 1 delay=0 hold | visible")));
        // Lasts 1 and ends together with what was written before: after steps that reach 500 it
        // starts at 499. It has to follow those steps in the preset; with nothing before it, the
        // delay stays at 0. The explicit hold is needed because exits don't hold by themselves.
        if (name == QLatin1String("hide"))
            return writeSet(Step(QStringLiteral("set style.visibility 1 hold delay=%1 | hidden").arg(qMax(0, m_end - 1))));
        if (name == QLatin1String("set"))
            return writeSet(step);
        if (name == QLatin1String("anim"))
            return writeValues(step);
        if (name == QLatin1String("filter"))
            return writeFilter(step);
        if (name == QLatin1String("color"))
            return writeColor(step);
        if (name == QLatin1String("scale"))
            return writeScale(step);
        if (name == QLatin1String("turn")) {
            MarkupElement turn { "p:animRot" };
            turn.set("by", int64_t(qRound64(step.part("by").toDouble() * drawing::Angle::PerDegree)));
            addCommon(turn, step, step.word(1), QStringLiteral("r"));
            return turn;
        }
        if (name == QLatin1String("move")) {
            MarkupElement motion { "p:animMotion" };
            motion.set("origin", "layout").set("path", step.parts().value(0)).set("pathEditMode", "relative").set("ptsTypes", "");
            // A motion changes two attributes, while addCommon writes one, so the second name is
            // added to the list in the element that it returns.
            addCommon(motion, step, step.word(1), QStringLiteral("ppt_x")).child("p:attrNameLst")->add({ "p:attrName" }).text = QStringLiteral("ppt_y");
            return motion;
        }
        MarkupElement call { "p:cmd" };
        call.set("type", "call").set("cmd", step.parts().value(0));
        addCommon(call, step, step.word(1), QString());
        return call;
    }

private:
    /// Time, target and what is changed. attribute: null for none.
    MarkupElement &addCommon(MarkupElement &behaviour, const Step &step, const QString &length, const QString &attribute)
    {
        // Put together on its own and moved to the front at the end, because some writers have
        // already added children and the format wants the common part first.
        MarkupElement common { "p:cBhvr" };
        if (step.has("base") || step.has("sum"))
            common.set("additive", step.has("base") ? "base" : "sum");
        if (step.has("child"))
            common.set("override", "childStyle");
        if (step.has("rctx") || step.has("ie"))
            common.set("rctx", step.has("rctx") ? "PPT" : "IE");
        MarkupElement &time = common.add({ "p:cTn" });
        time.set("dur", length);
        // Without a word about it, a behaviour holds its end state unless it is a filter, belongs
        // to an exit or has no definite length. "hold" overrules all of these, "free" turns
        // holding off.
        const bool isFilter = behaviour.name == "p:animEffect";
        // Exits end with the shape being hidden, so that nothing of them has to stay.
        const bool holds = step.has("hold") || (!step.has("free") && !isFilter && m_kind != KEzuEffect::Exit && length != QLatin1String("indefinite"));
        if (holds)
            time.set("fill", "hold");
        // Both are given as a share of the duration, such as accel=0.5, and written as whole parts
        // of PartsPerWhole.
        for (const char *easing : { "accel", "decel" }) {
            const QString part = step.setting(easing);
            if (!part.isEmpty())
                time.set(easing, int64_t(qRound64(part.toDouble() * PartsPerWhole)));
        }
        if (step.has("back"))
            time.set("autoRev", 1);
        const QString pace = step.part("pace");
        if (!pace.isNull())
            time.set("tmFilter", pace);
        const QString delay = step.setting("delay");
        if (!delay.isEmpty())
            time.add({ "p:stCondLst" }).add({ "p:cond" }).set("delay", delay);
        common.add({ "p:tgtEl" }).add({ "p:spTgt" }).set("spid", m_shape);
        // Only a null name leaves the list out, which filters, scalings and commands rely on.
        if (!attribute.isNull())
            common.add({ "p:attrNameLst" }).add({ "p:attrName" }).text = attribute;
        // A delay of 500 and a length of 1000 reach to 1500. A missing delay and the length
        // "indefinite" aren't numbers and count as 0. The maximum is kept, since a later line may
        // end earlier.
        m_end = qMax(m_end, delay.toInt() + length.toInt());
        behaviour.children.insert(behaviour.children.begin(), std::move(common));
        return behaviour.children.front();
    }

    MarkupElement writeSet(const Step &step)
    {
        MarkupElement set { "p:set" };
        addCommon(set, step, step.word(2), step.word(1));
        MarkupElement &value = set.add({ "p:to" });
        const QString color = step.part("color");
        if (!color.isNull())
            value.add({ "p:clrVal" }).add(schemeColor(color));
        else
            value.add({ "p:strVal" }).set("val", step.parts().value(0));
        return set;
    }

    MarkupElement writeValues(const Step &step)
    {
        // "-" keeps the place of the attribute in the line, so that the length remains the third
        // word.
        const QString attribute = step.word(1) == QLatin1String("-") ? QString() : step.word(1);
        const bool isColor = attribute.endsWith(QLatin1String("color"));
        MarkupElement anim { "p:anim" };
        // The word "steps" makes the values jump from point to point and be taken as text;
        // otherwise they are numbers with a linear way between them. An attribute that ends in
        // "color" has colours as values in either case.
        anim.set("calcmode", step.has("steps") ? "discrete" : "lin").set("valueType", isColor ? "clr" : step.has("steps") ? "str" : "num");
        for (const char *end : { "by", "from", "to" }) {
            const QString value = step.part(end);
            // "-" writes the attribute with an empty value, which is not the same as leaving it
            // out.
            if (!value.isNull())
                anim.set(end, value == QLatin1String("-") ? QStringLiteral("") : value);
        }
        MarkupElement points { "p:tavLst" };
        // A part that begins with a number is a point in time; from, to, by and the like are
        // passed over here. "0.5 1 ~ F" is a point at half the duration with the value 1 and the
        // formula F.
        for (const QString &part : step.parts()) {
            bool isPoint = false;
            const double time = part.section(QLatin1Char(' '), 0, 0).toDouble(&isPoint);
            if (!isPoint)
                continue;
            const QString value = part.section(QLatin1Char(' '), 1);
            MarkupElement &point = points.add({ "p:tav" });
            point.set("tm", int64_t(qRound64(time * PartsPerWhole)));
            const QString formula = value.section(QLatin1String(" ~ "), 1);
            if (!formula.isEmpty())
                point.set("fmla", formula);
            MarkupElement &held = point.add({ "p:val" });
            if (isColor)
                held.add({ "p:clrVal" }).add(schemeColor(value));
            else
                held.add({ "p:strVal" }).set("val", value.section(QLatin1String(" ~ "), 0, 0));
        }
        // An animation given by from, to or by alone gets no list at all.
        if (!points.children.empty())
            anim.add(std::move(points));
        addCommon(anim, step, step.word(2), attribute);
        return anim;
    }

    MarkupElement writeFilter(const Step &step)
    {
        MarkupElement filter { "p:animEffect" };
        if (step.word(1) != QLatin1String("-"))
            filter.set("transition", step.word(1));
        filter.set("filter", step.parts().value(0));
        // The word "gradient" is short for one common setting and goes before a list of the line's
        // own.
        const QString list = step.has("gradient") ? QStringLiteral("gradientSize: 0.1") : step.part("list");
        if (!list.isNull())
            filter.set("prLst", list);
        addCommon(filter, step, step.word(2), QString());
        return filter;
    }

    MarkupElement writeColor(const Step &step)
    {
        const QStringList by = step.part("by").split(QLatin1Char(','));
        // Three numbers shift hue, saturation and lightness. Without "by" the split gives a single
        // empty piece, and the line is read as a change to a theme colour.
        const bool shifts = by.size() == 3;
        MarkupElement color { "p:animClr" };
        color.set("clrSpc", shifts ? "hsl" : "rgb").set("dir", "cw");
        addCommon(color, step, step.word(2), step.word(1));
        if (shifts)
            color.add({ "p:by" }).add({ "p:hsl" }).set("h", by[0]).set("s", by[1]).set("l", by[2]);
        else
            color.add({ "p:to" }).add(schemeColor(step.part("to")));
        return color;
    }

    MarkupElement writeScale(const Step &step)
    {
        MarkupElement scale { "p:animScale" };
        for (const char *end : { "by", "from", "to" }) {
            const QString size = step.part(end);
            if (size.isNull())
                continue;
            // "150x50" gives 150000 and 50000, thousandths of a percent. Both sides have to be
            // written: a missing one would become 0.
            const auto percent = [&](int side) { return size.section(QLatin1Char('x'), side, side).toInt() * 1000; };
            scale.add({ QByteArray("p:") + end }).set("x", percent(0)).set("y", percent(1));
        }
        addCommon(scale, step, step.word(1), QString());
        return scale;
    }

    const int m_kind;
    const unsigned m_shape;
    int m_end = 0; ///< of what was written so far
};

}

std::vector<MarkupElement> behavioursOf(const EffectCatalogueEntry &preset, const EffectCatalogueEntry::Variant *variant, unsigned shape)
{
    std::vector<MarkupElement> behaviours;
    // One builder for all the lines, since "hide" needs the end of those before it.
    KEzuPresetBuilder writer(preset.kind, shape);
    for (QString line : preset.steps) {
        // Without a variant nothing is replaced, so only the lines without words in braces are
        // written.
        if (variant) {
            for (const auto &value : variant->values)
                line.replace(QLatin1Char('{') + value.first + QLatin1Char('}'), value.second);
        }
        // Some variants don't change everything that others do.
        if (!line.contains(QLatin1Char('{')))
            behaviours.push_back(writer.write(Step(line)));
    }
    return behaviours;
}

drawing::Color colorOf(const MarkupElement &element)
{
    // The element is written out and read again, so that colours go through the same reader as
    // those in files. Anything that isn't a colour gives a default one.
    xml::Reader reader(element.write());
    if (!reader.readRoot() || !dml::isColor(reader))
        return {};
    dml::ReadContext context { reader };
    return dml::readColor(context);
}

MarkupElement markupOf(const drawing::Color &color)
{
    xml::Writer writer;
    // The names need their namespace to be read again.
    writer.start("x").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main");
    dml::WriteContext context { writer };
    dml::writeColor(context, color);
    const MarkupElement holder = MarkupElement::parse(writer.finish());
    // The outer element only carries the namespace; its first child is the colour. When nothing
    // was written, an empty element comes back, which callers have to expect.
    return holder.children.empty() ? MarkupElement() : holder.children.front();
}
