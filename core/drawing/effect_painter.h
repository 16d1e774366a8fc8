#pragma once
// Shadows, glows, reflections and soft edges of anything that can be painted: a shape, a group, a table.
#include "core/drawing/fetcher.h"

#include <QByteArray>
#include <QImage>
#include <QRectF>
#include <QTransform>

#include <functional>

class QPainter;

namespace drawing {

/// What has effects. All in its own coordinates, twips.
struct EffectSource {
    QRectF box; ///< without line; scaled shadows stand on its edges
    QRectF bounds; ///< all that is painted without effects
    double rotation = 0; ///< the turn and flips with which it is shown, for effects that don't follow them
    bool flipH = false, flipV = false;

    /// Paints everything as it looks.
    std::function<void(QPainter *)> look;
    /// The same in two parts, where text is painted that soft edges leave alone. Else empty.
    std::function<void(QPainter *)> body, text;
    /// Paints where it is opaque, in any opaque colour. Empty: the look is used.
    std::function<void(QPainter *)> silhouette;
    /// Names what the silhouette shows, so that what is made from it can be found again. Empty: made each time.
    QByteArray silhouetteKey;
    bool opaque = true; ///< nothing below it shines through
};

/// Paints the effects below the source: shadow, glow, reflection.
class EffectPainter {
public:
    EffectPainter(const EffectSource &source, const EffectListFeather &effects)
        : m_source(source)
        , m_effects(effects)
    {
    }

    void paintOuterShadow(QPainter *painter) const;
    void paintGlow(QPainter *painter) const;
    void paintReflection(QPainter *painter) const;
    /// On top of the fill.
    void paintInnerShadow(QPainter *painter) const;
    /// The look itself, with soft edges or blurred where the effects say so.
    void paintLook(QPainter *painter) const;
    /// Whether paintLook does more than painting the look.
    static bool changesLook(const EffectList &effects);

    /// What the effects and the source cover.
    QRectF bounds() const;

private:
    /// A soft picture and the place that it covers.
    struct Mask {
        QImage image;
        QRectF place;
    };
    enum class MaskKind : char { Shadow = 's', Glow = 'w', Inner = 'i', Soft = 'e' };

    Mask mask(const QPainter *painter, MaskKind kind, double blur, const QColor &color, const QPointF &offset = {}) const;
    QTransform placing(const QPointF &offset, double scaleX, double scaleY, double skewX, double skewY, int alignment,
        bool rotateWithShape) const;
    QTransform shadowPlace(const OuterShadowEffect &shadow) const;
    QTransform reflectionPlace(const ReflectionEffect &reflection) const;

    const EffectSource &m_source;
    const EffectListFeather &m_effects;
};

/// A preset shadow as one with scale, skew and blur; null without such an effect.
const OuterShadowEffect *effectiveShadow(const EffectList &effects, OuterShadowEffect &storage);

}
