#include "vyn/automation/shapes/media/object_update.h"

#include "core/app/dialog/message_box.h"
#include "core/base/temporary_files.h"
#include "core/drawing/shape.h"
#include "core/layer/document_rights.h"
#include "core/layer/object.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/call_journal.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/serving/linked_slide.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/io/filters/outside_converter.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <set>

using drawing::AbstractShape;

namespace {

const NamedText kStep { "Update Object" };

/// Without the margins of the page. Some converters add an edge of clear pixels beside the paper.
QImage trimmed(const QImage &page)
{
    const QImage pixels = page.convertToFormat(QImage::Format_ARGB32);
    const QRgb empty = pixels.isNull() ? 0 : pixels.pixel(0, 0);
    QRect used;
    for (int y = 0; y < pixels.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(pixels.constScanLine(y)), *end = row + pixels.width();
        const auto isInk = [empty](QRgb pixel) { return qAlpha(pixel) && pixel != empty; };
        const auto *first = std::find_if(row, end, isInk);
        if (first == end)
            continue;
        const auto last = std::find_if(std::make_reverse_iterator(end), std::make_reverse_iterator(first), isInk);
        used |= QRect(QPoint(int(first - row), y), QPoint(int(last.base() - row) - 1, y));
    }
    const QRect blank = page.rect() & QRect(0, 0, 96, 32); // a whole white page would cover the slide
    return page.copy(used.isEmpty() ? blank : used);
}

/// Headers and footers are for paper: on a slide they would pass for cells, far from the others. A copy, where the file has any.
QString withoutPageTexts(const QString &path, const QString &folder)
{
    static const QRegularExpression inWorkbooks(QStringLiteral("<headerFooter\\b.*</headerFooter>"), QRegularExpression::DotMatchesEverythingOption),
        inOpenSheets(QStringLiteral("<style:(header|footer)>"));
    constexpr int64_t Longest = 100 << 20;
    const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(path));
    QFile copy(folder + QLatin1Char('/') + QFileInfo(path).fileName());
    if (!archive || !copy.open(QIODevice::WriteOnly))
        return path;
    opc::KZipWriter writer(&copy);
    for (const opc::ZipEntry &entry : archive->entries()) {
        const bool isRead = entry.unpacked <= Longest && (entry.name.startsWith(QLatin1String("xl/worksheets/sheet")) || entry.name == QLatin1String("styles.xml"));
        QByteArray bytes = isRead ? archive->read(entry, Longest) : QByteArray();
        if (bytes.contains("<headerFooter") || bytes.contains("<style:header>") || bytes.contains("<style:footer>")) {
            bytes = QString::fromUtf8(bytes).remove(inWorkbooks).replace(inOpenSheets, QStringLiteral("<style:\\1 style:display=\"false\">")).toUtf8();
            QBuffer changed(&bytes);
            changed.open(QIODevice::ReadOnly);
            writer.store(entry.name, &changed);
        } else {
            writer.copy(entry, entry.name, *archive);
        }
    }
    return writer.finish() && copy.flush() ? copy.fileName() : path;
}

struct Request {
    ObjectRef<AbstractShape> shape;
    EmbeddedFile file;

    /// What is linked lies where it is; what is embedded needs a place for other programs.
    QString pathIn(const QTemporaryDir &folder) const
    {
        if (file.isLinked)
            return file.name;
        const QString path = folder.filePath(QFileInfo(file.name).fileName());
        QFile copy(path);
        return copy.open(QIODevice::WriteOnly) && copy.write(file.bytes) == file.bytes.size() ? path : QString();
    }
    HRESULT makePicture(IBreakIO *work, QImage *picture) const
    {
        if (file.isLinked && isPaintedHere(file.name))
            return KVynOleItemObject(file.name, file.item).GetData(picture);
        const TemporaryFolder folder;
        const QString path = folder.isValid() ? pathIn(folder) : QString();
        return path.isEmpty() ? STG_E_WRITEFAULT : pictureOfFile(path, work, picture, file.item);
    }
    /// Null picture: only the file.
    HRESULT apply(const QImage &picture, bool withFile) const
    {
        AbstractShape *object = shape.get();
        if (!object || !getSlideBase(object) || !KVynOleCoreObject::isObject(object))
            return E_FAIL;
        if (withFile && !file.isLinked) {
            noteInCallJournal("KOleCoreObject", "SetStorageWithBKStream", file.bytes);
            return KVynOleCoreObject(object).replace(file.bytes, picture);
        }
        if (picture.isNull())
            return S_FALSE;
        noteInCallJournal("KOleCoreObject", "SetMetaFileWithBKStream",
            QByteArray::fromRawData(reinterpret_cast<const char *>(picture.constBits()), int(picture.sizeInBytes())));
        return KVynOleCoreObject(object).SetPresentationPicture(picture);
    }
};

