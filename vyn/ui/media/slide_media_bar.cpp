/*
 * Keeps a media bar beside the medium that is selected or under the pointer in a document view.
 * Pointer moves, by way of a short timer, and idle events lead to follow(), which picks the shape,
 * releases the graph of the former one, takes over the current graph and the stored volume, and
 * places the bar. The other way, buttons and sliders call media commands that are given no shape,
 * so eventFilter() selects the bar's medium before a control gets the press. m_shape and m_graphs
 * hold what the bar currently stands for and change together.
 */
#include "vyn/ui/media/slide_media_bar.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/base/units.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/web_page_medium.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/application.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/media/playback.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

#include <QFileInfo>
#include <QStyle>
#include <QToolButton>

#include <functional>

using drawing::AbstractShape;

// The base constructor has filled its row by now, so these three buttons come after the mute
// button.
KxVynMediaBarWidget::KxVynMediaBarWidget(KxVynView *view)
    : MediaControls(view)
    , m_view(view)
    , m_about(addButton(style()->standardIcon(QStyle::SP_MessageBoxInformation), {}))
    , m_cover(addButton(KApplication::loadIcon(QStringLiteral("InsertPictureFromFile")), tr("Use this picture as the cover")))
    , m_trim(addButton(KApplication::loadIcon(QStringLiteral("MovieFile")), tr("Trim")))
{
    hide();
    // Sets the graph within the signal, because hasGraph() looks for it right afterwards. If the
    // medium may not play, there is still none and the seek stays pending.
    connect(this, &MediaControls::graphNeeded, this, [this] {
        if (m_graphs && m_shape.get() && links::mayPlay(m_shape.get())) // else Play asks first
            setGraph(m_graphs->getShapeMediaGraph(m_shape.get()));
    });
    // Relies on tellAbout(), which enables the button only while there is a graph with a picture.
    connect(m_cover, &QToolButton::clicked, this, [this] { media::setPoster(graph()->GetPicture()); });
    connect(m_trim, &QToolButton::clicked, this, [] { runDialog(media::TrimDialog, nullptr); });
    connect(this, &MediaControls::wanted, this, &media::togglePlay);
    connect(this, &MediaControls::volumeChosen, this, [](int percent, bool isMuted) {
        constexpr double Whole = 100;
        media::change(media::VolumeStep, [=](KMovieInformation &playback) {
            // 30 percent is stored as 0.3; follow() makes the way back.
            playback.volume = percent / Whole;
            playback.isMuted = isMuted;
        });
    });
    constexpr int Settled = 100;
    m_pointer.setSingleShot(true);
    m_pointer.setInterval(Settled);
    connect(&m_pointer, &QTimer::timeout, this, &KxVynMediaBarWidget::follow);
    view->installEventFilter(this);
    // Has to come after all controls are made, the volume popup's included, since a control added
    // later would not select the medium. Qt keeps a filter only once per object, so the mute
    // button, which has it already, doesn't report twice.
    for (QWidget *control : findChildren<QWidget *>())
        control->installEventFilter(this);
    KApplication::idleService()->add(this, false);
}

KxVynMediaBarWidget::~KxVynMediaBarWidget() = default;

// Idle time catches what no pointer event tells, such as a changed selection.
bool KxVynMediaBarWidget::event(QEvent *event)
{
    if (int(event->type()) == IdleRefreshEvent) {
        follow();
        return true;
    }
    return MediaControls::event(event);
}

bool KxVynMediaBarWidget::eventFilter(QObject *watched, QEvent *event)
{
    const bool isView = watched == m_view;
    // A running timer isn't started anew, so follow() comes 100 ms after the first move even if
    // the pointer never rests.
    if (isView && (event->type() == QEvent::MouseMove || event->type() == QEvent::Leave) && !m_pointer.isActive())
        m_pointer.start();
    // What people do here is for the medium that they see it at.
    AbstractShape *shape = m_shape.get();
    if (!isView && event->type() == QEvent::MouseButtonPress && shape && selection::singleShape() != shape)
        selectShapes({ shape }, true);
    return MediaControls::eventFilter(watched, event);
}

