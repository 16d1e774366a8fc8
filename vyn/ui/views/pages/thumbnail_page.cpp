/*
 * Keeps the column beside the slide at a share of the width. For each kind of content there is a
 * share and a pin: fitColumn() turns them into pixels within columnLimits(), and columnDragged()
 * turns the pixels of the splitter back into them. The share of the thumbnails is also stored with
 * the main window and read again when the splitter is shown. initColumn() has to come first, as
 * the rest uses its pointers and limits.
 */
#include "vyn/ui/views/pages/thumbnail_page.h"

#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/layer/input.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/panes.h"

#include <QEvent>
#include <QSplitter>

namespace {

constexpr double UsualShare = 0.164, WidestOther = 0.71;
// The share is stored as a whole number of millionths: 0.164 is kept as 164000 and divided again
// on reading.
constexpr double ShareUnits = 1e6;
const QString ShareState = QStringLiteral("ThumbnailShare");

}

void KxVynThumbnailViewPage::initColumn(QSplitter *splitter, QWidget *column, KxVynPane *thumbnails)
{
    m_splitter = splitter;
    m_column = column;
    m_thumbnails = thumbnails;
    m_lowest = px(68);
    m_highest = px(280);
    splitter->installEventFilter(this);
    connect(splitter, &QSplitter::splitterMoved, this, &KxVynThumbnailViewPage::columnDragged);
    connect(thumbnails->verticalScrollBar(), &KxVynScrollBar::resized, this, [this] {
        if (isThumbnailVisible() && content() == Thumbnails)
            fitColumn();
    });
}

int KxVynThumbnailViewPage::chrome() const
{
    return m_thumbnails->chromeWidth();
}

int KxVynThumbnailViewPage::columnSize() const
{
    return m_splitter->sizes().value(m_splitter->indexOf(m_column));
}

void KxVynThumbnailViewPage::setColumnSize(int size)
{
    const int rest = m_splitter->width() - size - m_splitter->handleWidth();
    m_splitter->setSizes(m_splitter->indexOf(m_column) == 0 ? QList<int> { size, rest } : QList<int> { rest, size });
}

QPair<int, int> KxVynThumbnailViewPage::columnLimits() const
{
    const int lowest = qMax(m_lowest + chrome(), narrowestColumn());
    const int highest = content() == Thumbnails ? m_highest + chrome() : int(width() * WidestOther);
    // On a very narrow page the limit for other content can fall below the lowest width; it is
    // raised then, as qBound() needs an ordered range.
    return { lowest, qMax(highest, lowest) };
}

/// Task panes come and go, and take their room from the slide: the column hears nothing of them.
int KxVynThumbnailViewPage::shareBase() const
{
    const QWidget *frame = subWindow()->parentWidget();
    const bool fillsWindow = frame && frame->parentWidget() && frame->width() >= frame->parentWidget()->width();
    // With a window of 1600 and a page cut to 1300 by a task pane, a share of 0.164 still gives
    // 262 pixels before chrome, not 213.
    return fillsWindow ? window()->width() : width();
}

void KxVynThumbnailViewPage::fitColumn()
{
    const auto [lowest, highest] = columnLimits();
    m_column->setMaximumWidth(highest);
    m_column->setMinimumWidth(lowest);
    // A pin beats the share, so a column at its limit stays there when the window grows. Otherwise
    // chrome is added after the share: 0.164 of 1000 with 20 of chrome gives 184, and
    // columnDragged() takes the 20 off again.
    const int wanted = m_pinned[content()] == Narrowest ? lowest
        : m_pinned[content()] == Widest                 ? highest
                                             : qRound(shareBase() * m_ratios[content()]) + chrome();
    setColumnSize(qBound(lowest, wanted, highest));
}

void KxVynThumbnailViewPage::columnDragged()
{
    const int size = columnSize();
    // Share and pin stay as they were, so that showThumbnail() can open the column at its former
    // width.
    if (size < 1) {
        Q_EMIT thumbnailSizeChanged(0, isMasterPage());
        return;
    }
    const auto [lowest, highest] = columnLimits();
    m_pinned[content()] = size <= lowest ? Narrowest : size >= highest ? Widest : Free;
    m_ratios[content()] = double(size - chrome()) / shareBase();
    keepShare();
    if (content() == Thumbnails)
        Q_EMIT thumbnailSizeChanged(m_ratios[Thumbnails], isMasterPage());
}

/// All presentations have the column as wide as the user wants it: it would jump from tab to tab.
void KxVynThumbnailViewPage::keepShare() const
{
    if (KxMainWindow *main = subWindow()->mainWindow())
        main->setLastState(ShareState, qRound(m_ratios[Thumbnails] * ShareUnits));
}

