// Writes equations in one line, so that reading it gives the same equation.
#include "core/maths/math_linear.h"

#include <algorithm>

namespace omath {

namespace {

/// Where each character of the line comes from.
struct Letter {
    QChar character;
    // Index into the text the Writer was given. Signs that it adds have no place of their own and
    // carry the start of the function or list they belong to, so linearize() can still fetch a
    // format for them.
    int source;
};
using Letters = QVector<Letter>;

// Outside the line the answer is End, so callers may ask for the first or last letter of an empty
// line.
Binding bindingOf(const Letters &letters, int at)
{
    return at >= 0 && at < letters.size() ? omath::bindingOf(letters[at].character.unicode()) : Binding::End;
}

/// Some signs only tell a reading program how to build an equation. People see what they would write without it.
enum class For { Programs, People };

class Writer {
public:
    Writer(const QString &text, For reader)
        : m_text(text)
        , m_isForPeople(reader == For::People)
    {
    }

    /// From behind: how a function is written depends on what follows.
    Letters list(const List &list) const
    {
        Letters out, first; // of several fractions side by side, which tells for all of them
        for (size_t i = list.nodes.size(); i-- > 0;) {
            const Node &node = list.nodes[i];
            if (node.type >= FunctionRun) {
                out = run(node) + out;
                continue;
            }
            // For people an undrawn phantom leaves only the room it takes: one blank, or nothing
            // where zeroWid is set.
            if (m_isForPeople && node.type == FunctionPhantom && !node.isDrawn(0)) {
                if (!node.structure.flag("zeroWid"))
                    out.prepend({ QLatin1Char(' '), node.start });
                continue;
            }
            // `out` holds everything behind this node, so its first letter is the neighbour that
            // could be taken for part of this function.
            const Binding behind = bindingOf(out, 0);
            const bool goesOn = behind >= Binding::Large || (!out.isEmpty() && isBar(out[0].character.unicode()));
            // Fractions side by side are all judged by what stands before the first one, which is
            // written ahead and kept in `first` until the loop gets there. With "x" before 1/2 and
            // 3/4, the row begins at node 1 and "1/2" would join x, so the result is x〖1/2〗〖3/4〗.
            const size_t begin = beginOfRow(list, i);
            if (begin < i && first.isEmpty())
                first = function(list.nodes[begin], true);
            Letters one = begin == i && !first.isEmpty() ? std::exchange(first, {}) : function(node, goesOn);
            // A box round nothing leaves no letters, but joins() reads line[0] and the code below
            // reads one.last(), so there has to be one.
            if (one.isEmpty())
                one.append({ QLatin1Char(' '), node.start });
            // In brackets a function needs no blank after it. Without them a blank marks its end
            // when the line goes on, except where isClosed() says that the end shows. If a blank
            // of the equation stands behind, programs get a second one in any case, or the
            // equation would lose its own.
            if (joins(list, begin, begin < i ? first : one))
                one = inGroup(one, node.start);
            // Programs use up the blank by the function.
            else if (goesOn && (behind == Binding::Blank ? !m_isForPeople : !isClosed(node)) && one.last().character != QLatin1Char(' '))
                one.append({ QLatin1Char(' '), node.start });
            out = one + out;
        }
        // Nodes without letters, such as a lone phantom of zero width, still give one blank.
        // base() and operand() take inner.last() and inner[0] once they know that there are nodes,
        // and rely on this.
        if (out.isEmpty() && !list.nodes.empty())
            out.append({ QLatin1Char(' '), list.start });
        return out;
    }

private:
    static void add(Letters &out, const QString &text, int source)
    {
        for (const QChar c : text)
            out.append({ c, source });
    }
    static Letters between(const char16_t *open, const Letters &inner, const char16_t *close, int source)
    {
        Letters out;
        add(out, QString::fromUtf16(open), source);
        out += inner;
        add(out, QString::fromUtf16(close), source);
        return out;
    }
    /// Brackets that nobody sees once it is built.
    static Letters inGroup(const Letters &inner, int source) { return between(u"〖", inner, u"〗", source); }

    Letters run(const Node &node) const
    {
        Letters out;
        for (int i = node.start; i < node.end; ++i)
            out.append({ m_text[i], i });
        return out;
    }
    QString textOf(const Node &node) const { return m_text.mid(node.start, node.end - node.start); }

    static bool isClosed(const Node &node)
    {
        return node.type == FunctionDelim || node.type == FunctionMat || node.type == FunctionEqArray;
    }

