#pragma once
#include "core/base/ptr.h"
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/theme_agent.h"

#include <array>
#include <memory>
#include <optional>

namespace drawing {

class Geometry2D;
class TextFrameProperty;

/// Number of a style in the theme's lists, from 1 (0 = none), with the colour that replaces its placeholder colour.
class StyleMatrixReference {
public:
    StyleMatrixReference() = default;
    explicit StyleMatrixReference(unsigned index, const Color &color = {})
        : m_index(index)
        , m_color(color)
    {
    }
    virtual ~StyleMatrixReference() = default;

    unsigned index() const { return m_index; }
    void setIndex(unsigned index) { m_index = index; }
    /// Scheme colours are looked up when a delegation is given.
    virtual Color color(const Color::InterpretingDelegation *delegation = nullptr) const;
    void setColor(const Color &color) { m_color = color; }
    bool isEqual(const StyleMatrixReference &other) const
    {
        return m_index == other.m_index && m_color == other.m_color;
    }
    friend bool operator==(const StyleMatrixReference &a, const StyleMatrixReference &b) { return a.isEqual(b); }

private:
    unsigned m_index = 0;
    Color m_color;
};

enum FontCollectionIndex : int { FontNone, FontMajor, FontMinor };

class FontReference {
public:
    explicit FontReference(FontCollectionIndex index = FontNone, const Color &color = {})
        : m_index(index)
        , m_color(color)
    {
    }
    FontCollectionIndex index() const { return m_index; }
    void setIndex(FontCollectionIndex index) { m_index = index; }
    Color color(const Color::InterpretingDelegation *delegation = nullptr) const;
    void setColor(const Color &color) { m_color = color; }
    friend bool operator==(const FontReference &a, const FontReference &b)
    {
        return a.m_index == b.m_index && a.m_color == b.m_color;
    }

private:
    FontCollectionIndex m_index;
    Color m_color;
};

#define DRAWING_SHAPE_STYLE_MEMBERS(M)                                                                                 \
    M(StyleMatrixReference, lineReference, LineReference)                                                              \
    M(StyleMatrixReference, fillReference, FillReference)                                                              \
    M(StyleMatrixReference, effectReference, EffectReference)                                                          \
    M(FontReference, fontReference, FontReference)

struct ShapeStyleData : OptionalRecord<ShapeStyleData> {
    DRAWING_RECORD(DRAWING_SHAPE_STYLE_MEMBERS)
};

/// Where a shape takes from the theme what it does not say itself.
class ShapeStyle : public OptionalValue<ShapeStyleData> {
public:
    ShapeStyle() = default;
    ShapeStyle(const StyleMatrixReference &line, const StyleMatrixReference &fill, const StyleMatrixReference &effect,
        const FontReference &font);

    DRAWING_MEMBERS(DRAWING_SHAPE_STYLE_MEMBERS)

    /// Empty when the style doesn't say; 0 = none.
    std::optional<unsigned> lineIndex() const;
    std::optional<unsigned> fillIndex() const;
    std::optional<unsigned> effectsIndex() const;
    Color lineRefColor() const { return record().lineReference.color(); }
    Color fillRefColor() const { return record().fillReference.color(); }
    Color effectsRefColor() const { return record().effectReference.color(); }
};

class SchemeBase {
public:
    /// Null when unnamed; valid until the name changes.
    const char16_t *name() const;
    void setName(const QString &name) { m_name = name; }
    const QString &nameText() const { return m_name; }

protected:
    SchemeBase() = default;
    ~SchemeBase() = default;

private:
    QString m_name;
};

/// The twelve colours of a theme.
class ThemeColorScheme : public SchemeBase {
public:
    /// 12 to 15 answer by the default mapping; the placeholder colour is empty.
    Color getColor(Color::SchemeColor color) const;
    void setColor(Color::SchemeColor color, const Color &value);
    friend bool operator==(const ThemeColorScheme &a, const ThemeColorScheme &b) { return a.m_colors == b.m_colors; }

private:
    std::array<Color, Color::FollowedHyperlink + 1> m_colors;
};

/// Typefaces by script.
class FontCollection {
public:
    struct Font {
        QString typeface;
        unsigned char panose[10] = {};
        int pitchFamily = 0;
        int charset = 1;

