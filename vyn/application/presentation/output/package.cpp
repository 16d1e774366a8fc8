#include "vyn/application/presentation/output/package.h"

#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/filter_medium.h"
#include "core/base/link_address.h"
#include "core/base/new_file.h"
#include "core/base/playable_medium.h"
#include "core/base/real_path.h"
#include "core/base/temporary_files.h"
#include "core/base/variant.h"
#include "core/drawing/data_mgr.h"
#include "core/markup/document_passwords.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/resource_file.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QMap>
#include <QMimeDatabase>
#include <QRegularExpression>

using zbase::tv_stdptr;

namespace {

/// Files that the presentation plays or shows, as opposed to those that a click opens.
QStringList playedFiles(KVPresentation *presentation)
{
    const QString folder = QFileInfo(presentation->fullPath()).absolutePath();
    QStringList files;
    eachShownAddress(presentation, [&](const QString &file) {
        files += meantFile(file, folder, *placesOf(presentation));
        return file;
    }, LinkedPictures::Seen);
    return files;
}

/// As people would copy it, with its date.
HRESULT copyFile(const QString &path, const QString &target)
{
    const HRESULT hr = copyWholeFile(path, target);
    if (QFile copy(target); SUCCEEDED(hr) && copy.open(QIODevice::ReadOnly))
        copy.setFileTime(QFileInfo(path).lastModified(), QFileDevice::FileModificationTime);
    return hr;
}

/// In a shared folder, others may put a link to private files in the place of what people chose, also while this runs.
HRESULT copyChosenFile(const QString &real, const QString &target)
{
    QFile file(real);
    if (!QFileInfo(real).isFile() || !file.open(QIODevice::ReadOnly))
        return copyFile(real, target); // tells why it can't be read
    const QString held = pathOfNameless(file);
    return QFile::symLinkTarget(held) == real ? copyFile(held, target) : FileChanged;
}

/// Of a file on any system. Codes in it are no way elsewhere.
QString nameIn(const QString &address)
{
    static const QRegularExpression separator(QStringLiteral("[/\\\\]"));
    return pathOfLink(address.section(separator, -1)).section(separator, -1);
}

bool isPicture(const QString &path)
{
    return QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchContent).name().startsWith(QLatin1String("image/"));
}

/// Whether the file was found by all of a link, not just by the name at its end.
bool isWayTo(const QString &file, const QString &address, const QString &folder)
{
    const QStringList spellings { address, pathOfLink(address), QString(address).replace(QLatin1Char(' '), QLatin1String("%20")),
        QString(address).replace(QLatin1Char('\\'), QLatin1Char('/')) };
    const auto leadsThere = [&](const QString &way) { return QDir::isRelativePath(way) && QFileInfo(QDir(folder), way).absoluteFilePath() == file; };
    return isRelativeLink(address) && std::any_of(spellings.begin(), spellings.end(), leadsThere);
}

/// Of what lies elsewhere or was only guessed, just what people see or hear, and let the presentation read. The path of another place
/// finds any file of its name here: who clicks may have to go there, but only people's own links take it along. Where they keep
/// everything, that goes for all clicks: a stranger's may lead to whatever lies there.
bool belongsTo(KVPresentation *presentation, const QString &link, const QString &file, bool isPlayed)
{
    const drawing::LinkFolder &places = *placesOf(presentation);
    const QString folder = QFileInfo(presentation->fullPath()).absolutePath(), real = realPath(file), address = places.meaningOf(link);
    const Asker asker = Asker::of(presentation);
    const bool isChosen = Gate::isAllowed(asker, Wish::OwnLink, QUrl::fromLocalFile(real).toString(QUrl::FullyEncoded));
    const bool isOurs = isPlayed || isChosen || (!places.hasMoved(nameOfClick(address)) && isWayTo(file, address, folder));
    const bool isFilm = isPlayed && isPlayableFile(real) && (!places.isOfStranger(link, folder) || places.isChosen(link, file));
    const bool isRead = Gate::isAllowed(asker, Wish::ReadFile, real) && places.isChosen(link, file);
    const auto wasShown = [&asker](const QString &file) { return Gate::isAllowed(asker, Wish::ShowFile, file); };
    const bool isAllowed = isPlayed && (isRead || (!hasParts(real) && (wasShown(real) || wasShown(drawing::markOfLink(link, real)))));
    // Where people keep everything, the films that they linked go along, but nothing that others may have guessed.
    const auto came = isPlayed ? cameAlong : cameWithTalk;
    const bool isSeen = (isFilm && places.isChosen(link, file)) || isAllowed || (isChosen && !isPlayed) || came(real, folder) || cameToBackup(real, presentation->fullPath(), came);
    if (isOurs && isSeen && !isExactLink(address) && liesBeside(real, folder))
        return true;
    return !real.contains(QLatin1String("/.")) && isAllowed && (isFilm || isPicture(real));
}

