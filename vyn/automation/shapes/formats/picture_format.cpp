/*
 * Reads and changes how pictures look: their colours, transparency, resolution, frame and
 * cropping. Getters ask the items through commonOfPictures, which passes over those without a
 * picture and folds the rest into one answer. Setters take the picture out of an item with
 * pictureOf, change it and store it with setPictureOf; cropping works on a PictureCrop of the
 * shape instead, where the frame is the visible window and the picture lies behind it. A picture
 * with a frame or effects has two images, the finished one in the blip and the original in its
 * image layer.
 */
#include "vyn/automation/shapes/formats/picture_format.h"

#include "core/base/answer.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/picture_effect.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/svg.h"
#include "core/layer/change_hints.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/io/filters/long_work.h"

using namespace drawing;
using namespace oldapi;

// A shape answers with its picture; an item without a shape, such as a part of a chart, has one
// only if its fill is a picture. A null Fill means that there is none, and callers test for that.
Fill pictureOf(FormatItem &item)
{
    const Fill fill = item.shape() ? pictureOf(item.shape()) : item.fill();
    return item.shape() || fill.type() == FillPicture ? fill : Fill();
}

bool setPictureOf(FormatItem &item, const Fill &picture)
{
    // The shape's version gives no answer that is used here, so the comma makes it count as done.
    return item.shape() ? (setPictureOf(item.shape(), picture), true) : item.setFill(picture);
}

/// What all pictures answer; E_FAIL when there is none. get: T (FormatItem &)
template <class T, class Get>
static HRESULT commonOfPictures(FormatTarget &target, T *result, Get &&get)
{
    if (!result)
        return E_INVALIDARG;
    // Empty until the first picture is met, which tells "no picture" from any real value.
    std::optional<T> value;
    bool differ = false;
    target.read(FormatReach::Members, [&](FormatItem &item) {
        if (!pictureOf(item).isNull()) {
            const T own = get(item);
            // Keeps the first picture's value; later ones are just compared with it.
            value = value.value_or(own);
            differ = !sameFormat(own, *value);
        }
        // One difference settles the answer, so the walk ends there.
        return !differ;
    });
    // The result isn't touched in this case. When pictures differ, floating point answers become 0
    // and others the mixed value, both with S_FALSE.
    if (!value)
        return E_FAIL;
    *result = !differ ? *value : std::is_floating_point_v<T> ? T(0) : mixedValue<T>();
    return differ ? S_FALSE : S_OK;
}

// ---- Colours ----

namespace {

/// Scripts count from 0 to 1 and leave the picture as it is at 0.5.
double half(double value)
{
    // From the drawing's scale of -1 to 1 to that of scripts: 0.4 gives 0.7, and 0 gives 0.5.
    return value * 0.5 + 0.5;
}
// The way back from half: 0.7 gives 0.4. Values beyond the scale are cut off, so 1.3 gives 1 and
// not 1.6.
double whole(double value)
{
    return std::clamp((value - 0.5) * 2, -1.0, 1.0);
}

/// Light that somebody set makes a kind of its own, except for the watermark's.
ZavPictureColorType colorTypeOf(const Effects &effects)
{
    // The two enumerations are cast into each other, so their numbers have to stay the same.
    const PictureColors colors = pictureColors(effects);
    const bool isLit = colors == PictureColors::Automatic && effects.find<LuminanceEffect>();
    return ZavPictureColorType(isLit ? PictureColors::Other : colors);
}

/// Takes the light along.
void setColorType(Effects &effects, ZavPictureColorType type)
{
    // Has to go first: light that was left over would make an automatic picture answer as Other in
    // colorTypeOf.
    effects.removeAll(EffectLuminance);
    setPictureColors(effects, PictureColors(type));
}

// Stands for "no clear colour". get_TransparentBackground tells by it whether a picture has one.
constexpr int32_t NoColor = 0x98967F;

int32_t clearColorOf(FormatItem &item)
{
    const Effects effects = pictureOf(item).blip().effects();
    const auto *change = effects.find<ColorChangeEffect>();
    if (!change)
        return NoColor;
    // The effect may name a colour of the theme, so it is resolved with the item's own colours.
    const QColor color = change->from.toRgb(item.colors());
    // Red is in the lowest byte: red 255, green 128 and blue 0 give 0x0080FF.
    return color.red() | color.green() << 8 | color.blue() << 16;
}

void setClearColor(Effects &effects, int32_t rgb)
{
    // Just the three colour bytes count; the mask drops whatever stands above them, so -1 is
    // white.
    drawing::setClearColor(effects, Color::fromCOLORREF(unsigned(rgb) & 0xFFFFFF));
}

}

