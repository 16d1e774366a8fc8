/*
 * Asks for a document's password in a modal dialog and turns the way it ends into one of three
 * results. The id decides the wording and whether reading without the password is offered. An
 * answer prepared for tests takes the place of running the dialog. The map is handed out for
 * PasswordGiven alone; otherwise the answer stays null.
 */
#include "core/app/dialog/password_dialog.h"

#include "core/app/dialog/answer_map.h"
#include "core/app/dialog/message_box.h"
#include "core/runtime/name_list.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

static QString question(int id, const QString &path)
{
    switch (id) {
    case OpenPasswordAgainBox:
        return withFile(QDialog::tr("This password doesn’t open “%1”. Mind upper and lower case, and try again:"), path);
    case ModifyPasswordBox:
        return withFile(QDialog::tr("“%1” is protected against changes. Enter the password to change it, or open it for reading:"), path);
    // Stands for OpenPasswordBox and for ids that aren't known here.
    default:
        return withFile(QDialog::tr("Enter the password that opens “%1”:"), path);
    }
}

int runPasswordDialog(int id, IROStringsMap *parameters, IROStringsMap **answer)
{
    *answer = nullptr;
    QDialog dialog(dialogParent());
    dialog.setWindowTitle(QDialog::tr("Password"));
    auto *column = new QVBoxLayout(&dialog);
    auto *label = new QLabel(question(id, mapValue(parameters, u"PathFileName")));
    label->setWordWrap(true);
    label->setMinimumWidth(360);
    // Made without a parent: adding it to the column gives it to the dialog, which deletes it on
    // return.
    auto *edit = new QLineEdit;
    edit->setEchoMode(QLineEdit::Password);
    label->setBuddy(edit);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    column->addWidget(label);
    const QString hint = mapValue(parameters, u"Hint");
    if (!hint.isEmpty()) {
        auto *help = new QLabel(withNames(QDialog::tr("Hint: %1"), { hint }));
        // Signs such as < in a hint then appear as written instead of acting as markup.
        help->setTextFormat(Qt::PlainText);
        help->setWordWrap(true);
        column->addWidget(help);
    }
    column->addWidget(edit);
    column->addWidget(buttons);
    QPushButton *confirm = buttons->button(QDialogButtonBox::Ok);
    // The field starts empty, and an empty password can't be confirmed.
    confirm->setEnabled(false);
    QObject::connect(
        edit, &QLineEdit::textChanged, confirm, [=](const QString &text) { confirm->setEnabled(!text.isEmpty()); });
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    if (id == ModifyPasswordBox) {
        QPushButton *read = buttons->addButton(QDialog::tr("&Read Only"), QDialogButtonBox::ActionRole);
        QObject::connect(read, &QPushButton::clicked, &dialog, [&dialog] { dialog.done(PasswordReadOnly); });
    }

    const QVariant prepared = takeTestAnswer(dialog.windowTitle());
    // A prepared number stands for the button, any other prepared value for the password itself.
    // PasswordGiven is 1 like QDialog::Accepted, so the dialog's result needs no translation;
    // Rejected, which is 0, ends as PasswordCancelled.
    const int chosen = prepared.type() == QVariant::Int ? prepared.toInt()
        : prepared.isValid()                            ? PasswordGiven
                                                        : runModal(&dialog);
    if (chosen == PasswordReadOnly)
        return PasswordReadOnly;
    if (chosen != PasswordGiven)
        return PasswordCancelled;
    auto *map = new KAnswerMap;
    map->addString(QStringLiteral("Password"), prepared.isValid() ? prepared.toString() : edit->text());
    *answer = map;
    return PasswordGiven;
}
