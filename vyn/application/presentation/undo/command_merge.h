#pragma once
#include "core/base/ptr.h"
#include "core/store/trans_command.h"

#include <vector>

/// Shortens the commands of one undo step: equal ones in a row become one.
class KVCmdMergeTool : public IKTransCommandMerge {
    Z_MAP_BEGIN(KVCmdMergeTool)
    Z_ITEM(IKTransCommandMerge)
    Z_MAP_END
public:
    virtual ~KVCmdMergeTool() { Clear(1); }

    HRESULT Reserved(ZVALUE, ZVALUE) override { return S_OK; }
    HRESULT AddCommand(IKTransCommand *command) override;
    HRESULT TakeCommands(IKTransCommand ***first, int *count) override;
    HRESULT Clear(int release) override;
    HRESULT RemoveMerged(uint32_t id) override;

private:
    void flush();

    std::vector<IKTransCommand *> m_commands; ///< one reference each
    zbase::tv_stdptr<IKTransCommand> m_pending; ///< the last one, which may still swallow others
};
