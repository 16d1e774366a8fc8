/*
 * Turns CSS text into the fields of an HtmlStyle. KImportProperty keeps rules by the last part of
 * their selector: its constructor adds the defaults, add() takes further ones. For an element,
 * apply() looks up names in the order given, which namesOf() lists from weak to strong, and
 * applyDeclarations() hands each value to a setter from properties(). Setters overwrite or build
 * on what the style holds, so values from inherited() have to be in place before rules are
 * applied, and what is applied later wins.
 */
#include "vyn/io/html/html_style.h"

#include "core/drawing/text_face.h"
#include "core/text/fonts.h"
#include "core/text/text_ids.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <optional>

bool HtmlFont::operator==(const HtmlFont &other) const
{
    return family == other.family && link == other.link && linkTip == other.linkTip && size == other.size && larger == other.larger && bold == other.bold
        && italic == other.italic && underline == other.underline && strike == other.strike && capitals == other.capitals
        && position == other.position && color == other.color && highlight == other.highlight && linkLooksLikeText == other.linkLooksLikeText;
}

HtmlStyle HtmlStyle::inherited() const
{
    // Starts from the defaults and copies what passes on to elements inside. Background, lines,
    // padding and isHidden are left out, so they start afresh in each element.
    HtmlStyle inner;
    inner.font = font;
    inner.alignment = alignment;
    // outerLeft keeps the edge that setMargin() adds to: with left 30 around, a margin of 20 gives
    // 50.
    inner.left = inner.outerLeft = left;
    inner.firstLine = firstLine;
    inner.tabStops = tabStops;
    inner.listLevel = listLevel;
    inner.heading = heading;
    inner.numbering = numbering;
    inner.firstNumber = firstNumber;
    inner.toLeft = toLeft;
    inner.keepsBlanks = keepsBlanks;
    inner.keepsLines = keepsLines;
    inner.isDocument = isDocument;
    inner.isListSign = isListSign;
    inner.hasGrid = hasGrid;
    // Shares of a width refer to `room`: the width of the nearest element around that has one.
    inner.room = width > 0 ? width : room;
    return inner;
}

