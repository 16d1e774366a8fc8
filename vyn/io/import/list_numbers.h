#pragma once
// The numbers of points in documents for word processing.
#include "vyn/io/import/outline_file.h"

#include <QHash>

/// Counts them list by list. Lists of one kind go on where others of it ended.
class ListNumbers {
public:
    struct Level {
        Level() = default;
        /// format: "decimal" and the like. sign: what stands before the words, with "%1" for the number of the first level.
        Level(const QString &format, const QString &sign, int first);

        int numbering = -1, first = 1;
        int plain = 3; ///< numbering with a stop, also where others stand before
        QString sign; ///< where that is more than one number
    };

    void add(const QString &list, const QString &kind, const QHash<int, Level> &levels) { m_lists.insert(list, { kind, levels, {} }); }
    /// A list that isn't known yet is the only one of its kind.
    void define(const QString &list, int level, const Level &said);
    /// The next point of the list on that level has this number.
    void startAt(const QString &list, int level, int number) { m_lists[list].next.insert(level, number); }
    void restart(const QString &list) { m_counts.remove(m_lists.value(list).kind); }
    /// Counts on. Answers what stands before the words where that is no single number.
    QString number(const QString &list, int level, OutlineLine *line);

private:
    struct List {
        QString kind;
        QHash<int, Level> levels;
        QHash<int, int> next;
    };
    QHash<QString, List> m_lists;
    QHash<QString, QHash<int, int>> m_counts; ///< by kind
    int m_left = 5000000; ///< letters for what stands before points: a small file could write books before each. Long contracts have a hundred thousand
};
