// How the program reaches the reader of presentation files.
#include "core/base/com_object.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/markup/content_events.h"
#include "core/markup/document_passwords.h"
#include "core/markup/filter_service.h"
#include "core/markup/flat_package.h"
#include "core/markup/package_encryption.h"
#include "core/markup/zip_archive.h"
#include "core/paint/variant_image.h"
#include "modules/pptxrw/deck_reader.h"
#include "modules/pptxrw/deck_writer.h"
#include "modules/pptxrw/document_parts.h"
#include "core/markup/save_medium.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QFileInfo>
#include <QFile>

#include <cstring>
#include <limits>

using namespace pptxrw;
using namespace xml::literals;
using zbase::tv_stdptr;

static constexpr uint32_t kFirstFormat = 0xFFF00001; ///< opens all kinds of presentation packages
// Asks for one XML text instead of a zip archive, see PackageSnapshot::writeTo().
static constexpr uint32_t kFlatFormat = 0xFFF00010;

// What the caller gets for a fault found after unlocking. Faults without a case count as an
// unknown format.
static HRESULT resultOf(opc::PackageFault fault)
{
    switch (fault) {
    case opc::PackageFault::None: return S_OK;
    case opc::PackageFault::NotFound: return STG_E_FILENOTFOUND;
    case opc::PackageFault::NoAccess: return STG_E_ACCESSDENIED;
    case opc::PackageFault::Encrypted: return IoPasswordNeeded;
    default: return IoUnknownFormat;
    }
}

/// Packed, or written out as one text.
static std::unique_ptr<opc::Package> packageIn(const QByteArray &bytes, opc::PackageFault &fault)
{
    // The archive is tried first. Only bytes that are no package are looked at as flat text, and
    // if that yields no archive either, the first result and its fault stand. Otherwise the second
    // attempt sets the fault anew.
    std::unique_ptr<opc::Package> package = opc::Package::fromBytes(bytes, &fault);
    const QByteArray archive = fault == opc::PackageFault::NotAPackage ? opc::archiveOf(bytes) : QByteArray();
    return archive.isEmpty() ? std::move(package) : opc::Package::fromBytes(archive, &fault);
}

/// What a file was locked with.
struct PackageLock {
    // With readers this is the key of the document, which openReaders() finds with the typed
    // password. Without readers it is the typed password itself.
    QString password, hint;
    int keyBits = 256;
    DocumentReaders readers;
};

/// Asks for passwords until one fits.
static HRESULT unlock(const tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, PackageLock *lock, std::unique_ptr<opc::Package> &package)
{
    // Without somebody to ask, a locked file cannot be opened.
    if (!notifier)
        return IoPasswordNeeded;
    QByteArray bytes;
    // A file is read in place, while other media are first copied into memory. Null means that the
    // medium could not be read.
    const auto file = medium->kind == MediumFile ? opc::RandomAccess::file(QString::fromUtf16(medium->name))
        : readMedium(medium, &bytes)             ? opc::RandomAccess::memory(bytes)
                                                 : nullptr;
    if (!file)
        return STG_E_ACCESSDENIED;
    const opc::LockedPackage locked(file);
    std::shared_ptr<opc::RandomAccess> content;
    lock->hint = locked.hint();
    lock->keyBits = locked.keyBits();
    const QByteArray readers = locked.packedReaders();
    for (ZVALUE attempt = 0;; ++attempt) {
        // Goes both ways: it brings the hint to whoever asks for the password, and comes back with
        // the answer. It is made anew for each attempt.
        KVariant password(lock->hint);
        // Nobody types the key of a document that has readers. The program itself opens copies with it.
        if (!readers.isEmpty() && !attempt && notifier->onEvent(IKFilterEventNotify::DocumentKey, 0, &password) == S_OK
            && openReadersWithKey(readers, password.toQString(), &lock->readers)) {
            lock->password = password.toQString();
        } else {
            const HRESULT answer = notifier->onEvent(IKFilterEventNotify::OpenPassword, attempt, &password);
            // A plain E_FAIL is taken as a cancelled question. Other failures are passed on as
            // they are.
            if (FAILED(answer))
                return answer == E_FAIL ? IoStoppedByUser : answer;
            lock->password = readers.isEmpty() ? password.toQString() : openReaders(readers, password.toQString(), &lock->readers);
            // A password that fits no reader, or an empty one, leads to the next question with a
            // higher attempt number.
            if (lock->password.isEmpty())
                continue;
            // The password was right here, but the reader has no rights or the time is over, so
            // asking again would not help.
            if (!rightsOf(lock->readers) || isLastDayOver(lock->readers))
                return IoNoReadPermission;
        }
        const opc::Unlocked result = locked.unlock(lock->password, &content);
        // A way of locking that is not understood ends the loop, since no password could help. A
        // wrong password goes round again.
        if (result == opc::Unlocked::Unknown)
            return IoUnknownFormat;
        if (result == opc::Unlocked::Yes)
            break;
    }
    opc::PackageFault fault;
    package = opc::Package::fromAccess(content, fault);
    // The content may also be a presentation as flat text, which was locked like a packed one.
    if (fault == opc::PackageFault::NotAPackage)
        package = packageIn(content->read(0, content->size()), fault);
    return resultOf(fault);
}

