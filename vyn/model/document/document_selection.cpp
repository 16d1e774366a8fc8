/*
 * Keeps which slide container is active in one window and passes questions and changes on to that
 * container's selection. What is shown is found through displayedIn, which answers only for the
 * active category, and faceOf then casts the page to the wanted interface. setDisplayedSlide,
 * setDisplayedGeneralMaster and append first activate the container that they need. For a later
 * restore, createDocumentSelectionData walks down the chain of active layers and copies the
 * innermost selection that counts.
 */
#include "vyn/model/document/document_selection.h"

#include "vyn/model/document/document_layer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_selections.h"

namespace {

// Remembers which container was active by plain pointers, so document and container must still
// exist when it is restored.
class VynDocumentSelectionData final : public IMVCSelectionData {
public:
    VynDocumentSelectionData(VynDocumentLayer *document, AbstractLayer *active)
        : m_document(document)
        , m_active(active)
    {
    }
    void restoreSelection(int selectionId) override
    {
        // If nothing was active when the copy was made, restoring changes nothing; it doesn't
        // clear the selection.
        if (m_active)
            m_document->getSelection(selectionId)->selectSubLayer(m_active, ReplaceSelection, false);
    }
    IMVCSelectionData *clone() const override { return new VynDocumentSelectionData(*this); }

private:
    VynDocumentLayer *m_document;
    AbstractLayer *m_active;
};

template <class I>
I *faceOf(SlideLayer *slide)
{
    // The cast is checked at run time: a null slide and a page of another kind both give null, so
    // callers test only the result.
    return slide ? dynamic_cast<I *>(slide->getSlide()) : nullptr;
}

}

AbstractLayer *VynDocumentSelection::getLayer()
{
    return m_document;
}

void VynDocumentSelection::initLayer(AbstractLayer *layer)
{
    // The cast isn't checked, so the layer must be a document's. The methods that look for
    // containers need this call first.
    m_document = static_cast<VynDocumentLayer *>(layer);
}

IMVCSelectionData *VynDocumentSelection::createSeletionDataCopy()
{
    return new VynDocumentSelectionData(m_document, m_active);
}

void VynDocumentSelection::_selectSubLayerSelf(AbstractLayer *layer, int option, bool inside)
{
    AbstractSelectionImplBase::_selectSubLayerSelf(layer, option, inside);
    // Selecting the active container again keeps what is selected in it. For another one the old
    // content is cleared while m_active still names the old container.
    if (layer == m_active)
        return;
    clearSublayerSelection(m_active);
    m_active = layer;
}

void VynDocumentSelection::_clearSubLayerSelf(AbstractLayer *layer)
{
    AbstractSelectionImplBase::_clearSubLayerSelf(layer);
    m_active = nullptr;
    // m_active is null by now, so whoever hears the event and asks for the active container finds
    // none.
    fireSelectionEvent(layer, SublayerLeft);
}

// --- Containers

SlideContainer *VynDocumentSelection::getSlideContainer(int category)
{
    return m_document->getSlideCat(category);
}

SlideContainerSelection *VynDocumentSelection::containerSelection(int category)
{
    SlideContainer *container = getSlideContainer(category);
    // This window's selection of the container, whether the container is active or not.
    return container ? static_cast<SlideContainerSelection *>(container->getSelection(m_id)) : nullptr;
}

void VynDocumentSelection::activeSlideContainer(int category)
{
    // The container is selected through its own selection; m_active isn't touched here. While the
    // document has no container of that category, nothing happens.
    if (SlideContainer *container = getSlideContainer(category))
        container->getSelection(m_id)->selectModel(container, ReplaceSelection);
}

bool VynDocumentSelection::isSlideContainerActive(int category)
{
    SlideContainer *container = getSlideContainer(category);
    return container && m_active == container;
}

SlideContainerSelection *VynDocumentSelection::getActiveSlideContainerSelection()
{
    // The cast relies on m_active being a slide container.
    return m_active ? static_cast<SlideContainerSelection *>(m_active->getSelection(m_id)) : nullptr;
}

