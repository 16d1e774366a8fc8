/*
 * Lists the linked charts, objects, pictures and media of the active presentation and lets people
 * update, redirect, open or break the links. KxEditLinksHelper is the table model and also does
 * the work; its edits run through change, which checks the right, makes one named step and
 * refreshes the row. KxEditLinksDlg passes the selected row to it and then calls updateDetails
 * where the link may have changed. The links are collected once, when the model is made, so row
 * numbers stay the same while the dialog is open.
 */
#include "vyn/ui/dialogs/edit/links_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/control_names.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/layer/document_rights.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/commands/insert/insert.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTableView>
#include <QUrl>

using drawing::AbstractShape;

// ---- The list

static QString typeOf(const AbstractShape *shape)
{
    switch (links::kindOf(shape)) {
    case links::Kind::Chart: return KxEditLinksHelper::tr("Chart");
    case links::Kind::Object: return KxEditLinksHelper::tr("Object");
    case links::Kind::Picture: return KxEditLinksHelper::tr("Picture");
    case links::Kind::Medium: return KxEditLinksHelper::tr("Media");
    default: return {};
    }
}

KxEditLinksHelper::KxEditLinksHelper(QObject *parent)
    : QAbstractTableModel(parent)
    , m_presentation(KVApplication::getInstance()->activePresentation())
{
    // The type text is kept beside the shape from the start. A broken link keeps its row, as
    // nothing here takes rows out. Without a presentation the list is empty.
    for (AbstractShape *shape : m_presentation ? KVynOleLinks(m_presentation).CollectLinks() : std::vector<AbstractShape *>())
        m_links.push_back({ ObjectRef<AbstractShape>(shape), typeOf(shape) });
}

// Qt asks for the children of cells too; a table has none, so a valid parent gets 0.
int KxEditLinksHelper::rowCount(const QModelIndex &parent) const { return parent.isValid() ? 0 : int(m_links.size()); }

// Takes any number. With nothing selected the dialog passes -1 and gets null.
AbstractShape *KxEditLinksHelper::linkAt(int row) const
{
    return row >= 0 && row < rowCount() ? m_links[size_t(row)].shape.get() : nullptr;
}

QString KxEditLinksHelper::displayPath(int row) const
{
    const QString source = links::sourceOf(linkAt(row));
    return source.isEmpty() ? QStringLiteral("NULL") : links::pathOfFile(links::fileOf(m_presentation, source));
}

bool KxEditLinksHelper::updatesByItself(int row) const { return !links::sourceOf(linkAt(row)).isEmpty() && links::updatesByItself(linkAt(row)); }

QVariant KxEditLinksHelper::data(const QModelIndex &index, int role) const
{
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignLeft | Qt::AlignVCenter);
    // The tooltip gets the same text as the cell, so a path shortened in the table can be read in
    // full.
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::ToolTipRole))
        return {};
    switch (index.column()) {
    case File: return displayPath(index.row());
    case Type: return typeText(index.row());
    // A link without a source has no way of updating, so its cell stays empty instead of showing
    // "Man".
    default: return links::sourceOf(linkAt(index.row())).isEmpty() ? QString() : updatesByItself(index.row()) ? tr("Auto") : tr("Man");
    }
}

QVariant KxEditLinksHelper::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignLeft | Qt::AlignVCenter);
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return QAbstractTableModel::headerData(section, orientation, role);
    return section == File ? tr("Link") : section == Type ? tr("Type") : tr("Update");
}

