#pragma once
#include "core/text/spelling/word_lists.h"
#include "core/text/text_stream_face.h"

#include <QElapsedTimer>
#include <QHash>
#include <QObject>
#include <QTimer>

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
        AtOnce, ///< finds what is known within a moment; `changed` follows when there may be more
        Wait, ///< finds all, unless people cancel; see goOnChanging()
    };

    SpellChecker();
    ~SpellChecker() override;
    static SpellChecker *instance();

    /// In the order of the text, the first ones when there are more than `most`. Words that touch the start of the part or
    /// begin in it belong to it.
    QVector<Mistake> mistakesIn(ITextStream *text, Patience patience, const TxBeanGCPRange &part = { 0, std::numeric_limits<int>::max() },
        int most = std::numeric_limits<int>::max());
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
    void refresh();

Q_SIGNALS:
    /// Other words count as right than before, or more of them are known to be wrong.
    void changed();

private:
    class Dictionary;
    using Word = QPair<QString, int>; ///< with its language
    /// Nothing while the word's dictionary is being read.
    std::optional<bool> judge(const QString &word, int language, Patience patience);
    /// For texts that are painted: right as long as it waits for its turn.
    bool isRightForNow(const QString &word, int language);
    void judgeWaiting();
    QString dictionaryName(int language) const;
    Dictionary *dictionary(int language);

    Rules m_rules;
    WordLists m_lists;
    QSet<QString> m_ignored;
    QHash<Word, bool> m_judged; ///< right ones and others: texts are looked through at each painting
    QVector<Word> m_waiting;
    QElapsedTimer m_sinceAsked; ///< for the first of those that wait
    QTimer m_nextTurn;
    qint64 m_worked = 0; ///< nanoseconds for painted texts in this turn
    QHash<QString, QString> m_files; ///< by locale, without their endings
    std::map<QString, std::unique_ptr<Dictionary>> m_dictionaries;
    mutable QHash<int, QString> m_names; ///< of the dictionary for a language
};
