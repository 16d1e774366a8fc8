#pragma once
// An SVG as a tree, for what the renderer doesn't know and we draw in its place.
#include <QHash>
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
    /// What a group is called beside it.
    QString groupName() const { return name.chopped(kind().size()) + QLatin1Char('g'); }
};

/// What elements look like, by their attributes, styles and the drawing's style sheets.
class SvgStyles {
public:
    explicit SvgStyles(const SvgNode &document) { learn(document); }
    /// Null where the element says nothing of it.
    QString own(const SvgNode &node, const QString &property) const;
    /// Of the last one, or of the groups around it, outermost first.
    QString inherited(const std::vector<const SvgNode *> &path, const QString &property) const;

private:
    void learn(const SvgNode &node);
    QHash<QString, QString> m_rules; ///< by ".class" and by the kind of element
};

/// Adds what stands within the reader's element. Whatever is nested too deeply for a drawing of people is left out.
void readChildren(QXmlStreamReader &in, SvgNode &node, int level = 0);
void writeStart(QByteArray &out, const SvgNode &node);

}
