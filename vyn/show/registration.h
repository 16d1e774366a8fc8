#pragma once

/// Presentations can be saved as films. Once, by registerParts().
void registerFilmWriter();
