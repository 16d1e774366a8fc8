/*
 * Writes the masters, slides and notes pages of a presentation as nested elements with attribute
 * lists. addSteps queues the work; each page method opens its element, writes its attributes and
 * hands the shapes to a KExportClient, whose steps run later. What belongs behind the shapes, the
 * closing of the element included, is therefore queued too, which needs steps added by a running
 * step to come before those already waiting. writeSlideBaseAttributes also makes its page the
 * current one of the environment, so it has to run before colours and text styles are asked for.
 * Packaged pieces, such as theme and layout, go along with the attributes.
 */
#include "vyn/io/content/page_source.h"

#include "core/base/stream.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/store/raw_parts.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/export_client.h"
#include "vyn/io/content/interactions.h"
#include "vyn/io/content/timing_source.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/records/sound_effect.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_versions.h"

#include <QDateTime>

using namespace drawing;
using zbase::tv_stdptr;

KPageSource::KPageSource(KVynExportEnv &env, KContentWriter &out, TellingSteps &steps)
    : m_env(env)
    , m_out(out)
    , m_steps(steps)
{
}

void KPageSource::writeDrawing(ISlideBase *page, KExportClient::Colors colors)
{
    // emplace destroys the exporter of the page before, so the steps of that page must be done by
    // now. The member keeps the new one alive for its own steps, which run after this returns.
    m_drawing.emplace(m_env, m_out, m_steps, page, colors);
    m_drawing->writeDrawing();
}

void writeTags(KContentWriter &out, IKTags *tags, KAttributes &list)
{
    if (!tags || !tags->count())
        return;
    KAttributes *all = out.appendNewAttributes();
    for (int i = 0; i < tags->count(); ++i) {
        KAttributes *tag = out.appendNewAttributes();
        tag->addString(content::TagName, tags->nameAt(i)).addString(content::TagValue, tags->valueAt(i));
        all->addPointer(content::TagEntry, tag);
    }
    list.addPointer(content::Tags, all);
}

void writeMacros(KContentWriter &out, const zav::RawParts &kept)
{
    for (const zav::RawParts::Part &part : kept.parts()) {
        KAttributes list;
        if (!isMacroPart(part.name) || !part.bytes)
            continue;
        // The id is what follows the first # of the owner, and empty when there is none: a#b gives
        // b.
        list.addString(content::Name, part.name).addString(content::MacroPartId, part.owner.section(QLatin1Char('#'), 1));
        out.element(content::MacroProject, list.addBytes(content::Bytes, part.bytes->read()));
    }
}

// ---- What all pages say ----

void KPageSource::writeSlideBaseAttributes(ISlideBase *page, KAttributes &list)
{
    // Comes first because the colours below, and the text styles that callers write next, are
    // asked of the environment, not of the page.
    m_env.setCurrentSlide(page);
    constexpr Color::SchemeColor eight[] = { Color::Background1, Color::Text1, Color::Background2, Color::Text2,
        Color::Accent1, Color::Accent2, Color::Hyperlink, Color::FollowedHyperlink };
    KAttributes *colors = m_out.appendNewAttributes();
    // The place in the array is added to the first tag, so the order is part of the format. The
    // mask drops the opacity: 0xFFFF0000 is written as 0xFF0000.
    for (size_t i = 0; i < std::size(eight); ++i)
        colors->addInt(content::SchemeColor0 + uint32_t(i), int32_t(m_env.colors().toRgb(Color(eight[i])).rgb() & 0xFFFFFF));
    list.addPointer(content::ColorScheme, colors);
    list.addInt(content::PageId, idOf(page));
    writeTransitionAttributes(page, list);
}

