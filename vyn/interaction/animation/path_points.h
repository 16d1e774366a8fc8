#pragma once
#include <QPainterPath>

#include <vector>

/// A motion path as its points, to be changed one by one. Any units.
class PathPoints {
public:
    struct Point {
        QPointF at;
        QPointF before, after; ///< where the curves that end and begin here are drawn to
        bool isCurve = false; ///< the way that leads here
        bool isSmooth = false; ///< both sides of it stay in line
    };
    /// Of a point, or of one of its two handles.
    enum Part { Itself, Before, After };

    explicit PathPoints(const QPainterPath &path);
    QPainterPath path() const;

    const std::vector<Point> &points() const { return m_points; }
    int count() const { return int(m_points.size()); }
    /// The last point lies on the first one, and follows it.
    bool isClosed() const { return m_isClosed; }
    /// Has a handle there that does something.
    bool has(int point, Part part) const;

    void move(int point, Part part, const QPointF &to);
    /// Into the way that leads to that point, where it comes closest; answers the number of the new one.
    int insert(int end, const QPointF &near);
    /// False when too few would stay.
    bool remove(int point);
    /// A closed path opens there, an open one loses what lies beyond. False when nothing would stay.
    bool removeSegment(int end);
    void setCurved(int end, bool on);
    void setSmooth(int point, bool on);

    /// The way that leads to that point alone.
    QPainterPath segment(int end) const;
    /// The end of the segment within reach; -1 for none.
    int segmentAt(const QPointF &place, double reach) const;
    int pointAt(const QPointF &place, double reach) const;

private:
    Point &twin(int point);
    std::vector<Point> m_points;
    bool m_isClosed = false;
};
