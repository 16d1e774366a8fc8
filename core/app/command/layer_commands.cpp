// The command classes that the layer supplies, by the names that descriptions use.
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/command/proxy_command.h"
#include "core/app/command/spin_command.h"
#include "core/app/command/tab_command.h"
#include "core/app/command/undo_command.h"
#include "core/app/gallery/colors.h"
#include "core/app/gallery/font_box.h"
#include "core/app/gallery/shape_galleries.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/ribbon/status_commands.h"
#include "core/app/taskpane/format_pane.h"

#define Z_COMMAND(Class) const KCommandRegistration<Class> s_##Class(u"" #Class);

namespace {

Z_COMMAND(KTriggerCommand)
Z_COMMAND(KListCommand)
Z_COMMAND(KMenuCommand)
Z_COMMAND(KComboBoxCommand)
Z_COMMAND(KCheckBoxCommand)
Z_COMMAND(KRadioButtonCommand)
Z_COMMAND(KLiteLineEditorCommand)
Z_COMMAND(KSeparatorCommand)
Z_COMMAND(KStatusItemCommand)
Z_COMMAND(KProxyCommand)
Z_COMMAND(KMRUCommand)
Z_COMMAND(KMultiModeCommand)
Z_COMMAND(KQuickMenuCommand)
Z_COMMAND(KQuickMenuCommandEx)
Z_COMMAND(KComposeListCommand)
Z_COMMAND(KxMiniToolBarListCommand)
Z_COMMAND(KRbTabCommand)
Z_COMMAND(KxContextCategory)
Z_COMMAND(KxShapeToolContext)
Z_COMMAND(KxTextToolContext)
Z_COMMAND(KGalleryCommand)
Z_COMMAND(KxLegacyTriggerCommand)
Z_COMMAND(KxIndexedLegacyTriggerCommand)
Z_COMMAND(KxFileMenuLegacyTriggerCommand)
Z_COMMAND(KxToolbarGroupCommand)
Z_COMMAND(KxListCommand)
Z_COMMAND(KxComboBoxCommand)
Z_COMMAND(KxLableComboBoxCommand)
Z_COMMAND(KxIconComboBoxCommand)
Z_COMMAND(KxFontSizeComboboxCommandBase)
Z_COMMAND(KxCheckBoxCommand)
Z_COMMAND(KxMRUCommand)
Z_COMMAND(KxMultiModeCommand)
Z_COMMAND(KxUndoListCommand)
Z_COMMAND(KxLiteLineEditorCommand)
Z_COMMAND(KxGalleryCommand)
Z_COMMAND(KxStaticGalleryCommand)
Z_COMMAND(KxStylesGalleryCommand)
Z_COMMAND(KxColorCommand)
Z_COMMAND(KxFontComboboxCommand)
Z_COMMAND(KxSpinboxCommand)
Z_COMMAND(KxWidthSpinboxCommand)
Z_COMMAND(KxHeightSpinboxCommand)
Z_COMMAND(KxTimeSpinBoxCommand)
Z_COMMAND(KxRbFileMenuPopupPaneCommand)
Z_COMMAND(KStatusZoomSliderCommand)
Z_COMMAND(KxTaskPaneCommand)
Z_COMMAND(KxTpClipArtCommand)
Z_COMMAND(KxTpNewDocCommand)
Z_COMMAND(KxTpBackupCommand)
Z_COMMAND(KxTpColorSchemeCommand)
Z_COMMAND(KxTpTableStyleCommand)
Z_COMMAND(KxObjectSelectCommand)
Z_COMMAND(KxTpFormatCommand)
Z_COMMAND(KxGalleryShapesCommand)
Z_COMMAND(KxWordArtInsertCommand)
Z_COMMAND(KxShapeStylesCommand)
Z_COMMAND(KxLineStyleStaticGalleryCommand)
Z_COMMAND(KxWordArtStylesCommand)
Z_COMMAND(KFontTransformCommand)
Z_COMMAND(KxEffectGalleryCommand)

}
