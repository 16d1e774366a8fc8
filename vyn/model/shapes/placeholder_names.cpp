#include "vyn/model/shapes/placeholder_names.h"

#include "core/runtime/texts.h"

static const struct {
    const char *name, *key;
} kNames[] = {
    { "Title", "VY_PH_SPNAME_TITLE" },
    { "Text Placeholder", "VY_PH_SPNAME_TEXT_PLACEHOLDER" },
    { "Title", "VY_PH_SPNAME_TITLE" },
    { "Subtitle", "VY_PH_SPNAME_SUBTITLE" },
    { "Date Placeholder", "VY_PH_SPNAME_DATE_PLACEHOLDER" },
    { "Slide Number Placeholder", "VY_PH_SPNAME_SLIDE_NUMBER_PLACEHOLDER" },
    { "Footer Placeholder", "VY_PH_SPNAME_FOOTER_PLACEHOLDER" },
    { "Header Placeholder", "VY_PH_SPNAME_HEADER_PLACEHOLDER" },
    { "Content Placeholder", "VY_PH_SPNAME_CONTENT_PLACEHOLDER" },
    { "Chart Placeholder", "VY_PH_SPNAME_CHART_PLACEHOLDER" },
    { "Table Placeholder", "VY_PH_SPNAME_TABLE_PLACEHOLDER" },
    { "ClipArt Placeholder", "VY_PH_SPNAME_CLIPART_PLACEHOLDER" },
    { "SmartArt Placeholder", "VY_PH_SPNAME_SMARTART_PLACEHOLDER" },
    { "Media Placeholder", "VY_PH_SPNAME_MEDIA_PLACEHOLDER" },
    { "Slide Image Placeholder", "VY_PH_SPNAME_SLIDE_IMAGE_PLACEHOLDER" },
    { "Picture Placeholder", "VY_PH_SPNAME_PICTURE_PLACEHOLDER" },
};

static const auto &rowOf(PlaceholderType type)
{
    return kNames[type >= PlaceholderTitle && type <= PlaceholderPicture ? type : PlaceholderObject];
}

QString placeholderEnglishName(PlaceholderType type)
{
    return QString::fromLatin1(rowOf(type).name);
}

QString placeholderTranslatedName(PlaceholderType type)
{
    return QString::fromUtf16(zrt::kCachedTr("vyn_vyncore", rowOf(type).name, rowOf(type).key));
}
