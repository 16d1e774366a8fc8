/*
 * Looks words up in pairs of files: an .idx with the words in order and the byte place of their
 * entries, and a .dat with the entries themselves. setFolders maps locales to such pairs. A lookup
 * goes from meanings through meaningsIn to placeOf, then reads the .dat from the place found. An
 * index stays in memory once read, until setFolders is called again.
 */
#include "core/text/spelling/thesaurus.h"

#include "core/runtime/dirs.h"
#include "core/text/spelling/language_files.h"

#include <QDir>
#include <QLocale>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTextCodec>

Thesaurus::Thesaurus()
{
    setFolders(QStandardPaths::locateAll(QStandardPaths::GenericDataLocation, QStringLiteral("mythes"), QStandardPaths::LocateDirectory));
}

Thesaurus *Thesaurus::instance()
{
    static Thesaurus thesaurus;
    return &thesaurus;
}

void Thesaurus::setFolders(const QStringList &folders)
{
    m_files.clear();
    // Indexes are kept by locale, so one read from an earlier folder would otherwise answer for a
    // new file of the same locale.
    m_indexes.clear();
    static const QRegularExpression name(QStringLiteral("^th_(.+?)(_v2)?\\.idx$"));
    for (const QString &folder : folders) {
        // th_en_US_v2.idx is filed under en_US, its path cut to th_en_US_v2 so that .idx or .dat
        // can be put on. Of two files for the same locale, the later one replaces the earlier.
        for (const QString &file : QDir(folder).entryList({ QStringLiteral("th_*.idx") }, QDir::Files))
            m_files.insert(name.match(file).captured(1), folder + QLatin1Char('/') + file.chopped(4));
    }
}

bool Thesaurus::hasLanguage(int language) const
{
    return !bestForLanguage(language, m_files.keys()).isEmpty();
}

bool Thesaurus::isSameList(int one, int other) const
{
    const QString name = bestForLanguage(one, m_files.keys());
    // Two languages without a list both give an empty name, which must not count as the same list.
    return !name.isEmpty() && name == bestForLanguage(other, m_files.keys());
}

QVector<int> Thesaurus::languages() const
{
    QStringList names = m_files.keys();
    names.sort();
    QVector<int> languages;
    for (const QString &name : qAsConst(names))
        languages.append(zrt::i18n::localeToLcid(QLocale(name).name()));
    return languages;
}

/// The line "word|place" in an index, whose lines are in order.
static qint64 placeOf(const QByteArray &word, const QByteArray &index)
{
    int low = index.indexOf('\n', index.indexOf('\n') + 1) + 1, high = index.size();
    while (low < high) {
        const int middle = (low + high) / 2;
        // middle can fall anywhere in a line, even on its line break, so the whole line around it
        // is taken. With apt|6, big|44 and zoo|85 after the two head lines, low is 8, high 28 and
        // middle 18, which lies in big|44.
        const int start = qMax(low, index.lastIndexOf('\n', qMax(0, middle - 1)) + 1);
        int end = index.indexOf('\n', middle);
        end = end < 0 ? index.size() : end;
        const QByteArray line = index.mid(start, end - start);
        const QByteArray found = line.left(line.indexOf('|'));
        if (found == word)
            return line.mid(found.size() + 1).toLongLong();
        if (found < word)
            low = end + 1;
        else
            high = start;
    }
    return -1;
}

QVector<Thesaurus::Meaning> Thesaurus::meanings(const QString &word, int language)
{
    QStringList others = m_files.keys();
    // The keys of a hash come in no fixed order; sorting makes the same list win each time.
    others.sort();
    constexpr int OfProgram = 0;
    QStringList names { bestForLanguage(language, others), bestForLanguage(OfProgram, others) };
    names += others;
    names.removeDuplicates();
    QVector<Meaning> found;
    for (const QString &name : qAsConst(names)) {
        if (found.isEmpty() && !name.isEmpty() && !word.isEmpty())
            found = meaningsIn(name, word);
    }
    return found;
}

QVector<Thesaurus::Meaning> Thesaurus::meaningsIn(const QString &name, const QString &word)
{
    QVector<Meaning> meanings;
    QByteArray &index = m_indexes[name];
    QFile indexFile(m_files[name] + QStringLiteral(".idx"));
    if (index.isEmpty() && indexFile.open(QFile::ReadOnly))
        index = indexFile.readAll();
    const QTextCodec *codec = QTextCodec::codecForName(index.left(index.indexOf('\n')).trimmed());
    if (!codec)
        codec = QTextCodec::codecForName("UTF-8");

    // Bytes are compared, so the word has to be in the encoding that the first line of the index
    // names, and in small letters: Big is found as big.
    const qint64 place = placeOf(codec->fromUnicode(word.toLower()), index);
    QFile file(m_files[name] + QStringLiteral(".dat"));
    if (place < 0 || !file.open(QFile::ReadOnly) || !file.seek(place))
        return meanings;
    const int count = file.readLine().trimmed().split('|').value(1).toInt();
    for (int i = 0; i < count && !file.atEnd(); ++i) {
        QStringList words = codec->toUnicode(file.readLine().trimmed()).split(QLatin1Char('|'), Qt::SkipEmptyParts);
        if (words.size() < 2)
            continue;
        Meaning meaning { words.takeFirst(), {} };
        meaning.kind.remove(QRegularExpression(QStringLiteral("[()-]")));
        // "(generic term)" and the like tell how a word is related.
        for (const QString &other : qAsConst(words))
            meaning.words.append(other.section(QStringLiteral(" ("), 0, 0));
        // Duplicates can arise from the cut above: menagerie and "menagerie (generic term)" become
        // one word.
        meaning.words.removeDuplicates();
        meanings.append(meaning);
    }
    return meanings;
}