        Font() = default;
        explicit Font(const QString &typeface)
            : typeface(typeface)
        {
        }
        bool hasPanose() const;
        friend bool operator==(const Font &a, const Font &b);
    };
    struct Supplemental {
        QString script, typeface;
        friend bool operator==(const Supplemental &a, const Supplemental &b)
        {
            return a.script == b.script && a.typeface == b.typeface;
        }
    };

    const Font &latinFont() const { return m_latin; }
    const Font &eastAsianFont() const { return m_eastAsian; }
    const Font &complexScriptFont() const { return m_complex; }
    void setLatinFont(const Font &font) { m_latin = font; }
    void setEastAsianFont(const Font &font) { m_eastAsian = font; }
    void setComplexScriptFont(const Font &font) { m_complex = font; }

    /// Script as a tag of four letters, such as "Jpan". Empty when there is none.
    QString typefaceFor(const QString &script) const;
    void addSupplementalFont(const QString &script, const QString &typeface);
    const std::vector<Supplemental> &supplementalFonts() const { return m_supplemental; }

    friend bool operator==(const FontCollection &a, const FontCollection &b);

private:
    Font m_latin, m_eastAsian, m_complex;
    std::vector<Supplemental> m_supplemental;
};

class ThemeFontScheme : public SchemeBase {
public:
    const FontCollection &majorFont() const { return m_major; } ///< headings
    const FontCollection &minorFont() const { return m_minor; } ///< body
    void setMajorFont(const FontCollection &fonts) { m_major = fonts; }
    void setMinorFont(const FontCollection &fonts) { m_minor = fonts; }

private:
    FontCollection m_major, m_minor;
};

/// The styles that shapes refer to by number, from 1. Unknown numbers give null values.
class ThemeFormatScheme : public SchemeBase {
public:
    Fill fillAt(int index) const; ///< from 1001 the background fills
    Fill backgroundFillAt(int index) const; ///< from 1
    Outline lineAt(int index) const;
    EffectList effectAt(int index) const;
    // By the number of the effect style.
    Shape3D shape3dAt(int index) const;
    Scene3D scene3dAt(int index) const;

    int fillCount() const { return int(m_fills.size()); }
    int backgroundFillCount() const { return int(m_backgroundFills.size()); }
    int lineCount() const { return int(m_lines.size()); }
    int effectCount() const { return int(m_effects.size()); }

    void addFill(const Fill &fill) { m_fills.push_back(fill); }
    void addBackgroundFill(const Fill &fill) { m_backgroundFills.push_back(fill); }
    void addLine(const Outline &line) { m_lines.push_back(line); }
    void addEffect(const EffectList &effects) { m_effects.push_back(effects); }
    void addScene3D(int index, const Scene3D &scene);
    void addShape3D(int index, const Shape3D &shape);

private:
    std::vector<Fill> m_fills, m_backgroundFills;
    std::vector<Outline> m_lines;
    std::vector<EffectList> m_effects;
    std::vector<Scene3D> m_scenes;
    std::vector<Shape3D> m_shapes;
};

class ThemeHyperlinkScheme : public SchemeBase {
public:
    enum HyperlinkUnderline : int { Underlined, NotUnderlined };

    explicit ThemeHyperlinkScheme(HyperlinkUnderline underline = Underlined)
        : m_underline(underline)
    {
    }
    HyperlinkUnderline underline() const { return m_underline; }
    void setUnderline(HyperlinkUnderline underline) { m_underline = underline; }

private:
    HyperlinkUnderline m_underline;
};

/// The schemes of one theme, each of which may be missing. A copy shares nothing.
class ThemeBaseStyles {
public:
    ThemeBaseStyles() = default;
    ThemeBaseStyles(const ThemeBaseStyles &other);
    ThemeBaseStyles(ThemeBaseStyles &&) = default;
    ThemeBaseStyles &operator=(ThemeBaseStyles &&) = default;

