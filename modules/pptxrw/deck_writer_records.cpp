// Comments, sections, custom shows, sizes and the settings of the slide show.
#include "modules/pptxrw/deck_writer.h"

#include "core/base/found_out.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/color.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/mru_colors.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/maths/math_settings.h"
#include "core/text/embedded_fonts.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "modules/pptxrw/document_parts.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/view_settings.h"
#include "modules/pptxrw/words.h"
#include "vyn/model/document/signatures.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comment_numbers.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_sizes.h"
#include "vyn/model/text/embedded_font_collector.h"

#include <QBuffer>
#include <QDateTime>
#include <QSet>

#include <map>
#include <optional>

namespace pptxrw {

using namespace xml::literals;
using zbase::tv_stdptr;

constexpr int Twip = int(EmuPerTwip);

void DeckWriter::writeSizes(dml::WriteContext &c)
{
    IPageSetup *setup = m_presentation->pageSetup();
    const auto write = [&](const char *element, const char *kept, float width, float height) {
        // The model counts in twips; the file may have been more exact.
        const auto length = [&](const char *name, float twips) {
            // Keeps the file's number as long as it still means the same twips. With 635 EMU to a
            // twip, a kept 10691813 gives 16837, and if the model has 16837 too, the file's value
            // stays instead of 10691495. A changed size, or one with nothing kept, is worked out
            // from the twips.
            const int64_t exact = keptAttribute(c, kept, name).toLongLong();
            return exact / Twip == int64_t(twips) ? exact : int64_t(twips) * Twip;
        };
        c.xml.empty(element).attribute("cx", length("cx", width)).attribute("cy", length("cy", height));
        writeAttributes(c, kept, { "cx", "cy" });
    };
    float width = 0, height = 0;
    setup->getSlideWidth(&width);
    setup->getSlideHeight(&height);
    write("p:sldSz", "sldSz", width, height);
    int kind = 0;
    setup->getSlideSizeKind(&kind);
    // A custom size for which kindOfSize() finds some other kind does get its type written, since
    // the measures alone would suggest that kind.
    const bool isPlain = kind == CustomSize && kindOfSize({ width, height }) == CustomSize; // as readers understand it without a word
    // The attribute still goes to the sldSz that write() has just put out, so this has to come
    // before the notes size. Kinds outside the table, and those without a word in it, get no type.
    if (kind > 0 && kind < int(std::size(kSlideSizes)) && *kSlideSizes[kind] && !isPlain)
        c.xml.attribute("type", kSlideSizes[kind]);
    setup->getNotesWidth(&width);
    setup->getNotesHeight(&height);
    write("p:notesSz", "notesSz", width, height);
}

static const QString kFontType = QStringLiteral("application/x-fontdata");

/// Some are long, and each save asks for the same ones: they are made and packed once.
static zbase::ByteSourcePtr handedOn(const TxEmbeddedFonts::OfDocument &brought, const QString &name, const zbase::ByteSourcePtr &file)
{
    using ByName = std::map<QString, zbase::ByteSourcePtr>;
    // Sorted by source file, then by font name together with what installedFamily() answers for
    // it. When that answer changes, a new entry is made instead of an old result being reused.
    // Each thread has its own store, so no lock is needed.
    static thread_local zbase::FoundOut<ByName> known;
    ByName &made = known.of(file, [] { return ByName(); });
    const QString wanted = name + QLatin1Char('\n') + TxFonts::installedFamily(name);
    if (const auto found = made.find(wanted); found != made.end())
        return found->second;
    const QByteArray old = file->read(), data = brought.handedOn(name, old);
    // Unchanged data needs no packing: the source itself is handed on.
    if (data == old) // as each file that was saved here
        return made[wanted] = file;
    const QString part = QStringLiteral("font.fntdata");
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter packed(&buffer);
    packed.add(part, kFontType, data);
    // A package of one part in memory serves only to get the data in packed form. Empty data or a
    // failed packing is remembered as null, and the caller then leaves that cut out.
    const auto package = !data.isEmpty() && packed.finish() ? opc::Package::fromBytes(buffer.data()) : nullptr;
    return made[wanted] = package ? package->source(part) : nullptr;
}

/// What texts use, as far as this machine has it, and the other fonts of the file. Those of this machine are written anew, since the file may
/// lack characters that were typed later.
void DeckWriter::writeEmbeddedFonts(dml::WriteContext &c)
{
    // The index is made of two bits, 1 for bold and 2 for italic, so 3 is boldItalic. Both tables
    // and the loop over styles below rely on this order.
    static constexpr const char *cutNames[] = { "regular", "bold", "italic", "boldItalic" };
    static constexpr const char *cutElements[] = { "p:regular", "p:bold", "p:italic", "p:boldItalic" };
    tv_stdptr<IKFontTable> table;
    m_presentation->getFontTable(table.put());
    const auto brought = KFontTable::broughtTo(table.get()); // by a file, or with pages of another one
    const TxEmbeddedFonts::Use use(brought);
    bool isStarted = false;
    const auto write = [&](const QString &name, const std::map<int, zbase::ByteSourcePtr> &cuts, const xml::Reader *description) {
        if (cuts.empty())
            return;
        // The list is opened by the first font that has a cut, so a presentation without any gets
        // no empty list.
        if (!std::exchange(isStarted, true))
            c.xml.start("p:embeddedFontLst");
        c.xml.start("p:embeddedFont").empty("p:font").attribute("typeface", name);
        for (const char *attribute : { "panose", "pitchFamily", "charset" }) {
            if (description && description->has(xml::nameCode(attribute)))
                c.xml.attribute(attribute, description->string(xml::nameCode(attribute)));
        }
        for (const auto &[cut, data] : cuts) {
            const QString part = m_package.freeName(QStringLiteral("ppt/fonts/font%1.fntdata"));
            // Only fonts out of the file's list come with a description, and their sources go in
            // as they are; those saved from this machine are passed as plain bytes.
            description ? m_package.add(part, kFontType, data) : m_package.add(part, kFontType, data->read()); // those are packed already
            c.xml.empty(cutElements[cut]).attribute("r:id", c.relate("font", part));
        }
        c.xml.end();
    };

    KVynEmbedFontExp fonts(m_presentation);
    fonts.CachUsedFonts();
    // By name; where two fonts share one, the first stays. A name is struck off once cuts from the
    // file have been written for it, so what is left at the end has to come from this machine, and
    // no font is listed twice.
    std::map<QString, int> used;
    for (const auto &[font, characters] : fonts.UsedFonts())
        used.emplace(fonts.fontName(font), font);

    // Kept font files are owned by the list's own path, a `#` and their relationship id: an owner
    // that ends in `embeddedFontLst#rId7` is filed under `rId7`, which is what the cuts in the
    // list refer to.
    const QString list = QLatin1String(c.area) + QLatin1String("presentation/embeddedFontLst");
    std::map<QString, zbase::ByteSourcePtr> files; // by the ids in the list
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        if (part.owner.startsWith(list + QLatin1Char('#')))
            files.emplace(part.owner.mid(list.size() + 1), part.bytes);
    }
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        // Other parts are not read at all: they get empty bytes, which have no root, and are
        // passed over.
        xml::Reader reader(part.owner == list ? part.bytes->read() : QByteArray());
        if (!reader.readRoot())
            continue;
        for (xml::Children font(reader); font.next();) {
            std::optional<xml::Reader> description;
            QString name;
            std::map<int, zbase::ByteSourcePtr> cuts;
            for (xml::Children child(reader); child.next();) {
                if (reader.name() == "font"_x) {
                    // A copy, because the reader moves on to the cuts while the attributes of this
                    // element are needed later, in write().
                    description = reader;
                    name = reader.string("typeface"_x);
                }
                const auto cut = std::find(std::begin(cutNames), std::end(cutNames), reader.localName());
                const auto file = files.find(reader.relation("id"_x));
                // Of what the file brought, this machine has no more than the file.
                const bool isRenewed = used.count(name) && TxEmbeddedFonts::familyFor(name).isEmpty();
                // The name must be known by now, so the font element has to precede its cuts, as
                // it does in the format. A font that is renewed gets no cuts here; its name thus
                // stays in `used`, and the last loop saves it from this machine.
                if (cut == std::end(cutNames) || file == files.end() || isRenewed || !brought || name.isEmpty())
                    continue;
                if (const zbase::ByteSourcePtr data = handedOn(*brought, name, file->second))
                    cuts[int(cut - cutNames)] = data;
                files.erase(file); // any number of ways may lead to one
            }
            write(name, cuts, description ? &*description : nullptr);
            if (!cuts.empty())
                used.erase(name);
        }
    }
    const bool onlyUsed = m_presentation->embedUsedCharactersOnly();
    for (const auto &[name, font] : used) {
        std::map<int, zbase::ByteSourcePtr> cuts;
        for (int style = 0; style < int(std::size(cutNames)); ++style) {
            // Style 2, for example, asks for italic without bold. The used characters are passed
            // when the presentation embeds only those, or when the font is a lender. A style that
            // yields no data is left out, and a font without any styles is not listed.
            const QByteArray data = TxEmbeddedFonts::save(name, style & 1, style & 2, onlyUsed || fonts.isLender(font) ? fonts.GetSubSetStr(font) : QString());
            if (!data.isEmpty())
                cuts[style] = zbase::byteSource(data);
        }
        write(name, cuts, nullptr);
    }
    if (isStarted)
        c.xml.end();
}

