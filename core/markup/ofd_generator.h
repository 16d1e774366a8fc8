#pragma once
#include "core/markup/ofd_lock.h"
#include "core/markup/ofd_page.h"
#include "core/markup/xml_writer.h"
#include "core/markup/zip_archive.h"
#include "core/paint/pdf_generator.h"

namespace zpt {

/// Documents of fixed pages as GB/T 33190 describes them. Passwords: see OfdLock.
class OfdGenerator : public CommonGenerator {
public:
    explicit OfdGenerator(IKPdfExportNotify *notify);
    ~OfdGenerator() override;

    bool isUsable() const override { return true; }
    /// Else the document names its fonts, and looks different where they are missing.
    void setFontEmbedding(bool on) override { m_embedsFonts = on; }
    HRESULT beginDocument(const QString &path, int resolution, int option) override;
    void startPage(double width, double height) override;
    bool newPage() override;
    void setPageSize(const QSizeF &twips) override;
    QPaintDevice *paintDevice() override { return m_page.get(); }
    HRESULT endPage() override;
    HRESULT endDocument() override;
    /// A click on the place opens the file.
    void attachFile(int page, const QRectF &rect, const QTransform &transform, const QString &path) override;
    void setAttachmentFiles(const QStringList &paths) override;
    HRESULT saveToFile(const QString &path) override;
    HRESULT saveTo(QIODevice *target) override;

private:
    struct Attachment {
        QString path;
        int page = -1; ///< -1: on none
        QRectF place; ///< twips
    };
    void add(QString name, const QByteArray &content);
    void pack(const QString &name, const QByteArray &content);
    void writeResources();
    void writeAttachments();
    /// False when no page has any.
    bool writeAnnotations();
    void writeAnnotation(xml::Writer &w, const CommonAnnotation &annotation);
    void writeAttachmentPlace(xml::Writer &w, const Attachment &attachment, int number);
    void writeDocument(bool hasAnnotations);
    void writeRoot();
    HRESULT write(QIODevice *device);

    QSizeF m_size; ///< millimetres
    std::unique_ptr<OfdResources> m_resources;
    std::unique_ptr<OfdPage> m_page;
    std::unique_ptr<OfdLock> m_lock;
    std::vector<int> m_pages; ///< ids
    std::vector<std::pair<opc::ZipEntry, QByteArray>> m_files; ///< packed
    std::vector<Attachment> m_attachments;
    bool m_embedsFonts = true;
};

}