template <class T, class Get>
HRESULT KVynPictureFormat::readEffects(T *result, Get &&get)
{
    const HRESULT hr = commonOfPictures(
        *m_target, result, [&](FormatItem &item) { return T(get(pictureOf(item).blip().effects())); });
    // commonOfPictures answers 0 for numbers that differ, which would mean darkest or least
    // contrast on the scripts' scale. Brightness 0.5 and 0.7 therefore answer 0.5 with S_FALSE.
    if (hr == S_FALSE && std::is_floating_point_v<T>)
        *result = T(0.5); // as if nothing was changed
    return hr;
}

template <class Change, class... T>
HRESULT KVynPictureFormat::changeEffects(const char *method, Change &&change, const T &...arguments)
{
    return changeItems(
        FormatReach::Members, method,
        [&](FormatItem &item) {
            Fill picture = pictureOf(item);
            // Items without a picture count as done, so a mixed selection doesn't fail.
            if (picture.isNull())
                return true;
            // These are the effects of the blip itself, not those of its image layer, so nothing
            // has to be rendered anew as in picture_effects.cpp.
            change(picture.mutableBlip().mutableEffects());
            return setPictureOf(item, picture);
        },
        arguments...);
}

// Property, its type, what a setter accepts (others change nothing), how it is read from the picture's effects `e`, how it is written.
#define PROPERTY(Name, Type, accepted, read_, write_)                                                                  \
    HRESULT KVynPictureFormat::get_##Name(Type *result)                                                                \
    {                                                                                                                  \
        return readEffects(result, [](const Effects &e) { return read_; });                                            \
    }                                                                                                                  \
    HRESULT KVynPictureFormat::put_##Name(Type value)                                                                  \
    {                                                                                                                  \
        if (!(accepted))                                                                                               \
            return S_OK;                                                                                               \
        return changeEffects("put_" #Name, [=](Effects &e) { write_; }, value);                                        \
    }
// Brightness and contrast live in one LuminanceEffect, so each setter reads the other value from
// the picture and writes it back; otherwise setting one would reset the other. NaN and infinity
// are ignored with S_OK, and finite values beyond 0 to 1 are cut off by whole. ColorType replaces
// the light as well, so it has to be set before brightness and contrast.
PROPERTY(Brightness, float, std::isfinite(value), half(lightOf(e).brightness),
    setLight(e, LuminanceEffect(whole(value), lightOf(e).contrast)))
PROPERTY(Contrast, float, std::isfinite(value), half(lightOf(e).contrast),
    setLight(e, LuminanceEffect(lightOf(e).brightness, whole(value))))
PROPERTY(ColorType, ZavPictureColorType, value >= zavPictureAutomatic && value <= zavPictureWatermark, colorTypeOf(e),
    setColorType(e, value))
#undef PROPERTY

HRESULT KVynPictureFormat::IncrementBrightness(float increment)
{
    return changeEffects(
        "IncrementBrightness",
        [=](Effects &e) {
            // The step is added on the scripts' scale: a stored 0.4 is 0.7 there, plus 0.1 gives
            // 0.8, which is stored as 0.6. Each picture starts from its own value, and what goes
            // beyond the ends is lost.
            setLight(e, LuminanceEffect(whole(half(lightOf(e).brightness) + increment), lightOf(e).contrast));
        },
        increment);
}

HRESULT KVynPictureFormat::IncrementContrast(float increment)
{
    return changeEffects(
        "IncrementContrast",
        [=](Effects &e) {
            // Counts as for brightness, which is kept as it is.
            setLight(e, LuminanceEffect(lightOf(e).brightness, whole(half(lightOf(e).contrast) + increment)));
        },
        increment);
}

HRESULT KVynPictureFormat::get_TransparencyColor(int32_t *result)
{
    return commonOfPictures(*m_target, result, clearColorOf);
}

HRESULT KVynPictureFormat::put_TransparencyColor(int32_t value)
{
    return changeEffects("put_TransparencyColor", [=](Effects &e) { setClearColor(e, value); }, value);
}

HRESULT KVynPictureFormat::get_TransparentBackground(ZavTriState *result)
{
    if (!result)
        return E_INVALIDARG;
    // Preset so that the comparison below has a defined value.
    int32_t color = NoColor;
    const HRESULT hr = get_TransparencyColor(&color);
    *result = FAILED(hr) ? zavTriStateMixed : triState(color != NoColor);
    // A target without pictures is answered as mixed with S_FALSE, not as an error.
    return FAILED(hr) ? S_FALSE : S_OK;
}

HRESULT KVynPictureFormat::put_TransparentBackground(ZavTriState value)
{
    constexpr int32_t White = 0xFFFFFF;
    return changeEffects(
        "put_TransparentBackground",
        [=](Effects &e) {
            // Looked up for each picture, so a toggle turns each one by its own state. A picture
            // that already has a clear colour keeps it when switched on; white is just the start
            // for those without one.
            const bool now = e.find<ColorChangeEffect>();
            if (!wantedState(value, now))
                e.removeAll(EffectColorChange);
            else if (!now)
                setClearColor(e, White);
        },
        value);
}

HRESULT KVynPictureFormat::get_Transparency(float *result)
{
    // The helper's figure is an opacity in per cent, so 60 answers as 0.4.
    return commonOfPictures(*m_target, result,
        [](FormatItem &item) { return float(1 - Imp_Helper::_getTransparency(pictureOf(item)) / 100.0); });
}

HRESULT KVynPictureFormat::put_Transparency(float value)
{
    // The negated range refuses NaN too, before anything is changed.
    if (!(value >= 0 && value <= 1))
        return E_INVALIDARG;
    return changeItems(
        FormatReach::Members, "put_Transparency",
        [=](FormatItem &item) {
            Fill picture = pictureOf(item);
            if (picture.isNull())
                return true;
            // Turned into whole per cents of opacity: 0.4 is stored as 60.
            Imp_Helper::_setTransparency(picture, 100 - qRound(double(value) * 100));
            return setPictureOf(item, picture);
        },
        value);
}

HRESULT KVynPictureFormat::ResetColors()
{
    // Takes away light, colour type and clear colour at once. The effects of the image layer
    // aren't in this list and stay.
    return changeEffects("ResetColors", [](Effects &e) { e.clear(); });
}

HRESULT KVynPictureFormat::Compress(double dpi, bool deleteCropped)
{
    const auto compress = [=] {
        // Lasts until the end of the lambda and so covers the gathering as well as the
        // compressing.
        const WithoutEvents inStep;
        // Gathered first, because compressPictures takes all shapes in one call.
        std::vector<AbstractShape *> shapes;
        eachOf(*m_target, FormatReach::Members, [&](FormatItem &item) {
            if (item.shape()) // parts of charts have none
                shapes.push_back(item.shape());
        });
        return compressPictures(shapes, { dpi, deleteCropped, true });
    };
    return apiCall(this, documentOf(m_target->owner()), { apiName(), "Compress" }, compress, dpi, deleteCropped);
}

HRESULT KVynPictureFormat::CanDecreResolution(float pixelsPerInch, BOOL *result)
{
    // NaN is refused along with 0 and negative numbers.
    if (!result || !(pixelsPerInch > 0))
        return E_INVALIDARG;
    *result = anyOf(m_target.get(), FormatReach::Members, [=](FormatItem &item) {
        // hasPicture goes first, since items without a shape or a picture have nothing to measure.
        return hasPicture(item.shape()) && _CanPicDecreResolution(item.shape(), pixelsPerInch);
    }) ? -1 : 0;
    // The result is already written when this fails for want of an owner.
    return m_target->owner() ? S_OK : E_FAIL;
}

HRESULT KVynPictureFormat::DecreResolution(float pixelsPerInch)
{
    // Cropped parts are kept. NaN fails the comparison and is refused.
    return pixelsPerInch > 0 ? Compress(pixelsPerInch, false) : E_INVALIDARG;
}

HRESULT KVynPictureFormat::DeleteCroppedSides()
{
    // No resolution is asked for here, so 0 is passed for it.
    return Compress(0, true);
}

HRESULT KVynPictureFormat::HasLargeCompressiblePicture(int32_t *has)
{
    // 2 << 20 is 2097152 bytes. It is compared with the size of the picture's stored data, not
    // with its pixels.
    constexpr qint64 Large = 2 << 20;
    if (!has)
        return E_INVALIDARG;
    *has = 0;
    // With the setting off the answer is 0 with S_OK, and no picture is looked at.
    if (!KVApplication::getInstance()->settings()->number(Setting::IsShowPicCompressDlg))
        return S_OK;
    *has = anyOf(m_target.get(), FormatReach::Members, [](FormatItem &item) {
        IKBlipAtom *atom = hasPicture(item.shape()) ? pictureOf(item).blip().blipAtom() : nullptr;
        // The order guards the pointers: atom and source are tested before they are used, and the
        // question about resolution comes last.
        return atom && atom->source() && atom->source()->size() >= Large && _CanDecreaseDPI(atom, item.shape());
    });
    return m_target->owner() ? S_OK : E_FAIL;
}

HRESULT KVynPictureFormat::CheckPictureBlips(BOOL *result)
{
    // True for the first item of any kind, so this just tells whether something is selected. The
    // answer is then 0, whether or not it is a picture.
    const bool isThere = anyOf(m_target.get(), FormatReach::AsSelected, [](FormatItem &) { return true; });
    return isThere ? answer<BOOL>(result, 0) : E_FAIL;
}

/// Without its frame.
static IKBlipAtom *originalOf(const Fill &picture)
{
    // With image properties the blip's own atom is the finished picture, and the original lies in
    // the layer.
    return picture.blip().hasImageProperties() ? picture.blip().imageLayer().blipAtom() : picture.blip().blipAtom();
}

HRESULT KVynPictureFormat::GetPictureExtension(int32_t index, BSTR *extension)
{
    QByteArray suffixes;
    eachOf(*m_target, FormatReach::AsSelected, [&](FormatItem &item) {
        // Counts down to the wanted item: an index of 2 matches at the third one. It goes below 0
        // afterwards, so later items don't match. Items without a picture are counted too.
        const IKBlipAtom *atom = index-- == 0 ? pictureOf(item).blip().blipAtom() : nullptr;
        if (const zpt::PictureFormat *format = atom ? zpt::pictureFormatOfBlip(atom->type()) : nullptr)
            suffixes = format->suffixes;
    });
    // Empty when the index is too high, when the item has no picture or when its format is
    // unknown. If a format has several suffixes, the first one is answered.
    if (!extension || suffixes.isEmpty())
        return extension ? E_FAIL : E_INVALIDARG;
    *extension = bstrFrom(QString::fromLatin1(suffixes.split(' ').first()));
    return S_OK;
}

QImage KVynPictureFormat::GetImage()
{
    constexpr int LongerSide = 1024;
    QVector<BlipAtomPtr> pictures;
    // Items without a picture add a null entry, so the test below asks for exactly one item in
    // all, not for one picture among others.
    eachOf(*m_target, FormatReach::Members, [&](FormatItem &item) { pictures.append(originalOf(pictureOf(item))); });
    if (pictures.size() != 1 || !pictures.first())
        return {};
    const zpt::VariantImage image = pictures.first()->image();
    const QSize size(image.orgWidth(), image.orgHeight());
    // Pixels are handed out in their own size. Drawn pictures have none, so their longer side
    // becomes 1024: 300 by 150 gives 1024 by 512.
    return image.isRaster() ? image.toImage() : image.toImage(size.scaled(LongerSide, LongerSide, Qt::KeepAspectRatio));
}

HRESULT KVynPictureFormat::GetPictureImage(BSTR fileName)
{
    const QImage image = GetImage();
    // Qt picks the format by the suffix of the file name.
    return !image.isNull() && image.save(bstrToQString(fileName)) ? S_OK : E_FAIL;
}

HRESULT KVynPictureFormat::Set_PicFrame(const QImage &framed)
{
    // Counted beforehand because a framed image fits just one picture; with more or fewer items
    // nothing is changed.
    int count = 0;
    eachOf(*m_target, FormatReach::Members, [&](FormatItem &) { ++count; });
    return count != 1 || framed.isNull() ? E_FAIL : changeItems(FormatReach::Members, "Set_PicFrame", [&](FormatItem &item) {
        Fill picture = pictureOf(item);
        BlipAtomPtr finished;
        IKPictureStore *store = pictureStoreOf(item.host());
        // The framed image is stored as PNG. If that fails, the function leaves before the picture
        // is touched.
        if (picture.isNull() || !store || FAILED(store->createFromImage(BlipPng, framed, finished.put())))
            return false;
        Blip &blip = picture.mutableBlip();
        // The first frame moves the original into the image layer, which has to happen before the
        // blip gets the framed image. With later frames the original is there already and must not
        // be replaced by a framed one.
        if (!blip.hasImageProperties())
            mutableImageLayer(blip).setBlipAtom(blip.blipAtom());
        blip.setBlipAtom(finished.get());
        return setPictureOf(item, picture);
    });
}

HRESULT KVynPictureFormat::Set_PicFrame(BSTR fileName)
{
    // A file that can't be loaded gives a null image, which the other version refuses.
    return Set_PicFrame(QImage(bstrToQString(fileName)));
}

HRESULT KVynPictureFormat::get_IsEditablePicture(oldapi::ZavTriState *result)
{
    bool isEditable = false;
    const bool isThere = eachOf(*m_target, FormatReach::AsSelected, [&](FormatItem &item) {
        const IKBlipAtom *atom = pictureOf(item).blip().blipAtom();
        // One suitable item is enough. Vector pictures qualify at once; others need an image that
        // could be loaded and has at most one frame, so animations are out. TIFF is excepted from
        // the count of frames.
        isEditable |= (item.shape() && item.shape()->svg().isValid()) || (atom && !atom->image().isNull() && (atom->type() == BlipTiff || atom->image().frameCount() <= 1));
    });
    return isThere ? answer(result, triState(isEditable)) : E_FAIL;
}

HRESULT KVynPictureFormat::DeletePicFrame()
{
    return changeItems(FormatReach::Members, "DeletePicFrame", [](FormatItem &item) {
        Fill picture = pictureOf(item);
        // The finished picture is rendered anew from the original in the layer. The frame was just
        // part of the finished image, so it is gone, while effects kept in the layer are applied
        // again. Pictures without image properties have no frame and count as done.
        return !picture.blip().hasImageProperties()
            || (refreshPicture(picture.mutableBlip(), pictureStoreOf(item.host())) && setPictureOf(item, picture));
    });
}

// ---- Cropping ----

namespace {

template <class Change>
auto croppingBy(Change &&change)
{
    // Captures by value because the function is used after croppingBy has returned. Items without
    // a picture count as done; for the others the crop is read, changed and stored in the shape in
    // one go.
    return [=](FormatItem &item) {
        if (!hasPicture(item.shape()))
            return true;
        PictureCrop crop(item.shape());
        change(crop, item.shape());
        return crop.store(item.shape());
    };
}

// How large the picture shows, as a part of its own size: margins count in that one, so they stay when it is scaled.
double across(const PictureCrop &crop, const AbstractShape *shape)
{
    // A picture 200 points wide that shows at 100 gives 0.5. The original size is in points, hence
    // the factor.
    return crop.picture.width() / (originalSizeOf(shape).width() * EmuPerPoint);
}
// The same for the height, apart from across because a picture may be stretched in one direction.
double down(const PictureCrop &crop, const AbstractShape *shape)
{
    return crop.picture.height() / (originalSizeOf(shape).height() * EmuPerPoint);
}

}

// Class, property, how it is read from the crop `c` of the shape and how it is written; EMU.
#define CROP(Class, Name, read_, write_)                                                                               \
    HRESULT Class::get_##Name(float *result)                                                                           \
    {                                                                                                                  \
        bool isShape = true;                                                                                           \
        const HRESULT hr = commonOfPictures(*m_target, result, [&isShape](FormatItem &item) {                          \
            const AbstractShape *shape = item.shape();                                                                 \
            if (!(isShape = shape))                                                                                    \
                return 0.f;                                                                                            \
            const PictureCrop c(shape);                                                                                \
            return float((read_) / EmuPerPoint);                                                                       \
        });                                                                                                            \
        return isShape ? hr : E_FAIL;                                                                                  \
    }                                                                                                                  \
    HRESULT Class::put_##Name(float value)                                                                             \
    {                                                                                                                  \
        if (!std::isfinite(value))                                                                                     \
            return E_INVALIDARG;                                                                                       \
        const double emu = value * EmuPerPoint;                                                                        \
        return changeItems(FormatReach::Members, "put_" #Name, croppingBy([=](PictureCrop &c, const AbstractShape *shape) { write_; }), value); \
    }
// With across at 0.5, a left margin of 20 points moves the frame's edge 20 * 12700 * 0.5 = 127000
// EMU into the picture, and reading divides by the same factor to get 20 again. setLeft and its
// like move one edge and leave the opposite one, so margins don't disturb each other. A negative
// margin puts the frame outside the picture.
CROP(KVynPictureFormat, CropLeft, (c.frame.left() - c.picture.left()) / across(c, shape),
    c.frame.setLeft(c.picture.left() + emu * across(c, shape)))
CROP(KVynPictureFormat, CropTop, (c.frame.top() - c.picture.top()) / down(c, shape),
    c.frame.setTop(c.picture.top() + emu * down(c, shape)))
CROP(KVynPictureFormat, CropRight, (c.picture.right() - c.frame.right()) / across(c, shape),
    c.frame.setRight(c.picture.right() - emu * across(c, shape)))
CROP(KVynPictureFormat, CropBottom, (c.picture.bottom() - c.frame.bottom()) / down(c, shape),
    c.frame.setBottom(c.picture.bottom() - emu * down(c, shape)))

CROP(KVynCrop, ShapeLeft, c.frame.left(), c.frame.moveLeft(emu))
CROP(KVynCrop, ShapeTop, c.frame.top(), c.frame.moveTop(emu))
CROP(KVynCrop, ShapeWidth, c.frame.width(), c.frame.setWidth(emu))
CROP(KVynCrop, ShapeHeight, c.frame.height(), c.frame.setHeight(emu))
// The offset is that of the picture's centre from the shape's.
CROP(KVynCrop, PictureOffsetX, c.picture.center().x() - c.frame.center().x(),
    c.picture.moveCenter({ c.frame.center().x() + emu, c.picture.center().y() }))
CROP(KVynCrop, PictureOffsetY, c.picture.center().y() - c.frame.center().y(),
    c.picture.moveCenter({ c.picture.center().x(), c.frame.center().y() + emu }))

template <class Size>
static void resizeAboutCentre(QRectF &rect, Size &&size)
{
    // setWidth and setHeight of a QRectF keep the left or top edge, which would shift the centre
    // and with it the picture's offset. From 0 to 100 the centre is 50; a width of 60 then has to
    // start at 20.
    const QPointF centre = rect.center();
    size(rect);
    rect.moveCenter(centre);
}
// The frame stays as it is, so another size of the picture changes what is cropped and how
// CropLeft and its like answer.
CROP(KVynCrop, PictureWidth, c.picture.width(), resizeAboutCentre(c.picture, [=](QRectF &r) { r.setWidth(emu); }))
CROP(KVynCrop, PictureHeight, c.picture.height(), resizeAboutCentre(c.picture, [=](QRectF &r) { r.setHeight(emu); }))

HRESULT KVynPictureFormat::get_Crop(ZavCrop **result)
{
    int count = 0, pictures = 0;
    eachOf(*m_target, FormatReach::AsSelected, [&](FormatItem &item) {
        ++count;
        pictures += hasPicture(item.shape());
    });
    // Every selected item must be a picture, and there must be at least one. The test is left out
    // for a missing result, which is passed on to createFormat.
    if (result && (!count || pictures != count))
        return E_FAIL;
    return createFormat<KVynCrop>(this, m_target, result);
}

HRESULT KVynPictureFormat::ResetCrop()
{
    // The frame grows or shrinks to the whole picture, so all four margins become 0 while the
    // picture keeps its size and place.
    return changeItems(FormatReach::Members, "ResetCrop", croppingBy([](PictureCrop &c, const AbstractShape *) { c.frame = c.picture; }));
}

HRESULT KVynCrop::Reset()
{
    // Does the same as ResetCrop, but through the crop object and under its own name.
    return changeItems(FormatReach::Members, "Reset", croppingBy([](PictureCrop &c, const AbstractShape *) { c.frame = c.picture; }));
}
