#pragma once
// What differs between two documents, as a tree of values.
#include <QString>
#include <QVector>

class QTextStream;
namespace drawing {
class Color;
}

/// A value, or an object with those of its values that differ.
struct KCmpDiffNode {
    KCmpDiffNode() = default;
    explicit KCmpDiffNode(const QString &name)
        : name(name)
    {
    }

    QString name, value1, value2;
    bool differs = false;
    QVector<KCmpDiffNode> children;

    void setValues(const QString &first, const QString &second);
    /// One that doesn't differ is left out.
    void addIfDiffers(const KCmpDiffNode &child);
};

// Equal values give an empty node.
KCmpDiffNode compareInt(int first, int second, const QString &name);
KCmpDiffNode compareUInt(unsigned first, unsigned second, const QString &name);
KCmpDiffNode compareBool(bool first, bool second, const QString &name);
/// Less than 0.6 is no difference.
KCmpDiffNode compareDouble(double first, double second, const QString &name);
/// A null text isn't there at all.
KCmpDiffNode compareWString(const QString &first, const QString &second, const QString &name);
/// Always a difference.
KCmpDiffNode makeBoolDiff(bool first, bool second, const QString &name);

QString boolText(bool value);
/// Empty for colours that are neither RGB nor of the scheme.
QString colorText(const drawing::Color &color);

/// A line for each value: its path, a tab, and both values.
void writeDiffReport(const KCmpDiffNode &node, QTextStream &out, const QString &path = {});