    static size_t beginOfRow(const List &list, size_t at)
    {
        while (at && list.nodes[at].type == FunctionFrac && list.nodes[at - 1].type == FunctionFrac)
            --at;
        return at;
    }
    /// It would take in what stands before it.
    bool joins(const List &list, size_t at, const Letters &line) const
    {
        if (!at)
            return false;
        const Node &node = list.nodes[at], &before = list.nodes[at - 1];
        // Behind another function only these two reach back: a fraction would take it into its
        // numerator, and leading scripts would become its own.
        if (before.type < FunctionRun)
            return node.type == FunctionScrPre || node.type == FunctionFrac;
        const QString text = textOf(before);
        const Binding last = omath::bindingOf(text.back().unicode());
        // Half a surrogate pair can't be looked up by itself, so it counts as something that would
        // be joined.
        if (node.type == FunctionFrac || node.type == FunctionScrPre)
            return last == Binding::Operand || last == Binding::Close || text.back().isSurrogate() || isOneNumber(text, line);
        // "xsin" is no function.
        const bool isName = line.size() > 1 && line[1].character.isLetter() && isLatin(line[0].character) && isLatin(line[1].character);
        return (isName && isLatin(text.back())) || isOneNumber(text, line);
    }
    static bool isLatin(QChar c) { return c.isLetter() && c.unicode() < 128; }
    /// "1," and "2".
    static bool isOneNumber(const QString &text, const Letters &line)
    {
        const bool hasPoint = text.endsWith(QLatin1Char(',')) || text.endsWith(QLatin1Char('.'));
        // The bool counts as 1 and skips the sign: for "1," `last` is 0, the digit. A lone ","
        // gives -1 and is no number.
        const int last = text.size() - 1 - hasPoint;
        return last >= 0 && text[last].isDigit() && line[0].character.isDigit();
    }

    /// Letters and digits, nothing else.
    bool isWord(const List &list) const
    {
        // An empty list is no word. That makes group() write "()" for it, which keeps the place of
        // the argument.
        if (list.nodes.size() != 1 || list.nodes[0].type < FunctionRun)
            return false;
        const QString text = textOf(list.nodes[0]);
        return std::all_of(text.begin(), text.end(), [](QChar c) {
            return c.isSurrogate() || (omath::bindingOf(c.unicode()) == Binding::Operand && c != QLatin1Char('\\') && c != QLatin1Char('"'));
        });
    }
    static bool isOne(const List &list, std::initializer_list<int> types)
    {
        return list.nodes.size() == 1 && std::find(types.begin(), types.end(), list.nodes[0].type) != types.end();
    }

    /// In brackets that drop when it is built, unless it is one word.
    Letters group(const List &list, int source, bool isFraction = false) const
    {
        // A fraction may hold a single script or root without brackets: x^2 over y is written
        // x^2/y, while a+b over c needs (a+b)/c. As an exponent the same x^2 gets brackets:
        // a^(x^2).
        const bool isPlain = isWord(list)
            || (isFraction && isOne(list, { FunctionScrSub, FunctionScrSup, FunctionScrSubSup, FunctionRad }));
        return isPlain ? this->list(list) : between(u"(", this->list(list), u")", source);
    }

    /// What bears scripts or limits. Brackets of its own stay.
    Letters base(const List &list, int source, bool isLimit) const
    {
        // The empty brackets keep the script from falling to whatever stands before it.
        if (list.nodes.empty())
            return between(u"(", {}, u")", source);
        const Letters inner = this->list(list);
        const QString text = list.nodes[0].type >= FunctionRun ? textOf(list.nodes[0]) : QString();
        const bool isNumber = !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar c) { return c.isDigit(); });
        const Binding binding = bindingOf(inner, 0);
        // Counted in code points, so that a letter made of two surrogates is still one. "x" and a
        // number such as "12" stay bare, but "ab" becomes 〖ab〗, or the script would hold to b
        // alone.
        const bool isOne = text.toUcs4().size() == 1 && (binding == Binding::Operand || text[0].isSurrogate() || (isLimit && binding == Binding::Operator));
        const bool isPlain = list.nodes.size() == 1 && inner.last().character != QLatin1Char(' ')
            && (isNumber || isOne || isFunctionName(text) || isClosed(list.nodes[0]) || (isLimit && list.nodes[0].type == FunctionGroupChar));
        return isPlain ? inner : inGroup(inner, source);
    }

    /// Of a function or sum. Its end is seen only before an operator.
    Letters operand(const List &list, int source, bool goesOn, bool isSum) const
    {
        if (list.nodes.empty())
            return between(u"(", {}, u")", source);
        const Letters inner = this->list(list);
        // A sum that goes on gets brackets even round one word, or it would take in what follows.
        // An operand that starts with 〖 needs a second pair, since the first alone would pass for
        // the whole operand: 〖ab〗_1 becomes 〖〖ab〗_1〗.
        const bool isPlain = isWord(list) || isOne(list, { FunctionDelim, FunctionScrSub, FunctionScrSup, FunctionScrSubSup, FunctionRad })
            || (isSum && isOne(list, { FunctionFrac }));
        return isPlain && !(isSum && goesOn) && inner[0].character != QChar(0x3016) ? inner : inGroup(inner, source);
    }

