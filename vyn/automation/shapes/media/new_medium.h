#pragma once
#include "core/base/ptr.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/drawing/shape.h"

#include <QStringList>

class QImage;
class VynShapeTree;
struct ISlideBase;

/// A sound or video that a shape is to get.
struct NewMedium {
    zbase::tv_stdptr<IKExObjAtom> atom;
    drawing::Fill face; ///< what the slide shows of it
    bool isVideo = false;
    QString name; ///< for the shape
};
/// Of files that people may choose: "mp4".
QStringList mediumEndings(bool isVideo);
/// "image", "video", "audio" or another family of contents.
QString familyOfFile(const QString &path);

/// link: the file stays where it is. path: also a web page, its address or the text with which others show it ("<html>...").
/// IoUnknownFormat for a file of another kind, E_ABORT when people stopped it.
HRESULT readMedium(VynShapeTree *page, const QString &path, bool link, NewMedium *out);

/// Before the step that inserts them: long films take a while to copy, and all do until they show a picture. While this lives,
/// readMedium() takes what was found here.
class ReadMedia {
public:
    ReadMedia() = default;
    ~ReadMedia();
    ReadMedia(const ReadMedia &) = delete;
    /// Leaves files of other kinds out. False when people don't want to wait.
    bool read(const QStringList &paths, bool link = false);
};

/// By itself, again and again, without a sign of it.
HRESULT makeBackgroundMusic(const drawing::AbstractShape *sound);
/// For so many slides, from this one on, it is heard: beyond the last one there will ever be, up to a round number.
int slidesOfMusic(ISlideBase *slide);

/// The first picture of a film, null for sounds, and the length in milliseconds. False when nothing here plays the file.
bool lookIntoMedium(const QString &path, QImage *face, qint64 *length);

/// A picture that stands for a video.
HRESULT makePoster(IKDrawingDataMgr *data, const QImage &picture, drawing::Fill *face);

/// Milliseconds; 0 when nobody can tell. link: the file of a medium that isn't embedded. Files don't say how long their
/// media are, so the first question may take a moment.
qint64 lengthOfMedium(IKExObjAtom *medium, const QString &link);
/// 0 for what may not play: the presentation keeps it, and would tell a stranger what lies here.
qint64 lengthOfMedium(const drawing::AbstractShape *shape);
/// Of a sound or video, without what is cut off.
double playedLengthOf(const drawing::AbstractShape *shape);

/// The entry of the player module: a picture of a video, null for sounds, and the length in milliseconds. Waits for them,
/// but not long. data: of a medium in a document, which people know by that path; null for files.
using MediumFaceEntry = HRESULT(const QString *path, const zbase::ByteSourcePtr *data, class QImage *face, qint64 *length);
