#pragma once
// How SlideTimeLine keeps what a file says.
#include "vyn/animation/model/motion_path.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/animation/timing/time_line.h"

#include <functional>

/// A span of time with what happens in it. Milliseconds, from the begin of the node above.
struct SlideTimeLine::Node {
    enum Kind { Group, Visibility, Value, Filter, Motion, Rotation, Scale, Color, Sound, Command };
    /// What stays behind an effect comes when it is over, or with the next click.
    enum Begin { WithParent, AfterParent, WithNextStep };
    enum Property { X, Y, Width, Height, Angle, Opacity, Shown, Shear, BodyColor, TextColor, LineColor, AllColors, Filled, Outlined, FontSize, Font, Bold,
        Italic, Underline, Number, OtherProperty };
    struct Key {
        double time; ///< 0 to 1
        AnimationFormula value, formula; ///< the formula counts with the value
    };

    Kind kind = Group;
    Begin begin = WithParent;
    double delay = 0, length = -1, repeats = 1;
    double accelerates = 0, decelerates = 0; ///< parts of the length
    bool reverses = false, holds = false;
    bool endsWithNext = false; ///< it goes on until the next click
    double endsAfter = std::numeric_limits<double>::infinity(); ///< whatever it would do yet
    double speed = 1; ///< below 0: backwards
    enum Restart { Always, WhenNotActive, Never };
    Restart restart = Always; ///< when the click that begins it comes again
    double once = 0, whole = 0; ///< how long it takes, and with all repetitions

    /// Its text begins piece by piece.
    int unit = 0; ///< KEzuEffect::TextUnit
    double interval = 0; ///< milliseconds
    int units = 0;
    bool runsBackwards = false;

    int object = -1;
    Property property = OtherProperty;
    std::vector<Key> keys;
    bool isStepwise = false;
    bool isChange = false; ///< the last key is added to what there is
    std::vector<std::pair<double, double>> pace; ///< how far it is at what part of its time
    bool isOut = false; ///< a filter that takes away
    ObjectLook::Mask filter { TransitionEffect::FadeSmoothly, 0, false };
    MeasuredPath path;
    QString font;
    QColor color;
    int colorTurn = 0; ///< as ObjectLook::Tint has it
    ObjectLook::Shade shade;
    QPointF from, to;
    bool isFromPresent = false; ///< from how large it is by now
    KEzuSoundEffect sound;
    QString command; ///< for a video or sound
    unsigned shape = 0;
    std::vector<Node> children;
};

struct SlideTimeLine::Sequence {
    unsigned trigger = 0; ///< shape; 0 for the slide's own
    QString bookmark {}; ///< of that video or sound; null: a click on it
    std::vector<Node> steps;
};

/// Pieces of a text as animations take it apart: where the letter or word begins, and its length.
using TextPieces = std::function<std::vector<std::pair<int, int>>(const AnimatedObject &object, int unit)>;
/// Reads the text from the slide.
TextPieces textPiecesOf(ISlideBase *slide);

/// Adds what the markup of a slide's timing says to the line. parts: what it refers to; the slide may be null.
/// pagesAbove: as AnimatedObject has it.
void readTimeLine(
    SlideTimeLine *line, const MarkupElement &markup, const zav::RawParts &parts, ISlideBase *slide, int pagesAbove = 0);
