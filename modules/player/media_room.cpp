/*
 * Connects the window to a separate process that decodes media. RoomMaker starts that process,
 * shares it among its holders and asks it for rooms through a socket; a MediaRoom hands over the
 * far ends of three socket pairs and a block of shared memory. Orders and reports then go through
 * m_orders, a thread serves the medium's bytes on m_bytes, sound uses m_sound, and pictures are
 * shown straight from the shared memory. Failures end in a closed or shut down orders socket,
 * which hear() answers with Ended.
 */
#include "modules/player/media_room.h"

#include "core/runtime/closed_room.h"
#include "modules/player/medium_bytes.h"
#include "modules/player/sound_engine.h"
#include "modules/player/sound_output.h"

#include <QCoreApplication>
#include <QDir>
#include <QThread>
#include <QThreadPool>
#include <QTimer>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstddef>
#include <cstring>
#include <mutex>
#include <system_error>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <unistd.h>

// Takes over the number and closes the one held before; -1 stands for none.
void HeldDescriptor::set(int number)
{
    const int former = std::exchange(m_number, number);
    if (former >= 0)
        ::close(former);
}

/// Nobody can make it smaller again: who reads what is no longer there is ended.
static int newPictures()
{
    // The size is set before the seals, since F_SEAL_GROW would refuse it afterwards. F_SEAL_SEAL
    // keeps the other side from adding seals of its own.
    const int memory = ::memfd_create("pictures", MFD_CLOEXEC | MFD_ALLOW_SEALING);
    return memory >= 0 && ::ftruncate(memory, PictureSlots::Bytes) == 0 && ::fcntl(memory, F_ADD_SEALS, F_SEAL_SHRINK | F_SEAL_GROW | F_SEAL_SEAL) == 0 ? memory : -1;
}

static bool connect(HeldDescriptor *own, HeldDescriptor *other)
{
    // SOCK_SEQPACKET keeps messages apart: one recv() brings one message, whose size can then tell
    // its kind. If there is no pair, both holders end up with -1.
    int ends[2] = { -1, -1 };
    const bool isConnected = ::socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) == 0;
    own->set(ends[0]);
    other->set(ends[1]);
    return isConnected;
}

std::shared_ptr<RoomMaker> RoomMaker::get()
{
    static std::mutex lock;
    static std::weak_ptr<RoomMaker> last;
    const std::lock_guard<std::mutex> guard(lock);
    std::shared_ptr<RoomMaker> maker = last.lock();
    // No events are asked for, as poll() reports a hang-up anyway. Anything but 0 means that this
    // process can make no more rooms, and a new maker takes its place.
    pollfd hangUp { maker ? int(maker->m_door) : -1, 0, 0 };
    if (!maker || ::poll(&hangUp, 1, 0) != 0)
        last = maker = std::shared_ptr<RoomMaker>(new RoomMaker);
    constexpr int Moment = 5000; // one medium is often followed by others
    // The empty lambda works through what it captures: its pointer keeps the maker, and so the
    // process, for five seconds.
    if (QThread::currentThread() == QCoreApplication::instance()->thread())
        QTimer::singleShot(Moment, qApp, [maker] {});
    return maker;
}

/// Each room begins with fresh memory, and decoders fill much of it with large pictures: that goes faster in large pages.
static constexpr char MemoryHints[] = "glibc.malloc.hugetlb=1:glibc.malloc.arena_max=1:glibc.malloc.mmap_threshold=33554432:glibc.malloc.trim_threshold=1073741824";

