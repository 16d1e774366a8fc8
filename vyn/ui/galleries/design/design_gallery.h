#pragma once
// Designs to choose from: those that the presentation has, the last used, then all of the program and the user.
#include "core/app/gallery/preview_gallery.h"
#include "vyn/view/images/design_cache.h"

#include <QTimer>

class KVDesignTemplate;
struct IMaster;

class KxVynDesignModel : public KGalleryAbstractModel {
public:
    enum Offer { All, UsedAndBlank, Templates };
    explicit KxVynDesignModel(QObject *parent, Offer offer = All);
    bool prepareItems() override;
    /// The masters of the active presentation, in order.
    static QVector<IMaster *> masters();
    /// Null for templates and a blank design.
    IMaster *usedAt(int index) const;
    /// Null for all others.
    KVDesignTemplate *templateAt(int index) const;
    KDesignsCache &pictures() { return m_pictures; }
    /// Only where it stays open: a drop-down has no room.
    bool showsLargePreviews() const { return m_isLarge && !columns(); }
    void showLargePreviews(bool large);

private:
    /// One template for each turn of the event loop.
    void paintNext();

    const Offer m_offer;
    bool m_isLarge = false;
    KDesignsCache m_pictures; ///< of the used ones, as they were when the entries were made
    QTimer m_painting;
};

/// Gives the selected slides another design (chooseDesign).
class KxVynDesignCommand : public KPreviewGalleryCommand {
    Q_OBJECT
public:
    KxVynDesignCommand(QObject *host, QObject *parent);
    void update() override;
    void beforePopup() override;

protected:
    QString step() const override { return tr("Design"); }
    bool prepare(int index) override;
    bool isPreviewWhole() const override { return false; }
    void apply(int index) override;
    void onIndexClicked(int index) override;

private:
    void refill();

    QVector<const void *> m_subject; ///< compared, never used
    QSizeF m_size; ///< of the slides
};

/// A click begins a new presentation.
class KxNewFromTemplateCommand : public KGalleryCommand {
    Q_OBJECT
public:
    KxNewFromTemplateCommand(QObject *host, QObject *parent);
    void update() override { }
    /// On a page of its own: large, as many as there is room for.
    QWidget *createExtendedWidget(QWidget *parent) override;
    void beforePopup() override;

protected:
    void onIndexClicked(int index) override;
};

/// Makes the design of the selected slides one of the user's own.
class KxVynSaveDesignCommand : public KTriggerCommand {
    Q_OBJECT
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override;
    void onTriggered() override;
};
