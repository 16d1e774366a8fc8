/*
 * Takes the sheets of a print job and makes a PDF document, a printer job or numbered PNG pictures
 * of them. A caller sets the paper, calls begin, then startPaper and endPaper for each sheet, and
 * at last finish, or abort instead. A printer gets its sheets by way of a temporary PDF, so
 * PrinterTarget builds on DocumentTarget and sends the file in finish. Pictures are written one by
 * one as their sheets end.
 */
#include "vyn/io/print/paper_target.h"

#include "core/base/new_file.h"
#include "core/base/units.h"
#include "core/paint/painter_ext.h"
#include "core/paint/pdf_generator.h"
#include "core/paint/picture_formats.h"

#include <QFile>
#include <QFileInfo>
#include <QPageSize>

#include <optional>

namespace {

void setUp(zpt::PainterExt &painter)
{
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setupPageCoordinate();
}

class DocumentTarget : public PaperTarget {
public:
    explicit DocumentTarget(const QString &path)
        : m_path(path)
        , m_generator(nullptr, 0)
    {
    }
    QSizeF paper() const override { return m_paper; }
    void setPaper(const QSizeF &size) override { m_paper = size; }
    // The path is read here and not earlier, so PrinterTarget can name its file just before.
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
        // The painter ends first, as it draws on the page that is being closed.
        m_painter.reset();
        return m_generator.endPage();
    }
    HRESULT finish() override { return m_generator.endDocument(); }
    void abort() override { m_painter.reset(); }

protected:
    QString m_path;
    QSizeF m_paper;

private:
    zpt::ZavPDFGenerator m_generator;
    // Declared after the generator, so it is destroyed first, while the generator that gave it the
    // device still exists.
    std::optional<zpt::PainterExt> m_painter;
};

/// The print system gets the finished document, so that a job that is stopped leaves no paper.
class PrinterTarget final : public DocumentTarget {
public:
    PrinterTarget(const QPrinterInfo &info, const zpt::PrinterJob &job, bool manualDuplex)
        : DocumentTarget(QString())
        , m_name(info.printerName())
        , m_paperOf(info)
        , m_job(job)
    {
        KDeviceMode mode;
        m_paperOf.setFullPage(true);
        if (SUCCEEDED(_zav_GetPrinterSet()->deviceMode(m_name, &mode))) {
            // Turning the paper by hand needs one-sided jobs, whatever the printer is set to.
            m_job.duplex = manualDuplex ? int(KDeviceMode::Simplex) : mode.duplex;
            m_job.features = mode.features;
        }
        const QString quality = QStringLiteral("print-quality"), draft = QStringLiteral("3");
        // Comes after the printer's features were taken over, which would wipe it out. A quality
        // chosen there wins over the draft of the job.
        if (m_job.isDraft && !m_job.features.contains(quality))
            m_job.features[quality] = draft;
        m_paper = m_paperOf.paperRectInTwips().size();
    }
    ~PrinterTarget() override
    {
        // Empty when begin was not reached. The file lives as long as the target, so finish can
        // still send it.
        if (!m_path.isEmpty())
            QFile::remove(m_path);
    }

    QRect printable() const override { return m_paperOf.printableAreaInTwips().toAlignedRect(); }
    void setPaper(const QSizeF &size) override
    {
        const bool wide = size.width() > size.height();
        // Sizes are matched upright, and the orientation is set apart: 16838 x 11906 twips become
        // 595.3 x 841.9 points, which is found as A4, here in landscape.
        const QSizeF upright = (wide ? size.transposed() : size) / TwipsPerPoint;
        const QPageSize wanted(upright, QPageSize::Point, {}, QPageSize::FuzzyMatch);
        if (!wanted.isEquivalentTo(m_paperOf.pageLayout().pageSize()))
            m_paperOf.setPageSize(wanted);
        m_paperOf.setPageOrientation(wide ? QPageLayout::Landscape : QPageLayout::Portrait);
        // Read back, since the printer may have taken a near size instead of the wanted one; the
        // sheets are drawn in this size.
        m_paper = m_paperOf.paperRectInTwips().size();
        m_job.paper = m_paperOf.pageLayout().pageSize();
    }
    bool takesCopies(int copies, bool collate) override
    {
        m_job.copies = copies;
        m_job.collate = collate;
        return true;
    }
    bool printsBothSides() const override { return m_job.duplex != KDeviceMode::Simplex; }
    HRESULT begin(const QString &documentName) override
    {
        m_job.title = documentName;
        // Named before the base class begins, which starts its document under m_path.
        m_path = KTemporaryFileHelper::GenerateFile(QStringLiteral("pdf"));
        return m_paperOf.isValid() ? DocumentTarget::begin(documentName) : OLE_E_NOTRUNNING;
    }
    HRESULT finish() override
    {
        const HRESULT hr = DocumentTarget::finish();
        return FAILED(hr) ? hr : zpt::sendToPrinter(m_name, m_path, m_job);
    }

private:
    const QString m_name;
    zav_qt::QPrinter m_paperOf; ///< knows its sheets and what it reaches of them
    zpt::PrinterJob m_job;
};

class PictureTarget final : public PaperTarget {
public:
    // A folder gives no name for the pictures, so they are called preview1.png and so on.
    explicit PictureTarget(const QString &path)
        : m_folder(QFileInfo(path).absolutePath())
        , m_name(QFileInfo(path).isDir() ? QStringLiteral("preview") : QFileInfo(path).completeBaseName())
    {
    }
    QSizeF paper() const override { return m_paper; }
    void setPaper(const QSizeF &size) override { m_paper = size; }
    // Begins a file and drops it at once. Only the result matters, so a folder where no file can
    // be begun is found out before anything is drawn.
    HRESULT begin(const QString &) override { return NewFile(m_folder + QLatin1String("/page")).begin(); }
    zpt::PainterExt *startPaper() override
    {
        constexpr int Dpi = 96;
        // There are 1440 twips to an inch: 12240 x 15840 become 816 x 1056 pixels.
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
        QFile file(QStringLiteral("%1/%2%3.png").arg(m_folder, m_name).arg(++m_count));
        // Opening a link would write into the file that it points to.
        removeLinkAt(file.fileName());
        const bool saved = file.open(QIODevice::WriteOnly) && zpt::writePixels(m_painter->image(), &file, "png");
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

std::unique_ptr<PaperTarget> printerTarget(const QString &printer, const zpt::PrinterJob &job, bool manualDuplex)
{
    const auto info = zpt::findPrinterByName(printer, zav_qt::QPrinterInfo::defaultPrinter());
    return info.isNull() ? nullptr : std::make_unique<PrinterTarget>(info, job, manualDuplex);
}

std::unique_ptr<PaperTarget> documentTarget(const QString &path)
{
    return std::make_unique<DocumentTarget>(path);
}

std::unique_ptr<PaperTarget> pictureTarget(const QString &path)
{
    return std::make_unique<PictureTarget>(path);
}
