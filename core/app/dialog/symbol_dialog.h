#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/app/widgets/grid.h"

class QFontComboBox;
class QLabel;

/// Where symbols go: the selection of a text.
struct ISymbolSelection : IUnknown {
    /// The first selected character with its font; all empty without one. The font is a new text for the caller.
    virtual HRESULT getCurrent(BSTR *font, int *character, int *flag) = 0;
    virtual HRESULT insert(const WCHAR *font, int character, int unicode) = 0;
    virtual HRESULT setSelection(IUnknown *selection) = 0;
};
Z_IID(ISymbolSelection, "A7889131-4D7E-47E1-A934-3D69BC147271")

struct KSymbol {
    QString font; ///< empty: that of the text
    uint character = 0;
    QString text() const { return QString::fromUcs4(&character, 1); }
};
/// Those that were inserted last, the newest first.
QVector<KSymbol> recentSymbols();
void rememberSymbol(const KSymbol &symbol);

/// The characters that a font has, as a table.
class KSymbolGrid : public KGridCtrlEx {
    Q_OBJECT
public:
    explicit KSymbolGrid(QWidget *parent = nullptr);
    /// Characters of the block that the font has; block -1: all.
    void setFontAndBlock(const QString &family, int block);
    uint character(int cell) const { return m_characters.value(cell); }
    int cellOf(uint character) const { return m_characters.indexOf(character); }
    QString cellName(int cell) const override;
    static QString blockName(int block);

protected:
    void paintCellContent(QPainter *painter, const QRect &rect, int cell) override;

private:
    QVector<uint> m_characters;
    QString m_family;
};

/// Stays open, so that several symbols can be put into the text.
class KxSymbolDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 0x5003;
    explicit KxSymbolDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    void dialogObjParamChanged() override;

private:
    void refill();
    void showCurrent();
    void insert();
    uint current() const;

    QFontComboBox *m_font;
    bool m_isFontMeant = false; ///< else the symbol comes in that of the text
    class KComboBox *m_block;
    KSymbolGrid *m_grid;
    QLabel *m_preview, *m_name;
    class QPushButton *m_insert;
    QVector<class QToolButton *> m_recent;
    void showRecent();
};
