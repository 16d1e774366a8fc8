/*
 * Turns an old binary presentation, already split into pages and records, into a package of
 * presentation markup, and completes the model opened from it. Masters are read first; a slide
 * then picks its layout, which is written when first needed, and maps kept by layout part hand its
 * places, marks and formats on to the slide. Masters are written after the slides because they
 * list those layouts, and the presentation part comes last because it lists masters and slides. A
 * budget of steps can end the slides early. Layouts and old animations are added to the model
 * afterwards.
 */
#include "modules/pptreader/converter.h"

#include "core/layer/format_guard.h"
#include "core/markup/content_events.h"
#include "modules/pptreader/kept_packages.h"
#include "modules/pptreader/own_tags.h"
#include "modules/pptreader/page_extras.h"
#include "modules/pptreader/shapes.h"
#include "modules/pptreader/summary.h"
#include "modules/pptreader/timing.h"
#include "modules/pptxrw/words.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_sizes.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QElapsedTimer>

#include <limits>
#include <map>
#include <optional>

namespace ppt {

namespace {

constexpr int64_t kMostSteps = 3000000; ///< some hundred megabytes of markup

constexpr char kNamespaces[][2][80] = {
    { "xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main" },
    { "xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships" },
    { "xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main" },
};

// Leaves the start tag open, so that callers can add attributes such as "type" or "preserve"
// before they start the first child.
void startPart(xml::Writer &w, const char *name)
{
    w.start(name);
    for (const auto &entry : kNamespaces)
        w.attribute(entry[0], entry[1]);
}

/// Layouts are known by the number of their type, from 1 on.
enum LayoutType { TitleLayout = 1, TextLayout = 2, TwoColumnsLayout = 3, BlankLayout = 12,
    // Far above the types in the table of layoutType, so that a wide text with index 1 gets 0x100
    // + 1 = 257, a layout of its own beside TextLayout.
    WideTextLayout = 0x100, ///< for a text of two columns that has taken the room of both, and keeps their formats; its index is added
};

/// From the form of a slide and the kinds of its first placeholders.
int layoutType(const Page::Atom &atom)
{
    enum { Any = -1, VerticalBody = 18, Body = 14, Anything = 19, Chart = 20, Table = 21, ClipArt = 22, Diagram = 23, Medium = 24 };
    // The first rule that fits wins, so within a form the one with Any must stand after the
    // special ones. Form 1 with a chart in the second place gives 8; with a plain body it passes
    // all special rules and ends at TextLayout.
    static constexpr struct {
        int form, second, third, fourth, type;
    } rules[] = {
        { 1, VerticalBody, Any, Any, 25 }, { 1, Anything, Any, Any, 16 }, { 1, Chart, Any, Any, 8 }, { 1, Table, Any, Any, 4 },
        { 1, Diagram, Any, Any, 7 }, { 1, Any, Any, Any, TextLayout }, { 7, Any, Any, Any, 11 }, { 8, Body, Anything, Any, 13 },
        { 8, Body, Chart, Any, 5 }, { 8, Body, ClipArt, Any, 9 }, { 8, Body, Medium, Any, 17 }, { 8, Anything, Body, Any, 14 },
        { 8, Anything, Anything, Any, 29 }, { 8, Chart, Body, Any, 6 }, { 8, ClipArt, Body, Any, 10 },
        { 8, ClipArt, VerticalBody, Any, 26 }, { 8, Medium, Body, Any, 18 }, { 8, Any, Any, Any, TwoColumnsLayout },
        { 9, Body, Any, Any, 20 }, { 9, Anything, Any, Any, 19 }, { 10, Anything, Any, Any, 30 }, { 10, Body, Any, Any, 21 },
        { 11, Any, Any, Anything, 31 }, { 11, Any, Any, Body, 22 }, { 13, Any, Any, Any, 23 }, { 14, Any, Any, Any, 24 },
        { 15, Any, Any, Any, 15 }, { 16, Any, Any, Any, BlankLayout }, { 17, Any, Any, Any, 27 }, { 18, Any, Any, Any, 28 },
    };
    // Places count from 0, and the first one isn't looked at: "second" is placeholders[1].
    const auto fits = [&atom](int wanted, size_t place) { return wanted == Any || atom.placeholders[place] == wanted; };
    for (const auto &rule : rules) {
        if (rule.form == atom.layout && fits(rule.second, 1) && fits(rule.third, 2) && fits(rule.fourth, 3))
            return rule.type;
    }
    // Reached by forms without a rule, and by forms such as 9 whose second placeholder is neither
    // a body nor anything.
    return TitleLayout;
}

/// Below the title, where masters have their text.
bool hasOneContent(int type)
{
    // chooseLayout asks this to decide whether the first content may take the place of the
    // master's text.
    constexpr int Table = 4, Diagram = 7, Chart = 8, Anything = 16;
    return type == TextLayout || type == Table || type == Diagram || type == Chart || type == Anything;
}

const char *layoutName(int type)
{
    switch (type) {
    case TitleLayout:
        return "Title Slide";
    case TextLayout:
    case 16:
        return "Title and Content";
    case 11:
        return "Title Only";
    case TwoColumnsLayout:
    case 13:
    case 14:
    case 29:
        return "Two Content";
    case 15:
        return "Content";
    case BlankLayout:
        return "Blank";
    case 25:
        return "Title and Vertical Text";
    case 27:
        return "Vertical Title and Text";
    // Names need not differ: 4, 8 and 31 all end here. Layouts are found again by type, not by
    // name.
    default:
        return "Title and Several Contents";
    }
}

/// A master, or the master of title slides: both have shapes, but only the first one has styles.
struct Master {
    Page page;
    QString part;
    // A title master gets a copy of those of the master above it.
    TextStyles styles;
    ColorScheme colors;
    // Not set for title masters, which is why writeSlide turns to the theme of the master above.
    KeptTheme theme;
    QString name;
    const Master *above = nullptr; ///< of a title master, and of one that newer programs merged with a layout
    std::map<int, QString> layouts; ///< parts by type; kept ones come first

    /// The number by which newer programs know it; 0 without one.
    uint32_t number(RecordType kind = RtMasterNumber) const { return page.record.find(kind).cursor().u32(); }
};

/// In the language of the document, unless their text says another one.
static TextStyles textStyles(const Deck &deck, const Record &owner, const TextStyles &defaults = {})
{
    // The language is put into every level after the styles have been read, so it replaces
    // whatever language they had until then.
    TextStyles styles = readTextStyles(owner, defaults);
    KTextSpecInfoAccImpl language;
    Cursor c = deck.document().find(RtEnvironment).find(RtTextLanguageDefault).cursor();
    language.read(c);
    for (TextLevels &levels : styles) {
        for (LevelFormat &level : levels)
            level.characters.language = language;
    }
    return styles;
}

// Writes one deck into one package. The deck and the package are held by reference and must
// outlive it. run is meant for a single call, since it counts part numbers upwards and may cut the
// list of slides; the answers about animations, missing masters and shortening hold once it has
// returned.
class KPresentImporter {
public:
    KPresentImporter(const Deck &deck, opc::PackageWriter &package, int64_t mostSteps)
        : m_deck(deck)
        , m_package(package)
        , m_all(deck, package)
        , m_slides(deck.pages(Deck::Slides))
        , m_notes(deck.pages(Deck::Notes))
        , m_defaults(textStyles(deck, deck.document().find(RtEnvironment)))
        , m_footers(deck.document().find(RtHeadersFooters, 3))
        , m_notesFooters(deck.document().find(RtHeadersFooters, 4))
        , m_mostSteps(mostSteps)
    {
    }

