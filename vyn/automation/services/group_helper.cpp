/*
 * Answers scripts about layouts, designs, animation schemes, sounds and remembered effects, and
 * applies schemes and sounds. The helper object made at the end has no fields of its own: its
 * calls look things up afresh in the layout catalogue, the template pool, the store of recent
 * choices or the active presentation, so an index holds only until those change. Groups and their
 * entries count from 0 in the helper, while the catalogue objects it hands out through get_Layouts
 * count from 1. Answers made of several numbers go out as one list in a VARIANT.
 */
#include "vyn/automation/services/group_helper.h"

#include "core/base/answer.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/animation/presets/animation_schemes.h"
#include "vyn/animation/presets/recently_used.h"
#include "vyn/animation/timing/sound_list.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/automation/services/value_list.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/layout_catalogue.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

namespace {

// One catalogue entry as a script object. It copies nothing and reads through m_layout, so init
// has to run before the first getter, which would otherwise follow a null pointer.
class Layout : public KCoreObject<vynoldapi::CatalogueLayout> {
    Z_MAP_BEGIN(Layout)
    Z_ITEM(vynoldapi::CatalogueLayout)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const ::CatalogueLayout *layout)
    {
        m_layout = layout;
        _Create(parent->GetApplication(), parent);
    }
    HRESULT get_Id(int32_t *result) override { return answer(result, m_layout->id); }
    HRESULT get_Name(BSTR *result) override { return answer(result, m_layout->name.text()); }
    HRESULT get_Group(BSTR *result) override { return answer(result, layoutGroupName(m_layout->group)); }
    HRESULT get_PlaceholderCount(int32_t *result) override { return answer(result, int32_t(m_layout->placeholders.size())); }
    HRESULT PlaceholderType(int32_t index, int32_t *result) override
    {
        const CataloguePlaceholder *own = at(index);
        return own ? answer(result, own->type) : DISP_E_BADINDEX;
    }
    HRESULT PlaceholderPlace(int32_t index, VARIANT *result) override
    {
        // A null result is reported ahead of a bad index. The four numbers are left, top, width
        // and height, not the right and bottom edges.
        const CataloguePlaceholder *own = at(index);
        if (!result || !own)
            return result ? DISP_E_BADINDEX : E_INVALIDARG;
        return listOfNumbers({ own->place.left(), own->place.top(), own->place.width(), own->place.height() }, result);
    }

private:
    // Scripts count placeholders from 1: with three of them, 1 gives element 0, 3 gives element 2,
    // and 0 or 4 give null, which the callers turn into DISP_E_BADINDEX.
    const CataloguePlaceholder *at(int32_t index) const
    {
        return index >= 1 && index <= int32_t(m_layout->placeholders.size()) ? &m_layout->placeholders[size_t(index - 1)] : nullptr;
    }

    // Not owned. It points into the catalogue itself, so the entry has to outlive this object.
    const ::CatalogueLayout *m_layout = nullptr;
};

// A view of the whole catalogue without data of its own. Each successful Item or Find makes a new
// Layout, so compare layouts by Id, not by object.
class Layouts : public KNumberedItems<vynoldapi::LayoutCatalogue> {
    Z_MAP_BEGIN(Layouts)
    Z_ITEM(vynoldapi::LayoutCatalogue)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Count(int32_t *result) override { return answer(result, int32_t(layoutCatalogue().size())); }
    HRESULT Item(int32_t index, vynoldapi::CatalogueLayout **result) override
    {
        return give(index >= 1 && index <= int32_t(layoutCatalogue().size()) ? &layoutCatalogue()[size_t(index - 1)] : nullptr, result);
    }
    // A null from the search ends as DISP_E_BADINDEX in give, just like an index out of range in
    // Item.
    HRESULT Find(int32_t id, vynoldapi::CatalogueLayout **result) override { return give(findCatalogueLayout(id), result); }

private:
    HRESULT give(const ::CatalogueLayout *layout, vynoldapi::CatalogueLayout **result)
    {
        if (!result || !layout)
            return result ? DISP_E_BADINDEX : E_INVALIDARG;
        auto *object = zbase::KComObject<Layout>::create();
        // The new layout takes its application from this collection, which therefore needs its own
        // _Create first.
        object->init(this, layout);
        *result = object;
        return S_OK;
    }
};

