#pragma once
#include <cstdint>

/// Bytes that the program has in memory now. Takes two microseconds, from any thread.
int64_t usedMemory();

/// Gives memory that the program has freed back to the system, which it wouldn't get otherwise as long as something small
/// lies behind it. Call it after something large was closed; it is done once the program has come to rest.
void giveMemoryBack();
