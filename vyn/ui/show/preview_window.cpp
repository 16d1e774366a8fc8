/*
 * Lays the view of a slide show over the pane of a page and takes it away once the user does
 * something. A filter on the whole application sees presses, keys, the wheel and a new size of the
 * pane; it hides the widget and tells the presentation to end the preview. The end of the core
 * window comes back through destroyNotify(), which clears the pointer and has the widget deleted,
 * unless a swallowed click still waits for its release.
 */
#include "vyn/ui/show/preview_window.h"

#include "core/base/notify_records.h"
#include "core/paint/painter_ext.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/ui/views/document_view.h"

#include <QApplication>
#include <QVBoxLayout>

namespace {

/// Its pictures. Mouse and keys go to the pane below.
class PreviewView : public KxView {
public:
    PreviewView(QWidget *parent, IKView *view)
        : KxView(parent, view, nullptr, nullptr, QStringLiteral("Preview"))
    {
        setAttribute(Qt::WA_OpaquePaintEvent);
        setFocusPolicy(Qt::NoFocus);
        Set_ViewEvent(view->GetViewEvent());
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        zpt::PainterExt painter(this);
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        if (viewEvent())
            viewEvent()->OnPaint(&painter);
    }
};

}

KxVynShowWindowPreview::KxVynShowWindowPreview(KVSlideShowWindow *core, KxVynView *pane)
    : QWidget(pane)
    , KxWindowCoreNotify(core, this)
    , m_core(core)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    int x = 0, y = 0, width = 0, height = 0;
    core->GetPosition(&x, &y);
    core->GetSize(&width, &height);
    setGeometry(x, y, width, height);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(new PreviewView(this, core->GetActiveView()));
    // The widget lets the mouse through and gets no clicks itself, so it has to watch those of all
    // others.
    qApp->installEventFilter(this);
    show();
}

KxVynShowWindowPreview::~KxVynShowWindowPreview() = default;

void KxVynShowWindowPreview::leavePreview()
{
    hide();
    if (auto *presentation = dynamic_cast<KVPresentation *>(m_core ? m_core->GetPresentation() : nullptr))
        presentation->endPreview();
}

bool KxVynShowWindowPreview::eventFilter(QObject *watched, QEvent *event)
{
    const auto *widget = qobject_cast<QWidget *>(watched);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        // Qt shows a press to the filter for the native window first, then for the widget. Only
        // the latter may count, or the flag would be used up too early.
        if (!m_core || !widget)
            return false;
        // Elsewhere a click means what it hits.
        m_takesRelease = std::exchange(s_consumesInput, false) && widget == parentWidget();
        // m_takesRelease has to be set before this: if the core window goes during the call,
        // destroyNotify() reads it.
        leavePreview();
        return m_takesRelease;
    case QEvent::MouseButtonRelease:
        if (!m_takesRelease || !widget)
            return false;
        m_takesRelease = false;
        deleteLater();
        return true;
    case QEvent::KeyPress:
    case QEvent::Shortcut: {
        // Whoever presses a key to end it doesn't mean to delete what is selected, too.
        const bool isTaken = std::exchange(s_consumesInput, false);
        leavePreview();
        return isTaken;
    }
    case QEvent::Wheel:
        leavePreview();
        return false;
    case QEvent::Resize:
        if (watched == parentWidget())
            leavePreview();
        return false;
    default: return false;
    }
}

bool KxVynShowWindowPreview::destroyNotify(zavNotify *notify)
{
    if (notify->sender != m_core)
        return true;
    m_core = nullptr;
    s_consumesInput = false;
    hide();
    // With a swallowed press pending, the release handler deletes the widget. Gone any earlier, it
    // would let the release through to the pane.
    if (!m_takesRelease)
        deleteLater();
    return true;
}
