/*
 * Reads a PresentationML package into the presentation model, whole or page by page into an open
 * document. readDocument takes masters and layouts first and queues the slides, then reads slides
 * until its time is up and goes on at the next call. readPage does the common work for slides,
 * layouts, masters and notes, with one picture store, font table, host and cache shared by them.
 * Step budgets limit the work; omissions show in m_isShortened or m_damage. m_host.hasOtherNames
 * speaks of the page read last, so setOrigin must come before the next readPage.
 */
#include "modules/pptxrw/deck_reader.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/drawing/connector.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/theme.h"
#include "core/layer/format_guard.h"
#include "core/markup/document_passwords.h"
#include "core/markup/shape_look.h"
#include "core/runtime/dirs.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/product.h"
#include "core/text/embedded_fonts.h"
#include "core/text/font_table.h"
#include "core/text/text_frame.h"
#include "core/text/text_styles.h"
#include "modules/pptxrw/controls.h"
#include "modules/pptxrw/document_parts.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/page_writer.h"
#include "modules/pptxrw/view_settings.h"
#include "modules/pptxrw/words.h"
#include "vyn/model/design/default_themes.h"
#include "vyn/model/design/theme.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/records/comment_numbers.h"
#include "vyn/model/records/header_footer_record.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/release_placeholder.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/page_origin.h"
#include "vyn/model/slides/placeholder_matching.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_sizes.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/embedded_font_collector.h"
#include "vyn/model/text/text_stream.h"
#include "vyn/tables/styles/table_style.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QRegularExpression>
#include <QSet>

namespace pptxrw {

using namespace drawing;
using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

/// Parts that have a place in the model, or that the writer makes anew.
constexpr const char *kKnownParts[] = { "theme", "slideLayout", "slideMaster", "slide", "notesSlide", "notesMaster",
    "handoutMaster", "themeOverride", "comments", "commentAuthors", "presProps" };

/// Charts may leave out switches. Those of the programs that began it, which name themselves so, then mean no; all others, as the
/// format has it, yes.
bool meansYesBySilence(const QByteArray &properties)
{
    // Written without the opening bracket, so a tag with a prefix matches too. Its first place is
    // the opening tag, right after which the name stands: "LibreOffice" there gives yes,
    // "Microsoft Office PowerPoint" gives no, and so do properties without the entry.
    const QByteArray name = "Application>";
    const int at = properties.indexOf(name);
    return at >= 0 && !properties.mid(at + name.size()).startsWith("Microsoft");
}

void explainChart(AbstractShape *shape)
{
    // Works on a copy of the markup and puts it back only where sayWhatIsOn answers yes, so other
    // charts keep theirs as it was read. Shapes without a chart are left alone, which lets
    // readSlide run this over a whole tree.
    chart::KCTChartLayer *chart = chart::chartOf(shape);
    const std::unique_ptr<chart::Node> root = chart ? chart->shown().clone() : nullptr;
    if (root && chart::sayWhatIsOn(*root))
        chart->setMarkup(root->toMarkup());
}

}

// Keeps its own copy of the package object, which the origins of pages share later. Two members
// are made by calling related() and markupOf(), which use m_package: it must stay declared ahead
// of them, as members are made in the order of their declaration. Without a package those texts
// are empty, and reading ends with IoUnknownFormat.
DeckReader::DeckReader(KPresentation *presentation, const opc::Package *package)
    : m_presentation(presentation)
    , m_package(package ? std::make_shared<opc::Package>(*package) : nullptr)
    , m_main(package ? presentationPart(*package) : QString())
    , m_numbers(package ? SlideNumbers(*package, m_main) : SlideNumbers())
    , m_host(presentation, m_numbers)
    , m_isFromLibreOffice(markupOf(related({}, "extended-properties")).contains("<Application>LibreOffice"))
    , m_meansYesBySilence(meansYesBySilence(markupOf(related({}, "extended-properties"))))
{
    presentation->getDrawingDataManager(m_pictures.put());
    if (m_package)
        leaveOutUnseen(*m_package, m_pictures.get());
    presentation->getFontTable(m_fonts.put());
}

DeckReader::~DeckReader() = default;

// Must come before reading starts: budgets are chosen from isWhole when readDocument and
// readWithRoom make them, so pages that are already read stay as short as they were.
void DeckReader::takeAll()
{
    m_cache.isWhole = true;
    if (m_package)
        m_package->takeAll();
}

// Finds the first way inside the package; external targets and types that isStandard refuses are
// passed over. An empty part stands for the package itself. Where nothing is found the answer is
// empty, and markupOf gives no bytes for that, so the two can be nested without a check between
// them.
QString DeckReader::related(const QString &part, const char *type) const
{
    if (!m_package)
        return {};
    for (const opc::Relationship *way : m_package->relationships(part).all(type)) {
        if (isStandard(*way, type) && !way->external)
            return way->target;
    }
    return {};
}

QByteArray DeckReader::markupOf(const QString &part) const
{
    return m_package && !part.isEmpty() ? m_package->read(part) : QByteArray();
}

// The context points at members of this reader and at the caller's xml reader, so it must not
// outlive either. Reading through c.xml moves the caller's reader, and the methods below use both
// names for the same place in the markup.
dml::ReadContext DeckReader::context(xml::Reader &reader, const QString &part)
{
    return { reader, m_package.get(), part, m_pictures.get(), m_fonts.get(), &m_host, &m_cache };
}

/// Everything stands once in a presentation or page. A list of masters, or a slide's content, that came a thousand times would all be read again.
static bool isRepeated(QSet<quint64> &known, quint64 name)
{
    const bool isKnown = known.contains(name);
    known.insert(name);
    return isKnown;
}

// Calls read for the parts that the list names through a relationship id, in the order of the
// list. Entries without a relationship, with an external one, or whose part originalDesign
// replaces by another are skipped. readSlide asks originalDesign in the same way, so slides of a
// skipped layout find the one that was read.
void DeckReader::eachPart(xml::Reader &list, const QString &owner,
    const std::function<void(const QString &, unsigned)> &read, bool *repeated) const
{
    QSet<QString> known;
    for (xml::Children entry(list); entry.next();) {
        const opc::Relationship *way
            = m_package ? m_package->relationships(owner).find(list.relation("id"_x)) : nullptr;
        if (!way || way->external || originalDesign(*m_package, way->target) != way->target)
            continue;
        // Only the first entry for a part is read; later ones just raise the flag. A list of
        // slides a, b, a reads a and b and reports a repetition.
        const bool isNew = !known.contains(way->target);
        known.insert(way->target);
        if (isNew)
            read(way->target, unsigned(list.integer("id"_x)));
        else if (repeated)
            *repeated = true;
    }
}

// Gives one page its own budget, so that a costly page can't use up what later ones need. The room
// is the largest of what is left of kMostSteps, a fixed share for a limited number of pages, and a
// share by the size of the parts named here. Answers no, without calling readPage, when not even
// the first 100 steps are granted.
bool DeckReader::readWithRoom(const QStringList &parts, const std::function<void()> &readPage)
{
    constexpr int64_t Page = 100, Much = 200000, Some = 20000, LettersOfStep = 5, LettersOfLargePage = 20;
    int64_t letters = 0; // people's own drawings may have any number of points
    for (const QString &part : parts) {
        const zbase::ByteSourcePtr source = m_package->source(part);
        letters += source ? source->size() : 0;
    }
    constexpr int MostWithMuch = 100, MostWithSome = 2000;
    constexpr int64_t MostOfAll = 100000000; // two gigabytes of shapes: a small file may hold the same large page a thousand times
    const int64_t left = kMostSteps - m_budget.taken();
    // Pages are counted only once fewer than 200000 steps are left in common; until then each has
    // the number 0. Of those counted, the first 100 get at least 200000 steps, the next 1900 at
    // least 20000, and later ones whatever is left, down to nothing.
    const int number = left < Much ? m_pagesWithOwnRoom++ : 0;
    // One step for five bytes, up to 200000 steps, or one for twenty bytes if that is more. 400000
    // bytes give 80000 steps; 10 million bytes give 500000, as a twentieth of them is more than
    // the 200000 at which the first share stops.
    const int64_t weight = std::max(std::min(letters / LettersOfStep, Much), letters / LettersOfLargePage);
    const int64_t room = std::max({ left, number < MostWithMuch ? Much : number < MostWithSome ? Some : 0, number < MostWithSome && m_stepsOfAll < MostOfAll ? weight : 0 });
    Budget own(m_cache.isWhole ? kEndless : room);
    bool hasRoom = false;
    // Cleared for each page, so that setOrigin and readSlide, which look at it during readPage,
    // see the gaps of this page alone.
    m_cache.hasGaps = false;
    {
        // The block ends the measuring with the page's own budget before its steps are added to
        // the sums below.
        const Budget::Use measured(&own);
        hasRoom = Budget::take(Page);
        if (hasRoom)
            readPage();
    }
    m_stepsOfAll += own.taken();
    m_isShortened |= !m_cache.isWhole && (own.isSpent() || m_cache.hasGaps);
    // The steps of the page are charged to the common budget as well, from which the next call
    // works out what is left.
    const Budget::Use together(&m_budget);
    Budget::take(own.taken());
    return hasRoom;
}

