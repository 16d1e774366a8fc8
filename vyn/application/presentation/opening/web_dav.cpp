/*
 * Opens a presentation from a WebDAV server by way of a local copy and sends the copy back after
 * saves. The way in is open(), download(), the program's own opening and bind(), each started by
 * the answer to the one before. After that a Listener calls upload() for saves and letGo() once
 * the presentation is closed or saved elsewhere. The way out is end(), which clears up the copy
 * and the server's lock, and leave(), which deletes the service. m_token decides whether the file
 * may be changed, and m_isUnsent whether the copy has to be kept.
 */
#include "vyn/application/presentation/opening/web_dav.h"

#include "core/base/notify_sink.h"
#include "core/base/outside_name.h"
#include "core/base/share.h"
#include "core/runtime/dirs.h"
#include "core/runtime/name_list.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/io/filters/long_work.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QThread>
#include <QTimer>

#include <algorithm>

static QString loading(const QUrl &address)
{
    return QCoreApplication::translate("vyn_vynuil", "Opening: %1").arg(address.fileName());
}

HRESULT openFromServer(KVPresentations *presentations, const QUrl &address, const VynOpenArgs &args, KVPresentation **out)
{
    HRESULT result = E_FAIL;
    bool hasEnded = false;
    QUrl plain = address;
    // Name and password travel apart from the address, so they don't show up in titles, messages
    // or the folder's name.
    plain.setUserInfo({});
    auto *service = new KWebDAVService(presentations, plain, { address.userName(), address.password() }, args);
    const auto connection = QObject::connect(service, &KWebDAVService::opened, [&](KVPresentation *presentation, int code, const QString &) {
        constexpr int Unauthorized = 401, Forbidden = 403;
        if (presentation)
            result = zbase::share(presentation, out);
        else
            result = code == Unauthorized || code == Forbidden ? E_ACCESSDENIED : STG_E_FILENOTFOUND;
        hasEnded = true;
    });
    service->open();
    if (waitFor(loading(plain), [&] { return hasEnded || service->isLoaded(); }) == S_OK) {
        // The file has arrived but its opening is still under way; opened() comes during this wait
        // and sets result.
        if (!hasEnded)
            presentations->waitForOpenings();
        return result;
    }
    // The slot writes to local variables of this function, so it mustn't be called after the
    // return.
    QObject::disconnect(connection);
    service->giveUp();
    return E_ABORT;
}

static KVApplication *application()
{
    return KVApplication::getInstance();
}

/// Hears of saves.
class KWebDAVService::Listener : public KDocCoreNotify {
public:
    Listener(KWebDAVService *service, KVPresentation *presentation)
        : KDocCoreNotify(presentation, service)
        , presentation(presentation)
        , m_service(service)
    {
    }
    KVPresentation *const presentation;

private:
    bool docAfterSaveNotify(IKDocument *, zavSaveNotify *) override
    {
        // A save to the same place goes to the server; one to another place ends the tie. letGo()
        // destroys this listener, which therefore can't be done while it is still handling the
        // notice.
        if (presentation->fullPath() == m_service->m_path)
            m_service->upload();
        else // once this news has gone round
            QTimer::singleShot(0, m_service, &KWebDAVService::letGo);
        return true;
    }
    KWebDAVService *const m_service;
};

// Being a direct child of qApp is what lets finishAll() find the service. Permission is asked for
// once here and used for all its requests.
KWebDAVService::KWebDAVService(KVPresentations *presentations, const QUrl &address, const ServerLogin &login, const VynOpenArgs &args)
    : QObject(qApp)
    , m_presentations(presentations)
    , m_address(address)
    , m_login(login)
    , m_args(args)
    , m_permit(NetworkPermit::forPasses({ Gate::ask(RunningMacros::owner(), Wish::OpenAddress, address.toString()) }))
{
}

KWebDAVService::~KWebDAVService() = default;

// Sends one request and calls `then` once it has ended: with the answer and a null error, or with
// an empty answer and an error that is valid during the call only.
void KWebDAVService::request(const QByteArray &verb, const QString &title, const QMap<QByteArray, QByteArray> &headers, const QByteArray &body,
    const QString &savePath, const Answer &then)
{
    constexpr qint64 Largest = qint64(4) << 30;
    ZDownloadParams params { m_permit, m_address };
    params.verb = verb;
    params.body = body;
    params.headers = headers;
    params.savePath = savePath;
    constexpr qint64 Answer = 1 << 20; // stays in memory
    // Without a path the answer is kept in memory and may have 1048576 bytes; a file may have 4
    // GiB.
    params.limit = params.savePath.isEmpty() ? Answer : Largest;
    if (!m_login.user.isEmpty())
        params.headers["Authorization"] = "Basic " + (m_login.user + QLatin1Char(':') + m_login.password).toUtf8().toBase64();
    auto *task = new ZDownloadTask(params, title, this);
    m_request = task;
    connect(task, &ZDownloadTask::onSuccess, this, [task, then](TASKID, const QString &, const QByteArray &answer) {
        task->deleteLater();
        then(answer, nullptr);
    });
    connect(task, &ZDownloadTask::onError, this, [task, then](TASKID, const ZDownloadErrorInfo &error) {
        task->deleteLater();
        then({}, &error);
    });
    task->run();
}

