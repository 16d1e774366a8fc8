#pragma once
#include <QSpinBox>

/// Where a list begins: takes letters, too (c is 3, ab is 28).
class BulletsNumbSpinBox : public QSpinBox {
    Q_OBJECT
public:
    using QSpinBox::QSpinBox;

protected:
    QValidator::State validate(QString &text, int &position) const override;
    int valueFromText(const QString &text) const override;
};

/// Per cent: steps to the next multiple of its step, and puts right what is typed outside of its limits.
class SpSpinBox : public QSpinBox {
    Q_OBJECT
public:
    SpSpinBox(int least, int most, QWidget *parent);
    /// False, and the nearest one stands there selected, when another value was typed.
    bool check();
    void stepBy(int steps) override;

protected:
    bool event(QEvent *event) override;

private:
    const int m_least, m_most;
};
