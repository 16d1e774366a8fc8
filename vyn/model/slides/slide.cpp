/*
 * Holds a slide, whose properties are in the record m_data and whose shapes are in its tree.
 * createSlide makes it together with its notes page and hands it out only when both are ready. The
 * slide follows a layout, which follows a master: applyLayout sets that link, while
 * addPlaceholder, getMasterDesign and the comparison of color schemes go along it. Hiding, tagging
 * and removing need canEdit and otherwise return E_ACCESSDENIED.
 */
#include "vyn/model/slides/slide.h"

#include "core/drawing/data_mgr.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/document/presentation_host.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/shapes/client_anchors.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/follow_change.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/slide_base_impl.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>

using drawing::AbstractShape;
using zbase::tv_stdptr;
using Data = DKNormalSlideData;

namespace {

class KSlide final : public KSlideBaseImpl<ISlide> {
public:
    explicit KSlide(KPresentation *presentation)
        : KSlideBaseImpl(presentation, createRecord<DKNormalSlideData>(presentation))
    {
    }

    HRESULT init(int category, int index) override;
    HRESULT setFollowId(int id) override { return changeFollowed(this, m_data.get(), id); }
    HRESULT remove() override;
    VynIndividualShape *addPlaceholder(PlaceholderType type, bool vertical) override;

    HRESULT applyLayout(ISlideBase *layout) override;
    HRESULT applyLayoutById(int layoutId) override;
    bool follows(ISlideBase *other) override { return other && other == getFollowedSlide(); }
    HRESULT setLayoutType(int type) override { return KSlideBaseImpl::setLayoutType(type); }
    HRESULT getLayoutType(int *out) override;
    INotesPage *getNotesPage() override { return m_data->objectProperty<INotesPage>(Data::NotesPage); }
    // The last argument is the result when there is no page, so a slide without one is no error
    // here; getTags passes E_FAIL to tell the two cases apart.
    HRESULT queryNotesPage(INotesPage **out) override { return handOut(getNotesPage(), out, S_OK); }
    HRESULT setNotesPage(INotesPage *notes) override;
    bool isColorSchemeSameAsLayout() override;
    bool hasVisibleSound() override;
    bool hasSound() override { return !sounds().empty(); }
    HRESULT collectSounds(std::vector<IKShape *> &out) override;
    bool hasExtension() override { return m_data->objectProperty<IUnknown>(Data::Extension) != nullptr; }
    HRESULT queryExtension(IUnknown **out) override
    {
        return handOut(m_data->objectProperty<IUnknown>(Data::Extension), out);
    }
    HRESULT setExtension(IUnknown *extension) override { return m_data->setObjectProperty(Data::Extension, extension); }
    HRESULT getComments(IComments **out) override { return handOut(m_data->objectProperty<IComments>(Data::Comments), out); }
    HRESULT setValueA(int value) override { return m_data->setIntProperty(Data::ValueA, value); }
    int getValueA() override { return m_data->intProperty(Data::ValueA); }
    HRESULT setValueB(int value) override { return m_data->setIntProperty(Data::ValueB, value); }
    int getValueB() override { return m_data->intProperty(Data::ValueB); }
    HRESULT setValueC(int value) override { return m_data->setIntProperty(Data::ValueC, value); }
    int getValueC() override { return m_data->intProperty(Data::ValueC); }
    bool isHidden() override { return m_data->intProperty(Data::Hidden); }
    HRESULT setHidden(bool hidden) override
    {
        // The host is told only after the property was set, so it finds the new state when it asks
        // the slide. Without a document or host the change stands all the same.
        const HRESULT hr = canEdit() ? m_data->setIntProperty(Data::Hidden, hidden) : E_ACCESSDENIED;
        const VynDocumentLayer *document = getDocumentLayer(getSlideLayer());
        if (SUCCEEDED(hr) && document && document->host())
            document->host()->slideChanged(this); // lists strike its number out
        return hr;
    }
    HRESULT getMasterDesign(IDesign **out) override;
    HRESULT setTags(IKTags *tags) override
    {
        return canEdit() ? m_data->setObjectProperty(Data::Tags, tags) : E_ACCESSDENIED;
    }
    HRESULT getTags(IKTags **out, bool create) override;
    ISlidePersistentApiObj *getPersistentApiObject() override { return m_apiObject.get(); }
    // The slide keeps a reference to the object until another takes its place or the slide goes.
    HRESULT setPersistentApiObject(ISlidePersistentApiObj *object) override
    {
        m_apiObject = object;
        return S_OK;
    }

private:
    // Others may hold the object longer than the slide lives, so it is told. Members go after this
    // body has run, so the pointer is still good here.
    ~KSlide() override
    {
        if (m_apiObject)
            m_apiObject->onSlideDestroyed();
    }
    std::vector<AbstractShape *> sounds();

