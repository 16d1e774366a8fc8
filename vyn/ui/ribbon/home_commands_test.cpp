// Commands of the Home tab: what they hand to the core and do to the selection.
#include "core/app/application_for_tests.h"
#include "core/app/dialog/message_box.h"
#include "core/app/view/view_for_tests.h"
#include "core/app/window_for_tests.h"
#include "core/drawing/format_item.h"
#include "core/drawing/theme.h"
#include "core/layer/command_ids.h"
#include "core/text/text_commands.h"
#include "vyn/ui/galleries/text/bullets_gallery.h"
#include "vyn/ui/ribbon/base/context_tabs.h"
#include "vyn/ui/ribbon/colors/color_commands.h"
#include "vyn/ui/ribbon/colors/color_names.h"
#include "vyn/ui/ribbon/colors/more_colors.h"
#include "vyn/ui/ribbon/text/font_size.h"

#include <gtest/gtest.h>

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>

using drawing::AbstractShape;

namespace {

// Each test starts with a drawing of one rectangle, a core that points to it and a window. The
// rectangle reaches from 1000 to 2000 across and from 1000 to 1500 down, so the click at 1100,
// 1100 selects it.
struct HomeCommandsTest : testing::Test {
    zbase::tv_stdptr<drawing::ShownDrawing> view = drawing::showDrawing();
    AbstractShape *shape = view->document.add(drawing::ShapeRect, { 1000, 1000, 1000, 500 });
    TestCore core;
    // As the last member the window is destroyed first, while the core and the view are still
    // there.
    std::unique_ptr<TestWindow> window;

    HomeCommandsTest()
    {
        window = std::make_unique<TestWindow>();
        core.view = view.get();
        view->document.click(1100, 1100);
    }
    template <class Command>
    std::unique_ptr<Command> make(const char *zavCmd)
    {
        // The command gets no parent, so the returned pointer is its sole owner.
        auto command = std::make_unique<Command>(window.get(), nullptr);
        command->setZavCmd(zavCmd);
        return command;
    }
    static ZVALUE argument(KLegacyBinding &command, uint32_t kind)
    {
        // None of the tests expects this value, so a Get that writes nothing shows up as a failed
        // comparison.
        ZVALUE value = -77;
        command.Get(nullptr, stateCode(kind, command.item()->id), nullptr, &value);
        return value;
    }
};

// Index of the first item with exactly this colour, or -1 if the gallery has none. Elements that
// aren't colours fail the cast and are passed over.
int swatch(KxColorCommand *command, const QColor &color)
{
    KGalleryAbstractModel *model = command->dataSource();
    // Has to come before count(), so that the items are there to be searched.
    model->fetchItems();
    for (int i = 0; i < model->count(); ++i) {
        const auto *item = qobject_cast<KxColorItem *>(model->element(i));
        if (item && item->getColor().toQColor() == color)
            return i;
    }
    return -1;
}

}

// The steps build on each other: the colour chosen last outlives the command object that chose it,
// so moving a block changes what later ones find.
TEST_F(HomeCommandsTest, chosenColorsGoToTheSelectionAndStayOnTheFace)
{
    const auto fill = make<KxVynFillColorCommand>("FillColor");
    fill->dataSource()->clickIndex(swatch(fill.get(), "#ff0000"));
    EXPECT_EQ(0xFF0000u, shape->fill().color().getRgb());

    // Zones on a map stay half clear; who asks for a colour that isn't gets it.
    const drawing::Color clear = drawing::Color::fromQColor(QColor(0, 0, 255, 102));
    shape->setFill(drawing::Fill(clear));
    fill->dataSource()->clickIndex(swatch(fill.get(), "#ff0000"));
    // 102 of 255 is 0.4: the click changed the colour and left the opacity alone.
    EXPECT_NEAR(0.4, shape->fill().color().opacity(), 0.01);
    // The mask drops the top byte, so that just red, green and blue are compared for a colour that
    // isn't opaque.
    EXPECT_EQ(0xFF0000u, shape->fill().color().getRgb() & 0xFFFFFF);
    // The answer has to be prepared before the trigger that asks for the colour.
    prepareTestAnswers({ QVariant::fromValue(QColor("#ff0000")) });
    make<KxVynMoreColorCommand>("FillColor")->trigger();
    EXPECT_EQ(1, shape->fill().color().opacity());

    // Another window's button applies the same colour; the line has its own.
    shape->setFill(drawing::Fill::No);
    // This object is new and nothing was clicked in it, so the red can only come from what is
    // remembered outside it.
    make<KxVynFillColorCommand>("FillColor")->trigger();
    EXPECT_EQ(0xFF0000u, shape->fill().color().getRgb());
    EXPECT_NE(QColor("#ff0000"), make<KxVynLineColorCommand>("LineColor")->lastColor().toQColor());

    prepareTestAnswers({ QVariant::fromValue(QColor("#123456")) });
    make<KxVynMoreColorCommand>("LineColor")->trigger();
    EXPECT_EQ(0x123456u, shape->outline().fill().color().getRgb());
    EXPECT_EQ(QColor("#123456"), make<KxVynLineColorCommand>("LineColor")->lastColor().toQColor());

    // So does having none, until somebody chooses another colour, wherever that is.
    fill->dataSource()->clickIndex(fill->dataSource()->count() - 1);
    shape->setFill(drawing::Fill(drawing::Color::fromRgb(0xFFFFFF)));
    make<KxVynFillColorCommand>("FillColor")->trigger();
    EXPECT_EQ(drawing::FillNone, shape->fill().type());
    prepareTestAnswers({ QVariant::fromValue(QColor("#123456")) });
    make<KxVynMoreColorCommand>("FillColor")->trigger();
    shape->setFill(drawing::Fill::No);
    // The old command object follows, too: it applies the colour that was chosen through another
    // command in the meantime.
    fill->trigger();
    EXPECT_EQ(0x123456u, shape->fill().color().getRgb());
}

