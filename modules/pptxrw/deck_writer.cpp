#include "modules/pptxrw/deck_writer.h"

#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/theme.h"
#include "core/markup/document_passwords.h"
#include "core/markup/shape_look.h"
#include "core/text/font_table.h"
#include "core/text/text_styles.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/words.h"
#include "vyn/model/design/theme.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/header_footer_record.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/page_origin.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QSet>

namespace pptxrw {

using namespace drawing;
using zbase::tv_stdptr;

namespace {

constexpr char kType[] = "application/vnd.openxmlformats-officedocument.";

struct PageKind {
    int category;
    const char *element, *relation, *part;
};
constexpr PageKind kPageKinds[] = {
    { CategorySlide, "p:sld", "slide", "ppt/slides/slide%1.xml" },
    { CategoryLayout, "p:sldLayout", "slideLayout", "ppt/slideLayouts/slideLayout%1.xml" },
    { CategoryMaster, "p:sldMaster", "slideMaster", "ppt/slideMasters/slideMaster%1.xml" },
    { CategoryNotesPage, "p:notes", "notesSlide", "ppt/notesSlides/notesSlide%1.xml" },
    { CategoryNotesMaster, "p:notesMaster", "notesMaster", "ppt/notesMasters/notesMaster%1.xml" },
    { CategoryHandoutMaster, "p:handoutMaster", "handoutMaster", "ppt/handoutMasters/handoutMaster%1.xml" },
};

const PageKind &kindOf(ISlideBase *page)
{
    const int category = page->getCategory();
    for (const PageKind &kind : kPageKinds) {
        if (kind.category == category)
            return kind;
    }
    return kPageKinds[0];
}

struct Format {
    uint32_t id;
    const char *type;
    bool hasMacros;
};
constexpr Format kFormats[] = {
    { 0xFFF00001, "application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml", false },
    { 0xFFF00002, "application/vnd.ms-powerpoint.presentation.macroEnabled.main+xml", true },
    { 0xFFF00003, "application/vnd.openxmlformats-officedocument.presentationml.template.main+xml", false },
    { 0xFFF00004, "application/vnd.ms-powerpoint.template.macroEnabled.main+xml", true },
    { 0xFFF00005, "application/vnd.openxmlformats-officedocument.presentationml.slideshow.main+xml", false },
    { 0xFFF00006, "application/vnd.ms-powerpoint.slideshow.macroEnabled.main+xml", true },
};

/// Masters and layouts count together, slides by themselves.
constexpr uint32_t kFirstMasterId = 0x80000000, kFirstSlideId = 256;

template <class Writer>
Writer &declareSpaces(Writer &out)
{
    return out.attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
        .attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
}

}

DeckWriter::DeckWriter(KPresentation *presentation, opc::PackageWriter &package, Rewrite rewrite)
    : m_presentation(presentation)
    , m_package(package)
    , m_rewrite(rewrite)
    , m_host(presentation, m_names)
{
    presentation->getFontTable(m_fonts.put());
}

dml::WriteContext DeckWriter::context(xml::Writer &out, const QString &part, const zav::RawParts *raw)
{
    dml::WriteContext c { out, &m_package, part };
    c.fonts = m_fonts.get();
    c.host = &m_host;
    c.raw = raw;
    return c;
}

void DeckWriter::finish(dml::WriteContext &c, const char *contentType)
{
    m_package.add(c.part, QLatin1String(kType) + QLatin1String(contentType), c.xml.finish());
    m_package.setRelationships(c.part, c.relationships);
}

HRESULT DeckWriter::writeDocument(uint32_t format)
{
    const Format *kind = &kFormats[0];
    for (const Format &known : kFormats) {
        if (known.id == format)
            kind = &known;
    }
    m_keepsMacros = kind->hasMacros;
    for (int i = 0; IMaster *master = m_presentation->designs()->masterItem(i); ++i) {
        Design design { master, {} };
        for (int n = 0; n < master->followLayoutCount(); ++n)
            design.layouts.push_back(master->followLayout(n));
        m_designs.push_back(design);
    }
    for (int i = 0; ISlide *slide = m_presentation->slides()->item(i); ++i)
        m_slides.push_back(slide);
    writePresentation(kind->type);
    return m_package.finish() ? S_OK : STG_E_WRITEFAULT;
}

HRESULT DeckWriter::writePages(const std::vector<ISlideBase *> &pages)
{
    m_isWhole = false;
    const auto designOf = [this](IMaster *master) -> Design & {
        for (Design &design : m_designs) {
            if (design.master == master)
                return design;
        }
        m_designs.push_back({ master, {} });
        return m_designs.back();
    };
    const auto add = [&](ISlideLayout *layout) {
        Design &design = designOf(static_cast<IMaster *>(layout->getFollowedSlide()));
        if (std::find(design.layouts.begin(), design.layouts.end(), layout) == design.layouts.end())
            design.layouts.push_back(layout);
    };
    for (ISlideBase *page : pages) {
        switch (page->getCategory()) {
        case CategorySlide: {
            m_slides.push_back(static_cast<ISlide *>(page));
            ISlideBase *followed = page->getFollowedSlide();
            if (followed && followed->getCategory() == CategoryLayout)
                add(static_cast<ISlideLayout *>(followed));
            break;
        }
        case CategoryLayout: add(static_cast<ISlideLayout *>(page)); break;
        case CategoryMaster: {
            auto *master = static_cast<IMaster *>(page);
            designOf(master);
            for (int n = 0; n < master->followLayoutCount(); ++n)
                add(master->followLayout(n));
        }
        }
    }
    writePresentation(kFormats[0].type);
    return m_package.finish() ? S_OK : STG_E_WRITEFAULT;
}

/// Every page has its place before the first one is written: links may lead to any of them.
void DeckWriter::nameParts()
{
    QSet<uint32_t> masterIds, slideIds;
    std::vector<ISlideBase *> pages;
    for (const Design &design : m_designs) {
        pages.push_back(design.master);
        pages.insert(pages.end(), design.layouts.begin(), design.layouts.end());
    }
    pages.insert(pages.end(), m_slides.begin(), m_slides.end());
    bool isAnyNotes = false;
    for (ISlide *slide : m_slides) {
        if (hasNotes(slide)) {
            pages.push_back(slide->getNotesPage());
            isAnyNotes = true;
        }
    }
    if (isAnyNotes && !m_presentation->notesMaster()) {
        tv_stdptr<INotesMaster> master; // notes can't be without one
        m_presentation->newDefaultNotesMaster(master.put());
    }
    if (INotesMaster *master = m_presentation->notesMaster(); master && (m_isWhole || isAnyNotes))
        pages.push_back(master);
    if (IHandoutMaster *master = m_presentation->handoutMaster(); master && m_isWhole)
        pages.push_back(master);

    std::vector<PageNames::Page> places(pages.size());
    for (size_t i = 0; i < pages.size(); ++i) { // what came from a file goes first: it may keep its name and number
        const auto &origin = pages[i]->getSlideLayer()->origin();
        if (!origin)
            continue;
        if (m_package.reserve(origin->part))
            places[i].part = origin->part;
        QSet<uint32_t> &ids = pages[i]->getCategory() == CategorySlide ? slideIds : masterIds;
        if (origin->id && !ids.contains(origin->id)) {
            ids.insert(origin->id);
            places[i].id = origin->id;
        }
    }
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
            if (category == CategorySlide && SUCCEEDED(pages[i]->getSlideId(&own))
                && (own & int(SlideNumberMask)) >= int(kFirstSlideId) && !ids.contains(own & SlideNumberMask)) {
                places[i].id = own & SlideNumberMask;
            } else {
                while (ids.contains(next))
                    ++next;
                places[i].id = next;
            }
            ids.insert(places[i].id);
        }
        m_names.insert(pages[i], places[i]);
    }
}

