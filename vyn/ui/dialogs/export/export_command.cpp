/*
 * Keeps the export command enabled only while there is a presentation with a first slide and its
 * rights allow export.
 */
#include "vyn/ui/dialogs/export/export_command.h"

#include "core/layer/document_rights.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

void KxVynExportCommand::update()
{
    IPresentation *document = selection::presentation();
    // The null check must stay in front.
    setEnabled(document && document->slides()->item(0) && mayDo(KVApplication::getInstance()->activePresentation(), RightExport));
}
