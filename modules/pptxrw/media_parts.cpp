/*
 * Identifies media by their bytes, or by their link when they have none, and writes the bytes into
 * the package as a shared part.
 */
#include "modules/pptxrw/media_parts.h"

#include "core/base/file_endings.h"
#include "core/drawing/data_mgr.h"
#include "core/markup/dml.h"

namespace pptxrw {

QString mediaDigest(const IKExObjAtom *medium)
{
    const zbase::ByteSourcePtr data = medium->data();
    return data ? zbase::tokenOf(data) : medium->text(MediaLink);
}

QString mediaUseDigest(IKExObjAtom *medium)
{
    const MediaCut cut = mediaCutOf(medium);
    const QString digest = mediaDigest(medium);
    // A medium that isn't cut has the bare digest; otherwise start, end and both fades follow, as
    // in "abc-1000-5000-0-250", so two cuts of one file count as different.
    return cut.isWhole() ? digest
                         : QStringLiteral("%1-%2-%3-%4-%5").arg(digest).arg(cut.start).arg(cut.end).arg(cut.fadeIn).arg(cut.fadeOut);
}

QString writeMediaPart(dml::WriteContext &c, const IKExObjAtom *medium)
{
    const zbase::ByteSourcePtr data = medium->data();
    if (!data)
        return {};
    // The digest stands in for the part's name, so that a changed medium still shows as a
    // difference.
    if (!c.package) // only compared
        return mediaDigest(medium);
    const QString name = data->name().isEmpty() ? medium->text(MediaName) : data->name();
    const int dot = name.lastIndexOf(QLatin1Char('.'));
    // "Song.WAV" gives "wav", and a name without a dot gives "bin".
    const QString suffix = dot < 0 ? QStringLiteral("bin") : name.mid(dot + 1).toLower();
    const QString type = kindByName(name).name();
    return c.package->share(name.startsWith(QLatin1String("ppt/")) ? name : QLatin1String("ppt/media/media1.") + suffix,
        suffix == QLatin1String("wav") ? QStringLiteral("audio/wav") : type, data);
}

}
