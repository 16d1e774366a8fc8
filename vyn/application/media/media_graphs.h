#pragma once
#include "core/base/ptr.h"
#include "core/layer/object.h"
#include "core/paint/variant_image.h"
#include "vyn/api/interfaces/media.h"

#include <QObject>

#include <memory>
#include <vector>

class KVPresentation;
namespace drawing {
class AbstractShape;
}

/// What plays on the slides of one presentation while it is edited: one graph for each video or sound, whose pictures lie
/// on the slide. Whoever plays it, bar, ribbon or script, works with the same one.
class KMediaGraphs : public QObject {
    Q_OBJECT
public:
    explicit KMediaGraphs(KVPresentation *presentation);
    ~KMediaGraphs() override;

    /// Null: it hasn't played yet, or its link leads to another file by now.
    IKMediaGraph *find(const drawing::AbstractShape *shape) const;
    /// Null when there is nothing to play it with.
    IKMediaGraph *getShapeMediaGraph(drawing::AbstractShape *shape);
    /// Plays it, or holds it where it is.
    void toggle(drawing::AbstractShape *shape);
    /// Something else is to be heard.
    void pauseAll();
    /// The poster comes back.
    void release(const drawing::AbstractShape *shape);
    /// How it begins when that is cut off; null when nobody can tell.
    QImage firstPicture(const drawing::AbstractShape *video, const MediaCut &cut) const;
    /// What people set of it may have changed.
    void updateSettings(drawing::AbstractShape *shape);
    // Media that are on their way from a server can't play yet.
    void downloadBegan() { ++m_downloads; }
    void downloadEnded() { --m_downloads; }
    bool isDownloading() const { return m_downloads > 0; }

Q_SIGNALS:
    void changed();

private:
    struct Played {
        ObjectRef<drawing::AbstractShape> shape {};
        zbase::tv_stdptr<IKMediaGraph> graph {};
        zpt::VariantImage picture {}; ///< that the slide shows
        QString link {}; ///< of what it plays
    };
    QString folder() const;
    Played *playedOf(const drawing::AbstractShape *shape) const;
    static MediaSettings settingsOf(const drawing::AbstractShape *shape);
    /// Null: its poster.
    void showPicture(Played *played, const QImage &picture);

    KVPresentation *const m_presentation;
    std::vector<std::shared_ptr<Played>> m_played;
    int m_downloads = 0;
};
