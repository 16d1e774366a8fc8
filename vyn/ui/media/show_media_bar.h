#pragma once
#include "vyn/ui/media/media_controls.h"

#include <QTimer>

/// Lies over the lower edge of the video or sound that the pointer rests on in a show.
class KxVynPlayerMediaBar : public MediaControls {
    Q_OBJECT
public:
    explicit KxVynPlayerMediaBar(QWidget *parent);
    /// place: of the medium, in pixels of the parent.
    void showFor(IKMediaGraph *graph, const QRectF &place);
    void leave();

private:
    QTimer m_clock; ///< while it is seen
};
