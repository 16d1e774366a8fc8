#pragma once
#include "vyn/show/video/show_video.h"

/// Makes it while people work on. False when it can't begin; problem tells why, and where a recorded voice is kept.
bool startFilm(KVPresentation *presentation, const VideoRequest &request, QString *problem);
/// For the process that does it.
void registerFilmMaker();
