/*
 * Runs the text commands on selected shapes and checks them through the text itself, the state of
 * the buttons and undo. The fixture has three shapes that react differently: one with words, one
 * that has no text frame yet and a connector that takes no text. A test selects some of them, runs
 * a command handle and reads the result back from the button, the text stream or the text frame.
 * The last two tests cover work on many texts: alike ones that are read once, and the breaks
 * between changes.
 */
#include "core/edit/shape_text_commands.h"

#include "core/base/strings.h"
#include "core/drawing/group_shape.h"
#include "core/edit/pane_for_tests.h"
#include "core/edit/shape_commands.h"
#include "core/layer/command_ids.h"
#include "core/store/long_change.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/unchanged_texts.h"

#include <gtest/gtest.h>

using namespace drawing;

namespace {

struct ShapeText : testing::Test, EditedDocument {
    AbstractShape *full = add(ShapeRect, { 1000, 1000, 2000, 1000 });
    AbstractShape *empty = add(ShapeEllipse, { 4000, 2000, 1000, 1000 });
    AbstractShape *line = add(ShapeStraightConnector1, { 8000, 3000, 1000, 3000 });
    KDgTxCmds_ShapeTree commands;

    ShapeText()
    {
        // As a connector the line gets no text frame, even when a format is set for all selected
        // shapes.
        line->setConnector(true);
        write(full, u"words");
        commands.RegisterTo(control);
    }
    void write(AbstractShape *shape, const WCHAR *text)
    {
        shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, text, toQString(text).size(), nullptr, 0);
    }
    void select(const QList<AbstractShape *> &chosen)
    {
        control->shapeSelection()->clearSelection();
        for (AbstractShape *shape : chosen)
            control->shapeSelection()->selectModel(shape, AddToSelection);
    }
    static int bold(AbstractShape *shape, int pos = 0)
    {
        AbstractTextStream *stream = shape->textFrame()->ensureTextStream();
        zbase::tv_stdptr<KTextFontBase> font;
        stream->GetCurTextFont(stream->LocateSpanGCP(pos), font.put(), nullptr);
        return int(font->GetPropA(Chp::Bold, nullptr));
    }
};

}

TEST_F(ShapeText, ofAllSelectedShapesIsFormattedInOneStep)
{
    ICommandHandle *font = commands.GetCmdBasicFont();
    select({ line });
    EXPECT_FALSE(state(font, CmdBold, StateEnabled));
    // The connector alone leaves the button off; next to shapes that take text it is passed over.
    select({ full, empty, line });
    EXPECT_TRUE(state(font, CmdBold, StateEnabled));
    EXPECT_FALSE(empty->hasTextFrame()) << "to ask changes nothing";

    EXPECT_EQ(S_OK, run(font, CmdBold));
    EXPECT_TRUE(bold(full));
    EXPECT_TRUE(state(font, CmdBold, StateChecked));
    // What is written later takes the format.
    write(empty, u"later");
    // The format was set while this shape had no words, so it must have been kept for the text to
    // come.
    EXPECT_TRUE(bold(empty));
    EXPECT_FALSE(line->hasTextFrame());
    document->tool->Undo(0, 1);
    EXPECT_FALSE(bold(full));
}

TEST_F(ShapeText, directionIsAlsoACommandOfTheActiveDrawing)
{
    // ToLeft is the next number after CmdL2RTextDirection, so the test counts on the two commands
    // having consecutive ids.
    enum { ToRight = CmdL2RTextDirection, ToLeft };
    ICommandHandle *command = getCmdTextDirectionHorizontal();
    // Nothing is selected yet. This handler isn't one of those in commands; it finds the active
    // drawing by itself.
    EXPECT_FALSE(state(command, ToLeft, StateEnabled));
    select({ full });
    EXPECT_TRUE(state(command, ToRight, StateChecked));
    EXPECT_EQ(S_OK, run(command, ToLeft));
    EXPECT_TRUE(state(command, ToLeft, StateChecked));
    EXPECT_FALSE(state(command, ToRight, StateChecked));
}

TEST_F(ShapeText, textsOfSeveralShapesTurnTheSameWay)
{
    enum { Horizontal = 1, Vertical = 4 };
    ICommandHandle *direction = commands.GetCmdTextDirection();
    const auto now = [](AbstractShape *shape) {
        int value = 0;
        static_cast<IKTextFrame *>(shape->textFrame())->GetOrientation(&value);
        return value;
    };
    write(empty, u"others");
    select({ full });
    EXPECT_EQ(S_OK, run(direction, CmdTextDirection));
    EXPECT_EQ(Vertical, now(full));
    select({ full, empty });
    // The shapes start out different, full vertical and empty horizontal. One run makes both
    // vertical and the next both horizontal; if each turned by itself, they would only swap.
    for (const int expected : { Vertical, Horizontal }) {
        EXPECT_EQ(S_OK, run(direction, CmdTextDirection));
        EXPECT_EQ(expected, now(full));
        EXPECT_EQ(expected, now(empty));
    }
}