// ---- Groups ----

HRESULT answerPair(VARIANT *result, int32_t first, int32_t second)
{
    // The numbers keep their order: group or category first, then the place within it.
    return listOfNumbers({ first, second }, result);
}

/// Of the layouts in one group, in the order of the catalogue.
std::vector<const ::CatalogueLayout *> layoutsOf(int group)
{
    std::vector<const ::CatalogueLayout *> found;
    for (const ::CatalogueLayout &layout : layoutCatalogue()) {
        // Groups from outside start at 0 and the catalogue's at Text, hence the shift. An unknown
        // group matches nothing and gives an empty list. The loop goes by reference because the
        // addresses kept here must be those of the catalogue's entries, not of copies.
        if (layout.group == group + CatalogueLayout::Text)
            found.push_back(&layout);
    }
    return found;
}

// Calls that need the active presentation look it up each time. Without one, the count of designs
// in use is 0, and ApplyScheme and PreviewAnimation answer E_FAIL.
class KVGroupHelper : public KCoreObject<vynoldapi::GroupHelper> {
    Z_MAP_BEGIN(KVGroupHelper)
    Z_ITEM(vynoldapi::GroupHelper)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Layouts(vynoldapi::LayoutCatalogue **result) override
    {
        if (!result)
            return E_INVALIDARG;
        auto *layouts = zbase::KComObject<Layouts>::create();
        layouts->_Create(GetApplication(), this);
        *result = layouts;
        return S_OK;
    }

    // Other serves as the number of groups, the same bound that FindLayout uses: groups run from 0
    // to Other - 1.
    HRESULT GetLayoutGroupCount(int32_t *result) override { return answer<int32_t>(result, CatalogueLayout::Other); }
    HRESULT GetLayoutGroupName(int32_t group, BSTR *result) override
    {
        const QString name = layoutGroupName(group + CatalogueLayout::Text);
        // An empty name is the sign of an unknown group.
        return name.isEmpty() ? DISP_E_BADINDEX : answer(result, name);
    }
    // An unknown group counts 0 layouts and is no error, unlike in GetLayoutGroupName.
    HRESULT GetLayoutCount(int32_t group, int32_t *result) override { return answer(result, int32_t(layoutsOf(group).size())); }
    HRESULT GetLayoutName(int32_t group, int32_t index, BSTR *result) override
    {
        const ::CatalogueLayout *layout = layoutAt(group, index);
        return layout ? answer(result, layout->name.text()) : DISP_E_BADINDEX;
    }
    HRESULT GetLayoutId(int32_t group, int32_t index, int32_t *result) override
    {
        const ::CatalogueLayout *layout = layoutAt(group, index);
        return layout ? answer(result, int32_t(layout->id)) : DISP_E_BADINDEX;
    }
    HRESULT FindLayout(int32_t id, VARIANT *result) override
    {
        // Goes through the groups in order and stops at the first match. A layout that is third in
        // the second group gives 1, 2, which GetLayoutName takes as they are. An id found nowhere
        // gives the pair -1, -1 instead of an error code.
        for (int group = 0; group < CatalogueLayout::Other; ++group) {
            const auto all = layoutsOf(group);
            const auto found = std::find_if(all.begin(), all.end(), [id](const ::CatalogueLayout *layout) { return layout->id == id; });
            if (found != all.end())
                return answerPair(result, group, int32_t(found - all.begin()));
        }
        return answerPair(result, -1, -1);
    }

