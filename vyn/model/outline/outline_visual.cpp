#include "vyn/model/outline/outline_visual.h"

#include "core/layer/layer_control.h"
#include "core/text/math_face.h"
#include "core/text/text_selection.h"
#include "vyn/model/outline/outline_commands.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/model/textedit/typing_rules.h"

#include <QGuiApplication>
#include <QPalette>

HRESULT KVynOutlineTextViewHit::_Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache)
{
    auto *outline = static_cast<KVynOutlineTextStream *>(m_render->getTextFrame()->textstream());
    const std::vector<KVynObjUnit> &units = outline->units();
    const TxLayout layout = layoutFor(rect ? *rect : m_region);
    const QRgb color = QGuiApplication::palette().color(QPalette::WindowText).rgba();
    if (layout.width != m_width || color != m_color)
        m_known.clear(); // equations are broken by the width
    m_width = layout.width;
    m_color = color;

    TxSourceReader reader(stream, layout.theme, 1, TxUpright::None);
    reader.setMath(layout.math, layout.width);
    // After a change those before it keep their place from the start, those behind it from the end.
    const int shift = int(m_known.size()) - int(units.size());
    std::vector<Known> now;
    std::vector<TxParaSource> all;
    now.reserve(units.size());
    for (size_t i = 0; i < units.size(); ++i) {
        const KVynObjUnit &unit = units[i];
        Known known { unit.text, unit.revision, unit.slide, unit.isTitle, {} };
        for (const int at : { int(i), int(i) + shift }) {
            Known *old = at >= 0 && at < int(m_known.size()) ? &m_known[size_t(at)] : nullptr;
            if (known.paragraphs.empty() && old && old->text == known.text && old->revision == known.revision
                && old->slide == known.slide && old->isTitle == known.isTitle)
                known.paragraphs = std::move(old->paragraphs);
        }
        if (known.paragraphs.empty()) {
            reader.goTo(unit.firstPara, unit.firstField);
            const int end = i + 1 < units.size() ? units[i + 1].firstPara : outline->GetParaCount();
            for (int para = unit.firstPara; para < end; ++para) {
                known.paragraphs.emplace_back();
                reader.next(known.paragraphs.back());
            }
        }
        all.insert(all.end(), known.paragraphs.begin(), known.paragraphs.end());
        now.push_back(std::move(known));
    }
    m_known = std::move(now);
    if (units.empty()) {
        all.emplace_back();
        reader.next(all.back());
    }
    *cache = layout.layOutParagraphs(std::move(all), cache->get());
    return S_OK;
}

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
    m_text.setText(getTextStream());
    return &m_text;
}

void fitSlideText(const drawing::AbstractTextFrame *frame)
{
    const auto &visuals = frame->visuals();
    auto *visual = visuals.empty() ? nullptr : dynamic_cast<drawing::AbstractTextframeVisual *>(visuals.front().visual);
    if (visual)
        visual->autoFit(0);
}

void VynOutlineVisual::autoFit(int)
{
    drawing::TextSelection *selection = getRenderTextSelection();
    if (!selection)
        return;
    for (const TxPart &part : outlineFrame()->outline()->partsOf(selection->range()))
        fitSlideText(part.text->GetTextFrame());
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
    /// The pane follows the caret.
    void scrollToShow(const QRect &) override { }
    QString contextMenu() const override
    {
        const IKOMathTextFace *math = control()->textFrame()->mathFace();
        return math && math->IsEditingMath() ? QStringLiteral("Equation Popup Menu") : QStringLiteral("Outline Popup Menu");
    }
};

}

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
    if (m_textCmds)
        return;
    m_textCmds = std::make_unique<KVynOutLineDgTxCmds>();
    m_textCmds->RegisterTo(this);
}

VynTextEditFilter *VynOutlineTextFrameControl::createEditFilter() const
{
    return zbase::KComObject<OutlineTextEditFilter>::create();
}
