#pragma once
// Page generators: paint devices that become documents, one page after the other.
#include "core/base/unknown.h"

#include <QMap>
#include <QRectF>
#include <QSizeF>
#include <QString>
#include <QStringList>
#include <QTransform>
#include <QVector>

#include <memory>
#include <vector>

struct VARIANT;
class QIODevice;
class QPDF;
class QPDFWriter;
class QPaintDevice;

/// Told how an export goes, and asked whether to go on.
struct IKPdfExportNotify : IUnknown {
    enum Code { PhaseStarts = 0, Stopped = 1, PhaseDone = 3, Finished = 4, Percent = 5, MayCancel = 8 };
    enum Status { Failed = 1, Cancelled = 2 };
    /// MayCancel and PhaseStarts: a true boolean in result asks to cancel.
    virtual HRESULT Notify(int32_t code, VARIANT parameter, VARIANT *result) = 0;
};
Z_NAMED_IID(IKPdfExportNotify)

namespace zpt {

/// A place on a page that leads somewhere or carries a comment. Filled by the caller, written with the document.
class CommonAnnotation {
public:
    enum Kind { Link = 0x4C494E4B, Highlight = 0x48494748 };

    bool isValid() const { return m_kind == Link || m_kind == Highlight; }
    void setBorderThickness(double points) { m_border = points; }
    void setUri(const QString &uri) { m_uri = uri; }
    /// Page from 0; mode 0 keeps the reader's zoom.
    void setDestination(int page, int mode, const QVector<double> &parameters);
    void setText(const QString &text) { m_text = text; }
    void setAuthor(const QString &author) { m_author = author; }

private:
    friend class CommonGenerator;
    friend class OfdGenerator;
    friend class ZavPDFGenerator;
    int m_kind = 0;
    int m_page = -1;
    QVector<QRectF> m_rects; ///< twips from the page's top left corner
    double m_border = 1;
    QString m_uri, m_text, m_author;
    int m_target = -1;
};

class CommonGenerator {
public:
    /// What readers of the document may not do.
    enum Withheld {
        Printing = 0x01,
        Changing = 0x02,
        Copying = 0x04,
        Annotating = 0x08,
        FillingForms = 0x10,
        ArrangingPages = 0x20,
        OpenPassword = 0x40, ///< set with the password
        GoodPrinting = 0x80
    };
    /// Notify is not counted and outlives the generator; it may be null.
    explicit CommonGenerator(IKPdfExportNotify *notify);
    virtual ~CommonGenerator();
    CommonGenerator(const CommonGenerator &) = delete;
    CommonGenerator &operator=(const CommonGenerator &) = delete;

    virtual bool isUsable() const = 0;
    void setOutputFileName(const QString &path) { m_path = path; }
    void setPermissions(int flags) { m_permissions = flags; }
    /// The first opens the document, the second guards its permissions.
    void setPasswords(const QString &open, const QString &permissions);
    void setCreator(const QString &creator) { m_creator = creator; }
    /// What readers tell of the document: Title, Author, Subject, Keywords.
    void setInfo(const QMap<QString, QString> &info) { m_info = info; }
    /// "en-US". Who reads the document aloud speaks so.
    void setLanguage(const QString &tag) { m_language = tag; }
    virtual void setFontEmbedding(bool) { }

    virtual HRESULT beginDocument(const QString &path, int resolution, int option) = 0;
    /// Twips.
    virtual void startPage(double width, double height) = 0;
    virtual bool newPage() = 0;
    virtual void setPageSize(const QSizeF &twips) = 0;
    /// What the page is painted on; null when the document can't be written.
    virtual QPaintDevice *paintDevice() = 0;
    virtual HRESULT endPage() = 0;
    /// Page -1 is the page being made. The annotation stays the generator's.
    CommonAnnotation *createAnnotation(int kind, const QVector<QRectF> &twips, int page = -1);
    /// An entry of the list that readers show beside the pages. Page from 0.
    void addBookmark(const QString &title, int page) { m_bookmarks.emplace_back(title, page); }
    /// Writes the file; only then does anything stand under its name.
    virtual HRESULT endDocument() = 0;

    virtual void attachFile(int page, const QRectF &rect, const QTransform &transform, const QString &path) = 0;
    virtual void setAttachmentFiles(const QStringList &paths) = 0;
    virtual HRESULT saveToFile(const QString &path) = 0;
    virtual HRESULT saveTo(QIODevice *target) = 0;

protected:
    bool isCancelled() const;
    void reportFailure() const;

    IKPdfExportNotify *m_notify;
    QString m_path, m_openPassword, m_permissionPassword, m_creator, m_language;
    QMap<QString, QString> m_info;
    int m_permissions = 0;
    int m_currentPage = -1;
    std::vector<std::unique_ptr<CommonAnnotation>> m_annotations;
    std::vector<std::pair<QString, int>> m_bookmarks;
};

/// PDF: pages by Qt, annotations, protection and attachments added at the end.
class ZavPDFGenerator : public CommonGenerator {
public:
    ZavPDFGenerator(IKPdfExportNotify *notify, int option);
    ~ZavPDFGenerator() override;

    bool isUsable() const override { return true; }
    HRESULT beginDocument(const QString &path, int resolution, int option) override;
    void startPage(double width, double height) override;
    bool newPage() override;
    void setPageSize(const QSizeF &twips) override;
    QPaintDevice *paintDevice() override;
    HRESULT endPage() override;
    HRESULT endDocument() override;
    void attachFile(int page, const QRectF &rect, const QTransform &transform, const QString &path) override;
    void setAttachmentFiles(const QStringList &paths) override;
    HRESULT saveToFile(const QString &path) override;
    HRESULT saveTo(QIODevice *target) override;

private:
    void writeAnnotations(QPDF &pdf) const;
    void writeBookmarks(QPDF &pdf) const;
    void protect(QPDFWriter &writer) const;
    /// The pages with all that Qt can't write.
    HRESULT writeFinished(const QString &path);

    struct Private;
    std::unique_ptr<Private> d;
};

}