    const std::vector<OldAnimation> &oldAnimations() const { return m_all.oldAnimations; }
    bool lacksMasters() const { return m_lacksMasters; }
    bool isShortened() const { return m_isShortened; }
    bool hasKeptLayouts() const { return !m_keptLayouts.isEmpty(); }
    // The order matters. Kept layouts must be known before slides choose theirs, and the notes
    // master must have left its part name, colours and theme before notes are written along with
    // their slides. Masters wait until every layout has been entered in their lists.
    void run(IBreakIO *work)
    {
        readMasters();
        if (m_main) // which has those of notes, too
            m_defaults[NotesText] = m_main->styles[NotesText];
        m_all.otherText = m_main ? m_main->styles[OtherText] : m_defaults[OtherText];
        // Links may lead to any slide, also to a later one or from a master, so all ids get their
        // part names before the first page is written.
        for (size_t i = 0; i < m_slides.size(); ++i)
            m_all.slides.insert(m_slides[i].id, slidePart(i));
        writeKeptLayouts();
        m_notesMaster = writePageMaster(m_deck.notesMaster(), "p:notesMaster", QStringLiteral("ppt/notesMasters/notesMaster1.xml"));
        m_handoutMaster = writePageMaster(m_deck.handoutMaster(), "p:handoutMaster", QStringLiteral("ppt/handoutMasters/handoutMaster1.xml"));
        writeSlides(work);
        // A cancelled run ends without masters and without the presentation part, so what the
        // package then holds is no whole presentation.
        if (work && work->IsCancelled())
            return;
        // Layouts that old programs know as title masters would be lost if no slide used them.
        // This must come before writeMaster, since chooseLayout enters the part in the list of the
        // master above.
        for (auto &[id, master] : m_masters) {
            if (master.layouts.empty() && !ownName(master).isEmpty())
                chooseLayout(master, layoutType(master.page.atom())); // no slide has it
        }
        for (auto &[id, master] : m_masters) {
            // Those with a master above have become layouts and have no master part.
            if (!master.above)
                writeMaster(master);
        }
        writePresentation();
    }

private:
    /// Of a copy in other colours that nobody has changed; else 0.
    static uint32_t originalOf(const Page &master, const std::vector<Page> &masters)
    {
        // The tag holds the id of the original in its first four bytes, then the digest of the
        // shapes when the copy was made.
        const Record copy = taggedBytes(master.record, kCopyTag), drawing = master.record.find(RtDrawing);
        Cursor c = copy.cursor();
        const uint32_t id = c.u32();
        const QByteArray known(c.data(), c.left());
        // The original must still be there and be another master, else the copy has to stand for
        // itself.
        const bool isThere = std::any_of(masters.begin(), masters.end(), [&](const Page &other) { return other.id == id && id != master.id; });
        // From the start of the master's data to the end of its drawing. If anything in there has
        // changed, the digest differs, 0 is returned and the copy is kept as a master of its own.
        const QByteArray records(master.record.data, drawing ? int(drawing.data + drawing.size - master.record.data) : 0);
        return isThere && known == shapeDigest(0, records, {}) ? id : 0;
    }

    uint32_t followedBy(const Page &page) const
    {
        const uint32_t id = page.atom().master;
        // An id that isn't a copy's comes back as it is.
        return m_originals.value(id, id);
    }

    void readMasters()
    {
        constexpr size_t MostMasters = 500; ///< each gets a dozen layouts
        int number = 0;
        std::vector<Page> pages = m_deck.pages(Deck::Masters);
        // Title masters are in this list too and count towards the limit. What is beyond it is
        // dropped, and convert reports that as damage.
        m_lacksMasters = pages.size() > MostMasters;
        pages.resize(std::min(pages.size(), MostMasters));
        for (const Page &page : pages) {
            // Title masters have to wait for the last loop, when the masters they follow are
            // known.
            if (page.record.type != RtMainMaster)
                continue;
            // A copy gets no entry and no part. Pages that follow it reach the original through
            // followedBy.
            if (const uint32_t original = originalOf(page, pages)) {
                m_originals.insert(page.id, original);
                continue;
            }
            Master &master = m_masters[page.id];
            master.page = page;
            master.part = QStringLiteral("ppt/slideMasters/slideMaster%1.xml").arg(++number);
            master.styles = textStyles(m_deck, page.record, m_defaults);
            master.colors = colorScheme(page.record);
            master.theme = KeptTheme(page, master.colors);
            constexpr int TemplateName = 2;
            master.name = page.record.find(RtString, TemplateName).string();
        }
        for (auto &[id, master] : m_masters) {
            // 0 means that it wasn't merged, so it must not match masters that have no number
            // either.
            const uint32_t number = master.number(RtMergedMasterNumber);
            for (const auto &[otherId, other] : m_masters) {
                if (number && other.number() == number && &other != &master)
                    master.above = &other;
            }
        }
        // Goes through the pages, not the map, because the map is sorted by id and the first
        // master of the file is wanted. It runs before title masters are entered, so none of them
        // can become the main one.
        for (const Page &page : pages) {
            const auto master = m_masters.find(page.id);
            if (!m_main && master != m_masters.end() && !master->second.above)
                m_main = &master->second;
        }
        // Title masters. One whose own master isn't found gets no entry, and masterOf then gives
        // its slides the main master.
        for (const Page &page : pages) {
            const auto above = m_masters.find(followedBy(page));
            if (page.record.type != RtSlide || above == m_masters.end())
                continue;
            Master &master = m_masters[page.id];
            master.page = page;
            master.above = &above->second;
            master.styles = above->second.styles;
            master.colors = colorScheme(page.record);
        }
    }

    const Master *masterOf(const Page &slide) const
    {
        // Null only if the file has no main master at all; writeSlide then writes an empty slide.
        const auto master = m_masters.find(followedBy(slide));
        return master == m_masters.end() ? m_main : &master->second;
    }

    void takeMacros(Part &p, const Record &owner)
    {
        const Record macros = taggedRecord(owner, kMacrosTag);
        if (!macros)
            return;
        // Several pages and the presentation itself may bring macros, so each script gets a free
        // name of its own. The relation takes its id and kind from the record.
        const QString part = m_package.freeNameLike(QStringLiteral("ppt/macros.js"));
        m_package.add(part, QStringLiteral("application/javascript"), macros.find(RtString, MacroSource).string().toUtf8());
        p.relateUnder(macros.find(RtString, MacroId).string(), macros.find(RtString, MacroKind).string(), part);
    }

    // ---- Layouts ----

    void writeKeptLayouts()
    {
        for (auto &[id, master] : m_masters) {
            for (const Record &record : master.page.record.children()) {
                if (record.type == RtLaterLayout)
                    writeKeptLayout(master, record);
            }
        }
    }