/// The topmost one, also inside groups.
static AbstractShape *findShape(const drawing::GroupShape *group, const std::function<bool(const AbstractShape *)> &isWanted)
{
    // Goes from the last child to the first. A group is only searched, not offered to isWanted; if
    // it holds nothing suitable, shape becomes null and the next lower sibling has its turn.
    for (int i = group->childCount() - 1; i >= 0; --i) {
        AbstractShape *shape = group->childAt(i);
        if (shape->isGroupShape())
            shape = findShape(static_cast<drawing::GroupShape *>(shape), isWanted);
        else if (!isWanted(shape))
            shape = nullptr;
        if (shape)
            return shape;
    }
    return nullptr;
}

// A selection decides alone: one selected medium is taken, and anything else gives null, even with
// the pointer over a medium. The pointer counts only when nothing is selected.
AbstractShape *KxVynMediaBarWidget::wantedShape() const
{
    if (!selection::shapes().isEmpty()) {
        const auto selected = media::selected();
        return selected.size() == 1 ? selected.first() : nullptr;
    }
    const QPoint pointer = m_view->mapFromGlobal(QCursor::pos());
    const auto page = selection::page();
    // On the way from the medium to its bar nothing changes.
    if (isVisible() && m_shape.get() && getSlideBase(m_shape.get()) == page.get() && (isVolumePopupVisible() || (geometry() | placeOf(m_shape.get())).contains(pointer)))
        return m_shape.get();
    const VynShapeTree *tree = page && m_view->rect().contains(pointer) ? page->getShapeTree() : nullptr;
    const auto isUnderPointer = [&](const AbstractShape *shape) {
        return shape->hasMedia() && webPageOf(shape->media()).isEmpty() && placeOf(shape).contains(pointer);
    };
    return tree ? findShape(tree, isUnderPointer) : nullptr;
}

/// Below it, or above where the pane ends.
QRect KxVynMediaBarWidget::placeBeside(const QRect &medium) const
{
    // All in pixels of the pane, and measured by the visible part of the medium: if that ends at
    // row 499, the bar starts at 504 and is at least as wide as that part.
    constexpr int Gap = 5;
    const QRect pane = m_view->rect(), seen = medium & pane;
    QRect place(QPoint(), sizeHint().expandedTo(QSize(seen.width(), 0)));
    place.moveCenter(QPoint(seen.center().x(), 0));
    place.moveTop(seen.bottom() + Gap);
    if (place.right() >= pane.right())
        place.moveRight(pane.right() - 1);
    // Comes after the right edge, so a bar wider than the pane keeps its left end in view.
    if (place.left() < pane.left())
        place.moveLeft(pane.left());
    if (place.bottom() >= pane.bottom())
        place.moveBottom(seen.top() - 1);
    // There is no room above either, so the bar lies over the medium itself, at its lower edge.
    if (place.top() < pane.top())
        place.moveBottom(qMin(seen.bottom(), pane.bottom() - 1));
    return place;
}