    tv_stdptr<ISlidePersistentApiObj> m_apiObject;
};

}

// `*out` is null from the start and stays so on each failure, so callers never see a slide without
// its notes page.
HRESULT createSlide(int index, KPresentation *document, ISlide **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    const DocumentStateScope quiet(document);
    const auto slide = zbase::adoptPtr<ISlide>(new KSlide(document));
    HRESULT hr = static_cast<KSlide *>(slide.get())->init(CategorySlide, index);
    tv_stdptr<INotesPage> notes;
    if (SUCCEEDED(hr))
        hr = createNotesPage(index, document, slide.get(), notes.put());
    if (FAILED(hr)) {
        // init may have entered the slide's layer in the document before a later step failed; this
        // takes it out again, before the slide itself goes.
        document->removeSlideLayer(slide.get());
        return hr;
    }
    // Comes after both inits, as it also makes the layer of the notes a child of the slide.
    slide->setNotesPage(notes.get());
    return handOut(slide.get(), out);
}

// The result is that of the base class alone. When the comments can't be made, the slide still
// counts as ready, and getComments finds none.
HRESULT KSlide::init(int category, int index)
{
    const HRESULT hr = KSlideBaseImpl::init(category, index);
    tv_stdptr<KComments> comments;
    if (SUCCEEDED(zav::createAtom(m_data.get(), comments.put(), this)))
        m_data->setObjectProperty(Data::Comments, static_cast<IComments *>(comments.get()));
    return hr;
}

HRESULT KSlide::remove()
{
    if (!canEdit())
        return E_ACCESSDENIED;
    // Without an open step the document's reference may have been the last.
    const tv_stdptr<ISlide> hold(this);
    const HRESULT hr = m_presentation->slides()->remove(this);
    // Marked only once the list has let it go; after a failed removal the slide goes on as before.
    if (SUCCEEDED(hr))
        setDeleted(1);
    return hr;
}

// --- Layout

HRESULT KSlide::applyLayout(ISlideBase *layout)
{
    if (!layout)
        return E_INVALIDARG;
    // Only a layout brings a type along. Any other page is followed just the same, and the slide
    // keeps the type it had.
    if (auto *own = dynamic_cast<ISlideLayout *>(layout))
        setLayoutType(own->slideLayoutType());
    return setFollowId(layout->getSlideLayer()->getSlideId());
}

HRESULT KSlide::applyLayoutById(int layoutId)
{
    // An id that no page has gives E_FAIL; a layer without a slide gets E_INVALIDARG from
    // applyLayout.
    SlideLayer *layout = m_presentation->getSlideById(layoutId);
    return layout ? applyLayout(layout->getSlide()) : E_FAIL;
}

HRESULT KSlide::getLayoutType(int *out)
{
    *out = KSlideBaseImpl::getLayoutType();
    return S_OK;
}

