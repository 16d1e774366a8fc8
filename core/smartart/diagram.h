#pragma once
// A diagram on a page: a group of shapes that keeps what it was made from.
#include "core/markup/package.h"
#include "core/markup/slide_ways.h"
#include "core/smartart/data_model.h"

#include <QHash>
#include <QList>
#include <QSizeF>

#include <functional>
#include <memory>

class AbstractModel;
namespace drawing {
class AbstractShape;
class AbstractTextFrame;
class GroupShape;
class ThemeColorScheme;
}
namespace dml {
struct DiagramParts;
}
namespace zav {
class RawParts;
}

namespace drawing::smartart {
struct LaidShape;
struct Looks;
struct Layout;
struct ShownPoint;
struct Surroundings;

/// The diagram as it is now: texts and looks that people gave its shapes are in the model. Changes of the members show
/// when they are applied.
class Diagram {
public:
    /// Null members when the group is no diagram, or a broken one. Boxes of old diagrams are points by their ids.
    explicit Diagram(GroupShape *group);
    /// For a group that is to become one.
    Diagram(GroupShape *group, DataModel model, Element layout, Element colors, Element style);
    ~Diagram();

    bool isValid() const { return !layout.isNull(); }

    /// Lines that name points which were there earlier, but not any more, get them back as they looked.
    void setOutline(const std::vector<OutlineLine> &lines, const Diagram *earlier);

    DataModel model;
    Element layout, colors, style; ///< dgm:layoutDef, dgm:colorsDef, dgm:styleDef

    /// Lays the diagram out for the group's size and replaces the group's shapes. Old diagrams become new ones by that.
    /// Where other programs know tricks that we don't, new words and looks leave every shape in its place.
    /// colorsBefore: the theme's that the shapes have been made for, when it has got others since. Belongs into a transaction.
    bool apply(const ThemeColorScheme *colorsBefore = nullptr);
    /// Whether the layout finds the places that the shapes have: other programs may know tricks that we don't.
    bool isUnderstood() const;
    /// Whether the letters are as large as the layout finds for a font, give or take that part of their size.
    bool hasLettersFor(const QString &font, double tolerance = 0) const;
    /// Gives texts that people changed in their shapes the sizes that a new layout would find, and all others with them.
    /// The shapes stay. Belongs into a transaction.
    void fitTexts();
    /// The point that a shape shows; null for others.
    QString pointOf(const AbstractShape *shape) const;
    QList<AbstractShape *> shapesOf(const QString &pointId) const;
    /// The shape that shows the point's text, else any other of it; null when there is none.
    AbstractShape *shapeOf(const QString &pointId) const;
    /// Its shapes point by point, each followed by the arrows and lines that lead to it.
    std::vector<ShownPoint> playOrder() const;

    /// Which of the looks of older programs it has (diagramStyleAt); -1 for none.
    int oldLook() const;
    /// False when diagrams of this kind have no such look.
    bool setOldLook(int index);

    // Which way the diagram runs.
    bool isReversed() const;
    void setReversed(bool reversed);
    /// Others stand as they do: a pyramid, a column.
    bool runsBothWays() const;

    /// How those below a point stand in an organisation chart: std, hang, l or r, as files say it. Null in layouts
    /// without such branches.
    QString branch(const QString &pointId) const;
    bool setBranch(const QString &pointId, const QString &branch);

    /// Shows what the text says, with its links.
    void takeText(AbstractTextFrame *text);
    /// Texts get the sizes that the layout finds for them.
    void forgetTextSizes();
    /// One of the definitions above. Colours and styles for all take the place of those that people gave to single shapes.
    void choose(Element Diagram::*member, const Element &definition);
    // What people did to single shapes: all of it, colours and the like, places and sizes.
    void reset();
    void forgetLooks();
    void forgetPlaces();

