/*
 * Lets people give commands other keys, working on a copy held in the list until Ok. fill() makes
 * one item per command with its name, current keys and standard keys; put() changes an item's
 * keys, and showKeys() brings buttons and note in line with the selection. accept() then compares
 * current with standard keys and stores the differences. Keys are kept as portable text, with
 * semicolons between several, and turned into the keyboard's own names just for display.
 */
#include "vyn/ui/dialogs/options/shortcuts_dialog.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QKeySequenceEdit>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

enum Column { Name, Keys, Columns };
// All three are stored in the Name column; the Keys column holds nothing but the text to show.
enum Role { CommandRole = Qt::UserRole, KeysRole, StandardRole };

/// As this keyboard names them.
QString shown(const QString &keys)
{
    // "Ctrl+C;Ctrl+Ins" is split into two sequences and joined again with a comma. Empty pieces
    // are skipped, so no keys give an empty text.
    QStringList parts;
    for (const QString &part : keys.split(QLatin1Char(';'), Qt::SkipEmptyParts))
        parts += QKeySequence(part.trimmed(), QKeySequence::PortableText).toString(QKeySequence::NativeText);
    return parts.join(QStringLiteral(", "));
}

}

KxCustomShortCutDlg::KxCustomShortCutDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_list(new QTreeWidget(this))
    , m_keys(new QKeySequenceEdit(this))
    , m_note(new QLabel(this))
    , m_assign(new QPushButton(tr("&Assign"), this))
    , m_remove(new QPushButton(tr("&Remove"), this))
{
    setWindowTitle(tr("Custom Shortcuts"));
    setWndClassName(this, "KxCustomShortCutDlg");
    if (const KxMainWindow *window = KxApplication::currentMainWindow())
        m_commands = window->commands();
    auto *search = new QLineEdit(this);
    search->setPlaceholderText(tr("Search by name"));
    search->setClearButtonEnabled(true);
    m_list->setHeaderLabels({ tr("Command"), tr("Shortcut") });
    m_list->setRootIsDecorated(false);
    m_list->setAccessibleName(tr("Commands"));
    m_list->header()->setSectionResizeMode(Name, QHeaderView::Stretch);
    m_list->setMinimumSize(px(480), px(320));
    auto *label = new QLabel(tr("&New shortcut:"), this);
    label->setBuddy(m_keys);
    auto *row = new QHBoxLayout;
    row->addWidget(label);
    row->addWidget(m_keys, 1);
    row->addWidget(m_assign);
    row->addWidget(m_remove);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *reset = buttons->addButton(tr("R&eset All"), QDialogButtonBox::ResetRole);
    // Keeps Enter from pressing these instead of Ok.
    for (QPushButton *button : { m_assign, m_remove, reset })
        button->setAutoDefault(false);
    auto *column = new QVBoxLayout(this);
    column->addWidget(search);
    column->addWidget(m_list, 1);
    column->addLayout(row);
    column->addWidget(m_note);
    column->addWidget(buttons);
    connect(search, &QLineEdit::textChanged, this, &KxCustomShortCutDlg::filter);
    connect(m_list, &QTreeWidget::currentItemChanged, this, [this] {
        m_keys->clear();
        // clear() sends no signal if the field was empty already, so the buttons have to be
        // updated here as well.
        showKeys();
    });
    connect(m_keys, &QKeySequenceEdit::keySequenceChanged, this, &KxCustomShortCutDlg::showKeys);
    connect(m_assign, &QPushButton::clicked, this, &KxCustomShortCutDlg::assign);
    // No keys is a value of its own: it differs from a standard shortcut, so accept() stores the
    // removal.
    connect(m_remove, &QPushButton::clicked, this, [this] { put(m_list->currentItem(), {}); });
    connect(reset, &QPushButton::clicked, this, [this] { fill({}); });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxCustomShortCutDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    fill(RibbonCustomization::load().shortcuts);
}