/// Every slide has a page for notes; files have only those that hold something.
bool DeckWriter::hasNotes(ISlide *slide) const
{
    INotesPage *notes = slide->getNotesPage();
    VynShapeTree *tree = notes ? notes->getShapeTree() : nullptr;
    if (!tree)
        return false;
    if (notes->getSlideLayer()->origin())
        return true;
    for (int i = 0; i < tree->childCount(); ++i) {
        if (!tree->childAt(i)->isPlaceholder() || hasContent(tree->childAt(i)))
            return true;
    }
    return false;
}

void DeckWriter::writePresentation(const char *mainType)
{
    const zav::RawParts none;
    zav::RawParts raw = m_isWhole ? m_presentation->getRecord()->rawParts() : none;
    if (!m_keepsMacros) {
        for (const zav::RawParts::Part &part : zav::RawParts(raw).parts()) {
            if (part.name.endsWith(QLatin1String("/vbaProject")))
                raw.remove(part.owner, part.name);
        }
    }
    nameParts();
    xml::Writer out;
    dml::WriteContext c = context(out, QStringLiteral("ppt/presentation.xml"), &raw);
    m_package.reserve(c.part);
    // Old relationships first: they keep their ids, which the markup that was kept knows.
    dml::writeKeptParts(c, "relationships");
    declareSpaces(out.start("p:presentation"));
    IPageSetup *setup = m_presentation->pageSetup();
    int firstNumber = 1;
    if (SUCCEEDED(setup->getFirstSlideNumber(&firstNumber)) && firstNumber != 1)
        out.attribute("firstSlideNum", firstNumber);
    if (!m_presentation->headerFooterOnTitleSlide())
        out.attribute("showSpecialPlsOnTitleSld", false);
    writeAttributes(c, "presentation");

    const auto writeList = [&](const char *list, const char *entry, const std::vector<ISlideBase *> &pages) {
        if (pages.empty())
            return;
        out.start(list);
        for (ISlideBase *page : pages) {
            const PageNames::Page *place = m_names.find(page);
            out.empty(entry);
            if (place->id)
                out.attribute("id", int64_t(place->id));
            out.attribute("r:id", c.relate(kindOf(page).relation, place->part));
        }
        out.end();
    };
    std::vector<ISlideBase *> masters, notesMasters, handoutMasters;
    for (const Design &design : m_designs)
        masters.push_back(design.master);
    if (INotesMaster *master = m_presentation->notesMaster(); master && m_names.find(master))
        notesMasters.push_back(master);
    if (IHandoutMaster *master = m_presentation->handoutMaster(); master && m_names.find(master))
        handoutMasters.push_back(master);
    writeList("p:sldMasterIdLst", "p:sldMasterId", masters);
    writeList("p:notesMasterIdLst", "p:notesMasterId", notesMasters);
    writeList("p:handoutMasterIdLst", "p:handoutMasterId", handoutMasters);
    writeList("p:sldIdLst", "p:sldId", { m_slides.begin(), m_slides.end() });
    writeSizes(c);
    for (const char *place : { "presentation/smartTags", "presentation/embeddedFontLst" })
        dml::writeKept(c, place);
    if (m_isWhole)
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
    tv_stdptr<IKTextInShapeStyles> styles;
    zav::KStyleSheet *sheet = nullptr;
    if (SUCCEEDED(m_presentation->getDefaultTextStyles(styles.put())) && styles)
        styles->GetStyleSheet(TextTypeOther, &sheet);
    if (sheet)
        dml::writeListStyle(c, "p:defaultTextStyle", sheet);
    if (m_isWhole)
        writeModifyPassword(out);
    writeExtensions(c);
    if (m_isWhole) {
        writePresentationProperties(c);
        writeAuthors(c);
    }
    m_package.add(c.part, QLatin1String(mainType), out.finish());

    for (const Design &design : m_designs) {
        writePage(design.master);
        for (ISlideLayout *layout : design.layouts)
            writePage(layout);
    }
    for (ISlide *slide : m_slides) {
        writePage(slide);
        if (m_names.find(slide->getNotesPage()))
            writePage(slide->getNotesPage());
    }
    for (ISlideBase *master : notesMasters)
        writePage(master);
    for (ISlideBase *master : handoutMasters)
        writePage(master);
    m_package.setRelationships(c.part, c.relationships);
    writePackageRelationships();
}

