#pragma once
// Markup of plain shapes that stand for something else, such as the cells of a table or the bars of a chart. EMU.
#include <QByteArray>

namespace dml {

inline QByteArray plainTree(const QByteArray &shapes)
{
    return "<p:spTree xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
           "xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" "
           "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\">"
        + shapes + "</p:spTree>";
}

/// rotation: sixtieth thousandths of a degree.
inline QByteArray plainFrame(int64_t x, int64_t y, int64_t width, int64_t height, int rotation = 0)
{
    const auto number = [](int64_t value) { return QByteArray::number(qint64(value)); };
    return (rotation ? "<a:xfrm rot=\"" + number(rotation) + "\">" : QByteArray("<a:xfrm>")) + "<a:off x=\"" + number(x)
        + "\" y=\"" + number(y) + "\"/><a:ext cx=\"" + number(width) + "\" cy=\"" + number(height) + "\"/></a:xfrm>";
}

inline QByteArray plainForm(const char *form)
{
    return QByteArray("<a:prstGeom prst=\"") + form + "\"><a:avLst/></a:prstGeom>";
}

/// look: what p:spPr holds; after: style and text.
inline QByteArray plainShape(const QByteArray &look, const QByteArray &after)
{
    return "<p:sp><p:nvSpPr><p:cNvPr id=\"0\" name=\"\"/><p:cNvSpPr><a:spLocks noSelect=\"1\" noTextEdit=\"1\"/>"
           "</p:cNvSpPr><p:nvPr/></p:nvSpPr><p:spPr>"
        + look + "</p:spPr>" + after + "</p:sp>";
}

}
