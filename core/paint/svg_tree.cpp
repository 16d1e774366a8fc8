#include "core/paint/svg_tree.h"

#include <QRegularExpression>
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

static QString inStyle(const QString &style, const QString &property)
{
    for (const QString &entry : style.split(QLatin1Char(';'))) {
        if (entry.section(QLatin1Char(':'), 0, 0).trimmed() == property)
            return entry.section(QLatin1Char(':'), 1).trimmed();
    }
    return {};
}

void SvgStyles::learn(const SvgNode &node)
{
    if (node.kind() == QLatin1String("style")) {
        static const QRegularExpression rule(QStringLiteral("([^{}]+)\\{([^{}]*)\\}")), target(QStringLiteral("([\\w-]*)((?:\\.[\\w-]+)?)\\s*$"));
        for (const SvgNode &words : node.children) {
            for (auto rules = rule.globalMatch(words.text); rules.hasNext();) {
                const QRegularExpressionMatch found = rules.next();
                for (const QString &selector : found.captured(1).split(QLatin1Char(','))) {
                    const QRegularExpressionMatch last = target.match(selector);
                    m_rules[last.captured(last.capturedLength(2) ? 2 : 1)] += found.captured(2) + QLatin1Char(';');
                }
            }
        }
    }
    for (const SvgNode &child : node.children)
        learn(child);
}

QString SvgStyles::own(const SvgNode &node, const QString &property) const
{
    QString value = inStyle(node.attribute(QStringLiteral("style")), property);
    for (const QString &name : node.attribute(QStringLiteral("class")).split(QLatin1Char(' '), Qt::SkipEmptyParts)) {
        if (value.isEmpty())
            value = inStyle(m_rules.value(QLatin1Char('.') + name), property);
    }
    if (value.isEmpty())
        value = inStyle(m_rules.value(node.kind()), property);
    return value.isEmpty() ? node.attribute(property) : value;
}

QString SvgStyles::inherited(const std::vector<const SvgNode *> &path, const QString &property) const
{
    for (auto node = path.rbegin(); node != path.rend(); ++node) {
        if (const QString value = own(**node, property); !value.isEmpty())
            return value;
    }
    return {};
}

void writeStart(QByteArray &out, const SvgNode &node)
{
    out += '<' + node.name.toUtf8();
    for (const auto &[key, value] : node.attributes)
        out += ' ' + key.toUtf8() + "=\"" + value.toHtmlEscaped().toUtf8() + '"';
    out += '>';
}

}
