#pragma once
#include "modules/player/room_messages.h"

#include <thread>

/// Plays on this machine's sound device what a room sends, each piece at its time. Where there is no device, nothing is heard.
class SoundOutput {
public:
    /// socket: ends the output when it is shut.
    explicit SoundOutput(int socket);
    ~SoundOutput();

    /// At once: pieces that are older than so many orders are heard no more.
    void forgetBefore(quint32 orders) { m_first = orders; }
    /// 0 to 1.
    void setVolume(double volume) { m_volume = volume; }

private:
    void work(int socket);

    std::atomic<quint32> m_first { 0 };
    std::atomic<double> m_volume { 1 };
    std::thread m_worker;
};
