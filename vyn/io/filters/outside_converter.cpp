/*
 * Opens and saves presentations in formats that an office suite on this machine has to convert. On
 * the way in, convertOdfPresentation() asks for consent, unlocks the file if need be, has a pptx
 * made, turns links to nearby files into relative ones and hands the result to the module pptxrw.
 * On the way out, takeConverted() takes a pptx snapshot, and ConvertedSnapshot::write() has it
 * written, prepared and converted before it replaces the target. What is made on the way lies in
 * temporary folders, and a step begins only when the one before it has succeeded.
 */
#include "vyn/io/filters/outside_converter.h"

#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/filter_medium.h"
#include "core/base/link_address.h"
#include "core/base/module_loader.h"
#include "core/base/new_file.h"
#include "core/base/ptr.h"
#include "core/base/temporary_files.h"
#include "core/markup/content_events.h"
#include "core/markup/document_passwords.h"
#include "core/markup/open_document_lock.h"
#include "core/markup/package.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/closed_room.h"
#include "core/runtime/name_list.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/outside_program.h"
#include "vyn/io/filters/plain_forms.h"
#include "vyn/io/registration.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <QUrl>

#include <unistd.h>

using zbase::tv_stdptr;

namespace {

/// Files with a password are opened here: what stands in the command line, every account of the machine can read.
HRESULT unlockedCopy(const QString &file, IKFilterEventNotify *notifier, const QString &folder, QString *copy)
{
    const QString own = folder + QLatin1Char('/') + QFileInfo(file).fileName();
    const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(file));
    // What is no zip archive, or has no lock, needs no password.
    if (!archive || !opc::isLockedOpenDocument(*archive)) {
        // In a closed room not even the administrator can enter other people's folders. Films beside the file are found only from there.
        const bool isLocked = ::geteuid() == 0 && QFileInfo(file).ownerId() != 0;
        *copy = isLocked ? own : file;
        return isLocked ? copyWholeFile(file, own, FileRights::OwnerOnly) : S_OK;
    }
    *copy = own;
    // Asks until a password fits or something fails. attempt is 0 for the first question and grows
    // with each wrong password. Each round truncates the copy, so nothing of a failed try is left
    // in it.
    for (int attempt = 0;; ++attempt) {
        KVariant password;
        const HRESULT answer = notifier ? notifier->onEvent(IKFilterEventNotify::OpenPassword, attempt, &password) : IoPasswordNeeded;
        // A plain E_FAIL from the notifier is taken as people's wish to stop; other failures are
        // passed on as they are.
        if (FAILED(answer))
            return answer == E_FAIL ? IoStoppedByUser : answer;
        QFile plain(*copy);
        if (!plain.open(QIODevice::WriteOnly | QIODevice::Truncate))
            return STG_E_WRITEFAULT;
        const opc::Unlocked result = opc::unlockOpenDocument(*archive, password.toQString(), &plain);
        if (result == opc::Unlocked::Unknown)
            return IoCipherA;
        if (result == opc::Unlocked::Yes)
            return S_OK;
    }
}

}

void removeSocketsOfSuites()
{
    // Linux lists the bound sockets here with their paths. If the list can't be read, names is
    // empty and nothing is removed, since the socket of a running suite could not be told from one
    // left behind.
    QFile alive(QStringLiteral("/proc/net/unix"));
    const QByteArray names = alive.open(QIODevice::ReadOnly) ? alive.readAll() : QByteArray();
    for (const QFileInfo &socket : QDir(QStringLiteral("/tmp")).entryInfoList({ QStringLiteral("OSL_PIPE_*") }, QDir::System)) {
        if (!names.isEmpty() && !names.contains(QFile::encodeName(socket.filePath())))
            QFile::remove(socket.filePath());
    }
}

