#pragma once
// Painting helpers of widgets that draw themselves, in the colours of the theme.
#include "core/app/style/style.h"

#include <QPainterPath>

class QPainter;

struct KDrawShadowArgs {
    QColor color;
    int size = 0;
};

class KDrawHelpFunc {
public:
    static QColor getColorFromTheme(const QWidget *widget, const QString &className, const QString &key, const QColor &fallback = QColor());
    static int getHintFromTheme(const QWidget *widget, const QString &className, const QString &key, int fallback = 0);
    static QGradientStops getGradientFromTheme(const QWidget *widget, const QString &className, const QString &key);
    static QColor getCommonTextColor(const QWidget *widget);
    static QColor getDisabledTextColor(const QWidget *widget);

    static void drawColorText(QPainter *painter, const QRect &rect, int flags, const QString &text, const QColor &color);
    static void drawFocusRect(QPainter *painter, const QRect &rect);
    static void drawShadowText(QPainter *painter, const QRect &rect, int flags, const QString &text, const QColor &color, const QColor &shadow);
    static void drawDownArraw(QPainter *painter, const QRect &rect, const QColor &color);
};

class KDrawHelper : public KDrawHelpFunc {
public:
    static constexpr char ObjectThemeClassName[] = "objectThemeClassName";
    static constexpr char Prop_Text[] = "text";

    static QPainterPath getBoundPathF(const QRectF &rect, double radius, int corners = 15);
    static void drawBackGroundPlus(
        QPainter *painter, const QRectF &rect, const QBrush &fill, const QColor &border, double radius, int corners = 15);
    static void drawShadowBorder(QPainter *painter, const QRect &rect, const KDrawShadowArgs &args);
    static void drawBorder(QPainter *painter, const QRect &rect, const QColor &color, double radius = 0);
    /// At the size of the rectangle, also when the theme has the picture only smaller.
    static void drawIcon(QPainter *painter, const QRect &rect, const QIcon &icon, QIcon::Mode mode = QIcon::Normal, QIcon::State state = QIcon::Off);
    static void drawFocusBorder(QPainter *painter, const QRect &rect, double radius = 0);
};

/// There is one skin: the scope exists for callers that paint for another window.
struct UpdateDrawHlpSkinScope {
    explicit UpdateDrawHlpSkinScope(KAppSkin *) { }
};

class KComboBoxDrawHelper {
public:
};
