/*
 * Turns one page of a presentation, be it slide, layout, master, notes or handout, into
 * PresentationML, and boils the same output down to digests by which pages can be compared. A
 * whole page goes through write, which calls the smaller writers in the order the schema demands;
 * writeShapes wraps a selection of shapes as a small slide instead. The digests run write into a
 * memory buffer and hash the result, so a change to the output changes them too. All steps share
 * one context, whose raw parts are swapped for a while in places and must be put back.
 */
#include "modules/pptxrw/page_writer.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/theme.h"
#include "core/text/font_table.h"
#include "core/text/text_styles.h"
#include "modules/pptxrw/comment_threads.h"
#include "modules/pptxrw/controls.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/timing_targets.h"
#include "modules/pptxrw/words.h"
#include "modules/pptxrw/write_host.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/inherited_effects.h"
#include "vyn/model/design/theme.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/header_footer_record.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_resize.h"

#include <set>

#include <QCryptographicHash>

namespace pptxrw {

using namespace drawing;
using zbase::tv_stdptr;

// Each row ties a category to its root element, a short type name and a path pattern. The %1 takes
// the page's number, so 3 gives ppt/slides/slide3.xml for a slide.
constexpr PageKind kPageKinds[] = {
    { CategorySlide, "p:sld", "slide", "ppt/slides/slide%1.xml" },
    { CategoryLayout, "p:sldLayout", "slideLayout", "ppt/slideLayouts/slideLayout%1.xml" },
    { CategoryMaster, "p:sldMaster", "slideMaster", "ppt/slideMasters/slideMaster%1.xml" },
    { CategoryNotesPage, "p:notes", "notesSlide", "ppt/notesSlides/notesSlide%1.xml" },
    { CategoryNotesMaster, "p:notesMaster", "notesMaster", "ppt/notesMasters/notesMaster%1.xml" },
    { CategoryHandoutMaster, "p:handoutMaster", "handoutMaster", "ppt/handoutMasters/handoutMaster%1.xml" },
};

// Categories missing from the table are treated as slides, so callers get a valid row in every
// case.
const PageKind &kindOf(ISlideBase *page)
{
    const int category = page->getCategory();
    for (const PageKind &kind : kPageKinds) {
        if (kind.category == category)
            return kind;
    }
    return kPageKinds[0];
}

/// Masters in the wider sense; layouts follow one.
static bool hasOwnColors(ISlideBase *page)
{
    return page->isMasterKind() && page->getCategory() != CategoryLayout;
}

// The order of the calls is the order of the elements in the schema: common slide data, colour
// mapping, layout list, transition, timing, header and footer flags, text styles, extensions.
// Moving a call makes a part that strict readers reject. The callback fills the place between
// colour mapping and transition; when it is empty, nothing is written there.
void PageWriter::write(dml::WriteContext &c, const std::function<void()> &writeLayouts) const
{
    xml::Writer &out = c.xml;
    startRoot(out, kindOf(m_page).element);
    writeAttributes(c);

    out.start("p:cSld");
    const WCHAR *name = nullptr;
    if (SUCCEEDED(m_page->getName(&name)))
        out.attribute("name", toQString(name));
    writeBackground(c);
    c.withPictures = true;
    // Without additions the shapes go straight under p:cSld, with no tree element around them, and
    // the transition and header and footer flags further down are left out as well.
    if (m_additions == WithAdditions)
        dml::writeShapes(c, "p:spTree", m_page->getShapeTree());
    else
        writeOwnShapes(c);
    // The casts rest on the category check. For the other categories no tags are asked for and a
    // null pointer is handed on.
    tv_stdptr<IKTags> tags;
    if (m_page->getCategory() == CategorySlide)
        static_cast<ISlide *>(m_page)->getTags(tags.put(), false);
    else if (m_page->getCategory() == CategoryMaster)
        static_cast<IMaster *>(m_page)->getTags(tags.put(), false);
    writeCustomData(c, "cSld/custDataLst", tags.get());
    // These are the direct children of the tree only; shapes inside groups are not listed here.
    std::vector<AbstractShape *> shapes;
    for (int i = 0; i < m_page->getShapeTree()->childCount(); ++i)
        shapes.push_back(m_page->getShapeTree()->childAt(i));
    writeControls(c, shapes, true);
    dml::writeKept(c, "cSld/extLst");
    out.end();

    writeColorMapping(c);
    if (writeLayouts)
        writeLayouts();
    const int category = m_page->getCategory();
    // Paper doesn't move, whatever scripts set.
    if (category == CategorySlide || category == CategoryLayout || category == CategoryMaster) {
        if (m_additions == WithAdditions)
            dml::writeKept(c, "transition");
        writeTiming(c);
    }
    if (m_additions == WithAdditions)
        writeHeaderFooter(c);
    writeTextStyles(c);
    if (const QByteArray extensions = withThreads(dml::keptMarkup(c, "page/extLst"), c.relationships); !extensions.isEmpty())
        out.raw(extensions);
    out.end();
}

// Wraps the given shapes as a slide, whatever kind of page they come from. The root is p:sld even
// for shapes of a master, which is why the background and colour mapping of such a page are left
// out: p:clrMap has no place in a slide.
void PageWriter::writeShapes(dml::WriteContext &c, const std::vector<AbstractShape *> &shapes) const
{
    xml::Writer &out = c.xml;
    startRoot(out, "p:sld");
    // Whoever takes them sees what they lay on.
    if (!m_page->displayMasterShapes() && !hasOwnColors(m_page))
        out.attribute("showMasterSp", false);
    out.start("p:cSld");
    if (!hasOwnColors(m_page))
        writeBackground(c);
    out.start("p:spTree");
    // The schema wants the tree's own properties ahead of its shapes, even if they say nothing.
    // The tree takes id 1 and an empty name.
    out.start("p:nvGrpSpPr").empty("p:cNvPr").attribute("id", 1).attribute("name", "");
    out.empty("p:cNvGrpSpPr").empty("p:nvPr");
    out.end();
    out.empty("p:grpSpPr");
    c.withPictures = true;
    for (AbstractShape *shape : shapes) {
        c.loose = shape;
        // Controls are skipped here because they belong in a list beside the shape tree, not
        // within it; writeControls gets the full selection once the tree is closed.
        if (!shape->isControlShape())
            dml::writeShape(c, shape);
    }
    out.end();
    writeControls(c, shapes, false);
    out.end();
    if (!hasOwnColors(m_page))
        writeColorMapping(c);
    if (const zav::KDTDAtom *record = m_page->getRecord()) {
        // Collects the ids of the selection, including those nested in groups. With shape 4 and a
        // group 7 holding 8, the set is 4, 7 and 8.
        std::set<unsigned> written;
        for (AbstractShape *shape : shapes) {
            written.insert(shape->id());
            visitShapes(dynamic_cast<GroupShape *>(shape), [&written](const AbstractShape *inner) { written.insert(inner->id()); });
        }
        // With that of the others: whoever takes them decides what becomes of clicks on shapes that stay behind, and what is
        // cut finds its place again.
        bool isAny = false;
        timingOf(m_page)->markup().visit([&](const MarkupElement &element) { isAny = isAny || (element.has("spid") && written.count(unsigned(element.number("spid")))); });
        // The timing is read from the context's raw parts, so those of the page stand in during
        // the call. The predicate ignores the id it is given: if one effect targets shape 8 of the
        // selection, targets that stay behind count as present too; if no effect touches the
        // selection, every target counts as missing.
        const zav::RawParts *const outer = std::exchange(c.raw, &record->rawParts());
        writeTiming(c, [isAny](unsigned) { return isAny; });
        c.raw = outer;
    }
    out.end();
}

// Placeholders are written unless they are for header or footer; other shapes only if they are not
// drawn by the user. So a title placeholder is kept, while a date placeholder and a user's logo
// are passed over.
void PageWriter::writeOwnShapes(dml::WriteContext &c) const
{
    for (int i = 0; i < m_page->getShapeTree()->childCount(); ++i) {
        AbstractShape *shape = m_page->getShapeTree()->childAt(i);
        if (shape->isPlaceholder() ? !isHeaderFooterPlaceholder(shape) : !shape->isUserDrawn())
            dml::writeShape(c, shape);
    }
}

// Attributes are written only where they differ from the schema's defaults: master shapes shown,
// slide shown, master not preserved.
void PageWriter::writeAttributes(dml::WriteContext &c) const
{
    xml::Writer &out = c.xml;
    if (!m_page->displayMasterShapes() && !hasOwnColors(m_page))
        out.attribute("showMasterSp", false);
    switch (m_page->getCategory()) {
    case CategorySlide:
        if (static_cast<ISlide *>(m_page)->isHidden())
            out.attribute("show", false);
        break;
    case CategoryLayout: {
        const int type = static_cast<ISlideLayout *>(m_page)->slideLayoutType();
        // The type indexes kLayoutTypes, so the bounds are checked first. Zero, values past the
        // table and the custom layout get no attribute, and the schema's default for a missing
        // type is the custom one.
        if (type > 0 && type < int(std::size(kLayoutTypes)) && type != kCustomLayout)
            out.attribute("type", kLayoutTypes[type]);
        break;
    }
    case CategoryMaster: {
        int isPreserved = 0;
        static_cast<IMaster *>(m_page)->design()->getPreserved(&isPreserved);
        if (isPreserved)
            out.attribute("preserve", true);
        break;
    }
    }
    pptxrw::writeAttributes(c, "page");
}

// A page without a background gets no p:bg at all. One that has a style but no fill of its own is
// written as a reference into the theme's fills; anything else gets explicit properties, with no
// fill if it has neither.
void PageWriter::writeBackground(dml::WriteContext &c) const
{
    const VynBackground *background = m_page->getBackground(0);
    if (!background)
        return;
    c.xml.start("p:bg");
    pptxrw::writeAttributes(c, "bg");
    const StyleMatrixReference reference = background->style().fillReference();
    if (!background->hasFillProp() && background->hasStyle()) {
        c.xml.start("p:bgRef").attribute("idx", int64_t(reference.index()));
        dml::writeColor(c, reference.color());
        c.xml.end();
    } else {
        c.xml.start("p:bgPr");
        if (background->isShadeToTitle())
            c.xml.attribute("shadeToTitle", true);
        const Fill fill = background->hasFillProp() ? background->fill() : Fill(FillNone);
        dml::writeFill(c, asMiddleTile(fill, pageSize(m_page) / TwipsPerPoint));
        dml::writeEffects(c, background->effects());
        dml::writeKept(c, "bg/spPr");
        c.xml.end();
    }
    c.xml.end();
}

void PageWriter::writeColorMapping(dml::WriteContext &c) const
{
    const SchemeColorMapping *mapping = m_page->getSchemeColorMapping();
    // An element begun with empty still takes attributes, so the mapping is added to the one just
    // named.
    const auto write = [&](const char *name, const SchemeColorMapping &from) {
        c.xml.empty(name);
        dml::writeColorMapping(c.xml, from);
    };
    // A master must state a mapping, so the default one steps in when it has none. Other pages
    // write an override element, which says either which mapping they use or that the master's
    // holds.
    if (hasOwnColors(m_page)) {
        write("p:clrMap", mapping ? *mapping : SchemeColorMapping::defaultMapping());
        return;
    }
    // Where the mapping is the master's, so are the colours: a scheme of the page's own asks for its own mapping.
    const ThemeBaseStyles *own = m_page->getThemeOverride();
    if (!mapping && own && own->colorScheme())
        mapping = m_page->getEffectiveSchemeColorMapping();
    c.xml.start("p:clrMapOvr");
    if (mapping)
        write("a:overrideClrMapping", *mapping);
    else
        c.xml.empty("a:masterClrMapping");
    c.xml.end();
}

// Gathers the ids of the page's shapes on the first question, so a page whose timing asks for none
// is spared the walk through its tree. The set lives only as long as this call, which is enough
// because the predicate is not stored.
void PageWriter::writeTiming(dml::WriteContext &c) const
{
    std::set<unsigned> known;
    writeTiming(c, [this, &known](unsigned id) {
        if (known.empty())
            visitShapes(m_page->getShapeTree(), [&known](const AbstractShape *shape) { known.insert(shape->id()); });
        return known.count(id) != 0;
    });
}

// Works in three ways. Without a package, a master or layout compared for use with any slides
// writes what remains of its timing after withoutEffectsShownBelow, and other pages write theirs
// as kept; neither asks the predicate. With a package, c.raw must be set, and each timing part is
// filtered by the predicate before it is written.
void PageWriter::writeTiming(dml::WriteContext &c, const std::function<bool(unsigned shape)> &isThere) const
{
    // A design is the same without what it loses on its way to other presentations.
    if (!c.package && c.namesFontsOnly && m_page->isMasterKind() && timingBytes(m_page)) {
        if (const MarkupElement left = withoutEffectsShownBelow(m_page).markup(); !left.name.isEmpty())
            c.xml.raw(left.write());
        return;
    }
    if (!c.package) { // only compared
        dml::writeKept(c, "timing");
        return;
    }
    const QString place = QStringLiteral("timing");
    // Builds a filtered copy of the raw parts rather than changing them, since they belong to the
    // page's record. Parts of other owners keep their place and content. A timing part whose
    // markup comes back null is dropped.
    zav::RawParts now;
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        if (part.owner != place) {
            now.append(part);
            continue;
        }
        const QByteArray markup = withoutMissingTargets(part.bytes->read(), isThere);
        if (!markup.isNull())
            now.append({ place, part.name, QString(), zbase::byteSource(markup) });
    }
    // The copy is local, so the old pointer has to be back in the context before this function
    // returns.
    const zav::RawParts *const outer = std::exchange(c.raw, &now);
    dml::writeKept(c, "timing");
    c.raw = outer;
}