// The result is called after the input: "talk.v2.odp" and "pptx" give "talk.v2.pptx" in the
// folder. Just E_FAIL earns a second start; a missing program or a cancel ends the loop at once.
HRESULT runOdfConverter(const QString &file, const char *kind, const QString &folder, IBreakIO *work, QString *made)
{
    const TemporaryFolder profiles;
    if (!profiles.isValid())
        return STG_E_WRITEFAULT;
    // With a new profile the suites begin anew by themselves, and stumble over their socket of before, which is called after its place.
    constexpr int MostStarts = 2;
    HRESULT hr = E_FAIL;
    for (int start = 0; start < MostStarts && hr == E_FAIL; ++start) {
        const QString profile = profiles.filePath(QString::number(start));
        // The second start gets the profile of the first under another name, "1" instead of "0":
        // what is set up already is kept, while the socket gets a new name.
        if (!(start ? QDir().rename(profiles.filePath(QString::number(start - 1)), profile) : QDir().mkdir(profile)))
            return STG_E_WRITEFAULT;
        // commandOf() fills one kind of gap into a word, the first in this order that it finds
        // there.
        const CommandGaps gaps = { { QLatin1String("{profile}"), profile }, { QLatin1String("{folder}"), folder },
            { QLatin1String("{kind}"), QLatin1String(kind) }, { QLatin1String("{file}"), file } };
        hr = runOutsideProgram(QStringLiteral("Support/ConverterCommand"), gaps, work);
        removeSocketsOfSuites();
    }
    *made = folder + QLatin1Char('/') + QFileInfo(file).completeBaseName() + QLatin1Char('.') + QLatin1String(kind);
    // A suite that a file has taken over could leave a link to what it can't see itself.
    const QFileInfo result(*made);
    // isFile() follows links, hence the separate test. An empty file counts as none, so a suite
    // that reports success without a result ends as E_FAIL.
    const bool isMade = result.isFile() && !result.isSymLink() && result.size();
    return SUCCEEDED(hr) && !isMade ? E_FAIL : hr;
}

// An OpenDocument package starts with an uncompressed entry "mimetype". Its zip header takes 30
// bytes, the name 8 and the type 47, so 85 bytes are enough to know it.
constexpr int kBeginning = 100;

bool isForeignPresentation(const QString &name, const QByteArray &beginning)
{
    // Templates match too, since their type begins with the same words.
    return isConverted(formatOfPath(name)) || beginning.left(kBeginning).contains("mimetypeapplication/vnd.oasis.opendocument.presentation");
}

static bool isForeign(const QString &path)
{
    QFile file(path);
    // A file that can't be opened is judged by its name alone.
    return isForeignPresentation(path, openToRead(file) ? file.read(kBeginning) : QByteArray());
}

/// The suites fetch whatever a file names, also from this computer.
static bool mayConvert(IKFilterEventNotify *notifier)
{
    if (ClosedRoom::hidesFiles())
        return true;
    KVariant question(QCoreApplication::translate("vyn_vyncore",
        "Another program has to convert “%1”. It may fetch files of this computer, and from the network, if the presentation names them. Do you trust whoever made it?"));
    // Without a notifier nobody can agree, and any answer but S_OK is a no.
    return notifier && notifier->onEvent(IKFilterEventNotify::Question, 0, &question) == S_OK;
}

/// With other parts, and other targets of what leads outside. Untouched where that changes nothing.
static HRESULT writeAnew(const QString &file, std::unique_ptr<opc::Package> package, const QHash<QString, QByteArray> &changed, const std::function<QString(const QString &)> &moved)
{
    // The first pass collects the relationships with their new targets and finds out whether
    // anything differs; nothing is written before that. moved() sees external targets only, as the
    // others name parts of the package.
    QHash<QString, opc::Relationships> ways;
    bool isOther = !changed.isEmpty();
    for (const QString &part : package->partNames()) {
        for (opc::Relationship way : package->relationships(part)) {
            const QString target = way.external ? moved(way.target) : way.target;
            isOther = isOther || target != way.target;
            way.target = target;
            ways[part].append(way);
        }
    }
    if (!isOther)
        return S_OK;
    QFile copy(file + QLatin1String(".new"));
    if (!copy.open(QIODevice::WriteOnly | QIODevice::Truncate))
        return STG_E_WRITEFAULT;
    opc::PackageWriter writer(&copy);
    writer.setRelationships({}, package->relationships({}));
    for (const QString &part : package->partNames()) {
        // Unchanged parts come from the old package, so it has to stay open until the writer has
        // finished.
        writer.add(part, package->contentType(part), changed.contains(part) ? zbase::byteSource(changed.value(part)) : package->source(part));
        writer.setRelationships(part, ways.value(part));
    }
    const bool isWhole = writer.finish() && copy.flush();
    package.reset();
    // QFile::rename() doesn't overwrite, so the old file is removed first, and only once the new
    // one is complete.
    return isWhole && QFile::remove(file) && copy.rename(file) ? S_OK : STG_E_WRITEFAULT;
}

/// The suites write into links where the file lies here, and whoever gets it next would know people's folders.
static HRESULT forgetFolder(const QString &file, const QString &folder)
{
    std::unique_ptr<opc::Package> package = opc::Package::open(file);
    const auto besideIt = [near = folder.section(QLatin1Char('/'), 0, 1) + QLatin1Char('/'), folder](const QString &target) {
        const QUrl address(target);
        const QString path = address.toLocalFile(), place = address.hasFragment() ? QLatin1Char('#') + address.fragment(QUrl::FullyEncoded) : QString();
        return path.startsWith(near) ? linkToFile(QDir(folder).relativeFilePath(path)) + place : target;
    };
    return package ? writeAnew(file, std::move(package), {}, besideIt) : S_OK; // its reader tells what is wrong
}

