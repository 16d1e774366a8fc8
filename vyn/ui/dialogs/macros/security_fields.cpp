/*
 * Lets people choose when macros run and take back what they allowed single files. The constructor
 * shows the current settings and a copy of the gate's permissions; forget() only moves an entry
 * from m_allowed to m_forgotten. Nothing outside changes before apply(), which writes the
 * settings, takes the forgotten permissions back and ends what still rests on them.
 */
#include "vyn/ui/dialogs/macros/security_fields.h"

#include "core/app/style/style.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/shapes/media/followed_files.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QDir>
#include <QFileInfo>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QTreeWidget>
#include <QVBoxLayout>

// Both kinds of running a single macro read the same to people. OpenDocuments without a target
// names no single document, and every wish without a case of its own reads as opening its target.
static QString textOf(const Allowed &one)
{
    switch (one.wish) {
    case Wish::RunMacros: return KMacroSecurityFields::tr("Run its macros");
    case Wish::RunMacroForGuest:
    case Wish::RunMacroOfOthers: return KMacroSecurityFields::tr("Run “%1”").arg(one.target);
    case Wish::ReadFile: return KMacroSecurityFields::tr("Read “%1”").arg(one.target);
    case Wish::HandOnFile: return KMacroSecurityFields::tr("Hand on “%1”").arg(one.target);
    case Wish::OpenDocuments: return one.target.isEmpty() ? KMacroSecurityFields::tr("Open documents") : KMacroSecurityFields::tr("Open “%1”").arg(one.target);
    case Wish::SaveFile: return KMacroSecurityFields::tr("Save its files");
    case Wish::TakeFonts: return KMacroSecurityFields::tr("Take fonts along");
    default: return KMacroSecurityFields::tr("Open “%1”").arg(one.target);
    }
}

KMacroSecurityFields::KMacroSecurityFields()
    : m_levels(new QButtonGroup(this))
    , m_trust(new QCheckBox(tr("&Macros may change other macros")))
    , m_files(new QTreeWidget)
    , m_allowed(Gate::allowed())
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new QLabel(tr("Macros of presentations and add-ins:")));
    const struct {
        int level;
        QString text;
    } choices[] = { { RunNoMacros, tr("&Never run") }, { AskAboutMacros, tr("&Ask before a file's macros run (recommended)") },
        { RunAllMacros, tr("&Run all, whoever wrote them (dangerous)") } };
    for (const auto &choice : choices) {
        auto *button = new QRadioButton(choice.text);
        // The level serves as the button's id, so apply() can write checkedId() back as it is.
        m_levels->addButton(button, choice.level);
        column->addWidget(button);
    }
    const int level = macroSecurityLevel();
    // RunSignedMacros isn't among the choices, and a stored level may be unknown. Both show as
    // “Never run”, the strictest one, and apply() then stores that.
    m_levels->button(level == RunSignedMacros || !m_levels->button(level) ? int(RunNoMacros) : level)->setChecked(true);
    m_trust->setChecked(macroProjectTrust());
    // Fixed settings are still shown, so that people see what holds, but can't be changed here.
    for (QAbstractButton *button : m_levels->buttons())
        button->setEnabled(!isMacroSecurityFixed());
    m_trust->setEnabled(!isMacroProjectTrustFixed());
    column->addWidget(m_trust);

    auto *title = new QLabel(tr("What you allowed &single files:"));
    title->setBuddy(m_files);
    column->addWidget(title);
    column->addWidget(m_files);
    m_files->setHeaderLabels({ tr("File"), tr("Is allowed to") });
    m_files->setRootIsDecorated(false);
    m_files->setTextElideMode(Qt::ElideMiddle);
    m_files->setFixedHeight(px(120));
    // Rows stand in the order of m_allowed, and forget() uses the row as its index, so the tree
    // must stay unsorted.
    for (const Allowed &one : qAsConst(m_allowed)) {
        auto *row = new QTreeWidgetItem(m_files, { QFileInfo(one.file).fileName(), textOf(one) });
        // The column has only the file's name; the whole path tells files of the same name in
        // different folders apart.
        row->setToolTip(0, QDir::toNativeSeparators(one.file));
        row->setToolTip(1, textOf(one));
    }
    m_files->resizeColumnToContents(0);
    auto *forget = new QPushButton(tr("&Forget"));
    forget->setEnabled(false);
    column->addWidget(forget, 0, Qt::AlignLeft);
    // The item is null once the last row is gone, which disables the button again.
    connect(m_files, &QTreeWidget::currentItemChanged, forget, [forget](QTreeWidgetItem *now) { forget->setEnabled(now); });
    connect(forget, &QPushButton::clicked, this, &KMacroSecurityFields::forget);
}

void KMacroSecurityFields::forget()
{
    const int row = m_files->indexOfTopLevelItem(m_files->currentItem());
    if (row < 0)
        return;
    // Entry and row are taken from the same place, so the others stay in step. The tree gives the
    // item up with takeTopLevelItem(), hence the delete.
    m_forgotten.append(m_allowed.takeAt(row));
    delete m_files->takeTopLevelItem(row);
}

/// Else it would go on, and come back with each start.
static void removeAddIn(const QString &file)
{
    zbase::tv_stdptr<vynoldapi::AddIns> all;
    forScripts(KVApplication::getInstance())->get_AddIns(all.put());
    // Goes from the last to the first, since removing one moves those behind it. GetItem() counts
    // from 0 and Remove() from 1: with three add-ins, i = 3 reads item 2 and removes number 3.
    // Without a collection the loop doesn't run.
    for (uint32_t i = all ? all->GetCount() : 0; i > 0; --i) {
        zbase::tv_bstr path;
        static_cast<vynoldapi::AddIn *>(all->GetItem(i - 1))->get_FullName(path.put());
        // Both sides must have the form that placeOf() gives, else the same file could look like
        // two.
        if (Gate::placeOf(path.toQString()) == file)
            all->Remove(KVariant(int(i)));
    }
}

static void endFollowing(const QString &file)
{
    KVPresentations *open = KVApplication::getInstance()->presentations();
    // Ends at the first index without a presentation. It goes through all of them instead of
    // stopping at the first match.
    for (uint32_t i = 0; KVPresentation *presentation = open->presentationAt(i); ++i) {
        if (Gate::placeOf(presentation->fullPath()) == file)
            KVynOleItemManager::endFollowing(presentation);
    }
}

void KMacroSecurityFields::apply()
{
    setMacroSecurityLevel(m_levels->checkedId());
    setMacroProjectTrust(m_trust->isChecked());
    for (const Allowed &one : qAsConst(m_forgotten)) {
        // The permission goes first, then what was started on its strength: an add-in for running
        // macros, followed files for reading.
        Gate::takeBack(one);
        if (one.wish == Wish::RunMacros)
            removeAddIn(one.file);
        if (one.wish == Wish::ReadFile)
            endFollowing(one.file);
    }
    // Emptied so that applying once more doesn't take the same permissions back again, which
    // people may have given anew meanwhile.
    m_forgotten.clear();
    KMacroStore::instance().endListening();
}
