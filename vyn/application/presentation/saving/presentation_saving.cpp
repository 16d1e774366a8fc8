#include "vyn/application/presentation/saving/presentation_saving.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/preview.h"
#include "core/base/file_lock.h"
#include "core/base/real_path.h"
#include "core/base/temporary_files.h"
#include "core/drawing/link_folder.h"
#include "core/layer/document_rights.h"
#include "core/markup/document_passwords.h"
#include "core/paint/file_preview.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/statistics.h"
#include "core/runtime/texts.h"
#include "core/runtime/thread_pool.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/first_slide_picture.h"
#include "vyn/application/presentation/opening/progress_accepter.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/export_as.h"
#include "vyn/application/presentation/saving/failure_text.h"
#include "vyn/application/presentation/saving/presentation_file.h"
#include "vyn/application/presentation/saving/preview.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/application/script_objects.h"
#include "vyn/application/windows/busy_main_window.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/guest_links.h"
#include "vyn/model/text/embedded_font_collector.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>

using zbase::tv_stdptr;

namespace {

const NamedText GeneralFailure { "Failed to save. Please try one of the following: \n•[Undo] the previous operations, then [Save] again.\n•Please "
    "copy the contents and paste them into a new file.\n•Give up the changes to this file." };

const NamedText ReadOnlyCopy { "This presentation is read-only. Save it under another name to keep your changes." };
const NamedText OnlyPackagesKnowReaders { "Only .pptx files and their like keep who may do what with a presentation, and no other password beside. Save it "
    "as one, or choose Unrestricted Access first." };

void logSave(const QString &what)
{
    KxLogger::writeInfo(QStringLiteral("KPresentationSave"), QLatin1String("KVPresentation::Save ") + what);
}

/// Operations that are open when the program crashes are known to its next run.
class SaveOperation {
public:
    SaveOperation() { KExceptExitOpChecker::getInstance()->EnterOp(Save, nullptr, nullptr); }
    ~SaveOperation() { KExceptExitOpChecker::getInstance()->LeaveOp(Save, nullptr); }
    SaveOperation(const SaveOperation &) = delete;

private:
    enum { Save = 34 };
};

/// A copy says when, by whom and for how long it was made. The presentation itself wasn't saved then.
class StampsOfCopy {
public:
    explicit StampsOfCopy(IKDocumentProperties *properties)
        : m_properties(properties)
    {
        for (const uint32_t id : { PropSaved, PropLastAuthor, PropRevision, PropEditMinutes, PropEditingSince })
            m_former.emplace_back(id, documentProperty(properties, id));
    }
    ~StampsOfCopy()
    {
        for (const auto &[id, value] : m_former)
            setDocumentProperty(m_properties, id, value);
    }
    StampsOfCopy(const StampsOfCopy &) = delete;

private:
    IKDocumentProperties *const m_properties;
    std::vector<std::pair<uint32_t, KVariant>> m_former;
};

class SaveLogScope {
public:
    SaveLogScope(const QString &path, const HRESULT &result)
        : m_path(path)
        , m_result(result)
    {
    }
    ~SaveLogScope() { logSave(QStringLiteral("End FileName=%1, Hr=%2").arg(m_path, QString::number(m_result))); }
    SaveLogScope(const SaveLogScope &) = delete;

private:
    const QString m_path;
    const HRESULT &m_result;
};

/// Of the presentation, where the new file has others.
struct FormerPasswords {
    std::optional<QString> toOpen;
    std::optional<PasswordVerifier> toModify;
    std::optional<DocumentReaders> readers;
};

/// Those that the new file gets. isOther: it is people's own, beside the one that they opened. unknown: the hash of one that nobody
/// here could tell.
FormerPasswords setPasswords(IPresentation *presentation, const KSaveRequest &request, bool isOther, const QByteArray &unknown)
{
    FormerPasswords former;
    const auto passwords = passwordsOf(presentation);
    if (passwords && request.hasPassword) {
        former.toOpen = passwords->openPassword();
        passwords->setOpenPassword(request.password);
    }
    if (!passwords || !isOther)
        return former;
    // These would lock people out of their own copy.
    if (passwords->hasModifyPassword() && passwords->modifyVerifier().hash == unknown) {
        former.toModify = passwords->modifyVerifier();
        passwords->setModifyPassword({});
    }
    // Whoever may copy its slides could take them into a presentation without any last day, too.
    DocumentReaders readers = passwords->readers();
    if (readers.present >= 0 && readers.all[readers.present].lastDay.isValid() && rightsOf(readers) & (PermissionEntry::Copy | PermissionEntry::FullControl)) {
        former.readers = readers;
        readers.all[readers.present].lastDay = {};
        passwords->setReaders(readers);
    }
    return former;
}

void putBack(IPresentation *presentation, const FormerPasswords &former)
{
    const auto passwords = passwordsOf(presentation);
    if (passwords && former.toOpen)
        passwords->setOpenPassword(*former.toOpen);
    if (passwords && former.toModify)
        passwords->setModifyVerifier(*former.toModify);
    if (passwords && former.readers)
        passwords->setReaders(*former.readers);
}

}

