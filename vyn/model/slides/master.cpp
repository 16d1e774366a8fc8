/*
 * Implements a slide master together with the design that belongs to it, a second face of the same
 * thing held as a member. createMaster makes the object, lets init enter it as a master and only
 * then hands it out. Reference counts, interface queries, names and themes of the design all go to
 * its master, so both live and end together. Lasting properties are in the master's record, while
 * an attached object or value is only in the design object. Questions about layouts are put to the
 * presentation or to a visitor made for that one call.
 */
#include "vyn/model/slides/master.h"

#include "core/drawing/data_mgr.h"
#include "core/runtime/texts.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_kinds.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/themed_master.h"

using zbase::tv_stdptr;

namespace {

// Declared ahead since the design points to its master, while the master holds the design by value
// and so needs its full definition.
class KMaster;

/// With the master's count, but an object of its own, since designs have operations of equal names.
class KMasterDesign final : public IDesign {
public:
    // The master is still being constructed when it passes itself here, so the pointer may only be
    // stored, not used.
    explicit KMasterDesign(KMaster *master)
        : m_master(master)
    {
    }
    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override;
    uint32_t Release() override;
    HRESULT addTitleMaster(ISlideLayout **out) override;
    int hasTitleMaster() override;
    HRESULT deleteDesign(IUnknown *master) override;
    HRESULT getTitleMaster(ISlideLayout **out) override;
    IMaster *slideMaster() override;
    HRESULT getSlideMaster(IMaster **out) override;
    HRESULT getPreserved(int *out) override;
    HRESULT setPreserved(int preserved) override;
    HRESULT getDesignTextStyles(IKTextStyles **out) override;
    HRESULT getName(const WCHAR **out) override;
    HRESULT setName(const WCHAR *name) override;
    HRESULT getIndex(int *out) override;
    HRESULT getAttachedObject(IUnknown **out) override { return handOut(m_attachedObject.get(), out); }
    HRESULT setAttachedObject(IUnknown *object) override;
    HRESULT getAttachedValue(int *out) override;
    HRESULT setAttachedValue(int value) override;
    HRESULT setTheme(ITheme *theme) override;
    HRESULT getTheme(ITheme **out) override;

private:
    // Not counted: the master contains this object, and a reference back would keep it alive for
    // ever.
    KMaster *const m_master;
    // Not part of the record, unlike the preserved flag: it is gone when the master object is.
    tv_stdptr<IUnknown> m_attachedObject;
    int m_attachedValue = 0;
};

class KMaster final : public KThemedMaster<IMaster> {
public:
    explicit KMaster(KPresentation *presentation)
        : KThemedMaster(presentation)
    {
    }

    HRESULT getIndex(int *out) override;
    HRESULT remove() override;
    HRESULT setName(const WCHAR *name) override;
    HRESULT getName(const WCHAR **out) override;
    VynIndividualShape *addPlaceholder(PlaceholderType type, bool vertical) override;
    int isUsed() override;

    int followLayoutCount() override { return m_presentation->slideLayouts()->getCount(this); }
    ISlideLayout *followLayout(int index) override
    {
        // The cast checks nothing; it relies on the presentation's layout list holding only
        // layouts.
        return static_cast<ISlideLayout *>(m_presentation->slideLayouts()->item(this, index));
    }
    HRESULT getFollowLayout(int index, ISlideLayout **out) override { return handOut(followLayout(index), out, E_FAIL); }
    // Without fresh this changes nothing and still reports success.
    HRESULT initTextStyles(bool fresh) override { return fresh ? createTextStyles() : S_OK; }
    IDesign *design() override { return &m_design; }
    HRESULT queryDesign(IDesign **out) override { return handOut(design(), out); }
    HRESULT applyColorSchemeData(IColorSchemeData *data) override;
    HRESULT setTags(IKTags *tags) override
    {
        return canEdit() ? record()->setObjectProperty(DKSlideMaster::Tags, tags) : E_ACCESSDENIED;
    }
    HRESULT getTags(IKTags **out, bool create) override;
    bool hasMatchLayout(ISlideLayout *layout) override { return findMatchLayout(layout) != nullptr; }
    ISlideLayout *findMatchLayout(ISlideLayout *layout) override;

protected:
    bool queryFace(const GUID &id, void **out) override;

private:
    friend class KMasterDesign;
    // Private, so that a master can't be deleted or put on the stack from outside; it ends when
    // its count does.
    ~KMaster() override = default;

    KMasterDesign m_design { this };
};

// Both faces answer through the one of the master. Asked for IUnknown, they thus give the same
// pointer, by which COM tells whether two interfaces belong to one object.
HRESULT KMasterDesign::QueryInterface(const GUID &id, void **out)
{
    return m_master->QueryInterface(id, out);
}
// Whoever holds only the design keeps the whole master alive by this.
uint32_t KMasterDesign::AddRef()
{
    return m_master->AddRef();
}
uint32_t KMasterDesign::Release()
{
    return m_master->Release();
}

}

