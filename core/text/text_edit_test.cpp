/*
 * Edits real text boxes through simulated key presses, characters and pointer events, then checks
 * the text, selection, formats, layout and undo steps that result. Editor builds a document, a
 * view and one shape with text; its helpers type(), key() and mouse() send input to a Pane, and
 * shown() prints the outcome with the selection in brackets. Most tests walk a table of cases and
 * build a new Editor for each, so that no text or undo step leaks from case to case. Editing has
 * to be entered first, by enter() or a pointer press, before keys reach the text. Other tests call
 * commands, font objects or autoFit() directly on the same fixture.
 */
#include "core/text/text_edit.h"

#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/command_ids.h"
#include "core/layer/scene_for_tests.h"
#include "core/paint/painter_ext.h"
#include "core/text/font_info.h"
#include "core/text/list_format.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/text_commands.h"
#include "core/text/text_format.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"

#include <QImage>
#include <QPainter>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace drawing;

namespace {

// Gives the page a fixed size of 14400 by 10800 twips, ten by seven and a half inches, so that
// places on it don't depend on any slide setup.
class PageVisual : public ShapeTreeVisual {
public:
    using ShapeTreeVisual::ShapeTreeVisual;
    QRectF rect() const override { return { 0, 0, 14400, 10800 }; }
    QRectF geometry() const override { return rect(); }
};

/// A pane in which one text box is edited with pointer and keys. Lengths are twips of the page.
class Editor {
public:
    // The root control that receives the input. It answers the editing code's questions about its
    // surroundings: which transaction tool records the changes, which caret to move and whether
    // editing is allowed at all.
    class Pane : public scene::RootControl {
    public:
        Pane(TestDocument *document, AbstractContext *context)
            : RootControl(document, context)
            , m_document(document)
        {
            // Two nested factories are needed to slip PageVisual in. This one makes the layer
            // control Drawing, Drawing hands out the factory Visuals, and Visuals replaces the
            // visual of the shape tree only; other models go to the base class and get their usual
            // visuals.
            struct Controls : ShapeTreeFactory {
                AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
                {
                    struct Drawing : DefaultLayerControl {
                        using DefaultLayerControl::DefaultLayerControl;
                        AbstractVisualFactory *getVisualFactory() override
                        {
                            struct Visuals : ShapeTreeFactory {
                                AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *view) override
                                {
                                    return model->getModelType() == ModelType::ShapeTree
                                        ? new PageVisual(view)
                                        : ShapeTreeFactory::createNormalVisual(model, view);
                                }
                            };
                            // Static because its address is returned and must stay valid after the
                            // call. It has no members of its own, so sharing it between layers
                            // mixes nothing.
                            static Visuals visuals;
                            return &visuals;
                        }
                    };
                    return new Drawing(layer, context);
                }
            };
            // The pane keeps only a pointer to this factory, so it has to outlive the constructor.
            static Controls controls;
            factory = &controls;
            _zav_CreateCaret(nullptr, m_caret.put());
        }
        IKTextTransactionTool *getTransactionTool() override
        {
            // The cast is unchecked: the document's tool has to be an object that implements
            // IKTextTransactionTool.
            return static_cast<IKTextTransactionTool *>(m_document->tool.get());
        }
        ICaret *getCaret() override { return m_caret.get(); }
        bool canEdit() override { return true; }

    private:
        TestDocument *m_document;
        zbase::tv_stdptr<ICaret> m_caret;
    };

    // Builds the view first, then the shape with its text. The default size of 6000 by 3000 twips
    // leaves room for the short texts of most tests; those about fitting pass a size of their own.
    explicit Editor(const QString &text, const QSizeF &size = { 6000, 3000 })
        : document(new TestDocument)
    {
        context = document->allotContext(document->allotSelDescriptor(), SlideView);
        pane = new Pane(document, context);
        document->addVisual(context, new scene::RootVisual(context));
        document->addControl(context, pane);
        // Spans the rest of the constructor, so shape, frame and first text are made inside one
        // step. Tests that count steps read steps() afterwards and compare with that number
        // instead of zero.
        TestStep step(*document);
        // Place and size are in twips, while the shape wants EMU, 635 to a twip: the left edge at
        // 2000 twips becomes 1270000.
        shape = document->add(ShapeRect, { Place * EmuPerTwip, size * EmuPerTwip });
        shape->setTextBox(true);
        frame = shape->makeTextFrame();
        AbstractTextStream *stream = frame->ensureTextStream();
        // The text goes straight into the stream without passing the typing code. What typing
        // decides by itself, such as direction or language, therefore isn't applied to it; tests
        // about these things use type().
        stream->InsertText(0, 0, wstr(text), text.size(), nullptr, 0);
    }
    // Gives back the reference that came with new. The other pointers are plain ones into the
    // document's world and mustn't be used after this.
    ~Editor() { document->decRef(); }

    std::string text() { return plainText().toStdString(); }
    // Leaves out the last character of the stream, which closes the last paragraph and is there
    // even in an empty text. A paragraph mark becomes '|', one character for one, so positions in
    // the string are positions in the stream.
    QString plainText() { return frame->textstream()->text(0, frame->textstream()->GetLength() - 1).replace('\r', '|'); }
    TextSelection *selection() { return static_cast<TextSelection *>(frame->getSelection(context->getSelDescriptor())); }
    /// The text with the selection in brackets, a caret as one.
    std::string shown()
    {
        // The closing bracket goes in first, because inserting the opening one would move the end
        // by one. With "one two" and the range 1 to 3 the string becomes "one] two" and then
        // "o[ne] two".
        QString all = plainText();
        const TxBeanGCPRange range = selection()->range();
        if (range.length)
            all.insert(range.end(), ']');
        return all.insert(range.start, '[').toStdString();
    }
    AbstractTextframeVisual *visual() { return static_cast<AbstractTextframeVisual *>(frame->getVisual(context)); }
    // Must run before a test sets a range of its own, since it places a caret at pos and would
    // overwrite that range. Tests that need a marked range call setTextRange() after it.
    void enter(int pos = 0)
    {
        visual()->enterTextEditState();
        selection()->setTextRange(pos, pos);
        selection()->setTextSelectionType(TxSelCaret);
    }
    // Sends one UTF-16 unit at a time, as a keyboard does, so a character outside the basic plane
    // arrives in two calls. Enter, Tab and Backspace are to be sent with key().
    void type(const QString &characters)
    {
        for (const QChar c : characters)
            pane->onWideChar(c.unicode());
    }
    // Hands on the pane's answer; NotHandled means that the text took no notice of the key.
    HRESULT key(ULONG key, ZAV_ShiftState shift = 0) { return pane->onKeyboard(KeyDown, key, shift); }
    /// The middle of a character's leading edge, on the page.
    QPointF at(int pos)
    {
        // The caret's box is in the coordinates of the laid out text. renderMatrix() takes it to
        // those of the visual and calcTransFromCurrent2View() to the page, where mouse() expects
        // its points; the order of the two maps matters. The layout is asked for afresh, so the
        // point is right also after an edit.
        const QRectF caret = visual()->viewHit()->upToDateCache()->caret(pos);
        return visual()->calcTransFromCurrent2View().map(visual()->renderMatrix().map(caret.center()));
    }
    void mouse(ZAV_MouseEvent event, const QPointF &point, ZAV_ShiftState shift = 0)
    {
        pane->onMouse(event, shift, point.x(), point.y());
    }
    // The count of steps that can be undone; tests compare it with an earlier count.
    int steps() { return document->tool->GetUndoCount(); }

    // The upper left corner of the shape on the page, in twips. It isn't zero, so a forgotten
    // transformation to the page would show in the pointer tests.
    static constexpr QPointF Place { 2000, 1000 };
    TestDocument *document;
    AbstractContext *context;
    Pane *pane;
    AbstractShape *shape;
    AbstractTextFrame *frame;
};

}