/// One file in the making, and the state of the presentation that is in it.
struct KPresentationSaving::Job {
    SaveOperation running;
    KSaveRequest request;
    QString path;
    KnownFile other; ///< where it isn't the document's own
    KPresentationFile file { path };
    const QString target = realPath(path);
    int changes = 0; ///< changeCount()
    uint32_t formerMark = 0;
    FormerPasswords formerPasswords {};
    std::shared_ptr<MovedLinks> links {}; ///< where it goes to another folder
    bool isBeside = false; ///< people went on working
};

KPresentationSaving::KPresentationSaving(KVPresentation *presentation)
    : m_presentation(presentation)
    , m_work([presentation] { return presentation->IsBusy(); })
{
}

KPresentationSaving::~KPresentationSaving() = default;

QString KPresentationSaving::source() const
{
    return m_presentation->hasFile() ? m_presentation->fullPath() : origin;
}

HRESULT KPresentationSaving::mayWrite(const QString &path) const
{
    // Folders of embedded presentations go with their slides.
    if (KAxVynServer::isServedFile(path) && path != m_presentation->fullPath())
        return STG_E_ACCESSDENIED;
    const KVPresentation *other = m_presentation->application()->presentations()->findByPath(path);
    const QFileInfo file(path);
    if (other && other != m_presentation)
        return RenameInUse;
    // Others may have the own file by now: who was silent for long, or comes back after a crash, doesn't hold it any more.
    if (file.isWritable() && !_XFileCanLockForRW(wstr(path))) {
        // Whoever renamed the own file, or a folder above it, finds it under its new name. Our lock went along.
        KVynFileLock &own = m_presentation->fileLock();
        if (!own.isHeld() || own.holds(path) || FileFacts::of(own.file().path()).exists())
            return RenameInUse;
        own.release();
        if (!_XFileCanLockForRW(wstr(path)))
            return RenameInUse;
    }
    // Without this, a new file would take the place of one that nobody may write.
    return (other && m_presentation->IsReadOnly()) || (file.exists() && !file.isWritable()) ? STG_E_ACCESSDENIED : S_OK;
}

bool KPresentationSaving::maySaveTo(const QString &path) const
{
    const QString place = stdPath(path);
    HRESULT hr = m_presentation->fileLock().file().isDiskGone(place) ? STG_E_PATHNOTFOUND : mayWrite(place);
    if (SUCCEEDED(hr) && !QFileInfo::exists(place))
        hr = NewFile(place).begin();
    if (FAILED(hr))
        tellFailure(hr, path);
    return SUCCEEDED(hr);
}

void KPresentationSaving::tellFailure(HRESULT why, const QString &path) const
{
    KVApplication *application = m_presentation->application();
    const KVPresentation *other = application->presentations()->findByPath(path);
    // Its file may be free again, and everybody may write there.
    const bool isOwnCopy = why == STG_E_ACCESSDENIED && other == m_presentation && m_presentation->IsReadOnly();
    const QString known = isOwnCopy ? ReadOnlyCopy.text() : writeFailureText(path, why, other && other != m_presentation);
    application->showMessageBox(known.isEmpty() ? GeneralFailure.text() : known, BoxWarning);
}

