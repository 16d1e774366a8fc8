// Finding, replacing and selecting all in the program's window.
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_selection.h"
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "core/layer/layer_control.h"
#include "core/maths/math_editor.h"
#include "core/runtime/texts.h"
#include "core/smartart/diagram.h"
#include "core/store/long_change.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame_control.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/commands/edit/find.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/commands/insert/symbols.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/shell/window/window_for_tests.h"
#include "core/text/text_commands.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QUrl>

// Runs the matcher over plain strings and compares where the matches start. Matches don't overlap:
// "aa" is found in "aaaa" at 0 and 2, but not at 1.
TEST(KFindTextMatcherTest, followsItsOptions)
{
    // The starts count UTF-16 units of the text as it is stored, not letters as they are seen. A
    // name written with separate accents takes eight units instead of six, so after the blank the
    // second spelling of it starts at 9.
    const struct {
        const char *text, *wanted;
        bool matchCase, wholeWords;
        std::vector<int> starts;
    } cases[] = {
        { "aaaa", "aa", false, false, { 0, 2 } },
        { "AB Ab ab", "ab", false, false, { 0, 3, 6 } },
        { "AB Ab ab", "ab", true, false, { 6 } },
        { "İpek IŞIK ışık INDIGO", "ipek", false, false, { 0 } },
        { "İpek IŞIK ışık INDIGO", "ışık", false, false, { 5, 10 } },
        { "İpek IŞIK ışık INDIGO", "indigo", false, false, { 15 } }, // English, though marked as Turkish
        { "ılık ilik", "ilik", false, false, { 5 } },
        { "Stadt Meiſter", "ſ", false, false, { 9 } }, // who writes old texts anew
        { "Stadt Meiſter", "meister", false, false, { 6 } },
        { "cats cat concat cat.", "cat", false, true, { 5, 16 } },
        { "各校学生用AI学习OpenAI。", "学生", false, true, { 2 } },
        { "各校学生用AI学习OpenAI。", "AI", false, true, { 5 } },
        { "โรงแรมคลื่นทอง", "โรงแรม", false, true, { 0 } },
        { "โรงแรมคลื่นทอง", "คลื่นทอง", false, true, { 6 } },
        { "ชอบมากและมา", "มา", false, true, { 9 } },
        { "顧客データ", "データ", false, true, { 2 } },
        { "顧客データ", "デ", false, true, {} },
        { "โรงแรมABCโรงแรม5", "โรงแรม", false, true, { 0, 9 } },
        { "โรงแรมABCโรงแรม5", "abc", false, true, { 6 } },
        { "anything", "", false, false, {} },
        { "ที่ ที", "ที", false, false, { 4 } },
        { "กำ ก", "ก", false, false, { 3 } },
        { "Dvor\u030Ca\u0301k Dvo\u0159\u00E1k", "Dvo\u0159\u00E1k", false, true, { 0, 9 } }, // as other systems write accents
        { "लड\u093Cका ल\u095Cका", "ल\u095Cका", false, true, { 0, 6 } },
        { "पढ\u093Cा प\u095Dा", "पढ\u093C", false, false, { 0, 5 } }, // the stem of a verb
        { "बड\u093Cा ब\u095Cा", "\u093C", false, false, { 2 } }, // who takes the dots away loses no letter
        { "ब\u095Cा", "ड", false, false, {} }, // another letter
        { "\uFB2C\u05B8 \u05E9\u05B8", "\u05B8", false, false, { 4 } },
        { "50\u00A0\u00B5g 50\u202F\u03BCg 50 mg", "50 \u00B5g", true, false, { 0, 6 } }, // as web pages write them
        { "Benzyl\u00ADpenicillin won\u2019t", "benzylpenicillin won't", false, true, { 0 } },
        { "\uFB02uconazole", "fluconazole", false, false, { 0 } },
        { "\uFB01lm", "ilm", false, false, {} }, // half a sign
        { "a b\u00A0c", "\u00A0", false, false, { 3 } }, // looking for these very signs
        { "\u201Ea\u201C \"b\"", "\"", false, false, { 4, 6 } },
        { "\u201Ea\u201C \"a\"", "\"a\"", false, false, { 0, 4 } },
        { "3.5 5 kg, 1.500 1\u202F500 500 5, 500.", "5", false, true, { 4, 26 } }, // no word of other numbers
        { "3.5 5 kg, 1.500 1\u202F500 500 5, 500.", "500", false, true, { 22, 29 } },
        { "Report\v2025 \v2", "report 2025", false, false, { 0 } },
        { "Report\v2025 \v2", "  ", false, false, {} },
        { "Report\v2025 \v2", "report ", false, false, {} },
        { "31.12.2025 2025,", "2025", false, true, { 6, 11 } },
        { "\u200F\u05E9\u05DC\u05D5\u05DD\u200F 5", "\u05E9\u05DC\u05D5\u05DD 5", false, false, { 1 } },
        { "\u05E9\u05C1\u05B8\u05DC\u05D5\u05B9\u05DD \uFB2A\u05DC\u05D5\u05DD", "\u05E9\u05DC\u05D5\u05DD", false, true, { 0, 8 } }, // with vowels and without
        { "مُحَمَّدٌ محمّد", "محمد", false, true, { 0, 10 } },
        { "مُحَمَّدٌ محمّد", "محمّد", false, true, { 10 } }, // who writes them means them
        { "كتـــاب", "كتاب", false, true, { 0 } },
    };
    // With whole words, "cat" is found in "cats cat concat cat." at 5 and 16: the hits in "cats"
    // and "concat" have a letter beside them, while a full stop ends a word. A figure is treated
    // alike, so the 5 within 3.5 is no match, but the 5 before a comma is one.
    for (const auto &c : cases) {
        KFindTextMatcher what;
        what.text = c.wanted, what.matchCase = c.matchCase, what.wholeWords = c.wholeWords;
        std::vector<int> starts;
        for (const TxBeanGCPRange &match : what.matchesIn(c.text))
            starts.push_back(match.start);
        // The whole lists are compared, so a match too many fails just like a missing one.
        EXPECT_EQ(c.starts, starts) << c.text;
    }
    // The pattern has four letters, yet the match has to span nine units, because the five marks
    // on the letters belong to it. A shorter match would leave marks behind that then stick to the
    // new word.
    KFindTextMatcher name;
    name.text = QStringLiteral("محمد");
    EXPECT_EQ(9, name.matchesIn(QStringLiteral("مُحَمَّدٌ"))[0].length) << "no vowel is left over when it is replaced";
    // Wide letters count as the same as narrow ones unless matchWidth is set, and then the same
    // search finds nothing.
    KFindTextMatcher wide;
    wide.text = QStringLiteral("AB");
    EXPECT_EQ(1u, wide.matchesIn(QString::fromUtf8("ＡＢ")).size());
    wide.matchWidth = true;
    EXPECT_TRUE(wide.matchesIn(QString::fromUtf8("ＡＢ")).empty());
}

// Gives the tests short ways to fill placeholders, read them and send commands. These helpers work
// on the presentation called second, with slides and placeholders counted from 0. Commands get no
// target here, so a test has to select what it wants changed first.
struct EditCommandsTest : WindowTest {
    IPresentation *document() { return second->model(); }
    // The shape is looked up anew on each call. After placeholders were removed or came back, call
    // this again instead of using an older pointer.
    VynIndividualShape *placeholder(int slide, int index)
    {
        return slidePlaceholders(document()->slides()->item(slide)).at(size_t(index));
    }
    // Inserts at position 0 and removes nothing, so a second call puts its text in front of the
    // first. Tests that loop over cases therefore empty the box at the end of a round, or look at
    // the beginning of the text only.
    void write(int slide, int index, const QString &text)
    {
        zbase::tv_stdptr<IKTextRange> range;
        AbstractTextStream *stream = placeholder(slide, index)->textFrame()->ensureTextStream();
        _TxCreateTextRange(stream, { 0, 0 }, range.put());
        range->InsertText(wstr(text), text.size(), nullptr);
    }
    QString read(int slide, int index) { return shapeText(placeholder(slide, index)); }
    // Calls the handler directly with neither options nor arguments, so the command has to find
    // its target through the selection.
    HRESULT run(ULONG id)
    {
        return commandInfo(id)->handler->Exec(nullptr, id, 0, nullptr, nullptr);
    }
    // Asks for the state of the command without running it, and reads back whether it is enabled.
    bool isOn(ULONG id)
    {
        ZVALUE on = 0;
        ICommandItem item;
        commandInfo(id)->handler->Get(id, nullptr, nullptr, &item);
        item.take(StateEnabled, &on);
        return on != 0;
    }
};

