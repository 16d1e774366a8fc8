/*
 * Reads XML into a tree of MarkupElement, answers questions about it and writes it back. While
 * reading, ElementReader gives names of known namespaces the prefixes of kNamespaces, so that
 * lookups by name work whatever prefixes the source used. It also settles alternates, so the tree
 * holds just the branch that was taken. Writing goes the other way: it limits the number of
 * elements, declares the namespaces in use, and adds a fallback when extension names stand outside
 * extension lists.
 */
#include "vyn/animation/model/markup_element.h"

#include "core/markup/entities.h"

#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace {

struct Namespace {
    const char *prefix, *address;
    bool isExtension = false; ///< older programs don't know it
};
// Each prefix is used in three ways: for names in the tree, for declarations when writing, and to
// tell whether a Requires can be met. Declarations come out in this order.
constexpr Namespace kNamespaces[] = {
    { "p", "http://schemas.openxmlformats.org/presentationml/2006/main" },
    { "a", "http://schemas.openxmlformats.org/drawingml/2006/main" },
    { "r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships" },
    { "mc", "http://schemas.openxmlformats.org/markup-compatibility/2006" },
    { "p14", "http://schemas.microsoft.com/office/powerpoint/2010/main", true },
    { "p15", "http://schemas.microsoft.com/office/powerpoint/2012/main", true },
};

template <class Text> const Namespace *findNamespace(const Text &address)
{
    for (const Namespace &known : kNamespaces) {
        if (address == QLatin1String(known.address))
            return &known;
    }
    return nullptr;
}

/// Nobody sees that many effects, and a show needs a kilobyte for each element.
constexpr int MostElements = 200000;

class ElementReader {
public:
    explicit ElementReader(const QByteArray &markup)
        : m_xml(xml::withoutEntities(markup))
    {
    }

    // The holder is a parent for the outermost element, whose first child is the result. An error
    // at any point gives an empty element instead of half a tree.
    MarkupElement read()
    {
        MarkupElement holder;
        if (m_xml.readNextStartElement())
            readElement(holder, 0);
        return m_xml.hasError() || holder.children.empty() ? MarkupElement() : std::move(holder.children.front());
    }

private:
    /// Puts the element that the reader stands on into the parent.
    void readElement(MarkupElement &parent, int depth)
    {
        constexpr int MaxDepth = 200;
        // The outermost element has depth 0. Raising an error makes the reading loops of all
        // callers stop, and read() then gives up the whole tree.
        if (depth > MaxDepth || ++m_count > MostElements) {
            m_xml.raiseError();
            return;
        }
        // The wrapper itself doesn't enter the tree; what it holds goes to the parent in its
        // place.
        if (m_xml.name() == QLatin1String("AlternateContent")) {
            readAlternates(parent, depth);
            return;
        }
        MarkupElement element;
        element.name = nameOf(m_xml.namespaceUri(), m_xml.prefix(), m_xml.name(), element);
        for (const QXmlStreamAttribute &attribute : m_xml.attributes()) {
            // For an unknown namespace nameOf also adds a declaration to the element, so its
            // attributes may hold more than the source had.
            const QByteArray name = nameOf(attribute.namespaceUri(), attribute.prefix(), attribute.name(), element);
            // That is 4194304. Only the attribute is left out; its element stays.
            constexpr int Longest = 4 << 20; // letters: the writer leaves out what others can't read
            if (attribute.value().size() <= Longest)
                element.attributes.emplace_back(name, attribute.value().toString());
        }
        // Each nested call reads up to the end of its own element, so an end seen here belongs to
        // this one.
        while (!m_xml.atEnd() && m_xml.readNext() != QXmlStreamReader::EndElement) {
            // Pieces of text between children are joined into one, which writeElement puts in
            // front of all children. Blank pieces are dropped.
            if (m_xml.isStartElement())
                readElement(element, depth + 1);
            else if (m_xml.isCharacters() && !m_xml.isWhitespace())
                element.text += m_xml.text();
        }
        parent.children.push_back(std::move(element));
    }

    void readAlternates(MarkupElement &parent, int depth)
    {
        bool isTaken = false;
        while (m_xml.readNextStartElement()) {
            // A fallback has no Requires, so the list is empty and all_of accepts it. It is taken
            // unless a choice before it was.
            const QStringList needed = m_xml.attributes().value(QLatin1String("Requires")).toString().simplified().split(QLatin1Char(' '), Qt::SkipEmptyParts);
            const bool isKnown = std::all_of(needed.begin(), needed.end(), [](const QString &prefix) {
                return std::any_of(std::begin(kNamespaces), std::end(kNamespaces),
                    [&](const Namespace &known) { return prefix == QLatin1String(known.prefix); });
            });
            if (isTaken || !isKnown) {
                // Skipping moves the reader to the end of this branch; otherwise its children
                // would be taken for further branches.
                m_xml.skipCurrentElement();
                continue;
            }
            isTaken = true;
            while (m_xml.readNextStartElement())
                readElement(parent, depth + 1);
        }
    }

