/*
 * Runs a SOCKS 5 server on this machine for the browser and decides for each host whether and
 * where to connect. The one instance tells the browser its port through an environment variable.
 * Each connection that passes isOfThisUser gets a Way, which reads the request, has the name
 * looked up, asks WebProxy::choose for an address and then passes bytes in both directions. choose
 * judges addresses with nearnessOf, remembers the result for each host and compares it with what
 * views were allowed by let.
 */
#include "core/runtime/web_proxy.h"

#include "core/runtime/file_program.h"

#include <QFile>
#include <QHostInfo>
#include <QNetworkInterface>
#include <QNetworkProxy>
#include <QRegularExpression>
#include <QTcpSocket>
#include <QUrl>
#include <QtEndian>

#include <algorithm>

#include <unistd.h>

using Networks = QVector<QPair<QHostAddress, int>>;
static Networks networks(std::initializer_list<const char *> names)
{
    Networks all;
    for (const char *name : names)
        all.append(QHostAddress::parseSubnet(QLatin1String(name)));
    return all;
}

/// What is never public counts as our network.
static Nearness nearnessOf(const QHostAddress &any)
{
    // ::/127 holds just :: and ::1. The address of all zeros counts as this machine because a
    // connection to it ends here.
    static const Networks own = networks({ "0.0.0.0/8", "127.0.0.0/8", "::/127" }),
                          reserved = networks({ "10.0.0.0/8", "100.64.0.0/10", "169.254.0.0/16", "172.16.0.0/12", "192.168.0.0/16", "224.0.0.0/3",
                              "64:ff9b::/96", "2002::/16", "fc00::/7", "fe80::/10", "ff00::/8" });
    bool isOld = false;
    const quint32 old = any.toIPv4Address(&isOld); // also of those that are written as new ones
    const QHostAddress address = isOld ? QHostAddress(old) : any;
    const auto isIn = [&address](const Networks &all) { return std::any_of(all.begin(), all.end(), [&](const auto &network) { return address.isInSubnet(network); }); };
    if (isIn(own) || QNetworkInterface::allAddresses().contains(address))
        return OnThisMachine;
    if (isIn(reserved))
        return InOurNetwork;
    // Public addresses can be neighbours too, where a network gives them to its machines.
    for (const QNetworkInterface &card : QNetworkInterface::allInterfaces()) {
        for (const QNetworkAddressEntry &entry : card.addressEntries()) {
            if (address.isInSubnet(entry.ip(), entry.prefixLength()))
                return InOurNetwork;
        }
    }
    return InTheWeb;
}

namespace {

/// One connection of the browser, as SOCKS 5 has it.
class Way : public QObject {
public:
    // The browser's socket owns the Way, which owns the server's socket, so deleting the first
    // when it disconnects ends all three.
    Way(WebProxy *proxy, QTcpSocket *browser)
        : QObject(browser)
        , m_proxy(proxy)
        , m_browser(browser)
        , m_server(new QTcpSocket(this))
    {
        // With a full read buffer Qt stops fetching, and the sender has to wait. Without a limit,
        // a fast server would fill the memory while the browser reads slowly.
        for (QTcpSocket *socket : { m_browser, m_server })
            socket->setReadBufferSize(AtOnce);
        connect(m_browser, &QTcpSocket::readyRead, this, &Way::read);
        // readyRead isn't repeated for bytes that wait already, so what one side has written is
        // the sign to fetch more from the other.
        connect(m_browser, &QTcpSocket::bytesWritten, this, [this] { pass(m_server, m_browser); });
        connect(m_browser, &QTcpSocket::disconnected, m_browser, &QObject::deleteLater);
        connect(m_server, &QTcpSocket::connected, this, [this] {
            // The answer must go out before the first byte of the server. What the browser sent
            // meanwhile has waited in its buffer and is passed on after it.
            answer(Granted);
            m_isOpen = true;
            pass(m_browser, m_server);
        });
        connect(m_server, &QTcpSocket::readyRead, this, [this] { pass(m_server, m_browser); });
        connect(m_server, &QTcpSocket::bytesWritten, this, [this] { pass(m_browser, m_server); });
        connect(m_server, &QTcpSocket::disconnected, this, [this] {
            pass(m_server, m_browser);
            // Closes only after the bytes that still wait for the browser are written.
            m_browser->disconnectFromHost();
        });
        connect(m_server, &QTcpSocket::errorOccurred, this, [this] {
            // Once open, the browser takes what comes for the server's data, so an answer of the
            // proxy would spoil it.
            if (!m_isOpen)
                refuse(Unreachable);
        });
    }

private:
    static constexpr qint64 AtOnce = 1 << 20;
    enum Answer : char { Granted = 0, NotAllowed = 2, Unreachable = 4, UnknownCommand = 7 };
    enum Kind { OldAddress = 1, Name = 3, NewAddress = 4 };

