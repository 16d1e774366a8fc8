/*
 * Serves automation calls on one slide by passing them on to the slide model. The object holds on
 * to the slide's layer model instead of the slide itself, and slide() finds the slide from it anew
 * for each call, so a deleted slide turns into an error code and not a stale pointer. Getters read
 * from the slide directly, while edits go through change(), which runs them inside apiCall
 * together with the document, the method's name and its arguments. init() has to come first,
 * because without a model slide() gives null. Positions count from 1 outside and from 0 in the
 * model.
 */
#include "vyn/api/slides/slide.h"

#include "core/base/strings.h"
#include "core/paint/painter_ext.h"
#include "vyn/api/application/application.h"
#include "vyn/api/collections/tags.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/shapes/shape_objects.h"
#include "vyn/api/slides/slide_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QFileInfo>

using oldapi::VySlideLayout;
using zbase::tv_stdptr;

// Checks the out-parameter on behalf of the getters and converts the value to its type, so that a
// plain int can fill a layout or a tri-state.
template <class T, class V>
static HRESULT answer(T *result, V value)
{
    if (!result)
        return E_INVALIDARG;
    *result = T(value);
    return S_OK;
}

void KVSlide::init(IKCoreObject *parent, ISlide *slide)
{
    // The slide must not be null here, which createSlide() checks; a null parent only leaves the
    // object without an application.
    m_model = static_cast<AbstractModel *>(slide->getSlideLayer());
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

ISlide *KVSlide::slide() const
{
    AbstractModel *model = m_model.get();
    // The model outlives the slide's removal, so isFree() has to be asked before the slide is
    // looked up.
    return model && !model->isFree() ? dynamic_cast<ISlide *>(getSlideBase(model)) : nullptr;
}

IKDocument *KVSlide::document() const
{
    return m_model.get() ? documentOf(m_model.get()) : nullptr;
}

template <class Change, class... Arguments>
HRESULT KVSlide::change(const char *method, Change &&change, const Arguments &...arguments)
{
    // The slide is looked up once, before apiCall is entered, so the lambdas get a pointer that is
    // not null and need no check of their own.
    ISlide *own = slide();
    if (!own)
        return E_FAIL;
    return apiCall(this, document(), "Slide", method, [&] { return change(own); }, arguments...);
}

HRESULT KVSlide::get_Shapes(vynoldapi::Shapes **result)
{
    ISlide *own = slide();
    return own ? createShapes(this, own->getShapeTree(), result) : E_FAIL;
}

HRESULT KVSlide::get_Name(BSTR *result)
{
    ISlide *own = slide();
    if (!own || !result)
        return E_FAIL;
    const WCHAR *name = nullptr;
    int id = 0;
    // Only the low 24 bits are used, here as in get_SlideID: an id of 0x01000105 leaves 0x105 and
    // gives the name Slide261.
    own->getSlideId(&id);
    // A slide without a name of its own is called by its number, which stays when it moves.
    *result = SUCCEEDED(own->getName(&name)) && name && *name ? SysAllocString(name)
                                                              : bstrFrom(QStringLiteral("Slide%1").arg(id & 0xFFFFFF));
    return S_OK;
}

HRESULT KVSlide::put_Name(BSTR value)
{
    return change("put_Name", [&](ISlide *own) { return own->setName(value); }, value);
}

HRESULT KVSlide::get_SlideID(int32_t *result)
{
    ISlide *own = slide();
    int id = 0;
    return own && SUCCEEDED(own->getSlideId(&id)) ? answer(result, id & 0xFFFFFF) : E_FAIL;
}

HRESULT KVSlide::get_SlideIndex(int32_t *result)
{
    ISlide *own = slide();
    int index = 0;
    return own && SUCCEEDED(own->getPresentation()->slides()->indexOf(own, &index)) ? answer(result, index + 1) : E_FAIL;
}

HRESULT KVSlide::get_SlideNumber(int32_t *result)
{
    int32_t index = 0;
    int first = 1;
    if (FAILED(get_SlideIndex(&index)))
        return E_FAIL;
    // Without a page setup first stays 1 and the number equals the index. If numbering starts at
    // 5, the third slide gets 3 - 1 + 5 = 7. slide() cannot be null here, since get_SlideIndex
    // succeeded.
    if (IPageSetup *setup = slide()->getPresentation()->pageSetup())
        setup->getFirstSlideNumber(&first);
    return answer(result, index - 1 + first);
}

HRESULT KVSlide::get_Layout(VySlideLayout *result)
{
    ISlide *own = slide();
    int type = 0;
    return own && SUCCEEDED(own->getLayoutType(&type)) ? answer(result, type) : E_FAIL;
}

HRESULT KVSlide::put_Layout(VySlideLayout value)
{
    return change("put_Layout",
        [&](ISlide *own) {
            // The layouts of the slide's own master know the types.
            ISlideLayouts *layouts = static_cast<KPresentation *>(own->getPresentation())->slideLayouts();
            // Two steps up: the slide follows its layout, and the layout follows the master. If
            // either is missing, master is null, the loop does not run and the call ends with
            // E_INVALIDARG.
            IMasterBase *followed = own->getFollowedSlide();
            const auto master = zbase::queryInterface<IMaster>(followed ? followed->getFollowedSlide() : nullptr);
            for (int i = 0; master && i < layouts->getCount(master.get()); ++i) {
                tv_stdptr<ISlideLayout> layout;
                // The first layout of the wanted type wins, even if the master has several of
                // them.
                if (SUCCEEDED(layouts->getItem(master.get(), i, layout.put())) && layout->slideLayoutType() == value)
                    return changeSlideLayout(own, layout.get());
            }
            return E_INVALIDARG;
        },
        int32_t(value));
}

HRESULT KVSlide::get_DisplayMasterShapes(TriState *result)
{
    ISlide *own = slide();
    // True is -1 in a tri-state; the setters take every value other than 0 as true.
    return own ? answer(result, own->displayMasterShapes() ? -1 : 0) : E_FAIL;
}

HRESULT KVSlide::put_DisplayMasterShapes(TriState value)
{
    return change("put_DisplayMasterShapes", [&](ISlide *own) { return own->setDisplayMasterShapes(value != 0); },
        int32_t(value));
}

HRESULT KVSlide::get_FollowMasterBackground(TriState *result)
{
    ISlide *own = slide();
    return own ? answer(result, own->getFollowMasterBackground() ? -1 : 0) : E_FAIL;
}

HRESULT KVSlide::put_FollowMasterBackground(TriState value)
{
    return change("put_FollowMasterBackground", [&](ISlide *own) { return own->setFollowMasterBackground(value != 0); },
        int32_t(value));
}

HRESULT KVSlide::get_Tags(vynoldapi::Tags **result)
{
    // The lambda below copies this smart pointer, so it does not depend on a local variable of
    // this call.
    tv_stdptr<ISlide> own = slide();
    return own ? createTags(this, m_model.get(), [own](IKTags **out, bool create) { return own->getTags(out, create); }, result)
               : E_FAIL;
}

HRESULT KVSlide::Select()
{
    ISlide *own = slide();
    KVPresentation *active = KVApplication::getInstance()->activePresentation();
    // The slide can be selected only in the active presentation. Otherwise window stays null, no
    // selection is found and the call fails.
    IKWindow *window = active && own && active->model() == own->getPresentation() ? active->GetActiveDocumentWindow() : nullptr;
    const auto selection = zbase::queryInterface<IKSelectionInfo>(window);
    return selection ? selection->SelectSlide(own, 0) : E_FAIL;
}

HRESULT KVSlide::Delete()
{
    return change("Delete", [](ISlide *own) { return own->getPresentation()->slides()->remove(own); });
}

HRESULT KVSlide::MoveTo(int32_t toPos)
{
    // Moving the second slide to place 4 has from = 1 and gives gap 4, behind the fourth slide;
    // once the old place closes up, the slide is the fourth. Moving it to place 1 gives gap 0.
    return change("MoveTo",
        [&](ISlide *own) {
            ISlides *slides = own->getPresentation()->slides();
            int count = 0, from = 0;
            slides->getCount(&count);
            if (toPos < 1 || toPos > count || FAILED(slides->indexOf(own, &from)))
                return E_INVALIDARG;
            // Gaps are counted while the slide still stands in its old place.
            const int gap = toPos - 1 > from ? toPos : toPos - 1;
            // S_FALSE still counts as success: the slide already stands there and nothing is
            // moved.
            return toPos - 1 == from ? S_FALSE : slides->move(from, gap);
        },
        toPos);
}

HRESULT KVSlide::Duplicate(vynoldapi::SlideRange **result)
{
    if (result)
        *result = nullptr;
    return change("Duplicate", [](ISlide *own) {
        int index = 0;
        own->getPresentation()->slides()->indexOf(own, &index);
        // This reference ends with the lambda; callers reach the copy through the collection, one
        // place behind the original.
        tv_stdptr<ISlide> copy;
        return duplicateSlide(own, index + 1, copy.put());
    });
}

HRESULT KVSlide::Export(BSTR fileName, BSTR filterName, int32_t scaleWidth, int32_t scaleHeight)
{
    ISlide *own = slide();
    const QString path = bstrToQString(fileName);
    if (!own || path.isEmpty())
        return E_INVALIDARG;
    constexpr int Largest = 20000;
    const QSizeF page = getSlideSizeF(own->getPresentation());
    // Fifteen page units make one pixel. A page of 14400 by 10800 becomes 960 by 720 without a
    // given size, and a height of 360 alone leads to a width of 480. If both are given, they are
    // taken as they are and the page may be stretched.
    const int width = scaleWidth > 0 ? scaleWidth
        : scaleHeight > 0            ? qRound(scaleHeight * page.width() / page.height())
                                     : qRound(page.width() / 15);
    const int height = scaleHeight > 0 ? scaleHeight : qRound(width * page.height() / page.width());
    // Checked before the image is allocated. A very flat page can round down to a height of 0,
    // which is refused as well.
    if (width > Largest || height > Largest || height < 1)
        return E_INVALIDARG;
    zpt::ImagePainter painter(width, height, 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    // Sizes within the limit can still fail to allocate: 20000 by 20000 pixels at four bytes each
    // take 1.6 GB.
    if (painter.isNull())
        return E_OUTOFMEMORY;
    painter.setupPageCoordinate();
    // The factors compare the wanted size with the natural one: a page 14400 wide gives 1 at 960
    // pixels and 0.5 at 480.
    painter.scale(width * 15.0 / page.width(), height * 15.0 / page.height());
    SlideImgGenerator(static_cast<KPresentation *>(own->getPresentation()), ImageView).paint(&painter, own, { QPointF(), page });
    // Painting has to be over before the image is read for saving.
    painter.end();
    const QByteArray format = bstrToQString(filterName).toLatin1();
    // Whatever makes saving fail, an unknown format as well as an unwritable path, is answered
    // with E_ACCESSDENIED.
    return painter.image().save(path, format.isEmpty() ? nullptr : format.constData()) ? S_OK : E_ACCESSDENIED;
}

HRESULT createSlide(IKCoreObject *parent, ISlide *slide, vynoldapi::_Slide **out)
{
    if (!out || !slide)
        return E_INVALIDARG;
    // Two calls for the same slide give two objects, so compare slides by SlideID and not by
    // pointer.
    auto *object = zbase::KComObject<KVSlide>::create();
    object->init(parent, slide);
    *out = object;
    return S_OK;
}