void DeckWriter::writeModifyPassword(xml::Writer &out)
{
    tv_stdptr<IUnknown> holder;
    m_presentation->getCryptDocument(holder.put());
    const auto passwords = holder.query<IKDocumentPasswords>();
    if (!passwords || !passwords->hasModifyPassword())
        return;
    const PasswordVerifier &verifier = passwords->modifyVerifier();
    const QByteArray salt = verifier.salt.toBase64(), hash = verifier.hash.toBase64();
    for (const auto &[number, name] : kHashAlgorithms) {
        if (verifier.algorithm == QLatin1String(name)) {
            out.empty("p:modifyVerifier").attribute("cryptProviderType", number > 4 ? "rsaAES" : "rsaFull")
                .attribute("cryptAlgorithmClass", "hash").attribute("cryptAlgorithmType", "typeAny")
                .attribute("cryptAlgorithmSid", number).attribute("spinCount", verifier.spins)
                .attribute("saltData", salt).attribute("hashData", hash);
            return;
        }
    }
    out.empty("p:modifyVerifier").attribute("algorithmName", verifier.algorithm).attribute("hashValue", hash)
        .attribute("saltValue", salt).attribute("spinValue", verifier.spins);
}

void DeckWriter::writePage(ISlideBase *page)
{
    const PageKind &kind = kindOf(page);
    xml::Writer out;
    dml::WriteContext c = context(out, m_names.find(page)->part, &page->getRecord()->rawParts());
    dml::writeKeptParts(c, "relationships");
    switch (kind.category) {
    case CategorySlide: {
        if (const PageNames::Page *layout = m_names.find(page->getFollowedSlide()))
            c.relate("slideLayout", layout->part);
        if (const PageNames::Page *notes = m_names.find(static_cast<ISlide *>(page)->getNotesPage()))
            c.relate("notesSlide", notes->part);
        writeComments(c, static_cast<ISlide *>(page));
        break;
    }
    case CategoryLayout: c.relate("slideMaster", m_names.find(page->getFollowedSlide())->part); break;
    case CategoryNotesPage:
        c.relate("notesMaster", m_names.find(m_presentation->notesMaster())->part);
        c.relate("slide", m_names.find(static_cast<INotesPage *>(page)->slide())->part);
        break;
    default: writeTheme(c, static_cast<IMasterBase *>(page));
    }
    writeThemeOverride(c, page);
    writePageContent(c, page);
    finish(c, (QByteArray("presentationml.") + kind.relation + "+xml").constData());
}

