/*
 * Keeps the pages of a document in one container for each category and finds them by place or id.
 * While a transaction runs, it collects the pages whose layout or master changed;
 * doAfterTransaction then refreshes their shapes once and, on commit, tells the animations how the
 * slides were rearranged. For that, setTransactionState has to note the order of the slides when
 * the transaction opens. Contexts and notices are the host's decision, with fallbacks as long as
 * setDocument hasn't given one.
 */
#include "vyn/model/document/document_layer.h"

#include "core/base/near.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"
#include "core/layer/document.h"
#include "core/store/data_layer.h"
#include "core/text/font_table.h"
#include "vyn/model/design/grounds_for_now.h"
#include "vyn/model/document/animation_keeper.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_host.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_selections.h"

#include <algorithm>

using drawing::AbstractShape;

// --- Containers

SlideContainer::SlideContainer(int category)
    : DefaultLayer(static_cast<AbstractModel *>(this))
    , m_category(category)
{
}

SlideLayer *SlideContainer::slideAt(int index) const
{
    return static_cast<SlideLayer *>(getChild(index));
}

int SlideContainer::indexOfId(int id) const
{
    const auto known = m_lastPlaces.find(id);
    // The search begins where this id was found last, or else near the latest hit, since
    // neighbours are often asked for in turn. A remembered place is only a start: candidates are
    // compared by their real id, so places may be outdated after a move. A miss leaves both
    // memories unchanged.
    const int index = indexNear(known == m_lastPlaces.end() ? m_lastFound : known->second, getChildCount(), [&](int i) { return slideAt(i)->getSlideId() == id; });
    if (index >= 0)
        m_lastFound = m_lastPlaces[id] = index;
    return index;
}

SlideLayer *SlideContainer::slideById(int id) const
{
    // For an unknown id the index is -1, and it is up to getChild what comes back.
    return slideAt(indexOfId(id));
}

AbstractSelection *SlideContainer::createSelection(int selectionId)
{
    return new SlideContainerSelection(selectionId);
}

void SlideContainer::onLayerAfterRemoveModel(AbstractModel *model)
{
    // The selections let go first, before the base class deals with the removal.
    for (size_t i = 0; i < selections().size(); ++i)
        static_cast<SlideContainerSelection *>(selections()[i])->leaveRemoved();
    DefaultLayer::onLayerAfterRemoveModel(model);
}

// --- What the document's parts ask for

VynDocumentGlobalData::VynDocumentGlobalData(VynDocumentLayer *document)
    : AbstractGlobalData(document)
    , m_document(document)
{
}

IKDataLayer *VynDocumentGlobalData::getDataLayer()
{
    IPresentation *presentation = m_document->getPresentation();
    return presentation ? presentation->getDataLayer() : nullptr;
}

bool VynDocumentGlobalData::getFlag(int key)
{
    // Looks up without [], so that asking adds no entry. A flag that nobody set is false.
    const auto found = m_flags.find(key);
    return found != m_flags.end() && found->second;
}

void VynDocumentGlobalData::setFlag(int key, bool value)
{
    m_flags[key] = value;
}

// --- The document

VynDocumentLayer::VynDocumentLayer()
{
    // Slides have their container from the start, and keepAnimations relies on that without a
    // test. Other categories get theirs with their first page in insertSlide.
    addSlideCat(CategorySlide);
}

VynDocumentLayer::~VynDocumentLayer() = default;

SlideContainer *VynDocumentLayer::getSlideCat(int category) const
{
    // Null as long as nothing of this category was inserted.
    for (AbstractModel *child : children()) {
        auto *container = static_cast<SlideContainer *>(child);
        if (container->category() == category)
            return container;
    }
    return nullptr;
}

SlideContainer *VynDocumentLayer::addSlideCat(int category)
{
    return adopt(this, new SlideContainer(category));
}

SlideLayer *VynDocumentLayer::getSlide(int category, int index) const
{
    const SlideContainer *container = getSlideCat(category);
    return container ? container->slideAt(index) : nullptr;
}

SlideLayer *VynDocumentLayer::getSlideById(int id) const
{
    // The id itself tells the category, so only one container has to be searched.
    const SlideContainer *container = getSlideCat(slideCategoryOf(id));
    return container ? container->slideById(id) : nullptr;
}

int VynDocumentLayer::getSlideIndex(int id) const
{
    const SlideContainer *container = getSlideCat(slideCategoryOf(id));
    return container ? container->indexOfId(id) : -1;
}

int VynDocumentLayer::getSlideCount(int category) const
{
    const SlideContainer *container = getSlideCat(category);
    return container ? container->getChildCount() : 0;
}

