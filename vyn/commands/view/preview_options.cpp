/*
 * Finds the active print preview, tells it when the printed pages have changed, and gathers the
 * print options of the active presentation afresh for each command.
 */
#include "vyn/commands/view/preview_options.h"

#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/panes/print_preview_pane.h"

KVPane *previewOf(const CommandCall &call)
{
    KVPane *pane = call.window ? call.window->activePane() : nullptr;
    return pane && pane->GetKind() == PrintPreviewView ? pane : nullptr;
}

void refreshPreviewPages(const CommandCall &call)
{
    if (KVPane *pane = previewOf(call))
        pane->onDocumentChanged(PrintedPagesChanged, 0);
}

bool (*askForPrinterProperties)(const QString &, KDeviceMode *, QWidget *) = nullptr;

// Without an active presentation all pointers stay null and the object tests false, so commands
// test it before they use a member.
PreviewOptions::PreviewOptions()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (!presentation)
        return;
    presentation->get_PrintOptions(own.put());
    presentation->coreDocument()->getPrintOptions(record.put());
    more = own.query<IKPrintOptionsInfo>();
    setup = presentation->coreDocument()->pageSetup();
}

// Gives 0 when the getter writes nothing. The record must not be null.
int PreviewOptions::number(HRESULT (IPrintOption::*get)(int *)) const
{
    int value = 0;
    (record.get()->*get)(&value);
    return value;
}
