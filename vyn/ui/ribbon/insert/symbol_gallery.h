#pragma once
#include "core/app/gallery/gallery_command.h"

/// A gallery whose items are typed where the caret is, by their texts.
class SymbolGalleryCommand : public KxGalleryCommand {
public:
    using KxGalleryCommand::KxGalleryCommand;

protected:
    void onIndexClicked(int index) override;
};
