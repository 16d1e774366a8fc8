#pragma once
#include "core/base/ptr.h"
#include "core/layer/model.h"

#include <QList>

#include <functional>
#include <vector>

struct IKDocument;
struct IKTextFrame;
struct IKTextRange;
namespace drawing {
class AbstractShape;
class AbstractTextFrame;
}

/// The frames that one automation object stands for. A shape gets its frame when something is written into it.
class TextFrames {
public:
    TextFrames() = default;
    /// Of shapes that take text, also inside groups.
    explicit TextFrames(const QList<drawing::AbstractShape *> &shapes);
    /// Such as those of table cells.
    TextFrames(IKTextFrame *const *frames, int count);

    bool isEmpty() const { return m_owners.empty(); }
    int count() const { return int(m_owners.size()); }
    /// Those that exist, of documents that are open.
    QList<drawing::AbstractTextFrame *> frames() const;
    /// The same, and the missing ones are made.
    QList<drawing::AbstractTextFrame *> makeFrames() const;
    /// Without table cells.
    QList<drawing::AbstractShape *> shapes() const;
    /// The whole texts.
    std::vector<zbase::tv_stdptr<IKTextRange>> texts() const;
    /// Null when everything was deleted meanwhile.
    IKDocument *document() const;

private:
    std::vector<ObjectRef<AbstractModel>> m_owners; ///< shapes, or frames whose owner is none
};
