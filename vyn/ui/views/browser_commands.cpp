/*
 * Runs the buttons that change the view or turn slides. A trigger command runs its own core
 * command, or with Shift a second one on the same target, while the turn commands call the current
 * page directly. Turning, and the visibility of the reading buttons, depend on shownPage(), which
 * looks for the page anew at each call. The list command stacks the widgets of its entries in one
 * column.
 */
#include "vyn/ui/views/browser_commands.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/command_factory.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/layer/command_ids.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/ui/views/pages/view_page.h"
#include "vyn/ui/views/pages/view_pages.h"

#include <QBoxLayout>
#include <QGuiApplication>

QString KxVynBrowserTriggerCommand::zavCmdshift() const
{
    return m_shiftItem ? QString::fromLatin1(m_shiftItem->name) : QString();
}

void KxVynBrowserTriggerCommand::setZavCmdshift(const QString &name)
{
    // If this gives null there is no second command: event() then takes the usual way and the
    // getter returns an empty name.
    m_shiftItem = commandInfo(name.toLatin1().constData());
}

// Shift has to be held alone. With Ctrl and Shift together, without a second command or without a
// target, the event goes to the base class.
bool KxVynBrowserTriggerCommand::event(QEvent *event)
{
    IActionTarget *target = commandTarget();
    if (event->type() != QEvent::Type(RunCommandEvent) || !m_shiftItem || !target
        || QGuiApplication::keyboardModifiers() != Qt::ShiftModifier)
        return KxLegacyTriggerCommand::event(event);
    const GUID group = commandGroup(m_shiftItem->id);
    target->Exec(&group, m_shiftItem->id, OLECMDEXECOPT_DODEFAULT, this);
    // True ends the event here, so the button's own command doesn't run as well.
    return true;
}

void KxVynBrowserTriggerCommand::copyProperties(KCommand *target)
{
    KxLegacyTriggerCommand::copyProperties(target);
    // The copy shares the pointer, and neither command deletes what it points to.
    if (auto *browser = qobject_cast<KxVynBrowserTriggerCommand *>(target))
        browser->m_shiftItem = m_shiftItem;
}

// Gives null as soon as the main window, the document window or its pages are missing; callers
// then turn nothing and hide the reading buttons.
static KxVynViewPage *shownPage(const KCommand *command)
{
    const KxMainWindow *host = command->mainWindow();
    const KxSubWindow *window = host ? host->currentDocumentWindow() : nullptr;
    const auto *pages = window ? window->findChild<KxVynViewPages *>() : nullptr;
    return pages ? pages->currentPage() : nullptr;
}

void KxVynBrowserTriggerCommand::zavUpdate(IActionTarget *target)
{
    KxLegacyTriggerCommand::zavUpdate(target);
    const uint32_t id = item() ? item()->id : 0;
    // Only these three get their visibility here. That happens after the base class has updated,
    // so this decision is the one that stands.
    if (id != CmdNext && id != CmdPrevious && id != CmdReadingMenu)
        return;
    const KxVynViewPage *page = shownPage(this);
    setVisible(page && page->viewType() == ViewPage::Reading);
}

namespace {

/// To the slide above or below, in whatever the window shows.
template <int Direction>
class TurnCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void onTriggered() override
    {
        // The direction is part of the type, so the two commands share this code; without a page
        // nothing happens.
        if (KxVynViewPage *page = shownPage(this))
            Direction > 0 ? page->goNextSlide() : page->goPreviousSlide();
    }
};
using KxVynNextSlide = TurnCommand<1>;
using KxVynPrevSlide = TurnCommand<-1>;

/// The buttons at the end of a scroll bar, one below the other.
class KxVynBrowserCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *buttons = new QWidget(parent);
        auto *column = new QVBoxLayout(buttons);
        column->setContentsMargins(0, 0, 0, 0);
        column->setSpacing(0);
        buttons->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); // the bar has the room
        for (const Entry &entry : entries()) {
            // An entry without a command, or one that gives no widget, is skipped and leaves no
            // gap in the column.
            QWidget *button = entry.command ? entry.command->requestWidget(buttons, PocketWidget) : nullptr;
            if (!button)
                continue;
            // Keeps the keyboard focus where it was when somebody clicks the button.
            button->setFocusPolicy(Qt::NoFocus);
            button->setFixedHeight(px(18));
            column->addWidget(button);
        }
        return buttons;
    }
};

const KCommandRegistration<KxVynBrowserTriggerCommand, KxMainWindow> s_trigger(u"KxVynBrowserTriggerCommand");
const KCommandRegistration<KxVynNextSlide, KxMainWindow> s_next(u"KxVynNextSlide");
const KCommandRegistration<KxVynPrevSlide, KxMainWindow> s_previous(u"KxVynPrevSlide");
const KCommandRegistration<KxVynBrowserCommand, KxMainWindow> s_buttons(u"KxVynBrowserCommand");

}
