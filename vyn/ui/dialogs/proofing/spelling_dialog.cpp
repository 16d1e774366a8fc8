/*
 * Leads through the misspelled words one at a time. m_walk holds the place in the text: next()
 * moves it on, mistake() gives the word there, and showMistake() copies that into the widgets. The
 * buttons for the word act on the walk or on the shared SpellChecker and then call goOn(), which
 * shows the next mistake, or closes the dialog and tells that checking is complete; undo() shows
 * the place it went back to instead. Opening calls next() too, before the window shows, so that it
 * stays closed when nothing is wrong.
 */
#include "vyn/ui/dialogs/proofing/spelling_dialog.h"

#include "core/app/dialog/control_names.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/runtime/name_list.h"
#include "core/text/text_ids.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/edit/find.h"

#include <QAction>
#include <QApplication>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QTextEdit>
#include <QTimer>

namespace {

/// Enter leads through all words and the message behind them, and often once too often: that one doesn't write a line.
class LastEnter final : public QObject {
public:
    // The parent is qApp and not the dialog, which may be gone by now. After the timer has deleted
    // the filter, Qt no longer calls it.
    LastEnter()
        : QObject(qApp)
    {
        constexpr int Moment = 1000; // milliseconds
        qApp->installEventFilter(this);
        QTimer::singleShot(Moment, this, &QObject::deleteLater);
    }

private:
    // True swallows the event. With Enter, Enter, A, Enter within the second, the first two are
    // swallowed, A sets m_isOver and passes, and so does the last Enter. A mouse press counts as
    // key 0, which isn't Enter, so it ends the swallowing as well.
    bool eventFilter(QObject *, QEvent *event) override
    {
        const bool isKey = event->type() == QEvent::KeyPress;
        if (m_isOver || !(isKey || event->type() == QEvent::MouseButtonPress))
            return false;
        const int key = isKey ? static_cast<QKeyEvent *>(event)->key() : 0;
        m_isOver = key != Qt::Key_Return && key != Qt::Key_Enter;
        return !m_isOver;
    }

    bool m_isOver = false; ///< whoever goes on otherwise means the next one
};

}

