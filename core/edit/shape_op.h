#pragma once
// Arranging shapes: grouping, moving, flipping, order, alignment, spacing. Each operation is one undo step of its own.
#include "core/base/ptr.h"
#include "core/drawing/shape_face.h"

struct IKDrawingSession;

namespace drawing {
class AbstractShape;
class ShapeTreeControl;
}

enum ZOrderCommand { BringToFront = 0, SendToBack = 1, BringForward = 2, SendBackward = 3 };
enum AlignCommand { AlignLefts = 0, AlignCenters, AlignRights, AlignTops, AlignMiddles, AlignBottoms };
enum DistributeCommand { DistributeHorizontally = 0, DistributeVertically = 1 };

struct IKShapeGroupOp : IUnknown {
    /// The new group stands where its topmost member stood. The rectangle and the number are for callers that want to
    /// know its place and id.
    virtual HRESULT Group(IKShapeRange *range, IKShape **group, RECT *place, int *id) = 0;
    /// Groups in the range are taken apart; afterwards the same range holds the former members.
    virtual HRESULT Ungroup(IKShapeRange *range, IKDrawingSession *session) = 0;
};
Z_NAMED_IID(IKShapeGroupOp)

struct IKShapeTransformOp : IUnknown {
    /// Twips.
    virtual HRESULT Move(IKShapeRange *range, int dx, int dy) = 0;
    virtual HRESULT FlipHorizontally(IKShapeRange *range) = 0;
    virtual HRESULT FlipVertically(IKShapeRange *range) = 0;
};
Z_NAMED_IID(IKShapeTransformOp)

struct IKShapeZOrderOp : IUnknown {
    virtual HRESULT BringToFront(IKShapeRange *range) = 0;
    virtual HRESULT SendToBack(IKShapeRange *range) = 0;
    virtual HRESULT BringForward(IKShapeRange *range) = 0;
    virtual HRESULT SendBackward(IKShapeRange *range) = 0;
};
Z_NAMED_IID(IKShapeZOrderOp)

struct IKShapeAlignOp : IUnknown {
    /// relative: to the page, whose rectangle is given; an empty one stands for the slide. Otherwise to the box around
    /// the shapes.
    virtual HRESULT Align(IKShapeRange *range, int command, int relative, const RECT &page) = 0;
};
Z_NAMED_IID(IKShapeAlignOp)

struct IKShapeDistributeOp : IUnknown {
    /// Equal gaps. The outer shapes stay, or move to the edges of the page.
    virtual HRESULT Distribute(IKShapeRange *range, int command, int relative, const RECT &page) = 0;
};
Z_NAMED_IID(IKShapeDistributeOp)

/// Each operator comes out with a reference.
struct IKShapeOp : IUnknown {
    virtual HRESULT GetGroupOp(IKShapeGroupOp **out) = 0;
    virtual HRESULT GetTransformOp(IKShapeTransformOp **out) = 0;
    virtual HRESULT GetZOrderOp(IKShapeZOrderOp **out) = 0;
    virtual HRESULT GetAlignOp(IKShapeAlignOp **out) = 0;
    virtual HRESULT GetDistributeOp(IKShapeDistributeOp **out) = 0;
};
Z_NAMED_IID(IKShapeOp)

/// Carries the look of one shape to others.
struct IKShapeFormatBrush : IUnknown {
    virtual HRESULT PickUp(IKShapeRange *range) = 0;
    virtual HRESULT PickUpShape(IKShape *shape) = 0;
    virtual HRESULT Apply(IKShapeRange *range) = 0;
    virtual HRESULT ApplyToShape(IKShape *shape) = 0;
    virtual bool isEmpty() const = 0;
};
Z_NAMED_IID(IKShapeFormatBrush)

/// With a reference. It must not outlive the control.
IKShapeOp *createShapeOp(drawing::ShapeTreeControl *control);
IKShapeFormatBrush *createShapeFormatBrush(drawing::ShapeTreeControl *control);
/// Looks like the shape wherever it goes, also in what the text inherits. Null when it can't be copied.
zbase::tv_stdptr<IKShape> copyForPainter(drawing::AbstractShape *shape);