/// The page itself is too early: its splitter would share out the old width, and stretch the column afterwards.
bool KxVynThumbnailViewPage::eventFilter(QObject *watched, QEvent *event)
{
    const KxMainWindow *main = subWindow()->mainWindow();
    // Has to come before the fit below, so that a page shown again takes the share last set on
    // another page; without a stored one it keeps its own.
    if (watched == m_splitter && event->type() == QEvent::Show && main)
        m_ratios[Thumbnails] = main->lastState(ShareState, qRound(m_ratios[Thumbnails] * ShareUnits)) / ShareUnits;
    if (watched == m_splitter && (event->type() == QEvent::Resize || event->type() == QEvent::Show) && isThumbnailVisible())
        fitColumn();
    return KxVynViewPage::eventFilter(watched, event);
}

// ---- As the core asks ----

void KxVynThumbnailViewPage::setThumbnailWidth(int width)
{
    if (content() != Thumbnails || width == m_thumbnails->view()->width() || width >= this->width()
        || !isThumbnailVisible())
        return;
    m_ratios[Thumbnails] = double(width) / shareBase();
    // The width asked for is that of the view without chrome, so it is compared with the bare
    // limits and not with columnLimits().
    m_pinned[Thumbnails] = width <= m_lowest ? Narrowest : width >= m_highest ? Widest : Free;
    fitColumn();
    keepShare();
    Q_EMIT thumbnailSizeChanged(m_ratios[Thumbnails], isMasterPage());
}

bool KxVynThumbnailViewPage::isThumbnailVisible() const
{
    // isVisibleTo() can hold while the page itself is hidden behind another; a column shut by the
    // splitter has size 0.
    return m_column->isVisibleTo(this) && columnSize() > 0;
}

void KxVynThumbnailViewPage::showThumbnail(bool show)
{
    // What people shut leaves a strip.
    if (show && columnSize() > 0 && isCollapsed())
        return unfoldColumn();
    if ((columnSize() > 0) == show)
        return;
    if (show)
        fitColumn();
    else
        setColumnSize(0);
    if (content() == Thumbnails)
        Q_EMIT thumbnailSizeChanged(show ? m_ratios[Thumbnails] : 0, isMasterPage());
}

void KxVynThumbnailViewPage::setThumbnailWidthRange(int lowest, int highest)
{
    m_lowest = lowest;
    m_highest = highest;
    const auto [narrow, wide] = columnLimits();
    m_column->setMaximumWidth(wide);
    m_column->setMinimumWidth(narrow);
}

void KxVynThumbnailViewPage::setThumbnailSide(int side)
{
    m_side = side;
    const int place = side == IKThumbnailWindow::BeforeSlide ? 0 : 1;
    if (m_splitter->indexOf(m_column) != place)
        m_splitter->insertWidget(place, m_column);
    if (isThumbnailVisible())
        Q_EMIT thumbnailSizeChanged(m_ratios[Thumbnails], isMasterPage());
}

void KxVynThumbnailViewPage::setThumbnailRatio(double ratio)
{
    if (ratio <= 0) {
        setColumnSize(0);
        return;
    }
    m_ratios[Thumbnails] = ratio;
    if (content() == Thumbnails)
        fitColumn();
}

// ---- As the user asks ----

void KxVynThumbnailViewPage::collapseThumbnailRegion()
{
    setColumnSize(columnLimits().first);
    // setSizes() does not emit splitterMoved, so the new width has to be recorded and reported
    // from here.
    columnDragged();
}

void KxVynThumbnailViewPage::unfoldColumn()
{
    m_pinned[content()] = Free;
    m_ratios[content()] = content() == Thumbnails ? UsualShare : 0.345;
    fitColumn();
    if (columnSize() < labelledColumn())
        setColumnSize(labelledColumn());
    columnDragged();
}

bool KxVynThumbnailViewPage::isCollapsed() const
{
    // A closed column counts as collapsed too, which is why showThumbnail() tests for a size above
    // 0 first.
    return columnSize() <= columnLimits().first || columnSize() < labelledColumn();
}

/// The thumbnails know which slide comes next.
void KxVynThumbnailViewPage::sendKey(unsigned key)
{
    if (IViewEvent *event = m_thumbnails->view()->viewEvent())
        event->OnKeyboard(KeyDown, key, 0);
}

void KxVynThumbnailViewPage::goNextSlide()
{
    sendKey(KeyDownArrow);
}

void KxVynThumbnailViewPage::goPreviousSlide()
{
    sendKey(KeyUpArrow);
}
