/*
 * Copies layouts and whole masters, within a presentation or into another one. Both ways lead
 * through copyLayout, which inserts an empty layout, gives it type, flags and name, and then has
 * the look and the contents copied. DuplicateLayout wraps it for one layout, adoptLayout goes
 * further and fits the duplicate to a foreign master, and copyMaster repeats it for the layouts of
 * a master after styles and theme are in place. Fonts and picture bullets are numbered per
 * presentation, so they are carried over to the target's tables on the way. Scaling to another
 * slide size follows once the shapes exist.
 */
#include "core/drawing/background_shape.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/theme.h"
#include "core/text/style_transfer.h"
#include "core/text/text_frame.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/records/header_footer_record.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_copy.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/font_table.h"

#include <algorithm>

using drawing::AbstractShape;
using zbase::tv_stdptr;

// Puts a clone of the shape onto another page; null when it can't be cloned. The clone gets client
// data and anchor from the new page before it joins the shape tree, and is numbered as a
// placeholder last, when it already stands among the page's shapes.
AbstractShape *copyShapeTo(ISlideBase *page, const AbstractShape *source)
{
    AbstractShape *copy = source->cloneShape();
    if (!copy)
        return nullptr;
    LayoutCreator::CreateClientData(copy, page);
    adopt(page->getShapeTree(), copy, -1);
    completeCopy(source, copy);
    numberOnLayout(asPlaceholder(copy));
    return copy;
}

// Mapping, theme override and background are copied just where the source has them; otherwise the
// copy keeps what it had. Whether master shapes are displayed is overwritten in every case.
void copyPageLook(ISlideBase *source, ISlideBase *copy)
{
    copy->setDisplayMasterShapes(source->displayMasterShapes());
    if (const drawing::SchemeColorMapping *mapping = source->getSchemeColorMapping())
        copy->setSchemeColorMapping(new drawing::SchemeColorMapping(*mapping));
    if (const drawing::ThemeBaseStyles *styles = source->getThemeOverride()) {
        auto own = std::make_unique<drawing::ThemeBaseStyles>(*styles);
        const TxEmbeddedFonts::Use brought(fontsBroughtTo(source->getPresentation()));
        // The fonts must be in the target's table before the styles are handed over, as release()
        // gives them away. brought stays alive until the end of this block, so that the source's
        // embedded fonts are at hand meanwhile.
        addThemeFonts(own.get(), fontTableOf(copy->getPresentation()).get());
        copy->setThemeOverride(own.release());
    }
    if (const VynBackground *background = source->getBackground(0))
        copy->getBackground(1)->copyDataFrom(*background);
}

// Carries over the four flags, not the texts of date or footer. If either side fails to give its
// settings, nothing is changed.
static void copyHeadersFooters(ISlideBase *source, ISlideBase *copy)
{
    tv_stdptr<IHeaderFooter> from, to;
    if (FAILED(source->getHeadersFooters(from.put())) || FAILED(copy->getHeadersFooters(to.put())))
        return;
    to->SetDateFlag(from->GetDateFlag());
    to->SetSlideNumberFlag(from->GetSlideNumberFlag());
    to->SetHeaderFlag(from->GetHeaderFlag());
    to->SetFooterFlag(from->GetFooterFlag());
}

/// position: among the layouts of all masters.
static HRESULT copyLayout(ISlideLayout *layout, IMaster *master, int position, LayoutNames &names, ISlideLayout **out)
{
    const auto layouts = zbase::queryInterface<ISlideLayouts>(master->getPresentation());
    const HRESULT hr = layouts ? layouts->insert(position, master, out) : E_FAIL;
    if (FAILED(hr))
        return hr;
    ISlideLayout *copy = *out;
    copy->setSlideLayoutType(layout->slideLayoutType());
    copy->setLayoutFlag(layout->layoutFlag());
    copy->setSecondName(layout->secondName());
    const WCHAR *name = nullptr;
    if (SUCCEEDED(layout->getName(&name)))
        copy->setName(name);
    // Comes after setName, so that names takes in the copy under its final name.
    names.add(copy);
    copyPageLook(layout, copy);
    copyContent(layout, copy);
    // A layout without a record of its own leaves the flags of the copy alone.
    tv_stdptr<DKHeaderFooter> own;
    if (SUCCEEDED(layout->getHeaderFooterRecord(own.put(), false)) && own)
        copyHeadersFooters(layout, copy);
    return hr;
}

