/*
 * Readies SVG drawings for two kinds of reader. For the renderer, selfContained writes the markup
 * anew without scripts, movements and outside addresses; on top of it completedSvg turns styles,
 * uses, texts and markers into plainer elements, and clippedPieces lets Cutter split the drawing,
 * in painting order, into pieces under the same clips. For browsers, passiveSvg copies known
 * elements and attributes, and gives up the whole drawing when something in it leads outside. Both
 * selfContained and passiveSvg answer unreadable markup with nothing.
 */
#include "core/paint/svg_content.h"

#include "core/base/budget.h"
#include "core/paint/clear_image.h"
#include "core/paint/picture_formats.h"
#include "core/paint/svg_gradients.h"
#include "core/paint/svg_markers.h"
#include "core/paint/svg_outline.h"
#include "core/paint/svg_text.h"
#include "core/paint/svg_tree.h"
#include "core/paint/svg_uses.h"
#include "core/paint/variant_image.h"

#include <QBuffer>
#include <QHash>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QSet>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include <algorithm>
#include <cmath>
#include <limits>

namespace zpt {

static const QString kDrawing = QStringLiteral("http://www.w3.org/2000/svg"), kLinks = QStringLiteral("http://www.w3.org/1999/xlink");

// Browsers get the bytes of a picture as they were checked; the renderer gets them decoded and
// encoded again.
enum class Packed { AsItIs, Anew };

/// By Budget::worked(): all photos of a drawing have some seconds together.
static thread_local double s_endOfPhotos = std::numeric_limits<double>::infinity();

/// The address of a picture that lies in it, else nothing. Another SVG inside could name files in its turn, so only pixels count. Whoever reads it may have
/// a way of his own to read addresses, so he gets a plain one, of the very bytes that were looked at.
static QString ownPicture(const QString &address, Packed packed)
{
    // Qualities for saving. A PNG loses nothing by it, there the number decides how hard it is
    // compressed, and 80 is quick; a JPEG at 95 looks almost like its source.
    constexpr int Fast = 80, AsGood = 95;
    const int data = address.indexOf(QLatin1String("base64,"));
    if (!address.startsWith(QLatin1String("data:")) || data < 0)
        return {};
    // 7 is the length of "base64,". Decoding passes over characters that don't belong to base64,
    // such as line breaks, and the address returned below is built from the decoded bytes.
    auto bytes = QByteArray::fromBase64(address.midRef(data + 7).toLatin1());
    const VariantImage picture = VariantImage::fromRawData(bytes);
    const PictureFormat *format = pictureFormat(picture.format());
    if (!picture.isRaster() || picture.isNull())
        return {};
    if (packed == Packed::Anew) {
        constexpr double Longest = 20; // after which the rest is left out
        // With three seconds for photos, a picture met after two has late = -1 and keeps its size,
        // one met after five is held to 2000 pixels, and one met after 24 is left out. Outside
        // selfContained the end is infinite, so nothing is late.
        const double late = Budget::worked() - s_endOfPhotos;
        if (late > Longest)
            return {};
        const QSize wanted = late > 0 ? QSize(2000, 2000) : QSize(); // enough for a slide, and decoded much faster
        const bool isPhoto = picture.format() == "jpeg"; // which as a PNG takes seconds
        format = isPhoto ? format : pictureFormat("png");
        QBuffer anew(&bytes);
        if (!anew.open(QIODevice::WriteOnly | QIODevice::Truncate) || !paintable(picture.toImage(wanted)).save(&anew, format->name, isPhoto ? AsGood : Fast))
            return {};
    }
    // The type comes from the format that was found in the bytes, whatever the address claimed.
    return QStringLiteral("data:%1;base64,").arg(QLatin1String(format ? format->contentType : "")) + QString::fromLatin1(bytes.toBase64());
}

/// What no drawing needs, but a stranger may write, holds the renderer for ever: it goes through each dash of a line one by one.
static QString withUsualNumbers(const QString &text, bool isDash)
{
    constexpr double Farthest = 1e9, LongestDash = 1e5, ShortestDash = 1e-3;
    // large is a quick test that spares usual texts the slow search: ten digits in a row, or an
    // exponent that isn't negative. In number, the alternative with "#" comes first and swallows
    // colours and ids whole, so that the digits of "#a12345678901" aren't taken for a number.
    static const QRegularExpression large(QStringLiteral("(?<![\\d.])\\d{10}|\\d\\.?[eE]\\+?\\d")), number(QStringLiteral("#[\\w-]+|[-+]?(?:\\d+\\.?\\d*|\\.\\d+)(?:[eE][-+]?\\d+)?"));
    if (!isDash && !large.match(text).hasMatch())
        return text;
    QString usual;
    int end = 0;
    for (auto numbers = number.globalMatch(text); numbers.hasNext();) {
        const QRegularExpressionMatch found = numbers.next();
        const double value = found.captured().toDouble(), size = std::abs(value), most = isDash ? LongestDash : Farthest; // colours are 0
        // A dash of 0 is left alone. "0.0001 200000" becomes "0.001 100000", and outside dashes
        // -12345678901 becomes -1000000000.
        const bool isTiny = isDash && size > 0 && size < ShortestDash;
        if (size <= most && !isTiny)
            continue;
        usual += text.midRef(end, found.capturedStart() - end) + QString::number(std::copysign(isTiny ? ShortestDash : most, value), 'f', isTiny ? 3 : 0);
        end = found.capturedEnd();
    }
    // end is still 0 when nothing was replaced, and then the text goes back untouched.
    return end ? usual + text.midRef(end) : text;
}

static bool isOfKind(const QString &element, const char *kind)
{
    // Names come with their prefix where namespaces aren't processed: "svg:rect" and "rect" are
    // both of kind "rect".
    return element.section(QLatin1Char(':'), -1) == QLatin1String(kind);
}

/// Addresses lead to parts of the drawing, or hold pictures. The renderer knows them by their oldest name only, and takes all others of pictures for files,
/// which may begin with "#", too. It asks whatever reader of pictures is installed, some of which end by damaged photos, so it gets none as they came.
static void writeAttributes(QXmlStreamWriter &out, const QString &element, const QXmlStreamAttributes &attributes, bool isRoot)
{
    const QString space = QStringLiteral("xmlns:xlink"), link = QStringLiteral("xlink:href");
    // Addresses are written as xlink:href below, whatever they were called before, so the prefix
    // has to be declared even in drawings that used a plain href.
    if (isRoot && !attributes.hasAttribute(space))
        out.writeAttribute(space, kLinks);
    bool hasAddress = false;
    for (const QXmlStreamAttribute &attribute : attributes) {
        const QStringRef name = attribute.qualifiedName();
        if (name != QLatin1String("href") && !name.endsWith(QLatin1String(":href"))) {
            // Numbers in names must stay: an id that was changed would no longer be found by the
            // addresses that lead to it.
            const bool isName = name == QLatin1String("id") || name == QLatin1String("class");
            const QString value = attribute.value().toString();
            out.writeAttribute(name.toString(), isName ? value : withUsualNumbers(value, name.startsWith(QLatin1String("stroke-dash"))));
            continue;
        }
        const QString given = attribute.value().trimmed().toString();
        const bool isPart = given.startsWith(QLatin1Char('#')) && !isOfKind(element, "image");
        // The first usable address wins, as an element with xlink:href twice would not be readable
        // XML. An image with "#x" isn't a part; it goes to ownPicture, which finds no "data:" and
        // drops it.
        const QString address = hasAddress ? QString() : isPart ? given : ownPicture(given, Packed::Anew);
        if (!address.isEmpty()) {
            out.writeAttribute(link, address);
            hasAddress = true;
        }
    }
}

static bool isClip(const QString &element)
{
    return isOfKind(element, "clipPath") || isOfKind(element, "mask");
}

/// What we cut and fill ourselves.
static bool isClipOrPattern(const QString &element)
{
    return isClip(element) || isOfKind(element, "pattern");
}

/// What only tells how others look. The renderer doesn't know these, and would paint what is in them.
static bool isOnlyForOthers(const QString &element)
{
    return isClipOrPattern(element) || isOfKind(element, "marker") || isOfKind(element, "symbol");
}

/// Scripts, and movements: drawings lie still. In the window they would show their beginning, and before an audience, painted anew, what comes later.
static bool isForBrowsers(const QString &element)
{
    return element.section(QLatin1Char(':'), -1).startsWith(QLatin1String("animate")) || isOfKind(element, "set") || isOfKind(element, "script");
}

// How much stays of the elements that tell how others look. completedSvg still needs all of them,
// Cutter needs clips, masks and patterns, and the plain way for the renderer has no use for
// either.
enum class Others { Kept, ClipsAndPatternsKept, LeftOut };

static QByteArray selfContained(const QByteArray &svg, Others others)
{
    constexpr double TimeForPhotos = 3;
    // Gives this drawing its own time for photos and puts the former end back on return.
    const QScopedValueRollback<double> photos(s_endOfPhotos, Budget::worked() + TimeForPhotos);
    // Reading and writing it anew resolves entities, and leaves no way to hide an address from us that the renderer sees.
    QXmlStreamReader in(svg);
    // Without namespaces the declarations come as ordinary attributes, and prefixes stay part of
    // the names, so both are written out again as they were.
    in.setNamespaceProcessing(false);
    QByteArray result;
    QXmlStreamWriter out(&result);
    bool isRoot = true;
    constexpr int MostStops = 200; // the renderer sorts them anew for each, and nobody sees more
    int stops = 0;
    while (!in.atEnd()) {
        switch (in.readNext()) {
        case QXmlStreamReader::StartElement:
            // Counts stops that follow each other. Another element, such as the next gradient,
            // sets the count back to 0, so 201 stops in one gradient lose the last, while ten
            // gradients of 100 stay whole.
            stops = isOfKind(in.qualifiedName().toString(), "stop") ? stops + 1 : 0;
            if (const QString name = in.qualifiedName().toString();
                stops > MostStops || isForBrowsers(name) || (others != Others::Kept && isOnlyForOthers(name) && (others == Others::LeftOut || !isClipOrPattern(name)))) {
                // This also reads the matching end, so the branch for ends doesn't see it and the
                // written elements stay paired.
                in.skipCurrentElement();
                break;
            }
            out.writeStartElement(in.qualifiedName().toString());
            writeAttributes(out, in.qualifiedName().toString(), in.attributes(), std::exchange(isRoot, false));
            break;
        case QXmlStreamReader::EndElement:
            out.writeEndElement();
            break;
        case QXmlStreamReader::Characters:
            out.writeCharacters(in.text().toString());
            break;
        default: // instructions may name style sheets
            break;
        }
    }
    // A drawing that breaks off in the middle gives nothing, though its beginning has been written
    // already.
    return in.hasError() ? QByteArray() : result;
}

QByteArray selfContainedSvg(const QByteArray &svg)
{
    return selfContained(svg, Others::LeftOut);
}

static QSet<QString> setOf(const char *names)
{
    const QStringList all = QString::fromLatin1(names).split(QLatin1Char(' '));
    return { all.begin(), all.end() };
}

/// Elements that only draw, or tell something about the drawing. Browsers know many others that fetch or run something.
static bool isPassiveElement(const QString &name)
{
    static const QSet<QString> all = setOf(
        "a circle clipPath defs desc ellipse filter g hatch hatchpath image line linearGradient marker mask mesh "
        "meshgradient meshpatch meshrow metadata mpath path pattern polygon polyline radialGradient rect solidcolor stop style svg switch symbol text textPath title "
        "tref tspan use view");
    // The parts of filters, such as feBlend and feOffset, are known by their first letters instead
    // of a list.
    return all.contains(name) || name.startsWith(QLatin1String("fe"));
}

/// The same for their attributes. Those with a hyphen say how something looks.
static bool isPassiveAttribute(const QString &name)
{
    static const QSet<QString> all = setOf(
        "accumulate additive amplitude attributeName attributeType azimuth baseFrequency baseProfile begin bias by calcMode class clip clipPathUnits color cx cy d "
        "diffuseConstant direction display divisor dur dx dy edgeMode elevation end exponent fill filter filterRes filterUnits font fr from fx fy gradientTransform "
        "gradientUnits hatchContentUnits hatchTransform hatchUnits height id in in2 intercept isolation k1 k2 k3 k4 kernelMatrix kernelUnitLength kerning keyPoints "
        "keySplines keyTimes lang lengthAdjust limitingConeAngle marker markerHeight markerUnits markerWidth mask maskContentUnits maskUnits max media method min mode "
        "numOctaves offset opacity operator order orient origin overflow path pathLength patternContentUnits patternTransform patternUnits pitch points pointsAtX "
        "pointsAtY pointsAtZ preserveAlpha preserveAspectRatio primitiveUnits r radius refX refY repeatCount repeatDur requiredExtensions requiredFeatures restart result "
        "role rotate rx ry scale seed side slope spacing specularConstant specularExponent spreadMethod startOffset stdDeviation stitchTiles stroke style surfaceScale "
        "systemLanguage tableValues target targetX targetY textLength title to transform type values version viewBox visibility width x x1 x2 xChannelSelector y y1 y2 "
        "yChannelSelector z zoomAndPan");
    // Lets through "stroke-width" and "data-name"; "onclick" has no hyphen and isn't listed, so it
    // is dropped.
    return all.contains(name) || name.contains(QLatin1Char('-'));
}

/// Drawing programs keep notes in a drawing, which browsers pass over.
static bool isOfNotes(const QString &space)
{
    static const QRegularExpression notes(QStringLiteral("^http://(www\\.w3\\.org/1999/02/22-rdf|purl\\.org/dc/|(web\\.resource|creativecommons)\\.org/|"
                                                         "(www\\.inkscape|sodipodi\\.sourceforge|sodipodi)\\.|ns\\.adobe\\.com/)|^https?://(www\\.serif|(www\\.)?sketch|www\\.bohemiancoding)\\.com/"));
    return notes.match(space).hasMatch();
}

/// What browsers may have of it; empty when nothing.
static QString passiveValue(const QString &element, const QXmlStreamAttribute &attribute)
{
    const QString name = attribute.name().toString(), value = attribute.value().toString(), address = value.trimmed();
    const QStringRef space = attribute.namespaceUri();
    // Links of an "a" may lead to the web, as people follow them by a click. Everything else may
    // name a part of the drawing or carry a checked picture within itself.
    if (name == QLatin1String("href") && (space.isEmpty() || space == kLinks)) {
        const bool isClicked = element == QLatin1String("a") && address.startsWith(QLatin1String("http"));
        return isClicked || address.startsWith(QLatin1Char('#')) ? address : ownPicture(address, Packed::AsItIs);
    }
    // xml:space and xml:lang stay. xml:base would change where even "#part" leads, so it goes.
    if (space == QLatin1String("http://www.w3.org/XML/1998/namespace"))
        return name == QLatin1String("base") ? QString() : value;
    // attributeName says what a movement changes. A href there could replace an address after it
    // was checked.
    const bool changesAddress = name == QLatin1String("attributeName") && address.endsWith(QLatin1String("href"));
    return space.isEmpty() && isPassiveAttribute(name) && !changesAddress ? value : QString();
}

QByteArray passiveSvg(const QByteArray &svg)
{
    // What would lead outside, in attributes and style sheets alike. A backslash counts by itself,
    // as CSS can spell any word with it. The possessive *+ and ?+ matter: otherwise the search
    // would step back before the quote in url("#a"), find no "#" there and refuse a harmless
    // address.
    static const QRegularExpression outside(QStringLiteral("\\\\|@import|\\b(?:src|image|image-set)\\(|url\\(\\s*+[\"']?+\\s*+(?!#|data:image/(?:png|jpe?g|gif|webp|bmp)[;,])"), QRegularExpression::CaseInsensitiveOption);
    QXmlStreamReader in(svg);
    QByteArray result;
    QXmlStreamWriter out(&result);
    out.writeStartDocument();
    // Namespaces declared before the first element are put on that element by the writer, so those
    // of SVG need no prefix.
    out.writeDefaultNamespace(kDrawing);
    out.writeNamespace(kLinks, QStringLiteral("xlink"));
    bool isEmpty = true;
    while (!in.atEnd()) {
        const QXmlStreamReader::TokenType token = in.readNext();
        if (token == QXmlStreamReader::Characters)
            out.writeCharacters(in.text().toString());
        if (token == QXmlStreamReader::EndElement)
            out.writeEndElement();
        if (token != QXmlStreamReader::StartElement)
            continue;
        const QString name = in.name().toString(), space = in.namespaceUri().toString();
        const bool isNote = isOfNotes(space);
        // An element without a namespace is taken for SVG and written as such below. Unknown ones
        // go with all that is in them, and again the skip reads their end.
        if (!isNote && !((space.isEmpty() || space == kDrawing) && isPassiveElement(name))) {
            in.skipCurrentElement();
            continue;
        }
        isEmpty = false;
        out.writeStartElement(isNote ? space : kDrawing, name);
        for (const QXmlStreamAttribute &attribute : in.attributes()) {
            const QString owner = attribute.namespaceUri().toString();
            // An attribute without a namespace belongs to its element, so on a note it is part of
            // the note.
            const bool isOfNote = owner.isEmpty() ? isNote : isOfNotes(owner);
            const QString value = isOfNote ? attribute.value().toString() : passiveValue(name, attribute);
            // An attribute that isn't known is just left out, as its value is empty here. One that
            // is known but leads outside costs the whole drawing.
            if (!isOfNote && outside.match(value).hasMatch())
                return {};
            if (isOfNote || !value.isEmpty())
                out.writeAttribute(owner, attribute.name().toString(), value);
        }
        if (name != QLatin1String("style"))
            continue;
        // Browsers join the pieces of a style sheet, whatever lies between them.
        const QString rules = in.readElementText(QXmlStreamReader::SkipChildElements);
        // Checked as one joined text: "@im" and "port" around a comment or an element would pass
        // one by one. Reading the text has used up the end of the element, so it is written here.
        if (outside.match(rules).hasMatch())
            return {};
        out.writeCharacters(rules);
        out.writeEndElement();
    }
    return in.hasError() || isEmpty ? QByteArray() : result;
}

// ---------------------------------------------------------------------------------------------------------------- clips

namespace {

/// Walks through the drawing and begins another piece wherever other clips hold, and for each area with a pattern.
class Cutter {
public:
    // The order matters. An element may name a clip or pattern that comes later, so all ids and
    // classes are learned first, then what is clipped or filled by what, and only then are pieces
    // written. The last piece stays open until finish().
    explicit Cutter(const SvgNode &root)
        : m_root(root)
        , m_looks(root)
    {
        learn(root);
        learnClips(root);
        for (const SvgNode &child : root.children)
            walk(child);
        finish();
    }
    std::vector<ClippedSvg> pieces;

private:
    // Past this number add() puts everything left into pieces without clips, which keeps the
    // drawing complete at a bounded cost. Patterns may go on to ten times as many.
    static constexpr size_t MostPieces = 500;

