#pragma once
#include <QByteArray>

namespace zpt {

/// The file of a picture without what nobody sees of it: further pages of a scan, and what lies behind its end, as phones put
/// films there, and bad tools leave the rest of what they cropped, or a small version of all of it. Nor does anybody see where a photo was taken. What shows stays as it is.
/// Empty for pages that only the decoder can part.
QByteArray withoutUnseenParts(const QByteArray &picture);

}
