#pragma once
// Playing a medium while it is edited.
#include "core/drawing/data_mgr.h"

#include <functional>
#include <memory>

class QString;
class QWidget;

/// Times are milliseconds of the whole medium.
struct IMediaPreview {
    virtual ~IMediaPreview() = default;
    /// Shows a video's pictures; owned by its parent.
    virtual QWidget *screen() = 0;
    virtual void play() = 0;
    virtual void pause() = 0;
    virtual bool isPlaying() const = 0;
    virtual void seek(qint64 position) = 0;
    virtual qint64 position() const = 0;
    virtual qint64 length() const = 0;

    std::function<void()> changed; ///< position, length, or whether it plays
};

/// folder: from which linked files count. Null when the player is missing. It goes before the parent of its screen.
std::unique_ptr<IMediaPreview> previewMedium(IKExObjAtom *medium, const QString &folder, QWidget *parent);

/// The entry of the player module.
using MediaPreviewEntry = IMediaPreview *(IKExObjAtom *medium, const QString *folder, QWidget *parent);