namespace {

/// At the sign, unless it stands in quotes or brackets.
QStringList parted(const QString &text, QChar sign)
{
    // The rest behind the last sign is a part too, so an empty text gives one empty part, and two
    // blanks in a row give an empty one between them.
    QStringList parts;
    int start = 0, depth = 0;
    QChar quote;
    for (int i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (!quote.isNull()) {
            quote = c == quote ? QChar() : quote;
        } else if (c == '"' || c == '\'') {
            quote = c;
        } else if (c == '(' || c == ')') {
            // May fall below 0 at a stray ')', after which signs still part, as the test is depth
            // <= 0. At ';', "url(a;b);c" gives "url(a;b)" and "c".
            depth += c == '(' ? 1 : -1;
        } else if (c == sign && depth <= 0) {
            parts.append(text.mid(start, i - start));
            start = i + 1;
        }
    }
    return parts << text.mid(start);
}

/// In points; parts of `whole` where it is a share.
std::optional<double> lengthOf(const QString &value, double whole)
{
    // Anchored at the start alone: what follows the unit is ignored, so "12px/1.5" reads as 12 px,
    // which is 9 points. Units must come in small letters.
    static const QRegularExpression form(QStringLiteral("^([-+]?[0-9]*\\.?[0-9]+)\\s*([a-z%]*)"));
    // A pixel is 1/96 inch, thus 0.75 points. A number without a unit counts as pixels.
    constexpr struct {
        const char *unit;
        double points;
    } units[] = { { "pt", 1 }, { "px", 0.75 }, { "", 0.75 }, { "in", 72 }, { "cm", 72 / 2.54 }, { "mm", 72 / 25.4 }, { "pc", 12 } };
    const QRegularExpressionMatch match = form.match(value);
    if (!match.hasMatch())
        return {};
    constexpr double Most = 1e5; // pages may say any
    const double number = qBound(-Most, match.captured(1).toDouble(), Most);
    const QString unit = match.captured(2);
    for (const auto &known : units) {
        if (unit == QLatin1String(known.unit))
            return number * known.points;
    }
    // With `whole` 12, "50%" gives 6 and "1.5em" gives 18. Callers that pass 0 get 0 for shares.
    if (unit == QLatin1String("%"))
        return whole * number / 100;
    return unit == QLatin1String("em") || unit == QLatin1String("rem") ? std::optional(whole * number) : std::nullopt;
}

void setSize(HtmlStyle &style, const QString &value)
{
    static const QHash<QString, double> names { { "xx-small", 7 }, { "x-small", 7.5 }, { "small", 10 }, { "medium", 12 }, { "large", 13.5 },
        { "x-large", 18 }, { "xx-large", 24 } };
    HtmlFont &font = style.font;
    const bool isShare = value.endsWith(QLatin1Char('%')) || value.endsWith(QLatin1String("em"));
    // lengthOf() with a whole of 1 gives the factor: "150%" is 1.5. What can't be read counts as 1
    // and changes nothing.
    const double share = value == QLatin1String("larger") ? 1.2 : value == QLatin1String("smaller") ? 1 / 1.2
        : isShare                                                                                   ? lengthOf(value, 1).value_or(1)
                                                                                                    : 0;
    // As long as no size is known, the factor gathers in `larger`. With size 12, "200%" gives 24;
    // without one, `larger` doubles.
    if (share > 0)
        (font.size > 0 ? font.size : font.larger) *= share;
    else if (const double size = names.value(value, lengthOf(value, 0).value_or(0)); size > 0)
        font.size = size;
}

void setLine(HtmlStyle &style, int side, const QString &value)
{
    // The place in this list becomes the HtmlLine::Kind, so its order must follow that enum.
    static const QStringList kinds { QStringLiteral("solid"), QStringLiteral("dashed"), QStringLiteral("dotted"), QStringLiteral("double") };
    HtmlLine &line = style.lines[side];
    // Each word shows by its form what it sets, so one setter serves whole borders as well as
    // widths, styles and colors alone. What isn't said stays. "none" hides the line until a kind
    // follows.
    for (const QString &word : parted(value, ' ')) {
        if (const auto width = lengthOf(word, 0))
            line.width = *width;
        else if (word == QLatin1String("none") || word == QLatin1String("hidden"))
            line.isHidden = true;
        else if (const int kind = kinds.indexOf(word); kind >= 0)
            line.kind = HtmlLine::Kind(kind), line.isHidden = false;
        else if (const QColor color = parseCssColor(word); color.isValid())
            line.color = color;
    }
}

/// Office programs write "black gray-50" or "windowtext pct-20 auto" beside the background.
/// Those that are written come first.
constexpr std::pair<const char *, int> kPatterns[] = { { "gray-5", 6 }, { "gray-10", 7 }, { "gray-20", 8 }, { "gray-25", 9 }, { "gray-30", 10 }, { "gray-40", 11 },
    { "gray-50", 12 }, { "gray-60", 13 }, { "gray-70", 14 }, { "gray-75", 15 }, { "gray-80", 16 }, { "gray-90", 17 }, { "thin-reverse-diag-stripe", 18 },
    { "thin-diag-stripe", 19 }, { "reverse-diag-stripe", 20 }, { "diag-stripe", 21 }, { "reverse-diag-stripe", 22 }, { "diag-stripe", 23 },
    { "thin-vert-stripe", 24 }, { "thin-horz-stripe", 25 }, { "thin-vert-stripe", 26 }, { "thin-horz-stripe", 27 }, { "vert-stripe", 28 }, { "horz-stripe", 29 },
    { "gray-0625", 6 }, { "pct-5", 6 }, { "gray-125", 7 }, { "pct-10", 7 }, { "pct-12", 7 }, { "pct-15", 8 }, { "pct-20", 8 }, { "pct-25", 9 }, { "pct-30", 10 },
    { "pct-35", 11 }, { "pct-37", 11 }, { "pct-40", 11 }, { "pct-50", 12 }, { "pct-60", 13 }, { "pct-62", 13 }, { "pct-70", 14 }, { "pct-75", 15 },
    { "pct-80", 16 }, { "pct-85", 17 }, { "pct-90", 17 } };

void setPattern(HtmlStyle &style, const QString &value)
{
    // "black gray-50" sets patternColor to black and pattern to 12. Words that are neither, such
    // as "auto", change nothing.
    for (const QString &word : parted(value, ' ')) {
        const auto known = std::find_if(std::begin(kPatterns), std::end(kPatterns), [&](const auto &own) { return word == QLatin1String(own.first); });
        if (known != std::end(kPatterns))
            style.pattern = known->second;
        else if (const QColor color = parseCssColor(word); color.isValid())
            style.patternColor = color;
    }
}

void setPadding(HtmlStyle &style, int side, const QString &value)
{
    style.padding[side] = lengthOf(value, 0).value_or(style.padding[side]);
}

void setMargin(HtmlStyle &style, int side, const QString &value)
{
    // The left side alone counts. Adding to outerLeft rather than to left lets a later margin
    // replace an earlier one: with outerLeft 30, "20pt" and then "10pt" end at 40. Negative
    // margins count as 0.
    if (side == 0)
        style.left = style.outerLeft + qMax(0.0, lengthOf(value, 0).value_or(0));
}

using SideSetter = void (*)(HtmlStyle &, int side, const QString &);

// Binds setter and side at compile time, as the table in properties() holds plain function
// pointers without room for a side. Sides are 0 left, 1 top, 2 right and 3 bottom.
template <SideSetter set, int side> void setSide(HtmlStyle &style, const QString &value) { set(style, side, value); }

/// Said as top, right, bottom and left; what misses is as on the other side.
template <SideSetter set> void setSides(HtmlStyle &style, const QString &value)
{
    QStringList said = parted(value, ' ');
    said.removeAll({});
    // The row is chosen by the count of words, the column by the side; the number is the word to
    // take. "1pt 2pt 3pt" uses the third row: left 2pt, top 1pt, right 2pt, bottom 3pt.
    constexpr int from[][4] = { { 0, 0, 0, 0 }, { 1, 0, 1, 0 }, { 1, 0, 1, 2 }, { 3, 0, 1, 2 } };
    for (int side = 0; side < 4 && !said.isEmpty(); ++side)
        set(style, side, said.value(from[qMin(said.size(), 4) - 1][side]));
}

void setBorder(HtmlStyle &style, const QString &value)
{
    // Unlike in setSides(), the words describe one line, "1px solid red", and go to all four
    // sides.
    for (int side = 0; side < 4; ++side)
        setLine(style, side, value);
}

int numberOf(const QHash<QString, int> &names, const QString &value, int missing) { return names.value(value, missing); }

void setDecoration(HtmlStyle &style, const QString &value)
{
    HtmlFont &font = style.font;
    // The value may hold several words, "underline wavy red", hence the search within it. The
    // words for the form affect the underline alone.
    if (value.contains(QLatin1String("underline")))
        font.underline = value.contains(QLatin1String("double")) ? TxUnderlineDouble
            : value.contains(QLatin1String("wavy"))              ? TxUnderlineWave
            : value.contains(QLatin1String("dotted"))            ? TxUnderlineDotted
            : value.contains(QLatin1String("dashed"))            ? TxUnderlineDash
                                                                 : TxUnderlineSingle;
    if (value.contains(QLatin1String("line-through")))
        font.strike = qMax(font.strike, 1);
    // Must be the whole value. Since fonts are inherited, this also takes away the lines that came
    // from an element around.
    if (value == QLatin1String("none"))
        font.underline = font.strike = 0;
}

void setUnderline(HtmlStyle &style, const QString &value)
{
    static const QHash<QString, int> kinds { { "none", TxUnderlineNone }, { "single", TxUnderlineSingle }, { "words", TxUnderlineWords },
        { "double", TxUnderlineDouble }, { "thick", TxUnderlineHeavy }, { "dotted", TxUnderlineDotted }, { "dash", TxUnderlineDash },
        { "dot-dash", TxUnderlineDotDash }, { "dot-dot-dash", TxUnderlineDotDotDash }, { "wave", TxUnderlineWave },
        { "thick-dotted", TxUnderlineDottedHeavy }, { "thick-dash", TxUnderlineDashHeavy }, { "thick-dot-dash", TxUnderlineDotDashHeavy },
        { "thick-dot-dot-dash", TxUnderlineDotDotDashHeavy }, { "thick-wave", TxUnderlineWaveHeavy }, { "long-dash", TxUnderlineDashLong },
        { "wavy-double", TxUnderlineWaveDouble }, { "thick-long-dash", TxUnderlineDashLongHeavy } };
    style.font.underline = numberOf(kinds, value, style.font.underline);
}

void setVerticalAlign(HtmlStyle &style, const QString &value)
{
    using drawing::TextAnchoringType;
    static const QHash<QString, int> anchors { { "top", int(TextAnchoringType::Top) }, { "middle", int(TextAnchoringType::Middle) },
        { "bottom", int(TextAnchoringType::Bottom) } };
    // -1 says that the value is no anchor; then it may be a length to raise by. "50%" at size 10
    // raises by 5; words such as "baseline" give 0.
    style.anchor = numberOf(anchors, value, -1);
    if (style.anchor < 0)
        style.raise = lengthOf(value, style.font.size > 0 ? style.font.size : 12).value_or(0);
    // Many pages place raised and lowered letters by other means; their elements still say what they are.
    style.font.position = value == QLatin1String("super") ? 1 : value == QLatin1String("sub") ? -1 : style.font.position;
}

void setOfficeList(HtmlStyle &style, const QString &value)
{
    static const QRegularExpression level(QStringLiteral("\\blevel([1-9])"));
    // In "l0 level2 lfo1" the level is 2. "ignore" marks a list sign instead and makes no item.
    if (value.startsWith(QLatin1String("ignore"))) {
        style.isListSign = true;
    } else if (const auto match = level.match(value); match.hasMatch()) {
        style.listLevel = match.captured(1).toInt();
        style.isListItem = true;
    }
}

/// "72pt right 216pt", as office programs write them.
void setTabStops(HtmlStyle &style, const QString &value)
{
    static const QHash<QString, int> kinds { { "center", TxTabStops::Center }, { "right", TxTabStops::Right }, { "decimal", TxTabStops::Decimal } };
    style.tabStops.clear();
    // Holds for the next position alone: std::exchange() puts it back to left. "72pt right 216pt"
    // gives 72 as left and 216 as right.
    int kind = TxTabStops::Left;
    for (const QString &word : value.split(' ')) {
        if (const auto at = lengthOf(word, 0); at && *at > 0 && *at < 4000 && style.tabStops.size() < TxTabStops::Max)
            style.tabStops.push_back({ *at, std::exchange(kind, int(TxTabStops::Left)) });
        else
            kind = kinds.value(word, kind);
    }
}

void setWhiteSpace(HtmlStyle &style, const QString &value)
{
    // "preserve" begins with "pre" too, so this serves white-space-collapse as well. "pre-wrap"
    // keeps blanks and lines, "pre-line" and "preserve-breaks" keep lines alone, "nowrap" keeps
    // neither.
    const bool isPre = value.startsWith(QLatin1String("pre")) || value.startsWith(QLatin1String("break-spaces"));
    style.keepsBlanks = isPre && !value.startsWith(QLatin1String("pre-line")) && !value.startsWith(QLatin1String("preserve-breaks"));
    style.keepsLines = isPre;
}

void setDisplay(HtmlStyle &style, const QString &value)
{
    static const QStringList blocks { "block", "flex", "grid", "list-item", "flow-root", "table", "table-row" };
    style.isHidden = value == QLatin1String("none");
    style.isBlock = blocks.contains(value);
    style.holdsBlocks = value == QLatin1String("flex") || value == QLatin1String("grid");
}

void setListSigns(HtmlStyle &style, const QString &value)
{
    static const QHash<QString, int> kinds { { "none", HtmlStyle::NoSigns }, { "disc", HtmlStyle::Bullets }, { "circle", HtmlStyle::Bullets },
        { "square", HtmlStyle::Bullets }, { "decimal", 3 }, { "decimal-leading-zero", 3 }, { "lower-alpha", 0 }, { "lower-latin", 0 },
        { "upper-alpha", 1 }, { "upper-latin", 1 }, { "lower-roman", 6 }, { "upper-roman", 7 }, { "cjk-ideographic", 17 },
        { "simp-chinese-informal", 17 }, { "trad-chinese-informal", 22 } };
    // "list-style" may mix the kind with other words; unknown ones leave numbering as it is, and
    // the last known one wins.
    for (const QString &word : value.split(' '))
        style.numbering = numberOf(kinds, word, style.numbering);
}

/// Of "'Some Font', Arial, sans-serif", the one that browsers show here, or else the author's first wish.
QString familyOf(const QString &value)
{
    static const QRegularExpression kinds(
        QStringLiteral("^(ui-|-apple-)?(system(-ui)?|monospace|(sans-)?serif|rounded|cursive|fantasy|math|emoji|BlinkMacSystemFont)$"), QRegularExpression::CaseInsensitiveOption);
    // `wish` is the first named font that is missing, `kind` the last general one. A general one
    // doesn't end the search, so an installed font behind it still wins.
    QString wish, kind;
    for (const QString &each : value.split(',')) {
        const QString name = QString(each).remove('\'').remove('"').trimmed();
        if (kinds.match(name).hasMatch())
            kind = name;
        else if (!name.isEmpty() && !TxFonts::isMissing(name))
            return name;
        else if (wish.isEmpty())
            wish = name;
    }
    // Reached when no named font is installed. The first wish goes before a general kind; without
    // either the result is empty.
    if (!wish.isEmpty() || kind.isEmpty())
        return wish;
    // Only browsers know kinds by these names.
    const bool hasSerifs = kind.endsWith(QLatin1String("serif"), Qt::CaseInsensitive) && !kind.contains(QLatin1String("sans"), Qt::CaseInsensitive);
    return kind.endsWith(QLatin1String("monospace"), Qt::CaseInsensitive) ? QStringLiteral("Courier New") : hasSerifs ? QStringLiteral("Times New Roman") : QStringLiteral("Arial");
}

/// "italic bold 12px/1.5 'Some Font', serif"
void setFont(HtmlStyle &style, const QString &value)
{
    const QStringList words = value.split(' ', Qt::SkipEmptyParts);
    // The shorthand resets both, so a bold or italic from before or from around doesn't last.
    style.font.bold = style.font.italic = 0;
    for (int i = 0; i < words.size(); ++i) {
        const QString word = words[i].toLower(), size = word.section('/', 0, 0);
        if (word == QLatin1String("italic") || word == QLatin1String("oblique")) {
            style.font.italic = 1;
        } else if (word == QLatin1String("bold") || word.toInt() >= 600) {
            style.font.bold = 1;
        } else if (word != QLatin1String("normal") && !word.toInt() && word != QLatin1String("small-caps")) {
            // The first word that is no style or weight is the size, and all behind it the fonts.
            // In "italic bold 12px/1.5 'Some Font', serif" the size is 12 px, which is 9 points. A
            // plain "400" is passed over as a weight.
            setSize(style, size);
            style.font.family = familyOf(words.mid(i + 1).join(' '));
            return;
        }
    }
}

/// What each property changes. Values come in small letters, but names of fonts as they are.
const QHash<QString, void (*)(HtmlStyle &, const QString &)> &properties()
{
    using S = HtmlStyle &;
    using V = const QString &;
    // Properties that aren't listed are skipped. The order of entries means nothing; that of the
    // declarations does, as "border" and "border-left" write the same fields. Lambdas must not
    // capture, or they wouldn't convert to function pointers. `raise` counts upwards, so "top"
    // turns the sign: "top:-3pt" raises by 3. "clip", "clip-path" and "left" gather in isClipped
    // and don't reset it: "left:-9999px" is about -7499 points, far below the bound of -700.
    static const QHash<QString, void (*)(S, V)> all {
        { "font-family", [](S s, V v) { s.font.family = familyOf(v); } },
        { "font", setFont },
        { "font-size", setSize },
        { "font-weight", [](S s, V v) { s.font.bold = v.startsWith(QLatin1String("bold")) || v.toInt() >= 600; } },
        { "font-style", [](S s, V v) { s.font.italic = v == QLatin1String("italic") || v == QLatin1String("oblique"); } },
        { "font-variant", [](S s, V v) { s.font.capitals = v.contains(QLatin1String("small-caps")); } },
        { "text-transform", [](S s, V v) { s.font.capitals = v == QLatin1String("uppercase") ? 2 : v == QLatin1String("none") ? 0 : s.font.capitals; } },
        { "color", [](S s, V v) { s.font.color = parseCssColor(v); } },
        { "background-color", [](S s, V v) { s.background = parseCssColor(v); } },
        { "background", [](S s, V v) { s.background = parseCssColor(parted(v, ' ').value(0)); } },
        { "mso-pattern", setPattern },
        { "mso-shading", setPattern },
        { "mso-highlight", [](S s, V v) { s.font.highlight = parseCssColor(v); } },
        { "text-decoration", setDecoration },
        { "text-decoration-line", setDecoration },
        { "text-underline", setUnderline },
        { "text-line-through", [](S s, V v) { s.font.strike = v == QLatin1String("double") ? 2 : s.font.strike; } },
        { "vertical-align", setVerticalAlign },
        { "text-align",
            [](S s, V v) {
                static const QHash<QString, int> kinds { { "left", TxAlignLeft }, { "start", 0 }, { "center", TxAlignCenter },
                    { "right", TxAlignRight }, { "end", TxAlignRight }, { "justify", TxAlignJustify } };
                s.alignment = numberOf(kinds, v, s.alignment);
            } },
        { "text-justify", [](S s, V v) { s.alignment = v.startsWith(QLatin1String("distribute")) ? int(TxAlignDistribute) : s.alignment; } },
        { "margin", setSides<setMargin> },
        { "margin-left", setSide<setMargin, 0> },
        { "text-indent", [](S s, V v) { s.firstLine = lengthOf(v, s.font.size).value_or(0); } },
        { "white-space", setWhiteSpace },
        { "white-space-collapse", setWhiteSpace },
        { "display", setDisplay },
        { "visibility", [](S s, V v) { s.isHidden = s.isHidden || v == QLatin1String("hidden") || v == QLatin1String("collapse"); } },
        { "position", [](S s, V v) { s.isLifted = v == QLatin1String("absolute") || v == QLatin1String("fixed"); } },
        { "top", [](S s, V v) { s.raise = -lengthOf(v, s.font.size > 0 ? s.font.size : 12).value_or(0); } },
        { "bottom", [](S s, V v) { s.raise = lengthOf(v, s.font.size > 0 ? s.font.size : 12).value_or(0); } },
        { "mso-text-raise", [](S s, V v) { const double by = lengthOf(v, 0).value_or(0); s.font.position = by > 0 ? 1 : by < 0 ? -1 : 0; } },
        { "clip", [](S s, V v) { s.isClipped = s.isClipped || v.startsWith(QLatin1String("rect(")); } },
        { "clip-path", [](S s, V v) { s.isClipped = s.isClipped || v == QLatin1String("inset(50%)") || v == QLatin1String("inset(100%)"); } },
        { "left", [](S s, V v) { s.isClipped = s.isClipped || lengthOf(v, 0).value_or(0) < -700; } },
        { "mso-hide", [](S s, V v) { s.isHidden = v == QLatin1String("all"); } },
        { "list-style-type", setListSigns },
        { "list-style", setListSigns },
        { "direction", [](S s, V v) { s.toLeft = v == QLatin1String("rtl"); } },
        { "mso-list", setOfficeList },
        { "mso-outline-level", [](S s, V v) { s.heading = qBound(0, v.toInt(), 9); } },
        { "mso-special-format", [](S s, V v) { s.isListSign = s.isListSign || v.startsWith(QLatin1String("bullet")); } },
        { "tab-stops", setTabStops },
        { "mso-tab-count", [](S s, V v) { s.tabs = qBound(0, v.toInt(), 20); } },
        { "width", [](S s, V v) { s.width = lengthOf(v, v.endsWith('%') ? s.room : 12).value_or(0); } },
        { "height", [](S s, V v) { s.height = lengthOf(v, 0).value_or(0); } },
        { "padding-left", setSide<setPadding, 0> },
        { "padding-top", setSide<setPadding, 1> },
        { "padding-right", setSide<setPadding, 2> },
        { "padding-bottom", setSide<setPadding, 3> },
        { "border-left", setSide<setLine, 0> },
        { "border-left-width", setSide<setLine, 0> },
        { "border-left-style", setSide<setLine, 0> },
        { "border-left-color", setSide<setLine, 0> },
        { "border-top", setSide<setLine, 1> },
        { "border-top-width", setSide<setLine, 1> },
        { "border-top-style", setSide<setLine, 1> },
        { "border-top-color", setSide<setLine, 1> },
        { "border-right", setSide<setLine, 2> },
        { "border-right-width", setSide<setLine, 2> },
        { "border-right-style", setSide<setLine, 2> },
        { "border-right-color", setSide<setLine, 2> },
        { "border-bottom", setSide<setLine, 3> },
        { "border-bottom-width", setSide<setLine, 3> },
        { "border-bottom-style", setSide<setLine, 3> },
        { "border-bottom-color", setSide<setLine, 3> },
        { "padding", setSides<setPadding> },
        { "border", setBorder },
        { "border-width", setSides<setLine> },
        { "border-style", setSides<setLine> },
        { "border-color", setSides<setLine> },
    };
    return all;
}

}

