#pragma once
#include "vyn/interaction/selection/slide_select_tool.h"

/// Masters and layouts as one list: each master, then its layouts.
class KVynMasterSelectTool : public IVynSelectTool {
public:
    explicit KVynMasterSelectTool(const UilHostBinding &host)
        : m_host(host)
    {
    }

    int GetItemCount() override;
    int GetCurrentIndex() override;
    std::vector<int> GetSelected() override;
    HRESULT AddToSelection(int index, bool alone) override;
    /// Layouts join layouts, masters join masters.
    HRESULT ExtendSelection(int target, bool stopShort) override;
    HRESULT SelectOnly(int index, int section) override;
    /// A layout behind the current one.
    HRESULT InsertNew(int after) override;
    HRESULT DeleteSelection() override;
    /// Layouts go to the master whose layouts they are dropped among.
    HRESULT MoveSelection(int pagesBefore, int section) override { return drop(pagesBefore, false); }
    HRESULT CopySelection(int pagesBefore, int section) override { return drop(pagesBefore, true); }

private:
    HRESULT drop(int pagesBefore, bool copies);
    const UilHostBinding &m_host;
};
