#include "vyn/show/monitor/player_mon.h"

#include "core/runtime/settings.h"

#include <QDataStream>
#include <QDir>
#include <QFileInfo>
#include <QLocalServer>
#include <QLocalSocket>
#include <QPointer>
#include <QSemaphore>
#include <QSettings>
#include <QTextStream>
#include <QThread>

#include <memory>

static const QString HostName = QStringLiteral("PlayerMonHost");

// ---- What is measured ----

PlayerMonConfig &PlayerMonConfig::instance()
{
    static PlayerMonConfig config = [] {
        const KxSettings settings;
        const auto value = [&](const char *name, const QVariant &usual) { return settings.value(QLatin1String("playermon/") + QLatin1String(name), usual); };
        PlayerMonConfig read;
        const int mode = value("mode", 0).toInt();
        read.mode = mode == 1 || mode == 2 ? PlayerMonMode(mode) : PlayerMonMode::Off;
        read.capScrElapse = value("capScrElapse", read.capScrElapse).toInt();
        read.capScrSaveDirectory = value("capScrSaveDirectory", read.capScrSaveDirectory).toString();
        read.dumpInfo = value("dumpInfo", {}).toString();
        read.disableDynFrame = value("disableDynFrame", false).toBool();
        read.disableVSync = value("disableVSync", false).toBool();
        read.disableCapturePics = value("disableCapturePics", false).toBool();
        return read;
    }();
    return config;
}

void PlayerMonConfig::read(QDataStream &package)
{
    qint32 number = 0;
    package >> number >> capScrElapse >> capScrSaveDirectory >> disableDynFrame >> disableVSync;
    mode = number > 0 && number <= int(PlayerMonMode::FrameProcessTime) ? PlayerMonMode(number) : PlayerMonMode::Off;
}

// ---- The host ----

namespace {

/// Writes down what one player tells; a newer one takes its place.
class PlayerMonIPCServer : public QLocalServer {
public:
    explicit PlayerMonIPCServer(const QString &dumpPath)
        : m_dump(dumpPath)
    {
        QDir().mkdir(QFileInfo(dumpPath).absolutePath());
        if (m_dump.open(QIODevice::WriteOnly | QIODevice::Text))
            m_dump.write("[\n");
        setSocketOptions(UserAccessOption);
        connect(this, &QLocalServer::newConnection, this, [this] { serve(nextPendingConnection()); });
    }
    ~PlayerMonIPCServer() override
    {
        constexpr int Patience = 200;
        if (!m_player)
            waitForNewConnection(Patience); // the show was over before this thread heard of it
        while (m_player && m_player->waitForReadyRead(Patience)) { } // what was sent last
        m_dump.write("{ \"id\":\"eof\" }\n]\n");
    }
    bool start()
    {
        // A program that crashed leaves its socket behind.
        return listen(HostName) || (removeServer(HostName) && listen(HostName));
    }

private:
    static constexpr qint64 LongestRecord = 16 << 20;

    void serve(QLocalSocket *player)
    {
        if (m_player)
            m_player->deleteLater();
        m_player = player;
        connect(player, &QLocalSocket::readyRead, this, [this, player] {
            QDataStream packages(player);
            for (PlayerMonRecordData record; player == m_player && player->bytesAvailable() > 0;) {
                packages.startTransaction();
                const bool isKnown = record.read(packages);
                const bool isWhole = packages.commitTransaction();
                if (!isWhole && packages.status() == QDataStream::ReadPastEnd && player->bytesAvailable() < LongestRecord)
                    return; // the rest is on its way
                if (!isWhole || !isKnown)
                    return player->abort(); // nobody knows where its next record begins
                QTextStream(&m_dump) << record.toJson() << '\n';
            }
        });
    }

