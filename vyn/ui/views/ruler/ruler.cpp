/*
 * Draws a scale along a slide and turns drags on its marks into indents and tab stops of the
 * edited text. look() gathers page position, scale and text into m_look, which painting and hit
 * testing share. A press copies the text to m_result, moves recompute that copy from the untouched
 * m_look, and the release compares the two and writes only a difference to the document. While
 * something is held, m_look must not be renewed, so refresh() and paintEvent() leave it alone.
 */
#include "vyn/ui/views/ruler/ruler.h"

#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/style/draw_help.h"
#include "core/app/view/pull.h"
#include "core/edit/uil_base.h"
#include "core/layer/view.h"
#include "core/runtime/locale.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/view/panes/pane.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QToolTip>

#include <cmath>

namespace {

// Rows across the ruler, in unscaled pixels.
constexpr double Thickness = 26, BandTop = 6, BandHeight = 14, MarkSize = 8, HandleTop = 20;
/// Indents nearer to the start than this lie at it.
constexpr int Nearly = 15;

int s_newTab = TxTabStops::Left;

double twipsOfUnit()
{
    switch (zrt::locale::measurementUnit()) {
    case zrt::locale::Centimetre: return 1440 / 2.54;
    case zrt::locale::Millimetre: return 1440 / 25.4;
    case zrt::locale::Point: return 20;
    default: return 1440;
    }
}

/// A ruler counts in steps that a person can read: ten millimetres or fifty points, not each.
double twipsOfNumber(double pixelsOfTwip, int *number)
{
    const double unit = twipsOfUnit();
    *number = 1;
    // Takes the first step whose numbers stand at least 22 scaled pixels apart. With millimetres
    // at 0.1 pixels a twip, one is 5.7 pixels: 1 and 2 give too little, 5 gives 28, so every fifth
    // is numbered. If none is enough, 1000 stays.
    for (const int step : { 1, 2, 5, 10, 20, 50, 100, 200, 500, 1000 }) {
        *number = step;
        if (step * unit * pixelsOfTwip >= KQIVStyle::dpiScaled(22))
            break;
    }
    return *number * unit;
}

QColor colorOf(const QWidget *widget, const char *key, const QColor &fallback)
{
    return KDrawHelpFunc::getColorFromTheme(
        widget, QStringLiteral("CommonThemePalette"), QLatin1String(key), fallback);
}

}

bool KxVynRuler::Look::operator==(const Look &o) const
{
    return pageStart == o.pageStart && pageEnd == o.pageEnd && pixelsOfTwip == o.pixelsOfTwip && unit == o.unit && text == o.text;
}

KxVynRuler::KxVynRuler(Qt::Orientation orientation, IKVynView *pane, QWidget *view, QWidget *parent)
    : QWidget(parent)
    , m_horizontal(orientation == Qt::Horizontal)
    , m_pane(pane)
    , m_view(view)
{
    if (m_horizontal)
        setFixedHeight(thickness());
    else
        setFixedWidth(thickness());
    setMouseTracking(true);
}

int KxVynRuler::thickness()
{
    return int(KQIVStyle::dpiScaled(Thickness));
}

int KxVynRuler::newTabKind()
{
    return s_newTab;
}

void KxVynRuler::setNewTabKind(int kind)
{
    s_newTab = kind;
}

QSize KxVynRuler::sizeHint() const
{
    return { thickness(), thickness() };
}