// Opens the medium without a password. A locked package is reported through the fault, and the
// caller goes on with unlock().
static std::unique_ptr<opc::Package> openPackage(const tagFILTERMEDIUM *medium, opc::PackageFault &fault)
{
    // Stands for the case that readMedium() fails on something other than a file: the result is
    // null, and the caller can tell it from an unknown format.
    fault = opc::PackageFault::NoAccess;
    if (medium->kind == MediumFile) {
        std::unique_ptr<opc::Package> package = opc::Package::open(QString::fromUtf16(medium->name), &fault);
        // A file is opened by its name, without reading it whole. Only one that is no package is
        // read into memory, as it may be flat text.
        if (fault != opc::PackageFault::NotAPackage)
            return package;
    }
    QByteArray bytes;
    return readMedium(medium, &bytes) ? packageIn(bytes, fault) : nullptr;
}

// Gives null for objects that are no presentation of this program. The pointer holds no reference,
// so the caller must keep `target` alive while using it.
static KPresentation *presentationOf(IUnknown *target)
{
    const auto face = zbase::queryInterface<IPresentation>(target);
    return dynamic_cast<KPresentation *>(face.get());
}

namespace {

/// An open package, and what is to be said of it.
class PreparedDeck final : public zbase::KUnknown<IKPrepared> {
public:
    // Fills the document for about the given time and can be called again to go on. The first call
    // makes the reader for its target, and later calls continue with that reader, so they should
    // bring the same target.
    HRESULT fillSome(IUnknown *target, double seconds) override
    {
        KPresentation *presentation = target ? presentationOf(target) : nullptr;
        if (!presentation)
            return E_INVALIDARG;
        if (!m_reader) {
            // Done just once, before reading starts. A file opened without a password leaves the
            // passwords of the presentation alone.
            if (const auto passwords = lock.password.isEmpty() ? nullptr : passwordsOf(presentation)) {
                // It is saved as it was opened.
                passwords->setOpenPassword(lock.password);
                passwords->setHint(lock.hint);
                passwords->setKeyBits(lock.keyBits);
                passwords->setReaders(lock.readers);
            }
            m_reader = std::make_unique<DeckReader>(presentation, package.get());
            if (isWhole)
                m_reader->takeAll();
        }
        return m_reader->readDocument(seconds);
    }
    // Reads to the end in one go, then tells of damage. The reader is let go in any case, so a new
    // call would start from the beginning.
    HRESULT fill(IUnknown *target, IKFilterEventNotify *notifier) override
    {
        const HRESULT result = fillSome(target, std::numeric_limits<double>::infinity());
        // damage() asks the reader, so this must come before the reset. A successful result means
        // that there is one.
        if (SUCCEEDED(result))
            tellDamage(damage(), fileName, notifier);
        if (SUCCEEDED(result) && m_reader->isShortened())
            tellShortened(fileName, notifier);
        m_reader.reset();
        return result;
    }

