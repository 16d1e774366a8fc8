// Buttons that have slides laid out anew. The add-on for designs does it; without it they are hidden.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/runtime/services.h"
#include "vyn/api/interfaces/beautify_tool.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

const QString kAddOn = QStringLiteral("zaivyn");

// Null until a tool has been registered with the application and has a service to offer, so
// callers have to check.
IBeautifyService *service()
{
    IAiBeautifyTool *tool = KxApplication::instance()->GetAiBeautifyTool();
    return tool ? tool->beautifyService() : nullptr;
}

/// The same after the add-on was loaded.
IBeautifyService *loadedService()
{
    if (!service() && zpluginconfig::isPluginConfiged(kAddOn))
        KPluginManager::getInstance()->load(kAddOn);
    // Asked again, because loading may have supplied the service. It is still null when the add-on
    // is not configured or did not load; the triggers below then do nothing.
    return service();
}

// ViewType::None stands for a missing view or page, so the comparisons below need no null checks
// of their own.
int viewType()
{
    IKVynView *view = selection::view();
    IKVynViewPage *page = view ? view->GetViewPage() : nullptr;
    return page ? page->GetViewType() : int(ViewType::None);
}

class KxSmartBeautifyMenuListCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override
    {
        // Being configured is enough to be seen. update() never loads the add-on; that waits for
        // the first click.
        setVisible((service() || zpluginconfig::isPluginConfiged(kAddOn)) && viewType() == ViewType::Normal);
        setEnabled(selection::mayChange());
    }
    void onTriggered() override
    {
        IBeautifyService *layout = loadedService();
        // The view is read at the time of the click: in the slide sorter the whole presentation is
        // laid out, in other views one page.
        if (layout && viewType() == ViewType::SlideSorter)
            layout->beautifyFullText(QStringLiteral("browse"), QStringLiteral("view"));
        else if (layout)
            layout->beautifyOnePage(false, QStringLiteral("sm"));
    }
};

class KxSmartBeautifyFullTextCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(selection::mayChange()); }
    void onTriggered() override
    {
        // The same command can stand in several places. The description of each may set the
        // "entrance" property, which tells the service where the click came from; unset, it is
        // passed as empty text.
        if (IBeautifyService *layout = loadedService())
            layout->beautifyFullText(property("entrance").toString(), QStringLiteral("list"));
    }
};

class KxSmartBeautifyOnePageCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    // Works on a single page, so unlike the command for all slides it also asks for the normal
    // view.
    void update() override { setEnabled(viewType() == ViewType::Normal && selection::mayChange()); }
    void onTriggered() override
    {
        if (IBeautifyService *layout = loadedService())
            layout->beautifyOnePage(true, QStringLiteral("list"));
    }
};

// These objects register the classes when the module is loaded, under names that the descriptions
// of the user interface have to match exactly.
const KCommandRegistration<KxSmartBeautifyMenuListCommand, KxMainWindow> menu(u"KxSmartBeautifyMenuListCommand");
const KCommandRegistration<KxSmartBeautifyFullTextCommand, KxMainWindow> allSlides(u"KxSmartBeautifyFullTextCommand");
const KCommandRegistration<KxSmartBeautifyOnePageCommand, KxMainWindow> oneSlide(u"KxSmartBeautifyOnePageCommand");

}
