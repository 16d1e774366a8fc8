#include "core/paint/svg_content.h"

#include "core/paint/svg_markers.h"
#include "core/paint/svg_text.h"
#include "core/paint/svg_tree.h"
#include "core/paint/variant_image.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace zpt {

/// Another SVG inside could name files in its turn, so only pixels count.
static bool isOwnPicture(const QString &address)
{
    const int data = address.indexOf(QLatin1String("base64,"));
    if (!address.startsWith(QLatin1String("data:")) || data < 0)
        return false;
    const auto bytes = QByteArray::fromBase64(address.midRef(data + 7).toLatin1());
    const VariantImage picture = VariantImage::fromRawData(bytes);
    return picture.isRaster() && !picture.isNull();
}

static bool staysInside(const QXmlStreamAttribute &attribute)
{
    const QStringRef name = attribute.qualifiedName();
    if (name != QLatin1String("href") && !name.endsWith(QLatin1String(":href")))
        return true;
    const QString address = attribute.value().trimmed().toString();
    return address.startsWith(QLatin1Char('#')) || isOwnPicture(address);
}

static bool isClip(const QString &element)
{
    return element == QLatin1String("clipPath") || element.endsWith(QLatin1String(":clipPath"));
}

/// What only tells how others look. The renderer doesn't know these, and would paint what is in them.
static bool isOnlyForOthers(const QXmlStreamReader &element)
{
    static const QStringList names { QStringLiteral("clipPath"), QStringLiteral("mask"), QStringLiteral("pattern"), QStringLiteral("marker") };
    return names.contains(element.qualifiedName().toString().section(QLatin1Char(':'), -1));
}

enum class Others { Kept, ClipsKept, LeftOut };

