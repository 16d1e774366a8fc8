// The time line of a slide as nodes with numbered properties, for comparison and files of an older kind.
#include "vyn/animation/registration.h"
#include "vyn/model/animation/timing_root.h"

#include "core/base/ptr.h"
#include "core/drawing/shape.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/model/node_properties.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_base_impl.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

constexpr int WholeTimeLine = 0;

class KEzuTimeNode : public IKTimeNode {
    Z_MAP_BEGIN(KEzuTimeNode)
    Z_ITEM(IKTimeNode)
    Z_MAP_END
public:
    /// list, index: of a point or condition of the node.
    void init(ISlideBase *slide, int id, int list = 0, int index = 0)
    {
        m_slide = slide;
        m_id = id;
        m_list = list;
        m_index = size_t(index);
    }

    HRESULT GetProperty(int id, QVariant *out) override
    {
        const NodeProperty *property = findNodeProperty(id);
        if (!out || !property)
            return E_INVALIDARG;
        if (m_id == WholeTimeLine) {
            *out = id == propAnimNodeType ? int(NodeTimeLine) : property->missing;
            return id == propAnimNodeType ? S_OK : S_FALSE;
        }
        const MarkupElement *node = resolve(*read());
        if (!node)
            return E_FAIL;
        *out = nodeProperty(*node, id);
        if (out->isValid())
            return S_OK;
        *out = property->form == NodeProperty::Text ? QVariant(QString()) : QVariant(property->missing);
        return S_FALSE;
    }

    HRESULT SetProperty(int id, const QVariant &value) override
    {
        // Others may have changed the slide since this was made.
        KEzuOperation timing(m_slide.get());
        const MarkupElement *found = m_id == WholeTimeLine ? nullptr : resolve(timing);
        if (!found)
            return E_FAIL;
        const HRESULT hr = setNodeProperty(const_cast<MarkupElement *>(found), id, value);
        return FAILED(hr) ? hr : timing.store();
    }

    HRESULT GetChildCount(int *out, int list) override
    {
        if (!out)
            return E_INVALIDARG;
        *out = int(children(list).size());
        return S_OK;
    }

    HRESULT GetChild(IKTimeNode **out, int index, int list) override
    {
        const std::vector<int> &all = knownChildren(list);
        if (!out || index < 0 || index >= int(all.size()))
            return E_INVALIDARG;
        auto *node = zbase::KComObject<KEzuTimeNode>::create();
        const bool isPart = list && list != propAnimEnhancements;
        node->init(m_slide.get(), isPart ? m_id : all[size_t(index)], isPart ? list : 0, index);
        *out = node;
        return S_OK;
    }

private:
    std::shared_ptr<const KEzuOperation> read() const
    {
        const zbase::ByteSourcePtr bytes = timingBytes(m_slide.get());
        if (!m_read || m_bytes != bytes) {
            m_read = timingOf(m_slide.get());
            m_bytes = bytes;
        }
        return m_read;
    }

    static const MarkupElement *listOf(const MarkupElement *node, int list)
    {
        const MarkupElement *time = node ? timeOfBehaviour(const_cast<MarkupElement &>(*node)) : nullptr;
        switch (list) {
        case propAnimBegin: return time ? time->child("p:stCondLst") : nullptr;
        case propAnimEnd: return time ? time->child("p:endCondLst") : nullptr;
        case propAnimPrev: return node ? node->child("p:prevCondLst") : nullptr;
        case propAnimNext: return node ? node->child("p:nextCondLst") : nullptr;
        case propAnimPoints: return node ? node->child("p:tavLst") : nullptr;
        case propAnimEnhancements: return time ? time->child("p:subTnLst") : nullptr;
        default: return nullptr;
        }
    }

    template <class Timing> const MarkupElement *resolve(Timing &timing) const
    {
        const MarkupElement *node = timing.findNode(m_id);
        if (!m_list)
            return node;
        const MarkupElement *list = listOf(node, m_list);
        return list && m_index < list->children.size() ? &list->children[m_index] : nullptr;
    }