    /// How a pattern fills an element.
    struct Filled {
        const SvgNode *pattern;
        double opacity;
        // The element becomes a clip for its pattern, so its fill-rule is kept to serve there as
        // clip-rule.
        QString rule;
        bool hasLines;
    };

    void learn(const SvgNode &node)
    {
        // Where an id occurs twice, the later element replaces the earlier one.
        if (const QString id = node.attribute(QStringLiteral("id")); !id.isEmpty())
            m_byId.insert(id, &node);
        if (node.kind() == QLatin1String("style")) {
            m_styles.append(&node);
            // ".a, .b { clip-path: url(#c) }" is split into its selectors and its body; clipIn
            // finds "c" in the body, and both "a" and "b" then lead to "c" in m_clipOfClass.
            static const QRegularExpression rule(QStringLiteral("([^{}]+)\\{([^{}]*)\\}")), name(QStringLiteral("\\.([\\w-]+)"));
            for (const SvgNode &words : node.children) {
                for (auto rules = rule.globalMatch(words.text); rules.hasNext();) {
                    const QRegularExpressionMatch found = rules.next();
                    const QString clip = clipIn(found.captured(2));
                    for (auto names = name.globalMatch(found.captured(1)); !clip.isEmpty() && names.hasNext();)
                        m_clipOfClass.insert(names.next().captured(1), clip);
                }
            }
        }
        for (const SvgNode &child : node.children)
            learn(child);
    }

