#pragma once

/// Motion paths are chosen and changed where they are seen. Once, by registerParts().
void registerMotionPaths();
