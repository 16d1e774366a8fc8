/*
 * Keeps the undo history of a data layer as lists of change sets. While a transaction is open, the
 * innermost level collects atom images, records and commands. An inner commit joins its level into
 * the one around it, the outermost commit can turn it into a step on m_undo, and Undo and Redo
 * move steps between m_undo and m_redo. m_replaying is set while old content is put back, so
 * nested transactions are merely counted then. Whatever changes the levels, the locks or
 * m_replaying has to call updateLayer afterwards, because the layer holds its own copy of the
 * recording level.
 */
#include "core/store/transaction_tool.h"

#include "core/base/memory.h"
#include "core/base/strings.h"
#include "core/store/data_layer_impl.h"

#include <algorithm>
#include <cxxabi.h>
#include <set>

using zbase::tv_stdptr;

KChangeSet::~KChangeSet()
{
    // Newest first: what a later change made is held by it, and may refer to what was there before.
    while (!commands.empty())
        commands.pop_back();
    while (!records.empty())
        records.pop_back();
    while (!atoms.empty())
        atoms.pop_back();
}

void KChangeSet::undo()
{
    // exchangeImage swaps content and image, so the same call serves undo and redo. Newest first
    // matters when an atom stands in the list twice: the oldest image has to be put back last.
    for (auto atom = atoms.rbegin(); atom != atoms.rend(); ++atom)
        atom->atom->exchangeImage(atom->image.get());
    for (auto record = records.rbegin(); record != records.rend(); ++record)
        (*record)->undo();
    for (auto command = commands.rbegin(); command != commands.rend(); ++command)
        (*command)->Undo();
    // The steps that returnTo took back come before the changes of this set, so undo handles them
    // last and redo first. A step that was undone is redone here.
    for (auto replay = earlier.rbegin(); replay != earlier.rend(); ++replay)
        replay->isUndone ? replay->step->redo() : replay->step->undo();
}

void KChangeSet::redo()
{
    for (const Replay &replay : earlier)
        replay.isUndone ? replay.step->undo() : replay.step->redo();
    for (const AtomRecord &atom : atoms)
        atom.atom->exchangeImage(atom.image.get());
    for (const auto &record : records)
        record->redo();
    for (const auto &command : commands)
        command->Redo();
}

void KChangeSet::join(KChangeSet &&later)
{
    // earlier runs before all else in a set, so it can be taken over only where nothing had
    // happened yet. returnTo sees to that by demanding untouched levels.
    if (isUntouched()) {
        origin = later.origin;
        earlier = std::move(later.earlier);
    } else if (!later.isUntouched() && later.origin != origin) {
        origin.clear();
    }
    for (AtomRecord &atom : later.atoms) {
        // Before a surplus record goes, whose reference may be the atom's last.
        atomHeader(atom.atom)->imaged = serial;
        // Say this level is 5 and the later one 6. An atom already imaged in 5 has previous 5, and
        // its older image is here; any other atom brings its record along.
        if (atom.previous != serial)
            atoms.push_back(std::move(atom));
    }
    for (auto &record : later.records) {
        if (record->joinLevel(serial))
            records.push_back(std::move(record));
    }
    std::move(later.commands.begin(), later.commands.end(), std::back_inserter(commands));
    later.commands.clear();
}

static bool isLayerTransaction(const tv_stdptr<IKTransCommand> &command)
{
    int kind = 0;
    command->GetType(&kind);
    return kind == LayerTransactionCommand;
}

bool KChangeSet::isEmpty() const
{
    // A value set from 5 to 7 and back to 5 counts as no change, as atoms are compared with their
    // images.
    return earlier.empty() && std::all_of(commands.begin(), commands.end(), isLayerTransaction)
        && std::all_of(records.begin(), records.end(), [](const auto &record) { return record->changesNothing(); })
        && std::all_of(atoms.begin(), atoms.end(), [](const AtomRecord &record) { return record.atom->isAsIn(record.image.get()); });
}

static QString typeName(const std::type_info &type)
{
    int status = 0;
    char *name = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
    const QString text = QString::fromLatin1(name ? name : type.name());
    free(name);
    return text;
}

const bool KTransactionTool::s_checks = qEnvironmentVariableIntValue("VYN_CHECK_UNDO") > 0;