// Layouts count as masters here, unlike for colours. Without a record there is no element.
void PageWriter::writeHeaderFooter(dml::WriteContext &c) const
{
    tv_stdptr<DKHeaderFooter> record;
    if (!m_page->isMasterKind() || FAILED(m_page->getHeaderFooterRecord(record.put(), false)) || !record)
        return;
    c.xml.start("p:hf");
    // The flags are on by default in the schema, so only those switched off are written. With just
    // the footer off, the element carries ftr alone.
    const std::pair<const char *, int> flags[] = { { "sldNum", record->GetSlideNumberFlag() },
        { "hdr", record->GetHeaderFlag() }, { "ftr", record->GetFooterFlag() }, { "dt", record->GetDateFlag() } };
    for (const auto &[name, isOn] : flags) {
        if (!isOn)
            c.xml.attribute(name, false);
    }
    c.xml.end();
}

// Slide masters carry three styles and notes masters one; the handout master and all other pages
// have none. If a sheet can't be had, the style is still passed on under its name with a null
// sheet.
void PageWriter::writeTextStyles(dml::WriteContext &c) const
{
    const int category = m_page->getCategory();
    if (category != CategoryMaster && category != CategoryNotesMaster)
        return;
    IKTextStyles *styles = m_page->getMasterDataLink();
    const auto write = [&](const char *name, int type) {
        zav::KStyleSheet *sheet = nullptr;
        if (styles)
            styles->GetStyleSheet(type, &sheet);
        dml::writeListStyle(c, name, sheet);
    };
    if (category == CategoryNotesMaster) {
        write("p:notesStyle", TextTypeNotes);
        return;
    }
    c.xml.start("p:txStyles");
    write("p:titleStyle", TextTypeTitle);
    write("p:bodyStyle", TextTypeBody);
    write("p:otherStyle", TextTypeOther);
    dml::writeKept(c, "txStyles/extLst");
    c.xml.end();
}

