#pragma once
// What a chart remembers of its cells.
#include "core/chart/chart_edit.h"

namespace chart {

/// Values or names of a series from cells, as numbers where they are some.
void takeOver(Node &data, const Workbook &book, const std::vector<Range> &ranges, bool wantsNumbers);

/// Formulas of what lies beside the values of a series: how far its error bars reach, and what its labels say.
std::vector<Node *> formulasBeside(const Node &series);

/// The cells as the chart sees them: it may want the hidden ones, too.
Workbook shownCells(const Node &root, const Workbook &workbook);

/// What of its workbook the chart shows, for presentations that leave the rest. Nothing where it names its cells in words.
std::optional<Workbook> cellsAlone(const Node &root, const Workbook &workbook);

/// For a workbook that took the place of another: if it plainly has the chart's sheet under another name, formulas lead there from
/// now on. False when one of its sheets, or names of cells, isn't there, and nothing changes.
bool followSheet(Node &root, const Workbook &workbook);

/// For small pictures: no series has more than `most` points, taken evenly from all, and no text goes on for pages.
void thinOut(Node &root, int most);

/// Axes and labels that show numbers as their cells do say how that is: other programs go by what they say.
void followFormats(Node &root);
/// Others show the old words of fields that they don't know.
void sayPlainly(Node &root);
/// Axes of times get steps of whole minutes or hours when their values change, unless somebody chose one.
void followTimes(const Node &before, Node &root);

}
