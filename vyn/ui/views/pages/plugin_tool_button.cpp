/*
 * Passes what happens to a button and its view on to an add-on's callback, along with the context
 * it gave. Clicks come by signal, activation and pointer entry through the event filter, and
 * removal from the destructor. Until setButtonValues() is called, nothing is passed on.
 */
#include "vyn/ui/views/pages/plugin_tool_button.h"

#include "core/app/style/style.h"

#include <QAbstractButton>
#include <QEvent>

PluginToolButton::PluginToolButton(QAbstractButton *anchor, QWidget *view)
    : m_anchor(anchor)
    , m_view(view)
{
    connect(anchor, &QAbstractButton::clicked, this, [this] { tell(Clicked); });
    anchor->installEventFilter(this);
    view->installEventFilter(this);
}

PluginToolButton::~PluginToolButton()
{
    // Told while the button still exists, so the add-on can still ask for its position.
    tell(Removed);
    delete m_anchor;
}

QPoint PluginToolButton::buttonPosition() const
{
    return m_view->mapFromGlobal(m_anchor->mapToGlobal(QPoint(px(10), 0)));
}

void PluginToolButton::setButtonValues(Callback callback, void *context)
{
    m_callback = callback;
    m_context = context;
}

bool PluginToolButton::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::WindowActivate && watched == m_view)
        tell(DeskActivated);
    if (event->type() == QEvent::Enter && watched == m_anchor)
        tell(Entered);
    // The events are only overheard; button and view still get them.
    return false;
}

void PluginToolButton::tell(Event event)
{
    if (m_callback)
        m_callback(0, event, m_context);
}
