#pragma once
#include "core/base/ptr.h"
#include "vyn/api/interfaces/media.h"

#include <QTimer>
#include <QWidget>

class KxVynMediaSlider;
class QFrame;
class QHBoxLayout;
class QLabel;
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
    bool isVolumePopupVisible() const;

Q_SIGNALS:
    /// Play was pressed while there is no graph.
    void wanted();
    /// Somebody looks for a place in what hasn't played yet. Whoever can make the graph sets it at once.
    void graphNeeded();
    /// The user let go of the volume.
    void volumeChosen(int percent, bool isMuted);

protected:
    QToolButton *addButton(const QIcon &icon, const QString &tip);
    bool eventFilter(QObject *watched, QEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    /// Clicks beside the buttons are not for what lies below.
    void mousePressEvent(QMouseEvent *) override { }
    void mouseReleaseEvent(QMouseEvent *) override { }
    void mouseDoubleClickEvent(QMouseEvent *) override { }

private:
    bool hasGraph();
    void playOrPause();
    /// Stays there.
    void step(qint64 by);
    qint64 timeAt(int value) const;
    /// As soon as the medium knows how long it is.
    void goToSought();
    /// Above its button, as long as the pointer stays at one of them.
    void showVolumePopup();
    void leaveVolumePopup();
    void applyVolume();

    zbase::tv_stdptr<IKMediaGraph> m_graph;
    QHBoxLayout *m_row;
    QToolButton *m_play, *m_mute;
    KxVynMediaSlider *m_position;
    QLabel *m_time;
    QFrame *m_volumePopup;
    KxVynMediaSlider *m_volume; ///< at its end while nothing is heard
    int m_percent = 0; ///< what is heard again after silence
    bool m_playedBefore = false; ///< the position was taken
    int m_sought = -1; ///< the chosen place while the medium isn't there yet; -1 for none
    QTimer m_rest {}, m_stay {};
    QString m_problem {}; ///< that people read already
};

/// "01:05.20"
QString formatMediaTime(qint64 milliseconds);
/// What people read when a medium can't be played; null when all is well.
QString checkMediaGraphError(IKMediaGraph *graph);
