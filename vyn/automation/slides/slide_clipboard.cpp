/*
 * Pastes slides, masters and layouts from clipboard data into a presentation. The three paste
 * functions describe the job in a SlidesImportEnvParam and share import(), which notes what
 * exists, brings the pages in, and then finds the newcomers by comparing. If the page sizes
 * differ, it scales them in a fixed order. Pasted slides may afterwards take the design of their
 * surroundings. registerSlideClipboard() hands these functions to the views.
 */
#include "vyn/automation/slides/slide_clipboard.h"

#include "core/base/ptr.h"
#include "core/base/stream.h"
#include "core/base/units.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/insert_slides.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/registration.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/drawn_on_pictures.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/textedit/text_frame_control.h"
#include "vyn/view/controls/core_view_services.h"

#include <set>

using namespace vynMimeData;
using zbase::tv_stdptr;

/// Masters and their layouts.
static std::set<const IMasterBase *> designPages(IPresentation *presentation)
{
    // Taken before an import, this set later tells old pages from new ones. Its pointers are only
    // compared.
    std::set<const IMasterBase *> pages;
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
        pages.insert(master);
        for (int k = 0; k < master->followLayoutCount(); ++k)
            pages.insert(master->followLayout(k));
    }
    return pages;
}

/// People tell designs apart by their names.
static void nameDesigns(IPresentation *presentation, const std::set<const IMasterBase *> &known)
{
    for (IMaster *master : mastersOf(presentation)) {
        // Only newcomers are renamed, starting from the name they brought; designs that were there
        // keep theirs.
        if (!known.count(master))
            giveUniqueDesignName(master, designName(master));
    }
}

/// One that came with slides before was fitted to this presentation, too: the new ones join it.
static void joinDesigns(IPresentation *presentation, const std::set<const IMasterBase *> &known)
{
    // Goes over a list made beforehand, because deleting a design below would shift the places
    // that a loop over masterItem() counts.
    for (IMaster *master : mastersOf(presentation)) {
        IMaster *same = known.count(master) ? nullptr : findEquivalentDesign(master, presentation, true);
        if (!same)
            continue;
        for (ISlide *slide : slidesOf(presentation)) {
            for (int k = 0; k < master->followLayoutCount(); ++k) {
                // Layouts of equivalent designs pair up by place: a slide on layout 2 of the new
                // design gets layout 2 of the old one.
                if (slide->getFollowedSlide() == master->followLayout(k))
                    slide->applyLayout(same->followLayout(k));
            }
        }
        // Only after its slides have moved to the other design, as they would otherwise follow
        // layouts that are gone.
        presentation->designs()->deleteDesign(master->design());
    }
}

/// Those that came in are as large as where they come from.
static void fitDesigns(IPresentation *presentation, const KSlideScale &scale, const std::set<const IMasterBase *> &known)
{
    const KeptFollowers followers;
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
        if (!known.count(master)) {
            // This takes the layouts of a new master along, so the loop below is left out for it;
            // they would be scaled twice.
            scale.updateMasterAndLayoutShapeState(master);
            continue;
        }
        for (int k = 0; k < master->followLayoutCount(); ++k) {
            // A known master already has the right size, but may have received new layouts.
            if (!known.count(master->followLayout(k)))
                scale.updateMasterShapeState(master->followLayout(k));
        }
    }
}

