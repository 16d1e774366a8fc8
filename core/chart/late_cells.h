#pragma once
#include "core/base/byte_source.h"
#include "core/chart/workbook.h"

namespace chart {

class Node;

/// A chart and its workbook after values came into some cells. Scripts fill them one by one, thousands of them, so the chart's
/// markup and the workbook's file are made only when somebody reads them.
class LateCells {
public:
    struct Value {
        QString sheet;
        int row = 0, column = 0;
        Cell cell {}; ///< a number, a text or nothing
        bool isDay = false; ///< a number that looks like a date
        QString formula {}; ///< works it out instead
    };

    /// The chart shows another state of its cells until now.
    LateCells(const std::shared_ptr<const Node> &chart, const Workbook &book);
    /// The same with more values. Null when a formula can't be worked out.
    std::shared_ptr<const LateCells> with(const std::vector<Value> &values) const;

    Workbook book() const;
    QStringList sheetNames() const;

    static zbase::ByteSourcePtr chartOf(const std::shared_ptr<const LateCells> &cells, const QString &name);
    static zbase::ByteSourcePtr bookOf(const std::shared_ptr<const LateCells> &cells, const QString &name);
    /// Null for bytes of other kinds.
    static std::shared_ptr<const LateCells> behind(const zbase::ByteSourcePtr &bytes);
    /// Nobody has read them yet.
    static bool areWaiting(const zbase::ByteSourcePtr &bytes);

private:
    struct Journal;
    class Bytes;
    LateCells(const std::shared_ptr<Journal> &journal, size_t count);
    std::vector<Value> values() const;
    std::unique_ptr<Node> chart() const;

    const std::shared_ptr<Journal> m_journal; ///< shared by those that follow each other
    const size_t m_count; ///< of its values that count here
};

}
