/*
 * Drives the format pane, single field widgets and the list of shapes as a user would, then reads
 * the shapes themselves to see what arrived. The pane tests share a fixture with a red rectangle
 * and a green ellipse in one range; a change made through a control must show in them, and a
 * change made on them must be brought to the pane with taskpaneUpdate or onUpdateDataRequest
 * before its controls are asked. The tests of the shape list go through a command that reads a
 * tree directly, so they need no selection. Two tests use no fixture because they look at one
 * widget alone, and one builds a large document of its own to measure time.
 */
#include "core/app/gallery/color_combo.h"
#include "core/app/gallery/gallery_combo.h"
#include "core/app/gallery/gallery_model.h"
#include "core/app/taskpane/format_boxes.h"
#include "core/app/taskpane/format_fields.h"
#include "core/app/taskpane/format_fill.h"
#include "core/app/taskpane/select_shape.h"
#include "core/app/widgets/format_controls.h"
#include "core/app/widgets/spin_box.h"
#include "core/app/widgets/unit_edit.h"
#include "core/app/window_for_tests.h"
#include "core/base/working_time_for_tests.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shown_document_for_tests.h"
#include "core/drawing/textures.h"
#include "core/edit/grouping.h"

#include <QButtonGroup>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QToolButton>

#include <gtest/gtest.h>

using namespace drawing;

namespace {

struct Option : KxFormatOption {
    using KxFormatOption::KxFormatOption;
    FormatOptionType type() const override { return FormatOptionShape; }
    const char *rawText() const override { return "Shape"; }
};

// Pane and factory in one, so that the pane asks itself for its groups. The factory base is
// constructed after KxFormattingTp, whose constructor may therefore keep the pointer but not call
// through it.
struct Pane : KxFormattingTp, IFormatFactory {
    Pane()
        : KxFormattingTp(nullptr, nullptr, this)
    {
    }
    // The kind asked for is ignored: whatever is wanted, the page made says it is
    // FormatOptionShape.
    KxFormatOption *_createOption(FormatOptionType) override { return new Option(this); }
    bool _updateUi() override
    {
        // The page and its tab are put in once, before the base class chooses what to show.
        // Without the check each update would add the same page again.
        if (options().isEmpty()) {
            KxFormatOption *option = _getOption(FormatOptionShape);
            option->addProperty(option->getProperty(FormatPropertyFillLine));
            _addOption(option);
        }
        return KxFormattingTp::_updateUi();
    }
    void addGroups(KxFormattingTp *pane, KxFormatProperty *property) override { property->addFillLine(pane); }
};

// Members go in reverse order: the pane first, then the range, the document last. The two shape
// pointers hold no reference, so document has to outlive whatever uses them.
struct FormatPaneTest : testing::Test {
    ObjectRef<TestDocument> document = ObjectRef<TestDocument>::adopt(new TestDocument);
    AbstractShape *first = document->add(ShapeRect, { 0, 0, 1000000, 500000 });
    AbstractShape *second = document->add(ShapeEllipse, { 0, 0, 1000000, 500000 });
    zbase::tv_stdptr<IKShapeRange> range;
    Pane pane;

    FormatPaneTest()
    {
        range.attach(zbase::KComObject<ShapeRange>::create());
        range->AddShape(first, -1, 0);
        range->AddShape(second, -1, 0);
        first->setFill(Fill(Color::fromRgb(0xFF0000)));
        second->setFill(Fill(Color::fromRgb(0x00FF00)));
        // isVisible is true only when the parents are shown too, and contents are made when their
        // group opens, so the pane must really be on show.
        pane.resize(320, 900);
        pane.show();
    }
};

}

