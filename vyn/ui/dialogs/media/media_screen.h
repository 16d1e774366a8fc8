#pragma once
#include "core/base/ptr.h"
#include "core/drawing/fill.h"
#include "vyn/api/interfaces/media.h"

#include <QWidget>

namespace drawing {
class AbstractShape;
}

/// Plays the medium of a shape in a dialog: all of its time, whatever the slide cuts off, but what is cropped stays away.
class MediaScreen : public QWidget {
    Q_OBJECT
public:
    explicit MediaScreen(QWidget *parent);
    ~MediaScreen() override;
    /// Stands at its begin then; a video shows its first picture. folder: from which linked files count.
    bool open(const drawing::AbstractShape *shape, const QString &folder);
    IKMediaGraph *graph() const { return m_graph.get(); }
    bool isPlaying() const { return m_graph && !m_isOpening && m_graph->GetState() == IKMediaGraph::Playing; }

Q_SIGNALS:
    /// Position, length, or whether it plays.
    void changed();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void follow();
    zbase::tv_stdptr<IKMediaGraph> m_graph;
    QImage m_picture;
    drawing::RelativeRectangle m_crop; ///< of a video
    MediaSettings m_settings;
    bool m_isOpening = false; ///< plays a moment without a sound, as only what plays has a picture
};
