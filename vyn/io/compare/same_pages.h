#pragma once
// Whether pages, formats of texts or themes look the same. Names and numbers of shapes don't count, and what rounding makes
// of a value is no difference.

struct IKTextStyles;
struct ISlideBase;
struct ITheme;

/// The same background and the same shapes in the same order. The pages may be of two presentations.
bool IsSamePageData(ISlideBase *first, ISlideBase *second);
/// For a kind of text (TextStyleType).
bool IsSameTextStyles(IKTextStyles *first, IKTextStyles *second, int type);
/// Colours, fonts and formats.
bool IsSameTheme(ITheme *first, ITheme *second);