KxVynRuler::Look KxVynRuler::look() const
{
    // Every early return leaves pixelsOfTwip at 0, by which paintEvent() knows that there is
    // nothing to measure.
    Look look;
    look.unit = zrt::locale::measurementUnit();
    const auto info = zbase::queryInterface<IKPaneInfo>(m_pane);
    IKViewportService *viewport = m_pane->GetViewportService();
    zbase::tv_stdptr<IRenderInfo> render;
    QRectF page;
    if (!info || !viewport || FAILED(info->QueryService(iidOf<IRenderInfo>(), render.putVoid())) || !render
        || FAILED(render->GetItemRect(0, &page)) || page.isEmpty())
        return look;
    POINT corners[] = { { int(page.left()), int(page.top()) }, { int(page.right()), int(page.bottom()) } };
    if (FAILED(viewport->LPtoDP(corners, 2)))
        return look;
    look.pageStart = m_horizontal ? corners[0].x : corners[0].y;
    look.pageEnd = m_horizontal ? corners[1].x : corners[1].y;
    // The scale follows from the two mapped corners, so zoom needs no handling of its own: 19200
    // twips across 960 pixels give 0.05. An empty page has been turned away above, which keeps the
    // divisor from being zero.
    look.pixelsOfTwip = (look.pageEnd - look.pageStart) / (m_horizontal ? page.width() : page.height());
    look.text = RulerText::edited(m_pane, m_horizontal);
    return look;
}

void KxVynRuler::refresh()
{
    // A hidden ruler needs no measuring, since paintEvent() looks anew once it is shown. In a
    // drag, a new m_look would shift the start from which drag() counts.
    if (!isVisible() || m_dragged.grip)
        return;
    Look now = look();
    if (now == m_look)
        return;
    m_look = std::move(now);
    update();
}

// ---- Painting ----

void KxVynRuler::drawScale(QPainter *painter, double from, double to, double origin) const
{
    int number = 1;
    const double step = twipsOfNumber(m_look.pixelsOfTwip, &number) * m_look.pixelsOfTwip;
    // Parts are at least 5 scaled pixels wide: a step of 28 is cut into quarters, one of 16 into
    // halves, one of 8 not at all.
    const int parts = step / 4 >= KQIVStyle::dpiScaled(5) ? 4 : step / 2 >= KQIVStyle::dpiScaled(5) ? 2 : 1;
    QFont font = this->font();
    font.setPixelSize(int(KQIVStyle::dpiScaled(9)));
    painter->setFont(font);
    const QColor text = colorOf(this, "zd-color-text-secondary", Qt::darkGray),
                 tick = colorOf(this, "zd-color-line-regular", Qt::gray);
    const double middle = KQIVStyle::dpiScaled(BandTop + BandHeight / 2);
    // Marks are counted in parts from the origin, negative before it, and rounded inwards to stay
    // between the ends. With the origin at 480, steps of 40 pixels and 4 parts, 0 to 960 gives -48
    // to 48.
    const int first = int(std::ceil((from - origin) / step * parts)), last = int(std::floor((to - origin) / step * parts));
    for (int i = first; i <= last; ++i) {
        const double at = origin + i * step / parts;
        const QPointF centre = m_horizontal ? QPointF(at, middle) : QPointF(middle, at);
        if (i % parts == 0 && i != 0) {
            painter->save();
            painter->translate(centre);
            if (!m_horizontal)
                painter->rotate(-90);
            painter->setPen(text);
            const double half = KQIVStyle::dpiScaled(20);
            painter->drawText(QRectF(-half, -half, 2 * half, 2 * half), Qt::AlignCenter,
                QString::number(qAbs(i / parts) * number));
            painter->restore();
            continue;
        }
        const double half = KQIVStyle::dpiScaled(i == 0 ? 5 : parts == 4 && i % 2 ? 1.5 : 3);
        const QPointF out = m_horizontal ? QPointF(0, half) : QPointF(half, 0);
        painter->setPen(QPen(i == 0 ? text : tick, KQIVStyle::dpiScaled(1)));
        painter->drawLine(centre - out, centre + out);
    }
}

// The foot is the place of the stop itself. A left stop has its arm to the right, a right one to
// the left; the other kinds share the foot with two arms, and decimal adds a dot.
void KxVynRuler::drawTab(QPainter *painter, QPointF foot, int kind, double size)
{
    const QPointF top = foot - QPointF(0, size);
    painter->drawLine(foot, top);
    const QPointF arm(size * 0.75, 0);
    if (kind == TxTabStops::Left)
        painter->drawLine(foot, foot + arm);
    else if (kind == TxTabStops::Right)
        painter->drawLine(foot, foot - arm);
    else
        painter->drawLine(foot - arm, foot + arm);
    if (kind == TxTabStops::Decimal)
        painter->drawPoint(foot + QPointF(size * 0.5, -size * 0.5));
}

