#pragma once
// What people change with the mouse or by typing, seen by what differs afterwards.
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
    struct Shape {
        int id = 0, number = 0;
        QString maker; ///< "AddShape(1, "; place and size follow
        double left = 0, top = 0, width = 0, height = 0, rotation = 0;
        QString text, path;
        Color fill, line;
        Looks looks;
        QVector<Letters> letters;
        QVector<QStringList> cells; ///< texts of a table, by row
    };
    struct Slide {
        QString design;
        Looks transition;
    };
    QVector<int> slides; ///< their ids
    QVector<Slide> looks; ///< of all slides
    QStringList effects; ///< of the slide that people see: "shape, effect, 0, trigger, exit"
    int shown = 0; ///< id
    QVector<Shape> shapes;

    static PageRecord now();
};

/// Lines of a macro that lead from one to the other.
QStringList differences(const PageRecord &before, const PageRecord &after);

}