void DeckWriter::writeNamedShows(dml::WriteContext &c)
{
    const auto shows = customShowsOf(m_presentation);
    int count = 0;
    if (!shows || FAILED(shows->GetCount(&count)) || !count)
        return;
    c.xml.start("p:custShowLst");
    for (int i = 0; i < count; ++i) {
        tv_stdptr<INamedSlideShow> show;
        const WCHAR *name = nullptr;
        int slides = 0;
        // A show that cannot be had is skipped but still uses up its number, so ids may have gaps.
        // They only need to be unique.
        if (FAILED(shows->GetItem(i, show.put())))
            continue;
        show->GetName(&name);
        show->GetCount(&slides);
        QStringList parts;
        for (int n = 0; n < slides; ++n) {
            int id = 0;
            show->GetSlideId(n, &id);
            // Only the bits of the slide number are looked up. Slides that are not written to this
            // file have no part and drop out of the show.
            if (const PageNames::Page *slide = m_names.findSlide(id & int(SlideNumberMask)))
                parts.append(slide->part);
        }
        // When only some pages are written, a show may lose all its slides and is then left out.
        // In a whole presentation an empty show stays.
        if (!m_isWhole && parts.isEmpty())
            continue;
        // Links name shows by these ids, so they are given anew for all at once.
        m_names.showIds.insert(toQString(name), i);
        c.xml.start("p:custShow").attribute("name", toQString(name)).attribute("id", i);
        c.xml.start("p:sldLst");
        for (const QString &part : qAsConst(parts))
            c.xml.empty("p:sld").attribute("r:id", c.relate("slide", part));
        c.xml.end();
        c.xml.end();
    }
    c.xml.end();
}

