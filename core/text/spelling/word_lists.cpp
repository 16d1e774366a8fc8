/*
 * Keeps the user's word lists: their paths and switches in the settings, their words in files, and
 * a set of the words of all enabled lists in memory. Changes to the lists go through store,
 * changes to the words through change, and both end in readAll, which builds the set anew.
 * contains asks this set alone, so edits made to a file by other means show up after the next
 * readAll.
 */
#include "core/text/spelling/word_lists.h"

#include "core/base/files.h"
#include "core/runtime/dirs.h"
#include "core/runtime/settings.h"

#include <QDir>
#include <QFileInfo>
#include <QFile>
#include <QTextCodec>

#include <sys/stat.h>
#include <unistd.h>

constexpr qint64 kLargestFile = 8 * 1024 * 1024;

static const QString kLists = QStringLiteral("WordLists"), kDisabled = QStringLiteral("WordListsOff");

/// In a shared folder, others may lead the name of a list to people's own files, whose lines would stand there for all with the next new word.
static bool isLinkOfOthers(const QString &path)
{
    // lstat looks at the link itself, where stat would tell the owner of its target. Links of the
    // user's own or of root pass.
    struct stat facts {};
    return ::lstat(QFile::encodeName(path).constData(), &facts) == 0 && S_ISLNK(facts.st_mode) && facts.st_uid && facts.st_uid != ::getuid();
}

/// False for what is no text. Lists of other programs may come in UTF-16.
static bool readWords(const QString &path, QStringList *out)
{
    QFile file(path);
    if (isLinkOfOthers(path) || !openToRead(file) || file.size() > kLargestFile)
        return false;
    const QByteArray bytes = file.readAll();
    QTextCodec::ConverterState state;
    // A byte order mark decides between the UTF encodings; without one the bytes are read as
    // UTF-8. Null characters or invalid sequences then refuse the whole file, before anything is
    // appended to out.
    const QTextCodec *codec = QTextCodec::codecForUtfText(bytes, QTextCodec::codecForName("UTF-8"));
    const QString text = codec->toUnicode(bytes.constData(), bytes.size(), &state);
    if (state.invalidChars || text.contains(QChar(QChar::Null)))
        return false;
    for (const QString &line : text.split(QLatin1Char('\n'))) {
        const QString word = line.trimmed();
        if (!word.isEmpty())
            out->append(word);
    }
    return true;
}

QString plainWord(const QString &written)
{
    constexpr char16_t SoftHyphen = 0xAD, FirstLigature = 0xFB00, LastLigature = 0xFB06, FirstWide = 0xFF01, LastWide = 0xFF5E;
    QString word;
    for (const QChar c : written.normalized(QString::NormalizationForm_C)) {
        // Form KC for the whole word would change too much, turning a raised 2 into a plain one,
        // so just these two ranges get it: the single sign for fi becomes two letters.
        if ((c >= QChar(FirstLigature) && c <= QChar(LastLigature)) || (c >= QChar(FirstWide) && c <= QChar(LastWide)))
            word += QString(c).normalized(QString::NormalizationForm_KC);
        else if (c != QChar(SoftHyphen))
            word += c == QChar(0x2019) ? QLatin1Char('\'') : c;
    }
    while (word.startsWith(QLatin1Char('\''))) // an opening quotation mark looks the same
        word.remove(0, 1);
    return word;
}

WordLists::WordLists()
{
    const KCommonSettings settings;
    const QStringList paths = settings.value(kLists).toStringList(), off = settings.value(kDisabled).toStringList();
    for (const QString &path : paths)
        m_lists.append({ path, !off.contains(path) });
    // This list need not exist yet: reading it gives no words, and the first added word creates
    // the file and its folder.
    if (m_lists.isEmpty())
        m_lists.append({ zrt::dirs::userData() + QStringLiteral("/proofing/custom.dic"), true });
    readAll();
}

void WordLists::store()
{
    QStringList paths, off;
    for (const List &list : qAsConst(m_lists)) {
        paths.append(list.path);
        if (!list.enabled)
            off.append(list.path);
    }
    KCommonSettings settings;
    settings.setValue(kLists, paths);
    settings.setValue(kDisabled, off);
    readAll();
}

void WordLists::readAll()
{
    m_words.clear();
    for (int i = 0; i < m_lists.size(); ++i) {
        const QStringList known = m_lists[i].enabled ? words(i) : QStringList();
        // The set holds words in their plain form, so callers of contains have to pass theirs
        // through plainWord as well.
        for (const QString &word : known)
            m_words.insert(plainWord(word));
    }
}

WordLists::Added WordLists::add(const QString &path)
{
    // Lists are told apart by their absolute path as text, which is also the form that is stored.
    const QString name = QFileInfo(path).absoluteFilePath();
    for (const List &list : qAsConst(m_lists)) {
        if (list.path == name)
            return WasThere;
    }
    QStringList words;
    if (!readWords(name, &words))
        return IsNoWordList;
    m_lists.append({ name, true });
    store();
    return WasAdded;
}

void WordLists::remove(int list)
{
    m_lists.removeAt(list);
    store();
}

void WordLists::makeDefault(int list)
{
    // The other lists keep their order: moving the third of A, B, C gives C, A, B.
    m_lists.move(list, 0);
    store();
}

void WordLists::setEnabled(int list, bool on)
{
    if (m_lists[list].enabled == on)
        return;
    m_lists[list].enabled = on;
    store();
}

QStringList WordLists::words(int list) const
{
    QStringList words;
    readWords(m_lists[list].path, &words);
    return words;
}

/// What can't be read now would lose all its words.
bool WordLists::change(int list, const std::function<void(QStringList *)> &change)
{
    const QString path = m_lists[list].path;
    QStringList words;
    // A missing file counts as an empty list, but one that exists and can't be read must not be
    // overwritten. The link is asked about separately because exists follows it and is false when
    // its target is missing.
    if (!readWords(path, &words) && (QFileInfo::exists(path) || isLinkOfOthers(path)))
        return false;
    const QStringList before = words;
    change(&words);
    if (words == before)
        return true;
    QDir().mkpath(QFileInfo(path).path());
    // The file is written anew as UTF-8, so a list that came in UTF-16 changes its encoding, and
    // blank lines are gone.
    const QByteArray text = words.isEmpty() ? QByteArray() : words.join(QLatin1Char('\n')).toUtf8() + '\n';
    if (FAILED(writeWholeFile(path, text)))
        return false;
    readAll();
    return true;
}

bool WordLists::addWord(int list, const QString &word)
{
    return change(list, [&word](QStringList *all) {
        if (!all->contains(word))
            all->append(word);
    });
}

bool WordLists::removeWords(int list, const QStringList &words)
{
    return change(list, [&words](QStringList *all) {
        for (const QString &word : words)
            all->removeAll(word);
    });
}

bool WordLists::contains(const QString &word) const
{
    // The word must not be empty, as its first letter is taken. House finds house, and HOUSE finds
    // house or House, but paris doesn't find a listed Paris.
    return m_words.contains(word) || m_words.contains(word.at(0).toLower() + word.mid(1))
        || (word == word.toUpper() && (m_words.contains(word.toLower()) || m_words.contains(word.at(0) + word.mid(1).toLower())));
}