// May be called again and again: S_FALSE says that slides are left, and the next call goes on with
// them. Only the first call reads lists, masters and layouts. The time is looked at after a slide,
// so a call with slides in the queue tries at least one, even with zero seconds.
HRESULT DeckReader::readDocument(double seconds)
{
    QElapsedTimer time;
    time.start();
    const TransactionLockGuard lock(m_presentation, true);
    // Matched by endUpdateScope near the end, so nothing in between may return early.
    m_presentation->beginUpdateScope();
    Budget lists(m_cache.isWhole ? kEndless : kMostSteps); // of pages, which designs must not take away
    const Budget::Use measured(&lists);
    const HRESULT result = std::exchange(m_hasBegun, true) ? S_OK : readAllButSlides();
    while (!m_slides.empty()) {
        // readSlide gets a reference into the first entry of the queue, so the entry may go only
        // after it. When a page finds no room, the shares by number and size are used up and those
        // behind it would find none either; the queue is dropped, and the document counts as
        // finished.
        if (!readWithRoom({ m_slides.front().first }, [this] { readSlide(m_slides.front().first, m_slides.front().second); })) {
            m_slides.clear();
            break;
        }
        m_slides.pop_front();
        if (time.elapsed() >= seconds * 1000)
            break;
    }
    m_isShortened |= lists.isSpent();
    // Needs the final set of slides, since a layout without any counts as spare.
    if (m_slides.empty())
        removeSpareLayouts();
    m_presentation->endUpdateScope();
    return FAILED(result) || m_slides.empty() ? result : S_FALSE;
}

// Without a package the markup is empty and the first test ends the reading, so the lines below
// may use m_package unasked. Damage further on doesn't fail it: what came before stays, and a
// message goes to m_damage.
HRESULT DeckReader::readAllButSlides()
{
    xml::Reader reader(markupOf(m_main));
    if (!reader.readRoot() || reader.name() != "presentation"_x)
        return IoUnknownFormat;
    dml::ReadContext c = context(reader, m_main);
    m_presentation->setDefaultLanguage(zrt::i18n::displayLCID()); // unless the file says another
    withRawParts(c, m_presentation->getRecord(), [&] {
        readPresentation(c);
        // What lies beside the presentation: signatures, data of other programs.
        for (const opc::Relationship &way : m_package->relationships({})) {
            if (!opc::Relationships::isType(way, "officeDocument") && !isDocumentProperties(way))
                dml::keepRelationship(*m_package, {}, way.id, QStringLiteral("package"), *c.raw);
        }
    });
    readDocumentProperties(*m_package, m_presentation);
    // Must follow readPresentation, where readDesign sets m_isRestored, and the reading of the
    // file's own properties, which would overwrite the name. mayLackLooks takes this name as the
    // sign that nothing has to be restored.
    if (m_isFromLibreOffice || m_isRestored) // it comes back once; from then on people change it
        setDocumentProperty(m_presentation->documentProperties(BuiltinProperties), PropApplication, KVariant(zrt::product::name()));
    if (reader.failed()) {
        m_damage.prepend(QCoreApplication::translate("zav_markup",
            "The list of slides is damaged; those after the damage are missing."));
    }
    return S_OK;
}

