// Comments, sections, custom shows and the settings of the slide show.
#include "modules/pptxrw/deck_reader.h"

#include "core/base/strings.h"
#include "core/drawing/color.h"
#include "core/drawing/mru_colors.h"
#include "core/maths/math_settings.h"
#include "modules/pptxrw/comment_threads.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/view_settings.h"
#include "modules/pptxrw/words.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comment_numbers.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"

#include <QDateTime>

namespace pptxrw {

using namespace xml::literals;
using zbase::tv_stdptr;

// The settings are created only when the presentation can't give any. If creating fails too, the
// pointer comes back null, so callers have to test it before use.
tv_stdptr<ISlideShowSettings> DeckReader::showSettings()
{
    tv_stdptr<ISlideShowSettings> settings;
    if (FAILED(m_presentation->getSlideShowSettings(settings.put())))
        m_presentation->createSlideShowSettings(settings.put());
    return settings;
}

// Expects the reader on the element that holds the math properties. Of its children only brkBin
// counts, and the settings are handed to the presentation even when none was found.
static void readMathSettings(xml::Reader &reader, IPresentation *presentation)
{
    tv_stdptr<IKOMathSettings> settings;
    if (FAILED(createMathSettings(presentation->getDataLayer(), settings.put())))
        return;
    for (xml::Children rule(reader); rule.next();) {
        // The position of a word in kOperatorBreaks is the number that SetBreakBin gets, so
        // reordering that table changes the meaning of files. A word that isn't in it leaves the
        // setting as it was created.
        for (int i = 0; i < int(std::size(kOperatorBreaks)); ++i) {
            if (reader.name() == "brkBin"_x && reader.string(xml::Ns::Maths, "val"_x) == QLatin1String(kOperatorBreaks[i]))
                settings->SetBreakBin(i);
        }
    }
    presentation->setMathSettings(settings.get());
}

// Each extension is told apart by its uri alone. Math settings, guides and sections are turned
// into parts of the presentation, while any other extension is kept as markup.
void DeckReader::readExtensions(dml::ReadContext &c)
{
    for (xml::Children extension(c.xml); extension.next();) {
        if (c.xml.string("uri"_x) == QLatin1String(kMathExtension)) {
            // The extension element is only a wrapper, so this loop steps to the element inside
            // it, which is where readMathSettings expects the reader to be.
            for (xml::Children properties(c.xml); properties.next();)
                readMathSettings(c.xml, m_presentation);
            continue;
        }
        if (c.xml.string("uri"_x) == QLatin1String(kGuidesExtension)) {
            for (xml::Children list(c.xml); list.next();)
                readGuides(c.xml, m_presentation);
            continue;
        }
        if (c.xml.string("uri"_x) != QLatin1String("{521415D9-36F7-43E2-AB2F-B90AF26B5E84}")) {
            // The continue matters: without it an extension with another uri would go on to be
            // read as a list of sections.
            dml::keepElement(c, "presentation/extLst");
            continue;
        }
        for (xml::Children list(c.xml); list.next();)
            readSections(c.xml);
    }
}

// Expects the reader on the list of sections. The slides lie two levels below a section, first
// their list and then the entries, hence the two nested loops.
void DeckReader::readSections(xml::Reader &reader)
{
    tv_stdptr<ISections> sections;
    if (FAILED(m_presentation->getSections(sections.put())))
        return;
    constexpr int Most = 2000; // panes go through all of them for each slide
    int count = 0;
    // The count is tested before next(), so after 2000 sections the reader isn't moved to another
    // one.
    for (xml::Children child(reader); count < Most && child.next(); ++count) {
        tv_stdptr<ISection> section;
        // Sections inserted before a failure stay in the presentation.
        if (FAILED(sections->createSection(section.put())))
            return;
        section->setName(wstr(reader.string("name"_x)));
        section->setIdentifier(wstr(reader.string("id"_x)));
        for (xml::Children list(reader); list.next();) {
            for (xml::Children slide(reader); slide.next();) {
                // Entries name slides by the id used in the file, which m_numbers turns into a
                // slide number. 0 stands for an id without a slide, and such an entry is left out
                // of the section.
                if (const int number = m_numbers.ofId(unsigned(reader.integer("id"_x))))
                    section->insertSlide(number, -1);
            }
        }
        sections->insertSection(section.get(), -1);
    }
}

// Goes through the main part on its own just to collect the names of the custom shows by id. It
// has to run before readShowSettings, which finds the chosen show's name in this map.
void DeckReader::readShowNames()
{
    xml::Reader reader(markupOf(m_main));
    if (!reader.readRoot())
        return;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "custShowLst"_x)
            continue;
        for (xml::Children show(reader); show.next();)
            m_host.showNames.insert(std::max(0, int(reader.integer("id"_x))), reader.string("name"_x));
    }
}

