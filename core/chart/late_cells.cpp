#include "core/chart/late_cells.h"

#include "core/chart/chart_cells.h"
#include "core/chart/markup_node.h"

#include <atomic>
#include <mutex>

namespace chart {

/// Saving reads it in a thread of its own while more comes.
struct LateCells::Journal {
    const std::shared_ptr<const Node> chart;
    const Workbook book;
    std::vector<Value> values {};
    std::mutex guard {};
};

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
    mutable std::atomic<bool> isMade { false };

private:
    const ByteSource &made() const
    {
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
    : m_journal(new Journal { chart, book })
    , m_count(0)
{
}

LateCells::LateCells(const std::shared_ptr<Journal> &journal, size_t count)
    : m_journal(journal)
    , m_count(count)
{
}

std::vector<LateCells::Value> LateCells::values() const
{
    const std::lock_guard<std::mutex> lock(m_journal->guard);
    return { m_journal->values.begin(), m_journal->values.begin() + int(m_count) };
}

std::shared_ptr<const LateCells> LateCells::with(const std::vector<Value> &values) const
{
    std::unique_lock<std::mutex> lock(m_journal->guard);
    std::shared_ptr<Journal> journal = m_journal;
    if (journal->values.size() != m_count) { // what followed was undone
        lock.unlock();
        journal.reset(new Journal { m_journal->chart, m_journal->book, this->values() });
    }
    journal->values.insert(journal->values.end(), values.begin(), values.end());
    return std::shared_ptr<const LateCells>(new LateCells(journal, journal->values.size()));
}

std::shared_ptr<const LateCells> LateCells::with(const Workbook &book) const
{
    return std::make_shared<const LateCells>(m_journal->chart, book);
}

Workbook LateCells::book() const
{
    Workbook book = m_journal->book;
    for (const auto &[sheet, row, column, cell, isDay] : values()) {
        if (cell.kind == Cell::Number)
            book.set(sheet, row, column, cell.number);
        else if (cell.kind == Cell::Text)
            book.set(sheet, row, column, cell.text);
        else
            book.clear(sheet, row, column);
        if (isDay && !isDatePattern(book.formatOf(book.cell(sheet, row, column))))
            book.setFormat({ sheet, row, column, row, column }, QStringLiteral("m/d/yyyy"));
    }
    book.calculate(m_journal->book);
    return book;
}

QStringList LateCells::sheetNames() const
{
    return m_journal->book.sheetNames();
}

std::unique_ptr<Node> LateCells::chart() const
{
    std::unique_ptr<Node> chart = m_journal->chart->clone();
    refreshValues(*chart, book());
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
    const auto *late = dynamic_cast<const Bytes *>(bytes.get());
    return late ? late->cells : nullptr;
}

bool LateCells::areWaiting(const zbase::ByteSourcePtr &bytes)
{
    const auto *late = dynamic_cast<const Bytes *>(bytes.get());
    return late && !late->isMade;
}

}
