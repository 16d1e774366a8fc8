#pragma once
#include "core/store/transaction.h"

#include <QString>

struct NamedText;

/// Brackets a change of the document as one undo step: opens a transaction, and commits it at the end of the scope when
/// `done` was set, else rolls it back. Without a tool it does nothing. Inner transactions that somebody forgot to close
/// are closed with it, else all later edits would go into them and could never be undone.
///
///     KTransToolGuard step(tool, "Delete Slide");
///     ...
///     step.done = 1;
class KTransToolGuard {
public:
    /// Without a name the step has none.
    KTransToolGuard(IKTransactionTool *tool, const QString &name, ZavCommitTransMode mode = CommitStep);
    KTransToolGuard(IKTransactionTool *tool, const NamedText &name, ZavCommitTransMode mode = CommitStep);
    KTransToolGuard(IKTransactionTool *tool, const char *name, ZavCommitTransMode mode = CommitStep);
    KTransToolGuard(IKTransactionTool *tool, const WCHAR *name, ZavCommitTransMode mode = CommitStep);
    ~KTransToolGuard();
    KTransToolGuard(const KTransToolGuard &) = delete;
    KTransToolGuard &operator=(const KTransToolGuard &) = delete;

private:
    IKTransactionTool *m_tool;
    ZavCommitTransMode m_mode;
    QString m_name;
    int m_depth = 0;

public:
    int done = 0;
};

/// The guard of the drawing tools.
class KDgUILTransGuard : public KTransToolGuard {
public:
    using KTransToolGuard::KTransToolGuard;
};