// The check begins on the selected second slide, goes on to the first one and ends there, so that
// a mistake that was passed over isn't shown again when the round closes.
TEST_F(EditCommandsTest, spellingIsCheckedOnceRound)
{
    QTemporaryDir folder;
    const auto store = [&folder](const char *name, const char *text) {
        QFile file(folder.filePath(QLatin1String(name)));
        file.open(QFile::WriteOnly);
        file.write(text);
    };
    // The first line of the word list says how many words follow. With two known words, "baad",
    // "wrod" and "wodr" are mistakes while "good" and "word" are not.
    store("en_US.aff", "SET UTF-8\n");
    store("en_US.dic", "2\ngood\nword\n");
    SpellChecker::instance()->setFolders({ folder.path() });
    insertNewSlide(nullptr);
    write(0, 0, "baad word baad");
    write(0, 1, "good wrod");
    write(1, 0, "baad wodr");
    // The start has to be the second slide, as the order of the words expected below depends on
    // it.
    selection::info()->SelectSlide(document()->slides()->item(1), 0);

    KSpellingCheckingIterator walk;
    QStringList found;
    while (walk.next()) {
        found.append(walk.mistake().word);
        // The first "baad" is passed over, since only one word has been found by then. "wodr" is
        // changed alone, and the next "baad", on the first slide, is changed everywhere.
        if (found.last() == "wodr")
            walk.change("word");
        else if (found.last() == "baad" && found.size() > 1)
            walk.changeAll("good");
    }
    // Four stops for five mistakes: changing "baad" everywhere also corrects the third one, which
    // stands behind "word" on the first slide, before the walk gets there.
    EXPECT_EQ("baad wodr baad wrod", found.join(' '));
    EXPECT_EQ("good word good", read(0, 0));
    // The "baad" that was passed over here has become "good" as well, because changing everywhere
    // reaches back to slides already visited.
    EXPECT_EQ("good word", read(1, 0));
    // One step takes back the change made everywhere, on both slides. The single change of "wodr"
    // was a step of its own and stays.
    second->undo().Undo(0, 1);
    EXPECT_EQ("baad word baad", read(0, 0));
    EXPECT_EQ("baad word", read(1, 0));
    // Before the foreign words are written, no language in the presentation lacks its word list.
    EXPECT_EQ("", KSpellingCheckingIterator::uncheckedLanguages().join(','));
    write(1, 0, "word \xD0\xB4\xD0\xBE\xD0\xBC \xCE\xB1 ");
    EXPECT_EQ("Russian (Russia)", KSpellingCheckingIterator::uncheckedLanguages().join(',')) << "pasted into English; a sign is no text";
    // The checker is shared by the whole program, and the temporary folder is deleted at the end
    // of this test, so the checker must not go on pointing there.
    SpellChecker::instance()->setFolders({});
}

// Copies say so of lowered digits, and people paste these into the search.
TEST_F(EditCommandsTest, loweredDigitsAreFoundAsTheyAreCopied)
{
    // The first formula has an ordinary digit at 3, which is lowered by formatting below. The
    // second has the lowered digit as a character of its own at 8.
    write(0, 0, "2 H2O, H\xE2\x82\x82O, Na-");
    zav::KPropertyBagRef look(getDefaultTextPropTable());
    look.set(Chp::Position, -25);
    // A negative position lowers the text. Just one unit from 3 on is changed, so the letters
    // around the digit keep their place.
    ASSERT_EQ(S_OK, placeholder(0, 0)->textFrame()->textstream()->SetTextProp({ 3, 1 }, look.get(), TxMerge, 0, 0, nullptr));
    KFindTextMatcher what;
    // Both patterns must find both spellings. The whole formula starts at 2 and 7, the digit alone
    // at 3 and 8, hence the distance of 5 in either case.
    for (const auto &[wanted, start] : { std::pair(u"H\u2082O", 2), std::pair(u"\u2082", 3) }) {
        what.text = QString::fromUtf16(wanted);
        const std::vector<TxBeanGCPRange> found = what.matchesIn(placeholder(0, 0)->textFrame());
        ASSERT_EQ(2u, found.size()) << "also where it was typed so";
        EXPECT_EQ(start, found[0].start);
        EXPECT_EQ(start + 5, found[1].start);
        // Selects the first match, the one with the formatted digit. A new iterator, which has
        // searched for nothing yet, must accept that selection as a match.
        showFoundText({ placeholder(0, 0)->textFrame(), found[0] });
        EXPECT_TRUE(KVFindReplaceIterator().takeSelected(what)) << "and can be replaced";
    }
    look.set(Chp::Position, 30);
    // Position 14 is the hyphen behind "Na". Once it is raised, it has to match the raised minus
    // of the pattern.
    ASSERT_EQ(S_OK, placeholder(0, 0)->textFrame()->textstream()->SetTextProp({ 14, 1 }, look.get(), TxMerge, 0, 0, nullptr));
    what.text = QString::fromUtf16(u"Na\u207B");
    EXPECT_EQ(1u, what.matchesIn(placeholder(0, 0)->textFrame()).size());

    // The charge has a hyphen, a real minus or a sign that is raised by itself; the last one isn't raised.
    write(0, 0, QString::fromUtf16(u"SO42- SO42\u2212 SO42\u207B SO\u2084\u00B2\u207B SO42- "));
    // Each ion takes five units and the blank behind it, so number i starts at 6 * i. The fifth
    // one is not formatted and must not be counted.
    constexpr int Length = 6, Ions = 4;
    for (int i = 0; i < Ions; ++i) {
        // Within an ion, the digit at 2 is lowered, and the two units from 3 on, the number and
        // sign of the charge, are raised. For the second ion these are the positions 8 and 9.
        for (const auto &[at, length, position] : { std::tuple(2, 1, -25), { 3, 2, 30 } }) {
            look.set(Chp::Position, position);
            ASSERT_EQ(S_OK, placeholder(0, 0)->textFrame()->textstream()->SetTextProp({ i * Length + at, length }, look.get(), TxMerge, 0, 0, nullptr));
        }
    }
    // The second pattern has a raised 4 where the ions have a lowered one. It must find nothing,
    // or the direction of the shift would be ignored.
    for (const auto &[wanted, count] : { std::pair(u"SO\u2084\u00B2\u207B", Ions), { u"SO\u2074", 0 } }) {
        what.text = QString::fromUtf16(wanted);
        EXPECT_EQ(count, int(what.matchesIn(placeholder(0, 0)->textFrame()).size()));
    }
}

// A price and its note's mark became 520\u2070.
TEST_F(EditCommandsTest, numbersThatReplacePowersAndMarksHaveNoRaisedDigits)
{
    // The last "count" characters of the old text are raised, and "raised" has one figure for each
    // character of the new text. "106" stands for a power of ten here: replaced by "107" it keeps
    // its last digit raised, which gives "001", but "1000000" is written out and has none.
    const struct {
        const char *old;
        int count; ///< of raised digits
        const char16_t *wanted;
        const char *next, *raised;
    } cases[] = { { "45001", 1, u"4500\u00B9", "5200", "0000" }, { "106", 1, u"10\u2076", "500", "000" }, { "106", 1, u"10\u2076", "107", "001" },
        { "106", 1, u"106", "1000000", "0000000" }, { "1012", 2, u"1012", "5000", "0000" }, { "106", 1, u"106", "1012", "0011" },
        { "1012", 2, u"1012", "109", "001" }, { "1099", 2, u"1099", "1199", "0011" }, { "1049", 2, u"1049", "949", "011" }, { "1020", 2, u"1020", "1120", "0011" }, { "14,50", 2, u"14,50", "20", "00" },
        { "1450", 2, u"1450", "990", "011" }, { "999", 2, u"999", "1049", "0011" } };
    for (const auto &c : cases) {
        write(0, 0, c.old);
        const TextPiece words = wholeText(placeholder(0, 0)->textFrame());
        selection::change("Superscript", [&] {
            // For "1012" with two raised digits this part starts at 2 and covers the "12".
            return TextTarget({ words.part({ int(strlen(c.old)) - c.count, c.count }) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Position, ZVALUE(30), 0); });
        });
        KFindTextMatcher what;
        what.text = QString::fromUtf16(c.wanted);
        // At least one, not exactly one: this loop doesn't empty the box, so what earlier rounds
        // left stands behind the new text and may match, too.
        EXPECT_LE(1, KVFindReplaceIterator::replaceAll(what, c.next)) << c.old;
        std::string raised;
        // The text of this round stands at the very front, so the offsets of the new number are
        // those of the text.
        for (int i = 0; c.next[i]; ++i)
            raised += words.part({ i, 1 }).font()->GetPropA(Chp::Position, nullptr) ? '1' : '0';
        EXPECT_EQ(c.raised, raised) << c.old << " by " << c.next;
    }
}

TEST_F(EditCommandsTest, newSlidesComeIntoViewAsTheirMasterSays)
{
    const KEzuSlideTransition fade { TransitionEffect::FadeSmoothly, KEzuSlideTransition::Slow };
    // The master needs its transition before the slide is inserted, since the new slide takes it
    // over at that moment.
    setSlideTransition(document()->designs()->masterItem(0), fade);
    insertNewSlide(nullptr);
    EXPECT_EQ(fade, slideTransition(document()->slides()->item(1)));
    // The slide that was there before keeps the default transition; the master's one isn't handed
    // on to existing slides.
    EXPECT_EQ(KEzuSlideTransition(), slideTransition(document()->slides()->item(0)));
}

TEST_F(EditCommandsTest, wordsAreFoundWhereTheCaretStands)
{
    // "don't" starts at 2, "care" at 8 and "much" at 14, behind the quotation mark at 13. An
    // apostrophe within a word belongs to it, but the quotes around a word do not.
    write(0, 0, "I don't care 'much'");
    const struct {
        TxBeanGCPRange selected;
        const char *word;
        int start;
    } cases[] = { { { 4, 0 }, "don't", 2 }, { { 7, 6 }, "care", 8 }, { { 15, 0 }, "much", 14 }, { { 13, 0 }, "", 0 } };
    for (const auto &c : cases) {
        // A length of 0 is a caret. The second case selects " care " from 7 to 12 with both
        // blanks, and the word found leaves them out. At 13 the caret stands between a blank and a
        // quotation mark, where there is no word.
        showFoundText({ placeholder(0, 0)->textFrame(), c.selected });
        const SpellChecker::Mistake found = wordAtCaret();
        EXPECT_EQ(c.word, found.word);
        EXPECT_EQ(c.start, found.range.start) << c.word;
    }
}

