#pragma once
// What reading and writing shapes share.
#include "core/drawing/group_shape.h"
#include "core/markup/element.h"
#include "core/markup/xml_reader.h"

#include <optional>

struct IKFontTable;
namespace zav {
class RawParts;
}

namespace dml {

struct LockName {
    const char *name;
    unsigned lock; ///< drawing::ShapeLock
};
constexpr LockName kLocks[] = { { "noGrp", drawing::LockGroup }, { "noSelect", drawing::LockSelect },
    { "noRot", drawing::LockRotate }, { "noChangeAspect", drawing::LockAspect }, { "noMove", drawing::LockMove },
    { "noResize", drawing::LockResize }, { "noEditPoints", drawing::LockEditPoints },
    { "noAdjustHandles", drawing::LockAdjustHandles }, { "noChangeArrowheads", drawing::LockArrowheads },
    { "noChangeShapeType", drawing::LockChangeType } };

/// A host of a writer that can draw shapes.
struct PictureDrawer {
    /// What the frame of the shape shows before it is turned or mirrored. False when there is nothing.
    virtual bool drawPicture(drawing::AbstractShape *, drawing::Fill &) = 0;

protected:
    ~PictureDrawer() = default;
};

/// The text is there for the photo that fills its letters, which many programs can't show. None in places of the layout.
bool hasPhotoLetters(const drawing::AbstractShape *);
/// That of the shape's document, which holds it; null for shapes outside of any.
IKFontTable *fontsOf(const drawing::AbstractShape *);

/// What all forms of a shape can say alike, whatever each of them shows.
struct CommonMarkup {
    std::optional<QRectF> place; ///< none: each where it was
    xml::Element names; ///< p:cNvPr
    bool hasLinks = true; ///< and what else lies in it; else each has its own
    xml::Element properties {}; ///< p:nvPr, the place in the layout and tags; null: each has its own
    std::optional<bool> keepsAspect {}; ///< when people resize it
    bool wasLinked = false; ///< a form that wasn't leads by what it shows
};

/// All forms of a shape, in the alternatives that keep them. Null where one of them can't be changed so, or holds more than one shape.
QByteArray changedForms(const QByteArray &alternate, const CommonMarkup &common);
/// The relationship that leads to the drawing of a diagram, as it stands in its data. Empty where they name none.
std::string_view drawingOfDiagram(xml::Reader data);
/// Equal as long as the shape would be written alike. raw: its own where tags and embedded files count, too.
QString shapeDigest(drawing::AbstractShape *, const zav::RawParts *raw = nullptr);
/// The shape is what the file's other forms of it say, until people change it.
void rememberStandIn(drawing::AbstractShape *);
/// The same for the members of a group and how it is turned in space, wherever the group lies.
QString contentDigest(drawing::GroupShape *);
/// "width height" of a frame whose shapes lie as their drawing has them; empty once they were stretched or grew out of it.
QString frameDigest(const drawing::GroupShape *);
QString frameText(const QSizeF &size);
/// How the style of a diagram turns it in space; null where it shows it from the front.
drawing::Scene3D diagramSpace(const QByteArray &style);
/// The shapes of the diagram are as what it keeps for files says.
void rememberDiagram(drawing::GroupShape *);

}
