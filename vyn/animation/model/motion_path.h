#pragma once
#include <QPainterPath>
#include <QString>

/// The way of a shape's centre from where it lies, in parts of the slide's width and height. Bad text gives what it can.
QPainterPath motionPathOf(const QString &text);
/// As files hold it: "M 0 0 L 0.25 0 ".
QString textOfMotionPath(const QPainterPath &path);

bool isClosedPath(const QPainterPath &path);
/// Ends where it begins.
QPainterPath closedPath(const QPainterPath &path);
/// Without the way back to its begin; one that has no such way ends a little before it.
QPainterPath openedPath(const QPainterPath &path);
