/*
 * Declares how shapes on slides and notes pages report and take their places, and how moving them
 * is kept quiet. Both anchors implement IKClientAnchor and share PlaceholderPlaces, which answers
 * questions about inherited places. The one for slides also offers IShapePosChangeHost, whose flag
 * DocumentStateScope raises while it lives. Anchors point back to their owners without a
 * reference, so they must not be used after these are gone.
 */
#pragma once
#include "core/base/ptr.h"
#include "core/drawing/shape_face.h"
#include "core/drawing/shape_place.h"

class DKDocument;
struct IPresentation;

/// Switches the notices off that moving a shape sends.
struct IShapePosChangeHost : IUnknown {
    virtual void AttachHost(IUnknown *host) = 0;
    virtual void DetachHost() = 0;
    // A flag and not a counter: whoever sets it has to put the former value back, or notices
    // return too early for an outer user.
    virtual void SetNotifySuppressed(int suppressed) = 0;
    virtual int GetNotifySuppressed() = 0;
};
Z_IID(IShapePosChangeHost, "E3ED17C0-D153-4425-A31C-C6FF06AFC7B0")

/// Placeholders lie where those do that they follow.
class PlaceholderPlaces : public drawing::IInheritedPlace {
public:
    // Null for a shape that is no placeholder, and when no placeholder up the chain states a
    // place.
    const drawing::Transform2D *inheritedPlace(const drawing::AbstractShape &shape) const override;
    drawing::PictureRoom pictureRoom(const drawing::AbstractShape &picture) const override;

protected:
    // Protected, so that nobody deletes an anchor through this base.
    ~PlaceholderPlaces() = default;
};

/// Places of shapes on slides, masters and layouts.
class KNormalAnchorImpl : public IKClientAnchor, public IShapePosChangeHost, public PlaceholderPlaces {
    Z_MAP_BEGIN(KNormalAnchorImpl)
    Z_ITEM(IKClientAnchor)
    Z_ITEM(IShapePosChangeHost)
    Z_MAP_END
public:
    /// The document record owns the anchor.
    explicit KNormalAnchorImpl(DKDocument *document)
        : m_document(document)
    {
    }

    // In twips, except for children of groups, which are given in units of their group.
    HRESULT GetAnchor(drawing::AbstractShape *shape, RECT *out) override;
    // Move writes left and top, Size or SizeToo the extents; the rest of the rectangle is ignored.
    HRESULT SetAnchor(drawing::AbstractShape *shape, const RECT &anchor, int flags) override;
    HRESULT GetAnchorSize(drawing::AbstractShape *shape, int *width, int *height) override;
    HRESULT SetAnchorSize(drawing::AbstractShape *shape, int width, int height, int flags) override;

    // Holds a reference until DetachHost(). A host that holds the anchor in turn has to call that,
    // or neither is freed.
    void AttachHost(IUnknown *host) override { m_host = host; }
    void DetachHost() override { m_host.reset(); }
    void SetNotifySuppressed(int suppressed) override { m_suppressed = suppressed; }
    int GetNotifySuppressed() override { return m_suppressed; }

protected:
    ~KNormalAnchorImpl() = default;

private:
    DKDocument *m_document;
    zbase::tv_stdptr<IUnknown> m_host;
    int m_suppressed = 0;
};

/// Places of shapes on notes pages.
class KNotesAnchorImpl : public IKClientAnchor, public PlaceholderPlaces {
    Z_MAP_BEGIN(KNotesAnchorImpl)
    Z_ITEM(IKClientAnchor)
    Z_MAP_END
public:
    /// The presentation owns the anchor.
    KNotesAnchorImpl(IPresentation *presentation, DKDocument *document)
        : m_presentation(presentation)
        , m_document(document)
    {
    }

    HRESULT GetAnchor(drawing::AbstractShape *shape, RECT *out) override;
    HRESULT SetAnchor(drawing::AbstractShape *shape, const RECT &anchor, int flags) override;
    HRESULT GetAnchorSize(drawing::AbstractShape *shape, int *width, int *height) override;
    HRESULT SetAnchorSize(drawing::AbstractShape *shape, int width, int height, int flags) override;

protected:
    ~KNotesAnchorImpl() = default;

private:
    IPresentation *m_presentation;
    DKDocument *m_document;
};

/// For a scope: shapes are moved without notices.
class DocumentStateScope {
public:
    explicit DocumentStateScope(IPresentation *presentation);
    ~DocumentStateScope();
    // A copy would put the flag back a second time, perhaps while another scope still needs it.
    DocumentStateScope(const DocumentStateScope &) = delete;
    DocumentStateScope &operator=(const DocumentStateScope &) = delete;

private:
    zbase::tv_stdptr<IShapePosChangeHost> m_anchor;
    int m_before = 0;
};