// A run of typed characters is one undo step, and a deletion or a move of the caret ends the run.
// Three steps come together here: "def" with the emoji, the Backspace, and the "x" typed after
// Home.
TEST(TextEditing, typingMakesOneStepForEachRun)
{
    Editor e("abc");
    const int before = e.steps();
    e.enter(3);
    e.type("def");
    e.type(QString::fromUtf8("\xF0\x9F\x98\x80")); // two units, one character
    EXPECT_EQ(before + 1, e.steps());
    EXPECT_EQ("abcdef\xF0\x9F\x98\x80[", e.shown());
    // One Backspace has to take both units of the pair; half of it would leave a broken character.
    e.key(KeyBackspace);
    EXPECT_EQ("abcdef[", e.shown());
    e.key(KeyHome);
    e.type("x");
    EXPECT_EQ(before + 3, e.steps());
    // The undone steps come back in reverse: first the "x" goes, then the emoji returns, then the
    // whole typed run goes at once.
    for (const char *text : { "abcdef", "abcdef\xF0\x9F\x98\x80", "abc" }) {
        e.document->tool->Undo(0, 1);
        EXPECT_EQ(text, e.text());
    }
    e.document->tool->Redo(0, 3);
    EXPECT_EQ("xabcdef", e.text());
    // After an undo typing begins a step of its own.
    e.document->tool->Undo(0, 1);
    // If "y" were added to an older step, the Undo after it would take away more than the "y" and
    // "abcdef" wouldn't be left.
    e.type("y");
    e.document->tool->Undo(0, 1);
    EXPECT_EQ("abcdef", e.text());
}

// Positions in "one two|three four": the first line is 0 to 6, its mark 7, the second line begins
// at 8 and the text ends at 18. A plain arrow on a marked range collapses it to the side the arrow
// points to, while Shift keeps the anchor and moves the other end.
TEST(TextEditing, keysMoveAndSelect)
{
    constexpr ULONG Left = KeyLeft, Right = KeyRight, Up = KeyUpArrow, Down = KeyDownArrow, Home = KeyHome, End = KeyEnd;
    const struct {
        int from;
        // Pressed one after the other in the same editor, so a row can show what a key remembers
        // from the one before. From 18, Up ends on the shorter first line, yet Down returns to 18
        // and not to a place below the end of "one two".
        std::vector<std::pair<ULONG, ZAV_ShiftState>> keys;
        const char *shown;
    } cases[] = {
        { 2, { { Right, 0 } }, "one[ two|three four" },
        { 0, { { Left, 0 } }, "[one two|three four" },
        { 7, { { Right, 0 } }, "one two|[three four" },
        { 1, { { Right, CtrlKey } }, "one [two|three four" },
        { 7, { { Right, CtrlKey } }, "one two|[three four" },
        { 8, { { Left, CtrlKey } }, "one two[|three four" },
        { 6, { { Left, CtrlKey } }, "one [two|three four" },
        { 1, { { Right, ShiftKey }, { Right, ShiftKey } }, "o[ne] two|three four" },
        { 1, { { Right, ShiftKey }, { Right, ShiftKey }, { Left, 0 } }, "o[ne two|three four" },
        { 1, { { Right, ShiftKey }, { Right, ShiftKey }, { Right, 0 } }, "one[ two|three four" },
        { 0, { { Down, 0 } }, "one two|[three four" },
        { 9, { { Up, 0 }, { Down, 0 } }, "one two|t[hree four" },
        { 18, { { Up, 0 }, { Down, 0 } }, "one two|three four[" }, // the wished place is remembered
        { 3, { { Up, 0 } }, "one[ two|three four" },
        { 3, { { Up, ShiftKey } }, "[one] two|three four" },
        { 3, { { Down, ShiftKey }, { Down, ShiftKey } }, "one[ two|three four]" },
        { 10, { { Home, 0 } }, "one two|[three four" },
        { 10, { { End, ShiftKey } }, "one two|th[ree four]" },
        { 10, { { Home, CtrlKey | ShiftKey } }, "[one two|th]ree four" },
        { 3, { { End, CtrlKey } }, "one two|three four[" },
        { 10, { { Up, CtrlKey } }, "one two|[three four" },
    };
    for (const auto &c : cases) {
        Editor e("one two\rthree four");
        e.enter(c.from);
        // A key that can't move the caret, such as Left at 0, still counts as handled; otherwise
        // it could go on to someone else while text is edited.
        for (const auto &key : c.keys)
            EXPECT_NE(NotHandled, e.key(key.first, key.second));
        EXPECT_EQ(c.shown, e.shown()) << c.from << " " << c.keys.front().first;
    }
}

// Arrow keys follow the direction on the screen, not the order in the text. With text turned by 90
// degrees the lines run downwards and follow each other to the left, so Down goes to the next
// character and Left to the next line.
TEST(TextEditing, arrowsGoWhereTheyPointInVerticalText)
{
    using Type = TextVerticalType;
    const struct {
        Type type;
        // The keys for the next character, the previous character and the next line in this type
        // of text.
        ULONG on, back, nextLine;
    } cases[] = { { Type::Horizontal, KeyRight, KeyLeft, KeyDownArrow }, { Type::Turned90, KeyDownArrow, KeyUpArrow, KeyLeft },
        { Type::Turned270, KeyUpArrow, KeyDownArrow, KeyRight }, { Type::MongolianVertical, KeyDownArrow, KeyUpArrow, KeyRight } };
    for (const auto &c : cases) {
        Editor e("ab\rcd");
        e.frame->setVerticalType(c.type);
        // From 0 the three keys lead to 1, then to 4 in the second line, then to 3 at its
        // beginning; the positions are the same for each direction of the text.
        e.enter();
        e.key(c.on);
        EXPECT_EQ("a[b|cd", e.shown()) << int(c.type);
        e.key(c.nextLine);
        EXPECT_EQ("ab|c[d", e.shown()) << int(c.type);
        e.key(c.back);
        EXPECT_EQ("ab|[cd", e.shown()) << int(c.type);
    }
}

// Backspace and Delete treat clusters differently. Delete before a Thai letter takes it with its
// vowel and tone mark, three units at once, but Backspace after them takes only the tone mark, so
// that a slip can be mended without typing the letter again. The accent on "e" isn't typed apart
// from its letter in this sense and goes with it.
TEST(TextEditing, keysChangeTheText)
{
    const struct {
        const char *text;
        // Equal numbers mean a caret, different ones a marked range, which Enter, like Delete,
        // removes: "abcd" with 1 to 3 marked and Shift+Enter leaves "a", a line break and "d".
        int from, to;
        ULONG key;
        ZAV_ShiftState shift;
        const char *shown;
    } cases[] = {
        { "ab\rcd", 3, 3, KeyBackspace, 0, "ab[cd" },
        { "ab\rcd", 2, 2, KeyDelete, 0, "ab[cd" },
        { "ab\rcd", 1, 4, KeyDelete, 0, "a[d" },
        { "ab\rcd", 5, 5, KeyDelete, 0, "ab|cd[" },
        { "ab cd", 5, 5, KeyBackspace, CtrlKey, "ab [" },
        { "ab cd", 0, 0, KeyDelete, CtrlKey, "[cd" },
        { "abcd", 2, 2, KeyEnter, 0, "ab|[cd" },
        { "abcd", 1, 3, KeyEnter, ShiftKey, "a\v[d" },
        { "ab", 1, 1, KeyTab, 0, "a\t[b" },
        { "12km", 2, 2, KeySpace, ShiftKey | CtrlKey, "12\u00A0[km" },
        { "e\u0301x", 2, 2, KeyBackspace, 0, "[x" }, // a mark goes with its letter
        { "कृषि", 4, 4, KeyBackspace, 0, "कृष[" }, // a wrong vowel doesn't
        { "ผึ้", 3, 3, KeyBackspace, 0, "ผึ[" },
        { "ผึ้น", 0, 0, KeyDelete, 0, "[น" },
    };
    for (const auto &c : cases) {
        Editor e(QString::fromUtf8(c.text));
        e.enter();
        e.selection()->setTextRange(c.from, c.to);
        EXPECT_NE(NotHandled, e.key(c.key, c.shift));
        EXPECT_EQ(c.shown, e.shown()) << c.text;
    }
}

