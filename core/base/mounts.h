#pragma once
#include <QByteArray>

#include <vector>

/// A disk that is in use, as the system lists it.
struct Mount {
    int id = 0;
    QByteArray root; ///< the part of the disk that is seen
    QByteArray place; ///< the folder where it is seen
    QByteArray kind, source;
};

/// From the text of /proc/self/mountinfo.
std::vector<Mount> readMounts(const QByteArray &list);
