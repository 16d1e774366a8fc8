/*
 * Brings designs, layouts, slides or shapes of a package into an open presentation. If the package
 * was written from that same presentation, m_sourceIds is filled and parts are matched to the
 * pages they came from; if not, it stays empty and the package is read a second time into a
 * scratch presentation, against which looks are compared. Masters and layouts that look alike are
 * reused, and what was found for a part is remembered in m_masters and m_layouts. Slides are
 * numbered first, then created empty, then filled, because links may lead to any of them.
 */
#include "modules/pptxrw/page_import.h"

#include "core/base/class_table.h"
#include "core/base/com_object.h"
#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/palette.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/layer/visuals_for_now.h"
#include "core/store/data_layer.h"
#include "modules/pptxrw/deck_writer.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/page_writer.h"
#include "modules/pptxrw/words.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/drawn_on_pictures.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/release_placeholder.h"
#include "vyn/model/shapes/shape_copy.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/page_origin.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/model/text/font_table.h"

#include <QBuffer>

namespace pptxrw {

using namespace drawing;
using namespace xml::literals;
using zbase::tv_stdptr;

// Holds the whole package as a presentation of its own. The pages are plain pointers into it, so
// none of them may be used once the scratch is gone. The presentation has to be set before this is
// destroyed, as terminate is called without a check.
struct PageImport::Scratch {
    tv_stdptr<KPresentation> presentation;
    QHash<QString, ISlideBase *> pages; ///< by part
    QHash<const ISlideBase *, QByteArray> digests;

    ~Scratch() { presentation->terminate(); }
};

PageImport::PageImport(KPresentation *target, std::unique_ptr<opc::Package> package)
    : m_target(target)
    , m_package(std::move(package))
    , m_reader(target, m_package.get())
    , m_contents(m_reader.contents())
{
    m_reader.takeAll(); // it was in memory
    if (isFromStrangers(nullptr, target))
        m_reader.setGuest(m_origin = guidToText(newGuid())); // others don't say which presentation it was
    readSource();
}

PageImport::~PageImport() = default;

// Reads the names of custom shows and the note on where the package was written. This decides how
// the rest of the class works: the ids always go into m_idsThere, but into m_sourceIds only if the
// presentation is the target itself.
void PageImport::readSource()
{
    const opc::Relationship *main = m_package->relationships({}).first("officeDocument");
    xml::Reader reader(main ? m_package->read(main->target) : QByteArray());
    if (!reader.readRoot())
        return;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "custShowLst"_x) {
            for (xml::Children show(reader); show.next();)
                m_reader.setShowName(int(reader.integer("id"_x)), reader.string("name"_x));
        }
        if (reader.name() != "extLst"_x)
            continue;
        for (xml::Children extension(reader); extension.next();) {
            if (reader.string("uri"_x) != QLatin1String(kSourceExtension))
                continue;
            for (xml::Children source(reader); source.next();) {
                m_keepsLook = reader.has("keepsLook"_x);
                const QString identity = reader.string("presentation"_x), origin = reader.string("origin"_x);
                const bool isHere = identity == m_target->identity();
                for (xml::Children page(reader); page.next();)
                    m_idsThere.insert(reader.string("part"_x), int(reader.integer("id"_x)));
                if (isHere) {
                    m_sourceIds = m_idsThere;
                    // Nothing that comes from the target itself is a guest, whatever the
                    // constructor assumed.
                    m_reader.setGuest({});
                } else if (!identity.isEmpty()) {
                    // A presentation that was itself passed on names its first origin, which is
                    // preferred to its own identity, so marks stay the same over several steps.
                    m_origin = origin.isEmpty() ? identity : origin;
                    if (!m_reader.guest().isNull())
                        m_reader.setGuest(m_origin);
                }
            }
        }
    }
}

ISlideBase *PageImport::original(const QString &part) const
{
    // Parts that are not in the table give 0, which is no slide's id. The result is also null when
    // the page has been deleted since, and callers then look for a match or make a new page.
    const int id = m_sourceIds.value(part);
    const SlideLayer *layer = id ? m_target->getSlideById(id) : nullptr;
    return layer ? layer->getSlide() : nullptr;
}

