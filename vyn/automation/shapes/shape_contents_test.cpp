/*
 * Drives the scripting objects for shapes on a live presentation and checks the outcome in the
 * core model beneath them, or the other way round. Shapes are made through `shapes` or box(), then
 * reached as core shapes with getCoreShapeOfApiShape() or as IZavShapeEx by queryInterface().
 * Several tests go further, through undo and redo, a copy saved and opened again, or an exported
 * image or PDF. Presentation, slide and scratch folder come from the shared fixture, and many
 * steps build on the state left by the ones before, so their order matters.
 */
#include "vyn/automation/shapes/shapes_for_tests.h"

#include "core/api/shape_formats.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_types.h"
#include "core/paint/variant_image.h"
#include "core/store/trans_guard.h"
#include "core/text/font_info.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/api/interfaces/format_faces.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/text_boxes/text_box_data.h"
#include "vyn/automation/services/presentation_ex.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/layouts/slide_reset.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/tables/model/table_graphic.h"

#include <QProcess>

using namespace oldapi;
using vynoldapi::Shape;
using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

// Adds a short way to the action a shape takes on a click. Both helpers ask the shape anew at
// every call, so a test sees the current state and not a setting fetched before a change.
class ShapeContentsTest : public ShapesTest {
protected:
    // Item 1 of a shape's two action settings is the mouse click, the other one belongs to the
    // pointer moving over it. The caller gets its own reference.
    tv_stdptr<vynoldapi::ActionSetting> click(Shape *shape)
    {
        tv_stdptr<vynoldapi::ActionSettings> both;
        tv_stdptr<vynoldapi::ActionSetting> click;
        shape->get_ActionSettings(both.put());
        EXPECT_EQ(S_OK, both->Item(1, click.put()));
        return click;
    }
    int actionOf(Shape *shape)
    {
        // -9 is no action the tests expect, so a call that fails without writing a result can't
        // pass for NoAction, which is 0.
        int32_t action = -9;
        EXPECT_EQ(S_OK, click(shape)->get_Action(&action));
        return action;
    }
};

}

// Runs the same steps on the tags of a shape and of the document, as both hand out the same
// interface. Names are compared without regard to case and listed in capitals.
TEST_F(ShapeContentsTest, TagsAreFoundInAnySpelling)
{
    const tv_stdptr<Shape> shape = box();
    tv_stdptr<vynoldapi::Tags> ofShape, ofDocument;
    ASSERT_EQ(S_OK, shape->get_Tags(ofShape.put()));
    ASSERT_EQ(S_OK, forScripts(presentation)->get_Tags(ofDocument.put()));
    const tv_bstr value(u"x");
    for (vynoldapi::Tags *tags : { ofShape.get(), ofDocument.get() }) {
        tv_bstr text;
        int32_t count = -1;
        // Asking for a name that isn't there succeeds, unlike asking for a position that isn't
        // there, which gives E_FAIL further down.
        EXPECT_EQ(S_OK, tags->Item(u"ab", text.put()));
        // Adding without a value is accepted but leaves no entry, hence the count of 0 afterwards.
        EXPECT_EQ(S_OK, tags->Add(u"Ab", nullptr));
        EXPECT_EQ(S_OK, tags->get_Count(&count));
        EXPECT_EQ(0, count);
        EXPECT_EQ(E_FAIL, tags->Name(1, text.put()));

        ASSERT_EQ(S_OK, tags->Add(u"Ab", value.get()));
        EXPECT_EQ(S_OK, tags->Item(u"aB", text.put()));
        EXPECT_EQ("x", text.toQString());
        EXPECT_EQ(S_OK, tags->Name(1, text.put()));
        EXPECT_EQ("AB", text.toQString());
        EXPECT_EQ(E_FAIL, tags->Value(2, text.put()));

        // Adding a tag is a single step for undo. Redo has to bring the tag back before Delete,
        // otherwise the count of 0 at the end would prove nothing.
        presentation->undo().Undo(0, 1);
        tags->get_Count(&count);
        EXPECT_EQ(0, count);
        presentation->undo().Redo(0, 1);
        EXPECT_EQ(S_OK, tags->Delete(u"ab"));
        tags->get_Count(&count);
        EXPECT_EQ(0, count);
    }
    // Tags read from a file may have names in small letters. Writing one straight into the core
    // list goes around Add, which would have turned it into capitals, and the lookup must still
    // find it.
    tv_stdptr<IKTags> written;
    getCoreShapeOfApiShape(shape.get())->GetTags(written.put(), 1);
    written->setValue("small", "from a file");
    tv_bstr text;
    ofShape->Item(u"small", text.put());
    EXPECT_EQ("from a file", text.toQString());
    // The tags object outlives its shape here. It has to notice that the shape is gone and answer
    // E_FAIL instead of reaching into it.
    shape->Delete();
    EXPECT_EQ(E_FAIL, ofShape->Item(u"small", text.put()));
}

// Follows the click action of one shape through plain jumps, web links and links to slides, then
// checks that button shapes bring their own action and that it survives a file.
TEST_F(ShapeContentsTest, ClicksJumpAndButtonsKnowTheirs)
{
    // The order gives the numbers 0 to 4, which go to put_Action and come back from get_Action as
    // they are.
    enum { NoAction, NextSlide, PreviousSlide, FirstSlide, LastSlide };
    const tv_stdptr<Shape> shape = box();
    EXPECT_EQ(NoAction, actionOf(shape.get()));
    ASSERT_EQ(S_OK, click(shape.get())->put_Action(NextSlide));
    EXPECT_EQ(NextSlide, actionOf(shape.get()));
    ASSERT_EQ(S_OK, click(shape.get())->put_Action(NoAction));
    EXPECT_EQ(NoAction, actionOf(shape.get()));

    tv_stdptr<vynoldapi::Hyperlink> link;
    ASSERT_EQ(S_OK, click(shape.get())->get_Hyperlink(link.put()));
    // The second address must replace the first, also where a link to a file turns into one to a
    // web page.
    ASSERT_EQ(S_OK, link->put_Address(tv_bstr(u"notes.pdf").get()));
    ASSERT_EQ(S_OK, link->put_Address(tv_bstr(u"https://example.org/").get()));
    tv_bstr address;
    EXPECT_EQ(S_OK, link->get_Address(address.put()));
    EXPECT_EQ("https://example.org/", address.toQString());
    // A link shows up as action 7, although nobody called put_Action with it: action and hyperlink
    // are two views of the same click.
    EXPECT_EQ(7, actionOf(shape.get()));
    // The jump to the next slide is put back first, so that the following lines show a sub-address
    // overriding an action that was already there.
    ASSERT_EQ(S_OK, click(shape.get())->put_Action(NextSlide));
    ASSERT_EQ(S_OK, link->put_SubAddress(tv_bstr(u"1").get()));
    EXPECT_EQ(7, actionOf(shape.get())) << "who says where to doesn't want the next slide";
    tv_bstr place;
    EXPECT_EQ(S_OK, link->get_SubAddress(place.put()));
    // A bare slide number is completed to slide id, slide number and title. Slide 1 has the id 256
    // here, so "1" reads back as "256,1," and the title.
    EXPECT_TRUE(place.toQString().startsWith("256,1,")) << qPrintable(place.toQString());
    EXPECT_LT(link->put_SubAddress(tv_bstr(u"no such title").get()), 0);
    EXPECT_EQ(S_OK, link->Delete());
    EXPECT_EQ(NoAction, actionOf(shape.get()));

    // Shape types with the action that a newly drawn shape of that type must have. The last pair
    // stands for a button that comes without any jump.
    constexpr struct {
        int form, action;
    } buttons[] = { { 126, FirstSlide }, { 129, PreviousSlide }, { 130, NextSlide }, { 132, LastSlide }, { 128, 0 } };
    for (const auto &button : buttons) {
        tv_stdptr<Shape> drawn;
        ASSERT_EQ(S_OK, shapes->AddShape(ZavAutoShapeType(button.form), 10, 10, 40, 40, drawn.put()));
        EXPECT_EQ(button.action, actionOf(drawn.get())) << button.form;
    }
    // Turning an existing shape into a button gives it the action too, not just drawing a new one.
    // The shape had none at this point, since its link was deleted above.
    shape->put_AutoShapeType(ZavAutoShapeType(130));
    EXPECT_EQ(NextSlide, actionOf(shape.get()));

    // getIndex() counts from 0 and Item() from 1, hence the index + 1 when the shape is looked up
    // in the copy.
    const int index = getCoreShapeOfApiShape(shape.get())->getIndex();
    ASSERT_EQ(S_OK, presentation->writeCopy(program.file("jumps.pptx"), FormatPptx));
    KVPresentation *copy = program.open(program.file("jumps.pptx"));
    ASSERT_TRUE(copy);
    tv_stdptr<vynoldapi::Shapes> again;
    tv_stdptr<Shape> read;
    // The copy is a presentation of its own and needs its own shapes object. The fixture's
    // `shapes` would look into the original and pass without anything having been read from the
    // file.
    createShapes(copy, copy->coreDocument()->slides()->item(0)->getShapeTree(), again.put());
    ASSERT_EQ(S_OK, again->Item(KVariant(index + 1), read.put()));
    EXPECT_EQ(NextSlide, actionOf(read.get()));
}

