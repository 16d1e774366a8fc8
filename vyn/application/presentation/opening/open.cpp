// How a presentation gets its content: blank, or from a file.
#include "vyn/application/presentation/opening/open.h"

#include "core/app/dialog/message_box.h"
#include "core/base/file_lock.h"
#include "core/base/files_beside.h"
#include "core/base/filter_medium.h"
#include "core/base/notify.h"
#include "core/base/notify_codes.h"
#include "core/base/real_path.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/services.h"
#include "core/runtime/statistics.h"
#include "core/runtime/texts.h"
#include "core/layer/format_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/opening/custom_documents.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/passwords.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "core/markup/document_passwords.h"
#include "core/markup/zip_archive.h"
#include "vyn/application/presentation/opening/open_failure_message.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/import/load_callbacks.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/design_arrival.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLocale>

using zbase::adoptPtr;
using zbase::tv_stdptr;

namespace {

/// While a file is read or written, nothing else may begin with it.
class FileOperation {
public:
    explicit FileOperation(KVApplication *application)
        : m_application(application)
    {
        // The destructor ends the operation, so openDocument() can return from any point without
        // leaving it running.
        m_application->beginFileOperation();
    }
    ~FileOperation() { m_application->endFileOperation(); }
    FileOperation(const FileOperation &) = delete;

private:
    KVApplication *const m_application;
};

const NamedText Missing { "Failed to open. The file you specified does not exist.\n(%s)" };
const NamedText LockedByUser { "Document has been locked by %s, Do you want to open it as read-only?\n(%s)" };
const NamedText Locked { "Document has been locked by another application. Do you want to open it as read-only?\n(%s)" };

/// By a save that was interrupted in the middle.
bool isHalfWritten(const QString &path)
{
    const auto file = opc::RandomAccess::file(path);
    const auto archive = file ? opc::ZipArchive::open(file) : nullptr;
    // An archive is asked whether it is cut off. A file that is no archive counts as half written
    // just when it is empty, and one that can't be opened doesn't count.
    return archive ? archive->isCutOff() : file && !file->size();
}

/// What a document was when the work in its backup began. Some disks keep no notes: there the time has to tell, as nobody can set it.
void recall(KnownFile &file, const QString &document, const QString &copy)
{
    // An empty note makes the times decide. A document last changed at 10:00 with a copy from
    // 10:05 is remembered as it is now; changed at 10:10, it goes to recall() with the empty note,
    // unless it is half written.
    const QByteArray note = backup::baseOf(copy);
    const bool isOlder = note.isEmpty() && QFileInfo(document).metadataChangeTime() <= QFileInfo(copy).lastModified();
    isOlder || isHalfWritten(document) ? file.remember(document) : file.recall(document, note);
}

}

HRESULT KVPresentation::New(bool withWindow)
{
    const PerfProxy::KEnvState measured("KVPresentation::New");
    setFullPath(application()->presentations()->nextDefaultName());
    const HRESULT hr = KVynObjectCreator::newDefaultBlankDocument(m_model.get());
    if (FAILED(hr))
        return hr;
    // There may be no link folder; then these marks are left out and the new presentation is
    // finished all the same.
    if (drawing::LinkFolder *places = placesOf(this)) {
        places->setHoldsOwnFiles(true);
        places->setKnowsGuests();
        places->setMadeHere();
    }
    SetDefaultDocumentProperties(true, true);
    properties(BuiltinProperties)->SetSavesPreview(true);
    stampIntegrityCheckValue(properties(CustomProperties), StampNew);
    // Comes after the name, links, properties and stamp are set, the same order as in
    // openDocument().
    return _FinishLoad(withWindow);
}

