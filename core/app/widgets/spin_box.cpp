/*
 * Number fields that keep apart what the user entered and what code set. Typed text passes
 * validate(), which lets more through than Qt does, and counts when Return or a loss of focus
 * calls commitText(); fixup() pulls it into the range, and valueEdited goes out. For differing
 * values clear() empties text and suffix and sets m_cleared, which restore() undoes. The modified
 * mark of the line edit stands for unfinished typing and, while the field has focus, holds back
 * what goes through showAnew(). The whole-number field at the end explains its refusals.
 */
#include "core/app/widgets/spin_box.h"

#include "core/app/widgets/show_anew.h"
#include "core/app/widgets/unit_edit.h"
#include "core/runtime/typed_number.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <QToolTip>

#include <utility>

KLiteSpinEditor::KLiteSpinEditor(QWidget *parent)
    : QAbstractSpinBox(parent)
{
}

KDoubleSpinBoxBase::KDoubleSpinBoxBase(QWidget *parent)
    : QDoubleSpinBox(parent)
{
    // Only finished input changes the document.
    setKeyboardTracking(false);
    connect(this, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, &KDoubleSpinBoxBase::restore);
    // Where the unit was overwritten, too, the validator puts it back, and the field forgets that somebody typed.
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] { lineEdit()->setModified(true); });
}

bool KDoubleSpinBoxBase::isFocused() const
{
    return hasFocus() || lineEdit()->hasFocus();
}

void KDoubleSpinBoxBase::clear()
{
    showAnew(lineEdit(), [this] {
        // On a second clear() in a row suffix() is already empty, and saving it would lose the
        // unit.
        if (!m_cleared || !suffix().isEmpty())
            m_suffix = suffix();
        // Set ahead of setSuffix(), which makes the text anew and would otherwise show the old
        // number.
        m_cleared = true;
        setSuffix(QString());
        lineEdit()->clear();
    });
}

void KDoubleSpinBoxBase::restore()
{
    if (std::exchange(m_cleared, false) && suffix().isEmpty()) // else it got another one meanwhile
        setSuffix(m_suffix);
}

void KDoubleSpinBoxBase::setValue(double value)
{
    // While somebody types here the value isn't set either, not just not shown.
    showAnew(lineEdit(), [&] {
        // Needed although valueChanged calls it too: that signal stays out when the value is the
        // same.
        restore();
        QDoubleSpinBox::setValue(value);
    });
}

QString shortNumber(QString text, const QLocale &locale)
{
    const QString point = locale.decimalPoint();
    if (text.contains(point)) {
        // 2.50 becomes 2.5; 3.00 loses its zeros, then the point. 100 has no point and keeps its
        // zeros.
        while (text.endsWith(QLatin1Char('0')))
            text.chop(1);
        if (text.endsWith(point))
            text.chop(point.size());
    }
    return text;
}

QString KDoubleSpinBoxBase::textFromValue(double value) const
{
    // Whatever has the text made anew, an empty field stays empty.
    if (m_cleared && value == this->value())
        return {};
    return shortNumber(QDoubleSpinBox::textFromValue(value), locale());
}

double KDoubleSpinBoxBase::numberIn(const QString &text) const
{
    const QString number = text.endsWith(suffix()) ? text.left(text.size() - suffix().size()) : text;
    bool isNumber = false;
    const double value = locale().toDouble(number.trimmed(), &isNumber);
    return isNumber ? value : qQNaN();
}

QValidator::State KDoubleSpinBoxBase::validate(QString &text, int &position) const
{
    if (decimals() > 0) {
        QString number = text.endsWith(suffix()) ? text.chopped(suffix().size()) : text;
        useOwnDecimalSign(number, locale());
        // Written over the same stretch, so the suffix behind it survives; the number must keep
        // its length for that.
        text.replace(0, number.size(), number);
    }
    const QValidator::State state = QDoubleSpinBox::validate(text, position);
    // Invalid would refuse the key. In a range up to 100, 150 is thus let through for now, and
    // fixup() makes it 100.
    return state == QValidator::Invalid && (numberIn(text) > maximum() || hasOtherUnit(text)) ? QValidator::Intermediate : state;
}

