#include "core/paint/svg_tree.h"

#include <QXmlStreamReader>

namespace zpt {

void readChildren(QXmlStreamReader &in, SvgNode &node, int level)
{
    constexpr int Deepest = 200;
    while (!in.atEnd()) {
        const QXmlStreamReader::TokenType token = in.readNext();
        if (token == QXmlStreamReader::EndElement)
            return;
        if (token == QXmlStreamReader::StartElement && level == Deepest) {
            in.skipCurrentElement();
            continue;
        }
        if (token != QXmlStreamReader::StartElement && token != QXmlStreamReader::Characters)
            continue;
        node.children.emplace_back();
        SvgNode &child = node.children.back();
        if (token == QXmlStreamReader::Characters) {
            child.text = in.text().toString();
            continue;
        }
        child.name = in.qualifiedName().toString();
        for (const QXmlStreamAttribute &attribute : in.attributes())
            child.attributes.append({ attribute.qualifiedName().toString(), attribute.value().toString() });
        readChildren(in, child, level + 1);
    }
}

void writeStart(QByteArray &out, const SvgNode &node)
{
    out += '<' + node.name.toUtf8();
    for (const auto &[key, value] : node.attributes)
        out += ' ' + key.toUtf8() + "=\"" + value.toHtmlEscaped().toUtf8() + '"';
    out += '>';
}

}
