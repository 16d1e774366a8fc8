/*
 * Tests the checker with tiny dictionaries written into a temporary folder, so results don't
 * depend on what the system has installed. The fixture writes the files, then points a fresh
 * checker at them. The tests go from single words to texts with footnote numbers, to painting with
 * slow words, and to word lists that are kept in files.
 */
#include "core/text/spelling/spell_checker.h"

#include "core/base/strings.h"
#include "core/runtime/settings.h"
#include "core/text/text_stream.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <unistd.h>

namespace {

class Spelling : public testing::Test {
protected:
    Spelling()
    {
        // The settings lie in the temporary folder as well, and the destructor leaves that file
        // again before the folder is removed.
        zrt::settings::useFile(m_folder.filePath("settings"));
        // The suffix rule S appends an "s": "houses" is right although only "house/S" is listed.
        write("en_US.aff", "SET UTF-8\nTRY esianrtolcdugmphbyfvkwz'\nSFX S Y 1\nSFX S 0 s .\n");
        write("en_US.dic", "5\nhouse/S\ndon't\nthe\ncafé\nslide/S\n");
        write("ru_RU.aff", "SET KOI8-R\n");
        // The word is written in the bytes of KOI8-R, so the Russian cases also test the
        // conversion to the dictionary's encoding.
        write("ru_RU.dic", "1\n\xC4\xCF\xCD\n");
        write("he_IL.aff", "SET UTF-8\n");
        write("he_IL.dic", "1\nשלום\n");
        m_checker = std::make_unique<SpellChecker>();
        m_checker->setFolders({ m_folder.path() });
    }
    ~Spelling() override { zrt::settings::useFile({}); }
    void write(const char *name, const QByteArray &text)
    {
        QFile file(m_folder.filePath(QLatin1String(name)));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
    bool isRight(const char *word, int language = English) { return m_checker->isRight(QString::fromUtf8(word), language); }

    enum { English = 0x409, British = 0x809, Filipino = 0x3409, Russian = 0x419, French = 0x40C, Hebrew = 0x40D };
    // Declared before the checker and thus destroyed after it.
    QTemporaryDir m_folder;
    std::unique_ptr<SpellChecker> m_checker;
};

}

TEST_F(Spelling, WordsAreJudgedInTheirLanguage)
{
    // The rules have their defaults here, so capitals and words with digits pass. "huose" is right
    // in British because en_US may not judge it, but wrong in Filipino English, which is spelled
    // like American.
    const struct { const char *word; int language; bool right; } cases[] = {
        { "houses", English, true }, { "House", English, true }, { "huose", English, false }, { "don’t", English, true },
        { "café", English, true }, { "huose", British, true }, { "huose", Filipino, false }, { "maison", French, true }, { "дом", Russian, true },
        { "дмо", Russian, false }, { "дмо", English, true }, { "HUOSE", English, true }, { "huose2", English, true },
        { "שלום", Hebrew, true }, { "שלומ", Hebrew, false },
        { "x", English, true }, { "cafe\u0301", English, true }, { "ｈｏｕｓｅ", English, true }, { "ｈｕｏｓｅ", English, false },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.right, isRight(c.word, c.language)) << c.word << ' ' << c.language;
    // Switches off both exemptions; the two words that passed above must now fail.
    m_checker->setRules({ true, false, false });
    EXPECT_TRUE(isRight("\u2019house")) << "quoted";
    EXPECT_FALSE(isRight("HUOSE"));
    EXPECT_FALSE(isRight("huose2"));
    EXPECT_TRUE(m_checker->suggestions("huose", English).contains("house"));
    EXPECT_EQ("The", m_checker->suggestions("Teh", English).value(0)) << "swapped letters";
}

TEST_F(Spelling, NumbersOfFootnotesHideNoMistake)
{
    zbase::tv_stdptr<IKDataLayer> layer;
    zbase::tv_stdptr<KTextStreamBase> text;
    _zav_CreateDataLayer(layer.put());
    zav::createAtom(layer.get(), text.put());
    // The words begin at 0, 7, 14, 21 and 30; the sign before the last one takes two units.
    const QString words = QStringLiteral("huose1 huose2 huose\u00B9 house1 \U0001F600house");
    text->InsertTextEx(0, 0, wstr(words), words.size(), nullptr, 0);
    zav::KPropertyBagRef raised(getDefaultTextPropTable());
    raised.set(Chp::Language, English);
    text->SetTextProp({ 0, words.size() }, raised.get(), TxMerge, 0, 0, nullptr);
    raised.set(Chp::Position, 30);
    // Raises the numbers at 5 and 26. The one at 12 stays plain, so "huose2" is a word with a
    // digit and passes. The ¹ at 19 needs no raising to be cut off.
    for (const int number : { 5, words.indexOf("house1") + 5 })
        text->SetTextProp({ number, 1 }, raised.get(), TxMerge, 0, 0, nullptr);
    const auto found = [&](const TxBeanGCPRange &part) {
        std::string found;
        for (const SpellChecker::Mistake &mistake : m_checker->mistakesIn(text.get(), SpellChecker::Wait, part))
            found += std::to_string(mistake.range.start) + mistake.word.toStdString() + ' ';
        return found;
    };
    EXPECT_EQ("0huose 14huose ", found({ 0, words.size() }));
    // The part begins at 16, and the checker has to go back to 14 for the whole word.
    EXPECT_EQ("14huose ", found({ 16, 1 })) << "also from within the word";
    EXPECT_EQ("", found({ 7, 6 }));
    // Position 6 lies behind the number of the first word, whose letters end at 5, so only the
    // word at 14 is found.
    EXPECT_EQ("14huose ", found({ 6, 12 })) << "the number alone is no part of the word";
}

// Compounds of many short words take a dictionary up to 50 ms each. Whoever opened a page of them waited for all.
TEST_F(Spelling, PaintedTextsDontWaitForDearWords)
{
    constexpr int Count = 30, Danish = 0x406;
    write("da_DK.aff", "SET UTF-8\nCOMPOUNDMIN 1\nCOMPOUNDFLAG X\n");
    // A row of a's can be split into these entries in very many ways, and the closing "z" makes
    // each word wrong, so the dictionary has to try them.
    write("da_DK.dic", "4\na/X\naa/X\naaa/X\nab/X\n");
    // The folder was searched before the Danish files existed, so it is searched again.
    m_checker->setFolders({ m_folder.path() });
    zbase::tv_stdptr<IKDataLayer> layer;
    zbase::tv_stdptr<KTextStreamBase> text;
    _zav_CreateDataLayer(layer.put());
    zav::createAtom(layer.get(), text.put());
    QString words;
    for (int i = 0; i < Count; ++i)
        words += QString(30 + i, QLatin1Char('a')) + QLatin1String("z ");
    text->InsertTextEx(0, 0, wstr(words), words.size(), nullptr, 0);
    zav::KPropertyBagRef language(getDefaultTextPropTable());
    language.set(Chp::Language, Danish);
    text->SetTextProp({ 0, words.size() }, language.get(), TxMerge, 0, 0, nullptr);

    qint64 longest = 0;
    const auto timed = [&longest](const auto &turn) {
        QElapsedTimer time;
        time.start();
        turn();
        longest = qMax(longest, time.elapsed());
    };
    int found = 0;
    const auto paint = [&] { timed([&] { found = m_checker->mistakesIn(text.get(), SpellChecker::AtOnce).size(); }); };
    // Stands for a window that paints again at each signal. The first painting finds nothing, as
    // the dictionary is only beginning to be read.
    QObject::connect(m_checker.get(), &SpellChecker::changed, paint);
    QElapsedTimer all;
    all.start();
    paint();
    // Ends when each word is known to be wrong, or after a minute if the signals stop coming.
    while (found < Count && all.elapsed() < 60000)
        timed([] { QCoreApplication::processEvents(); });
    EXPECT_EQ(Count, found);
    // Compared with the whole time and not with a fixed limit, so the speed of the computer
    // matters less: no single step may take half of the work.
    EXPECT_LT(longest, all.elapsed() / 2);
}

TEST_F(Spelling, LearnedWordsStayAndIgnoredOnesDont)
{
    write("own.txt", "");
    ASSERT_EQ(WordLists::WasAdded, m_checker->wordLists().add(m_folder.filePath("own.txt")));
    EXPECT_EQ(WordLists::WasThere, m_checker->wordLists().add(m_folder.filePath("own.txt")));
    // learn() adds to list 0, so the new file is made the default before words are learned.
    m_checker->wordLists().makeDefault(1);
    EXPECT_TRUE(m_checker->learn("vynish"));
    m_checker->ignoreAll("huose");
    EXPECT_TRUE(isRight("Vynish"));
    EXPECT_TRUE(isRight("huose"));
    m_checker->setRules({ true, false, false });
    // A curly apostrophe, accents as separate marks and a soft hyphen: each word must be
    // recognized again after it was learned in that form.
    for (const char *word : { "O’Neyll", "Dvor\u030Ca\u0301k", "Vyn\u00ADwort" }) {
        EXPECT_FALSE(isRight(word));
        EXPECT_TRUE(m_checker->learn(QString::fromUtf8(word)));
        EXPECT_TRUE(isRight(word)) << word;
    }
    // Capitals aren't exempt at this point, so this passes only because the word was learned in
    // another case and with separate accents.
    EXPECT_TRUE(isRight("DVOŘÁK"));
    EXPECT_FALSE(isRight("aujourd’hwi"));
    m_checker->ignoreAll(QString::fromUtf8("aujourd’hwi"));
    EXPECT_TRUE(isRight("aujourd’hwi"));

    // A second checker shares the settings and files of the first but not its memory: the learned
    // word is known, the ignored one is not.
    SpellChecker next;
    next.setFolders({ m_folder.path() });
    EXPECT_TRUE(next.isRight("vynish", English));
    EXPECT_FALSE(next.isRight("huose", English));
    next.wordLists().setEnabled(0, false);
    EXPECT_FALSE(next.isRight("vynish", English));

    // The length is given because the bytes contain a zero, at which the array would otherwise
    // end.
    write("picture.dic", QByteArray("\x89PNG\0\xFF\xFE", 8));
    EXPECT_EQ(WordLists::IsNoWordList, next.wordLists().add(m_folder.filePath("picture.dic")));

    // What can't be read at the moment keeps its words.
    write("own.txt", QByteArray("vynish\xFF\n"));
    EXPECT_FALSE(next.wordLists().addWord(0, "new"));
    // The six letters, the unreadable byte and the line's end make 8: the refused word has changed
    // nothing in the file.
    EXPECT_EQ(8, QFileInfo(m_folder.filePath("own.txt")).size());
}

TEST_F(Spelling, NoListLeadsElsewhereByALinkOfOthers)
{
    constexpr uid_t Other = 54321;
    const QString list = m_folder.filePath("team.dic"), secret = m_folder.filePath("secret");
    write("team.dic", "vynish\n");
    write("secret", "key\n");
    ASSERT_EQ(WordLists::WasAdded, m_checker->wordLists().add(list));
    ASSERT_TRUE(QFile::remove(list) && QFile::link(secret, list));
    // lchown changes the owner of the link itself and not of the file it leads to. It needs the
    // rights of root, hence the skip.
    if (::lchown(QFile::encodeName(list).constData(), Other, Other) != 0)
        GTEST_SKIP() << "only root can stand for others";
    EXPECT_FALSE(m_checker->wordLists().addWord(1, "new"));
    EXPECT_TRUE(m_checker->wordLists().words(1).isEmpty());
    // The link must still be there: replacing it with a new list would have been a write as well.
    EXPECT_EQ(secret, QFileInfo(list).symLinkTarget());
}
