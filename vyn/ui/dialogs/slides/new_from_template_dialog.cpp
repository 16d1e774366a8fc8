/*
 * Lets the user pick a template from a gallery or browse for a file, and hands its path back
 * through userData(). Both ways end in choose(), which also stores the default template if the
 * user touched the tick. Selecting an item sets the tick from the settings, so the code tells
 * apart a tick it set from one the user set.
 */
#include "vyn/ui/dialogs/slides/new_from_template_dialog.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/style/style.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/commands/design/design_commands.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

KxNewFromTemplateDlg::KxNewFromTemplateDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_templates(this, KxVynDesignModel::Templates)
{
    setWindowTitle(tr("New from Template"));
    auto *view = new KScrollGalleryView(&m_templates, {}, this);
    view->setGalleryViewWidth(px(520));
    view->setAccessibleName(windowTitle());
    view->setMaxHeight(px(320));
    m_isDefault = new QCheckBox(tr("Use as &default template"), this);
    auto *buttons = new QDialogButtonBox(this);
    QPushButton *create = buttons->addButton(tr("&Create"), QDialogButtonBox::AcceptRole);
    // This role makes the button box send neither accepted nor rejected, so the dialog stays open
    // while the user browses and after he cancels that.
    QPushButton *browse = buttons->addButton(tr("&Browse..."), QDialogButtonBox::ResetRole);
    buttons->addButton(QDialogButtonBox::Cancel);
    create->setDefault(true);
    create->setEnabled(false);
    auto *column = new QVBoxLayout(this);
    column->addWidget(view);
    column->addWidget(m_isDefault);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);

    connect(&m_templates, &KGalleryAbstractModel::indexClicked, &m_templates, [this](int index) { m_templates.setCurrentIndex(index); });
    connect(&m_templates, &KGalleryAbstractModel::currentIndexChanged, create, [=](int index) {
        // Null when the index has no template; Create is then disabled and the tick cleared.
        const KVDesignTemplate *chosen = m_templates.templateAt(index);
        create->setEnabled(chosen);
        m_isDefault->setChecked(chosen && chosen->path() == KVApplication::getInstance()->settings()->text(Setting::UserDefaultTemplateFile));
        // A tick set for one template doesn't carry over to the next.
        m_wasAsked = false;
    });
    // Goes through the button, so a double click does nothing while Create is disabled.
    connect(&m_templates, &KGalleryAbstractModel::indexDblClicked, create, &QPushButton::click);
    // clicked comes from the user, not from setChecked() above, which would otherwise count as an
    // answer.
    connect(m_isDefault, &QCheckBox::clicked, this, [this] { m_wasAsked = true; });
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        if (const KVDesignTemplate *chosen = m_templates.templateAt(m_templates.currentIndex())) {
            // Done for gallery templates only; a browsed file goes straight to choose().
            KVDesignTemplatePool::instance().AddRecent(chosen);
            choose(chosen->path());
        }
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(browse, &QPushButton::clicked, this, [this] {
        const QString path = askForFile(this, windowTitle(), { tr("Templates") + QStringLiteral(" (*.potx *.potm *.pot *.thmx *.vyt)"), tr("All Files (*)") });
        if (!path.isEmpty())
            choose(path);
    });
}

void KxNewFromTemplateDlg::choose(const QString &path)
{
    // Untouched, the tick leaves the setting as it was. Otherwise a set tick stores this path,
    // also for a browsed file, and a cleared one stores an empty path.
    if (m_wasAsked)
        KVApplication::getInstance()->settings()->setText(Setting::UserDefaultTemplateFile, m_isDefault->isChecked() ? path : QString());
    *static_cast<QString *>(userData()) = path;
    accept();
}

int KxNewFromTemplateDlg::dialogType() const
{
    return NewFromTemplateDialog;
}

HRESULT KxNewFromTemplateDlg::dialogUpdate()
{
    m_templates.fetchItems();
    // choose() writes through this pointer without a check, so the dialog can't do without it.
    return userData() ? S_OK : E_INVALIDARG;
}
