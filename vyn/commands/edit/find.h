#pragma once
// Looking for text, and putting other text or fonts in its place.
#include "core/base/types.h"
#include "vyn/model/text/find_text.h"

#include <QRect>

/// Selects it in the active window, which turns to its page.
void showFoundText(const KFoundText &found);

/// Goes through the active presentation from where the user is, and shows what it finds.
class KVFindReplaceIterator {
public:
    /// What the user has selected, up to the first end of a paragraph.
    static QString selectedText();

    /// False, and the next call begins anew, when it has come round.
    bool next(const KFindTextMatcher &what);
    /// Something is selected that was found.
    bool hasFound();
    /// One of these is selected. People may have selected it without searching, which is as good, or wish for other words since.
    bool takeSelected(const KFindTextMatcher &what);
    HRESULT replace(const QString &text);
    /// Leaves the caret behind what was found last.
    void SelectEnd();
    /// Where the user sees what is selected; empty without.
    static QRect placeOnScreen();
    static int replaceAll(const KFindTextMatcher &what, const QString &text);

private:
    struct Place {
        drawing::AbstractTextFrame *frame = nullptr;
        int start = 0, length = 0;
        bool operator==(const Place &o) const { return frame == o.frame && start == o.start && length == o.length; }
    };
    /// What is selected in the text that is being edited.
    static Place selected();

    KFindTextMatcher m_what; ///< other words begin a new search
    Place m_first; ///< where the search began
    Place m_found; ///< what it has selected
    bool m_wrapped = false;
};
