/*
 * Looks up theme colours and sizes through two tables that turn an enum value into a style class
 * and a key, and helps to paint rounded slides and icons. The two guard classes save the painter
 * when they are made and restore it when they go, so they have to end in the reverse order of
 * their making and before the painter does. Radii come in as device pixels and are converted with
 * the painter's current transform.
 */
#include "vyn/view/painting/slide_painting.h"

#include "core/app/style/draw_help.h"
#include "core/app/style/icon_loader.h"
#include "core/paint/painter_ext.h"

namespace {

struct StyleKey {
    const char *styleClass, *key;
};

// Indexed by DocVisualColor, so the rows keep the order of that enum: PromptColor is 3 and takes
// the fourth row. A value added there needs its row at the same place.
constexpr StyleKey kColors[] = {
    { "KDocument", "DocVisualSlide-shadow-color" },
    { "KDocument", "DocVisualSlideBorderColor" },
    { "CommonThemePalette", "zd-color-background-base" },
    { "CommonThemePalette", "zd-color-text-tertiary" },
    { "CommonThemePalette", "zd-box-shadow-middle" },
    { "KVynHandoutMaster", "HandoutMasterSlideBorder" },
};

// Indexed by DocVisualMetric in the same way; ThumbnailRadius is 7, the eighth row.
constexpr StyleKey kMetrics[] = {
    { "KDocument", "DocVisualSlideRadius" },
    { "KDocument", "DocVisualSlide-shadow-x-offset" },
    { "KDocument", "DocVisualSlide-shadow-y-offset" },
    { "KDocument", "DocVisualSlide-shadow-blur" },
    { "KDocument", "DocVisualSlideBorderWidth" },
    { "KVynSlideNormalNotePage", "NotePageLeftGap" },
    { "KVynSlideNormalNotePage", "NotePageTopGap" },
    { "KVynThumbnailspanebase", "radius" },
};

}

QColor getThemeColor(const char *styleClass, const char *key, const QColor &fallback)
{
    return KDrawHelpFunc::getColorFromTheme(nullptr, QLatin1String(styleClass), QLatin1String(key), fallback);
}

int getThemeStyleInt(const char *styleClass, const char *key)
{
    return KDrawHelpFunc::getHintFromTheme(nullptr, QLatin1String(styleClass), QLatin1String(key));
}

QColor getDocVisualSlideColors(DocVisualColor color, const QColor &fallback)
{
    return getThemeColor(kColors[color].styleClass, kColors[color].key, fallback);
}

int getDocVisualSlideMetrics(DocVisualMetric metric)
{
    return getThemeStyleInt(kMetrics[metric].styleClass, kMetrics[metric].key);
}

QPainterPath makeRoundedSlidePath(const zpt::PainterExt *painter, const QRectF &rect, double radius)
{
    if (!painter)
        return {};
    // The path is built in the painter's units, so the radius has to be brought into them before
    // it is used beside the rectangle.
    const double logical = drawing::transDevice2LogicDistance(radius, painter->combinedTransform());
    return KDrawHelper::getBoundPathF(rect, logical);
}

SlideClipGuard::SlideClipGuard(zpt::PainterExt *painter, const QRectF &rect, double radius)
    : m_painter(painter)
{
    if (!painter)
        return;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    // Intersecting can only narrow a clip that the caller has set, and the destructor's restore
    // brings that one back.
    painter->setClipPath(makeRoundedSlidePath(painter, rect, radius), Qt::IntersectClip);
}

SlideClipGuard::~SlideClipGuard()
{
    if (m_painter)
        m_painter->restore();
}

void drawNamedIcon(zpt::PainterExt *painter, const QString &name, const QRect &rect)
{
    if (painter)
        KIconLoader::instance()->load(name, KIconLoader::Missing::None).paint(painter->painter(), rect);
}

// The combined transform is taken before the reset, which discards the painter's own. What remains
// after the reset is then divided out: if the scale was 6 and 2 remains, map() scales by 3. The
// painter must not be null, here or in the destructor.
KPhGraphics::KPhGraphics(zpt::PainterExt *painter)
    : m_painter(painter)
    , m_toDevice(painter->combinedTransform())
{
    painter->save();
    painter->resetTransform();
    // On scaled screens a unit is still several pixels.
    m_toDevice *= painter->combinedTransform().inverted();
}

KPhGraphics::~KPhGraphics()
{
    m_painter->restore();
}
