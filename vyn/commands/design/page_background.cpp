#include "vyn/commands/design/page_background.h"

#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_layout.h"

namespace {

using Page = zbase::tv_stdptr<ISlideBase>;

/// The page in front first.
std::vector<Page> selectedPages()
{
    std::vector<Page> pages;
    const Page shown = selection::slide();
    if (shown)
        pages.push_back(shown);
    if (shown && shown->getCategory() != CategorySlide)
        return pages;
    for (ISlide *slide : selection::slides()) {
        if (slide != shown.get())
            pages.emplace_back(slide);
    }
    return pages;
}

/// What pages of a kind follow in the end, and the pages.
struct Family {
    std::vector<ISlideBase *> masters, followers;
};

Family slidesOf(IPresentation *document)
{
    Family family;
    int count = 0;
    document->designs()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        IMaster *master = document->designs()->masterItem(i);
        family.masters.push_back(master);
        for (int k = 0; k < master->followLayoutCount(); ++k)
            family.followers.push_back(master->followLayout(k));
    }
    document->slides()->getCount(&count);
    for (int i = 0; i < count; ++i)
        family.followers.push_back(document->slides()->item(i));
    return family;
}

Family familyOf(IPresentation *document, int category)
{
    if (category == CategoryHandoutMaster)
        return { { document->handoutMaster() }, {} };
    if (category != CategoryNotesPage && category != CategoryNotesMaster)
        return slidesOf(document);
    Family family { { document->notesMaster() }, {} };
    int count = 0;
    document->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        if (INotesPage *notes = document->slides()->item(i)->getNotesPage())
            family.followers.push_back(notes);
    }
    return family;
}

}

VynBackground *page_background::shown()
{
    const Page page = selection::slide();
    return page ? page->getEffectiveBackground() : nullptr;
}

bool page_background::canFollow()
{
    const Page page = selection::slide();
    return page && page->getBackground(0) && page->getFollowedSlide();
}

void page_background::change(const std::function<void(drawing::Fill &)> &change)
{
    for (const Page &page : selectedPages()) {
        page->setFollowMasterBackground(0);
        VynBackground *own = page->getBackground(1);
        if (!own)
            continue;
        drawing::Fill fill = own->fill();
        change(fill);
        own->setFill(fill);
    }
}

void page_background::follow()
{
    for (const Page &page : selectedPages()) {
        if (page->getFollowedSlide() && page->getBackground(0))
            page->removeBackground();
    }
}

void page_background::applyToAll()
{
    const Page source = selection::slide();
    IPresentation *document = selection::presentation();
    if (!source || !document)
        return;
    const Family family = familyOf(document, source->getCategory());
    const int graphics = source->displayMasterShapes();
    if (const VynBackground *look = source->getBackground(0)) {
        for (ISlideBase *master : family.masters) {
            if (master && master != source.get())
                master->getBackground(1)->copyDataFrom(*look);
        }
    }
    for (ISlideBase *page : family.followers) {
        page->setFollowMasterBackground(1);
        page->setDisplayMasterShapes(graphics);
    }
}

bool page_background::areGraphicsHidden()
{
    const Page page = selection::slide();
    return page && !page->displayMasterShapes();
}

void page_background::hideGraphics(bool hide)
{
    for (const Page &page : selectedPages())
        page->setDisplayMasterShapes(!hide);
}
