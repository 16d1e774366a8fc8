/*
 * Checks the calls of IKTextRangeInfo, and the font and format calls close to them, on real boxes.
 * Each test gets a range from text(), reaches the inner interface through info() and wraps changes
 * that open no undo step of their own in edit(). Results are then read back either through the
 * same interface or through the automation objects, so both views of a text have to agree.
 */
#include "vyn/automation/text/text_range.h"

#include "core/base/stream.h"
#include "core/store/trans_guard.h"
#include "core/drawing/theme.h"
#include "core/drawing/theme_agent.h"
#include "core/text/font_info.h"
#include "core/text/text_services.h"
#include "vyn/automation/shapes/shapes_for_tests.h"

using zbase::tv_stdptr;

namespace {

/// The texts of boxes as parts of the program reach them.
class TextRangeInfo : public ShapesTest {
protected:
    // Fills a new box and returns a part of its text. start counts from 1 and a length of 0 gives
    // a caret: (2, 0) in "ab" lies between the letters. The defaults of -1 stand for the whole
    // text.
    tv_stdptr<vynoldapi::TextRange> text(const char *words, int start = -1, int length = -1)
    {
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> all, part;
        box()->get_TextFrame(frame.put());
        frame->get_TextRange(all.put());
        all->put_Text(zbase::tv_bstr(words).get());
        all->Characters(start, length, part.put());
        return part;
    }
    static IKTextRangeInfo *info(const tv_stdptr<vynoldapi::TextRange> &range)
    {
        // A bare pointer without a reference of its own: the caller's range has to outlive its
        // use.
        return zbase::queryInterface<IKTextRangeInfo>(range.get()).get();
    }
    /// Within a step, as commands do.
    template <class Edit> HRESULT edit(Edit &&change)
    {
        KTransToolGuard step(&presentation->undo(), u"edit");
        const HRESULT hr = change();
        // S_FALSE counts as success here, so a change that found nothing to do ends its step as
        // done too.
        step.done = SUCCEEDED(hr);
        return hr;
    }
};

}

TEST_F(TextRangeInfo, symbolsBringTheirPartners)
{
    // caret is the position expected after the insertion behind "a". The opening bracket brings
    // its closing one and the caret stays between them, at 2. The last symbol takes two UTF-16
    // units, hence 3.
    const struct {
        uint32_t symbol;
        const char *text;
        int caret;
    } cases[] = { { 0x300A, "a\u300A\u300Bb", 2 }, { 0x2014, "a\u2014b", 2 }, { 0x1F600, "a\U0001F600b", 3 } };
    for (const auto &c : cases) {
        const auto place = text("ab", 2, 0);
        EXPECT_EQ(S_OK, edit([&] { return info(place)->InsertSymbolChar({}, c.symbol); }));
        // The stream's text includes the closing paragraph mark, which chopped(1) takes off.
        EXPECT_EQ(QString::fromUtf8(c.text), info(place)->GetTexts().stream()->text().chopped(1));
        EXPECT_EQ(c.caret, info(place)->GetSpan().start);
    }
}

TEST_F(TextRangeInfo, caretsTakeTheirWordForAWhile)
{
    // The sixth letter is the "w" of "two", so the caret lies at position 5, inside the word that
    // spans 4 to 7.
    const auto place = text("one two", 6, 0);
    EXPECT_TRUE(info(place)->SelectWordAtCaret());
    EXPECT_EQ("two", info(place)->GetTexts().text());
    EXPECT_EQ(S_OK, edit([&] { return info(place)->ReplaceText(QStringLiteral("three")); }));
    // ReplaceText has overwritten the span that SelectWordAtCaret saved, so this leads behind
    // "three", to 4 + 5 = 9, and not back to 5.
    info(place)->RestoreSavedSpan();
    EXPECT_EQ(9, info(place)->GetSpan().start);
    EXPECT_EQ(0, info(place)->GetSpan().length);
}

TEST_F(TextRangeInfo, fontsAreListedAndReplacedByName)
{
    const auto words = text("one two three");
    tv_stdptr<vynoldapi::TextRange> middle;
    tv_stdptr<vynoldapi::Font> font;
    // Letters 5 to 7 are "two". Naming the whole text first and the middle afterwards leaves three
    // runs, of which the outer two share a font.
    words->Characters(5, 3, middle.put());
    words->get_Font(font.put());
    font->put_Name(zbase::tv_bstr("Liberation Mono").get());
    middle->get_Font(font.put());
    font->put_Name(zbase::tv_bstr("Liberation Serif").get());
    EXPECT_EQ(QStringList({ "Liberation Mono", "Liberation Serif" }), info(words)->GetFontNames());
    // The run in the middle lacks the name and answers S_FALSE, yet the last run has to be reached
    // and the whole call has to give S_OK.
    EXPECT_EQ(S_OK, edit([&] { return info(words)->ReplaceFontName("Liberation Mono", "Liberation Sans"); }));
    EXPECT_EQ(QStringList({ "Liberation Sans", "Liberation Serif" }), info(words)->GetFontNames());
    // No run has the old name any more, so the same call now reports that nothing changed.
    EXPECT_EQ(S_FALSE, edit([&] { return info(words)->ReplaceFontName("Liberation Mono", "Liberation Sans"); }));
}

