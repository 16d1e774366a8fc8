/*
 * Turns markup into a tree of Element values and back, giving well-known namespaces fixed prefixes
 * so that names can be compared as plain bytes. parse() refuses entities, then readInto() descends
 * recursively and has nameOf() translate the names. document() declares the well-known prefixes in
 * use on a copy of the root and lets write() put out the tree; fragment() cuts the XML declaration
 * off that. number(), integer() and boolean() build on attribute(), where null means absent and
 * empty text means present.
 */
#include "core/markup/element.h"

#include "core/markup/entities.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include <algorithm>

namespace xml {

namespace {

struct Namespace {
    const char *prefix, *uri;
};
// Read in both directions: by address when parsing, by prefix when writing. These prefixes are
// reserved, so nameOf() gives them to no other namespace.
constexpr Namespace kNamespaces[] = {
    { "a", "http://schemas.openxmlformats.org/drawingml/2006/main" },
    { "dgm", "http://schemas.openxmlformats.org/drawingml/2006/diagram" },
    { "r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships" },
    { "dsp", "http://schemas.microsoft.com/office/drawing/2008/diagram" },
    { "p", "http://schemas.openxmlformats.org/presentationml/2006/main" },
    { "m", "http://schemas.openxmlformats.org/officeDocument/2006/math" },
};

// Text and extensions nest a few levels deep; more is an attack.
constexpr int MostLevels = 60;

/// The name with its usual prefix. Names of unknown namespaces bring their declaration along.
QByteArray nameOf(const QStringRef &uri, const QStringRef &prefix, const QStringRef &local, Element &holder)
{
    if (uri.isEmpty())
        return local.toUtf8();
    // The file's own prefix doesn't matter here: x:p with x bound to the first address becomes
    // a:p.
    for (const Namespace &known : kNamespaces) {
        if (uri == QLatin1String(known.uri))
            return known.prefix + (':' + local.toUtf8());
    }
    // XML itself binds this prefix, so it needs no declaration.
    if (prefix == QLatin1String("xml"))
        return "xml:" + local.toUtf8();
    // A prefix already declared on this element for the same address is free to be used again. An
    // empty one counts as taken, since the declaration needs a name.
    const auto isTaken = [&](const QByteArray &name) {
        const QString there = holder.attribute("xmlns:" + name);
        return name.isEmpty() || (!there.isNull() && uri != there) || std::any_of(std::begin(kNamespaces), std::end(kNamespaces), [&](const Namespace &known) { return name == known.prefix; });
    };
    QByteArray own = prefix.toUtf8();
    // A foreign namespace that the file calls "a" becomes "ax", or "axx" if "ax" stands for
    // something else here. A default namespace becomes "x".
    while (isTaken(own))
        own += 'x';
    // Declared on the very element that needs it, so the element can be moved or written alone and
    // its name still resolves.
    holder.set("xmlns:" + own, uri.toString());
    return own + ':' + local.toUtf8();
}

/// Alternatives name the prefixes of what their readers must know, whether anything in them has such a name or not.
void keepNamedPrefixes(const QXmlStreamAttribute &attribute, const QXmlStreamNamespaceDeclarations &declared, Element &element)
{
    static const QStringList lists { QStringLiteral("Requires"), QStringLiteral("Ignorable"), QStringLiteral("MustUnderstand"), QStringLiteral("ProcessContent") };
    if (!lists.contains(attribute.name()))
        return;
    for (const QString &word : attribute.value().toString().split(QLatin1Char(' '), Qt::SkipEmptyParts)) {
        // A word may be a prefix or a qualified name: both "v" and "v:item" give "v".
        const QString prefix = word.section(QLatin1Char(':'), 0, 0);
        const auto isIt = [&prefix](const QXmlStreamNamespaceDeclaration &one) { return one.prefix() == prefix; };
        // Searched from the back, where the innermost declarations stand, as these override outer
        // ones of the same prefix.
        const auto found = std::find_if(declared.rbegin(), declared.rend(), isIt);
        const bool isUsual = std::any_of(std::begin(kNamespaces), std::end(kNamespaces), [&](const Namespace &known) { return prefix == QLatin1String(known.prefix); });
        if (found != declared.rend() && !isUsual)
            element.set("xmlns:" + prefix.toUtf8(), found->namespaceUri().toString());
    }
}

/// declared: above it.
void readInto(QXmlStreamReader &reader, Element &element, int level, QXmlStreamNamespaceDeclarations declared = {})
{
    // The list is passed by value, so what one element declares doesn't reach its siblings.
    if (const QXmlStreamNamespaceDeclarations own = reader.namespaceDeclarations(); !own.isEmpty())
        declared += own;
    element.name = nameOf(reader.namespaceUri(), reader.prefix(), reader.name(), element);
    for (const QXmlStreamAttribute &attribute : reader.attributes()) {
        // nameOf() may add a declaration to the element, which then stands before the attribute.
        // The reader doesn't report declarations as attributes, so without this they would be
        // lost.
        const QByteArray name = nameOf(attribute.namespaceUri(), attribute.prefix(), attribute.name(), element);
        element.attributes.emplace_back(name, attribute.value().toString());
        keepNamedPrefixes(attribute, declared, element);
    }
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
        case QXmlStreamReader::StartElement:
            if (level >= MostLevels) {
                // The error makes atEnd() true, which ends the loops of all levels above too, and
                // parse() returns an element without a name. With the root at level 0, 61 levels
                // pass.
                reader.raiseError();
                break;
            }
            element.children.emplace_back();
            // The reference into the vector holds because nothing is added to this vector until
            // the call returns.
            readInto(reader, element.children.back(), level + 1, declared);
            break;
        case QXmlStreamReader::Characters:
            // Blanks between tags are layout and are dropped, but in a:t and m:t a lone space is
            // text. The comparison works for other prefixes too, as the name is already
            // translated.
            if (!reader.isWhitespace() || element.name == "a:t" || element.name == "m:t")
                element.text += reader.text();
            break;
        case QXmlStreamReader::EndElement:
            // This is the element's own end, since the calls for its children consumed theirs.
            return;
        default:
            break;
        }
    }
}

