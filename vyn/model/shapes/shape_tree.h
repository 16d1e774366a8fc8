#pragma once
#include "core/drawing/shape_tree.h"
#include "vyn/model/design/lent_words.h"
#include "vyn/model/layouts/handed_on_texts.h"
#include "vyn/model/shapes/placeholder.h"

#include <QHash>

#include <optional>

class SlideLayer; // vyn/model/slides/slide_layer.h
class VynIndividualShape; // vyn/model/shapes/individual_shape.h
struct ISlideBase;

/// The shapes of one slide, notes page, master or layout. Makes the kind of shape that the page needs, and tells guides
/// and followers what happens to its placeholders.
class VynShapeTree : public drawing::ShapeTree {
public:
    void init(IKDrawingDataMgr *data, ISlideBase *slide);
    ISlideBase *getSlide() const { return m_slide; }
    SlideLayer *getSlideLayer() const;

    /// A shape that is made a placeholder next: it can't be grouped. Index -1 is the top.
    VynIndividualShape *createShapeForPlaceholder(int type, int index);

    using Placeholders = QHash<quint64, VynIndividualShape *>;
    /// What findMatchingPlaceholder found here, until shapes or placeholders change.
    std::optional<Placeholders> &knownPlaceholders() { return m_knownPlaceholders; }

    /// The automation objects lie above the models; they say here how the factory of a tree is made. The tree owns it.
    using ApiFactoryMaker = drawing::ShapeTreeApiFactory *(*)(VynShapeTree *tree);
    static void setApiFactoryMaker(ApiFactoryMaker maker);

    VynShapeTree();
    ~VynShapeTree() override;
    int getModelType() const override { return ModelType::ShapeTree; }
    drawing::ShapeTreeApiFactory *getApiFactory() override;
    drawing::KDynamicShapeFactory *createDynamicShapeFactory() override;
    drawing::ShapeTree *createUserShapeTree() override;
    drawing::AbstractShape *_createIndividualShape(int type, int index) override;
    drawing::GroupShape *_createGroupShape(int index) override;
    drawing::BackgroundShape *getBackground(int which) override;
    void fireDrawingChange(drawing::AbstractShape *shape) override;
    void notifyInsertShapes(const std::vector<drawing::AbstractShape *> &shapes) override;
    void notifyModifyShapes(const std::vector<drawing::AbstractShape *> &shapes, const std::vector<unsigned> &hints) override;
    void notifyMoveShapes(const std::vector<drawing::AbstractShape *> &shapes) override;
    void notifyRemovedShapes() override;

    void onSelfAfterTransaction(ZavTransactionType type) override;
    void beforeInsertModelInTransaction(AbstractModel *parent, AbstractModel *model, int index) override;
    void onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index) override;
    void onLayerBeforeRemoveModel(AbstractModel *parent, AbstractModel *model, int index) override;
    void onLayerAfterRemoveModel(AbstractModel *model) override;
    void onLayerBeforeModelChange(AbstractModel *model, unsigned hints) override;
    void onLayerAfterModelChanged(AbstractModel *model, unsigned hints) override;

protected:
    /// Gives a new shape what the presentation keeps with each, and puts it into the tree.
    template <class Shape> Shape *place(Shape *shape, int index)
    {
        addRecords(shape);
        return adopt(this, shape, index);
    }

private:
    void addRecords(drawing::AbstractShape *shape);

    ISlideBase *m_slide = nullptr;
    QHash<unsigned, QPointF> m_formerPlaces; ///< of shapes that are being moved away from their locked paths; EMU
    HandedOnTexts m_handedOnTexts;
    LentWords m_lentWords;
    std::optional<Placeholders> m_knownPlaceholders;
    std::unique_ptr<drawing::ShapeTreeApiFactory> m_apiFactory; ///< made on first request
};

/// The placeholders that inherit from this one: of layouts, slides or notes pages.
std::vector<VynIndividualShape *> placeholderFollowers(const VynIndividualShape *shape);

/// For work that changes the same placeholders of masters again and again, while none comes, goes or turns to another page:
/// their followers are sought once.
class KeptFollowers {
public:
    KeptFollowers();
    ~KeptFollowers();
    KeptFollowers(const KeptFollowers &) = delete;
};
