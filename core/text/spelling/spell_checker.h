#pragma once
#include "core/text/spelling/word_lists.h"
#include "core/text/text_stream_face.h"

#include <QHash>
#include <QObject>

#include <limits>
#include <map>
#include <memory>
#include <optional>

/// Checks texts with the dictionaries that the system has. Each word is checked in the language of its characters; words
/// of a language without a dictionary count as right, as do those of a country that spells otherwise.
class SpellChecker : public QObject {
    Q_OBJECT
public:
    struct Mistake {
        TxBeanGCPRange range;
        QString word;
        int language = 0; ///< system number, as texts have it
    };
    struct Rules {
        bool marksWords = true; ///< while texts are edited
        bool ignoreUppercase = true; ///< words all in capitals
        bool ignoreNumbers = true; ///< words with digits
    };
    enum Patience {
        AtOnce, ///< a dictionary that isn't read yet finds nothing; `changed` follows
        Wait,
    };

    SpellChecker();
    ~SpellChecker() override;
    static SpellChecker *instance();

    /// In the order of the text. Words that reach into the part belong to it.
    QVector<Mistake> mistakesIn(ITextStream *text, Patience patience, const TxBeanGCPRange &part = { 0, std::numeric_limits<int>::max() });
    /// The mistake at or around a position; an empty word when there is none.
    Mistake mistakeAt(ITextStream *text, int position);
    /// The likeliest first.
    QStringList suggestions(const QString &word, int language, int most = 12);
    bool isRight(const QString &word, int language, Patience patience = Wait);

    /// Names of locales such as "en_US".
    QStringList languages() const;
    bool hasDictionary(int language) const { return !dictionaryName(language).isEmpty(); }
    /// Where dictionaries are looked for, instead of the system's folders.
    void setFolders(const QStringList &folders);

    void setRules(const Rules &rules);
    const Rules &rules() const { return m_rules; }
    /// Until the program ends.
    void ignoreAll(const QString &word);
    /// For good. False when it can't be stored.
    bool learn(const QString &word);
    /// Whoever asks for them may change them.
    WordLists &wordLists() { return m_judged.clear(), m_lists; }
    /// After a change of the word lists.
    void refresh() { Q_EMIT changed(); }

Q_SIGNALS:
    /// Other words count as right than before.
    void changed();

private:
    class Dictionary;
    /// Nothing while the word's dictionary is being read.
    std::optional<bool> judge(const QString &word, int language, Patience patience);
    QString dictionaryName(int language) const;
    Dictionary *dictionary(int language);

    Rules m_rules;
    WordLists m_lists;
    QSet<QString> m_ignored;
    QHash<QPair<QString, int>, bool> m_judged; ///< right ones and others, by word and language: texts are looked through at each painting
    QHash<QString, QString> m_files; ///< by locale, without their endings
    std::map<QString, std::unique_ptr<Dictionary>> m_dictionaries;
    mutable QHash<int, QString> m_names; ///< of the dictionary for a language
};
