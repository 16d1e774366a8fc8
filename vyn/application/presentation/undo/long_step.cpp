#include "vyn/application/presentation/undo/long_step.h"

#include "core/store/transaction_tool.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"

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
    if (!presentation->application()->macroStep().number && m_undo.GetTransDepth() == 1)
        m_whole.emplace(presentation->application(), name.text());
    m_time.start();
}

LongStep::~LongStep()
{
    nameOrigin();
    if (!m_hasParts)
        return; // the caller's step has it all
    if (done) {
        m_undo.CommitTrans(m_name.characters(), CommitStep, 0);
    } else {
        m_undo.Rollback();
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
