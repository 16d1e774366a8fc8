/*
 * Keeps, for one window and one category of slides, which slide is shown and which ones are
 * selected, and tells the slides and listeners when that changes. Both live in m_state, which the
 * public calls, the hooks of the selection chain and the restored copies change alike. Choosing a
 * single slide goes through that slide's own selection, not straight to m_state. Listeners may
 * delete or choose slides while they are being told, so code that goes on after such a call asks
 * isGone() again or works on a copy of the list.
 */
#include "vyn/model/slides/slide_selections.h"

#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_host.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"

#include <algorithm>

bool SlideSelection::isSelected(AbstractModel *model)
{
    return model && model->getModelType() != ModelType::Background && DefaultSingleSubLayerSelection::isSelected(model);
}

/// A window where people work always has a page to show. Others, such as previews, follow nothing by themselves.
static bool isWhereWorkGoesOn(const SlideContainer *slides, int selectionId)
{
    // Without a document or a host the answer is false. needAutoSelect and onAfterLayerAddSubLayer
    // count on that: they ask this first and use the document afterwards without a test of their
    // own.
    const auto *document = static_cast<VynDocumentLayer *>(slides->getSupLayer());
    return document && document->host() && document->host()->isEditingWindow(selectionId);
}

/// Tells the slides when another one is shown at the end of a change than at its beginning.
class SlideContainerSelection::DisplayCheck {
public:
    explicit DisplayCheck(SlideContainerSelection *selection)
        : m_selection(selection)
        , m_before(selection->m_state.displayed)
    {
    }
    ~DisplayCheck()
    {
        // Runs when the caller's scope ends, early returns included, so the slides hear of the
        // final state after the events of the change itself.
        SlideLayer *now = m_selection->m_state.displayed;
        if (now == m_before)
            return;
        // A slide that has left the container meanwhile isn't told that it is hidden.
        if (m_before && m_before->getParent() == m_selection->m_state.container)
            m_before->onDisplaySlideChanged(m_selection->m_id, SlideLayer::Hidden);
        if (now)
            now->onDisplaySlideChanged(m_selection->m_id, SlideLayer::Shown);
    }

private:
    SlideContainerSelection *m_selection;
    SlideLayer *m_before;
};

class SlideContainerSelection::SlideContainerSelectionData final : public IMVCSelectionData {
public:
    explicit SlideContainerSelectionData(const State &state)
        : m_state(state)
    {
    }
    void restoreSelection(int selectionId) override
    {
        // The container comes from the copy, but the selection is looked up by the given id.
        auto *selection = static_cast<SlideContainerSelection *>(m_state.container->getSelection(selectionId));
        const DisplayCheck check(selection);
        // Nothing was selected then: the container itself is selected, and the slide is shown
        // again without joining the list.
        if (!m_state.displayed || m_state.selected.empty()) {
            selection->selectModel(m_state.container, ReplaceSelection);
            if (m_state.displayed)
                selection->setDisplayedSlide(m_state.displayed, m_state.separator);
        } else {
            // The shown slide goes first, because the first one selected becomes the displayed one
            // and those added later leave that as it is. With A, B, C selected and B shown, the
            // others follow as A, then C.
            selection->selectAlone(m_state.displayed);
            for (SlideLayer *slide : m_state.selected) {
                if (slide != m_state.displayed)
                    slide->getSelection(selectionId)->selectModel(slide, AddToSelection);
            }
        }
        // Comes last, since selecting a slide sets the separator to 0 on the way.
        selection->m_state.separator = m_state.separator;
    }
    IMVCSelectionData *clone() const override { return new SlideContainerSelectionData(*this); }

private:
    State m_state;
};

AbstractLayer *SlideContainerSelection::getLayer()
{
    return m_state.container;
}

void SlideContainerSelection::initLayer(AbstractLayer *layer)
{
    m_state.container = static_cast<SlideContainer *>(layer);
}

IMVCSelectionData *SlideContainerSelection::createSeletionDataCopy()
{
    return new SlideContainerSelectionData(m_state);
}

bool SlideContainerSelection::needToRecordInTransaction()
{
    // A shown slide is worth recording even with nothing selected, as restoreSelection can bring
    // back just that.
    return AbstractSelectionImplBase::needToRecordInTransaction() || m_state.displayed;
}

AbstractLayer *SlideContainerSelection::getActiveSubLayer()
{
    return getActiveSlide();
}

SlideLayer *SlideContainerSelection::getActiveSlide()
{
    // A running show goes before the window's own state, whatever is selected there.
    if (m_playerSlide)
        return m_playerSlide;
    return m_state.selected.empty() ? nullptr : m_state.displayed;
}

void SlideContainerSelection::fire(SlideLayer *slide, int event)
{
    fireSelectionEvent(slide, event, slide);
}

// --- The range of selected slides

void SlideContainerSelection::appendSlide(SlideLayer *slide)
{
    // Selecting the container tells listeners, so the slide is tested after it, not before. The
    // displayed slide stays as it is here; setDisplayedSlide changes that.
    if (!isSelected(m_state.container))
        selectModel(m_state.container, ReplaceSelection);
    if (isGone(slide))
        return;
    m_state.selected.push_back(slide);
    m_state.separator = 0;
    fire(slide, SelectionJoined);
}

