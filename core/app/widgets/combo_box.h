#pragma once
#include "core/text/fonts.h"

#include <QComboBox>
#include <QFontComboBox>
#include <QPointer>
#include <QStyledItemDelegate>

class KLiteComboBox : public QComboBox {
    Q_OBJECT
public:
    explicit KLiteComboBox(QWidget *parent = nullptr);
    /// Takes the colours of a class of the theme.
    void applyThemeClass(const QString &className, bool = false) { m_theme = className; }
    bool isPopuping() const { return m_open; }
    void showPopup() override;
    void hidePopup() override;

Q_SIGNALS:
    void popupShown();
    void popupHidden();

private:
    QString m_theme;
    bool m_open = false;
};

/// For lists whose entries do something at once: keys that would take another one while the list is shut open it first.
void browseBeforeChoosing(QComboBox *box);

class KComboBox : public KLiteComboBox {
    Q_OBJECT
public:
    using KLiteComboBox::KLiteComboBox;
    void setFixedWidth2(int width) { setFixedWidth(width); }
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

/// Takes any name: the font may be there where the slides are shown. Its currentFont knows installed families only.
class KFontComboBoxEx : public QFontComboBox {
    Q_OBJECT
public:
    explicit KFontComboBoxEx(QWidget *parent = nullptr);
    void selectFont(const QString &family)
    {
        setCurrentFont(QFont(family));
        setEditText(family);
    }
    QString family() const
    {
        const QString typed = currentText().trimmed();
        return TxFonts::withoutVendor(typed.isEmpty() ? currentFont().family() : typed);
    }

private:
    void nameFonts();
};

class KComboBoxDelegate : public QStyledItemDelegate {
    Q_OBJECT
public:
    using QStyledItemDelegate::QStyledItemDelegate;
};
