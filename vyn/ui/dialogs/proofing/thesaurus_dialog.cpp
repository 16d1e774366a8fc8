// Other words for the one at the caret.
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/text/spelling/thesaurus.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

class KxThesaurusDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxThesaurusDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_word(new QLineEdit(this))
        , m_words(new QTreeWidget(this))
        , m_note(new QLabel(this))
    {
        setWindowTitle(tr("Thesaurus"));
        setWndClassName(this, "KxThesaurusDlg");
        m_words->setHeaderHidden(true);
        m_words->setIndentation(0);
        m_words->setMinimumSize(int(KQIVStyle::dpiScaled(320)), int(KQIVStyle::dpiScaled(280)));
        m_note->setWordWrap(true);
        auto *label = new QLabel(tr("&Looked up:"), this);
        label->setBuddy(m_word);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
        m_replace = buttons->addButton(tr("&Replace"), QDialogButtonBox::AcceptRole);
        m_lookUp = buttons->addButton(tr("Look &Up"), QDialogButtonBox::ActionRole);
        m_lookUp->setAutoDefault(false);
        auto *column = new QVBoxLayout(this);
        for (QWidget *widget : std::initializer_list<QWidget *> { label, m_word, m_words, m_note, buttons })
            column->addWidget(widget);
        connect(m_word, &QLineEdit::textEdited, this, &KxThesaurusDlg::lookUp);
        connect(m_words, &QTreeWidget::currentItemChanged, this, &KxThesaurusDlg::updateButtons);
        connect(m_words, &QTreeWidget::itemActivated, this, &KxThesaurusDlg::accept);
        connect(m_lookUp, &QPushButton::clicked, this, [this] {
            m_word->setText(chosen());
            lookUp();
        });
        connect(buttons, &QDialogButtonBox::accepted, this, &KxThesaurusDlg::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }
    int dialogType() const override { return ThesaurusDialog; }

    HRESULT dialogUpdate() override
    {
        const SpellChecker::Mistake word = wordAtCaret();
        m_canReplace = !word.word.isEmpty() && !isActiveDocumentReadOnly();
        m_language = word.language;
        m_word->setText(word.word);
        lookUp();
        if (m_words->topLevelItemCount())
            m_words->setFocus();
        return S_OK;
    }

    void accept() override
    {
        if (!m_replace->isEnabled())
            return;
        // The new word is written as the old one was.
        QString word = chosen();
        const QString old = wordAtCaret().word;
        if (old.size() > 1 && old == old.toUpper())
            word = word.toUpper();
        else if (!old.isEmpty() && old.at(0).isUpper())
            word[0] = word.at(0).toUpper();
        if (FAILED(replaceWordAtCaret(word)))
            zMessageBox(this, tr("This text can't be changed here."), {}, BoxWarning);
        KxShellDialog::accept();
    }

private:
    QString chosen() const
    {
        const QTreeWidgetItem *item = m_words->currentItem();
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
        const QString word = m_word->text().trimmed();
        for (const Thesaurus::Meaning &meaning : Thesaurus::instance()->meanings(word, m_language)) {
            auto *group = new QTreeWidgetItem(m_words, { QStringLiteral("%1 (%2)").arg(meaning.words.value(0), meaning.kind) });
            QFont bold = m_words->font();
            bold.setBold(true);
            group->setFont(0, bold);
            for (const QString &other : meaning.words)
                new QTreeWidgetItem(group, { other });
        }
        m_words->expandAll();
        if (QTreeWidgetItem *first = m_words->topLevelItem(0))
            m_words->setCurrentItem(first->child(0));
        m_note->setText(!Thesaurus::instance()->hasLanguage(m_language)
                ? tr("The system has no thesaurus for %1. They come as packages whose names begin with “mythes”.").arg(textLanguageName(m_language))
                : !word.isEmpty() && !m_words->topLevelItemCount() ? tr("No other words were found.") : QString());
        updateButtons();
    }

    QLineEdit *m_word;
    QTreeWidget *m_words;
    QLabel *m_note;
    QPushButton *m_replace, *m_lookUp;
    int m_language = 0;
    bool m_canReplace = false;
};

}

IShellDialogInit *makeThesaurusDialog(QWidget *parent)
{
    return new KxThesaurusDlg(parent);
}

#include "thesaurus_dialog.moc"