TEST_F(ShapeContentsTest, LinkedPicturesMayBeStoredToo)
{
    tv_stdptr<Shape> shape;
    // The two flags after the path ask for a link and for storing the picture as well. Both must
    // come back from the file: the name for the link and a source for the stored data.
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(picture()).get(), zavTrue, zavTrue, 0, 0, 9, 9, shape.put()));
    const int index = getCoreShapeOfApiShape(shape.get())->getIndex();
    ASSERT_EQ(S_OK, presentation->writeCopy(program.file("linked.pptx"), FormatPptx));
    KVPresentation *copy = program.open(program.file("linked.pptx"));
    ASSERT_TRUE(copy);
    const auto *read = copy->coreDocument()->slides()->item(0)->getShapeTree()->childAt(index);
    EXPECT_TRUE(read->isLinkedPicture());
    EXPECT_EQ(picture(), read->picID()->fileName());
    EXPECT_TRUE(read->picID()->source());
}

// Tests when a new picture takes over an empty placeholder and what it inherits: place, shape,
// rotation, position in the stack and animation. Texts in the way, a place that is already used
// and low text places must make it refuse.
TEST_F(ShapeContentsTest, NewPicturesFillEmptyPlaceholders)
{
    VynIndividualShape *body = slide()->getShapeTree()->createShapeForPlaceholder(0, -1);
    body->setPlaceholderType(PlaceholderObject);
    // Taken before any picture is added, when the placeholder is the last child. Adding a picture
    // makes count + 1 shapes, and filling removes the placeholder, so count and position must be
    // the same again at the end.
    const int count = slide()->getShapeTree()->childCount(), position = count - 1;
    tv_stdptr<Shape> bodyObject;
    createZavShape(presentation, body, bodyObject.put());
    const auto text = zbase::queryInterface<IZavShapeEx>(bodyObject.get());
    // Sizes of -1 leave the picture its own size. The core shape is returned because
    // fillEmptyPlaceholder() works on that and not on the scripting object.
    const auto add = [&] {
        tv_stdptr<Shape> shape;
        shapes->AddPicture(tv_bstr(picture()).get(), zavFalse, zavTrue, -1, -1, -1, -1, shape.put());
        return static_cast<VynIndividualShape *>(getCoreShapeOfApiShape(shape.get()));
    };
    VynIndividualShape *picture = add();
    text->SetText(u"mine");
    EXPECT_FALSE(fillEmptyPlaceholder(picture, PlaceholderPicture)) << "full of text";
    text->SetText(u"");
    // The test picture is twice as wide as high and the frame is a square. To fill 200 by 200 it
    // would be 400 by 200, so half of its width has to be cut away, which shows in the source
    // rectangle.
    setPageRect(body, { 100, 100, 200, 200 });
    body->setPresetGeometry(drawing::ShapeEllipse);
    body->setRotation(drawing::Angle::fromDegree(20));
    // The effect is put on the empty placeholder, which is about to disappear. It has to be
    // redirected to the picture's id, otherwise it would point to a shape that no longer exists.
    KEzuOperation timing(slide());
    addPreset(&timing, body, *findEffectCatalogueEntry(KEzuEffect::Entrance, 10));
    timing.store();
    EXPECT_TRUE(fillEmptyPlaceholder(picture, PlaceholderPicture));
    ASSERT_EQ(1u, timingOf(slide())->sequences[0].effects.size());
    const KEzuEffect &effect = timingOf(slide())->sequences[0].effects[0];
    EXPECT_TRUE(effect.target().shape == picture->id() && !effect.waitsForContent()) << "it fades in as the place was to do";
    EXPECT_EQ(drawing::ShapeEllipse, picture->geometryType());
    EXPECT_EQ(QRectF(100, 100, 200, 200), pageRectOf(picture)) << "cut, not squeezed";
    EXPECT_FALSE(picture->picture().sourceRectangle().isNull());
    EXPECT_EQ(drawing::Angle::fromDegree(20), picture->rotation());
    EXPECT_EQ(position, picture->getIndex());
    EXPECT_EQ(count, slide()->getShapeTree()->childCount());
    EXPECT_TRUE(picture->isPlaceholder() && picture->isPicture());
    EXPECT_FALSE(fillEmptyPlaceholder(add(), PlaceholderPicture)) << "taken";

    VynIndividualShape *place = slidePlaceholders(slide()).front(), *source = place->follow();
    ASSERT_TRUE(source);
    // Slide and layout must change their type together, because the check below relies on the
    // placeholder still finding the one it follows.
    for (VynIndividualShape *both : { source, place })
        both->setPlaceholderType(PlaceholderObject);
    ASSERT_EQ(source, place->follow());
    // The ellipse is set on the layout alone. Afterwards geometryFetcher() has to be asked, which
    // also looks at what is inherited.
    source->setPresetGeometry(drawing::ShapeEllipse);
    picture = add();
    EXPECT_TRUE(fillEmptyPlaceholder(picture, PlaceholderPicture));
    EXPECT_EQ(drawing::ShapeEllipse, picture->geometryFetcher().type()) << "as the layout wants it";

    VynIndividualShape *list = slide()->getShapeTree()->createShapeForPlaceholder(0, -1);
    list->setPlaceholderType(PlaceholderBody);
    const QSizeF page = pageSizeOf(list);
    // A text place 0.2 of the page high refuses the picture and one of 0.6 takes it. The low one
    // must come first: the refusal leaves the list in place for the second round, whereas success
    // uses it up.
    for (const double height : { 0.2, 0.6 }) {
        setPageRect(list, { 20, 100, page.width() * 0.8, page.height() * height });
        EXPECT_EQ(height > 0.5, fillEmptyPlaceholder(add(), PlaceholderPicture)) << "an old deck's text, not its line below the title";
    }
}

