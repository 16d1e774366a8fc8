#pragma once
// Giving slides another design. All changes belong to the caller's step.
#include "core/base/types.h"

#include <vector>

class KPresentation;
class QString;
struct IMaster;
struct IPresentation;
struct ISlideBase;

/// Which slides take a design, and what else happens.
struct DesignUse {
    enum Slides : uint8_t {
        None,
        Given,
        OfTheirMasters, ///< all that follow the masters behind the given pages
        All
    };
    enum Also : unsigned {
        DrawnShapes = 0x1, ///< what people drew on the old master comes along; from a single one only
        Transitions = 0x2,
        DropOwnThemes = 0x4, ///< slides lose colours and fonts of their own
        RemoveReplaced = 0x8, ///< masters that lose their slides go, unless they are to be kept
        RemoveOthers = 0x10, ///< all but this one and those to be kept
        WholeFile = 0x20, ///< the other masters of the design's presentation come in, too
        Preserve = 0x40, ///< it stays though nobody uses it
        LinkedSlidesFollow = 0x80, ///< as with copyMaster
    };
    Slides slides;
    unsigned also;
};

// What commands and scripts do with a design.
constexpr DesignUse kDesignForAll { DesignUse::All, DesignUse::DrawnShapes | DesignUse::Transitions };
constexpr DesignUse kDesignForAllAlone { DesignUse::All, DesignUse::Transitions | DesignUse::RemoveOthers };
constexpr DesignUse kDesignForMasters { DesignUse::OfTheirMasters,
    DesignUse::DrawnShapes | DesignUse::Transitions | DesignUse::DropOwnThemes };
constexpr DesignUse kDesignInPlaceOfMasters { DesignUse::OfTheirMasters,
    DesignUse::DrawnShapes | DesignUse::Transitions | DesignUse::DropOwnThemes | DesignUse::RemoveReplaced };
constexpr DesignUse kDesignForSelection { DesignUse::Given, DesignUse::DrawnShapes | DesignUse::Transitions };
constexpr DesignUse kDesignOfFile { DesignUse::Given,
    DesignUse::DrawnShapes | DesignUse::Transitions | DesignUse::RemoveOthers };
constexpr DesignUse kDesignAdded { DesignUse::None, DesignUse::WholeFile | DesignUse::Preserve };

/// design: a master of this presentation, or of any other one; then a copy comes in, unless an equal one is there.
/// pages: slides, masters or layouts. used: the master that the slides follow now. S_FALSE: nothing had to change.
HRESULT applyDesign(KPresentation *target, IMaster *design, const DesignUse &use, const std::vector<ISlideBase *> &pages,
    IMaster **used = nullptr);

/// Another master that looks the same and is called so, but for the number of a copy; null: none.
/// withAdditions: also in what people drew on it and set for its slides.
IMaster *findEquivalentDesign(IMaster *design, IPresentation *among, bool withAdditions);
/// The master that a slide or layout follows; a master is its own.
IMaster *masterOf(ISlideBase *page);
/// What a template has on its masters and layouts was drawn by its maker, not by the user, and does what designArrived leaves of it.
void adoptDesigns(KPresentation *read, bool areOfStrangers);
