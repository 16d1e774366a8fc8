#pragma once
// Shapes that were designed as one: found on their page by their tags, named, and told when they change together.
#include "vyn/model/units/unit_types.h"

#include <QMarginsF>
#include <QRectF>

#include <memory>

struct ISlideBase;
namespace drawing {
class GroupShape;
}

namespace beautify {

/// Appends the shapes of a group or page, those inside of groups, too, but no groups.
void collectGroupChildren(const drawing::GroupShape *group, ShapeList &out);
/// The outermost group around a shape, or the shape itself.
drawing::AbstractShape *topmostShape(drawing::AbstractShape *shape);
/// Each once, in the order of the list.
ShapeList topmostShapes(const ShapeList &shapes);

struct DiagramRecord {
    QString name;
    ShapeList shapes;
    int templateIndex = 0, unitNumber = 0;

    /// The highest middle number of the shapes' three.
    int diagramNumber() const;
    // Each names the record by the first shape that allows it.
    bool nameAsDiagram();
    bool nameAsPlacingPicture();
    bool nameAsTable();
};

/// All units of one slide.
class SlideDiagrams {
public:
    explicit SlideDiagrams(ISlideBase *slide) : m_slide(slide) { }
    void collect();
    const std::vector<DiagramRecord> &records() const { return m_records; }
    /// A film lies on the slide: add-ons have tools for those, too.
    bool hasUnmarkedShape() const;

private:
    ISlideBase *m_slide;
    std::vector<DiagramRecord> m_records;
};

/// How pictures are placed together; kept as JSON.
struct PlacingPictureInfo {
    QMarginsF margin; ///< points
    bool fullPicture = false;
    QString code, scheme, lastFullPicture, lastCropPicture;
    double spacing = 5;

    bool parse(const QString &json);
    QString toJson() const;
};

/// Knows one kind of units.
class VirtualDiagramCollector {
public:
    struct Ways {
        bool hasFramePadding; ///< its frame stands off a little
        bool usesQuickHelpBar; ///< tools for it float beside it
    };

    virtual ~VirtualDiagramCollector() = default;
    virtual bool accepts(drawing::AbstractShape *shape) const = 0;
    /// All of the unit that the shape belongs to.
    virtual bool collect(const drawing::GroupShape *page, drawing::AbstractShape *shape, DiagramRecord *out) const = 0;
    virtual Ways ways() const { return { true, true }; }
    virtual bool canResize(const ShapeList &) const { return true; }
    /// Some designs leave room around their shapes.
    virtual QRectF adjustFrame(const ShapeList &, const QRectF &bounds) const { return bounds; }
    /// Takes along what the shapes keep of sizes.
    virtual void scaleContent(const ShapeList &, double sx, double sy) const { }
    /// Keeps the frame for the next time.
    virtual void storeVirtualFrame(const ShapeList &, const QRectF &frame) const { }
};

/// It carries the name of a table that was there before: both are units of their own.
bool isCopiedTable(const drawing::GroupShape *page, const drawing::AbstractShape *table);

enum UnitKind { GeneralUnit, TableUnit, PicturesUnit };
/// By UnitKind, in the order in which they are asked.
const std::vector<std::unique_ptr<VirtualDiagramCollector>> &diagramCollectors();

/// Around all shapes, with what the design left free around them. Twips of the page.
QRectF storedFrame(const ShapeList &shapes);

}