void KxVynRuler::drawMarks(QPainter *painter) const
{
    const RulerText &text = m_dragged.grip ? m_result : *m_look.text;
    // The marks are made for the upper ruler; the left one shows them mirrored at its diagonal.
    if (!m_horizontal)
        painter->setTransform(QTransform(0, 1, 1, 0, 0, 0), true);
    const QColor line = colorOf(this, "zd-color-text-primary", Qt::black),
                 fill = colorOf(this, "zd-color-background-base", Qt::white), dragged = palette().highlight().color();
    const double foot = KQIVStyle::dpiScaled(BandTop + BandHeight - 2);

    // Default stops begin behind the last indent or own stop. With that at 1500 and a distance of
    // 1440, floor(1500 / 1440) + 1 = 2 puts the first at 2880. The loop needs a distance above
    // zero, which RulerText::edited() and drag() both see to.
    double last = qMax(text.left, text.firstLine);
    for (const RulerText::Tab &tab : text.tabs)
        last = qMax(last, double(tab.position));
    painter->setPen(QPen(colorOf(this, "zd-color-text-tertiary", Qt::gray), KQIVStyle::dpiScaled(1)));
    for (double at = (std::floor(last / text.defaultTab) + 1) * text.defaultTab; at < text.length();
         at += text.defaultTab)
        painter->drawLine(QPointF(text.pixels(at), KQIVStyle::dpiScaled(BandTop + BandHeight)),
            QPointF(text.pixels(at), KQIVStyle::dpiScaled(BandTop + BandHeight + 3)));

    for (size_t i = 0; i < text.tabs.size(); ++i) {
        painter->setPen(QPen(m_dragged.tab == int(i) ? dragged : line, KQIVStyle::dpiScaled(1.5)));
        // The kinds mean where reading begins.
        const int kind = text.tabs[i].kind, seen = text.pixelsOfTwip < 0 && kind <= TxTabStops::Right ? TxTabStops::Right - kind : kind;
        // For lines that run to the left, Right - kind has swapped left and right and kept centre,
        // which relies on these three being numbered in the order left, centre, right. Decimal
        // stops stay as they are.
        drawTab(painter, { text.pixels(text.tabs[i].position), foot }, seen, KQIVStyle::dpiScaled(MarkSize - 1));
    }

    const double half = KQIVStyle::dpiScaled(MarkSize / 2);
    const QColor unsure = colorOf(this, "zd-color-text-tertiary", Qt::gray);
    // Points are pixels: along the ruler from the mark's place, across it from the edge. A mark on
    // which paragraphs disagree is hollow and pale, unless it is being dragged.
    const auto polygon = [&](double at, std::initializer_list<QPointF> points, bool active, bool differs) {
        QPolygonF shape;
        for (const QPointF &point : points)
            shape.append(QPointF(text.pixels(at) + point.x(), point.y()));
        painter->setPen(QPen(differs ? unsure : line, KQIVStyle::dpiScaled(1)));
        painter->setBrush(active ? dragged : differs ? Qt::transparent : fill);
        painter->drawPolygon(shape);
    };
    painter->setRenderHint(QPainter::Antialiasing);
    const Grip grip = m_dragged.grip;
    const double tip = KQIVStyle::dpiScaled(BandTop + BandHeight / 2);
    // Hollow also when only the left indents differ: the first lines then begin at different
    // places, even where their distance from the left indent is the same.
    polygon(text.firstLine, { { -half, KQIVStyle::dpiScaled(1) }, { half, KQIVStyle::dpiScaled(1) }, { half, KQIVStyle::dpiScaled(4) }, { 0, tip - KQIVStyle::dpiScaled(3) }, { -half, KQIVStyle::dpiScaled(4) } },
        grip == FirstLine || grip == WholeParagraph, text.firstLineDiffers || text.leftDiffers);
    polygon(text.left,
        { { -half, KQIVStyle::dpiScaled(HandleTop - 1) }, { half, KQIVStyle::dpiScaled(HandleTop - 1) }, { half, KQIVStyle::dpiScaled(HandleTop - 4) }, { 0, tip + KQIVStyle::dpiScaled(1) },
            { -half, KQIVStyle::dpiScaled(HandleTop - 4) } },
        grip == Hanging || grip == WholeParagraph, text.leftDiffers);
    polygon(text.left,
        { { -half, KQIVStyle::dpiScaled(HandleTop) }, { half, KQIVStyle::dpiScaled(HandleTop) }, { half, KQIVStyle::dpiScaled(Thickness - 1) }, { -half, KQIVStyle::dpiScaled(Thickness - 1) } },
        grip == WholeParagraph, text.leftDiffers);
}