    Letters function(const Node &node, bool goesOn) const;
    Letters delimiters(const Node &node) const;

    // Only a reference: the text must outlive the Writer, and the positions of the nodes must
    // count from its start.
    const QString &m_text;
    const bool m_isForPeople;
};

// The inside is written first, because its first and last letters decide whether equal bars can
// stand as they are. For programs, brackets that don't tell by themselves which side they are on
// are marked with ├ and ┤.
Letters Writer::delimiters(const Node &node) const
{
    const auto &a = node.arguments;
    const Structure &s = node.structure;
    const QString first = s.value("begChr", QStringLiteral("(")), last = s.value("endChr", QStringLiteral(")"));
    Letters inner;
    for (size_t i = 0; i < a.size(); ++i) {
        const QString separator = s.value("sepChr", QStringLiteral("|"));
        if (i)
            add(inner, separator == QLatin1String("|") && !m_isForPeople ? QStringLiteral("│") : separator, node.start);
        inner += list(a[i]);
    }
    const auto is = [](const QString &sign, Binding binding) { return !sign.isEmpty() && omath::bindingOf(sign[0].unicode()) == binding; };
    const Binding front = bindingOf(inner, 0), back = bindingOf(inner, inner.size() - 1);
    // Equal bars don't show which one opens. They stay bare only if the inside ends with an
    // operand or a closing bracket and holds no bar of the same kind: |x| is clear, while x+
    // between bars is written ├|x+┤| for programs.
    const bool isBars = first == last && first.size() == 1 && isBar(first[0].unicode()) && front >= Binding::Operator
        && front != Binding::Script && front != Binding::Blank && (back == Binding::Operand || back == Binding::Close)
        && std::none_of(inner.begin(), inner.end(), [&](const Letter &letter) { return letter.character == first[0]; });
    // A bracket that is left out is an empty string and neither opens nor closes. So "[" with
    // nothing on the right becomes ├[x┤ and a blank.
    const bool isPlain = isBars || m_isForPeople || (is(first, Binding::Open) && is(last, Binding::Close));
    Letters out;
    add(out, isPlain ? first : QStringLiteral("├") + first, node.start);
    out += inner;
    // A bracket behind ┤ would say how this one looks.
    add(out, isPlain ? last : QStringLiteral("┤") + (last.isEmpty() ? QStringLiteral(" ") : last), node.start);
    return out;
}

