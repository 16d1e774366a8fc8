#pragma once
#include "modules/player/ink.h"

#include <QPoint>

#include <functional>

/// What the mouse is for while a show runs.
struct ShowPointer {
    enum Tool { Arrow, Pen, Eraser, Laser, Magnifier, Spotlight };
    enum Visibility { Automatic, Always, Never };

    Tool tool = Arrow;
    Visibility arrow = Automatic; ///< automatic: until it rests
    InkStroke::Pen pen = InkStroke::Ballpoint;
    InkStroke::Form form = InkStroke::Scribble;
    QColor inkColor;
    QColor otherColor = Qt::yellow; ///< of the marker while a pen writes, and the other way round
    /// Speakers find them as they left them in the show before.
    struct Lights {
        int laserColor = 0; ///< red, green, purple
        // Percent.
        int magnification = 180, magnifierSize = 20;
        int darkness = 70, spotSize = 20;
    } lights {};
    QPoint at { -1, -1 }; ///< where the mouse is, in the view

    /// Is painted over the slides and follows the mouse.
    bool isLight() const { return tool >= Laser; }
    QColor laser() const;
    /// paintSlide: paints what the view shows, for the magnifier.
    void paint(QPainter *painter, const QSize &view, const std::function<void()> &paintSlide) const;
};
