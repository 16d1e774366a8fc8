/*
 * Thin subclasses of Qt's buttons, labels, fields and bars. Several add only a class name of their
 * own, which style sheets and qobject_cast can tell apart; the aliases beside them are the same
 * type and can't be told apart, nor overloaded.
 */
#pragma once
#include "core/app/ribbon/tool_button.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QStackedWidget>

class KCheckBox : public QCheckBox {
    Q_OBJECT
public:
    using QCheckBox::QCheckBox;
};
using KTaskPaneCheckBox = KCheckBox;

class KRadioButton : public QRadioButton {
    Q_OBJECT
public:
    using QRadioButton::QRadioButton;

Q_SIGNALS:
    void doubleClicked();

protected:
    // Qt treats the second press of a double click as a press, so the base class goes first and
    // the signal comes while the button is still held.
    void mouseDoubleClickEvent(QMouseEvent *event) override
    {
        QRadioButton::mouseDoubleClickEvent(event);
        Q_EMIT doubleClicked();
    }
};
using KRadioButtonCtrl = KRadioButton;

class KLiteButton : public QPushButton {
    Q_OBJECT
public:
    using QPushButton::QPushButton;
    // Takes the class and ignores it, so the look stays the same.
    void applyThemeClass(const QString &, bool = false) { }
};
using KTaskPanePushButton = KLiteButton;
using KContentPushButton = KLiteButton;
using KLeftIconPushButton = KLiteButton;

/// An icon without a frame.
class KIconButton : public KToolButton {
    Q_OBJECT
public:
    using KToolButton::KToolButton;
};
using KIconPushButton = KIconButton;
using KRbLabelToolButton = KIconButton;
using KRNCloseButton = KIconButton;
using KTaskPaneCloseButton = KIconButton;

class KLiteLabel : public QLabel {
    Q_OBJECT
public:
    using QLabel::QLabel;
};

/// Text that acts like a link.
class KxLinkLabel : public QLabel {
    Q_OBJECT
public:
    explicit KxLinkLabel(QWidget *parent = nullptr);
    // The colour depends on whether the label is enabled at the time of the call. An empty tip
    // leaves the old one.
    void initText(const QString &text, const QString &tip = QString());

Q_SIGNALS:
    // Comes from the mouse and from the keyboard alike.
    void clicked();

protected:
    void changeEvent(QEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;

private:
    // The plain text, since text() returns the markup with the colour in it.
    QString m_text;
};

using KLineEdit = QLineEdit;
class KPwdLineEdit : public QLineEdit {
    Q_OBJECT
public:
    explicit KPwdLineEdit(QWidget *parent = nullptr);
};
/// With an eye that shows what was typed.
class KPwdLineEditReveal : public KPwdLineEdit {
    Q_OBJECT
public:
    explicit KPwdLineEditReveal(QWidget *parent = nullptr);
};

/// As high as its current page, not as its highest.
class KFitStackedWidget : public QStackedWidget {
    Q_OBJECT
public:
    explicit KFitStackedWidget(QWidget *parent = nullptr);
    // Changes with the page, so it mustn't be kept across a switch.
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
};

class KLiteScrollBar : public QScrollBar {
    Q_OBJECT
public:
    using QScrollBar::QScrollBar;
};
using KScrollBarWheelFixed = KLiteScrollBar;