// Returns false, with nothing written, if the page overrides neither colours, fonts nor formats.
// The three come in the schema's order, and each is written only if the page has its own.
bool PageWriter::writeThemeOverride(dml::WriteContext &c) const
{
    const ThemeBaseStyles *styles = m_page->getThemeOverride();
    if (!styles || !(styles->colorScheme() || styles->fontScheme() || styles->formatScheme()))
        return false;
    c.xml.start("a:themeOverride")
        .attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships");
    if (styles->colorScheme())
        dml::writeColorScheme(c, styles->colorScheme());
    if (styles->fontScheme())
        dml::writeFontScheme(c, styles->fontScheme());
    if (styles->formatScheme())
        dml::writeFormatScheme(c, styles->formatScheme());
    c.xml.end();
    return true;
}

/// The page's or theme's own name comes first; colours and fonts may be called the same.
static QByteArray without(const QList<QByteArray> &parts, QByteArray markup)
{
    for (const QByteArray &part : parts) {
        const int at = markup.indexOf(part);
        if (at >= 0)
            markup.remove(at, part.size());
    }
    return markup;
}

// Hashes the page's markup after cutting the given parts, then the mark of its macros and the
// external link targets. The result is the 16 raw bytes of an MD5, fit for comparing but not for
// display.
static QByteArray digestOf(KPresentation *presentation, ISlideBase *page, const PageNames &names, PageWriter::Additions additions,
    const QList<QByteArray> &leftOut)
{
    WriteHost host(presentation, names);
    tv_stdptr<IKFontTable> fonts;
    presentation->getFontTable(fonts.put());
    xml::Writer out;
    // No package is set here, and that is what sends writeTiming down its comparing branches.
    dml::WriteContext c { out };
    c.fonts = fonts.get();
    c.host = &host;
    c.raw = &page->getRecord()->rawParts();
    c.namesFontsOnly = names.isForAnySlides;
    const PageWriter writer(page, additions);
    // The theme override follows the page in the same buffer. Two roots make no proper document,
    // but the text is only hashed, and pages that differ just in their override get different
    // digests.
    writer.write(c);
    writer.writeThemeOverride(c);
    QCryptographicHash hash(QCryptographicHash::Md5);
    const QByteArray markup = without(leftOut, out.finish());
    hash.addData(names.isForAnySlides ? withoutGuestMarks(markup) : markup);
    hash.addData(markOfMacros(page));
    // The page itself names links by numbers only.
    for (const opc::Relationship &way : c.relationships) {
        // Targets inside the package are passed over, so a difference in those alone doesn't show.
        if (way.external)
            hash.addData(way.target.toUtf8());
    }
    return hash.result();
}

