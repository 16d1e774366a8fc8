#include "vyn/ui/ribbon/insert/symbol_gallery.h"

#include "core/app/window/main_window.h"

#include <QCoreApplication>
#include <QInputMethodEvent>

void SymbolGalleryCommand::onIndexClicked(int index)
{
    const KGalleryModelAbstractItem *item = dataSource()->element(index);
    KxMainWindow *window = mainWindow();
    QWidget *view = window ? window->currentView() : nullptr;
    if (!item || !view)
        return;
    view->setFocus();
    QInputMethodEvent typed;
    typed.setCommitString(item->text());
    QCoreApplication::sendEvent(view, &typed);
}
