#pragma once

/// What people chose in the settings of their desktop. Not every one tells it by its palette, too.
bool desktopPrefersDark();
bool desktopWantsContrast();