/// Of a file that holds nothing any more: its latest copy among the backups, if people want it.
static QString copyInstead(KVApplication *application, const QString &path)
{
    backup::Copy latest;
    for (const QString &folder : backup::folders()) {
        for (const backup::Copy &copy : backup::findAll(folder)) {
            // Copies from all backup folders compete, and the latest time wins. Of two copies with
            // the same time, the one found first stays.
            if (copy.document == path && (latest.path.isEmpty() || copy.time > latest.time))
                latest = copy;
        }
    }
    if (latest.path.isEmpty())
        return {};
    // There, names come again, and people's own offer may go back in a stranger's empty form.
    const bool isForOthers = isForArrivals(QFileInfo(path).absolutePath());
    const char *question = isForOthers
        ? QT_TRANSLATE_NOOP("vyn_vyncore", "Nothing can be read in “%1”. There was a file of that name on %2, perhaps another one. Do you want to open the copy that was kept of that?")
        : QFileInfo(path).size()
        ? QT_TRANSLATE_NOOP("vyn_vyncore", "“%1” can't be read any more. Do you want to open the copy of %2 that was kept of it?")
        : QT_TRANSLATE_NOOP("vyn_vyncore", "“%1” is empty. Do you want to open the copy of %2 that was kept of it?");
    const QString text = withFile(QCoreApplication::translate("vyn_vyncore", question), path, { QLocale().toString(latest.time, QLocale::ShortFormat) });
    const int box = BoxYesNo | BoxWarning;
    // Where files arrive from others, the second button is the default, so a quick press of Enter
    // doesn't open the copy. Any answer but Yes gives an empty string, which openDocument() takes
    // as no copy.
    return application->showMessageBox(text, isForOthers ? box | BoxSecondDefault : box) == AnswerYes ? latest.path : QString();
}

bool isFileOfStrangers(const QString &path, const ReadContents::Digest &contents)
{
    if (!isPlaceOfStrangers(QFileInfo(path).absolutePath()))
        return false;
    const drawing::KnownLinks known = Gate::linksOf(Asker::ofFile(path, contents));
    // A file in a strangers' place is still people's own if the gate knows it as made here, or if
    // it knows guests and the server serves it.
    return !known.isMadeHere && !(known.knowsGuests && KAxVynServer::isServedFile(path)); // people embedded it themselves
}

/// Where a stranger's file wants pure black and white, which shows white digits behind people's prices: they choose that themselves.
static void printInGreys(IPresentation *presentation)
{
    constexpr int Greys = 2;
    tv_stdptr<IPrintOption> printing;
    int colors = 0;
    // A value above Greys is lowered, so 3 becomes 2, while 0, 1 and 2 stay. If the options or the
    // value can't be read, nothing changes.
    if (SUCCEEDED(presentation->getPrintOptions(printing.put())) && SUCCEEDED(printing->getPrintColorType(&colors)) && colors > Greys)
        printing->setPrintColorType(Greys);
}

