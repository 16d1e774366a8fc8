#include "vyn/automation/shapes/ink_helper.h"

#include "core/drawing/group_shape.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/registration.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

using drawing::AbstractShape;
using drawing::GroupShape;

/// Also in groups.
static void collectInk(const GroupShape *group, std::vector<AbstractShape *> *found)
{
    for (int i = 0; i < group->childCount(); ++i) {
        AbstractShape *shape = group->childAt(i);
        if (shape->hasInk())
            found->push_back(shape);
        else if (shape->isGroupShape())
            collectInk(static_cast<GroupShape *>(shape), found);
    }
}

static std::vector<AbstractShape *> inkOf(ISlide *slide)
{
    std::vector<AbstractShape *> found;
    if (slide)
        collectInk(slide->getShapeTree(), &found);
    return found;
}

bool KInkHelper::hasInk(ISlide *slide)
{
    return !inkOf(slide).empty();
}

int KInkHelper::inkSlideCount()
{
    int count = 0;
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
    setDocumentService(iidOf<IKInkInfo>(), [](KVPresentation *presentation, void **out) {
        const auto helper = zbase::adoptPtr(zbase::KComObject<KInkHelper>::create());
        helper->setContext(presentation->coreDocument());
        return helper->QueryInterface(iidOf<IKInkInfo>(), out);
    });
}