// Attributes of the root come first, as the reader moves on to its children afterwards. Fonts must
// be brought before the loop, because masters and layouts hold text. Slides are only queued here.
// The default design comes last, when it is known whether a master with layouts was read.
void DeckReader::readPresentation(dml::ReadContext &c)
{
    xml::Reader &reader = c.xml;
    IPageSetup *setup = m_presentation->pageSetup();
    setup->setFirstSlideNumber(int(reader.integer("firstSlideNum"_x, 1)));
    m_presentation->setHeaderFooterOnTitleSlide(reader.boolean("showSpecialPlsOnTitleSld"_x, true));
    keepAttributes(c, "presentation", { "serverZoom", "rtl", "removePersonalInfoOnSave", "compatMode", "strictFirstAndLastChars",
        "autoCompressPictures", "bookmarkIdSeed", "conformance" });
    // OnlyBroughtFonts is for files that don't ask for embedding and yet have fonts; with neither
    // the mode is 0.
    m_presentation->setEmbedFonts(reader.boolean("embedTrueTypeFonts"_x) ? FontsAsFileSays : m_package->relationships(m_main).first("font") ? OnlyBroughtFonts : 0);
    m_presentation->setEmbedUsedCharactersOnly(reader.boolean("saveSubsetFonts"_x));
    readAuthors(related(m_main, "commentAuthors"));
    readShowNames();
    const opc::Relationship *tableStyles = m_package->relationships(m_main).first("tableStyles");
    xml::Reader styleList(tableStyles ? m_package->read(tableStyles->target) : QByteArray());
    if (styleList.readRoot()) {
        const auto byDefault = objtable::TableStyleManager::find(styleList.string("def"_x).toLatin1());
        m_presentation->setDefaultTableStyle(byDefault ? byDefault->index : -1); // one of the file's own stays as it is there
    }
    // Before any text is measured. The list of them is kept as it is.
    constexpr int64_t MostOfFonts = 128 << 20; // half a dozen whole Chinese ones
    int64_t together = 0;
    QVector<QByteArray> brought;
    QSet<QString> known; // any number of ways may lead to one font
    for (const opc::Relationship &way : m_package->relationships(m_main)) {
        if (way.external || !opc::Relationships::isType(way, "font") || known.contains(way.target))
            continue;
        // Noted before the size is known, so a font that turns out too large isn't read again for
        // another way to it.
        known.insert(way.target);
        const QByteArray font = m_package->read(way.target);
        // A font that would pass the limit is left out, but smaller ones after it may still fit:
        // with 100 MiB taken, one of 40 is skipped and one of 20 is brought.
        if (together + font.size() > MostOfFonts)
            continue;
        together += font.size();
        brought.append(font);
    }
    if (auto *fonts = dynamic_cast<KFontTable *>(m_fonts.get()); fonts && !brought.isEmpty())
        fonts->bring(std::make_shared<TxEmbeddedFonts::OfDocument>(std::move(brought)));
    QSet<quint64> told;
    for (xml::Children child(reader); child.next();) {
        if (isRepeated(told, reader.name()))
            continue;
        switch (reader.name()) {
        case "sldMasterIdLst"_x:
            eachPart(reader, m_main, [&](const QString &part, unsigned id) {
                // readDesign reads the layouts along with their master, so the size of their parts
                // counts for the room, too.
                QStringList parts { part };
                for (const opc::Relationship &way : m_package->relationships(part)) {
                    if (!way.external && opc::Relationships::isType(way, "slideLayout"))
                        parts.append(way.target);
                }
                readWithRoom(parts, [&] { readDesign(part, id); });
            });
            break;
        case "notesMasterIdLst"_x:
            eachPart(reader, m_main, [&](const QString &part, unsigned) {
                tv_stdptr<INotesMaster> master;
                // This master and that of handouts are made before room is asked for, so they
                // exist even where their part isn't read.
                if (SUCCEEDED(m_presentation->createNotesMaster(master.put(), 0)))
                    readWithRoom({ part }, [&] { readPageMaster(part, master.get()); });
            });
            break;
        case "handoutMasterIdLst"_x:
            eachPart(reader, m_main, [&](const QString &part, unsigned) {
                tv_stdptr<IHandoutMaster> master;
                if (SUCCEEDED(m_presentation->createHandoutMaster(master.put(), 0)))
                    readWithRoom({ part }, [&] { readPageMaster(part, master.get()); });
            });
            break;
        case "sldIdLst"_x: {
            // Slides come last: they may use anything that the document has.
            bool isRepeated = false;
            // Queued only, each part once, with its number for setOrigin. readDocument reads the
            // slides when everything else is there.
            eachPart(reader, m_main, [&](const QString &part, unsigned id) { m_slides.emplace_back(part, id); }, &isRepeated);
            if (isRepeated)
                m_damage.append(QCoreApplication::translate("zav_markup", "The list of slides names some of them more than once."));
            break;
        }
        case "sldSz"_x:
        case "notesSz"_x: {
            // Pages up to 56 inches; a page of any other shape would need pictures of endless size.
            const auto length = [&](uint64_t name) { return float(std::clamp(reader.number(name) / EmuPerTwip, 0.0, 56.0 * 1440)); };
            const float width = length("cx"_x), height = length("cy"_x);
            const bool isNotes = reader.name() == "notesSz"_x;
            // If either side is below 144 twips, a tenth of an inch, both stay as they were.
            if (width >= 144 && height >= 144) {
                isNotes ? setup->setNotesWidth(width) : setup->setSlideWidth(width);
                isNotes ? setup->setNotesHeight(height) : setup->setSlideHeight(height);
            }
            // The size must be set by now, for a file that names no kind gets the one that belongs
            // to the size just set.
            if (!isNotes)
                setup->setSlideSizeKind(wordIndex(reader, "type"_x, kSlideSizes, kindOfSize(slideSize(m_presentation))));
            keepAttributes(c, isNotes ? "notesSz" : "sldSz", { "cx", "cy" });
            break;
        }
        case "custShowLst"_x: readNamedShows(c); break;
        case "kinsoku"_x:
            m_presentation->setNoBreakBefore(wstr(reader.string("invalStChars"_x)));
            m_presentation->setNoBreakAfter(wstr(reader.string("invalEndChars"_x)));
            keepAttributes(c, "kinsoku", { "lang" });
            break;
        case "defaultTextStyle"_x: {
            tv_stdptr<IKTextInShapeStyles> styles;
            if (FAILED(m_presentation->getDefaultTextStyles(styles.put())))
                m_presentation->createDefaultTextStyles(styles.put(), 0);
            if (auto *own = dynamic_cast<KTextInShapeStyles *>(styles.get())) {
                zav::KStyleSheet *sheet = own->ensureSheet(TextTypeOther);
                dml::readListStyle(c, sheet);
                // A language at the first level becomes that of the document, in place of the
                // display language that readAllButSlides set before.
                const zav::KStyle *first = sheet->level(0, false);
                if (first && zav::KPropertyBagRef(first->bag()).has(Chp::Language))
                    m_presentation->setDefaultLanguage(int(getPropBagValue(first->bag(), Chp::Language)));
            }
            break;
        }
        case "custDataLst"_x:
            readCustomData(c, "presentation/custDataLst", [this] {
                tv_stdptr<IKTags> tags;
                m_presentation->getTags(tags.put(), 1);
                return tags.get();
            });
            break;
        case "modifyVerifier"_x: readModifyPassword(reader); break;
        case "extLst"_x: readExtensions(c); break;
        default: keepNamed(c, child, "presentation");
        }
    }
    readPresentationProperties(related(m_main, "presProps"), c.raw);
    readViewProperties(markupOf(related(m_main, "viewProps")), m_presentation);
    keepOtherParts(c, kKnownParts);
    addDefaultDesign();
}

/// LibreOffice gives all themes the same fonts and names the right ones in each text, except those of diagrams. Answers
/// whether the theme has them again.
static bool restoreFonts(ITheme *theme, const QString &master)
{
    // Headings and body text must both show the pair Arial and DejaVu Sans; a theme where just one
    // does is taken as it is. The new schemes are made from copies, as those of the theme are
    // const here. The answer is yes even if the master names no other font, because restoreLooks
    // takes it as the sign of who wrote the master.
    const ThemeBaseStyles *styles = theme->baseStyles();
    const ThemeFontScheme *fonts = styles ? styles->fontScheme() : nullptr;
    const auto isReplaced = [](const FontCollection &font) { return font.latinFont().typeface == QLatin1String("Arial") && font.eastAsianFont().typeface == QLatin1String("DejaVu Sans"); };
    if (!fonts || !isReplaced(fonts->majorFont()) || !isReplaced(fonts->minorFont()))
        return false;
    const auto named = [&](const char *kind, FontCollection font) {
        // Only the shape with this type of place is searched, up to its end. The pattern refuses
        // names with a plus sign: "+mn-lt" points back at the theme and is passed over, while
        // "Calibri" is taken. Without a match the theme's font stays.
        const int text = master.indexOf(QLatin1String("<p:ph type=\"") + kind + '"'), end = master.indexOf(QLatin1String("</p:sp>"), text);
        static const QRegularExpression latin(QStringLiteral("<a:latin typeface=\"([^\"+]+)\""));
        const auto found = latin.match(text < 0 ? QString() : master.mid(text, end - text));
        if (found.hasMatch())
            font.setLatinFont(FontCollection::Font(found.captured(1)));
        return font;
    };
    auto *restored = new ThemeFontScheme(*fonts);
    restored->setMajorFont(named("title", fonts->majorFont()));
    restored->setMinorFont(named("body", fonts->minorFont()));
    auto *changed = new ThemeBaseStyles(*styles);
    changed->setFontScheme(restored);
    theme->setBaseStyles(changed);
    return true;
}

/// LibreOffice forgets that a design uses the theme's dark colours as backgrounds and the light ones for texts. Its shapes
/// would be light below light words; what the background became tells.
static void restoreDarkness(IMaster *master, ITheme *theme, const QString &markup)
{
    static const QRegularExpression background(QStringLiteral("<p:bg><p:bgPr><a:solidFill><a:srgbClr val=\"([0-9a-fA-F]{6})\""));
    const ThemeBaseStyles *styles = theme->baseStyles();
    const ThemeColorScheme *colors = styles ? styles->colorScheme() : nullptr;
    // Without a plain background colour nothing is captured, and "#" alone is no valid colour, so
    // the design keeps its mapping.
    const QColor shown('#' + background.match(markup).captured(1));
    // The background must be the dark colour and not the light one as well, else it tells nothing.
    // With Dark1 000000 and Light1 FFFFFF, a background of 000000 makes Background1 follow Dark1
    // and Text1 follow Light1; one of FFFFFF changes nothing.
    if (!colors || !shown.isValid() || shown != colors->getColor(Color::Dark1).toRgb() || shown == colors->getColor(Color::Light1).toRgb())
        return;
    auto *mapping = new SchemeColorMapping;
    mapping->setMapping(Color::Background1, Color::Dark1);
    mapping->setMapping(Color::Text1, Color::Light1);
    mapping->setMapping(Color::Background2, Color::Dark2);
    mapping->setMapping(Color::Text2, Color::Light2);
    master->setSchemeColorMapping(mapping);
}

/// Answers whether LibreOffice wrote the master.
static bool restoreLooks(IMaster *master, const QByteArray &markup)
{
    // The theme must have been set on the master already. restoreFonts decides: where it doesn't
    // find its pair of fonts, colours and prompts aren't touched either.
    tv_stdptr<ITheme> theme;
    if (FAILED(master->getTheme(theme.put())) || !theme || !restoreFonts(theme.get(), QString::fromUtf8(markup)))
        return false;
    restoreDarkness(master, theme.get(), QString::fromUtf8(markup));
    takeLettersOfPrompts(master);
    return true;
}

