/*
 * Shows a box made from the fields of a KNoticeBox, whose buttons carry their own texts and
 * answers. ask() takes a prepared answer if there is one, else runs the box through runModal() and
 * translates the clicked button by its position. The caller fills the fields before and reads
 * isTicked after.
 */
#include "core/app/dialog/notice_box.h"

#include "core/app/dialog/message_box.h"
#include "core/runtime/log.h"

#include <QCheckBox>
#include <QGuiApplication>
#include <QPushButton>

int KNoticeBox::ask()
{
    KxLogger::writeInfo(QStringLiteral("dialog"), text);
    const QVariant prepared = takeTestAnswer(text);
    if (prepared.isValid())
        return prepared.toInt();
    QMessageBox box(sign, title.isEmpty() ? QGuiApplication::applicationDisplayName() : title, text, QMessageBox::NoButton, dialogParent());
    // Nowhere else is markup taken from a text by itself.
    box.setTextFormat(text.startsWith(QLatin1Char('<')) ? Qt::RichText : Qt::PlainText);
    std::vector<QAbstractButton *> made;
    for (const Button &button : buttons)
        made.push_back(box.addButton(button.text, made.empty() ? QMessageBox::AcceptRole : QMessageBox::ActionRole));
    // The list of buttons must not be empty, since its first entry is used here unchecked.
    box.setDefaultButton(qobject_cast<QPushButton *>(made.front()));
    auto *check = tick.isEmpty() ? nullptr : new QCheckBox(tick, &box);
    if (check)
        box.setCheckBox(check);
    // Without a button for it, neither the title bar nor Escape would close it.
    QPushButton *close = box.addButton(QMessageBox::Cancel);
    close->hide();
    box.setEscapeButton(close);
    runModal(&box);
    isTicked = check && check->isChecked();
    const auto pressed = std::find(made.begin(), made.end(), box.clickedButton());
    // The hidden button is not in the list, and a box that was never shown has no clicked button:
    // both give the closed answer.
    return pressed == made.end() ? closed : buttons[size_t(pressed - made.begin())].answer;
}
