/*
 * Two dialogs work on the spell checker's shared word lists: one manages the list files, the other
 * the words of one list. Changes go straight to those lists, so both have a Close button and no OK
 * or Cancel. The first shows its rows in sorted order, and m_rows turns a row into the number the
 * lists go by. Its constructor leaves the list empty: dialogUpdate() fills it and has to run again
 * after a change to the set or order of the lists, since their numbers shift.
 */
#include "vyn/ui/dialogs/proofing/word_lists_dialogs.h"

#include "core/app/dialog/control_names.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/runtime/name_list.h"

#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

#include <algorithm>
#include <numeric>

static WordLists &wordLists()
{
    return SpellChecker::instance()->wordLists();
}

// ---- The files ----

KxCustomDictionaryDlg::KxCustomDictionaryDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_list(new QListWidget(this))
    , m_path(new QLabel(this))
    , m_folder(QDir::homePath())
{
    setWindowTitle(tr("Custom Dictionary"));
    setWndClassName(this, "KxCustomDictionaryDlg");
    m_list->setMinimumWidth(int(KQIVStyle::dpiScaled(300)));
    // Ignored across, so that a long path can't widen the dialog; the row handler shortens the
    // text to fit.
    m_path->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto *label = new QLabel(tr("Dictionary &list:"), this);
    label->setBuddy(m_list);
    auto *left = new QVBoxLayout, *right = new QVBoxLayout;
    left->addWidget(label);
    left->addWidget(m_list, 1);
    left->addWidget(m_path);
    const auto addButton = [&](const QString &text, auto slot) {
        auto *button = new QPushButton(text, this);
        // Enter in the list activates the row, and the key then goes on to the dialog, which would
        // press an auto-default button too.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, slot);
        right->addWidget(button);
        return button;
    };
    QPushButton *edit = addButton(tr("&Modify..."), &KxCustomDictionaryDlg::editWords);
    QPushButton *makeDefault = addButton(tr("Set Default(&C)"), [this] {
        wordLists().makeDefault(current());
        dialogUpdate();
    });
    QPushButton *makeNew = addButton(tr("&New..."), &KxCustomDictionaryDlg::addNew);
    QPushButton *add = addButton(tr("&Add..."), &KxCustomDictionaryDlg::addFile);
    QPushButton *remove = addButton(tr("&Remove"), &KxCustomDictionaryDlg::removeList);
    right->addStretch();
    QPushButton *close = addButton(tr("Close"), &QDialog::reject);
    nameControls({ { "list_dictionary", m_list }, { "label_path", m_path }, { "btn_modify", edit }, { "btn_default", makeDefault }, { "btn_new", makeNew },
        { "btn_add", add }, { "btn_remove", remove }, { "btn_close", close } });
    auto *row = new QHBoxLayout(this);
    row->addLayout(left, 1);
    row->addLayout(right);

    // The parameter hides the method of the same name, hence this->current() below: the first is a
    // row, the second a list number.
    connect(m_list, &QListWidget::currentRowChanged, this, [=](int current) {
        for (QPushButton *button : { edit, remove })
            button->setEnabled(current >= 0);
        // Row 0 is the default already, and -1 means no row.
        makeDefault->setEnabled(current > 0);
        if (current < 0)
            return;
        const QString label = tr("Full path: "), path = QDir::toNativeSeparators(wordLists().lists()[this->current()].path);
        // Before the first layout the list may be narrower than its minimum, so the larger of the
        // two counts. Cutting at the left keeps the file name in view, and the tooltip has the
        // whole path.
        const int room = qMax(m_list->width(), m_list->minimumWidth()) - m_path->fontMetrics().horizontalAdvance(label);
        m_path->setText(label + m_path->fontMetrics().elidedText(path, Qt::ElideLeft, room));
        m_path->setToolTip(path);
    });
    // Comes for a change of any item data, fonts included, so dialogUpdate() must keep the list
    // quiet while it fills it.
    connect(m_list, &QListWidget::itemChanged, this, [this](const QListWidgetItem *item) {
        wordLists().setEnabled(m_rows[m_list->row(item)], item->checkState() == Qt::Checked);
        SpellChecker::instance()->refresh();
    });
    connect(m_list, &QListWidget::itemActivated, this, &KxCustomDictionaryDlg::editWords);
}

int KxCustomDictionaryDlg::current() const
{
    // With m_rows = {0, 2, 1}, row 1 gives list 2. Row -1 is out of range and gives the fallback
    // -1.
    return m_rows.value(m_list->currentRow(), -1);
}