/// Before the operator, unless somebody chose otherwise.
static int operatorBreak(IPresentation *presentation)
{
    tv_stdptr<IUnknown> object;
    int rule = IKOMathSettings::BeforeOperator;
    presentation->getMathSettings(object.put());
    if (const auto settings = object.query<IKOMathSettings>())
        settings->GetBreakBin(&rule);
    return rule;
}

/// The presentation's extensions: sections, and what was kept.
void DeckWriter::writeExtensions(dml::WriteContext &c)
{
    tv_stdptr<ISections> sections;
    // A file made of some pages says where they come from in place of the document's own
    // extensions.
    if (!m_isWhole) {
        writeSource(c);
        return;
    }
    const bool hasSections
        = SUCCEEDED(m_presentation->getSections(sections.put())) && sections && sections->getCount();
    const int equations = operatorBreak(m_presentation);
    // With nothing of its own to add, the kept list is written as a whole. Otherwise the list is
    // opened here, and the kept extensions go in after the new ones, so that there is one list and
    // not two.
    if (!hasSections && !hasOwnGuides(m_presentation) && equations == IKOMathSettings::BeforeOperator) {
        pptxrw::writeExtensions(c, "presentation/extLst");
        return;
    }
    c.xml.start("p:extLst");
    if (hasSections)
        writeSections(c, sections.get());
    if (hasOwnGuides(m_presentation))
        writeGuides(c.xml, m_presentation);
    if (equations != IKOMathSettings::BeforeOperator) {
        c.xml.start("p:ext").attribute("uri", kMathExtension);
        c.xml.start("m:mathPr").attribute("xmlns:m", "http://schemas.openxmlformats.org/officeDocument/2006/math");
        // The rule is an index into the table of words, and the default never gets here.
        c.xml.empty("m:brkBin").attribute("m:val", kOperatorBreaks[equations]);
        c.xml.end();
        c.xml.end();
    }
    dml::writeKept(c, "presentation/extLst");
    c.xml.end();
}