TEST(FormatPercent, nothingCanBeTypedWhereValuesDiffer)
{
    KFormatPercent percent(0, 100);
    // Lies outside the range of 0 to 100, so a value that was reported can be told from none at
    // all.
    int edited = -1;
    QObject::connect(&percent, &KFormatPercent::valueEdited, [&](int value) { edited = value; });
    percent.setMixed();
    auto *number = percent.findChild<KDoubleSpinBoxBase *>();
    // Zero is the hard case: a field that compared it with a 0 kept behind the blank would see no
    // change, and edited would stay -1.
    for (const auto &[key, text] : { std::pair { Qt::Key_0, "0" }, std::pair { Qt::Key_Return, "" } }) {
        QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier, QLatin1String(text));
        QCoreApplication::sendEvent(number, &press);
    }
    EXPECT_EQ(0, edited);
    EXPECT_EQ(QStringLiteral("0%"), number->text());
}

TEST(FormatTabBar, whatWasChosenComesBackWithItsItem)
{
    KFormatTabBar tabs(KFormatTabBar::Texts);
    for (const char *text : { "Shape", "Text", "Background" })
        tabs.addItem({}, QLatin1String(text));
    tabs.setItemVisible(2, false);
    tabs.setSelectedItem(1);
    // Items change one at a time, so for { 2 } there is a moment with none visible, after 0 and 1
    // were hidden and before 2 appears. The bar has to get through that without forgetting that 1
    // was chosen.
    const auto showOnly = [&tabs](std::initializer_list<int> wanted) {
        for (int i = 0; i < tabs.count(); ++i)
            tabs.setItemVisible(i, std::find(wanted.begin(), wanted.end(), i) != wanted.end());
        return tabs.selectedItem();
    };
    EXPECT_EQ(2, showOnly({ 2 }));
    EXPECT_EQ(0, showOnly({ 0 }));
    EXPECT_EQ(1, showOnly({ 0, 1 }));
}

TEST_F(FormatPaneTest, fillChangesReachAllShapesAndKeepWhatTheyDoNotName)
{
    pane.taskpaneUpdate(nullptr, range.get());
    auto *fill = pane.findChild<KxFormatGroupContent_Fill *>();
    ASSERT_TRUE(fill && fill->isVisible());
    const auto *types = fill->findChild<QButtonGroup *>();
    EXPECT_EQ(KxFormatGroupContent_Fill::SolidFill, types->checkedId());

    auto *color = fill->findChild<KColorCombobox *>();
    color->setCurrentColor(KThemeColorItem(QColor(Qt::red)), true);
    // The first shape was red from the start, so only the second can show that the colour went to
    // the whole range.
    EXPECT_EQ(0xFF0000u, second->fill().color().getRgb()) << "also that of the first";
    second->setFill(Fill(Color::fromRgb(0x00FF00)));
    pane.taskpaneUpdate(nullptr, range.get());
    // A transparency of 40 percent is an opacity of 1 - 0.4 = 0.6. The colours differ at this
    // point, so writing one whole fill to both shapes would lose the green.
    fill->sbSolidTransparencyValueChanged(40);
    EXPECT_EQ(0xFF0000u, first->fill().color().getRgb()) << "each keeps its colour";
    EXPECT_EQ(0x00FF00u, second->fill().color().getRgb());
    EXPECT_NEAR(0.6, second->fill().color().opacity(), 1e-6);

    fill->cbFillTypeCurrentIndexChanged(KxFormatGroupContent_Fill::GradientFill);
    EXPECT_EQ(FillGradient, second->fill().type());
    EXPECT_GE(second->fill().stops().size(), 2);
    // Only the second loses its fill while the first keeps its gradient, which is what makes the
    // type mixed after the update.
    second->setFill(Fill::No);
    pane.taskpaneUpdate(nullptr, range.get());
    EXPECT_EQ(KxFormatGroupContent_Fill::MixedFill, types->checkedId());

    fill->cbFillTypeCurrentIndexChanged(KxFormatGroupContent_Fill::PictureFill);
    EXPECT_EQ(FillGradient, first->fill().type()) << "nothing changes before a picture was chosen";
    fill->cbFillTypeCurrentIndexChanged(KxFormatGroupContent_Fill::BackgroundFill);
    EXPECT_TRUE(first->isBackgroundFillUsed());
    // The use of the background is kept apart from the type of fill, so choosing no fill has to
    // reset both.
    fill->cbFillTypeCurrentIndexChanged(KxFormatGroupContent_Fill::NoFill);
    EXPECT_FALSE(first->isBackgroundFillUsed());
    EXPECT_EQ(FillNone, first->fill().type());
}

