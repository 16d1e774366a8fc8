/*
 * Takes the X connection from Qt once, when made, so that giveBack() can end the grabs without
 * asking Qt.
 */
#include "core/app/application/held_input.h"

#include <QGuiApplication>

#include <qpa/qplatformnativeinterface.h>

#include <xcb/xcb.h>

HeldInput::HeldInput()
{
    if (QPlatformNativeInterface *native = QGuiApplication::platformNativeInterface())
        m_display = static_cast<xcb_connection_t *>(native->nativeResourceForIntegration("connection"));
}

void HeldInput::giveBack() const
{
    if (!m_display)
        return;
    xcb_ungrab_pointer(m_display, XCB_CURRENT_TIME);
    xcb_ungrab_keyboard(m_display, XCB_CURRENT_TIME);
    // Requests only wait in a buffer until they are flushed.
    xcb_flush(m_display);
}
