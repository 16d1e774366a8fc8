#pragma once
// The widget style: flat controls in the colours of the theme, sizes that follow the screen's resolution.
#include "core/app/style/skin.h"

#include <QProxyStyle>
#include <QStyleOption>

/// Sizes and hints by number, as widgets ask for them. Values are in unscaled pixels unless they are hints.
enum KStyleMetric : uint32_t {
    MetricThemeGeneration = 0xFC000004,
    MetricTabTextPadding = 0xFC000011,
    MetricPaneFrameLine = 0xFC000016,
    MetricPaneBottomLine = 0xFC000017,
    MetricRestyledScrollBars = 0xFC000018,
    MetricRibbonEditHeight = 0xFC000021,
    MetricPanelBorderFill = 0xFC000046,
    MetricGalleryHSpace = 0xFC000057,
    MetricGalleryVSpace = 0xFC000058,
    MetricStatusTextWidth = 0xFC000060,
    MetricPaneTitlePixels = 0xFC000083,
    MetricTableStylePaneShift = 0xFC00008E,
    SizeGalleryIcon = 0x0C00003C,
    SizeGalleryText = 0x0C00003D,
    SizeSmallButtonIcon = 0x0C000041,
    MarginsOutline = 0x0C000053,
    MarginsThumbnails = 0x0C000054,
    MarginsEditor = 0x0C000067,
};

/// Controls and frames that the style draws besides Qt's own.
enum KStyleElement : uint32_t {
    ControlGalleryButton = 0xF0000015,
    ControlIconGalleryItem = 0xFC000028,
    ControlEffectGalleryItem = 0xFC000029,
    PrimitiveGalleryItemBackground = 0x1B000006,
};

/// A button of ribbon, tool bar or status bar.
class KStyleOptionToolButton : public QStyleOptionToolButton {
public:
    enum StyleOptionVersion { Version = 2 };
    KStyleOptionToolButton() { version = Version; }

    enum Arrow { NoArrow, MenuArrow, SplitArrow };
    Arrow arrow = NoArrow;
    bool overArrow = false; ///< the pointer is over the arrow part of a split button
    bool arrowDown = false; ///< the menu is open
    QColor bar; ///< colour shown under the icon, invalid for none
};

class KStyleOptionGallery : public QStyleOptionComplex {
public:
    enum StyleOptionType { Type = SO_ComplexCustomBase + 1 };
    KStyleOptionGallery()
        : QStyleOptionComplex(1, Type)
    {
    }
    bool inlineView = false;
};

class KStyleOptionGalleryItem : public QStyleOption {
public:
    enum StyleOptionType { Type = SO_CustomBase + 1 };
    KStyleOptionGalleryItem()
        : QStyleOption(1, Type)
    {
    }
    bool inlineView = false, framed = true, checked = false;
};

class KStyleOptionIconGalleryItem : public QStyleOption {
public:
    enum StyleOptionType { Type = SO_CustomBase + 2 };
    KStyleOptionIconGalleryItem()
        : QStyleOption(1, Type)
    {
    }
    bool inlineView = false;
    QIcon icon;
    QString text;
};

class KQIVStyle : public QProxyStyle {
    Q_OBJECT
public:
    KQIVStyle();

    /// Screen resolution / 96 in steps of a quarter, at least 1; QIV_UI_SCALE overrides it.
    static double dpi();
    static double dpiScaled(double size) { return size * dpi(); }
    static QSize dpiScaledSize(const QSize &size);
    static QMargins dpiScaledMargins(const QMargins &margins);

    static int pixelMetric(const QStyle *style, uint32_t metric, const QStyleOption *option, const QWidget *widget);
    static QSize sizeMetric(const QStyle *style, uint32_t metric, const QStyleOption *option, const QWidget *widget);

    int pixelMetric(PixelMetric metric, const QStyleOption *option = nullptr, const QWidget *widget = nullptr) const override;
    int styleHint(StyleHint hint, const QStyleOption *option = nullptr, const QWidget *widget = nullptr,
        QStyleHintReturn *answer = nullptr) const override;
    void drawPrimitive(
        PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget = nullptr) const override;
    void drawControl(
        ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget = nullptr) const override;
    void drawComplexControl(
        ComplexControl control, const QStyleOptionComplex *option, QPainter *painter, const QWidget *widget = nullptr) const override;
    void drawItemText(QPainter *painter, const QRect &rect, int flags, const QPalette &palette, bool isEnabled, const QString &text,
        QPalette::ColorRole role = QPalette::NoRole) const override;
    QRect subControlRect(
        ComplexControl control, const QStyleOptionComplex *option, SubControl part, const QWidget *widget = nullptr) const override;
    QSize sizeFromContents(
        ContentsType type, const QStyleOption *option, const QSize &size, const QWidget *widget = nullptr) const override;
    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap &pixmap, const QStyleOption *option) const override;
    void polish(QPalette &palette) override;
    void polish(QWidget *widget) override;
    using QProxyStyle::polish;

private:
    void drawToolButton(const QStyleOptionToolButton *option, QPainter *painter, const QWidget *widget) const;
    void drawScrollBar(const QStyleOptionSlider *option, QPainter *painter, const QWidget *widget) const;
    void drawSlider(const QStyleOptionSlider *option, QPainter *painter, const QWidget *widget) const;
    void drawComboBox(const QStyleOptionComboBox *option, QPainter *painter, const QWidget *widget) const;
    void drawSpinBox(const QStyleOptionSpinBox *option, QPainter *painter, const QWidget *widget) const;
    void drawMenuItem(const QStyleOptionMenuItem *option, QPainter *painter, const QWidget *widget) const;
    void drawTab(const QStyleOptionTab *option, QPainter *painter) const;
};
using KQivStyle = KQIVStyle;
using KLiteStyle = KQIVStyle;

/// What a widget offers when it draws through the style in more than one form.
class KStyledWidget {
public:
    virtual ~KStyledWidget() = default;
    virtual int getStyle() const = 0;
};

/// Sizes of a ribbon button and the places of its parts; used by painting, size hints and clicks alike.
struct KToolButtonLayout {
    QSize size; ///< what the button needs
    QRect icon, arrow; ///< arrow: the sign itself
    QRect arrowPart; ///< where a click opens the menu of a split button
    QRect text;
    QStringList lines;

    /// Places the parts in option.rect; with an empty rect only `size` is of use.
    static KToolButtonLayout of(const KStyleOptionToolButton &option);
};

/// A length of the design in whole pixels of this screen.
inline int px(double size) { return qRound(KQIVStyle::dpiScaled(size)); }
/// The height of a row with words: px(size), unless people chose letters that need more.
int rowPx(double size);