HRESULT convertOdfPresentation(uint32_t, IKFilterEventNotify *notifier, tagFILTERMEDIUM *medium, IBreakIO *work, IKPrepared **out)
{
    // Decided before anybody is asked anything, so a file that needs no converting brings up no
    // question.
    if (!medium || medium->kind != MediumFile || !out || !isForeign(bstrToQString(medium->name)))
        return NotHandled;
    if (!mayConvert(notifier))
        return IoStoppedByUser;
    // The unlocked copy gets a folder of its own, apart from the one where the suite puts its
    // result.
    const TemporaryFolder folder, plain;
    QString file, made;
    HRESULT hr = unlockedCopy(bstrToQString(medium->name), notifier, plain.path(), &file);
    if (SUCCEEDED(hr))
        hr = runOdfConverter(file, "pptx", folder.path(), work, &made);
    // The links are relative to where the suite found its input, which is the folder of the
    // original or of its copy.
    if (SUCCEEDED(hr))
        hr = forgetFolder(made, QFileInfo(file).path());
    // No suite is installed. With a notifier people are told so here, and IoAlreadyTold says that
    // it has been done; without one, E_NOTIMPL goes back to the caller below.
    if (hr == E_NOTIMPL && notifier) {
        KVariant text(withFile(QCoreApplication::translate("vyn_vyncore",
            "“%1” can only be opened with the help of an office suite that knows its format, such as LibreOffice. Install it, and open the file again."),
            bstrToQString(medium->name)));
        return notifier->onEvent(IKFilterEventNotify::FatalMessage, 0, &text) == S_FALSE ? IoNoAcceptor : IoAlreadyTold;
    }
    if (FAILED(hr))
        return hr;
    tagFILTERMEDIUM converted;
    const KFilterMediumGuardian guardian(converted);
    converted.kind = MediumFile;
    converted.name = bstrFrom(made);
    KModule reader(QStringLiteral("pptxrw"));
    auto *prepare = reader.load() ? reader.resolve<FilterPrepare>("filterpluginImportPrepare") : nullptr;
    // From here on it is read like any pptx, with the caller's own notifier, work and out.
    return prepare ? prepare(0, notifier, &converted, work, out) : E_FAIL;
}

/// Their own format has no mark for hidden charts and tables, which everybody would see there, nor for the way of columns. root: stands for the whole disk.
static HRESULT prepareForSuite(const QString &file, const QString &root)
{
    // "file:a.png" lies beside the presentation. The suites would name a part of their file that isn't there, and refuse to open it.
    static const QRegularExpression onDisk(QStringLiteral("^file://(localhost)?(?=/)")), beside(QStringLiteral("^(file:)+(?![/\\\\])"));
    std::unique_ptr<opc::Package> package = opc::Package::open(file);
    QHash<QString, QByteArray> changed;
    for (const QString &part : package ? package->partNames() : QStringList()) {
        if (!part.startsWith(QLatin1String("ppt/slides/slide")))
            continue;
        const QByteArray slide = package->read(part), shown = withTurnedTables(withoutHiddenFrames(slide));
        // Only slides that differ are entered, so that writeAnew() can leave the file alone when
        // there is nothing to do.
        if (shown != slide)
            changed.insert(part, shown);
    }
    const auto below = [folder = QUrl::fromLocalFile(root).toString(QUrl::FullyEncoded)](QString target) { return target.replace(onDisk, folder).remove(beside); };
    return package ? writeAnew(file, std::move(package), changed, below) : S_OK;
}

