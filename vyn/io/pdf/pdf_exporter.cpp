#include "vyn/io/pdf/pdf_exporter.h"

#include "core/base/variant.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_links.h"
#include "vyn/view/printing/print_agent.h"

#include <QCoreApplication>

using zbase::tv_stdptr;

namespace {

enum Phase { Preparing, Painting = 2, Completing = 5 };
constexpr int PercentBefore[] = { 0, 25, 25, 75, 75, 85, 100 };

}

KVynPdfExporter::KVynPdfExporter(IPresentation *presentation, const PdfSettings &settings)
    : m_presentation(presentation)
    , m_settings(settings)
{
}

HRESULT KVynPdfExporter::Notify(int32_t code, VARIANT parameter, VARIANT *result)
{
    if (code == Finished)
        m_status = parameter.lVal;
    return code == MayCancel && m_sink ? m_sink->Notify(code, parameter, result) : S_OK;
}

/// False when the sink wants to stop.
bool KVynPdfExporter::enter(int phase)
{
    report(PercentBefore[phase]);
    KVariant answer;
    if (m_sink)
        m_sink->Notify(PhaseStarts, KVariant(int32_t(phase)), &answer);
    const bool stop = answer.vt == VT_BOOL && answer.boolVal == VARIANT_TRUE;
    if (stop)
        m_sink->Notify(Stopped, KVariant(int32_t(phase)), nullptr);
    return !stop;
}

void KVynPdfExporter::report(int percent)
{
    if (m_sink)
        m_sink->Notify(Percent, KVariant(int32_t(percent)), nullptr);
}

HRESULT KVynPdfExporter::ExportPdfFile(const QString &path, const PrintJob &job, IKPdfExportNotify *sink)
{
    m_sink = sink;
    m_status = 0;
    if (!enter(Preparing))
        return IoStoppedByUser;
    tv_stdptr<IPrintService> pages;
    HRESULT hr = _vyCreatePrintService(m_presentation, job, pages.put());
    if (FAILED(hr))
        return hr;
    if (!pages->GetPageCount())
        return E_INVALIDARG;

    zpt::ZavPDFGenerator generator(this, 0);
    generator.setOutputFileName(path);
    generator.setPermissions(m_settings.withheld);
    generator.setPasswords(m_settings.openPassword, m_settings.rightsPassword);
    generator.setCreator(m_settings.creator);
    hr = generator.beginDocument(path, 72, 1);
    if (SUCCEEDED(hr) && !enter(Painting))
        hr = IoStoppedByUser;
    if (SUCCEEDED(hr))
        hr = writePages(pages.get(), &generator);
    if (SUCCEEDED(hr))
        addBookmarks(pages.get(), &generator);
    if (SUCCEEDED(hr) && !enter(Completing))
        hr = IoStoppedByUser;
    if (SUCCEEDED(hr))
        hr = generator.endDocument();
    if (SUCCEEDED(hr) && m_status)
        hr = m_status == Cancelled ? IoStoppedByUser : E_FAIL;
    report(100);
    if (m_sink)
        m_sink->Notify(Finished, KVariant(int32_t(SUCCEEDED(hr) ? 0 : hr == IoStoppedByUser ? Cancelled : Failed)), nullptr);
    return hr;
}

HRESULT KVynPdfExporter::writePages(IPrintService *pages, zpt::CommonGenerator *generator)
{
    const int count = pages->GetPageCount();
    const QSizeF size = pages->GetPageSize();
    for (int page = 0; page < count; ++page) {
        KVariant stop;
        Notify(MayCancel, KVariant(int32_t(page)), &stop);
        if (stop.vt == VT_BOOL && stop.boolVal == VARIANT_TRUE)
            return IoStoppedByUser;
        generator->startPage(size.width(), size.height());
        QPaintDevice *device = generator->paintDevice();
        if (!device)
            return E_FAIL;
        {
            zpt::PainterExt painter(device);
            painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
            painter.setupPageCoordinate();
            pages->DrawPage(page, &painter);
        }
        addLinks(pages, page, generator);
        generator->endPage();
        report(PercentBefore[Painting] + 50 * (page + 1) / count);
    }
    return S_OK;
}

void KVynPdfExporter::addLinks(IPrintService *pages, int page, zpt::CommonGenerator *generator)
{
    for (int item = 0; item < pages->GetSlideCount(); ++item) {
        if (pages->GetPageOfSlide(item) != page)
            continue;
        int current = 0, count = 0;
        m_presentation->slides()->indexOf(pages->GetSlide(item), &current);
        m_presentation->slides()->getCount(&count);
        const QTransform toPage = pages->GetSlideTransform(item);
        for (const SlideTextLink &link : pages->GetSlideLinks(item)) {
            int target = -1;
            if (link.address.isEmpty()) {
                ISlide *slide = m_presentation->slides()->item(slideOfLink(link.place, current, count));
                for (int other = 0; slide && target < 0 && other < pages->GetSlideCount(); ++other) {
                    if (pages->GetSlide(other) == slide)
                        target = pages->GetPageOfSlide(other);
                }
                if (target < 0)
                    continue;
            }
            zpt::CommonAnnotation *place
                = generator->createAnnotation(zpt::CommonAnnotation::Link, { toPage.mapRect(link.rect) });
            place->setBorderThickness(0);
            if (target < 0)
                place->setUri(link.address);
            else
                place->setDestination(target, 0, { 0 });
        }
    }
}

void KVynPdfExporter::addBookmarks(IPrintService *pages, zpt::CommonGenerator *generator)
{
    for (int item = 0; item < pages->GetSlideCount(); ++item) {
        int index = 0;
        m_presentation->slides()->indexOf(pages->GetSlide(item), &index);
        const QString title = slideTitleText(pages->GetSlide(item)).simplified();
        generator->addBookmark(
            title.isEmpty() ? QCoreApplication::translate("vyn_vyncore", "Slide %1").arg(index + 1) : title,
            pages->GetPageOfSlide(item));
    }
}
