#include "vyn/api/slides/slide_clipboard.h"

static SlideClipboard *s_clipboard = nullptr;

SlideClipboard *SlideClipboard::get()
{
    return s_clipboard;
}

void SlideClipboard::set(SlideClipboard *clipboard)
{
    s_clipboard = clipboard;
}