namespace {

/// By way of a document whose shapes the suites don't forget.
HRESULT makeUniform(const QString &file, const QString &folder, IBreakIO *work, QString *made)
{
    // Two conversions: first to a flat document, which withPlainForms() changes as text, then from
    // that to the format asked for.
    QString flat;
    HRESULT hr = runOdfConverter(file, "fodp", folder, work, &flat);
    if (FAILED(hr))
        return hr;
    QFile document(flat);
    const QByteArray plain = document.open(QIODevice::ReadOnly) ? withPlainForms(document.readAll()) : QByteArray();
    document.close();
    // Opened anew with Truncate, as the new text may be shorter than the old. A failed read leaves
    // plain empty and ends here too.
    if (plain.isEmpty() || !document.open(QIODevice::WriteOnly | QIODevice::Truncate) || document.write(plain) != plain.size() || !document.flush())
        return STG_E_WRITEFAULT;
    hr = runOdfConverter(flat, "uof", folder, work, made);
    QFile result(*made);
    // write() tests the other formats as zip archives, which doesn't suit this one, so its name
    // has to turn up in the first 1000 bytes.
    return FAILED(hr) ? hr : result.open(QIODevice::ReadOnly) && result.read(1000).contains("uof:UOF") ? S_OK : E_FAIL;
}

/// A presentation as the suites read it, which they turn into their own format.
class ConvertedSnapshot final : public zbase::KUnknown<IKSnapshot> {
public:
    ConvertedSnapshot(VySaveFormat format, tv_stdptr<IKSnapshot> source)
        : m_format(format)
        , m_source(std::move(source))
    {
    }
    HRESULT describe(double seconds) override { return m_source->describe(seconds); }
    int64_t size() override { return m_source->size(); }
    HRESULT write(tagFILTERMEDIUM *medium, IBreakIO *work) override
    {
        if (!medium || medium->kind != MediumFile)
            return E_INVALIDARG;
        const TemporaryFolder root;
        // If the name is a link, the folder of its target counts. For "/home/me/talk.odp" and the
        // root "/tmp/r" the pptx lies in "/tmp/r/home/me", which matches the links that
        // prepareForSuite() moves below the same root.
        const QString path = bstrToQString(medium->name), nameless = QFile::symLinkTarget(path);
        // The suites write the way from the presentation to its films, so it lies there as it will on the disk.
        const QString folder = root.path() + QFileInfo(nameless.isEmpty() ? path : nameless).absolutePath(), plain = folder + QLatin1String("/presentation.pptx");
        if (!root.isValid() || !QDir().mkpath(folder))
            return STG_E_WRITEFAULT;
        tagFILTERMEDIUM source;
        const KFilterMediumGuardian guardian(source);
        source.kind = MediumFile;
        source.name = bstrFrom(plain);
        HRESULT hr = m_source->write(&source, work);
        if (SUCCEEDED(hr))
            hr = prepareForSuite(plain, root.path());
        QString made;
        const bool isUniform = m_format == FormatUof;
        // extension + 1 leaves out the first character, because runOdfConverter() puts the dot
        // itself.
        if (SUCCEEDED(hr))
            hr = isUniform ? makeUniform(plain, folder, work, &made) : runOdfConverter(plain, fileType(m_format)->extension + 1, folder, work, &made);
        if (FAILED(hr))
            return hr;
        // The target is touched here for the first time, so a failure before this leaves the old
        // file as it was.
        return isUniform || opc::ZipArchive::open(opc::RandomAccess::file(made)) ? zReplaceFile(path, made) : STG_E_WRITEFAULT;
    }

private:
    const VySaveFormat m_format;
    const tv_stdptr<IKSnapshot> m_source;
};

/// The suites would ask nobody for its password. Who exports it knows that these files have none.
class WithoutPassword {
public:
    explicit WithoutPassword(IUnknown *document)
    {
        const auto presentation = zbase::queryInterface<IPresentation>(document);
        m_passwords = passwordsOf(presentation.get());
        if (!m_passwords)
            return;
        // Both are read before the password is cleared, and the destructor sets the readers last:
        // should setOpenPassword() change them, the saved ones still win.
        m_readers = m_passwords->readers();
        m_password = m_passwords->openPassword();
        m_passwords->setOpenPassword({});
    }
    ~WithoutPassword()
    {
        if (!m_passwords)
            return;
        m_passwords->setOpenPassword(m_password);
        m_passwords->setReaders(m_readers);
    }
    WithoutPassword(const WithoutPassword &) = delete;
    WithoutPassword &operator=(const WithoutPassword &) = delete;

private:
    tv_stdptr<IKDocumentPasswords> m_passwords;
    QString m_password;
    DocumentReaders m_readers;
};

HRESULT takeConverted(uint32_t id, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out)
{
    const FileType *type = fileTypeById(id);
    KModule writer(QStringLiteral("pptxrw"));
    auto *take = writer.load() ? writer.resolve<FilterSnapshot>("filterpluginExportSnapshot") : nullptr;
    tv_stdptr<IKSnapshot> source;
    // Has to live across take(), so that the snapshot is made while the password is off. The
    // document gets it back when this returns, after a failure too.
    const WithoutPassword open(document);
    // The snapshot is a pptx whatever id asks for; id picks the format that write() converts to.
    // An unknown id or a missing module gives E_FAIL, and out isn't set.
    const HRESULT hr = type && take ? take(fileType(FormatPptx)->filterId, notifier, document, source.put()) : E_FAIL;
    if (SUCCEEDED(hr))
        *out = new ConvertedSnapshot(type->format, source);
    return hr;
}

}

void registerConverter()
{
    // The entries have the same names as those of pptxrw, so both modules are resolved alike.
    zbase::registerBuiltinModule(QStringLiteral("converter"),
        { zbase::moduleEntry("filterpluginImportPrepare", convertOdfPresentation), zbase::moduleEntry("filterpluginExportSnapshot", takeConverted) });
}
