/*
 * Holds a chart and a workbook as they were, plus a list of values that came later, and puts the
 * two together when somebody asks. States that follow each other share one Journal, and a state
 * counts the first m_count values of it, so adding a value copies neither chart nor workbook. The
 * byte sources from chartOf and bookOf keep their state alive and build their content at the first
 * read. The journal's guard protects the list, as a reader may be in another thread while with()
 * appends.
 */
#include "core/chart/late_cells.h"

#include "core/base/budget.h"
#include "core/chart/chart_cells.h"
#include "core/chart/markup_node.h"

#include <algorithm>
#include <atomic>
#include <mutex>

namespace chart {

/// Saving reads it in a thread of its own while more comes.
struct LateCells::Journal {
    // The starting point, which stays as it is after construction; it is therefore read without
    // the guard.
    const std::shared_ptr<const Node> chart;
    const Workbook book;
    std::vector<Value> values;
    std::mutex guard {};

    Journal(const std::shared_ptr<const Node> &chart, const Workbook &book, std::vector<Value> values = {})
        : chart(chart)
        , book(book)
        , values(std::move(values))
    {
    }
    /// False when a formula can't be worked out.
    static bool put(const Value &value, Workbook *book)
    {
        // A formula goes before the cell, which is then ignored. Plain values can't fail, and a
        // cell that is neither number nor text empties its place.
        const auto &[sheet, row, column, cell, isDay, formula] = value;
        if (!formula.isEmpty())
            return book->setFormula(sheet, row, column, formula);
        if (cell.kind == Cell::Number)
            book->set(sheet, row, column, cell.number);
        else if (cell.kind == Cell::Text)
            book->set(sheet, row, column, cell.text);
        else
            book->clear(sheet, row, column);
        // Comes after the number is set, and leaves a cell alone that already has a date format of
        // its own.
        if (isDay && !isDatePattern(book->formatOf(book->cell(sheet, row, column))))
            book->setFormat({ sheet, row, column, row, column }, QStringLiteral("m/d/yyyy"));
        return true;
    }
    // All or nothing: the list grows after every formula in the batch has worked, so false leaves
    // it as it was. A journal that others can see must be locked by the caller.
    bool add(const std::vector<Value> &more)
    {
        const bool hasFormula = std::any_of(more.begin(), more.end(), [](const Value &value) { return !value.formula.isEmpty(); });
        if (hasFormula && !m_tried)
            m_tried = std::make_unique<Workbook>(book);
        // Catches up with plain values that were added without a trial. After 1000 of them the
        // first formula puts those 1000 and then itself, and the count is 1001; a formula right
        // behind it puts just itself.
        for (; hasFormula && m_triedCount < values.size(); ++m_triedCount)
            put(values[m_triedCount], m_tried.get());
        for (const Value &value : hasFormula ? more : std::vector<Value>()) {
            if (!put(value, m_tried.get())) {
                // Part of the failed batch is already in the trial workbook, so it is dropped. The
                // next formula starts again from the first workbook and the whole list.
                m_tried.reset();
                m_triedCount = 0;
                return false;
            }
            ++m_triedCount;
        }
        values.insert(values.end(), more.begin(), more.end());
        return true;
    }

private:
    std::unique_ptr<Workbook> m_tried; ///< what formulas are tried in: with that many values, not all of them up to date
    size_t m_triedCount = 0;
};

// Size, checksum and content all need the finished bytes, so asking for any of them builds the
// file; asking for the name doesn't.
class LateCells::Bytes final : public zbase::ByteSource {
public:
    Bytes(const std::shared_ptr<const LateCells> &cells, bool isBook, const QString &name)
        : cells(cells)
        , m_isBook(isBook)
        , m_name(name)
    {
    }
    int64_t size() const override { return made().size(); }
    uint32_t checksum() const override { return made().checksum(); }
    QByteArray read() const override { return made().read(); }
    QString name() const override { return m_name; }

