#include "vyn/ui/dialogs/modeless_dialog.h"

#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/commands/edit/find.h"

#include <QCloseEvent>
#include <QHash>

static QHash<int, QPoint> &places()
{
    static QHash<int, QPoint> byDialog;
    return byDialog;
}

KxModelessDialog::~KxModelessDialog()
{
    tell(KModelessDialogs::DialogClosed); // its window may go while it is open, and some are never shown
}

void KxModelessDialog::tell(ULONG event)
{
    zbase::tv_stdptr<IGeneralEvent> listener;
    if (SUCCEEDED(Get_DialogEvent(listener.put())) && listener)
        listener->OnEvent(event, 0, 0);
}

bool KxModelessDialog::event(QEvent *event)
{
    if (event->type() == QEvent::WindowActivate)
        tell(KModelessDialogs::DialogActivated);
    return KxShellDialog::event(event);
}

/// Before it shows: a window that moves meanwhile is placed without its frame, and climbs by it each time.
void KxModelessDialog::setVisible(bool visible)
{
    if (visible && !isVisible() && places().contains(dialogType()))
        move(places().value(dialogType()));
    KxShellDialog::setVisible(visible);
}

void KxModelessDialog::showEvent(QShowEvent *event)
{
    KxShellDialog::showEvent(event);
    if (event->spontaneous() || m_isOpen)
        return;
    m_isOpen = true;
    AddRef();
    stayAside();
}

void KxModelessDialog::stayAside()
{
    if (!isVisible() || KVFindReplaceIterator::selectedText().isEmpty())
        return;
    constexpr int Around = 12;
    const QRect text = KVFindReplaceIterator::placeOnScreen().adjusted(-Around, -Around, Around, Around);
    const RECT rect { text.left(), text.top(), text.right() + 1, text.bottom() + 1 };
    AvoidRect(&rect);
}

void KxModelessDialog::closeEvent(QCloseEvent *event)
{
    event->accept();
    if (!std::exchange(m_isOpen, false))
        return;
    places().insert(dialogType(), pos());
    tell(KModelessDialogs::DialogClosed);
    Release();
}
