/*
 * Shows slide masters to scripts as designs, singly in KVDesign and as a list in KVDesigns, and
 * brings in masters from template files. Neither class stores design data: a design refers to its
 * master, and the list asks the presentation at each call. Adding, cloning, pasting, loading,
 * moving and renaming run inside a change method, which hands the master or the presentation to a
 * lambda. Masters from a blank or a template file live in a scratch presentation, which must stay
 * open until they have been copied or applied.
 */
#include "vyn/automation/slides/masters/designs.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/application/designs/template_file.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_order.h"

#include <algorithm>

using zbase::tv_stdptr;

// ---- One ----

HRESULT createDesign(IKCoreObject *parent, IMaster *master, vynoldapi::Design **out)
{
    if (!out || !master)
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVDesign>::create();
    object->init(parent, master);
    *out = object;
    return S_OK;
}

void KVDesign::init(IKCoreObject *parent, IMaster *master)
{
    m_master = PageRef(master);
    // A design may come without a parent, and then it has no application either.
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

// Answers the IMaster entry of the interface map, by which Clone gets from a script's design to
// the master behind it. On success, detach leaves the reference with the caller.
HRESULT KVDesign::queryMaster(void **out)
{
    tv_stdptr<IMaster> master = m_master.as<IMaster>();
    *out = master.get();
    return master.detach() ? S_OK : E_NOINTERFACE;
}

// A master that is gone ends in E_FAIL before apiCall. Otherwise the given change runs inside
// apiCall with the master just looked up, and the script's arguments are handed on after it.
template <class Change, class... Arguments>
HRESULT KVDesign::change(const char *method, Change &&change, const Arguments &...arguments)
{
    auto *own = m_master.as<IMaster>();
    return own ? apiCall(
               this, m_master.document(), { "Design", method }, [&] { return change(own); }, arguments...)
               : E_FAIL;
}

HRESULT KVDesign::get_SlideMaster(vynoldapi::_Master **result)
{
    return createMasterObject(GetParent(), m_master.as<IMaster>(), result);
}

HRESULT KVDesign::get_Index(int32_t *result)
{
    auto *own = m_master.as<IMaster>();
    if (!own)
        return E_FAIL;
    const std::vector<IMaster *> all = mastersOf(own->getPresentation());
    return answer(result, std::find(all.begin(), all.end(), own) - all.begin() + 1);
}

HRESULT KVDesign::get_Name(BSTR *result)
{
    auto *own = m_master.as<IMaster>();
    if (!own || !result)
        return own ? E_INVALIDARG : E_FAIL;
    // A design without a name is shown as "Default Design", but nothing is written to the master.
    const QString name = designName(own);
    *result = name.isEmpty() ? SysAllocString(NamedText("Default Design").characters())
                             : bstrFrom(name);
    return S_OK;
}

HRESULT KVDesign::put_Name(BSTR value)
{
    return change(
        "put_Name",
        [&](IMaster *own) {
            const QString name = bstrToQString(value);
            // An empty or taken name is refused with E_INVALIDARG before the master is touched.
            return name.isEmpty() || isDesignNameTaken(name, own) ? E_INVALIDARG : own->setName(value);
        },
        value);
}

HRESULT KVDesign::get_Preserved(oldapi::ZavTriState *result)
{
    auto *own = m_master.as<IMaster>();
    int preserved = 0;
    return own && SUCCEEDED(own->design()->getPreserved(&preserved)) ? answer(result, triState(preserved)) : E_FAIL;
}

HRESULT KVDesign::put_Preserved(oldapi::ZavTriState value)
{
    return change(
        "put_Preserved", [&](IMaster *own) { return own->design()->setPreserved(isOn(value)); }, int32_t(value));
}

HRESULT KVDesign::get_TransientFlag(oldapi::ZavTriState *result)
{
    auto *own = m_master.as<IMaster>();
    int flag = 0;
    return own && SUCCEEDED(own->design()->getAttachedValue(&flag)) ? answer(result, triState(flag)) : E_FAIL;
}

// Unlike put_Preserved, this sets the value directly, outside change and apiCall.
HRESULT KVDesign::put_TransientFlag(oldapi::ZavTriState value)
{
    auto *own = m_master.as<IMaster>();
    return own ? own->design()->setAttachedValue(isOn(value)) : E_FAIL;
}

HRESULT KVDesign::saveAsTemplate(BSTR fileName)
{
    auto *own = m_master.as<IMaster>();
    const QString path = bstrToQString(fileName);
    return !own ? E_FAIL : path.isEmpty() ? E_INVALIDARG : saveDesign(own, path);
}

HRESULT KVDesign::MoveTo(int32_t toPos)
{
    return change(
        "MoveTo",
        [&](IMaster *own) {
            const std::vector<IMaster *> all = mastersOf(own->getPresentation());
            const int from = int(std::find(all.begin(), all.end(), own) - all.begin()), to = listPlace(toPos);
            if (to < 0 || to >= int(all.size()))
                return E_INVALIDARG;
            // The target of move is counted with the design still in the list. Of four designs,
            // moving the first to position 3 gives from 0 and to 2, hence move(0, 3); moving the
            // third to position 1 gives move(2, 0). Its own position changes nothing and answers
            // S_FALSE.
            return to == from ? S_FALSE : own->getPresentation()->designs()->move(from, to > from ? to + 1 : to);
        },
        toPos);
}

HRESULT KVDesign::Delete()
{
    return change("Delete", [](IMaster *own) -> HRESULT {
        const std::vector<IMaster *> all = mastersOf(own->getPresentation());
        // The last design has to stay, as its slides would have no other to go to.
        if (all.size() < 2)
            return E_ACCESSDENIED;
        std::vector<ISlide *> slides = slidesOf(own->getPresentation());
        // Leaves the slides that follow this master; the others must keep their design.
        slides.erase(std::remove_if(slides.begin(), slides.end(), [own](ISlide *slide) { return masterOf(slide) != own; }), slides.end());
        // The comparison serves as an index, false being 0 and true 1: slides go to the first
        // design, or to the second when the first is the one to be deleted. This comes before
        // deleteDesign, so that no slide still uses the design when it goes.
        const HRESULT hr = changeSlideDesign(slides, all[all[0] == own]);
        if (FAILED(hr))
            return hr;
        return own->getPresentation()->designs()->deleteDesign(own->design());
    });
}

// ---- All ----

HRESULT createDesigns(KVPresentation *presentation, vynoldapi::Designs **out)
{
    return createChild<KVDesigns>(presentation, out);
}

HRESULT KVDesigns::get_Count(int32_t *result)
{
    return document() ? answer(result, mastersOf(document()).size()) : E_FAIL;
}

// The index counts from 0 here, unlike in Item. Without a document the master is null, which
// createDesign turns into E_FAIL.
HRESULT KVDesigns::makeItem(int index, IKCoreObject **out)
{
    vynoldapi::Design *design = nullptr;
    const HRESULT hr =
        createDesign(GetParent(), document() ? document()->designs()->masterItem(index) : nullptr, &design);
    *out = design;
    return hr;
}

/// The active one is the design of what people look at.
std::optional<ItemState> KVDesigns::itemState()
{
    std::vector<ISlideBase *> pages;
    if (document()) {
        for (IMaster *master : mastersOf(document()))
            pages.push_back(master);
    }
    return stateOfPages(presentation(), pages);
}

// Text is compared with the names first, and what matches none is read as a number. A design
// called "2" therefore wins over the second one when a script asks for the text "2".
HRESULT KVDesigns::Item(VARIANT index, vynoldapi::Design **result)
{
    const VariantArg argument(index);
    if (!document())
        return E_FAIL;
    for (IMaster *master : mastersOf(document())) {
        if (argument.isText() && designName(master) == toQString(argument.toBstr()))
            return createDesign(GetParent(), master, result);
    }
    IMaster *master = document()->designs()->masterItem(listPlace(argument.toLong()));
    return master ? createDesign(GetParent(), master, result) : DISP_E_BADINDEX;
}

/// Those at the indexes from 1, or all.
static HRESULT rangeOf(IKCoreObject *parent, const std::vector<IMasterBase *> &pages, const VARIANT &index,
    vynoldapi::GeneralMasterRange **result)
{
    std::vector<IMasterBase *> wanted;
    // A missing index gives an empty list here, which leads to all pages below.
    for (const KVariant &one : isMissingVariant(index) ? QVector<KVariant>() : indexesOf(index)) {
        const int number = VariantArg(one).toLong();
        if (number > int(pages.size()))
            return DISP_E_BADINDEX;
        // Zero and negative numbers are passed over. Of three pages, 2 gives the second, and so do
        // 0 and 2 together, while 0 alone leaves wanted empty and so gives all three.
        if (number > 0)
            wanted.push_back(pages[size_t(number) - 1]);
    }
    return result ? createMasterRange(parent, wanted.empty() ? pages : wanted, result) : E_INVALIDARG;
}

HRESULT KVDesigns::MasterRange(VARIANT index, vynoldapi::GeneralMasterRange **result)
{
    if (!document())
        return E_FAIL;
    const std::vector<IMaster *> masters = mastersOf(document());
    return rangeOf(GetParent(), { masters.begin(), masters.end() }, index, result);
}

HRESULT KVDesigns::GeneralMasterRange(VARIANT index, vynoldapi::GeneralMasterRange **result)
{
    if (!document())
        return E_FAIL;
    // The numbers run through masters and layouts alike: a first master with two layouts takes 1
    // to 3, and the next master is 4.
    std::vector<IMasterBase *> pages;
    for (IMaster *master : mastersOf(document())) {
        pages.push_back(master);
        for (int i = 0; i < master->followLayoutCount(); ++i)
            pages.push_back(master->followLayout(i));
    }
    return rangeOf(GetParent(), pages, index, result);
}

// Add and Clone meet here. Valid are -1 and 1 to count + 1: with two designs, 3 still appends.
HRESULT KVDesigns::insert(
    const char *method, IMaster *source, const QString &name, int32_t index, vynoldapi::Design **result)
{
    const int count = document() ? int(mastersOf(document()).size()) : 0;
    if (!source || (index != -1 && (index < 1 || index > count + 1)))
        return E_INVALIDARG;
    tv_stdptr<IMaster> made;
    const HRESULT hr = change(
        { "Designs", method },
        [&](KPresentation *target) {
            // The copy gets its name within the same change, because the name has to be unique
            // among the designs of the target, where the wanted one may be in use.
            const HRESULT copied = copyMaster(source, target, index == -1 ? -1 : index - 1, made.put());
            return SUCCEEDED(copied) ? giveUniqueDesignName(made.get(), name) : copied;
        },
        index);
    if (FAILED(hr))
        return hr;
    selectPages({ made.get() });
    return result ? createDesign(GetParent(), made.get(), result) : hr;
}

HRESULT KVDesigns::Add(BSTR designName, int32_t index, vynoldapi::Design **result)
{
    // The blank presentation owns the master that insert copies, so it must live until that call
    // is over.
    OpenFreePresentationFileHelper blank;
    const HRESULT hr = blank.makeBlank();
    if (FAILED(hr))
        return hr;
    const QString name = bstrToQString(designName);
    const WCHAR *usual = NamedText("Custom Design").characters();
    return insert(
        "Add", blank.document()->designs()->masterItem(0), name.isEmpty() ? toQString(usual) : name, index, result);
}

HRESULT KVDesigns::Clone(vynoldapi::Design *original, int32_t index, vynoldapi::Design **result)
{
    const auto source = zbase::queryInterface<IMaster>(original);
    // The clone starts from the original's name, which insert then makes unique.
    return source ? insert("Clone", source.get(), designName(source.get()), index, result) : E_INVALIDARG;
}

HRESULT KVDesigns::Paste(int32_t index, vynoldapi::Design **result)
{
    // This is the place where the first pasted master will stand, so it also finds the design to
    // answer afterwards. With two designs, -1 and 3 both give 2, the end.
    const int count = document() ? int(mastersOf(document()).size()) : 0, at = index == -1 ? count : listPlace(index);
    if (at < 0 || at > count)
        return E_INVALIDARG;
    const HRESULT hr = change(
        { "Designs", "Paste" }, [&](KPresentation *target) { return pasteMastersFromPackage(vynMimeData::getClipboardMimeData(target), target, at); }, index);
    return SUCCEEDED(hr) && result ? createDesign(GetParent(), document()->designs()->masterItem(at), result) : hr;
}

HRESULT KVDesigns::Load(BSTR templateName, int32_t, vynoldapi::Design **result)
{
    const TemplateFile file(bstrToQString(templateName));
    IMaster *first = nullptr;
    const HRESULT hr = change(
        { "Designs", "Load" },
        [&](KPresentation *) { return loadDesigns(presentation(), file, &first); },
        templateName);
    return SUCCEEDED(hr) && result ? createDesign(GetParent(), first, result) : hr;
}

HRESULT KVDesigns::MasterItem(VARIANT index, vynoldapi::_Master **result)
{
    IMaster *master = document() ? document()->designs()->masterItem(listPlace(VariantArg(index).toLong())) : nullptr;
    return master ? createMasterObject(GetParent(), master, result) : DISP_E_BADINDEX;
}

HRESULT KVDesigns::get_GeneralMasterCount(int32_t *result)
{
    return document() ? answer(result, KCoreMasterBaseVisitor(document()).getAllMasterBaseCount()) : E_FAIL;
}

HRESULT KVDesigns::GeneralMasterItem(VARIANT index, vynoldapi::MasterBase **result)
{
    if (!document() || !result)
        return E_FAIL;
    IMasterBase *found = KCoreMasterBaseVisitor(document()).getMasterBase(listPlace(VariantArg(index).toLong()));
    vynoldapi::_Master *master = nullptr;
    vynoldapi::CustomLayout *layout = nullptr;
    // Layouts and masters need different objects, and each creator fills a pointer of its own
    // interface, hence the two locals. They start as null, so a failed call leaves null in the
    // result. If nothing was found, the cast gives null as well, and DISP_E_BADINDEX follows
    // below.
    if (auto *own = dynamic_cast<ISlideLayout *>(found)) {
        const HRESULT hr = createCustomLayoutObject(GetParent(), own, &layout);
        *result = layout;
        return hr;
    }
    const HRESULT hr = found ? createMasterObject(GetParent(), found, &master) : DISP_E_BADINDEX;
    *result = master;
    return hr;
}

// ---- Templates ----

HRESULT loadDesigns(KVPresentation *presentation, const TemplateFile &source, IMaster **first)
{
    OpenFreePresentationFileHelper file;
    IMaster *shown = nullptr;
    HRESULT hr = readDesigns(file, presentation, source.path(), &shown);
    if (FAILED(hr))
        return hr;
    std::vector<IMaster *> masters = mastersOf(file.document());
    const auto place = std::find(masters.begin(), masters.end(), shown);
    // Brings the shown design to the front while the rest keep their order: A, B, C with C shown
    // becomes C, A, B. The shown one has to be in the list, as place + 1 must not pass its end.
    std::rotate(masters.begin(), place, place + 1);
    *first = nullptr;
    // Each copy goes to the end. The shown design is copied first, so its copy is the one that the
    // caller gets. The first failure stops the loop.
    for (IMaster *master : masters) {
        tv_stdptr<IMaster> copy;
        hr = copyMaster(master, presentation->coreDocument(), -1, copy.put());
        // The name is read from the master in the file and then made unique among the designs
        // already present.
        if (SUCCEEDED(hr))
            hr = giveUniqueDesignName(copy.get(), designName(master));
        if (FAILED(hr))
            return hr;
        *first = *first ? *first : copy.get();
    }
    return S_OK;
}

HRESULT applyTemplate(KVPresentation *presentation, const TemplateFile &source, const DesignUse &use,
    const std::vector<ISlideBase *> &pages, IMaster **used)
{
    if (!presentation || !presentation->coreDocument())
        return E_FAIL;
    // The design that is read belongs to this file, which therefore has to stay open until
    // applyDesign is done with it.
    OpenFreePresentationFileHelper file;
    IMaster *design = nullptr;
    const HRESULT hr = readDesigns(file, presentation, source.path(), &design);
    return SUCCEEDED(hr) ? applyDesign(presentation->coreDocument(), design, use, pages, used) : hr;
}
