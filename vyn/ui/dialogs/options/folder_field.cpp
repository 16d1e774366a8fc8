/*
 * Builds a labelled path field with a button for browsing. Browsing puts only a writable folder
 * into the field, while typed text isn't checked until the owner calls findFaults().
 */
#include "vyn/ui/dialogs/options/folder_field.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/runtime/name_list.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

KFolderField::KFolderField(const char *name, const QString &label)
    : m_edit(new QLineEdit)
    , m_row(new QHBoxLayout)
{
    m_edit->setObjectName(QLatin1String(name));
    m_edit->setMaxLength(4096);
    auto *text = new QLabel(label);
    text->setBuddy(m_edit);
    auto *browse = new QPushButton(QStringLiteral("..."));
    browse->setFixedWidth(px(28));
    m_row->addWidget(m_edit, 1);
    m_row->addWidget(browse);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(text);
    column->addLayout(m_row);
    connect(browse, &QPushButton::clicked, this, [this] {
        QString chosen = m_edit->text();
        // Asks again, starting at the refused folder, until a writable one is chosen. Cancelling
        // returns an empty path and leaves the field as it was.
        while (!(chosen = QFileDialog::getExistingDirectory(this, tr("Select Folder:"), chosen)).isEmpty()) {
            if (QFileInfo(chosen).isWritable())
                return m_edit->setText(chosen);
            zMessageBox(this, withNames(tr("You don't have permission to save backup files to \"%1\"."), { chosen }), window()->windowTitle(), BoxWarning);
        }
    });
}

void KFolderField::findFaults(IDlgError &errors, const QString &message) const
{
    const QFileInfo info(m_edit->text());
    // Clears the earlier error first, so a corrected path loses its mark.
    errors.removeError(m_edit);
    // A relative path is refused even if it exists, and so is an empty field, which is not
    // absolute.
    if (!info.isAbsolute() || !info.isDir() || !info.isWritable())
        errors.addError(m_edit, withNames(message, { m_edit->text() }));
}
