#pragma once
// An SVG as a tree, for what the renderer doesn't know and we draw in its place.
#include <QPair>
#include <QString>
#include <QVector>

#include <vector>

class QXmlStreamReader;

namespace zpt {

/// An element with all that is in it, or words between elements.
struct SvgNode {
    QString name, text;
    QVector<QPair<QString, QString>> attributes;
    std::vector<SvgNode> children;

    /// Null when it has none.
    QString attribute(const QString &wanted) const
    {
        for (const auto &[key, value] : attributes) {
            if (key == wanted)
                return value;
        }
        return {};
    }
    QString kind() const { return name.section(QLatin1Char(':'), -1); }
};

/// Adds what stands within the reader's element. Whatever is nested too deeply for a drawing of people is left out.
void readChildren(QXmlStreamReader &in, SvgNode &node, int level = 0);
void writeStart(QByteArray &out, const SvgNode &node);

}
