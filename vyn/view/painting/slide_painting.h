#pragma once
// What everything that paints slides and their surroundings shares: colours and sizes of the theme, rounded slides,
// icons.
#include <QColor>
#include <QPainterPath>
#include <QString>

namespace zpt {
class PainterExt;
}

enum DocVisualColor {
    SlideShadowColor,
    SlideBorderColor,
    NotesBackgroundColor,
    PromptColor,
    ThumbnailShadowColor,
    HandoutFrameColor
};
/// In unscaled pixels.
enum DocVisualMetric {
    SlideRadius,
    SlideShadowX,
    SlideShadowY,
    SlideShadowBlur,
    SlideBorderWidth,
    NotesLeftGap,
    NotesTopGap,
    ThumbnailRadius
};

/// Whole pixels of the screen for those that sizes are designed in.
int screenPixels(double pixels);
/// The fallback where the theme says nothing.
QColor getDocVisualSlideColors(DocVisualColor color, const QColor &fallback = QColor());
/// 0 where the theme says nothing.
int getDocVisualSlideMetrics(DocVisualMetric metric);
QColor getThemeColor(const char *styleClass, const char *key, const QColor &fallback = QColor());
int getThemeStyleInt(const char *styleClass, const char *key);

/// The radius is in device pixels, the rectangle in the painter's units. Empty without a painter.
QPainterPath makeRoundedSlidePath(const zpt::PainterExt *painter, const QRectF &rect, double radius);

/// Clips a painter to a rounded slide as long as it lives. Nothing happens without a painter.
class SlideClipGuard {
public:
    SlideClipGuard(zpt::PainterExt *painter, const QRectF &rect, double radius);
    ~SlideClipGuard();
    SlideClipGuard(const SlideClipGuard &) = delete;
    SlideClipGuard &operator=(const SlideClipGuard &) = delete;

private:
    zpt::PainterExt *m_painter;
};

/// One of the program's icons, in the colours of the theme.
void drawNamedIcon(zpt::PainterExt *painter, const QString &name, const QRect &rect);

/// Saves the painter and lets it draw in device pixels; answers where the rectangle lies there.
class KPhGraphics {
public:
    explicit KPhGraphics(zpt::PainterExt *painter);
    ~KPhGraphics();
    KPhGraphics(const KPhGraphics &) = delete;
    KPhGraphics &operator=(const KPhGraphics &) = delete;

    QRectF map(const QRectF &rect) const { return m_toDevice.mapRect(rect); }

private:
    zpt::PainterExt *m_painter;
    QTransform m_toDevice;
};
