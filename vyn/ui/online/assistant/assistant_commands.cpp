#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/runtime/services.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/ui/online/assistant/assistant.h"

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

/// Their menu; hidden with them.
class KxVynAiMenuCommand : public KListCommand {
    Q_OBJECT
public:
    using KListCommand::KListCommand;
    void update() override { setVisible(isAssistantEntryVisible({})); }
};

const KCommandRegistration<KxVynAigcCommand, KxMainWindow> command(u"KxVynAigcCommand");
const KCommandRegistration<KxVynAiMenuCommand, KxMainWindow> menu(u"KxVynAiMenuCommand");

}

#include "assistant_commands.moc"
