/*
 * Finds, counts and removes ink on slides, and erases it along a line. The helper's methods build
 * on inkOf, which gathers the shapes before anything is deleted, while eraseInk walks a tree
 * itself.
 */
#include "vyn/automation/shapes/ink_helper.h"

#include "core/base/units.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/ink.h"
#include "core/store/trans_guard.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/registration.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <algorithm>

using drawing::AbstractShape;
using drawing::GroupShape;

/// Also in groups.
static void collectInk(const GroupShape *group, std::vector<AbstractShape *> *found)
{
    for (int i = 0; i < group->childCount(); ++i) {
        AbstractShape *shape = group->childAt(i);
        // Ink is tested first, so a shape that has it is taken whole and not searched further.
        if (shape->hasInk())
            found->push_back(shape);
        else if (shape->isGroupShape())
            collectInk(static_cast<GroupShape *>(shape), found);
    }
}

std::vector<AbstractShape *> inkOf(ISlide *slide)
{
    std::vector<AbstractShape *> found;
    if (slide)
        collectInk(slide->getShapeTree(), &found);
    return found;
}

bool eraseInk(drawing::ShapeTree *tree, IKTransactionTool *transactions, const QLineF &way)
{
    constexpr double Step = 3 * TwipsPerPoint, Reach = 6 * TwipsPerPoint; // of a hand
    // At least 1, so the division below is never by zero. A way of 10 points gives 3 + 1 = 4
    // steps, 2.5 points apart.
    const int steps = int(way.length() / Step) + 1;
    bool isAny = false;
    // Backwards, because deleting a child would move the later ones onto indexes already passed.
    for (int i = tree->childCount() - 1; i >= 0; --i) {
        AbstractShape *shape = tree->childAt(i);
        // Half the line's width plus 6 points: a 2 point line is hit within 7. Shapes without ink
        // get 0, which keeps the loop below from running.
        const double reach = shape->hasInk() ? shape->ink().getLineWidthBy(drawing::ink::Emu) / EmuPerTwip / 2 + Reach : 0;
        bool isHit = false;
        for (int s = 0; s <= steps && reach > 0 && !isHit; ++s)
            isHit = shape->ink().isNear(way.pointAt(double(s) / steps) - shape->offset() / EmuPerTwip, shape->extents() / EmuPerTwip, reach);
        if (!isHit)
            continue;
        KTransToolGuard step(transactions, "Erase Ink");
        deleteShape(shape);
        step.done = isAny = true;
    }
    return isAny;
}

bool KInkHelper::hasInk(ISlide *slide)
{
    return !inkOf(slide).empty();
}

int KInkHelper::inkSlideCount()
{
    int count = 0;
    // Ends at the first index without a slide; a helper without a source counts none.
    for (int i = 0; ISlide *slide = m_source ? m_source->slides()->item(i) : nullptr; ++i)
        count += hasInk(slide);
    return count;
}

HRESULT KInkHelper::removeAllInk()
{
    for (int i = 0; ISlide *slide = m_source ? m_source->slides()->item(i) : nullptr; ++i)
        removeInk(slide);
    return S_OK;
}

// Opens no transaction guard itself, unlike eraseInk; a caller can put one around the whole
// removal.
HRESULT KInkHelper::removeInk(ISlide *slide)
{
    for (AbstractShape *shape : inkOf(slide))
        deleteShape(shape);
    return S_OK;
}

bool KInkHelper::isInk(const AbstractShape *shape)
{
    return shape && shape->hasInk();
}

void registerInkHelper()
{
    // Each request makes a new helper. QueryInterface takes the caller's reference before the
    // local pointer gives up its own.
    setDocumentService(iidOf<IKInkInfo>(), [](KVPresentation *presentation, void **out) {
        const auto helper = zbase::adoptPtr(zbase::KComObject<KInkHelper>::create());
        helper->setContext(presentation->coreDocument());
        return helper->QueryInterface(iidOf<IKInkInfo>(), out);
    });
}
