/*
 * Checks what texts on slides, layouts, masters and notes pages take from one another: formats,
 * arrangement, language, direction and numbers. Many tests build a Chain, change one of its pages
 * and read the outcome on another. say() fills a placeholder, setLevel() moves a paragraph to a
 * level, and sizeAt() reads a size with everything inherited taken in. Ranges are a start and a
 * length in UTF-16 units, and a paragraph mark counts as one. Changes that a test takes back with
 * Undo() are made inside a TestStep.
 */
#include "core/drawing/dl_values.h"
#include "core/runtime/settings.h"
#include "core/text/font_info.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/text_format.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"
#include "core/text/text_styles.h"
#include "core/text/text_target.h"
#include "vyn/model/design/seen_words.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/anim_text_iterator.h"
#include "vyn/model/text/master_text.h"
#include "vyn/model/text/text_fields.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QTemporaryDir>

using zbase::tv_stdptr;

namespace {

// The shape becomes a placeholder before its frame is made, as the cast expects a frame of the
// placeholder class.
VynPlaceholderTextFrame *addPlaceholder(ISlideBase *page, PlaceholderType type, int index = -1)
{
    VynIndividualShape *shape = LayoutCreator::CreateShape(page);
    LayoutCreator::BuildPlaceholder(shape, { type, -1, index });
    return dynamic_cast<VynPlaceholderTextFrame *>(shape->makeTextFrame());
}

// Replaces the whole text but its final mark, which GetLength() counts. So it can be called again
// on the same frame, and the new text takes the place of the old.
KTextStreamBase *say(drawing::AbstractTextFrame *frame, const QString &text)
{
    auto *stream = dynamic_cast<KTextStreamBase *>(frame->ensureTextStream());
    stream->InsertTextEx(0, stream->GetLength() - 1, reinterpret_cast<const WCHAR *>(text.utf16()), text.size(), nullptr, 0);
    return stream;
}

// Levels count from 0, so level 1 is the second one. GetCurPapx() is asked for the range of the
// paragraph alone.
void setLevel(KTextStreamBase *stream, int para, int level)
{
    TxBeanGCPRange range;
    stream->GetCurPapx(para, nullptr, &range, 0);
    zav::KPropertyBagRef bag(getDefaultParaPropTable());
    bag.set(Pap::Level, level);
    stream->SetParaProp(range, bag.get(), TxMerge, 0, 0);
}

// Looks at the run in which the paragraph starts; later runs of another size don't count.
int sizeAt(drawing::AbstractTextFrame *frame, int para = 0)
{
    AbstractTextStream *stream = frame->textstream();
    TxBeanGCPRange range;
    stream->GetCurPapx(para, nullptr, &range, 0);
    tv_stdptr<KTextFontBase> font;
    stream->GetCurTextFont(stream->LocateSpanGCP(range.start), font.put(), nullptr);
    int size = 0;
    font->GetSize(&size);
    return size;
}

/// One layout and one slide below one master, each with the same placeholder.
struct Chain {
    // The order is fixed: a layout needs its master, a slide its layout, and the styles are
    // reached through the master's placeholder. Pages and frames are plain pointers into p, so
    // don't keep them longer than the Chain.
    explicit Chain(PlaceholderType type)
    {
        masterPage = p.addMaster();
        layoutPage = p.addLayout(masterPage);
        page = p.addSlide(layoutPage);
        master = addPlaceholder(masterPage, type);
        layout = addPlaceholder(layoutPage, type);
        slide = addPlaceholder(page, type);
        styles = static_cast<KTextInShapeStyles *>(master->getSldMasterTxStyles());
    }
    TestPresentation p;
    IMaster *masterPage;
    ISlideLayout *layoutPage;
    ISlide *page;
    VynPlaceholderTextFrame *master, *layout, *slide;
    KTextInShapeStyles *styles;
};

}