// Creating the list is tried only when getting it fails, and without either nothing is read. A
// show is added under its id first, then named and filled with slides.
void DeckReader::readNamedShows(dml::ReadContext &c)
{
    const tv_stdptr<ISlideShowSettings> settings = showSettings();
    tv_stdptr<INamedSlideShows> shows;
    if (!settings
        || (FAILED(settings->GetNamedSlideShows(shows.put())) && FAILED(settings->CreateNamedSlideShows(shows.put()))))
        return;
    constexpr int Most = 2000, Longest = 10000; // menus name all shows, and each slide goes through all of its show
    int read = 0;
    for (xml::Children child(c.xml); read < Most && child.next(); ++read) {
        tv_stdptr<INamedSlideShow> show;
        const QString name = c.xml.string("name"_x);
        // Negative ids become 0, just as in readShowNames, so that both know a show by the same
        // number.
        const int id = std::max(0, int(c.xml.integer("id"_x)));
        if (FAILED(shows->Add(show.put(), -1, id)))
            return;
        show->SetName(wstr(name));
        int count = 0;
        for (xml::Children list(c.xml); list.next();) {
            // Some come several times.
            for (xml::Children slide(c.xml); slide.next();) {
                // Unlike sections, shows name their slides by relationship: the id leads to a
                // target part and that part to a slide number. With no package, an unknown id or
                // an external target, the number is 0.
                const opc::Relationship *way = m_package ? m_package->relationships(c.part).find(c.xml.relation("id"_x)) : nullptr;
                const int number = way && !way->external ? m_numbers.ofPart(way->target) : 0;
                // The position advances only when a slide is stored, which leaves no gaps: if the
                // second of three entries has no slide, the others get positions 0 and 1. Entries
                // past the limit are passed over.
                if (number && count < Longest)
                    show->SetSlideId(makeSlideId(CategorySlide, uint32_t(number)), count++);
            }
        }
    }
}

// Collects the colours in file order and then adds them from the back. From A, B, C the calls are
// C, B, A, so the newest is added last, as if the user had just picked it.
void DeckReader::readExtraColors(xml::Reader &reader)
{
    std::vector<uint32_t> newestFirst;
    for (xml::Children child(reader); child.next();) {
        // The value has no alpha, so the top byte is set to opaque: FF8000 becomes 0xFFFF8000.
        // Text that isn't a hexadecimal number gives 0 and so opaque black. Other kinds of colour
        // are skipped.
        if (reader.name() == "srgbClr"_x)
            newestFirst.push_back(0xFF000000 | reader.string("val"_x).toUInt(nullptr, 16));
    }
    // A call that succeeds but gives no list also leads to creating one. Should that fail as well,
    // the test of colors in the loop below ends it at once.
    tv_stdptr<IKMruColors> colors;
    if (FAILED(m_presentation->getMruColors(colors.put())) || !colors)
        m_presentation->createMruColors(colors.put());
    for (auto color = newestFirst.rbegin(); colors && color != newestFirst.rend(); ++color)
        colors->add(*color);
}

// Hands each child of the root to the method that knows it and keeps the others by name. If the
// part can't be read, the presentation's settings stay untouched.
void DeckReader::readPresentationProperties(const QString &part, zav::RawParts *raw)
{
    xml::Reader reader(markupOf(part));
    if (!reader.readRoot())
        return;
    dml::ReadContext c = context(reader, part);
    // Must be set before the loop, because the methods called there keep unknown markup through
    // this same context.
    c.raw = raw;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "showPr"_x)
            readShowSettings(c);
        else if (reader.name() == "prnPr"_x)
            readPrintSettings(c);
        else if (reader.name() == "clrMru"_x)
            readExtraColors(reader);
        else
            keepNamed(c, child, "presentationPr");
    }
}

