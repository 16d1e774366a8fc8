/*
 * Binds a gallery model to a command. A click reaches the command as the model's indexClicked
 * signal and ends in the virtual onIndexClicked(), which in the plain command marks the item as
 * current and triggers. The variant for core commands keeps the index instead, hands it out
 * through Get() and leaves the marking to zavUpdate(), so the mark follows the state of the
 * target.
 */
#include "core/app/gallery/gallery_command.h"

#include "core/app/application/application.h"
#include "core/app/gallery/gallery_view.h"


KGalleryCommand::KGalleryCommand(QObject *host, QObject *parent)
    : KListCommand(host, parent)
{
}

void KGalleryCommand::setDataSource(KGalleryAbstractModel *model)
{
    if (model == m_model)
        return;
    // The former model is disconnected but not deleted; if this command is its parent, it lives on
    // as a child.
    if (m_model)
        disconnect(m_model, nullptr, this, nullptr);
    m_model = model;
    if (!model)
        return;
    if (!model->parent())
        model->setParent(this);
    connect(model, &KGalleryAbstractModel::indexClicked, this, &KGalleryCommand::onIndexClicked);
}

void KGalleryCommand::addStaticItem(const StaticItem &item)
{
    if (!m_model)
        setDataSource(new KGalleryAbstractModel(KxApplication::coreApplication(), this));
    m_static.append(item);
    auto *entry = new KxStaticGalleryModelItem(m_model, item.index, item.value);
    entry->setText(item.text);
    entry->setDetail(item.text);
    if (!item.icon.isEmpty())
        entry->setIcon(KApplication::loadIcon(item.icon));
    m_model->addElement(entry);
    // A new model starts dirty. With the mark cleared and an entry present, fetchItems() returns
    // without calling prepareItems().
    m_model->setDirty(false);
}

QWidget *KGalleryCommand::createPocketWidget(QWidget *parent)
{
    return KListCommand::createPocketWidget(parent);
}

QWidget *KGalleryCommand::createInlineWidget(QWidget *parent)
{
    return new KGalleryInline(this, parent);
}

QWidget *KGalleryCommand::createExtendedWidget(QWidget *parent)
{
    return new KGallery(this, parent);
}

void KGalleryCommand::beforePopup()
{
    KListCommand::beforePopup();
    instantUpdate();
}

void KGalleryCommand::copyProperties(KCommand *target)
{
    KListCommand::copyProperties(target);
    auto *gallery = qobject_cast<KGalleryCommand *>(target);
    if (!gallery)
        return;
    if (m_model && gallery->m_model)
        gallery->m_model->copyProperty(m_model);
    // Entries go only to a target that has none, so copying twice doesn't double them.
    if (gallery->m_static.isEmpty()) {
        for (const StaticItem &item : m_static)
            gallery->addStaticItem(item);
    }
}

void KGalleryCommand::onIndexClicked(int index)
{
    if (m_model)
        m_model->setCurrentIndex(index);
    trigger();
}

KxGalleryCommand::KxGalleryCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KGalleryCommand(host, parent)
{
}

HRESULT KxGalleryCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    return answerNumber(code, m_chosen, out);
}

void KxGalleryCommand::zavUpdate(IActionTarget *target)
{
    if (!dataSource())
        return;
    // With -1, or an index beyond the items, no item stays checked.
    const int index = askNumber(target, StateIndex, -1);
    dataSource()->setCurrentIndex(index);
}

void KxGalleryCommand::onIndexClicked(int index)
{
    // Stored before click(), so that Get() answers with the new index from then on.
    m_chosen = index;
    click();
}

void KxGalleryCommand::onTriggered()
{
    if (referenceCommand())
        KListCommand::onTriggered();
    else
        click();
}

HRESULT KxStaticGalleryCommand::Get(const GUID *group, ULONG code, void *in, void *out)
{
    const auto *item = dataSource() ? qobject_cast<KxStaticGalleryModelItem *>(dataSource()->element(chosenIndex())) : nullptr;
    if (!out || !item || item->value().isEmpty())
        return KxGalleryCommand::Get(group, code, in, out);
    // Base 0 reads prefixes as C does: "0x1F" gives 31 and "12" gives 12.
    return answerNumber(code, item->value().toInt(nullptr, 0), out);
}