TEST_F(FormatPaneTest, presetsTakeEachOthersPlaceAndLeaveOtherEffects)
{
    pane.taskpaneUpdate(nullptr, range.get());
    GlowEffect glow;
    glow.radius = 63500;
    EffectList effects;
    effects.setGlow(glow);
    first->setEffects(effects);
    // It has a parent but lives on the stack. That works because locals go before the fixture's
    // pane, so the content has left its parent by the time the parent deletes its children.
    KxFormatGroupContent content(&pane, pane.options().first()->properties().first());
    KxShadowCombobox shadows(false, &content);
    // Positions in the list of presets. Adding or moving a preset ahead of them shifts these
    // numbers.
    const int outer = 3, inner = 13, none = 1;
    shadows.model()->clickIndex(outer);
    EXPECT_TRUE(first->effects().hasOuterShadow() && second->effects().hasOuterShadow());
    EXPECT_TRUE(first->effects().hasGlow());
    // One preset has to do two things: set the inner shadow and take the outer one away, with the
    // glow of the first shape untouched.
    shadows.model()->clickIndex(inner);
    EXPECT_TRUE(first->effects().hasInnerShadow());
    EXPECT_FALSE(first->effects().hasOuterShadow());
    shadows.model()->clickIndex(none);
    EXPECT_FALSE(first->effects().hasInnerShadow());
    EXPECT_TRUE(first->effects().hasGlow());
}

TEST_F(FormatPaneTest, everyFieldReadsBackWhatItWrote)
{
    // All lists of fields, run over a shape of each kind: what is shown and confirmed unchanged must change nothing.
    const GUID groups[] = { FormatContent::Line, FormatContent::Shadow, FormatContent::Reflection, FormatContent::Glow, FormatContent::SoftEdges,
        FormatContent::Format3D, FormatContent::Rotation3D, FormatContent::TextBox, FormatContent::AltText, FormatContent::Size };
    second->makeTextFrame();
    zbase::tv_stdptr<IKShapeRange> one;
    one.attach(zbase::KComObject<ShapeRange>::create());
    one->AddShape(second, -1, 0);
    const auto check = [](const KFormatField &field, FormatItem &item) {
        // Fields without a setter can't be written, and a percentage that reads as invalid has
        // nothing to apply to on this shape. Both are passed over.
        if (!field.set || (field.kind == KFormatField::Percent && !field.get(item).isValid()))
            return;
        const QVariant value = field.kind == KFormatField::Color ? QVariant::fromValue(Color::fromRgb(0x123456))
            : field.kind == KFormatField::Text || field.kind == KFormatField::Paragraph ? QVariant("Words")
            : field.kind == KFormatField::Check                                          ? QVariant(true)
            : field.kind == KFormatField::Choice                                         ? QVariant(1)
            : field.kind == KFormatField::Percent                                        ? QVariant(0.5)
            : field.kind == KFormatField::Length                                         ? QVariant(720000.0)
            : field.kind == KFormatField::Points                                         ? QVariant(25400.0)
                                                                                         : QVariant(2.0);
        field.set(item, value);
        const QVariant back = field.get(item);
        // Colours are compared by number because QVariant turns a type it can't convert into an
        // empty string, and two empty strings would match whatever was read.
        if (field.kind == KFormatField::Color)
            EXPECT_EQ(0x123456u, back.value<Color>().getRgb()) << field.label;
        else
            EXPECT_EQ(value.toString(), back.toString()) << field.label;
    };
    for (const GUID &group : groups) {
        // The casts below are unchecked, so each id in the list must be one for which
        // createFormatFields makes a KFormatFieldsContent.
        std::unique_ptr<KxFormatGroupContent> content(createFormatFields(&pane, group));
        ASSERT_NE(nullptr, content);
        // Texts of the outline lie in no shape.
        struct Loose final : FormatItem {
            AbstractShape *host() override { return nullptr; }
        } loose;
        // The answers are dropped: what counts is that applies can be asked about an item whose
        // host is null.
        for (const KFormatField &field : static_cast<KFormatFieldsContent *>(content.get())->fields()) {
            if (field.applies)
                field.applies(loose);
        }
        for (const KFormatField &field : static_cast<KFormatFieldsContent *>(content.get())->fields())
            changeAll(*formatTargetOfFrames(one.get()), field.reach, [&](FormatItem &item) { check(field, item); });
    }
}

