#pragma once
// All that differs between the elements of a chart, one row each.
#include "core/chart/chart_scene.h"

namespace chart {

class Node;

struct PartRow {
    enum Home : char { Space, Chart, Axis, Series, Group };
    enum Can : char { Nothing = 0, HasWords = 1, Goes = 2, IsLine = 4 }; // a line has nothing to fill

    Part part;
    Home home; ///< the element that holds it
    const char *path; ///< below its home; empty: the home itself
    const char *name; ///< for people
    const char *code; ///< for scripts: %1 the series, %2 the point; null: like for people
    char can;
};
const PartRow &rowOf(Part part);

/// The element with the look, or the text format, of a part; null when there is none and `make` doesn't ask for one.
/// Gridlines are there when they are switched off, too.
Node *elementOf(const Node &root, const PartRef &part, bool make = false);
/// The same; points and their labels that say nothing of their own answer what all of them do. Lines to labels, and
/// equations, are there as soon as somebody wants to see them.
Node *findPart(const Node &root, const PartRef &part, bool make);
/// Takes it out. False when it can't be.
bool removeElement(Node &root, const PartRef &part);
/// Files number the entries of a legend. Those that were taken out, or look different, stay with what they name.
void followLegend(const Node &before, Node &root);
/// As people read it: "Series 1 Point 3".
QString nameOf(const Node &root, const PartRef &part);
/// The short name by which scripts tell elements apart: "S1P3".
QString codeOf(const Node &root, const PartRef &part);

}