// Decides whether the paragraph mark at the end of a marked range survives typing. In "a|b|c", 2
// to 4 covers the whole paragraph "b" with its mark, and the mark stays so that "x" doesn't run
// into "c". From 1 to 4 the range begins inside "a", and both marks go: "ax[c".
TEST(TextEditing, lettersTakeThePlaceOfMarkedParagraphs)
{
    const struct {
        int from, to;
        // Rows that name no text get "a\rb\rc". In "a\rb\r" position 4 is the empty last
        // paragraph, so 0 to 4 leaves that paragraph standing, while 0 to 5 includes the closing
        // mark and leaves a single line.
        const char *shown, *text = "a\rb\rc";
    } cases[] = { { 2, 4, "a|x[|c" }, { 0, 4, "x[|c" }, { 1, 4, "ax[c" }, { 2, 3, "a|x[|c" }, { 0, 5, "x[" }, { 0, 4, "x[|", "a\rb\r" },
        { 0, 5, "x[", "a\rb\r" } };
    for (const auto &c : cases) {
        Editor e(c.text);
        e.enter();
        e.selection()->setTextRange(c.from, c.to);
        e.type("x");
        EXPECT_EQ(c.shown, e.shown()) << c.from << '-' << c.to;
    }
}

// Selecting everything by command or by keys must act like the range 0 to 5 of the former test,
// not like 0 to 4: no empty line may remain behind the typed letter.
TEST(TextEditing, anEmptyLastLineGoesWithTheWholeText)
{
    using Keys = std::vector<std::pair<ULONG, ZAV_ShiftState>>;
    // The same range is taken from both ends, since the moving end of a selection differs between
    // them.
    const Keys down { { KeyHome, CtrlKey }, { KeyEnd, CtrlKey | ShiftKey } }, up { { KeyEnd, CtrlKey }, { KeyHome, CtrlKey | ShiftKey } };
    for (const bool isFormatted : { false, true }) {
        // An empty list of keys stands for the Select All command.
        for (const Keys &keys : { Keys(), down, up }) {
            Editor e("a\rb\r");
            e.enter();
            AbstractLayerControl *control = e.frame->getLayerControl(e.context);
            if (keys.empty())
                control->exec(nullptr, CmdSelectAll, OLECMDEXECOPT_DODEFAULT, nullptr);
            for (const auto &[key, shift] : keys)
                e.key(key, shift);
            // Formatting in between mustn't make the selection forget that it reaches over the
            // whole text.
            if (isFormatted)
                control->exec(nullptr, CmdBold, OLECMDEXECOPT_DODEFAULT, nullptr);
            e.type("x");
            EXPECT_EQ("x[", e.shown()) << isFormatted << (keys == up ? " upwards" : "");
        }
    }
}

// In mixed text the side of a line tells which end of it is meant, and that depends on the
// direction of the paragraph. In a paragraph that reads to the left, a click at the left goes on
// at its end and one at the right goes before its beginning, even when it starts with "BBC".
TEST(TextEditing, whoClicksBesideALineGoesOnWithIt)
{
    const struct { const char *text; bool isRight; const char *shown; } cases[] = { { "עד 22:00", false, "עד 22:00 ו[" }, { "BBC בעברית עד 22:00", true, " ו[BBC בעברית עד 22:00" },
        { "Gate of יפו", true, "Gate of יפו ו[" }, { "יפו Gate", false, "יפו Gate ו[" } };
    for (const auto &c : cases) {
        Editor e { QString() };
        e.enter();
        // Typed, not given to the constructor, because typing is what sets the direction of the
        // paragraph.
        e.type(QString::fromUtf8(c.text));
        const auto *text = e.visual()->viewHit()->upToDateCache();
        const QRectF line = text->bounds();
        // The point lies 40 twips outside the bounds of the text at half its height, so it hits no
        // character.
        const QPointF beside(c.isRight ? line.right() + 40 : line.left() - 40, line.center().y());
        // The same way to the page as in at(), for a point that belongs to no caret position.
        const QPointF point = e.visual()->calcTransFromCurrent2View().map(e.visual()->renderMatrix().map(beside));
        e.mouse(MousePress, point, LeftButton);
        e.mouse(MouseRelease, point);
        e.type(QString::fromUtf8(" ו"));
        EXPECT_EQ(c.shown, e.shown());
    }
}

// Typing sets the direction of the last paragraph and its alignment with it. Brackets alone decide
// nothing, and a figure in a new paragraph keeps the direction of the one before. Text that is
// already there keeps its direction: a Hebrew letter behind "abc" doesn't turn it. Where a Hebrew
// paragraph is followed by "Reuters", a Hebrew word turns that line back to the left, and deleting
// this word's only letter undoes the turn.
TEST(TextEditing, firstLetterSaysInWhichDirectionPeopleRead)
{
    const struct {
        const char *before, *typed;
        bool toLeft;
    } cases[] = { { "", "(مرحبا", true }, { "", "שלום", true }, { "", "abc שלום", false }, { "abc", "ש", false }, { "", "שלום\rabc", false },
        { "", "שלום\rabc\rש", true }, { "", "שלום\r1", true }, { "", "ש\b(abc)", false }, { "", "ש\b1 abc", false },
        // A foreign name at the beginning turns nothing for good.
        { "", "שלום\rReuters תשדר.", true }, { "", "שלום\rabc\rBBC ו", true }, { "", "BBC العربية: عاجل", true }, { "", "abc\rabc שלום עולם", false },
        { "", "שלום\rReuters ת\b", false } };
    for (const auto &c : cases) {
        Editor e(QString::fromUtf8(c.before));
        e.enter(e.plainText().size());
        // In the table '\r' and '\b' stand for the keys Enter and Backspace, which don't arrive as
        // characters.
        for (const QChar typed : QString::fromUtf8(c.typed)) {
            if (typed == '\r')
                e.key(KeyEnter);
            else if (typed == '\b')
                e.key(KeyBackspace);
            else
                e.type(typed);
        }
        AbstractTextStream *text = e.frame->textstream();
        zbase::tv_stdptr<KTextParaBase> para;
        // Only the last paragraph is checked, the one in which typing ended.
        text->GetCurTextPara(text->GetParaCount() - 1, para.put(), nullptr);
        EXPECT_EQ(c.toLeft, bool(para->GetPropA(Pap::RightToLeft, nullptr, nullptr) & 1)) << c.typed;
        // Begins with a value that is no alignment, so a call that fills in nothing fails the
        // test.
        int align = -1;
        para->GetAlignment(&align);
        EXPECT_EQ(c.toLeft ? TxAlignRight : TxAlignLeft, align) << c.typed;
    }
}

// The mark of a selection has to stand out from any colour below it, whether that comes from a
// highlight on the text or from the page. Each colour is tried both ways.
TEST(TextEditing, selectedWordsAreSeenOnAnyGround)
{
    for (const bool isHighlight : { true, false })
        for (const char *color : { "#ffff00", "#00ff00", "#00ffff", "#ff0000", "#4a90d9", "#0000ff", "#808080", "#ffffff", "#000000", "#1f1f1f", "#333333", "#201306" }) {
            // Spaces only: no letter can cover the pixels that are measured.
            Editor e("      ");
            // The mask takes off the alpha that rgb() puts into the upper byte.
            const auto highlight = zbase::adoptPtr(DlFill::NewInstance(Fill(Color::fromRgb(QColor(color).rgb() & 0xFFFFFF))));
            zav::KPropertyBagRef look(getDefaultTextPropTable());
            // The cast to IUnknown comes first because the property holds a bare number: without
            // it the address stored could be that of another base of the object.
            look.set(Chp::Highlight, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(highlight.get())));
            if (isHighlight)
                e.frame->textstream()->SetTextProp({ 0, 6 }, look.get(), TxMerge, 0, 0, nullptr);
            e.enter();
            // Marks the characters 0 to 2. Character 1 is then measured as a selected one and 4 as
            // a free one.
            for (int i = 0; i < 3; ++i)
                e.key(KeyRight, ShiftKey);
            QImage page(600, 300, QImage::Format_RGB32);
            page.fill(isHighlight ? QColor(Qt::white) : QColor(color));
            QPainter painter(&page);
            // Ten twips become one pixel, so the image of 600 by 300 just holds the frame of 6000
            // by 3000. colorAt() divides by the same ten.
            painter.scale(0.1, 0.1);
            zpt::PainterExt wrapped(&painter);
            DrawContent content;
            e.visual()->draw(&wrapped, &content);
            const auto colorAt = [&](int character) {
                const auto *text = e.visual()->viewHit()->upToDateCache();
                // Halfway between the leading edges of this character and the next, well away from
                // the edge of the selection.
                const QPointF middle = (text->caret(character).center() + text->caret(character + 1).center()) / 2;
                return page.pixelColor((e.visual()->renderMatrix().map(middle) / 10).toPoint());
            };
            // The free character must show the colour itself; this proves that the measured place
            // lies on the ground in question before the two are compared.
            EXPECT_EQ(QColor(color), colorAt(4));
            const QColor selected = colorAt(1), free = colorAt(4);
            // The differences of the three channels are added; 765 would be the most, black
            // against white.
            EXPECT_GT(std::abs(selected.red() - free.red()) + std::abs(selected.green() - free.green()) + std::abs(selected.blue() - free.blue()), 60) << color;
        }
}

