/*
 * Keeps the selected shapes of a layer and at most one active sub-layer inside one of them, and
 * reports changes as events. Selecting a shape first leaves the active sub-layer and then drops
 * shapes that may not stay beside it; selecting a sub-layer makes its host the selection. Shapes
 * are borrowed here, so onBeforeLayerRemoveModel must be called before one goes. Face shows the
 * same list as a live range, while ShapeTreeSelectionData is a copy that owns its shapes and can
 * restore them.
 */
#include "core/drawing/shape_selection.h"

#include "core/base/com_object.h"
#include "core/drawing/shape_range.h"
#include "core/layer/change_hints.h"
#include "core/layer/layer.h"

#include <algorithm>

namespace drawing {

// Counts its own references and may outlive the selection. After forget() it acts as an empty
// range: the count is 0, adding and removing fail, and Reset still succeeds.
class ShapeTreeSelection::Face : public IKShapeSelection {
    Z_MAP_BEGIN(Face)
    Z_ITEM(IKShapeSelection)
    Z_ITEM_AS(IKShapeRange, IKShapeSelection)
    Z_MAP_END
public:
    explicit Face(ShapeTreeSelection *selection)
        : m_selection(selection)
    {
    }
    virtual ~Face() = default;
    void forget() { m_selection = nullptr; }

    HRESULT GetShapeCount(LONG *out) override
    {
        if (!out)
            return E_INVALIDARG;
        *out = m_selection ? m_selection->getSelectedShapeCount() : 0;
        return S_OK;
    }
    HRESULT GetShapeByIndex(LONG index, IKShape **out) override
    {
        return give(m_selection ? m_selection->getSelectedShape(index) : nullptr, out);
    }
    HRESULT GetShapeByID(LONG id, IKShape **out) override
    {
        for (int i = 0; m_selection && i < m_selection->getSelectedShapeCount(); ++i) {
            if (LONG(m_selection->getSelectedShape(i)->id()) == id)
                return GetShapeByIndex(i, out);
        }
        return give(nullptr, out);
    }
    // The position is ignored, since the order is that in which shapes were selected.
    HRESULT AddShape(IKShape *shape, LONG, LONG) override
    {
        if (!m_selection || !shape)
            return E_FAIL;
        m_selection->selectModel(shape->coreShape(), AddToSelection);
        return S_OK;
    }
    HRESULT RemoveShape(IKShape *shape) override
    {
        if (!m_selection || !shape)
            return E_FAIL;
        m_selection->deselectModel(shape->coreShape());
        return S_OK;
    }
    HRESULT Reset() override
    {
        if (m_selection)
            m_selection->clearSelectionContent();
        return S_OK;
    }
    HRESULT Update() override
    {
        for (int i = 0; m_selection && i < m_selection->getSelectedShapeCount(); ++i)
            m_selection->getSelectedShape(i)->notifyModelChanged(ChangeHint::Name);
        return S_OK;
    }
    HRESULT GetCommonProperty(uint32_t id, ZVALUE *out) override { return commonProperty(this, id, out); }
    HRESULT SetCommonProperty(uint32_t id, ZVALUE value) override { return setCommonProperty(this, id, value); }

private:
    // The one place that hands out shapes: it clears the output on failure and takes the reference
    // the caller must release.
    static HRESULT give(AbstractShape *shape, IKShape **out)
    {
        if (!out)
            return E_INVALIDARG;
        *out = shape;
        if (!shape)
            return E_INVALIDARG;
        shape->incRef();
        return S_OK;
    }

