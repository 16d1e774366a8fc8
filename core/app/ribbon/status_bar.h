#pragma once
#include "core/app/ribbon/tool_button.h"

#include <QLabel>
#include <QSlider>

class QHBoxLayout;

/// The bar below the document: texts on the left, view and zoom controls on the right.
class KStatusBar : public QWidget {
    Q_OBJECT
public:
    explicit KStatusBar(QWidget *parent = nullptr);
    /// Lays out the widgets of the list's entries.
    void setDefaultCommand(KCommand *command);
    KCommand *command() const { return m_command; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QPointer<KCommand> m_command;
    QHBoxLayout *m_left, *m_right;
};

class KStatusBarLabel : public QLabel {
    Q_OBJECT
public:
    explicit KStatusBarLabel(QWidget *parent = nullptr);
    void setDefaultCommand(KCommand *command);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QPointer<KCommand> m_command;
};

class KStatusButton : public KToolButton {
    Q_OBJECT
public:
    explicit KStatusButton(QWidget *parent = nullptr);
};

/// With an icon alone.
class KCustomStatusButton : public KStatusButton {
    Q_OBJECT
public:
    using KStatusButton::KStatusButton;
};

class KCustomStatusMenuButton : public KMenuButton {
    Q_OBJECT
public:
    explicit KCustomStatusMenuButton(QWidget *parent = nullptr);
};

/// Zoom: out, slider, in, percentage and fit. The slider's middle is 100 %.
class KZoomSlider : public QWidget {
    Q_OBJECT
public:
    explicit KZoomSlider(QWidget *parent = nullptr, int flag = 1, int kind = 1);
    void setDefaultCommand(KCommand *command);
    void prepareTooltips(const QString &trigger, const QString &add, const QString &sub, const QString &slide);
    int value() const { return m_zoom; }
    KToolButton *fitButton() const { return m_fit; }

public Q_SLOTS:
    /// Shows a zoom without announcing it.
    void updateValue(int percent);
    void setRange(int lowest, int highest);
    virtual void onFitButtonClick();
    virtual void onZoomButtonClicked();

Q_SIGNALS:
    void valueChanged(int percent);
    void zoomButtonClicked();

private:
    int percentAt(int position) const;
    int positionOf(int percent) const;
    void step(int direction);
    void choose(int percent);

    QPointer<KCommand> m_command;
    KToolButton *m_out, *m_in, *m_percent, *m_fit;
    QSlider *m_slider;
    int m_zoom = 100, m_lowest = 10, m_highest = 400;
};