/// Also one that is still being typed.
bool KDoubleSpinBoxBase::hasOtherUnit(const QString &text) const
{
    static const QRegularExpression form(QStringLiteral("^\\s*[-+]?[\\d.,]+\\s*([^\\d\\s]+)$"));
    // With the suffix " cm", a typed 60 mm arrives as "60 mm cm"; cutting off the suffix leaves mm
    // as the unit. A field whose own suffix is no length takes no other unit.
    return !KUnitDefine::unitOf((m_cleared ? m_suffix : suffix()).trimmed()).isEmpty() && KUnitDefine::beginsUnit(form.match(text.chopped(suffix().size())).captured(1));
}

double KDoubleSpinBoxBase::lengthIn(const QString &text) const
{
    if (!hasOtherUnit(text))
        return qQNaN();
    bool isLength = false;
    const QString unit = KUnitDefine::unitOf((m_cleared ? m_suffix : suffix()).trimmed());
    const double typed = KUnitDefine::typedLength(text.chopped(suffix().size()), locale(), unit, unit, &isLength);
    return isLength ? typed : qQNaN();
}

void KDoubleSpinBoxBase::fixup(QString &text) const
{
    if (hasOtherUnit(text)) {
        // A unit typed halfway gives NaN, and the text stays as it is.
        if (const double typed = lengthIn(text); !qIsNaN(typed))
            text = textFromValue(validValue(typed)) + suffix();
    } else if (const double typed = numberIn(text); !qIsNaN(typed))
        text = textFromValue(validValue(typed)) + suffix();
    else
        QDoubleSpinBox::fixup(text);
}

bool KDoubleSpinBoxBase::isReadable(QString text) const
{
    int position = 0;
    if (validate(text, position) != QValidator::Acceptable)
        fixup(text);
    return validate(text, position) == QValidator::Acceptable;
}

void KDoubleSpinBoxBase::commitText()
{
    if (!lineEdit()->isModified())
        return;
    // Must come first, or clear() would take the text for unfinished typing and leave it. It also
    // keeps a later loss of focus from counting the same text twice.
    lineEdit()->setModified(false);
    if (lineEdit()->text().trimmed().isEmpty())
        return;
    // What can't be read leaves the value, which nobody knows here.
    if (m_cleared && !isReadable(lineEdit()->text()))
        return clear();
    const double typed = lengthIn(lineEdit()->text()); // 60 mm aren't 2.36 inches
    interpretText();
    // Typing the very value that was hidden changes nothing, so valueChanged doesn't bring the
    // unit back.
    restore();
    Q_EMIT valueEdited(qIsNaN(typed) ? value() : validValue(typed));
}

void KDoubleSpinBoxBase::keyPressEvent(QKeyEvent *event)
{
    // The base forgets on Return that something was typed.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        commitText();
    if (event->key() == Qt::Key_Escape && lineEdit()->isModified()) {
        lineEdit()->setModified(false); // or it would stay, and count as soon as the keys go
        m_cleared ? clear() : setValue(value());
    }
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
    // A typed number has ended the empty state by the next line, so only a field that is still
    // empty is emptied again.
    commitText();
    const bool cleared = m_cleared;
    QDoubleSpinBox::focusOutEvent(event);
    // Qt writes the old value back into an empty field.
    if (cleared)
        clear();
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
    // 64 bits, so that an entry beyond the int range is refused as too large and not as no number.
    const qlonglong number = text.toLongLong(&isNumber);
    if (!isNumber)
        return refuse(tr("The Entry Cannot Contain Any Non-Digit Character"));
    if (number > maximum())
        return refuse(tr("The Entry Must Be Less Than Or Equal To %1").arg(maximum()));
    constexpr int Base = 10;
    // Between 20 and 35, 3 may still become 30, but 4 could only become 40 and is refused, as is
    // 0.
    if (number < minimum() && (!number || number * Base > maximum()))
        return refuse(tr("The Entry Must Be More Than Or Equal To %1").arg(minimum()));
    // More digits may follow.
    return number < minimum() ? QValidator::Intermediate : QValidator::Acceptable;
}

void KxHexSpinBox::stepBy(int steps)
{
    QSpinBox::stepBy(steps);
    selectAll();
}
