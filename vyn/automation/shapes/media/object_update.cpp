/*
 * Gives embedded and linked objects on slides a new file, a new picture or both. A Request carries
 * one shape and its file: makePicture() paints it and apply() stores the result inside a caller's
 * undo step. updateObject() paints at once, or puts the file in first and leaves a slow conversion
 * to a PictureJob, which finds its shapes again when the picture arrives. The link between the two
 * is oldPictures(), a set of hash pairs shared by all presentations: updateObject() adds to it,
 * the jobs look up and remove, and expectOldPictures() starts jobs again for what is still in it.
 */
#include "vyn/automation/shapes/media/object_update.h"

#include "core/app/dialog/message_box.h"
#include "core/base/byte_source.h"
#include "core/base/temporary_files.h"
#include "core/drawing/fill.h"
#include "core/drawing/shape.h"
#include "core/layer/document_rights.h"
#include "core/layer/format_guard.h"
#include "core/layer/object.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/call_journal.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/serving/linked_slide.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/io/filters/outside_converter.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <optional>
#include <set>

using drawing::AbstractShape;

namespace {

const NamedText kStep { "Update Object" };

/// Without the margins of the page. Some converters add an edge of clear pixels beside the paper.
QImage trimmed(const QImage &page)
{
    // One known pixel layout, 32 bits each, lets the rows below be read as QRgb whatever format
    // the page came in.
    const QImage pixels = page.convertToFormat(QImage::Format_ARGB32);
    // The top left pixel stands for the paper. Ink is what is neither fully clear nor of that
    // colour, so a clear edge and the paper beside it both count as empty.
    const QRgb empty = pixels.isNull() ? 0 : pixels.pixel(0, 0);
    QRect used;
    for (int y = 0; y < pixels.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(pixels.constScanLine(y)), *end = row + pixels.width();
        const auto isInk = [empty](QRgb pixel) { return qAlpha(pixel) && pixel != empty; };
        const auto *first = std::find_if(row, end, isInk);
        if (first == end)
            continue;
        // The search from the right stops at `first`, which is ink, so it always finds something.
        // base() points one past the pixel found: with ink in columns 3 to 7 it gives 8, and the 1
        // taken off makes the right edge 7, as QRect counts its last column in.
        const auto last = std::find_if(std::make_reverse_iterator(end), std::make_reverse_iterator(first), isInk);
        used |= QRect(QPoint(int(first - row), y), QPoint(int(last.base() - row) - 1, y));
    }
    // A null page stays null here, and pictureOfFile() relies on that to report a picture that
    // could not be read.
    const QRect blank = page.rect() & QRect(0, 0, 96, 32); // a whole white page would cover the slide
    return page.copy(used.isEmpty() ? blank : used);
}

// Everything needed to paint a file and put it on the slide. For a worker the shape is left empty,
// so only apply() and the branch for files painted here may use it.
struct Request {
    ObjectRef<AbstractShape> shape;
    EmbeddedFile file;
    QSizeF size {}; ///< of what it showed, EMU

