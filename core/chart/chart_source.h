#pragma once
// What a chart shows, as its markup tells it: all that painting and the people who ask about a chart need.
#include "core/markup/xml_reader.h"

#include <QStringList>

#include <cmath>
#include <limits>
#include <map>
#include <set>
#include <vector>

namespace chart {

constexpr double Missing = std::numeric_limits<double>::quiet_NaN();

/// How text looks. What isn't said comes from the element around it.
struct TextLook {
    int size = 0; ///< hundredths of a point
    int bold = -1, italic = -1;
    int rotation = 0; ///< sixtieth thousandths of a degree
    bool isTurned = false; ///< somebody chose the rotation, be it none
    QByteArray fill, latin; ///< elements
    // What few words have.
    QByteArray asian, line, effects, highlight; ///< elements
    QByteArray underline, strike, capitals, spacing, baseline; ///< as files spell them
    QStringList themeFonts; ///< names of the theme's fonts for texts and titles, for whoever measures words

    TextLook over(const TextLook &outer) const;
};

/// Fill and line as elements, empty where nothing is said.
struct Look {
    QByteArray fill, line, effects;
    QByteArray body; ///< raised edges and their light
    bool isEmpty() const { return fill.isEmpty() && line.isEmpty() && effects.isEmpty() && body.isEmpty(); }
};

/// Drop lines, high-low lines and the like.
struct ExtraLines {
    bool present = false;
    Look look;
};

/// The sign of a point. What isn't said is as in the series, or automatic.
struct Marker {
    QByteArray form; ///< "none", "circle" ...
    int size = 0; ///< points
    Look look;
    bool isEmpty() const { return form.isEmpty() && !size && look.isEmpty(); }
};

/// How a picture fills a bar.
struct PictureOptions {
    enum Form { Stretch, Stack, StackUnits } form = Stretch;
    double unit = 1; ///< as much of the value axis does one picture stand for
};

struct Trendline {
    QByteArray type = "linear";
    QString name;
    int order = 2, period = 2;
    double forward = 0, backward = 0, intercept = Missing;
    bool showsEquation = false, showsRSquared = false;
    Look look;
    TextLook text; ///< of the label with the equation
    QString format; ///< of its numbers; empty: as short as they can be
    Look labelLook;
    QByteArray paragraphs; ///< somebody's own words in place of the equation
    double dx = 0, dy = 0; ///< how far the label was moved from its place, in shares of the chart
};

struct ErrorBars {
    bool alongX = false, hasCaps = true;
    QByteArray side = "both"; ///< "plus", "minus"
    QByteArray kind = "fixedVal"; ///< "percentage", "stdDev", "stdErr", "cust"
    double value = 1;
    std::vector<double> plus, minus;
    Look look;
};

struct DataTable {
    bool present = false, horizontal = false, vertical = false, outline = false, keys = false;
    TextLook text;
    Look look;
};

/// Formulas that name cells; empty for values of the chart's own.
struct Formulas {
    QString name, categories, values, sizes;
};

struct Label {
    bool value = false, category = false, series = false, percent = false, bubble = false, deleted = false;
    bool cell = false; ///< words of their own from other cells
    bool key = false; ///< the sign of the series stands before them
    QString separator, format;
    QByteArray position; ///< "outEnd", "ctr", "b" ...
    QByteArray placeOr(const char *usual) const { return position.isEmpty() ? usual : position; }
    QByteArray paragraphs; ///< somebody's own words
    QByteArray form; ///< the shape of its box; empty: a rectangle
    TextLook text;
    Look look;
    double dx = 0, dy = 0; ///< how far it was moved from its place, in shares of the chart
    double width = 0, height = 0; ///< of its box, in such shares; 0: as its words need it
    bool leaders = false; ///< lines lead to moved labels
    Look leaderLook;
    bool any() const { return !deleted && (value || category || series || percent || bubble || cell || !paragraphs.isEmpty()); }
};

struct Point {
    Look look;
    int explosion = 0;
    Marker marker;
    int inverts = -1; ///< 1, 0, or as the series
};

constexpr int MostSeriesNumber = 1 << 20; ///< no program goes further

struct Series {
    int index = 0, order = 0;
    Formulas from;
    QString name;
    /// Those without a name are counted.
    QString shownName() const;
    std::vector<double> values, x, sizes;
    QStringList categories;
    std::vector<QStringList> outerLevels; ///< groups of categories; a group's name stands at its first member
    QString format; ///< of the values
    std::map<int, QString> pointFormats; ///< of those that have another one
    const QString &formatAt(int point) const;
    QString categoryFormat; ///< of x, and when categories are numbers or dates
    Look look;
    std::map<int, Point> points;
    Marker marker;
    bool inverts = false; ///< bars below zero have another fill
    QByteArray invertedFill;
    QStringList cellLabels;
    QByteArray solid; ///< what its bars are in space: "cylinder", "cone", "coneToMax", "pyramid", "pyramidToMax"; else boxes
    PictureOptions pictures;
    bool smooth = false;
    bool bulges = false; ///< its bubbles are balls
    int explosion = 0;
    Label labels;
    std::map<int, Label> pointLabels;
    const Label &labelAt(int point) const;
    std::vector<Trendline> trendlines;
    std::vector<ErrorBars> errorBars;
};

struct Group {
    enum Kind { None, Bars, Lines, Areas, Pie, Scatter, Bubbles, Radar, Stock } kind = None;
    bool horizontal = false, stacked = false, percent = false, varied = false, markers = false, filled = false;
    bool deep = false; ///< with sides
    bool spanned = false, wires = false; ///< a sheet over all series, or only its threads
    std::map<int, Look> steps; ///< of a sheet: the looks of its steps of values, from the lowest
    bool oneBehindOther = false; ///< the first series stands in front, unless they are piled up
    char second = 0; ///< of a pie with a second plot for small slices: 'p' a pie, 'b' a bar
    QByteArray split = "auto"; ///< what lies in it: "pos", "val", "percent", "cust"
    double splitAt = Missing;
    std::vector<int> splitPoints;
    int secondSize = 75;
    int gapDepth = 150;
    int gap = 150, overlap = 0, hole = 0, firstAngle = 0, bubbleScale = 100;
    bool sizeIsWidth = false;
    ExtraLines dropLines, highLowLines, seriesLines, upBars, downBars;
    int upDownGap = 150;
    std::vector<Series> series;
    std::vector<int64_t> axes;
    int number = 0; ///< among all groups of the file, with empty ones