    // Places beyond the end mean the first design.
    HRESULT GetDesignCount(int32_t category, int32_t *result) override
    {
        // UsedHere has to be handled first: these designs come from the presentation, not from the
        // pool, and isCategory doesn't accept them.
        if (category == KVDesignTemplatePool::UsedHere) {
            const tv_stdptr<vynoldapi::Designs> designs = designsHere();
            return answer(result, designs ? int32_t(designs->GetCount()) : 0);
        }
        return isCategory(category) ? answer(result, int32_t(templates(category).size())) : E_INVALIDARG;
    }
    HRESULT GetDesignName(int32_t category, int32_t index, BSTR *result) override
    {
        // Without an active presentation designs stays null for UsedHere too. The call then falls
        // through to templateAt, which refuses that category, and ends in E_INVALIDARG.
        const tv_stdptr<vynoldapi::Designs> designs = category == KVDesignTemplatePool::UsedHere ? designsHere() : nullptr;
        if (designs) {
            tv_stdptr<vynoldapi::Design> design;
            // Item counts from 1, so 1 is added after the index is brought into range. With three
            // designs, index 2 asks for Item(3), and index 7 becomes 0 and asks for Item(1).
            const HRESULT hr = designs->Item(KVariant(clamped(index, int(designs->GetCount())) + 1), design.put());
            return FAILED(hr) ? hr : design->get_Name(result);
        }
        KVDesignTemplate *file = templateAt(category, index);
        return file ? answer(result, file->name()) : E_INVALIDARG;
    }
    HRESULT GetDesignPath(int32_t category, int32_t index, BSTR *result) override
    {
        // Only templates of the pool have a path here, so UsedHere gives E_INVALIDARG.
        KVDesignTemplate *file = templateAt(category, index);
        return file ? answer(result, file->path()) : E_INVALIDARG;
    }

