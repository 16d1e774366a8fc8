/*
 * Looks up and stores the colours, fonts, numbered styles and default objects of a theme, and
 * makes the built-in themes on demand. Shapes name styles by numbers from 1; these are turned into
 * places in the lists here, and a number without a style gives a null value. Schemes and mappings
 * have one owner and are duplicated with their theme, while default objects are constant and
 * shared between copies. DefaultThemeSet gets its schemes from a subclass, wraps them in a
 * ThemeImpl at the first request and keeps that until its final release.
 */
#include "core/drawing/theme.h"

#include "core/base/com_object.h"
#include "core/base/file_units.h"
#include "core/drawing/geometry_2d.h"

#include <algorithm>

namespace drawing {

namespace {

// Only scheme colours need the delegation; others come back unchanged, as do all colours when
// there is none.
Color interpreted(const Color &color, const Color::InterpretingDelegation *delegation)
{
    if (!delegation || color.type() != Color::TypeScheme || color.isEmpty())
        return color;
    Color answer = delegation->interpretScheme(color.getScheme());
    // The transforms of the reference go on top of those that the answer brings along. An empty
    // answer stays empty, so that callers can still see that nothing was found.
    if (!answer.isEmpty()) {
        for (const Color::Transform &t : color.transforms())
            answer.addTransform(t.operation, t.value);
    }
    return answer;
}

/// Styles count from 1; what is not there is null.
template <class T>
T styleAt(const std::vector<T> &styles, int index)
{
    // The size is cast to int so that a negative index isn't compared as a huge unsigned number.
    return index >= 1 && index <= int(styles.size()) ? styles[size_t(index - 1)] : T();
}

// Puts a style at its number and fills gaps with null values: number 3 in an empty list makes
// three entries, the first two null. A number already in use is overwritten. Numbers outside 1 to
// 1000 are ignored, which also bounds how far the list can grow.
template <class T>
void putStyle(std::vector<T> &styles, int index, const T &value)
{
    constexpr int Limit = 1000; // where the numbers of background fills begin
    if (index < 1 || index > Limit)
        return;
    if (int(styles.size()) < index)
        styles.resize(size_t(index));
    styles[size_t(index - 1)] = value;
}

template <class T>
std::unique_ptr<T> copied(const std::unique_ptr<T> &other)
{
    return other ? std::make_unique<T>(*other) : nullptr;
}

}

Color StyleMatrixReference::color(const Color::InterpretingDelegation *delegation) const
{
    return interpreted(m_color, delegation);
}

Color FontReference::color(const Color::InterpretingDelegation *delegation) const
{
    return interpreted(m_color, delegation);
}

ShapeStyle::ShapeStyle(const StyleMatrixReference &line, const StyleMatrixReference &fill,
    const StyleMatrixReference &effect, const FontReference &font)
{
    setLineReference(line);
    setFillReference(fill);
    setEffectReference(effect);
    setFontReference(font);
}

// The index alone couldn't tell a missing reference from one that says none, since a fresh
// reference has index 0 as well.
std::optional<unsigned> ShapeStyle::lineIndex() const
{
    return hasLineReference() ? std::optional(record().lineReference.index()) : std::nullopt;
}

std::optional<unsigned> ShapeStyle::fillIndex() const
{
    return hasFillReference() ? std::optional(record().fillReference.index()) : std::nullopt;
}

std::optional<unsigned> ShapeStyle::effectsIndex() const
{
    return hasEffectReference() ? std::optional(record().effectReference.index()) : std::nullopt;
}

// A null name and an empty one differ: the latter gives a pointer to an empty text. The pointer
// leads into m_name itself.
const char16_t *SchemeBase::name() const
{
    return m_name.isNull() ? nullptr : reinterpret_cast<const char16_t *>(m_name.utf16());
}

Color ThemeColorScheme::getColor(Color::SchemeColor color) const
{
    color = SchemeColorMapping::defaultMapping().mapColor(color);
    return color >= 0 && color < int(m_colors.size()) ? m_colors[size_t(color)] : Color();
}

void ThemeColorScheme::setColor(Color::SchemeColor color, const Color &value)
{
    // The same mapping as in getColor, so that a colour set under one of the mapped numbers is
    // found again under it. What still lies outside the array is ignored.
    color = SchemeColorMapping::defaultMapping().mapColor(color);
    if (color >= 0 && color < int(m_colors.size()))
        m_colors[size_t(color)] = value;
}

// Ten zero bytes, the initial state, count as not given.
bool FontCollection::Font::hasPanose() const
{
    return std::any_of(std::begin(panose), std::end(panose), [](unsigned char c) { return c != 0; });
}

bool operator==(const FontCollection::Font &a, const FontCollection::Font &b)
{
    // The panose bytes are a plain array, for which == would compare addresses, so they are
    // compared one by one.
    return a.typeface == b.typeface && a.pitchFamily == b.pitchFamily && a.charset == b.charset
        && std::equal(std::begin(a.panose), std::end(a.panose), std::begin(b.panose));
}

// The first entry for a script wins. Adding another for the same script doesn't replace it, though
// it makes the collections unequal.
QString FontCollection::typefaceFor(const QString &script) const
{
    for (const Supplemental &font : m_supplemental) {
        if (font.script == script)
            return font.typeface;
    }
    return {};
}

void FontCollection::addSupplementalFont(const QString &script, const QString &typeface)
{
    m_supplemental.push_back({ script, typeface });
}

bool operator==(const FontCollection &a, const FontCollection &b)
{
    return a.m_latin == b.m_latin && a.m_eastAsian == b.m_eastAsian && a.m_complex == b.m_complex
        && a.m_supplemental == b.m_supplemental;
}


// With background fills from 1001 on, 1001 becomes background fill 1 and 1002 number 2, while 3 is
// the third ordinary fill.
Fill ThemeFormatScheme::fillAt(int index) const
{
    return index >= FirstBackgroundFill ? backgroundFillAt(index - FirstBackgroundFill + 1) : styleAt(m_fills, index);
}

Fill ThemeFormatScheme::backgroundFillAt(int index) const
{
    return styleAt(m_backgroundFills, index);
}

Outline ThemeFormatScheme::lineAt(int index) const
{
    return styleAt(m_lines, index);
}

EffectList ThemeFormatScheme::effectAt(int index) const
{
    return styleAt(m_effects, index);
}

Shape3D ThemeFormatScheme::shape3dAt(int index) const
{
    return styleAt(m_shapes, index);
}

Scene3D ThemeFormatScheme::scene3dAt(int index) const
{
    return styleAt(m_scenes, index);
}

// Takes a number, unlike addEffect, because not every effect style has a scene. Scenes and shapes
// thus keep the numbers of their effects even with gaps between.
void ThemeFormatScheme::addScene3D(int index, const Scene3D &scene)
{
    putStyle(m_scenes, index, scene);
}

void ThemeFormatScheme::addShape3D(int index, const Shape3D &shape)
{
    putStyle(m_shapes, index, shape);
}

ThemeBaseStyles::ThemeBaseStyles(const ThemeBaseStyles &other)
    : m_color(copied(other.m_color))
    , m_font(copied(other.m_font))
    , m_format(copied(other.m_format))
    , m_hyperlink(copied(other.m_hyperlink))
{
}

// m_geometry is never null: geometry2D(), setGeometry2D() and the copy constructor dereference it
// without a test.
ThemeDefObject::ThemeDefObject()
    : m_geometry(std::make_unique<Geometry2D>())
{
}

// Written out because m_geometry can't be copied by itself; a new member must be added here too,
// or copies lose it. The text box property and the list styles remain shared with the original.
ThemeDefObject::ThemeDefObject(const ThemeDefObject &other)
    : m_style(other.m_style)
    , m_fill(other.m_fill)
    , m_outline(other.m_outline)
    , m_effects(other.m_effects)
    , m_scene(other.m_scene)
    , m_shape3D(other.m_shape3D)
    , m_geometry(std::make_unique<Geometry2D>(*other.m_geometry))
    , m_backgroundFill(other.m_backgroundFill)
    , m_textBox(other.m_textBox)
    , m_lstStyle(other.m_lstStyle)
{
}

// Defined here, where Geometry2D is complete, as unique_ptr needs that to delete it.
ThemeDefObject::~ThemeDefObject() = default;

void ThemeDefObject::setGeometry2D(const Geometry2D &geometry)
{
    *m_geometry = geometry;
}

ThemeImpl::ThemeImpl() = default;

ThemeImpl::ThemeImpl(const ThemeImpl &other)
    : m_name(other.m_name)
    , m_styles(copied(other.m_styles))
    , m_mapping(copied(other.m_mapping))
{
    // Copies the pointers only. That is enough, since the objects are const and setDefaultObject
    // exchanges the pointer in one theme without touching the others.
    std::copy(std::begin(other.m_defaults), std::end(other.m_defaults), std::begin(m_defaults));
}

ThemeImpl::~ThemeImpl() = default;

const char16_t *ThemeImpl::name() const
{
    return m_name.isNull() ? nullptr : reinterpret_cast<const char16_t *>(m_name.utf16());
}

// Copies the text. Null makes the name null again, so name() returns null too.
void ThemeImpl::setName(const char16_t *name)
{
    m_name = name ? QString::fromUtf16(name) : QString();
}

HRESULT ThemeImpl::Clone(ITheme **out) const
{
    if (!out)
        return E_POINTER;
    *out = zbase::KComObject<ThemeImpl>::create(*this);
    return S_OK;
}

// Makes the styles if there are none yet; otherwise the fonts, formats and hyperlinks stay. The
// mapping is always replaced along with the colours, so null removes the old one. Pointers got
// earlier to either are invalid afterwards.
void ThemeImpl::setColorScheme(ThemeColorScheme *scheme, SchemeColorMapping *mapping)
{
    if (!m_styles)
        m_styles = std::make_unique<ThemeBaseStyles>();
    m_styles->setColorScheme(scheme);
    m_mapping.reset(mapping);
}

const ThemeDefObject *ThemeImpl::defaultObject(int kind) const
{
    return kind >= 0 && kind < ThemeDefObject::KindCount ? m_defaults[kind].get() : nullptr;
}

void ThemeImpl::setDefaultObject(int kind, ThemeDefObject *object)
{
    // Owned before the kind is tested, so that an object of an unknown kind is deleted rather than
    // leaked.
    std::shared_ptr<const ThemeDefObject> owned(object);
    if (kind >= 0 && kind < ThemeDefObject::KindCount)
        m_defaults[kind] = std::move(owned);
}

}

