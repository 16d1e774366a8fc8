#pragma once
#include "core/base/byte_source.h"

#include <algorithm>
#include <iterator>
#include <map>

namespace zbase {

/// What somebody found out about bytes, once for all that share them: a thousand objects may be one long file. Forgotten some time
/// after the bytes are gone. For one thread.
template <class T> class FoundOut {
public:
    template <class Find> T &of(const ByteSourcePtr &bytes, Find &&find)
    {
        const auto known = m_known.find(bytes);
        if (known != m_known.end())
            return known->second;
        if (m_known.size() >= m_most) {
            for (auto each = m_known.begin(); each != m_known.end();)
                each = each->first.expired() ? m_known.erase(each) : std::next(each);
            m_most = std::max(Least, 2 * m_known.size());
        }
        T found = find();
        return m_known[bytes] = std::move(found);
    }
    void clear() { m_known.clear(); }

private:
    static constexpr size_t Least = 100;
    std::map<std::weak_ptr<const ByteSource>, T, std::owner_less<std::weak_ptr<const ByteSource>>> m_known;
    size_t m_most = Least;
};

}
