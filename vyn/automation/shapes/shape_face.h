#pragma once
// What scripts can do with one shape and with several: the two interfaces share nearly all members.
#include "core/drawing/shape.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/formats/format_object.h"

#include <type_traits>

/// A range is a collection of its shapes.
template <class I>
using ShapeFaceBase =
    std::conditional_t<std::is_same_v<I, vynoldapi::ShapeRange>, KMadeItems<vynoldapi::ShapeRange>, KCoreObject<I>>;

/// Members of I, which is vynoldapi::Shape or ShapeRange, over a list of shapes. Getters answer what all have in common
/// or the mixed value; each change is one undo step for all of them. Shapes that were deleted meanwhile are passed over;
/// when none is left, everything fails.
template <class I>
class KShapeFace : public ShapeFaceBase<I> {
public:
    void init(IKCoreObject *parent, IKShapeRange *range);
    IKShapeRange *range() const { return m_range.get(); }
    /// Those that still exist.
    QList<drawing::AbstractShape *> shapes() const;
    IKDocument *document() const;
    BOOL IsObjectValid() override { return std::is_same_v<I, vynoldapi::ShapeRange> || document(); }

    // --- Place and form
    Z_PROPERTY(float, Left)
    Z_PROPERTY(float, Top)
    Z_PROPERTY(float, Width)
    Z_PROPERTY(float, Height)
    Z_PROPERTY(float, Rotation)
    Z_PROPERTY(oldapi::ZavTriState, LockAspectRatio)
    Z_PROPERTY(oldapi::ZavAutoShapeType, AutoShapeType)
    Z_GETTER(oldapi::ZavTriState, HorizontalFlip)
    Z_GETTER(oldapi::ZavTriState, VerticalFlip)
    Z_GETTER(int32_t, ZOrderPosition)
    HRESULT IncrementLeft(float increment) override;
    HRESULT IncrementTop(float increment) override;
    HRESULT IncrementRotation(float increment) override;
    HRESULT ScaleWidth(float factor, oldapi::ZavTriState ofOriginal, oldapi::ZavScaleFrom from) override;
    HRESULT ScaleHeight(float factor, oldapi::ZavTriState ofOriginal, oldapi::ZavScaleFrom from) override;
    HRESULT Flip(oldapi::ZavFlipCmd command) override;
    HRESULT ZOrder(oldapi::ZavZOrderCmd command) override;

    // --- Names and kind
    Z_PROPERTY(BSTR, Name)
    Z_PROPERTY(BSTR, Title)
    Z_PROPERTY(BSTR, AlternativeText)
    Z_PROPERTY(oldapi::ZavTriState, Visible)
    Z_PROPERTY(int32_t, BlackWhiteMode)
    Z_GETTER(int32_t, Id)
    Z_GETTER(oldapi::ZavShapeType, Type)
    Z_GETTER(int32_t, MediaType)
    Z_GETTER(oldapi::ZavTriState, HasTextFrame)
    Z_GETTER(oldapi::ZavTriState, HasTable)
    Z_GETTER(oldapi::ZavTriState, HasChart)
    Z_GETTER(oldapi::ZavTriState, HasDiagram)
    Z_GETTER(oldapi::ZavTriState, HasDiagramNode)

    // --- Formats
    Z_GETTER(vynoldapi::FillFormat *, Fill)
    Z_GETTER(oldapi::ZavFillFormat *, Fill)
    Z_GETTER(vynoldapi::LineFormat *, Line)
    Z_GETTER(oldapi::ZavLineFormat *, Line)
    Z_GETTER(vynoldapi::ShadowFormat *, Shadow)
    Z_GETTER(oldapi::ZavShadowFormat *, Shadow)
    Z_GETTER(oldapi::ZavGlowFormat *, Glow)
    Z_GETTER(oldapi::ZavSoftEdgeFormat *, SoftEdge)
    Z_GETTER(oldapi::ZavReflectionFormat *, Reflection)
    Z_GETTER(oldapi::ZavThreeDFormat *, ThreeD)
    Z_GETTER(oldapi::ZavPictureFormat *, PictureFormat)
    Z_GETTER(oldapi::ZavTextEffectFormat *, TextEffect)
    Z_GETTER(oldapi::ZavCalloutFormat *, Callout)
    Z_GETTER(oldapi::ZavAdjustments *, Adjustments)
    Z_GETTER(oldapi::ZavShapeNodes *, Nodes)
    Z_GETTER(vynoldapi::TextFrame *, TextFrame)
    Z_GETTER(oldapi::ZavTextFrame *, TextFrame)
    Z_GETTER(oldapi::ZavTextFrame2 *, TextFrame2)
    HRESULT PickUp() override;
    HRESULT Apply() override;
    HRESULT SetShapesDefaultProperties() override;
    HRESULT PickupAnimation() override;
    HRESULT ApplyAnimation() override;

