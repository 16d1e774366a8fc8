#pragma once
#include <QPainterPath>

#include <vector>

/// A motion path as its points, to be changed one by one. Any units.
class KEzuObjectEditPoint {
public:
    /// How the two handles of a point follow each other. An Auto point doesn't show any.
    enum Type { Corner = 1, Auto, Straight, Smooth };
    struct Point {
        QPointF at {};
        QPointF before {}, after {}; ///< where the curves that end and begin here are drawn to
        bool isCurve = false; ///< the way that leads here
        Type type = Auto;
    };
    /// Of a point, or of one of its two handles.
    enum Part { Itself, Before, After };

    /// types: a letter for each point, as files hold them; those that lack are Auto.
    explicit KEzuObjectEditPoint(const QPainterPath &path, const QString &types = {});
    QPainterPath path() const;
    QString types() const;

    const Point &point(int number) const { return m_points[size_t(number)]; }
    int count() const { return int(m_points.size()); }
    /// The last point leads to the first one again.
    bool isClosed() const { return m_isClosed; }
    /// Has a handle there that can be dragged.
    bool has(int point, Part part) const;

    void move(int point, Part part, const QPointF &to);
    /// Into the way that leads to that point; answers the number of the new one.
    int insert(int end, const QPointF &at);
    bool canRemove() const { return count() > 2; }
    void remove(int point);
    /// A closed path opens there.
    void removeSegment(int end);
    void setCurved(int end, bool on);
    void changePointType(int point, Type type);

    /// The end of the segment within reach; -1 for none.
    int hitSegment(const QPointF &place, double reach) const;
    int hitVertex(const QPointF &place, double reach) const;

private:
    /// The neighbours; -1 beyond the ends of an open path.
    int before(int point) const { return point > 0 ? point - 1 : m_isClosed ? count() - 1 : -1; }
    int after(int point) const { return point + 1 < count() ? point + 1 : m_isClosed ? 0 : -1; }
    void addSegment(QPainterPath *path, int end) const;

    std::vector<Point> m_points;
    bool m_isClosed = false;
};
