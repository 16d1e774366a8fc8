#pragma once
#include <QFrame>

class QCheckBox;
class QSlider;

/// The volume of something, below the button that opens it.
class KxVolumeRedressDlg : public QFrame {
    Q_OBJECT
public:
    /// Partially checked: several that differ.
    KxVolumeRedressDlg(QWidget *parent, int percent, Qt::CheckState mute);

    int volume() const;
    Qt::CheckState mute() const;
    /// True when people want it: all ends but Escape.
    bool exec(const QPoint &at);

Q_SIGNALS:
    void aboutToHide();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    QSlider *m_volume;
    QCheckBox *m_mute;
    bool m_isAccepted = false;
};