HRESULT VynDocumentLayer::insertSlide(int category, int index, SlideLayer *layer)
{
    if (!layer)
        return E_INVALIDARG;
    SlideContainer *container = getSlideCat(category);
    if (!container)
        container = addSlideCat(category);
    // A negative index appends.
    container->insertChild(index < 0 ? container->getChildCount() : index, layer);
    return S_OK;
}

HRESULT VynDocumentLayer::moveSlide(int category, int target, int source)
{
    if (target == source)
        return S_FALSE;
    SlideContainer *container = getSlideCat(category);
    if (!container)
        return E_NOINTERFACE;
    const int count = container->getChildCount();
    if (source < 0 || source >= count || target < 0 || target > count)
        return E_INVALIDARG;
    // target is a gap in the order before the move, from 0 up to count, which means the end.
    // Taking the slide out shifts those behind it: from 1 to gap 4 it lands at index 3, but from 4
    // to gap 1 at index 1.
    container->moveChild(source, target > source ? target - 1 : target);
    return S_OK;
}

HRESULT VynDocumentLayer::removeSlide(SlideLayer *layer)
{
    // The container comes from the layer's id, so the id must still be the one it was inserted
    // with. A null layer ends in E_FAIL as well.
    SlideContainer *container = layer ? getSlideCat(slideCategoryOf(layer->getSlideId())) : nullptr;
    if (!container)
        return E_FAIL;
    container->removeChild(layer);
    return S_OK;
}

void VynDocumentLayer::termSlides()
{
    for (AbstractModel *container : children()) {
        // Only terminates the layers; they stay in their containers.
        for (AbstractModel *slide : container->children())
            static_cast<SlideLayer *>(slide)->terminate();
    }
}

void VynDocumentLayer::setDocument(IKDocument *document, IPresentationHost *host)
{
    m_document = document;
    m_host = host;
    zbase::tv_stdptr<IKFontTable> fonts;
    if (IPresentation *presentation = getPresentation())
        presentation->getFontTable(fonts.put());
    // The cast gives null without a presentation, or for another kind of font table, and then
    // nothing is told.
    if (auto *table = dynamic_cast<KFontTable *>(fonts.get()))
        table->SetDocument(document);
}

void VynDocumentLayer::onSlideLayerFollowChanged(SlideLayer *layer)
{
    // Only noted here: the shapes are refreshed once after the transaction, however often a page
    // changes within it. Masters aren't noted.
    if (layer->getLayerType() == LayerType::Slide || layer->getLayerType() == LayerType::SlideLayout)
        m_changedPages.insert(layer->getSlideId());
}

/// Shapes look up again what they inherit.
static void refreshShapes(SlideLayer *slide)
{
    const VynShapeTree *tree = slide->getShapeTree();
    // Speaks to the shapes directly on the page. OnThemeChange goes first, so that it is done when
    // those who hear the notice ask again.
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        tree->childAt(i)->OnThemeChange();
        tree->childAt(i)->notifyModelChanged(ChangeHint::Everything);
    }
}

/// Without media nothing plays across slides, and changes needn't look at all of them.
bool VynDocumentLayer::hasMedia()
{
    zbase::tv_stdptr<IKDrawingDataMgr> drawings;
    // The order counts: the manager is fetched only with a presentation, and its media are read
    // only after that succeeded.
    return getPresentation() && SUCCEEDED(getPresentation()->getDrawingDataManager(drawings.put())) && !drawings->media().empty();
}

void VynDocumentLayer::setTransactionState(int state)
{
    // Must run before the base class goes on, while the slides still have their former order.
    // Without media the list stays empty, which spares the walk.
    if (state == TransactionOpened) {
        m_slidesBefore.clear();
        const int count = hasMedia() ? getSlideCount(CategorySlide) : 0;
        for (int i = 0; i < count; ++i)
            m_slidesBefore.push_back(getSlide(CategorySlide, i)->getSlideId());
    }
    // Lives until the function returns, and so spans all that the base class does below.
    const GroundsForNow grounds; // thousands of slides may follow a layout
    AbstractRootModel::setTransactionState(state);
}

