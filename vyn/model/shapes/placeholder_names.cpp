/*
 * Maps a placeholder type to its English or translated display name through one table, so both
 * lookups share the same fallback.
 */
#include "vyn/model/shapes/placeholder_names.h"

#include "core/runtime/texts.h"

// Indexed by the type's value, so the entries must stay in the enum's order; types out of range
// get PlaceholderObject's.
static const NamedText kNames[] = {
    "Title",
    "Text Placeholder",
    "Title",
    "Subtitle",
    "Date Placeholder",
    "Slide Number Placeholder",
    "Footer Placeholder",
    "Header Placeholder",
    "Content Placeholder",
    "Chart Placeholder",
    "Table Placeholder",
    "ClipArt Placeholder",
    "SmartArt Placeholder",
    "Media Placeholder",
    "Slide Image Placeholder",
    "Picture Placeholder",
};

static const NamedText &nameOf(PlaceholderType type)
{
    return kNames[type >= PlaceholderTitle && type <= PlaceholderPicture ? type : PlaceholderObject];
}

QString placeholderEnglishName(PlaceholderType type)
{
    return QString::fromLatin1(nameOf(type).source);
}

QString placeholderTranslatedName(PlaceholderType type)
{
    return nameOf(type).text();
}
