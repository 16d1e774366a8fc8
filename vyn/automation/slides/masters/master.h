#pragma once
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layout.h"

/// What masters and layouts share.
template <class Interface> class KApiMasterBase : public KPageObject<Interface> {
public:
    // Points. Notes and handout masters have the size of notes pages.
    HRESULT get_Height(float *result) override { return getSide(result, &QSizeF::height); }
    HRESULT get_Width(float *result) override { return getSide(result, &QSizeF::width); }
    HRESULT get_Design(vynoldapi::Design **result) override;
    HRESULT get_ID(int32_t *result) override;
    /// In one list of all masters, each followed by its layouts.
    HRESULT get_MasterBaseIndex(int32_t *result) override;
    HRESULT Select() override;
    HRESULT Copy() override;
    HRESULT PickUpFormat() override;
    HRESULT ApplyFormat() override;

private:
    HRESULT getSide(float *result, qreal (QSizeF::*side)() const) const;
};

/// A slide master, the notes master or the handout master; only slide masters can be moved or deleted.
class KVMaster : public KApiMasterBase<vynoldapi::_Master> {
    Z_MAP_BEGIN(KVMaster)
    Z_ITEM(vynoldapi::_Master)
    Z_ITEM(vynoldapi::MasterBase)
    Z_ITEM(IKCoreObject)
    Z_ITEM_FN(iidOf<IMaster>(), queryPage<IMaster>)
    Z_ITEM_FN(iidOf<ISlideBase>(), queryPage<ISlideBase>)
    Z_MAP_END
public:
    HRESULT Delete() override;
    /// To that number among the designs.
    HRESULT MoveTo(int32_t toPos) override;
    Z_PROPERTY(vynoldapi::ColorScheme *, ColorScheme)
    Z_GETTER(vynoldapi::TextStyles *, TextStyles)
    Z_GETTER(vynoldapi::CustomLayouts *, CustomLayouts)
    Z_GETTER(int32_t, Index)
    HRESULT get_SlideID(int32_t *result) override { return get_ID(result); }
    Z_GETTER(vynoldapi::Tags *, Tags)
    Z_GETTER(oldapi::ZavOfficeTheme *, Theme)

protected:
    const char *apiName() const override { return "Master"; }
};

class KVCustomLayout : public KApiMasterBase<vynoldapi::CustomLayout> {
    Z_MAP_BEGIN(KVCustomLayout)
    Z_ITEM(vynoldapi::CustomLayout)
    Z_ITEM(vynoldapi::MasterBase)
    Z_ITEM(IKCoreObject)
    Z_ITEM_FN(iidOf<ISlideLayout>(), queryPage<ISlideLayout>)
    Z_ITEM_FN(iidOf<ISlideBase>(), queryPage<ISlideBase>)
    Z_MAP_END
public:
    /// Another layout of the master may not have the name.
    HRESULT put_Name(BSTR value) override;
    /// Not while slides follow it.
    HRESULT Delete() override;
    /// Among the layouts of its master.
    Z_GETTER(int32_t, Index)
    HRESULT get_DisplayMasterShapes(VARIANT_BOOL *result) override { return getDisplayMasterShapes(result); }
    HRESULT put_DisplayMasterShapes(oldapi::ZavTriState value) override { return setDisplayMasterShapes(value); }
    HRESULT get_FollowMasterBackground(VARIANT_BOOL *result) override { return getFollowMasterBackground(result); }
    HRESULT put_FollowMasterBackground(oldapi::ZavTriState value) override { return setFollowMasterBackground(value); }

protected:
    const char *apiName() const override { return "CustomLayout"; }
};