/// By address in the presentation.
QMap<QString, QString> filesByAddress(KVPresentation *presentation)
{
    const QFileInfo own(presentation->fullPath());
    const drawing::LinkFolder &places = *placesOf(presentation);
    QMap<QString, QString> files;
    eachAddress(presentation, [&](const QString &address) {
        const QString clicked = meaningOfClick(address, places), file = address.isEmpty() ? QString() : meantFile(clicked, own.absolutePath(), places);
        if (!file.isEmpty() && file != own.absoluteFilePath())
            files.insert(address, file);
        return address;
    }, LinkedPictures::Seen);
    return files;
}

/// By address, media that aren't where the presentation looks for them: the file of that name in the folder, or nothing. What lies on a server isn't lost.
QMap<QString, QString> lostMedia(KVPresentation *presentation, const QString &location)
{
    const QString own = QFileInfo(presentation->fullPath()).absolutePath();
    QMap<QString, QString> lost;
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(presentation->coreDocument()->getDrawingDataManager(data.put())))
        return lost;
    for (const auto &medium : data->media()) {
        const QString address = medium->data() ? QString() : medium->text(MediaLink);
        if (address.isEmpty() || !isFileLink(address) || !meantFile(address, own, *placesOf(presentation)).isEmpty())
            continue;
        const QString found = QDir(location).absoluteFilePath(nameIn(address));
        lost.insert(address, !location.isEmpty() && liesBeside(found, location) && isPlayableFile(found) ? realPath(found) : QString());
    }
    return lost;
}

/// What the files of one package are called: those of the same name from different folders must not replace each other, and
/// memory sticks and other systems must take them.
class PackageNames {
public:
    /// The file's own one, if it is free.
    QString nameFor(const QString &path, QString wanted)
    {
        const auto known = m_names.constFind(path);
        if (known != m_names.constEnd())
            return known.value();
        static const QRegularExpression refused(QStringLiteral("[\\x01-\\x1f\\\\:*?\"<>|]|[. ]$"));
        const QFileInfo info(wanted.replace(refused, QStringLiteral("_")));
        QString name = wanted;
        for (int i = 2; m_used.contains(name.toLower()); ++i)
            name = QStringLiteral("%1-%2.%3").arg(info.completeBaseName()).arg(i).arg(info.suffix());
        m_used.append(name.toLower());
        m_names.insert(path, name);
        return name;
    }

private:
    QMap<QString, QString> m_names;
    QStringList m_used;
};

