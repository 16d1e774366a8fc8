#pragma once
#include "vyn/animation/timing/formula.h"
#include "vyn/animation/timing/sounds.h"

#include <QColor>
#include <QPainterPath>
#include <QPointF>

#include <functional>
#include <limits>
#include <memory>
#include <vector>

class KEzuOperation;
struct ISlideBase;
struct MarkupElement;
namespace zav {
class RawParts;
}

/// What moves on a slide: a shape, some of its paragraphs, or the shape without its text.
struct AnimatedObject {
    unsigned shape = 0; ///< its id, which only that page knows
    int pagesAbove = 0; ///< where the shape lies: 0 on the slide, 1 on its layout, 2 on the master
    int firstParagraph = -1, lastParagraph = -1; ///< -1: the whole shape
    bool isBackground = false; ///< the shape without its text, or a chart without its series
    /// Of a chart: what comes by itself. Only a series: all of its points; only a point: that of all series.
    struct ChartPart {
        int series = -1, point = -1;
        bool isAny() const { return series >= 0 || point >= 0; }
        bool has(int ownSeries, int ownPoint) const
        {
            // A line has all points of its series; it comes with the first.
            return ownSeries >= 0 && (series < 0 || series == ownSeries) && (point < 0 || point == qMax(ownPoint, 0));
        }
        friend bool operator==(const ChartPart &a, const ChartPart &b) { return a.series == b.series && a.point == b.point; }
    };
    ChartPart chart {};
    int inside = -1; ///< the object of the whole shape, which moves this along
    bool isHiddenAtFirst = false;
    bool isRecolored = false; ///< now or then
    bool isFilled = false, isOutlined = false; ///< now or then, also where it has no fill or line of its own

    /// Letters or words that move one after the other are objects of their own.
    int whole = -1; ///< of a piece: the object that it belongs to
    int start = 0, length = 0; ///< of a piece: its characters in the text of the shape
    int letter = 0, word = 0; ///< of a piece: which one of the object it is
    int firstPiece = -1, pieces = 0; ///< of an object that is taken apart
    bool counts = false; ///< its numbers count up

    bool isWhole() const { return firstParagraph < 0 && !isBackground && !chart.isAny(); }
    bool isOfShape(unsigned id, int above) const { return shape == id && pagesAbove == above; }
};

/// How an object looks at one moment, against how it lies on the slide.
struct ObjectLook {
    /// Only a part is shown: what a slide transition has brought at some moment, or the rest.
    struct Mask {
        int effect = 0; ///< 0: all of it
        double progress = 1;
        bool isRest = false;
    };
    /// A colour that takes the place of its own.
    struct Tint {
        QColor color {};
        double strength = 0;
        int turn = 0; ///< 1: through the hues clockwise, -1: the other way round, 0: straight
    };
    bool isVisible = true;
    bool isBlinking = false; ///< hidden only for a moment: clicks still reach it
    /// How much hue, saturation and lightness of its own colours change. Parts of the whole.
    struct Shade {
        double hue = 0, saturation = 0, lightness = 0;
        bool isNone() const { return hue == 0 && saturation == 0 && lightness == 0; }
    };
    Tint body, text, line;
    bool isFilled = false, isOutlined = false; ///< what has no fill or line of its own shows that colour, too
    Shade bodyShade, textShade;
    QPointF shift; ///< parts of the slide's width and height
    double scaleX = 1, scaleY = 1;
    double rotation = 0; ///< degrees, clockwise
    double shear = 0; ///< how far the top leans to the right, in parts of the height
    double textScale = 1;
    QString font {}; ///< family in the place of its own; null: its own
    bool isBold = false, isItalic = false, isUnderlined = false; ///< also of letters that aren't by themselves
    double opacity = 1;
    double counted = 1; ///< what part of its numbers has been reached
    Mask mask;
};
bool operator==(const ObjectLook &a, const ObjectLook &b);

/// Shapes of layouts and masters count for themselves, so their videos and sounds get numbers that slides don't use.
constexpr unsigned mediumNumber(unsigned shape, int pagesAbove)
{
    constexpr int Free = 30;
    return shape ? shape ^ unsigned(pagesAbove) << Free : 0;
}

