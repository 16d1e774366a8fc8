/*
 * Keeps a backup of the unsaved work of one presentation, and replaces or removes it as the
 * document is changed and saved. backUp does it all before returning; startBackUp writes beside
 * people's work and tries further folders after failures. Both go through begin, which makes
 * m_current, and finish, which puts the file in place and retires the older one. Change counters
 * tell whether there is anything new to back up, and clearing or replacing m_current makes a
 * running backup void.
 */
#include "vyn/application/presentation/saving/auto_save.h"

#include "core/base/files.h"
#include "core/drawing/link_folder.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/thread_pool.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/status_texts.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/backup/cloud_backup.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_file.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QLocale>

#include <optional>

using zbase::tv_stdptr;

/// In place of the version that a backup began from: no document is like that, so people are asked before it replaces theirs.
static constexpr char Incomplete[] = "incomplete";

KPresentationAutoSave::KPresentationAutoSave(KVPresentation *presentation)
    : KObjectPart(static_cast<IKCoreObject *>(presentation))
    , m_presentation(presentation)
    , m_work([presentation] { return presentation->IsBusy() || presentation->undo().GetTransDepth(); })
{
}

int KPresentationAutoSave::GetChangeCount()
{
    return m_presentation->changeCount();
}

QString KPresentationAutoSave::GetBackupExtension()
{
    const KPresentation *document = m_presentation->coreDocument();
    return document && const_cast<KPresentation *>(document)->hasVbaProject() ? QStringLiteral(".pptm")
                                                                              : QStringLiteral(".pptx");
}

int KPresentationAutoSave::format()
{
    // Derived from the extension, so that the name and the content of a backup always agree.
    return GetBackupExtension() == QLatin1String(".pptm") ? FormatPptm : FormatPptx;
}

HRESULT KPresentationAutoSave::DoAutoBackup(const WCHAR *path)
{
    if (!path || !m_presentation->coreDocument())
        return E_INVALIDARG;
    return tell(writePresentationFile(m_presentation, toQString(path), format(), FileRights::OwnerOnly));
}

HRESULT KPresentationAutoSave::tell(HRESULT result)
{
    // Logs every outcome but notifies listeners only of success. The result passes through
    // unchanged, so callers can wrap it in a return.
    KxLogger::writeOperation(m_presentation,
        SUCCEEDED(result) ? QStringLiteral("doAutoBackup_SUCCEED") : QStringLiteral("doAutoBackup_OTHER"), true);
    if (SUCCEEDED(result)) {
        zavNotify notify(NotifyBackupEnded, m_presentation);
        m_presentation->FireCoreNotify(&notify);
    }
    return result;
}

static backup::Place placeIn(KVPresentation *presentation)
{
    backup::Place place;
    auto *window = dynamic_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow());
    tv_stdptr<vynoldapi::View> view;
    tv_stdptr<vynoldapi::_Slide> slide;
    // What was found up to a failure is kept: without a slide, the place still has its view.
    if (!window || FAILED(window->get_ViewType(&place.view)) || FAILED(window->get_View(view.put())))
        return place;
    if (SUCCEEDED(view->get_Slide(slide.put())) && slide)
        slide->get_SlideIndex(&place.slide);
    return place;
}

void KPresentationAutoSave::recoverFrom(const QString &path)
{
    // The recovered file becomes the current backup, so it stays until a newer one is in place or
    // it is removed or put aside.
    m_backup = path;
    m_recovering = true;
    m_backupTime = QLocale().toString(QFileInfo(path).lastModified(), QLocale::ShortFormat);
    backup::hold(path);
}

void KPresentationAutoSave::setPending(const QString &what, std::function<void()> put)
{
    // An empty function withdraws what was pending under this name. If there was nothing, no
    // counter moves and no backup is asked for.
    if (put)
        m_pending[what] = std::move(put);
    else if (!m_pending.erase(what))
        return;
    // Withdrawing counts as well: a backup with the withdrawn input is out of date.
    ++m_pendingChanges;
    if (!m_pending.empty() || !m_presentation->isSaved())
        return m_presentation->application()->workChanged();
    // Nothing is pending and the document is saved, so its file holds everything. Levelling the
    // counters then makes hasMore false.
    removeBackup();
    m_pendingBackedUp = m_pendingChanges;
}

bool KPresentationAutoSave::hasMore() const
{
    return m_pendingChanges != m_pendingBackedUp || (!m_presentation->isSaved() && m_presentation->changeCount() != m_backedUp);
}

bool KPresentationAutoSave::isDue() const
{
    // Documents with long films take long to write.
    constexpr int SmallestPause = 50;
    // The pause is 50 times what begin last took: 200 ms make 10 seconds, 4 seconds make 200. It
    // runs from the start of the last attempt. Before the first one the timer isn't valid, and
    // nothing has to be waited for.
    return hasMore() && !m_work.isRunning()
        && (!m_sinceBackup.isValid() || m_sinceBackup.elapsed() >= m_duration * SmallestPause);
}