HRESULT KVPresentation::openDocument(VynOpenArgs &args)
{
    if (!args.source)
        return E_INVALIDARG;
    const bool isFile = args.source->kind == MediumFile;
    // args.checked brings the result of a check that was already made, which then isn't repeated.
    // S_FALSE, the answer for a file that is already open, goes back to the caller too, although
    // it is no failure.
    const HRESULT checked = args.checked ? *args.checked : isFile ? checkFileToOpen(application(), args) : S_OK;
    if (checked != S_OK)
        return checked;
    QString path = isFile ? bstrToQString(args.source->name) : QString();
    const qint64 size = QFileInfo(path).size();
    const FileOperation running(application());
    // An empty file skips the readers and counts as an unknown format. So it goes the same way as
    // an unreadable one: first the offer of a backup copy, then openEmptyFile().
    HRESULT hr = isFile && !size ? HRESULT(IoUnknownFormat) : loadDocument(args);
    if (hr == IoUnknownFormat && isFile && !args.untitled && !args.quiet) {
        if (const QString copy = copyInstead(application(), path); !copy.isEmpty()) {
            // The medium holds its name as a BSTR, which has to be freed before another takes its
            // place. After an empty file, loadDocument() hasn't run yet and args.prepared may
            // still belong to that file; without the reset, the copy would never be read.
            SysFreeString(args.source->name);
            args.source->name = bstrFrom(copy);
            args.prepared.reset();
            path = copy;
            hr = loadDocument(args);
        }
    }
    if (hr == IoUnknownFormat && isFile && !size)
        hr = openEmptyFile(args);
    if (FAILED(hr)) {
        if (!args.quiet)
            showOpenFailureMessage(application(), hr, path);
        return hr;
    }
    // Converted files and those read in part count as untitled here, because loadDocument() has
    // marked them so.
    m_openedFromFile = !args.untitled;
    KVPresentation *latest = nullptr; // of which this is an older version
    const backup::Links kept = isFile ? backup::linksOf(path) : backup::Links();
    if (isFile && !args.untitled) {
        // Recovered work has to be compared with the state of the document when that work began,
        // not with what lies on the disk now. Otherwise the file is remembered as it is, unless
        // the lock already knows it under this path.
        if (m_autoSave.isRecovering() && hasFile())
            recall(m_lock.file(), fullPath(), path);
        else if (m_lock.file().path() != fullPath())
            m_lock.file().remember(fullPath());
        // What the document may, its older versions may, also while it is open, and so may the work that a crash left.
        latest = hasFile() ? nullptr : application()->presentations()->findByPath(m_saving->origin);
        // An older version inherits from the document that is open, recovered work from the file
        // that it belongs to. Without either, nothing is inherited.
        if (latest || (m_autoSave.isRecovering() && hasFile()))
            Gate::inherit(Asker::of(this), latest ? Asker::of(latest) : Asker::ofFile(fullPath()));
    }
    if (isFile) {
        tv_stdptr<IKDrawingDataMgr> data;
        m_model->getDrawingDataManager(data.put());
        drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
        // An untitled presentation is looked up by the file that it was made from and that file's
        // contents, any other by itself.
        const drawing::KnownLinks known = Gate::linksOf(args.untitled ? Asker::ofFile(path, args.contents) : Asker::of(this));
        // Answers about reading inside, given for the source file, are carried over to the
        // presentation made from it.
        if (args.untitled)
            Gate::allow(Asker::of(this), Wish::ReadInside, Gate::answersAbout(Wish::ReadInside, Asker::ofFile(path, args.contents)).values());
        places.setMayGoBack(hasFile()); // until it is known: the first pages are painted already
        places.learn(known);
        places.learn({ kept.allowed, {}, kept.moved });
        if (hasFile()) {
            showSharedPictures(this);
            const QString folder = QFileInfo(fullPath()).path();
            if (isForStrangers(folder))
                markGuestLinks(this, known.knowsGuests, args.untitled && formatMadeFrom(m_format));
            if (isForArrivals(folder) || !isForStrangers(folder)) // on sticks, nobody can tell
                places.setKnowsGuests();
            // Made here are files that the gate knows as such and files outside strangers'
            // folders. For the rest, printing is turned down to greys, unless this copies an open
            // presentation or people have allowed pure black.
            if (known.isMadeHere || !isForStrangers(folder))
                places.setMadeHere();
            else if (!args.isCopyOfOpen && !Gate::isAllowed(Asker::of(this), Wish::PrintSheets, InPureBlack))
                printInGreys(m_model.get());
            const bool isOwnObject = known.knowsGuests && KAxVynServer::isServedFile(fullPath()); // its folder tells nothing
            // Replaces the provisional value from above. A served object that knows guests depends
            // on known.mayGoBack alone; for others it is enough that their places belong to
            // strangers.
            places.setMayGoBack(known.mayGoBack || (places.isOfStrangers() && !isOwnObject));
        }
    }
    if (args.untitled || !isFile) {
        // Takes the file name without its folder, so "/mail/plan.potx" gives "plan.potx" and the
        // new presentation doesn't point at its source.
        setFullPath(args.displayName.isEmpty() ? application()->presentations()->nextDefaultName() : QFileInfo(args.displayName).fileName());
        if (isFile) {
            // The folder has to be passed along, as the full path set above no longer contains it.
            keepLinks(this, QFileInfo(path).path(), {});
            placesOf(this)->setMayGoBack(false); // this is a new one
        }
        stampIntegrityCheckValue(properties(CustomProperties), StampNew); // not the document that the file holds
        // Potx gives Pptx here and the properties begin anew. Pptx itself gives 0, so a
        // presentation that was no template keeps its format and properties.
        if (const int format = formatMadeFrom(m_format)) {
            setFormat(format);
            beginProperties(this);
        }
    } else if (const QFileInfo former(backup::documentOf(path)); !hasFile() && former.isAbsolute()) { // an older version of one that is open
        // The full path is a bare name in this case, so the folder comes from the document that
        // the backup belongs to.
        keepLinks(this, former.path(), {});
    } else if (!hasFile() && !former.filePath().isEmpty()) {
        // The backup knows its document by a name without a folder, so there is no place from
        // which relative links could start.
        loseRelativeLinks(this, QFileInfo(path).path());
    } else if (args.withWindow && args.addToRecentFiles && !m_autoSave.isRecovering()) {
        // Recovered work and presentations without a window stay out of the list.
        application()->recentFiles()->add(fullPath(), args.readOnly);
    }
    // Null for whatever has a file of its own, as its folder was judged above. Here an untitled
    // presentation goes by its source, an older version by the document that is open, and the rest
    // by what the backup kept.
    if (drawing::LinkFolder *places = isFile && !hasFile() ? placesOf(this) : nullptr) // no folder tells
        places->setOfStrangers(args.untitled ? isFileOfStrangers(path, args.contents) : latest ? placesOf(latest)->isOfStrangers() : kept.areOfStrangers);
    StatisticsManager::getInstance().count("FileOpened", m_format);
    KxLogger::writeOperation(this,
        QStringLiteral("openfile_SUCCEED (fileName=%1, fileSize=%2 bReadOnly=%3)").arg(path).arg(size).arg(m_readOnly),
        true);
    HRESULT finished = _FinishLoad(args.withWindow);
    if (SUCCEEDED(finished) && isFile && !size && args.withWindow)
        finished = ensureFirstSlide();
    // Recovered work isn't in the document's own file yet, so it must not count as saved.
    if (m_autoSave.isRecovering())
        setSaved(false);
    return finished;
}

