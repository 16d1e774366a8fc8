/*
 * Splits long work into several committed parts, so that the window can paint while no step is
 * open. LongStep does so when the running work asks for a rest, LongCommand when a change reaches
 * a break, and both then commit, let the LongTurn breathe and start a new step. A MacroStep held
 * meanwhile makes the parts merge into one entry of the history. That is why a single Undo() takes
 * all of them back after a stop or a rollback.
 */
#include "vyn/application/presentation/undo/long_step.h"

#include "core/base/strings.h"
#include "core/store/transaction_tool.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"

#include <algorithm>
#include <utility>

LongStep::LongStep(KVPresentation *presentation, const NamedText &name)
    : m_undo(presentation->undo())
    , m_history(presentation->coreDocument()->getDataLayer()->transactionTool())
    , m_name(name)
    , m_before(m_undo.newestSerial())
    , m_turn(name.text(), [this] { m_isStopped = true; })
    , m_budget(std::numeric_limits<int64_t>::max())
    , m_work(&m_budget)
    , m_rests([this] { return rest(); })
{
    // Inside a running macro or a nested step m_whole stays empty, and rest() then goes on without
    // a break.
    if (!presentation->application()->macroStep().number && m_undo.GetTransDepth() == 1)
        m_whole.emplace(presentation->application(), name.text());
    m_time.start();
}

// Once parts exist, the step that the caller opened is long committed. The destructor therefore
// settles the current one itself and opens another at the end, for the caller to close. m_whole is
// still alive here, so the last commit can join the earlier parts.
LongStep::~LongStep()
{
    nameOrigin();
    if (!m_hasParts)
        return; // the caller's step has it all
    if (done) {
        m_undo.CommitTrans(m_name.characters(), CommitStep, 0);
    } else {
        m_undo.Rollback();
        // An unchanged serial means that no part left a step, and Undo() would take back something
        // older.
        if (m_undo.newestSerial() != m_before)
            m_undo.Undo(0, 1);
        m_undo.ClearRedo();
    }
    m_undo.StartTrans(1);
}

void LongStep::nameOrigin()
{
    if (KTransactionTool *history = origin.isEmpty() ? nullptr : m_history)
        history->setOrigin(origin);
}

bool LongStep::rest()
{
    constexpr int Unnoticed = 150; // milliseconds
    if (!m_whole || m_time.elapsed() < Unnoticed || m_undo.GetTransDepth() != 1)
        return true;
    m_hasParts = true;
    nameOrigin();
    m_undo.CommitTrans(m_name.characters(), CommitStep, 0);
    m_turn.breathe();
    m_undo.StartTrans(1);
    m_time.restart();
    return !m_isStopped;
}

LongCommand::LongCommand(KVPresentation *presentation)
    : m_presentation(presentation)
    , m_breaks([this] { return breathe(); })
{
    m_presentation->transactionListeners().Advise(this, 0);
}

LongCommand::~LongCommand()
{
    m_presentation->transactionListeners().Unadvise(this);
}

/// A dialog may make many steps while its command runs.
HRESULT LongCommand::OnStartTransEvent(ITransactionEventHost *)
{
    constexpr double Usual = 1500; // whoever is done by then isn't interrupted
    // breathe() itself starts a step after each break, which must not reset the state of the whole
    // command.
    if (m_isBreak)
        return S_OK;
    m_whole.reset();
    m_isStopped = false;
    m_due = Usual;
    m_time.start();
    return S_OK;
}

HRESULT LongCommand::OnCommitTransEvent(ITransactionEventHost *, const WCHAR *, ZavCommitTransMode mode)
{
    // Within a break, one part that changed something is enough to keep this set. The final commit
    // clears it, because nothing is left to take back.
    m_hasParts = m_isBreak && (m_hasParts || mode != CommitNothing);
    if (!m_isBreak)
        m_turn.reset();
    return S_OK;
}

HRESULT LongCommand::OnRollbackEvent(ITransactionEventHost *)
{
    if (std::exchange(m_hasParts, false)) {
        m_presentation->undo().Undo(0, 1);
        m_presentation->undo().ClearRedo();
    }
    if (m_isBreak)
        m_isStopped = true; // the presentation refuses what was done so far
    else
        m_turn.reset();
    return S_OK;
}

bool LongCommand::breathe()
{
    constexpr double Short = 300, Long = 1000; // milliseconds from break to break
    KPresentationUndo &undo = m_presentation->undo();
    const QString name = nameOfOpenStep();
    const double worked = double(m_time.elapsed());
    const bool isOurs = m_whole || !m_presentation->application()->macroStep().number;
    if (m_isStopped || !m_time.isValid() || worked < m_due || !isOurs || name.isEmpty() || undo.GetTransDepth() != 1 || undo.isDeriving() || !mayRunEvents())
        return !m_isStopped;
    if (!m_whole)
        m_whole.emplace(m_presentation->application(), name);
    if (!m_turn)
        m_turn.emplace(name, [this] { m_isStopped = true; });
    m_isBreak = true;
    undo.CommitTrans(wstr(name), CommitStep, 0);
    const double committed = double(m_time.elapsed());
    m_turn->breathe();
    // For 1500 ms worked, 1600 after the commit and 100 of painting, the next break is due after
    // 300 * 1500 / 1600, about 281 ms.
    const double painted = double(m_time.elapsed()) - committed;
    undo.StartTrans(1);
    m_isBreak = false;
    // The end of a part may cost more than the changes themselves, and what is painted in between mustn't.
    m_due = std::max(1.0, std::clamp(3 * painted, Short, Long) * worked / committed);
    m_time.restart();
    return !m_isStopped;
}