    std::unique_ptr<opc::Package> package;
    QString fileName;
    PackageLock lock;
    bool isWhole = false; ///< see DeckReader::takeAll()

private:
    // Uses `package` through a plain pointer. Being declared after it, it is destroyed first.
    std::unique_ptr<DeckReader> m_reader; ///< while it fills a document

    QStringList damage() const
    {
        constexpr int MostLines = 5;
        QStringList damage = m_reader->damage();
        if (package->isCutOff())
            damage.prepend(cutOffText());
        else if (package->isDamaged())
            damage.prepend(QCoreApplication::translate("zav_markup", "Pictures or other parts of it may be missing."));
        // Seven lines from the reader and one put before them make 8, so `more` is 3: the first
        // five stay, and a sixth line tells of the other 3. Five lines or fewer stay as they are.
        if (const int more = damage.size() - MostLines; more > 0) {
            damage = damage.mid(0, MostLines);
            damage.append(QCoreApplication::translate("zav_markup", "%1 more slides are damaged, too.").arg(more));
        }
        return damage;
    }
};

}

// Opens the medium, asks for a password if needed, and hands out a PreparedDeck that can fill a
// presentation later. Nothing is read into a document yet.
MODULE_ENTRY HRESULT filterpluginImportPrepare(
    uint32_t, IKFilterEventNotify *notifier, tagFILTERMEDIUM *medium, IBreakIO *work, IKPrepared **out)
{
    if (!medium || !out)
        return E_INVALIDARG;
    const auto prepared = zbase::adoptPtr(new PreparedDeck);
    prepared->isWhole = wantsAll(notifier);
    opc::PackageFault fault = opc::PackageFault::None;
    prepared->package = openPackage(medium, fault);
    // Replaces the package with the unlocked one. `fault` keeps its value, so a later lack of a
    // presentation part is reported as NotHandled.
    const HRESULT opened
        = fault == opc::PackageFault::Encrypted ? unlock(medium, notifier, &prepared->lock, prepared->package) : S_OK;
    if (FAILED(opened))
        return opened;
    // A package of another program opens well but has no presentation part. NotHandled tells that
    // apart from a medium that could not be read.
    if (!prepared->package || presentationPart(*prepared->package).isEmpty())
        return fault == opc::PackageFault::NoAccess ? STG_E_ACCESSDENIED : NotHandled;
    if (work && notifier && !prepared->package->warmUp(work))
        return IoStoppedByUser;
    if (medium->kind == MediumFile)
        prepared->fileName = QFileInfo(QString::fromUtf16(medium->name)).fileName();
    *out = tv_stdptr<IKPrepared>(prepared.get()).detach();
    return S_OK;
}

namespace {

/// Passes on what is written once it knows where to. Tells how much that was, and stops when the work is cancelled: a film
/// may take long.
class LaterDevice : public QIODevice {
public:
    // Unbuffered, so that each write comes to writeData() at once with its full size, which the
    // search for holes depends on.
    LaterDevice() { open(QIODevice::WriteOnly | QIODevice::Unbuffered); }
    bool isSequential() const override { return true; }
    // Must be called before the first write, which fails without a target. Neither pointer is
    // owned, so both have to outlive the writing.
    void lead(QIODevice *target, IBreakIO *work)
    {
        m_target = target;
        m_work = work;
    }
    // Divides the progress, so it must not be 0.
    int64_t expected = 1; ///< about so many bytes

private:
    qint64 readData(char *, qint64) override { return -1; }
    qint64 writeData(const char *data, qint64 size) override
    {
        // Cancelling looks like a failed write to the package writer. PackageSnapshot::writeTo()
        // tells the two apart afterwards.
        if (!m_target || (m_work && m_work->IsCancelled()))
            return -1;
        const qint64 written = isHole(data, size) && leaveHole(size) ? size : m_target->write(data, size);
        // A failed write gives -1, which must not lower the count.
        m_done += std::max<qint64>(written, 0);
        // The expected size is an estimate, so the share is held at 99. With 200 expected, 50
        // bytes give 25, and 300 still give 99.
        if (m_work)
            m_work->SetProgressPercent(uint64_t(std::min<int64_t>(m_done * 100 / expected, 99)));
        return written;
    }

