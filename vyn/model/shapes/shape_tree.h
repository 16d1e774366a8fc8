#pragma once
#include "core/drawing/shape_tree.h"
#include "vyn/model/shapes/placeholder.h"

#include <memory>

class SlideLayer;
class VynIndividualShape;
struct ISlideBase;

/// The shapes of one slide, notes page, master or layout. Makes the kind of shape that the page needs, and tells
/// animation, guides and followers what happens to the shapes.
class VynShapeTree : public drawing::ShapeTree {
public:
    VynShapeTree();
    ~VynShapeTree() override;

    void init(IKDrawingDataMgr *data, ISlideBase *slide);
    ISlideBase *getSlide() const { return m_slide; }
    SlideLayer *getSlideLayer() const;

    /// A shape that is made a placeholder next: it can't be grouped. Index -1 is the top.
    VynIndividualShape *createShapeForPlaceholder(int type, int index);

    int getModelType() const override { return ModelType::ShapeTree; }
    int getLayerType() const override { return LayerType::ShapeTree; }
    drawing::AbstractShape *_createIndividualShape(int type, int index) override;
    drawing::GroupShape *_createGroupShape(int index) override;
    drawing::BackgroundShape *getBackground(int which) override;
    AbstractSelection *createSelection(int selectionId) override;
    AbstractModel *createChartLayer() override;
    drawing::KDynamicShapeFactory *createDynamicShapeFactory() override;
    drawing::AbstractShapeIDAllocate *getIDAllocate() override;
    drawing::ShapeTreeApiFactory *getApiFactory() override;

    void fireDrawingChange(drawing::AbstractShape *shape) override;
    void notifyInsertShapes(const std::vector<drawing::AbstractShape *> &shapes) override;
    void notifyModifyShapes(const std::vector<drawing::AbstractShape *> &shapes, const std::vector<unsigned> &hints) override;
    void notifyMoveShapes(const std::vector<drawing::AbstractShape *> &shapes) override;
    void notifyRemovedShapes() override;

    void beforeInsertModelInTransaction(AbstractModel *parent, AbstractModel *model, int index) override;
    void onLayerBeforeAddModel(AbstractModel *parent, AbstractModel *model, int index) override;
    void onLayerBeforeRemoveModel(AbstractModel *parent, AbstractModel *model, int index) override;
    void onLayerAfterRemoveModel(AbstractModel *model) override;
    void onLayerAfterModelChanged(AbstractModel *model, unsigned hints) override;

private:
    void notifyGuildLinesBeforeRemoveShape(IKShape *shape);

    ISlideBase *m_slide = nullptr;
    std::unique_ptr<drawing::AbstractShapeIDAllocate> m_idAllocator;
    std::unique_ptr<drawing::ShapeTreeApiFactory> m_apiFactory;
};
