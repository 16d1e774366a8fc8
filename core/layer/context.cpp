/*
 * Passes each question about a document up the chain of layers: a default calls the same virtual
 * method on the data above, so the nearest override ends the climb.
 */
#include "core/layer/context.h"

#include "core/layer/layer.h"

// Null without a layer, at the topmost layer, and when the layer above has no global data. That
// last gap ends the climb even if a layer higher up could answer.
AbstractGlobalData *AbstractGlobalData::above() const
{
    AbstractLayer *layer = m_layer ? m_layer->getSupLayer() : nullptr;
    return layer ? layer->getGlobalData() : nullptr;
}

IKTextEnv *AbstractGlobalData::getTextEnv()
{
    AbstractGlobalData *data = above();
    return data ? data->getTextEnv() : nullptr;
}

IKDataLayer *AbstractGlobalData::getDataLayer()
{
    AbstractGlobalData *data = above();
    return data ? data->getDataLayer() : nullptr;
}

drawing::IThemeAgent *AbstractGlobalData::getThemeAgent()
{
    AbstractGlobalData *data = above();
    return data ? data->getThemeAgent() : nullptr;
}

TxIdAllocOperator *AbstractGlobalData::getTextIdAllocOperator()
{
    AbstractGlobalData *data = above();
    return data ? data->getTextIdAllocOperator() : nullptr;
}

void *AbstractGlobalData::getZavIdAllocator()
{
    AbstractGlobalData *data = above();
    return data ? data->getZavIdAllocator() : nullptr;
}

bool AbstractGlobalData::getFlag(int key)
{
    AbstractGlobalData *data = above();
    return data && data->getFlag(key);
}

void AbstractGlobalData::setFlag(int key, bool value)
{
    // When no layer on the way up overrides this, the value is dropped silently and getFlag goes
    // on answering false.
    if (AbstractGlobalData *data = above())
        data->setFlag(key, value);
}

chart::KCT3DSphereModelCacheManager *AbstractGlobalData::getSphereModelCache()
{
    AbstractGlobalData *data = above();
    return data ? data->getSphereModelCache() : nullptr;
}
