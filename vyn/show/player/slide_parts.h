#pragma once
#include "vyn/animation/timing/time_line.h"
#include "vyn/show/player/film_frame.h"

#include <map>
#include <vector>

class SlideImgGenerator;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}

/// A video or sound that lies in a part of its own, so that shapes stay above it while it plays.
struct MediumPlace {
    unsigned shape = 0; ///< its number; 0: the part is no medium
    QTransform place {}; ///< from the unit square to pixels of the part
    FilmFrame frame {}; ///< of a video
    QImage picture {}; ///< that it shows now; null: the one that lies on the slide
};

/// What the words of a shape say of the time when they are painted.
enum class TimeTold { Nothing, Minutes, Seconds };
TimeTold timeToldBy(const drawing::AbstractShape *shape);

/// Videos that came from an online library have the form of their cover until somebody looked into them.
bool NeedFitCloudResVideoRenderSize(drawing::AbstractShape *shape);
/// render: as much of it as pictures of that form can take. False when one of both is empty.
bool FitCloudResVideoRenderSize(const QSize &video, QSize *render);

/// A number that counts up. The first of its letters shows it meanwhile, the others nothing.
struct CountedNumber {
    QString text {}; ///< what it is in the end; null: no letter of a number
    QString family {};
    bool isBold = false, isItalic = false;
    QRectF place {}; ///< in parts of the slide; null behind the first letter
};

/// A picture of some of the things on a slide.
struct SlidePart {
    QImage image;
    QPointF place; ///< of its corner on the slide, in units of the painter
    int object = -1; ///< -1 for what stays as it is
    /// What can have a colour of its own. Tables, charts and pictures keep theirs: Unfillable.
    /// Fills and lines that aren't there show only while the object gets some.
    enum Layer { Whole, Line, Text, Unfillable, MissingFill, MissingLine };
    Layer layer = Whole;
    QRectF text {}; ///< where it lies, in parts of the slide; null when that is the place of the object
    double lineHeight = 0; ///< of text, in parts of the slide's height
    MediumPlace medium {};
    std::vector<unsigned> movingPictures {}; ///< in it, and clocks that show seconds; by numbers as media have them
    CountedNumber number {};
    /// What makes the faces of cubes and the like lighter and darker, in any colour. Null when it has no such faces.
    QImage shades {};
};

/// Of one part: no more memory than this for what reaches far beyond the slide, or than eight slides take.
constexpr double MostPartPixels = 16e6;
/// Of all parts of a slide together, two gigabytes; tests have less. What moves beyond that stays in its place.
extern double mostPixelsOfParts;

/// Paints a slide in parts, the lowest first: each object alone, and between them what belongs to none.
/// places: out, where the objects lie, as parts of the slide. only: the objects that are wanted; empty: everything.
std::vector<SlidePart> takeSlideApart(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio,
    const std::vector<AnimatedObject> &objects, std::vector<QRectF> *places, const std::vector<bool> &only = {});

/// What moving pictures show at a moment, by their numbers. Clocks ignore theirs.
using PictureFrames = std::map<unsigned, QImage>;
/// The part that holds them, as takeSlideApart makes it, with those frames. Null when the slide doesn't have it any more.
QImage paintMovingPart(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio,
    const std::vector<AnimatedObject> &objects, const PictureFrames &frames);
