#pragma once
#include "vyn/show/player/transition_moment.h"

#include <vector>

namespace transition {

/// An upright wall with a picture on it, seen from above. Lengths are parts of the screen's width (or height, for walls
/// that lie); the screen reaches from 0 to 1 at depth 0, and what is nearer has a depth below 0.
struct Wall {
    const QImage *picture; ///< null: black
    double x0, z0, x1, z1;
    double from = 0, to = 1; ///< the part of the picture that it shows
    double light0 = 1, light1 = 1; ///< at its ends; 0 is dark
};

/// Where on the screen a point is seen.
double seenAt(double x, double z);

/// The nearest wall hides those behind it. Vertical walls stand side by side, horizontal ones lie one over the other.
/// What no wall covers is black.
void paintWalls(const Moment &m, int orientation, const std::vector<Wall> &walls);

}
