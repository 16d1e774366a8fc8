/*
 * A pull parser that works on one UTF-8 copy of the document and hands out views into it instead
 * of copies. next() gives one token at a time and keeps the stacks of open elements, of namespace
 * bindings and of ignorable namespaces in step with it. Children walks the children of an element
 * on top of that and hides mc:AlternateContent from its callers. fragment() and
 * withoutAlternatives() cut an element out so that it can stand elsewhere. After an error the
 * reader stands at the end and gives no more tokens.
 */
#include "core/markup/xml_reader.h"

#include "core/base/budget.h"

#include <array>
#include <charconv>
#include <cmath>
#include <cstring>

#include <QTextCodec>
#include <QXmlStreamReader>

namespace xml {

namespace {

// Children passes over what lies deeper, which also bounds code that calls itself for each level,
// such as appendPlain.
constexpr int MaxDepth = 300;
/// Each name is looked up among those in force; a file with more of them was made to keep us busy.
constexpr size_t MostNamespaces = 1000;

// Elements and attributes are told apart by the short Ns. What isn't listed becomes Ns::Other, so
// two unknown namespaces differ only by the uri in their bindings.
constexpr struct {
    std::string_view uri;
    Ns ns;
} kNamespaces[] = {
    { "http://schemas.openxmlformats.org/drawingml/2006/main", Ns::Drawing },
    { "http://schemas.openxmlformats.org/presentationml/2006/main", Ns::Presentation },
    { "http://schemas.openxmlformats.org/officeDocument/2006/relationships", Ns::Relation },
    { "http://schemas.openxmlformats.org/markup-compatibility/2006", Ns::Compatibility },
    { "http://schemas.openxmlformats.org/drawingml/2006/chart", Ns::Chart },
    { "http://schemas.openxmlformats.org/drawingml/2006/diagram", Ns::Diagram },
    { "http://schemas.microsoft.com/office/drawing/2008/diagram", Ns::DiagramDrawing },
    { "http://schemas.openxmlformats.org/officeDocument/2006/math", Ns::Maths },
    { "http://schemas.openxmlformats.org/package/2006/relationships", Ns::PackageRelation },
    { "http://schemas.openxmlformats.org/package/2006/content-types", Ns::ContentTypes },
    { "http://schemas.microsoft.com/office/drawing/2010/main", Ns::Drawing2010 },
    { "http://schemas.microsoft.com/office/powerpoint/2010/main", Ns::Presentation2010 },
    { "http://schemas.microsoft.com/office/powerpoint/2012/main", Ns::Presentation2012 },
    { "urn:schemas-microsoft-com:vml", Ns::Vml },
    { "http://www.w3.org/XML/1998/namespace", Ns::Xml },
};

Ns namespaceOf(std::string_view uri)
{
    for (const auto &known : kNamespaces) {
        if (known.uri == uri)
            return known.ns;
    }
    return Ns::Other;
}

// Bytes from 128 up count as parts of names, which lets letters of any script through in UTF-8.
// The colon counts, too: readName splits there. Index it with uint8_t, as char may be negative.
constexpr auto kNameCharacter = [] {
    std::array<bool, 256> name {};
    for (int c = 0; c < 256; ++c)
        name[size_t(c)] = c > ' ' && c != '/' && c != '>' && c != '=' && c != '<' && c != '"' && c != '\'';
    return name;
}();

inline bool isBlank(char c) { return c == ' ' || c == '\n' || c == '\t' || c == '\r'; }

inline const char *findByte(const char *from, const char *end, char wanted)
{
    return static_cast<const char *>(std::memchr(from, wanted, size_t(end - from)));
}

// Points behind what was found, not at it; null when it isn't there.
const char *findText(const char *from, const char *end, std::string_view wanted)
{
    const auto at = std::string_view(from, size_t(end - from)).find(wanted);
    return at == std::string_view::npos ? nullptr : from + at + wanted.size();
}

/// All parsing happens in UTF-8.
QByteArray toUtf8(const QByteArray &document)
{
    // memcmp and a given length, because some of these patterns hold a null byte.
    const auto starts = [&](const char *bytes, int n) {
        return document.size() >= n && std::memcmp(document.constData(), bytes, size_t(n)) == 0;
    };
    if (starts("\xFF\xFE", 2) || starts("\xFE\xFF", 2))
        return QTextCodec::codecForName("UTF-16")->toUnicode(document).toUtf8();
    // Without a byte order mark, the null beside the first bracket tells the order of the bytes.
    if (starts("<\0", 2))
        return QTextCodec::codecForName("UTF-16LE")->toUnicode(document).toUtf8();
    if (starts("\0<", 2))
        return QTextCodec::codecForName("UTF-16BE")->toUnicode(document).toUtf8();
    if (!starts("<?xml", 5))
        return document;
    const QByteArray declaration = document.left(document.indexOf("?>"));
    int at = declaration.indexOf("encoding");
    if (at < 0)
        return document;
    while (at < declaration.size() && declaration[at] != '"' && declaration[at] != '\'')
        ++at;
    // The closing quote has to be of the same kind as the one at `at`. With encoding="ISO-8859-1"
    // the name becomes iso-8859-1.
    const QByteArray name =
        declaration.mid(at + 1, declaration.indexOf(declaration.mid(at, 1), at + 1) - at - 1).toLower();
    // Returning the document itself shares its bytes, by which plainDocument sees that nothing was
    // converted.
    if (name == "utf-8" || name == "utf8" || name == "us-ascii")
        return document;
    const QTextCodec *codec = QTextCodec::codecForName(name);
    return codec ? codec->toUnicode(document).toUtf8() : document;
}

// name is what stands between the ampersand and the semicolon, whole includes both. What isn't
// understood is added as it was written.
void appendEntity(QString &out, std::string_view name, std::string_view whole)
{
    static constexpr struct {
        std::string_view name;
        char c;
    } known[] = { { "amp", '&' }, { "lt", '<' }, { "gt", '>' }, { "quot", '"' }, { "apos", '\'' } };
    for (const auto &entity : known) {
        if (entity.name == name) {
            out += QLatin1Char(entity.c);
            return;
        }
    }
    // The name #x41 is read from behind the x as hexadecimal and gives 65, the letter A; so does
    // #65 in decimal.
    if (name.size() > 1 && name[0] == '#') {
        const bool hex = name[1] == 'x';
        uint32_t code = 0;
        const char *from = name.data() + (hex ? 2 : 1), *end = name.data() + name.size();
        const auto [last, error] = std::from_chars(from, end, code, hex ? 16 : 10);
        // The digits must fill the whole name, and the number must be neither zero nor beyond the
        // last code point of Unicode, 0x10FFFF.
        if (error == std::errc() && last == end && code && code < 0x110000) {
            const char32_t character = code;
            out += QString::fromUcs4(&character, 1);
            return;
        }
    }
    // Entities of a document type are never expanded.
    out += QString::fromUtf8(whole.data(), int(whole.size()));
}

QString decode(std::string_view value)
{
    const char *at = value.data(), *const end = at + value.size();
    // An empty view may have no pointer at all, and memchr must not get one.
    const char *entity = value.empty() ? nullptr : findByte(at, end, '&');
    if (!entity)
        return QString::fromUtf8(at, int(value.size()));
    QString text;
    text.reserve(int(value.size()));
    for (; entity; entity = findByte(at, end, '&')) {
        text += QString::fromUtf8(at, int(entity - at));
        const char *close = entity + 1;
        // A semicolon counts only up to 12 bytes behind the ampersand. Else, as in "R&D", the
        // ampersand is plain text and reading goes on right behind it.
        while (close < end && close - entity < 12 && *close != ';')
            ++close;
        if (close == end || *close != ';') {
            text += QLatin1Char('&');
            at = entity + 1;
            continue;
        }
        at = close + 1;
        appendEntity(text, { entity + 1, size_t(close - entity - 1) }, { entity, size_t(at - entity) });
    }
    return text += QString::fromUtf8(at, int(end - at));
}

/// Line ends of all kinds count as one line feed, unless they are written as references.
QString textOf(std::string_view piece, bool literal)
{
    if (piece.find('\r') == std::string_view::npos)
        return literal ? QString::fromUtf8(piece.data(), int(piece.size())) : decode(piece);
    // Pairs go first, or each would become two line feeds. The second call finds no carriage
    // return and decodes only then, so one that was written as a reference survives.
    const QByteArray lines
        = QByteArray(piece.data(), int(piece.size())).replace("\r\n", "\n").replace('\r', '\n');
    return textOf({ lines.constData(), size_t(lines.size()) }, literal);
}

}

// For parsers that know less: comments and processing instructions go, CDATA becomes escaped text.
// A document that has none of them behind its declaration comes back as it is.
QByteArray plainDocument(const QByteArray &document)
{
    const QByteArray text = toUtf8(document);
    const char *at = text.constData(), *done = at, *const end = at + text.size();
    // Of a declaration, nothing holds any more once the letters are others.
    const bool isSame = text.constData() == document.constData();
    // A declaration that still holds is skipped by the search and stays in the result. After a
    // conversion the search starts at the very beginning, so the declaration is dropped like any
    // other processing instruction.
    const char *const content = isSame && text.startsWith("<?xml") ? findText(at, end, "?>") : at;
    if (isSame && (!content || (!findText(content, end, "<!") && !findText(content, end, "<?"))))
        return document;
    QByteArray plain;
    bool isInside = false; // what a document type declares may be needed
    while (at && (at = findByte(at, end, '<')) && at + 1 < end) {
        const std::string_view rest(at, size_t(end - at));
        const bool isText = rest.substr(0, 9) == "<![CDATA[", isRemark = rest.substr(0, 4) == "<!--", isOrder = at[1] == '?';
        // Tags are left alone, and so are declarations with an exclamation mark before the first
        // tag. Once a tag has been seen, such declarations are dropped.
        if (!isText && !isRemark && !isOrder && (at[1] != '!' || !isInside)) {
            isInside = isInside || at[1] != '!';
            ++at;
            continue;
        }
        const char *const after = findText(at + (isText ? 9 : isRemark ? 4 : 2), end, isText ? "]]>" : isRemark ? "-->" : isOrder ? "?>" : ">");
        plain.append(done, int(at - done));
        // 12 are the nine characters that open the section and the three that close it. The
        // ampersand has to be replaced first, or those of the other two replacements would be
        // escaped again.
        if (isText && after)
            plain += QByteArray(at + 9, int(after - at) - 12).replace('&', "&amp;").replace('<', "&lt;").replace('>', "&gt;");
        done = at = after ? after : end; // broken: read as far as it is good
    }
    return plain.append(done, int(end - done));
}

// Asks Qt's parser, which is stricter than Reader, whether the element could stand in a page that
// declares a, p and r. Each other prefix has to be declared within the element.
bool isReadable(const QByteArray &element)
{
    QXmlStreamReader xml(element);
    xml.addExtraNamespaceDeclarations({ { QStringLiteral("a"), QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/main") },
        { QStringLiteral("p"), QStringLiteral("http://schemas.openxmlformats.org/presentationml/2006/main") },
        { QStringLiteral("r"), QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships") } });
    while (!xml.atEnd())
        xml.readNext();
    return !xml.hasError();
}

// Only blanks part words, and several in a row give no empty ones. After the last word, from lies
// behind the end and the loop stops.
template <class Take> static void forEachWord(std::string_view text, Take take)
{
    for (size_t from = 0; from < text.size();) {
        const size_t to = std::min(text.find(' ', from), text.size());
        if (to > from)
            take(text.substr(from, to - from));
        from = to + 1;
    }
}

Reader::Reader(const QByteArray &document)
    : m_document(toUtf8(document))
    , m_begin(m_document.constData())
    , m_at(m_begin)
    , m_end(m_begin + m_document.size())
{
    // At depth 0 it outlives all elements, so m_bindings is never empty and back() may be used
    // without a check.
    m_bindings.push_back({ "xml", "http://www.w3.org/XML/1998/namespace", Ns::Xml, 0 });
    if (m_document.startsWith("\xEF\xBB\xBF"))
        m_at += 3;
}

// Both a finished and a broken document give Token::None; m_failed tells them apart. The open
// elements stay on the stack, so loops that wait for a smaller depth must look for None as well.
Reader::Token Reader::fail()
{
    m_failed = true;
    m_at = m_end;
    m_pendingEnd = false;
    return Token::None;
}

// The element goes first. What was declared deeper than those still open belonged to it and ends
// with it.
void Reader::leave()
{
    m_open.pop_back();
    while (m_bindings.back().depth > int(m_open.size()))
        m_bindings.pop_back();
    while (!m_passing.empty() && m_passing.back().depth > int(m_open.size()))
        m_passing.pop_back();
}

Reader::Token Reader::next()
{
    // An element that closes itself gives a start and, with the next call, an end. Until then it
    // stays open, so that its depth and namespaces hold for whoever looks at it.
    if (m_pendingEnd) {
        m_pendingEnd = false;
        leave();
        return Token::End;
    }
    while (m_at < m_end) {
        if (*m_at != '<') {
            const char *close = findByte(m_at, m_end, '<');
            if (!close)
                close = m_end;
            m_text = { m_at, size_t(close - m_at) };
            m_textIsLiteral = false;
            m_at = close;
            return Token::Text;
        }
        if (m_at + 1 == m_end)
            break;
        const char second = m_at[1];
        if (second == '/')
            return readEnd();
        if (second != '!' && second != '?')
            return readStart();

        const std::string_view rest(m_at, size_t(m_end - m_at));
        const char *after;
        if (second == '?') {
            after = findText(m_at + 2, m_end, "?>");
        } else if (rest.substr(0, 4) == "<!--") {
            after = findText(m_at + 4, m_end, "-->");
        } else if (rest.substr(0, 9) == "<![CDATA[") {
            after = findText(m_at + 9, m_end, "]]>");
            if (after) {
                m_text = { m_at + 9, size_t(after - m_at) - 12 };
                m_textIsLiteral = true;
                m_at = after;
                return Token::Text;
            }
        } else { // a document type: passed over, never obeyed
            after = findByte(m_at, m_end, '>');
            // With an opening bracket before the first ">", the type has declarations of its own,
            // which hold that character, too. Then only "]>" ends it.
            const char *subset = findByte(m_at, m_end, '[');
            if (after && subset && subset < after)
                after = findText(subset, m_end, "]>");
            else if (after)
                ++after;
        }
        if (!after)
            return fail();
        m_at = after;
    }
    // Input may end only where no element is open.
    return m_open.empty() ? Token::None : fail();
}

Reader::Token Reader::readStart()
{
    const char *at = m_at + 1;
    m_elementBegin = m_at;
    const char *const nameBegin = at;
    // Splits at the colon and computes the code of the local part on the way: p:sp gives the
    // prefix p and the code of "sp". The steps must match nameCode, as the result is compared with
    // constants such as "val"_x.
    const auto readName = [&at, end = m_end](std::string_view &prefix, std::string_view &local) {
        const char *begin = at;
        uint64_t code = nameCode({});
        prefix = {};
        for (; at < end && kNameCharacter[uint8_t(*at)]; ++at) {
            if (*at == ':') {
                prefix = { begin, size_t(at - begin) };
                begin = at + 1;
                code = nameCode({});
            } else {
                code = (code ^ uint8_t(*at)) * 1099511628211u;
            }
        }
        local = { begin, size_t(at - begin) };
        return code;
    };

    m_name = readName(m_prefix, m_localName);
    if (m_localName.empty())
        return fail();
    // With its prefix, as readEnd compares the whole name. It is pushed before the attributes are
    // read, so that the namespaces declared among them get the depth of this element.
    m_open.emplace_back(nameBegin, size_t(at - nameBegin));
    m_attributes.clear();
    for (;;) {
        while (at < m_end && isBlank(*at))
            ++at;
        if (at == m_end)
            return fail();
        if (*at == '>') {
            ++at;
            break;
        }
        if (*at == '/') {
            if (at + 1 == m_end || at[1] != '>')
                return fail();
            at += 2;
            m_pendingEnd = true;
            break;
        }
        Attribute attribute;
        std::string_view local;
        attribute.name = readName(attribute.prefix, local);
        while (at < m_end && (isBlank(*at) || *at == '='))
            ++at;
        if (local.empty() || at == m_end || (*at != '"' && *at != '\''))
            return fail();
        const char *close = findByte(at + 1, m_end, *at);
        if (!close)
            return fail();
        attribute.value = { at + 1, size_t(close - at - 1) };
        at = close + 1;
        // Declarations become bindings and never show up among the attributes.
        if (attribute.prefix == "xmlns")
            m_bindings.push_back({ local, attribute.value, namespaceOf(attribute.value), int(m_open.size()) });
        else if (attribute.prefix.empty() && local == "xmlns")
            m_bindings.push_back({ {}, attribute.value, namespaceOf(attribute.value), int(m_open.size()) });
        else
            m_attributes.push_back(attribute);
    }
    if (m_bindings.size() > MostNamespaces)
        return fail();
    // Only now, as an element may declare its own prefix in any of its attributes.
    m_ns = nsOf(m_prefix);
    m_at = at;
    // Ignorable names namespaces that may be left out from here on down. Requires on a choice
    // takes that back for what lies within the choice, so it matters only where something was
    // ignorable before. Entries go by uri, because a prefix can mean something else further down.
    for (const Attribute &attribute : m_attributes) {
        const bool isAllowed = attribute.name == "Ignorable"_x && nsOf(attribute.prefix) == Ns::Compatibility;
        if (!isAllowed && (m_passing.empty() || attribute.name != "Requires"_x || m_ns != Ns::Compatibility))
            continue;
        forEachWord(attribute.value, [this, isAllowed](std::string_view prefix) {
            if (const Binding *named = binding(prefix))
                m_passing.push_back({ named->uri, isAllowed, int(m_open.size()) });
        });
    }
    return Token::Start;
}

Reader::Token Reader::readEnd()
{
    const char *close = findByte(m_at, m_end, '>');
    if (!close || m_open.empty())
        return fail();
    // Blanks may stand before the closing bracket; the slash stops the loop at the latest.
    const char *nameEnd = close;
    while (isBlank(nameEnd[-1]))
        --nameEnd;
    if (m_open.back() != std::string_view(m_at + 2, size_t(nameEnd - m_at) - 2))
        return fail();
    m_at = close + 1;
    leave();
    return Token::End;
}

// From the innermost outwards, so that a prefix declared again hides the outer one. The pointer
// holds only until the next tag changes the stack.
const Reader::Binding *Reader::binding(std::string_view prefix) const
{
    for (auto at = m_bindings.rbegin(); at != m_bindings.rend(); ++at) {
        if (at->prefix == prefix)
            return &*at;
    }
    return nullptr;
}

// A name without a prefix and without a default namespace is in none; an undeclared prefix counts
// as unknown.
Ns Reader::nsOf(std::string_view prefix) const
{
    const Binding *found = binding(prefix);
    return found ? found->ns : prefix.empty() ? Ns::None : Ns::Other;
}

bool Reader::readRoot()
{
    Token token;
    // Blanks, null bytes and stray byte order marks before the root are passed over; other text
    // makes it fail. The length is given because a null byte lies within the set.
    do
        token = next();
    while (token == Token::Text && m_text.find_first_not_of({ " \t\r\n\0\xEF\xBB\xBF", 8 }) == std::string_view::npos);
    return token == Token::Start;
}

// Attributes with a prefix don't count: r:id must not be taken for id.
const Reader::Attribute *Reader::find(uint64_t attribute) const
{
    for (const Attribute &a : m_attributes) {
        if (a.name == attribute && a.prefix.empty())
            return &a;
    }
    return nullptr;
}

// As it stands in the file, with references not decoded. A missing attribute and an empty one look
// alike here.
std::string_view Reader::raw(uint64_t attribute) const
{
    const Attribute *a = find(attribute);
    return a ? a->value : std::string_view();
}

QString Reader::string(uint64_t attribute, const QString &missing) const
{
    // Lists, tips and titles lay out all of a name. What programs keep for themselves stands in values.
    constexpr size_t LongestName = 32767;
    const Attribute *a = find(attribute);
    const bool isValue = attribute == "val"_x || attribute == "value"_x;
    return !a ? missing : decode(isValue ? a->value : a->value.substr(0, LongestName));
}

// Compares namespaces and not prefixes, so it works whatever prefix the file has chosen.
QString Reader::string(Ns ns, uint64_t attribute) const
{
    for (const Attribute &a : m_attributes) {
        if (a.name == attribute && !a.prefix.empty() && nsOf(a.prefix) == ns)
            return decode(a.value);
    }
    return {};
}

// from_chars takes no plus sign, so that is stepped over. What follows the digits is ignored:
// "12pt" gives 12. Empty, wordy or overflowing values give missing.
int64_t Reader::integer(uint64_t attribute, int64_t missing) const
{
    const std::string_view value = raw(attribute);
    int64_t result = 0;
    const bool sign = !value.empty() && value[0] == '+';
    return std::from_chars(value.data() + sign, value.data() + value.size(), result).ec == std::errc() ? result
                                                                                                       : missing;
}

// Like integer(), but from_chars also reads "inf" and "nan", which must not get into any
// calculation.
double Reader::number(uint64_t attribute, double missing) const
{
    const std::string_view value = raw(attribute);
    double result = 0;
    const bool sign = !value.empty() && value[0] == '+';
    const auto error = std::from_chars(value.data() + sign, value.data() + value.size(), result).ec;
    return error == std::errc() && std::isfinite(result) ? result : missing;
}

// An empty value counts as missing; any word but these four is false.
bool Reader::boolean(uint64_t attribute, bool missing) const
{
    const std::string_view value = raw(attribute);
    return value.empty() ? missing : value == "1" || value == "true" || value == "on" || value == "t";
}

// Lets callers compare the value with constants like a name; 0 when there is no such attribute.
uint64_t Reader::code(uint64_t attribute) const
{
    const Attribute *a = find(attribute);
    return a ? nameCode(a->value) : 0;
}

// Only the element's own words, not those of its children. The reader stands behind the end tag
// afterwards. When the budget is used up, the result is empty, though all has been read.
QString Reader::text()
{
    QString text;
    const int depth = this->depth();
    for (;;) {
        const Token token = next();
        if (token == Token::None || (token == Token::End && this->depth() < depth))
            break;
        if (token != Token::Text || this->depth() != depth)
            continue;
        const QString piece = textOf(m_text, m_textIsLiteral);
        text = text.isEmpty() ? piece : text + piece;
    }
    return Budget::take(text.size()) ? text : QString();
}

// Ends behind the end tag of the current element, where the depth is one less. In a broken file
// the depth never drops, and None ends the loop.
void Reader::skip()
{
    const int depth = this->depth();
    while (this->depth() >= depth && next() != Token::None) { }
}

// The markup from the start tag to behind the end tag, while the reader stays where it is. Call it
// right after the start tag was read. Empty when the element is broken.
std::string_view Reader::whole() const
{
    if (m_pendingEnd || m_failed)
        return { m_elementBegin, size_t(m_at - m_elementBegin) };
    const std::string_view name = m_open.back(), rest(m_at, size_t(m_end - m_at));
    const auto isNamed = [&](size_t at) {
        const size_t behind = at + name.size();
        return behind < rest.size() && rest.substr(at, name.size()) == name && !kNameCharacter[uint8_t(rest[behind])];
    };
    // Nearly all end with the first end tag of their name.
    for (size_t at = rest.find('<'); at != std::string_view::npos && at + 1 < rest.size(); at = rest.find('<', at + 1)) {
        // Comments, CDATA and an inner element of the same name could hold an end tag that isn't
        // ours. Then the search gives up and a copy of the reader does the counting.
        const char second = rest[at + 1];
        if (second == '!' || second == '?' || isNamed(at + 1))
            break;
        if (second == '/' && isNamed(at + 2))
            return { m_elementBegin, size_t(m_at - m_elementBegin) + rest.find('>', at) + 1 };
    }
    // The copy shares the bytes of the document, so its position can be measured against ours.
    Reader ahead(*this);
    ahead.skip();
    return ahead.m_failed ? std::string_view() : std::string_view(m_elementBegin, size_t(ahead.m_at - m_elementBegin));
}

// The innermost word on a namespace decides: a choice that requires it overrules the page that
// lets programs ignore it.
bool Reader::mayPass(std::string_view prefix) const
{
    const Binding *named = binding(prefix);
    const auto last = std::find_if(m_passing.rbegin(), m_passing.rend(), [named](const Passing &each) { return named && each.uri == named->uri; });
    return last != m_passing.rend() && last->isAllowed;
}

// The element with the branch that Children takes in place of each set of alternatives, and
// without what may be ignored. The 0 lets it take along namespaces of all elements around it.
// Empty when the markup is broken.
QByteArray Reader::withoutAlternatives()
{
    QByteArray plain;
    appendPlain(plain, 0);
    return m_failed ? QByteArray() : plain;
}

// Appends the current element and reads to its end. around is the depth of the element written
// last around this one, 0 for none.
void Reader::appendPlain(QByteArray &out, int around)
{
    const int depth = this->depth();
    const std::string_view whole = this->whole(), name = m_open.back();
    if (whole.empty()) {
        fail();
        return;
    }
    const char *done = name.data() + name.size();
    out.append(m_elementBegin, int(done - m_elementBegin));
    for (const Binding &each : m_bindings) {
        // Alternatives and their branches vanish, and what they declared has to move here. With
        // the parent at depth 2, the alternatives at 3 and the choice at 4, an element at 5 takes
        // over the namespaces of 3 and 4, unless a nearer declaration hides them or it doesn't use
        // them.
        const bool isOfAlternatives = each.depth > around && each.depth < depth;
        if (!isOfAlternatives || binding(each.prefix) != &each || whole.find(std::string(each.prefix) + (each.prefix.empty() ? "" : ":")) == std::string_view::npos)
            continue;
        out += each.prefix.empty() ? " xmlns" : " xmlns:";
        out.append(each.prefix.data(), int(each.prefix.size())).append("=\"").append(each.uri.data(), int(each.uri.size())).append('"');
    }
    // With nothing in it that could be left out, the element is copied in one piece.
    const bool isPlain = m_passing.empty() && whole.find("AlternateContent") == std::string_view::npos && whole.find("Ignorable") == std::string_view::npos;
    for (const Attribute &each : m_attributes) {
        if (isPlain || each.prefix.empty() || (!mayPass(each.prefix) && nsOf(each.prefix) != Ns::Compatibility))
            continue;
        // Copies up to the attribute and goes on behind its closing quote, which leaves out the
        // attribute alone. Declarations of namespaces aren't in the list and so stay.
        out.append(done, int(each.prefix.data() - done));
        done = each.value.data() + each.value.size() + 1;
    }
    if (isPlain || m_pendingEnd) {
        out.append(done, int(whole.data() + whole.size() - done));
        skipWhole(whole);
        return;
    }
    out.append(done, int(m_at - done));
    bool hasElements = false;
    // Children steps into the branch taken, so only elements that count arrive here. Those passed
    // over need no skip(), as next() leaves out what is deeper.
    for (Children child(*this); child.next();) {
        if (mayPass(m_prefix))
            continue;
        hasElements = true;
        appendPlain(out, depth);
    }
    // Words are kept only where no element stays. The loop has read past them, so a copy of the
    // reader goes back to the element. They come decoded and have to be escaped again.
    if (!hasElements) {
        Reader words = before(whole.data(), depth);
        words.next();
        out += words.text().toHtmlEscaped().toUtf8();
    }
    out.append("</").append(name.data(), int(name.size())).append('>');
}

// Jumps over an element whose extent whole() has found. No end token will come for it, so it is
// closed here.
void Reader::skipWhole(std::string_view whole)
{
    m_pendingEnd = false;
    m_at = whole.data() + whole.size();
    leave();
}

// Starts with the element's own attributes, as its start tag has been read already, and ends
// behind it. The ids are views into the document and may repeat.
std::vector<std::string_view> Reader::relationIds()
{
    std::vector<std::string_view> ids;
    const int depth = this->depth();
    for (Token token = Token::Start; token != Token::None && this->depth() >= depth; token = next()) {
        if (token != Token::Start)
            continue;
        for (const Attribute &attribute : m_attributes) {
            if (!attribute.prefix.empty() && nsOf(attribute.prefix) == Ns::Relation)
                ids.push_back(attribute.value);
        }
    }
    return ids;
}

std::vector<std::string_view> Reader::valuesOf(uint64_t element, uint64_t attribute)
{
    std::vector<std::string_view> values;
    const int depth = this->depth();
    for (Token token = Token::Start; token != Token::None && this->depth() >= depth; token = next()) {
        if (token == Token::Start && m_name == element && has(attribute))
            values.push_back(raw(attribute));
    }
    return values;
}

constexpr std::string_view kMarks = "compatibility", kIgnorable = "ignorable"; // prefixes of fragments

// The element as text that can stand in another page: with the namespaces it uses from around it,
// and with a note on which of them may be ignored. Reads to the end of the element. Empty when it
// is broken or declares namespaces in a way that others refuse.
QByteArray Reader::fragment()
{
    const char *begin = m_elementBegin;
    const size_t nameEnd = size_t(m_open.back().data() + m_open.back().size() - begin);
    const int depth = this->depth();
    std::vector<const Binding *> needed;
    std::vector<std::string_view> undeclared; // no other program would read the page to which the fragment goes
    // A copy, because m_bindings changes while the element is read, and needed points into this
    // one. It must not grow or shrink after the loop below.
    std::vector<Binding> outer(m_bindings.begin(), m_bindings.end());
    while (!outer.empty() && outer.back().depth >= depth)
        outer.pop_back();
    // Namespaces: what the page around allows to leave out, others would have to know elsewhere.
    const std::vector<Passing> passing = m_passing;
    std::vector<std::string_view> ignored;
    const auto isIgnorable = [&passing, depth](std::string_view uri) {
        const auto last = std::find_if(passing.rbegin(), passing.rend(), [uri](const Passing &each) { return each.uri == uri; });
        return last != passing.rend() && last->isAllowed && last->depth < depth; // or the element says it itself
    };
    // True when the element has marks from an earlier fragment(), or says itself what may be
    // ignored. A second Ignorable in the same tag would be a double attribute, which makes the
    // file unreadable.
    const bool isMarked = std::any_of(m_bindings.begin(), m_bindings.end(), [depth](const Binding &each) {
        return each.depth == depth && (each.prefix == kMarks || each.prefix.substr(0, kIgnorable.size()) == kIgnorable);
    }) || (!m_passing.empty() && m_passing.back().isAllowed && m_passing.back().depth == depth);

    // Called for each prefix that is used. It notes what may be ignored, what is declared nowhere
    // and what is declared around the element. Declarations from within need nothing, as they
    // travel with the text.
    const auto need = [&](std::string_view prefix) {
        if (prefix == "xml")
            return;
        const Binding *used = binding(prefix);
        if (used && isIgnorable(used->uri) && std::find(ignored.begin(), ignored.end(), used->uri) == ignored.end())
            ignored.push_back(used->uri);
        const bool isOfPages = prefix.empty() || prefix == "a" || prefix == "p" || prefix == "r"; // they always declare these
        if (!used && !isOfPages && std::find(undeclared.begin(), undeclared.end(), prefix) == undeclared.end())
            undeclared.push_back(prefix);
        if (!used || used->depth >= depth)
            return;
        for (const Binding *known : needed) {
            if (known->prefix == prefix)
                return;
        }
        for (auto at = outer.rbegin(); at != outer.rend(); ++at) {
            if (at->prefix == prefix) {
                needed.push_back(&*at);
                return;
            }
        }
    };
    // No prefix but xml may stand for the namespace of xml here, xmlns can't be declared, and only
    // the default namespace may be empty.
    const auto isAllowed = [](const Binding &binding) {
        return binding.prefix == "xml" ? binding.uri == "http://www.w3.org/XML/1998/namespace" : binding.prefix != "xmlns" && (binding.prefix.empty() || !binding.uri.empty());
    };
    bool isGood = true;
    for (Token token = Token::Start; token != Token::None;) {
        if (token == Token::Start) {
            // The declarations of the current element lie on top of the stack.
            for (auto at = m_bindings.rbegin(); at != m_bindings.rend() && at->depth == this->depth(); ++at)
                isGood = isGood && isAllowed(*at);
            need(m_prefix);
            for (const Attribute &attribute : m_attributes) {
                if (!attribute.prefix.empty())
                    need(attribute.prefix);
            }
            // Values may name prefixes, too: the namespaces that a choice requires.
            if (m_ns == Ns::Compatibility) {
                for (const Attribute &attribute : m_attributes)
                    forEachWord(attribute.value, need);
            }
        }
        token = next();
        if (token == Token::End && this->depth() < depth)
            break;
    }
    if (m_failed || !isGood || !std::all_of(needed.begin(), needed.end(), [&](const Binding *binding) { return isAllowed(*binding); }))
        return {};
    if (isMarked && !ignored.empty()) { // nobody can say it twice
        // This reader stands behind the element by now, so a copy starts over. Leaving out what
        // may be ignored makes the note unnecessary.
        Reader again = before(begin, depth);
        again.next();
        return again.withoutAlternatives();
    }

    // The declarations go right behind the name, before the element's own attributes: x:y from a
    // page that binds x to urn:x gets xmlns:x="urn:x" there.
    QByteArray result(begin, int(nameEnd));
    for (const Binding *binding : needed) {
        result += binding->prefix.empty() ? " xmlns=\"" : " xmlns:";
        if (!binding->prefix.empty())
            result.append(binding->prefix.data(), int(binding->prefix.size())).append("=\"");
        result.append(binding->uri.data(), int(binding->uri.size())).append('"');
    }
    for (const std::string_view prefix : undeclared)
        result.append(" xmlns:").append(prefix.data(), int(prefix.size())).append("=\"urn:undeclared\"");
    if (!ignored.empty()) {
        QByteArray prefixes;
        for (const std::string_view uri : ignored) {
            // The blanks count the prefixes so far, which gives ignorable0, ignorable1 and so on.
            const QByteArray prefix = QByteArray(kIgnorable.data(), int(kIgnorable.size())) + QByteArray::number(prefixes.count(' '));
            result.append(" xmlns:" + prefix + "=\"").append(uri.data(), int(uri.size())).append('"');
            prefixes += prefix + ' ';
        }
        const QByteArray marks(kMarks.data(), int(kMarks.size()));
        result += " xmlns:" + marks + "=\"http://schemas.openxmlformats.org/markup-compatibility/2006\" " + marks + ":Ignorable=\"" + prefixes.trimmed() + '"';
    }
    return result.append(begin + nameEnd, int(m_at - begin - ptrdiff_t(nameEnd)));
}

// A copy that stands right before an element, whose start tag its next() will read. depth is that
// of the element itself, so one less stays open. The elements around it must still be open in this
// reader, as their names and namespaces are taken from its stacks.
Reader Reader::before(const char *element, int depth) const
{
    Reader copy(*this);
    copy.m_at = element;
    copy.m_pendingEnd = false;
    copy.m_open.resize(size_t(depth) - 1);
    while (copy.m_bindings.back().depth >= depth)
        copy.m_bindings.pop_back();
    while (!copy.m_passing.empty() && copy.m_passing.back().depth >= depth)
        copy.m_passing.pop_back();
    return copy;
}

// A fallback always fits. A choice fits only when each namespace it requires is one of these
// three: "p14 v" fails because of v, if that stands for VML.
bool Children::isUnderstood() const
{
    if (m_reader.name() == "Fallback"_x)
        return true;
    if (m_reader.name() != "Choice"_x)
        return false;
    const std::string_view needs = m_reader.raw("Requires"_x);
    for (size_t from = 0; from < needs.size();) {
        const size_t to = std::min(needs.find(' ', from), needs.size());
        const Ns ns = m_reader.nsOf(needs.substr(from, to - from));
        if (to > from && ns != Ns::Presentation2010 && ns != Ns::Presentation2012 && ns != Ns::Drawing2010)
            return false;
        from = to + 1;
    }
    return true;
}

// Moves to the start tag of the next child and is false behind the end of the parent. Callers
// needn't read a child to its end, as deeper elements are passed over. m_alternates holds the sets
// of alternatives that are open between the parent and the child.
bool Children::next()
{
    for (;;) {
        const Reader::Token token = m_reader.next();
        const int depth = m_reader.depth();
        if (token == Reader::Token::None || (token == Reader::Token::End && depth < m_depth))
            return false;
        Alternate *alternate = m_alternates.empty() ? nullptr : &m_alternates.back();
        // An end token comes when the depth has already dropped. Below the depth of the
        // alternatives, these are over; below that of the branch, only the branch is, and taken
        // keeps the others from being read.
        if (token == Reader::Token::End && alternate) {
            if (depth < alternate->depth)
                m_alternates.pop_back();
            else if (depth < alternate->branch)
                alternate->branch = 0;
        }
        if (token != Reader::Token::Start)
            continue;
        if (alternate && !alternate->branch) {
            if (!alternate->taken && depth == alternate->depth + 1 && isUnderstood()) {
                alternate->branch = depth;
                alternate->taken = true;
            }
            continue;
        }
        // Within alternatives, children lie one below the branch: with the parent at 2, the
        // alternatives at 3 and the choice at 4, they are found at 5.
        if (depth != (alternate ? alternate->branch : m_depth) + 1 || depth > MaxDepth)
            continue;
        // Each child costs one of the budget. Without any left, the rest of them are passed over,
        // but still read, so that the reader ends up behind the parent.
        if (!Budget::take(1)) {
            Budget::rest(); // there may be millions of them
            continue;
        }
        if (m_reader.ns() != Ns::Compatibility || m_reader.name() != "AlternateContent"_x)
            return true;
        m_alternates.push_back({ m_reader.m_elementBegin, depth });
    }
}

// The outermost set of alternatives around the current child, with all its forms. A copy of the
// reader goes back for it, so the walk isn't disturbed. Empty for a child that stands in none.
QByteArray Children::alternate() const
{
    if (m_alternates.empty())
        return {};
    Reader reader = m_reader.before(m_alternates.front().begin, m_alternates.front().depth);
    return reader.next() == Reader::Token::Start ? reader.fragment() : QByteArray();
}

}
