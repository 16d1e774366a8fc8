#pragma once
// Curves that follow the values of a series.
#include "core/chart/chart_source.h"

namespace chart {

/// y as a function of x, found by least squares.
class Curve {
public:
    Curve(const Trendline &line, std::vector<double> x, std::vector<double> y);

    /// False when the values don't allow such a curve.
    bool isValid() const { return !m_factors.empty(); }
    double at(double x) const;
    double rSquared() const { return m_rSquared; }
    /// format: of its numbers; empty: as short as they can be.
    QString equation(const QString &format = {}) const;

private:
    QByteArray m_type;
    std::vector<double> m_factors; ///< of x^0, x^1 ...
    double m_rSquared = 0;
};

/// Its own name, or one that tells the kind of curve and the series.
QString nameOf(const Trendline &line, const Series &series);

/// Factors c0, c1 ... of the polynomial of that order that lies closest. A fixed first factor is no unknown.
std::vector<double> fitPolynomial(const std::vector<double> &x, const std::vector<double> &y, int order, double fixed = Missing);

}