// The script of typed letters picks the language of their run. Later letters can change what came
// before: Arabic letters that several languages share count as one language until a letter such as
// the last of "گرم" tells otherwise. In "重量 们 kg の" the first part keeps its language although
// kana follow.
TEST(TextEditing, wordsInOtherLettersAreInAnotherLanguage)
{
    const struct {
        // Languages are the property's values in hexadecimal, in the order of the text, with '-'
        // where a run has no positive value. A dictionary is the base name of the files laid into
        // the folder.
        const char *typed, *languages, *dictionary = nullptr;
    } cases[] = { { "abc שלום abc", "- 40d 409" }, { "سلام", "401" }, { "سلام گرم", "429" }, { "שלום 12", "40d" }, { "sin α=β", "-" }, { "Привіт, світ", "422" }, { "їжа food книга", "422 409 422" },
        { "شركة پارك hotel شارع", "401 409 401" }, { "كتاب book پارك park فندق", "401 409 401 409 401" }, { "كتاب گچ پرسش", "429" },
        { "日本 の", "411" }, { "重量 kg の", "411" }, { "重量 们 kg の", "804 411" }, { "重量 会議", "411" }, { "重量 会议", "804" }, { "हिन्दी", "439" }, { "दो", "439" }, { "β̂ = 2", "-" },
        { "карта", "419" }, { "карта", "422", "uk_UA" }, { "карты", "419", "uk_UA" } };
    for (const auto &c : cases) {
        const QTemporaryDir folder;
        // Opening for writing creates the file, and it stays empty: that a dictionary exists is
        // enough to tip the balance for "карта". The letter "ы" of "карты" outweighs it.
        for (const char *ending : { ".aff", ".dic" })
            EXPECT_TRUE(!c.dictionary || QFile(folder.filePath(QLatin1String(c.dictionary) + ending)).open(QFile::WriteOnly));
        // The checker is shared by the whole program, so each case has to set its own folder, also
        // when it has no dictionary, or it would see that of the case before.
        SpellChecker::instance()->setFolders({ folder.path() });
        Editor e { QString() };
        e.enter();
        for (const QChar typed : QString::fromUtf8(c.typed))
            e.type(typed);
        AbstractTextStream *text = e.frame->textstream();
        QStringList languages;
        TxBeanGCPRange run;
        // Goes from run to run; the end of one is the beginning of the next. The closing mark is
        // left out, as its language isn't typed text.
        for (int at = 0; at < text->GetLength() - 1; at = run.end()) {
            zbase::tv_stdptr<KTextFontBase> font;
            ASSERT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run));
            const int own = int(font->GetPropA(Chp::Language, nullptr));
            const QString language = own > 0 ? QString::number(own, 16) : QStringLiteral("-");
            // Neighbouring runs in one language count once, since they may be separate for other
            // reasons.
            if (languages.isEmpty() || languages.last() != language)
                languages.append(language);
        }
        EXPECT_EQ(c.languages, languages.join(QLatin1Char(' ')).toStdString()) << c.typed;
    }
    // The last temporary folder is gone by now, and later tests mustn't look for dictionaries
    // there.
    SpellChecker::instance()->setFolders({});
}

// In a list, Tab at the beginning of a paragraph changes its level and inserts no character.
// Backspace there takes two presses to join paragraphs: the first removes only the bullet.
TEST(TextEditing, listsChangeTheirLevelAndLoseTheirBullets)
{
    Editor e("one\rtwo\rthree");
    auto para = [&](int index) {
        zbase::tv_stdptr<KTextParaBase> p;
        e.frame->textstream()->GetCurTextPara(index, p.put(), nullptr);
        return p;
    };
    {
        TestStep step(*e.document);
        for (int i = 0; i < 3; ++i) {
            TxBeanGCPRange range;
            e.frame->textstream()->GetCurTextPara(i, nullptr, &range);
            // Changes only the type of the list in a copy of the paragraph's format and merges it
            // back over the range of that paragraph.
            auto p = para(i);
            p->SetListType(TxBulletList);
            e.frame->textstream()->SetTextPara(&range, 1, p.get(), TxMerge, 0, 0);
        }
    }
    auto levels = [&] {
        QVector<int> all;
        for (int i = 0; i < 3; ++i) {
            int level = -1;
            para(i)->GetOutline(&level);
            all.append(level);
        }
        return all;
    };
    e.enter(4);
    e.key(KeyTab);
    EXPECT_EQ((QVector<int> { 0, 1, 0 }), levels());
    // The range runs from inside "two" to inside "three"; both paragraphs move as a whole, each
    // from the level it has, 1 to 2 and 0 to 1.
    e.selection()->setTextRange(5, 10);
    e.key(KeyTab);
    EXPECT_EQ((QVector<int> { 0, 2, 1 }), levels());
    e.key(KeyTab, ShiftKey);
    EXPECT_EQ((QVector<int> { 0, 1, 0 }), levels());

    e.selection()->setTextRange(4, 4);
    e.key(KeyBackspace);
    int bullet = -1;
    // The text is unchanged after this first Backspace, so the hidden bullet is the only sign of
    // it.
    para(1)->GetVisible(&bullet);
    EXPECT_EQ(0, bullet);
    EXPECT_EQ("one|[two|three", e.shown());
    e.key(KeyBackspace);
    EXPECT_EQ("one[two|three", e.shown());
}

// A chosen start number applies to the paragraphs that follow on the same level. Setting 5 on "b"
// makes "e" and "f" 6 and 7, but "c" and "d", one level deeper, still count 1 and 2. "g" stands
// behind the line "-", which has no number, and belongs to another list that begins at 1.
TEST(TextEditing, pointsBehindAChosenNumberCountOn)
{
    const struct {
        // The first two are positions in the text, not indexes of paragraphs; each paragraph takes
        // two places, its letter and its mark.
        int first, last, begin;
        const char *numbers;
    } cases[] = { { 2, 2, 5, "1 5 1 2 6 7 0 1" }, { 0, 0, 5, "5 6 1 2 7 8 0 1" }, { 2, 8, 5, "1 5 1 2 6 7 0 1" }, { 4, 4, 3, "1 2 3 4 3 4 0 1" }, { 10, 10, 9, "1 2 1 2 3 9 0 1" } };
    for (const auto &c : cases) {
        Editor e("a\rb\rc\rd\re\rf\r-\rg");
        auto *text = dynamic_cast<KTextStreamBase *>(e.frame->textstream());
        // Declared after the editor, so it closes before the editor lets go of the document.
        TestStep step(*e.document);
        // Position 12 is missing on purpose: "-" gets no number and reads as 0 in the expected
        // rows.
        for (const int start : { 0, 2, 4, 6, 8, 10, 14 }) {
            zav::KPropertyBagRef level(getDefaultParaPropTable());
            // True becomes 1: "c" and "d" lie one level deeper than the rest.
            level.set(Pap::Level, start == 4 || start == 6);
            text->SetParaProp({ start, 0 }, level.get(), TxMerge, 0, 0);
            text->SetAutonum(start, 3, 1, 1, nullptr, nullptr);
        }
        ASSERT_EQ(S_OK, txSetList(TextTarget({ wholeText(e.frame).part({ c.first, c.last - c.first }) }), { TxNumberList, 3, c.begin }));
        QStringList numbers;
        for (int start = 0; start < 16; start += 2)
            numbers.append(QString::number(text->GetRenderNumber(start)));
        EXPECT_EQ(c.numbers, numbers.join(' ').toStdString()) << c.first << ' ' << c.last;
    }
}

