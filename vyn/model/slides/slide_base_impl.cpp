/*
 * Turns calls on a slide interface into reads and writes of the slide's record, its child models
 * and the presentation. Saved values sit in the record as properties; the background and the
 * shapes are models, and two layer hooks keep the background pointer in step with the tree. What a
 * slide lacks, such as a background, a colour mapping or text styles, is sought along the chain
 * that the stored follow id opens through the presentation. A new slide goes through init, which
 * builds its shape tree, gives it an id and then inserts it.
 */
#include "vyn/model/slides/slide_base_impl.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"
#include "core/text/text_styles.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/records/header_footer_record.h"
#include "vyn/model/shapes/client_anchors.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"

using drawing::AbstractShape;
using drawing::SchemeColorMapping;
using drawing::ThemeBaseStyles;
using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;

using ThemeOverrideProxy = DataWrapper<ThemeBaseStyles>;
using SchemeColorMapProxy = DataWrapper<SchemeColorMapping>;

// One maker serves the slides of all kinds. While it is null, getTimingRoot answers E_NOINTERFACE.
static TimingRootMaker s_timingRootMaker;

void setTimingRootMaker(TimingRootMaker maker)
{
    s_timingRootMaker = maker;
}

namespace {

// What differs between the kinds and is known at compile time. isSlideKind chooses the client
// anchor service and shuts getPageRect off; hasTiming lets getTimingRoot reach the maker.
struct Kind {
    int layerType;
    bool isSlideKind;
    bool hasTiming;
};

// A kind without a line of its own below falls back to this one without any compile error: layer
// type 0, no slide kind, no timing. IViewBase does so.
template <class I>
constexpr Kind kindOf = { 0, false, false };
template <>
constexpr Kind kindOf<ISlide> = { LayerType::Slide, true, true };
template <>
constexpr Kind kindOf<IMaster> = { LayerType::SlideMaster, true, true };
template <>
constexpr Kind kindOf<ISlideLayout> = { LayerType::SlideLayout, true, true };
template <>
constexpr Kind kindOf<IHandoutMaster> = { LayerType::HandoutMaster, false, false };
template <>
constexpr Kind kindOf<INotesMaster> = { LayerType::NotesMaster, false, false };
template <>
constexpr Kind kindOf<INotesPage> = { LayerType::NotesPage, false, false };

}

template <class I>
KSlideBaseImpl<I>::KSlideBaseImpl(KPresentation *presentation, DKSlideDataBase *data)
    : SlideLayer(static_cast<I *>(this))
    , m_presentation(presentation)
    , m_data(adoptPtr(data))
{
}

template <class I>
HRESULT KSlideBaseImpl<I>::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    // The kind's own interfaces come first. queryFace only fills in the pointer; the reference is
    // added here, so an override must not count as well.
    if (queryFace(id, out)) {
        this->incRef();
        return S_OK;
    }
    bool known = id == iidOf<I>() || id == iidOf<ISlideBase>() || id == iidOf<IUnknown>();
    // Only kinds that derive from IMasterBase may answer its id, since the pointer given out below
    // is then read as one.
    if constexpr (std::is_base_of_v<IMasterBase, I>)
        known |= id == iidOf<IMasterBase>();
    if (!known)
        return E_NOINTERFACE;
    // One chain of interfaces: all have the same address.
    *out = static_cast<I *>(this);
    this->incRef();
    return S_OK;
}

template <class I>
int KSlideBaseImpl<I>::getLayerType() const
{
    return kindOf<I>.layerType;
}

template <class I>
bool KSlideBaseImpl<I>::isSlideKind() const
{
    return kindOf<I>.isSlideKind;
}

// --- Identity

template <class I>
HRESULT KSlideBaseImpl<I>::getSlideId(int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = getSlideId();
    return S_OK;
}

template <class I>
HRESULT KSlideBaseImpl<I>::setSlideNumber(int number)
{
    // Outside an update scope the number stays as it is, and S_FALSE, which still passes
    // SUCCEEDED, is the only sign of that.
    if (!m_presentation->isInUpdateScope())
        return S_FALSE;
    // Category bits in `number` are dropped and the slide's present category is put back, so a
    // number can't move a slide to another kind.
    const int category = getCategory(), own = number & static_cast<int>(SlideNumberMask);
    setSlideId(makeSlideId(category, static_cast<uint32_t>(own)));
    // The manager also allocates the ids of new slides in init, so it has to hear of a number that
    // it did not give out itself.
    m_presentation->getSlideIdManager()->registerNumber(category, own);
    return S_OK;
}