// The strictest of the three digests: nothing is cut, so the page's name counts as well.
QByteArray PageWriter::digest(KPresentation *presentation, ISlideBase *page)
{
    return digestOf(presentation, page, {}, WithAdditions, {});
}

static PageNames ofAnySlides()
{
    PageNames names;
    names.isForAnySlides = true;
    return names;
}

// Has to match what the writer puts out byte for byte, escapes and leading space included, or the
// cut finds nothing.
static QByteArray nameAttribute(ISlideBase *page)
{
    const QString name = pageName(page);
    return name.isEmpty() ? QByteArray() : " name=\"" + name.toHtmlEscaped().toUtf8() + '"';
}

// The name is taken out of the hashed text and its form without a number is added behind the hash.
// Thus a layout and its numbered copy can be equal, while layouts with otherwise different names
// are not. The length of the result varies with the name.
QByteArray PageWriter::layoutDigest(KPresentation *presentation, ISlideBase *layout, Additions additions)
{
    // Of two with one name, a copy's has got a number.
    return digestOf(presentation, layout, ofAnySlides(), additions, { " preserve=\"1\"", nameAttribute(layout) }) + nameWithoutNumber(pageName(layout)).toUtf8();
}

// Joins two hashes, the master's and its theme's, into 32 bytes. Unlike for layouts, no name is
// added behind them. If the theme is not a KTheme or can't be had, the second hash is taken over
// an empty buffer, so the length stays the same.
QByteArray PageWriter::designDigest(KPresentation *presentation, IMasterBase *master, Additions additions)
{
    const QList<QByteArray> leftOut { " preserve=\"1\"", nameAttribute(master) };
    tv_stdptr<ITheme> theme;
    xml::Writer out;
    dml::WriteContext c { out };
    const auto *own = SUCCEEDED(master->getTheme(theme.put())) ? dynamic_cast<const KTheme *>(theme.get()) : nullptr;
    if (own) {
        // The theme brings raw parts of its own, so it gets a context apart from the one digestOf
        // sets up for the master.
        c.raw = &own->rawParts;
        dml::writeTheme(c, own);
    }
    return digestOf(presentation, master, ofAnySlides(), additions, leftOut)
        + QCryptographicHash::hash(without(leftOut, out.finish()), QCryptographicHash::Md5);
}

}
