// Dates and times that keep themselves up to date.
#include "core/base/strings.h"
#include "core/runtime/dirs.h"
#include "core/runtime/number_format.h"
#include "core/text/field.h"
#include "core/text/text_format.h"

#include <QDir>
#include <QLocale>
#include <QRegularExpression>
#include <QSettings>

#include <algorithm>
#include <array>
#include <map>

namespace {

constexpr int ChineseOfTaiwan = 0x404;

/// m after an hour is minutes. Quoted text stands for itself.
using KLangDateTimeFmt = std::array<QString, KRtfDateTimeFilter::FormatCount>;

/// By language, from files beside the program: one for each language whose dates Qt doesn't tell well.
const std::map<int, KLangDateTimeFmt> &dateFormats()
{
    static const std::map<int, KLangDateTimeFmt> known = [] {
        std::map<int, KLangDateTimeFmt> all;
        const QString folder = zrt::dirs::resources() + QLatin1String("/mui/");
        for (const QString &language : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
            QSettings file(folder + language + QLatin1String("/config/datetimeformat.cfg"), QSettings::IniFormat);
            file.setIniCodec("UTF-8");
            file.beginGroup(QStringLiteral("VynDateTimeFormat"));
            const int id = file.value(QStringLiteral("id")).toInt();
            const QString prefix = file.value(QStringLiteral("preStr")).toString();
            const int count = id ? file.beginReadArray(QStringLiteral("format")) : 0;
            for (int i = 0; i < count; ++i) {
                file.setArrayIndex(i);
                const int index = file.value(QStringLiteral("index"), -1).toInt();
                if (index >= 0 && index < KRtfDateTimeFilter::FormatCount)
                    all[id][size_t(index)] = prefix + file.value(QStringLiteral("name")).toString();
            }
        }
        return all;
    }();
    return known;
}

QString knownPattern(int language, int index)
{
    constexpr int Family = 0x3FF, English = 9;
    const auto &all = dateFormats();
    auto found = all.find(language);
    // Countries that speak English write their dates in many ways.
    if (found == all.end() && (language & Family) != English)
        found = std::find_if(all.begin(), all.end(), [=](const auto &one) { return (one.first & Family) == (language & Family) && one.first != ChineseOfTaiwan; });
    return found == all.end() ? QString() : found->second[size_t(index)];
}

QLocale localeOf(int language)
{
    return language > 0 ? QLocale(zrt::i18n::lcidToLocale(language)) : QLocale();
}

/// Qt's notation of a date in ours.
QString fromQtPattern(QString pattern)
{
    pattern.replace(QLatin1Char('\''), QLatin1Char('"'));
    return pattern.toLower().replace(QRegularExpression(QStringLiteral("(?<!y)yy(?!y)")), QStringLiteral("yyyy"));
}

/// "d. mmmm yyyy" in German, "d de mmmm de yyyy" in Spanish.
QString withoutWeekday(QString pattern)
{
    static const QRegularExpression weekday(QStringLiteral("^dddd[^dmy\"]*|[^dmy\".]*dddd[^dmy\"]*$"));
    pattern.remove(weekday);
    return pattern.contains(QLatin1String("dddd")) ? QStringLiteral("d mmmm yyyy") : pattern;
}

/// Add-ins keep whole labels as dates: what stands between single quotes is text. Answers false when there is no date
/// around it, and the text is all.
bool markText(QString *pattern)
{
    const QString letters = QStringLiteral("dmyhs"), plain = QString(*pattern).remove(QLatin1Char('\''));
    QString marked;
    bool isQuoted = false, hasDate = false;
    for (const QChar c : std::as_const(*pattern)) {
        if (c == QLatin1Char('\'')) {
            isQuoted = !isQuoted;
            continue;
        }
        hasDate = hasDate || (!isQuoted && letters.contains(c, Qt::CaseInsensitive));
        if (isQuoted)
            marked += QLatin1Char('\\');
        marked += c;
    }
    *pattern = hasDate ? marked : plain;
    return hasDate;
}

}

