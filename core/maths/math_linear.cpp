#include "core/maths/math_linear.h"

#include "core/maths/math_layout.h"
#include "core/maths/math_symbols.h"

#include <QSet>

#include <algorithm>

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

// ------------------------------------------------------------------------------------------------------------ building

namespace {

const QString kOpen = QStringLiteral("([{⟨⌊⌈"), kClose = QStringLiteral(")]}⟩⌋⌉");
const QString kNary = QStringLiteral("∑∏∐∫∬∭∮∯∰⋀⋁⋂⋃⨀⨁⨂⨄⨆");
const QString kGroupSigns = QStringLiteral("⏞⏟⏜⏝⎴⎵⏠⏡");

bool isFunctionName(const QString &name)
{
    static const QSet<QString> names { "sin", "cos", "tan", "cot", "sec", "csc", "sinh", "cosh", "tanh", "coth", "arcsin",
        "arccos", "arctan", "log", "ln", "lg", "exp", "lim", "limsup", "liminf", "min", "max", "sup", "inf", "det", "dim",
        "gcd", "deg", "arg", "ker", "hom", "mod", "Pr", "sgn" };
    return names.contains(name);
}

bool takesLimits(const QString &name)
{
    static const QSet<QString> names { "lim", "limsup", "liminf", "min", "max", "sup", "inf", "det", "gcd", "Pr" };
    return names.contains(name);
}

bool isAccent(uint32_t c) { return (c >= 0x300 && c <= 0x36F) || (c >= 0x20D0 && c <= 0x20EF); }

class Builder {
public:
    explicit Builder(const Fragment &line)
        : m_line(line)
    {
        readTokens();
    }

    Fragment build()
    {
        Fragment out = sequence(QString());
        // A closing bracket that nobody opened is a character like others.
        while (m_at < m_tokens.size()) {
            out += cells(m_tokens[m_at++]);
            out += sequence(QString());
        }
        return out;
    }

private:
    struct Token {
        uint32_t character = 0; ///< 0: a function that was built before
        int start = 0, end = 0;
        bool isNumber = false;
        bool isClosed = false; ///< an opening bracket with its partner
        bool hasColumns = false; ///< and with & or @ between them
        Fragment own {}; ///< when it stands for something else than the line says
    };
    /// What stands between two operators. Brackets around all of it drop where the new form groups by itself.
    struct Operand {
        Fragment cells, inner;
        bool isBracket = false;
        bool exists() const { return !cells.isEmpty(); }
        const Fragment &content() const { return isBracket ? inner : cells; }
    };

    void readTokens();
    uint32_t next(size_t ahead = 0) const
    {
        return m_at + ahead < m_tokens.size() ? m_tokens[m_at + ahead].character : EndOfLine;
    }
    bool isAt(const QString &characters) const
    {
        const uint32_t c = next();
        return c && c < 0x10000 && characters.contains(QChar(ushort(c)));
    }
    Fragment cells(const Token &token) const
    {
        return token.own.isEmpty() ? m_line.mid(token.start, token.end - token.start) : token.own;
    }
    KPropertyBagRef format(const Token &token) const { return m_line.at(token.start).format; }

    bool isWord(size_t ahead = 0) const;
    Fragment sequence(const QString &stops);
    Fragment fractions();
    Operand product();
    Operand scripted();
    Operand atom();
    Operand bracket();
    Operand scriptOperand();
    Operand function();
    Operand nary();
    QVector<QVector<Fragment>> rows();
    void skipBlank()
    {
        if (next() == ' ')
            ++m_at;
    }

