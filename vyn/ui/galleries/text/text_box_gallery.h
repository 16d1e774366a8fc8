#pragma once
// Text boxes to insert: one of each kind, and those that people kept.
#include "core/app/gallery/gallery.h"

class KxSpecialTextBoxGalleryModel : public KGalleryAbstractModel {
public:
    explicit KxSpecialTextBoxGalleryModel(QObject *parent);
    bool prepareItems() override;
};

class KxGallerySpecialTextBoxCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    KxGallerySpecialTextBoxCommand(QObject *host, QObject *parent);
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    void onIndexClicked(int index) override;
};