/// What is open in a locked presentation is no less secret, though its own file has no password.
class LockedAsContainer {
public:
    explicit LockedAsContainer(KVPresentation *presentation)
    {
        const auto lock = KAxVynServer::lockAround(presentation);
        const auto own = lock ? passwordsOf(presentation->coreDocument()) : nullptr;
        if (!own || !own->openPassword().isEmpty()) // people may have locked it by itself
            return;
        // Set only when the document had no password, so the destructor never clears one that
        // people chose.
        m_passwords = own;
        m_passwords->setOpenPassword(lock->openPassword());
        m_passwords->setReaders(lock->readers());
    }
    ~LockedAsContainer()
    {
        if (m_passwords)
            m_passwords->setOpenPassword({});
    }
    LockedAsContainer(const LockedAsContainer &) = delete;

private:
    tv_stdptr<IKDocumentPasswords> m_passwords;
};

// The path has to stay ahead of the file, which is initialized from it. Both counters hold the
// state when the backup began, so that changes made during the writing still count as new.
struct KPresentationAutoSave::Backup {
    QString path;
    int changes, pending;
    KPresentationFile file { path, FileRights::OwnerOnly };
};

/// m_current, unless it can't be made.
HRESULT KPresentationAutoSave::begin(const QString &folder, bool beside)
{
    if (!m_presentation->coreDocument())
        return E_FAIL;
    if (!backup::prepare(folder))
        return STG_E_ACCESSDENIED;
    // Started before anything can fail below, so a failed attempt delays the next one, too.
    m_sinceBackup.start();
    // Read before the pending input goes into the document, which may move the counter though
    // people changed nothing.
    const int changes = GetChangeCount();
    std::optional<KTransToolGuard> step;
    if (!m_pending.empty())
        step.emplace(&m_presentation->undo(), QString());
    for (const auto &[what, put] : m_pending)
        put();
    const QString path = backup::nameFor(folder, m_presentation->fullPath(), GetBackupExtension()); // the first macros need another kind of file
    if (path.isEmpty())
        return E_FAIL;
    const std::shared_ptr<Backup> made(new Backup { path, changes, m_pendingChanges });
    const LockedAsContainer locked(m_presentation);
    // With pending input in the document, take has to get the content at once, since the step ends
    // right below. Only without it may begin leave a rest for later, which beforeChange then
    // fetches.
    const HRESULT hr = beside && !step ? made->file.begin(m_presentation, format()) : made->file.take(m_presentation, format());
    step.reset();
    m_duration = m_sinceBackup.elapsed();
    if (SUCCEEDED(hr))
        m_current = made;
    return SUCCEEDED(hr) ? hr : tell(hr);
}

HRESULT KPresentationAutoSave::backUp()
{
    // A backup still being written in the background would compete with this one for m_current.
    m_work.cancel();
    HRESULT hr = E_FAIL;
    QStringList folders = backup::folders();
    if (const QString spare = backup::folderWithRoom(folders); !spare.isEmpty()) // nobody needed it until now
        folders.append(spare);
    for (const QString &folder : qAsConst(folders)) {
        // Once one folder has worked, hr is a success and the others are passed over.
        if (FAILED(hr) && SUCCEEDED(begin(folder, false)))
            hr = finish(*m_current, m_current->file.write(nullptr));
    }
    return hr;
}

/// On the status bar of the window that shows the presentation.
void KPresentationAutoSave::showText(const QString &text)
{
    // An empty text needs no window: it clears the bar that showed the last one, even if another
    // window is active by now.
    auto *window = text.isEmpty() ? nullptr : dynamic_cast<KVDocumentWindow *>(m_presentation->GetActiveDocumentWindow());
    if (window)
        m_shownOn = zbase::queryInterface<IKStatusTexts>(window->GetMainWindow());
    if (m_shownOn)
        m_shownOn->setStatusText(IKStatusTexts::AutoBackup, text);
}

/// Where there is no room, other presentations find none, either. Whatever else is wrong is the matter of this one.
static void noteFailure(const QString &folder, HRESULT why, QStringList *tried)
{
    if (why == STG_E_MEDIUMFULL || why == STG_E_ACCESSDENIED || why == E_ACCESSDENIED || why == STG_E_PATHNOTFOUND)
        backup::noteFull(folder);
    else
        tried->append(folder);
}

