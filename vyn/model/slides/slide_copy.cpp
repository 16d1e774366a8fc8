/*
 * Copies slides within one presentation or into another and redirects what still points at the
 * originals. copySlide inserts a page under the given layout and fills it with look, macros,
 * shapes, kept parts, comments, tags and notes, and fits it to the slide size of the target at the
 * end. A hash of old and new shape ids, filled while the shapes are copied, carries over into the
 * animation markup. Hyperlinks are settled per batch by SlideLinks: construct it before the first
 * copy, since it counts the links already there, and call adopt with the old and new slide numbers
 * after the last one.
 */
#include "vyn/model/slides/slide_copy.h"

#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_id.h"
#include "core/markup/replaced_values.h"
#include "core/markup/xml_reader.h"
#include "core/store/atom.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/drawn_on_pictures.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comment_numbers.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/kept_links.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_resize.h"

#include <algorithm>
#include <functional>

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

using Ids = QHash<QByteArray, QByteArray>;

// Pairs the two trees by position, so it relies on the copy having its children in the order of
// the source; the shorter list ends the walk. A node that is no shape adds no pair, but its
// children are still visited. Ids are kept as decimal text because that is how the timing markup
// spells them.
void noteIds(const AbstractModel *source, const AbstractModel *copy, Ids &ids)
{
    const auto *from = dynamic_cast<const AbstractShape *>(source), *to = dynamic_cast<const AbstractShape *>(copy);
    if (from && to)
        ids.insert(QByteArray::number(from->id()), QByteArray::number(to->id()));
    for (int i = 0; i < source->getChildCount() && i < copy->getChildCount(); ++i)
        noteIds(source->children()[size_t(i)], copy->children()[size_t(i)], ids);
}

// A shape for which copyShapeTo returns nothing leaves no entry in ids, so effects that name it
// keep its old number.
void copyShapes(ISlideBase *source, ISlideBase *copy, Ids &ids)
{
    const auto all = [](AbstractShape *) { return true; };
    // A new page comes with placeholders of its own.
    for (AbstractShape *shape : collectSlideShapes(copy, all))
        shape->getParent()->removeChild(shape);
    for (const AbstractShape *shape : collectSlideShapes(source, all)) {
        if (const AbstractShape *made = copyShapeTo(copy, shape))
            noteIds(shape, made, ids);
    }
}

/// Animations name the shapes that they move.
QByteArray renamed(const QByteArray &timing, const Ids &ids)
{
    // The prefix is part of what gets replaced, hence it is put back before the new id. With 5
    // mapped to 12, spid="5" becomes spid="12", while spid="6" without an entry falls back to
    // itself.
    const QByteArray target = " spid=\"";
    return replacedValues(timing, target, [&](const QByteArray &id) { return target + ids.value(id, id); });
}

/// Transition, animations, macros, and what files say of the page as a whole: designs are known again by that.
void copyKeptParts(ISlideBase *source, ISlideBase *copy, const Ids &ids)
{
    // If the source has no parts at all, the copy keeps those that it has, even of the kinds
    // replaced below.
    zav::KDTDAtom *from = source->getRecord(), *to = copy->getRecord();
    if (!from || !to || from->rawParts().isEmpty())
        return;
    // The markup stands under several names; sounds lie beside it, their owner followed by a number.
    const auto isCopied = [](const zav::RawParts::Part &part) {
        // For "transition#rId2" this gives "transition", so a sound travels with the markup that
        // plays it.
        const QString place = part.owner.section(QLatin1Char('#'), 0, 0);
        return part.bytes
            && (place == QLatin1String("transition") || place == QLatin1String("timing") || place == QLatin1String("attributes/page")
                || isMacroPart(part.name));
    };
    zav::RawParts parts;
    // The copy's own parts of the copied kinds are dropped first, or it would end up with two
    // transitions or timings; its other parts stay.
    for (const zav::RawParts::Part &part : to->rawParts().parts()) {
        if (!isCopied(part))
            parts.append(part);
    }
    // Taken by value, since the bytes may be exchanged below and the source must keep its own.
    for (zav::RawParts::Part part : from->rawParts().parts()) {
        if (!isCopied(part))
            continue;
        // An owner with a # holds media, in which a chance match of the searched text must not be
        // changed.
        if (!part.owner.contains(QLatin1Char('#')))
            part.bytes = zbase::byteSource(renamed(part.bytes->read(), ids));
        parts.append(part);
    }
    to->setRawParts(parts);
}

}

