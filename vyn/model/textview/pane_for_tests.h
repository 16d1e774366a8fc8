/*
 * Builds a view of one page inside a document and lets a test type into it and paint it. The
 * constructor registers a root visual and a root control, and from there Factory supplies the
 * visuals and controls of the layers below, passing itself on so that nested layers use it too.
 * Call enter() before selection(), which works on the frame that enter() remembers. The
 * presentation must outlive the pane, whose destructor still calls the document.
 */
#pragma once
// One page of a presentation in a pane, for tests of what is seen and edited there.
#include "core/drawing/shape_visual.h"
#include "core/layer/scene_for_tests.h"
#include "core/text/text_edit.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"

#include <QImage>

class TestPane {
public:
    TestPane(TestPresentation &presentation, ISlideBase *page, int view = SlideView)
        : m_document(presentation.document.get())
        , m_page(page)
        , m_view(m_document->allotContext(m_document->allotSelDescriptor(), view))
    {
        // The factory is set before the control is registered, so that no layer can be built
        // without it. The control keeps a plain pointer to a member of this pane.
        control = new Pane(presentation, m_view);
        control->factory = &m_factory;
        m_document->addVisual(m_view, new scene::RootVisual(m_view));
        m_document->addControl(m_view, control);
    }
    ~TestPane()
    {
        // This runs before the members are destroyed, so m_factory still exists while the view is
        // taken down.
        m_document->leaveUILOfView(m_view);
        m_document->destroyDataOfView(m_view);
    }

    // Null if the model has no visual in this view or one of another type.
    template <class Visual = drawing::AbstractTextframeVisual> Visual *visual(AbstractModel *model)
    {
        return dynamic_cast<Visual *>(model->getVisual(m_view));
    }

    /// The caret goes into a text.
    void enter(AbstractModel *frame, int pos = 0)
    {
        // The model has to be a text frame with a visual in this view: the cast is unchecked and
        // the visual is used without a test for null.
        m_edited = static_cast<drawing::AbstractTextFrame *>(frame);
        visual(frame)->enterTextEditState();
        selection()->setTextRange(pos, pos);
        selection()->setTextSelectionType(TxSelCaret);
    }
    drawing::TextSelection *selection()
    {
        return static_cast<drawing::TextSelection *>(m_edited->getSelection(m_view->getSelDescriptor()));
    }
    // Sends the press alone, without a release.
    HRESULT key(ULONG key, ZAV_ShiftState shift = 0) { return control->onKeyboard(KeyDown, key, shift); }
    void type(const QString &characters)
    {
        // Goes by UTF-16 units, so a character outside the basic plane arrives as two calls.
        for (const QChar c : characters)
            control->onWideChar(c.unicode());
    }

    QImage painted(const QSize &size = { 1280, 720 })
    {
        zpt::ImagePainter painter(size.width(), size.height());
        painter.setupPageCoordinate();
        // Painting starts from white far beyond the edges of the page, so the picture has a
        // defined background where the page paints nothing.
        painter.painter()->fillRect(QRectF(0, 0, 1e5, 1e5), Qt::white);
        m_page->getShapeTree()->getVisual(m_view)->renderSelf(&painter, nullptr);
        painter.end();
        QImage image = painter.image();
        const QByteArray folder = qgetenv("VYN_PICTURES");
        // Shared by all panes of the process, so pictures of several tests get different names:
        // pane1.png, pane2.png and so on. It counts only while VYN_PICTURES names a folder.
        static int number = 0;
        if (!folder.isEmpty())
            image.save(QString::fromLocal8Bit(folder) + QStringLiteral("/pane%1.png").arg(++number));
        return image;
    }

    scene::RootControl *control;

private:
    // Root of the pane, which brings what editing needs without a window: the presentation's
    // transaction tool, a caret and leave to edit.
    class Pane : public scene::RootControl {
    public:
        Pane(TestPresentation &presentation, AbstractContext *context)
            : RootControl(presentation.document.get(), context)
            , m_tool(presentation.tool.get())
        {
            _zav_CreateCaret(nullptr, m_caret.put());
        }
        // The cast is unchecked, so the presentation's tool must really be one for texts.
        IKTextTransactionTool *getTransactionTool() override { return static_cast<IKTextTransactionTool *>(m_tool); }
        ICaret *getCaret() override { return m_caret.get(); }
        bool canEdit() override { return true; }

    private:
        IKTransactionTool *m_tool;
        zbase::tv_stdptr<ICaret> m_caret;
    };
    /// Takes its place from what it follows, and shows the frames of placeholders.
    class Shape : public drawing::ShapeVisual {
    public:
        using ShapeVisual::ShapeVisual;
        const drawing::Transform2D *transform2D() const override
        {
            const auto *shape = dynamic_cast<VynIndividualShape *>(getModel());
            return shape ? shape->transform2DFetcher() : ShapeVisual::transform2D();
        }
        void paintEvent(VisualPaintEvent *event) override
        {
            drawing::AbstractTextframeVisual *text = textFrameVisual();
            if (text && text->needDrawDashFrame()) {
                // The storer ends with this block, so pen and transform are back to what they were
                // before the shape itself is painted, on top of the dashes.
                zpt::GraphicsStorer state(event->painter()->painter());
                event->painter()->setTransform(event->transStack().top());
                event->painter()->setPen(QPen(Qt::gray, 15, Qt::DashLine));
                event->painter()->painter()->drawRect(rect());
            }
            ShapeVisual::paintEvent(event);
        }
    };
    struct Factory : drawing::ShapeTreeFactory {
        AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override
        {
            if (model->getModelType() == ModelType::IndividualShape)
                return new Shape(context);
            AbstractVisual *visual = ShapeTreeFactory::createNormalVisual(model, context);
            // Models that the base factory has no visual for get a plain one, so the result is
            // never null.
            return visual ? visual : new DefaultVisual(context);
        }
        AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
        {
            if (layer->getLayerType() == LayerType::TextFrame)
                return ShapeTreeFactory::createLayerControl(layer, context);
            // Slide layers get a context allotted by the layer itself, and everything below them
            // is built with that one. Text frames have left above, with the control of the base
            // factory.
            if (LayerType::isSlideKind(layer->getLayerType()))
                context = static_cast<SlideLayer *>(layer)->allotContext(context);
            return new Control(layer, context, this);
        }
    };
    struct Control : DefaultLayerControl {
        Control(AbstractLayer *layer, AbstractContext *context, Factory *factory)
            : DefaultLayerControl(layer, context)
            , factory(factory)
        {
        }
        AbstractVisualFactory *getVisualFactory() override { return factory; }
        Factory *factory;
    };

    // Must stay declared before m_view, whose initializer already uses it: members are initialized
    // in the order of declaration.
    KPresentation *m_document;
    drawing::AbstractTextFrame *m_edited = nullptr;
    ISlideBase *m_page;
    AbstractContext *m_view;
    Factory m_factory;
};