// part() takes positions of the stream, so this is the caret at the very start of the text,
// wherever the piece begins.
static TextTarget caretIn(const TextTarget &text) { return TextTarget({ text.first().part({ 0, 0 }) }); }

TEST_F(TextRangeInfo, lettersHaveAFaceForEachScriptAndLanguage)
{
    const auto words = text("one two");
    const TextTarget all = info(words)->GetTexts();
    // A different face in each row, so that a mix-up of slots shows.
    const struct {
        int slot, language;
        IKFontInfo::Script script;
        const WCHAR *face;
    } rows[] = { { IKTextFont::Latin, 1033, IKFontInfo::Latin, u"Liberation Sans" }, { IKTextFont::Asian, 1041, IKFontInfo::EastAsian, u"Liberation Serif" },
        { IKTextFont::Complex, 1054, IKFontInfo::Complex, u"Liberation Mono" } };
    // All three slots are filled before the first language is set, so the loop below changes
    // nothing but the language.
    for (const auto &row : rows)
        EXPECT_EQ(S_OK, edit([&] { return all.changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetName(row.face, row.slot); }); }));
    for (const auto &row : rows) {
        QString ofScript, ofLanguage;
        edit([&] { return IKFontInfo(all).SetLanguageID(row.language); });
        // Asked by script, the whole text names the face of that slot. Asked without one, at a
        // caret, the language just set has to pick the same face, though the letters are Latin
        // throughout.
        EXPECT_EQ(S_OK, IKFontInfo(all).GetScriptFontName(nullptr, &ofScript, row.script));
        EXPECT_EQ(S_OK, IKFontInfo(caretIn(all)).GetFontName(nullptr, &ofLanguage));
        EXPECT_EQ(toQString(row.face).toStdString(), ofScript.toStdString());
        EXPECT_EQ(toQString(row.face).toStdString(), ofLanguage.toStdString());
    }
}

TEST_F(TextRangeInfo, thaiTextShowsTheFontThatTheThemeHasForIt)
{
    const auto words = text("one two");
    const TextTarget all = info(words)->GetTexts();
    const QString ofTheme = QStringLiteral("Cordia New");
    const drawing::ThemeFontScheme *before = _GetFontScheme(all.stream());
    ASSERT_TRUE(before);
    // Works on a copy of the scheme, as the theme's own is const here.
    auto fonts = std::make_unique<drawing::ThemeFontScheme>(*before);
    // The collection is a copy as well, so it has to be put back with setMinorFont before the
    // change counts.
    drawing::FontCollection body = fonts->minorFont();
    body.addSupplementalFont(QStringLiteral("Thai"), ofTheme);
    fonts->setMinorFont(body);
    // release() hands the scheme over, so fonts is null afterwards. The comma drops whatever
    // setFontScheme answers and makes the step succeed.
    edit([&] { return all.frame()->getTheme()->setFontScheme(fonts.release()), S_OK; });
    edit([&] { return IKFontInfo(all).SetLanguageID(1054); });
    QString shown;
    // A name with "+" refers to the theme and has to show the font added above. A plain name is
    // shown as it is, whatever the theme says.
    for (const QString &face : { QStringLiteral("+mn-cs"), QStringLiteral("Liberation Mono") }) {
        edit([&] { return all.changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetName(wstr(face), IKTextFont::Complex); }); });
        EXPECT_EQ(S_OK, IKFontInfo(caretIn(all)).GetFontName(nullptr, &shown));
        EXPECT_EQ((face.startsWith(QLatin1Char('+')) ? ofTheme : face).toStdString(), shown.toStdString());
    }
}

TEST_F(TextRangeInfo, koreanAndEnglishShareAFontOfTheTheme)
{
    const QString face = QStringLiteral("Malgun Gothic");
    const auto words = text("\uD55C\uAD6D word");
    const TextTarget all = info(words)->GetTexts();
    auto fonts = std::make_unique<drawing::ThemeFontScheme>(*_GetFontScheme(all.stream()));
    drawing::FontCollection body = fonts->minorFont();
    // Both collections get the same face, so that a text of two scripts can have one name as its
    // answer.
    body.setLatinFont(drawing::FontCollection::Font(face));
    body.setEastAsianFont(drawing::FontCollection::Font(face));
    fonts->setMinorFont(body);
    edit([&] { return all.frame()->getTheme()->setFontScheme(fonts.release()), S_OK; });
    const std::pair<int, const WCHAR *> slots[] = { { IKTextFont::Latin, u"+mn-lt" }, { IKTextFont::Asian, u"+mn-ea" } };
    // Lambdas can't capture structured bindings by reference in C++17, hence the copies in the
    // capture list.
    for (const auto &[slot, name] : slots)
        edit([&, slot = slot, name = name] { return all.changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetName(name, slot); }); });
    // Just the first two letters, the Korean ones, change their language; the English word keeps
    // its own.
    edit([&] { return IKFontInfo(TextTarget({ all.first().part({ 0, 2 }) })).SetLanguageID(1042); });
    QString shown;
    EXPECT_EQ(S_OK, IKFontInfo(all).GetFontName(nullptr, &shown));
    EXPECT_EQ(face.toStdString(), shown.toStdString());
}