    /// Slow readers hold back who writes.
    static void pass(QTcpSocket *from, QTcpSocket *to)
    {
        // Up to AtOnce is added while less than AtOnce waits, so the write buffer stays below 2
        // MiB.
        if (to->bytesToWrite() < AtOnce && from->bytesAvailable())
            to->write(from->read(AtOnce));
    }
    void answer(Answer what)
    {
        // Version, answer, a reserved zero, then the address and port of the server's end, left at
        // zero.
        const char bytes[] = { 5, what, 0, OldAddress, 0, 0, 0, 0, 0, 0 };
        m_browser->write(bytes, sizeof bytes);
    }
    void refuse(Answer why)
    {
        answer(why);
        m_browser->disconnectFromHost();
    }

    void read()
    {
        // Works in three states: greeting, request, passing on. Until the connection is open it
        // only peeks, and takes bytes when a message is whole; one that comes in pieces is looked
        // at again with the next readyRead.
        if (m_isOpen)
            return pass(m_browser, m_server);
        if (m_isAsking)
            return;
        const QByteArray bytes = m_browser->peek(AtOnce);
        if (!m_isGreeted) {
            // The second byte counts the ways to log in that follow it: 5 1 0 is a whole greeting
            // of three bytes.
            if (bytes.size() < 2 || bytes.size() < 2 + uchar(bytes[1]))
                return;
            m_browser->read(2 + uchar(bytes[1]));
            m_isGreeted = true;
            m_browser->write("\5\0", 2); // without a password
            // The request may be in the buffer already, and then no signal would tell of it.
            return read();
        }
        constexpr int Head = 4, Port = 2;
        // The head is version, command, a reserved byte and the kind of address. One byte more is
        // needed because a name begins with its length.
        if (bytes.size() < Head + 1)
            return;
        const int kind = bytes[3], start = kind == Name ? Head + 1 : Head;
        const int length = kind == Name ? uchar(bytes[4]) : kind == OldAddress ? 4 : 16;
        // For example.org these are 5 + 11 + 2 = 18 bytes.
        if (bytes.size() < start + length + Port)
            return;
        m_browser->read(start + length + Port);
        m_isAsking = true;
        const QByteArray place = bytes.mid(start, length);
        m_port = qFromBigEndian<quint16>(bytes.constData() + start + length);
        // 1 is CONNECT. The request is taken from the buffer by now, so the refusal answers a
        // whole message.
        if (bytes[1] != 1)
            return refuse(UnknownCommand);
        m_host = WebProxy::plainHost(kind == Name ? QString::fromLatin1(place)
                : kind == OldAddress              ? QHostAddress(qFromBigEndian<quint32>(place.constData())).toString()
                                                  : QHostAddress(reinterpret_cast<const quint8 *>(place.constData())).toString());
        // With this as context, the answer is dropped if the browser leaves before it comes.
        QHostInfo::lookupHost(m_host, this, [this](const QHostInfo &found) { open(found.addresses()); });
    }

    void open(const QList<QHostAddress> &addresses)
    {
        const QHostAddress address = m_proxy->choose(m_host, addresses);
        // A null address means refused only if there were some to choose from. An empty list goes
        // on, as the proxy of the house may know the name.
        if (address.isNull() && !addresses.isEmpty())
            return refuse(NotAllowed);
        // Some houses let only their own proxy out, which may be the only one there to know the names outside.
        const QUrl url(QStringLiteral("%1://%2:%3").arg(m_port == 80 ? QStringLiteral("http") : QStringLiteral("https"), m_host).arg(m_port));
        const QNetworkProxy none(QNetworkProxy::NoProxy);
        // InTheWeb is 0, so whatever is nearer goes without the proxy of the house.
        const QNetworkProxy house = m_proxy->nearness(m_host) ? none : QNetworkProxyFactory::systemProxyForQuery(QNetworkProxyQuery(url)).value(0, none);
        // Set even when there is none, or the socket would follow the proxy of the application.
        m_server->setProxy(house);
        if (house.type() != QNetworkProxy::NoProxy)
            m_server->connectToHost(m_host, m_port);
        else if (address.isNull())
            refuse(Unreachable);
        else
            m_server->connectToHost(address, m_port);
    }

    WebProxy *const m_proxy;
    QTcpSocket *const m_browser, *const m_server;
    bool m_isGreeted = false, m_isAsking = false, m_isOpen = false;
    QString m_host;
    quint16 m_port = 0;
};

}

