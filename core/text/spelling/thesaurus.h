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
    /// Empty for a word that it doesn't know.
    QVector<Meaning> meanings(const QString &word, int language);
    /// Where lists are looked for, instead of the system's folders.
    void setFolders(const QStringList &folders);

private:
    QHash<QString, QString> m_files; ///< by locale, without their endings
    QHash<QString, QByteArray> m_indexes;
};