TEST_F(EditCommandsTest, searchingComesRoundOnceAndReplacingGoesOn)
{
    insertNewSlide(nullptr);
    write(0, 0, "one two one");
    write(1, 0, "One");
    selection::info()->SelectSlide(document()->slides()->item(0), 0);
    KVFindReplaceIterator search;
    KFindTextMatcher what;
    what.text = "one";
    // Returns the text found together with its start, such as "one8", or an empty string when the
    // search has come round.
    const auto foundAt = [&] {
        const bool found = search.next(what);
        return found ? KVFindReplaceIterator::selectedText() + QString::number(selection::rangeIn(selection::editedText()).start) : QString();
    };
    // The second round uses the same iterator. Once it has said that nothing more is found, it
    // must begin again and not stay at its end.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ("one0", foundAt());
        EXPECT_EQ("one8", foundAt());
        EXPECT_EQ("One0", foundAt());
        EXPECT_EQ(document()->slides()->item(1), selection::slide().get()) << "shows what it has found";
        // This call closes the round. Without it the next one would not begin anew at the slide
        // selected below.
        EXPECT_EQ("", foundAt());
        selection::info()->SelectSlide(document()->slides()->item(0), 0);
    }
    // The sorter shows no text that could be selected, so the search has to work from there as
    // well.
    getActiveDocumentWindow()->showViewType(ViewType::SlideSorter);
    EXPECT_EQ("one0", foundAt()) << "out of the thumbnails";
    // The first slide now reads "one by one two one". The matches at 0 and 7 come from the
    // replacement and are skipped, so the next one is the old word, which moved from 8 to 15.
    EXPECT_EQ(S_OK, search.replace("one by one")) << "what is new is not searched";
    EXPECT_EQ("one15", foundAt());
    KVFindReplaceIterator other;
    EXPECT_TRUE(other.takeSelected(what)) << "selecting it by hand is as good as finding it";
    what.text = "on";
    // The selection is still "one". A part of it matches "on", but the selection as a whole has to
    // be the match, or replacing would take away a letter too many.
    EXPECT_FALSE(other.takeSelected(what));
    what.text = "one";

    // The count is taken just before replacing, so the single replacement above doesn't disturb
    // the comparison.
    const int steps = second->undo().GetUndoCount();
    // Three matches on the first slide and one on the second. An empty replacement deletes the
    // words and leaves the blanks beside them.
    EXPECT_EQ(4, KVFindReplaceIterator::replaceAll(what, ""));
    EXPECT_EQ(" by  two ", read(0, 0));
    EXPECT_EQ(steps + 1, second->undo().GetUndoCount());
    // A single step has to bring back the texts of both slides.
    second->undo().Undo(0, 1);
    EXPECT_EQ("one by one two one", read(0, 0));
    EXPECT_EQ("One", read(1, 0));
}

TEST_F(EditCommandsTest, replacingAllCanBeStoppedBetweenAnyTwo)
{
    write(0, 0, "one by one two one");
    KFindTextMatcher what;
    what.text = "one";
    int breaks = 0;
    // The callback answers whether to go on. It agrees twice and refuses at the third call, while
    // the text has three matches, so the work ends before it is complete.
    const ChangeBreaks stop([&breaks] { return ++breaks < 3; });
    selection::change("Replace", [&] {
        // Breaks have to be allowed for as long as the texts are being replaced, so this object
        // lives until the end of the step.
        const BreaksAllowed betweenWords(true);
        // A stopped run reports -1, which can't be mistaken for a number of replacements.
        EXPECT_EQ(-1, replaceAllTexts(document(), what, "three"));
        // The failure code makes the surrounding step fail. The words that were already replaced
        // are taken back with it, as the unchanged text below shows.
        return E_ABORT;
    });
    EXPECT_EQ(3, breaks);
    EXPECT_EQ("one by one two one", read(0, 0));
}

TEST_F(EditCommandsTest, searchingGoesThroughNotesAndOn)
{
    // The first slide gets no text of its own, so the first match can only come from its notes.
    insertNewSlide(nullptr);
    write(1, 0, "one");
    // Both notes pages get a body with the word "none". It contains "one" at 1, so a match in the
    // notes can be told from the match at 0 on the slide.
    for (int i = 0; i < 2; ++i) {
        zbase::tv_stdptr<INotesPage> notes;
        document()->slides()->item(i)->queryNotesPage(notes.put());
        const Xfrm place { 685800, 4400550, 5486400, 3600450 };
        VynIndividualShape *body = LayoutCreator::BuildOneShape(notes.get(), -1, { PlaceholderBody }, &place, {});
        body->makeTextFrame()->ensureTextStream()->InsertText(0, 0, wstr(QStringLiteral("none")), 4, nullptr, 0);
    }
    selection::info()->SelectSlide(document()->slides()->item(0), 0);
    KVFindReplaceIterator search;
    KFindTextMatcher what;
    what.text = "one";
    QString found;
    // The limit on the length ends the loop even if the search should go round for ever; the three
    // matches expected stay below it.
    while (found.size() < 20 && search.next(what))
        found += QStringLiteral(" %1:%2").arg(selection::view()->GetKind()).arg(selection::rangeIn(selection::editedText()).start);
    // The order is the notes of the first slide, the second slide itself and then its notes, and
    // the view changes along with each match.
    EXPECT_EQ(QStringLiteral(" %1:1 %2:0 %1:1").arg(NotesView).arg(SlideView), found);
    // Three places are replaced by texts that contain the pattern twice each. Counting the new
    // words, too, would give more than three or go on without end.
    EXPECT_EQ(3, KVFindReplaceIterator::replaceAll(what, "one one")) << "what is new is not replaced again";
}

TEST_F(EditCommandsTest, fieldsAreNeverFoundNorReplaced)
{
    write(0, 0, "2*3");
    // Puts the caret behind the 3, so that the slide number is inserted as a field at the end of
    // the text.
    showFoundText({ placeholder(0, 0)->textFrame(), { 3, 0 } });
    ASSERT_EQ(S_OK, run(CmdSlideNumber));
    KFindTextMatcher what;
    what.text = "*";
    // Only the typed asterisk may count. The field must neither match nor be replaced, and the
    // next line makes sure that it is still there.
    EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, " by "));
    EXPECT_EQ(1, placeholder(0, 0)->textFrame()->ensureTextStream()->GetPlaceholderCount());
}

TEST_F(EditCommandsTest, lettersOfFormulasAreWordsByThemselves)
{
    // Writing nothing looks pointless, but it makes sure that the frame has a text stream before
    // the formula is inserted.
    write(0, 0, "");
    drawing::AbstractTextFrame *frame = placeholder(0, 0)->textFrame();
    selection::change("Formula", [frame] {
        TxBeanGCPRange start { 0, 0 };
        return omath::MathEditor(frame).insert(start, QStringLiteral("ax+25x+sin x"));
    });
    // Variables are words letter by letter, so "x" is found three times although it follows "a"
    // and "25" without a blank. Numbers and names of functions hold together: "25" and "sin" are
    // found, "5" and "in" are not.
    const struct {
        const char *wanted;
        int count;
    } cases[] = { { "x", 3 }, { "a", 1 }, { "ax", 1 }, { "in", 0 }, { "sin", 1 }, { "5", 0 }, { "25", 1 } };
    for (const auto &c : cases) {
        KFindTextMatcher what;
        what.text = c.wanted, what.wholeWords = true;
        EXPECT_EQ(size_t(c.count), what.matchesIn(frame).size()) << c.wanted;
    }
}

TEST_F(EditCommandsTest, replacedFormulasHaveOnlyTheirDigitsLow)
{
    // The last column has one figure for each character of the new text, 1 for a lowered one. A
    // formula with more digits, such as "H3PO4", gets both of them lowered, while "HCl" has none
    // to lower.
    const struct {
        const char *formula, *next, *low;
    } cases[] = { { "CaCO3", "MgCO3", "00001" }, { "H2SO4", "HCl", "000" }, { "H2SO4", "H2SO4 (conc.)", "0100100000000" }, { "H2SO4", "H3PO4", "01001" } };
    for (const auto &c : cases) {
        write(0, 0, c.formula);
        const TextPiece words = wholeText(placeholder(0, 0)->textFrame());
        selection::change("Subscript", [&] {
            // In ASCII the digits come before "A", so this lowers the digits of a formula and sets
            // its letters explicitly to the normal line.
            for (int i = 0; c.formula[i]; ++i)
                TextTarget({ words.part({ i, 1 }) }).changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Position, ZVALUE(c.formula[i] < 'A' ? -25 : 0), 0); });
            return S_OK;
        });
        KFindTextMatcher what;
        what.text = c.formula;
        EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, c.next));
        EXPECT_EQ(c.next, read(0, 0));
        std::string low;
        // Only a negative position counts as low. Checking for anything but 0 would let a raised
        // digit pass for a lowered one.
        for (int i = 0; c.next[i]; ++i)
            low += int(words.part({ i, 1 }).font()->GetPropA(Chp::Position, nullptr)) < 0 ? '1' : '0';
        EXPECT_EQ(c.low, low) << c.formula << " by " << c.next;
        what.text = c.next;
        // Replaces the new formula by nothing to empty the box, because the next round writes in
        // front of what is left and expects exactly one match.
        KVFindReplaceIterator::replaceAll(what, "");
    }
}

