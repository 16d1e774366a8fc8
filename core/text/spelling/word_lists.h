#pragma once
#include <QSet>
#include <QStringList>
#include <QVector>

#include <functional>

/// As dictionaries write it: without soft hyphens and quotes, accents, ligatures and wide letters in their usual ones.
QString plainWord(const QString &written);

/// The user's own words: text files with one word a line, shared by all languages. The first one takes new words.
class WordLists {
public:
    static constexpr int Most = 18;
    struct List {
        QString path;
        bool enabled = true;
    };
    enum Added { WasAdded, WasThere, IsNoWordList };

    WordLists();
    const QVector<List> &lists() const { return m_lists; }
    Added add(const QString &path);
    /// The file stays where it is.
    void remove(int list);
    void makeDefault(int list);
    void setEnabled(int list, bool on);

    /// As they stand in the file.
    QStringList words(int list) const;
    /// False when the file can't be written.
    bool addWord(int list, const QString &word);
    bool removeWords(int list, const QStringList &words);
    /// In one that is switched on. A word that begins a sentence counts as the small one.
    bool contains(const QString &word) const;

private:
    void store();
    void readAll();
    bool change(int list, const std::function<void(QStringList *)> &change);

    QVector<List> m_lists;
    QSet<QString> m_words;
};
