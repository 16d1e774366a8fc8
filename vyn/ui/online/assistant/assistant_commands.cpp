/*
 * Puts the assistant into the ribbon and the status bar. Its commands hide themselves when the
 * assistant is unavailable, and pass a box number and a place name to a helper that opens the box.
 * The menu command makes a turning ball for the status bar and, at its own updates, tells it about
 * the selection; the ball then lets a bubble offer a new layout for the last selected slide. The
 * state behind this is the slide last offered for and the timer that runs while the pointer is
 * over the ball.
 */
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/runtime/services.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/units/diagram_units.h"
#include "vyn/ui/online/assistant/assistant.h"
#include "vyn/ui/online/assistant/bubble.h"

#include <QBasicTimer>
#include <QPainter>

/// What people see and click of the assistant, by the place where it stands.
static void postAiUsageEvent(const QString &position, const char *event)
{
    // Compared as text, since two equal literals need not share an address.
    const bool isShow = QLatin1String(event) == QLatin1String("ai_show");
    ZDcInfoC::instance()->postGeneralEvent(QLatin1String(event),
        { { "comp", "vyn" }, { "ai_type", "QIV_AI" }, { "rp", isShow ? "2_1000" : "1" }, { "position", position }, { "ai_theme", "vyn_generateNotes" } });
}

namespace {

/// Opens one of the assistant's boxes; which one stands in the description of the ribbon.
class KxVynAigcCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(QString entry MEMBER m_entry) ///< by which an add-on hides it
    Q_PROPERTY(int box MEMBER m_box) ///< AigcBox
public:
    KxVynAigcCommand(QObject *host, QObject *parent)
        : KTriggerCommand(host, parent)
        , m_helper(new KxVynAigcEntryHelper(this))
    {
    }
    void update() override
    {
        const bool isThere = isAssistantEntryVisible(m_entry);
        setVisible(isThere);
        // The cheap checks stand first; the selection is looked at only when the entry is there
        // and slides are shown.
        setEnabled(isThere && showsSlides() && !selection::slides().empty() && selection::mayChange());
    }
    void onTriggered() override
    {
        postAiUsageEvent(position(), "ai_click");
        showBox("open_position", position());
    }

protected:
    // The name under which a click is reported, and which the box is told as well. Subclasses
    // replace it where the command's name will not do.
    virtual QString position() const { return commandName(); }
    void showBox(const char *key, const QString &position) { m_helper->showAigcBox({ { "AigcWidgetBoxType", m_box }, { key, position } }); }

private:
    QString m_entry;
    int m_box = TextBox;
    // A child of the command, so it is still there when a sign-in ends long after the click.
    KxVynAigcEntryHelper *m_helper;
};

/// Notes are seen in the normal view.
class KxVynGenerateNotesCommand : public KxVynAigcCommand {
public:
    using KxVynAigcCommand::KxVynAigcCommand;
    void update() override
    {
        // The base sets the enabled state afresh, so it has to run first; the line below can only
        // narrow that result.
        KxVynAigcCommand::update();
        IKVynView *view = selection::view();
        setEnabled(isEnabled() && view && view->GetKind() != SorterView);
    }

protected:
    // One class serves two places and tells them apart by the start of the command's name:
    // "toolBarNotes" would give toolbar_speechnote, other names the status bar's.
    QString position() const override { return commandName().startsWith(QLatin1String("toolBar")) ? QStringLiteral("toolbar_speechnote") : QStringLiteral("statusbar_speechnote"); }
};

// Replaces the whole trigger, so unlike its base it posts no click event.
class kxVynGeneratePageCommand : public KxVynAigcCommand {
public:
    using KxVynAigcCommand::KxVynAigcCommand;
    // The box knows this place by another key.
    void onTriggered() override { showBox("functionPositionInfo", QStringLiteral("generatepageonthumbviewbottom")); }
};

/// One or two pictures and one to four texts: the add-on for designs can arrange them.
bool isAiLayoutCandidate(ISlide *slide)
{
    beautify::ShapeList shapes;
    beautify::collectGroupChildren(slide->getShapeTree(), shapes);
    int pictures = 0, texts = 0;
    for (const drawing::AbstractShape *shape : shapes) {
        // A shape that has a picture and is a text box too counts as a picture only. Shapes of
        // other sorts are not counted and rule nothing out: two pictures, four texts and a line
        // pass, three pictures do not.
        if (shape->hasPictureProp())
            ++pictures;
        else if (shape->isTextBox())
            ++texts;
    }
    return pictures >= 1 && pictures <= 2 && texts >= 1 && texts <= 4;
}

/// Offers that once for each slide.
class KxAiLayoutTips : public KBubble {
    Q_OBJECT
public:
    explicit KxAiLayoutTips(QWidget *entrance)
        : KBubble(tr("Smart Layout can arrange what is on this slide."), {}, { TailBelow, Qt::white, QColor(170, 170, 170) }, entrance->window())
        , m_entrance(entrance)
    {
        // The bubble is a window of its own and does not move with the button, so it watches the
        // button's events.
        entrance->installEventFilter(this);
        connect(this, &KBubble::clicked, this, [] {
            // Looked up at the click rather than kept, since the current window may have changed.
            // Without a window or the command, the click just closes the bubble.
            const KxMainWindow *window = KxApplication::currentMainWindow();
            if (KCommand *layout = window ? window->commands()->findCommand(QStringLiteral("SmartBeautify")) : nullptr)
                layout->trigger();
        });
    }
    void offer(ISlide *slide)
    {
        constexpr int Seen = 5000;
        // Called at each update of the menu command, so the same slide must cost no more than this
        // comparison.
        if (slide == m_offeredFor)
            return;
        // Noted before the checks, so a slide that fails them is not examined again at the next
        // update. Only the last slide is remembered: going from A to B and back to A examines A
        // twice, and a null in between has the same effect.
        m_offeredFor = slide;
        hideSoftly();
        if (!slide || !KPluginManager::isThere(QStringLiteral("zaivyn")) || !isAiLayoutCandidate(slide))
            return;
        // Placed before it is shown, because the filter below moves it only while it is visible.
        updatePosition();
        showFor(Seen);
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::Hide)
            hide();
        else if (isVisible() && (event->type() == QEvent::Move || event->type() == QEvent::Resize))
            updatePosition();
        return KBubble::eventFilter(watched, event);
    }

