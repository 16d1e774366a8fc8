/*
 * Makes the signs in empty placeholders work like buttons. A press on a sign selects its
 * placeholder and remembers the command; a release over a sign with the same command runs it. The
 * one piece of state is the remembered command, where 0 means that no sign is held down.
 */
#include "core/base/com_object.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/input.h"
#include "core/layer/msg_handler.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/insert/insert.h"

#include <QCoreApplication>
#include <QTimer>

#include <algorithm>
#include <utility>

namespace {

/// The signs in empty placeholders, by what a hit tells of them, and what fills the placeholder.
constexpr struct {
    uint32_t hit;
    ULONG command;
} kSigns[] = { { 13, 41098 }, { 14, 7047 }, { 15, 41100 }, { 16, 7007 } };

/// A click on a sign chooses what to put into the placeholder.
class PlaceholderSigns : public KFilterUil {
public:
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override
    {
        if (event != MousePress && event != MouseRelease)
            return NotHandled;
        // Every press and release takes the remembered command away, so a press whose release
        // never arrived can't affect a later click.
        const ULONG pressed = std::exchange(m_pressed, 0);
        ZavHitTest hit;
        m_layerControl->hitTest(x, y, 0, &hit);
        const auto sign = std::find_if(std::begin(kSigns), std::end(kSigns),
            [&](const auto &one) { return hit.kind == HitText && hit.code == one.hit; });
        // With Shift or Ctrl held the click counts as one beside the signs, which leaves it to
        // other handlers.
        const ULONG command = sign != std::end(kSigns) && !(shift & (ShiftKey | CtrlKey)) ? sign->command : 0;
        if (event == MousePress)
            return command ? press(command, drawing::shapeOf(static_cast<IKShape *>(hit.object))) : HRESULT(NotHandled);
        // The pane is done with its event before a dialog covers it.
        if (pressed && pressed == command) {
            QTimer::singleShot(0, qApp, [command] {
                if (KVDocumentWindow *window = activeDocumentWindow())
                    window->runCommand(command);
            });
        }
        // A release after a handled press is handled too, even when the pointer has moved off the
        // sign and nothing runs.
        return pressed ? S_OK : HRESULT(NotHandled);
    }

private:
    HRESULT press(ULONG command, drawing::AbstractShape *placeholder)
    {
        KVDocumentWindow *window = activeDocumentWindow();
        // Nothing is remembered here, so the release passes through as well.
        if (!window || !window->canRunCommand(command))
            return NotHandled;
        // The cast is unchecked: this filter may only be attached to a shape tree control.
        static_cast<drawing::ShapeTreeControl *>(m_layerControl)
            ->shapeSelection()
            ->selectModel(placeholder, ReplaceSelection);
        m_pressed = command;
        return S_OK;
    }

    ULONG m_pressed = 0;
};

}

IKMsgHandler *createPlaceholderSigns(AbstractLayerControl *shapes)
{
    auto *signs = zbase::KComObject<PlaceholderSigns>::create();
    signs->setLayerControl(shapes);
    return signs;
}
