#pragma once
#include <cstdint>

/// Work that takes much memory for a moment. Together they would fill it, so whoever finds no room waits for the others; who
/// paints in time goes without.
class MemoryTurn {
public:
    explicit MemoryTurn(int64_t bytes);
    ~MemoryTurn();
    MemoryTurn(const MemoryTurn &) = delete;
    /// False: the time was over before there was room.
    bool hasCome() const { return m_hasCome; }

private:
    int64_t m_bytes;
    bool m_hasCome = true;
};
