#pragma once

/// By these numbers whoever opens them knows them.
enum FormatDialog : int {
    WordArtTextDialog = 20482,
    FormatShapeDialog = 20624,
    FillEffectsDialog = 20627,
    BackgroundDialog = 32770,
    LineSpacingDialog = 32775,
    TypographyDialog = 32791,
    LineBreakDialog = 32792,
    BulletsNumberingDialog = 32793, ///< user data: the kind of list whose page is in front
    FormatTableDialog = 32796, ///< user data: which page is in front, such as "setCurrentWidget(fill)"
    CompressPicturesDialog = 32830, ///< user data: PictureCompression, which gets what people chose
};