// Checks that a photo in a picture placeholder keeps to the frame of its layout after every kind
// of change, always covering it completely and never distorted.
TEST_F(ShapeContentsTest, PhotosFillTheFramesOfTheirLayoutWhereverThoseGo)
{
    VynIndividualShape *place = slidePlaceholders(slide()).front(), *frame = place->follow();
    for (VynIndividualShape *both : { frame, place })
        both->setPlaceholderType(PlaceholderPicture);
    // Without a transform of its own the slide's placeholder gets its place from the layout, so
    // that moving the layout's frame can carry the photo along.
    place->removeTransform2D();
    tv_stdptr<Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(picture()).get(), zavFalse, zavTrue, 0, 0, 100, 50, shape.put()));
    auto *photo = static_cast<VynIndividualShape *>(getCoreShapeOfApiShape(shape.get()));
    ASSERT_TRUE(fillEmptyPlaceholder(photo, PlaceholderPicture));
    for (const auto form : { drawing::ShapeEllipse, drawing::ShapeRect }) {
        frame->setPresetGeometry(form);
        EXPECT_EQ(form, photo->geometryFetcher().type());
    }
    // The changes run in this order and each starts from what the one before left. The third gives
    // the photo a transform equal to its frame's before the frame moves: a stated place that
    // matches the layout must still count as following it. The reset has to throw away a place set
    // by hand.
    const struct {
        const char *what;
        std::function<void()> change;
    } changes[] = { { "another picture", [&] { changePicture(photo, photo->picture()); } },
        { "moved", [&] { setPageRect(frame, { 50, 60, 200, 100 }); } },
        { "moved, as a file of others has it", [&] { photo->setTransform2D(*frame->transform2D()), setPageRect(frame, { 90, 70, 200, 100 }); } },
        { "upright", [&] { setPageRect(frame, { 50, 60, 100, 300 }); } },
        { "flat", [&] { setPageRect(frame, { 50, 60, 400, 100 }); } },
        { "moved away by hand, then reset", [&] { setPageRect(photo, { 300, 300, 80, 20 }), resetSlide(slide()); } },
        { "on slides of another form", [&] { resizeSlides(presentation->coreDocument(), { 10000, 14000 }, ScaleSlideMode::EnsureFit); } } };
    for (const auto &[what, change] : changes) {
        change();
        EXPECT_EQ(pageRectOf(frame), pageRectOf(photo)) << what;
        // crop.picture is the whole picture as if nothing were cut, crop.frame the part that
        // shows. For a frame of 100 by 300 the 2:1 photo has to be 600 by 300, with a sixth of its
        // width visible; for 400 by 100 it is 400 by 200, with half of its height.
        const drawing::PictureCrop crop(photo);
        EXPECT_NEAR(2, crop.picture.width() / crop.picture.height(), 0.01) << what;
        // The margin of 9 forgives rounding at the edges. Beyond that the picture must reach past
        // the frame on all sides.
        EXPECT_TRUE(crop.picture.adjusted(-9, -9, 9, 9).contains(crop.frame)) << what << ": no empty stripes";
    }
    // Makes sure there is a cut to lose, as the next part is about removing it.
    ASSERT_FALSE(photo->picture().sourceRectangle().isNull());
    VynIndividualShape *other = slidePlaceholders(slide()->getFollowedSlide()).back();
    other->setPlaceholderType(PlaceholderObject);
    // A place for any content shows the photo whole. The cut came from the old frame, so it goes,
    // and in 100 by 300 the photo can be at most 100 by 50, again 2:1.
    setPageRect(other, { 10, 10, 100, 300 });
    applyPlaceholderToShape(photo, other);
    EXPECT_TRUE(photo->picture().sourceRectangle().isNull()) << "only its frame had cut it";
    EXPECT_NEAR(2, photo->extents().width() / photo->extents().height(), 0.01);
}

// On a change of the slide's form, a text place follows the layout while free shapes are scaled. A
// shape just below the words must not end up over them.
TEST_F(ShapeContentsTest, WhatLiesBelowWordsOfTheDesignStaysThereOnSlidesOfAnotherForm)
{
    VynIndividualShape *subtitle = slidePlaceholders(slide()).back();
    subtitle->removeTransform2D();
    // The words end at 410, the first box starts at 420 under them. The second box has the same
    // top but stands right of the words, which end at 500, so nothing but its neighbour gives it a
    // reason to move.
    setPageRect(subtitle->follow(), { 100, 350, 400, 60 });
    subtitle->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Doors", 5, nullptr, 0);
    const tv_stdptr<Shape> below = box(100, 420, 400, 20), beside = box(600, 420, 50, 20);
    const auto top = [](Shape *shape) { return pageRectOf(static_cast<VynIndividualShape *>(getCoreShapeOfApiShape(shape))).top(); };
    resizeSlides(presentation->coreDocument(), { 8100, 14400 }, ScaleSlideMode::EnsureFit);
    EXPECT_GT(top(below.get()), pageRectOf(subtitle).top() + 5);
    // If the lower box is shifted to keep clear of the words, the one beside it must go along by
    // the same amount, or a drawing made of both would be torn apart.
    EXPECT_NEAR(top(below.get()), top(beside.get()), 0.01) << "drawings stay whole";
}

TEST_F(ShapeContentsTest, WordsOfTheDesignDontGetBelowBandsOnWiderSlides)
{
    VynIndividualShape *subtitle = slidePlaceholders(slide()).back();
    subtitle->removeTransform2D();
    // The place starts at 190 and the band added below ends at 180, which leaves 10 points between
    // them. The band is created later and so lies above the words, hiding them as soon as they get
    // under it.
    setPageRect(subtitle->follow(), { 190, 350, 400, 60 });
    auto *text = dynamic_cast<KTextStreamBase *>(subtitle->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"Doors", 5, nullptr, 0);
    // Aligned left, the words begin at the very edge next to the band. Centred ones could stay
    // visible even if their place slid under it.
    zav::KPropertyBagRef left(getDefaultParaPropTable());
    left.set(Pap::Alignment, TxAlignLeft);
    text->SetParaProp(TxBeanGCPRange { 0, 5 }, left.get(), TxMerge, 0, 0);
    const tv_stdptr<Shape> band = box(0, 0, 180, 500);
    // The words must be visible to begin with, otherwise the check after the resize would say
    // nothing about the resize.
    ASSERT_FALSE(areWordsHidden(subtitle));
    const QSizeF size = slideSize(presentation->coreDocument());
    resizeSlides(presentation->coreDocument(), { size.width() * 1.5, size.height() }, ScaleSlideMode::EnsureFit);
    EXPECT_FALSE(areWordsHidden(subtitle));
}

// A shape's frame may overlap words that its outline never touches. In that case the placeholder
// should go on following its layout and not receive a place of its own.
TEST_F(ShapeContentsTest, WordsAboveAHalfCircleFollowTheirDesignOntoWiderSlides)
{
    VynIndividualShape *subtitle = slidePlaceholders(slide()).back();
    subtitle->removeTransform2D();
    setPageRect(subtitle->follow(), { 190, 320, 400, 60 });
    subtitle->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Doors", 5, nullptr, 0);
    const tv_stdptr<Shape> shape = box(190, 300, 400, 400);
    drawing::Geometry2D half(drawing::ShapeChord); // the lower one
    // Angles are in 60000ths of a degree and run clockwise, from the right at 0 through the bottom
    // to the left at 180. Of the box from 300 to 700 the half circle covers 500 to 700, well below
    // the words at 320 to 380, although the box itself surrounds them.
    half.setAdjustValue("adj1", 0);
    half.setAdjustValue("adj2", 180 * 60000);
    getCoreShapeOfApiShape(shape.get())->setGeometry2D(half);
    ASSERT_FALSE(areWordsHidden(subtitle));
    const QSizeF size = slideSize(presentation->coreDocument());
    resizeSlides(presentation->coreDocument(), { size.width() * 1.5, size.height() }, ScaleSlideMode::EnsureFit);
    // No transform means that the place still comes from the layout. Visible words alone wouldn't
    // show that, as a place of its own could keep them visible too.
    EXPECT_FALSE(subtitle->hasTransform2D());
}