template <class I>
HRESULT KSlideBaseImpl<I>::getIndex(int *out)
{
    // An index exists only among the children of a parent, so a slide that is not in the document
    // yet has none. The call below is qualified because the getIndex declared in this class hides
    // the one of the model.
    if (!this->getParent())
        return E_FAIL;
    *out = AbstractModel::getIndex();
    return S_OK;
}

template <class I>
HRESULT KSlideBaseImpl<I>::getDeleted(int *out)
{
    *out = isDeleted();
    return S_OK;
}

template <class I>
HRESULT KSlideBaseImpl<I>::setName(const WCHAR *name)
{
    return canEdit() ? m_data->setTextProperty(DKSlideDataBase::Name, name) : E_ACCESSDENIED;
}

template <class I>
HRESULT KSlideBaseImpl<I>::getName(const WCHAR **out)
{
    *out = m_data->textProperty(DKSlideDataBase::Name);
    return *out ? S_OK : E_FAIL;
}

template <class I>
HRESULT KSlideBaseImpl<I>::setDisplayMasterShapes(int value)
{
    // The record is written before the notification, so whoever reacts to it and asks
    // displayMasterShapes reads the new value.
    const HRESULT hr = m_data->setIntProperty(DKSlideDataBase::DisplayMasterShapes, value);
    this->notifyModelChanged(ChangeHint::Visibility);
    return hr;
}

// --- Shapes

template <class I>
IKDrawingCanvas *KSlideBaseImpl<I>::getDrawingCanvas()
{
    return getShapeTree();
}

template <class I>
HRESULT KSlideBaseImpl<I>::queryDrawingCanvas(IKDrawingCanvas **out)
{
    return handOut(getDrawingCanvas(), out);
}

template <class I>
HRESULT KSlideBaseImpl<I>::createClientData(IKShape *shape, IKPresClientData **out)
{
    if (!out)
        return E_INVALIDARG;
    DKPresClientData *data = nullptr;
    zav::createAtom(m_data.get(), &data, drawing::shapeOf(shape));
    *out = data;
    return S_OK;
}

template <class I>
HRESULT KSlideBaseImpl<I>::createClientAnchor(IKShape *shape, IKClientAnchor **out)
{
    return m_presentation ? m_presentation->getDocumentService(out, isSlideKind()) : E_FAIL;
}

// The type decides the path: 0 or less makes an ordinary shape, 1 to 17 a placeholder, and 18 or
// more answers E_FAIL before anything is made. The anchor and the keepFormat flag are not used
// here, and param1 and param2 reach ordinary shapes only.
template <class I>
HRESULT KSlideBaseImpl<I>::addShape(int kind, int placeholderType, int placeholderSize, const RECT *, IKShape **out,
    int param1, BOOL, int param2)
{
    constexpr int LastPlaceholderType = 17;
    if (!out)
        return E_INVALIDARG;
    VynShapeTree *tree = getShapeTree();
    if (!tree || placeholderType > LastPlaceholderType)
        return E_FAIL;
    if (placeholderType < 1)
        return tree->CreateShape(kind, out, 0, param1, param2);
    VynIndividualShape *shape = tree->createShapeForPlaceholder(kind, -1);
    Placeholder value;
    value.setType(VyPlaceholder2Placeholder(placeholderType));
    value.setSize(static_cast<PlaceholderSizeType>(placeholderSize));
    shape->setPlaceholderValue(value);
    return handOut<IKShape>(shape, out);
}

// Makes the shape with addShape and places it afterwards. Without an anchor, or when the shape has
// no client anchor, the result of addShape stands; else the result is that of SetAnchor.
template <class I>
HRESULT KSlideBaseImpl<I>::addShapeWithAnchor(int kind, int placeholderType, int placeholderSize, const RECT *anchor,
    IKShape **out, int param1, BOOL keepFormat, int param2)
{
    const HRESULT hr = addShape(kind, placeholderType, placeholderSize, anchor, out, param1, keepFormat, param2);
    IKClientAnchor *place = SUCCEEDED(hr) ? (*out)->GetClientAnchor() : nullptr;
    return place && anchor ? place->SetAnchor((*out)->coreShape(), *anchor, IKClientAnchor::All) : hr;
}

template <class I>
void KSlideBaseImpl<I>::getPlaceholderShapes(std::vector<VynIndividualShape *> &out, PlaceholderType type)
{
    out.clear();
    for (VynIndividualShape *shape : slidePlaceholders(this)) {
        // A placeholder without a type is passed over, whatever placeholderType() would answer for
        // it. The pointers collected are borrowed.
        if (shape->placeholder()->hasType() && shape->placeholderType() == type)
            out.push_back(shape);
    }
}

