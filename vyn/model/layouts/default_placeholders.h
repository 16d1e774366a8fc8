#pragma once
// What placeholders say and where they lie when neither a file nor a master tells.
#include "vyn/model/layouts/layout_creator.h"

#include <QPointF>
#include <QSizeF>

/// The texts of the placeholders of the eleven default layouts, one after the other.
enum DefaultTextBody {
    CenterTitleBody = 0,
    SubtitleBody = 1,
    TitleBody = 2,
    TextBody = 3,
    ContentBody = 19,
    VerticalTitleBody = 23,
    VerticalTextBody = 24,
    DefaultTextBodyCount = 25
};
const TxBody &defaultTextBody(int index);

void addNotesBodyPlaceholder(ISlideBase *notesPage);
/// A placeholder that is put back onto a layout gets a place of its own where the master gives none.
void placeLayoutPlaceholderAtDefault(ISlideBase *layout, VynIndividualShape *shape);
/// From a slide of the size that the built-in layouts are made for to the owner's. Either may be null.
void scaleToSlideSize(ISlideBase *owner, QPointF *position, QSizeF *size);