void KTransactionTool::checkRecorded(const std::type_info &changed) const
{
    static std::set<std::string> told;
    if (m_levels.empty() && !m_replaying && !m_locks && !m_undo.empty() && told.insert(changed.name()).second)
        qWarning("%s was changed outside of any undo step", qPrintable(typeName(changed)));
}

KTransactionTool::KTransactionTool(KDataLayer *layer, IKTransCommandMerge *merge, IKTransactionNotify *notify)
    : m_layerHolder(layer)
    , m_layer(layer)
    , m_merge(merge)
    , m_notify(notify)
{
    if (m_layer) {
        m_layer->m_tool = this;
        // Atoms keep the serial of the level that imaged them. Counting on from the layer's last
        // number keeps a new tool from reusing one that such a mark still names.
        m_lastSerial = m_layer->m_lastSerial;
    }
}

KTransactionTool::~KTransactionTool()
{
    if (m_layer) {
        // Recording is switched off first, since releasing the levels and steps may run code that
        // writes to atoms. Open levels are dropped without undo, so their changes stay.
        m_layer->m_recordingLevel = 0;
        m_layer->m_tool = nullptr;
    }
    m_layer = nullptr;
    m_levels.clear();
    ResetUndo();
}

void KTransactionTool::notify(int kind)
{
    if (m_notify)
        m_notify->OnTransaction(this, kind);
}

void KTransactionTool::notifyDepth()
{
    if (m_notify)
        m_notify->OnTransactionValue(0, GetTransDepth());
}

void KTransactionTool::updateLayer()
{
    if (m_layer) {
        m_layer->m_recordingLevel = isRecording() ? level() : 0;
        m_layer->m_lastSerial = m_lastSerial;
    }
}

void KTransactionTool::record(std::unique_ptr<KChangeRecord> change)
{
    if (isRecording())
        m_levels.back().records.push_back(std::move(change));
}

// The caller makes sure that a level is open. The old mark is saved with the image, for join to
// compare and for Rollback to put back.
void KTransactionTool::recordAtom(zav::KDTDAtom *atom)
{
    KAtomHeader *header = atomHeader(atom);
    std::unique_ptr<KAtomImage> image(atom->takeImage());
    m_levels.back().atoms.push_back({ atom->atomData(), atom, std::move(image), header->imaged });
    header->imaged = level();
}

void KTransactionTool::lockRecording()
{
    ++m_locks;
    updateLayer();
}

void KTransactionTool::unlockRecording()
{
    --m_locks;
    updateLayer();
}

HRESULT KTransactionTool::StartTrans(int)
{
    if (m_replaying) {
        ++m_ignoredLevels;
        return S_OK;
    }
    m_levels.emplace_back();
    m_levels.back().serial = ++m_lastSerial;
    updateLayer();
    notifyDepth();
    if (m_levels.size() == 1)
        notify(TransactionOpened);
    return S_OK;
}

HRESULT KTransactionTool::appendCommand(IKTransCommand *command, ZVALUE)
{
    if (command && isRecording())
        m_levels.back().commands.emplace_back(command);
    return S_OK;
}

HRESULT KTransactionTool::CommitTrans(const WCHAR *name, ZavCommitTransMode mode, int)
{
    if (m_replaying && m_ignoredLevels) {
        --m_ignoredLevels;
        return S_OK;
    }
    if (m_levels.empty() || m_replaying)
        return E_UNEXPECTED;
    if (m_levels.size() > 1) {
        KChangeSet inner = std::move(m_levels.back());
        m_levels.pop_back();
        updateLayer();
        m_levels.back().join(std::move(inner));
        notifyDepth();
        return S_OK;
    }
    if (mode < CommitStep || mode > CommitMerge)
        return E_UNEXPECTED;

    notify(TransactionCommitting);
    Step step { QString::fromUtf16(name), std::make_shared<KChangeSet>(std::move(m_levels.back())) };
    m_levels.pop_back();
    updateLayer();
    // An empty commit ends before ClearRedo, so the redo list stays; a reset goes on in any case.
    if (mode != CommitReset && step.changes->isEmpty()) {
        notifyDepth();
        notify(TransactionUnchanged);
        return S_OK;
    }
    mergeCommands(*step.changes);
    ClearRedo();
    if (mode == CommitReset) {
        ResetUndo();
        m_forgotten = step.changes->serial;
    } else if (mode == CommitMerge && !m_undo.empty()) {
        std::shared_ptr<KChangeSet> &before = m_undo.back().changes;
        if (step.changes->earlier.empty()) {
            before->join(std::move(*step.changes));
        } else {
            // A step that took back others cannot be joined into the one before. Instead it takes
            // that one's place and replays it first. If it took back B and then A, and B is the
            // step before, redo now runs B forth, B back, A back, and then its own changes; undo
            // runs the reverse.
            step.changes->earlier.insert(step.changes->earlier.begin(), { before, false });
            step.changes->origin.clear();
            before = step.changes;
        }
    } else
        m_undo.push_back(std::move(step));
    trim();
    notifyDepth();
    notify(TransactionCommitted);
    return S_OK;
}