void DeckWriter::writeSections(dml::WriteContext &c, ISections *sections)
{
    // Readers recognise the extension by this id, so it must not change.
    c.xml.start("p:ext").attribute("uri", "{521415D9-36F7-43E2-AB2F-B90AF26B5E84}");
    c.xml.start("p14:sectionLst").attribute("xmlns:p14", "http://schemas.microsoft.com/office/powerpoint/2010/main");
    for (int i = 0; i < sections->getCount(); ++i) {
        ISection *section = sections->getSection(i);
        c.xml.start("p14:section")
            .attribute("name", toQString(section->getName()))
            .attribute("id", toQString(section->getIdentifier()));
        c.xml.start("p14:sldIdLst");
        for (int n = 0; n < section->getSlideCount(); ++n) {
            // Sections name slides by the ids they have in this file, not by relationships. Slides
            // without a place in it are left out, while their section stays even if it becomes
            // empty.
            if (const PageNames::Page *slide = m_names.findSlide(section->getSlideAt(n)))
                c.xml.empty("p14:sldId").attribute("id", int64_t(slide->id));
        }
        c.xml.end();
        c.xml.end();
    }
    c.xml.end();
    c.xml.end();
}

/// Where the pages come from: what goes back there finds its masters and layouts again, and what was cut stays the same slide.
void DeckWriter::writeSource(dml::WriteContext &c)
{
    c.xml.start("p:extLst").start("p:ext").attribute("uri", kSourceExtension);
    c.xml.start("source").attribute("xmlns", "urn:vyn:source").attribute("presentation", m_names.source->identity());
    if (isFromStrangers(m_names.source, nullptr))
        c.xml.attribute("origin", m_names.source->origin());
    // The part is the one in this package, but the id is the page's own in the model. The pair
    // lets a reader get from a part here to the page it came from.
    const auto writeAs = [&](const QString &part, ISlideBase *page) {
        int id = 0;
        page->getSlideId(&id);
        c.xml.empty("page").attribute("part", part).attribute("id", id);
    };
    // Counts on every master, layout and slide having been given its name before, as the result of
    // find() is used unchecked.
    const auto write = [&](ISlideBase *page) { writeAs(m_names.find(page)->part, page); };
    for (const Design &design : m_designs) {
        write(design.master);
        std::for_each(design.layouts.begin(), design.layouts.end(), write);
    }
    std::for_each(m_slides.begin(), m_slides.end(), write);
    // This page is written under a fixed part name, as the shapes make a new slide, yet it carries
    // the id of the page they were taken from.
    if (m_shapesPage)
        writeAs(QLatin1String(kShapesPart), m_shapesPage);
    c.xml.end();
    c.xml.end();
    c.xml.end();
}

/// The colours that people chose beside those of the theme, the newest first.
void DeckWriter::writeExtraColors(dml::WriteContext &c)
{
    tv_stdptr<IKMruColors> colors;
    if (FAILED(m_presentation->getMruColors(colors.put())) || !colors || !colors->count())
        return;
    c.xml.start("p:clrMru");
    // The mask drops the highest byte, and the padding keeps leading zeros: 0xFF00A0C8 becomes
    // 00A0C8, always the six digits that the format asks for.
    for (int i = 0; i < colors->count(); ++i)
        c.xml.empty("a:srgbClr").attribute("val", QStringLiteral("%1").arg(colors->colorAt(i) & 0xFFFFFF, 6, 16, QLatin1Char('0')).toUpper());
    c.xml.end();
}