// Serves as a conversion and as a test: 0 means that the format is none of these templates. Otp
// has no counterpart of its own here and leads to Pptx, as Potx does.
int formatMadeFrom(int templateFormat)
{
    switch (templateFormat) {
    case FormatPotx:
    case FormatOtp: return FormatPptx;
    case FormatPotm: return FormatPptm;
    case FormatPot: return FormatPpt;
    case FormatVyt: return FormatVyd;
    default: return 0;
    }
}

namespace {

/// On the window's thread, from any.
class People {
public:
    People(KVApplication *application, KPptBreakIO *work, bool isQuiet)
        : m_application(application)
        , m_work(work)
        , m_isQuiet(isQuiet)
    {
    }
    // Without a work object, the caller is on the window's thread already and act runs directly.
    HRESULT onWindow(const std::function<HRESULT()> &act) const { return m_work ? m_work->ask(act) : act(); }
    /// 0 when nobody has answered.
    int show(const QString &text, uint32_t box) const
    {
        // Shared with the lambda, so the place for the answer would outlive this call even if
        // asking failed while a box was still open.
        const auto answer = std::make_shared<int>(0);
        const auto ask = [=, application = m_application]() -> HRESULT {
            *answer = application->showMessageBox(text, box);
            return S_OK;
        };
        // Callers have to tell 0 from a No: on 0, the question about a lock below goes on and
        // opens for reading, while a No gives up.
        return m_isQuiet || FAILED(onWindow(ask)) ? 0 : *answer;
    }

private:
    KVApplication *const m_application;
    KPptBreakIO *const m_work;
    const bool m_isQuiet;
};

/// S_FALSE when it is open.
HRESULT findOpen(KVApplication *application, const QString &path, const QString &real, bool isQuiet)
{
    KVPresentation *known = application->presentations()->findByRealPath(real);
    if (!known)
        return S_OK;
    known->stay();
    // Whoever opens it anew expects what others have saved meanwhile.
    const QString text = QCoreApplication::translate("vyn_vyncore",
        "“%1” is open here as it was before another program saved it. To see the newer version, close it and open it again.");
    // The message is an extra. With or without it the result is S_FALSE, so the file isn't opened
    // a second time.
    if (!isQuiet && known->fileLock().isChangedByOthers(path))
        application->showMessageBox(withFile(text, path), BoxInformation);
    KxLogger::writeOperation(application, QStringLiteral("openfile_FAIL(filter_type)"), true);
    return S_FALSE;
}

}