void KxVynRuler::paintEvent(QPaintEvent *)
{
    if (!m_dragged.grip)
        m_look = look();
    QPainter painter(this);
    painter.fillRect(rect(), colorOf(this, "zd-color-background-bottom", palette().window().color()));
    if (m_look.pixelsOfTwip <= 0)
        return;
    const auto band = [&](double from, double to, const QColor &color) {
        const QRectF area(from, KQIVStyle::dpiScaled(BandTop), to - from, KQIVStyle::dpiScaled(BandHeight));
        painter.fillRect(m_horizontal ? area : QRectF(area.y(), area.x(), area.height(), area.width()), color);
    };
    const double length = m_horizontal ? width() : height();
    const double from = qMax(0., m_look.pageStart), to = qMin(length, m_look.pageEnd);
    const QColor page = colorOf(this, "zd-color-fill-base", Qt::white);
    if (!m_look.text) {
        band(from, to, page);
        // Without edited text, zero lies in the middle of the page, rounded to a whole pixel.
        return drawScale(&painter, from, to, std::round((m_look.pageStart + m_look.pageEnd) / 2));
    }
    const double textFrom = qMin(m_look.text->start, m_look.text->end), textTo = qMax(m_look.text->start, m_look.text->end);
    band(from, to, colorOf(this, "zd-color-fill-regular", Qt::lightGray));
    band(textFrom, textTo, page);
    drawScale(&painter, qMin(from, textFrom), qMax(to, textTo), m_look.text->start);
    drawMarks(&painter);
}

// ---- Dragging ----

KxVynRuler::Hit KxVynRuler::hit(const QPoint &point) const
{
    if (!m_look.text)
        return {};
    const RulerText &text = *m_look.text;
    const double at = along(point), row = across(point) / KQIVStyle::dpiScaled(1), near = KQIVStyle::dpiScaled(MarkSize / 2 + 1);
    double aside = 0;
    const auto isNear = [&](double twips) {
        aside = at - text.pixels(twips);
        return qAbs(aside) <= near;
    };
    // The order decides where marks overlap: the handle is asked before the hanging mark, whose
    // rows from 13 on include the handle's from 20 on, and indents go before stops. Rows between
    // 11 and 13 reach no indent, so a stop right at one can still be gripped there.
    if (row < BandTop + BandHeight / 2 - 2 && isNear(text.firstLine))
        return { FirstLine, -1, aside };
    if (row >= HandleTop && isNear(text.left))
        return { WholeParagraph, -1, aside };
    if (row >= BandTop + BandHeight / 2 && isNear(text.left))
        return { Hanging, -1, aside };
    for (size_t i = 0; i < text.tabs.size(); ++i) {
        if (isNear(text.tabs[i].position))
            return { Tab, int(i), aside };
    }
    const double twips = text.twips(at);
    if (row >= BandTop + BandHeight) {
        // The nearest multiple is the candidate: 2900 at a distance of 1440 gives 2880. It counts
        // only behind both indents and the last own stop, which is back() because
        // RulerText::edited() sorts them.
        const double mark = std::round(twips / text.defaultTab) * text.defaultTab;
        const double last = text.tabs.empty() ? 0 : text.tabs.back().position;
        return { isNear(mark) && mark > qMax(last, double(qMax(text.left, text.firstLine))) ? DefaultTab : Nothing, -1, aside };
    }
    return { twips >= 0 && twips <= text.length() && row >= BandTop ? Beside : Nothing, -1 };
}

