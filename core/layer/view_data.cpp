// What models and layers keep for each view: visuals, controls, and the views' contexts themselves.
#include "core/layer/layer_control.h"
#include "core/layer/root_model.h"
#include "core/layer/selection.h"
#include "core/layer/visual.h"

#include <algorithm>

namespace {

template <class Entries>
auto findEntry(Entries &entries, int descriptor)
{
    return std::find_if(entries.begin(), entries.end(), [=](const auto &e) { return e.descriptor == descriptor; });
}

/// The layers whose way up to the parent's layer leads through the model.
void collectLayers(AbstractModel *model, std::vector<AbstractLayer *> &layers)
{
    // The walk stops at a model with its own layer, since layers deeper down hang below that one.
    // If a model without a layer has a child A with one and a child B without, and B's child C has
    // one, the result is A's and C's layers.
    if (model->ownLayer()) {
        layers.push_back(model->ownLayer());
        return;
    }
    for (AbstractModel *child : model->children())
        collectLayers(child, layers);
}

std::vector<AbstractLayer *> topLayers(AbstractModel *model)
{
    std::vector<AbstractLayer *> layers;
    collectLayers(model, layers);
    return layers;
}

}

/// The view itself. Its descriptor is free again when it dies.
class KRootContext final : public AbstractContext {
public:
    KRootContext(AbstractRootModel *root, int visualDescriptor, int selDescriptor, int layoutType)
        : m_root(root->m_life)
        , m_visualDescriptor(visualDescriptor)
        , m_selDescriptor(selDescriptor)
        , m_layoutType(layoutType)
    {
    }
    // Descriptor 1 sits in slot 0, hence the subtraction. If the root has gone first, the lock
    // fails and there is no slot left to clear.
    ~KRootContext() override
    {
        if (const auto root = m_root.lock())
            (*root)->m_contexts[static_cast<size_t>(m_visualDescriptor - 1)] = nullptr;
    }

    drawing::IThemeAgent *getTheme() const override
    {
        const auto root = m_root.lock();
        AbstractGlobalData *data = root ? (*root)->getGlobalData() : nullptr;
        return data ? data->getThemeAgent() : nullptr;
    }
    QTransform getScreenTransform() const override
    {
        if (const auto root = m_root.lock()) {
            for (const auto &entry : (*root)->visuals()) {
                if (entry.descriptor == m_visualDescriptor)
                    return entry.visual->transform();
            }
        }
        return QTransform();
    }
    int getLayoutType() const override { return m_layoutType; }
    int getVisualDescriptor() const override { return m_visualDescriptor; }
    int getSelDescriptor() const override { return m_selDescriptor; }
    // Lists the living views that share this one's selection descriptor, itself included. Slots of
    // dead views are null and are passed over.
    std::vector<int> getVIDsFromSID() const override
    {
        std::vector<int> descriptors;
        if (const auto root = m_root.lock()) {
            for (const AbstractContext *context : (*root)->m_contexts) {
                if (context && context->getSelDescriptor() == m_selDescriptor)
                    descriptors.push_back(context->getVisualDescriptor());
            }
        }
        return descriptors;
    }

private:
    std::weak_ptr<AbstractRootModel *> m_root;
    int m_visualDescriptor, m_selDescriptor, m_layoutType;
};

// With descriptors 1 and 3 in use, 2 is given out again; with 1 to 3 in use, the list grows and
// gives 4. As numbers come back, what models and layers keep under an old one must be gone before
// its context dies, or the next view would find it as its own.
AbstractContext *AbstractRootModel::allotContext(int selDescriptor, int layoutType)
{
    // The smallest free one, since slides keep something for each descriptor and thumbnails come by the thousand.
    auto place = std::find(m_contexts.begin(), m_contexts.end(), nullptr);
    if (place == m_contexts.end())
        place = m_contexts.insert(place, nullptr);
    const int descriptor = static_cast<int>(place - m_contexts.begin()) + 1;
    return *place = new KRootContext(this, descriptor, selDescriptor, layoutType);
}

// Visuals are made on first request: the model's layer leads to its control for the view, and that
// control's factory makes the visual. Anything missing on the way gives null and records nothing,
// so a later call tries again.
AbstractVisual *AbstractModel::getVisual(AbstractContext *context)
{
    if (!context)
        return nullptr;
    const auto known = findEntry(m_visuals, context->getVisualDescriptor());
    if (known != m_visuals.end())
        return known->visual;
    AbstractLayer *layer = getLayer();
    AbstractLayerControl *control = layer ? layer->getLayerControl(context) : nullptr;
    AbstractVisualFactory *factory = control ? control->getVisualFactory() : nullptr;
    if (!factory)
        return nullptr;
    AbstractVisual *visual = factory->createNormalVisual(this, control->getContext());
    if (visual)
        addVisual(control->getContext(), visual);
    return visual;
}