    /// What is linked lies where it is; what is embedded needs a place for other programs.
    QString pathIn(const QTemporaryDir &folder) const
    {
        if (file.isLinked)
            return file.name;
        // Only the last part of the name is used, which keeps the copy inside the folder and keeps
        // its suffix, by which the file type is chosen. An empty result means the copy could not
        // be made; makePicture() turns it into STG_E_WRITEFAULT.
        const QString path = folder.filePath(QFileInfo(file.name).fileName());
        QFile copy(path);
        return copy.open(QIODevice::WriteOnly) && copy.write(file.bytes) == file.bytes.size() ? path : QString();
    }
    // Chooses among three ways: a linked file of a kind painted here is read where it lies, an
    // embedded one from a copy in a server folder, and the rest goes through pictureOfFile().
    // updateObject() starts a job only for the last kind, so its worker never needs the shape.
    HRESULT makePicture(IBreakIO *work, QImage *picture) const
    {
        if (file.isLinked && isPaintedHere(file.name))
            return KVynOleItemObject(file.name, file.item).GetData(picture);
        if (isPaintedHere(file.name)) {
            const QTemporaryDir place(KAxVynServer::folderTemplate()); // as where it is opened: there, it shows what people let it read
            const QString path = place.isValid() ? pathIn(place) : QString();
            Gate::lendEmbedded(path, Asker::of(documentOf(shape.get())));
            return path.isEmpty() ? STG_E_WRITEFAULT : pictureOfSlide(path, file.item.toInt(), picture);
        }
        // The folder must live until pictureOfFile() returns, as the converter reads the copy from
        // it.
        const TemporaryFolder folder;
        const QString path = folder.isValid() ? pathIn(folder) : QString();
        return path.isEmpty() ? STG_E_WRITEFAULT : pictureOfFile(path, work, picture, { file.item, size });
    }
    /// Null picture: only the file.
    HRESULT apply(const QImage &picture, bool withFile) const
    {
        // The shape may have been deleted or taken off its slide since the request was made, so it
        // is checked again before each change.
        AbstractShape *object = shape.get();
        if (!object || !getSlideBase(object) || !KVynOleCoreObject::isObject(object))
            return E_FAIL;
        // The bytes of a linked file are not stored in the object, so for a link `withFile`
        // changes nothing and only the picture counts.
        if (withFile && !file.isLinked) {
            noteInCallJournal("KOleCoreObject", "SetStorageWithBKStream", file.bytes);
            return KVynOleCoreObject(object).replace(file.bytes, picture);
        }
        // S_FALSE is a success that changed nothing: updateObject() goes on after it, while
        // PictureJob::show() counts only S_OK as a change.
        if (picture.isNull())
            return S_FALSE;
        // fromRawData() doesn't copy, so these bytes are valid only as long as `picture` is.
        noteInCallJournal("KOleCoreObject", "SetMetaFileWithBKStream",
            QByteArray::fromRawData(reinterpret_cast<const char *>(picture.constBits()), int(picture.sizeInBytes())));
        return KVynOleCoreObject(object).SetPresentationPicture(picture);
    }
};

/// A picture and the newer file behind it, by their hashes. Copies are as old, and so is what undo, redo and a stopped picture leave.
using OldPicture = std::pair<QByteArray, QByteArray>;

// Pairs stay here after their picture is replaced, so that undo can bring an old one back and it
// is still recognised. A pair goes only when a new try changed nothing or failed.
std::set<OldPicture> &oldPictures()
{
    static std::set<OldPicture> all;
    return all;
}

// No source gives an empty array rather than the hash of nothing, so an object without a picture
// still has a usable key.
QByteArray hashOf(const zbase::ByteSourcePtr &bytes) { return bytes ? QCryptographicHash::hash(bytes->read(), QCryptographicHash::Sha256) : QByteArray(); }

QByteArray pictureOf(const AbstractShape *object)
{
    const IKBlipAtom *picture = object->picture().blip().blipAtom();
    return picture ? hashOf(picture->source()) : QByteArray();
}

// Both halves are read from the object as it is now, so the result differs before and after
// apply(); callers that need the old pair must take it first.
OldPicture versionOf(AbstractShape *object) { return { pictureOf(object), hashOf(KVynOleCoreObject(object).content()) }; }

bool hasOldPicture(AbstractShape *shape)
{
    if (!KVynOleCoreObject::isObject(shape) || KVynOleCoreObject(shape).isLinked())
        return false;
    const QByteArray picture = pictureOf(shape);
    // Pairs sort by picture first, and an empty file hash sorts before all others, so this lands
    // on the first pair with that picture, if there is one. The file itself is hashed only when
    // the picture matches.
    const auto first = oldPictures().lower_bound({ picture, {} });
    return first != oldPictures().end() && first->first == picture && oldPictures().count(versionOf(shape)); // files may be as long as a film
}

ShapePointers withOldPictures(KVPresentation *presentation)
{
    // Needs a presentation whose document still exists; both callers check that first. With an
    // empty set no shape is hashed, which keeps the walk cheap in the usual case.
    ShapePointers found;
    visitAllShapes(presentation->coreDocument(), [&found](AbstractShape *shape) {
        if (!oldPictures().empty() && hasOldPicture(shape))
            found.push_back(shape);
    });
    return found;
}

/// A picture on its way. It ends with its presentation.
class PictureJob : public QObject {
public:
    /// serial: of the step that changed the file, or 0.
    PictureJob(KVPresentation *presentation, const Request &request, uint32_t serial)
        : QObject(&presentation->notices())
        , m_presentation(presentation)
        , m_request(request)
        , m_serial(serial)
        , m_work([presentation] { return presentation->undo().GetTransDepth() > 0; })
        , m_expected(std::in_place, &presentation->saving(), &m_work)
    {
        // Shared by the worker and the closure that runs at the end, so the image lives as long as
        // either of them needs it.
        const auto picture = std::make_shared<QImage>();
        // The worker gets plain data only.
        const auto make = [picture, file = request.file, size = request.size](KPptBreakIO *work) { return Request { {}, file, size }.makePicture(work, picture.get()); };
        const QString title = withFile(QCoreApplication::translate("vyn_vynuil", "Painting “%1”"), request.file.name);
        // The job is still in use by this callback, hence deleteLater() and not delete. When the
        // user stops the work, nothing is shown or told and the pair stays in oldPictures(), so
        // expectOldPictures() can try again.
        m_work.start(title, make, [this, picture](HRESULT hr) {
            m_expected.reset();
            deleteLater();
            if (SUCCEEDED(hr))
                show(*picture);
            else if (hr != IoStoppedByUser)
                tellFailure(hr);
        });
    }

private:
    /// What shows that file here by now: undo may have brought another one back.
    ShapePointers objects() const
    {
        // The document may be gone while the presentation is still there; then there is nothing to
        // change.
        if (!m_presentation->coreDocument())
            return {};
        // A link concerns its own shape only. An embedded file may have been copied, so all shapes
        // with an old picture are taken and those with other bytes dropped below.
        ShapePointers found = m_request.file.isLinked ? ShapePointers { m_request.shape.get() } : withOldPictures(m_presentation);
        const auto isOther = [this](AbstractShape *object) {
            return !object || !KVynOleCoreObject::isObject(object) || (!m_request.file.isLinked && KVynOleCoreObject(object).file().bytes != m_request.file.bytes);
        };
        found.erase(std::remove_if(found.begin(), found.end(), isOther), found.end());
        return found;
    }

