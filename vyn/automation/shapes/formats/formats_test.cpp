/*
 * Exercises the automation format objects of shapes, such as fill, line, effects, 3-D, picture and
 * connector formats, against a live presentation. The fixture puts two boxes on the slide and a
 * range over both, so a property set through the range has to reach two shapes and read back as
 * one common value. Simple properties go through KEEPS, which writes, reads, undoes and redoes.
 * Behaviour with rules of its own gets a test that looks at return codes, at the core shape or at
 * a file written and opened again. Calls build on the state left by those before them, so their
 * order within a test matters.
 */
#include "core/api/color_format.h"
#include "core/api/effect_formats.h"
#include "core/api/picture_format.h"
#include "core/api/shape_formats.h"
#include "core/api/text_frame.h"
#include "core/api/three_d_format.h"
#include "core/app/dialog/message_box.h"
#include "core/base/units.h"
#include "core/drawing/adjust_handle.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/svg.h"
#include "core/paint/variant_image.h"
#include "core/store/trans_guard.h"
#include "core/text/copy_text.h"
#include "core/text/text_formats.h"
#include "core/text/text_frame.h"
#include "core/text/text_range.h"
#include "vyn/api/interfaces/format_faces.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/automation/shapes/formats/fill_format.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/filters/file_types.h"

using namespace oldapi;
using zbase::tv_stdptr;

namespace {

// ShapesTest supplies the presentation, the slide and the helpers. The test framework builds a new
// fixture for each test, so both boxes start without the formats that another test has set.
class FormatsTest : public ShapesTest {
protected:
    void SetUp() override
    {
        ShapesTest::SetUp();
        first = box(10, 10);
        second = box(200, 10);
        // Counted after both boxes were added, so they are the last two children. Range numbers
        // start at 1: with a count of 2 the range is { 1, 2 }.
        const int number = slide()->getShapeTree()->childCount();
        both = range({ number - 1, number });
    }
    /// What is written comes back, as a step that can be undone.
    template <class Object, class Face, class T>
    void keeps(const char *name, Object *format, HRESULT (Face::*get)(T *), HRESULT (Face::*put)(T), T value)
    {
        // An ASSERT that fails in here leaves only this helper; the test itself goes on with its
        // next property.
        T before {}, now {};
        // Success codes such as S_FALSE are let through, because the shapes may still differ
        // before the first write. After the write the code must be exactly S_OK.
        ASSERT_GE((format->*get)(&before), 0) << name;
        ASSERT_EQ(S_OK, (format->*put)(value)) << name;
        EXPECT_EQ(S_OK, (format->*get)(&now)) << name;
        // Numbers are compared as double with some room, as a value may be rounded on its way
        // through the document. For enums and colours 0.01 still means equal.
        EXPECT_NEAR(double(value), double(now), 0.01) << name;
        // One step back has to bring the old value again, so a write that is split over several
        // undo steps shows up here.
        presentation->undo().Undo(0, 1);
        (format->*get)(&now);
        EXPECT_NEAR(double(before), double(now), 0.01) << name;
        // The written value is put back, and later calls rely on it: a Visible that was set to
        // false is still false when the next line sets it to true.
        presentation->undo().Redo(0, 1);
    }

    tv_stdptr<vynoldapi::Shape> first, second;
    tv_stdptr<vynoldapi::ShapeRange> both;
};

}