TEST_F(EditCommandsTest, replacedWordsLookLikeTheirForerunners)
{
    // The last column holds the letters that are bold afterwards. "river" keeps its weight when
    // only the quotation marks around it change, "water" takes it over as the second of three
    // words, and an added bracket looks like the letter before it.
    const struct {
        const char16_t *old, *next, *bold;
    } cases[] = { { u"the \"river\" is", u"the \u201Eriver\u201C is", u"river" }, { u"\"river\"", u"\u00AB\u00A0river\u00A0\u00BB", u"river" },
        { u"the river is", u"a water was", u"water" }, { u"the river", u"(the river)", u"river)" } };
    for (const auto &c : cases) {
        const QString old = QString::fromUtf16(c.old), next = QString::fromUtf16(c.next);
        write(0, 0, old);
        const TextPiece words = wholeText(placeholder(0, 0)->textFrame());
        selection::change("Bold", [&] {
            // The word stands at a different place in each case, at 5 between quotation marks in
            // the first one, so its start is looked up.
            return TextTarget({ words.part({ old.indexOf("river"), 5 }) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Bold, ZVALUE(1), 0); });
        });
        KFindTextMatcher what;
        what.text = old;
        EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, next));
        EXPECT_EQ(next, read(0, 0));
        QString bold;
        // Collects the bold characters of the new text in their order. A blank or quotation mark
        // that became bold by mistake would show up in the result as well.
        for (int i = 0; i < next.size(); ++i)
            bold += words.part({ i, 1 }).font()->GetPropA(Chp::Bold, nullptr) ? next.mid(i, 1) : QString();
        EXPECT_EQ(QString::fromUtf16(c.bold).toStdString(), bold.toStdString()) << next.toStdString();
        what.text = next;
        KVFindReplaceIterator::replaceAll(what, "");
    }
}

TEST_F(EditCommandsTest, replacedDosesStayBesideTheirUnits)
{
    // A plain blank in the pattern also matches a fixed blank or a line break, and the new text
    // keeps the one that stood there. If the pattern itself has the fixed blank, the replacement
    // is taken as it is typed.
    const struct {
        const char *text, *wanted, *next, *result;
    } cases[] = {
        { "50\u00A0mg", "50 mg", "125 mg", "125\u00A0mg" },
        { "50\u00A0mg", "50\u00A0mg", "50 mg", "50 mg" }, // the blank itself is what shall change
        { "Report\v2025", "Report 2025", "Report 2026", "Report\v2026" },
        { "Report\v2025", "Report 2025", "Yearbook 2026", "Yearbook\v2026" },
    };
    for (const auto &c : cases) {
        write(0, 0, c.text);
        KFindTextMatcher what;
        what.text = c.wanted;
        EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, c.next));
        // Compares the whole text, not just the new words, so nothing of an earlier round may
        // remain in the box.
        EXPECT_EQ(c.result, read(0, 0)) << c.text;
        what.text = c.result;
        KVFindReplaceIterator::replaceAll(what, "");
    }
}

TEST_F(EditCommandsTest, lettersOfSymbolFontsAreFoundAsTheyLook)
{
    // The letter m set in the Symbol font looks like a Greek mu. So "50 mg" isn't found in the
    // first case, while a search for the micro sign finds it.
    const struct {
        const char *wanted, *next, *result;
        int count;
    } cases[] = { { "50 mg", "25 mg", "50 mg", 0 }, { "50 \u00B5g", "25 \u00B5g", "25 mg", 1 }, { "\u00B5g", "mg", "50 mg", 1 } };
    for (const auto &c : cases) {
        write(0, 0, "50 mg");
        const TextPiece words = wholeText(placeholder(0, 0)->textFrame());
        selection::change("Font", [&] {
            // The unit at 3 is the "m"; the number and the "g" keep their ordinary font.
            return TextTarget({ words.part({ 3, 1 }) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetName(u"Symbol", IKTextFont::Latin); });
        });
        KFindTextMatcher what;
        what.text = c.wanted;
        EXPECT_EQ(c.count, KVFindReplaceIterator::replaceAll(what, c.next)) << c.wanted;
        if (c.count) {
            // In the second case the stored letter is still an "m", because it goes on in the
            // Symbol font. In the third one it is an "m" as well, but now in a font where it looks
            // like one.
            EXPECT_EQ(c.result, read(0, 0));
            what.text = c.next;
            EXPECT_EQ(1u, what.matchesIn(placeholder(0, 0)->textFrame()).size()) << "looks so, too";
        }
        // Deletes by range and not by searching, as the first case replaces nothing and leaves its
        // text behind. The last unit of the stream closes the paragraph and stays.
        words.part({ 0, words.stream()->GetLength() - 1 }).range()->DeleteText(0);
    }
}

TEST_F(EditCommandsTest, replacedPricesKeepTheirBoldFiguresAndRaisedCents)
{
    // The first figure of a price is bold and its last two are raised. From "9,50" to "15,90" both
    // figures before the comma become bold, because the whole amount was bold before. From "14,50"
    // only the first one was, and so it stays. A word instead of a price has no cents to raise.
    const struct {
        const char *price, *next, *raised, *bold;
    } cases[] = { { "14,50", "15,90", "00011", "10000" }, { "5,90", "6,20", "0011", "1000" }, { "9,50", "15,90", "00011", "11000" },
        { "10,00", "9,50", "0011", "1000" }, { "9,50", "free", "0000", "1111" } };
    for (const auto &c : cases) {
        const int length = int(strlen(c.price));
        write(0, 0, c.price);
        const TextPiece words = wholeText(placeholder(0, 0)->textFrame());
        selection::change("Superscript", [&] {
            return TextTarget({ words.part({ length - 2, 2 }) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Position, ZVALUE(30), 0); });
        });
        selection::change("Bold", [&] {
            // Sets the weight of each character explicitly, so the others are surely not bold,
            // whatever they took over when they were inserted.
            for (int i = 0; i < length; ++i)
                TextTarget({ words.part({ i, 1 }) }).changeFonts([i](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Bold, i == 0, 0); });
            return S_OK;
        });
        KFindTextMatcher what;
        what.text = c.price;
        EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, c.next));
        std::string raised, bold;
        for (int i = 0; c.next[i]; ++i) {
            raised += words.part({ i, 1 }).font()->GetPropA(Chp::Position, nullptr) ? '1' : '0';
            bold += words.part({ i, 1 }).font()->GetPropA(Chp::Bold, nullptr) ? '1' : '0';
        }
        EXPECT_EQ(c.raised, raised) << c.price << " by " << c.next;
        EXPECT_EQ(c.bold, bold) << c.price << " by " << c.next;
        // The new price is removed before the next round, which has to find exactly one match.
        what.text = c.next;
        KVFindReplaceIterator::replaceAll(what, "");
    }
}

TEST_F(EditCommandsTest, otherWordsBeginAnotherSearch)
{
    for (int i = 0; i < 2; ++i)
        insertNewSlide(nullptr);
    write(0, 0, "alpha");
    write(1, 0, "middle");
    write(2, 0, "beta");
    // Starting in the middle matters: "alpha" is reached only after the search has passed the end
    // and gone on from the first slide.
    selection::info()->SelectSlide(document()->slides()->item(1), 0);
    KVFindReplaceIterator search;
    KFindTextMatcher what;
    // If the second word went on in the round of the first, the search would have passed the third
    // slide already and would end at the second one without finding "beta". Other words must
    // therefore start a round of their own.
    for (const char *word : { "alpha", "beta" }) {
        what.text = word;
        EXPECT_TRUE(search.next(what)) << word;
    }
}

TEST_F(EditCommandsTest, titlesOfChartsAreSearchedAndReplacedLikeOtherTexts)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    chart::KCTChartLayer *layer = charts::active()->chart();
    // The title is set as a step of its own, which the last lines of this test must not take back.
    charts::change("Title", [](chart::Node &root) { chart::setTitle(*root.make("c:chart"), QStringLiteral("Old sales")); });
    // Reads the title out of the chart as it is shown now, so this can be called again after each
    // change.
    const auto title = [layer] { return chart::plainText(layer->shown().find("c:chart/c:title/c:tx/c:rich/a:p")->toFragment()); };
    // The command goes on to the next way of writing at each call, from "Old sales" to capitals,
    // to small letters and then to a capital for each word.
    for (const char *letters : { "OLD SALES", "old sales", "Old Sales" }) { // beside words that come from the data
        EXPECT_EQ(S_OK, run(CmdChangeCase));
        EXPECT_EQ(letters, title());
    }
    // Three calls made three steps, and taking them back gives "Old sales" again for the searches
    // below.
    second->undo().Undo(0, 3);
    charts::active()->selectElement({ chart::Part::Title });
    EXPECT_EQ(S_OK, run(CmdSelectAll));
    EXPECT_EQ("Old sales", KVFindReplaceIterator::selectedText()) << "not the slide's shapes";
    KVFindReplaceIterator search;
    KFindTextMatcher what;
    what.text = "sales";
    // The whole title is selected at this moment. The search still has to find the word inside it.
    ASSERT_TRUE(search.next(what));
    EXPECT_EQ("sales", KVFindReplaceIterator::selectedText());
    EXPECT_EQ(S_OK, search.replace("boats"));
    EXPECT_EQ("Old boats", title());
    what.text = "old";
    EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, "New"));
    EXPECT_EQ("New boats", title());
    // Replacing one word and replacing all of them were two steps, so two are taken back. The
    // title itself stays because it was set before them.
    second->undo().Undo(0, 1);
    second->undo().Undo(0, 1);
    EXPECT_EQ("Old sales", title());
}

