#pragma once
#include <QWidget>

class QAbstractButton;

/// The seconds below the list of effects. It says where a time lies, scrolls and zooms.
class KxVynTimeRuler : public QWidget {
    Q_OBJECT
public:
    explicit KxVynTimeRuler(QWidget *parent);

    /// Where time 0 lies while nothing is scrolled, from the ruler's left edge.
    void setOrigin(int x);
    int zeroOffset() const { return m_origin; }
    double timeToPos(double seconds) const;
    double posToTime(double x) const;

    void setZoomLevel(int level);
    bool canZoomIn() const { return m_zoom > 0; }
    bool canZoomOut() const;
    /// Scrolls by pixels.
    void scrollBy(int pixels);
    /// Scrolls as far as it takes.
    void ensureVisible(double seconds);
    /// The moment that plays; negative: none.
    void setMarker(double seconds);

    QSize sizeHint() const override;

Q_SIGNALS:
    void changed();

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    QAbstractButton *m_menu, *m_back, *m_forth;
    int m_origin = 0, m_zoom = 2, m_scroll = 0; ///< pixels
    double m_marker = -1;
    int m_held = 0; ///< where the pointer drags the scale
};
