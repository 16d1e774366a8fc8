/*
 * Rewrites a presentation package in memory so that its first slide keeps its colours and fonts
 * under another theme. withOwnLook gathers the colour mapping, colours and fonts of master, layout
 * and slide into one Look, then writes them as plain values into the slide, its layout and master,
 * the table styles, diagrams and default text. withThemeInCharts does less: it gives charts the
 * theme of an agent as an override part. Both copy the package part by part into a new one, pass
 * charts through addWithTheme, and hand back the bytes they were given when the package can't be
 * read or written.
 */
#include "vyn/io/clipboard/keep_look.h"

#include "core/chart/markup_node.h"
#include "core/drawing/theme_agent.h"
#include "core/markup/dml.h"
#include "core/markup/xml_reader.h"

#include <QBuffer>
#include <QHash>
#include <QRegularExpression>
#include <QUuid>

using namespace xml::literals;

namespace {

// A colour takes two steps: mapping turns the name that a shape uses into one of the theme, and
// colors turns that into digits, as in bg1 to lt1 to FFFFFF. Fonts take one step, from "+mn-lt" to
// a typeface.
struct Look {
    QHash<QByteArray, QByteArray> colors; ///< by the names of the theme, as six digits
    QHash<QByteArray, QByteArray> mapping; ///< from the names that shapes use
    QHash<QByteArray, QByteArray> fonts; ///< "+mj-lt" and the like
};

QByteArray bytesOf(const QString &text) { return text.toUtf8(); }

void readColors(xml::Reader &reader, Look &look)
{
    for (xml::Children color(reader); color.next();) {
        const QByteArray name = QByteArray(reader.localName().data(), int(reader.localName().size()));
        // A system colour has a name such as windowText in val and its digits in lastClr, so
        // lastClr goes first. Plain colours have their digits in val.
        for (xml::Children value(reader); value.next();)
            look.colors.insert(name, bytesOf(reader.has("lastClr"_x) ? reader.string("lastClr"_x) : reader.string("val"_x)));
    }
}

void readFonts(xml::Reader &reader, Look &look)
{
    for (xml::Children role(reader); role.next();) {
        const char *prefix = reader.name() == "majorFont"_x ? "+mj-" : "+mn-";
        for (xml::Children font(reader); font.next();) {
            // Entries for single scripts give null here and are skipped. Empty typefaces are left
            // out as well, so a reference to one finds nothing in the table and stays as it is.
            const char *script = reader.name() == "latin"_x ? "lt" : reader.name() == "ea"_x ? "ea" : reader.name() == "cs"_x ? "cs" : nullptr;
            if (script && !reader.string("typeface"_x).isEmpty())
                look.fonts.insert(QByteArray(prefix) + script, bytesOf(reader.string("typeface"_x)));
        }
    }
}

void readTheme(const QByteArray &theme, Look &look)
{
    xml::Reader reader(theme);
    if (!reader.readRoot())
        return;
    // Looks for the schemes right below the root, where themeFrom puts them. In a full theme part
    // they are one level deeper, inside themeElements, and wouldn't be found.
    for (xml::Children scheme(reader); scheme.next();) {
        if (reader.name() == "clrScheme"_x)
            readColors(reader, look);
        else if (reader.name() == "fontScheme"_x)
            readFonts(reader, look);
    }
}

/// bg1="lt1" …, of the master or of the page itself.
void readMapping(const QByteArray &markup, const char *element, Look &look)
{
    // Markup that can't be parsed leaves the table as it was. Otherwise each name found replaces
    // the earlier entry, so callers read the most general part first and the slide last.
    const auto root = chart::Node::parse(markup);
    if (!root)
        return;
    chart::eachNode(*root, [&](const chart::Node &node) {
        for (const auto &[name, value] : node.attributes()) {
            if (node.is(element) && !name.startsWith("xmlns"))
                look.mapping.insert(name, value.toLatin1());
        }
    });
}

QByteArray fontsOfRole(const QString &role, const Look &look)
{
    // Whatever isn't "major" counts as minor. Scripts without a font are left out, and the result
    // uses the prefix a: without declaring it, so it must go where that is declared.
    const QByteArray prefix = role == QLatin1String("major") ? "+mj-" : "+mn-";
    QByteArray out;
    for (const auto &[element, script] : { std::pair("latin", "lt"), std::pair("ea", "ea"), std::pair("cs", "cs") }) {
        if (const QByteArray font = look.fonts.value(prefix + script); !font.isEmpty())
            out += QByteArray("<a:") + element + " typeface=\"" + QString::fromUtf8(font).toHtmlEscaped().toUtf8() + "\"/>";
    }
    return out;
}

/// Each level says these of its letters where it says nothing of the kind yet.
void sayOfLetters(chart::Node &listStyle, const QByteArray &usual)
{
    // The wrapper declares the prefix a: for the pieces in usual. When they can't be parsed, the
    // loop doesn't run at all.
    const auto wanted = chart::Node::parse("<a:defRPr xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">" + usual + "</a:defRPr>");
    for (int level = 1; wanted && level <= 9; ++level) {
        chart::Node *letters = listStyle.make(QByteArray("a:lvl" + QByteArray::number(level) + "pPr/a:defRPr").constData());
        for (const auto &look : wanted->children()) {
            // Compared by element name, one by one: a level that has its own a:latin keeps it and
            // still gets a:ea and a:cs.
            if (!letters->find(look->name().constData()))
                letters->put(look->clone());
        }
    }
}

/// Shapes name the fonts of the theme by their role alone.
void nameFonts(chart::Node &node, const Look &look)
{
    // The prefix comes from the element itself, so "p:sp" leads to "p:style" and "p:txBody", and
    // drawings with another prefix work alike. A name without a colon gives an empty prefix.
    const QByteArray prefix = node.name().left(node.name().indexOf(':') + 1);
    const chart::Node *reference = node.find((prefix + "style/a:fontRef").constData());
    chart::Node *text = node.find((prefix + "txBody").constData());
    if (reference && text && reference->attribute("idx") != QLatin1String("none"))
        sayOfLetters(*text->make("a:lstStyle"), fontsOfRole(reference->attribute("idx"), look));
    // Goes down through all children, since shapes may be nested in groups.
    for (const auto &child : node.children())
        nameFonts(*child, look);
}

// Answers empty when the markup can't be parsed or when even one scheme colour has no six digits.
// Callers take empty as a sign to keep the original, so no part comes out half resolved.
QByteArray withLook(const QByteArray &markup, const Look &look)
{
    const auto root = chart::Node::parse(markup);
    bool isWhole = bool(root);
    if (!root)
        return {};
    chart::eachNode(*root, [&](chart::Node &node) {
        if (node.is("a:schemeClr")) {
            // Names that the mapping doesn't know stand for themselves: bg1 becomes lt1 first,
            // while accent1 is looked up directly.
            const QByteArray name = node.attribute("val").toLatin1(), color = look.colors.value(look.mapping.value(name, name));
            isWhole = isWhole && color.size() == 6;
            // Only the name and val change, so children that lighten or darken the colour stay and
            // apply to the plain one.
            node.rename("a:srgbClr");
            node.setAttribute("val", QString::fromLatin1(color));
        }
        if (const auto font = look.fonts.constFind(node.attribute("typeface").toUtf8()); font != look.fonts.constEnd())
            node.setAttribute("typeface", QString::fromUtf8(*font));
    });
    nameFonts(*root, look);
    const QByteArray fixed = isWhole ? root->toMarkup() : QByteArray();
    return xml::isReadable(fixed) ? fixed : QByteArray();
}

/// Tables have most colours from their styles, which go along under ids of their own: everybody has the usual ones.
QByteArray withOwnIds(QByteArray styles, QByteArray &page, const QByteArray &theme)
{
    static const QRegularExpression id(QStringLiteral("styleId=\"(\\{[^\"]+)\""));
    // The matches run over a copy of the text, so replacing ids in styles doesn't disturb the
    // loop. The captured id includes both braces.
    for (auto found = id.globalMatch(QString::fromUtf8(styles)); found.hasNext();) {
        const QString usual = found.next().captured(1);
        // Derived from the usual id and the theme's bytes: the same theme gives the same id every
        // time, and another theme gives another. Styles and page must both change, or the table
        // would lose its style.
        const QByteArray own = QUuid::createUuidV5(QUuid(usual), theme).toByteArray().toUpper();
        styles.replace("styleId=\"" + usual.toLatin1(), "styleId=\"" + own);
        page.replace("<a:tableStyleId>" + usual.toLatin1(), "<a:tableStyleId>" + own);
    }
    return styles;
}

/// Table styles name the fonts of the theme by their role alone.
QByteArray withFonts(const QByteArray &styles, const Look &look)
{
    static const QRegularExpression reference(QStringLiteral("<a:fontRef idx=\"(major|minor)\">(.*?)</a:fontRef>(</a:tcTxStyle>)?"));
    const QString text = QString::fromUtf8(styles);
    QByteArray out;
    int done = 0;
    for (auto found = reference.globalMatch(text); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        // A reference by role becomes a:font with the typefaces written out; the text between two
        // matches is copied unchanged.
        out += text.midRef(done, match.capturedStart() - done).toUtf8() + "<a:font>" + fontsOfRole(match.captured(1), look) + "</a:font>";
        // The reference may hold a colour of its own. It is kept only if the text style ends right
        // after it; otherwise the colour that follows counts, and a second one would be too many.
        // The closing tag was part of the match, so it is written back here.
        if (match.capturedLength(3) > 0) // no other colour follows
            out += match.captured(2).toUtf8() + match.captured(3).toUtf8();
        done = match.capturedEnd();
    }
    return out + text.midRef(done).toUtf8();
}

struct Schemes {
    QByteArray colors, fonts;
};

void readSchemes(xml::Reader &reader, Schemes &schemes)
{
    for (xml::Children part(reader); part.next();) {
        // A theme keeps its schemes inside themeElements, an override has them right below its
        // root. Going one level down on demand serves both.
        if (reader.name() == "themeElements"_x)
            readSchemes(reader, schemes);
        else if (reader.name() == "clrScheme"_x)
            schemes.colors = reader.fragment();
        else if (reader.name() == "fontScheme"_x)
            schemes.fonts = reader.fragment();
    }
}

/// The colours and fonts that a page goes by, as a part that one chart alone can go by, too. themes: the nearest to the page last.
QByteArray themeFrom(const QList<QByteArray> &themes)
{
    // Colours and fonts are replaced separately: an override with colours alone leaves the fonts
    // of the theme before it.
    Schemes schemes;
    for (const QByteArray &theme : themes) {
        xml::Reader reader(theme);
        if (reader.readRoot())
            readSchemes(reader, schemes);
    }
    return "<a:themeOverride xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">" + schemes.colors + schemes.fonts + "</a:themeOverride>";
}

/// What a text doesn't say, its presentation says for all plain texts, and the theme where that is silent, too.
QByteArray withUsualLetters(const QByteArray &presentation)
{
    // Must run before withLook, which turns the tx1 and "+mn-lt" put in here into plain values.
    const auto root = chart::Node::parse(presentation);
    if (!root)
        return presentation;
    sayOfLetters(*root->make("p:defaultTextStyle"), "<a:solidFill><a:schemeClr val=\"tx1\"/></a:solidFill>"
                 "<a:latin typeface=\"+mn-lt\"/><a:ea typeface=\"+mn-ea\"/><a:cs typeface=\"+mn-cs\"/>");
    // Other pages of the same presentation may look otherwise.
    if (chart::Node *source = root->find("p:extLst/p:ext/source"))
        source->setAttribute("keepsLook", "1");
    return root->toMarkup();
}

bool isChart(const opc::Package &package, const QString &part)
{
    return package.contentType(part).endsWith(QLatin1String("drawingml.chart+xml"));
}

/// False when the chart has a design of its own, and wasn't added.
bool addWithTheme(opc::PackageWriter &writer, const opc::Package &package, const QString &part, const Look &look, const QByteArray &theme)
{
    // Either a theme override or a colour mapping in the chart counts as its own design. A chart
    // that can't be parsed is refused, too, and the caller then has to add the part itself.
    opc::Relationships ways = package.relationships(part);
    const std::unique_ptr<chart::Node> root = ways.first("themeOverride") ? nullptr : chart::Node::parse(package.read(part));
    if (!root || root->find("c:clrMapOvr"))
        return false;
    chart::Node *node = root->make("c:clrMapOvr");
    for (auto name = look.mapping.begin(); name != look.mapping.end(); ++name)
        node->setAttribute(name.key().constData(), name.value().constData());
    // The name is only free if the caller has reserved all parts of the package before, including
    // those not written yet.
    const QString own = writer.freeNameLike(QStringLiteral("ppt/theme/themeOverride101.xml"));
    writer.add(part, package.contentType(part), root->toMarkup());
    writer.add(own, QStringLiteral("application/vnd.openxmlformats-officedocument.themeOverride+xml"), theme);
    ways.append({ ways.freeId(), QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/themeOverride"), own, false });
    writer.setRelationships(part, ways);
    return true;
}

}

QByteArray withThemeInCharts(const QByteArray &bytes, drawing::IThemeAgent *theme)
{
    const auto package = theme ? opc::Package::fromBytes(bytes) : nullptr;
    if (!package)
        return bytes;
    xml::Writer out;
    dml::WriteContext c { out };
    out.start("a:themeOverride").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main");
    dml::writeColorScheme(c, theme->colorScheme());
    dml::writeFontScheme(c, theme->fontScheme());
    out.end();
    const QByteArray own = out.finish();
    // A theme without a mapping goes by the default one. It is written as attributes of a
    // throwaway element so that readMapping can fill the table; addWithTheme needs nothing else of
    // the Look.
    const drawing::SchemeColorMapping *known = theme->schemeColorMapping();
    xml::Writer names;
    names.empty("x");
    dml::writeColorMapping(names, known ? *known : drawing::SchemeColorMapping::defaultMapping());
    Look look;
    readMapping(names.finish(), "x", look);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    for (const QString &part : package->partNames())
        writer.reserve(part); // charts may have got a theme of their own before
    for (const QString &part : package->partNames()) {
        if (isChart(*package, part) && addWithTheme(writer, *package, part, look, own))
            continue;
        writer.add(part, package->contentType(part), package->source(part));
        writer.setRelationships(part, package->relationships(part));
    }
    writer.setRelationships({}, package->relationships({}));
    return writer.finish() ? buffer.data() : bytes;
}

QByteArray withOwnLook(const QByteArray &bytes)
{
    const auto package = opc::Package::fromBytes(bytes);
    // Follows the relationships from the package to the first slide, its layout, its master and
    // the theme. If one link is missing, the bytes go back unchanged.
    const opc::Relationship *main = package ? package->relationships({}).first("officeDocument") : nullptr;
    const opc::Relationship *slide = main ? package->relationships(main->target).first("slide") : nullptr;
    const opc::Relationship *layout = slide ? package->relationships(slide->target).first("slideLayout") : nullptr;
    const opc::Relationship *master = layout ? package->relationships(layout->target).first("slideMaster") : nullptr;
    const opc::Relationship *theme = master ? package->relationships(master->target).first("theme") : nullptr;
    if (!theme)
        return bytes;
    Look look;
    readMapping(package->read(master->target), "p:clrMap", look);
    QList<QByteArray> themes { package->read(theme->target) };
    for (const QString &part : { layout->target, slide->target }) {
        readMapping(package->read(part), "a:overrideClrMapping", look);
        if (const opc::Relationship *own = package->relationships(part).first("themeOverride"))
            themes.append(package->read(own->target));
    }
    const QByteArray pageTheme = themeFrom(themes);
    readTheme(pageTheme, look);
    // The slide is the one part that has to succeed. Others that can't be resolved are copied as
    // they were.
    QByteArray fixed = withLook(package->read(slide->target), look);
    if (fixed.isEmpty())
        return bytes;
    const opc::Relationship *styles = package->relationships(main->target).first("tableStyles");
    QByteArray tableStyles = styles ? withLook(package->read(styles->target), look) : QByteArray();
    // Changes the ids in the slide as well, so it has to come before any part is written. When the
    // styles couldn't be resolved, both sides keep the usual ids and still match.
    if (!tableStyles.isEmpty())
        tableStyles = withOwnIds(withFonts(tableStyles, look), fixed, pageTheme);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    for (const QString &part : package->partNames())
        writer.reserve(part); // charts may have got a theme of their own before
    for (const QString &part : package->partNames()) {
        // Charts colour their series by themselves, too, and take the whole design along.
        if (isChart(*package, part) && addWithTheme(writer, *package, part, look, pageTheme))
            continue;
        QByteArray changed = part == slide->target ? fixed : styles && part == styles->target ? tableStyles : QByteArray();
        if (part == main->target)
            changed = withLook(withUsualLetters(package->read(part)), look);
        // Titles and lists have the colours of their layout. Diagrams, and what is drawn on charts.
        if (part == layout->target || part == master->target || part.startsWith(QLatin1String("ppt/diagrams/")) || part.startsWith(QLatin1String("ppt/drawings/")))
            changed = withLook(package->read(part), look);
        // Empty means not concerned or not resolved, and the part is copied from the source.
        if (changed.isEmpty())
            writer.add(part, package->contentType(part), package->source(part));
        else
            writer.add(part, package->contentType(part), changed);
        writer.setRelationships(part, package->relationships(part));
    }
    writer.setRelationships({}, package->relationships({}));
    return writer.finish() ? buffer.data() : bytes;
}