    ShapeTreeSelection *m_selection;
};

namespace {

// Holds references because undo may take a shape out of the tree while this copy waits. The layer
// is a bare pointer and must live longer than the copy.
class ShapeTreeSelectionData final : public IMVCSelectionData {
public:
    ShapeTreeSelectionData(AbstractLayer *layer, AbstractLayer *active, const std::vector<AbstractShape *> &shapes)
        : m_layer(layer)
        , m_active(active ? active->getModel() : nullptr)
        , m_shapes(shapes.begin(), shapes.end())
    {
    }
    void restoreSelection(int selectionId) override
    {
        AbstractSelection *selection = m_layer->getSelection(selectionId);
        selection->clearSelectionContent();
        for (const auto &shape : m_shapes) {
            // Undo may have taken a shape out that was selected then.
            if (shape->getLayer() == m_layer)
                selection->selectModel(shape.get(), AddToSelection);
        }
        // Must come after the shapes, as selecting a shape leaves the active sub-layer. It is
        // skipped if the content no longer has a layer directly below this one.
        if (m_active && m_active->ownLayer() && m_active->ownLayer()->getSupLayer() == m_layer)
            selection->selectSubLayer(m_active->ownLayer(), ReplaceSelection, false);
    }
    IMVCSelectionData *clone() const override { return new ShapeTreeSelectionData(*this); }

private:
    AbstractLayer *m_layer;
    ObjectRef<AbstractModel> m_active;
    std::vector<ObjectRef<AbstractShape>> m_shapes;
};

// Climbs from the content's model to the nearest shape around it, or gives null if there is none.
AbstractShape *hostOf(AbstractLayer *content)
{
    AbstractModel *model = content ? content->getModel() : nullptr;
    while (model && !dynamic_cast<AbstractShape *>(model))
        model = model->getParent();
    return dynamic_cast<AbstractShape *>(model);
}

}

ShapeTreeSelection::ShapeTreeSelection(int selectionId)
    : m_id(selectionId)
{
}

ShapeTreeSelection::~ShapeTreeSelection()
{
    // Others may still hold the face, which must not reach back into a destroyed selection.
    if (m_face)
        m_face->forget();
}

AbstractShape *ShapeTreeSelection::getSelectedShape(int index) const
{
    return index >= 0 && index < getSelectedShapeCount() ? m_shapes[size_t(index)] : nullptr;
}

IKShapeSelection *ShapeTreeSelection::getShapeSelection()
{
    // Made on first use and then kept, so later calls give the same object.
    if (!m_face)
        m_face.attach(zbase::KComObject<Face>::create(this));
    return m_face.get();
}

IMVCSelectionData *ShapeTreeSelection::createSeletionDataCopy()
{
    return new ShapeTreeSelectionData(m_layer, m_active, m_shapes);
}

void ShapeTreeSelection::leaveActiveSubLayer()
{
    if (m_active)
        clearSublayerSelection(m_active);
}

void ShapeTreeSelection::clearSelectionContent()
{
    // The content goes before its host. The shapes then leave from the back, each with an event of
    // its own.
    leaveActiveSubLayer();
    while (!m_shapes.empty())
        _deselectModelSelf(m_shapes.back());
}

void ShapeTreeSelection::onBeforeLayerRemoveModel(AbstractModel *model)
{
    // Selected members of a group go with it.
    const auto *removed = dynamic_cast<AbstractShape *>(model);
    if (!removed || !removed->isGroupShape())
        return _deselectModelSelf(model);
    // A copy, because deselecting erases from m_shapes during the loop.
    const std::vector<AbstractShape *> selected = m_shapes;
    for (AbstractShape *shape : selected) {
        if (model->isAncestorOf(shape))
            _deselectModelSelf(shape);
    }
}

// Keeps groups and their members apart even when adding. With A and C selected, adding the group G
// of A and B drops A and leaves C, G; adding A while G is selected drops G.
void ShapeTreeSelection::_selectModelInLeafActiveLayer(AbstractModel *model, int option)
{
    auto *shape = dynamic_cast<AbstractShape *>(model);
    if (!shape)
        return;
    leaveActiveSubLayer();
    // Most shapes neither lie in a group nor are one. Thousands of them are selected together.
    const bool isGroup = shape->isGroupShape(), isMember = shape->isChildShape(), mayGo = option == ReplaceSelection || isGroup || isMember;
    const std::vector<AbstractShape *> selected = mayGo ? m_shapes : std::vector<AbstractShape *>();
    for (AbstractShape *other : selected) {
        const bool related = other != shape && ((isMember && other->isAncestorOf(shape)) || (isGroup && other->isChildShape() && shape->isAncestorOf(other)));
        // The shape itself is spared, so replacing a selection by a shape already in it sends no
        // events for that shape.
        if (related || (option == ReplaceSelection && other != shape))
            _deselectModelSelf(other);
    }
    if (_isModelSelectedSelf(shape))
        return;
    m_shapes.push_back(shape);
    fireSelectionEvent(m_layer, SelectionJoined, shape);
}

bool ShapeTreeSelection::_isModelSelectedSelf(AbstractModel *model)
{
    return std::find(m_shapes.begin(), m_shapes.end(), model) != m_shapes.end();
}

void ShapeTreeSelection::_selectSubLayerSelf(AbstractLayer *layer, int option, bool inside)
{
    AbstractSelectionImplBase::_selectSubLayerSelf(layer, option, inside);
    if (layer == m_active)
        return;
    leaveActiveSubLayer();
    if (AbstractShape *host = hostOf(layer))
        _selectModelInLeafActiveLayer(host, ReplaceSelection);
    // Set only after the host is selected, because that step calls leaveActiveSubLayer and would
    // end the new sub-layer at once.
    m_active = layer;
    fireSelectionEvent(m_layer, SelectionJoined, layer->getModel());
}

// Does nothing, and sends nothing, for a model that is not selected.
void ShapeTreeSelection::_deselectModelSelf(AbstractModel *model)
{
    // Mostly the last one, as when all go.
    const auto place = [&] { return std::find(m_shapes.rbegin(), m_shapes.rend(), model); };
    if (place() == m_shapes.rend())
        return;
    // If the host of the active content goes, the content must be left first, or a sub-layer would
    // stay active inside an unselected shape.
    if (m_active && hostOf(m_active) == model)
        leaveActiveSubLayer();
    // Searched again, as leaving the sub-layer sends events and an older iterator might no longer
    // hold. A reverse iterator's base lies one place further on: for B in A, B, C it is C, so
    // next() is needed to hit B.
    m_shapes.erase(std::next(place()).base());
    fireSelectionEvent(m_layer, SelectionLeft, model);
}

void ShapeTreeSelection::_clearSubLayerSelf(AbstractLayer *layer)
{
    AbstractSelectionImplBase::_clearSubLayerSelf(layer);
    if (layer != m_active)
        return;
    // Reset before the event, so that listeners no longer see the layer as active. The host shape
    // stays selected.
    m_active = nullptr;
    fireSelectionEvent(m_layer, SublayerLeft, layer->getModel());
}

}
