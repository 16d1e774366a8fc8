#include "vyn/view/painting/slide_painting.h"

#include "core/app/style/draw_help.h"
#include "core/app/style/icon_loader.h"
#include "core/paint/painter_ext.h"

namespace {

struct StyleKey {
    const char *styleClass, *key;
};

constexpr StyleKey kColors[] = {
    { "KDocument", "DocVisualSlide-shadow-color" },
    { "KDocument", "DocVisualSlideBorderColor" },
    { "CommonThemePalette", "zd-box-shadow-large" },
    { "CommonThemePalette", "zd-color-background-base" },
    { "CommonThemePalette", "zd-color-fill-base" },
    { "CommonThemePalette", "zd-color-fill-regular" },
    { "CommonThemePalette", "zd-color-state-pressed" },
    { nullptr, nullptr },
    { "CommonThemePalette", "zd-color-line-medium" },
    { "CommonThemePalette", "zd-color-text-primary" },
    { "CommonThemePalette", "zd-color-text-tertiary" },
    { "CommonThemePalette", "zd-color-state-pressed" },
    { "CommonThemePalette", "zd-box-shadow-middle" },
    { "KVynHandoutMaster", "HandoutMasterSlideBorder" },
};

constexpr StyleKey kMetrics[] = {
    { "KDocument", "DocVisualSlideRadius" },
    { "KDocument", "DocVisualSlide-shadow-x-offset" },
    { "KDocument", "DocVisualSlide-shadow-y-offset" },
    { "KDocument", "DocVisualSlide-shadow-blur" },
    { "KDocument", "DocVisualSlideBorderWidth" },
    { "CommonHint", "zd-box-shadow-large-x-offset" },
    { "CommonHint", "zd-box-shadow-large-y-offset" },
    { "CommonHint", "zd-box-shadow-large-blur" },
    { "KVynSlideNormalNotePage", "NotePageLeftGap" },
    { "KVynSlideNormalNotePage", "NotePageTopGap" },
    { "KVynSlideNormalNotePage", "NotePageFontPointSize" },
    { "KVynSlideNormalNotePage", "NotePageLineSpacingPointSize" },
    { "KVynOutlineSelection", "singleNumWidth" },
    { "KVynOutlineSelection", "singleNumHeight" },
    { "KVynOutlineSelection", "iconWidth" },
    { "KVynOutlineSelection", "iconHeight" },
    { "KVynOutlineSelection", "iconTextGap" },
    { "KVynOutlineSelection", "numIconGap" },
    { "KVynOutlineSelection", "marginLeft" },
    { "KVynOutlineSelection", "marginRight" },
    { "KVynOutlineSelection", "radius" },
    { "KVynThumbnailspanebase", "radius" },
};

template <size_t N> const StyleKey *entry(const StyleKey (&table)[N], int index)
{
    return index >= 0 && index < int(N) && table[index].key ? &table[index] : nullptr;
}

}

QColor getThemeColor(const char *styleClass, const char *key, const QColor &fallback)
{
    return KDrawHelpFunc::getColorFromTheme(nullptr, QLatin1String(styleClass), QLatin1String(key), fallback);
}

int getThemeStyleInt(const char *styleClass, const char *key)
{
    return KDrawHelpFunc::getHintFromTheme(nullptr, QLatin1String(styleClass), QLatin1String(key));
}

QColor getDocVisualSlideColors(int color, const QColor &fallback)
{
    const StyleKey *place = entry(kColors, color);
    return place ? getThemeColor(place->styleClass, place->key, fallback) : fallback;
}

int getDocVisualSlideMetrics(int metric)
{
    const StyleKey *place = entry(kMetrics, metric);
    return place ? getThemeStyleInt(place->styleClass, place->key) : 0;
}

QPainterPath makeRoundedSlidePath(const zpt::PainterExt *painter, const QRectF &rect, double radius)
{
    if (!painter)
        return {};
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

DevicePainting::DevicePainting(zpt::PainterExt *painter)
    : m_painter(painter)
    , m_toDevice(painter->combinedTransform())
{
    painter->save();
    painter->resetTransform();
}

DevicePainting::~DevicePainting()
{
    m_painter->restore();
}
