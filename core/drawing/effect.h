#pragma once
#include "core/drawing/fill.h"

#include <memory>
#include <tuple>
#include <vector>

class QVariant;

namespace drawing {

enum EffectType : int {
    EffectAlphaBiLevel = 1, EffectAlphaCeiling, EffectAlphaFloor, EffectAlphaInverse, EffectAlphaMod, EffectAlphaModFix,
    EffectAlphaOutset, EffectAlphaReplace, EffectBiLevel, EffectBlur, EffectColorChange, EffectColorReplace,
    EffectDuotone, EffectContainer, EffectReference, EffectFillOverlay, EffectGlow, EffectGrayscale, EffectHsl,
    EffectInnerShadow, EffectLuminance, EffectOuterShadow, EffectPresetShadow, EffectReflection, EffectRelativeOffset,
    EffectSoftEdges, EffectTint, EffectTransform, EffectBlend
};

/// Real fields of effects count as equal within this distance.
bool effectValueEqual(double a, double b);

/// One effect on a shape, its text or a picture.
class AbstractEffect {
public:
    virtual ~AbstractEffect() = default;
    virtual EffectType type() const = 0;
    /// A new effect of the same type and contents; the caller owns it.
    virtual AbstractEffect *clone() const = 0;
    /// Parameters that scripts reach by number, from 0.
    virtual int paraCount() const { return 0; }
    virtual bool getPara(int index, QVariant &value) const;
    virtual bool setParaValue(int index, const QVariant &value);
    virtual bool isEqual(const AbstractEffect &other) const = 0;

    friend bool operator==(const AbstractEffect &a, const AbstractEffect &b) { return a.isEqual(b); }
    friend bool operator!=(const AbstractEffect &a, const AbstractEffect &b) { return !a.isEqual(b); }
};

namespace detail {
template <class T>
bool sameEffectField(const T &a, const T &b)
{
    return a == b;
}
inline bool sameEffectField(double a, double b)
{
    return effectValueEqual(a, b);
}
template <class... T>
bool sameEffectFields(const std::tuple<T...> &a, const std::tuple<T...> &b)
{
    return std::apply(
        [&](const auto &...x) {
            return std::apply([&](const auto &...y) { return (sameEffectField(x, y) && ...); }, b);
        },
        a);
}
}

/// Gives effect class E its type, clone and equality; E::fields() ties its fields together.
template <class E, EffectType Type>
class EffectOf : public AbstractEffect {
public:
    static constexpr EffectType TypeCode = Type;

