#pragma once

/// Disks of phones, servers and clouds know no rights, or can't be asked to write at once. They keep files all the same.
bool isBeyondDisk(int error);
/// Puts an open file on the disk. 0 or the error.
int flushFile(int file);
