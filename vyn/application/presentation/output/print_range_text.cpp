/*
 * Turns slide numbers that people type into pairs of numbers, and the pairs kept in the print
 * options back into text. A parser can check its text alone or also write the result into the
 * options. Its question about open ranges rests on what the last parse found, so parsing comes
 * first. Both ends of a range are held against the numbers that the slides carry now, which is
 * also how a stored range turns out to be out of date.
 */
#include "vyn/application/presentation/output/print_range_text.h"

#include "core/app/dialog/message_box.h"
#include "core/runtime/name_list.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/slide_show_settings.h"

#include <QCoreApplication>

#include <algorithm>

using zbase::tv_stdptr;

static QString text(const char *source)
{
    return QCoreApplication::translate("zav_print", source);
}

// Numbering starts where the page setup says: three slides from 5 on give 5 and 7. The pair 0 and
// -1 spans nothing, so every number tested against it fails.
std::pair<int, int> slideNumbers(KVPresentation *presentation)
{
    int first = 1, count = 0;
    KPresentation *document = presentation ? presentation->coreDocument() : nullptr;
    if (document) {
        document->slides()->getCount(&count);
        document->pageSetup()->getFirstSlideNumber(&first);
    }
    return count ? std::pair(first, first + count - 1) : std::pair(0, -1);
}

// Open ranges are stored with their end filled in: "4-" typed with nine slides comes back as
// "4-9". The text is empty when the ranges can't be had.
QString buildRangeText(IPrintOption *options)
{
    QStringList parts;
    tv_stdptr<IPrintRanges> ranges;
    int count = 0;
    if (FAILED(options->getPrintRanges(ranges.put())) || FAILED(ranges->getCount(&count)))
        return {};
    for (int i = 0; i < count; ++i) {
        tv_stdptr<IPrintRange> range;
        int start = 0, end = 0;
        ranges->getItem(i, range.put());
        range->getStart(&start);
        range->getEnd(&end);
        parts += start == end ? QString::number(start) : QStringLiteral("%1-%2").arg(start).arg(end);
    }
    return parts.join(QLatin1Char(','));
}

KPrintRangeParser::KPrintRangeParser(KVPresentation *presentation, const QString &text)
    : m_presentation(presentation)
    , m_text(text)
{
}

bool KPrintRangeParser::parseRange(const QString &part, int first, int last)
{
    const int dash = part.indexOf(QLatin1Char('-'));
    const QString end = dash < 0 ? part : part.mid(dash + 1);
    const bool isOpen = dash >= 0 && end.isEmpty();
    bool isStart = false, isEnd = isOpen;
    // Without a dash, left(-1) gives the whole part, so "5" becomes 5 to 5. "-5" has no start and
    // "1-3-5" has an end that is no number, so both are refused.
    const int from = part.left(dash).toInt(&isStart), to = isOpen ? last : end.toInt(&isEnd);
    const auto exists = [=](int number) { return number >= first && number <= last; };
    if (!isStart || !isEnd || !exists(from) || !exists(to))
        return false;
    // The two ends are not compared: "8-5" stays a backward pair.
    m_ranges.emplace_back(from, to);
    if (isOpen) {
        m_openTexts += part;
        m_openStarts += text("Page %1").arg(from);
    }
    return true;
}

bool KPrintRangeParser::parseAndApply(bool apply)
{
    constexpr QChar WideComma(0xFF0C), WideDash(0xFF0D);
    m_ranges.clear();
    m_openTexts.clear();
    m_openStarts.clear();
    m_normalized = m_text;
    // Full-width signs count like the plain ones, and spaces vanish: "5 - 8" is read as "5-8".
    m_normalized.remove(QLatin1Char(' ')).replace(WideComma, QLatin1Char(',')).replace(WideDash, QLatin1Char('-'));
    const auto isPart = [](QChar c) { return c.isDigit() || c == QLatin1Char(',') || c == QLatin1Char('-'); };
    if (!std::all_of(m_normalized.begin(), m_normalized.end(), isPart))
        return false;
    QString list = m_normalized;
    // One comma at the end is forgiven. An empty part elsewhere, as in "1,,3", or an empty text
    // has no number and fails.
    if (list.endsWith(QLatin1Char(',')))
        list.chop(1);
    const auto [first, last] = slideNumbers(m_presentation);
    for (const QString &part : list.split(QLatin1Char(','))) {
        // The parts before a bad one stay in m_ranges, so ranges() counts only after a result of
        // true.
        if (!parseRange(part, first, last))
            return false;
    }
    tv_stdptr<IPrintOption> options;
    tv_stdptr<IPrintRanges> ranges;
    if (!apply)
        return true;
    if (FAILED(m_presentation->coreDocument()->getPrintOptions(options.put()))
        || FAILED(options->getPrintRanges(ranges.put())))
        return false;
    // Old ranges go only once the whole text has proved good. The range type is left to the
    // caller.
    ranges->clear();
    for (const auto &[start, end] : m_ranges)
        ranges->add(start, end, nullptr);
    m_presentation->events().FireEvent(PresentationEvent::PrintSettings, 0);
    return true;
}

bool KPrintRangeParser::confirmEndPageEmpty() const
{
    if (m_openTexts.isEmpty())
        return true;
    const QString open = m_openTexts.join(QLatin1Char(',')), from = m_openStarts.join(QStringLiteral(", "));
    // With a single open range this is empty, and simplified() later removes the double space it
    // leaves in the question.
    const QString respectively = m_openStarts.size() > 1 ? text("respectively") : QString();
    const QString question = open == m_normalized
        ? text("The print range you set is \"specified slide: %1\", and print %2 from %3 to the last page of the document. Do "
               "you want to continue printing?")
              .arg(m_text, respectively, from)
        : text("The print range you set is \"specified slide: %1\", where \"%2\" prints %3 from %4 to the last page of the "
               "document. Do you want to continue printing?")
              .arg(m_text, open, respectively, from);
    return zMessageBox(dialogParent(), question.simplified(), withNames(text("Will print from %1 to the last page of the document"), {}, { m_openStarts.first() }),
               BoxOkCancel | BoxQuestion, { text("Print"), text("Cancel") })
        == AnswerOk;
}

void forgetLostPrintRange(KVPresentation *presentation)
{
    tv_stdptr<IPrintOption> options;
    int range = IPrintOption::PrintAll;
    if (FAILED(presentation->coreDocument()->getPrintOptions(options.put())) || FAILED(options->getRangeType(&range)))
        return;
    const WCHAR *show = nullptr;
    // Stored numbers go through the same parser without applying: 4-9 is lost when only six slides
    // are left, and so is a slide range without any numbers.
    const bool isLost = range == IPrintOption::PrintNamedShow
        ? FAILED(options->getCustomShowName(&show)) || !customShowNames(presentation->coreDocument()).contains(toQString(show))
        : range == IPrintOption::PrintSlideRange && !KPrintRangeParser(presentation, buildRangeText(options.get())).parseAndApply(false);
    if (isLost)
        options->setRangeType(IPrintOption::PrintAll);
}
