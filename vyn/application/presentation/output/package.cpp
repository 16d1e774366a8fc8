#include "vyn/application/presentation/output/package.h"

#include "core/base/filter_medium.h"
#include "core/base/variant.h"
#include "core/drawing/data_mgr.h"
#include "core/markup/document_passwords.h"
#include "core/markup/zip_archive.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/script_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/shapes/shape_tree.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QMap>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QUrl>

using zbase::tv_stdptr;

namespace {

/// The file that an address means, empty when there is none on this computer.
QString localFile(const QString &address, const QString &folder)
{
    const QUrl url(address);
    const QStringList readings
        = { address, QUrl::fromPercentEncoding(address.toUtf8()), url.isLocalFile() ? url.toLocalFile() : QString() };
    for (const QString &reading : readings) {
        const QFileInfo file(QDir(folder), reading);
        if (!reading.isEmpty() && file.isFile())
            return file.absoluteFilePath();
    }
    return {};
}

using Change = std::function<QString(const QString &)>;

/// Visits where clicks on a page lead.
template <class Page> void eachLink(Page *page, const Change &change)
{
    tv_stdptr<vynoldapi::Hyperlinks> links;
    int32_t count = 0;
    if (FAILED(page->get_Hyperlinks(links.put())) || FAILED(links->get_Count(&count)))
        return;
    for (int32_t i = 1; i <= count; ++i) {
        tv_stdptr<vynoldapi::Hyperlink> link;
        zbase::tv_bstr address;
        if (FAILED(links->Item(i, link.put())) || FAILED(link->get_Address(address.put())))
            continue;
        const QString wanted = change(address.toQString());
        if (wanted != address.toQString())
            link->put_Address(zbase::tv_bstr(wanted).get());
    }
}

/// Visits every address that leads out of the presentation; what change answers takes its place.
void eachAddress(KVPresentation *presentation, const Change &change)
{
    tv_stdptr<IKDrawingDataMgr> data;
    if (SUCCEEDED(presentation->coreDocument()->getDrawingDataManager(data.put()))) {
        for (const auto &medium : data->media()) {
            const QString now = medium->data() ? QString() : medium->text(MediaLink), wanted = change(now);
            if (wanted != now)
                medium->setText(MediaLink, wanted);
        }
    }
    if (scriptObjects().eachShownFile)
        scriptObjects().eachShownFile(presentation, change);
    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::Designs> designs;
    tv_stdptr<vynoldapi::_Slide> slide;
    tv_stdptr<vynoldapi::Design> design;
    presentation->get_Slides(slides.put());
    presentation->get_Designs(designs.put());
    for (int32_t i = 1; SUCCEEDED(slides->Item(KVariant(i), slide.put())); ++i) {
        eachLink(slide.get(), change);
        // Asking for the page would fill an empty one.
        ISlide *model = presentation->coreDocument()->slides()->item(i - 1);
        INotesPage *notes = model ? model->getNotesPage() : nullptr;
        tv_stdptr<vynoldapi::SlideRange> page;
        if (notes && notes->getShapeTree()->getChildCount() && SUCCEEDED(slide->get_NotesPage(page.put())))
            eachLink(page.get(), change);
    }
    for (int32_t i = 1; SUCCEEDED(designs->Item(KVariant(i), design.put())); ++i) {
        tv_stdptr<vynoldapi::_Master> master;
        tv_stdptr<vynoldapi::CustomLayouts> layouts;
        tv_stdptr<vynoldapi::CustomLayout> layout;
        if (FAILED(design->get_SlideMaster(master.put())))
            continue;
        eachLink(master.get(), change);
        if (FAILED(master->get_CustomLayouts(layouts.put())))
            continue;
        for (int32_t k = 1; SUCCEEDED(layouts->Item(KVariant(k), layout.put())); ++k)
            eachLink(layout.get(), change);
    }
}

/// Files that the presentation plays or shows, as opposed to those that a click opens.
QStringList playedFiles(KVPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    const QString folder = QFileInfo(presentation->fullPath()).absolutePath();
    QStringList files;
    if (SUCCEEDED(presentation->coreDocument()->getDrawingDataManager(data.put()))) {
        for (const auto &medium : data->media()) {
            if (!medium->data())
                files += localFile(medium->text(MediaLink), folder);
        }
    }
    if (scriptObjects().eachShownFile) {
        scriptObjects().eachShownFile(presentation, [&](const QString &file) {
            files += localFile(file, folder);
            return file;
        });
    }
    return files;
}

bool isMedium(const QString &path)
{
    const QString type = QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchContent).name();
    return type.startsWith(QLatin1String("image/")) || type.startsWith(QLatin1String("audio/"))
        || type.startsWith(QLatin1String("video/"));
}

