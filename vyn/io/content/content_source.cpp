/*
 * Turns a presentation into a stream of nested elements, attributes and values for a content
 * handler, cut into steps so that the caller can spread the work over several calls. The
 * constructor queues the steps, and tell runs them until its time is up or none is left. Settings
 * go first, then the pages, then the lists of fonts, pictures, media and links. That order
 * matters: telling pages can add entries to the shared environment, and elements name such entries
 * by their place in a list. The helpers either write elements themselves or fill an attribute list
 * that their caller sends.
 */
#include "vyn/io/content/content_source.h"

#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/theme.h"
#include "core/markup/document_passwords.h"
#include "core/runtime/document_properties.h"
#include "core/store/raw_parts.h"
#include "core/text/embedded_fonts.h"
#include "core/text/font_table.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/export_client.h"
#include "vyn/io/content/page_source.h"
#include "vyn/io/content/shown_view.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/model/text/embedded_font_collector.h"
#include "vyn/view/guides/guide_lines.h"

#include <QElapsedTimer>

#include <utility>

using namespace drawing;
using zbase::tv_stdptr;

namespace {

// ---- What belongs to the document ----

void writeProperties(KContentWriter &out, KPresentation *presentation)
{
    out.start(content::Properties);
    const bool isNameless = staysNameless(presentation->getRecord()->rawParts());
    for (const int kind : { BuiltinProperties, CustomProperties }) {
        IKDocumentProperties *properties = presentation->documentProperties(kind);
        // A missing property set ends the loop at once, so it needs no check of its own.
        for (int i = 0; properties && i < properties->GetCount(); ++i) {
            zbase::tv_bstr name;
            KVariant value;
            if (FAILED(properties->GetName(i, name.put())) || FAILED(properties->GetValue(i, value.put())) || value.vt == VT_EMPTY)
                continue;
            // The filter covers built-in properties alone; a custom property goes out even if it
            // has the name of a personal one.
            if (isNameless && kind == BuiltinProperties && isPersonalProperty(name.toQString()))
                continue;
            KAttributes list;
            list.addInt(content::PropertySet, kind).addString(content::Name, name.toQString()).addVariant(content::PropertyValue, value);
            out.element(content::Property, list);
        }
    }
    // The preview comes from a third set and counts only when it is held as an object
    // (VT_UNKNOWN). It goes out as a further Property element, told apart by its PropertySet.
    if (const KVariant preview = documentProperty(presentation->documentProperties(FurtherProperties), PropThumbnail); preview.vt == VT_UNKNOWN) {
        KAttributes list;
        list.addInt(content::PropertySet, FurtherProperties).addVariant(content::PropertyValue, preview);
        out.element(content::Property, list);
    }
    out.end();
}

void writeModifyLock(KContentWriter &out, KPresentation *presentation)
{
    // Without a password to modify there is no ModifyLock element at all, rather than one with
    // empty values.
    const auto passwords = passwordsOf(presentation);
    if (!passwords || !passwords->hasModifyPassword())
        return;
    const PasswordVerifier &known = passwords->modifyVerifier();
    KAttributes list;
    list.addString(content::LockAlgorithm, known.algorithm).addInt(content::LockSpins, int(known.spins));
    // Salt and hash are raw bytes, so they travel as base 64, whose characters all fit Latin-1.
    list.addString(content::LockSalt, QString::fromLatin1(known.salt.toBase64())).addString(content::LockHash, QString::fromLatin1(known.hash.toBase64()));
    out.element(content::ModifyLock, list);
}

void writePageSetup(KContentWriter &out, KPresentation *presentation)
{
    IPageSetup *setup = presentation->pageSetup();
    // These starting values stand if a getter doesn't fill them in: results aren't checked here,
    // and a notes size left at 0 is dropped below.
    float width = 0, height = 0, notesWidth = 0, notesHeight = 0;
    int first = 1;
    setup->getSlideWidth(&width);
    setup->getSlideHeight(&height);
    setup->getNotesWidth(&notesWidth);
    setup->getNotesHeight(&notesHeight);
    setup->getFirstSlideNumber(&first);
    KAttributes list;
    // The casts cut off fractions of a twip: 14400.6 becomes 14400.
    list.addInt(content::Width, int(width)).addInt(content::Height, int(height)).addInt(content::FirstSlideNumber, first);
    // The notes size goes out as a pair or not at all.
    if (notesWidth > 0 && notesHeight > 0)
        list.addInt(content::NotesWidth, int(notesWidth)).addInt(content::NotesHeight, int(notesHeight));
    int kind = 0;
    setup->getSlideSizeKind(&kind);
    // The model says whether title slides show footers, the attribute whether they hide them,
    // hence the negation.
    list.addInt(content::Kind, kind).addBool(content::HidesTitleFooters, !presentation->headerFooterOnTitleSlide());
    const zav::RawParts::Part *direction = presentation->getRecord()->rawParts().find(QStringLiteral("attributes/presentation"), QStringLiteral("rtl"));
    // Here the raw text of the attribute is judged: a missing one means left to right, "0" and
    // "false" do too, and other text such as "1" means right to left.
    list.addBool(content::RightToLeft, direction && direction->bytes->read() != "0" && direction->bytes->read() != "false");
    out.element(content::PageSetup, list);
}

void writePrintOptions(KContentWriter &out, KPresentation *presentation)
{
    tv_stdptr<IPrintOption> options;
    if (FAILED(presentation->getPrintOptions(options.put())) || !options)
        return;
    // Takes a getter as a member pointer, so that one lambda serves all options. A getter that
    // fails without setting its number yields 0.
    const auto value = [&options](HRESULT (IPrintOption::*get)(int *)) {
        int number = 0;
        (options.get()->*get)(&number);
        return number;
    };
    const int what = value(&IPrintOption::getOutputType), colors = value(&IPrintOption::getPrintColorType);
    KAttributes list;
    // Kinds beyond PrintSlides pass unchanged up to LastOutputType; slides themselves and numbers
    // out of range become 0.
    list.addInt(content::PrintWhat, what > IPrintOption::PrintSlides && what <= IPrintOption::LastOutputType ? what : 0);
    // The two scales run in opposite directions: 1 becomes 2 (all colours), 2 becomes 1 (grey) and
    // 3 becomes 0 (black and white). A number outside 1 to 3 is told as 2.
    list.addInt(content::PrintColors, colors >= 1 && colors <= 3 ? 3 - colors : 2);
    list.addBool(content::PrintHidden, value(&IPrintOption::getPrintHidden)).addBool(content::PrintFits, value(&IPrintOption::getFitToPage));
    out.element(content::PrintOptions, list.addBool(content::PrintFrames, value(&IPrintOption::getFrameSlides)));
}

void writeViewSettings(KContentWriter &out, KPresentation *presentation)
{
    float width = 0, height = 0, grid = 0;
    presentation->pageSetup()->getSlideWidth(&width);
    presentation->pageSetup()->getSlideHeight(&height);
    KAttributes list;
    // The model measures the grid in twips, the attribute in EMU, 635 to a twip: 120 twips become
    // 76200. An unset or zero distance is left out.
    if (SUCCEEDED(presentation->getGridDistance(&grid)) && grid > 0)
        list.addInt(content::GridDistance, qRound(double(grid) * EmuPerTwip));
    list.addBool(content::SnapsToGrid, presentation->getDataFlag(DKPresentationData::SnapsToGrid));
    // A negative type means that no view is known, and then neither attribute is written. A
    // negative zoom becomes 0, which stands for fitting the window.
    if (const ShownView shown = shownViewOf(presentation); shown.type >= 0)
        list.addInt(content::ShownType, shown.type).addInt(content::ShownZoom, qMax(0, shown.zoom));
    list.addBool(content::ShowsComments, presentation->getDataFlag(DKPresentationData::ShowsComments));
    for (const KGuideLine &guide : KVynGuideLines::of(presentation)->guides()) {
        KAttributes *entry = out.appendNewAttributes();
        // A guide's position is worked out from the slide size, which is why width and height are
        // fetched above.
        entry->addBool(content::GuideIsUpright, guide.vertical).addInt(content::GuidePosition, qRound(guide.at({ double(width), double(height) })));
        list.addPointer(content::Guide, entry);
    }
    out.element(content::ViewSettings, list);
}

void writeCustomShows(KContentWriter &out, ISlideShowSettings *settings, KAttributes &list)
{
    // Adds to the caller's list instead of writing an element, so it has to run before that list
    // is sent. Without shows the list stays as it was.
    tv_stdptr<INamedSlideShows> shows;
    int count = 0;
    if (FAILED(settings->GetNamedSlideShows(shows.put())) || !shows || FAILED(shows->GetCount(&count)) || !count)
        return;
    // Nested lists come from the writer instead of the stack, since the outer list holds them by
    // pointer and is sent after this function has returned.
    KAttributes *all = out.appendNewAttributes();
    for (int i = 0; i < count; ++i) {
        tv_stdptr<INamedSlideShow> show;
        const WCHAR *name = nullptr;
        int slides = 0;
        if (FAILED(shows->GetItem(i, show.put())) || FAILED(show->GetName(&name)))
            continue;
        KAttributes *entry = out.appendNewAttributes();
        entry->addString(content::Name, toQString(name));
        show->GetCount(&slides);
        for (int n = 0; n < slides; ++n) {
            int id = 0;
            // The mask keeps just the slide number part of the id. A slide whose id can't be read
            // is left out, and the others keep their order.
            if (SUCCEEDED(show->GetSlideId(n, &id)))
                entry->addInt(content::ShowSlide, id & int(SlideNumberMask));
        }
        all->addPointer(content::CustomShow, entry);
    }
    list.addPointer(content::CustomShows, all);
}

void writeSlideShowSettings(KContentWriter &out, const KVynExportEnv &env)
{
    tv_stdptr<ISlideShowSettings> settings;
    if (FAILED(env.presentation()->getSlideShowSettings(settings.put())) || !settings)
        return;
    KAttributes list;
    // A setting that can't be read is omitted, so the receiver can tell it from one that is 0.
    const auto add = [&](uint32_t id, HRESULT (ISlideShowSettings::*get)(int *)) {
        int value = 0;
        if (SUCCEEDED((settings.get()->*get)(&value)))
            list.addInt(id, value);
    };
    add(content::ShowLoops, &ISlideShowSettings::GetLoopUntilStopped);
    add(content::ShowWithoutNarration, &ISlideShowSettings::GetShowWithoutNarration);
    add(content::ShowWithAnimation, &ISlideShowSettings::GetShowWithAnimation);
    add(content::ShowType, &ISlideShowSettings::GetShowType);
    add(content::AdvanceMode, &ISlideShowSettings::GetAdvanceMode);
    add(content::RangeKind, &ISlideShowSettings::GetRangeType);
    add(content::ShowRestart, &ISlideShowSettings::GetRestartTime);
    add(content::ShowScrollBar, &ISlideShowSettings::GetShowScrollbar);
    add(content::RangeFirst, &ISlideShowSettings::GetStartSlide);
    add(content::RangeLast, &ISlideShowSettings::GetEndSlide);
    Color pen;
    // A scheme colour needs the environment's colours to become a plain one; tellSettings has set
    // the first master for that beforehand.
    if (SUCCEEDED(settings->GetPointerColor(&pen)) && !pen.isEmpty())
        list.addInt(content::PenColor, int32_t(ColorConverter::convert(pen, env.colors())));
    const WCHAR *name = nullptr;
    if (SUCCEEDED(settings->GetSlideShowName(&name)) && name)
        list.addString(content::Name, toQString(name));
    writeCustomShows(out, settings.get(), list);
    out.element(content::ShowSettings, list);
}

void writeSections(KContentWriter &out, KPresentation *presentation, KAttributes &list)
{
    // Works like writeCustomShows: the sections become a nested attribute of the caller's list,
    // and nothing is added when there are none.
    tv_stdptr<ISections> sections;
    if (FAILED(presentation->getSections(sections.put())) || !sections || !sections->getCount())
        return;
    KAttributes *all = out.appendNewAttributes();
    for (int i = 0; i < sections->getCount(); ++i) {
        ISection *section = sections->getSection(i);
        KAttributes *entry = out.appendNewAttributes();
        entry->addString(content::Name, toQString(section->getName())).addString(content::SectionId, toQString(section->getIdentifier()));
        for (int n = 0; n < section->getSlideCount(); ++n)
            entry->addInt(content::ShowSlide, section->getSlideAt(n));
        all->addPointer(content::Section, entry);
    }
    list.addPointer(content::Sections, all);
}

void writeDefaultShape(KContentWriter &out, KVynExportEnv &env)
{
    IThemeAgent *const theme = env.theme();
    // With no theme there is no look either, so the return below also guards the uses of theme
    // further down.
    const ThemeDefObject *const look = theme ? theme->getThemePart(ThemeDefObject::Shape) : nullptr;
    if (!look)
        return;
    const StyleMatrixReference fillReference = look->style().fillReference(), lineReference = look->style().lineReference();
    // The shape's own fill comes first, with the theme's fill behind it that the style reference
    // names by index. In that theme fill the placeholder colour is replaced by the colour of the
    // reference. The line works the same way.
    const FillFetcher fill(env.colors(), look->fill(), FillFetcher(env.colors().withPhColor(fillReference.color()), theme->fillAt(int(fillReference.index()))));
    const OutlineFetcher line(env.colors(), look->outline(), OutlineFetcher(env.colors().withPhColor(lineReference.color()), theme->lineAt(int(lineReference.index()))));
    // Without a fill the whole element is dropped, even if there is a line.
    if (fill.isNull())
        return;
    KAttributes list;
    KAttributes *formats = out.appendNewAttributes();
    addFormats(env, out, fill, line, { look->effects(), env.colors() }, *formats);
    out.element(content::DefaultShape, list.addPointer(content::Formats, formats));
}

void writeTextSettings(KContentWriter &out, KVynExportEnv &env)
{
    KAttributes usual;
    out.element(content::DefaultStyles, usual.addInt(content::Language, usualLanguage(env)));
    KPresentation *const presentation = env.presentation();
    const QString before = toQString(presentation->getNoBreakBefore()), after = toQString(presentation->getNoBreakAfter());
    KAttributes list;
    // One non-empty string is enough to send both, so either attribute may be empty.
    if (!before.isEmpty() || !after.isEmpty())
        out.element(content::LineBreaks, list.addString(content::NoBreakBefore, before).addString(content::NoBreakAfter, after));
}

// ---- What pages refer to ----

/// Behind the pages, whose texts may have added some.
void writeFontList(KContentWriter &out, IKFontTable *fonts)
{
    out.start(content::Fonts);
    for (int i = 0; i < fonts->Count(); ++i) {
        TxFontFamilyName family;
        // Index is the place in the table, so a font that can't be read leaves a gap and doesn't
        // shift the numbers that texts use.
        if (FAILED(fonts->GetAt(i, &family)))
            continue;
        KAttributes list;
        list.addInt(content::Index, i).addString(content::Name, family.name()).addInt(content::FontCharSet, family.charSet);
        out.element(content::Font, list.addInt(content::FontPitch, family.pitchAndFamily));
    }
    out.end();
}

/// What the presentation brings along for machines without them.
void writeEmbeddedFonts(KContentWriter &out, KPresentation *presentation)
{
    if (!presentation->embedFonts())
        return;
    constexpr int Cuts = 4, Bold = 1, Italic = 2;
    const bool onlyUsed = presentation->embedUsedCharactersOnly();
    tv_stdptr<IKFontTable> table;
    presentation->getFontTable(table.put());
    // Held for its lifetime: it isn't named again, but stays until the function returns and so
    // spans the save calls below.
    const TxEmbeddedFonts::Use brought(KFontTable::broughtTo(table.get()));
    KVynEmbedFontExp fonts(presentation);
    // Has to run before UsedFonts is walked below.
    fonts.CachUsedFonts();
    out.start(content::EmbeddedFonts);
    KAttributes all;
    out.attributes(all.addBool(content::OnlyUsedCharacters, onlyUsed));
    for (const auto &[font, characters] : fonts.UsedFonts()) {
        // The cut is a pair of bits: 0 is regular, 1 bold, 2 italic, 3 both, just as FontCut
        // counts them. Once the writer has failed, this loop ends at once for the remaining fonts
        // too.
        for (int cut = 0; cut < Cuts && out.isOk(); ++cut) {
            // Characters are listed when the presentation embeds used ones only, and also for a
            // font that isLender picks out, whatever that setting says.
            const QByteArray data = TxEmbeddedFonts::save(fonts.fontName(font), cut & Bold, cut & Italic, onlyUsed || fonts.isLender(font) ? fonts.GetSubSetStr(font) : QString());
            KAttributes list;
            // A cut without data is skipped; the other cuts of the font still go out.
            if (!data.isEmpty())
                out.element(content::EmbeddedFont, list.addInt(content::Index, font).addInt(content::FontCut, cut).addBytes(content::Bytes, data));
        }
    }
    out.end();
}

// Writes a list of COM objects, each with its place as Index, because elements elsewhere name it
// by that number. An empty list leaves no element behind.
template <class List> void writeObjects(KContentWriter &out, uint32_t list, uint32_t entry, const List &objects)
{
    if (objects.empty())
        return;
    out.start(list);
    for (size_t i = 0; i < objects.size(); ++i) {
        out.start(entry);
        KAttributes number;
        out.attributes(number.addInt(content::Index, int(i)));
        // The cast picks the plain IUnknown base, so one template serves pictures, media and
        // bullets alike.
        out.value(KVariant(static_cast<IUnknown *>(objects[i].get())));
        out.end();
    }
    out.end();
}

void writeHyperlinks(KContentWriter &out, const KVynExportEnv &env)
{
    out.start(content::Hyperlinks);
    for (size_t i = 0; i < env.hyperlinks().size(); ++i) {
        IKHyperlink *link = env.hyperlinks()[i].get();
        KAttributes list;
        QString address = toQString(link->GetAddress()), place = toQString(link->GetSubAddress());
        // A link inside the presentation has no address, and its place begins with a slide number:
        // "4,Summary" gives 4. Text that is no number gives 0, as does a link with an address, and
        // such links keep their place unchanged.
        const int number = address.isEmpty() ? place.section(QLatin1Char(','), 0, 0).toInt() : 0;
        ISlide *slide = number > 0 ? slideOfNumber(env.presentation(), number) : nullptr;
        if (number > 0 && !slide) { // others take it for the first slide
            // The slide isn't there, so the place is cleared and the link gets an address made
            // from the slide's mark instead. Without a mark it keeps neither.
            const SlideMark awaited = markOfPlace(env.presentation(), place);
            address = awaited.mark.isEmpty() ? QString() : awaitedAddress(awaited);
            place.clear();
        } else if (slide) { // others know slides by their titles
            place = placeNow(env.presentation(), place);
        }
        list.addInt(content::Index, int(i)).addString(content::LinkAddress, address);
        list.addString(content::LinkPlace, place).addString(content::LinkText, toQString(link->GetTextToDisplay()));
        // Even a link left without a target is written, so that the Index of those behind it still
        // fits.
        out.element(content::Hyperlink, list.addString(content::LinkTip, toQString(link->GetScreenTip())));
    }
    out.end();
}

}

