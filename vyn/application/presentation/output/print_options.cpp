/*
 * Offers the print settings of a presentation as automation objects over its print option record.
 * Getters and setters fetch the record afresh through record() and fail with E_FAIL when there is
 * no document. Settings that belong to the document end in changed(), which can mark it unsaved
 * and tells the listeners; copies, collating and the other stored job values are just written. The
 * ranges are a list object made at first use and kept, which tells the listeners through its
 * parent.
 */
#include "vyn/application/presentation/output/print_options.h"

#include "core/base/list_place.h"
#include "core/paint/printer.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/application/gate/gate.h"
#include "vyn/model/document/presentation.h"

using namespace oldapi;
using zbase::tv_stdptr;

namespace {

// One range as a caller holds it. It keeps its record and its list alive, so Delete can still be
// called after the caller has let go of the list.
class KVPrintRange : public KCoreObject<vynoldapi::PrintRange> {
    Z_MAP_BEGIN(KVPrintRange)
    Z_ITEM(vynoldapi::PrintRange)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    KVPrintRange(IPrintRange *record, KVPrintRanges *list)
        : m_record(record)
        , m_list(list)
    {
    }
    HRESULT get_Start(int32_t *result) override { return m_record->getStart(result); }
    HRESULT get_End(int32_t *result) override { return m_record->getEnd(result); }
    // The list does the removing, because it also tells the listeners. A second Delete on the same
    // range gives an error.
    HRESULT Delete() override { return m_list->remove(m_record.get()); }

private:
    tv_stdptr<IPrintRange> m_record;
    tv_stdptr<KVPrintRanges> m_list;
};

}

// ---- Options ----

void KVPrintOptions::_OnDestroy()
{
    // The list may outlive this object if a caller still holds it, which is why it checks its
    // pointer to the options before each use.
    m_ranges.reset();
}

// Null when the document is gone; the callers turn that into E_FAIL.
tv_stdptr<IPrintOption> KVPrintOptions::record() const
{
    tv_stdptr<IPrintOption> record;
    if (KPresentation *own = document())
        own->getPrintOptions(record.put());
    return record;
}

HRESULT KVPrintOptions::announce()
{
    return document() ? presentation()->events().FireEvent(PresentationEvent::PrintSettings, 0) : E_FAIL;
}

// Needs a record, so callers check or read it first. The document becomes unsaved only when keep
// is 0 and the document copy mode is on; otherwise just the listeners hear of it. The start value
// of 1 for keep leaves the document alone if reading fails.
HRESULT KVPrintOptions::changed()
{
    int keep = 1, ofFile = 0;
    record()->getKeepCurrent(&keep);
    record()->getDocumentCopyMode(&ofFile);
    if (!keep && ofFile)
        presentation()->setSaved(false);
    announce();
    return S_OK;
}

// The getter is a pointer to a member of the record, so one function checks the record and the
// result pointer for all plain settings.
HRESULT KVPrintOptions::read(Getter get, int32_t *result) const
{
    const auto options = record();
    return result && options ? (options.get()->*get)(result) : E_FAIL;
}

// Any number but 0 reads as true.
HRESULT KVPrintOptions::readFlag(Getter get, ZavTriState *result) const
{
    int32_t value = 0;
    const HRESULT hr = result ? read(get, &value) : E_FAIL;
    if (SUCCEEDED(hr))
        *result = triState(value != 0);
    return hr;
}

// getStoredValue returns the number itself and no error, so the two checks here are the only ways
// to fail.
HRESULT KVPrintOptions::readStored(IPrintOption::StoredValue value, int32_t *result) const
{
    const auto options = record();
    if (!result || !options)
        return E_FAIL;
    *result = options->getStoredValue(value);
    return S_OK;
}

HRESULT KVPrintOptions::writeStored(IPrintOption::StoredValue value, int32_t number)
{
    const auto options = record();
    return options ? options->setStoredValue(value, number) : E_FAIL;
}

// Writing the present value does nothing, so it neither marks the document nor tells anyone. With
// toggles, the value can also ask for the opposite of the present state: -3 on a false flag makes
// it true. Reading first also proves that there is a record for the call below.
HRESULT KVPrintOptions::writeFlag(Getter get, Setter set, ZavTriState value, bool toggles)
{
    ZavTriState now = zavFalse;
    const HRESULT hr = readFlag(get, &now);
    if (FAILED(hr) || value == now)
        return hr;
    const bool wanted = toggles ? wantedState(value, now == zavTrue) : isOn(value);
    (record().get()->*set)(wanted);
    return changed();
}

HRESULT KVPrintOptions::writeOutputType(Setter set, int32_t type)
{
    if (type == IPrintOption::PrintNotes)
        Gate::allow(Asker::of(presentation()), Wish::PrintSheets, QString::number(type));
    int32_t now = 0;
    const HRESULT hr = read(&IPrintOption::getOutputType, &now);
    // The same type again changes nothing and leaves the document as saved as it was.
    if (FAILED(hr) || now == type)
        return hr;
    (record().get()->*set)(type);
    return changed();
}