    static QString clipIn(const QString &style)
    {
        static const QRegularExpression clip(QStringLiteral("(?:clip-path|mask)\\s*:\\s*url\\(\\s*[\"']?#([^)\"']+)"));
        return clip.match(style).captured(1).trimmed();
    }

    /// Null when none is said, or one that doesn't exist.
    const SvgNode *findClip(const SvgNode &node) const
    {
        // The attribute is dressed up as a line of style, so that one expression reads both. The
        // first clip found counts, in the order clip-path, mask, style, classes.
        QString id = clipIn(QStringLiteral("clip-path:") + node.attribute(QStringLiteral("clip-path")));
        if (id.isEmpty())
            id = clipIn(QStringLiteral("mask:") + node.attribute(QStringLiteral("mask")));
        if (id.isEmpty())
            id = clipIn(node.attribute(QStringLiteral("style")));
        for (const QString &name : node.attribute(QStringLiteral("class")).split(QLatin1Char(' '))) {
            if (id.isEmpty())
                id = m_clipOfClass.value(name);
        }
        const SvgNode *clip = m_byId.value(id);
        return clip && isClip(clip->name) ? clip : nullptr;
    }

    /// What fills the last element of the path; null for colours and the like.
    const SvgNode *findPattern(const std::vector<const SvgNode *> &path) const
    {
        // Only these kinds can be filled by a pattern here. The fill may stand on a group further
        // out, which is why the whole path is needed.
        static const QStringList areas { QStringLiteral("path"), QStringLiteral("rect"), QStringLiteral("circle"), QStringLiteral("ellipse"),
            QStringLiteral("polygon"), QStringLiteral("polyline"), QStringLiteral("text") };
        static const QRegularExpression address(QStringLiteral("^url\\(\\s*[\"']?#([^)\"']+)"));
        if (!areas.contains(path.back()->kind()))
            return nullptr;
        const SvgNode *pattern = m_byId.value(address.match(m_looks.inherited(path, QStringLiteral("fill"))).captured(1).trimmed());
        return pattern && isOfKind(pattern->name, "pattern") ? pattern : nullptr;
    }