HRESULT DuplicateLayout(IMaster *master, ISlideLayout *layout, ISlideLayout **out)
{
    if (!master || !layout || !out)
        return E_INVALIDARG;
    // Gathered before the copy is inserted, so the copy can't meet itself among the names.
    LayoutNames names(master);
    // The count is one past the master's last layout: with four, numbered 0 to 3, it asks for
    // place 4. That is then turned into a position among the layouts of all masters.
    const HRESULT hr = copyLayout(layout, master, changeLayoutApiPosToContainerIndex(master, master->followLayoutCount()), names, out);
    if (FAILED(hr))
        return hr;
    // The other master may have no such places: then they stay where they were.
    const std::vector<VynIndividualShape *> own = slidePlaceholders(layout), copies = slidePlaceholders(*out);
    // Originals and copies are paired by their order. The smaller count is the limit, since a
    // shape that couldn't be cloned makes the second list shorter.
    for (size_t i = 0; i < std::min(own.size(), copies.size()); ++i) {
        if (own[i]->transform2DFetcher() && !copies[i]->transform2DFetcher())
            copies[i]->setTransform2D(*own[i]->transform2DFetcher());
    }
    return hr;
}

/// The one whose slides look like those of the layout, which is another master's.
static ISlideLayout *lookAlike(IMaster *master, ISlideLayout *layout)
{
    const int type = layout->slideLayoutType();
    const std::vector<ISlideLayout *> layouts = layoutsOf(master);
    // The first layout of the same type wins. Custom layouts share one type without being alike,
    // so they go straight to the fallback, which is null when the master has fewer than two
    // layouts.
    for (ISlideLayout *each : layouts) {
        if (type != LayoutCustom && each->slideLayoutType() == type)
            return each;
    }
    return layouts.size() > 1 ? layouts[1] : nullptr; // the first is for the title slide
}

/// Its own places came along. Where the new master has its title on them, the title stays where it was.
static void keepTitleFree(ISlideLayout *layout, ISlideLayout *copy)
{
    const auto isCovered = [](const VynIndividualShape *title) {
        const QRectF whole = title->transform2DFetcher()->rect();
        // A title from y 50 to 150 is tested from 60 to 140: contents that start at 145 don't
        // cover it, those that start at 135 do.
        const double edge = whole.height() / 10; // no words stand there, and many designs let it reach into the contents
        const QRectF place = whole.adjusted(0, edge, 0, -edge);
        PlaceholderShapes others;
        collectContentPlaceholders(title->getSlideBase(), others);
        return std::any_of(others.begin(), others.end(), [&](const VynIndividualShape *other) {
            return other != title && other->transform2DFetcher() && other->transform2DFetcher()->rect().intersects(place);
        });
    };
    const VynIndividualShape *own = GetPlaceholderShape(layout, PlaceholderTitle);
    VynIndividualShape *title = GetPlaceholderShape(copy, PlaceholderTitle);
    // Acts only if the title inherits its place, was free on the old layout and is covered on the
    // new one. The tests for null come before isCovered, which uses the title's place without
    // asking.
    if (!own || !title || title->hasTransform2D() || !own->transform2DFetcher() || !title->transform2DFetcher() || isCovered(own) || !isCovered(title))
        return;
    const QSizeF was = slideSize(layout->getPresentation()), is = slideSize(copy->getPresentation());
    // This place is still measured on the old slide. The layout as a whole was scaled before, when
    // the title had no place of its own, so the title is scaled here by itself.
    title->setTransform2D(*own->transform2DFetcher());
    if (was != is && !was.isEmpty() && !is.isEmpty())
        KSlideScale(was, is, ScaleSlideMode::Fit).updateMasterShapeState(title, false);
}

