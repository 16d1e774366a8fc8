#include "vyn/interaction/painter/slide_format.h"

#include "core/base/com_object.h"
#include "core/layer/layer_control.h"
#include "core/layer/share_info.h"
#include "core/layer/view_objects.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/view/panes/pane.h"

namespace {

/// By number: the slide may go, and its document, too.
struct {
    const IPresentation *presentation = nullptr;
    int slide = 0;
} g_source;

ISlide *sourceIn(IPresentation *presentation)
{
    int count = 0;
    if (presentation && presentation == g_source.presentation)
        presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        int id = 0;
        ISlide *slide = presentation->slides()->item(i);
        if (SUCCEEDED(slide->getSlideId(&id)) && id == g_source.slide)
            return slide;
    }
    return nullptr;
}

IMaster *masterOf(const ISlideLayout *layout)
{
    return layout ? dynamic_cast<IMaster *>(const_cast<ISlideLayout *>(layout)->getFollowedSlide()) : nullptr;
}

void paint(ISlide *slide, ISlide *source)
{
    auto *from = dynamic_cast<ISlideLayout *>(source->getFollowedSlide());
    auto *own = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
    IMaster *master = masterOf(from);
    if (master && master != masterOf(own)) {
        ISlideLayout *match = own ? master->findMatchLayout(own) : nullptr;
        changeSlideLayout(slide, match ? match : from);
    }
    if (const VynBackground *background = source->getBackground(0))
        slide->getBackground(1)->copyDataFrom(*background);
    else
        slide->setFollowMasterBackground(1);
    slide->setDisplayMasterShapes(source->displayMasterShapes());
}

class SlideFormatPainter : public KMsgHandler<IKSharedMsgHandler> {
public:
    explicit SlideFormatPainter(KVynUilControl *control)
        : m_control(control)
    {
        setLayerControl(control->getLayerControl());
    }
    ~SlideFormatPainter() override { leave(); }
    void Reset() override
    {
        leave();
        setCursor(CursorArrow);
    }

    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y) override
    {
        SlideFmtPainterShareInfo *info = active();
        if (!info)
            return NotHandled;
        if (event == MouseMove) {
            setCursor(CursorPainter);
            return S_OK;
        }
        if (event != MousePress && event != MouseRightPress)
            return S_OK;
        ISlide *slide = slideAt(x, y);
        if (!slide)
            return S_OK;
        std::vector<ISlide *> slides = selectedSlides(m_control);
        if (std::find(slides.begin(), slides.end(), slide) == slides.end())
            slides = { slide };
        const HRESULT result = pasteSlideFormat(slides, m_control->host().undo);
        if (!info->continuous)
            info->clear();
        return result;
    }
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState) override
    {
        SlideFmtPainterShareInfo *info = active();
        if (!info || event != KeyDown || key != KeyEscape)
            return NotHandled;
        info->clear();
        return S_OK;
    }

private:
    SlideFmtPainterShareInfo *active()
    {
        const GlobalFilterMgr *tools = m_layerControl->getGlobalFilterMgr();
        auto *info =
            tools ? dynamic_cast<SlideFmtPainterShareInfo *>(tools->getShareInfo(ShareSlideFormatPainter)) : nullptr;
        if (!info || !info->isActive())
            return nullptr;
        if (!m_info)
            info->registerFilter(this);
        return m_info = info;
    }
    void leave()
    {
        if (SlideFmtPainterShareInfo *info = std::exchange(m_info, nullptr))
            info->unregisterFilter(this);
    }
    void setCursor(int cursor)
    {
        if (ICursor *pointer = m_layerControl->getCursor())
            pointer->setCursor(cursor);
    }
    ISlide *slideAt(int x, int y)
    {
        ZavHitTest hit;
        m_layerControl->hitTest(x, y, 0, &hit);
        PaneHit place;
        if (hit.kind != HitSlide || !hit.object
            || FAILED(static_cast<IVynHitTestInfo *>(hit.object)->GetHitRecord(&place))
            || place.part != PaneHit::OnSlide)
            return nullptr;
        return m_control->host().presentation->slides()->item(place.target - 1);
    }

    KVynUilControl *m_control;
    SlideFmtPainterShareInfo *m_info = nullptr; ///< that this is registered with
};

}

void copySlideFormat(ISlide *slide)
{
    g_source.presentation = slide->getPresentation();
    slide->getSlideId(&g_source.slide);
}

HRESULT pasteSlideFormat(const std::vector<ISlide *> &slides, IKTransactionTool *tool)
{
    ISlide *source = slides.empty() ? nullptr : sourceIn(slides.front()->getPresentation());
    if (!source)
        return S_FALSE;
    KTransToolGuard step(tool, zrt::kCachedTr("vyn_vyncore", "Format Painter", "VY_FORMATPAINT"));
    for (ISlide *slide : slides) {
        if (slide != source)
            paint(slide, source);
    }
    step.done = 1;
    return S_OK;
}

void startSlideFormatPainter(GlobalFilterMgr *tools, ISlide *slide, bool untilCancelled)
{
    auto *info = dynamic_cast<SlideFmtPainterShareInfo *>(tools->getShareInfo(ShareSlideFormatPainter));
    if (!info)
        return;
    copySlideFormat(slide);
    info->setActive();
    info->continuous = untilCancelled;
}

std::vector<ISlide *> selectedSlides(KVynUilControl *control)
{
    std::vector<ISlide *> slides;
    for (const int number : control->selectTool()->GetSelected())
        slides.push_back(control->host().presentation->slides()->item(number - 1));
    return slides;
}

IKMsgHandler *createSlideFormatPainter(KVynUilControl *control)
{
    return zbase::KComObject<SlideFormatPainter>::create(control);
}
