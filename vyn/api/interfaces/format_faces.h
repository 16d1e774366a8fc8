#pragma once
// What dialogs, galleries and panes ask of format objects beyond what scripts see: whole looks at once.
// Readers answer S_FALSE, and the first value, when the objects differ. Lengths are points, angles degrees.
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"

#include <QImage>
#include <QMargins>
#include <QPoint>
#include <QRect>

#include <optional>
#include <vector>

struct IKBlipAtom;
struct IZavAdjustHandle;
namespace oldapi {
struct ZavGradientStop;
struct ZavGradientStops;
}

struct IZavFillFormatEx : IUnknown {
    /// A null fill takes the own one away.
    virtual HRESULT SetFill(const drawing::Fill &fill) = 0;
    virtual HRESULT GetFill(drawing::Fill *fill) = 0;
    /// A drawing::FillType. Colours that the new type knows, too, stay.
    virtual HRESULT SetFillType(int type) = 0;
    virtual HRESULT RemoveFill() = 0;
    // 0 to 7 are directions of linear gradients, 8 to 12 the four corners and the centre, -2 is none of them.
    virtual HRESULT SetGradientDirection(int direction) = 0;
    virtual HRESULT GetGradientDirection(int *direction) = 0;
    /// A drawing::FillShadeType.
    virtual HRESULT SetGradientType(int type) = 0;
    virtual int GetGradientType() = 0;
    virtual HRESULT SetGradientAngle(double degrees) = 0;
    virtual double GetGradientAngle() = 0;
    virtual HRESULT SetAngleScaled(bool scaled) = 0;
    /// How far a stretched picture keeps from the edges, in per cent.
    virtual HRESULT SetBlipFillRect(const QMargins &insets) = 0;
    virtual QMargins GetBlipFillRect() = 0;
    /// A drawing::TileFlipMode.
    virtual HRESULT SetTextureMirrorType(int type) = 0;
    virtual int GetTextureMirrorType() = 0;
    /// Out with a reference.
    virtual HRESULT GetBlipAtom(IKBlipAtom **blip) = 0;
    /// Stretched over the shape.
    virtual HRESULT SetPictureBlip(IKBlipAtom *blip) = 0;
    /// Tiled.
    virtual HRESULT SetTextureBlip(IKBlipAtom *blip) = 0;
    virtual HRESULT CopyFill(IZavFillFormatEx *source) = 0;
    virtual HRESULT LockPictAspectRatio(bool lock) = 0;
    virtual HRESULT GetLockPictAspectRatio(bool *locked) = 0;
    /// Of the second colour.
    virtual HRESULT get_Transparency2(float *transparency) = 0;
    virtual HRESULT put_Transparency2(float transparency) = 0;
};
Z_IID(IZavFillFormatEx, "0D018138-3A97-4C28-910A-FE08A0EE1879")

/// A colour as people describe it: of the theme, or by itself.
struct ZavColorItem {
    int32_t id = 0; ///< an oldapi::ZavThemeColorIndex; 0: the colour is Rgb
    int32_t Rgb = 0; ///< 0x00BBGGRR
    float trans = 0, bri = 0; ///< transparency and brightness
};

/// Stops found by what they look like; the first that fits.
struct IZavGradientStopsEx : IUnknown {
    virtual HRESULT Delete(const ZavColorItem &color, float position) = 0;
    virtual HRESULT FindItem(const ZavColorItem &color, float position, oldapi::ZavGradientStop **stop) = 0;
    virtual HRESULT Clear() = 0;
    /// At the end of the list; gradients of one colour before get it as their only one.
    virtual HRESULT AddItem(const ZavColorItem &color, float position) = 0;
};
Z_IID(IZavGradientStopsEx, "7A8409BC-5FC3-4D78-A19C-3A1CCCE979CC")

struct IZavGradientStopEx : IUnknown {
    virtual double GetBrightness() = 0;
    virtual HRESULT SetBrightness(double brightness) = 0;
};
Z_IID(IZavGradientStopEx, "4228C742-791D-4126-A0BC-9E78285DF811")

/// The readers without a result answer -2 when the objects differ.
struct IZavLineFormatEx : IUnknown {
    virtual HRESULT SetOutline(const drawing::Outline &outline) = 0;
    virtual HRESULT GetOutline(drawing::Outline *outline) = 0;
    virtual HRESULT SetLineStyleWeight(int style, float weight) = 0;
    virtual HRESULT SetCapType(int cap) = 0;
    virtual int GetCapType() = 0;
    virtual HRESULT SetJoinType(int join) = 0;
    virtual int GetJoinType() = 0;
    virtual HRESULT SetFillType(int type) = 0;
    virtual int GetFillType() = 0;
    // As of fills.
    virtual HRESULT SetGradientType(int type) = 0;
    virtual int GetGradientType() = 0;
    virtual HRESULT SetGradientDirection(int direction) = 0;
    virtual int GetGradientDirection() = 0;
    virtual HRESULT SetGradientAngle(double degrees) = 0;
    virtual double GetGradientAngle() = 0;
    virtual HRESULT SetAngleScaled(bool scaled) = 0;
    virtual HRESULT GetGradientStops(oldapi::ZavGradientStops **stops) = 0;
};
Z_IID(IZavLineFormatEx, "1C01B73B-CAC6-4322-AE7C-0A28D8298E63")

