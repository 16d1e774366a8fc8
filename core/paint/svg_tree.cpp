/*
 * Builds a tree of elements and words from an XML reader, answers what an element looks like, and
 * turns attribute texts into numbers, lengths and transforms. SvgStyles gathers the rules of style
 * elements once, when it is made, and is then asked along a path that leads from the outermost
 * node to the element. The element's own style goes before those rules, and they go before its
 * plain attributes. Elements, selectors, lookups of rules and numbers draw on one shared Budget;
 * once it is spent, results are incomplete, but nothing reports an error.
 */
#include "core/paint/svg_tree.h"

#include "core/base/budget.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>

namespace zpt {

// Consumes everything up to the end of the element in which the reader stands. Each deeper call
// eats its own child's end and skipCurrentElement that of a skipped one, so an end seen here is
// the node's own.
void readChildren(QXmlStreamReader &in, SvgNode &node, int level)
{
    constexpr int Deepest = 200, Element = 3;
    while (!in.atEnd()) {
        const QXmlStreamReader::TokenType token = in.readNext();
        if (token == QXmlStreamReader::EndElement)
            return;
        // A refused element loses all that is in it, but reading goes on behind it, in step with
        // the nesting.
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

// Appends to an existing style, where readStyle lets the later entry win: "fill:red" becomes
// "fill:red;fill:blue" and gives blue. The plain attribute is replaced too, or added if there is
// none.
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
    // Words are skipped until one is a number with a unit, so in "700 12px Arial" the 700 is left
    // for the weight. A size without a unit doesn't match, and then every part comes out empty.
    static const QRegularExpression form(QStringLiteral("^((?:\\S++\\s++)*?)([\\d.]++[a-z%]++)(?:/\\S++)?\\s++(.+)$")), weight(QStringLiteral("\\b(bold\\w*|[1-9]00)\\b")), style(QStringLiteral("\\b(italic|oblique)\\b"));
    const QRegularExpressionMatch found = form.match(font);
    return property == QLatin1String("font-size") ? found.captured(2)
        : property == QLatin1String("font-family") ? found.captured(3)
        : property == QLatin1String("font-weight") ? weight.match(found.captured(1)).captured()
        : property == QLatin1String("font-style")  ? style.match(found.captured(1)).captured()
                                                   : QString();
}

// Later entries replace earlier ones. `font` spreads into its parts where it stands: "font:bold
// 12px Arial;font-size:20px" ends with a size of 20px, the other order with 12px.
static QMap<QString, QString> readStyle(const QString &style)
{
    QMap<QString, QString> says;
    for (const QString &entry : style.split(QLatin1Char(';'))) {
        const QString name = entry.section(QLatin1Char(':'), 0, 0).trimmed();
        const QString value = entry.section(QLatin1Char(':'), 1).section(QLatin1Char('!'), 0, 0).trimmed(); // "!important"
        for (const char *part : { "font-size", "font-family", "font-weight", "font-style" }) {
            const QString said = name == QLatin1String("font") ? ofFont(value, QLatin1String(part)) : QString();
            if (!said.isEmpty())
                says.insert(QLatin1String(part), said);
        }
        if (!name.isEmpty() && !value.isEmpty())
            says.insert(name, value);
    }
    return says;
}

// Goes through the nodes in document order, which becomes the order of m_rules and decides between
// equal weights. If the budget runs out, the rules already added stay.
void SvgStyles::learn(const SvgNode &node)
{
    if (node.kind() == QLatin1String("style")) {
        static const QRegularExpression rule(QStringLiteral("([^{}]+)\\{([^{}]*)\\}")), nothing(QStringLiteral("/\\*.*?\\*/|@[^;{}]*;"), QRegularExpression::DotMatchesEverythingOption);
        QString text;
        for (const SvgNode &words : node.children)
            text += words.text;
        text.remove(nothing); // remarks, and other sheets
        for (auto rules = rule.globalMatch(text); rules.hasNext();) {
            const QRegularExpressionMatch found = rules.next();
            const QMap<QString, QString> says = readStyle(found.captured(2));
            constexpr int Selector = 10;
            for (const QString &selector : found.captured(1).split(QLatin1Char(','))) {
                if (!Budget::take(Selector))
                    return;
                add(selector, says);
            }
        }
    }
    for (const SvgNode &child : node.children)
        learn(child);
}

// Files a rule once, by the last part of its selector. "g.land > path#France" weighs 101 + 10001 =
// 10102 and goes under "#France". `>` is treated as a plain gap, so it holds at any depth. A part
// that isn't understood discards the whole selector before anything is stored.
void SvgStyles::add(const QString &selector, const QMap<QString, QString> &says)
{
    static const QRegularExpression gap(QStringLiteral("[\\s>]+")), form(QStringLiteral("^(\\*|[\\w-]*)((?:[.#][\\w-]+)*)$")), part(QStringLiteral("([.#])([\\w-]+)"));
    constexpr int OfId = 10000, OfClass = 100;
    Rule rule { {}, 0, says };
    for (const QString &each : selector.split(gap, Qt::SkipEmptyParts)) {
        const QRegularExpressionMatch found = form.match(each);
        if (!found.hasMatch())
            return; // what lies under a mouse, and the like
        Selector known;
        known.kind = found.captured(1) == QLatin1String("*") ? QString() : found.captured(1);
        rule.weight += !known.kind.isEmpty();
        for (auto parts = part.globalMatch(found.captured(2)); parts.hasNext();) {
            const QRegularExpressionMatch one = parts.next();
            const bool isId = one.captured(1) == QLatin1String("#");
            isId ? void(known.id = one.captured(2)) : known.classes.append(one.captured(2));
            rule.weight += isId ? OfId : OfClass;
        }
        rule.selectors.append(known);
    }
    if (rule.selectors.isEmpty())
        return;
    const Selector &last = rule.selectors.last();
    // The name that narrows most is taken: id, then first class, then kind. `*` gives the empty
    // name, which rulesFor looks up whatever the element is.
    const QString place = !last.id.isEmpty() ? QLatin1Char('#') + last.id : !last.classes.isEmpty() ? QLatin1Char('.') + last.classes.first() : last.kind;
    m_places[place].append(int(m_rules.size()));
    m_rules.push_back(rule);
}

static QStringList classesOf(const SvgNode &node)
{
    static const QRegularExpression gap(QStringLiteral("\\s+"));
    constexpr int Most = 2000; // signs, which are taken apart for each rule
    return node.attribute(QStringLiteral("class")).left(Most).split(gap, Qt::SkipEmptyParts);
}

bool SvgStyles::Selector::fits(const SvgNode &node) const
{
    const QStringList own = classes.isEmpty() ? QStringList() : classesOf(node);
    return (kind.isEmpty() || kind == node.kind()) && (id.isEmpty() || id == node.attribute(QStringLiteral("id")))
        && std::all_of(classes.begin(), classes.end(), [&own](const QString &wanted) { return own.contains(wanted); });
}

// Looks up candidates by name instead of trying all rules. The pointers lead into m_rules, which
// stays as it is after the constructor. With the budget spent no rule applies.
std::vector<const SvgStyles::Rule *> SvgStyles::rulesFor(const std::vector<const SvgNode *> &path, size_t level) const
{
    if (m_rules.empty())
        return {};
    const SvgNode &node = *path[level];
    QVector<int> places = m_places.value(QLatin1Char('#') + node.attribute(QStringLiteral("id"))) + m_places.value(node.kind()) + m_places.value(QString());
    for (const QString &name : classesOf(node))
        places += m_places.value(QLatin1Char('.') + name);
    constexpr int Ask = 2, PerRule = 3;
    if (!Budget::take(Ask + places.size() * PerRule))
        return {};
    // Candidates come grouped by name; this brings back the order of the sheets, which the stable
    // sort below keeps among equal weights.
    std::sort(places.begin(), places.end());
    std::vector<const Rule *> rules;
    for (const int place : places) {
        const Rule &rule = m_rules[size_t(place)];
        int open = rule.selectors.size() - 1;
        if (!rule.selectors[open--].fits(node))
            continue;
        // Goes outwards, giving each open selector the nearest group that fits. For "g.land path"
        // within svg, g.land, g, path, `open` is 0 after the path, still 0 at the inner g, and -1
        // at g.land, so the rule holds.
        for (size_t around = level; around-- && open >= 0;)
            open -= rule.selectors[open].fits(*path[around]);
        if (open < 0)
            rules.push_back(&rule);
    }
    std::stable_sort(rules.begin(), rules.end(), [](const Rule *a, const Rule *b) { return a->weight < b->weight; });
    return rules;
}

// Each insert overwrites, so light rules go first and the element's own style last. The path must
// not be empty.
QMap<QString, QString> SvgStyles::styleOf(const std::vector<const SvgNode *> &path) const
{
    QMap<QString, QString> all;
    const auto take = [&all](const QMap<QString, QString> &says) {
        for (auto each = says.begin(); each != says.end(); ++each)
            all.insert(each.key(), each.value());
    };
    for (const Rule *rule : rulesFor(path, path.size() - 1))
        take(rule->says);
    take(readStyle(path.back()->attribute(QStringLiteral("style"))));
    return all;
}

// Rules are asked only if the style is silent, which spares the budget, and from the back, where
// the heaviest lies. An empty value counts as unsaid.
QString SvgStyles::own(const std::vector<const SvgNode *> &path, size_t level, const QString &property) const
{
    const SvgNode &node = *path[level];
    const QString style = node.attribute(QStringLiteral("style"));
    QString value = style.isEmpty() ? style : readStyle(style).value(property);
    const std::vector<const Rule *> rules = value.isEmpty() ? rulesFor(path, level) : std::vector<const Rule *>();
    for (auto rule = rules.rbegin(); rule != rules.rend() && value.isEmpty(); ++rule)
        value = (*rule)->says.value(property);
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

// Takes the longest number that starts here: "10-5.5.5" gives 10, -5.5 and 0.5. Without one, or
// without budget, it gives 0 and jumps to the end, so loops that wait for atEnd stop.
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

// Takes just one sign, as flags may stick to what follows: "0150" holds the flags 0 and 1 and the
// number 50.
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

// Unreadable text gives 0, and an unknown or missing unit counts as 1. "12pt" is 12 * 96 / 72 =
// 16; "50%" of a whole of 300 is 150.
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
        // A single factor scales both ways. Elsewhere a missing number is 0, so translate(10) only
        // moves sideways.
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
            // C++ leaves the order of evaluating arguments open, so only the last number is read
            // within the call.
            const double c = in.number(), d = in.number(), x = in.number();
            next = QTransform(a, b, c, d, x, in.number());
        }
        // The rightmost step meets the points first: "translate(10) scale(2)" takes x = 1 to 2,
        // then to 12.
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