RoomMaker::RoomMaker()
    : m_process(std::make_unique<ClosedProcess>())
{
    QThreadPool::globalInstance()->start([] { startSoundEngine(); });
    // Closes when the constructor returns, after the process has got its own copy. If it stayed
    // open here, get() would see no hang-up when that process ends.
    HeldDescriptor other;
    connect(&m_door, &other);
    m_process->handedOn.push_back(other);
    m_process->room.showProgram();
    m_process->room.letEndCopies();
    m_process->setWorkingDirectory(QDir::rootPath());
    QProcessEnvironment environment = m_process->processEnvironment();
    environment.insert(QStringLiteral("GLIBC_TUNABLES"), QLatin1String(MemoryHints));
    m_process->setProcessEnvironment(environment);
    m_process->setStandardInputFile(ClosedProcess::nullDevice()); // terminals run what is typed into them by whoever has them open
    m_process->setStandardOutputFile(ClosedProcess::nullDevice());
    m_process->setStandardErrorFile(ClosedProcess::nullDevice());
    m_process->start(QCoreApplication::applicationDirPath() + QStringLiteral("/vyn"), { QStringLiteral("--player"), QString::number(other) });
    m_process->moveToThread(QCoreApplication::instance()->thread()); // whoever asked first may be gone before others
}

RoomMaker::~RoomMaker()
{
    m_door.close();
    // A QProcess may be used only in its own thread. Elsewhere the deletion is left to that
    // thread's event loop.
    if (QThread::currentThread() == m_process->thread()) {
        m_process->kill();
        m_process->waitForFinished();
    } else {
        m_process.release()->deleteLater();
    }
}

quint32 RoomMaker::begin(const std::array<HeldDescriptor, RoomDescriptors> &descriptors)
{
    // Counted up before use, so rooms begin at 1, and 0 remains for a MediaRoom that never got
    // one.
    RoomWish wish { ++m_rooms, false };
    const Message<RoomWish> message(&wish, descriptors);
    ::sendmsg(m_door, &message.head, MSG_DONTWAIT | MSG_NOSIGNAL);
    return wish.room;
}

void RoomMaker::end(quint32 room)
{
    const RoomWish wish { room, true };
    ::send(m_door, &wish, sizeof wish, MSG_DONTWAIT | MSG_NOSIGNAL);
}

MediaRoom::MediaRoom()
    : m_maker(RoomMaker::get())
{
    // These far ends close here however the constructor is left. After that only the other process
    // holds them, so its end, or a wish that never arrived, shows on the near ends as a hang-up.
    std::array<HeldDescriptor, RoomDescriptors> others;
    if (!connect(&m_orders, &others[OrdersSocket]) || !connect(&m_bytes, &others[BytesSocket]) || !connect(&m_sound, &others[SoundSocket]))
        return;
    others[PicturesMemory].set(newPictures());
    void *const memory = ::mmap(nullptr, PictureSlots::Bytes, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_NORESERVE, others[PicturesMemory], 0);
    if (memory == MAP_FAILED)
        return;
    // The mapping outlasts its descriptor. It goes with the last holder, and the images that
    // image() makes are holders too.
    m_pictures = { static_cast<PictureSlots *>(memory), [](PictureSlots *pictures) { ::munmap(pictures, PictureSlots::Bytes); } };
    m_room = m_maker->begin(others);
}

MediaRoom::~MediaRoom()
{
    // The flag frees a reader that waits inside medium->read(), and shutdown() one that waits in
    // recv(). Without both, join() could hold up the window.
    m_isOver = true;
    for (const int socket : { int(m_orders), int(m_bytes), int(m_sound) })
        ::shutdown(socket, SHUT_RDWR);
    if (m_reader.joinable())
        m_reader.join();
    m_output.reset();
    m_maker->end(m_room);
}

void MediaRoom::open(const std::shared_ptr<MediumBytes> &medium)
{
    // std::thread throws when the system grants no more threads. The shut down socket then makes
    // hear() answer Ended, and the caller needs no error path of its own.
    try {
        if (m_pictures) { // else it would wait for what was never made
            m_reader = std::thread([this, medium] { bringBytes(medium); });
            m_output = std::make_unique<SoundOutput>(m_sound);
        }
    } catch (const std::system_error &) { // somebody uses up what all programs share
        ::shutdown(m_orders, SHUT_RDWR);
    }
    order(RoomOrder::Open, medium->size());
}

