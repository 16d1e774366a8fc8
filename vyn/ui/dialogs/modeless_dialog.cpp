/*
 * Keeps a dialog alive with a reference taken when it is first shown and dropped when it closes,
 * and tells the listener from Get_DialogEvent() about activation and closing. m_isOpen pairs the
 * two, so showing it again while open or closing it twice leaves the count right. Closing stores
 * the top left corner that setVisible() reads at the next opening.
 */
#include "vyn/ui/dialogs/modeless_dialog.h"

#include "core/app/dialog/dialog_values.h"
#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/commands/edit/find.h"

#include <QCloseEvent>

KxModelessDialog::KxModelessDialog(const QString &placeKey, QWidget *parent)
    : KxShellDialog(parent)
    , m_placeKey(placeKey)
{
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

/// Where its inside was, before it shows: the frame isn't known yet, and boxes placed by it climb each time.
void KxModelessDialog::setVisible(bool visible)
{
    QVariant place;
    if (visible && !isVisible() && SUCCEEDED(dialogGetValue(m_placeKey, &place))) {
        // Has to come before setGeometry(), which marks the widget as resized and so stops Qt from
        // finding its first size.
        if (!testAttribute(Qt::WA_Resized))
            adjustSize();
        setGeometry(QRect(place.toPoint(), size()));
    }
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
    // QRect::right() is the last pixel inside, while a RECT ends one past it.
    const RECT rect { text.left(), text.top(), text.right() + 1, text.bottom() + 1 };
    AvoidRect(&rect);
}

void KxModelessDialog::closeEvent(QCloseEvent *event)
{
    event->accept();
    if (!std::exchange(m_isOpen, false))
        return;
    dialogSetValue(m_placeKey, geometry().topLeft());
    tell(KModelessDialogs::DialogClosed);
    // Comes last, since it may delete the dialog; no member may be used after it.
    Release();
}
