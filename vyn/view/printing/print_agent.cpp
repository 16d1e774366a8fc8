#include "vyn/view/printing/print_agent.h"

#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

namespace {

class KPrintAgent : public IPrintService {
    Z_MAP_BEGIN(KPrintAgent)
    Z_ITEM(IPrintService)
    Z_MAP_END
public:
    KPrintAgent(VynDocumentLayer *document, IPresentation *presentation, const PrintJob &job)
        : m_layout(document, presentation, job)
    {
    }

    int GetPageCount() override { return m_layout.pageCount(); }
    QSizeF GetPageSize() override { return m_layout.paper(); }
    HRESULT DrawPage(int page, zpt::PainterExt *painter) override
    {
        m_layout.draw(page, painter);
        return S_OK;
    }
    HRESULT SetDevice(const QRect &printable, const QSizeF &paper) override
    {
        m_layout.setDevice(printable, paper);
        return S_OK;
    }
    int GetSlideCount() override { return m_layout.itemCount(); }
    ISlide *GetSlide(int index) override { return m_layout.itemAt(index); }
    int GetPageOfSlide(int index) override { return m_layout.pageOfItem(index); }
    QTransform GetSlideTransform(int index) override { return m_layout.itemTransform(index); }
    std::vector<SlideTextLink> GetSlideLinks(int index) override { return m_layout.itemLinks(index); }

private:
    KPrintPageLayout m_layout;
};

}

HRESULT _vyCreatePrintService(IPresentation *presentation, const PrintJob &job, IPrintService **out)
{
    auto *document = dynamic_cast<VynDocumentLayer *>(presentation);
    if (!out || !document)
        return E_INVALIDARG;
    *out = zbase::KComObject<KPrintAgent>::create(document, presentation, job);
    return S_OK;
}