HRESULT KPresentationSaving::agreeOn(KnownFile &target, const KSaveRequest &request)
{
    HRESULT hr = mayWrite(target.path());
    if (FAILED(hr))
        return hr;
    switch (target.look()) {
    case KnownFile::Same: return S_OK;
    case KnownFile::DiskGone: return STG_E_PATHNOTFOUND; // below the disk that comes back nobody would find the file
    case KnownFile::Missing: hr = request.quiet || request.saveAs ? S_OK : writeAnew(target.path()); break;
    case KnownFile::Changed: hr = replaceWorkOfOthers(target.path()); break;
    }
    if (SUCCEEDED(hr))
        target.accept(); // and asks again only when it changes once more
    return hr;
}

/// Asks whoever can answer; nobody's silence is a yes. What is replaced is kept beside the originals.
HRESULT KPresentationSaving::replaceWorkOfOthers(const QString &path)
{
    KVApplication *application = m_presentation->application();
    const char *what = m_presentation->autoSave().isRecovering()
        ? QT_TRANSLATE_NOOP("vyn_vynuil",
              "“%1” holds work that this backup lacks. Do you want to replace it with the backup?\n"
              "Choose No to keep it, and save the backup under another name.")
        : QT_TRANSLATE_NOOP("vyn_vynuil",
              "“%1” was changed by another program after you opened it. Do you want to replace it with your version?\n"
              "Choose No to keep it, and save yours under another name.");
    const QString usual = withFile(QCoreApplication::translate("vyn_vynuil", what), path);
    // The open file is held. Another one isn't, to which somebody else's link in its place leads: the question names that.
    const QString question = isHeldHere(realPath(path)) ? usual : questionBeforeReplacing(path, usual);
    if (application->showMessageBox(question, BoxYesNo | BoxWarning | BoxSecondDefault) != AnswerYes)
        return SaveWouldLoseWorkOfOthers;
    backup::keepOriginal(application->autoRecoverFolder(), path);
    return S_OK;
}

/// Who renamed it goes on with the old version under the new name, unless people meet there again.
HRESULT KPresentationSaving::writeAnew(const QString &path)
{
    const QString question = QCoreApplication::translate("vyn_vynuil",
        "“%1” isn't there any more: it was renamed, moved or deleted. Do you want to save it there again?\n"
        "Choose No to look for it, or to save under another name.");
    return m_presentation->application()->showMessageBox(withFile(question, path), BoxYesNo | BoxWarning) == AnswerNo ? SaveWouldLoseWorkOfOthers : S_OK;
}

HRESULT KPresentationSaving::leaveOut(const QStringList &media, bool isQuiet)
{
    if (std::all_of(media.begin(), media.end(), [this](const QString &name) { return m_leftOut.contains(name); }))
        return S_OK;
    const QString question = QCoreApplication::translate("vyn_vynuil",
        "“%1” can't be read any more: its disk or server has gone. Do you want to save the presentation without it?\n"
        "Choose No to bring the disk back first.");
    if (isQuiet || m_presentation->application()->showMessageBox(withNames(question, {}, { nameList(media) }), BoxYesNo | BoxWarning | BoxSecondDefault) != AnswerYes)
        return isQuiet ? STG_E_READFAULT : IoStoppedByUser;
    m_leftOut = media;
    return S_OK;
}

HRESULT KPresentationSaving::fail(HRESULT why, const KSaveRequest &request, const QString &path)
{
    _zav_CollectIOErrorData(why, 0, wstr(path), "vyn", "save");
    if (!request.quiet && why != SaveWouldLoseWorkOfOthers && why != IoStoppedByUser)
        tellFailure(why, path);
    return why;
}

/// Listeners may refuse, save the file themselves, or close the presentation: then that is the answer.
std::optional<HRESULT> KPresentationSaving::tellBefore(KSaveRequest &request, const QString &path)
{
    KVPresentation *const p = m_presentation;
    if (!p->application()->fireEvent(static_cast<IKCoreObject *>(p), EventBeforeSave, 0, path))
        return E_FAIL;
    zavSaveNotify before(NotifyBeforeSave, p, &request, nullptr);
    if (!p->coreDocument())
        return E_FAIL;
    if (!p->FireCoreNotify(&before))
        return before.result;
    return p->coreDocument() ? std::nullopt : std::optional<HRESULT>(E_FAIL);
}

