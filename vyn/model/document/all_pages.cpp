/*
 * Lists the pages of a presentation in one flat vector and walks the shapes on them.
 * visitAllShapes takes the whole list from allPages before the first visit and hands the shape
 * tree of each page to visitShapes, which goes down into groups by calling itself. The list holds
 * plain pointers and owns nothing.
 */
#include "vyn/model/document/all_pages.h"

#include "core/drawing/group_shape.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"

std::vector<ISlideBase *> allPages(IPresentation *presentation)
{
    std::vector<ISlideBase *> pages;
    // Drops null answers, so users of the list needn't test.
    const auto add = [&pages](ISlideBase *page) {
        if (page)
            pages.push_back(page);
    };
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        add(slide);
        add(slide->getNotesPage());
    }
    // All layouts at once: each master would look for its own among them.
    QHash<int, std::vector<ISlideBase *>> layouts; // by the id of their master
    const VynDocumentLayer *document = presentation->documentLayer();
    for (int i = 0; i < document->getSlideCount(CategoryLayout); ++i) {
        SlideLayer *layout = document->getSlide(CategoryLayout, i);
        layouts[layout->getFollowId()].push_back(layout->getSlide());
    }
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
        add(master);
        // A master without layouts gets an empty vector here. A layout whose master isn't among
        // the designs is left out.
        for (ISlideBase *layout : layouts.value(master->getSlideLayer()->getSlideId()))
            add(layout);
    }
    add(presentation->notesMaster());
    add(presentation->handoutMaster());
    return pages;
}

void visitShapes(drawing::GroupShape *group, const std::function<void(drawing::AbstractShape *)> &visit)
{
    // The null test also ends the recursion: the cast below gives null for shapes that aren't
    // groups. The child is fetched again after its visit, so visit must not reorder or remove
    // children.
    for (int i = 0; group && i < group->childCount(); ++i) {
        visit(group->childAt(i));
        visitShapes(dynamic_cast<drawing::GroupShape *>(group->childAt(i)), visit);
    }
}

void visitAllShapes(IPresentation *presentation, const std::function<void(drawing::AbstractShape *)> &visit)
{
    for (ISlideBase *page : allPages(presentation))
        visitShapes(page->getShapeTree(), visit);
}