    EffectType type() const override { return Type; }
    AbstractEffect *clone() const override { return new E(static_cast<const E &>(*this)); }
    bool isEqual(const AbstractEffect &other) const override
    {
        return other.type() == Type
            && detail::sameEffectFields(static_cast<const E &>(*this).fields(), static_cast<const E &>(other).fields());
    }
};

// Lengths in EMU, fractions 1.0 = 100 %.

struct BlurEffect : EffectOf<BlurEffect, EffectBlur> {
    double radius = 0;
    bool grow = true; ///< the blur spreads beyond the shape's bounds
    auto fields() const { return std::tie(radius, grow); }
};

enum BlendMode : int { BlendOver, BlendMultiply, BlendScreen, BlendDarken, BlendLighten };

struct FillOverlayEffect : EffectOf<FillOverlayEffect, EffectFillOverlay> {
    Fill fill;
    BlendMode blend = BlendOver;
    auto fields() const { return std::tie(fill, blend); }
};

struct GlowEffect : EffectOf<GlowEffect, EffectGlow> {
    Color color;
    double radius = 0;
    auto fields() const { return std::tie(color, radius); }
};

struct InnerShadowEffect : EffectOf<InnerShadowEffect, EffectInnerShadow> {
    Color color;
    double blurRadius = 0;
    double distance = 0;
    PositiveFixedAngle direction;
    auto fields() const { return std::tie(color, blurRadius, distance, direction); }
};

struct OuterShadowEffect : EffectOf<OuterShadowEffect, EffectOuterShadow> {
    Color color;
    double blurRadius = 0;
    double distance = 0;
    PositiveFixedAngle direction;
    double horizontalScale = 1, verticalScale = 1;
    Angle horizontalSkew, verticalSkew;
    RectangleAlignment alignment = AlignBottom; ///< the point that scale and skew leave in place
    bool rotateWithShape = true;
    auto fields() const
    {
        return std::tie(color, blurRadius, distance, direction, horizontalScale, verticalScale, horizontalSkew,
            verticalSkew, alignment, rotateWithShape);
    }
};

struct PresetShadowEffect : EffectOf<PresetShadowEffect, EffectPresetShadow> {
    Color color;
    int preset = 0; ///< 0 to 19
    double distance = 0;
    PositiveFixedAngle direction;
    auto fields() const { return std::tie(color, preset, distance, direction); }
};

struct ReflectionEffect : EffectOf<ReflectionEffect, EffectReflection> {
    double blurRadius = 0;
    double startOpacity = 1, startPosition = 0;
    double endOpacity = 0, endPosition = 1;
    double distance = 0;
    PositiveFixedAngle direction;
    PositiveFixedAngle fadeDirection { 90 * Angle::PerDegree };
    double horizontalScale = 1, verticalScale = 1; ///< -1 mirrors
    Angle horizontalSkew, verticalSkew;
    RectangleAlignment alignment = AlignBottom;
    bool rotateWithShape = true;
    auto fields() const
    {
        return std::tie(blurRadius, startOpacity, startPosition, endOpacity, endPosition, distance, direction,
            fadeDirection, horizontalScale, verticalScale, horizontalSkew, verticalSkew, alignment, rotateWithShape);
    }
};

struct SoftEdgesEffect : EffectOf<SoftEdgesEffect, EffectSoftEdges> {
    double radius = 0;
    auto fields() const { return std::tie(radius); }
};

// Effects on pictures.

struct AlphaModulateFixedEffect : EffectOf<AlphaModulateFixedEffect, EffectAlphaModFix> {
    explicit AlphaModulateFixedEffect(double amount = 1)
        : amount(amount)
    {
    }
    double amount;
    auto fields() const { return std::tie(amount); }
};

struct BiLevelEffect : EffectOf<BiLevelEffect, EffectBiLevel> {
    explicit BiLevelEffect(double threshold = 0.5)
        : threshold(threshold)
    {
    }
    double threshold;
    auto fields() const { return std::tie(threshold); }
};

struct ColorChangeEffect : EffectOf<ColorChangeEffect, EffectColorChange> {
    Color from, to;
    bool useAlpha = true;
    auto fields() const { return std::tie(from, to, useAlpha); }
};

struct ColorReplaceEffect : EffectOf<ColorReplaceEffect, EffectColorReplace> {
    Color color;
    auto fields() const { return std::tie(color); }
};

struct DuotoneEffect : EffectOf<DuotoneEffect, EffectDuotone> {
    Color dark, light;
    auto fields() const { return std::tie(dark, light); }
};

struct GrayscaleEffect : EffectOf<GrayscaleEffect, EffectGrayscale> {
    auto fields() const { return std::tuple<>(); }
};

struct HslEffect : EffectOf<HslEffect, EffectHsl> {
    PositiveFixedAngle hue;
    double saturation = 0, luminance = 0;
    auto fields() const { return std::tie(hue, saturation, luminance); }
};

struct LuminanceEffect : EffectOf<LuminanceEffect, EffectLuminance> {
    explicit LuminanceEffect(double brightness = 0, double contrast = 0)
        : brightness(brightness)
        , contrast(contrast)
    {
    }
    double brightness, contrast; ///< -1 to 1
    auto fields() const { return std::tie(brightness, contrast); }
};

struct TintEffect : EffectOf<TintEffect, EffectTint> {
    PositiveFixedAngle hue;
    double amount = 0;
    auto fields() const { return std::tie(hue, amount); }
};

/// One of the simple alpha effects: bi-level, ceiling, floor, inverse or replace. What their one number means depends
/// on the type.
class AlphaEffect : public AbstractEffect {
public:
    explicit AlphaEffect(EffectType type, double amount = 0)
        : amount(amount)
        , m_type(type)
    {
    }
    EffectType type() const override { return m_type; }
    AlphaEffect *clone() const override { return new AlphaEffect(*this); }
    bool isEqual(const AbstractEffect &other) const override
    {
        return other.type() == m_type && effectValueEqual(amount, static_cast<const AlphaEffect &>(other).amount);
    }

    double amount;

private:
    EffectType m_type;
};

/// An ordered list of effects. Copies share the effects, which never change: replace one to alter it.
class Effects {
public:
    int count() const { return int(m_effects.size()); }
    bool isEmpty() const { return m_effects.empty(); }
    /// Null out of range; valid until the list changes.
    const AbstractEffect *item(int index) const;

    /// These take the effect over.
    void append(AbstractEffect *effect);
    void insert(int index, AbstractEffect *effect);
    /// Takes the place of the first effect of its type, else goes to the end.
    void replaceFirst(AbstractEffect *effect);
    void remove(int index);
    void removeAll(EffectType type);
    void clear() { m_effects.clear(); }