    /// What is drawn on a layout that was merged with its master stands in the records only.
    void writeKeptLayout(Master &master, const Record &record)
    {
        // The map of layouts is sorted by key and writeMaster lists it in that order. A kept
        // layout with instance 2 gets -998 and so stands before types, which start at 1.
        constexpr int BeforeOthers = -1000;
        const KAdditionImporter kept(record);
        const KSlideLayoutImporter layout(kept);
        if (!kept)
            return;
        // A merged layout is listed by the master above, though it is drawn with the colours and
        // shapes of its own page. Both live in m_masters, so the cast only takes back the const of
        // the pointer.
        Master &main = master.above ? const_cast<Master &>(*master.above) : master;
        const QString part = QStringLiteral("ppt/slideLayouts/slideLayout%1.xml").arg(++m_layoutCount);
        main.layouts.emplace(BeforeOthers + record.instance, part);
        // The same pair of numbers that slides state in RtLaterLayoutNumber. A master without a
        // number of its own goes by the one it was merged under.
        m_keptLayouts.insert({ main.number() ? main.number() : main.number(RtMergedMasterNumber), record.instance }, part);
        const bool isInRecords = master.above && !layout.hasDrawing();
        // Remembered before the layout is written, also for one taken over whole below, as slides
        // need it in each case. Marks are found by shape id, places and coloured texts by
        // placeholder index.
        for (const KSlideLayoutImporter::Entry &shape : layout.shapes) {
            m_layoutMarks[part].insert(shape.id, shape.mark);
            m_layoutPlaces[part].insert(shape.mark.index, placeOf(shape, main));
            const int styles = shape.markup.indexOf("<a:lstStyle>"), end = shape.markup.indexOf("</a:lstStyle>", styles);
            // A fill counts only inside the list style. One elsewhere in the markup, such as that
            // of the shape itself, says nothing about the text.
            if (styles >= 0 && shape.markup.mid(styles, end - styles).contains("<a:solidFill>"))
                m_colouredTexts[part].insert(shape.mark.index);
        }

        Part p(m_all, part, master.colors);
        if (master.above)
            takeMacros(p, master.page.record);
        p.headerFooter = footersForPages(master.page, m_footers);
        p.relate("slideMaster", main.part);
        // Such a layout brings its complete markup, so nothing is put together here. The relation
        // to its master has to be made first all the same.
        if (kept.isWhole())
            return p.finish("presentationml.slideLayout", kept.adopted(p, kept.markup()));
        startPart(p.w, "p:sldLayout");
        if (!layout.type.isEmpty())
            p.w.attribute("type", layout.type);
        p.w.attribute("preserve", true);
        if (isInRecords || (!layout.showsMasterShapes && (master.above || !master.number(RtMergedMasterNumber))))
            p.w.attribute("showMasterSp", false);
        p.w.start("p:cSld").attribute("name", layout.name);
        standOn(p, master.page);
        if (!layout.background.isEmpty())
            p.w.raw(kept.adopted(p, layout.background));
        else if (isInRecords)
            writeBackground(p, master.page);
        // Kept shapes bring their numbers along. These are taken before anything is written, so
        // that shapes numbered here don't get the same ones.
        for (const KSlideLayoutImporter::Entry &shape : layout.shapes)
            p.takeShapeId(shape.id);
        const auto writeShapes = [&] {
            for (const KSlideLayoutImporter::Entry &shape : layout.shapes)
                p.w.raw(kept.adopted(p, shape.markup));
            writeFooterPlaceholders(p, part, master, layout);
        };
        if (isInRecords) {
            PageShapes drawing { master.page, master.styles, {}, true };
            // The placeholders come from the kept markup in writeShapes; with those of the records
            // there would be two of each.
            drawing.isWithoutPlaceholders = true;
            writeShapeTree(p, drawing, writeShapes);
        } else {
            startTree(p.w);
            writeShapes();
            p.w.end();
        }
        p.w.end();
        for (const QByteArray &markup : layout.rest)
            p.w.raw(kept.adopted(p, markup));
        p.finish("presentationml.slideLayout");
    }

    /// Of a layout that old programs know as a master of title slides; empty for real ones.
    static QString ownName(const Master &master)
    {
        const Record name = master.above ? taggedBytes(master.page.record, kLayoutTag) : Record();
        return QString::fromUtf8(name.data, name.size);
    }

    // "title" and "ctrTitle" both contain "itle", and so does "subTitle", which the first letter
    // keeps out.
    static bool isTitle(const PlaceholderMark &mark) { return mark && strstr(mark.type, "itle") && *mark.type != 's'; }

    static QRectF placeOnMaster(const PlaceholderMark &mark, const Master &master)
    {
        for (const Shape &above : mark ? placeholdersOf(master.page) : std::vector<Shape>()) {
            const bool isFooter = above.placeholder.isFooter() || mark.isFooter();
            // Footers must agree in type. Of the others it only matters whether both are titles,
            // so a chart gets the place of the master's text. The first match wins; without one
            // the place is null.
            if (isFooter ? !strcmp(above.placeholder.type, mark.type) : isTitle(above.placeholder) == isTitle(mark))
                return above.place;
        }
        return {};
    }

    static QRectF placeOf(const KSlideLayoutImporter::Entry &shape, const Master &master)
    {
        const QRectF &p = shape.place;
        // Kept places are in EMU and are divided to match the units of the records. A shape
        // without a place takes the master's.
        return p.isNull() ? placeOnMaster(shape.mark, master)
                          : QRectF(p.x() / kEmuPerUnit, p.y() / kEmuPerUnit, p.width() / kEmuPerUnit, p.height() / kEmuPerUnit);
    }

    /// That of its form, unless its only text has taken the room of both columns.
    static int layoutTypeOf(const Page &slide, const Master &master)
    {
        constexpr int TwoColumns = 8;
        // With room for 5000 units the limit is 3750: a text 4000 wide has taken both columns, one
        // 2400 wide hasn't.
        constexpr double Most = 0.75; ///< of the room of both
        const Page::Atom atom = slide.atom();
        const Shape *text = nullptr;
        const std::vector<Shape> all = atom.layout == TwoColumns ? placeholdersOf(slide) : std::vector<Shape>();
        for (const Shape &shape : all) {
            if (isTitle(shape.placeholder) || shape.placeholder.isFooter())
                continue;
            // A second content, or one that isn't plain text, means that both columns are in use,
            // so the form decides.
            if (text || strcmp(shape.placeholder.type, "body"))
                return layoutType(atom);
            text = &shape;
        }
        const QRectF room = text ? placeOnMaster(text->placeholder, master) : QRectF();
        // Without a text, or without a place for it on the master, there is nothing to compare and
        // the form decides here too.
        return !room.isNull() && text->place.width() > Most * room.width() ? WideTextLayout + text->placeholder.index : layoutType(atom);
    }

    /// Of a slide: the one that newer programs gave it, or that of its form.
    QString chooseLayout(const Page &slide, const Master &master)
    {
        const Master &main = master.above ? *master.above : master;
        const bool isOld = !main.number() && !main.number(RtMergedMasterNumber); // others don't know it, whatever the slide had before
        Cursor known = slide.record.find(RtLaterLayoutNumber).cursor();
        const uint32_t number = known.u32();
        // First try: the layout that the slide names itself, by the number of a master and its
        // own.
        const QString layout = isOld ? QString() : m_keptLayouts.value({ number, known.i32() });
        if (!layout.isEmpty())
            return layout;
        // Second try: a slide on a merged master belongs to the layout that was merged. If neither
        // is known, the type decides, and the layout is made if need be.
        const Record own = master.number(RtMergedMasterNumber) ? master.page.record.find(RtLaterLayout) : Record();
        const QString merged = own ? m_keptLayouts.value({ master.number(RtMergedMasterNumber), own.instance }) : QString();
        return merged.isEmpty() ? chooseLayout(master, layoutTypeOf(slide, master)) : merged;
    }

