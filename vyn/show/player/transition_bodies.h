#pragma once
#include "vyn/show/player/transition_moment.h"

/// Transitions in which slides are bodies in space, or sheets of paper. The direction is where the old slide goes.
namespace transition {

/// Both slides are sides of a cube, seen from outside.
void cube(const Moment &m, int direction);
/// Both slides are walls of a room, seen from inside.
void room(const Moment &m, int direction);
/// The old slide swings open in two wings; the new one comes nearer behind it.
void doors(const Moment &m, int orientation);
/// Its wings swing away from us.
void window(const Moment &m, int orientation);
/// The slide turns around and has the new one on its back.
void flip(const Moment &m, int direction);
/// Both slides stand back and pass by, one after the other.
void passBy(const Moment &m, int direction);
/// The old slide rolls up and away.
void curlPage(const Moment &m, int direction);
/// One half turns like the page of a book, with the new slide on its back.
void turnPage(const Moment &m, int direction);
/// The old slide is torn off, beginning at a lower corner.
void peelOff(const Moment &m, int direction);
/// The old slide is folded and flies away.
void paperPlane(const Moment &m, int direction);

}
