#pragma once
#include <vector>

namespace drawing {
class AbstractShape;
}

class SlideScene;
struct PlayedStep;

/// Tells speakers who don't see the slide what the last of these steps brings.
void speakStep(const SlideScene &scene, const std::vector<PlayedStep> &played);
/// That a step was taken back, so that `count` are left.
void speakStepsLeft(const SlideScene &scene, int count);
/// change: "Play", "Pause" or "Stop".
void speakMedium(drawing::AbstractShape *medium, const char *change);