KxCheckSpellingDlg::KxCheckSpellingDlg(QWidget *parent)
    : KxModelessDialog(QStringLiteral("SpellingPos"), parent)
    , m_language(new QLabel(this))
    , m_paragraph(new QTextEdit(this))
    , m_replacement(new QLineEdit(this))
    , m_suggestions(new QListWidget(this))
{
    setWindowTitle(tr("Spell Check"));
    setWndClassName(this, "KxCheckSpellingDlg");
    const auto px = [](double length) { return int(KQIVStyle::dpiScaled(length)); };
    constexpr int LongestText = 255;
    m_replacement->setMaxLength(LongestText);
    m_paragraph->setReadOnly(true);
    m_paragraph->setTabChangesFocus(true);
    m_paragraph->setFixedHeight(px(84));
    m_paragraph->setMinimumWidth(px(360));
    m_suggestions->setMinimumHeight(px(120));
    m_language->setAlignment(Qt::AlignRight);
    m_language->setEnabled(false);

    auto *grid = new QGridLayout(this);
    const auto addLabel = [&](int row, const QString &text, QWidget *buddy) {
        auto *label = new QLabel(text, this);
        label->setBuddy(buddy);
        grid->addWidget(label, row, 0);
    };
    const auto addButton = [&](const char *name, const QString &text, auto slot) {
        auto *button = new QPushButton(text, this);
        button->setObjectName(QLatin1String(name));
        // Otherwise a button with the focus would take Enter away from m_change, the default
        // button.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, slot);
        return button;
    };
    const auto column = [&](int row, std::initializer_list<QPushButton *> buttons) {
        auto *box = new QVBoxLayout;
        for (QPushButton *button : buttons)
            box->addWidget(button);
        box->addStretch();
        grid->addLayout(box, row, 2);
    };
    addLabel(0, tr("&Paragraph:"), m_paragraph);
    auto *kind = new QLabel(tr("The word is not in the dictionary"), this);
    kind->setForegroundRole(QPalette::Link);
    auto *about = new QHBoxLayout;
    about->addWidget(kind);
    about->addStretch();
    about->addWidget(m_language);
    grid->addLayout(about, 0, 1);
    grid->addWidget(m_paragraph, 1, 0, 1, 2);
    addLabel(2, tr("Change &to:"), m_replacement);
    grid->addWidget(m_replacement, 3, 0, 1, 2);
    addLabel(4, tr("Suggestio&ns:"), m_suggestions);
    grid->addWidget(m_suggestions, 5, 0, 1, 2);

    column(1, { addButton("btn_ignor", tr("&Ignore"), &KxCheckSpellingDlg::goOn), addButton("btn_ignor_all", tr("I&gnore All"), &KxCheckSpellingDlg::ignoreAll),
                  addButton("btn_to_dict", tr("&Add to Dictionary"), &KxCheckSpellingDlg::learn) });
    m_change = addButton("btn_change", tr("&Change"), &KxCheckSpellingDlg::change);
    m_changeAll = addButton("btn_change_all", tr("Change A&ll"), &KxCheckSpellingDlg::changeAll);
    m_change->setDefault(true);
    m_undo = addButton("btn_undo", tr("Undo"), &KxCheckSpellingDlg::undo);
    column(5, { m_change, m_changeAll, addButton("btn_delete", tr("&Delete"), &KxCheckSpellingDlg::remove), m_undo });

    auto *options = new QPushButton(tr("&Options"), this);
    auto *menu = new QMenu(options);
    addRule(menu, tr("A&lways suggest corrections"), Setting::SplChkSuggestSpellingCorrections);
    addRule(menu, tr("Ignore words in &uppercase"), Setting::SplChkIgnoreUppercase);
    addRule(menu, tr("Ignore words that contain num&bers"), Setting::SplChkIgnoreMixedDigits);
    menu->addSeparator();
    connect(menu->addAction(tr("&Custom Dictionaries...")), &QAction::triggered, this, [this] {
        runDialog(WordListsDialog, nullptr);
        // The shown word is passed over only if the word lists now make it right; otherwise the
        // dialog keeps showing it.
        if (SpellChecker::instance()->isRight(m_walk.mistake().word, m_walk.mistake().language))
            goOn();
    });
    options->setMenu(menu);
    nameControls({ { "edit_error", m_paragraph }, { "edit_change", m_replacement }, { "list_suggest", m_suggestions }, { "btn_option", options } });
    options->setAutoDefault(false);
    grid->addWidget(options, 6, 0, Qt::AlignLeft);
    grid->addWidget(addButton("btn_close", tr("Close"), &QDialog::reject), 6, 2);
    grid->setColumnStretch(1, 1);

    // Runs for typed text and for text set by the dialog itself. An empty text or the wrong word
    // itself is no change, so both buttons go off.
    connect(m_replacement, &QLineEdit::textChanged, this, [this](const QString &text) {
        const bool differs = !text.isEmpty() && text != m_walk.mistake().word;
        m_change->setEnabled(differs);
        m_changeAll->setEnabled(differs);
        // MatchFixedString ignores case, so typing “House” finds the suggestion “house”. If the
        // list weren't silenced, its currentTextChanged would run useSuggestion() and overwrite
        // what is being typed. Without a match the item is null and no row is current.
        const QSignalBlocker quiet(m_suggestions);
        m_suggestions->setCurrentItem(m_suggestions->findItems(text, Qt::MatchFixedString).value(0));
    });
    connect(m_suggestions, &QListWidget::currentTextChanged, this, &KxCheckSpellingDlg::useSuggestion);
    connect(m_suggestions, &QListWidget::itemActivated, this, &KxCheckSpellingDlg::change);
}