    /// One for each type in use. Titles and the only text or object stand where the master has them; others, which it doesn't know,
    /// where the first slides have them.
    QString chooseLayout(const Master &master, int type)
    {
        // Slides hold their masters as const, but the list of layouts grows while slides are
        // written. A type that is already there is answered without writing anything.
        auto &layouts = const_cast<Master &>(master).layouts;
        const auto known = layouts.find(type);
        if (known != layouts.end())
            return known->second;
        const QString part = QStringLiteral("ppt/slideLayouts/slideLayout%1.xml").arg(++m_layoutCount);
        layouts.emplace(type, part);
        const Master &main = master.above ? *master.above : master;
        // Such a layout is entered twice: by its type in the title master, to be found again, and
        // here in the master that lists it. The thirteenth layout gets -13, which can't meet a
        // type, as these start at 1.
        if (master.above)
            const_cast<Master &>(main).layouts.emplace(-m_layoutCount, part);

        // Sorted by placeholder index. emplace keeps the first entry, so the earliest slide with
        // an index sets its place. The pointers lead into m_slides, which must not change until
        // the layout is written.
        std::map<int, std::pair<const Page *, Shape>> places;
        for (const Page &slide : m_slides) {
            // Compares addresses, which works because masterOf answers the entries of m_masters
            // themselves, not copies.
            if (masterOf(slide) != &master || layoutTypeOf(slide, master) != type)
                continue;
            for (Shape &shape : placeholdersOf(slide)) {
                // Footers that the master has are written by writeFooterPlaceholders; taken here
                // as well, they would be there twice.
                const bool isOfMaster = shape.placeholder.isFooter() && !placeOnMaster(shape.placeholder, master).isNull();
                if (!isOfMaster)
                    places.emplace(shape.placeholder.index, std::make_pair(&slide, std::move(shape)));
            }
        }
        const int kind = type > WideTextLayout ? int(TextLayout) : type;
        // True from the start where a layout has several contents, so that just the title takes
        // the master's place. For TextLayout it is false: the title and the first text are moved
        // to the master's places, then it turns true and a further object stays where its slide
        // has it.
        bool hasText = !hasOneContent(kind);
        for (auto &[index, place] : places) {
            const PlaceholderMark &mark = place.second.placeholder;
            // Must be decided before hasText is updated, or the first text would already count as
            // a further one. Title slides keep their own places, as the master's are meant for
            // other slides.
            const bool isKnown = type != TitleLayout && !mark.isFooter() && (isTitle(mark) || !hasText);
            const QRectF above = isKnown ? placeOnMaster(mark, master) : QRectF();
            hasText = hasText || !isTitle(mark);
            if (!above.isNull())
                place.second.place = above;
        }

        Part p(m_all, part, master.colors);
        p.headerFooter = footersForPages(master.page, m_footers);
        startPart(p.w, "p:sldLayout");
        p.w.attribute("type", pptxrw::kLayoutTypes[kind]).attribute("preserve", true);
        const QString name = ownName(master);
        // A title master without a name has a drawing of its own in place of its master's, so the
        // master's shapes are hidden. A merged layout has a name and shows them.
        if (master.above && name.isEmpty())
            p.w.attribute("showMasterSp", false);
        p.w.start("p:cSld").attribute("name", name.isEmpty() ? QString::fromLatin1(type > WideTextLayout ? "Title and Text" : layoutName(type)) : name);
        standOn(p, master.page);
        if (master.above)
            writeBackground(p, master.page);
        const auto writePlaces = [&] {
            for (const auto &[index, place] : places) {
                const Shape &shape = place.second;
                m_layoutPlaces[part].insert(index, shape.place);
                writeLayoutPlaceholder(p, shape, shape.text(*place.first).kind(), master);
            }
            writeFooterPlaceholders(p, part, master);
        };
        if (master.above) {
            // Its own placeholders only say how those of the slides look.
            PageShapes shapes { master.page, master.styles, {}, true };
            writeShapeTree(p, shapes);
            // Slides look up the places of their layout in this map, so it has to be filled here
            // too, where writePlaces isn't used.
            for (const Shape &shape : placeholdersOf(master.page))
                m_layoutPlaces[part].insert(shape.placeholder.index, shape.place);
        } else {
            startTree(p.w);
            writePlaces();
            p.w.end();
        }
        p.w.end();
        writeMapping(p);
        p.relate("slideMaster", main.part);
        p.finish("presentationml.slideLayout");
        return part;
    }

    /// What lies where the master has it follows the master.
    void writeLayoutPlaceholder(Part &p, const Shape &shape, int kind, const Master &master)
    {
        xml::Writer &w = p.w;
        const int id = p.nextShapeId();
        w.start("p:sp");
        w.start("p:nvSpPr");
        w.empty("p:cNvPr").attribute("id", id).attribute("name", QStringLiteral("Placeholder %1").arg(id));
        w.empty("p:cNvSpPr");
        writePlaceholderMark(w, shape.placeholder);
        w.end();
        w.start("p:spPr");
        // chooseLayout copied the master's place where it could, so an equal rectangle means that
        // none has to be stated and later changes to the master reach the layout.
        if (!shape.placeholder.isOfText() || shape.place != placeOnMaster(shape.placeholder, master))
            writePlace(w, "a:xfrm", shape.place);
        w.end();
        w.start("p:txBody");
        w.empty("a:bodyPr");
        w.start("a:lstStyle");
        // The master part has styles for titles, body and other text only, so the kinds from
        // CenteredBody on state their levels here.
        if (kind >= CenteredBody)
            writeOwnTextLevels(p, master.styles, kind);
        w.end();
        // A text body must have at least one paragraph, even an empty one.
        w.start("a:p").empty("a:endParaRPr");
        w.end();
        w.end();
        w.end();
    }

    /// The box that a master has for footers of a kind; it may say something itself.
    struct FooterBox {
        explicit FooterBox(const Page &master, const char *type)
            : text({}, {})
        {
            constexpr int Filled = 0x10, Drawn = 0x8;
            // The first placeholder of the type counts. An empty Page has none, which callers use
            // to ask for no box at all.
            for (const Shape &shape : placeholdersOf(master)) {
                if (isThere || strcmp(shape.placeholder.type, type))
                    continue;
                isThere = true;
                text = shape.text(master);
                // Words beside the fields, a fill or a line make the box worth showing, even if
                // the page gives it no text.
                placeholderHasOwnContent = !text.hasOnlyFields() || shape.options.isOn(FillSwitches, Filled, false) || shape.options.isOn(LineSwitches, Drawn, false);
            }
        }
        bool isThere = false, placeholderHasOwnContent = false;
        Text text;
    };

    void writeFooterPlaceholders(Part &p, const QString &layout, const Master &master, const KSlideLayoutImporter &known = KSlideLayoutImporter(KAdditionImporter()))
    {
        for (const char *type : { "dt", "ftr", "sldNum" }) {
            // A footer that the kept layout brings in its own markup must not be written a second
            // time, so an empty Page stands in for the master below.
            const bool isThere = std::any_of(known.shapes.begin(), known.shapes.end(),
                [type](const KSlideLayoutImporter::Entry &shape) { return shape.mark && !strcmp(shape.mark.type, type); });
            const FooterBox box(isThere ? Page() : master.page, type);
            if (!box.isThere)
                continue;
            writeFooter(p, type, box);
            // Place and format are stored under the index that writeFooter gives the placeholder,
            // so that slides on this layout find what they inherit.
            const PlaceholderMark mark { type, footerIndex(type) };
            m_layoutPlaces[layout].insert(mark.index, placeOnMaster(mark, master));
            m_footerFormats[layout].insert(mark.index, box.text.wholeFormat(m_all.otherText));
        }
    }

    static int footerIndex(const char *type)
    {
        // Fixed numbers, so that the footer on a slide and the one on its layout meet under the
        // same index.
        static const QHash<QByteArray, int> indexes { { "dt", 10 }, { "ftr", 11 }, { "sldNum", 12 }, { "hdr", 9 } };
        return indexes.value(type);
    }

    void writeFooter(Part &p, const char *type, const FooterBox &ofMaster)
    {
        const QString text = textOfFooter(p.headerFooter, type);
        const bool isNumber = strcmp(type, "sldNum") == 0, isToday = strcmp(type, "dt") == 0 && text.isNull();
        writePlaceholder(p, { type, footerIndex(type) }, [&] {
            // A box with words of its own, say "Page" before the number, is copied as the master
            // has it. The text that the page states isn't used then.
            if (!ofMaster.text.hasOnlyFields())
                return ofMaster.text.write(p, m_defaults);
            xml::Writer &w = p.w;
            w.start("a:p");
            if (isNumber || isToday) {
                const QString type = isNumber ? QStringLiteral("slidenum") : dateField(p.headerFooter.dateFormat);
                w.start("a:fld").attribute("id",
                    isNumber ? "{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" : "{5BCAD085-E8A6-8845-BD4E-CB4CCA059FC4}");
                w.attribute("type", type);
                w.empty("a:rPr");
                w.start("a:t");
                w.text(isNumber ? QStringLiteral("‹#›") : dateShown(type));
                w.end();
                w.end();
            } else if (!text.isEmpty()) {
                w.start("a:r").start("a:t");
                w.text(text);
                w.end();
                w.end();
            }
            // With an empty text this closes a paragraph without runs, which is still needed in a
            // text body.
            w.end();
        });
    }

    static IoHeaderFooter footersOf(const Page &page, const IoHeaderFooter &usual)
    {
        // A page's own record replaces the usual one as a whole; the two aren't merged.
        const Record own = page.record.find(RtHeadersFooters);
        return own ? IoHeaderFooter(own) : usual;
    }

    /// What new pages take from a master or layout. A fixed date without words would stay empty on all of them.
    static IoHeaderFooter footersForPages(const Page &above, const IoHeaderFooter &usual)
    {
        IoHeaderFooter footers = footersOf(above, usual);
        if (footers.date.isEmpty() && footers.flags & IoHeaderFooter::FixedDate) {
            // FixedDate is known to be set here, so the xor clears it and, where Today was off,
            // switches that on: the empty date becomes a field.
            footers.flags ^= IoHeaderFooter::FixedDate | IoHeaderFooter::Today;
            footers.dateFormat = 0;
        }
        return footers;
    }