/// countOf: int (), of the collection that grows. fit: void (const KSlideScale &, int added), when the sizes differ.
template <class Count, class Fit>
static HRESULT import(const QMimeData *data, SlidesImportEnvParam how, Count &&countOf, Fit &&fit, int *count)
{
    tv_stdptr<IStream> stream;
    const QByteArray package = ownData(data, SlidesPackage);
    // On this way out count is left as it was, which is why pasteSlidesFromPackage() starts its
    // own at 0.
    if (package.isEmpty() || !how.target || FAILED(createStreamOnBytes(package, stream.put())))
        return E_FAIL;
    const TxEmbeddedFonts::Use fonts(fontsIn(data));
    how.source = stream.get();
    // Count and known pages must be noted before importPages(), since the newcomers are found only
    // by the difference: 5 slides before and 8 after make 3.
    const int before = countOf();
    const std::set<const IMasterBase *> known = designPages(how.target);
    const WholeLinks links(how.target, sourceOfCopy(data, how.target, package));
    const HRESULT hr = importPages(&how);
    const int added = countOf() - before;
    // Reported even if the import failed, so callers learn of pages that came in before that.
    if (count)
        *count = added;
    links.apply();
    // importPages() has filled in the source size by now. It is in EMU, 635 to a twip, so 9144000
    // becomes 14400.
    const KSlideScale scale = KSlideScale::toPagesOf(how.target, QSizeF(how.sourceWidth, how.sourceHeight) / EmuPerTwip);
    if (SUCCEEDED(hr) && scale.changesSize()) {
        // Of slides with their own design, which gets another size with them
        std::vector<WordPlaces> words;
        std::vector<DrawnOnPictures> drawn;
        PlaceholderShapes placed;
        // Records how things lie before anything is scaled; the steps after fit() need the old
        // state. For masters and layouts the loop doesn't run, and the lists stay empty.
        for (int i = 0; how.kind == SlidesImportEnvParam::Slides && i < added; ++i) {
            ISlide *slide = how.target->slides()->item(how.position + i);
            words.emplace_back(slide);
            drawn.emplace_back(slide);
            const PlaceholderShapes objects = objectsInPlaces(slide);
            placed.insert(placed.end(), objects.begin(), objects.end());
        }
        // Slides are fitted while their new designs still have the old size; the callback of
        // pasteSlidesFromPackage() counts on that with LayoutSize::Old.
        fit(scale, added);
        // The callback for layouts has scaled them already, and doing it here as well would scale
        // them twice.
        if (how.kind != SlidesImportEnvParam::Layouts) // those fit themselves
            fitDesigns(how.target, scale, known);
        // Has to wait for fitDesigns(), so that the shapes these follow have their final size.
        for (VynIndividualShape *object : placed)
            applyPlaceholderToShape(object, object->follow());
        for (const DrawnOnPictures &each : drawn)
            each.follow(scale.wayOfSlideShapes().m11());
        // Must follow the scaling: a design matches one from an earlier paste only once it is
        // fitted as that one was. Masters pasted for their own sake are not merged.
        if (how.kind == SlidesImportEnvParam::Slides)
            joinDesigns(how.target, known);
        // Comes after joinDesigns(), which can still give a slide another layout.
        for (int i = 0; how.kind == SlidesImportEnvParam::Slides && i < added; ++i)
            scale.fitTexts(how.target->slides()->item(how.position + i));
        // Entry i was recorded for the slide at position + i, and the slides still stand in that
        // order.
        for (size_t i = 0; i < words.size(); ++i)
            words[i].of(how.target->slides()->item(how.position + int(i)), scale.wayOfSlideShapes()).keepOnGround();
    }
    // Last, and also when the sizes are equal. Designs that were merged away are gone by now and
    // take up no name.
    if (SUCCEEDED(hr))
        nameDesigns(how.target, known);
    return hr;
}

/// The design that slides take which come in behind so many others.
static IMaster *designAt(IPresentation *presentation, int position)
{
    // Slides pasted at place 3 look to the one at 2. At place 0 it is the first slide, and in a
    // presentation without slides the first master serves.
    ISlide *neighbour = presentation->slides()->item(std::max(position - 1, 0));
    IMasterBase *layout = neighbour ? neighbour->getFollowedSlide() : nullptr;
    return layout ? dynamic_cast<IMaster *>(layout->getFollowedSlide()) : presentation->designs()->masterItem(0);
}

