/*
 * Keeps a list of window states in step with the undo list of a transaction tool. Starting a
 * transaction inserts an entry and records the state before it, and committing records the state
 * after it. Rollback and undo hand the window a before state, redo an after state. m_position
 * separates the steps that can be undone from the redo steps behind them.
 */
#include "vyn/application/windows/document/view_state_history.h"

ZOzStateHistory::ZOzStateHistory(std::function<IUiStateOwner *()> window)
    : m_window(std::move(window))
{
}

ZOzStateHistory::~ZOzStateHistory()
{
    detach();
}

void ZOzStateHistory::attach(IKTransactionTool *tool, ITransactionEventHost *host)
{
    // Leaves the old host while its pointer is still known. Registration holds no reference, hence
    // the detach in the destructor.
    detach();
    m_tool = tool;
    m_host = host;
    if (m_host)
        m_host->Advise(this, 0);
    synchronise();
}

void ZOzStateHistory::detach()
{
    if (m_host)
        m_host->Unadvise(this);
    m_tool = nullptr;
    m_host = nullptr;
    m_entries.clear();
    m_position = 0;
}

/// Starts anew with nothing remembered, one entry for each step that there is.
void ZOzStateHistory::synchronise()
{
    m_entries.clear();
    // With 3 undo and 2 redo steps, the position is 3 and there are 5 empty entries.
    m_position = m_tool ? size_t(m_tool->GetUndoCount()) : 0;
    m_entries.resize(m_position + (m_tool ? size_t(m_tool->GetRedoCount()) : 0));
}

void ZOzStateHistory::record(UiStateRecord UiStateEntry::*which)
{
    IUiStateOwner *window = m_window();
    if (!window || !m_position || m_position > m_entries.size())
        return;
    UiStateRecord &state = m_entries[m_position - 1].*which;
    // Capturing fills some fields only in certain panes, so old values must go first.
    state = {};
    window->captureUiState(&state);
}

HRESULT ZOzStateHistory::OnStartTransEvent(ITransactionEventHost *)
{
    if (!m_tool)
        return E_ACCESSDENIED;
    m_position = qMin(m_position, m_entries.size());
    // Redo entries stay behind the new one until the commit, since a rollback or an empty step
    // leaves them valid.
    m_entries.emplace(m_entries.begin() + m_position);
    ++m_position;
    record(&UiStateEntry::before);
    return S_OK;
}

HRESULT ZOzStateHistory::OnCommitTransEvent(ITransactionEventHost *, const WCHAR *, ZavCommitTransMode mode)
{
    if (!m_tool)
        return E_ACCESSDENIED;
    if (mode == CommitReset) {
        m_entries.clear();
        m_position = 0;
        return S_OK;
    }
    if (mode == CommitNothing) {
        if (m_position && m_position <= m_entries.size())
            m_entries.erase(m_entries.begin() + --m_position);
        return S_OK;
    }
    // A step that joins the one before leaves that one's beginning as it was.
    if (mode == CommitMerge && m_position > 1)
        m_entries.erase(m_entries.begin() + --m_position);
    record(&UiStateEntry::after);
    m_entries.erase(m_entries.begin() + m_position, m_entries.end());
    const size_t limit = size_t(m_tool->GetUndoCount()); // the oldest steps have been forgotten
    while (m_entries.size() > limit) {
        m_entries.pop_front();
        --m_position;
    }
    return S_OK;
}

HRESULT ZOzStateHistory::OnRollbackEvent(ITransactionEventHost *)
{
    if (!m_tool)
        return E_ACCESSDENIED;
    if (!m_position || m_position > m_entries.size())
        return S_OK;
    // Moved out first, because erasing destroys the entry.
    const UiStateRecord before = std::move(m_entries[--m_position].before);
    m_entries.erase(m_entries.begin() + m_position);
    if (IUiStateOwner *window = m_window())
        window->restoreUiState(&before);
    return S_OK;
}

HRESULT ZOzStateHistory::OnUndoRedoEvent(ITransactionEventHost *, int steps)
{
    if (!m_tool)
        return E_ACCESSDENIED;
    if (!steps)
        return S_OK;
    // Undoing 2 steps from position 5 gives target 3, whose before state is restored. Redoing 2
    // from position 3 gives target 4, the last step redone, whose after state is restored.
    const auto target = qint64(m_position) - steps - (steps < 0 ? 1 : 0);
    m_position = size_t(qMax(qint64(0), qint64(m_position) - steps));
    // Snapshots are good as long as their steps live: when the list was cleared behind our back, they may not be
    // touched.
    const bool known = m_entries.size() == size_t(m_tool->GetUndoCount()) + size_t(m_tool->GetRedoCount());
    if (!known)
        synchronise();
    if (IUiStateOwner *window = m_window()) {
        const bool recorded = known && target >= 0 && target < qint64(m_entries.size());
        const UiStateRecord *state =
            recorded ? &(m_entries[size_t(target)].*(steps > 0 ? &UiStateEntry::before : &UiStateEntry::after)) : nullptr;
        // An entry without a recorded state counts as none, and the window merely refreshes.
        window->restoreUiState(state && state->paneKind >= 0 ? state : nullptr);
    }
    return S_OK;
}