    static bool isHole(const char *data, qint64 size)
    {
        constexpr qint64 Least = 1 << 16;
        // Compares the block with itself moved by one byte. If the first byte is zero and each
        // equals the next, all are zero. The size is checked first, so data[0] exists.
        return size >= Least && !data[0] && !memcmp(data, data + 1, size_t(size - 1));
    }
    /// What takes no room in a stranger's film takes none here either. The list of parts follows, so the file gets its length.
    bool leaveHole(qint64 size)
    {
        // Other devices cannot skip ahead like this, so they get the zeros written out.
        auto *const file = qobject_cast<QFile *>(m_target);
        return file && file->seek(file->pos() + size);
    }

    QIODevice *m_target = nullptr;
    IBreakIO *m_work = nullptr;
    int64_t m_done = 0;
};

/// The parts of a file before they are packed.
class PackageSnapshot final : public zbase::KUnknown<IKSnapshot> {
public:
    // Has to be called first. The passwords are copied now, so a later change in the presentation
    // does not reach this snapshot.
    HRESULT take(KPresentation *presentation, uint32_t format)
    {
        // The values stand in the order of the fields of PackageLock.
        if (const auto passwords = passwordsOf(presentation))
            m_lock = { passwords->openPassword(), passwords->hint(), passwords->keyBits(), passwords->readers() };
        m_isFlat = format == kFlatFormat;
        m_writer = std::make_unique<DeckWriter>(presentation, m_package);
        return m_writer->writeDocument(format);
    }
    // Gives S_FALSE while there is more to describe. Once done, the writer is let go, and further
    // calls return S_OK at once.
    HRESULT describe(double seconds) override
    {
        if (m_writer && m_writer->writeMore(seconds))
            return S_FALSE;
        m_writer.reset();
        return S_OK;
    }
    int64_t size() override
    {
        // A fixed allowance on top of what the package writer counts. It also keeps the expected
        // size from being 0.
        constexpr int64_t Words = 1 << 20;
        return Words + m_package.size();
    }
    HRESULT write(tagFILTERMEDIUM *medium, IBreakIO *work) override
    {
        // With endless time this finishes the description, which must be complete before the size
        // is taken and the package is written.
        describe(std::numeric_limits<double>::infinity()); // unless somebody did
        m_device.expected = size();
        const opc::PackageKey key { m_lock.password, m_lock.hint, m_lock.keyBits, packedReaders(m_lock.readers, m_lock.password) };
        if (!m_lock.readers.isEmpty() && key.readers.isEmpty()) // nobody could open it any more
            return E_FAIL;
        return medium ? opc::saveTo(medium, key, [&](QIODevice *device) { return writeTo(device, work); }, m_device.expected) : E_INVALIDARG;
    }

private:
    HRESULT writeTo(QIODevice *device, IBreakIO *work)
    {
        QBuffer archive;
        archive.open(QIODevice::WriteOnly);
        // Flat text is made from a finished archive, so that one goes into memory first. Packed
        // files go straight to the device.
        m_device.lead(m_isFlat ? &archive : device, work);
        if (!m_package.finish())
            return work && work->IsCancelled() ? IoStoppedByUser : STG_E_WRITEFAULT;
        if (!m_isFlat)
            return S_OK;
        // The archive just written is opened again, as writeFlat() works from a readable package.
        const std::unique_ptr<opc::Package> package = opc::Package::fromBytes(archive.data());
        return package && opc::writeFlat(*package, device) ? S_OK : STG_E_WRITEFAULT;
    }

