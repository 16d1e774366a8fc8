// The styles that every presentation knows: families of one look in several colours, read from the program's own data.
#include "core/base/budget.h"
#include "core/drawing/data_mgr.h"
#include "core/markup/dml.h"
#include "core/markup/package.h"
#include "core/runtime/resource_file.h"
#include "core/store/atom.h"
#include "core/text/font_table.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_style.h"

#include <QBuffer>
#include <QFile>
#include <QHash>

#include <algorithm>

using namespace xml::literals;

namespace objtable {

namespace {

// One colour variant of a family: who it is, and the two colour names that replace the
// placeholders in the markup which the family shares.
struct Member {
    QByteArray id, color, color2;
    QString name;
    int index;
};

/// As files describe the style: many programs know none by its id alone.
QByteArray markupOf(const Member &member, const QByteArray &parts)
{
    // Cuts off the outer element, whose place the new one takes. With the first '>' at 2 and the
    // last closing tag at 16, the 13 bytes from 3 on remain. An attribute of the outer element
    // must therefore not contain a '>'.
    const int start = parts.indexOf('>') + 1, end = parts.lastIndexOf("</");
    // The name is escaped since it stands between quotes in an attribute.
    return "<a:tblStyle styleId=\"" + member.id + "\" styleName=\"" + member.name.toHtmlEscaped().toUtf8() + "\">" + parts.mid(start, end - start).trimmed()
        + "</a:tblStyle>";
}

// Members have to come before the look in the data: a look is applied to the members collected so
// far, and one listed after it gets nothing from it.
void readFamily(xml::Reader &reader, std::vector<TableStylePtr> &styles)
{
    std::vector<Member> members;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "style"_x) {
            members.push_back({ reader.string("id"_x).toLatin1(), reader.string("color"_x).toLatin1(),
                reader.string("color2"_x).toLatin1(), reader.string("name"_x), int(reader.integer("index"_x)) });
            continue;
        }
        const QByteArray parts = reader.fragment();
        for (const Member &member : members) {
            // The longer placeholder has to go first, as the shorter is its beginning. The other
            // way round, "phClr2" with the colour accent1 would become "accent12". The copy keeps
            // the shared markup intact for the next member.
            const QByteArray own = QByteArray(parts).replace("phClr2", member.color2).replace("phClr", member.color);
            xml::Reader look(own);
            dml::ReadContext context { look };
            if (!look.readRoot())
                continue;
            // The look itself carries neither id nor name, so what the reader found for them is
            // overwritten with the member's.
            auto style = std::const_pointer_cast<TableStyle>(readTableStyle(context));
            style->id = member.id;
            style->name = member.name;
            style->index = member.index;
            style->markup = markupOf(member, own);
            styles.push_back(std::move(style));
        }
    }
}

std::vector<TableStylePtr> _InitDefaultTableStyle()
{
    std::vector<TableStylePtr> styles;
    const Budget::Use own(nullptr);
    QFile file(appResourceFile(QStringLiteral("res/tables/styles.xml")));
    // A file that can't be opened counts as empty: there is no root then, and the gallery stays
    // empty.
    xml::Reader reader(file.open(QFile::ReadOnly) ? file.readAll() : QByteArray());
    if (reader.readRoot()) {
        for (xml::Children family(reader); family.next();)
            readFamily(reader, styles);
    }
    // Families are read one after another, but their members may be spread over the gallery. at()
    // goes by position, so the order has to be made here.
    std::sort(styles.begin(), styles.end(),
        [](const TableStylePtr &a, const TableStylePtr &b) { return a->index < b->index; });
    return styles;
}

}

// Built at the first call and not changed afterwards, so references into it stay good while the
// program runs.
const std::vector<TableStylePtr> &TableStyleManager::all()
{
    static const std::vector<TableStylePtr> styles = _InitDefaultTableStyle();
    return styles;
}

TableStylePtr TableStyleManager::at(int index)
{
    // The sign is tested before the cast. An index of -1, as styles from files have, gives null.
    return index >= 0 && size_t(index) < all().size() ? all()[size_t(index)] : nullptr;
}

// Both the keys and the question are put in small letters, so the case of an id doesn't matter. An
// unknown id gives a null pointer.
TableStylePtr TableStyleManager::find(const QByteArray &id)
{
    static const QHash<QByteArray, TableStylePtr> known = [] {
        QHash<QByteArray, TableStylePtr> styles;
        for (const TableStylePtr &style : all())
            styles.insert(style->id.toLower(), style);
        return styles;
    }();
    return known.value(id.toLower()); // each text of a table asks
}

// The result points into the vector of parts, so it is good only while those parts stay unchanged.
// Only the end of the name is compared; what stands before it may differ.
const zav::RawParts::Part *TableStyleManager::listIn(const zav::RawParts &presentation)
{
    const std::vector<zav::RawParts::Part> &parts = presentation.parts();
    const auto found = std::find_if(parts.begin(), parts.end(), [](const zav::RawParts::Part &part) {
        return part.owner.startsWith(QLatin1String("relationships#")) && part.name.endsWith(QLatin1String("/tableStyles")) && !part.isLink;
    });
    return found == parts.end() ? nullptr : &*found;
}