/// Which commands stay is the merge tool's choice, their order is ours: it puts repeats before what they repeat.
void KTransactionTool::mergeCommands(KChangeSet &changes)
{
    if (!m_merge || changes.commands.size() < 2)
        return;
    std::vector<tv_stdptr<IKTransCommand>> all = std::move(changes.commands);
    for (const auto &command : all) {
        if (!isLayerTransaction(command))
            m_merge->AddCommand(command.get());
    }
    IKTransCommand **first = nullptr;
    int count = 0;
    m_merge->TakeCommands(&first, &count);
    std::vector<IKTransCommand *> kept;
    // Copied before Clear, which may empty the merge tool's array.
    if (first && count > 0)
        kept.assign(first, first + count);
    m_merge->Clear(0);
    changes.commands.clear();
    for (auto &command : all) {
        if (isLayerTransaction(command) || std::find(kept.begin(), kept.end(), command.get()) != kept.end())
            changes.commands.push_back(std::move(command));
    }
    // The merge tool handed over a reference for each of these; the set has its own.
    for (IKTransCommand *command : kept)
        command->Release();
}

HRESULT KTransactionTool::ResetUndo()
{
    // The steps are out of reach before they go: releasing them may run the program's code.
    Steps undo, redo;
    m_forgotten = newestSerial();
    std::swap(undo, m_undo);
    std::swap(redo, m_redo);
    // Newest first again: with steps 1 to 4 and two undone, m_redo held 4, 3 and m_undo 1, 2, so
    // the release runs 4, 3, 2, 1.
    while (!redo.empty())
        redo.pop_front();
    while (!undo.empty())
        undo.pop_back();
    return S_OK;
}

HRESULT KTransactionTool::Rollback()
{
    if (m_replaying && m_ignoredLevels) {
        --m_ignoredLevels;
        return S_OK;
    }
    if (m_levels.empty() || m_replaying)
        return E_UNEXPECTED;
    m_replaying = true;
    updateLayer();
    notify(TransactionRollingBack);
    m_levels.back().undo();
    // Kept until the method returns, so the atoms are still held when their marks go back to the
    // level that imaged them before.
    const KChangeSet undone = std::move(m_levels.back());
    m_levels.pop_back();
    for (auto atom = undone.atoms.rbegin(); atom != undone.atoms.rend(); ++atom)
        atomHeader(atom->atom)->imaged = atom->previous;
    notifyDepth();
    notify(TransactionReplayed);
    m_ignoredLevels = 0;
    m_replaying = false;
    updateLayer();
    return S_OK;
}

void KTransactionTool::setOrigin(const QString &state)
{
    if (isRecording())
        m_levels.back().origin = state;
}

bool KTransactionTool::returnTo(const QString &state)
{
    if (state.isEmpty() || !isRecording() || !std::all_of(m_levels.begin(), m_levels.end(), [](const KChangeSet &level) { return level.isUntouched(); }))
        return false;
    // The first word is the kind: "slide 7" gives "slide".
    const auto kindOf = [](const QString &name) { return name.section(QLatin1Char(' '), 0, 0); };
    const QString kind = kindOf(state);
    size_t first = m_undo.size();
    QString origin;
    // The loop only reads, so a refusal leaves the document alone. It goes from the newest step
    // down to the one whose origin is state, or stops after one round when state is just the kind.
    // A step of another kind ends it without success.
    do {
        if (!first || kindOf(m_undo[first - 1].changes->origin) != kind)
            return false;
        const KChangeSet &step = *m_undo[--first].changes;
        // One that returned first led away from what was there before the steps that it took back.
        if (step.earlier.size() > first)
            return false;
        // With A, B and R in the list, where R took back both, the walk jumps from R past B and A
        // to index 0; R's origin is that of A.
        first -= step.earlier.size();
        origin = step.origin;
    } while (state != kind && origin != state);
    m_replaying = true;
    updateLayer();
    notify(TransactionRollingBack);
    KChangeSet &level = m_levels.back();
    for (size_t i = m_undo.size(); i-- > first;) {
        m_undo[i].changes->undo();
        level.earlier.push_back({ m_undo[i].changes, true });
    }
    level.origin = origin;
    notify(TransactionReplayed);
    m_ignoredLevels = 0;
    m_replaying = false;
    updateLayer();
    return true;
}

