/*
 * Lays slides, notes pages and masters out in a view context that no pane owns, then paints them
 * or collects their links. The constructor allots the context and attaches a control and a
 * document visual to it. Painting and link collection both go through withVisual, which lays a
 * page out, lends its visual to the caller and decides what stays laid out afterwards. The free
 * functions add a picture of the wanted size, with a painter already scaled to page units.
 */
#include "vyn/view/images/slide_image_generator.h"

#include "core/layer/context.h"
#include "core/layer/document.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/slide_visual.h"

IKDocument *VynSlideImgGeneratorControl::getDocument()
{
    return static_cast<VynDocumentLayer *>(getLayer())->getDocument();
}

bool VynSlideImgGeneratorControl::needDisplayInk()
{
    IPresentation *presentation = static_cast<VynDocumentLayer *>(getLayer())->getPresentation();
    return presentation && presentation->getDataFlag(DKPresentationData::ShowsComments);
}

IKApplication *VynSlideImgGeneratorControl::getApplication()
{
    IKDocument *document = getDocument();
    return document ? document->GetApplication() : nullptr;
}

AbstractVisualFactory *VynSlideImgGeneratorControl::getVisualFactory()
{
    // One factory serves the controls of all documents; it is made on the first call and lives
    // until the program ends.
    static VynDocumentFactory factory;
    return &factory;
}

HRESULT VynSlideImgGeneratorControl::getCoreObject(AbstractModel *model, IKCoreObject **out)
{
    IKDocument *document = getDocument();
    // Only the document's own model is answered for. On success the caller owns a reference and
    // must release it.
    if (!document || model != getLayer()->getModel())
        return E_FAIL;
    document->AddRef();
    *out = document;
    return S_OK;
}

static void attachOffScreen(VynDocumentLayer *document, AbstractContext *context)
{
    document->addControl(context, new VynSlideImgGeneratorControl(document, context));
    document->addVisual(context, new VynSlideImgGeneratorDocumentVisual(context));
}

void registerOffScreenDocuments()
{
    VynDocumentLayer::setOffScreenMaker(attachOffScreen);
}

/// Windows count theirs from 1. Nobody selects anything on pages that are painted for pictures and files.
constexpr int NoSelection = 0;

SlideImgGenerator::SlideImgGenerator(VynDocumentLayer *document, int view)
    : m_document(document)
    , m_documentLife(document->life())
    , m_context(document->allotContext(NoSelection, view))
{
    attachOffScreen(document, m_context);
}

SlideImgGenerator::~SlideImgGenerator()
{
    // m_document is a plain pointer, so it may be used only while the document's life lasts.
    if (!m_documentLife.expired())
        m_document->destroyDataOfView(m_context); // and the context with it
}

void SlideImgGenerator::forgetLast(const ISlideBase *next)
{
    // The id is reset before the lookup, so a slide deleted in the meantime is just dropped. An id
    // can be looked up again, where a kept pointer could dangle.
    SlideLayer *layer = m_lastId ? m_document->getSlideById(std::exchange(m_lastId, 0)) : nullptr;
    ISlideBase *last = layer && m_areNotes ? static_cast<ISlide *>(layer->getSlide())->getNotesPage() : layer ? layer->getSlide() : nullptr;
    if (last && last != next)
        last->getSlideLayer()->destroyDataOfView(m_context);
}

void SlideImgGenerator::withVisual(ISlideBase *slide, const QRectF &target, const std::function<void(AbstractVisual *)> &use)
{
    SlideLayer *layer = slide->getSlideLayer();
    // If the same slide comes again, its layout survives this, and its id is noted anew below.
    forgetLast(slide);
    AbstractVisual *visual = layer->getVisual(m_context);
    if (!visual)
        return;
    visual->setGeometry(target);
    use(visual);
    if (slide->isMasterKind())
        return;
    auto *notes = dynamic_cast<INotesPage *>(slide);
    // Notes are found again through their slide, so its id is stored along with the flag.
    ISlideBase *kept = notes ? notes->slide() : slide;
    if (m_keepsLast && kept) {
        m_lastId = kept->getSlideLayer()->getSlideId();
        m_areNotes = notes;
    } else {
        layer->destroyDataOfView(m_context);
    }
}

void SlideImgGenerator::paint(
    zpt::PainterExt *painter, ISlideBase *slide, const QRectF &target, const KDrawingEnvParam &environment)
{
    withVisual(slide, target, [&](AbstractVisual *visual) { visual->paint(painter, environment); });
}

std::unique_ptr<zpt::ImagePainter> slidePainter(ISlideBase *slide, const QSize &pixels)
{
    constexpr double TwipsOfPixel = 15; // at the 96 dots per inch of a picture
    const QSizeF page = getSlideSizeF(slide->getPresentation());
    auto painter = std::make_unique<zpt::ImagePainter>(pixels.width(), pixels.height(), 1, QImage::Format_RGB32, 0xFFFFFFFF);
    painter->setupPageCoordinate();
    // A page 14400 twips wide in 480 pixels gets 480 * 15 / 14400 = 0.5. Both directions are
    // scaled on their own, so the page fills the picture even if the proportions differ.
    painter->scale(pixels.width() * TwipsOfPixel / page.width(), pixels.height() * TwipsOfPixel / page.height());
    return painter;
}

QImage paintSlide(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels)
{
    const auto painter = slidePainter(slide, pixels);
    generator->paint(painter.get(), slide, { QPointF(), getSlideSizeF(slide->getPresentation()) });
    painter->end();
    return painter->image();
}

QImage paintSlide(ISlideBase *slide, const QSize &pixels, int view)
{
    // Masters are laid out anew for each call, as this generator ends with it. For many slides,
    // share one generator through the other overload.
    SlideImgGenerator generator(slide->getPresentation()->documentLayer(), view);
    return paintSlide(&generator, slide, pixels);
}

std::vector<SlideLink> SlideImgGenerator::links(ISlideBase *slide, const QRectF &target)
{
    std::vector<ISlideBase *> pages;
    for (ISlideBase *page = slide; page; page = page->displayMasterShapes() ? page->getFollowedSlide() : nullptr)
        pages.push_back(page);
    // PageLinks expects the lowest page first, so the list is walked backwards, from the master up
    // to the slide.
    PageLinks found(target.size());
    for (auto page = pages.rbegin(); page != pages.rend(); ++page)
        withVisual(*page, target, [&](AbstractVisual *) { found.add(*page, m_context); });
    return found.links();
}
