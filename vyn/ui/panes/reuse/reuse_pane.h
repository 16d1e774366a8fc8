#pragma once
// Slides of another presentation to choose from.
#include "core/app/gallery/gallery_model.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/view/images/design_cache.h"

#include <QTimer>
#include <QWidget>

#include <functional>

class QCheckBox;
class QComboBox;
class QLabel;
struct ISlide;

class KReusedSlidesModel : public KGalleryAbstractModel {
public:
    explicit KReusedSlidesModel(QObject *parent);
    /// Null: nothing to show.
    void show(ScratchPresentation *source);
    KDesignsCache &pictures() { return m_pictures; }

private:
    /// One picture for each turn of the event loop.
    void paintNext();

    KDesignsCache m_pictures;
    QTimer m_painting;
};

class KxVynReuseSlidesPane : public QWidget {
    Q_OBJECT
public:
    explicit KxVynReuseSlidesPane(QWidget *parent);
    /// Tells the user when it can't be read.
    void open(const QString &path);

private:
    void browse();
    void fillRecent();
    void insert(const std::vector<ISlide *> &slides);
    std::vector<ISlide *> allSlides() const;

    std::unique_ptr<ScratchPresentation> m_source;
    KReusedSlidesModel m_slides;
    QComboBox *m_files;
    QLabel *m_count;
    QCheckBox *m_withDesign;
};
