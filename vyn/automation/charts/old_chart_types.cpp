/*
 * Translates between chart types, which carry their family in the bits above the lower 16, and the
 * numbers of older scripts. Constant tables drive the lookups in both directions. Gallery numbers
 * go one step further: they are resolved to a type, which is then applied to the chart's markup
 * tree.
 */
#include "vyn/automation/charts/old_chart_types.h"

#include <QHash>

using namespace chart;

int oldTypeOf(ChartType type)
{
    static const QHash<int, int> types = { { 0x1, 1 }, { 0x2, -4098 }, { 0x3, 4 }, { 0x4, -4101 }, { 0x5, 3 }, { 0x6, -4151 }, { 0x7, -4169 }, { 0x8, 5 },
        { 0x9, -4102 }, { 0xA, -4120 }, { 0xB, 2 }, { 0xC, -4099 }, { 0xD, 3 }, { 0xE, -4100 }, { 0x10, 5 }, { 0x11, -4103 }, { 0x120, -4103 }, { 0x13, -4169 },
        { 0x14, 3 } };
    // The table is keyed by the bare family, hence the shift: 0x3 gives 4. A family that is not
    // listed gives 0.
    return types.value(int(familyOf(type) >> 16));
}

int chartTypeOfOldType(int type)
{
    static const QHash<int, int> others = { { 2, 57 }, { 3, 51 }, { 4, 65 }, { 6, -4120 }, { -4099, 60 } };
    constexpr int same[] = { 1, 5, 15, 83, -4098, -4100, -4101, -4103, -4120, -4151, -4169 };
    // Numbers in same mean the same thing on both sides and pass through, while others translates
    // the rest: 2 becomes 57. Unlisted numbers come out as 0.
    return std::find(std::begin(same), std::end(same), type) != std::end(same) ? type : others.value(type);
}

namespace {

/// The kinds that a family offers by number; 0: none.
struct Variants {
    int families[3];
    uint32_t types[3];
};
constexpr Variants kVariants[] = { { { 0x1, 0x2 }, { 0x12000, 0x13000, 0x11000 } }, { { 0x3, 0x4 }, { 0x32005, 0x33005, 0x31005 } },
    { { 0x6 }, { 0x65005, 0x66000 } }, { { 0x7, 0x13 }, { 0x70004, 0x130000 } }, { { 0x8, 0x10 }, { 0x80000, 0x107000, 0x108000 } }, { { 0x9 }, { 0x90000 } },
    { { 0xA }, { 0xA0008 } }, { { 0xB, 0xC }, { 0xB4000, 0xB3000, 0xB1000 } }, { { 0xD, 0xE }, { 0xD4000, 0xD3000, 0xD1000 } },
    { { 0x11, 0x120 }, { 0x110001, 0x110002 } } };

const Variants *variantsOf(ChartType type)
{
    for (const Variants &each : kVariants) {
        if (std::find(std::begin(each.families), std::end(each.families), int(type >> 16)) != std::end(each.families))
            return &each;
    }
    return nullptr;
}

}

int oldSubTypeOf(ChartType type)
{
    constexpr uint32_t Grouping = 0xF000;
    const Variants *variants = variantsOf(type);
    for (int i = 0; variants && i < 3; ++i) {
        const uint32_t own = variants->types[i];
        // Without the family test 0x130000 would match 0x70004, as both have 0 under the mask, and
        // would be reported as 1 instead of 2.
        const bool sameFamily = own >> 16 == type >> 16 || (variants->families[0] != 0x8 && variants->families[0] != 0x7);
        // Surfaces tell their kinds apart by the last digit, all others by how series share a place.
        const uint32_t mask = variants->families[0] == 0x11 ? 3 : Grouping;
        if (own && sameFamily && (own & mask) == (type & mask))
            return i + 1;
    }
    return variants ? 1 : 0;
}

ChartType withOldSubType(ChartType type, int subType)
{
    const Variants *variants = variantsOf(type);
    // The range check keeps subType - 1 inside the three entries of a row.
    return variants && subType >= 1 && subType <= 3 ? ChartType(variants->types[subType - 1]) : NoChartType;
}

void changeToGallery(Node &root, int gallery, int format)
{
    constexpr int families[] = { 0, 1, 2, 3, 4, 5, -4151, -4169, -4111, -4098, 60, -4100, -4101, -4102, -4103 }, Combined = -4111;
    constexpr struct {
        int family, format, type;
    } kinds[] = { { 1, 2, 77 }, { 1, 1, 76 }, { 1, 3, 76 }, { 1, 4, 76 }, { 1, 5, 76 }, { 2, 3, 58 }, { 2, 9, 58 }, { 2, 5, 59 }, { 2, 10, 59 }, { 2, -1, 57 },
        { 3, 3, 52 }, { 3, 9, 52 }, { 3, 5, 53 }, { 3, 10, 53 }, { 3, -1, 51 }, { 4, 2, 4 }, { 4, 8, 0 }, { 4, 9, 89 }, { 4, -1, 65 }, { 5, 4, 69 },
        { -4169, 0, 72 }, { -4169, 2, 74 }, { -4169, 6, 75 } };
    // Small numbers are places in the list, others are taken as the family itself: 3 and -4169
    // both work.
    const int family = gallery >= 0 && gallery < int(std::size(families)) ? families[gallery] : gallery;
    if (family != Combined) {
        // The first match wins, so a row with format -1 must stay behind the specific rows of its
        // family: for family 3, format 9 gives 52 and format 7 falls through to 51.
        const auto found = std::find_if(std::begin(kinds), std::end(kinds), [&](const auto &kind) { return kind.family == family && (kind.format == format || kind.format < 0); });
        if (const ChartType type = chartTypeFromApi(found == std::end(kinds) ? family : found->type))
            changeType(root, type);
        return;
    }
    // The second half of the series gets a kind, or axes, of its own.
    constexpr struct {
        int first, second;
        bool secondary;
    } pairs[] = { { 51, 4, false }, { 51, 4, true }, { 4, 4, true }, { 1, 51, false } };
    const std::vector<Node *> all = seriesOf(root);
    if (all.size() < 2 || format < 1 || format > int(std::size(pairs)))
        return;
    // Numbers are noted before changeType reworks the tree, so that the loop below doesn't depend
    // on the old node pointers.
    std::vector<int> indexes;
    for (const Node *series : all)
        indexes.push_back(int(series->number("c:idx")));
    changeType(root, chartTypeFromApi(pairs[format - 1].first));
    // With an odd count the first half is the larger: of 5 series, the loop starts at 3 and
    // changes the last two.
    for (size_t i = all.size() / 2 + all.size() % 2; i < indexes.size(); ++i)
        changeSeriesType(root, indexes[i], chartTypeFromApi(pairs[format - 1].second), pairs[format - 1].secondary);
}
