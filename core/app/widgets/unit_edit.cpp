/*
 * Converts lengths between units and runs a field in which people may type them. Each conversion
 * goes through points. The field keeps m_value in the first unit of its list, whatever unit it
 * shows, and show() writes the text from it. Typed text is read by commit(), on Return, at the end
 * of editing and before a step; commit() and stepBy() then store by way of setValue(), which
 * limits silently, and send valueChanged themselves.
 */
#include "core/app/widgets/unit_edit.h"

#include "core/app/style/style.h"
#include "core/app/widgets/show_anew.h"
#include "core/runtime/locale.h"
#include "core/runtime/typed_number.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QLocale>
#include <QRegularExpression>

#include <algorithm>

namespace {

struct UnitSize {
    const char *name;
    double points;
};
// currentUnitName() takes its index from the measurement unit of the locale, so the order counts.
constexpr UnitSize Units[] = { { KUnitDefine::Inches, 72 }, { KUnitDefine::Centimeters, 72 / 2.54 },
    { KUnitDefine::Millimeters, 72 / 25.4 }, { KUnitDefine::Points, 1 }, { "px", 0.75 } };

double pointsOf(const QString &unit)
{
    for (const UnitSize &known : Units) {
        if (unit.compare(QLatin1String(known.name), Qt::CaseInsensitive) == 0)
            return known.points;
    }
    // Marks an unknown unit: Convert() then leaves the value as it is, and typedLength() fails.
    return 0;
}

/// What people may type for it: its name, that of their language, and 2" or 2″.
QStringList namesOf(const UnitSize &unit)
{
    const QString name = QLatin1String(unit.name);
    QStringList names { name, KUnitDefine::shownName(name) };
    if (name == QLatin1String(KUnitDefine::Inches))
        names << QStringLiteral("\"") << QStringLiteral("\u2033") << QStringLiteral("\u201D");
    return names;
}

}

KUnitDefine *KUnitDefine::getInstance()
{
    static KUnitDefine units;
    return &units;
}

double KUnitDefine::Convert(double value, const QString &from, const QString &to) const
{
    const double source = pointsOf(from), target = pointsOf(to);
    // 60 mm to inches: 60 * 2.835 / 72 = 2.36.
    return source > 0 && target > 0 ? value * source / target : value;
}

int KUnitDefine::getCurrentMeasurementUnit() const
{
    return zrt::locale::measurementUnit();
}

QString KUnitDefine::currentUnitName() const
{
    return QLatin1String(Units[getCurrentMeasurementUnit()].name);
}

QString KUnitDefine::shownName(const QString &unit)
{
    return QCoreApplication::translate("KUnitDefine", unit.toUtf8().constData());
}

QString KUnitDefine::unitOf(const QString &typed)
{
    for (const UnitSize &unit : Units) {
        if (namesOf(unit).contains(typed, Qt::CaseInsensitive))
            return QLatin1String(unit.name);
    }
    return {};
}

bool KUnitDefine::beginsUnit(const QString &typed)
{
    // Each name starts with the empty text, so that is ruled out first.
    return !typed.isEmpty() && std::any_of(std::begin(Units), std::end(Units), [&typed](const UnitSize &unit) {
        const QStringList names = namesOf(unit);
        return std::any_of(names.begin(), names.end(), [&typed](const QString &name) { return name.startsWith(typed, Qt::CaseInsensitive); });
    });
}

double KUnitDefine::typedLength(const QString &text, const QLocale &locale, const QString &usual, const QString &wanted, bool *isLength)
{
    static const QRegularExpression form(QStringLiteral("^\\s*([-+]?[\\d.,]+)\\s*([^\\d\\s]*)\\s*$"));
    const QRegularExpressionMatch match = form.match(text);
    *isLength = false;
    const double typed = match.hasMatch() ? typedNumber(match.captured(1), locale, isLength) : 0;
    // A bare number counts in the usual unit: 2 typed where inches are usual and centimetres
    // wanted gives 2 * 72 / 28.35 = 5.08.
    const QString unit = match.captured(2).isEmpty() ? usual : unitOf(match.captured(2));
    *isLength = *isLength && pointsOf(unit) > 0;
    return *isLength ? getInstance()->Convert(typed, unit, wanted) : 0;
}

KUnitCtrl::KUnitCtrl(QWidget *parent)
    : KLiteSpinEditor(parent)
{
    // Name, decimals, minimum, maximum and step, as setUnits() reads them. From here on m_units
    // has an entry, which first() and at() rely on.
    setUnits({ QStringLiteral("cm,2,0,1000,0.1") });
    connect(this, &QAbstractSpinBox::editingFinished, this, &KUnitCtrl::commit);
}