PageImport::Scratch &PageImport::scratch()
{
    // Built at the first use, since reading everything twice is costly and packages from the
    // target itself often don't need it.
    if (m_scratch)
        return *m_scratch;
    // Has to be set before the pages are read: adoptDesign below calls scratch() again and must
    // get this one back instead of starting another.
    m_scratch = std::make_unique<Scratch>();
    tv_stdptr<IKDataLayer> store;
    _zav_CreateDataLayer(store.put());
    KPresentation::create(store.get(), m_scratch->presentation.put());
    KPresentation *presentation = m_scratch->presentation.get();
    DeckReader reader(presentation, m_package.get());
    reader.takeAll();
    reader.readDocument();
    const auto add = [this](ISlideBase *page) {
        if (const auto &origin = page->getSlideLayer()->origin())
            m_scratch->pages.insert(origin->part, page);
    };
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
        add(master);
        for (int n = 0; n < master->followLayoutCount(); ++n)
            add(master->followLayout(n));
    }
    // At this point the table holds only masters and layouts. Slides are added afterwards, so that
    // they are not treated as designs.
    for (ISlideBase *page : std::as_const(m_scratch->pages))
        adoptDesign(page); // then it is found again among those that came before
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i)
        add(slide);
    return *m_scratch;
}

/// Plain texts on masters and layouts of other presentations go on looking as they do there; ornaments don't go on moving.
void PageImport::adoptDesign(ISlideBase *page)
{
    // Ids in this table mean that the page comes from the target, whose looks already fit.
    if (!m_sourceIds.isEmpty())
        return;
    keepPlainLooks(page->getShapeTree(), scratch().presentation.get(), m_target);
    designArrived(page, isFromStrangers(nullptr, m_target), QSizeF(m_contents.slideSize) / EmuPerTwip);
}

/// The page itself where it still is, else a copy of it.
ISlideBase *PageImport::pageOf(const QString &part)
{
    ISlideBase *page = original(part);
    return page ? page : scratch().pages.value(part);
}

SlideMark PageImport::guestOf(const QString &slidePart) const
{
    // Ids carry more than the number of the slide; the mask leaves the number alone. A part that
    // isn't in the table has 0.
    return markOfGuest(m_origin, m_idsThere.value(slidePart) & int(SlideNumberMask));
}

QString PageImport::masterPartOf(const QString &layoutPart) const
{
    for (const DeckReader::Design &design : m_contents.designs) {
        if (design.layouts.contains(layoutPart))
            return design.part;
    }
    return {};
}

QString PageImport::layoutPartOf(const QString &slidePart) const
{
    const opc::Relationship *way = m_package->relationships(slidePart).first("slideLayout");
    // Slides with a theme of their own may follow a copy of their layout. Going back to the
    // original here avoids bringing in the copy as another layout.
    return way ? originalDesign(*m_package, way->target) : QString();
}

// --- Designs

/// With all its layouts.
IMaster *PageImport::newMaster(const QString &part, int position)
{
    tv_stdptr<IMaster> master;
    if (FAILED(m_reader.readMasterWithTheme(part, position, master.put())))
        return nullptr;
    adoptDesign(master.get());
    for (const DeckReader::Design &design : m_contents.designs) {
        // Only the design of this part gives its layouts, in their order and each at the end. A
        // layout that fails to load is left out without failing the master.
        for (const QString &layout : design.part == part ? design.layouts : QStringList())
            newLayout(layout, master.get(), -1);
    }
    return master.get();
}

