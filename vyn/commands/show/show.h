#pragma once
#include "core/base/types.h"

/// Dialogs of IKShellService. Those without a note have neither object nor data.
enum ShowDialog : int {
    CustomShowsDialog = 0x8004, ///< object: KVPresentation
    SpeakerNotesDialog = 0x8003, ///< object: ISlide
    BrowseSlidesDialog = 0x8010, ///< object: SlideShowView; data: index of the slide, before and after
    SaveInkDialog = 0x8020, ///< 6 keeps, all else drops
    ShowHelpDialog = 0x8025,
    CountDownStartDialog = 0x8050,
    CountDownSettingsDialog = 0x8051,
};

struct IKPresentationInfo;
/// Asks first when there is no microphone: nobody wants to hear after an hour that nothing was recorded. firstSlide: from 1;
/// 0: that of the show.
HRESULT recordNarration(IKPresentationInfo *presentation, int firstSlide);