TEST_F(FormatPaneTest, sizesThatDifferAreNotThoseOfTheFirstShape)
{
    pane.taskpaneUpdate(nullptr, range.get());
    const std::unique_ptr<KxFormatGroupContent> content(createFormatFields(&pane, FormatContent::Size));
    content->initUi();
    content->show();
    // The first shape is 1e6 wide, so the sizes agree in the first round. In the second only the
    // widths differ; both heights stay 500000.
    for (const double width : { 1e6, 2e6 }) {
        second->setExtents({ width, 500000 });
        content->onUpdateDataRequest();
        const auto isEmpty = [](const KUnitCtrl *field) { return field->cleanText(); };
        const QList<KUnitCtrl *> fields = content->findChildren<KUnitCtrl *>();
        EXPECT_EQ(width == 1e6 ? 0 : 1, std::count_if(fields.begin(), fields.end(), isEmpty));
    }
}

TEST_F(FormatPaneTest, whatCantBeReadMakesRoomForWhatStillHolds)
{
    pane.taskpaneUpdate(nullptr, range.get());
    // The setter drops what it gets and the getter says "Auto" whatever happens, so that is the
    // only text the field can rightly return to.
    KFormatFieldsContent content(&pane, "Step", { { "Minimum", KFormatField::Text, [](FormatItem &) { return QVariant("Auto"); }, [](FormatItem &, const QVariant &) {}, 0, 0, {} } });
    content.initUi();
    content.show();
    auto *field = content.findChild<QLineEdit *>();
    field->setText("no number");
    // QLineEdit clears this flag in setText, so it must be set afterwards for the text to count as
    // typed.
    field->setModified(true);
    Q_EMIT field->editingFinished();
    EXPECT_EQ("Auto", field->text().toStdString());
}

TEST_F(FormatPaneTest, aLockedRatioStaysWhateverSideIsTyped)
{
    const std::unique_ptr<KxFormatGroupContent> content(createFormatFields(&pane, FormatContent::Size));
    const std::vector<KFormatField> &fields = static_cast<KFormatFieldsContent *>(content.get())->fields();
    // The cases run on the same shape, each from the size the last one left. Field 1 is the width
    // and field 0 the height: from 1e6 by 5e5, a locked width of 2e6 gives a height of 1e6; a
    // locked height of 5e5 brings the width back to 1e6; an unlocked width of 3e6 leaves the
    // height at 5e5.
    const struct {
        size_t field;
        bool isLocked;
        double typed;
        QSizeF size;
    } cases[] = { { 1, true, 2e6, { 2e6, 1e6 } }, { 0, true, 5e5, { 1e6, 5e5 } }, { 1, false, 3e6, { 3e6, 5e5 } } };
    zbase::tv_stdptr<IKShapeRange> one;
    one.attach(zbase::KComObject<ShapeRange>::create());
    one->AddShape(first, -1, 0);
    for (const auto &c : cases) {
        Shape_Imp::_put_LockAspectRatio(first, c.isLocked ? -1 : 0);
        // The comma makes the edit return true whatever the setter gives back.
        formatTargetOfFrames(one.get())->change(fields[c.field].reach, [&](FormatItem &item) { return fields[c.field].set(item, c.typed), true; });
        EXPECT_EQ(c.size, first->extents()) << fields[c.field].label << c.isLocked;
    }
}