/// LibreOffice's designs have no margins around some texts; its slides name theirs only where they aren't the usual ones.
static void restoreMargins(ISlideBase *design)
{
    for (VynIndividualShape *place : slidePlaceholders(design)) {
        if (AbstractTextFrame *frame = place->textFrame())
            frame->resetTextInset();
    }
}

static std::vector<VynIndividualShape *> placeholdersOf(ISlideBase *page, PlaceholderType type)
{
    std::vector<VynIndividualShape *> places = slidePlaceholders(page);
    const auto isOther = [type](const VynIndividualShape *place) { return place->placeholderType() != type; };
    places.erase(std::remove_if(places.begin(), places.end(), isOther), places.end());
    return places;
}

static KTextStreamBase *textOf(VynIndividualShape *shape)
{
    // Null where the shape has no text frame or its stream is of another class, so callers must
    // test it.
    return shape->textFrame() ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->ensureTextStream()) : nullptr;
}

/// A place of a layout gets the prompt of another one, which tells how texts look there.
static void takePrompt(VynIndividualShape *place, VynIndividualShape *from)
{
    // Both texts are looked up before anything changes. Once both streams exist the text frames do
    // too, so the last line may use them unasked.
    KTextStreamBase *prompt = textOf(from), *text = textOf(place);
    if (!prompt || !text)
        return;
    prompt->CopyDataTo(text);
    place->textFrame()->setTextAnchorType(from->textFrame()->textAnchorType());
}

/// LibreOffice makes a master of each layout, and gives it layouts whose places lie elsewhere. Slides have those of the master.
static void restorePlaces(ISlideLayout *layout, ISlideBase *master)
{
    const std::vector<VynIndividualShape *> contents = placeholdersOf(layout, PlaceholderObject), bodies = placeholdersOf(master, PlaceholderBody);
    VynIndividualShape *title = GetPlaceholderShape(layout, PlaceholderTitle), *masterTitle = GetPlaceholderShape(master, PlaceholderTitle);
    if (title && masterTitle) {
        title->removeTransform2D();
        takePrompt(title, masterTitle);
    }
    // A single content follows the master simply by losing its own position. Several are paired
    // with the bodies by order and get the positions written out, since they can't all follow one
    // place. With three contents and two bodies there is no pairing, and only the title has been
    // changed.
    if (bodies.empty() || (contents.size() != 1 && contents.size() != bodies.size()))
        return;
    for (size_t i = 0; i < contents.size(); ++i) {
        contents[i]->removeTransform2D();
        if (contents.size() > 1) {
            contents[i]->setOffset(bodies[i]->offset());
            contents[i]->setExtents(bodies[i]->extents());
        }
        takePrompt(contents[i], bodies[i]);
    }
}

/// Only slides know where LibreOffice's layouts had their subtitle, and how it looked.
static void restoreSubtitle(ISlideLayout *layout, ISlideBase *slide)
{
    VynIndividualShape *place = GetPlaceholderShape(layout, PlaceholderSubtitle), *shown = GetPlaceholderShape(slide, PlaceholderSubtitle);
    VynIndividualShape *title = GetPlaceholderShape(layout, PlaceholderTitle);
    KTextStreamBase *text = place ? textOf(place) : nullptr;
    const KTextStreamBase *titleText = title ? textOf(title) : nullptr; // a picture may be in its place
    // A buffer of one character holds just the closing mark, so the place has no prompt yet. Once
    // a slide has filled it, later slides of the same layout find more than that and change
    // nothing.
    if (!text || text->GetTextBuffer().size() > 1 || !shown || !titleText)
        return;
    layout->setSlideLayoutType(vyLayoutTitle); // it says that it is one for texts
    place->setOffset(shown->offset());
    place->setExtents(shown->extents());
    takePrompt(place, shown);
    // The place now holds the slide's own words, which mustn't stay in the layout. All but the
    // closing mark gives way to the prompt of the title, in the format of the first span.
    TxData prompt = text->data();
    const QString words = titleText->GetTextBuffer();
    prompt.replace(0, prompt.text.size() - 1, words.left(words.size() - 1), zav::KPropertyBagRef(prompt.spans.first().chp));
    text->setData(prompt);
}

/// Designs that were made in LibreOffice have a text of seven levels.
static bool isMadeThere(IMaster *master)
{
    // Asks for exactly one body with a paragraph for each of the seven levels; a master with none
    // or several bodies gives no.
    const std::vector<VynIndividualShape *> bodies = placeholdersOf(master, PlaceholderBody);
    const KTextStreamBase *text = bodies.size() == 1 ? textOf(bodies.front()) : nullptr;
    return text && text->data().paras.size() == 7;
}

/// It makes a design of each layout that slides have, with a dozen layouts of its own. Only the design that most slides have
/// keeps those that nobody uses.
void DeckReader::removeSpareLayouts()
{
    // Slides counted by the layout they follow. Only layouts with slides get an entry, which is
    // why contains() can tell used ones from spare ones below.
    QHash<ISlideBase *, int> uses;
    int count = 0;
    m_presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i)
        ++uses[m_presentation->slides()->item(i)->getFollowedSlide()];
    const auto usesOf = [&uses](IMaster *master) {
        int sum = 0;
        for (int i = 0; i < master->followLayoutCount(); ++i)
            sum += uses.value(master->followLayout(i));
        return sum;
    };
    // Taken out of m_copies, so a further call finds nothing to do. A group holds masters whose
    // theme parts are the same byte for byte; it is left alone if each of them has the body of
    // seven levels.
    for (const std::vector<IMaster *> &copies : std::exchange(m_copies, {})) {
        if (std::all_of(copies.begin(), copies.end(), isMadeThere))
            continue;
        const IMaster *usual = *std::max_element(copies.begin(), copies.end(), [&](auto *a, auto *b) { return usesOf(a) < usesOf(b); });
        for (IMaster *master : copies) {
            // Of three copies with 5, 2 and 0 slides, the first keeps its layouts, the second
            // loses those without slides, and the third keeps its own; without the test for uses
            // it would lose every one. The count goes down, so that removing a layout doesn't
            // shift those still to be looked at.
            for (int i = master != usual && usesOf(master) ? master->followLayoutCount() : 0; i-- > 0;) {
                if (!uses.contains(master->followLayout(i)))
                    master->followLayout(i)->remove();
            }
        }
    }
}

// Yes for LibreOffice and for files that don't name this product as their program. A yes only
// permits the search: restoreLooks then decides by the fonts of the theme.
bool DeckReader::mayLackLooks() const
{
    // Many programs are made of it, and others keep what it left out.
    return m_isFromLibreOffice || !markupOf(related({}, "extended-properties")).contains("<Application>" + zrt::product::name().toUtf8());
}

/// Contents follow one place of a master here, but any more that it has in other programs: a bullet there would stand before people's numbers.
static void removeSparePlaces(IMaster *master)
{
    // A place stays only if a search with its own placeholder finds it and not a sibling. In
    // readDesign this must wait for the layouts, as restorePlaces pairs their contents with these
    // bodies.
    for (VynIndividualShape *place : slidePlaceholders(master)) {
        if (findMatchingPlaceholder(master, *place->placeholder(), PlaceholderSearch::Loose) != place)
            master->getShapeTree()->removeChild(place);
    }
}

