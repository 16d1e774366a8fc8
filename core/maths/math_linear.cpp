/*
 * Carries equations as cells, one character with its format each, and turns them into text, trees
 * and finished layouts. A mark's cell holds the structure of its function in its format, and
 * treeOf hands these to the parser by position. That works because textOf gives one character per
 * cell, so an index means the same in the text, the tree and the fragment.
 */
#include "core/maths/math_linear.h"

#include "core/maths/math_layout.h"
#include "core/maths/math_symbols.h"

namespace omath {

using zav::KPropertyBagRef;

QString textOf(const Fragment &fragment)
{
    QString text;
    text.reserve(fragment.size());
    for (const Cell &cell : fragment)
        text += cell.character;
    return text;
}

QString structureOf(const KPropertyBagRef &format)
{
    const ZVALUE *value = format ? format->ownValue(Chp::MathStructure) : nullptr;
    return value ? KSharedBlock::toQString(*value) : QString();
}

List treeOf(const Fragment &fragment)
{
    const QString text = textOf(fragment);
    return parse(text, 0, text.size(), [&](int position) { return structureOf(fragment.at(position).format); });
}

KPropertyBagRef withStructure(KPropertyBagRef format, const QString &structure)
{
    // An empty structure removes the property instead of storing an empty text, so a format taken
    // from a mark can serve for plain characters.
    if (structure.isEmpty()) {
        format.remove(Chp::MathStructure);
        return format;
    }
    format.setText(Chp::MathStructure, structure);
    return format;
}

Fragment makeFunction(const Structure &structure, const QVector<Fragment> &arguments, const KPropertyBagRef &format)
{
    Structure own = structure;
    const FunctionInfo *info = functionInfo(structure.element);
    if (info && info->isList)
        own.set("count", QString::number(arguments.size()));
    Fragment out;
    // Only the start mark tells the structure; an end mark closes each argument. Arguments of 1
    // and 3 cells thus make 7 cells.
    out.append({ QChar(StartMark), withStructure(format, own.stored()), true });
    const KPropertyBagRef end = withStructure(format, QString());
    for (const Fragment &argument : arguments) {
        out += argument;
        out.append({ QChar(EndMark), end, true });
    }
    return out;
}

static int firstNewGap(const List &list, const Fragment &fragment)
{
    for (const Node &node : list.nodes) {
        for (size_t i = 0; i < node.arguments.size(); ++i) {
            const List &argument = node.arguments[i];
            // An argument's end is the index of its end mark, whose isNew tells whether
            // makeFunction made it. The search goes into filled arguments before it goes on, so
            // the first gap in reading order is found.
            const bool isGap = argument.nodes.empty() && !argument.isOpen && !node.isHidden(i) && fragment.at(argument.end).isNew;
            const int gap = isGap ? argument.start : firstNewGap(argument, fragment);
            if (gap >= 0)
                return gap;
        }
    }
    return -1;
}

int firstNewGap(const Fragment &fragment)
{
    return firstNewGap(treeOf(fragment), fragment);
}

std::unique_ptr<IMathLayout> layOut(const Fragment &equation, double size, const QColor &color, bool isDisplay)
{
    Source source;
    source.text = textOf(equation);
    source.place = isDisplay ? DisplayLeft : InlineMath;
    // One run per character, with the width left at 0, so Layout doesn't shift the lines. Without
    // a MathStyle a character leans.
    for (const Cell &cell : equation) {
        Source::Run run;
        run.length = 1;
        run.look.size = size;
        run.look.color = color;
        run.look.italic = !cell.format.has(Chp::MathStyle) || cell.format.value(Chp::MathStyle) >= 2;
        run.structure = structureOf(cell.format);
        source.runs.append(run);
    }
    return std::make_unique<Layout>(source, 0);
}

uint32_t namedSymbol(const QString &name)
{
    return symbolTable().names.value(name);
}

}
