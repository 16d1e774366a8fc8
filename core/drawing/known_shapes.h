#pragma once
#include "core/drawing/shape.h"
#include "core/drawing/shape_id.h"
#include "core/drawing/shape_tree.h"

#include <optional>
#include <unordered_map>
#include <vector>

namespace drawing {

/// Hands out ids, and finds at once their shapes and the connectors that hold on to these.
class KnownShapes final : public DefaultShapeIDAllocate {
public:
    using DefaultShapeIDAllocate::DefaultShapeIDAllocate;
    static KnownShapes &of(ShapeTree &tree) { return static_cast<KnownShapes &>(*tree.getIDAllocate()); }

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
    /// The shape has got another one, as each that is read from a file: nobody holds on to it by this one.
    void removeID(unsigned id, bool isVml) override
    {
        m_shapes.erase(id);
        DefaultShapeIDAllocate::removeID(id, isVml);
    }

    /// Connectors of a shape that has gone for good still name its id, and would jump to whoever gets it next.
    unsigned allocDMLID() override
    {
        unsigned id = DefaultShapeIDAllocate::allocDMLID();
        for (; m_shapes.count(id) && !dockedTo(id).empty(); id = DefaultShapeIDAllocate::allocDMLID())
            setMaybeAvailableBegin(id + 1);
        return id;
    }

    const std::vector<AbstractShape *> &dockedTo(unsigned id)
    {
        if (!m_docked) {
            m_docked.emplace();
            for (AbstractShape *connector : shapeTree()->connectors())
                addDocked(connector);
        }
        static const std::vector<AbstractShape *> none;
        const auto found = m_docked->find(id);
        return found == m_docked->end() ? none : found->second;
    }
    /// A connector came.
    void addDocked(AbstractShape *connector)
    {
        if (!m_docked)
            return;
        const bool begins = connector->hasStartConnection(), ends = connector->hasEndConnection();
        const unsigned first = connector->startConnection().shapeId, last = connector->endConnection().shapeId;
        if (begins)
            (*m_docked)[first].push_back(connector);
        if (ends && !(begins && first == last))
            (*m_docked)[last].push_back(connector);
    }
    /// Connectors went or hold on to others.
    void forgetDocked() { m_docked.reset(); }

private:
    std::unordered_map<unsigned, AbstractShape *> m_shapes;
    std::optional<std::unordered_map<unsigned, std::vector<AbstractShape *>>> m_docked; ///< by the ids of their shapes
};

}