// Takes each number that the page's effects name and that is still free out of the id pool. It has
// to run when the shapes of the page have their ids and the timing is in place, or it would find
// the wrong numbers free, or none to reserve.
void reserveMissingTargets(ISlideBase *page)
{
    using namespace xml::literals;
    const auto &parts = page->getRecord()->rawParts().parts();
    // The owner must match exactly, which leaves out sounds such as "timing#rId2". Without such a
    // part the reader gets no bytes, finds no root, and nothing is reserved.
    const auto timing = std::find_if(parts.begin(), parts.end(), [](const auto &part) { return part.owner == QLatin1String("timing") && part.contentType.isEmpty() && part.bytes; });
    xml::Reader reader(timing != parts.end() ? timing->bytes->read() : QByteArray());
    if (!page->getShapeTree() || !reader.readRoot())
        return;
    drawing::AbstractShapeIDAllocate *ids = page->getShapeTree()->getIDAllocate();
    for (const std::string_view target : reader.valuesOf("spTgt"_x, "spid"_x)) {
        // The view isn't terminated, so its length goes along. Text that is no number turns into
        // 0, which the next test skips.
        const unsigned id = QByteArray(target.data(), int(target.size())).toUInt();
        if (id && ids->pool()->isFree(id)) // others have their shapes, which are found by them
            ids->insertIdInner(id);
    }
}

void copyContent(ISlideBase *source, ISlideBase *copy)
{
    Ids ids;
    const bool isForeign = source->getPresentation() != copy->getPresentation();
    if (const QString macros = macrosOf(source); !macros.isEmpty())
        setMacros(copy, macros); // before the actions that call them
    if (isForeign)
        markArrival(copy);
    // These three depend on their order: the first fills ids, the second renames the effects with
    // them, and the third reads the renamed effects while the copied shapes already hold their
    // numbers.
    copyShapes(source, copy, ids);
    copyKeptParts(source, copy, ids);
    reserveMissingTargets(copy);
    if (isForeign)
        markArrival(copy);
    // Only pages from another presentation are adapted on arrival, each in one way: masters and
    // layouts as a design, whoever they come from, and other pages as guests of strangers or as
    // pages of others. A duplicate within the presentation skips all of this.
    const bool isOfStrangers = isForeign && isFromStrangers(source->getPresentation(), copy->getPresentation());
    if (isForeign && copy->isMasterKind())
        designArrived(copy, isOfStrangers, slideSize(source->getPresentation()));
    else if (isOfStrangers)
        guestsArrived(copy, 0, slideSize(source->getPresentation()));
    else if (isForeign)
        othersArrived(copy, 0, slideSize(source->getPresentation()));
}

// Nothing is cleared first, so tags that the copy has under names unknown to the source remain.
void copyTags(const IKTags *source, IKTags *copy)
{
    for (int i = 0; i < source->count(); ++i)
        copy->setValue(source->nameAt(i), source->valueAt(i));
}

