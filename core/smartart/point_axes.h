#pragma once
// How layout definitions walk through the points of a diagram.
#include "core/smartart/data_model.h"

namespace drawing::smartart {

/// The points in the order of the document. Each child comes between its transitions.
class PointAxes {
public:
    enum Kind { Document, Node, Before, After };
    struct Point {
        const Item *item;
        Kind kind;
        int parent; ///< -1 for the document
        int place; ///< in the parent's sequence
        std::vector<int> sequence;

        /// The element that stands for it.
        const Element &element() const
        {
            return kind == Before ? item->before : kind == After ? item->after : item->point;
        }
    };

    explicit PointAxes(const DataModel &model);

    const Point &at(int index) const { return m_points[size_t(index)]; }
    bool isOfType(int index, const QString &type) const;
    /// The points that axis, ptType, st, cnt, step and hideLastTrans of the element select, seen from a point.
    std::vector<int> select(int from, const Element &iterator) const;
    /// Whether the condition of an `if` holds; `variable` answers func="var".
    bool holds(int from, const Element &condition, const std::function<QString(const QString &)> &variable) const;
    int depth(int index) const;

private:
    int add(const Item &item, Kind kind, int parent, int place);
    std::vector<int> along(int from, const QString &axis) const;
    void addBelow(int from, std::vector<int> &points) const;
    bool isLastTransition(int index) const;
    int maxDepth(int index) const;

    std::vector<Point> m_points;
};

}
