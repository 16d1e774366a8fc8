#include "vyn/model/records/print_options.h"

#include "core/base/strings.h"
#include "vyn/model/records/hand_out.h"

#include <QPrinterInfo>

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
    const int type = shown().outputType;
    *out = kKeywords[type <= PrintOutline ? type - 1 : 0];
    return S_OK;
}

HRESULT KPrintOption::setPrintWhat(const WCHAR *keyword)
{
    int type = PrintSlides;
    for (int i = 0; keyword && i < PrintOutline; ++i) {
        if (!wcscmp(kKeywords[i], keyword))
            type = i + 1;
    }
    return setOutputType(type);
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

static bool isStoredNumber(int number)
{
    return number >= 1 && number <= 8;
}

int KPrintOption::getStoredValue(int number)
{
    return isStoredNumber(number) ? m_stored[number - 1] : 0;
}

HRESULT KPrintOption::setStoredValue(int number, int value)
{
    if (!isStoredNumber(number))
        return E_INVALIDARG;
    m_stored[number - 1] = value;
    return S_OK;
}

HRESULT KPrintOption::setDocumentCopyMode(BOOL on)
{
    m_documentCopyMode = on != 0;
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
