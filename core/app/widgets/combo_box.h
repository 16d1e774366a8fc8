#pragma once
#include <QComboBox>
#include <QFontComboBox>
#include <QPointer>
#include <QStyledItemDelegate>

class KPopupWidget;

class KLiteComboBox : public QComboBox {
    Q_OBJECT
public:
    explicit KLiteComboBox(QWidget *parent = nullptr);
    /// Takes the colours of a class of the theme.
    void applyThemeClass(const QString &className, bool = false) { m_theme = className; }
    QString themeClass() const { return m_theme; }
    void setCustomDraw(bool on) { m_customDraw = on; }
    void setPopupAlignment(Qt::Alignment alignment) { m_alignment = alignment; }
    bool isPopuping() const { return m_open; }
    void showPopup() override;
    void hidePopup() override;

Q_SIGNALS:
    void popupShown();
    void popupHidden();

private:
    QString m_theme;
    Qt::Alignment m_alignment;
    bool m_customDraw = false, m_open = false;
};

class KComboBox : public KLiteComboBox {
    Q_OBJECT
public:
    using KLiteComboBox::KLiteComboBox;
    void setFixedWidth2(int width) { setFixedWidth(width); }
    void resetThemeProperties() { update(); }
};

class KComboBoxEx : public KComboBox {
    Q_OBJECT
public:
    using KComboBox::KComboBox;
};
class KTaskPaneComboBox : public KComboBoxEx {
    Q_OBJECT
public:
    using KComboBoxEx::KComboBoxEx;
};
class KFormatComboBox : public KComboBoxEx {
    Q_OBJECT
public:
    using KComboBoxEx::KComboBoxEx;
};

/// Opens a widget instead of a list.
class KPopupComboBox : public KComboBoxEx {
    Q_OBJECT
public:
    using KComboBoxEx::KComboBoxEx;
    /// Owned by the box.
    void setPopupContent(QWidget *content) { m_content = content; }
    void showPopup() override;
    void hidePopup() override;

private:
    QPointer<QWidget> m_content;
    QPointer<KPopupWidget> m_popup;
};

class KFontComboBoxEx : public QFontComboBox {
    Q_OBJECT
public:
    using QFontComboBox::QFontComboBox;
    void selectFont(const QString &family) { setCurrentFont(QFont(family)); }
};

class KComboBoxDelegate : public QStyledItemDelegate {
    Q_OBJECT
public:
    using QStyledItemDelegate::QStyledItemDelegate;
};
