#pragma once

struct IKVynView;

/// The notes on the speaker's desk, larger or smaller by that many steps; 0: as he had them last.
void zoomPodiumComment(IKVynView *notes, int steps);
