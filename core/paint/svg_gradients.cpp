/*
 * Replaces gradients that are transformed in shares of an area by copies in the drawing's own
 * units, one for each fill or stroke that uses them. The walk looks at every basic area, finds its
 * gradient through the inherited style, measures the area's box and puts that box into the
 * gradient's transform. New gradients are gathered on the way and go to the front of the next svg
 * element that ends. Lookups use a copy of the document, because the walked tree changes.
 */
#include "core/paint/svg_gradients.h"

#include "core/paint/svg_outline.h"
#include "core/paint/svg_tree.h"

#include <QRegularExpression>

#include <algorithm>

namespace zpt {

namespace {

// The gradients are found by pointers into m_source. They would dangle if they pointed into the
// walked tree, where inserting children moves nodes.
class Placer {
public:
    explicit Placer(const SvgNode &document)
        : m_source(document)
        , m_styles(m_source)
    {
        learn(m_source);
    }

    void walk(SvgNode &node)
    {
        static const QStringList areas { QStringLiteral("path"), QStringLiteral("rect"), QStringLiteral("circle"), QStringLiteral("ellipse"),
            QStringLiteral("polygon"), QStringLiteral("polyline") };
        m_path.push_back(&node);
        if (areas.contains(node.kind())) {
            for (const char *property : { "fill", "stroke" })
                place(node, QLatin1String(property));
        }
        for (SvgNode &child : node.children)
            walk(child);
        m_path.pop_back();
        // Waits until the children are done: inserting earlier would move nodes that the loop and
        // m_path still point to.
        if (node.kind() == QLatin1String("svg") && !m_made.empty()) {
            node.children.insert(node.children.begin(), m_made.begin(), m_made.end());
            m_made.clear();
        }
    }

private:
    static constexpr size_t Most = 2000;

    void learn(const SvgNode &node)
    {
        if (node.kind().endsWith(QLatin1String("Gradient")))
            m_gradients.insert(node.attribute(QStringLiteral("id")), &node);
        for (const SvgNode &child : node.children)
            learn(child);
    }

    /// Gradients take from others what they don't say themselves.
    QString valueOf(const SvgNode *gradient, const QString &name) const
    {
        // Follows the references by name, without their '#', through ten gradients at most, so
        // that a circle of references ends. Null gives an empty text.
        for (int most = 10; gradient && most; --most, gradient = m_gradients.value(gradient->address().mid(1))) {
            if (const QString value = gradient->attribute(name); !value.isEmpty())
                return value;
        }
        return {};
    }

    static bool hasStops(const SvgNode &gradient)
    {
        return std::any_of(gradient.children.begin(), gradient.children.end(), [](const SvgNode &child) { return child.kind() == QLatin1String("stop"); });
    }

    void place(SvgNode &node, const QString &property)
    {
        static const QRegularExpression address(QStringLiteral("^url\\(\\s*[\"']?#([^)\"']+)"));
        const QString id = address.match(m_styles.inherited(m_path, property)).captured(1).trimmed();
        const SvgNode *gradient = m_gradients.value(id);
        const QString transform = valueOf(gradient, QStringLiteral("gradientTransform"));
        // Goes no further without a gradient, as its transform is empty then. Beyond the limit
        // areas keep the gradient they have.
        if (transform.isEmpty() || valueOf(gradient, QStringLiteral("gradientUnits")) == QLatin1String("userSpaceOnUse") || m_made.size() >= Most)
            return;
        const QRectF box = boxOf(node);
        if (box.isEmpty())
            return;
        const auto text = [](double number) { return QString::number(number, 'g', 10); };
        SvgNode made { gradient->name, {}, {}, {} };
        const QString madeId = QStringLiteral("placed-gradient-%1").arg(++m_count);
        // The rightmost transform applies first, so the gradient's own still works in shares
        // before the box stretches them. For a box of 200 by 100 at (10, 20), the share (.5, .5)
        // comes to (110, 70).
        made.attributes = { { QStringLiteral("id"), madeId }, { QStringLiteral("gradientUnits"), QStringLiteral("userSpaceOnUse") },
            { QStringLiteral("gradientTransform"), QStringLiteral("translate(%1 %2) scale(%3 %4) ").arg(text(box.x()), text(box.y()), text(box.width()), text(box.height())) + transform } };
        const bool isLinear = gradient->kind() == QLatin1String("linearGradient");
        const QString cx = valueOf(gradient, QStringLiteral("cx")), cy = valueOf(gradient, QStringLiteral("cy"));
        // What is used if no gradient in the chain gives a value. The focus falls back to the
        // centre. These numbers stay shares, as the transform scales them.
        const std::vector<std::pair<const char *, QString>> places = isLinear
            ? std::vector<std::pair<const char *, QString>> { { "x1", "0" }, { "y1", "0" }, { "x2", "1" }, { "y2", "0" } }
            : std::vector<std::pair<const char *, QString>> { { "cx", ".5" }, { "cy", ".5" }, { "r", ".5" }, { "fx", cx.isEmpty() ? ".5" : cx }, { "fy", cy.isEmpty() ? ".5" : cy } };
        for (const auto &[name, usual] : places) {
            const QString value = valueOf(gradient, QLatin1String(name));
            made.attributes.append({ QLatin1String(name), text(svgLength(value.isEmpty() ? usual : value, 1, 1)) });
        }
        if (const QString spread = valueOf(gradient, QStringLiteral("spreadMethod")); !spread.isEmpty())
            made.attributes.append({ QStringLiteral("spreadMethod"), spread });
        // Stops are taken as a whole from the first gradient that has any, never mixed.
        const SvgNode *stops = gradient;
        for (int most = 10; stops && most && !hasStops(*stops); --most)
            stops = m_gradients.value(stops->address().mid(1));
        if (!stops)
            return;
        made.children = stops->children;
        m_made.push_back(std::move(made));
        // Comes last, so that an area keeps its old gradient if anything above gives up. It is set
        // on the area itself, as others may inherit the same value with another box.
        node.set(property, QStringLiteral("url(#%1)").arg(madeId));
    }

    /// Around an area, in its own units.
    static QRectF boxOf(const SvgNode &node)
    {
        // Only the shape counts: without the element's transform the box stays in the units in
        // which the gradient is applied.
        static const QRegularExpression form(QStringLiteral("^(d|points|x|y|width|height|r|rx|ry|cx|cy)$"));
        SvgNode area { node.kind(), {}, {}, {} };
        std::copy_if(node.attributes.begin(), node.attributes.end(), std::back_inserter(area.attributes), [](const auto &attribute) { return form.match(attribute.first).hasMatch(); });
        QByteArray markup = "<svg xmlns=\"http://www.w3.org/2000/svg\">";
        writeStart(markup, area);
        return svgOutline(markup + "</" + area.name.toUtf8() + "></svg>", QRectF(0, 0, 100, 100)).boundingRect();
    }

    const SvgNode m_source; ///< as it was
    // Built from m_source, so it has to be declared after it.
    const SvgStyles m_styles;
    QHash<QString, const SvgNode *> m_gradients;
    std::vector<const SvgNode *> m_path;
    std::vector<SvgNode> m_made;
    int m_count = 0;
};

}

void placeGradients(SvgNode &document)
{
    Placer(document).walk(document);
}

}