// May run away from the window's thread; work is then the way back to it. Besides its result it
// changes args: isOnlyForReading and takenBy tell loadDocument() how to open the file, and without
// work the source gets its standard path.
HRESULT checkFileToOpen(KVApplication *application, VynOpenArgs &args, KPptBreakIO *work)
{
    const QString path = stdPath(bstrToQString(args.source->name));
    const People people(application, work, args.quiet);
    if (!work && reach({ path }) != S_OK)
        return E_ABORT;
    // An untitled presentation doesn't stand for this file, so it may be made from one that is
    // open.
    if (!args.untitled && !args.allowSecondCopy) {
        // The real path is worked out while the lambda is made, thus on the calling thread. Just
        // the search among open presentations and its message run on the window's thread, which a
        // slow disk then doesn't hold up.
        const HRESULT open = people.onWindow([=, real = realPath(path), isQuiet = args.quiet] { return findOpen(application, path, real, isQuiet); });
        if (open != S_OK)
            return open;
    }
    const QFileInfo file(path);
    // Has to come before the other tests: a missing path is no regular file either and would be
    // reported as an unknown format.
    if (!file.exists()) {
        people.show(withNames(Missing.text(), { path }), BoxWarning);
        KxLogger::writeOperation(application, QStringLiteral("openfile_FAIL(file not exist)"), true);
        return STG_E_FILENOTFOUND;
    }
    if (file.isDir()) {
        people.show(withFile(QCoreApplication::translate("vyn_vyncore", "“%1” is a folder. Choose a presentation in it."), path), BoxWarning);
        return E_INVALIDARG;
    }
    // What exists but is neither folder nor regular file, such as a device, ends here before
    // anybody tries to read it.
    if (!file.isFile()) {
        if (!args.quiet) {
            people.onWindow([=]() -> HRESULT {
                showOpenFailureMessage(application, IoUnknownFormat, path);
                return S_OK;
            });
        }
        return IoUnknownFormat;
    }
    // Locks matter to those who want to write, so reading and untitled presentations skip all of
    // this.
    if (!args.untitled && !args.readOnly && !args.isOnlyForReading) {
        const bool isAsked = !args.quiet && !args.runsAtOnce;
        const QString machine = !isAsked ? QString() : fileLockMachine(path);
        // A lock can be taken over if it bears the name of the same user and names a computer. Any
        // answer but Yes leaves it in place for the test below.
        if (!machine.isEmpty() && fileLockOwner(path) == getCurrentUserName()) {
            const QString question = QCoreApplication::translate("vyn_vyncore",
                "You have “%1” open on the computer “%2”. Do you want to work on it here?\n"
                "What isn't saved there can only be saved under another name.");
            if (people.show(withNames(question, { file.fileName(), machine }), BoxYesNo | BoxWarning | BoxSecondDefault) == AnswerYes)
                takeOverFileLock(path);
        }
        // A write-protected file is opened for reading without a question, whoever may hold its
        // lock.
        if (_XIsReadOnly(wstr(path))) {
            args.isOnlyForReading = true;
        } else if (!_XFileCanLockForRW(wstr(path))) {
            // What comes from others may bring a lock, too, with any "name" in it.
            const QString owner = isForStrangers(file.path()) ? QString() : fileLockOwner(path);
            const QString question = owner.isEmpty() ? withNames(Locked.text(), { path }) : withNames(LockedByUser.text(), { owner, path });
            const int chosen = !isAsked ? 0 : people.show(question, BoxYesNo | BoxWarning);
            // Yes and 0 go on for reading, so a quiet run in which nobody was asked still gets the
            // file. Any other answer ends with E_ABORT.
            if (chosen && chosen != AnswerYes) {
                KxLogger::writeOperation(application, QStringLiteral("openfile_FAIL(file Lock exit)"), true);
                return E_ABORT;
            }
            args.isOnlyForReading = true;
            args.takenBy = owner;
        }
    }
    if (!work) { // else others read it, too
        SysFreeString(args.source->name);
        args.source->name = bstrFrom(path);
    }
    return S_OK;
}

/// File managers make new documents as empty files.
HRESULT KVPresentation::openEmptyFile(VynOpenArgs &args)
{
    const HRESULT hr = KVynObjectCreator::newDefaultBlankDocument(m_model.get());
    if (FAILED(hr))
        return hr;
    const QString path = bstrToQString(args.source->name);
    setFullPath(path);
    SetReadOnly(args.readOnly || args.isOnlyForReading);
    // An empty "notes.txt" becomes a presentation all the same: saving keeps all of it.
    const int byName = formatOfPath(path);
    setFormat(canSaveFormat(byName) && !isExportFormat(byName) ? byName : int(FormatPptx));
    // Untitled and read-only presentations take no lock, the same rule as at the end of
    // loadDocument().
    if (!args.untitled && !m_readOnly)
        m_lock.acquire(path);
    return S_OK;
}