    HRESULT GetSchemeCount(int32_t category, int32_t *result) override
    {
        return category < 0 || category >= SchemeCategories ? E_INVALIDARG : answer(result, int32_t(schemesOf(category).size()));
    }
    HRESULT GetSchemeId(int32_t category, int32_t index, int32_t *result) override
    {
        // A bad category gives an empty list, so it ends in DISP_E_BADINDEX here, where
        // GetSchemeCount says E_INVALIDARG.
        const QVector<int> schemes = schemesOf(category);
        return index < 0 || index >= schemes.size() ? DISP_E_BADINDEX : answer(result, int32_t(schemes[index]));
    }
    HRESULT GetSchemeName(int32_t category, int32_t index, BSTR *result) override
    {
        int32_t scheme = 0;
        // GetSchemeId does the range checks, and its error goes on to the caller unchanged.
        const HRESULT hr = GetSchemeId(category, index, &scheme);
        return FAILED(hr) ? hr : answer(result, animationSchemeName(scheme));
    }
    HRESULT GetSchemeTip(int32_t category, int32_t index, BSTR *result) override
    {
        int32_t scheme = 0;
        const HRESULT hr = GetSchemeId(category, index, &scheme);
        return FAILED(hr) ? hr : answer(result, animationSchemeTip(scheme));
    }
    HRESULT LocateScheme(int32_t id, BOOL fromRecent, VARIANT *result) override
    {
        // Stands for both category and index when the recent schemes don't hold the id. A miss in
        // the fixed categories is E_INVALIDARG instead.
        constexpr int Nowhere = 255;
        // Looks either in category 0 alone or in 1 to 4, never in both. With fromRecent off, id 20
        // is found in category 3, which starts at 14, and gives 3, 6.
        for (int category = fromRecent ? 0 : 1; category < (fromRecent ? 1 : SchemeCategories); ++category) {
            const int index = schemesOf(category).indexOf(id);
            if (index >= 0)
                return answerPair(result, category, index);
        }
        return fromRecent ? answerPair(result, Nowhere, Nowhere) : E_INVALIDARG;
    }
    HRESULT AddRecentScheme(int32_t id) override
    {
        // AnimationSchemeCount itself is a valid id, as in the last range of schemesOf.
        if (id < 0 || id > AnimationSchemeCount)
            return E_INVALIDARG;
        RecentlyUsedStore::instance().addRecentScheme(id);
        return S_OK;
    }
    HRESULT ApplyScheme(int32_t id) override;
    HRESULT PreviewAnimation() override
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        return presentation ? presentation->runSlidePreview() : E_FAIL;
    }

    HRESULT GetSoundNames(VARIANT *result) override
    {
        // One holder serves the whole loop, so count and names come from the same list. A name's
        // place in the answer is the index that ApplySound takes.
        const SoundListHolder sounds = soundsHere();
        QStringList names;
        for (int i = 0; i < sounds.count(); ++i)
            names.append(sounds.name(i));
        return listOf(names, result);
    }
    HRESULT GetSoundName(int32_t index, BSTR *result) override
    {
        const QString name = soundsHere().name(index);
        return name.isEmpty() ? DISP_E_BADINDEX : answer(result, name);
    }
    HRESULT GetSoundIndex(vynoldapi::SoundEffect *effect, int32_t *result) override
    {
        int32_t type = 0;
        zbase::tv_bstr name;
        const HRESULT hr = effect ? effect->get_Type(&type) : E_INVALIDARG;
        // Types other than Plays are their own index in the list, with anything below -1 raised to
        // -1. Only Plays needs the search by name further down.
        if (FAILED(hr) || type != KEzuSoundEffect::Plays)
            return FAILED(hr) ? hr : answer(result, int32_t(qMax(-1, type)));
        effect->get_Name(name.put());
        return answer(result, int32_t(soundsHere().findByName(name.toQString())));
    }
    HRESULT ApplySound(vynoldapi::SoundEffect *effect, int32_t index) override
    {
        const SoundListHolder sounds = soundsHere();
        constexpr size_t Applause = 9; // for who has no wish
        // Comes before the range check, so that the check also covers the place found here.
        if (index < 0)
            index = sounds.findByName(builtInSounds()[Applause].name.text());
        if (!effect || index < 0 || index >= sounds.count())
            return effect ? DISP_E_BADINDEX : E_INVALIDARG;
        // Entries before FirstSound are types and not sounds, and the index is passed on as the
        // type. This is the reverse of what GetSoundIndex does.
        if (index < SoundListHolder::FirstSound)
            return effect->put_Type(index);
        if (index < sounds.otherSound())
            return effect->put_Name(zbase::tv_bstr(sounds.name(index)).get());
        // Only the entries from otherSound on get here, and they ask the user for a file. If no
        // path comes back, the effect stays as it was and the answer is S_FALSE.
        const QString path = chooseAnyFile(KVApplication::getInstance(), sounds.name(index));
        return path.isEmpty() ? S_FALSE : effect->ImportFromFile(zbase::tv_bstr(path).get());
    }

    HRESULT GetEffects(BOOL fixed, VARIANT *result) override
    {
        const RecentlyUsedStore &store = RecentlyUsedStore::instance();
        // A flat list of kind and number in turn: two effects give four numbers, so the caller
        // reads it in steps of two.
        std::vector<int32_t> numbers;
        for (const EffectCatalogueEntry *effect : fixed ? store.fixedEffects() : store.recentEffects())
            numbers.insert(numbers.end(), { effect->kind, effect->number });
        return listOfNumbers(numbers, result);
    }
    HRESULT AddEffect(int32_t category, int32_t type, BOOL fixed) override
    {
        // Only effects that the catalogue knows can be remembered, as the store is given the
        // catalogue's entry and not the two numbers.
        const EffectCatalogueEntry *effect = findEffectCatalogueEntry(category, type);
        if (!effect)
            return E_INVALIDARG;
        if (fixed)
            RecentlyUsedStore::instance().addFixedEffect(effect);
        else
            RecentlyUsedStore::instance().addRecentEffect(effect);
        return S_OK;
    }
    HRESULT RemoveFixedEffect(int32_t category, int32_t type) override
    {
        // An effect unknown to the catalogue is passed over, and the answer is S_OK all the same.
        if (const EffectCatalogueEntry *effect = findEffectCatalogueEntry(category, type))
            RecentlyUsedStore::instance().removeFixedEffect(effect);
        return S_OK;
    }

