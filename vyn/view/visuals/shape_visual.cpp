// What a shape paints, and what must be repainted with it.
#include "vyn/view/visuals/shape_visual.h"

#include "core/app/style/draw_help.h"
#include "core/base/notify_records.h"
#include "core/base/units.h"
#include "core/drawing/add_in.h"
#include "core/drawing/rubber.h"
#include "core/drawing/data_mgr.h"
#include "core/edit/pane_behind.h"
#include "core/layer/application.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/document.h"
#include "core/layer/input.h"
#include "core/layer/layer_control.h"
#include "core/paint/document_structure.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame_visual.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_context.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/view/visuals/background_visual.h"

#include <QCoreApplication>

using drawing::PainterPathItem;

// The page is the one the shape belongs to, which need not be the slide that the context shows;
// isPattern compares the two.
VynIndividualShapeVisual::VynIndividualShapeVisual(ISlideBase *page, AbstractContext *context)
    : ShapeVisual(context)
    , m_page(page)
{
}

VynIndividualShape *VynIndividualShapeVisual::vynShape() const
{
    // Unchecked cast: this visual must only be attached to a VynIndividualShape.
    return static_cast<VynIndividualShape *>(coreShape());
}

// --------------------------------------------------------------------------------------------------- whether it paints

bool VynIndividualShapeVisual::isNothing() const
{
    const VynIndividualShape *shape = vynShape();
    // A placeholder counts as something even when it is empty, and so does a shape without
    // geometry that has a picture, ink, an object, a control, a diagram or an add-in.
    return !shape->isPlaceholder() && shape->geometryFetcher().isNull() && !shape->hasPictureProp() && !shape->isInk()
        && !shape->isOleObjectShape() && !shape->isControlShape() && !shape->hasSmartArt() && !shape->isWebExtensionHostShape();
}

bool VynIndividualShapeVisual::isPattern() const
{
    if (!vynShape()->isPlaceholder())
        return false;
    const auto *context = dynamic_cast<const SlideContext *>(getContext());
    // A placeholder from another page than the shown one, such as a layout's title seen behind a
    // slide, only marks a place and isn't painted. With a context of another type nothing is taken
    // for a pattern.
    return context && context->getSlide() != m_page;
}

bool VynIndividualShapeVisual::needPaint(const KDrawingEnvParam &environment) const
{
    if (!visible() || isPattern() || isNothing())
        return false;
    // Hidden with the comments; pictures of a slide always have it.
    const AbstractLayerControl *control = vynShape()->isInk() ? getLayerControl() : nullptr;
    // Only ink asks the control. Without a control, ink is painted.
    if (control && !const_cast<AbstractLayerControl *>(control)->needDisplayInk())
        return false;
    // Paper and files don't show the sign of a sound that shows leave out.
    if (environment.output && vynShape()->isSoundShape()) {
        // Whether the sign is hidden is stored in the timing of the page, not in the shape, so it
        // is looked up there by the shape's id.
        KEzuOperation timing(m_page);
        if (mediaPlayback(timing, vynShape()->id()).isHidden)
            return false;
    }
    // With noHeaderFooter the placeholders of these types are left out, except the header, which
    // is let through by the last condition.
    const Placeholder *placeholder = vynShape()->placeholder();
    return !environment.noHeaderFooter || !placeholder || !isHeaderFooterType(placeholder->type())
        || placeholder->type() == PlaceholderHeader;
}

// Stops a paint event before the base class can pass it on. needPaint is also false for shapes
// that are nothing, so these are exempted here to let their children paint; paintEvent still
// leaves out their own look.
HRESULT VynIndividualShapeVisual::visualEvent(VisualEvent *event)
{
    // Neither the shape nor its text; a frame without a form of its own still shows its table.
    if (event->type() == VisualEvent::Paint && !isNothing()
        && !needPaint(static_cast<VisualPaintEvent *>(event)->getDrawEnvParam()))
        return NotHandled;
    return ShapeVisual::visualEvent(event);
}