static QString titleOf(const QString &path) { return QCoreApplication::translate("vyn_vynuil", "Saving: %1").arg(KVynIOProgressAccepter::shortFileName(path)); }

/// All that has to be asked and told, and the snapshot.
HRESULT KPresentationSaving::begin(KSaveRequest &request, bool beside)
{
    KTransPreview::endCurrent();
    const tv_stdptr<KVPresentation> held(m_presentation); // listeners may close it
    KVPresentation *const p = m_presentation;
    KVApplication *const application = p->application();
    const QString path = request.path.isEmpty() ? p->fullPath() : stdPath(request.path);
    // A folder or a bare ending is no name.
    const QString wanted = request.path.isEmpty() ? path : request.path;
    if (!path.contains(QLatin1Char('/')) || QFileInfo(wanted).completeBaseName().isEmpty())
        return E_INVALIDARG;
    if (reach({ path }) != S_OK)
        return IoStoppedByUser;
    logSave(QStringLiteral("Begin"));
    if (!mayDo(p, request.saveAs || request.copy ? RightSaveAs : RightSave)) {
        logSave(QStringLiteral("Doc Protected Return"));
        return E_ACCESSDENIED;
    }
    // In other files all readers would be locked out.
    if (!readersOf(p->coreDocument()).isEmpty() && (request.hasPassword || !isXmlPackage(request.format))) {
        if (!request.quiet)
            application->showMessageBox(OnlyPackagesKnowReaders.text(), BoxWarning);
        return E_ACCESSDENIED;
    }
    if (!request.copy) {
        KxLogger::writeOperation(p, request.saveAs ? QStringLiteral("saveasFile_BEGIN") : QStringLiteral("saveFile_BEGIN"));
        p->autoSave().stopBackUp();
        if (const std::optional<HRESULT> answer = tellBefore(request, path))
            return *answer;
    }
    KPresentation *const document = p->coreDocument();
    // People decide that, and the next time it holds for this file.
    if (document->embedFonts() == FontsAsFileSays && Gate::isAllowed(Asker::of(p), Wish::TakeFonts, {}))
        document->setEmbedFonts(1);
    else if (document->embedFonts() == 1 && !request.copy)
        Gate::allow(Asker::of(p), Wish::TakeFonts, QString());
    tv_stdptr<IPrintOption> printing;
    int colors = 0;
    if (!request.copy && SUCCEEDED(document->getPrintOptions(printing.put())) && SUCCEEDED(printing->getPrintColorType(&colors)) && colors == 3)
        Gate::allow(Asker::of(p), Wish::PrintSheets, InPureBlack); // files of others don't choose it: see printInGreys
    KnownFile other, &own = p->fileLock().file();
    if (path != own.path())
        other.remember(path);
    HRESULT hr = own.isDiskGone(path) ? STG_E_PATHNOTFOUND : agreeOn(path == own.path() ? own : other, request);
    if (FAILED(hr))
        return fail(hr, request, path);
    const QString from = p->hasFile() ? QFileInfo(p->fullPath()).path() : QString(), to = QFileInfo(path).path();
    // New ones find their place. Older versions and converted files come back to what they were beside.
    const bool isMoving = (request.saveAs || request.isOwn) && from != to && !own.hasMovedWith(to);
    const auto moved = isMoving ? std::make_shared<MovedLinks>(p, from, to) : nullptr;
    if (moved && beside && !moved->find(titleOf(path)))
        return IoStoppedByUser;
    std::optional<StampsOfCopy> stamps;
    if (request.copy)
        stamps.emplace(p->properties(BuiltinProperties));
    // The first file of a new one is still the same document.
    stampIntegrityCheckValue(p->properties(CustomProperties), request.saveAs && p->hasFile() ? StampSavedAs : StampSaved);
    stampBuildVersion(p->properties(CustomProperties));
    updateBuiltinPropertiesBeforeSave(p->properties(BuiltinProperties), document);
    const FormerPasswords formerPasswords = setPasswords(document, request, (request.saveAs || request.isOwn) && path != p->fullPath(), unknownPassword);
    // What is being typed ends here.
    p->undo().StartCacheTrans(IKTextTransactionTool::PlainCacheId, nullptr, nullptr);
    p->undo().EndCacheTrans();
    if (scriptObjects().showOwnSlides)
        scriptObjects().showOwnSlides(p);
    updatePreview(document);
    // A deleted file that is still held takes its room on a full disk.
    if (p->fileLock().holds(path) && !QFileInfo::exists(path))
        p->fileLock().release();
    m_job.reset(new Job { {}, request, path, other });
    // An embedded one is in the original of the file around it, and that may have a password.
    if (!request.copy && !KAxVynServer::isServedFile(path) && application->settings()->number(Setting::GenBackupFile) && QFileInfo::exists(path)) {
        const bool isOthers = request.saveAs && path != p->fullPath(), isFirst = !std::exchange(p->m_originalKept, true);
        if (isOthers || isFirst)
            m_job->file.keepOriginalIn(application->autoRecoverFolder());
    }
    std::optional<LinksOfCopy> links;
    if (moved && !(beside && moved->changesNothing()))
        links.emplace(p, *moved);
    // What has links or stamps of its own is described at once, as the presentation bears them only until then.
    hr = beside && !request.copy && !links ? m_job->file.begin(p, request.format) : m_job->file.take(p, request.format);
    links.reset();
    if (FAILED(hr)) {
        m_job.reset();
        putBack(document, formerPasswords);
        return fail(hr, request, path);
    }
    m_job->formerPasswords = formerPasswords;
    m_job->links = moved;
    m_job->isBeside = beside;
    if (request.copy)
        return S_OK;
    // From now on undoing leads back to what is in the file; changes outside of the history remove the mark.
    m_job->changes = p->changeCount();
    m_job->formerMark = p->undo().savedMark();
    p->undo().setSavedMark(p->undo().newestSerial());
    return S_OK;
}

