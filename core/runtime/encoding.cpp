/*
 * Finds out which code page some bytes are in and turns them into text. The guess goes from firm
 * signs to weak ones: byte order marks, zeros of 16-bit text, valid UTF-8, then the uchardet
 * detector where its word is good, and at last a count of East Asian letters. Text of unknown
 * origin passes through the guess, its correction and the codec in turn. Web pages first get a
 * chance to name their encoding. One table links page numbers and names for all of these steps.
 */
#include "core/runtime/encoding.h"

#include <QRegularExpression>
#include <QTextCodec>

#include <uchardet/uchardet.h>

#include <algorithm>
#include <cctype>
#include <utility>

namespace {

// A number may have several rows, so that related names lead to one page: "GBK" and "GB2312" both
// give 936, which is then read as GB18030, the larger set.
struct Page {
    int number;
    const char *name;
};

// Names as the detector and the toolkit know them; the first one of a number is used for reading and writing.
constexpr Page kPages[] = {
    { CodePageUtf8, "UTF-8" }, { CodePageUtf16, "UTF-16LE" }, { CodePageUtf16Big, "UTF-16BE" }, { CodePageUtf32, "UTF-32LE" },
    { 936, "GB18030" }, { 936, "GBK" }, { 936, "GB2312" }, { 936, "HZ-GB-2312" }, { 950, "Big5" }, { 950, "EUC-TW" },
    { 932, "Shift_JIS" }, { 51932, "EUC-JP" }, { 50220, "ISO-2022-JP" },
    { 949, "CP949" }, { 949, "UHC" }, { 949, "EUC-KR" }, { 949, "ISO-2022-KR" },
    { 874, "TIS-620" }, { 874, "ISO-8859-11" },
    { 1250, "Windows-1250" }, { 1251, "Windows-1251" }, { 1252, "Windows-1252" }, { 1253, "Windows-1253" },
    { 1254, "Windows-1254" }, { 1255, "Windows-1255" }, { 1256, "Windows-1256" }, { 1257, "Windows-1257" }, { 1258, "Windows-1258" },
    { 20127, "ASCII" }, { 28591, "ISO-8859-1" }, { 28592, "ISO-8859-2" }, { 28593, "ISO-8859-3" }, { 28594, "ISO-8859-4" },
    { 28595, "ISO-8859-5" }, { 28596, "ISO-8859-6" }, { 28597, "ISO-8859-7" }, { 28598, "ISO-8859-8" }, { 28599, "ISO-8859-9" },
    { 28600, "ISO-8859-10" }, { 28603, "ISO-8859-13" }, { 28605, "ISO-8859-15" }, { 28606, "ISO-8859-16" },
    { 20866, "KOI8-R" }, { 866, "IBM866" }, { 855, "IBM855" }, { 852, "IBM852" }, { 10007, "MAC-CYRILLIC" },
};
// Western is also the answer when nothing else fits: each byte then becomes some letter.
constexpr int Ascii = 20127, Western = 1252;

// Upper and lower case are the same. Null for names that aren't in the table, the empty one
// included.
const Page *pageNamed(const QByteArray &name)
{
    const auto *found = std::find_if(std::begin(kPages), std::end(kPages), [&](const Page &page) { return qstricmp(page.name, name.constData()) == 0; });
    return found == std::end(kPages) ? nullptr : found;
}

/// A cut sign at the end is no fault: only the start of the text is seen.
bool isUtf8(const QByteArray &bytes)
{
    QTextCodec::ConverterState state;
    QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    // A sequence cut off at the end counts as remaining, not as invalid. Plain ASCII passes, too.
    return state.invalidChars == 0;
}

/// Latin text in 16 bits has a zero in every second byte.
int utf16Page(const QByteArray &bytes)
{
    // Pages begin with a sign that has a zero beside it, however few of their letters do.
    const QByteArray start = bytes.left(64).trimmed();
    // The length is given because a literal alone would end at its zero.
    if (start.startsWith(QByteArray("<\0", 2)))
        return CodePageUtf16;
    if (start.startsWith(QByteArray("\0<", 2)))
        return CodePageUtf16Big;
    int zeros[2] = { 0, 0 };
    for (int i = 0; i < bytes.size(); ++i)
        zeros[i % 2] += bytes[i] == 0;
    const int many = bytes.size() / 5;
    // Of 100 bytes, more than 20 zeros at odd places and fewer than 5 at even ones mean the low
    // byte comes first. English text has about 50 and none. Below 20 bytes the second limit is 0,
    // so counting decides nothing.
    return zeros[1] > many && zeros[0] < many / 4 ? CodePageUtf16 : zeros[0] > many && zeros[1] < many / 4 ? CodePageUtf16Big : 0;
}

/// Which East Asian page the text is in, if every letter beyond ASCII is one that people there use a lot; 0: none. Letters
/// of other scripts stand alone among others, or make rare signs.
int eastAsianPage(const QByteArray &bytes)
{
    constexpr struct {
        int page;
        uchar punctuation, letters, last; ///< first bytes
        uchar second; ///< the least one
    } pages[] = { { 949, 0xA1, 0xB0, 0xC8, 0xA1 }, { 936, 0xA1, 0xB0, 0xD7, 0xA1 }, { 950, 0xA1, 0xA4, 0xC6, 0x40 }, { 932, 0x81, 0x82, 0x98, 0x40 } };
    constexpr int Few = 4; // of them may happen to look Korean, and are Chinese
    // Russian and Greek capitals are at 0xC0 to 0xDF in their one-byte pages. Two in a row would
    // look like a Korean or Chinese letter.
    const auto isCapital = [](char one) { return uchar(one) < 0x80 || (uchar(one) >= 0xC0 && uchar(one) <= 0xDF); };
    if (std::all_of(bytes.begin(), bytes.end(), isCapital)) // of Russians and Greeks
        return 0;
    // The first page that fits wins. Korean has to come before 936: its range of first bytes lies
    // within the Chinese one, so 936 would take all Korean text.
    for (const auto &page : pages) {
        int letters = 0, all = 0, words = 0, at = 0;
        for (bool isWithin = false; at < bytes.size(); ++at) {
            const uchar first = uchar(bytes[at]);
            if (first < 0x80) {
                isWithin = false;
                continue;
            }
            // Counts runs of letters beyond ASCII; an ASCII byte ends a run.
            words += !std::exchange(isWithin, true);
            // Steps on to the second byte while checking it. If the text is cut between the two,
            // the first is enough.
            if (first < page.punctuation || first > page.last || (++at < bytes.size() && uchar(bytes[at]) < page.second))
                break;
            letters += first >= page.letters;
            ++all;
        }
        // Getting to the end means that no pair was out of range. C4 E3 BA C3 is one run of two
        // letters: too few for Korean, but 936 takes it, as 2 >= 2 * 1. Runs of single letters
        // fail, as accented ones in Western words would.
        if (at >= bytes.size() && letters >= (page.page == 949 ? Few : 2) && all >= 2 * words)
            return page.page;
    }
    return 0;
}

// Takes the first name of the page that the toolkit has a codec for. Unknown numbers get the codec
// of the locale.
QTextCodec *codecOf(int codePage)
{
    for (const Page &page : kPages) {
        if (page.number == codePage) {
            if (QTextCodec *codec = QTextCodec::codecForName(page.name))
                return codec;
        }
    }
    return QTextCodec::codecForLocale();
}

}

