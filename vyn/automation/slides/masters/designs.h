#pragma once
#include "core/base/variant.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/application/presentation/presentation_child.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/slides/master.h"

/// A slide master seen as a design.
class KVDesign : public KCoreObject<vynoldapi::Design> {
    Z_MAP_BEGIN(KVDesign)
    Z_ITEM(vynoldapi::Design)
    Z_ITEM(IKCoreObject)
    Z_ITEM_FN(iidOf<IMaster>(), queryMaster)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, IMaster *master);

    MEMBERS_OF_Design

private:
    HRESULT queryMaster(void **out);
    template <class Change, class... Arguments>
    HRESULT change(const char *method, Change &&change, const Arguments &...arguments);
    PageRef m_master;
};

/// The designs of a presentation, counted from 1.
class KVDesigns : public KPresentationChild<KMadeItems<vynoldapi::Designs>> {
    Z_MAP_BEGIN(KVDesigns)
    Z_ITEM(vynoldapi::Designs)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(int32_t, Count)
    /// By number or name.
    HRESULT Item(VARIANT index, vynoldapi::Design **result) override;
    // -1 for the end.
    HRESULT Add(BSTR designName, int32_t index, vynoldapi::Design **result) override;
    HRESULT Clone(vynoldapi::Design *original, int32_t index, vynoldapi::Design **result) override;
    HRESULT Paste(int32_t index, vynoldapi::Design **result) override;
    /// All designs of the file; answers that of its first slide. They come at the end.
    HRESULT Load(BSTR templateName, int32_t index, vynoldapi::Design **result) override;
    HRESULT get_MasterCount(int32_t *result) override { return get_Count(result); }
    HRESULT MasterItem(VARIANT index, vynoldapi::_Master **result) override;
    /// Of one master, or of all for 0.
    HRESULT MasterRange(VARIANT index, vynoldapi::GeneralMasterRange **result) override;
    /// Layouts count, too.
    HRESULT GeneralMasterRange(VARIANT index, vynoldapi::GeneralMasterRange **result) override;
    Z_GETTER(int32_t, GeneralMasterCount)
    /// Of all masters, each followed by its layouts.
    HRESULT GeneralMasterItem(VARIANT index, vynoldapi::MasterBase **result) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;
    std::optional<ItemState> itemState() override;

private:
    HRESULT insert(const char *method, IMaster *source, const QString &name, int32_t index, vynoldapi::Design **result);
};
