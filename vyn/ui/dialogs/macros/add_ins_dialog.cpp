/*
 * Shows the add-ins of the application as rows with ticks and loads, unloads, adds or removes
 * them. The tick is the one switch: the Load and Uninstall buttons merely set it, and itemChanged
 * then leads to apply(), which passes the state on to the add-in. Rows hold no pointer; addInOf()
 * finds the add-in by the row's text. addFile() and removeCurrent() change the collection m_addIns
 * and the list together, and updateButtons() follows the current row.
 */
#include "vyn/ui/dialogs/macros/add_ins_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/control_names.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/runtime/name_list.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/application/application.h"
#include "vyn/commands/file/macros.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

using zbase::tv_stdptr;

KxAddInsDlg::KxAddInsDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_list(new QListWidget(this))
    , m_load(new QPushButton(tr("&Load"), this))
    , m_unload(new QPushButton(tr("&Uninstall"), this))
    , m_remove(new QPushButton(tr("&Delete"), this))
{
    setWindowTitle(tr("Add-Ins"));
    setWndClassName(this, "KxAddInsDlg");
    auto *add = new QPushButton(tr("&Add..."), this);
    auto *close = new QDialogButtonBox(QDialogButtonBox::Close, Qt::Vertical, this);
    auto *label = new QLabel(tr("Add-Ins a&vailable:"), this);
    label->setBuddy(m_list);
    auto *left = new QVBoxLayout, *buttons = new QVBoxLayout;
    left->addWidget(label);
    left->addWidget(m_list);
    for (QPushButton *button : { m_load, m_unload, add, m_remove })
        buttons->addWidget(button);
    buttons->addStretch();
    buttons->addWidget(close);
    auto *row = new QHBoxLayout(this);
    row->addLayout(left, 1);
    row->addLayout(buttons);

    nameControls({ { "lswAddIns", m_list }, { "btnLoad", m_load }, { "btnUnInstall", m_unload }, { "btnAdd", add }, { "btnRemove", m_remove }, { "buttonBox", close } });

    // m_addIns may stay null; the list is then empty, and the methods that use it check for that.
    forScripts(KVApplication::getInstance())->get_AddIns(m_addIns.put());
    for (uint32_t i = 0; m_addIns && i < m_addIns->GetCount(); ++i)
        addRow(static_cast<vynoldapi::AddIn *>(m_addIns->GetItem(i)));
    m_list->setCurrentRow(0);
    // Called by hand, as the first row was chosen before the signals were connected.
    updateButtons();
    // Connected after the rows are filled: setting up an item within the list emits itemChanged,
    // and apply() would answer by loading or unloading its add-in.
    connect(m_list, &QListWidget::currentRowChanged, this, &KxAddInsDlg::updateButtons);
    connect(m_list, &QListWidget::itemChanged, this, &KxAddInsDlg::apply); // by mouse, by key and by the buttons
    connect(m_load, &QPushButton::clicked, this, [this] { setLoaded(true); });
    connect(m_unload, &QPushButton::clicked, this, [this] { setLoaded(false); });
    connect(add, &QPushButton::clicked, this, &KxAddInsDlg::addFile);
    connect(m_remove, &QPushButton::clicked, this, &KxAddInsDlg::removeCurrent);
    connect(close, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxAddInsDlg::dialogType() const
{
    return AddInsDialog;
}

// Null without a row or a collection, or when no add-in has that name.
tv_stdptr<vynoldapi::AddIn> KxAddInsDlg::addInOf(const QListWidgetItem *item) const
{
    tv_stdptr<vynoldapi::AddIn> found;
    if (item && m_addIns)
        m_addIns->Item(KVariant(item->text()), found.put());
    return found;
}

QListWidgetItem *KxAddInsDlg::addRow(vynoldapi::AddIn *addIn)
{
    zbase::tv_bstr name, path;
    int32_t loaded = 0;
    addIn->get_Name(name.put());
    addIn->get_FullName(path.put());
    addIn->get_Loaded(&loaded);
    auto *item = new QListWidgetItem(name.toQString(), m_list);
    item->setToolTip(path.toQString());
    item->setCheckState(loaded ? Qt::Checked : Qt::Unchecked);
    return item;
}

// Runs on each change of a row, whoever made it, and brings the add-in in line with the tick.
void KxAddInsDlg::apply(QListWidgetItem *item)
{
    const tv_stdptr<vynoldapi::AddIn> addIn = addInOf(item);
    if (!addIn)
        return;
    const bool wanted = item->checkState() == Qt::Checked;
    int32_t registered = 0;
    addIn->get_Registered(&registered);
    if (registered && !wanted) // before its Auto_Close, which may end the program
        addIn->put_AutoLoad(0);
    const HRESULT hr = addIn->put_Loaded(wanted);
    // Set only after loading has worked, so that an add-in that fails isn't tried again at each
    // start.
    if (registered && wanted && SUCCEEDED(hr))
        addIn->put_AutoLoad(1);
    if (FAILED(hr) && wanted) {
        // Taking the tick away emits itemChanged and so enters apply() again, now with wanted
        // false: a registered add-in loses AutoLoad, and put_Loaded(0) follows. The inner call
        // shows no message, as that needs wanted.
        item->setCheckState(Qt::Unchecked);
        KxApplication::messageBox(withNames(tr("Sorry, you can not load the %1 add-in for some reason."), { item->text() }), BoxInformation);
    }
    updateButtons();
}

// A state that the row already has emits nothing, so apply() doesn't run for it.
void KxAddInsDlg::setLoaded(bool loaded)
{
    if (QListWidgetItem *item = m_list->currentItem())
        item->setCheckState(loaded ? Qt::Checked : Qt::Unchecked);
}

void KxAddInsDlg::addFile()
{
    const QString path = askForFile(this, tr("Browse"), { tr("Add-Ins") + QStringLiteral(" (*.js *.ppam *.ppa *.pptm)"), tr("All Files") + QStringLiteral(" (*)") });
    tv_stdptr<vynoldapi::AddIn> addIn;
    // Add() may succeed without adding, for a file that is already known. With 3 add-ins before
    // and 3 after, there is no new one and no second row is made.
    const uint32_t before = m_addIns ? m_addIns->GetCount() : 0;
    if (path.isEmpty() || !m_addIns || FAILED(m_addIns->Add(zbase::tv_bstr(path).get(), addIn.put())) || m_addIns->GetCount() == before)
        return;
    QListWidgetItem *item = addRow(addIn.get());
    // removeCurrent() below works on the current row, so the new one has to be it.
    m_list->setCurrentItem(item);
    const HRESULT hr = addIn->put_Loaded(1);
    addIn->put_AutoLoad(1); // after its Auto_Open: one that ends the program would do so at each start
    item->setCheckState(SUCCEEDED(hr) ? Qt::Checked : Qt::Unchecked);
    if (SUCCEEDED(hr))
        return;
    // Copied first: removeCurrent() deletes the item, and the message still needs its name.
    const QString name = item->text();
    removeCurrent();
    // Who refused its macros knows why.
    if (hr != E_ACCESSDENIED)
        KxApplication::messageBox(withNames(tr("Sorry, you can not load the %1 add-in for some reason."), { name }), BoxInformation);
}

void KxAddInsDlg::removeCurrent()
{
    QListWidgetItem *item = m_list->currentItem();
    // The row goes only when the collection has let go of the add-in, so the two stay alike.
    // Deleting the item also takes it out of the list.
    if (item && m_addIns && SUCCEEDED(m_addIns->Remove(KVariant(item->text()))))
        delete item;
    updateButtons();
}

// Load and Uninstall are not enabled together, and without a current row all three buttons are
// off.
void KxAddInsDlg::updateButtons()
{
    const QListWidgetItem *item = m_list->currentItem();
    m_load->setEnabled(item && item->checkState() == Qt::Unchecked);
    m_unload->setEnabled(item && item->checkState() == Qt::Checked);
    m_remove->setEnabled(item);
}
