#pragma once
#include "modules/player/room_messages.h"

#include <QImage>

#include <array>
#include <memory>
#include <optional>
#include <thread>
#include <variant>

class MediumBytes;

/// One end of a connection, or memory.
class HeldDescriptor {
public:
    explicit HeldDescriptor(int number = -1)
        : m_number(number)
    {
    }
    ~HeldDescriptor() { close(); }
    HeldDescriptor(const HeldDescriptor &) = delete;
    operator int() const { return m_number; }
    void set(int number);
    void close() { set(-1); }

private:
    int m_number;
};

/// Makes rooms at once, by copying a process that has all in memory that films need; starting that takes a while. It ends with its last holder.
class RoomMaker {
public:
    static std::shared_ptr<RoomMaker> get();
    ~RoomMaker();
    RoomMaker(const RoomMaker &) = delete;

    quint32 begin(const std::array<HeldDescriptor, RoomDescriptors> &descriptors);
    void end(quint32 room);

private:
    RoomMaker();

    HeldDescriptor m_door;
    std::atomic<quint32> m_rooms { 0 };
    std::unique_ptr<class ClosedProcess> m_process;
};

/// The window's end of the process that decodes one medium: damaged ones freeze it or take it over, and then it reaches nothing but this.
class MediaRoom {
public:
    MediaRoom();
    ~MediaRoom();
    MediaRoom(const MediaRoom &) = delete;

    /// Once, before all other orders.
    void open(const std::shared_ptr<MediumBytes> &medium);
    /// Never waits. Answers how many there were.
    quint32 order(RoomOrder::Kind kind, qint64 number = 0);
    int socket() const { return m_orders; }
    /// What it says next; std::monostate: only that it lives. Null: nothing yet.
    struct Ended { };
    using Word = std::variant<std::monostate, RoomReport, RoomPicture, Ended>;
    std::optional<Word> hear() const;
    /// As it lies in the memory of both, which stays as long as it does.
    QImage image(const RoomPicture &picture) const;

    /// What was sent before the next order is heard no more. It may answer that at once.
    void silence();
    void setVolume(double volume);

private:
    void bringBytes(const std::shared_ptr<MediumBytes> &medium) const;

    HeldDescriptor m_orders, m_bytes, m_sound;
    std::shared_ptr<PictureSlots> m_pictures;
    quint32 m_count = 0; ///< of orders
    std::atomic<bool> m_isOver { false };
    std::unique_ptr<class SoundOutput> m_output;
    std::thread m_reader;
    const std::shared_ptr<RoomMaker> m_maker;
    quint32 m_room = 0;
};
