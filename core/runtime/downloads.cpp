/*
 * Loads addresses and files, each checked against a permit that lists where a download may go.
 * KDomainMgr keeps the addresses of services in the settings, and NetworkPermit turns these,
 * addresses agreed to or an add-on's folder into origins. ZDownloadTask::run returns a number at
 * once and goes on to start, by way of lookUp when the permit is for the web. The reply's signals
 * then fill m_run, until finish or fail takes it away and emits onSuccess or onError with that
 * number.
 */
#include "core/runtime/downloads.h"

#include "core/base/new_file.h"
#include "core/runtime/name_list.h"
#include "core/runtime/pass.h"
#include "core/runtime/running_work.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "core/runtime/web_proxy.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHostInfo>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>
#include <QTimer>

KDomainMgr *KDomainMgr::getInstance()
{
    static KDomainMgr manager;
    return &manager;
}

static QString setting(const QString &name)
{
    zbase::tv_bstr text;
    _zav_RegQueryValue(RootVyn, u"Services", wstr(name), text.put());
    return bstrToQString(text.get()).trimmed();
}

QString KDomainMgr::getDomainUrl(const QString &name) const { return setting(name); }

QString KDomainMgr::getDomainFolder(const QString &name) const
{
    const QString address = getDomainUrl(name);
    // An empty address stays empty, so callers can still tell that none is set; otherwise "a/b"
    // becomes "a/b/" and "a/b/" stays.
    return address.isEmpty() || address.endsWith(QLatin1Char('/')) ? address : address + QLatin1Char('/');
}

void KDomainMgr::setDomainUrl(const QString &name, const QString &address)
{
    // Both sides are trimmed, so " x " against a stored "x" writes nothing.
    if (address.trimmed() != getDomainUrl(name))
        _zav_RegSetValue(RootVyn, u"Services", wstr(name), wstr(address.trimmed()));
}

bool KDomainMgr::isFixed(const QString &name) const { return _zav_RegIsFixed(RootVyn, u"Services", wstr(name)); }

const std::vector<KDomainMgr::Service> &KDomainMgr::services()
{
    // The texts are only marked for translation here; whoever shows them has to look them up in
    // the context "Services".
    static const std::vector<Service> all {
        { "slides", QT_TRANSLATE_NOOP("Services", "&Ready slides:"),
            QT_TRANSLATE_NOOP("Services", "Asked for its list when New Slide opens. Your design is sent only when you look for slides that match it.") },
        { "slidesPage", QT_TRANSLATE_NOOP("Services", "&Page with slides:"),
            QT_TRANSLATE_NOOP("Services", "Learns colors, fonts and pictures of layouts while More Slides Online is open.") },
        { "fonts", QT_TRANSLATE_NOOP("Services", "&Fonts:"),
            QT_TRANSLATE_NOOP("Services", "Asked for its list when you choose a font, and when a presentation has one that is missing here. Gives those that you click.") },
        { "assistant", QT_TRANSLATE_NOOP("Services", "&Assistant:"), QT_TRANSLATE_NOOP("Services", "Gets the text that you see in its box when you press Send.") },
        { "account", QT_TRANSLATE_NOOP("Services", "Acc&ount:"), QT_TRANSLATE_NOOP("Services", "Where you sign in before you use the assistant, if it wants that.") },
        { "chartshow", QT_TRANSLATE_NOOP("Services", "&Live charts:"), QT_TRANSLATE_NOOP("Services", "Opened when you click such a chart in a show.") },
        { "3dpresentation", QT_TRANSLATE_NOOP("Services", "&3-D presentations:"), QT_TRANSLATE_NOOP("Services", "Opened when you insert one, and by a click in a show.") },
        { "card", QT_TRANSLATE_NOOP("Services", "&Cards:"), QT_TRANSLATE_NOOP("Services", "Opened when you insert one, and by a click in a show.") },
        { "attachments", QT_TRANSLATE_NOOP("Services", "A&ttachments:"), QT_TRANSLATE_NOOP("Services", "Gets files that you upload in the dialog for links.") },
        { "documentRights", QT_TRANSLATE_NOOP("Services", "Document &permission:"), QT_TRANSLATE_NOOP("Services", "Gets PDF files that you export with document permission, and locks them.") },
        { "printCodes", QT_TRANSLATE_NOOP("Services", "Codes for &prints:"), QT_TRANSLATE_NOOP("Services", "Learns the name of each presentation that you print, and gives a code that stands on all pages.") },
        { "backup", QT_TRANSLATE_NOOP("Services", "Cloud &backup:"), QT_TRANSLATE_NOOP("Services", "Gets backups of your presentations when you switch that on in Backup Setting.") },
        { "stability", QT_TRANSLATE_NOOP("Services", "Cra&shes:"), QT_TRANSLATE_NOOP("Services", "Gets the version and the number of earlier runs that ended badly, when the program starts. Nothing else.") },
        { "usage", QT_TRANSLATE_NOOP("Services", "&Usage notes:"),
            QT_TRANSLATE_NOOP("Services", "Learns which commands you use, such as the kinds of effects that you choose, while you keep notes of that (Feedback). Never texts or names.") },
    };
    return all;
}

