#pragma once
// Text boxes to insert: one of each kind, and those that people kept.
#include "core/app/gallery/gallery.h"

class KxSpecialTextBoxGalleryModel : public KGalleryAbstractModel {
public:
    explicit KxSpecialTextBoxGalleryModel(QObject *parent);
    bool prepareItems() override;
    bool clickIndex(int index) override;
    bool isVertical() const { return m_isVertical; }

private:
    bool m_isVertical = false; ///< which of the default ones are shown
};

class KxGallerySpecialTextBoxCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    KxGallerySpecialTextBoxCommand(QObject *host, QObject *parent);
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    void onIndexClicked(int index) override;
};