bool VynIndividualShapeVisual::needServiceOfChild(const KDrawingEnvParam &environment) const
{
    // A table always says no, whatever the base class thinks.
    if (vynShape()->hasTable() || !ShapeVisual::needServiceOfChild(environment))
        return false;
    // An empty placeholder counts like one with text, but text that is turned in 3D never does.
    const drawing::AbstractTextframeVisual *text = textFrameVisual();
    return text && (text->hasText() || vynShape()->isPlaceholder())
        && !has3DRotFlip(text->getTextFrame()->textFrameScene3D());
}

void VynIndividualShapeVisual::onPaintBegin(VisualPaintEvent *event)
{
    // What is begun here must be ended in onPaintEnd with the same context and event.
    beginThemeOverride(getContext(), event);
}

void VynIndividualShapeVisual::onPaintEnd(VisualPaintEvent *event)
{
    endThemeOverride(getContext(), event);
}

zpt::PartInfo VynIndividualShapeVisual::documentPart() const
{
    // The order matters: headers and footers are decoration even though they hold text, and titles
    // are headings. Only a shape that is neither and has no text gets the description from the
    // base class.
    const Placeholder *placeholder = vynShape()->placeholder();
    if (placeholder && isHeaderFooterType(placeholder->type()))
        return { zpt::PartKind::Decoration };
    if (placeholder && isTitleType(placeholder->type()))
        return { zpt::PartKind::Heading };
    // Words speak for themselves.
    const drawing::AbstractTextframeVisual *text = textFrameVisual();
    return text && text->hasText() ? zpt::PartInfo() : ShapeVisual::documentPart();
}

zpt::PartInfo VynGroupShapeVisual::documentPart() const
{
    zpt::PartInfo part = GroupShapeVisual::documentPart();
    // The description stands for all of it, and may be older than the words in it.
    if (part.kind == zpt::PartKind::Figure) {
        // Starts with the description and adds the words of each shape that shows can display.
        // Hidden shapes add an empty string, which is removed again with the other empty ones:
        // "Plan", "", "Start" becomes "Plan; Start".
        QStringList words { part.words };
        visitShapes(static_cast<drawing::GroupShape *>(coreShape()), [&](drawing::AbstractShape *shape) { words += isSeenInShows(shape) ? seenWords(shape).simplified() : QString(); });
        words.removeAll({});
        part.words = words.join(QLatin1String("; "));
    }
    return part;
}

// ------------------------------------------------------------------------------------------------------------ painting

PlaceholderFieldScope::PlaceholderFieldScope(const VynIndividualShape *shape, const KDrawingEnvParam &environment)
{
    // PlaceholderObject stands for "no field" here: it leads to the default branch, which returns
    // before any handler is told.
    const Placeholder *placeholder = environment.tellFields && shape ? shape->placeholder() : nullptr;
    switch (placeholder ? placeholder->type() : PlaceholderObject) {
    case PlaceholderDate: m_field = IKFieldPaintHandler::Date; break;
    case PlaceholderSlideNumber: m_field = IKFieldPaintHandler::SlideNumber; break;
    case PlaceholderFooter: m_field = IKFieldPaintHandler::Footer; break;
    case PlaceholderHeader: m_field = IKFieldPaintHandler::Header; break;
    default: return;
    }
    m_handler = environment.fieldHandler;
    if (m_handler)
        m_handler->beginField(m_field);
}

PlaceholderFieldScope::~PlaceholderFieldScope()
{
    // Ends the same field that the constructor began, on the same handler.
    if (m_handler)
        m_handler->endField(m_field);
}

