/*
 * Finds out which fill a shape shows, and changes it. A shape's own fill goes first, then the one
 * its style picks from the theme, and a group fill is looked up in the groups around it. Changes
 * are written to the shape and end in changed(), which also hands the members of a group over to
 * the group's fill.
 */
#include "core/drawing/format_imp.h"

#include "core/drawing/diagram_part.h"
#include "core/drawing/gradients.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"

using namespace drawing;

// Null if there is no shape or its style names no fill. Index 0, or a missing theme, gives
// Fill::No instead, which callers don't take for "not said".
Fill KFillFormat_Imp::_fillStyle(Shape *shape)
{
    const auto index = shape ? shape->style().fillIndex() : std::nullopt;
    if (!index)
        return {};
    IThemeAgent *theme = shape->themeAgent();
    if (!*index || !theme)
        return Fill::No;
    Fill fill = theme->fillAt(int(*index));
    Imp_Helper::_replaceFillPhColor(fill, shape->style().fillRefColor());
    return fill;
}

Fill KFillFormat_Imp::_getFill(Shape *shape)
{
    const Fill own = shape->fill();
    if (own.type() == FillGroup && !own.isNull())
        return shape->isChildShape() ? _getFill(shape->parentGroup()) : Fill::No;
    return own.isNull() ? _fillStyle(shape) : own;
}

namespace {
// Members that have the group's fill already are passed over with all that is in them. An inner
// group gets its new fill before its members do, and is announced after them.
void layOver(const GroupShape &group, const QSet<AbstractShape *> &spared)
{
    for (int i = 0; i < group.childCount(); ++i) {
        AbstractShape *member = group.childAt(i);
        // Diagrams keep their own: their files know of no group around them.
        if (!member || member->hasSmartArt() || member->fill().type() == FillGroup || spared.contains(member))
            continue;
        member->setFill(Fill(FillGroup));
        if (const auto *inner = dynamic_cast<const GroupShape *>(member))
            layOver(*inner, spared);
        member->notifyModelChanged(ChangeHint::Fill);
    }
}
}

/// Announces the change, and lays the fill of a group over its members.
HRESULT KFillFormat_Imp::changed(Shape *shape)
{
    if (auto *group = dynamic_cast<GroupShape *>(shape))
        layOver(*group, partsWithoutFill(group));
    shape->notifyModelChanged(ChangeHint::Fill);
    return S_OK;
}

HRESULT KFillFormat_Imp::_setFillVisible(Shape *shape, bool visible)
{
    const Fill shown = _getFill(shape);
    // A null fill also has the type FillNone, but isn't taken as hidden already: hiding it writes
    // that down in the shape.
    if (visible == (shown.type() != FillNone) && !shown.isNull())
        return S_OK;
    if (!visible) {
        shape->setFill(hiddenFill(shown));
        return changed(shape);
    }
    // What was hidden comes back, else the style's fill, or where it has none the theme's first accent.
    const Fill styled = _fillStyle(shape);
    const Fill before = revealedFill(shown, styled.type() != FillNone ? styled : Fill(Color(Color::Accent1)));
    const bool isOfGroup = shape->isChildShape() && before == _getFill(shape->parentGroup());
    // A fill equal to the group's or the style's isn't copied into the shape: it becomes a
    // reference to the group, or is removed, so that the shape keeps following them.
    return _setFill(shape, isOfGroup ? Fill(FillGroup) : before == styled ? Fill() : before);
}

HRESULT KFillFormat_Imp::_setFill(Shape *shape, const Fill &fill)
{
    fill.isNull() ? shape->removeFill() : shape->setFill(fill);
    return changed(shape);
}
