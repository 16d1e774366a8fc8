#pragma once
// Equations as trees. The text holds all of an equation: a start mark begins a fraction, root or other function, an end
// mark ends each of its arguments, and the start mark's run says what it is. So undo, copies and files need nothing else.
#include "core/text/text_stream_face.h"

#include <QString>
#include <QStringList>
#include <QVector>

#include <functional>
#include <memory>
#include <vector>

namespace omath {

constexpr char16_t StartMark = 0x001A; ///< of a function
constexpr char16_t EndMark = 0x001B; ///< of an argument

/// What a run's Chp::Math says of its equation. Display equations stand on lines of their own as long as they are alone
/// there.
enum MathPlace { NoMath = 0, InlineMath = 1, DisplayCenterGroup = 2, DisplayCenter = 3, DisplayLeft = 4, DisplayRight = 5 };

enum OMathFunctionType {
    FunctionNone = 0,
    FunctionAcc = 1,
    FunctionBar,
    FunctionBox,
    FunctionBorderBox,
    FunctionDelim,
    FunctionEqArray,
    FunctionFrac,
    FunctionFunc,
    FunctionGroupChar,
    FunctionLimLow,
    FunctionLimUpp,
    FunctionMat,
    FunctionNary,
    FunctionPhantom,
    FunctionScrPre,
    FunctionRad,
    FunctionScrSub,
    FunctionScrSubSup,
    FunctionScrSup,
    FunctionRun = 20,
    FunctionNormalText = 21,
    FunctionLiteralText = 22,
};

/// A kind of function: its element in files, and those of its arguments in their order.
struct FunctionInfo {
    int type;
    const char *element;
    const char *arguments[3];
    bool isList; ///< as many arguments as somebody likes, all of the first name
    const char *properties; ///< names in the order of files
};
const FunctionInfo *functionInfo(int type);
const FunctionInfo *functionInfo(const QString &element);

/// What a mark says: the function's element with its properties, "d" with begChr = "[". Properties that files leave out
/// are absent; `count` and `columns` tell how many arguments lists and matrices have.
class Structure {
public:
    Structure() = default;
    explicit Structure(const QString &stored);
    QString stored() const;

    QString element;
    bool has(const char *name) const;
    QString value(const char *name, const QString &missing = {}) const;
    int number(const char *name, int missing = 0) const;
    bool flag(const char *name, bool missing = false) const;
    void set(const char *name, const QString &value);
    void remove(const char *name);
    /// Of a matrix: one for each column.
    void setColumnSides(const QStringList &sides);
    const QVector<QPair<QString, QString>> &values() const { return m_values; }

private:
    QVector<QPair<QString, QString>> m_values;
};

struct Node;

/// An equation or an argument: functions and runs without gaps.
struct List {
    int start = 0, end = 0; ///< without the end mark
    bool isOpen = false; ///< the end mark is missing
    Structure structure; ///< of the end mark: argSz
    std::vector<Node> nodes;
};

struct Node {
    int type = FunctionRun;
    int start = 0, end = 0; ///< with all marks
    Structure structure;
    std::vector<List> arguments;

    int columns() const; ///< of a matrix
    /// Where the cells of each column stand: "center", "left" or "right".
    QStringList columnSides() const;
    /// Nobody sees it, nor writes there: the degree of a square root.
    bool isHidden(size_t argument) const;
    /// What isn't says nothing, though it may have its room.
    bool isDrawn(size_t argument) const;
};

/// `structureAt` answers what the mark at a position says. Marks without their partner do no harm.
List parse(const QString &text, int start, int end, const std::function<QString(int)> &structureAt);

/// The innermost list whose contents hold the position, and the function it belongs to; null for the equation itself.
struct Place {
    const List *list = nullptr;
    const Node *function = nullptr;
    int argument = 0;
    std::vector<std::pair<const Node *, int>> path; ///< functions from the outside in, with the arguments
};
Place placeAt(const List &equation, int position);

/// Letters that stand in the text and not in the drawing.
std::vector<TxBeanGCPRange> undrawnIn(const List &equation);

/// The smallest range that holds the asked one and cuts no function.
TxBeanGCPRange integralRange(const List &equation, TxBeanGCPRange range);

/// The character's form in that alphabet; itself when it has none.
/// script: 0 roman, 1 script, 2 Fraktur, 3 double-struck, 4 sans-serif, 5 monospace.
uint32_t mathLetter(uint32_t character, int script, bool bold, bool italic);
/// The reverse for a text.
QString convertToRomanPlain(const QString &text);
/// The letters of a text with equations, for lists of titles and the like: "x/y" is "x y".
QString withoutMarks(const QString &text);

}
