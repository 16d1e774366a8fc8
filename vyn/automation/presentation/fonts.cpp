/*
 * Lists the fonts in use and replaces one by another throughout the presentation. The list is
 * worked out anew from the document for each call, so a count or a place may no longer hold after
 * the texts change.
 */
#include "vyn/automation/presentation/fonts.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/text/font_replacement.h"
#include "vyn/model/text/used_fonts.h"

namespace {

// Keeps the name alone, so it goes on telling the same name after the font has been replaced.
class UsedFont : public KPresentationChild<KCoreObject<vynoldapi::UsedFont>> {
    Z_MAP_BEGIN(UsedFont)
    Z_ITEM(vynoldapi::UsedFont)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit UsedFont(QString name)
        : m_name(std::move(name))
    {
    }
    HRESULT get_Name(BSTR *result) override { return result ? (*result = bstrFrom(m_name), S_OK) : E_INVALIDARG; }

private:
    const QString m_name;
};

}

HRESULT KVFonts::get_Count(int32_t *result)
{
    return result && document() ? (*result = usedFonts(document()).size(), S_OK) : E_FAIL;
}

HRESULT KVFonts::Item(VARIANT index, vynoldapi::UsedFont **result)
{
    if (!result || !document())
        return result ? E_FAIL : E_INVALIDARG;
    const QStringList names = usedFonts(document());
    const VariantArg wanted(index);
    // A name must match exactly, including case. One that isn't in the list gives -1, which the
    // range check below turns into a bad index, like a number outside the list.
    const int place = wanted.isText() ? names.indexOf(bstrToQString(wanted.toBstr())) : listPlace(wanted.toLong());
    if (place < 0 || place >= names.size())
        return DISP_E_BADINDEX;
    auto *item = zbase::KComObject<UsedFont>::create(names[place]);
    item->init(presentation());
    *result = item;
    return S_OK;
}

HRESULT KVFonts::Replace(BSTR oldName, BSTR newName)
{
    return change(
        { "Fonts", "Replace" },
        // Scripts replace a font in many files, of which some lack it.
        [&](KPresentation *own) { return replaceFonts(own, { { { bstrToQString(oldName), bstrToQString(newName) } } }); },
        oldName, newName);
}