quint32 MediaRoom::order(RoomOrder::Kind kind, qint64 number)
{
    const RoomOrder order { kind, number };
    // A full buffer fails here too, because of MSG_DONTWAIT, and counts as a room that is lost.
    // The count rises even then, so that the answer stays the running number of the order.
    if (::send(m_orders, &order, sizeof order, MSG_DONTWAIT | MSG_NOSIGNAL) != sizeof order)
        ::shutdown(m_orders, SHUT_RDWR); // it has long stopped to listen
    return ++m_count;
}

// Copies, as a buffer of char needn't be aligned for the struct in it.
template <class Known> static Known wordOf(const char *bytes)
{
    Known known;
    std::memcpy(&known, bytes, sizeof known);
    return known;
}

std::optional<MediaRoom::Word> MediaRoom::hear() const
{
    char bytes[sizeof(RoomReport) + 1]; // the longest, and what is too long
    const ssize_t size = ::recv(m_orders, bytes, sizeof bytes, MSG_DONTWAIT);
    // The size alone tells the kind, so the three structs must differ in size. A closed socket
    // (0), a message that is too long and most errors end in default as Ended; only EAGAIN and
    // EINTR mean that there is nothing yet.
    switch (size) {
    case sizeof(RoomBeat): return std::monostate();
    case sizeof(RoomReport): return wordOf<RoomReport>(bytes);
    case sizeof(RoomPicture): return wordOf<RoomPicture>(bytes);
    default: return size < 0 && (errno == EAGAIN || errno == EINTR) ? std::optional<Word>() : Ended();
    }
}

QImage MediaRoom::image(const RoomPicture &picture) const
{
    // The numbers come from the other process and become an address below, so they are checked
    // first.
    if (picture.slot < 0 || picture.slot >= PictureSlots::Count || !PictureSlots::isPossible(picture.width, picture.height))
        return {};
    struct Use {
        std::shared_ptr<PictureSlots> pictures;
        int slot;
    };
    // Runs when the last copy of the image goes: it gives the slot back for another picture and
    // then lets go of the mapping.
    const auto setFree = [](void *own) {
        const std::unique_ptr<Use> done(static_cast<Use *>(own));
        done->pictures->isTaken[done->slot] = 0;
    };
    const uchar *bytes = reinterpret_cast<const uchar *>(m_pictures.get()) + PictureSlots::Begin + picture.slot * PictureSlots::Each;
    // Nothing is copied: the image lies on the shared memory, with 4 bytes for each pixel, so a
    // row of 1280 takes 5120. The slot must stay taken until setFree runs.
    return QImage(bytes, picture.width, picture.height, picture.width * 4, QImage::Format_RGB32, setFree, new Use { m_pictures, picture.slot });
}

void MediaRoom::silence()
{
    // The next order gets the number m_count + 1. After four orders, what belongs to the fifth is
    // the first to be heard.
    if (m_output)
        m_output->forgetBefore(m_count + 1);
}

void MediaRoom::setVolume(double volume)
{
    if (m_output)
        m_output->setVolume(volume);
}

void MediaRoom::bringBytes(const std::shared_ptr<MediumBytes> &medium) const
{
    BytesWanted wanted;
    BytesFound found;
    // Ends with anything but a whole request, and so also with the shutdown() in the destructor.
    while (::recv(m_bytes, &wanted, sizeof wanted, 0) == sizeof wanted) {
        // The clamp keeps the piece within found.bytes. A place below 0, or one where nothing can
        // be read, is answered with the header alone, so that whoever asked doesn't wait in vain.
        const QByteArray bytes = wanted.place >= 0 ? medium->read(wanted.place, std::clamp(wanted.count, 0, BytesFound::Most), m_isOver) : QByteArray();
        found.request = wanted.request;
        std::copy(bytes.begin(), bytes.end(), found.bytes);
        ::send(m_bytes, &found, offsetof(BytesFound, bytes) + size_t(bytes.size()), MSG_NOSIGNAL);
    }
}
