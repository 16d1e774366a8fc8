/*
 * Lists and replaces the fonts of a presentation, and has its texts laid out anew. Both ways of
 * replacing fill a FontReplaceRequest and pass it to replaceAsStep, which runs the model's
 * replaceFonts inside one transaction of the undo tool. Without a model, replacing fails, listing
 * gives an empty list and refreshing does nothing.
 */
#include "vyn/application/presentation/presentation_fonts.h"

#include "core/base/strings.h"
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

static HRESULT replaceAsStep(KVPresentation *presentation, const FontReplaceRequest &request)
{
    if (!presentation->model())
        return E_FAIL;
    KTransToolGuard step(presentation->GetTextTransactionTool(), "Replace Fonts");
    const HRESULT hr = replaceFonts(presentation->model(), request);
    // Only S_OK marks the step as done. S_FALSE, when nothing had the font, doesn't count as a
    // change.
    step.done = hr == S_OK;
    return hr;
}

HRESULT ReplaceFonts(KVPresentation *presentation, const QString &name, const QString &replacement)
{
    return replaceAsStep(presentation, { { { name, replacement } } });
}

HRESULT ReplaceFontsEx(KVPresentation *presentation, IKFontReplaceCallback *callback)
{
    if (!callback)
        return E_FAIL;
    QStringList from, to;
    callback->mapping(&from, &to);
    FontReplaceRequest request;
    // The shorter list decides: three old names with two new ones give two pairs, and the third
    // old name is ignored.
    for (int i = 0; i < qMin(from.size(), to.size()); ++i)
        request.fonts.insert(from[i], to[i]);
    request.replacementFor = [callback](const QString &name) { return toQString(callback->replacementFor(wstr(name))); };
    // The lambda owns the counter, hence mutable. It is raised before the call, so the first
    // object is number 1.
    request.step = [callback, count = uint64_t(0)]() mutable { return callback->onProgress(++count); };
    const HRESULT hr = replaceAsStep(presentation, request);
    // S_FALSE becomes S_OK here, so unlike with ReplaceFonts the caller can't tell that nothing
    // was replaced.
    return FAILED(hr) ? hr : S_OK;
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
