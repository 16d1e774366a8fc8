/*
 * Keeps the selections of nested layers consistent for one selection id. A selection finds its
 * neighbour above through the layer's parent and the same id, so selecting something deep down
 * goes up the chain and makes the layers on the way active. Clearing goes the other way, into the
 * sub-layer, before that is let go. The base class does this walking, and
 * DefaultSingleSubLayerSelection adds the memory of one active sub-layer and the events for its
 * change.
 */
#include "core/layer/selection.h"

#include "core/layer/root_model.h"

namespace {

// A snapshot of which sub-layer was active, not of what was selected inside it. It holds plain
// pointers, so both layers must still exist when it is restored.
class SingleSubLayerData final : public IMVCSelectionData {
public:
    SingleSubLayerData(AbstractLayer *layer, AbstractLayer *active)
        : m_layer(layer)
        , m_active(active)
    {
    }
    void restoreSelection(int selectionId) override
    {
        AbstractSelection *selection = m_layer->getSelection(selectionId);
        if (m_active)
            selection->selectSubLayer(m_active, ReplaceSelection, false);
        else
            selection->selectModel(m_layer->getModel(), ReplaceSelection);
    }
    IMVCSelectionData *clone() const override { return new SingleSubLayerData(*this); }

private:
    AbstractLayer *m_layer, *m_active;
};

}

AbstractSelection *AbstractSelectionImplBase::selectionAbove()
{
    AbstractLayer *above = getLayer() ? getLayer()->getSupLayer() : nullptr;
    return above ? above->getSelection(getSelectionId()) : nullptr;
}

void AbstractSelectionImplBase::selectModel(AbstractModel *model, int option)
{
    AbstractLayer *layer = getLayer();
    if (!layer || !model)
        return;
    AbstractSelection *above = selectionAbove();
    if (model == layer->getModel()) {
        clearSelectionContent();
        if (above)
            above->selectSubLayer(layer, option, false);
        return;
    }
    if (above) {
        // Asked before anything is selected, so a refusal leaves the chain as it was.
        if (!above->doSomethingForSubLayerSeletModel(layer, option))
            return;
        // The layers above become active first, so that those who hear of the selected model find
        // the chain complete.
        above->selectSubLayer(layer, option, true);
    }
    _selectModelInLeafActiveLayer(model, option);
}

void AbstractSelectionImplBase::deselectModel(AbstractModel *model)
{
    AbstractLayer *layer = getLayer();
    if (!layer || !model)
        return;
    if (model != layer->getModel())
        _deselectModelSelf(model);
    else if (AbstractSelection *above = selectionAbove())
        above->clearSublayerSelection(layer);
}

bool AbstractSelectionImplBase::isSelected(AbstractModel *model)
{
    AbstractLayer *layer = getLayer();
    if (!layer || !model)
        return false;
    if (model != layer->getModel())
        return _isModelSelectedSelf(model);
    AbstractSelection *above = selectionAbove();
    return above && above->isSubLayerSelected(layer);
}

bool AbstractSelectionImplBase::needToRecordInTransaction()
{
    return hasSelectionContentInnerLayer();
}

bool AbstractSelectionImplBase::isActive()
{
    AbstractSelection *above = selectionAbove();
    // The top is always active. For a chain of document, slide and an inner layer, the inner one
    // is active only if the slide has it as active sub-layer and the document has the slide.
    return !above || (above->getActiveSubLayer() == getLayer() && above->isActive());
}

void AbstractSelectionImplBase::clearSelection()
{
    clearSelectionContent();
}

void AbstractSelectionImplBase::onAfterLayerAddModel(AbstractModel *)
{
}

void AbstractSelectionImplBase::onBeforeLayerRemoveModel(AbstractModel *model)
{
    // Done while the model is still in the layer, so that the selection keeps no pointer to a
    // model that has gone.
    if (_isModelSelectedSelf(model))
        _deselectModelSelf(model);
}

void AbstractSelectionImplBase::onAfterLayerAddSubLayer(AbstractLayer *)
{
}

void AbstractSelectionImplBase::onBeforeLayerRemoveSubLayer(AbstractLayer *layer)
{
    if (_isSubLayerSelectedSelf(layer))
        clearSublayerSelection(layer);
}

void AbstractSelectionImplBase::onSelectionChanged()
{
}

bool AbstractSelectionImplBase::doSomethingForSubLayerSeletModel(AbstractLayer *, int option)
{
    AbstractSelection *above = selectionAbove();
    // Each level asks the next with its own layer; unless an override objects, the top is reached
    // and the answer is yes.
    return !above || above->doSomethingForSubLayerSeletModel(getLayer(), option);
}

void AbstractSelectionImplBase::selectSubLayer(AbstractLayer *layer, int option, bool inside)
{
    _selectSubLayerSelf(layer, option, inside);
}

bool AbstractSelectionImplBase::isSubLayerSelected(AbstractLayer *layer)
{
    return layer && _isSubLayerSelectedSelf(layer);
}

void AbstractSelectionImplBase::clearSublayerSelection(AbstractLayer *layer)
{
    if (!layer)
        return;
    // Does not create a selection merely to empty it. The inside is cleared before the layer
    // itself leaves, so with nested sub-layers the innermost goes first.
    if (AbstractSelection *selection = layer->getSelectionNoCreate(getSelectionId()))
        selection->clearSelectionContent();
    _clearSubLayerSelf(layer);
}

bool AbstractSelectionImplBase::_isSubLayerSelectedSelf(AbstractLayer *)
{
    return false;
}

void AbstractSelectionImplBase::_selectSubLayerSelf(AbstractLayer *, int option, bool)
{
    // Passes this layer up, with inside set, because what is selected lies in it and is not the
    // layer as a whole.
    if (AbstractSelection *above = selectionAbove())
        above->selectSubLayer(getLayer(), option, true);
}

void AbstractSelectionImplBase::_clearSubLayerSelf(AbstractLayer *)
{
}

void AbstractSelectionImplBase::fireSelectionEvent(AbstractLayer *layer, int event, AbstractModel *model)
{
    if (layer)
        layer->onSelectionChange(this, event, model);
    onSelectionChanged();
}

IMVCSelectionData *DefaultSingleSubLayerSelection::createSeletionDataCopy()
{
    return new SingleSubLayerData(m_layer, m_active);
}

void DefaultSingleSubLayerSelection::clearSelectionContent()
{
    clearSublayerSelection(m_active);
}

void DefaultSingleSubLayerSelection::_selectSubLayerSelf(AbstractLayer *layer, int option, bool inside)
{
    AbstractSelectionImplBase::_selectSubLayerSelf(layer, option, inside);
    // Choosing the active sub-layer again keeps what is selected in it and sends no second event,
    // though the layers above have been told.
    if (layer == m_active)
        return;
    // Changing from sub-layer A to B first empties A and sends SublayerLeft for it; only then does
    // B become active and SelectionJoined follow.
    clearSublayerSelection(m_active);
    m_active = layer;
    fireSelectionEvent(m_layer, SelectionJoined, layer->getModel());
}

void DefaultSingleSubLayerSelection::_clearSubLayerSelf(AbstractLayer *layer)
{
    AbstractSelectionImplBase::_clearSubLayerSelf(layer);
    // A layer that is not the active one has nothing to leave, so no event is sent for it.
    if (layer != m_active)
        return;
    // Reset before the event, so that listeners who ask for the active sub-layer already get null.
    m_active = nullptr;
    fireSelectionEvent(layer, SublayerLeft, layer->getModel());
}