bool VynDocumentSelection::isActiveOneOf(int category, int otherCategory)
{
    return isSlideContainerActive(category) || isSlideContainerActive(otherCategory);
}

// --- What is shown

SlideLayer *VynDocumentSelection::getActiveSlide()
{
    SlideContainerSelection *container = getActiveSlideContainerSelection();
    return container ? container->getActiveSlide() : nullptr;
}

SlideLayer *VynDocumentSelection::getDefaultDisplaySlide()
{
    SlideContainerSelection *container = getActiveSlideContainerSelection();
    return container ? container->getDefaultDisplaySlide() : nullptr;
}

SlideLayer *VynDocumentSelection::displayedIn(int category)
{
    // If the category is active, m_active is set, so the selection needs no test of its own.
    return isSlideContainerActive(category) ? getActiveSlideContainerSelection()->getDisplayedSlide() : nullptr;
}

ISlide *VynDocumentSelection::getDisplayedSlide()
{
    return faceOf<ISlide>(displayedIn(CategorySlide));
}

IMasterBase *VynDocumentSelection::getDisplayedGeneralMaster()
{
    SlideLayer *master = displayedIn(CategoryMaster);
    // Only one container is active at a time, so at most one of the two questions finds a page.
    return faceOf<IMasterBase>(master ? master : displayedIn(CategoryLayout));
}

IHandoutMaster *VynDocumentSelection::getActiveHanoutMaster()
{
    return faceOf<IHandoutMaster>(displayedIn(CategoryHandoutMaster));
}

INotesMaster *VynDocumentSelection::getActiveNotesMaster()
{
    return faceOf<INotesMaster>(displayedIn(CategoryNotesMaster));
}

INotesPage *VynDocumentSelection::getActiveNotesPage()
{
    ISlide *slide = getDisplayedSlide();
    return slide ? slide->getNotesPage() : nullptr;
}

SlideLayer *VynDocumentSelection::getSingleDisplayedSlide()
{
    if (SlideLayer *slide = displayedIn(CategorySlide))
        return slide;
    // Notes and handout masters aren't looked for: while one of them is active, the answer is
    // null.
    IMasterBase *master = getDisplayedGeneralMaster();
    return master ? master->getSlideLayer() : nullptr;
}

SlideLayer *VynDocumentSelection::getSinglePlayerDisplayedSlide()
{
    // Goes to the slides directly and not through displayedIn, so it also answers while masters
    // are active.
    SlideContainerSelection *slides = containerSelection(CategorySlide);
    return slides ? slides->getPlayerDisplayedSlide() : nullptr;
}

void VynDocumentSelection::setPlayerDisplayedSlide(ISlide *slide)
{
    if (SlideContainerSelection *slides = containerSelection(CategorySlide))
        slides->setPlayerDisplayedSlide(slide ? slide->getSlideLayer() : nullptr);
}

void VynDocumentSelection::setDisplayedSlide(ISlide *slide, VYNSeparatorPos position)
{
    // Null empties the display of the slide container but doesn't make that container active.
    if (slide && !isSlideContainerActive(CategorySlide))
        activeSlideContainer(CategorySlide);
    if (SlideContainerSelection *slides = containerSelection(CategorySlide))
        slides->setDisplayedSlide(slide ? slide->getSlideLayer() : nullptr, position);
}

void VynDocumentSelection::setDisplayedGeneralMaster(IMasterBase *master, VYNSeparatorPos position)
{
    if (!isActiveOneOf(CategoryMaster, CategoryLayout))
        return;
    // The others wouldn't hear when it goes.
    const int category = master && master->isSlideMaster() ? CategoryMaster : CategoryLayout;
    // Null needs no switch: the category is ignored then, and the display of whichever of the two
    // is active gets emptied.
    if (master && !isSlideContainerActive(category))
        activeSlideContainer(category);
    getActiveSlideContainerSelection()->setDisplayedSlide(master ? master->getSlideLayer() : nullptr, position);
}