// What has to survive between calls of tell. The order of the members counts: pages is built from
// references to env, out and steps, so these must stand before it. The handler is held by a smart
// pointer, the presentation by a plain one, so the presentation must outlive the teller.
struct PresentationTeller::State {
    State(KPresentation *presentation, IKContentHandler *handler, IBreakIO *work)
        : presentation(presentation)
        , handler(handler)
        , env(presentation)
        , out(handler, work)
    {
    }
    void tellSettings();
    void tellWhatPagesReferTo();

    KPresentation *const presentation;
    const tv_stdptr<IKContentHandler> handler;
    KVynExportEnv env;
    KContentWriter out;
    TellingSteps steps;
    KPageSource pages { env, out, steps };
    KeptSlideMarks::Marks marks;
    // S_FALSE means that the telling isn't finished; tell replaces it with the final outcome.
    HRESULT result = S_FALSE;
};

void PresentationTeller::State::tellSettings()
{
    env.setCurrentSlide(presentation->designs()->masterItem(0)); // whose colours and fonts the settings have
    writeProperties(out, presentation);
    out.start(content::DocumentPart);
    // Collects tags and sections, which belong to DocumentPart itself. Both must be in before the
    // list is sent, and it is sent ahead of the child elements.
    KAttributes own;
    tv_stdptr<IKTags> tags;
    presentation->getTags(tags.put(), false);
    writeTags(out, tags.get(), own);
    writeSections(out, presentation, own);
    out.attributes(own);
    writeModifyLock(out, presentation);
    writePageSetup(out, presentation);
    writePrintOptions(out, presentation);
    writeSlideShowSettings(out, env);
    writeViewSettings(out, presentation);
    writeTextSettings(out, env);
    writeDefaultShape(out, env);
    writeMacros(out, presentation->getRecord()->rawParts());
    if (ISlideBase *master = presentation->designs()->masterItem(0))
        writePiece(out, content::KeptTextStyles, master, PresentationPiece::DefaultText);
    // Both elements are written even if their master is missing, then without attributes.
    for (const auto &[tag, master] : { std::pair<uint32_t, ISlideBase *> { content::SlideHeaderFooter, presentation->designs()->masterItem(0) },
             { content::NotesHeaderFooter, presentation->notesMaster() } }) {
        KAttributes list;
        if (master)
            headerFooterAttributes(master, list);
        out.element(tag, list);
    }
    writeTextStyles(out, flatTextStyles(env, nullptr));
    out.end();
}

