/*
 * Finds the family that a font name is drawn with: an installed one first, else one that the
 * document brings along. For missing fonts it follows the user's choices in the registry. The
 * functions at the end reach a presentation's table and compare the names in two of them.
 */
#include "vyn/model/text/font_table.h"

#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/runtime/settings.h"
#include "core/text/fonts.h"
#include "vyn/model/document/presentation_operations.h"

#include <QSet>

bool KVynFontTable::isEmbeddedFont(const WCHAR *name)
{
    return !broughtFamily(toQString(name), 0).isEmpty();
}

QString KVynFontTable::resolveFontFamily(const WCHAR *name, int style)
{
    _LoadPrivateFont(name);
    const QString installed = TxFonts::installedFamily(toQString(name));
    return installed.isEmpty() ? broughtFamily(toQString(name), style) : installed;
}

HRESULT KVynFontTable::GetAtForStyle(int index, int style, TxFontFamilyName *out)
{
    const HRESULT hr = GetAt(index, out);
    // A font that the document doesn't bring keeps the name that GetAt gave it.
    if (FAILED(hr) || !isEmbeddedFont(out->faceName))
        return hr;
    const QString family = resolveFontFamily(out->faceName, style);
    if (!family.isEmpty())
        out->setName(family);
    return S_OK;
}

int KVynFontTable::findAlternateFont(TxFontFamilyNameEx *entry)
{
    if (!entry)
        return 0;
    // One choice may lead to another, and all of them in a circle.
    QSet<QString> tried;
    // The first choice that can be drawn wins. With A to B and B back to A, neither drawable, the
    // third round finds A in tried and the answer is 0.
    for (QString name = entry->name(); !tried.contains(name);) {
        tried.insert(name);
        BSTR mapped = nullptr;
        _zav_RegQueryValue(RootUserAbsolute, u"Software\\talvane\\Office\\6.0\\vyn\\Font Mapping", wstr(name), &mapped);
        const QString next = toQString(mapped);
        SysFreeString(mapped);
        if (next.isEmpty())
            return 0;
        if (!resolveFontFamily(wstr(next), 0).isEmpty()) {
            entry->alternate = indexOf(next);
            return 1;
        }
        name = next;
    }
    return 0;
}

HRESULT createFontTable(IKFontTable **out)
{
    if (!out)
        return E_POINTER;
    *out = zbase::KComObject<KVynFontTable>::create();
    return S_OK;
}

zbase::tv_stdptr<IKFontTable> fontTableOf(IPresentation *presentation)
{
    zbase::tv_stdptr<IKFontTable> fonts;
    presentation->getFontTable(fonts.put());
    return fonts;
}

std::shared_ptr<const TxEmbeddedFonts::OfDocument> fontsBroughtTo(IPresentation *presentation)
{
    return KFontTable::broughtTo(fontTableOf(presentation).get());
}

bool areFontsNamedAlike(IPresentation *from, IPresentation *to)
{
    const TxEmbeddedFonts::Use brought(fontsBroughtTo(from));
    const auto theirs = fontTableOf(from), own = fontTableOf(to);
    const auto *table = dynamic_cast<KFontTable *>(own.get());
    TxFontFamilyName font;
    // Ends at the first index that GetAt refuses. If the target's table is no KFontTable, nothing
    // is compared and the answer is true.
    for (int i = 0; table && SUCCEEDED(theirs->GetAt(i, &font)); ++i) {
        if (table->nameHere(font.name()) != font.name())
            return false;
    }
    return true;
}