void DeckWriter::writePresentationProperties(dml::WriteContext &presentation)
{
    const QString part = m_package.freeNameLike(QStringLiteral("ppt/presProps.xml"));
    xml::Writer out;
    // Shares the raw parts of the presentation, since what was kept of these properties is found
    // there.
    dml::WriteContext c = context(out, part, presentation.raw);
    startRoot(out, "p:presentationPr");
    // The format fixes the order of the children: publishing, web, printing, show, recent colours,
    // extensions. The calls below follow it.
    for (const char *place : { "presentationPr/htmlPubPr", "presentationPr/webPr" })
        dml::writeKept(c, place);
    writePrintSettings(c);
    tv_stdptr<ISlideShowSettings> settings;
    if (SUCCEEDED(m_presentation->getSlideShowSettings(settings.put())) && settings)
        writeShowSettings(c, settings.get());
    writeExtraColors(c);
    dml::writeKept(c, "presentationPr/extLst");
    presentation.relate("presProps", part);
    finish(c, "presentationml.presProps+xml");
}

void DeckWriter::writePrintSettings(dml::WriteContext &c)
{
    tv_stdptr<IPrintOption> options;
    if (FAILED(m_presentation->getPrintOptions(options.put())) || !options->isWorthKeeping())
        return;
    // These starting values are the format's defaults, and they stand where a getter sets nothing.
    // Attributes are written only where the value differs from them.
    int type = 0, colors = 1, hidden = 0, fit = 0, frame = 0;
    options->getOutputType(&type);
    options->getPrintColorType(&colors);
    options->getPrintHidden(&hidden);
    options->getFitToPage(&fit);
    options->getFrameSlides(&frame);
    c.xml.start("p:prnPr");
    // The type, like the colours below, is used directly as an index, so both must stay within
    // their tables.
    if (type != IPrintOption::PrintSlides)
        c.xml.attribute("prnWhat", kPrintedSheets[type]);
    if (colors != 1)
        c.xml.attribute("clrMode", kPrintedColors[colors]);
    if (hidden)
        c.xml.attribute("hiddenSlides", true);
    if (fit)
        c.xml.attribute("scaleToFitPaper", true);
    if (frame)
        c.xml.attribute("frameSlides", true);
    dml::writeKept(c, "prnPr/extLst");
    c.xml.end();
}

void DeckWriter::writeShowSettings(dml::WriteContext &c, ISlideShowSettings *settings)
{
    xml::Writer &out = c.xml;
    int loop = 0, noNarration = 0, animation = 1, advance = 0, type = 0, range = 0, first = 0, last = 0, value = 0;
    settings->GetLoopUntilStopped(&loop);
    settings->GetShowWithoutNarration(&noNarration);
    settings->GetShowWithAnimation(&animation);
    settings->GetAdvanceMode(&advance);
    out.start("p:showPr");
    if (loop)
        out.attribute("loop", true);
    // In the format narration is off unless stated, so it is written when wanted. Animation and
    // timings are on unless stated, so they are written only when unwanted.
    if (!noNarration)
        out.attribute("showNarration", true);
    if (!animation)
        out.attribute("showAnimation", false);
    if (advance == ISlideShowSettings::AdvanceManually)
        out.attribute("useTimings", false);

    // Exactly one of browse, kiosk and present is written; any type but the first two counts as an
    // ordinary show.
    settings->GetShowType(&type);
    if (type == ISlideShowSettings::ShowInWindow) {
        settings->GetShowScrollbar(&value);
        out.empty("p:browse");
        if (!value)
            out.attribute("showScrollbar", false);
    } else if (type == ISlideShowSettings::ShowAtKiosk) {
        settings->GetRestartTime(&value);
        out.empty("p:kiosk");
        // The format assumes 300000 milliseconds, five minutes, when nothing is said.
        if (value != 300000)
            out.attribute("restart", value);
    } else {
        out.empty("p:present");
    }

    settings->GetRangeType(&range);
    const WCHAR *name = nullptr;
    settings->GetSlideShowName(&name);
    // Filled by writeNamedShows(), which therefore has to run first. Since 0 is a valid id, -1
    // marks a name that was not written, and such a setting falls back to all slides below.
    const int show = m_names.showIds.value(toQString(name), -1);
    if (range == ISlideShowSettings::ShowRange) {
        settings->GetStartSlide(&first);
        settings->GetEndSlide(&last);
        // Numbers that nobody set reach to the ends.
        first = std::max(first, 1);
        // In a deck of 12 slides, a start of 3 without an end gives 3 to 12, and with neither set
        // it is 1 to 12. A start of 15 gives 15 to 15, so the end never lies before the start.
        last = last < first ? std::max(first, int(m_slides.size())) : last;
        out.empty("p:sldRg").attribute("st", first).attribute("end", last);
    } else if (range == ISlideShowSettings::ShowNamed && show >= 0) {
        out.empty("p:custShow").attribute("id", show);
    } else {
        out.empty("p:sldAll");
    }
    drawing::Color pen;
    // Compared with S_OK itself, so that other success codes such as S_FALSE write no colour.
    if (settings->GetPointerColor(&pen) == S_OK) {
        out.start("p:penClr");
        dml::writeColor(c, pen);
        out.end();
    }
    dml::writeKept(c, "showPr/extLst");
    out.end();
}

