/*
 * Reads a formula into a flat list of steps and calculates with them on a stack. The reader
 * descends from sums through products and powers to operands, and appends an operator after its
 * operands, so value() needs neither brackets nor precedence. For "#ppt_x-$/2" the steps are X,
 * Progress, 2, Divide, Subtract; with a centre of 0.5 and a progress of 0.5 that makes 0.25. Text
 * that can't be read leaves no steps, and its value is 0.
 */
#include "vyn/animation/timing/formula.h"

#include <QtMath>

#include <array>
#include <charconv>
#include <cmath>

namespace {

struct Function {
    std::string_view name;
    double (*call)(double);
};
// The position here is the number of a Call step: "cos" is stored as 1. Angles are in radians,
// "log" has base 10 and "ln" is the natural one. Names may contain lower-case letters, digits and
// underscores, as operand() collects no others.
constexpr Function kFunctions[] = {
    { "sin", [](double x) { return std::sin(x); } },
    { "cos", [](double x) { return std::cos(x); } },
    { "tan", [](double x) { return std::tan(x); } },
    { "asin", [](double x) { return std::asin(x); } },
    { "acos", [](double x) { return std::acos(x); } },
    { "atan", [](double x) { return std::atan(x); } },
    { "sinh", [](double x) { return std::sinh(x); } },
    { "cosh", [](double x) { return std::cosh(x); } },
    { "tanh", [](double x) { return std::tanh(x); } },
    { "abs", [](double x) { return std::abs(x); } },
    { "sqrt", [](double x) { return std::sqrt(x); } },
    { "exp", [](double x) { return std::exp(x); } },
    { "log", [](double x) { return std::log10(x); } },
    { "ln", [](double x) { return std::log(x); } },
    { "floor", [](double x) { return std::floor(x); } },
    { "ceil", [](double x) { return std::ceil(x); } },
    { "round", [](double x) { return std::round(x); } },
    { "deg", [](double x) { return qRadiansToDegrees(x); } },
    { "rad", [](double x) { return qDegreesToRadians(x); } },
    { "sgn", [](double x) { return double((x > 0) - (x < 0)); } },
    { "rand", [](double x) { return x / 2; } }, // frames must not tremble
};
struct Function2 {
    std::string_view name;
    double (*call)(double, double);
};
// Positions are the numbers of Call2 steps. The first argument of "atan2" is the y value.
constexpr Function2 kFunctions2[] = {
    { "min", [](double a, double b) { return std::min(a, b); } },
    { "max", [](double a, double b) { return std::max(a, b); } },
    { "atan2", [](double a, double b) { return std::atan2(a, b); } },
};

constexpr size_t MostSteps = 500;
// Bounds the recursion through brackets, functions and minus signs, so that long nesting can't
// exhaust the program's stack. The stack in value() is sized from it as well.
constexpr int MaxDepth = 60;

}

class FormulaReader {
public:
    FormulaReader(std::string_view text, std::vector<AnimationFormula::Step> &steps)
        : m_at(text.data())
        , m_end(text.data() + text.size())
        , m_steps(steps)
    {
    }
    // Something must not be left over: "1 2" fails because of the 2. The number of steps is
    // checked when all are read.
    bool read()
    {
        return sum() && !next() && m_steps.size() <= MostSteps;
    }

private:
    using F = AnimationFormula;

    // Skips blanks and looks at the next character without taking it. '\0' stands for the end, so
    // callers needn't check for it.
    char next()
    {
        while (m_at < m_end && (*m_at == ' ' || *m_at == '\t' || *m_at == '\n'))
            ++m_at;
        return m_at < m_end ? *m_at : '\0';
    }
    bool take(char c)
    {
        if (next() != c)
            return false;
        ++m_at;
        return true;
    }
    void put(F::Kind kind, double number = 0) { m_steps.push_back({ kind, number }); }

