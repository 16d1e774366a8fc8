#pragma once
#include <QByteArray>

namespace zpt {

/// The same PNG with 8 instead of 16 bits a colour, made row by row: such scans of large sheets wouldn't fit into memory.
/// Empty for all others, and for damaged ones.
QByteArray pngOf8Bits(const QByteArray &png);

}
