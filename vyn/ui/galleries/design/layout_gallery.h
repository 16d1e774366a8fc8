#pragma once
// The layouts of the presentation as pictures: for the selected slides, or for a new one.
#include "core/app/gallery/gallery_command.h"
#include "vyn/ui/online/newslide/template_store.h"

struct ISlideBase;
struct KThumbnailInfo;

class KLayoutThumbnailModel : public KGalleryAbstractModel {
public:
    enum Kind {
        Layouts,
        WithPresets, ///< ready-made slides, too
        Compact ///< pictures alone
    };
    explicit KLayoutThumbnailModel(QObject *parent, Kind kind = Layouts);
    Kind kind() const { return m_kind; }
    /// The design of the selected slide comes first.
    bool prepareItems() override;
    void on_galleryView_show() override;
    void on_galleryView_hide() override;
    /// For galleries that stay open: other layouts, another slide.
    void follow();

private:
    const Kind m_kind;
    QVector<const void *> m_subject; ///< compared, never used
    bool m_isShown = false;
};

class KLayoutoutThumbnailItem : public KGalleryModelAbstractItem {
public:
    /// layout: null for a ready-made slide.
    KLayoutoutThumbnailItem(KLayoutThumbnailModel *model, ISlideBase *layout, const KThumbnailInfo &info);
    ISlideBase *layout() const { return m_layout; }
    const QString &presetName() const { return m_presetName; }
    /// A slide that people keep, or that a service offers.
    KLayoutoutThumbnailItem(KLayoutThumbnailModel *model, const SlideTemplate &slide);
    const SlideTemplate &slideTemplate() const { return m_template; }
    QSize sizeHint(ViewType type) const override;
    void drawContent(QPainter *painter, const QRect &rect, ViewType type) override;

private:
    bool isCompact() const
    {
        return static_cast<const KLayoutThumbnailModel *>(model())->kind() == KLayoutThumbnailModel::Compact;
    }

    ISlideBase *m_layout; ///< painted as long as the presentation has it
    QImage m_picture; ///< until the list is made anew
    QString m_presetName;
    SlideTemplate m_template;
};

/// Gives the selected slides another layout.
class KxGallerySlideLayoutCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    KxGallerySlideLayoutCommand(QObject *host, QObject *parent)
        : KxGallerySlideLayoutCommand(host, parent, KLayoutThumbnailModel::Layouts)
    {
    }
    void update() override;
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    KxGallerySlideLayoutCommand(QObject *host, QObject *parent, KLayoutThumbnailModel::Kind kind);
    void onIndexClicked(int index) override;
    virtual void applyLayout(ISlideBase *layout);
};

/// The same for narrow places.
class KxGallerySlideLayoutCommandEx : public KxGallerySlideLayoutCommand {
    Q_OBJECT
public:
    KxGallerySlideLayoutCommandEx(QObject *host, QObject *parent)
        : KxGallerySlideLayoutCommand(host, parent, KLayoutThumbnailModel::Compact)
    {
    }
};

/// Adds a slide behind the selected ones. The face does it with the layout that suits.
class KxVynNewSlidesGalleryCommandOversea : public KxGallerySlideLayoutCommand {
    Q_OBJECT
public:
    KxVynNewSlidesGalleryCommandOversea(QObject *host, QObject *parent);
    void update() override { KxGalleryCommand::update(); }

protected:
    void onIndexClicked(int index) override;
    void applyLayout(ISlideBase *layout) override;
};
