#pragma once

// What people do with the mouse needs commands, too. Once, by registerParts().

/// Motion paths are chosen and changed where they are seen.
void registerMotionPaths();
/// Sections are dragged by their headers.
void registerSectionMoves();
