/*
 * Collects the strokes drawn during a show, paints them over a slide or board, and turns them into
 * shapes of the document. All sheets share one list in drawing order, and each stroke carries the
 * sheet it belongs to. Points are fractions of the slide, so the same stroke can be laid out for
 * the screen, for a page and for the search under the eraser. To store the strokes, keep wraps put
 * in one undoable step; put adds shapes to the slides themselves and makes new slides for boards.
 */
#include "modules/player/ink.h"

#include "core/api/enums.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/fill.h"
#include "core/drawing/ink.h"
#include "core/drawing/ink_stroke.h"
#include "core/drawing/shape.h"
#include "core/layer/document.h"
#include "core/layer/document_rights.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCoreApplication>
#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>

double InkStroke::width() const
{
    // Indexed by Pen, so the order must stay that of the enumeration. On a slide 1000 wide, Felt
    // gives a line of 6.
    static constexpr double widths[] = { 0.003, 0.006, 0.018 };
    return widths[pen];
}

QPolygonF InkStroke::line(const QSizeF &size) const
{
    QPolygonF line;
    for (const QPointF &point : points)
        line.append({ point.x() * size.width(), point.y() * size.height() });
    // A dot is the shortest line that is painted.
    if (line.size() == 1)
        line.append(line.first() + QPointF(size.width() * 1e-4, 0));
    // Unlike first and last, value gives a point at zero when there are no points.
    const QPointF from = line.value(0), to = line.value(line.size() - 1);
    switch (form) {
    case Line: return QVector<QPointF> { from, to };
    // The first corner is repeated at the end, because the result is drawn as an open line and
    // would otherwise lack its fourth side.
    case Rectangle: return QVector<QPointF> { from, { to.x(), from.y() }, to, { from.x(), to.y() }, from };
    case Wave: {
        // In a width of 1000 the wave swings 6 to either side and repeats every 20. A stroke 100
        // long then gets 80 steps, 16 for each of its five waves.
        const double length = std::hypot(to.x() - from.x(), to.y() - from.y()), height = size.width() * 0.006;
        const double wave = size.width() * 0.02;
        // Less than one wave stays straight. This also keeps a length of zero out of the division
        // below, and makes count at least 16.
        if (length < wave)
            return QVector<QPointF> { from, to };
        const QPointF along = (to - from) / length, across(-along.y(), along.x());
        const int count = int(length / wave * 16);
        QPolygonF waves;
        for (int i = 0; i <= count; ++i) {
            // Dividing by the rounded count, instead of adding a fixed step, brings the last point
            // to the full length.
            const double at = length * i / count;
            waves.append(from + along * at + across * (height * std::sin(2 * M_PI * at / wave)));
        }
        return waves;
    }
    case Scribble: break;
    }
    return line;
}

void ShowInk::begin(InkStroke stroke, const QPointF &point)
{
    // Replaces whatever points the stroke came with by the place where it begins.
    stroke.points = { { point } };
    m_strokes.push_back(std::move(stroke));
    m_drawing = true;
}

bool ShowInk::draw(const QPointF &point)
{
    // While m_drawing is set, the last stroke in the list is the unfinished one. A hand that rests
    // adds no points, but the result is still true.
    if (m_drawing && m_strokes.back().points.last() != point)
        m_strokes.back().points.append(point);
    return m_drawing;
}

bool ShowInk::isOn(const InkSheet &sheet) const
{
    return std::any_of(m_strokes.begin(), m_strokes.end(), [&](const InkStroke &stroke) { return stroke.sheet == sheet; });
}

void ShowInk::erase(const InkSheet &sheet)
{
    // The unfinished stroke may be among those removed; draw would then add its points to another
    // stroke, or find an empty list.
    m_drawing = false;
    m_strokes.erase(
        std::remove_if(m_strokes.begin(), m_strokes.end(), [&](const InkStroke &stroke) { return stroke.sheet == sheet; }),
        m_strokes.end());
}

