#include "core/app/command/command_factory.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/window/main_window.h"
#include "core/runtime/services.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/ui/online/assistant/assistant.h"

#include <QBasicTimer>
#include <QPainter>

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
        setVisible(isAssistantEntryVisible(m_entry));
        setEnabled(showsSlides() && !selection::slides().empty() && !isActiveDocumentReadOnly());
    }
    void onTriggered() override
    {
        ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("ai_click"), { { "comp", "vyn" }, { "position", commandName() } });
        m_helper->showAigcBox({ { "AigcWidgetBoxType", m_box }, { "open_position", entrance() } });
    }

private:
    QString m_entry;
    int m_box = TextBox;
    KxVynAigcEntryHelper *m_helper;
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
        KMenuButton::syncCommand();
        const QPixmap ball = command()->icon().pixmap(iconSize());
        QPixmap turned(ball.size());
        turned.setDevicePixelRatio(ball.devicePixelRatio());
        turned.fill(Qt::transparent);
        QPainter painter(&turned);
        const QPointF centre = QPointF(ball.width(), ball.height()) / ball.devicePixelRatio() / 2;
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.translate(centre);
        painter.rotate(-m_angle);
        painter.drawPixmap(-centre, ball);
        painter.end();
        setIcon(turned);
        setText(m_turning.isActive() && selection::slides().empty() ? tr("Please select a slide") : tr("Smart PPT"));
        updateGeometry();
    }

protected:
    void enterEvent(QEvent *event) override
    {
        constexpr int Frame = 125; // milliseconds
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
        m_angle = (m_angle + Step) % 360;
        syncCommand();
    }

private:
    QBasicTimer m_turning;
    int m_angle = 0;
};

/// Their menu; hidden with them.
class KxVynAiMenuCommand : public KListCommand {
    Q_OBJECT
public:
    using KListCommand::KListCommand;
    void update() override { setVisible(isAssistantEntryVisible({})); }
    QWidget *createPocketWidget(QWidget *parent) override
    {
        if (!qobject_cast<KStatusBar *>(parent))
            return KListCommand::createPocketWidget(parent);
        auto *entrance = new KxVynAiEntranceWidget(parent);
        entrance->setDefaultCommand(this);
        return entrance;
    }
};

const KCommandRegistration<KxVynAigcCommand, KxMainWindow> command(u"KxVynAigcCommand");
const KCommandRegistration<KxVynAiMenuCommand, KxMainWindow> menu(u"KxVynAiMenuCommand");

}

#include "assistant_commands.moc"
