#pragma once
// Writes a presentation as a document of fixed pages: PDF or OFD.
#include "core/base/com_object.h"
#include "core/paint/pdf_generator.h"

#include <memory>

class TemporaryFolder;
namespace drawing {
class AbstractShape;
}

struct IPresentation;
struct IPrintService;
struct PrintJob;

struct PdfSettings {
    int withheld = 0; ///< of CommonGenerator::Withheld
    QString openPassword, rightsPassword;
    QString creator;
    QMap<QString, QString> info; ///< see CommonGenerator::setInfo
    bool embedsFonts = true; ///< OFD only
};

class KVynPdfExporter : public zbase::KFakeUnknown<IKPdfExportNotify> {
public:
    explicit KVynPdfExporter(IPresentation *presentation, const PdfSettings &settings = {});
    ~KVynPdfExporter();

    /// The file stands under its name only when all of it is written. The sink may be null; it hears how far the export
    /// is, and may cancel it (IoStoppedByUser).
    HRESULT ExportPdfFile(const QString &path, const PrintJob &job, IKPdfExportNotify *sink);
    /// With the slides' comments, and the documents that lie on them. E_NOTIMPL when there are passwords.
    HRESULT ExportOfdFile(const QString &path, const PrintJob &job, IKPdfExportNotify *sink);

    HRESULT Notify(int32_t code, VARIANT parameter, VARIANT *result) override;

private:
    bool enter(int phase);
    void leave(int phase);
    void tell(Code code, int value);
    HRESULT exportFile(zpt::CommonGenerator &generator, const QString &path, const PrintJob &job, IKPdfExportNotify *sink);
    HRESULT write(zpt::CommonGenerator &generator, const QString &path, const PrintJob &job);
    HRESULT writePages(IPrintService *pages, zpt::CommonGenerator *generator);
    /// One for each slide, by its title.
    void addBookmarks(IPrintService *pages, zpt::CommonGenerator *generator);
    void addPageLinks(IPrintService *pages, int page, zpt::CommonGenerator *generator);
    void addPageComments(IPrintService *pages, int page, zpt::CommonGenerator *generator);
    void attachEmbeddedDocuments(IPrintService *pages, zpt::CommonGenerator *generator);
    /// An empty answer for what no reader could open.
    QString documentOf(drawing::AbstractShape *shape);

    IPresentation *m_presentation;
    PdfSettings m_settings;
    IKPdfExportNotify *m_sink = nullptr;
    int m_status = 0, m_phase = 0;
    int m_depth = 0; ///< of presentations that this one lies in
    bool m_stopped = false, m_isOfd = false;
    std::unique_ptr<TemporaryFolder> m_attached; ///< files that wait for the document
};