/// Whoever doesn't know the password may still read.
/// Null when everybody may change it.
static tv_stdptr<IKDocumentPasswords> passwordToModify(IPresentation *presentation)
{
    const auto passwords = passwordsOf(presentation);
    return passwords && passwords->hasModifyPassword() ? passwords : nullptr;
}

// Asks until a password fits or people choose to read only. S_OK from the question means that a
// password was entered, another success code means reading only, and a failure ends the opening.
HRESULT KVPresentation::askToModify(IKFilterEventNotify *questions)
{
    const auto passwords = passwordToModify(m_model.get());
    if (m_readOnly || !passwords)
        return S_OK;
    // The count starts at 0, so the receiver can tell the first question from a repeat after a
    // wrong password.
    for (int attempt = 0;; ++attempt) {
        KVariant password;
        const HRESULT answer = questions->onEvent(IKFilterEventNotify::ModifyPassword, attempt, &password);
        if (FAILED(answer))
            return answer;
        m_readOnly = answer != S_OK;
        // Keeps the verifier's hash when the password wasn't given, and clears what an earlier
        // round may have left when it was.
        m_saving->unknownPassword = m_readOnly ? passwords->modifyVerifier().hash : QByteArray();
        bool fits = m_readOnly;
        // A wrong password comes back as S_OK with fits still false and leads to another round.
        // Any other result means that the test itself was stopped.
        if (!fits && tryPassword(passwords->modifyVerifier(), password.toQString(), &fits) != S_OK)
            return IoStoppedByUser;
        if (fits)
            return S_OK;
    }
}

HRESULT KVPresentation::fillSome(const PreparedFile &file, double seconds)
{
    // Set for the filling alone, as in loadDocument(), and cleared whatever the result is.
    m_settingUp = true;
    const HRESULT hr = file.fillSome(m_model.get(), seconds);
    m_settingUp = false;
    return hr;
}

/// Whoever uses a template may not have chosen its password, and loses it with the mail that it came in. What readers may do holds for all that they
/// make of it.
static bool loseOpenPassword(IPresentation *presentation)
{
    const auto passwords = passwordsOf(presentation);
    // A file with a list of readers keeps its password. True is returned just when one was
    // removed, and loadDocument() then adds the Unlocked notice.
    if (!passwords || passwords->openPassword().isEmpty() || !passwords->readers().isEmpty())
        return false;
    passwords->setOpenPassword({});
    passwords->setHint({});
    return true;
}

