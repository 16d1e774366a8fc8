/*
 * Types the text of a clicked item into the focused widget of the window as an input method
 * commit, once returnKeys has run; without an item or window nothing happens.
 */
#include "vyn/ui/ribbon/insert/symbol_gallery.h"

#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"

#include <QCoreApplication>
#include <QInputMethodEvent>

void SymbolGalleryCommand::onIndexClicked(int index)
{
    const KGalleryModelAbstractItem *item = dataSource()->element(index);
    KxMainWindow *window = mainWindow();
    if (!item || !window)
        return;
    returnKeys(window);
    QInputMethodEvent typed;
    typed.setCommitString(item->text());
    if (QWidget *view = window->focusWidget())
        QCoreApplication::sendEvent(view, &typed);
}