// A paragraph that changes its level takes the indents of its new neighbours there. "ten" moves to
// level 1 and gets 1420 and -700 from "two"; its own room of 900 would have given 1620. Going
// back, "two" takes the 900 of level 0 and doesn't keep its 700.
TEST(TextEditing, pointsHangLikeThoseThatTheyJoin)
{
    Editor e("one\rtwo\rsix\rten");
    auto *text = dynamic_cast<KTextStreamBase *>(e.frame->textstream());
    // Reads what is stored in the paragraph itself; TxIndent::amount() turns the stored value into
    // the twips that went in.
    const auto formatAt = [text](int paragraph, uint32_t id) { return TxIndent::amount(int(getPropBagValue(text->data().paras.at(paragraph).pap.get(), id))); };
    {
        TestStep step(*e.document);
        for (const auto &[start, level, room] : { std::tuple(0, 0, 900), { 4, 1, 700 }, { 8, 0, 900 }, { 12, 0, 900 } }) {
            zav::KPropertyBagRef format(getDefaultParaPropTable());
            format.set(Pap::Level, level);
            format.set(Pap::LeftIndent, TxIndent::twips(level * 720 + room));
            // Negative, so that the first line begins to the left of the others, at level times
            // 720, where the number stands.
            format.set(Pap::FirstIndent, TxIndent::twips(-room));
            text->SetParaProp({ start, 0 }, format.get(), TxReplace, 0, 0);
            text->SetAutonum(start, 3, 1, 1, nullptr, nullptr);
        }
    }
    const struct {
        int place, paragraph;
        ZAV_ShiftState shift;
        int left, room;
    } cases[] = { { 12, 3, 0, 1420, 700 }, { 4, 1, ShiftKey, 900, 900 } };
    e.enter();
    // Both cases work on one text, one after the other: the second starts from the levels that the
    // first has left.
    for (const auto &c : cases) {
        e.selection()->setTextRange(c.place, c.place);
        e.key(KeyTab, c.shift);
        EXPECT_EQ(c.left, formatAt(c.paragraph, Pap::LeftIndent));
        EXPECT_EQ(-c.room, formatAt(c.paragraph, Pap::FirstIndent));
    }
}

// With several columns, their order follows the direction of the text. Typing Hebrew over
// everything makes the right column the first one, and typing Latin letters over that turns the
// order again.
TEST(TextEditing, columnsBeginWhereTheFirstLineDoes)
{
    Editor e { QString() };
    e.frame->setColumn(2);
    e.enter();
    const std::pair<const char *, bool> cases[] = { { "שלום", true }, { "abc", false } };
    for (const auto &[words, toLeft] : cases) {
        e.selection()->setTextRange(0, e.frame->textstream()->GetLength() - 1);
        e.type(QString::fromUtf8(words));
        EXPECT_EQ(toLeft, e.frame->columnRightToLeft()) << words;
    }
}

// Typing in Arabic may change the alignment for as long as it stands there. When Latin words
// replace it, the paragraph must have the alignment it had before, also if that was right or
// centred, which a mere reset to left would lose.
TEST(TextEditing, wordsGoBackToTheirSideAfterOthersThatRunToTheLeft)
{
    for (const int side : { TxAlignLeft, TxAlignRight, TxAlignCenter }) {
        Editor e("x");
        e.enter();
        // The range is empty but lies in the only paragraph, which is enough to format it.
        txEditParagraphs(e.frame->textstream(), { 0, 0 }, [side](KTextParaBase *para) { return SUCCEEDED(para->SetAlignment(side)); });
        for (const char *words : { "القاهرة", "Le Caire" }) {
            e.selection()->setTextRange(0, e.frame->textstream()->GetLength() - 1);
            e.type(QString::fromUtf8(words));
        }
        zbase::tv_stdptr<KTextParaBase> para;
        int align = -1;
        e.frame->textstream()->GetCurTextPara(0, para.put(), nullptr);
        para->GetAlignment(&align);
        EXPECT_EQ(side, align);
    }
}

// Alt+Shift with Up or Down moves whole paragraphs, and their level and the selection go with
// them. The caret keeps its place inside its paragraph: it stands behind the "t" of "two" wherever
// that goes.
TEST(TextEditing, paragraphsChangePlacesWithTheirFormats)
{
    // Converted explicitly because joining the two flags with | may give a plain integer.
    const ZAV_ShiftState altShift = ZAV_ShiftState(AltKey | ShiftKey);
    Editor e("one\rtwo\rthree");
    e.enter(5);
    e.key(KeyRight, altShift);
    const auto shown = [&] {
        std::string levels;
        for (int i = 0; i < 3; ++i) {
            zbase::tv_stdptr<KTextParaBase> para;
            int level = -1;
            e.frame->textstream()->GetCurTextPara(i, para.put(), nullptr);
            para->GetOutline(&level);
            levels += std::to_string(level);
        }
        // The levels stand behind the text as one digit for each paragraph: "010" says that only
        // the second lies deeper.
        return e.shown() + levels;
    };
    EXPECT_EQ("one|t[wo|three010", shown());
    const int before = e.steps();
    const std::pair<int, const char *> cases[] = { { KeyUpArrow, "t[wo|one|three100" }, { KeyUpArrow, "t[wo|one|three100" },
        { KeyDownArrow, "one|t[wo|three010" }, { KeyDownArrow, "one|three|t[wo001" }, { KeyDownArrow, "one|three|t[wo001" } };
    for (const auto &[key, expected] : cases) {
        e.key(ULONG(key), altShift);
        EXPECT_EQ(expected, shown());
    }
    // Five presses but three steps: at the top and at the bottom there is nowhere to go, and a
    // press without effect leaves no step to undo.
    EXPECT_EQ(before + 3, e.steps());
    // From inside "one" to inside "three": both paragraphs pass "two" together though neither is
    // wholly marked.
    e.selection()->setTextRange(1, 6);
    e.key(KeyDownArrow, altShift);
    EXPECT_EQ("two|o[ne|th]ree100", shown());
    // The end of the text. The last paragraph has no visible mark to take along, so moving it to
    // the top checks that marks and formats still match, and that typing goes on behind the "!".
    e.selection()->setTextRange(13, 13);
    e.type("!");
    e.key(KeyUpArrow, altShift);
    e.key(KeyUpArrow, altShift);
    e.type("?");
    EXPECT_EQ("three!?[|two|one010", shown());
}

// The pointer alone starts the editing here; enter() isn't called. A press sets the caret, moving
// with the button held extends from it, and repeated presses take larger pieces.
TEST(TextEditing, pointerPlacesAndSelects)
{
    Editor e("one two\rthree four");
    e.mouse(MousePress, e.at(5), LeftButton);
    EXPECT_TRUE(e.visual()->isTextEditState());
    EXPECT_EQ("one t[wo|three four", e.shown());
    e.mouse(MouseMove, e.at(10), LeftButton);
    e.mouse(MouseRelease, e.at(10));
    EXPECT_EQ("one t[wo|th]ree four", e.shown());
    // A second press takes the word, a third the paragraph.
    e.mouse(MousePress, e.at(15), LeftButton);
    e.mouse(MouseRelease, e.at(15));
    e.mouse(MousePress, e.at(15), LeftButton | SecondPress);
    EXPECT_EQ("one two|three [four]", e.shown());
    e.mouse(MouseRelease, e.at(15));
    // This third press carries no SecondPress, so the editor itself has to know that it follows a
    // double press at the same place.
    e.mouse(MousePress, e.at(15), LeftButton);
    EXPECT_EQ("one two|[three four]", e.shown());
    e.mouse(MouseRelease, e.at(15));
    e.mouse(MousePress, e.at(7), LeftButton | SecondPress);
    EXPECT_EQ("one [two]|three four", e.shown()) << "behind the line: typing there mustn't join it with the next";
    e.mouse(MouseRelease, e.at(7));
    e.mouse(MousePress, e.at(15), LeftButton | SecondPress);
    e.mouse(MouseRelease, e.at(15));
    // A click into the selection without a drag ends it.
    e.mouse(MousePress, e.at(10), LeftButton);
    e.mouse(MouseRelease, e.at(10));
    EXPECT_EQ("one two|th[ree four", e.shown());

    // Escape ends the editing. A character is then refused and the text stays as it was.
    e.key(KeyEscape);
    EXPECT_FALSE(e.visual()->isTextEditState());
    EXPECT_EQ(NotHandled, e.pane->onWideChar('x'));
    EXPECT_EQ("one two|three four", e.text());
}

