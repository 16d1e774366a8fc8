#pragma once
// Pictures as binary presentations store them.
#include "modules/pptwriter/content_tree.h"

namespace ppt {

/// What the list of pictures says of one, beside the bytes.
struct PictureRecord {
    QByteArray start, bytes; ///< the record; long pictures aren't copied. Empty when there is nothing to be seen
    int kind = 0;
    QByteArray id;
};
/// JPEG, PNG and metafiles stay as they are; all others become PNG.
PictureRecord pictureRecord(const ContentNode &picture);
/// kind: a BlipType.
PictureRecord pictureRecord(QByteArray bytes, int kind);

}