TEST_F(EditCommandsTest, namesInTheDataOfChartsAreReplacedToo)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    chart::KCTChartLayer *layer = charts::active()->chart();
    // Kept to show at the end that undoing brings back the names exactly.
    const QStringList before = layer->dataNames();
    const QString series = layer->source()->groups.front().series.front().name, category = layer->source()->groups.front().series.front().categories.front();
    KFindTextMatcher what;
    what.text = category;
    KVFindReplaceIterator search;
    // Stepping from match to match doesn't stop at names from the data. The page is listed among
    // those with unseen text instead, so that people can be told of it.
    EXPECT_FALSE(search.next(what));
    EXPECT_EQ(1u, pagesWithUnseenText(selection::presentation(), what).size());
    // The categories are shared by the series, so this is one replacement although several series
    // show the name.
    EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, "Poland"));
    what.text = series;
    EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, "Ships"));
    for (const chart::Series &each : layer->source()->groups.front().series)
        EXPECT_EQ("Poland", each.categories.front());
    // The sheet behind the chart has to change along with the chart. The names of the series are
    // in its first row and the categories in its first column.
    EXPECT_EQ("Ships", layer->workbook()->cell(0, 1).text);
    EXPECT_EQ("Poland", layer->workbook()->cell(1, 0).text);
    what.text = "Poland";
    EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, QStringLiteral("广州")));
    // First the chart is selected, then only its slide. The command must reach the data either
    // way, and undoing in between gives both rounds the same start.
    for (const bool isSelected : { true, false }) {
        if (!isSelected)
            selection::info()->SelectSlide(document()->slides()->item(0), 0);
        EXPECT_EQ(S_OK, run(CmdTranslateToTraditionalChinese)) << isSelected;
        EXPECT_EQ("廣州", layer->workbook()->cell(1, 0).text);
        EXPECT_EQ("廣州", layer->source()->groups.front().series.front().categories.front());
        second->undo().Undo(0, 1);
    }
    // The three replacements are taken back one by one. The conversions were already undone within
    // the loop.
    second->undo().Undo(0, 1);
    second->undo().Undo(0, 1);
    second->undo().Undo(0, 1);
    EXPECT_EQ(before, layer->dataNames());
}

TEST_F(EditCommandsTest, alternativeTextsAndSectionsAreReplacedToo)
{
    zbase::tv_stdptr<ISections> sections;
    insertNewSlide(nullptr);
    // The section has to begin at the second slide, so that its name and the texts of the box
    // count for two different pages.
    selection::info()->SelectSlide(document()->slides()->item(1), 0);
    run(CmdAddSection);
    document()->getSections(sections.put());
    selection::change("Rename", [&] { return sections->getSection(1)->setName(u"For Hansen"); });
    drawing::AbstractShape *box = placeholder(0, 0);
    box->setTitle("Offer for Hansen");
    box->setDescription("Hansen and hansen");
    KFindTextMatcher what;
    what.text = "Hansen";
    EXPECT_EQ(2u, pagesWithUnseenText(selection::presentation(), what).size());
    // One match in the name of the section, one in the title of the box and two in its
    // description, as the case of letters doesn't matter here.
    EXPECT_EQ(4, KVFindReplaceIterator::replaceAll(what, "Okonkwo"));
    EXPECT_EQ("For Okonkwo", toQString(sections->getSection(1)->getName()));
    EXPECT_EQ("Offer for Okonkwo, Okonkwo and Okonkwo", box->title() + ", " + box->description());
    // The section and the box are changed in one step, so a single one has to restore both.
    second->undo().Undo(0, 1);
    EXPECT_EQ("Offer for Hansen, Hansen and hansen", box->title() + ", " + box->description());
    EXPECT_EQ("For Hansen", toQString(sections->getSection(1)->getName()));
}

TEST_F(EditCommandsTest, nobodyOverlooksNamesInCommentsAndProperties)
{
    KFindTextMatcher what;
    what.text = "Hansen";
    // The properties are read again at each call, as the test changes them in between.
    const auto isWritten = [&] {
        const QStringList texts = writtenProperties(second);
        return std::any_of(texts.begin(), texts.end(), [&](const QString &text) { return !what.matchesIn(text).empty(); });
    };
    insertNewSlide(nullptr);
    zbase::tv_stdptr<IComments> comments;
    zbase::tv_stdptr<IComment> comment;
    document()->slides()->item(1)->getComments(comments.put());
    // The comma makes the result of setting the text the result of the step.
    selection::change("New Comment", [&] { return comments->Add(comment.put()), comment->SetText(u"Is it Hansen or Hanssen?"); });
    // Just the slide with the comment is listed, although the presentation has two.
    EXPECT_EQ(std::vector<ISlideBase *> { document()->slides()->item(1) }, slidesWithComment(document(), what));
    write(0, 0, "Hansen");
    EXPECT_EQ("Hansen", second->title());
    EXPECT_FALSE(isWritten()) << "the title follows its slide";
    // Once the title is set by itself, it no longer comes from the slide and has to be reported as
    // written.
    setDocumentProperty(second->properties(BuiltinProperties), PropTitle, KVariant(QStringLiteral("For Hansen")));
    EXPECT_TRUE(isWritten());
}

TEST_F(EditCommandsTest, dataOfChartsBelongToTheirPresentationAlsoWhileAnotherIsInFront)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    chart::KCTChartLayer *layer = charts::active()->chart();
    // Both presentations start out as saved, so a mark on the wrong one could be seen afterwards.
    second->setSaved(true);
    first->setSaved(true);
    const int steps = second->undo().GetUndoCount(), others = first->undo().GetUndoCount();
    // Brings the other presentation to the front, while the chart still belongs to the second one.
    // The history has to be found through the chart, not through the active window.
    static_cast<vynoldapi::DocumentWindow *>(first->documentWindows()->activeWindow())->Activate();
    ASSERT_EQ(first, program->application->activePresentation());
    charts::changeData(layer, "Data", [](chart::Node &root, chart::Workbook &) { chart::setTitle(*root.make("c:chart"), QStringLiteral("New")); });
    EXPECT_EQ(steps + 1, second->undo().GetUndoCount());
    EXPECT_FALSE(second->isSaved()) << "or it closes without a question";
    // The presentation in front gets no step, or undoing there would change a chart in another
    // document.
    EXPECT_EQ(others, first->undo().GetUndoCount());
    EXPECT_EQ(second->GetTextTransactionTool(), charts::historyOf(layer));
}

TEST_F(EditCommandsTest, allShapesOrAllSlidesAreSelected)
{
    constexpr ULONG SelectAll = CmdSelectAll;
    insertNewSlide(nullptr);
    KVDocumentWindow *own = getActiveDocumentWindow();
    // The same command does different things in different panes, so the pane is activated first:
    // shapes in the slide, slides in the list.
    own->findPaneByKind(SlideView)->Activate();
    run(SelectAll);
    EXPECT_EQ(int(slidePlaceholders(document()->slides()->item(1)).size()), selection::shapes().size());
    own->findPaneByKind(ThumbnailsView)->Activate();
    run(SelectAll);
    EXPECT_EQ(2u, selection::slides().size());
    // Selecting all slides doesn't change which of them is the current one.
    EXPECT_EQ(document()->slides()->item(1), selection::slide().get());
}

TEST_F(EditCommandsTest, whoeverInsertsFromTheListOfSlidesGoesOnInTheSlide)
{
    KVDocumentWindow *own = getActiveDocumentWindow();
    // A table and a chart are inserted by different code, and both have to move the focus from the
    // list to the slide.
    for (const auto &insert : std::vector<std::function<HRESULT()>> { [] { return tables::insert(2, 2); },
             [] { return charts::insert({ chart::ColumnClustered, {} }); } }) {
        // Activated again in each round, since the insertion before has left the slide in front.
        own->findPaneByKind(ThumbnailsView)->Activate();
        EXPECT_EQ(S_OK, insert());
        EXPECT_EQ(SlideView, own->activePane()->GetKind()) << "or Delete would take the slide";
        EXPECT_EQ(1, selection::shapes().size());
    }
}