    /// Footers are shown by switches of the page, which has no shapes for them. They lie on the master, below the page's own.
    void createSlideHeaderFooterPlaceholders(Part &p, const Page &page, const Page &master)
    {
        const IoHeaderFooter &footer = p.headerFooter;
        const std::vector<Shape> own = placeholdersOf(page);
        // One footer shape of its own is enough: the page then states its footers itself, and none
        // is added from the switches.
        if (std::any_of(own.begin(), own.end(), [](const Shape &shape) { return shape.placeholder.isFooter(); }))
            return;
        const struct {
            int flag;
            const char *type;
            bool isField;
        } all[] = { { IoHeaderFooter::Date, "dt", bool(footer.flags & IoHeaderFooter::Today) }, { IoHeaderFooter::Header, "hdr", false },
            { IoHeaderFooter::Footer, "ftr", false }, { IoHeaderFooter::Number, "sldNum", true } };
        for (const auto &entry : all) {
            const FooterBox box(footer.flags & entry.flag ? master : Page(), entry.type);
            // A field has something to show by itself. Others need a text from the page or
            // something that the master's box shows on its own.
            if (box.isThere && (entry.isField || !textOfFooter(footer, entry.type).isEmpty() || box.placeholderHasOwnContent))
                writeFooter(p, entry.type, box);
        }
    }

    /// Null where the page has a field.
    static QString textOfFooter(const IoHeaderFooter &footer, const char *type)
    {
        return !strcmp(type, "hdr")                                            ? footer.header
            : !strcmp(type, "ftr")                                             ? footer.footer
            : !strcmp(type, "dt") && !(footer.flags & IoHeaderFooter::Today) ? footer.date
                                                                               : QString();
    }

    /// What new pages of this master show.
    static void importHeaderFooterFlags(xml::Writer &w, const IoHeaderFooter &footer, const Page &master)
    {
        const auto isShown = [&](int flag, bool isFilled, const char *type) { return footer.flags & flag && (isFilled || FooterBox(master, type).placeholderHasOwnContent); };
        w.empty("p:hf");
        // Newer programs stored the switches as bits in the order of the names below, and these
        // win over the old ones. The value 9 is 1 + 8 and shows the date and the number.
        if (const Record own = taggedRecord(master.record, "___PPT12").find(RtLaterFooterSwitches)) {
            const int switches = own.cursor().u8();
            int bit = 1;
            for (const char *name : { "dt", "ftr", "hdr", "sldNum" }) {
                w.attribute(name, bool(switches & bit));
                bit <<= 1;
            }
            return;
        }
        // Each attribute counts as true when it is missing, so the false ones must be written too.
        w.attribute("sldNum", bool(footer.flags & IoHeaderFooter::Number));
        w.attribute("hdr", isShown(IoHeaderFooter::Header, !footer.header.isEmpty(), "hdr"));
        w.attribute("ftr", isShown(IoHeaderFooter::Footer, !footer.footer.isEmpty(), "ftr"));
        w.attribute("dt", isShown(IoHeaderFooter::Date, footer.flags & IoHeaderFooter::Today || !footer.date.isEmpty(), "dt"));
    }

    // The order is that of the bytes in the document's record and must stay so: RightToLeft is 2
    // and is read at 36 + 2 = 38.
    enum DocumentSwitch { SavesFonts, OmitsTitleSlides, RightToLeft, ShowsComments };
    bool isOn(DocumentSwitch which) const
    {
        constexpr int Switches = 36;
        Cursor c = m_deck.document().find(RtDocumentAtom).cursor();
        c.skip(Switches + which);
        return c.u8();
    }

    // ---- Slides ----

    /// Masters have a budget of their own: without them nobody could see the slides that are there.
    void writeSlides(IBreakIO *work)
    {
        constexpr int Slide = 100;
        // Counts while "measured" lives, that is until this method returns. The masters written
        // afterwards therefore don't pay for what the slides have used.
        Budget budget(m_mostSteps);
        const Budget::Use measured(&budget);
        if (work)
            work->AddProgressTotal(m_slides.size());
        size_t count = 0;
        // The end of the list is tested first, so that nothing is taken for a slide that isn't
        // there.
        for (; count < m_slides.size() && Budget::take(Slide); ++count) {
            writeSlide(count);
            if (work)
                work->StepProgress(0);
        }
        m_isShortened = budget.isSpent();
        // Slides that weren't written leave both lists, else the presentation would name parts
        // that don't exist and links on masters could lead to them.
        for (; m_slides.size() > count; m_slides.pop_back())
            m_all.slides.remove(m_slides.back().id);
    }

    void writeSlide(size_t index)
    {
        const Page &slide = m_slides[index];
        const Page::Atom atom = slide.atom();
        const Master *master = masterOf(slide);
        // The slide still gets its part, so that the numbers of those after it and the links to
        // them stay right.
        if (!master || slide.record.type != RtSlide)
            return writeEmptySlide(index);
        const ColorScheme colors = atom.hasMasterColors ? master->colors : colorScheme(slide.record);
        // This may write a new layout. It must come before the maps by layout are read below, as
        // they are filled on the way.
        const QString layout = chooseLayout(slide, *master);
        Part p(m_all, slidePart(index), colors);
        takeMacros(p, slide.record);
        p.relate("slideLayout", layout);
        constexpr int Hidden = 0x4;
        Cursor show = slide.record.find(RtSlideShowInfo).cursor();
        show.skip(10);
        // The document can keep footers off title slides, and a slide that hides its master's
        // shapes hides its footers with them.
        const bool hasFooters = atom.showsMasterShapes && (layoutType(atom) != TitleLayout || !isOn(OmitsTitleSlides));
        p.headerFooter = footersOf(slide, m_footers);
        startPart(p.w, "p:sld");
        if (!atom.showsMasterShapes)
            p.w.attribute("showMasterSp", false);
        if (show.u16() & Hidden)
            p.w.attribute("show", false);
        p.w.start("p:cSld");
        constexpr int PageName = 3;
        if (const QString name = slide.record.find(RtString, PageName).string(); !name.isEmpty())
            p.w.attribute("name", name);
        if (!atom.hasMasterBackground)
            writeBackground(p, slide);
        standOn(p, atom.hasMasterBackground ? master->page : slide);
        PageShapes shapes { slide, master->styles, m_layoutPlaces.value(layout) };
        shapes.marks = m_layoutMarks.value(layout);
        shapes.coloured = m_colouredTexts.value(layout);
        shapes.footerFormats = m_footerFormats.value(layout);
        // Marks are stored by writeKeptLayout alone, so a layout made by chooseLayout has none.
        // The placeholders of the master are handed over instead.
        p.lacksLayout = shapes.marks.isEmpty();
        if (p.lacksLayout)
            shapes.above = placeholdersOf(master->page);
        writeShapeTree(p, shapes, {}, [&] {
            if (hasFooters)
                createSlideHeaderFooterPlaceholders(p, slide, master->page);
        });
        p.w.end();
        // Layouts that newer programs wrote may map the colours of their theme in their own way.
        if (!writeKeptColors(p, slide, colors, master->above && !master->theme ? master->above->theme : master->theme))
            writeMapping(p, colors, master->colors);
        // The format wants the colour mapping, the transition and the timing in this order after
        // the content.
        writeTransition(p, slide.record);
        writeTiming(p, slide, int(index));
        m_comments.write(p, slide, int(index + 1));
        // Has to happen before finish, since it adds the relation to the notes to this slide.
        writeNotes(p, slide, atom, index);
        p.finish("presentationml.slide");
    }

    void writeEmptySlide(size_t index)
    {
        Part p(m_all, slidePart(index), {});
        startPart(p.w, "p:sld");
        p.w.start("p:cSld");
        startTree(p.w);
        if (m_main)
            p.relate("slideLayout", chooseLayout(*m_main, BlankLayout));
        // The tree and the elements around it are still open here, as the root is in other parts;
        // finish is relied on to close them.
        p.finish("presentationml.slide");
    }

