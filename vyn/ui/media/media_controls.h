#pragma once
#include "core/base/ptr.h"
#include "vyn/api/interfaces/media.h"

#include <QWidget>

class QLabel;
class QSlider;
class QToolButton;

/// Buttons and sliders for one video or sound. What it says comes from the medium alone.
class MediaControls : public QWidget {
    Q_OBJECT
public:
    explicit MediaControls(QWidget *parent);

    /// Null: nothing plays yet.
    void setGraph(IKMediaGraph *graph);
    IKMediaGraph *graph() const { return m_graph.get(); }
    void setVolume(int percent, bool isMuted);
    /// After the medium changed.
    void refresh();

Q_SIGNALS:
    /// Play was pressed while there is no graph.
    void wanted();
    /// The user let go of the volume.
    void volumeChosen(int percent, bool isMuted);

protected:
    /// Clicks beside the buttons are not for what lies below.
    void mousePressEvent(QMouseEvent *) override { }
    void mouseReleaseEvent(QMouseEvent *) override { }
    void mouseDoubleClickEvent(QMouseEvent *) override { }

private:
    void playOrPause();
    void applyVolume();

    zbase::tv_stdptr<IKMediaGraph> m_graph;
    QToolButton *m_play, *m_mute;
    QSlider *m_position, *m_volume;
    QLabel *m_time;
};

/// "01:05"
QString formatMediaTime(qint64 milliseconds);
/// What people read when a medium can't be played; null when all is well.
QString checkMediaGraphError(IKMediaGraph *graph);
