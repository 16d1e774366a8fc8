// Spelling in menus and on the Review tab.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/window/main_window.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/review/spelling.h"

namespace {

/// Menus ask all their entries one after the other: the word is looked up for the first one alone.
const QStringList &suggestionsAtCaret()
{
    // The last word, its language and its suggestions outlive the call. Entries 1, 2 and so on of
    // one menu find the same mistake and get the stored list without another search.
    static QString word;
    static int language;
    static QStringList suggestions;
    const SpellChecker::Mistake mistake = mistakeAtCaret();
    // The language counts as well as the word, since the same letters in another language need
    // other suggestions.
    if (mistake.word != word || mistake.language != language) {
        word = mistake.word;
        language = mistake.language;
        // No mistake at the caret gives an empty word. The list is then emptied without asking the
        // checker, so that old suggestions don't stay in the menu.
        suggestions = word.isEmpty() ? QStringList() : SpellChecker::instance()->suggestions(word, language, 5);
    }
    // This is a reference to the stored list, which a later call may replace. Take what you need
    // from it at once.
    return suggestions;
}

/// Menus are made as they are described, so each suggestion has its own entry, which hides when it isn't needed.
class KxVynSpellingSuggestionCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(int index MEMBER m_index)
public:
    using KTriggerCommand::KTriggerCommand;
    // The index has to go along to the copy. Without it the copy would keep 0 and offer the first
    // suggestion again.
    void copyProperties(KCommand *target) override
    {
        KTriggerCommand::copyProperties(target);
        target->setProperty("index", m_index);
    }
    void update() override
    {
        const QStringList &words = suggestionsAtCaret();
        // Entry 0 also stands for an empty list: with a mistake but no suggestions it stays
        // visible, disabled, and says so. The others hide.
        const bool saysNone = !m_index && words.isEmpty() && !mistakeAtCaret().word.isEmpty();
        // With three suggestions the entries 0 to 2 are seen, and 3 and above hide.
        setVisible(m_index < words.size() || saysNone);
        setEnabled(!saysNone && selection::mayChange());
        // value() gives an empty text past the end of the list, so hidden entries need no check of
        // their own.
        setText(saysNone ? tr("(No Suggestions)") : words.value(m_index));
    }
    // The word is taken from the list by its index when the entry is clicked, not from the text
    // the entry shows.
    void onTriggered() override { replaceMistakeAtCaret(suggestionsAtCaret().value(m_index)); }

private:
    // Set from outside through the property "index", counted from 0.
    int m_index = 0;
};
const KCommandRegistration<KxVynSpellingSuggestionCommand, KxMainWindow> s_suggestion(u"KxVynSpellingSuggestionCommand");

class KxVynIgnoreSpellingCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setVisible(!mistakeAtCaret().word.isEmpty()); }
    void onTriggered() override { SpellChecker::instance()->ignoreAll(mistakeAtCaret().word); }
};
const KCommandRegistration<KxVynIgnoreSpellingCommand, KxMainWindow> s_ignore(u"KxVynIgnoreSpellingCommand");

class KxVynLearnSpellingCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setVisible(!mistakeAtCaret().word.isEmpty()); }
    void onTriggered() override { SpellChecker::instance()->learn(mistakeAtCaret().word); }
};
const KCommandRegistration<KxVynLearnSpellingCommand, KxMainWindow> s_learn(u"KxVynLearnSpellingCommand");

class KxVynSpellingWhileTypingCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override { setCheckState(SpellChecker::instance()->rules().marksWords ? Qt::Checked : Qt::Unchecked); }
    void onTriggered() override
    {
        // The new value is the opposite of the rule the checker follows now, not of the check
        // mark. Without settings nothing is changed.
        if (IKSettings *settings = KVApplication::getInstance()->settings())
            settings->SetValue(Setting::SplChkWhileTyping, !SpellChecker::instance()->rules().marksWords);
    }
};
const KCommandRegistration<KxVynSpellingWhileTypingCommand, KxMainWindow> s_whileTyping(u"KxVynSpellingWhileTypingCommand");

class KxVynSetSpellcheckLanguageCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    // Selected slides are enough, even where no text is selected; otherwise there must be texts to
    // format.
    void update() override { setEnabled(selection::mayChange() && (!selection::slides().empty() || !textsToFormat(nullptr).isEmpty())); }
    void onTriggered() override { runDialog(TextLanguageDialog, nullptr); }
};
const KCommandRegistration<KxVynSetSpellcheckLanguageCommand, KxMainWindow> s_language(u"KxVynSetSpellcheckLanguageCommand");

}

#include "spelling_commands.moc"
