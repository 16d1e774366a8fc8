#pragma once
#include "core/base/types.h"

#include <QVector>

class KVPresentation;
class QString;

/// Saves as a file that nobody can open again as a presentation; the document keeps its own. Pictures come into a folder
/// named like the file. A single slide (counted from 0) gives a single picture under that name.
/// NotHandled when the format is one of presentations.
HRESULT exportAs(KVPresentation *presentation, const QString &path, int format, int onlySlide = -1);
/// Scripts name some types that nobody writes here, by number or by the name's ending.
bool isUnwrittenType(const QString &path, int scriptType);

/// Makes a film of the show; set by those who can.
using FilmWriter = HRESULT (*)(KVPresentation *presentation, const QString &path);
void setFilmWriter(FilmWriter writer);