// Shadow and depth exclude each other: setting either one takes the other away, which is checked
// in both directions.
TEST_F(HomeCommandsTest, aShapeThrowsAShadowOrIsABody)
{
    shape->setFill(drawing::Fill(drawing::Color::fromRgb(0xFFFFFF)));
    EXPECT_EQ(S_OK, PutShadowColor(QColor(Qt::red), false));
    EXPECT_EQ(0xFF0000u, shape->effects().getOuterShadow()->color.getRgb());
    EXPECT_EQ(S_OK, PutThreeDColor(QColor(Qt::blue), false));
    EXPECT_FALSE(shape->effects().hasOuterShadow());
    EXPECT_GT(shape->shape3D().extrusionHeight(), 0);
    EXPECT_EQ(S_OK, PutShadowColor(QColor(Qt::red), false));
    EXPECT_EQ(0, shape->shape3D().extrusionHeight());

    // With neither fill nor line the call answers S_FALSE and changes nothing, so the shadow set
    // just before has to be there still.
    shape->setFill(drawing::Fill::No);
    drawing::Outline line;
    line.setFill(drawing::Fill::No);
    shape->setOutline(line);
    EXPECT_EQ(S_FALSE, PutThreeDColor(QColor(Qt::blue), false)) << "nothing is there to be deep";
    EXPECT_TRUE(shape->effects().hasOuterShadow());
}

TEST_F(HomeCommandsTest, atACaretTheCoreCommandGetsTheColor)
{
    // No shape lies here, so the selection is dropped and the colour goes to the core's command
    // instead of a shape.
    view->document.click(9000, 9000);
    const auto color = make<KxVynFontColorCommand>("FontColor");
    color->dataSource()->clickIndex(swatch(color.get(), "#ff0000"));
    // Pending events are handled first, so that a command that was posted has arrived before the
    // list is looked at.
    QCoreApplication::processEvents();
    ASSERT_EQ(std::vector<uint32_t> { CmdFontColor }, window->target.run);
    // Red sits in the lowest byte here, unlike in a QRgb, where opaque red is 0xFFFF0000. The cast
    // compares 32 bits without a sign.
    EXPECT_EQ(0xFF0000FFu, uint32_t(argument(*color, StateValue)));
    EXPECT_EQ(0x10005, toCommandColor(KThemeColorItem(drawing::Color::Accent1, 0.0), false)) << "follows the theme";
    EXPECT_EQ(0, toCommandColor(QColor(Qt::red), true));
}

