/*
 * Maps a place in a fixed list of page kinds to its type, order and slides per page, and finds the
 * place again from type and order.
 */
#include "vyn/application/presentation/output/print_content.h"

#include "vyn/model/records/print_options.h"

constexpr int Across = IPrintOption::RowsFirst, Down = IPrintOption::ColumnsFirst;

static const PrintContent kContents[PrintContents] = {
    { 1, Across, 1, "Full Slide" },
    { 5, Across, 1, "Speaker Notes" },
    { 6, Across, 0, "Outline" },
    { 10, Across, 1, "1 Slide" },
    { 2, Across, 2, "2 Slides" },
    { 3, Across, 3, "3 Slides" },
    { 8, Across, 4, "4 horizontal slides" },
    { 4, Across, 6, "6 horizontal slides" },
    { 9, Across, 9, "9 horizontal slides" },
    { 8, Down, 4, "4 vertical slides" },
    { 4, Down, 6, "6 vertical slides" },
    { 9, Down, 9, "9 vertical slides" },
};

const PrintContent &printContent(int index)
{
    // An index outside 0 to 11 gives the first entry.
    return kContents[index >= 0 && index < PrintContents ? index : 0];
}

int outputTypeToContentIndex(int type, int order)
{
    // Type 8 stands twice: across it gives 6, down it gives 9.
    for (int i = 0; i < PrintContents; ++i) {
        if (kContents[i].type == type && kContents[i].order == order)
            return i;
    }
    return -1;
}
