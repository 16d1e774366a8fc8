#pragma once
// Text boxes that begin with a look of their own.
#include <QString>

namespace drawing {
class AbstractShape;
}

/// Dialogs; the first gets a TextBoxToKeep.
constexpr int AddCustomTextboxDialog = 32851, FirstCustomTextboxDialog = 32852;
struct TextBoxToKeep {
    QString name; ///< proposed
    drawing::AbstractShape *shape;
};

/// What ModularEntryMenuCommand does with the text box of an index.
enum TextBoxAction { UseAsTheme = 0, ResetTheme = 1, RemoveKept = 2 };

/// The selected text box or placeholder, if it can be kept; else null.
drawing::AbstractShape *textBoxToKeep();