// Runs one edit of a link, where Change takes the shape and returns an HRESULT. Without a shape or
// the right to edit it does nothing and gives no message.
template <class Change> void KxEditLinksHelper::change(int row, const QString &name, Change &&change)
{
    AbstractShape *shape = linkAt(row);
    if (!shape || !mayDo(m_presentation, RightEdit))
        return;
    HRESULT hr = S_OK;
    {
        // The block ends the step before a message box can open. Only S_OK marks it as done:
        // another success code such as S_FALSE gives neither a finished step nor a warning.
        KTransToolGuard step(m_presentation->GetTextTransactionTool(), name);
        hr = change(shape);
        step.done = hr == S_OK;
    }
    // Sounds and pictures need their files once more before they can do without.
    if (FAILED(hr))
        KxApplication::messageBox(tr("The linked file is not available."), BoxWarning);
    // The whole row is drawn again, also after a failure, since an edit may touch both path and
    // update mode.
    Q_EMIT dataChanged(index(row, 0), index(row, Columns - 1));
}

void KxEditLinksHelper::updateNow(int row)
{
    AbstractShape *shape = linkAt(row);
    // An empty selection counts as success, so no message appears.
    const HRESULT hr = shape ? KVynOleLinks(m_presentation).UpdateLink(Asker::of(m_presentation), shape, ObjectPicture::Later) : S_OK;
    if (FAILED(hr))
        KxApplication::messageBox(KVynOleLinks::explain(hr, shape), BoxWarning);
}

void KxEditLinksHelper::setAutoUpdate(int row, bool wanted)
{
    // Setting the mode it already has would only add a step that changes nothing.
    if (updatesByItself(row) != wanted)
        change(row, tr("Change EditLinks Mode"), [wanted](AbstractShape *shape) { return links::setUpdatesByItself(shape, wanted); });
}

void KxEditLinksHelper::changeSource(int row, const QString &path)
{
    Gate::allow(Asker::of(m_presentation), Wish::ReadFile, path);
    change(row, tr("Change EditLinks Source"), [&path](AbstractShape *shape) { return links::setSource(shape, path); });
}

void KxEditLinksHelper::breakLink(int row)
{
    change(row, tr("Break EditLinks Source"), [this](AbstractShape *shape) { return links::breakLink(Asker::of(m_presentation), shape); });
}

void KxEditLinksHelper::openSource(int row)
{
    const QString file = linkAt(row) ? links::fileOf(linkAt(row)) : QString(), path = links::pathOfFile(file);
    // The disk is asked only when pathOfFile left the text as it was. Otherwise the path goes
    // straight to the gate, and only the result Failed brings a message.
    if (file == path && !QFileInfo::exists(path))
        KxApplication::messageBox(tr("The linked file is not available."), BoxWarning);
    else if (Gate::open(Asker::of(m_presentation), path) == Gate::Failed)
        KxApplication::messageBox(tr("The file you specified cannot be open."), BoxWarning);
}

// ---- The dialog