// Masters of old files have signs for bullets; they would stand in place of digits and letters.
TEST(SlideText, numbersAreWrittenInNoSymbolFont)
{
    Chain chain(PlaceholderBody);
    KTextStreamBase *stream = say(chain.slide, QStringLiteral("a"));
    tv_stdptr<KTextParaBase> para;
    TxBeanGCPRange whole;
    stream->GetCurTextPara(0, para.put(), &whole);
    ASSERT_EQ(S_OK, para->SetBulletFont(u"Wingdings", 0));
    for (const int type : { TxBulletList, TxNumberList }) {
        // The same paragraph format serves both rounds, so Wingdings is still set as its bullet
        // font when the list becomes a numbered one.
        para->SetListType(type);
        stream->SetTextPara(&whole, 1, para.get(), TxMerge, 0, 0);
        TxLayout layout;
        layout.width = 5000;
        const auto cache = layout.layOut(stream, nullptr);
        const TxParaSource &source = cache->paragraphs()[0].layout->source();
        // The format is an index into source.formats, so it has to be checked before the next line
        // uses it.
        ASSERT_GE(source.bullet.format, 0);
        // One comparison covers both rounds: the bullet has to be in Wingdings, and the number
        // must not be.
        EXPECT_EQ(type == TxBulletList, source.formats[source.bullet.format].symbolFont == QLatin1String("Wingdings"));
    }
}

TEST(SlideText, PlaceholdersArrangeTextAsWhatTheyFollow)
{
    Chain c(PlaceholderTitle);
    using drawing::TextAnchoringType;
    // These changes are outside a TestStep; the Undo() below is about those of the slide.
    c.master->setTextAnchorType(TextAnchoringType::Middle);
    c.master->setTextInset({ 10, 20, 30, 40 });
    c.master->setFontScale(0.5);
    c.layout->setAutoFit(drawing::TextAutoFit::ShrinkText);
    // The anchor and the insets come from the master past a layout that doesn't set them, the
    // fitting from the layout itself.
    EXPECT_EQ(c.slide->textAnchorType(), TextAnchoringType::Middle);
    EXPECT_EQ(c.slide->textInset(), QMargins(10, 20, 30, 40));
    EXPECT_EQ(c.slide->autoFit(), drawing::TextAutoFit::ShrinkText);
    // The scale is a result of fitting the master's own text, so its 0.5 must not reach the slide.
    EXPECT_EQ(c.slide->fontScale(), 1);

    // Each side is inherited by itself.
    {
        // Ends with the block, so both setters make up the one step that Undo(0, 1) takes back.
        TestStep step(c.p);
        c.slide->setTextInsetLeft(5);
        c.slide->setTextAnchorType(TextAnchoringType::Bottom);
    }
    EXPECT_EQ(c.slide->textInset(), QMargins(5, 20, 30, 40));
    EXPECT_EQ(c.slide->textAnchorType(), TextAnchoringType::Bottom);
    // What the slide sets must not go up to the layout that it follows.
    EXPECT_EQ(c.layout->textAnchorType(), TextAnchoringType::Middle);
    c.p.tool->Undo(0, 1);
    EXPECT_EQ(c.slide->textInset(), QMargins(10, 20, 30, 40));
    EXPECT_EQ(c.slide->textAnchorType(), TextAnchoringType::Middle);
}

TEST(SlideText, FormatsComeFromTheNearestThatSetsThem)
{
    Chain c(PlaceholderBody);
    say(c.slide, QStringLiteral("one\rtwo"));
    setLevel(static_cast<KTextStreamBase *>(c.slide->textstream()), 1, 1);
    zav::KStyleSheet *body = c.styles->ensureSheet(TextTypeBody);
    body->ensureLevel(0, false)->setProperty(Chp::FontSize, 640);
    body->ensureLevel(1, false)->setProperty(Chp::FontSize, 560);
    // A title size on the same master, which would show up as 880 if body text looked into the
    // wrong sheet.
    c.styles->ensureSheet(TextTypeTitle)->ensureLevel(0, false)->setProperty(Chp::FontSize, 880);
    EXPECT_EQ(sizeAt(c.slide, 0), 640);
    EXPECT_EQ(sizeAt(c.slide, 1), 560);

    auto *onLayout = static_cast<KTextStreamBase *>(c.layout->ensureTextStream());
    LstStyle style;
    constexpr int sizes[] = { 480, 400, 400, 400, 400, 400, 400, 400, 400 };
    style.fontSizes = sizes;
    // Of the sizes only the 480 for the first level may be used. The second paragraph has to stay
    // at the master's 560 and must not take the 400 after it.
    style.firstLevelOnly = true;
    LayoutCreator::BuildLstStyle(onLayout, style);
    EXPECT_EQ(sizeAt(c.slide, 0), 480);
    EXPECT_EQ(sizeAt(c.slide, 1), 560);
}