struct IZavShadowFormatEx : IUnknown {
    virtual HRESULT GetAngle(float *angle) = 0;
    virtual HRESULT SetAngle(float angle) = 0;
    virtual HRESULT GetDistance(float *distance) = 0;
    virtual HRESULT SetDistance(float distance) = 0;
    /// A drawing::RectangleAlignment: the point that stays in place when the shadow has another size.
    virtual HRESULT SetAlignment(int alignment) = 0;
    // Getters fail when there is no such shadow, setters replace every other one.
    virtual HRESULT GetOuterShadowEffect(drawing::OuterShadowEffect *effect) = 0;
    virtual HRESULT SetOuterShadowEffect(const drawing::OuterShadowEffect &effect) = 0;
    virtual HRESULT GetInnerShadowEffect(drawing::InnerShadowEffect *effect) = 0;
    virtual HRESULT SetInnerShadowEffect(const drawing::InnerShadowEffect &effect) = 0;
    virtual HRESULT GetPresetShadowEffect(drawing::PresetShadowEffect *effect) = 0;
    virtual HRESULT SetPresetShadowEffect(const drawing::PresetShadowEffect &effect) = 0;
    virtual HRESULT SetDefaultShadow() = 0;
};
Z_NAMED_IID(IZavShadowFormatEx)

struct IZavGlowFormatEx : IUnknown {
    virtual HRESULT RemoveGlow() = 0;
    virtual HRESULT GetGlowEffect(drawing::GlowEffect *effect) = 0;
    virtual HRESULT SetGlowEffect(const drawing::GlowEffect &effect) = 0;
    virtual HRESULT GetGlowColor(drawing::Color *color) = 0;
};
Z_IID(IZavGlowFormatEx, "D14BD3F1-FF84-4E9D-B9ED-2F18E538D775")

struct IZavThreeDFormatEx : IUnknown {
    virtual HRESULT GetScene3D(drawing::Scene3D *scene) = 0;
    virtual HRESULT SetScene3D(const drawing::Scene3D &scene) = 0;
    virtual HRESULT GetShape3D(drawing::Shape3D *shape) = 0;
    virtual HRESULT SetShape3D(const drawing::Shape3D &shape) = 0;
    /// Back to what the style says.
    virtual HRESULT Reset() = 0;
    virtual HRESULT Has3DProperties(int32_t *has) = 0;
    /// What is worth offering: bits 1 and 2 for all that needs depth, 4 and 8 for the rest.
    virtual HRESULT GetThreeDCapabilities(int32_t *mask) = 0;
};
Z_NAMED_IID(IZavThreeDFormatEx)

struct IZavColorFormatEx : IUnknown {
    virtual double GetBrightness() = 0;
    virtual HRESULT SetBrightness(double brightness) = 0;
    virtual HRESULT RemoveBrightness() = 0;
    /// A drawing::Color::TransformOperation.
    virtual HRESULT SetTransform(int operation, double value) = 0;
    virtual HRESULT SetColor(const drawing::Color &color) = 0;
    /// Empty when the objects differ.
    virtual drawing::Color GetColor() = 0;
};
Z_IID(IZavColorFormatEx, "667D1D05-F5BE-4A0C-BBE6-A81648218324")

/// Where a connector may begin or end. Twips.
struct ZavRouteEnd {
    QPoint point;
    QRect shape; ///< null: it ends freely
    std::optional<double> angle; ///< in which it leaves; by itself towards the other end
};
/// Ways of a single connector, found without changing it.
struct IZavConnectorFormatEx : IUnknown {
    /// Gives the connector the way that was found last.
    virtual HRESULT ApplyConnectorRoute() = 0;
    virtual HRESULT RouteConnector(const ZavRouteEnd &begin, const ZavRouteEnd &end, std::vector<QPoint> *way) = 0;
};
Z_NAMED_IID(IZavConnectorFormatEx)

/// The yellow handles, which the values of ZavAdjustments stand behind.
struct IZavAdjustHandlesEx : IUnknown {
    virtual HRESULT GetControlPointCount(int32_t *count) = 0;
    /// index: from 0.
    virtual HRESULT GetAdjustHandle(int32_t index, IZavAdjustHandle **out) = 0;
    /// In the form's own units and in one step; those without a value stay.
    virtual HRESULT SetAdjustValues(const std::vector<std::optional<int32_t>> &values) = 0;
};
Z_NAMED_IID(IZavAdjustHandlesEx)

/// The first outline as it is stored: each buffer may be null, types and flags are those of drawing::VertexInfo.
struct IZavShapeNodesEx : IUnknown {
    virtual HRESULT GetNodeCount(int32_t *count) = 0;
    /// Twips within the shape. Fails when there are more nodes than capacity.
    virtual HRESULT GetNodes(QPoint *points, uint8_t *types, uint8_t *flags, int32_t capacity) = 0;
    /// With a curve when the outline begins or ends with one.
    virtual HRESULT ClosePath() = 0;
    /// At a node, counted from 0; the end moves away by that many points. S_FALSE when it is open already.
    virtual HRESULT OpenPathAt(const QPointF &offset, int32_t node) = 0;
    virtual HRESULT IsPathClosed(int32_t *closed) = 0;
};
Z_NAMED_IID(IZavShapeNodesEx)

struct IZavPictureFmtEx : IUnknown {
    /// dpi 0 keeps the pixels.
    virtual HRESULT Compress(double dpi, bool deleteCropped) = 0;
    virtual HRESULT ResetCrop() = 0;
    /// Colours as they were stored.
    virtual HRESULT ResetColors() = 0;
    /// Whether some picture is so large that it is worth asking; never when people don't want to be asked.
    virtual HRESULT HasLargeCompressiblePicture(int32_t *has) = 0;
    /// Of one picture alone, without its frame; vector pictures get 1024 pixels on their longer side.
    virtual QImage GetImage() = 0;
    /// The picture together with a frame that was drawn around it.
    virtual HRESULT Set_PicFrame(const QImage &framed) = 0;
};
Z_NAMED_IID(IZavPictureFmtEx)