// --- Following

template <class I>
SlideLayer *KSlideBaseImpl<I>::getFollowedLayer()
{
    // The link is kept as an id and looked up anew on each call, so no pointer to a followed slide
    // can go stale. Id 0 means that the slide follows nothing.
    return m_presentation && getFollowId() ? m_presentation->getSlideById(getFollowId()) : nullptr;
}

template <class I>
IMasterBase *KSlideBaseImpl<I>::getFollowedSlide()
{
    SlideLayer *layer = getFollowedLayer();
    // The cast is valid only because isMasterKind is true just for kinds that derive from
    // IMasterBase. An id that leads to a normal slide or a notes page gives null.
    return layer && layer->getSlide()->isMasterKind() ? static_cast<IMasterBase *>(layer->getSlide()) : nullptr;
}

template <class I>
HRESULT KSlideBaseImpl<I>::getFollowedMasterBase(IMasterBase **out)
{
    if (!out)
        return E_INVALIDARG;
    // Two failures are told apart: E_ACCESSDENIED when no follow id is set, E_FAIL when the id is
    // set but leads to no master or layout.
    if (!getFollowId())
        return E_ACCESSDENIED;
    return handOut(getFollowedSlide(), out, E_FAIL);
}

// --- Background

template <class I>
VynBackground *KSlideBaseImpl<I>::getBackground(int create)
{
    // m_background is not assigned here: adopting the model as a child leads to
    // onLayerAfterAddModel, which sets it. That is why it can be returned right after. Values of
    // `create` other than 1 make nothing.
    if (!m_background && create == 1)
        adopt<AbstractModel>(this, createBackground(), 0);
    return m_background;
}

template <class I>
VynBackground *KSlideBaseImpl<I>::createBackground()
{
    return new VynBackground;
}

template <class I>
HRESULT KSlideBaseImpl<I>::ensureBackground()
{
    if (m_background)
        return S_FALSE;
    return getBackground(1)->makeDefault() ? S_OK : E_FAIL;
}

template <class I>
HRESULT KSlideBaseImpl<I>::removeBackground()
{
    // The pointer is cleared by onLayerBeforeRemoveModel on the way, not here.
    this->removeChild(m_background);
    return S_OK;
}

// Climbs until a slide has a background of its own. With none on the slide or its layout, the
// master's is returned; null means that the whole chain has none.
template <class I>
VynBackground *KSlideBaseImpl<I>::getEffectiveBackground()
{
    if (m_background)
        return m_background;
    ISlideBase *followed = getFollowedSlide();
    return followed ? followed->getEffectiveBackground() : nullptr;
}

// No flag is stored: following means having no background of one's own. A master that can't follow
// answers FALSE even when it has none.
template <class I>
BOOL KSlideBaseImpl<I>::getFollowMasterBackground()
{
    return (!isMasterKind() || canFollowMasterBackground()) && !m_background;
}

template <class I>
HRESULT KSlideBaseImpl<I>::setFollowMasterBackground(BOOL follow)
{
    if (!canEdit())
        return E_ACCESSDENIED;
    if (isMasterKind() && !canFollowMasterBackground())
        return E_UNEXPECTED;
    if (follow)
        return m_background ? removeBackground() : S_OK;
    if (m_background)
        return S_OK;
    // The slide goes on looking as it did.
    const VynBackground *inherited = getEffectiveBackground();
    // The inherited background has to be fetched before this line. Once the slide has its own,
    // getEffectiveBackground would return that new, empty one and there would be nothing to copy.
    VynBackground *own = getBackground(1);
    // Each property is copied only where the inherited background has it, so what was unset there
    // stays unset here.
    if (inherited && inherited->hasFillProp())
        own->setFill(inherited->fill());
    if (inherited && inherited->hasEffectsProp())
        own->setEffects(inherited->effects());
    if (inherited && inherited->hasStyle())
        own->setStyle(inherited->style());
    return S_OK;
}

// The only place that sets m_background, so it holds for a background added by any route and not
// just through getBackground. An override in a kind's class has to call this one.
template <class I>
void KSlideBaseImpl<I>::onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index)
{
    if (model->getModelType() == ModelType::Background)
        m_background = static_cast<VynBackground *>(model);
    SlideLayer::onLayerAfterAddModel(parent, model, index);
}

// Runs before the model leaves the tree, so m_background never points to a background that is
// already gone.
template <class I>
void KSlideBaseImpl<I>::onLayerBeforeRemoveModel(AbstractModel *parent, AbstractModel *model, int index)
{
    if (model->getModelType() == ModelType::Background)
        m_background = nullptr;
    SlideLayer::onLayerBeforeRemoveModel(parent, model, index);
}

