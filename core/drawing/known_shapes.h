#pragma once
#include "core/drawing/shape.h"
#include "core/drawing/shape_id.h"

#include <unordered_map>

namespace drawing {

/// Hands out ids, and finds their shapes at once.
class KnownShapes final : public DefaultShapeIDAllocate {
public:
    using DefaultShapeIDAllocate::DefaultShapeIDAllocate;

    /// Null when nobody knows; the shape may have been taken out of the tree.
    AbstractShape *find(unsigned id) const
    {
        // Shapes give their ids back to the pool when they go.
        const auto found = m_shapes.find(id);
        return found == m_shapes.end() || pool()->isFree(id) ? nullptr : found->second;
    }
    bool insertID(AbstractShape *shape, unsigned id) override
    {
        const bool isNew = DefaultShapeIDAllocate::insertID(shape, id);
        if (isNew && !shape->isVml()) // those leave their ids behind
            m_shapes[id] = shape;
        return isNew;
    }
    void insertIdInner(unsigned id) override
    {
        m_shapes.erase(id);
        DefaultShapeIDAllocate::insertIdInner(id);
    }

private:
    std::unordered_map<unsigned, AbstractShape *> m_shapes;
};

}
