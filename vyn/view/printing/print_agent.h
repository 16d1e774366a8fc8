#pragma once
// Pages of a presentation for whoever prints or exports them.
#include "core/base/com_object.h"
#include "vyn/view/images/slide_links.h"
#include "vyn/view/printing/print_page_layout.h"

struct IPresentation;

struct IPrintService : IUnknown {
    virtual int GetPageCount() = 0;
    /// Twips; every page has the same size.
    virtual QSizeF GetPageSize() = 0;
    /// The painter stands in twips, its origin at the corner of the paper.
    virtual HRESULT DrawPage(int page, zpt::PainterExt *painter) = 0;
    /// What the device can print on its paper; pages are laid out anew.
    virtual HRESULT SetDevice(const QRect &printable, const QSizeF &paper) = 0;
    virtual int GetSlideCount() = 0;
    /// Borrowed; null outside. A slide may come more than once.
    virtual ISlide *GetSlide(int index) = 0;
    virtual int GetPageOfSlide(int index) = 0;
    virtual QTransform GetSlideTransform(int index) = 0;
    /// Those of the slide and its notes that stand on the page, in twips of the page.
    virtual std::vector<SlideLink> GetSlideLinks(int index, int page) = 0;
};
Z_NAMED_IID(IPrintService)

/// Is painted across each page and film from now on; an empty text ends it.
void SetAPIWatermarkInfo(const QString &text);
QString apiWatermark();
void paintWatermark(const QSizeF &page, zpt::PainterExt *painter);
/// Stands with it, by which a print is known again.
void setStringWMCode(const QString &code);

/// What is printed follows the print options of the presentation.
HRESULT _vyCreatePrintService(IPresentation *presentation, const PrintJob &job, IPrintService **out);