void headerFooterAttributes(ISlideBase *page, KAttributes &list)
{
    enum Flag { Date = 1, Today = 2, FixedDate = 4, Number = 8, Header = 0x10, Footer = 0x20 };
    tv_stdptr<IHeaderFooter> settings;
    if (FAILED(page->getHeadersFooters(settings.put())) || !settings)
        return;
    // A failed call gives an empty text, which is left out below; for the date it also means
    // today's.
    const auto textOf = [&settings](HRESULT (IHeaderFooter::*get)(BSTR *)) {
        zbase::tv_bstr text;
        return SUCCEEDED((settings.get()->*get)(text.put())) ? text.toQString() : QString();
    };
    const QString date = textOf(&IHeaderFooter::GetUserDate);
    const bool isToday = date.isEmpty() || settings->GetTodayDateFlag();
    // Today is set even if the date is not shown, FixedDate only if it is. A shown date with its
    // own text and no today flag gives 1 + 4 = 5, one without text 2 + 1 = 3.
    int flags = isToday ? Today : 0;
    if (settings->GetDateFlag())
        flags |= isToday ? Date : Date | FixedDate;
    flags |= (settings->GetSlideNumberFlag() ? Number : 0) | (settings->GetHeaderFlag() ? Header : 0) | (settings->GetFooterFlag() ? Footer : 0);
    list.addInt(content::HeaderFooterFlags, flags).addInt(content::DateFormat, settings->GetFormatId());
    for (const auto &[id, text] : { std::pair<uint32_t, QString> { content::DateText, date },
             { content::HeaderText, textOf(&IHeaderFooter::GetHeader) }, { content::FooterText, textOf(&IHeaderFooter::GetFooter) } }) {
        if (!text.isEmpty())
            list.addString(id, text);
    }
}

void KPageSource::writeTransitionAttributes(ISlideBase *page, KAttributes &list)
{
    const int category = page->getCategory();
    if (category == CategoryNotesPage || category == CategoryNotesMaster || category == CategoryHandoutMaster)
        return;
    const KEzuSlideTransition transition = slideTransition(page);
    KAttributes *entry = m_out.appendNewAttributes();
    entry->addInt(content::TransitionEffect, transition.effect).addInt(content::TransitionSpeed, transition.speed);
    entry->addBool(content::AdvancesOnClick, transition.advanceOnClick);
    // The time is written either way; which attribute holds it tells whether an advance time is
    // set, and 0 counts as set.
    entry->addInt(transition.advanceTime >= 0 ? content::AdvanceTime : content::RestingTime, transition.timeToAdvance());
    entry->addInt(content::SoundKind, transition.sound.kind).addBool(content::SoundLoops, transition.sound.loops);
    if (transition.sound.kind == KEzuSoundEffect::Plays)
        entry->addInt(content::TransitionSound, m_env.registerSound(transition.sound.data, transition.sound.name));
    list.addPointer(content::TransitionList, entry);
}

/// Where old files can't say which it is, or how long it takes.
void KPageSource::writeLaterTransition(ISlideBase *page)
{
    const KEzuSlideTransition transition = slideTransition(page);
    // A duration of 0 is enough for the piece; nothing is added for an old effect with a negative
    // one.
    if (transition.effect > TransitionEffect::LastInOldFiles || transition.duration >= 0)
        writePiece(m_out, content::KeptTransition, page, PresentationPiece::Transition);
}

QByteArray pieceOf(ISlideBase *page, PresentationPiece piece)
{
    tv_stdptr<IStream> stream;
    // Only S_OK counts: other success codes such as S_FALSE, and a stream that can't be made, give
    // empty bytes.
    const bool isThere = SUCCEEDED(_XCreateFastStreamSpecial(stream.put())) && exportPiece(stream.get(), page, piece) == S_OK;
    return isThere ? readWholeStream(stream.get()) : QByteArray();
}

void writePiece(KContentWriter &out, uint32_t tag, ISlideBase *page, PresentationPiece piece, int number)
{
    KAttributes list;
    // The piece isn't even built once the writer is no longer ok. An empty one writes no element,
    // so callers needn't ask whether the page has it.
    if (const QByteArray bytes = out.isOk() ? pieceOf(page, piece) : QByteArray(); !bytes.isEmpty())
        out.element(tag, list.addInt(content::PartNumber, number).addBytes(content::Bytes, bytes));
}

void KPageSource::writeDesign(ISlideBase *master)
{
    if (master->getCategory() != CategoryHandoutMaster) // which has none
        writePiece(m_out, content::KeptTextStyles, master, PresentationPiece::TextStyles);
    writePiece(m_out, content::KeptTheme, master, PresentationPiece::Theme);
    writePiece(m_out, content::KeptColorMapping, master, PresentationPiece::ColorMapping);
}