void VynIndividualShapeVisual::paintEvent(VisualPaintEvent *event)
{
    const KDrawingEnvParam &environment = event->getDrawEnvParam();
    // Lives until the function returns by whichever way, so each beginField gets its endField and
    // everything painted between them belongs to the field.
    const PlaceholderFieldScope field(vynShape(), environment);
    // Charts and tables have visuals of their own.
    if (!needPaint(environment) || vynShape()->hasChart() || vynShape()->hasTable())
        return;
    if (vynShape()->isWebExtensionHostShape()) {
        drawWebExtHostShape(event);
        return;
    }
    ShapeVisual::paintEvent(event);
    if (vynShape()->hasMedia() && !environment.output && !m_frame) // not over the film itself
        drawPlayBtn(event);

    const drawing::AbstractTextframeVisual *text = vynShape()->isPlaceholder() ? textFrameVisual() : nullptr;
    // The dashed frame is a help for people at the screen: only for placeholders whose text asks
    // for it, and only when no visible outline shows the edge already.
    if (!text || environment.output || vynShape()->hasScene3D() || !text->needDrawDashFrame() || outline().isVisible())
        return;
    // Thumbnails of masters skip this test, so the frame stays there even while the shape is
    // selected or its text is edited.
    if (getContext()->getLayoutType() != MasterThumbnailsView && (text->isTextEditState() || isSelected())) {
        // Handles take its place, as long as people work in this pane.
        AbstractLayerControl *control = getLayerControl();
        if (!control || !drawing::isBehind(control))
            return;
    }
    // The base class has painted with transforms of its own; the frame needs the shape's own
    // units, and the storer puts the painter back.
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(event->transStack().top());
    drawDashFrame(event->painter());
}

static std::vector<const drawing::AbstractShape *> &filmsOnTheirWay()
{
    // One list for the whole process, with an entry for each FilmOnItsWay. A shape with two of
    // them stays marked until both are gone.
    static std::vector<const drawing::AbstractShape *> films;
    return films;
}

static void repaintSlides(const drawing::AbstractShape *shape)
{
    // A shape can be seen in several views at once; visuals of other types are skipped.
    for (const AbstractModel::ViewVisual &view : shape->visuals()) {
        if (auto *visual = dynamic_cast<VynIndividualShapeVisual *>(view.visual))
            visual->markRedrawDirty(RedrawContent);
    }
}

FilmOnItsWay::FilmOnItsWay(drawing::AbstractShape *shape)
    : m_shape(shape)
{
    // Enter the shape first, then ask for the repaint, so that the new painting finds it in the
    // list.
    filmsOnTheirWay().push_back(shape);
    repaintSlides(shape);
}

FilmOnItsWay::~FilmOnItsWay()
{
    auto &films = filmsOnTheirWay();
    // Erases a single entry, and does so before the repaint, or the sign could be painted once
    // more.
    films.erase(std::find(films.begin(), films.end(), m_shape.get()));
    repaintSlides(m_shape.get());
}

bool FilmOnItsWay::is(const drawing::AbstractShape *shape)
{
    const auto &films = filmsOnTheirWay();
    return std::find(films.begin(), films.end(), shape) != films.end();
}

constexpr double SignRadius = 20, SignGap = 4; // pixels