    /// -1 when there is none.
    int indexOf(EffectType type) const;
    const AbstractEffect *findFirst(EffectType type) const { return item(indexOf(type)); }
    template <class E>
    const E *find() const
    {
        return static_cast<const E *>(findFirst(E::TypeCode));
    }

    friend bool operator==(const Effects &a, const Effects &b);
    friend bool operator!=(const Effects &a, const Effects &b) { return !(a == b); }

private:
    std::vector<std::shared_ptr<const AbstractEffect>> m_effects;
};

/// A graph of effects: branches that are laid over each other, or a chain.
class EffectDag {
public:
    enum Type : int { Siblings = 0, Tree = 1 };

    explicit EffectDag(Type type = Siblings)
        : type(type)
    {
    }
    friend bool operator==(const EffectDag &a, const EffectDag &b)
    {
        return a.type == b.type && a.name == b.name && a.members == b.members;
    }
    friend bool operator!=(const EffectDag &a, const EffectDag &b) { return !(a == b); }

    Type type;
    QString name;
    Effects members;
};

struct EffectContainerEffect : EffectOf<EffectContainerEffect, EffectContainer> {
    EffectContainerEffect() = default;
    explicit EffectContainerEffect(const EffectDag &dag)
        : dag(dag)
    {
    }
    EffectDag dag;
    auto fields() const { return std::tie(dag); }
};

/// Stands for what the effect starts from, such as the fill or the whole shape.
struct EffectRefEffect : EffectOf<EffectRefEffect, EffectReference> {
    explicit EffectRefEffect(int reference = 0)
        : reference(reference)
    {
    }
    int reference;
    auto fields() const { return std::tie(reference); }
};

/// Owns one effect or none; a copy owns a copy.
template <class E>
class EffectHolder {
public:
    EffectHolder() = default;
    EffectHolder(const EffectHolder &other)
        : m_effect(other.m_effect ? std::make_unique<E>(*other.m_effect) : nullptr)
    {
    }
    EffectHolder &operator=(const EffectHolder &other)
    {
        m_effect = other.m_effect ? std::make_unique<E>(*other.m_effect) : nullptr;
        return *this;
    }
    const E *get() const { return m_effect.get(); }
    E &make()
    {
        if (!m_effect)
            m_effect = std::make_unique<E>();
        return *m_effect;
    }
    void reset() { m_effect.reset(); }
    friend bool operator==(const EffectHolder &a, const EffectHolder &b)
    {
        return a.m_effect && b.m_effect ? *a.m_effect == *b.m_effect : !a.m_effect && !b.m_effect;
    }

private:
    std::unique_ptr<E> m_effect;
};

/// The effects that a shape or text has at most one of each.
#define DRAWING_EFFECT_LIST(M)                                                                                         \
    M(BlurEffect, Blur)                                                                                                \
    M(FillOverlayEffect, FillOverlay)                                                                                  \
    M(GlowEffect, Glow)                                                                                                \
    M(InnerShadowEffect, InnerShadow)                                                                                  \
    M(OuterShadowEffect, OuterShadow)                                                                                  \
    M(PresetShadowEffect, PresetShadow)                                                                                \
    M(ReflectionEffect, Reflection)                                                                                    \
    M(SoftEdgesEffect, SoftEdges)

struct EffectListData final : ZavAtomData {
    bool isEqual(const ZavAtomData *other) const override;
    ZavAtomData *clone() const override { return new EffectListData(*this); }

#define M(E, Name) EffectHolder<E> Name;
    DRAWING_EFFECT_LIST(M)
#undef M
};

/// Null: nothing is said, a theme may decide. Present but empty: no effects.
class EffectList : public ZavAtomWrapper<EffectListData> {
public:
    /// Present but empty.
    static const EffectList &defaultEffect();

    // hasGlow(), getGlow() (null when absent, valid until the list changes), setGlow(), mutableGlow(), removeGlow() …
#define M(E, Name)                                                                                                     \
    bool has##Name() const { return get##Name(); }                                                                     \
    const E *get##Name() const { return isNull() ? nullptr : data()->Name.get(); }                                     \
    void set##Name(const E &effect) { edit()->Name.make() = effect; }                                                  \
    E &mutable##Name() { return edit()->Name.make(); }                                                                 \
    void remove##Name()                                                                                                \
    {                                                                                                                  \
        if (has##Name())                                                                                               \
            edit()->Name.reset();                                                                                      \
    }
    DRAWING_EFFECT_LIST(M)
#undef M

    /// A preset shadow, the kind that old programs know.
    bool isEmpty() const;
    /// Whether an effect shows. Blur and fill overlay count only on request.
    bool hasVisibleEffect(bool all = true) const;
};

}