// ---- Masters ----

bool isCarriedByMaster(ISlideLayout *layout)
{
    // Goes before the check for use, which would return true for an unused layout with macros:
    // writeMaster packs carried layouts without calling writeMacros for them, while
    // writeLayoutAsMaster does call it.
    if (!macrosOf(layout).isEmpty())
        return false;
    if (!layout->isUsed()) // others would take it for one more design
        return true;
    VynShapeTree *tree = layout->getShapeTree();
    for (int i = 0; i < tree->childCount(); ++i) {
        if (!tree->childAt(i)->isPlaceholder())
            return false;
    }
    // Slides on a carried layout are told to follow the master directly, so a background, hidden
    // master shapes or a colour mapping of the layout's own rule it out.
    return !layout->getBackground(0) && layout->displayMasterShapes() && !layout->getSchemeColorMapping();
}

static bool hasOwnColors(ISlideBase *page)
{
    return page->getSchemeColorMapping() || page->getThemeOverride();
}

// A slide on a carried layout follows the master above it; on another layout it follows that
// layout, which is written as a master itself. Null when the slide follows no layout.
static ISlideBase *followedInOldFiles(ISlide *slide)
{
    auto *layout = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
    return layout && isCarriedByMaster(layout) ? static_cast<ISlideBase *>(layout->getFollowedSlide()) : layout;
}

void KPageSource::addSteps()
{
    IDesigns *designs = m_env.presentation()->designs();
    const auto end = [this] { m_out.end(); };
    m_steps.add([this] { m_out.start(content::Masters); });
    for (int i = 0; IMaster *master = designs->masterItem(i); ++i) {
        // Names are gathered now, not in a step, so that uniqueMasterName knows those of all
        // masters before the first layout or copy is named.
        const WCHAR *name = nullptr;
        if (SUCCEEDED(master->design()->getName(&name)))
            m_names.append(toQString(name));
        m_steps.add([=] {
            if (m_out.step())
                writeMaster(master, i + 1);
        });
    }
    for (int i = 0; IMaster *master = designs->masterItem(i); ++i) {
        for (int n = 0; n < master->followLayoutCount(); ++n) {
            ISlideLayout *layout = master->followLayout(n);
            // Numbers count from 1 and keep the layout's place among all of its master: of three
            // with the second carried, 1 and 3 are written here.
            if (!isCarriedByMaster(layout))
                m_steps.add([=] { writeLayoutAsMaster(layout, i + 1, n + 1); });
        }
    }
    m_steps.add(end);
    // Runs at once, as the loop below needs the number of copies. m_copies must not change after
    // that, since the steps hold indexes into it.
    findCopies();
    m_steps.add([this] { m_out.start(content::MasterCopies); });
    for (size_t i = 0; i < m_copies.size(); ++i)
        m_steps.add([=] { writeCopy(i); });
    m_steps.add(end);
    for (ISlideBase *master : { static_cast<ISlideBase *>(m_env.presentation()->handoutMaster()), static_cast<ISlideBase *>(m_env.presentation()->notesMaster()) }) {
        if (master)
            m_steps.add([=] { writePageMaster(master); });
    }

    ISlides *slides = m_env.presentation()->slides();
    int count = 0;
    slides->getCount(&count);
    m_steps.add([=] {
        m_out.expect(uint64_t(count));
        m_out.start(content::Slides);
    });
    for (int i = 0; ISlide *slide = slides->item(i); ++i) {
        m_steps.add([=] {
            if (m_out.step())
                writeSlide(slide);
        });
    }
    m_steps.add(end);
}