// The order matters: readMaster makes the page, restoreLooks needs its theme, restorePlaces needs
// its bodies, and only then may spare places go. The markup is parsed a second time here, as
// readPage passes over the list of layouts.
void DeckReader::readDesign(const QString &part, unsigned id)
{
    tv_stdptr<IMaster> master;
    const QByteArray markup = markupOf(part);
    if (FAILED(readMaster(markup, part, -1, master.put())))
        return;
    readTheme(markupOf(related(part, "theme")), related(part, "theme"), master.get());
    xml::Reader reader(markup);
    if (!reader.readRoot())
        return;
    master->design()->setPreserved(reader.boolean("preserve"_x));
    setOrigin(master.get(), part, id);
    const bool lacksLooks = mayLackLooks() && restoreLooks(master.get(), markup);
    m_isRestored = m_isRestored || lacksLooks;
    if (lacksLooks) {
        restoreMargins(master.get());
        // The whole markup of the theme is the key, so masters made from one design meet in one
        // group for removeSpareLayouts.
        m_copies[markupOf(related(part, "theme"))].push_back(master.get());
    }
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "sldLayoutIdLst"_x)
            continue;
        eachPart(reader, part, [&](const QString &layoutPart, unsigned layoutId) {
            tv_stdptr<ISlideLayout> layout;
            // A layout belongs to the first master that brings it in; a later one that lists the
            // same part doesn't get it. m_layouts keeps it by the name of its part, under which
            // readSlide looks it up.
            if (m_package->has(layoutPart) && !m_layouts.contains(layoutPart)
                && SUCCEEDED(readLayout(markupOf(layoutPart), layoutPart, master.get(), -1, layout.put()))) {
                m_layouts.insert(layoutPart, layout.get());
                setOrigin(layout.get(), layoutPart, layoutId);
                if (lacksLooks) {
                    restoreMargins(layout.get());
                    restorePlaces(layout.get(), master.get());
                }
            }
        });
    }
    removeSparePlaces(master.get()); // layouts of some programs have needed them
}

/// Nobody can work without a design, nor slides without a layout.
void DeckReader::addDefaultDesign()
{
    // A first master without layouts stays and gets the default layouts; with no master at all the
    // default one is made as well. Both cases are noted as damage.
    tv_stdptr<IMaster> master(m_presentation->designs()->masterItem(0));
    if (master && master->followLayoutCount())
        return;
    if (master || SUCCEEDED(KVynObjectCreator::defaultSlideMaster(m_presentation, master.put())))
        CreateLayouts(master.get());
    noteDefaultDesign();
}

void DeckReader::noteDefaultDesign()
{
    // readTheme comes here for each theme that can't be read, but the message should stand only
    // once.
    const QString damage = QCoreApplication::translate("zav_markup", "The design of the presentation could not be read; it has the default one now.");
    if (!m_damage.contains(damage))
        m_damage.append(damage);
}

void DeckReader::readPageMaster(const QString &part, IMasterBase *master)
{
    readTheme(markupOf(related(part, "theme")), related(part, "theme"), master);
    readPage(markupOf(part), part, master);
    setOrigin(master, part, 0);
}

bool DeckReader::isTakingIn() const { return drawing::linkFolderOf(m_pictures->pictureStore()).isTakingIn(); }

// Ties the page to its part, with a digest of the page as it is now; what later steps change isn't
// in it. A page whose names, numbers or words differ from the part gets no origin. This relies on
// hasOtherNames of the last readPage, so it must run before notes or another page are read.
void DeckReader::setOrigin(ISlideBase *page, const QString &part, unsigned id)
{
    // What comes from another document gets other addresses than the part says, and other names of macros and controls.
    const drawing::LinkFolder &places = drawing::linkFolderOf(m_pictures->pictureStore());
    if (m_host.hasOtherNames || (places.isTakingIn() && places.mayGoBack()) || (places.isMoving() && showsFiles(*m_package, part)))
        return;
    // People's own words follow the design, also where only other programs see what its file says: it is always written anew.
    const QByteArray digest = page->isMasterKind() ? QByteArray() : PageWriter::digest(m_presentation, page);
    // take(0) spends nothing and only asks whether the budget is used up. The mark is for limited
    // reading; in a whole one it stays off.
    const bool holdsMore = !m_cache.isWhole && (m_cache.hasGaps || m_package->isShortened() || !Budget::take(0));
    page->getSlideLayer()->setOrigin(std::make_shared<PageOrigin>(PageOrigin { m_package, part, id, digest, holdsMore }));
}

HRESULT DeckReader::readTheme(const QByteArray &markup, const QString &part, IMasterBase *master)
{
    xml::Reader reader(markup);
    tv_stdptr<ITheme> theme;
    if (!reader.readRoot()) { // without colours and fonts nothing could be seen
        // Having no theme part is not reported, only one that is named and yet can't be read. The
        // default theme is set in both cases.
        if (!part.isEmpty())
            noteDefaultDesign();
        return SUCCEEDED(CreateDefaultTheme(theme.put())) ? master->setTheme(theme.get()) : E_FAIL;
    }
    const HRESULT made = m_presentation->createTheme(theme.put());
    if (FAILED(made))
        return made;
    dml::ReadContext c = context(reader, part);
    // The context only points at this, so what was kept is copied into the theme once reading is
    // done.
    zav::RawParts raw;
    c.raw = &raw;
    dml::readTheme(c, theme.get());
    addThemeFonts(theme.get(), m_fonts.get());
    if (auto *own = dynamic_cast<KTheme *>(theme.get()))
        own->rawParts = raw;
    return master->setTheme(theme.get());
}

// The result of readPage is left aside: a master with damaged markup still counts as made, with
// what could be read. out may be null; otherwise the caller takes over the reference.
HRESULT DeckReader::readMaster(const QByteArray &markup, const QString &part, int index, IMaster **out)
{
    tv_stdptr<IMaster> master;
    const HRESULT result = m_presentation->designs()->add(index, master.put());
    if (FAILED(result))
        return result;
    readPage(markup, part, master.get());
    if (out)
        *out = master.detach();
    return S_OK;
}

HRESULT DeckReader::readLayout(
    const QByteArray &markup, const QString &part, IMaster *master, int index, ISlideLayout **out)
{
    tv_stdptr<ISlideLayout> layout;
    const HRESULT result = m_presentation->slideLayouts()->insert(index, master, layout.put());
    if (FAILED(result))
        return result;
    xml::Reader root(markup);
    // The type stands at the root, and a word that kLayoutTypes doesn't have means a custom
    // layout. readPage parses the markup again with a reader of its own.
    if (root.readRoot())
        layout->setSlideLayoutType(wordIndex(root, "type"_x, kLayoutTypes, kCustomLayout));
    readPage(markup, part, layout.get());
    tellPlacesApart(layout.get());
    if (out)
        *out = layout.detach();
    return S_OK;
}

void DeckReader::tellPlacesApart(ISlideBase *layout)
{
    // Only this list is put in another order, not the page. Titles and contents come first and so
    // keep their number when a place of another kind has the same.
    std::vector<VynIndividualShape *> places = slidePlaceholders(layout);
    std::stable_partition(places.begin(), places.end(), [](const VynIndividualShape *place) {
        const PlaceholderType type = place->placeholderType();
        return isTitleType(type) || type == PlaceholderObject || type == PlaceholderBody || type == PlaceholderSubtitle; // slides have people's words there
    });
    QHash<unsigned, int> taken; // by whom first
    unsigned next = freeLayoutIndex(layout);
    for (VynIndividualShape *place : places) {
        if (!place->placeholder()->hasIndex())
            continue;
        const unsigned former = place->placeholder()->index();
        // Say a body and a picture both have 10, and 14 is the next free number: the body keeps
        // 10, the picture gets 14, and picture, 10, 14 is noted for followPlaces. Two pictures
        // with 10 are told apart as well but not noted, so a slide's picture with 10 stays with
        // the first.
        const int type = place->placeholderType(), first = taken.value(former, -1);
        if (first >= 0)
            place->setPlaceHolderIndex(next++);
        if (first >= 0 && first != type) // else slides stay with the first one
            m_newNumbers[layout].push_back({ type, former, place->placeholder()->index() });
        taken.insert(place->placeholder()->index(), type);
    }
}

void DeckReader::followPlaces(ISlideBase *slide, ISlideBase *layout)
{
    // Empty where the layout had nothing renumbered, and also without a layout. A slide's place
    // must match in type and former number. After a change the slide no longer agrees with its
    // part, and hasOtherNames keeps setOrigin from tying them together; so this has to run before
    // it.
    const auto numbers = m_newNumbers.value(layout);
    for (VynIndividualShape *place : slidePlaceholders(slide)) {
        for (const NewNumber &number : numbers) {
            if (place->placeholderType() == number.type && place->placeholder()->hasIndex() && place->placeholder()->index() == number.former) {
                place->setPlaceHolderIndex(number.now);
                m_host.hasOtherNames = true;
            }
        }
    }
}