void DeckWriter::writeAuthors(dml::WriteContext &presentation)
{
    tv_stdptr<ICommentAuthors> authors;
    QSet<int> heard; // the others' names go nowhere
    int remarks = 0;
    for (ISlide *slide : m_slides) {
        tv_stdptr<IComments> comments;
        tv_stdptr<IComment> comment;
        // The loop has no count to go by: it ends when Item() fails for an index past the last
        // comment. `remarks` runs on over all slides.
        for (int i = 0; SUCCEEDED(slide->getComments(comments.put())) && comments && SUCCEEDED(comments->Item(i, comment.put())); ++i, ++remarks)
            heard.insert(comment->GetAuthorId());
    }
    // No part is written when the comments stay in the parts they came in, or when no slide has
    // any.
    if (m_keepsThreads || heard.isEmpty() || FAILED(m_presentation->getCommentAuthors(authors.put())) || !authors)
        return;
    // Threads have a list of people in a format of their own, which takes the place of
    // commentAuthors.
    if (m_threads) {
        const QString people = m_package.freeNameLike(QStringLiteral("ppt/authors.xml"));
        m_package.add(people, QStringLiteral("application/vnd.ms-powerpoint.authors+xml"), m_threads->authors());
        presentation.relate(kThreadAuthors, people);
        return;
    }
    const QString part = m_package.freeNameLike(QStringLiteral("ppt/commentAuthors.xml"));
    xml::Writer out;
    dml::WriteContext c = context(out, part, nullptr);
    const bool isNameless = staysNameless(*presentation.raw);
    out.start("p:cmAuthorLst").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    const auto start = [&out](int id, const QString &name, const QString &initials, int last, int color) {
        out.start("p:cmAuthor").attribute("id", id).attribute("name", name).attribute("initials", initials).attribute("lastIdx", last).attribute("clrIdx", color);
    };
    if (isNameless) {
        // The single author has id 0, the one that signOfRemark() gives to all comments of such a
        // file, and the count of comments as the last number.
        start(0, kNamelessAuthor, kNamelessInitials, remarks, 0);
        out.end();
    }
    for (int i = 0; !isNameless && i < authors->Count(); ++i) {
        tv_stdptr<ICommentAuthor> author;
        if (FAILED(authors->Item(i, author.put())) || !heard.contains(author->GetId()))
            continue;
        // Each author has a record of its own, so the context is pointed at it before writeKept()
        // looks for what was kept.
        c.raw = &recordOf(author.get())->rawParts();
        start(author->GetId(), toQString(author->GetName()), toQString(author->GetInitials()), author->GetLastIndex(), author->GetColorIndex());
        dml::writeKept(c, "cmAuthor");
        out.end();
    }
    presentation.relate("commentAuthors", part);
    finish(c, "presentationml.commentAuthors+xml");
}