// Adds the placeholder of this type that the layout offers and the slide lacks. Null when the
// slide has as many of them as the layout, or follows nothing. The direction plays no part.
VynIndividualShape *KSlide::addPlaceholder(PlaceholderType type, bool)
{
    // Those for any content state no type; scripts know them as texts or objects.
    const auto placeholdersOf = [type](ISlideBase *page) {
        std::vector<VynIndividualShape *> all = page ? slidePlaceholders(page) : std::vector<VynIndividualShape *>();
        const auto isOther = [type](const VynIndividualShape *shape) {
            // True for those to be dropped: one without a type stays when an object or a body is
            // wanted, and goes for any other type.
            return shape->placeholder()->hasType() ? shape->placeholderType() != type : type != PlaceholderObject && type != PlaceholderBody;
        };
        all.erase(std::remove_if(all.begin(), all.end(), isOther), all.end());
        return all;
    };
    std::vector<VynIndividualShape *> offered = placeholdersOf(getFollowedSlide());
    const std::vector<VynIndividualShape *> own = placeholdersOf(this);
    // Numbers are compared here, not indexes: a slide with 7 and 8 gets nothing more from a layout
    // that offers 1 and 2.
    if (own.size() >= offered.size())
        return nullptr;
    const auto index = [](const VynIndividualShape *shape) { return shape->placeholderValue().index(); };
    // Sorted, so the lowest free index comes first: from 3, 1 and 2, a slide that has 1 gets 2.
    std::sort(offered.begin(), offered.end(), [&](auto *a, auto *b) { return index(a) < index(b); });
    const auto missing = std::find_if(offered.begin(), offered.end(), [&](auto *candidate) {
        return std::none_of(own.begin(), own.end(), [&](auto *shape) { return index(shape) == index(candidate); });
    });
    VynIndividualShape *shape = getShapeTree()->createShapeForPlaceholder(0, -1);
    Placeholder value;
    // With repeated indexes nothing may be missing although the layout offers more: it has 1 and
    // 1, the slide has 1. The new placeholder then gets the type alone.
    if (missing != offered.end())
        value.copyFrom((*missing)->placeholder());
    else
        value.setType(type);
    shape->setPlaceholderValue(value);
    return shape;
}

// Goes up two steps, from the slide to its layout and from there to the master. `out` is written
// only when both succeed, and detach passes the reference on, so the caller has to release it.
HRESULT KSlide::getMasterDesign(IDesign **out)
{
    tv_stdptr<IMasterBase> layout, master;
    HRESULT hr = getFollowedMasterBase(layout.put());
    if (SUCCEEDED(hr))
        hr = layout->getFollowedMasterBase(master.put());
    if (SUCCEEDED(hr))
        *out = master.query<IDesign>().detach();
    return hr;
}

bool KSlide::isColorSchemeSameAsLayout()
{
    tv_stdptr<IColorSchemeData> own, inherited;
    // A slide without scheme data to ask for counts as having the same.
    if (FAILED(queryColorSchemeData(own.put())))
        return true;
    ISlideBase *layout = getFollowedSlide();
    // Compares the two objects, not their colors: equal colors in separate objects count as
    // different. Without a layout the answer is false.
    return layout && SUCCEEDED(layout->getSlideLayer()->queryColorSchemeData(inherited.put())) && own == inherited;
}

// --- What belongs to the slide

HRESULT KSlide::setNotesPage(INotesPage *notes)
{
    // The old layer leaves before the new one comes, so the slide never has the layers of two
    // notes pages from here. The property is written last, as getNotesPage reads the old page from
    // it. Null just takes the page away.
    if (INotesPage *old = getNotesPage())
        this->removeChild(old->getSlideLayer());
    if (notes)
        this->addChild(notes->getSlideLayer());
    return m_data->setObjectProperty(Data::NotesPage, notes);
}

std::vector<AbstractShape *> KSlide::sounds()
{
    // media() is asked only after hasMedia() said yes. Other kinds of media, such as films, are
    // left out.
    return collectSlideShapes(this,
        [](const AbstractShape *shape) { return shape->hasMedia() && shape->media()->mediaKind() == MediaSound; });
}

bool KSlide::hasVisibleSound()
{
    const auto shapes = sounds();
    // One that isn't hidden is enough; a slide without sounds gives false.
    return std::any_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return !shape->isHidden(); });
}

HRESULT KSlide::collectSounds(std::vector<IKShape *> &out)
{
    // Appends, so what the caller already has in the list stays. The pointers are plain and hold
    // no reference.
    for (AbstractShape *shape : sounds())
        out.push_back(shape);
    return S_OK;
}

HRESULT KSlide::getTags(IKTags **out, bool create)
{
    // E_FAIL tells that there are no tags yet. Any other result goes back as it is, even when
    // `create` is set.
    const HRESULT hr = handOut(m_data->objectProperty<IKTags>(Data::Tags), out, E_FAIL);
    if (hr != E_FAIL || !create)
        return hr;
    const HRESULT made = _Dg_CreateTags(getGlobalData(), out);
    // New tags belong to the slide only once setTags has stored them, and its result is returned,
    // so making them needs the right to edit.
    return SUCCEEDED(made) ? setTags(*out) : made;
}
