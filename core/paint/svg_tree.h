#pragma once
// An SVG as a tree, for what the renderer doesn't know and we draw in its place.
#include <QHash>
#include <QMap>
#include <QPair>
#include <QPointF>
#include <QString>
#include <QTransform>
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
    /// What it refers to.
    QString address() const
    {
        for (const auto &[key, value] : attributes) {
            if (key == QLatin1String("href") || key.endsWith(QLatin1String(":href")))
                return value.trimmed();
        }
        return {};
    }
    /// A look that counts more than that of its style and of style sheets.
    void set(const QString &property, const QString &value);
    QString kind() const { return name.section(QLatin1Char(':'), -1); }
    /// What a group is called beside it.
    QString groupName() const { return name.chopped(kind().size()) + QLatin1Char('g'); }
};

/// What elements look like, by their attributes, styles and the drawing's style sheets.
class SvgStyles {
public:
    explicit SvgStyles(const SvgNode &document) { learn(document); }
    /// What the element at that level of the path says itself; null when nothing.
    QString own(const std::vector<const SvgNode *> &path, size_t level, const QString &property) const;
    /// Of the last one, or of the groups around it, innermost first.
    QString inherited(const std::vector<const SvgNode *> &path, const QString &property) const;
    /// All that its style and the style sheets say of the last one.
    QMap<QString, QString> styleOf(const std::vector<const SvgNode *> &path) const;

private:
    /// "path.land#France"; what isn't said may be anything.
    struct Selector {
        QString kind, id;
        QStringList classes;
        bool fits(const SvgNode &node) const;
    };
    struct Rule {
        QVector<Selector> selectors; ///< of the groups that it holds within, outermost first, and of the element
        int weight; ///< the heaviest wins, and the last one among equals
        QMap<QString, QString> says;
    };
    void learn(const SvgNode &node);
    void add(const QString &selector, const QMap<QString, QString> &says);
    /// The one that counts most is the last.
    std::vector<const Rule *> rulesFor(const std::vector<const SvgNode *> &path, size_t level) const;

    std::vector<Rule> m_rules;
    QHash<QString, QVector<int>> m_places; ///< among the rules, by "#id", ".class", the kind of element, or nothing
};

/// Reads the numbers of points and paths, which need nothing between them that isn't there to tell them apart.
class SvgNumbers {
public:
    explicit SvgNumbers(const QString &text)
        : m_text(text)
    {
    }
    /// The next letter, if one comes before the next number; else null.
    QChar letter();
    bool atEnd();
    double number();
    QPointF point()
    {
        const double x = number();
        return { x, number() };
    }
    bool flag();

private:
    void skip();

    const QString m_text;
    int m_at = 0;
};

constexpr double SvgFontSize = 16; ///< where none is said
/// In units of the drawing; `whole` is what 100 % stands for.
double svgLength(const QString &text, double fontSize, double whole);
/// What the element's own `transform`, or another attribute of the kind, does to points.
QTransform svgTransform(const SvgNode &node, const char *attribute = "transform");

/// Adds what stands within the reader's element. Whatever is nested too deeply for a drawing of people is left out.
void readChildren(QXmlStreamReader &in, SvgNode &node, int level = 0);
void writeStart(QByteArray &out, const SvgNode &node);

}
