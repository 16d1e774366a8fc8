// The masters of printed pages: handouts and notes.
#include "vyn/model/document/object_creator.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_kinds.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/themed_master.h"

namespace {

// Takes header and footer kinds only, and has its own class of background; the rest comes from
// KThemedMaster.
class KHandoutMst final : public KThemedMaster<IHandoutMaster> {
public:
    explicit KHandoutMst(KPresentation *presentation)
        : KThemedMaster(presentation)
    {
    }

    VynIndividualShape *addPlaceholder(PlaceholderType type, bool vertical) override;
    int handoutValue() override { return m_value; }
    HRESULT setHandoutValue(int value) override
    {
        m_value = value;
        return S_OK;
    }

protected:
    VynBackground *createBackground() override { return new HandoutMasterBackgroundShape; }

private:
    ~KHandoutMst() override = default;
    // 1 until somebody sets it; setHandoutValue takes any number as it is.
    int m_value = 1;
};

// Offers an image and a body besides the header and footer kinds, and makes the follow id of
// KThemedMaster available through INotesMaster.
class KNotesMaster final : public KThemedMaster<INotesMaster> {
public:
    explicit KNotesMaster(KPresentation *presentation)
        : KThemedMaster(presentation)
    {
    }

    VynIndividualShape *addPlaceholder(PlaceholderType type, bool vertical) override;
    HRESULT getTextStyles(IKTextStyles **out) override { return handOut(getMasterDataLink(), out); }
    // The class name before the call is needed here and in getFollowId: without it each would call
    // itself without end.
    HRESULT setFollowId(int id) override { return KThemedMaster::setFollowId(id); }
    int getFollowId() override { return KThemedMaster::getFollowId(); }
    int notesValue() override { return m_value; }
    HRESULT setNotesValue(int value) override
    {
        m_value = value;
        return S_OK;
    }
    // The first in the presentation's list, whichever design this master has itself.
    IDesign *firstDesign() override { return m_presentation->designs()->item(0); }

private:
    ~KNotesMaster() override = default;
    int m_value = 1;
};

}

// Null for a type that isn't offered or is there already. The new shape is looked up after the
// creator ran, so null also tells that it added none. The direction plays no part.
VynIndividualShape *KHandoutMst::addPlaceholder(PlaceholderType type, bool)
{
    if (!isHeaderFooterType(type) || GetPlaceholderShape(this, type))
        return nullptr;
    KVynObjectCreator::addHandoutMasterPlaceholder(this, type);
    return GetPlaceholderShape(this, type);
}

VynIndividualShape *KNotesMaster::addPlaceholder(PlaceholderType type, bool)
{
    // Each type can be there once: a second body is refused just like a title, which is never
    // offered.
    const bool offered = isHeaderFooterType(type) || type == PlaceholderSlideImage || type == PlaceholderBody;
    if (!offered || GetPlaceholderShape(this, type))
        return nullptr;
    KVynObjectCreator::addNotesMasterPlaceholder(this, type);
    return GetPlaceholderShape(this, type);
}

// `Master` is the class that is made, `I` the interface that callers get. The pointer holds the
// interface, so init needs the cast back, which is valid because the object was made right here.
// When init fails, its result is returned and `out` isn't written.
template <class Master, class I>
static HRESULT create(KPresentation *document, int category, I **out)
{
    const auto master = zbase::adoptPtr<I>(new Master(document));
    const HRESULT hr = static_cast<Master *>(master.get())->init(category, -1);
    return SUCCEEDED(hr) ? handOut(master.get(), out) : hr;
}

HRESULT createHandoutMaster(KPresentation *document, IHandoutMaster **out)
{
    return create<KHandoutMst>(document, CategoryHandoutMaster, out);
}

HRESULT createNotesMaster(KPresentation *document, INotesMaster **out)
{
    return create<KNotesMaster>(document, CategoryNotesMaster, out);
}
