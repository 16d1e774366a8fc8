#include "core/paint/svg_tree.h"

#include "core/base/budget.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>

namespace zpt {

void readChildren(QXmlStreamReader &in, SvgNode &node, int level)
{
    constexpr int Deepest = 200, Element = 3;
    while (!in.atEnd()) {
        const QXmlStreamReader::TokenType token = in.readNext();
        if (token == QXmlStreamReader::EndElement)
            return;
        if (token == QXmlStreamReader::StartElement && (level == Deepest || !Budget::take(Element))) {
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

void SvgNode::set(const QString &property, const QString &value)
{
    bool isSaid = false;
    for (auto &[key, old] : attributes) {
        if (key == property)
            old = value;
        else if (key == QLatin1String("style"))
            old += QLatin1Char(';') + property + QLatin1Char(':') + value;
        isSaid |= key == property;
    }
    if (!isSaid)
        attributes.append({ property, value });
}

/// Out of "italic bold 12px/30px Georgia, serif".
static QString ofFont(const QString &font, const QString &property)
{
    static const QRegularExpression form(QStringLiteral("^(.*?)([\\d.]+[a-z%]+)(?:/\\S+)?\\s+(.+)$")), weight(QStringLiteral("\\b(bold\\w*|[1-9]00)\\b")), style(QStringLiteral("\\b(italic|oblique)\\b"));
    const QRegularExpressionMatch found = form.match(font);
    return property == QLatin1String("font-size") ? found.captured(2)
        : property == QLatin1String("font-family") ? found.captured(3)
        : property == QLatin1String("font-weight") ? weight.match(found.captured(1)).captured()
        : property == QLatin1String("font-style")  ? style.match(found.captured(1)).captured()
                                                   : QString();
}

static QString inStyle(const QString &style, const QString &property)
{
    QString last;
    for (const QString &entry : style.split(QLatin1Char(';'))) {
        const QString name = entry.section(QLatin1Char(':'), 0, 0).trimmed(), value = entry.section(QLatin1Char(':'), 1).trimmed();
        if (name == property)
            last = value;
        else if (const QString part = name == QLatin1String("font") ? ofFont(value, property) : QString(); !part.isEmpty())
            last = part;
    }
    return last;
}

void SvgStyles::learn(const SvgNode &node)
{
    if (node.kind() == QLatin1String("style")) {
        static const QRegularExpression rule(QStringLiteral("([^{}]+)\\{([^{}]*)\\}")), target(QStringLiteral("([\\w-]*)((?:\\.[\\w-]+)?)\\s*$"));
        for (const SvgNode &words : node.children) {
            constexpr int Selector = 10;
            for (auto rules = rule.globalMatch(words.text); rules.hasNext();) {
                const QRegularExpressionMatch found = rules.next();
                for (const QString &selector : found.captured(1).split(QLatin1Char(','))) {
                    if (!Budget::take(Selector))
                        return;
                    const QRegularExpressionMatch last = target.match(selector);
                    static const QRegularExpression gap(QStringLiteral("[\\s>]+"));
                    QStringList around = selector.split(gap, Qt::SkipEmptyParts);
                    if (!around.isEmpty())
                        around.removeLast();
                    m_rules[last.captured(last.capturedLength(2) ? 2 : 1)].append({ around, found.captured(2) });
                }
            }
        }
    }
    for (const SvgNode &child : node.children)
        learn(child);
}

/// Groups are told by their kind, class or name.
static bool isWithin(const QStringList &groups, const std::vector<const SvgNode *> &path, size_t level)
{
    return std::all_of(groups.begin(), groups.end(), [&](const QString &wanted) {
        return std::any_of(path.begin(), path.begin() + std::ptrdiff_t(level), [&wanted](const SvgNode *group) {
            return wanted == group->kind() || wanted == QLatin1Char('#') + group->attribute(QStringLiteral("id"))
                || (wanted.startsWith(QLatin1Char('.')) && group->attribute(QStringLiteral("class")).split(QLatin1Char(' ')).contains(wanted.mid(1)));
        });
    });
}

QString SvgStyles::own(const std::vector<const SvgNode *> &path, size_t level, const QString &property) const
{
    const SvgNode &node = *path[level];
    QString value = inStyle(node.attribute(QStringLiteral("style")), property);
    QStringList selectors = node.attribute(QStringLiteral("class")).split(QLatin1Char(' '), Qt::SkipEmptyParts);
    for (QString &name : selectors)
        name.prepend(QLatin1Char('.'));
    selectors.append(node.kind());
    for (const QString &selector : selectors) {
        const QVector<Rule> rules = m_rules.value(selector);
        constexpr int Ask = 2, PerRule = 3;
        if (!Budget::take(Ask + rules.size() * PerRule))
            return {};
        for (const Rule &rule : rules) {
            if (value.isEmpty() && isWithin(rule.around, path, level))
                value = inStyle(rule.style, property);
        }
    }
    return value.isEmpty() ? node.attribute(property) : value;
}

QString SvgStyles::inherited(const std::vector<const SvgNode *> &path, const QString &property) const
{
    for (size_t level = path.size(); level--;) {
        if (const QString value = own(path, level, property); !value.isEmpty())
            return value;
    }
    return {};
}

QChar SvgNumbers::letter()
{
    skip();
    return m_at < m_text.size() && m_text[m_at].isLetter() ? m_text[m_at++] : QChar();
}

bool SvgNumbers::atEnd()
{
    skip();
    return m_at >= m_text.size();
}

double SvgNumbers::number()
{
    static const QRegularExpression form(QStringLiteral("[-+]?(\\d+\\.?\\d*|\\.\\d+)([eE][-+]?\\d+)?"));
    skip();
    if (!Budget::take(1))
        m_at = m_text.size();
    // Looking for broken letters in all of a long text each time would take minutes.
    constexpr auto Here = QRegularExpression::AnchoredMatchOption, Unchecked = QRegularExpression::DontCheckSubjectStringMatchOption;
    const auto found = form.match(m_text, m_at, QRegularExpression::NormalMatch, Here | Unchecked);
    m_at = found.hasMatch() ? found.capturedEnd() : m_text.size();
    return found.captured().toDouble();
}

bool SvgNumbers::flag()
{
    skip();
    return m_at < m_text.size() && m_text[m_at++] == QLatin1Char('1');
}

void SvgNumbers::skip()
{
    while (m_at < m_text.size() && (m_text[m_at].isSpace() || m_text[m_at] == QLatin1Char(',')))
        ++m_at;
}

double svgLength(const QString &text, double fontSize, double whole)
{
    static const QRegularExpression form(QStringLiteral("^\\s*([-+]?(?:\\d+\\.?\\d*|\\.\\d+)(?:[eE][-+]?\\d+)?)\\s*([a-z%]*)"));
    const QRegularExpressionMatch found = form.match(text);
    const QString unit = found.captured(2);
    const struct {
        const char *name;
        double size;
    } units[] = { { "em", fontSize }, { "rem", SvgFontSize }, { "ex", fontSize / 2 }, { "%", whole / 100 }, { "pt", 96 / 72.0 },
        { "pc", 16 }, { "mm", 96 / 25.4 }, { "cm", 96 / 2.54 }, { "in", 96 } };
    const auto known = std::find_if(std::begin(units), std::end(units), [&](const auto &each) { return unit == QLatin1String(each.name); });
    return found.captured(1).toDouble() * (known == std::end(units) ? 1 : known->size);
}

QTransform svgTransform(const SvgNode &node, const char *attribute)
{
    static const QRegularExpression step(QStringLiteral("(\\w+)\\s*\\(([^)]*)\\)"));
    QTransform all;
    for (auto steps = step.globalMatch(node.attribute(QLatin1String(attribute))); steps.hasNext();) {
        const QRegularExpressionMatch found = steps.next();
        const QString kind = found.captured(1);
        SvgNumbers in(found.captured(2));
        const double a = in.number(), b = in.atEnd() && kind == QLatin1String("scale") ? a : in.number();
        QTransform next;
        if (kind == QLatin1String("translate")) {
            next.translate(a, b);
        } else if (kind == QLatin1String("scale")) {
            next.scale(a, b);
        } else if (kind == QLatin1String("rotate")) {
            const double y = in.number();
            next.translate(b, y).rotate(a).translate(-b, -y);
        } else if (kind == QLatin1String("skewX")) {
            next.shear(std::tan(a * M_PI / 180), 0);
        } else if (kind == QLatin1String("skewY")) {
            next.shear(0, std::tan(a * M_PI / 180));
        } else if (kind == QLatin1String("matrix")) {
            const double c = in.number(), d = in.number(), x = in.number();
            next = QTransform(a, b, c, d, x, in.number());
        }
        all = next * all;
    }
    return all;
}

void writeStart(QByteArray &out, const SvgNode &node)
{
    out += '<' + node.name.toUtf8();
    for (const auto &[key, value] : node.attributes)
        out += ' ' + key.toUtf8() + "=\"" + value.toHtmlEscaped().toUtf8() + '"';
    out += '>';
}

}