QAction *KxCheckSpellingDlg::addRule(QMenu *menu, const QString &text, int setting)
{
    IKSettings *settings = KVApplication::getInstance()->settings();
    QAction *action = menu->addAction(text);
    action->setCheckable(true);
    action->setChecked(settings->number(Setting::Id(setting)) > 0);
    // Connected after setChecked(), or showing the stored value would already write it and move
    // the walk.
    connect(action, &QAction::toggled, this, [this, settings, setting](bool on) {
        settings->SetValue(Setting::Id(setting), on);
        // Suggestions don't decide what is wrong, so the same mistake is only shown again. If the
        // walk is no longer current, it starts anew as for the other rules.
        if (setting == int(Setting::SplChkSuggestSpellingCorrections) && m_walk.isCurrent())
            return showMistake();
        // Words that were passed over may be wrong now.
        m_walk = {};
        goOn();
    });
    return action;
}

// A closed dialog gets a fresh walk, so nothing of the last one carries over. An open one keeps
// its place and what it can undo.
HRESULT KxCheckSpellingDlg::dialogUpdate()
{
    if (!isOpen())
        m_walk = {};
    return S_OK;
}

HRESULT KxCheckSpellingDlg::Set_Visible(BOOL visible)
{
    if (!visible || isOpen())
        return KxModelessDialog::Set_Visible(visible);
    if (!m_walk.next()) {
        tellEnd();
        return S_FALSE;
    }
    showMistake();
    return KxModelessDialog::Set_Visible(visible);
}

// The dialog may be destroyed while the message stands. So the message has no parent, the walk is
// read before it, and nothing behind it touches a member.
void KxCheckSpellingDlg::tellEnd()
{
    QString text = tr("Check spelling is complete.");
    const QStringList unchecked = m_walk.uncheckedLanguages();
    if (!unchecked.isEmpty())
        text += QStringLiteral("\n\n")
            + tr("Text in these languages was not checked, because the system has no dictionaries for them: %1. "
                 "Dictionaries come with your Linux system as packages whose names begin with “hunspell”.")
                  .arg(unchecked.join(QStringLiteral(", ")));
    zMessageBox(nullptr, text, {}, BoxInformation);
    new LastEnter;
}

void KxCheckSpellingDlg::goOn()
{
    // Some callers come here after a message or another dialog, during which this one may have
    // been closed.
    if (!isOpen())
        return;
    if (m_walk.next())
        return showMistake();
    // People write on behind the last word, which must not be selected any more.
    if (const TxPart edited = selection::editedPart(); edited.text)
        showFoundText({ edited.text->GetTextFrame(), { edited.range.end(), 0 } });
    // Its window may go while the message stands, and takes the dialog along.
    close();
    tellEnd();
}

