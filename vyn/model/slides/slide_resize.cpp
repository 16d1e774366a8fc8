/*
 * Reads the sizes of slides, notes and paper in twips and changes them together with what lies on
 * the pages. Slides go through resize, which notes where things are, sets the new size, scales
 * slides before masters and layouts, and then puts objects, photos and diagrams back into their
 * resized places. Texts are fitted after that, when the shapes have their final sizes. The
 * transaction history takes part: a size that was there before is restored from it where possible
 * instead of being scaled again. Notes and handouts have a simpler path of their own through
 * resizeNotes and fitNotes.
 */
#include "vyn/model/slides/slide_resize.h"

#include "core/base/units.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/shape_place.h"
#include "core/store/trans_guard.h"
#include "core/store/transaction_tool.h"
#include "core/text/text_frame.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/drawn_on_pictures.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_sizes.h"

#include <algorithm>
#include <cmath>

QSizeF slideSize(IPresentation *presentation)
{
    float width = 0, height = 0;
    IPageSetup *setup = presentation ? presentation->pageSetup() : nullptr;
    // A failure gives a default QSizeF, for which isEmpty() is true; callers test for that.
    if (!setup || FAILED(setup->getSlideWidth(&width)) || FAILED(setup->getSlideHeight(&height)))
        return {};
    return { double(width), double(height) };
}

double dotsOnScreens(IPresentation *presentation)
{
    constexpr double Usual = 220, UsualWidth = 13.333 * 1440; // twips
    // Narrower slides are enlarged more, so they need more dots: 9600 twips are half the usual
    // width and give about 440, while wider slides stay at 220. The inner max keeps the divisor
    // positive when there is no size.
    return Usual * std::max(1.0, UsualWidth / std::max(slideSize(presentation).width(), 1.0));
}

QSizeF notesSize(IPresentation *presentation)
{
    float width = 0, height = 0;
    IPageSetup *setup = presentation ? presentation->pageSetup() : nullptr;
    if (!setup || FAILED(setup->getNotesWidth(&width)) || FAILED(setup->getNotesHeight(&height)))
        return {};
    return { double(width), double(height) };
}

bool isOfSlides(ISlideBase *page)
{
    const int category = page->getCategory();
    return category == CategorySlide || category == CategoryLayout || category == CategoryMaster;
}

QSizeF pageSize(ISlideBase *page) { return isOfSlides(page) ? slideSize(page->getPresentation()) : notesSize(page->getPresentation()); }

/// A photo that people only moved a little: it is still as large as its place.
struct MovedPhoto {
    VynIndividualShape *photo;
    QPointF way; ///< from the middle of its place, EMU
};

static std::vector<MovedPhoto> photosMovedInPlaces(ISlide *slide)
{
    std::vector<MovedPhoto> found;
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        // Without a followed placeholder that has a transform, the place stays a null rectangle,
        // which contains no point, so the shape is passed over below.
        const drawing::Transform2D *usual = shape->isPicture() && fillsPlace(shape) && isPlacedByHand(shape) && shape->follow() ? shape->follow()->transform2DFetcher() : nullptr;
        const QRectF place = usual ? usual->rect() : QRectF(), own = drawing::placeOf(*shape);
        const QSizeF more = own.size() - place.size();
        // Moved only a little means that its middle is still within the place and that width and
        // height together differ by at most 2 twips.
        if (place.contains(own.center()) && std::abs(more.width()) + std::abs(more.height()) <= 2 * EmuPerTwip)
            found.push_back({ shape, own.center() - place.center() });
    }
    return found;
}

// Whether contents are scaled from the size they have now or from the one before a row of size
// changes.
enum class Start { AsItIs, BeforeOtherSizes };