// Pastes the accessor names together: KEEPS(fill, Transparency, 0.25f) passes get_Transparency and
// put_Transparency of the interface behind fill. T is deduced from the getter, the setter and the
// value alike, so the literal must have the exact type of the property: 0.25f for a float, 4. for
// a double, a cast for an enum. Otherwise the call does not compile.
#define KEEPS(format, Name, ...)                                                                                       \
    keeps(#Name, format.get(), &std::decay_t<decltype(*format)>::get_##Name,                                           \
        &std::decay_t<decltype(*format)>::put_##Name, __VA_ARGS__)

TEST_F(FormatsTest, PropertiesComeBackAsWritten)
{
    tv_stdptr<vynoldapi::FillFormat> fill;
    ASSERT_EQ(S_OK, both->get_Fill(fill.put()));
    KEEPS(fill, Transparency, 0.25f);
    KEEPS(fill, Visible, zavFalse);
    KEEPS(fill, Visible, zavTrue);
    // The fill has to be a gradient before its angle can be set, and a texture before the texture
    // properties further down.
    EXPECT_EQ(S_OK, fill->TwoColorGradient(zavGradientVertical, 1));
    KEEPS(fill, GradientAngle, 30.f);
    KEEPS(fill, RotateWithObject, zavTrue);
    EXPECT_EQ(S_OK, fill->PresetTextured(ZavPresetTexture(1)));
    KEEPS(fill, TextureOffsetX, 4.);
    KEEPS(fill, TextureHorizontalScale, 0.5);
    KEEPS(fill, TextureTile, zavFalse);
    drawing::Fill picture;
    // KEEPS has left tiling switched off, so it is switched on again before the core fill is
    // examined.
    ASSERT_EQ(S_OK, fill->put_TextureTile(zavTrue));
    // The interface does not show the source rectangle, so the core fill is fetched through the
    // implementing class. A default rectangle means that nothing is cut off the picture.
    EXPECT_TRUE(dynamic_cast<KVynFillFormat &>(*fill).GetFill(&picture) >= 0 && picture.sourceRectangle() == drawing::RelativeRectangle()) << "tiles are whole pictures";

    tv_stdptr<vynoldapi::LineFormat> line;
    ASSERT_EQ(S_OK, both->get_Line(line.put()));
    KEEPS(line, Weight, 4.5f);
    KEEPS(line, DashStyle, ZavLineDashStyle(4));
    KEEPS(line, Style, ZavLineStyle(3));
    KEEPS(line, Transparency, 0.5f);
    KEEPS(line, BeginArrowheadStyle, ZavArrowheadStyle(2));
    KEEPS(line, EndArrowheadLength, ZavArrowheadLength(3));
    KEEPS(line, Visible, zavFalse);
    KEEPS(line, Visible, zavTrue);
    // S_FALSE is still a success code, so a caller that tests with FAILED sees no error for a
    // style that is not taken.
    EXPECT_EQ(S_FALSE, line->put_BeginArrowheadStyle(ZavArrowheadStyle(7))) << "nothing is changed";

    tv_stdptr<vynoldapi::ShadowFormat> shadow;
    ASSERT_EQ(S_OK, both->get_Shadow(shadow.put()));
    KEEPS(shadow, Visible, zavTrue);
    KEEPS(shadow, OffsetX, 5.f);
    KEEPS(shadow, OffsetY, -3.f);
    KEEPS(shadow, Blur, 6.f);
    KEEPS(shadow, Size, 110.f);
    KEEPS(shadow, Transparency, 0.3f);

    tv_stdptr<ZavGlowFormat> glow;
    tv_stdptr<ZavSoftEdgeFormat> edge;
    tv_stdptr<ZavReflectionFormat> reflection;
    ASSERT_EQ(S_OK, both->get_Glow(glow.put()));
    ASSERT_EQ(S_OK, both->get_SoftEdge(edge.put()));
    ASSERT_EQ(S_OK, both->get_Reflection(reflection.put()));
    KEEPS(glow, Radius, 8.f);
    KEEPS(glow, Transparency, 0.4f);
    KEEPS(edge, Radius, 5.f);
    // Starts at the radius that was just written, so the 0 expected below can only come from the
    // getter.
    float radius = 5;
    EXPECT_EQ(S_OK, edge->put_Type(ZavSoftEdgeType(7)));
    EXPECT_EQ(S_OK, edge->get_Radius(&radius));
    EXPECT_EQ(0, radius) << "a type that nobody knows takes them away";
    KEEPS(reflection, Type, ZavReflectionType(3));
    KEEPS(reflection, Offset, 4.f);
    KEEPS(reflection, Size, 60.f);

    tv_stdptr<ZavThreeDFormat> solid;
    ASSERT_EQ(S_OK, both->get_ThreeD(solid.put()));
    int32_t mask = 0;
    EXPECT_EQ(S_OK, zbase::queryInterface<IZavThreeDFormatEx>(solid.get())->GetThreeDCapabilities(&mask));
    EXPECT_EQ(15, mask);
    // The properties from here on are set on the same body one after another, each on top of what
    // the earlier ones left.
    KEEPS(solid, Depth, 20.f);
    KEEPS(solid, RotationX, 25.f);
    KEEPS(solid, RotationY, 15.f);
    KEEPS(solid, RotationZ, 10.f);
    KEEPS(solid, BevelTopType, 3);
    KEEPS(solid, BevelTopInset, 7.f);
    KEEPS(solid, ContourWidth, 2.f);
    KEEPS(solid, PresetMaterial, ZavPresetMaterial(5));
    KEEPS(solid, PresetLighting, 6);
    KEEPS(solid, LightAngle, 40.f);

    tv_stdptr<ZavTextFrame2> text;
    ASSERT_EQ(S_OK, both->get_TextFrame2(text.put()));
    KEEPS(text, MarginLeft, 7.2f);
    // A margin of 0 is a value like others and must not be taken for one that is not set.
    KEEPS(text, MarginBottom, 0.f);
    KEEPS(text, VerticalAnchor, zavAnchorBottom);
    KEEPS(text, HorizontalAnchor, zavAnchorCenter);
    KEEPS(text, WordWrap, zavFalse);
    KEEPS(text, Orientation, zavTextOrientationVerticalFarEast);
    KEEPS(text, NoTextRotation, zavTrue);
    KEEPS(text, WarpFormat, ZavWarpFormat(4));
}

TEST_F(FormatsTest, ColorsKeepTheirKind)
{
    tv_stdptr<vynoldapi::FillFormat> fill;
    tv_stdptr<vynoldapi::ColorFormat> color;
    ASSERT_EQ(S_OK, both->get_Fill(fill.put()));
    ASSERT_EQ(S_OK, fill->get_ForeColor(color.put()));
    // Red stands in the lowest byte: 0x3366CC has red CC, green 66 and blue 33.
    KEEPS(color, RGB, 0x3366CC);
    KEEPS(color, ObjectThemeColor, ZavThemeColorIndex(6));
    // Brightness is set while the colour is a theme colour, and the next line then changes the
    // theme index under it.
    KEEPS(color, Brightness, 0.4f);
    KEEPS(color, ObjectThemeColor, ZavThemeColorIndex(7));
    // The theme's colour as it shows.
    int32_t shown = 0;
    EXPECT_EQ(S_OK, color->get_RGB(&shown));
    // Since shown began as 0, any other value proves that the theme index was turned into a real
    // colour.
    EXPECT_NE(0, shown);

    // Shapes that differ have no common colour.
    tv_stdptr<vynoldapi::FillFormat> ofFirst;
    first->get_Fill(ofFirst.put());
    tv_stdptr<vynoldapi::ColorFormat> red;
    ofFirst->get_ForeColor(red.put());
    // Only the first box turns red. The second keeps theme colour 7, so the range has two kinds of
    // colour from here on.
    red->put_RGB(0x0000FF);
    ZavThemeColorIndex index {};
    // Mixed values give S_FALSE together with -2, so a caller has to look at the code or at -2
    // before using the index.
    EXPECT_EQ(S_FALSE, color->get_ObjectThemeColor(&index));
    EXPECT_EQ(ZavThemeColorIndex(-2), index);
}

TEST_F(FormatsTest, GradientStopsAreFoundByTheirLook)
{
    tv_stdptr<vynoldapi::FillFormat> fill;
    tv_stdptr<ZavGradientStops> stops;
    ASSERT_EQ(S_OK, both->get_Fill(fill.put()));
    fill->TwoColorGradient(zavGradientHorizontal, 1);
    ASSERT_EQ(S_OK, fill->get_GradientStops(stops.put()));
    const auto byLook = zbase::queryInterface<IZavGradientStopsEx>(stops.get());
    const auto count = [&] {
        // Begins at -1, so a getter that fails without writing cannot pass for an empty list.
        int32_t count = -1;
        stops->get_Count(&count);
        return count;
    };
    ASSERT_EQ(S_OK, byLook->Clear());
    EXPECT_EQ(0, count());
    // The fields are theme index, RGB, transparency and brightness. With index 0 the RGB counts,
    // so red is a plain colour, a quarter transparent; accent is theme colour 5, darkened by 0.3.
    const ZavColorItem red { 0, 0x0000FF, 0.25f, 0 }, accent { 5, 0, 0, -0.3f };
    for (const auto &[color, position] : { std::pair(red, 0.f), { accent, 0.5f }, { red, 1.f } })
        ASSERT_EQ(S_OK, byLook->AddItem(color, position));
    tv_stdptr<ZavGradientStop> found;
    // 0.500001 is off by 0.000001, which lies within the 0.00001 that the search allows.
    ASSERT_EQ(S_OK, byLook->FindItem(accent, 0.500001f, found.put()));
    EXPECT_NEAR(-0.3, zbase::queryInterface<IZavGradientStopEx>(found.get())->GetBrightness(), 1e-6);
    // Red is in the list, but at 0 and 1. Colour and position have to match in the same stop.
    EXPECT_EQ(E_FAIL, byLook->FindItem(red, 0.5f, found.put()));
    // A position outside 0 to 1 is refused before any search, hence a different code from that of
    // a stop that is not found.
    EXPECT_EQ(E_INVALIDARG, byLook->Delete(red, 1.5f));
    // Two stops are red; the position picks the third and leaves the one at 0.
    EXPECT_EQ(S_OK, byLook->Delete(red, 1));
    EXPECT_EQ(2, count());

    // A shorter list stays as it is while the others change.
    tv_stdptr<vynoldapi::FillFormat> own;
    tv_stdptr<ZavGradientStops> ofFirst;
    first->get_Fill(own.put());
    own->get_GradientStops(ofFirst.put());
    // Index -1 appends, so the first box now has three stops and the second still two.
    ofFirst->Insert2(0, 0.7f, 0, -1, 0);
    // Lists of different lengths have no common count, which reads as 0.
    EXPECT_EQ(0, count());
    // The first box loses its third stop. The second has no such stop and refuses, yet the call
    // succeeds because one list changed; after that both have two again.
    EXPECT_EQ(S_OK, stops->Delete(3));
    EXPECT_EQ(2, count());
}

TEST_F(FormatsTest, PicturesAreCroppedAndColoured)
{
    const BSTR path = bstrFrom(picture());
    tv_stdptr<vynoldapi::Shape> shape;
    // A width and height of -1 leave the size to the picture itself: its 192 pixels become 144
    // points, which the cropping checks below build on.
    ASSERT_EQ(S_OK, shapes->AddPicture(path, zavFalse, zavTrue, 100, 100, -1, -1, shape.put()));
    SysFreeString(path);
    tv_stdptr<ZavPictureFormat> format;
    // The boxes hold no picture, so the range has no picture format to give.
    ASSERT_EQ(E_FAIL, both->get_PictureFormat(format.put()));
    ASSERT_EQ(S_OK, shape->get_PictureFormat(format.put()));
    KEEPS(format, Brightness, 0.7f);
    KEEPS(format, Contrast, 0.3f);
    ZavPictureColorType colors = zavPictureAutomatic;
    float light = 0;
    EXPECT_EQ(S_OK, format->get_ColorType(&colors));
    // Brightness and contrast set by hand fit none of the ready colour types, so -2 is reported.
    EXPECT_EQ(-2, int(colors)) << "lit by hand";
    EXPECT_EQ(S_OK, format->put_ColorType(zavPictureAutomatic));
    EXPECT_EQ(S_OK, format->get_Brightness(&light));
    // Choosing a type resets the light, and its neutral value is 0.5, not 0.
    EXPECT_EQ(0.5f, light);
    KEEPS(format, CropLeft, 24.f);
    // What was cropped shows no more, and the rest stays where it was.
    float left = 0, width = 0;
    shape->get_Left(&left);
    shape->get_Width(&width);
    // Cropping 24 points on the left moves the edge from 100 to 124 and leaves 144 - 24 = 120 of
    // the width.
    EXPECT_NEAR(124, left, 0.05);
    EXPECT_NEAR(120, width, 0.05);
    shape->put_Rotation(180); // its right side lies on the left
    KEEPS(format, CropRight, 20.f);
    shape->get_Left(&left);
    // At half a turn the right side of the picture is seen on the left, so cropping 20 there moves
    // the visible left edge from 124 to 144.
    EXPECT_NEAR(144, left, 0.05);

    const auto more = zbase::queryInterface<IZavPictureFmtEx>(format.get());
    zbase::tv_bstr extension;
    EXPECT_EQ(S_OK, format->GetPictureExtension(0, extension.put()));
    EXPECT_EQ("png", extension.toQString());
    // Number 0 is the picture; it has no further one, so 1 fails.
    EXPECT_EQ(E_FAIL, format->GetPictureExtension(1, extension.put()));
    // Deliberately another size than the 192 by 96 of the picture, so the size alone tells which
    // image is in use.
    QImage framed(300, 200, QImage::Format_RGB32);
    framed.fill(Qt::black);
    EXPECT_EQ(S_OK, more->Set_PicFrame(framed));
    const drawing::AbstractShape *core = getCoreShapeOfApiShape(shape.get());
    // The core shape shows the framed image, while GetImage below still returns the one inside the
    // frame.
    EXPECT_EQ(framed.size(), core->picID()->image().toImage().size());
    EXPECT_EQ(QSize(192, 96), more->GetImage().size()) << "without the frame";
    EXPECT_EQ(S_OK, format->DeletePicFrame());
    // Taking the frame away must bring back the earlier image, not a cut-out of the framed one.
    EXPECT_EQ(QSize(192, 96), core->picID()->image().toImage().size());
}

TEST_F(FormatsTest, VectorPicturesTakeColorsThatFilesKeep)
{
    QFile file(program.file("icon.svg"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // The black path covers the whole 90 by 60 area, so any pixel inside it shows whether the
    // recolouring worked.
    file.write(
        "<svg xmlns='http://www.w3.org/2000/svg' width='90' height='60'><path fill='#000' d='M0 0h90v60h-90z'/></svg>");
    // Written data may still be buffered, so the file is closed before AddPicture reads it.
    file.close();
    tv_stdptr<vynoldapi::Shape> icon;
    const zbase::tv_bstr path(file.fileName());
    ASSERT_EQ(S_OK, shapes->AddPicture(path.get(), zavFalse, zavTrue, 0, 0, -1, -1, icon.put()));
    tv_stdptr<vynoldapi::FillFormat> fill;
    tv_stdptr<vynoldapi::ColorFormat> color;
    icon->get_Fill(fill.put());
    fill->get_ForeColor(color.put());
    KEEPS(color, RGB, 0x0000FF);
    const drawing::Fill drawn =
        drawing::withDrawnColors(getCoreShapeOfApiShape(icon.get())->picture(), drawing::SchemeColorInterpreter());
    // A vector picture carries a raster image beside the SVG. Both have to be recoloured, or the
    // picture would look different depending on which one is drawn. 0x0000FF was written with red
    // in the low byte and must arrive as qRgb(255, 0, 0).
    for (const IKBlipAtom *atom : { drawn.blip().blipAtom(), drawn.blip().blipSvg().getSvgBilpAtom() })
        EXPECT_EQ(qRgb(255, 0, 0), atom->image().toImage().pixel(20, 20));
}

TEST_F(FormatsTest, TextHasTheSameFormatsAsShapes)
{
    // The box needs some text first, as the fill is going to apply to its range and not to the
    // box.
    ASSERT_EQ(S_OK, zbase::queryInterface<IZavShapeEx>(first.get())->SetText(u"some words"));
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(first.get());
    tv_stdptr<IKTextRange> text;
    ASSERT_EQ(S_OK, shape->textFrame()->GetTextRange(text.put()));
    tv_stdptr<vynoldapi::FillFormat> fill;
    // The same fill class serves text; only the target passed to it differs.
    ASSERT_EQ(S_OK, createFormat<KVynFillFormat>(first.get(), formatTargetOf(TextTarget(text.get())), fill.put()));
    ASSERT_EQ(S_OK, fill->TwoColorGradient(zavGradientHorizontal, 2));
    ZavFillType type {};
    EXPECT_EQ(S_OK, fill->get_Type(&type));
    EXPECT_EQ(zavFillGradient, type);
    KEEPS(fill, Transparency, 0.5f);
}

TEST_F(FormatsTest, effectsTakeNoPictureIntoTheFileThatNobodyChose)
{
    const QString path = program.file("deck.pptx");
    // The picture is put under the very name that the link will use, so a file that fits is there
    // to be found.
    ASSERT_TRUE(QFile::copy(picture(), program.file("guessed.png")));
    ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPptx));
    // The rest runs on the written copy, a presentation that has a path of its own.
    KVPresentation *deck = program.open(path);
    ASSERT_TRUE(deck);
    tv_stdptr<vynoldapi::Shapes> all;
    tv_stdptr<vynoldapi::Shape> shape;
    tv_stdptr<IKDrawingDataMgr> data;
    tv_stdptr<IKBlipAtom> link;
    createShapes(deck, deck->coreDocument()->slides()->item(0)->getShapeTree(), all.put());
    ASSERT_EQ(S_OK, all->AddPicture(zbase::tv_bstr(picture()).get(), zavFalse, zavTrue, 0, 0, -1, -1, shape.put()));
    deck->coreDocument()->getDrawingDataManager(data.put());
    ASSERT_EQ(S_OK, data->pictureStore()->createLink(QStringLiteral("guessed.png"), link.put()));
    drawing::AbstractShape *guess = getCoreShapeOfApiShape(shape.get());
    drawing::Fill fill = drawing::pictureOf(guess);
    // The shape's picture is swapped for a bare link, as if the document had merely named the
    // file.
    fill.setBlip(drawing::Blip(link.get()));
    {
        // The core is changed directly, so the test opens the transaction that an automation call
        // would otherwise bring. The block ends it before the effect is tried.
        KTransToolGuard step(deck->GetTextTransactionTool(), QStringLiteral("test"));
        drawing::setPictureOf(guess, fill);
        step.done = 1;
    }
    tv_stdptr<vynoldapi::FillFormat> format;
    tv_stdptr<ZavPictureEffects> effects;
    tv_stdptr<ZavPictureEffect> effect;
    shape->get_Fill(format.put());
    ASSERT_EQ(S_OK, format->get_PictureEffects(effects.put()));
    // With the answer set to no, Insert has to fail and the picture must remain a link, with
    // nothing taken in from guessed.png.
    program.shell.answer = AnswerNo;
    EXPECT_LT(effects->Insert(ZavPictureEffectType(20), -1, effect.put()), 0);
    EXPECT_TRUE(isOnlyLinked(guess->picID()));
}

TEST_F(FormatsTest, picturesLookPaintedUntilTheEffectIsTakenAway)
{
    tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture()).get(), zavFalse, zavTrue, 0, 0, -1, -1, shape.put()));
    // Goes through the fill on each call, as callers do, so nothing is kept from an earlier look
    // at the shape.
    const auto effectsOf = [&](vynoldapi::Shape *object) {
        tv_stdptr<vynoldapi::FillFormat> fill;
        tv_stdptr<ZavPictureEffects> effects;
        object->get_Fill(fill.put());
        EXPECT_EQ(S_OK, fill->get_PictureEffects(effects.put()));
        return effects;
    };
    // Reads one pixel of the image as the shape shows it, with the effects applied.
    const auto colorOf = [](const drawing::AbstractShape *one) {
        return QColor(one->picID()->image().toImage().pixel(50, 50));
    };
    constexpr auto Saturation = ZavPictureEffectType(24), Pencil = ZavPictureEffectType(20);
    const auto effects = effectsOf(shape.get());
    tv_stdptr<ZavPictureEffect> effect;
    tv_stdptr<ZavPicEffectParameters> parameters;
    tv_stdptr<ZavPicEffectParameter> amount;
    // Position 2 needs an effect at position 1. On an empty list only the front or the end can be
    // meant, and -1 stands for the end.
    EXPECT_LT(effects->Insert(Saturation, 2, effect.put()), 0) << "there is no first one";
    EXPECT_LT(effects->Insert(ZavPictureEffectType(99), -1, effect.put()), 0);
    ASSERT_EQ(S_OK, effects->Insert(Saturation, -1, effect.put()));
    ASSERT_EQ(S_OK, effect->get_EffectParameters(parameters.put()));
    ASSERT_EQ(S_OK, parameters->Item(KVariant(u"saturation"), amount.put()));
    ASSERT_EQ(S_OK, amount->put_Value(KVariant(0.0)));
    // Without saturation the pixel is grey, which QColor reports as 0.
    EXPECT_EQ(0, colorOf(getCoreShapeOfApiShape(shape.get())).saturation());
    // Inserted at 1, so Saturation moves to number 2.
    ASSERT_EQ(S_OK, effects->Insert(Pencil, 1, effect.put()));
    ASSERT_EQ(S_OK, effect->get_EffectParameters(parameters.put()));
    // Holds the second parameter of effect 1 while that effect is Pencil.
    ASSERT_EQ(S_OK, parameters->Item(KVariant(2), amount.put()));
    ASSERT_EQ(S_OK, effects->Delete(1));
    zbase::tv_bstr name;
    KVariant value;
    // Parameters find their effect by number. Once Pencil is gone, number 1 is Saturation, whose
    // single parameter leaves nothing at 2, so the old object has to fail and not read something
    // else.
    EXPECT_EQ(E_FAIL, amount->get_Name(name.put())) << "the effect that is the first one now has only one";
    EXPECT_EQ(E_FAIL, amount->get_Value(value.put()));
    // Pencil goes in front again, so the file below is written with two effects in a known order.
    ASSERT_EQ(S_OK, effects->Insert(Pencil, 1, effect.put()));
    tv_stdptr<vynoldapi::Shape> chart;
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 0, 0, 300, 200, 0, chart.put()));
    EXPECT_EQ(S_OK, zbase::queryInterface<IVynShapesEx>(shapes.get())->CompressPictures(96, false)) << "parts of a chart are no shapes";
    EXPECT_LT(effectsOf(chart.get())->Insert(Saturation, -1, effect.put()), 0);

    // The place in the shape tree is what finds the same picture again in the copy that is read
    // back.
    const int index = getCoreShapeOfApiShape(shape.get())->getIndex();
    ASSERT_EQ(S_OK, presentation->writeCopy(program.file("painted.pptx"), FormatPptx));
    KVPresentation *copy = program.open(program.file("painted.pptx"));
    ASSERT_TRUE(copy);
    drawing::AbstractShape *read = copy->coreDocument()->slides()->item(0)->getShapeTree()->childAt(index);
    tv_stdptr<vynoldapi::Shape> again;
    ASSERT_EQ(S_OK, createZavShape(copy, read, again.put()));
    const auto kept = effectsOf(again.get());
    int32_t count = 0;
    ZavPictureEffectType type {};
    ASSERT_EQ(S_OK, kept->get_Count(&count));
    ASSERT_EQ(2, count);
    ASSERT_EQ(S_OK, kept->Item(2, effect.put()));
    EXPECT_EQ(S_OK, effect->get_Type(&type));
    // Saturation was second when the file was written, so the order survived along with the
    // effects.
    EXPECT_EQ(Saturation, type);
    EXPECT_EQ(0, colorOf(read).saturation());
    // The second effect goes first, so Pencil is still number 1 for the next line.
    EXPECT_EQ(S_OK, effect->Delete());
    EXPECT_EQ(S_OK, kept->Delete(1));
    // With both effects gone the red of the source picture is back, so the file kept the unpainted
    // image beside the painted one.
    EXPECT_EQ(QColor(Qt::red), colorOf(read));
}

