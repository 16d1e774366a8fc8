// Other words for the one at the caret.
#include "core/app/dialog/control_names.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/text/spelling/thesaurus.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/edit/find.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/commands/review/thesaurus.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

// A change of the word or the language runs lookUp(), which rebuilds the tree of meanings. A row
// below a heading is a word that can replace the one at the caret or be looked up in turn.
// dialogUpdate() has to come first, as it sets the word, the language and whether the text may be
// changed.
class KxThesaurusDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxThesaurusDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_word(new QComboBox(this))
        , m_languages(new QComboBox(this))
        , m_words(new QTreeWidget(this))
        , m_note(new QLabel(this))
    {
        setWindowTitle(tr("Thesaurus"));
        setWndClassName(this, "KxThesaurusDlg");
        m_word->setEditable(true);
        // The standard completer of an editable combo box would fill in earlier words while
        // somebody types, and edits are looked up at once.
        m_word->setCompleter(nullptr);
        for (const int language : Thesaurus::instance()->languages())
            m_languages->addItem(textLanguageName(language), language);
        m_words->setHeaderHidden(true);
        m_words->setIndentation(px(12));
        m_words->setRootIsDecorated(false);
        m_words->setMinimumSize(px(400), px(280));
        m_note->setWordWrap(true);
        auto *top = new QGridLayout;
        const auto add = [&](int column, const QString &text, QWidget *widget) {
            auto *label = new QLabel(text, this);
            label->setBuddy(widget);
            top->addWidget(label, 0, column);
            top->addWidget(widget, 1, column);
            top->setColumnStretch(column, 1);
        };
        add(0, tr("&Current word:"), m_word);
        add(1, tr("&Language"), m_languages);
        auto *label = new QLabel(tr("&Alternatives:"), this);
        label->setBuddy(m_words);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
        m_replace = buttons->addButton(tr("&Replace"), QDialogButtonBox::AcceptRole);
        m_lookUp = buttons->addButton(tr("Look &Up"), QDialogButtonBox::ActionRole);
        m_lookUp->setAutoDefault(false);
        nameControls({ { "wordCombo", m_word }, { "langCombo", m_languages }, { "alterList", m_words }, { "replaceBtn", m_replace },
            { "cancelBtn", buttons->button(QDialogButtonBox::Cancel) } });
        auto *column = new QVBoxLayout(this);
        column->addLayout(top);
        for (QWidget *widget : std::initializer_list<QWidget *> { label, m_words, m_note, buttons })
            column->addWidget(widget);
        connect(m_word, &QComboBox::editTextChanged, this, &KxThesaurusDlg::lookUp);
        connect(m_languages, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &KxThesaurusDlg::lookUp);
        connect(m_words, &QTreeWidget::currentItemChanged, this, &KxThesaurusDlg::updateButtons);
        connect(m_words, &QTreeWidget::itemActivated, this, &KxThesaurusDlg::accept);
        // remember() puts the word into m_word, whose editTextChanged starts lookUp().
        connect(m_lookUp, &QPushButton::clicked, this, [this] { remember(chosen()); });
        connect(buttons, &QDialogButtonBox::accepted, this, &KxThesaurusDlg::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }
    int dialogType() const override { return ThesaurusDialog; }

    HRESULT dialogUpdate() override
    {
        const SpellChecker::Mistake word = wordAtCaret();
        m_canReplace = !word.word.isEmpty() && selection::mayChange();
        m_language = word.language;
        // The word stays to be seen where it stands.
        if (!word.word.isEmpty())
            showFoundText({ selection::editedPart().text->GetTextFrame(), word.range });
        // The language is set before the word, so a signal here would look up the old word.
        const QSignalBlocker quiet(m_languages);
        m_languages->setCurrentIndex(-1);
        // Takes the first entry that shares its list with the text's language, which needn't have
        // the same number. If none fits, the index stays -1 and lookUp() goes by m_language.
        for (int i = 0; i < m_languages->count() && m_languages->currentIndex() < 0; ++i) {
            if (Thesaurus::instance()->isSameList(m_languages->itemData(i).toInt(), m_language))
                m_languages->setCurrentIndex(i);
        }
        remember(word.word);
        // With no word at the caret the edit text may stay empty and send no signal, but the note
        // and the buttons need their state all the same.
        lookUp();
        if (m_words->topLevelItemCount())
            m_words->setFocus();
        return S_OK;
    }

    void accept() override
    {
        // Activating a heading comes here too, and Replace is disabled for it.
        if (!m_replace->isEnabled())
            return;
        // Read from the text again, since m_word may by now hold a word that was looked up on the
        // way, and writtenLike() needs the one that is replaced.
        const QString old = wordAtCaret().word;
        if (FAILED(replaceWordAtCaret(old.isEmpty() ? chosen() : writtenLike(old, chosen()))))
            zMessageBox(this, tr("This text can't be changed here."), {}, BoxWarning);
        KxShellDialog::accept();
    }

private:
    /// Looks it up; the way back to earlier words is the list.
    void remember(const QString &word)
    {
        // A word is listed once, however often it is looked up. MatchExactly keeps “Polish” and
        // “polish” apart.
        if (!word.isEmpty() && m_word->findText(word, Qt::MatchExactly) < 0)
            m_word->addItem(word);
        m_word->setEditText(word);
    }
    QString chosen() const
    {
        const QTreeWidgetItem *item = m_words->currentItem();
        // A top-level row is the heading of a meaning and gives an empty string, which turns both
        // buttons off.
        return item && item->parent() ? item->text(0) : QString();
    }
    void updateButtons()
    {
        m_replace->setEnabled(m_canReplace && !chosen().isEmpty());
        m_lookUp->setEnabled(!chosen().isEmpty());
    }
    void lookUp()
    {
        m_words->clear();
        const QString word = m_word->currentText().trimmed();
        const int language = m_languages->currentIndex() < 0 ? m_language : m_languages->currentData().toInt();
        for (const Thesaurus::Meaning &meaning : Thesaurus::instance()->meanings(word, language)) {
            const QString kind = meaning.kind.isEmpty() ? QString() : QStringLiteral(" (%1)").arg(meaning.kind);
            // The count is taken before the new item joins the tree, so the first heading gets 0 +
            // 1 = 1. With “glad” as the first word and “adj” as the kind it reads “1. glad (adj)”.
            auto *group = new QTreeWidgetItem(m_words, { QStringLiteral("%1. %2").arg(m_words->topLevelItemCount() + 1).arg(meaning.words.value(0) + kind) });
            group->setFlags(Qt::ItemIsEnabled);
            QFont bold = m_words->font();
            bold.setBold(true);
            group->setFont(0, bold);
            // The first word stands in the heading and again here, for chosen() only accepts a row
            // below a heading.
            for (const QString &other : meaning.words)
                new QTreeWidgetItem(group, { other });
        }
        m_words->expandAll();
        if (QTreeWidgetItem *first = m_words->topLevelItem(0))
            m_words->setCurrentItem(first->child(0));
        // A missing thesaurus is told first, even without a word. The second text needs a word
        // that was looked up in vain; an empty field gets no note.
        m_note->setText(!Thesaurus::instance()->hasLanguage(language)
                ? tr("The system has no thesaurus for %1. They come as packages whose names begin with “mythes”.").arg(textLanguageName(language))
                : !word.isEmpty() && !m_words->topLevelItemCount() ? tr("No other words were found.") : QString());
        // A tree that stays empty needn't send currentItemChanged.
        updateButtons();
    }

    QComboBox *m_word, *m_languages;
    QTreeWidget *m_words;
    QLabel *m_note;
    QPushButton *m_replace, *m_lookUp;
    int m_language = 0; ///< of the text
    // Set in dialogUpdate(): there is a word at the caret and the selection may be changed.
    bool m_canReplace = false;
};

}

IShellDialogInit *makeThesaurusDialog(QWidget *parent)
{
    return new KxThesaurusDlg(parent);
}

#include "thesaurus_dialog.moc"