/// The master that the part was written from, else one that looks the same, else a new one.
IMaster *PageImport::masterFor(const QString &part)
{
    // A reference into the table, filled at the end for the next caller. Nothing called while it
    // is held may insert into m_masters, as that could move the entry.
    IMaster *&master = m_masters[part];
    if (master)
        return master;
    master = dynamic_cast<IMaster *>(original(part));
    auto *source = master ? nullptr : dynamic_cast<IMaster *>(scratch().pages.value(part));
    // Digests are compared only if both presentations name their fonts alike, since the same
    // digest could otherwise stand for different fonts.
    if (source && areFontsNamedAlike(scratch().presentation.get(), m_target)) {
        const QByteArray wanted = PageWriter::designDigest(scratch().presentation.get(), source);
        for (int i = 0; IMaster *candidate = m_target->designs()->masterItem(i); ++i) {
            // The first match stays, even if later masters look the same.
            if (!master && PageWriter::designDigest(m_target, candidate) == wanted)
                master = candidate;
        }
    }
    if (!master)
        master = newMaster(part, -1);
    return master;
}

ISlideLayout *PageImport::newLayout(const QString &part, IMaster *master, int index)
{
    // Made before the layout arrives, so that it starts from the names that the master's layouts
    // have by then; the new one is added after it was read.
    LayoutNames names(master);
    tv_stdptr<ISlideLayout> layout;
    if (FAILED(m_reader.readLayoutOf(part, master, index, layout.put())))
        return nullptr;
    adoptDesign(layout.get());
    names.add(layout.get());
    return layout.get();
}

/// With its own design.
ISlideLayout *PageImport::layoutFor(const QString &part)
{
    ISlideLayout *&layout = m_layouts[part];
    if (layout)
        return layout;
    layout = dynamic_cast<ISlideLayout *>(original(part));
    IMaster *master = layout ? nullptr : masterFor(masterPartOf(part));
    // Reached with a layout when the original is still there, and with null when no master could
    // be found or made.
    if (!master)
        return layout;
    // Also needed right after masterFor made a new master: that brought its layouts along, and
    // without this search the same one would be read twice.
    if (ISlideBase *source = scratch().pages.value(part)) {
        const QByteArray wanted = PageWriter::layoutDigest(scratch().presentation.get(), source);
        for (int i = 0; i < master->followLayoutCount() && !layout; ++i) {
            if (PageWriter::layoutDigest(m_target, master->followLayout(i)) == wanted)
                layout = master->followLayout(i);
        }
    }
    if (!layout)
        layout = newLayout(part, master, -1);
    return layout;
}

/// The same, but where that design looks like its own, the layout may have changed since.
ISlideLayout *PageImport::layoutIn(IMaster *design, const QString &part)
{
    ISlideLayout *&layout = m_layouts[part];
    // Looked up only for packages from elsewhere and for layouts not met before; in the other
    // cases the function falls through to what is known or to layoutFor.
    auto *source = layout || !m_sourceIds.isEmpty() ? nullptr : dynamic_cast<ISlideLayout *>(scratch().pages.value(part));
    auto *master = source ? dynamic_cast<IMaster *>(source->getFollowedSlide()) : nullptr;
    if (master && areFontsNamedAlike(scratch().presentation.get(), m_target)
        && PageWriter::designDigest(scratch().presentation.get(), master) == PageWriter::designDigest(m_target, design)) {
        // Noted for later layouts of the same design, so that they go to the given master too
        // instead of one found by masterFor.
        m_masters[masterPartOf(part)] = design;
        layout = versionOfLayout(design, source);
    }
    // The entry for this part exists already, so layoutFor doesn't insert another while the
    // reference is held.
    return layout ? layout : layoutFor(part);
}

HRESULT PageImport::designs(int position)
{
    // A package without designs is a failure. So is the first design that can't be read, and those
    // made before it stay in the presentation.
    if (m_contents.designs.empty())
        return E_FAIL;
    for (const DeckReader::Design &design : m_contents.designs) {
        if (!newMaster(design.part, position++))
            return E_FAIL;
    }
    return S_OK;
}

HRESULT PageImport::layouts(int index, IMaster *master)
{
    // Stays a failure until one layout has been made, so a package without layouts doesn't pass
    // for a success.
    HRESULT result = E_FAIL;
    for (const DeckReader::Design &design : m_contents.designs) {
        for (const QString &part : design.layouts) {
            // A negative index puts each layout at the end. Otherwise they follow one another:
            // from index 2 on, three layouts get 2, 3 and 4.
            if (!newLayout(part, master, index < 0 ? -1 : index++))
                return E_FAIL;
            result = S_OK;
        }
    }
    return result;
}

