/*
 * Keeps what a presentation attaches to a shape, and shows its placeholder in the automation's
 * numbers. Actions and the value are properties of the atom. Type, index and size of the
 * placeholder live in the shape and are read and written there, so a copy needs bind() before they
 * can be used. presClientData() is the way in: it returns what the shape has or makes and attaches
 * it.
 */
#include "vyn/model/shapes/client_data.h"

#include "core/base/ptr.h"
#include "core/base/share.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

// In the order of the enum Property, whose members serve as indexes: Actions is 3 and so the
// fourth entry, Value is 8 and the last. A new property needs its place in both.
static constexpr KPropertyEntry kEntries[] = { { 0xE0000000, 0 }, { 0xE0000001, -1 }, { 0xE0000002, 0 },
    { 0xA0000003, 0 }, { 0xE0000004, 0 }, { 0xE0000005, 0 }, { 0xE0000006, 0 }, { 0xE0000007, 0 }, { 0xE0000008, 0 } };
static constexpr KPropertySchema kSchema = makeSchema(kEntries);

DKPresClientData::DKPresClientData(drawing::AbstractShape *shape)
    : KDTDAtom(kSchema)
    , m_shape(shape)
{
}

HRESULT DKPresClientData::copy(IKPresClientData **out)
{
    *out = nullptr;
    DKPresClientData *copy = nullptr;
    const HRESULT hr = zav::createAtom(this, &copy, nullptr);
    if (FAILED(hr))
        return hr;
    zbase::tv_stdptr<IKActionSettingsImpl> actions, copied;
    // Having no actions is no failure, the copy just goes without. They are cloned, so that
    // editing those of one shape doesn't change the other's.
    if (SUCCEEDED(getActionSettings(actions.put())) && SUCCEEDED(actions->Clone(copied.put())))
        copy->setActionSettings(copied.get());
    *out = copy;
    return S_OK;
}

int DKPresClientData::getPlaceholderType()
{
    constexpr int ObjectPlaceholder = 7;
    const VynIndividualShape *shape = asPlaceholder(m_shape);
    if (!shape)
        return NoPlaceholder;
    if (shape->placeholder()->hasType())
        return Placeholder2VyPlaceholder(shape->placeholderType());
    ISlideBase *slide = shape->getSlideBase();
    // On a layout, a placeholder without a type counts as one for objects at once, without asking
    // the master.
    if (slide && slide->getSlideLayer()->getLayerType() == LayerType::SlideLayout)
        return ObjectPlaceholder;
    // The type that the layout's or master's placeholder states.
    const VynIndividualShape *followed = shape->follow();
    // Climbs until a placeholder states its type. When none does, the type for objects is
    // converted below.
    while (followed && !followed->placeholder()->hasType())
        followed = followed->follow();
    const int type = Placeholder2VyPlaceholder(followed ? followed->placeholderType() : PlaceholderObject);
    // An inherited type that the automation's list doesn't know would read as "no placeholder",
    // -2, so 7 is returned for it.
    return type == NoPlaceholder ? ObjectPlaceholder : type;
}

HRESULT DKPresClientData::setPlaceholderType(int type)
{
    VynIndividualShape *shape = asPlaceholder(m_shape);
    if (!shape)
        return E_FAIL;
    // NoPlaceholder is accepted without effect: the shape stays the placeholder it was.
    if (type != NoPlaceholder)
        shape->setPlaceholderType(VyPlaceholder2Placeholder(type));
    return S_OK;
}

int DKPresClientData::getPlaceholderIndex()
{
    const VynIndividualShape *shape = asPlaceholder(m_shape);
    // -1 stands for no placeholder as well as for one that states no index; 0 is an index like
    // others.
    return shape && shape->placeholder()->hasIndex() ? static_cast<int>(shape->placeholder()->index()) : -1;
}

HRESULT DKPresClientData::setPlaceholderIndex(int index)
{
    VynIndividualShape *shape = asPlaceholder(m_shape);
    if (!shape)
        return E_FAIL;
    shape->setPlaceHolderIndex(static_cast<uint32_t>(index));
    return S_OK;
}

int DKPresClientData::getPlaceholderSize()
{
    const VynIndividualShape *shape = asPlaceholder(m_shape);
    return shape ? shape->placeholder()->size() : 0;
}

HRESULT DKPresClientData::setPlaceholderSize(int size)
{
    VynIndividualShape *shape = asPlaceholder(m_shape);
    if (!shape)
        return E_FAIL;
    shape->setPlaceholderSize(static_cast<PlaceholderSizeType>(size));
    return S_OK;
}

HRESULT DKPresClientData::getActionSettings(IKActionSettingsImpl **out)
{
    return zbase::share(objectProperty<IKActionSettingsImpl>(Actions), out);
}

HRESULT DKPresClientData::createActionSettings(IKActionSettingsImpl **out, int attach)
{
    zbase::tv_stdptr<DKActionSettings> settings;
    zav::createAtom(this, settings.put());
    if (attach)
        setActionSettings(settings.get());
    // Hands this function's own reference to the caller. With a null out it is dropped at the end,
    // and the settings live on only if they were attached.
    if (out)
        *out = settings.detach();
    return S_OK;
}

HRESULT DKPresClientData::setActionSettings(IKActionSettingsImpl *settings)
{
    return setObjectProperty(Actions, settings);
}

IKPresClientData *presClientData(KPresentation *presentation, IKShape *shape)
{
    if (!shape)
        return nullptr;
    // The shape keeps them, so the references can go here.
    if (IUnknown *known = shape->GetClientData()) {
        if (const auto data = zbase::queryInterface<IKPresClientData>(known))
            return data.get();
    }
    zbase::tv_stdptr<DKPresClientData> fresh;
    // Nothing is attached before the creation has succeeded, so after a failure the shape is as
    // before and a later call tries again.
    if (!presentation || !presentation->document()
        || FAILED(zav::createAtom(presentation->document(), fresh.put(), shape->coreShape())))
        return nullptr;
    recordFromBirth(fresh.get());
    shape->AdviseClientData(static_cast<IKPresClientData *>(fresh.get()));
    return fresh.get();
}