// An invalid QColor says that there is no color: for transparent ones and for what can't be read.
// Expects small letters.
QColor parseCssColor(const QString &value)
{
    static const QRegularExpression numbers(QStringLiteral("^rgba?\\(\\s*(\\d+)[\\s,]+(\\d+)[\\s,]+(\\d+)(?:[\\s,/]+([0-9.]+)(%?))?"));
    const auto match = numbers.match(value);
    if (match.hasMatch()) {
        const double opacity = match.captured(4).isEmpty() ? 1 : qMin(match.captured(4).toDouble() / (match.captured(5).isEmpty() ? 1 : 100), 1.0);
        // Mixes with white, as the result carries no opacity: black at 0.5 gives 255 - 255 * 0.5 =
        // 127.5, rounded to 128.
        const auto onWhite = [&](int part) { return qRound(255 - (255 - qMin(match.captured(part).toInt(), 255)) * opacity); };
        return opacity > 0 ? QColor(onWhite(1), onWhite(2), onWhite(3)) : QColor();
    }
    // Stricter than QColor, which reads eight digits with the opacity first, while CSS puts it
    // last.
    static const QRegularExpression name(QStringLiteral("^(#[0-9a-f]{3}|#[0-9a-f]{6}|[a-z]+)$"));
    if (value == QLatin1String("transparent") || !name.match(value).hasMatch())
        return {};
    return QColor::isValidColor(value) ? QColor(value) : QColor();
}

