#include "vyn/animation/model/motion_path.h"

#include <QStringList>

#include <cmath>
#include <vector>

QPainterPath motionPathOf(const QString &text)
{
    QPainterPath path;
    QString spaced;
    for (int i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        // The end is an E of its own; in numbers it leads to an exponent.
        const bool isExponent = c.toUpper() == QLatin1Char('E') && i > 0 && (text[i - 1].isDigit() || text[i - 1] == QLatin1Char('.'));
        const bool isCommand = c.isLetter() && !isExponent;
        spaced += isCommand ? QLatin1Char(' ') + QString(c) + QLatin1Char(' ') : QString(c == QLatin1Char(',') ? QLatin1Char(' ') : c);
    }
    const QStringList words = spaced.simplified().split(QLatin1Char(' '));
    constexpr int MostWords = 50000;
    QChar command;
    std::vector<double> numbers;
    for (int i = 0; i < words.size() && i < MostWords; ++i) {
        const QString &word = words[i];
        bool isNumber = false;
        const double number = word.toDouble(&isNumber);
        if (!isNumber) {
            command = word.isEmpty() ? QChar() : word[0];
            numbers.clear();
            if (command.toUpper() == QLatin1Char('Z'))
                path.closeSubpath();
            continue;
        }
        numbers.push_back(std::isfinite(number) ? number : 0);
        const bool isCurve = command.toUpper() == QLatin1Char('C');
        if (numbers.size() < (isCurve ? 6u : 2u))
            continue;
        const QPointF origin = command.isLower() ? path.currentPosition() : QPointF();
        const auto point = [&](size_t at) { return origin + QPointF(numbers[at], numbers[at + 1]); };
        if (isCurve)
            path.cubicTo(point(0), point(2), point(4));
        else if (command.toUpper() == QLatin1Char('M'))
            path.moveTo(point(0));
        else
            path.lineTo(point(0));
        numbers.clear();
    }
    return path;
}

QString textOfMotionPath(const QPainterPath &path)
{
    QString text;
    const auto append = [&text](const QPainterPath::Element &point) {
        text += QLatin1Char(' ') + QString::number(point.x, 'g', 6) + QLatin1Char(' ') + QString::number(point.y, 'g', 6);
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.type != QPainterPath::CurveToDataElement)
            text += QLatin1String(element.isMoveTo() ? " M" : element.isLineTo() ? " L" : " C");
        append(element);
    }
    return text.isEmpty() ? text : text.mid(1) + QLatin1String(" E");
}

bool isClosedPath(const QPainterPath &path)
{
    const int count = path.elementCount();
    if (count < 3)
        return false;
    const QPointF way = QPointF(path.elementAt(count - 1)) - QPointF(path.elementAt(0));
    constexpr double Near = 1e-5;
    return std::fabs(way.x()) < Near && std::fabs(way.y()) < Near;
}

QPainterPath closedPath(const QPainterPath &path)
{
    QPainterPath closed = path;
    if (path.elementCount() > 2 && !isClosedPath(path))
        closed.lineTo(path.elementAt(0));
    return closed;
}

QPainterPath openedPath(const QPainterPath &path)
{
    const int count = path.elementCount();
    if (!isClosedPath(path))
        return path;
    QPainterPath opened = path;
    // Only triangles and more keep their looks without their last side.
    const bool isPolygon = path.elementAt(count - 1).isLineTo() && count > 3;
    if (!isPolygon) {
        constexpr double Gap = 0.02;
        opened.setElementPositionAt(count - 1, path.elementAt(count - 1).x + Gap, path.elementAt(count - 1).y + Gap);
        return opened;
    }
    opened = {};
    for (int i = 0; i < count - 1; ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isMoveTo())
            opened.moveTo(element);
        else if (element.isLineTo())
            opened.lineTo(element);
        else if (element.type == QPainterPath::CurveToElement && i + 2 < count) {
            opened.cubicTo(element, path.elementAt(i + 1), path.elementAt(i + 2));
            i += 2;
        }
    }
    return opened;
}
