#pragma once
// What scripts read of a shape and do to it, told once for single shapes and ranges. Lengths in points on the page,
// angles in degrees. Changes belong to the caller's step.
#include "core/api/enums.h"
#include "core/drawing/shape.h"

#include <QRectF>

class AbstractSelection;
namespace drawing {
class ShapeTree;
class ShapeTreeControl;
}

/// Upright, about the shape's own centre.
QRectF pageRectOf(const drawing::AbstractShape *shape);
/// Also for members of groups, which follow. A placeholder that inherits its place has one of its own from then on.
HRESULT setPageRect(drawing::AbstractShape *shape, const QRectF &rect);

enum class ShapeSide { Left, Top, Width, Height };
float sideOf(const drawing::AbstractShape *shape, ShapeSide side);
/// Sizes keep their proportions when the shape's are locked.
HRESULT setSide(drawing::AbstractShape *shape, ShapeSide side, float value);
/// from: the corner or centre that stays. ofOriginal: of a picture's own size.
HRESULT scaleSide(
    drawing::AbstractShape *shape, ShapeSide side, float factor, bool ofOriginal, oldapi::ZavScaleFrom from);

float rotationOf(const drawing::AbstractShape *shape);
/// S_FALSE for shapes that can't be turned.
HRESULT setRotation(drawing::AbstractShape *shape, float degrees);
/// S_FALSE for shapes that can't be flipped.
HRESULT flipShape(drawing::AbstractShape *shape, oldapi::ZavFlipCmd command);
bool canFlip(const drawing::AbstractShape *shape);

/// A placeholder without one has that of the placeholder that it follows.
drawing::Geometry2D formOf(const drawing::AbstractShape *shape);
int autoShapeTypeOf(const drawing::AbstractShape *shape);
/// Connectors stay docked at the nearest point of the new form. A group passes it on to its members. S_FALSE for
/// shapes that have no form of their own.
HRESULT applyShapeTypeToShape(drawing::AbstractShape *shape, int type);
/// Compound lines would blur what is drawn inside such a form.
bool needsSingleStroke(const drawing::AbstractShape *shape);

/// Showing a group shows all that is in it.
HRESULT setVisible(drawing::AbstractShape *shape, bool visible);
/// From 1, the lowest of its group or page.
int zOrderOf(const drawing::AbstractShape *shape);

/// Points.
QSizeF pageSizeOf(const drawing::AbstractShape *shape);
/// Where something new of that size comes: in the middle of the page, or below the title that it would cover. It becomes
/// smaller where it doesn't fit. Points.
QRectF placeForNew(const drawing::AbstractShape *shape, const QSizeF &usual);
/// The natural size of the shape's picture; its own size when it has none.
QSizeF originalSizeOf(const drawing::AbstractShape *shape);
bool canAddText(const drawing::AbstractShape *shape);
bool canBeDefault(const drawing::AbstractShape *shape);

/// The drawing in the pane that the user works in, or in one that nobody sees. Null when detached.
drawing::ShapeTreeControl *drawingOf(const drawing::AbstractShape *shape);
/// Null without one.
AbstractSelection *activeSelectionOf(drawing::ShapeTree *tree);
/// The window in front works on pages of its kind.
bool isPageShown(const drawing::AbstractShape *shape);
constexpr HRESULT ViewNotActive = HRESULT(0x80041B59); ///< nothing can be selected on a page that nobody shows
/// The pane of its page takes them. ViewNotActive where the window in front shows other pages, S_FALSE without a window.
HRESULT giveKeysTo(const drawing::AbstractShape *shape);
/// In the active window. ViewNotActive without one.
HRESULT selectShapes(const QList<drawing::AbstractShape *> &shapes, bool replace);
/// In the pane that shows its page, if one does.
void scrollToShape(const drawing::AbstractShape *shape);
/// The same for all of them, but where a part of them is seen nothing moves.
void scrollToUnseen(const QList<drawing::AbstractShape *> &shapes);