TEST_F(FormatsTest, yellowHandlesAreHandedOutWithTheirValues)
{
    tv_stdptr<vynoldapi::Shape> arrow;
    constexpr auto RightArrow = ZavAutoShapeType(33);
    ASSERT_EQ(S_OK, shapes->AddShape(RightArrow, 10, 10, 100, 50, arrow.put()));
    tv_stdptr<ZavAdjustments> adjustments;
    ASSERT_EQ(S_OK, arrow->get_Adjustments(adjustments.put()));
    const auto more = zbase::queryInterface<IZavAdjustHandlesEx>(adjustments.get());
    int32_t count = 0;
    EXPECT_EQ(S_OK, more->GetControlPointCount(&count));
    EXPECT_EQ(2, count);
    // An empty entry leaves its value alone. The others count in 100000ths: 80000 becomes 0.8, and
    // the untouched first one stays at 0.5.
    EXPECT_EQ(S_OK, more->SetAdjustValues({ std::nullopt, 80000 }));
    // Three values for two adjustments are refused as a whole; the values read below are still
    // those from before.
    EXPECT_EQ(E_INVALIDARG, more->SetAdjustValues({ 1, 2, 3 }));
    float values[2] = {};
    adjustments->get_Item(1, &values[0]);
    adjustments->get_Item(2, &values[1]);
    EXPECT_FLOAT_EQ(0.5f, values[0]);
    EXPECT_FLOAT_EQ(0.8f, values[1]);
    tv_stdptr<IZavAdjustHandle> handle;
    ASSERT_EQ(S_OK, more->GetAdjustHandle(1, handle.put()));
    // Handles count from 0, unlike the adjustments read above. With two of them, 1 is the last and
    // 2 fails.
    EXPECT_LT(more->GetAdjustHandle(2, handle.put()), 0);
}

