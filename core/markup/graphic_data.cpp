#include "core/markup/graphic_data.h"

#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/markup/dml_names.h"
#include "core/store/raw_parts.h"

namespace dml {

using namespace drawing;

namespace {

struct Kind {
    QString uri;
    GraphicReader reader;
    GraphicWriter writer;
};

std::vector<Kind> &kinds()
{
    static std::vector<Kind> list;
    return list;
}

const QString kPlace = QStringLiteral("graphicData");

/// Embedded objects bring a picture of themselves.
void readStandIn(ReadContext &c, AbstractShape *frame)
{
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() != "blipFill"_x) {
            readStandIn(c, frame);
            continue;
        }
        const Fill picture = readFill(c);
        if (picture.blip().blipAtom())
            frame->setPicture(picture);
    }
}

}

void registerGraphicData(const QString &uri, GraphicReader reader, GraphicWriter writer)
{
    for (Kind &kind : kinds()) {
        if (kind.uri == uri) {
            kind = { uri, std::move(reader), std::move(writer) };
            return;
        }
    }
    kinds().push_back({ uri, std::move(reader), std::move(writer) });
}

void readGraphicData(ReadContext &c, AbstractShape *frame)
{
    const QString uri = c.xml.string("uri"_x);
    for (const Kind &kind : kinds()) {
        if (kind.uri != uri)
            continue;
        for (xml::Children content(c.xml); content.next();)
            kind.reader(c, frame);
        return;
    }
    const QByteArray markup = c.xml.fragment();
    keepMarkup(c, "graphicData", markup, uri);
    xml::Reader reader(markup);
    if (!reader.readRoot())
        return;
    ReadContext inner { reader, c.package, c.part, c.pictures };
    readStandIn(inner, frame);
}

bool isGraphicFrame(const AbstractShape *shape)
{
    if (shape->hasGraphicData())
        return true;
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (part.owner == kPlace)
            return true;
    }
    return false;
}

void writeGraphicData(WriteContext &c, AbstractShape *frame)
{
    if (frame->hasGraphicData()) {
        for (const Kind &kind : kinds()) {
            c.xml.start("a:graphicData").attribute("uri", kind.uri);
            if (kind.writer && kind.writer(c, frame)) {
                c.xml.end();
                return;
            }
            c.xml.cancel();
        }
    }
    writeKept(c, "graphicData");
}

}
