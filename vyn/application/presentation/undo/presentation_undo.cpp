/*
 * Wraps the store's transaction tool and adds runs, macros, protection and news to it. Steps enter
 * through StartTrans() and CommitTrans(), and the store reports back through Notify, whose
 * onTransaction() keeps the state and tells the listeners. A whole rollback is announced later, by
 * rollBack(), once the store has returned. A run of small edits is a transaction left open, so
 * methods that need a settled history call finishRun() first. init() has to come before any step;
 * without a tool most methods answer E_FAIL or 0.
 */
#include "vyn/application/presentation/undo/presentation_undo.h"
#include "vyn/application/presentation/undo/dropped_steps.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/gallery/preview.h"
#include "core/base/memory.h"
#include "core/base/strings.h"
#include "core/layer/layer.h"
#include "core/runtime/log.h"
#include "core/store/transaction_tool.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/undo/command_merge.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"

#include <QPointer>
#include <QScopedValueRollback>

#include <optional>

KPresentationUndo::KPresentationUndo(KVPresentation *presentation)
    : KObjectPart(static_cast<IKCoreObject *>(presentation))
    , m_presentation(presentation)
{
}

HRESULT KPresentationUndo::init(IKDataLayer *layer)
{
    m_merge.attach(zbase::KComObject<KVCmdMergeTool>::create());
    // The store receives the merge tool and m_notify here, so both have to exist by now. m_typing
    // is another interface of the same tool, which is why close() has to let go of both.
    const HRESULT hr = _zav_CreateTransactionToolEx(m_tool.put(), layer, m_merge.get(), &m_notify);
    m_typing = m_tool.query<IKTextTransactionTool>();
    return hr;
}

void KPresentationUndo::close()
{
    reset();
    m_typing.reset();
    m_tool.reset();
    m_merge.reset();
}

void KPresentationUndo::reset()
{
    // Each pass closes one level, nested ones included. It calls rollBack() rather than
    // Rollback(), since the flags of a run are simply cleared below.
    while (m_tool && m_tool->GetTransDepth())
        rollBack();
    m_runOpen = m_inRun = false;
    if (m_tool)
        m_tool->ResetUndo();
}

// ---- What the store tells ----

HRESULT KPresentationUndo::Notify::OnTransaction(IKTransactionTool *tool, int kind)
{
    VynDocumentLayer *layer = undo->m_presentation->coreDocument();
    undo->m_deriving = kind == TransactionCommitting;
    if (layer && (kind == TransactionRollingBack || kind == TransactionReplayed))
        layer->setRollBackState(kind == TransactionRollingBack);
    std::optional<KeptFollowers> followers;
    if (kind == TransactionReplayed)
        followers.emplace(); // each placeholder of a master tells its own that it changed
    // The document hears of an unchanged step as a committed one, while onTransaction() below gets
    // the real kind. Deriving ends before that, so listeners there see isDeriving() as false.
    passTransaction(layer, tool, kind == TransactionUnchanged ? TransactionCommitted : kind);
    followers.reset();
    undo->m_deriving = false;
    undo->onTransaction(kind);
    // Macros and other programs change documents, too, while nobody touches a key that would refresh the buttons.
    KAppIdleService *idle = kind == TransactionCommitted || kind == TransactionReplayed ? KApplication::idleService() : nullptr;
    if (idle)
        idle->markDirty();
    return S_OK;
}

HRESULT KPresentationUndo::Notify::OnTransactionValue(ZVALUE, int value)
{
    if (VynDocumentLayer *layer = undo->m_presentation->coreDocument())
        layer->setTransactionValue(value);
    return S_OK;
}