/// Their authors are known by name, since each presentation numbers them for itself.
static void copyComments(ISlide *source, ISlide *copy)
{
    tv_stdptr<IComments> from, to;
    tv_stdptr<ICommentAuthors> authors;
    // The order of the tests counts: the source's list is there before it is counted, and the copy
    // isn't asked for comments or authors when there are none to copy.
    if (FAILED(source->getComments(from.put())) || !from->Count() || FAILED(copy->getComments(to.put()))
        || FAILED(copy->getPresentation()->getCommentAuthors(authors.put())))
        return;
    tv_stdptr<IKDrawingDataMgr> there, here;
    // Links in the kept parts can be converted only if both data managers are at hand; otherwise
    // the parts are taken over as they are.
    const bool isForeign = source->getPresentation() != copy->getPresentation() && SUCCEEDED(source->getPresentation()->getDrawingDataManager(there.put()))
        && SUCCEEDED(copy->getPresentation()->getDrawingDataManager(here.put()));
    // One instance serves all comments of the slide, because an answer names its parent by author
    // and number. If 1 and 2 are taken, the copies become 3 and 4, and an answer to 1 has to name
    // 3.
    CommentNumbers numbers(copy->getPresentation());
    for (int i = 0; i < from->Count(); ++i) {
        tv_stdptr<IComment> comment, own;
        int x = 0, y = 0, year = 0, month = 0, weekday = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0;
        // A comment that can't be read or added is left out, and the rest still come.
        if (FAILED(from->Item(i, comment.put())) || FAILED(to->Add(own.put())))
            continue;
        const WCHAR *name = comment->GetAuthorName(), *initials = comment->GetAuthorInitials();
        // The lookup gets empty strings in place of null. The id that it returns belongs to the
        // copy's presentation, whereas numbers.add below still gets the source's id and number, by
        // which answers know their parent.
        own->SetAuthorId(authors->FindOrAdd(name ? name : u"", initials ? initials : u""));
        own->SetAuthorName(name);
        own->SetAuthorInitials(initials);
        numbers.add(own.get(), comment->GetAuthorId(), comment->GetIndex());
        own->SetText(comment->GetText());
        comment->GetPosition(&x, &y);
        own->SetPosition(x, y);
        if (SUCCEEDED(comment->GetDate(&year, &month, &weekday, &day, &hour, &minute, &second, &millisecond)))
            own->SetDate(year, month, weekday, day, hour, minute, second, millisecond);
        const auto *was = dynamic_cast<zav::KDTDAtom *>(comment.get());
        auto *is = dynamic_cast<zav::KDTDAtom *>(own.get());
        if (!was || !is)
            continue;
        // A copy of the parts, so that changing the links doesn't touch the comment in the source.
        zav::RawParts kept = was->rawParts();
        if (isForeign)
            KeptLinks::between(drawing::linkFolderOf(there->pictureStore()), drawing::linkFolderOf(here->pictureStore())).changeIn(kept);
        is->setRawParts(kept);
    }
    // Comes after the loop, when each new comment has its parts: an answer may stand before or
    // after the comment that it names.
    numbers.finish();
}

// The list holds one source, so success means that there is exactly one copy to take from it. The
// caller owns the reference in out, which is left untouched on failure.
HRESULT duplicateSlide(ISlide *source, int index, ISlide **out)
{
    std::vector<tv_stdptr<ISlide>> copies;
    const HRESULT hr = source && out ? duplicateSlides({ source }, index, &copies) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *out = copies.front().detach();
    return hr;
}

// The sources must belong to one presentation, that of the first. An index of 3 puts three copies
// at 3, 4 and 5, while a negative one stays as it is and appends each. A failure returns at once:
// copies made so far stay in the list and their links are not redirected.
HRESULT duplicateSlides(const std::vector<ISlide *> &sources, int index, std::vector<tv_stdptr<ISlide>> *copies)
{
    if (sources.empty())
        return S_FALSE;
    IPresentation *presentation = sources.front()->getPresentation();
    // Must stand before the loop, or the links of the copies would count as known and keep leading
    // to the originals.
    const SlideLinks links(presentation);
    QHash<int, int> numbers;
    for (ISlide *source : sources) {
        tv_stdptr<ISlide> copy;
        const HRESULT hr = copySlide(source, source->getFollowedSlide(), index < 0 ? index : index++, copy.put());
        if (FAILED(hr))
            return hr;
        numbers.insert(numberOf(source), numberOf(copy.get()));
        copies->push_back(copy);
    }
    // Done once for the whole batch, so that a link from the first source to the last finds a copy
    // that didn't exist when the first was made.
    links.adopt(presentation, numbers);
    return S_OK;
}

