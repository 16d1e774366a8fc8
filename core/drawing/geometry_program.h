#pragma once
// Formulas of a geometry, compiled for repeated evaluation.
#include "core/drawing/geometry_2d.h"

namespace drawing {

/// Every name is a slot, so an evaluation is one loop over numbers. Immutable; any thread may use it.
class GeometryProgram {
public:
    explicit GeometryProgram(const GeometryDefinition &definition);

    /// All slots for a shape of this size. Later adjust lists go before earlier ones.
    std::vector<double> evaluate(const QSizeF &size, const AdjustValues &own, const AdjustValues &more = {}) const;

    PathItemList paths(const std::vector<double> &values, const QSizeF &size, double scale) const;
    QRectF textRect(const std::vector<double> &values, double scale) const;
    ConnectionSite site(const std::vector<double> &values, int index, double scale) const;
    int siteCount() const { return int(m_sites.size()); }
    QPointF handle(const std::vector<double> &values, int index, double scale) const;
    int handleCount() const { return int(m_handles.size()); }
    /// What the two directions of a handle drive: positions in defaults(), -1 for none, and their ranges.
    struct HandleInfo {
        bool polar;
        int adjust[2];
        double min[2], max[2];
    };
    HandleInfo handleInfo(const std::vector<double> &values, int index) const;
    AdjustValues dragHandle(const QSizeF &size, const AdjustValues &now, int index, const QPointF &to) const;

    const AdjustValues &defaults() const { return m_defaults; }
    /// The geometry's own name of an adjust value, which may be called "adj" or "adj1"; empty when it has none such.
    QByteArray adjustName(const QByteArray &name) const;
    bool extrusionOk() const;

private:
    /// A slot, or a number when the slot is negative.
    struct Operand {
        double value;
        int slot;
        double operator()(const std::vector<double> &values) const { return slot < 0 ? value : values[size_t(slot)]; }
    };
    struct Guide {
        GuideOperation operation;
        int slot;
        Operand a, b, c;
    };
    struct Path {
        double width, height;
        int fillMode;
        bool stroked, extrusionOk;
        std::vector<Path2D::Command> commands;
        std::vector<Operand> operands;
    };
    struct Direction {
        int adjust; ///< in m_defaults, or -1
        Operand min, max;
    };
    struct Handle {
        bool polar;
        Direction first, second;
        Operand x, y;
    };
    struct Site {
        Operand angle, x, y;
    };

    static double apply(GuideOperation operation, double x, double y, double z);
    static QPainterPath outline(const Path &path, const std::vector<double> &values);

    AdjustValues m_defaults;
    std::vector<int> m_adjustSlots;
    std::vector<Guide> m_guides;
    std::vector<Path> m_paths;
    std::vector<Handle> m_handles;
    std::vector<Site> m_sites;
    Operand m_text[4];
    size_t m_slotCount = 0;
};

/// The built-in shape or warp of this number; a rectangle for a number without one. Read and compiled on first use.
std::shared_ptr<const GeometryProgram> presetProgram(PresetShapeType type);
/// Its formulas, for turning a built-in shape into a free one.
GeometryDefinition presetDefinition(PresetShapeType type);

}
