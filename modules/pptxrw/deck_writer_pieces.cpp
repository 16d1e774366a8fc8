/*
 * Builds packages that hold one piece of a presentation, such as a shape, a layout, a theme or a
 * timing, and runs a DeckWriter into a stream. Most pieces pass through writePiece(), where a
 * callback fills one main part, missing namespaces are declared on its root, and finishPiece()
 * points the package at it. Themes of masters and the table styles are parts made elsewhere, which
 * go straight to finishPiece(). Contexts hold raw parts by pointer, so these must live until the
 * writing is over.
 */
#include "core/base/stream.h"
#include "core/drawing/shape.h"
#include "core/markup/shape_look.h"
#include "modules/pptxrw/deck_writer.h"
#include "modules/pptxrw/page_writer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"

#include <QBuffer>

namespace pptxrw {

/// Pieces stand alone, but what writes them counts on the page around them.
static QByteArray withNamespaces(QByteArray markup)
{
    // The leading space keeps a name from matching inside another word, and also parts the
    // attributes on insertion. All go in at the same place, so `<p:bg>` becomes `<p:bg xmlns:p=…
    // xmlns:r=… xmlns:a=…>`.
    static constexpr const char *names[][2] = { { " xmlns:a=", "http://schemas.openxmlformats.org/drawingml/2006/main" },
        { " xmlns:r=", "http://schemas.openxmlformats.org/officeDocument/2006/relationships" },
        { " xmlns:p=", "http://schemas.openxmlformats.org/presentationml/2006/main" } };
    int root = markup.indexOf('<');
    // Steps over the XML declaration, which cannot carry namespaces.
    while (root >= 0 && markup[root + 1] == '?')
        root = markup.indexOf('<', root + 1);
    // Ends behind the root's name, so that a childless `<p:bg/>` gets its declarations before the
    // slash.
    int end = root + 1;
    while (end < markup.size() && !strchr(" />", markup[end]))
        ++end;
    // Only the root's own tag counts: a prefix declared on a child would not cover the root.
    const QByteArray start = markup.mid(root, markup.indexOf('>', root) - root);
    for (const auto &[name, address] : names) {
        if (!start.contains(name))
            markup.insert(end, QByteArray(name) + '"' + address + '"');
    }
    return markup;
}

HRESULT DeckWriter::finishPiece(const QString &part)
{
    // An empty part name stands for the package itself. Whatever the piece is, readers find it as
    // the main document.
    opc::Relationships root;
    root.append({ QStringLiteral("rId1"), QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument"), part });
    m_package.setRelationships({}, root);
    return m_package.finish() ? S_OK : STG_E_WRITEFAULT;
}

HRESULT DeckWriter::writePiece(const zav::RawParts *raw, const std::function<void(dml::WriteContext &)> &write)
{
    const zav::RawParts none;
    xml::Writer out;
    // Without raw parts the context gets an empty set, so that nothing kept is found. The
    // relationships gather in the context while `write` runs, and are therefore stored only after
    // it.
    dml::WriteContext c = context(out, QStringLiteral("ppt/piece.xml"), raw ? raw : &none);
    c.withPictures = true;
    m_names.source = m_presentation; // slides stay where they are, and links to them go by their numbers
    write(c);
    m_package.add(c.part, QStringLiteral("application/xml"), withNamespaces(out.finish()));
    m_package.setRelationships(c.part, c.relationships);
    return finishPiece(c.part);
}

/// Its members have pieces of their own.
static void writeGroupLook(dml::WriteContext &c, const drawing::AbstractShape *group)
{
    dml::ShapeLook look;
    look.fill = group->fill();
    look.effects = group->effectsProp();
    look.scene3D = group->scene3D();
    c.xml.start("p:grpSp");
    if (!group->title().isEmpty()) {
        c.xml.start("p:nvGrpSpPr");
        c.xml.empty("p:cNvPr").attribute("id", int64_t(group->id())).attribute("name", group->nameValue()).attribute("title", group->title());
        c.xml.empty("p:cNvGrpSpPr");
        c.xml.empty("p:nvPr");
        c.xml.end();
    }
    dml::writeShapeLook(c, "p:grpSpPr", look);
    c.xml.end();
}

HRESULT DeckWriter::writeShapePiece(drawing::AbstractShape *shape)
{
    // A group with SmartArt is written whole; a plain one gives only its look, without its
    // members.
    const bool isPlainGroup = shape->isGroupShape() && !shape->hasSmartArt();
    return writePiece(nullptr, [&](dml::WriteContext &c) { isPlainGroup ? writeGroupLook(c, shape) : dml::writeShape(c, shape); });
}

HRESULT DeckWriter::writeLayoutPiece(ISlideBase *layout)
{
    return writePiece(&layout->getRecord()->rawParts(), [layout](dml::WriteContext &c) { PageWriter(layout).write(c); });
}

HRESULT DeckWriter::writeTextStylesPiece(ISlideBase *master)
{
    return writePiece(&master->getRecord()->rawParts(), [master](dml::WriteContext &c) { PageWriter(master).writeTextStyles(c); });
}

HRESULT DeckWriter::writeTimingPiece(ISlideBase *page)
{
    return writePiece(&page->getRecord()->rawParts(), [page](dml::WriteContext &c) { PageWriter(page).writeTiming(c); });
}

HRESULT DeckWriter::writeBackgroundPiece(ISlideBase *page)
{
    return writePiece(&page->getRecord()->rawParts(), [page](dml::WriteContext &c) { PageWriter(page).writeBackground(c); });
}

HRESULT DeckWriter::writeTransitionPiece(ISlideBase *page)
{
    // The transition comes from the kept parts alone; the page serves only to find them.
    return writePiece(&page->getRecord()->rawParts(), [](dml::WriteContext &c) { dml::writeKept(c, "transition"); });
}

HRESULT DeckWriter::writeDefaultTextPiece()
{
    return writePiece(nullptr, [this](dml::WriteContext &c) { writeDefaultText(c); });
}

QByteArray DeckWriter::colorMapping(ISlideBase *page)
{
    const zav::RawParts none;
    xml::Writer out;
    dml::WriteContext c { out };
    c.raw = &none;
    PageWriter(page).writeColorMapping(c);
    return withNamespaces(out.finish());
}

HRESULT DeckWriter::writeThemePiece(ISlideBase *master)
{
    auto *known = dynamic_cast<IMasterBase *>(master);
    // A page that is no IMasterBase has no theme part to write, only an override, which becomes an
    // ordinary piece.
    return known ? finishPiece(writeTheme(known)) : writePiece(nullptr, [master](dml::WriteContext &c) { PageWriter(master).writeThemeOverride(c); });
}

/// Those that the file came with, and what its tables use.
HRESULT DeckWriter::writeTableStylesPiece()
{
    zav::RawParts raw = m_presentation->getRecord()->rawParts();
    xml::Writer out, unread;
    // This stands in for the presentation part, which is not added here. Only its relationship to
    // the list of styles is looked up at the end.
    dml::WriteContext c = context(out, QStringLiteral("ppt/presentation.xml"), &raw);
    m_host.tableStyles.take(raw, c);
    // The markup in `unread` is thrown away: the tables are written just so that the styles they
    // use become known before the list is written.
    dml::WriteContext tables = context(unread, c.part, &raw);
    for (int i = 0; ISlide *slide = m_presentation->slides()->item(i); ++i) {
        VynShapeTree *tree = slide->getShapeTree();
        for (int n = 0; n < tree->childCount(); ++n) {
            if (tree->childAt(n)->hasTable())
                dml::writeShape(tables, tree->childAt(n));
        }
    }
    m_host.tableStyles.write(c);
    const opc::Relationship *list = c.relationships.first("tableStyles");
    return list ? finishPiece(list->target) : S_FALSE;
}

HRESULT writePackage(IStream *stream, IPresentation *source, const std::function<HRESULT(DeckWriter &)> &write)
{
    auto *presentation = dynamic_cast<KPresentation *>(source);
    if (!stream || !presentation)
        return E_INVALIDARG;
    // The package grows in memory and reaches the stream only on S_OK, so a failure or S_FALSE
    // leaves the stream as it was.
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter package(&buffer);
    DeckWriter writer(presentation, package);
    const HRESULT result = write(writer);
    return result == S_OK ? writeToStream(stream, buffer.data()) : result;
}

}
