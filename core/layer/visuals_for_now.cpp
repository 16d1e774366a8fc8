/*
 * Finds the uppermost layer at or above a model for which the active view has no control yet, and
 * drops that view's data there at the end.
 */
#include "core/layer/visuals_for_now.h"

#include "core/layer/context.h"
#include "core/layer/layer.h"
#include "core/layer/model.h"

VisualsForNow::VisualsForNow(AbstractModel *model)
    : m_context(model->getLayer() ? model->getLayer()->getActiveContext() : nullptr)
{
    // Goes on to the top, so that the last match is the uppermost.
    for (AbstractModel *above = m_context ? model : nullptr; above; above = above->getParent()) {
        if (above->ownLayer() && !above->ownLayer()->getLayerControlNoCreate(m_context->getVisualDescriptor()))
            m_unseen = above;
    }
}

VisualsForNow::~VisualsForNow()
{
    if (m_unseen)
        m_unseen->destroyDataOfView(m_context);
}