bool ShowInk::eraseAt(const InkSheet &sheet, const QPointF &point)
{
    constexpr double Reach = 0.012; // around the line, of the slide's width
    const QSizeF unit(1, 1 / 1.5); // widths and heights are much alike
    // Goes from the newest to the oldest, so that of two crossing strokes the one painted on top
    // goes first. One call removes one stroke.
    for (auto stroke = m_strokes.rbegin(); stroke != m_strokes.rend(); ++stroke) {
        if (!(stroke->sheet == sheet))
            continue;
        QPainterPath path;
        path.addPolygon(stroke->line(unit));
        QPainterPathStroker reach;
        // The stroker takes the whole width, hence twice the reach. A Ballpoint line is hit up to
        // 0.0135 from its middle: 0.012 and half of 0.003.
        reach.setWidth(2 * Reach + stroke->width());
        // The height of the point must be scaled like the line: 0.6 becomes 0.4.
        if (!reach.createStroke(path).contains({ point.x(), point.y() * unit.height() }))
            continue;
        // The base of a reverse iterator lies one element further on, so the next one's base is
        // the stroke itself. Erasing spoils the iterators, hence the return right after it.
        m_strokes.erase(std::next(stroke).base());
        m_drawing = false;
        return true;
    }
    return false;
}

void ShowInk::paint(QPainter *painter, const InkSheet &sheet, const QRect &place) const
{
    painter->save();
    if (!sheet.board.isValid()) // a board is the whole screen
        painter->setClipRect(place, Qt::IntersectClip);
    // Must follow the clipping, since place is given in coordinates that aren't moved yet. From
    // here on the slide's corner is at zero.
    painter->translate(place.topLeft());
    painter->setRenderHint(QPainter::Antialiasing);
    for (const InkStroke &stroke : m_strokes) {
        if (!(stroke.sheet == sheet))
            continue;
        // A marker shines on dark slides, too.
        const bool isMarker = stroke.pen == InkStroke::Highlighter;
        QColor color = stroke.color;
        if (isMarker)
            color.setAlphaF(0.5);
        // Thin lines stay visible in small views: at a width of 400, Ballpoint would come to 1.2
        // and is painted with 2.
        const double width = qMax(2.0, place.width() * stroke.width());
        painter->setPen(QPen(color, width, Qt::SolidLine, isMarker ? Qt::FlatCap : Qt::RoundCap, Qt::RoundJoin));
        painter->drawPolyline(stroke.line(place.size()));
    }
    painter->restore();
}

// ---- As shapes of their slides ----

static void addShape(const InkStroke &stroke, ISlide *slide)
{
    using namespace drawing;
    AbstractShape *shape = slide->getShapeTree()->createIndividualShape(ShapeRect);
    if (!shape)
        return;
    // The page is measured in twips, which is why the line width is converted for the ink below.
    const QSizeF page = getSlideSizeF(slide->getPresentation());
    ink::Ink ink;
    ink.setHighlighter(stroke.pen == InkStroke::Highlighter);
    ink.setLineWidth(stroke.width() * page.width() * EmuPerTwip, ink::Emu);
    ink.setColor(Color::fromQColor(stroke.color));
    drawStroke(shape, stroke.line(page), ink);
}

bool mayKeepInk(IKDocument *document)
{
    return KVApplication::getInstance()->settings()->number(Setting::SlideShowPromptToKeepAnnotation) && mayDo(document, RightEdit);
}

void ShowInk::keep(IKDocument *document) const
{
    if (isEmpty() || !document)
        return;
    const QString name = QCoreApplication::translate("KShowView", "Ink Annotations");
    KTransToolGuard step(document->GetTextTransactionTool(), name);
    put();
    // Else it would look lost.
    if (auto *presentation = dynamic_cast<KVPresentation *>(document))
        forScripts(presentation)->put_DisplayComments(oldapi::zavTrue);
    // Set after all changes are made, as the last act of the step.
    step.done = 1;
}

/// -1 when it was deleted meanwhile.
static int placeOf(ISlide *slide)
{
    int index = -1;
    IPresentation *presentation = slide ? slide->getPresentation() : nullptr;
    return presentation && SUCCEEDED(presentation->slides()->indexOf(slide, &index)) ? index : -1;
}

/// How much smaller a board must be for its slide to hold what was written beside the slide's place.
static double scaleOf(const std::vector<InkStroke> &strokes)
{
    // Starting at half a slide means that a board is never enlarged. A point at 1.3 lies 0.8 from
    // the middle, so the scale is 0.625 and the point lands at 1.0, on the edge.
    double reach = 0.5;
    for (const InkStroke &stroke : strokes) {
        for (const QPointF &point : stroke.points)
            reach = std::max({ reach, std::abs(point.x() - 0.5), std::abs(point.y() - 0.5) });
    }
    return 0.5 / reach;
}