/// A picture on its way. It ends with its presentation.
class PictureJob : public QObject {
public:
    PictureJob(KVPresentation *presentation, const Request &request)
        : QObject(&presentation->notices())
        , m_presentation(presentation)
        , m_request(request)
        , m_serial(presentation->undo().newestSerial())
        , m_work([presentation] { return presentation->undo().GetTransDepth() > 0; })
    {
        const auto picture = std::make_shared<QImage>();
        // The worker gets plain data only.
        const auto make = [picture, file = request.file](KPptBreakIO *work) { return Request { {}, file }.makePicture(work, picture.get()); };
        const QString title = withFile(QCoreApplication::translate("vyn_vynuil", "Painting “%1”"), request.file.name);
        m_work.start(title, make, [this, picture](HRESULT hr) {
            deleteLater();
            if (SUCCEEDED(hr))
                show(*picture);
            else if (hr != IoStoppedByUser)
                tellFailure();
        });
    }

private:
    void show(const QImage &picture)
    {
        if (!m_presentation->coreDocument() || !mayDo(m_presentation, RightEdit))
            return;
        const KPresentationUndo &undo = m_presentation->undo();
        const bool isNext = !m_request.file.isLinked && undo.newestSerial() == m_serial;
        KTransToolGuard step(m_presentation->GetTextTransactionTool(), kStep, isNext ? CommitMerge : CommitStep);
        step.done = m_request.apply(picture, false) == S_OK;
    }

    /// Once for each file: people save often, and hundreds of objects may show it.
    void tellFailure() const
    {
        static const NamedText old { "“%1” was changed, but no program here can show it anew. The slide keeps its old picture." };
        static std::set<QString> told;
        if (m_presentation->coreDocument() && told.insert(m_presentation->coreDocument()->identity() + m_request.file.name).second)
            m_presentation->application()->showMessageBox(withFile(old.text(), m_request.file.name), BoxWarning);
    }

    KVPresentation *const m_presentation;
    const Request m_request;
    const uint32_t m_serial; ///< of the step that changed the file
    KIOScheduler m_work;
};

}

bool isPaintedHere(const QString &path)
{
    const FileType *type = fileType(formatOfPath(path));
    return type && type->directions & FilterOpen && !isConverted(type->format) && !isExportFormat(type->format);
}

HRESULT pictureOfFile(const QString &path, IBreakIO *work, QImage *picture, const QString &item)
{
    if (isPaintedHere(path))
        return pictureOfSlide(path, item.toInt(), picture);
    const TemporaryFolder folder, source;
    const QString suffix = QFileInfo(path).suffix().toLower();
    const bool isSheet = suffix == QLatin1String("xlsx") || suffix == QLatin1String("xlsm") || suffix == QLatin1String("ods");
    QString made;
    const HRESULT hr = runOdfConverter(isSheet && source.isValid() ? withoutPageTexts(path, source.path()) : path, "png", folder.path(), work, &made);
    if (FAILED(hr))
        return hr;
    constexpr int PerMeter = 3780; // 96 an inch, whatever this screen has
    *picture = trimmed(QImage(made, "PNG"));
    picture->setDotsPerMeterX(PerMeter);
    picture->setDotsPerMeterY(PerMeter);
    return picture->isNull() ? E_FAIL : S_OK;
}

HRESULT updateObject(KVPresentation *presentation, AbstractShape *shape, const EmbeddedFile &now, ObjectPicture when, QImage *known)
{
    if (!presentation || !KVynOleCoreObject::isObject(shape))
        return E_INVALIDARG;
    const Request request { ObjectRef<AbstractShape>(shape), now };
    const bool isIcon = KVynOleCoreObject(shape).isIcon(), isLater = when == ObjectPicture::Later && !isPaintedHere(now.name);
    QImage picture = known && !isIcon ? *known : QImage();
    const HRESULT painted = isIcon || isLater || !picture.isNull() ? S_FALSE : request.makePicture(nullptr, &picture);
    if (known && painted == S_OK)
        *known = picture;
    if (FAILED(painted) && now.isLinked)
        return painted;
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), kStep);
        const HRESULT hr = request.apply(picture, true);
        if (FAILED(hr))
            return hr;
        step.done = 1;
    }
    if (isLater && !isIcon)
        new PictureJob(presentation, request);
    return S_OK;
}

HRESULT showContent(KVPresentation *presentation, AbstractShape *shape)
{
    if (!presentation || !KVynOleCoreObject::isObject(shape))
        return E_INVALIDARG;
    KVynOleCoreObject object(shape);
    EmbeddedFile file = object.file();
    if (file.isLinked) {
        const QString link = links::fileOf(shape);
        file.name = links::pathOfFile(link);
        if (link == file.name && !QFileInfo(file.name).isFile())
            return STG_E_FILENOTFOUND;
        if (!Gate::ask(Asker::of(presentation), Wish::ReadFile, file.name))
            return S_FALSE;
        links::follow(shape);
    }
    QImage picture;
    HRESULT hr = Request { ObjectRef<AbstractShape>(shape), file }.makePicture(nullptr, &picture);
    if (FAILED(hr))
        return hr;
    KTransToolGuard step(presentation->GetTextTransactionTool(), kStep);
    hr = object.SetContentDisplay(picture);
    step.done = SUCCEEDED(hr);
    return hr;
}
