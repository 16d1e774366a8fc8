#pragma once
#include "core/base/variant.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layout.h"

/// What all ranges of masters and layouts share. Those that the range deletes leave it.
template <class Interface> class KApiMasterRangeBase : public KCoreObject<Interface> {
public:
    using Page = vynoldapi::MasterBase;

    /// The parent is the presentation.
    void init(IKCoreObject *parent, const std::vector<IMasterBase *> &pages);

    uint32_t GetCount() override { return uint32_t(m_pages.size()); }
    IKCoreObject *GetItem(uint32_t index) override { return index < m_pages.size() ? m_pages[index].get() : nullptr; }
    HRESULT get_Count(int32_t *result) override { return answer(result, m_pages.size()); }
    /// By number alone.
    HRESULT Item(VARIANT index, Page **result) override;

    // Of a range of one only.
    HRESULT get_Shapes(vynoldapi::Shapes **result) override { return ofSingle(&Page::get_Shapes, result); }
    HRESULT get_Name(BSTR *result) override { return ofSingle(&Page::get_Name, result); }
    HRESULT get_ID(int32_t *result) override { return ofSingle(&Page::get_ID, result); }
    HRESULT get_MasterBaseIndex(int32_t *result) override { return ofSingle(&Page::get_MasterBaseIndex, result); }
    /// Several keep their names.
    HRESULT put_Name(BSTR value) override;

    HRESULT get_HeadersFooters(vynoldapi::HeadersFooters **result) override
    {
        return createHeadersFootersObject(this, pages(), result);
    }
    HRESULT get_Background(vynoldapi::ShapeRange **result) override
    {
        const PageRefs own = pages();
        return createBackgroundRange(this, { own.rbegin(), own.rend() }, result); // the last one first, as scripts know it
    }
    HRESULT get_TimeLine(vynoldapi::TimeLine **result) override { return createTimeLine(this, pages(), result); }
    HRESULT get_SlideShowTransition(vynoldapi::SlideShowTransition **result) override
    {
        return m_pages.empty() ? E_FAIL : createTransition(this, pages(), result);
    }
    HRESULT Select() override;
    HRESULT Copy() override;
    HRESULT Cut() override;
    /// Behind the first of them, where they are shown.
    HRESULT Duplicate(vynoldapi::GeneralMasterRange **result) override;
    /// All or none: not layouts that slides follow, nor every master.
    HRESULT Delete() override;

    // The list itself; pages are the same when their ids are.
    HRESULT addItem(Page *item) override;
    HRESULT removeItem(Page *item) override;
    HRESULT removeAllItems() override;
    HRESULT containsItem(Page *item, VARIANT_BOOL *result) override;
    HRESULT lastItem(Page **result) override { return Item(KVariant(int32_t(m_pages.size())), result); }
    HRESULT get_canDelete(VARIANT_BOOL *result) override { return answer(result, -canDelete()); }
    HRESULT get_hasLayout(VARIANT_BOOL *result) override
    {
        return answer(result, -!existingAs<ISlideLayout>().empty());
    }
    HRESULT get_allLayouts(VARIANT_BOOL *result) override { return answer(result, -existingAs<IMaster>().empty()); }
    HRESULT get_allMasters(VARIANT_BOOL *result) override
    {
        return answer(result, -existingAs<ISlideLayout>().empty());
    }
    HRESULT cloneSorted(vynoldapi::GeneralMasterRange **result) override;
    HRESULT duplicateAt(int32_t position, vynoldapi::GeneralMasterRange **result) override;
    HRESULT applyFormatPainter() override { return applyPickedUpFormat(pages()); }
    HRESULT applyDesignTemplate(BSTR fileName, vynoldapi::Design **result) override;

protected:
    virtual const char *apiName() const { return "GeneralMasterRange"; }
    virtual bool takesMasters() const { return true; }
    virtual bool takesLayouts() const { return true; }
    PageRefs pages() const;
    /// Those that exist, in the order of the range.
    std::vector<ISlideBase *> existing() const;
    template <class I> std::vector<I *> existingAs() const;
    template <class T> HRESULT itemAs(VARIANT index, T **result);
    template <class Change, class... Arguments>
    HRESULT change(const ApiMember &member, Change &&change, const Arguments &...arguments);

private:
    template <class T> HRESULT ofSingle(HRESULT (Page::*get)(T *), T *result) const
    {
        return m_pages.size() == 1 ? (m_pages.front().get()->*get)(result) : E_FAIL;
    }
    bool canDelete() const { return canDeleteSlideMasters(existingAs<IMasterBase>()); }
    HRESULT deletePages();
    void purgeRemovedItems();
    typename std::vector<zbase::tv_stdptr<Page>>::iterator find(Page *item);

    std::vector<zbase::tv_stdptr<Page>> m_pages;
};

/// Masters and layouts mixed.
class KVGeneralMasterRange : public KApiMasterRangeBase<vynoldapi::GeneralMasterRange> {
    Z_MAP_BEGIN(KVGeneralMasterRange)
    Z_ITEM(vynoldapi::GeneralMasterRange)
    Z_ITEM(vynoldapi::IKGeneralMasterRangeInfo)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
};

class KVMasterRange : public KApiMasterRangeBase<vynoldapi::MasterRange> {
    Z_MAP_BEGIN(KVMasterRange)
    Z_ITEM(vynoldapi::MasterRange)
    Z_ITEM(vynoldapi::GeneralMasterRange)
    Z_ITEM(vynoldapi::IKGeneralMasterRangeInfo)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_PROPERTY(vynoldapi::ColorScheme *, ColorScheme)
    HRESULT get_Index(int32_t *result) override;
    HRESULT MasterItem(VARIANT index, vynoldapi::_Master **result) override { return itemAs(index, result); }
    HRESULT get_SlideID(int32_t *result) override { return get_ID(result); }
    /// Behind the design that the page before that number belongs to, in one list of all masters and their layouts. They keep
    /// the order that they had.
    HRESULT MoveTo(int32_t toPos) override;

protected:
    const char *apiName() const override { return "MasterRange"; }
    bool takesLayouts() const override { return false; }
};

class KVCustomLayoutRange : public KApiMasterRangeBase<vynoldapi::CustomLayoutRange> {
    Z_MAP_BEGIN(KVCustomLayoutRange)
    Z_ITEM(vynoldapi::CustomLayoutRange)
    Z_ITEM(vynoldapi::GeneralMasterRange)
    Z_ITEM(vynoldapi::IKGeneralMasterRangeInfo)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // What all share, -2 where they differ.
    Z_PROPERTY(oldapi::ZavTriState, DisplayMasterShapes)
    Z_PROPERTY(oldapi::ZavTriState, FollowMasterBackground)
    HRESULT LayoutItem(VARIANT index, vynoldapi::CustomLayout **result) override { return itemAs(index, result); }
    // Behind so many layouts of the master.
    HRESULT MoveToMaster(vynoldapi::_Master *master, int32_t position) override;
    HRESULT DuplicateTo(vynoldapi::_Master *master, int32_t position, vynoldapi::CustomLayoutRange **result) override;

protected:
    const char *apiName() const override { return "CustomLayoutRange"; }
    bool takesMasters() const override { return false; }
};