// Arguments are written through list() again, which takes care of nesting. Their order is fixed
// for each type: lower before upper, degree before radicand, and the base last for leading
// scripts. `goesOn` matters to operand() alone, as the end of an operand can't be seen.
Letters Writer::function(const Node &node, bool goesOn) const
{
    const auto &a = node.arguments;
    const Structure &s = node.structure;
    const int at = node.start;
    Letters out;
    const auto sign = [&](const QString &text) { add(out, text, at); };
    switch (node.type) {
    case FunctionFrac: {
        const QString type = s.value("type");
        out = group(a[0], at, true);
        sign(type == QLatin1String("skw") ? QStringLiteral("⁄")
                : type == QLatin1String("lin")   ? QStringLiteral("∕")
                : type == QLatin1String("noBar") ? QStringLiteral("¦")
                                                 : QStringLiteral("/"));
        out += group(a[1], at, true);
        break;
    }
    case FunctionScrSub:
    case FunctionScrSup:
    case FunctionScrSubSup:
        out = base(a[0], at, false);
        sign(node.type == FunctionScrSup ? QStringLiteral("^") : QStringLiteral("_"));
        out += group(a[1], at);
        if (node.type == FunctionScrSubSup) {
            sign(QStringLiteral("^"));
            out += group(a[2], at);
        }
        break;
    case FunctionScrPre:
        sign(QStringLiteral("_"));
        out += group(a[0], at);
        sign(QStringLiteral("^"));
        out += group(a[1], at);
        sign(QStringLiteral(" "));
        out += base(a[2], at, false);
        break;
    case FunctionRad:
        sign(QStringLiteral("√"));
        // With a degree both parts share one pair of brackets, so the cube root of x is √(3&x).
        // Without it group() decides, giving √x or √(a+b).
        if (s.flag("degHide")) {
            out += group(a[1], at);
            break;
        }
        sign(QStringLiteral("("));
        out += list(a[0]);
        sign(QStringLiteral("&"));
        out += list(a[1]);
        sign(QStringLiteral(")"));
        break;
    case FunctionNary:
        sign(s.value("chr", QStringLiteral("∫")));
        if (!s.flag("subHide")) {
            sign(QStringLiteral("_"));
            out += group(a[0], at);
        }
        if (!s.flag("supHide")) {
            sign(QStringLiteral("^"));
            out += group(a[1], at);
        }
        // MathEditor::reopenLimits() cuts the line at this sign to get the limits without the
        // operand.
        sign(QStringLiteral("▒"));
        out += operand(a[2], at, goesOn, true);
        break;
    case FunctionDelim: return delimiters(node);
    case FunctionMat:
    case FunctionEqArray: {
        // Cells lie row by row. With 2 columns, a, b, c and d give ■(a&b@c&d) for programs and "a
        // b; c  d" for people. An equation array counts as 1 column, so the remainder is 0 each
        // time and every part starts a row.
        const int columns = node.type == FunctionMat ? node.columns() : 1;
        const QString nextColumn = m_isForPeople ? QStringLiteral("  ") : QStringLiteral("&");
        const QString nextRow = m_isForPeople ? QStringLiteral("; ") : QStringLiteral("@");
        if (!m_isForPeople)
            sign(node.type == FunctionMat ? QStringLiteral("■(") : QStringLiteral("█("));
        for (size_t i = 0; i < a.size(); ++i) {
            if (i)
                sign(i % size_t(columns) ? nextColumn : nextRow);
            out += list(a[i]);
        }
        if (!m_isForPeople)
            sign(QStringLiteral(")"));
        break;
    }
    case FunctionAcc:
        // The accent is written behind what it covers, so more than one UTF-16 unit needs
        // brackets, or it would seem to cover only the last.
        out = isWord(a[0]) && a[0].end - a[0].start == 1 ? list(a[0]) : between(u"(", list(a[0]), u")", at);
        sign(s.value("chr", QString(QChar(0x302))));
        break;
    case FunctionBar:
        // Anything but "top", even a missing value, puts the bar below.
        sign(s.value("pos") == QLatin1String("top") ? QStringLiteral("¯") : QStringLiteral("▁"));
        out += group(a[0], at);
        break;
    case FunctionGroupChar:
        sign(s.value("chr", QStringLiteral("⏟")));
        out += group(a[0], at);
        break;
    case FunctionBorderBox:
        if (!m_isForPeople)
            sign(QStringLiteral("▭"));
        out += group(a[0], at);
        break;
    case FunctionBox: return list(a[0]);
    case FunctionPhantom:
        if (m_isForPeople)
            return list(a[0]);
        sign(QStringLiteral("⟡"));
        out += group(a[0], at);
        break;
    case FunctionFunc: {
        const Node *name = a[0].nodes.size() == 1 ? &a[0].nodes[0] : nullptr;
        // `name` is null unless the list has exactly one node. isPlain includes that test, so
        // name->type below is read only where there is a node.
        const bool isPlain = name && (name->type < FunctionRun || isFunctionName(textOf(*name)));
        out = isPlain ? list(a[0]) : inGroup(list(a[0]), at);
        sign(m_isForPeople ? QStringLiteral(" ") : QString(QChar(0x2061)));
        // A name with a limit below is treated like a sum: its operand goes in brackets when the
        // line goes on.
        out += operand(a[1], at, goesOn, isPlain && name->type == FunctionLimLow);
        break;
    }
    case FunctionLimLow:
    case FunctionLimUpp:
        out = base(a[0], at, true);
        // For programs "_" and "^" would build scripts, so limits have signs of their own.
        if (m_isForPeople)
            sign(node.type == FunctionLimLow ? QStringLiteral("_") : QStringLiteral("^"));
        else
            sign(node.type == FunctionLimLow ? QStringLiteral("┬") : QStringLiteral("┴"));
        out += group(a[1], at);
        break;
    }
    return out;
}

}

Fragment linearize(const Fragment &equation)
{
    const QString text = textOf(equation);
    Fragment out;
    // Structure is dropped from the formats, because what the marks told now stands in the line as
    // signs.
    for (const Letter &letter : Writer(text, For::Programs).list(treeOf(equation)))
        out.append({ letter.character, withStructure(equation.at(letter.source).format, QString()), true });
    return out;
}

QString linearText(const QString &text, const List &tree, QVector<int> *sources)
{
    QString out;
    // `sources` is appended to, not cleared. The signs below are exchanged one for one, so each
    // index still fits its character in the returned text.
    for (const Letter &letter : Writer(text, For::People).list(tree)) {
        out += letter.character;
        if (sources)
            sources->append(letter.source);
    }
    // People don't know brackets that aren't seen, nor the sign between a sum and what is summed.
    return out.replace(QChar(0x3016), QLatin1Char('(')).replace(QChar(0x3017), QLatin1Char(')')).replace(QChar(0x2592), QLatin1Char(' '));
}

}