TEST_F(HomeCommandsTest, colorsOfTheWholeGroupKeepItsPartsAsClearAsTheyAre)
{
    // A zone on a map, its sign, its name and an empty frame.
    drawing::ShapeTree *tree = view->document.document->tree;
    const drawing::Color blue = drawing::Color::fromQColor(Qt::blue), clear = drawing::Color::fromQColor(QColor(0, 0, 255, 102));
    const drawing::Fill fills[] = { drawing::Fill(clear), drawing::Fill(blue), drawing::Fill::No, drawing::Fill::No };
    zbase::tv_stdptr<IKShapeRange> range;
    tree->CreateShapeRange(range.put());
    QList<AbstractShape *> parts;
    for (const drawing::Fill &fill : fills) {
        // The parts stand side by side, at 1000, 2000, 3000 and 4000; the size is taken before the
        // new part is appended.
        parts.append(view->document.add(drawing::ShapeRect, { 1000 + 1000. * parts.size(), 3000, 500, 500 }));
        parts.last()->setFill(fill);
        range->AddShape(parts.last(), -1, 0);
    }
    // Parts 2 and 3 both have no fill. The text frame is what makes part 2 a name that must stay
    // without one, while part 3 is a frame that gets filled.
    parts[2]->makeTextFrame();
    drawing::Outline frame;
    frame.setFill(drawing::Fill(blue));
    parts[3]->setOutline(frame);
    zbase::tv_stdptr<IKShapeGroupOp> grouping;
    view->document.control->getShapeOp()->GetGroupOp(grouping.put());
    zbase::tv_stdptr<IKShape> group;
    ASSERT_EQ(S_OK, grouping->Group(range.get(), group.put(), nullptr, nullptr));
    // Hits part 1, which covers 2000 to 2500 across, yet what gets selected is the whole group.
    view->document.click(2100, 3100);
    ASSERT_EQ(1, view->document.selected().size());
    ASSERT_TRUE(view->document.selected().first()->isGroupShape());

    const auto fill = make<KxVynFillColorCommand>("FillColor");
    fill->dataSource()->clickIndex(swatch(fill.get(), "#ff0000"));
    // Part 0 keeps its 0.4, and the empty frame becomes opaque. Part 2 is missing because it must
    // get no colour at all.
    const std::pair<int, double> opacities[] = { { 0, 0.4 }, { 1, 1 }, { 3, 1 } };
    for (const auto &[part, opacity] : opacities) {
        const drawing::Fill now = shownFill(parts[part]);
        EXPECT_EQ(0xFF0000u, now.color().getRgb() & 0xFFFFFF) << part;
        EXPECT_NEAR(opacity, now.color().opacity(), 0.01) << part;
    }
    EXPECT_EQ(drawing::FillNone, shownFill(parts[2]).type()) << "no box behind the name";
    const auto line = make<KxVynLineColorCommand>("LineColor");
    line->dataSource()->clickIndex(swatch(line.get(), "#ff0000"));
    EXPECT_EQ(0xFF0000u, parts[0]->outline().fill().color().getRgb());
    EXPECT_EQ(drawing::FillNone, parts[2]->outline().fill().type()) << "no frame around the name";

    // One fill over the whole isn't for the name either, nor is a ready-made style.
    prepareTestAnswers({ QVariant::fromValue(QColor("#00ff00")) });
    make<KxVynMoreColorCommand>("FillColor")->trigger();
    EXPECT_EQ(0x00FF00u, shownFill(parts[0]).color().getRgb() & 0xFFFFFF);
    EXPECT_EQ(drawing::FillNone, shownFill(parts[2]).type());
    zbase::tv_stdptr<IKShapeRange> whole;
    // The range holds just the group, so the change below has to find its way to the members by
    // itself.
    tree->CreateShapeRange(whole.put());
    whole->AddShape(group.get(), -1, 0);
    // This outline replaces the red one and brings the arrow end that has to survive the empty
    // style.
    drawing::Outline arrow;
    arrow.setTailEnd(drawing::EndTriangle);
    parts[0]->setOutline(arrow);
    changeAll(*formatTargetOf(whole.get()), FormatReach::Members, [](FormatItem &item) { return item.setStyle(drawing::ShapeStyle()); });
    EXPECT_TRUE(parts[0]->fill().isNull());
    EXPECT_EQ(drawing::EndTriangle, parts[0]->outlineProp().tailEndType()) << "it says where a line leads";
    // A fill that isn't null is still the part's own "no fill", so the style passed the name by.
    EXPECT_FALSE(parts[2]->fill().isNull());
}