// Safe to call at any time is not the aim here; it runs on every idle event, so each step first
// checks whether something has changed.
void KxVynMediaBarWidget::follow()
{
    const bool isSeen = m_view->isVisible() && (m_view->paneKind() == SlideView || m_view->paneKind() == MasterView);
    const bool isInFront = isSeen && m_view->window()->isActiveWindow();
    AbstractShape *shape = isInFront ? wantedShape() : nullptr;
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    KMediaGraphs *graphs = presentation && isSeen ? &presentation->media() : nullptr;
    const bool isOther = shape != m_shape.get() || graphs != m_graphs;
    // When the view is seen but its window isn't in front, m_shape and m_graphs stay as they are
    // and the bar is merely hidden below. When the view isn't seen at all, both become null and
    // the graph is released.
    if (isOther && (isInFront || !isSeen)) {
        // Cut before m_graphs changes, or each new shape would add one more connection to the same
        // graphs.
        if (m_graphs)
            disconnect(m_graphs, nullptr, this, nullptr);
        // What nobody works on any more falls silent, and shows its poster again. Behind another window it plays on.
        if (m_graphs && m_shape.get())
            m_graphs->release(m_shape.get());
        m_shape = shape;
        m_graphs = graphs;
        if (graphs)
            connect(graphs, &KMediaGraphs::changed, this, [this] {
                refresh();
                if (m_shape.get() && m_shape->media()) // it may be undone
                    tellAbout(m_shape.get());
            });
    }
    const QRect place = shape ? placeOf(shape) : QRect();
    // A null shape has an empty place and ends here, so the code below can use shape.
    if (place.isEmpty() || !place.intersects(m_view->rect())) {
        setGraph(nullptr);
        hide();
        return;
    }
    IKMediaGraph *now = graphs->find(shape);
    // Only on a change, because setting a graph over an existing one drops a place that still
    // waits for the length.
    if (now != graph())
        setGraph(now);
    tellAbout(shape);
    // Where nothing can be changed, people choose a volume for themselves.
    if (isOther || selection::mayChange()) {
        constexpr double Percent = 100;
        KEzuOperation timing(getSlideBase(shape));
        const KMovieInformation playback = mediaPlayback(timing, shape->id());
        graphs->updateSettings(shape);
        // Rounded, because 0.29 * 100 lies slightly below 29 as a double and a plain cast would
        // give 28.
        setVolume(qRound(playback.volume * Percent), playback.isMuted);
    }
    // Comes after tellAbout(), which shows or hides the cover button and so changes the sizeHint()
    // used for placing.
    setGeometry(placeBeside(place));
    show();
}

// The shape must have a medium, as it is used unchecked; the connection in follow() tests for that
// first.
void KxVynMediaBarWidget::tellAbout(const AbstractShape *shape)
{
    const bool isVideo = media::isVideo(shape), canChange = selection::mayChange();
    m_cover->setVisible(isVideo);
    m_cover->setEnabled(canChange && graph() && !graph()->GetPicture().isNull());
    m_trim->setEnabled(canChange);
    ZVALUE known = 0;
    shape->media()->GetProperty(MediaLength, &known);
    // The graph's own length comes first, then the one stored with the medium. If both are 0, the
    // tip names only the file.
    const qint64 length = graph() && graph()->GetDuration() > 0 ? graph()->GetDuration() : qint64(known);
    const QString name = shape->media()->text(MediaName), link = drawing::linkOfMedium(shape->media());
    const QString file = tr("File: %1").arg(QFileInfo(link.isEmpty() ? name : link).fileName());
    m_about->setToolTip(length > 0 ? tr("Total Playing Time: %1").arg(formatMediaTime(length)) + QLatin1Char('\n') + file : file);
}

// Gives the shape's rectangle in pixels of the view, or an empty one if the pane, a service or the
// page's rectangle can't be had.
QRect placeInView(const KxVynView *view, const AbstractShape *shape)
{
    const auto pane = zbase::queryInterface<IKPaneInfo>(view->coreView());
    IPaneService *agent = pane ? pane->GetPaneAgent() : nullptr;
    zbase::tv_stdptr<ICoordService> coord;
    zbase::tv_stdptr<ICoordCore> places;
    QRectF page;
    if (!agent || FAILED(agent->QueryService(iidOf<ICoordService>(), coord.putVoid()))
        || FAILED(agent->QueryService(iidOf<ICoordCore>(), places.putVoid())) || FAILED(places->GetItemRect(0, &page)))
        return {};
    const QRectF points = pageRectOf(shape);
    // The page's corner is in twips and the shape in points, so the shape is scaled before adding:
    // 72 points are 1440 twips. TwipsToDeviceF() then converts both corners in place.
    QPointF corners[] = { page.topLeft() + points.topLeft() * TwipsPerPoint, page.topLeft() + points.bottomRight() * TwipsPerPoint };
    coord->TwipsToDeviceF(corners, 2);
    return QRectF(corners[0], corners[1]).toRect();
}
