#pragma once
// Which fonts a presentation's texts are drawn with.
#include "core/base/ptr.h"
#include "core/text/font_table.h"

struct IPresentation;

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
};

HRESULT createFontTable(IKFontTable **out);

zbase::tv_stdptr<IKFontTable> fontTableOf(IPresentation *presentation);
/// What it has for its texts besides installed fonts, for TxEmbeddedFonts::Use while they go to another one.
std::shared_ptr<const TxEmbeddedFonts::OfDocument> fontsBroughtTo(IPresentation *presentation);
/// No name of a font means another one there.
bool areFontsNamedAlike(IPresentation *from, IPresentation *to);
