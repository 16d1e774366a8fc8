#pragma once
#include <QDoubleSpinBox>
#include <QPointer>
#include <QSpinBox>

/// Without the zeros that carry nothing: 2.5, not 2.50.
QString shortNumber(QString text, const QLocale &locale);

/// A field with steps; the common base of number, time and unit fields.
class KLiteSpinEditor : public QAbstractSpinBox {
    Q_OBJECT
public:
    explicit KLiteSpinEditor(QWidget *parent = nullptr);
    void applyThemeClass(const QString &, bool = false) { }
    QLineEdit *lineEdit() const { return QAbstractSpinBox::lineEdit(); }

protected:
    StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }
};

class KDoubleSpinBoxBase : public QDoubleSpinBox {
    Q_OBJECT
public:
    explicit KDoubleSpinBoxBase(QWidget *parent = nullptr);
    void applyThemeClass(const QString &, bool = false) { }
    QLineEdit *lineEdit() const { return QDoubleSpinBox::lineEdit(); }
    bool isFocused() const;
    /// An empty field stands for values that differ.
    void clear() override;
    bool isCleared() const { return m_cleared; }
    void setValue(double value);
    void commitText();
    /// The value inside the range.
    double validValue(double value) const { return qBound(minimum(), value, maximum()); }

Q_SIGNALS:
    /// The user chose or typed a value; not sent for values set by code.
    void valueEdited(double value);

protected:
    QString textFromValue(double value) const override;
    /// People may type numbers beyond the range; what they leave is the nearest one in it.
    QValidator::State validate(QString &text, int &position) const override;
    void fixup(QString &text) const override;
    void stepBy(int steps) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void restore();
    bool isReadable(QString text) const;
    /// NaN for other texts.
    double numberIn(const QString &text) const;
    bool hasOtherUnit(const QString &text) const;
    /// What was typed in another unit, not rounded. NaN for other texts.
    double lengthIn(const QString &text) const;
    QString m_suffix; ///< an empty field has no unit either
    bool m_cleared = false;
};
using KLiteDoubleSpinBox = KDoubleSpinBoxBase;
using KFdmtlDoubleSpinBox = KDoubleSpinBoxBase;
using KFormatAbstractSpinBox = KDoubleSpinBoxBase;
using KFormatDoubleSpinBox = KDoubleSpinBoxBase;
using KFormatDoubleSpinBoxEx = KDoubleSpinBoxBase;

/// A whole number. Tells why it refuses what somebody types.
class KxHexSpinBox : public QSpinBox {
    Q_OBJECT
public:
    using QSpinBox::QSpinBox;
    void stepBy(int steps) override;

protected:
    QValidator::State validate(QString &text, int &position) const override;

private:
    QValidator::State refuse(const QString &reason) const;
};
