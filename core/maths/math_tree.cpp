/*
 * Reads the stored form of equations, in which marks in the text enclose functions and their
 * arguments, into a tree, and answers questions about it. The parser asks a callback for the
 * structure stored at a mark, looks its element up in a table of functions and recurses into the
 * arguments. Positions in the tree are those of the text, so the searches for a caret's place, for
 * undrawn parts and for ranges that cut no function in two work on the tree alone. A separate part
 * maps letters to the mathematical alphabets of Unicode and back.
 */
#include "core/maths/math_tree.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace omath {

// The order is that of the types, since functionInfo(int) uses type - 1 as the index. An entry out
// of place would give another function's names. Each entry holds the type, the element, the names
// of its arguments, whether it takes any number of them, and the names of its properties.
static constexpr FunctionInfo kFunctions[] = {
    { FunctionAcc, "acc", { "e" }, false, "chr" },
    { FunctionBar, "bar", { "e" }, false, "pos" },
    { FunctionBox, "box", { "e" }, false, "opEmu noBreak diff brk aln" },
    { FunctionBorderBox, "borderBox", { "e" }, false,
        "hideTop hideBot hideLeft hideRight strikeH strikeV strikeBLTR strikeTLBR" },
    { FunctionDelim, "d", { "e" }, true, "begChr sepChr endChr grow shp" },
    { FunctionEqArray, "eqArr", { "e" }, true, "baseJc maxDist objDist rSpRule rSp" },
    { FunctionFrac, "f", { "num", "den" }, false, "type" },
    { FunctionFunc, "func", { "fName", "e" }, false, "" },
    { FunctionGroupChar, "groupChr", { "e" }, false, "chr pos vertJc" },
    { FunctionLimLow, "limLow", { "e", "lim" }, false, "" },
    { FunctionLimUpp, "limUpp", { "e", "lim" }, false, "" },
    { FunctionMat, "m", { "e" }, true, "baseJc plcHide rSpRule cGpRule rSp cSp cGp mcs" },
    { FunctionNary, "nary", { "sub", "sup", "e" }, false, "chr limLoc grow subHide supHide" },
    { FunctionPhantom, "phant", { "e" }, false, "show zeroWid zeroAsc zeroDesc transp" },
    { FunctionScrPre, "sPre", { "sub", "sup", "e" }, false, "" },
    { FunctionRad, "rad", { "deg", "e" }, false, "degHide" },
    { FunctionScrSub, "sSub", { "e", "sub" }, false, "" },
    { FunctionScrSubSup, "sSubSup", { "e", "sub", "sup" }, false, "alnScr" },
    { FunctionScrSup, "sSup", { "e", "sup" }, false, "" },
};

// Gives null for runs and for types outside the table, so callers have to check unless they know
// the type.
const FunctionInfo *functionInfo(int type)
{
    return type >= FunctionAcc && type <= FunctionScrSup ? &kFunctions[type - 1] : nullptr;
}

// Compares the exact spelling, and gives null for an unknown element. The parser then keeps the
// mark as ordinary text.
const FunctionInfo *functionInfo(const QString &element)
{
    const auto found = std::find_if(std::begin(kFunctions), std::end(kFunctions),
        [&](const FunctionInfo &info) { return element == QLatin1String(info.element); });
    return found == std::end(kFunctions) ? nullptr : found;
}

// ---------------------------------------------------------------------------------------------------------- structure

Structure::Structure(const QString &stored)
{
    // Even an empty string splits into one empty part, so first() is allowed.
    const QStringList lines = stored.split(QLatin1Char('\n'));
    element = lines.first();
    for (int i = 1; i < lines.size(); ++i) {
        const int equals = lines[i].indexOf(QLatin1Char('='));
        // A line without a name before the first equals sign is dropped. Later equals signs belong
        // to the value, and "endChr=" keeps an empty value, which differs from having none.
        if (equals > 0)
            m_values.append({ lines[i].left(equals), lines[i].mid(equals + 1) });
    }
}

// Writes the values in the order in which they were read or added, in the form that the
// constructor reads.
QString Structure::stored() const
{
    QString out = element;
    for (const auto &[name, value] : m_values)
        out += QLatin1Char('\n') + name + QLatin1Char('=') + value;
    return out;
}

