// Builds equations from their one-line form.
#include "core/maths/math_grammar.h"
#include "core/maths/math_linear.h"

#include <algorithm>

namespace omath {

using zav::KPropertyBagRef;

namespace {

// No token carries this value, so next() can answer it behind the last token without being
// mistaken for 0, which stands for a function built before.
constexpr uint32_t EndOfLine = 0xFFFFFFFF;
constexpr uint32_t TextInQuotes = '"';
constexpr uint32_t LeftSide = 0x251C, RightSide = 0x2524; ///< ├ ┤: the next sign says how the bracket looks
constexpr uint32_t OpenGroup = 0x3016, CloseGroup = 0x3017; ///< 〖〗: brackets that nobody sees
// Applied parts a name from its operand in factor() and apply(), ItsOperand parts a sum from what
// it is over in nary(), and Separator divides one bracket into several arguments in bracket().
constexpr uint32_t Applied = 0x2061, ItsOperand = 0x2592, Separator = 0x2502;

// Covers the cells from start up to, but not including, end in the line. The form shown comes from
// own when that is filled, otherwise from those cells; see cells().
struct Token {
    uint32_t character = 0; ///< 0: a function that was built before
    int start = 0, end = 0;
    Binding binding = Binding::Operand;
    Fragment own {}; ///< when it stands for something else than the line says
    // An index into m_tokens, -1 without a partner. An opening bracket has a greater index here
    // than its own, a closing one a smaller; isClosedBracket() tells them apart by that.
    int partner = -1; ///< of a bracket: the token that closes or opens it
    bool isEnded = false; ///< a name with the blank behind it
    bool hasColumns = false; ///< a bracket with & or @ in it
    bool isOpen = false; ///< a bracket that may be closed later
};

/// What stands between two operators. Brackets around all of it drop where the new form groups by itself.
struct Operand {
    // A default Operand means that nothing suitable stands here. Callers must test this before
    // they use the cells, and put m_at back themselves if they had already taken a sign.
    bool isFound = false;
    // The cells hold the whole operand with its brackets, ready to be put into the line. The inner
    // part is filled for isBracket and isGroup only, so content() and argument() must test these
    // flags first.
    Fragment cells, inner;
    bool isBracket = false; ///< "(...)"
    bool isGroup = false; ///< "{...}", which only holds together what a script or a name takes
    bool isBuilt = false; ///< it uses up one blank behind it
    bool isWaiting = false; ///< a function without an operand yet
    uint32_t brace = 0; ///< what a script stands at, as above "⏞(x+y)"

    // All other flags start afresh. That is why "(a+b)^2/c" keeps its brackets: once the script is
    // built around it, the operand no longer counts as a mere bracket.
    static Operand of(const Fragment &cells, bool isBuilt)
    {
        Operand out;
        out.isFound = true;
        out.cells = cells;
        out.isBuilt = isBuilt;
        return out;
    }
    // For fractions and accents behind their base: "(a+b)/c" loses its round brackets, while
    // "{...}" stays. Use argument() where braces are to vanish as well.
    const Fragment &content() const { return isBracket ? inner : cells; }
    const Fragment &argument() const { return isBracket || isGroup ? inner : cells; }
};

// Descends recursively over the tokens with one shared position, m_at. From sequence() it goes
// through term(), row() and factor() to atom(), and brackets lead back to sequence(). A method
// that finds nothing leaves m_at where it was, so that its caller can try something else or copy
// the sign as typed.
class Reader {
public:
    // The tokens must be complete before the partners are sought: partners are indexes, and
    // readName() may still erase a token while reading.
    explicit Reader(const Fragment &line)
        : m_line(line)
    {
        readTokens();
        findPartners();
    }

    Fragment build() { return sequence(m_tokens.size(), QString()); }
    // Replaces names and quoted text by what they stand for, but builds no functions. It doesn't
    // touch m_at.
    Fragment withSigns() const
    {
        Fragment out;
        for (const Token &token : m_tokens)
            out += cells(token);
        return out;
    }
    Unfinished unfinished();

private:
    void readTokens();
    int readName(const QString &text, int at, int end);
    void findPartners();
    bool isOperandBefore(size_t at) const;

    uint32_t next(size_t ahead = 0) const
    {
        return m_at + ahead < m_tokens.size() ? m_tokens[m_at + ahead].character : EndOfLine;
    }
    Binding binding(size_t ahead = 0) const
    {
        return m_at + ahead < m_tokens.size() ? m_tokens[m_at + ahead].binding : Binding::End;
    }
    // Signs beyond 16 bits, built functions (0) and EndOfLine are ruled out first, because the
    // cast to QChar would cut them down to some other character.
    bool isAt(const QString &characters) const
    {
        const uint32_t c = next();
        return c && c < 0x10000 && characters.contains(QChar(ushort(c)));
    }
    bool isSign() const { return isAt(QStringLiteral("+-−±∓")); }
    bool isClosedBracket() const { return m_at < m_tokens.size() && m_tokens[m_at].partner > int(m_at); }
    // For "()" the partner is the very next token. apply() and nary() take this as an operand
    // deliberately left empty, not as a missing one.
    bool isEmptyBracket() const { return next() == '(' && m_tokens[m_at].partner == int(m_at) + 1; }
    /// "\\vec{v}" belongs to what follows, "v\\vec" to what is there.
    bool isAccentBefore() const { return binding() == Binding::Accent && next(1) == '{' && m_tokens[m_at + 1].partner > int(m_at); }
    /// A factor that goes on with the row before it.
    bool isFactor() const
    {
        return binding() == Binding::Operand || binding() == Binding::Around || isClosedBracket() || isAccentBefore();
    }
    // Adds what may begin a term but doesn't go on with a row: sums and functions built before,
    // among them fractions, whose binding isn't Operand.
    bool isTerm() const { return isFactor() || isLargeOperator(next()) || next() == 0; }
    bool usedBlank() const { return m_at > 0 && m_tokens[m_at - 1].character == ' '; }
    // A built function uses up the one blank that ended it. If an inner function has just taken a
    // blank, the token before is that blank and the next one stays, so nested functions don't
    // swallow two.
    void useBlank()
    {
        if (next() == ' ' && !usedBlank())
            ++m_at;
    }
    Fragment cells(const Token &token) const
    {
        return token.own.isEmpty() ? m_line.mid(token.start, token.end - token.start) : token.own;
    }
    // Looks at the line even when the token has cells of its own, so a function takes the format
    // of the place where its sign was typed.
    KPropertyBagRef format(const Token &token) const { return m_line.at(token.start).format; }