std::optional<HRESULT> KPresentationSaving::exportInstead(KSaveRequest &request)
{
    const QString path = stdPath(request.path);
    if (!request.format)
        request.format = (request.saveAs || request.copy) && formatOfPath(path) ? int(formatOfPath(path)) : m_presentation->format();
    if (!isExportFormat(request.format))
        return std::nullopt;
    KTransPreview::endCurrent();
    if (!path.contains(QLatin1Char('/')) || QFileInfo(request.path).completeBaseName().isEmpty())
        return E_INVALIDARG;
    if (m_presentation->fileLock().file().isDiskGone(path))
        return STG_E_PATHNOTFOUND;
    // What may not be handed on may not leave as pictures or texts either.
    if (!mayDo(m_presentation, RightSaveAs) || !mayDo(m_presentation, RightExport)) {
        logSave(QStringLiteral("Doc Protected Return"));
        return E_ACCESSDENIED;
    }
    if (const std::optional<HRESULT> answer = request.copy ? std::nullopt : tellBefore(request, path))
        return answer;
    const HRESULT hr = exportAs(m_presentation, path, request);
    if (request.format == FormatPdf)
        logSave(SUCCEEDED(hr) ? QStringLiteral("SaveAsPDF Succeeded Return") : QStringLiteral("SaveAsPDF Failed Return"));
    else if (request.format == FormatOfd)
        logSave(QStringLiteral("SaveAsOFD Return"));
    return hr;
}

HRESULT KPresentationSaving::save(KSaveRequest &request)
{
    const tv_stdptr<KVPresentation> held(m_presentation); // listeners may close it, and we go with it
    if (const std::optional<HRESULT> exported = exportInstead(request))
        return *exported;
    const std::optional<KSaveRequest> next = request.copy ? m_next : std::nullopt; // the copy doesn't do its work
    settle();
    HRESULT hr = begin(request, false);
    if (m_job && SUCCEEDED(hr))
        hr = finish(m_job->file.write(nullptr));
    if (next) {
        KSaveRequest own = *next;
        start(own);
    }
    return hr;
}