private:
    // The middle of the button's upper edge, where the tail that hangs below the bubble ends.
    void updatePosition() { pointAt(m_entrance->mapToGlobal({ m_entrance->width() / 2, 0 })); }

    QWidget *const m_entrance;
    const ISlide *m_offeredFor = nullptr; ///< never looked into: it may be gone
};

/// Their menu on the status bar: a ball that turns under the pointer, and what it waits for.
class KxVynAiEntranceWidget : public KMenuButton {
    Q_OBJECT
public:
    explicit KxVynAiEntranceWidget(QWidget *parent)
        : KMenuButton(parent)
    {
        setButtonStyle(ShowIcon | ShowText | ShowArrow);
    }
    void syncCommand() override
    {
        // The base goes first; the icon and text set below then replace what it has set.
        KMenuButton::syncCommand();
        const QPixmap ball = command()->icon().pixmap(iconSize());
        QPixmap turned(ball.size());
        turned.setDevicePixelRatio(ball.devicePixelRatio());
        // A new pixmap has undefined contents, and the corners the turned ball leaves free must be
        // clear.
        turned.fill(Qt::transparent);
        QPainter painter(&turned);
        // The pixmap counts device pixels, the painter logical ones: 48 pixels at a ratio of 2 are
        // 24 wide, with the centre at 12. Drawing from -centre puts the middle of the ball on the
        // origin, so it turns in place.
        const QPointF centre = QPointF(ball.width(), ball.height()) / ball.devicePixelRatio() / 2;
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.translate(centre);
        painter.rotate(-m_angle);
        painter.drawPixmap(-centre, ball);
        // The pixmap must not be handed on while it is still being painted.
        painter.end();
        setIcon(turned);
        setText(m_turning.isActive() && selection::slides().empty() ? tr("Please select a slide") : tr("Smart PPT"));
        updateGeometry();
    }

    void onSelectionChanged()
    {
        const std::vector<ISlide *> slides = selection::slides();
        // Made at the first call, since the bubble belongs to the window in which the button
        // stands at that time.
        if (!m_tips)
            m_tips = new KxAiLayoutTips(this);
        // While the button is hidden or nothing is selected the bubble gets null, which fades it
        // out and forgets the last slide.
        m_tips->offer(isVisible() && !slides.empty() ? slides.back() : nullptr);
    }

protected:
    void enterEvent(QEvent *event) override
    {
        constexpr int Frame = 125; // milliseconds
        // Started before syncCommand(), which reads from the timer whether the pointer is here and
        // picks the text by it. Leaving stops it first for the same reason.
        m_turning.start(Frame, this);
        syncCommand();
        KMenuButton::enterEvent(event);
    }
    void leaveEvent(QEvent *event) override
    {
        m_turning.stop();
        syncCommand();
        KMenuButton::leaveEvent(event);
    }
    void timerEvent(QTimerEvent *) override
    {
        constexpr int Step = 11; // degrees: a turn takes four seconds
        // 33 steps of 11 make 363, which goes on at 3. The angle is kept when the pointer leaves,
        // so the ball rests where it stopped.
        m_angle = (m_angle + Step) % 360;
        syncCommand();
    }

private:
    QBasicTimer m_turning;
    int m_angle = 0;
    KxAiLayoutTips *m_tips = nullptr; ///< of the window
};

/// Their menu; hidden with them.
class KxVynAiCommand : public KListCommand {
    Q_OBJECT
public:
    using KListCommand::KListCommand;
    void update() override
    {
        setVisible(isAssistantEntryVisible({}));
        // The selection reaches the bubble this way; the button has no listener of its own.
        if (m_entrance)
            m_entrance->onSelectionChanged();
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        postAiUsageEvent(commandName(), "ai_show");
        return KListCommand::createExtendedWidget(parent);
    }
    QWidget *createPocketWidget(QWidget *parent) override
    {
        // Only a status bar gets the ball; other parents, and null, get the usual widget.
        if (!qobject_cast<KStatusBar *>(parent))
            return KListCommand::createPocketWidget(parent);
        m_entrance = new KxVynAiEntranceWidget(parent);
        m_entrance->setDefaultCommand(this);
        return m_entrance;
    }

private:
    // The status bar may delete the button before the command goes; the pointer is then null and
    // update() skips it.
    QPointer<KxVynAiEntranceWidget> m_entrance;
};

const KCommandRegistration<KxVynAigcCommand, KxMainWindow> command(u"KxVynAigcCommand");
const KCommandRegistration<KxVynGenerateNotesCommand, KxMainWindow> notes(u"KxVynGenerateNotesCommand");
const KCommandRegistration<kxVynGeneratePageCommand, KxMainWindow> page(u"kxVynGeneratePageCommand");
const KCommandRegistration<KxVynAiCommand, KxMainWindow> menu(u"KxVynAiCommand");

}

#include "assistant_commands.moc"
