#pragma once
#include "core/store/trans_command.h"
#include "core/store/transaction.h"
#include "vyn/application/presentation/object_part.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"

#include <QString>

#include <functional>

class KVPresentation;
class QObject;
struct IKDataLayer;

/// The undo history of a presentation, as commands and scripts use it. Adds to the store's own history: runs of small
/// edits that stay one pending step, changes that a protected document takes back, and news for whoever listens.
class KPresentationUndo final : public KObjectPart<IKTextTransactionTool> {
public:
    explicit KPresentationUndo(KVPresentation *presentation);

    HRESULT init(IKDataLayer *layer);
    /// Drops all steps, and with them everything that they keep alive.
    void reset();
    void close();
    /// A change that comes by itself, such as what a server answers: once no step is open and nobody is in the middle of
    /// something. Never when context or presentation is gone by then.
    void whenIdle(QObject *context, const std::function<void()> &change);
    /// Derived changes are being made at the end of a transaction.
    bool isDeriving() const { return m_deriving; }

    /// Tells states of the document apart: that of the newest step to undo.
    uint32_t newestSerial() const;
    /// The state that was saved last. A change outside of the history removes the mark.
    void setSavedMark(uint32_t serial) { m_savedMark = serial; }
    void removeSavedMark() { m_savedMark = NoMark; }
    bool hasSavedMark() const { return m_savedMark != NoMark; }
    uint32_t savedMark() const { return m_savedMark; }
    bool isAtSavedMark() const { return m_savedMark != NoMark && m_savedMark == newestSerial(); }

    HRESULT StartTrans(int flag) override;
    HRESULT appendCommand(IKTransCommand *command, ZVALUE reserved) override;
    HRESULT CommitTrans(const WCHAR *name, ZavCommitTransMode mode, int abort) override;
    HRESULT ResetUndo() override;
    HRESULT Rollback() override;
    HRESULT Undo(int reserved, int count) override;
    HRESULT ClearRedo() override;
    HRESULT Redo(int reserved, int count) override;
    HRESULT GetUndoList(BSTR **list, int limit, int *count) override;
    HRESULT GetRedoList(BSTR **list, int limit, int *count) override;
    int GetUndoCount() override;
    int GetRedoCount() override;
    HRESULT SetUndoLimit(int steps) override;
    int GetTransDepth() override { return m_tool ? m_tool->GetTransDepth() : 0; }
    bool isReplaying() const override { return m_replay != NoReplay; }
    HRESULT StartCacheTrans(uint32_t id, const WCHAR *name, ITransCacheObject *object) override;
    HRESULT EndCacheTrans() override;
    HRESULT SetTypingState(int state) override;
    HRESULT RemoveMergedCommands(uint32_t id) override;

private:
    /// The store tells here what happens, also to steps that others than this object began.
    struct Notify final : zbase::KFakeUnknown<IKTransactionNotify> {
        explicit Notify(KPresentationUndo *undo)
            : undo(undo)
        {
        }
        HRESULT OnTransaction(IKTransactionTool *tool, int kind) override;
        HRESULT OnTransactionValue(ZVALUE, int value) override;
        KPresentationUndo *const undo;
    };
    enum Replay { NoReplay, InnerRollback, WholeRollback, UndoOrRedo };

    void onTransaction(int kind);
    void onCommitted();
    HRESULT replay(int count);
    bool hasPendingRun() const { return m_runOpen; }
    HRESULT finishRun(bool commit);
    HRESULT rollBack();

    KVPresentation *const m_presentation;
    zbase::tv_stdptr<IKTransCommandMerge> m_merge;
    zbase::tv_stdptr<IKTransactionTool> m_tool;
    zbase::tv_stdptr<IKTextTransactionTool> m_typing; ///< the same
    Notify m_notify { this };

    Replay m_replay = NoReplay;
    bool m_isRolledBack = false; ///< as a whole, and nobody knows yet
    bool m_deriving = false;
    bool m_abort = false; ///< an inner level failed, so the whole step goes back
    const WCHAR *m_name = nullptr; ///< of the step that is being committed
    ZavCommitTransMode m_mode = CommitStep;
    int m_macro = 0; ///< whose step is the newest one, as long as nothing else happened
    uint32_t m_macroSerial = 0;
    static constexpr uint32_t NoMark = ~0u;
    uint32_t m_savedMark = 0;

    // A run of small edits: a transaction that stays open between them.
    bool m_inRun = false; ///< an edit of the run is being made
    bool m_runOpen = false;
    uint32_t m_runId = 0;
    QString m_runName;
    ITransCacheObject *m_runObject = nullptr;
};