/// Something that happens at one moment of a step.
struct SlideCue {
    double time; ///< milliseconds
    KEzuSoundEffect sound {};
    unsigned shape = 0; ///< the number of the video or sound that does something
    QString command {}; ///< such as "playFrom(0.0)"
};

/// How a video or sound on the slide is played.
struct MediaUse {
    unsigned shape = 0;
    int slides = 1; ///< how many it goes on for
    bool loops = false;
    double volume = 0.8;
    bool isHidden = false; ///< while it doesn't play
    bool isMuted = false, rewinds = false;
    bool fillsScreen = false; ///< a video, while it plays
};

/// One step that was begun, and how many milliseconds ago.
struct PlayedStep {
    int sequence = 0; ///< 0 is that of the slide; others begin with a click on a shape
    int step = 0;
    double time = 0;
    /// Its own time when the next step of its sequence began: what ends by itself is over then, what goes on until the next
    /// click stops, and only what is endless goes on.
    double followedAt = std::numeric_limits<double>::infinity();
};

/// The animations of a slide, as they stand in its file, after those of its master and layout. Each click plays a step.
class SlideTimeLine {
public:
    struct Node; ///< of time_line_nodes.h

    /// Without any steps when the slide has no animations.
    explicit SlideTimeLine(ISlideBase *slide);
    /// Of animations that the slide doesn't have yet.
    SlideTimeLine(ISlideBase *slide, const KEzuOperation &timing);
    ~SlideTimeLine();
    SlideTimeLine(SlideTimeLine &&) noexcept;

    const std::vector<AnimatedObject> &objects() const { return m_objects; }
    int stepCount(int sequence = 0) const;
    bool has(int sequence, int step) const;
    /// The first step begins with the slide.
    bool beginsByItself() const { return m_beginsByItself; }
    /// Milliseconds; infinite when something goes on until the slide ends.
    double duration(int sequence, int step) const;
    /// Milliseconds until all is over that ends by itself.
    double settledAfter(int sequence, int step) const;
    /// When each step begins, and the end, on a slide that has so much time and nobody who clicks: they share it.
    std::vector<double> spreadOver(double time) const;
    /// Something changes yet.
    bool isMoving(const std::vector<PlayedStep> &played) const;
    /// Something changes that ends by itself; a slide waits for it before it gives way to the next one.
    bool isBusy(const std::vector<PlayedStep> &played) const;
    /// The sequence that a click on the shape plays; -1 for none.
    int sequenceOfShape(unsigned shape) const;
    /// That begins when the video or sound reaches its bookmark; -1 for none.
    int sequenceOfBookmark(unsigned medium, const QString &bookmark) const;
    /// It may begin again, milliseconds after it began.
    bool mayRestart(int sequence, int step, double after) const;
    std::vector<SlideCue> cues(int sequence, int step) const;
    MediaUse mediaUse(unsigned shape) const;

    /// How each object looks after these steps, which stand in the order in which they began.
    /// places: where the objects lie, as parts of the slide.
    std::vector<ObjectLook> looks(const std::vector<PlayedStep> &played, const std::vector<QRectF> &places) const;
    /// The same after each of them, one by one. All but the last are over when the next one begins.
    void eachLook(const std::vector<PlayedStep> &played, const std::vector<QRectF> &places, const std::function<void(const std::vector<ObjectLook> &)> &see) const;
    /// What lies at a place within a shape goes where the shape goes.
    void moveAlong(ObjectLook *look, const QRectF &place, const ObjectLook &shape, const QRectF &around) const;

private:
    friend class TimingReader;
    std::vector<ObjectLook> looksAtFirst() const;
    std::vector<ObjectLook> movedAlong(const std::vector<ObjectLook> &looks, const std::vector<QRectF> &places) const;
    friend class StepPlayer;
    friend void readTimeLine(SlideTimeLine *, const MarkupElement &, const zav::RawParts &, ISlideBase *, int);
    struct Sequence;
    void readPageAbove(ISlideBase *page, int pagesAbove);
    void appendSteps(Sequence sequence, bool beginsByItself);

    std::vector<AnimatedObject> m_objects;
    std::vector<Sequence> m_sequences;
    std::vector<MediaUse> m_media;
    bool m_beginsByItself = false;
    double m_aspect = 1; ///< width of the slide by its height
    const double m_longestWait; ///< of the slide's own effects
};