void DeckWriter::writePageContent(dml::WriteContext &c, ISlideBase *page)
{
    const PageKind &kind = kindOf(page);
    xml::Writer &out = c.xml;
    declareSpaces(out.start(kind.element));
    const bool isMaster = kind.category != CategorySlide && kind.category != CategoryLayout
        && kind.category != CategoryNotesPage;
    if (!page->displayMasterShapes() && !isMaster)
        out.attribute("showMasterSp", false);
    if (kind.category == CategoryLayout) {
        const int type = static_cast<ISlideLayout *>(page)->slideLayoutType();
        if (type > 0 && type < int(std::size(kLayoutTypes)) && type != kCustomLayout)
            out.attribute("type", kLayoutTypes[type]);
    } else if (kind.category == CategorySlide && static_cast<ISlide *>(page)->isHidden()) {
        out.attribute("show", false);
    } else if (kind.category == CategoryMaster) {
        int isPreserved = 0;
        static_cast<IMaster *>(page)->design()->getPreserved(&isPreserved);
        if (isPreserved)
            out.attribute("preserve", true);
    }
    writeAttributes(c, "page");

    out.start("p:cSld");
    const WCHAR *name = nullptr;
    if (SUCCEEDED(page->getName(&name)))
        out.attribute("name", toQString(name));
    writeBackground(c, page);
    dml::writeShapes(c, "p:spTree", page->getShapeTree());
    tv_stdptr<IKTags> tags;
    if (kind.category == CategorySlide)
        static_cast<ISlide *>(page)->getTags(tags.put(), false);
    writeCustomData(c, "cSld/custDataLst", tags.get());
    dml::writeKept(c, "cSld/controls");
    dml::writeKept(c, "cSld/extLst");
    out.end();

    writeColorMapping(c, page);
    if (kind.category == CategoryMaster)
        writeLayoutList(c, page);
    dml::writeKept(c, "transition");
    dml::writeKept(c, "timing");
    if (page->isMasterKind())
        writeHeaderFooter(c, page);
    writeTextStyles(c, page);
    dml::writeKept(c, "page/extLst");
    out.end();
}

void DeckWriter::writeBackground(dml::WriteContext &c, ISlideBase *page)
{
    const VynBackground *background = page->getBackground(0);
    if (!background)
        return;
    c.xml.start("p:bg");
    writeAttributes(c, "bg");
    const StyleMatrixReference reference = background->style().fillReference();
    if (!background->hasFillProp() && background->hasStyle()) {
        c.xml.start("p:bgRef").attribute("idx", int64_t(reference.index()));
        dml::writeColor(c, reference.color());
        c.xml.end();
    } else {
        c.xml.start("p:bgPr");
        if (background->isShadeToTitle())
            c.xml.attribute("shadeToTitle", true);
        dml::writeFill(c, background->hasFillProp() ? background->fill() : Fill(FillNone));
        dml::writeEffects(c, background->effects());
        dml::writeKept(c, "bg/spPr");
        c.xml.end();
    }
    c.xml.end();
}

