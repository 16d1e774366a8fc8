/*
 * Gives scripts the measures of slides, notes pages and paper in points, while the model keeps
 * them in twips, 20 to a point. Slides and notes share their helpers: a Size holds the two
 * functions that read and write one kind of page, so a new size passes through a resizing
 * function. Each setter first checks or clamps its arguments, then hands change() a lambda that
 * gets the presentation to write to. Getters answer E_FAIL when there is no document.
 */
#include "vyn/automation/presentation/page_setup.h"

#include "core/base/units.h"
#include "core/runtime/texts.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_sizes.h"

namespace {

// Both limits are in points and belong to the range. In twips they are 1440 and 80628.
constexpr float LeastSide = 72, MostSide = 4031.4f; // 142.22 cm, as in the dialog
bool isSide(float length) { return length >= LeastSide && length <= MostSide; }

}

// Writing through Slides leaves the way of scaling to resizeSlidesFurther. The two calls that take
// a scale mode from the script go to resizeSlides directly instead.
const KVPageSetup::Size KVPageSetup::Slides { slideSize, resizeSlidesFurther };
const KVPageSetup::Size KVPageSetup::Notes { notesSize, resizeNotes };

// ---- Lengths ----

HRESULT KVPageSetup::side(const Size &size, qreal (QSizeF::*side)() const, float *result) const
{
    return document() ? answer(result, (size.read(document()).*side)() / TwipsPerPoint) : E_FAIL;
}

HRESULT KVPageSetup::setSide(const Size &size, void (QSizeF::*side)(qreal), const char *method, float value)
{
    // A length out of range is clamped, not refused: 50 becomes 72 points, which is 1440 twips,
    // and 10000 becomes 4031.4 points, which is 80628.
    return change(
        { "PageSetup", method },
        [&](KPresentation *own) {
            // The model takes both sides at once, so the present size is read first and the side
            // not asked for keeps its value.
            QSizeF wanted = size.read(own);
            (wanted.*side)(qRound(qBound(LeastSide, value, MostSide) * TwipsPerPoint));
            return size.write(own, wanted);
        },
        value);
}

HRESULT KVPageSetup::get_SlideHeight(float *result) { return side(Slides, &QSizeF::height, result); }
HRESULT KVPageSetup::put_SlideHeight(float value) { return setSide(Slides, &QSizeF::setHeight, "put_SlideHeight", value); }
HRESULT KVPageSetup::get_SlideWidth(float *result) { return side(Slides, &QSizeF::width, result); }
HRESULT KVPageSetup::put_SlideWidth(float value) { return setSide(Slides, &QSizeF::setWidth, "put_SlideWidth", value); }
HRESULT KVPageSetup::get_NotesHeight(float *result) { return side(Notes, &QSizeF::height, result); }
HRESULT KVPageSetup::put_NotesHeight(float value) { return setSide(Notes, &QSizeF::setHeight, "put_NotesHeight", value); }
HRESULT KVPageSetup::get_NotesWidth(float *result) { return side(Notes, &QSizeF::width, result); }
HRESULT KVPageSetup::put_NotesWidth(float value) { return setSide(Notes, &QSizeF::setWidth, "put_NotesWidth", value); }

HRESULT KVPageSetup::setSlideSize(const char *method, float width, float height, int32_t scaleMode, MasterShapes masters)
{
    // Tested before the lambda casts the number to ScaleSlideMode, so that no number outside the
    // two modes reaches the resizing.
    if (scaleMode < int(ScaleSlideMode::EnsureFit) || scaleMode > int(ScaleSlideMode::Fit))
        return E_INVALIDARG;
    return change(
        { "PageSetup", method },
        [&](KPresentation *own) {
            // Sides are clamped here, whereas SetSlideDimensions refuses the same values.
            const QSizeF wanted(qBound(LeastSide, width, MostSide), qBound(LeastSide, height, MostSide));
            const HRESULT hr = resizeSlides(own, wanted * TwipsPerPoint, ScaleSlideMode(scaleMode), masters);
            // The kind becomes CustomSize after a resize that answered S_OK. Any other answer,
            // S_FALSE included, goes back to the caller and the old kind stays.
            return hr == S_OK ? own->pageSetup()->setSlideSizeKind(CustomSize) : hr;
        },
        width, height, scaleMode);
}

// The printed page.

HRESULT KVPageSetup::get_PaperWidth(float *result)
{
    // The condition runs before the answer is worked out, so twips is filled by then: 11906 twips
    // give 595.3 points.
    float twips = 0;
    return document() && SUCCEEDED(document()->pageSetup()->getPageWidth(&twips))
        ? answer(result, twips / TwipsPerPoint)
        : E_FAIL;
}

HRESULT KVPageSetup::put_PaperWidth(float value)
{
    return change(
        { "PageSetup", "put_PaperWidth" },
        [&](KPresentation *own) {
            // Paper bypasses Size: this writes the page setup alone and calls no resizing of
            // slides or notes.
            return own->pageSetup()->setPageWidth(qBound(LeastSide, value, MostSide) * float(TwipsPerPoint));
        },
        value);
}

HRESULT KVPageSetup::get_PaperHeight(float *result)
{
    float twips = 0;
    return document() && SUCCEEDED(document()->pageSetup()->getPageHeight(&twips))
        ? answer(result, twips / TwipsPerPoint)
        : E_FAIL;
}

HRESULT KVPageSetup::put_PaperHeight(float value)
{
    return change(
        { "PageSetup", "put_PaperHeight" },
        [&](KPresentation *own) {
            return own->pageSetup()->setPageHeight(qBound(LeastSide, value, MostSide) * float(TwipsPerPoint));
        },
        value);
}

