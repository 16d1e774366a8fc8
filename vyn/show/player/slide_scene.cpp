#include "vyn/show/player/slide_scene.h"

#include "core/drawing/shape.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "vyn/api/shapes/shape_actions.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/show/player/transition_painter.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QHash>
#include <QSet>

#include <algorithm>

using drawing::AbstractShape;

/// Takes a slide apart: finds out what of it goes into which picture, and paints them.
class SlideScene::Builder {
public:
    Builder(SlideScene &scene, SlideImgGenerator *generator)
        : m_scene(scene)
        , m_generator(generator)
        , m_page(getSlideSizeF(scene.m_slide->getPresentation()))
    {
    }

    void build()
    {
        m_scene.m_places.resize(objects().size(), QRectF(0, 0, 1, 1));
        VynShapeTree *tree = m_scene.m_slide->getShapeTree();
        m_kinds.push_back({});
        for (int i = 0; tree && i < tree->childCount(); ++i)
            assign(tree->childAt(i));
        m_generator->withVisual(m_scene.m_slide.get(), { QPointF(), m_page }, [this](AbstractVisual *visual) { paintAll(visual); });
    }

private:
    /// What one picture is of.
    struct Kind {
        int object = -1;
        AbstractShape *textOf = nullptr; ///< paragraphs of that shape
        QSet<const AbstractModel *> above; ///< groups and shapes in which its parts lie
    };

    const std::vector<AnimatedObject> &objects() const { return m_scene.m_timeLine->objects(); }

    int wholeObject(unsigned shape) const
    {
        for (size_t i = 0; i < objects().size(); ++i) {
            if (objects()[i].shape == shape && objects()[i].isWhole())
                return int(i);
        }
        return -1;
    }
    bool hasParagraphs(unsigned shape) const
    {
        return std::any_of(objects().begin(), objects().end(),
            [shape](const AnimatedObject &object) { return object.shape == shape && !object.isWhole(); });
    }
    bool moves(const AbstractShape *shape) const
    {
        if (wholeObject(shape->id()) >= 0 || hasParagraphs(shape->id()))
            return true;
        for (const AbstractModel *child : shape->children()) {
            const auto *inner = dynamic_cast<const AbstractShape *>(child);
            if (inner && moves(inner))
                return true;
        }
        return false;
    }

    void put(const AbstractModel *model, size_t kind)
    {
        m_kindOf.insert(model, kind);
        for (const AbstractModel *above = model->getParent(); above; above = above->getParent())
            m_kinds[kind].above.insert(above);
    }
    /// The last picture, if it is of things that stay, else a new one on top of it.
    size_t stillKind()
    {
        if (m_kinds.back().object >= 0 || m_kinds.back().textOf)
            m_kinds.push_back({});
        return m_kinds.size() - 1;
    }

    void assign(AbstractShape *shape)
    {
        if (!moves(shape)) {
            put(shape, stillKind());
            return;
        }
        const int object = wholeObject(shape->id());
        if (object >= 0) {
            const QRectF points = pageRectOf(shape);
            constexpr double TwipsPerPoint = 20;
            m_scene.m_places[size_t(object)] = { points.x() * TwipsPerPoint / m_page.width(),
                points.y() * TwipsPerPoint / m_page.height(), points.width() * TwipsPerPoint / m_page.width(),
                points.height() * TwipsPerPoint / m_page.height() };
        }
        const bool isGroup = std::any_of(shape->children().begin(), shape->children().end(),
            [](const AbstractModel *child) { return dynamic_cast<const AbstractShape *>(child); });
        if (isGroup && object < 0) {
            for (AbstractModel *child : shape->children()) {
                if (auto *inner = dynamic_cast<AbstractShape *>(child))
                    assign(inner);
            }
            return;
        }
        if (object >= 0) {
            m_kinds.push_back({ object, nullptr, {} });
            put(shape, m_kinds.size() - 1);
        } else {
            put(shape, stillKind());
        }
        if (hasParagraphs(shape->id()) && shape->textFrame()) {
            m_kinds.push_back({ -1, shape, {} });
            put(shape->textFrame(), m_kinds.size() - 1);
        }
    }

    PaintShare shareOf(const AbstractVisual *visual, size_t kind) const
    {
        for (const AbstractModel *model = visual->getModel(); model; model = model->getParent()) {
            const auto found = m_kindOf.constFind(model);
            if (found == m_kindOf.constEnd())
                continue;
            if (*found == kind)
                return PaintShare::Whole;
            break;
        }
        if (m_kinds[kind].above.contains(visual->getModel()))
            return PaintShare::OnlyWithin;
        // Background and masters lie below everything; groups that were taken apart paint nothing themselves.
        const VynShapeTree *tree = m_scene.m_slide->getShapeTree();
        for (const AbstractModel *model = visual->getModel(); model; model = model->getParent()) {
            if (model == tree)
                return PaintShare::Nothing;
        }
        return kind == 0 ? PaintShare::Whole : PaintShare::Nothing;
    }

