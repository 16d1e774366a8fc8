#pragma once
// What is seen of a fill, a line or effects: the shape's own value, else what the theme or a placeholder says.
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/theme_agent.h"

namespace drawing {

/// A fill with its colours resolved. A cheap value that keeps no shape; made without arguments it is not visible.
class FillFetcher {
public:
    FillFetcher() = default;
    explicit FillFetcher(FillType type)
        : m_fill(type)
    {
    }
    /// `second` counts where `own` says nothing.
    FillFetcher(const SchemeColorInterpreter &scheme, const Fill &own, const Fill &second = Fill());
    /// The second source resolves its colours its own way.
    FillFetcher(const SchemeColorInterpreter &scheme, const Fill &own, const FillFetcher &second);

    FillType type() const { return m_fill.type(); }
    bool isVisible() const;
    /// Nobody says anything about the fill.
    bool isNull() const { return m_fill.isNull(); }
    /// Of a solid fill; for others a colour that stands for the whole: the first stop, the lines of a pattern.
    QColor fillColor() const;
    const Fill &getFill() const { return m_fill; }
    const SchemeColorInterpreter &colorSchemeInterpreter() const { return m_scheme; }
    QColor resolve(const Color &color) const { return color.toRgb(m_scheme); }
    bool rotateWithShape() const { return m_fill.rotateWithShape(); }
    /// No part of what it covers shines through.
    bool isOpaque() const;

protected:
    Fill m_fill;
    SchemeColorInterpreter m_scheme;
};

class GradientFillFetcher : public FillFetcher {
public:
    struct Stop {
        double pos;
        QColor color;
    };
    explicit GradientFillFetcher(const FillFetcher &fill)
        : FillFetcher(fill)
    {
    }
    /// By position, at least two.
    QVector<Stop> stops() const;
    RelativeRectangle focusRectangle() const { return m_fill.focusRectangle(); }
    FillShadeType shadeType() const { return m_fill.shadeType(); }
};

class PatternFillFetcher : public FillFetcher {
public:
    explicit PatternFillFetcher(const FillFetcher &fill)
        : FillFetcher(fill)
    {
    }
    PresetPattern pattern() const { return m_fill.pattern(); }
    QColor foreground() const;
    QColor background() const;
};

class BlipFillFetcher : public FillFetcher {
public:
    /// Tiles by their flips, or one picture stretched over the area.
    enum WrapMode { WrapTile, WrapTileFlipX, WrapTileFlipY, WrapTileFlipXY, WrapClamp, WrapStretch };

    BlipFillFetcher() = default;
    explicit BlipFillFetcher(const FillFetcher &fill)
        : FillFetcher(fill)
    {
    }
    Blip blip() const { return m_fill.blip(); }
    RelativeRectangle sourceRectangle() const { return m_fill.sourceRectangle(); }
};

/// A line with its colours resolved. Each member comes from the line itself, else from the second source.
class OutlineFetcher {
public:
    OutlineFetcher() = default;
    OutlineFetcher(const SchemeColorInterpreter &scheme, const Outline &own, const Outline &second = Outline());
    OutlineFetcher(const SchemeColorInterpreter &scheme, const Outline &own, const OutlineFetcher &second);

    bool isVisible() const { return m_fill.isVisible(); }
    double lineWidth() const; ///< twips
    LineDashType dashType() const { return m_line.dashType(); }
    LineCap endingCap() const { return m_line.endingCap(); }
    LineJoinType joinType() const { return m_line.joinType(); }
    const FillFetcher &fill() const { return m_fill; }
    const Outline &getLine() const { return m_line; }
    /// All members of the chain in one line.
    const Outline &getCombinedOutLine() const { return m_line; }

private:
    Outline m_line;
    FillFetcher m_fill;
};

class EffectListFeather {
public:
    EffectListFeather() = default;
    EffectListFeather(const EffectList &effects, const SchemeColorInterpreter &scheme)
        : m_effects(effects)
        , m_scheme(scheme)
    {
    }
    const EffectList &effects() const { return m_effects; }
    const SchemeColorInterpreter &colorSchemeInterpreter() const { return m_scheme; }
    QColor resolve(const Color &color) const { return color.toRgb(m_scheme); }
    bool hasVisibleEffect(bool all = true) const { return !m_effects.isNull() && m_effects.hasVisibleEffect(all); }

private:
    EffectList m_effects;
    SchemeColorInterpreter m_scheme;
};

}
