#pragma once
// Panes for speaker's notes, and for the masters of notes pages and handouts.
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/normal_pane.h"
#include "vyn/view/panes/text_pane.h"

/// Below the slide: the text of its notes.
class KNotesPane : public KTextPane {
public:
    HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;

    drawing::AbstractTextframeVisual *text() const override;
    double topGap() const override;

private:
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