TEST(SlideText, TypeOfText)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    // The last case has the type of body text, but lies on a notes page, and there the page
    // decides.
    const struct {
        ISlideBase *page;
        PlaceholderType type;
        int text;
    } cases[] = {
        { slide, PlaceholderTitle, TextTypeTitle },
        { slide, PlaceholderCenterTitle, TextTypeTitle },
        { slide, PlaceholderSubtitle, TextTypeBody },
        { slide, PlaceholderPicture, TextTypeBody },
        { slide, PlaceholderSlideNumber, TextTypeOther },
        { slide->getNotesPage(), PlaceholderBody, TextTypeNotes },
    };
    for (const auto &c : cases)
        EXPECT_EQ(addPlaceholder(c.page, c.type)->ensureTextStream()->GetTextHeader(), c.text) << c.type;
}

// The notes pane draws all letters alike: people saw "We do not agree", and had "We do agree" on paper.
TEST(SlideText, TypedNotesAreOnPaper)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    // The range 6, 3 used below is the word "all": "We do " takes the positions 0 to 5.
    KTextStreamBase *notes = say(addPlaceholder(slide->getNotesPage(), PlaceholderBody), QStringLiteral("We do all agree"));
    // The bag gets this as a bare pointer, so it is made outside the loop and lives through all
    // rounds.
    const auto white = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromQColor(Qt::white))));
    const std::pair<uint32_t, ZVALUE> looks[] = { { Chp::TextColor, reinterpret_cast<ZVALUE>(white.get()) }, { Chp::FontSize, 20 }, { Chp::Position, 400 }, { Chp::Bold, 1 } };
    for (const auto &[id, value] : looks) {
        zav::KPropertyBagRef look(getDefaultTextPropTable());
        look.set(id, value);
        notes->SetTextProp({ 6, 3 }, look.get(), TxMerge, 0, 0, nullptr);
        // Marks what follows as typed by a person, until the end of this round.
        const TxUserEdit typed(notes, true);
        notes->InsertText(6, 3, u"not", 3, nullptr, 0);
        // Of the four looks only bold may pass to the typed word. White letters, tiny ones and
        // raised ones would be seen on paper but not in the pane. From the second round on the
        // word typed over is "not", which has the same length, so the range still fits.
        EXPECT_EQ(id == Chp::Bold, notes->data().spans[notes->data().spanAt(6)].chp.value(id) == value) << id;
    }
}

// A form showed the names of a pasted list, and took the salaries below them along.
TEST(SlideText, PastedLevelsThatNobodyWouldSeeLookLikeTheFirst)
{
    Chain c(PlaceholderBody);
    KTextStreamBase *pasted = say(c.slide, QStringLiteral("Anna\rearns 4711"));
    setLevel(pasted, 1, 1);
    // The sample text has a paragraph for each of the two levels, so that the second can be
    // formatted by itself.
    KTextStreamBase *master = say(c.master, QStringLiteral("First level\rSecond level"));
    setLevel(master, 1, 1);
    // "First level" takes 0 to 10 and its mark 11, so this range lies inside the second paragraph.
    const TxBeanGCPRange second { 13, 3 };
    tv_stdptr<IKTextFont> font;
    TestStep step(c.p);
    master->GetTextFonts(&second, 0, font.put());
    font->SetSize(TxMinFontSize);
    master->SetTextFont(&second, 1, font.get(), TxMerge, 0, 0, nullptr);
    // Makes sure that the second paragraph really follows the master down to the smallest size
    // before showPasted() runs.
    EXPECT_EQ(TxMinFontSize, sizeAt(c.slide, 1));
    // The range leaves out the final mark, which was there before anything was pasted.
    showPasted(pasted, { 0, pasted->GetLength() - 1 });
    // The second line now has the size of the first, whatever the master says for its level.
    EXPECT_EQ(sizeAt(c.slide, 0), sizeAt(c.slide, 1));
}

