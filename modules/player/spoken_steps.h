#pragma once
#include <vector>

class SlideScene;
struct PlayedStep;

/// Tells speakers who don't see the slide what the last of these steps brings.
void speakStep(const SlideScene &scene, const std::vector<PlayedStep> &played);