TEST_F(HomeCommandsTest, sizesArePointsOnTheRibbonAndTwentiethsInTheCore)
{
    const auto size = make<KxVynFontSizeCommand>("FontSize");
    // The core answers in twentieths of a point: 210 / 20 is 10.5.
    window->target.answers.insert(stateCode(StateValue, CmdFontSize), 210);
    size->update();
    EXPECT_EQ("10.5", size->selectedText());
    // Typing the present size runs nothing, nor does text that isn't a number. 12.75 * 20 is 255
    // and 24 * 20 is 480. "large" gives 210 again although 12.75 ran before it, because the core's
    // answer hasn't changed.
    const struct {
        const char *typed;
        bool runs;
        int size;
    } cases[] = { { "10.5", false, 210 }, { "12.75", true, 255 }, { "large", false, 210 }, { "24", true, 480 } };
    for (const auto &c : cases) {
        window->target.run.clear();
        size->comboBoxTriggered(c.typed);
        QCoreApplication::processEvents();
        EXPECT_EQ(c.runs, !window->target.run.empty()) << c.typed;
        EXPECT_EQ(c.size, argument(*size, StateValue)) << c.typed;
    }
    // What the core doesn't take doesn't stay in the box.
    const std::unique_ptr<QWidget> widget(size->createPocketWidget(nullptr));
    auto *box = qobject_cast<QComboBox *>(widget.get());
    box->lineEdit()->setText("0");
    Q_EMIT box->lineEdit()->returnPressed();
    size->update();
    EXPECT_EQ("10.5", box->currentText());
    // A size that the list has, too, is one step to undo.
    QCoreApplication::processEvents();
    // Cleared after the pending events, so that nothing from the steps above is counted below.
    window->target.run.clear();
    // The text is selected so that the 2 replaces "10.5" instead of being added to it.
    box->lineEdit()->selectAll();
    for (const auto &key : { std::pair(Qt::Key_2, "2"), std::pair(Qt::Key_4, "4"), std::pair(Qt::Key_Return, "\r") }) {
        QKeyEvent press(QEvent::KeyPress, key.first, {}, key.second);
        QCoreApplication::sendEvent(box, &press);
    }
    QCoreApplication::processEvents();
    // Return in the line edit and the matching entry of the list could each run the command;
    // exactly one run is allowed.
    EXPECT_EQ(std::vector<uint32_t> { CmdFontSize }, window->target.run);
    // Sizes that differ leave the box empty instead of showing one of them.
    window->target.answers.insert(stateCode(StateValue, CmdFontSize), MixedValue);
    size->update();
    EXPECT_EQ("", size->selectedText());
}

TEST_F(HomeCommandsTest, bulletsTellSignAndFont)
{
    const auto bullets = make<KxVynBulletsNumberingGalleryCommand>("Bullets");
    // The face now counts as pressed, so the trigger means taking the bullets away.
    bullets->setCheckedHint(true);
    bullets->trigger();
    EXPECT_EQ(0, argument(*bullets, StateChecked)) << "the face takes them away";
    const std::unique_ptr<QWidget> list(bullets->createExtendedWidget(nullptr));
    bullets->dataSource()->clickIndex(3);
    EXPECT_EQ(1, argument(*bullets, StateChecked));
    // In an ordinary font 0xA7 is a section sign, so the code says little without the font that
    // StateText hands over.
    EXPECT_EQ(0xA7, argument(*bullets, StateValue));
    const auto font = reinterpret_cast<BSTR>(argument(*bullets, StateText));
    EXPECT_EQ("Wingdings", QString::fromUtf16(font));
    // The caller owns the string; it is freed after QString has made its copy.
    SysFreeString(font);
    // The first item means no bullets, hence unchecked again.
    bullets->dataSource()->clickIndex(0);
    EXPECT_EQ(0, argument(*bullets, StateChecked));
}

TEST_F(HomeCommandsTest, toolTabsFollowTheSelection)
{
    KxVynShapeToolContext shapes(window.get(), nullptr);
    KxVynTableToolContext tables(window.get(), nullptr);
    KxVynDesignContext design(window.get(), nullptr);
    KxVynNotesMasterContext notes(window.get(), nullptr);
    EXPECT_TRUE(shapes.isCoreVisible());
    EXPECT_FALSE(tables.isCoreVisible());
    EXPECT_TRUE(design.isCoreVisible()) << "also without a document";
    EXPECT_FALSE(notes.isCoreVisible());
    // A click beside the shape drops the selection, and the tab for shapes goes with it.
    view->document.click(9000, 9000);
    EXPECT_FALSE(shapes.isCoreVisible());
}

TEST(ColorNames, onlyOpaqueKnownColorsHaveOne)
{
    EXPECT_EQ("Baby Blue", colorName(qRgb(187, 224, 227)));
    // qRgb sets full opacity, so this is the one case here with an alpha below 255.
    EXPECT_EQ("", colorName(qRgba(0, 255, 0, 128)));
    EXPECT_EQ("", colorName(qRgb(1, 2, 3)));
}
