// Gives other shapes the animations of the selected one.
#include "core/app/command/command_factory.h"
#include "core/app/command/command.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/runtime/texts.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/ribbon/transitions/transition_preview.h"
#include "vyn/ui/views/document_view.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QTimer>

namespace {

/// One click gives them to one shape; a double-click on the button keeps it on until Escape.
class KxVynAnimationPainterCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    ~KxVynAnimationPainterCommand() override { finish(); }
    void update() override
    {
        // While the tool is on, the command stays enabled whatever is selected, so a further click
        // can still turn it off.
        setEnabled(m_source || (animations::canChange() && selection::shapes().size() == 1 && !animations::selected().empty()));
        setCheckedHint(m_source);
    }
    void onTriggered() override
    {
        constexpr int DoubleClick = 400;
        // Measured from the click that turned the tool on: a second click 250 ms later keeps it
        // on, one after 900 ms falls through and ends it.
        if (m_source && m_begin.elapsed() < DoubleClick) {
            m_stays = true;
            return;
        }
        if (m_source) {
            finish();
            return;
        }
        const auto shapes = selection::shapes();
        if (shapes.size() != 1)
            return;
        m_source = shapes.first()->id();
        // Built once here, so every later target is painted from this state and not from the slide
        // as it is by then.
        m_effects = std::make_unique<SlideTiming>(animations::slide().get());
        m_begin.start();
        // The filter sits on the application because Escape and the mouse release go to other
        // objects than this command.
        qApp->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape) {
            finish();
            return true;
        }
        // The click selects the shape first.
        if (event->type() == QEvent::MouseButtonRelease && dynamic_cast<KxVynView *>(receiver))
            QTimer::singleShot(0, this, [this] { paintSelected(); });
        // The release passes on to the view; the zero timer runs paintSelected() only once control
        // is back in the event loop.
        return false;
    }

private:
    void paintSelected()
    {
        // Escape can end the tool between the release and the timer, and m_effects is null then.
        if (!m_source)
            return;
        const auto shapes = selection::shapes();
        // A click that leaves no shape or several selected ends the tool, even when m_stays is
        // set.
        if (shapes.size() != 1) {
            finish();
            return;
        }
        // A click on the source itself changes nothing and leaves the tool on.
        if (shapes.first()->id() == m_source)
            return;
        const HRESULT hr = animations::change([&](SlideTiming &timing) { return paintEffects(*m_effects, m_source, &timing, shapes.first()) > 0; });
        if (SUCCEEDED(hr))
            playChangedAnimations();
        if (!m_stays)
            finish();
    }
    // Harmless when the tool is already off, as on destruction: each step can be repeated.
    void finish()
    {
        m_source = 0;
        m_stays = false;
        m_effects.reset();
        qApp->removeEventFilter(this);
    }

    unsigned m_source = 0; ///< whose animations are given on; 0 while the tool is off
    std::unique_ptr<SlideTiming> m_effects; ///< as they were when it began
    QElapsedTimer m_begin;
    bool m_stays = false;
};

const KCommandRegistration<KxVynAnimationPainterCommand, KxMainWindow> painter(u"KxVynAnimationPainterCommand");

}