// If init fails, the local pointer gives its reference back and out stays as it was.
HRESULT createMaster(int index, KPresentation *document, IMaster **out)
{
    const auto master = zbase::adoptPtr<IMaster>(new KMaster(document));
    const HRESULT hr = static_cast<KMaster *>(master.get())->init(CategoryMaster, index);
    return SUCCEEDED(hr) ? handOut(master.get(), out) : hr;
}

// Adds the design to what a query can find. It is a member, not a base, so its own address must go
// out. The caller has to set out to null before, since whatever else is in there counts as found.
// No reference is taken here.
bool KMaster::queryFace(const GUID &id, void **out)
{
    if (id == iidOf<IDesign>())
        *out = &m_design;
    return *out != nullptr;
}

// Layouts count too, as the visitor lists each master together with its own.
HRESULT KMaster::getIndex(int *out)
{
    *out = KCoreMasterBaseVisitor(m_presentation).getMasterBaseIndex(this);
    return S_OK;
}

HRESULT KMaster::remove()
{
    return canEdit() ? m_presentation->designs()->removeDesign(this) : E_ACCESSDENIED;
}

// The theme's name comes first, and the record is asked only if no theme can be had. A theme
// without a name therefore gives E_FAIL, even if the record has one.
HRESULT KMaster::getName(const WCHAR **out)
{
    tv_stdptr<ITheme> theme;
    *out = SUCCEEDED(getTheme(theme.put())) ? theme->name() : record()->textProperty(DKSlideMaster::Name);
    return *out ? S_OK : E_FAIL;
}

HRESULT KMaster::setName(const WCHAR *name)
{
    // Comes before the comparison, so where editing isn't allowed even the present name is
    // refused.
    if (!canEdit())
        return E_ACCESSDENIED;
    tv_stdptr<ITheme> theme, renamed;
    const WCHAR *now = nullptr;
    // An unchanged name ends here, which spares a copy of the theme. The texts are compared, as
    // equal names may have different pointers.
    if (SUCCEEDED(getName(&now)) && toQString(now) == toQString(name))
        return S_OK;
    if (FAILED(getTheme(theme.put())))
        return record()->setTextProperty(DKSlideMaster::Name, name);
    // The theme in use isn't touched: a copy gets the new name and takes its place. If copying
    // fails, the old name stays.
    const HRESULT hr = theme->Clone(renamed.put());
    if (FAILED(hr))
        return hr;
    renamed->setName(name);
    return setTheme(renamed.get());
}

/// Layouts that had one before follow that of the master now, and may be white where the master is dark.
static void keepHeaderFooterSeen(ISlideBase *master, PlaceholderType type)
{
    std::vector<ISlideBase *> pages = followingSlides(master);
    pages.insert(pages.begin(), master);
    for (ISlideBase *page : pages) {
        // Pages that aren't masters of some kind, and those without a placeholder of this type,
        // are passed over.
        if (const VynIndividualShape *own = page->isMasterKind() ? GetPlaceholderShape(page, type) : nullptr)
            keepNewWordsSeen(page, own);
    }
}

// Gives null for types that a master doesn't take, and also for one it has already, so this never
// makes a second of a type. The flag for vertical text is ignored.
VynIndividualShape *KMaster::addPlaceholder(PlaceholderType type, bool)
{
    switch (type) {
    case PlaceholderTitle:
    case PlaceholderBody:
    case PlaceholderDate:
    case PlaceholderSlideNumber:
    case PlaceholderFooter:
        if (GetPlaceholderShape(this, type))
            return nullptr;
        KVynObjectCreator::addMasterPlaceholder(this, type);
        // Only now, as the placeholder is looked up on the master itself, too.
        if (isHeaderFooterType(type))
            keepHeaderFooterSeen(this, type);
        return GetPlaceholderShape(this, type);
    default:
        return nullptr;
    }
}

int KMaster::isUsed()
{
    return hasSlides(this);
}

ISlideLayout *KMaster::findMatchLayout(ISlideLayout *layout)
{
    // Read anew from the document, so it knows layouts added since the last call. The entry points
    // into the visitor and must not outlive it.
    const KCoreMasterBaseVisitor visitor(m_presentation);
    const auto entry = visitor.find(this);
    // A master that isn't in the document gives end(), which must not be dereferenced, so this is
    // asked first.
    return entry == visitor.end() || !layout ? nullptr : entry->findMatchLayout(layout);
}

/// Everything below the slide shows the colours of its master again.
static void clearColorSchemes(ISlideBase *slide)
{
    // Goes down through followers of followers, so slides below a layout are reached, too. This
    // relies on no page following itself, not even by way of others.
    for (ISlideBase *follower : followingSlides(slide)) {
        follower->setColorSchemeData(nullptr);
        clearColorSchemes(follower);
    }
}

