#pragma once
#include <QImage>
#include <QRect>

#include <memory>

class QPainter;
class SlideMorph;

/// Paints one moment between two slides.
struct TransitionFrame {
    QImage from, to; ///< of the same size; a null one is black
    QRect area; ///< where the slides lie, in units of the painter
    int effect = 0; ///< of KEzuSlideTransition; an unknown one fades
    double progress = 0; ///< 0 to 1
    unsigned seed = 0; ///< the same for all moments of one transition
    std::shared_ptr<const SlideMorph> morph {}; ///< without it, slides that should turn into each other fade
};
void paintTransition(QPainter *painter, const TransitionFrame &frame);

/// The part of an image that a transition has brought at one moment, or the rest: how objects come and go on a slide.
void paintPart(QPainter *painter, const QImage &image, const QRect &area, int effect, double progress, bool isRest);

/// One of those that "random" may be.
int randomTransition(unsigned seed);
/// The slide is simply there.
bool isInstantTransition(int effect);