// ---- Orientation ----

HRESULT KVPageSetup::orientation(const Size &size, int32_t *result) const
{
    // Without a document this is a default QSizeF, whose sides are -1. It counts as empty, so the
    // one test below covers that case as well as a size without area.
    const QSizeF now = document() ? size.read(document()) : QSizeF();
    if (now.isEmpty())
        return E_FAIL;
    // A square page counts as landscape, since its width is not less than its height.
    return answer(result, now.width() < now.height() ? IPageSetup::Portrait : IPageSetup::Landscape);
}

HRESULT KVPageSetup::setOrientation(const Size &size, const ApiMember &member, int32_t value)
{
    if (value != IPageSetup::Landscape && value != IPageSetup::Portrait)
        return E_INVALIDARG;
    return change(
        member,
        [&](KPresentation *own) {
            const QSizeF now = size.read(own);
            // Must judge a page as orientation() does. A page of 14400 by 10800 asked to be
            // portrait is written as 10800 by 14400; asked to be landscape, it gives S_FALSE and
            // nothing is written.
            const bool isPortrait = now.width() < now.height();
            return isPortrait == (value == IPageSetup::Portrait) ? S_FALSE : size.write(own, now.transposed());
        },
        value);
}

HRESULT KVPageSetup::get_SlideOrientation(int32_t *result) { return orientation(Slides, result); }
HRESULT KVPageSetup::put_SlideOrientation(int32_t value)
{
    return setOrientation(Slides, { "PageSetup", "put_SlideOrientation" }, value);
}
HRESULT KVPageSetup::get_NotesOrientation(int32_t *result) { return orientation(Notes, result); }
HRESULT KVPageSetup::put_NotesOrientation(int32_t value)
{
    static const NamedText landscape { "Landscape" };
    static const NamedText portrait { "Portrait" };
    // Any value but Landscape picks the second text. That has no effect for wrong values, as
    // setOrientation refuses them before it calls change().
    const NamedText &step = value == IPageSetup::Landscape ? landscape : portrait;
    return setOrientation(Notes, { "PageSetup", "put_NotesOrientation", step.text() }, value);
}

// ---- Sizes with a number ----

HRESULT KVPageSetup::get_SlideSize(int32_t *result)
{
    // Stays the answer if the page setup leaves the variable untouched.
    int type = CustomSize;
    if (!document())
        return E_FAIL;
    document()->pageSetup()->getSlideSizeKind(&type);
    return answer(result, type);
}

HRESULT KVPageSetup::setSize(const char *method, int32_t type, bool keepOrientation)
{
    // A number without a size of its own is refused. CustomSize is the exception: it changes the
    // kind and leaves the size as it is.
    const QSizeF wanted = sizeOfKind(type);
    if (wanted.isEmpty() && type != CustomSize)
        return E_INVALIDARG;
    return change(
        { "PageSetup", method },
        [&](KPresentation *own) {
            const QSizeF now = slideSize(own);
            // If slides are now 10800 by 14400 and the kind means 14400 by 10800, the sides are
            // swapped and the slides stay upright. Without keepOrientation the size is taken as
            // listed.
            const bool turns = keepOrientation && now.height() > now.width();
            const HRESULT hr =
                type == CustomSize ? S_OK : Slides.write(own, turns ? wanted.transposed() : wanted);
            // The kind follows the size, so a failed resize leaves the old kind. S_FALSE counts as
            // success here, unlike in setSlideSize.
            return SUCCEEDED(hr) ? own->pageSetup()->setSlideSizeKind(type) : hr;
        },
        type);
}

HRESULT KVPageSetup::put_SlideSize(int32_t value)
{
    return setSize("put_SlideSize", value, false);
}

HRESULT KVPageSetup::SetSlideSizeKeepOrientation(int32_t type)
{
    return setSize("SetSlideSizeKeepOrientation", type, true);
}

HRESULT KVPageSetup::SetSlideDimensions(float width, float height, int32_t scaling)
{
    // The comparisons in isSide are false for NaN, so that is refused too.
    if (!isSide(width) || !isSide(height) || scaling < int(ScaleSlideMode::EnsureFit) || scaling > int(ScaleSlideMode::Fit))
        return E_INVALIDARG;
    return change(
        { "PageSetup", "SetSlideDimensions" },
        [&](KPresentation *own) {
            // Rounded to whole twips before comparing, so 720 by 540 points on slides of 14400 by
            // 10800 twips gives S_FALSE and resizes nothing.
            const QSizeF wanted(qRound(width * TwipsPerPoint), qRound(height * TwipsPerPoint));
            return wanted == slideSize(own) ? S_FALSE : resizeSlides(own, wanted, ScaleSlideMode(scaling));
        },
        width, height, scaling);
}

HRESULT KVPageSetup::get_FirstSlideNumber(int32_t *result)
{
    int number = 1;
    return document() && SUCCEEDED(document()->pageSetup()->getFirstSlideNumber(&number)) ? answer(result, number) : E_FAIL;
}

HRESULT KVPageSetup::put_FirstSlideNumber(int32_t value)
{
    // Zero is allowed, so numbering may start at 0. 10000 is refused, not clamped.
    constexpr int Largest = 9999;
    if (value < 0 || value > Largest)
        return E_INVALIDARG;
    return change(
        { "PageSetup", "put_FirstSlideNumber" },
        [&](KPresentation *own) { return own->pageSetup()->setFirstSlideNumber(value); }, value);
}
