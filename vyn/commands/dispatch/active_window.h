#pragma once

class KVDocumentWindow;

/// The window of the active presentation that the user works in; null without one. Borrowed.
KVDocumentWindow *activeDocumentWindow();
