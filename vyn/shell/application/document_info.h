#pragma once
#include <QVector>

/// What fills the memory, as counts in the operation log: "docinfo: 2|31|...". Only where the switch 60/main_switch is on;
/// those named document_object_switch and media_object_switch add what costs more to count.
/// Cheap to call whenever nobody does anything.
void reportDocumentInfo();

/// When the counts are worth a line.
class DocumentInfoRate {
public:
    /// Seconds since 1970.
    explicit DocumentInfoRate(qint64 start)
        : m_last(start)
    {
    }
    /// Often at first, while people open their work. Whoever gets a yes counts.
    bool isDue(qint64 now);
    /// Small changes of the first counts aren't news.
    bool isNews(const QVector<int> &counts);

private:
    qint64 m_last;
    int m_reports = 0;
    QVector<int> m_before;
};
