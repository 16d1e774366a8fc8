#pragma once
// What can stand on printed pages, as people choose it: the kind of page and, for handouts, how many slides run which way.
#include "core/runtime/texts.h"

struct PrintContent {
    int type, order; ///< IPrintOption::OutputType and HandoutOrders
    int slides; ///< on a page
    NamedText name;
};
/// Their places are numbers that galleries and stored settings use.
constexpr int PrintContents = 12, FirstHandout = 3;
const PrintContent &printContent(int index);
/// -1 when none has this type and order.
int outputTypeToContentIndex(int type, int order);