void KPageSource::writeMaster(IMaster *master, int number)
{
    m_out.start(content::Master);
    KAttributes list;
    writeSlideBaseAttributes(master, list);
    const WCHAR *name = nullptr;
    master->design()->getName(&name);
    list.addString(content::Name, toQString(name)).addInt(content::MasterNumber, number).addBool(content::IsMainMaster, true);
    int isPreserved = 0;
    master->design()->getPreserved(&isPreserved);
    list.addBool(content::IsPreserved, isPreserved);
    tv_stdptr<IKTags> tags;
    master->getTags(tags.put(), false);
    writeTags(m_out, tags.get(), list);
    headerFooterAttributes(master, list);
    m_out.attributes(list);
    writeTextStyles(m_out, m_env.textStyles());
    writeDrawing(master);
    // Behind the shapes, whose steps writeDrawing has just added; calling end() directly would
    // close the element before them.
    m_steps.add([=] {
        writeSlideTiming(m_env, m_out, master);
        writeMacros(m_out, master->getRecord()->rawParts());
        writeLaterTransition(master);
        // Carried layouts go along as pieces under their place from 1, the same number that
        // writeSlide gives as LayoutNumber.
        for (int i = 0; i < master->followLayoutCount(); ++i) {
            if (isCarriedByMaster(master->followLayout(i)))
                writePiece(m_out, content::KeptLayout, master->followLayout(i), PresentationPiece::Layout, i + 1);
        }
        writeDesign(master);
        m_out.end();
    });
}

QString KPageSource::uniqueMasterName(QString base)
{
    // A number in front is taken off first, so 2_Plain is counted as Plain and doesn't become
    // 1_2_Plain. A name such as 42 has no underscore and stays whole.
    bool isNumbered = false;
    base.section(QLatin1Char('_'), 0, 0).toInt(&isNumbered);
    if (isNumbered && base.contains(QLatin1Char('_')))
        base = base.section(QLatin1Char('_'), 1);
    QString name;
    // With 1_Plain taken this gives 2_Plain, which joins the names, so the next call for the same
    // base gets 3_Plain.
    for (int n = 1; name.isEmpty() || m_names.contains(name); ++n)
        name = QStringLiteral("%1_%2").arg(n).arg(base);
    m_names.append(name);
    return name;
}

void KPageSource::writeLayoutAsMaster(ISlideLayout *layout, int masterNumber, int layoutNumber)
{
    // The cast relies on the layout following a master; the name written below is made from that
    // master's design.
    auto *master = static_cast<IMaster *>(layout->getFollowedSlide());
    const WCHAR *name = nullptr;
    master->design()->getName(&name);
    m_out.start(content::Master);
    KAttributes list;
    writeSlideBaseAttributes(layout, list);
    list.addString(content::Name, uniqueMasterName(toQString(name)));
    list.addInt(content::MasterNumber, masterNumber).addInt(content::LayoutNumber, layoutNumber);
    m_out.attributes(list);
    writeTextStyles(m_out, m_env.textStyles());
    writeDrawing(layout);
    m_steps.add([=] {
        writeSlideTiming(m_env, m_out, layout);
        writeMacros(m_out, layout->getRecord()->rawParts());
        writePiece(m_out, content::KeptLayout, layout, PresentationPiece::Layout, layoutNumber);
        writePiece(m_out, content::KeptTheme, master, PresentationPiece::Theme);
        // The theme is the master's in any case, but a layout may map its colours itself, and then
        // its own mapping is written.
        ISlideBase *const mapped = layout->getSchemeColorMapping() ? static_cast<ISlideBase *>(layout) : master;
        writePiece(m_out, content::KeptColorMapping, mapped, PresentationPiece::ColorMapping);
        m_out.end();
    });
}

// Twelve colours are compared though pages are written with eight, so slides that differ in
// Accent3 alone still get separate copies.
static std::vector<QRgb> colorsOf(ISlideBase *page)
{
    std::vector<QRgb> colors;
    for (const auto color : { Color::Background1, Color::Text1, Color::Background2, Color::Text2, Color::Accent1, Color::Accent2, Color::Accent3,
             Color::Accent4, Color::Accent5, Color::Accent6, Color::Hyperlink, Color::FollowedHyperlink })
        colors.push_back(page->getThemeAgent()->colorInterpreter().toRgb(Color(color)).rgb());
    return colors;
}