/// Links on the disk are followed, so that none leads out of the folder unseen.
bool belongsTo(const QString &folder, const QString &path, const QStringList &played)
{
    const QString home = QFileInfo(folder).canonicalFilePath() + QLatin1Char('/'), real = QFileInfo(path).canonicalFilePath();
    const bool isInside = real.startsWith(home);
    const bool isHidden = (isInside ? real.mid(home.size() - 1) : real).contains(QLatin1String("/."));
    return !isHidden && (isInside || (played.contains(path) && isMedium(path)));
}

/// By address in the presentation.
QMap<QString, QString> filesByAddress(KVPresentation *presentation)
{
    const QFileInfo own(presentation->fullPath());
    QMap<QString, QString> files;
    eachAddress(presentation, [&](const QString &address) {
        const QString file = address.isEmpty() ? QString() : localFile(address, own.absolutePath());
        if (!file.isEmpty() && file != own.absoluteFilePath())
            files.insert(address, file);
        return address;
    });
    return files;
}

class Packer {
public:
    Packer(KVPresentation *presentation, const PackageRequest &request, const std::function<bool(int, int)> &goOn)
        : m_presentation(presentation)
        , m_goOn(goOn)
    {
        m_used.append(QFileInfo(presentation->fullPath()).fileName().toLower());
        const QMap<QString, QString> linked = filesByAddress(presentation);
        for (auto file = linked.constBegin(); file != linked.constEnd(); ++file) {
            if (request.files.contains(file.value()))
                m_names.insert(file.key(), nameFor(file.value()));
        }
        findLostMedia(request.location);
    }

    HRESULT copyTo(const QString &folder)
    {
        for (auto file = m_files.constBegin(); file != m_files.constEnd(); ++file) {
            if (!step())
                return E_ABORT;
            if (!QFile::copy(file.key(), QDir(folder).filePath(file.value())))
                return E_DISKFULL;
        }
        return step() ? copyPresentation(QDir(folder).filePath(QFileInfo(m_presentation->fullPath()).fileName())) : E_ABORT;
    }

    HRESULT compress(const QString &folder, const QString &path)
    {
        QFile file(path);
        if (!file.open(QIODevice::WriteOnly))
            return E_ACCESSDENIED;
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
        return zip.finish() && file.flush() ? S_OK : E_DISKFULL;
    }

    void setPasses(int passes) { m_total = passes * (m_files.size() + 1); }

private:
    bool step() { return m_goOn(m_done++, m_total); }

    /// Sounds and films that aren't where they were may have been put where the package is made.
    void findLostMedia(const QString &location)
    {
        tv_stdptr<IKDrawingDataMgr> data;
        if (FAILED(m_presentation->coreDocument()->getDrawingDataManager(data.put())))
            return;
        for (const auto &medium : data->media()) {
            const QString address = medium->data() ? QString() : medium->text(MediaLink);
            if (address.isEmpty() || !localFile(address, QFileInfo(m_presentation->fullPath()).absolutePath()).isEmpty())
                continue;
            const QString found = localFile(QUrl::fromPercentEncoding(address.toUtf8()).section(QRegularExpression(QStringLiteral("[/\\\\]")), -1), location);
            if (!found.isEmpty() && isMedium(found))
                m_names.insert(address, nameFor(found));
        }
    }

