/*
 * Gathers the markup and relationships of one package part and hands both over at the end.
 * Pictures and sounds enter the package when they are first asked for; the environment that the
 * parts share remembers their names, so later parts merely relate to them. Relationship ids belong
 * to one part and mean nothing in another. finish() comes last, as it passes on what has been
 * gathered by then.
 */
#include "modules/pptreader/part.h"

#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/text/field.h"

#include <QUrl>

namespace ppt {

// The order matters: the top byte of a text colour indexes this table and the page's ColorScheme
// alike, so 0x01000000 is tx1.
const char *const kSchemeNames[8] = { "bg1", "tx1", "bg2", "tx2", "accent1", "accent2", "hlink", "folHlink" };

Part::Part(KImporterEnv &conversion, const QString &name, const ColorScheme &colors)
    : all(conversion)
    , deck(conversion.deck)
    , name(name)
    , colors(colors)
{
}

QString Part::relate(const char *type, const QString &target, bool external)
{
    return relateAs(
        QLatin1String("http://schemas.openxmlformats.org/officeDocument/2006/relationships/") + QLatin1String(type), target, external);
}

QString Part::relateAs(const QString &wholeType, const QString &target, bool external)
{
    // The same type and target get the id they already have, so a picture shown twice on a page
    // has one relationship.
    if (const opc::Relationship *known = m_relationships.leadingTo(wholeType, target, external))
        return known->id;
    m_relationships.append({ m_relationships.freeId(), wholeType, target, external });
    return (m_relationships.end() - 1)->id;
}

// Appends without looking for an equal one, since the given id counts, even where the target has
// another already.
void Part::relateUnder(const QString &id, const QString &wholeType, const QString &target)
{
    m_relationships.append({ id.isEmpty() ? m_relationships.freeId() : id, wholeType, target, false });
}

QString Part::relatePicture(const Record &stored)
{
    // The key is the address of the record's data, so the deck's bytes have to stay where they are
    // during the conversion.
    if (!all.pictures.contains(stored.data)) {
        const Picture picture = deck.read(stored);
        const QString part = all.package.freeName(QStringLiteral("ppt/media/image%1.") + QLatin1String(picture.extension));
        if (*picture.extension)
            all.package.add(part, QLatin1String(picture.contentType), picture.bytes);
        // An empty extension means that the picture couldn't be read. It is remembered too, under
        // an empty name, so that it isn't unpacked again for each shape.
        all.pictures.insert(stored.data, *picture.extension ? part : QString());
    }
    const QString part = all.pictures.value(stored.data);
    return part.isEmpty() ? QString() : relate("image", part);
}

QString Part::relatePicture(const QByteArray &bytes, const char *extension, const char *contentType)
{
    const QString part = all.package.freeName(QStringLiteral("ppt/media/pattern%1.") + QLatin1String(extension));
    all.package.add(part, QLatin1String(contentType), bytes);
    return relate("image", part);
}

QString Part::relateSound(uint32_t number, QString *name)
{
    const Sound sound = deck.soundById(number);
    *name = sound.name;
    if (sound.bytes.isEmpty())
        return {};
    // Creates an empty entry that is filled in place. Nothing may be inserted into the hash while
    // this reference is in use.
    QString &file = all.sounds[number];
    if (file.isEmpty()) {
        file = QStringLiteral("ppt/media/sound%1.wav").arg(number);
        all.package.add(file, QStringLiteral("audio/x-wav"), sound.bytes);
    }
    return relate("audio", file);
}

bool Part::goesOn(size_t steps)
{
    constexpr int BytesOfStep = 100;
    Budget::rest();
    // Charges the markup added since the last call, as m_paid moves up to the present size. With
    // steps 0, another 2500 bytes cost 1 + 25.
    return Budget::take(int64_t(steps) + 1 + (w.size() - std::exchange(m_paid, w.size())) / BytesOfStep);
}

void Part::finish(const char *contentType)
{
    finish(contentType, w.finish());
}

// The type is the middle piece: "presentationml.tags" becomes
// "application/vnd.openxmlformats-officedocument.presentationml.tags+xml".
void Part::finish(const char *contentType, const QByteArray &markup)
{
    all.package.add(name,
        QLatin1String("application/vnd.openxmlformats-officedocument.") + QLatin1String(contentType)
            + QLatin1String("+xml"),
        markup);
    all.package.setRelationships(name, m_relationships);
}

// Depends on the index alone, so slides can be related to before they are written.
QString slidePart(size_t index)
{
    return QStringLiteral("ppt/slides/slide%1.xml").arg(index + 1);
}

QString addressOf(const QString &target)
{
    QString path = target;
    // QUrl takes the drive letter of "C:\film.avi" for a scheme of one sign, hence the two.
    if (QUrl(target).scheme().size() < 2) { // a file: "C:\film.avi", "\\server\film.avi", "film.avi"
        path.replace(QLatin1Char('\\'), QLatin1Char('/'));
        if (path.startsWith(QLatin1String("//")))
            path.prepend(QLatin1String("file://"));
        else if (path.startsWith(QLatin1Char('/')))
            return QString::fromLatin1(QUrl::fromLocalFile(path).toEncoded());
        else if (path.midRef(1, 2) == QLatin1String(":/"))
            path.prepend(QLatin1String("file:///"));
    }
    return QString::fromLatin1(QUrl(path).toEncoded());
}

void writeTags(Part &part, const Record &owner)
{
    std::vector<Record> tags;
    for (const Record &tag : owner.find(RtProgTags).children()) {
        if (tag.type == RtProgStringTag)
            tags.push_back(tag);
    }
    // Leaves before a part is made, so that no empty list gets into the package.
    if (tags.empty())
        return;
    Part list(part.all, part.all.package.freeName(QStringLiteral("ppt/tags/tag%1.xml")), part.colors);
    list.w.start("p:tagLst").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
    for (const Record &tag : tags)
        list.w.empty("p:tag").attribute("name", tag.find(RtString, 0).string()).attribute("val", tag.find(RtString, 1).string());
    list.finish("presentationml.tags");
    part.w.start("p:custDataLst").empty("p:tags").attribute("r:id", part.relate("tags", list.name));
    part.w.end();
}

IoHeaderFooter::IoHeaderFooter(const Record &record)
{
    Cursor c = record.find(RtHeadersFootersAtom).cursor();
    dateFormat = c.u16();
    flags = c.u16();
    date = record.find(RtString, 0).string();
    header = record.find(RtString, 1).string();
    footer = record.find(RtString, 2).string();
}

// Stored formats count from 0 and field types from 1: 0 gives datetime1, and 12 or more gives
// datetime13.
QString dateField(int format)
{
    return QStringLiteral("datetime%1").arg(qBound(0, format, 12) + 1);
}

QString dateShown(const QString &type)
{
    zbase::tv_stdptr<KPlaceholderFilter> date;
    zbase::tv_bstr shown;
    return SUCCEEDED(_TxCreateDateTimeText(wstr(type), date.put())) && SUCCEEDED(date->getText(shown.put())) ? shown.toQString() : QString();
}

// From index 8 on, the lower bytes are the colour itself with red lowest: 0xFE0000FF is pure red.
QRgb Part::rgbOfText(uint32_t color) const
{
    const uint32_t index = color >> 24;
    return index < 8 ? colors[index] : qRgb(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

void Part::writeTextColor(uint32_t color)
{
    const uint32_t index = color >> 24;
    if (index < 8) {
        // Written by name, so that the text follows when the theme changes.
        w.empty("a:schemeClr").attribute("val", kSchemeNames[index]);
    } else {
        const QRgb rgb = rgbOfText(color);
        // The mask drops the opaque alpha that qRgb() sets, and the padding keeps leading zeros:
        // blue gives "ff", then "0000FF".
        w.empty("a:srgbClr").attribute("val", QByteArray::number(rgb & 0xFFFFFF, 16).rightJustified(6, '0').toUpper());
    }
}

}
