#pragma once
#include "core/store/transaction.h"

/// Brackets a change of the document as one undo step: opens a transaction, and commits it at the end of the scope when
/// `done` was set, else rolls it back. Without a tool it does nothing. Inner transactions that somebody forgot to close
/// are closed with it, else all later edits would go into them and could never be undone.
///
///     KTransToolGuard step(tool, name);
///     ...
///     step.done = 1;
class KTransToolGuard {
public:
    /// The name is not copied; it comes from the translation service or a constant. Null gives an unnamed step.
    KTransToolGuard(IKTransactionTool *tool, const WCHAR *description, ZavCommitTransMode mode = CommitStep);
    ~KTransToolGuard();
    KTransToolGuard(const KTransToolGuard &) = delete;
    KTransToolGuard &operator=(const KTransToolGuard &) = delete;

private:
    IKTransactionTool *m_tool;
    ZavCommitTransMode m_mode;
    const WCHAR *m_description;
    int m_depth = 0;

public:
    int done = 0;
};

/// The guard of the drawing tools.
class KDgUILTransGuard : public KTransToolGuard {
public:
    KDgUILTransGuard(IKTransactionTool *tool, const WCHAR *description)
        : KTransToolGuard(tool, description)
    {
    }
};