/// Some programs draw what lies on a master in its own colours, whatever those of the slide.
void KPageSource::findCopies()
{
    ISlides *slides = m_env.presentation()->slides();
    for (int i = 0; ISlide *slide = slides->item(i); ++i) {
        ISlideBase *const original = followedInOldFiles(slide);
        // An empty list means nothing to copy: no page followed, or no colours of the slide's own.
        // Having some is not enough either, as they may equal those of the original.
        const std::vector<QRgb> colors = original && hasOwnColors(slide) ? colorsOf(slide) : std::vector<QRgb>();
        if (colors.empty() || colors == colorsOf(original))
            continue;
        const auto known = std::find_if(m_copies.begin(), m_copies.end(), [&](const Copy &copy) { return copy.original == original && copy.colors == colors; });
        // Worked out before push_back, which makes known invalid. With two copies so far, a new
        // one gets 2 + 1 = 3, the same as the index + 1 that writeCopy writes.
        m_copyNumbers[slide] = int(known - m_copies.begin()) + 1;
        if (known == m_copies.end())
            m_copies.push_back({ original, slide, colors });
    }
}

void KPageSource::writeCopy(size_t index)
{
    const Copy &copy = m_copies[index];
    // The original is a master with nothing above it, or a layout below its master; either way the
    // design is found at the top.
    ISlideBase *const above = copy.original->getFollowedSlide();
    const WCHAR *name = nullptr;
    static_cast<IMaster *>(above ? above : copy.original)->design()->getName(&name);
    m_out.start(content::MasterCopy);
    KAttributes list;
    // Makes the slide the current page, so that OfCurrentSlide below draws the original's shapes
    // in the slide's colours.
    writeSlideBaseAttributes(copy.slide, list);
    list.addString(content::Name, uniqueMasterName(toQString(name)));
    list.addInt(content::FollowedPage, idOf(copy.original)).addInt(content::CopyNumber, int(index) + 1);
    m_out.attributes(list);
    writeTextStyles(m_out, m_env.textStyles());
    writeDrawing(copy.original, KExportClient::Colors::OfCurrentSlide);
    m_steps.add([this] { m_out.end(); });
}

void KPageSource::writePageMaster(ISlideBase *master)
{
    m_out.start(master->getCategory() == CategoryNotesMaster ? content::NotesMaster : content::HandoutMaster);
    KAttributes list;
    writeSlideBaseAttributes(master, list);
    headerFooterAttributes(master, list);
    m_out.attributes(list);
    writeDrawing(master);
    m_steps.add([=] {
        writeDesign(master);
        m_out.end();
    });
}

// ---- Slides ----

/// The layout codes of old files, by what placeholders there are.
static int slideLayoutCode(ISlideLayout *layout)
{
    // The layout type is the index, so the order must follow those numbers: type 11 gives 7. Types
    // past 31, and a missing layout through -1, give 16.
    constexpr int codes[] = { 0, 0, 1, 8, 1, 8, 8, 1, 1, 8, 8, 7, 16, 8, 8, 15, 1, 8, 8, 9, 9, 10, 11, 13, 14, 1, 8, 17, 18, 8, 10, 11 };
    const int type = layout ? layout->slideLayoutType() : -1;
    return type >= 0 && type < int(std::size(codes)) ? codes[type] : 16;
}

void KPageSource::writeOwnColors(ISlideBase *page)
{
    // These are the conditions of hasOwnColors. They must change together, or a page is marked as
    // having its own colours without the pieces that say which.
    if (page->getThemeOverride())
        writePiece(m_out, content::KeptTheme, page, PresentationPiece::Theme);
    if (page->getSchemeColorMapping())
        writePiece(m_out, content::KeptColorMapping, page, PresentationPiece::ColorMapping);
}