// The frame's height follows the number of lines, and the growth belongs to the undo step of the
// typing. The edge at which the first line stands must keep its place, whichever side of the shape
// that is.
TEST(TextEditing, shapeGrowsWithItsText)
{
    Editor e("a");
    {
        TestStep step(*e.document);
        e.frame->setAutoFit(TextAutoFit::ShapeToText);
    }
    e.enter(1);
    e.type("b");
    const double one = e.shape->extents().height();
    e.key(KeyEnter);
    e.type("c");
    EXPECT_GT(e.shape->extents().height(), one * 1.5);
    // One Undo takes the Enter and the "c" together and brings back the exact former height;
    // otherwise the shape would stay too large for its text.
    e.document->tool->Undo(0, 1);
    EXPECT_EQ(one, e.shape->extents().height());
    EXPECT_EQ("ab", e.text());
    {
        TestStep step(*e.document);
        e.shape->setRotation(90 * Angle::PerDegree);
    }
    // The stored offset and extents are those of the unturned shape. Turned by 90 degrees about
    // its centre, its upper edge stands at the right, half a height from the centre: x plus half
    // the width plus half the height.
    const auto firstLine = [&] { return e.shape->offset().x() + (e.shape->extents().width() + e.shape->extents().height()) / 2; };
    const double seen = firstLine();
    e.key(KeyEnter);
    e.type("c");
    EXPECT_NEAR(seen, firstLine(), 2 * EmuPerTwip) << "on a turned shape";
    {
        TestStep step(*e.document);
        e.shape->setRotation(0);
        e.frame->setVerticalType(TextVerticalType::EastAsian);
    }
    // Here the lines are vertical and follow each other from right to left, so the width grows and
    // the right edge has to stay.
    const auto edge = [&] { return e.shape->offset().x() + e.shape->extents().width(); };
    const double right = edge();
    e.key(KeyEnter);
    e.type("c");
    EXPECT_NEAR(right, edge(), 2 * EmuPerTwip) << "new lines stand at the left";
}

// Fitting a shape with columns shares the lines out between them: seven lines in three columns
// give 3, 3 and 1. Going back to one column must lead to the height of before without any
// remainder.
TEST(TextEditing, columnsShareTheTextOfAShapeThatFitsIt)
{
    for (const TextWrapEnum wrap : { TextWrapEnum::Square, TextWrapEnum::None }) {
        Editor e("a\rb\rc\rd\re\rf\rg");
        // Sets wrapping, fitting and the number of columns together in one step. A letter is typed
        // after each call, before the size is read.
        const auto set = [&](int columns) {
            TestStep step(*e.document);
            e.frame->setTextWrap(wrap);
            e.frame->setAutoFit(TextAutoFit::ShapeToText);
            e.frame->setColumn(columns);
        };
        const auto columnAt = [&](int line) { return e.visual()->viewHit()->upToDateCache()->lines()[size_t(line)].column; };
        set(1);
        // Seven letters and the six marks between them: 13 is the end of the text.
        e.enter(13);
        e.type("g");
        const QSizeF one = e.shape->extents();
        set(3);
        e.type("g");
        // The tallest column has three of the seven lines; the tolerance is half a line.
        EXPECT_NEAR(one.height() * 3 / 7.0, e.shape->extents().height(), one.height() / 14.0);
        EXPECT_EQ(0, columnAt(2));
        EXPECT_EQ(1, columnAt(3));
        EXPECT_EQ(2, columnAt(6));
        EXPECT_EQ(wrap == TextWrapEnum::None, e.shape->extents().width() > one.width()) << "unbroken lines need room beside each other";
        set(1);
        e.type("g");
        EXPECT_EQ(one.height(), e.shape->extents().height());
    }
}

// The text is made smaller only when it no longer fits, and returns to exactly full size once it
// fits again. One line leaves room to spare, three don't.
TEST(TextEditing, textShrinksToItsFrame)
{
    Editor e("a", { 6000, 900 });
    {
        TestStep step(*e.document);
        e.frame->setAutoFit(TextAutoFit::ShrinkText);
    }
    e.enter(1);
    e.type("b");
    EXPECT_EQ(1, e.frame->fontScale());
    e.key(KeyEnter);
    e.key(KeyEnter);
    e.type("c");
    EXPECT_LT(e.frame->fontScale(), 1);
    EXPECT_LE(e.visual()->viewHit()->upToDateCache()->height(), e.visual()->getStreamPage().height() + 1);
    // Back to one line, back to full size.
    e.key(KeyBackspace);
    e.key(KeyBackspace);
    e.key(KeyBackspace);
    EXPECT_EQ(1, e.frame->fontScale());
}

// A scale that was read from a file mustn't jump to one of the editor's own steps because of an
// edit that needs no more room.
TEST(TextEditing, shrunkTextKeepsTheSizeOfItsFile)
{
    Editor e("one\rtwo\rthree\rfour\rfive\rsix\rseven\reight", { 3000, 2650 });
    {
        TestStep step(*e.document);
        e.frame->setAutoFit(TextAutoFit::ShrinkText);
        e.frame->setFontScale(0.85); // between two of our steps
        e.frame->setLineSpaceReduction(0.2);
    }
    e.enter(1);
    e.type("b");
    EXPECT_EQ(0.85, e.frame->fontScale());
    // Empty lines at the end may reach out.
    e.key(KeyEnd, CtrlKey);
    e.key(KeyEnter);
    e.key(KeyEnter);
    EXPECT_EQ(0.85, e.frame->fontScale());
    // With a letter in it the last line is no longer empty, and it has to fit inside the frame as
    // well.
    e.type("c");
    EXPECT_LT(e.frame->fontScale(), 0.85);
}

// As long as the text needs no more room than at first, the scale it came with holds, even if
// measuring here would give another. Adding lines shrinks it further, and taking them away leads
// back to precisely the first values.
TEST(TextEditing, shrunkTextComesBackAsItWasSeen)
{
    // Too high, exact and with much room left: other programs measure letters otherwise.
    for (const double height : { 1900., 2250., 3500. }) {
        SCOPED_TRACE(height);
        Editor e("one\rtwo\rthree\rfour\rfive\rsix\rseven\reight", { 3000, height });
        {
            TestStep step(*e.document);
            e.frame->setAutoFit(TextAutoFit::ShrinkText);
            e.frame->setFontScale(0.775);
            e.frame->setLineSpaceReduction(0.2);
        }
        QImage page(10, 10, QImage::Format_ARGB32_Premultiplied);
        QPainter painter(&page);
        zpt::PainterExt wrapped(&painter);
        DrawContent content;
        // Drawn once before the first edit, as a text that is opened and looked at.
        e.visual()->draw(&wrapped, &content);
        // Behind "one", so the lines added below stand in the middle of the text and count, unlike
        // empty ones at its end.
        e.enter(3);
        e.type("b");
        EXPECT_EQ(0.775, e.frame->fontScale());
        for (int i = 0; i < 9; ++i)
            e.key(KeyEnter);
        EXPECT_LT(e.frame->fontScale(), 0.775);
        EXPECT_LE(e.visual()->viewHit()->upToDateCache()->height(), height);
        // Nine marks and the "b": the text is again what it was at first.
        for (int i = 0; i < 10; ++i)
            e.key(KeyBackspace);
        EXPECT_EQ(0.775, e.frame->fontScale());
        EXPECT_EQ(0.2, e.frame->lineSpaceReduction());
        e.key(KeyEnd, CtrlKey);
        // Leaves 9 of the 39 characters, three short lines, for which even the lowest frame has
        // room at full size.
        for (int i = 0; i < 30; ++i)
            e.key(KeyBackspace);
        EXPECT_EQ(1, e.frame->fontScale()) << "few words are large";
    }
}

