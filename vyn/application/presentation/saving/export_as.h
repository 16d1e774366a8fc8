#pragma once
#include "vyn/application/gate/handed_on.h"

class KVPresentation;
class QString;
struct KSaveRequest;

/// Saves as a file that nobody can open again as a presentation; the document keeps its own.
HRESULT exportAs(KVPresentation *presentation, const QString &path, const KSaveRequest &request);

/// What such a file holds of linked ones.
HandedOn handedOnAs(int format);

/// Makes a film of the show; set by those who can.
using FilmWriter = HRESULT (*)(KVPresentation *presentation, const QString &path);
void setFilmWriter(FilmWriter writer);