void KPresentationUndo::onTransaction(int kind)
{
    // The event batch begun at TransactionOpened is ended by a commit, by an unchanged step, or by
    // rollBack() after a whole rollback.
    KTransactionListeners &listeners = m_presentation->transactionListeners();
    switch (kind) {
    case TransactionOpened:
        m_presentation->saving().beforeChange();
        m_presentation->autoSave().beforeChange();
        m_abort = false;
        m_presentation->events().BeginEventBatch();
        listeners.tell([&](ITransactionEvent *sink) { sink->OnStartTransEvent(&listeners); });
        break;
    case TransactionCommitted:
        m_presentation->checkPageSize();
        onCommitted();
        m_presentation->events().EndEventBatch(0, 0);
        break;
    case TransactionUnchanged:
        listeners.tell([&](ITransactionEvent *sink) { sink->OnCommitTransEvent(&listeners, u"", CommitNothing); });
        m_presentation->events().EndEventBatch(0, 0);
        break;
    case TransactionRollingBack:
        // The depth still counts the level being rolled back, so 1 means the outermost one.
        // TransactionReplayed turns this into m_isRolledBack, which rollBack() reads; an inner
        // rollback isn't announced to listeners.
        m_replay = GetTransDepth() == 1 ? WholeRollback : InnerRollback;
        break;
    case TransactionUndoing:
    case TransactionRedoing:
        m_presentation->saving().beforeChange();
        m_presentation->autoSave().beforeChange();
        m_replay = UndoOrRedo;
        break;
    case TransactionReplayed:
        m_isRolledBack = std::exchange(m_replay, NoReplay) == WholeRollback;
        break;
    }
}

HRESULT KPresentationUndo::rollBack()
{
    // During this call the store reports TransactionRollingBack and TransactionReplayed, which set
    // m_isRolledBack.
    const HRESULT hr = m_tool->Rollback();
    // Only now can listeners make steps of their own.
    if (!std::exchange(m_isRolledBack, false))
        return hr;
    KxLogger::writeOperation(m_presentation, QStringLiteral("Rollback"));
    KTransactionListeners &listeners = m_presentation->transactionListeners();
    listeners.tell([&](ITransactionEvent *sink) { sink->OnRollbackEvent(&listeners); });
    m_presentation->events().EndEventBatch(PresentationEvent::Everything, 0);
    return hr;
}

void KPresentationUndo::onCommitted()
{
    // Name and mode are taken out before listeners are told. A step that others commit directly at
    // the store finds the defaults here, no name and CommitStep.
    const QString name = toQString(std::exchange(m_name, nullptr));
    const ZavCommitTransMode mode = std::exchange(m_mode, CommitStep);
    KxLogger::writeOperation(m_presentation, name);
    if (mode == CommitReset)
        m_presentation->documentEdited(true);
    else
        m_presentation->historyMoved(false);
    KTransactionListeners &listeners = m_presentation->transactionListeners();
    listeners.tell([&](ITransactionEvent *sink) { sink->OnCommitTransEvent(&listeners, wstr(name), mode); });
}

void KPresentationUndo::whenIdle(QObject *context, const std::function<void()> &change)
{
    // Turns null when the context is destroyed, and the change is then skipped. A null context has
    // the same effect. An open run counts as an open step and delays the change.
    const QPointer<QObject> asker(context);
    KIOScheduler::whenCalm(&m_presentation->notices(), [this] { return GetTransDepth() > 0; }, [asker, change] {
        if (asker)
            change();
    });
}

uint32_t KPresentationUndo::newestSerial() const
{
    // The cast relies on init() having made the tool, as a KTransactionTool.
    return m_tool ? static_cast<KTransactionTool *>(m_tool.get())->newestSerial() : 0;
}

// ---- Steps ----

/// Whose listeners are hearing of Undo or Redo. Steps of theirs would clear what is left to redo.
static KPresentationUndo *s_telling = nullptr;
static int s_droppedSteps = 0;

int droppedSteps()
{
    return s_telling ? s_droppedSteps : -1;
}

HRESULT KPresentationUndo::StartTrans(int flag)
{
    if (!m_tool)
        return E_FAIL;
    KTransPreview::endCurrent();
    // A new step ends a pending run, unless an edit of that run is being made; then the step nests
    // inside it.
    if (flag && !m_inRun)
        finishRun(true);
    return m_tool->StartTrans(1);
}

HRESULT KPresentationUndo::appendCommand(IKTransCommand *command, ZVALUE reserved)
{
    return m_tool ? m_tool->appendCommand(command, reserved) : E_FAIL;
}

