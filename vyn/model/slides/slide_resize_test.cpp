/*
 * Checks what resizing slides does to masters, layouts, slides, notes and backgrounds, on
 * presentations made in memory. A typical test places shapes in EMU within a TestStep, resizes and
 * compares the new places with numbers worked out from the old ones. Slide sizes are in twips, so
 * they are multiplied by EmuPerTwip before shapes are measured against them. Where a size comes
 * back, tests of the history compare transforms exactly, while those of scaling allow for
 * rounding.
 */
#include "vyn/model/slides/slide_resize.h"

#include "core/base/units.h"
#include "core/drawing/shape_place.h"
#include "core/edit/grouping.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_master.h"

#include <gtest/gtest.h>

#include <QPainter>

using zbase::tv_stdptr;

TEST(SlideResize, onlyLogosOnMastersKeepTheirForm)
{
    for (const MasterShapes masters : { MasterShapes::Stretched, MasterShapes::Proportional }) {
        TestPresentation p;
        IMaster *master = p.addMaster();
        TestStep step(p);
        VynIndividualShape *bar = LayoutCreator::CreateShape(master), *logo = LayoutCreator::CreateShape(master);
        logo->setLock(drawing::LockAspect, true);
        for (VynIndividualShape *shape : { bar, logo }) {
            shape->setOffset({ 0, 0 });
            shape->setExtents({ 1000000, 500000 });
        }
        const QSizeF before = slideSize(p.document.get());
        // Half the width at the same height: the bar of 1000000 by 500000 becomes as wide as high
        // when stretched, ratio 1, and stays at 2 when proportional. The locked logo stays at 2 in
        // both modes.
        EXPECT_EQ(S_OK, resizeSlides(p.document.get(), { before.width() / 2, before.height() }, ScaleSlideMode::EnsureFit, masters));
        EXPECT_NEAR(masters == MasterShapes::Stretched ? 1 : 2, bar->extents().width() / bar->extents().height(), 0.01);
        EXPECT_NEAR(2, logo->extents().width() / logo->extents().height(), 0.01);
    }
}

TEST(SlideResize, logosKeepTheirMarginsAndComeBackAsTheyWere)
{
    for (const bool isInBand : { false, true }) {
        TestPresentation p;
        IMaster *master = p.addMaster();
        const QSizeF before = slideSize(p.document.get()), page = before * EmuPerTwip;
        QList<drawing::AbstractShape *> shapes;
        TestStep step(p);
        // In parts of the page: a bar across the top, then logos at the left, in the middle and at
        // the right. The checks below rely on this order.
        for (const QRectF &part : { QRectF(0, 0, 1, 0.1), QRectF(0.05, 0, 0.1, 0.1), QRectF(0.45, 0, 0.1, 0.1), QRectF(0.85, 0, 0.1, 0.1) }) {
            shapes.append(LayoutCreator::CreateShape(master));
            shapes.last()->setLock(drawing::LockAspect, true);
            shapes.last()->setOffset({ part.x() * page.width(), part.y() * page.height() });
            shapes.last()->setExtents({ part.width() * page.width(), part.height() * page.height() });
        }
        // Once all four lie in a group, and once directly on the master with a body placeholder
        // between the middle and the right logo, a hundredth of the page from each.
        if (isInBand) {
            drawing::groupShapes(master->getShapeTree(), shapes);
        } else {
            VynIndividualShape *words = LayoutCreator::CreateShape(master);
            LayoutCreator::BuildPlaceholder(words, { PlaceholderBody });
            words->setOffset({ 0.56 * page.width(), 0 });
            words->setExtents({ 0.28 * page.width(), 0.1 * page.height() });
            shapes.append(words);
        }
        const auto places = [&shapes] {
            std::vector<QRectF> all;
            // Measured on the page: within a group, offset and extents alone would be in the
            // coordinates of the group.
            for (const drawing::AbstractShape *shape : shapes)
                all.push_back(drawing::ownToPage(*shape).mapRect(QRectF(QPointF(), shape->extents())));
            return all;
        };
        const std::vector<QRectF> old = places();
        EXPECT_EQ(S_OK, resizeSlides(p.document.get(), { before.width() * 0.75, before.height() }, ScaleSlideMode::EnsureFit));
        const std::vector<QRectF> narrow = places();
        // Starts at 1, because the bar at 0 does get narrower with the page.
        for (size_t i = 1; i < 4; ++i)
            EXPECT_NEAR(old[i].width(), narrow[i].width(), 10) << i;
        // Each logo keeps its size and holds on to another point: the left one to its left edge,
        // the middle one to its centre, the right one to its right edge.
        EXPECT_NEAR(0.75 * old[1].left(), narrow[1].left(), 10);
        EXPECT_NEAR(0.75 * old[2].center().x(), narrow[2].center().x(), 10);
        EXPECT_NEAR(0.75 * old[3].right(), narrow[3].right(), 10);
        if (!isInBand) {
            // The gap shrinks with the page, from 0.01 to 0.0075 of the old width. The middle logo
            // now ends at 0.375 + 0.05 = 0.425, so the words begin at 0.4325 and not at 0.75 *
            // 0.56 = 0.42; they give way to the logos, which didn't shrink.
            EXPECT_NEAR(0.0075 * page.width(), narrow[4].left() - narrow[2].right(), 10) << "words keep their distance";
            EXPECT_NEAR(0.0075 * page.width(), narrow[3].left() - narrow[4].right(), 10);
        }
        EXPECT_EQ(S_OK, resizeSlides(p.document.get(), before, ScaleSlideMode::EnsureFit));
        const std::vector<QRectF> back = places();
        for (size_t i = 0; i < old.size(); ++i) {
            EXPECT_NEAR(old[i].left(), back[i].left(), 10) << i;
            EXPECT_NEAR(old[i].width(), back[i].width(), 10) << i;
        }
    }
}

