#pragma once
// Panes of a document window, as tools, widgets and commands see them beside their faces as views.
// Pointers come without a reference unless they are out-parameters.
#include "vyn/api/interfaces/faces.h"

#include <QRect>
#include <QString>

class VynAbstractDocumentVisual;
struct ICommandDispatcherEx;
struct IPaneEventHost;
struct IPaneService;

/// The caret of a pane, kept in twips, so that it stays at its place in the document.
struct IVynCaret : IUnknown {
    /// S_FALSE, and nothing changes, for an empty rectangle.
    virtual HRESULT SetRect(const QRect &twips) = 0;
    virtual HRESULT GetRect(QRect *twips) = 0;
    /// Not at once: with the next refresh of the pane.
    virtual HRESULT SetVisible(int visible, int atOnce) = 0;
    virtual HRESULT GetVisible(int *out) = 0;
};
Z_IID(IVynCaret, "27777946-5EB2-47F8-891F-9589AE9ABFFE")

/// How a pane finds its zoom.
enum PaneZoomMode {
    OwnZoom = 0, ///< it keeps the zoom it was given
    OwnOrFittingZoom = 1, ///< that, or the page always fits into the view
    ZoomByWidth = 2, ///< it follows the width of the pane, as thumbnails do
};

struct IKPaneInfo : IUnknown {
    virtual HRESULT QueryService(const GUID &id, void **out) = 0;
    virtual int GetPaneKind() = 0; ///< a ViewKind
    virtual IPaneService *GetPaneAgent() = 0;
    virtual VynAbstractDocumentVisual *GetDocumentVisual() = 0;
    virtual HRESULT GetCommandDispatcher(ICommandDispatcherEx **out) = 0;

    // Zoom, in percent. Thumbnails count a quarter of a slide as 100.
    virtual int GetZoomMode() = 0;
    virtual int GetMaxZoom() = 0;
    virtual int GetMinZoom() = 0;
    virtual HRESULT GetFitFlag(int *out) = 0;
    virtual HRESULT SetFit(int fit) = 0;
    virtual HRESULT GetZoom(float *percent) = 0;
    virtual HRESULT SetZoom(float percent) = 0;
    /// As a user sets it: ends fitting, and thumbnails make room for the new size.
    virtual HRESULT SetZoomPercent(int percent) = 0;
    /// Makes the column of thumbnails as wide as they are at that zoom; 0: at the present one.
    virtual HRESULT FitThumbnailPaneWidth(float percent) = 0;

    // Caret and input method
    virtual HRESULT GetCaret(IVynCaret **out) = 0;
    /// The caret is put right at the next quiet moment.
    virtual HRESULT SetCaretRefresh(int on) = 0;
    /// A caret that nobody sees, for tools that must have one.
    virtual ICaret *GetFakeCaret() = 0;
    /// Takes over the text that an input method composes, or drops it.
    virtual HRESULT EndComposition(int keep) = 0;
    /// The paragraph that is being edited, without its mark; both ends of the selection are positions in it. E_FAIL
    /// while no text is edited.
    virtual HRESULT GetEditedParagraph(QString *text, int *anchor, int *cursor) = 0;
    /// By such positions.
    virtual HRESULT SelectInParagraph(int start, int length) = 0;
    /// What letters typed at the caret look like, in pixels of the pane.
    virtual HRESULT GetTypingFont(QFont *font) = 0;

    // Between the two, the pane's tool changes the slide.
    virtual HRESULT BeginUpdate() = 0;
    virtual HRESULT EndUpdate() = 0;
    virtual bool IsUpdating() = 0;

    /// Text boxes that were left empty are removed at the next quiet moment.
    virtual HRESULT SetClearEmptyTextBoxes(int on) = 0;
    /// Lays out, scrolls and paints anew.
    virtual HRESULT RefreshView() = 0;
    virtual IKRubberBand *GetRubberBand() = 0;
    /// Only what lies around the slide is painted.
    virtual void SetBackgroundOnly(int on) = 0;
};
Z_IID(IKPaneInfo, "DBC3761B-251F-44C8-9202-874A9D4084A1")

/// Hears what happens in a pane. Every operation defaults to nothing.
struct IPaneEvent : IUnknown {
    /// Any message of the view, see ZavViewNotify.
    virtual void OnPaneMessage(IPaneEventHost *host, ULONG code, ZVALUE a, ZVALUE b) { }
    /// Zoom or fit.
    virtual void OnPaneZoomed(IPaneEventHost *host) { }
    virtual void OnPaneUpdateBegin(IPaneEventHost *host) { }
    virtual void OnPaneUpdateEnd(IPaneEventHost *host) { }
    virtual void OnPaneDestroyed(IPaneEventHost *host) { }
};
Z_NAMED_IID(IPaneEvent)

/// The listener that came last hears first.
struct IPaneEventHost : IUnknown {
    /// hold: with a reference. S_FALSE when it listens already.
    virtual HRESULT Advise(IPaneEvent *listener, int hold) = 0;
    virtual HRESULT Unadvise(IPaneEvent *listener) = 0;
    virtual HRESULT IsAdvised(IPaneEvent *listener, int *out) = 0;
};
Z_IID(IPaneEventHost, "935857C0-F3AA-4E5F-9081-3A3042AD6719")