// Shrinking ends when the frame has room for the whole text at full size. The line spacing has to
// come back with the font scale, whether or not the text was drawn in the smaller frame.
TEST(TextEditing, shrunkTextTakesAllOfALargerFrame)
{
    for (const bool isSeen : { false, true }) {
        Editor e("one\rtwo\rthree\rfour\rfive\rsix\rseven\reight", { 3000, 9000 });
        // Both are measured before shrinking is turned on: the height of the text at full size,
        // and what the frame loses to its margins. Frames can then be made as a share of the
        // text's height without knowing the font.
        const double text = e.visual()->viewHit()->upToDateCache()->height(), inset = 9000 - e.visual()->getStreamPage().height();
        const auto resize = [&](double share) {
            TestStep step(*e.document);
            e.shape->setExtents(QSizeF(3000, text * share + inset) * EmuPerTwip);
        };
        e.frame->setAutoFit(TextAutoFit::ShrinkText);
        e.frame->setLineSpaceReduction(0.1);
        resize(0.95);
        QImage page(10, 10, QImage::Format_ARGB32_Premultiplied);
        QPainter painter(&page);
        zpt::PainterExt wrapped(&painter);
        DrawContent content;
        if (isSeen)
            e.visual()->draw(&wrapped, &content);
        // One percent more than the text needs, so rounding can't decide the outcome.
        resize(1.01);
        e.visual()->autoFit(0);
        EXPECT_EQ(1, e.frame->fontScale()) << isSeen;
        EXPECT_EQ(0, e.frame->lineSpaceReduction()) << isSeen;
    }
}

// Ours would not lead back to theirs in the former frame.
TEST(TextEditing, shrunkTextOfOtherProgramsKeepsItsSizeUntilAllHasRoom)
{
    Editor e("one\rtwo\rthree\rfour\rfive\rsix\rseven\reight", { 3000, 9000 });
    const double inset = 9000 - e.visual()->getStreamPage().height(), text = e.visual()->viewHit()->upToDateCache()->height();
    // Room as a share of the full height, then the scale and the reduction expected. Both rows use
    // one frame in this order: with 0.85 the values from outside stay, with 1.01 they give way to
    // full size.
    const std::tuple<double, double, double> cases[] = { { 0.85, 0.925, 0.2 }, { 1.01, 1, 0 } };
    e.frame->setAutoFit(TextAutoFit::ShrinkText);
    e.frame->setFontScale(0.925);
    e.frame->setLineSpaceReduction(0.2);
    for (const auto &[height, scale, reduction] : cases) {
        {
            TestStep step(*e.document);
            e.shape->setExtents(QSizeF(3000, text * height + inset) * EmuPerTwip);
        }
        e.visual()->autoFit(0);
        EXPECT_EQ(scale, e.frame->fontScale()) << height;
        EXPECT_EQ(reduction, e.frame->lineSpaceReduction()) << height;
    }
}

// Shrinking may draw lines closer only while enough space is left between them; the rest has to
// come from smaller letters. A spacing of 90 less 20 and one of 80 less 10 both leave 70 percent,
// and 60, already below that, isn't reduced any further.
TEST(TextEditing, shrunkTextKeepsItsLinesApart)
{
    const struct {
        int spacing;
        double most;
    } cases[] = { { 90, 0.2 }, { 80, 0.1 }, { 60, 0 } };
    for (const auto &c : cases) {
        Editor e("one\rtwo\rthree\rfour\rfive\rsix\rseven\reight", { 3000, 1000 });
        zav::KPropertyBagRef close(getDefaultParaPropTable());
        close.set(Pap::LineSpacing, TxLineSpacing::lines(c.spacing));
        // The length includes the closing mark, so the last paragraph gets the spacing too.
        e.frame->textstream()->SetParaProp({ 0, e.frame->textstream()->GetLength() }, close.get(), TxMerge, 0, 0);
        e.frame->setAutoFit(TextAutoFit::ShrinkText);
        e.visual()->autoFit(0);
        EXPECT_LT(e.frame->fontScale(), 0.8) << c.spacing;
        EXPECT_NEAR(c.most, e.frame->lineSpaceReduction(), 1e-6) << c.spacing;
    }
}

// A toggle looks at the whole selection: if any part lacks the format, all of it gets it, and only
// a selection that has it throughout loses it. At a caret there may be no text to change, so the
// format waits for the next typed character.
TEST(TextCommands, toggleWhatIsSelected)
{
    Editor e("one two\rthree");
    e.enter();
    auto run = [&](ULONG id, IDataPump *data = nullptr) {
        return e.frame->getLayerControl(e.context)->exec(nullptr, id, OLECMDEXECOPT_DODEFAULT, data);
    };
    // Finds the run in which the position lies and reads the property from its font.
    auto value = [&](uint32_t property, int pos) {
        zbase::tv_stdptr<KTextFontBase> font;
        AbstractTextStream *stream = e.frame->textstream();
        stream->GetCurTextFont(stream->LocateSpanGCP(pos), font.put(), nullptr);
        return int(font->GetPropA(property, nullptr));
    };
    e.selection()->setTextRange(4, 7);
    EXPECT_EQ(S_OK, run(CmdBold));
    EXPECT_EQ(0, value(Chp::Bold, 0));
    EXPECT_EQ(1, value(Chp::Bold, 4));
    // Part of it is bold: all becomes so, then none.
    e.selection()->setTextRange(0, 7);
    run(CmdBold);
    EXPECT_EQ(1, value(Chp::Bold, 0));
    run(CmdBold);
    EXPECT_EQ(0, value(Chp::Bold, 4));
    e.document->tool->Undo(0, 1);
    EXPECT_EQ(1, value(Chp::Bold, 4));

    // At a caret the next character takes it, in a word the word.
    e.selection()->setTextRange(13, 13);
    run(CmdBold);
    run(CmdItalic);
    e.type("x");
    EXPECT_EQ(1, value(Chp::Bold, 13));
    EXPECT_EQ(1, value(Chp::Italic, 13));
    EXPECT_EQ(0, value(Chp::Italic, 12));
    e.key(KeyEnter);
    e.type("y");
    EXPECT_EQ(1, value(Chp::Bold, 15)) << "the next line goes on so";
    // Position 1 lies inside "one", so the command works on that word and leaves "two" alone.
    e.selection()->setTextRange(1, 1);
    run(CmdUnderline);
    EXPECT_EQ(1, value(Chp::Underline, 0));
    EXPECT_EQ(0, value(Chp::Underline, 4));

    // Sizes go on from what each run has.
    e.selection()->setTextRange(0, 14);
    run(CmdIncreaseFontSize);
    EXPECT_EQ(stepFontSize(TxDefaultFontSize, true), value(Chp::FontSize, 0));
}

// An empty last paragraph has no character that a selection could cover. It gets its bullet if the
// range takes in the text from the beginning or if the caret stands in it; a range from 2 to 4
// merely touches it.
TEST(TextCommands, bulletsReachTheEmptyLastLineOfAWholeText)
{
    const struct {
        int from, to;
        bool first, last;
    } cases[] = { { 0, 4, true, true }, { 2, 4, false, false }, { 4, 4, false, true } };
    for (const auto &c : cases) {
        Editor e("a\rb\r");
        e.enter();
        e.selection()->setTextRange(c.from, c.to);
        e.frame->getLayerControl(e.context)->exec(nullptr, CmdBullets, OLECMDEXECOPT_DODEFAULT, nullptr);
        const auto hasBullet = [&](int index) {
            zbase::tv_stdptr<KTextParaBase> para;
            e.frame->textstream()->GetCurTextPara(index, para.put(), nullptr);
            return para->GetListType(nullptr) == TxBulletList;
        };
        EXPECT_EQ(c.first, hasBullet(0)) << c.from;
        EXPECT_EQ(c.last, hasBullet(2)) << c.from;
    }
}

