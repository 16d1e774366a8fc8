/*
 * Lets the user set the lasting defaults of the count-down, or the time of the next one. Both
 * dialogs fill their fields when constructed and check them in accept, which stores the result and
 * closes only if the values can be used. The first writes CountDownSettings; the second leaves its
 * choice in CountDownSharedState, where the running widget picks it up afterwards.
 */
#include "vyn/ui/show/count_down_dialogs.h"

#include "core/app/dialog/message_box.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

// Builds the fields inside the optional, since they can be constructed only once the row for them
// exists.
void addTime(std::optional<KxVynTimeFields> &fields, QVBoxLayout *column, const QString &label, int seconds)
{
    // This works because the column was created with the dialog as its parent; for a layout
    // without a parent it would be null.
    QWidget *dialog = column->parentWidget();
    column->addWidget(new QLabel(label, dialog));
    auto *row = new QHBoxLayout;
    column->addLayout(row);
    fields.emplace(dialog, row, label);
    fields->setTime(seconds);
}

}

kxVynCountDownGlobalSetWidget::kxVynCountDownGlobalSetWidget(QWidget *parent)
    : KxShellDialog(parent)
    , m_always(new QCheckBox(tr("Count down in &every slide show"), this))
{
    setWindowTitle(tr("Countdown show global settings"));
    setWndClassName(this, "kxVynCountDownGlobalSetWidget");
    const CountDownSettings settings = CountDownSettings::read();
    auto *column = new QVBoxLayout(this);
    addTime(m_time, column, tr("Countdown time"), settings.time);
    addTime(m_reminder, column, tr("Digits turn red when this much time is left"), settings.reminder);
    m_always->setChecked(settings.inEveryShow);
    m_always->setToolTip(tr("When enabled, the countdown is enabled for each slide show"));
    column->addWidget(m_always);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    column->addWidget(buttons);
    // QDialog::accept is virtual, so the signal reaches the override below with its checks.
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void kxVynCountDownGlobalSetWidget::accept()
{
    // The braces fill the struct in the order of its declaration: time, reminder, inEveryShow.
    // Reordering the fields there would swap values here.
    const CountDownSettings wanted { m_time->time(), m_reminder->time(), m_always->isChecked() };
    // The first problem that applies is the one shown. Equal times pass: a reminder of 60 with a
    // time of 60 makes the digits red from the start.
    const QString problem = !wanted.time ? tr("Please reset the default countdown time")
        : !wanted.reminder               ? tr("Please reset the reminder countdown time")
        : wanted.reminder > wanted.time  ? tr("Reminder time cannot be greater than countdown time")
                                         : QString();
    if (!problem.isEmpty()) {
        zMessageBox(this, problem, windowTitle(), BoxInformation);
        // Without the call of the base class the dialog stays open, with the entries as they are,
        // and nothing is written.
        return;
    }
    wanted.write();
    KxShellDialog::accept();
}

kxVynCountDownSetWidget::kxVynCountDownSetWidget(QWidget *parent)
    : KxShellDialog(parent)
    , m_prompt(new QCheckBox(tr("&Prompt at end"), this))
{
    setWindowTitle(tr("Countdown"));
    setWndClassName(this, "kxVynCountDownSetWidget");
    auto *column = new QVBoxLayout(this);
    // While one runs, it begins with what was chosen for that.
    const CountDownSharedState &last = CountDownSharedState::instance();
    addTime(m_time, column, tr("Countdown time"), last.time ? last.time : CountDownSettings::read().time);
    // Ticked unless a time was chosen before with the prompt turned off.
    m_prompt->setChecked(!last.time || last.promptAtEnd);
    column->addWidget(m_prompt);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
    buttons->addButton(tr("&Start countdown"), QDialogButtonBox::AcceptRole)->setDefault(true);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void kxVynCountDownSetWidget::accept()
{
    if (!m_time->time()) {
        zMessageBox(this, tr("Please reset"), windowTitle(), BoxInformation);
        return;
    }
    // The state is set before the dialog closes, because the caller reads it as soon as the modal
    // run returns.
    CountDownSharedState::instance() = { m_time->time(), m_prompt->isChecked() };
    KxShellDialog::accept();
}
