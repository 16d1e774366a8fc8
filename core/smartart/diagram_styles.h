#pragma once
// The looks of the six kinds of diagrams that older programs had. People choose them still for diagrams of today that
// are arranged in the same way.
#include "core/markup/shape_look.h"

#include <QString>

#include <cstdint>
#include <vector>

namespace drawing::smartart {

enum DiagramKind { NoOldKind, OrganisationChart, HubAndSpokes, ArrowCycle, Pyramid, OverlappingCircles, Target, LastOldKind = Target };

/// Flat properties of shapes (ShapeProperty) and their values. Colours are 0xFFRRGGBB or places of the palette.
struct FormatValue {
    uint32_t id, value;
};
using FormatList = std::vector<FormatValue>;

struct DiagramStyle {
    const char *title; ///< not translated
    std::vector<FormatList> nodes; ///< taken in turn: by levels in organisation charts, else one after the other
    FormatList besides; ///< assistants, and texts beside the diagram
    FormatList lines; ///< between nodes
};

/// From 0 on, as people and scripts see them. Null for all others.
const DiagramStyle *diagramStyleAt(int kind, int index);
int diagramStyleCount(int kind);

/// What the list says, with all that it doesn't say switched off.
dml::ShapeLook lookOf(const FormatList &list);
/// Whether text upon it is light.
bool isDark(const FormatList &list);

// Diagrams remember their look by the names of the definitions that other programs lay them out with.
DiagramKind kindOfLayout(const QString &layoutId);
QString layoutOfKind(DiagramKind kind);
/// "hub3"
QString diagramStyleName(DiagramKind kind, int index);
/// -1 when both definitions don't come from one look of that kind.
int diagramStyleIndex(DiagramKind kind, const QString &colorsId, const QString &styleId);

}
