#pragma once
// Makes the scene of a chart. For chart_scene.h alone.
#include "core/chart/chart_layout.h"
#include "core/chart/chart_scene.h"

#include <QHash>

namespace chart {

struct Solid;

class SceneBuilder {
public:
    SceneBuilder(const Source &source, const QSizeF &points, const PictureSource &pictures, const QStringList &themeFonts)
        : m_source(source)
        , m_layout(source, { 0, 0, points.width(), points.height() }, themeFonts)
        , m_pictures(pictures)
    {
    }
    Scene build();

    struct MarkedPoint {
        int index; ///< -1: stands for the series
        QPointF at;
    };

private:
    struct Paint {
        QByteArray look, style; ///< of a filled element
        QByteArray effects {};
    };
    enum Wrap { OneLine, Wraps };

    /// What is added from now on belongs to it.
    void as(const PartRef &element) { m_now = element; }
    void add(const QPainterPath &path, const QByteArray &look, const QByteArray &style = {});
    void add(const QRectF &box, const QByteArray &look, const QByteArray &style = {});
    /// Shadows of single bars would fall on their neighbours, so effects belong to all of them together: below the items
    /// from `first` on.
    void addEffects(const QPainterPath &silhouette, const Series &series, const Paint &paint, size_t first);
    void stackPictures(const Group &group, const Series &series, const GroupSpace &space, const QRectF &bar);
    void words(const QRectF &box, const QString &text, const TextLook &look, char align = 'c', char anchor = 'c', int rotation = 0,
        Wrap wrap = OneLine, const QByteArray &paragraphs = {});
    void addRuns(SceneText &text, const QByteArray &paragraphs, const TextLook &look);
    drawing::Fill fillFrom(const QByteArray &markup);
    SceneText::Run runOf(const QString &text, const TextLook &look);

    Paint fillOf(const Look &own, const Look &outer, int index, int count) const;
    /// Of one bar, slice or bubble; own: its look where that isn't the stored one.
    Paint pointPaint(const Group &group, const Series &series, int point) const;
    Paint pointPaint(const Group &group, const Series &series, int point, const Look &own) const;
    QByteArray colorOf(int index, int count) const;
    /// width: 0 for the usual one of the chart's style.
    QByteArray lineOf(const Series &series, int width = 0) const;
    /// A face that lies in the shade: the paint, and darkness over it.
    void addShaded(const QPolygonF &face, const Paint &paint, int percent);
    void addSolid(const Solid &bar, const Paint &paint);
    void addDepth(const QPolygonF &upper, const QPolygonF &lower, const QPointF &depth, const Paint &paint);
    void sheet(const Group &group, const GroupSpace &space);
    Paint stepPaint(const Group &group, int step) const;
    void key(const Group &group, const Series &series, int point, const QRectF &box, double width);
    /// under, shape: what it lies on, if anything.
    void label(const Group &, const Series &, int point, const QPointF &at, const QByteArray &place, const QPointF *edge = nullptr,
        const Paint *under = nullptr, const QPainterPath &shape = {});
    void markers(const Series &, const std::vector<MarkedPoint> &points);
    void addUnmarked(const Series &, const std::vector<MarkedPoint> &points);
    void unitLabel(const AxisPlace &place);

    void title();
    void legend();
    /// Labels of such bars that touch others go beside their bar, where there is room: 87 and 12 would read as 812.
    void freeNarrowLabels();
    void axes();
    void axis(const AxisPlace &place);
    void dataTable();
    void radarGrid(const Group &group);
    void bars(const Group &group);
    void lines(const Group &group);
    void areas(const Group &group);
    void pie(const Group &group);
    void splitPie(const Group &group);
    void ribbons(const std::vector<std::pair<const Series *, std::vector<QPolygonF>>> &lines);
    void scatter(const Group &group);
    void radar(const Group &group);
    void stock(const Group &group);
    void betweenLines(const Group &group, const GroupSpace &space);
    /// From each column of a pile to the next. bar: its width, as a share of the axis.
    void betweenPiles(const Group &group, const GroupSpace &space, double bar);
    QByteArray trendlineLook(const Series &series, const Trendline &line) const;
    void trendlines(const Series &series, const GroupSpace &space, bool hasOwnX);
    void errorBars(const Series &series, const GroupSpace &space, const std::vector<QPointF> &values, bool hasOwnX);

    struct Form {
        drawing::Fill fill;
        drawing::Outline line;
        drawing::EffectList effects;
        drawing::Shape3D body;
        drawing::Scene3D space;
        drawing::ShapeStyle style;
    };
    const Form &formOf(const QByteArray &look, const QByteArray &style);

    const Source &m_source;
    Layout m_layout;
    PictureSource m_pictures;
    Scene m_scene;
    PartRef m_now;
    struct Behind {
        QPainterPath path;
        QByteArray look;
        PartRef of;
    };
    std::vector<Behind> m_behindLabels; ///< drawn over all series
    struct LabelKey {
        const Group *group;
        int series; ///< its index: labels are laid out with copies
        int point;
        QRectF box;
        double width;
        PartRef of;
    };
    std::vector<LabelKey> m_labelKeys; ///< likewise
    struct Narrow {
        size_t text;
        QRectF bar;
        bool isFlat; ///< goes from left to right
    };
    std::vector<Narrow> m_narrow; ///< bars that are narrower than their labels
    /// Labels beside the slices of one pie go round it until they are free of each other.
    struct Rim {
        QPointF center;
        double flat = 1; ///< its height, if its width is 1
        std::vector<QRectF> taken;
    };
    Rim *m_rim = nullptr; ///< while such a label is made
    QHash<QByteArray, Form> m_forms; ///< equal looks are read once
    int m_seriesCount = 0;
};

// Parts of looks that several elements share. A line of the chart's own is completed with what it leaves open.
/// What is left of a line within the plot.
QPainterPath cutTo(const QRectF &plot, const QPainterPath &line);
extern const QByteArray kNoLine, kNoFill, kGrey;
QByteArray solid(const QByteArray &color);
QByteArray completeLine(QByteArray line, const QByteArray &color, int width);
/// Of boxes around words and areas, which show nothing unless they say it.
QByteArray frameLook(const Look &look);
QString withFormat(double value, const QString &format);

}
