#include "vyn/animation/model/effect_times.h"

#include "core/drawing/shape.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <cmath>

std::vector<EffectTime> effectTimes(const EffectSequence &sequence, ISlideBase *slide)
{
    std::vector<EffectTime> times;
    int click = 0;
    double begin = 0, end = 0; // of those that start together, after the click
    for (const AnimationEffect &effect : sequence.effects) {
        if (effect.start() == AnimationEffect::OnClick || (sequence.trigger && times.empty())) {
            ++click;
            begin = end = 0;
        } else if (effect.start() == AnimationEffect::AfterPrevious) {
            begin = end;
        }
        const double whole = lengthOf(effect, slide);
        times.push_back({ effect.id(), click, begin, begin + effect.delay(), whole - effect.delay() });
        // What never ends gives way after its first pass.
        end = qMax(end, begin + (std::isfinite(whole) ? whole : effect.delay() + effect.duration()));
    }
    return times;
}

/// Formulas and the like stand in texts as characters that no font has.
static QString readable(QString text)
{
    const auto isForeign = [](QChar c) { return c == QChar::ObjectReplacementCharacter || c.category() == QChar::Other_PrivateUse; };
    text.truncate(int(std::remove_if(text.begin(), text.end(), isForeign) - text.begin()));
    return text.simplified();
}

QString nameOfTarget(const drawing::AbstractShape *shape, const EffectTarget &target)
{
    if (!shape)
        return {};
    if (!target.point().isNull()) {
        QString words;
        for (const AnimatedParagraph &paragraph : paragraphsOf(shapeOfPoint(shape, target.point())))
            words += QLatin1Char(' ') + paragraph.text;
        words = readable(words);
        return words.isEmpty() ? shape->getName() : shape->getName() + QLatin1String(": ") + words;
    }
    const auto paragraphs = paragraphsOf(shape);
    const int first = qMax(0, target.firstParagraph);
    const QString text = first < int(paragraphs.size()) ? readable(paragraphs[size_t(first)].text) : QString();
    if (target.firstParagraph >= 0 && !text.isEmpty())
        return text;
    const QString name = shape->getName();
    return text.isEmpty() || target.isBackground ? name : name + QLatin1String(": ") + text;
}

drawing::AbstractShape *shapeOf(ISlideBase *slide, const AnimationEffect &effect)
{
    VynShapeTree *shapes = slide ? slide->getShapeTree() : nullptr;
    return shapes ? shapes->find(effect.target().shape) : nullptr;
}
