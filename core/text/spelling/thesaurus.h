#pragma once
#include <QHash>
#include <QStringList>
#include <QVector>

/// Words of the same meaning, from the lists that the system has.
class Thesaurus {
public:
    struct Meaning {
        QString kind; ///< "noun" and such
        QStringList words;
    };

    Thesaurus();
    static Thesaurus *instance();
    bool hasLanguage(int language) const;
    /// Those that it has lists of, as system numbers.
    QVector<int> languages() const;
    /// Both are served by one list.
    bool isSameList(int one, int other) const;
    /// Few texts say in which language they are: a word that its list doesn't know is looked for in that of the program, then
    /// in all others. Empty when none has it.
    QVector<Meaning> meanings(const QString &word, int language);
    /// Where lists are looked for, instead of the system's folders.
    void setFolders(const QStringList &folders);

private:
    QVector<Meaning> meaningsIn(const QString &name, const QString &word);

    QHash<QString, QString> m_files; ///< by locale, without their endings
    QHash<QString, QByteArray> m_indexes;
};
