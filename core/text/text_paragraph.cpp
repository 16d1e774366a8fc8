#include "core/runtime/at_exit.h"
#include "core/runtime/dirs.h"
#include "core/store/block.h"
#include "core/text/embedded_fonts.h"
#include "core/text/fonts.h"
#include "core/text/letter_shapes.h"
#include "core/text/line_ends.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"

#include <QFontMetricsF>
#include <QHash>
#include <QLocale>
#include <QRawFont>
#include <QRegularExpression>
#include <QTextCharFormat>
#include <QTextLayout>

#include <algorithm>
#include <cmath>
#include <map>

namespace {

/// Raised and lowered text is written at two thirds of its size.
constexpr double kScriptSize = 2.0 / 3;
/// Qt's shaper fails above this size; larger text is laid out smaller and scaled.
constexpr double kMaxPixelSize = 32000;
/// Wide enough for any line without wrapping.
constexpr double kEndless = 4e6;
/// Characters of a line at most.
constexpr int kLongestLine = 4000;
/// Long texts are laid out by so many: for each line that it breaks Qt looks through the whole word.
constexpr int kLayoutLength = 500;

struct FontHeight {
    double ascent, descent;
};

/// The first segment that reaches behind the position; they follow each other.
const TxSegment *segmentBehind(const QVector<TxSegment> &segments, int position)
{
    return std::upper_bound(segments.begin(), segments.end(), position,
        [](int pos, const TxSegment &segment) { return pos < segment.start + segment.length; });
}

FontHeight heightOf(const TxCharFormat &format, const QString &family, bool heavy)
{
    if (format.latinAscent > 0 && family == format.latin)
        return { format.latinAscent * format.size, format.latinDescent * format.size };
    const TxFontMetrics &metrics = TxFonts::metrics(family, format.bold || heavy, format.italic);
    return { metrics.ascent * format.size, metrics.descent * format.size };
}

std::vector<int> languagesOf(const QVector<TxCharFormat> &formats)
{
    std::vector<int> languages;
    for (const TxCharFormat &format : formats) {
        if (std::find(languages.begin(), languages.end(), format.language) == languages.end())
            languages.push_back(format.language);
    }
    return languages;
}

/// Where the first line begins. An indent that hangs further than there is room ends at the frame's edge; one that leaves no room for letters isn't made.
double startOf(const TxParaSource &source)
{
    const TxParaFormat &para = source.para;
    const double start = std::max(0.0, para.left + para.first);
    return source.width > 0 && para.first > 0 && start >= source.width - para.right ? std::max(0.0, double(para.left)) : start;
}

}

TxParagraph::TxParagraph(TxParaSource source)
    : m_source(std::move(source))
{
    TxMapEntry end;
    for (const TxMapEntry &entry : m_source.map)
        m_mapEnds.push_back(end = { end.stream + entry.stream, end.display + entry.display });
    double largest = 0, withBullet = 0;
    for (int i = 0; i < m_source.formats.size(); ++i) {
        withBullet = qMax(withBullet, m_source.formats[i].size);
        if (!m_source.bullet.exists() || i != m_source.bullet.format)
            largest = qMax(largest, m_source.formats[i].size);
    }
    m_unit = qMax(1.0, std::ceil(withBullet / kMaxPixelSize));
    m_bidirectional = m_source.para.rightToLeft
        || txHasLettersToLeft(m_source.text);

    const TxParaFormat &para = m_source.para;
    const bool areSpaced = para.align == TxAlignDistribute
        || std::any_of(m_source.formats.begin(), m_source.formats.end(), [](const TxCharFormat &format) { return format.spacing != 0; });
    const TxLetterShapes shapes(languagesOf(m_source.formats), areSpaced);
    layOutBullet();
    const double start = startOf(m_source);
    if (m_source.bullet.exists()) {
        // Text stands as far behind the start as that hangs, or follows a wider bullet at once: lines were broken so.
        breakLines(start + std::max(-para.first, m_bulletWidth));
    } else {
        breakLines(start);
    }

    auto space = [&](int packed) {
        const double amount = TxParaSpace::amount(packed);
        return TxParaSpace::isTwips(packed) ? amount : amount / 100 * largest * m_source.leastHeight;
    };
    m_spaceBefore = space(para.spaceBefore);
    m_spaceAfter = space(para.spaceAfter);
    m_pieces.resize(m_lines.size());
}

TxParagraph::~TxParagraph() = default;

QFont TxParagraph::fontOf(const TxCharFormat &format, const QString &family, bool heavy, double share) const
{
    const double size = format.size * (format.position ? kScriptSize : 1) * share / m_unit;
    QFont font = TxFonts::font(family, size, format.bold || heavy, format.italic);
    font.setKerning(format.kerning);
    font.setLetterSpacing(QFont::AbsoluteSpacing, format.spacing / m_unit);
    return font;
}

static TxTabStops ownStops(const TxParaFormat &para)
{
    TxTabStops stops;
    if (para.tabs && KSharedBlock::size(para.tabs) >= sizeof stops)
        std::memcpy(&stops, static_cast<const void *>(KSharedBlock::text(para.tabs)), sizeof stops);
    return stops;
}

static bool hasDecimalStops(const TxParaFormat &para)
{
    const TxTabStops stops = ownStops(para);
    return std::any_of(stops.stops, stops.stops + qBound(0, int(stops.count), int(TxTabStops::Max)),
        [](const auto &stop) { return stop.kind == TxTabStops::Decimal; });
}

int64_t TxParagraph::work() const
{
    constexpr int DecimalTab = 50; // each is measured with all that follows
    return int64_t(m_lines.size()) + (hasDecimalStops(m_source.para) ? int64_t(m_source.text.count(QChar(TxTab))) * DecimalTab : 0);
}