TEST_F(ShapeContentsTest, PlacesOfThePageKnowTheirShapes)
{
    const tv_stdptr<Shape> shape = box(100, 100, 100, 50);
    const auto face = zbase::queryInterface<IZavShapeEx>(shape.get());
    EXPECT_EQ(QRectF(100, 100, 100, 50), face->GetRotatedRect());
    shape->put_Rotation(80);
    // At 80 degrees width and height are swapped around the centre (150, 125), which gives 50 by
    // 100 from (125, 75). This is the upright frame and not the exact bounding box of the turned
    // shape.
    EXPECT_EQ(QRectF(125, 75, 50, 100), face->GetRotatedRect());
    // The shape is filled so that its inside can be hit.
    face->coreShape()->setFill(drawing::Fill(drawing::Color::fromRgb(0)));
    tv_stdptr<IZavShapeEx> found;
    // The point lies above the unrotated box, which starts at 100, but 40 from the centre along
    // what is now nearly the long side. It is found only if the rotation is taken into account.
    ASSERT_EQ(S_OK, face->HitTest({ 150, 85 }, found.put()));
    EXPECT_EQ(face->coreShape(), found->coreShape());
    EXPECT_EQ(E_FAIL, face->HitTest({ 3, 3 }, found.put()));
    // Both calls extend the rectangle they are given, so they start from the same small one in the
    // corner and have to grow to reach the shape.
    QRectF painted(0, 0, 10, 10), withHandles = painted;
    ASSERT_EQ(S_OK, face->AddDirtyRect(&painted));
    ASSERT_EQ(S_OK, face->AddDirtyRectWithHandles(1, &withHandles));
    EXPECT_TRUE(painted.contains(QRectF(130, 80, 40, 90))) << painted.right();
    EXPECT_GT(withHandles.right(), painted.right());
    EXPECT_FALSE(face->IsMathShape());
}

// Builds freeforms node by node, reads and changes their nodes, and creates a text effect by
// script.
TEST_F(ShapeContentsTest, FreeformsAndTextEffects)
{
    tv_stdptr<ZavFreeformBuilder> builder;
    ASSERT_EQ(S_OK, shapes->BuildFreeform(zavEditingAuto, 10, 20, builder.put()));
    ZavShape *made = nullptr;
    EXPECT_LT(builder->_ConvertToShape(&made), 0) << "a point is no form";
    // The third point is the starting point again, which closes the triangle. Four nodes are
    // stored that way, but the path has just three corners.
    for (const QPointF &point : { QPointF(110, 20), QPointF(110, 70), QPointF(10, 20) })
        EXPECT_EQ(S_OK, builder->AddNodes(
            zavSegmentLine, zavEditingAuto, float(point.x()), float(point.y()), 0, 0, 0, 0));
    ASSERT_EQ(S_OK, builder->_ConvertToShape(&made));
    // _ConvertToShape() hands over a reference with the plain pointer. adoptPtr() takes it without
    // adding another, and `triangle` keeps the shape alive for the uses of `made` below.
    const auto triangle = zbase::adoptPtr(made);
    const auto face = zbase::queryInterface<IZavShapeEx>(made);
    EXPECT_EQ(QRectF(10, 20, 100, 50), face->GetRect());
    EXPECT_EQ(drawing::ShapeCustom, face->coreShape()->geometryType());
    EXPECT_EQ(3, face->coreShape()->geometry2D().connectionSiteCount()) << "one per corner";

    tv_stdptr<ZavShapeNodes> nodes;
    ASSERT_EQ(S_OK, static_cast<Shape *>(made)->get_Nodes(nodes.put()));
    const auto stored = zbase::queryInterface<IZavShapeNodesEx>(nodes.get());
    QPoint points[4];
    uint8_t types[4];
    // Room for 3 of 4 nodes must be refused rather than filled partly.
    EXPECT_LT(stored->GetNodes(points, nullptr, nullptr, 3), 0);
    ASSERT_EQ(S_OK, stored->GetNodes(points, types, nullptr, 4));
    // Nodes are relative to the shape's corner and in twentieths of a point: (110, 70) less (10,
    // 20) is (100, 50), stored as (2000, 1000).
    EXPECT_EQ(QPoint(2000, 1000), points[2]);
    EXPECT_EQ(drawing::VertexInfo::Line | drawing::VertexInfo::Closed, types[3]);
    int32_t closed = 0;
    const auto isClosed = [&] { return stored->IsPathClosed(&closed) == S_OK && closed; };
    // The point is 30 units, or 1.5 points, below the first corner. The second call finds a path
    // that is open already and answers S_FALSE, which isn't an error.
    EXPECT_EQ(S_OK, stored->OpenPathAt({ 0, 30 }, 1));
    EXPECT_FALSE(isClosed());
    EXPECT_EQ(S_FALSE, stored->OpenPathAt({ 0, 30 }, 1));
    EXPECT_EQ(S_OK, stored->ClosePath());
    EXPECT_TRUE(isClosed());
    // The variable is reused for the count: the comma makes GetNodeCount() write it before it is
    // compared. Opening and closing has turned 4 nodes into 5.
    EXPECT_EQ(5, (stored->GetNodeCount(&closed), closed));

    tv_stdptr<ZavShape> wave;
    ASSERT_EQ(S_OK, shapes->BuildFreeform(zavEditingAuto, 0, 0, builder.put()));
    // Taken as control points of a Bézier curve, (50, 40) and (100, 40) would lift it to just 3/4
    // of 40, which is 30. A height above 40 shows that they are points to pass through.
    EXPECT_EQ(S_OK, builder->AddNodes(zavSegmentCurve, zavEditingCorner, 50, 40, 100, 40, 150, 0));
    ASSERT_EQ(S_OK, builder->_ConvertToShape(wave.put()));
    EXPECT_GT(zbase::queryInterface<IZavShapeEx>(wave.get())->GetRect().height(), 40) << "the curve runs through its points";

    tv_stdptr<Shape> art;
    ASSERT_EQ(S_OK, shapes->AddTextEffect(ZavPresetTextEffect(0), tv_bstr(u"Sale").get(), tv_bstr(u"Arial").get(), 40,
        zavTrue, zavFalse, 50, 60, art.put()));
    tv_stdptr<ZavTextEffectFormat> format;
    ASSERT_EQ(S_OK, art->get_TextEffect(format.put()));
    tv_bstr text;
    float size = 0;
    EXPECT_EQ(S_OK, format->get_Text(text.put()));
    EXPECT_EQ(S_OK, format->get_FontSize(&size));
    EXPECT_EQ("Sale", text.toQString());
    EXPECT_EQ(40, size);
}

// Exports a box as a picture at about 150 pixels per inch: 72 by 36 points are 1 by 0.5 inch, so
// 150 by 75 pixels, with a little room for the outline. The file type follows from the ending, and
// one that is no picture has to fail.
TEST_F(ShapeContentsTest, ShapesAreExportedAsTheyLook)
{
    const tv_stdptr<Shape> shape = box(100, 100, 72, 36);
    const QString path = program.file("shape.png");
    ASSERT_EQ(S_OK, shape->ExportImage(tv_bstr(path).get()));
    const QImage image(path);
    EXPECT_NEAR(150, image.width(), 6);
    EXPECT_NEAR(75, image.height(), 6);
    EXPECT_EQ(255, qAlpha(image.pixel(image.width() / 2, image.height() / 2)));
    EXPECT_LT(shape->ExportImage(tv_bstr(program.file("shape.doc")).get()), 0);
}

