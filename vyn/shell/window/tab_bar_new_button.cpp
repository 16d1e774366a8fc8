// The button beside the tabs: starts a presentation the way that was chosen last.
#include "core/app/command/command_factory.h"
#include "core/app/command/list_commands.h"
#include "core/app/window/main_window.h"
#include "core/runtime/settings.h"

namespace {

// On the first update with entries, useLast() picks the entry whose command name was stored, and
// after that an entry that is triggered becomes the reference command and is written to the
// settings.
class KxVynTabBarNewButtonCommand : public KQuickMenuCommand {
public:
    using KQuickMenuCommand::KQuickMenuCommand;
    void update() override
    {
        // The entries come with the description, after the command.
        if (!referenceCommand() && count())
            useLast();
        KQuickMenuCommand::update();
    }

private:
    static constexpr char Key[] = "TabBarNewButtonCommand";
    // Runs only while there is no reference command, and sets one itself, so the connections below
    // are made once and not again with each update.
    void useLast()
    {
        KxSettings settings;
        settings.beginGroup(QStringLiteral("Application Settings"));
        const QString last = settings.value(QLatin1String(Key)).toString();
        // The first entry stands in when nothing is stored or the stored name fits no entry.
        setReferenceCommand(subCommand(0));
        for (int i = 0; i < count(); ++i) {
            KCommand *way = subCommand(i);
            if (way->commandName() == last)
                setReferenceCommand(way);
            connect(way, &KCommand::triggered, this, [this, way] {
                setReferenceCommand(way);
                KxSettings settings;
                settings.beginGroup(QStringLiteral("Application Settings"));
                settings.setValue(QLatin1String(Key), way->commandName());
            });
        }
    }
};
const KCommandRegistration<KxVynTabBarNewButtonCommand, KxMainWindow> s_command(u"KxVynTabBarNewButtonCommand");

}
