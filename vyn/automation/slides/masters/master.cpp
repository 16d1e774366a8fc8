/*
 * Wraps masters and custom layouts for scripts. What both share stands in the template
 * KApiMasterBase, which gets at the page anew in each call. A master leaves deletion and moving to
 * its design, and hands out separate objects for colours, text styles, theme, layouts and tags. A
 * layout finds its master through getFollowedSlide and goes by that master's list for its number
 * and for the check of a new name.
 */
#include "vyn/automation/slides/masters/master.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "vyn/automation/presentation/tags.h"
#include "vyn/automation/slides/masters/custom_layouts.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/masters/office_theme.h"
#include "vyn/automation/slides/masters/text_styles.h"
#include "vyn/interaction/painter/slide_format.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_resize.h"

using zbase::tv_stdptr;

// A null master gives E_FAIL and a null out E_INVALIDARG, so callers such as
// KVDesign::get_SlideMaster can pass on a lookup that found nothing.
HRESULT createMasterObject(IKCoreObject *parent, IMasterBase *master, vynoldapi::_Master **out)
{
    if (!out || !master)
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVMaster>::create();
    object->init(parent, master);
    *out = object;
    return S_OK;
}

HRESULT createCustomLayoutObject(IKCoreObject *parent, ISlideLayout *layout, vynoldapi::CustomLayout **out)
{
    if (!out || !layout)
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVCustomLayout>::create();
    object->init(parent, layout);
    *out = object;
    return S_OK;
}

// ---- Both ----

template <class Interface> HRESULT KApiMasterBase<Interface>::getSide(float *result, qreal (QSizeF::*side)() const) const
{
    ISlideBase *own = this->page().get();
    if (!own)
        return E_FAIL;
    const int category = own->getCategory();
    // Masters of notes and handouts are measured by the notes page, whose size is separate from
    // that of the slides.
    const bool isOfNotes = category == CategoryNotesMaster || category == CategoryHandoutMaster;
    const QSizeF size = isOfNotes ? notesSize(own->getPresentation()) : slideSize(own->getPresentation());
    return answer(result, (size.*side)() / TwipsPerPoint);
}

template <class Interface> HRESULT KApiMasterBase<Interface>::get_Design(vynoldapi::Design **result)
{
    ISlideBase *own = this->page().get();
    auto *layout = dynamic_cast<ISlideLayout *>(own);
    // A layout answers the design of the master it follows. A page that is neither, such as a
    // notes master, fails the cast, and createDesign turns the null into E_FAIL.
    return createDesign(this->GetParent(), dynamic_cast<IMaster *>(layout ? layout->getFollowedSlide() : own), result);
}

template <class Interface> HRESULT KApiMasterBase<Interface>::get_ID(int32_t *result)
{
    ISlideBase *own = this->page().get();
    int id = 0;
    return own && SUCCEEDED(own->getSlideId(&id)) ? answer(result, id) : E_FAIL;
}

template <class Interface> HRESULT KApiMasterBase<Interface>::get_MasterBaseIndex(int32_t *result)
{
    auto *own = this->page().template as<IMasterBase>();
    if (!own)
        return E_FAIL;
    const KCoreMasterBaseVisitor all(own->getPresentation());
    const int index = all.getMasterBaseIndex(own);
    // An index that isn't below the count is taken as not found. Layouts are counted, too, so the
    // answer is the number that KVDesigns::GeneralMasterItem takes.
    return index < all.getAllMasterBaseCount() ? answer(result, index + 1) : E_FAIL;
}

template <class Interface> HRESULT KApiMasterBase<Interface>::Select()
{
    ISlideBase *own = this->page().get();
    return own ? showMasters({ own }) : E_FAIL;
}

template <class Interface> HRESULT KApiMasterBase<Interface>::Copy()
{
    ISlideBase *own = this->page().get();
    return own ? copyPages({ own }) : E_FAIL;
}

template <class Interface> HRESULT KApiMasterBase<Interface>::PickUpFormat()
{
    ISlideBase *own = this->page().get();
    if (own)
        copySlideFormat(own);
    return own ? S_OK : E_FAIL;
}

template <class Interface> HRESULT KApiMasterBase<Interface>::ApplyFormat()
{
    return applyPickedUpFormat({ this->page() });
}

// The bodies of the template stand in this source file, so it has to be instantiated here; a
// further interface would need a line of its own to link.
template class KApiMasterBase<vynoldapi::_Master>;
template class KApiMasterBase<vynoldapi::CustomLayout>;

