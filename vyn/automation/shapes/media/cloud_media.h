#pragma once
// Films and sounds whose file comes from a server later than their shape.
#include "core/base/byte_source.h"
#include "core/base/types.h"

#include <QString>

class KVPresentation;
namespace drawing {
class AbstractShape;
}

/// What a presentation does with them, for whoever loads them.
class KVynCloudSvrCenterHelper {
public:
    explicit KVynCloudSvrCenterHelper(KVPresentation *presentation)
        : m_presentation(presentation)
    {
    }

    static bool IsVideoResource(const drawing::AbstractShape *shape);
    static bool IsAudioResource(const drawing::AbstractShape *shape);
    /// Deleted, or of a document that nobody shows.
    static bool IsShapeOutsideDocument(const drawing::AbstractShape *shape);

    /// The file comes into the presentation; how it plays stays as it was. A film without a face of its own gets its first
    /// picture. Within the caller's step.
    HRESULT ApplyDownloadedResource(drawing::AbstractShape *shape, const QString &path, const zbase::ByteSourcePtr &bytes) const;
    /// Tells people who look at another page.
    void NotifyResourceDownloaded(const drawing::AbstractShape *shape) const;
    void NotifyCannotPlay(const drawing::AbstractShape *shape) const;

private:
    void ShowToast(const QString &text, const char *icon) const;
    KVPresentation *const m_presentation;
};
