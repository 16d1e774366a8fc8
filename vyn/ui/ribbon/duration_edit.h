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
};

class KDurationPanel : public KFormatSpinboxPanel {
    Q_OBJECT
public:
    KDurationPanel(KCommand *command, QWidget *parent);

protected:
    KDoubleSpinBoxBase *createSpinBox() override { return new KDurationEdit(this); }
};