// Fills the model, asks for the password to modify, gathers notices, and then settles name, format
// and lock. Converted and partly read files become untitled halfway, so the same test of
// args.untitled can give another answer further down; moving a block across that point changes
// what it applies to.
HRESULT KVPresentation::loadDocument(VynOpenArgs &args)
{
    const PerfProxy::KEnvState measured("KVPresentation::loadDocument");
    const bool isFile = args.source->kind == MediumFile;
    const QString path = isFile ? bstrToQString(args.source->name) : QString();
    const auto notifier = adoptPtr(zbase::KComObject<KVynFilterEventNotifyImp>::create(application(), path, backup::documentOf(path)));
    notifier->setPasswords(args.openPassword, args.modifyPassword, args.isCopyOfOpen);
    notifier->setQuiet(args.quiet);
    if (args.takesAll)
        notifier->takeAll();
    QString damage;
    notifier->keepDamage(&damage);
    m_readOnly = args.readOnly || args.isOnlyForReading;

    // A prepared file is used once. The exchange empties args.prepared, so another call, for a
    // backup copy, reads its own source.
    PreparedFile file = args.prepared
        ? *std::exchange(args.prepared, {})
        : KVynFilterService::prepare(KVynFilterService::readersFor(args.source), args.source, notifier.get(), nullptr);
    m_settingUp = true;
    HRESULT hr = file.fill(m_model.get(), notifier.get());
    bool isCustom = false;
    // Listeners get their turn after the program's own readers have given up. What they deliver
    // replaces file, and the model is filled from that.
    if (hr == IoUnknownFormat && isFile) {
        hr = loadCustomDocument(this, args.source, notifier.get(), &file);
        isCustom = hr == S_OK;
        hr = isCustom ? file.fill(m_model.get(), notifier.get()) : hr;
    }
    m_settingUp = false;
    // openDocument() needs these later, to ask the gate about this very file.
    args.contents = file.contents;
    if (isFile)
        m_model->setOrigin(path, file.contents);
    // Opening writes people's name into old ones. Where the disk knows its writers, that is told from what others write.
    const FileType *read = fileTypeById(file.filterId);
    const bool isSigned = read && !isXmlPackage(read->format) && knowsItsWriters(path);
    // Backups are left out: openDocument() lets them inherit from the document that they belong
    // to.
    if (SUCCEEDED(hr) && isFile && backup::documentOf(path).isEmpty())
        Gate::opened(this, isSigned ? ReadContents::Digest() : file.contents);
    if (hr == IoUnknownFormat && isFile) {
        // Listeners may know better what such a file is, and what to answer.
        zavNotfiyArg1<QString> unknown(NotifySecretLabel, application(), path);
        // Hands out the address of hr, so a listener can replace the result, and the steps below
        // go by what it wrote.
        unknown.arg = reinterpret_cast<ZVALUE>(&hr);
        application()->FireCoreNotify(&unknown);
    }
    // A failed load passes through unchanged, so one test covers both. Untitled presentations
    // aren't asked, since the password to modify is taken off them next.
    const HRESULT allowed = SUCCEEDED(hr) && !args.untitled ? askToModify(notifier.get()) : hr;
    if (FAILED(allowed))
        return allowed;
    // What people make of a file is theirs: a stranger's password would lock them out as soon as they open it again.
    if (const auto passwords = args.untitled ? passwordToModify(m_model.get()) : nullptr)
        passwords->setModifyPassword({});
    // Templates alone lose their open password. A plain presentation that is opened as untitled
    // keeps it.
    if (args.untitled && read && formatMadeFrom(read->format) && loseOpenPassword(m_model.get()))
        m_notices.add(KPresentationNotices::Unlocked, QFileInfo(args.displayName.isEmpty() ? path : args.displayName).fileName());
    // A locked file shows no picture of its first slide, whatever its author wanted.
    if (hasOpenPassword(m_model.get()))
        properties(BuiltinProperties)->SetSavesPreview(true);

    // Takes back the pointer to the local text, as reading is over and the text is used from here
    // on.
    notifier->keepDamage(nullptr);
    if (!damage.isEmpty())
        m_notices.add(KPresentationNotices::Damaged, damage);
    if (notifier->isShortened())
        m_notices.add(KPresentationNotices::Shortened, path);
    SetReadOnly(m_readOnly);
    const DocumentReaders readers = readersOf(m_model.get());
    // present is an index into all, negative when there is none. The date then stays invalid and
    // no notice is added.
    if (const QDate day = readers.present < 0 ? QDate() : readers.all[readers.present].lastDay; day.isValid())
        m_notices.add(KPresentationNotices::Ends, QLocale().toString(day, QLocale::ShortFormat));
    // An empty name is still a value, so the notice also appears when the owner of the lock isn't
    // known.
    if (args.takenBy)
        m_notices.add(KPresentationNotices::Taken, *args.takenBy);
    // The program's own macros run.
    tv_stdptr<IUnknown> strangeMacros;
    if (m_model->hasVbaProject() && SUCCEEDED(m_model->getVBAStorage(strangeMacros.put())) && strangeMacros)
        m_notices.add(KPresentationNotices::HasMacros);

    const FileType *type = fileTypeById(file.filterId);
    const bool wasConverted = type && (isConverted(type->format) || isExportFormat(type->format));
    if (args.untitled && isFile) {
        const TransactionLockGuard unrecorded(m_model.get(), true);
        markTemplate(m_model.get(), QFileInfo(args.displayName.isEmpty() ? path : args.displayName).fileName());
    }
    // Nobody should overwrite the original with another format, or with the rest that could be read of it.
    const QString backedUp = isFile ? backup::documentOf(path) : QString();
    if (const auto passwords = passwordsOf(m_model.get()); passwords && isFile && !Gate::linksOf(Asker::ofFile(path, args.contents)).isMadeHere)
        m_saving->strangePassword = passwords->openPassword();
    m_saving->openedAt = QDateTime::currentDateTime();
    // An incomplete backup is no such rest: it goes on to the recovery below and keeps its
    // document's name.
    const bool isRest = isFile && (!damage.isEmpty() || notifier->isShortened()) && backedUp.isEmpty();
    // From here on the presentation is a new one. origin remembers where it came from, reading
    // only is lifted because the source isn't written to, and the name loses its last suffix:
    // "talk.v2.abc" becomes "talk.v2".
    if (wasConverted || isRest) {
        args.untitled = true;
        m_saving->origin = path;
        SetReadOnly(false);
        args.displayName = QFileInfo(path).completeBaseName();
    }
    if (wasConverted)
        m_notices.add(KPresentationNotices::Converted, QFileInfo(path).fileName());
    // The name chooses among the variants of what the file really is: "old.txt" stays a presentation.
    const FileType *named = fileType(formatOfPath(path));
    // Both types must belong to one module and agree on being an XML package. Otherwise the format
    // found in the file wins over its name.
    const bool isVariant = type && named && !qstrcmp(type->module, named->module)
        && isXmlPackage(type->format) == isXmlPackage(named->format);
    if (args.untitled && type && formatMadeFrom(type->format)) {
        const TransactionLockGuard unrecorded(m_model.get(), true);
        adoptDesigns(m_model.get(), isFile && isFileOfStrangers(path, args.contents));
        // The day on which a template ends mustn't lock people out of what they wrote with it.
        if (const auto passwords = passwordsOf(m_model.get()); passwords && !passwords->readers().isEmpty()) {
            // A copy, so the cleared days take effect with setReaders() and not before.
            DocumentReaders readers = passwords->readers();
            for (DocumentReader &reader : readers.all)
                reader.lastDay = {};
            passwords->setReaders(readers);
        }
    }
    // The first that applies wins: a listener's format, Pptx for converted or unknown files, the
    // variant that the name asks for, and at last the format that was read. Recovered work may
    // replace it below.
    setFormat(isCustom ? FormatCustom : wasConverted || !type ? FormatPptx : isVariant ? named->format : type->format);
    if (!args.untitled && !backedUp.isEmpty()) {
        // The work of a crashed run: saving puts it into the document's own place.
        m_autoSave.recoverFrom(path);
        // Recovered work stays read-only just where a password to modify exists. Other reasons,
        // such as a write-protected backup file, say nothing about the document.
        SetReadOnly(m_readOnly && passwordToModify(m_model.get()));
        // What was open in a slide lay in a folder that went with that run: it needs a file of its own. So does an older version
        // of what is open.
        const bool isServed = KAxVynServer::isServedFile(backedUp);
        const bool isSecond = !isServed && application()->presentations()->findByPath(backedUp);
        if (isSecond)
            m_saving->origin = backedUp;
        // A bare name leaves the presentation without a file, which openDocument() then finds by
        // hasFile(). So "/docs/a.pptx" becomes "a.pptx" for a served object or a second version,
        // and stays whole for a crashed document.
        setFullPath(isServed || isSecond ? QFileInfo(backedUp).fileName() : backedUp);
        // Saving goes to the document's path, so its suffix decides and not the format of the
        // backup, as long as it can be saved.
        const int own = formatOfPath(backedUp);
        if (canSaveFormat(own) && !isExportFormat(own))
            setFormat(own);
    } else {
        setFullPath(path);
    }
    // Locks come last, as they need the final path and read-only state. A lock that was taken
    // earlier moves here first; then an editable document with a file acquires its own, and all
    // others release theirs.
    if (isFile && !args.untitled)
        m_lock.takeFrom(args.lock.get(), fullPath());
    if (isFile && !args.untitled && !m_readOnly && hasFile())
        m_lock.acquireOpened(fullPath());
    else
        m_lock.release();
    return S_OK;
}

HRESULT KVPresentation::createFilterEventNotify(const WCHAR *path, IKFilterEventNotify **out)
{
    // The new object comes counted, as loadDocument() relies on when it adopts one, so the caller
    // has to release it.
    if (!out)
        return E_INVALIDARG;
    *out = zbase::KComObject<KVynFilterEventNotifyImp>::create(application(), toQString(path));
    return S_OK;
}

void KVPresentation::addToRecentFiles()
{
    application()->recentFiles()->add(fullPath(), false);
}

bool KVPresentation::isReplaceableBlank()
{
    // Unsaved changes, a file or a running slide show each keep the presentation from being
    // replaced, even if it began as a blank one.
    return m_replaceable && m_saved && !hasFile() && !m_showWindows->GetCount();
}