void KxCheckSpellingDlg::showMistake()
{
    const SpellChecker::Mistake &mistake = m_walk.mistake();
    m_language->setText(textLanguageName(mistake.language));
    int start = 0;
    QVector<SpellChecker::Mistake> all;
    // Both characters take one position, so start and the ranges in all still fit the text.
    const QString text = m_walk.paragraph(&start, &all).replace(QChar(TxLineBreak), QLatin1Char('\n'));
    m_paragraph->setPlainText(text);
    QTextCursor cursor(m_paragraph->document());
    cursor.beginEditBlock(); // else the text is laid out for each mistake
    cursor.select(QTextCursor::Document);
    cursor.setCharFormat({}); // new text looks like the old one did at its start
    // Each mistake of the paragraph is red, the ones with the current word are bold too, and only
    // the current one is underlined. With “teh” at 4 and 20 and start at 20, both are bold and the
    // second is underlined.
    for (const SpellChecker::Mistake &one : qAsConst(all)) {
        QTextCharFormat wrong;
        wrong.setForeground(QColor(0xE0, 0x31, 0x31));
        wrong.setFontWeight(one.word == mistake.word ? QFont::Bold : QFont::Normal);
        wrong.setFontUnderline(one.range.start == start);
        cursor.setPosition(one.range.start);
        cursor.setPosition(one.range.end(), QTextCursor::KeepAnchor);
        cursor.mergeCharFormat(wrong);
    }
    cursor.endEditBlock();
    // start is the word's place in this paragraph; only the length comes from the mistake. With 20
    // and 3 the cursor stands at 23, without a selection, and the text scrolls there.
    cursor.setPosition(start + mistake.range.length);
    m_paragraph->setTextCursor(cursor);
    m_paragraph->ensureCursorVisible();

    // Before its words change, or readers don't tell them.
    m_replacement->setFocus();
    m_suggestions->clear();
    const bool suggests = KVApplication::getInstance()->settings()->number(Setting::SplChkSuggestSpellingCorrections) > 0;
    const QStringList words = suggests ? SpellChecker::instance()->suggestions(mistake.word, mistake.language) : QStringList();
    m_suggestions->addItems(words.isEmpty() ? QStringList(tr("(No Suggestions)")) : words);
    // The placeholder must not be taken for a word: useSuggestion() does nothing while the list is
    // disabled.
    m_suggestions->setEnabled(!words.isEmpty());
    m_replacement->setText(words.value(0, mistake.word));
    m_replacement->setAccessibleDescription(tr("“%1” is not in the dictionary").arg(mistake.word));
    // QLineEdit doesn't send textChanged when the text is the same as for the last mistake, and
    // then its handler wouldn't choose a row in the new list.
    if (!words.isEmpty())
        m_suggestions->setCurrentRow(0);
    m_undo->setEnabled(m_walk.canUndo());
    m_replacement->selectAll();
    // It shows the sentence itself: whoever goes on clicking finds its buttons where they were.
    if (!frameGeometry().contains(QCursor::pos()))
        stayAside();
}

void KxCheckSpellingDlg::useSuggestion()
{
    if (m_suggestions->isEnabled() && m_suggestions->currentItem())
        m_replacement->setText(m_suggestions->currentItem()->text());
}

// Who comes back may have changed the word, or come from another presentation: then a button only shows what is wrong there.

void KxCheckSpellingDlg::change()
{
    // Activating a row calls this without the button, whose state tells whether the text is a real
    // change.
    if (!m_change->isEnabled())
        return;
    if (m_walk.isCurrent() && FAILED(m_walk.change(m_replacement->text())))
        zMessageBox(this, tr("This text can't be changed here."), {}, BoxWarning);
    goOn();
}

void KxCheckSpellingDlg::remove()
{
    // An empty replacement deletes the word. change() can't do that, since an empty field disables
    // its button.
    if (m_walk.isCurrent() && FAILED(m_walk.change({})))
        zMessageBox(this, tr("This text can't be changed here."), {}, BoxWarning);
    goOn();
}

void KxCheckSpellingDlg::undo()
{
    // goOn() would call next() and leave the place that the walk has just gone back to.
    if (m_walk.undo())
        showMistake();
}

void KxCheckSpellingDlg::changeAll()
{
    if (m_walk.isCurrent())
        m_walk.changeAll(m_replacement->text());
    goOn();
}

void KxCheckSpellingDlg::ignoreAll()
{
    // The shared SpellChecker keeps the word and not the walk, so resetting m_walk in addRule()
    // doesn't touch it.
    SpellChecker::instance()->ignoreAll(m_walk.mistake().word);
    goOn();
}

void KxCheckSpellingDlg::learn()
{
    if (!SpellChecker::instance()->learn(m_walk.mistake().word))
        zMessageBox(this, withNames(tr("The word can't be stored: “%1” can't be written."), { SpellChecker::instance()->wordLists().lists()[0].path }), {}, BoxWarning);
    goOn();
}
