#pragma once
#include "vyn/model/slides/slide_base.h"

class KPresentation;
struct INotesMaster;
struct ISlide;

/// The page for the speaker's notes of one slide.
struct INotesPage : ISlideBase {
    virtual ISlide *slide() = 0;
    /// The placeholders that the notes master shows.
    virtual HRESULT createPlaceholdersFromMaster() = 0;
    virtual HRESULT ensureNotesBody() = 0;
    /// After each undo and redo here: what came by itself stands for nothing that is there again.
    virtual void keepOneOfEach() = 0;
    /// E_FAIL while the page has no notes text.
    virtual HRESULT getNotesTextShape(IKShape **out) = 0;
    /// Made from the default objects when the document has none.
    virtual HRESULT getNotesMaster(INotesMaster **out) = 0;
    /// Twips.
    virtual HRESULT getPageBounds(RECT *out) = 0;
};
Z_IID(INotesPage, "3F649E37-B6C2-485D-916D-4CF971EFD2EA")

HRESULT createNotesPage(int index, KPresentation *document, ISlide *slide, INotesPage **out);

/// Every slide has a page for notes; files have only those that say something or aren't as new ones are.
bool isWorthKeeping(INotesPage *page);

/// A page from another presentation shows number, date, header and footer like those that it comes among.
void joinNotes(INotesPage *page);
