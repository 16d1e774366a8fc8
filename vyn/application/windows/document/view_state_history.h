#pragma once
// Undo also brings back what people were looking at when they made the change.
#include "core/base/com_object.h"
#include "core/layer/selection.h"
#include "core/store/transaction.h"
#include "vyn/model/slides/slide_selections.h"

#include <deque>
#include <functional>
#include <memory>

struct ISection;

/// How a document window looked at some moment.
struct UiStateRecord {
    int paneKind = -1; ///< of the active pane; -1: nothing was recorded
    std::unique_ptr<IMVCSelectionData> selection;
    int outlineFrom = -1, outlineTo = -1; ///< what was selected in its text, as long as that is the active pane
    ISection *currentSection = nullptr; ///< compared, never used
    int activeSection = 0;
    bool allSections = false;
    KEzuEffectSelection effects; ///< on the slide that was shown
};

/// A window that can be put back into an earlier state.
class IUiStateOwner {
public:
    virtual void captureUiState(UiStateRecord *out) = 0;
    /// Null: only looks at the document again.
    virtual void restoreUiState(const UiStateRecord *state) = 0;

protected:
    ~IUiStateOwner() = default;
};

/// Keeps two states for each undo step of a presentation: before and after. Belongs to the presentation and hears its
/// transactions.
class ZOzStateHistory : public zbase::KFakeUnknown<ITransactionEvent> {
public:
    /// window: finds the window that the user works in, or null.
    explicit ZOzStateHistory(std::function<IUiStateOwner *()> window);
    ~ZOzStateHistory();

    /// Follows the tool until it is detached. The host tells of its transactions.
    void attach(IKTransactionTool *tool, ITransactionEventHost *host);
    void detach();

    HRESULT OnStartTransEvent(ITransactionEventHost *host) override;
    HRESULT OnCommitTransEvent(ITransactionEventHost *host, const WCHAR *name, ZavCommitTransMode mode) override;
    HRESULT OnRollbackEvent(ITransactionEventHost *host) override;
    HRESULT OnUndoRedoEvent(ITransactionEventHost *host, int steps) override;
    HRESULT OnTransactionIdle() override { return S_OK; }

    size_t size() const { return m_entries.size(); }
    size_t position() const { return m_position; }

private:
    struct UiStateEntry {
        UiStateRecord before, after;
    };
    void record(UiStateRecord UiStateEntry::*which);
    void synchronise();

    std::function<IUiStateOwner *()> m_window;
    std::deque<UiStateEntry> m_entries; ///< as the undo list, the oldest first
    size_t m_position = 0; ///< steps that can be undone; redo steps lie behind
    IKTransactionTool *m_tool = nullptr;
    ITransactionEventHost *m_host = nullptr;
};
