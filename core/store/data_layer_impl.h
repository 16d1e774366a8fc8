#pragma once
// Inner side of the data layer: what atoms and the transaction tool share.
#include "core/store/atom.h"

class KDataLayer final : public IKDataLayer {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override;
    uint32_t Release() override;
    HRESULT SetLoadState(int state) override;
    int GetLoadState() const override { return m_loadState; }
    int HasBuiltInStyles() const override { return 0; }
    int GetAtomCount() const override { return m_atoms; }
    KTransactionTool *transactionTool() const override { return m_tool; }

    void atomBorn();
    void atomDied();

    KTransactionTool *m_tool = nullptr;
    uint32_t m_recordingLevel = 0; ///< serial of the level that records now; 0 when nothing is recorded
    uint32_t m_lastSerial = 0; ///< of all levels so far

private:
    std::atomic<uint32_t> m_refs { 1 };
    std::atomic<int> m_atoms { 0 };
    int m_loadState = 0;
};

inline KAtomHeader *atomHeader(const void *atom)
{
    return static_cast<KAtomHeader *>(const_cast<void *>(atom)) - 1;
}