TEST_F(EditCommandsTest, sectionsAreMadeMovedAndRemovedWithTheirSlides)
{
    enum { Add = CmdAddSection, RemoveAll = CmdRemoveAllSections, MoveUp = CmdMoveSectionUp, RemoveWithSlides = CmdRemoveSectionAndSlides };
    for (int i = 0; i < 3; ++i)
        insertNewSlide(nullptr);
    // The ranges are made anew at each call and count the sections from 1, so the result lists the
    // slides of each section in their order.
    const auto sizes = [&] {
        const KSectionRanges ranges(document());
        std::vector<int> all;
        for (int i = 1; i <= ranges.count(); ++i)
            all.push_back(ranges.size(i));
        return all;
    };
    selection::info()->SelectSlide(document()->slides()->item(1), 0);
    run(Add);
    // The new section starts at the selected second slide. The slide before it gets a section,
    // too, which makes 1 and 3 out of four slides.
    EXPECT_EQ((std::vector<int> { 1, 3 }), sizes());
    EXPECT_EQ(1u, selection::slides().size()) << "only the chosen slide stays chosen";
    KVDocumentWindow *own = getActiveDocumentWindow();
    own->focusSection(2);
    run(MoveUp);
    EXPECT_EQ((std::vector<int> { 3, 1 }), sizes());
    // The focus moves along with the section, which is now the first one, so the next command
    // removes that one with its three slides.
    EXPECT_EQ(1, own->GetCurrentSectionIndex());
    run(RemoveWithSlides);
    EXPECT_EQ(std::vector<int> { 1 }, sizes());
    second->undo().Undo(0, 1);
    own->focusSection(2);
    run(RemoveWithSlides);
    EXPECT_EQ(std::vector<int> { 3 }, sizes());
    EXPECT_EQ(1u, selection::slides().size()) << "nobody chose the section before";
    second->undo().Undo(0, 1);
    EXPECT_EQ((std::vector<int> { 3, 1 }), sizes());
    // This is the last slide of the first section, so what is inserted behind it stands right at
    // the border to the next one.
    selection::info()->SelectSlide(document()->slides()->item(2), 0);
    // The callback gets the position for its first slide and places the second one behind it. If
    // the first insertion fails, the second one isn't tried.
    EXPECT_EQ(S_OK, insertBehindSelection("two", [](IPresentation *presentation, int at) {
        zbase::tv_stdptr<ISlide> one, other;
        const HRESULT hr = insertSlide(presentation, at, one.put());
        return hr == S_OK ? insertSlide(presentation, at + 1, other.put()) : hr;
    }));
    EXPECT_EQ((std::vector<int> { 5, 1 }), sizes()) << "all of them join the section before";
    // Success without a new slide is reported as S_FALSE, which tells it from a real insertion.
    EXPECT_EQ(S_FALSE, insertBehindSelection("none", [](IPresentation *, int) { return S_OK; }));
    // Who selects everything means the sections, too, but only as long as everything is selected.
    KVPane *list = own->findPaneByKind(ThumbnailsView);
    list->Activate();
    run(CmdSelectAll);
    // With everything selected, deleting the slides has to take their sections away as well, so no
    // empty ones are left.
    list->OnKeyboard(KeyDown, KeyDelete, 0);
    EXPECT_TRUE(sizes().empty());
    second->undo().Undo(0, 1);
    run(CmdSelectAll);
    // Choosing one slide ends the selection of everything. Only that slide may go then, and the
    // first section shrinks from five to four.
    selection::info()->SelectSlide(document()->slides()->item(2), 0);
    list->OnKeyboard(KeyDown, KeyDelete, 0);
    EXPECT_EQ((std::vector<int> { 4, 1 }), sizes());
    second->undo().Undo(0, 1);
    run(RemoveAll);
    EXPECT_TRUE(sizes().empty());
    // After both deletions are undone there are six slides, four from the start and two inserted,
    // so the last one has the index 5.
    EXPECT_NE(nullptr, document()->slides()->item(5)) << "slides stay";
}

// Its slides landed behind the first one of the next section, where nobody saw them while that was closed.
TEST_F(EditCommandsTest, aSectionThatIsCutComesBackToItsPlace)
{
    for (int i = 0; i < 4; ++i)
        insertNewSlide(nullptr);
    // Sections begin at the second and at the fourth of five slides, which gives 1, 2 and 2
    // slides.
    for (const int first : { 1, 3 }) {
        selection::info()->SelectSlide(document()->slides()->item(first), 0);
        run(CmdAddSection);
    }
    const auto sizes = [&] {
        const KSectionRanges ranges(document());
        return std::vector<int> { ranges.size(1), ranges.size(2), ranges.size(3) };
    };
    ASSERT_EQ((std::vector<int> { 1, 2, 2 }), sizes());
    KVDocumentWindow *own = getActiveDocumentWindow();
    own->findPaneByKind(ThumbnailsView)->Activate();
    // One section from the middle, then the first and the last, as each has other neighbours that
    // its slides could slip into.
    for (const int section : { 2, 1, 3 }) {
        for (const bool isOpen : { true, false }) {
            // A closed section hides its slides, so both states are tried.
            own->SetSectionExpanded(section, isOpen);
            own->focusSection(section);
            EXPECT_EQ(S_OK, run(CmdCut));
            // Cutting leaves the section in place without slides. That is what lets the slides
            // find their way back.
            EXPECT_EQ(0, sizes()[size_t(section - 1)]);
            EXPECT_EQ(S_OK, run(CmdPaste));
            EXPECT_EQ((std::vector<int> { 1, 2, 2 }), sizes()) << section << isOpen;
        }
    }
    // Slides 1 and 3 are the first of their sections, 2 and 4 the last. On pasting, each of them
    // has to land on the right side of the border.
    for (const int slide : { 1, 2, 3, 4 }) {
        selection::info()->SelectSlide(document()->slides()->item(slide), 0);
        run(CmdCut);
        run(CmdPaste);
        EXPECT_EQ((std::vector<int> { 1, 2, 2 }), sizes()) << slide;
    }
}

TEST_F(EditCommandsTest, resetGivesPlaceAndLookBackButNoText)
{
    constexpr ULONG Reset = CmdResetSlide;
    insertNewSlide(nullptr);
    VynIndividualShape *title = placeholder(1, 0);
    // The "1" at the end has the index 4 and plays the number of a footnote.
    write(1, 0, "kept1");
    // Takes the placeholder anew at each call, so it can be used after the reset as well.
    const auto letter = [&](int at) { return wholeText(placeholder(1, 0)->textFrame()).part({ at, 1 }); };
    TextTarget({ letter(4) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Position, 30, 0); });
    TextTarget({ letter(0) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Bold, 1, 0); });
    // The place that the layout gives is noted before the shape is moved, and the reset has to
    // lead back to it.
    const QRectF before = title->transform2DFetcher()->rect();
    title->setOffset({ 0, 0 });
    title->setExtents({ 100000, 100000 });
    title->setFill(drawing::Fill::No);
    // Deletes the second placeholder altogether, to see whether the reset creates it again.
    placeholder(1, 1)->getParent()->removeChild(placeholder(1, 1));
    run(Reset);
    // Fetched again, so that the checks concern the shape that is on the slide after the reset.
    title = placeholder(1, 0);
    EXPECT_EQ(before, title->transform2DFetcher()->rect());
    // The fill isn't merely set to another value; the shape has none of its own any more and
    // follows the layout.
    EXPECT_FALSE(title->hasFillProp());
    EXPECT_EQ("kept1", read(1, 0));
    EXPECT_EQ(0, int(letter(0).font()->GetPropA(Chp::Bold, nullptr)));
    EXPECT_EQ(30, int(letter(4).font()->GetPropA(Chp::Position, nullptr))) << "a footnote's number is no part of the word";
    EXPECT_EQ(2u, slidePlaceholders(document()->slides()->item(1)).size()) << "what was deleted comes back";
}

TEST_F(EditCommandsTest, commandsConcernWhatIsSelectedOfAText)
{
    write(0, 0, "one two");
    KFindTextMatcher what;
    what.text = "two";
    // Finding the word also selects it, and this selection is what the next command works on.
    ASSERT_TRUE(KVFindReplaceIterator().next(what));
    AbstractLayerControl *view = selection::view()->GetDocumentControl();
    view->exec(nullptr, CmdBold, 0, nullptr);
    // Checks a single character. Position 1 lies in "one", which must stay as it was, and position
    // 5 in "two".
    const auto isBold = [&](int position) {
        zbase::tv_stdptr<IKTextRange> range;
        _TxCreateTextRange(placeholder(0, 0)->textFrame()->textstream(), { position, 1 }, range.put());
        ZVALUE value = 0;
        _TxGetCommonFontProp(range.get(), Chp::Bold, &value);
        return value != 0;
    };
    EXPECT_FALSE(isBold(1));
    EXPECT_TRUE(isBold(5));
}

TEST_F(EditCommandsTest, lettersBehindASymbolLookLikeThoseBeforeIt)
{
    write(0, 0, "one two");
    // The caret stands right behind "one", without a selection, so the symbol is inserted and
    // nothing is replaced.
    showFoundText({ placeholder(0, 0)->textFrame(), { 3, 0 } });
    const auto fontAtCaret = [] {
        zbase::tv_stdptr<IKTextFont> font;
        zbase::tv_bstr name;
        selection::editedText()->getTextRange()->GetTextFont(font.put(), 0);
        font->GetName(name.put(), IKTextFont::Latin);
        return name.toQString();
    };
    const QString before = fontAtCaret();
    // If the text had the symbol's font already, the comparison at the end would prove nothing.
    ASSERT_NE("Liberation Mono", before);
    ASSERT_EQ(S_OK, insertSymbol(QStringLiteral("Liberation Mono"), 0x221A));
    // The symbol keeps its font to itself; typing goes on in the font from before.
    EXPECT_EQ(before, fontAtCaret());
}

TEST_F(EditCommandsTest, symbolsOfTheirOwnStandInOneLine)
{
    double height = 0;
    // No text is being edited, so each symbol becomes a shape of its own, and that shape is
    // selected afterwards.
    for (int i = 0; i < 5; ++i) {
        ASSERT_EQ(S_OK, insertSymbol({}, 0x266A));
        const drawing::AbstractShape *box = selection::singleShape();
        ASSERT_TRUE(box);
        // Only the first round stores the height, and the later ones are compared with it. A
        // symbol that broke into a second line would make its box higher.
        height = i ? height : drawing::placeOf(*box).height();
        EXPECT_EQ(height, drawing::placeOf(*box).height()) << i;
    }
}

/// What happens on a click on a part of a text, or under the pointer.
static zbase::tv_stdptr<vynoldapi::ActionSetting> actionOf(KTextStreamBase *text, TxBeanGCPRange part, int when)
{
    zbase::tv_stdptr<IKTextRange> range;
    zbase::tv_stdptr<vynoldapi::ActionSettings> settings;
    zbase::tv_stdptr<vynoldapi::ActionSetting> action;
    _TxCreateTextRange(text, part, range.put());
    // The settings are made for the active presentation, so the text has to belong to the one in
    // front.
    createActionSettings(KVApplication::getInstance()->activePresentation(), TextTarget(range.get()), settings.put());
    settings->Item(when, action.put());
    return action;
}

