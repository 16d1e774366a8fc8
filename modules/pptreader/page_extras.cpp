#include "modules/pptreader/page_extras.h"

#include <QDateTime>

#include <algorithm>

namespace ppt {

namespace {

constexpr const char *kSides[] = { "l", "u", "r", "d", "lu", "ru", "ld", "rd" };
constexpr const char *kAcross[] = { "vert", "horz" }, *kAlong[] = { "horz", "vert" };
constexpr const char *kZooms[] = { "out", "in" };

struct Effect {
    int number;
    const char *name;
    const char *const *directions = nullptr;
    int count = 0;
};
constexpr Effect kEffects[] = { { 1, "p:random" }, { 2, "p:blinds", kAcross, 2 }, { 3, "p:checker", kAlong, 2 },
    { 4, "p:cover", kSides, 8 }, { 5, "p:dissolve" }, { 6, "p:fade" }, { 7, "p:pull", kSides, 8 },
    { 8, "p:randomBar", kAlong, 2 }, { 9, "p:strips", kSides, 8 }, { 10, "p:wipe", kSides, 4 },
    { 11, "p:zoom", kZooms, 2 }, { 13, "p:split" }, { 17, "p:diamond" }, { 18, "p:plus" }, { 19, "p:wedge" },
    { 20, "p:push", kSides, 4 }, { 21, "p:comb", kAlong, 2 }, { 22, "p:newsflash" }, { 23, "p:fade" },
    { 26, "p:wheel" }, { 27, "p:circle" } };

}

void writeTransition(Part &part, const Record &slide)
{
    enum Flag { OnClick = 1, LoopsSound = 0x40, StopsSound = 0x100, ByTime = 0x400 };
    static constexpr const char *speeds[] = { "slow", "med", "fast" };
    const Record record = slide.find(RtSlideShowInfo);
    Cursor c = record.cursor();
    const int time = c.i32();
    QString soundName;
    const QString sound = part.relateSound(c.u32(), &soundName);
    const int direction = c.u8(), number = c.u8(), flags = c.u16(), speed = c.u8();
    const auto effect = std::find_if(
        std::begin(kEffects), std::end(kEffects), [number](const Effect &e) { return e.number == number; });
    const bool hasEffect = effect != std::end(kEffects);
    const bool isHeard = !sound.isEmpty() || flags & StopsSound;
    if (!record || (!hasEffect && !isHeard && flags & OnClick && !(flags & ByTime)))
        return;
    xml::Writer &w = part.w;
    w.start("p:transition").attribute("spd", speeds[qMin(speed, 2)]);
    if (!(flags & OnClick))
        w.attribute("advClick", false);
    if (flags & ByTime)
        w.attribute("advTm", qMax(0, time));
    if (hasEffect) {
        constexpr int Split = 13, Wheel = 26;
        w.empty(effect->name);
        if (effect->directions && direction < effect->count)
            w.attribute("dir", effect->directions[direction]);
        if (number == Split)
            w.attribute("orient", kAlong[direction >> 1 & 1]).attribute("dir", kZooms[direction & 1]);
        if (number == Wheel)
            w.attribute("spokes", qBound(1, direction, 8));
    }
    if (isHeard) {
        w.start("p:sndAc");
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
    w.end();
}

void writeShowSettings(Part &presentation)
{
    enum Flag { ByTime = 1, WithoutAnimation = 2, InWindow = 0x10, Kiosk = 0x20, Loops = 0x80 };
    constexpr int FlagsAt = 76;
    Cursor c = presentation.deck.document().find(RtShowSettings).cursor();
    c.skip(FlagsAt);
    if (!c.left())
        return;
    const int flags = c.u16();
    Part p(presentation.all, QStringLiteral("ppt/presProps.xml"), {});
    xml::Writer &w = p.w;
    w.start("p:presentationPr").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    w.start("p:showPr").attribute("loop", bool(flags & Loops)).attribute("useTimings", bool(flags & ByTime));
    w.attribute("showAnimation", !(flags & WithoutAnimation));
    w.empty(flags & Kiosk ? "p:kiosk" : flags & InWindow ? "p:browse" : "p:present");
    p.finish("presentationml.presProps");
    presentation.relate("presProps", p.name);
}

void writeNamedShows(Part &presentation)
{
    xml::Writer &w = presentation.w;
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

static QString readTime(Cursor &c)
{
    const int year = c.u16(), month = c.u16();
    c.skip(2);
    const int day = c.u16(), hour = c.u16(), minute = c.u16(), second = c.u16();
    c.skip(2);
    return QDateTime(QDate(year, month, day), QTime(hour, minute, second)).toString(Qt::ISODate);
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
        const QString name = comment.find(RtString, 0).string(), initials = comment.find(RtString, 2).string();
        auto author = std::find_if(
            m_authors.begin(), m_authors.end(), [&name](const Author &known) { return known.name == name; });
        if (author == m_authors.end())
            author = m_authors.insert(author, { name, initials });
        Cursor c = comment.find(RtCommentAtom).cursor();
        c.skip(4);
        const QString time = readTime(c);
        w.start("p:cm").attribute("authorId", int(author - m_authors.begin()));
        if (!time.isEmpty())
            w.attribute("dt", time);
        w.attribute("idx", ++author->count);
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
    for (size_t i = 0; i < m_authors.size(); ++i) {
        const Author &author = m_authors[i];
        w.empty("p:cmAuthor").attribute("id", int(i)).attribute("name", author.name);
        w.attribute("initials", author.initials).attribute("lastIdx", author.count).attribute("clrIdx", int(i));
    }
    p.finish("presentationml.commentAuthors");
    presentation.relate("commentAuthors", p.name);
}

}