KImportProperty::KImportProperty()
{
    // Goes through add() like other rules and stands first, so later rules for the same name come
    // behind and win. Selectors and properties must be ones that add() and properties() know.
    add(QStringLiteral("b,strong,th{font-weight:bold} i,em,cite,dfn,var{font-style:italic} u,ins{text-decoration:underline}"
                       "s,strike,del{text-decoration:line-through} sup{vertical-align:super} sub{vertical-align:sub}"
                       "h1{font-weight:bold;font-size:200%} h2{font-weight:bold;font-size:150%} h3{font-weight:bold;font-size:120%}"
                       "h1{mso-outline-level:1} h2{mso-outline-level:2} h3{mso-outline-level:3} h4{mso-outline-level:4} h5{mso-outline-level:5}"
                       "h6{mso-outline-level:6} h4,h5,h6{font-weight:bold} small{font-size:83%} big{font-size:120%} code,tt,kbd,samp,pre{font-family:monospace}"
                       "pre{white-space:pre} mark{mso-highlight:yellow} center,th,caption{text-align:center} blockquote,dd{margin-left:30pt}"
                       "ol{list-style-type:decimal} ul{list-style-type:disc}"
                       // Some browsers copy these names without what they mean.
                       ".sdfootnotesym{vertical-align:super}"
                       ".sr-only,.visually-hidden,.visuallyhidden,.screen-reader-text,.a-offscreen{position:absolute;clip:rect(0)}"));
}

