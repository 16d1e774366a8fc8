#include "vyn/application/presentation/output/print_content.h"

#include "vyn/model/records/print_options.h"

constexpr int Across = IPrintOption::RowsFirst, Down = IPrintOption::ColumnsFirst;
constexpr char Domain[] = "vyn_vynuil";

static const PrintContent kContents[PrintContents] = {
    { 1, Across, 1, { Domain, "Full Slide", "VyPrintWays_FullSlide" } },
    { 5, Across, 1, { Domain, "Speaker Notes", "VyPrintWays_SpeakerNotes" } },
    { 6, Across, 0, { Domain, "Outline", "VyPrintWays_Outline" } },
    { 10, Across, 1, { Domain, "1 Slide", "VyPrintWays_1Slide" } },
    { 2, Across, 2, { Domain, "2 Slides", "VyPrintWays_2Slides" } },
    { 3, Across, 3, { Domain, "3 Slides", "VyPrintWays_3Slides" } },
    { 8, Across, 4, { Domain, "4 horizontal slides", "VyPrintWays_4HorizontalSlides" } },
    { 4, Across, 6, { Domain, "6 horizontal slides", "VyPrintWays_6HorizontalSlides" } },
    { 9, Across, 9, { Domain, "9 horizontal slides", "VyPrintWays_9HorizontalSlides" } },
    { 8, Down, 4, { Domain, "4 vertical slides", "VyPrintWays_4VerticalSlides" } },
    { 4, Down, 6, { Domain, "6 vertical slides", "VyPrintWays_6VerticalSlides" } },
    { 9, Down, 9, { Domain, "9 vertical slides", "VyPrintWays_9VerticalSlides" } },
};

const PrintContent &printContent(int index)
{
    return kContents[index >= 0 && index < PrintContents ? index : 0];
}

int outputTypeToContentIndex(int type, int order)
{
    for (int i = 0; i < PrintContents; ++i) {
        if (kContents[i].type == type && kContents[i].order == order)
            return i;
    }
    return -1;
}
