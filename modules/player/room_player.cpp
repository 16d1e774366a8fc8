// What runs in the room of a medium.
#include "core/base/module_loader.h"
#include "core/runtime/closed_room.h"
#include "modules/player/medium_source.h"
#include "modules/player/room_engine.h"
#include "modules/player/room_messages.h"
#include "modules/player/room_sound.h"

#include <QAbstractVideoSurface>
#include <QCoreApplication>
#include <QMediaPlayer>
#include <QSocketNotifier>
#include <QTimer>
#include <QVideoSurfaceFormat>

#include <array>
#include <condition_variable>
#include <cstring>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

namespace {

using Descriptors = std::array<int, RoomDescriptors>;

constexpr int Beat = 500; ///< milliseconds

/// Puts the pictures where the window sees them. That takes its time, for which the engine wouldn't wait.
class Pictures : public QAbstractVideoSurface {
public:
    Pictures(int memory, std::function<void(RoomPicture)> tell)
        : m_slots(static_cast<PictureSlots *>(::mmap(nullptr, PictureSlots::Bytes, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_NORESERVE, memory, 0)))
        , m_tell(std::move(tell))
        , m_painter([this] { work(); })
    {
        m_painter.detach();
    }
    QList<QVideoFrame::PixelFormat> supportedPixelFormats(QAbstractVideoBuffer::HandleType type) const override
    {
        if (type != QAbstractVideoBuffer::NoHandle)
            return {};
        return { QVideoFrame::Format_RGB32, QVideoFrame::Format_ARGB32 };
    }
    bool present(const QVideoFrame &frame) override
    {
        const std::lock_guard<std::mutex> guard(m_lock);
        m_next = frame;
        m_pixel = surfaceFormat().pixelAspectRatio();
        m_isThere.notify_one();
        return isPossible(frame.size());
    }
    /// Where fresh memory is slow, the first pictures would come late, and people hear words over a still one.
    void prepare(const QSize &size)
    {
        constexpr int AtOnce = 2; // one is seen while the next is made
        std::array<std::vector<uchar>, AtOnce> engine; // which gets the memory when this is done
        for (int slot = 0; slot < AtOnce && isPossible(size); ++slot) {
            engine[slot].resize(size_t(size.width()) * size_t(size.height()) * 4);
            std::memset(placeOf(slot), 0, engine[slot].size());
        }
    }
    /// While the window still shows those before, nobody sees it.
    void put(const uchar *bytes, int line, const QSize &size, const QSize &pixel)
    {
        for (int slot = 0; slot < PictureSlots::Count && isPossible(size); ++slot) {
            if (m_slots->isTaken[slot])
                continue;
            m_slots->isTaken[slot] = 1;
            uchar *const to = placeOf(slot);
            const int own = size.width() * 4;
            for (int y = 0; y < size.height(); ++y)
                std::memcpy(to + qint64(y) * own, bytes + qint64(y) * line, size_t(own));
            return m_tell({ 0, slot, size.width(), size.height(), pixel.width(), pixel.height() });
        }
    }

private:
    uchar *placeOf(int slot) const { return reinterpret_cast<uchar *>(m_slots) + PictureSlots::Begin + slot * PictureSlots::Each; }
    static bool isPossible(const QSize &size) { return PictureSlots::isPossible(size.width(), size.height()); }
    void work()
    {
        for (;;) {
            std::unique_lock<std::mutex> guard(m_lock);
            m_isThere.wait(guard, [this] { return m_next.isValid(); });
            QVideoFrame frame = std::exchange(m_next, QVideoFrame());
            const QSize pixel = m_pixel;
            guard.unlock();
            if (!frame.map(QAbstractVideoBuffer::ReadOnly))
                continue;
            put(std::as_const(frame).bits(), frame.bytesPerLine(), frame.size(), pixel);
            frame.unmap();
        }
    }

    PictureSlots *const m_slots;
    const std::function<void(RoomPicture)> m_tell;
    std::mutex m_lock;
    std::condition_variable m_isThere;
    QVideoFrame m_next;
    QSize m_pixel;
    std::thread m_painter;
};

/// Tells the window that the room lives, and ends it when it doesn't: a damaged medium can keep its decoder busy for good.
class Watch {
public:
    explicit Watch(int socket)
        : m_watcher([this, socket] { work(socket); })
    {
        m_watcher.detach();
    }
    void turn() { ++m_turns; }
    std::atomic<int> excuses { 0 }; ///< how many wait for the window, or are at work that has its own limit

private:
    /// By work and by how often it was looked at, not by time: a busy machine takes its own, and so may the window.
    struct Life {
        quint64 count = 0;
        double worked = 0; ///< seconds of the processor, at the last change
        int looks = 0; ///< since then

