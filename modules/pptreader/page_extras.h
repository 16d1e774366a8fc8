#pragma once
// What a slide has beside its shapes.
#include "modules/pptreader/part.h"

namespace ppt {

/// How the slide comes and when it goes: p:transition.
void writeTransition(Part &part, const Record &slide);

/// How the show of the whole document runs and what is printed, as a part of its own.
void writePresentationProperties(Part &presentation);
/// Grid and guides, likewise.
void writeViewProperties(Part &presentation, bool showsComments);
/// p:embeddedFontLst with the fonts that came along.
void writeFonts(Part &presentation);
/// p:kinsoku, where the document has rules of its own for the ends of lines.
void writeLineBreakRules(Part &presentation);
/// p:custShowLst. The relationships to the slides are those of their list.
void writeNamedShows(Part &presentation);
/// p:extLst with the sections of the slides.
void writeSections(Part &presentation);

/// Notes that people stuck on slides, with their authors.
class Comments {
public:
    /// Nothing for a slide without any. The number is that of its part.
    void write(Part &slide, const Page &page, int number);
    void writeAuthors(Part &presentation) const;

private:
    struct Author {
        QString name, initials;
        QSet<int> numbers = {}; ///< of his comments
        int last = 0; ///< the greatest of them
    };
    std::vector<Author> m_authors;
};

}