/// Films look different from pictures while people work on them: those that were inserted here, and those that can't play yet.
void VynIndividualShapeVisual::drawPlayBtn(VisualPaintEvent *event) const
{
    constexpr double Veil = 0.2, RingWidth = 4, HalfLength = 8, HalfHeight = 9, Shift = 2; // pixels
    const int view = getContext()->getLayoutType();
    // Lists never show the download sign, but they do show the play sign, made smaller where
    // needed.
    const bool isPicture = view == SorterView || view == MasterThumbnailsView; // of a slide in a list
    if ((view != SlideView && view != MasterView && !isPicture) || vynShape()->media()->mediaKind() != MediaVideo)
        return;
    const bool isOnItsWay = !isPicture && FilmOnItsWay::is(vynShape());
    // A film on its way needs no tag; any other film gets a sign only if its tag has a value.
    if (!isOnItsWay && beautify::ShapeTags(vynShape()).value(FilmSignTag).isEmpty())
        return;
    zpt::PainterExt *painter = event->painter();
    const zpt::GraphicsStorer state(painter->painter());
    painter->setTransform(event->transStack().top());
    painter->setRenderHint(QPainter::Antialiasing);
    // The length of one device pixel in the shape's units. All sizes below are multiplied by it,
    // so the sign stays equally large at every zoom.
    double pixel = drawing::transDevice2LogicDistance(1, painter->combinedTransform());
    if (isOnItsWay)
        return drawDownloading(painter, pixel);
    const QRectF box = rect();
    // Limits the radius to a quarter of the shorter side: a box of 3200 by 1600 allows 1600 / 80 =
    // 20 units per pixel, thus a radius of 400 and a ring half as high as the box.
    if (isPicture) // people find a slide by what its film shows
        pixel = qMin(pixel, qMin(box.width(), box.height()) / (4 * SignRadius));
    painter->painter()->fillRect(box, QColor::fromRgbF(0, 0, 0, Veil));
    // The veil stays, but the sign is dropped once its radius exceeds both sides. If one side is
    // long enough, the ring is drawn and may reach beyond the other.
    if (SignRadius * pixel > box.width() && SignRadius * pixel > box.height())
        return;
    const QColor orange(241, 112, 26);
    const QPointF centre = box.center();
    painter->painter()->setPen(QPen(orange, RingWidth * pixel));
    painter->painter()->setBrush(Qt::NoBrush);
    painter->painter()->drawEllipse(centre, SignRadius * pixel, SignRadius * pixel);
    QPainterPath triangle;
    // Shift moves the triangle right: its corners lie at -6 and 10 instead of -8 and 8, which
    // brings its centre of gravity from about -2.7 to -0.7, nearly the middle of the ring.
    triangle.addPolygon(QPolygonF({ centre + QPointF(Shift - HalfLength, -HalfHeight) * pixel,
        centre + QPointF(Shift - HalfLength, HalfHeight) * pixel, centre + QPointF(Shift + HalfLength, 0) * pixel }));
    painter->painter()->fillPath(triangle, orange);
}

/// An arrow into a ring, and the word below it.
void VynIndividualShapeVisual::drawDownloading(zpt::PainterExt *painter, double pixel) const
{
    constexpr double Veil = 0.5, LineWidth = 2, HalfArrow = 9, Head = 6, FontSize = 12; // pixels
    const QRectF box = rect();
    // The arrow runs from 9 pixels above the centre to 9 below, well inside the ring's radius of
    // 20.
    const QPointF centre = box.center(), tip = centre + QPointF(0, HalfArrow) * pixel;
    QPainter *to = painter->painter();
    // Keeps ring and word inside a small film. The caller's GraphicsStorer takes this clip away
    // again, along with pen, brush and font.
    to->setClipRect(box, Qt::IntersectClip);
    to->fillRect(box, QColor::fromRgbF(0, 0, 0, Veil));
    to->setPen(QPen(Qt::white, LineWidth * pixel));
    to->setBrush(Qt::NoBrush);
    to->drawEllipse(centre, SignRadius * pixel, SignRadius * pixel);
    to->drawLine(centre - QPointF(0, HalfArrow) * pixel, tip);
    to->drawPolyline(QPolygonF({ tip + QPointF(-Head, -Head) * pixel, tip, tip + QPointF(Head, -Head) * pixel }));
    QFont font;
    // The font is sized in the shape's units, not in device pixels. QFont takes only whole sizes
    // above zero, hence the minimum of 1.
    font.setPixelSize(qMax(1, qRound(FontSize * pixel)));
    to->setFont(font);
    // The word starts 24 pixels below the centre, a gap of 4 under the ring, in a strip as wide as
    // the film and two font sizes high.
    to->drawText(QRectF(box.left(), centre.y() + (SignRadius + SignGap) * pixel, box.width(), 2 * FontSize * pixel), Qt::AlignHCenter | Qt::AlignTop,
        QCoreApplication::translate("vyn_vyncore", "Downloading..."));
}

