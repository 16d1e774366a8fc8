#include "vyn/io/print/paper_target.h"

#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"
#include "core/paint/pdf_generator.h"

#include <QFileInfo>
#include <QPageSize>

#include <optional>

constexpr double TwipsPerPoint = 20;

namespace {

void setUp(zpt::PainterExt &painter)
{
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setupPageCoordinate();
}

class PrinterTarget final : public PaperTarget {
public:
    PrinterTarget(const QPrinterInfo &info, int paperSource, bool manualDuplex)
        : m_printer(info)
    {
        KDeviceMode mode;
        m_printer.setFullPage(true);
        if (SUCCEEDED(_zav_GetPrinterSet()->deviceMode(info.printerName(), &mode)) && !manualDuplex)
            m_printer.setDuplex(mode.duplex == KDeviceMode::Vertical ? QPrinter::DuplexLongSide
                    : mode.duplex == KDeviceMode::Horizontal         ? QPrinter::DuplexShortSide
                                                                     : QPrinter::DuplexNone);
        else
            m_printer.setDuplex(QPrinter::DuplexNone);
        if (paperSource)
            m_printer.setPaperSource(QPrinter::PaperSource(paperSource));
    }

    QSizeF paper() const override { return m_printer.paperRectInTwips().size(); }
    QRect printable() const override { return m_printer.printableAreaInTwips().toAlignedRect(); }
    void setPaper(const QSizeF &size) override
    {
        const bool wide = size.width() > size.height();
        const QSizeF upright = (wide ? size.transposed() : size) / TwipsPerPoint;
        const QPageSize wanted(upright, QPageSize::Point, {}, QPageSize::FuzzyMatch);
        if (!wanted.isEquivalentTo(m_printer.pageLayout().pageSize()))
            m_printer.setPageSize(wanted);
        m_printer.setPageOrientation(wide ? QPageLayout::Landscape : QPageLayout::Portrait);
    }
    bool takesCopies(int copies, bool collate) override
    {
        if (!m_printer.supportsMultipleCopies())
            return false;
        m_printer.setCopyCount(copies);
        m_printer.setCollateCopies(collate);
        return true;
    }
    bool isTwoSided() const override { return m_printer.duplex() != QPrinter::DuplexNone; }

    HRESULT begin(const QString &documentName) override
    {
        m_printer.setDocName(documentName);
        // The printer may have vanished since it was chosen.
        return m_printer.isValid() && m_document.begin(&m_printer) ? S_OK : OLE_E_NOTRUNNING;
    }
    zpt::PainterExt *startPaper() override
    {
        if (m_hasPaper && !m_printer.newPage())
            return nullptr;
        m_hasPaper = true;
        m_device.emplace(&m_document, zpt::PageDevice::FadingAsPictures);
        m_painter.emplace(&*m_device);
        setUp(*m_painter);
        return &*m_painter;
    }
    HRESULT endPaper() override
    {
        m_painter.reset();
        m_device.reset();
        return m_printer.printerState() == QPrinter::Error ? E_FAIL : S_OK;
    }
    HRESULT finish() override { return m_document.end() && m_printer.printerState() != QPrinter::Error ? S_OK : E_FAIL; }
    void abort() override
    {
        endPaper();
        m_printer.abort();
        if (m_document.isActive())
            m_document.end();
    }

private:
    zav_qt::QPrinter m_printer;
    QPainter m_document;
    std::optional<zpt::PageDevice> m_device;
    std::optional<zpt::PainterExt> m_painter;
    bool m_hasPaper = false;
};

class DocumentTarget final : public PaperTarget {
public:
    explicit DocumentTarget(const QString &path)
        : m_path(path)
        , m_generator(nullptr, 0)
    {
    }
    QSizeF paper() const override { return m_paper; }
    void setPaper(const QSizeF &size) override { m_paper = size; }
    HRESULT begin(const QString &) override { return m_generator.beginDocument(m_path, 72, 1); }
    zpt::PainterExt *startPaper() override
    {
        m_generator.startPage(m_paper.width(), m_paper.height());
        QPaintDevice *device = m_generator.paintDevice();
        if (!device)
            return nullptr;
        m_painter.emplace(device);
        setUp(*m_painter);
        return &*m_painter;
    }
    HRESULT endPaper() override
    {
        m_painter.reset();
        return m_generator.endPage();
    }
    HRESULT finish() override { return m_generator.endDocument(); }
    void abort() override { m_painter.reset(); }

private:
    const QString m_path;
    zpt::ZavPDFGenerator m_generator;
    std::optional<zpt::PainterExt> m_painter;
    QSizeF m_paper;
};

class PictureTarget final : public PaperTarget {
public:
    explicit PictureTarget(const QString &path)
        : m_folder(QFileInfo(path).absolutePath())
        , m_name(QFileInfo(path).isDir() ? QStringLiteral("preview") : QFileInfo(path).completeBaseName())
    {
    }
    QSizeF paper() const override { return m_paper; }
    void setPaper(const QSizeF &size) override { m_paper = size; }
    HRESULT begin(const QString &) override { return QFileInfo(m_folder).isWritable() ? S_OK : E_ACCESSDENIED; }
    zpt::PainterExt *startPaper() override
    {
        constexpr int Dpi = 96;
        const QSize size = (m_paper * Dpi / 1440).toSize();
        if (size.isEmpty())
            return nullptr;
        m_painter.emplace(size.width(), size.height(), 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF, Dpi, Dpi);
        setUp(*m_painter);
        return &*m_painter;
    }
    HRESULT endPaper() override
    {
        m_painter->end();
        const QString file = QStringLiteral("%1/%2%3.png").arg(m_folder, m_name).arg(++m_count);
        const bool saved = m_painter->image().save(file, "PNG");
        m_painter.reset();
        return saved ? S_OK : E_FAIL;
    }
    HRESULT finish() override { return S_OK; }
    void abort() override { m_painter.reset(); }

private:
    const QString m_folder, m_name;
    std::optional<zpt::ImagePainter> m_painter;
    QSizeF m_paper;
    int m_count = 0;
};

}

std::unique_ptr<PaperTarget> printerTarget(const QString &printer, int paperSource, bool manualDuplex)
{
    const auto info = zpt::findPrinterByName(printer, zav_qt::QPrinterInfo::defaultPrinter());
    return info.isNull() ? nullptr : std::make_unique<PrinterTarget>(info, paperSource, manualDuplex);
}

std::unique_ptr<PaperTarget> documentTarget(const QString &path)
{
    return std::make_unique<DocumentTarget>(path);
}

std::unique_ptr<PaperTarget> pictureTarget(const QString &path)
{
    return std::make_unique<PictureTarget>(path);
}
