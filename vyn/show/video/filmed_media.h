#pragma once
#include "core/base/ptr.h"
#include "core/base/temporary_files.h"
#include "core/drawing/data_mgr.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/api/interfaces/media.h"
#include "vyn/show/video/sound_track.h"

#include <QFile>
#include <QSize>

#include <limits>
#include <map>
#include <memory>
#include <vector>

namespace drawing {
class AbstractShape;
}

/// What plays in a show that becomes a film: notes when something is heard, and gives films on slides picture by picture.
/// Its clock is the film's own.
class FilmedMedia {
public:
    /// size: of the film's pictures.
    FilmedMedia(const QSize &size, int picturesPerSecond);
    ~FilmedMedia();

    /// Of a slide that comes, or of an effect. Each ends the one before.
    void play(const KEzuSoundEffect &sound);
    /// Stands for the graph that a show would play.
    void createGraph(const drawing::AbstractShape *shape, const MediaRequest &request, IKMediaGraph **out);
    /// One more picture was made.
    void step();
    /// Everything ends.
    void finish();

    /// Something else on the slide looks different then.
    void expectChange(double time) { m_nextChange = time; }
    /// The show has a new picture though nothing moved it on.
    bool hasChanged() const;
    double now() const { return m_now; }
    const SoundTrack &sounds() const { return m_sounds; }

private:
    class Graph;
    QString fileOf(const zbase::ByteSourcePtr &data, const QString &name);
    /// Empty when it may not go along.
    QString heldFile(const drawing::AbstractShape *shape, const QString &path);
    void endVoice();

    const QSize m_size;
    const int m_rate;
    double m_now = 0; ///< milliseconds
    double m_nextChange = std::numeric_limits<double>::infinity();
    qint64 m_pictures = 0;
    TemporaryFolder m_copies;
    std::map<const zbase::ByteSource *, std::pair<zbase::ByteSourcePtr, QString>> m_files;
    std::map<QString, std::unique_ptr<QFile>> m_linked;
    std::vector<zbase::tv_stdptr<Graph>> m_graphs;
    HeardSound m_voice; ///< no file: none
    SoundTrack m_sounds;
};
