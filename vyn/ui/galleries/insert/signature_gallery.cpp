/*
 * Fills a two-column gallery with the picture files that signatures::all() lists and inserts the
 * one that is clicked. Each opening marks the model as stale, so that prepareItems() lists the
 * files anew. An entry carries its file path, which serves drawing, inserting and deleting alike.
 */
#include "vyn/ui/galleries/insert/signature_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/insert/signatures.h"
#include "vyn/model/slides/slide_base.h"

#include <QFile>
#include <QPainter>

namespace {

const KCommandRegistration<KxVynSignatureCommand, KxMainWindow> gallery(u"KxVynSignatureCommand");

class SignatureItem : public KGalleryModelAbstractItem {
public:
    SignatureItem(KGalleryAbstractModel *model, const QString &path)
        : KGalleryModelAbstractItem(model)
        , path(path)
        , m_picture(path)
    {
        setHSpace(px(8));
        setVSpace(px(8));
    }
    QSize sizeHint(ViewType) const override { return { px(160), px(64) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QRect place = rect.adjusted(px(4), px(4), -px(4), -px(4));
        // White whatever the skin is, so transparent parts of a picture look as on paper.
        painter->fillRect(place, Qt::white);
        // Fitted without distortion: with px() at one to one and a place of 152 by 56, the limit
        // is 144 by 48, and a picture of 400 by 100 becomes 144 by 36.
        QRect picture({}, m_picture.size().scaled(place.size() - QSize(px(8), px(8)), Qt::KeepAspectRatio));
        picture.moveCenter(place.center());
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        painter->drawPixmap(picture, m_picture);
    }

    const QString path;

private:
    const QPixmap m_picture;
};

/// In the menu of an item.
class RemoveSignature : public KTriggerCommand {
public:
    explicit RemoveSignature(SignatureItem *item)
        : KTriggerCommand(KxApplication::findRelativeMainWindowX(item->model()), item)
        , m_item(item)
    {
        setText(KxVynSignatureCommand::tr("Delete"));
    }
    // The entry is hidden only if the file is really gone; when removing fails, it stays in view
    // and can be tried again.
    void onTriggered() override
    {
        // The gallery is still open, and this belongs to the item.
        m_item->setVisible(!QFile::remove(m_item->path));
        m_item->model()->changed();
    }

private:
    // Not owned. The item is the parent of this command.
    SignatureItem *m_item;
};

}

KSignatureModel::KSignatureModel(QObject *parent)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
{
    setColumns(2);
}

bool KSignatureModel::prepareItems()
{
    // The model may be filled again after setDirty(), so the old entries go first.
    clear();
    if (signatures::all().isEmpty())
        addHeader(KxVynSignatureCommand::tr("No signatures yet"));
    for (const QString &path : signatures::all()) {
        auto *item = new SignatureItem(this, path);
        auto *menu = new KListCommand(KxApplication::findRelativeMainWindowX(this), item);
        menu->addSubCommand(new RemoveSignature(item));
        item->setContextMenuCommand(menu);
        addElement(item);
    }
    return true;
}

KxVynSignatureCommand::KxVynSignatureCommand(QObject *host, QObject *parent)
    : KxGalleryCommand(host, parent)
{
    setDataSource(new KSignatureModel(this));
}

void KxVynSignatureCommand::update()
{
    setEnabled(takesNewObjects());
}

QWidget *KxVynSignatureCommand::createExtendedWidget(QWidget *parent)
{
    // Files may have come or gone since the last opening.
    dataSource()->setDirty();
    return KxGalleryCommand::createExtendedWidget(parent);
}

void KxVynSignatureCommand::onIndexClicked(int index)
{
    // An element of another kind gives null here, and nothing is inserted.
    if (const auto *item = dynamic_cast<SignatureItem *>(dataSource()->element(index)))
        signatures::insert(item->path);
}
