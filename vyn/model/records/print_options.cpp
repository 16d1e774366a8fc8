#include "vyn/model/records/print_options.h"

#include "core/base/strings.h"
#include "vyn/model/records/hand_out.h"

#include <QPrinterInfo>

#include <algorithm>

using zbase::adoptPtr;

namespace {

class KPrintRange : public zbase::KUnknown<IPrintRange> {
public:
    KPrintRange(int start, int end)
        : m_start(start)
        , m_end(end)
    {
    }
    HRESULT getStart(int *out) override { return store(out, m_start); }
    HRESULT getEnd(int *out) override { return store(out, m_end); }
    HRESULT setStart(int number) override { return store(&m_start, number); }
    HRESULT setEnd(int number) override { return store(&m_end, number); }

private:
    static HRESULT store(int *target, int value)
    {
        if (!target)
            return E_INVALIDARG;
        *target = value;
        return S_OK;
    }
    int m_start, m_end;
};

}

HRESULT KPrintRanges::getCount(int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = static_cast<int>(m_ranges.size());
    return S_OK;
}

HRESULT KPrintRanges::getItem(int index, IPrintRange **out)
{
    if (index < 0 || index >= static_cast<int>(m_ranges.size()))
        return E_INVALIDARG;
    return handOut(m_ranges[static_cast<size_t>(index)].get(), out);
}

HRESULT KPrintRanges::add(int start, int end, IPrintRange **out)
{
    m_ranges.push_back(adoptPtr<IPrintRange>(new KPrintRange(start, end)));
    return out ? handOut(m_ranges.back().get(), out) : S_OK;
}

HRESULT KPrintRanges::clear()
{
    m_ranges.clear();
    return S_OK;
}

HRESULT KPrintRanges::remove(IPrintRange *range)
{
    const auto found = std::find_if(m_ranges.begin(), m_ranges.end(), [range](const auto &own) { return own.get() == range; });
    if (found == m_ranges.end())
        return E_INVALIDARG;
    m_ranges.erase(found);
    return S_OK;
}

KPrintOption::KPrintOption()
    : m_ranges(adoptPtr<IPrintRanges>(zbase::KComObject<KPrintRanges>::create()))
{
    m_current.fitToPage = m_current.printHidden = 1;
}

HRESULT KPrintOption::get(int value, int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = value;
    return S_OK;
}

HRESULT KPrintOption::set(int Values::*member, int value)
{
    m_current.*member = value;
    if (m_documentCopyMode)
        m_document.*member = value;
    return S_OK;
}

HRESULT KPrintOption::setPrintColorType(int type)
{
    return type >= 1 && type <= 3 ? set(&Values::colorType, type) : S_OK;
}

HRESULT KPrintOption::setOutputType(int type)
{
    return type >= PrintSlides && type <= LastOutputType ? set(&Values::outputType, type) : S_FALSE;
}

// In the order of the output types.
static constexpr const WCHAR *kKeywords[] = { u"slides", u"handouts2", u"handouts3", u"handouts6", u"notes", u"outline" };

HRESULT KPrintOption::getPrintWhat(const WCHAR **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = wstr(m_printWhat);
    return S_OK;
}

HRESULT KPrintOption::setPrintWhatKeyword(const WCHAR *keyword)
{
    m_printWhat = toQString(keyword);
    return S_OK;
}

HRESULT KPrintOption::setPrintWhat(const WCHAR *keyword)
{
    setPrintWhatKeyword(keyword);
    const auto *found = std::find_if(std::begin(kKeywords), std::end(kKeywords),
        [this](const WCHAR *word) { return m_printWhat == toQString(word); });
    if (found != std::end(kKeywords))
        return setOutputType(int(found - kKeywords) + 1);
    // Scripts name the show to be printed here, which the words of later output types must not wipe out.
    m_customShow = m_printWhat;
    return setOutputType(PrintSlides);
}

HRESULT KPrintOption::setOutputTypeAndKeyword(int type)
{
    setOutputType(type);
    return setPrintWhatKeyword(kKeywords[type >= PrintSlides && type <= PrintOutline ? type - 1 : 0]);
}

HRESULT KPrintOption::getActivePrinter(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    if (m_printer.isEmpty())
        m_printer = QPrinterInfo::defaultPrinterName();
    *out = bstrFrom(m_printer);
    return S_OK;
}

HRESULT KPrintOption::setActivePrinter(const WCHAR *name)
{
    m_printer = toQString(name);
    return S_OK;
}

HRESULT KPrintOption::setRangeType(int type)
{
    m_rangeType = type;
    return S_OK;
}

HRESULT KPrintOption::getPrintRanges(IPrintRanges **out)
{
    return handOut(m_ranges.get(), out);
}

HRESULT KPrintOption::getCustomShowName(const WCHAR **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = wstr(m_customShow);
    return S_OK;
}

HRESULT KPrintOption::setCustomShowName(const WCHAR *name)
{
    m_customShow = toQString(name);
    return S_OK;
}

int KPrintOption::getStoredValue(StoredValue value)
{
    return value >= 0 && value < StoredValues ? m_stored[value] : 0;
}

HRESULT KPrintOption::setStoredValue(StoredValue value, int number)
{
    if (value < 0 || value >= StoredValues)
        return E_INVALIDARG;
    m_stored[value] = number;
    return S_OK;
}

HRESULT KPrintOption::getExtraFlag(int *out)
{
    return m_documentCopyMode ? S_OK : get(m_current.extraFlag, out);
}

HRESULT KPrintOption::setExtraFlag(int on)
{
    if (!m_documentCopyMode)
        m_current.extraFlag = on != 0;
    return S_OK;
}

bool KPrintOption::isWorthKeeping()
{
    const Values &now = shown();
    return m_fromFile || now.outputType != PrintSlides || now.colorType != 1 || now.frameSlides || !now.fitToPage
        || !now.printHidden;
}

HRESULT KPrintOption::setDocumentCopyMode(BOOL on)
{
    m_documentCopyMode = on != 0;
    m_fromFile |= on != 0;
    return S_OK;
}

HRESULT KPrintOption::endDocumentCopyMode()
{
    m_documentCopyMode = 0;
    if (!m_keepCurrent)
        m_current = m_document;
    return S_OK;
}

HRESULT KPrintOption::setKeepCurrent(BOOL on)
{
    m_keepCurrent = on != 0;
    return S_OK;
}
