#include "vyn/automation/presentation/fonts.h"

#include "core/base/strings.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/text/font_replacement.h"

HRESULT KVFonts::Replace(BSTR oldName, BSTR newName)
{
    return change(
        { "Fonts", "Replace" },
        [&](KPresentation *own) {
            const HRESULT hr = replaceFont(own, bstrToQString(oldName), bstrToQString(newName));
            return hr == S_FALSE ? E_INVALIDARG : hr;
        },
        oldName, newName);
}
