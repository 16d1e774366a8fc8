#pragma once
#include "core/base/types.h"

class KVPresentation;
class QString;
struct KSaveRequest;
struct PictureRequest;

/// Saves as a file that nobody can open again as a presentation; the document keeps its own.
HRESULT exportAs(KVPresentation *presentation, const QString &path, const KSaveRequest &request);

/// All slides: those of "talk.png" go into the folder "talk".
PictureRequest picturesFor(KVPresentation *presentation, const QString &path, int format);

/// Makes a film of the show; set by those who can.
using FilmWriter = HRESULT (*)(KVPresentation *presentation, const QString &path);
void setFilmWriter(FilmWriter writer);
