#pragma once
// Flash films lie on slides as embedded files under a poster. The program of the setting "Support/FlashPlayerCommand" plays them.
#include "core/base/ptr.h"

#include <QColor>
#include <QStringList>

class KVPresentation;
class Pass;
struct ISlideBase;
namespace vynoldapi {
struct Shape;
}

bool isFlashFilm(const QString &path);
bool hasFlashPlayer();
/// False when it couldn't begin.
bool playFlashFilm(const Pass &film);

/// What lies behind everything in the film, as its first bytes tell. Invalid when it is none.
QColor backgroundOfFlashFilm(const QByteArray &film);

/// In the middle of the page, each a little further right and down, within the caller's step.
HRESULT insertFlashFilms(KVPresentation *presentation, ISlideBase *page, const QStringList &paths, std::vector<zbase::tv_stdptr<vynoldapi::Shape>> *out);
