#pragma once
// What is seen of a chart: forms and words with their looks, each with the element that it belongs to.
#include "core/chart/chart_source.h"
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/theme.h"

#include <QPainterPath>

#include <functional>
#include <set>

struct IKDrawingDataMgr;
namespace opc {
class Package;
}

namespace chart {

enum class Part : char {
    None, ChartArea, PlotArea, Title, Legend, LegendEntry, Axis, AxisTitle, Gridlines, MinorGridlines, Series, Labels,
    Trendline, ErrorBars, DropLines, HighLowLines, SeriesLines, UpBars, DownBars, DataTable, Marker, DisplayUnitLabel,
    TrendlineLabel, LeaderLines,
};

/// Names an element of a chart.
struct PartRef {
    Part part = Part::None;
    int series = -1; ///< its index as files count it, which stays when series are moved
    int point = -1; ///< of a series or its labels; the number of a trend line; of error bars the direction, 0 upright, 1 along x; -1: all
    int64_t axis = 0; ///< its id
    int group = -1; ///< of drop lines, up bars and their kind: the number of their group of series; of legend entries: the trend line

    friend bool operator==(const PartRef &a, const PartRef &b)
    {
        return a.part == b.part && a.series == b.series && a.point == b.point && a.axis == b.axis && a.group == b.group;
    }
    friend bool operator!=(const PartRef &a, const PartRef &b) { return !(a == b); }
};

/// What an element is a single one of: a point of its series, an entry of the legend.
PartRef wholeOf(PartRef part);

/// The sign of a series' points when nobody chose one, as files call it.
QByteArray automaticMarker(int series);
/// Its size, in points. style: of the chart.
int usualMarkerSize(int style);

/// Twips from the chart's upper left corner, as all below.
struct SceneItem {
    QPainterPath path;
    drawing::Fill fill;
    drawing::Outline line;
    drawing::EffectList effects;
    drawing::ShapeStyle style; ///< counts where fill and line say nothing
    PartRef of;
    drawing::Shape3D body; ///< raised edges
    drawing::Scene3D space;
};

/// What few words have beside size, fill and font.
struct TextDetails {
    int underline = 0, strike = 0, capitals = 0; ///< as character formats number them
    int position = 0; ///< per cent of the size, negative below the line
    double spacing = 0; ///< twips
    QString asianFont;
    drawing::Outline line;
    drawing::EffectList effects;
    drawing::Fill highlight;
};

struct SceneText {
    struct Run {
        QString text; ///< a line break begins a new paragraph
        int size = 1000; ///< hundredths of a point
        bool bold = false, italic = false;
        drawing::Fill fill;
        QString font; ///< "+mn-lt": the theme's
        std::shared_ptr<const TextDetails> details; ///< null for most
        char align = 0; ///< of the paragraph that it begins, among the others; l, c, r
    };
    QRectF box;
    double rotation = 0; ///< degrees, around the middle
    char align = 'c', anchor = 'c'; ///< l, c, r; t, c, b
    bool wraps = false;
    std::vector<Run> runs;
    PartRef of;
    QByteArray look; ///< of words that can be typed: the run properties that count where its words say nothing
    QString whole; ///< of words that were broken to stay narrow: without these breaks
    drawing::Fill under; ///< of the bar or slice that they lie on; null where somebody chose their colour
    bool reachesOver = false; ///< its edge: no colour can be read on both sides
    QPointF aside; ///< how far it went to stand beside it, in shares of the chart: other programs don't do that
};

struct Scene {
    std::vector<SceneItem> items;
    std::vector<SceneText> texts; ///< over all items
    struct DataPoint {
        PartRef of;
        QPointF at;
    };
    std::vector<DataPoint> unmarked; ///< of lines that show no sign there
    QRectF plot; ///< without the words around it
    QRectF legend; ///< null without one
    QRectF reach; ///< what may be painted: words and a plot that were placed by hand can lie outside of the chart

    /// The topmost element at a point. `reach`: how far beside a thin line it is still found.
    PartRef at(const QPointF &point, double reach) const;
    QRectF bounds(const PartRef &element) const;
    /// All elements, the lowest first, without single points.
    std::vector<PartRef> parts() const;
    /// Those of a series or its labels.
    std::set<int> pointsOf(const PartRef &element) const;
    /// Of everything that shows a whole series or its labels; some of them where there are very many.
    std::vector<QPointF> corners(const PartRef &element) const;
};

/// Where looks find their pictures. May be empty.
struct PictureSource {
    const opc::Package *package = nullptr;
    QString part;
    IKDrawingDataMgr *pictures = nullptr;
};

/// Fill, line and effects out of their elements.
SceneItem readLook(const QByteArray &look, const PictureSource &pictures = {});

/// themeFonts: for texts and for titles.
Scene makeScene(const Source &source, const QSizeF &twips, const PictureSource &pictures = {}, const QStringList &themeFonts = {});

}
