#pragma once
#include "core/base/ptr.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"

class QImage;
class QString;
class VynShapeTree;

/// A sound or video that a shape is to get.
struct NewMedium {
    zbase::tv_stdptr<IKExObjAtom> atom;
    drawing::Fill face; ///< what the slide shows of it
    bool isVideo = false;
};
/// What files with this ending hold, without the dot; MediaUnknown for others.
MediaKind mediaKindOfExtension(const QString &extension);
/// link: the file stays where it is. E_INVALIDARG for a file of another kind.
HRESULT readMedium(VynShapeTree *page, const QString &path, bool link, NewMedium *out);

/// A picture that stands for a video.
HRESULT makePoster(IKDrawingDataMgr *data, const QImage &picture, drawing::Fill *face);

/// Milliseconds; 0 when nobody can tell. link: the file of a medium that isn't embedded. Files don't say how long their
/// media are, so the first question may take a moment.
qint64 lengthOfMedium(IKExObjAtom *medium, const QString &link);

/// The entry of the player module: a picture of a video, null for sounds, and the length in milliseconds. Waits for them,
/// but not long.
using MediumFaceEntry = HRESULT(const QString *path, class QImage *face, qint64 *length);
