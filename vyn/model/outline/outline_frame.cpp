#include "vyn/model/outline/outline_frame.h"

#include "core/layer/layer_types.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"

VynOutlineTextFrame *VynOutlineTextFrame::create(IPresentation *presentation)
{
    return new VynOutlineTextFrame(presentation);
}

VynOutlineTextFrame::VynOutlineTextFrame(IPresentation *presentation)
    : m_presentation(presentation)
{
    auto *stream = zbase::KComObject<KVynOutlineTextStream>::create();
    stream->setPresentation(presentation);
    setTextStream(stream);
}

VynOutlineTextFrame::~VynOutlineTextFrame()
{
    outline()->setPresentation(nullptr);
}

int VynOutlineTextFrame::getModelType() const
{
    return int(ModelType::OutlineTextFrame);
}

AbstractGlobalData *VynOutlineTextFrame::getGlobalData()
{
    return m_presentation->documentLayer()->getGlobalData();
}

void VynOutlineTextFrame::notifyModelChanged(unsigned hint)
{
    onLayerAfterModelChanged(this, hint);
}