HRESULT copySlide(ISlide *source, ISlideBase *layout, int index, ISlide **out)
{
    if (!source || !layout || !out)
        return E_INVALIDARG;
    *out = nullptr;
    IPresentation *target = layout->getPresentation();
    int id = 0;
    layout->getSlideId(&id);
    // Stands before the insertion, as links that came in earlier may already wait for this slide
    // under its mark.
    if (target != source->getPresentation())
        takeAwaitedNumber(target, source, markOfCopy(source->getPresentation(), target, numberOf(source)));
    const HRESULT hr = target->slides()->insert(index, id, out, 0);
    if (FAILED(hr))
        return hr;
    ISlide *copy = *out;
    copyPageLook(source, copy);
    copy->setHidden(source->isHidden());
    const WCHAR *name = nullptr;
    // Only a slide that goes to another presentation takes its name along; a duplicate keeps what
    // the insertion gave it.
    if (target != source->getPresentation() && SUCCEEDED(source->getName(&name)))
        copy->setName(name);
    copyContent(source, copy);
    // Under another layout the copied shapes have to look for their placeholders anew.
    if (layout != source->getFollowedSlide())
        findPlaces(copy);
    copyComments(source, copy);
    if (target != source->getPresentation())
        showComingComments(copy);
    tv_stdptr<IKTags> tags, own;
    if (SUCCEEDED(source->getTags(tags.put(), false)) && tags && tags->count() && SUCCEEDED(copy->getTags(own.put(), true)))
        copyTags(tags.get(), own.get());
    INotesPage *notes = source->getNotesPage(), *copiedNotes = copy->getNotesPage();
    // Notes go one of two ways: as text only, when they come from strangers or the target asks for
    // it, or as a whole page with its shapes, provided that both slides have a notes page.
    const bool isOfStrangers = target != source->getPresentation() && isFromStrangers(source->getPresentation(), target);
    if (isOfStrangers || (target != source->getPresentation() && takesOnlySeenNotes(target))) {
        copyNotesText(source, copy, isOfStrangers);
    } else if (notes && copiedNotes) {
        copyContent(notes, copiedNotes);
        fitNotes(copiedNotes, notesSize(source->getPresentation()), slideSize(source->getPresentation()));
        if (target != source->getPresentation())
            joinNotes(copiedNotes);
    }
    // An empty size would leave nothing to scale by, so it counts as no difference. Scaling waits
    // until all shapes are on the copy, since it changes those that it finds there.
    const QSizeF was = slideSize(source->getPresentation()), is = slideSize(target);
    const bool isOtherSize = was != is && !was.isEmpty() && !is.isEmpty();
    const KSlideScale scale = isOtherSize ? KSlideScale(was, is, ScaleSlideMode::Fit) : KSlideScale();
    if (isOtherSize) {
        followDesignedPlaces(copy, source);
        scale.updateNewSlideShapeState(copy);
    }
    // The horizontal factor of the scaling goes along, as the copy's shapes may have been resized
    // just before.
    if (layout != source->getFollowedSlide())
        DrawnOnPictures(source).of(copy).follow(scale.wayOfSlideShapes().m11());
    if (isOtherSize)
        scale.fitTexts(copy);
    return S_OK;
}

// ---- Links

SlideLinks::SlideLinks(IPresentation *target)
    : m_target(target)
{
    // With 5 links present, indexes 0 to 4 are known and the later walks start at 5. This relies
    // on new links being appended.
    tv_stdptr<IKHyperlinkMgr> links;
    if (SUCCEEDED(target->hyperlinkManager(links.put())))
        m_known = links->GetCount();
}