// The first entry of that name counts, and -1 says there is none.
static int find(const QVector<QPair<QString, QString>> &values, const char *name)
{
    for (int i = 0; i < values.size(); ++i) {
        if (values[i].first == QLatin1String(name))
            return i;
    }
    return -1;
}

bool Structure::has(const char *name) const
{
    return find(m_values, name) >= 0;
}

// The substitute is for a name that is absent. A value that is present but empty comes back empty.
QString Structure::value(const char *name, const QString &missing) const
{
    const int at = find(m_values, name);
    return at < 0 ? missing : m_values[at].second;
}

int Structure::number(const char *name, int missing) const
{
    bool ok = false;
    const int number = value(name).toInt(&ok);
    // A value that isn't a number counts as missing too.
    return ok ? number : missing;
}

bool Structure::flag(const char *name, bool missing) const
{
    if (!has(name))
        return missing;
    const QString word = value(name);
    // Any other word means yes, even an empty one. Case matters, so "False" would be yes.
    return word != QLatin1String("0") && word != QLatin1String("off") && word != QLatin1String("false");
}

void Structure::set(const char *name, const QString &value)
{
    QString clean = value;
    // A line break would end the value in the stored form, and the rest would be read as another
    // property.
    clean.remove(QLatin1Char('\n'));
    // A known name keeps its place in the order, and a new one goes to the end.
    const int at = find(m_values, name);
    if (at < 0)
        m_values.append({ QString::fromLatin1(name), clean });
    else
        m_values[at].second = clean;
}

void Structure::remove(const char *name)
{
    const int at = find(m_values, name);
    if (at >= 0)
        m_values.remove(at);
}

// Files count columns that are alike: "center*2,left*1".
void Structure::setColumnSides(const QStringList &sides)
{
    QStringList groups;
    for (int i = 0; i < sides.size();) {
        const int first = i;
        // The first comparison is of a side with itself, so i moves on at least once and the outer
        // loop ends.
        while (i < sides.size() && sides[i] == sides[first])
            ++i;
        // The sides center, center, left become "center*2" and "left*1".
        groups.append(QStringLiteral("%1*%2").arg(sides[first]).arg(i - first));
    }
    set("columns", QString::number(sides.size()));
    set("mcs", groups.join(QLatin1Char(',')));
}

QStringList Node::columnSides() const
{
    QStringList sides;
    for (const QString &group : structure.value("mcs").split(QLatin1Char(','), Qt::SkipEmptyParts)) {
        // A group without a usable number counts as one column. The limit of 64 keeps a huge
        // number in a file from filling the memory.
        for (int i = 0; i < qBound(1, group.section(QLatin1Char('*'), 1).toInt(), 64); ++i)
            sides.append(group.section(QLatin1Char('*'), 0, 0));
    }
    // Columns without a named side are centred, so the list has exactly columns() entries. With
    // two columns, "left*1,center*4" gives left and center.
    while (sides.size() < columns())
        sides.append(QStringLiteral("center"));
    return sides.mid(0, columns()); // files may name more
}

int Node::columns() const
{
    // Never less than 1, even for a number that is missing, zero or negative.
    return std::max(1, structure.number("columns", 1));
}

bool Node::isHidden(size_t argument) const
{
    // Argument 0 of a root is its degree. For nary, 0 is the lower limit and 1 the upper, and its
    // third argument can't be hidden.
    return (type == FunctionRad && argument == 0 && structure.flag("degHide"))
        || (type == FunctionNary && argument < 2 && structure.flag(argument ? "supHide" : "subHide"));
}

bool Node::isDrawn(size_t argument) const
{
    // A phantom without the show property counts as shown.
    return !isHidden(argument) && (type != FunctionPhantom || structure.flag("show", true));
}

// ------------------------------------------------------------------------------------------------------------- reading

namespace {

// Reads by recursion: list() and function() call each other and move the same position forwards.
// The parser keeps references to the text and the callback, so it must not outlive them.
class Parser {
public:
    Parser(const QString &text, int end, const std::function<QString(int)> &structureAt)
        : m_text(text)
        , m_end(end)
        , m_structureAt(structureAt)
    {
    }

