#pragma once
// From values of today to the flat properties of old files. The way back is shape_prop_data.h.
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/text_face.h"
#include "core/drawing/theme.h"
#include "core/store/property_bag.h"

#include <optional>

struct IKDrawingDataMgr;
struct IKFontTable;

namespace drawing {

class AbstractShape;
class AbstractTextFrameProperty;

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

/// For whom something is written.
struct KFlusherContext {
    virtual ~KFlusherContext() = default;

    IKDrawingDataMgr *mediaManager = nullptr;
    IThemeAgent *themeAgent = nullptr;
    AbstractShape *shape = nullptr;
    AbstractShape *firstMaster = nullptr, *secondMaster = nullptr; ///< what a placeholder follows
    int placeholderKind = 0;
    QByteArray imageFormat = "png";
    bool hasUnsupported = false; ///< set when the old format can't hold something

    // What the shape looks like, style and masters included. Null values are not resolved.
    Outline outline;
    Fill fill;
    EffectList effects;
    Shape3D shape3D;
    Scene3D scene3D;
    ShapeStyle style;

    SchemeColorInterpreter colors(const Color *placeholder = nullptr) const;
};

// The bag is made when it is null and there is something to store. The colour, where given, replaces the placeholder
// colour; isExplicit marks the fill as chosen by the user.
struct FillFlusher {
    static void flush(const Fill &fill, const KFlusherContext *context, zav::KPropertyBagRef &bag,
        const Color *placeholder = nullptr, bool isExplicit = true);
};
struct LineFlusher {
    static void flush(const Outline &line, const KFlusherContext *context, zav::KPropertyBagRef &bag,
        const Color *placeholder = nullptr, bool isExplicit = true);
};
struct ShadowFlusher {
    static void flush(const EffectList &effects, const KFlusherContext *context, zav::KPropertyBagRef &bag,
        const Color *placeholder = nullptr);
};
struct Shape3DPropertiesFlusher {
    static void flush(const Shape3D &shape, const KFlusherContext *context, zav::KPropertyBagRef &bag);
};

/// The line that the old format can't draw: gradients and patterns other than plain ones.
bool hasUnSupportLine(const Outline &line, const KFlusherContext *context = nullptr);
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
