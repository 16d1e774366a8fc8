#pragma once

/// Presentations can be saved as films, and shown without a window. Once, by registerParts().
void registerShows();
