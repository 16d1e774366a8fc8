#pragma once
#include "core/app/widgets/spin_box.h"

/// A time as people type it, with minutes and hours where they need them. Milliseconds.
class KMSecondEdit : public KLiteSpinEditor {
    Q_OBJECT
public:
    explicit KMSecondEdit(QWidget *parent);
    int value() const { return m_value; }
    /// Nothing beyond the range.
    void setValue(int value);
    void setRange(int least, int most);
    void stepBy(int steps) override;

    /// "00:05.25", "1:02:03.5"
    static QString textOf(qint64 milliseconds);
    /// "1:75" is "02:15"; -1 for no time.
    static qint64 textToMilliseconds(const QString &text);

Q_SIGNALS:
    /// By the user.
    void updateValue();

protected:
    void keyReleaseEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void take(qint64 value);
    int m_value = 0, m_least = 0, m_most = 86399999;
};