static void turnConnectors(ISlide *slide)
{
    // Runs when the page is read, since a connector may belong to shapes that stand after it. The
    // copy of the list keeps the loop independent of the tree's own.
    if (VynShapeTree *tree = slide->getShapeTree()) {
        for (drawing::AbstractShape *connector : std::vector<drawing::AbstractShape *>(tree->connectors()))
            turnToItsShapes(*connector);
    }
}

/// Those for titles and contents, sorted.
static std::vector<PlaceholderType> placesOf(ISlideBase *page)
{
    std::vector<PlaceholderType> places;
    for (const VynIndividualShape *place : slidePlaceholders(page)) {
        if (!isHeaderFooterType(place->placeholderType()))
            places.push_back(place->placeholderType());
    }
    // Sorted so that two lists compare by content and not by order: object, title, object equals
    // title, object, object.
    std::sort(places.begin(), places.end());
    return places;
}

/// LibreOffice lets slides whose layout it doesn't know follow its empty one. They get one with places like theirs, so that
/// new slides after them have them, too.
static void restoreLayout(ISlide *slide, ISlideBase *empty)
{
    tv_stdptr<IMasterBase> base;
    const std::vector<PlaceholderType> places = placesOf(slide);
    // Only a slide with places on a layout without any is helped. If none of the master's layouts
    // has exactly the same places, the slide keeps the empty one.
    if (places.empty() || !placesOf(empty).empty() || FAILED(empty->getFollowedMasterBase(base.put())))
        return;
    auto *master = dynamic_cast<IMaster *>(base.get());
    for (int i = 0; master && i < master->followLayoutCount(); ++i) {
        if (placesOf(master->followLayout(i)) == places) {
            slide->applyLayout(master->followLayout(i));
            return;
        }
    }
}

/// LibreOffice measures letters otherwise, and states no size at which its own would fit.
static void fitShrunkTexts(ISlide *slide)
{
    // A scale below 1 says that the text was made smaller; texts at their full size are left
    // alone.
    const auto isShrunk = [](AbstractShape *shape) {
        const AbstractTextFrame *text = shape->textFrame();
        return text && text->autoFit() == TextAutoFit::ShrinkText && text->fontScale() < 1;
    };
    for (AbstractShape *shape : collectSlideShapes(slide, isShrunk))
        fitText(shape);
}

/// LibreOffice shows no words in places for tables and films.
static void releaseWords(ISlide *slide)
{
    for (VynIndividualShape *place : slidePlaceholders(slide)) {
        const PlaceholderType type = place->placeholderType();
        if ((type == PlaceholderTable || type == PlaceholderMedia) && place->textFrame() && place->textFrame()->hasText())
            releasePlaceholder(place);
    }
}

void DeckReader::readSlide(const QString &part, unsigned id)
{
    // m_layouts knows only parts that were read, so a copy of a layout is first traced to its
    // original. If that isn't there either, the first layout of the first design serves.
    ISlideBase *layout = m_layouts.value(originalDesign(*m_package, related(part, "slideLayout")));
    if (!layout) // of a damaged file: better another look than none
        layout = m_presentation->slideLayouts()->item(m_presentation->designs()->masterItem(0), 0);
    tv_stdptr<ISlide> slide;
    if (FAILED(createSlide(-1, m_presentation, slide.put())))
        return;
    slide->setSlideNumber(m_numbers.ofPart(part));
    // Comes before the content, since readThemeOverride compares the slide's colours with those of
    // the page it follows.
    if (layout)
        slide->applyLayout(layout);
    // Reset for each slide, so that the message below speaks of this one.
    m_cache.lacksPictures = false;
    const HRESULT result = readPage(markupOf(part), part, slide.get());
    // Budgets are endless in a whole read, so a refusal here means a stop. The slide stays as far
    // as it was read, without origin, notes or message.
    if (m_cache.isWhole && !Budget::take(0))
        return; // people stopped it
    // A failure in a shortened package isn't called damage, as the cut may be what broke the
    // markup. Likewise gaps count only in a whole read; otherwise they show in m_isShortened.
    const bool isBroken = FAILED(result) && !m_package->isShortened();
    if (isBroken || m_cache.lacksPictures || (m_cache.isWhole && m_cache.hasGaps)) {
        int index = 0;
        m_presentation->slides()->indexOf(slide.get(), &index);
        m_damage.append(QCoreApplication::translate("zav_markup", "Slide %1 is damaged; it shows what could be read.")
                            .arg(index + 1));
    }
    if (m_meansYesBySilence)
        visitShapes(slide->getShapeTree(), explainChart);
    releaseWords(slide.get());
    // The order counts: followPlaces may set hasOtherNames, setOrigin reads it, and readNotes
    // further down resets it through readPage.
    followPlaces(slide.get(), layout);
    setOrigin(slide.get(), part, id);
    turnConnectors(slide.get());
    if (m_isFromLibreOffice) {
        if (layout) {
            restoreLayout(slide.get(), layout);
            // This is still the layout that the file names, even where restoreLayout has just
            // given the slide another one.
            if (auto *own = dynamic_cast<ISlideLayout *>(layout))
                restoreSubtitle(own, slide.get());
        }
        fitShrunkTexts(slide.get());
    }
    readNotes(related(part, "notesSlide"), slide.get());
    readComments(part, slide.get());
}

static void clearShapes(ISlideBase *page)
{
    VynShapeTree *tree = page->getShapeTree();
    // Takes the last shape each time and asks for the count anew, until the tree is empty; a page
    // without a tree is passed over.
    while (tree && tree->childCount())
        tree->removeChild(tree->childAt(tree->childCount() - 1));
}

bool DeckReader::leavesNotes() const { return !guest().isNull() || (isTakingIn() && takesOnlySeenNotes(m_presentation)); }

void DeckReader::readNotes(const QString &part, ISlide *slide)
{
    INotesPage *notes = slide->getNotesPage();
    // Leaves before the shapes are cleared, so a notes page that gets nothing from the file keeps
    // what it has.
    if (part.isEmpty() || !notes || leavesNotes())
        return;
    // The page may have been made with placeholders, which the file brings itself.
    clearShapes(notes);
    readPage(markupOf(part), part, notes);
    setOrigin(notes, part, 0);
}

/// LibreOffice forgets the number of diagrams: their effects move -1. Only where there are several they can't be told apart.
static QByteArray withDiagram(QByteArray timing, const VynShapeTree *tree)
{
    const QByteArray unknown = "spid=\"-1\"";
    const drawing::AbstractShape *diagram = nullptr;
    // Only the top level of the tree is searched. A single diagram with the id 5 turns each
    // spid="-1" into spid="5"; with none, or with a second one, the timing stays as it came.
    for (int i = 0; tree && timing.contains(unknown) && i < tree->childCount(); ++i) {
        if (!tree->childAt(i)->hasSmartArt())
            continue;
        if (diagram)
            return timing;
        diagram = tree->childAt(i);
    }
    return diagram ? timing.replace(unknown, "spid=\"" + QByteArray::number(diagram->id()) + '"') : timing;
}

