/*
 * Declares the automation object for one drawing shape, which answers for several interfaces at
 * once through a single map. The object works on a core shape that single() yields and coreShape()
 * hands to callers. Members of the wide automation interfaces come in through macros, while those
 * of the two extension interfaces are written out as overrides. Two free functions for turned
 * rectangles and allowed features follow the class, so that code without such an object can use
 * them on a bare rectangle or core shape.
 */
#pragma once
#include "vyn/automation/shapes/shape_face.h"

/// One shape of a slide, master, layout or notes page.
class KVynShape : public KShapeFace<vynoldapi::Shape>, public IZavShapeEx, public IVynShapeEx {
    // The entry for IKShape names a function, queryCore, where the others name an interface type.
    Z_MAP_BEGIN(KVynShape)
    Z_ITEM(vynoldapi::Shape)
    Z_ITEM(oldapi::ZavShape)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavShapeEx)
    Z_ITEM(IVynShapeEx)
    Z_ITEM_FN(iidOf<IKShape>(), queryCore)
    Z_MAP_END
public:
    // The class declares no constructor that takes these, so the parent and the core shape come in
    // through this call.
    void init(IKCoreObject *parent, drawing::AbstractShape *shape);

    using KShapeFace::Duplicate;
    // A member declared in this class hides base members of the same name; the using line above
    // keeps the base's Duplicate callable here.
    MEMBERS_OF_ZavShape
    MEMBERS_OF_Shape

    // IZavShapeEx
    drawing::AbstractShape *coreShape() override { return single(); }
    HRESULT GetCoreInterface(const GUID &id, void **out) override;
    HRESULT GetChildRange(oldapi::ZavShapeRange **out) override;
    HRESULT GetShapeRange(oldapi::ZavShapeRange **out) override;
    // Methods that return a value directly, like this one, can't report a failure; the others do
    // so through their HRESULT.
    QRectF GetRect() override;
    HRESULT SetRect(const QRectF &rect) override;
    QRectF GetRotatedRect() override;
    HRESULT HitTest(const QPointF &point, IZavShapeEx **out) override;
    HRESULT AddDirtyRect(QRectF *rect) override;
    HRESULT AddDirtyRectWithHandles(double zoom, QRectF *rect) override;
    QRectF GetAnchorRect() override;
    HRESULT SetAnchorRect(const QRectF &rect) override;
    HRESULT SetSizeProperties(const QSize &size) override;
    QTransform GetLayerTransform() override;
    QVector<drawing::ConnectionSite> GetConnectionSites() override;
    HRESULT UpdateConnections() override;
    bool IsFeatureAllowed(ShapeFeature feature) override;
    int GetSingleStrokeState() override;
    bool IsOleControlKind() override;
    bool CanAddText() override;
    bool CanRotate() override;
    bool IsMathShape() override;
    bool CanSetAsDefault() override;
    bool ContainsInk() override;
    bool ContainsSvg() override;
    bool HasTextService() override;
    bool IsViewEditing() override;
    bool CanEnterText() override;
    HRESULT RefreshAutoFit(bool force, bool setWordWrap) override;
    HRESULT GetTableFill(vynoldapi::FillFormat **fill) override;
    HRESULT Paint(zpt::PainterExt *painter) override;
    HRESULT EnterTextEdit(bool select) override;
    HRESULT SetText(const WCHAR *text) override;
    HRESULT SetTextBox(bool textBox) override;
    QSizeF GetOriginalSize() override;
    bool CanChangePicture() override;
    HRESULT ChangePicture(const WCHAR *fileName) override;
    HRESULT ChangePictureFromData(IKBlipAtom *picture) override;
    HRESULT SetPictureFileName(const WCHAR *fileName) override;
    bool IsPresentationOleObject() override;
    bool IsStillPicture() override;
    HRESULT CompressPicture(double dpi, bool deleteCropped) override;
    bool CanReducePictureResolution(double dpi) override;
    bool get_RelativeReSize() override;
    HRESULT put_RelativeReSize(bool relative) override;

    // IVynShapeEx
    bool IsSlideImage() override;
    bool CanMerge() override;
    bool IsMedia() override;
    HRESULT ApplyActionButtonDefaults() override;
    HRESULT FillPlaceholder() override;
    HRESULT DeleteByUser() override;

private:
    // Takes no id, because the map entry that leads here has already matched it.
    HRESULT queryCore(void **out);
};

/// About the same centre, with width and height exchanged for turns nearer to a quarter than to none or a half.
QRectF rotateRectByQuadrant(const QRectF &rect, double degrees);

/// What the shape's form and kind can be given; a group, what one of its members can.
bool isFeatureAllowed(drawing::AbstractShape *shape, ShapeFeature feature);
