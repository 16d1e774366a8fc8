#pragma once
// What the tools of a drawing and the program that shows it know of each other.
// Coordinates are twips of the drawing's layer. Out-parameters come with a reference.
#include "core/drawing/shape_face.h"

#include <QRect>

class QPainter;
struct IKCoreObject;

namespace oldapi {
struct ZavShape;
struct ZavShapeRange;
}
namespace zpt {
class PainterExt;
}

/// The selection of one drawing, as automation and neighbours ask for it. Not counted.
struct IKSelection : IUnknown {
    virtual HRESULT GetFlag(int *out) = 0;
    virtual HRESULT HasSelection(VARIANT_BOOL *out) = 0;
    virtual HRESULT GetPage(IUnknown **out) { return E_FAIL; }
    virtual HRESULT CancelSelection() = 0;
    /// Members selected inside a group.
    virtual HRESULT HasChildShapeRange(VARIANT_BOOL *out) = 0;
    virtual HRESULT ChildShapeRange(oldapi::ZavShapeRange **out) { return E_FAIL; }
    virtual HRESULT ShapeRange(oldapi::ZavShapeRange **out) { return E_FAIL; }
};
Z_IID(IKSelection, "81C93BB8-848D-4B4A-8A88-3E1CB9743879")

/// The area in which tools work, and the shapes they act on. The program implements it; not counted.
struct IKOpWorkSpace : IUnknown {
    /// What is seen of the drawing.
    virtual HRESULT GetRect(QRect *out) = 0;
    virtual HRESULT GetShapeRange(oldapi::ZavShapeRange **out) = 0;
    /// All shapes at the top level.
    virtual HRESULT GetShapes(oldapi::ZavShapeRange **out) = 0;
    virtual HRESULT SetShapePos(oldapi::ZavShape *shape, const QRect &place) { return S_OK; } ///< for add-ons
    virtual HRESULT Select(oldapi::ZavShape *shape, int replace) = 0;
    virtual HRESULT AdjustShapes(oldapi::ZavShapeRange *range) { return S_OK; } ///< for add-ons
    virtual HRESULT CreateZavShape(IKShape *shape, oldapi::ZavShape **out) = 0;
    /// The user drew a new shape, whose step is still open: the program may add to it.
    virtual HRESULT ShapeDrawn(IKShape *shape) { return S_OK; }
    /// The same for a picture that the user chose.
    virtual HRESULT PictureInserted(IKShape *shape) { return S_OK; }
    /// The user drags copies out of shapes, within an open step; they are put into place afterwards. NotHandled: plain ones.
    virtual HRESULT CopyShapes(const QList<drawing::AbstractShape *> &shapes, QList<drawing::AbstractShape *> *copies) { return NotHandled; }
    /// The user deletes a shape, within an open step. NotHandled: it just goes.
    virtual HRESULT DeleteShape(IKShape *shape) { return NotHandled; }
    /// Asked first, for all of them: S_OK when nothing is left to do.
    virtual HRESULT DeleteShapes(const QList<drawing::AbstractShape *> &shapes) { return NotHandled; }
    virtual HRESULT IsShapeEditable(oldapi::ZavShape *shape) { return S_OK; } ///< for add-ons
    virtual HRESULT AdjustPos(POINT *point) { return S_OK; } ///< for add-ons
    /// Where shapes may lie; E_NOTIMPL: anywhere.
    virtual HRESULT GetLimitRect(QRect *out) { return E_NOTIMPL; } ///< for add-ons
    /// Of text boxes that a click places; other shapes become small squares.
    virtual HRESULT GetDefaultShapeExtent(int wantWidth, int *out) = 0;
    virtual HRESULT RefreshSelection() { return S_OK; } ///< for add-ons
    virtual HRESULT SetClipRect(QPainter *painter) = 0;
};
Z_IID(IKOpWorkSpace, "4E4E0423-706F-48E8-A2B7-CDFFF10CE5ED")

/// What a drawing asks the view that shows it.
struct IKSessionHost : IUnknown {
    struct Info {
        int32_t values[4] {};
    };
    virtual HRESULT GetSessionInfo(Info *out) = 0;
    virtual HRESULT ViewRectToLayer(int reserved, const RECT *in, RECT *out) = 0;
    virtual HRESULT LayerRectToView(int reserved, const RECT *in, RECT *out) = 0;
    virtual int IsShapeVisible(IKShape *shape, int reserved, int reserved2) = 0;
};
Z_IID(IKSessionHost, "94E145DF-0009-4788-9A98-FA98EF84E399")

/// Draws single shapes outside of their view.
struct IKShapeRenderer : IUnknown {
    /// Into the painter as it stands, with the shape's corner at the origin.
    virtual HRESULT Paint(zpt::PainterExt *painter, IKShape *shape) = 0;
};
Z_NAMED_IID(IKShapeRenderer)

/// Between a shape's client anchor and four numbers.
struct IKAnchorConverter : IUnknown {
    virtual HRESULT ToRect(IKShape *shape, const int values[4], RECT *out) = 0;
    virtual HRESULT FromRect(IKShape *shape, const RECT &rect, int values[4]) = 0;
};
Z_NAMED_IID(IKAnchorConverter)

/// Repaints parts of a drawing.
struct IKDrawingInvalidator : IUnknown {
    /// With room for handles, when asked for.
    virtual HRESULT InvalidateShape(IKShape *shape, int withHandles) = 0;
    virtual HRESULT InvalidateRect(const RECT *rect) = 0;
};
Z_NAMED_IID(IKDrawingInvalidator)

/// One for each drawing and view.
struct IKDrawingSession : IUnknown {
    /// Takes a reference.
    virtual HRESULT SetHost(IKSessionHost *host) = 0;
    virtual HRESULT GetHost(IKSessionHost **out) = 0;
    /// The selected shapes as a range: what is added or removed is selected or not at once.
    virtual HRESULT GetSelection(IKShapeSelection **out) = 0;
    virtual HRESULT GetShapeRenderer(IKShapeRenderer **out) = 0;
    virtual HRESULT GetInvalidator(IKDrawingInvalidator **out) = 0;
    virtual HRESULT GetAnchorConverter(IKAnchorConverter **out) = 0;
};
Z_IID(IKDrawingSession, "0FE85BF5-5E10-4FBB-99CC-F051A9132F26")

namespace drawing {
class ShapeTreeControl;
}
/// With a reference. It must not outlive the control.
IKDrawingSession *createDrawingSession(drawing::ShapeTreeControl *control);
