#include "core/app/widgets/spin_box.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QToolTip>

#include <utility>

KLiteSpinEditor::KLiteSpinEditor(QWidget *parent)
    : QAbstractSpinBox(parent)
{
}

bool KLiteSpinEditor::isFocused() const
{
    return hasFocus() || lineEdit()->hasFocus();
}

KDoubleSpinBoxBase::KDoubleSpinBoxBase(QWidget *parent)
    : QDoubleSpinBox(parent)
{
    // Only finished input changes the document.
    setKeyboardTracking(false);
    connect(this, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, &KDoubleSpinBoxBase::restore);
}

bool KDoubleSpinBoxBase::isFocused() const
{
    return hasFocus() || lineEdit()->hasFocus();
}

void KDoubleSpinBoxBase::clear()
{
    if (!m_cleared) {
        m_suffix = suffix();
        m_cleared = true;
        setSuffix(QString());
    }
    lineEdit()->clear();
}

void KDoubleSpinBoxBase::restore()
{
    if (std::exchange(m_cleared, false))
        setSuffix(m_suffix);
}

void KDoubleSpinBoxBase::setValue(double value)
{
    restore();
    QDoubleSpinBox::setValue(value);
}

QString KDoubleSpinBoxBase::textFromValue(double value) const
{
    // Without the zeros that carry nothing: 2.5, not 2.50.
    QString text = QDoubleSpinBox::textFromValue(value);
    const QString point = locale().decimalPoint();
    if (text.contains(point)) {
        while (text.endsWith(QLatin1Char('0')))
            text.chop(1);
        if (text.endsWith(point))
            text.chop(point.size());
    }
    return text;
}

bool KDoubleSpinBoxBase::isTooMuch(const QString &text) const
{
    const QString number = text.endsWith(suffix()) ? text.left(text.size() - suffix().size()) : text;
    bool isNumber = false;
    const double value = locale().toDouble(number.trimmed(), &isNumber);
    return isNumber && value > maximum();
}

QValidator::State KDoubleSpinBoxBase::validate(QString &text, int &position) const
{
    const QValidator::State state = QDoubleSpinBox::validate(text, position);
    return state == QValidator::Invalid && isTooMuch(text) ? QValidator::Intermediate : state;
}

void KDoubleSpinBoxBase::fixup(QString &text) const
{
    if (isTooMuch(text))
        text = textFromValue(maximum()) + suffix();
    else
        QDoubleSpinBox::fixup(text);
}

void KDoubleSpinBoxBase::commitText()
{
    if (!lineEdit()->isModified())
        return;
    lineEdit()->setModified(false);
    if (lineEdit()->text().trimmed().isEmpty())
        return;
    interpretText();
    restore();
    Q_EMIT valueEdited(value());
}

void KDoubleSpinBoxBase::keyPressEvent(QKeyEvent *event)
{
    // The base forgets on Return that something was typed.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        commitText();
    QDoubleSpinBox::keyPressEvent(event);
}

void KDoubleSpinBoxBase::stepBy(int steps)
{
    const double before = value();
    QDoubleSpinBox::stepBy(steps);
    restore();
    if (value() != before)
        Q_EMIT valueEdited(value());
}

void KDoubleSpinBoxBase::focusOutEvent(QFocusEvent *event)
{
    commitText();
    const bool cleared = m_cleared;
    QDoubleSpinBox::focusOutEvent(event);
    // Qt writes the old value back into an empty field.
    if (cleared)
        clear();
}

KSecondsEdit::KSecondsEdit(QWidget *parent)
    : KLiteSpinEditor(parent)
{
    setSeconds(0);
    connect(this, &QAbstractSpinBox::editingFinished, this, &KSecondsEdit::checkAndSetText);
}

void KSecondsEdit::setSeconds(double seconds)
{
    m_seconds = qBound(0.0, seconds, 99 * 60 + 59.99);
    lineEdit()->setText(convertSecondsToText(m_seconds));
}

QString KSecondsEdit::convertSecondsToText(double seconds)
{
    const int hundredths = qRound(seconds * 100);
    QString text = QStringLiteral("%1:%2")
                       .arg(hundredths / 6000, 2, 10, QLatin1Char('0'))
                       .arg(hundredths / 100 % 60, 2, 10, QLatin1Char('0'));
    if (hundredths % 100)
        text += QStringLiteral(".%1").arg(hundredths % 100, 2, 10, QLatin1Char('0'));
    return text;
}

double KSecondsEdit::convertTextToSeconds(const QString &text)
{
    const QStringList parts = text.trimmed().split(QLatin1Char(':'));
    if (parts.size() > 2)
        return -1;
    double seconds = 0;
    for (const QString &part : parts) {
        bool valid = false;
        const double value = part.toDouble(&valid);
        if (!valid || value < 0)
            return -1;
        seconds = seconds * 60 + value;
    }
    return seconds;
}

void KSecondsEdit::checkAndSetText()
{
    const double typed = convertTextToSeconds(lineEdit()->text());
    const double before = m_seconds;
    setSeconds(typed < 0 ? m_seconds : typed);
    if (m_seconds != before)
        Q_EMIT secondsChanged(m_seconds);
}

void KSecondsEdit::stepBy(int steps)
{
    setSeconds(m_seconds + steps);
    Q_EMIT secondsChanged(m_seconds);
}

// ---- Whole numbers ----

QValidator::State KxHexSpinBox::refuse(const QString &reason) const
{
    if (isVisible())
        QToolTip::showText(mapToGlobal(rect().bottomLeft()), reason, const_cast<KxHexSpinBox *>(this));
    return QValidator::Invalid;
}

QValidator::State KxHexSpinBox::validate(QString &text, int &) const
{
    const QString sign = text.left(1);
    if (text.isEmpty() || (sign == text && (sign == QLatin1String("+") || (sign == QLatin1String("-") && minimum() < 0))))
        return QValidator::Intermediate;
    if (sign == QLatin1String("-") && minimum() >= 0)
        return refuse(tr("The Entry Must Be Positive"));
    bool isNumber = false;
    const qlonglong number = text.toLongLong(&isNumber);
    if (!isNumber)
        return refuse(tr("The Entry Cannot Contain Any Non-Digit Character"));
    if (number > maximum())
        return refuse(tr("The Entry Must Be Less Than Or Equal To %1").arg(maximum()));
    // More digits may follow.
    return number < minimum() ? QValidator::Intermediate : QValidator::Acceptable;
}

void KxHexSpinBox::stepBy(int steps)
{
    QSpinBox::stepBy(steps);
    selectAll();
}