    /// Files of the same name from different folders must not replace each other.
    QString nameFor(const QString &file)
    {
        if (m_files.contains(file))
            return m_files.value(file);
        const QFileInfo info(file);
        QString name = info.fileName();
        for (int i = 2; m_used.contains(name.toLower()); ++i)
            name = QStringLiteral("%1-%2.%3").arg(info.completeBaseName()).arg(i).arg(info.suffix());
        m_used.append(name.toLower());
        m_files.insert(file, name);
        return name;
    }

    /// The copy leads to the files beside it.
    HRESULT copyPresentation(const QString &path)
    {
        if (m_names.isEmpty())
            return QFile::copy(m_presentation->fullPath(), path) ? S_OK : E_DISKFULL;
        tagFILTERMEDIUM source;
        source.kind = MediumFile;
        source.name = bstrFrom(m_presentation->fullPath());
        const KFilterMediumGuardian guardian(source);
        VynOpenArgs args;
        args.source = &source;
        args.withWindow = false;
        args.allowSecondCopy = args.quiet = true;
        args.addToRecentFiles = false;
        tv_stdptr<IUnknown> holder;
        m_presentation->coreDocument()->getCryptDocument(holder.put());
        if (const auto passwords = holder.query<IKDocumentPasswords>())
            args.openPassword = passwords->openPassword();
        tv_stdptr<KVPresentation> copy;
        HRESULT hr = m_presentation->application()->OpenFreeDocument(args, copy.put());
        if (FAILED(hr) || !copy)
            return FAILED(hr) ? hr : E_FAIL;
        {
            KTransToolGuard change(&copy->undo(), u"Package");
            eachAddress(copy.get(), [this](const QString &address) { return m_names.value(address, address); });
            change.done = true;
        }
        hr = copy->writeCopy(path, copy->format());
        copy->setSaved(true);
        copy->Close(0);
        return hr;
    }

    KVPresentation *m_presentation;
    const std::function<bool(int, int)> &m_goOn;
    QMap<QString, QString> m_names; ///< address in the presentation, file name in the package
    QMap<QString, QString> m_files; ///< path, file name in the package
    QStringList m_used;
    int m_done = 0, m_total = 0;
};

}

QVector<LinkedFile> linkedFiles(KVPresentation *presentation)
{
    const QString folder = QFileInfo(presentation->fullPath()).absolutePath();
    const QStringList played = playedFiles(presentation);
    QStringList paths = filesByAddress(presentation).values();
    paths.removeDuplicates();
    QVector<LinkedFile> files;
    for (const QString &path : qAsConst(paths))
        files.append({ path, belongsTo(folder, path, played) });
    return files;
}

HRESULT packagePresentation(
    KVPresentation *presentation, const PackageRequest &request, const std::function<bool(int, int)> &goOn)
{
    const QDir location(request.location);
    QTemporaryDir work(location.filePath(QStringLiteral(".vyn-XXXXXX")));
    if (!presentation->hasFile() || !work.isValid())
        return work.isValid() ? E_INVALIDARG : E_ACCESSDENIED;
    const QString folder = work.filePath(request.name), archive = work.filePath(QStringLiteral("archive"));
    Packer packer(presentation, request, goOn);
    packer.setPasses(request.archive ? 2 : 1);
    HRESULT hr = QDir().mkdir(folder) ? packer.copyTo(folder) : E_FAIL;
    if (SUCCEEDED(hr) && request.archive)
        hr = packer.compress(folder, archive);
    if (FAILED(hr))
        return hr;
    // Only now does anything stand where people look.
    const bool placed = (!request.archive || QFile::rename(archive, location.filePath(request.name + QStringLiteral(".zip"))))
        && (!request.folder || QFile::rename(folder, location.filePath(request.name)));
    return placed ? S_OK : E_FAIL;
}
