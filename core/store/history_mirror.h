/*
 * Models an undo history with whole copies of a document. start() saves the current state on a
 * stack of open levels, commit() of the outermost level turns its copy into an undo step, and
 * rollback() puts the newest copy back. drive() picks a random action and repeats here what the
 * tool accepted, so both histories can be compared afterwards.
 */
#pragma once
// For tests: what an undo history must bring back, kept as plain copies of a reference document.
#include "core/store/trans_command.h"
#include "core/store/transaction.h"

#include <vector>

/// Makes every level count as a change, as the mirror has a step for each.
struct InertCommand final : zbase::KNonAddRefReleaseUnknown<IKTransCommand> {
    HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
    HRESULT Redo() override { return S_OK; }
    HRESULT Undo() override { return S_OK; }
    HRESULT GetType(int *out) override { return *out = 0, S_OK; }
};

template <class Document>
struct HistoryMirror {
    Document now;
    int limit = 30;

    void start() { m_open.push_back(now); }
    void commit(ZavCommitTransMode mode)
    {
        Document before = std::move(m_open.back());
        m_open.pop_back();
        // An inner level leaves no step: the copy of the outer level is older and covers its
        // changes too.
        if (!m_open.empty())
            return;
        m_redo.clear();
        // A reset leaves nothing to undo, not even this change. A merge adds no copy when a step
        // exists, because the older copy of that step then stands for both changes.
        if (mode == CommitReset)
            m_undo.clear();
        else if (mode == CommitStep || m_undo.empty())
            m_undo.push_back(std::move(before));
        // A commit adds at most one step, so one removal is enough: with a limit of 30, step 31
        // pushes out the oldest.
        if (undoCount() > limit)
            m_undo.erase(m_undo.begin());
    }
    void rollback()
    {
        now = std::move(m_open.back());
        m_open.pop_back();
    }
    void undo() { step(m_undo, m_redo); }
    void redo() { step(m_redo, m_undo); }

    int depth() const { return static_cast<int>(m_open.size()); }
    int undoCount() const { return static_cast<int>(m_undo.size()); }
    int redoCount() const { return static_cast<int>(m_redo.size()); }

    /// Does the same in the history under test and here.
    template <class Random>
    void drive(Random &&random, IKTransactionTool *tool)
    {
        static InertCommand inert; // the history may outlive this mirror
        switch (random(8)) {
        case 0:
        case 1:
        case 2:
            if (depth() < 4) {
                tool->StartTrans(1);
                tool->appendCommand(&inert, 0);
                start();
            }
            break;
        case 3:
        case 4: {
            // 0 picks a reset, 1 to 4 a merge, and higher values a plain step.
            const int dice = random(20);
            const auto mode = dice == 0 ? CommitReset : dice < 5 ? CommitMerge : CommitStep;
            // The depth is asked first, so the tool gets no commit without an open level.
            if (depth() && tool->CommitTrans(u"step", mode, 0) == S_OK)
                commit(mode);
            break;
        }
        case 5:
            if (depth() && tool->Rollback() == S_OK)
                rollback();
            break;
        case 6:
            if (tool->Undo(0, 1) == S_OK)
                undo();
            break;
        case 7:
            if (tool->Redo(0, 1) == S_OK)
                redo();
            break;
        }
    }

private:
    // Needs a step in the list it takes from. With C as the current state and [A, B] to undo, an
    // undo puts C on the redo list, makes B current and leaves [A].
    void step(std::vector<Document> &from, std::vector<Document> &to)
    {
        to.push_back(std::move(now));
        now = std::move(from.back());
        from.pop_back();
    }

    std::vector<Document> m_open, m_undo, m_redo;
};
