#pragma once
// Makes placeholders from plain descriptions. Lengths of shapes are EMU, those of text twips.
#include "vyn/model/shapes/placeholder.h"

class KTextStreamBase;
class VynIndividualShape;
struct ISlideBase;
namespace drawing {
class AbstractShape;
class Color;
}

/// A kind of placeholder; -1: not stated.
struct Ph {
    int type = -1, size = -1, index = -1, direction = -1;
};

struct Xfrm {
    double x = 0, y = 0, cx = 0, cy = 0;
};

enum class PhTextType { Title = 0, Subtitle = 1, Body = 2, Footer = 4, Date = 5, SlideNumber = 6, None = 8 };

/// Formats of the nine levels of a text; -1 and null: not stated. Arrays have nine values.
struct LstStyle {
    int alignment = -1; ///< TxAlign
    const int *fontSizes = nullptr; ///< twips
    const int *margins = nullptr; ///< EMU; the first line starts there, too
    bool noBullets = false;
    bool bold = false;
    int capitals = -1;
    bool firstLevelOnly = false;
    const drawing::Color *color = nullptr;
};

/// What a placeholder says, and how.
struct TxBody {
    int paragraphs = 0; ///< 0, 1, or 5 for one of each level
    PhTextType kind = PhTextType::None;
    LstStyle style {};
    int anchor = -1; ///< drawing::TextAnchoringType; the next ones likewise
    int vertical = -1;
    int autoFit = -1;
};

class LayoutCreator {
public:
    /// On the shape tree of the owner; position -1 is the top.
    static VynIndividualShape *CreateShape(ISlideBase *owner, int position = -1);
    /// Gives a shape that was made apart from its page what the presentation keeps with each.
    static void CreateClientData(drawing::AbstractShape *shape, ISlideBase *owner);
    static void BuildPlaceholder(VynIndividualShape *shape, const Ph &ph);
    /// A rectangle of its own place; an id of -1 is left to the tree.
    static VynIndividualShape *BuildOneShape(ISlideBase *owner, int id, const Ph &ph, const Xfrm *place, const TxBody &body);

    /// For a shape that has no text yet.
    static void BuildTxBody(VynIndividualShape *shape, const TxBody &body, ISlideBase *owner);
    static void BuildLstStyle(KTextStreamBase *text, const LstStyle &style);

    // The built-in texts for a placeholder that is put onto a layout, by its type and direction.
    static void BuildTitleTxBody(VynIndividualShape *shape, ISlideBase *owner);
    static void BuildBodyTxBody(VynIndividualShape *shape, ISlideBase *owner);
    static void BuildObjectTxBody(VynIndividualShape *shape, ISlideBase *owner);
    static void BuildHeaderFooterTxBody(VynIndividualShape *shape, ISlideBase *owner);

};