double KxVynRuler::snapped(double twips, bool freely) const
{
    // The grid is a quarter of a unit, widened until it measures at least 3 scaled pixels. With
    // millimetres at 0.05 pixels a twip a quarter is 0.71 pixels, and ceil(3 / 0.71) = 5 makes the
    // grid 1.25 millimetres.
    const double step = twipsOfUnit() / 4, grid = step * qMax(1., std::ceil(KQIVStyle::dpiScaled(3) / (step * m_look.pixelsOfTwip)));
    // Control skips the grid but not the bounds. They come from m_result, which must therefore be
    // filled before this is called.
    return qBound(0., freely ? twips : std::round(twips / grid) * grid, m_result.length());
}

void KxVynRuler::mousePressEvent(QMouseEvent *event)
{
    refresh();
    if (event->button() != Qt::LeftButton || !m_look.text)
        return;
    m_result = *m_look.text;
    m_dragged = hit(event->pos());
    m_pressed = event->pos();
    m_since = event->timestamp();
    m_moved = false;
    if (m_dragged.grip == Beside) {
        if (m_result.tabs.size() >= MostRulerTabs) {
            m_dragged = {};
            return;
        }
        // The new stop goes to the end, unsorted, so that its index stays good for the whole drag.
        // It is in m_result from the press on, so a release without a move adds it too.
        m_dragged.tab = int(m_result.tabs.size());
        m_result.tabs.push_back({ int(snapped(m_result.twips(along(m_pressed)), event->modifiers() & Qt::ControlModifier)), s_newTab });
        showGuide(m_result.tabs.back().position);
    }
    if (m_dragged.grip)
        grabKeyboard(); // Escape takes it back, and the text keeps the focus
    update();
}

void KxVynRuler::drag(const QPoint &point, bool freely)
{
    const RulerText &before = *m_look.text;
    // Each call starts from the text before the drag, so rounding does not add up. Taking off
    // aside keeps the mark as far from the pointer as it was when gripped.
    const double at = before.twips(along(point) - m_dragged.aside);
    // Some room stays for letters.
    const int limit = qMax(0, int(before.length() - KQIVStyle::dpiScaled(Thickness) / 1.5 / m_look.pixelsOfTwip));
    const auto indent = [&](double twips) {
        // The limit lies 26 / 1.5, about 17 unscaled pixels, before the end of the line, or at 0
        // if the line is shorter than that.
        const int value = qMin(int(snapped(twips, freely)), limit);
        return value < Nearly ? 0 : value;
    };
    switch (m_dragged.grip) {
    case FirstLine:
        m_result.firstLine = indent(at);
        return showGuide(m_result.firstLine);
    case Hanging:
        m_result.left = indent(at);
        return showGuide(m_result.left);
    case WholeParagraph: {
        // The first line keeps its distance: from 720 and 360, a left indent of 1440 gives 1080.
        // One of 300 would give -60, so both stay at the last pair that fitted.
        const int left = indent(at), first = left + before.firstLine - before.left;
        if (first >= 0 && first <= limit) {
            m_result.left = left;
            m_result.firstLine = first;
        }
        return showGuide(m_result.left);
    }
    case Tab:
    case Beside: {
        // A stop that is pulled off the ruler is gone.
        const bool off = across(point) < -KQIVStyle::dpiScaled(10) || across(point) > KQIVStyle::dpiScaled(Thickness + 10);
        // -1 marks the stop as removed, but it stays in the list until the release, so pulling it
        // back onto the ruler restores it.
        m_result.tabs[size_t(m_dragged.tab)].position = off ? -1 : int(snapped(at, freely));
        return showGuide(m_result.tabs[size_t(m_dragged.tab)].position);
    }
    case DefaultTab:
        // At least half a unit, because drawMarks() and hit() divide by this distance.
        m_result.defaultTab = qMax(int(twipsOfUnit() / 2), int(before.defaultTab + at - before.twips(along(m_pressed) - m_dragged.aside)));
        return showGuide(at);
    case Nothing:
        return;
    }
}