/// What plays across slides follows them.
void VynDocumentLayer::keepAnimations()
{
    const AbstractLayerTransaction *changes = getSlideCat(CategorySlide)->getTrans();
    // Only edits of the slide container itself count, not those within a slide. The media are
    // asked for last, after the cheaper tests.
    if (!changes || !changes->getSubTransactionCount() || !animationKeeper() || !hasMedia())
        return;
    std::set<int> moved;
    for (int i = 0; i < changes->getSubTransactionCount(); ++i) {
        const auto *edit = changes->getSubTransaction(i);
        // Slides that came or went aren't listed: they show when the former ids are compared with
        // the document.
        if (edit->kind == AbstractLayerTransaction::SubTransaction::Moved)
            moved.insert(static_cast<SlideLayer *>(edit->model)->getSlideId());
    }
    animationKeeper()->slidesChanged(this, m_slidesBefore, moved);
}

void VynDocumentLayer::doAfterTransaction(ZavTransactionType type)
{
    AbstractRootModel::doAfterTransaction(type);
    // Animations are adapted only on commit, but the refresh below runs for every type of
    // transaction.
    if (type == TransactionCommitting)
        keepAnimations();
    if (m_changedPages.empty())
        return;
    // Emptied before the refresh, so that changes noted meanwhile go into a new set and not into
    // the one being walked.
    std::set<int> pages = std::exchange(m_changedPages, {}); // ids of layouts are the smaller ones
    // The set is sorted, so its first id tells whether there is a layout at all. If not, the walk
    // over all slides is spared.
    const bool hasLayouts = slideCategoryOf(*pages.begin()) == CategoryLayout;
    for (int i = 0; hasLayouts && i < getSlideCount(CategorySlide); ++i) {
        SlideLayer *slide = getSlide(CategorySlide, i);
        // A slide inherits through its layout, so it has to be refreshed along with it.
        if (pages.count(slide->getFollowId()))
            pages.insert(slide->getSlideId());
    }
    for (const int id : pages) {
        // A noted page may have been removed in the same transaction.
        if (SlideLayer *page = getSlideById(id))
            refreshShapes(page);
    }
}

// --- Answers that depend on who shows the document

bool VynDocumentLayer::duringTransactionGenerativeProcess()
{
    return m_host && m_host->isDerivingChanges();
}

bool VynDocumentLayer::enableModelNotify(AbstractModel *, unsigned)
{
    // Without a host notices go through, while duringTransactionGenerativeProcess answers false.
    return !m_host || m_host->acceptsModelNotices();
}

void VynDocumentLayer::setSelectionListener(int selectionId, ISelectionListener *listener)
{
    // One listener for each selection: another for the same id replaces the former, and null
    // removes it.
    if (listener)
        m_selectionListeners[selectionId] = listener;
    else
        m_selectionListeners.erase(selectionId);
}

void VynDocumentLayer::onSelectionBelowChanged(AbstractLayer *layer, int selectionId)
{
    const auto found = m_selectionListeners.find(selectionId);
    if (found != m_selectionListeners.end())
        found->second->selectionChanged(layer);
}

AbstractGlobalData *VynDocumentLayer::getGlobalData()
{
    // Made when first asked for; the document keeps it, and the caller gets a plain pointer.
    if (!m_globalData)
        m_globalData = std::make_shared<VynDocumentGlobalData>(this);
    return m_globalData.get();
}

AbstractContext *VynDocumentLayer::getActiveContext()
{
    AbstractContext *context = nullptr;
    // The fallback also serves when the host agrees but leaves the context null. getApiContext
    // differs only in the flag that it passes.
    return m_host && m_host->activeContext(false, &context) ? context : fallbackContext();
}

AbstractContext *VynDocumentLayer::getApiContext()
{
    AbstractContext *context = nullptr;
    return m_host && m_host->activeContext(true, &context) ? context : fallbackContext();
}

AbstractContext *VynDocumentLayer::fallbackContext()
{
    // Made once and kept. While no maker is set this stays null, and the next call tries again.
    if (!m_fallbackContext)
        m_fallbackContext = createImgGenDocEnv();
    return m_fallbackContext;
}

// One maker for all documents.
static VynDocumentLayer::OffScreenMaker s_offScreenMaker;

void VynDocumentLayer::setOffScreenMaker(OffScreenMaker maker)
{
    s_offScreenMaker = maker;
}

AbstractContext *VynDocumentLayer::createImgGenDocEnv()
{
    constexpr int OffScreenView = 17;
    // Tested before anything is allotted. Each call that gets past here allots a new selection and
    // context, so fallbackContext keeps its own.
    if (!s_offScreenMaker)
        return nullptr;
    AbstractContext *context = allotContext(allotSelDescriptor(), OffScreenView);
    s_offScreenMaker(this, context);
    return context;
}

AbstractSelection *VynDocumentLayer::createSelection(int selectionId)
{
    return new VynDocumentSelection(selectionId);
}