    Fragment sequence(size_t end, const QString &stops);
    Fragment terms();
    Fragment term();
    Operand row(bool endsAtBlank);
    Operand factor();
    Operand withScripts(Operand base, uint32_t reserved);
    Operand scriptOperand(uint32_t reserved);
    Operand atom();
    Operand bracket();
    Operand radical();
    Operand twoArguments();
    Operand matrix();
    Operand around();
    Operand accentBefore();
    Operand preScripts();
    Operand function();
    Operand nary();
    Operand apply(const Fragment &name, const KPropertyBagRef &format, bool isLarge);
    QVector<QVector<Fragment>> rows();

    // Counts how deeply atom(), scriptOperand(), apply() and nary() are nested, all in the one
    // m_depth. The destructor counts down on each way out, so early returns need no care. Whoever
    // finds it too deep builds nothing further, which keeps long nested input from exhausting the
    // stack.
    struct Depth {
        int &depth;
        explicit Depth(int &d)
            : depth(++d)
        {
        }
        ~Depth() { --depth; }
        bool isTooDeep() const { return depth > 50; }
    };

    // A reference, not a copy: the line must outlive the Reader.
    const Fragment &m_line;
    std::vector<Token> m_tokens;
    // m_at is the token to be read next. m_atoms counts the calls of atom() over the whole life of
    // the Reader and isn't set back when m_at is.
    size_t m_at = 0, m_atoms = 0;
    int m_depth = 0;
};

/// "\mathbb{R}" and the like: a property of the letters, and its value.
constexpr struct {
    const char *name;
    uint32_t property;
    int value;
} kLetterNames[] = { { "text", Chp::MathNormal, 1 }, { "textrm", Chp::MathNormal, 1 }, { "mbox", Chp::MathNormal, 1 }, { "mathrm", Chp::MathStyle, 0 },
    { "operatorname", Chp::MathStyle, 0 }, { "mathbf", Chp::MathStyle, 1 }, { "mathit", Chp::MathStyle, 2 }, { "mathcal", Chp::MathScript, 1 },
    { "mathfrak", Chp::MathScript, 2 }, { "mathbb", Chp::MathScript, 3 }, { "mathsf", Chp::MathScript, 4 }, { "mathtt", Chp::MathScript, 5 } };

/// What "\begin{...}" begins.
constexpr std::pair<const char *, uint32_t> kBlocks[] = { { "matrix", 0x25A0 }, { "pmatrix", 0x24A8 }, { "bmatrix", 0x24E2 }, { "vmatrix", 0x24B1 },
    { "Vmatrix", 0x24A9 }, { "Bmatrix", 0x24C8 }, { "cases", 0x24B8 }, { "aligned", 0x2588 }, { "align", 0x2588 }, { "gathered", 0x2588 }, { "split", 0x2588 } };

constexpr uint32_t Fraction = 0x2341, Binomial = 0x2342; ///< ⍁ ⍂: both arguments follow

// The property must be there and not be zero; a cell where it is set to 0 is no text.
bool isText(const Cell &cell) { return cell.format.has(Chp::MathNormal) && cell.format.value(Chp::MathNormal); }

void Reader::readTokens()
{
    // Positions in this text serve as positions in m_line too, here and in readName(), so it must
    // keep one character for each cell.
    const QString text = textOf(m_line);
    const List tree = treeOf(m_line);
    for (const Node &node : tree.nodes) {
        // A function that is there already becomes a single token with the character 0, however
        // much it contains. What remains are runs, which are read sign by sign below.
        if (node.type < FunctionRun) {
            Token token;
            token.start = node.start;
            token.end = node.end;
            // Those are no factors: "½ x/3" isn't one fraction.
            token.binding = node.type == FunctionFrac ? Binding::Over
                : node.type == FunctionNary           ? Binding::Large
                                                      : Binding::Operand;
            m_tokens.push_back(token);
            continue;
        }
        for (int at = node.start; at < node.end;) {
            Token token;
            token.start = at;
            token.character = text[at].unicode();
            ++at;
            // A surrogate pair makes one token with its full code point, though it takes two
            // cells.
            if (text[at - 1].isHighSurrogate() && at < node.end) {
                token.character = QChar::surrogateToUcs4(text[at - 1], text[at]);
                ++at;
            }
            token.binding = bindingOf(token.character);
            // Looks for the closing quote, from the position behind the opening one. The result
            // counts below only if it lies in the same run and something stands between; otherwise
            // the quote remains a sign.
            const int quote = token.character == '"' || token.character == 0x201C
                ? text.indexOf(QChar(token.character == '"' ? '"' : 0x201D), at)
                : -1;
            // Cells already marked as text are taken together up to the first that isn't. Having
            // no cells of their own in the token, they pass through unchanged, and operators among
            // them aren't read.
            if (isText(m_line.at(token.start))) {
                while (at < node.end && isText(m_line.at(at)))
                    ++at;
                token.character = TextInQuotes;
                token.binding = Binding::Operand;
            } else if (quote > at && quote < node.end) {
                // Holds just what is between the quotes. The token itself reaches over both
                // quotes, so they vanish from the result.
                token.own = m_line.mid(at, quote - at);
                for (Cell &cell : token.own) {
                    cell.format.set(Chp::MathNormal, 1);
                    cell.format.set(Chp::Italic, 0);
                    cell.isNew = true;
                }
                token.character = TextInQuotes;
                at = quote + 1;
            } else if (token.character >= '0' && token.character <= '9') {
                const auto isDigit = [&](int i) { return i < node.end && text[i].isDigit(); };
                const auto isTaking = [this](size_t back) { return m_tokens.size() >= back && (m_tokens[m_tokens.size() - back].character == Fraction || m_tokens[m_tokens.size() - back].character == Binomial); };
                // Digits directly behind a fraction or binomial sign are split: in "\frac12" the 1
                // has that sign right before it and the 2 has it two tokens back with a digit
                // between, so they become numerator and denominator. Elsewhere "12" is one number.
                const bool isAlone = isTaking(1) || (isTaking(2) && m_tokens.back().character >= '0' && m_tokens.back().character <= '9'); // \frac12
                // A point or comma belongs to the number only when a digit follows: "3.14" is one
                // token, but in "3, 4" the comma stays a sign of its own.
                while (!isAlone && (isDigit(at) || (at < node.end && QStringLiteral(".,").contains(text[at]) && isDigit(at + 1))))
                    ++at;
            } else if (token.character == '\\') {
                // readName() has added its tokens itself and answers where to go on, hence no
                // token is added here.
                at = readName(text, at, node.end);
                continue;
            }
            token.end = at;
            m_tokens.push_back(token);
        }
    }
}

/// Behind the backslash before the position. Answers where it ends.
int Reader::readName(const QString &text, int at, int lineEnd)
{
    const int start = at - 1;
    const KPropertyBagRef format = m_line.at(start).format;
    // Takes the end from the variable at as it is at the time of the call, so at must be moved
    // behind the name first. With an empty sign, the token shows the cells of the line.
    const auto add = [&](uint32_t character, const QString &sign) {
        Token token;
        token.start = start;
        token.end = at;
        token.character = character;
        token.binding = bindingOf(character);
        for (const QChar c : sign)
            token.own.append({ c, format, true });
        m_tokens.push_back(token);
    };
    const QChar first = at < lineEnd ? text[at] : QChar();
    // "\{" gets cells of its own though it looks like "{". By these, bracket() tells braces to be
    // shown from those that merely group. "\\" becomes "@", the sign that parts rows.
    if (first == QLatin1Char('{') || first == QLatin1Char('}') || first == QLatin1Char('\\')) {
        ++at;
        const QChar sign = first == QLatin1Char('\\') ? QLatin1Char('@') : first; // braces that are seen; the end of a row
        add(sign.unicode(), sign);
        return at;
    }
    int end = at;
    while (end < lineEnd && text[end].isLetter())
        ++end;
    const QString name = text.mid(at, end - at);
    const int close = end < lineEnd && text[end] == QLatin1Char('{') ? text.indexOf(QLatin1Char('}'), end) : -1;
    const QString group = close > end && close < lineEnd ? text.mid(end + 1, close - end - 1) : QString();
    const auto *block = std::find_if(std::begin(kBlocks), std::end(kBlocks), [&](const auto &one) { return group == QLatin1String(one.first); });
    const auto *letters = std::find_if(std::begin(kLetterNames), std::end(kLetterNames), [&](const auto &one) { return name == QLatin1String(one.name); });
    // "\begin{pmatrix}" yields two tokens over the same cells, the matrix sign and "(", and
    // "\end{...}" yields ")". The rows between are then read by matrix() just like the one-line
    // form "⒨(a&b@c&d)".
    if (block != std::end(kBlocks) && (name == QLatin1String("begin") || name == QLatin1String("end"))) {
        at = close + 1;
        if (name == QLatin1String("begin"))
            add(block->second, QString(QChar(ushort(block->second))));
        const char bracket = name == QLatin1String("begin") ? '(' : ')';
        add(uint32_t(bracket), QString(QLatin1Char(bracket)));
        return at;
    }
    if (letters != std::end(kLetterNames) && end < lineEnd && text[end] == QLatin1Char('{')) {
        const bool isWords = letters->property == Chp::MathNormal;
        // With a filled group, the whole of it is one token, so "\mathbf{AB}" is a single operand
        // named by its first letter. With an empty or unclosed group, just the name and its brace
        // are taken, and what follows is read as usual; for "\text{" that leaves a quote without
        // cells, by which unfinished() knows that text is being typed.
        at = group.isEmpty() ? end + 1 : close + 1;
        add(isWords ? TextInQuotes : group.isEmpty() ? uint32_t('{') : group[0].unicode(), group);
        for (Cell &cell : m_tokens.back().own) {
            cell.format.set(letters->property, letters->value);
            if (isWords)
                cell.format.set(Chp::Italic, 0);
        }
        return at;
    }
    // For "\sin" the first token covers "\s" and shows "s"; "i" and "n" follow as ordinary
    // letters. function() puts the name together again and sees from the backslash at the start of
    // the token that a new name begins, even right behind another letter.
    if (isFunctionName(name)) {
        ++at;
        add(name[0].unicode(), name[0]);
        return at;
    }
    const uint32_t symbol = namedSymbol(name);
    // An unknown name is not lost: the backslash becomes a token by itself, and its letters are
    // read one by one after it.
    if (!symbol) {
        add('\\', {});
        return at;
    }
    // The one blank that ends a name belongs to it and isn't shown. It is remembered because a
    // blank behind a name for ┤ means that no look of the bracket follows.
    const bool isEnded = end < lineEnd && text[end] == QLatin1Char(' ');
    at = end + isEnded;
    // "/\in": struck out.
    const uint32_t struck = !m_tokens.empty() && m_tokens.back().character == '/' ? joinedSign('/', symbol) : 0;
    // The joined sign replaces both. It has to be added before the "/" is erased, which by then is
    // the last but one.
    if (struck) {
        add(struck, QString::fromUcs4(&struck, 1));
        m_tokens.erase(m_tokens.end() - 2);
    } else {
        add(symbol, QString::fromUcs4(&symbol, 1));
    }
    m_tokens.back().isEnded = isEnded;
    return at;
}

bool Reader::isOperandBefore(size_t at) const
{
    if (!at)
        return false;
    const Token &before = m_tokens[at - 1];
    // While findPartners() goes from left to right, a bar right before this position that has a
    // partner must be a closing one, since an opening bar gets its partner from a later token.
    return before.character == 0 || before.binding == Binding::Operand || before.binding == Binding::Close
        || before.binding == Binding::Accent || (isBar(before.character) && before.partner >= 0);
}

// Keeps a stack of the brackets still open. Bars have no direction, so their neighbours decide: in
// "|a+|b|+c|" the second bar follows an operator and opens, the third follows b and closes the
// second, and the last follows c and closes the first.
void Reader::findPartners()
{
    std::vector<size_t> open;
    const auto pair = [&](size_t closing) {
        m_tokens[open.back()].partner = int(closing);
        m_tokens[closing].partner = int(open.back());
        open.pop_back();
    };
    bool isLook = false;
    for (size_t i = 0; i < m_tokens.size(); ++i) {
        Token &token = m_tokens[i];
        const uint32_t c = token.character;
        const bool isBracket = token.binding == Binding::Open || token.binding == Binding::Close;
        const bool wasLook = isLook;
        isLook = false;
        if (!wasLook && i > 0 && (m_tokens[i - 1].character == LeftSide || (m_tokens[i - 1].character == RightSide && !m_tokens[i - 1].isEnded))
            && (isBar(c) || (isBracket && c != LeftSide && c != RightSide && c != OpenGroup && c != CloseGroup))) {
            // The sign behind ├ or ┤ describes that bracket. It must not be paired itself, or
            // "├[a┤)" would have brackets too many.
            isLook = true;
            continue;
        }
        if (isBar(c)) {
            const Binding behind = i + 1 < m_tokens.size() ? m_tokens[i + 1].binding : Binding::End;
            const bool canOpen = behind >= Binding::Operator && behind != Binding::Script && behind != Binding::Blank;
            // Closing is tried before opening. The bar must match the innermost open sign, and an
            // operand must stand before it.
            if (!open.empty() && m_tokens[open.back()].character == c && isOperandBefore(i))
                pair(i);
            else if (canOpen || behind == Binding::End)
                open.push_back(i);
        } else if (token.binding == Binding::Open) {
            open.push_back(i);
        } else if (token.binding == Binding::Close || token.binding == Binding::Column) {
            // Passes over bars that are still open to find the innermost real bracket. Without
            // one, a closing bracket or a column sign remains as typed.
            size_t outer = open.size();
            while (outer && isBar(m_tokens[open[outer - 1]].character))
                --outer;
            if (!outer)
                continue;
            if (token.binding == Binding::Column) {
                // Asked by radical(), which reads "√(3&x)" as degree and radicand. The mark goes
                // to the bracket directly around the sign, not to those further out.
                m_tokens[open[outer - 1]].hasColumns = true;
            } else if ((c == CloseGroup) == (m_tokens[open[outer - 1]].character == OpenGroup)) {
                open.resize(outer); // bars without a partner are signs
                pair(i);
            }
        }
    }
    // What is left on the stack was not closed. build() copies it as typed; unfinished() starts
    // from the last of them.
    for (const size_t i : open)
        m_tokens[i].isOpen = true;
}

/// Up to that token, or to a sign that parts columns. What nobody can build stays as it is.
Fragment Reader::sequence(size_t end, const QString &stops)
{
    Fragment out;
    // Each call of term() takes at least one token, as it copies the sign when nothing can be
    // built. That makes the loop end.
    while (m_at < std::min(end, m_tokens.size()) && !isAt(stops))
        out += term();
    return out;
}

/// What a sum or a limit is over: all up to an operator or a blank.
Fragment Reader::terms()
{
    Fragment out;
    while (isTerm())
        out += term();
    return out;
}

// Reads one row and then the divisions behind it from left to right: in "a/b/c" the fraction a/b
// becomes the numerator over c. If no row begins here, a single token is copied.
Fragment Reader::term()
{
    Operand left = row(false);
    if (!left.isFound)
        return cells(m_tokens[m_at++]);
    // A fraction built before has the same binding as "/", but the character 0. It is an operand
    // here and not a sign to divide by.
    while (binding() == Binding::Over && next()) {
        const uint32_t sign = next();
        const KPropertyBagRef format = this->format(m_tokens[m_at]);
        const size_t before = m_at++;
        Fragment minus;
        // A sign straight behind the stroke goes into the denominator. Brackets behind it are then
        // kept, for "a/-(b+c)" without them would mean something else.
        if (isSign())
            minus = cells(m_tokens[m_at++]);
        // The denominator ends at a blank: in "1/x^2 y" the script uses up the blank, and y stands
        // beside the fraction.
        const Operand right = row(true);
        if (!right.isFound) {
            // Back to the sign itself, so that it stays in the line as typed and the next term
            // copies it.
            m_at = before;
            break;
        }
        Structure structure(QStringLiteral("f"));
        if (sign != '/')
            structure.set("type", sign == 0x2044 ? "skw" : sign == 0x2215 ? "lin" : "noBar");
        const Fragment made = makeFunction(structure, { left.content(), minus.isEmpty() ? right.content() : minus + right.cells }, format);
        constexpr uint32_t Choose = 0x249E;
        left = Operand::of(sign == Choose ? makeFunction(Structure(QStringLiteral("d")), { made }, format) : made, true);
        useBlank();
    }
    return left.cells;
}

/// "2a(b+c)^2": factors without an operator between them.
Operand Reader::row(bool endsAtBlank)
{
    Operand out;
    // The first round runs without asking isFactor(), because factor() also finds sums, scripts
    // before their base and built fractions, which may begin a row but not continue one.
    while (!out.isFound || isFactor()) {
        // A fraction or sum built before makes up a row alone, so what follows it is not drawn
        // into the same numerator.
        const bool isAlone = !next() && binding() != Binding::Operand;
        const Operand one = factor();
        if (!one.isFound)
            break;
        // Joined factors are no longer a single bracket: "(a)(b)/c" keeps both pairs of brackets.
        if (out.isFound)
            out = Operand::of(out.cells + one.cells, true);
        else
            out = one;
        if (one.isBuilt)
            useBlank();
        if (isAlone || (endsAtBlank && usedBlank()))
            break;
    }
    return out;
}

Operand Reader::factor()
{
    if (isLargeOperator(next()))
        return nary();
    if (next() == '_')
        return preScripts();
    if (binding() == Binding::Accent)
        return accentBefore();
    // Names must be tried before atom(), which would take their first letter as an operand by
    // itself.
    const Operand named = function();
    if (named.isFound)
        return named;
    const size_t start = m_at;
    const Operand base = withScripts(atom(), 0);
    // An explicit sign for application makes any base a function name, even one that
    // isFunctionName() doesn't know.
    if (base.isFound && next() == Applied)
        return apply(base.cells, format(m_tokens[start]), false);
    return base;
}

/// The other script of an outer base is reserved for it: "x_i^2" isn't x_(i^2).
Operand Reader::withScripts(Operand base, uint32_t reserved)
{
    if (!base.isFound)
        return base;
    if ((base.isBracket || base.isGroup) && base.inner.isEmpty() && binding() == Binding::Script)
        base.cells.clear(); // a place to fill
    // Each round wraps the base in one more accent, limit or script, until no further sign belongs
    // to it. In "x_i^2" the operand i is read with "^" reserved and leaves it, so x gets both in
    // one sSubSup. In "x^2^3" the 2 takes the second "^" for itself, giving x^(2^3).
    for (;;) {
        const uint32_t sign = next();
        if (binding() == Binding::Accent && !isAccentBefore()) {
            Structure structure(QStringLiteral("acc"));
            structure.set("chr", QString::fromUcs4(&sign, 1));
            base = Operand::of(makeFunction(structure, { base.content() }, format(m_tokens[m_at])), true);
            ++m_at;
            continue;
        }
        if (binding() != Binding::Script || sign == reserved)
            return base;
        const size_t before = m_at;
        const KPropertyBagRef format = this->format(m_tokens[m_at++]);
        const bool isLow = sign == '_' || sign == 0x252C;
        // Limits stand exactly below or above. Behind a brace this holds for the script on the
        // brace's own side, so "⏞(x+y)^n" puts n over the brace. The result carries no brace any
        // more, and a second "^" is an ordinary script.
        const bool isLimit = sign == 0x252C || sign == 0x2534 || (base.brace && base.brace == sign);
        const uint32_t other = isLimit ? 0 : isLow ? '^' : '_';
        const Operand first = scriptOperand(isLimit ? reserved : other);
        if (!first.isFound) {
            m_at = before;
            return base;
        }
        if (isLimit) {
            base = Operand::of(makeFunction(Structure(isLow ? QStringLiteral("limLow") : QStringLiteral("limUpp")),
                                   { base.cells, first.argument() }, format), true);
            continue;
        }
        Operand second;
        // A second script is not taken when it is reserved for a base further out. If it has no
        // operand, its sign is left in place and the first script is built alone.
        if (next() == other && other != reserved) {
            const size_t between = m_at++;
            second = scriptOperand(reserved);
            if (!second.isFound)
                m_at = between;
        }
        const Fragment &sub = isLow ? first.argument() : second.argument();
        const Fragment &sup = isLow ? second.argument() : first.argument();
        base = Operand::of(second.isFound
                ? makeFunction(Structure(QStringLiteral("sSubSup")), { base.cells, sub, sup }, format)
                : makeFunction(Structure(isLow ? QStringLiteral("sSub") : QStringLiteral("sSup")),
                      { base.cells, first.argument() }, format),
            true);
    }
}

/// "2n", "-x^2", "(a+b)", "*": a bracket ends it, or "f_n(x)" would be another thing.
Operand Reader::scriptOperand(uint32_t reserved)
{
    // Reads the operand of a script, which also serves radical() and around() when no closed
    // bracket follows. The position must be just behind the sign.
    const Depth depth(m_depth);
    if (depth.isTooDeep())
        return {};
    Fragment sign;
    if (isSign())
        sign = cells(m_tokens[m_at++]);
    Operand out;
    // Function names are looked for right behind "^", as in "e^sin x". After "^-" the token before
    // is the minus, and the letters are read singly.
    if (m_at > 0 && m_tokens[m_at - 1].character == '^')
        out = function();
    if (out.isFound) {
        // e^sin x
    } else if (next() == 0x221E) {
        out = atom(); // nothing goes on behind infinity
    } else if (next() && binding() == Binding::Operand) {
        // Adjoining operands all go into the script, so "x^2n" raises both 2 and n. Each may bring
        // scripts of its own, except the reserved one.
        while (next() && binding() == Binding::Operand) {
            const Operand one = withScripts(atom(), reserved);
            if (!one.isFound)
                break;
            out = Operand::of(out.cells + one.cells, false);
        }
    } else if (sign.isEmpty() && isAt(QStringLiteral("*∗†‡⊥∥"))) {
        return Operand::of(cells(m_tokens[m_at++]), false);
    } else {
        out = withScripts(atom(), reserved);
    }
    if (sign.isEmpty())
        return out;
    // Uses the cells and not the inner part, so "x^-(a+b)" keeps its brackets. If nothing follows
    // the sign, the sign alone is the operand.
    return Operand::of(sign + out.cells, false); // "H^+", too
}

/// "sin x", "lim_(n→∞) a_n", "cos2x". Nothing when no such name stands here.
Operand Reader::function()
{
    const auto isLatin = [](uint32_t c) { return c && c < 128 && QChar::isLetter(c); };
    // A name may begin at the start of the line, at a backslash, or behind a token that is no
    // Latin letter and no "_". So "xsin" holds no function, but "x\sin" does.
    const bool isApart = m_at == 0 || (m_at < m_tokens.size() && m_line.at(m_tokens[m_at].start).character == QLatin1Char('\\'));
    const uint32_t before = isApart ? EndOfLine : m_tokens[m_at - 1].character;
    if (!isLatin(next()) || isLatin(before) || before == '_')
        return {};
    QString name;
    size_t length = 0;
    // Takes the whole run of letters, and all of it must be a known name: "sinx" stays four
    // letters.
    while (isLatin(next(length)))
        name += QChar(ushort(next(length++)));
    const size_t start = m_at;
    const uint32_t behind = next(length);
    const bool isBracket = start + length < m_tokens.size() && m_tokens[start + length].partner > int(start + length);
    // Something must show that the name is complete and has an operand. At the end of the line
    // "sin" is left as letters, since more of them may follow.
    const bool goesOn = behind == ' ' || behind == Applied || isBracket || binding(length) == Binding::Script
        || (binding(length) == Binding::Operand && behind != '\'' && behind != '!') || behind == 0x221A;
    if (!isFunctionName(name) || !goesOn || (before == '^' && takesLimits(name)))
        return {};
    const KPropertyBagRef format = this->format(m_tokens[m_at]);
    Fragment letters;
    for (size_t i = 0; i < length; ++i) {
        for (Cell cell : cells(m_tokens[m_at++])) {
            cell.format.set(Chp::MathStyle, 0);
            letters.append(cell);
        }
    }
    bool hasLimit = false, hasScript = false;
    // Each script wraps the name as it is so far, so several are nested in the order typed. For
    // names that take limits, "_" sets its operand below, as in "lim_(n→∞)".
    while (binding() == Binding::Script) {
        const uint32_t sign = next();
        const size_t at = m_at++;
        const bool isLow = sign == '_' || sign == 0x252C;
        const Operand script = scriptOperand(isLow ? '^' : '_');
        if (!script.isFound) {
            m_at = at;
            break;
        }
        const bool isLimit = sign == 0x252C || sign == 0x2534 || (sign == '_' && takesLimits(name));
        const QString element = isLimit ? (isLow ? QStringLiteral("limLow") : QStringLiteral("limUpp"))
                                        : (isLow ? QStringLiteral("sSub") : QStringLiteral("sSup"));
        letters = makeFunction(Structure(element), { letters, script.argument() }, format);
        hasLimit |= isLimit;
        hasScript = true;
    }
    if (next() == ' ' || next() == Applied || isTerm())
        return apply(letters, format, hasLimit);
    // With scripts but no operand, as in "sin^2" at the end, the scripted name is kept. Without
    // either, the position goes back and atom() reads the letters.
    if (hasScript)
        return Operand::of(letters, true);
    m_at = start;
    return {};
}

/// The operand of a function whose name was read.
Operand Reader::apply(const Fragment &name, const KPropertyBagRef &format, bool isLarge)
{
    const Depth depth(m_depth);
    // Must be asked before the blanks are skipped. Directly behind the name, a closed bracket is
    // the whole operand, so "sin(x)y" applies to x alone; behind a blank, "sin (x)y" takes the
    // row.
    const bool isApart = next() == ' ' || next() == Applied;
    while (next() == ' ' || next() == Applied)
        ++m_at;
    const size_t start = m_at;
    const bool isGap = isEmptyBracket();
    Fragment operand;
    if (depth.isTooDeep()) {
        // It stays beside its name.
    } else if (isGap) {
        m_at += 2;
    } else if (next() == OpenGroup && isClosedBracket()) {
        operand = atom().cells;
    } else if (!isApart && !isLarge && isClosedBracket()) {
        operand = withScripts(atom(), 0).cells; // sin(x)cos(x)
    } else {
        if (isSign())
            operand = cells(m_tokens[m_at++]);
        if (isTerm())
            operand += isLarge ? terms() : row(true).cells;
        else
            operand.clear();
    }
    // Nothing was found, so a lone sign is given back as well. The blanks before start remain used
    // up. With "()" the operand is empty on purpose and the position stays behind it.
    if (operand.isEmpty() && !isGap)
        m_at = start;
    // Nothing was taken, not even "()": the function still waits for its operand, which
    // unfinished() reports.
    const bool isWaiting = m_at == start;
    if (isLarge && next() == ' ')
        ++m_at;
    Operand out = Operand::of(makeFunction(Structure(QStringLiteral("func")), { name, operand }, format), true);
    out.isWaiting = isWaiting;
    return out;
}

Operand Reader::nary()
{
    const Depth depth(m_depth); // a sum of sums
    const Token sign = m_tokens[m_at++];
    const size_t behindSign = m_at;
    Fragment limits[2];
    bool has[2] = { false, false };
    const auto isLimit = [](uint32_t c) { return c == '_' || c == '^'; };
    // Limits may come in either order, each once, and a blank before either is passed over. Index
    // 0 is the lower limit and 1 the upper; a second one of the same kind ends the loop.
    while (isLimit(next()) || (next() == ' ' && isLimit(next(1)))) {
        m_at += next() == ' ';
        const int which = next() == '^';
        const size_t before = m_at++;
        const Operand limit = has[which] ? Operand() : scriptOperand(which ? '_' : '^');
        if (!limit.isFound) {
            m_at = before;
            break;
        }
        limits[which] = limit.argument();
        has[which] = true;
    }
    // With neither limits nor ▒, the sign is no function but stands in the line like any other
    // sign. This is found, so the term goes on behind it.
    if (depth.isTooDeep() || (!has[0] && !has[1] && next() != ItsOperand)) {
        m_at = behindSign;
        return Operand::of(cells(sign), false);
    }
    while (next() == ' ' || next() == ItsOperand)
        ++m_at;
    const size_t start = m_at;
    const bool isGap = isEmptyBracket();
    Fragment operand;
    if (isGap) {
        m_at += 2;
    } else if (next() == OpenGroup && isClosedBracket()) {
        operand = atom().cells;
    } else {
        if (isSign())
            operand = cells(m_tokens[m_at++]);
        // The operand reaches up to the next operator: in "∑_i a_i+c" the c stays outside. A
        // further sum is a term too and becomes part of this operand.
        if (isTerm())
            operand += terms();
        else
            operand.clear();
    }
    if (operand.isEmpty() && !isGap)
        m_at = start;
    const bool isWaiting = m_at == start;
    if (next() == ' ')
        ++m_at;
    Structure structure(QStringLiteral("nary"));
    const uint32_t character = sign.character;
    structure.set("chr", QString::fromUcs4(&character, 1));
    // Integral signs, from U+222B to U+2233, have their limits beside them, the others above and
    // below.
    structure.set("limLoc", character >= 0x222B && character <= 0x2233 ? "subSup" : "undOvr");
    if (!has[0])
        structure.set("subHide", "1");
    if (!has[1])
        structure.set("supHide", "1");
    Operand out = Operand::of(makeFunction(structure, { limits[0], limits[1], operand }, format(sign)), true);
    out.isWaiting = isWaiting;
    return out;
}

/// "\vec v": nothing stands before the accent, so it belongs to what follows.
Operand Reader::accentBefore()
{
    const size_t start = m_at++;
    const uint32_t sign = m_tokens[start].character;
    const Operand base = atom();
    if (!base.isFound) {
        m_at = start;
        return {};
    }
    Structure structure(QStringLiteral("acc"));
    structure.set("chr", QString::fromUcs4(&sign, 1));
    // Scripts are added after the accent is built, so in "\vec v_1" the accent covers just the v.
    return withScripts(Operand::of(makeFunction(structure, { base.argument() }, format(m_tokens[start])), true), 0);
}

/// Scripts before their base: "_6^14 C". Without one they wait for it.
Operand Reader::preScripts()
{
    const size_t start = m_at++;
    const Operand sub = scriptOperand('^');
    Operand sup;
    // The lower script was read with "^" reserved; otherwise "_6^14" would give 6^14 below. Both
    // scripts are needed, or nothing is found.
    if (sub.isFound && next() == '^') {
        ++m_at;
        sup = scriptOperand(0);
    }
    if (!sup.isFound) {
        m_at = start;
        return {};
    }
    const size_t behind = m_at;
    if (next() == ' ')
        ++m_at;
    const Operand base = atom();
    if (base.isFound)
        return Operand::of(makeFunction(Structure(QStringLiteral("sPre")), { sub.argument(), sup.argument(), base.cells },
                               format(m_tokens[start])), true);
    // The scripts are copied as one operand. If the method found nothing instead, the "_" would be
    // copied alone and "6^14" behind it would be built as a power.
    m_at = behind;
    Fragment asTyped;
    for (size_t i = start; i < behind; ++i)
        asTyped += cells(m_tokens[i]);
    return Operand::of(asTyped, false);
}

/// "(a&b@c&d)"; empty when there is no such list.
QVector<QVector<Fragment>> Reader::rows()
{
    // Each row lists its own cells: "(a&b@c)" gives two rows, the first with a and b, the second
    // with c. Column signs within inner brackets belong to those, as bracket() reads them first.
    // "()" gives one row with one empty cell.
    QVector<QVector<Fragment>> out;
    if (next() != '(' || !isClosedBracket())
        return out;
    const size_t end = size_t(m_tokens[m_at++].partner);
    out.append(QVector<Fragment>());
    for (;;) {
        out.last().append(sequence(end, QStringLiteral("&@")));
        const bool isEnd = m_at >= end;
        // Must be asked before m_at moves past the sign.
        const bool isRow = next() == '@';
        m_at = isEnd ? end + 1 : m_at + 1;
        if (isEnd)
            return out;
        if (isRow)
            out.append(QVector<Fragment>());
    }
}

Operand Reader::bracket()
{
    if (!isClosedBracket())
        return {};
    const Token open = m_tokens[m_at++];
    const size_t end = size_t(open.partner);
    // Tells the character drawn for ├ or ┤ and takes the token that names it. An empty result
    // means that this side shows no bracket.
    const auto look = [this](const Token &side) {
        const bool hasLook = (side.character == LeftSide || !side.isEnded) && (isBar(next()) || isAt(QStringLiteral("([{⟨⌊⌈)]}⟩⌋⌉")));
        if (!hasLook && next() == '.' && !side.own.isEmpty()) // "\right."
            ++m_at;
        return hasLook ? QString(QChar(ushort(m_tokens[m_at++].character))) : QString();
    };
    const QString first = open.character == LeftSide ? look(open) : QString(QChar(ushort(open.character)));
    // One part for each stretch between separators: "(a│b)" gives two. Such a bracket counts as
    // neither isBracket nor isGroup, for without it the parts would run together.
    QVector<Fragment> parts;
    for (;;) {
        parts.append(sequence(end, QString(QChar(Separator))));
        if (m_at >= end)
            break;
        ++m_at;
    }
    const Token close = m_tokens[end];
    m_at = end + 1;
    if (open.character == OpenGroup)
        return Operand::of(parts.first(), false);
    const QString last = close.character == RightSide ? look(close) : QString(QChar(ushort(close.character)));
    Structure structure(QStringLiteral("d"));
    // Round brackets are the default of the structure, so the properties are written just for
    // other signs. atom() relies on their absence to know round brackets.
    if (first != QLatin1String("("))
        structure.set("begChr", first);
    if (last != QLatin1String(")"))
        structure.set("endChr", last);
    Operand out = Operand::of(makeFunction(structure, parts, format(open)), true);
    out.isBracket = first == QLatin1String("(") && last == QLatin1String(")") && parts.size() == 1;
    out.isGroup = open.character == '{' && close.character == '}' && open.own.isEmpty() && parts.size() == 1;
    if (out.isBracket || out.isGroup)
        out.inner = parts.first();
    return out;
}

Operand Reader::radical()
{
    const size_t before = m_at;
    const Token sign = m_tokens[m_at++];
    const KPropertyBagRef format = this->format(sign);
    Structure structure(QStringLiteral("rad"));
    // "√(3&x)" has one row with two cells, the degree and the radicand. Any other list is read
    // again from behind the root sign as an ordinary bracket.
    if (next() == '(' && m_tokens[m_at].hasColumns) {
        const auto parts = rows();
        if (parts.size() == 1 && parts.first().size() == 2)
            return Operand::of(makeFunction(structure, parts.first(), format), true);
        m_at = before + 1;
    }
    Fragment degree;
    // The index of the token behind "]", or 0. The bracket is a degree only when "{" follows it;
    // in "√[x]" it is the radicand itself.
    const size_t behind = next() == '[' && isClosedBracket() ? size_t(m_tokens[m_at].partner) + 1 : 0;
    if (behind && behind < m_tokens.size() && m_tokens[behind].character == '{') { // "\sqrt[3]{x}"
        ++m_at;
        degree = sequence(behind - 1, QString());
        m_at = behind;
    }
    // A closed bracket limits the root, so in "√(x)^2" the square is outside and is added by
    // withScripts(). Without a bracket, "√x^2" has the square under the root.
    const Operand radicand = isClosedBracket() ? atom() : scriptOperand(0);
    if (!radicand.isFound) {
        m_at = before;
        return {};
    }
    if (!degree.isEmpty()) {
        // It is told already.
    } else if (sign.character == 0x221A)
        structure.set("degHide", "1");
    else
        degree.append({ QLatin1Char(sign.character == 0x221B ? '3' : '4'), format, true });
    return Operand::of(makeFunction(structure, { degree, radicand.argument() }, format), true);
}

/// "\frac{a}{b}", "\binom n k".
Operand Reader::twoArguments()
{
    const size_t before = m_at++;
    const KPropertyBagRef format = this->format(m_tokens[before]);
    // The second is sought only behind a first one. If either is missing, the position goes back
    // to the sign and nothing is built.
    const Operand first = atom(), second = first.isFound ? atom() : Operand();
    if (!second.isFound) {
        m_at = before;
        return {};
    }
    Structure structure(QStringLiteral("f"));
    const bool isBinomial = m_tokens[before].character == Binomial;
    if (isBinomial)
        structure.set("type", QStringLiteral("noBar"));
    const Fragment made = makeFunction(structure, { first.argument(), second.argument() }, format);
    return Operand::of(isBinomial ? makeFunction(Structure(QStringLiteral("d")), { made }, format) : made, true);
}

Operand Reader::matrix()
{
    const size_t before = m_at;
    const Token sign = m_tokens[m_at++];
    const KPropertyBagRef format = this->format(sign);
    const auto lines = rows();
    if (lines.isEmpty()) {
        m_at = before;
        return {};
    }
    QVector<Fragment> all;
    constexpr uint32_t Cases = 0x24B8, Equations = 0x2588;
    // These have lines and not columns: the cells of a line are joined again with "&", which
    // remains in the equation as a sign to align at.
    if (sign.character == Equations || sign.character == Cases) {
        for (const auto &line : lines) {
            Fragment whole;
            for (int i = 0; i < line.size(); ++i) {
                if (i)
                    whole.append({ QLatin1Char('&'), format, true });
                whole += line[i];
            }
            all.append(whole);
        }
        const Fragment equations = makeFunction(Structure(QStringLiteral("eqArr")), all, format);
        return Operand::of(sign.character == Cases ? makeFunction(Structure(QStringLiteral("d\nbegChr={\nendChr=")), { equations }, format) : equations, true);
    }
    // The widest row decides. Shorter ones are filled with empty cells, as value() answers an
    // empty one past the end: "(a&b@c)" becomes a, b, c and an empty cell, in two columns.
    int columns = 1;
    for (const auto &line : lines)
        columns = std::max(columns, int(line.size()));
    for (const auto &line : lines) {
        for (int i = 0; i < columns; ++i)
            all.append(line.value(i));
    }
    Structure structure(QStringLiteral("m"));
    structure.set("columns", QString::number(columns));
    structure.set("mcs", QStringLiteral("center*%1").arg(columns));
    const Fragment made = makeFunction(structure, all, format);
    static const std::pair<uint32_t, const char *> brackets[] = { { 0x24A8, "d" }, { 0x24E2, "d\nbegChr=[\nendChr=]" }, { 0x24B1, "d\nbegChr=|\nendChr=|" },
        { 0x24A9, "d\nbegChr=‖\nendChr=‖" }, { 0x24C8, "d\nbegChr={\nendChr=}" } };
    // A matrix sign that isn't in the list, such as ■, gets no brackets around it.
    const auto *around = std::find_if(std::begin(brackets), std::end(brackets), [&sign](const auto &one) { return one.first == sign.character; });
    return Operand::of(around == std::end(brackets) ? made : makeFunction(Structure(QString::fromUtf8(around->second)), { made }, format), true);
}

/// Bars, braces and boxes.
Operand Reader::around()
{
    static const std::pair<uint32_t, const char *> signs[] = { { 0xAF, "bar\npos=top" }, { 0x2581, "bar\npos=bot" },
        { 0x25AD, "borderBox" }, { 0x25A1, "box" }, { 0x27E1, "phant\nshow=0" },
        { 0x2B04, "phant\nshow=0\nzeroAsc=1\nzeroDesc=1" }, { 0x21F3, "phant\nshow=0\nzeroWid=1" } };
    const uint32_t c = next();
    const auto found = std::find_if(std::begin(signs), std::end(signs), [c](const auto &sign) { return sign.first == c; });
    // What isn't in the table is a brace or similar sign, placed above or below its content by the
    // four characters tested here.
    const bool isBrace = found == std::end(signs), isTop = isAt(QStringLiteral("⏞⏜⎴⏠"));
    const QString structure = isBrace ? QStringLiteral("groupChr\nchr=%1\npos=%2\nvertJc=%3")
                                            .arg(QChar(ushort(c)), isTop ? "top" : "bot", isTop ? "bot" : "top")
                                      : QString::fromLatin1(found->second);
    const size_t before = m_at++;
    const Operand inner = isClosedBracket() ? atom() : scriptOperand(0);
    if (!inner.isFound) {
        m_at = before;
        return {};
    }
    Operand out = Operand::of(makeFunction(Structure(structure), { inner.argument() }, format(m_tokens[before])), true);
    // Remembers the side of the brace as a script sign, so that withScripts() sets a script on
    // that side as a label and not as an exponent or index.
    out.brace = !isBrace ? 0 : isTop ? '^' : '_';
    return out;
}

Operand Reader::atom()
{
    const Depth depth(m_depth);
    // What misses its other half is read twice, and so is all within it.
    if (m_at >= m_tokens.size() || depth.isTooDeep() || ++m_atoms > 100 * m_tokens.size())
        return {};
    const Token token = m_tokens[m_at];
    if (!token.character) {
        ++m_at;
        Operand out = Operand::of(cells(token), false);
        // Round brackets with one argument that were built earlier count like typed ones, so a
        // fraction made from them drops them too. The first and last cell are the ends of the
        // function and are cut off for the inner part.
        const Structure structure(structureOf(format(token)));
        if (structure.element == QLatin1String("d") && !structure.has("begChr") && !structure.has("endChr")
            && structure.number("count", 1) == 1) {
            out.isBracket = true;
            out.inner = out.cells.mid(1, out.cells.size() - 2);
        }
        return out;
    }
    // An opening bracket without a partner fails this test and ends below as not found, so term()
    // copies it as a sign.
    if (isClosedBracket())
        return bracket();
    if (token.binding == Binding::Around) {
        if (isAt(QStringLiteral("√∛∜")))
            return radical();
        if (isAt(QStringLiteral("⍁⍂")))
            return twoArguments();
        return isAt(QStringLiteral("■█⒨ⓢ⒱⒩ⓈⒸ")) ? matrix() : around();
    }
    // Arrows and other signs may bear something above or below them, bars at their end.
    const bool bears = token.binding == Binding::Operator && binding(1) == Binding::Script
        && (isBar(token.character) || next(1) == 0x252C || next(1) == 0x2534);
    if (token.binding != Binding::Operand && !bears)
        return {};
    ++m_at;
    // Text given in quotes or by a name uses up one blank behind it. Text that was marked before
    // has no cells of its own, and its blank stays.
    return Operand::of(cells(token), !token.own.isEmpty() && token.character == TextInQuotes);
}

// Describes where typing stands at the end of the line. It tries nary() and function() for what
// they say about waiting operands and drops what they build.
Unfinished Reader::unfinished()
{
    Unfinished out;
    if (m_tokens.empty())
        return out;
    // Becomes the token behind the last bracket still open, since just the innermost unclosed part
    // is being typed. That bracket is the one reported, too.
    size_t first = 0;
    for (size_t i = 0; i < m_tokens.size(); ++i) {
        const Token &token = m_tokens[i];
        if (token.isOpen) {
            first = i + 1;
            // Who typed ├ says next how it looks.
            if (token.character == LeftSide && first < m_tokens.size() && !m_tokens[first].isOpen
                && m_tokens[first].partner < 0 && (isBar(m_tokens[first].character) || m_tokens[first].binding == Binding::Open))
                ++first;
            out.bracket = token.character;
        }
        const bool isQuote = token.character == '"' || token.character == 0x201C;
        out.isInText |= isQuote && token.own.isEmpty() && !isText(m_line.at(token.start));
    }
    out.start = first < m_tokens.size() ? m_tokens[first].start : m_line.size();
    const Token &last = m_tokens.back();
    // The name counts when the last token came from a backslash and stands for a sign. Latin
    // letters are left out, as they come from function names or letter styles.
    if (m_line.at(last.start).character == QLatin1Char('\\') && !last.own.isEmpty() && (last.character > 127 || !QChar::isLetter(last.character)))
        out.name = last.character;
    out.last = last.character ? last.binding : Binding::Operand;
    for (size_t i = first; i < m_tokens.size(); ++i) {
        m_at = i;
        // Closed brackets are passed over whole, because what is inside them is finished.
        if (m_tokens[i].partner > int(i)) {
            i = size_t(m_tokens[i].partner);
            continue;
        }
        const Operand one = isLargeOperator(next()) ? nary() : function();
        // Waiting matters only when the function has used all tokens up to the end. The first
        // found from the left is the outermost, so the search stops there.
        if (one.isWaiting && m_at >= m_tokens.size()) {
            out.waiting = m_tokens[i].start;
            break;
        }
    }
    m_at = 0;
    return out;
}

}

// The Reader keeps a reference to the line but lives just for this expression, and the result is a
// Fragment by value.
Fragment buildUp(const Fragment &line) { return Reader(line).build(); }

Fragment buildUp(const QString &line, const KPropertyBagRef &format)
{
    Fragment cells;
    bool isInText = false;
    for (const QChar c : line) {
        // Flips before the signs are joined, so the opening quote and what follows it are left
        // alone, while the closing quote is already outside.
        isInText ^= c == QLatin1Char('"');
        // Compares with the last cell, which may itself be the result of joining, so longer signs
        // can form step by step.
        const uint32_t joined = isInText || cells.isEmpty() ? 0 : joinedSign(cells.last().character.unicode(), c.unicode());
        if (joined)
            cells.last().character = QChar(ushort(joined));
        else
            cells.append({ c, format, false });
    }
    return buildUp(cells);
}

Fragment withSigns(const Fragment &line) { return Reader(line).withSigns(); }
Unfinished unfinished(const Fragment &line) { return Reader(line).unfinished(); }

}