void KxVynRuler::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_dragged.grip) {
        const Grip under = hit(event->pos()).grip;
        setCursor(under == Nothing || under == Beside ? Qt::ArrowCursor : m_horizontal ? Qt::SizeHorCursor : Qt::SizeVerCursor);
        return;
    }
    // The end of a quick click may go to a menu that was closing. Without it, what people type next would come here.
    if (!(event->buttons() & Qt::LeftButton)) {
        // A move with the button up means that the release was missed. The one made here names the
        // left button, as mouseReleaseEvent() ignores others, and so finishes the drag in the
        // usual way.
        QMouseEvent end(QEvent::MouseButtonRelease, event->localPos(), Qt::LeftButton, {}, event->modifiers());
        return mouseReleaseEvent(&end);
    }
    m_moved = m_moved || isPull(m_pressed, m_since, *event);
    if (!m_moved)
        return;
    drag(event->pos(), event->modifiers() & Qt::ControlModifier);
    update();
}

void KxVynRuler::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || !m_dragged.grip)
        return;
    const Hit dragged = m_dragged;
    // A copy, because endDrag() clears the grip, and from then on a refresh or a paint may renew
    // m_look while the document changes.
    const RulerText before = *m_look.text;
    RulerText after = m_result;
    endDrag();
    if (dragged.tab >= 0) {
        // Dropped on another stop, it takes its place.
        const RulerText::Tab moved = after.tabs[size_t(dragged.tab)];
        // This takes out the moved stop along with whatever stood at its place, and one goes back
        // in: 720 dropped on 1440 leaves a single stop there, of the moved one's kind.
        const auto isGone = [&](const RulerText::Tab &tab) { return tab.position == moved.position; };
        after.tabs.erase(std::remove_if(after.tabs.begin(), after.tabs.end(), isGone), after.tabs.end());
        if (moved.position >= 0)
            after.tabs.push_back(moved);
    }
    // A drag changes either indents or stops, so one call is enough. If nothing differs, as after
    // a press on an indent without a move, the document is not touched.
    if (after.left != before.left || after.firstLine != before.firstLine)
        setRulerIndents(m_pane, before, after);
    else if (!(after.tabs == before.tabs) || after.defaultTab != before.defaultTab)
        setRulerTabs(m_pane, after.tabs, after.defaultTab);
    refresh();
}

void KxVynRuler::endDrag()
{
    // Writes nothing, so whoever wants the result must copy it first. After Escape the later
    // release finds no grip and returns.
    m_dragged = {};
    releaseKeyboard();
    delete std::exchange(m_guide, nullptr);
    update();
}

void KxVynRuler::keyPressEvent(QKeyEvent *event)
{
    // Other keys end here while the keyboard is grabbed and do not type into the text.
    if (event->key() == Qt::Key_Escape && m_dragged.grip)
        endDrag();
}

void KxVynRuler::contextMenuEvent(QContextMenuEvent *event)
{
    const QPoint place = m_view->mapFromGlobal(event->globalPos());
    POINT point { place.x(), place.y() };
    m_pane->GetViewportService()->DPtoLP(&point, 1);
    showPopupMenu(m_pane->GetDocumentControl(), point.x, point.y, u"Ruler Popup Menu");
}

