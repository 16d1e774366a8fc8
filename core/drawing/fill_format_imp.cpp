#include "core/drawing/format_imp.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"

using namespace drawing;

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

/// Announces the change, and lays the fill of a group over its members.
HRESULT KFillFormat_Imp::changed(Shape *shape)
{
    if (const auto *group = dynamic_cast<const GroupShape *>(shape)) {
        for (int i = 0; i < group->childCount(); ++i) {
            Shape *member = group->childAt(i);
            if (!member || member->fill().type() == FillGroup)
                continue;
            member->setFill(Fill(FillGroup));
            changed(member);
        }
    }
    shape->notifyModelChanged(ChangeHint::Fill);
    return S_OK;
}

HRESULT KFillFormat_Imp::_setFillVisible(Shape *shape, bool visible)
{
    const Fill shown = _getFill(shape);
    if (visible == (shown.type() != FillNone) && !shown.isNull())
        return S_OK;
    if (!visible) {
        Fill hidden = Fill::No;
        if (shown.type() == FillSolid)
            hidden.setColor(shown.color());
        shape->setFill(hidden);
        return changed(shape);
    }
    // Its colour comes back, else the style's fill, or where it has none the theme's first accent.
    if (!shown.color().isEmpty()) {
        shape->setFill(Fill(shown.color()));
        return changed(shape);
    }
    const Fill styled = _fillStyle(shape);
    shape->setFill(styled.type() != FillNone ? styled : Fill(Color(Color::Accent1)));
    return changed(shape);
}

HRESULT KFillFormat_Imp::_setFill(Shape *shape, const Fill &fill)
{
    fill.isNull() ? shape->removeFill() : shape->setFill(fill);
    return changed(shape);
}
