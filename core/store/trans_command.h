#pragma once
#include "core/base/com_object.h"
#include "core/base/unknown.h"

/// An undoable change of things that are neither atoms nor models. Appending a command does not run it.
struct IKTransCommand : IUnknown {
    virtual HRESULT Redo() = 0;
    virtual HRESULT Undo() = 0;
    virtual HRESULT GetType(int *out) = 0;
};
Z_IID(IKTransCommand, "A1B1A88E-7E6D-4F71-92A5-F850B9BAFECF")

/// Kinds of commands that the merge tool treats apart; see also KeepRepeats.
enum TransCommandKind {
    MergeableCommand = 0x10001, ///< offers IKMergeableCommand
    ControlSizeCommand = 0x70003,
    LayerTransactionCommand = 0x2FFFF, ///< never merged
    KeepRepeats = 0x70000, ///< with all of these bits, repeats stay separate; other kinds drop theirs
};

/// A command that can swallow the next one of its kind.
struct IKMergeableCommand : IUnknown {
    virtual int CanTake(IKTransCommand *next) = 0;
    virtual HRESULT Take(IKTransCommand *next) = 0;
    virtual uint32_t GetId() = 0;
};
Z_IID(IKMergeableCommand, "710D0FD4-9379-4E87-9B8D-6E90A2EAE6BA")

/// Decides which commands of a step stay. The tool gives it the commands one by one and takes the list back.
struct IKTransCommandMerge : IUnknown {
    virtual HRESULT Reserved(ZVALUE a, ZVALUE b) = 0;
    virtual HRESULT AddCommand(IKTransCommand *command) = 0;
    /// The list stays owned by the merge tool, with a reference on each command. *first is untouched when it is empty.
    virtual HRESULT TakeCommands(IKTransCommand ***first, int *count) = 0;
    /// Empties the list. Without release its references pass to the caller of TakeCommands.
    virtual HRESULT Clear(int release) = 0;
    virtual HRESULT RemoveMerged(uint32_t id) = 0;
};
Z_IID(IKTransCommandMerge, "5BE299E7-EC5B-43F6-BCF6-911321B46155")

/// An undoable change without interfaces. Its maker deletes it unless an undo stack owns it.
class AbstractCommand {
public:
    virtual ~AbstractCommand() = default;
    virtual void redo() = 0;
    virtual void undo() = 0;
    /// The step that holds it is closed.
    virtual void commit() { }
    /// True once an undo stack owns it.
    virtual bool isManaged() const { return m_managed; }

private:
    friend class KCommandAdapter;
    bool m_managed = false;
};

/// Puts an AbstractCommand into a step and owns it from then on:
///     auto step = zbase::adoptPtr(zbase::KComObject<KCommandAdapter>::create(command, kind));
///     tool->appendCommand(step.get(), 0);
class KCommandAdapter : public IKTransCommand {
    Z_MAP_BEGIN(KCommandAdapter)
    Z_ITEM(IKTransCommand)
    Z_MAP_END
public:
    KCommandAdapter(AbstractCommand *command, int kind);
    virtual ~KCommandAdapter();

    HRESULT Redo() override;
    HRESULT Undo() override;
    HRESULT GetType(int *out) override;

private:
    AbstractCommand *m_command;
    int m_kind;
};