    /// Whether there is one on it or in it, or a pattern.
    bool learnClips(const SvgNode &node)
    {
        // m_path leads from the root to the node while it is looked at, for looks that are
        // inherited. Each push has its pop, or siblings would inherit from each other.
        m_path.push_back(&node);
        const bool isFound = learnClipsOfPath(node);
        m_path.pop_back();
        return isFound;
    }

    bool learnClipsOfPath(const SvgNode &node)
    {
        const SvgNode *clip = node.name.isEmpty() ? nullptr : findClip(node);
        if (clip)
            m_clipOf.insert(&node, clip);
        bool isInside = false;
        // |= calls learnClips for each child even after one was found. A shortcut with || would
        // leave the clips of later children unlearned.
        for (const SvgNode &child : node.children)
            isInside |= learnClips(child);
        if (isInside)
            m_withClipsInside.insert(&node);
        const SvgNode *pattern = node.name.isEmpty() ? nullptr : findPattern(m_path);
        if (pattern)
            m_patternOf.insert(&node, { pattern, opacityOf(m_path), m_looks.inherited(m_path, QStringLiteral("fill-rule")), !m_looks.inherited(m_path, QStringLiteral("stroke")).isEmpty() });
        return clip || isInside || pattern;
    }

    static bool isPainted(const SvgNode &node)
    {
        static const QStringList unseen { QStringLiteral("defs"), QStringLiteral("style"), QStringLiteral("linearGradient"),
            QStringLiteral("radialGradient"), QStringLiteral("symbol"), QStringLiteral("title"), QStringLiteral("desc"), QStringLiteral("metadata") };
        // Gradients, symbols and other definitions aren't drawn where they stand; addNamed brings
        // them into a piece when something in it names them.
        return !node.name.isEmpty() && !isClipOrPattern(node.name) && !unseen.contains(node.kind());
    }

