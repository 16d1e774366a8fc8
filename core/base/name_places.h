#pragma once
#include <QHash>
#include <QString>

/// Finds names in a list that a file may make long. It stands beside the list and learns what was appended by itself; whoever
/// changes the list otherwise forgets the places.
class NamePlaces {
public:
    /// The first of the `count` entries with that name, or -1. Who ignores case gives folded names.
    template <class NameAt>
    int find(const QString &name, int count, NameAt nameAt) const
    {
        for (; m_known < count; ++m_known) {
            const QString known = nameAt(m_known);
            if (!m_places.contains(known))
                m_places.insert(known, m_known);
        }
        return m_places.value(name, -1);
    }
    void forget() { *this = {}; }

private:
    mutable QHash<QString, int> m_places;
    mutable int m_known = 0;
};
