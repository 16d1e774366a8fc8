#pragma once

namespace drawing {

/// An angle in 1/60000 degree, clockwise. A turn is 21,600,000.
class Angle {
public:
    static constexpr int PerDegree = 60000;
    static constexpr int Turn = 360 * PerDegree;

    constexpr Angle() = default;
    constexpr Angle(int value)
        : m_value(value)
    {
    }
    static constexpr Angle fromDegree(double degree) { return Angle(rounded(degree)); }

    constexpr operator int() const { return m_value; }
    constexpr int value() const { return m_value; }
    constexpr void setValue(int value) { m_value = value; }
    constexpr double degree() const { return double(m_value) / PerDegree; }
    constexpr void setDegree(double degree) { m_value = rounded(degree); }

protected:
    /// Angles beyond what an int holds become the nearest one that it does.
    static constexpr int rounded(double degree)
    {
        const double v = degree * PerDegree;
        if (!(v > -2147483647.0))
            return v == v ? -2147483647 : 0;
        return v < 2147483647.0 ? int(v < 0 ? v - 0.5 : v + 0.5) : 2147483647;
    }

    int m_value = 0;
};

/// An angle from 0 up to a full turn. Others are brought into it.
class PositiveFixedAngle : public Angle {
public:
    constexpr PositiveFixedAngle() = default;
    constexpr PositiveFixedAngle(int value)
        : Angle(normal(value))
    {
    }
    constexpr PositiveFixedAngle(Angle angle)
        : Angle(normal(angle))
    {
    }
    static constexpr PositiveFixedAngle fromDegree(double degree) { return PositiveFixedAngle(rounded(degree)); }
    constexpr void setValue(int value) { m_value = normal(value); }
    constexpr void setDegree(double degree) { m_value = normal(rounded(degree)); }

private:
    static constexpr int normal(int value) { return value % Turn < 0 ? value % Turn + Turn : value % Turn; }
};

}