TEST(SlideText, FormattingAMasterFormatsItsLevels)
{
    Chain c(PlaceholderBody);
    say(c.slide, QStringLiteral("one\rtwo"));
    setLevel(static_cast<KTextStreamBase *>(c.slide->textstream()), 1, 1);
    KTextStreamBase *master = say(c.master, QStringLiteral("First level\rSecond level"));
    setLevel(master, 1, 1);
    zav::KPropertyBagRef small(getDefaultTextPropTable());
    small.set(Chp::FontSize, 200);
    // Written straight into the sample text with SetTextProp() and not through a font of the
    // levels, so the slide must not follow it. It is also outside a step, and the Undo() below
    // leaves it.
    master->SetTextProp({ 0, 5 }, small.get(), TxMerge, 0, 0, nullptr);

    // Takes the way of a person's edit: get the font of a range, change it, set it again. Each
    // call is one step for Undo().
    const auto format = [&c](KTextStreamBase *stream, TxBeanGCPRange range, int size) {
        TestStep step(c.p);
        tv_stdptr<IKTextFont> font;
        stream->GetTextFonts(&range, 0, font.put());
        font->SetSize(size);
        stream->SetTextFont(&range, 1, font.get(), TxMerge, 0, 0, nullptr);
    };
    // Three letters of the second paragraph are enough to format the whole of level 1; level 0
    // keeps its default.
    format(master, { 13, 3 }, 500);
    EXPECT_EQ(sizeAt(c.slide, 0), TxDefaultFontSize);
    EXPECT_EQ(sizeAt(c.slide, 1), 500);
    EXPECT_EQ(sizeAt(c.master, 1), 500);
    // What the sample text said of its own gives way.
    format(master, { 0, 1 }, 600);
    EXPECT_EQ(sizeAt(c.slide, 0), 600);
    EXPECT_EQ(sizeAt(c.master, 0), 600);

    // On a layout it holds for the slides of that layout alone.
    KTextStreamBase *layout = say(c.layout, QStringLiteral("First level"));
    format(layout, { 0, 11 }, 700);
    EXPECT_EQ(sizeAt(c.slide, 0), 700);
    // The layout was given a size for its first level alone, so the second still comes from the
    // master.
    EXPECT_EQ(sizeAt(c.slide, 1), 500);
    EXPECT_EQ(sizeAt(c.master, 0), 600);

    // Takes back the three calls of format(). The 200 that the 600 had removed from the sample
    // text has to return as well, while the slide goes back to the default.
    c.p.tool->Undo(0, 3);
    EXPECT_EQ(sizeAt(c.slide, 0), TxDefaultFontSize);
    EXPECT_EQ(sizeAt(c.slide, 1), TxDefaultFontSize);
    EXPECT_EQ(sizeAt(c.master, 0), 200);

    // Words of several formats on one level: its size grows once.
    zav::KPropertyBagRef slanted(getDefaultTextPropTable());
    // Italics in parts of the second paragraph split its level into several runs.
    slanted.set(Chp::Italic, 1);
    for (const TxBeanGCPRange &part : { TxBeanGCPRange { 14, 3 }, TxBeanGCPRange { master->GetLength() - 1, 1 } }) // the last mark, too
        master->SetTextProp(part, slanted.get(), TxMerge, 0, 0, nullptr);
    {
        TestStep step(c.p);
        EXPECT_EQ(S_OK, IKFontInfo(TextTarget({ wholeText(c.master) })).SetFontSize(30));
        // Several runs write to the same level style here. If each run took its own step up from
        // 30, the second level would end larger than the first, so both are compared with the same
        // 640.
        EXPECT_EQ(S_OK, IKFontInfo(TextTarget({ wholeText(c.master) })).ChangeFontSize(IKFontInfo::Larger));
    }
    EXPECT_EQ(sizeAt(c.slide, 0), 640);
    EXPECT_EQ(sizeAt(c.slide, 1), 640);
}

