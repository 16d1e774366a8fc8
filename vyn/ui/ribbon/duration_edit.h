#pragma once
#include "core/app/command/spin_command.h"

/// Seconds with two digits on either side: "05.50".
class KDurationEdit : public KDoubleSpinBoxBase {
    Q_OBJECT
public:
    using KDoubleSpinBoxBase::KDoubleSpinBoxBase;

protected:
    QString textFromValue(double value) const override;
    /// To the next multiple of the step.
    void stepBy(int steps) override;
    /// What is too short becomes the shortest time.
    void fixup(QString &text) const override;
};

/// A time as clocks show it: "01:30". What is typed without a colon counts as seconds.
class KSecondsEdit : public KDoubleSpinBoxBase {
    Q_OBJECT
public:
    using KDoubleSpinBoxBase::KDoubleSpinBoxBase;

protected:
    QString textFromValue(double value) const override;
    double valueFromText(const QString &text) const override;
    QValidator::State validate(QString &text, int &position) const override;
    /// The nearest time in the range.
    void fixup(QString &text) const override;
};

/// A field of the ribbon that shows a time in its own way.
template <class Edit>
class KTimePanel : public KFormatSpinboxPanel {
public:
    KTimePanel(KCommand *command, QWidget *parent)
        : KFormatSpinboxPanel(command, parent)
    {
        init();
    }

protected:
    KDoubleSpinBoxBase *createSpinBox() override { return new Edit(this); }
};
using KDurationPanel = KTimePanel<KDurationEdit>;
using KSecondsPanel = KTimePanel<KSecondsEdit>;

/// A time in seconds that the selection has in common; negative: it has none.
class SecondsCommand : public KxSpinboxCommand {
public:
    SecondsCommand(QObject *host, QObject *parent)
        : KxSpinboxCommand(host, parent)
    {
        setDecimals(2);
        setStep(0.25);
    }
    void update() override
    {
        setEnabled(canChange());
        show(read());
    }

protected:
    virtual bool canChange() const = 0;
    virtual double read() const = 0;
};
