/*
 * Collects the commands of one undo step and thins out repeats. AddCommand() holds the latest
 * command back in m_pending, where a following one of the same kind can be absorbed or dropped,
 * and flush() moves it to m_commands. TakeCommands() lends out that array, and Clear() empties it
 * afterwards.
 */
#include "vyn/application/presentation/undo/command_merge.h"

#include <algorithm>

static int kindOf(IKTransCommand *command)
{
    int kind = 0;
    command->GetType(&kind);
    return kind;
}

void KVCmdMergeTool::flush()
{
    if (m_pending)
        m_commands.push_back(m_pending.detach());
}

HRESULT KVCmdMergeTool::AddCommand(IKTransCommand *command)
{
    const int kind = kindOf(command);
    if (!m_pending || kind != kindOf(m_pending.get()) || kind == LayerTransactionCommand) {
        flush();
        m_pending = command;
    } else if (kind == MergeableCommand) {
        const auto merging = m_pending.query<IKMergeableCommand>();
        if (merging && !merging->CanTake(command)) {
            flush();
            m_pending = command;
        } else if (merging) {
            merging->Take(command);
        }
    } else if ((kind & KeepRepeats) == KeepRepeats) {
        command->AddRef();
        m_commands.push_back(command);
    }
    return S_OK;
}

HRESULT KVCmdMergeTool::TakeCommands(IKTransCommand ***first, int *count)
{
    // Without this the command still held back would be missing. The array belongs to m_commands,
    // so the pointer lasts until the next change to it.
    flush();
    if (!m_commands.empty())
        *first = m_commands.data();
    *count = int(m_commands.size());
    return S_OK;
}

HRESULT KVCmdMergeTool::Clear(int release)
{
    // Swapped out first, so that a Release() that calls back in finds an empty list.
    std::vector<IKTransCommand *> gone;
    gone.swap(m_commands);
    if (release) {
        for (IKTransCommand *command : gone)
            command->Release();
    }
    return S_OK;
}

HRESULT KVCmdMergeTool::RemoveMerged(uint32_t id)
{
    const auto isMerged = [id](IKTransCommand *command) {
        const auto merging =
            zbase::queryInterface<IKMergeableCommand>(kindOf(command) == MergeableCommand ? command : nullptr);
        return merging && merging->GetId() == id;
    };
    // Unlike std::remove_if, a partition leaves the rejected pointers intact at the end, where
    // they still have to be released.
    const auto gone = std::stable_partition(
        m_commands.begin(), m_commands.end(), [&](IKTransCommand *command) { return !isMerged(command); });
    std::for_each(gone, m_commands.end(), [](IKTransCommand *command) { command->Release(); });
    m_commands.erase(gone, m_commands.end());
    return S_OK;
}