// --- Theme and colours

/// The value that a wrapper in the record holds.
template <class T>
static const T *wrapped(const DKSlideDataBase *data, int property)
{
    const auto *holder = data->objectProperty<DataWrapper<T>>(property);
    return holder ? holder->value() : nullptr;
}

// Puts a plain value into a counted wrapper, as the record keeps objects only. The temporary
// pointer holds the wrapper until setObjectProperty returns; from then on the record's own
// reference keeps it. A null value is stored as null without a wrapper.
template <class T>
static HRESULT wrap(DKSlideDataBase *data, int property, T *value)
{
    return data->setObjectProperty(
        property, value ? adoptPtr<DataWrapper<T>>(KComObject<DataWrapper<T>>::create(value)).get() : nullptr);
}

template <class I>
const ThemeBaseStyles *KSlideBaseImpl<I>::getThemeOverride()
{
    return wrapped<ThemeBaseStyles>(m_data.get(), DKSlideDataBase::ThemeOverride);
}

template <class I>
HRESULT KSlideBaseImpl<I>::setThemeOverride(ThemeBaseStyles *styles)
{
    return wrap(m_data.get(), DKSlideDataBase::ThemeOverride, styles);
}

template <class I>
HRESULT KSlideBaseImpl<I>::setColorScheme(drawing::ThemeColorScheme *scheme)
{
    // The stored styles are const and stay untouched. A copy gets the new colour scheme and
    // replaces them, so the other parts of an existing override survive.
    const ThemeBaseStyles *own = getThemeOverride();
    auto *styles = own ? new ThemeBaseStyles(*own) : new ThemeBaseStyles;
    styles->setColorScheme(scheme);
    return setThemeOverride(styles);
}

template <class I>
const SchemeColorMapping *KSlideBaseImpl<I>::getSchemeColorMapping()
{
    return wrapped<SchemeColorMapping>(m_data.get(), DKSlideDataBase::SchemeColorMapping);
}

template <class I>
HRESULT KSlideBaseImpl<I>::setSchemeColorMapping(SchemeColorMapping *mapping)
{
    return wrap(m_data.get(), DKSlideDataBase::SchemeColorMapping, mapping);
}

// The nearest mapping wins: the slide's own, then that of its layout, then that of the master.
// Null when no one on the way has any.
template <class I>
const SchemeColorMapping *KSlideBaseImpl<I>::getEffectiveSchemeColorMapping()
{
    if (const SchemeColorMapping *own = getSchemeColorMapping())
        return own;
    ISlideBase *followed = getFollowedSlide();
    return followed ? followed->getEffectiveSchemeColorMapping() : nullptr;
}

// The two parts end up in separate properties: the scheme inside the theme override, the mapping
// on its own. Each can be read back by its own getter.
template <class I>
HRESULT KSlideBaseImpl<I>::setColorOverrides(drawing::ThemeColorScheme *scheme, SchemeColorMapping *mapping)
{
    setColorScheme(scheme);
    return setSchemeColorMapping(mapping);
}

template <class I>
HRESULT KSlideBaseImpl<I>::getColorSchemeData(IColorSchemeData **out)
{
    if (!out)
        return E_INVALIDARG;
    // The mapping serves only as a precondition. The data comes from the colour interpreter of the
    // theme agent, not from the ColorScheme property that setColorSchemeData writes;
    // queryColorSchemeData reads that one.
    const SchemeColorMapping *mapping = getEffectiveSchemeColorMapping();
    if (!mapping)
        return E_FAIL;
    *out = colorSchemeDataOf(m_themeAgent.colorInterpreter()).detach();
    return S_OK;
}

template <class I>
HRESULT KSlideBaseImpl<I>::setColorSchemeData(IColorSchemeData *data)
{
    return canEdit() ? putColorSchemeData(data) : E_ACCESSDENIED;
}

// Writes without asking canEdit, unlike setColorSchemeData, which adds that check and then comes
// here.
template <class I>
HRESULT KSlideBaseImpl<I>::putColorSchemeData(IColorSchemeData *data)
{
    return m_data->setObjectProperty(DKSlideDataBase::ColorScheme, data);
}

template <class I>
HRESULT KSlideBaseImpl<I>::queryColorSchemeData(IColorSchemeData **out)
{
    return handOut(m_data->objectProperty<IColorSchemeData>(DKSlideDataBase::ColorScheme), out);
}

// --- Records

