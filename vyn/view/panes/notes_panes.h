#pragma once
// Panes for speaker's notes, and for the masters of notes pages and handouts.
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/normal_pane.h"

namespace drawing {
class AbstractTextframeVisual;
}

/// Below the slide: the text of its notes, as wide as the pane. The text scrolls inside of its frame.
class KNotesPane : public KPaneBase {
public:
    HRESULT Layout(bool fitZoom, KCoordService *coord, const QRectF &client) override;
    HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) override;
    /// Losing the focus ends the editing of the text.
    HRESULT SetFocused(bool focused) override;
    HRESULT UpdateScrollBars(
        const QSize &client, KCoordService *coord, int message, int request, int position) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;

private:
    drawing::AbstractTextframeVisual *text() const;
    ISlideBase *m_shown = nullptr; ///< whose notes were scrolled
};

/// Whole pages of the size that notes and handouts have.
class KNotesPaneBase : public KNormalpaneBase {
protected:
    QSizeF GetPageSize() const override;
};

/// Each slide with its notes, as printed.
class KNotesPagePane : public KNotesPaneBase {
protected:
    void BeforeShowingPage() override;
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
};

class KNotesMasterPane : public KNotesPaneBase {
protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
};

class KHandoutMasterPane : public KNotesPaneBase {
protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
};