TEST(SlideResize, titlesAboveAHalfCircleKeepTheirPartOfThePage)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    const QSizeF before = slideSize(p.document.get());
    TestStep step(p);
    VynIndividualShape *half = LayoutCreator::CreateShape(master), *title = LayoutCreator::CreateShape(master);
    drawing::Geometry2D lower(drawing::ShapeChord);
    // Angles count in 60000ths of a degree, clockwise from the right, so 0 to 180 leaves the lower
    // half of the circle.
    lower.setAdjustValue("adj1", 0);
    lower.setAdjustValue("adj2", 180 * 60000);
    half->setGeometry2D(lower);
    half->setOffset({ 0, 1e6 });
    half->setExtents({ 2e6, 2e6 });
    LayoutCreator::BuildPlaceholder(title, { PlaceholderTitle });
    // The frame of the half circle reaches from 1e6 to 3e6 in height, but only its part below 2e6
    // is drawn. The title begins 0.1e6 to the right of the frame, mostly at the height of the
    // empty part.
    title->setOffset({ 2.1e6, 1.2e6 });
    title->setExtents({ 4e6, 0.9e6 });
    EXPECT_EQ(S_OK, resizeSlides(p.document.get(), { before.width() * 0.75, before.height() }, ScaleSlideMode::EnsureFit));
    // Scaled with the page alone, to 1.575e6 and 3e6: the half circle doesn't push the title
    // aside.
    EXPECT_NEAR(0.75 * 2.1e6, title->offset().x(), 10);
    EXPECT_NEAR(0.75 * 4e6, title->extents().width(), 10);
}

TEST(SlideResize, designsFillSlidesOfOtherProportions)
{
    TestPresentation wide, narrow;
    IMaster *master = wide.addMaster();
    narrow.addMaster();
    const QSizeF size = slideSize(wide.document.get()) * EmuPerTwip;
    {
        TestStep step(wide);
        VynIndividualShape *bar = LayoutCreator::CreateShape(master), *moon = LayoutCreator::CreateShape(master);
        bar->setOffset({ 0, 0 });
        bar->setExtents({ size.width(), size.height() / 10 });
        moon->setOffset({ size.width() - 1000000, 1000000 });
        moon->setExtents({ 1000000, 1000000 });
    }
    TestStep step(narrow);
    // Makes the target 4:3 before the master comes in, so it is copyMaster that has to fit the
    // design to the other page.
    resizeSlides(narrow.document.get(), { 10000, 7500 }, ScaleSlideMode::EnsureFit);
    tv_stdptr<IMaster> copy;
    ASSERT_EQ(S_OK, copyMaster(master, narrow.document.get(), -1, copy.put()));
    // The two shapes were created last on the master, so they are the last children of the copy.
    const int last = copy->getShapeTree()->childCount() - 1;
    const drawing::AbstractShape *bar = copy->getShapeTree()->childAt(last - 1), *moon = copy->getShapeTree()->childAt(last);
    EXPECT_NEAR(10000 * EmuPerTwip, bar->extents().width(), 1000);
    EXPECT_NEAR(0, bar->offset().x(), 1000);
    // The bar fills the new width, but the moon, a square of 1000000 at the right edge, isn't
    // squeezed with it.
    EXPECT_NEAR(1, moon->extents().width() / moon->extents().height(), 0.01);
}

