#pragma once
#include <memory>
#include <unordered_set>

namespace drawing {

class AbstractShape;
class ShapeTree;

/// The ids in use in one tree. A shape keeps its id reserved as long as it lives, also when it was taken out and only
/// the undo history holds it: animation, connectors and actions name shapes by id.
class ShapeIdPool {
public:
    bool isFree(unsigned id) const { return !m_used.count(id); }
    bool insert(unsigned id) { return m_used.insert(id).second; }
    void remove(unsigned id);
    /// The smallest free id from the begin mark on. It is reserved when a shape takes it.
    unsigned allocate();

    unsigned begin() const { return m_begin; }
    void setBegin(unsigned begin) { m_begin = begin; }

private:
    std::unordered_set<unsigned> m_used;
    unsigned m_begin = 2; // 1 is the tree itself
};

class AbstractShapeIDAllocate {
public:
    virtual ~AbstractShapeIDAllocate() = default;
    /// Reserves an id that the shape brings along; false when it is taken.
    virtual bool insertID(AbstractShape *shape, unsigned id) = 0;
    /// A free id, for setId of the shape. For shapes of old markup the ids begin at 1025.
    virtual unsigned allocID(bool isVml) = 0;
    virtual unsigned allocDMLID() = 0;
    virtual unsigned allocVMLID() = 0;
    virtual void removeID(unsigned id, bool isVml) = 0;
    virtual bool checkIDValid(unsigned id) const = 0;
    virtual void insertIdInner(unsigned id) = 0;
    /// Where the search for a free id begins.
    virtual unsigned getMaybeAvailableBegin() const = 0;
    virtual void setMaybeAvailableBegin(unsigned begin) = 0;
    virtual const std::shared_ptr<ShapeIdPool> &pool() const = 0;
};

class DefaultShapeIDAllocate : public AbstractShapeIDAllocate {
public:
    explicit DefaultShapeIDAllocate(ShapeTree *tree)
        : m_tree(tree)
        , m_pool(std::make_shared<ShapeIdPool>())
    {
    }
    bool insertID(AbstractShape *shape, unsigned id) override;
    unsigned allocID(bool isVml) override;
    unsigned allocDMLID() override { return m_pool->allocate(); }
    unsigned allocVMLID() override;
    void removeID(unsigned id, bool isVml) override;
    bool checkIDValid(unsigned id) const override;
    void insertIdInner(unsigned id) override { m_pool->insert(id); }
    unsigned getMaybeAvailableBegin() const override { return m_pool->begin(); }
    void setMaybeAvailableBegin(unsigned begin) override { m_pool->setBegin(begin); }
    const std::shared_ptr<ShapeIdPool> &pool() const override { return m_pool; }

protected:
    ShapeTree *shapeTree() const { return m_tree; }

private:
    ShapeTree *m_tree;
    std::shared_ptr<ShapeIdPool> m_pool;
};

}
