#pragma once
// What a diagram says: its points as a tree, without any place or look of shapes.
#include "core/markup/element.h"

#include <QHash>
#include <QStringList>

#include <functional>
#include <utility>

enum class TxReading;

namespace drawing::smartart {

using xml::Element;

/// The words of a point or transition, a line for each paragraph.
QString textOf(const Element &point);

/// One point with those below it.
struct Item {
    Element point; ///< dgm:pt
    Element before, after; ///< the transitions from its parent and to its next sibling, which may have shapes, too
    std::vector<Item> children;

    /// Empty, with new ids.
    static Item create(const QString &text = {});
    QString id() const { return point.attribute("modelId"); }
    bool isAssistant() const { return point.attribute("type") == QLatin1String("asst"); }
    void setAssistant(bool assistant);
    QString text() const { return textOf(point); }
    /// Letters that stay keep their looks; new ones look like those before them.
    /// above: how the points before it are read.
    void setText(const QString &text, TxReading above = {});
};

/// A line of the outline.
struct OutlineLine {
    int level; ///< from 0
    QString text;
    QString id; ///< of the point that it shows; null for a new one

    friend bool operator==(const OutlineLine &a, const OutlineLine &b)
    {
        return a.level == b.level && a.text == b.text && a.id == b.id;
    }
};

class DataModel {
public:
    /// No more levels or points are read than a person could have made.
    static constexpr int MostLevels = 30, MostPoints = 5000;

    DataModel();
    /// False when it is none.
    bool read(const QByteArray &markup);

    Item root; ///< the document; its children are what people see first
    /// As the file has them: `bg`, `whole`, `extLst`.
    std::vector<Element> others;
    /// Points that stand for shapes (dgm:pt of type pres), with what people changed of these.
    std::vector<Element> shapes;
    /// Their connections: presOf and presParOf.
    const std::vector<Element> &shapeConnections() const { return m_connections; }
    void setShapeConnections(std::vector<Element> connections);
    /// The points whose words a shape has, from the first line to the last.
    QStringList shownBy(const QString &shapeId) const { return m_shownBy.value(shapeId); }
    /// The points that no shape shows: some layouts have room for a few only.
    QStringList hidden() const;

    /// With the points and connections of shapes as they stand above.
    QByteArray write() const;

    /// Null when there is none.
    Item *find(const QString &id);
    /// Of the list that holds the point. Null for the document and for unknown points.
    std::vector<Item> *siblings(const QString &id, int *index = nullptr);
    Item *parent(const QString &id);
    int count() const;

    // Changes. Each answers the point that is to be selected afterwards; null when there was nothing to do.
    QString addAfter(const QString &id);
    QString addBefore(const QString &id);
    QString addBelow(const QString &id, bool assistant = false);
    QString addAbove(const QString &id);
    /// Those below it take its place.
    QString remove(const QString &id);
    /// One level up, behind its parent, with those below it; its neighbours stay.
    QString promote(const QString &id);
    /// Below the one before it.
    QString demote(const QString &id);
    QString move(const QString &id, int places);

    std::vector<OutlineLine> outline() const;
    /// Points keep their looks as long as their lines keep their ids, and find them again by what they said, now or earlier.
    void setOutline(std::vector<OutlineLine> lines, const std::vector<OutlineLine> &earlier = {});

private:
    std::vector<Element> m_connections;
    QHash<QString, QStringList> m_shownBy; ///< asked for each shape, again and again
};

/// As files write them.
QString newId();
/// The same for the same words: what a file leaves out is known again when somebody reads the file again.
QString idFrom(const QString &words);

}
