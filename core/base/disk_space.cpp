/*
 * Flushes a file with fsync: EINVAL counts as done and gives 0, EIO comes back as it is.
 */
#include "core/base/disk_space.h"

#include <cerrno>

#include <unistd.h>

bool isBeyondDisk(int error)
{
    return error == EINVAL || error == ENOTSUP || error == ENOSYS || error == EPERM;
}

int flushFile(int file)
{
    return ::fsync(file) == 0 || isBeyondDisk(errno) ? 0 : errno;
}
