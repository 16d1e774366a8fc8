/*
 * Gives out and takes back shape ids. A search walks up from a mark to a free id but doesn't
 * reserve it: until insertIdInner runs, the next search returns the same one.
 */
#include "core/drawing/shape_id.h"

#include "core/drawing/shape_tree.h"

#include <algorithm>

namespace drawing {

namespace {
constexpr unsigned TreeId = 1;
constexpr unsigned VmlBlock = 1024;
}

void ShapeIdPool::remove(unsigned id)
{
    // Without this step back, searches would start above the freed id and not reuse it.
    if (m_used.erase(id) && id > TreeId)
        m_begin = std::min(m_begin, id);
}

unsigned ShapeIdPool::allocate()
{
    while (m_used.count(m_begin))
        ++m_begin;
    return m_begin;
}

bool DefaultShapeIDAllocate::insertID(AbstractShape *, unsigned id)
{
    if (!checkIDValid(id))
        return false;
    insertIdInner(id);
    return true;
}

bool DefaultShapeIDAllocate::checkIDValid(unsigned id) const
{
    return id > TreeId && m_pool->isFree(id);
}

unsigned DefaultShapeIDAllocate::allocID(bool isVml)
{
    return isVml ? allocVMLID() : allocDMLID();
}

unsigned DefaultShapeIDAllocate::allocVMLID()
{
    unsigned id = VmlBlock + 1;
    while (!m_pool->isFree(id))
        ++id;
    return id;
}

void DefaultShapeIDAllocate::removeID(unsigned id, bool)
{
    m_pool->remove(id);
}

}
