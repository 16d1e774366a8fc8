/*
 * Reads and changes the backgrounds of the selected pages, and whether these show their master's
 * shapes. formats() hands out a target whose items read the background a page shows but write to
 * the page's own. follow() removes own backgrounds, while applyToAll() copies the shown page's
 * look to the masters and lets the other pages follow. Changes of background are framed by a
 * SlideGrounds, which must be made before the first change, and its keepWordsSeen(), which must
 * come after the last.
 */
#include "vyn/commands/design/page_background.h"

#include "core/drawing/picture_tools.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/design/legibility.h"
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
#include "vyn/model/slides/slide_resize.h"
#include "vyn/view/panes/pane_lookups.h"

namespace {

using Page = zbase::tv_stdptr<ISlideBase>;

/// The page in front first.
std::vector<Page> selectedPages()
{
    std::vector<Page> pages;
    const Page shown = selection::slide();
    if (shown)
        pages.push_back(shown);
    // A master, layout or notes page in front stands alone, whatever slides are selected. Slides
    // are added only when a slide, or nothing, is shown.
    if (shown && shown->getCategory() != CategorySlide)
        return pages;
    for (ISlide *slide : selection::slides()) {
        if (slide != shown.get())
            pages.emplace_back(slide);
    }
    return pages;
}

/// Masters and layouts have none.
SlideGrounds groundsOf(const std::vector<Page> &pages)
{
    std::vector<ISlide *> slides;
    for (const Page &page : pages) {
        // The cast below holds only for this category. For a lone master the list stays empty.
        if (page->getCategory() == CategorySlide)
            slides.push_back(static_cast<ISlide *>(page.get()));
    }
    return SlideGrounds(slides);
}

/// The background that a page shows, be it its own or that of its layout or master.
class Background final : public FormatItem {
public:
    // Keeps a bare pointer, so the page must outlive the item. Backgrounds sees to that by holding
    // its pages in Page pointers.
    explicit Background(ISlideBase *page)
        : m_page(page)
    {
    }
    drawing::Fill fill() override
    {
        VynBackground *shown = m_page->getEffectiveBackground();
        return shown ? shownFill(shown) : drawing::Fill();
    }
    bool setFill(const drawing::Fill &wanted) override
    {
        // A photo that comes new, or was tiled, keeps its form, whatever that of the page is.
        drawing::Fill fill = wanted;
        // Read before the page gets its own background, as afterwards the old picture could no
        // longer be compared.
        const drawing::Fill old = this->fill();
        // The same picture, already stretched, is not new: changing another property of it leaves
        // its source rectangle alone. A new one is cropped only if it is stretched and the caller
        // set no source rectangle.
        const bool isNew = fill.type() == drawing::FillPicture && (fill.blip().blipAtom() != old.blip().blipAtom() || !old.isStretched());
        if (isNew && fill.isStretched() && fill.sourceRectangle() == drawing::RelativeRectangle())
            cropToCover(fill, pageSize(m_page));
        // The page stops following first, then its own background is fetched and filled.
        m_page->setFollowMasterBackground(0);
        VynBackground *own = m_page->getBackground(1);
        if (!own)
            return false;
        own->setFill(fill);
        return true;
    }
    drawing::AbstractShape *host() override { return m_page->getEffectiveBackground(); }

private:
    ISlideBase *const m_page;
};

class Backgrounds final : public FormatTarget {
public:
    explicit Backgrounds(std::vector<Page> pages)
        : m_pages(std::move(pages))
    {
    }
    // A visitor that returns false ends the round, but the result is still true: it tells only
    // whether there were pages.
    bool read(FormatReach, const Visit &visit) override
    {
        for (const Page &page : m_pages) {
            Background item(page.get());
            if (!visit(item))
                break;
        }
        return !m_pages.empty();
    }
    bool change(FormatReach reach, const Visit &visit) override
    {
        // Made before read() runs the visitor, because the visitor changes the fills through
        // setFill() during that round.
        const SlideGrounds grounds = groundsOf(m_pages);
        const bool isThere = read(reach, visit);
        grounds.keepWordsSeen();
        return isThere;
    }
    // front() needs at least one page, which holds because formats() gives null instead of an
    // empty target.
    AbstractModel *owner() override { return m_pages.front()->getEffectiveBackground(); }

private:
    const std::vector<Page> m_pages;
};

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
    // The count is used again, now for slides. Two masters with 3 and 2 layouts and 4 slides give
    // 2 masters and 9 followers, layouts first.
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
        // Slides without a notes page are left out, so applyToAll() can use the followers
        // unchecked.
        if (INotesPage *notes = document->slides()->item(i)->getNotesPage())
            family.followers.push_back(notes);
    }
    return family;
}

}

