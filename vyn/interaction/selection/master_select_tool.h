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
    std::vector<ISlideBase *> GetSelectedPages() override;
    bool CanPaste(const QMimeData *data) override;
    HRESULT Paste(const QMimeData *data, int pagesBefore, int section) override;

private:
    /// Among the pages of the list: the masters before it, and the layouts of the last of them.
    struct Gap {
        int masters = 0, layouts = 0;
    };
    Gap gapBehind(int pages) const;
    HRESULT drop(int pagesBefore, bool copies);
    const UilHostBinding &m_host;
};
