#pragma once
#include <QPointF>
#include <QString>

#include <set>
#include <vector>

class VynDocumentLayer;
struct ISlideBase;

/// One paragraph as animations see it.
struct AnimatedParagraph {
    int level = 0; ///< 0 is the first
    QString text {};

    friend bool operator==(const AnimatedParagraph &a, const AnimatedParagraph &b) { return a.level == b.level && a.text == b.text; }
};
using AnimatedParagraphs = std::vector<AnimatedParagraph>;

/// Animation lies above the models. Here it hears of changes that its effects have to follow, within the step of the change.
class AnimationKeeper {
public:
    /// Videos and sounds say from then on how they play.
    virtual void shapesAdded(ISlideBase *slide, const std::vector<unsigned> &shapes) = 0;
    /// Some shapes of the slide went.
    virtual void shapesRemoved(ISlideBase *slide) = 0;
    /// A way that the shape goes doesn't follow it to another place.
    virtual bool hasLockedPath(ISlideBase *slide, unsigned shape) = 0;
    /// by: parts of the slide.
    virtual void shapeMoved(ISlideBase *slide, unsigned shape, const QPointF &by) = 0;
    /// Paragraphs of the shape's text move on their own.
    virtual bool followsText(ISlideBase *slide, unsigned shape) = 0;
    /// before and after: all of its paragraphs.
    virtual void textChanged(ISlideBase *slide, unsigned shape, const AnimatedParagraphs &before, const AnimatedParagraphs &after) = 0;
    /// Perhaps it can be seen now what lies behind their texts, or no longer.
    virtual void shapesChanged(ISlideBase *slide, const std::vector<unsigned> &shapes) = 0;
    /// Slides came, went or moved. before: the ids of all, in their former order. moved: those that were taken elsewhere.
    virtual void slidesChanged(const VynDocumentLayer *document, const std::vector<int> &before, const std::set<int> &moved) = 0;
    /// A layout or master came from another presentation. Its ornaments lie still from then on: what they hide or bring after a while
    /// nobody sees before the audience does. Placeholders go on moving.
    virtual void designArrived(ISlideBase *page) = 0;
    /// These films play where they lie, never on the whole screen.
    virtual void keepInPlace(ISlideBase *slide, const std::set<unsigned> &films) = 0;

protected:
    ~AnimationKeeper() = default;
};

/// Null before anybody registered.
AnimationKeeper *animationKeeper();
void setAnimationKeeper(AnimationKeeper *keeper);
