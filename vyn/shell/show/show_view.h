#pragma once
#include "vyn/ui/views/show_fingers.h"

#include <QElapsedTimer>

/// The slides of a running show. The player paints whole frames, so nothing is kept between two of them.
class KxVynSlideView : public ShowFingersView<KxView> {
    Q_OBJECT
public:
    KxVynSlideView(QWidget *parent, IKView *view);

    /// The window is about to be activated by the program: the next click is meant for the show.
    void SpecialWindowActivateComing() { m_activatedByProgram = true; }

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

private:
    void ignoreNextRelease(bool on);
    int m_wheel = 0;
    QElapsedTimer m_programActivated; ///< when people came back from another program
    bool m_activatedByProgram = false;
};
