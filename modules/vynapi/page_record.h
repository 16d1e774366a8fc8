#pragma once
// What people change with the mouse or by typing, seen by what differs afterwards.
#include "core/drawing/blip.h"

#include <QStringList>
#include <QVector>

namespace script {

/// The order of the slides, and what lies on the one that people see.
struct PageRecord {
    /// Statements that give a colour, behind the path of its object. Empty: none that one can name.
    using Color = QStringList;
    /// The same for members of outlines and effects. The first one of each format says whether there is any.
    using Looks = QVector<QVector<QStringList>>;
    struct Letters {
        int start = 0, length = 0; ///< from 1
        Color color, highlight;
        Looks looks;
    };
    struct Fill {
        int type = 0;
        Color statements; ///< those of pictures name their file as %file%
        drawing::BlipAtomPtr picture;
        bool operator==(const Fill &other) const { return statements == other.statements && picture == other.picture; }
    };
    /// What a chart shows.
    struct Data {
        QVector<QStringList> cells; ///< as a macro writes them; empty: nothing
        QString range; ///< the statement that chooses those it shows
    };
    /// Words that do something when they are clicked.
    struct Link {
        int start = 0, length = 0; ///< from 1
        QStringList action;
        bool operator==(const Link &other) const { return start == other.start && length == other.length && action == other.action; }
    };
    struct Shape {
        int id = 0, number = 0, type = 0;
        QString maker; ///< "AddShape(1, 10, 10, 80, 40)"; empty for what no macro can make
        double left = 0, top = 0, width = 0, height = 0, rotation = 0;
        bool isFlippedAcross = false, isFlippedDown = false, keepsProportions = false;
        QString name, text, path;
        Fill fill;
        Color line;
        Looks looks;
        QVector<Letters> letters;
        Looks paragraphs;
        QVector<Link> links;
        QStringList action; ///< of a click on the shape
        QVector<int> levels; ///< of each paragraph, as a macro that wrote the text would find them
        QVector<QStringList> cells; ///< texts of a table, by row
        QVector<QStringList> cellFills, cellColors; ///< statements for them and for their letters
        int joinedCells = 0; ///< places of a table's grid that show no text of their own
        QString tableStyle;
        QVector<double> columnWidths, rowHeights;
        QStringList points; ///< texts of a diagram
        int chartType = 0;
        Data data;
        drawing::BlipAtomPtr picture;
        QVector<Shape> inner; ///< of a group
        QStringList adjustments, docks; ///< docks: statements for both ends of a connector, empty for free ones
    };
    struct Effect {
        int id = 0, paragraph = 0; ///< paragraph: 0 for the whole shape
        QString maker; ///< "shape, effect, level, trigger, exit"
        Looks looks;
    };
    struct Slide {
        QString design;
        Looks transition, footers;
        QVector<Shape> texts; ///< of all placeholders, with nothing but text and levels: people write in the outline, too
    };
    QVector<int> slides; ///< their ids
    QString size; ///< the statement for that of the slides
    QStringList themeColors; ///< statements for all designs
    QVector<Slide> looks; ///< of all slides
    QVector<Effect> effects; ///< of the slide that people see
    int shown = 0; ///< id
    Fill background; ///< of that slide
    QString notes; ///< below it
    QVector<Shape> shapes; ///< but for footers and the like
    int shapeCount = 0; ///< with them

    /// before: what was known until now; shapes that came since get variables. Null at the start.
    static PageRecord now(const PageRecord *before);
    /// The id of the slide that people see; 0 for none.
    static int shownNow();
    /// Marked by people, who may be about to type over it.
    static QString markedText();
    /// Of the state before a step: a text that was marked from end to end and replaced. The new one is then told as a whole, as
    /// other presentations have other words there.
    void forgetReplaced(const QString &marked, const PageRecord &after);
};

/// Whether a macro can make all that came. Other slides only by their commands.
bool canTell(const PageRecord &before, const PageRecord &after);
/// Lines of a macro that lead from one to the other.
QStringList differences(const PageRecord &before, const PageRecord &after);

}