HRESULT KTransactionTool::replay(int count, int kind, Steps &from, Steps &to)
{
    if (!m_levels.empty() || m_replaying)
        return E_UNEXPECTED;
    if (count < 1 || from.empty())
        return S_FALSE;
    for (; count > 0 && !from.empty(); --count) {
        // Each step is a replay with notifications of its own. It is in the other list before the
        // second one, so the listener sees the new state. A count beyond the list just stops at
        // its end.
        Step step = std::move(from.back());
        from.pop_back();
        m_replaying = true;
        updateLayer();
        notify(kind);
        if (kind == TransactionUndoing)
            step.changes->undo();
        else
            step.changes->redo();
        to.push_back(std::move(step));
        notify(TransactionReplayed);
        m_ignoredLevels = 0;
        m_replaying = false;
        updateLayer();
    }
    return S_OK;
}

HRESULT KTransactionTool::Undo(int, int count)
{
    return replay(count, TransactionUndoing, m_undo, m_redo);
}

HRESULT KTransactionTool::Redo(int, int count)
{
    return replay(count, TransactionRedoing, m_redo, m_undo);
}

HRESULT KTransactionTool::ClearRedo()
{
    Steps redo;
    std::swap(redo, m_redo);
    while (!redo.empty())
        redo.pop_front();
    return S_OK;
}

HRESULT KTransactionTool::SetUndoLimit(int steps)
{
    m_limit = std::max(steps, 0);
    trim();
    return S_OK;
}

void KTransactionTool::trim()
{
    while (GetUndoCount() > m_limit) {
        const Step oldest = std::move(m_undo.front());
        m_forgotten = oldest.changes->serial;
        m_undo.pop_front();
    }
}

HRESULT KTransactionTool::listNames(const Steps &steps, BSTR **list, int limit, int *count)
{
    // A limit of zero or less gives an empty list and S_OK. The next step is the last entry in
    // both lists: of five steps, limit 3 names indexes 4, 3 and 2.
    const int n = std::min(limit, static_cast<int>(steps.size()));
    *count = 0;
    *list = nullptr;
    if (n <= 0)
        return S_OK;
    *list = static_cast<BSTR *>(CoTaskMemAlloc(sizeof(BSTR) * static_cast<size_t>(n)));
    if (!*list)
        return E_OUTOFMEMORY;
    for (int i = 0; i < n; ++i) {
        const QString &name = steps[steps.size() - 1 - static_cast<size_t>(i)].name;
        (*list)[i] = SysAllocStringLen(reinterpret_cast<const WCHAR *>(name.utf16()), static_cast<uint32_t>(name.size()));
    }
    *count = n;
    return S_OK;
}

HRESULT KTransactionTool::GetUndoList(BSTR **list, int limit, int *count)
{
    return listNames(m_undo, list, limit, count);
}

HRESULT KTransactionTool::GetRedoList(BSTR **list, int limit, int *count)
{
    return listNames(m_redo, list, limit, count);
}

HRESULT KTransactionTool::StartCacheTrans(uint32_t, const WCHAR *, ITransCacheObject *)
{
    return E_NOTIMPL;
}

HRESULT KTransactionTool::EndCacheTrans()
{
    return E_NOTIMPL;
}

// Accepted and ignored, while the other typing calls answer E_NOTIMPL.
HRESULT KTransactionTool::SetTypingState(int)
{
    return S_OK;
}

HRESULT KTransactionTool::RemoveMergedCommands(uint32_t)
{
    return E_NOTIMPL;
}

// The cast is not checked: layer must be a KDataLayer or null. The caller owns the reference that
// comes with out.
HRESULT _zav_CreateTransactionToolEx(IKTransactionTool **out, IKDataLayer *layer, IKTransCommandMerge *merge,
    IKTransactionNotify *notify)
{
    *out = zbase::KComObject<KTransactionTool>::create(static_cast<KDataLayer *>(layer), merge, notify);
    return S_OK;
}