/// By the text's language, since it looks the same on every computer. Prices in translated texts often keep the other sign.
static QChar decimalSign(const QString &column, int language)
{
    static const QRegularExpression amount(QStringLiteral("\\d+(?:[.,](?:\\d+|(?=[-\u2013\u2014])))+")); // also "38,-"
    const QChar own = QLocale(zrt::i18n::lcidToLocale(language)).decimalPoint();
    const QString number = amount.match(column).captured();
    const int last = qMax(number.lastIndexOf(QLatin1Char('.')), number.lastIndexOf(QLatin1Char(',')));
    if (last < 0)
        return own;
    constexpr int Thousand = 3; // digits between the signs of long numbers
    const QChar sign = number.at(last), other = QLatin1Char(sign == QLatin1Char('.') ? ',' : '.');
    if (number.count(sign) > 1)
        return other;
    return number.contains(other) || number.size() - last - 1 != Thousand ? sign : own;
}

/// start: of the line.
static QList<QTextOption::Tab> tabStops(const TxParaFormat &para, double start, double width, double unit)
{
    const TxTabStops stops = ownStops(para);
    QList<QTextOption::Tab> tabs;
    // Behind a hanging start the text's own edge is a stop.
    if (start < para.left)
        tabs.append(QTextOption::Tab((para.left - start) / unit, QTextOption::LeftTab));
    double last = start;
    const int count = qBound(0, int(stops.count), int(TxTabStops::Max));
    for (int i = 0; i < count; ++i) {
        static constexpr QTextOption::TabType kinds[] = { QTextOption::LeftTab, QTextOption::CenterTab,
            QTextOption::RightTab, QTextOption::DelimiterTab };
        const double at = stops.positions[i];
        last = qMax(last, at);
        if (at > start)
            tabs.append(QTextOption::Tab((at - start) / unit, kinds[stops.stops[i].kind & 3]));
    }
    const double distance = stops.defaultDistance > 0 ? stops.defaultDistance : 1440;
    const double end = width > 0 ? start + width : last + 40 * distance;
    // One stop lies behind the line's end: tabs that lead there go on in the next line.
    for (double at = (std::floor(last / distance) + 1) * distance; at < end + distance && tabs.size() < 200; at += distance)
        tabs.append(QTextOption::Tab((at - start) / unit, QTextOption::LeftTab));
    // Text that ends right at a stop goes on at the next one, whatever its width is rounded to.
    constexpr double Twip = 1;
    for (QTextOption::Tab &tab : tabs) {
        if (tab.type == QTextOption::LeftTab)
            tab.position -= Twip / unit;
    }
    // Qt means the side of the text that is seen at the stop; here it is where reading begins.
    for (QTextOption::Tab &tab : tabs) {
        if (para.rightToLeft && tab.type <= QTextOption::RightTab)
            tab.type = tab.type == QTextOption::LeftTab ? QTextOption::RightTab : QTextOption::LeftTab;
    }
    std::sort(tabs.begin(), tabs.end(), [](const auto &a, const auto &b) { return a.position < b.position; });
    return tabs;
}

/// Gives the decimal stops of the first line the sign of the column that stands there. Whole numbers and words end where
/// others have their point: Qt would look for it in the next columns.
static void fitDecimalStops(QTextLayout &layout, int language)
{
    QTextOption option = layout.textOption();
    const QList<QTextOption::Tab> stops = option.tabs();
    QList<QTextOption::Tab> fitted = stops;
    for (QTextOption::Tab &stop : fitted) {
        if (stop.type == QTextOption::DelimiterTab)
            stop.type = QTextOption::RightTab;
    }
    option.setTabs(fitted);
    layout.setTextOption(option);
    // Only the line tells which stops its words pass by.
    layout.beginLayout();
    const QTextLine line = layout.createLine();
    layout.endLayout();
    const QString text = layout.text().section(QChar(QChar::LineSeparator), 0, 0);
    for (int tab = text.indexOf(QChar(TxTab)); tab >= 0; tab = text.indexOf(QChar(TxTab), tab + 1)) {
        const double x = qAbs(line.cursorToX(tab) - line.cursorToX(0));
        const auto stop = std::find_if(stops.begin(), stops.end(), [x](const auto &one) { return one.position > x; });
        if (stop == stops.end())
            break;
        const QString column = text.mid(tab + 1).section(QChar(TxTab), 0, 0);
        const QChar sign = decimalSign(column, language);
        if (stop->type == QTextOption::DelimiterTab && column.contains(sign)) {
            QTextOption::Tab &own = fitted[int(stop - stops.begin())];
            own.type = QTextOption::DelimiterTab;
            own.delimiter = sign;
        }
    }
    option.setTabs(fitted);
    layout.setTextOption(option);
}

/// Letters that stand for themselves, unlike those of scripts that need their ligatures.
static bool isPlainScript(const QStringRef &text)
{
    constexpr ushort FirstComplex = 0x0590, FirstAccented = 0x1E00; // Latin of Vietnam, old Greek, then signs
    return std::all_of(text.begin(), text.end(),
        [](QChar c) { return c.unicode() < FirstComplex || c.unicode() >= FirstAccented; });
}

/// letter: what stands in a cell of its own.
QFont TxParagraph::segmentFont(const TxSegment &segment, const QString &letter, bool plain, double letterSpacing) const
{
    QFont font = fontOf(m_source.formats.at(segment.format), segment.family, segment.heavy, segment.size);
    if (segment.cell > 0)
        font.setLetterSpacing(QFont::AbsoluteSpacing, segment.cell / m_unit - QFontMetricsF(font).horizontalAdvance(letter));
    else if (letterSpacing != 0)
        font.setLetterSpacing(QFont::AbsoluteSpacing, font.letterSpacing() + letterSpacing / m_unit);
    // Ligatures such as "ti" have no character: whoever copies or searches a PDF would miss them. Qt joins no letters
    // that are spaced, be it by the least that it knows.
    constexpr double Least = 1.0 / 64;
    if (font.letterSpacing() == 0 && plain)
        font.setLetterSpacing(QFont::AbsoluteSpacing, Least);
    return font;
}