// ---- Permits

NetworkPermit NetworkPermit::forService(const QString &name)
{
    // The service's own address and further ones, parted by spaces, under its name with "Hosts"
    // added: for "fonts" these are the settings "fonts" and "fontsHosts". The further ones need a
    // scheme too, or forOrigins finds no host in them.
    return forOrigins(QStringList(setting(name)) + setting(name + QLatin1String("Hosts")).split(QLatin1Char(' '), Qt::SkipEmptyParts));
}

NetworkPermit NetworkPermit::forPasses(const QVector<Pass> &addresses)
{
    QStringList agreedTo;
    for (const Pass &address : addresses)
        agreedTo.append(address.target()); // nothing of who was refused
    return forOrigins(agreedTo);
}

NetworkPermit NetworkPermit::forTheWeb(const QVector<Pass> &addresses)
{
    NetworkPermit permit = forPasses(addresses);
    // The flag doesn't widen what allows() accepts. It makes run look the host up first and
    // network() choose the manager with the judging proxies.
    permit.m_isForTheWeb = true;
    return permit;
}

NetworkPermit NetworkPermit::forOrigins(const QStringList &addresses)
{
    NetworkPermit permit;
    for (const QString &address : addresses) {
        const QUrl url(address);
        // Drops empty settings and bare words. File addresses without a host go as well, which is
        // why forAddOn appends its folder by itself.
        if (!url.host().isEmpty())
            permit.m_origins.append(url);
    }
    return permit;
}

NetworkPermit NetworkPermit::forAddOn(const QString &name)
{
    NetworkPermit permit;
    const QString folder = zpluginconfig::getPluginPath(name);
    // The closing slash makes allows() compare whole folder names: with "/a/plug/" a file
    // "/a/plug2/x" doesn't match. Without a folder the permit stays empty and allows nothing.
    if (!folder.isEmpty())
        permit.m_origins.append(QUrl::fromLocalFile(QDir::cleanPath(folder) + QLatin1Char('/')));
    return permit;
}

bool NetworkPermit::allows(const QUrl &url) const
{
    if (url.isLocalFile()) {
        // Resolves ".." before the comparison, so "/a/plug/../x" is tested as "/x" and doesn't
        // pass for "/a/plug/".
        const QString path = QDir::cleanPath(url.toLocalFile());
        return std::any_of(m_origins.begin(), m_origins.end(), [&](const QUrl &origin) { return origin.isLocalFile() && path.startsWith(origin.toLocalFile()); });
    }
    // A port left out counts as the scheme's own, so https with 443 and https without a port are
    // the same origin. Paths aren't compared: one address permits everything at its scheme, host
    // and port.
    const auto port = [](const QUrl &of) { return of.port(of.scheme() == QLatin1String("https") ? 443 : 80); };
    const bool isWeb = url.scheme() == QLatin1String("http") || url.scheme() == QLatin1String("https");
    return isWeb && std::any_of(m_origins.begin(), m_origins.end(), [&](const QUrl &origin) {
        return origin.scheme() == url.scheme() && origin.host() == url.host() && port(origin) == port(url);
    });
}

// ---- Tasks

struct ZDownloadTask::Run {
    // Given to the caller by run and repeated in the closing signal.
    TASKID id;
    KRunningWork shown;
    QPointer<QNetworkReply> reply {}; ///< the network ends before the program does
    // What doesn't go to a file: the body when there is no savePath, and bytes that come with an
    // error.
    QByteArray answer {};
    std::unique_ptr<NewFile> target {};
    QFile file {}; ///< what is written of it
    QCryptographicHash digest { QCryptographicHash::Md5 };
    qint64 size = 0;
};

namespace {
/// Where a house has its own, that one goes out.
class JudgingProxies : public QNetworkProxyFactory {
    // An empty list or a leading NoProxy means a direct connection, and that is what WebProxy
    // takes over.
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery &query) override
    {
        const QList<QNetworkProxy> house = systemProxyForQuery(query);
        return house.isEmpty() || house.first().type() == QNetworkProxy::NoProxy ? QList<QNetworkProxy> { WebProxy::instance()->asProxy() } : house;
    }
};
}

