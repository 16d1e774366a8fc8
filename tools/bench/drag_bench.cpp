// What a user feels: how long the window is busy for one step of a drag, one click, one scroll.
#include "core/app/view/view.h"
#include "core/app/view/view_for_tests.h"
#include "core/drawing/effect.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"

#include <QApplication>
#include <QMouseEvent>

#include <benchmark/benchmark.h>

using namespace drawing;

namespace {

/// A full-HD view of a page with 50 shapes, all with text and shadow.
struct Window {
    Window()
    {
        core->document.pane->tools = nullptr;
        EffectList effects;
        OuterShadowEffect shadow;
        shadow.color = Color::fromRgb(0x404040);
        shadow.blurRadius = 50800;
        shadow.distance = 38100;
        effects.setOuterShadow(shadow);
        for (int i = 0; i < 50; ++i) {
            // Ten columns and five rows. The row comes from an integer division: shape 23 is in
            // column 3 of row 2, at 4400, 4400.
            AbstractShape *shape =
                core->document.add(ShapeRoundRect, { 200 + i % 10 * 1400.0, 200 + i / 10 * 2100.0, 1200, 1700 });
            shape->setEffects(effects);
            const QString text = QStringLiteral("Shape number %1 with a few words").arg(i);
            shape->makeTextFrame()->ensureTextStream()->InsertText(
                0, 0, reinterpret_cast<const WCHAR *>(text.utf16()), text.size(), nullptr, 0);
        }
        view.Set_ViewEvent(core->GetViewEvent());
        view.resize(1920, 1080);
        core->viewport.dpi = view.logicalDpiX();
        core->viewport.zoom = 1.5;
        view.show();
        // The first painting is done here, so that it does not count in any benchmark.
        settle();
    }
    void settle()
    {
        // The second pass handles what the first may have left in the queue, so that a step's
        // repaint falls into its own time.
        QApplication::processEvents();
        QApplication::processEvents();
    }
    void mouse(QEvent::Type type, const QPoint &point, bool down = true)
    {
        // Qt wants no changed button for a move, only the held ones. A release passes down as
        // false, since the button is no longer held by then.
        QMouseEvent event(type, point, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
            down ? Qt::LeftButton : Qt::NoButton, {});
        QApplication::sendEvent(&view, &event);
    }

    // Must stay above view, which is constructed from it and has to be destroyed first.
    zbase::tv_stdptr<ShownDrawing> core = showDrawing();
    KxView view { nullptr, core.get(), nullptr, nullptr };
};

void dragStep(benchmark::State &state)
{
    Window window;
    window.mouse(QEvent::MouseButtonPress, { 100, 100 });
    int x = 120;
    for (auto _ : state) {
        // Ten further right each time: 120 gives 130 and 700 gives 710, but 710 goes back to 120,
        // so a run of any length stays inside the window.
        window.mouse(QEvent::MouseMove, { x = 120 + (x - 110) % 600, 300 });
        window.settle();
    }
    window.mouse(QEvent::MouseButtonRelease, { 100, 100 }, false);
}
BENCHMARK(dragStep)->Unit(benchmark::kMillisecond);

void clickSelects(benchmark::State &state)
{
    Window window;
    int shape = 0;
    for (auto _ : state) {
        // Goes through ten points, from 100 in steps of 140 to 1360, and then starts again. No
        // click lands where the one before it did.
        const QPoint point(100 + shape++ % 10 * 140, 150);
        window.mouse(QEvent::MouseButtonPress, point);
        window.mouse(QEvent::MouseButtonRelease, point, false);
        window.settle();
    }
}
BENCHMARK(clickSelects)->Unit(benchmark::kMillisecond);

void wholeRepaint(benchmark::State &state)
{
    Window window;
    for (auto _ : state) {
        window.view.Invalidate(nullptr);
        // Timed together with the request, so a repaint that waits for the event loop is counted
        // too.
        window.settle();
    }
}
BENCHMARK(wholeRepaint)->Unit(benchmark::kMillisecond);

}
