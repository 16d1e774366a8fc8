/*
 * Describes the look of a line as a set of optional members, each of which may be stated or left
 * open. One macro lists the members; the record, the accessors of Outline and the merge in the
 * source file are all expanded from it, so they can't drift apart. An outline from a specific
 * place is laid over a more general one with mergeOutLine.
 */
#pragma once
#include "core/drawing/fill.h"

namespace drawing {

enum LineCap : int { CapFlat, CapRound, CapSquare };
// The order is that of kStrips in the painter, which is indexed by these values.
enum CompoundLine : int { CompoundSingle, CompoundDouble, CompoundThickThin, CompoundThinThick, CompoundTriple };
enum PenAlignment : int { PenCentered, PenInside };
// Indexes kDashes in the painter, so a new value needs a row at the same position there.
enum LineDashType : int {
    DashSolid, DashDot, DashDash, DashLgDash, DashDashDot, DashLgDashDot, DashLgDashDotDot, DashSysDash, DashSysDot,
    DashSysDashDot, DashSysDashDotDot
};
enum LineJoinType : int { JoinMiter, JoinRound, JoinBevel };
enum LineEndType : int { EndNone, EndTriangle, EndStealth, EndDiamond, EndOval, EndArrow };
// Lengths and widths of heads serve as an index from 0 to 2 into the factors of headSize.
enum LineEndLength : int { EndShort, EndMediumLength, EndLong };
enum LineEndWidth : int { EndNarrow, EndMediumWidth, EndWide };

using DashLengths = QVector<double>;

// Each entry gives type, getter, the name used in has, set and remove, and a default where there
// is one. A member added here also takes part in merging.
#define DRAWING_OUTLINE_MEMBERS(M)                                                                                     \
    M(double, width, Width, 9525.0) /* EMU */                                                                          \
    M(LineCap, endingCap, EndingCap, CapFlat)                                                                          \
    M(CompoundLine, compoundLine, CompoundLine, CompoundSingle)                                                        \
    M(PenAlignment, alignment, Alignment, PenCentered)                                                                 \
    M(Fill, fill, Fill)                                                                                                \
    M(LineDashType, dashType, DashType, DashSolid)                                                                     \
    M(DashLengths, customDash, CustomDash) /* dash, space, dash, space … in line widths */                             \
    M(LineJoinType, joinType, JoinType, JoinRound)                                                                     \
    M(double, miterLimit, MiterLimit, 8.0)                                                                             \
    M(LineEndType, headEndType, HeadEnd, EndNone)                                                                      \
    M(LineEndLength, headEndLength, HeadEndLength, EndMediumLength)                                                    \
    M(LineEndWidth, headEndWidth, HeadEndWidth, EndMediumWidth)                                                        \
    M(LineEndType, tailEndType, TailEnd, EndNone)                                                                      \
    M(LineEndLength, tailEndLength, TailEndLength, EndMediumLength)                                                    \
    M(LineEndWidth, tailEndWidth, TailEndWidth, EndMediumWidth)

struct OutlineData : OptionalRecord<OutlineData> {
    DRAWING_RECORD(DRAWING_OUTLINE_MEMBERS)
};

/// How a line is drawn. The head end is at the start of the path.
class Outline : public OptionalValue<OutlineData> {
public:
    /// Thin, single, solid: what a line without any statement looks like.
    static const Outline &defaultLine();

    DRAWING_MEMBERS(DRAWING_OUTLINE_MEMBERS)

    void setHeadEndType(LineEndType type) { setHeadEnd(type); }
    // The list names these members HeadEnd and TailEnd, unlike their getters; these two setters
    // match the getters.
    void setTailEndType(LineEndType type) { setTailEnd(type); }

    // Counts the fill as stated, so call it only to write.
    Fill &mutableFill();
};

/// The members of upper over those of lower. The fill is taken whole.
Outline mergeOutLine(const Outline &upper, const Outline &lower);

}