static HRESULT resize(IPresentation *presentation, const QSizeF &size, ScaleSlideMode mode, MasterShapes masters, Start start,
    const std::function<bool()> &goesOn = {})
{
    QSizeF before = slideSize(presentation);
    if (before.isEmpty() || size.isEmpty())
        return E_INVALIDARG;
    if (before == size)
        return S_FALSE;
    // There and back is as if nothing had been.
    const auto nameOf = [](const QSizeF &slides) { return QStringLiteral("size %1 x %2").arg(slides.width()).arg(slides.height()); };
    KTransactionTool *history = presentation->getDataLayer()->transactionTool();
    KTransToolGuard step(history && history->isRecording() ? history : nullptr, QString());
    // The step counts as done unless the caller stops it; isStopped takes this back, so that the
    // guard leaves nothing of it.
    step.done = 1;
    const auto isStopped = [&] {
        step.done = !goesOn || goesOn();
        return !step.done;
    };
    if (history && history->returnTo(nameOf(size)))
        return S_OK;
    // Goes back to before the earlier change of size, so that the contents are scaled once from
    // there. The size is then another one and must be read again.
    if (start == Start::BeforeOtherSizes && history && history->returnTo(QStringLiteral("size")))
        before = slideSize(presentation);
    // Both are taken while the slides still have their old size. The entries of words are matched
    // with slides by index further down, so the slides must keep their number and order until
    // then.
    std::vector<WordPlaces> words;
    std::vector<DrawnOnPictures> drawn;
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        words.emplace_back(slide);
        drawn.emplace_back(slide);
    }
    IPageSetup *setup = presentation->pageSetup();
    HRESULT hr = setup->setSlideWidth(float(size.width()));
    if (SUCCEEDED(hr))
        hr = setup->setSlideHeight(float(size.height()));
    if (FAILED(hr))
        return hr;
    setup->setSlideSizeKind(CustomSize);
    const KSlideScale scale(before, size, mode);
    PlaceholderShapes placed;
    std::vector<MovedPhoto> moved;
    std::vector<std::pair<drawing::AbstractShape *, VynIndividualShape *>> diagrams;
    int count = 0;
    // Masters last: texts of tables take their size from them, and would shrink twice.
    presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        ISlide *slide = presentation->slides()->item(i);
        // From here to the photos and diagrams, all is gathered before the slide is scaled, as
        // afterwards nobody could tell what filled its place or how far it was moved.
        followDesignedPlaces(slide, slide);
        const PlaceholderShapes objects = objectsInPlaces(slide);
        const std::vector<MovedPhoto> photos = photosMovedInPlaces(slide);
        moved.insert(moved.end(), photos.begin(), photos.end());
        const auto inPlaces = diagramsInPlaces(slide);
        diagrams.insert(diagrams.end(), inPlaces.begin(), inPlaces.end());
        scale.updateWithBackdrops(slide, objects);
        placed.insert(placed.end(), objects.begin(), objects.end());
        if (INotesPage *notes = slide->getNotesPage())
            scale.changeNotespageImageSlidePh(notes);
        if (isStopped())
            return S_FALSE;
    }
    scale.changeNotespageImageSlidePh(presentation->notesMaster()); // for notes to come
    presentation->designs()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        {
            const KeptFollowers followers;
            scale.updateMasterAndLayoutShapeState(presentation->designs()->masterItem(i), masters);
        }
        if (isStopped())
            return S_FALSE;
    }
    // Only now do the layouts and masters have their new places, which the objects take over.
    for (VynIndividualShape *object : placed)
        applyPlaceholderToShape(object, object->follow());
    for (const auto &[photo, way] : moved) {
        drawing::PictureCrop crop(photo);
        // The photo gets the size of its new place and keeps its way from the middle, scaled like
        // the shapes: 100000 EMU to the right become 50000 at a factor of 0.5.
        const QRectF place = photo->follow()->transform2DFetcher()->rect().translated(way * scale.wayOfSlideShapes().m11());
        photo->setOffset(place.topLeft()); // first: a crop moves along the sides of a turned photo
        photo->setExtents(place.size());
        crop.takeFrame(place);
        crop.store(photo);
    }
    for (const auto &[diagram, place] : diagrams)
        fillPlace(diagram, place);
    for (const DrawnOnPictures &each : drawn)
        each.follow(scale.wayOfSlideShapes().m11());
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        // Asked once more for each slide: with one slide and one master, goesOn is called three
        // times in all.
        scale.fitTexts(slide);
        if (isStopped())
            return S_FALSE;
    }
    for (size_t i = 0; i < words.size(); ++i) {
        // After the texts were fitted, since their size decides where words end up.
        words[i].of(presentation->slides()->item(int(i)), scale.wayOfSlideShapes()).keepOnGround();
        words[i].keepBelow();
    }
    if (history)
        history->setOrigin(nameOf(before));
    return S_OK;
}