/// The default one first, the others by their places.
HRESULT KxCustomDictionaryDlg::dialogUpdate()
{
    // Clearing and filling would otherwise call the handlers with rows that aren't there yet, and
    // switch lists on or off in passing.
    QSignalBlocker quiet(m_list);
    const int current = m_list->currentRow();
    const QVector<WordLists::List> &lists = wordLists().lists();
    m_rows.resize(lists.size());
    std::iota(m_rows.begin(), m_rows.end(), 0);
    // Sorting starts at the second entry, so list 0 stays in front; this needs at least one list.
    // Paths z.dic, m.dic and a.dic give {0, 2, 1}.
    std::sort(m_rows.begin() + 1, m_rows.end(), [&](int a, int b) { return QString::localeAwareCompare(lists[a].path, lists[b].path) < 0; });
    m_list->clear();
    for (const int number : qAsConst(m_rows)) {
        const WordLists::List &list = lists[number];
        const QString name = QFileInfo(list.path).fileName();
        // The count is taken before the new item joins the list, so it is 0 for the first row, and
        // that row alone gets the suffix.
        auto *item = new QListWidgetItem(m_list->count() ? name : name + tr("(Default)"), m_list);
        item->setCheckState(list.enabled ? Qt::Checked : Qt::Unchecked);
    }
    QFont bold = m_list->font();
    bold.setBold(true);
    m_list->item(0)->setFont(bold);
    // Keeps the row, not the list: after the last of four rows (3) is removed, 2 becomes current.
    // On the first call -1 becomes 0.
    m_list->setCurrentRow(qBound(0, current, m_list->count() - 1));
    quiet.unblock();
    // The signal was blocked above, and the row may have the same number but another list behind
    // it. Sending it by hand brings the path and buttons up to date; it must come after unblock().
    Q_EMIT m_list->QListWidget::currentRowChanged(m_list->currentRow());
    SpellChecker::instance()->refresh();
    return S_OK;
}

bool KxCustomDictionaryDlg::hasRoom()
{
    // Asked before the file dialogs open, so that nobody picks or creates a file that can't be
    // added.
    if (wordLists().lists().size() < WordLists::Most)
        return true;
    zMessageBox(this, tr("The number of custom dictionaries has reached the upper limit."), windowTitle(), BoxWarning);
    return false;
}

void KxCustomDictionaryDlg::add(const QString &path)
{
    const QString name = QFileInfo(path).fileName();
    switch (wordLists().add(path)) {
    case WordLists::WasAdded:
        // Remembered only after success; addFile() starts here the next time.
        m_folder = QFileInfo(path).path();
        dialogUpdate();
        // The new list has the highest number, but sorting can put it in any row after the first.
        // The search needs the m_rows that dialogUpdate() has just rebuilt.
        m_list->setCurrentRow(m_rows.indexOf(wordLists().lists().size() - 1));
        return;
    case WordLists::WasThere:
        zMessageBox(this, withNames(tr("An error occurred when adding \"%1\". The file has already existed."), { name }), windowTitle(), BoxWarning);
        return;
    case WordLists::IsNoWordList:
        zMessageBox(this, withNames(tr("An error occurred when adding \"%1\", please check the file format."), { name }), windowTitle(), BoxWarning);
        return;
    }
}

void KxCustomDictionaryDlg::addNew()
{
    if (!hasRoom())
        return;
    const QString path = askForPlace(this, tr("Create Custom Dictionary"), QDir::homePath(), tr("Dictionary file") + QStringLiteral(" (*.dic)"));
    if (path.isEmpty())
        return;
    QFile file(path);
    // Opening for writing creates the empty file, so that add() gets a path that exists.
    if (!file.open(QFile::WriteOnly)) {
        zMessageBox(this, withNames(tr("“%1” can't be written: %2"), { path }, { file.errorString() }), windowTitle(), BoxWarning);
        return;
    }
    // Closed first, so that the file isn't held open while add() works with it.
    file.close();
    add(path);
}

void KxCustomDictionaryDlg::addFile()
{
    if (!hasRoom())
        return;
    const QString path = QFileDialog::getOpenFileName(this, tr("Add Custom Dictionary"), m_folder,
        tr("Dictionary file") + QStringLiteral(" (*.dic *.txt);;") + tr("All files") + QStringLiteral(" (*)"));
    if (!path.isEmpty())
        add(path);
}

void KxCustomDictionaryDlg::removeList()
{
    // One list has to stay: dialogUpdate() sorts from the second entry and makes row 0 bold
    // without checking for an empty list.
    if (m_list->count() < 2) {
        zMessageBox(this, tr("The last dictionary cannot be deleted!"), {}, BoxInformation);
        return;
    }
    const QString question = tr("Removing the custom dictionary may affect the custom dictionary used by other Qiv Office programs. Do you want to continue?");
    // List 0 is the default one, and its removal alone needs a confirmation.
    if (!current() && zMessageBox(this, question, {}, BoxOkCancel | BoxInformation) != AnswerOk)
        return;
    // The number must be read while m_rows still fits the lists; the update afterwards assigns the
    // rows anew.
    wordLists().remove(current());
    dialogUpdate();
}

void KxCustomDictionaryDlg::editWords()
{
    if (m_list->currentRow() < 0)
        return;
    // The editor keeps this number, which holds only as long as the lists aren't renumbered, so it
    // runs modally.
    KxEditDictionaryDlg dialog(current(), this);
    runModal(&dialog);
    // The editor doesn't refresh the checker itself; once here is enough for all words added or
    // deleted.
    SpellChecker::instance()->refresh();
}

// ---- Their words ----

