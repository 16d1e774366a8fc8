/*
 * Keeps a QScrollBar and a core scroll bar in step. What the user does is noted as a request,
 * written to the core and then announced by scrolled(); changes in the core come back through
 * coreNotify() and synchronise(), which sets the Qt bar without signals so that nothing goes round
 * in circles.
 */
#include "core/app/view/scroll_bar.h"

#include "core/app/command/command.h"
#include "core/layer/input.h"

#include <QBoxLayout>
#include <QScrollBar>
#include <QSignalBlocker>

KxScrollBar::KxScrollBar(IKScrollBar *bar, QWidget *parent, Qt::Orientation orientation, KCommand *extension)
    : QWidget(parent)
    , KCoreNotifyBase(bar, this)
    , m_bar(bar)
    , m_scroll(new QScrollBar(orientation, this))
    , m_layout(new QBoxLayout(orientation == Qt::Horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this))
{
    m_layout->setContentsMargins(0, 0, 0, 0);
    m_layout->setSpacing(0);
    m_layout->addWidget(m_scroll);
    m_scroll->setContextMenuPolicy(Qt::NoContextMenu);
    if (orientation == Qt::Horizontal)
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    else
        setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    resetExtCommand(extension);

    connect(m_scroll, &QScrollBar::actionTriggered, this, [this](int action) {
        // Indexed by Qt's slider actions, from none (0) to a moved slider (7); qBound keeps other
        // numbers inside the table.
        constexpr int requests[] = { ThumbPosition, LineDown, LineUp, PageDown, PageUp, ThumbPosition, ThumbPosition,
            ThumbTrack };
        // Qt emits actionTriggered before the value changes, so the request is ready when
        // valueChanged announces it.
        m_request = requests[qBound(0, action, 7)];
    });
    // The view looks at the bar when it hears of the scrolling, so the value goes first.
    connect(m_scroll, &QScrollBar::valueChanged, this, [this](int value) {
        if (m_bar)
            m_bar->setValue(value);
        Q_EMIT scrolled(m_request, value);
    });
    // A drag ends with its final position and then ScrollEnd, even if the value hasn't changed
    // since the last move.
    connect(m_scroll, &QScrollBar::sliderReleased, this, [this] {
        Q_EMIT scrolled(ThumbPosition, m_scroll->value());
        Q_EMIT scrolled(ScrollEnd, m_scroll->value());
    });
    synchronise();
}

KxScrollBar::~KxScrollBar() = default;

void KxScrollBar::resetExtCommand(KCommand *extension)
{
    // The old button goes first, so the layout holds one at most; a null command just removes it.
    delete m_extension;
    m_extension = extension ? extension->requestWidget(this, KCommand::PocketWidget) : nullptr;
    if (!m_extension)
        return;
    m_extension->setFocusPolicy(Qt::NoFocus);
    // No thicker than the bar.
    if (m_scroll->orientation() == Qt::Vertical)
        m_extension->setFixedWidth(m_scroll->sizeHint().width());
    else
        m_extension->setFixedHeight(m_scroll->sizeHint().height());
    m_layout->addWidget(m_extension);
}

bool KxScrollBar::coreNotify(zavNotify *)
{
    synchronise();
    return true;
}

// A core bar from 0 to 1000 with a page size of 200 gives a Qt range of 0 to 800. If the page is
// larger than the content, only the minimum is left.
void KxScrollBar::synchronise()
{
    if (!m_bar)
        return;
    // Without it, a new range or value would be written back to the core and announced as
    // scrolling by the user.
    const QSignalBlocker blocker(m_scroll);
    // The core counts to the end of the content, Qt to the last position of its visible part.
    m_scroll->setRange(m_bar->minimum(), qMax(m_bar->minimum(), m_bar->maximum() - m_bar->pageSize()));
    // Without a page size the core's page step serves, and neither step falls below 1.
    m_scroll->setPageStep(qMax(1, m_bar->pageSize() ? m_bar->pageSize() : m_bar->pageStep()));
    m_scroll->setSingleStep(qMax(1, m_bar->lineStep()));
    m_scroll->setValue(m_bar->value());
    m_scroll->setEnabled(m_bar->isEnabled());
}