/// Everybody on this machine may connect, and would go out under this user's name, with his password for the proxy of a house.
static bool isOfThisUser(const QTcpSocket *browser)
{
    const auto place = [](const QHostAddress &address, quint16 port) { return QString::asprintf("%08X:%04X ", qToBigEndian(address.toIPv4Address()), port).toLatin1(); };
    // The line to find is that of the browser's socket, which has its own end first and ours
    // second.
    const QByteArray own = place(browser->localAddress(), browser->localPort()), ends = place(browser->peerAddress(), browser->peerPort()) + own;
    constexpr int User = 6, Tries = 3, Line = 200; // the list comes in pieces, and others come and go meanwhile
    for (int i = 0; i < Tries; ++i) {
        QFile list(QStringLiteral("/proc/net/tcp"));
        const QByteArray all = list.open(QIODevice::ReadOnly) ? list.readAll() : QByteArray();
        if (!all.contains(own)) // some systems don't tell
            return true;
        // Counted from the first address, field 6 is the number of the user who owns the socket.
        if (const int at = all.indexOf(ends); at >= 0)
            return all.mid(at, Line).simplified().split(' ').value(User).toUInt() == ::getuid();
    }
    return false;
}

WebProxy::WebProxy()
{
    m_server.setProxy(QNetworkProxy::NoProxy);
    QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this] {
        // One signal may stand for several connections.
        while (QTcpSocket *browser = m_server.nextPendingConnection()) {
            if (isOfThisUser(browser))
                new Way(this, browser);
            else
                delete browser;
        }
    });
    m_server.listen(QHostAddress::LocalHost);
}

WebProxy *WebProxy::instance()
{
    static WebProxy *const proxy = [] {
        auto *made = new WebProxy; // the browser may end after all statics
        const char *name = "QTWEBENGINE_CHROMIUM_FLAGS";
        // Without the last one, this machine would be left out.
        const QByteArray flags = " --proxy-server=socks5://127.0.0.1:" + QByteArray::number(made->m_server.serverPort()) + " --proxy-bypass-list=<-loopback>"
            // Calls would go past it.
            " --force-webrtc-ip-handling-policy=disable_non_proxied_udp";
        // Added behind what the variable holds, so flags that were set before stay.
        setOwnVariable(name, qgetenv(name) + flags);
        return made;
    }();
    return proxy->m_server.isListening() ? proxy : nullptr;
}

QNetworkProxy WebProxy::asProxy() const { return { QNetworkProxy::Socks5Proxy, QStringLiteral("127.0.0.1"), m_server.serverPort() }; }

QString WebProxy::plainHost(const QString &host)
{
    const QString plain = host.toLower();
    return plain.endsWith(QLatin1Char('.')) ? plain.left(plain.size() - 1) : plain;
}

Nearness WebProxy::namedNearness(const QString &host)
{
    // Expects the host as plainHost gives it, since the comparisons below heed capitals and a last
    // dot.
    const QHostAddress address(host);
    const bool isOwnName = host == QLatin1String("localhost") || host.endsWith(QLatin1String(".localhost"));
    // No public name ends so, and the proxy of a house may be the only one that knows them.
    static const QRegularExpression ofHouses(QStringLiteral("^[^.]+$|\\.(local|localdomain|lan|internal|intranet|corp|private|home|home\\.arpa)$"));
    const bool isLocalName = host.contains(ofHouses);
    return !address.isNull() ? nearnessOf(address) : isOwnName ? OnThisMachine : isLocalName ? InOurNetwork : InTheWeb;
}

Nearness WebProxy::nearness(const QString &host) const
{
    // An address is judged anew each time. A name has the nearness of its first choice, and until
    // then the one its form suggests.
    return QHostAddress(host).isNull() ? m_known.value(host, namedNearness(host)) : namedNearness(host);
}

QHostAddress WebProxy::choose(const QString &host, const QList<QHostAddress> &addresses)
{
    // The smallest value is the farthest, so a name with a public and an inner address leads to
    // the public one.
    const auto farthest = std::min_element(addresses.begin(), addresses.end(), [](const auto &a, const auto &b) { return nearnessOf(a) < nearnessOf(b); });
    const Nearness now = addresses.isEmpty() ? InTheWeb : nearnessOf(*farthest);
    if (addresses.isEmpty() || m_known.value(host, now) != now)
        return {};
    m_known.insert(host, now);
    // A host that no view named counts as InTheWeb here and fails for anything nearer. One view
    // that let it is enough for all.
    const bool isLet = now == InTheWeb || std::any_of(m_let.begin(), m_let.end(), [&](const auto &hosts) { return hosts.value(host, InTheWeb) >= now; });
    return isLet ? *farthest : QHostAddress();
}