// Brings the slides in, connects their objects with this document and, unless they keep their
// design, makes them join the one at the position.
HRESULT pasteSlidesFromPackage(const QMimeData *data, IPresentation *presentation, int position, PastedDesign design, int *count)
{
    const ContentKind kind = readDataDescriptorFromMime(data);
    if (!presentation || kind != SlidesCopied)
        return E_FAIL;
    SlidesImportEnvParam how;
    how.target = presentation;
    how.position = position;
    const KVPresentation *from = originOf(data);
    how.origin = from ? from->coreDocument() : nullptr;
    const SlidesFrom origin = comesFrom(data, presentation) ? SlidesFrom::Here : SlidesFrom::Elsewhere;
    // Own keeps the design in any case, Usual only within the same presentation, and Wished not at
    // all. A null how.design stands for keeping it from here on.
    const bool keepsDesign = design == PastedDesign::Own || (design == PastedDesign::Usual && origin == SlidesFrom::Here);
    how.design = keepsDesign ? nullptr : designAt(presentation, position);
    // Has to be taken before the import, so that the later steps can tell the masters that came
    // with the slides.
    std::vector<IMaster *> before = mastersOf(presentation);
    int added = 0;
    const HRESULT hr = import(
        data, how,
        [presentation] {
            int slides = 0;
            presentation->slides()->getCount(&slides);
            return slides;
        },
        [&](const KSlideScale &scale, int slides) {
            for (int i = 0; i < slides; ++i) {
                ISlide *slide = presentation->slides()->item(position + i);
                followDesignedPlaces(slide, slide);
                // The layouts are still unscaled here, because import() fits the designs only
                // after this callback.
                scale.updateNewSlideShapeState(slide, LayoutSize::Old);
            }
        },
        &added);
    if (count)
        *count = added;
    std::vector<ISlide *> slides;
    for (int i = 0; i < added; ++i)
        slides.push_back(presentation->slides()->item(position + i));
    ShapePointers pages;
    for (ISlide *slide : slides)
        pages.push_back(slide->getShapeTree());
    // Done before the result is looked at, so that slides which did come in are connected even if
    // the import failed later.
    OpenedObjects::get().follow(vynMimeData::copiedObjects(data), pages);
    if (auto *receiver = pages.empty() ? nullptr : dynamic_cast<KVPresentation *>(documentOf(pages.front()))) {
        handOnObjects(ownerOfCopy(data), pages, receiver);
        KImgDownLoadMgr::noteWaitingPictures(receiver);
    }
    if (FAILED(hr) || !how.design)
        return hr;
    // For a design that was asked for, all slides go on to joinDesign(); otherwise only those that
    // keepingLetters() gives back.
    if (design != PastedDesign::Wished)
        slides = keepingLetters(slides, how.design, &before);
    return joinDesign(slides, origin, how.design, before);
}

static int masterCount(IPresentation *presentation)
{
    int count = 0;
    // The list is probed until it answers null, so the last index tried is the count.
    while (presentation->designs()->masterItem(count))
        ++count;
    return count;
}

HRESULT pasteMastersFromPackage(const QMimeData *data, IPresentation *presentation, int position, int *count)
{
    if (!presentation)
        return E_FAIL;
    SlidesImportEnvParam how;
    how.target = presentation;
    how.kind = SlidesImportEnvParam::Designs;
    how.position = position;
    // Nothing to do in the callback, as import() scales new masters with their layouts itself.
    return import(data, how, [presentation] { return masterCount(presentation); }, [](const KSlideScale &, int) {}, count);
}

HRESULT pasteLayoutsFromPackage(const QMimeData *data, IMaster *master, int position, int *count)
{
    if (!master || readDataDescriptorFromMime(data) != LayoutsCopied)
        return E_FAIL;
    SlidesImportEnvParam how;
    how.target = master->getPresentation();
    how.kind = SlidesImportEnvParam::Layouts;
    how.design = master;
    // The import wants a place in the container, while the callback below uses position itself,
    // the place among the layouts of the master.
    how.position = changeLayoutApiPosToContainerIndex(master, position);
    const auto fit = [=](const KSlideScale &scale, int added) {
        for (int i = 0; i < added; ++i)
            scale.updateMasterShapeState(master->followLayout(position + i));
    };
    return import(data, how, [master] { return master->followLayoutCount(); }, fit, count);
}

/// Lists of slides pass them from window to window.
void registerSlideClipboard()
{
    // These tools are shared by the views, so this has to run before one of them copies or pastes.
    ViewTools &tools = ViewTools::get();
    tools.copyShapes = [](const QList<drawing::AbstractShape *> &shapes) { return copyOfShapes({ shapes.begin(), shapes.end() }); };
    tools.holdsShapes = [](const QMimeData *data) { return readDataDescriptorFromMime(data) == ShapesCopied; };
    // Copies the function set just above, so it must stay behind that assignment.
    VynTextFrameControl::parts().holdsShapes = tools.holdsShapes;
    tools.copyPages = copyOfPages;
    tools.pagesIn = [](const QMimeData *data) {
        const ContentKind kind = readDataDescriptorFromMime(data);
        return kind == SlidesCopied ? ViewTools::Slides
            : kind == LayoutsCopied ? ViewTools::Layouts
            : kind == MastersCopied ? ViewTools::Masters
                                    : ViewTools::NoPages;
    };
    // The views have no say about the design, so it is fixed to Usual here. The other two
    // functions already fit as they are.
    tools.pasteSlidesFromPackage = [](const QMimeData *data, IPresentation *presentation, int position, int *count) {
        return pasteSlidesFromPackage(data, presentation, position, PastedDesign::Usual, count);
    };
    tools.pasteLayoutsFromPackage = pasteLayoutsFromPackage;
    tools.pasteMastersFromPackage = pasteMastersFromPackage;
}