TEST_F(ShapeText, clearingTakesLooksAwayAndKeepsTheLanguage)
{
    select({ full });
    ICommandHandle *font = commands.GetCmdBasicFont();
    run(font, CmdBold);
    run(font, CmdStrikeThrough);
    // Set beside the looks, so that clearing has something in the same text to leave alone.
    commands.setCharacters(u"language", [](IKTextFont *format) { return format->SetPropA(Chp::Language, 1031, 0); });
    EXPECT_EQ(S_OK, run(font, CmdClearFormats));
    EXPECT_FALSE(state(font, CmdBold, StateChecked));
    EXPECT_FALSE(state(font, CmdStrikeThrough, StateChecked));
    AbstractTextStream *stream = full->textFrame()->ensureTextStream();
    zbase::tv_stdptr<KTextFontBase> left;
    stream->GetCurTextFont(stream->LocateSpanGCP(0), left.put(), nullptr);
    EXPECT_EQ(1031, int(left->GetPropA(Chp::Language, nullptr)));
}

TEST_F(ShapeText, selectingAllIsLeftToOthersWhileNoTextIsOpen)
{
    for (const auto &chosen : { QList<AbstractShape *>(), QList<AbstractShape *> { full } }) {
        select(chosen);
        ICommandItem item;
        EXPECT_EQ(NotHandled, commands.GetCmdSelectAll()->Get(CmdSelectAll, nullptr, nullptr, &item));
        EXPECT_EQ(NotHandled, run(commands.GetCmdSelectAll(), CmdSelectAll));
    }
}

TEST_F(ShapeText, buttonsThatReadAlikeTextsOnceTellTheSame)
{
    QList<AbstractShape *> shapes { full };
    for (int i = 0; i < 6; ++i) {
        shapes.append(add(ShapeRect, { 1000.0 * i, 5000, 900, 500 }));
        write(shapes.last(), i % 2 ? u"other" : u"words");
    }
    const std::pair<KDgTxCmd *, ULONG> buttons[] = { { commands.GetCmdBasicFont(), CmdBold }, { commands.GetCmdAlignment(), CmdFormatAlignRight },
        { commands.GetCmdTextDirection(), CmdTextDirection }, { commands.GetCmdBasicFont(), CmdFontSize } };
    const auto answers = [&] {
        QStringList all;
        for (const auto &[button, id] : buttons) {
            for (const uint32_t kind : { StateChecked, StateValue })
                all += QString::number(state(button, id, kind));
        }
        return all.join(QLatin1Char(' '));
    };
    // Each time another one becomes different, and the last time all alike.
    for (int i = 0; i <= 4; ++i) {
        // Rounds 0 to 2 change one shape each: bold for shapes[1], right alignment for shapes[2],
        // direction for shapes[3]. Rounds 3 and 4 run bold and alignment on all seven.
        const auto &[button, id] = buttons[i % 3];
        select(i < 3 ? QList<AbstractShape *> { shapes[i + 1] } : shapes);
        EXPECT_EQ(S_OK, run(button, id));
        select(shapes);
        const QString expected = answers();
        // While this lives, selectedTexts(false) takes one of each kind of alike texts, so the
        // same questions are answered from fewer pieces than the seven shapes. The expected
        // answers have to be read before it.
        const UnchangedTexts unchanged;
        EXPECT_EQ(expected, answers()) << i;
        EXPECT_GT(size_t(shapes.size()), control->selectedTexts(false).pieces().size());
    }
}

TEST_F(ShapeText, commandsForManyTextsCanBeStoppedBetweenAnyTwo)
{
    write(empty, u"words");
    select({ full, empty });
    const std::pair<KDgTxCmd *, ULONG> buttons[] = { { commands.GetCmdBasicFont(), CmdBold }, { commands.GetCmdAlignment(), CmdFormatAlignRight },
        { commands.GetCmdTextDirection(), CmdTextDirection } };
    for (const auto &[button, id] : buttons) {
        int breaks = 0;
        // ++breaks is at least 1, so the callback returns true each time, and the command runs to
        // its end. Two texts with two breaks each make 4.
        const ChangeBreaks count([&breaks] { return ++breaks > 0; });
        EXPECT_EQ(S_OK, run(button, id)) << id;
        EXPECT_EQ(4, breaks) << id << ": before each is changed, and before each is fitted";
    }
}
