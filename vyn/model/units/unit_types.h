#pragma once
// What kind of unit a shape belongs to, and the name of that unit.
#include "vyn/model/units/unit_tags.h"

#include <QSet>

#include <vector>

namespace beautify {

using ShapeList = std::vector<drawing::AbstractShape *>; ///< borrowed; the page owns them

/// The unit of shapes that an add-on designs while they are on the slide, without tags of their own.
struct IToolUnit {
    virtual QString unitType() = 0;
    virtual QString unitIndex() = 0;

protected:
    ~IToolUnit() = default;
};
/// Set by the add-on that has such units; null without one.
extern IToolUnit *(*toolUnitOf)(drawing::AbstractShape *shape);

/// Reads the tags by which shapes of a unit find each other.
class UnitDescriptor {
public:
    /// Template number of all tool units; their variants follow in steps of 7.
    static constexpr int ToolTemplate = 19882022;

    explicit UnitDescriptor(drawing::AbstractShape *shape);
    /// Tagged by a design or known to an add-on.
    bool isUnit() const { return m_beautified || m_tool; }
    QString groupCode() const;
    QString templateCategory() const;
    QString unitType() const; ///< codes, joined by "_"
    QString layerLevel() const;
    QString unitIndex() const;
    int templateIndex() const;
    int unitNumber() const;
    const ShapeTags &tags() const { return m_tags; }

private:
    ShapeTags m_tags;
    bool m_beautified;
    IToolUnit *m_tool = nullptr;
};

constexpr char InvalidModelType[] = "invalid model type";

bool isPictureLikeShape(const drawing::AbstractShape *shape); ///< filled with one, too
bool isTextLikeShape(const drawing::AbstractShape *shape);

bool isDiagramElementCode(const QString &code);
bool isNumberedDiagramCode(const QString &code);
/// Such as "smartTable", "placingPicture", "timeline" or "normal"; else InvalidModelType.
QString modelTypeOf(drawing::AbstractShape *shape);
QString firstModelType(const ShapeList &shapes);
/// The diagram element that the shape is; empty when it is none.
QString diagramElementCode(drawing::AbstractShape *shape);
/// Kinds of units that somebody has tools for.
QSet<QString> &registeredModelTypes();
bool hasRegisteredModelType(const ShapeList &shapes);

/// The part of a shape's unit type that its whole diagram shares; empty: it belongs to none.
QString typePrefixOf(const UnitDescriptor &unit);
QString diagramNameOf(const UnitDescriptor &unit, const QString &prefix);
/// Whether the name is that of a tool unit.
bool isSpecialTemplateIndex(const QString &diagram);

}