// In shrunk text the size shown is the stored one times the scale, and a size that someone chooses
// means the one they see. Setting it therefore has to reckon the scale back out.
TEST(TextCommands, shrunkTextHasTheSizeThatIsSeen)
{
    Editor e("one\rtwo\rthree\rfour\rfive\rsix\rseven\reight", { 3000, 2000 });
    e.frame->setAutoFit(TextAutoFit::ShrinkText);
    e.visual()->autoFit(0);
    ASSERT_LT(e.frame->fontScale(), 1);
    const auto info = [&](const TxBeanGCPRange &range) {
        return IKFontInfo(TextTarget({ wholeText(e.frame).part(range) }));
    };
    // In twentieths of a point, whereas SetFontSize() takes points; hence the division by 20, and
    // 4 points more are 80 here.
    const int seen = info({ 0, 3 }).shownFontSize();
    EXPECT_LT(seen, TxDefaultFontSize);
    // A part keeps its share of the scale.
    TestStep step(*e.document);
    info({ 0, 3 }).SetFontSize(seen / 20.0 + 4);
    EXPECT_EQ(seen + 80, info({ 0, 3 }).shownFontSize());
    info({ 0, 3 }).SetFontSize(seen / 20.0);
    info({ 0, 3 }).ChangeFontSize(IKFontInfo::Smaller);
    EXPECT_EQ(stepFontSize(seen, false), info({ 0, 3 }).shownFontSize());
    info({ 0, 3 }).SetFontSize(seen / 20.0);
    // The whole text grows, also out of its frame.
    info({ 0, e.frame->textstream()->GetLength() - 1 }).ChangeFontSize(IKFontInfo::Larger);
    EXPECT_EQ(stepFontSize(seen, true), info({ 0, 3 }).shownFontSize());
    EXPECT_EQ(1, e.frame->fontScale());
}

// Painting a format replaces the numbering of the target, even by none, but tab stops are only
// added: a source without them leaves those of the target alone.
TEST(TextCommands, formatPainterTakesColumnsAndNumbersAlong)
{
    Editor e("from\rto\rplain");
    TestStep step(*e.document);
    auto *text = dynamic_cast<KTextStreamBase *>(e.frame->textstream());
    TxTabStops tabs;
    tabs.positions[tabs.count++] = 3000;
    const ZVALUE block = KSharedBlock::fromBytes(&tabs, sizeof tabs);
    zav::KPropertyBagRef columns(getDefaultParaPropTable());
    columns.set(Pap::TabStops, block);
    // Gives back the reference from fromBytes() once the value is in the bag.
    KSharedBlock::unref(block);
    text->SetParaProp({ 0, 0 }, columns.get(), TxMerge, 0, 0);
    constexpr int Letters = 1, Figures = 3;
    text->SetAutonum(0, Letters, 1, 0, nullptr, nullptr);
    text->SetAutonum(5, Figures, 1, 0, nullptr, nullptr);
    // The first tab stop or 0 without any, the type of the list and the style of the number; the
    // style stays -1 if there is no number to ask for.
    const auto seen = [&](int at) {
        zbase::tv_stdptr<KTextParaBase> para;
        text->GetCurTextPara(text->LocateParaGCP(at), para.put(), nullptr);
        const auto *own = reinterpret_cast<const TxTabStops *>(para->GetPropA(Pap::TabStops, nullptr, nullptr));
        int number = -1, isOfStyle = 0, style = -1;
        para->GetNoLineNumber(&number, &isOfStyle);
        text->GetAutonum(number, isOfStyle, at, &style, nullptr, 0);
        return std::make_tuple(own ? own->positions[0] : 0, para->GetListType(nullptr), style);
    };
    // One character is enough to pick up the format of its paragraph. In the text "from" begins at
    // 0, "to" at 5 and "plain" at 8.
    const auto paint = [&](int from, int to, int length) {
        EXPECT_EQ(S_OK, KTextFormatPainter::pickUp(wholeText(e.frame).part({ from, 1 }).range()));
        EXPECT_EQ(S_OK, KTextFormatPainter::apply(wholeText(e.frame).part({ to, length }).range(), e.document->tool.get()));
    };
    paint(0, 5, 2);
    EXPECT_EQ(std::make_tuple(3000, int(TxNumberList), Letters), seen(5));
    paint(8, 5, 2);
    EXPECT_EQ(3000, std::get<0>(seen(5))) << "what stood in columns goes on doing so";
    EXPECT_EQ(int(TxNoList), std::get<1>(seen(5)));
}

// Sizes between two steps of the grid go to the next one on either side: 10.5 goes up to 12 and
// down to 10. Large sizes grow by a fifth, 120 to 144, and shrink by the same factor, 120 to 100.
// The ends hold at 1 and 4000.
TEST(TextCommands, fontSizesFollowTheGrid)
{
    // Points.
    const struct {
        double from, up, down;
    } cases[] = { { 1, 2, 1 }, { 10, 12, 9 }, { 10.5, 12, 10 }, { 12, 14, 10 }, { 20, 24, 18 }, { 20.5, 24, 20 },
        { 48, 54, 44 }, { 54, 60, 48 }, { 72, 80, 66 }, { 96, 115, 88 }, { 99, 119, 82 }, { 120, 144, 100 },
        { 4000, 4000, 3333 } };
    for (const auto &c : cases) {
        // The function counts in twentieths of a point, so 10.5 goes in as 210.
        EXPECT_EQ(c.up * 20, stepFontSize(int(c.from * 20), true)) << c.from;
        EXPECT_EQ(c.down * 20, stepFontSize(int(c.from * 20), false)) << c.from;
    }
}

// A property of several letters can only be told if they agree on it. If they don't, the answer is
// S_FALSE and the caller's value stays as it was, so callers have to compare with S_OK and not
// merely test for success.
TEST(TextFonts, sayWhatAllLettersHaveInCommon)
{
    Editor e(QStringLiteral("one two"));
    const auto fonts = [&](const TxBeanGCPRange &range) { return IKFontInfo(TextTarget({ wholeText(e.frame).part(range) })); };
    EffectList glowing;
    GlowEffect glow;
    glow.radius = 63500;
    glowing.setGlow(glow);
    {
        TestStep step(*e.document);
        ASSERT_EQ(S_OK, fonts({ 0, 3 }).SetEffectList(glowing));
    }
    EffectList found;
    EXPECT_EQ(S_OK, fonts({ 0, 3 }).GetEffectList(&found));
    EXPECT_TRUE(found == glowing);
    EffectList untouched = glowing;
    EXPECT_EQ(S_FALSE, fonts({ 0, 7 }).GetEffectList(&untouched)) << "only the first word glows";
    EXPECT_TRUE(untouched == glowing);
    EXPECT_EQ(E_INVALIDARG, fonts({ 0, 3 }).GetEffectList(nullptr));
    e.document->tool->Undo(0, 1);
    // After the Undo both words agree again, this time on having no glow.
    EXPECT_EQ(S_OK, fonts({ 0, 7 }).GetEffectList(&found));
    EXPECT_FALSE(found == glowing);
}

// With both settings the letters are stretched to the frame in width and height, whatever their
// font size; the few twips allowed are for rounding of the outlines.
TEST(TextEditing, decorativeTextOfOldDecksIsAsLargeAsItsFrame)
{
    Editor e("zebu", { 6000, 900 });
    {
        TestStep step(*e.document);
        e.frame->setPresetTextGeometry(TextPlain);
        e.frame->setFromWordArt(true);
    }
    const QRectF letters = e.visual()->calcTextRegion(nullptr, true, 0);
    EXPECT_NEAR(6000, letters.width(), 20);
    EXPECT_NEAR(900, letters.height(), 20);
}
