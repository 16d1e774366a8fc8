#pragma once
#include "vyn/animation/model/markup_element.h"
#include "vyn/animation/model/motion_path.h"

#include <limits>
#include <memory>

inline constexpr double Endless = std::numeric_limits<double>::infinity();

/// What an effect moves: a shape, or some of its text.
struct EffectTarget {
    unsigned shape = 0; ///< its id
    int firstParagraph = -1, lastParagraph = -1; ///< -1: all of it
    bool isBackground = false; ///< the shape without its text
    /// The element that names a part of a diagram or chart; without a name for none.
    MarkupElement graphic {};

    bool isWhole() const { return firstParagraph < 0 && !isBackground && graphic.name.isEmpty(); }
    /// The id of a diagram's point; null for other targets.
    QString point() const
    {
        const MarkupElement *part = graphic.child("a:dgm");
        return part ? part->value("id") : QString();
    }
    friend bool operator==(const EffectTarget &a, const EffectTarget &b)
    {
        return a.shape == b.shape && a.firstParagraph == b.firstParagraph && a.lastParagraph == b.lastParagraph
            && a.isBackground == b.isBackground && a.graphic == b.graphic;
    }
};

/// One line of the list of a slide's animations: a preset that plays on a target. It is a value that holds its markup,
/// so whatever a file says beyond these members survives. Times are milliseconds.
class KEzuEffect {
public:
    enum Kind { Entrance = 1, Exit, Emphasis, MotionPath, Verb, Media };
    enum Start { OnClick = 1, WithPrevious, AfterPrevious };
    enum AfterEffect { Stays, Dims, Hides, HidesOnNextClick };
    enum TextUnit { AllAtOnce, ByLetter, ByWord };
    enum Repeats { UntilNextClick = -2, UntilSlideEnds = -1 };

    /// The element of one effect, "p:par".
    explicit KEzuEffect(MarkupElement markup);

    /// Unique on the slide, kept when other effects come and go. 0 before the effect belongs to a slide.
    int id() const;
    int kind() const;
    /// The number of the preset within its kind, and which variant of it: directions and the like.
    int preset() const;
    int variant() const;

    EffectTarget target() const;
    /// Its shape alone, which is quicker.
    unsigned shape() const;
    /// Also of its after effect and whatever else it does.
    void setTarget(const EffectTarget &target);
    /// Effects that were made together, as those of a text by paragraphs, have one number; -1 for none.
    int group() const;
    void setGroup(int group);

    Start start() const;
    void setStart(Start start);
    double delay() const;
    void setDelay(double delay);
    /// Of one pass.
    double duration() const;
    void setDuration(double duration);
    /// It changes something until the slide ends, instead of for some time.
    bool lastsOn() const;
    /// untilNextClick: instead of until the slide ends.
    void setLastsOn(bool untilNextClick = false);
    bool endsWithNextClick() const;
    /// A number, or one of Repeats.
    double repeatCount() const;
    void setRepeatCount(double count);
    bool turnsBack() const;
    void setTurnsBack(bool on);
    bool rewinds() const;
    /// Its placeholder is empty, so it takes no time.
    bool waitsForContent() const { return time().isOn("nodePh"); }
    void setRewinds(bool on);
    /// Parts of the duration, 0 to 1.
    double acceleration() const;
    double deceleration() const;
    void setAcceleration(double part);
    void setDeceleration(double part);

    AfterEffect afterEffect() const;
    /// color: markup of the colour that it is dimmed to, such as "<a:srgbClr val="…"/>"; only for Dims.
    void setAfterEffect(AfterEffect after, const MarkupElement &color = {});
    /// The colour's element; without a name when the effect doesn't dim.
    MarkupElement dimColor() const;

    TextUnit textUnit() const;
    /// interval: between letters or words, in parts of the duration.
    void setTextUnit(TextUnit unit, double interval = 0.1);
    double textInterval() const;
    /// The same with milliseconds, for effects that take no time or never end.
    void setTextDelay(TextUnit unit, double delay);
    void setTextRunsBackwards(bool on);

    /// The way of a motion path from where the shape lies, in parts of the slide. Empty for other effects.
    QPainterPath path() const { return turnedPath().way; }
    /// In a frame that isn't turned.
    void setPath(const QPainterPath &path) { setTurnedPath(TurnedPath::of(path)); }
    TurnedPath turnedPath() const;
    void setTurnedPath(const TurnedPath &path);
    /// People see its path on the slide and can change it; other effects only move along one.
    bool hasOwnPath() const;
    /// It stays where it is on the slide when its shape is moved.
    bool isPathLocked() const;
    void setPathLocked(bool on);

    friend bool operator==(const KEzuEffect &a, const KEzuEffect &b)
    {
        return a.m_markup == b.m_markup || *a.m_markup == *b.m_markup;
    }
    /// Neither was changed since one of them was copied.
    bool isCopyOf(const KEzuEffect &other) const { return m_markup == other.m_markup; }
    const MarkupElement &markup() const { return *m_markup; }
    MarkupElement &markup();
    /// What it does to the target, one element each.
    const std::vector<MarkupElement> &behaviours() const;
    std::vector<MarkupElement> &behaviours();
    /// One of them by the id of its time node; null when it is gone.
    const MarkupElement *findBehaviour(int id) const;
    MarkupElement *findBehaviour(int id);

private:
    /// Of what it does.
    double ownDuration() const;
    void setEndsWithNextClick(bool on);
    MarkupElement &time();
    const MarkupElement &time() const;
    MarkupElement &part(const char *name);

    std::shared_ptr<MarkupElement> m_markup; ///< shared with copies until one of them changes
    mutable unsigned m_shape = 0; ///< once somebody asked; whoever looks for a shape's effects asks all of them
    mutable std::shared_ptr<const TurnedPath> m_path; ///< once somebody asked; each picture of the slide shows it
};

/// Parts of a time node stand in a fixed order. Makes the part when it is missing.
MarkupElement &partOfTimeNode(MarkupElement &time, const char *name);
/// The time node of a behaviour; null for what isn't one.
MarkupElement *timeOfBehaviour(MarkupElement &behaviour);
