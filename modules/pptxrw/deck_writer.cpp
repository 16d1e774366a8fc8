/*
 * Turns a presentation held in memory, or some of its pages or shapes, into the parts of a
 * PresentationML package. The three entry points fill the lists of designs and slides, then hand
 * over to writePresentation, which names the pages, writes the main part and the designs, and
 * queues the remaining pages. writeMore empties that queue in slices of time and closes the main
 * part last, so after writeDocument the caller has to repeat it until it returns false. A page is
 * either copied byte for byte from the file it came from or rebuilt from the model, and both ways
 * take names and ids from m_names.
 */
#include "modules/pptxrw/deck_writer.h"

#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "core/markup/document_passwords.h"
#include "core/markup/page_parts.h"
#include "core/markup/published_markup.h"
#include "core/markup/xml_reader.h"
#include "core/text/text_styles.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/old_drawing.h"
#include "modules/pptxrw/page_writer.h"
#include "modules/pptxrw/view_settings.h"
#include "modules/pptxrw/words.h"
#include "vyn/model/design/default_themes.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/design/theme.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/page_origin.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/embedded_font_collector.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/tables/styles/table_style.h"

#include <QElapsedTimer>
#include <QSet>

#include <limits>

namespace pptxrw {

using namespace drawing;
using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

// finish puts this before the short types it is given, so "theme+xml" becomes the full content
// type of a theme part.
constexpr char kType[] = "application/vnd.openxmlformats-officedocument.";
// copyPage puts this before short names such as "notesSlide" when a copied page needs a
// relationship that its old file didn't have.
constexpr char kRelationTypes[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";

// The id is compared with the number given to writeDocument, the type becomes the content type of
// the main part, and hasMacros decides whether macro parts are kept in the new file.
struct Format {
    uint32_t id;
    const char *type;
    bool hasMacros;
};
// The order matters at the top: the first entry is what unknown ids fall back to, and the first
// two are also used by index for packages that hold only some pages or shapes.
constexpr Format kFormats[] = {
    { 0xFFF00001, "application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml", false },
    { 0xFFF00002, "application/vnd.ms-powerpoint.presentation.macroEnabled.main+xml", true },
    { 0xFFF00003, "application/vnd.openxmlformats-officedocument.presentationml.template.main+xml", false },
    { 0xFFF00004, "application/vnd.ms-powerpoint.template.macroEnabled.main+xml", true },
    { 0xFFF00005, "application/vnd.openxmlformats-officedocument.presentationml.slideshow.main+xml", false },
    { 0xFFF00006, "application/vnd.ms-powerpoint.slideshow.macroEnabled.main+xml", true },
    // Slides that lie in documents are small presentations to everybody.
    { 0xFFF00008, "application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml", false },
    { 0xFFF00009, "application/vnd.ms-powerpoint.presentation.macroEnabled.main+xml", true },
};

/// Slides that are copied bring their macros along.
constexpr const char *kPiecesType = kFormats[1].type;

bool hasMacros(ISlideBase *page) { return !markOfMacros(page).isEmpty(); }

/// Masters and layouts count together, slides by themselves.
constexpr uint32_t kFirstMasterId = 0x80000000, kFirstSlideId = 256;

}

DeckWriter::DeckWriter(KPresentation *presentation, opc::PackageWriter &package)
    : m_presentation(presentation)
    , m_package(package)
    , m_host(presentation, m_names)
{
    presentation->getFontTable(m_fonts.put());
    presentation->getDrawingDataManager(m_drawings.put());
}

// The context keeps pointers to the raw parts and to members of the writer, so the raw parts that
// a caller passes must live until the part is finished. Null means that nothing was kept for this
// part.
dml::WriteContext DeckWriter::context(xml::Writer &out, const QString &part, const zav::RawParts *raw)
{
    // Pages were reserved in nameParts already, so a refusal here means nothing. Names that come
    // fresh from freeName, as for themes, are taken only at this point.
    if (!part.isEmpty())
        m_package.reserve(part); // pictures may have any name in a file, and keep it
    dml::WriteContext c { out, &m_package, part };
    c.fonts = m_fonts.get();
    c.host = &m_host;
    c.raw = raw;
    c.pictures = m_drawings ? m_drawings->pictureStore() : nullptr;
    return c;
}

// Relationships go in after the markup is complete, because writing the markup is what adds most
// of them to the context.
void DeckWriter::finish(dml::WriteContext &c, const char *contentType)
{
    m_package.add(c.part, QLatin1String(kType) + QLatin1String(contentType), c.xml.finish());
    m_package.setRelationships(c.part, c.relationships);
}

// Leaves the package open, with the slides still waiting. Success here only says that the main
// part's markup and the designs are in, not that the file is complete.
HRESULT DeckWriter::writeDocument(uint32_t format)
{
    const Format *kind = &kFormats[0];
    for (const Format &known : kFormats) {
        if (known.id == format)
            kind = &known;
    }
    // Has to be known before writePresentation starts, as both the main part and the pages drop
    // their macro parts by it.
    m_keepsMacros = kind->hasMacros;
    // The order found here is the order in which masters and layouts are listed in the new file.
    for (int i = 0; IMaster *master = m_presentation->designs()->masterItem(i); ++i) {
        Design design { master, {} };
        for (int n = 0; n < master->followLayoutCount(); ++n)
            design.layouts.push_back(master->followLayout(n));
        m_designs.push_back(design);
    }
    for (int i = 0; ISlide *slide = m_presentation->slides()->item(i); ++i)
        m_slides.push_back(slide);
    writePresentation(kind->type);
    return S_OK;
}

/// A master comes with the layouts that are named, a layout with its master.
void DeckWriter::addDesignOf(ISlideBase *page)
{
    const bool isLayout = page->getCategory() == CategoryLayout;
    // A layout follows its master, so one step leads there. Where no master is found, nothing is
    // added.
    auto *master = dynamic_cast<IMaster *>(isLayout ? page->getFollowedSlide() : page);
    if (!master)
        return;
    // Callers may bring the same master or layout many times, once for each slide that uses it.
    // Both are looked up first, so neither is listed twice.
    auto design = std::find_if(m_designs.begin(), m_designs.end(), [=](const Design &d) { return d.master == master; });
    if (design == m_designs.end())
        design = m_designs.insert(m_designs.end(), { master, {} });
    auto *layout = isLayout ? static_cast<ISlideLayout *>(page) : nullptr;
    if (layout && std::find(design->layouts.begin(), design->layouts.end(), layout) == design->layouts.end())
        design->layouts.push_back(layout);
}

// Makes a complete small presentation of the given pages and finishes the package itself. Slides
// are written as such, while masters and layouts among the pages only widen the list of designs.
HRESULT DeckWriter::writePages(const std::vector<ISlideBase *> &pages)
{
    // This one flag keeps out what belongs to the whole document: kept parts of the main part,
    // view settings, tags, embedded fonts, the password for changes and the handout master.
    m_isWhole = false;
    m_names.source = m_presentation;
    for (ISlideBase *page : pages) {
        ISlideBase *design = page;
        // A slide follows its layout and the layout its master, hence two steps. A slide that
        // lacks either is still written, but brings no design.
        if (page->getCategory() == CategorySlide) {
            m_slides.push_back(static_cast<ISlide *>(page));
            // People who take the slide's look along want more slides like it.
            design = page->getFollowedSlide() ? page->getFollowedSlide()->getFollowedSlide() : nullptr;
        }
        if (!design)
            continue;
        addDesignOf(design);
        // Only a master brings all its layouts. For a single layout the cast gives null and the
        // loop doesn't run, so a layout from a master with eleven comes with that master and
        // without the other ten.
        auto *master = dynamic_cast<IMaster *>(design);
        for (int n = 0; master && n < master->followLayoutCount(); ++n)
            addDesignOf(master->followLayout(n));
    }
    // Slides may become an object, and other programs open no plain presentation that says it has macros.
    const bool isPlain = std::none_of(m_slides.begin(), m_slides.end(), hasMacros) && std::none_of(m_designs.begin(), m_designs.end(), [](const Design &design) {
        return hasMacros(design.master) || std::any_of(design.layouts.begin(), design.layouts.end(), hasMacros);
    });
    writePresentation(isPlain ? kFormats[0].type : kPiecesType);
    // No elapsed time reaches infinity, so this returns only when the queue is empty and the main
    // part is closed. The package may be finished only after that.
    writeMore(std::numeric_limits<double>::infinity());
    return m_package.finish() ? S_OK : STG_E_WRITEFAULT;
}

// Puts loose shapes on a slide made just for them. m_slides stays empty, and m_shapesPage tells
// the later steps to name, list and write that one slide instead.
HRESULT DeckWriter::writeShapes(ISlideBase *page, const std::vector<drawing::AbstractShape *> &shapes)
{
    m_isWhole = false;
    m_names.source = m_presentation;
    m_names.isWithoutPage = true;
    m_shapesPage = page;
    m_shapes = shapes;
    // Unlike writePages, this takes only the layout that the slide uses, together with its master.
    // A slide without a layout is passed itself, and then no design is added.
    addDesignOf(page->getCategory() == CategorySlide && page->getFollowedSlide() ? page->getFollowedSlide() : page);
    writePresentation(kPiecesType);
    writeMore(std::numeric_limits<double>::infinity());
    return m_package.finish() ? S_OK : STG_E_WRITEFAULT;
}

void DeckWriter::writeShapesPage()
{
    xml::Writer out;
    const zav::RawParts none;
    dml::WriteContext c = context(out, QLatin1String(kShapesPart), &none);
    // writeShapes adds at most one design with at most one layout, so the first of each is the
    // only choice.
    if (!m_designs.empty() && !m_designs[0].layouts.empty())
        c.relate("slideLayout", m_names.find(m_designs[0].layouts[0])->part);
    writeThemeOverride(c, m_shapesPage);
    PageWriter(m_shapesPage).writeShapes(c, m_shapes);
    finish(c, "presentationml.slide+xml");
}

/// Every page has its place before the first one is written: links may lead to any of them.
void DeckWriter::nameParts()
{
    // Ids that are given out are collected here to keep them unique. The set for masters goes on
    // to copyDesigns, whose copies need ids from the same range.
    QSet<uint32_t> masterIds, slideIds;
    std::vector<ISlideBase *> pages;
    // The order of this list settles who wins within a pass: when two pages ask for the same name
    // or id, the earlier one gets it.
    for (const Design &design : m_designs) {
        pages.push_back(design.master);
        pages.insert(pages.end(), design.layouts.begin(), design.layouts.end());
    }
    pages.insert(pages.end(), m_slides.begin(), m_slides.end());
    bool isAnyNotes = false;
    for (ISlide *slide : m_slides) {
        // Notes that aren't worth keeping get no place in m_names, and by that the later steps
        // know not to write or link them.
        if (isWorthKeeping(slide->getNotesPage())) {
            pages.push_back(slide->getNotesPage());
            isAnyNotes = true;
        }
    }
    if (isAnyNotes && !m_presentation->notesMaster()) {
        // This changes the presentation itself and not just the output, so it takes a lock. The
        // new master is then found by the next lookup.
        const TransactionLockGuard lock(m_presentation, true);
        tv_stdptr<INotesMaster> master; // notes can't be without one
        m_presentation->newDefaultNotesMaster(master.put());
    }
    if (INotesMaster *master = m_presentation->notesMaster(); master && (m_isWhole || isAnyNotes))
        pages.push_back(master);
    if (IHandoutMaster *master = m_presentation->handoutMaster(); master && m_isWhole)
        pages.push_back(master);

    m_package.reserve(QLatin1String(kMainPart)); // strangers may call a layout so
    if (m_shapesPage)
        m_package.reserve(QLatin1String(kShapesPart));
    std::vector<PageNames::Page> places(pages.size());
    // Some programs take a link's slide by the number in its name, and end when there aren't so many.
    int slideNumber = 0;
    // First pass: slides get their number by position, so the third slide asks for the name with 3
    // in it. The number goes up even when a name is taken; that slide is left to the later passes.
    for (size_t i = 0; i < pages.size(); ++i) {
        const QString name = pages[i]->getCategory() == CategorySlide ? QString::fromLatin1(kindOf(pages[i]).part).arg(++slideNumber) : QString();
        if (!name.isEmpty() && m_package.reserve(name))
            places[i].part = name;
    }
    for (size_t i = 0; i < pages.size(); ++i) { // what came from a file goes first: it may keep its name and number
        const auto &origin = pages[i]->getSlideLayer()->origin();
        if (!origin)
            continue;
        if (places[i].part.isEmpty() && !isNamedAsCopy(origin->part) && m_package.reserve(origin->part)) // a stranger's design may be called so
            places[i].part = origin->part;
        // A slide that was named by position can still take its old id here. An id that another
        // page already has is passed over, and the third pass finds a new one.
        QSet<uint32_t> &ids = pages[i]->getCategory() == CategorySlide ? slideIds : masterIds;
        if (origin->id && !ids.contains(origin->id)) {
            ids.insert(origin->id);
            places[i].id = origin->id;
        }
    }
    // Third pass: whatever still lacks a name or an id gets one. Notes pages and the notes and
    // handout masters stay at id 0, which leaves the attribute out of their entries.
    uint32_t nextMasterId = kFirstMasterId, nextSlideId = kFirstSlideId;
    for (size_t i = 0; i < pages.size(); ++i) {
        while (places[i].part.isEmpty()) {
            const QString name = m_package.freeName(QLatin1String(kindOf(pages[i]).part));
            if (m_package.reserve(name))
                places[i].part = name;
        }
        const int category = pages[i]->getCategory();
        if (!places[i].id && (category == CategoryMaster || category == CategoryLayout || category == CategorySlide)) {
            QSet<uint32_t> &ids = category == CategorySlide ? slideIds : masterIds;
            uint32_t &next = category == CategorySlide ? nextSlideId : nextMasterId;
            int own = 0;
            // A slide without an id from a file first offers the one it has in memory. It is used
            // if its masked value is at least 256 and still free.
            if (category == CategorySlide && SUCCEEDED(pages[i]->getSlideId(&own))
                && (own & int(SlideNumberMask)) >= int(kFirstSlideId) && !ids.contains(own & SlideNumberMask)) {
                places[i].id = own & SlideNumberMask;
            } else {
                // With 256 and 257 taken, this stops at 258. The counter itself isn't raised after
                // use, but the id goes into the set below, so the next search moves past it.
                while (ids.contains(next))
                    ++next;
                places[i].id = next;
            }
            ids.insert(places[i].id);
        }
        m_names.insert(pages[i], places[i]);
    }
    // Comes last because the copies build their names from those of the originals, which m_names
    // must know by then.
    if (m_isWhole)
        copyDesigns(masterIds);
}

// Finds a name and an id for a copy of a master or layout. The search for an id starts from the
// lowest each time and takes the first gap; the caller's set is updated so that the next copy gets
// another.
PageNames::Page DeckWriter::placeOfCopy(ISlideBase *page, size_t number, QSet<uint32_t> &ids)
{
    uint32_t id = kFirstMasterId;
    while (ids.contains(id))
        ++id;
    ids.insert(id);
    const QString original = m_names.find(page)->part, name = original.left(original.lastIndexOf(QLatin1Char('.')));
    const auto part = [&] { return kCopyForTheme.arg(name, QString::number(number)); }; // others may have put a "%2" into the name
    // The number asked for is only a wish: when the name is taken it is raised until one is free,
    // so it may differ from the copy's position.
    while (!m_package.reserve(part()))
        ++number;
    return { part(), id };
}

// Slides that override their theme get a copy of their master and layout in which that theme is
// the regular one. Slides share a copy when they have the same master and the same override
// markup: of three slides under one master, two with equal overrides and one with another, two
// copies come out.
void DeckWriter::copyDesigns(QSet<uint32_t> &ids)
{
    for (ISlide *slide : m_slides) {
        auto *layout = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
        auto *master = layout ? dynamic_cast<IMaster *>(layout->getFollowedSlide()) : nullptr;
        xml::Writer out;
        dml::WriteContext c { out }; // only compared
        c.fonts = m_fonts.get();
        // Slides without an override, or without a full chain of layout and master, stay with the
        // original design.
        if (!master || !PageWriter(slide).writeThemeOverride(c))
            continue;
        const QByteArray theme = out.finish();
        auto copy = std::find_if(m_copies.begin(), m_copies.end(),
            [&](const DesignCopy &known) { return known.design.master == master && known.markup == theme; });
        if (copy == m_copies.end()) {
            const PageNames::Page place = placeOfCopy(master, m_copies.size() + 1, ids);
            // The place of the master goes in first. That sets the rule for the whole struct:
            // places[0] is the master's, and places[i + 1] belongs to layouts[i].
            copy = m_copies.insert(copy, { { master, {} }, slide->getThemeOverride(), theme, { place } });
        }
        std::vector<ISlideLayout *> &layouts = copy->design.layouts;
        const size_t index = size_t(std::find(layouts.begin(), layouts.end(), layout) - layouts.begin());
        // A layout is copied only once per copy. Both lists grow together here, so a layout at
        // index 1 finds its place at index 2. It asks for the same number as its master's copy.
        if (index == layouts.size()) {
            layouts.push_back(layout);
            copy->places.push_back(placeOfCopy(layout, size_t(copy - m_copies.begin()) + 1, ids));
        }
        // ownParts looks here before it asks for the slide's real layout, so the slide leads to
        // the copy.
        m_copiedLayouts.insert(slide, copy->places[index + 1].part);
    }
}

/// Meanwhile the copy's parts stand for the original's.
void DeckWriter::writeCopy(const DesignCopy &copy)
{
    // writePage and what it calls know nothing of copies; they only read m_names, m_designs and
    // m_copiedTheme. All three are exchanged here and must be put back, or the slides written
    // later would lead to the wrong parts.
    const PageNames names = m_names;
    // With only this design in the list, writeLayoutList names just the layouts that were copied,
    // not all those of the original master.
    const std::vector<Design> designs = std::exchange(m_designs, { copy.design });
    m_copiedTheme = copy.theme;
    m_names.insert(copy.design.master, copy.places[0]);
    for (size_t i = 0; i < copy.design.layouts.size(); ++i)
        m_names.insert(copy.design.layouts[i], copy.places[i + 1]);
    writePage(copy.design.master);
    for (ISlideLayout *layout : copy.design.layouts)
        writePage(layout);
    m_copiedTheme = nullptr;
    m_designs = designs;
    m_names = names;
}

void DeckWriter::writeDefaultText(dml::WriteContext &c)
{
    tv_stdptr<IKTextInShapeStyles> styles;
    zav::KStyleSheet *sheet = nullptr;
    if (SUCCEEDED(m_presentation->getDefaultTextStyles(styles.put())) && styles)
        styles->GetStyleSheet(TextTypeOther, &sheet);
    // Without a style sheet the element is left out altogether.
    if (sheet)
        dml::writeListStyle(c, "p:defaultTextStyle", sheet);
}

// Builds a new list without the macro parts, with the others in their old order. When there are
// none, the list stays untouched and nothing is copied.
static void removeMacros(zav::RawParts &raw)
{
    const auto isMacro = [](const zav::RawParts::Part &part) { return isMacroPart(part.name); };
    const std::vector<zav::RawParts::Part> &all = raw.parts();
    if (std::none_of(all.begin(), all.end(), isMacro))
        return;
    zav::RawParts others;
    for (const zav::RawParts::Part &part : all) {
        if (!isMacro(part))
            others.append(part);
    }
    raw = others;
}

// The elements of the main part have a fixed sequence in the format, so a new one has to be put in
// at its proper place and not at the end.
void DeckWriter::writePresentation(const char *mainType)
{
    // Outlives this function, since the pages written later still add table styles that the main
    // part has to lead to. The raw parts lie beside the context because it points to them.
    m_main = std::make_unique<MainPart>();
    zav::RawParts &raw = m_main->raw;
    if (m_isWhole)
        raw = m_presentation->getRecord()->rawParts();
    // Threads of comments that are unchanged since reading stay as raw parts. Otherwise they are
    // collected anew, which has to happen before they are taken out of raw, because the collector
    // is given the old parts too.
    m_keepsThreads = m_isWhole && areThreadsAsRead(m_slides, raw);
    if (!m_keepsThreads) {
        m_threads.emplace(m_slides, raw);
        if (!m_isWhole || !m_threads->isUsed())
            m_threads.reset();
        raw = withoutThreads(raw);
    }
    if (!m_keepsMacros)
        removeMacros(raw);
    const QByteArray viewProperties = m_isWhole ? updateViewProperties(raw, m_presentation) : QByteArray();
    nameParts();
    xml::Writer &out = m_main->out;
    dml::WriteContext &c = m_main->context.emplace(context(out, QLatin1String(kMainPart), &raw));
    m_host.tableStyles.take(raw, c);
    int tableStyle = -1;
    m_presentation->getDefaultTableStyle(&tableStyle);
    if (const auto style = objtable::TableStyleManager::at(tableStyle))
        m_host.tableStyles.setDefault(style->id);
    // Old relationships first: they keep their ids, which the markup that was kept knows.
    dml::writeKeptParts(c, "relationships");
    startRoot(out, "p:presentation");
    IPageSetup *setup = m_presentation->pageSetup();
    int firstNumber = 1;
    setup->getFirstSlideNumber(&firstNumber);
    // Pictures of copied slides bear the numbers that people saw.
    if (ISlideBase *first = m_isWhole ? nullptr : m_slides.empty() ? m_shapesPage : m_slides.front(); first && first->getCategory() == CategorySlide)
        firstNumber += m_presentation->documentLayer()->getSlideIndex(idOf(first));
    // One is the format's default and needs no attribute. For a copied slide with index 4 in a
    // presentation that starts at 1, the sum is 5.
    if (firstNumber != 1)
        out.attribute("firstSlideNum", firstNumber);
    if (!m_presentation->headerFooterOnTitleSlide())
        out.attribute("showSpecialPlsOnTitleSld", false);
    // Fonts that were merely brought along are still written further down, but the file then
    // doesn't claim that fonts are to be embedded.
    if (m_isWhole && m_presentation->embedFonts() && m_presentation->embedFonts() != OnlyBroughtFonts)
        out.attribute("embedTrueTypeFonts", true);
    if (m_isWhole && m_presentation->embedUsedCharactersOnly())
        out.attribute("saveSubsetFonts", true);
    writeAttributes(c, "presentation");

    const auto writeEntry = [&](const char *entry, ISlideBase *page, const PageNames::Page &place) {
        out.empty(entry);
        if (place.id)
            out.attribute("id", int64_t(place.id));
        out.attribute("r:id", c.relate(kindOf(page).relation, place.part));
    };
    // An empty list gives no element at all. Each page must have a place in m_names, since the
    // result of the lookup is used unchecked; that is why the notes and handout masters are looked
    // up before they are put into their lists.
    const auto writeList = [&](const char *list, const char *entry, const std::vector<ISlideBase *> &pages, const std::vector<DesignCopy> &copies = {}) {
        if (pages.empty())
            return;
        out.start(list);
        for (ISlideBase *page : pages)
            writeEntry(entry, page, *m_names.find(page));
        for (const DesignCopy &copy : copies)
            writeEntry(entry, copy.design.master, copy.places[0]);
        out.end();
    };
    std::vector<ISlideBase *> masters, notesMasters, handoutMasters;
    for (const Design &design : m_designs)
        masters.push_back(design.master);
    if (INotesMaster *master = m_presentation->notesMaster(); master && m_names.find(master))
        notesMasters.push_back(master);
    if (IHandoutMaster *master = m_presentation->handoutMaster(); master && m_names.find(master))
        handoutMasters.push_back(master);
    writeList("p:sldMasterIdLst", "p:sldMasterId", masters, m_copies);
    writeList("p:notesMasterIdLst", "p:notesMasterId", notesMasters);
    writeList("p:handoutMasterIdLst", "p:handoutMasterId", handoutMasters);
    writeList("p:sldIdLst", "p:sldId", { m_slides.begin(), m_slides.end() });
    // The first slide id is sure to be free here: writeShapes adds no slides, so no other entry
    // uses it.
    if (m_shapesPage) {
        out.start("p:sldIdLst");
        out.empty("p:sldId").attribute("id", int64_t(kFirstSlideId)).attribute("r:id", c.relate("slide", kShapesPart));
        out.end();
    }
    writeSizes(c);
    dml::writeKept(c, "presentation/smartTags");
    if (m_isWhole && m_presentation->embedFonts())
        writeEmbeddedFonts(c);
    if (m_isWhole || !m_slides.empty())
        writeNamedShows(c);
    dml::writeKept(c, "presentation/photoAlbum");
    tv_stdptr<IKTags> tags;
    if (m_isWhole)
        m_presentation->getTags(tags.put(), 0);
    writeCustomData(c, "presentation/custDataLst", tags.get());
    const QString before = toQString(m_presentation->getNoBreakBefore()),
                  after = toQString(m_presentation->getNoBreakAfter());
    if (!before.isEmpty() || !after.isEmpty()) {
        out.empty("p:kinsoku").attribute("invalStChars", before).attribute("invalEndChars", after);
        writeAttributes(c, "kinsoku");
    }
    writeDefaultText(c);
    if (m_isWhole)
        writeModifyPassword(out);
    writeExtensions(c);
    if (m_isWhole)
        writePresentationProperties(c);
    if (!viewProperties.isEmpty()) {
        const QString part = m_package.freeNameLike(QStringLiteral("ppt/viewProps.xml"));
        m_package.add(part, QLatin1String(kType) + QLatin1String("presentationml.viewProps+xml"), viewProperties);
        c.relate("viewProps", part);
    }
    writeAuthors(c);
    // Only the markup is added now. The relationships of the main part follow in writeMore, when
    // the last page is written.
    m_package.add(c.part, QLatin1String(mainType), out.finish());

    // Designs are written at once, outside the time limit of writeMore. Only slides, their notes
    // and the notes and handout masters go into the queue.
    for (const Design &design : m_designs) {
        writePage(design.master);
        for (ISlideLayout *layout : design.layouts)
            writePage(layout);
    }
    for (const DesignCopy &copy : m_copies)
        writeCopy(copy);
    if (m_shapesPage)
        writeShapesPage();
    for (ISlide *slide : m_slides) {
        m_waiting.push_back(slide);
        if (m_names.find(slide->getNotesPage()))
            m_waiting.push_back(slide->getNotesPage());
    }
    m_waiting.insert(m_waiting.end(), notesMasters.begin(), notesMasters.end());
    m_waiting.insert(m_waiting.end(), handoutMasters.begin(), handoutMasters.end());
    // writeMore takes pages from the back, where removing is cheap. Reversed, the queue gives the
    // first slide first, and each slide's notes right after it.
    std::reverse(m_waiting.begin(), m_waiting.end());
}

// Writes waiting pages until the time is up; true means call again. The clock is read after a
// page, so each call makes progress: with 0 seconds it writes one page. If the last page uses up
// the time, the result is still true, and the next call does the closing.
bool DeckWriter::writeMore(double seconds)
{
    QElapsedTimer time;
    time.start();
    while (!m_waiting.empty()) {
        writePage(m_waiting.back());
        m_waiting.pop_back();
        if (time.elapsed() >= seconds * 1000)
            return true;
    }
    // Moving the main part out makes the closing happen once; a further call finds null and just
    // returns false. Table styles come after all pages, which may have added some, and before the
    // relationships are stored.
    if (const std::unique_ptr<MainPart> main = std::move(m_main)) {
        m_host.tableStyles.write(*main->context);
        m_package.setRelationships(main->context->part, main->context->relationships);
        writePackageRelationships();
    }
    return false;
}

void DeckWriter::writeModifyPassword(xml::Writer &out)
{
    const auto passwords = passwordsOf(m_presentation);
    if (!passwords || !passwords->hasModifyPassword())
        return;
    const PasswordVerifier &verifier = passwords->modifyVerifier();
    const QByteArray salt = verifier.salt.toBase64(), hash = verifier.hash.toBase64();
    // Algorithms that have a number are written in the older form, by number. Others are written
    // by name in the form below, which has different attributes for the same salt, hash and count.
    for (const auto &[number, name] : kHashAlgorithms) {
        if (verifier.algorithm == QLatin1String(name)) {
            // A number of 4 gives "rsaFull", and 5 or above gives "rsaAES".
            out.empty("p:modifyVerifier")
                .attribute("cryptProviderType", number > 4 ? "rsaAES" : "rsaFull")
                .attribute("cryptAlgorithmClass", "hash")
                .attribute("cryptAlgorithmType", "typeAny")
                .attribute("cryptAlgorithmSid", number)
                .attribute("spinCount", verifier.spins)
                .attribute("saltData", salt)
                .attribute("hashData", hash);
            return;
        }
    }
    out.empty("p:modifyVerifier")
        .attribute("algorithmName", verifier.algorithm)
        .attribute("hashValue", hash)
        .attribute("saltValue", salt)
        .attribute("spinValue", verifier.spins);
}

/// The parts that belong to a page by their kind, in the order of the file. Empty names: there is none.
std::vector<std::pair<const char *, QString>> DeckWriter::ownParts(ISlideBase *page)
{
    // A page that has no place in m_names won't be in the file, so it gives an empty name, just
    // like a missing one.
    const auto partOf = [this](ISlideBase *other) {
        const PageNames::Page *place = other ? m_names.find(other) : nullptr;
        return place ? place->part : QString();
    };
    // This doesn't only look up names: for a slide it writes the comments, and for masters the
    // theme. Each call would write them again, so writePage calls it once and passes the result
    // on.
    switch (page->getCategory()) {
    case CategorySlide: {
        auto *slide = static_cast<ISlide *>(page);
        return { { "slideLayout", m_copiedLayouts.value(page, partOf(page->getFollowedSlide())) }, { "notesSlide", partOf(slide->getNotesPage()) },
            { m_threads ? kThreads : "comments", writeComments(slide) } };
    }
    case CategoryLayout:
        return { { "slideMaster", partOf(page->getFollowedSlide()) } };
    case CategoryNotesPage:
        return { { "notesMaster", partOf(m_presentation->notesMaster()) } };
    default:
        return { { "theme", writeTheme(static_cast<IMasterBase *>(page)) } };
    }
}

void DeckWriter::writeThemeOverride(dml::WriteContext &c, ISlideBase *page)
{
    xml::Writer out;
    dml::WriteContext own = context(out, m_package.freeName(QStringLiteral("ppt/theme/themeOverride%1.xml")), nullptr);
    // When the page has no override, neither a part nor a relationship comes of this.
    if (!PageWriter(page).writeThemeOverride(own))
        return;
    c.relate("themeOverride", own.part);
    finish(own, "themeOverride+xml");
}

// Tries the exact copy first and rebuilds the page from the model only when that is refused. Both
// ways need the page's own parts, so these are made beforehand.
void DeckWriter::writePage(ISlideBase *page)
{
    const std::vector<std::pair<const char *, QString>> own = ownParts(page);
    if (copyPage(page, own))
        return;
    const QString part = m_names.find(page)->part;
    xml::Writer out;
    // Threads and macros are filtered by the same flags as in the main part, so a page doesn't
    // lead to something that was dropped there.
    zav::RawParts raw = m_keepsThreads ? page->getRecord()->rawParts() : withoutThreads(page->getRecord()->rawParts());
    if (!m_keepsMacros)
        removeMacros(raw);
    // Parts of the old drawing are held back at first, because only the finished markup shows
    // which of them are still needed.
    const zav::RawParts all = withoutOldDrawing(raw);
    dml::WriteContext c = context(out, part, &all);
    dml::writeKeptParts(c, "relationships");
    for (const auto &[type, target] : own) {
        if (!target.isEmpty())
            c.relate(type, target);
    }
    if (page->getCategory() == CategoryNotesPage)
        c.relate("slide", m_names.find(static_cast<INotesPage *>(page)->slide())->part);

    tv_stdptr<IKTextFilter> fields; // numbers and dates are written as they show now
    if (SUCCEEDED(m_presentation->getTextFilter(fields.put())))
        fields->SetSlide(page, 0);
    writeThemeOverride(c, page);
    // The list of layouts goes in as a callback, so that the page writer can put it where it
    // belongs in the markup. For pages that aren't masters it writes nothing.
    PageWriter(page).write(c, [&] { writeLayoutList(c, page); });
    // Looks through the markup just written for what it uses of the old drawing, and then keeps
    // the relationships for that. The context points to this local list, so it has to stay alive
    // until the part is finished.
    const zav::RawParts drawing = usedOldDrawing(raw, out);
    c.raw = &drawing;
    dml::writeKeptParts(c, "relationships");
    // The relationship's short name is also the middle of the content type: "slide" gives
    // "presentationml.slide+xml".
    finish(c, (QByteArray("presentationml.") + kindOf(page).relation + "+xml").constData());
}

/// Diagrams have links of their own, far below the page. Copied, they would lose them.
static bool linksToSlide(const opc::Package &package, const QString &part, QSet<QString> &seen)
{
    return hasWay(package, part, [](const opc::Relationship &way) { return !way.external && isStandard(way, "slide"); }, seen);
}

/// Of a slide, also on its notes; 0 elsewhere.
static int shownNumber(ISlideBase *page)
{
    // Notes show the number of the slide they belong to. When a lookup fails the number stays 0,
    // and withNumbers then leaves the old one in place.
    ISlideBase *slide = page->getCategory() == CategoryNotesPage ? static_cast<INotesPage *>(page)->slide() : page;
    tv_stdptr<IKTextFilter> fields;
    int id = 0, number = 0;
    if (slide && slide->getCategory() == CategorySlide && SUCCEEDED(slide->getSlideId(&id)) && SUCCEEDED(slide->getPresentation()->getTextFilter(fields.put())))
        fields->GetSlideNumber(&number, &id);
    return number;
}

/// Programs that only read show the numbers that the file says, though slides may have moved, come or gone since.
static zbase::ByteSourcePtr withNumbers(zbase::ByteSourcePtr page, const QByteArray &bytes, int number, int count)
{
    // The values found are views into the reader's own document, so positions are worked out in
    // that text and not in the bytes passed in.
    xml::Reader reader(bytes);
    const std::vector<std::string_view> fields = reader.readRoot() ? reader.valuesOf("fld"_x, "type"_x) : std::vector<std::string_view>();
    const QByteArray &markup = reader.document();
    QByteArray changed, known;
    int done = 0, end = 0;
    for (const std::string_view type : fields) {
        // Goes back from the attribute to the start of its tag to learn the namespace prefix:
        // "<a:fld" gives "a:", and "<fld" gives an empty one.
        const int at = int(type.data() - markup.constData()), name = markup.lastIndexOf('<', at) + 1;
        const QByteArray prefix = markup.mid(name, markup.indexOf("fld", name) - name);
        // The position found last is used again while it still lies ahead, so a page with many
        // fields isn't searched to its end for each of them.
        if (known != prefix || (end >= 0 && end < at)) // else it is still ahead, or there is none
            end = markup.indexOf("</" + prefix + "t></" + prefix + "fld>", at);
        known = prefix;
        const int next = markup.indexOf('<' + prefix + "fld", at);
        // The words start after the last tag before the end. In "<a:t>7</a:t></a:fld>" this is the
        // 7, and for slide 12 only that is exchanged.
        const int begin = markup.lastIndexOf('>', end) + 1;
        const QByteArray now = type == "slidenum" && number ? QByteArray::number(number) : type == "slidecount" ? QByteArray::number(count) : QByteArray();
        // If another field begins before the end that was found, that end belongs to the later
        // field and this one has no text to replace. Dates and other types have no new value and
        // stay as they are.
        if (now.isEmpty() || end < 0 || (next >= 0 && next < end) || markup.mid(begin, end - begin) == now) // some have no words
            continue;
        // Copies everything since the last change, then the new number. The closing tags come
        // along with the next piece.
        changed += markup.mid(done, begin - done) + now;
        done = end;
    }
    changed += markup.mid(done);
    // Nothing was changed if done is still 0. Then, or if the result can't be read as XML, the
    // original source is passed on.
    return done && xml::isReadable(changed) ? zbase::byteSource(changed) : page;
}

/// Writes the slide or its notes byte for byte as they were read, but for their number. False when they have changed, or something
/// that they lead to is gone, as in damaged files.
bool DeckWriter::copyPage(ISlideBase *page, const std::vector<std::pair<const char *, QString>> &own)
{
    const auto &origin = page->getSlideLayer()->origin();
    if (origin && origin->holdsMore && !m_isWhole) // copies are read whole, which may take all memory
        return false;
    // What is left of a cut off file may lack the end of a page, or the list of what it leads to.
    if (!origin || origin->digest.isEmpty() || origin->package->isDamaged() || origin->digest != PageWriter::digest(m_presentation, page))
        return false;
    const zbase::ByteSourcePtr markup = origin->package->source(origin->part);
    const QByteArray bytes = markup ? markup->read() : QByteArray();
    // The result is kept with the origin, so a later save needn't parse the same page again.
    // Below, it is only read when there are bytes, and by then it has been set.
    if (!origin->isReadable && !bytes.isEmpty())
        origin->isReadable = xml::isReadable(bytes);
    // Gone, or damaged: others would refuse the new file, too. What was understood is written then.
    if (bytes.isEmpty() || !*origin->isReadable)
        return false;
    // The old markup would still refer to threads or macros that don't go into this file.
    if ((!m_keepsThreads && leadsToThreads(origin->package->relationships(origin->part))) || (!m_keepsMacros && !markOfMacros(page).isEmpty()))
        return false;
    if (std::any_of(own.begin(), own.end(), [](const auto &part) { return part.first == kThreads && !part.second.isEmpty(); }))
        return false; // its markup has to name them
    if (bytes.contains(" type=\"file"))
        return false; // converters would write there where the file lies here
    // The markup isn't touched and names its relationships by id, so the ids must stay and only
    // the targets may change.
    opc::Relationships ways;
    std::vector<const char *> found;
    QSet<QString> seen;
    for (const opc::Relationship &old : origin->package->relationships(origin->part)) {
        opc::Relationship way = old;
        const auto known =
            std::find_if(own.begin(), own.end(), [&old](const auto &part) { return isStandard(old, part.first); });
        // The page's own kinds lead to the parts made for this file. If there is none any more, as
        // with removed comments, the target is empty and the relationship is dropped below.
        if (known != own.end()) {
            found.push_back(known->first);
            way.target = known->second;
        } else if (!old.external) {
            // Other targets inside the file are either pages that have a new name or parts such as
            // pictures, which are copied along. External links fall through and stay as they were.
            const PageNames::Page *other = m_names.findOrigin(origin->package.get(), old.target);
            // A page that won't be in the new file can't be linked or copied, and the same goes
            // for a part that leads on to a slide. Then the page has to be rebuilt.
            if (!other && (opc::isPagePart(origin->package->contentType(old.target)) || isStandard(old, "slide") || isStandard(old, "slideLayout") || linksToSlide(*origin->package, old.target, seen)))
                return false;
            way.target = other ? other->part : m_package.copy(*origin->package, old.target);
            if (way.target.isEmpty())
                return false;
        }
        if (!way.target.isEmpty())
            ways.append(way);
    }
    // Adds what the old file didn't have, such as notes that were written since. These get a free
    // id, as the old markup may use the others.
    for (const auto &[type, target] : own) {
        if (!target.isEmpty() && std::find(found.begin(), found.end(), type) == found.end())
            ways.append({ ways.freeId(), QLatin1String(kRelationTypes) + QLatin1String(type), target, false });
    }
    // The page may be added only now that nothing can refuse any more: after a false, writePage
    // adds a part with this same name.
    const QString part = m_names.find(page)->part;
    m_package.add(part, origin->package->contentType(origin->part), withNumbers(markup, bytes, shownNumber(page), m_presentation->documentLayer()->getSlideCount(CategorySlide)));
    m_package.setRelationships(part, ways);
    // The copied markup may name table styles of its old file, so they are taken over from there.
    m_host.tableStyles.addFrom(*origin);
    return true;
}

void DeckWriter::writeLayoutList(dml::WriteContext &c, ISlideBase *master)
{
    // Names and ids come from m_names, so during writeCopy the same code lists the copied layouts.
    // A master without layouts gets no list, not an empty one.
    for (const Design &design : m_designs) {
        if (design.master != master || design.layouts.empty())
            continue;
        c.xml.start("p:sldLayoutIdLst");
        for (ISlideLayout *layout : design.layouts) {
            const PageNames::Page *place = m_names.find(layout);
            c.xml.empty("p:sldLayoutId")
                .attribute("id", int64_t(place->id))
                .attribute("r:id", c.relate("slideLayout", place->part));
        }
        c.xml.end();
    }
}

/// Each master has a part of its own, also where several share a theme.
QString DeckWriter::writeTheme(IMasterBase *master)
{
    tv_stdptr<ITheme> theme;
    // The relationship needs a target, so a master without a theme gets the default one.
    if (FAILED(master->getTheme(theme.put())) || !theme)
        CreateDefaultTheme(theme.put());
    // Only while a copy is written: the override's colours, fonts and formats replace those of the
    // master's theme. This is done on a clone, so the theme in the presentation stays as it is.
    if (tv_stdptr<ITheme> changed; m_copiedTheme && SUCCEEDED(theme->Clone(changed.put()))) {
        const ThemeBaseStyles *before = theme->baseStyles();
        changed->setBaseStyles(withParts(before, before ? before->formatScheme() : nullptr,
            { m_copiedTheme->colorScheme(), m_copiedTheme->fontScheme(), m_copiedTheme->formatScheme() }));
        theme = changed;
    }
    // Raw parts are only known for themes of this class; others are written without them. The
    // context points into the theme, which the pointer above keeps alive until the end.
    const auto *own = dynamic_cast<const KTheme *>(theme.get());
    const QString part = m_package.freeName(QStringLiteral("ppt/theme/theme%1.xml"));
    xml::Writer out;
    dml::WriteContext c = context(out, part, own ? &own->rawParts : nullptr);
    dml::writeTheme(c, theme.get());
    finish(c, "theme+xml");
    return part;
}

}
