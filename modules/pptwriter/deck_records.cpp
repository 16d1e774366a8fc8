/*
 * Turns the content tree of a presentation into the pieces of a binary file. file() drives it:
 * writePages() builds masters, copies of masters, the notes and handout masters, then the slides
 * with their notes, and addObject() appends finished records to m_stream and notes their offsets.
 * Pages name one another by ids and object numbers, so masters have to come before what follows
 * them. Meanwhile m_parts collects pictures, sounds, links and markup, and m_numbers and
 * m_drawings count shapes and drawings. documentRecord() comes after the pages because it lists
 * what they left behind; then follow locking, the directory of offsets and the streams around the
 * main one.
 */
#include "modules/pptwriter/deck_records.h"

#include "core/base/compound_file.h"
#include "core/runtime/document_properties.h"
#include "modules/pptreader/own_tags.h"
#include "modules/pptwriter/timing_records.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/animation/timing/transition_effects.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide_sizes.h"

#include <QDateTime>
#include <QMap>

namespace ppt {

namespace {

// Lengths in the content tree are divided by this for the file: the default slide width of 14400
// becomes 5760, the height of 10800 becomes 4320.
constexpr double kTwipsPerUnit = 2.5;
// Slide ids are cut to 24 bits while ids of masters have the top bit set, so the two can't meet.
constexpr uint32_t kSlideNumber = 0xFFFFFF, kFirstMasterId = 0x80000000;

/// All that pages follow of their master.
enum PageFlag { MasterShapes = 1, MasterColors = 2, MasterBackground = 4 };

// Instances that tell the text records of a page apart. They share the record type, so a new one
// needs a number of its own.
enum RecordText { PageName = 3, DesignName = 2 };
enum PageList { Slides = 0, Masters = 1, Notes = 2 };

// Eight colours of four bytes, the fourth being zero. 0x336699 is written as 33 66 99 00. The
// instance tells the two uses apart: writeMaster() passes 6 for the design, writePageEnd() passes
// 1 for the page itself.
void writeColors(RecordWriter &out, const ContentNode &page, int instance)
{
    Bytes colors;
    for (uint32_t i = 0; i < 8; ++i) {
        const int rgb = page.list(content::ColorScheme).number(content::SchemeColor0 + i);
        colors.u8(rgb >> 16).u8(rgb >> 8).u8(rgb).u8(0);
    }
    out.add(RtColorScheme, colors, instance);
}

/// What newer programs read in place of the records.
void writeKept(RecordWriter &out, DeckParts &parts, const ContentNode &page, uint32_t tag, int type)
{
    for (const ContentNode &kept : page.children) {
        // The part number becomes the record's instance, so that several kept parts with the same
        // tag can still be told apart.
        if (kept.tag == tag)
            out.add(type, parts.withoutShared(kept.bytes(content::Bytes)), kept.number(content::PartNumber));
    }
}

/// Macros that other programs run.
bool isForOthers(const ContentNode &project)
{
    // The end of the name alone decides. Such a project is stored whole as an object by file(),
    // while the others become text in a tag through macrosOf(), so a project takes exactly one of
    // the two ways.
    return project.string(content::Name).endsWith(QLatin1String("/vbaProject"));
}

// Gives three text records in a row for a project: kind, source, id. With several projects the
// rows simply follow one another. The result is empty when the owner has none.
QByteArray macrosOf(const ContentNode &owner)
{
    RecordWriter macros;
    for (const ContentNode &project : owner.children) {
        if (project.tag != content::MacroProject || isForOthers(project))
            continue;
        macros.addText(project.string(content::Name), MacroKind);
        macros.addText(QString::fromUtf8(project.bytes(content::Bytes)), MacroSource);
        macros.addText(project.string(content::MacroPartId), MacroId);
    }
    return macros.records();
}

}

// The two other members are made from m_document, so it must be declared before them in the class.
// The function given to m_parts holds this, so the object has to stay where it was made as long as
// m_parts can store something.
DeckRecords::DeckRecords(const ContentNode &document)
    : m_document(document.child(content::Document))
    , m_settings(m_document.child(content::DocumentPart))
    , m_parts(m_document, [this](const QByteArray &record) { return addObject(record); })
{
}

/// The document itself is written last and has the first number.
uint32_t DeckRecords::addObject(const QByteArray &record)
{
    // The first record stored gets 2: one offset in the list, minus 1, plus 2. file() later puts
    // the document's offset in front, and from then on the entry at place i belongs to number i +
    // 1.
    constexpr uint32_t FirstAfterDocument = 2;
    // Must be read before the record is appended, as the old end of the stream is where the record
    // begins.
    m_offsets.push_back(uint32_t(m_stream.size()));
    m_stream += record;
    return uint32_t(m_offsets.size()) - 1 + FirstAfterDocument;
}

// ---- Pages ----

void DeckRecords::writePageStart(RecordWriter &out, const ContentNode &page, int layout, uint32_t master, uint32_t notes, int flags)
{
    constexpr int Version = 2, MostPlaceholders = 8;
    Bytes atom, placeholders;
    for (const ContentNode &shape : page.child(content::Drawing).child(content::ShapeList).children) {
        const int code = shape.number(content::PlaceholderCode);
        // Shapes without a code don't count, and those after the eighth are dropped. Date, footer
        // and number shapes are passed over on slides but listed for other pages.
        if (code && placeholders.size() < MostPlaceholders && !(page.tag == content::Slide && isFooterCode(code)))
            placeholders.u8(oldPlaceholder(code));
    }
    // Fills up to eight bytes, so that the ids and flags behind them keep their places. A page
    // with three placeholders gets five zeros.
    placeholders.zeros(MostPlaceholders - placeholders.size());
    out.add(RtSlideAtom, atom.i32(layout).bytes(placeholders).u32(master).u32(notes).u16(flags).u16(0), 0, Version);
}

// Closes what the page writers have in common. It must follow drawing.write(), since effects name
// shapes by the numbers that the drawing gave out, and it expects the page's record to be still
// open.
void DeckRecords::writePageEnd(RecordWriter &out, const ContentNode &page, const DrawingRecords &drawing)
{
    constexpr int OfPage = 1, Header = 8;
    QByteArray copy;
    // A copy remembers the id of the master it was made from and a digest of what has been written
    // of it so far, less the 8 bytes of the open record's header. Records added above this point
    // change the digest, those added below don't. The master must already be in m_masterIds.
    if (page.tag == content::MasterCopy)
        copy = Bytes().u32(m_masterIds.value(page.number(content::FollowedPage))).bytes(shapeDigest(0, out.records().mid(Header), {}));
    writeColors(out, page, OfPage);
    if (page.tag == content::Slide && page.has(content::Name))
        out.addText(page.string(content::Name), PageName);
    RecordWriter flags, footers;
    // Without the setting no record is made, so nothing is added to the tag for it.
    if (constexpr int Preserved = 1; page.number(content::IsPreserved))
        flags.add(RtPageFlags, Bytes().i32(Preserved));
    // The bits are ordered anew: date, footer, header and number become 1, 2, 4 and 8. Date and
    // footer together, 0x21 in the content tree, thus give 3. Slides are left out here.
    if (page.tag != content::Slide && page.has(content::HeaderFooterFlags)) {
        enum Flag { Date = 1, Number = 8, Header = 0x10, Footer = 0x20 };
        int switches = 0, bit = 1;
        for (const int flag : { Date, Footer, Header, Number }) {
            switches |= page.number(content::HeaderFooterFlags) & flag ? bit : 0;
            bit <<= 1;
        }
        footers.add(RtLaterFooterSwitches, Bytes().u8(switches));
    }
    // Made once and used twice, for the tag and for the later records, so that both speak of the
    // same effects and shape numbers.
    const QByteArray timing = timingRecords(page, drawing.numbers(), m_parts);
    QByteArray kept = page.child(content::KeptTransition).bytes(content::Bytes);
    // Markup that needs no parts of its own moves to the common pieces, and four bytes with its
    // number take its place here. m_drawings was raised for this page just before, which makes the
    // number its own. Other packages stay in the tag whole.
    if (const QByteArray piece = pieceOf(kept); !piece.isEmpty()) {
        const uint32_t number = kFirstOfPages + uint32_t(m_drawings);
        m_parts.keep(number, {}, {}, piece);
        kept = Bytes().u32(number);
    }
    // Before the kept transition stands the digest of the plain one, by which a reader can see
    // whether the plain one is still what was written. Without a kept transition the record is
    // made of nothing. The layout tag has a name just for title masters, the copy tag just for
    // copies.
    writeTags(out, page, { { "___PPT10", flags.records() + comments(page) + timing }, { "___PPT12", footers.records() },
        { kTransitionTag, ownRecord(kept.isEmpty() ? kept : shapeDigest(0, transition(page), {}) + kept) },
            { kLayoutTag, ownRecord(page.tag == content::TitleMaster ? page.string(content::Name).toUtf8() : QByteArray()) },
            { kCopyTag, ownRecord(copy) }, { kMacrosTag, macrosOf(page) } });
    out.addRaw(laterTimingRecords(page, drawing.numbers(), timing));
}

// Writes main masters and copies of them alike. A copy is entered by its copy number, another
// master by its page id, and writeSlide() looks in both lists. The caller must append the result
// to m_masters before the next call, because the next id is taken from the size of that list.
DeckRecords::Page DeckRecords::writeMaster(const ContentNode &master)
{
    constexpr int TitleAndText = 1, OfDesign = 6;
    Page page;
    // The first master gets 0x80000000, the second 0x80000001. Title masters count in the same
    // row.
    page.id = kFirstMasterId + uint32_t(m_masters.size());
    const bool isCopy = master.tag == content::MasterCopy;
    if (isCopy)
        m_copies.insert(master.number(content::CopyNumber), page.id);
    else
        m_masterIds.insert(master.number(content::PageId), page.id);
    // The page grows in a writer of its own, because its shapes may store objects in m_stream
    // through m_parts in the meantime. It goes there in one piece at the end.
    RecordWriter out;
    out.start(RtMainMaster);
    writePageStart(out, master, TitleAndText, 0, 0, 0);
    writeColors(out, master, OfDesign);
    writeTextStyles(out, master.child(content::TextStyles), StylesOf::Master);
    writeKept(out, m_parts, master, content::KeptTextStyles, RtLaterTextStyles);
    out.add(RtSlideShowInfo, transition(master));
    // Drawings are counted from 1 over all kinds of pages. The last count goes into the table of
    // shape numbers in documentRecord().
    DrawingRecords drawing(m_parts, m_numbers, ++m_drawings, DrawingRecords::OfMaster);
    drawing.write(out, master.child(content::Drawing));
    writePageEnd(out, master, drawing);
    const bool isMain = master.number(content::IsMainMaster);
    // One of two record types holds the number of a master. A copy gets neither and is known by
    // its tag from writePageEnd().
    if (!isCopy)
        out.add(isMain ? RtMasterNumber : RtMergedMasterNumber, Bytes().i32(master.number(content::MasterNumber)));
    writeKept(out, m_parts, master, content::KeptTheme, RtLaterTheme);
    writeKept(out, m_parts, master, content::KeptColorMapping, RtLaterColorMap);
    writeKept(out, m_parts, master, content::KeptLayout, RtLaterLayout);
    out.addText(master.string(content::Name), DesignName);
    out.end();
    page.object = addObject(out.records());
    return page;
}

/// What the page takes from its master.
static int pageFlags(const ContentNode &page)
{
    // A page that follows the shapes and the background of its master but has colours of its own
    // gets 1 + 4 = 5.
    int flags = 0;
    for (const auto &[id, flag] : { std::pair { content::FollowsMasterShapes, MasterShapes }, { content::FollowsMasterColors, MasterColors },
             { content::FollowsMasterBackground, MasterBackground } })
        flags |= page.number(id) ? flag : 0;
    return flags;
}

// Written as a slide that follows a master, yet with an id from the row of masters and a drawing
// of the master's kind. The master it follows has to stand before it in the list, or the lookup
// finds nothing and the page names 0.
DeckRecords::Page DeckRecords::writeTitleMaster(const ContentNode &layout)
{
    Page page;
    page.id = kFirstMasterId + uint32_t(m_masters.size());
    m_masterIds.insert(layout.number(content::PageId), page.id);
    RecordWriter out;
    out.start(RtSlide);
    writePageStart(out, layout, layout.number(content::LayoutKind), m_masterIds.value(layout.number(content::FollowedPage)), 0, pageFlags(layout));
    out.add(RtSlideShowInfo, transition(layout));
    DrawingRecords drawing(m_parts, m_numbers, ++m_drawings, DrawingRecords::OfMaster);
    drawing.write(out, layout.child(content::Drawing));
    writePageEnd(out, layout, drawing);
    out.end();
    page.object = addObject(out.records());
    return page;
}

// For the notes and the handout master. Gives the object number that writeSizes() puts into the
// document's atom, or 0 when the document has no such page. Only the notes master has an atom in
// front, which names no slide.
uint32_t DeckRecords::writePageMaster(const ContentNode &master)
{
    constexpr int Version = 1;
    if (!master.tag)
        return 0;
    const bool isOfNotes = master.tag == content::NotesMaster;
    RecordWriter out;
    out.start(isOfNotes ? RtNotes : RtHandout);
    if (isOfNotes)
        out.add(RtNotesAtom, Bytes().u32(0).u16(0).u16(0), 0, Version);
    DrawingRecords drawing(m_parts, m_numbers, ++m_drawings, DrawingRecords::OfMaster);
    drawing.write(out, master.child(content::Drawing));
    writePageEnd(out, master, drawing);
    writeKept(out, m_parts, master, content::KeptTheme, RtLaterTheme);
    writeKept(out, m_parts, master, content::KeptColorMapping, RtLaterColorMap);
    writeKept(out, m_parts, master, content::KeptTextStyles, RtLaterNotesStyles);
    out.end();
    return addObject(out.records());
}

// Needs the masters and their copies to be written already. The notes, if there are some, are
// stored as an object of their own right after the slide.
DeckRecords::Page DeckRecords::writeSlide(const ContentNode &slide)
{
    const ContentNode &notes = slide.child(content::NotesPage);
    Page page;
    // 0x01000100 would become 0x100. This shortened id is what the notes, the page lists and the
    // user's last edit refer to.
    page.id = uint32_t(slide.number(content::PageId)) & kSlideNumber;
    RecordWriter out;
    out.start(RtSlide);
    // A copy of the master made for this slide goes first. When its number isn't known, the master
    // that the slide follows is taken.
    const uint32_t master = m_copies.value(slide.number(content::CopyNumber), m_masterIds.value(slide.number(content::FollowedPage)));
    // Notes have the same id as their slide, so the slide's own id stands here for them, and 0
    // says that there are none.
    writePageStart(out, slide, slide.number(content::LayoutKind), master, notes.tag ? page.id : 0, pageFlags(slide));
    out.add(RtSlideShowInfo, transition(slide));
    writeHeaderFooter(out, slide, 0);
    // Has to be set before the drawing is written. Notes don't change it, so what is written for
    // them still counts as belonging to this slide.
    m_parts.slide = page.id;
    DrawingRecords drawing(m_parts, m_numbers, ++m_drawings, DrawingRecords::OfPage);
    drawing.write(out, slide.child(content::Drawing));
    writePageEnd(out, slide, drawing);
    out.add(RtLaterLayoutNumber, Bytes().i32(slide.number(content::MasterNumber)).i32(slide.number(content::LayoutNumber)));
    writeKept(out, m_parts, slide, content::KeptTheme, RtLaterTheme);
    writeKept(out, m_parts, slide, content::KeptColorMapping, RtLaterColorMap);
    out.end();
    page.object = addObject(out.records());
    if (notes.tag)
        writeNotes(notes, page, page.id);
    return page;
}

// The atom points back to the slide by its id, and the entry in m_notes uses the id given, which
// writeSlide() makes the same number. Notes don't get a transition record of their own as slides
// do.
void DeckRecords::writeNotes(const ContentNode &notes, const Page &slide, uint32_t id)
{
    constexpr int Version = 1;
    RecordWriter out;
    out.start(RtNotes);
    out.add(RtNotesAtom, Bytes().u32(slide.id).u16(pageFlags(notes)).u16(0), 0, Version);
    writeHeaderFooter(out, notes, 0);
    DrawingRecords drawing(m_parts, m_numbers, ++m_drawings, DrawingRecords::OfPage);
    drawing.write(out, notes.child(content::Drawing));
    writePageEnd(out, notes, drawing);
    writeKept(out, m_parts, notes, content::KeptTheme, RtLaterTheme);
    writeKept(out, m_parts, notes, content::KeptColorMapping, RtLaterColorMap);
    out.end();
    m_notes.push_back({ id, addObject(out.records()) });
}

// The order matters: title masters look up a master from the same list, copies look up their
// originals, and slides look up both. Cancelling is noticed between slides, not while one is being
// written.
void DeckRecords::writePages(IBreakIO *work)
{
    const ContentNode &pages = m_document.child(content::SlidesPart);
    const auto isCancelled = [work] { return work && work->IsCancelled(); };
    for (const ContentNode &master : pages.child(content::Masters).children)
        m_masters.push_back(master.tag == content::TitleMaster ? writeTitleMaster(master) : writeMaster(master));
    for (const ContentNode &copy : pages.child(content::MasterCopies).children)
        m_masters.push_back(writeMaster(copy));
    m_notesMaster = writePageMaster(pages.child(content::NotesMaster));
    m_handoutMaster = writePageMaster(pages.child(content::HandoutMaster));
    const std::vector<ContentNode> &slides = pages.child(content::Slides).children;
    // After a cancel the rest is left out, and file() asks again and drops what was made.
    for (size_t i = 0; i < slides.size() && !isCancelled(); ++i) {
        m_slides.push_back(writeSlide(slides[i]));
        // Stops at 90, which leaves the rest for the document and the streams. Four slides report
        // 22, 45, 67 and 90.
        if (work)
            work->SetProgressPercent((i + 1) * 90 / slides.size());
    }
}

/// Slides have shapes for what they show, so theirs says nothing. Those of the document are for new ones.
void DeckRecords::writeHeaderFooter(RecordWriter &out, const ContentNode &page, int kind)
{
    out.start(RtHeadersFooters, kind);
    out.add(RtHeadersFootersAtom, Bytes().u16(page.number(content::DateFormat)).u16(page.number(content::HeaderFooterFlags)));
    // Counts on for missing texts too, so the date is 0, the header 1 and the footer 2, whichever
    // of them the page has.
    int instance = 0;
    for (const uint32_t id : { content::DateText, content::HeaderText, content::FooterText }) {
        if (page.has(id))
            out.addText(page.string(id), instance);
        ++instance;
    }
    out.end();
}

// One record for a comment, with three texts told apart by instance and an atom with number, time
// and place. The result goes into the page's tag, and it is empty for a page without comments.
QByteArray DeckRecords::comments(const ContentNode &page) const
{
    enum Text { Author, Words, Initials };
    RecordWriter out;
    page.list(content::Comments).forEachList(content::Comment, [&out](const ContentNode &comment) {
        const QDateTime time = QDateTime::fromString(comment.string(content::CommentDate), Qt::ISODateWithMs);
        const QDate date = time.date();
        const QTime clock = time.time();
        out.start(RtComment);
        out.addText(comment.string(content::CommentAuthor), Author);
        out.addText(comment.string(content::CommentText), Words);
        out.addText(comment.string(content::CommentInitials), Initials);
        Bytes atom;
        // Qt counts the days from Monday as 1 to Sunday as 7. The remainder turns Sunday into 0
        // and leaves the others as they are.
        atom.i32(comment.number(content::CommentNumber)).u16(date.year()).u16(date.month()).u16(date.dayOfWeek() % 7).u16(date.day());
        atom.u16(clock.hour()).u16(clock.minute()).u16(clock.second()).u16(clock.msec());
        // A comment at 1000 in the content tree lands at 400.
        const auto units = [&comment](uint32_t id) { return qRound(comment.number(id) / kTwipsPerUnit); };
        out.add(RtCommentAtom, atom.i32(units(content::CommentX)).i32(units(content::CommentY)));
        out.end();
    });
    return out.records();
}

/// Effects of today by family and direction; those that old programs don't know fade.
static std::pair<int, int> oldTransition(int effect)
{
    using namespace TransitionEffect;
    // A row covers `count` effects in succession, whose directions go up from `direction`. Wheel +
    // 2 gives family 26 and direction 1 + 2 = 3. Wheel + 4 has a row of its own because its
    // direction jumps to 8, and the directions of Push don't go up by one, so it takes four rows.
    constexpr struct {
        int first, count, family, direction = 0;
    } later[] = { { Circle, 1, 27 }, { Diamond, 1, 17 }, { Comb, 2, 21 }, { FadeSmoothly, 1, 23 }, { Newsflash, 1, 22 }, { Plus, 1, 18 },
        { Push, 1, 20, 3 }, { Push + 1, 1, 20, 0 }, { Push + 2, 1, 20, 2 }, { Push + 3, 1, 20, 1 }, { Wedge, 1, 19 }, { Wheel, 4, 26, 1 },
        { Wheel + 4, 1, 26, 8 } };
    constexpr int OldBlinds = 2;
    // The upper byte less 1 is the family, the lower byte less 1 the direction, neither below 0.
    // 0x0302 gives family 2 and direction 1, which is turned into 0 because that family is blinds.
    // No effect gives 0 and 0.
    if (effect < Circle) {
        const int family = std::max(0, (effect >> 8) - 1), direction = std::max(0, (effect & 0xFF) - 1);
        return { family, family == OldBlinds ? !direction : direction }; // files count these the other way round
    }
    for (const auto &known : later) {
        // Whatever lies beyond the last effect of old files is looked up as FadeSmoothly and gives
        // family 23. A smaller number that no row covers ends up with 0 and 0 below.
        const int place = (effect > LastInOldFiles ? int(FadeSmoothly) : effect) - known.first;
        if (place >= 0 && place < known.count)
            return { known.family, known.direction + place };
    }
    return { 0, 0 };
}

// The 16 bytes of the transition atom. writePageEnd() calls this again to make the digest that
// guards a kept transition, so two calls for the same page must give the same bytes.
QByteArray DeckRecords::transition(const ContentNode &page)
{
    enum Flag { OnClick = 1, Hidden = 4, HasSound = 0x10, LoopsSound = 0x40, StopsSound = 0x100, ByTime = 0x400 };
    const ContentNode &known = page.list(content::TransitionList);
    const int sound = m_parts.soundNumber(known.number(content::TransitionSound, -1));
    const auto [family, direction] = oldTransition(known.number(content::TransitionEffect));
    // A number of 0 means that the file can't hold the sound, so the flag stays off with it.
    int flags = sound ? HasSound : 0;
    // Counts as on when nothing is said, so a page without a transition still moves on at a click.
    flags |= known.number(content::AdvancesOnClick, true) ? OnClick : 0;
    // Asks whether there is a time, not how long it is, because a time of 0 is a valid one.
    flags |= known.has(content::AdvanceTime) ? ByTime : 0;
    flags |= known.number(content::SoundLoops) ? LoopsSound : 0;
    flags |= known.number(content::SoundKind) == KEzuSoundEffect::StopsPrevious ? StopsSound : 0;
    flags |= page.number(content::IsHidden) ? Hidden : 0;
    Bytes atom;
    // Without a time to advance the resting one is kept in its place, while ByTime stays off so
    // that it has no effect.
    atom.i32(known.number(content::AdvanceTime, known.number(content::RestingTime))).i32(sound).u8(direction).u8(family).u16(flags);
    // Speeds are counted from 0 in the file: 1 becomes 0, and a missing one counts as 3 and
    // becomes 2. A 0 stays 0.
    return atom.u8(std::max(0, known.number(content::TransitionSpeed, 3) - 1)).zeros(3);
}

// ---- The document ----

void DeckRecords::writeSizes(RecordWriter &out) const
{
    constexpr int Version = 1, OldCustomSize = CustomSize - 1; // they count from 0
    const ContentNode &setup = m_settings.child(content::PageSetup);
    const auto units = [&setup](uint32_t id, int missing) { return qRound(setup.number(id, missing) / kTwipsPerUnit); };
    const int kind = setup.number(content::Kind);
    Bytes atom;
    atom.i32(units(content::Width, 14400)).i32(units(content::Height, 10800));
    atom.i32(units(content::NotesWidth, 10800)).i32(units(content::NotesHeight, 14400)).i32(1).i32(2).u32(m_notesMaster).u32(m_handoutMaster);
    // Known kinds from 1 up to CustomSize are lowered by one. A missing kind or one beyond that
    // range becomes the custom size, and the width and height above then tell the rest.
    atom.u16(setup.number(content::FirstSlideNumber, 1)).u16(kind > 0 && kind <= CustomSize ? kind - 1 : OldCustomSize);
    atom.u8(m_document.child(content::EmbeddedFonts).tag != 0).u8(setup.number(content::HidesTitleFooters)).u8(setup.number(content::RightToLeft));
    atom.u8(m_settings.child(content::ViewSettings).number(content::ShowsComments, true));
    out.add(RtDocumentAtom, atom, 0, Version);
}

void DeckRecords::writeTextSettings(RecordWriter &out) const
{
    enum { UsualRules = 1, OwnRules = 2 };
    enum Instance { OfLineBreaks = 2, OfTheirAtom = 3 };
    constexpr int NameSize = 32;
    const ContentNode &breaks = m_settings.child(content::LineBreaks);
    const bool onlyUsed = m_document.child(content::EmbeddedFonts).number(content::OnlyUsedCharacters);
    out.start(RtEnvironment);
    out.start(RtKinsoku, OfLineBreaks);
    out.add(RtKinsokuAtom, Bytes().u32(breaks.tag ? OwnRules : UsualRules), OfTheirAtom);
    // The two texts are written just when the atom has announced rules of its own.
    if (breaks.tag) {
        out.addText(breaks.string(content::NoBreakBefore), 0);
        out.addText(breaks.string(content::NoBreakAfter), 1);
    }
    out.end();
    out.start(RtFontCollection);
    for (const ContentNode &font : m_document.child(content::Fonts).children) {
        // At most 31 characters, so that at least one zero ends the name within its 64 bytes. A
        // name of 5 characters takes 10 bytes and is followed by 54 zeros.
        const QString name = font.string(content::Name).left(NameSize - 1);
        constexpr int Scalable = 4;
        Bytes entry;
        entry.text(name).zeros((NameSize - name.size()) * 2).u8(font.number(content::FontCharSet)).u8(onlyUsed).u8(Scalable);
        out.add(RtFont, entry.u8(font.number(content::FontPitch)), font.number(content::Index));
        // The files of a font must come right behind its entry, as nothing in them names the font.
        // A font can have several, told apart by the cut.
        for (const ContentNode &cut : m_document.child(content::EmbeddedFonts).children) {
            if (cut.number(content::Index) == font.number(content::Index))
                out.add(RtFontFile, cut.bytes(content::Bytes), cut.number(content::FontCut));
        }
    }
    out.end();
    constexpr int Whole = 7, Checked = 2; // spelling, language and another one
    out.add(RtTextLanguageDefault, Bytes().u32(Whole).u16(Checked).u16(m_settings.child(content::DefaultStyles).number(content::Language)).u16(0));
    writeTextStyles(out, m_settings.child(content::TextStyles), StylesOf::Document);
    out.end();
}

// Ties the object number of a page, by which it is found in the stream, to the id by which other
// records name it. An empty list is left out altogether.
void DeckRecords::writePageList(RecordWriter &out, int kind, const std::vector<Page> &pages) const
{
    constexpr uint32_t HasShapes = 4; // beside its texts
    if (pages.empty())
        return;
    out.start(RtSlideList, kind);
    for (const Page &page : pages)
        out.add(RtSlidePersistAtom, Bytes().u32(page.object).u32(kind == Slides ? HasShapes : 0).i32(0).u32(page.id).u32(0));
    out.end();
}

void DeckRecords::writePrintOptions(RecordWriter &out) const
{
    const ContentNode &options = m_settings.child(content::PrintOptions);
    Bytes atom;
    // The order of these ids is the order of the bytes in the atom.
    for (const uint32_t id : { content::PrintWhat, content::PrintColors, content::PrintHidden, content::PrintFits, content::PrintFrames })
        atom.u8(options.number(id));
    out.add(RtPrintOptions, atom);
}

// Serves both sections and named shows. The caller opens and closes the record around it, and may
// add more, as a section does with its id.
static void writeSlideList(RecordWriter &out, const ContentNode &list)
{
    out.addText(list.string(content::Name), 0);
    Bytes slides;
    list.forEachNumber(content::ShowSlide, [&slides](int id) { slides.i32(id); });
    out.add(RtNamedShowSlides, slides);
}

/// How the document is shown, and what belongs to it as a whole.
void DeckRecords::writeViews(RecordWriter &out) const
{
    constexpr int OfSlides = 0, OfGuides = 7, Whole = 100, BetweenScaleAndOrigin = 24, OnlyUsed = 1;
    const ContentNode &view = m_settings.child(content::ViewSettings);
    RecordWriter later;
    if (m_document.child(content::EmbeddedFonts).number(content::OnlyUsedCharacters))
        later.add(RtFontSwitches, Bytes().u32(OnlyUsed));
    // A distance of 0 counts as not set and gets no record. The one distance serves both
    // directions.
    if (const int distance = view.number(content::GridDistance))
        later.add(RtGridSpacing, Bytes().i32(distance).i32(distance));
    later.addRaw(commentAuthors());
    out.start(RtList);
    out.start(RtSlideViewInfo, OfSlides);
    out.add(RtSlideViewInfoAtom, Bytes().u8(false).u8(view.number(content::SnapsToGrid) != 0).u8(false));
    // Without a chosen zoom 100 percent is written, and the first flag behind the scales says that
    // the view may fit itself. A chosen 75 gives 75 to 100 twice, with that flag off.
    const int chosen = view.number(content::ShownZoom), percent = chosen ? chosen : Whole;
    Bytes zoom;
    zoom.i32(percent).i32(Whole).i32(percent).i32(Whole).zeros(BetweenScaleAndOrigin).i32(0).i32(0);
    out.add(RtZoom, zoom.u8(!chosen).u8(false).u16(0));
    view.forEachList(content::Guide, [&out](const ContentNode &guide) {
        out.add(RtGuide, Bytes().u32(guide.number(content::GuideIsUpright)).i32(qRound(guide.number(content::GuidePosition) / kTwipsPerUnit)), OfGuides);
    });
    out.end();
    writeMacros(out);
    RecordWriter lock;
    if (const ContentNode &known = m_settings.child(content::ModifyLock); known.tag) {
        lock.addText(known.string(content::LockAlgorithm), HashAlgorithm);
        lock.addText(known.string(content::LockSalt), HashSalt);
        lock.addText(known.string(content::LockHash), HashValue);
        lock.addText(QString::number(known.number(content::LockSpins)), HashSpins);
    }
    RecordWriter sections;
    // A section is told like a named show with an id added, so writeSlideList() can serve both.
    m_settings.list(content::Sections).forEachList(content::Section, [&sections](const ContentNode &section) {
        sections.start(RtNamedShow);
        writeSlideList(sections, section);
        sections.addText(section.string(content::SectionId), SectionId);
        sections.end();
    });
    // The later records and the pieces in m_parts grow while pages are written, so they are
    // complete here only because the document comes after the pages.
    writeTags(out, m_settings, { { "___PPT9", m_parts.laterRecords() }, { "___PPT10", later.records() }, { kModifyTag, lock.records() },
        { kSectionsTag, sections.records() }, { kMacrosTag, macrosOf(m_settings) }, { kPiecesTag, ownRecord(packedPieces(m_parts.pieces())) },
        { kTextStyleTag, ownRecord(m_settings.child(content::KeptTextStyles).bytes(content::Bytes)) } });
    out.end();
}

/// So that old programs count on from the last comment of each.
QByteArray DeckRecords::commentAuthors() const
{
    // The highest number for an author counts: comments 3 and 7 leave 7. The map is sorted by
    // name, so colours are given out in the order of the names, from 0 on.
    QMap<QString, int> last;
    for (const ContentNode &slide : m_document.child(content::SlidesPart).child(content::Slides).children) {
        slide.list(content::Comments).forEachList(content::Comment, [&last](const ContentNode &comment) {
            int &number = last[comment.string(content::CommentAuthor)];
            number = std::max(number, comment.number(content::CommentNumber));
        });
    }
    RecordWriter out;
    int color = 0;
    for (auto author = last.constBegin(); author != last.constEnd(); ++author) {
        out.start(RtCommentAuthor);
        out.addText(author.key(), 0);
        out.add(RtCommentAuthorAtom, Bytes().i32(color++).i32(*author));
        out.end();
    }
    return out.records();
}

/// The project for which the file has an object.
void DeckRecords::writeMacros(RecordWriter &out) const
{
    // m_macros is set by file() before the document's record is made, and 0 means that there is no
    // such project.
    constexpr int Instance = 1, Version = 2, AreThere = 1;
    if (!m_macros)
        return;
    out.start(RtMacros, Instance);
    out.add(RtMacrosAtom, Bytes().u32(m_macros).u32(AreThere).u32(Version), 0, Version);
    out.end();
}

void DeckRecords::writeShowSettings(RecordWriter &out) const
{
    enum Flag { ByTime = 1, WithoutAnimation = 2, SomeSlides = 4, NamedShow = 8, InWindow = 0x10, Kiosk = 0x20, WithoutNarration = 0x40, Loops = 0x80, WithoutScrollBar = 0x100 };
    constexpr int Version = 1, NameSize = 32;
    constexpr int Red = 0xFF;
    using Settings = ISlideShowSettings;
    const ContentNode &show = m_settings.child(content::ShowSettings);
    if (!show.tag)
        return;
    int flags = 0;
    const auto flag = [&flags](bool isOn, int bit) { flags |= isOn ? bit : 0; };
    flag(show.number(content::AdvanceMode) == Settings::AdvanceOnTime, ByTime);
    // What is on by default is asked with true as the missing value, here and for the scroll bar,
    // so a setting that isn't there doesn't raise a flag that turns something off.
    flag(!show.number(content::ShowWithAnimation, true), WithoutAnimation);
    flag(show.number(content::RangeKind) == Settings::ShowRange, SomeSlides);
    flag(show.number(content::RangeKind) == Settings::ShowNamed, NamedShow);
    flag(show.number(content::ShowType) == Settings::ShowInWindow, InWindow);
    flag(show.number(content::ShowType) == Settings::ShowAtKiosk, Kiosk);
    flag(show.number(content::ShowWithoutNarration), WithoutNarration);
    flag(show.number(content::ShowLoops), Loops);
    flag(!show.number(content::ShowScrollBar, true), WithoutScrollBar);
    // Cut and filled up as for fonts: 31 characters at most in 64 bytes, so that the flags behind
    // the name keep their place.
    const QString name = show.string(content::Name).left(NameSize - 1);
    Bytes atom;
    atom.u32(textColor(show.number(content::PenColor, Red))).i32(show.number(content::ShowRestart));
    atom.u16(show.number(content::RangeFirst)).u16(show.number(content::RangeLast));
    out.add(RtShowSettings, atom.text(name).zeros((NameSize - name.size()) * 2).u16(flags).u16(0), 0, Version);
}

void DeckRecords::writeNamedShows(RecordWriter &out) const
{
    int count = 0;
    const ContentNode &shows = m_settings.child(content::ShowSettings).list(content::CustomShows);
    shows.forEachList(content::CustomShow, [&](const ContentNode &show) {
        // The record around the shows is opened by the first of them, so a document without named
        // shows gets no empty one. The count then tells whether there is something to close.
        if (!count++)
            out.start(RtNamedShows);
        out.start(RtNamedShow);
        writeSlideList(out, show);
        out.end();
    });
    if (count)
        out.end();
}

/// What shapes look like that people draw in old programs: as the theme says, else in the colours of the page.
static void writeNewShapes(RecordWriter &out, const ContentNode &look, const PictureNumbers &pictures)
{
    enum : uint32_t { FromScheme = 0x08000000, Background = 0, Text, Shadow, Accent = 4 };
    ShapeFormats formats;
    // Sets the scheme colours first, so that the formats of the theme, added next, can replace
    // them. A line gets 0x08000001, a fill 0x08000004.
    for (const auto &[option, color] : { std::pair { FillColor, Accent }, { FillBackColor, Background }, { LineColor, Text }, { ShadowColor, Shadow } })
        formats.set(option, FromScheme | color);
    addFormats(formats, look.list(content::Formats), pictures);
    formats.write(out);
    // The count of the four colours that follow is the record's instance.
    constexpr int SplitMenuColors = 0xF11E, Count = 4;
    constexpr uint32_t LastOfPalette = 0x100000F7;
    out.add(SplitMenuColors, Bytes().u32(FromScheme | Accent).u32(FromScheme | Text).u32(FromScheme | Shadow).u32(LastOfPalette), Count);
}

// Puts together what the pages left in the lists and in m_parts, so it must run after writePages()
// and after m_macros is set. It doesn't store the record itself, because the document's number is
// fixed and file() enters its offset.
QByteArray DeckRecords::documentRecord()
{
    enum { AllShapes = 0xF006, End = 0x03EA, OfSlides = 3, OfNotes = 4 };
    RecordWriter out, tableStyles;
    writeKept(tableStyles, m_parts, m_document, content::TableStyles, RtLaterTableStyles); // may add pictures to the list
    out.start(RtDocument);
    writeSizes(out);
    m_parts.writeObjects(out);
    writeTextSettings(out);
    m_parts.writeSounds(out);
    out.start(RtDrawingGroup);
    out.start(RtArtGroup);
    out.add(AllShapes, m_numbers.table(m_drawings));
    m_parts.writePictureList(out);
    writeNewShapes(out, m_settings.child(content::DefaultShape), [this](int index) { return m_parts.pictureNumber(index); });
    out.end();
    out.end();
    writePageList(out, Masters, m_masters);
    writeViews(out);
    writeHeaderFooter(out, m_settings.child(content::SlideHeaderFooter), OfSlides);
    writeHeaderFooter(out, m_settings.child(content::NotesHeaderFooter), OfNotes);
    writePageList(out, Slides, m_slides);
    writePageList(out, Notes, m_notes);
    writeShowSettings(out);
    writeNamedShows(out);
    writePrintOptions(out);
    // Made before everything else because their pictures had to be in the list written above, but
    // added here, where their place is.
    out.addRaw(tableStyles.records());
    out.add(End, {});
    out.end();
    return out.records();
}

// Gives rows of a head and the offsets behind it. The head has the count in its upper 12 bits,
// hence 4095 at most, and the number of the first object in the lower 20. Three objects give
// 0x00300001. With 5000, the first head is 0xFFF00001 and the second, for 905 objects from number
// 4096 on, is 0x38901000.
static QByteArray directoryOf(const std::vector<uint32_t> &offsets)
{
    constexpr size_t MostInRow = 4095;
    Bytes directory;
    for (size_t start = 0; start < offsets.size(); start += MostInRow) {
        const size_t count = std::min(MostInRow, offsets.size() - start);
        directory.u32(uint32_t(count) << 20 | uint32_t(start + 1));
        for (size_t i = start; i < start + count; ++i)
            directory.u32(offsets[i]);
    }
    return directory;
}

static void addStream(StorageEntry &file, const QString &name, const QByteArray &bytes)
{
    auto entry = std::make_shared<StorageEntry>();
    entry->name = name;
    entry->data = shareBlock(gblFromBytes(bytes));
    file.insert(entry);
}

// Views without a counterpart here open as the slide view.
static int oldViewOf(int type)
{
    return type == ViewType::SlideSorter ? OldSlideSorter : type == ViewType::NotesPage ? OldNotesPage : OldSlide;
}

/// Empty where people want no names in the file.
static QString lastAuthorIn(const ContentNode &properties)
{
    // The name alone isn't enough, since people can give a property of their own the same name.
    // The set must be the built-in one as well.
    for (const ContentNode &property : properties.children) {
        if (property.number(content::PropertySet) == BuiltinProperties
            && property.string(content::Name) == QString::fromUtf16(documentPropertyName(PropLastAuthor)))
            return property.value(content::PropertyValue).toQString();
    }
    return {};
}

// Gives the pieces of the finished file, or nothing after a cancel. An empty password means a file
// without a lock. Offsets, numbers and the stream build on each other, so the steps can't change
// places, and as the members keep what was added, an object serves for one file.
std::vector<QByteArray> DeckRecords::file(IBreakIO *work, const QString &password)
{
    constexpr CLSID Presentation { 0x64818D10, 0x4F9B, 0x11CF, { 0x86, 0xEA, 0x00, 0xAA, 0x00, 0xB9, 0x29, 0xE8 } };
    enum : uint32_t { Open = 0xE391C05F, Locked = 0xF3D1C4DF };
    constexpr int UserSize = 0x14, FileVersion = 0x03F4, Major = 3, LongestAuthor = 50;
    writePages(work);
    if (work && work->IsCancelled())
        return {};
    // Has to happen before the document's record is made, as that names the project by its number,
    // and before the document's offset is taken.
    for (const ContentNode &project : m_settings.children) {
        if (project.tag == content::MacroProject && isForOthers(project))
            m_macros = m_parts.store(project.bytes(content::Bytes));
    }
    // Taken before the record is made, so it is right as long as nothing that documentRecord()
    // calls stores an object in m_stream.
    const uint32_t document = uint32_t(m_stream.size());
    m_stream += documentRecord();
    // In front, so that the document becomes number 1 and the others move to the places that fit
    // the numbers addObject() gave them.
    m_offsets.insert(m_offsets.begin(), document);
    const bool isLocked = !password.isEmpty();
    const Lock lock(password);
    if (isLocked) {
        // An object is locked with its own number, which is its place in the list plus 1. The
        // offsets are used again afterwards, so locking must not change any lengths. What is
        // appended after this loop stays readable, and a reader needs it before it can unlock the
        // rest.
        for (size_t i = 0; i < m_offsets.size(); ++i)
            lock.closeObject(&m_stream, m_offsets[i], uint32_t(i) + 1);
        RecordWriter session;
        session.start(RtCryptSession);
        session.addRaw(lock.session());
        session.end();
        // The number isn't taken from the answer here: with the document in the list, the last
        // object has the size of m_offsets as its number, and that is what the edit atom says
        // below.
        addObject(session.records());
    }
    const uint32_t directory = uint32_t(m_stream.size());
    RecordWriter end;
    end.add(RtPersistDirectory, directoryOf(m_offsets));
    // The edit record begins right behind the directory, so the size must be read before it is
    // added. With the directory at 50000 and three objects, 8 + 4 + 12 bytes follow and the edit
    // lies at 50024.
    const uint32_t edit = directory + uint32_t(end.size());
    Bytes atom;
    atom.u32(m_slides.empty() ? 0 : m_slides.front().id).u16(0).u8(0).u8(Major).u32(0).u32(directory).u32(1);
    // Numbers from 1 up to the size are taken, so the next free one is the size plus 1.
    atom.u32(uint32_t(m_offsets.size()) + 1).u16(oldViewOf(m_settings.child(content::ViewSettings).number(content::ShownType))).u16(0);
    if (isLocked)
        atom.u32(uint32_t(m_offsets.size())); // the last object tells how
    end.add(RtUserEdit, atom);
    m_stream += end.records();
    RecordWriter user;
    // This stream stays readable in a locked file, so the name is left out there.
    const QString author = isLocked ? QString() : lastAuthorIn(m_document.child(content::Properties)).left(LongestAuthor);
    // Its length in bytes can differ from the count of characters, which is why the atom below
    // takes the size of this form.
    const QByteArray narrow = author.toLocal8Bit();
    user.add(RtCurrentUser,
        Bytes().u32(UserSize).u32(isLocked ? Locked : Open).u32(edit).u16(narrow.size()).u16(FileVersion).u8(Major).u8(0).u16(0).bytes(narrow).u32(8));
    // The name once more in wide characters, behind the record and not counted in it.
    user.addRaw(Bytes().text(author));

    StorageEntry root;
    root.isStorage = true;
    root.classId = Presentation;
    addStream(root, QStringLiteral("Current User"), user.records());
    addStream(root, QStringLiteral("PowerPoint Document"), m_stream);
    if (!m_parts.pictures().empty()) {
        // The stream starts out empty and gets its content as separate pieces, so the pictures
        // needn't be joined into one large block first.
        addStream(root, QStringLiteral("Pictures"), {});
        std::vector<QByteArray> &pieces = root.find(QStringLiteral("Pictures"))->pieces;
        for (const PictureRecord &picture : m_parts.pictures()) {
            pieces.insert(pieces.end(), { picture.start, picture.bytes });
            if (!isLocked)
                continue;
            // Locking works on one block for a picture, so the bytes are joined to their start and
            // the piece with the bytes alone is dropped. An unlocked file keeps two pieces for a
            // picture, a locked one has one.
            pieces.pop_back();
            pieces.back() += picture.bytes;
            lock.closePictures(&pieces.back());
        }
    }
    // Needs the link targets that the pages have left in m_parts, in the order of the document's
    // record.
    Lock::Streams summary = summaryStreams(m_document.child(content::Properties), m_parts.linkTargets());
    if (isLocked) {
        // The real properties go into one locked stream. The readable one is made from an empty
        // node, so neither properties nor link targets show in it.
        addStream(root, kLockedSummaryStream, lock.closeStreams(summary));
        summary = { summaryStreams(ContentNode(), {}).back() }; // there must be one, which tells nothing
    }
    for (const auto &[name, stream] : summary)
        addStream(root, name, stream);
    return compoundFilePieces(root);
}

}
