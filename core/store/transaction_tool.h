#pragma once
#include "core/base/ptr.h"
#include "core/store/data_layer.h"
#include "core/store/trans_command.h"
#include "core/store/transaction.h"

#include <QString>
#include <deque>
#include <memory>
#include <typeinfo>
#include <vector>

class KAtomImage;
class KDataLayer;
namespace zav {
class KDTDAtom;
}

/// A change that is none of the store's own data: an edit of the model tree, a swap of a model's record.
class KChangeRecord {
public:
    virtual ~KChangeRecord() = default;
    virtual void undo() = 0;
    virtual void redo() = 0;
    /// Its level is joined to the level or step `outer`. False when that one holds an older record of the same thing,
    /// which makes this one superfluous.
    virtual bool joinLevel(uint32_t outer) { return true; }
    /// What was there before equals what is there now.
    virtual bool changesNothing() const { return false; }
};

/// All that happened in one transaction level, and how to take it back and do it again.
class KChangeSet {
public:
    KChangeSet() = default;
    KChangeSet(KChangeSet &&) = default;
    KChangeSet &operator=(KChangeSet &&) = default;
    ~KChangeSet();

    void undo();
    void redo();
    /// Appends what the later set holds, without images of atoms and models that this one has older images of.
    void join(KChangeSet &&later);

    /// What layers note about themselves is no change, nor are values that were set again.
    bool isEmpty() const;
    bool isUntouched() const { return atoms.empty() && records.empty() && commands.empty() && earlier.empty(); }

    uint32_t serial = 0;
    QString origin; ///< see KTransactionTool::setOrigin
    /// What happened to whole older steps before anything else did.
    struct Replay {
        std::shared_ptr<KChangeSet> step;
        bool isUndone;
    };
    std::vector<Replay> earlier;
    struct AtomRecord {
        zbase::tv_stdptr<IUnknown> holder; ///< keeps the atom alive
        zav::KDTDAtom *atom;
        std::unique_ptr<KAtomImage> image;
        uint32_t previous; ///< serial of the level that held the newest image before
    };
    std::vector<AtomRecord> atoms;
    std::vector<std::unique_ptr<KChangeRecord>> records;
    std::vector<zbase::tv_stdptr<IKTransCommand>> commands;
};

/// The undo history of one data layer: open levels on a stack, closed steps in two lists.
class KTransactionTool : public IKTextTransactionTool {
    Z_MAP_BEGIN(KTransactionTool)
    Z_ITEM(IKTransactionTool)
    Z_ITEM(IKTextTransactionTool)
    Z_MAP_END
public:
    KTransactionTool(KDataLayer *layer, IKTransCommandMerge *merge, IKTransactionNotify *notify);
    virtual ~KTransactionTool();

    /// A transaction is open, no replay runs and recording is not locked.
    bool isRecording() const { return !m_levels.empty() && !m_replaying && !m_locks; }
    /// A rollback, an undo or a redo runs.
    bool isReplaying() const override { return m_replaying; }
    /// Serial of the innermost open level, of the outermost one; 0 without any.
    uint32_t level() const { return m_levels.empty() ? 0 : m_levels.back().serial; }
    uint32_t outermostLevel() const { return m_levels.empty() ? 0 : m_levels.front().serial; }
    /// Of the newest step that can be undone; without any that of the last one forgotten, 0 at first. Equal numbers mean
    /// an equal document, unless a later change was merged into that step.
    uint32_t newestSerial() const { return m_undo.empty() ? m_forgotten : m_undo.back().changes->serial; }

    /// Of all steps and levels so far.
    uint32_t lastSerial() const { return m_lastSerial; }

    /// With VYN_CHECK_UNDO=1 in the environment, kinds of objects that are changed outside of any step while there are
    /// steps to undo are told, once each: undo may overwrite such a change later.
    static const bool s_checks;
    void checkRecorded(const std::type_info &changed) const;

    /// All changes of the open level lead away from a state of the document that has this name. Its first word says what changes.
    void setOrigin(const QString &state);
    /// Brings that state back exactly, as the first change of an open step. False when it isn't known, or anything but changes of its
    /// kind happened since. The first word alone means the newest state that has it.
    bool returnTo(const QString &state);

    void record(std::unique_ptr<KChangeRecord> change);
    void recordAtom(zav::KDTDAtom *atom);

    /// While locked nothing is recorded, atoms included. Nests.
    void lockRecording();
    void unlockRecording();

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
    int GetUndoCount() override { return static_cast<int>(m_undo.size()); }
    int GetRedoCount() override { return static_cast<int>(m_redo.size()); }
    HRESULT SetUndoLimit(int steps) override;
    int GetTransDepth() override { return static_cast<int>(m_levels.size()); }
    HRESULT StartCacheTrans(uint32_t id, const WCHAR *name, ITransCacheObject *object) override;
    HRESULT EndCacheTrans() override;
    HRESULT SetTypingState(int state) override;
    HRESULT RemoveMergedCommands(uint32_t id) override;

private:
    struct Step {
        QString name;
        std::shared_ptr<KChangeSet> changes;
    };
    using Steps = std::deque<Step>; ///< newest last: the next one to undo or redo

    void notify(int kind);
    void notifyDepth();
    void updateLayer();
    void mergeCommands(KChangeSet &changes);
    void trim();
    HRESULT replay(int count, int kind, Steps &from, Steps &to);
    static HRESULT listNames(const Steps &steps, BSTR **list, int limit, int *count);

    zbase::tv_stdptr<IKDataLayer> m_layerHolder;
    KDataLayer *m_layer;
    zbase::tv_stdptr<IKTransCommandMerge> m_merge;
    IKTransactionNotify *m_notify;
    std::vector<KChangeSet> m_levels;
    Steps m_undo, m_redo;
    uint32_t m_lastSerial = 0;
    uint32_t m_forgotten = 0; ///< serial of the newest step that nobody can undo any more
    int m_limit = 30;
    int m_locks = 0;
    int m_ignoredLevels = 0; ///< opened by listeners during a replay
    bool m_replaying = false;
};
