#pragma once
#include <QPainterPath>
#include <QString>
#include <QTransform>
#include <QVector>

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

/// A way that each picture of a show asks where it is by now, also when it has many thousand pieces.
class MeasuredPath {
public:
    MeasuredPath() = default;
    /// Ends early where no Budget has room for it.
    explicit MeasuredPath(const QPainterPath &path);
    bool isEmpty() const { return m_ends.isEmpty(); }
    /// Share: of its length, from 0 to 1.
    QPointF at(double share) const;

private:
    /// What leads to that element.
    QPainterPath piece(int element) const;

    QPainterPath m_path;
    QVector<double> m_ends; ///< for each element, the length until there
};

/// The same way with so many points at most, evenly taken from all. From 2.
QPainterPath thinnedPath(const QPainterPath &path, int most);

bool isClosedPath(const QPainterPath &path);
/// Ends where it begins.
QPainterPath closedPath(const QPainterPath &path);
/// Begins at that one of its points then and ends a gap beside it.
QPainterPath openedPath(const QPainterPath &path, const QPointF &gap, int point = 0);
