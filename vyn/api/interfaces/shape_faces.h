#pragma once
// What the program itself asks of the automation objects of shapes, beyond what scripts see. Lengths in points, angles
// in degrees. Pointers come without a reference, out-parameters with one.
#include "core/base/unknown.h"

#include <QRectF>
#include <QVector>

#include <memory>

struct IKBlipAtom;
struct IKShapeRange;
class QMimeData;
class QTransform;
namespace drawing {
class AbstractShape;
struct ConnectionSite;
}
namespace oldapi {
struct ZavShape;
struct ZavShapeRange;
}
namespace vynoldapi {
struct FillFormat;
}
namespace zpt {
class PainterExt;
}

/// What a shape may be given.
enum class ShapeFeature { Fill = 1, Shadow, LineEnds, ThreeD, GradientFill, TextEffect, Flip, Form, Any }; ///< form: no chart or table

struct IZavShapeEx : IUnknown {
    /// Null once the shape was deleted.
    virtual drawing::AbstractShape *coreShape() = 0;
    /// What stands behind the object: IKShape, IKHostShape, IKDocument.
    virtual HRESULT GetCoreInterface(const GUID &id, void **out) = 0;
    /// The members of a group; empty for other shapes.
    virtual HRESULT GetChildRange(oldapi::ZavShapeRange **out) = 0;
    virtual HRESULT GetShapeRange(oldapi::ZavShapeRange **out) = 0;

    /// Upright on the page, about its own centre.
    virtual QRectF GetRect() = 0;
    virtual HRESULT SetRect(const QRectF &rect) = 0;
    /// The same with width and height exchanged when the shape lies rather on its side.
    virtual QRectF GetRotatedRect() = 0;
    /// The topmost shape at a point of the page; E_FAIL where none is.
    virtual HRESULT HitTest(const QPointF &point, IZavShapeEx **out) = 0;
    // What has to be painted anew when the shape changes; with handles also those of a selected shape (zoom 1 = 100 %).
    virtual HRESULT AddDirtyRect(QRectF *rect) = 0;
    virtual HRESULT AddDirtyRectWithHandles(double zoom, QRectF *rect) = 0;
    /// Where its parent keeps it: of a group's member, inside the group. Changes belong to the caller's step.
    virtual QRectF GetAnchorRect() = 0;
    virtual HRESULT SetAnchorRect(const QRectF &rect) = 0;
    /// The space in which a group's members, or the points of a form, are placed; it begins at 0. Likewise.
    virtual HRESULT SetSizeProperties(const QSize &size) = 0;
    /// From the shape's corner to the page.
    virtual QTransform GetLayerTransform() = 0;
    /// In the shape's own coordinates.
    virtual QVector<drawing::ConnectionSite> GetConnectionSites() = 0;
    virtual HRESULT UpdateConnections() = 0;

    virtual bool IsFeatureAllowed(ShapeFeature feature) = 0;
    /// 1: only plain lines suit the form; 0: compound ones, too. -1 for charts and tables, and for groups with one.
    virtual int GetSingleStrokeState() = 0;
    /// It holds a control, such as a button that another program draws.
    virtual bool IsOleControlKind() = 0;
    virtual bool CanAddText() = 0;
    virtual bool CanRotate() = 0;
    virtual bool IsMathShape() = 0;
    /// Its look can be that of new shapes.
    virtual bool CanSetAsDefault() = 0;
    // Also of members of groups.
    virtual bool ContainsInk() = 0;
    virtual bool ContainsSvg() = 0;

    /// People can type into it at once: not into charts, groups, pictures, films, objects and diagrams, nor where such
    /// contents are still to come.
    virtual bool HasTextService() = 0;
    /// Somebody types in the active pane, here or elsewhere.
    virtual bool IsViewEditing() = 0;
    virtual bool CanEnterText() = 0;
    /// Shapes that follow their text get their size anew. force: also the text of others is laid out again.
    virtual HRESULT RefreshAutoFit(bool force, bool setWordWrap) = 0;
    /// The common fill of all cells; E_FAIL without a table.
    virtual HRESULT GetTableFill(vynoldapi::FillFormat **fill) = 0;
    /// Where it lies on the page, in twips. Needs somebody who shows the page.
    virtual HRESULT Paint(zpt::PainterExt *painter) = 0;
    /// Puts the caret into the text of the active pane; select: all of the text is selected.
    virtual HRESULT EnterTextEdit(bool select) = 0;
    virtual HRESULT SetText(const WCHAR *text) = 0;
    virtual HRESULT SetTextBox(bool textBox) = 0;

    /// Of the picture that the shape shows; a shape without one answers its own.
    virtual QSizeF GetOriginalSize() = 0;
    virtual bool CanChangePicture() = 0;
    /// The new picture keeps its proportions, inside the old frame.
    virtual HRESULT ChangePicture(const WCHAR *fileName) = 0;
    virtual HRESULT ChangePictureFromData(IKBlipAtom *picture) = 0;
    /// Where a linked picture is read from next time. Nothing happens to other shapes.
    virtual HRESULT SetPictureFileName(const WCHAR *fileName) = 0;
    /// A presentation of this or another program lies behind it.
    virtual bool IsPresentationOleObject() = 0;
    /// A picture that doesn't move.
    virtual bool IsStillPicture() = 0;
    /// dpi 0 keeps the pixels. Reaches the pictures of a group.
    virtual HRESULT CompressPicture(double dpi, bool deleteCropped) = 0;
    virtual bool CanReducePictureResolution(double dpi) = 0;
    /// Sizes in per cent refer to the picture's own size.
    virtual bool get_RelativeReSize() = 0;
    virtual HRESULT put_RelativeReSize(bool relative) = 0;
};
Z_IID(IZavShapeEx, "65E6B21B-D3FB-4423-AE05-29EFEBB9527C")

