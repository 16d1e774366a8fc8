#pragma once
// What a chart has beside its values, by the numbers that scripts and buttons share, and ready choices of all of it.
#include "core/chart/chart_edit.h"

namespace chart {

/// By an element that belongs to one. Negative: all.
int seriesMeantBy(const PartRef &selected);
/// Puts an element in or takes it out. selected: what people work on; labels, error bars and trend lines go to its series.
/// E_INVALIDARG for unknown numbers, E_FAIL for what this program or this kind of chart doesn't have.
HRESULT applyElement(Node &root, int element, const PartRef &selected = {});
/// The title that such a number is about; of no part while there is none.
PartRef titleBy(const Node &root, int element);
/// Whether one of the series that it goes to takes labels there; true for all other elements.
bool hasPlaceForLabels(const Node &root, int element, const PartRef &selected);
/// The number of the same kind that tells how the chart is now, such as 0 to 2 for its title; -1 when none does.
int elementNow(const Node &root, int element);

/// What connects or compares series: "c:dropLines", "c:hiLowLines", "c:serLines" or "c:upDownBars". Each group that can has it.
bool canShowLines(const Node &root, const char *name);
bool showsLines(const Node &root, const char *name);
void showLines(Node &root, const char *name, bool show);

/// Layouts are made for each family of charts: "resources/charts/layouts.txt" has them. From 1.
int layoutCount(const Node &root);
/// 0: what new charts have.
void applyLayout(Node &root, int layout);

}