/// A panel with the add-in's last look, or its sign in the middle.
void VynIndividualShapeVisual::drawWebExtHostShape(VisualPaintEvent *event) const
{
    constexpr double Gap = 30; // twips, to the right and below
    constexpr QRgb Grey = qRgb(201, 201, 201);
    // The last look comes first, then the picture of the shape; if both are missing, the white
    // panel stays empty.
    const zpt::VariantImage seen = drawing::snapshotOfAddIn(vynShape());
    zpt::PainterExt *painter = event->painter();
    const zpt::GraphicsStorer state(painter->painter());
    painter->setTransform(event->transStack().top());
    const QRectF box = rect();
    painter->painter()->fillRect(box, Qt::white);
    const IKBlipAtom *sign = vynShape()->picture().blip().blipAtom();
    if (!seen.isNull()) {
        seen.render(painter, box.adjusted(0, 0, -Gap, -Gap));
    } else if (const zpt::VariantImage picture = sign ? sign->image() : zpt::VariantImage(); !picture.isNull()) {
        // The picture counts pixels and the box counts twips, so the size is converted before the
        // two are compared. A picture that fits keeps its size; a larger one shrinks in
        // proportion, and none is enlarged.
        QSizeF size = QSizeF(picture.orgWidth(), picture.orgHeight()) * TwipsPerPixel;
        if (size.width() > box.width() || size.height() > box.height())
            size.scale(box.size(), Qt::KeepAspectRatio);
        QRectF place(QPointF(), size);
        place.moveCenter(box.center());
        picture.render(painter, place);
    }
    // Callers that want only the panel, like those using getParam4WrapPath, stop here without the
    // grey line.
    if (event->getDrawEnvParam().noWebExtensionFrame)
        return;
    QPen pen = zpt::PainterFactory::hairLinePen(Grey);
    pen.setJoinStyle(Qt::MiterJoin);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->painter()->setPen(pen);
    painter->painter()->setBrush(Qt::NoBrush);
    painter->painter()->drawRect(box);
}

void VynIndividualShapeVisual::drawDashFrame(zpt::PainterExt *painter) const
{
    const auto color = [](const char *key) {
        return KDrawHelpFunc::getColorFromTheme(nullptr, QStringLiteral("ShapeSelectionBorder"), QLatin1String(key));
    };
    // One device pixel in the shape's units, so the two lines stay side by side at every zoom.
    const double pixel = drawing::transDevice2LogicDistance(1, painter->combinedTransform());
    const QRectF box = rect();
    // An empty box must leave here, as its width and height are divisors below.
    if (box.isEmpty())
        return;
    QPen pen = zpt::PainterFactory::hairLinePen(color("TextFrameEditBorder-inner"));
    pen.setDashPattern({ 2, 2 });
    pen.setCapStyle(Qt::FlatCap);
    // A light line just outside of a dark one shows on every background.
    const double sx = (box.width() + 2 * pixel) / box.width(), sy = (box.height() + 2 * pixel) / box.height();
    for (const PainterPathItem &item : getPaths()) {
        // Paths that the shape itself would not stroke get no frame either.
        if (!item.stroke || item.path.isEmpty())
            continue;
        pen.setColor(color("TextFrameEditBorder-inner"));
        painter->strokePath(item.path, pen, true);
        const QPointF centre = item.path.boundingRect().center();
        // Moves the path's centre to the origin, scales it and moves it back; scaling alone would
        // also shift the path away from the dark line.
        const QTransform grown = QTransform::fromTranslate(-centre.x(), -centre.y()) * QTransform::fromScale(sx, sy)
            * QTransform::fromTranslate(centre.x(), centre.y());
        pen.setColor(color("TextFrameEditBorder-outer"));
        painter->strokePath(grown.map(item.path), pen, true);
    }
}

