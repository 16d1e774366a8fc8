#pragma once
#include "core/base/budget.h"
#include "core/base/com_object.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"
#include "core/store/transaction.h"
#include "vyn/application/application.h"
#include "vyn/io/filters/long_work.h"

#include <optional>

class KPresentationUndo;
class KTransactionTool;

/// Within the caller's step, for work that people wait for. Wherever it calls Budget::rest(), the window may paint, and after
/// a moment a box with Cancel comes. When people press that, Budget::take() refuses. Without `done` nothing stays.
class LongStep {
public:
    LongStep(KVPresentation *presentation, const NamedText &name);
    ~LongStep();
    LongStep(const LongStep &) = delete;
    bool isStopped() const { return m_isStopped; }

    bool done = false;
    QString origin; ///< see KTransactionTool::setOrigin

private:
    bool rest();
    void nameOrigin();

    KPresentationUndo &m_undo;
    KTransactionTool *const m_history;
    const NamedText m_name;
    const uint32_t m_before; ///< serial of the newest step
    std::optional<KVApplication::MacroStep> m_whole; ///< joins the parts: no step is open while views paint
    bool m_hasParts = false, m_isStopped = false;
    LongTurn m_turn;
    QElapsedTimer m_time;
    Budget m_budget;
    const Budget::Use m_work;
    const Budget::Rests m_rests;
};

/// Around a command of people, whatever steps it makes: wherever these call goOnChanging(), the window may paint, and after a moment
/// a box with Cancel comes. A step that is rolled back takes along what was done before such a break.
class LongCommand final : zbase::KFakeUnknown<ITransactionEvent> {
public:
    explicit LongCommand(KVPresentation *presentation);
    ~LongCommand();
    LongCommand(const LongCommand &) = delete;

private:
    bool breathe();
    HRESULT OnStartTransEvent(ITransactionEventHost *) override;
    HRESULT OnCommitTransEvent(ITransactionEventHost *, const WCHAR *, ZavCommitTransMode) override;
    HRESULT OnRollbackEvent(ITransactionEventHost *) override;
    HRESULT OnUndoRedoEvent(ITransactionEventHost *, int) override { return S_OK; }
    HRESULT OnTransactionIdle() override { return S_OK; }

    KVPresentation *const m_presentation;
    std::optional<KVApplication::MacroStep> m_whole; ///< joins the parts of the open step
    std::optional<LongTurn> m_turn;
    bool m_hasParts = false, m_isBreak = false, m_isStopped = false;
    QElapsedTimer m_time; ///< since the step began, or the last break
    double m_due = 0; ///< milliseconds
    const ChangeBreaks m_breaks;
};
