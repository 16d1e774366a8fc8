// Layouts of an add-on, chosen in a gallery that it brings along.
#include "core/app/command/command_factory.h"
#include "core/app/command/proxy_command.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/window/main_window.h"
#include "core/layer/input.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

// Stands in for the add-on's gallery: the first subcommand is a proxy that decides whether this
// one is visible and makes its widget.
class KxChangeLayoutWebGalleryCommandEx : public KGalleryCommand {
public:
    using KGalleryCommand::KGalleryCommand;
    void update() override
    {
        KListCommand::update();
        const KProxyCommand *gallery = addOn();
        IKVynView *view = selection::view();
        setVisible(gallery && gallery->isPluginConfiguredOrCanUse());
        // Visibility depends on the add-on, this on the selection. A missing view is let through,
        // but there must still be a selected slide.
        setEnabled(selection::mayChange() && (!view || view->GetKind() == ThumbnailsView || view->GetKind() == SlideView)
            && !selection::slides().empty());
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        KProxyCommand *gallery = addOn();
        return gallery ? gallery->createExtendedWidget(parent) : nullptr;
    }

private:
    // Null when the first subcommand is missing or of another type; update then hides the gallery,
    // and no widget is made.
    KProxyCommand *addOn() const { return qobject_cast<KProxyCommand *>(subCommand(0)); }
};

const KCommandRegistration<KxChangeLayoutWebGalleryCommandEx, KxMainWindow> onlineLayouts(u"KxChangeLayoutWebGalleryCommandEx");

}
