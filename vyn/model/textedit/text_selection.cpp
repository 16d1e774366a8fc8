/*
 * Sends each reading or change of a font either the way of ordinary text or straight to the range,
 * as the place of the text demands.
 */
#include "vyn/model/textedit/text_selection.h"

#include "vyn/model/slides/slide_base.h"
#include "vyn/model/text/placeholder_text_frame.h"

bool VynTextSelection::useTypingFont()
{
    AbstractModel *model = getLayer() ? getLayer()->getModel() : nullptr;
    const auto *frame = dynamic_cast<VynPlaceholderTextFrame *>(model);
    ISlideBase *slide = frame && frame->isPlaceHolder() ? frame->getSlideBase() : nullptr;
    // False only for placeholders on masters: a title there always, a header or footer just when
    // all of it is selected.
    return !slide || !slide->isMasterKind() || (isHeaderFooterType(frame->placeholderType()) && !IsAllRange());
}

HRESULT VynTextSelection::GetTextFont(IKTextFont **out, int flag)
{
    return useTypingFont() ? TextSelection::GetTextFont(out, flag) : KTextRangeBase::GetTextFont(out, flag);
}

HRESULT VynTextSelection::SetTextFont(IKTextFont *font, int a, int b, int c)
{
    if (!font)
        return E_INVALIDARG;
    const HRESULT hr = useTypingFont() ? TextSelection::SetTextFont(font, a, b, c) : KTextRangeBase::SetTextFont(font, a, b, c);
    // Callers that compare with S_OK see S_FALSE as success, too.
    return hr == S_FALSE ? S_OK : hr;
}
