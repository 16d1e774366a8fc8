/*
 * Keeps listeners in the order in which they came, each at most once, with or without a reference.
 * tell walks by index from the end to the start, and remove and the destructor both go through
 * removeAt, which gives back a reference that add took.
 */
#pragma once
#include "core/base/ptr.h"

#include <algorithm>
#include <vector>

/// Listeners of a document. Those that come last hear first; any of them may leave while they are told.
template <class Sink> class KSinkList {
public:
    KSinkList() = default;
    KSinkList(const KSinkList &) = delete;
    ~KSinkList()
    {
        while (!m_entries.empty())
            removeAt(m_entries.end() - 1);
    }

    /// hold: keeps a reference. S_FALSE when it is known already.
    HRESULT add(Sink *sink, int hold)
    {
        if (!sink)
            return E_INVALIDARG;
        if (contains(sink))
            return S_FALSE;
        if (hold)
            sink->AddRef();
        m_entries.push_back({ sink, hold != 0 });
        return S_OK;
    }
    HRESULT remove(Sink *sink)
    {
        const auto found = find(sink);
        if (found == m_entries.end())
            return E_INVALIDARG;
        removeAt(found);
        return S_OK;
    }
    bool contains(Sink *sink) { return find(sink) != m_entries.end(); }

    template <class Function> void tell(Function &&function)
    {
        for (size_t i = m_entries.size(); i-- > 0;) {
            // Several may leave at once: if the last of four takes three away, one is left, so
            // places 2 and 1 are skipped and 0 is told.
            if (i >= m_entries.size())
                continue;
            const zbase::tv_stdptr<Sink> sink(m_entries[i].sink);
            function(sink.get());
        }
    }

private:
    struct Entry {
        Sink *sink;
        bool held;
    };
    using Place = typename std::vector<Entry>::iterator;

    Place find(Sink *sink)
    {
        return std::find_if(
            m_entries.begin(), m_entries.end(), [sink](const Entry &entry) { return entry.sink == sink; });
    }
    void removeAt(Place place)
    {
        // Copied and erased first, because Release may destroy the listener and lead back into
        // this list.
        const Entry gone = *place;
        m_entries.erase(place);
        if (gone.held)
            gone.sink->Release();
    }

    std::vector<Entry> m_entries;
};
