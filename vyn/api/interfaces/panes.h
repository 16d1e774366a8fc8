#pragma once
// Panes of a document window, as tools, widgets and commands see them beside their faces as views.
// Pointers come without a reference unless they are out-parameters.
#include "vyn/api/interfaces/faces.h"

#include <QRect>
#include <QString>

struct IPaneService;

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

    // For input methods
    /// The paragraph that is being edited, without its mark; both ends of the selection are positions in it. E_FAIL
    /// while no text is edited.
    virtual HRESULT GetEditedParagraph(QString *text, int *anchor, int *cursor) = 0;
    /// By such positions.
    virtual HRESULT SelectInParagraph(int start, int length) = 0;
    /// What letters typed at the caret look like, in pixels of the pane.
    virtual HRESULT GetTypingFont(QFont *font) = 0;

    /// Text boxes that were left empty are removed at the next quiet moment.
    virtual HRESULT SetClearEmptyTextBoxes(int on) = 0;
};
Z_IID(IKPaneInfo, "DBC3761B-251F-44C8-9202-874A9D4084A1")

