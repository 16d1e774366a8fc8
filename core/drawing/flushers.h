#pragma once
// From values of today to the flat properties of old files. The way back is shape_prop_data.h.
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/text_face.h"
#include "core/drawing/theme.h"
#include "core/store/property_bag.h"

#include <optional>

namespace drawing {

class AbstractShape;

/// Values that flat properties are read from. Scheme colours become palette slots where there is one, else plain colours.
struct FlatSource {
    Fill fill;
    Outline line;
    EffectList effects;
    Shape3D shape3D;
    SchemeColorInterpreter colors;

    /// Empty when the values don't say it.
    std::optional<ZVALUE> read(uint32_t id) const;
    /// Stores all properties between the two, both included, that the values say.
    void write(uint32_t first, uint32_t last, zav::KPropertyBagRef &bag) const;
};

/// The line that the old format can't draw: gradients and patterns other than plain ones.
bool hasUnSupportLine(const Outline &line);
/// Lines that run across, or down from the right.
bool isVerticalTypeSupport(TextVerticalType direction);
bool hasUnSupportScene3D(const Scene3D &scene);
bool hasUnSupportShape3D(const Shape3D &shape);

/// The theme that references are looked up in.
class KThemeHelper {
public:
    explicit KThemeHelper(IThemeAgent *agent = nullptr)
        : m_agent(agent)
    {
    }
    IThemeAgent *themeAgent() const { return m_agent; }

private:
    IThemeAgent *m_agent;
};

/// Turns what a theme says into plain values, so that something looks the same under another theme.
struct SourceFormatKeeper {
    /// Plain colours instead of scheme colours; the colour replaces the placeholder colour.
    static Color convertColor(const Color &color, const Color *placeholder, const KThemeHelper &theme);
    static Fill convertThemeFill(const Fill &fill, const Color *placeholder, const KThemeHelper &theme);
    static Fill fillRef2Fill(const StyleMatrixReference &reference, const KThemeHelper &theme);
    static Outline convertThemeLine(const Outline &line, const Color *placeholder, const KThemeHelper &theme);
    static Outline lineRef2Line(const StyleMatrixReference &reference, const KThemeHelper &theme);
    static EffectList convertThemeEffects(
        const EffectList &effects, const Color *placeholder, const KThemeHelper &theme);
    static EffectList effectRef2Effects(const StyleMatrixReference &reference, const KThemeHelper &theme);
    /// The whole shape: its look is stated by itself afterwards, and its style is gone but for the font.
    static void convertShape(AbstractShape &shape);
};

}