HRESULT KPresentationUndo::CommitTrans(const WCHAR *name, ZavCommitTransMode mode, int abort)
{
    if (!m_tool)
        return E_FAIL;
    // A failure at an inner level is remembered until the outermost commit, which then rolls back
    // the whole step. TransactionOpened clears it.
    m_abort = m_abort || abort;
    if (GetTransDepth() != 1)
        return m_tool->CommitTrans(name, mode, abort);
    const KPresentation *document = m_presentation->coreDocument();
    // CommitReset passes even when the document can't be edited or listeners are hearing of an
    // undo.
    const bool forbidden = mode != CommitReset && ((document && !document->canEdit()) || s_telling == this);
    // Adds 1 for an outermost commit that arrives while listeners of this object are being told,
    // otherwise 0.
    s_droppedSteps += s_telling == this;
    if (m_abort || forbidden)
        return Rollback();
    // What is typed after a save must be a step of its own, or undoing couldn't lead back to what was saved.
    if (mode == CommitMerge && isAtSavedMark())
        mode = CommitStep;
    const auto macro = m_presentation->application()->macroStep();
    const uint32_t before = newestSerial();
    if (macro.number && mode != CommitReset) {
        // The first commit of macro 7 makes a step, say with serial 12. The next one merges if 12
        // is still the newest serial. A step by someone else in between, or a save at 12, starts a
        // new entry.
        const bool goesOn = m_macro == macro.number && m_macroSerial == before && !isAtSavedMark();
        mode = goesOn ? CommitMerge : CommitStep;
        name = wstr(macro.name);
    }
    // Lent to onCommitted(), which runs inside the store's CommitTrans(). The pointer is cleared
    // afterwards because the text belongs to the caller or to the local macro.
    m_name = name;
    m_mode = mode;
    const HRESULT hr = m_tool->CommitTrans(name, mode, abort);
    m_name = nullptr;
    m_mode = CommitStep;
    if (newestSerial() != before) {
        m_macro = macro.number;
        m_macroSerial = newestSerial();
    }
    return hr;
}

HRESULT KPresentationUndo::ResetUndo()
{
    finishRun(true);
    return m_tool ? m_tool->ResetUndo() : E_FAIL;
}

HRESULT KPresentationUndo::Rollback()
{
    if (!m_tool)
        return E_FAIL;
    // At depth 1 the open level is the run itself, so it is dropped as a whole. Deeper down just
    // the inner level goes back and the run stays open.
    if (m_runOpen && GetTransDepth() == 1) {
        m_inRun = false;
        return finishRun(false);
    }
    return rollBack();
}

/// Negative counts redo.
HRESULT KPresentationUndo::replay(int count)
{
    if (!m_tool)
        return E_FAIL;
    KTransPreview::endCurrent();
    // Commits a pending run so that it becomes the newest step, the first that Undo takes back. A
    // step that is still open after that makes the call fail.
    finishRun(true);
    if (GetTransDepth())
        return E_UNEXPECTED;
    if (!m_presentation->coreDocument()->canEdit())
        return E_ACCESSDENIED;
    const int available = count < 0 ? m_tool->GetRedoCount() : m_tool->GetUndoCount();
    // Redo(0, 3) arrives as -3; with two steps to redo, steps is 2 and listeners are told -2.
    const int steps = qMin(qAbs(count), available);
    if (steps < 1)
        return S_FALSE;
    const HRESULT hr = count < 0 ? m_tool->Redo(0, steps) : m_tool->Undo(0, steps);
    if (FAILED(hr))
        return hr;
    m_presentation->saving().formerLinks.follow(m_presentation);
    KxLogger::writeOperation(
        m_presentation, (count < 0 ? QStringLiteral("Redo %1 times") : QStringLiteral("Undo %1 times")).arg(steps));
    m_presentation->historyMoved(isAtSavedMark());
    if (count > 0)
        m_presentation->notices().remove(KPresentationNotices::LargePictures); // they may be gone
    KTransactionListeners &listeners = m_presentation->transactionListeners();
    // Until the end of this method, CommitTrans() rolls back ordinary steps that listeners make.
    // The former value returns afterwards, which keeps nested calls right.
    const QScopedValueRollback telling(s_telling, this);
    const int told = count < 0 ? -steps : steps;
    listeners.tell([&](ITransactionEvent *sink) { sink->OnUndoRedoEvent(&listeners, told); });
    m_presentation->events().FireEvent(PresentationEvent::Everything, 0);
    return hr;
}

HRESULT KPresentationUndo::Undo(int, int count)
{
    return replay(count);
}

HRESULT KPresentationUndo::Redo(int, int count)
{
    return replay(-count);
}