    void walk(const SvgNode &node)
    {
        if (!isPainted(node) || !Budget::take(0)) // thousands may follow that have no room either
            return;
        const int outer = m_clips.size();
        // A clip that is itself clipped adds its own clip as well, and so on, five at most, so
        // that clips which name each other in a circle come to an end.
        int most = 5; // clips may be clipped, too
        for (const SvgNode *clip = m_clipOf.value(&node); clip && most--; clip = m_clipOf.value(clip))
            m_clips.append(clipOn(node, *clip));
        // The pattern goes first, as a piece of its own, and the lines of the element are then
        // drawn over it with the fill taken out.
        if (m_patternOf.contains(&node)) {
            if (pieces.size() < 10 * MostPieces) // walls and lawns are many and small
                addPattern(node, m_patternOf.value(&node));
            SvgNode lines = node;
            lines.set(QStringLiteral("fill"), QStringLiteral("none"));
            if (m_patternOf.value(&node).hasLines)
                add(lines);
        } else if (!m_withClipsInside.contains(&node)) {
            // Nothing in it has a clip or pattern, so it is written in one go. Otherwise the group
            // only stands around its children, and each child finds its own piece.
            add(node);
        } else {
            m_around.append(&node);
            for (const SvgNode &child : node.children)
                walk(child);
            m_around.removeLast();
        }
        // Clips of this element end with it. Those of the groups outside stay for its siblings.
        m_clips.resize(outer);
    }

    double opacityOf(const std::vector<const SvgNode *> &path) const
    {
        const auto number = [](const QString &text) { return text.isEmpty() ? 1 : qBound(0.0, svgLength(text, 1, 1), 1.0); };
        double opacity = number(m_looks.inherited(path, QStringLiteral("fill-opacity")));
        // fill-opacity is inherited and so counts once, while opacity counts anew on each level: a
        // fill-opacity of 0.5 in a group with opacity 0.5 gives 0.25.
        for (size_t level = 0; level < path.size(); ++level)
            opacity *= number(m_looks.own(path, level, QStringLiteral("opacity")));
        return opacity;
    }

