/*
 * Reads markup into a tree of Node objects, lets callers search and change it, and writes it out
 * again. Parsing replaces the prefixes of three known namespaces by "c", "a" and "r", so that a
 * path such as "c:title/c:tx" works whatever prefixes the file used. New elements go through
 * put(), which asks placeOf() for a position that fits the parent's order in orderIn(). A node
 * owns its children, and the plain pointers handed out are good until that child or something
 * above it is removed.
 */
#include "core/chart/markup_node.h"

#include "core/markup/entities.h"

#include <QHash>
#include <QSet>
#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>

namespace chart {

namespace {

// Writing, cloning and destroying a tree call themselves once per level, so the depth must have a
// limit. The test in parse() lets 201 levels through and refuses the next.
constexpr int DeepestElement = 200;

// Null for a namespace that isn't renamed; parse() then keeps its declaration and the name as
// written.
const char *prefixOf(const QStringRef &uri)
{
    static constexpr std::pair<const char *, QLatin1String> known[] = {
        { "c", QLatin1String("http://schemas.openxmlformats.org/drawingml/2006/chart") },
        { "a", QLatin1String("http://schemas.openxmlformats.org/drawingml/2006/main") },
        { "r", QLatin1String("http://schemas.openxmlformats.org/officeDocument/2006/relationships") },
    };
    for (const auto &[prefix, address] : known) {
        if (uri == address)
            return prefix;
    }
    return nullptr;
}

/// Charts have thousands of elements with a few names, which share them.
class Names {
public:
    // Something like "x:ser" in the chart namespace becomes "c:ser", while names of other
    // namespaces stay as they are. Inserting a name that is already there gives back the first
    // one, whose storage is then shared.
    QByteArray operator()(const QStringRef &space, const QStringRef &name, const QStringRef &qualified)
    {
        const char *prefix = prefixOf(space);
        QByteArray whole = prefix ? QByteArray(prefix) + ':' + name.toUtf8() : qualified.toUtf8();
        return *m_names.insert(std::move(whole));
    }

private:
    QSet<QByteArray> m_names;
};

constexpr char kFills[] = "noFill|solidFill|gradFill|blipFill|pattFill|grpFill";

/// The order of children that files must keep. Names with a bar between them share a place.
const char *orderIn(const QByteArray &parent)
{
    // These strings are static because the table below keeps pointers into them.
    static const QByteArray fills = kFills;
    static const QByteArray look = "xfrm custGeom|prstGeom " + fills + " ln effectLst|effectDag scene3d sp3d extLst";
    static const QByteArray line = fills + " prstDash|custDash round|bevel|miter headEnd tailEnd extLst";
    static const QByteArray run = "ln " + fills
        + " effectLst|effectDag highlight uLnTx|uLn uFillTx|uFill latin ea cs sym hlinkClick hlinkMouseOver rtl extLst";
    static const char *const axis
        = "axId scaling delete axPos majorGridlines minorGridlines title numFmt majorTickMark minorTickMark tickLblPos spPr txPr "
          "crossAx crosses|crossesAt crossBetween auto lblAlgn lblOffset baseTimeUnit majorUnit majorTimeUnit minorUnit "
          "minorTimeUnit tickLblSkip tickMarkSkip noMultiLvlLbl dispUnits extLst";
    static const char *const labels = "idx dLbl delete layout tx numFmt spPr txPr dLblPos showLegendKey showVal showCatName "
                                      "showSerName showPercent showBubbleSize separator showLeaderLines leaderLines extLst";
    // A parent that isn't listed gives null, and new children then go to its end.
    static const QHash<QByteArray, const char *> orders = {
        { "c:chartSpace", "date1904 lang roundedCorners AlternateContent style clrMapOvr pivotSource protection chart spPr txPr "
                          "externalData printSettings userShapes extLst" },
        { "c:chart", "title autoTitleDeleted pivotFmts view3D floor sideWall backWall plotArea legend plotVisOnly dispBlanksAs "
                     "showDLblsOverMax extLst" },
        { "c:plotArea", "layout "
                        "areaChart|area3DChart|lineChart|line3DChart|stockChart|radarChart|scatterChart|pieChart|pie3DChart|"
                        "doughnutChart|barChart|bar3DChart|ofPieChart|surfaceChart|surface3DChart|bubbleChart "
                        "valAx|catAx|dateAx|serAx dTable spPr extLst" },
        { "c:title", "tx layout overlay spPr txPr extLst" },
        { "c:legendEntry", "idx delete txPr extLst" },
        { "c:legend", "legendPos legendEntry layout overlay spPr txPr extLst" },
        { "c:catAx", axis },
        { "c:valAx", axis },
        { "c:dateAx", axis },
        { "c:serAx", axis },
        { "c:scaling", "logBase orientation max min extLst" },
        { "c:ser", "idx order tx spPr invertIfNegative pictureOptions marker explosion dPt dLbls trendline errBars cat val xVal yVal "
                   "bubbleSize bubble3D smooth shape extLst" },
        { "c:marker", "symbol size spPr extLst" },
        { "c:dPt", "idx invertIfNegative marker bubble3D explosion spPr pictureOptions extLst" },
        { "c:dLbls", labels },
        { "c:dLbl", labels },
        { "c:trendline", "name spPr trendlineType order period forward backward intercept dispRSqr dispEq trendlineLbl extLst" },
        { "c:trendlineLbl", "layout tx numFmt spPr txPr extLst" },
        { "c:errBars", "errDir errBarType errValType noEndCap plus minus val spPr extLst" },
        { "c:dTable", "showHorzBorder showVertBorder showOutline showKeys spPr txPr extLst" },
        { "c:dispUnits", "custUnit|builtInUnit dispUnitsLbl extLst" },
        { "c:upDownBars", "gapWidth upBars downBars extLst" },
        { "c:view3D", "rotX hPercent rotY depthPercent rAngAx perspective extLst" },
        { "c:numRef", "f numCache extLst" },
        { "c:strRef", "f strCache extLst" },
        { "c:manualLayout", "layoutTarget xMode yMode wMode hMode x y w h extLst" },
        { "c:rich", "bodyPr lstStyle p" },
        { "c:txPr", "bodyPr lstStyle p" },
        { "a:p", "pPr r|br|fld endParaRPr" },
        { "a:pPr", "lnSpc spcBef spcAft buClrTx|buClr buSzTx|buSzPct|buSzPts buFontTx|buFont buNone|buAutoNum|buChar|buBlip tabLst defRPr extLst" },
        { "a:r", "rPr t" },
        { "a:ln", line.constData() },
        { "c:spPr", look.constData() },
        { "a:rPr", run.constData() },
        { "a:defRPr", run.constData() },
        { "a:endParaRPr", run.constData() },
        { "workbook", "fileVersion fileSharing workbookPr workbookProtection bookViews sheets functionGroups externalReferences definedNames calcPr" },
    };
    // One order serves all kinds of charts, each using the names it knows. The test for "Chart"
    // minds the case, so "c:chart" still gets its own entry from the table.
    static const char *const group = "barDir grouping scatterStyle radarStyle ofPieType wireframe varyColors ser dLbls dropLines hiLowLines "
                                     "upDownBars marker smooth gapWidth overlap splitType splitPos custSplit secondPieSize serLines bubble3D "
                                     "bubbleScale showNegBubbles sizeRepresents firstSliceAng holeSize gapDepth shape axId extLst";
    return parent.endsWith("Chart") ? group : orders.value(parent);
}

// The rank is the number of spaces passed before the name. In "pPr r|br|fld endParaRPr", "a:br"
// gets 1 and "a:endParaRPr" gets 2. A name that isn't in the list ends with the rank of the last
// place, here 2 as well.
int rankOf(const char *order, const QByteArray &name)
{
    // Without a colon indexOf gives -1 and the whole name is kept, as for the children of
    // "workbook".
    const QByteArray wanted = name.mid(name.indexOf(':') + 1);
    int rank = 0;
    for (const char *at = order; *at;) {
        const size_t length = strcspn(at, " |");
        // Comparing the lengths first keeps "r" from matching the start of "rPr".
        if (wanted.size() == int(length) && memcmp(wanted.constData(), at, length) == 0)
            return rank;
        at += length;
        rank += *at == ' ';
        // At the end of the string there is no separator to step over, and one step more would
        // leave it.
        at += *at ? 1 : 0;
    }
    return rank;
}

// "c:title/c:tx" gives "c:title" and the rest "c:tx"; the last name gives a null rest. The rest
// points into the caller's string and lives as long as that does.
std::pair<QByteArray, const char *> split(const char *path)
{
    const char *slash = strchr(path, '/');
    return slash ? std::pair { QByteArray(path, int(slash - path)), slash + 1 } : std::pair { QByteArray(path), static_cast<const char *>(nullptr) };
}

}

// The elements not yet closed form a stack of plain pointers, while their parents, or root for the
// first, already own them. Null comes back for broken markup, for empty input and for nesting that
// is too deep.
std::unique_ptr<Node> Node::parse(const QByteArray &markup)
{
    QXmlStreamReader xml(xml::withoutEntities(markup));
    std::unique_ptr<Node> root;
    std::vector<Node *> open;
    Names nameOf;
    while (!xml.atEnd()) {
        switch (xml.readNext()) {
        case QXmlStreamReader::StartElement: {
            if (int(open.size()) > DeepestElement)
                return nullptr;
            auto node = std::make_unique<Node>(nameOf(xml.namespaceUri(), xml.name(), xml.qualifiedName()));
            for (const QXmlStreamNamespaceDeclaration &space : xml.namespaceDeclarations()) {
                // Declarations of the three known namespaces are dropped wherever they stand, as
                // the root gets all three below. Others must stay, since names that use them keep
                // their prefixes.
                if (!prefixOf(space.namespaceUri()))
                    node->m_attributes.emplace_back(space.prefix().isEmpty() ? QByteArray("xmlns") : "xmlns:" + space.prefix().toUtf8(),
                        space.namespaceUri().toString());
            }
            const QXmlStreamAttributes attributes = xml.attributes();
            node->m_attributes.reserve(node->m_attributes.size() + size_t(attributes.size()));
            for (const QXmlStreamAttribute &attribute : attributes)
                node->m_attributes.emplace_back(nameOf(attribute.namespaceUri(), attribute.name(), attribute.qualifiedName()), attribute.value().toString());
            // Taken before the move, which leaves node empty.
            Node *raw = node.get();
            if (open.empty()) {
                // Declared even if the file used other prefixes or none, because the names in the
                // tree now depend on them.
                for (const char *name : { "c", "a", "r" }) {
                    static const QHash<QByteArray, QString> spaces = {
                        { "c", QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/chart") },
                        { "a", QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/main") },
                        { "r", QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships") },
                    };
                    raw->m_attributes.emplace_back(QByteArray("xmlns:") + name, spaces.value(name));
                }
                root = std::move(node);
            } else {
                open.back()->m_children.push_back(std::move(node));
            }
            open.push_back(raw);
            break;
        }
        case QXmlStreamReader::EndElement: {
            // The stack has an element here: the reader reports an end without a start as an error
            // instead.
            Node *done = open.back();
            open.pop_back();
            if (!done->m_children.empty())
                done->m_text.clear(); // only spaces between elements
            break;
        }
        case QXmlStreamReader::Characters:
            // Text may come in several pieces, hence the appending. What stands outside the root
            // is left out.
            if (!open.empty())
                open.back()->m_text += xml.text();
            break;
        // Comments and processing instructions end up here and are not kept.
        default:
            break;
        }
    }
    // An error may come after much has been read; the unfinished tree is then deleted with root.
    return xml.hasError() ? nullptr : std::move(root);
}

static void appendEscaped(QByteArray &out, const QString &text, bool inAttribute)
{
    const QByteArray bytes = text.toUtf8();
    // The cast matters: bytes of letters beyond ASCII may be negative as char and would look like
    // control characters.
    const auto isPlain = [](char c) { return uchar(c) >= ' ' && c != '&' && c != '<' && c != '>' && c != '"'; };
    if (std::all_of(bytes.begin(), bytes.end(), isPlain)) {
        out += bytes;
        return;
    }
    for (const char c : bytes) {
        switch (c) {
        case '&': out += "&amp;"; break;
        case '<': out += "&lt;"; break;
        case '>': out += "&gt;"; break;
        case '"': out += inAttribute ? "&quot;" : "\""; break;
        // A reader turns a bare line break in an attribute into a space, so it is written as a
        // reference there.
        case '\n': out += inAttribute ? "&#10;" : "\n"; break;
        default:
            // Carriage returns are dropped here too, in text as well as in attributes.
            if (uchar(c) >= ' ' || c == '\t') // others can't stand in a file
                out += c;
        }
    }
}

void Node::write(QByteArray &out) const
{
    out += '<' + m_name;
    for (const auto &[name, value] : m_attributes) {
        out += ' ' + name + "=\"";
        appendEscaped(out, value, true);
        out += '"';
    }
    if (m_children.empty() && m_text.isEmpty()) {
        out += "/>";
        return;
    }
    out += '>';
    // Text comes ahead of the children. Parsed elements have one or the other, but setText() can
    // give text to an element with children.
    appendEscaped(out, m_text, false);
    for (const auto &child : m_children)
        child->write(out);
    out += "</" + m_name + '>';
}

QByteArray Node::toMarkup() const
{
    QByteArray out = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";
    write(out);
    return out;
}

QByteArray Node::toFragment() const
{
    QByteArray out;
    write(out);
    return out;
}

// A missing attribute gives a null string, which value() relies on to choose its replacement.
QString Node::attribute(const char *name) const
{
    for (const auto &[known, value] : m_attributes) {
        if (known == name)
            return value;
    }
    return {};
}

// A known attribute keeps its place among the others, and a new one goes to the end.
void Node::setAttribute(const char *name, const QString &value)
{
    for (auto &[known, old] : m_attributes) {
        if (known == name) {
            old = value;
            return;
        }
    }
    m_attributes.emplace_back(name, value);
}

void Node::removeAttribute(const char *name)
{
    // Runs backwards so that erasing one doesn't shift those still to be looked at.
    for (size_t i = m_attributes.size(); i-- > 0;) {
        if (m_attributes[i].first == name)
            m_attributes.erase(m_attributes.begin() + long(i));
    }
}

// Follows the first child of each name and doesn't turn back: "c:ser/c:val" is null when the first
// c:ser has no c:val, even if the second has one.
Node *Node::find(const char *path) const
{
    const auto [name, rest] = split(path);
    for (const auto &child : m_children) {
        if (child->m_name == name)
            return rest ? child->find(rest) : child.get();
    }
    return nullptr;
}

// Looks at direct children and takes a single name, not a path. The result is in the order of the
// file.
std::vector<Node *> Node::all(const char *name) const
{
    std::vector<Node *> found;
    for (const auto &child : m_children) {
        if (child->m_name == name)
            found.push_back(child.get());
    }
    return found;
}

// Walks back from the end past children that belong later, so a new element lands behind those of
// its own rank. With idx, order and val in a c:ser, a new c:tx has rank 2; val has 13 and is
// passed, order has 1 and stops the walk, which gives place 2. Children already there are not
// sorted.
size_t Node::placeOf(const QByteArray &name) const
{
    const char *order = orderIn(m_name);
    if (!order)
        return m_children.size();
    const int rank = rankOf(order, name);
    size_t place = m_children.size();
    while (place > 0 && rankOf(order, m_children[place - 1]->m_name) > rank)
        --place;
    return place;
}

// The pointer stays good when more children come, because the list moves the owners and not the
// nodes themselves.
Node *Node::put(std::unique_ptr<Node> child)
{
    const size_t place = placeOf(child->m_name);
    return m_children.insert(m_children.begin() + long(place), std::move(child))->get();
}

Node *Node::add(const char *name)
{
    return put(std::make_unique<Node>(name));
}

// Takes what is there and adds what is missing: for "c:title/c:tx" an existing title is kept and
// gets a c:tx if it has none. add() in contrast makes another element even if that name exists.
Node *Node::make(const char *path)
{
    const auto [name, rest] = split(path);
    Node *child = find(name.constData());
    if (!child)
        child = add(name.constData());
    return rest ? child->make(rest) : child;
}

// Removes direct children with all that is in them, so pointers into those become invalid.
void Node::removeIf(const std::function<bool(const Node &)> &isIt)
{
    m_children.erase(std::remove_if(m_children.begin(), m_children.end(), [&isIt](const auto &child) { return isIt(*child); }), m_children.end());
}

void Node::remove(const char *name)
{
    removeIf([name](const Node &child) { return child.is(name); });
}

// Goes by the pointer and not by the name. If it isn't a direct child, the result is null and
// nothing changes.
std::unique_ptr<Node> Node::take(const Node *child)
{
    for (size_t i = 0; i < m_children.size(); ++i) {
        if (m_children[i].get() == child) {
            std::unique_ptr<Node> taken = std::move(m_children[i]);
            m_children.erase(m_children.begin() + long(i));
            return taken;
        }
    }
    return nullptr;
}

void Node::remove(const Node *child)
{
    // The returned owner is dropped at once, and that deletes the child.
    take(child);
}

// Children are appended as they stand, without placeOf(), so the copy keeps even an unusual order.
std::unique_ptr<Node> Node::clone() const
{
    auto copy = std::make_unique<Node>(m_name);
    copy->m_attributes = m_attributes;
    copy->m_text = m_text;
    for (const auto &child : m_children)
        copy->m_children.push_back(child->clone());
    return copy;
}

// The replacement serves both when the element is missing and when it has no "val".
QString Node::value(const char *path, const QString &missing) const
{
    const Node *node = find(path);
    const QString value = node ? node->attribute("val") : QString();
    return value.isNull() ? missing : value;
}

// A percent sign is cut off without dividing: "50%" gives 50. Text that isn't a number, and
// infinite or undefined numbers, which the conversion would accept, give the replacement.
double Node::number(const char *path, double missing) const
{
    bool good = false;
    const double number = value(path).remove(QLatin1Char('%')).toDouble(&good);
    return good && std::isfinite(number) ? number : missing;
}

// A missing element gives the replacement, one without "val" is true, and other texts than "1" and
// "true" are false.
bool Node::flag(const char *path, bool missing) const
{
    if (!find(path))
        return missing;
    const QString text = value(path, QStringLiteral("1"));
    return text == QLatin1String("1") || text == QLatin1String("true");
}

Node *Node::set(const char *path, const QString &value)
{
    Node *node = make(path);
    node->setAttribute("val", value);
    return node;
}

Node *Node::set(const char *path, double value)
{
    // Fifteen digits keep a number like 0.1 as "0.1", where seventeen would show its binary
    // remainder.
    return set(path, QString::number(value, 'g', 15));
}

// Uses a list of its own instead of calling itself. The children are read after the visit, so a
// visitor may change those of its own node, but it must not delete others that are still waiting.
// A parent comes before its children, and among these the last comes first.
void eachNode(Node &root, const std::function<void(Node &)> &visit)
{
    std::vector<Node *> open { &root };
    while (!open.empty()) {
        Node *node = open.back();
        open.pop_back();
        visit(*node);
        for (const auto &child : node->children())
            open.push_back(child.get());
    }
}

}