class Packer {
public:
    /// own: the presentation's file, which like the others has no links in it. seen: its last change that people know of.
    Packer(KVPresentation *presentation, const QString &own, const QDateTime &seen, const QStringList &files, const QString &location, PackageNames &names,
        const std::function<bool(int, int)> &goOn)
        : m_presentation(presentation)
        , m_own(own)
        , m_seen(seen.isValid() ? seen : presentation->fileLock().file().lastChange())
        , m_goOn(goOn)
    {
        const QString name = QFileInfo(presentation->fullPath()).fileName();
        const bool hasEnding = !QFileInfo(name).suffix().isEmpty();
        m_name = names.nameFor(presentation->fullPath(), hasEnding ? name : name + QLatin1String(".pptx"));
        const QMap<QString, QString> linked = filesByAddress(presentation);
        for (auto file = linked.constBegin(); file != linked.constEnd(); ++file) {
            const QString real = realPath(file.value());
            if (!files.contains(real))
                continue;
            const QString name = names.nameFor(real, QFileInfo(file.value()).fileName());
            m_files.insert(real, name);
            m_names.insert(file.key(), name);
        }
        findLostMedia(location, files, names);
        // Whoever chose a file gets it, or hears that there is no package.
        for (const QString &file : files) {
            if (!m_files.contains(file))
                m_files.insert(file, names.nameFor(file, QFileInfo(file).fileName()));
        }
    }

    HRESULT copyFiles(const QString &folder)
    {
        for (auto file = m_files.constBegin(); file != m_files.constEnd(); ++file) {
            const QString target = QDir(folder).filePath(file.value());
            if (!step())
                return E_ABORT;
            // Another presentation of the package may have brought it.
            if (const HRESULT hr = QFile::exists(target) ? S_OK : copyChosenFile(file.key(), target); FAILED(hr))
                return hr;
        }
        return step() ? copyPresentation(QDir(folder).filePath(m_name)) : E_ABORT;
    }

    HRESULT zipFiles(const QString &folder, const QString &path)
    {
        QFile file(path);
        if (!file.open(QIODevice::WriteOnly))
            return fileErrorToResult(errorOf(file));
        opc::KZipWriter zip(&file);
        for (const QFileInfo &part : QDir(folder).entryInfoList(QDir::Files)) {
            QFile source(part.absoluteFilePath());
            if (!step())
                return E_ABORT;
            if (!source.open(QIODevice::ReadOnly))
                return E_FAIL;
            // Presentations and media are packed already.
            zip.store(part.fileName(), &source);
        }
        return zip.finish() && file.flush() ? S_OK : fileErrorToResult(errorOf(file));
    }

    void setPasses(int passes) { m_total = passes * (m_files.size() + 1); }

private:
    bool step() { return m_goOn(m_done++, m_total); }

    /// Sounds and films that aren't where they were may have been put where the package is made.
    void findLostMedia(const QString &location, const QStringList &files, PackageNames &names)
    {
        const QMap<QString, QString> lost = lostMedia(m_presentation, location);
        for (auto medium = lost.constBegin(); medium != lost.constEnd(); ++medium) {
            if (!files.contains(medium.value()))
                continue;
            const QString name = names.nameFor(medium.value(), QFileInfo(medium.value()).fileName());
            m_files.insert(medium.value(), name);
            m_names.insert(medium.key(), name);
        }
    }

    /// The copy leads to the files beside it.
    HRESULT copyPresentation(const QString &path)
    {
        // What isn't saved yet goes along, too; what others have saved there since doesn't.
        const TemporaryFolder work;
        const auto isOnDisk = [this] {
            return m_presentation->isSaved() && m_presentation->hasFile() && (!m_seen.isValid() || QFileInfo(m_own).metadataChangeTime() == m_seen);
        };
        const bool isSame = m_names.isEmpty(); // written anew, it would lose its signatures
        const QString now = isSame ? path : work.filePath(m_name);
        HRESULT hr = isOnDisk() ? copyChosenFile(m_own, now) : FileChanged;
        if (hr == FileChanged || !isOnDisk())
            hr = m_presentation->writeCopy(now, m_presentation->format());
        if (FAILED(hr) || isSame)
            return hr;
        tagFILTERMEDIUM source;
        source.kind = MediumFile;
        source.name = bstrFrom(now);
        const KFilterMediumGuardian guardian(source);
        VynOpenArgs args;
        args.source = &source;
        args.withWindow = false;
        args.allowSecondCopy = args.quiet = args.isCopyOfOpen = true;
        args.addToRecentFiles = false;
        if (const auto passwords = passwordsOf(m_presentation->coreDocument()))
            args.openPassword = passwords->openPassword();
        tv_stdptr<KVPresentation> copy;
        hr = m_presentation->application()->OpenFreeDocument(args, copy.put());
        if (FAILED(hr) || !copy)
            return FAILED(hr) ? hr : E_FAIL;
        {
            KTransToolGuard change(&copy->undo(), u"Package");
            // What was put in since the presentation was opened may be spelled differently on the disk.
            const QString folder = QFileInfo(m_presentation->fullPath()).absolutePath();
            eachAddress(copy.get(), [&](const QString &address) {
                const auto known = m_names.constFind(address);
                return known != m_names.constEnd() ? known.value() : m_files.value(realPath(meantFile(address, folder, *placesOf(m_presentation))), address);
            });
            change.done = true;
        }
        hr = copy->writeCopy(path, copy->format());
        copy->setSaved(true);
        copy->Close(0);
        return hr;
    }