/// With the fonts and pictures of a presentation. read: gets a dml::ReadContext that stands nowhere.
template <class Read> static auto readFor(IPresentation *presentation, const opc::Package *package, Read &&read)
{
    // The context gets bare pointers to these two, so they are held here until `read` returns.
    // What `read` makes must not keep the context.
    zbase::tv_stdptr<IKDrawingDataMgr> pictures;
    zbase::tv_stdptr<IKFontTable> fonts;
    presentation->getDrawingDataManager(pictures.put());
    presentation->getFontTable(fonts.put());
    const TxEmbeddedFonts::Use own(KFontTable::broughtTo(fonts.get())); // while tables of others come in, theirs are
    // A context needs some reader. This one has nothing to read; the functions called with it open
    // their own.
    xml::Reader none { QByteArray() };
    dml::ReadContext context { none, package, {}, pictures.get() };
    context.fonts = fonts.get();
    return read(context);
}

// Writes the list and what hangs on it into a small package in memory and opens that, so that
// readTableStyles can read it like a file, pictures included.
static TableStyles readList(IPresentation *presentation, const zav::RawParts &parts, const zav::RawParts::Part &list)
{
    zav::RawParts alone; // with the pictures of its styles
    for (const zav::RawParts::Part &part : parts.parts()) {
        // The '#' ends the number: with a list at "relationships#1", a part at "relationships#1#2"
        // belongs to it, but one at "relationships#10" doesn't.
        if (part.owner == list.owner || part.owner.startsWith(list.owner + QLatin1Char('#')))
            alone.append(part);
    }
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    xml::Writer out;
    dml::WriteContext written { out, &writer, QStringLiteral("ppt/presentation.xml") };
    written.raw = &alone;
    dml::writeKeptParts(written, "relationships");
    const opc::Relationship *way = written.relationships.first("tableStyles");
    // The writer has to finish before the buffer is opened as a package. Without a relationship to
    // the list, or if writing fails, the result is empty.
    const auto package = way && writer.finish() ? opc::Package::fromBytes(buffer.data()) : nullptr;
    return package ? readFor(presentation, package.get(), [way](const dml::ReadContext &c) { return readTableStyles(c, way->target); }) : TableStyles();
}

/// Each of thousands of tables asks.
static TableStyles listedStyles(IPresentation *presentation)
{
    // The styles together with the bytes they were read from, which tell whether they still hold.
    struct Known {
        zbase::ByteSourcePtr list;
        TableStyles styles;
    };
    const zav::KDTDAtom *record = presentation->getRecord();
    const zav::RawParts::Part *list = record ? TableStyleManager::listIn(record->rawParts()) : nullptr;
    if (!list)
        return {};
    // A reference to the presentation's own field, so that assigning to it renews the cache. The
    // field has no type of its own, so nothing but a Known may be put there.
    std::shared_ptr<void> &known = static_cast<KPresentation *>(presentation)->tableStyles;
    if (!known || static_cast<const Known *>(known.get())->list != list->bytes)
        known = std::make_shared<Known>(Known { list->bytes, readList(presentation, record->rawParts(), *list) });
    // A QHash shares its data until it is written to. The copy is cheap, and styles that callers
    // add to it don't get into the cache.
    return static_cast<const Known *>(known.get())->styles;
}

/// Those that everybody knows mean the same in all files that don't list them.
static void addBroughtStyles(IPresentation *presentation, TableStyles &styles)
{
    // Ends at the first index that gives no slide.
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        visitShapes(slide->getShapeTree(), [&styles](const drawing::AbstractShape *shape) {
            const auto *table = shape->hasTable() ? dynamic_cast<const TableGraphic *>(shape->getGraphicData()) : nullptr;
            const TableStylePtr style = table ? table->style() : nullptr;
            // What is already in the hash wins: first the file's own list, then the first table
            // found with that id.
            if (style && !TableStyleManager::find(style->id) && !styles.contains(style->id))
                styles.insert(style->id, style);
        });
    }
}

// Walks the shapes of all slides at each call, so it is no way to look up a single style.
TableStyles TableStyleManager::stylesOf(IPresentation *presentation)
{
    TableStyles styles = presentation ? listedStyles(presentation) : TableStyles();
    if (presentation)
        addBroughtStyles(presentation, styles);
    return styles;
}

TableStylePtr TableStyleManager::find(IPresentation *presentation, const QByteArray &id)
{
    TableStyles styles = presentation ? listedStyles(presentation) : TableStyles();
    // The walk over all slides is left for ids that neither the list nor the gallery has. An id of
    // the gallery that the file doesn't list gives null here; callers ask the other find() for it.
    if (presentation && !styles.contains(id.toUpper()) && !find(id))
        addBroughtStyles(presentation, styles);
    return styles.value(id.toUpper());
}

TableStylePtr TableStyleManager::broughtTo(IPresentation *presentation, const TableStyle &style)
{
    xml::Reader pictures(style.markup);
    // The markup is read below without a package, so an id of a relationship in it would lead
    // nowhere. Such styles are refused as a whole, as is broken markup.
    if (!pictures.readRoot() || !pictures.relationIds().empty())
        return nullptr;
    // Reads the markup again instead of copying the style, since the font ids in a style belong to
    // the font table it was read with. The new style has index -1, even if it came from the
    // gallery.
    return readFor(presentation, nullptr, [&style](const dml::ReadContext &c) { return readTableStyle(c, {}, style.markup); });
}

}
