// Galleries that stay open: the description says which pane shows which.
#include "core/app/command/command_factory.h"
#include "core/app/taskpane/gallery_pane.h"
#include "core/app/window/main_window.h"

using Pane = KCommandRegistration<KxGalleryPaneCommand, KxMainWindow>;
// One command class serves each of these names. Nothing reads the constants: they exist for what
// their construction does, which enters a name for commands whose host is a KxMainWindow, before
// any of them is asked for.
static const Pane layouts(u"KxTpSlideLayoutCommand");
static const Pane designs(u"KxTpSlideDesignCommand");
static const Pane colors(u"KxVynTpColorSchemeCommand");
static const Pane newDocuments(u"KxTpVynNewDocCommand");
static const Pane tableStyles(u"KxTpVynTableStyleCommand");
static const Pane animationSchemes(u"KxTpAnimationSchemeCommand");
static const Pane shapes(u"KxTpShapesCommand");
static const Pane transitions(u"KxTpSlideTransitionCommand");