void SlideContainerSelection::removeSlide(SlideLayer *slide)
{
    // Asked before the list shrinks: once the last slide is out, getActiveSlide() gives null and
    // the wrong event would go out. The slide remains displayed.
    const bool wasActive = slide == getActiveSlide();
    if (wasActive)
        slide->getSelection(m_id)->clearSelection();
    auto &selected = m_state.selected;
    selected.erase(std::remove(selected.begin(), selected.end(), slide), selected.end());
    fire(slide, wasActive ? SublayerLeft : SelectionLeft);
}

void SlideContainerSelection::clearSelectedSlides()
{
    SlideLayer *active = getActiveSlide();
    if (active)
        active->getSelection(m_id)->clearSelection();
    // The list is emptied before the first event, so listeners find nothing selected, and what
    // they select meanwhile doesn't disturb this loop.
    for (SlideLayer *slide : std::exchange(m_state.selected, {}))
        fire(slide, slide == active ? SublayerLeft : SelectionLeft);
}

void SlideContainerSelection::setDisplayedSlide(SlideLayer *slide, int separatorPosition)
{
    const DisplayCheck check(this);
    SlideLayer *before = m_state.displayed;
    if (before && before != slide) {
        before->getSelection(m_id)->clearSelection();
        fire(before, SublayerLeft);
    }
    // The event above may have led to the removal of the new slide; then the former one stays
    // displayed. Null is allowed and shows nothing.
    if (slide && isGone(slide))
        return;
    m_state.displayed = slide;
    m_state.separator = separatorPosition;
}

/// Every other slide leaves the selection.
void SlideContainerSelection::keepOnly(SlideLayer *slide)
{
    // The new state is complete before the first event. With A, B, C selected and B active,
    // keepOnly(C) tells B with SublayerLeft, then A with SelectionLeft; C was in the list and gets
    // no event.
    SlideLayer *active = getActiveSlide();
    std::vector<SlideLayer *> leaving;
    std::copy_if(m_state.selected.begin(), m_state.selected.end(), std::back_inserter(leaving),
        [=](SlideLayer *other) { return other != slide; });
    const bool isFirst = m_state.selected.empty();
    m_state.selected = { slide };
    m_state.displayed = slide;
    m_state.separator = 0;
    if (isFirst)
        fire(slide, SelectionJoined); // no other one leaves, which would tell
    if (active && active != slide)
        fire(active, SublayerLeft);
    for (SlideLayer *other : leaving) {
        if (other != active)
            fire(other, SelectionLeft);
    }
}

// --- As a part of the chain

bool SlideContainerSelection::_isSubLayerSelectedSelf(AbstractLayer *layer)
{
    const auto &selected = m_state.selected;
    return std::find(selected.begin(), selected.end(), layer) != selected.end();
}

void SlideContainerSelection::_selectSubLayerSelf(AbstractLayer *layer, int option, bool inside)
{
    const DisplayCheck check(this);
    // The base may tell others, hence the test for a removed slide below. The check above still
    // compares on that early return.
    AbstractSelectionImplBase::_selectSubLayerSelf(layer, option, inside);
    auto *slide = static_cast<SlideLayer *>(layer);
    if (isGone(slide))
        return;
    // Selecting in a slide makes it the only one, whatever becomes of the selection inside.
    if (option != AddToSelection || inside || m_state.selected.empty()) {
        // Also taken when a slide is added to an empty list, so the first selected slide is the
        // displayed one. Later additions only join the list.
        keepOnly(slide);
    } else if (!_isSubLayerSelectedSelf(layer)) {
        m_state.selected.push_back(slide);
        fire(slide, SelectionJoined);
    }
}

void SlideContainerSelection::_clearSubLayerSelf(AbstractLayer *layer)
{
    const DisplayCheck check(this);
    AbstractSelectionImplBase::_clearSubLayerSelf(layer);
    auto *slide = static_cast<SlideLayer *>(layer);
    // A slide that is shown with an empty list isn't active, so it stays displayed here;
    // onBeforeLayerRemoveSubLayer handles that case itself.
    const bool wasActive = slide == getActiveSlide();
    auto &selected = m_state.selected;
    selected.erase(std::remove(selected.begin(), selected.end(), slide), selected.end());
    if (wasActive) {
        m_state.displayed = nullptr;
        m_state.separator = 0;
    }
    fire(slide, wasActive ? SublayerLeft : SelectionLeft);
}

bool SlideContainerSelection::doSomethingForSubLayerSeletModel(AbstractLayer *layer, int option)
{
    AbstractSelectionImplBase::doSomethingForSubLayerSeletModel(layer, option);
    // Walks a copy, because listeners may change the list. Each slide is out of it before its own
    // event goes out; the displayed slide isn't touched here.
    for (SlideLayer *slide : std::vector<SlideLayer *>(m_state.selected)) {
        if (slide == layer)
            continue;
        auto &selected = m_state.selected;
        selected.erase(std::remove(selected.begin(), selected.end(), slide), selected.end());
        fire(slide, SelectionLeft);
    }
    return true;
}