KxEditLinksDlg::KxEditLinksDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_model(new KxEditLinksHelper(this))
    , m_table(new QTableView(this))
    , m_path(new QLabel(this))
    , m_type(new QLabel(this))
    , m_auto(new QCheckBox(tr("&Auto Update"), this))
{
    setWindowTitle(tr("Edit Links"));
    resize(px(720), px(400));
    m_table->setModel(m_model);
    m_table->setAccessibleName(tr("Links"));
    m_table->setSelectionMode(QAbstractItemView::SingleSelection);
    m_table->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_table->setShowGrid(false);
    m_table->setTabKeyNavigation(false);
    m_table->setTextElideMode(Qt::ElideMiddle);
    m_table->setWordWrap(false); // or each shows only the folders that all begin with
    m_table->verticalHeader()->hide();
    m_table->horizontalHeader()->setHighlightSections(false);
    m_table->horizontalHeader()->setSectionResizeMode(KxEditLinksHelper::File, QHeaderView::Stretch);

    auto *buttons = new QVBoxLayout;
    // Buttons made with changes set are collected in m_changes, which updateDetails enables only
    // while a link is selected.
    const auto button = [&](const char *name, const QString &text, bool changes, auto &&act) {
        auto *made = new QPushButton(text, this);
        buttons->addWidget(made);
        made->setObjectName(QLatin1String(name));
        connect(made, &QPushButton::clicked, this, act);
        if (changes)
            m_changes.push_back(made);
    };
    button("btnClose", tr("Close"), false, [this] { reject(); });
    button("btnUpdateValues", tr("&Update Values"), true, [this] { m_model->updateNow(row()); });
    button("btnChangeSource", tr("&Change Source..."), true, [this] {
        const QString source = links::fileOf(m_model->linkAt(row()));
        const QString path = askForFile(this, tr("Browse"), { tr("All Files(*.*)") }, QFileInfo(source).path());
        // Nothing was chosen, so the link stays as it is.
        if (path.isEmpty())
            return;
        m_model->changeSource(row(), path);
        // Setting the source comes first, so that the update reads from the new file.
        m_model->updateNow(row());
        updateDetails();
    });
    button("btnOpenSource", tr("&Open Source"), true, [this] {
        // Whoever asked for the file wants to see it, not this dialog.
        const int chosen = row();
        // The row was read before closing. The model belongs to the dialog and is used once more,
        // so the dialog must still exist after reject returns.
        reject();
        m_model->openSource(chosen);
    });
    button("btnBreakLink", tr("&Break Link"), true, [this] {
        m_model->breakLink(row());
        updateDetails();
    });
    buttons->addStretch();

    nameControls({ { "tvLinkstableView", m_table }, { "lbl_sourcePath", m_path }, { "lbl_TypeValue", m_type }, { "cbMode", m_auto } });

    auto *about = new QGridLayout;
    about->addWidget(new QLabel(tr("Source File:"), this), 0, 0);
    about->addWidget(m_path, 0, 1);
    about->addWidget(new QLabel(tr("Type:"), this), 1, 0);
    about->addWidget(m_type, 1, 1);
    about->setColumnStretch(1, 1);
    auto *all = new QGridLayout(this);
    all->addWidget(m_table, 0, 0);
    all->addLayout(buttons, 0, 1);
    all->addLayout(about, 1, 0, 1, 2);
    all->addWidget(m_auto, 2, 0, 1, 2);
    all->setRowStretch(0, 1);
    all->setColumnStretch(0, 1);

    // The selection model is made by setModel, so this can't be connected any earlier.
    connect(m_table->selectionModel(), &QItemSelectionModel::currentRowChanged, this, &KxEditLinksDlg::updateDetails);
    // clicked comes only from people. toggled would also answer the setChecked in updateDetails
    // and start an edit whenever another row is selected. The call of updateDetails puts the box
    // back if the change was refused.
    connect(m_auto, &QCheckBox::clicked, this, [this](bool wanted) {
        m_model->setAutoUpdate(row(), wanted);
        updateDetails();
    });
    // Shows the first link at once. In an empty table nothing gets selected, and the call below
    // clears the details and disables the buttons.
    m_table->selectRow(0);
    updateDetails();
}

int KxEditLinksDlg::dialogType() const { return EditLinksDialog; }

// Gives -1 while no row is current, which the model accepts.
int KxEditLinksDlg::row() const { return m_table->currentIndex().row(); }

void KxEditLinksDlg::updateDetails()
{
    // Asked from the shape each time and not from the stored type, so a shape that is no longer a
    // link disables the buttons.
    const links::Kind kind = links::kindOf(m_model->linkAt(row()));
    const bool isLink = kind != links::Kind::None;
    // Shortened in the middle, so that both the beginning and the file name stay readable; the
    // tooltip has the full path.
    m_path->setText(isLink ? m_path->fontMetrics().elidedText(m_model->displayPath(row()), Qt::ElideMiddle, px(560)) : QString());
    m_path->setToolTip(isLink ? m_model->displayPath(row()) : QString());
    m_type->setText(m_model->typeText(row()));
    for (QPushButton *button : m_changes)
        button->setEnabled(isLink);
    m_auto->setChecked(m_model->updatesByItself(row()));
    // Pictures and media have no other way.
    m_auto->setEnabled(kind == links::Kind::Object || kind == links::Kind::Chart);
}