    KVPresentation *m_presentation;
    const QString m_own;
    const QDateTime m_seen;
    const std::function<bool(int, int)> m_goOn;
    QMap<QString, QString> m_names; ///< address in the presentation, file name in the package
    QMap<QString, QString> m_files; ///< path, file name in the package
    QString m_name; ///< of the presentation there
    int m_done = 0, m_total = 0;
};

}

QVector<LinkedFile> linkedFiles(KVPresentation *presentation)
{
    const QStringList played = playedFiles(presentation);
    const QMap<QString, QString> all = filesByAddress(presentation);
    QVector<LinkedFile> files;
    for (auto path = all.begin(); path != all.end(); ++path) {
        const QString real = realPath(path.value());
        const bool belongs = belongsTo(presentation, path.key(), path.value(), played.contains(path.value()));
        const auto known = std::find_if(files.begin(), files.end(), [&real](const LinkedFile &other) { return other.path == real; });
        if (known == files.end())
            files.append({ real, belongs });
        else
            known->belongs |= belongs;
    }
    return files;
}

QVector<LinkedFile> foundMedia(KVPresentation *presentation, const QString &location)
{
    const QMap<QString, QString> lost = lostMedia(presentation, location);
    const QString own = QFileInfo(presentation->fullPath()).absolutePath();
    const drawing::LinkFolder &places = *placesOf(presentation);
    // Others may mean a private film with a name that cameras give, wherever the package is made.
    const auto isChosen = [&](const QString &link) { return places.holdsOwnFiles() || Gate::isAllowed(Asker::of(presentation), Wish::ReadFile, wholePathOfLink(link, own)); };
    const auto isMeant = [&](const QString &link, const QString &file) { return !places.isOfStranger(link, own) && (isChosen(link) || cameAlong(file, own)); };
    QVector<LinkedFile> files;
    for (auto medium = lost.constBegin(); medium != lost.constEnd(); ++medium) {
        const auto isKnown = [&medium](const LinkedFile &file) { return file.path == medium.value(); };
        if (!medium.value().isEmpty() && std::none_of(files.begin(), files.end(), isKnown))
            files.append({ medium.value(), isMeant(medium.key(), medium.value()) });
    }
    return files;
}

QStringList missingMedia(KVPresentation *presentation, const QString &location)
{
    const QMap<QString, QString> lost = lostMedia(presentation, location);
    QStringList names;
    for (auto medium = lost.constBegin(); medium != lost.constEnd(); ++medium) {
        if (medium.value().isEmpty())
            names.append(nameIn(medium.key()));
    }
    names.removeDuplicates();
    return names;
}

/// For computers without this program: what an administrator put into the folder `player` of the program's own files.
static HRESULT copyPlayerFiles(const QString &folder, PackageNames &names)
{
    for (const QFileInfo &file : QDir(appResourceFile(QStringLiteral("player"))).entryInfoList(QDir::Files)) {
        const HRESULT hr = copyFile(file.filePath(), QDir(folder).filePath(names.nameFor(file.filePath(), file.fileName())));
        if (FAILED(hr))
            return hr;
    }
    return S_OK;
}

