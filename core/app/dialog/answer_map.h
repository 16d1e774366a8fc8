#pragma once
#include "core/base/parameters.h"

/// What a dialog answered. It outlives the call, so unlike parameter maps it is counted.
class KAnswerMap final : public KROStringsMapImpl {
public:
    uint32_t AddRef() override { return ++m_count; }
    uint32_t Release() override
    {
        const uint32_t left = --m_count;
        if (!left)
            delete this;
        return left;
    }

private:
    uint32_t m_count = 1;
};
