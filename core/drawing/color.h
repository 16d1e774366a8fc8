#pragma once
#include "core/drawing/angle.h"

#include <QColor>
#include <QVector>

namespace drawing {

/// A colour as files state it: a base of one of six kinds, and transforms that are applied to it in their order.
/// What it looks like depends on the theme; toRgb() tells.
class Color {
public:
    enum Type { TypeRgb, TypeScRgb, TypeHsl, TypeScheme, TypePreset, TypeSystem };

    /// 12 to 15 are resolved through the colour mapping of the slide.
    enum SchemeColor : int {
        Dark1, Light1, Dark2, Light2, Accent1, Accent2, Accent3, Accent4, Accent5, Accent6, Hyperlink, FollowedHyperlink,
        Background1, Text1, Background2, Text2,
        PlaceholderColor, ///< stands for the colour that the user of a theme style gives
        SchemeColorCount
    };

    /// Order and names of the file format, see names().
    enum TransformOperation : int {
        Alpha, AlphaMod, AlphaOff, Blue, BlueMod, BlueOff, Comp, Gamma, Gray, Green, GreenMod, GreenOff, Hue, HueMod,
        HueOff, Inv, InvGamma, Lum, LumMod, LumOff, Red, RedMod, RedOff, Sat, SatMod, SatOff, Shade, Tint,
        TransformCount
    };

    /// Index in the list of colour names, from 0 aliceBlue to 189 yellowGreen, see presetColors().
    enum PresetColor : int { PresetBlack = 7, PresetWhite = 186, PresetLast = 189 };

    /// The desktop's colours by their system index.
    enum SystemColor : int { SystemWindow = 5, SystemWindowText = 8 };

    struct Transform {
        TransformOperation operation;
        double value; ///< 1.0 = 100 %; Hue and HueOff in 1/60000 degree

        friend bool operator==(const Transform &a, const Transform &b)
        {
            return a.operation == b.operation && a.value == b.value;
        }
    };

    /// Tells what a scheme colour stands for. The answer may carry transforms; its own scheme colours are not
    /// followed a second time.
    class InterpretingDelegation {
    public:
        virtual ~InterpretingDelegation() = default;
        virtual Color interpretScheme(SchemeColor color) const = 0;
    };

    /// No colour at all.
    Color() = default;
    explicit Color(SchemeColor color, bool automatic = false);
    Color(SystemColor color, unsigned lastRgb, bool automatic = false);
    explicit Color(PresetColor color, bool automatic = false);
    /// Linear light, 0 to 1.
    Color(double red, double green, double blue, bool automatic = false);

    static Color fromRgb(unsigned rgb, bool automatic = false); ///< 0xRRGGBB; a high byte is ignored
    static Color fromCOLORREF(unsigned bgr, bool automatic = false); ///< 0x00BBGGRR
    /// An invalid colour gives an empty one, which may be automatic, too; translucence becomes an alpha transform.
    static Color fromQColor(const QColor &color, bool automatic = false);

    bool isEmpty() const { return m_kind == None; }
    Type type() const { return isEmpty() ? TypeRgb : Type(m_kind); }
    /// Chosen by the program, not by the user.
    bool isAutoColor() const { return m_automatic; }

    // The setters change the kind and keep the transforms.
    unsigned getRgb() const; ///< 0xRRGGBB; 0 for other kinds, without resolving them
    void setRgb(unsigned rgb);
    void getCrgb(double &red, double &green, double &blue) const;
    void setCrgb(double red, double green, double blue);
    void getHsl(int &hue, double &saturation, double &luminance) const; ///< hue in 1/60000 degree
    void setHsl(int hue, double saturation, double luminance);
    SchemeColor getScheme() const { return SchemeColor(m_index); }
    void setScheme(SchemeColor color);
    PresetColor getPreset() const { return PresetColor(m_index); }
    void setPreset(PresetColor color);
    SystemColor getSystem() const { return SystemColor(m_index); }
    void setSystem(SystemColor color, unsigned lastRgb);
    /// What the colour looked like where the file was written: 0xRRGGBB.
    unsigned systemLastRgb() const { return m_rgb; }

    int transformCount() const { return m_transforms.size(); }
    const QVector<Transform> &transforms() const { return m_transforms; }
    bool getTransform(int index, TransformOperation &operation, double &value) const;
    /// The first transform of that operation.
    bool getTransform(TransformOperation operation, double &value) const;
    void addTransform(TransformOperation operation, double value);
    /// Changes the first one; false when there is none.
    bool setTransformValue(TransformOperation operation, double value);
    /// Changes the first one or appends one.
    void putTransform(TransformOperation operation, double value);
    void removeTransform(TransformOperation operation); ///< all of them

    /// 0 clear to 1 opaque, from the alpha transforms alone.
    double opacity() const;
    /// 1.0 takes the alpha transforms away.
    void setOpacity(double opacity);

    /// With alpha. Invalid when the colour is empty or its scheme colour has no meaning here.
    QColor toRgb(const InterpretingDelegation &scheme) const;
    /// Without a theme: scheme colours are invalid.
    QColor toRgb() const;

    friend bool operator==(const Color &a, const Color &b);
    friend bool operator!=(const Color &a, const Color &b) { return !(a == b); }

private:
    enum Kind : signed char { None = -1 };
    struct Light;

    void setKind(Type type);
    bool toLight(const InterpretingDelegation *scheme, int depth, Light &light) const;

    signed char m_kind = None;
    bool m_automatic = false;
    short m_index = 0; ///< of a scheme, preset or system colour
    unsigned m_rgb = 0;
    double m_part[3] = { 0, 0, 0 }; ///< linear red, green, blue, or hue, saturation, luminance
    QVector<Transform> m_transforms;
};

/// Names in the file format. The lists end with a null name; the index is the value of the enumeration.
const char *const *transformNames();
struct NamedColor {
    const char *name;
    unsigned rgb;
};
const NamedColor *presetColors();
/// Some system indexes have no name: then an empty one.
const NamedColor *systemColors();
/// -1 for an unknown name.
int presetColorFromName(const char *name);
int systemColorFromName(const char *name);

/// The scheme's names, closed by a null name.
struct SchemeColorName {
    const char *name;
    Color::SchemeColor color;
};
extern const SchemeColorName shmClrMap[];

/// The palette of eight slots that scripts and old files know: background, text, second background, second text, two
/// accents, links, followed links.
namespace ColorHelper {
Color::SchemeColor getSchemeColor(int slot);
int getSchemeColor(Color::SchemeColor color); ///< -2 for a colour without a slot
}

/// Between colours and their packed form of one word: 0x00BBGGRR, or a palette slot under the high half 0x0008.
namespace ColorConverter {
constexpr unsigned PaletteFlag = 0x00080000;
Color convert(unsigned packed);
unsigned convert(const Color &color, const Color::InterpretingDelegation &scheme);
}

}