TEST(SlideResize, contentsKeepTheirProportionsAndUndoPutsThemBack)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlide *slide = p.addSlide(p.addLayout(master));
    VynIndividualShape *shape = nullptr;
    const QSizeF before = slideSize(p.document.get());
    {
        TestStep step(p);
        shape = LayoutCreator::CreateShape(slide);
        shape->setOffset({ 1000000, 1000000 });
        shape->setExtents({ 2000000, 1000000 });
    }
    {
        // A step of its own, so that the Undo below takes back the resize and leaves the shape.
        TestStep step(p);
        EXPECT_EQ(S_OK, resizeSlides(p.document.get(), before / 2, ScaleSlideMode::EnsureFit));
    }
    EXPECT_EQ(before / 2, slideSize(p.document.get()));
    // Half of both sides turns 2000000 by 1000000 into 1000000 by 500000, and the ratio stays 2.
    EXPECT_NEAR(2, shape->extents().width() / shape->extents().height(), 0.01);
    EXPECT_NEAR(1000000, shape->extents().width(), 2000);
    p.tool->Undo(0, 1);
    EXPECT_EQ(before, slideSize(p.document.get()));
    EXPECT_NEAR(2000000, shape->extents().width(), 1);

    tv_stdptr<INotesMaster> notes;
    ASSERT_EQ(S_OK, p.document->newDefaultNotesMaster(notes.put()));
    resizeSlides(p.document.get(), { before.width() / 2, before.height() }, ScaleSlideMode::EnsureFit);
    std::vector<VynIndividualShape *> images;
    notes->getPlaceholderShapes(images, PlaceholderSlideImage);
    // Must hold before images[0] is used below.
    ASSERT_EQ(1u, images.size());
    const QSizeF image = images[0]->extents();
    EXPECT_NEAR(before.width() / 2 / before.height(), image.width() / image.height(), 0.01) << "new notes pages show the slide as it is";
    resizeSlides(p.document.get(), before, ScaleSlideMode::EnsureFit);
    const QSizeF usual = images[0]->extents();
    // Four times as wide in proportion: an image of the usual height would no longer fit on the
    // notes page, so it has to get lower and still keep a margin at the side.
    resizeSlides(p.document.get(), { before.width() * 2, before.height() / 2 }, ScaleSlideMode::EnsureFit);
    EXPECT_LT(images[0]->extents().width(), notesSize(p.document.get()).width() * EmuPerTwip);
    EXPECT_GT(images[0]->offset().x(), 0);
    resizeSlides(p.document.get(), before, ScaleSlideMode::EnsureFit);
    EXPECT_NEAR(usual.height(), images[0]->extents().height(), usual.height() * 0.15) << "lower only as long as it had to be";
    // The size it already has changes nothing, and an empty one is refused.
    EXPECT_EQ(S_FALSE, resizeSlides(p.document.get(), before, ScaleSlideMode::EnsureFit));
    EXPECT_EQ(E_INVALIDARG, resizeSlides(p.document.get(), {}, ScaleSlideMode::EnsureFit));
}

