#pragma once
// What people do to a chart. All functions work on its markup; whoever calls them gives the result back to the chart.
#include "core/chart/chart_parts.h"
#include "core/chart/chart_type.h"
#include "core/chart/markup_node.h"
#include "core/chart/workbook.h"
#include "core/drawing/theme_agent.h"

#include <QSizeF>

#include <functional>
#include <set>

namespace chart {

// --- Groups of series
/// The groups of the plot, in the order of the file.
std::vector<Node *> groupsOf(const Node &root);
/// All series that are shown, by their order.
std::vector<Node *> seriesOf(const Node &root);
/// By the index that PartRef uses, hidden ones too; null when it is gone.
Node *findSeries(const Node &root, int index);
Node *groupOf(const Node &root, const Node *series);

ChartType typeOf(const Node &root);
/// Keeps data, names and looks.
void changeType(Node &root, ChartType type);
/// One series alone, which may go to axes of its own.
void changeSeriesType(Node &root, int series, ChartType type, bool secondary);

// --- Data
/// A new chart with examples to type over; the workbook gets them, too.
std::unique_ptr<Node> newChart(ChartType type, Workbook &workbook);
/// Whether its cells still hold nothing but these examples.
bool holdsExamples(const Node &root, const Workbook &workbook);
/// Where the values of all series lie, with names and categories; empty when they don't form one block.
Range sourceRange(const Node &root, bool *inColumns = nullptr);
/// The same where some series leave cells out, while others take all.
Range tableRange(const Node &root, bool *inColumns = nullptr);
/// What was named without its sheet lies on that of the chart's data.
Range withSheet(Range cells, const Node &root, const Workbook *workbook);
/// Makes a series of each column, or row, of the range. The first ones hold names and categories: as many as is said here,
/// else what the cells look like.
struct LabelCounts {
    int names = -1, categories = -1;
};
LabelCounts labelsOf(const Node &root, bool inColumns);
void setSource(Node &root, const Workbook &workbook, const Range &range, bool inColumns, LabelCounts counts = {});
/// The same for a table that takes the place of the examples: its first column names the lines, its first row the others, unless
/// amounts stand there already.
void replaceExamples(Node &root, const Workbook &workbook, const Range &table);
/// The same for cells that people choose: in a range that begins where the old one does, names and categories stay what they are.
void chooseSource(Node &root, const Workbook &workbook, const Range &range);
/// Some rows and columns of a sheet.
struct TableLines {
    QString sheet;
    std::set<int> rows, columns;
};
/// The same for these, as if nothing stood between them.
void chooseSource(Node &root, const Workbook &workbook, const TableLines &lines);
/// Those whose crossings the chart shows, without totals and the like that it leaves out. None when its cells are no such table.
TableLines linesOf(const Node &root, const Workbook &workbook);
/// Names that became days stand as far apart as these, where the chart decides that itself.
void followDates(Node &root, const Workbook &workbook);
/// Rows become columns. False when the data form no table.
bool switchRowsAndColumns(Node &root, const Workbook &workbook);
/// Where "c:val", "c:tx" or other data of a series lie; empty when they lie in no cells.
Range cellsOf(const Node &series, const char *data);
/// The same for data that leave cells out between others.
std::vector<Range> blocksOf(const Node &series, const char *data);
/// Takes over what the cells say now.
void refreshValues(Node &root, const Workbook &workbook);
/// Whether the cells say something else than the chart remembers: others may have changed them.
bool hasOtherValues(const Node &root, const Workbook &workbook);
/// Types over the cells that these data of a series come from, and whatever shows them follows. More values take more
/// cells. False when the data lie in no cells, or others are in the way.
bool writeCells(Node &root, const Node &series, const char *data, Workbook &book, const std::vector<Cell> &cells);
/// Puts other texts in the place of the names of series and categories, and of all words in the sheets. Answers how many became
/// others.
int renameData(Node &root, Workbook *book, const std::function<QString(const QString &)> &newName);
/// Cells for a chart that has none: filled from what it remembers, and named by its series from now on.
Workbook makeWorkbook(Node &root);
/// One more series without data; of the last group unless another is given.
Node *addSeries(Node &root, Node *group = nullptr);
/// Before setSource, when rows or columns were put in before a place, or taken out from there on (count below 0): looks,
/// kinds and labels go with the series, or points, that they belong to.
void shiftSeries(Node &root, int at, int count);
void shiftPoints(Node &root, int at, int count);
/// The same when two lines of cells change places.
void exchangeSeries(Node &root, int one, int other);
void exchangePoints(Node &root, int one, int other);
/// The same for the cells that names, categories and values come from. What lost all its cells goes.
void shiftCells(Node &root, const QString &sheet, int at, int count, bool rows);
/// After lines were put in, taken out or shown again: looks and labels of points go with their cells. Count 0: none moved.
void keepLooks(const Node &before, const Workbook &old, Node &root, const Workbook &now, const QString &sheet, int at, int count, bool rows);
/// Whether setSource would give each series the cells that it has: others leave lines out, or have them in an order of their own.
bool takesEachLine(const Node &root, const Workbook &workbook, const Range &range, bool inColumns, LabelCounts counts);
/// One more series from that column, or row, with the names and categories of the last one.
void addLine(Node &root, const Workbook &workbook, int line, bool inColumns);
/// Gives it empty cells behind those of the others, under its name. False when the others lie in no cells, or there is no room.
bool putInCells(Node &root, Node &series, Workbook &book, const QString &name);
/// Scattered points call their places and amounts otherwise than all others do categories and values.
void settleData(Node &series, const QByteArray &group);
/// As many values or categories as it has, whichever is more.
int pointCount(const Node &series);
/// Slices, and bars of many colours, that came since: they look like the others in the next colours.
void colorNewPoints(const Node &before, Node &root, const drawing::SchemeColorInterpreter &theme = {});
/// What people wrote at points whose cells they deleted: nobody sees it, but files would tell it.
void dropLostLabels(const Node &before, Node &root);
/// Old charts leave out what is off. Other programs take silence for a yes in all but old documents.
void sayWhatIsOff(Node &root);
/// The same silence where it means a yes. False when nothing was left out.
bool sayWhatIsOn(Node &root);
void removeSeries(Node &root, int index);
/// Stock charts need three or four series: with others they become lines. Call it when all series are in place.
void settleSeries(Node &root);

/// Values of an element like c:val or c:cat, with the formula that leads to them; an empty one for values of its own.
void setNumbers(Node &data, const std::vector<double> &values, const QString &formula = {}, const QString &format = {});
void setTexts(Node &data, const QStringList &texts, const QString &formula = {});

// --- Elements
enum AxisKind { CategoryAxis = 1, ValueAxis = 2, SeriesAxis = 3 };
/// Null when there is none. Scattered points have two value axes; the horizontal one stands for the categories.
Node *axisOf(const Node &root, AxisKind kind, bool secondary = false);
Node *findAxis(const Node &root, int64_t id);
/// On dates, categories lie as far apart as their days.
void setDateAxis(Node &root, Node &axis, bool dates);
/// The axes may be absent only for pies. A second one comes back opposite the first.
void setAxisShown(Node &root, AxisKind kind, bool secondary, bool shown);
/// name: "c:majorGridlines" or "c:minorGridlines". Those that are switched off keep their look.
void setGridlinesShown(Node &axis, const char *name, bool shown);
/// name: "c:majorTickMark" or "c:minorTickMark"; form: as files name it.
void setTicks(Node &axis, const char *name, const char *form);
/// A null text removes the title, an empty one makes the usual one.
void setTitle(Node &owner, const QString &text);
/// A paragraph of a title or label runs as its words are read.
void followReading(Node &paragraph, const QString &line);
/// Of titles and labels, in place of what they said.
void setWords(Node &element, const QString &text);
/// Cells that the labels of a series take words from; an empty range: none.
void setLabelCells(Node &series, const Workbook &workbook, const Range &cells);
/// All its labels say these words and nothing else. A series that had them for its values goes.
void labelWithCells(Node &root, int series, const Workbook &workbook, const Range &cells);
/// side: one of "trbl"; 0: none.
void setLegend(Node &root, char side, bool overlay = false);
/// position as files name it; empty: the usual place; "none" takes the labels away.
void setLabels(Node &root, int series, const QByteArray &position);
/// The same for one point. A label that comes back says what the others do, or its value.
void setLabel(Node &root, int series, int point, const QByteArray &position);
/// Other programs break 27.5 beside a pie into two lines unless files forbid it. Names may be broken.
void followLabelWords(const Node &before, Node &root);
/// Of the box around them, as files name shapes: "wedgeRectCallout". Rectangles need none.
void setLabelForm(Node &labels, const QByteArray &shape);
/// Of a single label, in shares of the chart.
void setLabelSize(Node &label, const QSizeF &shares);
void setDataTableShown(Node &root, bool shown, bool withKeys);
/// type as files name it; empty removes all.
Node *addTrendline(Node &root, int series, const QByteArray &type);
/// Another kind for a series; below 0 for all that have one, or else the first. Answers them.
std::vector<Node *> setTrendlines(Node &root, int series, const QByteArray &type);
/// Upright ones alone; an empty kind removes all.
void setErrorBars(Node &root, int series, const QByteArray &kind, double value);
Node *findErrorBars(const Node &series, bool alongX);
/// In the place of those with the same direction. Null when this kind of chart has none.
Node *addErrorBars(Node &root, Node &series, bool alongX, const QByteArray &kind, double value);

// --- Looks
void setFill(Node &element, const QByteArray &markup); ///< an element, or empty for the automatic one
void setLine(Node &element, const QByteArray &markup);
void setEffects(Node &element, const QByteArray &markup);
void setBody(Node &element, const QByteArray &markup); ///< raised edges, material
void setSpace(Node &element, const QByteArray &markup); ///< camera and light
/// The same for what holds its fill itself, such as the format of a run.
void setFillIn(Node &owner, const QByteArray &markup);
/// Formats for all words of an element: the run properties that count for them.
std::vector<Node *> runFormats(Node &element);

constexpr int StyleCount = 8, PaletteCount = 17;
/// What is drawn how; colours stay. From 1.
void applyStyle(Node &root, int style);
/// Colours of the theme for all series and points. From 1.
void applyPalette(Node &root, int palette);
/// The colour of one of several series: an element.
QByteArray paletteColor(int palette, int index, int count);
/// Kind, looks and arrangement of another chart; data and own titles stay.
void applyTemplate(Node &root, const Node &other);

}
