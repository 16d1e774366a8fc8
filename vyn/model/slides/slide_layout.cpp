/*
 * Implements layouts: pages that follow one master and hand on to it what they do not have
 * themselves. Themes are read from and written to that master, and a search for a placeholder goes
 * on there when the layout has no match. createSlideLayout makes the object, sets it up under an
 * id of the layout category and then ties it to its master. addPlaceholder builds a new
 * placeholder in steps: number, shape, place, text.
 */
#include "vyn/model/slides/slide_layout.h"

#include "core/base/strings.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/layouts/default_placeholders.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/follow_change.h"
#include "vyn/model/slides/master_kinds.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/placeholder_matching.h"
#include "vyn/model/slides/slide_base_impl.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"

using zbase::tv_stdptr;

namespace {

class KSlideLayout final : public KSlideBaseImpl<ISlideLayout> {
public:
    explicit KSlideLayout(KPresentation *presentation)
        : KSlideBaseImpl(presentation, createRecord<DKNormalSlideData>(presentation))
    {
        // A new layout counts as custom until somebody sets another type.
        setSlideLayoutType(LayoutCustom);
    }

    HRESULT getIndex(int *out) override;
    // A layout that a slide still follows cannot be removed; the call fails and changes nothing.
    HRESULT remove() override { return isUsed() ? E_FAIL : m_presentation->removeSlideLayer(this); }
    HRESULT setFollowId(int id) override { return changeFollowed(this, m_data.get(), id); }
    VynIndividualShape *addPlaceholder(PlaceholderType type, bool vertical) override;

    int isUsed() override { return hasSlides(this); }
    int isSlideMaster() override { return 0; }
    drawing::AbstractShape *findMatchPlaceholder(const Placeholder *wanted, bool searchMaster) override;
    HRESULT getTheme(ITheme **out) override;
    HRESULT setTheme(ITheme *theme) override;

    HRESULT setSlideLayoutType(int type) override { return KSlideBaseImpl::setLayoutType(type); }
    int slideLayoutType() override { return KSlideBaseImpl::getLayoutType(); }
    // The flag and value A go into the data record, unlike the layout value, the second name and
    // the two parameters below, which are plain members.
    HRESULT setLayoutFlag(int flag) override { return m_data->setIntProperty(DKNormalSlideData::ValueB, flag); }
    int layoutFlag() override { return m_data->intProperty(DKNormalSlideData::ValueB); }
    HRESULT setValueA(int value) override { return m_data->setIntProperty(DKNormalSlideData::ValueA, value); }
    int getValueA() override { return m_data->intProperty(DKNormalSlideData::ValueA); }
    HRESULT setLayoutValue(int value) override { return store(m_value, value); }
    int layoutValue() override { return m_value; }
    HRESULT setSecondName(const WCHAR *name) override { return store(m_secondName, toQString(name)); }
    // Null means no name, also after an empty one was set.
    const WCHAR *secondName() override { return m_secondName.isEmpty() ? nullptr : wstr(m_secondName); }
    HRESULT setLayoutParamA(int value) override { return store(m_paramA, value); }
    int layoutParamA() override { return m_paramA; }
    HRESULT setLayoutParamB(int value) override { return store(m_paramB, value); }
    int layoutParamB() override { return m_paramB; }
    HRESULT getFollowMasterId(int *out) override { return store(*out, getFollowId()); }

private:
    ~KSlideLayout() override = default;
    template <class T>
    static HRESULT store(T &member, const T &value)
    {
        member = value;
        return S_OK;
    }

    // For callers in this session; no file keeps them.
    int m_value = 0, m_paramA = 0, m_paramB = 0;
    QString m_secondName;
};

}

// The master must not be null, as its id is read without a test. On failure of init the layout is
// released here and out stays as it was.
HRESULT createSlideLayout(int index, KPresentation *document, IMaster *master, ISlideLayout **out)
{
    const auto layout = zbase::adoptPtr<ISlideLayout>(new KSlideLayout(document));
    const HRESULT hr = static_cast<KSlideLayout *>(layout.get())->init(CategoryLayout, index);
    if (FAILED(hr))
        return hr;
    layout->getSlideLayer()->setFollowId(master->getSlideLayer()->getSlideId());
    return handOut(layout.get(), out);
}

HRESULT KSlideLayout::getIndex(int *out)
{
    return store(*out, KCoreMasterBaseVisitor(m_presentation).getMasterBaseIndex(this));
}

// The layout's own placeholder wins. Only with searchMaster, and only if a master is found, does
// the search go on there; otherwise the result is null.
drawing::AbstractShape *KSlideLayout::findMatchPlaceholder(const Placeholder *wanted, bool searchMaster)
{
    if (VynIndividualShape *own = findMatchingPlaceholder(this, *wanted, PlaceholderSearch::Strict))
        return own;
    tv_stdptr<IMasterBase> master;
    const bool goOn = searchMaster && SUCCEEDED(getFollowedMasterBase(master.put()));
    return goOn ? master->findMatchPlaceholder(wanted, true) : nullptr;
}

HRESULT KSlideLayout::getTheme(ITheme **out)
{
    tv_stdptr<IMasterBase> master;
    const HRESULT hr = getFollowedMasterBase(master.put());
    return SUCCEEDED(hr) ? master->getTheme(out) : hr;
}

// Changes the master's theme, and so that of every page that takes its theme from there. Without a
// master the error of the search is returned.
HRESULT KSlideLayout::setTheme(ITheme *theme)
{
    tv_stdptr<IMasterBase> master;
    const HRESULT hr = getFollowedMasterBase(master.put());
    return SUCCEEDED(hr) ? master->setTheme(theme) : hr;
}

// Null when the layout has no room for the type, for instance for a second title; nothing has been
// made by then.
VynIndividualShape *KSlideLayout::addPlaceholder(PlaceholderType type, bool vertical)
{
    if (!layoutHasRoomFor(this, type))
        return nullptr;
    const bool isTitle = isTitleType(type);
    Placeholder value;
    // For an object the type is not set, and the value keeps the one it was made with.
    if (type != PlaceholderObject)
        value.setType(type);
    if (vertical)
        value.setDirection(drawing::DirectionVertical);
    // Taken before the new shape is in the tree, so only the placeholders already there count.
    value.setIndex(freeLayoutIndex(this));
    VynIndividualShape *shape = getShapeTree()->createShapeForPlaceholder(0, -1);
    shape->setPlaceholderValue(value);
    placeLayoutPlaceholderAtDefault(this, shape);
    // The first test that fits decides which text is built. Types such as pictures and charts fall
    // through to the last branch.
    if (isTitle)
        LayoutCreator::BuildTitleTxBody(shape, this);
    else if (type == PlaceholderBody || type == PlaceholderSubtitle || type == PlaceholderObject)
        LayoutCreator::BuildBodyTxBody(shape, this);
    else if (isHeaderFooterType(type))
        LayoutCreator::BuildHeaderFooterTxBody(shape, this);
    else
        LayoutCreator::BuildObjectTxBody(shape, this);
    if (isHeaderFooterType(type))
        keepNewWordsSeen(this, shape);
    return shape;
}