TEST_F(ShapeContentsTest, VectorPicturesBecomeShapesThatLookLikeThem)
{
    tv_stdptr<Shape> photo, icon;
    tv_stdptr<ZavShapeRange> drawn;
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(picture()).get(), zavFalse, zavTrue, 0, 0, -1, -1, photo.put()));
    // A conversion that can't work, here of a photo made of pixels, must not leave a step in the
    // undo list.
    const QString step = lastStep();
    EXPECT_EQ(E_FAIL, photo->ConvertSvgToShape(drawn.put()));
    EXPECT_EQ(step, lastStep());

    QFile file(program.file("icon.svg"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(R"svg(<svg xmlns="http://www.w3.org/2000/svg" width="120" height="80"><defs><linearGradient id="g"><stop offset="0" stop-color="red"/>
        <stop offset="1" stop-color="blue"/></linearGradient></defs><path d="M0 0h120v80H0z" fill="yellow"/><rect x="5" y="5" width="110" height="40" fill="url(#g)" stroke="green" stroke-width="4"/>
        <circle cx="60" cy="60" r="15" fill="orange" fill-opacity="0.5"/><path d="M10 70h30" stroke="black" stroke-width="3"/>
        <circle cx="98" cy="62" r="12" fill="none" stroke="url(#g)" stroke-width="8"/><path d="M10 48h20v14H10zM20 52h20v8H20z" fill="black"/></svg>)svg");
    file.close();
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(file.fileName()).get(), zavFalse, zavTrue, 100, 100, 240, 160, icon.put()));
    // The rotation belongs to the picture and not to the SVG, so the shapes made from it have to
    // take it over.
    icon->put_Rotation(20);
    // Exports the last shape of the slide, which is the topmost. Before the conversion that is the
    // icon, afterwards the group in its place, so both images come from the same call.
    const auto seen = [this] {
        const QString path = program.file("seen.png");
        tv_stdptr<Shape> last;
        int32_t count = 0;
        shapes->get_Count(&count);
        EXPECT_EQ(S_OK, shapes->Item(KVariant(count), last.put()));
        EXPECT_EQ(S_OK, last->ExportImage(tv_bstr(path).get()));
        return QImage(path).convertToFormat(QImage::Format_ARGB32);
    };
    const QImage before = seen();
    KEzuOperation timing(slide());
    addPreset(&timing, getCoreShapeOfApiShape(icon.get()), *findEffectCatalogueEntry(KEzuEffect::Entrance, 10));
    timing.store();
    ASSERT_EQ(S_OK, icon->ConvertSvgToShape(drawn.put()));
    const std::vector<KEzuEffect> effects = timingOf(slide())->sequences[0].effects;
    // The effect has to move from the picture to the group as a single one, and not to be dropped
    // or repeated for every part.
    ASSERT_EQ(1u, effects.size()) << "the drawing comes when the picture did";
    EXPECT_TRUE(slide()->getShapeTree()->find(effects[0].shape())->isGroupShape());
    const QImage after = seen();
    const QSize common = before.size().boundedTo(after.size());
    // The two images may differ by a pixel or so in size from rounding. More than 2 in width and
    // height together would make the comparison below meaningless.
    ASSERT_GE(common.width() + common.height(), std::max(before.width() + before.height(), after.width() + after.height()) - 2);
    int different = 0;
    for (int y = 0; y < common.height(); ++y) {
        for (int x = 0; x < common.width(); ++x) {
            const QColor one = before.pixelColor(x, y), other = after.pixelColor(x, y);
            // The sum is compared with 90 before anything is added, so this counts pixels that
            // differ clearly, not the amount. Slight differences from smoothing along edges stay
            // below that.
            different += std::abs(one.red() - other.red()) + std::abs(one.blue() - other.blue()) + std::abs(one.alpha() - other.alpha()) > 90;
        }
    }
    // Up to 2 percent of the pixels may differ.
    EXPECT_LT(different, before.width() * before.height() / 50);
    // One undo has to take back the whole conversion, and the scripting object made earlier must
    // find its picture again.
    ASSERT_EQ(S_OK, presentation->undo().Undo(0, 1));
    EXPECT_TRUE(getCoreShapeOfApiShape(icon.get()));
}

// Templates keep their prompt text in a tag of the shape. Text equal to it, apart from case, is no
// content of the user, but just for callers that ask for this with the second argument.
TEST_F(ShapeContentsTest, PromptsOfTemplatesCountAsEmpty)
{
    const tv_stdptr<Shape> shape = box();
    drawing::AbstractShape *core = getCoreShapeOfApiShape(shape.get());
    EXPECT_TRUE(isShapeEmpty(core, false));
    zbase::queryInterface<IZavShapeEx>(shape.get())->SetText(u"Write HERE");
    tv_stdptr<IKTags> tags;
    core->GetTags(tags.put(), 1);
    tags->setValue("ZAV_WM_UNIT_PRESET_TEXT", "Write here");
    EXPECT_FALSE(isShapeEmpty(core, false));
    EXPECT_TRUE(isShapeEmpty(core, true));
}

// Inserts two default text boxes without saying where. The second must be moved aside, or it would
// cover the first exactly.
TEST_F(ShapeContentsTest, TypedTextBoxesDontHideEachOther)
{
    constexpr int Body = 2;
    const auto typed = [&] {
        tv_stdptr<ZavShape> box;
        EXPECT_EQ(S_OK, zbase::queryInterface<IVynShapesEx>(shapes.get())->InsertDefaultTextBox(true, Body, box.put()));
        return zbase::queryInterface<IZavShapeEx>(box.get())->GetRect();
    };
    const QRectF first = typed(), second = typed();
    // Two new boxes and the two shapes the slide had before.
    EXPECT_EQ(4, slide()->getShapeTree()->childCount());
    EXPECT_NE(first.topLeft(), second.topLeft());
}

// A text box kept by the user is scaled to the height of the slide it is inserted into. Here 720
// is 4/3 of the former 540 points, so letters of 24 become 32 and line spacing of 30 becomes 40.
TEST_F(ShapeContentsTest, KeptTextBoxesGrowWithTheSlide)
{
    const auto text = [](drawing::AbstractShape *shape) { return TextTarget({ wholeText(shape->textFrame()) }); };
    const tv_stdptr<Shape> model = box();
    zbase::queryInterface<IZavShapeEx>(model.get())->SetText(u"x");
    drawing::AbstractShape *core = getCoreShapeOfApiShape(model.get());
    IKFontInfo(text(core)).SetFontSize(24);
    // With false the spacing is an amount in points and not a number of lines. A number of lines
    // would need no scaling, as it grows with the letters.
    text(core).changeParas([](KTextParaBase *para, const TextPiece &) { return para->SetLineSpacing(30, false); });
    TextBoxDataMgr &kept = TextBoxDataMgr::instance();
    ASSERT_EQ(S_OK, kept.addUserTextBoxFromShape(QStringLiteral("Close lines"), core));
    tv_stdptr<vynoldapi::PageSetup> page;
    forScripts(presentation)->get_PageSetup(page.put());
    page->put_SlideHeight(720);
    tv_stdptr<ZavShape> made;
    // The kept box was added last, so it has the highest index. Counting from the end works even
    // if the shared list already had entries.
    EXPECT_EQ(S_OK, zbase::queryInterface<IVynShapesEx>(shapes.get())->InsertDefaultTextBox(false, kept.userTextBoxCount() - 1, made.put()));
    EXPECT_EQ(32 * TwipsPerPoint, IKFontInfo(text(getCoreShapeOfApiShape(made.get()))).shownFontSize());
    text(getCoreShapeOfApiShape(made.get())).readParas([](KTextParaBase *para, const TextPiece &) {
        float amount = 0;
        int inLines = 1;
        para->GetLineSpacing(&amount, &inLines);
        // The small tolerance leaves room for rounding when the spacing is stored.
        EXPECT_NEAR(40, amount, 0.2);
        return S_OK;
    });
}

