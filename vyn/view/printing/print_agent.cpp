/*
 * Serves the pages of a presentation by passing each question on to a KPrintPageLayout, and paints
 * the watermark over every page it draws. The words of the watermark are kept for the whole
 * program, not for a service, and are read at each painting. A change therefore shows on the next
 * page, also of services made earlier.
 */
#include "vyn/view/printing/print_agent.h"

#include "core/paint/painter_ext.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

#include <QFontMetricsF>
#include <QPainterPath>
#include <QtMath>

#include <cmath>

namespace {

QString s_watermark, s_code;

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
        // The page comes first, so that its fills don't cover the watermark.
        m_layout.draw(page, painter);
        paintWatermark(m_layout.paper(), painter);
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
    std::vector<SlideLink> GetSlideLinks(int index, int page) override { return m_layout.itemLinks(index, page); }

private:
    KPrintPageLayout m_layout;
};

}

HRESULT _vyCreatePrintService(IPresentation *presentation, const PrintJob &job, IPrintService **out)
{
    // The cast gives null for a null presentation too, so both are refused and out stays
    // untouched.
    auto *document = dynamic_cast<VynDocumentLayer *>(presentation);
    if (!out || !document)
        return E_INVALIDARG;
    *out = zbase::KComObject<KPrintAgent>::create(document, presentation, job);
    return S_OK;
}

/// From corner to corner, so light that what lies below can be read.
void paintWatermark(const QSizeF &paper, zpt::PainterExt *painter)
{
    // Trimming takes away the space between the two when one is missing, and leaves nothing to
    // paint when both are.
    const QString text = QString(s_watermark + QLatin1Char(' ') + s_code).trimmed();
    if (text.isEmpty())
        return;
    constexpr double Share = 0.8;
    const QColor light(128, 128, 128, 64);
    const double diagonal = std::hypot(paper.width(), paper.height()) * Share;
    QFont font;
    // The size is free, as the letters are scaled afterwards; metrics and path just have to share
    // it.
    font.setPixelSize(100);
    const QFontMetricsF metrics(font);
    // The length fits 0.8 of the diagonal, but a short text stops at a quarter of the paper's
    // height. On 11906 by 16838 twips the limits are about 16498 long and 4210 high.
    const double scale = std::min(diagonal / metrics.horizontalAdvance(text), paper.height() / 4 / metrics.height());
    QPainterPath letters;
    // Centres the text around the origin, about which it is then turned and scaled.
    letters.addText(-metrics.horizontalAdvance(text) / 2, metrics.ascent() / 2, font, text);
    painter->save();
    painter->translate(paper.width() / 2, paper.height() / 2);
    // Negative because y grows downwards: the text rises from the lower left to the upper right,
    // by about 55 degrees on that paper.
    painter->rotate(-qRadiansToDegrees(std::atan2(paper.height(), paper.width())));
    painter->scale(scale, scale);
    (*painter)->fillPath(letters, light);
    painter->restore();
}

void SetAPIWatermarkInfo(const QString &text)
{
    s_watermark = text;
}

QString apiWatermark()
{
    return s_watermark;
}

void setStringWMCode(const QString &code)
{
    s_code = code;
}
