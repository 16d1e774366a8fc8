#pragma once
#include "core/app/gallery/colors.h"
#include "core/drawing/format_item.h"

/// What buttons colour.
struct ColorTarget {
    uint32_t choose, again; ///< commands; 0: none applies the last colour
    KxColorModel::ModelType kind;
    bool isText;
    drawing::Color::SchemeColor standard;
    HRESULT (*put)(const KThemeColorItem &, bool noColor);
    drawing::Color (*get)(FormatItem &);

    /// Null for other commands.
    static const ColorTarget *of(uint32_t command);
    /// That of the first thing selected; empty without one.
    drawing::Color shown() const;
    /// What its buttons apply again, in all windows; an empty one takes the colour away.
    KThemeColorItem &last() const { return lastOf(kind); }
    static KThemeColorItem &lastOf(int kind);
};
