#include "core/app/command/command_factory.h"
#include "core/app/gallery/shape_galleries.h"
#include "core/app/window/main_window.h"
#include "core/layer/input.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"

namespace {

/// Buttons that lead to other slides; what one does is asked when it is drawn.
class KxVynActionButtonCommand : public KxGalleryShapesCommand {
public:
    using KxGalleryShapesCommand::KxGalleryShapesCommand;
    void update() override { setEnabled(selection::page() && selection::activePaneKind() != SorterView && selection::mayChange()); }
};

const KCommandRegistration<KxVynActionButtonCommand, KxMainWindow> buttons(u"KxVynActionButtonCommand");

}