private:
    // Category 0 for the recent schemes and four fixed ranges. The table in schemesOf needs one
    // entry more than this, so change both together.
    static constexpr int SchemeCategories = 5;

    static const ::CatalogueLayout *layoutAt(int group, int index)
    {
        const auto all = layoutsOf(group);
        // The list is gone after the return, but the pointer remains good because it leads into
        // the catalogue.
        return index >= 0 && index < int(all.size()) ? all[size_t(index)] : nullptr;
    }
    static SoundListHolder soundsHere()
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        return SoundListHolder(presentation ? presentation->coreDocument() : nullptr);
    }

    static bool isCategory(int category) { return category == KVDesignTemplatePool::Recent || category == KVDesignTemplatePool::Available; }
    // Goes back to the first place and not to the nearest: index 7 of 3 gives 0, not 2. It gives 0
    // for an empty list as well, so templateAt tests for that before using it.
    static int clamped(int index, int count) { return index >= 0 && index < count ? index : 0; }
    static std::vector<KVDesignTemplate *> templates(int category)
    {
        KVDesignTemplatePool &pool = KVDesignTemplatePool::instance();
        // Whatever isn't Recent gets the available templates, so ask isCategory first.
        return category == KVDesignTemplatePool::Recent ? pool.recent() : pool.available();
    }
    static KVDesignTemplate *templateAt(int category, int index)
    {
        // Null means an unknown category or an empty list. A bad index alone gives the first
        // template.
        const std::vector<KVDesignTemplate *> all = isCategory(category) ? templates(category) : std::vector<KVDesignTemplate *>();
        return all.empty() ? nullptr : all[size_t(clamped(index, int(all.size())))];
    }
    static tv_stdptr<vynoldapi::Designs> designsHere()
    {
        tv_stdptr<vynoldapi::Designs> designs;
        if (KVPresentation *presentation = KVApplication::getInstance()->activePresentation())
            forScripts(presentation)->get_Designs(designs.put());
        return designs;
    }

    static QVector<int> schemesOf(int category)
    {
        // Category c holds the ids from first[c] up to but not including first[c + 1]: category 1
        // is just 0, category 2 is 1 to 13, category 3 is 14 to 22, and category 4 runs from 23 to
        // AnimationSchemeCount.
        constexpr int first[] = { 0, 0, 1, 14, 23, AnimationSchemeCount + 1 };
        if (category == 0)
            return RecentlyUsedStore::instance().recentSchemes();
        // Has to come before the table is read, as category 5 would reach past its end.
        if (category < 0 || category >= SchemeCategories)
            return {};
        QVector<int> schemes;
        for (int i = first[category]; i < first[category + 1]; ++i)
            schemes.append(i);
        return schemes;
    }
};

HRESULT KVGroupHelper::ApplyScheme(int32_t id)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    auto *window = static_cast<KVDocumentWindow *>(presentation ? presentation->documentWindows()->activeWindow() : nullptr);
    if (!window || !window->selection())
        return E_FAIL;
    const auto apply = [&] {
        // Starts as a failure, so that a selection without slides is reported as one and the
        // scheme isn't remembered as recent.
        HRESULT hr = E_FAIL;
        for (ISlide *slide : window->selection()->GetSelectedSlides()) {
            hr = applyAnimationScheme(slide, id);
            if (FAILED(hr))
                return hr;
        }
        return hr;
    };
    // The lambda holds its variables by reference, so it may only run during this call.
    const HRESULT hr = apiCall(this, static_cast<IKDocument *>(presentation), { "GroupHelper", "ApplyScheme" }, apply, id);
    // Only a scheme that was applied gets among the recent ones.
    return FAILED(hr) ? hr : AddRecentScheme(id);
}

}

IKCoreObject *createGroupHelper(IKCoreObject *parent)
{
    // The parent mustn't be null, as the application is taken from it.
    auto *helper = zbase::KComObject<KVGroupHelper>::create();
    helper->_Create(parent->GetApplication(), parent);
    return helper;
}
