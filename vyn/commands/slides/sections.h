#pragma once
// Sections are added, named, moved and removed, and opened and closed in the list of slides.

/// The dialog that names a section. Its object are the section properties, its user data points to the section's number.
constexpr int RenameSectionDialog = 32824;
