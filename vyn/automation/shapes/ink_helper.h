#pragma once
#include "core/base/com_object.h"
#include "vyn/api/interfaces/ink_info.h"

#include <QLineF>

#include <vector>

struct IKTransactionTool;
class KPresentation;
namespace drawing {
class ShapeTree;
}

/// The lines that were drawn on a slide by hand, also in groups.
std::vector<drawing::AbstractShape *> inkOf(ISlide *slide);
/// Removes those that the way crosses (twips of the page), each as a step of its own. False when none lies there.
bool eraseInk(drawing::ShapeTree *tree, IKTransactionTool *transactions, const QLineF &way);

class KInkHelper : public IKInkInfo {
    Z_MAP_BEGIN(KInkHelper)
    Z_ITEM(IKInkInfo)
    Z_MAP_END
public:
    /// The presentation outlives it.
    void setContext(KPresentation *source) { m_source = source; }

    bool hasInk(ISlide *slide) override;
    int inkSlideCount() override;
    HRESULT removeAllInk() override;
    HRESULT removeInk(ISlide *slide) override;
    bool isInk(const drawing::AbstractShape *shape) override;

protected:
    KInkHelper() = default;
    virtual ~KInkHelper() = default;

private:
    KPresentation *m_source = nullptr;
};