        bool stands(quint64 now, double workedNow)
        {
            constexpr double LongestStep = 2;
            if (now != count)
                *this = { now, workedNow, 0 };
            return ++looks > LongestStep * 1000 / Beat && workedNow - worked > LongestStep;
        }
    };
    void work(int socket)
    {
        constexpr int Frozen = 20;
        Life loop, streams;
        for (pollfd wait { socket, 0, 0 }; ::poll(&wait, 1, Beat) == 0;) {
            constexpr RoomBeat beat {};
            ::send(socket, &beat, sizeof beat, MSG_NOSIGNAL);
            timespec time {};
            ::clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
            const double worked = double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
            if (excuses || !m_turns) {
                loop = streams = { 0, worked, 0 };
                continue;
            }
            const bool isStreamDead = streams.stands(RoomEngine::progress(), worked), isLoopDead = loop.stands(m_turns, worked) || loop.looks > Frozen;
            if (isStreamDead || isLoopDead)
                break;
        }
        ::_exit(1); // nobody is there any more, or it leads nowhere
    }

    std::atomic<quint64> m_turns { 0 };
    std::thread m_watcher;
};

class Room {
public:
    Room(const Descriptors &descriptors, QMediaPlayer *player)
        : m_player(player)
        , m_socket(descriptors[OrdersSocket])
        , m_watch(m_socket)
        , m_pictures(descriptors[PicturesMemory], [this](RoomPicture picture) {
            picture.orders = m_done;
            send(picture);
        })
        , m_notifier(m_socket, QSocketNotifier::Read)
    {
        MediumSource::setSocket(descriptors[BytesSocket]);
        RoomSound::setSocket(descriptors[SoundSocket]);
        QObject::connect(&m_notifier, &QSocketNotifier::activated, &m_notifier, [this] { carryOut(); });
        QObject::connect(&m_beat, &QTimer::timeout, &m_beat, [this] { m_watch.turn(); });
        m_beat.start(Beat);
        carryOut();
    }

private:
    template <class Word> void send(const Word &word) const { ::send(m_socket, &word, sizeof word, MSG_NOSIGNAL); }
    void tell()
    {
        RoomReport report;
        report.orders = m_done;
        report.state = m_player->state();
        report.status = m_player->mediaStatus();
        report.error = m_player->error();
        report.isSeekable = m_player->isSeekable();
        report.turn = MediumSource::turn();
        report.position = m_player->position();
        report.duration = m_player->duration();
        ++m_watch.excuses;
        send(report);
        --m_watch.excuses;
    }
    void carryOut()
    {
        std::vector<RoomOrder> orders;
        for (RoomOrder order; ::recv(m_socket, &order, sizeof order, MSG_DONTWAIT) == sizeof order;)
            orders.push_back(order);
        for (size_t i = 0; i < orders.size(); ++i) {
            RoomSound::setOrders(m_done + 1);
            // People draw the mark along, and only where it is now counts.
            if (orders[i].kind != RoomOrder::Seek || i + 1 == orders.size() || orders[i + 1].kind != RoomOrder::Seek)
                carryOut(orders[i]);
            ++m_done;
        }
        if (!orders.empty())
            tell();
    }
    void carryOut(const RoomOrder &order)
    {
        switch (order.kind) {
        case RoomOrder::Open:
            MediumSource::open(order.number);
            return;
        case RoomOrder::FirstPicture: {
            ++m_watch.excuses;
            const QImage picture = RoomEngine::pictureAt(order.number);
            if (!picture.isNull())
                m_pictures.put(picture.constBits(), picture.bytesPerLine(), picture.size(), { 1, 1 });
            --m_watch.excuses;
            return;
        }
        case RoomOrder::LoadSound:
        case RoomOrder::LoadFilm: return load(order.kind == RoomOrder::LoadFilm);
        case RoomOrder::Play: return m_player->play();
        case RoomOrder::Pause: return m_player->pause();
        case RoomOrder::Stop: return m_player->stop();
        case RoomOrder::Seek: return m_player->setPosition(order.number);
        }
    }
    void load(bool hasPictures)
    {
        constexpr int Often = 40;
        if (hasPictures) {
            RoomEngine::setPreparation([this](const QSize &size) {
                ++m_watch.excuses;
                m_pictures.prepare(size);
                --m_watch.excuses;
            });
            m_player->setVideoOutput(&m_pictures);
        }
        m_player->setNotifyInterval(Often);
        RoomSound::setInStep(hasPictures);
        const auto tellAll = [this] { tell(); };
        QObject::connect(m_player, &QMediaPlayer::mediaStatusChanged, m_player, tellAll);
        QObject::connect(m_player, &QMediaPlayer::stateChanged, m_player, tellAll);
        QObject::connect(m_player, &QMediaPlayer::positionChanged, m_player, tellAll);
        QObject::connect(m_player, &QMediaPlayer::durationChanged, m_player, tellAll);
        QObject::connect(m_player, &QMediaPlayer::seekableChanged, m_player, tellAll);
        QObject::connect(m_player, QOverload<QMediaPlayer::Error>::of(&QMediaPlayer::error), m_player, tellAll);
        m_player->setMedia(QUrl(QLatin1String(MediumSource::Address)));
    }

