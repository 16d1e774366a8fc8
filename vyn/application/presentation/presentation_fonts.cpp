#include "vyn/application/presentation/presentation_fonts.h"

#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/font_replacement.h"
#include "vyn/model/text/used_fonts.h"

QStringList documentFonts(KVPresentation *presentation)
{
    return presentation->model() ? usedFonts(presentation->model()) : QStringList();
}

HRESULT replaceDocumentFont(KVPresentation *presentation, const QString &name, const QString &replacement)
{
    static const NamedText kStep { "vyn_vyncore", "Replace Fonts", "VY_REPLACEFONTS" };
    if (!presentation->model())
        return E_FAIL;
    KTransToolGuard step(presentation->GetTextTransactionTool(), kStep);
    const HRESULT hr = replaceFont(presentation->model(), name, replacement);
    step.done = hr == S_OK;
    return hr;
}

void refreshTexts(KVPresentation *presentation)
{
    if (!presentation->model())
        return;
    const auto refresh = [](ISlideBase *page) {
        if (page)
            page->getSlideLayer()->onThemeChanged();
    };
    for (int i = 0; IMaster *master = presentation->model()->designs()->masterItem(i); ++i)
        refresh(master);
    refresh(presentation->model()->notesMaster());
    refresh(presentation->model()->handoutMaster());
}
