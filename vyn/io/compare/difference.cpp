/*
 * Builds and prints trees of differences. Each compare function returns a default node, with
 * differs false, for equal values, or a named leaf that holds both values as text. Callers hang
 * such results on a parent through addIfDiffers, which drops the equal ones and marks the parent,
 * so a difference deep in the tree shows at its root. writeDiffReport then walks the finished tree
 * and prints only the leaves, each with the names of the nodes above it as its path.
 */
#include "vyn/io/compare/difference.h"

#include "core/drawing/color.h"

#include <QTextStream>

#include <cmath>

void KCmpDiffNode::setValues(const QString &first, const QString &second)
{
    value1 = first;
    value2 = second;
    differs = true;
}

// The child is copied, so it must be complete before it is added; later changes to it aren't seen
// here.
void KCmpDiffNode::addIfDiffers(const KCmpDiffNode &child)
{
    if (!child.differs)
        return;
    children.append(child);
    differs = true;
}

static KCmpDiffNode difference(const QString &name, const QString &first, const QString &second)
{
    KCmpDiffNode node(name);
    node.setValues(first, second);
    return node;
}

KCmpDiffNode compareInt(int first, int second, const QString &name)
{
    return first == second ? KCmpDiffNode() : difference(name, QString::number(first), QString::number(second));
}

KCmpDiffNode compareUInt(unsigned first, unsigned second, const QString &name)
{
    return first == second ? KCmpDiffNode() : difference(name, QString::number(first), QString::number(second));
}

KCmpDiffNode compareBool(bool first, bool second, const QString &name)
{
    return first == second ? KCmpDiffNode() : makeBoolDiff(first, second, name);
}

KCmpDiffNode compareDouble(double first, double second, const QString &name)
{
    constexpr double Tolerance = 0.6;
    return std::abs(first - second) < Tolerance ? KCmpDiffNode()
                                                : difference(name, QString::number(first, 'f', 6), QString::number(second, 'f', 6));
}

KCmpDiffNode compareWString(const QString &first, const QString &second, const QString &name)
{
    // Qt's == takes a null and an empty string as equal, so null is checked first: null against ""
    // under the name Title gives hasTitle, false->true.
    if (first.isNull() != second.isNull())
        return makeBoolDiff(!first.isNull(), !second.isNull(), QLatin1String("has") + name);
    return first == second ? KCmpDiffNode() : difference(name, first, second);
}

KCmpDiffNode makeBoolDiff(bool first, bool second, const QString &name)
{
    return difference(name, boolText(first), boolText(second));
}

QString boolText(bool value)
{
    return value ? QStringLiteral("true") : QStringLiteral("false");
}

QString colorText(const drawing::Color &color)
{
    if (color.type() == drawing::Color::TypeScheme) {
        for (const drawing::SchemeColorName *entry = drawing::shmClrMap; entry->name; ++entry) {
            // Entries past Text2 are passed over; a scheme colour without a match ends up as empty
            // text.
            if (entry->color == color.getScheme() && entry->color <= drawing::Color::Text2)
                return QStringLiteral("a:schemeClr val=\"%1\"").arg(QLatin1String(entry->name));
        }
    }
    return color.type() == drawing::Color::TypeRgb ? QStringLiteral("a:srgbClr val=\"%1\"").arg(color.getRgb(), 0, 16) : QString();
}

static QString inOneLine(const QString &value)
{
    return value.trimmed().replace(QLatin1Char('\n'), QLatin1String("\\n")).replace(QLatin1Char('\r'), QLatin1String("\\r"));
}

// A node Color over a leaf Scheme with 4 and 5 is written as Color\Scheme, a tab and (4->5).
void writeDiffReport(const KCmpDiffNode &node, QTextStream &out, const QString &path)
{
    for (const KCmpDiffNode &child : node.children)
        writeDiffReport(child, out, path + node.name + QLatin1Char('\\'));
    if (node.children.isEmpty())
        out << path << node.name << "\t(" << inOneLine(node.value1) << "->" << inOneLine(node.value2) << ")\n" << Qt::flush;
}
