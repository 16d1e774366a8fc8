/*
 * Gets from a model to its document through the root layer, null if either is missing.
 */
#include "vyn/api/framework/api_call.h"

#include "vyn/model/document/document_layer.h"

IKDocument *documentOf(const AbstractModel *model)
{
    const auto *layer = model ? dynamic_cast<const VynDocumentLayer *>(model->getRoot()) : nullptr;
    return layer ? layer->getDocument() : nullptr;
}