    void show(const QImage &picture)
    {
        // Rights and shapes are looked up now, not when the job began, as both may have changed
        // while the picture was made.
        const ShapePointers all = objects();
        if (all.empty() || !mayDo(m_presentation, RightEdit))
            return;
        KPresentationUndo &undo = m_presentation->undo();
        // If the file came in with step 7 and 7 is still the newest, the picture joins that step
        // and one undo takes back both. If the user has done something since, the newest is 8 and
        // the picture gets a step of its own.
        const bool isNext = !m_request.file.isLinked && undo.newestSerial() == m_serial;
        // Declared before `step`, so it is destroyed after it: the step closes while recording is
        // still off, and the redo steps survive.
        std::optional<TransactionLockGuard> unrecorded;
        if (undo.GetRedoCount() && !m_request.file.isLinked) // which a new step would end
            unrecorded.emplace(m_presentation->coreDocument(), true);
        KTransToolGuard step(m_presentation->GetTextTransactionTool(), kStep, isNext ? CommitMerge : CommitStep);
        for (AbstractShape *object : all) {
            // Taken before apply(), which changes the picture and with it the pair.
            const OldPicture old = versionOf(object);
            if (Request { ObjectRef<AbstractShape>(object), m_request.file }.apply(picture, false) == S_OK)
                step.done = 1;
            // An equal pair means the new picture is the same as the old one or was not put in. If
            // it stayed in the set, expectOldPictures() would start a job for it each time.
            if (versionOf(object) == old) // what changed isn't seen
                oldPictures().erase(old);
        }
    }

