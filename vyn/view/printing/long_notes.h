#pragma once
// Notes that are longer than their page go on on further ones.
#include <QRectF>

#include <utility>
#include <vector>

class AbstractVisual;
struct INotesPage;
struct KDrawingEnvParam;
namespace drawing {
class AbstractShape;
}
namespace zpt {
class PainterExt;
}

/// A stretch of the text from its top to its bottom, in twips of the notes page, however far the text reaches below that.
using NotesStretch = std::pair<double, double>;

/// One for each page, cut between lines; none when all of the text has room on the page. page: shows the notes.
std::vector<NotesStretch> stretchesOf(INotesPage *notes, AbstractVisual *page);
/// Where the lines that say something are seen, as if the page had no end, with so much before and behind them.
std::vector<QRectF> linesOf(drawing::AbstractShape *shape, AbstractVisual *page, double beside);
/// Other shapes of the page may hide some of the text.
bool areNotesCovered(INotesPage *notes);
/// On the page of notes; empty where it isn't shown.
QRectF placeOfSlide(INotesPage *notes, AbstractVisual *page);
QRectF placeOfFrame(INotesPage *notes, AbstractVisual *page);
/// Where further pages begin with the text: at the place of the slide, which they don't show again.
double topOfFurtherNotes(INotesPage *notes, AbstractVisual *page);

/// What a notes page consists of, so that it can be painted apart.
enum NotesPart {
    NotesWords = 1,
    NotesFrame = 2, ///< of the words
    NotesSlide = 4,
    NotesSurroundings = 8,
    NotesOutlines = 16, ///< of all these: frames, arrows or lines to write on, which nobody takes for letters
    AllOfNotes = 31
};
void showParts(INotesPage *notes, int parts, KDrawingEnvParam *environment);
/// The words in black on white, whatever lies there.
void drawPlainly(INotesPage *notes, AbstractVisual *page, zpt::PainterExt *painter);
