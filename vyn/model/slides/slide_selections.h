#pragma once
#include "core/layer/selection.h"

#include <set>
#include <utility>
#include <vector>

class SlideContainer;
class SlideLayer; // vyn/model/slides/slide_layer.h

/// Effects that somebody chose in a list of them. The animations above the models know what it means.
struct KEzuEffectSelection {
    std::vector<int> ids {};
    std::vector<const AbstractModel *> shapes {}; ///< that were selected then; only compared
    std::vector<int> paragraphs {}; ///< the same of the text in one of them
    std::set<std::pair<unsigned, int>> unfolded {}; ///< texts whose paragraphs are listed one by one: shape and group
};

/// Of one slide: its shape tree is the only thing to select in.
class SlideSelection : public DefaultSingleSubLayerSelection {
public:
    using DefaultSingleSubLayerSelection::DefaultSingleSubLayerSelection;
    /// A background never is.
    bool isSelected(AbstractModel *model) override;

    KEzuEffectSelection effects;
};

/// Of one category of slides, in one window: the slide that is shown, and the selected ones in the order of selecting.
/// A slide may be shown without being selected, while the list is empty.
class SlideContainerSelection : public AbstractSelectionImplBase {
public:
    explicit SlideContainerSelection(int selectionId)
        : m_id(selectionId)
    {
    }

    void appendSlide(SlideLayer *slide);
    void removeSlide(SlideLayer *slide);
    void clearSelectedSlides();
    void setDisplayedSlide(SlideLayer *slide, int separatorPosition);
    /// Where the insertion mark stands in the thumbnails.
    int getSeparatorPos() const { return m_state.separator; }
    SlideLayer *getActiveSlide();
    SlideLayer *getDisplayedSlide() const { return m_playerSlide ? m_playerSlide : m_state.displayed; }
    SlideLayer *getDefaultDisplaySlide() const { return m_state.selected.empty() ? m_state.displayed : nullptr; }
    std::vector<SlideLayer *> getSelectedSlides() const { return m_state.selected; }
    /// The slide show is at it; null when no show runs.
    void setPlayerDisplayedSlide(SlideLayer *slide) { m_playerSlide = slide; }
    SlideLayer *getPlayerDisplayedSlide() const { return m_playerSlide; }

    int getSelectModelCount() override { return 0; }
    AbstractModel *getSelectModel(int) override { return nullptr; }
    AbstractLayer *getActiveSubLayer() override;
    AbstractLayer *getLayer() override;
    void initLayer(AbstractLayer *layer) override;
    int getSelectionId() override { return m_id; }
    bool needToRecordInTransaction() override;
    IMVCSelectionData *createSeletionDataCopy() override;
    void clearSelectionContent() override;
    bool doSomethingForSubLayerSeletModel(AbstractLayer *layer, int option) override;
    bool hasSelectionContentInnerLayer() override { return !m_state.selected.empty(); }
    void onAfterLayerAddSubLayer(AbstractLayer *layer) override;
    void onBeforeLayerRemoveSubLayer(AbstractLayer *layer) override;
    /// Whoever heard that a slide goes may have chosen it again.
    void leaveRemoved();

    void _selectModelInLeafActiveLayer(AbstractModel *, int) override { }
    bool _isModelSelectedSelf(AbstractModel *) override { return false; }
    bool _isSubLayerSelectedSelf(AbstractLayer *layer) override;
    void _selectSubLayerSelf(AbstractLayer *layer, int option, bool inside) override;
    void _deselectModelSelf(AbstractModel *) override { }
    void _clearSubLayerSelf(AbstractLayer *layer) override;

private:
    /// Whoever hears of a choice may delete what is chosen: it isn't to be shown then.
    bool isGone(const SlideLayer *slide) const;
    struct State {
        SlideContainer *container = nullptr;
        SlideLayer *displayed = nullptr;
        std::vector<SlideLayer *> selected;
        int separator = 0;
    };
    class SlideContainerSelectionData;
    class DisplayCheck;

    void fire(SlideLayer *slide, int event);
    void keepOnly(SlideLayer *slide);
    bool needAutoSelect();
    void selectAlone(SlideLayer *slide);
    SlideLayer *neighbourOf(SlideLayer *slide);

    int m_id;
    State m_state;
    SlideLayer *m_playerSlide = nullptr;
};
