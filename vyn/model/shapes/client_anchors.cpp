/*
 * Reads and writes the places of shapes in twips, while the shapes store EMU. GetAnchor() takes a
 * shape's own place or else that of the placeholder it follows, and SetAnchor() writes position
 * and size as the flags ask. The size methods build on these two. Slides and notes pages differ in
 * where a missing place comes from, in rounding and in whether a change is announced;
 * DocumentStateScope mutes the announcements.
 */
#include "vyn/model/shapes/client_anchors.h"

#include "core/base/units.h"
#include "core/drawing/geometry_2d.h"
#include "core/layer/change_hints.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <cmath>

using drawing::AbstractShape;

namespace {

/// Halves are rounded up.
int nearest(double value)
{
    // Below zero as well: 2.5 gives 3 and -2.5 gives -2, where std::lround() would give -3.
    return static_cast<int>(std::floor(value + 0.5));
}

// Clamps before the cast, as converting a double beyond the range of int is undefined. With 635
// EMU to the twip, 4000000 twips would be 2540000000, more than the 2147483647 that fit.
int limited(double value)
{
    return static_cast<int>(std::min<double>(std::max<double>(value, INT32_MIN), INT32_MAX));
}

// Rounds edges, not sizes, so that shapes that touch still do afterwards. A width can therefore be
// off by one: with nearest(), 0.5 to 2.0 becomes 1 to 2, which is 1 wide, though 1.5 by itself
// would give 2.
RECT toRect(const QRectF &place, double divisor, int (*round)(double))
{
    return { round(place.left() / divisor), round(place.top() / divisor), round(place.right() / divisor),
        round(place.bottom() / divisor) };
}

bool hasPlace(const AbstractShape *shape)
{
    return shape->hasOffset() || shape->hasExtents();
}

QRectF placeOf(const AbstractShape *shape)
{
    return { shape->offset(), shape->extents() };
}

// Tells whether anything was written, on which the notice depends. Without Move or a size flag the
// shape stays untouched.
bool applyAnchor(AbstractShape *shape, const RECT &anchor, int flags)
{
    if (flags & IKClientAnchor::Move)
        shape->setOffset({ double(limited(anchor.left * EmuPerTwip)), double(limited(anchor.top * EmuPerTwip)) });
    const bool sizes = flags & (IKClientAnchor::Size | IKClientAnchor::SizeToo);
    if (sizes) {
        // Subtracted as doubles, because the distance between extreme edges may not fit into an
        // int.
        const double width = double(anchor.right) - anchor.left, height = double(anchor.bottom) - anchor.top;
        shape->setExtents({ double(limited(width * EmuPerTwip)), double(limited(height * EmuPerTwip)) });
    }
    return sizes || flags & IKClientAnchor::Move;
}

HRESULT anchorSize(IKClientAnchor *anchor, AbstractShape *shape, int *width, int *height)
{
    RECT rect;
    const HRESULT hr = anchor->GetAnchor(shape, &rect);
    if (SUCCEEDED(hr)) {
        *width = rect.width();
        *height = rect.height();
    }
    return hr;
}

// Left and top stay, right and bottom move: 100 to 300 with a width of 50 becomes 100 to 150. The
// flags still decide what is written; with Move among them, an inherited position becomes the
// shape's own.
HRESULT setAnchorSize(IKClientAnchor *anchor, AbstractShape *shape, int width, int height, int flags)
{
    RECT rect;
    const HRESULT hr = anchor->GetAnchor(shape, &rect);
    if (FAILED(hr))
        return hr;
    rect.right = rect.left + width;
    rect.bottom = rect.top + height;
    return anchor->SetAnchor(shape, rect, flags);
}

}

const drawing::Transform2D *PlaceholderPlaces::inheritedPlace(const AbstractShape &shape) const
{
    const VynIndividualShape *placeholder = asPlaceholder(&shape);
    return placeholder ? placeholder->transform2DFetcher() : nullptr;
}

drawing::PictureRoom PlaceholderPlaces::pictureRoom(const AbstractShape &picture) const
{
    const VynIndividualShape *placeholder = asPlaceholder(&picture);
    if (!placeholder)
        return {};
    // With a place of its own, or made for pictures, the placeholder gives the picture its present
    // frame as room. Other placeholders go by the place they inherit.
    if (!placeholder->hasTransform2D() || placeholder->placeholderType() == PlaceholderPicture)
        return { placeOf(picture), true };
    return { isPlacedByHand(placeholder) ? QRectF() : placeholder->follow()->transform2DFetcher()->rect(), false };
}

