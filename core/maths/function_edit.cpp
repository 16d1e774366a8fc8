/*
 * Changes one math function in the text: its properties, its arguments, or the rows and columns
 * they form. Structural edits read the arguments as fragments, alter that list, move argument to
 * where it belongs in the new order, and let rebuild write the function over its old range.
 * Nothing here refreshes node, so its positions and column count describe the text before the
 * edit.
 */
#include "core/maths/function_edit.h"

namespace omath {

// A null value removes the property, while an empty one that isn't null is stored.
HRESULT FunctionEdit::set(const char *name, const QString &value) const
{
    Structure structure = node.structure;
    if (value.isNull())
        structure.remove(name);
    else
        structure.set(name, value);
    return editor.setStructure(node, structure);
}

// The opposite is written out as 0 or 1; the property is never removed, even when the result
// equals usual.
HRESULT FunctionEdit::toggle(const char *name, bool usual) const
{
    return set(name, node.structure.flag(name, usual) ? QStringLiteral("0") : QStringLiteral("1"));
}

HRESULT FunctionEdit::keep(const QVector<int> &arguments, const char *element) const
{
    return editor.replaceFunction(node, QString::fromLatin1(element), arguments);
}

HRESULT FunctionEdit::keepAll() const
{
    QVector<int> all;
    for (int i = 0; i < int(node.arguments.size()); ++i)
        all.append(i);
    return keep(all);
}

QVector<Fragment> FunctionEdit::arguments() const
{
    QVector<Fragment> out;
    for (const List &list : node.arguments)
        out.append(editor.read({ list.start, list.end - list.start }));
    return out;
}

// Without arguments the function itself is deleted. Empty columnSides leave the structure's
// alignment as it is. The format comes from the function's first character, so it must be read
// before the range is replaced.
HRESULT FunctionEdit::rebuild(const QVector<Fragment> &arguments, const QStringList &columnSides) const
{
    if (arguments.isEmpty())
        return editor.replace({ node.start, node.end - node.start }, {});
    Structure structure = node.structure;
    if (!columnSides.isEmpty())
        structure.setColumnSides(columnSides);
    const auto format = editor.read({ node.start, 1 }).first().format;
    return editor.replace({ node.start, node.end - node.start }, makeFunction(structure, arguments, format));
}

HRESULT FunctionEdit::insertAt(int index) const
{
    QVector<Fragment> all = arguments();
    // An index equal to the size appends.
    argument = qBound(0, index, all.size());
    all.insert(argument, Fragment());
    return rebuild(all);
}

HRESULT FunctionEdit::removeArgument() const
{
    QVector<Fragment> all = arguments();
    all.remove(argument);
    argument = qMin(argument, all.size() - 1);
    return rebuild(all);
}

HRESULT FunctionEdit::insertRow(int below) const
{
    QVector<Fragment> all = arguments();
    // With 2 columns, 4 arguments and argument 3, below = 1 gives first = 4, and argument becomes
    // 5: same column, new row.
    const int first = qMin((argument / node.columns() + below) * node.columns(), all.size());
    all.insert(first, node.columns(), Fragment());
    argument = first + argument % node.columns();
    return rebuild(all);
}

HRESULT FunctionEdit::removeRow() const
{
    QVector<Fragment> all = arguments();
    const int first = argument / node.columns() * node.columns();
    all.remove(first, qMin(node.columns(), all.size() - first));
    // The index stays, so it now means the row that moved up, or the last argument if none did.
    argument = qMin(argument, all.size() - 1);
    return rebuild(all);
}

HRESULT FunctionEdit::insertColumn(int right) const
{
    const QVector<Fragment> all = arguments();
    const int columns = node.columns(), at = argument % columns + right;
    QVector<Fragment> wider;
    for (int i = 0; i < all.size(); ++i) {
        if (i % columns == at)
            wider.append(Fragment());
        wider.append(all[i]);
        // A column right of the last has at == columns, which no remainder reaches, so it is added
        // after each row's last cell.
        if (at == columns && i % columns == columns - 1)
            wider.append(Fragment());
    }
    QStringList sides = node.columnSides();
    sides.insert(at, QStringLiteral("center"));
    // Rows are one cell longer now: with 2 columns, argument 3 and right = 1, at is 2 and argument
    // becomes 1 * 3 + 2 = 5.
    argument = argument / columns * (columns + 1) + at;
    return rebuild(wider, sides);
}

HRESULT FunctionEdit::removeColumn() const
{
    const QVector<Fragment> all = arguments();
    QVector<Fragment> left;
    for (int i = 0; i < all.size(); ++i) {
        if (i % node.columns() != argument % node.columns())
            left.append(all[i]);
    }
    QStringList sides = node.columnSides();
    const int columns = node.columns(), row = argument / columns, column = argument % columns;
    sides.removeAt(column);
    // From 3 columns, argument 5 (row 1, column 2) becomes 1 * 2 + 1 = 3.
    argument = row * (columns - 1) + qMin(column, columns - 2);
    return rebuild(left, sides);
}

// Rows become lines of their own only if no other function encloses this one; otherwise the
// arguments are merely kept in place.
HRESULT FunctionEdit::separate() const
{
    TxBeanGCPRange equation;
    IKOMathMgr *manager = editor.manager();
    const bool isTop = manager->mathRangeAt(node.start, &equation)
        && placeAt(manager->tree(equation), node.start).function == nullptr;
    if (!isTop)
        return keepAll();
    const auto format = withStructure(editor.read({ node.start, 1 }).first().format, QString());
    // The break carries no math format, so it parts the equations.
    const Cell plainBreak { QChar(TxLineBreak), MathEditor::withoutMath(format), false };
    Fragment out;
    const QVector<Fragment> rows = arguments();
    for (int i = 0; i < rows.size(); ++i) {
        if (i)
            out.append(plainBreak);
        // An empty row gets a space, so that it still has a character in math format.
        out += rows[i].isEmpty() ? Fragment { { QLatin1Char(' '), format, false } } : rows[i];
    }
    const HRESULT hr = editor.replace({ node.start, node.end - node.start }, out);
    if (SUCCEEDED(hr))
        manager->EnterEdit(node.start);
    return hr;
}

HRESULT FunctionEdit::resize(int by) const
{
    const List &list = node.arguments.at(size_t(argument));
    Structure structure = list.structure;
    // Sizes stay within -2 to 2, and 0 is expressed by having no property: -1 raised by 1 removes
    // it.
    const int size = qBound(-2, structure.number("argSz") + by, 2);
    if (size)
        structure.set("argSz", QString::number(size));
    else
        structure.remove("argSz");
    // An argument's properties live in the format of the character at its end, so only that one is
    // rewritten.
    Fragment mark = editor.read({ list.end, 1 });
    if (list.isOpen || mark.isEmpty())
        return E_FAIL;
    mark[0].format = withStructure(mark[0].format, structure.values().isEmpty() ? QString() : structure.stored());
    return editor.replace({ list.end, 1 }, mark);
}

}