void KUnitCtrl::setUnits(const QStringList &units)
{
    m_units.clear();
    for (const QString &entry : units) {
        const QStringList parts = entry.split(QLatin1Char(','));
        if (parts.size() < 5)
            continue;
        m_units.append({ parts.at(0).trimmed(), parts.at(1).toInt(), parts.at(2).toDouble(), parts.at(3).toDouble(),
            parts.at(4).toDouble() });
    }
    if (m_units.isEmpty())
        m_units.append({ QStringLiteral("cm"), 2, 0, 1000, 0.1 });
    // m_value isn't converted and counts in the new first unit from now on, so setValue() belongs
    // after this call.
    m_current = 0;
    show();
}

QString KUnitCtrl::currentUnitName() const
{
    return m_units.at(m_current).name;
}

void KUnitCtrl::setCurrentUnitName(const QString &unit)
{
    if (unit == currentUnitName())
        return;
    // A name that isn't in the list leaves the unit as it was.
    for (int i = 0; i < m_units.size(); ++i) {
        if (m_units.at(i).name == unit)
            m_current = i;
    }
    show();
}

QString KUnitCtrl::textOf(double value) const
{
    const Unit &unit = m_units.at(m_current);
    const double shown = KUnitDefine::getInstance()->Convert(value, m_units.first().name, unit.name);
    const QString text = shortNumber(locale().toString(shown, 'f', unit.decimals), locale());
    return m_labelHidden ? text : text + QLatin1Char(' ') + KUnitDefine::shownName(unit.name);
}

void KUnitCtrl::show()
{
    // setText() also takes back the modified mark, so commit() passes over text written by code.
    showAnew(lineEdit(), [this] { lineEdit()->setText(m_cleared ? QString() : textOf(m_value)); });
}

void KUnitCtrl::setValue(double value)
{
    const Unit &base = m_units.first();
    // The limits are those of the first unit, since the value is in it.
    m_value = qBound(base.min, value, base.max);
    m_cleared = false;
    show();
}

void KUnitCtrl::setClearText(bool clear, bool)
{
    // m_value stays, so taking the clear back shows it again.
    m_cleared = clear;
    show();
}

void KUnitCtrl::selectAllText()
{
    lineEdit()->selectAll();
}

void KUnitCtrl::commit()
{
    if (!lineEdit()->isModified())
        return;
    // Must come before show(), which leaves modified text alone while the field has focus; an
    // unreadable entry would stay.
    lineEdit()->setModified(false);
    bool isLength = false;
    const double typed = KUnitDefine::typedLength(lineEdit()->text(), locale(), currentUnitName(), m_units.first().name, &isLength);
    if (!isLength) {
        show();
        return;
    }
    // A unit that was typed counts for this value only.
    const double before = m_value;
    // Saved because setValue() resets it. In an empty field even the old value, typed again, is
    // news.
    const bool wasCleared = m_cleared;
    setValue(typed);
    if (m_value == before && !wasCleared)
        return;
    m_fromEdit = true;
    Q_EMIT valueChanged(m_value, true);
    m_fromEdit = false;
}

void KUnitCtrl::keyPressEvent(QKeyEvent *event)
{
    // The base forgets on Return that something was typed.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        commit();
    KLiteSpinEditor::keyPressEvent(event);
}

void KUnitCtrl::stepBy(int steps)
{
    // A number just typed is where the step starts.
    commit();
    const Unit &unit = m_units.at(m_current);
    double step = unit.step;
    // A receiver may change the step through the pointer, which is good only during this call. The
    // step is a divisor below, so it mustn't be 0.
    Q_EMIT updateSingleStep(unit.name, lineEdit()->text(), &step);
    const KUnitDefine *units = KUnitDefine::getInstance();
    // In whole steps of the unit that is shown.
    const double shown = units->Convert(m_value, m_units.first().name, unit.name);
    // At 2.54 with steps of 0.1, one step up rounds 26.4 to 26 and gives 2.6; one down gives 2.4.
    const double next = qRound(shown / step + steps) * step;
    setValue(units->Convert(next, unit.name, m_units.first().name));
    Q_EMIT valueChanged(m_value, true);
}

QSize KUnitCtrl::sizeHint() const
{
    return QSize(fontMetrics().horizontalAdvance(QStringLiteral("8888.88 ") + KUnitDefine::shownName(KUnitDefine::Centimeters)) + qRound(KQIVStyle::dpiScaled(26)),
        qRound(KQIVStyle::dpiScaled(24)));
}
