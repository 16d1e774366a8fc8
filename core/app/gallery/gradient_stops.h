#pragma once
// The colours along a gradient and the controls that change them.
#include "core/app/gallery/colors.h"
#include "core/drawing/fill.h"

class KColorCombobox;
class KDoubleSpinBoxBase;
class QToolButton;

struct KGradientStopProxy {
    KThemeColorItem color;
    double position = 0; ///< 0 to 1

    double transparency() const { return color.getTransparency(); }
    /// -1 black to 1 white.
    double brightness() const { return brightnessOf(color); }
    void setBrightness(double brightness) { putBrightness(color, brightness); }

    static double brightnessOf(const drawing::Color &color);
    static void putBrightness(drawing::Color &color, double brightness);

    friend bool operator==(const KGradientStopProxy &a, const KGradientStopProxy &b) { return a.color == b.color && a.position == b.position; }
};
using KGradientStopsList = QVector<KGradientStopProxy>;
Q_DECLARE_METATYPE(KGradientStopProxy)
Q_DECLARE_METATYPE(KGradientStopsList)

KGradientStopsList fromStops(const drawing::GradientStops &stops);
drawing::GradientStops toStops(const KGradientStopsList &stops);

/// The bar with its handles. A click makes a stop, a handle dragged off the bar goes.
class KGradientBar : public QWidget {
    Q_OBJECT
public:
    explicit KGradientBar(QWidget *parent = nullptr);
    const KGradientStopsList &stops() const { return m_stops; }
    void setStops(const KGradientStopsList &stops);
    int current() const { return m_current; }
    void setCurrent(int index);
    QSize sizeHint() const override;

Q_SIGNALS:
    void currentChanged(int index);
    void added(int index);
    void removed(KGradientStopProxy stop, int index);
    void moved(int index, double position);
    void dragStarted();
    void dragEnded();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    friend class KGradientStopsPanel;
    QRect bar() const;
    QRect handle(int index) const;
    int add(double position);
    void remove(int index);

    KGradientStopsList m_stops;
    int m_current = -1;
    bool m_dragging = false, m_moved = false;
    QPoint m_pressed;
    int m_aside = 0; ///< from the middle of the handle to the pointer
    ulong m_since = 0; ///< when, by the display's clock
};

class KGradientStopsPanel : public QWidget {
    Q_OBJECT
public:
    static constexpr int MinStops = 2, MaxStops = 10;

    explicit KGradientStopsPanel(QWidget *parent = nullptr);
    void init() { }
    const KGradientStopsList &getStops() const { return m_bar->stops(); }
    /// Shows other stops; the current one stays when there still is one at its place.
    void refresh(const KGradientStopsList &stops);

Q_SIGNALS:
    void stopsChanged(const KGradientStopsList &stops);
    void stopAdded(const KGradientStopProxy &stop, int index);
    void stopRemoved(const KGradientStopProxy &stop, int index);
    void stopColorChange(int index, const KThemeColorItem &color);
    void stopPositionChange(int index, double position);
    void stopTransparencyChange(int index, double transparency);
    void stopBrightnessChange(int index, double brightness);
    /// Many changes follow until the second signal: one undo step.
    void dragStarted();
    void dragEnded();

private:
    void showCurrent();
    void edit(const std::function<void(KGradientStopProxy &)> &change);

    KGradientBar *m_bar;
    QToolButton *m_add, *m_remove;
    KColorCombobox *m_color;
    KDoubleSpinBoxBase *m_position, *m_brightness, *m_transparency;
};
