#pragma once
// Slides of another presentation to choose from.
#include "core/app/gallery/gallery_model.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/view/images/design_cache.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

#include <map>
#include <memory>

class QCheckBox;
class QComboBox;
class QLabel;
class KScrollGalleryView;
struct ISlide;

class KVynReuseSlidesListModel : public KGalleryAbstractModel {
public:
    explicit KVynReuseSlidesListModel(QObject *parent);
    /// Null: nothing to show.
    void show(OpenFreePresentationFileHelper *source);
    KDesignsCache &pictures() { return m_pictures; }

private:
    /// One picture for each turn of the event loop.
    void paintNext();

    KDesignsCache m_pictures;
    QTimer m_painting;
};

/// Each document window has a presentation of its own to take slides from, and remembers whether the pane stands beside it.
class KxVynReuseSlidesPane : public QWidget {
    Q_OBJECT
public:
    explicit KxVynReuseSlidesPane(QWidget *parent);
    /// Tells the user when it can't be read.
    void open(const QString &path);
    /// Shows what belongs to a document window, which may be null. wasShown: how the pane stood beside the last one. True when
    /// it stood beside this one.
    bool follow(QObject *window, bool wasShown);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Source {
        std::shared_ptr<OpenFreePresentationFileHelper> presentation; ///< with other windows that show the same file
        QString path, typed; ///< typed: not opened yet
        QDateTime saved; ///< the file, as it was read
        bool isShown = false;
    };
    void browse();
    void fillRecent();
    void showSource();
    /// False: somebody saved the file since it was read. People are told, and see its newer slides.
    bool isCurrent();
    void insert(const std::vector<ISlide *> &slides);
    std::vector<ISlide *> allSlides() const;

    std::map<QObject *, Source> m_sources;
    QObject *m_window = nullptr; ///< compared, never used
    KVynReuseSlidesListModel m_slides;
    QComboBox *m_files;
    QLabel *m_count, *m_nothing;
    KScrollGalleryView *m_list;
    QCheckBox *m_withDesign;
    QElapsedTimer m_sinceClick;
    int m_clicked = -1;
};
