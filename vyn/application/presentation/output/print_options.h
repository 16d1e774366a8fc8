#pragma once
// How a presentation prints, as automation objects. The settings themselves stand in its print option record.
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

    MEMBERS_OF_PrintOptions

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
    MEMBERS_OF_PrintRanges
    HRESULT remove(IPrintRange *range);

private:
    zbase::tv_stdptr<IPrintRanges> m_record;
    KVPrintOptions *m_options = nullptr; ///< the parent
};
