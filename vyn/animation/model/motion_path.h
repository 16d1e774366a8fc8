#pragma once
#include <QPainterPath>
#include <QString>

/// The way of a shape's centre from where it lies, in parts of the slide's width and height. Bad text gives what it can.
QPainterPath motionPathOf(const QString &text);
/// As files hold it: "M 0 0 L 0.25 0 E".
QString textOfMotionPath(const QPainterPath &path);