    static void writeMapping(Part &p)
    {
        p.w.start("p:clrMapOvr").empty("a:masterClrMapping");
        p.w.end();
    }

    /// As newer programs left them. False where there are none, or an older one has changed them since.
    bool writeKeptColors(Part &page, const Page &slide, const ColorScheme &colors, const KeptTheme &above)
    {
        const bool isKept = slide.record.find(RtLaterTheme) || slide.record.find(RtLaterColorMap);
        const KeptTheme own = isKept ? KeptTheme(slide, colors, above) : KeptTheme();
        // Answers before anything is written, so that the caller can write the usual mapping
        // without having two.
        if (!isKept || !above || above.hasOtherColors() || own.hasOtherColors())
            return false;
        page.w.start("p:clrMapOvr");
        // A map like the one above is simply inherited. The slide may still have a theme of its
        // own, which is added below.
        if (own.map() == above.map())
            page.w.empty("a:masterClrMapping");
        else {
            page.w.empty("a:overrideClrMapping");
            writeColorMap(page.w, own.map());
        }
        page.w.end();
        if (own) {
            Part p(m_all, m_package.freeName(QStringLiteral("ppt/theme/themeOverride%1.xml")), colors);
            p.finish("themeOverride", own.markup(p));
            page.relate("themeOverride", p.name);
        }
        return true;
    }

    /// Pages with colours of their own override the theme.
    void writeMapping(Part &page, const ColorScheme &colors, const ColorScheme &ofMaster)
    {
        if (colors == ofMaster)
            return writeMapping(page);
        page.w.start("p:clrMapOvr").empty("a:overrideClrMapping");
        writeColorMap(page.w);
        page.w.end();
        // The override holds nothing but the colours; fonts and formats go on coming from the
        // master's theme.
        Part p(m_all, m_package.freeName(QStringLiteral("ppt/theme/themeOverride%1.xml")), colors);
        startPart(p.w, "a:themeOverride");
        writeColors(p.w, colors);
        p.finish("themeOverride");
        page.relate("themeOverride", p.name);
    }

    // ---- Masters ----

    void writeTheme(const QString &part, const Master &master)
    {
        Part p(m_all, part, master.colors);
        // A kept theme is taken over complete. Otherwise one is built from the colours and fonts
        // of the records, with plain formats.
        if (master.theme) {
            p.finish("theme", master.theme.markup(p));
            return;
        }
        xml::Writer &w = p.w;
        startPart(w, "a:theme");
        w.attribute("name", master.name.isEmpty() ? QStringLiteral("Design") : master.name);
        w.start("a:themeElements");
        writeColors(w, master.colors);
        w.start("a:fontScheme").attribute("name", "Fonts");
        for (const bool isTitle : { true, false }) {
            const ThemeFonts fonts = themeFonts(master, isTitle);
            w.start(isTitle ? "a:majorFont" : "a:minorFont");
            // Without a name in the records there is still one here, as text that follows the
            // theme needs a font to turn to.
            w.empty("a:latin").attribute("typeface", fonts.latin.isEmpty() ? QStringLiteral("Arial") : fonts.latin);
            w.empty("a:ea").attribute("typeface", fonts.asian);
            w.empty("a:cs").attribute("typeface", "");
            w.end();
        }
        w.end();
        w.start("a:fmtScheme").attribute("name", "Formats");
        // The format asks for at least three entries in each of these lists, so the same plain one
        // is written three times.
        const auto repeat = [&w](const char *list, const char *entry, auto write) {
            w.start(list);
            for (int i = 0; i < 3; ++i) {
                w.start(entry);
                write(i);
                w.end();
            }
            w.end();
        };
        // "phClr" stands for the colour that a shape names when it uses the style.
        const auto phColor = [&w](int) { w.empty("a:schemeClr").attribute("val", "phClr"); };
        repeat("a:fillStyleLst", "a:solidFill", phColor);
        repeat("a:lnStyleLst", "a:ln", [&](int i) {
            // Gives 9525, 19050 and 28575 EMU, which are 0.75, 1.5 and 2.25 points.
            w.attribute("w", 9525 * (i + 1)).start("a:solidFill");
            phColor(0);
            w.end();
        });
        repeat("a:effectStyleLst", "a:effectStyle", [&w](int) { w.empty("a:effectLst"); });
        repeat("a:bgFillStyleLst", "a:solidFill", phColor);
        w.end();
        w.end();
        applyThemeDefaults(p);
        w.start("a:extraClrSchemeLst");
        int number = 0;
        // The further colour schemes people can choose from, named "Colors 1", "Colors 2" and so
        // on, all with the usual map.
        for (const ColorScheme &colors : importColorSchemeList(master.page.record)) {
            w.start("a:extraClrScheme");
            writeColors(w, colors, QStringLiteral("Colors %1").arg(++number));
            w.empty("a:clrMap");
            writeColorMap(w);
            w.end();
        }
        w.end();
        p.finish("theme");
    }

    /// How shapes look that people draw in this presentation.
    void applyThemeDefaults(Part &p)
    {
        VynShapePropDataImpl options;
        // The defaults stand in two records of the drawing group and are put together before
        // either kind of shape is written.
        for (const int kind : { RtOptions, RtOptions3 })
            options.add(m_deck.document().find(RtDrawingGroup).find(RtArtGroup).find(kind));
        xml::Writer &w = p.w;
        w.start("a:objectDefaults");
        for (const bool isLine : { false, true }) {
            w.start(isLine ? "a:lnDef" : "a:spDef");
            w.start("a:spPr");
            // Lines have no area to fill, so they state just a line and a shadow.
            if (!isLine)
                writeFill(p, options, Unstated::Usual);
            writeLine(p, options, Unstated::Usual);
            writeShadow(p, options);
            w.end();
            // What is typed there stands in the middle, as the files of that time state for each shape.
            w.empty("a:bodyPr").attribute("anchor", "ctr");
            w.start("a:lstStyle");
            for (const char *level : kLevelElements)
                w.empty(level).attribute("algn", "ctr");
            w.end();
            w.end();
        }
        w.end();
    }

    ThemeFonts themeFonts(const Master &master, bool isTitle) const
    {
        if (master.theme)
            return { master.theme.font(isTitle), {}, isTitle };
        // The first level stands for the whole style. An Asian font is named only if that level
        // states one, else the name stays empty.
        const KSpanPropImp &format = master.styles[isTitle ? TitleText : BodyText][0].characters;
        const QString asian = format.has(KSpanPropImp::OldAsianFont) ? m_deck.font(format.asianFont).name : QString();
        return { m_deck.font(format.font).name, asian, isTitle };
    }

    void writeMaster(Master &master)
    {
        // No slide uses this master. Without this, its list of layouts would be empty and it could
        // not be used for new slides.
        if (master.layouts.empty())
            chooseLayout(master, TextLayout);
        const QString theme = QStringLiteral("ppt/theme/theme%1.xml").arg(++m_themeCount);
        writeTheme(theme, master);
        Part p(m_all, master.part, master.colors);
        takeMacros(p, master.page.record);
        p.headerFooter = footersForPages(master.page, m_footers);
        xml::Writer &w = p.w;
        startPart(w, "p:sldMaster");
        if (constexpr int Preserved = 1; taggedRecord(master.page.record, "___PPT10").find(RtPageFlags).cursor().i32() & Preserved)
            w.attribute("preserve", true);
        w.start("p:cSld");
        writeBackground(p, master.page);
        writeShapeTree(p, { master.page, master.styles, {}, true });
        w.end();
        w.empty("p:clrMap");
        writeColorMap(w, master.theme.map());
        w.start("p:sldLayoutIdLst");
        // In the order of the keys: kept layouts first, then those of title masters, then types
        // from 1 on.
        for (const auto &[type, layout] : master.layouts) {
            w.empty("p:sldLayoutId").attribute("id", int64_t(m_nextId++));
            w.attribute("r:id", p.relate("slideLayout", layout));
        }
        w.end();
        writeTransition(p, master.page.record);
        constexpr int NoSlide = -1;
        writeTiming(p, master.page, NoSlide);
        importHeaderFooterFlags(w, footersOf(master.page, m_footers), master.page);
        // The shapes written before may have left the ground of their own text here. The styles
        // are meant for text on the bare page.
        p.isTextOnFill = false;
        p.textGround = p.pageGround;
        w.start("p:txStyles");
        const struct {
            const char *name;
            int kind;
        } styles[] = { { "p:titleStyle", TitleText }, { "p:bodyStyle", BodyText }, { "p:otherStyle", OtherText } };
        const KAdditionImporter kept(master.page.record.find(RtLaterTextStyles));
        for (const auto &style : styles) {
            const bool isTitle = style.kind == TitleText;
            w.start(style.name);
            // Records say of other text what the document does, not the master.
            const QByteArray other = style.kind == OtherText ? keptTextLevels(p, kept, style.name + 2, {}, {}) : QByteArray();
            // For titles and body "other" is empty, so they come here. The name without its first
            // two letters, "titleStyle" for "p:titleStyle", is the one looked for in the kept
            // markup.
            if (other.isEmpty())
                writeLevels(p, kept, style.name + 2, master.styles[size_t(style.kind)], style.kind, themeFonts(master, isTitle));
            else
                w.raw(other);
            w.end();
        }
        w.end();
        p.relate("theme", theme);
        p.finish("presentationml.slideMaster");
    }

