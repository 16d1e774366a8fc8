#pragma once
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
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
class KVynShapes : public KMadeItems<vynoldapi::Shapes>, public IVynShapesEx {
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

    // --- Finding
    Z_GETTER(int32_t, Count)
    HRESULT Item(VARIANT index, Shape **result) override;
    HRESULT Range(VARIANT index, vynoldapi::ShapeRange **result) override;
    HRESULT SelectAll() override;
    Z_GETTER(TriState, HasTitle)
    /// S_FALSE when the page has none.
    Z_GETTER(Shape *, Title)
    Z_GETTER(vynoldapi::Placeholders *, Placeholders)

    // --- Adding
    HRESULT AddShape(
        oldapi::ZavAutoShapeType type, float left, float top, float width, float height, Shape **result) override;
    HRESULT AddLine(float beginX, float beginY, float endX, float endY, Shape **result) override;
    HRESULT AddConnector(oldapi::ZavConnectorType type, float beginX, float beginY, float endX, float endY,
        Shape **result) override;
    HRESULT AddTextbox(
        oldapi::ZavTextOrientation orientation, float left, float top, float width, float height, Shape **result) override;
    /// x and y by turns; a curve's points come in threes after the first one.
    HRESULT AddPolyline(VARIANT points, Shape **result) override;
    HRESULT AddCurve(VARIANT points, Shape **result) override;
    HRESULT BuildFreeform(
        oldapi::ZavEditingType editingType, float x, float y, oldapi::ZavFreeformBuilder **result) override;
    HRESULT AddTextEffect(oldapi::ZavPresetTextEffect effect, BSTR text, BSTR fontName, float fontSize, TriState bold,
        TriState italic, float left, float top, Shape **result) override;
    HRESULT AddPicture(BSTR fileName, TriState linkToFile, TriState saveWithDocument, float left, float top, float width,
        float height, Shape **result) override;
    /// One that the page may have and lacks.
    HRESULT AddPlaceholder(int32_t type, float left, float top, float width, float height, Shape **result) override;
    HRESULT Paste(vynoldapi::ShapeRange **result) override;
    HRESULT PasteSpecial(int32_t dataType, TriState displayAsIcon, BSTR iconFileName, int32_t iconIndex, BSTR iconLabel,
        TriState link, vynoldapi::ShapeRange **result) override;

    // --- What other rooms add
    HRESULT AddSmartArt(VARIANT layout, float left, float top, float width, float height, Shape **result) override;
    HRESULT AddTable(
        int32_t rows, int32_t columns, float left, float top, float width, float height, Shape **result) override;
    HRESULT AddChart(int32_t type, float left, float top, float width, float height, Shape **result) override;
    HRESULT AddChart2(int32_t style, int32_t type, float left, float top, float width, float height, BOOL newLayout,
        Shape **result) override;
    HRESULT AddMediaObject(BSTR fileName, TriState linkToFile, TriState saveWithDocument, float left, float top,
        float width, float height, Shape **result) override;
    HRESULT AddMediaObjectLinked(BSTR fileName, float left, float top, float width, float height, Shape **result) override;
    HRESULT AddOLEObject(float left, float top, float width, float height, BSTR className, BSTR fileName,
        TriState displayAsIcon, BSTR iconFileName, int32_t iconIndex, BSTR iconLabel, TriState link,
        Shape **result) override;
    HRESULT AddOLEControl(BSTR className, float left, float top, float width, float height, Shape **result) override;

    // --- Callouts, labels and titles
    /// 1 to 4: a frame with a line of one, one, two or three pieces.
    HRESULT AddCallout(int32_t type, float left, float top, float width, float height, Shape **result) override;
    /// A text box whose lines end only where the text says so.
    HRESULT AddLabel(
        oldapi::ZavTextOrientation orientation, float left, float top, float width, float height, Shape **result) override;
    /// The title that was deleted from a page whose layout has one.
    HRESULT AddTitle(Shape **result) override;
    HRESULT _AddCallout(int32_t type, float left, float top, float width, float height, ZavShape **result) override;
    HRESULT _AddLabel(
        oldapi::ZavTextOrientation orientation, float left, float top, float width, float height, ZavShape **result) override;
    HRESULT _AddCanvas(float, float, float, float, ZavShape **) override { return E_NOTIMPL; }
    HRESULT _AddWebExtension(float, float, float, float, ZavShape **) override { return E_NOTIMPL; }

    // --- The same for all programs
    HRESULT _Item(int32_t index, ZavShape **result) override;
    HRESULT _Range(VARIANT index, oldapi::ZavShapeRange **result) override;
    HRESULT _AddShape(oldapi::ZavAutoShapeType type, float left, float top, float width, float height,
        ZavShape **result) override;
    HRESULT _AddLine(float beginX, float beginY, float endX, float endY, ZavShape **result) override;
    HRESULT _AddConnector(oldapi::ZavConnectorType type, float beginX, float beginY, float endX, float endY,
        ZavShape **result) override;
    HRESULT _AddTextbox(oldapi::ZavTextOrientation orientation, float left, float top, float width, float height,
        ZavShape **result) override;
    HRESULT _AddPolyline(VARIANT points, ZavShape **result) override;
    HRESULT _AddCurve(VARIANT points, ZavShape **result) override;
    HRESULT _BuildFreeform(
        oldapi::ZavEditingType editingType, float x, float y, oldapi::ZavFreeformBuilder **result) override;
    HRESULT _AddTextEffect(oldapi::ZavPresetTextEffect effect, BSTR text, BSTR fontName, float fontSize, TriState bold,
        TriState italic, float left, float top, ZavShape **result) override;
    HRESULT _AddPicture(BSTR fileName, TriState linkToFile, TriState saveWithDocument, float left, float top,
        float width, float height, ZavShape **result) override;
    HRESULT _AddOLEObject(float left, float top, float width, float height, BSTR className, BSTR fileName,
        TriState displayAsIcon, BSTR iconFileName, int32_t iconIndex, BSTR iconLabel, TriState link,
        ZavShape **result) override;
    HRESULT _AddChart(int32_t type, float left, float top, float width, float height, ZavShape **result) override;
    HRESULT _AddChart2(int32_t style, int32_t type, float left, float top, float width, float height, BOOL newLayout,
        ZavShape **result) override;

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
    HRESULT makeItem(int index, IKCoreObject **out) override;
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
