/*
 * Translates what the records say beside the shapes into PresentationML: transitions, settings of
 * show, print and view, fonts, line breaks, named shows, sections and comments. Some functions
 * write into the part they are given, others make a part of their own, finish it and relate it to
 * that one. Cursors read fields in the order of their bytes, so the order of the reads is the
 * format. Comments gathers authors while the slides are written, so writeAuthors() has to come
 * after the last write().
 */
#include "modules/pptreader/page_extras.h"

#include "modules/pptreader/kept_packages.h"
#include "modules/pptreader/own_tags.h"
#include "vyn/animation/timing/slide_transition.h"

#include <QDateTime>

#include <algorithm>

namespace ppt {

namespace {

// The direction byte of the record is the index. Wipe and push use only the first four.
constexpr const char *kSides[] = { "l", "u", "r", "d", "lu", "ru", "ld", "rd" };
// These are opposites: direction 0 means vert for blinds, but horz for checkers, random bars and
// combs.
constexpr const char *kAcross[] = { "vert", "horz" }, *kAlong[] = { "horz", "vert" };
constexpr const char *kZooms[] = { "out", "in" };

struct Effect {
    int number;
    const char *name;
    const char *const *directions = nullptr;
    int count = 0;
};
// p:fade stands here twice, as writeTransition() adds thruBlk for number 6 but not for 23. Split
// and wheel have no directions, because their byte is read in another way there.
constexpr Effect kEffects[] = { { 1, "p:random" }, { 2, "p:blinds", kAcross, 2 }, { 3, "p:checker", kAlong, 2 },
    { 4, "p:cover", kSides, 8 }, { 5, "p:dissolve" }, { 6, "p:fade" }, { 7, "p:pull", kSides, 8 },
    { 8, "p:randomBar", kAlong, 2 }, { 9, "p:strips", kSides, 8 }, { 10, "p:wipe", kSides, 4 },
    { 11, "p:zoom", kZooms, 2 }, { 13, "p:split" }, { 17, "p:diamond" }, { 18, "p:plus" }, { 19, "p:wedge" },
    { 20, "p:push", kSides, 4 }, { 21, "p:comb", kAlong, 2 }, { 22, "p:newsflash" }, { 23, "p:fade" },
    { 26, "p:wheel" }, { 27, "p:circle" } };

}

/// As a newer program left it, unless an older one has changed it since.
static bool writeKeptTransition(Part &part, const Record &kept, const Record &now)
{
    // The tag begins with a digest of the transition's record. Behind it stands either a whole
    // package, known by its first letters PK, or the number of a piece that the deck keeps.
    const QByteArray digest = shapeDigest(0, QByteArray(now.data, now.size), {}), all(kept.data, kept.size);
    const QByteArray own = all.mid(digest.size());
    const KAdditionImporter markup(own.startsWith("PK") ? KeptPiece { {}, {}, own } : part.deck.piece(Cursor(own.constData(), own.size()).u32()));
    // Without the tag, all is empty and can't start with the digest, so the caller goes on with
    // the record. The same happens when the record has changed.
    const QByteArray element = all.startsWith(digest) ? markup.element() : QByteArray();
    if (!element.isEmpty())
        part.w.raw(markup.adopted(part, element));
    return !element.isEmpty();
}

void writeTransition(Part &part, const Record &slide)
{
    enum Flag { OnClick = 1, LoopsSound = 0x40, StopsSound = 0x100, ByTime = 0x400 };
    static constexpr const char *speeds[] = { "slow", "med", "fast" };
    const Record record = slide.find(RtSlideShowInfo);
    if (writeKeptTransition(part, taggedBytes(slide, kTransitionTag), record))
        return;
    Cursor c = record.cursor();
    const int time = c.i32();
    QString soundName;
    const QString sound = part.relateSound(c.u32(), &soundName);
    const int direction = c.u8(), number = c.u8(), flags = c.u16(), speed = c.u8();
    const auto effect = std::find_if(
        std::begin(kEffects), std::end(kEffects), [number](const Effect &e) { return e.number == number; });
    // A cut through black is number 0 with direction 1, which the table doesn't have. Then effect
    // is the end of the table and must not be followed, hence the checks of isCutThroughBlack
    // below.
    const bool isCutThroughBlack = number == 0 && direction == 1, hasEffect = effect != std::end(kEffects) || isCutThroughBlack;
    const bool isHeard = !sound.isEmpty() || flags & StopsSound;
    KEzuSlideTransition known;
    // A time that doesn't move the show on can't become advTm, so it is handed to
    // restingExtension() instead.
    known.restingTime = flags & ByTime ? 0 : time;
    const QString resting = restingExtension(known);
    // Nothing is written for a slide that has no effect or sound and goes on by click alone, such
    // as one with number 0, direction 0 and flags 1, if there is no extension either.
    if (!record || (!hasEffect && !isHeard && flags & OnClick && !(flags & ByTime) && resting.isEmpty()))
        return;
    xml::Writer &w = part.w;
    // Speeds above 2 count as fast, which also keeps the index within the array.
    w.start("p:transition").attribute("spd", speeds[qMin(speed, 2)]);
    // The attribute is true by default, so only false needs to be written.
    if (!(flags & OnClick))
        w.attribute("advClick", false);
    if (flags & ByTime)
        w.attribute("advTm", qMax(0, time));
    if (hasEffect) {
        constexpr int ThroughBlack = 6, Split = 13, Wheel = 26;
        w.empty(isCutThroughBlack ? "p:cut" : effect->name);
        if (number == ThroughBlack || isCutThroughBlack)
            w.attribute("thruBlk", true);
        // A direction that the effect doesn't have is left out: 5 gives ru for a cover, but no dir
        // for a wipe, which has four.
        if (!isCutThroughBlack && effect->directions && direction < effect->count)
            w.attribute("dir", effect->directions[direction]);
        // The byte holds two choices: bit 1 is the orientation and bit 0 is in or out. So 2 gives
        // vert and out, 1 gives horz and in.
        if (number == Split)
            w.attribute("orient", kAlong[direction >> 1 & 1]).attribute("dir", kZooms[direction & 1]);
        // Here the byte is the number of spokes, kept between 1 and 8: 0 becomes 1, and 12 becomes
        // 8.
        if (number == Wheel)
            w.attribute("spokes", qBound(1, direction, 8));
    }
    if (isHeard) {
        w.start("p:sndAc");
        // A sound of the slide's own counts before the flag StopsSound, which only matters when
        // there is none.
        if (sound.isEmpty()) {
            w.empty("p:endSnd");
        } else {
            w.start("p:stSnd");
            if (flags & LoopsSound)
                w.attribute("loop", true);
            w.empty("p:snd").attribute("r:embed", sound).attribute("name", soundName);
            w.end();
        }
        w.end();
    }
    // The schema wants the extensions last, behind effect and sound.
    if (!resting.isEmpty()) {
        w.start("p:extLst");
        w.raw(resting.toLatin1());
        w.end();
    }
    w.end();
}

static void writeShow(Part &p)
{
    enum Flag { ByTime = 1, WithoutAnimation = 2, SomeSlides = 4, NamedShow = 8, InWindow = 0x10, Kiosk = 0x20, WithoutNarration = 0x40,
        Loops = 0x80, WithoutScrollBar = 0x100 };
    constexpr int NameSize = 64;
    const Record record = p.deck.document().find(RtShowSettings);
    Cursor c = record.cursor();
    const uint32_t pen = c.u32();
    const int restart = c.i32(), first = c.i16(), last = c.i16();
    // The name has a fixed field of 64 bytes, room for 32 UTF-16 units, and ends at the first zero
    // in it. The skip below passes the whole field, however short the name is, to reach the flags.
    const QString name = Record { 0, 0, c.data(), qMin(c.left(), NameSize) }.string().section(QChar(0), 0, 0);
    c.skip(NameSize);
    // Without the record, or when it ends before the flags, no p:showPr is written.
    if (!c.left())
        return;
    const int flags = c.u16();
    xml::Writer &w = p.w;
    w.start("p:showPr").attribute("loop", bool(flags & Loops)).attribute("showNarration", !(flags & WithoutNarration));
    w.attribute("showAnimation", !(flags & WithoutAnimation)).attribute("useTimings", bool(flags & ByTime));
    // Kiosk counts before the window when both flags are set, as the element holds just one of the
    // three kinds.
    if (flags & Kiosk)
        w.empty("p:kiosk").attribute("restart", qMax(0, restart));
    else if (flags & InWindow)
        w.empty("p:browse").attribute("showScrollbar", !(flags & WithoutScrollBar));
    else
        w.empty("p:present");
    // When no named show is found, the range of slides is tried and then all are taken: first 3
    // with last 2 is no range. The id has to be the one that writeNamedShows() counts for the same
    // show.
    const int show = flags & NamedShow ? p.deck.namedShow(name) : -1;
    if (show >= 0)
        w.empty("p:custShow").attribute("id", show);
    else if (flags & SomeSlides && first > 0 && last >= first)
        w.empty("p:sldRg").attribute("st", first).attribute("end", last);
    else
        w.empty("p:sldAll");
    w.start("p:penClr");
    p.writeTextColor(pen);
    w.end();
    w.end();
}

/// What is printed, and how.
static void writePrintOptions(Part &p)
{
    static constexpr const char *sheets[] = { "slides", "slides", "handouts2", "handouts3", "handouts6", "notes", "outline",
        "handouts4", "handouts9", "handouts1" };
    static constexpr const char *colors[] = { "bw", "gray", "clr" };
    const Record record = p.deck.document().find(RtPrintOptions);
    Cursor c = record.cursor();
    const size_t what = size_t(c.u8()), color = size_t(c.u8());
    // The record has to be checked as well as the ranges. Both bytes are indexes: 4 and 1 give
    // handouts6 and gray, while 10 or a colour of 3 leaves out the element.
    if (!record || what >= std::size(sheets) || color >= std::size(colors))
        return;
    xml::Writer &w = p.w;
    w.empty("p:prnPr").attribute("prnWhat", sheets[what]).attribute("clrMode", colors[color]);
    w.attribute("hiddenSlides", bool(c.u8()));
    // Two reads in one chain are in order here, since C++17 evaluates the earlier call before the
    // arguments of the later one.
    w.attribute("scaleToFitPaper", bool(c.u8())).attribute("frameSlides", bool(c.u8()));
}

void writePresentationProperties(Part &presentation)
{
    Part p(presentation.all, QStringLiteral("ppt/presProps.xml"), {});
    p.w.start("p:presentationPr").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    p.w.attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main");
    // The schema wants p:prnPr before p:showPr.
    writePrintOptions(p);
    writeShow(p);
    p.finish("presentationml.presProps");
    presentation.relate("presProps", p.name);
}

void writeViewProperties(Part &presentation, bool showsComments)
{
    constexpr int OfSlides = 0;
    const Record list = presentation.deck.document().find(RtList), view = list.find(RtSlideViewInfo, OfSlides);
    const Record grid = taggedRecord(list, "___PPT10").find(RtGridSpacing);
    Part p(presentation.all, QStringLiteral("ppt/viewProps.xml"), {});
    xml::Writer &w = p.w;
    w.start("p:viewPr").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    w.attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main").attribute("showComments", showsComments);
    // For other views the attribute is left out, so programs open with their default.
    if (const int last = presentation.deck.lastView(); last == OldSlideSorter || last == OldNotesPage)
        w.attribute("lastView", last == OldSlideSorter ? "sldSorterView" : "notesView");
    if (view) {
        Cursor c = view.find(RtSlideViewInfoAtom).cursor();
        // The order in the record differs from that of the attributes: guides, grid, shapes.
        const bool showsGuides = c.u8(), snapsToGrid = c.u8(), snapsToShapes = c.u8();
        w.start("p:slideViewPr").start("p:cSldViewPr").attribute("snapToGrid", snapsToGrid);
        w.attribute("snapToObjects", snapsToShapes).attribute("showGuides", showsGuides);
        constexpr int UntilFits = 40;
        Cursor zoom = view.find(RtZoom).cursor();
        // The scale is a fraction, such as 66 of 100, and both axes get the same. Unless both
        // numbers are positive, 100 of 100 is written and the view is said to fit its window.
        const int part = zoom.i32(), whole = zoom.i32();
        const bool isKnown = part > 0 && whole > 0;
        // The flag lies at byte 48, that is 40 behind the two numbers just read.
        zoom.skip(UntilFits);
        const bool fits = !isKnown || zoom.u8();
        w.start("p:cViewPr").attribute("varScale", fits);
        w.start("p:scale");
        for (const char *axis : { "a:sx", "a:sy" })
            w.empty(axis).attribute("n", isKnown ? part : 100).attribute("d", isKnown ? whole : 100);
        w.end();
        w.empty("p:origin").attribute("x", 0).attribute("y", 0);
        w.end();
        w.start("p:guideLst");
        for (const Record &guide : view.children()) {
            if (guide.type != RtGuide)
                continue;
            Cursor place = guide.cursor();
            // Any number but 0 makes the guide upright. This read has to come before that of the
            // position.
            const bool isUpright = place.u32();
            w.empty("p:guide").attribute("orient", isUpright ? "vert" : "horz").attribute("pos", place.i32());
        }
        w.end();
        w.end();
        w.end();
    }
    if (grid) {
        Cursor c = grid.cursor();
        const int x = c.i32();
        w.empty("p:gridSpacing").attribute("cx", x).attribute("cy", c.i32());
    }
    p.finish("presentationml.viewProps");
    presentation.relate("viewProps", p.name);
}

void writeFonts(Part &presentation)
{
    static constexpr const char *cuts[] = { "p:regular", "p:bold", "p:italic", "p:boldItalic" };
    xml::Writer &w = presentation.w;
    bool isStarted = false;
    // Fonts without a file are passed over, and the list is started by the first that has one, so
    // that no empty list is written.
    for (const int number : presentation.deck.fontNumbers()) {
        const Font font = presentation.deck.font(number);
        if (std::none_of(font.files.begin(), font.files.end(), [](const Record &file) { return bool(file); }))
            continue;
        if (!std::exchange(isStarted, true))
            w.start("p:embeddedFontLst");
        w.start("p:embeddedFont").empty("p:font").attribute("typeface", font.name);
        for (size_t i = 0; i < font.files.size(); ++i) {
            const Record &file = font.files[i];
            if (!file)
                continue;
            // The name is asked for anew for each file, after the one before was added, so that no
            // two files get the same.
            const QString part = presentation.all.package.freeName(QStringLiteral("ppt/fonts/font%1.fntdata"));
            presentation.all.package.add(part, QStringLiteral("application/x-fontdata"), QByteArray(file.data, file.size));
            // The place of a file in the font tells its cut: 0 is regular, 3 is bold and italic. A
            // font must therefore not have more files than cuts has names.
            w.empty(cuts[i]).attribute("r:id", presentation.relate("font", part));
        }
        w.end();
    }
    if (isStarted)
        w.end();
}

void writeLineBreakRules(Part &presentation)
{
    constexpr uint32_t Own = 2;
    const Record rules = presentation.deck.document().find(RtEnvironment).find(RtKinsoku);
    // Only rules of the document's own are written, with the characters that may not start a line
    // in string 0 and those that may not end one in string 1.
    if (rules.find(RtKinsokuAtom).cursor().u32() != Own)
        return;
    presentation.w.empty("p:kinsoku").attribute("lang", "ja-JP").attribute("invalStChars", rules.find(RtString, 0).string());
    presentation.w.attribute("invalEndChars", rules.find(RtString, 1).string());
}

void writeNamedShows(Part &presentation)
{
    xml::Writer &w = presentation.w;
    // Counts only the shows and not other children, as p:custShow refers to this number. It also
    // tells whether the list was started.
    int id = 0;
    for (const Record &show : presentation.deck.document().find(RtNamedShows).children()) {
        if (show.type != RtNamedShow)
            continue;
        if (id == 0)
            w.start("p:custShowLst");
        w.start("p:custShow").attribute("name", show.find(RtString).string()).attribute("id", id++);
        w.start("p:sldLst");
        Cursor slides = show.find(RtNamedShowSlides).cursor();
        while (slides.left() >= 4) {
            // The names of the slides' parts must be in the table before this runs. A number that
            // isn't there is left out of the show.
            const QString slide = presentation.all.slides.value(slides.u32());
            if (!slide.isEmpty())
                w.empty("p:sld").attribute("r:id", presentation.relate("slide", slide));
        }
        w.end();
        w.end();
    }
    if (id > 0)
        w.end();
}

void writeSections(Part &presentation)
{
    constexpr uint32_t Least = 256;
    const std::vector<Record> sections = taggedRecord(presentation.deck.document().find(RtList), kSectionsTag).children();
    if (sections.empty())
        return;
    xml::Writer &w = presentation.w;
    w.start("p:extLst").start("p:ext").attribute("uri", "{521415D9-36F7-43E2-AB2F-B90AF26B5E84}");
    w.start("p14:sectionLst").attribute("xmlns:p14", "http://schemas.microsoft.com/office/powerpoint/2010/main");
    for (const Record &section : sections) {
        w.start("p14:section").attribute("name", section.find(RtString, SectionName).string()).attribute("id", section.find(RtString, SectionId).string());
        w.start("p14:sldIdLst");
        Cursor slides = section.find(RtNamedShowSlides).cursor();
        // Ids of slides start at 256 in this format: 300 stays, 3 becomes 256. They have to agree
        // with the ids in the presentation's list of slides, as no relationship is used here.
        // int64_t holds the whole range of uint32_t.
        while (slides.left() >= 4)
            w.empty("p14:sldId").attribute("id", int64_t(qMax(Least, slides.u32())));
        w.end();
        w.end();
    }
    w.end();
    w.end();
    w.end();
}

// Moves the caller's cursor over 16 bytes, to what stands behind the time. The two skipped ones
// are the day of the week. An impossible date gives an empty text, and the comment is then written
// without dt.
static QString readTime(Cursor &c)
{
    const int year = c.u16(), month = c.u16();
    c.skip(2);
    const int day = c.u16(), hour = c.u16(), minute = c.u16(), second = c.u16();
    return QDateTime(QDate(year, month, day), QTime(hour, minute, second, c.u16())).toString(Qt::ISODateWithMs);
}

void Comments::write(Part &slide, const Page &page, int number)
{
    std::vector<Record> comments;
    for (const Record &record : taggedRecord(page.record, "___PPT10").children()) {
        if (record.type == RtComment)
            comments.push_back(record);
    }
    if (comments.empty())
        return;
    Part p(slide.all, QStringLiteral("ppt/comments/comment%1.xml").arg(number), slide.colors);
    xml::Writer &w = p.w;
    w.start("p:cmLst").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    for (const Record &comment : comments) {
        // When this says no, the comments written so far stay and the part is still finished
        // below.
        if (!p.goesOn(m_authors.size() / kRecordsOfStep))
            break;
        const QString name = comment.find(RtString, 0).string(), initials = comment.find(RtString, 2).string();
        // Authors are told apart by name alone and shared by all slides, with the initials of
        // their first comment. New ones go to the end, so the ids that are already written stay
        // right.
        auto author = std::find_if(
            m_authors.begin(), m_authors.end(), [&name](const Author &known) { return known.name == name; });
        if (author == m_authors.end())
            author = m_authors.insert(author, { name, initials });
        Cursor c = comment.find(RtCommentAtom).cursor();
        // Damaged files may have a number twice.
        const int own = c.i32(), index = own > 0 && !author->numbers.contains(own) ? own : author->last + 1;
        author->numbers.insert(index);
        // As last is the highest number so far, last + 1 is free for the author: comments numbered
        // 1, 3 and 3 become 1, 3 and 4.
        author->last = qMax(author->last, index);
        const QString time = readTime(c);
        w.start("p:cm").attribute("authorId", int(author - m_authors.begin()));
        if (!time.isEmpty())
            w.attribute("dt", time);
        w.attribute("idx", index);
        // Read on a line of its own, because y follows x in the record.
        const int x = c.i32();
        w.empty("p:pos").attribute("x", x).attribute("y", c.i32());
        w.start("p:text");
        w.text(comment.find(RtString, 1).string());
        w.end();
        w.end();
    }
    p.finish("presentationml.comments");
    slide.relate("comments", p.name);
}

void Comments::writeAuthors(Part &presentation) const
{
    if (m_authors.empty())
        return;
    Part p(presentation.all, QStringLiteral("ppt/commentAuthors.xml"), {});
    xml::Writer &w = p.w;
    w.start("p:cmAuthorLst").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    // The id is the place in the list, the same that write() gave as authorId. The highest number
    // used goes to lastIdx, so that programs can number new comments behind it.
    for (size_t i = 0; i < m_authors.size(); ++i) {
        const Author &author = m_authors[i];
        w.empty("p:cmAuthor").attribute("id", int(i)).attribute("name", author.name);
        w.attribute("initials", author.initials).attribute("lastIdx", author.last).attribute("clrIdx", int(i));
    }
    p.finish("presentationml.commentAuthors");
    presentation.relate("commentAuthors", p.name);
}

}
