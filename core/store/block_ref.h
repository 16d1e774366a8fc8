#pragma once
#include "core/store/block.h"

#include <utility>

/// Holds a block for whoever looks at it later: its owner may have dropped the value by then.
class KSharedBlockRef {
public:
    KSharedBlockRef(ZVALUE block = 0)
        : m_block(block)
    {
        KSharedBlock::ref(block);
    }
    KSharedBlockRef(const KSharedBlockRef &other)
        : KSharedBlockRef(other.m_block)
    {
    }
    KSharedBlockRef &operator=(KSharedBlockRef other)
    {
        std::swap(m_block, other.m_block);
        return *this;
    }
    ~KSharedBlockRef() { KSharedBlock::unref(m_block); }
    operator ZVALUE() const { return m_block; }

private:
    ZVALUE m_block;
};
