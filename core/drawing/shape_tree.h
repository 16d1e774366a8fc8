#pragma once
#include "core/drawing/background_shape.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_id.h"
#include "core/base/ptr.h"
#include "core/layer/layer.h"

#include <vector>

namespace drawing {

class KDynamicShapeFactory;
class ShapeTreeApiFactory;

/// The shape tree as a drawing that scripts and importers put shapes on.
class AbstractCanvas : public IKDrawingCanvas {
public:
    /// Null fails: nothing can be drawn without a picture store.
    HRESULT init(IKDrawingDataMgr *data);
    HRESULT SetParent(IUnknown *parent);
    IUnknown *canvasParent() const { return m_parent; }
    virtual IKDrawingDataMgr *drawingDataMgr() const { return m_data.get(); }

    HRESULT CreateShape(LONG type, IKShape **out, LONG reserved, LONG option, LONG position) override;
    HRESULT AddShape(IKShape *shape, const RECT &place, LONG position) override;
    HRESULT GetRootShape(IKShapeContainer **out) override;
    HRESULT GetDrawingDataMgr(IKDrawingDataMgr **out) override;
    HRESULT CreateShapeRange(IKShapeRange **out) override;
    HRESULT Register(IKDataChangeNotify *listener) override;
    HRESULT Unregister(IKDataChangeNotify *listener) override;

protected:
    ~AbstractCanvas() = default;
    virtual ShapeTree *canvasTree() = 0;
    const std::vector<IKDataChangeNotify *> &listeners() const { return m_listeners; }

private:
    zbase::tv_stdptr<IKDrawingDataMgr> m_data;
    IUnknown *m_parent = nullptr; ///< not counted
    std::vector<IKDataChangeNotify *> m_listeners;
};

/// All shapes of one page: the outermost group, which has no place of its own.
///
/// The program's trees say which classes their shapes have (_createIndividualShape, _createGroupShape) and listen to
/// changes through the hooks of the layer.
class ShapeTree : public GroupShape, public AbstractCanvas, public DefaultLayer {
public:
    ShapeTree();
    ~ShapeTree() override;

    HRESULT init(IKDrawingDataMgr *data, bool reserved);

    int getModelType() const override;
    int getLayerType() const override { return LayerType::ShapeTree; }

    /// Makes a shape as the tree's top child. Borrowed; it has no place yet.
    AbstractShape *createIndividualShape(PresetShapeType type);
    /// Index -1 is the top. The tree holds the new shape.
    virtual AbstractShape *_createIndividualShape(int type, int index);
    virtual GroupShape *_createGroupShape(int index);
    /// A shape or group of this tree's class that is in no tree, with one reference for the caller.
    AbstractShape *makeDetachedShape(bool group);
    /// The page's background, null when it has none of its own.
    virtual BackgroundShape *getBackground(int which);
    /// For what people draw on a chart of this tree, with one reference for the caller.
    virtual ShapeTree *createUserShapeTree();
    /// The caller owns it.
    virtual KDynamicShapeFactory *createDynamicShapeFactory();
    /// Makes automation objects; null when this tree has none.
    virtual ShapeTreeApiFactory *getApiFactory() { return nullptr; }
    virtual AbstractShapeIDAllocate *getIDAllocate();

    /// The connectors of this tree. Costs nothing for trees without any.
    const std::vector<AbstractShape *> &connectors();

    // Told after each transaction and replay, once for all shapes that it concerned.
    virtual void notifyInsertShapes(const std::vector<AbstractShape *> &shapes);
    virtual void notifyModifyShapes(const std::vector<AbstractShape *> &shapes, const std::vector<unsigned> &hints);
    virtual void notifyMoveShapes(const std::vector<AbstractShape *> &shapes);
    virtual void notifyRemovedShapes();
    /// The drawing looks different; null stands for more than one shape.
    virtual void fireDrawingChange(AbstractShape *shape);

    AbstractSelection *createSelection(int selectionId) override;
    void onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index) override;
    void onLayerAfterRemoveModel(AbstractModel *model) override;
    void doAfterTransaction(ZavTransactionType type) override;

    uint32_t AddRef() override { return GroupShape::AddRef(); }
    uint32_t Release() override { return GroupShape::Release(); }
    HRESULT QueryInterface(const GUID &id, void **out) override { return GroupShape::QueryInterface(id, out); }
    HRESULT SetParent(IUnknown *parent) override { return AbstractCanvas::SetParent(parent); }
    IKDrawingCanvas *GetCanvas() override { return this; }
    HRESULT AddShape(IKShape *shape) override { return GroupShape::AddShape(shape); }
    HRESULT AddShape(IKShape *shape, const RECT &place, LONG position) override
    {
        return AbstractCanvas::AddShape(shape, place, position);
    }
    HRESULT AddShape(IKShape *shape, LONG position, LONG reserved) override
    {
        return GroupShape::AddShape(shape, position, reserved);
    }

protected:
    bool queryFace(const GUID &id, void **out) override;
    ShapeTree *canvasTree() override { return this; }

private:
    friend class AbstractShape;

    void reserveIds(AbstractShape *shape);
    void appendObjectCommands(AbstractModel *model, bool added);
    void forgetConnectors() { m_connectorsKnown = false; }

    std::unique_ptr<AbstractShapeIDAllocate> m_ids;
    std::vector<AbstractShape *> m_connectors;
    bool m_connectorsKnown = false;
};

}