AbstractVisual *AbstractModel::getActiveVisual()
{
    AbstractLayer *layer = getRoot() ? getLayer() : nullptr;
    return layer ? getVisual(layer->getActiveContext()) : nullptr;
}

// The list takes over the caller's reference: none is added here, but dropVisuals and
// destroyDataOfView release one. A second entry for the same view is not noticed, so search first,
// as getVisual does.
void AbstractModel::addVisual(AbstractContext *context, AbstractVisual *visual)
{
    visual->setModel(this);
    m_visuals.push_back({ context->getVisualDescriptor(), context, visual });
}

void AbstractModel::dropVisuals()
{
    // The list is emptied before the first release, so code that runs during a release finds no
    // entry and leaves the loop undisturbed.
    for (const ViewVisual &entry : std::exchange(m_visuals, {}))
        entry.visual->decRef();
}

/// Everything that any view has of this model and those below it.
void AbstractModel::destroyAllViewData()
{
    // Children go first because a layer's control is made by the one above it: the lower ones are
    // taken down while the upper still stands.
    for (AbstractModel *child : m_children)
        child->destroyAllViewData();
    while (m_ownLayer && !m_ownLayer->m_controls.empty())
        m_ownLayer->destroyControl(m_ownLayer->m_controls.back().descriptor);
    dropVisuals();
}

void AbstractModel::destroyDataOfView(AbstractContext *context)
{
    destroyDataOfView(context->getVisualDescriptor());
}

// Takes down one view's share from the bottom up: the children's, then this model's visual, then
// its layer's control. The early return is only for models with their own layer; through others
// the walk goes on even if they have no visual.
void AbstractModel::destroyDataOfView(int descriptor)
{
    // A view has nothing below a layer that it never showed, such as all slides but one.
    if (m_ownLayer && !m_ownLayer->getLayerControlNoCreate(descriptor) && findEntry(m_visuals, descriptor) == m_visuals.end())
        return;
    for (AbstractModel *child : m_children)
        child->destroyDataOfView(descriptor);
    const auto entry = findEntry(m_visuals, descriptor);
    if (entry != m_visuals.end()) {
        AbstractVisual *visual = entry->visual;
        m_visuals.erase(entry);
        visual->decRef();
    }
    if (m_ownLayer)
        m_ownLayer->destroyControl(descriptor);
}

void AbstractModel::leaveUILOfView(AbstractContext *context)
{
    for (AbstractModel *child : m_children)
        child->leaveUILOfView(context);
    // Looked up without creating, as a control that was never made has nothing to leave.
    if (m_ownLayer) {
        if (AbstractLayerControl *control = m_ownLayer->getLayerControlNoCreate(context->getVisualDescriptor()))
            control->onLeaveUIL();
    }
}

void AbstractModel::markAllVisualGeometryDirty()
{
    for (const ViewVisual &entry : m_visuals)
        entry.visual->markGeometryDirty();
    for (AbstractModel *child : m_children)
        child->markAllVisualGeometryDirty();
}

void AbstractModel::tellVisualsOfRemoval(AbstractModel *child, int index)
{
    // A range loop, unlike those of the layer hooks below: the callback must neither add nor drop
    // visuals of this model.
    for (const ViewVisual &entry : m_visuals)
        entry.visual->afterRemoveChildModel(child, index);
}

// A visual hears of a move as a removal followed by an insertion, so the target index counts with
// the child already taken out. Moving A in A, B, C from 0 to 2 passes through B, C and ends as B,
// C, A.
void AbstractModel::tellVisualsOfMove(AbstractModel *child, int from, int to)
{
    for (const ViewVisual &entry : m_visuals) {
        entry.visual->afterRemoveChildModel(child, from);
        entry.visual->afterChildModelInserted(child, to);
    }
}

AbstractLayerControl *AbstractLayer::getLayerControlNoCreate(int visualDescriptor) const
{
    const auto known = findEntry(m_controls, visualDescriptor);
    return known == m_controls.end() ? nullptr : known->control;
}

// Goes up until a layer has a control for this view, then makes the missing ones on the way back
// down, each by the factory of the one above. With three nested layers of which only the top has a
// control, asking the third makes the second first. A layer with none above it can get its control
// only through addControl; without that the result is null.
AbstractLayerControl *AbstractLayer::getLayerControl(AbstractContext *context)
{
    if (!context)
        return nullptr;
    if (AbstractLayerControl *known = getLayerControlNoCreate(context->getVisualDescriptor()))
        return known;
    AbstractLayer *above = getSupLayer();
    AbstractLayerControl *parent = above ? above->getLayerControl(context) : nullptr;
    AbstractVisualFactory *factory = parent ? parent->getVisualFactory() : nullptr;
    if (!factory)
        return nullptr;
    AbstractLayerControl *control = factory->createLayerControl(this, parent->getContext());
    if (control)
        addControl(parent->getContext(), control);
    return control;
}