/// To fill a format takes as long as to break a short line, and thousands of paragraphs share a few.
static QTextCharFormat formatWith(const QFont &font)
{
    constexpr size_t Most = 8;
    thread_local std::vector<std::pair<QFont, QTextCharFormat>> known; // the last one first
    thread_local bool isRegistered = false;
    if (!std::exchange(isRegistered, true))
        KAtExit::registerBeforeExit([] { known.clear(); });
    auto found = std::find_if(known.begin(), known.end(), [&font](const auto &one) { return one.first == font; });
    if (found == known.end()) {
        if (known.size() == Most)
            known.pop_back();
        QTextCharFormat format;
        format.setFont(font);
        found = known.emplace(known.end(), font, format);
    }
    std::rotate(known.begin(), found, found + 1);
    return known.front().second;
}

std::unique_ptr<QTextLayout> TxParagraph::makeLayout(int from, int end, double start, double letterSpacing) const
{
    const TxParaFormat &para = m_source.para;
    const bool breaks = letterSpacing == 0;
    // Equal runs share a font, since each new one is looked up anew.
    std::map<std::tuple<int, int, double, QString, QString, double>, QTextCharFormat> fonts;
    QVector<QTextLayout::FormatRange> ranges;
    for (const TxSegment *at = segmentBehind(m_source.segments, from); at != m_source.segments.end(); ++at) {
        const TxSegment &segment = *at;
        if (segment.start >= end)
            break;
        const int first = qMax(from, segment.start), behind = qMin(end, segment.start + segment.length);
        QTextLayout::FormatRange range;
        range.start = first - from;
        range.length = behind - first;
        const bool plain = isPlainScript(m_source.text.midRef(first, behind - first));
        const QString letter = segment.cell > 0 ? m_source.text.mid(segment.start, segment.length) : QString();
        QTextCharFormat &format = fonts[{ segment.format, segment.heavy | plain << 1, segment.size, segment.family, letter, segment.cell }];
        if (format.isEmpty())
            format = formatWith(segmentFont(segment, letter, plain, letterSpacing));
        range.format = format;
        // Qt joins letters only within a range: a coloured ending still belongs to its Arabic word.
        if (!ranges.isEmpty() && ranges.last().format == format && !isPlainScript(m_source.text.midRef(first - 1, 1)) && !isPlainScript(m_source.text.midRef(first, 1)))
            ranges.last().length += range.length;
        else
            ranges.append(range);
    }
    // Qt takes spacing from this font wherever a range does not say otherwise, so it is a plain one.
    const TxCharFormat &first = m_source.formats.first();
    auto layout = std::make_unique<QTextLayout>(m_source.text.mid(from, end - from),
        TxFonts::font(first.latin, first.size / m_unit, first.bold, first.italic));
    layout->setFormats(ranges);
    layout->setCacheEnabled(true);

    QTextOption option;
    option.setUseDesignMetrics(true);
    option.setTextDirection(para.rightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    option.setWrapMode(m_source.width <= 0 || !breaks ? QTextOption::ManualWrap
            : para.breakInWord             ? QTextOption::WrapAnywhere
                                           : QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setAlignment(Qt::AlignLeft | Qt::AlignAbsolute);
    const bool hasTabs = layout->text().contains(QChar(TxTab));
    if (hasTabs)
        option.setTabs(tabStops(para, start, m_source.width, m_unit));
    layout->setTextOption(option);
    if (hasTabs && !m_source.isUnbroken && hasDecimalStops(para))
        fitDecimalStops(*layout, first.language);
    return layout;
}

/// Where a layout that begins at the position ends: with the text, or between two characters.
int TxParagraph::layoutEnd(int from, int length) const
{
    const QString &text = m_source.text;
    int end = from + length;
    if (end >= text.size())
        return text.size();
    while (end > from + length / 2 && (text.at(end).isLowSurrogate() || text.at(end).isMark()))
        --end;
    return end;
}

void TxParagraph::layOutBullet()
{
    if (!m_source.bullet.exists())
        return;
    const TxCharFormat &format = m_source.formats.at(m_source.bullet.format);
    if (m_source.bullet.picture >= 0) {
        m_bulletWidth = format.size;
        return;
    }
    m_bullet = std::make_unique<QTextLayout>(m_source.bullet.text, fontOf(format, format.latin, format.latinHeavy));
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setUseDesignMetrics(true);
    option.setWrapMode(QTextOption::NoWrap);
    option.setTextDirection(m_source.para.rightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    m_bullet->setTextOption(option);
    m_bullet->beginLayout();
    QTextLine line = m_bullet->createLine();
    line.setLineWidth(kEndless);
    m_bullet->endLayout();
    m_bulletWidth = line.naturalTextWidth() * m_unit;
}

/// Signs that no line begins with.
static bool closesWord(QChar c)
{
    return c.category() == QChar::Punctuation_Close || c.category() == QChar::Punctuation_FinalQuote
        || QStringLiteral(".,;:!?%\"'").contains(c);
}

/// Fits a line into its width as other programs do, where Qt breaks earlier: slanted letters may lean out of it, and a
/// word that is too long by a hair stays whole.
static void fitLine(QTextLine &line, const QTextLayout &layout, double width)
{
    constexpr double Hair = 0.02, Lean = 0.3; // of the width; of the line's height
    constexpr ushort FirstIdeograph = 0x2E80; // from here on words may break anywhere
    constexpr int FewLetters = 3; // too much is left of others
    line.setLineWidth(width);
    const QString text = layout.text();
    const int fitting = line.textLength(), end = line.textStart() + fitting;
    if (end <= 0 || end >= text.size())
        return;
    const auto isLetter = [&](int at) { return at < text.size() && text.at(at).isLetterOrNumber(); };
    const bool isTorn = isLetter(end - 1) && (isLetter(end) || closesWord(text.at(end))) && !isLetter(end + FewLetters)
        && text.at(end).unicode() < FirstIdeograph;
    const QVector<QTextLayout::FormatRange> formats = layout.formats();
    const bool leans = std::any_of(formats.begin(), formats.end(),
        [&](const auto &range) { return range.start <= end && range.start + range.length > end && range.format.font().italic(); });
    if (!isTorn && !leans)
        return;
    line.setLineWidth(width * (isTorn ? 1 + Hair : 1) + (leans ? Lean * line.height() : 0));
    if (line.textLength() == fitting || line.horizontalAdvance() > width * (isTorn ? 1 + Hair : 1))
        line.setLineWidth(width);
}

void TxParagraph::breakLines(double firstStart)
{
    const TxParaFormat &para = m_source.para;
    const bool wraps = m_source.width > 0 && !m_source.isUnbroken;
    const double room = wraps ? m_source.width : kEndless;
    const bool justified = wraps && (para.align == TxAlignJustify || para.align > TxAlignDistribute);
    // Qt measures tabs from the start of a line and knows one list for a layout.
    const bool hasTabs = m_source.text.contains(QChar(TxTab)), eachAlone = hasTabs && !m_source.isUnbroken && hasDecimalStops(para);
    const bool firstAlone = hasTabs && firstStart != para.left;

    constexpr int ManyTabs = 64; // Qt measures each with all that follows it in the layout
    int from = 0, length = m_source.text.count(QChar(TxTab)) > ManyTabs ? ManyTabs : m_source.text.size() > kLongestLine ? kLayoutLength : kLongestLine;
    do {
        const bool first = m_lines.empty();
        const int to = layoutEnd(from, length);
        const size_t before = m_lines.size();
        Part part { makeLayout(from, to, first ? firstStart : para.left), from };
        part.layout->beginLayout();
        for (;;) {
            QTextLine line = part.layout->createLine();
            if (!line.isValid())
                break;
            const double start = m_lines.empty() ? firstStart : para.left;
            const double width = m_lines.size() < MostLines ? qMax(room - start - para.right, 20.0) : kEndless;
            fitLine(line, *part.layout, width / m_unit);
            txKeepNumber(line, part.layout->text(), width / m_unit);
            txKeepLineEnds(line, part.layout->text(), width / m_unit, para);
            if (hasTabs && wraps)
                txKeepTabs(line, *part.layout, width / m_unit);
            // Qt leaves room for the blank at the end of a justified line from right to left.
            const int end = from + line.textStart() + line.textLength();
            if (justified && para.rightToLeft && end < m_source.text.size() && m_source.text.at(end - 1).isSpace()) {
                const QFont font = segmentFont(*segmentBehind(m_source.segments, end - 1), QString(), false, 0);
                const double wider = width / m_unit + QFontMetricsF(font).horizontalAdvance(m_source.text.at(end - 1));
                const int fitting = line.textLength();
                line.setLineWidth(wider);
                // Now a short word may fit that belongs to the next line. Letters that share a sign count once.
                for (int columns = fitting; columns > 0 && line.textLength() > fitting; --columns)
                    line.setNumColumns(columns, wider);
                if (line.textLength() != fitting)
                    line.setLineWidth(width / m_unit);
            }
            // The last line of a layout that ends before the text may go on: the next layout begins with it.
            if (to < m_source.text.size() && from + line.textStart() + line.textLength() >= to
                && (line.lineNumber() > 0 || length < kLongestLine)) {
                if (line.lineNumber() == 0)
                    length = length < kLayoutLength ? kLayoutLength : kLongestLine;
                break;
            }

            Line box;
            box.part = int(m_parts.size());
            box.index = line.lineNumber();
            box.start = from + line.textStart();
            box.length = line.textLength();
            box.width = line.naturalTextWidth() * m_unit;
            m_naturalWidth = qMax(m_naturalWidth, start + box.width + para.right);
            const double rest = wraps ? width - box.width : 0;
            const double left = para.rightToLeft ? para.right : start;
            const bool toRight = para.align == TxAlignRight
                || (para.rightToLeft && para.align != TxAlignLeft && para.align != TxAlignCenter);
            // A letter that is wider than its room hangs over where its line is aligned: numbers in small dots stay in their middle.
            box.x = left + (para.align == TxAlignCenter ? rest / 2 : toRight ? rest : 0);
            if (justified) {
                // Qt places these lines itself: the last one where reading begins, the others from edge to edge.
                const int behind = box.start + box.length;
                const bool isLast = behind == m_source.text.size() || m_source.text.at(behind - 1) == QChar(QChar::LineSeparator);
                if (!isLast && rest > 0) {
                    box.x = left;
                    box.width = width;
                }
            }
            line.setPosition(QPointF((justified ? left : box.x) / m_unit, 0));
            measure(box);
            m_lines.push_back(box);
            if ((eachAlone || (firstAlone && first)) && box.start + box.length < m_source.text.size())
                break;
        }
        part.layout->endLayout();
        if (justified) {
            // Only now: letters that moved to another line while it was broken would keep the room that they got before.
            QTextOption option = part.layout->textOption();
            option.setAlignment(Qt::AlignJustify);
            part.layout->setTextOption(option);
        }
        // A word that fills several lines is looked through from each of them to its end.
        if (length <= kLayoutLength && m_lines.size() > before && to < m_source.text.size() && !part.layout->text().contains(QLatin1Char(' ')))
            length = qMin(4 * m_lines.back().length + 1, kLayoutLength);
        m_parts.push_back(std::move(part));
        from = m_lines.empty() ? 0 : m_lines.back().start + m_lines.back().length;
    } while (from < m_source.text.size());
    if (para.align == TxAlignDistribute && wraps)
        spreadLetters(room);
    else if (justified)
        spreadWords();
    m_lines.back().length += 1; // the mark

    for (Line &line : m_lines) {
        line.top = m_height;
        m_height += line.height;
    }
    if (m_source.bullet.exists()) {
        const double start = startOf(m_source);
        m_bulletX = para.rightToLeft && wraps ? room - start - m_bulletWidth : start;
        // The bullet goes with the text of a line that doesn't start at its indent.
        const Line &line = m_lines.front();
        if (!para.rightToLeft && para.align != TxAlignLeft)
            m_bulletX += line.x - firstStart;
        else if (para.rightToLeft && wraps && (para.align == TxAlignLeft || para.align == TxAlignCenter))
            m_bulletX += line.x + line.width - (room - firstStart);
        if (!m_source.bullet.isWaiting)
            m_naturalWidth = qMax(m_naturalWidth, start + m_bulletWidth);
    }
}

/// The width of a single line whose blanks are wider by so much.
static double spaceWords(QTextLayout &layout, double spacing)
{
    QVector<QTextLayout::FormatRange> ranges = layout.formats();
    for (QTextLayout::FormatRange &range : ranges) {
        QFont font = range.format.font();
        font.setWordSpacing(spacing);
        range.format.setFont(font);
    }
    layout.setFormats(ranges);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    line.setLineWidth(kEndless);
    layout.endLayout();
    return line.naturalTextWidth();
}

/// One line as wide as its room, as far as it has blanks. Answers its width.
static double widenBlanks(QTextLayout &layout, double room)
{
    QTextOption option = layout.textOption();
    option.setWrapMode(QTextOption::ManualWrap);
    layout.setTextOption(option);
    const double plain = spaceWords(layout, 0), gaps = spaceWords(layout, 1) - plain;
    return spaceWords(layout, gaps >= 1 && room > plain ? (room - plain) / gaps : 0);
}

static bool hasJoinedLetters(const QStringRef &text)
{
    return std::any_of(text.begin(), text.end(), [](QChar c) { return c.script() == QChar::Script_Arabic || c.script() == QChar::Script_Syriac; });
}

/// The room between letters ends with the last one, or lines under the text would run on behind it.
static void endSpacing(QTextLayout &layout, int at, double spacing)
{
    QVector<QTextLayout::FormatRange> ranges;
    for (QTextLayout::FormatRange range : layout.formats()) {
        const int end = range.start + range.length, split = qBound(range.start, at, end);
        range.length = split - range.start;
        if (range.length > 0)
            ranges.append(range);
        QFont font = range.format.font();
        font.setLetterSpacing(QFont::AbsoluteSpacing, font.letterSpacing() - spacing);
        range.format.setFont(font);
        range.start = split;
        range.length = end - split;
        if (range.length > 0)
            ranges.append(range);
    }
    layout.setFormats(ranges);
}

/// Distributed lines reach from edge to edge, the last one too: each gets a layout with room between its letters.
void TxParagraph::spreadLetters(double room)
{
    for (Line &line : m_lines) {
        int length = line.length;
        while (length > 0 && m_source.text.at(line.start + length - 1).isSpace())
            --length;
        if (hasJoinedLetters(m_source.text.midRef(line.start, length))) {
            const bool toLeft = m_source.para.rightToLeft;
            const double left = toLeft ? m_source.para.right : line.x, right = toLeft ? line.x + line.width : room - m_source.para.right;
            auto layout = makeLayout(line.start, line.start + length, m_source.para.left);
            line.width = widenBlanks(*layout, (right - left) / m_unit) * m_unit;
            line.x = toLeft ? right - line.width : left;
            replaceLayout(line, std::move(layout), line.x);
            continue;
        }
        int gaps = -1, last = line.start;
        for (int pos = line.start; pos < line.start + length; pos = nextCluster(pos)) {
            last = pos;
            ++gaps;
        }
        const double start = line.start == 0 ? line.x : m_source.para.left;
        const double rest = room - m_source.para.right - start - line.width;
        if (gaps < 1 || rest <= 0)
            continue;
        auto layout = makeLayout(line.start, line.start + line.length, start, rest / gaps);
        if (segmentBehind(m_source.segments, last)->cell == 0) // cells have their own room
            endSpacing(*layout, last - line.start, rest / gaps / m_unit);
        layout->beginLayout();
        layout->createLine().setLineWidth(kEndless);
        layout->endLayout();
        replaceLayout(line, std::move(layout), start);
        line.x = start;
        line.width += rest;
    }
}

/// Letters that are joined stay so: in their justified lines only the blanks grow, where Qt would tear the letters apart.
void TxParagraph::spreadWords()
{
    for (Line &line : m_lines) {
        const int behind = line.start + line.length;
        int length = line.length;
        while (length > 0 && m_source.text.at(line.start + length - 1).isSpace())
            --length;
        const QStringRef text = m_source.text.midRef(line.start, length);
        if (behind >= m_source.text.size() || m_source.text.at(behind - 1) == QChar(QChar::LineSeparator)
            || !hasJoinedLetters(text))
            continue;
        auto layout = makeLayout(line.start, line.start + length, m_source.para.left);
        const double room = line.width / m_unit, width = widenBlanks(*layout, room);
        replaceLayout(line, std::move(layout), line.x + (m_source.para.rightToLeft ? (room - width) * m_unit : 0));
    }
}

/// The line gets a layout of its own.
void TxParagraph::replaceLayout(Line &line, std::unique_ptr<QTextLayout> layout, double x)
{
    layout->lineAt(0).setPosition(QPointF(x / m_unit, 0));
    line.part = int(m_parts.size());
    line.index = 0;
    m_parts.push_back({ std::move(layout), line.start });
}

void TxParagraph::measure(Line &line) const
{
    double ascent = 0, descent = 0, largest = 0;
    auto add = [&](const TxCharFormat &format, const QString &family, bool heavy) {
        const FontHeight height = heightOf(format, family, heavy);
        // Lines of Latin letters stand equally far apart in any font, also in those that reserve more room.
        const double all = height.ascent + height.descent, most = format.size * m_source.leastHeight;
        const double share = family == format.latin && all > most ? most / all : 1;
        ascent = qMax(ascent, height.ascent * share);
        descent = qMax(descent, height.descent * share);
        largest = qMax(largest, format.size);
    };
    const int end = line.start + line.length;
    const TxSegment *firstSegment = segmentBehind(m_source.segments, line.start);
    for (const TxSegment *at = firstSegment; at != m_source.segments.end() && at->start < end; ++at) {
        const TxSegment &segment = *at;
        if (segment.kind == TxSegment::Math) {
            // Fonts for equations leave room for the highest brackets around every line: only what is there counts, and
            // some air, or fractions of two lines would touch.
            const double size = m_source.formats.at(segment.format).size, air = 0.1 * size;
            ascent = qMax(ascent, segment.ascent + air);
            descent = qMax(descent, segment.descent + air);
            largest = qMax(largest, size);
            continue;
        }
        const TxCharFormat &format = m_source.formats.at(segment.format);
        add(format, segment.family == TxFonts::letterLender(format.latin) ? format.latin : segment.family, segment.heavy);
    }
    if (largest == 0) {
        // An empty line is as high as the text before it.
        const TxSegment *before = firstSegment == m_source.segments.begin() ? nullptr : firstSegment - 1;
        const TxCharFormat &format = before ? m_source.formats.at(before->format) : m_source.formats.first();
        add(format, before ? before->family : format.latin, false);
    }
    // Low letters get the room of others above and below them: lines with and without Latin words stand equally far apart.
    if (const double missing = largest * m_source.leastHeight - ascent - descent; missing > 0) {
        const TxCharFormat &format = m_source.formats.at(firstSegment != m_source.segments.end() ? firstSegment->format : 0);
        const double below = heightOf(format, format.latin, false).descent * largest / qMax(format.size, 1.0) - descent;
        descent += qBound(0.0, below, missing);
        ascent = largest * m_source.leastHeight - descent;
    }

    const int packed = m_source.para.lineSpacing;
    if (TxLineSpacing::isTwips(packed)) {
        line.height = TxLineSpacing::amount(packed);
        line.baseline = line.height * 0.8;
        return;
    }
    const double factor = qMax(0.1, TxLineSpacing::amount(packed) / 100.0 - m_source.reduction);
    line.height = (ascent + descent) * factor;
    line.baseline = line.height - descent;
}

// ------------------------------------------------------------------------------------------------------------- glyphs

void TxParagraph::addPieces(std::vector<Piece> &out, const QTextLayout &layout, int index, int textStart,
    const QVector<TxSegment> &segments) const
{
    const QTextLine line = layout.lineAt(index);
    const int from = textStart + line.textStart(), to = from + line.textLength();
    const double baseline = line.y() + line.ascent();
    for (const TxSegment *at = segmentBehind(segments, from); at != segments.end() && at->start < to; ++at) {
        const TxSegment &segment = *at;
        const int start = qMax(from, segment.start), end = qMin(to, segment.start + segment.length);
        const TxCharFormat &format = m_source.formats.at(segment.format);
        const double a = line.cursorToX(start - textStart) * m_unit, b = line.cursorToX(end - textStart) * m_unit;
        bool first = true;
        const auto runs = segment.kind == TxSegment::Math ? QList<QGlyphRun>()
                                                          : line.glyphRuns(start - textStart, end - start);
        for (QGlyphRun run : runs) {
            QVector<QPointF> positions = run.positions();
            for (QPointF &position : positions)
                position.ry() -= baseline;
            run.setPositions(positions);
            Piece piece;
            piece.glyphs = run;
            piece.format = segment.format;
            piece.start = start;
            piece.length = end - start;
            piece.x = qMin(a, b);
            piece.width = first ? qAbs(b - a) : 0; // lines under the text are drawn once
            piece.rise = format.position / 100.0 * format.size;
            piece.scale = m_unit;
            piece.upright = segment.upright;
            piece.cell = segment.cell / m_unit;
            piece.rightToLeft = run.isRightToLeft();
            out.push_back(std::move(piece));
            first = false;
        }
        if (first && end > start) {
            // Blanks and equations have no glyphs, but may be underlined.
            Piece piece;
            piece.mathLine = segment.kind == TxSegment::Math ? segment.mathLine : -1;
            piece.format = segment.format;
            piece.start = start;
            piece.length = end - start;
            piece.x = qMin(a, b);
            piece.width = qAbs(b - a);
            out.push_back(std::move(piece));
        }
    }
}

/// Parts or joins letters within a word.
static bool isJoiner(QChar c)
{
    constexpr ushort NonJoiner = 0x200C, Joiner = 0x200D;
    return c.unicode() == NonJoiner || c.unicode() == Joiner;
}

/// Glyphs of these scripts stand for a letter in its place, for several at once, or look like another letter's. Joiners have none.
static bool needsLetters(QChar c)
{
    constexpr ushort FirstComplex = 0x0590, FirstPunctuation = 0x2000, FirstEastAsian = 0x2E80, Dash = 0x2014;
    return !c.isSpace() && (c.unicode() >= FirstEastAsian || c.unicode() == Dash || isJoiner(c) || (c.unicode() >= FirstComplex && c.unicode() < FirstPunctuation));
}

/// The text there without the places of accents that became part of their letters. Other scripts' joiners were typed.
static QString withoutJoiners(const QString &text, int start, int length)
{
    const QChar joiner(0x200D);
    int letter = start;
    while (letter > 0 && text.at(letter) == joiner)
        --letter;
    const QChar::Script script = text.at(letter).script();
    const bool hasAccents = script == QChar::Script_Latin || script == QChar::Script_Greek || script == QChar::Script_Cyrillic;
    return hasAccents ? text.mid(start, length).remove(joiner) : text.mid(start, length);
}

static bool shareGlyphs(const QGlyphRun &a, const QGlyphRun &b)
{
    const QVector<QPointF> places = a.positions();
    const QVector<quint32> glyphs = a.glyphIndexes();
    for (int i = 0; i < b.positions().size(); ++i) {
        const int at = places.indexOf(b.positions().at(i));
        if (at >= 0 && glyphs.at(at) == b.glyphIndexes().at(i))
            return true;
    }
    return b.isEmpty();
}

/// A sign that letters of several formats make up has that of the first one.
static void dropRepeated(std::vector<TxParagraph::Piece> &pieces)
{
    const QGlyphRun *drawn = nullptr;
    for (TxParagraph::Piece &piece : pieces) {
        if (drawn && !piece.glyphs.isEmpty() && shareGlyphs(*drawn, piece.glyphs)) {
            QVector<quint32> glyphs;
            QVector<QPointF> places;
            for (int i = 0; i < piece.glyphs.positions().size(); ++i) {
                if (drawn->positions().contains(piece.glyphs.positions().at(i)))
                    continue;
                glyphs.append(piece.glyphs.glyphIndexes().at(i));
                places.append(piece.glyphs.positions().at(i));
            }
            piece.glyphs.setGlyphIndexes(glyphs);
            piece.glyphs.setPositions(places);
        }
        if (!piece.glyphs.isEmpty())
            drawn = &piece.glyphs;
    }
}

/// Lam and alef are one sign, also in fonts that draw them as two glyphs across each other.
static bool joinsAlef(const QString &text, int lam, int alef)
{
    constexpr ushort Lam = 0x0644;
    static const QString alefs = QStringLiteral("\u0622\u0623\u0625\u0627");
    return text.at(lam) == QChar(Lam) && alef < text.size() && alefs.contains(text.at(alef));
}

/// Brackets turn round where lines run to the left. Under an accent, fonts draw "i" as a sign without its dot, which is no letter's.
bool TxParagraph::needsLetter(int pos) const
{
    const QChar c = m_source.text.at(pos);
    const bool isAccented = !c.isSpace() && (c.isMark() || (pos + 1 < m_source.text.size() && m_source.text.at(pos + 1).isMark()));
    return needsLetters(c) || isAccented || (m_bidirectional && c.hasMirrored());
}

/// Documents take a glyph for the first character that has it. In fonts that presentations bring, any two may share one.
static bool isTakenForAnother(QChar letter, quint32 glyph, const QRawFont &font)
{
    thread_local QHash<QString, QHash<quint32, QChar>> known;
    const QString family = font.familyName();
    if (!TxEmbeddedFonts::isOfDocument(family))
        return false;
    QHash<quint32, QChar> &first = known[family + font.styleName()];
    if (first.isEmpty()) {
        QString all;
        for (int c = 1; c < 0xD800; ++c)
            all += QChar(c);
        const QVector<quint32> glyphs = font.glyphIndexesForString(all);
        for (int i = glyphs.size() - 1; i >= 0; --i)
            first[glyphs[i]] = all[i];
    }
    return first.value(glyph, letter) != letter;
}

/// Fonts for East Asian texts have other digits beside Latin letters, which stand for no letter by themselves.
static QVector<int> exchangedLetters(const std::vector<TxParagraph::Piece> &pieces, const QString &all)
{
    QVector<int> places;
    for (const TxParagraph::Piece &piece : pieces) {
        const QVector<quint32> drawn = piece.glyphs.glyphIndexes();
        QString text = piece.mathLine < 0 ? all.mid(piece.start, piece.length) : QString();
        if (text.midRef(drawn.size()).trimmed().isEmpty()) // blanks at the end aren't drawn
            text.truncate(drawn.size());
        const QVector<quint32> own = drawn.size() == text.size() ? piece.glyphs.rawFont().glyphIndexesForString(text) : QVector<quint32>();
        for (int i = 0; i < own.size() && own.size() == drawn.size(); ++i) {
            if ((own.at(i) != drawn.at(i) && text.at(i).isDigit()) || isTakenForAnother(text.at(i), drawn.at(i), piece.glyphs.rawFont()))
                places.append(piece.start + i);
        }
    }
    return places;
}

/// The letters that need it one by one, as readers put them in order by their places. exchanged: more of them.
QVector<TxSegment> TxParagraph::signSegments(const Line &line, const QVector<int> &exchanged) const
{
    QVector<TxSegment> all;
    const int lineEnd = line.start + line.length;
    for (const TxSegment *at = segmentBehind(m_source.segments, line.start); at != m_source.segments.end() && at->start < lineEnd; ++at) {
        const int end = at->start + at->length;
        const auto needs = [&](int pos) { return at->kind == TxSegment::Text && (needsLetter(pos) || exchanged.contains(pos)); };
        for (int pos = at->start; pos < end;) {
            TxSegment part = *at;
            part.start = pos;
            if (needs(pos)) {
                pos = qBound(pos + 1, nextCluster(pos), end);
                if (joinsAlef(m_source.text, part.start, pos) && pos < end)
                    pos = qBound(pos + 1, nextCluster(pos), end);
                // Readers would put what has no width before or behind its neighbours by chance.
                while (pos < end && isJoiner(m_source.text.at(pos)))
                    ++pos;
            } else
                while (pos < end && !needs(pos))
                    ++pos;
            part.length = pos - part.start;
            all.append(part);
        }
    }
    return all;
}

const std::vector<TxParagraph::Piece> &TxParagraph::pieces(int line, bool bySigns) const
{
    std::vector<Piece> &pieces = bySigns ? m_signPieces[line] : m_pieces.at(size_t(line));
    if (!pieces.empty() || m_source.text.isEmpty())
        return pieces;
    const Line &box = m_lines.at(size_t(line));
    const Part &part = m_parts.at(size_t(box.part));
    if (!bySigns) {
        addPieces(pieces, *part.layout, box.index, part.start, m_source.segments);
        dropRepeated(pieces);
        return pieces;
    }
    std::vector<Piece> all;
    addPieces(all, *part.layout, box.index, part.start, signSegments(box, {}));
    const QVector<int> exchanged = exchangedLetters(all, m_source.text);
    if (!exchanged.isEmpty()) {
        all.clear();
        addPieces(all, *part.layout, box.index, part.start, signSegments(box, exchanged));
    }
    for (Piece &piece : all) {
        const QString letters = withoutJoiners(m_source.text, piece.start, piece.length);
        if (letters.isEmpty())
            continue;
        if (piece.mathLine < 0 && (needsLetter(piece.start) || exchanged.contains(piece.start)))
            piece.spoken = withoutVerticalForms(letters);
        // Letters that make up a sign together all come with its glyphs.
        Piece *last = pieces.empty() || pieces.back().spoken.isEmpty() || piece.spoken.isEmpty() ? nullptr : &pieces.back();
        if (last && shareGlyphs(last->glyphs, piece.glyphs)) {
            if (piece.glyphs.glyphIndexes().size() > last->glyphs.glyphIndexes().size())
                last->glyphs = piece.glyphs;
            last->spoken += piece.spoken;
            last->length += piece.length;
            last->width += piece.width;
            last->x = qMin(last->x, piece.x);
        } else {
            pieces.push_back(std::move(piece));
        }
    }
    return pieces;
}

const std::vector<TxParagraph::Piece> &TxParagraph::bulletPieces(bool bySigns) const
{
    std::vector<Piece> &pieces = m_bulletPieces[bySigns];
    if (pieces.empty() && m_bullet) {
        addPieces(pieces, *m_bullet, 0, 0, m_source.bullet.segments);
        for (Piece &piece : pieces) {
            const QString text = m_source.bullet.text.mid(piece.start, piece.length);
            if (bySigns && int(pieces.size()) == m_source.bullet.segments.size() && std::any_of(text.begin(), text.end(), needsLetters))
                piece.spoken = withoutVerticalForms(text);
        }
    }
    return pieces;
}

// ------------------------------------------------------------------------------------------------------------- places

double TxParagraph::xOf(int line, int pos, bool behind) const
{
    const Line &box = m_lines.at(size_t(line));
    const Part &part = m_parts.at(size_t(box.part));
    return part.layout->lineAt(box.index).cursorToX(
               qMin(pos, m_source.text.size()) - part.start, behind ? QTextLine::Trailing : QTextLine::Leading)
        * m_unit;
}

int TxParagraph::posAt(int line, double x, bool nearest) const
{
    const Line &box = m_lines.at(size_t(line));
    const Part &part = m_parts.at(size_t(box.part));
    const int pos = part.start
        + part.layout->lineAt(box.index)
              .xToCursor(x / m_unit, nearest ? QTextLine::CursorBetweenCharacters : QTextLine::CursorOnCharacter);
    // The break at a line's end lies behind its last place for a caret.
    int last = box.start + box.length;
    if (line + 1 == int(m_lines.size()))
        --last;
    else if (last > box.start && m_source.text.at(last - 1) == QChar(QChar::LineSeparator))
        --last;
    return qBound(box.start, pos, last);
}

const TxParagraph::Part *TxParagraph::partWith(int pos) const
{
    const auto behind = std::upper_bound(m_lines.begin(), m_lines.end(), pos, [](int at, const Line &line) { return at < line.start; });
    return behind == m_lines.begin() ? nullptr : &m_parts.at(size_t(std::prev(behind)->part));
}

int TxParagraph::nextCluster(int pos) const
{
    const Part *part = partWith(pos);
    return part && pos - part->start < part->layout->text().size() ? part->start + part->layout->nextCursorPosition(pos - part->start) : pos + 1;
}

int TxParagraph::previousCluster(int pos) const
{
    const Part *part = partWith(pos - 1);
    return part && pos - part->start <= part->layout->text().size() ? part->start + part->layout->previousCursorPosition(pos - part->start) : qMax(0, pos - 1);
}

std::pair<const TxMapEntry *, TxMapEntry> TxParagraph::entryAt(int TxMapEntry::*side, int pos) const
{
    const auto end = std::upper_bound(m_mapEnds.begin(), m_mapEnds.end(), pos, [side](int at, const TxMapEntry &entry) { return at < entry.*side; });
    return { end == m_mapEnds.end() ? nullptr : &m_source.map.at(int(end - m_mapEnds.begin())), end == m_mapEnds.begin() ? TxMapEntry() : *std::prev(end) };
}

int TxParagraph::toDisplay(int streamPos) const
{
    const auto [entry, start] = entryAt(&TxMapEntry::stream, streamPos);
    return start.display + (entry && !entry->whole ? streamPos - start.stream : 0);
}

int TxParagraph::toStream(int displayPos, bool *insideField) const
{
    const auto [entry, start] = entryAt(&TxMapEntry::display, displayPos);
    const int inside = displayPos - start.display;
    if (!entry || !entry->whole)
        return start.stream + (entry ? inside : 0);
    if (insideField)
        *insideField = inside > 0;
    // The nearer end of the field.
    return start.stream + (inside * 2 > entry->display ? entry->stream : 0);
}

TxBeanGCPRange TxParagraph::storedAt(int displayPos) const
{
    const auto [entry, start] = entryAt(&TxMapEntry::display, displayPos);
    return !entry      ? TxBeanGCPRange { start.stream, 0 }
        : entry->whole ? TxBeanGCPRange { start.stream, entry->stream }
                       : TxBeanGCPRange { start.stream + displayPos - start.display, 1 };
}