void KxVynRuler::showGuide(double twips)
{
    if (!m_guide) {
        // Made at the first need and deleted by endDrag(). It paints itself by filling with its
        // palette's window colour, and lets the mouse through to what lies below.
        m_guide = new QWidget(m_view);
        m_guide->setAttribute(Qt::WA_TransparentForMouseEvents);
        m_guide->setAutoFillBackground(true);
        QPalette colors = palette();
        colors.setColor(QPalette::Window, colors.highlight().color());
        m_guide->setPalette(colors);
    }
    const int at = int(m_result.pixels(twips)), line = qMax(1, int(KQIVStyle::dpiScaled(1)));
    m_guide->setGeometry(m_horizontal ? QRect(at, 0, line, m_view->height()) : QRect(0, at, m_view->width(), line));
    m_guide->setVisible(twips >= 0);
}

bool KxVynRuler::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QWidget::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    // Indexed by Grip, so the order must be that of the enum. The empty ones at both ends belong
    // to Nothing and Beside.
    static const char *const kTips[] = { "", QT_TR_NOOP("First Line Indent"), QT_TR_NOOP("Hanging Indent"),
        QT_TR_NOOP("Left Indent"), QT_TR_NOOP("Tab Stop"), QT_TR_NOOP("Default Tab Stops"), "" };
    const char *tip = kTips[hit(help->pos()).grip];
    QToolTip::showText(help->globalPos(), *tip ? tr(tip) : QString(), this);
    return true;
}

// ---- The corner ----

KVynRulerHeader::KVynRulerHeader(QWidget *parent)
    : QWidget(parent)
{
    setFixedSize(KxVynRuler::thickness(), KxVynRuler::thickness());
    setToolTip(tr("Kind of New Tab Stops"));
}

void KVynRulerHeader::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), colorOf(this, "zd-color-background-bottom", palette().window().color()));
    const QRectF box(KQIVStyle::dpiScaled(BandTop), KQIVStyle::dpiScaled(BandTop), KQIVStyle::dpiScaled(BandHeight), KQIVStyle::dpiScaled(BandHeight));
    painter.fillRect(box, colorOf(this, "zd-color-fill-base", Qt::white));
    painter.setPen(QPen(colorOf(this, "zd-color-text-primary", Qt::black), KQIVStyle::dpiScaled(1.5)));
    const int kind = KxVynRuler::newTabKind();
    // The single arm reaches to one side, so the upright moves 2 unscaled pixels the other way to
    // keep the sign centred.
    const double aside = kind == TxTabStops::Left ? -KQIVStyle::dpiScaled(2) : kind == TxTabStops::Right ? KQIVStyle::dpiScaled(2) : 0;
    KxVynRuler::drawTab(&painter, box.center() + QPointF(aside, KQIVStyle::dpiScaled(3)), kind, KQIVStyle::dpiScaled(MarkSize - 1));
}

void KVynRulerHeader::mousePressEvent(QMouseEvent *)
{
    auto *menu = new QMenu(this);
    // The position in this list is the kind itself, compared with newTabKind() and stored as data,
    // so the order must follow that of TxTabStops.
    static const char *const kNames[] = { QT_TR_NOOP("Left Tab"), QT_TR_NOOP("Center Tab"), QT_TR_NOOP("Right Tab"),
        QT_TR_NOOP("Decimal Tab") };
    for (int kind = 0; kind < int(std::size(kNames)); ++kind) {
        QAction *action = menu->addAction(tr(kNames[kind]));
        action->setCheckable(true);
        action->setChecked(kind == KxVynRuler::newTabKind());
        action->setData(kind);
    }
    connect(menu, &QMenu::triggered, this, [this](const QAction *chosen) {
        // Touches no stop that exists: the ruler reads the kind at the moment it adds one.
        KxVynRuler::setNewTabKind(chosen->data().toInt());
        update();
    });
    const QRect button = KPopupWidget::getWidgetGlobalRect(this);
    showMenu(menu, button.bottomLeft(), button);
}
