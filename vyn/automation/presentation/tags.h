#pragma once
#include "core/base/core_object.h"
#include "core/drawing/data_mgr.h"
#include "core/layer/model.h"
#include "vyn/api/interfaces/presentation.h"

#include <functional>

/// Finds the tags of whatever carries them; makes them only when asked to.
using TagFinder = std::function<HRESULT(IKTags **out, bool create)>;

/// Names and values that scripts leave on a presentation, slide, master or shape. Names are written in capitals, so
/// scripts need not mind theirs.
class KVTags : public KCoreObject<vynoldapi::Tags> {
    Z_MAP_BEGIN(KVTags)
    Z_ITEM(vynoldapi::Tags)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, AbstractModel *owner, TagFinder tagsOf);

    MEMBERS_OF_Tags

private:
    /// Asked anew each time, as undoing may have taken the tags away. Null when there are none.
    zbase::tv_stdptr<IKTags> tags(bool create = false) const;
    template <class Read>
    HRESULT read(BSTR *result, Read &&read) const;

    ObjectRef<AbstractModel> m_owner;
    TagFinder m_tagsOf;
};

/// tagsOf is only called while the owner belongs to an open document, and must keep alive what it asks.
HRESULT createTags(IKCoreObject *parent, AbstractModel *owner, TagFinder tagsOf, vynoldapi::Tags **out);