void PresentationTeller::State::tellWhatPagesReferTo()
{
    // This step is queued behind the pages, because the lists below are read from the environment
    // that the pages fill.
    writeFontList(out, env.fonts());
    writeEmbeddedFonts(out, presentation);
    // The table styles are fetched by way of the first slide, so a presentation without slides has
    // none written.
    if (ISlide *first = presentation->slides()->item(0))
        writePiece(out, content::TableStyles, first, PresentationPiece::TableStyles);
    out.start(content::Media);
    writeObjects(out, content::Pictures, content::Picture, env.pictures());
    writeObjects(out, content::MediaList, content::Medium, env.media());
    writeObjects(out, content::PictureBullets, content::PictureBullet, env.picBullets());
    writeHyperlinks(out, env);
    // These are bare byte sources, so each is wrapped in a picture atom to suit writeObjects. The
    // order stays the same, as kept shapes name them by place.
    std::vector<drawing::BlipAtomPtr> apart;
    for (const zbase::ByteSourcePtr &bytes : env.mediaApart())
        apart.push_back(drawing::createBlipAtom(BlipOther, bytes));
    writeObjects(out, content::MediaApart, content::Picture, apart);
    out.end();
}

PresentationTeller::PresentationTeller(KPresentation *presentation, IKContentHandler *handler, IBreakIO *work)
    : m_state(std::make_unique<State>(presentation, handler, work))
{
    // The steps capture this plain pointer. It stays valid because m_state is never replaced and
    // State owns the steps.
    State *const all = m_state.get();
    const auto start = [all](uint32_t tag) { return [all, tag] { all->out.start(tag); }; };
    const auto end = [all] { all->out.end(); };
    // Nothing is told yet, only queued. Starts and ends must pair up: the first end closes
    // SlidesPart, the last one Document, so what pages refer to lands inside Document but behind
    // SlidesPart.
    all->steps.add(start(content::Document));
    all->steps.add([all] { all->tellSettings(); });
    all->steps.add(start(content::SlidesPart));
    all->pages.addSteps();
    all->steps.add(end);
    all->steps.add([all] { all->tellWhatPagesReferTo(); });
    all->steps.add(end);
}