HRESULT KMaster::applyColorSchemeData(IColorSchemeData *data)
{
    if (!canEdit())
        return E_ACCESSDENIED;
    // Refused before anything is cleared, or else the followers would lose their colours for a
    // call that sets none.
    if (!data)
        return E_INVALIDARG;
    clearColorSchemes(this);
    return setColorSchemeData(data);
}

HRESULT KMaster::getTags(IKTags **out, bool create)
{
    // E_FAIL stands for no tags yet, and only that leads on to making some.
    const HRESULT hr = handOut(record()->objectProperty<IKTags>(DKSlideMaster::Tags), out, E_FAIL);
    if (hr != E_FAIL || !create)
        return hr;
    const HRESULT made = _Dg_CreateTags(getGlobalData(), out);
    // New tags must go into the record as well, otherwise the next call would make others.
    return SUCCEEDED(made) ? setTags(*out) : made;
}

// --- The design

HRESULT KMasterDesign::addTitleMaster(ISlideLayout **out)
{
    tv_stdptr<ISlideLayout> layout;
    // The layout is in the document from here on, so the steps below change a page that others can
    // see.
    const HRESULT hr = createSlideLayout(-1, m_master->m_presentation, m_master, layout.put());
    if (FAILED(hr))
        return hr;
    layout->setSlideLayoutType(LayoutTitle);
    // What isn't a placeholder decides the flag below: one line or picture on the master makes it
    // false, while a master with placeholders alone gets true.
    const auto others
        = collectSlideShapes(m_master, [](const drawing::AbstractShape *shape) { return !shape->isPlaceholder(); });
    layout->setLayoutFlag(others.empty());
    layout->setValueA(0);
    layout->setName(NamedText("Title Slide").characters());
    return handOut(layout.get(), out);
}

// The reference that getTitleMaster gives is released on return, so the question costs the caller
// nothing.
int KMasterDesign::hasTitleMaster()
{
    tv_stdptr<ISlideLayout> layout;
    return SUCCEEDED(getTitleMaster(layout.put()));
}

HRESULT KMasterDesign::getTitleMaster(ISlideLayout **out)
{
    const KCoreMasterBaseVisitor visitor(m_master->m_presentation);
    const auto entry = visitor.find(m_master);
    return handOut(entry == visitor.end() ? nullptr : entry->findLayoutByType(LayoutTitle), out, E_FAIL);
}

// The design to delete need not be this one, as only the presentation is taken from here. Whatever
// answers to IDesign will do.
HRESULT KMasterDesign::deleteDesign(IUnknown *master)
{
    const auto design = zbase::queryInterface<IDesign>(master);
    return design ? m_master->m_presentation->designs()->deleteDesign(design.get()) : E_FAIL;
}

// Lends the pointer without counting it, whereas getSlideMaster gives a reference that the caller
// must release.
IMaster *KMasterDesign::slideMaster()
{
    return m_master;
}

HRESULT KMasterDesign::getSlideMaster(IMaster **out)
{
    return handOut<IMaster>(m_master, out);
}

HRESULT KMasterDesign::getPreserved(int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = m_master->record()->intProperty(DKSlideMaster::Preserved);
    return S_OK;
}

HRESULT KMasterDesign::setPreserved(int preserved)
{
    return m_master->canEdit() ? m_master->record()->setIntProperty(DKSlideMaster::Preserved, preserved) : E_ACCESSDENIED;
}

HRESULT KMasterDesign::getDesignTextStyles(IKTextStyles **out)
{
    return handOut(m_master->getMasterDataLink(), out);
}

HRESULT KMasterDesign::getName(const WCHAR **out)
{
    return m_master->getName(out);
}

HRESULT KMasterDesign::setName(const WCHAR *name)
{
    return m_master->setName(name);
}

// The document layer's own index, unlike that of the master, which comes from the visitor's list.
// A master in no document has -1, which is written to out and reported as E_FAIL.
HRESULT KMasterDesign::getIndex(int *out)
{
    *out = KCoreMasterBaseVisitor::getIndexInContainer(m_master);
    return *out < 0 ? E_FAIL : S_OK;
}

// The former object loses the reference held here, so null just lets go of it.
HRESULT KMasterDesign::setAttachedObject(IUnknown *object)
{
    m_attachedObject = object;
    return S_OK;
}

HRESULT KMasterDesign::getAttachedValue(int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = m_attachedValue;
    return S_OK;
}

HRESULT KMasterDesign::setAttachedValue(int value)
{
    if (!m_master->canEdit())
        return E_ACCESSDENIED;
    m_attachedValue = value;
    return S_OK;
}

// The theme belongs to the master, whose name is read from it: a new theme may thus rename the
// design.
HRESULT KMasterDesign::setTheme(ITheme *theme)
{
    return m_master->setTheme(theme);
}

HRESULT KMasterDesign::getTheme(ITheme **out)
{
    return m_master->getTheme(out);
}
