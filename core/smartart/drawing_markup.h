#pragma once
#include "core/smartart/layout.h"

#include <QColor>

namespace drawing::smartart {

/// How the words stand in a shape: what people may choose for a single point, as attributes of its frame (a:bodyPr).
struct FramePart {
    const char *name, *usual;
    bool isMargin;
};
constexpr FramePart kFrameParts[] = { { "lIns", "91440", true }, { "tIns", "45720", true }, { "rIns", "91440", true }, { "bIns", "45720", true },
    { "anchor", "t", false }, { "anchorCtr", "0", false }, { "vert", "horz", false } };

/// What gives the shapes of a diagram their colours and lines: dgm:colorsDef and dgm:styleDef.
struct Looks {
    const Element &colors, &style;
    /// What a colour's markup means on the page; for colours between two others.
    std::function<QColor(const Element &)> colorOf;
    /// A gradient of the theme by its number, in no colour yet; null for other fills.
    std::function<Element(int index)> themeGradient;
};

/// The drawing that files carry beside the diagram's data: dsp:drawing.
Element drawingOf(const Layout &layout, const Looks &looks);

/// The text of a shape without what its layout had given it, as far as that was not changed: sizes, alignments, bullets.
Element plainText(Element body, const Element &drawn);
/// The size that the layout gave the letters of a paragraph; points.
bool isDrawnSize(double size, const Element &drawn, size_t paragraph);
/// Of the first letters; 0 when there are none.
double drawnSize(const Element &drawn);

}