using drawing::ThemeColorScheme;
using drawing::ThemeFontScheme;
using drawing::ThemeFormatScheme;

void DefaultThemeSet::zimpFinalRelease()
{
    for (auto &theme : m_themes)
        theme.reset();
}

const ITheme *DefaultThemeSet::GetDefaultTheme(THEME_VERSION version)
{
    if (version < ThemeLegacy || version > ThemeThird)
        return nullptr;
    // Version 1 has slot 0. A theme made once is returned again, and the caller gets no reference
    // of its own.
    auto &theme = m_themes[version - ThemeLegacy];
    if (theme)
        return theme.get();
    auto styles = std::make_unique<drawing::ThemeBaseStyles>();
    styles->setColorScheme(CreateDefaultColorScheme(version));
    styles->setFontScheme(CreateDefaultFontScheme(version));
    styles->setFormatScheme(CreateDefaultFormatScheme(version));
    // One scheme is enough for a theme. With none, nothing is kept, so the next call asks the
    // subclass again.
    if (!styles->colorScheme() && !styles->fontScheme() && !styles->formatScheme())
        return nullptr;
    // attach takes over the reference that create gives, without adding one.
    theme.attach(zbase::KComObject<drawing::ThemeImpl>::create());
    // The theme is called after its colour scheme. The name is read while styles still owns the
    // schemes; release() then hands them to the theme.
    if (styles->colorScheme())
        theme->setName(styles->colorScheme()->name());
    theme->setBaseStyles(styles.release());
    return theme.get();
}

// Defines one CreateDefault function for each kind of scheme. ColorScheme as Part, for example,
// gives CreateDefaultColorScheme, which calls buildCurrentColorScheme for ThemeCurrent. Each call
// builds anew, and other versions give null.
#define DISPATCH(Scheme, Part)                                                                                         \
    Scheme *DefaultThemeSet::CreateDefault##Part(THEME_VERSION version)                                                \
    {                                                                                                                  \
        return version == ThemeCurrent ? buildCurrent##Part()                                                          \
            : version == ThemeLegacy   ? buildLegacy##Part()                                                           \
            : version == ThemeThird    ? buildThird##Part()                                                            \
                                       : nullptr;                                                                      \
    }
DISPATCH(ThemeColorScheme, ColorScheme)
DISPATCH(ThemeFontScheme, FontScheme)
DISPATCH(ThemeFormatScheme, FormatScheme)
#undef DISPATCH