TEST_F(FormatsTest, aWayIsFoundBeforeAConnectorTakesIt)
{
    tv_stdptr<vynoldapi::Shape> line;
    ASSERT_EQ(S_OK, shapes->AddConnector(zavConnectorElbow, 50, 50, 60, 60, line.put()));
    tv_stdptr<ZavConnectorFormat> format;
    ASSERT_EQ(S_OK, line->get_ConnectorFormat(format.put()));
    const auto router = zbase::queryInterface<IZavConnectorFormatEx>(format.get());
    // There is nothing to apply until RouteConnector has found a way.
    EXPECT_EQ(E_FAIL, router->ApplyConnectorRoute());

    // Both ends leave upwards, so the way goes above them.
    const ZavRouteEnd begin { { 0, 2000 }, {}, 270. }, end { { 4000, 2000 }, {}, 270. };
    std::vector<QPoint> way;
    ASSERT_EQ(S_OK, router->RouteConnector(begin, end, &way));
    // Start, up, across and down again: four points, with the second above the start.
    ASSERT_EQ(4u, way.size());
    EXPECT_LT(way[1].y(), 2000);

    const drawing::AbstractShape &connector = *getCoreShapeOfApiShape(line.get());
    // The connector's own rectangle is mapped into its parent, so turns and flips are included in
    // the place that is compared.
    const auto place = [&] {
        return drawing::ownToParent(connector).mapRect(QRectF({}, drawing::placeOf(connector).size()));
    };
    // Finding a way has not moved the connector; it still starts at 50 until the way is applied.
    EXPECT_NEAR(50, place().left() / EmuPerPoint, 1);
    EXPECT_EQ(S_OK, router->ApplyConnectorRoute());
    EXPECT_NEAR(0, place().left() / EmuPerPoint, 1);
    // Route points count 20 to a point, so the ends at 0 and 4000 lie 200 points apart.
    EXPECT_NEAR(200, place().width() / EmuPerPoint, 1);
}

