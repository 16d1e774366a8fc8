#include "vyn/api/framework/api_call.h"

#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"

IKDocument *documentOf(const AbstractModel *model)
{
    const auto *layer = model ? dynamic_cast<const VynDocumentLayer *>(model->getRoot()) : nullptr;
    return layer ? layer->getDocument() : nullptr;
}

bool takesChanges(IKDocument *document)
{
    auto *layer = dynamic_cast<VynDocumentLayer *>(document->GetDocumentLayer());
    const auto *presentation = layer ? dynamic_cast<KPresentation *>(layer->getPresentation()) : nullptr;
    return !presentation || presentation->canEdit();
}