void KPageSource::writeSlide(ISlide *slide)
{
    IDesigns *designs = m_env.presentation()->designs();
    auto *layout = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
    ISlideBase *master = layout ? layout->getFollowedSlide() : nullptr;
    // Both stay 0 when the slide follows no layout. For the second layout of the third master they
    // become 3 and 2, as written with the master or the layout.
    int masterNumber = 0, layoutNumber = 0;
    for (int i = 0; IMaster *known = designs->masterItem(i); ++i) {
        if (known != master)
            continue;
        masterNumber = i + 1;
        for (int n = 0; n < known->followLayoutCount(); ++n)
            layoutNumber = known->followLayout(n) == layout ? n + 1 : layoutNumber;
    }
    m_out.start(content::Slide);
    KAttributes list;
    writeSlideBaseAttributes(slide, list);
    list.addInt(content::FollowedPage, idOf(followedInOldFiles(slide)));
    if (const auto copy = m_copyNumbers.find(slide); copy != m_copyNumbers.end())
        list.addInt(content::CopyNumber, copy->second);
    list.addInt(content::MasterNumber, masterNumber).addInt(content::LayoutNumber, layoutNumber);
    list.addInt(content::LayoutKind, slideLayoutCode(layout));
    list.addBool(content::FollowsMasterShapes, slide->displayMasterShapes());
    list.addBool(content::FollowsMasterBackground, !slide->getBackground(0));
    list.addBool(content::FollowsMasterColors, !hasOwnColors(slide));
    list.addBool(content::IsHidden, slide->isHidden());
    const WCHAR *name = nullptr;
    if (SUCCEEDED(slide->getName(&name)) && name && *name)
        list.addString(content::Name, toQString(name));
    tv_stdptr<IKTags> tags;
    slide->getTags(tags.put(), false);
    writeTags(m_out, tags.get(), list);
    writeComments(slide, list);
    m_out.attributes(list);
    writeDrawing(slide);
    m_steps.add([=] {
        writeSlideTiming(m_env, m_out, slide);
        writeMacros(m_out, slide->getRecord()->rawParts());
        writeLaterTransition(slide);
        writeOwnColors(slide);
        writeNotesSlide(slide);
        // A step of its own, since writeNotesSlide may just have queued the shapes and the end of
        // the notes page, which belong inside the slide's element.
        m_steps.add([this] { m_out.end(); });
    });
}

void KPageSource::writeNotesSlide(ISlide *slide)
{
    INotesPage *notes = slide->getNotesPage();
    if (!m_env.presentation()->notesMaster() || !isWorthKeeping(notes))
        return;
    m_out.start(content::NotesPage);
    KAttributes list;
    writeSlideBaseAttributes(notes, list);
    list.addBool(content::FollowsMasterShapes, true).addBool(content::FollowsMasterColors, !hasOwnColors(notes));
    list.addBool(content::FollowsMasterBackground, !notes->getBackground(0));
    m_out.attributes(list);
    writeDrawing(notes);
    m_steps.add([=] {
        writeOwnColors(notes);
        m_out.end();
        // writeSlideBaseAttributes made the notes page current; the slide takes its place again
        // before work on it goes on.
        m_env.setCurrentSlide(slide);
    });
}

void KPageSource::writeComments(ISlide *slide, KAttributes &list)
{
    tv_stdptr<IComments> comments;
    if (FAILED(slide->getComments(comments.put())) || !comments || !comments->Count())
        return;
    // Asked once for the whole presentation: if so, all authors get the same fixed name and
    // initials, while text, number and date are written unchanged.
    const bool isNameless = staysNameless(m_env.presentation()->getRecord()->rawParts());
    KAttributes *all = m_out.appendNewAttributes();
    for (int i = 0; i < comments->Count(); ++i) {
        tv_stdptr<IComment> comment;
        if (FAILED(comments->Item(i, comment.put())))
            continue;
        KAttributes *entry = m_out.appendNewAttributes();
        entry->addString(content::CommentAuthor, isNameless ? QString(kNamelessAuthor) : toQString(comment->GetAuthorName()));
        entry->addString(content::CommentInitials, isNameless ? QString(kNamelessInitials) : toQString(comment->GetAuthorInitials()));
        entry->addString(content::CommentText, toQString(comment->GetText()));
        entry->addInt(content::CommentNumber, comment->GetIndex());
        int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0, x = 0, y = 0;
        // Left out when the date can't be read, whereas the position is written in any case and
        // starts from 0, 0.
        if (SUCCEEDED(comment->GetDate(&year, &month, nullptr, &day, &hour, &minute, &second, &millisecond)))
            entry->addString(content::CommentDate, QDateTime(QDate(year, month, day), QTime(hour, minute, second, millisecond)).toString(Qt::ISODateWithMs));
        comment->GetPosition(&x, &y);
        entry->addInt(content::CommentX, x).addInt(content::CommentY, y);
        all->addPointer(content::Comment, entry);
    }
    list.addPointer(content::Comments, all);
}
