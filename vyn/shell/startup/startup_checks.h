#pragma once

/// False: this process has nothing to do and ends.
bool runStartupChecks();

/// A picture until the first window shows; none for shows that start at once.
void startSplashScreen();