void KxCustomShortCutDlg::fill(const QMap<QString, QString> &changed)
{
    m_list->clear();
    for (const KCommand *command : m_commands ? m_commands->all() : QVector<KCommand *>()) {
        const QString name = command->commandName(), text = command->getDrawText();
        const QString standard = RibbonCustomization::standardShortcut(command);
        // A name shared by several commands gets one row, for the command it leads to. Those
        // without an icon are listed if they have a standard shortcut.
        if (name.isEmpty() || text.isEmpty() || m_commands->findCommand(name) != command || (command->icon().isNull() && standard.isEmpty()))
            continue;
        auto *item = new QTreeWidgetItem(m_list, { text });
        item->setIcon(Name, command->icon());
        item->setData(Name, CommandRole, name);
        item->setData(Name, StandardRole, standard);
        // A stored empty text wins over the standard, so a removed shortcut stays removed.
        put(item, changed.value(name, standard));
    }
    m_list->sortItems(Name, Qt::AscendingOrder);
    m_list->setCurrentItem(m_list->topLevelItem(0));
    showKeys();
}

void KxCustomShortCutDlg::filter(const QString &text)
{
    // Rows are hidden, not deleted: they still count in ownerOf() and are saved by accept().
    for (int i = 0; i < m_list->topLevelItemCount(); ++i)
        m_list->topLevelItem(i)->setHidden(!m_list->topLevelItem(i)->text(Name).contains(text, Qt::CaseInsensitive));
}

void KxCustomShortCutDlg::put(QTreeWidgetItem *item, const QString &keys)
{
    if (!item)
        return;
    // Must be set before showKeys(), which reads this role.
    item->setData(Name, KeysRole, keys);
    item->setText(Keys, shown(keys));
    showKeys();
}

QTreeWidgetItem *KxCustomShortCutDlg::ownerOf(const QString &keys) const
{
    for (int i = 0; i < m_list->topLevelItemCount(); ++i) {
        QTreeWidgetItem *item = m_list->topLevelItem(i);
        // Compares whole sequences: a search in the plain text would find "Ctrl+F1" within
        // "Ctrl+F12".
        if (item->data(Name, KeysRole).toString().split(QLatin1Char(';'), Qt::SkipEmptyParts).contains(keys))
            return item;
    }
    return nullptr;
}

void KxCustomShortCutDlg::showKeys()
{
    const QTreeWidgetItem *item = m_list->currentItem();
    const QTreeWidgetItem *owner = m_keys->keySequence().isEmpty() ? nullptr : ownerOf(m_keys->keySequence().toString());
    // Nothing to assign if the selected command has these keys already.
    m_assign->setEnabled(item && !m_keys->keySequence().isEmpty() && owner != item);
    m_remove->setEnabled(item && !item->data(Name, KeysRole).toString().isEmpty());
    m_note->setText(owner && owner != item ? tr("Now these keys run “%1”.").arg(owner->text(Name)) : QString());
    m_keys->setAccessibleDescription(m_keys->keySequence().toString(QKeySequence::NativeText) + QLatin1Char(' ') + m_note->text());
}

void KxCustomShortCutDlg::assign()
{
    const QString keys = m_keys->keySequence().toString();
    if (QTreeWidgetItem *owner = ownerOf(keys)) {
        QStringList left = owner->data(Name, KeysRole).toString().split(QLatin1Char(';'), Qt::SkipEmptyParts);
        // The former owner loses just these keys: "Ctrl+C;Ctrl+Ins" without Ctrl+C leaves
        // "Ctrl+Ins".
        left.removeAll(keys);
        put(owner, left.join(QLatin1Char(';')));
    }
    // Replaces whatever keys the command had, rather than adding to them.
    put(m_list->currentItem(), keys);
}

void KxCustomShortCutDlg::accept()
{
    // Loaded anew so that ribbon and quick access bar are written back as they stand in the file
    // now.
    RibbonCustomization wishes = RibbonCustomization::load();
    wishes.shortcuts.clear();
    for (int i = 0; i < m_list->topLevelItemCount(); ++i) {
        const QTreeWidgetItem *item = m_list->topLevelItem(i);
        const QString keys = item->data(Name, KeysRole).toString();
        // Unchanged commands are left out and go on following their standard keys.
        if (keys != item->data(Name, StandardRole).toString())
            wishes.shortcuts.insert(item->data(Name, CommandRole).toString(), keys);
    }
    // Without commands the list is empty, and saving would erase the stored shortcuts.
    if (m_commands && wishes.save())
        wishes.applyToAllWindows();
    KxShellDialog::accept();
}