namespace {
class ShapeList : public KxTpSelectShapeCommand {
public:
    // Followed without a check, so it must be set before the list is first asked for.
    ShapeTree *tree = nullptr;
    const AbstractShape *unlisted = nullptr;
    using KxTpSelectShapeCommand::KxTpSelectShapeCommand;
    void initShapeIdList(QList<int> &ids) override
    {
        // Numbers from an earlier list must not lead to its shapes any more. The ids are only
        // appended to, so the caller passes an empty list.
        m_shapes.clear();
        add(tree, ids);
    }

private:
    void add(const GroupShape *shapes, QList<int> &ids)
    {
        // Later children lie in front, so counting down puts the frontmost first. A group comes
        // before its members, which follow it in the same order.
        for (int i = shapes->childCount() - 1; i >= 0; --i) {
            AbstractShape *shape = shapes->childAt(i);
            // Leaves out the members too if it is a group, as the step into groups comes later.
            // The shape stays in the tree and still takes a place in the stacking.
            if (shape == unlisted)
                continue;
            ids.append(int(shape->id()));
            m_shapes.insert(int(shape->id()), { int(shape->id()), zbase::tv_stdptr<IUnknown>(static_cast<IKShape *>(shape)) });
            if (const auto *group = dynamic_cast<const GroupShape *>(shape))
                add(group, ids);
        }
    }
};
}

TEST_F(FormatPaneTest, theListOfShapesChangesTheSlide)
{
    ShapeList command(&pane, &pane);
    command.tree = document->tree;
    QList<int> ids;
    command.initShapeIdList(ids);
    ASSERT_EQ((QList<int> { int(second->id()), int(first->id()) }), ids) << "the front shape comes first";
    command.rename(ids[0], "Sun");
    command.put_Visible(ids[0], oldapi::ZavTriState(0));
    EXPECT_EQ("Sun", second->getName());
    EXPECT_TRUE(second->isHidden());
    // A number that no listed shape has must simply do nothing.
    command.rename(12345, "Nobody");
    // With -1 there is no shape to go behind, so the rear one comes to the front: first, second
    // becomes second, first.
    command.moveBehind(ids[1], -1);
    EXPECT_EQ(first, document->tree->getChild(1)) << "in front of all";
    command.moveBehind(ids[0], ids[1]);
    EXPECT_EQ(second, document->tree->getChild(0)) << "it was there already";
}

// A click on the eye of one ended the program.
TEST_F(FormatPaneTest, shapesThatWentWithTheirGroupStayAsTheyWere)
{
    const ObjectRef<GroupShape> group(groupShapes(document->tree, { first, second })); // as the undo history keeps it
    ShapeList command(&pane, &pane);
    command.tree = document->tree;
    QList<int> ids;
    command.initShapeIdList(ids);
    ASSERT_EQ(3, ids.size());
    // The command isn't asked for a new list, so it still knows the numbers of shapes that have
    // left the tree. The reference above keeps them alive, and being alive must not be enough to
    // change them.
    document->tree->removeChild(group.get());
    command.put_Visible(ids[1], oldapi::ZavTriState(0));
    command.rename(ids[1], "Sun");
    EXPECT_FALSE(second->isHidden());
    EXPECT_NE("Sun", second->getName());
}

TEST_F(FormatPaneTest, arrowsMoveTheChosenShapePastTheNextThatIsListed)
{
    AbstractShape *third = document->add(ShapeRect, { 0, 0, 1000000, 500000 });
    ShapeList command(&pane, &pane);
    command.tree = document->tree;
    command.unlisted = second;
    KxTpSelectShape list(&command, nullptr);
    auto *rows = list.findChild<QListWidget *>();
    // With the second shape unlisted the rows are third, first, so row 1 is the first shape, at
    // the very back of the tree.
    rows->setCurrentRow(1);
    const QList<QToolButton *> arrows = list.findChildren<QToolButton *>(QString(), Qt::FindDirectChildrenOnly);
    ASSERT_EQ(2, arrows.size());
    // One step in the list is two in the tree: first, second, third becomes second, third, first.
    // Moving past the unlisted shape alone would change nothing that people can see.
    arrows[0]->click();
    EXPECT_EQ(first, document->tree->getChild(2)) << "in front of both others";
    EXPECT_EQ(0, rows->currentRow());
    EXPECT_FALSE(arrows[0]->isEnabled());
    arrows[1]->click();
    EXPECT_EQ(third, document->tree->getChild(2)) << "the same shape moved back";
}