    void paintAll(AbstractVisual *slide)
    {
        constexpr double TwipsOfPixel = 15;
        for (size_t kind = 0; kind < m_kinds.size(); ++kind) {
            const bool isFirst = kind == 0;
            zpt::ImagePainter painter(m_scene.m_pixels.width(), m_scene.m_pixels.height(), 1,
                isFirst ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied, isFirst ? 0xFFFFFFFF : 0);
            painter.setupPageCoordinate();
            painter.scale(m_scene.m_pixels.width() * TwipsOfPixel / m_page.width(),
                m_scene.m_pixels.height() * TwipsOfPixel / m_page.height());
            KDrawingEnvParam environment;
            if (m_kinds.size() > 1)
                environment.share = [this, kind](const AbstractVisual *visual) { return shareOf(visual, kind); };
            slide->paint(&painter, environment);
            painter.end();
            if (m_kinds[kind].textOf)
                takeParagraphs(slide, m_kinds[kind].textOf, painter.image());
            else if (isFirst)
                m_scene.m_layers.push_back({ painter.image(), {}, -1 });
            else
                addTrimmed(painter.image(), m_kinds[kind].object);
        }
    }

    /// Only what was painted is worth its memory.
    void addTrimmed(const QImage &image, int object)
    {
        int left = image.width(), right = -1, top = image.height(), bottom = -1;
        for (int y = 0; y < image.height(); ++y) {
            const auto *row = reinterpret_cast<const QRgb *>(image.constScanLine(y));
            const auto *end = row + image.width();
            const auto *first = std::find_if(row, end, [](QRgb pixel) { return pixel != 0; });
            if (first == end)
                continue;
            const auto *last = end - 1;
            while (*last == 0)
                --last;
            left = qMin(left, int(first - row));
            right = qMax(right, int(last - row));
            top = qMin(top, y);
            bottom = y;
        }
        if (right < 0)
            return;
        m_scene.m_layers.push_back({ image.copy(left, top, right - left + 1, bottom - top + 1),
            QPointF(left, top) / m_scene.m_ratio, object });
    }

    /// The picture holds the whole text; each moving piece gets the lines that are its own.
    void takeParagraphs(AbstractVisual *slide, AbstractShape *shape, const QImage &text)
    {
        auto *frame = dynamic_cast<drawing::AbstractTextframeVisual *>(shape->textFrame()->getVisual(slide->getContext()));
        AbstractTextStream *stream = shape->textFrame()->textstream();
        if (!frame || !stream)
            return addTrimmed(text, -1);
        const QTransform toSlide = frame->calcTransFromCurrent2AncestorVisual(slide);
        QTransform toPixels = toSlide;
        toPixels *= QTransform::fromScale(m_scene.m_pixels.width() / m_page.width(), m_scene.m_pixels.height() / m_page.height());
        const int count = stream->GetParaCount();
        const bool isVertical = frame->isVertical();
        std::vector<QRectF> lines;
        for (int i = 0; i < count; ++i) {
            TxBeanGCPRange range;
            zbase::tv_stdptr<IKTextPara> format;
            stream->GetTextParaByIndex(i, 0, format.put(), &range);
            lines.push_back(frame->calcTextRegion(&range, true, 0));
        }
        std::vector<bool> taken(size_t(count), false);
        // Letters may reach beyond their line: what lies between two paragraphs is shared.
        const auto bandOf = [&](int first, int last) {
            constexpr double Far = 1e5;
            QRectF band(-Far, -Far, 2 * Far, 2 * Far);
            const QRectF &begin = lines[size_t(first)], &end = lines[size_t(last)];
            if (isVertical) {
                if (first > 0)
                    band.setRight((begin.right() + lines[size_t(first) - 1].left()) / 2);
                if (last + 1 < count)
                    band.setLeft((end.left() + lines[size_t(last) + 1].right()) / 2);
            } else {
                if (first > 0)
                    band.setTop((begin.top() + lines[size_t(first) - 1].bottom()) / 2);
                if (last + 1 < count)
                    band.setBottom((end.bottom() + lines[size_t(last) + 1].top()) / 2);
            }
            return band;
        };
        const auto take = [&](int first, int last, int object) {
            QImage piece(text.size(), QImage::Format_ARGB32_Premultiplied);
            piece.fill(0);
            QPainter painter(&piece);
            QPainterPath path;
            path.addPolygon(toPixels.map(QPolygonF(bandOf(first, last))));
            painter.setClipPath(path);
            painter.drawImage(0, 0, text);
            painter.end();
            addTrimmed(piece, object);
        };
        for (size_t i = 0; i < objects().size(); ++i) {
            const AnimatedObject &object = objects()[i];
            if (object.shape != shape->id() || object.isWhole() || object.firstParagraph >= count)
                continue;
            const int last = qBound(object.firstParagraph, object.lastParagraph, count - 1);
            QRectF box;
            for (int line = object.firstParagraph; line <= last; ++line) {
                box |= lines[size_t(line)];
                taken[size_t(line)] = true;
            }
            box = toSlide.mapRect(box);
            m_scene.m_places[i] = { box.x() / m_page.width(), box.y() / m_page.height(), box.width() / m_page.width(),
                box.height() / m_page.height() };
            take(object.firstParagraph, last, int(i));
        }
        for (int line = 0; line < count; ++line) {
            if (!taken[size_t(line)] && !lines[size_t(line)].isEmpty())
                take(line, line, -1);
        }
    }

