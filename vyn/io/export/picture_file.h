#pragma once
class QIODevice;
class QImage;
class QString;

/// Kinds of pictures that slides and shapes can be saved as, by any name of core/paint/picture_formats.h.
bool canWritePicture(const QString &format);
/// Those that consist of pixels. Clear parts become white where the format knows none.
bool writePicture(const QImage &picture, QIODevice *device, const QString &format);
