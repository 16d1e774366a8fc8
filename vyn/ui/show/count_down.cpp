/*
 * Holds what the count-down windows have in common: lasting settings, the choice for the next
 * count-down, and the conversion between seconds and hours, minutes and seconds. Settings are
 * stored as text made by countDownText and read back by secondsOf, so the two must agree on the
 * format. The shared state lives in memory only.
 */
#include "vyn/ui/show/count_down.h"

#include "core/runtime/settings.h"

#include <QCoreApplication>
#include <QHBoxLayout>
#include <QLabel>

namespace {

constexpr int LongestHours = 4;

/// Two digits, as on a clock.
class KxVynSpinBox : public QSpinBox {
public:
    using QSpinBox::QSpinBox;

protected:
    // The width is a minimum and the fill is a zero: 7 is shown as 07, 45 stays 45.
    QString textFromValue(int value) const override { return QStringLiteral("%1").arg(value, 2, 10, QLatin1Char('0')); }
};

/// The other value when the text is no time.
int secondsOf(const QString &text, int otherwise)
{
    const QStringList parts = text.split(QLatin1Char(':'));
    int seconds = 0;
    for (const QString &part : parts) {
        bool isNumber = false;
        const int value = part.toInt(&isNumber);
        // The test for three parts sits in the loop, so a wrong count ends at the first part. The
        // limit of 59 holds for hours too.
        if (parts.size() != 3 || !isNumber || value < 0 || value > 59)
            return otherwise;
        // "00:20:00" goes 0, 20, 1200.
        seconds = seconds * 60 + value;
    }
    // A total of zero counts as no time, so "00:00:00" also gives the other value.
    return seconds > 0 ? seconds : otherwise;
}

const QString s_group = QStringLiteral("Application Settings");

}

CountDownSettings CountDownSettings::read()
{
    KxSettings store;
    store.beginGroup(s_group);
    CountDownSettings found;
    // The default of the struct is passed as the other value, so a missing or unreadable entry
    // leaves 20 minutes.
    found.time = secondsOf(store.value(QStringLiteral("CountDownGlobalTime")).toString(), found.time);
    found.reminder = secondsOf(store.value(QStringLiteral("CountDownRemindTime")).toString(), found.reminder);
    found.inEveryShow = store.value(QStringLiteral("CountDownEnable"), false).toBool();
    return found;
}

void CountDownSettings::write() const
{
    KxSettings store;
    store.beginGroup(s_group);
    store.setValue(QStringLiteral("CountDownGlobalTime"), countDownText(time));
    store.setValue(QStringLiteral("CountDownRemindTime"), countDownText(reminder));
    store.setValue(QStringLiteral("CountDownEnable"), inEveryShow);
}

CountDownSharedState &CountDownSharedState::instance()
{
    // Made at the first call and kept until the program ends, so the dialog that writes it and the
    // widget that reads it meet here.
    static CountDownSharedState state;
    return state;
}

QString countDownText(int seconds)
{
    const auto digits = [](int value) { return QStringLiteral("%1").arg(value, 2, 10, QLatin1Char('0')); };
    // 3725 seconds give 01:02:05.
    return digits(seconds / 3600) + QLatin1Char(':') + digits(seconds / 60 % 60) + QLatin1Char(':') + digits(seconds % 60);
}

KxVynTimeFields::KxVynTimeFields(QWidget *parent, QHBoxLayout *row, const QString &title)
{
    const QString units[] = { QCoreApplication::translate("CountDown", "H"), QCoreApplication::translate("CountDown", "M"),
        QCoreApplication::translate("CountDown", "S") };
    for (int i = 0; i < 3; ++i) {
        m_fields[i] = new KxVynSpinBox(parent);
        // Only the first field has the limit for hours, so the longest time is 4:59:59, or 17999
        // seconds.
        m_fields[i]->setRange(0, i ? 59 : LongestHours);
        m_fields[i]->setSingleStep(i == 2 ? 10 : 1);
        m_fields[i]->setAccessibleName(title + QLatin1Char(' ') + units[i]);
        row->addWidget(m_fields[i], 1);
        row->addWidget(new QLabel(units[i], parent));
    }
}

int KxVynTimeFields::time() const
{
    return (m_fields[0]->value() * 60 + m_fields[1]->value()) * 60 + m_fields[2]->value();
}

void KxVynTimeFields::setTime(int seconds)
{
    // A spin box clamps to its range, so with 5 hours or more the hours stop at 4 while minutes
    // and seconds keep their values.
    m_fields[0]->setValue(seconds / 3600);
    m_fields[1]->setValue(seconds / 60 % 60);
    m_fields[2]->setValue(seconds % 60);
}