HRESULT packagePresentation(
    KVPresentation *presentation, const PackageRequest &request, const std::function<bool(int, int)> &goOn)
{
    const QDir location(request.workshop.isEmpty() ? request.location : request.workshop);
    const TemporaryFolder work(location.path());
    if (!presentation->hasFile() || !work.isValid())
        return work.isValid() ? E_INVALIDARG : E_ACCESSDENIED;
    const QString folder = work.filePath(request.name), archive = work.filePath(QStringLiteral("archive"));
    PackageNames names;
    const QString own = request.presentation.isEmpty() ? realPath(presentation->fullPath()) : request.presentation;
    Packer packer(presentation, own, request.seen, request.files, request.location, names, goOn);
    packer.setPasses(request.archive ? 2 : 1);
    HRESULT hr = QDir().mkdir(folder) ? packer.copyFiles(folder) : E_FAIL;
    if (SUCCEEDED(hr))
        hr = copyPlayerFiles(folder, names);
    if (SUCCEEDED(hr) && request.archive)
        hr = packer.zipFiles(folder, archive);
    if (FAILED(hr))
        return hr;
    // Only now does anything stand where people look.
    const bool placed = (!request.archive || QFile::rename(archive, location.filePath(request.name + QStringLiteral(".zip"))))
        && (!request.folder || QFile::rename(folder, location.filePath(request.name)));
    return placed ? S_OK : E_FAIL;
}

/// Those that have no file yet go by their name.
static KVPresentation *openPresentation(KVPresentations *all, const QString &path)
{
    for (uint32_t i = 0; i < all->GetCount(); ++i) {
        KVPresentation *own = all->presentationAt(i);
        if (!own->hasFile() && own->fullPath() == path)
            return own;
    }
    return all->findByPath(QFileInfo(path).absoluteFilePath());
}

static HRESULT packFile(KVApplication *application, const QString &folder, const QString &path, PackageNames &names)
{
    const QString file = QFileInfo(path).absoluteFilePath();
    const auto pack = [&](KVPresentation *presentation) {
        QStringList linked;
        for (const LinkedFile &one : linkedFiles(presentation)) {
            if (one.belongs)
                linked.append(one.path);
        }
        return Packer(presentation, realPath(presentation->fullPath()), {}, linked, {}, names, [](int, int) { return true; }).copyFiles(folder);
    };
    if (KVPresentation *open = openPresentation(application->presentations(), path))
        return pack(open);
    if (!QFileInfo(file).isFile())
        return S_FALSE;
    const FileType *type = fileType(formatOfPath(file));
    if (!type || !(type->directions & FilterOpen) || isConverted(type->format) || isExportFormat(type->format))
        return copyFile(file, QDir(folder).filePath(names.nameFor(file, QFileInfo(file).fileName())));
    tagFILTERMEDIUM source;
    source.kind = MediumFile;
    source.name = bstrFrom(file);
    const KFilterMediumGuardian guardian(source);
    VynOpenArgs args;
    args.source = &source;
    args.withWindow = args.addToRecentFiles = false;
    args.quiet = args.readOnly = true;
    tv_stdptr<KVPresentation> opened;
    HRESULT hr = application->OpenFreeDocument(args, opened.put());
    if (FAILED(hr) || !opened)
        return FAILED(hr) ? hr : E_FAIL;
    hr = pack(opened.get());
    opened->setSaved(true);
    opened->Close(0);
    return hr;
}

HRESULT packToFolder(KVApplication *application, const QString &folder, const QStringList &files)
{
    if (folder.isEmpty() || QFileInfo::exists(folder) || !QDir().mkdir(folder))
        return E_INVALIDARG;
    const HeldFolder made(folder);
    PackageNames names;
    const bool isPacked = std::all_of(files.begin(), files.end(), [&](const QString &path) { return SUCCEEDED(packFile(application, made.path(), path, names)); })
        && SUCCEEDED(copyPlayerFiles(made.path(), names));
    if (!isPacked)
        made.remove();
    return isPacked ? S_OK : E_FAIL;
}