// The wheel brings another slide, whose shapes have the same numbers.
TEST_F(FormatPaneTest, newNamesAreForTheShapeThatPeopleBeganWith)
{
    const ObjectRef<TestDocument> other = ObjectRef<TestDocument>::adopt(new TestDocument);
    const AbstractShape *stranger = other->add(ShapeRect, { 0, 0, 1000000, 500000 });
    ASSERT_EQ(first->id(), stranger->id());
    ShapeList command(&pane, &pane);
    command.tree = document->tree;
    KxTpSelectShape list(&command, nullptr);
    auto *rows = list.findChild<QListWidget *>();
    rows->setCurrentRow(1);
    // The editor has to stay open through the refresh below, since the test goes on typing in it.
    rows->editItem(rows->currentItem());
    auto *editor = rows->findChild<QLineEdit *>();
    ASSERT_TRUE(editor);
    command.tree = other->tree;
    list.refresh();
    editor->setText("Sun");
    // Stands for the end of typing. By now the row's number leads to the stranger, so the name has
    // to go to the shape remembered from when editing began.
    Q_EMIT rows->itemDelegate()->commitData(editor);
    EXPECT_EQ("Sun", first->getName());
    EXPECT_NE("Sun", stranger->getName());
}

// A list that seeks through its selection for each row takes half a minute.
TEST(SelectionPane, followsThousandsOfSelectedShapes)
{
    constexpr int Many = 5000;
    auto *document = new ShownDocument;
    auto *tree = adopt(static_cast<AbstractModel *>(document), new ShapeTree);
    for (int i = 0; i < Many; ++i)
        tree->createIndividualShape(ShapeRect);
    {
        // The inner block ends the list and its command before the document's view data is
        // destroyed.
        QObject host;
        ShapeList command(&host, &host);
        command.tree = tree;
        KxTpSelectShape list(&command, nullptr);
        // Starts at 1 to leave the rearmost shape out, which is the last row. With 4999 selected,
        // seeking through them for each of 5000 rows would take some 25 million steps.
        for (int i = 1; i < Many; ++i)
            tree->childAt(i)->getVisual(document->pane->getContext())->select(true);
        // Started after the selecting, so only the refresh is measured.
        const WorkingTime time;
        list.refresh();
        EXPECT_LT(time.milliseconds(), 2000);
        const auto *rows = list.findChild<QListWidget *>();
        EXPECT_EQ(Many - 1, rows->selectedItems().size());
        EXPECT_FALSE(rows->item(Many - 1)->isSelected()) << "the rearmost";
    }
    // Must come before decRef, as it still needs the document's pane and context.
    document->destroyDataOfView(document->pane->getContext());
    document->decRef();
}

TEST_F(FormatPaneTest, picturesOfTheDocumentAreTextures)
{
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::darkCyan);
    BlipAtomPtr picture;
    ASSERT_EQ(S_OK, pictureStoreOf(first)->createFromImage(BlipPng, image, picture.put()));
    pane.taskpaneUpdate(nullptr, range.get());
    // The box of textures is known only by its count, which matches as long as the document's
    // pictures haven't been fetched. Hence the count is taken before fetchItems, which adds one.
    for (KGalleryComboBox *box : pane.findChildren<KGalleryComboBox *>()) {
        if (!box->model() || box->model()->count() != TextureCount)
            continue;
        box->model()->fetchItems(); // as opening the list does
        ASSERT_EQ(TextureCount + 1, box->model()->count());
        // Elements count from 0, so the index TextureCount is the first one after the built-in
        // textures: the picture stored above.
        Q_EMIT box->indexClicked(box->model()->element(TextureCount));
        EXPECT_EQ(picture.get(), second->fill().blip().blipAtom());
        return;
    }
    FAIL() << "no list of textures";
}