    /// Whether each bar or slice has a colour of its own.
    bool variesByPoint() const { return varied && (series.size() == 1 || kind == Pie); }
};

/// The points in the second plot of a pie that has one.
std::set<int> secondPoints(const Group &group);

struct Title {
    bool present = false, overlay = false;
    QByteArray paragraphs; ///< empty: automatic words
    TextLook text;
    Look look;
    double x = Missing, y = Missing; ///< shares of the chart
};

/// In which an axis of dates counts.
enum class TimeUnit { Days, Months, Years };

struct Axis {
    int64_t id = 0, crossed = 0;
    bool isValue = false, isDate = false, deleted = false, reversed = false, betweenTicks = true;
    char side = 'b'; ///< b, l, r, t
    double min = Missing, max = Missing, major = Missing, logBase = 0;
    TimeUnit baseUnit = TimeUnit::Days, majorUnit = TimeUnit::Days, minorUnit = TimeUnit::Days; ///< of dates
    double crossesAt = Missing; ///< on the crossed axis
    QByteArray crosses = "autoZero";
    QByteArray labels = "nextTo", ticks = "out";
    int labelSkip = 0, tickSkip = 1;
    int labelOffset = 100; ///< how far categories stand from it, in per cent of the usual way
    QString format;
    bool sourceFormat = true;
    bool gridlines = false, minorGridlines = false;
    double minor = Missing;
    double displayUnit = 1; ///< labels show values divided by it
    Title unitLabel; ///< tells that unit
    QByteArray unitName; ///< as files call it; empty: a number of somebody's own
    QByteArray minorTicks = "none";
    Look gridLook, minorGridLook, look;
    TextLook text;
    Title title;
};

struct Legend {
    bool present = false, overlay = false;
    char side = 'r';
    TextLook text;
    Look look;
    std::vector<int> hidden; ///< entries, counted as they stand
    std::map<int, TextLook> texts; ///< of single entries
    double x = Missing, y = Missing; ///< shares of the chart
    double width = 0, height = 0; ///< also; 0: as much as the names need
};

struct Source {
    int style = 2;
    bool titleDeleted = false, hasRoundCorners = false;
    Title title;
    Legend legend;
    DataTable table;
    std::vector<Group> groups;
    std::vector<Axis> axes;
    Look look, plotLook;
    TextLook text;
    /// Of the plot area, as shares of the chart; inner: without the words at the axes.
    double x = Missing, y = Missing, width = Missing, height = Missing;
    bool inner = false;
    bool blanksAreZero = false, blanksAreBridged = false;
    int turn = 20, tilt = 15; ///< degrees, of charts with sides
    int depth = 100; ///< of their floor, in per cent
    bool isNumbered = true; ///< each series has a number of its own
};

/// How an axis writes its numbers when one more series stands on it: as its first one does,
/// unless those are percents and this one lies far beyond them.
QString sharedFormat(const QString &known, const QString &format, const std::vector<double> &values);

/// On a:rPr and its kind.
TextLook readRunLook(xml::Reader &xml);
/// The words without their looks.
QString plainText(const QByteArray &paragraphs);

/// An empty source for something that is no chart.
Source read(const QByteArray &part);

}
