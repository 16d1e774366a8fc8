#pragma once
#include "vyn/model/text/notes_text_stream.h"
#include "vyn/model/textview/placeholder_visual.h"

/// A placeholder where masters and layouts are edited: frame and icons stay behind its text.
class PlaceholderMstVisual : public PlaceholderVisual {
public:
    using PlaceholderVisual::PlaceholderVisual;
    HRESULT draw(zpt::PainterExt *painter, DrawContent *content) override;

protected:
    bool hasFrameBorder() const override { return true; }
    bool hasLiveIcons() const override { return false; }
};

/// Notes, headers and footers on their page. People type them elsewhere and see all of them there, so the page neither cuts them nor lets
/// them run off the paper.
class NotesPageTextVisual : public PlaceholderVisual {
public:
    using PlaceholderVisual::PlaceholderVisual;

    bool textWarpLine() const override { return m_isTooLong || PlaceholderVisual::textWarpLine(); }
    void clipOverFlow(zpt::PainterExt *, VisualPaintEvent *, const DrawContent &) override { }
    QRectF getRenderRect() const override;
    KTextViewHitBase *viewHit() const override;

private:
    QRectF paper() const;
    /// From where its box has it.
    QPointF wayOntoPaper(const ZavRenderCache &text) const;

    mutable bool m_isPlaced = true;
    mutable bool m_isTooLong = false; ///< in one line, which its box wants
};

/// The speaker's notes in the pane below the slide: text that fills the pane, looks like the window and scrolls.
class VynNotespageTextFrameVisual : public PlaceholderVisual {
public:
    using PlaceholderVisual::PlaceholderVisual;

    /// Twips, at the resolution of the screen.
    static QMargins notesPageTextGap();

    QMargins textInset() const override;
    drawing::TextAnchoringType textAnchorType() const override { return drawing::TextAnchoringType::Top; }
    drawing::TextVerticalType verticalType() const override { return drawing::TextVerticalType::Horizontal; }
    drawing::PresetShapeType textShapeType() const override { return drawing::TextNoShape; }
    bool textWarpLine() const override { return true; }
    double fontScale() const override { return 1; }
    double lineSpaceReduction() const override { return 0; }
    ITextStream *getITextStreamForRender() const override;
    /// The page keeps the size that its text has there.
    void autoFit(int) override { }
    bool needDrawDashFrame() const override { return false; }

    KTextViewHitBase *createTextViewHit(const QRect &region, int flags) override;
    HRESULT createTextFilterHelper(IKTextHost *host, IKTextEdit **out) override;

protected:
    Prompt prompt() const override;
    bool hasFrameBorder() const override { return false; }

private:
    mutable NotespageTextStreamProxy m_text;
};
