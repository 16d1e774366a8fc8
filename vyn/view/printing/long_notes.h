#pragma once
// Notes that are longer than their page go on on further ones.
#include <QRectF>

#include <utility>
#include <vector>

class AbstractVisual;
struct INotesPage;
struct KDrawingEnvParam;

/// A stretch of the text from its top to its bottom, in twips of the notes page, however far the text reaches below that.
using NotesStretch = std::pair<double, double>;

/// One for each page, cut between lines; none when all of the text has room on the page. page: shows the notes.
std::vector<NotesStretch> stretchesOf(INotesPage *notes, AbstractVisual *page);
/// On the page of notes; empty where it isn't shown.
QRectF placeOfSlide(INotesPage *notes, AbstractVisual *page);
/// Where further pages begin with the text: at the place of the slide, which they don't show again.
double topOfFurtherNotes(INotesPage *notes, AbstractVisual *page);

/// Leaves out the text; on further pages the slide, too.
void showWithoutNotes(INotesPage *notes, bool isFurther, KDrawingEnvParam *environment);
/// Paints nothing but the text.
void showOnlyNotes(INotesPage *notes, KDrawingEnvParam *environment);
