#pragma once

class LayerUilControl;
class VynAbstractDocumentControl;

/// What a kind of pane does with input; the caller owns it. Null for kinds that take none, or bring their own.
LayerUilControl *createPaneUil(int paneKind, VynAbstractDocumentControl *document);
/// Panes take mouse and keys from here on.
void registerPaneInteraction();