    static constexpr uint32_t EndOfLine = 0xFFFFFFFF;
    static constexpr int MaxDepth = 50;
    const Fragment &m_line;
    std::vector<Token> m_tokens;
    size_t m_at = 0;
    int m_depth = 0;
};

void Builder::readTokens()
{
    const QString text = textOf(m_line);
    const List tree = treeOf(m_line);
    for (const Node &node : tree.nodes) {
        if (node.type < FunctionRun) {
            m_tokens.push_back({ 0, node.start, node.end });
            continue;
        }
        for (int at = node.start; at < node.end;) {
            Token token;
            token.start = at;
            token.character = text[at].unicode();
            ++at;
            if (text[at - 1].isHighSurrogate() && at < node.end) {
                token.character = QChar::surrogateToUcs4(text[at - 1], text[at]);
                ++at;
            }
            if (token.character >= '0' && token.character <= '9') {
                token.isNumber = true;
                while (at < node.end
                    && (text[at].isDigit() || (text[at] == QLatin1Char('.') && at + 1 < node.end && text[at + 1].isDigit())))
                    ++at;
            } else if (token.character == '\\') {
                int end = at;
                while (end < node.end && text[end].isLetter())
                    ++end;
                if (const uint32_t symbol = namedSymbol(text.mid(at, end - at))) {
                    at = end;
                    token.character = symbol;
                    for (const QChar c : QString::fromUcs4(&symbol, 1))
                        token.own.append({ c, m_line.at(token.start).format, true });
                }
            }
            token.end = at;
            m_tokens.push_back(token);
        }
    }
    // Known before, so that nothing has to be read twice to find out.
    std::vector<size_t> open;
    for (size_t i = 0; i < m_tokens.size(); ++i) {
        const uint32_t c = m_tokens[i].character;
        const QChar sign(c < 0x10000 ? ushort(c) : ushort(0));
        if (!c)
            continue;
        if (kOpen.contains(sign) && !(i > 0 && m_tokens[i - 1].character == 0x251C)) {
            open.push_back(i);
        } else if (c == 0x251C) {
            open.push_back(i);
        } else if ((kClose.contains(sign) && !(i > 0 && m_tokens[i - 1].character == 0x2524)) || c == 0x2524) {
            if (!open.empty()) {
                m_tokens[open.back()].isClosed = true;
                open.pop_back();
            }
        } else if ((c == '&' || c == '@') && !open.empty()) {
            m_tokens[open.back()].hasColumns = true;
        }
    }
}

bool Builder::isWord(size_t ahead) const
{
    if (m_at + ahead >= m_tokens.size())
        return false;
    const Token &token = m_tokens[m_at + ahead];
    const uint32_t c = token.character;
    // Functions that were built before are operands like letters; brackets stand by themselves.
    if (!c) {
        const Structure structure(structureOf(format(token)));
        return structure.element != QLatin1String("d") && structure.element != QLatin1String("func");
    }
    return token.isNumber || QChar::isLetterOrNumber(c) || c == 0x221E || c == 0x2032 || c == '\'' || c == '!'
        || c == 0x2202 || c == 0x2207 || c == 0x2206;
}

Fragment Builder::sequence(const QString &stops)
{
    Fragment out;
    while (m_at < m_tokens.size() && !(!stops.isEmpty() && isAt(stops)))
        out += fractions();
    return out;
}

Fragment Builder::fractions()
{
    const size_t start = m_at;
    Operand left = product();
    if (!left.exists()) {
        const Token &token = m_tokens[m_at++];
        return cells(token);
    }
    while (isAt(QStringLiteral("/⁄∕¦"))) {
        const uint32_t sign = next();
        const KPropertyBagRef format = this->format(m_tokens[m_at]);
        const size_t before = m_at++;
        Operand right = product();
        if (!right.exists()) {
            m_at = before;
            break;
        }
        Structure structure(QStringLiteral("f"));
        if (sign != '/')
            structure.set("type", sign == 0x2044 ? "skw" : sign == 0x2215 ? "lin" : "noBar");
        Operand out;
        out.cells = makeFunction(structure, { left.content(), right.content() }, format);
        left = out;
        skipBlank();
    }
    Q_UNUSED(start)
    return left.cells;
}

/// "2ab^2": letters, numbers and scripts without an operator between them.
Builder::Operand Builder::product()
{
    if (!isWord())
        return scripted();
    Operand out;
    while (isWord()) {
        const size_t before = m_at;
        const Operand one = scripted();
        if (m_at == before)
            break;
        out.cells += one.cells;
    }
    return out;
}

Builder::Operand Builder::scriptOperand()
{
    Operand sign;
    if (isAt(QStringLiteral("+-−")) && m_at + 1 < m_tokens.size()) {
        const size_t before = m_at;
        sign.cells = cells(m_tokens[m_at++]);
        if (!isWord()) {
            m_at = before;
            return {};
        }
    }
    Operand out;
    if (isWord()) {
        while (isWord())
            out.cells += cells(m_tokens[m_at++]);
    } else if (isAt(QStringLiteral("*∗†‡°"))) {
        out.cells = cells(m_tokens[m_at++]);
    } else {
        out = atom();
    }
    if (sign.exists()) {
        out.cells = sign.cells + out.cells;
        out.isBracket = false;
    }
    return out;
}

Builder::Operand Builder::scripted()
{
    if (isAt(kNary))
        return nary();
    const size_t start = m_at;
    if (next() == '_') {
        // Scripts before their base: "_1^2 H".
        const KPropertyBagRef format = this->format(m_tokens[m_at++]);
        const Operand sub = scriptOperand();
        const bool hasBoth = sub.exists() && next() == '^';
        m_at += hasBoth;
        const Operand sup = hasBoth ? scriptOperand() : Operand();
        skipBlank();
        const Operand own = sup.exists() ? atom() : Operand();
        if (own.exists()) {
            Operand out;
            out.cells = makeFunction(Structure(QStringLiteral("sPre")), { sub.content(), sup.content(), own.content() }, format);
            return out;
        }
        m_at = start;
        return {};
    }
    Operand base = function();
    if (base.exists())
        return base;
    m_at = start;
    base = atom();
    if (!base.exists())
        return base;
    if (base.isBracket && base.inner.isEmpty() && isAt(QStringLiteral("^_┬┴")))
        base.cells.clear(); // a place to fill
    for (;;) {
        const uint32_t sign = next();
        if (isAccent(sign)) {
            Structure structure(QStringLiteral("acc"));
            structure.set("chr", QString::fromUcs4(&sign, 1));
            Operand out;
            out.cells = makeFunction(structure, { base.content() }, format(m_tokens[m_at]));
            ++m_at;
            base = out;
            continue;
        }
        if (sign != '^' && sign != '_' && sign != 0x252C && sign != 0x2534)
            return base;
        const size_t before = m_at;
        const KPropertyBagRef format = this->format(m_tokens[m_at++]);
        const Operand first = scriptOperand();
        if (!first.exists()) {
            m_at = before;
            return base;
        }
        Operand out;
        if (sign == 0x252C || sign == 0x2534) {
            out.cells = makeFunction(Structure(sign == 0x252C ? QStringLiteral("limLow") : QStringLiteral("limUpp")),
                { base.content(), first.content() }, format);
        } else {
            const uint32_t other = sign == '^' ? '_' : '^';
            Operand second;
            const size_t between = m_at;
            if (next() == other) {
                ++m_at;
                second = scriptOperand();
                if (!second.exists())
                    m_at = between;
            }
            const Fragment &sub = sign == '_' ? first.content() : second.content();
            const Fragment &sup = sign == '_' ? second.content() : first.content();
            if (second.exists())
                out.cells = makeFunction(Structure(QStringLiteral("sSubSup")), { base.cells, sub, sup }, format);
            else
                out.cells = makeFunction(Structure(sign == '_' ? QStringLiteral("sSub") : QStringLiteral("sSup")),
                    { base.cells, first.content() }, format);
        }
        skipBlank();
        base = out;
    }
}

/// "sin x", "lim_(n→∞) a_n". Nothing when no such name stands here.
Builder::Operand Builder::function()
{
    Operand out;
    if (m_at > 0 && m_at - 1 < m_tokens.size() && QChar::isLetter(m_tokens[m_at - 1].character))
        return out;
    QString name;
    size_t length = 0;
    while (next(length) != EndOfLine && next(length) && next(length) < 128 && QChar::isLetter(next(length)))
        name += QChar(ushort(next(length++)));
    const uint32_t behind = next(length);
    const bool goesOn = behind == ' ' || behind == 0x2061 || (behind && behind < 0x10000 && (kOpen + QStringLiteral("^_┬┴")).contains(QChar(ushort(behind))));
    if (!isFunctionName(name) || !goesOn)
        return out;
    const KPropertyBagRef format = this->format(m_tokens[m_at]);
    Fragment letters;
    for (size_t i = 0; i < length; ++i) {
        for (Cell cell : cells(m_tokens[m_at++])) {
            cell.format.set(Chp::MathStyle, 0);
            letters.append(cell);
        }
    }
    while (isAt(QStringLiteral("^_┬┴"))) {
        const uint32_t sign = next();
        const size_t before = m_at++;
        const Operand script = scriptOperand();
        if (!script.exists()) {
            m_at = before;
            break;
        }
        const bool isLimit = sign == 0x252C || sign == 0x2534 || (sign == '_' && takesLimits(name));
        const bool isLow = sign == '_' || sign == 0x252C;
        const QString element = isLimit ? (isLow ? QStringLiteral("limLow") : QStringLiteral("limUpp"))
                                        : (isLow ? QStringLiteral("sSub") : QStringLiteral("sSup"));
        letters = makeFunction(Structure(element), { letters, script.content() }, format);
    }
    Fragment operand;
    if (next() == 0x2061 || next() == ' ') {
        ++m_at;
        const size_t before = m_at;
        const Operand found = product();
        if (found.exists())
            operand = found.isBracket && found.inner.isEmpty() ? Fragment() : found.cells;
        else
            m_at = before;
    } else if (isAt(kOpen)) {
        operand = atom().cells;
    } else {
        out.cells = letters;
        return out;
    }
    out.cells = makeFunction(Structure(QStringLiteral("func")), { letters, operand }, format);
    return out;
}

Builder::Operand Builder::nary()
{
    const Token sign = m_tokens[m_at++];
    const size_t behindSign = m_at;
    Fragment limits[2];
    bool has[2] = { false, false };
    while (next() == '_' || next() == '^') {
        const int which = next() == '^';
        const size_t before = m_at++;
        const Operand limit = scriptOperand();
        if (!limit.exists() || has[which]) {
            m_at = before;
            break;
        }
        limits[which] = limit.content();
        has[which] = true;
    }
    const bool isOperand = next() == 0x2592;
    Operand out;
    if (!has[0] && !has[1] && !isOperand) {
        m_at = behindSign;
        out.cells = cells(sign);
        return out;
    }
    Fragment operand;
    if (isOperand || next() == ' ') {
        ++m_at;
        if (m_at < m_tokens.size() && !isAt(kClose + QStringLiteral("&@"))) {
            const Operand whole = isOperand && isAt(kOpen) ? scripted() : Operand();
            operand = whole.exists() ? (whole.isBracket ? whole.inner : whole.cells) : fractions();
        }
    }
    Structure structure(QStringLiteral("nary"));
    const uint32_t character = sign.character;
    structure.set("chr", QString::fromUcs4(&character, 1));
    structure.set("limLoc", character >= 0x222B && character <= 0x2233 ? "subSup" : "undOvr");
    if (!has[0])
        structure.set("subHide", "1");
    if (!has[1])
        structure.set("supHide", "1");
    out.cells = makeFunction(structure, { limits[0], limits[1], operand }, format(sign));
    return out;
}

/// "(a&b@c&d)"; empty when there is no such list.
QVector<QVector<Fragment>> Builder::rows()
{
    QVector<QVector<Fragment>> out;
    if (next() != '(' || !m_tokens[m_at].isClosed)
        return out;
    const size_t before = m_at++;
    out.append(QVector<Fragment>());
    for (;;) {
        out.last().append(sequence(QStringLiteral("&@)")));
        const uint32_t stop = next();
        if (stop == EndOfLine) {
            m_at = before;
            return {};
        }
        ++m_at;
        if (stop == ')')
            return out;
        if (stop == '@')
            out.append(QVector<Fragment>());
    }
}

Builder::Operand Builder::bracket()
{
    const size_t before = m_at;
    const Token open = m_tokens[m_at++];
    Operand out;
    if (!open.isClosed) {
        m_at = before;
        return out;
    }
    QString first(QChar(ushort(open.character))), last;
    if (open.character == 0x251C) { // ├: the next sign opens, or nothing does
        first.clear();
        if (isAt(QStringLiteral("|‖") + kOpen + kClose))
            first = QChar(ushort(m_tokens[m_at++].character));
        out.inner = sequence(QStringLiteral("┤"));
    } else {
        out.inner = sequence(kClose + QStringLiteral("┤"));
    }
    if (m_at >= m_tokens.size()) {
        m_at = before;
        return {};
    }
    const uint32_t close = m_tokens[m_at++].character;
    if (close == 0x2524) {
        if (isAt(QStringLiteral("|‖") + kOpen + kClose))
            last = QChar(ushort(m_tokens[m_at++].character));
    } else {
        last = QChar(ushort(close));
    }
    Structure structure(QStringLiteral("d"));
    if (first != QLatin1String("("))
        structure.set("begChr", first);
    if (last != QLatin1String(")"))
        structure.set("endChr", last);
    out.isBracket = first == QLatin1String("(") && last == QLatin1String(")");
    out.cells = makeFunction(structure, { out.inner }, format(open));
    return out;
}

Builder::Operand Builder::atom()
{
    struct Depth {
        int &depth;
        explicit Depth(int &d)
            : depth(++d)
        {
        }
        ~Depth() { --depth; }
    } const depth(m_depth);
    Operand out;
    if (m_at >= m_tokens.size() || m_depth > MaxDepth)
        return out;
    const Token token = m_tokens[m_at];
    const uint32_t c = token.character;
    const size_t before = m_at;
    if (!c) {
        ++m_at;
        out.cells = cells(token);
        const Structure structure(structureOf(format(token)));
        if (structure.element == QLatin1String("d") && !structure.has("begChr") && !structure.has("endChr")
            && structure.number("count", 1) == 1) {
            out.isBracket = true;
            out.inner = out.cells.mid(1, out.cells.size() - 2);
        }
        return out;
    }
    if (isAt(kOpen) || c == 0x251C)
        return bracket();
    const KPropertyBagRef format = this->format(token);
    if (c == 0x221A || c == 0x221B || c == 0x221C) {
        ++m_at;
        Structure structure(QStringLiteral("rad"));
        Fragment degree;
        Operand radicand;
        if (next() == '(' && m_tokens[m_at].hasColumns) {
            const auto parts = rows();
            if (parts.size() == 1 && parts.first().size() == 2) {
                degree = parts.first().first();
                radicand.cells = parts.first().last();
                out.cells = makeFunction(structure, { degree, radicand.cells }, format);
                return out;
            }
            m_at = before + 1;
        }
        radicand = isWord() ? scriptOperand() : scripted();
        if (!radicand.exists()) {
            m_at = before;
            return out;
        }
        if (c == 0x221A)
            structure.set("degHide", "1");
        else
            degree.append({ QLatin1Char(c == 0x221B ? '3' : '4'), format, true });
        out.cells = makeFunction(structure, { degree, radicand.content() }, format);
        return out;
    }
    if (c == 0x25A0 || c == 0x2588) {
        ++m_at;
        const auto lines = rows();
        if (lines.isEmpty()) {
            m_at = before;
            return out;
        }
        QVector<Fragment> all;
        int columns = 1;
        for (const auto &line : lines)
            columns = std::max(columns, int(line.size()));
        if (c == 0x25A0) {
            for (const auto &line : lines) {
                for (int i = 0; i < columns; ++i)
                    all.append(line.value(i));
            }
            Structure structure(QStringLiteral("m"));
            structure.set("columns", QString::number(columns));
            structure.set("mcs", QStringLiteral("center*%1").arg(columns));
            out.cells = makeFunction(structure, all, format);
        } else {
            for (const auto &line : lines) {
                Fragment whole;
                for (int i = 0; i < line.size(); ++i) {
                    if (i)
                        whole.append({ QLatin1Char('&'), format, true });
                    whole += line[i];
                }
                all.append(whole);
            }
            out.cells = makeFunction(Structure(QStringLiteral("eqArr")), all, format);
        }
        return out;
    }
    static const std::pair<uint32_t, const char *> around[] = { { 0xAF, "bar\npos=top" }, { 0x2581, "bar\npos=bot" },
        { 0x25AD, "borderBox" }, { 0x25A1, "box" }, { 0x27E1, "phant\nshow=0" } };
    QString structure;
    for (const auto &[sign, element] : around) {
        if (sign == c)
            structure = QString::fromLatin1(element);
    }
    if (isAt(kGroupSigns)) {
        const bool isTop = QStringLiteral("⏞⏜⎴⏠").contains(QChar(ushort(c)));
        structure = QStringLiteral("groupChr\nchr=%1\npos=%2\nvertJc=%3")
                        .arg(QChar(ushort(c)), isTop ? "top" : "bot", isTop ? "bot" : "top");
    }
    if (!structure.isEmpty()) {
        ++m_at;
        const Operand inner = isWord() ? scriptOperand() : atom();
        if (!inner.exists()) {
            m_at = before;
            return out;
        }
        out.cells = makeFunction(Structure(structure), { inner.content() }, format);
        return out;
    }
    // Arrows and other signs may bear something above or below them.
    if (isWord() || next(1) == 0x252C || next(1) == 0x2534) {
        ++m_at;
        out.cells = cells(token);
    }
    return out;
}

// --------------------------------------------------------------------------------------------------------- linear form

/// Where each character of the line comes from.
struct Letter {
    QChar character;
    int source;
};
using Letters = QVector<Letter>;

class Linearizer {
public:
    explicit Linearizer(const QString &text)
        : m_text(text)
    {
    }