    const ThemeColorScheme *colorScheme() const { return m_color.get(); }
    const ThemeFontScheme *fontScheme() const { return m_font.get(); }
    const ThemeFormatScheme *formatScheme() const { return m_format.get(); }
    const ThemeHyperlinkScheme *hyperlinkScheme() const { return m_hyperlink.get(); }
    // These take the scheme over.
    void setColorScheme(ThemeColorScheme *scheme) { m_color.reset(scheme); }
    void setFontScheme(ThemeFontScheme *scheme) { m_font.reset(scheme); }
    void setFormatScheme(ThemeFormatScheme *scheme) { m_format.reset(scheme); }
    void setHyperlinkScheme(ThemeHyperlinkScheme *scheme) { m_hyperlink.reset(scheme); }

private:
    std::unique_ptr<ThemeColorScheme> m_color;
    std::unique_ptr<ThemeFontScheme> m_font;
    std::unique_ptr<ThemeFormatScheme> m_format;
    std::unique_ptr<ThemeHyperlinkScheme> m_hyperlink;
};

/// What a new shape looks like. Members that are null say nothing.
class ThemeDefObject {
public:
    enum Kind : int { Shape, Line, TextBox, Export, KindCount };

    ThemeDefObject();
    ThemeDefObject(const ThemeDefObject &);
    ThemeDefObject &operator=(const ThemeDefObject &) = delete;
    virtual ~ThemeDefObject();

    const ShapeStyle &style() const { return m_style; }
    void setStyle(const ShapeStyle &style) { m_style = style; }
    const Fill &fill() const { return m_fill; }
    void setFill(const Fill &fill) { m_fill = fill; }
    const Outline &outline() const { return m_outline; }
    void setOutline(const Outline &outline) { m_outline = outline; }
    const EffectList &effects() const { return m_effects; }
    void setEffects(const EffectList &effects) { m_effects = effects; }
    const Scene3D &scene3D() const { return m_scene; }
    void setScene3D(const Scene3D &scene) { m_scene = scene; }
    const Shape3D &shape3D() const { return m_shape3D; }
    void setShape3D(const Shape3D &shape) { m_shape3D = shape; }
    const Geometry2D &geometry2D() const { return *m_geometry; }
    void setGeometry2D(const Geometry2D &geometry);
    bool isBackgroundFill() const { return m_backgroundFill; }

    /// Null when there is none. Shared: make a new one to change it.
    const std::shared_ptr<TextFrameProperty> &textBoxProperty() const { return m_textBox; }
    void setTextBoxProperty(std::shared_ptr<TextFrameProperty> property) { m_textBox = std::move(property); }
    /// Answers IKTextStyles. No reference.
    IUnknown *lstStyle() const { return m_lstStyle.get(); }
    void setLstStyle(IUnknown *styles) { m_lstStyle = styles; }

private:
    ShapeStyle m_style;
    Fill m_fill;
    Outline m_outline;
    EffectList m_effects;
    Scene3D m_scene;
    Shape3D m_shape3D;
    std::unique_ptr<Geometry2D> m_geometry;
    bool m_backgroundFill = false;
    std::shared_ptr<TextFrameProperty> m_textBox;
    zbase::tv_stdptr<IUnknown> m_lstStyle;
};

/// Default of a text box, with fonts by name so that it can move between documents.
class TextBoxDefault : public ThemeDefObject {
public:
    /// 0 title, 1 subtitle, 2 body, -1 none.
    int textBoxType() const { return m_type; }
    void setTextBoxType(int type) { m_type = type; }

private:
    int m_type = -1;
};

}

/// A theme that masters share. A master never changes the theme it has: it takes a changed copy instead, so that undo
/// can put the old one back.
struct ITheme : IUnknown {
    virtual const char16_t *name() const = 0;
    virtual void setName(const char16_t *name) = 0;
    /// Null when there are none.
    virtual const drawing::ThemeBaseStyles *baseStyles() const = 0;
    /// Takes the styles over.
    virtual void setBaseStyles(drawing::ThemeBaseStyles *styles) = 0;
    /// A copy that shares nothing, with one reference for the caller.
    virtual HRESULT Clone(ITheme **out) const = 0;
    /// Colours and the mapping that belongs to them, both taken over.
    virtual void setColorScheme(drawing::ThemeColorScheme *scheme, drawing::SchemeColorMapping *mapping) = 0;
    virtual const drawing::SchemeColorMapping *colorMapping() const = 0;
    /// By ThemeDefObject::Kind; null when there is none.
    virtual const drawing::ThemeDefObject *defaultObject(int kind) const = 0;
    /// Takes the object over.
    virtual void setDefaultObject(int kind, drawing::ThemeDefObject *object) = 0;
};
Z_NAMED_IID(ITheme)