void DeckWriter::writeColorMapping(dml::WriteContext &c, ISlideBase *page)
{
    const int category = page->getCategory();
    const bool isMaster = page->isMasterKind() && category != CategoryLayout;
    const SchemeColorMapping *mapping = page->getSchemeColorMapping();
    const auto write = [&](const char *name, const SchemeColorMapping &from) {
        c.xml.empty(name);
        // The table begins with the colours that are mapped.
        for (const SchemeColorName *source = shmClrMap; source->color != Color::PlaceholderColor; ++source) {
            const Color::SchemeColor target = from.mapColor(source->color);
            const SchemeColorName *word = shmClrMap;
            while (word->name && word->color != target)
                ++word;
            c.xml.attribute(source->name, word->name ? word->name : source->name);
        }
    };
    if (isMaster) {
        write("p:clrMap", mapping ? *mapping : SchemeColorMapping::defaultMapping());
        return;
    }
    c.xml.start("p:clrMapOvr");
    if (mapping)
        write("a:overrideClrMapping", *mapping);
    else
        c.xml.empty("a:masterClrMapping");
    c.xml.end();
}

void DeckWriter::writeLayoutList(dml::WriteContext &c, ISlideBase *master)
{
    for (const Design &design : m_designs) {
        if (design.master != master || design.layouts.empty())
            continue;
        c.xml.start("p:sldLayoutIdLst");
        for (ISlideLayout *layout : design.layouts) {
            const PageNames::Page *place = m_names.find(layout);
            c.xml.empty("p:sldLayoutId").attribute("id", int64_t(place->id))
                .attribute("r:id", c.relate("slideLayout", place->part));
        }
        c.xml.end();
    }
}

void DeckWriter::writeHeaderFooter(dml::WriteContext &c, ISlideBase *page)
{
    tv_stdptr<DKHeaderFooter> record;
    if (FAILED(page->getHeaderFooterRecord(record.put(), false)) || !record)
        return;
    c.xml.start("p:hf");
    const std::pair<const char *, int> flags[] = { { "sldNum", record->GetSlideNumberFlag() },
        { "hdr", record->GetHeaderFlag() }, { "ftr", record->GetFooterFlag() }, { "dt", record->GetDateFlag() } };
    for (const auto &[name, isOn] : flags) {
        if (!isOn)
            c.xml.attribute(name, false);
    }
    c.xml.end();
}

void DeckWriter::writeTextStyles(dml::WriteContext &c, ISlideBase *page)
{
    const int category = page->getCategory();
    if (category != CategoryMaster && category != CategoryNotesMaster)
        return;
    IKTextStyles *styles = page->getMasterDataLink();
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

/// Each master has a part of its own, also where several share a theme.
void DeckWriter::writeTheme(dml::WriteContext &c, IMasterBase *master)
{
    tv_stdptr<ITheme> theme;
    if (FAILED(master->getTheme(theme.put())) || !theme)
        m_presentation->createTheme(theme.put());
    const auto *own = dynamic_cast<const KTheme *>(theme.get());
    const QString part = m_package.freeName(QStringLiteral("ppt/theme/theme%1.xml"));
    c.relate("theme", part);
    xml::Writer out;
    dml::WriteContext inner = context(out, part, own ? &own->rawParts : nullptr);
    dml::writeTheme(inner, theme.get());
    finish(inner, "theme+xml");
}

void DeckWriter::writeThemeOverride(dml::WriteContext &c, ISlideBase *page)
{
    const ThemeBaseStyles *styles = page->getThemeOverride();
    if (!styles || !(styles->colorScheme() || styles->fontScheme() || styles->formatScheme()))
        return;
    const QString part = m_package.freeName(QStringLiteral("ppt/theme/themeOverride%1.xml"));
    c.relate("themeOverride", part);
    xml::Writer out;
    dml::WriteContext inner = context(out, part, nullptr);
    out.start("a:themeOverride").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships");
    if (styles->colorScheme())
        dml::writeColorScheme(inner, styles->colorScheme());
    if (styles->fontScheme())
        dml::writeFontScheme(inner, styles->fontScheme());
    if (styles->formatScheme())
        dml::writeFormatScheme(inner, styles->formatScheme());
    finish(inner, "themeOverride+xml");
}

}