void SlideContainerSelection::clearSelectionContent()
{
    const DisplayCheck check(this);
    clearSublayerSelection(getActiveSubLayer());
    // Taken after the inner selection is cleared, as that may already have shortened the list. The
    // state is empty before the events go out.
    const auto left = std::exchange(m_state.selected, {});
    m_state.displayed = nullptr;
    m_state.separator = 0;
    for (SlideLayer *slide : left)
        fire(slide, SelectionLeft);
}

// --- Slides that come and go

void SlideContainerSelection::selectAlone(SlideLayer *slide)
{
    slide->getSelection(m_id)->selectModel(slide, ReplaceSelection);
}

/// An undo or redo in another window: this one follows what happens to the slides.
bool SlideContainerSelection::needAutoSelect()
{
    // The document is used only after isWhereWorkGoesOn has found it and its host; the order of
    // the tests below matters.
    auto *document = static_cast<VynDocumentLayer *>(m_state.container->getSupLayer());
    if (!isWhereWorkGoesOn(m_state.container, m_id) || !document->isTransactionExecuting())
        return false;
    const int active = document->host()->activeSelectionId(), category = m_state.container->category();
    return active && active != m_id && (category == CategoryMaster || category == CategorySlide || category == CategoryLayout);
}

void SlideContainerSelection::onAfterLayerAddSubLayer(AbstractLayer *layer)
{
    if (m_state.displayed)
        return;
    auto *document = static_cast<VynDocumentLayer *>(m_state.container->getSupLayer());
    // The new slide is counted already, so a count of 1 means that there was none before.
    const bool isFirstSlide = layer->getLayerType() == LayerType::Slide && isWhereWorkGoesOn(m_state.container, m_id)
        && document->getSlideCount(CategorySlide) == 1;
    if (isFirstSlide || needAutoSelect())
        selectAlone(static_cast<SlideLayer *>(layer));
}

SlideLayer *SlideContainerSelection::neighbourOf(SlideLayer *slide)
{
    const SlideContainer *container = m_state.container;
    // The slide must still be in its container, as its index is needed. Of 5 slides, index 1 gives
    // the one at 2, and index 4, the last, gives the one at 3.
    const int count = container->getChildCount(), index = slide->getIndex();
    const bool isLast = index == count - 1;
    if (container->category() == CategorySlide)
        return container->slideAt(isLast ? index - 1 : index + 1);

    const auto list
        = KCoreMasterBaseVisitor(static_cast<VynDocumentLayer *>(container->getSupLayer())->getPresentation()).masterBases();
    const auto place = std::find(list.begin(), list.end(), slide->getSlide());
    // With at least two in the list, the last one has something before it, which the step back
    // below relies on.
    if (list.size() < 2 || place == list.end())
        return nullptr;
    // Layouts go by their place in this common list and not by their container, so the neighbour
    // may be of another category.
    if (container->category() == CategoryLayout)
        return (place + 1 == list.end() ? *(place - 1) : *(place + 1))->getSlideLayer();
    return count == 1 ? nullptr : container->slideAt(isLast ? index - 1 : index + 1);
}

void SlideContainerSelection::onBeforeLayerRemoveSubLayer(AbstractLayer *layer)
{
    auto *slide = static_cast<SlideLayer *>(layer);
    // Another one shows, or one of another kind.
    const bool wasShown = m_state.displayed == slide;
    // This may clear the displayed slide through _clearSubLayerSelf, so whether it was shown is
    // noted before.
    slide->getSelection(m_id)->deselectModel(slide);
    // Still needed for a slide that was shown without being selected.
    if (m_state.displayed == slide)
        m_state.displayed = nullptr;
    if (m_playerSlide == slide)
        m_playerSlide = nullptr;
    SlideLayer *next = wasShown && isWhereWorkGoesOn(m_state.container, m_id) ? neighbourOf(slide) : nullptr;
    if (next)
        selectAlone(next);
}

bool SlideContainerSelection::isGone(const SlideLayer *slide) const
{
    // Reads the slide itself, so a removed one must still exist as an object when this is asked.
    return slide->getParent() != m_state.container;
}

void SlideContainerSelection::leaveRemoved()
{
    auto &selected = m_state.selected;
    // Slides that are gone leave the list without an event.
    selected.erase(std::remove_if(selected.begin(), selected.end(), [this](const SlideLayer *slide) { return isGone(slide); }), selected.end());
    if (m_playerSlide && isGone(m_playerSlide))
        m_playerSlide = nullptr;
    if (!m_state.displayed || !isGone(m_state.displayed))
        return;
    m_state.displayed = nullptr;
    m_state.separator = 0;
    // An empty container gives no first slide, and then nothing is shown. The same holds for
    // windows where no work goes on.
    if (SlideLayer *first = isWhereWorkGoesOn(m_state.container, m_id) ? m_state.container->slideAt(0) : nullptr)
        selectAlone(first);
}