HRESULT KPresentationUndo::ClearRedo()
{
    if (!m_tool)
        return E_FAIL;
    finishRun(true);
    const HRESULT hr = GetTransDepth() ? E_UNEXPECTED : m_tool->ClearRedo();
    if (SUCCEEDED(hr))
        KxLogger::writeOperation(m_presentation, QStringLiteral("Clear redo list"));
    return hr;
}

HRESULT KPresentationUndo::GetUndoList(BSTR **list, int limit, int *count)
{
    if (!m_tool)
        return E_FAIL;
    // The store doesn't list a pending run yet. With a limit of 3 it is asked for 2 names, and the
    // run goes in front of them.
    if (!hasPendingRun() || limit < 1)
        return m_tool->GetUndoList(list, limit, count);
    const HRESULT hr = m_tool->GetUndoList(list, limit - 1, count);
    if (FAILED(hr))
        return hr;
    // If this fails, the old block stays valid, and the caller gets the list without the run.
    auto *longer = static_cast<BSTR *>(CoTaskMemRealloc(*list, sizeof(BSTR) * size_t(*count + 1)));
    if (!longer)
        return S_OK;
    // The ranges overlap, so copying starts from the back. Slot 0 is then overwritten without
    // being freed, as its string now belongs to slot 1.
    std::copy_backward(longer, longer + *count, longer + *count + 1);
    longer[0] = bstrFrom(m_runName);
    *list = longer;
    ++*count;
    return S_OK;
}

HRESULT KPresentationUndo::GetRedoList(BSTR **list, int limit, int *count)
{
    // Asks for no names while a run is pending, in line with GetRedoCount(), which answers 0 then.
    return m_tool ? m_tool->GetRedoList(list, hasPendingRun() ? 0 : limit, count) : E_FAIL;
}

int KPresentationUndo::GetUndoCount()
{
    return m_tool ? m_tool->GetUndoCount() + hasPendingRun() : 0;
}

int KPresentationUndo::GetRedoCount()
{
    return m_tool && !hasPendingRun() ? m_tool->GetRedoCount() : 0;
}

HRESULT KPresentationUndo::SetUndoLimit(int steps)
{
    return m_tool ? m_tool->SetUndoLimit(steps) : E_FAIL;
}

// ---- Runs of small edits ----

HRESULT KPresentationUndo::StartCacheTrans(uint32_t id, const WCHAR *name, ITransCacheObject *object)
{
    // The run goes on for an edit with the same id, and also for a call from within a current
    // edit, whatever its id.
    if (m_runOpen && (m_inRun || id == m_runId)) {
        m_inRun = true;
        return S_OK;
    }
    HRESULT hr = finishRun(true);
    // PlainCacheId opens no transaction; it just marks an edit, so that steps started meanwhile
    // don't try to finish a run.
    if (id != PlainCacheId) {
        if (object)
            object->OnCacheStart();
        hr = StartTrans(1);
        m_runOpen = SUCCEEDED(hr);
        m_runId = id;
        m_runName = toQString(name);
        // No reference is taken, so the object has to live until finishRun() lets go of it.
        m_runObject = object;
    }
    m_inRun = true;
    return hr;
}

HRESULT KPresentationUndo::EndCacheTrans()
{
    // The transaction stays open, which lets the next edit with this id join it.
    m_inRun = false;
    return S_OK;
}

HRESULT KPresentationUndo::finishRun(bool commit)
{
    // Cleared first, because CommitTrans() may be refused and call Rollback(), which would
    // otherwise come back here.
    if (!std::exchange(m_runOpen, false))
        return S_OK;
    ITransCacheObject *object = std::exchange(m_runObject, nullptr);
    if (!commit) {
        KxLogger::writeOperation(m_presentation, QStringLiteral("Rollback in cache mode"));
        return rollBack();
    }
    // The transaction is still open, so what the object changes now belongs to the run.
    if (object)
        object->OnCacheCommit();
    return CommitTrans(wstr(std::exchange(m_runName, QString())), CommitStep, 0);
}

HRESULT KPresentationUndo::SetTypingState(int state)
{
    return m_typing ? m_typing->SetTypingState(state) : E_FAIL;
}

HRESULT KPresentationUndo::RemoveMergedCommands(uint32_t id)
{
    return m_merge ? m_merge->RemoveMerged(id) : E_FAIL;
}