TEST_F(FormatsTest, readyBodiesAreRecognisedWithTheirTurns)
{
    tv_stdptr<ZavThreeDFormat> body;
    ASSERT_EQ(S_OK, first->get_ThreeD(body.put()));
    ZavTriState perspective = zavTrue;
    EXPECT_EQ(S_OK, body->get_Perspective(&perspective));
    EXPECT_EQ(-2, perspective) << "flat";
    // Set before the loop, so the check after it shows that none of the twenty ready bodies
    // touches the bevel.
    ASSERT_EQ(S_OK, body->put_BevelTopType(3));
    for (int number = 1; number <= 20; ++number) {
        ZavPresetThreeDFormat found {};
        EXPECT_EQ(S_OK, body->SetThreeDFormat(ZavPresetThreeDFormat(number)));
        EXPECT_EQ(S_OK, body->get_PresetThreeDFormat(&found));
        // The ready format is recognised again from the properties it has set, so no two of them
        // may look the same.
        EXPECT_EQ(number, found);
    }
    int32_t bevel = 0;
    float turn = 0;
    body->get_BevelTopType(&bevel);
    EXPECT_EQ(3, bevel);
    body->SetThreeDFormat(ZavPresetThreeDFormat(6));
    body->get_RotationY(&turn);
    EXPECT_FLOAT_EQ(-25, turn);
    // A full turn lies outside the range and is refused, not wrapped to 0.
    EXPECT_EQ(E_INVALIDARG, body->put_RotationZ(360));
}

TEST_F(FormatsTest, selectedWordsGoLargeIntoANewFrame)
{
    ASSERT_EQ(S_OK, zbase::queryInterface<IZavShapeEx>(first.get())->SetText(u"one two\rthree\r"));
    const TextPiece text = wholeText(getCoreShapeOfApiShape(first.get())->textFrame());
    drawing::AbstractTextFrame *to = getCoreShapeOfApiShape(second.get())->makeTextFrame();
    // The text has 14 characters, counted from 0. The one at 13 is the closing paragraph mark, and
    // a selection of just that mark is not copied.
    EXPECT_NE(S_OK, copySelectionTextToFrame(to, text.part({ 13, 1 }))) << "only a mark";
    // Ten characters from 4 on are "two", a mark, "three" and the last mark; the closing mark adds
    // no empty paragraph to the copy.
    ASSERT_EQ(S_OK, copySelectionTextToFrame(to, text.part({ 4, 10 })));
    EXPECT_EQ("two\rthree", wholeText(to).text());
    int size = 0;
    wholeText(to).font()->GetSize(&size);
    // GetSize counts 20 to each unit of the default size, so a default of 18 would read as 360.
    EXPECT_EQ(defaultInsertedTextFontSize() * 20, size);
}