HRESULT KPresentationSaving::start(KSaveRequest &request)
{
    const tv_stdptr<KVPresentation> held(m_presentation); // listeners may close it, and we go with it
    if (const std::optional<HRESULT> exported = exportInstead(request))
        return *exported;
    // The running one may hold all changes, but not in the file that is wanted now.
    if (request.saveAs || request.copy)
        wait();
    if (m_work.isRunning()) {
        m_next = request;
        return S_OK;
    }
    const HRESULT hr = begin(request, true);
    if (FAILED(hr) || !m_job)
        return hr;
    m_work.start(
        titleOf(m_job->path),
        [job = m_job](KPptBreakIO *work) { return job->file.writeBeside(work); },
        [this](HRESULT written) { finish(written); },
        [this, job = m_job] { return FAILED(mayWrite(job->path)) || targetOf(*job).look() != KnownFile::Same; });
    return hr;
}

KnownFile &KPresentationSaving::targetOf(Job &job) const
{
    KnownFile &own = m_presentation->fileLock().file();
    return job.path == own.path() ? own : job.other;
}

HRESULT KPresentationSaving::finish(HRESULT written)
{
    const tv_stdptr<KVPresentation> held(m_presentation);
    KVPresentation *const p = m_presentation;
    const std::shared_ptr<Job> job = std::move(m_job);
    KSaveRequest &request = job->request;
    const QString &path = job->path;
    HRESULT hr = written;
    const SaveLogScope log(path, hr);
    if (SUCCEEDED(hr))
        hr = leaveOut(job->file.missing(), request.quiet);
    // Copies show what people linked, and lead there, but their macros ask anew.
    Gate::Answers allowed = FAILED(hr) || (request.copy && !request.isOwn) ? Gate::Answers()
        : request.copy                                                     ? Gate::answersOfCopy(Asker::of(p))
                                                                           : Gate::answersOf(Asker::of(p).alone());
    if (const drawing::LinkFolder *places = placesOf(p); places && SUCCEEDED(hr) && (!request.copy || request.isOwn)) {
        drawing::KnownLinks links = places->known();
        links.moved = meaningsOfLinks(p, job->links.get());
        links.mayGoBack = links.mayGoBack && p->hasFile(); // what began from a template is people's own
        links.knowsGuests = links.knowsGuests && hasLinksOut(p->coreDocument()); // who opens a file with answers waits until all of it is read
        if (job->links)
            links.shown = job->links->shown();
        Gate::noteLinks(path, links, &allowed);
    }
    QFile fresh(job->file.written()); // in a shared folder, others may put theirs in its place at once
    const bool isHeld = !allowed.isEmpty() && !fresh.fileName().isEmpty() && fresh.open(QIODevice::ReadOnly);
    if (SUCCEEDED(hr)) {
        KnownFile &target = targetOf(*job);
        hr = job->file.place(target.facts());
        while (hr == FileChanged) {
            hr = agreeOn(target, request);
            if (SUCCEEDED(hr))
                hr = job->file.place(target.facts());
        }
    }
    // The next save goes where the document still is.
    if (FAILED(hr) || request.copy)
        putBack(p->coreDocument(), job->formerPasswords);
    m_result = hr;
    if (request.copy) {
        if (SUCCEEDED(hr) && path == p->fullPath())
            p->fileLock().file().remember(path);
        if (SUCCEEDED(hr) && request.isOwn)
            Gate::keep(Asker::ofFile(path), allowed, isHeld ? pathOfNameless(fresh) : path, job->file.contents());
        return SUCCEEDED(hr) ? hr : fail(hr, request, path);
    }
    const QString operation = request.saveAs ? QStringLiteral("saveasFile ") : QStringLiteral("saveFile ");
    KxLogger::writeOperation(p, operation + QFileInfo(path).suffix().toLower(), true);
    if (FAILED(hr)) {
        if (p->undo().hasSavedMark())
            p->undo().setSavedMark(job->formerMark);
        p->tellSaved(p->undo().isAtSavedMark());
        m_next.reset();
        fail(hr, request, path);
        if (job->isBeside && request.whenFailed)
            request.whenFailed(hr);
        return hr;
    }

    StatisticsManager::getInstance().count("FileSaved", request.format);
    p->setFormat(request.format);
    if (request.saveAs) {
        if (job->links)
            keepLinks(p, job->links);
        p->setFullPath(path);
        p->SetReadOnly(false);
        for (const auto former : { KPresentationNotices::Converted, KPresentationNotices::Taken, KPresentationNotices::Free })
            p->notices().remove(former);
        if (job->formerPasswords.readers)
            p->notices().remove(KPresentationNotices::Ends);
        origin.clear();
        p->m_openedFromFile = true;
    }
    if (!p->fileLock().acquire(path) && request.saveAs)
        p->fileLock().release(); // of the former file
    p->m_replaceable = false;
    p->fileLock().file().remember(path);
    Gate::opened(p, job->file.contents());
    Gate::keep(Asker::of(p).alone(), allowed, isHeld ? pathOfNameless(fresh) : path, job->file.contents());
    p->notices().remove(KPresentationNotices::Outdated);
    p->autoSave().savedAt(job->changes);
    const auto passwords = p->coreDocument() ? passwordsOf(p->coreDocument()) : nullptr;
    const QString password = passwords ? passwords->openPassword() : QString();
    if (!password.isEmpty())
        zpt::dropFilePreview(path);
    if (!password.isEmpty() && password != strangePassword) {
        const QStringList files = QStringList(path) + KAxVynServer::filesIn(p);
        const drawing::LinkFolder *places = placesOf(p);
        const QDateTime since = places && places->isOfStrangers() ? openedAt : QDateTime();
        const QStringList numbers = ownDocuments(p->properties(CustomProperties));
        zavlite::KThreadPool::globalInstance()->post([folders = backup::folders(), files, password, since, numbers, readers = passwords->readers()] {
            const QByteArray packed = packedReaders(readers, password);
            for (const QString &folder : folders) {
                for (const QString &file : files)
                    backup::lockCopies(folder, file, password, packed, since, numbers);
            }
        });
    }
    // What was done meanwhile is not in the file.
    if (p->changeCount() == job->changes)
        p->setSaved(true);
    else
        p->tellSaved(p->undo().isAtSavedMark() && !p->undo().GetTransDepth());
    if (request.addToRecentFiles) {
        p->addToRecentFiles();
        keepFirstSlidePicture(p); // the next save may give it another name
    }
    zavSaveNotify after(NotifyAfterSave, p, &request, nullptr);
    p->FireCoreNotify(&after);
    if (p->coreDocument())
        p->application()->fireEvent(static_cast<IKCoreObject *>(p), EventAfterSave, 0, path);
    if (p->coreDocument() && request.saveAs)
        p->tellRenamed();
    if (std::optional<KSaveRequest> next = std::exchange(m_next, std::nullopt); next && p->coreDocument() && !p->isSaved()) {
        if (const HRESULT begun = start(*next); FAILED(begun) && next->whenFailed)
            next->whenFailed(begun);
    }
    return S_OK;
}