    // Works from left to right: "5-2-1" becomes 5, 2, Subtract, 1, Subtract and gives 2. After a
    // failure m_depth stays raised, which doesn't matter because the whole reading ends.
    bool sum()
    {
        if (++m_depth > MaxDepth || !product())
            return false;
        for (char c = next(); c == '+' || c == '-'; c = next()) {
            ++m_at;
            if (!product())
                return false;
            put(c == '+' ? F::Add : F::Subtract);
        }
        --m_depth;
        return true;
    }
    bool product()
    {
        if (!power())
            return false;
        for (char c = next(); c == '*' || c == '/' || c == '%'; c = next()) {
            ++m_at;
            if (!power())
                return false;
            put(c == '*' ? F::Multiply : c == '/' ? F::Divide : F::Modulo);
        }
        return true;
    }
    // The minus applies to the whole power: "-2^2" gives -4. The exponent is a single operand, so
    // one with a sign needs brackets, as in "2^(-1)".
    bool power()
    {
        if (take('-')) {
            if (++m_depth > MaxDepth || !power())
                return false;
            --m_depth;
            put(F::Negate);
            return true;
        }
        take('+');
        if (!operand())
            return false;
        if (take('^')) {
            if (!operand())
                return false;
            put(F::Power);
        }
        return true;
    }
    // next() has skipped the blanks already, so m_at stands on c, where from_chars() has to begin.
    bool operand()
    {
        const char c = next();
        if (take('('))
            return sum() && take(')');
        if (take('$')) {
            put(F::Progress);
            return true;
        }
        if ((c >= '0' && c <= '9') || c == '.') {
            double number = 0;
            // Doesn't depend on the locale: the point is always the decimal sign. ".5" and "1e3"
            // are read, while a number too large for a double makes the formula fail.
            const auto read = std::from_chars(m_at, m_end, number);
            if (read.ec != std::errc())
                return false;
            m_at = read.ptr;
            put(F::Number, number);
            return true;
        }
        const bool isOwn = take('#');
        const char *from = m_at;
        // May collect nothing, for example at an unexpected sign; word() then finds no such name
        // and the formula fails.
        while (m_at < m_end && ((*m_at >= 'a' && *m_at <= 'z') || *m_at == '_' || (*m_at >= '0' && *m_at <= '9')))
            ++m_at;
        return word({ from, size_t(m_at - from) }, isOwn);
    }
    bool word(std::string_view name, bool isOwn)
    {
        static constexpr struct {
            std::string_view name, plainName; ///< some programs write the plain one and mean "#ppt_x"
            F::Kind kind;
        } variables[] = { { "ppt_x", "x", F::X }, { "ppt_y", "y", F::Y }, { "ppt_w", "width", F::Width }, { "ppt_h", "height", F::Height } };
        for (const auto &variable : variables) {
            if (name != variable.name && name != variable.plainName)
                continue;
            // "#ppt_w" and "width" mean the shape's place, "ppt_w" without the sign the present
            // one. The shift works as long as the enum lists the present kinds in the same order
            // as X, Y, Width and Height.
            put(isOwn || name == variable.plainName ? variable.kind : F::Kind(variable.kind + F::PresentX - F::X));
            return true;
        }
        if (name == "pi" || name == "e") {
            put(F::Number, name == "e" ? M_E : M_PI);
            return true;
        }
        for (size_t i = 0; i < std::size(kFunctions); ++i) {
            if (kFunctions[i].name != name)
                continue;
            if (!take('(') || !sum() || !take(')'))
                return false;
            put(F::Call, double(i));
            return true;
        }
        for (size_t i = 0; i < std::size(kFunctions2); ++i) {
            if (kFunctions2[i].name != name)
                continue;
            // The arguments are put in their order, so the first lies below the second when
            // value() calls the function.
            if (!take('(') || !sum() || !take(',') || !sum() || !take(')'))
                return false;
            put(F::Call2, double(i));
            return true;
        }
        return false;
    }

    const char *m_at, *m_end;
    std::vector<F::Step> &m_steps;
    int m_depth = 0;
};

AnimationFormula::AnimationFormula(std::string_view text)
{
    // Steps are appended while reading, so a failure halfway would leave a part of the formula
    // behind without clear().
    if (!FormulaReader(text, m_steps).read())
        m_steps.clear();
}

double AnimationFormula::value(const FormulaValues &values) const
{
    std::array<double, 2 * MaxDepth + 8> stack;
    size_t top = 0; // of what lies on it
    // Without a present rectangle, the shape's own place is used for both.
    const QRectF &present = values.present.isNull() ? values.place : values.present;
    // Puts the result over the left operand and drops the right one, so the stack shrinks by one.
    const auto binary = [&](double result) { stack[--top - 1] = result; };
    for (const Step &step : m_steps) {
        // Formulas that need more room than the stack has give 0 instead of writing past its end.
        if (top >= stack.size() - 1)
            return 0;
        // Read ahead for all kinds: b is the topmost value, a the one below it. Functions with one
        // argument and Negate use b alone.
        const double a = top > 1 ? stack[top - 2] : 0, b = top ? stack[top - 1] : 0;
        switch (step.kind) {
        case Number: stack[top++] = step.number; break;
        case X: stack[top++] = values.place.center().x(); break;
        case Y: stack[top++] = values.place.center().y(); break;
        case Width: stack[top++] = values.place.width(); break;
        case Height: stack[top++] = values.place.height(); break;
        case PresentX: stack[top++] = present.center().x(); break;
        case PresentY: stack[top++] = present.center().y(); break;
        case PresentWidth: stack[top++] = present.width(); break;
        case PresentHeight: stack[top++] = present.height(); break;
        case Progress: stack[top++] = values.progress; break;
        case Add: binary(a + b); break;
        case Subtract: binary(a - b); break;
        case Multiply: binary(a * b); break;
        // Division by zero gives 0 rather than infinity. Modulo does the same, and otherwise takes
        // the sign of the left side: -5 % 3 is -2.
        case Divide: binary(b == 0 ? 0 : a / b); break;
        case Modulo: binary(b == 0 ? 0 : std::fmod(a, b)); break;
        case Power: binary(std::pow(a, b)); break;
        case Negate: stack[top - 1] = -b; break;
        case Call: stack[top - 1] = kFunctions[size_t(step.number)].call(b); break;
        case Call2: binary(kFunctions2[size_t(step.number)].call(a, b)); break;
        }
    }
    const double result = top ? stack[top - 1] : 0;
    // Roots of negative numbers and overflows end as 0, so callers get a finite number.
    return std::isfinite(result) ? result : 0;
}
