#pragma once
// Buttons that mirror a command: on the ribbon, tool bars, panes and the status bar.
#include "core/app/style/style.h"

#include <QAbstractButton>
#include <QPointer>

class KCommand;

/// How an item of a ribbon group is shown. Groups choose smaller forms while the window is narrow.
enum class KItemForm { Large, Medium, Small };

/// Offered by widgets that can take less room on the ribbon.
class KRibbonItem {
public:
    virtual ~KRibbonItem() = default;
    virtual void setItemForm(KItemForm form) = 0;
    /// Size in a form, without changing to it.
    virtual QSize itemSize(KItemForm form) const = 0;
};

class KToolButton : public QAbstractButton, public KRibbonItem {
    Q_OBJECT
public:
    /// Further bits are kept for classes that know them.
    enum ButtonStyle { ShowIcon = 1, ShowText = 2, ShowArrow = 4, TextUnderIcon = 8 };

    explicit KToolButton(QWidget *parent = nullptr);
    ~KToolButton() override;

    KCommand *command() const;
    virtual void setDefaultCommand(KCommand *command);
    /// Takes text, icon and state from the command.
    virtual void syncCommand();

    int buttonStyle() const { return m_style; }
    void setButtonStyle(int style);
    /// What the command learns about the place it was triggered from.
    void setEntrance(const QString &entrance) { m_entrance = entrance; }
    /// A colour shown below the icon.
    void setBarColor(const QColor &color);

    void setItemForm(KItemForm form) override;
    QSize itemSize(KItemForm form) const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

Q_SIGNALS:
    void LButtonPressed();

protected:
    virtual void initStyleOption(KStyleOptionToolButton *option) const;
    virtual QMargins initCustomMargins() const { return QMargins(); }
    /// A click with the left button, or its key.
    virtual void handleLeftClick();
    /// True while holding the button down repeats the command.
    virtual bool checkMouseRepeat() const { return false; }

    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void changeEvent(QEvent *event) override;
    void runCommand();

private:
    void initForm(KStyleOptionToolButton *option, int style, const QSize &iconSize) const;

    QPointer<KCommand> m_command;
    QString m_entrance;
    QColor m_bar;
    int m_style = ShowIcon;
    bool m_ownIconSize = false;
    bool m_isSecondClick = false;
};

/// Opens the drop-down of its command; as a split button its face runs something.
class KMenuButton : public KToolButton {
    Q_OBJECT
public:
    explicit KMenuButton(QWidget *parent = nullptr);

    void setDefaultCommand(KCommand *command) override;
    void syncCommand() override;
    bool isTriggerAble() const { return m_triggerable; }
    void setTriggerAble(bool on);

public Q_SLOTS:
    virtual void popupChildWidget();

protected:
    void initStyleOption(KStyleOptionToolButton *option) const override;
    void handleLeftClick() override;
    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QRect arrowPart() const;

    bool m_triggerable = false;
    bool m_open = false;
    bool m_overArrow = false;
};