// A footer that the slide got from its master told the language.
TEST(SlideText, newTextsAreInTheLanguageOfTheSlidesBefore)
{
    constexpr int Australian = 0xC09, German = 0x407;
    Chain c(PlaceholderBody);
    const auto mark = [](KTextStreamBase *text, int language) {
        zav::KPropertyBagRef languages(getDefaultTextPropTable());
        languages.set(Chp::Language, language);
        text->SetTextProp({ 0, text->GetLength() }, languages.get(), TxMerge, 0, 0, nullptr);
    };
    // This earlier slide is the one whose language the new text should take.
    mark(say(c.slide, QStringLiteral("Kunden")), German);
    ISlide *next = c.p.addSlide(c.layoutPage);
    // On the same slide as the new text and thus nearer to it, but a footer must not decide the
    // language.
    mark(say(addPlaceholder(next, PlaceholderFooter), QStringLiteral("Sales")), Australian);
    KTextStreamBase *text = say(addPlaceholder(next, PlaceholderBody), QStringLiteral("Umsatz"));
    // Stands for what happens after typing: the range holds the letters that were just put in.
    txFollowLetters(text, { 0, 6 });
    tv_stdptr<KTextFontBase> font;
    text->GetCurTextFont(0, font.put(), nullptr);
    EXPECT_EQ(German, int(font->GetPropA(Chp::Language, nullptr)));
}

// Slides that people took over from elsewhere made all that they wrote behind them a foreign language.
TEST(SlideText, newTextsAreInPeoplesOwnLanguageAfterSlidesOfOthers)
{
    constexpr int English = 0x409, German = 0x407;
    const QTemporaryDir folder;
    const auto write = [&](const char *name, const char *text) {
        QFile file(folder.filePath(QLatin1String(name)));
        return file.open(QFile::WriteOnly) && file.write(text) > 0;
    };
    // Tiny dictionaries written for this test, so that the outcome doesn't hang on those of the
    // machine. A .dic file starts with the number of its words.
    ASSERT_TRUE(write("de_DE.aff", "SET UTF-8\n") && write("de_DE.dic", "3\nUmsatz\nmit\nKunden\n"));
    ASSERT_TRUE(write("en_US.aff", "SET UTF-8\n") && write("en_US.dic", "2\nThe\nclocks\n"));
    SpellChecker::instance()->setFolders({ folder.path() });
    for (const int language : { German, English }) {
        // The word is in neither list, so the first answer that it is wrong shows that the
        // dictionary is in use. Until then events are processed, so that loading can go on.
        while (SpellChecker::instance()->isRight(QStringLiteral("nowhere"), language, SpellChecker::AtOnce))
            QCoreApplication::processEvents();
    }
    const struct {
        const char *typed;
        int language;
    } cases[] = { { "Umsatz mit Kunden ", German }, { "Umsatz in ", German }, { "The clocks ", English }, { "The", German } };
    // Two finished words from the English list change the language. "The" alone does not, and
    // neither does "Umsatz in ", though "in" is missing from the German list.
    for (const auto &c : cases) {
        // Made anew for each case, so that slides of one case can't tell the next its language.
        Chain chain(PlaceholderBody);
        zav::KPropertyBagRef languages(getDefaultTextPropTable());
        languages.set(Chp::Language, German);
        // The slide that was there before is German in all cases, so an English result can only
        // come from the typed words.
        say(chain.slide, QStringLiteral("Kunden"))->SetTextProp({ 0, 6 }, languages.get(), TxMerge, 0, 0, nullptr);
        const auto languageOfNew = [&chain](const char *typed) {
            KTextStreamBase *text = say(addPlaceholder(chain.p.addSlide(chain.layoutPage), PlaceholderBody), QString());
            // Letter by letter with a call after each, as when typing, because the language may
            // change on the way. The plain conversion to WCHAR is enough for these ASCII words.
            for (int i = 0; typed[i]; ++i) {
                const auto letter = WCHAR(typed[i]);
                text->InsertTextEx(i, 0, &letter, 1, nullptr, 0);
                txFollowLetters(text, { i, 1 });
            }
            tv_stdptr<KTextFontBase> font;
            text->GetCurTextFont(0, font.put(), nullptr);
            return int(font->GetPropA(Chp::Language, nullptr));
        };
        EXPECT_EQ(c.language, languageOfNew(c.typed)) << c.typed;
        // Some words in the own language, such as a list of names, don't end the other one.
        EXPECT_EQ(German, languageOfNew("Umsatz mit Kunden ")) << "after " << c.typed;
    }
    // The checker is shared with other tests, so it has to let go of the folder before
    // QTemporaryDir deletes it.
    SpellChecker::instance()->setFolders({});
}

