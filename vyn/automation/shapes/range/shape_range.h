/*
 * Declares the range object that scripts get and that the program also uses through
 * IZavShapeRangeEx. The common part comes from KShapeFace, which it shares with the object for a
 * single shape. Script methods arrive through the member macros, and the program's own questions
 * are declared one by one. The stored core range is the only state visible here, and both sides
 * work on it.
 */
#pragma once
#include "vyn/automation/shapes/shape_face.h"

/// Several shapes of one page.
class KVynShapeRange : public KShapeFace<vynoldapi::ShapeRange>, public IZavShapeRangeEx {
    // A query for IKShapeRange is answered by queryRange instead of a cast, because this class
    // doesn't derive from that interface.
    Z_MAP_BEGIN(KVynShapeRange)
    Z_ITEM(vynoldapi::ShapeRange)
    Z_ITEM(oldapi::ZavShapeRange)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavShapeRangeEx)
    Z_ITEM_FN(iidOf<IKShapeRange>(), queryRange)
    Z_MAP_END
public:
    using KShapeFace::Duplicate;
    MEMBERS_OF_ZavShapeRange
    MEMBERS_OF_ShapeRange

    // IZavShapeRangeEx
    IKShapeRange *coreRange() override { return range(); }
    HRESULT QueryCoreObject(const GUID &id, void **out) override;
    QRectF GetBoundingRect() override;
    bool Contains(oldapi::ZavShape *shape) override;
    bool IsFormatFeatureSupported(ShapeFeature feature) override;
    bool HasGroupOrGroupMember() override;
    bool CanRotate() override;
    bool IsEditable() override;
    HRESULT AddShape(oldapi::ZavShape *shape) override;
    HRESULT Clear() override;
    // Fails if a shape lies inside a group; the new range is independent of this one.
    HRESULT CreateSortedRange(oldapi::ZavShapeRange **out) override;
    std::unique_ptr<QMimeData> CreateDataObject() override;
    bool CanGroup() override;
    HRESULT get_PictureWidth(float *width) override;
    HRESULT get_PictureHeight(float *height) override;
    HRESULT get_CommonRotation(float *degrees) override;
    HRESULT get_PreferRelativeResize(int32_t *relative) override;
    QVector<int> GetShapeTypes() override;
    bool HasGeometryShape() override;
    bool HasOrdinaryShape() override;
    bool HasNonInkShape() override;
    bool HasNonControlShape() override;
    bool CanRotateForFormat() override;

protected:
    // Counts from 0, unlike Item.
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    // page has to offer ISlideBase. method and step describe the change for the target's document.
    HRESULT copyOnto(const char *method, const QString &step, IKCoreObject *page, bool keepOrder);
    /// Some shape, also inside groups. test: bool (const drawing::AbstractShape *)
    template <class Test> bool any(Test &&test) const;
    /// What all answer; S_FALSE and the value for different ones, when they don't.
    template <class T, class Get> HRESULT commonOf(T *result, T different, Get &&get) const;
    /// Deleted ones, too.
    QList<drawing::AbstractShape *> allShapes() const;
};