TEST(SlideResize, thereAndBackIsAsIfNothingHadBeen)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlide *slide = p.addSlide(p.addLayout(master));
    const QSizeF before = slideSize(p.document.get()), wide(before.width(), before.height() / 3);
    VynIndividualShape *band = nullptr;
    {
        TestStep step(p);
        band = LayoutCreator::CreateShape(slide);
        band->setOffset({ 0, 0 });
        band->setExtents({ before.width() * EmuPerTwip, 1234567 });
    }
    // Each change of size is a step of its own, as when people make them one after another.
    const auto resize = [&p](const QSizeF &size, ScaleSlideMode mode) {
        TestStep step(p);
        EXPECT_EQ(S_OK, resizeSlides(p.document.get(), size, mode));
    };
    const drawing::Transform2D place = *band->transform2D();
    resize(wide, ScaleSlideMode::EnsureFit);
    const drawing::Transform2D wider = *band->transform2D();
    // Turned and in another mode in between: scaling back from there would hardly give the same
    // band.
    resize(wide.transposed(), ScaleSlideMode::Maximize);
    resize(wide, ScaleSlideMode::EnsureFit);
    // Compared without tolerance, since the earlier state is restored and not calculated again.
    EXPECT_EQ(wider, *band->transform2D());
    resize(before, ScaleSlideMode::Maximize);
    EXPECT_EQ(place, *band->transform2D());
    EXPECT_EQ(before, slideSize(p.document.get()));
    // The way back is itself one step: undoing it gives the wide slides and the wider band again.
    p.tool->Undo(0, 1);
    EXPECT_EQ(wider, *band->transform2D());
    EXPECT_EQ(wide, slideSize(p.document.get()));
    {
        TestStep step(p);
        // After a change by hand the old state may not simply return, or the halved band would be
        // lost; this time the contents have to be scaled.
        band->setExtents(band->extents() / 2);
    }
    resize(before, ScaleSlideMode::EnsureFit);
    EXPECT_LT(band->extents().width(), place.extents().width() * 0.9) << "what was changed between stays so";
}

// Contents had a quarter of their size on slides of half the size.
TEST(SlideResize, widthAndHeightOneAfterTheOtherShrinkContentsOnce)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const QSizeF before = slideSize(p.document.get());
    VynIndividualShape *shape = nullptr;
    const auto step = [&p](const auto &change) {
        TestStep step(p);
        change();
    };
    step([&] {
        shape = LayoutCreator::CreateShape(slide);
        shape->setOffset({ 1000000, 1000000 });
        shape->setExtents({ 2000000, 1000000 });
    });
    const drawing::Transform2D place = *shape->transform2D();
    // As scripts do it: the first call changes only the width, the second the height, each in its
    // own step.
    const auto resize = [&](const QSizeF &size) { step([&] { EXPECT_EQ(S_OK, resizeSlidesFurther(p.document.get(), size)); }); };
    resize({ before.width() / 2, before.height() });
    const drawing::Transform2D narrow = *shape->transform2D();
    resize(before / 2);
    // Half of 2000000, as if both had changed at once. Scaled a second time from the narrow slide,
    // it would be 500000.
    EXPECT_NEAR(1000000, shape->extents().width(), 2000);
    p.tool->Undo(0, 1);
    // Although the second call started from the size before the first, undoing it leads to the
    // narrow slide between them.
    EXPECT_EQ(narrow, *shape->transform2D());
    p.tool->Redo(0, 1);
    EXPECT_NEAR(1000000, shape->extents().width(), 2000);
    resize(before);
    // The size from before both changes brings back the very same transform.
    EXPECT_EQ(place, *shape->transform2D());
}

TEST(SlideResize, whereverItIsStoppedNothingStays)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlide *slide = p.addSlide(p.addLayout(master));
    const QSizeF before = slideSize(p.document.get());
    VynIndividualShape *shape = nullptr, *onMaster = nullptr;
    {
        TestStep step(p);
        shape = LayoutCreator::CreateShape(slide);
        onMaster = LayoutCreator::CreateShape(master);
        for (VynIndividualShape *one : { shape, onMaster })
            one->setExtents({ 2000000, 1000000 });
    }
    // Stops at the first question, then at the second and so on, until a round has fewer questions
    // than calls. With calls at 4, three questions leave 1 in left, the resize finishes and the
    // loop ends.
    for (int calls = 1, left = 0; left == 0; ++calls) {
        left = calls;
        TestStep step(p);
        const HRESULT result = resizeSlides(p.document.get(), before / 2, ScaleSlideMode::EnsureFit, MasterShapes::Stretched, [&] { return --left > 0; });
        const bool isStopped = left == 0;
        EXPECT_EQ(isStopped ? S_FALSE : S_OK, result);
        // Checked while the step is still open: the resize has taken back its own part and not
        // left that to the caller.
        EXPECT_EQ(isStopped ? before : before / 2, slideSize(p.document.get()));
        for (VynIndividualShape *one : { shape, onMaster })
            EXPECT_NEAR(isStopped ? 2000000 : 1000000, one->extents().width(), 2000);
        // One slide and one master give three questions, so the rounds 1 to 3 are stopped and the
        // fourth isn't.
        EXPECT_EQ(isStopped, calls <= 3) << "after the slides, the masters and the texts";
    }
}