// Reads the attributes, then the children of the root, each name once. Unreadable markup fails
// before the page is touched; damage further on gives E_FAIL as well, but the page keeps what was
// read by then.
HRESULT DeckReader::readPage(const QByteArray &markup, const QString &part, ISlideBase *page)
{
    xml::Reader reader(markup);
    if (!reader.readRoot())
        return E_FAIL;
    page->setDisplayMasterShapes(reader.boolean("showMasterSp"_x, true));
    m_cache.textRoom = TxWork::MostOfPage;
    dml::ReadContext c = context(reader, part);
    m_host.macrosAlong = m_package && isTakingIn() ? macroNames(macrosWith(*m_package, part)) : QStringList();
    // Starts anew for each page. The steps below set it where names, numbers or words come to
    // differ from the part, and setOrigin asks for it afterwards.
    m_host.hasOtherNames = false;
    if (page->getCategory() == CategorySlide && !reader.boolean("show"_x, true))
        static_cast<ISlide *>(page)->setHidden(true);
    withRawParts(c, page->getRecord(), [&] {
        keepAttributes(c, "page", { "showMasterPhAnim", "userDrawn", "matchingName" });
        // For masters readDesign puts this attribute into the model instead.
        if (page->getCategory() == CategoryLayout)
            keepAttributes(c, "page", { "preserve" });
        QSet<quint64> known;
        for (xml::Children child(reader); child.next();) {
            if (isRepeated(known, reader.name()))
                continue;
            switch (reader.name()) {
            case "cSld"_x: readSlideData(c, page); break;
            case "clrMap"_x: page->setSchemeColorMapping(new SchemeColorMapping(dml::readColorMapping(c.xml))); break;
            case "clrMapOvr"_x:
                // Only an override sets a mapping here; the other possible child, which stands for
                // the master's colours, changes nothing.
                for (xml::Children mapping(reader); mapping.next();) {
                    if (reader.name() == "overrideClrMapping"_x)
                        page->setSchemeColorMapping(new SchemeColorMapping(dml::readColorMapping(c.xml)));
                }
                break;
            case "sldLayoutIdLst"_x: break; // read with the design
            case "txStyles"_x:
            case "notesStyle"_x: readTextStyles(c, page); break;
            case "hf"_x: readHeaderFooter(c, page); break;
            case "transition"_x: dml::keepElement(c, child, "transition"); break;
            case "timing"_x:
                // Needs the shapes, which stand before the timing in the format. For LibreOffice
                // the markup is kept with the diagram's number put in. hasOtherNames is set after
                // it, as the part itself still says -1.
                if (m_isFromLibreOffice)
                    dml::keepMarkup(c, "timing", withDiagram(reader.fragment(), page->getShapeTree()), QStringLiteral("timing"));
                else
                    dml::keepElement(c, child, "timing");
                m_host.hasOtherNames = m_host.hasOtherNames || m_isFromLibreOffice;
                break;
            default: keepNamed(c, child, "page");
            }
        }
        keepOtherParts(c, kKnownParts);
    });
    reserveMissingTargets(page);
    if (isTakingIn() && !macrosOf(page).isEmpty()) {
        markArrival(page);
        m_host.hasOtherNames = true;
    }
    // Comes after the loop, because it compares the colour mapping that the loop has set.
    readThemeOverride(related(part, "themeOverride"), page);
    return reader.failed() ? E_FAIL : S_OK;
}

/// Spelling and fonts ask for the language of each run; files of other programs often have none.
static void applyScriptLanguages(AbstractModel *model)
{
    // Goes through the whole tree below the model; whatever isn't a text frame is only passed
    // through.
    const auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(model);
    if (auto *text = frame ? dynamic_cast<IKVynTextBox *>(frame->textstream()) : nullptr)
        text->applyScriptLanguages();
    for (AbstractModel *child : model->children())
        applyScriptLanguages(child);
}

void DeckReader::readPageShapes(dml::ReadContext &c, VynShapeTree *tree)
{
    // readShapesOnto may hand over a tree that has shapes already. Only those added from this
    // index on are marked.
    const int before = tree->childCount();
    m_host.placeholders = 0;
    dml::readShapes(c, tree);
    // markKeptMacros stands first in the expression, as it must run for each shape even when the
    // flag is already set.
    const auto mark = [this](AbstractShape *shape) { m_host.hasOtherNames = markKeptMacros(shape, m_host.macrosAlong) || m_host.hasOtherNames; };
    for (int i = before; isTakingIn() && i < tree->childCount(); ++i) {
        mark(tree->childAt(i));
        visitShapes(dynamic_cast<drawing::GroupShape *>(tree->childAt(i)), mark);
    }
}

void DeckReader::readPageControls(dml::ReadContext &c, VynShapeTree *tree)
{
    // As with shapes, what stood in the tree before isn't marked. Controls of pages taken in get
    // other names, so hasOtherNames is set for them and the page gets no origin.
    const int before = tree->childCount();
    readControls(c, tree);
    m_host.hasOtherNames = m_host.hasOtherNames || isTakingIn();
    for (int i = before; isTakingIn() && i < tree->childCount(); ++i)
        markGuestControl(tree->childAt(i), m_host.macrosAlong);
    orderControls(tree, before);
}

/// They belong to notes. Nobody sees their words on designs of slides here, but other programs put them on each slide.
static bool emptyNotesPlaces(ISlideBase *design)
{
    bool hadWords = false;
    for (const PlaceholderType type : { PlaceholderHeader, PlaceholderSlideImage }) {
        for (VynIndividualShape *place : placeholdersOf(design, type)) {
            KTextStreamBase *text = place->textFrame() && place->textFrame()->hasText() ? textOf(place) : nullptr;
            // The last character closes the text and stays: of 11 characters 10 are deleted. A
            // place without words has a null text and a length of zero, so the call below is
            // skipped.
            const TxBeanGCPRange words { 0, text ? text->GetLength() - 1 : 0 };
            // The deletion stands before the "or", so that each place is emptied and not just the
            // first one with words.
            hadWords = (words.length && SUCCEEDED(text->DeleteText(&words, 1, 0, 0))) || hadWords;
        }
    }
    return hadWords;
}

void DeckReader::readSlideData(dml::ReadContext &c, ISlideBase *page)
{
    if (c.xml.has("name"_x))
        page->setName(wstr(c.xml.string("name"_x)));
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "bg"_x: readBackground(c, page); break;
        case "spTree"_x:
            readPageShapes(c, page->getShapeTree());
            // Holds for masters and layouts of slides; masters of notes and handouts keep their
            // words, which belong there.
            if (isOfSlides(page) && page->isMasterKind() && emptyNotesPlaces(page))
                m_host.hasOtherNames = true; // the part says otherwise
            // On masters a run's format is that of its level.
            if (page->getCategory() == CategorySlide || page->getCategory() == CategoryNotesPage)
                applyScriptLanguages(page->getShapeTree());
            break;
        case "controls"_x: readPageControls(c, page->getShapeTree()); break;
        case "custDataLst"_x:
            readCustomData(c, "cSld/custDataLst", [page] {
                tv_stdptr<IKTags> tags;
                // Tags are asked for only on slides and masters; for other kinds of pages the
                // answer is null.
                if (page->getCategory() == CategorySlide)
                    static_cast<ISlide *>(page)->getTags(tags.put(), true);
                else if (page->getCategory() == CategoryMaster)
                    static_cast<IMaster *>(page)->getTags(tags.put(), true);
                return tags.get();
            });
            break;
        default: keepNamed(c, child, "cSld");
        }
    }
}

/// Points. Pages may come from a file whose slides have another size than those here.
QSizeF DeckReader::sourceSize(ISlideBase *page) const
{
    // Taken from the main part and not from the presentation, as the two may differ. 9144000 by
    // 6858000 EMU give 720 by 540 points; if the part states no size, that of the page here is
    // used.
    xml::Reader reader(markupOf(m_main));
    if (reader.readRoot()) {
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == (isOfSlides(page) ? "sldSz"_x : "notesSz"_x))
                return QSizeF(reader.number("cx"_x), reader.number("cy"_x)) / EmuPerPoint;
        }
    }
    return pageSize(page) / TwipsPerPoint;
}

void DeckReader::readBackground(dml::ReadContext &c, ISlideBase *page)
{
    VynBackground *background = page->getBackground(1);
    keepAttributes(c, "bg", { "bwMode" });
    for (xml::Children child(c.xml); background && child.next();) {
        if (c.xml.name() == "bgPr"_x) {
            background->setShadeToTitle(c.xml.boolean("shadeToTitle"_x));
            // Set for readShapeLook alone and emptied right after it, or whatever is read later
            // would still carry this area.
            c.area = "bg/";
            const dml::ShapeLook look = dml::readShapeLook(c);
            c.area = "";
            const bool isTiled = look.fill.type() == FillPicture && !look.fill.isStretched();
            // Only a tiled picture depends on the size of the page, so the main part is parsed
            // again just for such a fill.
            background->setFill(isTiled ? fromMiddleTile(look.fill, sourceSize(page)) : look.fill);
            if (!look.effects.isNull())
                background->setEffects(look.effects);
        } else if (c.xml.name() == "bgRef"_x) {
            // A background of this kind has no fill of its own, just a number for the theme's
            // styles and a colour, so it is set as a style and not as a fill.
            const unsigned index = unsigned(c.xml.integer("idx"_x));
            ShapeStyle style;
            style.setFillReference(StyleMatrixReference(index, dml::readColorInside(c)));
            background->setStyle(style);
        }
    }
}

