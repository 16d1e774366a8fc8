/*
 * Cuts the old drawing kept beside a page down to the shapes that the page still names.
 * withoutOldDrawing holds the drawing back while the page is written; afterwards usedOldDrawing
 * reads the finished markup, collects the shape ids in it and returns the shortened drawing with
 * the parts it refers to. The order matters, since the ids are known only once the page is
 * complete.
 */
#include "modules/pptxrw/old_drawing.h"

#include "core/markup/xml_reader.h"

#include <QSet>

#include <algorithm>

namespace pptxrw {

using namespace xml::literals;
using Part = zav::RawParts::Part;

static bool isOldDrawing(const Part &part)
{
    return part.name.endsWith(QLatin1String("/vmlDrawing"));
}

/// Some elements say "1026" for "_x0000_s1026".
static QString numberOf(const QString &name)
{
    // Without an "s", lastIndexOf gives -1 and mid(0) returns the whole name, so "1026" and
    // "_x0000_s1026" both become "1026".
    return name.mid(name.lastIndexOf(QLatin1Char('s')) + 1);
}

static QSet<QString> namedShapes(const QByteArray &page)
{
    QSet<QString> names;
    for (const uint64_t element : { "oleObj"_x, "control"_x, "legacyDrawing"_x }) {
        xml::Reader reader(page);
        if (!reader.readRoot())
            continue;
        for (const std::string_view name : reader.valuesOf(element, "spid"_x))
            names.insert(numberOf(QString::fromUtf8(name.data(), int(name.size()))));
    }
    return names;
}

/// Empty when no shape is left.
static QByteArray withShapes(const QByteArray &drawing, const QSet<QString> &names)
{
    xml::Reader reader(drawing);
    if (names.isEmpty() || !reader.readRoot())
        return {};
    // Positions are counted from the start of the reader's document and then used on `drawing`, so
    // both have to hold the same bytes.
    const char *const begin = reader.document().constData();
    QByteArray left;
    int done = 0;
    bool isLast = true, isAny = false; // the one before stays
    // Decides on the stretch that ends at `at`, by what was found out about its shape. isLast
    // starts as true, which keeps the root's opening tag. Text between two shapes goes with the
    // first of them.
    const auto passTo = [&](int at) {
        left += isLast ? drawing.mid(done, at - done) : QByteArray();
        done = at;
    };
    for (xml::Children shape(reader); shape.next();) {
        const std::string_view whole = reader.whole();
        // Without the position of an element nothing can be cut, so the drawing stays whole.
        if (!whole.data())
            return drawing;
        passTo(int(whole.data() - begin));
        const bool isNamed = names.contains(numberOf(reader.string("id"_x))) || names.contains(numberOf(reader.string(xml::Ns::Other, "spid"_x)));
        isAny = isAny || isNamed;
        // Shape types and the layout stay because shapes refer to them, but they don't set isAny:
        // a drawing with nothing else left is dropped.
        isLast = isNamed || reader.name() == "shapetype"_x || reader.name() == "shapelayout"_x;
    }
    if (!isAny || reader.failed())
        return isAny ? drawing : QByteArray();
    // The last "</" opens the root's closing tag. The final shape is decided up to there, and the
    // closing tag is added in any case.
    passTo(drawing.lastIndexOf("</"));
    return left + drawing.mid(done);
}

/// Whatever stands in quotes, and may name a relationship.
static QSet<QByteArray> valuesIn(const QByteArray &markup)
{
    // The distance includes one quote, so values of up to 99 letters count. Longer ones, such as
    // paths and styles, are no ids.
    constexpr int Longest = 100;
    QSet<QByteArray> values;
    for (const char quote : { '"', '\'' }) {
        for (int from = markup.indexOf(quote), to; from >= 0 && (to = markup.indexOf(quote, from + 1)) >= 0; from = to) {
            if (to - from <= Longest)
                values.insert(markup.mid(from + 1, to - from - 1));
        }
    }
    return values;
}

zav::RawParts withoutOldDrawing(const zav::RawParts &page)
{
    if (std::none_of(page.parts().begin(), page.parts().end(), isOldDrawing))
        return page;
    zav::RawParts rest;
    for (const Part &part : page.parts()) {
        if (!isOldDrawing(part))
            rest.append(part);
    }
    return rest;
}

zav::RawParts usedOldDrawing(const zav::RawParts &page, xml::Writer &written)
{
    zav::RawParts used;
    // Only drawings that lie in the file have markup to cut; links to one are passed over.
    const auto isIt = [](const Part &part) { return isOldDrawing(part) && !part.isLink; };
    const std::vector<Part> &parts = page.parts();
    if (std::none_of(parts.begin(), parts.end(), isIt))
        return used;
    const auto shapes = namedShapes(written.finish());
    for (const Part &drawing : parts) {
        if (!isIt(drawing))
            continue;
        const QByteArray markup = withShapes(drawing.bytes->read(), shapes);
        if (markup.isEmpty())
            continue;
        used.append({ drawing.owner, drawing.name, drawing.contentType, zbase::byteSource(markup, drawing.bytes->name()) });
        const QSet<QByteArray> values = valuesIn(markup);
        // Parts that hang on the drawing have its owner, a "#" and the relationship's id at the
        // start of their own owner. For "x#rId1#y" beside a drawing owned by "x", the id is
        // "rId1", and the part comes along only if the shortened markup still has that value in
        // quotes.
        const QString begin = drawing.owner + QLatin1Char('#');
        for (const Part &part : parts) {
            const QByteArray id = part.owner.mid(begin.size()).section(QLatin1Char('#'), 0, 0).toUtf8();
            if (part.owner.startsWith(begin) && values.contains(id))
                used.append(part);
        }
    }
    return used;
}

}
