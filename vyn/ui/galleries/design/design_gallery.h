#pragma once
// Designs to choose from: those that the presentation has, then those that come with the program.
#include "core/app/gallery/preview_gallery.h"
#include "vyn/ui/galleries/design/slide_pictures.h"

struct IMaster;

class KxVynDesignModel : public KGalleryAbstractModel {
public:
    explicit KxVynDesignModel(QObject *parent);
    bool prepareItems() override;
    KSlidePictures *pictures() { return &m_pictures; }
    /// The masters of the active presentation, in order.
    static QVector<IMaster *> masters();

private:
    KSlidePictures m_pictures;
};

/// Gives the selected slides another of the presentation's designs, or their masters other colours and fonts.
class KxVynDesignCommand : public KPreviewGalleryCommand {
    Q_OBJECT
public:
    KxVynDesignCommand(QObject *host, QObject *parent);
    void update() override;

protected:
    QString step() const override { return tr("Design"); }
    void apply(int index) override;

private:
    QVector<IMaster *> m_masters; ///< compared, never used
};