TEST(SlideText, PartsOfAMastersFooterAreOrdinaryText)
{
    Chain c(PlaceholderFooter);
    KTextStreamBase *master = say(c.master, QStringLiteral("Footer text"));
    tv_stdptr<IKTextFont> part, whole;
    // "Footer text" has 11 letters, so the second range covers all but the final mark, and that
    // already counts as the whole.
    const TxBeanGCPRange some { 0, 6 }, all { 0, 11 };
    master->GetTextFonts(&some, 0, part.put());
    master->GetTextFonts(&all, 0, whole.put());
    // A part has formats of its own to store in the text. For the whole they go to the level, so
    // there is nothing to store and the bag is null.
    EXPECT_TRUE(static_cast<KTextFontBase *>(part.get())->GetProperty());
    EXPECT_FALSE(static_cast<KTextFontBase *>(whole.get())->GetProperty());
}

TEST(SlideText, SlidesFollowTheSizeOfAMastersFooterOfSeveralPieces)
{
    Chain c(PlaceholderSlideNumber);
    KTextStreamBase *master = say(c.master, QStringLiteral("3 / 12")), *slide = say(c.slide, QStringLiteral("4 / 12"));
    zav::KPropertyBagRef bag(getDefaultTextPropTable());
    bag.set(Chp::Bold, 1);
    // One bold letter splits the text into several runs, so that changeRuns() has more than one to
    // deal with.
    master->SetTextProp({ 0, 1 }, bag.get(), TxMerge, 0, 0, nullptr);
    const auto sizeOf = [](KTextStreamBase *text, int at) {
        tv_stdptr<KTextFontBase> font;
        text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), nullptr);
        return int(font->GetPropA(Chp::FontSize, nullptr));
    };
    // Although it is made of pieces, the target is the whole text, so the size goes to the level
    // and reaches the slide.
    TextTarget({ wholeText(c.master) }).changeRuns([](IKTextFont *font, const TextPiece &) { return font->SetSize(400); });
    EXPECT_EQ(400, sizeOf(slide, 0));
    // A single letter is a part: the 600 stays on it, and both the rest of the master's text and
    // the slide keep 400.
    TextTarget({ wholeText(c.master).part({ 0, 1 }) }).changeRuns([](IKTextFont *font, const TextPiece &) { return font->SetSize(600); });
    EXPECT_EQ(600, sizeOf(master, 0));
    EXPECT_EQ(400, sizeOf(master, 3));
    EXPECT_EQ(400, sizeOf(slide, 0)) << "a part is ordinary text";
}

