#pragma once
#include "core/app/command/legacy_command.h"
#include "core/app/widgets/spin_box.h"

/// A number field of the ribbon with its name in front.
class KFormatSpinboxPanelBase : public QWidget {
    Q_OBJECT
public:
    KFormatSpinboxPanelBase(KCommand *command, QWidget *parent);
    KCommand *command() const { return m_command; }
    KDoubleSpinBoxBase *spinBox() const { return m_box; }
    void init();
    void applyThemeClass(const QString &) { }
    void setStyle(int) { }
    using QWidget::setStyle;
    /// Takes range and value from the command.
    virtual void refresh();

protected:
    virtual KDoubleSpinBoxBase *createSpinBox();
    /// False while the user types.
    virtual bool canUpdateValue() const;
    bool event(QEvent *event) override;

private:
    QPointer<KCommand> m_command;
    KDoubleSpinBoxBase *m_box = nullptr;
};
using KFormatSpinboxPanel = KFormatSpinboxPanelBase;
using KFormatTimeSpinBoxPanel = KFormatSpinboxPanelBase;

/// A number bound to a core command, in the unit that the user works with when it is a length.
class KxSpinboxCommand : public KxLegacyCommandBase_KCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
    Q_PROPERTY(double minimum READ lowerBound WRITE setLowerBound)
    Q_PROPERTY(double maximum READ upperBound WRITE setUpperBound)
    Q_PROPERTY(double step READ step WRITE setStep)
    Q_PROPERTY(int decimals READ decimals WRITE setDecimals)
    Q_PROPERTY(QString suffix READ suffix WRITE setSuffix)
    Q_PROPERTY(int lineEditWidth READ lineEditWidth WRITE setLineEditWidth)
public:
    Q_INVOKABLE KxSpinboxCommand(QObject *host, QObject *parent);

    double lowerBound() const { return m_lower; }
    void setLowerBound(double value) { m_lower = value; }
    double upperBound() const { return m_upper; }
    void setUpperBound(double value) { m_upper = value; }
    double step() const { return m_step; }
    void setStep(double step) { m_step = step; }
    int decimals() const { return m_decimals; }
    void setDecimals(int decimals) { m_decimals = decimals; }
    QString suffix() const { return m_suffix; }
    void setSuffix(const QString &suffix) { m_suffix = suffix; }
    int lineEditWidth() const { return m_width; }
    /// Of the field, in unscaled pixels.
    void setLineEditWidth(int width) { m_width = width > 0 ? width : m_width; }

    /// What the field shows; -1 for an empty one.
    double getValue() const { return m_value; }
    virtual KFormatSpinboxPanel *createSpinboxPanel(QWidget *parent);
    QWidget *createPocketWidget(QWidget *parent) override;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;
    /// The user set a value in a field, which shows it from now on.
    void edit(double value);

public Q_SLOTS:
    /// The value goes where it belongs.
    virtual void onValueChanged(double value);

protected:
    /// In all its fields; -1 empties them.
    void show(double value);
    /// Between the number of the core command and what the field shows.
    virtual double fromCore(int32_t value) const { return value; }
    virtual int32_t toCore(double value) const { return qRound(value); }

private:
    double m_lower = 0, m_upper = 100, m_step = 1, m_value = -1;
    int m_decimals = 0, m_width = 84;
    QString m_suffix;
};

/// A length; the core counts in twips.
class KxWidthSpinboxCommand : public KxSpinboxCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxWidthSpinboxCommand(QObject *host, QObject *parent);
    void zavUpdate(IActionTarget *target) override;

protected:
    /// least: in centimetres.
    KxWidthSpinboxCommand(QObject *host, QObject *parent, double least);
    double fromCore(int32_t value) const override;
    int32_t toCore(double value) const override;

private:
    /// People may choose another one at any time.
    void followUnit();
    const double m_least;
};
class KxHeightSpinboxCommand : public KxWidthSpinboxCommand {
    Q_OBJECT
public:
    using KxWidthSpinboxCommand::KxWidthSpinboxCommand;
};
/// Seconds with two decimals; the core counts in hundredths.
class KxTimeSpinBoxCommand : public KxSpinboxCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxTimeSpinBoxCommand(QObject *host, QObject *parent);

protected:
    double fromCore(int32_t value) const override { return value / 100.0; }
    int32_t toCore(double value) const override { return qRound(value * 100); }
};
