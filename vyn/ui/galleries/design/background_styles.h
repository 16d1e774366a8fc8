#pragma once
// Light and dark looks of the slides: which of the theme's colours are background and text.
#include "core/app/gallery/preview_gallery.h"

struct ISlideBase;

class KxVynBackGroundStylesGalleryCommand : public KPreviewGalleryCommand {
    Q_OBJECT
public:
    KxVynBackGroundStylesGalleryCommand(QObject *host, QObject *parent);
    void update() override;
    QWidget *createExtendedWidget(QWidget *parent) override;

    /// For the masters of the selected slides. False when there is nothing to change.
    static bool applyDarkLightMode(int mode);
    /// Of one master and its layouts, inside an open step: 0 and 1 light, 2 and 3 dark.
    static void setMode(ISlideBase *master, int mode);
    /// -1 when the slide looks like none of them.
    static int findDarkLightMode(ISlideBase *slide);

protected:
    QString step() const override { return tr("Change Light or Dark Mode"); }
    void apply(int index) override { applyDarkLightMode(index); }
};
