/*
 * Passes copying and pasting of shapes on to the one registered handler, or answers E_NOTIMPL.
 */
#include "vyn/api/shapes/shape_clipboard.h"

static ShapeClipboard *s_clipboard = nullptr;

void ShapeClipboard::set(ShapeClipboard *clipboard)
{
    // The handler before isn't deleted; null leaves nobody registered.
    s_clipboard = clipboard;
}

HRESULT copyToClipboard(IKApplication *application, IKShapeRange *shapes)
{
    return s_clipboard ? s_clipboard->copy(application, shapes) : E_NOTIMPL;
}

HRESULT pasteFromClipboard(IKApplication *application, VynShapeTree *page, PasteDataType type, IKShapeRange *added)
{
    return s_clipboard ? s_clipboard->paste(application, page, type, added) : E_NOTIMPL;
}
