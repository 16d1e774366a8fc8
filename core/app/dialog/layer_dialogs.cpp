// Dialogs that the layer opens by number for everybody.
#include "core/app/dialog/font_dialog.h"
#include "core/app/dialog/symbol_dialog.h"
#include "core/app/registration.h"

namespace {

template <class Dialog>
IShellDialogInit *create(QWidget *parent)
{
    return new Dialog(parent);
}

}

void registerLayerDialogs()
{
    KxShellDialogFactory::registerDialog(KxFontDlg::Id, create<KxFontDlg>);
    KxShellDialogFactory::registerDialog(KxSymbolDlg::Id, create<KxSymbolDlg>);
}