    static void writeLevels(Part &p, const KAdditionImporter &kept, const char *style, const TextLevels &levels, int kind, const ThemeFonts &theme = {})
    {
        const QByteArray markup = keptTextLevels(p, kept, style, levels, theme);
        // Kept markup goes before the records; these speak where keptTextLevels gives nothing.
        if (markup.isEmpty())
            writeTextLevels(p, levels, theme, kind);
        else
            p.w.raw(markup);
    }

    // ---- Notes ----

    /// Of notes or handouts; answers its part, empty without one.
    QString writePageMaster(const Page &page, const char *element, const QString &name)
    {
        // Without a main master there is nothing to copy below, and the empty name tells the
        // callers not to relate to this part.
        if (!page.record || !m_main)
            return {};
        const bool isOfNotes = page.record.type == RtNotes;
        // A copy, so that the page, colours and theme set next don't change the main master. Its
        // styles serve as the fonts of the theme.
        Master master = *m_main;
        master.page = page;
        master.colors = colorScheme(page.record);
        master.theme = KeptTheme(page, master.colors);
        const QString theme = QStringLiteral("ppt/theme/theme%1.xml").arg(++m_themeCount);
        writeTheme(theme, master);
        Part p(m_all, name, master.colors);
        p.headerFooter = footersForPages(page, m_notesFooters);
        startPart(p.w, element);
        p.w.start("p:cSld");
        writeBackground(p, page);
        writeShapeTree(p, { page, m_defaults, {}, true });
        p.w.end();
        p.w.empty("p:clrMap");
        writeColorMap(p.w, master.theme.map());
        importHeaderFooterFlags(p.w, footersOf(page, m_notesFooters), page);
        if (isOfNotes) {
            p.w.start("p:notesStyle");
            writeLevels(p, KAdditionImporter(page.record.find(RtLaterNotesStyles)), "bodyStyle", m_defaults[NotesText], NotesText);
            p.w.end();
            // writeNotes compares each notes page with these, so the notes master has to be
            // written before the slides.
            m_notesColors = master.colors;
            m_notesTheme = master.theme;
        }
        p.relate("theme", theme);
        p.finish(isOfNotes ? "presentationml.notesMaster" : "presentationml.handoutMaster");
        return p.name;
    }

    /// People can type notes on each page, also where the file has no place for them.
    void writeMissingBody(Part &p, const Page &notes)
    {
        const auto isBody = [](const Shape &shape) { return qstrcmp(shape.placeholder.type, "body") == 0; };
        // If the notes master has no body either, there is no model for its place and nothing is
        // added. qstrcmp also takes a mark without a type.
        const std::vector<Shape> own = placeholdersOf(notes), above = placeholdersOf(m_deck.notesMaster());
        const auto model = std::find_if(above.begin(), above.end(), isBody);
        if (model != above.end() && std::none_of(own.begin(), own.end(), isBody))
            writePlaceholder(p, model->placeholder, [&p] { p.w.empty("a:p"); });
    }

    void writeNotes(Part &slide, const Page &page, const Page::Atom &atom, size_t index)
    {
        const auto notes = std::find_if(
            m_notes.begin(), m_notes.end(), [&](const Page &candidate) { return candidate.id == atom.notes; });
        // An id of 0 means that the slide has no notes, even if a page with that id were found.
        if (!atom.notes || notes == m_notes.end() || !notes->record)
            return;
        const Page::Atom own = notes->atom();
        const ColorScheme colors = own.hasMasterColors ? m_notesColors : colorScheme(notes->record);
        Part p(m_all, QStringLiteral("ppt/notesSlides/notesSlide%1.xml").arg(index + 1), colors);
        p.headerFooter = footersOf(*notes, m_notesFooters);
        startPart(p.w, "p:notes");
        p.w.start("p:cSld");
        if (!own.hasMasterBackground)
            writeBackground(p, *notes);
        PageShapes shapes { *notes, m_defaults, {} };
        const std::vector<Shape> above = placeholdersOf(m_deck.notesMaster());
        for (const Shape &shape : placeholdersOf(*notes)) {
            // Matched by type, not by index: the notes get the place of the first placeholder of
            // the same kind on their master.
            const auto same = std::find_if(above.begin(), above.end(), [&](const Shape &other) { return !strcmp(other.placeholder.type, shape.placeholder.type); });
            if (same != above.end())
                shapes.inheritedPlaces.insert(shape.placeholder.index, same->place);
        }
        writeShapeTree(p, shapes, [&] { writeMissingBody(p, *notes); }, [&] {
            if (own.showsMasterShapes)
                createSlideHeaderFooterPlaceholders(p, *notes, m_deck.notesMaster());
        });
        p.w.end();
        if (!writeKeptColors(p, *notes, colors, m_notesTheme))
            writeMapping(p, colors, m_notesColors);
        if (!m_notesMaster.isEmpty())
            p.relate("notesMaster", m_notesMaster);
        // Notes and slide point at each other. The second relation goes into the slide's part,
        // which is still unfinished.
        p.relate("slide", slide.name);
        p.finish("presentationml.notesSlide");
        slide.relate("notesSlide", p.name);
    }

    // ---- The whole ----