// Defined here because the header only declares State, and unique_ptr needs the full type to
// delete it.
PresentationTeller::~PresentationTeller() = default;

// Runs steps for a slice of time and returns S_FALSE while work may remain. S_FALSE passes
// SUCCEEDED, so callers have to compare with it directly to know whether to call again.
HRESULT PresentationTeller::tell(double seconds)
{
    State &all = *m_state;
    // Made afresh for each call, but over the same Marks in State, so it is in force just while
    // steps run.
    const KeptSlideMarks marks(&all.marks);
    QElapsedTimer time;
    time.start();
    // The exchange lets StartDocument through on the first call only, however many slices follow.
    if (all.result == S_FALSE && !std::exchange(m_hasBegun, true)) {
        const HRESULT begun = all.handler->StartDocument(0);
        if (FAILED(begun))
            return all.result = begun;
    }
    while (all.out.isOk() && all.steps.next()) {
        // The clock is read after a step, so even tell(0) makes progress, and one long step can
        // overrun: with 0.05 the loop stops after the first step that ends at 50 ms or later. If
        // that was the last step, the next call does the closing.
        if (time.elapsed() >= seconds * 1000)
            return S_FALSE;
    }
    if (all.result == S_FALSE) {
        // After a failure the loop stops with elements still open, as their end steps never ran;
        // this closes them before the document ends.
        all.out.endAll();
        const HRESULT ended = all.handler->EndDocument(!all.out.isOk());
        // An error of the writer outranks what EndDocument returns, since it came first. The
        // outcome is stored, and later calls return it.
        all.result = all.out.isOk() ? ended : all.out.result();
    }
    return all.result;
}
