#pragma once

class KVDocumentWindow;
namespace drawing {
class AbstractTextFrame;
}

/// Turns the window to the page that holds the text, in a view where it can be edited.
void showTextPlace(KVDocumentWindow *window, drawing::AbstractTextFrame *text);