HRESULT resizeSlides(
    IPresentation *presentation, const QSizeF &size, ScaleSlideMode mode, MasterShapes masters, const std::function<bool()> &goesOn)
{
    return resize(presentation, size, mode, masters, Start::AsItIs, goesOn);
}

HRESULT resizeSlidesFurther(IPresentation *presentation, const QSizeF &size)
{
    // Has no question whether to go on, so it can't be stopped halfway.
    return resize(presentation, size, ScaleSlideMode::EnsureFit, MasterShapes::Stretched, Start::BeforeOtherSizes);
}

QSizeF paperSize(IPresentation *presentation)
{
    float width = 0, height = 0;
    presentation->pageSetup()->getPageWidth(&width);
    presentation->pageSetup()->getPageHeight(&height);
    return { width, height };
}

bool resizePaper(IPresentation *presentation, const QSizeF &size)
{
    const auto isUpright = [](const QSizeF &page) { return page.width() < page.height(); };
    const QSizeF notes = notesSize(presentation);
    // Notes of 10800 by 14400 become 14400 by 10800 for paper that lies. They turn first, and when
    // that fails the paper stays as it is. A square counts as lying.
    if (size.isEmpty() || (isUpright(notes) != isUpright(size) && FAILED(resizeNotes(presentation, notes.transposed()))))
        return false;
    IPageSetup *setup = presentation->pageSetup();
    return SUCCEEDED(setup->setPageWidth(float(size.width()))) && SUCCEEDED(setup->setPageHeight(float(size.height())));
}

HRESULT resizeNotes(IPresentation *presentation, const QSizeF &size)
{
    const QSizeF before = notesSize(presentation);
    if (size.isEmpty() || before == size)
        return size.isEmpty() ? E_INVALIDARG : S_FALSE;
    IPageSetup *setup = presentation->pageSetup();
    HRESULT hr = setup->setNotesWidth(float(size.width()));
    if (SUCCEEDED(hr))
        hr = setup->setNotesHeight(float(size.height()));
    // Without a size before there is nothing to scale from: the new size is set and the shapes
    // stay.
    if (FAILED(hr) || before.isEmpty())
        return hr;
    const KSlideScale scale(before, size, ScaleSlideMode::EnsureFit);
    if (IHandoutMaster *master = presentation->handoutMaster())
        scale.updateMasterShapeState(master);
    if (INotesMaster *master = presentation->notesMaster())
        scale.updateNotespageShapeState(master);
    int count = 0;
    presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        if (INotesPage *notes = presentation->slides()->item(i)->getNotesPage())
            scale.updateNotespageShapeState(notes);
    }
    return hr;
}

void fitNotes(INotesPage *notes, const QSizeF &paper, const QSizeF &slide)
{
    // Up to 1 twip in each direction counts as rounding, and an unknown size on either side never
    // differs, so nothing is scaled for it.
    const auto differ = [](const QSizeF &was, const QSizeF &is) {
        constexpr double Same = 1;
        return !was.isEmpty() && !is.isEmpty() && (qAbs(was.width() - is.width()) > Same || qAbs(was.height() - is.height()) > Same);
    };
    const QSizeF paperNow = notesSize(notes->getPresentation()), slideNow = slideSize(notes->getPresentation());
    // Other paper scales everything on the page; another slide size only concerns the placeholder
    // with the slide's image.
    if (differ(paper, paperNow))
        KSlideScale(paper, paperNow, ScaleSlideMode::EnsureFit).updateNotespageShapeState(notes);
    if (differ(slide, slideNow))
        KSlideScale(slide, slideNow, ScaleSlideMode::EnsureFit).changeNotespageImageSlidePh(notes);
}
