/*
 * Declares the common frame of the dialogs for theme colours and theme fonts: the base class owns
 * the name and the saving, and calls three hooks that the subclasses fill in.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/design/theme_commands.h"

class KColorCombobox;
class KFontComboBoxEx;
class QLineEdit;

/// Colours or fonts with a name, kept for later. userData: ThemeSet, which holds the choice afterwards.
class KThemeSetDialog : public KxShellDialog {
    Q_OBJECT
public:
    explicit KThemeSetDialog(QWidget *parent, const QString &title);
    HRESULT dialogUpdate() override;
    void accept() override;

protected:
    // Called by dialogUpdate() before the first show(), which needs the widgets made here.
    virtual QWidget *makeFields() = 0;
    // Fills the fields. It hides QWidget::show() for callers that use this class.
    virtual void show(const ThemeSet &set) = 0;
    // Gets a set that already has the new name.
    virtual void read(ThemeSet &set) const = 0;
    // Valid only once dialogUpdate() has found user data.
    ThemeSet &set() const { return *static_cast<ThemeSet *>(userData()); }

private:
    QLineEdit *m_name;
};

class KxEditColorSchemeDlg : public KThemeSetDialog {
    Q_OBJECT
public:
    explicit KxEditColorSchemeDlg(QWidget *parent);
    int dialogType() const override { return ThemeColorsDialog; }

protected:
    QWidget *makeFields() override;
    void show(const ThemeSet &set) override;
    void read(ThemeSet &set) const override;

private:
    QVector<KColorCombobox *> m_colors; ///< by drawing::Color::SchemeColor
    QWidget *m_sample = nullptr;
};

class KxEditFontSchemeDlg : public KThemeSetDialog {
    Q_OBJECT
public:
    explicit KxEditFontSchemeDlg(QWidget *parent);
    int dialogType() const override { return ThemeFontsDialog; }

protected:
    QWidget *makeFields() override;
    void show(const ThemeSet &set) override;
    void read(ThemeSet &set) const override;

private:
    KFontComboBoxEx *m_headings = nullptr, *m_body = nullptr;
};