struct IVynShapeEx : IUnknown {
    /// The picture of the slide on a notes page.
    virtual bool IsSlideImage() = 0;
    /// Takes part in joining and cutting shapes.
    virtual bool CanMerge() = 0;
    virtual bool IsMedia() = 0;
    /// Buttons with a usual meaning, such as "next", get their action. S_FALSE for other shapes. Makes no step.
    virtual HRESULT ApplyActionButtonDefaults() = 0;
    /// A new picture takes the place of an empty placeholder. S_FALSE when there is none. Makes no step.
    virtual HRESULT FillPlaceholder() = 0;
    /// A placeholder with contents loses these first. Makes no step.
    virtual HRESULT DeleteByUser() = 0;
};
Z_IID(IVynShapeEx, "73F4113F-2A68-48F5-AEE9-7A8E64E53604")

struct IZavShapeRangeEx : IUnknown {
    virtual IKShapeRange *coreRange() = 0;
    /// IKShapeRange or IKDocument.
    virtual HRESULT QueryCoreObject(const GUID &id, void **out) = 0;
    /// Around everything that is seen of the shapes' forms, on the page.
    virtual QRectF GetBoundingRect() = 0;
    virtual bool Contains(oldapi::ZavShape *shape) = 0;
    /// All shapes have it.
    virtual bool IsFormatFeatureSupported(ShapeFeature feature) = 0;
    virtual bool HasGroupOrGroupMember() = 0;
    virtual bool CanRotate() = 0;
    virtual bool IsEditable() = 0;
    virtual HRESULT AddShape(oldapi::ZavShape *shape) = 0;
    /// Takes all out of the range; on the page they stay.
    virtual HRESULT Clear() = 0;
    /// The same shapes by their ids. E_FAIL for members of groups.
    virtual HRESULT CreateSortedRange(oldapi::ZavShapeRange **out) = 0;
    /// What the clipboard would get; null when there is nothing to copy.
    virtual std::unique_ptr<QMimeData> CreateDataObject() = 0;
    virtual bool CanGroup() = 0;

    // What all have in common; S_FALSE when they differ.
    static constexpr float DifferentSizes = 9999999;
    /// Of pictures as they came, of others as they are.
    virtual HRESULT get_PictureWidth(float *width) = 0;
    virtual HRESULT get_PictureHeight(float *height) = 0;
    virtual HRESULT get_CommonRotation(float *degrees) = 0;
    virtual HRESULT get_PreferRelativeResize(int32_t *relative) = 0;

    /// An oldapi::ZavShapeType for each, those inside groups instead of the groups.
    virtual QVector<int> GetShapeTypes() = 0;
    // Whether there is at least one, also inside groups.
    virtual bool HasGeometryShape() = 0; ///< drawn from a form
    virtual bool HasOrdinaryShape() = 0; ///< no ink, chart, table, object
    virtual bool HasNonInkShape() = 0; ///< no ink, chart, table, control
    virtual bool HasNonControlShape() = 0; ///< no canvas, chart, table, control
    /// Some can be turned, and none is a chart or table.
    virtual bool CanRotateForFormat() = 0;
    /// 0 to 4: union, intersection, subtraction, fragments, combination. The result looks like the given shape, null
    /// for the first one.
    virtual HRESULT MergeShapes(int how, oldapi::ZavShape *like) = 0;
};
Z_IID(IZavShapeRangeEx, "CAFD066B-B256-40ED-8F6A-833E057C46E2")

/// For commands and drawing tools that add to a page. All run inside a step of the caller's, or make one of their own.
struct IVynShapesEx : IUnknown {
    /// A new shape that somebody drew elsewhere, such as from markup. Negative left and top: in the middle of the page.
    virtual HRESULT InsertShape(drawing::AbstractShape *shape, const QRectF &place, oldapi::ZavShape **out) = 0;
    /// A picture that is in the document's store already. toPlaceholder: an empty one on the slide takes it.
    virtual HRESULT InsertPicture(
        IKBlipAtom *picture, const QRectF &place, bool toPlaceholder, oldapi::ZavShape **out) = 0;
    /// A copy of one that people kept, or of one of the six kinds that the theme has, where the layout's text suggests.
    virtual HRESULT InsertDefaultTextBox(bool isTheme, int index, oldapi::ZavShape **out) = 0;
    /// All pictures of the page.
    virtual HRESULT CompressPictures(double dpi, bool deleteCropped) = 0;
    /// Plays by itself, again and again, to the end of the show. Its sign lies in the lower left corner.
    virtual HRESULT AddBackgroundSound(const WCHAR *fileName, oldapi::ZavShape **out) = 0;
};
Z_IID(IVynShapesEx, "4DA105CF-8C93-496A-B4E3-B4A2CC01BD88")
