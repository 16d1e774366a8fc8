/*
 * Gives the outline's stream a frame to live in and answers from the presentation what a frame in
 * a tree would ask its parents. The constructor ties stream and text environment to the
 * presentation, and the destructor cuts the stream loose again. In between, changes go straight to
 * the layer functions and caret moves are passed on to the document layer.
 */
#include "vyn/model/outline/outline_frame.h"

#include "core/layer/layer_types.h"
#include "core/layer/selection.h"
#include "core/maths/math_settings.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/text/text_environment.h"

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
    // Without a document m_textEnv stays empty, and getTextEnv() answers null.
    if (DKDocument *document = static_cast<KPresentation *>(presentation->documentLayer())->document())
        m_textEnv.attach(zbase::KComObject<KTextEnv>::create(document, nullptr));
}

VynOutlineTextFrame::~VynOutlineTextFrame()
{
    // Others may still hold the stream, so it must not keep a pointer to the presentation. With
    // null there, its sync() and GetTransaction() leave the document alone.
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

IKTextEnv *VynOutlineTextFrame::getTextEnv() const
{
    return m_textEnv.get();
}

void VynOutlineTextFrame::notifyModelChanged(unsigned hint)
{
    onLayerAfterModelChanged(this, hint);
}

AbstractContext *VynOutlineTextFrame::getActiveContext()
{
    // The first visual speaks for all; before the outline is shown there is none, and callers get
    // null.
    return visuals().empty() ? nullptr : visuals().front().context;
}

void VynOutlineTextFrame::onSelectionChange(AbstractSelection *selection, int event, AbstractModel *model)
{
    VynTextFrame::onSelectionChange(selection, event, model);
    m_presentation->documentLayer()->onSelectionBelowChanged(this, selection->getSelectionId());
}

IKOMathSettings *VynOutlineTextFrame::getOMathSettings()
{
    zbase::tv_stdptr<IUnknown> kept;
    m_presentation->getMathSettings(kept.put());
    return kept.query<IKOMathSettings>().get(); // the presentation holds them
}