// ---- Opening

constexpr char kLockTime[] = "Second-3600";

void KWebDAVService::open()
{
    const QByteArray wish = "<?xml version=\"1.0\" encoding=\"utf-8\"?><D:lockinfo xmlns:D=\"DAV:\"><D:lockscope><D:exclusive/></D:lockscope>"
                            "<D:locktype><D:write/></D:locktype><D:owner>" + m_login.user.toHtmlEscaped().toUtf8() + "</D:owner></D:lockinfo>";
    request("LOCK", loading(m_address), { { "Timeout", kLockTime }, { "Depth", "0" }, { "Content-Type", "application/xml" } }, wish, {},
        [this](const QByteArray &answer, const ZDownloadErrorInfo *error) {
            constexpr int Unauthorized = 401;
            // A refused login or an error without a code ends the attempt; nothing is locked or
            // copied yet, so end() isn't needed. Any other error, such as 405 from a server
            // without locks, leaves the token empty, and the file is opened for reading.
            if (error && (error->code == Unauthorized || !error->code)) {
                Q_EMIT opened(nullptr, error->code, error->message);
                deleteLater();
                return;
            }
            // From <D:locktoken><D:href>opaquelocktoken:ab1</D:href> this takes
            // opaquelocktoken:ab1, whatever the prefix of the names is.
            static const QRegularExpression token(QStringLiteral("locktoken[^>]*>\\s*<[^>]*href[^>]*>([^<\\s]+)"));
            m_token = token.match(QString::fromUtf8(answer)).captured(1).toUtf8();
            download();
        });
}

void KWebDAVService::download()
{
    // The name is the server's, the folder is ours.
    const QString name = nameFromOutside(m_address.fileName());
    // Each address has its own: earlier versions and work of a crash are found by their place, and others may have a file of that name there.
    const QByteArray address = QCryptographicHash::hash(m_address.toEncoded(QUrl::RemoveUserInfo), QCryptographicHash::Sha256).toHex().left(16);
    QDir folder(zrt::dirs::userData() + QLatin1String("/servers/") + m_address.host() + QLatin1Char('/') + QString::fromLatin1(address));
    int number = 0;
    // With folders 0 and 1 there, this copy goes to 2.
    while (folder.exists(QString::number(number)))
        ++number; // a copy that wasn't taken, or that is open
    // m_path is still empty here, so end() gives back the lock and removes no file.
    if (name.isEmpty() || !folder.mkpath(QString::number(number)) || !folder.cd(QString::number(number))) {
        Q_EMIT opened(nullptr, 0, withNames(QCoreApplication::translate("vyn_vynuil", "“%1” is no address of a presentation."), { m_address.toString() }));
        end();
        return;
    }
    m_path = folder.filePath(name);
    request("GET", loading(m_address), {}, {}, m_path, [this](const QByteArray &, const ZDownloadErrorInfo *error) {
        if (error) {
            Q_EMIT opened(nullptr, error->code, error->message);
            end();
            return;
        }
        m_args.isOnlyForReading = m_token.isEmpty();
        m_args.addToRecentFiles = false;
        m_isLoaded = true;
        m_presentations->startOpening(m_path, m_args, [this](KVPresentation *presentation) { bind(presentation); });
    });
}

void KWebDAVService::giveUp()
{
    if (!m_request) // it is being opened already
        return;
    // Deleting the task outright also drops its callbacks, so no late answer can carry on with the
    // opening.
    delete m_request;
    end();
}

void KWebDAVService::bind(KVPresentation *presentation)
{
    const bool isOfServer = presentation && presentation->hasFile(); // else it is a new one with that content
    if (isOfServer) {
        constexpr int HalfAnHour = 1800 * 1000;
        // Saves are recognised by comparing with fullPath(), so the presentation's own spelling of
        // the path is taken over.
        m_path = presentation->fullPath();
        m_listener = std::make_unique<Listener>(this, presentation);
        connect(&presentation->notices(), &QObject::destroyed, this, &KWebDAVService::letGo);
        application()->lockApplication(true, false);
        m_holdsProgram = true;
        // 1800 seconds are half of the 3600 that kLockTime asks for, so the lock is renewed well
        // before it runs out.
        auto *timer = new QTimer(this);
        connect(timer, &QTimer::timeout, this, &KWebDAVService::refreshLock);
        timer->start(HalfAnHour);
    }
    Q_EMIT opened(presentation, 0, {});
    if (!isOfServer)
        end();
}