#define FLAG(Name, Member, Toggles)                                                                                    \
    HRESULT KVPrintOptions::get_##Name(ZavTriState *result) { return readFlag(&IPrintOption::get##Member, result); }   \
    HRESULT KVPrintOptions::put_##Name(ZavTriState value)                                                              \
    {                                                                                                                  \
        return writeFlag(&IPrintOption::get##Member, &IPrintOption::set##Member, value, Toggles);                      \
    }
// These two accept the toggle value; hidden slides below take plain on or off.
FLAG(FitToPage, FitToPage, true)
FLAG(FrameSlides, FrameSlides, true)
FLAG(PrintHiddenSlides, PrintHidden, false)

#define STORED(Name, Value)                                                                                            \
    HRESULT KVPrintOptions::get_##Name(int32_t *result) { return readStored(IPrintOption::Value, result); }            \
    HRESULT KVPrintOptions::put_##Name(int32_t value) { return writeStored(IPrintOption::Value, value); }
STORED(PrintCopies, Copies)
STORED(ExtraOption1, ExtraOption1)
STORED(ExtraOption2, ExtraOption2)
STORED(ExtraOption3, ExtraOption3)

HRESULT KVPrintOptions::get_Collate(ZavTriState *result)
{
    int32_t value = 0;
    const HRESULT hr = result ? readStored(IPrintOption::Collate, &value) : E_FAIL;
    // Stored as it was given and cast back, without being reduced to true or false.
    if (SUCCEEDED(hr))
        *result = ZavTriState(value);
    return hr;
}

HRESULT KVPrintOptions::put_Collate(ZavTriState value)
{
    return writeStored(IPrintOption::Collate, value);
}

HRESULT KVPrintOptions::get_PrintColorType(int32_t *result)
{
    return read(&IPrintOption::getPrintColorType, result);
}

HRESULT KVPrintOptions::put_PrintColorType(int32_t value)
{
    const auto options = record();
    return options ? options->setPrintColorType(value) : E_FAIL;
}

HRESULT KVPrintOptions::get_OutputType(int32_t *result)
{
    return read(&IPrintOption::getOutputType, result);
}

HRESULT KVPrintOptions::put_OutputType(int32_t value)
{
    // Sets the type together with its keyword, so that SlideShowName follows: type 2 reads as
    // "handouts2".
    return writeOutputType(&IPrintOption::setOutputTypeAndKeyword, value);
}

HRESULT KVPrintOptions::SetOutputTypeCode(int32_t type)
{
    // Sets the type alone and leaves the name as it is, for callers that set both themselves.
    return writeOutputType(&IPrintOption::setOutputType, type);
}

HRESULT KVPrintOptions::get_RangeType(int32_t *result)
{
    return read(&IPrintOption::getRangeType, result);
}

HRESULT KVPrintOptions::put_RangeType(int32_t value)
{
    const auto options = record();
    if (!options)
        return E_FAIL;
    // Which slides to print concerns one job: the listeners are told, but the document isn't
    // marked as changed.
    options->setRangeType(value);
    announce();
    return S_OK;
}

HRESULT KVPrintOptions::get_HandoutOrder(int32_t *result)
{
    return readStored(IPrintOption::HandoutOrder, result);
}

HRESULT KVPrintOptions::put_HandoutOrder(int32_t value)
{
    int32_t now = 0;
    const HRESULT hr = get_HandoutOrder(&now);
    // Equal values end here, before the write and the notice.
    if (FAILED(hr) || now == value)
        return hr;
    writeStored(IPrintOption::HandoutOrder, value);
    return changed();
}

HRESULT KVPrintOptions::get_SlideShowName(BSTR *result)
{
    const WCHAR *text = nullptr;
    const auto options = record();
    const HRESULT hr = result && options ? options->getPrintWhat(&text) : E_FAIL;
    // The text belongs to the record, so the caller gets a copy of its own to free.
    if (SUCCEEDED(hr))
        *result = SysAllocString(text);
    return hr;
}

HRESULT KVPrintOptions::put_SlideShowName(BSTR value)
{
    const auto options = record();
    // A null BSTR is a valid empty string and is passed on as one.
    return options ? options->setPrintWhat(value ? value : u"") : E_FAIL;
}

HRESULT KVPrintOptions::SetNameText(BSTR text)
{
    const auto options = record();
    return options ? options->setPrintWhatKeyword(text ? text : u"") : E_FAIL;
}

HRESULT KVPrintOptions::get_Ranges(vynoldapi::PrintRanges **result)
{
    if (!result)
        return E_INVALIDARG;
    const auto options = record();
    if (!options)
        return E_FAIL;
    // Made once and kept, so that callers share one list and its link to the options.
    if (!m_ranges) {
        tv_stdptr<IPrintRanges> ranges;
        options->getPrintRanges(ranges.put());
        m_ranges.attach(zbase::KComObject<KVPrintRanges>::create());
        m_ranges->init(ranges.get(), this);
    }
    *result = m_ranges.get();
    // The caller gets a reference of its own, beside the one in m_ranges.
    m_ranges->AddRef();
    return S_OK;
}

/// A printer that is gone gives way to the system's.
HRESULT KVPrintOptions::get_ActivePrinter(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    const auto options = record();
    zbase::tv_bstr name;
    const HRESULT hr = options ? options->getActivePrinter(name.put()) : E_FAIL;
    // Only a failure to read ends here. An empty or unknown name goes on to the default printer
    // below.
    if (FAILED(hr))
        return hr;
    if (!zpt::findPrinterByName(name.toQString()).isNull()) {
        *result = name.detach();
        return hr;
    }
    // The stored name is cleared, so later calls follow the default printer even when it changes.
    // Without a default the result stays null with S_OK.
    options->setActivePrinter(nullptr);
    const auto standard = zav_qt::QPrinterInfo::defaultPrinter();
    if (!standard.isNull())
        *result = bstrFrom(standard.printerName());
    return S_OK;
}

HRESULT KVPrintOptions::put_ActivePrinter(BSTR value)
{
    const auto options = record();
    if (!options)
        return E_FAIL;
    const QString name = bstrToQString(value);
    if (name.isEmpty())
        return options->setActivePrinter(nullptr);
    zbase::tv_bstr now;
    // The comparison is with the printer in effect, so naming the default while none is stored
    // writes nothing.
    if (SUCCEEDED(get_ActivePrinter(now.put())) && now.toQString() == name)
        return S_OK;
    if (!zpt::findPrinterByName(name).isNull())
        options->setActivePrinter(value);
    return changed();
}

// ---- For dialogs ----

int KVPrintOptions::GetKeepFlag()
{
    // Without a record the answer is 1, the same start value that changed() uses.
    int keep = 1;
    if (const auto options = record())
        options->getKeepCurrent(&keep);
    return keep;
}

HRESULT KVPrintOptions::SetKeepFlag(BOOL flag)
{
    const auto options = record();
    return options ? options->setKeepCurrent(flag) : E_FAIL;
}

HRESULT KVPrintOptions::EndDocumentSettings()
{
    const auto options = record();
    return options ? options->endDocumentCopyMode() : E_FAIL;
}

HRESULT KVPrintOptions::SetDocumentSettings(BOOL flag)
{
    const auto options = record();
    return options ? options->setDocumentCopyMode(flag) : E_FAIL;
}

HRESULT KVPrintOptions::GetExtraSetting(int *out)
{
    return read(&IPrintOption::getExtraFlag, out);
}

HRESULT KVPrintOptions::SetExtraSetting(int value)
{
    const auto options = record();
    return options ? options->setExtraFlag(value) : E_FAIL;
}

void KVPrintOptions::SetDuplex(bool flag)
{
    if (const auto options = record())
        options->setManualDuplex(flag);
}

bool KVPrintOptions::GetDuplex()
{
    const auto options = record();
    return options && options->getManualDuplex();
}

// ---- Ranges ----

void KVPrintRanges::init(IPrintRanges *ranges, KVPrintOptions *parent)
{
    // Must run right after creation, since the other methods use m_record without a check.
    m_record = ranges;
    m_options = parent;
    _Create(parent->GetApplication(), parent);
}

uint32_t KVPrintRanges::GetCount()
{
    int count = 0;
    m_record->getCount(&count);
    return uint32_t(count);
}

HRESULT KVPrintRanges::get_Count(int32_t *result)
{
    return m_record->getCount(result);
}

HRESULT KVPrintRanges::Add(int32_t start, int32_t end, vynoldapi::PrintRange **result)
{
    if (!result)
        return E_INVALIDARG;
    tv_stdptr<IPrintRange> range;
    const HRESULT hr = m_record->add(start, end, range.put());
    // The item is made only when the record took the range. Start and end go in unchanged, so 5 to
    // 2 stays 5 to 2.
    if (SUCCEEDED(hr))
        *result = zbase::KComObject<KVPrintRange>::create(range.get(), this);
    if (m_options)
        m_options->announce();
    return hr;
}

HRESULT KVPrintRanges::ClearAll()
{
    m_record->clear();
    if (m_options)
        m_options->announce();
    return S_OK;
}

// Reached through Delete of an item. Listeners hear only of a range that was really removed.
HRESULT KVPrintRanges::remove(IPrintRange *range)
{
    const HRESULT hr = m_record->remove(range);
    if (SUCCEEDED(hr) && m_options)
        m_options->announce();
    return hr;
}

HRESULT KVPrintRanges::Item(int32_t index, vynoldapi::PrintRange **result)
{
    if (!result)
        return E_INVALIDARG;
    tv_stdptr<IPrintRange> range;
    // Callers count from 1; listPlace turns that into the record's place, and 0 is refused with an
    // error.
    const HRESULT hr = m_record->getItem(listPlace(index), range.put());
    if (SUCCEEDED(hr))
        *result = zbase::KComObject<KVPrintRange>::create(range.get(), this);
    return hr;
}