    /// What we don't know declares its namespace itself, so that it can stand anywhere.
    template <class Text>
    static QByteArray nameOf(const Text &address, const Text &prefix, const Text &name, MarkupElement &element)
    {
        // An attribute without a prefix has no namespace and keeps its bare name. Known addresses
        // get our prefix, and xml needs no declaration. The rest keep their own prefix and bring a
        // declaration along.
        const QByteArray local = name.toUtf8();
        if (address.isEmpty())
            return local;
        if (const Namespace *known = findNamespace(address))
            return QByteArray(known->prefix) + ':' + local;
        if (prefix == QLatin1String("xml"))
            return "xml:" + local;
        QByteArray own = prefix.toUtf8();
        // A foreign "p:x" becomes "p_:x", declared as xmlns:p_, so it can't be mistaken for one of
        // ours.
        if (std::any_of(std::begin(kNamespaces), std::end(kNamespaces), [&own](const Namespace &known) { return own == known.prefix; }))
            own += '_'; // which what is written declares as ours
        const QByteArray declaration = own.isEmpty() ? "xmlns" : "xmlns:" + own;
        // The element and several attributes may share a namespace, and an attribute that stands
        // twice would make the markup unreadable.
        if (!element.has(declaration.constData()))
            element.attributes.emplace_back(declaration, address.toString());
        return own.isEmpty() ? local : own + ':' + local;
    }

    QXmlStreamReader m_xml;
    int m_count = 0;
};

/// Of "p14:bmkTgt"; null for none of ours.
const Namespace *namespaceOf(const QByteArray &name)
{
    // The length is compared as well, or "p14:bmkTgt" might be taken for a name with another
    // prefix that it begins with. Without a colon it is -1 and fits none.
    const int length = name.indexOf(':');
    const auto found = std::find_if(std::begin(kNamespaces), std::end(kNamespaces),
        [&](const Namespace &known) { return length == int(qstrlen(known.prefix)) && name.startsWith(known.prefix); });
    return found == std::end(kNamespaces) ? nullptr : found;
}

bool isOfExtension(const QByteArray &name)
{
    const Namespace *known = namespaceOf(name);
    return known && known->isExtension;
}

QByteArray escaped(const QString &text)
{
    const bool isPlain = std::none_of(text.begin(), text.end(), [](QChar c) { return c == '<' || c == '>' || c == '&' || c == '"'; });
    return (isPlain ? text : text.toHtmlEscaped()).toUtf8();
}

/// Extension lists are passed over by everybody, so what they hold needs no second form.
bool hasExtensions(const MarkupElement &element)
{
    // The whole branch is left out, in step with writeElement, which keeps everything in such a
    // list even in the fallback.
    if (element.name == "p:extLst")
        return false;
    return isOfExtension(element.name)
        || std::any_of(element.attributes.begin(), element.attributes.end(), [](const auto &own) { return isOfExtension(own.first); })
        || std::any_of(element.children.begin(), element.children.end(), hasExtensions);
}

int countOf(const MarkupElement &element)
{
    int count = 0;
    element.visit([&count](const MarkupElement &) { ++count; });
    return count;
}

/// Takes out at least so many elements, where the most are: in one part that fills the slide, or in countless ones of a size. People's own effects are
/// few and small beside either.
void shorten(MarkupElement &element, int excess)
{
    std::vector<std::pair<int, MarkupElement *>> parts;
    std::map<int, int> together; ///< by the size of each
    for (MarkupElement &child : element.children) {
        parts.emplace_back(countOf(child), &child);
        // Adds up size times number: twenty children of 10 give 200 under key 10.
        together[parts.back().first] += parts.back().first;
    }
    std::stable_sort(parts.begin(), parts.end(), [&together](const auto &a, const auto &b) { return together[a.first] > together[b.first]; });
    // One child outweighs every other size and is larger than the excess, so the cut is made
    // inside it and the rest stays whole. With an excess of 50, that is a single child of 300
    // beside twenty of 10.
    if (!parts.empty() && parts.front().first > excess && together[parts.front().first] == parts.front().first)
        return shorten(*parts.front().second, excess);
    // Otherwise whole children go, the heaviest size first. With an excess of 50 and twenty
    // children of 10 leading, five go. Their names are only cleared at first, since parts points
    // into children and erasing would move what it points to.
    for (const auto &[count, part] : parts) {
        if (excess > 0)
            part->name.clear();
        excess -= count;
    }
    // Takes out those whose names were cleared above.
    element.removeChildren("");
}

void writeElement(const MarkupElement &element, bool withExtensions, const QByteArray &declarations, QByteArray &out)
{
    if (!withExtensions && isOfExtension(element.name))
        return;
    // Children get no declarations, because those of the outermost element hold for all within it.
    out += '<' + element.name + declarations;
    for (const auto &attribute : element.attributes) {
        if (withExtensions || !isOfExtension(attribute.first))
            out += ' ' + attribute.first + "=\"" + escaped(attribute.second) + '"';
    }
    if (element.children.empty() && element.text.isEmpty()) {
        out += "/>";
        return;
    }
    out += '>' + escaped(element.text);
    // Inside an extension list extension names are written in the fallback too.
    for (const MarkupElement &child : element.children)
        writeElement(child, withExtensions || element.name == "p:extLst", {}, out);
    out += "</" + element.name + '>';
}

}