TEST_F(TextRangeInfo, levelsMoveTogetherOrNotAtAll)
{
    const auto all = text("one\rtwo");
    tv_stdptr<vynoldapi::TextRange> second;
    all->Paragraphs(2, 1, second.put());
    // The property refuses 6, while raising step by step gets as far as 9, as the end of the test
    // shows.
    EXPECT_EQ(E_INVALIDARG, second->put_IndentLevel(6));
    // Climbs until the paragraph can go no higher, which leaves the first paragraph far below it.
    while (info(second)->ChangeIndentLevel(IKTextRangeInfo::Raise) == S_OK) { }
    // One paragraph at the top is enough to hold back both, though the first still has room.
    EXPECT_FALSE(info(all)->CanChangeIndentLevel(IKTextRangeInfo::Raise));
    EXPECT_EQ(S_FALSE, info(all)->ChangeIndentLevel(IKTextRangeInfo::Raise));
    EXPECT_EQ(S_OK, info(second)->ChangeIndentLevel(IKTextRangeInfo::Lower));
    // The second paragraph was lowered from 9 to 8, so now both can rise, and it ends at 9 again.
    EXPECT_EQ(S_OK, info(all)->ChangeIndentLevel(IKTextRangeInfo::Raise));
    EXPECT_EQ("Increase Indent", lastStep());
    int32_t level = 0;
    second->get_IndentLevel(&level);
    EXPECT_EQ(9, level);
}

TEST_F(TextRangeInfo, formatsGoFromTextToText)
{
    // The target has one paragraph more than the source, to show what happens when the formats run
    // out.
    const auto from = text("title\rpoint"), to = text("A\rB\rC");
    tv_stdptr<vynoldapi::TextRange> part;
    tv_stdptr<vynoldapi::Font> font;
    tv_stdptr<vynoldapi::ParagraphFormat> paragraph;
    from->Paragraphs(1, 1, part.put());
    part->get_Font(font.put());
    font->put_Size(40);
    from->Paragraphs(2, 1, part.put());
    part->get_ParagraphFormat(paragraph.put());
    paragraph->put_Alignment(3);
    // Belongs to the frame and not to letters or paragraphs, so it shows that the frame's settings
    // travel too.
    info(from)->GetTexts().frame()->setTextInsetLeft(12345);

    tv_stdptr<IStream> format;
    ASSERT_EQ(S_OK, createStreamOnBytes({}, format.put()));
    ASSERT_EQ(S_OK, info(from)->CopyTextFormat(format.get()));
    // Needs no edit() around it, since ApplyTextFormat goes through changeTextAs, which takes the
    // step's name.
    ASSERT_EQ(S_OK, info(to)->ApplyTextFormat(format.get()));
    // "A" takes the format of "title" and "B" that of "point"; "C" has no partner and repeats the
    // last one.
    const float sizes[] = { 40, 18, 18 };
    const int alignments[] = { 2, 3, 3 };
    for (int i = 0; i < 3; ++i) {
        float size = 0;
        int32_t alignment = 0;
        to->Paragraphs(i + 1, 1, part.put());
        part->get_Font(font.put());
        part->get_ParagraphFormat(paragraph.put());
        font->get_Size(&size);
        paragraph->get_Alignment(&alignment);
        EXPECT_EQ(sizes[i], size) << i;
        EXPECT_EQ(alignments[i], alignment) << i;
    }
    EXPECT_EQ(12345, info(to)->GetTexts().frame()->textInsetLeft());
    // Formats alone are carried over; the letters of the target stay.
    EXPECT_EQ("A\rB\rC", info(to)->GetTexts().text());
}

TEST_F(TextRangeInfo, missingFontsGoToTheLettersThatTheyAreMadeFor)
{
    const struct {
        const char *font;
        bool forHan;
    } cases[] = { { "仿宋_GB2312", true }, { "SimSun", true }, { "Some Latin", false } };
    for (const auto &c : cases) {
        const auto words = text("2027年");
        tv_stdptr<vynoldapi::Font> font;
        zbase::tv_bstr asian;
        words->get_Font(font.put());
        // Set before put_Name, so that the check can tell whether put_Name replaced it: a font for
        // Han letters does, a Latin one leaves it alone.
        font->put_NameFarEast(zbase::tv_bstr("Noto Sans CJK SC").get());
        font->put_Name(zbase::tv_bstr(c.font).get());
        font->get_NameFarEast(asian.put());
        EXPECT_EQ(c.forHan, asian.toQString() == QString::fromUtf8(c.font)) << c.font;
    }
}