// --- Slides

/// Their old document said for them how to read what they leave out.
static void explainCharts(VynShapeTree *tree, int first, ISlideBase *from = nullptr)
{
    const auto explain = [from](AbstractShape *shape) {
        chart::KCTChartLayer *layer = chart::chartOf(shape);
        if (!layer)
            return;
        layer->edit([](chart::Node &) { return S_OK; });
        layer->nameFonts();
        // Needs the color scheme of the page that the chart was on, so it is left out when the
        // caller gives none.
        if (from)
            keepSeriesSeen(layer, from->getShapeTree()->colorScheme());
    };
    // Shapes before `first` were on the page already and must not be touched. Groups are searched
    // as well, since their charts are not direct children of the tree.
    for (int i = first; i < tree->childCount(); ++i) {
        explain(tree->childAt(i));
        if (tree->childAt(i)->isGroupShape())
            visitShapes(static_cast<GroupShape *>(tree->childAt(i)), explain);
    }
}

// Works in three rounds: numbers for all slides, empty slides on their layouts, and then their
// contents. Custom shows are adopted last, when the old and new numbers are both known. A failure
// in the second round returns at once and leaves the slides made so far where they are.
HRESULT PageImport::slides(int position, IMaster *design, IPresentation *origin)
{
    // All have their numbers before the first page is read: links on slides and designs may lead to any of them.
    QHash<QString, int> ids;
    // A negative position means the end, so counting starts after the slides that are there.
    const int before = position < 0 ? m_target->getSlideCount(CategorySlide) : position;
    for (const QString &part : m_contents.slides) {
        // A slide that was cut comes back as itself: links and shows that name it find it again.
        const int own = m_sourceIds.value(part);
        // reuse makes the allocateId below hand out this very id. It is asked for only while no
        // other slide has it; a copy of a slide that still exists gets a new one.
        if (own && !m_target->getSlideById(own))
            m_target->getSlideIdManager()->reuse(own);
        else if (m_sourceIds.isEmpty())
            takeAwaitedNumber(m_target, static_cast<ISlide *>(scratch().pages.value(part)), guestOf(part), ids.values());
        ids[part] = int(m_target->getSlideIdManager()->allocateId(CategorySlide));
        // Places count from one: with 4 slides before, the first new one has ids.size() 1 and gets
        // place 5.
        m_reader.setSlidePlace(part, ids[part] & int(SlideNumberMask), before + ids.size());
    }
    // Created before the slides are inserted and used at the end of the function, where the shows
    // take up the new slides.
    const SlideLinks links(m_target);
    QHash<int, int> numbers; ///< by those in the presentation that they come from
    QHash<int, int> numbersInOrigin;
    std::vector<std::pair<QString, ISlide *>> made;
    for (const QString &part : m_contents.slides) {
        const QString layoutPart = layoutPartOf(part);
        // A design given by the caller is used where it looks like the slide's own; layoutIn
        // decides that. Otherwise the slide brings its own design.
        ISlideLayout *layout = design ? layoutIn(design, layoutPart) : layoutFor(layoutPart);
        int id = 0;
        tv_stdptr<ISlide> slide;
        if (!layout || FAILED(layout->getSlideId(&id)))
            return E_FAIL;
        // The number was promised to this part in the first round and links already count on it,
        // so insert has to give the slide that one and no other.
        m_target->getSlideIdManager()->reuse(ids[part]);
        const HRESULT result
            = m_target->slides()->insert(position < 0 ? -1 : position + int(made.size()), id, slide.put(), 0);
        if (FAILED(result))
            return result;
        made.emplace_back(part, slide.get());
    }
    // Contents are read only when all slides exist. The order is that of the package.
    for (const auto &[part, slide] : made) {
        m_reader.readSlideInto(part, slide);
        if (INotesPage *notes = slide->getNotesPage()) {
            fitNotes(notes, QSizeF(m_contents.notesSize) / EmuPerTwip, QSizeF(m_contents.slideSize) / EmuPerTwip);
            if (m_sourceIds.isEmpty())
                joinNotes(notes);
        }
        explainCharts(slide->getShapeTree(), 0);
        if (design && m_sourceIds.isEmpty())
            takePageTheme(slide->getShapeTree());
        // For packages from elsewhere the old number is that of the slide in the scratch
        // presentation. Packages from the target take the other branch, where the number comes
        // from the package's own note.
        if (ISlideBase *source = m_sourceIds.isEmpty() ? scratch().pages.value(part) : nullptr) {
            keepPlainLooks(source->getShapeTree(), slide->getShapeTree());
            numbers.insert(numberOf(source), numberOf(slide));
        } else if (const int source = m_sourceIds.value(part) & int(SlideNumberMask); source && source != numberOf(slide)) {
            numbers.insert(source, numberOf(slide));
        }
        // Without an origin there is nothing to mark the slide with, as with packages from the
        // target itself.
        if (!m_origin.isEmpty())
            setCopied(slide, guestOf(part), !m_reader.guest().isNull());
        if (m_reader.leavesNotes())
            copyNotesText(scratch().presentation->slides()->item(m_contents.slides.indexOf(part)), slide, !m_reader.guest().isNull()); // some aren't among the pages, as their links have other names
        if (!m_reader.guest().isNull())
            guestsArrived(slide, 0, QSizeF(m_contents.slideSize) / EmuPerTwip);
        else if (m_reader.isTakingIn())
            othersArrived(slide, 0, QSizeF(m_contents.slideSize) / EmuPerTwip);
        const int there = m_idsThere.value(part) & int(SlideNumberMask);
        // Counted only if the slide still exists there. The comparison of sizes below depends on
        // it: with 3 slides made and 2 found, the shows come from the package instead.
        if (origin && slideOfNumber(origin, there))
            numbersInOrigin.insert(there, numberOf(slide));
        findPlaces(slide);
        // Only for slides that really ended up on the given design. Those that kept their own have
        // their places where they were.
        if (ISlideBase *source = design && slide->getFollowedSlide()->getFollowedSlide() == design ? pageOf(part) : nullptr) {
            DrawnOnPictures(source).of(slide).follow();
            followPlaces(source, slide);
            WordPlaces(source).of(slide, {}).keepFree();
        }
    }
    if (m_sourceIds.isEmpty())
        noteNewerVersions(m_target, numbers);
    // Slides that were cut are gone from the shows there, too: then these come from the package.
    if (m_sourceIds.isEmpty() && !made.empty() && numbersInOrigin.size() == int(made.size()))
        links.adoptShows(origin, numbersInOrigin);
    else if (!numbers.isEmpty())
        links.adoptShows(m_sourceIds.isEmpty() ? scratch().presentation.get() : m_target, numbers);
    return made.empty() ? E_FAIL : S_OK;
}