    /// Once for each file: people save often, and hundreds of objects may show it.
    void tellFailure(HRESULT why) const
    {
        // Removed so that a file that can't be painted isn't tried again by expectOldPictures().
        // This comes before the message, and happens even when the message was already shown.
        for (AbstractShape *object : objects())
            oldPictures().erase(versionOf(object));
        static const NamedText old { "“%1” was changed, but no program here can show it anew. The slide keeps its old picture." };
        // Lasts as long as the program. The identity of the document is part of the key, so a file
        // of the same name in another presentation is told of separately.
        static std::set<QString> told;
        if (m_presentation->coreDocument() && told.insert(m_presentation->coreDocument()->identity() + m_request.file.name).second)
            m_presentation->application()->showMessageBox(
                why == LinkedPartMissing && m_request.shape.get() ? KVynOleLinks::explain(why, m_request.shape.get()) : withFile(old.text(), m_request.file.name), BoxWarning);
    }

    KVPresentation *const m_presentation;
    const Request m_request;
    const uint32_t m_serial;
    KIOScheduler m_work;
    // Declared after m_work, whose address it holds, so it is destroyed first.
    std::optional<KPresentationSaving::Expected> m_expected;
};

}

// True for formats that are opened directly, without the outside converter, and aren't only
// written. An unknown suffix gives false, which sends the file to the converter.
bool isPaintedHere(const QString &path)
{
    const FileType *type = fileType(formatOfPath(path));
    return type && type->directions & FilterOpen && !isConverted(type->format) && !isExportFormat(type->format);
}

HRESULT pictureOfFile(const QString &path, IBreakIO *work, QImage *picture, const ShownPart &shown)
{
    if (isPaintedHere(path))
        return pictureOfSlide(path, shown.item.toInt(), picture);
    static const QStringList workbooks { QStringLiteral("xlsx"), QStringLiteral("xlsm"), QStringLiteral("xlsb"), QStringLiteral("xls"), QStringLiteral("ods"),
        QStringLiteral("csv") };
    // Both folders must outlive the last line that reads `made`, as the converted files lie in
    // them.
    const TemporaryFolder folder, copies;
    const bool isWorkbook = workbooks.contains(QFileInfo(path).suffix().toLower()) && copies.isValid();
    bool lacksPart = false;
    // A workbook is first cut down to the shown sheet. If that gives no copy and no part is
    // missing, it is converted to xlsx and tried once more; if that fails too, `source` stays
    // empty and the whole file is painted.
    QString made, source = isWorkbook ? copyOfShownSheet(path, copies.path(), shown, &lacksPart) : path;
    if (source.isEmpty() && !lacksPart && SUCCEEDED(runOdfConverter(path, "xlsx", folder.path(), work, &made)))
        source = copyOfShownSheet(made, copies.path(), shown, &lacksPart);
    if (lacksPart)
        return LinkedPartMissing; // no other one in its place
    const HRESULT hr = runOdfConverter(source.isEmpty() ? path : source, "png", folder.path(), work, &made);
    if (FAILED(hr))
        return hr;
    // 96 / 0.0254 is 3779.5, rounded up. A picture 960 pixels wide so measures 10 inches.
    constexpr int PerMeter = 3780; // 96 an inch, whatever this screen has
    *picture = trimmed(QImage(made, "PNG"));
    picture->setDotsPerMeterX(PerMeter);
    picture->setDotsPerMeterY(PerMeter);
    return picture->isNull() ? E_FAIL : S_OK;
}

