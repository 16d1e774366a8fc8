#pragma once
#include <QByteArray>

namespace drawing {

// Decoders of phones' photos, icons and the like take what memory a file asks for, some before they tell its size. So they work in a process of their own.

/// As a picture that everybody knows; empty where it can't be one.
QByteArray readInPictureRoom(const QByteArray &picture);
/// What that process does, from its input to its output.
bool workInPictureRoom();

}
