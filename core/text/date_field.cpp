// Dates and times that keep themselves up to date.
#include "core/base/strings.h"
#include "core/runtime/dirs.h"
#include "core/runtime/number_format.h"
#include "core/text/field.h"
#include "core/text/text_format.h"

#include <QLocale>
#include <QRegularExpression>

#include <iterator>

namespace {

struct LanguageFormats {
    int language; ///< low byte of the language id, or a whole one
    const char *patterns[KRtfDateTimeFilter::FormatCount];
};

// m after an hour is minutes. Quoted text stands for itself.
constexpr LanguageFormats kFormats[] = {
    { 0x409,
        { "m/d/yyyy", "dddd, mmmm d, yyyy", "d mmmm yyyy", "mmmm d, yyyy", "d-mmm-yy", "mmmm yy", "mmm-yy",
            "m/d/yyyy h:mm AM/PM", "m/d/yyyy h:mm:ss AM/PM", "h:mm", "h:mm:ss", "h:mm AM/PM", "h:mm:ss AM/PM" } },
    { 0x404,
        { "yyyy/m/d", "yyyy\"年\"m\"月\"d\"日\" dddd", "yyyy\"年\"m\"月\"d\"日\"", "yyyy\"年\"m\"月\"d\"日\"", "yyyy/m/d",
            "yyyy\"年\"m\"月\"", "yy.m", "yyyy/m/d AM/PM h:mm", "yyyy/m/d AM/PM h:mm:ss", "h:mm", "h:mm:ss", "AM/PM h:mm",
            "AM/PM h:mm:ss" } },
    { 0x04,
        { "yyyy/m/d", "yyyy\"年\"m\"月\"d\"日\"dddd", "yyyy\"年\"m\"月\"d\"日\"", "yyyy/m/d", "yyyy.m.d", "yyyy\"年\"m\"月\"",
            "yy.m", "yyyy\"年\"m\"月\"d\"日\"h\"时\"m\"分\"", "yyyy/m/d h:mm:ss", "h:mm", "h:mm:ss", "AM/PMh\"时\"m\"分\"",
            "AM/PMh\"时\"m\"分\"s\"秒\"" } },
    { 0x11,
        { "yyyy/m/d", "yyyy\"年\"m\"月\"d\"日\"dddd", "yyyy\"年\"m\"月\"d\"日\"", "yyyy\"年\"m\"月\"d\"日\"", "yyyy/m/d",
            "yyyy\"年\"m\"月\"", "yy/m", "yyyy/m/d h:mm", "yyyy/m/d h:mm:ss", "h:mm", "h:mm:ss", "AM/PM h:mm",
            "AM/PM h:mm:ss" } },
    { 0x12,
        { "yyyy-mm-dd", "yyyy\"년\" m\"월\" d\"일\" dddd", "yyyy\"년\" m\"월\" d\"일\"", "yyyy\"년\" m\"월\" d\"일\"",
            "yyyy-mm-dd", "yyyy\"년\" m\"월\"", "yy-m", "yyyy-mm-dd h:mm", "yyyy-mm-dd h:mm:ss", "h:mm", "h:mm:ss",
            "AM/PM h:mm", "AM/PM h:mm:ss" } },
};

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

}

QString _TxGetDateTimeFormat(int language, int formatIndex)
{
    if (formatIndex < 0 || formatIndex >= KRtfDateTimeFilter::FormatCount)
        return QString();
    if (language <= 0)
        language = _zav_GetCurrentLanguage();
    for (const LanguageFormats &formats : kFormats) {
        if (formats.language == language || formats.language == (language & 0xFF))
            return QString::fromUtf8(formats.patterns[formatIndex]);
    }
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
        return QStringLiteral("d mmmm yyyy");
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
    const int language = m_font ? m_font->GetLanguageID() : 0;
    const QString pattern = m_pattern.isEmpty() ? _TxGetDateTimeFormat(language, m_index) : m_pattern;
    const QDateTime time = m_fixed.isValid() ? m_fixed : QDateTime::currentDateTime();
    const QLocale locale = localeOf(language > 0 ? language : _zav_GetCurrentLanguage());
    *out = bstrFrom(NumberFormat(pattern).format(timeToDate(time), locale));
    return S_OK;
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