TEST_F(ShapeContentsTest, VectorPicturesComeApartIntoShapes)
{
    QFile file(program.file("sign.svg"));
    file.open(QIODevice::WriteOnly);
    file.write("<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 50'><defs><linearGradient id='g'><stop offset='0' "
               "stop-color='red'/><stop offset='1' stop-color='blue'/></linearGradient></defs><rect width='50' height='50' "
               "fill='url(#g)'/><circle cx='75' cy='25' r='10' fill='#00ff00' stroke='black' stroke-width='2'/></svg>");
    file.close();
    tv_stdptr<Shape> picture;
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(file.fileName()).get(), zavFalse, zavTrue, 100, 40, 200, 100, picture.put()));
    // Counted while the picture is the last child, at count - 1. The call on box() right below
    // adds one more shape above it, which explains count + 1 after the picture has been replaced
    // by a single group.
    const int count = slide()->getShapeTree()->childCount();
    tv_stdptr<ZavShapeRange> made;
    EXPECT_EQ(E_FAIL, box()->ConvertSvgToShape(made.put())) << "no picture";
    ASSERT_EQ(S_OK, picture->ConvertSvgToShape(made.put()));
    EXPECT_EQ(count + 1, slide()->getShapeTree()->childCount());
    // The group must stand where the picture was in the stack, below the box added since.
    const auto *group = dynamic_cast<drawing::GroupShape *>(slide()->getShapeTree()->childAt(count - 1));
    ASSERT_TRUE(group);
    ASSERT_EQ(2, group->childCount());
    const drawing::AbstractShape *square = group->childAt(0), *circle = group->childAt(1);
    // The viewBox of 100 by 50 fills 200 by 100 points, so everything doubles: the square of 50
    // becomes 100 wide and starts at the picture's corner.
    EXPECT_EQ(QRectF(100, 40, 100, 100), pageRectOf(square));
    EXPECT_EQ(drawing::FillGradient, square->fill().type());
    EXPECT_EQ(QColor(Qt::red), square->fill().stops().first().color.toRgb());
    // The circle's left edge is at 75 - 10 = 65 in the drawing, which makes 100 + 2 * 65 = 230 on
    // the slide. Its line of 2 becomes 4 points wide in the same way.
    EXPECT_NEAR(230, pageRectOf(circle).left(), 0.1);
    EXPECT_EQ(QColor(Qt::green), circle->fill().color().toRgb());
    EXPECT_NEAR(4 * EmuPerPoint, circle->outline().width(), 700);
}

// Asks ranges of two boxes, of a box and a table, and of a table alone for what their shapes have
// in common. Differing values are reported with S_FALSE, not as an error.
TEST_F(ShapeContentsTest, RangesTellWhatIsAmongTheirShapes)
{
    const int before = slide()->getShapeTree()->childCount();
    const tv_stdptr<Shape> first = box(), second = box(100, 100, 60, 50);
    tv_stdptr<Shape> table;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 50, 50, 200, 80, table.put()));
    first->put_Rotation(30);
    // Takes places counted from 1 among the three shapes made here and adds the shapes that were
    // there before. range() needs its numbers written out in a list, so this handles one or two
    // places and no more.
    const auto face = [&](std::initializer_list<int> places) {
        std::vector<int> numbers;
        for (const int place : places)
            numbers.push_back(before + place);
        const auto own = numbers.size() == 1 ? range({ numbers[0] }) : range({ numbers[0], numbers[1] });
        return zbase::queryInterface<IZavShapeRangeEx>(own.get());
    };
    // The boxes are named in reverse order on purpose, so that sorting them later has something to
    // do.
    const auto boxes = face({ 2, 1 }), mixed = face({ 1, 3 }), cells = face({ 3 });
    float value = 0;
    EXPECT_EQ(S_FALSE, boxes->get_PictureWidth(&value));
    // With different widths there is no common value, and a special one is returned that the
    // caller can recognise. The heights agree, so 50 comes back as it is.
    EXPECT_EQ(IZavShapeRangeEx::DifferentSizes, value);
    EXPECT_EQ(S_OK, boxes->get_PictureHeight(&value));
    EXPECT_EQ(50, value);
    EXPECT_EQ(S_FALSE, boxes->get_CommonRotation(&value));
    EXPECT_TRUE(boxes->CanRotateForFormat());
    EXPECT_FALSE(mixed->CanRotateForFormat()) << "tables don't turn";
    EXPECT_EQ(QVector<int>({ zavAutoShape, zavTable }), mixed->GetShapeTypes());
    EXPECT_TRUE(mixed->HasGeometryShape() && mixed->HasOrdinaryShape() && mixed->HasNonInkShape() && mixed->HasNonControlShape());
    // A table counts for none of these questions, so the answers for the mixed range above come
    // from the box alone.
    EXPECT_FALSE(cells->HasGeometryShape() || cells->HasOrdinaryShape() || cells->HasNonInkShape() || cells->HasNonControlShape());

    tv_stdptr<ZavShapeRange> sorted;
    ASSERT_EQ(S_OK, boxes->CreateSortedRange(sorted.put()));
    const auto inOrder = zbase::queryInterface<IZavShapeRangeEx>(sorted.get());
    tv_stdptr<IKShape> lowest;
    inOrder->coreRange()->GetShapeByIndex(0, lowest.put());
    // Sorted means from the bottom of the stack upwards: the shape made first comes first,
    // although the range named it second.
    EXPECT_EQ(getCoreShapeOfApiShape(first.get()), static_cast<IKShape *>(lowest.get()));
    // This empties the range and leaves the slide alone. The first box is used again below.
    EXPECT_EQ(S_OK, inOrder->Clear());
    EXPECT_TRUE(inOrder->GetShapeTypes().isEmpty());

    const auto box = zbase::queryInterface<IZavShapeEx>(first.get()), grid = zbase::queryInterface<IZavShapeEx>(table.get());
    EXPECT_TRUE(box->HasTextService() && box->CanEnterText() && grid->HasTextService());
    tv_stdptr<vynoldapi::FillFormat> fill;
    EXPECT_EQ(E_FAIL, box->GetTableFill(fill.put()));
    EXPECT_EQ(S_OK, grid->GetTableFill(fill.put()));
}

