#pragma once

/// By these numbers whoever opens them knows them.
enum FormatDialog : int {
    WordArtTextDialog = 20482,
    FormatShapeDialog = 20624,
    FillEffectsDialog = 20627,
    BackgroundDialog = 32770,
    FormatTableDialog = 32796, ///< user data: which page is in front, such as "setCurrentWidget(fill)"
};
