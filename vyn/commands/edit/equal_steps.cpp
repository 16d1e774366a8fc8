/*
 * Keeps the ids of the last two shapes in a row and extends the step between them: offsets 10 and
 * 30 give 2 * 30 - 10 = 50.
 */
#include "vyn/commands/edit/equal_steps.h"

#include "core/drawing/shape.h"
#include "vyn/model/shapes/shape_tree.h"

void EqualSteps::copied(const drawing::AbstractShape *original)
{
    // A new original starts a new row, so next() has nothing until a paste.
    m_before = 0;
    m_last = original ? original->id() : 0;
}

void EqualSteps::pasted(const drawing::AbstractShape *copy)
{
    m_before = m_last;
    m_last = copy ? copy->id() : 0;
}

std::optional<QPointF> EqualSteps::next(VynShapeTree *page) const
{
    const drawing::AbstractShape *before = page && m_before ? page->find(m_before) : nullptr;
    const drawing::AbstractShape *last = before && m_last ? page->find(m_last) : nullptr;
    return last ? std::make_optional(2 * last->offset() - before->offset()) : std::nullopt;
}