    SlideScene &m_scene;
    SlideImgGenerator *m_generator;
    const QSizeF m_page; ///< twips
    std::vector<Kind> m_kinds; ///< the lowest first
    QHash<const AbstractModel *, size_t> m_kindOf;
};

SlideScene::SlideScene(SlideImgGenerator *generator, ISlide *slide, const QSize &pixels, double ratio, bool withAnimations)
    : m_slide(slide)
    , m_timeLine(std::make_unique<SlideTimeLine>(withAnimations ? slide : nullptr))
    , m_pixels(pixels)
    , m_ratio(ratio)
{
    Builder(*this, generator).build();
    for (Layer &layer : m_layers) {
        layer.image.setDevicePixelRatio(ratio);
        m_isStill &= layer.object < 0;
    }
}

SlideScene::~SlideScene() = default;

std::vector<PlayedStep> SlideScene::allSteps() const
{
    std::vector<PlayedStep> steps;
    for (int i = 0; i < m_timeLine->stepCount(); ++i)
        steps.push_back({ 0, i, m_timeLine->duration(0, i) });
    return steps;
}

void SlideScene::paintLayer(QPainter *painter, const Layer &layer, const ObjectLook &look) const
{
    if (!look.isVisible || look.opacity <= 0)
        return;
    const QSizeF page = QSizeF(m_pixels) / m_ratio;
    const QPointF shift(look.shift.x() * page.width(), look.shift.y() * page.height());
    painter->save();
    if (look.opacity < 1)
        painter->setOpacity(painter->opacity() * look.opacity);
    if (look.rotation != 0 || look.scaleX != 1 || look.scaleY != 1) {
        const QRectF &place = m_places[size_t(layer.object)];
        const QPointF centre(place.center().x() * page.width(), place.center().y() * page.height());
        painter->translate(centre + shift);
        painter->rotate(look.rotation);
        painter->scale(look.scaleX, look.scaleY);
        painter->translate(-centre);
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
    } else {
        // Whole pixels keep letters sharp, and are quick.
        painter->translate(QPointF((shift * m_ratio).toPoint()) / m_ratio);
    }
    if (look.mask.effect) {
        const QRect area = QRectF(layer.place, QSizeF(layer.image.size()) / m_ratio).toAlignedRect();
        paintPart(painter, layer.image, area, look.mask.effect, look.mask.progress, look.mask.isRest);
    } else {
        painter->drawImage(layer.place, layer.image);
    }
    painter->restore();
}

void SlideScene::paint(QPainter *painter, const QPoint &corner, const std::vector<PlayedStep> &played) const
{
    if (m_isStill && m_layers.size() == 1) {
        painter->drawImage(corner, m_layers.front().image);
        return;
    }
    const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
    painter->save();
    painter->setClipRect(QRectF(corner, QSizeF(m_pixels) / m_ratio), Qt::IntersectClip);
    painter->translate(corner);
    for (const Layer &layer : m_layers)
        paintLayer(painter, layer, layer.object < 0 ? ObjectLook() : looks[size_t(layer.object)]);
    painter->restore();
}

QImage SlideScene::picture(const std::vector<PlayedStep> &played) const
{
    if (m_isStill && m_layers.size() == 1)
        return m_layers.front().image;
    QImage image(m_pixels, QImage::Format_RGB32);
    image.setDevicePixelRatio(m_ratio);
    QPainter painter(&image);
    paint(&painter, {}, played);
    return image;
}
