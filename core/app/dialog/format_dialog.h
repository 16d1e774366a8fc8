#pragma once
// The formatting pane's groups as dialogs. Changes show at once; Cancel takes them back.
#include "core/app/dialog/dialog_wrapper.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/taskpane/format_pane.h"

/// Lets the program add a page, such as the place on the slide.
class KxFormatShapeApiWrapperBase : public KDialogWrapperBase {
    Q_OBJECT
public:
    /// With a title; null when there is none. The dialog owns it.
    virtual KxCustomWidget *createPositionPage(QWidget *parent, QString *title) { return nullptr; }
};

/// The object answers IKShapeRange; without one the selected shapes are meant.
class KxFormatShapeDlg : public KxShellDialog, private IFormatFactory {
    Q_OBJECT
public:
    explicit KxFormatShapeDlg(QWidget *parent = nullptr);
    ~KxFormatShapeDlg() override;
    int dialogType() const override { return 0; }
    HRESULT dialogUpdate() override;
    void done(int result) override;

private:
    class Pane;
    void addGroups(KxFormattingTp *pane, KxFormatProperty *property) override;
    Pane *m_pane;
    KxCustomWidget *m_position = nullptr;
    bool m_open = false;
};

class KxFillEffectsWrapperBase : public KDialogWrapperBase {
    Q_OBJECT
public:
    virtual bool hasExtraColors() { return false; }
    virtual int extraColorCount() { return 0; }
    virtual QColor extraColor(int index) { return {}; }
    virtual void addExtraColorRgb(int32_t rgb) { }
    virtual void getSchemeColorList(QVector<QColor> &colors) { }
    virtual unsigned coreIndexToShellIndex(unsigned index) { return index; }
    virtual unsigned shellIndexToCoreIndex(unsigned index) { return index; }
};

/// The fill alone: gradients, pictures, patterns.
class KxFillEffectsDlg : public KxShellDialog, private IFormatFactory {
    Q_OBJECT
public:
    explicit KxFillEffectsDlg(QWidget *parent = nullptr);
    ~KxFillEffectsDlg() override;
    int dialogType() const override { return 0; }
    HRESULT dialogUpdate() override;
    void done(int result) override;

private:
    class Pane;
    void addGroups(KxFormattingTp *pane, KxFormatProperty *property) override;
    Pane *m_pane;
    bool m_open = false;
};

class QLineEdit;
class QPlainTextEdit;
class QFontComboBox;
class QToolButton;

/// The text of decorative letters with its font.
class KxEditWordArtTextDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxEditWordArtTextDlg(QWidget *parent = nullptr);
    int dialogType() const override { return 0; }
    HRESULT dialogUpdate() override { return getTextInfo(); }
    void accept() override;

protected:
    /// Reads the text and font of the edited object.
    virtual HRESULT getTextInfo();
    /// The object is decorative text already.
    bool hasTextEffectFormat() const { return m_exists; }
    void setArtText(const WCHAR *text);

private:
    QPlainTextEdit *m_text;
    QFontComboBox *m_font;
    class KComboBox *m_size;
    QToolButton *m_bold, *m_italic;
    bool m_exists = false;
};