QPair<int, int> DeckWriter::signOfRemark(int author, int number)
{
    if (!staysNameless(m_presentation->getRecord()->rawParts()))
        return { author, number };
    // The lookup adds a missing pair with 0, which means not yet numbered, and the size then
    // already includes it. So (3, 7) gets 1, (5, 1) gets 2, and (3, 7) asked again still gets 1.
    int &place = m_remarks[{ author, number }];
    place = place ? place : m_remarks.size();
    return { 0, place };
}

/// Answers their part; empty when there are none.
QString DeckWriter::writeComments(ISlide *slide)
{
    constexpr double TwipsPerUnit = 2.5; // places count in 1/576 inch
    tv_stdptr<IComments> comments;
    if (m_keepsThreads || FAILED(slide->getComments(comments.put())) || !comments || !comments->Count())
        return {};
    const QString part = m_package.freeName(QStringLiteral("ppt/comments/comment%1.xml"));
    xml::Writer out;
    dml::WriteContext c = context(out, part, nullptr);
    // This branch adds the part and its relationships itself, because threads have another content
    // type than the plain comments that go through finish(). The slide must already have its id,
    // which the threads are given.
    if (m_threads) {
        m_threads->write(c, slide, m_names.find(slide)->id);
        m_package.add(part, QStringLiteral("application/vnd.ms-powerpoint.comments+xml"), out.finish());
        m_package.setRelationships(part, c.relationships);
        return part;
    }
    out.start("p:cmLst").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    for (int i = 0; i < comments->Count(); ++i) {
        tv_stdptr<IComment> comment;
        if (FAILED(comments->Item(i, comment.put())))
            continue;
        // From here on, kept markup is looked up in this comment's record, not in that of the one
        // before.
        c.raw = &recordOf(comment.get())->rawParts();
        const auto [author, number] = signOfRemark(comment->GetAuthorId(), comment->GetIndex());
        out.start("p:cm").attribute("authorId", author);
        int year, month, weekDay, day, hour, minute, second, millisecond;
        // A comment whose date cannot be had is written without one.
        if (SUCCEEDED(comment->GetDate(&year, &month, &weekDay, &day, &hour, &minute, &second, &millisecond))) {
            const QDateTime date(QDate(year, month, day), QTime(hour, minute, second, millisecond));
            out.attribute("dt", date.toString(Qt::ISODateWithMs));
        }
        out.attribute("idx", number);
        int x = 0, y = 0;
        comment->GetPosition(&x, &y);
        // At 2.5 twips to a unit, 1440 twips, one inch, become 576.
        out.empty("p:pos").attribute("x", qRound(x / TwipsPerUnit)).attribute("y", qRound(y / TwipsPerUnit));
        out.start("p:text");
        out.text(wordsOf(comment.get()));
        out.end();
        // The kept markup may name the comment that this one answers, by author and number. Both
        // go through signOfRemark() too, so an answer still points to its parent after
        // renumbering, even if that parent is written later, as a pair gets its number at the
        // first asking. It is markup already and must not be escaped again.
        out.raw(withParent(dml::keptMarkup(c, "cm"), [this](int author, int number) { return signOfRemark(author, number); }));
        out.end();
    }
    finish(c, "presentationml.comments+xml");
    return part;
}

/// What lies beside the presentation: its properties, its preview, data of other programs.
void DeckWriter::writePackageRelationships()
{
    // Nothing is written to this; the context is needed only to gather relationships.
    xml::Writer none;
    // A copy, so that removing the signatures leaves the open document as it is. They cover the
    // exact bytes of the old file and would not hold for a new one. A file of some pages starts
    // empty and takes along nothing that was kept beside the document.
    zav::RawParts raw = m_isWhole ? m_presentation->getRecord()->rawParts() : zav::RawParts();
    removeSignatures(&raw);
    dml::WriteContext c = context(none, QString(), &raw);
    dml::writeKeptParts(c, "package");
    c.relate("officeDocument", QLatin1String(kMainPart));
    if (m_isWhole)
        writeDocumentProperties(c, m_presentation);
    // The empty name makes these the relationships of the package itself, from which readers
    // start.
    m_package.setRelationships({}, c.relationships);
}

}