    // --- Connectors
    Z_GETTER(oldapi::ZavTriState, Connector)
    Z_GETTER(oldapi::ZavConnectorFormat *, ConnectorFormat)
    Z_GETTER(int32_t, ConnectionSiteCount)
    HRESULT RerouteConnections() override;

    // --- Groups
    Z_GETTER(vynoldapi::GroupShapes *, GroupItems)
    Z_GETTER(oldapi::ZavGroupShapes *, GroupItems)
    Z_GETTER(oldapi::ZavTriState, Child)
    Z_GETTER(oldapi::ZavShape *, ParentGroup)
    Z_GETTER(IKCoreObject *, CanvasItems)

    // --- Contents, actions and what else a presentation keeps with shapes
    Z_GETTER(vynoldapi::PlaceholderFormat *, PlaceholderFormat)
    Z_GETTER(vynoldapi::ActionSettings *, ActionSettings)
    Z_GETTER(vynoldapi::AnimationSettings *, AnimationSettings)
    Z_GETTER(vynoldapi::LinkFormat *, LinkFormat)
    Z_GETTER(vynoldapi::MediaFormat *, MediaFormat)
    Z_GETTER(vynoldapi::Tags *, Tags)
    Z_GETTER(vynoldapi::Table *, Table)
    Z_GETTER(oldapi::ZavChart *, Chart)
    Z_GETTER(oldapi::_ZavDiagram *, Diagram)
    Z_GETTER(oldapi::_ZavDiagramNode *, DiagramNode)

    // --- The shapes as wholes
    HRESULT Select(VARIANT replace) override;
    HRESULT Delete() override;
    HRESULT CoopDelete() override { return Delete(); }
    HRESULT Duplicate(vynoldapi::ShapeRange **result) override;
    HRESULT Cut() override;
    HRESULT Copy() override;

protected:
    static constexpr bool IsRange = std::is_same_v<I, vynoldapi::ShapeRange>;
    static constexpr const char *ApiName = "Shape";

    /// Null unless this stands for one shape that still exists.
    drawing::AbstractShape *single() const;
    HRESULT queryRange(void **out);
    template <class T, class Get>
    HRESULT common(T *result, Get &&get) const;
    /// change: HRESULT (AbstractShape *), S_FALSE when it has nothing to do.
    template <class Change, class... Arguments>
    HRESULT changeEach(const char *method, Change &&change, const Arguments &...arguments);
    /// change: HRESULT (const QList<AbstractShape *> &).
    template <class Change, class... Arguments>
    HRESULT changeAll(const char *method, Change &&change, const Arguments &...arguments);

    /// For members that only one shape can answer. make: HRESULT (AbstractShape *, Object **).
    template <class Object, class Make>
    HRESULT ofSingle(Object **result, Make &&make);

private:
    template <class T>
    HRESULT text(BSTR *result, T &&get) const;
    template <class Test>
    HRESULT someShape(oldapi::ZavTriState *result, Test &&test) const;

    zbase::tv_stdptr<IKShapeRange> m_range;
};

template <class I>
template <class T, class Get>
HRESULT KShapeFace<I>::common(T *result, Get &&get) const
{
    const QList<drawing::AbstractShape *> all = shapes();
    if (!result || all.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    *result = T(get(all.first()));
    for (int i = 1; i < all.size(); ++i) {
        if (!sameFormat(*result, T(get(all[i])))) {
            *result = mixedValue<T>();
            return std::is_floating_point_v<T> ? S_FALSE : S_OK;
        }
    }
    return S_OK;
}

template <class I>
template <class Change, class... Arguments>
HRESULT KShapeFace<I>::changeAll(const char *method, Change &&change, const Arguments &...arguments)
{
    const QList<drawing::AbstractShape *> all = shapes();
    return apiCall(
        this, all.isEmpty() ? nullptr : documentOf(all.first()), { ApiName, method }, [&] { return change(all); },
        arguments...);
}

template <class I>
template <class Change, class... Arguments>
HRESULT KShapeFace<I>::changeEach(const char *method, Change &&change, const Arguments &...arguments)
{
    return changeAll(
        method,
        [&](const QList<drawing::AbstractShape *> &all) {
            HRESULT result = S_FALSE;
            for (drawing::AbstractShape *shape : all) {
                const HRESULT hr = change(shape);
                if (FAILED(hr))
                    return hr;
                result = hr == S_OK ? S_OK : result;
            }
            return result;
        },
        arguments...);
}

template <class I>
template <class Object, class Make>
HRESULT KShapeFace<I>::ofSingle(Object **result, Make &&make)
{
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    drawing::AbstractShape *shape = single();
    return shape ? make(shape, result) : E_FAIL;
}