TEST(SlideResize, photosBehindSlidesKeepTheirProportions)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const QSizeF before = slideSize(p.document.get());
    VynBackground *background = slide->getBackground(1);
    // The picture has the proportions of the slide, so nothing of it is cut off at first.
    background->setFill(bluePicture(background, before.toSize() / 10));
    resizeSlides(p.document.get(), { before.width() / 2, before.height() }, ScaleSlideMode::EnsureFit);
    const drawing::RelativeRectangle cut = background->fill().sourceRectangle();
    // On half the width only half of the photo fits, cut evenly at both sides; its full height
    // still shows.
    EXPECT_NEAR(0.25, cut.left, 0.01);
    EXPECT_NEAR(0.25, cut.right, 0.01);
    EXPECT_NEAR(0, cut.top, 0.01);

    const struct {
        QRect logo, words; ///< of 400 by 300
        // The parts cut off above and below on slides of 8000 by 4500, which show 225 of the 300
        // rows: 0.25 is cut in all. A logo in the middle allows 0.125 on each side. One at rows 20
        // to 60 leaves only 0.042, about 12 rows, above it. Logo and words from row 20 to 286 need
        // more than 225 rows, so nothing is cut.
        double top, bottom;
    } cases[] = { { { 300, 20, 60, 40 }, {}, 0.042, 0.208 }, { { 20, 240, 60, 40 }, {}, 0.208, 0.042 }, { { 100, 100, 60, 40 }, {}, 0.125, 0.125 },
        { { 300, 20, 60, 40 }, { 200, 280, 120, 6 }, 0, 0 } };
    // The same 4:3 as the pictures of the cases, each of which starts and ends with this size.
    resizeSlides(p.document.get(), { 8000, 6000 }, ScaleSlideMode::EnsureFit);
    for (const auto &c : cases) {
        QImage page(400, 300, QImage::Format_RGB32);
        page.fill(Qt::white);
        for (const QRect &drawn : { c.logo, c.words })
            QPainter(&page).fillRect(drawn, Qt::darkBlue);
        drawing::BlipAtomPtr atom;
        drawing::pictureStoreOf(background)->createFromImage(BlipPng, page, atom.put());
        drawing::Fill fill = background->fill();
        fill.setBlip(drawing::Blip(atom.get()));
        // The cut of the picture before must not carry over to the new one.
        fill.setSourceRectangle({});
        background->setFill(fill);
        resizeSlides(p.document.get(), { 8000, 4500 }, ScaleSlideMode::EnsureFit);
        EXPECT_NEAR(c.top, background->fill().sourceRectangle().top, 0.01) << "what is drawn there stays whole";
        EXPECT_NEAR(c.bottom, background->fill().sourceRectangle().bottom, 0.01);
        resizeSlides(p.document.get(), { 8000, 6000 }, ScaleSlideMode::EnsureFit);
        resizeSlides(p.document.get(), { 4500, 8000 }, ScaleSlideMode::EnsureFit);
        const drawing::RelativeRectangle narrow = background->fill().sourceRectangle();
        // On upright slides 4500 / 8000 * 6000 / 8000, about 0.42 of the width, stays visible and
        // 0.58 is cut. This holds for the last case too: here the cut is made even where drawn
        // things lose a part.
        EXPECT_NEAR(1 - 4500.0 / 8000 * 6000 / 8000, narrow.left + narrow.right, 0.01) << "nothing gets thin as a stick";
        resizeSlides(p.document.get(), { 8000, 6000 }, ScaleSlideMode::EnsureFit);
    }
}
