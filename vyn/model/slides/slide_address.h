#pragma once
// How links name a slide of their own presentation: "256,3,Title", of which the first number decides.
#include <QString>

struct IPresentation;

/// Null when there is no such slide (counted from 0).
QString addressOfSlide(IPresentation *presentation, int index);
