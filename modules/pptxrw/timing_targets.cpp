/*
 * Cuts out of a slide's timing markup the effects whose shapes are missing and the attributes
 * whose values aren't allowed, and leaves the rest of the text as it was written. The markup is
 * parsed into a tree that holds positions instead of content. Bad attributes enter it already
 * marked as gone, a pass from the leaves upwards marks elements, and the last step copies the text
 * around all that is marked.
 */
#include "modules/pptxrw/timing_targets.h"

#include <algorithm>
#include <vector>

#include <QRegularExpression>
#include <QXmlStreamReader>

namespace pptxrw {

namespace {

/// An element by its place in the text.
struct Node {
    // Local name, without prefix; empty for the root and for attributes that are cut out.
    QString name;
    // 0 when the element names no shape, or when its spid isn't a number.
    unsigned shapeId = 0;
    // Characters in the text, with to just behind the last one.
    int from = 0, to = 0;
    bool isGone = false;
    std::vector<Node> children;
};

// Reading and pruning call themselves for each level, so depth is bounded. Markup beyond it counts
// as an error and comes back unchanged.
constexpr int MaxDepth = 200;

/// What animations may say there. Null: a number, or "indefinite".
constexpr struct {
    const char *element, *attribute, *values;
} kValues[] = {
    { "cTn", "dur", nullptr }, { "cTn", "repeatCount", nullptr }, { "cTn", "presetID", nullptr }, { "cTn", "presetSubtype", nullptr }, { "cTn", "grpId", nullptr },
    { "cTn", "restart", "always whenNotActive never" }, { "cTn", "fill", "remove freeze hold transition" }, { "cTn", "presetClass", "entr exit emph path verb mediacall" },
    { "cTn", "nodeType", "clickEffect withEffect afterEffect mainSeq interactiveSeq clickPar withGroup afterGroup tmRoot" },
    { "cond", "delay", nullptr }, { "cond", "evt", "onBegin onEnd begin end onClick onDblClick onMouseOver onMouseOut onNext onPrev onStopAudio" },
    { "seq", "concurrent", "0 1 true false" }, { "seq", "nextAc", "none seek" }, { "anim", "calcmode", "discrete lin fmla" }, { "anim", "valueType", "str num clr" },
    { "tav", "tm", nullptr }, { "bldP", "build", "allAtOnce p cust whole" }, { "bldP", "autoUpdateAnimBg", "0 1 true false" },
};

/// Attributes that would make other programs refuse the slide.
void findBadValues(const QString &text, const QXmlStreamAttributes &attributes, int end, Node &element)
{
    // Takes 500, -1.5, 50% and indefinite, but neither 1e3 nor an empty value.
    static const QRegularExpression number(QStringLiteral("^(-?\\d+(\\.\\d+)?%?|indefinite)$"));
    for (const QXmlStreamAttribute &attribute : attributes) {
        const auto known = std::find_if(std::begin(kValues), std::end(kValues), [&](const auto &row) {
            return element.name == QLatin1String(row.element) && attribute.qualifiedName() == QLatin1String(row.attribute);
        });
        if (known == std::end(kValues))
            continue;
        const QString value = attribute.value().toString();
        const bool isGood = known->values ? QString::fromLatin1(known->values).split(QLatin1Char(' ')).contains(value) : number.match(value).hasMatch();
        if (isGood)
            continue;
        // Searches the start tag as written, since the parser gives no places of attributes. The
        // white space in front goes too, so that id="1" dur="x" leaves just id="1".
        const QRegularExpression place(QStringLiteral("\\s%1\\s*=\\s*(\"[^\"]*\"|'[^']*')").arg(QLatin1String(known->attribute)));
        const QRegularExpressionMatch found = place.match(text.mid(element.from, end - element.from));
        // These come before the child elements, which are read later; copyRest needs children in
        // the order of the text. No element in the table is a list, so they don't affect whether
        // prune finds a list empty.
        if (found.hasMatch())
            element.children.push_back({ QString(), 0, element.from + found.capturedStart(), element.from + found.capturedEnd(), true, {} });
    }
}

/// Behind the start tag of the element; its end belongs to it.
void readChildren(const QString &text, QXmlStreamReader &xml, Node &parent, int depth)
{
    while (!xml.atEnd()) {
        // Before the next token is read, the offset is where that token starts; after the end tag
        // it is where the element stops.
        const int from = int(xml.characterOffset());
        switch (xml.readNext()) {
        case QXmlStreamReader::StartElement: {
            if (depth > MaxDepth) {
                xml.raiseError();
                return;
            }
            Node child;
            child.name = xml.name().toString();
            child.shapeId = xml.attributes().value(QLatin1String("spid")).toUInt();
            child.from = from;
            findBadValues(text, xml.attributes(), int(xml.characterOffset()), child);
            readChildren(text, xml, child, depth + 1);
            child.to = int(xml.characterOffset());
            parent.children.push_back(std::move(child));
            break;
        }
        case QXmlStreamReader::EndElement:
            return;
        default:
            break;
        }
    }
}

class Pruner {
public:
    explicit Pruner(const std::function<bool(unsigned)> &isThere)
        : m_isThere(isThere)
    {
    }

    /// Marks what goes. True when an element inside names a missing shape and no list of effects took it out.
    bool prune(Node &node)
    {
        bool namesMissing = node.shapeId && !m_isThere(node.shapeId);
        // Only entries of lists can be taken out on their own. A missing shape is therefore
        // reported upwards until a list is reached, which drops the whole entry and reports
        // nothing further.
        const bool isList = node.name == QLatin1String("childTnLst") || node.name == QLatin1String("subTnLst")
            || node.name == QLatin1String("tnLst") || node.name == QLatin1String("bldLst");
        bool isEmpty = true;
        for (Node &child : node.children) {
            const bool isMissing = prune(child);
            child.isGone |= isList && isMissing;
            namesMissing |= !isList && isMissing;
            isEmpty &= child.isGone;
        }
        // A list that was empty from the start stays; only one that lost all its entries has
        // consequences.
        if (!isList || !isEmpty || node.children.empty())
            return namesMissing;
        // An effect without behaviours is none; the list of builds may be missing.
        if (node.name == QLatin1String("bldLst") || node.name == QLatin1String("subTnLst"))
            node.isGone = true;
        else
            return true;
        return namesMissing;
    }

private:
    const std::function<bool(unsigned)> &m_isThere;
};

void copyRest(const QString &text, const Node &node, int &done, QString &out)
{
    // All text before done is copied or skipped. With 20 to 40 gone, 0 to 19 is copied and done
    // becomes 40; what follows waits for the next gone node or for the caller.
    if (node.isGone) {
        out += text.midRef(done, node.from - done);
        done = node.to;
        return;
    }
    for (const Node &child : node.children)
        copyRest(text, child, done, out);
}

}

QByteArray withoutMissingTargets(const QByteArray &timing, const std::function<bool(unsigned)> &isThere)
{
    const QString text = QString::fromUtf8(timing);
    QXmlStreamReader xml(text);
    // A nameless node above the document element. It is no list, so a loss that no list absorbed
    // arrives here.
    Node root;
    readChildren(text, xml, root, 0);
    if (xml.hasError())
        return timing;
    // Empty means that no timing is left to write, unlike markup with errors, which is handed back
    // as it came.
    if (Pruner(isThere).prune(root))
        return {};
    QString out;
    int done = 0;
    copyRest(text, root, done, out);
    // What follows the last cut, or the entire text if nothing was cut.
    return (out + text.midRef(done)).toUtf8();
}

}
