#pragma once
#include "core/base/types.h"

#include <QHash>
#include <QString>

#include <map>

/// Counts what happens while somebody wants to know: by a name for the kind of thing, and a number for the thing. Nothing is
/// kept when the program ends.
class StatisticsManager {
public:
    using Record = std::map<int, int64_t>;

    static StatisticsManager &getInstance()
    {
        static StatisticsManager manager;
        return manager;
    }
    /// Starting again forgets what was counted before.
    void setStatus(bool on)
    {
        if (on && !m_isOn)
            m_records.clear();
        m_isOn = on;
    }
    void count(const char *kind, int id, int64_t amount = 1)
    {
        if (m_isOn)
            m_records[QLatin1String(kind)][id] += amount;
    }
    Record exportResult(const QString &kind) const { return m_records.value(kind); }

private:
    QHash<QString, Record> m_records;
    bool m_isOn = false;
};