int _XGuessEncoding(const void *data, int count, int)
{
    // Doesn't copy, so the data must stay while this runs. A negative count is taken as no data.
    const QByteArray bytes = QByteArray::fromRawData(static_cast<const char *>(data), std::max(count, 0));
    if (bytes.isEmpty())
        return CodePageUtf8;
    if (bytes.startsWith("\xEF\xBB\xBF"))
        return CodePageUtf8;
    // Must come before the mark of UTF-16, which is the first half of this one.
    if (bytes.startsWith(QByteArray("\xFF\xFE\0\0", 4)))
        return CodePageUtf32;
    if (bytes.startsWith("\xFF\xFE"))
        return CodePageUtf16;
    if (bytes.startsWith("\xFE\xFF"))
        return CodePageUtf16Big;
    // Must come before the check for UTF-8, where zeros are valid: English text in 16 bits would
    // pass it.
    if (const int page = utf16Page(bytes))
        return page;
    if (isUtf8(bytes))
        return CodePageUtf8;
    uchardet_t detector = uchardet_new();
    uchardet_handle_data(detector, bytes.constData(), size_t(bytes.size()));
    uchardet_data_end(detector);
    // Copied, because the detector owns the name and is deleted next.
    const QByteArray name = uchardet_get_charset(detector);
    uchardet_delete(detector);
    const Page *found = pageNamed(name);
    // Of a few words it says anything else.
    constexpr int sure[] = { 936, 950, 932, 51932, 50220, 949, 874, 1250, 1251, 1253, 1255, 20866, 28595, 28596, 10007 };
    // Only these pages are taken at the detector's word. Any other find has to wait until the East
    // Asian pages have been tried.
    if (found && std::count(std::begin(sure), std::end(sure), found->number))
        return found->number;
    if (const int page = eastAsianPage(bytes))
        return page;
    // UTF-8 was ruled out above, so the detector can't bring it back.
    return found && found->number != CodePageUtf8 ? found->number : Western;
}

