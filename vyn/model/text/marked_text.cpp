/*
 * Turns stored text into what a reader sees, for copies that leave the program. plainTextOf takes
 * the seen words of a range and passes them to wordsForOthers, which evens out line ends, drops
 * control characters and puts turned digits in their seen order. Marks such as bold, raised or a
 * link are gathered apart, as ranges, and so are paragraph numbers.
 */
#include "vyn/model/text/marked_text.h"

#include "core/base/link_address.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/text/text_format.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/seen_words.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/text/text_fields.h"

#include <QRegularExpression>

#include <algorithm>

using zbase::tv_stdptr;

/// Signs that turn parts of a line round show "789" where "987" is written, which goes to the bank.
static QString inSeenOrder(QString line)
{
    static const QRegularExpression turned(QStringLiteral("\\x{202E}([^\\x{202A}-\\x{202E}\\x{2066}-\\x{2069}]*)\\x{202C}?")),
        turns(QStringLiteral("[\\x{202A}-\\x{202E}\\x{2066}-\\x{2069}]"));
    // Hebrew and Arabic lines need them.
    if (!line.contains(turns) || txHasLettersToLeft(line))
        return line;
    // Each round removes one U+202E and reverses what follows it, so the loop ends: U+202E with
    // "987" becomes "789". Going by UCS-4 keeps surrogate pairs whole.
    for (QRegularExpressionMatch match = turned.match(line); match.hasMatch(); match = turned.match(line, match.capturedStart())) {
        QVector<uint> letters = match.captured(1).toUcs4();
        std::reverse(letters.begin(), letters.end());
        line.replace(match.capturedStart(), match.capturedLength(), QString::fromUcs4(letters.constData(), letters.size()));
    }
    return line.remove(turns);
}

QString positionedSigns(QString text, int position)
{
    // The three strings run in step, so a sign must have the same index in each: "6" is at 6,
    // where raised has "⁶". Hyphen and U+2212 share one raised and one lowered form.
    static const QString usual = QStringLiteral("0123456789+-\u2212=()"), raised = QStringLiteral("⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾"), lowered = QStringLiteral("₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎");
    for (QChar &sign : text) {
        const int at = position ? usual.indexOf(sign) : -1;
        if (at >= 0)
            sign = (position > 0 ? raised : lowered).at(at);
    }
    return text;
}

QString wordsForOthers(QString text, bool isOfLineToLeft)
{
    // A terminal takes them for the end of what is pasted, and runs the rest.
    static const QRegularExpression orders(QStringLiteral("[\\x{0}-\\x{8}\\x{C}\\x{E}-\\x{1F}\\x{7F}-\\x{9F}]"));
    // The pair goes first, so that it gives one line feed and not two. Tabs and line feeds aren't
    // among the orders and stay.
    text.replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(QChar(TxParagraphMark), QLatin1Char('\n')).replace(QChar(TxLineBreak), QLatin1Char('\n'));
    QStringList lines = text.remove(orders).split(QLatin1Char('\n'));
    // Goes line by line, so a line with Hebrew or Arabic letters keeps its signs while its
    // neighbours are put in order.
    if (!isOfLineToLeft)
        std::transform(lines.begin(), lines.end(), lines.begin(), inSeenOrder);
    return lines.join(QLatin1Char('\n'));
}

QString seenWords(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    // An amount that people copy would be ten times as high.
    return withoutUnseen(text, range, [text](const TxBeanGCPRange &part) { return shownText(text, part); });
}

QString plainTextOf(KTextStreamBase *text, const TxBeanGCPRange &range, bool isOfLineToLeft)
{
    return wordsForOthers(seenWords(text, range), isOfLineToLeft);
}

QString linkOf(KTextFontBase *font)
{
    const auto actions = zbase::queryInterface<IKActionSettingsImpl>(reinterpret_cast<IUnknown *>(font->GetHyperlink()));
    tv_stdptr<IKActionSettingImpl> click;
    tv_stdptr<IKHyperlink> link;
    if (!actions || FAILED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) || !click
        || FAILED(click->GetHyperlink(link.put())) || !link)
        return {};
    return safeAddress(toQString(link->GetAddress()));
}

std::vector<MarkedRange> markedRangesOf(AbstractTextStream *text, const TxBeanGCPRange &range)
{
    std::vector<MarkedRange> found;
    TxBeanGCPRange run;
    for (int at = range.start; at < range.end(); at = run.end()) {
        tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
            break;
        const auto number = [&font](uint32_t id) { return int(font->GetPropA(id, nullptr)); };
        TextMarks marks;
        // Within an equation the marks keep their defaults, so it joins plain text next to it.
        if (!number(Chp::Math))
            marks = { number(Chp::Position), number(Chp::Bold) > 0, number(Chp::Italic) > 0, number(Chp::Underline) > 0, number(Chp::Strike) > 0, linkOf(font.get()) };
        // A run may reach past the range: for a range up to 12 and a run from 8 to 20, the piece
        // is 8 to 12.
        const int end = qMin(run.end(), range.end());
        // Runs that differ in something else, such as their font, become one range here.
        if (!found.empty() && found.back().marks == marks)
            found.back().range.length = end - found.back().range.start;
        else
            found.push_back({ { at, end - at }, marks });
    }
    return found;
}

ParagraphNumber paragraphNumberAt(AbstractTextStream *text, int start)
{
    tv_stdptr<KTextParaBase> format;
    ParagraphNumber number;
    // Without a numbered list the defaults go back, and shown = 0 tells that there is no number.
    if (FAILED(text->GetCurTextPara(text->LocateParaGCP(start), format.put(), nullptr)) || format->GetListType(nullptr) != TxNumberList)
        return number;
    int list = -1, flag = 0;
    format->GetNoLineNumber(&list, &flag);
    text->GetAutonum(list, flag, start, &number.style, &number.first, 2);
    number.shown = text->GetRenderNumber(start);
    return number;
}