void KWebDAVService::refreshLock()
{
    // A LOCK with the token in its If header and no body renews the lock instead of asking for a
    // new one.
    if (!m_token.isEmpty())
        request("LOCK", {}, { { "Timeout", kLockTime }, { "If", "(<" + m_token + ">)" } }, {}, {}, [](const QByteArray &, const ZDownloadErrorInfo *) { });
}

// ---- Saving and closing

QString KWebDAVService::sendingTitle() const
{
    return withNames(QCoreApplication::translate("vyn_vynuil", "Sending “%1” to %2"), { m_address.fileName(), m_address.host() });
}

void KWebDAVService::upload()
{
    // A save during an upload is just noted. When the running PUT is answered, the file is sent
    // once more, so three saves in that time cost one further upload, with the latest content.
    m_isOld = m_isUploading;
    QFile file(m_path);
    if (m_isUploading || !file.open(QIODevice::ReadOnly))
        return;
    m_isUploading = true;
    QMap<QByteArray, QByteArray> headers;
    if (!m_token.isEmpty())
        headers["If"] = "(<" + m_token + ">)";
    request("PUT", sendingTitle(), headers, file.readAll(), {}, [this](const QByteArray &, const ZDownloadErrorInfo *error) {
        m_isUploading = false;
        m_isUnsent = error;
        Q_EMIT uploaded(error ? error->message : QString());
        // A noted save goes first. Without a listener the presentation is already gone, and
        // letGo() has left the end to this answer.
        if (std::exchange(m_isOld, false))
            upload();
        else if (!m_listener)
            end();
    });
}

/// The presentation is closed, or lives elsewhere now.
void KWebDAVService::letGo()
{
    // Can be called both for a save elsewhere and for the closing that follows; the first call
    // takes the listener, and later ones do nothing.
    if (!std::exchange(m_listener, nullptr))
        return;
    if (m_isUnsent)
        upload(); // the last chance
    if (!m_isUploading)
        end();
}

/// Others may change the file, and the copy goes, unless it has what the server didn't take.
void KWebDAVService::end()
{
    if (m_isUnsent) {
        application()->recentFiles()->add(m_path, false);
    } else if (!m_path.isEmpty() && !m_keepsCopy) {
        QFile::remove(m_path);
        // Removes the numbered folder and then its parents as long as they are empty, so other
        // copies from this server stay.
        QDir().rmpath(QFileInfo(m_path).path()); // that of its address, too
    }
    if (m_token.isEmpty())
        return leave();
    // The answer doesn't matter: the service leaves even if the server refuses.
    request("UNLOCK", {}, { { "Lock-Token", "<" + m_token + ">" } }, {}, {}, [this](const QByteArray &, const ZDownloadErrorInfo *) { leave(); });
}

void KWebDAVService::finishAll()
{
    constexpr int Moment = 5000, Look = 10; // milliseconds
    const auto all = [] { return qApp->findChildren<KWebDAVService *>(QString(), Qt::FindDirectChildrenOnly); };
    for (KWebDAVService *service : all()) {
        // The next start offers its changes, and finds them by the copy.
        service->m_keepsCopy = service->m_listener && !service->m_listener->presentation->isSaved();
        // What is loaded is let go, with a last upload if one failed before; what is still being
        // fetched is broken off.
        service->m_isLoaded ? service->letGo() : service->giveUp();
    }
    const auto sending = [all] {
        const QList<KWebDAVService *> services = all();
        const auto found = std::find_if(services.begin(), services.end(), [](const KWebDAVService *service) { return service->m_isUploading; });
        return found != services.end() ? *found : nullptr;
    };
    KWebDAVService *const first = sending();
    if (first && waitFor(first->sendingTitle(), [sending] { return !sending(); }) != S_OK) {
        while (KWebDAVService *service = sending()) {
            // Has to be cleared, or sending() would find the same service again and the loop
            // wouldn't end. As unsent, its copy is kept by end().
            service->m_isUploading = false;
            service->m_isUnsent = true; // people find it among their recent files
            service->giveUp();
        }
    }
    // Gives the remaining requests, such as UNLOCK, up to 5 seconds. A service is through when it
    // has deleted itself and so is missing from all().
    for (const QDeadlineTimer patience(Moment); !all().isEmpty() && !patience.hasExpired(); QThread::msleep(Look)) {
        QCoreApplication::processEvents();
        for (KWebDAVService *service : all()) // outside of the event loop these wait for ever
            QCoreApplication::sendPostedEvents(service, QEvent::DeferredDelete);
    }
}

void KWebDAVService::leave()
{
    // Gives back the hold on the program if bind() took one; a service that never got that far has
    // nothing to return.
    if (std::exchange(m_holdsProgram, false))
        application()->lockApplication(false, true);
    deleteLater();
}