void write(QXmlStreamWriter &writer, const Element &element)
{
    writer.writeStartElement(QString::fromUtf8(element.name));
    for (const auto &[name, value] : element.attributes)
        writer.writeAttribute(QString::fromUtf8(name), value);
    // Text goes before the children: pieces that stood between them were joined on reading, and
    // their places are not kept.
    if (!element.text.isEmpty())
        writer.writeCharacters(element.text);
    for (const Element &child : element.children)
        write(writer, child);
    writer.writeEndElement();
}

// The prefix comes with its colon; a bare "a" would also match a name such as "algn".
bool uses(const Element &element, const QByteArray &prefix)
{
    return element.name.startsWith(prefix)
        || std::any_of(element.attributes.begin(), element.attributes.end(),
            [&](const auto &attribute) { return attribute.first.startsWith(prefix); })
        || std::any_of(element.children.begin(), element.children.end(),
            [&](const Element &child) { return uses(child, prefix); });
}

}

Element Element::parse(const QByteArray &markup)
{
    // Refused markup arrives as an empty string, in which no root is found, so the result is a
    // null element.
    QXmlStreamReader reader(withoutEntities(markup));
    for (const Namespace &known : kNamespaces) // parts of pages leave that to these
        reader.addExtraNamespaceDeclaration({ QLatin1String(known.prefix), QLatin1String(known.uri) });
    Element root;
    if (reader.readNextStartElement())
        readInto(reader, root, 0);
    // One error anywhere discards the whole tree, so callers don't get half of it.
    return reader.hasError() ? Element() : root;
}

QByteArray Element::fragment() const
{
    const QByteArray whole = document();
    // The first "?>" ends the XML declaration, which document() puts at the very start.
    return whole.mid(whole.indexOf("?>") + 2);
}

QByteArray Element::document() const
{
    // The declarations go into a copy, so writing doesn't change the tree.
    Element root = *this;
    for (const Namespace &known : kNamespaces) {
        if (uses(*this, known.prefix + QByteArray(":")))
            root.attributes.emplace(root.attributes.begin(), "xmlns:" + QByteArray(known.prefix), QLatin1String(known.uri));
    }
    QByteArray out;
    QXmlStreamWriter writer(&out);
    writer.writeStartDocument(QStringLiteral("1.0"), true);
    write(writer, root);
    return out;
}

QString Element::attribute(const QByteArray &attribute) const
{
    for (const auto &[name, value] : attributes) {
        // A stored null would look like an absent attribute, so it is returned as empty text.
        if (name == attribute)
            return value.isNull() ? QStringLiteral("") : value;
    }
    return {};
}

double Element::number(const QByteArray &attribute, double missing) const
{
    bool isNumber = false;
    const double value = this->attribute(attribute).toDouble(&isNumber);
    return isNumber && value == value ? value : missing;
}

int Element::integer(const QByteArray &attribute, int missing) const
{
    bool isNumber = false;
    const int value = this->attribute(attribute).toInt(&isNumber);
    return isNumber ? value : missing;
}

bool Element::boolean(const QByteArray &attribute, bool missing) const
{
    const QString value = this->attribute(attribute);
    // `missing` stands for an absent attribute alone; present but empty, or "on", is false.
    return value.isNull() ? missing : value == QLatin1String("1") || value == QLatin1String("true");
}

void Element::set(const QByteArray &attribute, const QString &value)
{
    // A changed attribute keeps its place; a new one goes to the end. Empty text that isn't null
    // is stored, not removed.
    const auto found = std::find_if(
        attributes.begin(), attributes.end(), [&](const auto &own) { return own.first == attribute; });
    if (value.isNull()) {
        if (found != attributes.end())
            attributes.erase(found);
    } else if (found == attributes.end()) {
        attributes.emplace_back(attribute, value);
    } else {
        found->second = value;
    }
}

const Element *Element::child(const QByteArray &name) const
{
    const auto found
        = std::find_if(children.begin(), children.end(), [&](const Element &child) { return child.name == name; });
    // Points into the vector: adding or removing children makes it invalid.
    return found == children.end() ? nullptr : &*found;
}

Element *Element::child(const QByteArray &name)
{
    return const_cast<Element *>(std::as_const(*this).child(name));
}

Element &Element::ensureFirst(const QByteArray &name)
{
    if (Element *there = child(name))
        return *there;
    // Inserting moves the other children, so pointers and references to them from before are
    // invalid. One that exists already is returned where it stands, not moved to the front.
    return *children.insert(children.begin(), Element(name));
}

void Element::removeChildren(const QByteArray &name)
{
    children.erase(std::remove_if(children.begin(), children.end(), [&](const Element &child) { return child.name == name; }),
        children.end());
}

QString Element::wholeText() const
{
    // Own text first, then the children in order, the same sequence as in write().
    QString all = text;
    for (const Element &child : children)
        all += child.wholeText();
    return all;
}

}
