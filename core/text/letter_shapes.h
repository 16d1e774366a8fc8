#pragma once
#include <hb.h>

#include <vector>

/// While one lives, letters take the shapes that these languages give them: the toolkit knows only the language of the
/// computer's country. Of several the first one counts that is written in a script.
class TxLetterShapes {
public:
    /// areSpaced: there is room between them, but none within what the caret passes as one letter.
    TxLetterShapes(std::vector<int> languages, bool areSpaced);
    ~TxLetterShapes();
    TxLetterShapes(const TxLetterShapes &) = delete;
    TxLetterShapes &operator=(const TxLetterShapes &) = delete;

    /// None: as the font has them.
    hb_language_t languageFor(hb_script_t script) const;
    bool areSpaced() const { return m_areSpaced; }

private:
    const std::vector<int> m_languages;
    const bool m_areSpaced;
    const TxLetterShapes *const m_outer;
};