    List list(int &at, int depth)
    {
        List out;
        out.start = at;
        // Open until an end mark is found. If the text ends first, the list stays open and
        // function() knows that nothing follows.
        out.isOpen = true;
        while (at < m_end) {
            const QChar c = m_text.at(at);
            // The position stays on the end mark, which function() steps over. At the top there is
            // nothing to close, so a stray end mark is ordinary text.
            if (c == QChar(EndMark) && depth > 0) {
                out.isOpen = false;
                break;
            }
            // The limit on the depth bounds the recursion on damaged text. Deeper start marks are
            // read as text.
            if (c == QChar(StartMark) && depth < MaxDepth) {
                const Structure structure(m_structureAt(at));
                if (const FunctionInfo *info = functionInfo(structure.element)) {
                    out.nodes.push_back(function(at, *info, structure, depth));
                    continue;
                }
            }
            // Letters in a row share one node. A new one starts at the beginning and after a
            // function.
            if (out.nodes.empty() || out.nodes.back().type < FunctionRun) {
                out.nodes.emplace_back();
                out.nodes.back().start = at;
            }
            out.nodes.back().end = ++at;
        }
        out.end = at;
        // The structure of an argument is stored at its end mark, so an open list has none.
        if (!out.isOpen)
            out.structure = Structure(m_structureAt(at));
        return out;
    }

private:
    static constexpr int MaxDepth = 60;

    Node function(int &at, const FunctionInfo &info, const Structure &structure, int depth)
    {
        Node out;
        out.type = info.type;
        out.structure = structure;
        out.start = at++;
        int count = 0;
        for (const char *name : info.arguments)
            count += name != nullptr;
        // A list says in its count how many arguments it has. Too large a count does no harm, as
        // the loop stops at the first list left open by the end of the text.
        if (info.isList)
            count = std::max(1, structure.number("count", 1));
        for (int i = 0; i < count && at <= m_end; ++i) {
            out.arguments.push_back(list(at, depth + 1));
            if (out.arguments.back().isOpen)
                break;
            ++at;
        }
        // A function that was cut off still has all its arguments, empty ones.
        const int wanted = info.isList ? 1 : count;
        // Others may then index the arguments by their number without a check. A fraction cut off
        // in its numerator gets an empty denominator at the end of the text.
        while (int(out.arguments.size()) < wanted) {
            List missing;
            missing.start = missing.end = at;
            missing.isOpen = true;
            out.arguments.push_back(missing);
        }
        out.end = at;
        return out;
    }

    const QString &m_text;
    const int m_end;
    const std::function<QString(int)> &m_structureAt;
};

}

List parse(const QString &text, int start, int end, const std::function<QString(int)> &structureAt)
{
    // The tree keeps positions of the whole text, even if start isn't 0.
    int at = start;
    return Parser(text, end, structureAt).list(at, 0);
}

// Goes down from the equation to the innermost argument around the position, and notes each
// function on the way in path, the outermost first. The place points into the given tree, which
// has to live as long.
Place placeAt(const List &equation, int position)
{
    Place place;
    place.list = &equation;
    for (bool goesOn = true; goesOn;) {
        goesOn = false;
        for (const Node &node : place.list->nodes) {
            // Directly before the start mark and directly after the last mark is outside. For a
            // fraction at 0 to 5, the positions 1 to 4 are inside.
            if (node.type >= FunctionRun || position <= node.start || position >= node.end)
                continue;
            for (size_t i = 0; i < node.arguments.size(); ++i) {
                const List &argument = node.arguments[i];
                // The end belongs to the argument, since a caret before the end mark still writes
                // into it. In that fraction, 1 and 2 are the numerator, 3 and 4 the denominator.
                if (position < argument.start || position > argument.end)
                    continue;
                place.list = &argument;
                place.function = &node;
                place.argument = int(i);
                place.path.push_back({ &node, int(i) });
                goesOn = true;
                break;
            }
            break;
        }
    }
    return place;
}

std::vector<TxBeanGCPRange> undrawnIn(const List &equation)
{
    std::vector<TxBeanGCPRange> found;
    for (const Node &node : equation.nodes) {
        for (size_t i = 0; i < node.arguments.size(); ++i) {
            const List &argument = node.arguments[i];
            // An undrawn argument is given as a whole, with what it contains. A drawn one is
            // searched for undrawn parts within it. Ranges come in text order and may be empty.
            const std::vector<TxBeanGCPRange> inner
                = node.isDrawn(i) ? undrawnIn(argument) : std::vector<TxBeanGCPRange> { { argument.start, argument.end - argument.start } };
            found.insert(found.end(), inner.begin(), inner.end());
        }
    }
    return found;
}

