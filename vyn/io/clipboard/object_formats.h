#pragma once
// Objects on the clipboard: files of other programs that somebody copied from their documents, and links to slides.
#include "vyn/io/objects/ole_object.h"

class QMimeData;
struct IPresentation;

namespace vynMimeData {

/// The file behind what was copied. Without a name: there is none.
::EmbeddedFile objectIn(const QMimeData *data);
/// The same for that presentation. Where others may get it back, slides bring no more than if they were pasted, and no notes: people see only a picture of them.
::EmbeddedFile objectIn(const QMimeData *data, IPresentation *receiver);
/// Where the copied slide lies; without a name when it was never saved, or when there are several.
::EmbeddedFile linkIn(const QMimeData *data);
/// "LibreOffice 7.4 Spreadsheet" and the like, for people.
QString objectTypeIn(const QMimeData *data);

}
