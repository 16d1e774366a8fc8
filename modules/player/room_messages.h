#pragma once
// What the window's process and the one that decodes a medium tell each other. Each message is one packet; what comes out of the room is a stranger's word.
#include <QtGlobal>

#include <algorithm>
#include <atomic>

#include <sys/socket.h>

/// Asks the process that all rooms are copies of for a new one, with its RoomDescriptors, or to end it.
struct RoomWish {
    quint32 room = 0;
    qint32 isOver = 0;
};
enum RoomDescriptor { OrdersSocket, BytesSocket, SoundSocket, PicturesMemory, RoomDescriptors };

/// A word that may bring descriptors along.
template <class Word> struct Message {
    explicit Message(Word *word)
        : content { word, sizeof *word }
    {
        head.msg_iov = &content;
        head.msg_iovlen = 1;
        head.msg_control = goods;
        head.msg_controllen = sizeof goods;
    }
    template <class Numbers> Message(Word *word, const Numbers &descriptors)
        : Message(word)
    {
        cmsghdr *const rights = CMSG_FIRSTHDR(&head);
        rights->cmsg_level = SOL_SOCKET;
        rights->cmsg_type = SCM_RIGHTS;
        rights->cmsg_len = sizeof goods;
        std::copy(descriptors.begin(), descriptors.end(), reinterpret_cast<int *>(CMSG_DATA(rights)));
    }
    Message(const Message &) = delete;

    alignas(cmsghdr) char goods[CMSG_LEN(sizeof(int) * RoomDescriptors)] {};
    iovec content;
    msghdr head {};
};

struct RoomOrder {
    enum Kind : qint32 { Open, LoadSound, LoadFilm, Play, Pause, Stop, Seek, FirstPicture };
    qint32 kind = Open;
    qint64 number = 0; ///< how long the medium to open is in bytes, or a time in milliseconds
};

/// Sent now and then by whoever lives, whatever he is busy with.
using RoomBeat = char;

/// All that there is to know at this moment, as QMediaPlayer has it.
struct RoomReport {
    quint32 orders = 0; ///< that are carried out
    qint32 state = 0, status = 0, error = 0, isSeekable = 0, turn = 0;
    qint64 position = 0, duration = 0;
};

/// A new picture.
struct RoomPicture {
    quint32 orders = 0; ///< as above
    qint32 slot = 0; ///< where it lies
    qint32 width = 0, height = 0;
    qint32 pixelWidth = 1, pixelHeight = 1; ///< how wide and high each point is
};

struct BytesWanted {
    quint32 request = 0;
    qint32 count = 0;
    qint64 place = 0;
};
struct BytesFound {
    static constexpr int Most = 1 << 16;
    quint32 request = 0; ///< whoever no longer waited for one gets it all the same
    char bytes[Most]; ///< fewer at the end
};

struct SoundPiece {
    static constexpr int Rate = 48000, Most = 2048, MostChannels = 8;
    quint32 orders = 0; ///< that were carried out, or just are
    qint32 isInStep = 0; ///< with pictures
    qint64 time = 0; ///< when it should be heard, by the clock of this machine that never jumps
    qint32 channels = 0;
    quint32 places = 0; ///< where each of them is heard: a bit for each, as the media engine has it. 0: mono or stereo
    qint16 samples[Most]; ///< of all channels in turn; fewer at the end
};

/// Lies in the memory that both see: first this, then the pictures of four bytes a pixel. Whoever has shown one sets its place free.
struct PictureSlots {
    static constexpr int Count = 4;
    static constexpr int MostPixels = 8192 * 4352, Longest = 16384; ///< as many as the largest cameras of people record
    static constexpr bool isPossible(qint64 width, qint64 height) { return width > 0 && height > 0 && width <= Longest && height <= Longest && width * height <= MostPixels; }
    static constexpr qint64 Begin = 4096, Each = qint64(MostPixels) * 4;
    static constexpr qint64 Bytes = Begin + Count * Each;
    std::atomic<quint32> isTaken[Count];
};
