#pragma once
// Paints slides that no pane shows, exactly as a pane would.
#include "core/layer/draw_env.h"
#include "core/layer/input.h"
#include "core/layer/off_screen.h"
#include "vyn/view/images/slide_links.h"

#include <QImage>
#include <QRectF>

#include <functional>
#include <memory>

class VynDocumentLayer;
struct ISlideBase;
namespace zpt {
class ImagePainter;
class PainterExt;
}

/// Has no pane, so nothing that belongs to one.
class VynSlideImgGeneratorControl : public ImgGeneratorControl {
public:
    using ImgGeneratorControl::ImgGeneratorControl;
    bool needDisplayInk() override;
    IKApplication *getApplication() override;
    IKDocument *getDocument() override;
    AbstractVisualFactory *getVisualFactory() override;
    HRESULT getCoreObject(AbstractModel *model, IKCoreObject **out) override;
};

class VynSlideImgGeneratorDocumentVisual : public ImgGeneratorDocumentVisual {
public:
    using ImgGeneratorDocumentVisual::ImgGeneratorDocumentVisual;
};

/// A view of its own for pictures of slides. What was laid out for a slide is forgotten as soon as it is painted, or the next one;
/// masters and layouts stay as long as the generator lives, since the next slide likely follows the same ones.
/// The generator may outlive its document, but paints nothing then.
class SlideImgGenerator {
public:
    /// view: the ViewKind that the slides believe to be in.
    explicit SlideImgGenerator(VynDocumentLayer *document, int view = ThumbnailsView);
    ~SlideImgGenerator();
    SlideImgGenerator(const SlideImgGenerator &) = delete;
    SlideImgGenerator &operator=(const SlideImgGenerator &) = delete;

    /// For a slide that is painted in many parts.
    void setKeepsLast(bool keeps) { m_keepsLast = keeps; }
    bool belongsTo(VynDocumentLayer *document) const { return document == m_document && !m_documentLife.expired(); }

    /// For shapes that are painted alone.
    AbstractContext *context() const { return m_context; }
    /// The painter stands in twips; the slide fills the rectangle.
    void paint(
        zpt::PainterExt *painter, ISlideBase *slide, const QRectF &target, const KDrawingEnvParam &environment = {});
    /// Lays the slide out once, to be painted and measured several times.
    void withVisual(ISlideBase *slide, const QRectF &target, const std::function<void(AbstractVisual *)> &use);
    /// The words of the slide that lead somewhere, when it fills the rectangle.
    std::vector<SlideLink> links(ISlideBase *slide, const QRectF &target);

private:
    void forgetLast(const ISlideBase *next);

    VynDocumentLayer *m_document;
    std::weak_ptr<const void> m_documentLife;
    AbstractContext *m_context;
    bool m_keepsLast = false;
    int m_lastId = 0; ///< of the slide that is still laid out, or whose notes are
    bool m_areNotes = false;
};

/// Stands in twips of the slide, over white.
std::unique_ptr<zpt::ImagePainter> slidePainter(ISlideBase *slide, const QSize &pixels);
/// One slide in a picture of that size.
QImage paintSlide(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels);
QImage paintSlide(ISlideBase *slide, const QSize &pixels, int view = ThumbnailsView);

/// Registers how a document is shown that no pane shows. Called when the program starts.
void registerOffScreenDocuments();
