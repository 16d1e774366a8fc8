/*
 * Packs two colours into one list of transforms: those before a mark, BlueOff with the value 0,
 * belong to the element's own colour, and those behind it turn that into the lent one. lent()
 * builds such a colour, isLent() looks for the mark, and ownOf() cuts the list there. A LumMod
 * straight behind the mark tells that an own colour was covered; without it ownOf() gives an empty
 * colour.
 */
#include "core/drawing/lent_color.h"

#include "core/drawing/angle.h"

#include <algorithm>

namespace drawing {

/// Nothing is added: that makes no other colour of it. What stands before is the element's own, what follows makes the lent one of it.
constexpr Color::TransformOperation kMark = Color::BlueOff;

bool isLent(const Color &color)
{
    double added = 1;
    return color.getTransform(kMark, added) && added == 0;
}

/// Without the mark and all behind it.
static Color upToMark(const Color &color)
{
    Color before = color;
    for (const Color::Transform &transform : color.transforms())
        before.removeTransform(transform.operation);
    for (const Color::Transform &transform : color.transforms()) {
        if (transform.operation == kMark)
            break;
        before.addTransform(transform.operation, transform.value);
    }
    return before;
}

static bool coversOwn(const Color &lent)
{
    const auto &all = lent.transforms();
    const auto mark = std::find_if(all.begin(), all.end(), [](const Color::Transform &t) { return t.operation == kMark; });
    return mark + 1 < all.end() && (mark + 1)->operation == Color::LumMod;
}

Color ownOf(const Color &lent)
{
    return coversOwn(lent) ? upToMark(lent) : Color();
}

Color lent(const Color &seen, const Color &own, const Color::InterpretingDelegation &scheme)
{
    // A seen colour that is lent itself is resolved first, so that its old mark doesn't stay in
    // front of the new one.
    Color color = !isLent(seen) ? seen : coversOwn(seen) ? Color::fromQColor(seen.toRgb(scheme)) : upToMark(seen);
    const QColor shown = color.toRgb(scheme);
    const Color covered = isLent(own) ? ownOf(own) : own;
    color = covered.isEmpty() ? color : covered;
    color.addTransform(kMark, 0);
    if (covered.isEmpty())
        return color;
    color.addTransform(Color::LumMod, 0);
    color.addTransform(Color::LumOff, shown.lightnessF());
    // Greys have no hue, and QColor gives -1 for it, so neither is stated for them.
    if (shown.hslSaturation() > 0) {
        color.addTransform(Color::SatOff, shown.hslSaturationF());
        color.addTransform(Color::Hue, shown.hslHueF() * Angle::Turn);
    }
    return color;
}

}
