/*
 * Replaces uses and inner drawings in the tree by groups that hold copies, moved and scaled to
 * where they belong. The walk changes a node in place and then goes into its new children, so uses
 * inside a copy are resolved in the same way. Copies come from an untouched duplicate of the
 * document, found by id. Depth and two stores of room limit the growth: a use that can't be copied
 * is either left to the renderer or emptied. The first drawing met sets the size that percentages
 * refer to.
 */
#include "core/paint/svg_uses.h"

#include "core/paint/svg_tree.h"

#include <QRectF>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>

namespace zpt {

namespace {

// Good for one walk over one document, as the room, the frame numbers and m_isInDrawing carry on
// from node to node. m_byId points into m_source, so a copy of a Placer would point into the old
// one.
class Placer {
public:
    explicit Placer(const SvgNode &document)
        : m_source(document)
    {
        learn(m_source);
    }

    void walk(SvgNode &node, int level = 0)
    {
        if (node.kind() == QLatin1String("symbol"))
            return; // seen only where it is used
        const bool isDrawing = node.kind() == QLatin1String("svg");
        if (isDrawing && m_isInDrawing) {
            const SvgNode drawing = node;
            // Passing the same node twice tells frame that this is an inner drawing and not a use
            // of one.
            node = frame(drawing, drawing, rectOf(drawing));
        } else if (isDrawing) {
            m_isInDrawing = true;
            SvgNumbers box(node.attribute(QStringLiteral("viewBox")));
            box.point(); // the corner
            const QPointF size = box.point();
            // With a viewBox of "0 0 300 200" the whole is 300 by 200. Without one, width and
            // height count, and shares in them are of the initial 100 by 100.
            m_whole = size.isNull() ? rectOf(node).size() : QSizeF(size.x(), size.y());
        } else if (const SvgNode *target = node.kind() == QLatin1String("use") ? targetOf(node) : nullptr) {
            // An element that uses its own parent would be copied into itself forever, so the
            // level ends this. It grows only for what lies below this node, not for its siblings.
            // If copying is refused, the use stays only when its target holds no further uses and
            // m_drawn has room for it.
            if (level < Deepest && takeRoom(*target, &m_room)) {
                const SvgNode use = node;
                node = copyOf(use, *target);
                ++level;
            } else if (hasUses(*target) || !takeRoom(*target, &m_drawn)) {
                node = {}; // the renderer would draw all of them, for years if need be
            }
        }
        for (SvgNode &child : node.children)
            walk(child, level);
    }

private:
    static constexpr int Deepest = 10; ///< uses of what uses others; some use themselves

    void learn(const SvgNode &node)
    {
        // If an id occurs twice, the later element is the one that is found.
        if (const QString id = node.attribute(QStringLiteral("id")); !id.isEmpty())
            m_byId.insert(id, &node);
        for (const SvgNode &child : node.children)
            learn(child);
    }

    const SvgNode *targetOf(const SvgNode &use) const
    {
        const QString address = use.address();
        return address.startsWith(QLatin1Char('#')) ? m_byId.value(address.mid(1)) : nullptr;
    }

    static bool hasUses(const SvgNode &node)
    {
        return node.kind() == QLatin1String("use") || std::any_of(node.children.begin(), node.children.end(), hasUses);
    }

    /// Drawings may use their parts so often that no memory would hold all copies.
    static bool takeRoom(const SvgNode &node, int *room)
    {
        constexpr int Element = 60; // what it costs beside its letters: the drawing must still load within its budget
        if (*room <= 0) // and never ends below what the number holds
            return false;
        *room -= Element + node.text.size();
        for (const auto &[key, value] : node.attributes)
            *room -= value.size();
        // What was taken before a refusal isn't given back. Once the room is used up, all later
        // requests fail at once.
        return *room > 0 && std::all_of(node.children.begin(), node.children.end(), [room](const SvgNode &child) { return takeRoom(child, room); });
    }

    /// m_whole is what shares are of.
    QRectF rectOf(const SvgNode &node) const
    {
        const auto length = [&](const char *name, double whole, double missing) {
            const QString text = node.attribute(QLatin1String(name));
            return text.isEmpty() ? missing : svgLength(text, SvgFontSize, whole);
        };
        // Position defaults to 0, but size defaults to the whole, so a symbol used without any
        // size fills the drawing.
        return { length("x", m_whole.width(), 0), length("y", m_whole.height(), 0), length("width", m_whole.width(), m_whole.width()),
            length("height", m_whole.height(), m_whole.height()) };
    }

    /// With the look of the element, which all in it takes over.
    static SvgNode groupOf(const SvgNode &node)
    {
        // These are spent on the placement or must not be repeated on the group. `transform` isn't
        // among them: it stays on the outer group and so works after the move by x and y, which
        // lies inside.
        static const QRegularExpression place(QStringLiteral("^(x|y|width|height|viewBox|preserveAspectRatio|overflow|id|(\\w+:)?href|xmlns.*)$"));
        SvgNode group { node.groupName(), {}, {}, {} };
        for (const auto &[key, value] : node.attributes) {
            if (!place.match(key).hasMatch())
                group.attributes.append({ key, value });
        }
        return group;
    }

