#pragma once
// Equations written in one line: "x=(-b±√(b^2-4ac))/2a". Operators between operands become fractions, scripts, roots.
#include "core/maths/math_grammar.h"
#include "core/maths/math_tree.h"
#include "core/store/property_bag.h"
#include "core/text/math_face.h"

#include <QColor>

namespace omath {

/// A character with its format; those of marks hold the structure.
struct Cell {
    QChar character;
    zav::KPropertyBagRef format;
    bool isNew = false; ///< made by building up
};
using Fragment = QVector<Cell>;

QString textOf(const Fragment &fragment);
QString structureOf(const zav::KPropertyBagRef &format);
/// The same format for a mark that says that; empty: for a character.
zav::KPropertyBagRef withStructure(zav::KPropertyBagRef format, const QString &structure);
List treeOf(const Fragment &fragment);

/// A function over its arguments, its marks in that format.
Fragment makeFunction(const Structure &structure, const QVector<Fragment> &arguments, const zav::KPropertyBagRef &format);

/// What is complete becomes structure; the rest stays as it is, and nothing is lost.
Fragment buildUp(const Fragment &line);
Fragment buildUp(const QString &line, const zav::KPropertyBagRef &format);
/// Names such as "\alpha" become the signs they stand for; nothing is built.
Fragment withSigns(const Fragment &line);

/// How far a line is that somebody types.
struct Unfinished {
    int start = 0; ///< behind the innermost bracket that is still open
    uint32_t bracket = 0; ///< that bracket
    bool isInText = false; ///< in quotes
    uint32_t name = 0; ///< what "\name" at the end stands for
    int waiting = -1; ///< where a function or sum begins that has no operand yet, at the end
    Binding last = Binding::End; ///< of the last sign
};
Unfinished unfinished(const Fragment &line);

/// The reverse, in the formats that the characters had.
Fragment linearize(const Fragment &equation);
/// As people read it. sources: where each character comes from.
QString linearText(const QString &text, const List &tree, QVector<int> *sources = nullptr);

/// The place in the first empty argument among what is new; -1: there is none.
int firstNewGap(const Fragment &fragment);

/// An equation outside of any text, for pictures of it.
std::unique_ptr<IMathLayout> layOut(const Fragment &equation, double size, const QColor &color, bool isDisplay);

/// The character that stands for a typed name such as "alpha"; 0: nobody knows it.
uint32_t namedSymbol(const QString &name);

}