    QMediaPlayer *const m_player;
    const int m_socket;
    Watch m_watch;
    std::atomic<quint32> m_done { 0 }; ///< orders
    Pictures m_pictures;
    QSocketNotifier m_notifier;
    QTimer m_beat;
};

/// What comes through a door. Null: nobody asks any more.
std::optional<RoomWish> nextWish(int door, Descriptors *descriptors)
{
    RoomWish wish;
    Message<RoomWish> message(&wish);
    if (::recvmsg(door, &message.head, MSG_CMSG_CLOEXEC) != sizeof wish)
        return {};
    if (const cmsghdr *goods = CMSG_FIRSTHDR(&message.head); goods && goods->cmsg_len == CMSG_LEN(sizeof *descriptors))
        std::memcpy(descriptors, CMSG_DATA(goods), sizeof *descriptors);
    return wish;
}

struct Copy {
    pid_t process = -1;
    int door = -1; ///< through which it gets its wish
};

/// A room that waits for its medium, and has made its player already.
Copy makeCopy(int others, int argc, char **argv)
{
    int ends[2] = { -1, -1 };
    if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        return {};
    const pid_t process = ::fork();
    if (process == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL);
        ::close(others);
        ::close(ends[0]);
        if (!ClosedRoom::settle())
            ::_exit(1);
        QCoreApplication application(argc, argv);
        QMediaPlayer player;
        QCoreApplication::setLibraryPaths({}); // songs would first load every reader of pictures for their cover
        Descriptors descriptors {};
        if (!nextWish(ends[1], &descriptors))
            ::_exit(0);
        const Room room(descriptors, &player);
        ::_exit(application.exec());
    }
    ::close(ends[1]);
    return { process, ends[0] };
}

}

/// Copies itself for each medium, before it has seen any. It has no threads, which wouldn't come along. False if it isn't how the program starts it.
MODULE_ENTRY bool _pl_MakeRooms(int argc, char **argv)
{
    const int door = QByteArray(argv[argc - 1]).toInt();
    std::map<quint32, pid_t> rooms;
    Descriptors descriptors {};
    if (door <= 0)
        return false;
    ::prctl(PR_SET_DUMPABLE, 0); // rooms can't look into each other
    RoomEngine::prepare();
    Copy next = makeCopy(door, argc, argv);
    while (std::optional<RoomWish> wish = nextWish(door, &descriptors)) {
        if (wish->isOver) {
            if (const auto room = rooms.find(wish->room); room != rooms.end()) {
                ::kill(room->second, SIGKILL);
                ::waitpid(room->second, nullptr, 0);
                rooms.erase(room);
            }
            continue;
        }
        const Message<RoomWish> message(&*wish, descriptors);
        constexpr int Tries = 3; // whoever needs memory may have ended those that wait
        for (int i = 0; i < Tries && ::sendmsg(next.door, &message.head, MSG_NOSIGNAL) < 0; ++i) {
            ::close(next.door);
            ::waitpid(next.process, nullptr, WNOHANG);
            next = makeCopy(door, argc, argv);
        }
        ::close(next.door);
        rooms[wish->room] = next.process;
        for (const int descriptor : descriptors)
            ::close(descriptor);
        RoomEngine::loadUsualParts();
        next = makeCopy(door, argc, argv);
    }
    return true;
}
