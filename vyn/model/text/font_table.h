#pragma once
// Which fonts a presentation's texts are drawn with.
#include "core/base/ptr.h"
#include "core/text/font_table.h"

/// Fonts that came with the document's file.
struct IKEmbFontsOp : IUnknown {
    virtual bool isEmbeddedFamily(const WCHAR *name) = 0;
    /// The name under which the system knows the font. style: 1 bold, 2 italic.
    virtual QString familyForStyle(const WCHAR *name, int style) = 0;
};
Z_IID(IKEmbFontsOp, "44D72A89-79F6-4D2E-A223-23365E177853")

/// Knows the fonts that the document brings along, and those that the user puts in the place of missing ones.
class KVynFontTable : public KFontTable {
public:
    HRESULT GetAtForStyle(int index, int style, TxFontFamilyName *out) override;
    bool isEmbeddedFont(const WCHAR *name) override;

protected:
    int findAlternateFont(TxFontFamilyNameEx *entry) override;

private:
    /// Empty when the system can't draw it.
    QString resolveFontFamily(const WCHAR *name, int style);
    zbase::tv_stdptr<IKEmbFontsOp> embeddedFonts() const;
};

HRESULT createFontTable(IKFontTable **out);
