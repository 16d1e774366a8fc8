#pragma once
// Checking the spelling of all texts of a presentation, and of the word at the caret.
#include "core/text/spelling/spell_checker.h"
#include "core/text/text_target.h"
#include "core/base/types.h"

#include <optional>
#include <vector>

/// Changes the language of texts.
constexpr int TextLanguageDialog = 20640;
/// What that changes: the selected text, else all of the selected slides with their notes. text: asked for instead, or null.
TextTarget textsToMark(IUnknown *text, bool forChange = false);
constexpr int WordListsDialog = 20621;
constexpr int ThesaurusDialog = 32823;

/// Leads from mistake to mistake through the active presentation, once round from where the user is. People may work on
/// meanwhile.
class KSpellingCheckingIterator {
public:
    /// Selects the next mistake; false when all is checked.
    bool next();
    const SpellChecker::Mistake &mistake() const { return m_mistake; }
    /// The word still stands where it was found, in the presentation in front.
    bool isCurrent() const;
    /// The paragraph of the mistake, which begins at `start` in it, and what is known to be wrong there.
    QString paragraph(int *start, QVector<SpellChecker::Mistake> *mistakes) const;
    /// Each is one undo step. An empty text takes the word away.
    HRESULT change(const QString &text);
    int changeAll(const QString &text);
    /// The last change of this walk is the newest step of the presentation.
    bool canUndo() const;
    /// Takes it back and selects the mistake again.
    bool undo();
    /// Languages in use that have no dictionary.
    static QStringList uncheckedLanguages();

private:
    struct Change {
        TextPiece place; ///< a caret before the word
        bool isRound;
        int steps; ///< that could be undone after it
    };
    void noteChange(const TextPiece &place);

    std::vector<Change> m_changes;
    std::optional<TextPiece> m_first; ///< where the walk began: a caret
    std::optional<TextPiece> m_here; ///< the mistake, or what stands there now
    bool m_isRound = false; ///< it came back to the text where it began
    SpellChecker::Mistake m_mistake;
};

/// The misspelled word that holds the caret or is selected in the edited text.
SpellChecker::Mistake mistakeAtCaret();
HRESULT replaceMistakeAtCaret(const QString &text);
/// The word that holds the caret or is selected, right or wrong.
SpellChecker::Mistake wordAtCaret();
HRESULT replaceWordAtCaret(const QString &text);

/// "German (Germany)" for a language's number.
QString textLanguageName(int language);