KxEditDictionaryDlg::KxEditDictionaryDlg(int list, QWidget *parent)
    : KxShellDialog(parent)
    , m_number(list)
    , m_word(new QLineEdit(this))
    , m_words(new QListWidget(this))
    , m_add(new QPushButton(tr("&Add"), this))
    , m_delete(new QPushButton(tr("&Delete"), this))
{
    constexpr int LongestWord = 50;
    setWindowTitle(QFileInfo(wordLists().lists()[list].path).fileName());
    setWndClassName(this, "KxEditDictionaryDlg");
    m_word->setMaxLength(LongestWord);
    m_words->setSelectionMode(QListWidget::ExtendedSelection);
    m_words->setMinimumHeight(int(KQIVStyle::dpiScaled(260)));
    m_words->addItems(wordLists().words(list));
    auto *close = new QPushButton(tr("Close"), this);
    close->setAutoDefault(false);
    m_delete->setAutoDefault(false);
    // Enter in the word field adds the word; the other two buttons gave up auto-default so as not
    // to take the key.
    m_add->setDefault(true);
    nameControls({ { "edit_word", m_word }, { "list_dictionary", m_words }, { "btn_add", m_add }, { "btn_delete", m_delete }, { "btn_close", close } });
    auto *column = new QVBoxLayout(this);
    const auto add = [&](const QString &text, QWidget *widget) {
        auto *label = new QLabel(text, this);
        label->setBuddy(widget);
        column->addWidget(label);
        column->addWidget(widget);
    };
    add(tr("&Word:"), m_word);
    add(tr("Di&ctionary"), m_words);
    auto *row = new QHBoxLayout;
    row->addStretch();
    for (QPushButton *button : { m_add, m_delete, close })
        row->addWidget(button);
    column->addLayout(row);
    // textEdited comes from typing alone, not from setText() or clear(). So the selection handler
    // can fill the field without a loop, and code that clears the field has to call followText()
    // itself.
    connect(m_word, &QLineEdit::textEdited, this, &KxEditDictionaryDlg::followText);
    connect(m_words, &QListWidget::itemSelectionChanged, this, [this] {
        const auto selected = m_words->selectedItems();
        if (selected.isEmpty())
            return;
        // With several rows selected the field shows one word, but Delete still takes them all.
        m_word->setText(selected.last()->text());
        m_add->setEnabled(false);
        m_delete->setEnabled(true);
    });
    connect(m_add, &QPushButton::clicked, this, &KxEditDictionaryDlg::addWord);
    connect(m_delete, &QPushButton::clicked, this, &KxEditDictionaryDlg::removeWords);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    // Begins with both buttons disabled, as for an empty field.
    followText({});
    m_word->setFocus();
}

void KxEditDictionaryDlg::followText(const QString &text)
{
    // Otherwise selecting the match would write to the field while the user is typing in it.
    const QSignalBlocker quiet(m_words);
    // Compares whole words and minds case: "Paris" doesn't find "paris", so both can be in the
    // list.
    const auto same = m_words->findItems(text, Qt::MatchFixedString | Qt::MatchCaseSensitive);
    m_words->clearSelection();
    // Making an item current selects it too, so Delete works on a word that was typed. Without a
    // match this is null and no row is current.
    m_words->setCurrentItem(same.value(0));
    m_delete->setEnabled(!same.isEmpty());
    m_add->setEnabled(!text.isEmpty() && same.isEmpty());
}

void KxEditDictionaryDlg::tellUnwritable()
{
    zMessageBox(this, withNames(tr("“%1” can't be written."), { wordLists().lists()[m_number].path }), {}, BoxWarning);
}

void KxEditDictionaryDlg::addWord()
{
    const QString word = m_word->text().trimmed();
    // Lets "don't" through with either apostrophe, but not "well-known" or "ice cream". It is true
    // for an empty word, which therefore has its own check below.
    const bool isWord = std::all_of(word.begin(), word.end(), [](QChar c) {
        return c.isLetterOrNumber() || c.isMark() || c == QLatin1Char('\'') || c == QChar(0x2019);
    });
    if (word.isEmpty() || !isWord) {
        zMessageBox(this, tr("The word contains unallowable characters. We cannot handle it."), {}, BoxWarning);
        m_word->selectAll();
        m_word->setFocus();
        return;
    }
    // The list comes first and the widget follows on success, so the two agree; after a failure
    // the word stays in the field.
    if (!wordLists().addWord(m_number, word))
        return tellUnwritable();
    m_words->addItem(word);
    m_word->clear();
    followText({});
    m_word->setFocus();
}

void KxEditDictionaryDlg::removeWords()
{
    QStringList words;
    for (const QListWidgetItem *item : m_words->selectedItems())
        words.append(item->text());
    if (!wordLists().removeWords(m_number, words))
        return tellUnwritable();
    // selectedItems() returns a separate list, so deleting items, which also takes them out of the
    // widget, doesn't disturb the loop. The selection may change meanwhile and fill the field,
    // which is why it is cleared afterwards.
    qDeleteAll(m_words->selectedItems());
    m_word->clear();
    followText({});
    m_word->setFocus();
}
