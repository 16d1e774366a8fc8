/*
 * Gets the preview of a medium from the player module, which is loaded on first use, and hands its
 * ownership to the caller.
 */
#include "vyn/automation/shapes/media/media_preview.h"

#include "core/base/module_loader.h"

std::unique_ptr<IMediaPreview> previewMedium(IKExObjAtom *medium, const QString &folder, QWidget *parent)
{
    // Stays loaded: previews are made of its code.
    static KModule player(QStringLiteral("player"));
    auto *make = player.load() ? player.resolve<MediaPreviewEntry>("_pl_MediaPreview") : nullptr;
    return std::unique_ptr<IMediaPreview>(make ? make(medium, &folder, parent) : nullptr);
}