    void addPattern(const SvgNode &node, const Filled &filled)
    {
        // Patterns may take from others what they don't say themselves.
        SvgNode all = *filled.pattern;
        const SvgNode *other = filled.pattern;
        // The nearest pattern wins, because only missing attributes are filled in: one with a
        // width that leads to another with width and height takes just the height. Its content is
        // taken only while there are no elements yet. Ten steps end a circle.
        for (int most = 10; most && (other = m_byId.value(other->address().mid(1))) && isOfKind(other->name, "pattern"); --most) {
            for (const auto &attribute : other->attributes) {
                if (all.attribute(attribute.first).isNull())
                    all.attributes.append(attribute);
            }
            const bool isEmpty = std::all_of(all.children.begin(), all.children.end(), [](const SvgNode &child) { return child.name.isEmpty(); });
            if (isEmpty)
                all.children = other->children;
        }
        const auto number = [&all](const char *name) { return svgLength(all.attribute(QLatin1String(name)), SvgFontSize, 1); };
        SvgPattern tile;
        tile.area = { number("x"), number("y"), number("width"), number("height") };
        // A pattern without width or height paints nothing, and there is no need to end the
        // current piece for it.
        if (tile.area.isEmpty())
            return;
        // The two defaults of SVG differ: the tile is a share of the element's box unless told
        // otherwise, but its content is in ordinary units unless told otherwise. Hence one test by
        // != and one by ==.
        tile.isShareOfBox = all.attribute(QStringLiteral("patternUnits")) != QLatin1String("userSpaceOnUse");
        tile.hasContentInBox = all.attribute(QStringLiteral("patternContentUnits")) == QLatin1String("objectBoundingBox");
        // The four numbers are read as two points: "0 0 10 20" has its corner at 0, 0 and the size
        // 10 by 20.
        if (SvgNumbers box(all.attribute(QStringLiteral("viewBox"))); !box.atEnd()) {
            const QPointF corner = box.point(), size = box.point();
            tile.viewBox = { corner, QSizeF(size.x(), size.y()) };
        }
        tile.opacity = filled.opacity;
        tile.own = svgTransform(all, "patternTransform");
        tile.around = svgTransform(node);
        // From the innermost group outwards, as a point goes through the element's own transform
        // first and through that of the outermost group last.
        for (auto group = m_around.rbegin(); group != m_around.rend(); ++group)
            tile.around *= svgTransform(**group);

        // What was drawn so far has to lie beneath the pattern, so its piece ends here.
        finish();
        ClippedSvg piece;
        piece.pattern = tile;
        SvgNode shape = node;
        // clipOn places the element with its transform already. Left on the shape it would count
        // twice, and a shift by 10 would become one by 20.
        shape.attributes.erase(std::remove_if(shape.attributes.begin(), shape.attributes.end(), [](const auto &attribute) {
            return attribute.first == QLatin1String("transform") || attribute.first == QLatin1String("clip-rule");
        }), shape.attributes.end());
        shape.attributes.append({ QStringLiteral("clip-rule"), filled.rule });
        piece.clips = m_clips;
        piece.clips.append(clipOn(node, { QStringLiteral("clipPath"), {}, {}, { shape } }));
        SvgNode content { node.groupName(), {}, {}, all.children };
        // Only what says how the content looks moves to the group. Place, size and
        // patternTransform are in the tile already.
        static const QRegularExpression look(QStringLiteral("^(fill|stroke|opacity|style|class|font|color)"));
        for (const auto &attribute : all.attributes) {
            if (look.match(attribute.first).hasMatch())
                content.attributes.append(attribute);
        }
        // Before whole(), which puts the definitions gathered up to then into the markup.
        addAllNamed(content);
        QByteArray markup;
        write(markup, content);
        piece.markup = whole(markup);
        pieces.push_back(std::move(piece));
    }

    void add(const SvgNode &node)
    {
        const QVector<SvgClip> clips = pieces.size() < MostPieces ? m_clips : QVector<SvgClip>();
        // Neighbours under the same clips share a piece. Going back to no clips also begins
        // another one, since the order of painting must hold.
        if (clips != m_piece.clips) {
            finish();
            m_piece.clips = clips;
        }
        // Groups that stay open aren't written again. With g1 and g2 open and an element inside g1
        // and g3, common is 1: g2 is closed and g3 is opened.
        int common = 0;
        while (common < std::min(m_open.size(), m_around.size()) && m_open[common] == m_around[common])
            ++common;
        closeTo(common);
        while (m_open.size() < m_around.size()) {
            m_open.append(m_around[m_open.size()]);
            writeStart(m_piece.markup, *m_open.last());
            addNamed(*m_open.last());
        }
        write(m_piece.markup, node);
        addAllNamed(node);
    }

    void closeTo(int level)
    {
        while (m_open.size() > level)
            m_piece.markup += "</" + m_open.takeLast()->name.toUtf8() + '>';
    }

    void finish()
    {
        closeTo(0);
        // Called twice in a row, the second call adds no piece, as nothing has been written since.
        if (!m_piece.markup.isEmpty()) {
            m_piece.markup = whole(m_piece.markup);
            pieces.push_back(std::move(m_piece));
        }
        // Clears the clips too, so the next add() under clips sees a difference and sets them
        // again.
        m_piece = {};
    }

    /// With the gradients, pictures and the like that were named since the last time. Empty when no Budget has room for it:
    /// thousands of pieces may need one large thing.
    QByteArray whole(const QByteArray &content)
    {
        constexpr int Tag = 10, NumbersOfStep = 2, BytesOfStep = 50; // a picture's bytes are read sooner than outlines
        QByteArray markup;
        writeStart(markup, m_root);
        // Each piece is a whole drawing with the root's own attributes, so it needs all style
        // sheets again for its classes.
        for (const SvgNode *style : m_styles)
            write(markup, *style);
        markup += "<defs>" + m_definitions + "</defs>" + content + "</" + m_root.name.toUtf8() + '>';
        // The next piece stands alone and must get its own copy of what it names, even if this one
        // had the same.
        m_definitions.clear();
        m_defined.clear();
        // A weight for the work of drawing it: 100 "<", 1000 spaces and 10000 bytes take 1000 +
        // 500 + 200 = 1700 from the Budget.
        return Budget::take(markup.count('<') * int64_t(Tag) + markup.count(' ') / NumbersOfStep + markup.size() / BytesOfStep) ? markup : QByteArray();
    }

    void addAllNamed(const SvgNode &node)
    {
        addNamed(node);
        for (const SvgNode &child : node.children)
            addAllNamed(child);
    }