    /// Who asks for one of them asks for all.
    const std::vector<int> &knownChildren(int list) const
    {
        const auto timing = read();
        if (std::exchange(m_childrenOf, { timing, list }) != std::pair(timing, list))
            m_children = children(list);
        return m_children;
    }

    /// Ids, or only as many numbers as there are parts.
    std::vector<int> children(int list) const
    {
        const auto timing = read();
        std::vector<int> ids;
        const bool isOfNodes = !list || list == propAnimEnhancements;
        const auto add = [&ids, isOfNodes](const MarkupElement &element) {
            const MarkupElement *time = timeOfBehaviour(const_cast<MarkupElement &>(element));
            if (time || !isOfNodes)
                ids.push_back(time ? int(time->number("id")) : 0);
        };
        if (m_list)
            return ids;
        if (m_id == WholeTimeLine) {
            for (const KEzuSequence &sequence : timing->sequences)
                add(sequence.markup);
            const std::vector<int> media = timing->media();
            ids.insert(ids.end(), media.begin(), media.end());
            return ids;
        }
        const MarkupElement *node = timing->findNode(m_id);
        if (list) {
            const MarkupElement *parts = listOf(node, list);
            for (size_t i = 0; parts && i < parts->children.size(); ++i)
                add(parts->children[i]);
            return ids;
        }
        const auto sequence = std::find_if(timing->sequences.begin(), timing->sequences.end(), [node](const KEzuSequence &each) { return node == &each.markup; });
        if (sequence != timing->sequences.end())
            std::transform(sequence->effects.begin(), sequence->effects.end(), std::back_inserter(ids), [](const KEzuEffect &effect) { return effect.id(); });
        else if (const KEzuEffect *effect = timing->find(m_id))
            std::for_each(effect->behaviours().begin(), effect->behaviours().end(), add);
        return ids;
    }

    zbase::tv_stdptr<ISlideBase> m_slide;
    int m_id = WholeTimeLine, m_list = 0;
    size_t m_index = 0;
    mutable std::shared_ptr<const KEzuOperation> m_read; ///< as long as the slide says the same
    mutable zbase::ByteSourcePtr m_bytes;
    mutable std::pair<std::shared_ptr<const KEzuOperation>, int> m_childrenOf;
    mutable std::vector<int> m_children;
};

class KEzuTimingRoot : public ITimingRoot {
    Z_MAP_BEGIN(KEzuTimingRoot)
    Z_ITEM(ITimingRoot)
    Z_MAP_END
public:
    void init(ISlideBase *slide) { m_slide = slide; }
    HRESULT GetTimeLine(IKTimeNode **out) override
    {
        if (!out)
            return E_INVALIDARG;
        auto *line = zbase::KComObject<KEzuTimeNode>::create();
        line->init(m_slide.get(), WholeTimeLine);
        *out = line;
        return S_OK;
    }
    HRESULT ScaleWays(double x, double y, const std::set<unsigned> &shapes) override
    {
        KEzuOperation timing(m_slide.get());
        for (KEzuSequence &sequence : timing.sequences) {
            for (KEzuEffect &effect : sequence.effects) {
                const bool isMeant = shapes.empty() || shapes.count(effect.shape());
                const TurnedPath path = isMeant && std::as_const(effect).hasOwnPath() ? std::as_const(effect).turnedPath() : TurnedPath();
                const drawing::AbstractShape *shape = path.way.isEmpty() ? nullptr : shapeOf(m_slide.get(), effect);
                if (shape && shape->hasExtents())
                    effect.setTurnedPath(path.mapped(QTransform::fromScale(x, y)));
            }
        }
        return timing.store();
    }

private:
    zbase::tv_stdptr<ISlideBase> m_slide;
};

}

void registerTimingRoot()
{
    setTimingRootMaker([](ISlideBase *slide, ITimingRoot **out) -> HRESULT {
    auto *root = zbase::KComObject<KEzuTimingRoot>::create();
    root->init(slide);
    *out = root;
    return S_OK;
});
}
