/*
 * Reduces an automation object to an address and a number, so that two wrappers made for the same
 * thing compare equal. The kinds are tried in turn and the first that fits decides; what fits none
 * stands for itself.
 */
#include "vyn/automation/model_behind.h"

#include "vyn/automation/animation/effect_ref.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/slides/comments.h"
#include "vyn/automation/tables/cells.h"
#include "vyn/model/slides/master.h"

ModelBehind modelBehind(IUnknown *object)
{
    if (const auto page = zbase::queryInterface<ISlideBase>(object))
        return { page.get(), 0 };
    if (const auto master = zbase::queryInterface<IMaster>(object)) // a design
        return { master.get(), 0 };
    if (const drawing::AbstractShape *shape = getCoreShapeOfApiShape(object))
        return { shape, 0 };
    // The page's model alone would make its effects equal, so the id goes along: effects 3 and 5
    // of one page share the address and differ in the number. A reference with a behaviour is
    // passed on to the later checks.
    if (const EffectRef *effect = effectBehind(object); effect && !effect->behaviour)
        return { effect->page.model(), effect->id };
    if (const auto *comment = dynamic_cast<const KVComment *>(object))
        return { comment->record(), 0 };
    if (const auto *cell = dynamic_cast<const KVynCell *>(object))
        return { cell->model(), 0 };
    if (const auto *cell = dynamic_cast<const KVynCellShape *>(object))
        return { cell->cell()->model(), 0 };
    return { object, 0 };
}
