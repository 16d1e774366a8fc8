#pragma once
// How a presentation prints, as automation objects. The settings themselves stand in its print option record.
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/print.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/application/presentation/presentation_child.h"
#include "vyn/model/records/print_options.h"

class KVPrintRanges;

/// One for each presentation, which keeps it. Its setters are no undo steps.
class KVPrintOptions : public KPresentationChild<KCoreObject<vynoldapi::PrintOptions>>, public IKPrintOptionsInfo {
    Z_MAP_BEGIN(KVPrintOptions)
    Z_ITEM(vynoldapi::PrintOptions)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKPrintOptionsInfo)
    Z_MAP_END
public:
    void _OnDestroy() override;

    Z_PROPERTY(int32_t, PrintColorType)
    Z_PROPERTY(oldapi::ZavTriState, Collate)
    Z_PROPERTY(oldapi::ZavTriState, FitToPage)
    Z_PROPERTY(oldapi::ZavTriState, FrameSlides)
    Z_PROPERTY(int32_t, PrintCopies)
    Z_PROPERTY(int32_t, OutputType)
    Z_PROPERTY(oldapi::ZavTriState, PrintHiddenSlides)
    Z_PROPERTY(int32_t, ExtraOption1)
    Z_PROPERTY(int32_t, RangeType)
    Z_GETTER(vynoldapi::PrintRanges *, Ranges)
    Z_PROPERTY(int32_t, ExtraOption2)
    Z_PROPERTY(BSTR, SlideShowName)
    Z_PROPERTY(BSTR, ActivePrinter)
    Z_PROPERTY(int32_t, HandoutOrder)
    Z_PROPERTY(int32_t, ExtraOption3)
    HRESULT SetOutputTypeCode(int32_t type) override;
    HRESULT SetNameText(BSTR text) override;

    int GetKeepFlag() override;
    HRESULT SetKeepFlag(BOOL flag) override;
    HRESULT EndDocumentSettings() override;
    HRESULT SetDocumentSettings(BOOL flag) override;
    HRESULT GetExtraSetting(int *out) override;
    HRESULT SetExtraSetting(int value) override;
    void SetDuplex(bool flag) override;
    bool GetDuplex() override;
    void SetReversePrint(bool flag) override { m_reverse = flag; }
    bool GetReversePrint() override { return m_reverse; }
    void SetPrintToFile(bool flag) override { m_toFile = flag; }
    bool GetPrintToFile() override { return m_toFile; }

    /// Tells the listeners of the presentation.
    HRESULT announce();

private:
    using Getter = HRESULT (IPrintOption::*)(int *);
    using Setter = HRESULT (IPrintOption::*)(int);
    zbase::tv_stdptr<IPrintOption> record() const;
    HRESULT read(Getter get, int32_t *result) const;
    HRESULT readFlag(Getter get, oldapi::ZavTriState *result) const;
    HRESULT readStored(IPrintOption::StoredValue value, int32_t *result) const;
    HRESULT writeStored(IPrintOption::StoredValue value, int32_t number);
    HRESULT writeFlag(Getter get, Setter set, oldapi::ZavTriState value, bool toggles);
    HRESULT writeOutputType(Setter set, int32_t type);
    /// The settings of a file belong to it: changing them changes the document.
    HRESULT changed();

    zbase::tv_stdptr<KVPrintRanges> m_ranges;
    bool m_reverse = false, m_toFile = false;
};

/// The ranges of slide numbers, as somebody typed them. Items are made anew for whoever asks.
class KVPrintRanges : public KCoreObject<vynoldapi::PrintRanges> {
    Z_MAP_BEGIN(KVPrintRanges)
    Z_ITEM(vynoldapi::PrintRanges)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IPrintRanges *ranges, KVPrintOptions *parent);
    void _OnDestroy() override { m_options = nullptr; }

    IKCoreObject *GetItem(uint32_t) override { return nullptr; }
    uint32_t GetCount() override;
    HRESULT get_Count(int32_t *result) override;
    HRESULT Add(int32_t start, int32_t end, vynoldapi::PrintRange **result) override;
    HRESULT ClearAll() override;
    HRESULT Item(int32_t index, vynoldapi::PrintRange **result) override;

private:
    zbase::tv_stdptr<IPrintRanges> m_record;
    KVPrintOptions *m_options = nullptr; ///< the parent
};