void AbstractLayer::addControl(AbstractContext *context, AbstractLayerControl *control)
{
    m_controls.push_back({ context->getVisualDescriptor(), control });
}

void AbstractLayer::destroyControl(int visualDescriptor)
{
    const auto known = findEntry(m_controls, visualDescriptor);
    if (known == m_controls.end())
        return;
    AbstractLayerControl *control = known->control;
    // The control is still listed during this call, so it can be found through its layer. The call
    // may change the list, which is why the entry is searched again afterwards, but it must leave
    // this entry in place. Deletion follows the erase, so that no search finds a half-destroyed
    // control.
    control->onLayerDestroy();
    m_controls.erase(findEntry(m_controls, visualDescriptor));
    delete control;
}

// The hooks' default work. Lists are walked by index, since a listener may make further controls.

void AbstractLayer::onLayerBeforeAddModel(AbstractModel *, AbstractModel *, int)
{
}

void AbstractLayer::onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index)
{
    // Collected once, before anyone is told. Selections hear first, then controls, then the
    // parent's visuals; each selection and control hears of the model before its layers.
    const auto layers = topLayers(model);
    for (size_t i = 0; i < m_selections.size(); ++i) {
        m_selections[i]->onAfterLayerAddModel(model);
        for (AbstractLayer *layer : layers)
            m_selections[i]->onAfterLayerAddSubLayer(layer);
    }
    for (size_t i = 0; i < m_controls.size(); ++i) {
        m_controls[i].control->onLayerAddModel(parent, model);
        for (AbstractLayer *layer : layers)
            m_controls[i].control->onLayerAddSubLayer(layer);
    }
    for (size_t i = 0; i < parent->m_visuals.size(); ++i)
        parent->m_visuals[i].visual->afterChildModelInserted(model, index);
}

void AbstractLayer::onLayerBeforeRemoveModel(AbstractModel *parent, AbstractModel *model, int)
{
    // The reverse of adding within each listener: first the layers, then the model. Visuals are
    // not told here; tellVisualsOfRemoval does that.
    const auto layers = topLayers(model);
    for (size_t i = 0; i < m_selections.size(); ++i) {
        for (AbstractLayer *layer : layers)
            m_selections[i]->onBeforeLayerRemoveSubLayer(layer);
        m_selections[i]->onBeforeLayerRemoveModel(model);
    }
    for (size_t i = 0; i < m_controls.size(); ++i) {
        for (AbstractLayer *layer : layers)
            m_controls[i].control->onLayerRemoveSubLayer(layer);
        m_controls[i].control->onLayerRemoveModel(parent, model);
    }
}

void AbstractLayer::onLayerAfterRemoveModel(AbstractModel *model)
{
    for (size_t i = 0; i < m_controls.size(); ++i)
        m_controls[i].control->onLayerAfterRemoveModel(model);
}

void AbstractLayer::onLayerBeforeModelChange(AbstractModel *model, unsigned hints)
{
    // Visuals before controls, the opposite of the order after the change. Only the changed
    // model's visuals are told, but all controls of this layer.
    for (size_t i = 0; i < model->m_visuals.size(); ++i)
        model->m_visuals[i].visual->beforeChangeModel(model, hints);
    for (size_t i = 0; i < m_controls.size(); ++i)
        m_controls[i].control->onLayerModelBeforeChange(model, hints);
}

void AbstractLayer::onLayerAfterModelChanged(AbstractModel *model, unsigned hints)
{
    for (size_t i = 0; i < m_controls.size(); ++i)
        m_controls[i].control->onLayerModelAfterChanged(model, hints);
    for (size_t i = 0; i < model->m_visuals.size(); ++i)
        model->m_visuals[i].visual->onModelChanged(model, hints);
}

void AbstractLayer::onSelectionChange(AbstractSelection *selection, int, AbstractModel *model)
{
    for (size_t i = 0; i < m_controls.size(); ++i) {
        AbstractLayerControl *control = m_controls[i].control;
        // Several views can share a selection, so each control with its descriptor is told; one
        // without a context is skipped.
        if (control->getContext() && control->getContext()->getSelDescriptor() == selection->getSelectionId())
            control->onSelectionChange(model);
    }
    if (AbstractRootModel *root = getRootModel())
        root->onSelectionBelowChanged(this, selection->getSelectionId());
}