static tv_stdptr<INamedSlideShows> ensureCustomShows(IPresentation *presentation)
{
    // The show list hangs on the slide show settings, so these are created first where they are
    // missing. The result may still be null, which callers check.
    tv_stdptr<INamedSlideShows> shows = customShowsOf(presentation);
    tv_stdptr<ISlideShowSettings> settings;
    if (shows)
        return shows;
    if (FAILED(presentation->getSlideShowSettings(settings.put())) || !settings)
        presentation->createSlideShowSettings(settings.put());
    if (settings)
        settings->CreateNamedSlideShows(shows.put());
    return shows;
}

/// here: the number that a slide has here, by its number there; 0: none.
static std::vector<int> slidesOfShow(INamedSlideShow *show, const std::function<int(int)> &here)
{
    // The category is masked off for the lookup and put back on the translated number. Order is
    // kept, and slides for which here gives 0 drop out, so the result can be shorter than the
    // show.
    std::vector<int> slides;
    int count = 0, id = 0;
    show->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        show->GetSlideId(i, &id);
        if (const int number = here(id & int(SlideNumberMask)))
            slides.push_back(makeSlideId(CategorySlide, uint32_t(number)));
    }
    return slides;
}

/// A show of that name with slides like all of these: the one that they were in. Those of strangers lead into none that has any other slides.
static bool hasShowOf(IPresentation *presentation, const QString &name, const std::vector<int> &slides, bool areOfStrangers)
{
    tv_stdptr<INamedSlideShow> show;
    const auto shows = customShowsOf(presentation);
    if (!shows || FAILED(shows->FindByName(wstr(name), show.put())) || !show)
        return false;
    // Here order and number of slides must agree as well, whereas the comparison below lets the
    // show have further slides in any order.
    if (areOfStrangers)
        return slidesOfShow(show.get(), [](int number) { return number; }) == slides;
    const auto markOf = [=](int id) { return markOfSlide(slideOfNumber(presentation, id & int(SlideNumberMask))); };
    QStringList marks;
    int count = 0, id = 0;
    show->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        show->GetSlideId(i, &id);
        marks.append(markOf(id));
    }
    // A slide without a mark matches nothing. An empty list passes, so then the name alone
    // decides.
    return std::all_of(slides.begin(), slides.end(), [&](int slide) { return !markOf(slide).isEmpty() && marks.contains(markOf(slide)); });
}

// These words stand in the same position as the name of a show, after "-1,-1,", but mean a step
// through the slides.
static bool isJump(const QString &name)
{
    return QStringList { QStringLiteral("NEXT"), QStringLiteral("PREV"), QStringLiteral("FIRST"), QStringLiteral("LAST") }.contains(name);
}

