#pragma once
#include "core/base/types.h"

#include <functional>

class QByteArray;
class QIODevice;
struct IPresentation;

namespace vynhtmlrw {

/// Stores a picture file and answers the address, escaped for markup, under which the page finds it.
using StorePicture = std::function<QByteArray(const QByteArray &file, const char *suffix)>;

/// All slides that are not hidden, below each other: titles at the side, keys to go on. What speakers note
/// stays with them.
HRESULT writeWebPage(IPresentation *presentation, QIODevice *device, const StorePicture &store);

}