TEST(SlideText, LayoutsKnowPromptsOfTheirOwn)
{
    Chain c(PlaceholderTitle);
    auto *shape = static_cast<VynIndividualShape *>(c.layout->getParent());
    // The usual prompt is no custom one, be it in another language or with a further paragraph
    // behind it.
    const std::pair<const char16_t *, bool> cases[] = { { u"Name of the chapter", true },
        { u"Modifiez le style du titre", false }, { u"Click to edit Master title style\rmore", false } };
    // All cases use the same placeholder, so the second also checks that the mark set by the first
    // goes away again.
    for (const auto &[text, custom] : cases) {
        say(c.layout, QString::fromUtf16(text));
        EXPECT_EQ(shape->placeholderValue().hasCustomPrompt(), custom) << QString::fromUtf16(text).toStdString();
    }
}

TEST(SlideText, NumbersOfSlides)
{
    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    ISlide *slides[] = { p.addSlide(layout), p.addSlide(layout), p.addSlide(layout) };
    // The three slides now have the numbers 10, 11 and 12.
    p->pageSetup()->setFirstSlideNumber(10);
    tv_stdptr<IKTextFilter> filter;
    p->getTextFilter(filter.put());
    // With 0 as id the field shows the number of the slide in the filter, with another id that of
    // the slide named.
    const auto shown = [&](ISlideBase *page, int slideId) {
        tv_stdptr<KPlaceholderFilter> field;
        _TxCreateSlideNum(slideId, filter.get(), field.put());
        // Set after the field is made, because the field has to ask the filter when its text is
        // wanted and not before.
        filter->SetSlide(page, 0);
        // Starts as null, which SysFreeString() accepts if getText() fails and leaves it alone.
        BSTR text = nullptr;
        const HRESULT hr = field->getText(&text);
        const QString answer = SUCCEEDED(hr) ? QString::fromUtf16(text) : QStringLiteral("none");
        SysFreeString(text);
        return answer;
    };
    int second = 0;
    slides[1]->getSlideId(&second);
    EXPECT_EQ(shown(slides[2], 0), QLatin1String("12"));
    // A notes page counts as its slide and gets the same number.
    EXPECT_EQ(shown(slides[2]->getNotesPage(), 0), QLatin1String("12"));
    // The field names the second slide, and that goes before the third one in the filter.
    EXPECT_EQ(shown(slides[2], second), QLatin1String("11"));
    // A layout has no number, and as values are not asked for, the field shows its sign.
    EXPECT_EQ(shown(layout, 0), QLatin1String("<#>"));
    EXPECT_EQ(shown(nullptr, 0), QLatin1String("none"));
    filter->SetFixedNumber(5);
    EXPECT_EQ(shown(slides[0], 0), QLatin1String("5"));

    // A slide's own text shows its own number, whichever slide was painted last.
    filter->SetFixedNumber(-1);
    VynPlaceholderTextFrame *number = addPlaceholder(slides[0], PlaceholderSlideNumber);
    LayoutCreator::BuildTxBody(static_cast<VynIndividualShape *>(number->getParent()), { 1, PhTextType::SlideNumber }, slides[0]);
    // The filter points to the third slide on purpose; the field on the first one still has to say
    // 10 and not 12.
    filter->SetSlide(slides[2], 0);
    const auto said = [](drawing::AbstractTextFrame *frame) {
        BSTR text = nullptr;
        // The field takes up a single position in the text, hence the range 0, 1.
        frame->textstream()->TranslateMCText(frame->textstream()->GetTextContent(0), { 0, 1 }, &text);
        const QString answer = QString::fromUtf16(text);
        SysFreeString(text);
        return answer;
    };
    EXPECT_EQ(said(number), QLatin1String("10"));

    // Copied to another presentation it counts the slides there.
    TestPresentation other;
    VynPlaceholderTextFrame *copy = addPlaceholder(other.addSlide(other.addLayout(other.addMaster())), PlaceholderSlideNumber);
    copyPlaceholderText(
        static_cast<VynIndividualShape *>(number->getParent()), static_cast<VynIndividualShape *>(copy->getParent()));
    // The other presentation has one slide and counts from 1, so a field still tied to the first
    // presentation would be found out by its 10.
    EXPECT_EQ(said(copy), QLatin1String("1"));
}

