/*
 * Supplies the shared default line, write access to the fill, and the merge that lays one
 * outline's stated members over another's.
 */
#include "core/drawing/outline.h"

namespace drawing {

const Outline &Outline::defaultLine()
{
    static const Outline line = [] {
        Outline l;
        l.setWidth(9525);
        l.setDashType(DashSolid);
        return l;
    }();
    return line;
}

Fill &Outline::mutableFill()
{
    OutlineData *data = edit();
    // Whoever takes the fill for writing thereby states it, even if nothing is then changed.
    data->mark(OutlineData::HasFill);
    return data->fill;
}

Outline mergeOutLine(const Outline &upper, const Outline &lower)
{
    if (lower.isNull())
        return upper;
    // Lower with a custom dash and upper with DashDot gives DashDot alone.
    Outline merged = lower;
    // A dash pattern and a dash type exclude each other.
    if (upper.hasDashType())
        merged.removeCustomDash();
    if (upper.hasCustomDash())
        merged.removeDashType();
#define M(Type, name, Name, ...)                                                                                       \
    if (upper.has##Name())                                                                                             \
        merged.set##Name(upper.name());
    DRAWING_OUTLINE_MEMBERS(M)
#undef M
    return merged;
}

}
