// The fonts of a whole presentation.
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/font_replacement.h"
#include "vyn/model/text/used_fonts.h"

QStringList KVPresentation::documentFonts()
{
    return model() ? usedFonts(model()) : QStringList();
}

HRESULT KVPresentation::ReplaceDocumentFont(const QString &name, const QString &replacement)
{
    static const NamedText kStep { "vyn_vyncore", "Replace Fonts", "VY_REPLACEFONTS" };
    if (!model())
        return E_FAIL;
    KTransToolGuard step(GetTextTransactionTool(), kStep);
    const HRESULT hr = replaceFont(model(), name, replacement);
    step.done = hr == S_OK;
    return hr;
}

void KVPresentation::RefreshMasterLayers()
{
    if (!model())
        return;
    const auto refresh = [](ISlideBase *page) {
        if (page)
            page->getSlideLayer()->onThemeChanged();
    };
    for (int i = 0; IMaster *master = model()->designs()->masterItem(i); ++i)
        refresh(master);
    refresh(model()->notesMaster());
    refresh(model()->handoutMaster());
}
