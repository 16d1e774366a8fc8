#pragma once
#include <QPointF>

#include <optional>

class VynShapeTree;
namespace drawing {
class AbstractShape;
}

/// Copies in a row: each may lie as far from the last one as people moved that away from its original.
class EqualSteps {
public:
    void copied(const drawing::AbstractShape *original);
    void pasted(const drawing::AbstractShape *copy);
    /// Where the next copy goes. Nothing when there are no two shapes of the row on that page.
    std::optional<QPointF> next(VynShapeTree *page) const;

private:
    unsigned m_before = 0, m_last = 0; ///< ids of shapes; 0: none
};
