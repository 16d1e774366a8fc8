/*
 * The command creates the model, has it refilled at each opening and turns a click on an entry
 * into a signature on the slide.
 */
#pragma once
// The signatures that people keep, to put onto slides.
#include "core/app/gallery/gallery.h"

class KSignatureModel : public KGalleryAbstractModel {
public:
    explicit KSignatureModel(QObject *parent);
    bool prepareItems() override;
};

class KxVynSignatureCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    KxVynSignatureCommand(QObject *host, QObject *parent);
    void update() override;
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    void onIndexClicked(int index) override;
};
