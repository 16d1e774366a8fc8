/*
 * Writes a small word list with its index into a temporary folder and looks words up in it through
 * the public methods. The index is computed from the data, so entries can be changed without
 * counting bytes. The cases cover hits, misses and a language that has no list of its own.
 */
#include "core/text/spelling/thesaurus.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Thesaurus, FindsWordsByTheirPlaceInTheList)
{
    QTemporaryDir folder;
    const QByteArray data = "UTF-8\n"
                            "apt|1\n(adj)|fit|clever (similar term)\n"
                            "big|2\n(adj)|large|great\n(adv)|boastfully\n"
                            "zoo|1\n(noun)|menagerie|menagerie (generic term)\n";
    QFile list(folder.filePath("th_en_US_v2.dat")), index(folder.filePath("th_en_US_v2.idx"));
    ASSERT_TRUE(list.open(QFile::WriteOnly) && index.open(QFile::WriteOnly));
    list.write(data);
    index.write("UTF-8\n3\n");
    // The line break before the word and the bar after it make sure that the head of an entry is
    // found. For big the break is at 43, so its place is 44.
    for (const char *word : { "apt", "big", "zoo" })
        index.write(word + QByteArray("|") + QByteArray::number(data.indexOf('\n' + QByteArray(word) + '|') + 1) + '\n');
    // Closing writes out what is still buffered, before the thesaurus opens the files by itself.
    list.close();
    index.close();

    Thesaurus thesaurus;
    thesaurus.setFolders({ folder.path() });
    constexpr int British = 0x809, German = 0x407;
    // aaa sorts before the first entry, zzz after the last, and bigger between two.
    const struct { const char *word; int language; QStringList words; } cases[] = {
        { "apt", British, { "fit", "clever" } }, { "Big", British, { "large", "great", "boastfully" } }, { "zoo", British, { "menagerie" } },
        { "bigger", British, {} }, { "aaa", British, {} }, { "zzz", British, {} }, { "big", German, { "large", "great", "boastfully" } }, // many texts don't say what they are in
    };
    EXPECT_EQ(QVector<int> { 0x409 }, thesaurus.languages());
    for (const auto &c : cases) {
        QStringList words;
        for (const Thesaurus::Meaning &meaning : thesaurus.meanings(c.word, c.language))
            words += meaning.words;
        EXPECT_EQ(c.words, words) << c.word;
    }
}