// The managers are made at first use and belong to qApp, so the application object has to exist
// before the first download.
static QNetworkAccessManager *network(bool isForTheWeb)
{
    const auto make = [](QNetworkProxyFactory *proxies) {
        auto *made = new QNetworkAccessManager(qApp);
        // Each redirect waits for redirectAllowed, which start emits only after asking the permit.
        // A policy that follows by itself would skip that question.
        made->setRedirectPolicy(QNetworkRequest::UserVerifiedRedirectPolicy);
        if (proxies)
            made->setProxyFactory(proxies);
        return made;
    };
    static QNetworkAccessManager *const usual = make(nullptr);
    static QNetworkAccessManager *judging = nullptr;
    if (isForTheWeb && !judging)
        judging = make(new JudgingProxies);
    return isForTheWeb ? judging : usual;
}

ZDownloadTask::ZDownloadTask(const ZDownloadParams &params, const QString &title, QObject *parent)
    : QObject(parent)
    , m_params(params)
    , m_title(title)
{
}

ZDownloadTask::~ZDownloadTask()
{
    if (!m_run || !m_run->reply)
        return;
    // Disconnected first, because abort emits finished, and finish would then report an error out
    // of the destructor.
    m_run->reply->disconnect(this);
    m_run->reply->abort();
    m_run->reply->deleteLater();
}

static QByteArray digestOf(const QString &path)
{
    QFile file(path);
    QCryptographicHash digest(QCryptographicHash::Md5);
    // Empty when the file is missing or can't be read. That matches no wanted digest, since run
    // only compares when there is one.
    return file.open(QIODevice::ReadOnly) && digest.addData(&file) ? digest.result().toHex() : QByteArray();
}

TASKID ZDownloadTask::run()
{
    static TASKID last = 0;
    const TASKID id = ++last;
    m_run.reset(new Run { id, { m_title, [this] { fail(0, NamedText("The download was cancelled.").text()); } } });
    // Results known at once still go through the event loop, so that the caller has the number
    // before a signal names it. They are bound to this task and lapse with it.
    const auto later = [this](auto &&act) { QTimer::singleShot(0, this, act); };
    // A file that is there already with the wanted digest spares the request. The permit isn't
    // asked for it, as nothing gets loaded; without an md5 the file is loaded anew.
    if (!m_params.savePath.isEmpty() && !m_params.md5.isEmpty() && digestOf(m_params.savePath) == m_params.md5.toLower()) {
        later([this, id] {
            m_run.reset();
            Q_EMIT onSuccess(id, m_params.savePath, {});
        });
        return id;
    }
    if (!m_params.permit.allows(m_params.url)) {
        later([this] { fail(0, NamedText("Nothing may be loaded from there.").text()); });
        return id;
    }
    m_params.permit.isForTheWeb() ? lookUp() : start();
    return id;
}

/// Only to tell people why: the proxy judges the address that it calls.
void ZDownloadTask::lookUp()
{
    const QString host = WebProxy::plainHost(m_params.url.host());
    QHostInfo::lookupHost(host, this, [this, host](const QHostInfo &found) {
        // Cancelled during the lookup; fail has reported that already.
        if (!m_run)
            return;
        WebProxy *proxy = WebProxy::instance();
        // A missing proxy is refused here, before queryProxy would need it. Finding no addresses
        // is no refusal by itself; the request then shows whether the host can be reached.
        const bool isRefused = !proxy || (proxy->choose(host, found.addresses()).isNull() && !found.addresses().isEmpty());
        if (isRefused || proxy->nearness(host) != InTheWeb)
            fail(0, NamedText("Nothing may be loaded from there.").text(), proxy && proxy->nearness(host) != InTheWeb);
        else
            start();
    });
}