// The attributes have to be read before the loop over the children: once next() has moved the
// reader, the same calls answer for the child instead.
void DeckReader::readShowSettings(dml::ReadContext &c)
{
    const tv_stdptr<ISlideShowSettings> settings = showSettings();
    if (!settings)
        return;
    // This is a reference to the reader that the loop moves, so name() and the attribute calls in
    // the switch always concern the current child.
    const xml::Reader &xml = c.xml;
    settings->SetLoopUntilStopped(xml.boolean("loop"_x));
    // The file says whether narration is played and the setting whether it is left out, so the
    // value is turned round: a true showNarration stores false.
    settings->SetShowWithoutNarration(!xml.boolean("showNarration"_x));
    settings->SetShowWithAnimation(xml.boolean("showAnimation"_x, true));
    settings->SetAdvanceMode(
        xml.boolean("useTimings"_x, true) ? ISlideShowSettings::AdvanceOnTime : ISlideShowSettings::AdvanceManually);
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "present"_x: settings->SetShowType(ISlideShowSettings::ShowBySpeaker); break;
        case "browse"_x:
            settings->SetShowType(ISlideShowSettings::ShowInWindow);
            settings->SetShowScrollbar(xml.boolean("showScrollbar"_x, true));
            break;
        case "kiosk"_x:
            settings->SetShowType(ISlideShowSettings::ShowAtKiosk);
            settings->SetRestartTime(int(xml.integer("restart"_x, 300000)));
            break;
        case "sldAll"_x: settings->SetRangeType(ISlideShowSettings::ShowAll); break;
        case "sldRg"_x:
            settings->SetRangeType(ISlideShowSettings::ShowRange);
            settings->SetStartSlide(int(xml.integer("st"_x)));
            settings->SetEndSlide(int(xml.integer("end"_x)));
            break;
        case "custShow"_x:
            settings->SetRangeType(ISlideShowSettings::ShowNamed);
            // The file refers to the show by id but the settings hold its name, so showNames must
            // have been filled by then.
            settings->SetSlideShowName(wstr(m_host.showNames.value(int(xml.integer("id"_x)))));
            break;
        case "penClr"_x: settings->SetPointerColor(dml::readColorInside(c)); break;
        case "extLst"_x: dml::keepElement(c, "showPr/extLst"); break;
        }
    }
}

// The attributes are read before the loop for the same reason as in readShowSettings. Children of
// the element aren't interpreted, only kept as markup.
void DeckReader::readPrintSettings(dml::ReadContext &c)
{
    tv_stdptr<IPrintOption> options;
    if (FAILED(m_presentation->getPrintOptions(options.put())))
        return;
    const xml::Reader &xml = c.xml;
    // They are shown and changed without losing what the user chose for other documents.
    options->setKeepCurrent(0);
    options->setDocumentCopyMode(1);
    options->setOutputTypeAndKeyword(wordIndex(xml, "prnWhat"_x, kPrintedSheets, IPrintOption::PrintSlides));
    options->setPrintColorType(wordIndex(xml, "clrMode"_x, kPrintedColors, 1));
    options->setPrintHidden(xml.boolean("hiddenSlides"_x));
    options->setFitToPage(xml.boolean("scaleToFitPaper"_x));
    options->setFrameSlides(xml.boolean("frameSlides"_x));
    for (xml::Children child(c.xml); child.next();)
        dml::keepElement(c, "prnPr/extLst");
}

// Adds every author as new under the id from the file, without looking for one of the same name.
// Comments can then refer to their authors by the file's own ids, unlike after adoptAuthors.
void DeckReader::readAuthors(const QString &part)
{
    xml::Reader reader(markupOf(part));
    tv_stdptr<ICommentAuthors> authors;
    if (!reader.readRoot() || FAILED(m_presentation->getCommentAuthors(authors.put())))
        return;
    dml::ReadContext c = context(reader, part);
    for (xml::Children child(reader); child.next();) {
        tv_stdptr<ICommentAuthor> author;
        if (FAILED(authors->New(author.put())))
            return;
        author->SetId(int(reader.integer("id"_x)));
        author->SetName(wstr(reader.string("name"_x)));
        author->SetInitials(wstr(reader.string("initials"_x)));
        author->SetLastIndex(int(reader.integer("lastIdx"_x)));
        author->SetColorIndex(int(reader.integer("clrIdx"_x)));
        // Ties the markup kept inside to this author's record rather than to the presentation as a
        // whole.
        withRawParts(c, recordOf(author.get()), [&] {
            for (xml::Children detail(reader); detail.next();)
                dml::keepElement(c, "cmAuthor");
        });
    }
}