// The Windows pages have signs where the ISO ones have control codes: byte 0x80 is the euro sign
// in 1252, and nothing visible in 28591.
int _XCorrectGuessEncoding(int codePage)
{
    switch (codePage) {
    case Ascii:
    case 28591: return Western;
    case 28599: return 1254;
    default: return codePage;
    }
}

QString textFromCodePage(const QByteArray &bytes, int codePage)
{
    QString text = codecOf(codePage)->toUnicode(bytes);
    // Only a mark at the very start goes; later ones stay in the text.
    if (text.startsWith(QChar::ByteOrderMark))
        text.remove(0, 1);
    return text;
}

QString textFromUnknownPage(const QByteArray &bytes)
{
    return textFromCodePage(bytes, _XCorrectGuessEncoding(_XGuessEncoding(bytes.constData(), bytes.size())));
}

/// Old mail programs wrote letters in seven bits: "Gr+APw-e". Null when that isn't so all through.
static QString textFromUtf7(const QByteArray &bytes)
{
    QString text;
    for (int at = 0; at < bytes.size(); ++at) {
        const char letter = bytes.at(at);
        // Seven-bit text has no such byte, so the whole is given up, not just this letter.
        if (letter & 0x80)
            return {};
        if (letter != '+') {
            text += QLatin1Char(letter);
            continue;
        }
        const int start = at + 1;
        const auto isCoded = [&bytes](int i) { return i < bytes.size() && (isalnum(uchar(bytes.at(i))) || bytes.at(i) == '+' || bytes.at(i) == '/'); };
        // Stops on the last coded letter. In "Gr+APw-e" start is 3 and at becomes 5, so "APw" is
        // decoded to 00 FC, which is "ü".
        while (isCoded(at + 1))
            ++at;
        const QByteArray coded = QByteArray::fromBase64(bytes.mid(start, at + 1 - start));
        // Two bytes make one unit, the high one first. An odd byte at the end is only filling.
        for (int i = 0; i + 1 < coded.size(); i += 2)
            text += QChar(uchar(coded.at(i)) << 8 | uchar(coded.at(i + 1)));
        if (at + 1 < bytes.size() && bytes.at(at + 1) == '-') {
            // Nothing between the two signs: "+-" stands for a plus itself. Otherwise the minus
            // just ends the coded part and is dropped.
            if (at + 1 == start)
                text += QLatin1Char('+');
            ++at;
        }
    }
    return text;
}

QString textOfWebPage(const QByteArray &html, const QByteArray &charset)
{
    static const QRegularExpression sevenBits(QStringLiteral("charset\\s*=\\s*[\"']?utf-7"), QRegularExpression::CaseInsensitiveOption);
    if (!charset.compare("utf-7", Qt::CaseInsensitive) || QString::fromLatin1(html.left(4096)).contains(sevenBits)) {
        // A page that says UTF-7 but has bytes beyond seven bits gives nothing here and is read
        // like the others.
        if (const QString text = textFromUtf7(html); !text.isEmpty())
            return text;
    }
    // Browsers write 16 bits whatever the page says.
    const int guess = _XGuessEncoding(html.constData(), html.size());
    const bool isWide = guess == CodePageUtf16 || guess == CodePageUtf16Big;
    static const QRegularExpression declaration(QStringLiteral("^\\s*<\\?xml[^>]*\\sencoding\\s*=\\s*[\"']([^\"']+)"));
    // The XML declaration is asked only if the caller brought no charset.
    const QByteArray name = charset.isEmpty() ? declaration.match(QString::fromLatin1(html.left(4096))).captured(1).toLatin1() : charset;
    const Page *page = pageNamed(name);
    // What the page says in a mark or a meta tag goes first; the codec passed along is only for
    // pages that say nothing. The table is asked before the toolkit, so that "GB2312" is read as
    // the larger GB18030.
    const QTextCodec *named = isWide ? nullptr : QTextCodec::codecForHtml(html, page ? codecOf(page->number) : QTextCodec::codecForName(name));
    return (named ? named->toUnicode(html) : textFromUnknownPage(html)).remove(QChar::ByteOrderMark).remove(QChar(0));
}
