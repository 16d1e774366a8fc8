#pragma once
#include <QRectF>

#include <string_view>
#include <vector>

/// What the formulas of animations count with: where the object lies, as parts of the slide, and how far the time went.
/// "#ppt_x" is where it lies, "ppt_x" where it is by now.
struct FormulaValues {
    QRectF place;
    double progress = 0;
    QRectF present {}; ///< where earlier effects left it; the same as place when null
};

/// A formula such as "#ppt_x+(cos(2*pi*$)*0.1)", made once and counted for each frame.
class AnimationFormula {
public:
    AnimationFormula() = default;
    /// Stays empty when it can't be understood.
    explicit AnimationFormula(std::string_view text);
    explicit AnimationFormula(double number) { m_steps.push_back({ Number, number }); }

    bool isEmpty() const { return m_steps.empty(); }
    /// 0 when it is empty.
    double value(const FormulaValues &values) const;

private:
    friend class FormulaReader;
    enum Kind { Number, X, Y, Width, Height, PresentX, PresentY, PresentWidth, PresentHeight, Progress, Add, Subtract, Multiply, Divide, Modulo, Power, Negate, Call, Call2 };
    struct Step {
        Kind kind;
        double number = 0; ///< or which function
    };
    std::vector<Step> m_steps; ///< operands before their operator
};
