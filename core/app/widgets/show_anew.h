#pragma once
#include <QLineEdit>

/// Shows what a field says now. Whoever types there keeps what is typed so far, and a text that the next key is to replace
/// stays marked.
template <class Show> void showAnew(QLineEdit *edit, Show &&show)
{
    if (edit->hasFocus() && edit->isModified())
        return;
    const bool isMarked = edit->hasSelectedText();
    show();
    if (isMarked)
        edit->selectAll();
}