    Letters list(const List &list) const
    {
        Letters out;
        for (const Node &node : list.nodes) {
            if (node.type < FunctionRun) {
                const Letters one = function(node);
                // Without a blank, a script would take in what follows.
                out += one;
                continue;
            }
            const bool followsScript = node.start > list.start;
            if (followsScript && m_text[node.start].isLetterOrNumber())
                out.append({ QLatin1Char(' '), node.start });
            for (int i = node.start; i < node.end; ++i)
                out.append({ m_text[i], i });
        }
        return out;
    }

private:
    static void add(Letters &out, const QString &text, int source)
    {
        for (const QChar c : text)
            out.append({ c, source });
    }

    /// In brackets unless it is one word.
    Letters group(const List &list, int source) const
    {
        const Letters inner = this->list(list);
        const bool isWord = !inner.isEmpty() && std::all_of(inner.begin(), inner.end(), [](const Letter &l) {
            return l.character.isLetterOrNumber() || l.character.isSurrogate();
        });
        if (isWord)
            return inner;
        Letters out;
        add(out, QStringLiteral("("), source);
        out += inner;
        add(out, QStringLiteral(")"), source);
        return out;
    }

    Letters function(const Node &node) const
    {
        const auto &a = node.arguments;
        const Structure &s = node.structure;
        const int at = node.start;
        Letters out;
        const auto sign = [&](const QString &text) { add(out, text, at); };
        const auto operand = [&](size_t i) { out += group(a[i], at); };
        switch (node.type) {
        case FunctionFrac: {
            const QString type = s.value("type");
            operand(0);
            sign(type == QLatin1String("skw") ? QStringLiteral("⁄")
                    : type == QLatin1String("lin")   ? QStringLiteral("∕")
                    : type == QLatin1String("noBar") ? QStringLiteral("¦")
                                                     : QStringLiteral("/"));
            operand(1);
            break;
        }
        case FunctionScrSub:
        case FunctionScrSup:
        case FunctionScrSubSup:
            operand(0);
            sign(node.type == FunctionScrSup ? QStringLiteral("^") : QStringLiteral("_"));
            operand(1);
            if (node.type == FunctionScrSubSup) {
                sign(QStringLiteral("^"));
                operand(2);
            }
            break;
        case FunctionScrPre:
            sign(QStringLiteral("_"));
            operand(0);
            sign(QStringLiteral("^"));
            operand(1);
            sign(QStringLiteral(" "));
            operand(2);
            break;
        case FunctionRad:
            sign(QStringLiteral("√"));
            if (s.flag("degHide") || a[0].nodes.empty()) {
                operand(1);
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
                operand(0);
            }
            if (!s.flag("supHide")) {
                sign(QStringLiteral("^"));
                operand(1);
            }
            sign(QStringLiteral("▒"));
            operand(2);
            break;
        case FunctionDelim: {
            const QString first = s.value("begChr", QStringLiteral("(")), last = s.value("endChr", QStringLiteral(")"));
            if (first.isEmpty() || !kOpen.contains(first))
                sign(QStringLiteral("├"));
            sign(first);
            for (size_t i = 0; i < a.size(); ++i) {
                if (i)
                    sign(s.value("sepChr", QStringLiteral("|")));
                out += list(a[i]);
            }
            if (last.isEmpty() || !kClose.contains(last) || first.isEmpty() || !kOpen.contains(first))
                sign(QStringLiteral("┤"));
            sign(last);
            break;
        }
        case FunctionMat:
        case FunctionEqArray: {
            const int columns = node.type == FunctionMat ? node.columns() : 1;
            sign(node.type == FunctionMat ? QStringLiteral("■(") : QStringLiteral("█("));
            for (size_t i = 0; i < a.size(); ++i) {
                if (i)
                    sign(i % size_t(columns) ? QStringLiteral("&") : QStringLiteral("@"));
                out += list(a[i]);
            }
            sign(QStringLiteral(")"));
            break;
        }
        case FunctionAcc:
            operand(0);
            sign(s.value("chr", QString(QChar(0x302))));
            break;
        case FunctionBar:
            sign(s.value("pos") == QLatin1String("top") ? QStringLiteral("¯") : QStringLiteral("▁"));
            operand(0);
            break;
        case FunctionGroupChar:
            sign(s.value("chr", QStringLiteral("⏟")));
            operand(0);
            break;
        case FunctionBorderBox:
            sign(QStringLiteral("▭"));
            operand(0);
            break;
        case FunctionBox:
            out = list(a[0]);
            break;
        case FunctionPhantom:
            sign(QStringLiteral("⟡"));
            operand(0);
            break;
        case FunctionFunc:
            out = list(a[0]);
            sign(QString(QChar(0x2061)));
            operand(1);
            break;
        case FunctionLimLow:
        case FunctionLimUpp:
            out = list(a[0]);
            sign(node.type == FunctionLimLow ? QStringLiteral("┬") : QStringLiteral("┴"));
            operand(1);
            break;
        }
        return out;
    }

    const QString &m_text;
};

}

Fragment buildUp(const Fragment &line)
{
    return Builder(line).build();
}

Fragment buildUp(const QString &line, const KPropertyBagRef &format)
{
    Fragment cells;
    for (const QChar c : line)
        cells.append({ c, format, false });
    return buildUp(cells);
}

Fragment linearize(const Fragment &equation)
{
    const QString text = textOf(equation);
    Fragment out;
    for (const Letter &letter : Linearizer(text).list(treeOf(equation)))
        out.append({ letter.character, withStructure(equation.at(letter.source).format, QString()), true });
    return out;
}

QString linearText(const QString &text, const List &tree)
{
    QString out;
    for (const Letter &letter : Linearizer(text).list(tree))
        out += letter.character;
    return out;
}

}