bool page_background::canFollow()
{
    const Page page = selection::slide();
    return page && page->getBackground(0) && page->getFollowedSlide();
}

std::optional<drawing::Fill> page_background::followed()
{
    const Page page = selection::slide();
    // Gives the fill that the page above shows, which may itself come from further up. Empty when
    // no page is shown or it follows none.
    ISlideBase *above = page ? page->getFollowedSlide() : nullptr;
    return above ? std::optional(Background(above).fill()) : std::nullopt;
}

FormatTargetPtr page_background::formats()
{
    const std::vector<Page> pages = selectedPages();
    return pages.empty() ? nullptr : std::make_shared<Backgrounds>(pages);
}

void page_background::follow()
{
    const std::vector<Page> pages = selectedPages();
    const SlideGrounds grounds = groundsOf(pages);
    for (const Page &page : pages) {
        // Pages without a background of their own, or with nothing to follow, stay as they are.
        if (page->getFollowedSlide() && page->getBackground(0))
            page->removeBackground();
    }
    grounds.keepWordsSeen();
}

void page_background::applyToAll()
{
    const Page source = selection::slide();
    IPresentation *document = selection::presentation();
    if (!source || !document)
        return;
    // Covers the whole document, not just the selected pages, as a changed master reaches slides
    // that nobody selected.
    const SlideGrounds grounds(document);
    const Family family = familyOf(document, source->getCategory());
    const int graphics = source->displayMasterShapes();
    // Whoever edits layouts hands on what they see there.
    const VynBackground *look = source->getCategory() == CategoryLayout ? source->getEffectiveBackground() : source->getBackground(0);
    // Null when a page other than a layout has no background of its own. Then the masters stay
    // untouched, and only slides or notes pages are set to follow again. The copying comes before
    // the loop over the followers, because `look` belongs to the source or to what it follows, and
    // the source may be among those followers.
    if (look) {
        for (ISlideBase *master : family.masters) {
            // familyOf() passes on the notes or handout master without a check, so it may be null
            // here. The source needs no copy of itself.
            if (master && master != source.get())
                master->getBackground(1)->copyDataFrom(*look);
        }
    }
    for (ISlideBase *page : family.followers) {
        // Layouts go on showing theirs when the page only shows what it follows.
        if (look || page->getCategory() != CategoryLayout)
            page->setFollowMasterBackground(1);
        page->setDisplayMasterShapes(graphics);
    }
    grounds.keepWordsSeen();
}

bool page_background::canHideGraphics()
{
    const Page page = selection::slide();
    return page && page->getFollowedSlide();
}

bool page_background::areGraphicsHidden()
{
    const Page page = selection::slide();
    // Also false when no page is shown, so a false result does not prove that graphics are
    // visible.
    return page && !page->displayMasterShapes();
}

void page_background::hideGraphics(bool hide)
{
    // Reaches all selected pages, whereas the two queries above look only at the shown one. The
    // flag is turned round because the property says that shapes are displayed.
    for (const Page &page : selectedPages())
        page->setDisplayMasterShapes(!hide);
}
