/*
 * Shows the outline as one text and takes its input, while fitting goes back to the texts on the
 * slides. For drawing, the visual hands out a proxy over the outline's stream; for hit tests it
 * splits that stream into its units. The control keeps a pointer to its pane, through which the
 * visual finds its parent and selection changes reach the pane.
 */
#include "vyn/model/outline/outline_visual.h"

#include "core/layer/layer_control.h"
#include "core/layer/visuals_for_now.h"
#include "core/text/math_face.h"
#include "core/text/text_selection.h"
#include "vyn/model/outline/outline_commands.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/model/textedit/typing_rules.h"
#include "vyn/model/textview/seen_text_view_hit.h"

// -------------------------------------------------------------------------------------------------------------- visual

VynOutlineTextFrame *VynOutlineVisual::outlineFrame() const
{
    return static_cast<VynOutlineTextFrame *>(getTextFrame());
}

AbstractVisual *VynOutlineVisual::getSupVisual() const
{
    AbstractLayerControl *own = getLayerControl();
    AbstractLayerControl *pane = own ? own->getSupLayerControl() : nullptr;
    return pane ? pane->getVisual() : nullptr;
}

ITextStream *VynOutlineVisual::getITextStreamForRender() const
{
    // The proxy is a member that is pointed at the current stream on each call, so the result
    // lives no longer than this visual.
    m_text.setText(getTextStream());
    return &m_text;
}

void fitSlideText(drawing::AbstractTextFrame *frame)
{
    // Keep this a named local: it must still be alive while textVisual() is asked and fitted, and
    // a temporary would be gone by then.
    const VisualsForNow measured(frame);
    if (drawing::AbstractTextframeVisual *visual = frame->textVisual())
        visual->autoFit(0);
}

// The outline itself is not scaled; only the slide texts that the selection touches are fitted.
// Without a selection nothing happens.
void VynOutlineVisual::autoFit(int)
{
    drawing::TextSelection *selection = getRenderTextSelection();
    if (!selection)
        return;
    for (const TxPart &part : outlineFrame()->outline()->partsOf(selection->range()))
        fitSlideText(part.text->GetTextFrame());
}

ZavHitTest VynOutlineVisual::hitTestSelf(const QPointF &point, bool)
{
    return rect().contains(point) ? frameHit() : ZavHitTest();
}

namespace {

class KVynOutlineTextViewHit : public SeenTextViewHit {
    std::vector<Part> parts(ITextStream *) override
    {
        std::vector<Part> all;
        // units() syncs first, so the parts match the slides as they are now. A unit that nobody
        // has written in has a null text and gets the id 0, which is therefore not unique.
        for (const KVynObjUnit &unit : static_cast<KVynOutlineTextStream *>(m_render->getTextFrame()->textstream())->units())
            all.push_back({ quintptr(unit.text), unit.revision, unit.slide, unit.isTitle, unit.letters, unit.length, unit.firstPara, unit.firstField });
        return all;
    }
};

}

KTextViewHitBase *VynOutlineVisual::createTextViewHit(const QRect &region, int flags)
{
    auto *hit = zbase::KComObject<KVynOutlineTextViewHit>::create();
    unsigned wrap = unsigned(flags);
    hit->Init(this);
    hit->SetTextRegion(region, &wrap, nullptr);
    return hit;
}

HRESULT VynOutlineVisual::createTextFilterHelper(IKTextHost *host, IKTextEdit **out)
{
    // A registered outline editor comes first; without one the editor for slide texts is used.
    const auto make = VynTextFrameControl::parts().outlineEditor;
    return make ? make(this, host, out) : createSlideTextEditor<KVynTxFilterHelper>(this, host, out);
}

// --------------------------------------------------------------------------------------------------------------- input

namespace {

class OutlineTextEditFilter : public VynTextEditFilter {
public:
    /// There is nothing else in the pane that Escape could lead to.
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override
    {
        return key == KeyEscape ? HRESULT(NotHandled) : VynTextEditFilter::OnKeyboard(event, key, shift);
    }
    /// A click in the margin leaves the caret where it is.
    void OnFocusLeave() override { }
    QString contextMenu() const override
    {
        const IKOMathTextFace *math = control()->textFrame()->mathFace();
        return math && math->IsEditingMath() ? QStringLiteral("Equation Popup Menu") : QStringLiteral("Outline Popup Menu");
    }
};

}

// The pane is not owned and is used without a check: it must not be null and must outlive this
// control.
VynOutlineTextFrameControl::VynOutlineTextFrameControl(VynOutlineTextFrame *frame, AbstractLayerControl *pane)
    : VynTextFrameControl(frame, pane->getContext())
    , m_pane(pane)
{
}

void VynOutlineTextFrameControl::onSelectionChange(AbstractModel *model)
{
    VynTextFrameControl::onSelectionChange(model);
    m_pane->onSelectionChange(model);
}

void VynOutlineTextFrameControl::registerTextCmds()
{
    // A second call must not replace the commands, since that would destroy the set already
    // registered here.
    if (m_textCmds)
        return;
    m_textCmds = std::make_unique<KVynOutLineDgTxCmds>();
    m_textCmds->RegisterTo(this);
}

VynTextEditFilter *VynOutlineTextFrameControl::createEditFilter() const
{
    return zbase::KComObject<OutlineTextEditFilter>::create();
}