void SlideLinks::adoptShows(IPresentation *source, const QHash<int, int> &copies) const
{
    tv_stdptr<IKHyperlinkMgr> links;
    const auto shows = customShowsOf(source);
    // People's own show of that name may be one for themselves.
    const bool isOfStrangers = source != m_target && isFromStrangers(source, m_target);
    // Grows with each show added below, so two new ones can't end up with the same name.
    QStringList taken = customShowNames(m_target);
    QHash<QString, QString> names; ///< of the copies, by those in the source
    m_target->hyperlinkManager(links.put());
    for (int i = m_known; (shows || isOfStrangers) && links && i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        tv_stdptr<INamedSlideShow> show, copy;
        links->GetItem(i, link.put());
        // Everything from the third field on is the name, commas included: "-1,-1,Tour, part 2"
        // gives "Tour, part 2".
        const QString place = toQString(link->GetSubAddress()), name = place.section(QLatin1Char(','), 2);
        if (!place.startsWith(QLatin1String("-1,-1,")) || isJump(name))
            continue;
        const bool isKnown = shows && SUCCEEDED(shows->FindByName(wstr(name), show.put())) && show;
        const auto copyOf = [&](int number) { return copies.value(number); };
        // A slide outside this batch may have come in before; it is then found by its mark. If
        // not, the result is 0 and slidesOfShow drops it.
        const auto copyOrLikeness = [&](int number) {
            const int copied = copyOf(number);
            return copied ? copied : slideHere(m_target, isOfStrangers ? markOfCopy(source, m_target, number) : markOfPlace(source, QString::number(number)));
        };
        std::vector<int> slides = isKnown ? slidesOfShow(show.get(), isOfStrangers ? std::function<int(int)>(copyOrLikeness) : copyOf) : std::vector<int>();
        // With its name left in, the link would start whatever show the target has under it.
        if (isOfStrangers && slides.empty())
            link->SetSubAddress(u"-1,-1,");
        if (!isKnown || (isOfStrangers && slides.empty()))
            continue;
        // If a show has 3 slides and only 2 were duplicated, the copied links go on leading to the
        // original show.
        int count = 0;
        show->GetCount(&count);
        // Duplicates get one of their own when all its slides were duplicated with them.
        if (source == m_target && (slides.empty() || int(slides.size()) < count))
            continue;
        // An empty entry means that nothing is settled yet. Once a name is there, further links to
        // the same show reuse it and no second show is made.
        QString &own = names[name];
        if (own.isEmpty() && source != m_target && hasShowOf(m_target, name, slides, isOfStrangers))
            own = name;
        if (own.isEmpty()) {
            // Read again to take in slides that the target already has from earlier copies, not
            // just those of this batch.
            if (source != m_target) {
                const KeptSlideMarks kept;
                slides = slidesOfShow(show.get(), copyOrLikeness);
            }
            if (slides.empty())
                continue;
            const auto ownShows = ensureCustomShows(m_target);
            if (!ownShows || FAILED(ownShows->Add(copy.put(), -1)))
                return;
            // Other slides by the same name are another show.
            own = name;
            // If "Tour" and "Tour 2" are taken, the new show becomes "Tour 3".
            for (int n = 2; taken.contains(own); ++n)
                own = name + QLatin1Char(' ') + QString::number(n);
            taken.append(own);
            copy->SetName(wstr(own));
            for (size_t n = 0; n < slides.size(); ++n)
                copy->SetSlideId(slides[n], int(n));
        }
        link->SetSubAddress(wstr(QLatin1String("-1,-1,") + own));
    }
}

void SlideLinks::adopt(IPresentation *source, const QHash<int, int> &copies) const
{
    const bool isOfStrangers = source != m_target && isFromStrangers(source, m_target);
    if (source != m_target)
        noteNewerVersions(m_target, copies);
    // The marks must be on the copies before adoptShows and the loop below, which look slides up
    // by them.
    for (auto copy = copies.begin(); source != m_target && copy != copies.end(); ++copy)
        setCopied(slideOfNumber(m_target, copy.value()), markOfCopy(source, m_target, copy.key()), isOfStrangers);
    adoptShows(source, copies);
    tv_stdptr<IKHyperlinkMgr> links;
    m_target->hyperlinkManager(links.put());
    for (int i = m_known; links && i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        const QString place = toQString(link->GetSubAddress());
        // The number before the first comma names the slide. With 4 copied to 9, "4,2,Plan"
        // becomes "9,2,Plan"; words give 0.
        const int comma = place.indexOf(QLatin1Char(',')), number = place.leftRef(comma).toInt();
        // Others are places of another file, or words such as the next slide. Strangers' may count slides.
        const bool isCounted = isOfStrangers && !place.isEmpty() && !place.startsWith(QLatin1String("-1,-1,"));
        if (!toQString(link->GetAddress()).isEmpty() || (number <= 0 && !isCounted))
            continue;
        // A copy from this batch comes first. Failing that, a link from another presentation is
        // looked up by mark, and one within the same presentation keeps leading to the original
        // slide.
        if (const int now = copies.value(number))
            link->SetSubAddress(wstr(QString::number(now) + place.midRef(comma)));
        else if (source != m_target)
            link->SetSubAddress(wstr(placeHere(m_target, isOfStrangers ? markOfCopy(source, m_target, number) : markOfPlace(source, place))));
    }
}