    void writePresentation()
    {
        // Read in the order of storage: four sizes take 16 bytes, 16 more are skipped, and the two
        // short numbers end at 36, where the switches of isOn begin.
        Cursor size = m_deck.document().find(RtDocumentAtom).cursor();
        const int width = size.i32(), height = size.i32(), notesWidth = size.i32(), notesHeight = size.i32();
        size.skip(16);
        const int firstNumber = size.u16(), kind = size.u16() + 1;
        const auto emu = [](int units, int usual) {
            // The format allows 1 to 56 inches, which is 914400 to 51206400 EMU. A size of 0 or
            // less is no size and gives the usual one.
            return units > 0 ? int(qBound(914400.0, units * kEmuPerUnit, 51206400.0)) : usual;
        };
        Part p(m_all, QStringLiteral("ppt/presentation.xml"), {});
        takeMacros(p, m_deck.document().find(RtList));
        xml::Writer &w = p.w;
        startPart(w, "p:presentation");
        if (firstNumber != 1)
            w.attribute("firstSlideNum", firstNumber);
        if (taggedRecord(m_deck.document().find(RtList), "___PPT10").find(RtFontSwitches).cursor().u32() & 1)
            w.attribute("saveSubsetFonts", true);
        if (isOn(SavesFonts))
            w.attribute("embedTrueTypeFonts", true);
        if (isOn(RightToLeft))
            w.attribute("rtl", true);
        if (isOn(OmitsTitleSlides))
            w.attribute("showSpecialPlsOnTitleSld", false);
        // From here on the children follow the order that the format prescribes for this element,
        // so new ones can't be added just anywhere.
        w.start("p:sldMasterIdLst");
        for (const auto &[id, master] : m_masters) {
            // Written as a layout, and listed by the master above it.
            if (master.above)
                continue;
            w.empty("p:sldMasterId").attribute("id", int64_t(m_nextId++));
            w.attribute("r:id", p.relate("slideMaster", master.part));
        }
        w.end();
        if (!m_notesMaster.isEmpty()) {
            w.start("p:notesMasterIdLst");
            w.empty("p:notesMasterId").attribute("r:id", p.relate("notesMaster", m_notesMaster));
            w.end();
        }
        if (!m_handoutMaster.isEmpty()) {
            w.start("p:handoutMasterIdLst");
            w.empty("p:handoutMasterId").attribute("r:id", p.relate("handoutMaster", m_handoutMaster));
            w.end();
        }
        w.start("p:sldIdLst");
        for (size_t i = 0; i < m_slides.size(); ++i) {
            // The format reserves lower ids, so a slide with the id 3 is listed with 256.
            constexpr uint32_t Least = 256;
            w.empty("p:sldId").attribute("id", int64_t(qMax(Least, m_slides[i].id)));
            w.attribute("r:id", p.relate("slide", slidePart(i)));
        }
        w.end();
        w.empty("p:sldSz").attribute("cx", emu(width, 9144000)).attribute("cy", emu(height, 6858000));
        if (kind < CustomSize)
            w.attribute("type", pptxrw::kSlideSizes[kind]);
        w.empty("p:notesSz").attribute("cx", emu(notesWidth, 6858000)).attribute("cy", emu(notesHeight, 9144000));
        writeFonts(p);
        writeNamedShows(p);
        writeTags(p, m_deck.document().find(RtList));
        writeLineBreakRules(p);
        w.start("p:defaultTextStyle");
        const KAdditionImporter own(taggedBytes(m_deck.document().find(RtList), kTextStyleTag));
        // Styles kept with the document go before those kept with the main master. Without a main
        // master, the records alone decide.
        if (m_main) // other files have no place for the fonts of the theme here
            writeLevels(p, own ? own : KAdditionImporter(m_main->page.record.find(RtLaterTextStyles)), "otherStyle", m_all.otherText, OtherText, themeFonts(*m_main, false));
        else
            writeTextLevels(p, m_all.otherText, {}, OtherText);
        w.end();
        if (const KAdditionImporter styles(m_deck.document().find(RtLaterTableStyles)); styles) {
            Part list(m_all, QStringLiteral("ppt/tableStyles.xml"), {});
            list.finish("presentationml.tableStyles", styles.adopted(list, styles.markup()));
            p.relate("tableStyles", list.name);
        }
        if (const QByteArray macros = m_deck.macros(); !macros.isEmpty()) {
            const QString part = QStringLiteral("ppt/vbaProject.bin");
            m_package.add(part, QStringLiteral("application/vnd.ms-office.vbaProject"), macros);
            p.relateAs(QStringLiteral("http://schemas.microsoft.com/office/2006/relationships/vbaProject"), part);
        }
        m_comments.writeAuthors(p);
        writePresentationProperties(p);
        writeViewProperties(p, isOn(ShowsComments));
        writeSections(p);
        p.finish("presentationml.presentation.macroEnabled.main"); // old kinds of files may all hold some
        opc::Relationships root;
        root.append({ QStringLiteral("rId1"),
            QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument"),
            p.name });
        // Adds its relations to the same list, so it must come before the list is handed over. The
        // empty part name stands for the package itself.
        writeSummary(m_deck.summary(), m_deck.moreSummary(), m_package, root);
        m_package.setRelationships({}, root);
    }

    const Deck &m_deck;
    opc::PackageWriter &m_package;
    KImporterEnv m_all;
    // Not const: writeSlides cuts off the slides that the budget didn't reach.
    std::vector<Page> m_slides;
    const std::vector<Page> m_notes;
    TextStyles m_defaults;
    const IoHeaderFooter m_footers, m_notesFooters;
    // Entries of a std::map stay where they are when others are added. The pointers in "above",
    // m_main and masterOf rely on that.
    std::map<uint32_t, Master> m_masters;
    QHash<uint32_t, uint32_t> m_originals; ///< of masters that are copies, by id
    const Master *m_main = nullptr;
    QHash<QPair<uint32_t, int>, QString> m_keptLayouts; ///< by numbers of their master and their own
    // By the part name of the layout, then by placeholder index; written with the layout and read
    // by writeSlide.
    QHash<QString, QHash<int, QRectF>> m_layoutPlaces;
    QHash<QString, QHash<int, LevelFormat>> m_footerFormats; ///< of layouts, by index, like their places
    QHash<QString, QHash<int, PlaceholderMark>> m_layoutMarks;
    QHash<QString, QSet<int>> m_colouredTexts; ///< of layouts, by index
    Comments m_comments;
    QString m_notesMaster, m_handoutMaster;
    ColorScheme m_notesColors {};
    KeptTheme m_notesTheme; ///< of their master
    const int64_t m_mostSteps;
    bool m_lacksMasters = false, m_isShortened = false;
    int m_layoutCount = 0, m_themeCount = 0;
    // Masters and layouts share one count, as their ids must differ throughout the presentation.
    // 0x80000000 is the least the format allows for them.
    uint32_t m_nextId = 0x80000000;
};

}

ConvertedDeck convert(const Deck &deck, IBreakIO *work, bool isWhole)
{
    ConvertedDeck converted;
    // For a whole conversion the limit is so high that it is as good as none.
    const int64_t most = isWhole ? std::numeric_limits<int64_t>::max() : kMostSteps;
    Budget budget(most);
    const Budget::Use measured(&budget);
    std::optional<Budget::Rests> air;
    // The callback answers false once the work is cancelled. It has to live as long as the
    // conversion, hence the optional outside the condition.
    if (work)
        air.emplace([work] { return !work->IsCancelled(); });
    QBuffer buffer(&converted.package);
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter package(&buffer);
    package.keepFromCopies({ "ppt/slide", "ppt/notes", "ppt/handoutMasters/", "ppt/theme/theme", "ppt/comment", "ppt/presentation.xml", "ppt/tableStyles.xml", "ppt/presProps.xml",
        "ppt/viewProps.xml", "ppt/vbaProject.bin", "ppt/media/sound", "docProps/" });
    KPresentImporter converter(deck, package, most);
    converter.run(work);
    converted.animations = converter.oldAnimations();
    // Slides have a budget of their own, and this one measures the rest. Either can run out.
    converted.isShortened = converter.isShortened() || budget.isSpent();
    if (converter.lacksMasters())
        converted.damage.append(QCoreApplication::translate("zav_markup", "Pictures or other parts of it may be missing."));
    converted.hasAllLayouts = converter.hasKeptLayouts();
    // An empty package tells the caller that it could not be finished.
    if (!package.finish())
        converted.package.clear();
    return converted;
}

bool addLayouts(IPresentation *presentation, ConvertedDeck *deck, double seconds)
{
    const TransactionLockGuard lock(presentation->documentLayer(), true);
    QElapsedTimer time;
    time.start();
    constexpr int Most = 100; // whoever has more masters finds layouts enough, and each one costs
    // With kept layouts the limit is 0, so no master is even asked for and the answer is true at
    // once.
    const int count = deck->hasAllLayouts ? 0 : Most;
    while (IMaster *master = deck->completeMasters < count ? presentation->designs()->masterItem(deck->completeMasters) : nullptr) {
        CreateLayouts(master);
        ++deck->completeMasters;
        // Looked at after each master, so a call with 0 seconds still completes one. False asks
        // for another call, which goes on at completeMasters; if that was the last master, the
        // next call finds none and answers true.
        if (time.elapsed() >= seconds * 1000)
            return false;
    }
    return true;
}

void finishImport(IPresentation *presentation, ConvertedDeck deck)
{
    // Infinity is never reached, so all layouts that are still due are made in this one call. Its
    // lock has ended when the next one is taken for the animations.
    addLayouts(presentation, &deck, std::numeric_limits<double>::infinity());
    const TransactionLockGuard lock(presentation->documentLayer(), true);
    addOldAnimations(presentation, std::move(deck.animations));
}

}