template <class I>
HRESULT KSlideBaseImpl<I>::getTimingRoot(ITimingRoot **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // Both conditions must hold: the kind has timing and a maker is set. A notes page therefore
    // gets E_NOINTERFACE even with a maker.
    return kindOf<I>.hasTiming && s_timingRootMaker ? s_timingRootMaker(static_cast<I *>(this), out) : E_NOINTERFACE;
}

template <class I>
HRESULT KSlideBaseImpl<I>::getHeadersFooters(IHeaderFooter **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = createHeaderFooter(static_cast<I *>(this));
    return S_OK;
}

template <class I>
HRESULT KSlideBaseImpl<I>::getHeaderFooterRecord(DKHeaderFooter **out, bool create)
{
    if (!out)
        return E_INVALIDARG;
    if (!isMasterKind())
        return E_FAIL;
    // Reading an existing record works in a locked document too; only making a new one below asks
    // canEdit.
    const HRESULT hr = handOut(m_data->objectProperty<DKHeaderFooter>(DKSlideDataBase::HeaderFooter), out);
    if (SUCCEEDED(hr) || !create)
        return hr;
    if (!canEdit())
        return E_ACCESSDENIED;
    const HRESULT made = zav::createAtom(m_data.get(), out);
    // The new record is hooked into its property only after createAtom succeeded, so a failure
    // leaves the slide without one and the next call can try again.
    if (SUCCEEDED(made))
        m_data->setObjectProperty(DKSlideDataBase::HeaderFooter, *out);
    return made;
}

template <class I>
HRESULT KSlideBaseImpl<I>::queryPresentationObject(IUnknown **out)
{
    tv_stdptr<IKTextInShapeStyles> styles;
    if (m_presentation)
        m_presentation->getDefaultTextStyles(styles.put());
    *out = styles.detach();
    // The answer is S_OK even when there are no styles, so callers have to test the pointer.
    return S_OK;
}

template <class I>
IKTextStyles *KSlideBaseImpl<I>::getMasterDataLink()
{
    // The climb ends at the first slide with a master record. If that record holds no text styles,
    // the result is null and nothing further up is asked.
    if (const DKSlideMaster *record = getMasterRecord())
        return record->objectProperty<IKTextStyles>(DKSlideMaster::TextStyles);
    ISlideBase *followed = getFollowedSlide();
    return followed ? followed->getMasterDataLink() : nullptr;
}

// --- A new slide

template <class I>
HRESULT KSlideBaseImpl<I>::initContent()
{
    tv_stdptr<IKDrawingDataMgr> drawings;
    // Comes first, so that a failure returns before any shape tree is made.
    if (FAILED(m_presentation->getDrawingDataManager(drawings.put())))
        return E_FAIL;
    VynShapeTree *tree = createShapeTree();
    tree->init(drawings.get(), this);
    tree->SetParent(static_cast<I *>(this));
    return S_OK;
}

// The order matters: content first, so that a failure uses up no id, then the id, so that the
// slide already has it when it is inserted. The state scope stays open until the return and covers
// the insertion too. A notes page gets an id of its category but is not inserted here.
template <class I>
HRESULT KSlideBaseImpl<I>::init(int category, int index)
{
    const DocumentStateScope quiet(m_presentation);
    const HRESULT hr = initContent();
    if (FAILED(hr))
        return hr;
    setSlideId(static_cast<int>(m_presentation->getSlideIdManager()->allocateId(category)));
    return category == CategoryNotesPage ? S_OK : m_presentation->insertSlide(category, index, this);
}

// Gives the page size of the presentation with fractions cut off: 540.7 by 780.2 becomes 0, 0,
// 540, 780. Normal slides, masters and layouts get E_NOTIMPL. `out` is written only on success.
template <class I>
HRESULT KSlideBaseImpl<I>::getPageRect(RECT *out)
{
    float width = 0, height = 0;
    if (kindOf<I>.isSlideKind || !m_presentation)
        return E_NOTIMPL;
    IPageSetup *page = m_presentation->pageSetup();
    if (FAILED(page->getPageWidth(&width)) || FAILED(page->getPageHeight(&height)))
        return E_FAIL;
    *out = { 0, 0, static_cast<int>(width), static_cast<int>(height) };
    return S_OK;
}

// The method bodies live in this file alone, so a new kind needs a line here or its class won't
// link, besides a kindOf entry above.
template class KSlideBaseImpl<ISlide>;
template class KSlideBaseImpl<IMaster>;
template class KSlideBaseImpl<ISlideLayout>;
template class KSlideBaseImpl<IHandoutMaster>;
template class KSlideBaseImpl<INotesMaster>;
template class KSlideBaseImpl<INotesPage>;
template class KSlideBaseImpl<IViewBase>;