static QByteArray selfContained(const QByteArray &svg, Others others)
{
    // Reading and writing it anew resolves entities, and leaves no way to hide an address from us that the renderer sees.
    QXmlStreamReader in(svg);
    in.setNamespaceProcessing(false);
    QByteArray result;
    QXmlStreamWriter out(&result);
    while (!in.atEnd()) {
        switch (in.readNext()) {
        case QXmlStreamReader::StartElement:
            if (others != Others::Kept && isOnlyForOthers(in) && (others == Others::LeftOut || !isClip(in.qualifiedName().toString()))) {
                in.skipCurrentElement();
                break;
            }
            out.writeStartElement(in.qualifiedName().toString());
            for (const QXmlStreamAttribute &attribute : in.attributes()) {
                if (staysInside(attribute))
                    out.writeAttribute(attribute.qualifiedName().toString(), attribute.value().toString());
            }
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
    return in.hasError() ? QByteArray() : result;
}

QByteArray selfContainedSvg(const QByteArray &svg)
{
    return selfContained(svg, Others::LeftOut);
}

// ---------------------------------------------------------------------------------------------------------------- clips

namespace {

/// Walks through the drawing and begins another piece wherever other clips hold.
class Cutter {
public:
    explicit Cutter(const SvgNode &root)
        : m_root(root)
    {
        learn(root);
        learnClips(root);
        for (const SvgNode &child : root.children)
            walk(child);
        finish();
    }
    std::vector<ClippedSvg> pieces;

private:
    static constexpr size_t MostPieces = 500;

    void learn(const SvgNode &node)
    {
        if (const QString id = node.attribute(QStringLiteral("id")); !id.isEmpty())
            m_byId.insert(id, &node);
        if (node.kind() == QLatin1String("style")) {
            m_styles.append(&node);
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
        static const QRegularExpression clip(QStringLiteral("clip-path\\s*:\\s*url\\(\\s*[\"']?#([^)\"']+)"));
        return clip.match(style).captured(1).trimmed();
    }

    /// Null when none is said, or one that doesn't exist.
    const SvgNode *findClip(const SvgNode &node) const
    {
        QString id = clipIn(QStringLiteral("clip-path:") + node.attribute(QStringLiteral("clip-path")));
        if (id.isEmpty())
            id = clipIn(node.attribute(QStringLiteral("style")));
        for (const QString &name : node.attribute(QStringLiteral("class")).split(QLatin1Char(' '))) {
            if (id.isEmpty())
                id = m_clipOfClass.value(name);
        }
        const SvgNode *clip = m_byId.value(id);
        // Shares of a box that only the renderer knows
        const bool isRelative = clip && clip->attribute(QStringLiteral("clipPathUnits")) == QLatin1String("objectBoundingBox");
        return clip && isClip(clip->name) && !isRelative ? clip : nullptr;
    }

    /// Whether there is one on it or in it.
    bool learnClips(const SvgNode &node)
    {
        const SvgNode *clip = node.name.isEmpty() ? nullptr : findClip(node);
        if (clip)
            m_clipOf.insert(&node, clip);
        bool isInside = false;
        for (const SvgNode &child : node.children)
            isInside |= learnClips(child);
        if (isInside)
            m_withClipsInside.insert(&node);
        return clip || isInside;
    }

    static bool isPainted(const SvgNode &node)
    {
        static const QStringList unseen { QStringLiteral("defs"), QStringLiteral("style"), QStringLiteral("linearGradient"),
            QStringLiteral("radialGradient"), QStringLiteral("symbol"), QStringLiteral("title"), QStringLiteral("desc"), QStringLiteral("metadata") };
        return !node.name.isEmpty() && !isClip(node.name) && !unseen.contains(node.kind());
    }

    void walk(const SvgNode &node)
    {
        if (!isPainted(node))
            return;
        const int outer = m_clips.size();
        int most = 5; // clips may be clipped, too
        for (const SvgNode *clip = m_clipOf.value(&node); clip && most--; clip = m_clipOf.value(clip))
            m_clips.append(drawingOf(node, *clip));
        if (!m_withClipsInside.contains(&node)) {
            add(node);
        } else {
            m_around.append(&node);
            for (const SvgNode &child : node.children)
                walk(child);
            m_around.removeLast();
        }
        m_clips.resize(outer);
    }

    void add(const SvgNode &node)
    {
        const QVector<QByteArray> clips = pieces.size() < MostPieces ? m_clips : QVector<QByteArray>();
        if (clips != m_piece.clips) {
            finish();
            m_piece.clips = clips;
        }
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
        if (!m_piece.markup.isEmpty()) {
            m_piece.markup = whole(m_piece.markup);
            pieces.push_back(std::move(m_piece));
        }
        m_piece = {};
    }

    /// With the gradients, pictures and the like that were named since the last time.
    QByteArray whole(const QByteArray &content)
    {
        QByteArray markup;
        writeStart(markup, m_root);
        for (const SvgNode *style : m_styles)
            write(markup, *style);
        markup += "<defs>" + m_definitions + "</defs>" + content + "</" + m_root.name.toUtf8() + '>';
        m_definitions.clear();
        m_defined.clear();
        return markup;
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
            if (!(isAddress ? value.startsWith(QLatin1Char('#')) : value.contains(QLatin1String("url("))))
                continue;
            for (auto all = address.globalMatch(value); all.hasNext();) {
                const SvgNode *named = m_byId.value(all.next().captured(1).trimmed());
                if (!named || isClip(named->name) || m_defined.contains(named))
                    continue;
                m_defined.insert(named);
                addAllNamed(*named); // what it needs comes first
                write(m_definitions, *named);
            }
        }
    }

    /// The clip as it lies on that element, filled.
    QByteArray drawingOf(const SvgNode &clipped, const SvgNode &clip)
    {
        QByteArray definitions = std::exchange(m_definitions, {}); // of the piece that is being written
        QSet<const SvgNode *> defined = std::exchange(m_defined, {});
        QByteArray content;
        int levels = 0;
        const auto place = [&](const SvgNode &node) {
            const QString transform = node.attribute(QStringLiteral("transform"));
            if (transform.isEmpty())
                return;
            content += "<g transform=\"" + transform.toHtmlEscaped().toUtf8() + "\">";
            ++levels;
        };
        for (const SvgNode *node : m_around)
            place(*node);
        place(clipped);
        place(clip);
        for (const SvgNode &shape : clip.children)
            writeShape(content, shape);
        addAllNamed(clip);
        const QByteArray drawing = whole(content + QByteArray("</g>").repeated(levels));
        m_definitions = std::move(definitions);
        m_defined = std::move(defined);
        return drawing;
    }

    /// Without the look, which doesn't count for clips.
    static void writeShape(QByteArray &out, const SvgNode &node)
    {
        static const QRegularExpression look(QStringLiteral("^(fill.*|stroke.*|opacity|style|class|clip-path)$"));
        SvgNode shape { node.name, {}, {}, {} };
        for (const auto &[key, value] : node.attributes) {
            if (!look.match(key).hasMatch())
                shape.attributes.append({ key == QLatin1String("clip-rule") ? QStringLiteral("fill-rule") : key, value });
        }
        if (node.name.isEmpty())
            return write(out, node);
        writeStart(out, shape);
        for (const SvgNode &child : node.children)
            writeShape(out, child);
        out += "</" + node.name.toUtf8() + '>';
    }

    static void write(QByteArray &out, const SvgNode &node)
    {
        if (node.name.isEmpty()) {
            out += node.text.toHtmlEscaped().toUtf8();
            return;
        }
        if (isClip(node.name))
            return;
        writeStart(out, node);
        for (const SvgNode &child : node.children)
            write(out, child);
        out += "</" + node.name.toUtf8() + '>';
    }

    const SvgNode &m_root;
    QHash<QString, const SvgNode *> m_byId;
    QHash<QString, QString> m_clipOfClass;
    QHash<const SvgNode *, const SvgNode *> m_clipOf;
    QSet<const SvgNode *> m_withClipsInside;
    QVector<const SvgNode *> m_styles;
    QVector<const SvgNode *> m_around; ///< of the place of the walk, without the root
    QVector<QByteArray> m_clips; ///< that hold there
    ClippedSvg m_piece;
    QVector<const SvgNode *> m_open; ///< in the piece
    QByteArray m_definitions; ///< that the piece needs
    QSet<const SvgNode *> m_defined;
};

}

QByteArray completedSvg(const QByteArray &svg)
{
    const auto hasAny = [&svg](const QByteArray &kind) { return svg.contains('<' + kind) || svg.contains(':' + kind); };
    if (!hasAny("marker") && !hasAny("text"))
        return svg;
    QXmlStreamReader in(selfContained(svg, Others::Kept));
    in.setNamespaceProcessing(false);
    SvgNode document;
    readChildren(in, document);
    placeTexts(document);
    return drawMarkers(document);
}

std::vector<ClippedSvg> clippedPieces(const QByteArray &svg)
{
    QXmlStreamReader in(selfContained(svg, Others::ClipsKept));
    in.setNamespaceProcessing(false);
    SvgNode document;
    readChildren(in, document);
    for (const SvgNode &root : document.children) {
        if (!root.name.isEmpty())
            return Cutter(root).pieces;
    }
    return {};
}

}