// Exchanges a photo for others of a different form in three situations: following a picture place
// of the layout, with a place of its own, and in a place for any content. The first two keep the
// frame and cut the photo, the last keeps the photo whole and changes the frame.
TEST_F(ShapeContentsTest, AnotherPhotoFillsThePlaceOfTheOldOne)
{
    VynIndividualShape *place = slidePlaceholders(slide()).front();
    for (VynIndividualShape *one : { place, place->follow() })
        one->setPlaceholderType(PlaceholderPicture);
    // At 4000000 by 2000000 the place has the same 2:1 form as the first photo. A frame that
    // adapted to the upright one, which is 3:4, would be noticed.
    place->follow()->setExtents({ 4000000, 2000000 }); // as the first photo
    tv_stdptr<Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(picture()).get(), zavFalse, zavTrue, 0, 0, 100, 50, shape.put()));
    auto *photo = static_cast<VynIndividualShape *>(getCoreShapeOfApiShape(shape.get()));
    ASSERT_TRUE(fillEmptyPlaceholder(photo, PlaceholderPicture));
    const QRectF before = drawing::placeOf(*photo);
    const QString upright = program.folder.filePath("upright.png");
    ASSERT_TRUE(QImage(90, 120, QImage::Format_RGB32).save(upright));
    // The wide picture comes second, to show that nothing of the upright one's fit is left over
    // when going back.
    for (const QString &file : { upright, picture() }) {
        drawing::Fill other;
        ASSERT_EQ(S_OK, readPicture(slide()->getShapeTree(), file, PictureFile::Stored, &other));
        ASSERT_EQ(S_OK, changePicture(photo, other));
        EXPECT_EQ(before, drawing::placeOf(*photo));
        EXPECT_FALSE(photo->hasTransform2D()) << "it goes on following the layout";
    }

    // Other programs state a place of its own even there, and people move photos.
    const auto change = [&](const QString &file) {
        drawing::Fill other;
        EXPECT_EQ(S_OK, readPicture(slide()->getShapeTree(), file, PictureFile::Stored, &other));
        EXPECT_EQ(S_OK, changePicture(photo, other));
        return drawing::placeOf(*photo);
    };
    // From here on the photo has a transform of its own, one inch right of the layout's place.
    // Exchanging it must keep that place and not jump back to the layout.
    photo->setOffset(before.topLeft() + QPointF(EmuPerInch, 0));
    photo->setExtents(before.size());
    for (const QString &file : { upright, picture() })
        EXPECT_EQ(before.translated(EmuPerInch, 0), change(file));
    // Places for any content show photos whole, each as large as there is room.
    for (VynIndividualShape *one : { photo, photo->follow() })
        one->setPlaceholderType(PlaceholderObject);
    // Changing the types alone doesn't fit the photo anew, this call does.
    applyPlaceholderToShape(photo, photo->follow());
    // The order counts: `wide` is read before change() puts in the upright photo, which then takes
    // the full height and 90 / 120 = 0.75 of it as width.
    const QRectF wide = drawing::placeOf(*photo), tall = change(upright);
    EXPECT_NEAR(photo->follow()->extents().height(), tall.height(), EmuPerTwip);
    EXPECT_NEAR(0.75, tall.width() / tall.height(), 0.01);
    // The way back must reach the first size again. Fitting the wide photo into the narrow frame
    // of the upright one would have made it smaller.
    const QRectF again = change(picture());
    EXPECT_NEAR(wide.width(), again.width(), EmuPerTwip);
    EXPECT_NEAR(wide.height(), again.height(), EmuPerTwip);
}

// A free photo exchanged for one of another form is fitted into the frame of the first one and not
// into that of its predecessor, otherwise it would lose size at every change of form.
TEST_F(ShapeContentsTest, PhotosThatAreExchangedAgainAndAgainDontShrink)
{
    const QString upright = program.folder.filePath("upright.png");
    ASSERT_TRUE(QImage(90, 120, QImage::Format_RGB32).save(upright));
    tv_stdptr<Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(picture()).get(), zavFalse, zavTrue, 200, 100, 300, 150, shape.put()));
    const auto placeIn = [](KVPresentation *deck) {
        const drawing::ShapeTree *tree = deck->coreDocument()->slides()->item(0)->getShapeTree();
        const QRectF place = drawing::placeOf(*tree->childAt(tree->childCount() - 1));
        // Converted from EMU to points and rounded to whole ones, so that rectangles can be
        // compared exactly.
        return QRectF(place.topLeft() / EmuPerPoint, place.size() / EmuPerPoint).toRect();
    };
    const auto change = [&](KVPresentation *deck, const QString &file) {
        tv_stdptr<Shape> photo;
        const auto all = shapesOf(deck, 1);
        int32_t count = 0;
        all->get_Count(&count);
        EXPECT_EQ(S_OK, all->Item(KVariant(count), photo.put()));
        EXPECT_EQ(S_OK, zbase::queryInterface<IZavShapeEx>(photo.get())->ChangePicture(tv_bstr(file).get()));
        return placeIn(deck);
    };
    // Within 300 by 150, a 3:4 photo is 150 high and 112.5 wide. Centred, it runs from 293.75 to
    // 406.25, rounded to 294 and 406.
    const QRect wide(200, 100, 300, 150), tall(294, 100, 112, 150);
    for (int round = 0; round < 3; ++round) {
        EXPECT_EQ(tall, change(presentation, upright)) << "within the first one's frame";
        // Putting in the same file again is a case of its own: the photo already has the fitted
        // size and must keep it.
        EXPECT_EQ(tall, change(presentation, upright));
        EXPECT_EQ(wide, change(presentation, picture()));
    }
    EXPECT_EQ(tall, change(presentation, upright));
    const QString path = program.file("photos.pptx");
    ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(path).get(), KVariant(), zavTriStateMixed));
    // The frame of the first photo has to be saved along, or the opened copy would know nothing
    // but the narrow one.
    EXPECT_EQ(wide, change(program.open(path), picture())) << "next month";
    // Takes back the last exchange in the original, and with it the size. The next change must
    // still know the wide frame.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(wide, placeIn(presentation));
    EXPECT_EQ(tall, change(presentation, upright));

    // Where people put it, it may have less room.
    shape->put_Left(10);
    EXPECT_EQ(QRect(10, 147, 112, 56), change(presentation, picture()));
}

// Whoever mailed "Put your photo here" learned the folder of the photo, and didn't see it.
TEST_F(ShapeContentsTest, PhotosInPlaceOfLinkedOnesAreLinkedOnlyWherePeopleChoseThat)
{
    tv_stdptr<Shape> shape;
    // The flags are the reverse of the usual ones: linked and not stored.
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(picture()).get(), zavTrue, zavFalse, 0, 0, 30, 20, shape.put()));
    const QString path = program.file("form.pptx"), other = program.folder.filePath("other.png");
    ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(path).get(), KVariant(), zavTriStateMixed));
    ASSERT_TRUE(QImage(90, 120, QImage::Format_RGB32).save(other));
    // The first deck is the one in which the link was chosen, the second its saved copy, opened as
    // a received file would be. In the first a new photo is linked again, in the second it is
    // stored in the deck.
    for (KVPresentation *deck : { presentation, program.open(path) }) {
        const drawing::ShapeTree *tree = deck->coreDocument()->slides()->item(0)->getShapeTree();
        const drawing::AbstractShape *photo = tree->childAt(tree->childCount() - 1);
        tv_stdptr<Shape> last;
        ASSERT_EQ(S_OK, shapesOf(deck, 1)->Item(KVariant(int32_t(tree->childCount())), last.put()));
        // Both must start with a link and nothing stored, otherwise the result for the opened deck
        // would be true from the beginning.
        ASSERT_TRUE(isOnlyLinked(photo->picture().blip().blipAtom()));
        EXPECT_EQ(S_OK, zbase::queryInterface<IZavShapeEx>(last.get())->ChangePicture(tv_bstr(other).get()));
        EXPECT_EQ(deck == presentation, isOnlyLinked(photo->picture().blip().blipAtom()));
    }
}

// A shape may carry parts of its file that the program doesn't understand, written back as they
// were, next to a picture that stands in for them. Once that picture is exchanged, the old part
// has to go.
TEST_F(ShapeContentsTest, OwnPictureStaysInPlaceOfWhatNobodyKnows)
{
    const auto hasFrame = [](const drawing::AbstractShape *shape) { return shape->rawParts().find("graphicData", "urn:logo"); };
    tv_stdptr<Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(picture()).get(), zavFalse, zavTrue, 0, 0, 30, 20, shape.put()));
    drawing::AbstractShape *logo = getCoreShapeOfApiShape(shape.get());
    {
        // Raw parts are model data, so they are set within a transaction, which `done` marks as
        // completed.
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        zav::RawParts parts;
        parts.append({ "graphicData", "urn:logo", {}, zbase::byteSource("<a:graphicData uri=\"urn:logo\"/>") });
        logo->setRawParts(parts);
        step.done = 1;
    }
    ASSERT_TRUE(hasFrame(logo));
    EXPECT_EQ(S_OK, zbase::queryInterface<IZavShapeEx>(shape.get())->ChangePicture(tv_bstr(picture()).get()));
    EXPECT_FALSE(hasFrame(logo)) << "saved, it would be the old picture again";
}