namespace drawing {

/// ITheme over its parts; the program adds what it needs.
class ThemeImpl : public ITheme {
    Z_MAP_BEGIN(ThemeImpl)
    Z_ITEM(ITheme)
    Z_MAP_END
public:
    ThemeImpl();
    ThemeImpl(const ThemeImpl &);
    virtual ~ThemeImpl();

    const char16_t *name() const override;
    void setName(const char16_t *name) override;
    const ThemeBaseStyles *baseStyles() const override { return m_styles.get(); }
    void setBaseStyles(ThemeBaseStyles *styles) override { m_styles.reset(styles); }
    HRESULT Clone(ITheme **out) const override;
    void setColorScheme(ThemeColorScheme *scheme, SchemeColorMapping *mapping) override;
    const SchemeColorMapping *colorMapping() const override { return m_mapping.get(); }
    const ThemeDefObject *defaultObject(int kind) const override;
    void setDefaultObject(int kind, ThemeDefObject *object) override;

private:
    QString m_name;
    std::unique_ptr<ThemeBaseStyles> m_styles;
    std::unique_ptr<SchemeColorMapping> m_mapping;
    std::shared_ptr<const ThemeDefObject> m_defaults[ThemeDefObject::KindCount];
};

}

enum THEME_VERSION : int { ThemeLegacy = 1, ThemeCurrent = 2, ThemeThird = 3 };

/// The built-in themes.
struct IDefaultThemeSet : IUnknown {
    /// Kept by the set. Null for a version without a theme.
    virtual const ITheme *GetDefaultTheme(THEME_VERSION version) = 0;
    // New schemes for the caller, null for a version without one.
    virtual drawing::ThemeColorScheme *CreateDefaultColorScheme(THEME_VERSION version) = 0;
    virtual drawing::ThemeFontScheme *CreateDefaultFontScheme(THEME_VERSION version) = 0;
    virtual drawing::ThemeFormatScheme *CreateDefaultFormatScheme(THEME_VERSION version) = 0;
};
Z_NAMED_IID(IDefaultThemeSet)

/// Makes themes out of the schemes that the program's subclass builds.
class DefaultThemeSet : public IDefaultThemeSet {
    Z_MAP_BEGIN(DefaultThemeSet)
    Z_ITEM(IDefaultThemeSet)
    Z_MAP_END
public:
    void zimpFinalConstruct() { }
    void zimpFinalRelease();
    const ITheme *GetDefaultTheme(THEME_VERSION version) override;
    drawing::ThemeColorScheme *CreateDefaultColorScheme(THEME_VERSION version) override;
    drawing::ThemeFontScheme *CreateDefaultFontScheme(THEME_VERSION version) override;
    drawing::ThemeFormatScheme *CreateDefaultFormatScheme(THEME_VERSION version) override;
    virtual ~DefaultThemeSet() = default;

protected:
    virtual drawing::ThemeFormatScheme *buildCurrentFormatScheme() = 0;
    virtual drawing::ThemeColorScheme *buildCurrentColorScheme() = 0;
    virtual drawing::ThemeFontScheme *buildCurrentFontScheme() = 0;
    virtual drawing::ThemeFormatScheme *buildLegacyFormatScheme() = 0;
    virtual drawing::ThemeColorScheme *buildLegacyColorScheme() = 0;
    virtual drawing::ThemeFontScheme *buildLegacyFontScheme() = 0;
    virtual drawing::ThemeFormatScheme *buildThirdFormatScheme() { return nullptr; }
    virtual drawing::ThemeColorScheme *buildThirdColorScheme() { return nullptr; }
    virtual drawing::ThemeFontScheme *buildThirdFontScheme() { return nullptr; }

private:
    zbase::tv_stdptr<ITheme> m_themes[3];
};
