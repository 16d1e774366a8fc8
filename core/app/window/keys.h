#pragma once
// Who gets the keys in a main window: the pane in front, until people take them elsewhere.

class KxMainWindow;
class QKeyEvent;
class QWidget;

/// To the pane in front: whoever had them is done. To nobody without one.
void returnKeys(KxMainWindow *window);
/// The same for a field of the ribbon. Those of dialogs and docked panes keep them.
void returnKeys(const QWidget *field);
/// Undo and Redo are for the document where nothing was typed into the field that has the keys.
bool leavesToDocument(const QWidget *field, QKeyEvent *key);
/// To the widget itself, or the first one inside that takes them. False without any.
bool giveKeys(QWidget *area);
/// Whether people pressed a key last, not a button of the mouse: then a pane that they open gets the keys.
bool isWorkingByKeys();
/// Called for each key and button.
void noteWorkingByKeys(bool keys);
/// False when the widget that has them hides or is switched off.
bool hasUsableKeys(const KxMainWindow *window);
/// Tab goes round ribbon and docked panes; F6 leads into the document. The toolkit also asks for the next widget when that
/// with the keys hides or is switched off: then they return.
bool passKeys(KxMainWindow *window, bool next);
/// Tab goes round in what covers the window.
bool passKeysInside(QWidget *area, bool next);
