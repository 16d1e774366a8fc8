/*
 * Writes the id of the followed page into the record, tells the document, and leaves a command in
 * the history that tells it again. Calls must come in that order, as listeners are to find the new
 * id.
 */
#include "vyn/model/slides/follow_change.h"

#include "core/store/trans_command.h"
#include "core/store/transaction_tool.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_data.h"
#include "vyn/model/slides/slide_layer.h"

namespace {

// Holds the slide by reference but the document by plain pointer, so the document must outlive the
// history.
class KSlideLayerFollowIdChangeTransCommand : public AbstractCommand {
public:
    KSlideLayerFollowIdChangeTransCommand(VynDocumentLayer *document, SlideLayer *slide)
        : m_document(document)
        , m_slide(slide)
    {
    }
    void redo() override { m_document->onSlideLayerFollowChanged(m_slide.get()); }
    // The command knows no ids. Either way it only says that something changed.
    void undo() override { redo(); }

private:
    VynDocumentLayer *m_document;
    ObjectRef<SlideLayer> m_slide;
};

}

HRESULT changeFollowed(SlideLayer *slide, DKSlideDataBase *record, int id)
{
    const HRESULT hr = record->setIntProperty(DKSlideDataBase::FollowId, id);
    IPresentation *presentation = slide->getSlide()->getPresentation();
    // While the document is being updated, the id is set but nobody is told and no command is
    // kept.
    if (FAILED(hr) || presentation->isInUpdateScope())
        return hr;
    VynDocumentLayer *document = presentation->documentLayer();
    document->onSlideLayerFollowChanged(slide);
    KTransactionTool *history = presentation->getDataLayer()->transactionTool();
    if (!history) // files that are only looked into have none
        return S_OK;
    const auto step = zbase::adoptPtr(
        zbase::KComObject<KCommandAdapter>::create(new KSlideLayerFollowIdChangeTransCommand(document, slide), LayerTransactionCommand));
    return history->appendCommand(step.get(), 0);
}