    void addNamed(const SvgNode &node)
    {
        static const QRegularExpression address(QStringLiteral("#([^)\"']+)"));
        for (const auto &[key, value] : node.attributes) {
            const bool isAddress = key == QLatin1String("href") || key.endsWith(QLatin1String(":href"));
            // An href counts when it begins with "#", any other attribute when it has a url( in
            // it, which includes style.
            if (!(isAddress ? value.startsWith(QLatin1Char('#')) : value.contains(QLatin1String("url("))))
                continue;
            for (auto all = address.globalMatch(value); all.hasNext();) {
                const SvgNode *named = m_byId.value(all.next().captured(1).trimmed());
                if (!named || isClipOrPattern(named->name) || m_defined.contains(named))
                    continue;
                // Marked before its own needs are followed, so that two things which name each
                // other don't go on for ever.
                m_defined.insert(named);
                addAllNamed(*named); // what it needs comes first
                write(m_definitions, *named);
            }
        }
    }

    /// Around an element, in its own units.
    QRectF boxOf(const SvgNode &node)
    {
        // The box is wanted in the units in which the element is drawn, so its own transform must
        // not move it.
        SvgNode still = node;
        for (auto &[key, value] : still.attributes) {
            if (key == QLatin1String("transform"))
                value.clear();
        }
        QByteArray markup;
        writeShape(markup, still);
        addAllNamed(still);
        return svgOutline(whole(markup), QRectF(0, 0, 100, 100)).boundingRect();
    }

    SvgClip clipOn(const SvgNode &clipped, const SvgNode &clip)
    {
        SvgClip made;
        // A mask gets an outline as well, of the form of all that is in it; its picture with
        // colours comes beside that.
        made.outline = drawingOf(clipped, clip, false);
        if (isOfKind(clip.name, "mask")) {
            static const QRegularExpression alpha(QStringLiteral("mask-type\\s*:\\s*alpha"));
            made.mask = drawingOf(clipped, clip, true);
            // Masks work by brightness unless mask-type says alpha, which may stand in the
            // attribute or in the style.
            made.isByAlpha = clip.attribute(QStringLiteral("mask-type")) == QLatin1String("alpha") || clip.attribute(QStringLiteral("style")).contains(alpha);
        }
        return made;
    }

    /// The clip as it lies on that element: with its own look, or filled.
    QByteArray drawingOf(const SvgNode &clipped, const SvgNode &clip, bool hasLook)
    {
        // whole() empties both, here and within boxOf, and the piece that is still being written
        // would lose what it needs. They are put aside and brought back at the end.
        QByteArray definitions = std::exchange(m_definitions, {}); // of the piece that is being written
        QSet<const SvgNode *> defined = std::exchange(m_defined, {});
        QByteArray content;
        int levels = 0;
        const auto place = [&](const SvgNode &node) {
            const QString group = QStringLiteral("g"), transform = QStringLiteral("transform");
            // For a mask the groups around give only their place, as their colours must not tint
            // it. For an outline they keep what shapes letters, such as the font.
            writeStart(content, hasLook ? SvgNode { group, {}, { { transform, node.attribute(transform) } }, {} } : formOf(node, group));
            ++levels;
        };
        for (const SvgNode *node : m_around)
            place(*node);
        place(clipped);
        if (clip.attribute(isOfKind(clip.name, "mask") ? QStringLiteral("maskContentUnits") : QStringLiteral("clipPathUnits")) == QLatin1String("objectBoundingBox")) {
            // In these units 1 is the whole box. For a box at 10, 20 of 100 by 50, the point 0.5,
            // 0.5 lands at 60, 45.
            const QRectF box = boxOf(clipped);
            const auto number = [](double value) { return QByteArray::number(value, 'g', 10); };
            content += "<g transform=\"translate(" + number(box.x()) + ' ' + number(box.y()) + ") scale(" + number(box.width()) + ' ' + number(box.height()) + ")\">";
            ++levels;
        }
        if (hasLook) {
            SvgNode group = clip;
            // Under its own name write() would pass over it, as it does over all clips and masks.
            group.name = clip.groupName();
            write(content, group);
        } else {
            place(clip);
            for (const SvgNode &shape : clip.children)
                writeShape(content, shape);
        }
        // After boxOf, which calls whole() and would have used up these definitions for its own
        // drawing.
        addAllNamed(clip);
        const QByteArray drawing = whole(content + QByteArray("</g>").repeated(levels));
        m_definitions = std::move(definitions);
        m_defined = std::move(defined);
        return drawing;
    }

    /// Without the look, which doesn't count for clips. That of letters does.
    static SvgNode formOf(const SvgNode &node, const QString &name)
    {
        static const QRegularExpression look(QStringLiteral("^(fill.*|stroke.*|opacity|clip-path|mask)$"));
        // "font-size:9;fill:red" keeps "font-size:9;". The look behind keeps the match from
        // starting in the middle of a longer name.
        static const QRegularExpression lookInStyle(QStringLiteral("(?<![\\w-])(fill|stroke|opacity|clip-path|mask)[\\w-]*\\s*:[^;]*"));
        // All that remains is painted black without lines, so the ink shows the area that the clip
        // lets through.
        SvgNode form { name, {}, { { QStringLiteral("fill"), QStringLiteral("black") }, { QStringLiteral("stroke"), QStringLiteral("none") } }, {} };
        for (const auto &[key, value] : node.attributes) {
            // The clip is painted as an ordinary area here, and there its clip-rule takes effect
            // as fill-rule. The fill-rule that it had is dropped with the look.
            if (!look.match(key).hasMatch())
                form.attributes.append({ key == QLatin1String("clip-rule") ? QStringLiteral("fill-rule") : key, key == QLatin1String("style") ? QString(value).remove(lookInStyle) : value });
        }
        return form;
    }