HRESULT KPresentationSaving::wait()
{
    const BusyMainWindow busy;
    m_result = S_OK;
    while (m_work.isRunning())
        m_work.wait();
    return m_result;
}

void KPresentationSaving::settle()
{
    m_next.reset();
    if (m_work.isRunning())
        m_work.runHere([](IBreakIO *) { });
}

void KPresentationSaving::beforeChange()
{
    if (m_job && m_job->isBeside)
        m_job->file.describeRest();
}

KPresentationSaving::Expected::Expected(KPresentationSaving *saving, KIOScheduler *work)
    : m_saving(saving)
    , m_work(work)
{
    m_saving->m_expected.push_back(work);
}

KPresentationSaving::Expected::~Expected()
{
    std::vector<KIOScheduler *> &all = m_saving->m_expected;
    all.erase(std::find(all.begin(), all.end(), m_work));
}

void KPresentationSaving::takeExpected()
{
    if (!mayRunEvents())
        return;
    const tv_stdptr<KVPresentation> held(m_presentation);
    const auto waitForAll = [this] {
        bool isStopped = false;
        while (!m_expected.empty()) {
            if (m_expected.front()->wait() != IoStoppedByUser)
                continue;
            isStopped = true;
            for (KIOScheduler *work : m_expected) // one Escape is enough
                work->cancel();
        }
        return !isStopped;
    };
    if (waitForAll() && scriptObjects().expectOldPictures) {
        scriptObjects().expectOldPictures(m_presentation);
        waitForAll();
    }
}

QString KPresentationSaving::target() const
{
    return m_job ? m_job->target : QString();
}
