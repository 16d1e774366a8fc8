/*
 * Answers which slides a pane shows, which are selected and where new ones go. The base class
 * works on the selections that the document's layers keep for a view, and asks the derived tool
 * for the lists to look in and for the index of a slide. Nothing is cached, so answers follow the
 * document. Without a view there is no selection to read: show() does nothing and
 * selectedIndexes() is empty.
 */
#include "vyn/view/panes/drawing_tool.h"

#include "core/base/ptr.h"
#include "core/layer/context.h"
#include "core/layer/selection.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/panes/pane_lookups.h"

void KDrawingTool::show(ISlideBase *slide) const
{
    if (!m_view)
        return;
    SlideLayer *layer = slide->getSlideLayer();
    layer->getSelection(m_view->getSelDescriptor())->selectModel(layer, ReplaceSelection);
}

int KDrawingTool::shownIndex() const
{
    ISlideBase *slide = shownSlide();
    return slide ? indexOf(slide) : -1;
}

// Null without a view or without such a list, and callers have to check for both.
SlideContainerSelection *KDrawingTool::selectionOf(int category) const
{
    SlideContainer *container = m_view ? m_presentation->documentLayer()->getSlideCat(category) : nullptr;
    return container ? static_cast<SlideContainerSelection *>(container->getSelection(m_view->getSelDescriptor()))
                     : nullptr;
}

// Goes through one list after the other, so the indexes needn't ascend: with masters before
// layouts, a master at 5 comes before a layout at 1.
std::vector<int> KDrawingTool::selectedIndexes() const
{
    std::vector<int> indexes;
    for (const int category : categories()) {
        if (SlideContainerSelection *selection = selectionOf(category)) {
            for (SlideLayer *slide : selection->getSelectedSlides())
                indexes.push_back(indexOf(slide->getSlide()));
        }
    }
    return indexes;
}

KDrawingTool::InsertionPlace KDrawingTool::insertionPlace() const
{
    SlideContainerSelection *selection = selectionOf(categories().front());
    // The separator's position is cast as it is, so its numbers have to agree with InsertionPlace.
    return selection ? InsertionPlace(selection->getSeparatorPos()) : BehindSlide;
}

int KSlideDrawingTool::slideCount() const
{
    int count = 0;
    m_presentation->slides()->getCount(&count);
    return count;
}

ISlideBase *KSlideDrawingTool::slideAt(int index) const
{
    return m_presentation->slides()->item(index);
}

ISlideBase *KSlideDrawingTool::shownSlide() const
{
    return getViewSlide(m_presentation, m_view);
}

int KSlideDrawingTool::indexOf(ISlideBase *slide) const
{
    int index = -1;
    return SUCCEEDED(slide->getIndex(&index)) ? index : -1;
}

int KSlideDrawingTool::firstSlideNumber() const
{
    // Stays 1 if the call writes nothing.
    int number = 1;
    m_presentation->pageSetup()->getFirstSlideNumber(&number);
    return number;
}

ISections *KSlideDrawingTool::sections() const
{
    zbase::tv_stdptr<ISections> sections;
    m_presentation->getSections(sections.put());
    // The presentation keeps them.
    return sections && sections->getCount() ? sections.get() : nullptr;
}

std::vector<int> KSlideDrawingTool::categories() const
{
    return { CategorySlide };
}
