#pragma once
// Panes that a single text fills.
#include "vyn/view/panes/pane.h"

namespace drawing {
class AbstractTextframeVisual;
}

/// The text is as wide as the pane and scrolls inside of its frame, by whole lines and with the caret.
class KTextPane : public KPaneBase {
public:
    HRESULT Layout(bool fitZoom, KCoordService *coord, const QRectF &client) override;
    HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) override;
    /// Losing the focus ends the editing of the text.
    HRESULT SetFocused(bool focused) override;
    HRESULT UpdateScrollBars(
        const QSize &client, KCoordService *coord, int message, int request, int position) override;

protected:
    /// Null: there is none to show.
    virtual drawing::AbstractTextframeVisual *text() const = 0;
    /// Twips above the text, which scroll along.
    virtual double topGap() const { return 0; }
    /// Scrolls when the caret or selection is out of sight.
    void showCaret();

private:
    void updateBar();

    double m_visible = 0; ///< height in twips
};
