#pragma once
#include "vyn/model/textview/placeholder_prompts.h"
#include "vyn/model/textview/text_frame_visual.h"

#include <memory>

class VynIndividualShape;

/// The text of a placeholder. While it is empty it says what belongs there, offers to insert it, and is hit all over;
/// in thumbnails and shows it is not there at all.
class PlaceholderVisual : public VynTextFrameVisual {
public:
    using VynTextFrameVisual::VynTextFrameVisual;

    VynIndividualShape *shape() const;
    /// Empty where nobody can write.
    QString promptText() const { return prompt().text; }
    /// One of a layout, as it looks on a new slide. The painter stands in the coordinates of the page.
    void drawAsOnNewSlide(zpt::PainterExt *painter);
    /// Asked by the shape's visual, which draws the dashed frame.
    bool needDrawDashFrame() const override;
    bool visibleSelf() const override;
    QRectF boundingRect() const override;

    void doPaint(zpt::PainterExt *painter, const KDrawingEnvParam &environment) override;
    HRESULT draw(zpt::PainterExt *painter, DrawContent *content) override;
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
    /// Old decks don't say how their texts fit. One that gets too long for its place shrinks there as in new ones.
    void autoFit(int mode) override;

protected:
    Prompt prompt() const override;
    bool isHitWithoutText() const override { return visibleSelf(); }
    virtual bool hasFrameBorder() const { return !hasText(); }
    /// Icons do something when they are clicked.
    virtual bool hasLiveIcons() const { return true; }
    void drawIcons(zpt::PainterExt *painter);

private:
    KVynObjectPlaceholderPictViewer *icons();

    std::unique_ptr<KVynObjectPlaceholderPictViewer> m_icons;
    PlaceholderType m_iconsFor = PlaceholderObject;
    bool m_isOnNewSlide = false;
};