    static SvgNode moved(const QString &name, const QTransform &by)
    {
        QStringList numbers;
        // A matrix can't hold "inf" or "nan", so such numbers become 0.
        for (const double number : { by.m11(), by.m12(), by.m21(), by.m22(), by.dx(), by.dy() })
            numbers << QString::number(std::isfinite(number) ? number : 0, 'g', 10);
        return { name, {}, { { QStringLiteral("transform"), QStringLiteral("matrix(%1)").arg(numbers.join(QLatin1Char(' '))) } }, {} };
    }

    // Width and height matter only for symbols and drawings, where the target's own fill in what
    // the use doesn't say. Anything else is merely moved by x and y.
    SvgNode copyOf(const SvgNode &use, const SvgNode &target)
    {
        const bool isSymbol = target.kind() == QLatin1String("symbol");
        if (isSymbol || target.kind() == QLatin1String("svg")) {
            // What is said where it is used counts.
            SvgNode sized = use;
            for (const char *side : { "width", "height" }) {
                if (const QString own = target.attribute(QLatin1String(side)); use.attribute(QLatin1String(side)).isEmpty() && !own.isEmpty())
                    sized.attributes.append({ QLatin1String(side), own });
            }
            return frame(use, target, rectOf(sized));
        }
        SvgNode group = groupOf(use);
        const QPointF at = rectOf(use).topLeft();
        group.children.push_back(moved(group.name, QTransform::fromTranslate(at.x(), at.y())));
        group.children.back().children.push_back(target);
        return group;
    }

    /// The content of a symbol or an inner drawing within a rectangle; `outer` tells the look and place of all.
    SvgNode frame(const SvgNode &outer, const SvgNode &content, const QRectF &place)
    {
        SvgNode group = groupOf(outer);
        QTransform inside = QTransform::fromTranslate(place.x(), place.y());
        const QString fit = content.attribute(QStringLiteral("preserveAspectRatio"));
        const bool covers = fit.contains(QLatin1String("slice"));
        SvgNumbers box(content.attribute(QStringLiteral("viewBox")));
        const QPointF corner = box.point(), size = box.point();
        // Without a usable viewBox the content is only moved. A box of 20 by 20 in a place of 100
        // by 50 could grow by 5 or 2.5; the smaller factor leaves 100 - 50 = 50 free across, and
        // half of it, 25, goes before the picture. With "slice" the factor is 5, and -25 in height
        // hangs over at the top.
        if (size.x() > 0 && size.y() > 0) {
            double x = place.width() / size.x(), y = place.height() / size.y();
            if (!fit.contains(QLatin1String("none")))
                x = y = covers ? std::max(x, y) : std::min(x, y);
            const auto share = [&fit](const char *least, const char *most) { return fit.contains(QLatin1String(least)) ? 0 : fit.contains(QLatin1String(most)) ? 1 : 0.5; };
            inside.translate((place.width() - x * size.x()) * share("xMin", "xMax"), (place.height() - y * size.y()) * share("YMin", "YMax"));
            inside.scale(x, y);
            inside.translate(-corner.x(), -corner.y());
        }
        SvgNode placed = moved(group.name, inside);
        SvgNode look = groupOf(content);
        // The outer group has this look already; twice, an opacity of 0.5 would become 0.25.
        if (&outer == &content)
            look.attributes.clear();
        look.children = content.children;
        placed.children.push_back(std::move(look));
        // Symbols fit into their frames, and their lines aren't cut in half there. Inner drawings show parts of pictures.
        const QString overflow = content.attribute(QStringLiteral("overflow"));
        if ((covers || content.kind() == QLatin1String("svg")) && overflow != QLatin1String("visible") && !place.isEmpty())
            clip(group, placed, place);
        group.children.push_back(std::move(placed));
        return group;
    }

    // Wraps the content in a further group that carries the clip. On the content itself, its
    // transform would move and scale the clip too, while `place` is measured outside of that
    // transform.
    void clip(SvgNode &group, SvgNode &content, const QRectF &place)
    {
        // The group's name ends in "g", so cutting one letter leaves the prefix: "svg:g" gives
        // "svg:".
        const QString prefix = group.name.chopped(1), id = QStringLiteral("frame-of-use-%1").arg(++m_frames);
        const auto text = [](double number) { return QString::number(number, 'g', 10); };
        SvgNode frame { prefix + QLatin1String("rect"), {}, { { QStringLiteral("x"), text(place.x()) }, { QStringLiteral("y"), text(place.y()) },
            { QStringLiteral("width"), text(place.width()) }, { QStringLiteral("height"), text(place.height()) } }, {} };
        SvgNode clip { prefix + QLatin1String("clipPath"), {}, { { QStringLiteral("id"), id } }, { frame } };
        SvgNode clipped { group.name, {}, { { QStringLiteral("clip-path"), QStringLiteral("url(#%1)").arg(id) } }, {} };
        group.children.push_back(std::move(clip));
        clipped.children.push_back(std::move(content));
        content = std::move(clipped);
    }

    const SvgNode m_source; ///< as it was
    QHash<QString, const SvgNode *> m_byId;
    QSizeF m_whole { 100, 100 };
    int m_room = 4 << 20; ///< for copies, in letters
    int m_drawn = 20 << 20; ///< letters of what the renderer draws again and again without a copy
    int m_frames = 0;
    bool m_isInDrawing = false;
};

}

void placeUses(SvgNode &document)
{
    // The Placer takes its duplicate before the walk starts to change the document.
    Placer(document).walk(document);
}

}