// Gives films another still picture. One of the same form keeps cut and place, one of another form
// loses the cut and gets a frame of its own proportions.
TEST_F(ShapeContentsTest, AnotherFilmIsNeitherSqueezedNorCutLikeTheOldOne)
{
    const QString upright = program.folder.filePath("upright.png");
    ASSERT_TRUE(QImage(90, 120, QImage::Format_RGB32).save(upright));
    // Cutting a quarter on the left and on the right leaves half the width of a 2:1 picture, which
    // is square and fits the 100 by 100 frame without distortion.
    const drawing::RelativeRectangle crop(0.25, 0, 0.25, 0);
    const struct {
        QString face;
        drawing::RelativeRectangle crop;
        // The upright picture of 90 by 120 is 75 wide at a height of 100, and centring leaves (100
        // - 75) / 2 = 12.5 on the left.
        QRectF place; ///< points
    } cases[] = { { picture(), crop, { 0, 0, 100, 100 } }, { upright, {}, { 12.5, 0, 75, 100 } } };
    for (const auto &c : cases) {
        tv_stdptr<Shape> shape;
        ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(picture()).get(), zavFalse, zavTrue, 0, 0, 100, 100, shape.put()));
        drawing::AbstractShape *film = getCoreShapeOfApiShape(shape.get());
        tv_stdptr<IKExObjAtom> medium;
        ASSERT_EQ(S_OK, slide()->getShapeTree()->drawingDataMgr()->createMedia(MediaVideo, medium.put()));
        // The medium is what turns the picture into a film. The shape itself was added as an
        // ordinary picture.
        film->setMedia(medium.get());
        drawing::Fill cropped = film->picture(), other;
        cropped.setSourceRectangle(crop);
        film->setPicture(cropped);
        ASSERT_EQ(S_OK, readPicture(slide()->getShapeTree(), c.face, PictureFile::Stored, &other));
        ASSERT_EQ(S_OK, changeFilmPicture(film, other));
        EXPECT_EQ(c.crop, film->picture().sourceRectangle());
        const QRectF place = drawing::placeOf(*film);
        EXPECT_NEAR(c.place.left(), place.left() / EmuPerPoint, 0.1);
        EXPECT_NEAR(c.place.width(), place.width() / EmuPerPoint, 0.1);
        EXPECT_NEAR(c.place.height(), place.height() / EmuPerPoint, 0.1);
    }
}

// Exports a slide and lets pdfinfo print the tags that screen readers go by. The test depends on
// that tool: without it the output is empty and the comparison fails.
TEST_F(ShapeContentsTest, BlindReadersOfPdfsHearWhatIsWhat)
{
    addSlide(presentation, 1, 2);
    const std::vector<VynIndividualShape *> places = slidePlaceholders(slide());
    places[0]->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Wind", 4, nullptr, 0);
    // \r separates paragraphs, so this has to become two list items.
    places[1]->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Cheap\rClean", 11, nullptr, 0);
    // AddTable() works on the tree that `shapes` was made for, so it is made again for the slide
    // that is exported.
    createShapes(presentation, slide()->getShapeTree(), shapes.put());
    tv_stdptr<Shape> table;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 1, 50, 50, 200, 80, table.put()));
    box()->put_AlternativeText(tv_bstr(u"A wheel").get());
    const QString path = program.file("tags.pdf");
    ASSERT_EQ(S_OK, presentation->ExportPdfRange(tv_bstr(path).get(), 1, 1, nullptr, nullptr));
    QProcess reader;
    reader.start(QStringLiteral("pdfinfo"), { QStringLiteral("-struct-text"), path });
    reader.waitForFinished();
    // Removes the notes on layout and folds line breaks and indentation into single spaces, so
    // that one string can hold the whole expected tree.
    const QString heard = QString::fromUtf8(reader.readAllStandardOutput()).remove(QStringLiteral(" (block)")).simplified();
    // The title becomes a heading. The table has two rows of one column, the first marked as the
    // header of its column and the second as data.
    EXPECT_EQ("Document H1 \"Wind\" L LI LBody \"•Cheap\" LI LBody \"•Clean\" Table TR TH: /Scope /Column TR TD Figure \"\"", heard.toStdString());
}

TEST_F(ShapesTest, newTablesHaveTheLettersOfTextBoxes)
{
    // Some masters have tiny ones for all but titles and lists, which text boxes don't show.
    zav::KStyleSheet *rest = nullptr;
    ASSERT_EQ(S_OK, slide()->getMasterDataLink()->GetStyleSheet(TextTypeOther, &rest));
    // Gives the master's style for other text an unusual size. The table's letters must come out
    // at 18 all the same, and not take this one.
    rest->ensureLevel(0, false)->setProperty(Chp::FontSize, 155);
    tv_stdptr<Shape> frame;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 100, 100, 300, 100, frame.put()));
    const auto *table = dynamic_cast<objtable::TableGraphic *>(getCoreShapeOfApiShape(frame.get())->getGraphicData());
    ASSERT_TRUE(table);
    EXPECT_EQ(18, letterSizeOf(table));
}

// Pictures that fill table cells are reduced like those that are shapes, both through
// compressPictures() and through the scripting call.
TEST_F(ShapesTest, picturesInCellsGetSmallerAsOthers)
{
    tv_stdptr<Shape> frame;
    // Two columns share 144 points, so a cell is 72 points or 1 inch wide. At 96 pixels per inch
    // the photo of 600 pixels needs 96.
    ASSERT_EQ(S_OK, shapes->AddTable(1, 2, 100, 100, 144, 36, frame.put()));
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(frame.get());
    auto *table = dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData());
    ASSERT_TRUE(table);
    QImage photo(600, 600, QImage::Format_RGB32);
    photo.fill(Qt::red);
    const QString path = program.file("photo.png");
    ASSERT_TRUE(photo.save(path));
    drawing::Fill picture;
    ASSERT_EQ(S_OK, readPicture(slide()->getShapeTree(), path, PictureFile::Stored, &picture));
    picture.setStretched(true);
    // Gives 0 for a fill that is no picture, which lets the same lambda show that the empty cell
    // next to it stays without one.
    const auto width = [](const drawing::Fill &fill) { return fill.type() == drawing::FillPicture ? fill.blip().blipAtom()->image().orgWidth() : 0; };
    const auto cell = [&](int column) { return table->cellAt(0, column); };
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QString());
        cell(1)->setFill(picture);
        step.done = 1;
    }
    ASSERT_EQ(S_OK, compressPictures({ shape }, { 96 }));
    EXPECT_EQ(96, width(cell(1)->fill()));
    EXPECT_EQ(0, width(cell(0)->fill()));
    // Brings back the full 600 pixels, which also gives the scripting call below something to
    // reduce again.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(600, width(cell(1)->fill()));
    tv_stdptr<oldapi::PresentationEx> all;
    ASSERT_EQ(S_OK, createPresentationEx(presentation, reinterpret_cast<void **>(all.put())));
    ASSERT_EQ(S_OK, all->CompressPictures(96, 0, 0));
    EXPECT_EQ(96, width(cell(1)->fill())) << "for scripts, too";
}
