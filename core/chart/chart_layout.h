#pragma once
// Where the elements of a chart lie. Points; nothing here paints.
#include "core/chart/date_scale.h"

#include <algorithm>
#include <limits>
#include <QRectF>

struct TxCharFormat;

namespace chart {

/// As character formats number them. The words themselves have no language: it is the user's.
void writeInCapitals(TxCharFormat &format, int capitals);
double textWidth(const QString &text, const TextLook &look);
double lineHeight(const TextLook &look);
/// With line breaks where words don't fit side by side.
QString brokenInto(double width, const QString &text, const TextLook &look);

constexpr double LargestBubble = 0.1375; ///< its radius, in shares of the plot's shorter side
constexpr double TickLength = 4; ///< of the larger marks at an axis

struct Scale {
    double min = 0, max = 1, step = 1;
    bool log = false, reversed = false;
    /// 0 at the axis' begin, 1 at its end.
    double share(double value) const;
    /// The same, and further on for values beyond the ends.
    double openShare(double value) const;
    /// The values that have a mark.
    std::vector<double> marks() const;
};

/// The coordinates of one group of series.
struct GroupSpace {
    QRectF plot;
    bool horizontal = false, backwards = false, betweenTicks = true;
    int categories = 0;
    Scale value;
    Scale along; ///< of groups without categories
    double base = 0; ///< where bars and areas begin
    std::vector<double> totals; ///< of each category, for shares of it
    std::vector<double> dates; ///< middles of categories that lie as far apart as their days; else empty
    double dateSlot = 0; ///< the room of the shortest time between two of them
    DateScale days; ///< that these lie on
    QString format, alongFormat;

    /// Shares of the category axis.
    double middle(int category) const;
    /// Days before the axis' begin and after its end have no place.
    bool shows(int category) const;
    /// The room of one category.
    double slot() const { return dates.empty() ? 1.0 / std::max(1, categories) : dateSlot; }
    double reversed(double share) const { return backwards ? 1 - share : share; }
    QPointF at(double share, double value) const { return pointAt(share, this->value.share(value)); }
    /// From shares of both axes, which may lie beyond their ends.
    QPointF pointAt(double share, double height) const;
};

/// From where to where error bars reach, for each value. Missing values have none.
std::vector<std::pair<double, double>> spansOf(const ErrorBars &bars, const std::vector<double> &values);

struct AxisLabel {
    QRectF box;
    QString words;
    char align; ///< l, c, r
    int rotation;
    bool wraps = false;
};

struct AxisPlace {
    const Axis *axis = nullptr;
    bool vertical = false, far = false;
    double at = 0; ///< x of a vertical axis, else y
    std::vector<double> ticks, minorTicks; ///< shares of its length
    Scale dates { 0, 0, 1 }; ///< first and last day, and the days between two marks; empty for other axes
    std::vector<AxisLabel> labels;
    std::vector<QPointF> separators; ///< of groups of categories: share of the length, and how far it goes out
    QRectF title;
    int titleRotation = 0;
    QRectF unit; ///< the label of the display unit; null without one
    int unitRotation = 0;
};

struct LegendEntry {
    const Group *group;
    const Series *series;
    int point; ///< -1: the series as a whole
    int trendline; ///< of the series; -1: the entry names no such line
    int number; ///< by which files know it
    QString words;
    QRectF box;
    double keyWidth;
    int step = -1; ///< of a surface's values, from the lowest; then it names no series
};

/// All that the legend can name, without places.
std::vector<LegendEntry> legendEntries(const Source &source);

class Layout {
public:
    Layout(const Source &source, const QRectF &chart, const QStringList &themeFonts = {});

    const QRectF &chart() const { return m_chart; }
    const QRectF &plot() const { return m_plot; }
    /// The author said where the values are drawn.
    bool hasOwnPlace() const;
    const Axis *valueAxis(const Group &group) const;
    /// The way from the front to the back wall; null for flat charts.
    const QPointF &depth() const { return m_depth; }
    /// How many series stand one behind the other.
    int rows() const;
    const QRectF &title() const { return m_title; } ///< null without one
    const QString &titleWords() const { return m_titleWords; }
    const TextLook &titleText() const { return m_titleText; }
    const std::vector<AxisPlace> &axes() const { return m_axes; }
    const std::vector<LegendEntry> &legend() const { return m_legend; }
    /// Beside the entry's sign.
    QRectF wordsOf(const LegendEntry &entry) const;
    TextLook entryText(const LegendEntry &entry) const;
    /// Around its entries, or as large as somebody made it; null without any.
    QRectF legendFrame() const;
    /// What all words look like that don't say it.
    const TextLook &text() const { return m_text; }
    TextLook axisTitleText(const Axis &axis) const;
    static QString defaultAxisTitle();
    /// "Thousands", or the number of somebody's own unit.
    static QString unitWords(const Axis &axis);

    /// Below the plot, with the names of the series to its left; null without one.
    const QRectF &table() const { return m_table; }
    double tableRow() const; ///< height of a row
    int categories() const { return categoryCount(); }

    QString category(int index) const;
    GroupSpace space(const Group &group) const;
    /// In a radar chart.
    QPointF spoke(const GroupSpace &space, int category, double value) const;

private:
    const Axis *alongAxis(const Group &group) const;
    int categoryCount() const;
    Scale scaleOf(const Axis *axis, bool isAlong) const;
    double lengthOf(const Axis *axis) const;
    void placeTitle();
    void placeLegend();
    void placeEntries();
    /// To where somebody put it; false where nobody did.
    bool moveLegend();
    double entryGap() const;
    /// Into the box that somebody gave them.
    void arrangeEntries();
    /// A surface's legend names the steps of its values.
    std::vector<LegendEntry> stepEntries(const Group &group);
    void labelSeries(AxisPlace &place, const Group &group, double *depth) const;
    void placePlot();
    void placeDepth();
    bool hasTable() const;
    double tableHead() const; ///< width of the names
    double tableHeight() const;
    /// Answers how much room the axes need around the plot.
    QMarginsF placeAxes();
    void readDays();
    /// On an axis that ends before that category's day, or begins later.
    bool isBeyond(const Axis *along, size_t category) const;
    void placeDates(GroupSpace &space, const Axis &along) const;
    /// Nobody chose other marks, and each day has a name of its own.
    bool namesEachDay(const Axis &axis, int days) const;
    /// One label each round time, where not each day has room for its own.
    void labelDates(AxisPlace &place, const GroupSpace &space, double *depth) const;
    void labelCategories(AxisPlace &place, const GroupSpace &space, double *depth) const;
    void labelGroups(AxisPlace &place, const GroupSpace &space, double *depth) const;
    void labelValues(AxisPlace &place, const Scale &scale, const QString &format, double *depth) const;

    const Source &m_source;
    const QRectF m_chart;
    QRectF m_free, m_plot, m_title, m_table;
    QRectF m_legendBox; ///< null when it is as large as its entries
    QPointF m_depth;
    std::vector<double> m_days; ///< of the categories; empty when words name them
    double m_valueStep = 0; ///< that the legend has told already
    double m_widthForNames = std::numeric_limits<double>::max(); ///< the widest plot for which names below it are arranged
    QString m_titleWords;
    TextLook m_text, m_titleText;
    std::vector<AxisPlace> m_axes;
    std::vector<LegendEntry> m_legend;
};

}
