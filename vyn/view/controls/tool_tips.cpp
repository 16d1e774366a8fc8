// What a pane says of the thing under a resting pointer.
#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane.h"

namespace {

const NamedText kPlay { "Play Animation" };
const NamedText kSound { "Select Audio On This Slide" };

/// The signs in empty placeholders, by what a hit tells of them.
const struct {
    // Compared with the code of a text hit; a code that is not in the table gives no hint.
    uint32_t code;
    NamedText text;
} kSigns[] = {
    { 13, "Insert Chart" },
    { 14, "Insert Table" },
    { 15, "Insert Picture" },
    { 16, "Insert Media" },
    { 17, "Insert Smartart Graphic" },
    { 18, "Insert Text" },
    { 19, "Gallery Library" },
};

QString textOf(IVynHitTestInfo *info, const PaneHit &hit)
{
    // Stays null where the part has no text or the call sets none. SysFreeString accepts null, so
    // these cases need no path of their own.
    BSTR text = nullptr;
    switch (hit.part) {
    case PaneHit::AnimationMark: return kPlay.text();
    case PaneHit::SoundMark: return kSound.text();
    // Targets count from 1, the tool tip index from 0: target 3 asks for index 2.
    case PaneHit::OnSlide: info->GetToolTipText(hit.target - 1, &text); break;
    case PaneHit::SectionHeader:
    case PaneHit::SectionArrow:
        info->GetSectionToolTip(hit.section, hit.part == PaneHit::SectionArrow, &text);
        break;
    }
    // The text is converted before the BSTR is released, which is this function's job once a call
    // has filled it.
    const QString answer = bstrToQString(text);
    SysFreeString(text);
    return answer;
}

}

bool VynAbstractDocumentControl::findPaneHit(const QPointF &point, PaneHit *out)
{
    // True only if a slide was hit and its object delivered a record; out is not written when the
    // hit is of another kind or has no object.
    ZavHitTest hit;
    hitTest(point.x(), point.y(), 0, &hit);
    return hit.kind == HitSlide && hit.object && SUCCEEDED(static_cast<IVynHitTestInfo *>(hit.object)->GetHitRecord(out));
}

HRESULT VynAbstractDocumentControl::queryHint(const QPointF &point, QString *text)
{
    // The text is written only when something is found, and the result depends solely on whether
    // it is empty at the end. Callers should therefore pass an empty string, or an old hint would
    // count as a new one.
    ZavHitTest hit;
    hitTest(point.x(), point.y(), 0, &hit);
    if (hit.kind == HitSlide && hit.object) {
        auto *info = static_cast<IVynHitTestInfo *>(hit.object);
        PaneHit place;
        if (SUCCEEDED(info->GetHitRecord(&place)))
            *text = textOf(info, place);
    } else if (hit.kind == HitText) {
        for (const auto &sign : kSigns) {
            if (hit.code == sign.code)
                *text = sign.text.text();
        }
    }
    return text->isEmpty() ? HRESULT(NotHandled) : S_OK;
}
