#pragma once
#include "core/app/command/legacy_command.h"
#include "core/app/gallery/gallery_model.h"


/// A choice of pictures; its sub-commands follow below them as a menu.
class KGalleryCommand : public KListCommand {
    Q_OBJECT
public:
    struct StaticItem {
        QString index, text, icon, value;
    };

    Q_INVOKABLE KGalleryCommand(QObject *host, QObject *parent);

    KGalleryAbstractModel *dataSource() const { return m_model; }
    /// The command owns a model without a parent.
    void setDataSource(KGalleryAbstractModel *model);
    /// An entry that the description gives.
    virtual void addStaticItem(const StaticItem &item);

    QWidget *createPocketWidget(QWidget *parent) override;
    QWidget *createInlineWidget(QWidget *parent) override;
    QWidget *createExtendedWidget(QWidget *parent) override;
    void beforePopup() override;
    void copyProperties(KCommand *target) override;

protected Q_SLOTS:
    virtual void onIndexClicked(int index);

private:
    QPointer<KGalleryAbstractModel> m_model;
    QVector<StaticItem> m_static;
};
using KxLegacyCommandBase_KGalleryCommand = KxLegacyCommandBase<KGalleryCommand>;

/// Bound to a core command, which gets the chosen item as its argument.
class KxGalleryCommand : public KxLegacyCommandBase_KGalleryCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
public:
    Q_INVOKABLE KxGalleryCommand(QObject *host, QObject *parent);
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;
    /// The face has a core command of its own only when it is a split button.
    void onTriggered() override;

protected:
    void onIndexClicked(int index) override;
    int chosenIndex() const { return m_chosen; }

private:
    int m_chosen = -1;
};

/// Entries and their values stand in the description.
class KxStaticGalleryCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    using KxGalleryCommand::KxGalleryCommand;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
};

class KxStylesGalleryCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    using KxGalleryCommand::KxGalleryCommand;
};