// The rectangle starts as zeros and the result is S_OK in each case, so a shape without any place
// can be told by its empty rectangle only.
HRESULT KNormalAnchorImpl::GetAnchor(AbstractShape *shape, RECT *out)
{
    *out = RECT();
    if (shape->isBackground()) {
        if (const auto *page = m_document->objectProperty<DKPageSetup>(DKDocument::PageSetup))
            *out = { 0, 0, page->intProperty(DKPageSetup::SlideWidth), page->intProperty(DKPageSetup::SlideHeight) };
    } else if (shape->isChildShape()) {
        *out = toRect(placeOf(shape), 1, nearest); // the group has a space of its own
    } else if (hasPlace(shape)) {
        *out = toRect(placeOf(shape), EmuPerTwip, nearest);
    } else if (const VynIndividualShape *placeholder = asPlaceholder(shape)) {
        if (const drawing::Transform2D *inherited = placeholder->transform2DFetcher())
            *out = toRect(inherited->rect(), EmuPerTwip, nearest);
    }
    return S_OK;
}

HRESULT KNormalAnchorImpl::SetAnchor(AbstractShape *shape, const RECT &anchor, int flags)
{
    if (!m_document->canEdit())
        return E_ACCESSDENIED;
    // Children of groups are skipped with S_OK, as their numbers belong to the group's space.
    // m_suppressed has to stand last: before applyAnchor() it would stop the move itself, not just
    // its notice.
    if (!shape->isChildShape() && applyAnchor(shape, anchor, flags) && !m_suppressed)
        shape->notifyModelChanged(ChangeHint::Anchor);
    return S_OK;
}

HRESULT KNormalAnchorImpl::GetAnchorSize(AbstractShape *shape, int *width, int *height)
{
    return anchorSize(this, shape, width, height);
}

HRESULT KNormalAnchorImpl::SetAnchorSize(AbstractShape *shape, int width, int height, int flags)
{
    return setAnchorSize(this, shape, width, height, flags);
}

/// The placeholder of the notes master that has the same type.
static const AbstractShape *masterPlaceholder(const VynIndividualShape *shape)
{
    ISlideBase *page = getSlideBase(shape);
    zbase::tv_stdptr<IMasterBase> master;
    if (!page || FAILED(page->getFollowedMasterBase(master.put())))
        return nullptr;
    return GetPlaceholderShape(master.get(), shape->placeholderType());
}

HRESULT KNotesAnchorImpl::GetAnchor(AbstractShape *shape, RECT *out)
{
    *out = RECT();
    if (shape->isBackground()) {
        float width = 0, height = 0;
        IPageSetup *page = m_presentation->pageSetup();
        page->getNotesWidth(&width);
        page->getNotesHeight(&height);
        // Both sizes have to be at least 1 without their fraction, or both are replaced. So a
        // page's width is not paired with the height of A4.
        const bool known = int(width) && int(height);
        *out = { 0, 0, known ? int(width) : 11906, known ? int(height) : 16838 }; // A4
        return S_OK;
    }
    if (shape->isChildShape())
        return S_OK;
    const AbstractShape *source = shape;
    if (!hasPlace(shape)) {
        const VynIndividualShape *placeholder = asPlaceholder(shape);
        source = placeholder ? masterPlaceholder(placeholder) : nullptr;
    }
    const QRectF place = source ? placeOf(source) : QRectF();
    // A place without area leaves the zeros. Fractions are cut off here, not rounded as on slides:
    // 99.6 twips become 99.
    if (!place.isEmpty())
        *out = toRect(place, EmuPerTwip, [](double value) { return static_cast<int>(value); });
    return S_OK;
}

HRESULT KNotesAnchorImpl::SetAnchor(AbstractShape *shape, const RECT &anchor, int flags)
{
    if (!m_document->canEdit())
        return E_ACCESSDENIED;
    // No notice is sent from here, in contrast to slides.
    if (!shape->isChildShape())
        applyAnchor(shape, anchor, flags);
    return S_OK;
}

HRESULT KNotesAnchorImpl::GetAnchorSize(AbstractShape *shape, int *width, int *height)
{
    return anchorSize(this, shape, width, height);
}

HRESULT KNotesAnchorImpl::SetAnchorSize(AbstractShape *shape, int width, int height, int flags)
{
    return setAnchorSize(this, shape, width, height, flags);
}

DocumentStateScope::DocumentStateScope(IPresentation *presentation)
{
    zbase::tv_stdptr<IKClientAnchor> anchor;
    if (presentation && SUCCEEDED(presentation->getSlideAnchor(anchor.put())))
        m_anchor = anchor.query<IShapePosChangeHost>();
    if (m_anchor) {
        // Remembers the value instead of assuming 0, so scopes can nest: the inner one puts 1
        // back, the outer one 0. Without a presentation or an anchor that can be muted, the scope
        // does nothing.
        m_before = m_anchor->GetNotifySuppressed();
        m_anchor->SetNotifySuppressed(1);
    }
}

DocumentStateScope::~DocumentStateScope()
{
    if (m_anchor)
        m_anchor->SetNotifySuppressed(m_before);
}
