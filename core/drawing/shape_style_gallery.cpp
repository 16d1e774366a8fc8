/*
 * Computes the gallery's shape styles from their numbers, and finds the number of a given style by
 * comparing it with the computed ones. A style is a row of kRows combined with a colour of
 * kColors, so no full list is stored. Numbers start at 1, and 0 means that no style fits.
 */
#include "core/drawing/shape_style_gallery.h"

#include "core/base/com_object.h"
#include "core/drawing/theme.h"

using namespace drawing;

namespace {

constexpr Color::SchemeColor kColors[] = { Color::Dark1, Color::Accent1, Color::Accent2, Color::Accent3,
    Color::Accent4, Color::Accent5, Color::Accent6 };
constexpr int ColorCount = 7;

/// Numbers of the theme's styles. Own stands for the colour of the column.
constexpr int Own = -1;
// Indices into the theme's lines, fills and effects, one row for seven numbers. A shade of 1
// leaves the line colour unaltered.
constexpr struct Row {
    unsigned line;
    int lineColor;
    double lineShade;
    unsigned fill;
    int fillColor;
    unsigned effect;
    Color::SchemeColor font;
} kRows[] = {
    { 2, Own, 1, 1, Color::Light1, 0, Color::Dark1 }, // coloured outline
    { 2, Own, 0.5, 1, Own, 0, Color::Light1 }, // coloured fill
    { 3, Color::Light1, 1, 1, Own, 1, Color::Light1 }, // coloured fill, light outline
    { 1, Own, 1, 2, Own, 1, Color::Dark1 }, // subtle
    { 0, Own, 1, 3, Own, 2, Color::Light1 }, // moderate
    { 0, Own, 1, 3, Own, 3, Color::Light1 }, // intense
};

// Numbers run through the colours first: 9 gives row 1 and colour 1, a fill in Accent1 with its
// line shaded to 0.5. The number must be checked beforehand.
ShapeStyle styleOf(int number)
{
    const Row &row = kRows[(number - 1) / ColorCount];
    const Color::SchemeColor own = kColors[(number - 1) % ColorCount];
    const auto color = [own](int stated) { return Color(stated == Own ? own : Color::SchemeColor(stated)); };
    Color line = color(row.lineColor);
    if (row.lineShade < 1)
        line.addTransform(Color::Shade, row.lineShade);
    return { StyleMatrixReference(row.line, line), StyleMatrixReference(row.fill, color(row.fillColor)),
        StyleMatrixReference(row.effect, Color(own)), FontReference(FontMinor, Color(row.font)) };
}

class ShapeStyleHelper : public IKShapeStyleHelper {
    Z_MAP_BEGIN(ShapeStyleHelper)
    Z_ITEM(IKShapeStyleHelper)
    Z_MAP_END
public:
    virtual ~ShapeStyleHelper() = default;

    HRESULT GetStyle(int number, ShapeStyle *out) override
    {
        if (!out || number < 1 || number > Count)
            return E_INVALIDARG;
        *out = styleOf(number);
        return S_OK;
    }
    int GetNumber(const ShapeStyle &style) override
    {
        // Texts of masters keep letters of their own.
        for (int number = 1; number <= Count; ++number) {
            ShapeStyle own = styleOf(number);
            // Taking over the font reference of the given style keeps it out of the comparison.
            own.setFontReference(style.fontReference());
            if (own == style)
                return number;
        }
        return 0;
    }
};

}

HRESULT _TxCreateShapeStyleHelper(IKShapeStyleHelper **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = zbase::KComObject<ShapeStyleHelper>::create();
    return S_OK;
}
