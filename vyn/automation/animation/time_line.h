#pragma once
#include "vyn/api/framework/numbered_items.h"
#include "vyn/automation/animation/effect_ref.h"
#include "vyn/api/framework/made_items.h"

/// The animations of a page: those that come with clicks on the slide, and those that begin with a click on a shape.
class KVTimeLine : public KCoreObject<vynoldapi::TimeLine> {
    Z_MAP_BEGIN(KVTimeLine)
    Z_ITEM(vynoldapi::TimeLine)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &page);
    MEMBERS_OF_TimeLine

private:
    PageRef m_page;
};

/// Counts from 0.
class KVSequences : public KMadeItems<vynoldapi::Sequences> {
    Z_MAP_BEGIN(KVSequences)
    Z_ITEM(vynoldapi::Sequences)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &page);
    MEMBERS_OF_Sequences

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    /// Those that were added here and have no effect yet. They come behind the others.
    void forgetFilled();

    PageRef m_page;
    std::vector<zbase::tv_stdptr<vynoldapi::Sequence>> m_added;
};

class KVSequence : public KNumberedItems<vynoldapi::Sequence> {
    Z_MAP_BEGIN(KVSequence)
    Z_ITEM(vynoldapi::Sequence)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    static constexpr unsigned OfNextShape = ~0u;
    /// trigger: the shape whose click begins it; 0 for the slide's own, OfNextShape for one that is still to come.
    /// node: the id of its time node, where several begin with the same shape.
    void init(IKCoreObject *parent, const PageRef &page, unsigned trigger, int node = 0);
    bool waitsForShape() const { return m_trigger == OfNextShape; }

    MEMBERS_OF_Sequence

private:
    const KEzuSequence *find(const KEzuOperation &timing) const;
    /// Its number there, made when it is missing.
    int ensureIn(KEzuOperation &timing) const;
    /// edit: (KEzuOperation &, KEzuEffect &, int *id of what the caller gets).
    template <class Edit, class... Arguments>
    HRESULT convert(const char *method, vynoldapi::Effect *effect, vynoldapi::Effect **result, Edit &&edit, const Arguments &...arguments);

    PageRef m_page;
    unsigned m_trigger = 0;
    int m_node = 0;
};
