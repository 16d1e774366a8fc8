#pragma once
#include "core/base/unknown.h"

struct IKDataLayer;
struct IKTransCommand;
struct IKTransCommandMerge;

/// How an outermost transaction enters the history.
enum ZavCommitTransMode : int32_t {
    CommitStep = 0, ///< a new undo step; the redo list is cleared
    CommitReset = 1, ///< the change stays, undo and redo lists become empty
    CommitMerge = 2, ///< joins the step before, whose name stays; without one it is a new step
    CommitNothing = 3, ///< only told: nothing had changed, so there is no step and the redo list stays
};

/// The undo history of a document. Transactions nest: an inner one can be rolled back alone, and goes with the outer one
/// when that is rolled back. Each outermost commit that changed something makes one undo step.
struct IKTransactionTool : IUnknown {
    /// flag: 1, a pending run of small edits is closed first.
    virtual HRESULT StartTrans(int flag) = 0;
    /// Adds an undo command to the open transaction, which takes its own reference. Does not run it.
    /// Nothing happens without an open transaction or for null.
    virtual HRESULT appendCommand(IKTransCommand *command, ZVALUE reserved) = 0;
    /// The name (null allowed) and the mode count for the outermost transaction only. A non-zero abort flag makes the
    /// outermost commit of a presentation roll everything back.
    virtual HRESULT CommitTrans(const WCHAR *name, ZavCommitTransMode mode, int abort) = 0;
    /// Clears both lists.
    virtual HRESULT ResetUndo() = 0;
    /// Takes back and drops the innermost open transaction.
    virtual HRESULT Rollback() = 0;
    /// E_UNEXPECTED while a transaction is open, S_FALSE when there is nothing to undo.
    virtual HRESULT Undo(int reserved, int count) = 0;
    virtual HRESULT ClearRedo() = 0;
    virtual HRESULT Redo(int reserved, int count) = 0;
    /// The names, next step first, at most limit of them. The caller frees the strings and, with CoTaskMemFree, the list.
    virtual HRESULT GetUndoList(BSTR **list, int limit, int *count) = 0;
    virtual HRESULT GetRedoList(BSTR **list, int limit, int *count) = 0;
    virtual int GetUndoCount() = 0;
    virtual int GetRedoCount() = 0;
    virtual HRESULT SetUndoLimit(int steps) = 0;
    /// Number of open levels.
    virtual int GetTransDepth() = 0;
    /// Undo, redo or a rollback is at work: what others change meanwhile is in no step.
    virtual bool isReplaying() const = 0;
};
Z_IID(IKTransactionTool, "3B3D3445-1354-4934-B6FA-309EBECCB44F")

/// Told about the life of a run of small edits.
struct ITransCacheObject : IUnknown {
    virtual HRESULT OnCacheStart() = 0;
    virtual HRESULT OnCacheCommit() = 0;
};
Z_NAMED_IID(ITransCacheObject)

/// Adds what typing needs: runs of small edits that stay one pending step. Only a document's own tool has them, the bare
/// history answers E_NOTIMPL.
struct IKTextTransactionTool : IKTransactionTool {
    static constexpr uint32_t PlainCacheId = 0x80000000;

    virtual HRESULT StartCacheTrans(uint32_t id, const WCHAR *name, ITransCacheObject *object) = 0;
    virtual HRESULT EndCacheTrans() = 0;
    virtual HRESULT SetTypingState(int state) = 0;
    virtual HRESULT RemoveMergedCommands(uint32_t id) = 0;
};
Z_IID(IKTextTransactionTool, "DE3A0F9C-6585-4184-AAC7-CB7A1AEED9DB")

/// What the tool is doing, as its notify hears it.
enum ZavTransactionType : int32_t {
    TransactionOpened = 0, ///< an outermost one
    TransactionCommitting = 1, ///< the step is still open: derived changes belong to it
    TransactionRollingBack = 2, ///< replay begins, also of an inner level
    TransactionUndoing = 3,
    TransactionRedoing = 4,
    TransactionCommitted = 5,
    TransactionReplayed = 6, ///< data and commands of a replay are done
    TransactionUnchanged = 7, ///< instead of committed: nothing had changed
};

/// Given to the tool when it is made; not counted by it.
struct IKTransactionNotify : IUnknown {
    virtual HRESULT OnTransaction(IKTransactionTool *tool, int kind) = 0;
    /// The depth, after each change of it.
    virtual HRESULT OnTransactionValue(ZVALUE reserved, int value) = 0;
};
Z_NAMED_IID(IKTransactionNotify)

struct ITransactionEventHost;

/// Told about whole transactions of a document.
struct ITransactionEvent : IUnknown {
    virtual HRESULT OnStartTransEvent(ITransactionEventHost *host) = 0;
    virtual HRESULT OnCommitTransEvent(ITransactionEventHost *host, const WCHAR *name, ZavCommitTransMode mode) = 0;
    virtual HRESULT OnRollbackEvent(ITransactionEventHost *host) = 0;
    /// steps: positive undone, negative redone
    virtual HRESULT OnUndoRedoEvent(ITransactionEventHost *host, int steps) = 0;
    virtual HRESULT OnTransactionIdle() = 0;
};
Z_NAMED_IID(ITransactionEvent)

struct ITransactionEventHost : IUnknown {
    /// hold: whether the host keeps a reference on the sink
    virtual HRESULT Advise(ITransactionEvent *sink, int hold) = 0;
    virtual HRESULT Unadvise(ITransactionEvent *sink) = 0;
    virtual HRESULT IsAdvised(ITransactionEvent *sink, int *out) = 0;
};
Z_IID(ITransactionEventHost, "4DE44BDB-2F67-4F38-9044-63C65886C2E5")

/// The history of one data layer. merge and notify may be null.
HRESULT _zav_CreateTransactionToolEx(IKTransactionTool **out, IKDataLayer *layer, IKTransCommandMerge *merge,
    IKTransactionNotify *notify);