// Widens a range until it has each function it touches either whole or not at all, so that no mark
// is separated from its partners.
TxBeanGCPRange integralRange(const List &list, TxBeanGCPRange range)
{
    int start = range.start, end = range.end();
    for (const Node &node : list.nodes) {
        if (node.type >= FunctionRun || node.end <= start || node.start >= end)
            continue;
        for (const List &argument : node.arguments) {
            // A range within one argument leaves this function alone, and the same question is
            // asked one level down.
            if (start >= argument.start && end <= argument.end)
                return integralRange(argument, range);
        }
        // Otherwise the range crosses a mark, and the whole function comes in. For a fraction at 0
        // to 5, the range 1 to 2 stays, but 2 to 3, the middle mark, becomes 0 to 5.
        start = std::min(start, node.start);
        end = std::max(end, node.end);
    }
    return { start, end - start };
}

// ------------------------------------------------------------------------------------------------------------- letters

namespace {

// The code points where the letters A, Alpha and 0 of an alphabet lie. The others follow in a
// fixed order, with small Latin letters 26 after the capitals.
struct Alphabet {
    int script;
    bool bold, italic;
    uint32_t latin, greek, digits;
};
// 0: the alphabet has none.
constexpr Alphabet kAlphabets[] = {
    { 0, true, false, 0x1D400, 0x1D6A8, 0x1D7CE },
    { 0, false, true, 0x1D434, 0x1D6E2, 0 },
    { 0, true, true, 0x1D468, 0x1D71C, 0x1D7CE },
    { 1, false, false, 0x1D49C, 0, 0 },
    { 1, true, false, 0x1D4D0, 0, 0 },
    { 2, false, false, 0x1D504, 0, 0 },
    { 2, true, false, 0x1D56C, 0, 0 },
    { 3, false, false, 0x1D538, 0, 0x1D7D8 },
    { 4, false, false, 0x1D5A0, 0, 0x1D7E2 },
    { 4, true, false, 0x1D5D4, 0x1D756, 0x1D7EC },
    { 4, false, true, 0x1D608, 0, 0x1D7E2 },
    { 4, true, true, 0x1D63C, 0x1D790, 0x1D7EC },
    { 5, false, false, 0x1D670, 0, 0x1D7F6 },
};

/// Letters that had a place in Unicode before the alphabets came.
constexpr std::pair<uint32_t, uint32_t> kOlder[] = { { 0x1D455, 0x210E }, { 0x1D49D, 0x212C }, { 0x1D4A0, 0x2130 },
    { 0x1D4A1, 0x2131 }, { 0x1D4A3, 0x210B }, { 0x1D4A4, 0x2110 }, { 0x1D4A7, 0x2112 }, { 0x1D4A8, 0x2133 },
    { 0x1D4AD, 0x211B }, { 0x1D4BA, 0x212F }, { 0x1D4BC, 0x210A }, { 0x1D4C4, 0x2134 }, { 0x1D506, 0x212D },
    { 0x1D50B, 0x210C }, { 0x1D50C, 0x2111 }, { 0x1D515, 0x211C }, { 0x1D51D, 0x2128 }, { 0x1D53A, 0x2102 },
    { 0x1D53F, 0x210D }, { 0x1D545, 0x2115 }, { 0x1D547, 0x2119 }, { 0x1D548, 0x211A }, { 0x1D549, 0x211D },
    { 0x1D551, 0x2124 } };

// The order counts: these take the indexes 51 to 57, after the small letters.
constexpr char16_t kGreekExtra[] = { 0x2202, 0x03F5, 0x03D1, 0x03F0, 0x03D5, 0x03F1, 0x03D6 };

// Gives the place of a letter within a Greek alphabet: capitals from 0, small letters from 26,
// variant forms from 51. Index 17 falls on the gap at 0x3A2 and is used for 0x3F4. -1 says that c
// isn't one of them.
int greekIndex(uint32_t c)
{
    if (c >= 0x391 && c <= 0x3A9 && c != 0x3A2)
        return int(c - 0x391);
    if (c == 0x3F4)
        return 17;
    if (c >= 0x3B1 && c <= 0x3C9)
        return int(c - 0x3B1) + 26;
    for (size_t i = 0; i < std::size(kGreekExtra); ++i) {
        if (c == kGreekExtra[i])
            return 51 + int(i);
    }
    return -1;
}

// Turns a place in the alphabet back into a letter, so 26 gives the small alpha. The index must
// lie between 0 and 57.
uint32_t greekAt(int index)
{
    if (index == 17)
        return 0x3F4;
    if (index == 25)
        return 0x2207;
    if (index < 25)
        return 0x391 + uint32_t(index);
    return index <= 50 ? 0x3B1 + uint32_t(index - 26) : kGreekExtra[index - 51];
}

}