    // The order matters: m_package is given the address of m_device, and m_writer works on
    // m_package. They are destroyed the other way round.
    LaterDevice m_device;
    opc::PackageWriter m_package { &m_device };
    std::unique_ptr<DeckWriter> m_writer; ///< while there is more to describe
    PackageLock m_lock;
    bool m_isFlat = false;
};

}

// Hands the snapshot over with its reference. On failure `out` is left as it was, and the snapshot
// is released.
MODULE_ENTRY HRESULT filterpluginExportSnapshot(uint32_t id, IKFilterEventNotify *, IUnknown *source, IKSnapshot **out)
{
    KPresentation *presentation = source ? presentationOf(source) : nullptr;
    if (!presentation || !out)
        return E_INVALIDARG;
    auto snapshot = zbase::adoptPtr(new PackageSnapshot);
    const HRESULT result = snapshot->take(presentation, id);
    if (SUCCEEDED(result))
        *out = snapshot.detach();
    return result;
}

MODULE_ENTRY HRESULT readDesignFile(uint32_t, const tagFILTERMEDIUM *medium, IUnknown *target, ZVALUE, int)
{
    tv_stdptr<IKPrepared> prepared;
    // Nobody can be asked here, so a locked file fails with IoPasswordNeeded. The cast is only for
    // the signature, as the medium is just read.
    const HRESULT result = filterpluginImportPrepare(0, nullptr, const_cast<tagFILTERMEDIUM *>(medium), nullptr, prepared.put());
    // A result that is neither S_OK nor a failure left no prepared deck to fill, so it is turned
    // into an error.
    return result == S_OK ? prepared->fill(target, nullptr) : FAILED(result) ? result : IoUnknownFormat;
}

// Makes one master, layout or theme from a single piece of markup, taken from the stream if there
// is one and from the file at `path` otherwise.
MODULE_ENTRY HRESULT readVynObjectFromXml(CreateVynObjectParam *param)
{
    KPresentation *presentation = param && param->presentation ? presentationOf(param->presentation) : nullptr;
    if (!presentation)
        return E_INVALIDARG;
    QByteArray markup;
    if (param->stream) {
        markup = readWholeStream(param->stream);
    } else {
        QFile file(param->path);
        if (!file.open(QIODevice::ReadOnly))
            return STG_E_FILENOTFOUND;
        markup = file.readAll();
    }
    // There is no package around the markup, so the reader gets null for it, and the calls below
    // pass an empty part name.
    DeckReader reader(presentation, nullptr);
    switch (param->objectKind) {
    case CreateVynObjectParam::SlideMaster: return reader.readMaster(markup, {}, param->index, nullptr);
    case CreateVynObjectParam::SlideLayout:
        // A layout belongs to a master, so it cannot be read without one.
        return param->master ? reader.readLayout(markup, {}, param->master, param->index, nullptr) : E_INVALIDARG;
    case CreateVynObjectParam::NotesMaster: {
        tv_stdptr<INotesMaster> master;
        // The page must exist before readPage() can fill it, unlike slide masters and layouts,
        // which the reader is given just an index for.
        const HRESULT result = presentation->createNotesMaster(master.put(), 0);
        return FAILED(result) ? result : reader.readPage(markup, {}, master.get());
    }
    case CreateVynObjectParam::HandoutMaster: {
        tv_stdptr<IHandoutMaster> master;
        const HRESULT result = presentation->createHandoutMaster(master.put(), 0);
        return FAILED(result) ? result : reader.readPage(markup, {}, master.get());
    }
    case CreateVynObjectParam::Theme: {
        // The theme goes to the first one given, in the order slide master, notes master, handout
        // master.
        IMasterBase *target = param->master;
        if (!target && param->notesMaster)
            target = param->notesMaster;
        if (!target)
            target = param->handoutMaster;
        return target ? reader.readTheme(markup, {}, target) : E_INVALIDARG;
    }
    }
    return E_INVALIDARG;
}