// ---- Masters ----

HRESULT KVMaster::Delete()
{
    // The rules of KVDesign::Delete hold here as well: the last design stays, and slides change to
    // another one first. A master for notes or handouts has no design and fails in get_Design.
    tv_stdptr<vynoldapi::Design> design;
    const HRESULT hr = get_Design(design.put());
    return SUCCEEDED(hr) ? design->Delete() : hr;
}

HRESULT KVMaster::MoveTo(int32_t toPos)
{
    tv_stdptr<vynoldapi::Design> design;
    const HRESULT hr = get_Design(design.put());
    return SUCCEEDED(hr) ? design->MoveTo(toPos) : hr;
}

HRESULT KVMaster::get_ColorScheme(vynoldapi::ColorScheme **result)
{
    return createColorScheme(this, { page() }, result);
}

HRESULT KVMaster::put_ColorScheme(vynoldapi::ColorScheme *value)
{
    return change("put_ColorScheme", [&](ISlideBase *) { return applyColorScheme({ page() }, value); });
}

HRESULT KVMaster::get_TextStyles(vynoldapi::TextStyles **result)
{
    return createTextStyles(this, page(), result);
}

HRESULT KVMaster::get_Theme(oldapi::ZavOfficeTheme **result)
{
    return createOfficeTheme(this, page(), result);
}

HRESULT KVMaster::get_CustomLayouts(vynoldapi::CustomLayouts **result)
{
    auto *own = page().as<IMaster>();
    if (!own || !result)
        return own ? E_INVALIDARG : E_FAIL;
    auto *layouts = zbase::KComObject<KVSlideLayouts>::create();
    // The list needs this object as its parent, because it takes the parent's parent for the
    // layout objects it creates.
    layouts->init(this, own);
    *result = layouts;
    return S_OK;
}

HRESULT KVMaster::get_Index(int32_t *result)
{
    auto *own = page().as<IMaster>();
    int count = 0;
    if (!own) // there is one for notes, and one for handouts
        return page().get() ? answer(result, 1) : E_FAIL;
    IDesigns *designs = own->getPresentation()->designs();
    designs->getCount(&count);
    for (int i = 0; i < count; ++i) {
        if (designs->masterItem(i) == own)
            return answer(result, i + 1);
    }
    return E_FAIL;
}

HRESULT KVMaster::get_Tags(vynoldapi::Tags **result)
{
    const tv_stdptr<IMaster> own = page().as<IMaster>();
    // The lambda holds the smart pointer by value, so the master lives as long as a copy of the
    // lambda does.
    return own ? createTags(
               this, page().model(), [own](IKTags **out, bool create) { return own->getTags(out, create); }, result)
               : E_FAIL;
}

// ---- Layouts ----

HRESULT KVCustomLayout::put_Name(BSTR value)
{
    return change<ISlideLayout>(
        "put_Name",
        [&](ISlideLayout *own) {
            const QString name = bstrToQString(value);
            auto *master = dynamic_cast<IMaster *>(own->getFollowedSlide());
            for (int i = 0; master && i < master->followLayoutCount(); ++i) {
                ISlideLayout *other = master->followLayout(i);
                const WCHAR *taken = nullptr;
                // Names must differ within one master, but not between masters. The layout itself
                // is left out, so its present name can be set again, and an empty name is not
                // compared.
                if (other != own && SUCCEEDED(other->getName(&taken)) && !name.isEmpty() && toQString(taken) == name)
                    return E_INVALIDARG;
            }
            return own->setName(wstr(name));
        },
        value);
}

HRESULT KVCustomLayout::Delete()
{
    // A layout in use is refused, in contrast to a design, whose slides are moved to another one.
    return change<ISlideLayout>(
        "Delete", [](ISlideLayout *own) { return own->isUsed() ? E_ACCESSDENIED : own->remove(); });
}

HRESULT KVCustomLayout::get_Index(int32_t *result)
{
    auto *own = page().as<ISlideLayout>();
    auto *master = own ? dynamic_cast<IMaster *>(own->getFollowedSlide()) : nullptr;
    // The answer is the number that KVSlideLayouts::Item takes. Without a master the loop doesn't
    // run, and E_FAIL follows.
    for (int i = 0; master && i < master->followLayoutCount(); ++i) {
        if (master->followLayout(i) == own)
            return answer(result, i + 1);
    }
    return E_FAIL;
}
