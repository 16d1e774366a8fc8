#pragma once
// A pull parser for the parts of a package: reads UTF-8 in place and names elements by numbers.
#include <cstdint>
#include <string_view>
#include <vector>

#include <QByteArray>
#include <QString>

namespace xml {

/// The number of a local name: `case "solidFill"_x:`.
constexpr uint64_t nameCode(std::string_view name)
{
    uint64_t code = 14695981039346656037u;
    for (const char c : name)
        code = (code ^ uint8_t(c)) * 1099511628211u;
    return code;
}

inline namespace literals {
constexpr uint64_t operator""_x(const char *text, size_t size) { return nameCode({ text, size }); }
}

/// The same without remarks, orders to programs and texts that look like markup. So whoever searches the text of a document finds only elements.
QByteArray plainDocument(const QByteArray &document);

/// Whether all programs can read an element, on a page that declares a:, p: and r:. This one reads more than others do, who refuse all of a page
/// for the sake of one sign. Whoever puts markup together asks before it is written.
bool isReadable(const QByteArray &element);

/// Namespaces that readers tell apart.
enum class Ns : uint8_t {
    None,
    Other,
    Drawing, ///< a:
    Presentation, ///< p:
    Relation, ///< r:
    Compatibility, ///< mc:
    Chart, ///< c:
    Diagram, ///< dgm:
    DiagramDrawing, ///< dsp:
    Maths, ///< m:
    PackageRelation,
    ContentTypes,
    Drawing2010, ///< a14:
    Presentation2010, ///< p14:
    Presentation2012, ///< p15:
    Vml,
    Xml,
};

/// A cursor over one XML document, cheap to copy. It stands on an element; attributes can be read until it moves on.
///
///     for (xml::Children child(reader); child.next();) {
///         switch (reader.name()) {
///         case "off"_x: x = reader.number("x"_x); break;
///         }
///     }
class Reader {
public:
    /// Accepts UTF-8 and UTF-16, with or without a mark, and what the declaration names.
    explicit Reader(const QByteArray &document);

    /// Stands on the document element; false when there is none.
    bool readRoot();

    uint64_t name() const { return m_name; }
    Ns ns() const { return m_ns; }
    std::string_view localName() const { return m_localName; }
    /// The address of the element's namespace.

    bool has(uint64_t attribute) const { return find(attribute) != nullptr; }
    /// The text as it stands in the file, for values without character references. Null data when absent.
    std::string_view raw(uint64_t attribute) const;
    QString string(uint64_t attribute, const QString &missing = {}) const;
    int64_t integer(uint64_t attribute, int64_t missing = 0) const;
    double number(uint64_t attribute, double missing = 0) const;
    bool boolean(uint64_t attribute, bool missing = false) const;
    /// For switches over values: nameCode of the text, 0 when absent.
    uint64_t code(uint64_t attribute) const;
    /// An attribute with a prefix of that namespace.
    QString string(Ns ns, uint64_t attribute) const;
    /// r:id, r:embed, r:link.
    QString relation(uint64_t attribute) const { return string(Ns::Relation, attribute); }

    /// Written as <a/>: there is nothing inside.
    bool isEmpty() const { return m_pendingEnd; }
    /// The element's whole text. The cursor stands at its end afterwards.
    QString text();
    /// The element as XML that can stand alone: it declares the prefixes that it uses. Stands at its end afterwards.
    QByteArray fragment();
    void skip();
    /// The element as it stands in the file. Null when it never ends.
    std::string_view whole() const;
    /// Passes over that text, which is faster than skip().
    void skipWhole(std::string_view whole);
    /// The element with what Children find, to stand alone: nothing else of its alternatives, nor what others may leave out. Those wouldn't learn of a
    /// change. Null when it is broken.
    QByteArray withoutAlternatives();
    /// The relationship ids that the element and its contents name, in order. They point into document(), so that
    /// other ids can be put in their place. Stands at its end afterwards.
    std::vector<std::string_view> relationIds();
    /// The same for what the elements of that name say in an attribute.
    std::vector<std::string_view> valuesOf(uint64_t element, uint64_t attribute);
    const QByteArray &document() const { return m_document; }

    /// True once the document turned out broken: all loops end then, and what was read so far is good.
    bool failed() const { return m_failed; }
    int depth() const { return int(m_open.size()); }

private:
    friend class Children;

    enum class Token { Start, End, Text, None };
    struct Attribute {
        uint64_t name;
        std::string_view prefix, value;
    };
    struct Binding {
        std::string_view prefix, uri;
        Ns ns;
        int depth;
    };

    /// What readers may do with the names of a namespace, whatever its prefix: pass over them, or know them, as a choice requires.
    struct Passing {
        std::string_view uri;
        bool isAllowed;
        int depth;
    };

    /// around: the depth of the element that holds this one there.
    void appendPlain(QByteArray &out, int around);
    bool mayPass(std::string_view prefix) const;
    Token next();
    Token readStart();
    Token readEnd();
    Token fail();
    void leave();
    const Attribute *find(uint64_t attribute) const;
    const Binding *binding(std::string_view prefix) const;
    Ns nsOf(std::string_view prefix) const;
    /// The same document with the cursor just before an open element.
    Reader before(const char *element, int depth) const;

    QByteArray m_document;
    const char *m_begin, *m_at, *m_end;
    std::string_view m_text; // of the last text token
    bool m_textIsLiteral = false; // needs no decoding
    std::vector<std::string_view> m_open; // qualified names of the open elements
    std::vector<Binding> m_bindings;
    std::vector<Passing> m_passing;
    std::vector<Attribute> m_attributes;
    uint64_t m_name = 0;
    Ns m_ns = Ns::None;
    std::string_view m_localName, m_prefix;
    const char *m_elementBegin = nullptr;
    bool m_pendingEnd = false; // an empty element: its end comes next
    bool m_failed = false;
};

/// The child elements of the element that the reader stands on. What the loop's body leaves unread is skipped.
/// Alternate contents are resolved: the first choice whose namespaces are all known, or the fallback.
/// Elements nested absurdly deep are left out, so that readers may recurse, and those that no Budget has room for.
class Children {
public:
    explicit Children(Reader &reader)
        : m_reader(reader)
        , m_depth(reader.depth())
    {
    }
    bool next();
    /// The alternate content that the current child was chosen from, to be written back; else null.
    QByteArray alternate() const;

private:
    struct Alternate {
        const char *begin;
        int depth;
        int branch = 0; // depth of the branch that we are in
        bool taken = false;
    };
    bool isUnderstood() const;

    Reader &m_reader;
    const int m_depth; // of the parent
    std::vector<Alternate> m_alternates;
};

}