    static void writeShape(QByteArray &out, const SvgNode &node)
    {
        if (node.name.isEmpty())
            return write(out, node);
        // An image clips by its frame, whatever it shows: as a rect it keeps x, y, width and
        // height.
        const QString name = isOfKind(node.name, "image") ? QString(node.name).replace(QLatin1String("image"), QLatin1String("rect")) : node.name;
        writeStart(out, formOf(node, name));
        for (const SvgNode &child : node.children)
            writeShape(out, child);
        out += "</" + name.toUtf8() + '>';
    }

    static void write(QByteArray &out, const SvgNode &node)
    {
        if (node.name.isEmpty()) {
            // The reader has resolved the entities, so "&" and the like must be escaped again.
            out += node.text.toHtmlEscaped().toUtf8();
            return;
        }
        if (isClipOrPattern(node.name))
            return;
        writeStart(out, node);
        for (const SvgNode &child : node.children)
            write(out, child);
        out += "</" + node.name.toUtf8() + '>';
    }

    // The maps below hold pointers into this tree, so it must neither change nor go away while the
    // Cutter works.
    const SvgNode &m_root;
    const SvgStyles m_looks;
    QHash<QString, const SvgNode *> m_byId;
    QHash<QString, QString> m_clipOfClass;
    // Has clips as keys too, where they are clipped themselves; walk() follows that chain.
    QHash<const SvgNode *, const SvgNode *> m_clipOf;
    QHash<const SvgNode *, Filled> m_patternOf;
    std::vector<const SvgNode *> m_path; ///< while learning
    QSet<const SvgNode *> m_withClipsInside;
    QVector<const SvgNode *> m_styles;
    QVector<const SvgNode *> m_around; ///< of the place of the walk, without the root
    QVector<SvgClip> m_clips; ///< that hold there
    ClippedSvg m_piece;
    QVector<const SvgNode *> m_open; ///< in the piece
    QByteArray m_definitions; ///< that the piece needs
    // What m_definitions has already. The two are emptied, put aside and brought back together.
    QSet<const SvgNode *> m_defined;
};

}

/// The renderer believes the attributes of an element more than its style, and forgets the colour that a class gives as soon as an
/// attribute says anything else of a fill or line: so all of it stands in attributes.
/// end: of the time that others' rules may take; what comes later looks as its own attributes say.
static void letStylesRule(SvgNode &node, const SvgStyles &styles, std::vector<const SvgNode *> &path, double end)
{
    // Checked on each node, so the walk ends soon after the time is up, wherever it is.
    if (Budget::worked() > end)
        return;
    static const QRegularExpression look(QStringLiteral("^(fill|stroke|stop|opacity|color|font-|text-anchor|display|visibility)"));
    path.push_back(&node);
    const QMap<QString, QString> style = node.name.isEmpty() ? QMap<QString, QString>() : styles.styleOf(path);
    for (auto said = style.begin(); said != style.end(); ++said) {
        if (!look.match(said.key()).hasMatch())
            continue;
        // With "fill:red" in a rule, fill="blue" becomes red in place, and an element without a
        // fill gets one. Writing it beside the old one would give the attribute twice.
        const auto same = std::find_if(node.attributes.begin(), node.attributes.end(), [&said](const auto &each) { return each.first == said.key(); });
        if (same == node.attributes.end())
            node.attributes.append({ said.key(), said.value() });
        else
            same->second = said.value();
    }
    for (SvgNode &child : node.children)
        letStylesRule(child, styles, path, end);
    path.pop_back();
}

QByteArray completedSvg(const QByteArray &svg)
{
    // Finds "marker" at the start of a name, with or without a prefix. It may find too much, which
    // costs only time.
    const auto hasAny = [&svg](const QByteArray &kind) { return svg.contains('<' + kind) || svg.contains(':' + kind); };
    const bool hasInner = svg.indexOf("<svg") != svg.lastIndexOf("<svg");
    // Most of the work is spared when no step has anything to do, and the drawing goes back as it
    // came.
    if (!hasAny("marker") && !hasAny("text") && !hasAny("use") && !hasInner && !svg.contains("gradientTransform") && !svg.contains("style"))
        return svg;
    // Markers and symbols must still be there, as the steps below read them from the tree.
    QXmlStreamReader in(selfContained(svg, Others::Kept));
    in.setNamespaceProcessing(false);
    SvgNode document;
    readChildren(in, document);
    std::vector<const SvgNode *> path;
    constexpr double Patience = 5;
    // Styles go first, so that the later steps meet elements whose look stands in attributes.
    letStylesRule(document, SvgStyles(document), path, Budget::worked() + Patience);
    placeUses(document);
    if (svg.contains("gradientTransform"))
        placeGradients(document);
    placeTexts(document);
    return drawMarkers(document);
}

std::vector<ClippedSvg> clippedPieces(const QByteArray &svg)
{
    QXmlStreamReader in(selfContained(svg, Others::ClipsAndPatternsKept));
    in.setNamespaceProcessing(false);
    SvgNode document;
    readChildren(in, document);
    for (const SvgNode &root : document.children) {
        // Nodes without a name are text, such as line breaks around the root. A drawing that could
        // not be read has no element and gives no pieces.
        if (!root.name.isEmpty())
            return Cutter(root).pieces;
    }
    return {};
}

}