TEST(SlideText, PiecesForAnimation)
{
    TestPresentation p;
    drawing::AbstractTextFrame *frame = addPlaceholder(p.addSlide(p.addLayout(p.addMaster())), PlaceholderBody);
    // The pieces are written as start+length with a blank after each.
    const struct {
        const char16_t *text;
        // An accent of its own and both halves of an emoji stay with their letter, as in 1+2.
        // Merging joins blanks to the piece after them: "a  b" gives 1+3 in place of 1+1, 2+1 and
        // 3+1.
        IAnimTextIterator::Unit unit;
        bool merge;
        const char *pieces;
    } cases[] = {
        { u"ae\u0301b", IAnimTextIterator::Letters, false, "0+1 1+2 3+1 " },
        { u"a\U0001F600b", IAnimTextIterator::Letters, false, "0+1 1+2 3+1 " },
        { u"a  b", IAnimTextIterator::Letters, false, "0+1 1+1 2+1 3+1 " },
        { u"a  b", IAnimTextIterator::Letters, true, "0+1 1+3 " },
        { u"one two", IAnimTextIterator::Words, false, "0+3 3+1 4+4 " },
        { u"one two", IAnimTextIterator::Words, true, "0+3 3+5 " },
    };
    for (const auto &c : cases) {
        auto *stream = static_cast<KVynTextStream *>(say(frame, QString::fromUtf16(c.text)));
        const bool words = c.unit == IAnimTextIterator::Words;
        tv_stdptr<IAnimTextIterator> i;
        // The final mark is left out for letters but not for words. "one two" has 7 letters and
        // the mark, so its last word is 4+4.
        stream->createAnimTextIterator({ 0, stream->GetLength() - !words }, c.unit, i.put(), c.merge);
        std::string pieces;
        TxBeanGCPRange piece;
        // Anything but S_OK ends the loop, so the pieces are compared in number as well as in
        // place.
        while (i->Current(&piece) == S_OK) {
            pieces += std::to_string(piece.start) + '+' + std::to_string(piece.length) + ' ';
            i->Next();
        }
        EXPECT_EQ(pieces, c.pieces) << QString::fromUtf16(c.text).toStdString();
    }
}

TEST(SlideText, FinishedLinesOfAListStayAsTheyAreRead)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    // A Hebrew title makes this a slide that is read from right to left, against which the lists
    // below are checked.
    KTextStreamBase *title = say(addPlaceholder(slide, PlaceholderTitle), QStringLiteral("שערים"));
    txFollowLetters(title, { 0, 5 });
    // Without others in its list, a line that begins with a foreign name is one of the slide's.
    const struct { const char *line, *others, *added; bool toLeft; } cases[] = { { "Jaffa Gate (1538), free", "\rLions' Gate\rZion Gate", " שער", false },
        { "Tel. 02-628-2811", "\rCall Dana", " (דנה)", false }, { "BBC", "", " שידור", true }, { "", "\rLions' Gate", "12", true } };
    // The first two lines stand in lists that run to the right and stay so when Hebrew is added at
    // their end. "BBC" has no others beside it and turns to the left like the title, and so does
    // the empty line that gets just digits.
    for (const auto &c : cases) {
        const QString line = QString::fromUtf8(c.line), added = QString::fromUtf8(c.added);
        // Each case adds a list of its own to the same slide, and those of earlier cases stay
        // there.
        KTextStreamBase *list = say(addPlaceholder(slide, PlaceholderBody), line + QString::fromUtf8(c.others));
        // Typed one by one at the end of the first line, in front of its paragraph mark, with the
        // direction looked at after each letter.
        for (int i = 0; i < added.size(); ++i) {
            list->InsertTextEx(line.size() + i, 0, reinterpret_cast<const WCHAR *>(added.utf16()) + i, 1, nullptr, 0);
            txFollowLetters(list, { line.size() + i, 1 });
        }
        tv_stdptr<KTextParaBase> first;
        list->GetCurTextPara(0, first.put(), nullptr);
        EXPECT_EQ(c.toLeft, txRunsToLeft(first.get())) << c.line << c.added;
    }
}