HRESULT adoptLayout(IMaster *master, ISlideLayout *layout, ISlideLayout **out)
{
    // Must come before the copy is made. In a master with a single layout, the copy would
    // otherwise be second in the list and be taken as its own model.
    ISlideLayout *alike = master && layout ? lookAlike(master, layout) : nullptr;
    const HRESULT hr = DuplicateLayout(master, layout, out);
    if (FAILED(hr))
        return hr;
    // A master's own ground may be meant for its title slide alone: texts are readable on what the other layouts put over it.
    if (alike && alike->getBackground(0) && !(*out)->getBackground(0))
        copyPageLook(alike, *out);
    // Waits until the background is settled, because copyPageLook may just have changed it.
    keepWordsSeen(layout, *out);
    const QSizeF was = slideSize(layout->getPresentation()), is = slideSize(master->getPresentation());
    if (was != is && !was.isEmpty() && !is.isEmpty())
        KSlideScale(was, is, ScaleSlideMode::Fit).updateMasterShapeState(*out);
    keepTitleFree(layout, *out);
    followHeadersFooters(*out);
    // Replaces the flags that came along from the old layout with those of the new master.
    copyHeadersFooters(master, *out);
    return hr;
}

// ---- Masters ----

static void copyTextStyles(IMaster *source, IMaster *copy)
{
    const auto *from = dynamic_cast<KTextInShapeStyles *>(source->getMasterDataLink());
    auto *to = dynamic_cast<KTextInShapeStyles *>(copy->getMasterDataLink());
    tv_stdptr<IKFontTable> oldFonts, fonts;
    tv_stdptr<IKPicBulletMgr> oldPictures, pictures;
    source->getPresentation()->getFontTable(oldFonts.put());
    source->getPresentation()->getPictureBullets(oldPictures.put());
    copy->getPresentation()->getFontTable(fonts.put());
    copy->getPresentation()->getPictureBullets(pictures.put());
    // Both masters must offer text styles; otherwise the copy keeps the ones it was made with.
    if (!from || !to)
        return;
    const auto &sheets = from->source()->sheets;
    for (auto sheet = sheets.begin(); sheet != sheets.end(); ++sheet) {
        const auto own = (*sheet)->clone(copy->getPresentation()->getDataLayer());
        // A style refers to fonts and picture bullets by number. Without this step, number 3 would
        // mean whatever stands third in the target's table, not the font that the source meant.
        renumber(own.get(), { oldFonts.get(), oldPictures.get() }, { fonts.get(), pictures.get() });
        to->source()->sheets.insert(sheet.key(), own);
    }
}

HRESULT copyMaster(IMaster *source, IPresentation *target, int index, IMaster **out, LinkedSlides slides)
{
    if (!source || !target || !out)
        return E_INVALIDARG;
    // Taken before the new master is added, and used at the very end if the caller wants links to
    // stay.
    const SlideLinks links(target);
    HRESULT hr = target->designs()->add(index, out);
    if (FAILED(hr))
        return hr;
    IMaster *copy = *out;
    const TxEmbeddedFonts::Use brought(fontsBroughtTo(source->getPresentation()));
    tv_stdptr<ITheme> theme, own;
    if (SUCCEEDED(source->getTheme(theme.put())) && SUCCEEDED(theme->Clone(own.put()))) {
        addThemeFonts(own.get(), fontTableOf(target).get());
        copy->setTheme(own.get());
    }
    copyTextStyles(source, copy);
    copyPageLook(source, copy);
    copyContent(source, copy);
    copyHeadersFooters(source, copy);
    tv_stdptr<IKTags> tags, ownTags;
    // Tags are created on the copy only when there are some to copy.
    if (SUCCEEDED(source->getTags(tags.put(), false)) && tags && tags->count() && SUCCEEDED(copy->getTags(ownTags.put(), true)))
        copyTags(tags.get(), ownTags.get());
    int position = changeLayoutApiPosToContainerIndex(copy, 0);
    LayoutNames names;
    for (ISlideLayout *each : layoutsOf(source)) {
        tv_stdptr<ISlideLayout> layout;
        // One list of names serves all layouts of the copy. After the first failure the others are
        // skipped, yet scaling and links are still dealt with, and the caller gets the error
        // together with a master that has part of its layouts.
        hr = SUCCEEDED(hr) ? copyLayout(each, copy, position++, names, layout.put()) : hr;
    }
    const QSizeF was = slideSize(source->getPresentation()), is = slideSize(target);
    if (was != is && !was.isEmpty() && !is.isEmpty())
        KSlideScale(was, is, ScaleSlideMode::Fit).updateMasterAndLayoutShapeState(copy);
    if (slides == LinkedSlides::Stay)
        links.adopt(source->getPresentation());
    return hr;
}
