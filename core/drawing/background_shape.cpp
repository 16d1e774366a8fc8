/*
 * Gives a page background its default fill from the theme and keeps the flag that leads its
 * gradient to the title.
 */
#include "core/drawing/background_shape.h"

#include "core/base/file_units.h"
#include "core/drawing/shape_data.h"
#include "core/layer/change_hints.h"
#include "core/layer/layer_types.h"

namespace drawing {

int BackgroundShape::getModelType() const
{
    return ModelType::Background;
}

bool BackgroundShape::makeDefault()
{
    // Starts from an empty style, so only the fill refers to the theme.
    ShapeStyle style;
    style.setFillReference(StyleMatrixReference(FirstBackgroundFill, Color(Color::Background1)));
    setStyle(style);
    return true;
}

bool BackgroundShape::isShadeToTitle() const
{
    return data().isOn(ShapeData::ShadeToTitle);
}

void BackgroundShape::setShadeToTitle(bool on)
{
    setFlag(ShapeData::ShadeToTitle, on, ChangeHint::Fill);
}

}