// `known` is optional and works both ways: a picture in it is used instead of painting, and one
// painted here is put into it, so a caller with several objects of one file can paint once.
HRESULT updateObject(KVPresentation *presentation, AbstractShape *shape, const EmbeddedFile &now, ObjectPicture when, QImage *known)
{
    if (!presentation || !KVynOleCoreObject::isObject(shape))
        return E_INVALIDARG;
    Request request { ObjectRef<AbstractShape>(shape), now, KVynOleCoreObject(shape).contentSize() };
    const bool isIcon = KVynOleCoreObject(shape).isIcon(), isLater = when == ObjectPicture::Later && !isPaintedHere(now.name);
    QImage picture = known && !isIcon ? *known : QImage();
    // S_FALSE stands for not painted: it neither counts as a failure below nor writes to `known`.
    const HRESULT painted = isIcon || isLater || !picture.isNull() ? S_FALSE : request.makePicture(nullptr, &picture);
    if (known && painted == S_OK)
        *known = picture;
    // A link without a picture has nothing to store, so it ends here. An embedded object goes on,
    // and its new file is put in without one.
    if (FAILED(painted) && now.isLinked)
        return painted;
    {
        // The block closes this step before newestSerial() is asked for below, so that the job
        // gets the serial of this very step.
        KTransToolGuard step(presentation->GetTextTransactionTool(), kStep);
        const HRESULT hr = request.apply(picture, true);
        if (FAILED(hr))
            return hr;
        step.done = 1;
    }
    // PictureJob::objects() compares bytes with what the object holds, so the request must carry
    // them as they were stored.
    if (!now.isLinked)
        request.file.bytes = KVynOleCoreObject(shape).file().bytes; // files of old kinds get the object's class
    if (isLater && !isIcon) {
        // Must follow apply() and come before the job ends: the pair is the old picture with the
        // new file, and the job finds its embedded objects only through it.
        if (!now.isLinked)
            oldPictures().insert(versionOf(shape));
        // Nobody keeps the pointer. The job belongs to the notices of the presentation and deletes
        // itself when its work is done.
        new PictureJob(presentation, request, presentation->undo().newestSerial());
    }
    return S_OK;
}

void expectOldPictures(KVPresentation *presentation)
{
    std::set<QByteArray> files;
    if (!presentation->coreDocument())
        return;
    for (AbstractShape *shape : withOldPictures(presentation)) {
        const KVynOleCoreObject object(shape);
        // One job for each file is enough, as it updates every object that shows the file: three
        // copies of a chart start one. Icons are passed over before the insert, so they don't take
        // the place of an object that needs the picture.
        if (!object.isIcon() && files.insert(versionOf(shape).second).second)
            new PictureJob(presentation, { ObjectRef<AbstractShape>(shape), object.file(), object.contentSize() }, 0);
    }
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
        // When the path comes back the same as the link and no file lies there, the link leads
        // nowhere. This is found out before the user is asked anything.
        if (link == file.name && !QFileInfo(file.name).isFile())
            return STG_E_FILENOTFOUND;
        // Asked before the link is followed or the file read. A refusal is no error: S_FALSE, with
        // the object as it was.
        if (!Gate::ask(Asker::of(presentation), Wish::ReadFile, file.name))
            return S_FALSE;
        links::follow(shape);
    }
    QImage picture;
    HRESULT hr = Request { ObjectRef<AbstractShape>(shape), file }.makePicture(nullptr, &picture);
    if (FAILED(hr))
        return hr;
    // Opened only after the painting, so a file that can't be painted leaves no step behind.
    KTransToolGuard step(presentation->GetTextTransactionTool(), kStep);
    hr = object.SetContentDisplay(picture);
    step.done = SUCCEEDED(hr);
    return hr;
}