HRESULT VynIndividualShapeVisual::drawSingleVisualRubber(VisualEvent *event, ShapeVisual *rubber)
{
    // Handles only paint events whose environment asks for a rubber; for anything else the caller
    // hears NotHandled.
    auto *paint = dynamic_cast<VisualPaintEvent *>(event);
    if (!paint || !rubber || !paint->getDrawEnvParam().rubber)
        return NotHandled;
    const drawing::PathItemList paths = rubber->getPaths();
    const drawing::AbstractShape *shape = rubber->coreShape();
    // Without paths there is no outline to draw, so the shape paints itself. This also guards
    // paths.first() below.
    if (paths.isEmpty()) {
        rubber->paintEvent(paint);
        return S_OK;
    }
    const QRectF box = paths.first().path.boundingRect();
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(event->transStack().top());
    // The first match wins. Kinds with content of their own come before the test for missing fill
    // and outline, and all but ink get a mere box around the first path.
    if (shape->hasTable()) {
        drawing::drawRubberWithSolidLine(event->painter(), box);
    } else if (shape->hasChart() || shape->hasSmartArt() || shape->isOleObjectShape()) {
        drawing::drawSpecialRubber(event->painter(), box);
    } else if (shape->isControlShape()) {
        drawing::drawRubberWithDash(event->painter(), box);
    } else if (shape->isInk()) {
        drawInkRubber(event->painter(), rubber, getDrawInkContext(paint->getDrawEnvParam()));
    } else if (!fill().isVisible() && !shape->isPicture() && !outline().isVisible()) {
        for (const PainterPathItem &item : paths)
            drawing::drawSpecialRubberWithNoFill(event->painter(), item);
        // Without fill and outline the text is all there is to see, so it is drawn along with the
        // paths.
        rubber->drawTextRubber(paint);
    } else {
        // The base class must get the painter as it was on entry, not with the transform set
        // above.
        state.restore();
        return ShapeVisual::drawSingleVisualRubber(event, rubber);
    }
    return S_OK;
}

KDrawingEnvParam VynIndividualShapeVisual::getParam4WrapPath() const
{
    KDrawingEnvParam environment;
    // The grey line around an add-in is left out of what text wraps around.
    environment.noWebExtensionFrame = true;
    return environment;
}

// ------------------------------------------------------------------------------------------------------- what is dirty

bool isTitleOrSlideImagePlaceholder(const drawing::AbstractShape *shape)
{
    // Null and shapes of other classes give a null pointer here and so count as no placeholder.
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    const Placeholder *placeholder = own ? own->placeholder() : nullptr;
    if (!placeholder)
        return false;
    const PlaceholderType type = placeholder->type();
    return isTitleType(type) || type == PlaceholderSlideImage;
}

QRectF VynIndividualShapeVisual::getDirtyRect(RedrawHint hint) const
{
    // For ordinary shapes the answer of the base class is enough; only titles and slide images can
    // reach further.
    const QRectF own = ShapeVisual::getDirtyRect(hint);
    if (!isTitleOrSlideImagePlaceholder(coreShape()))
        return own;
    // A background that is shaded towards the title changes with it.
    const auto *background = dynamic_cast<const SlideBackgroundVisual *>(getBackgroundVisual());
    const AbstractVisual *slide = findStableCoordinateVisual();
    if (!background || !background->isShadeToTileFill())
        return own;
    // Adds the whole slide to the shape's own rectangle. The slide's rectangle is in the slide's
    // coordinates, so the inverted transform brings it into those of the shape before the two are
    // joined.
    return own | calcTransFromCurrent2AncestorVisual(slide).inverted().mapRect(slide->rect());
}

void VynIndividualShapeVisual::resetMediaBar()
{
    AbstractLayerControl *control = getLayerControl();
    IKApplication *application = control ? control->getApplication() : nullptr;
    // Does nothing when the visual has no control, or there is no application or active window to
    // tell.
    if (IKWindow *window = application ? application->activeWindow() : nullptr) {
        zavMediaBarNotify news(NotifyMediaBarReset, window);
        window->FireCoreNotify(&news);
    }
}

void VynIndividualShapeVisual::beforeChangeModel(AbstractModel *model, unsigned hint)
{
    ShapeVisual::beforeChangeModel(model, hint);
    // Asked before the change, so a shape that is about to lose its film still counts. Outside a
    // transaction the bar is left alone.
    if (vynShape()->hasMedia() && vynShape()->getLayer()->isTransactionExecuting())
        resetMediaBar();
}

void VynIndividualShapeVisual::onModelChanged(AbstractModel *model, unsigned hint)
{
    ShapeVisual::onModelChanged(model, hint);
    // After the change only hints that matter to media reset the bar, whereas beforeChangeModel
    // doesn't look at the hint. The base class goes first, so it has dealt with the change by the
    // time the window is told.
    if (vynShape()->hasMedia() && hint & ChangeHint::MattersToMedia && vynShape()->getLayer()->isTransactionExecuting())
        resetMediaBar();
}