// --- Shapes

namespace {

// Free: the shape keeps its kind as it is. Empty: it takes over from an empty placeholder of the
// same kind. Other: it has to adopt the kind of the empty placeholder that makes way. Taken: there
// is no room, and it becomes a plain shape.
enum class Place { Free, Empty, Other, Taken };

/// Slide masters have one of each kind, and only of these.
bool fitsOnMaster(ISlideBase *master, PlaceholderType type)
{
    const bool isKnown = type == PlaceholderTitle || type == PlaceholderBody || (isHeaderFooterType(type) && type != PlaceholderHeader);
    return isKnown && !GetPlaceholderShape(master, type);
}

/// A place of a layout, which says what its copies on slides say until somebody writes there; words of slides are none.
bool isPlaceOfLayout(VynIndividualShape *shape)
{
    return !hasContent(shape) || (shape->follow() && shapeText(shape) == shapeText(shape->follow()));
}

/// Whether a page has room for a placeholder. An empty one of the same kind makes way; where the layout wants a heading instead of
/// a chart, the first one for charts does.
Place placeFor(ISlideBase *page, VynIndividualShape *wanted, VynIndividualShape **empty)
{
    // Masters and layouts are settled first, by kind alone, and never name an empty placeholder to
    // remove. All that follows is about slides.
    if (page->getCategory() == CategoryMaster)
        return fitsOnMaster(page, wanted->placeholderType()) ? Place::Free : Place::Taken;
    if (page->getCategory() == CategoryLayout)
        return isPlaceOfLayout(wanted) && layoutHasRoomFor(page, wanted->placeholderType()) ? Place::Free : Place::Taken;
    const auto type = placeholderTypeFor(wanted);
    *empty = type ? selectedPlaceholderFor(page->getShapeTree(), *type) : nullptr;
    if (*empty)
        return Place::Other;
    ISlideBase *followed = page->getFollowedSlide();
    auto *master = followed && followed->isMasterKind() ? static_cast<IMasterBase *>(followed) : nullptr;
    const AbstractShape *slot = master ? master->findMatchPlaceholder(&wanted->placeholderValue(), false) : nullptr;
    // Slides of some programs have titles that their layout knows nothing of.
    const auto isSame = [&](VynIndividualShape *other) {
        // With a slot in the layout, two placeholders are the same if both lead to that slot, even
        // if their types differ. Without one, only the type is left to compare.
        return slot ? master->findMatchPlaceholder(&other->placeholderValue(), false) == slot // whatever they call their kinds
                    : other->placeholderType() == wanted->placeholderType();
    };
    const auto *wished = dynamic_cast<const VynIndividualShape *>(slot);
    const bool isMisfit = wished && wished->placeholderType() != wanted->placeholderType() && !canPlaceIntoPlaceholder(wanted, wished);
    // The layout's slot is of a kind that can't hold this object, so any empty placeholder that
    // can is taken instead, the first one found.
    for (VynIndividualShape *other : slidePlaceholders(page)) {
        if (isMisfit && !hasContent(other) && canPlaceIntoPlaceholder(wanted, other)) {
            *empty = other;
            return Place::Other;
        }
    }
    if (isMisfit)
        return Place::Taken; // a photo isn't a subtitle
    // The first placeholder of the same kind decides: an empty one makes way, and a filled one
    // sends the object to another empty place or leaves it without one.
    for (VynIndividualShape *other : slidePlaceholders(page)) {
        if (!isSame(other))
            continue;
        if (!hasContent(other)) {
            *empty = other;
            return Place::Empty;
        }
        *empty = type ? emptyPlaceholderFor(page->getShapeTree(), *type) : nullptr; // a second chart goes beside the first one, not upon it
        return *empty ? Place::Other : Place::Taken;
    }
    // Nobody on the slide has this kind yet, so it fits if the layout provides for it.
    return slot ? Place::Free : Place::Taken;
}

/// A photo that filled its own layout's place fills half of a slide with two.
bool liesElsewhere(VynIndividualShape *object, const VynIndividualShape *place)
{
    // Counts only for objects that still lie where their own layout put them; one that was moved
    // keeps its position. A place without a transform of its own gives no rectangle to compare,
    // and the answer is false.
    const drawing::Transform2D *here = isObjectInPlace(object) ? place->transform2DFetcher() : nullptr;
    return here && here->rect() != object->follow()->transform2DFetcher()->rect();
}

}

