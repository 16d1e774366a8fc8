// Placeholders that masters lack come from the default masters.
#include "core/store/data_layer.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_scale.h"

using zbase::tv_stdptr;

namespace {

/// A presentation that nobody sees, for a default master.
class Scratch {
public:
    // get() stays null when no data layer could be made, and both users test that before anything
    // else. The local reference to the layer ends with this body; the presentation keeps one of
    // its own.
    Scratch()
    {
        tv_stdptr<IKDataLayer> layer;
        if (SUCCEEDED(_zav_CreateDataLayer(layer.put())))
            KPresentation::create(layer.get(), m_presentation.put());
    }
    // Terminates first, so that slides and drawings are ended before the member gives up its
    // reference.
    ~Scratch()
    {
        if (m_presentation)
            m_presentation->terminate();
    }
    IPresentation *get() const { return m_presentation.get(); }

private:
    tv_stdptr<KPresentation> m_presentation;
};

/// S_FALSE when the default master has no such placeholder.
HRESULT copyPlaceholder(ISlideBase *from, ISlideBase *to, PlaceholderType type, VynIndividualShape **out)
{
    // Leaves out unwritten when the source lacks the placeholder, so callers start with a null
    // pointer and look at that rather than at the result.
    const VynIndividualShape *source = GetPlaceholderShape(from, type);
    if (!source)
        return S_FALSE;
    *out = static_cast<VynIndividualShape *>(copyShapeTo(to, source));
    // A copy that fails is an error, whereas S_FALSE above still passes SUCCEEDED.
    return *out ? S_OK : E_FAIL;
}

template <class Master>
HRESULT addPagePlaceholder(Master *master, PlaceholderType type, HRESULT (*create)(IPresentation *, Master **))
{
    // Declared before the pattern, so it is destroyed after it: the pattern is released while its
    // presentation still stands.
    const Scratch scratch;
    if (!scratch.get())
        return E_OUTOFMEMORY;
    tv_stdptr<Master> pattern;
    // The scratch presentation gets a slide master first, since the notes or handout master is
    // then made beside it. Nobody needs the slide master here, hence the null.
    HRESULT hr = KVynObjectCreator::defaultSlideMaster(scratch.get(), nullptr);
    if (SUCCEEDED(hr))
        hr = create(scratch.get(), pattern.put());
    VynIndividualShape *copy = nullptr;
    if (SUCCEEDED(hr))
        hr = copyPlaceholder(pattern.get(), master, type, &copy);
    // Null after a failure and after S_FALSE alike; only a real copy is fitted to the page.
    if (copy)
        rescaleNotesMasterPlaceholder(master, copy);
    return hr;
}

}

HRESULT KVynObjectCreator::addMasterPlaceholder(IMaster *master, PlaceholderType type)
{
    const Scratch scratch;
    if (!scratch.get())
        return E_OUTOFMEMORY;
    tv_stdptr<IMaster> pattern;
    HRESULT hr = defaultSlideMaster(scratch.get(), pattern.put());
    VynIndividualShape *copy = nullptr;
    if (SUCCEEDED(hr))
        hr = copyPlaceholder(pattern.get(), master, type, &copy);
    // Null without a copy, which skips the scaling below.
    IPageSetup *setup = copy ? master->getPresentation()->pageSetup() : nullptr;
    if (setup) {
        // Starting from the default size, a side that its getter leaves unwritten keeps a ratio of
        // 1.
        float width = DefaultObjectWidth, height = DefaultObjectHeight;
        setup->getSlideWidth(&width);
        setup->getSlideHeight(&height);
        // The pattern was laid out for the default size, so the copy is scaled from there to the
        // slide size of the receiving presentation.
        KSlideScale(QSizeF(DefaultObjectWidth, DefaultObjectHeight), QSizeF(width, height), ScaleSlideMode::Fit)
            .updateMasterShapeState(copy, true);
    }
    return hr;
}

HRESULT KVynObjectCreator::addNotesMasterPlaceholder(INotesMaster *master, PlaceholderType type)
{
    return addPagePlaceholder(master, type, newDefaultNotesMaster);
}

HRESULT KVynObjectCreator::addHandoutMasterPlaceholder(IHandoutMaster *master, PlaceholderType type)
{
    return addPagePlaceholder(master, type, newDefaultHandoutMaster);
}