uint32_t mathLetter(uint32_t c, int script, bool bold, bool italic)
{
    const bool isLatin = (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    const bool isDigit = c >= '0' && c <= '9';
    const int greek = isLatin || isDigit ? -1 : greekIndex(c);
    if (!isLatin && !isDigit && greek < 0)
        return c;
    // Upright, thin letters of script 0 have no entry, so they come back unchanged, as does any
    // combination that isn't in the table.
    const Alphabet *alphabet = nullptr;
    for (const Alphabet &a : kAlphabets) {
        // Alphabets without a slanted form are slanted enough.
        if (a.script == script && a.bold == bold && (a.italic == italic || (script && script != 4)))
            alphabet = &a;
    }
    if (!alphabet)
        return c;
    if (isDigit)
        return alphabet->digits ? alphabet->digits + c - '0' : c;
    if (greek >= 0)
        return alphabet->greek ? alphabet->greek + uint32_t(greek) : c;
    // An italic x is 0x1D434 + 23 + 26 = 0x1D465. An italic h comes to 0x1D455, which is a gap in
    // the alphabet, so the loop below gives 0x210E instead.
    const uint32_t letter = alphabet->latin + (c <= 'Z' ? c - 'A' : c - 'a' + 26);
    for (const auto &[missing, older] : kOlder) {
        if (missing == letter)
            return older;
    }
    return letter;
}

static uint32_t plainLetter(uint32_t c)
{
    // First puts an older letter into its gap, so the ranges below find it like its neighbours:
    // 0x210E becomes 0x1D455 and then h.
    for (const auto &[missing, older] : kOlder) {
        if (older == c)
            c = missing;
    }
    if (c < 0x1D400 || c > 0x1D7FF)
        return c;
    for (const Alphabet &a : kAlphabets) {
        // Each range has a fixed length: 52 Latin letters, 58 Greek ones and 10 digits. Digit
        // ranges shared by several alphabets lead to the same digit.
        if (c >= a.latin && c < a.latin + 52)
            return c - a.latin < 26 ? 'A' + c - a.latin : 'a' + c - a.latin - 26;
        if (a.greek && c >= a.greek && c < a.greek + 58)
            return greekAt(int(c - a.greek));
        if (a.digits && c >= a.digits && c < a.digits + 10)
            return '0' + c - a.digits;
    }
    return c;
}

QString withoutMarks(const QString &text)
{
    // Text without an equation comes back as it is, with its mathematical letters too.
    if (!text.contains(QChar(StartMark)))
        return text;
    QString out;
    for (int i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        // Arguments stay apart, the last one's end leaves nothing behind.
        const bool isLast = i + 1 == text.size() || text[i + 1] == QChar(EndMark) || out.endsWith(QLatin1Char(' '));
        // An end mark becomes a space if another argument or more text follows. A fraction of a
        // and b gives "a b", without a space at the end.
        if (c == QChar(EndMark) && !isLast && !out.isEmpty())
            out += QLatin1Char(' ');
        else if (c != QChar(StartMark) && c != QChar(EndMark))
            out += c;
    }
    return convertToRomanPlain(out);
}

QString convertToRomanPlain(const QString &text)
{
    QString out;
    out.reserve(text.size());
    for (int i = 0; i < text.size(); ++i) {
        uint32_t c = text[i].unicode();
        // A letter of the alphabets takes two units but its plain form takes one, so positions in
        // the result don't match those in text. A lone surrogate passes through unchanged.
        if (text[i].isHighSurrogate() && i + 1 < text.size()) {
            c = QChar::surrogateToUcs4(text[i], text[i + 1]);
            ++i;
        }
        c = plainLetter(c);
        if (QChar::requiresSurrogates(c))
            out += QString(QChar(QChar::highSurrogate(c))) + QChar(QChar::lowSurrogate(c));
        else
            out += QChar(ushort(c));
    }
    return out;
}

}
