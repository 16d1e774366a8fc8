#pragma once
#include <QStringList>

struct ISlideBase;

/// Animation lies above the models. Here it hears of changes that its effects have to follow, within the step of the change.
class AnimationKeeper {
public:
    /// Some shapes of the slide went.
    virtual void shapesRemoved(ISlideBase *slide) = 0;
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