/// A click by somebody who wanted the talk to go on.
static bool isDot(const InkStroke &stroke)
{
    constexpr double Least = 0.005;
    // Each point is compared with the first, not just the last one, so a circle that closes where
    // it began is no dot.
    return std::all_of(stroke.points.begin(), stroke.points.end(), [&stroke](const QPointF &point) { return (point - stroke.points.front()).manhattanLength() < Least; });
}

/// Shows pass over it, and go on from it, as they do with its slide.
static void comeWith(ISlide *slide, ISlide *page)
{
    const KEzuSlideTransition its = slideTransition(slide);
    // The page's own transition is read first, so that everything but the two times stays as it
    // is.
    KEzuSlideTransition own = slideTransition(page);
    own.advanceTime = its.advanceTime;
    own.restingTime = its.restingTime;
    setSlideTransition(page, own);
    page->setHidden(slide->isHidden());
}

/// Shows from one slide to another know their numbers alone. number: of the slide that gets another one behind it.
static void widenShow(IPresentation *presentation, int number)
{
    zbase::tv_stdptr<ISlideShowSettings> settings;
    int first = 0, last = 0;
    if (FAILED(presentation->getSlideShowSettings(settings.put())) || !settings)
        return;
    // A show from 3 to 5 becomes 4 to 6 when a slide is added behind number 2, but 3 to 6 behind
    // number 3 or 5: the board of a slide that is shown belongs to the show.
    if (SUCCEEDED(settings->GetStartSlide(&first)) && first > number)
        settings->SetStartSlide(first + 1);
    if (SUCCEEDED(settings->GetEndSlide(&last)) && last >= number)
        settings->SetEndSlide(last + 1);
}

// The strokes stay in the list, so another call would add them again. Those whose slide has been
// deleted are passed over.
void ShowInk::put() const
{
    // Each board once, in the order of its first real stroke. A board with nothing but dots gets
    // no slide; on other boards the dots are kept too.
    std::vector<InkSheet> boards;
    for (const InkStroke &stroke : m_strokes) {
        if (placeOf(stroke.sheet.slide.get()) < 0)
            continue;
        if (!stroke.sheet.board.isValid())
            addShape(stroke, stroke.sheet.slide.get());
        else if (!isDot(stroke) && std::find(boards.begin(), boards.end(), stroke.sheet) == boards.end())
            boards.push_back(stroke.sheet);
    }
    // The last first: each comes right behind its slide.
    for (auto board = boards.rbegin(); board != boards.rend(); ++board) {
        zbase::tv_stdptr<ISlide> page;
        // The place is looked up anew for each board, because pages added before may have moved
        // the slide. If no page can be made, the other boards are still tried.
        if (FAILED(newSlide(board->slide->getPresentation(), placeOf(board->slide.get()) + 1, oldapi::vyLayoutBlank, page.put())))
            continue;
        comeWith(board->slide.get(), page.get());
        // Places count from zero and numbers from one, so the place of the new page is the number
        // of the slide before it.
        widenShow(page->getPresentation(), placeOf(page.get()));
        page->setFollowMasterBackground(0);
        page->setDisplayMasterShapes(0);
        if (VynBackground *ground = page->getBackground(1))
            ground->setFill(drawing::Fill(drawing::Color::fromQColor(board->board)));
        // Copies, since the points are moved below while the show's own strokes must stay as
        // drawn.
        std::vector<InkStroke> strokes;
        std::copy_if(m_strokes.begin(), m_strokes.end(), std::back_inserter(strokes), [&](const InkStroke &stroke) { return stroke.sheet == *board; });
        const double scale = scaleOf(strokes);
        for (InkStroke &stroke : strokes) {
            // Shrinks towards the middle by one factor for both directions, which keeps the
            // proportions. Line widths aren't scaled.
            for (QPointF &point : stroke.points)
                point = (point - QPointF(0.5, 0.5)) * scale + QPointF(0.5, 0.5);
            addShape(stroke, page.get());
        }
    }
}
