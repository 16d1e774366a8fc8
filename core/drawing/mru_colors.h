#pragma once
#include "core/base/unknown.h"

#include <vector>

/// Colours that people used last in a document. ARGB.
struct IKMruColors : IUnknown {
    virtual int count() const = 0;
    /// 0 is the newest; 0 out of range.
    virtual uint32_t colorAt(int index) const = 0;
    virtual void add(uint32_t argb) = 0;
};
Z_NAMED_IID(IKMruColors)

namespace drawing {

/// Newest first, each colour once.
class KMruColors : public IKMruColors {
    Z_MAP_BEGIN(KMruColors)
    Z_ITEM(IKMruColors)
    Z_MAP_END
public:
    static constexpr int Limit = 10;

    void zimpFinalConstruct() { m_colors.reserve(Limit + 1); }
    virtual ~KMruColors() = default;
    int count() const override { return int(m_colors.size()); }
    uint32_t colorAt(int index) const override { return index >= 0 && index < count() ? m_colors[size_t(index)] : 0; }
    void add(uint32_t argb) override;

private:
    std::vector<uint32_t> m_colors;
};

}