void ZDownloadTask::start()
{
    constexpr int Patience = 30000; // without a single byte
    QNetworkRequest request(m_params.url);
    // Counts the time without progress: 30000 ms of silence abort the request, while a slow one
    // that keeps moving goes on.
    request.setTransferTimeout(Patience);
    // Servers know nobody again.
    request.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    request.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    for (auto header = m_params.headers.begin(); header != m_params.headers.end(); ++header)
        request.setRawHeader(header.key(), header.value());
    // Nothing is opened yet. beginFile does that with the first good bytes, or in finish when the
    // body is empty.
    if (!m_params.savePath.isEmpty())
        m_run->target = std::make_unique<NewFile>(m_params.savePath);
    QNetworkReply *reply = network(m_params.permit.isForTheWeb())->sendCustomRequest(request, m_params.verb, m_params.body);
    m_run->reply = reply;
    connect(reply, &QNetworkReply::redirected, this, [this, reply](const QUrl &to) {
        // The new address may be relative, so it is resolved against the present one before the
        // permit judges it: "/b" stays on the same host.
        if (m_params.permit.allows(reply->url().resolved(to)))
            Q_EMIT reply->redirectAllowed();
        else
            fail(0, NamedText("The server sends the request elsewhere, which nobody agreed to.").text());
    });
    connect(reply, &QNetworkReply::downloadProgress, this, [this](qint64 done, qint64 total) {
        if (m_run)
            m_run->shown.setProgress(done, total);
        Q_EMIT onProgress(done, total);
    });
    connect(reply, &QIODevice::readyRead, this, [this, reply] {
        const QByteArray bytes = reply->readAll();
        m_run->size += bytes.size();
        m_run->digest.addData(bytes);
        // Tested before the bytes are stored: with a limit of 100 and two reads of 60, the second
        // makes 120 and fails while 60 are kept. After fail m_run is gone, hence the return.
        if (m_run->size > m_params.limit)
            return fail(0, NamedText("The answer is too large.").text());
        const bool isSaved = m_run->target && reply->error() == QNetworkReply::NoError;
        if (!isSaved)
            m_run->answer += bytes;
        else if (!beginFile() || m_run->file.write(bytes) != bytes.size())
            fail(0, fileProblem());
    });
    connect(reply, &QNetworkReply::finished, this, &ZDownloadTask::finish);
}

bool ZDownloadTask::beginFile()
{
    // Called for each batch of bytes and again by finish, so an open file is simply kept.
    if (m_run->file.isOpen())
        return true;
    const bool isThere = SUCCEEDED(m_run->target->begin());
    m_run->file.setFileName(m_run->target->name());
    return isThere && m_run->file.open(QIODevice::WriteOnly);
}

QString ZDownloadTask::fileProblem()
{
    // Needs m_run, so the text has to be made before fail takes that away. Only an open file can
    // tell of a full disk; a file that never opened leads to the message with the folder.
    const bool isFull = m_run->file.isOpen() && fileErrorToResult(errorOf(m_run->file)) == STG_E_MEDIUMFULL;
    return isFull ? NamedText("The disk is full.").text() : withNames(NamedText("It can't be written to %1.").text(), { QFileInfo(m_params.savePath).path() });
}

void ZDownloadTask::finish()
{
    QNetworkReply *reply = m_run->reply;
    // 0 when no HTTP answer came, as after a timeout; the message is then the toolkit's own.
    const int code = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (reply->error() != QNetworkReply::NoError) // the toolkit's text has the server's own words, whatever they say
        return fail(code, code ? NamedText("The server answers with error %1.").text().arg(code) : reply->errorString());
    // The digest grew with each read, so the file isn't read again. toHex gives lower case, hence
    // toLower for the wanted one.
    if (!m_params.md5.isEmpty() && m_run->digest.result().toHex() != m_params.md5.toLower())
        return fail(code, NamedText("The file arrived damaged.").text());
    // Comes after the digest test, so a damaged file is never placed. What is still buffered has
    // to be flushed before prepare and place.
    if (m_run->target && (!beginFile() || !m_run->file.flush() || FAILED(m_run->target->prepare()) || FAILED(m_run->target->place())))
        return fail(code, fileProblem());
    reply->deleteLater();
    // Taken out before the signal, so a slot that calls run again finds the task idle, while the
    // answer lives until the signal returns.
    const std::unique_ptr<Run> run = std::move(m_run);
    Q_EMIT onSuccess(run->id, m_params.savePath, run->answer);
}

void ZDownloadTask::fail(int code, const QString &message, bool isNear)
{
    // Its own signals may be on the way here.
    const std::shared_ptr<Run> run = std::move(m_run);
    // The first call took m_run, so a second one for the same run emits nothing.
    if (!run)
        return;
    if (run->reply) {
        run->reply->disconnect(this);
        run->reply->abort();
        run->reply->deleteLater();
    }
    // A cancel comes from within run->shown and a network error from within the reply's signal;
    // freeing the Run here would destroy what is still executing.
    QTimer::singleShot(0, this, [run] { }); // outlives the call
    Q_EMIT onError(run->id, { code, message, isNear });
}
