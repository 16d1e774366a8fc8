#pragma once
#include "core/app/widgets/spin_box.h"

#include <QVector>

/// Lengths in the units that people use.
class KUnitDefine {
public:
    static constexpr char Inches[] = "in", Centimeters[] = "cm", Millimeters[] = "mm", Points[] = "pt";

    static KUnitDefine *getInstance();
    /// The value unchanged when a unit is unknown.
    double Convert(double value, const QString &from, const QString &to) const;
    /// A zrt::locale::MeasurementUnit.
    int getCurrentMeasurementUnit() const;
    QString currentUnitName() const;
    /// As people read it: "cm", or what their language says instead.
    static QString shownName(const QString &unit);
    /// The unit that somebody typed; empty when it is none.
    static QString unitOf(const QString &typed);
    /// It is some unit, or may become one.
    static bool beginsUnit(const QString &typed);
    /// "5 mm" in the wanted unit; the usual one is meant where none was typed.
    static double typedLength(const QString &text, const QLocale &locale, const QString &usual, const QString &wanted, bool *isLength);
};

/// A length with its unit. value() is in the unit of the first entry of setUnits, whatever the field shows.
class KUnitCtrl : public KLiteSpinEditor {
    Q_OBJECT
public:
    explicit KUnitCtrl(QWidget *parent = nullptr);

    /// Entries "unit, decimals, min, max, step".
    void setUnits(const QStringList &units);
    double value() const { return m_value; }
    void setValue(double value);
    QString currentUnitName() const;
    void setCurrentUnitName(const QString &unit);
    /// An empty field stands for values that differ.
    void setClearText(bool clear, bool = false);
    bool cleanText() const { return m_cleared; }
    /// True while valueChanged comes from the keyboard.
    bool isSignalFromEdit() const { return m_fromEdit; }
    void selectAllText();
    void stepBy(int steps) override;
    QSize sizeHint() const override;

Q_SIGNALS:
    void valueChanged(double value, bool byUser);
    void updateSingleStep(QString unit, QString text, double *step);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct Unit {
        QString name;
        int decimals;
        double min, max, step;
    };
    void commit();
    void show();
    QString textOf(double value) const;

    QVector<Unit> m_units;
    int m_current = 0;
    double m_value = 0;
    bool m_cleared = false, m_labelHidden = false, m_fromEdit = false;
};
