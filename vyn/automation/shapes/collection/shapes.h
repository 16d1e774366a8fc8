#pragma once
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "core/drawing/text_face.h"
#include "vyn/model/shapes/shape_tree.h"

#include <functional>

class QPainterPath;
struct PasteWish;
struct IKDocument;
namespace drawing {
class Fill;
class KDynamicShapeFactory;
}

/// All shapes of a slide, master, layout or notes page, and the ways to add some. Lengths are points. Negative left and
/// top stand for the middle of the page, negative width and height for the size that suits the new shape.
class KVynShapes : public KNumberedItems<vynoldapi::Shapes>, public IVynShapesEx {
    Z_MAP_BEGIN(KVynShapes)
    Z_ITEM(vynoldapi::Shapes)
    Z_ITEM(oldapi::ZavShapes)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IVynShapesEx)
    Z_MAP_END
public:
    using Shape = vynoldapi::Shape;
    using ZavShape = oldapi::ZavShape;
    using TriState = oldapi::ZavTriState;

    void init(IKCoreObject *parent, VynShapeTree *tree);

    MEMBERS_OF_Shapes
    MEMBERS_OF_ZavShapes

    // --- IVynShapesEx
    HRESULT InsertShape(drawing::AbstractShape *shape, const QRectF &place, ZavShape **out) override;
    HRESULT InsertPicture(IKBlipAtom *picture, const QRectF &place, bool toPlaceholder, ZavShape **out) override;
    HRESULT InsertDefaultTextBox(bool isTheme, int index, ZavShape **out) override;
    HRESULT CompressPictures(double dpi, bool deleteCropped) override;
    HRESULT AddBackgroundSound(const WCHAR *fileName, ZavShape **out) override;

    /// An outline of one's own, in points of the page. Closed ones are filled.
    HRESULT addOutline(const char *method, const QPainterPath &path, Shape **result);
    HRESULT addTextBox(const char *method, oldapi::ZavTextOrientation orientation, drawing::TextWrapEnum wrap, const QRectF &place,
        Shape **result);

protected:
    std::optional<ItemState> itemState() override;

private:
    QList<drawing::AbstractShape *> shapes() const;
    IKDocument *document() const;
    /// Where a new shape goes that is so large by itself.
    QRectF placeFor(const QRectF &wanted, const QSizeF &natural) const;
    /// The same for forms and texts, which may also begin beyond the corner of the page.
    QRectF placeOfForm(const QRectF &wanted, const QSizeF &natural) const;
    /// make: AbstractShape *(KDynamicShapeFactory &), in the tree and placed; null fails.
    template <class Make, class... Arguments>
    HRESULT add(const char *method, Shape **result, Make &&make, const Arguments &...arguments);
    HRESULT addLine(const char *method, int form, const QPointF &begin, const QPointF &end, Shape **result);
    drawing::AbstractShape *placePicture(
        drawing::KDynamicShapeFactory &factory, const drawing::Fill &picture, const QRectF &place, bool toPlaceholder);
    HRESULT paste(const char *method, const PasteWish &wish, vynoldapi::ShapeRange **result);
    drawing::AbstractShape *title() const;

    ObjectRef<VynShapeTree> m_tree;
};
