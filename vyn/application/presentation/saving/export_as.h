#pragma once
#include "core/base/types.h"

class KVPresentation;
class QString;
struct KSaveRequest;

/// Saves as a file that nobody can open again as a presentation; the document keeps its own.
HRESULT exportAs(KVPresentation *presentation, const QString &path, const KSaveRequest &request);

/// Makes a film of the show; set by those who can.
using FilmWriter = HRESULT (*)(KVPresentation *presentation, const QString &path);
void setFilmWriter(FilmWriter writer);