/// Of masters, and of slides that exchange the colours of their master.
void DeckReader::readThemeOverride(const QString &part, ISlideBase *page)
{
    xml::Reader reader(markupOf(part));
    if (!reader.readRoot())
        return;
    dml::ReadContext c = context(reader, part);
    auto theme = dml::readThemeSchemes(c);
    addThemeFonts(theme.get(), m_fonts.get());
    page->setThemeOverride(theme.release());
    // Such pages always state a mapping; one like that above them isn't meant as their own.
    ISlideBase *above = page->getFollowedSlide();
    // Where both mappings are equal the page's own is removed, and the page follows the one above
    // it again. A different one stays.
    const SchemeColorMapping *own = page->getSchemeColorMapping(), *usual = above ? above->getEffectiveSchemeColorMapping() : nullptr;
    if (own && usual && *own == *usual)
        page->setSchemeColorMapping(nullptr);
}

void DeckReader::readTextStyles(dml::ReadContext &c, ISlideBase *page)
{
    // Pages whose link holds no shape styles are passed over. A master of notes states one list
    // for its text, while one of slides has three, each read into its own sheet.
    auto *styles = dynamic_cast<KTextInShapeStyles *>(page->getMasterDataLink());
    if (!styles)
        return;
    if (c.xml.name() == "notesStyle"_x) {
        dml::readListStyle(c, styles->ensureSheet(TextTypeNotes));
        return;
    }
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "titleStyle"_x: dml::readListStyle(c, styles->ensureSheet(TextTypeTitle)); break;
        case "bodyStyle"_x: dml::readListStyle(c, styles->ensureSheet(TextTypeBody)); break;
        case "otherStyle"_x: dml::readListStyle(c, styles->ensureSheet(TextTypeOther)); break;
        default: dml::keepElement(c, "txStyles/extLst");
        }
    }
}

void DeckReader::readModifyPassword(const xml::Reader &xml)
{
    PasswordVerifier verifier;
    // There are two spellings: hashData, saltData and spinCount with a numbered algorithm, and
    // hashValue, saltValue and spinValue with a named one. A name wins over the number. The table
    // is asked only while the name is empty, so the first match stays, and a number that it
    // doesn't have leaves the name empty.
    verifier.algorithm = xml.string("algorithmName"_x);
    for (const auto &[number, name] : kHashAlgorithms) {
        if (verifier.algorithm.isEmpty() && xml.integer("cryptAlgorithmSid"_x) == number)
            verifier.algorithm = QLatin1String(name);
    }
    const bool isOld = xml.has("hashData"_x);
    verifier.hash = QByteArray::fromBase64(xml.string(isOld ? "hashData"_x : "hashValue"_x).toLatin1());
    verifier.salt = QByteArray::fromBase64(xml.string(isOld ? "saltData"_x : "saltValue"_x).toLatin1());
    verifier.spins = xml.integer(xml.has("spinCount"_x) ? "spinCount"_x : "spinValue"_x);
    if (const auto passwords = passwordsOf(m_presentation))
        passwords->setModifyVerifier(verifier);
}

void DeckReader::readHeaderFooter(dml::ReadContext &c, ISlideBase *page)
{
    tv_stdptr<DKHeaderFooter> record;
    if (FAILED(page->getHeaderFooterRecord(record.put(), true)) || !record)
        return;
    // A flag that isn't stated means yes: a record with only dt="0" hides the date and leaves
    // number, header and footer on.
    record->SetSlideNumberFlag(c.xml.boolean("sldNum"_x, true));
    record->SetHeaderFlag(c.xml.boolean("hdr"_x, true));
    record->SetFooterFlag(c.xml.boolean("ftr"_x, true));
    record->SetDateFlag(c.xml.boolean("dt"_x, true));
}

// --- Into documents that people work on

DeckReader::Contents DeckReader::contents() const
{
    // Only looks at the parts and changes nothing in the presentation. Layouts need a second pass,
    // as each master lists its own; a master that can't be read stays in the list without layouts.
    // The sizes are in EMU, unlike those of sourceSize, which are points.
    Contents found;
    xml::Reader reader(markupOf(m_main));
    if (!reader.readRoot())
        return found;
    for (xml::Children child(reader); child.next();) {
        switch (reader.name()) {
        case "sldMasterIdLst"_x:
            eachPart(reader, m_main, [&](const QString &part, unsigned) { found.designs.push_back({ part, {} }); });
            break;
        case "sldIdLst"_x:
            eachPart(reader, m_main, [&](const QString &part, unsigned) { found.slides.append(part); });
            break;
        case "sldSz"_x: found.slideSize = QSize(int(reader.integer("cx"_x)), int(reader.integer("cy"_x))); break;
        case "notesSz"_x: found.notesSize = QSize(int(reader.integer("cx"_x)), int(reader.integer("cy"_x))); break;
        }
    }
    for (Design &design : found.designs) {
        xml::Reader master(markupOf(design.part));
        if (!master.readRoot())
            continue;
        for (xml::Children child(master); child.next();) {
            if (master.name() == "sldLayoutIdLst"_x)
                eachPart(master, design.part, [&](const QString &part, unsigned) { design.layouts.append(part); });
        }
    }
    return found;
}

// Fills a slide that exists already and keeps the layout it has. No origin is set for the slide
// itself, though readNotes sets one for its notes. Authors are adopted first, since comments refer
// to them.
void DeckReader::readSlideInto(const QString &part, ISlide *slide)
{
    adoptAuthors();
    clearShapes(slide);
    readPage(markupOf(part), part, slide);
    turnConnectors(slide);
    readNotes(related(part, "notesSlide"), slide);
    readComments(part, slide);
    if (isTakingIn())
        showComingComments(slide);
}

// out must not be null here, though readMaster allows that, as the later steps work on what it
// holds. The theme comes before restoreLooks, which reads it. Layouts aren't read along; they come
// one at a time through readLayoutOf.
HRESULT DeckReader::readMasterWithTheme(const QString &part, int index, IMaster **out)
{
    const QByteArray markup = markupOf(part);
    const HRESULT result = readMaster(markup, part, index, out);
    if (SUCCEEDED(result)) {
        readTheme(markupOf(related(part, "theme")), related(part, "theme"), *out);
        if (mayLackLooks())
            restoreLooks(*out, markup);
        removeSparePlaces(*out);
    }
    return result;
}

HRESULT DeckReader::readLayoutOf(const QString &part, IMaster *master, int index, ISlideLayout **out)
{
    // Unlike in readDesign the layout isn't entered in m_layouts, so readSlide won't find it by
    // its part.
    return readLayout(markupOf(part), part, master, index, out);
}

// Adds shapes and controls to what the tree already has; name, background, colours and timing of
// the part are passed over. After damage the shapes read so far stay in the tree, though the
// answer is E_FAIL.
HRESULT DeckReader::readShapesOnto(const QString &part, VynShapeTree *tree)
{
    xml::Reader reader(markupOf(part));
    if (!reader.readRoot())
        return E_FAIL;
    dml::ReadContext c = context(reader, part);
    // This way doesn't go through readPage, so the macro names left by the page read last must be
    // cleared here.
    m_host.macrosAlong.clear();
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "cSld"_x)
            continue;
        for (xml::Children data(reader); data.next();) {
            if (reader.name() == "spTree"_x)
                readPageShapes(c, tree);
            else if (reader.name() == "controls"_x)
                readPageControls(c, tree);
        }
    }
    return reader.failed() ? E_FAIL : S_OK;
}

}