QString _TxGetDateTimeFormat(int language, int formatIndex)
{
    if (formatIndex < 0 || formatIndex >= KRtfDateTimeFilter::FormatCount)
        return QString();
    if (language <= 0)
        language = _zav_GetCurrentLanguage();
    const QString known = knownPattern(language, formatIndex);
    if (!known.isEmpty())
        return known;
    const QLocale locale = localeOf(language);
    const QString date = fromQtPattern(locale.dateFormat(QLocale::ShortFormat));
    switch (formatIndex) {
    case 0:
    case 4:
        return date;
    case 1:
        return fromQtPattern(locale.dateFormat(QLocale::LongFormat));
    case 2:
    case 3:
        return withoutWeekday(fromQtPattern(locale.dateFormat(QLocale::LongFormat)));
    case 5:
        return QStringLiteral("mmmm yyyy");
    case 6:
        return QStringLiteral("mmm yy");
    case 7:
        return date + QStringLiteral(" hh:mm");
    case 8:
        return date + QStringLiteral(" hh:mm:ss");
    default:
        return formatIndex % 2 ? QStringLiteral("hh:mm") : QStringLiteral("hh:mm:ss");
    }
}

KRtfDateTimeFilter::KRtfDateTimeFilter(int formatIndex, bool update)
    : m_fixed(update ? QDateTime() : QDateTime::currentDateTime())
    , m_index(formatIndex)
{
}

KRtfDateTimeFilter::KRtfDateTimeFilter(const QString &pattern)
    : m_pattern(pattern)
{
}

int KRtfDateTimeFilter::fieldKind() const
{
    return !m_pattern.isEmpty() ? FieldDateTimeCustom : m_fixed.isValid() ? FieldDateTime : FieldDateTimeAlt;
}

HRESULT KRtfDateTimeFilter::clone(KPlaceholderFilter **out)
{
    auto *copy = new KRtfDateTimeFilter(m_pattern);
    copy->m_index = m_index;
    copy->m_fixed = m_fixed;
    *out = copy;
    return S_OK;
}

HRESULT KRtfDateTimeFilter::getText(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = bstrFrom(textIn(m_font ? m_font->GetLanguageID() : 0));
    return S_OK;
}

QString KRtfDateTimeFilter::textIn(int language) const
{
    QString pattern = m_pattern.isEmpty() ? _TxGetDateTimeFormat(language, m_index) : m_pattern;
    if (m_pattern.contains(QLatin1Char('\'')) && !markText(&pattern))
        return pattern;
    const QDateTime time = m_fixed.isValid() ? m_fixed : QDateTime::currentDateTime();
    const QLocale locale = localeOf(language > 0 ? language : _zav_GetCurrentLanguage());
    const QString text = NumberFormat(pattern).formatDate(time, locale);
    // In a line that runs to the right its first number would leave the others.
    constexpr QChar RightToLeftMark(0x200F);
    return text.isRightToLeft() && !text[0].isLetter() ? RightToLeftMark + text : text;
}

HRESULT KRtfDateTimeFilter::GetDateTimeCustomText(BSTR *out) const
{
    if (!out || m_pattern.isEmpty())
        return E_FAIL;
    *out = bstrFrom(m_pattern);
    return S_OK;
}

HRESULT _TxCreateDateTime(int formatIndex, int update, KPlaceholderFilter **out)
{
    if (!out || formatIndex < 0 || formatIndex > KRtfDateTimeFilter::FormatCount)
        return E_INVALIDARG;
    *out = new KRtfDateTimeFilter(qMin(formatIndex, KRtfDateTimeFilter::FormatCount - 1), update);
    return S_OK;
}

HRESULT _TxCreateDateTimeText(const WCHAR *format, KPlaceholderFilter **out)
{
    const QString text = format ? toQString(format) : QString();
    const QLatin1String prefix("datetime");
    if (!out || !text.startsWith(prefix, Qt::CaseInsensitive))
        return E_INVALIDARG;
    const QString rest = text.mid(prefix.size());
    bool isNumber = false;
    const int number = rest.toInt(&isNumber);
    if (isNumber && number >= 1 && number <= KRtfDateTimeFilter::FormatCount)
        *out = new KRtfDateTimeFilter(number - 1, true);
    else if (rest.isEmpty() || rest.compare(QLatin1String("FigureOut"), Qt::CaseInsensitive) == 0)
        *out = new KRtfDateTimeFilter(0, true);
    else
        *out = new KRtfDateTimeFilter(rest);
    return S_OK;
}