HRESULT PageImport::shapes(VynShapeTree *page, std::vector<AbstractShape *> *added)
{
    // Without slides value(0) is an empty name, and shapesFrom then turns the package down.
    return shapesFrom(pageOf(m_contents.slides.value(0)), page, added);
}

HRESULT PageImport::shapesFrom(ISlideBase *page, VynShapeTree *tree, std::vector<AbstractShape *> *added)
{
    if (m_contents.slides.isEmpty())
        return E_FAIL;
    const QString part = m_contents.slides.first();
    // A plain search in the bytes, so that shapes without placeholders are spared the scratch
    // presentation.
    if (m_package->read(part).contains("<p:ph")) {
        // Those without a place here become plain shapes. Only where their design is at hand can it be told how they look.
        auto *slide = dynamic_cast<ISlide *>(scratch().pages.value(part));
        bool isChanged = false;
        for (VynIndividualShape *shape : slide ? slidePlaceholders(slide) : std::vector<VynIndividualShape *>()) {
            VynIndividualShape *empty = nullptr;
            Place place = placeFor(tree->getSlide(), shape, &empty);
            // The kind is the same but the place differs in size or position, so the shape has to
            // be fitted to it as to any other one.
            if (place == Place::Empty && liesElsewhere(shape, empty))
                place = Place::Other;
            if (place == Place::Taken)
                releasePlaceholder(shape);
            else if (place == Place::Other)
                applyPlaceholderToShape(shape, empty);
            // Only after applyPlaceholderToShape, which still needs it. Removing it also frees the
            // place for the shape that comes.
            if (empty)
                tree->removeChild(empty);
            isChanged |= place == Place::Taken || place == Place::Other;
        }
        // The changes were made in the scratch presentation, while m_reader reads the package. So
        // the changed slide is written to a package in memory and imported from there, with the
        // same source page and tree.
        if (isChanged) {
            QBuffer buffer;
            buffer.open(QIODevice::WriteOnly);
            opc::PackageWriter writer(&buffer);
            std::vector<AbstractShape *> all;
            for (int i = 0; i < slide->getShapeTree()->childCount(); ++i)
                all.push_back(slide->getShapeTree()->childAt(i));
            DeckWriter(scratch().presentation.get(), writer).writeShapes(slide, all);
            PageImport changed(m_target, opc::Package::fromBytes(buffer.data()));
            // The new import was set up with an origin of its own; this hands on whether the
            // shapes are guests, and whose.
            changed.m_reader.setGuest(m_reader.guest());
            return changed.shapesFrom(page, tree, added);
        }
    }
    // Marks where the new shapes begin. Everything below works from this index on, so nothing may
    // be inserted before it or removed in the meantime.
    const int before = tree->childCount();
    const SlideLinks links(m_target);
    const HRESULT result = m_reader.readShapesOnto(part, tree);
    if (!m_reader.guest().isNull()) {
        links.adoptShows(scratch().presentation.get(), {});
        guestsArrived(tree->getSlide(), before, QSizeF(m_contents.slideSize) / EmuPerTwip);
    } else if (m_reader.isTakingIn()) {
        othersArrived(tree->getSlide(), before, QSizeF(m_contents.slideSize) / EmuPerTwip);
    }
    explainCharts(tree, before, page);
    // A package from the target normally needs no comparison with the scratch presentation, unless
    // it says that its shapes keep their look.
    if (ISlideBase *source = m_sourceIds.isEmpty() || m_keepsLook ? scratch().pages.value(part) : nullptr) {
        const VynShapeTree *from = source->getShapeTree();
        // The shapes are paired by their order, which holds only if as many arrived as the source
        // has; otherwise none is touched.
        for (int i = 0; from->childCount() == tree->childCount() - before && i < from->childCount(); ++i)
            keepPlainLooks(from->childAt(i), tree->childAt(before + i));
    }
    for (int i = before; i < tree->childCount(); ++i) {
        numberOnLayout(asPlaceholder(tree->childAt(i)));
        // Needs the page that the shapes came from, since the body fonts of both pages are
        // compared.
        if (page)
            followFont(tree->childAt(i), bodyFont(page), bodyFont(tree->getSlide()));
        if (added)
            added->push_back(tree->childAt(i));
    }
    // Words that took a place here may have had more room before.
    const VisualsForNow measured(tree->getSlide()->getSlideLayer());
    for (int i = before; i < tree->childCount(); ++i) {
        const VynIndividualShape *placed = asPlaceholder(tree->childAt(i));
        // A placeholder without a transform takes its size from the layout, which may be smaller
        // than where it was. Shapes with a size of their own are left alone.
        if (placed && !placed->hasTransform2D())
            fitText(tree->childAt(i));
    }
    if (page)
        keepPastedSeen(page, tree->getSlide(), before);
    return result;
}

// --- Formats

}
