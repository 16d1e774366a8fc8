#pragma once
#include <QString>

#include <functional>

/// Galleries show all files of a folder, whoever filled it, and read them in the window's thread. Where some took long, false: the others are
/// read when people choose them.
bool readForGallery(const QString &path, const std::function<void()> &read);
