#include "vyn/animation/model/target_names.h"

#include "core/chart/chart_filter.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_parts.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_types.h"
#include "core/maths/math_tree.h"
#include "core/runtime/texts.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/presets/preset_effects.h"

#include <algorithm>

/// Objects and the like stand in texts as characters that no font has.
static QString readable(const QString &words)
{
    QString text = omath::withoutMarks(words);
    const auto isForeign = [](QChar c) { return c == QChar::ObjectReplacementCharacter || c.category() == QChar::Other_PrivateUse; };
    text.truncate(int(std::remove_if(text.begin(), text.end(), isForeign) - text.begin()));
    return text.simplified();
}

static QString readableText(const drawing::AbstractShape *shape)
{
    QString words;
    for (const AnimatedParagraph &paragraph : paragraphsOf(shape))
        words += QLatin1Char(' ') + paragraph.text;
    return readable(words);
}

static QString translated(const char *text)
{
    return NamedText(text).text();
}

static QString numbered(const QString &name, unsigned number)
{
    return name + QLatin1Char(' ') + QString::number(number);
}

/// Of one part of a diagram. A blank stands before each paragraph.
static QString smartArtTargetName(const drawing::AbstractShape *diagram, const QString &point)
{
    const drawing::AbstractShape *part = shapeOfPoint(diagram, point);
    if (!part || part->isHidden())
        return diagram->getName();
    const int form = part->geometryType();
    if (drawing::isConnectorType(form)) {
        const QString kind = form == drawing::ShapeStraightConnector1 ? translated(": Straight Connector ")
            : form <= drawing::ShapeBentConnector5                    ? translated(": Bend Connector ")
                                                                      : translated(": Curve Connector ");
        return diagram->getName() + numbered(kind, part->id() - 1);
    }
    const QString words = readableText(part);
    return diagram->getName() + QLatin1String(": ") + (words.isEmpty() ? part->getName() : QLatin1Char(' ') + words);
}

/// Of what other programs' effects show of a chart: a series, a category, or one point. Empty for all that lies behind.
static QString chartTargetName(const drawing::AbstractShape *frame, const MarkupElement &part)
{
    const chart::KCTChartLayer *const chart = chart::chartOf(frame);
    const int series = int(part.number("seriesIdx", -1)), category = int(part.number("categoryIdx", -1));
    if (!chart || (series < 0 && category < 0))
        return {};
    if (series < 0)
        return chart::categoryNames(chart->shown(), chart->workbook().get()).value(category);
    return chart::nameOf(chart->shown(), { chart::Part::Series, series, qMax(category, -1) });
}

QString getEffectTargetDisplayName(const drawing::AbstractShape *shape, const EffectTarget &target)
{
    if (!shape)
        return {};
    if (!target.point().isNull())
        return smartArtTargetName(shape, target.point());
    if (const MarkupElement *part = target.graphic.child("a:chart")) {
        const QString words = chartTargetName(shape, *part);
        return words.isEmpty() ? shape->getName() : shape->getName() + QLatin1String(": ") + words;
    }
    LONG type = 0;
    const_cast<drawing::AbstractShape *>(shape)->GetShapeType(&type);
    if (type >= drawing::OldWordArtFirst && type <= drawing::OldWordArtLast)
        return readableText(shape);
    if (target.isBackground)
        return shape->getName() + translated(": Shape ");
    const auto paragraphs = paragraphsOf(shape);
    const int first = target.firstParagraph;
    const QString words = first < 0 ? readableText(shape) : first < int(paragraphs.size()) ? readable(paragraphs[size_t(first)].text) : QString();
    if (first >= 0 && !words.isEmpty())
        return words;
    return words.isEmpty() ? shape->getName() : shape->getName() + QLatin1String(": ") + words;
}
