// What a placeholder does not say itself it takes from the one that it follows; and what of a shape can be hit.
#include "core/edit/place_of_words.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/visuals/shape_visual.h"

#include <cmath>

// Goes through the fetcher of the shape for placeholders and others alike, while fill, outline and
// effects turn to the base for shapes that are no placeholders.
drawing::Geometry2D VynIndividualShapeVisual::geometry2D() const
{
    return vynShape()->geometryFetcher();
}

const drawing::Transform2D *VynIndividualShapeVisual::transform2D() const
{
    return vynShape()->transform2DFetcher();
}

drawing::FillFetcher VynIndividualShapeVisual::fill() const
{
    const VynIndividualShape *shape = vynShape();
    // The base knows overrides, backgrounds that shine through, and the fills of groups.
    const drawing::FillType type = shape->fill().type();
    if (hasFillOverride() || !shape->isPlaceholder() || shape->isBackgroundFillUsed()
        || type == drawing::FillBackground)
        return ShapeVisual::fill();
    // Left are placeholders with no override and no background showing through; the fetcher also
    // finds a fill that they take from the shape they follow.
    return shape->fillFetcher();
}

drawing::OutlineFetcher VynIndividualShapeVisual::outline() const
{
    // An override on the visual wins over what the placeholder inherits, so it is asked first.
    return hasOutlineOverride() || !vynShape()->isPlaceholder() ? ShapeVisual::outline() : vynShape()->outlineFetcher();
}

drawing::EffectListFeather VynIndividualShapeVisual::effects() const
{
    return vynShape()->isPlaceholder() ? vynShape()->effectsFetcher() : ShapeVisual::effects();
}

drawing::EffectList VynIndividualShapeVisual::effectsDataWithFollow() const
{
    return vynShape()->isPlaceholder() ? vynShape()->effectsDataWithFollow() : ShapeVisual::effectsDataWithFollow();
}

drawing::Scene3D VynIndividualShapeVisual::scene3D() const
{
    return vynShape()->isPlaceholder() ? vynShape()->Scene3DFetcher() : ShapeVisual::scene3D();
}

drawing::Shape3D VynIndividualShapeVisual::shape3DProps() const
{
    return vynShape()->isPlaceholder() ? vynShape()->Shape3DFetcher() : ShapeVisual::shape3DProps();
}

QMargins VynIndividualShapeVisual::getTextBoxInset() const
{
    const drawing::AbstractTextframeVisual *text = textFrameVisual();
    return text ? text->textInset() : QMargins();
}

// ---------------------------------------------------------------------------------------------------------------- hits

bool VynIndividualShapeVisual::visible() const
{
    const VynIndividualShape *shape = vynShape();
    if (!ShapeVisual::visible())
        return false;
    // A single child that is no text frame makes the shape visible even without a transform; with
    // no child or several, the other tests decide.
    const bool framed = shape->getChildCount() == 1 && shape->getChild(0)->getModelType() != ModelType::TextFrame;
    return framed || shape->isInk() || shape->isPlaceholder() || transform2D();
}

/// A click or the pointer over the shape does something in the show.
static bool hasAction(drawing::AbstractShape *shape)
{
    const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
    zbase::tv_stdptr<IKActionSettingsImpl> settings;
    if (!data || FAILED(data->getActionSettings(settings.put())))
        return false;
    // Either event is enough, and a setting that cannot be fetched only skips its own kind. An
    // action other than -1 counts by itself; with -1 the setting counts only if it has a
    // hyperlink.
    for (const int kind : { IKActionSettingsImpl::MouseClick, IKActionSettingsImpl::MouseOver }) {
        zbase::tv_stdptr<IKActionSettingImpl> setting;
        if (FAILED(settings->GetItem(kind, setting.put())) || !setting)
            continue;
        zbase::tv_stdptr<IKHyperlink> link;
        if (setting->GetAction() != -1 || (SUCCEEDED(setting->GetHyperlink(link.put())) && link))
            return true;
    }
    return false;
}

bool VynIndividualShapeVisual::needInnerHittest(bool) const
{
    VynIndividualShape *shape = vynShape();
    if (shape->hasGraphicData() || shape->isPlaceholder() || isFakeTextFrameSp(shape))
        return true;
    // A VML shape needs just a text frame here, others must be text boxes. The search through the
    // action settings is left to the end, for shapes that no other test accepts.
    return (shape->isVml() ? shape->hasTextFrame() : shape->isTextBox()) || hasAction(shape);
}

ZavHitTest VynIndividualShapeVisual::hitTestInnerLayer(const QPointF &point, bool inner)
{
    // Who takes a text by its line moves its box, from inside, too. On empty places a drag frames other shapes.
    const double pixels = std::sqrt(std::fabs(calcTransFromCurrent2Device().determinant()));
    // The root of the determinant is the number of device pixels per unit, and the absolute value
    // covers mirrored shapes. At 0.1 pixels per unit, 1 / pixels is 10 units, the length of one
    // pixel. The test for pixels > 0 has to stand before that division, as a flattened transform
    // gives 0.
    const bool isOnLine = textFrameVisual() && textFrameVisual()->hasText() && pixels > 0 && QRectF(QPointF(0, 0), rect().size()).contains(point)
        && !drawing::placeOfWords(this, 1 / pixels).contains(point);
    // The empty result is for points within the box but off the words; points outside the box and
    // shapes without text still go to the base.
    return isOnLine ? ZavHitTest() : ShapeVisual::hitTestInnerLayer(point, inner);
}

bool VynIndividualShapeVisual::needHitTestGeomerty(const QPointF &point) const
{
    const drawing::AbstractTextframeVisual *text = vynShape()->isPlaceholder() ? textFrameVisual() : nullptr;
    // An empty placeholder asks for the geometry test at whatever point, since it has no words to
    // be hit.
    return (text && !text->hasText()) || ShapeVisual::needHitTestGeomerty(point);
}
