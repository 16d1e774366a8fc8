#pragma once
#include <QPointF>
#include <QStringList>

struct ISlideBase;

/// Animation lies above the models. Here it hears of changes that its effects have to follow, within the step of the change.
class AnimationKeeper {
public:
    /// Some shapes of the slide went.
    virtual void shapesRemoved(ISlideBase *slide) = 0;
    /// A way that the shape goes doesn't follow it to another place.
    virtual bool hasLockedPath(ISlideBase *slide, unsigned shape) = 0;
    /// by: parts of the slide.
    virtual void shapeMoved(ISlideBase *slide, unsigned shape, const QPointF &by) = 0;
    /// Paragraphs of the shape's text move on their own.
    virtual bool followsText(ISlideBase *slide, unsigned shape) = 0;
    /// before and after: all of its paragraphs.
    virtual void textChanged(ISlideBase *slide, unsigned shape, const QStringList &before, const QStringList &after) = 0;

protected:
    ~AnimationKeeper() = default;
};

/// Null before anybody registered.
AnimationKeeper *animationKeeper();
void setAnimationKeeper(AnimationKeeper *keeper);
