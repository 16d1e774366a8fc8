/*
 * Lists the macros of all sources that the store knows and lets people run, edit, write and delete
 * them. The constructor takes one snapshot of the sources; fill() turns it into rows, with an
 * entry in m_entries for each, and the buttons find their macro through chosen(). Running and
 * editing close the dialog and pass a copy of the source on, while deleting changes the snapshot
 * and fills the list again. Whatever can't be run or deleted directly ends up in the editor.
 */
#include "vyn/ui/dialogs/macros/macros_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/runtime/name_list.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/commands/file/macros.h"
#include "vyn/model/document/macros.h"
#include "vyn/ui/dialogs/macros/macro_editor.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

KxMacrosDlg::KxMacrosDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_where(new QComboBox(this))
    , m_list(new QListWidget(this))
    , m_run(new QPushButton(tr("&Run"), this))
    , m_edit(new QPushButton(tr("&Edit..."), this))
    , m_remove(new QPushButton(tr("&Delete"), this))
{
    setWindowTitle(tr("Macros"));
    auto *create = new QPushButton(tr("&New..."), this), *close = new QPushButton(tr("Close"), this);
    auto *buttons = new QVBoxLayout;
    for (QPushButton *button : { m_run, m_edit, create, m_remove })
        buttons->addWidget(button);
    buttons->addStretch();
    buttons->addWidget(close);
    auto *left = new QVBoxLayout;
    left->addWidget(m_list);
    m_list->setAccessibleName(windowTitle());
    auto *where = new QLabel(tr("Macros in:"), this);
    where->setBuddy(m_where);
    left->addWidget(where);
    left->addWidget(m_where);
    auto *row = new QHBoxLayout(this);
    row->addLayout(left, 1);
    row->addLayout(buttons);
    m_run->setDefault(true);

    // This first item stands for no single source, so a source's place in the box is its index in
    // m_sources plus one. fill() and edit() subtract it again and get -1 for "all".
    m_where->addItem(tr("All open presentations, add-ins and my own"));
    m_sources = KMacroStore::instance().sources(true);
    for (const MacroSource &source : qAsConst(m_sources))
        m_where->addItem(source.kind == MacroSource::OfUser ? tr("My macros: %1").arg(source.name) : source.title());
    fill();
    m_where->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    // Connected only now: the first item added moves the box from index -1 to 0, which would
    // otherwise fill the list before the sources are read.
    connect(m_where, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &KxMacrosDlg::fill);
    connect(m_list, &QListWidget::currentRowChanged, this, &KxMacrosDlg::updateButtons);
    connect(m_list, &QListWidget::itemDoubleClicked, this, &KxMacrosDlg::runChosen);
    connect(m_run, &QPushButton::clicked, this, &KxMacrosDlg::runChosen);
    connect(m_edit, &QPushButton::clicked, this, [this] { edit(false); });
    connect(create, &QPushButton::clicked, this, [this] { edit(true); });
    connect(m_remove, &QPushButton::clicked, this, &KxMacrosDlg::removeChosen);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
}

int KxMacrosDlg::dialogType() const
{
    return MacrosDialog;
}

void KxMacrosDlg::fill()
{
    const int only = m_where->currentIndex() - 1;
    // Emptied before the list: should clearing that report a changed row, chosen() finds no entry
    // for it and answers null instead of an old one.
    m_entries.clear();
    m_list->clear();
    for (int i = 0; i < m_sources.size(); ++i) {
        // Text that a crash left, or that an open editor holds, goes before the saved one, so that
        // macros which exist only there can be found. runChosen() sends those to the editor.
        const QString unsaved = KxMacroEditor::unsavedText(m_sources[i]);
        const QString &text = unsaved.isEmpty() ? m_sources[i].text : unsaved;
        const auto add = [&](const QString &macro, const QString &shown) {
            // Row n of the list has to be entry n, so both grow together and the list must stay
            // unsorted.
            m_entries.append({ i, macro });
            m_list->addItem(only < 0 ? QStringLiteral("%1 — %2").arg(shown, m_sources[i].title()) : shown);
        };
        if (only >= 0 && only != i)
            continue;
        for (const QString &macro : macroNames(text))
            add(macro, macro);
        // Only the row shows the remark; the entry keeps the bare name, by which the editor is
        // opened.
        for (const QString &macro : mistypedMacroNames(text))
            add(macro, tr("%1 (mistake in its first line)").arg(macro));
    }
    m_list->setCurrentRow(m_entries.isEmpty() ? -1 : 0);
    // Needed besides the signal: during the first fill nothing is connected yet.
    updateButtons();
}

void KxMacrosDlg::updateButtons()
{
    const Entry *entry = chosen();
    m_run->setEnabled(entry);
    // An add-in's file is kept as it is while the program works with it.
    const bool mayChange = entry && m_sources[entry->source].kind != MacroSource::OfAddIn;
    m_edit->setEnabled(mayChange);
    // The names come from the saved text here, not from the unsaved one that fill() may have
    // listed: a macro that was never saved can't be deleted from its source.
    m_remove->setEnabled(mayChange && macroNames(m_sources[entry->source].text).contains(entry->macro));
}