void KImportProperty::add(const QString &rules)
{
    static const QRegularExpression comments(QStringLiteral("/\\*.*?\\*/|<!--|-->"), QRegularExpression::DotMatchesEverythingOption);
    // An element name, a class or an id, or a name with one of them: "td.note". "a:hover", "*" and
    // "ul>li" don't fit.
    static const QRegularExpression simple(QStringLiteral("^[a-z0-9]*([.#][-\\w]+)?$"), QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression blank(QStringLiteral("\\s+"));
    constexpr int Most = 20000;
    const QString text = QString(rules).remove(comments);
    for (int at = 0; m_rules.size() + m_innerRules.size() < Most;) {
        const int open = text.indexOf('{', at);
        // Counts brackets up to the matching one, so that "@media print{p{color:red}}" is one
        // block and is skipped as a whole below.
        int close = open;
        for (int depth = open < 0 ? 0 : 1; depth > 0 && ++close < text.size();)
            depth += text[close] == '{' ? 1 : text[close] == '}' ? -1 : 0;
        if (open < 0 || close >= text.size())
            return;
        const QString selectors = text.mid(at, open - at).trimmed(), declarations = text.mid(open + 1, close - open - 1);
        at = close + 1;
        if (selectors.startsWith('@'))
            continue;
        for (const QString &selector : selectors.split(',')) {
            QStringList parts = selector.toLower().split(blank, Qt::SkipEmptyParts);
            // Drops this selector alone: "p:hover, td" still gives the rule for td.
            if (parts.isEmpty() || !std::all_of(parts.begin(), parts.end(), [](const QString &part) { return simple.match(part).hasMatch(); }))
                continue;
            // Rules are found by the element they style. "td.a .b" is kept under ".b" with "td.a"
            // as what must lie around.
            const QString last = parts.takeLast();
            // Later blocks come behind earlier ones and win; the ';' keeps them from running
            // together when the last declaration has none.
            if (parts.isEmpty())
                m_rules[last] += declarations + ';';
            else
                m_innerRules[last].push_back({ parts, declarations });
        }
    }
}

QStringList KImportProperty::namesOf(const QString &element, const QString &classes, const QString &id)
{
    constexpr int Most = 100;
    const QStringList own = classes.toLower().split(' ', Qt::SkipEmptyParts).mid(0, Most);
    // From weak to strong, so that stronger names overwrite in apply(). Element "td", classes "A
    // b" and id "X" give td, .a, .b, td.a, td.b, #x, td#x. The element is taken as it comes and
    // must be in small letters, as add() stores selectors so.
    QStringList names { element };
    for (const QString &name : own)
        names.append('.' + name);
    for (const QString &name : own)
        names.append(element + '.' + name);
    if (!id.isEmpty())
        names.append({ '#' + id.toLower(), element + '#' + id.toLower() });
    return names;
}

/// Each selector fits an element around, in their order.
static bool isInside(const KImportProperty::Around &around, const QStringList &selectors)
{
    // around[0] must be the nearest element, as the last selector is met first. For "table tr"
    // within tr, tbody, table, `left` goes 2, 1, 1, 0. The nearest fit can be taken at once, as it
    // leaves the most elements for the rest.
    int left = selectors.size();
    for (size_t i = 0; i < around.size() && left; ++i)
        left -= around[i].contains(selectors[left - 1]);
    return !left;
}

void KImportProperty::apply(HtmlStyle *style, const QStringList &names, const std::function<Around()> &around) const
{
    // m_letters adds up over all calls, so this bounds the work of the whole object, not that for
    // one element. Once it is reached, no more rules apply.
    constexpr qint64 MostLetters = 10000000;
    constexpr int Look = 10; // around an element takes as long as so many of them
    std::optional<Around> known; // for the hundreds of rules that may ask
    for (const QString &name : names) {
        const auto rule = m_rules.constFind(name);
        // Plain rules of a name go before its inner ones, and both before those of the next name.
        if (rule != m_rules.constEnd() && (m_letters += rule->size()) < MostLetters)
            applyDeclarations(style, *rule);
        const auto inner = m_innerRules.constFind(name);
        // Each look costs 10 whether the rule fits or not, so a million looks use up the limit.
        for (size_t i = 0; inner != m_innerRules.constEnd() && i < inner->size() && (m_letters += Look) < MostLetters; ++i) {
            // Asked for at most once per call, and not at all if no inner rule comes up.
            if (!known)
                known = around();
            if (!isInside(*known, (*inner)[i].around))
                continue;
            applyDeclarations(style, (*inner)[i].declarations);
            m_letters += (*inner)[i].declarations.size();
        }
    }
}

void KImportProperty::applyDeclarations(HtmlStyle *style, const QString &declarations)
{
    // parted() keeps a ';' in quotes or in url(...) from ending a declaration.
    for (const QString &declaration : parted(declarations, ';')) {
        const int colon = declaration.indexOf(':');
        const QString name = declaration.left(colon).trimmed().toLower();
        const auto property = colon > 0 ? properties().constFind(name) : properties().constEnd();
        if (property == properties().constEnd())
            continue;
        // The mark is taken off so that setters can read the value; it gives no priority.
        QString value = declaration.mid(colon + 1).remove(QLatin1String("!important")).trimmed();
        if (name != QLatin1String("font-family") && name != QLatin1String("font"))
            value = value.toLower();
        (*property)(*style, value);
    }
}

QString cssPattern(int pattern)
{
    // The first entry with the number counts: 12 gives "gray-50", not "pct-50". Names that stand
    // for two numbers read back as the first: 22 is written as "reverse-diag-stripe" and read as
    // 20.
    const auto known = std::find_if(std::begin(kPatterns), std::end(kPatterns), [&](const auto &own) { return own.second == pattern; });
    return known == std::end(kPatterns) ? QString() : QString::fromLatin1(known->first);
}