TEST_F(EditCommandsTest, onlyWhatLeadsAwayIsEditedAsALink)
{
    // Click and Pointer are the numbers under which the two settings of a text are asked for,
    // counted from 1.
    enum { NextSlide = 1, EndShow = 6, RunProgram = 9, Click = 1, Pointer = 2 };
    write(0, 0, "see here");
    auto *text = dynamic_cast<KTextStreamBase *>(placeholder(0, 0)->textFrame()->ensureTextStream());
    const TxBeanGCPRange here { 4, 4 };
    const struct {
        int click, pointer;
        bool edit, remove;
    } cases[] = { { NextSlide, 0, true, true }, { EndShow, 0, true, true }, { RunProgram, 0, false, false }, { 0, NextSlide, true, false }, { 0, 0, false, false } };
    // The settings for the click and for the pointer are separate. A jump on the pointer alone can
    // be edited but not removed as a link, and a program to run is no link in either respect.
    for (const auto &c : cases) {
        // Both settings are written in each round, also with 0, so nothing of the case before
        // remains.
        ASSERT_EQ(S_OK, actionOf(text, here, Click)->put_Action(c.click));
        ASSERT_EQ(S_OK, actionOf(text, here, Pointer)->put_Action(c.pointer));
        showFoundText({ text->GetTextFrame(), here });
        EXPECT_EQ(c.edit, isOn(CmdEditHyperlink)) << c.click << ' ' << c.pointer;
        EXPECT_EQ(c.remove, isOn(CmdRemoveHyperlink)) << c.click << ' ' << c.pointer;
    }
}

TEST_F(EditCommandsTest, eachPresentationHidesItsOwnComments)
{
    // The value is asked for through the scripting interface and is anything but 0 when comments
    // are shown.
    const auto areShown = [](KVPresentation *presentation) {
        oldapi::ZavTriState shown {};
        forScripts(presentation)->get_DisplayComments(&shown);
        return int(shown) != 0;
    };
    const auto count = [this] {
        zbase::tv_stdptr<IComments> comments;
        document()->slides()->item(0)->getComments(comments.put());
        return comments->Count();
    };
    // Hides the comments of the second presentation. This is a step in its history, which the test
    // takes back at the end.
    ASSERT_EQ(S_OK, forScripts(second)->put_DisplayComments(oldapi::ZavTriState(VARIANT_FALSE)));
    AbstractLayerControl *view = selection::view()->GetDocumentControl();
    EXPECT_FALSE(view->needDisplayInk());
    EXPECT_TRUE(areShown(first));
    ASSERT_EQ(S_OK, run(CmdNewComment));
    // A new comment would be invisible while comments are hidden, so the command also shows them
    // again.
    EXPECT_TRUE(count() == 1 && view->needDisplayInk());
    second->undo().Undo(0, 1);
    // One step takes away the comment and hides the comments again, as they were before the
    // command.
    EXPECT_TRUE(!count() && !areShown(second)) << "one step";
    // The second step is the hiding itself, so now the comments are shown.
    second->undo().Undo(0, 1);
    EXPECT_TRUE(view->needDisplayInk());

    // Takes the rights to change the presentation away. Showing or hiding comments must still
    // work.
    const RightsPair readOnly { 0, 0 };
    zbase::queryInterface<IPresentRightInfo>(static_cast<IPresentation *>(second->coreDocument()))->setRightInfo(&readOnly);
    forScripts(second)->put_DisplayComments(oldapi::ZavTriState(VARIANT_FALSE));
    EXPECT_FALSE(view->needDisplayInk()) << "readers choose, too";
}

TEST_F(EditCommandsTest, addressesThatAreShownChangeWithTheirWords)
{
    // In the first two cases the words shown are part of the address, so both change together. In
    // the third the words merely describe the target, which has to stay, although it contains the
    // same word.
    const struct {
        const char *shown, *address, *then;
    } cases[] = {
        { "old@firm.example", "mailto:old@firm.example?subject=Hi", "mailto:next@firm.example?subject=Hi" },
        { "old.example", "https://old.example/", "https://next.example/" },
        { "old offer", "https://old.example/", "https://old.example/" },
    };
    // The text only has to exist here; each round deletes it before writing its own.
    write(0, 0, "x");
    auto *text = dynamic_cast<KTextStreamBase *>(placeholder(0, 0)->textFrame()->ensureTextStream());
    for (const auto &c : cases) {
        const QString words = QStringLiteral("to %1 now").arg(c.shown);
        // The last unit closes the paragraph and can't be deleted along with the words.
        const TxBeanGCPRange all { 0, text->GetLength() - 1 };
        text->DeleteText(&all, 1, 0, 0);
        write(0, 0, words);
        LinkValue value;
        value.jump = LinkValue::ToAddress;
        value.address = c.address;
        // The link covers just the words put in for %1, which start at 3 behind "to ".
        ASSERT_EQ(S_OK, setLink(actionOf(text, { 3, int(strlen(c.shown)) }, 1).get(), value));
        KFindTextMatcher what;
        what.text = "old";
        EXPECT_EQ(1, KVFindReplaceIterator::replaceAll(what, "next"));
        // The new word is one letter longer than the old one, and the link has to have grown with
        // it.
        EXPECT_EQ(c.then, linkOf(actionOf(text, { 3, int(strlen(c.shown)) + 1 }, 1).get()).address.toStdString());
        // The words before the link must not have become a part of it.
        EXPECT_EQ(0, linkOf(actionOf(text, { 0, 2 }, 1).get()).jump);
    }
}

TEST_F(EditCommandsTest, screenTipsAreReplacedToo)
{
    write(0, 0, "see here");
    insertNewSlide(nullptr);
    // The diagram goes to the new slide, so the two links are on different pages.
    ASSERT_EQ(S_OK, diagrams::insert(QStringLiteral("urn:vyn:diagram:steps")));
    auto *text = dynamic_cast<KTextStreamBase *>(placeholder(0, 0)->textFrame()->ensureTextStream());
    zbase::tv_stdptr<vynoldapi::ActionSettings> ofBox;
    zbase::tv_stdptr<vynoldapi::ActionSetting> click;
    ASSERT_EQ(S_OK, createActionSettings(second, diagrams::active()->childAt(0), ofBox.put()));
    ASSERT_EQ(S_OK, ofBox->Item(1, click.put()));
    // One link belongs to words and the other to a whole box of the diagram. Both are set and read
    // through the same kind of setting.
    const std::vector<zbase::tv_stdptr<vynoldapi::ActionSetting>> links { actionOf(text, { 4, 4 }, 1), click };
    LinkValue value;
    value.jump = LinkValue::ToFirstSlide;
    value.tip = "Ask Hansen";
    for (const auto &link : links)
        ASSERT_EQ(S_OK, setLink(link.get(), value));
    KFindTextMatcher what;
    what.text = "Hansen";
    EXPECT_EQ(2u, pagesWithUnseenText(document(), what).size());
    // The tip isn't visible on a slide, but it counts as a replacement like other texts, one for
    // each link.
    EXPECT_EQ(2, KVFindReplaceIterator::replaceAll(what, "Okonkwo"));
    for (const auto &link : links)
        EXPECT_EQ("Ask Okonkwo", linkOf(link.get()).tip);
    // A single step restores both tips.
    second->undo().Undo(0, 1);
    for (const auto &link : links)
        EXPECT_EQ("Ask Hansen", linkOf(link.get()).tip);
}

TEST_F(EditCommandsTest, diagramsBecomeShapesAlsoWhileOneOfTheirBoxesIsSelected)
{
    ASSERT_EQ(S_OK, diagrams::insert(QStringLiteral("urn:vyn:diagram:steps")));
    const VynShapeTree *const page = document()->slides()->item(0)->getShapeTree();
    const int count = page->childCount(), boxes = diagrams::active()->childCount();
    // The command is asked for by its name, and its number is then used like the fixed ones.
    const ULONG convert = commandInfo("DiagramConvert")->id;
    // Selects a box within the diagram instead of the diagram itself; the command has to find the
    // group around it.
    drawingForNewObjects()->shapeSelection()->selectModel(diagrams::active()->childAt(0), ReplaceSelection);
    ASSERT_TRUE(isOn(convert));
    EXPECT_EQ(S_OK, run(convert));
    // The diagram was one child of the page. It goes, and its boxes come in its place: with three
    // boxes on a page of four shapes that would make six.
    EXPECT_EQ(count - 1 + boxes, page->childCount());
    // What is left are plain shapes, so there is nothing more to convert.
    EXPECT_FALSE(isOn(convert));
    second->undo().Undo(0, 1);
    EXPECT_EQ(count, page->childCount());
}