// Null when no row is chosen. The pointer leads into m_entries and holds only until the next
// fill(), so callers copy what they need for longer.
const KxMacrosDlg::Entry *KxMacrosDlg::chosen() const
{
    const int row = m_list->currentRow();
    return row >= 0 && row < m_entries.size() ? &m_entries[row] : nullptr;
}

void KxMacrosDlg::runChosen()
{
    if (!chosen())
        return;
    // Copies, since the macro starts from the event loop after the dialog has closed, and perhaps
    // gone. For the same reason the call is queued on qApp and not on this.
    const MacroSource source = m_sources[chosen()->source];
    const QString macro = chosen()->macro;
    if (!macroNames(source.text).contains(macro)) // mistyped, or a crash kept it and nobody saved it since
        return edit(false);
    // The macro finds the window as people see it.
    accept();
    QMetaObject::invokeMethod(qApp, [source, macro] { KMacroStore::instance().runForPeople(source, macro); }, Qt::QueuedConnection);
}

void KxMacrosDlg::edit(bool isNew)
{
    // For “all” this is -1, and a new macro goes to the usual file.
    const int only = m_where->currentIndex() - 1;
    MacroSource source = only >= 0 ? m_sources[only] : KMacroStore::usualFile();
    QString macro;
    if (isNew) {
        macro = tr("NewMacro");
        if (!KxInputBoxDlg::getText(this, tr("New Macro"), tr("Name:"), &macro))
            return;
        // A letter, _ or $ comes first, then digits may follow: “été2” passes, “2nd” and “my
        // macro” don't.
        static const QRegularExpression name(QStringLiteral("^[\\p{L}_$][\\p{L}\\p{N}_$]*$"));
        if (!name.match(macro).hasMatch()) {
            zMessageBox(this, withNames(tr("“%1” can't be the name of a macro: it may have letters, digits and _ only."), { macro }), {}, BoxWarning);
            return;
        }
        // With “all” chosen, the usual file may be in the list already. Then that source is taken,
        // with the text it was listed with.
        for (const MacroSource &known : qAsConst(m_sources)) {
            if (only < 0 && known.path == source.path)
                source = known;
        }
    } else {
        // Needs a chosen entry: the callers have checked for one, or their button is enabled only
        // with one.
        source = m_sources[chosen()->source];
        macro = chosen()->macro;
    }
    // 4 << 20 is 4,194,304 UTF-16 units; a text of just that length still opens.
    constexpr int Longest = 4 << 20; // it would take minutes
    if (source.text.size() > Longest) {
        zMessageBox(this, withNames(tr("The macros of “%1” are too long for the editor."), { source.title() }), {}, BoxWarning);
        return;
    }
    // The editor gets the main window as its parent, not this dialog, which closes before the
    // editor opens.
    QWidget *window = KxApplication::currentMainWindow();
    accept();
    KxMacroEditor::open(window, source, macro);
}

/// All of that name, else the one before it would run instead. False when nobody can tell where it ends: the rest would run with every other macro.
static bool remove(const QString &macro, QString *text)
{
    // Matches only at the beginning of a line, and the bracket after the name keeps “Go” from
    // matching “Go2(”. The name is escaped because it may have a $, which would otherwise mean the
    // end of a line.
    const QRegularExpression heading(QStringLiteral("^function\\s+%1\\s*\\(").arg(QRegularExpression::escape(macro)), QRegularExpression::MultilineOption | QRegularExpression::UseUnicodePropertiesOption);
    IKMacroEngine *engine = KMacroStore::instance().engine();
    constexpr int Patience = 2000; // ms: a stranger's text may have thousands of that name
    QElapsedTimer clock;
    clock.start();
    // begin stays where it is after a removal, as the text behind has moved up to it. Every round
    // shortens the text or gives up, so the loop ends.
    for (int begin = 0; (begin = text->indexOf(heading, begin)) >= 0;) {
        int end = engine && !clock.hasExpired(Patience) ? engine->endOfFunction(*text, begin) : -1;
        if (end < 0)
            return false;
        // Blank lines after the function go with it, so the next one moves up into its place.
        while (end < text->size() && text->at(end).isSpace())
            ++end;
        text->remove(begin, end - begin);
    }
    return true;
}

void KxMacrosDlg::removeChosen()
{
    // The button is enabled only while an entry is chosen, so this isn't null.
    const Entry entry = *chosen();
    MacroSource &source = m_sources[entry.source];
    if (KxMacroEditor::find(source)) // it would write the macro back
        return edit(false);
    if (zMessageBox(this, withNames(tr("Delete the macro “%1”?"), { entry.macro }), {}, BoxYesNo | BoxQuestion) != AnswerYes)
        return;
    // A copy, because remove() may give up after it has already taken out some functions of that
    // name. The source must then still be whole for the editor.
    QString text = source.text;
    if (!remove(entry.macro, &text))
        return edit(false);
    // The snapshot changes only once the text is written. After a failure fill() therefore lists
    // the macro again.
    if (SUCCEEDED(KMacroStore::instance().write(source, text)))
        source.text = text;
    fill();
}
