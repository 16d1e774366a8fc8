/*
 * Decides which table style list a written presentation gets. The list that the file was read with
 * is claimed first, with its part name and relationship; then tables and copied pages report the
 * styles they use, and at the end either the old bytes go out untouched or a new list is put
 * together from old and added styles. The set of known ids, in upper case, keeps a style from
 * being listed twice.
 */
#include "modules/pptxrw/table_style_list.h"

#include "core/markup/dml.h"
#include "vyn/model/slides/page_origin.h"
#include "vyn/tables/styles/table_style.h"

using namespace xml::literals;

namespace pptxrw {

constexpr char kListType[] = "application/vnd.openxmlformats-officedocument.presentationml.tableStyles+xml";

std::vector<TableStyleList::Style> TableStyleList::stylesIn(const QByteArray &list, QString *byDefault)
{
    std::vector<Style> styles;
    xml::Reader reader(list);
    // An unreadable list counts as one without styles, and byDefault keeps what the caller put
    // there.
    if (!reader.readRoot())
        return styles;
    if (byDefault)
        *byDefault = reader.string("def"_x);
    for (xml::Children child(reader); child.next();) {
        const QByteArray id = reader.string("styleId"_x).toLatin1();
        styles.push_back({ id, reader.fragment() });
    }
    return styles;
}

void TableStyleList::take(zav::RawParts &kept, dml::WriteContext &presentation)
{
    const zav::RawParts::Part *found = objtable::TableStyleManager::listIn(kept);
    if (!found)
        return;
    // Pictures of styles hang on the list: it goes with them as it is.
    for (const zav::RawParts::Part &part : kept.parts()) {
        // The # ends the owner's path: a#rId1#rId2 hangs on a#rId1, but a#rId10 doesn't.
        if (!part.owner.startsWith(found->owner + QLatin1Char('#')))
            continue;
        // m_old stays null on this way, so add() can't look up the ids later; they are collected
        // now.
        m_isKept = true;
        for (const Style &style : stylesIn(found->bytes->read()))
            m_known.insert(style.id.toUpper());
        return;
    }
    // A copy, because the pointer came from kept, where the part is taken out below.
    const zav::RawParts::Part list = *found;
    m_old = list.bytes;
    m_type = list.contentType;
    m_part = list.bytes->name();
    if (m_part.isEmpty() || !presentation.package->reserve(m_part)) {
        m_part = presentation.package->freeNameLike(QStringLiteral("ppt/tableStyles.xml"));
        presentation.package->reserve(m_part);
    }
    // The relationship keeps its id, which is what follows the first # of the owner, even if the
    // part had to take another name.
    presentation.relationships.append({ list.owner.section(QLatin1Char('#'), 1), list.name, m_part, false });
    kept.remove(list.owner, list.name);
}

void TableStyleList::add(const QByteArray &id, const QByteArray &markup)
{
    // Set before anything can return: a table that names a well-known style brings no markup, yet
    // write() must then make a list.
    m_isNeeded = true;
    if (markup.isEmpty()) // one of those that every program knows
        return;
    if (!std::exchange(m_isRead, true) && m_old) {
        for (const Style &style : stylesIn(m_old->read()))
            m_known.insert(style.id.toUpper());
    }
    if (m_known.contains(id.toUpper()))
        return;
    // Noted before the style is accepted, so one that is turned down for its pictures isn't tried
    // again.
    m_known.insert(id.toUpper());
    // All tables of the file follow the first that comes: a stranger's might hide what stands in them.
    const auto usual = objtable::TableStyleManager::find(id);
    const QByteArray &own = usual ? usual->markup : markup;
    xml::Reader reader(own);
    // Its pictures stayed with the other file.
    if (reader.readRoot() && reader.relationIds().empty())
        m_added.push_back({ id, own });
}

void TableStyleList::addFrom(const PageOrigin &page)
{
    const opc::Package &package = *page.package;
    auto found = m_others.find(&package);
    if (found == m_others.end()) {
        const opc::Relationship *main = package.relationships({}).first("officeDocument");
        const opc::Relationship *way = main ? package.relationships(main->target).first("tableStyles") : nullptr;
        // Pages from the very file that the old list came from bring nothing new. They get an
        // empty entry, which also spares the next page the search.
        const bool isOwn = way && m_old && package.source(way->target) == m_old;
        found = m_others.insert(&package, way && !isOwn ? stylesIn(package.read(way->target)) : std::vector<Style>());
    }
    if (found->empty())
        return;
    const QByteArray markup = package.read(page.part), begin = "tableStyleId>";
    QSet<QByteArray> used;
    // End tags match as well: behind them the text up to the next bracket is empty or blank, which
    // adds an empty id beside the real one.
    for (int at = markup.indexOf(begin); at >= 0; at = markup.indexOf(begin, at)) {
        at += begin.size();
        used.insert(markup.mid(at, markup.indexOf('<', at) - at).trimmed());
    }
    for (const Style &style : *found) {
        if (used.contains(style.id))
            add(style.id, style.markup);
    }
}

void TableStyleList::write(dml::WriteContext &presentation)
{
    QString byDefault = QLatin1String(objtable::TableStyleManager::Default);
    const std::vector<Style> old = m_old ? stylesIn(m_old->read(), &byDefault) : std::vector<Style>();
    const bool hasNewDefault = !m_default.isEmpty() && byDefault.compare(QLatin1String(m_default), Qt::CaseInsensitive);
    // With nothing added, a kept list needs no work here, and an old one goes out byte for byte
    // unless the default changes. With no old list, a new one is made only if a table names a
    // style or a default was set that differs from the usual.
    if (m_added.empty() && (m_isKept || (!hasNewDefault && (m_old || !m_isNeeded)))) {
        if (m_old)
            presentation.package->add(m_part, m_type, m_old);
        return;
    }
    if (hasNewDefault)
        byDefault = QLatin1String(m_default);
    xml::Writer out;
    out.start("a:tblStyleLst")
        .attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("def", byDefault);
    for (const std::vector<Style> *styles : { &old, &std::as_const(m_added) }) {
        for (const Style &style : *styles)
            out.raw(style.markup);
    }
    // Empty only if take() claimed no list; otherwise the relationship is there already.
    if (m_part.isEmpty()) {
        m_part = presentation.package->freeNameLike(QStringLiteral("ppt/tableStyles.xml"));
        m_type = QLatin1String(kListType);
        presentation.relate("tableStyles", m_part);
    }
    presentation.package->add(m_part, m_type, out.finish());
}

}