// --- The selected range

bool VynDocumentSelection::isSlideSelected(ISlideBase *slide)
{
    // The slide must not be null; append and remove test that before they ask.
    SlideLayer *layer = slide->getSlideLayer();
    return layer->getSelection(m_id)->isSelected(layer);
}

HRESULT VynDocumentSelection::append(ISlideBase *slide, int category)
{
    // Tested before any container is activated, since activating another one clears the old
    // selection: a call that fails leaves everything as it was.
    if (!slide || isSlideSelected(slide))
        return E_FAIL;
    if (!isSlideContainerActive(category))
        activeSlideContainer(category);
    // Not tested for null: the category must have a container by now, as it does when the slide is
    // in this document.
    containerSelection(category)->appendSlide(slide->getSlideLayer());
    return S_OK;
}

HRESULT VynDocumentSelection::appendSlide(ISlide *slide)
{
    return append(slide, CategorySlide);
}

HRESULT VynDocumentSelection::appendGeneralMaster(IMasterBase *master)
{
    // Null becomes 0 and ends in E_FAIL, like a page that is neither master nor layout.
    switch (master ? master->getSlideLayer()->getLayerType() : 0) {
    case LayerType::SlideMaster:
        return append(master, CategoryMaster);
    case LayerType::SlideLayout:
        return append(master, CategoryLayout);
    default:
        return E_FAIL;
    }
}

HRESULT VynDocumentSelection::remove(ISlideBase *slide)
{
    if (!slide || !isSlideSelected(slide))
        return E_FAIL;
    // No category is needed: the slide is taken from the selection of whichever container is
    // active.
    if (SlideContainerSelection *container = getActiveSlideContainerSelection())
        container->removeSlide(slide->getSlideLayer());
    return S_OK;
}

HRESULT VynDocumentSelection::removeSlide(ISlide *slide)
{
    return remove(slide);
}

HRESULT VynDocumentSelection::removeGeneralMaster(IMasterBase *master)
{
    return remove(master);
}

void VynDocumentSelection::clearSelectedSlideRange()
{
    if (isSlideContainerActive(CategorySlide))
        getActiveSlideContainerSelection()->clearSelectedSlides();
}

void VynDocumentSelection::clearSelectedGeneralMasterRange()
{
    if (isActiveOneOf(CategoryMaster, CategoryLayout))
        getActiveSlideContainerSelection()->clearSelectedSlides();
}

// --- Below the slides

/// The selection of the shape tree that is active in the page; null when another layer is.
static AbstractSelection *shapeTreeSelection(SlideLayer *page, int selectionId)
{
    // Without a page there is no active layer either, and the result is null.
    AbstractLayer *active = page ? page->getSelection(selectionId)->getActiveSubLayer() : nullptr;
    const bool isTree = active && active->getModel()->getModelType() == ModelType::ShapeTree;
    return isTree ? active->getSelection(selectionId) : nullptr;
}

AbstractSelection *VynDocumentSelection::getActiveShapeTreeSelection()
{
    return shapeTreeSelection(getActiveSlide(), m_id);
}

IMVCSelectionData *VynDocumentSelection::createDocumentSelectionData()
{
    // Runs from the document down to the innermost active layer. With a container, a slide and its
    // shape tree active, the loop below asks the tree first, then the slide, the container and at
    // last the document.
    std::vector<AbstractSelection *> chain { this };
    while (AbstractLayer *active = chain.back()->getActiveSubLayer())
        chain.push_back(active->getSelection(m_id));
    for (auto selection = chain.rbegin(); selection != chain.rend(); ++selection) {
        const int type = (*selection)->getLayer()->getLayerType();
        const bool insideDiagram = type >= 5 && type <= 7; // texts that are made anew with each layout
        // A level that is skipped leaves the choice to the next one outwards, so a selection in
        // such texts is recorded as that of the layer around them.
        if (!insideDiagram && (*selection)->needToRecordInTransaction())
            return (*selection)->createSeletionDataCopy();
    }
    return nullptr;
}
