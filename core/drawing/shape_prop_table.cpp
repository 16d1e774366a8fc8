/*
 * Builds the schema that bags of shape properties start from: 322 entries, where the index is the
 * property's key and the entry holds its id and default value. The table is filled once, in passes
 * of which the later ones overwrite the earlier, and is then shared by whoever asks for it. The
 * functions in between turn old numbers for dashes, compound lines, caps and joins into those of
 * the model and back, with one pair list and one search for both directions.
 */
#include "core/drawing/shape_prop_table.h"

#include "core/drawing/outline.h"

#include <iterator>

using namespace drawing;

namespace {

constexpr uint32_t Count = 322;
constexpr uint32_t NumberKind = 0xE0000000;
constexpr int32_t One = 0x10000; // 1.0 as 16.16

/// Properties that are no plain numbers.
constexpr uint32_t kOthers[] = { PropParent, PropMedia, PropAnchor, PropChildAnchor, PropVertices, PropSegments,
    PropFillPicture, PropTextureName, PropPicture, PropInk };

constexpr KPropertyEntry kDefaults[] = {
    { 0xE0000001, -1 },
    { 0xE0000004, 3 },
    { PropInsetLeft, 91440 },
    { PropInsetTop, 45720 },
    { PropInsetRight, 91440 },
    { PropInsetBottom, 45720 },
    { PropTextAnchor, 1 },
    { PropFilled, 1 },
    { PropFillColor, -1 },
    { PropFillOpacity, One },
    { PropFillBackColor, -1 },
    { PropFillBackOpacity, One },
    { PropFillAngle, 90 * One },
    { PropLineOpacity, One },
    { PropLineWidth, 9525 },
    { PropLineCompound, 0x100 },
    { PropLineJoin, 2 },
    { PropLineCap, 2 },
    { PropShadowColor, -1 },
    { PropShadowOpacity, One },
    { PropShadowX, 25400 },
    { PropShadowY, 25400 },
    { 0xE00000AB, 12700 },
    { PropDiagramNode, -1 },
    { PropDiagramLayout, -1 },
};

// The schema points into the entries of the same object, so a copied table would still refer to
// the array of the first.
struct Table {
    KPropertyEntry entries[Count];
    KPropertySchema schema { Count, entries };

    Table()
    {
        for (uint32_t i = 0; i < Count; ++i)
            entries[i] = { NumberKind | i, 0 };
        for (uint32_t id : kOthers)
            entries[propertyKey(id)].id = id;
        // Replaces id and value together, so a default must state the right kind bits itself. As
        // above, the key must stay below Count or the write leaves the array.
        for (const KPropertyEntry &entry : kDefaults)
            entries[propertyKey(entry.id)] = entry;
    }
};

}

namespace drawing {

namespace {

struct Pair {
    int old, now;
};

// The first pair of a value is the one that is written.
constexpr Pair kDashes[] = { { 0, DashSolid }, { 1, DashSysDash }, { 2, DashSysDot }, { 3, DashSysDashDot },
    { 4, DashSysDashDotDot }, { 5, DashDot }, { 6, DashDash }, { 7, DashLgDash }, { 8, DashDashDot },
    { 9, DashLgDashDot }, { 10, DashLgDashDotDot } };
// CompoundTriple stands here twice: 0x300 and 0x600 are both read as triple, but triple is written
// as 0x600.
constexpr Pair kCompounds[] = { { 0x100, CompoundSingle }, { 0x200, CompoundDouble }, { 0x400, CompoundThickThin },
    { 0x500, CompoundThinThick }, { 0x600, CompoundTriple }, { 0x300, CompoundTriple } };
constexpr Pair kCaps[] = { { 0, CapRound }, { 1, CapSquare }, { 2, CapFlat } };
constexpr Pair kJoins[] = { { 0, JoinBevel }, { 1, JoinMiter }, { 2, JoinRound } };

// Searches by one member and answers with the other. An unknown value falls back to the first
// pair, so an old dash of 99 becomes DashSolid.
template <size_t N>
int looked(const Pair (&pairs)[N], int Pair::*from, int Pair::*to, int value)
{
    for (const Pair &pair : pairs) {
        if (pair.*from == value)
            return pair.*to;
    }
    return pairs[0].*to;
}

}

int oldDash(int dashType) { return looked(kDashes, &Pair::now, &Pair::old, dashType); }
int dashOfOld(int oldDash) { return looked(kDashes, &Pair::old, &Pair::now, oldDash); }
int oldCompound(int compoundLine) { return looked(kCompounds, &Pair::now, &Pair::old, compoundLine); }
int compoundOfOld(int oldCompound) { return looked(kCompounds, &Pair::old, &Pair::now, oldCompound); }
int oldCap(int cap) { return looked(kCaps, &Pair::now, &Pair::old, cap); }
int capOfOld(int oldCap) { return looked(kCaps, &Pair::old, &Pair::now, oldCap); }
int oldJoin(int join) { return looked(kJoins, &Pair::now, &Pair::old, join); }
int joinOfOld(int oldJoin) { return looked(kJoins, &Pair::old, &Pair::now, oldJoin); }

}

const KPropertySchema *getDefaultShapePropTable()
{
    static const Table table;
    return &table.schema;
}