// Spelling marked Polish words as English ones.
TEST_F(EditCommandsTest, wordsOfADiagramAreInTheLanguageOfTheTextBefore)
{
    constexpr int Polish = 0x415;
    write(0, 0, "Plan");
    {
        // The block ends this step before the diagram is inserted. It is marked as done once the
        // language has been set.
        KTransToolGuard step(&second->undo(), u"language");
        zav::KPropertyBagRef language(getDefaultTextPropTable());
        language.set(Chp::Language, Polish);
        placeholder(0, 0)->textFrame()->textstream()->SetTextPropEx({ 0, 4 }, language.get(), TxMerge, 0, 0, nullptr);
        step.done = 1;
    }
    ASSERT_EQ(S_OK, diagrams::insert(QStringLiteral("urn:vyn:diagram:steps")));
    drawing::GroupShape *group = diagrams::active();
    // Hides the helper of the same name in the fixture: from here on, writing means changing the
    // first line of the diagram.
    const auto write = [group](const QString &words) {
        return diagrams::change(group, "Diagram Text", [&](drawing::smartart::Diagram &diagram) {
            std::vector<drawing::smartart::OutlineLine> lines = diagram.model.outline();
            lines[0].text = words;
            diagram.model.setOutline(lines);
            return QStringLiteral("");
        });
    };
    const auto language = [group] {
        // The diagram is read anew from the group each time, and the shape is found by the id of
        // the first line, since a change may have built other shapes.
        const drawing::smartart::Diagram diagram(group);
        zbase::tv_stdptr<KTextFontBase> font;
        diagram.shapeOf(diagram.model.outline()[0].id)->textFrame()->textstream()->GetCurTextFont(0, font.put(), nullptr);
        return int(font->GetPropA(Chp::Language, nullptr));
    };
    EXPECT_EQ(S_OK, write("Godziny"));
    EXPECT_EQ(Polish, language());
    // The first text filled an empty line, this one replaces words that are already there. The
    // language has to last through both.
    EXPECT_EQ(S_OK, write("Godziny pracy"));
    EXPECT_EQ(Polish, language());
}

TEST_F(EditCommandsTest, linksThatPeopleOnlyLookAtAreNotTheirOwn)
{
    const QString file = program->file("trap.docx");
    // Opening for writing creates an empty file; the object is gone after this line and closes it.
    ASSERT_TRUE(QFile(file).open(QFile::WriteOnly));
    // The question is asked on behalf of the active presentation, which is the one that has the
    // link.
    const Asker asker = Asker::of(KVApplication::getInstance()->activePresentation());
    const auto isAllowed = [&] { return Gate::isAllowed(asker, Wish::OpenDocuments, QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded)); };
    write(0, 0, "see here");
    auto *text = dynamic_cast<KTextStreamBase *>(placeholder(0, 0)->textFrame()->ensureTextStream());
    const auto click = actionOf(text, { 4, 4 }, 1);
    LinkValue seen;
    seen.jump = LinkValue::ToAddress;
    seen.address = file;
    ASSERT_EQ(S_OK, setLink(click.get(), seen));
    // The link exists, but nobody has chosen its file, so having it in the presentation doesn't
    // permit opening it.
    EXPECT_FALSE(isAllowed());
    seen.isChosen = true;
    // Same link and same address. The mark that a person chose it is the only difference, and it
    // turns the answer round.
    ASSERT_EQ(S_OK, setLink(click.get(), seen));
    EXPECT_TRUE(isAllowed());
}

TEST_F(EditCommandsTest, linkedFilesBesideThePresentationGoAlongWithIt)
{
    const auto save = [this](const char *name) {
        KSaveRequest request;
        request.saveAs = true;
        request.path = program->file(name);
        return second->save(request);
    };
    // The order matters: mkdir makes one level at a time, so "talk" has to exist before
    // "talk/more".
    for (const char *folder : { "talk", "talk/more", "elsewhere" })
        QDir(program->folder.path()).mkdir(QLatin1String(folder));
    // Addresses are shortened relative to the folder of the presentation, so it must be saved
    // there before the links are set.
    ASSERT_EQ(S_OK, save("talk/talk.pptx"));
    write(0, 0, "see here");
    auto *text = dynamic_cast<KTextStreamBase *>(placeholder(0, 0)->textFrame()->ensureTextStream());
    const auto address = [text] { return linkOf(actionOf(text, { 4, 4 }, 1).get()).address; };
    // The second column is the address expected, or null where the full path stays. That is the
    // case outside the folder of the presentation and for the name with a number sign in it.
    const std::pair<const char *, const char *> cases[] = { { "elsewhere/plan.pdf", nullptr }, { "talk/Plan #2.pdf", nullptr }, { "talk/plan.pdf", "plan.pdf" },
        { "talk/more/två planer.pdf", "more/två planer.pdf" } };
    for (const auto &[name, link] : cases) {
        const QString file = program->folder.filePath(QString::fromUtf8(name));
        ASSERT_TRUE(QFile(file).open(QFile::WriteOnly));
        LinkValue value;
        value.jump = LinkValue::ToAddress;
        value.address = file;
        value.isChosen = true;
        ASSERT_EQ(S_OK, setLink(actionOf(text, { 4, 4 }, 1).get(), value));
        EXPECT_EQ(link ? QString::fromUtf8(link) : file, address());
    }
    // The link set last is still in the text. Its file lies in "talk/more", and each copy of the
    // presentation has to lead there.
    const QString file = program->folder.filePath(QString::fromUtf8(cases[3].first));
    const auto target = [](KVPresentation *deck, const QString &link) { return Gate::targetOf(Asker::of(deck), link).toLocalFile(); };
    constexpr const char *decks[] = { "talk/again.ppt", "elsewhere/talk.pptx", "elsewhere/talk.ppt", "talk/last.pptx" };
    // Saving goes to both folders and to both formats. The address may be written differently
    // after each save, so its target is compared and not its text.
    for (const char *deck : decks) {
        ASSERT_EQ(S_OK, save(deck));
        EXPECT_EQ(file, target(second, address())) << deck;
    }
    // Opens the files themselves, to see what was stored and not what memory holds. The fourth is
    // left out, as the second presentation is still open under that name.
    for (const char *deck : { decks[0], decks[1], decks[2] }) {
        KVPresentation *again = program->open(program->file(deck));
        zbase::tv_stdptr<IKHyperlinkMgr> links;
        zbase::tv_stdptr<IKHyperlink> link;
        ASSERT_TRUE(again && again->coreDocument()->hyperlinkManager(links.put()) == S_OK && links->GetItem(0, link.put()) == S_OK) << deck;
        EXPECT_EQ(file, target(again, toQString(link->GetAddress()))) << deck;
    }
}

TEST_F(EditCommandsTest, linksFromBeforeTheFirstSaveNameNoFolder)
{
    write(0, 0, "see here or there");
    auto *text = dynamic_cast<KTextStreamBase *>(placeholder(0, 0)->textFrame()->ensureTextStream());
    // The flag says whether a person has chosen the file. Both files are in the same folder, so it
    // alone makes the difference.
    const std::pair<const char *, bool> files[] = { { "talk/bonus round.pptx", true }, { "talk/guessed.pptx", false } };
    const TxBeanGCPRange parts[] = { { 4, 4 }, { 12, 5 } };
    QDir(program->folder.path()).mkdir(QStringLiteral("talk"));
    // The presentation has no folder yet, so both links get full paths at first.
    for (int i = 0; i < 2; ++i) {
        LinkValue value;
        value.jump = LinkValue::ToAddress;
        value.address = program->file(files[i].first);
        value.isChosen = files[i].second;
        ASSERT_TRUE(QFile(value.address).open(QFile::WriteOnly));
        ASSERT_EQ(S_OK, setLink(actionOf(text, parts[i], 1).get(), value));
    }
    KSaveRequest request;
    request.saveAs = true;
    request.path = program->file("talk/talk.pptx");
    // With the first save there is a folder to relate to, and the addresses are settled at this
    // moment.
    ASSERT_EQ(S_OK, second->save(request));
    // The file lies beside the saved presentation, so its name is enough.
    EXPECT_EQ("bonus round.pptx", linkOf(actionOf(text, parts[0], 1).get()).address);
    EXPECT_EQ(program->file(files[1].first), linkOf(actionOf(text, parts[1], 1).get()).address) << "others would learn that it is there";
    // Opens a copy, since the saved file itself is in use by the second presentation. If copying
    // fails, the empty path makes the check below fail.
    KVPresentation *again = program->open(QFile::copy(request.path, program->file("talk/copy.pptx")) ? program->file("talk/copy.pptx") : QString());
    zbase::tv_stdptr<IKHyperlinkMgr> links;
    zbase::tv_stdptr<IKHyperlink> link;
    ASSERT_TRUE(again && again->coreDocument()->hyperlinkManager(links.put()) == S_OK && links->GetItem(0, link.put()) == S_OK);
    // The short address isn't just shown so; it is stored in the file.
    EXPECT_EQ("bonus round.pptx", toQString(link->GetAddress()));
}

TEST_F(EditCommandsTest, allLinksOfTheSelectedTextGo)
{
    write(0, 0, "see here or there now");
    auto *text = dynamic_cast<KTextStreamBase *>(placeholder(0, 0)->textFrame()->ensureTextStream());
    const auto click = [text](TxBeanGCPRange part) { return actionOf(text, part, 1); };
    // "here" starts at 4 and "there" at 12, with words without a link before, between and behind
    // them.
    const TxBeanGCPRange here { 4, 4 }, there { 12, 5 };
    LinkValue value;
    value.jump = LinkValue::ToAddress;
    value.address = "http://example.org/";
    for (const TxBeanGCPRange &part : { here, there })
        ASSERT_EQ(S_OK, setLink(click(part).get(), value));
    // The selection runs from 0 to 18 and so covers both links as well as plain words. The command
    // must not stop at the first link or be put off by the gaps.
    showFoundText({ text->GetTextFrame(), { 0, 19 } });
    EXPECT_EQ(S_OK, run(CmdRemoveHyperlink));
    for (const TxBeanGCPRange &part : { here, there })
        EXPECT_EQ(0, linkOf(click(part).get()).jump) << part.start;
}