    const std::shared_ptr<const LateCells> cells;
    // Atomic because areWaiting() may look while another thread is building.
    mutable std::atomic<bool> isMade { false };

private:
    const ByteSource &made() const
    {
        // Readers that come at the same time wait for one build and share its result. The flag is
        // set after the bytes exist.
        std::call_once(m_once, [this] {
            m_made = zbase::byteSource(m_isBook ? cells->book().write() : cells->chart()->toMarkup());
            isMade = true;
        });
        return *m_made;
    }
    const bool m_isBook;
    const QString m_name;
    mutable std::once_flag m_once;
    mutable zbase::ByteSourcePtr m_made;
};

LateCells::LateCells(const std::shared_ptr<const Node> &chart, const Workbook &book)
    : m_journal(std::make_shared<Journal>(chart, book))
    , m_count(0)
{
}

LateCells::LateCells(const std::shared_ptr<Journal> &journal, size_t count)
    : m_journal(journal)
    , m_count(count)
{
}

// Returns a copy, since appending may move the list's storage while the reader is still busy. It
// takes the guard itself, so nobody may call it while holding it.
std::vector<LateCells::Value> LateCells::values() const
{
    const std::lock_guard<std::mutex> lock(m_journal->guard);
    return { m_journal->values.begin(), m_journal->values.begin() + int(m_count) };
}

std::shared_ptr<const LateCells> LateCells::with(const std::vector<Value> &values) const
{
    std::unique_lock<std::mutex> lock(m_journal->guard);
    std::shared_ptr<Journal> journal = m_journal;
    // If this state counts 3 values and the journal has 5, the last two belong to another line of
    // changes. The first 3 then start a new journal, and the other states keep the old one. The
    // lock must go before values() takes it again; the new journal needs none, as nobody else
    // knows it yet.
    if (journal->values.size() != m_count) { // what followed was undone
        lock.unlock();
        journal = std::make_shared<Journal>(m_journal->chart, m_journal->book, this->values());
    }
    return journal->add(values) ? std::shared_ptr<const LateCells>(new LateCells(journal, journal->values.size())) : nullptr;
}

Workbook LateCells::book() const
{
    Workbook book = m_journal->book;
    // Replayed in the order they came, so the last value for a cell wins. Formulas have passed
    // their trial in add(), so the result isn't looked at.
    for (const Value &value : values())
        Journal::put(value, &book);
    book.calculate(m_journal->book);
    return book;
}

QStringList LateCells::sheetNames() const
{
    return m_journal->book.sheetNames();
}

std::unique_ptr<Node> LateCells::chart() const
{
    // Often a picture asks first, and what it had no time for would be gone from the file.
    constexpr int64_t MostPoints = 6000000;
    Budget points(MostPoints);
    const Budget::Use counted(&points);
    // The first chart is shared by all states of the journal, so the values go into a clone.
    std::unique_ptr<Node> chart = m_journal->chart->clone();
    refreshValues(*chart, book());
    sayPlainly(*chart);
    followFormats(*chart);
    followTimes(*m_journal->chart, *chart);
    return chart;
}

zbase::ByteSourcePtr LateCells::chartOf(const std::shared_ptr<const LateCells> &cells, const QString &name)
{
    return std::make_shared<Bytes>(cells, false, name);
}

zbase::ByteSourcePtr LateCells::bookOf(const std::shared_ptr<const LateCells> &cells, const QString &name)
{
    return std::make_shared<Bytes>(cells, true, name);
}

std::shared_ptr<const LateCells> LateCells::behind(const zbase::ByteSourcePtr &bytes)
{
    // The cast also gives null for a null pointer, so an empty source counts as one of another
    // kind.
    const auto *late = dynamic_cast<const Bytes *>(bytes.get());
    return late ? late->cells : nullptr;
}

bool LateCells::areWaiting(const zbase::ByteSourcePtr &bytes)
{
    const auto *late = dynamic_cast<const Bytes *>(bytes.get());
    return late && !late->isMade;
}

}
