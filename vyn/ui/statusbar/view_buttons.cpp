// Buttons of the status bar that change what the window shows.
#include "core/app/command/command_factory.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "vyn/ui/views/browser_commands.h"
#include "vyn/ui/views/pages/normal_page.h"

namespace {

/// Runs a core command; on the status bar it has an icon alone.
class KxVynStatusBrowserTriggerCommand : public KxVynBrowserTriggerCommand {
public:
    using KxVynBrowserTriggerCommand::KxVynBrowserTriggerCommand;
    // The default command makes a click on the button run this command. The button belongs to
    // parent, so nothing here deletes it.
    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *button = new KCustomStatusButton(parent);
        button->setDefaultCommand(this);
        return button;
    }
};

/// An arrow beside the button that starts the show.
class KxVynSlideShowListCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *button = new KCustomStatusMenuButton(parent);
        button->setDefaultCommand(this);
        button->setIconSize({});
        return button;
    }
};

// Finds the normal page of the current document window; null when there is no main window, no
// document, or another view is in front. A page can stay a child of the window while it is hidden,
// so finding it isn't enough and it must also be visible. Both notes commands below take null to
// mean that there is nothing to switch.
KxVynVpSlideNormal *pageWithNotes(const KCommand *command)
{
    const KxMainWindow *host = command->mainWindow();
    const KxSubWindow *window = host ? host->currentDocumentWindow() : nullptr;
    auto *page = window ? window->findChild<KxVynVpSlideNormal *>() : nullptr;
    return page && page->isVisible() ? page : nullptr;
}

/// Notes below the slide; the choice lasts.
class KNoteViewVisibleItemCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        const KxVynVpSlideNormal *page = pageWithNotes(this);
        // The pointer serves as the flag: without a page the command is disabled, and the next
        // line shows it unchecked.
        setEnabled(page);
        setCheckedHint(page && page->isNoteViewVisible());
    }
    void onTriggered() override
    {
        // Looks the page up again, as the view may have changed since the last update. The new
        // state isn't stored here; update() reads it from the page, and so does the ribbon box
        // below, so both follow the same source.
        if (KxVynVpSlideNormal *page = pageWithNotes(this))
            page->toggleNotes();
    }
};

/// The same as a box of the ribbon.
class KNoteViewVisibleCheckCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        const KxVynVpSlideNormal *page = pageWithNotes(this);
        setEnabled(page);
        setCheckState(page && page->isNoteViewVisible() ? Qt::Checked : Qt::Unchecked);
    }
    void onTriggered() override
    {
        if (KxVynVpSlideNormal *page = pageWithNotes(this))
            page->toggleNotes();
    }
};

const KCommandRegistration<KxVynStatusBrowserTriggerCommand, KxMainWindow> views(u"KxVynStatusBrowserTriggerCommand");
// The same class under a second name, as this button too needs just an icon and a command to run.
const KCommandRegistration<KxVynStatusBrowserTriggerCommand, KxMainWindow> play(
    u"KxVynStatusBrowserSlideShowPlayCommand");
const KCommandRegistration<KxVynSlideShowListCommand, KxMainWindow> shows(u"KxVynSlideShowListCommand");
const KCommandRegistration<KNoteViewVisibleItemCommand, KxMainWindow> notes(u"KNoteViewVisibleItemCommand");
const KCommandRegistration<KNoteViewVisibleCheckCommand, KxMainWindow> notesBox(u"KNoteViewVisibleCheckCommand");

}