MarkupElement MarkupElement::parse(const QByteArray &markup)
{
    return ElementReader(markup).read();
}

QByteArray MarkupElement::write() const
{
    // What is written can be read again, with another element around it.
    if (const int excess = countOf(*this) + 1 - MostElements; excess > 0) {
        // The tree itself stays as it is. The copy loses at least the excess, so the second call
        // passes the check: with 200000 elements the excess is 1.
        MarkupElement shorter = *this;
        shorten(shorter, excess);
        return shorter.write();
    }
    const bool isExtended = hasExtensions(*this);
    QByteArray declarations, needed, out;
    // mc is needed only around two forms. The null stands for names with none of our prefixes too,
    // and the loop below passes over it.
    std::set<const Namespace *> used { isExtended ? namespaceOf("mc:") : nullptr };
    visit([&](const MarkupElement &element) {
        used.insert(namespaceOf(element.name));
        for (const auto &attribute : element.attributes)
            used.insert(namespaceOf(attribute.first));
    });
    for (const Namespace &known : kNamespaces) {
        if (!used.count(&known))
            continue;
        declarations += QByteArray(" xmlns:") + known.prefix + "=\"" + known.address + '"';
        // Gives a list such as "p14 p15", which readAlternates splits at the spaces.
        if (known.isExtension)
            needed += (needed.isEmpty() ? "" : " ") + QByteArray(known.prefix);
    }
    if (!isExtended) {
        writeElement(*this, true, declarations, out);
        return out;
    }
    // The declarations stand on the wrapper and so serve both forms. When this is read again the
    // choice is taken, because its prefixes are in kNamespaces, and the fallback is skipped.
    out = "<mc:AlternateContent" + declarations + "><mc:Choice Requires=\"" + needed + "\">";
    writeElement(*this, true, {}, out);
    out += "</mc:Choice><mc:Fallback>";
    writeElement(*this, false, {}, out);
    return out + "</mc:Fallback></mc:AlternateContent>";
}

const MarkupElement *MarkupElement::child(const char *name) const
{
    // Looks at direct children only and gives the first of that name.
    const auto found = std::find_if(children.begin(), children.end(), [name](const MarkupElement &own) { return own.name == name; });
    return found == children.end() ? nullptr : &*found;
}

const MarkupElement *MarkupElement::find(const char *name) const
{
    // The element itself counts too; then the children are searched in depth, in document order.
    if (this->name == name)
        return this;
    for (const MarkupElement &element : children) {
        if (const MarkupElement *found = element.find(name))
            return found;
    }
    return nullptr;
}

MarkupElement &MarkupElement::add(MarkupElement element)
{
    children.push_back(std::move(element));
    // The reference holds only until children is changed again.
    return children.back();
}

void MarkupElement::removeChildren(const char *name)
{
    children.erase(std::remove_if(children.begin(), children.end(), [name](const MarkupElement &own) { return own.name == name; }),
        children.end());
}

static const QString *findAttribute(const MarkupElement &element, const char *name)
{
    for (const auto &attribute : element.attributes) {
        if (attribute.first == name)
            return &attribute.second;
    }
    return nullptr;
}

bool MarkupElement::has(const char *attribute) const
{
    return findAttribute(*this, attribute);
}

QString MarkupElement::value(const char *attribute, const QString &missing) const
{
    const QString *found = findAttribute(*this, attribute);
    return found ? *found : missing;
}

double MarkupElement::number(const char *attribute, double missing) const
{
    const QString *found = findAttribute(*this, attribute);
    if (!found)
        return missing;
    bool isNumber = false;
    // Strict files write shares as "50%", others as thousandths of a percent.
    const bool isPercent = found->endsWith(QLatin1Char('%'));
    // Brings both forms to one scale: "50%" gives 50 * 1000 = 50000, as does "50000".
    const double number = (isPercent ? found->chopped(1) : *found).toDouble(&isNumber) * (isPercent ? 1000 : 1);
    return isNumber && std::isfinite(number) ? number : missing;
}

bool MarkupElement::isOn(const char *attribute, bool missing) const
{
    const QString *found = findAttribute(*this, attribute);
    // An attribute that is there with other text is off, even if missing is true.
    return found ? *found == QLatin1String("1") || *found == QLatin1String("true") || *found == QLatin1String("on") : missing;
}

bool MarkupElement::is(const char *attribute, const char *value) const
{
    const QString *found = findAttribute(*this, attribute);
    return found && *found == QLatin1String(value);
}

MarkupElement &MarkupElement::set(const char *attribute, const QString &value)
{
    const auto found
        = std::find_if(attributes.begin(), attributes.end(), [attribute](const auto &own) { return own.first == attribute; });
    // Null takes the attribute out, while a string that is empty but not null is stored. A changed
    // attribute keeps its place, and a new one goes to the end.
    if (value.isNull()) {
        if (found != attributes.end())
            attributes.erase(found);
    } else if (found != attributes.end()) {
        found->second = value;
    } else {
        attributes.emplace_back(attribute, value);
    }
    return *this;
}