    /// What files keep of the diagram with its shapes as they are, without a new layout. False when they are better off as a group.
    bool keepInto(zav::RawParts &raw);

private:
    void load();
    void visitPoints(const std::function<void(Element &)> &visit);
    void drawAsOpened();
    void takeOverShapes();
    void takeOverShape(AbstractShape *shape, const Element &drawn, const Surroundings &around);
    void takeOverText(AbstractShape *shape, const Element &drawn, QStringList shown, const Surroundings &around);
    void takeOverUntied(const Element &tree);
    void keepWords(const QString &shapeId, Element text);
    void bringBack(const Item &item, const Diagram &earlier, const QHash<QString, QString> &ways);
    Element *sourceOf(const Element &shape);
    void giveLooksToPoints(const Layout &placed);
    void forgetDeleted(const Element &drawing);
    void nameDefinitions();
    void addParts(const std::function<void(const Surroundings &)> &write);
    opc::Relationships copiedWays(opc::PackageWriter &writer, const QByteArray &markup) const;
    QByteArray packageWith(const Element &drawing);
    Element drawingOfShapes();
    QSizeF laidOutSize() const;
    /// near: how far a shape may stand from there, EMU.
    bool isDrawnByUs(double near) const;
    Looks looks(const ThemeColorScheme *scheme = nullptr) const;
    bool redraw(const ThemeColorScheme *colorsBefore);
    bool replaceShapes(const Element &drawing, std::vector<Element> shapes, std::vector<Element> connections);
    QString fontFamily() const;
    Layout arranged() const;
    bool isShown(const Layout &placed) const;
    QHash<QString, const Element *> drawnTexts() const;
    bool fitText(AbstractShape *shape, const Element &drawn, const LaidShape &placed, const LaidShape *before) const;

    GroupShape *m_group;
    dml::LinkHosts m_hosts;
    Element m_drawing; ///< the shapes as they were when they were laid out
    bool m_isChanged = false; ///< some aren't like that any more
    bool m_hasLostWords = false; ///< nobody can tell which point has which of those that are seen
    bool m_hasOwnWords = true; ///< false where a file's points said something else than its drawing; they took what is seen
    DataModel m_laidOut; ///< what they were made from, if so
    opc::Relationships m_ways; ///< to pictures that points are filled with, and to where they lead
    std::shared_ptr<opc::Package> m_package; ///< holds these pictures
};

/// A shape of a diagram, as animations know it.
struct ShownPoint {
    QString shape; ///< the id that files give it
    QString point; ///< what it says something about
    int level; ///< of that point, from 0; -1 when the shape shows none
};
/// Hears of each new layout, within its step, with the shapes in their play order.
using DiagramListener = void (*)(GroupShape *diagram, const std::vector<ShownPoint> &before, const std::vector<ShownPoint> &after);
void setDiagramListener(DiagramListener listener);

/// Deletes what the shapes of one diagram show, and lays out the rest; the last point takes the diagram along. False when
/// they belong to no diagram or to several. Belongs into a transaction. next: what people go on with, a neighbour; null
/// when nothing is left.
bool deletePoints(const QList<AbstractShape *> &shapes, AbstractShape **next);

/// Lays out the diagram anew, and any in the group, if it was stretched, so that its shapes and texts fit the new size.
/// Layouts that we don't understand stay stretched.
void followFrame(AbstractShape *shape);

/// Fits the texts of all diagrams that changed texts belong to.
void followTexts(const std::vector<AbstractModel *> &changed);

/// A point for each paragraph that says something, without its links; indented ones lie below those before them.
DataModel pointsOf(AbstractTextFrame *text);

/// What the boxes of an old diagram say; connectors lead from each to those below it.
DataModel pointsOf(const GroupShape *oldDiagram);

/// Whether another theme gives the diagram other colours: our sets take some between those of the theme, and files may leave all of the drawing
/// to whoever opens them.
bool isColoredByTheme(const GroupShape &diagram);

/// Whether the shape shows a point of a diagram, be it without words.
bool showsPoint(const AbstractShape *shape);

/// The diagram that a shape stands for or belongs to; null for others.
GroupShape *diagramAround(AbstractShape *shape);

}
