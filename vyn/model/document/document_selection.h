#pragma once
#include "core/base/types.h"
#include "core/layer/selection.h"

class SlideContainer;
class SlideContainerSelection;
class SlideLayer;
class VynDocumentLayer;
struct IHandoutMaster;
struct IMasterBase;
struct INotesMaster;
struct INotesPage;
struct ISlide;
struct ISlideBase;

/// Where the insertion mark stands in the thumbnails; 0: nowhere.
using VYNSeparatorPos = int;

/// The selection of one window, seen from the document: one container of slides is active, and its selection holds the
/// slide that is shown, the selected slides, and all below.
class VynDocumentSelection : public AbstractSelectionImplBase {
public:
    explicit VynDocumentSelection(int selectionId)
        : m_id(selectionId)
    {
    }

    SlideContainer *getSlideContainer(int category);
    void activeSlideContainer(int category);
    bool isSlideContainerActive(int category);
    SlideContainerSelection *getActiveSlideContainerSelection();

    // Borrowed; null when the active container is of another kind or shows nothing.
    SlideLayer *getActiveSlide();
    SlideLayer *getDefaultDisplaySlide();
    ISlide *getDisplayedSlide();
    IMasterBase *getDisplayedGeneralMaster();
    IHandoutMaster *getActiveHanoutMaster();
    INotesMaster *getActiveNotesMaster();
    INotesPage *getActiveNotesPage();
    SlideLayer *getSingleDisplayedSlide();
    /// The slide that the slide show is at, whatever the window shows.
    SlideLayer *getSinglePlayerDisplayedSlide();
    void setPlayerDisplayedSlide(ISlide *slide);

    void setDisplayedSlide(ISlide *slide, VYNSeparatorPos position);
    void setDisplayedGeneralMaster(IMasterBase *master, VYNSeparatorPos position);
    // E_FAIL for null, for one that is selected already, or is not.
    HRESULT appendSlide(ISlide *slide);
    HRESULT appendGeneralMaster(IMasterBase *master);
    HRESULT removeSlide(ISlide *slide);
    HRESULT removeGeneralMaster(IMasterBase *master);
    void clearSelectedSlideRange();
    void clearSelectedGeneralMasterRange();

    /// The selection of the shown slide's shapes, or of its notes page's.
    AbstractSelection *getActiveShapeTreeSelection();

    /// The innermost selection that is worth restoring; the caller owns it. Null when there is none.
    IMVCSelectionData *createDocumentSelectionData();

    int getSelectModelCount() override { return 0; }
    AbstractModel *getSelectModel(int) override { return nullptr; }
    AbstractLayer *getActiveSubLayer() override { return m_active; }
    AbstractLayer *getLayer() override;
    void initLayer(AbstractLayer *layer) override;
    int getSelectionId() override { return m_id; }
    IMVCSelectionData *createSeletionDataCopy() override;
    void clearSelectionContent() override { clearSublayerSelection(m_active); }
    bool doSomethingForSubLayerSeletModel(AbstractLayer *, int) override { return true; }
    bool hasSelectionContentInnerLayer() override { return m_active; }

    void _selectModelInLeafActiveLayer(AbstractModel *, int) override { }
    bool _isModelSelectedSelf(AbstractModel *) override { return false; }
    bool _isSubLayerSelectedSelf(AbstractLayer *layer) override { return layer && layer == m_active; }
    void _selectSubLayerSelf(AbstractLayer *layer, int option, bool inside) override;
    void _deselectModelSelf(AbstractModel *) override { }
    void _clearSubLayerSelf(AbstractLayer *layer) override;

private:
    SlideContainerSelection *containerSelection(int category);
    SlideLayer *displayedIn(int category);
    bool isActiveOneOf(int category, int otherCategory);
    bool isSlideSelected(ISlideBase *slide);
    HRESULT append(ISlideBase *slide, int category);
    HRESULT remove(ISlideBase *slide);

    int m_id;
    VynDocumentLayer *m_document = nullptr;
    AbstractLayer *m_active = nullptr; ///< a slide container
};
