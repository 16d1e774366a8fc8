#pragma once
#include <QPainterPath>
#include <QString>
#include <QTransform>

/// With the frame that it was last turned and resized in. Any units.
struct TurnedPath {
    QPainterPath way {};
    double rotation = 0; ///< degrees clockwise, below 360
    QPointF centre {}; ///< of the frame
    QString pointTypes {}; ///< a letter for each point, as files hold them

    static TurnedPath of(const QPainterPath &way) { return { way, 0, way.boundingRect().center(), {} }; }
    /// Moved or stretched.
    TurnedPath mapped(const QTransform &transform) const { return { transform.map(way), rotation, transform.map(centre), pointTypes }; }
    bool isLine() const { return way.elementCount() == 2; }
};

/// The way of a shape's centre from where it lies, in parts of the slide's width and height. Bad text gives what it can.
QPainterPath motionPathOf(const QString &text);
/// As files hold it: "M 0 0 L 0.25 0 ".
QString textOfMotionPath(const QPainterPath &path);

bool isClosedPath(const QPainterPath &path);
/// Ends where it begins.
QPainterPath closedPath(const QPainterPath &path);
/// Begins at that one of its points then and ends a gap beside it.
QPainterPath openedPath(const QPainterPath &path, const QPointF &gap, int point = 0);