    QFile m_dump;
    QPointer<QLocalSocket> m_player;
};

class PlayerMonThread : public QThread {
public:
    explicit PlayerMonThread(QString dumpPath)
        : m_dumpPath(std::move(dumpPath))
    {
        start();
        m_listens.acquire();
    }
    ~PlayerMonThread() override
    {
        exit();
        wait();
    }

protected:
    void run() override
    {
        PlayerMonIPCServer host(m_dumpPath);
        host.start();
        m_listens.release();
        exec();
    }

private:
    const QString m_dumpPath;
    QSemaphore m_listens;
};

std::unique_ptr<PlayerMonThread> s_thread;

// ---- The player's side ----

class PlayerMonIPCClient {
public:
    static PlayerMonIPCClient &instance()
    {
        static PlayerMonIPCClient client;
        return client;
    }
    void start()
    {
        constexpr int Patience = 1000;
        m_socket = std::make_unique<QLocalSocket>();
        QObject::connect(m_socket.get(), &QLocalSocket::readyRead, [this] {
            QDataStream packages(m_socket.get());
            while (m_socket->bytesAvailable() > 0) {
                PlayerMonConfig wanted = PlayerMonConfig::instance();
                qint32 tag = 0;
                packages.startTransaction();
                packages >> tag;
                if (tag == 0)
                    wanted.read(packages);
                if (!packages.commitTransaction())
                    return;
                PlayerMonConfig::instance() = wanted;
            }
        });
        m_socket->connectToServer(HostName);
        m_socket->waitForConnected(Patience);
    }
    void stop()
    {
        if (m_socket)
            m_socket->disconnectFromServer(); // when all is written
        if (m_socket && m_socket->state() != QLocalSocket::UnconnectedState)
            m_socket->waitForDisconnected();
        m_socket.reset();
    }
    void sendData(const PlayerMonRecordData &record)
    {
        if (!m_socket)
            return;
        QByteArray package;
        QDataStream stream(&package, QIODevice::WriteOnly);
        record.write(stream);
        m_socket->write(package);
        m_socket->flush();
    }

private:
    std::unique_ptr<QLocalSocket> m_socket;
};

void begin(const QString &dumpPath)
{
    s_thread = std::make_unique<PlayerMonThread>(dumpPath);
    PlayerMonIPCClient::instance().start();
}

void send(PlayerMonRecordData::Kind kind, qint64 number = 0, const QString &text = {})
{
    PlayerMonIPCClient::instance().sendData({ kind, number, text });
}

bool isOn()
{
    return PlayerMonConfig::instance().isPlayerMonOn();
}

bool measures(PlayerMonMode mode)
{
    return PlayerMonConfig::instance().mode == mode;
}

}

bool startPlayerMonByCommandLine(const QStringList &arguments)
{
    const QLatin1String names[] = { QLatin1String("-dumpinfo="), QLatin1String("-capscrsaveto="), QLatin1String("-capscrelapse=") };
    QString values[3];
    for (const QString &argument : arguments) {
        for (int i = 0; i < 3; ++i) {
            if (argument.startsWith(names[i]))
                values[i] = argument.mid(names[i].size()) + QLatin1Char('\0'); // given, though perhaps empty
        }
    }
    for (QString &value : values) {
        if (value.isEmpty())
            return false;
        value.chop(1);
    }
    PlayerMonConfig &config = PlayerMonConfig::instance();
    config.capScrSaveDirectory = values[1];
    config.capScrElapse = values[2].toInt();
    config.mode = PlayerMonMode::CaptureScreen;
    begin(values[0]);
    return true;
}

bool startPlayerMonBySettings()
{
    const PlayerMonConfig &config = PlayerMonConfig::instance();
    if (config.dumpInfo.isEmpty() || config.mode != PlayerMonMode::CaptureScreen)
        return false;
    begin(config.dumpInfo);
    return true;
}

void stopPlayerMon()
{
    PlayerMonIPCClient::instance().stop();
    s_thread.reset();
}

void sendPlayStartIfNeeded()
{
    if (isOn())
        send(PlayerMonRecordData::PlayStart);
}

void sendPlayEndIfNeeded()
{
    if (isOn())
        send(PlayerMonRecordData::PlayEnd);
}

void sendSlideStartIfNeeded(int index)
{
    if (isOn())
        send(PlayerMonRecordData::SlideStart, index);
}

void sendTransitionStartIfNeeded(int index, const QString &detail)
{
    if (isOn())
        send(PlayerMonRecordData::TransitionStart, index, detail);
}

void sendFpsIfNeeded(int fps)
{
    if (measures(PlayerMonMode::FrameRate))
        send(PlayerMonRecordData::Fps, fps);
}

void sendFrameProcessTimeIfNeeded(qint64 milliseconds)
{
    if (measures(PlayerMonMode::FrameProcessTime))
        send(PlayerMonRecordData::FrameProcessTime, milliseconds);
}

void sendSceneClipIfNeeded(const QString &objs)
{
    if (measures(PlayerMonMode::CaptureScreen))
        send(PlayerMonRecordData::SceneClip, 0, objs);
}

void sendCaptureScreenClipIfNeeded(const QString &path)
{
    if (measures(PlayerMonMode::CaptureScreen))
        send(PlayerMonRecordData::CaptureScreenClip, 0, path);
}

void sendTimeStampIfNeeded(qint64 milliseconds)
{
    if (measures(PlayerMonMode::CaptureScreen))
        send(PlayerMonRecordData::TimeStamp, milliseconds);
}