void KPresentationAutoSave::startBackUp(QStringList tried)
{
    if (m_work.isRunning() || !m_presentation->coreDocument())
        return;
    QString folder = backup::folderWithRoom(tried);
    // Each failure has to rule the folder out, through noteFull or tried. Otherwise folderWithRoom
    // could offer it again and the loop wouldn't end.
    for (HRESULT hr = E_FAIL; FAILED(hr) && !folder.isEmpty();) {
        hr = begin(folder, true);
        if (FAILED(hr)) {
            noteFailure(folder, hr, &tried);
            folder = backup::folderWithRoom(tried);
        }
    }
    if (!m_current) {
        // An empty tried means that no folder failed for another reason than room or access.
        const char *problem = tried.isEmpty()
            ? QT_TRANSLATE_NOOP("vyn_vyncore", "“%1” can't be backed up: there is no room. Save your work, and make some.")
            : QT_TRANSLATE_NOOP("vyn_vyncore", "“%1” can't be backed up. Save your work.");
        zrt::reportProblem(withFile(QCoreApplication::translate("vyn_vyncore", problem), m_presentation->fullPath()));
        m_presentation->application()->workChanged();
        return;
    }
    showText(QCoreApplication::translate("vyn_vyncore", "Writing a backup"));
    m_work.start(
        {},
        [made = m_current](KPptBreakIO *work) { return made->file.writeBeside(work); },
        [this, folder, tried, made = m_current](HRESULT written) mutable {
            showText({});
            // A different m_current means that this backup was forgotten or replaced while it was
            // written; its result is dropped without a message.
            if (made != m_current || SUCCEEDED(finish(*made, written)))
                return;
            // Stopping says nothing against the folder, so it isn't noted as a failure. The
            // application is told that work is still waiting.
            if (written == IoStoppedByUser)
                return m_presentation->application()->workChanged();
            noteFailure(folder, written, &tried);
            // Goes on with the next folder, with all that failed so far left out.
            startBackUp(tried);
        });
}

void KPresentationAutoSave::beforeChange()
{
    // Has to run before the document changes: the backup being written may not have taken all its
    // content yet, and would mix old and new.
    if (m_current)
        m_current->file.describeRest();
}

HRESULT KPresentationAutoSave::finish(Backup &made, HRESULT written)
{
    // `made` refers to what m_current owns. This keeps it alive to the end, while m_current is
    // already empty.
    const std::shared_ptr<Backup> held = std::exchange(m_current, nullptr);
    const HRESULT hr = tell(SUCCEEDED(written) ? made.file.place({}) : written);
    if (FAILED(hr))
        return hr;
    // The older one goes only now. Until the document itself is saved, it is still what a crash left. It stays a while when it
    // holds films that the new one lacks, as their disk has gone.
    const bool isIncomplete = !made.file.missing().isEmpty();
    // An incomplete backup puts a complete older one aside. If both are incomplete, or the new one
    // is complete, the older one is removed.
    if (!m_backup.isEmpty())
        isIncomplete && backup::baseOf(m_backup) != Incomplete ? backup::putAside(m_backup) : backup::remove(m_backup);
    backup::setBase(made.path, isIncomplete ? QByteArray(Incomplete) : m_presentation->fileLock().file().note());
    m_backup = made.path;
    // The counts from the beginning of the backup, not those of now.
    m_backedUp = made.changes;
    m_pendingBackedUp = made.pending;
    noteBackedUpDocument(made.path, m_presentation->fullPath());
    backup::setPlace(made.path, placeIn(m_presentation));
    const drawing::LinkFolder *places = placesOf(m_presentation);
    backup::Links links { meaningsOfLinks(m_presentation, nullptr) };
    const bool isKnown = m_presentation->hasFile(); // elsewhere, too
    if (places && (!isKnown || places->mayGoBack())) // what they linked in a form since it was saved has names
        links.allowed = places->known().allowed;
    if (places && !isKnown)
        links.areOfStrangers = places->isOfStrangers();
    backup::setLinks(made.path, links);
    backup::hold(made.path);
    backup::copyToCloud(made.path, m_presentation->fullPath());
    return hr;
}

void KPresentationAutoSave::savedAt(int changes)
{
    // The backup holds nothing that the file lacks. Made at change 12 and saved at 15, it goes; if
    // the saved file holds only change 10, it stays, as 11 and 12 are in it alone.
    if (m_backedUp <= changes) {
        removeBackup();
        m_backedUp = changes;
        if (!m_pending.empty()) { // the file hasn't that
            ++m_pendingChanges;
            m_presentation->application()->workChanged();
        }
        return;
    }
    QString document;
    _zav_DecodeBackupFileName(wstr(m_backup), &document);
    if (document == m_presentation->fullPath()) {
        // The document on the disk is a newer version now, so the backup must refer to that one.
        // The mark for incomplete ones stays, or people would no longer be asked.
        if (backup::baseOf(m_backup) != Incomplete)
            backup::setBase(m_backup, m_presentation->fileLock().file().note());
        return;
    }
    // What was done meanwhile needs one under the new name.
    m_backedUp = changes;
    m_presentation->application()->workChanged();
}

void KPresentationAutoSave::removeBackup()
{
    if (!m_backup.isEmpty())
        backup::remove(m_backup);
    forgetBackup();
}

void KPresentationAutoSave::putBackupAside()
{
    if (!m_backup.isEmpty())
        backup::putAside(m_backup);
    forgetBackup();
}

void KPresentationAutoSave::forgetBackup()
{
    // Together with the reset below, this makes the end of a running backup find another m_current
    // and do nothing. The files themselves are left to the callers.
    m_work.cancel();
    m_current.reset();
    m_backup.clear();
    m_recovering = false;
}