// Maps author ids of the file to those of a presentation that has authors of its own, matching by
// name and initials. If the file's author 0 is found here as 4, the map holds 0 to 4. Later calls
// return at once.
void DeckReader::adoptAuthors()
{
    xml::Reader reader(markupOf(related(m_main, "commentAuthors")));
    tv_stdptr<ICommentAuthors> authors;
    if (m_authors)
        return;
    // Filled in before anything can fail: even an empty map tells authorHere and readComments that
    // ids of the file mustn't be taken as ids of this presentation.
    m_authors.emplace();
    if (!reader.readRoot() || FAILED(m_presentation->getCommentAuthors(authors.put())))
        return;
    for (xml::Children child(reader); child.next();) {
        m_authors->insert(int(reader.integer("id"_x)),
            authors->FindOrAdd(wstr(reader.string("name"_x)), wstr(reader.string("initials"_x))));
    }
}

/// A comment of nobody mustn't become that of whoever gets its author's number next.
int DeckReader::authorHere(int id, ICommentAuthors *authors) const
{
    tv_stdptr<ICommentAuthor> known;
    // Once there is a map, it alone decides, even if the presentation happens to have an author
    // with that id. Without one, the id is good as it stands if such an author exists.
    if (m_authors ? m_authors->contains(id) : SUCCEEDED(authors->FindById(id, known.put())))
        return m_authors ? m_authors->value(id) : id;
    // All comments with unknown authors end up with this one author, since it is found again after
    // the first time.
    return authors->FindOrAdd(u"?", u"?");
}

void DeckReader::readComments(const QString &slidePart, ISlide *slide)
{
    // An inch is 576 units or 1440 twips, which makes 2.5. A position of 576 becomes 1440, and 3
    // becomes 7 because the fraction of 7.5 is cut off.
    constexpr double TwipsPerUnit = 2.5; // places count in 1/576 inch
    tv_stdptr<ICommentAuthors> authors;
    if (FAILED(m_presentation->getCommentAuthors(authors.put())))
        return;
    // Comes before the comments part is looked for, so a slide that has threads but no such part
    // still gets them.
    if (m_package)
        readThreads(*m_package, m_main, slidePart, slide, authors.get(), m_pictures.get());
    const QString part = related(slidePart, "comments");
    xml::Reader reader(markupOf(part));
    tv_stdptr<IComments> comments;
    if (!reader.readRoot() || FAILED(slide->getComments(comments.put())))
        return;
    dml::ReadContext c = context(reader, part);
    CommentNumbers numbers(m_presentation);
    for (xml::Children child(reader); child.next();) {
        tv_stdptr<IComment> comment;
        // The name is tested first, so that no empty comment is added for an element of another
        // kind.
        if (reader.name() != "cm"_x || FAILED(comments->Add(comment.put())))
            continue;
        const int author = int(reader.integer("authorId"_x)), number = int(reader.integer("idx"_x));
        // Must come before the choice of number below, which compares the stored author with the
        // file's. Without a map, a known author 3 stays 3 and the comment keeps its idx; an
        // unknown 3 becomes the author "?", and numbers deals with the comment.
        comment->SetAuthorId(authorHere(author, authors.get()));
        // Into a presentation that has comments already, or among those of others.
        if (m_authors || comment->GetAuthorId() != author)
            numbers.add(comment.get(), author, number);
        else
            comment->SetIndex(number);
        // His next comment must not get the number of one that came with a slide.
        tv_stdptr<ICommentAuthor> writer;
        // The last index only ever grows: with 5 stored, a comment numbered 3 leaves it at 5 and
        // one numbered 8 raises it to 8.
        if (SUCCEEDED(authors->FindById(comment->GetAuthorId(), writer.put())))
            writer->SetLastIndex(qMax(writer->GetLastIndex(), comment->GetIndex()));
        // A missing or malformed date isn't an error; the comment is kept and SetDate just isn't
        // called.
        const QDateTime date = QDateTime::fromString(reader.string("dt"_x), Qt::ISODateWithMs);
        if (date.isValid()) {
            const QDate day = date.date();
            const QTime time = date.time();
            comment->SetDate(day.year(), day.month(), day.dayOfWeek(), day.day(), time.hour(), time.minute(),
                time.second(), time.msec());
        }
        // Position and text go into the comment itself, and any other child is kept as markup with
        // its record.
        withRawParts(c, recordOf(comment.get()), [&] {
            for (xml::Children detail(reader); detail.next();) {
                if (reader.name() == "pos"_x)
                    comment->SetPosition(
                        int(reader.integer("x"_x) * TwipsPerUnit), int(reader.integer("y"_x) * TwipsPerUnit));
                else if (reader.name() == "text"_x)
                    comment->SetText(wstr(reader.text()));
                else
                    dml::keepElement(c, "cm");
            }
        });
    }
    // Belongs after the loop, when all comments that need another number have been added.
    numbers.finish();
}

}
