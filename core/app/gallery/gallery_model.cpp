/*
 * Holds the items of a gallery in order, together with the current and the hovered index, and
 * draws the single items. fetchItems() has prepareItems() fill the list when it is empty or dirty.
 * Items keep their own flags and report through the model: statusChanged for one item,
 * itemsChanged when the set or its layout may differ. Clicks pass canChoose() and go out as
 * signals; making the clicked item current is a separate call, left to whoever listens.
 */
#include "core/app/gallery/gallery_model.h"

#include "core/app/command/command.h"
#include "core/app/style/draw_help.h"

#include <QApplication>
#include <QMetaMethod>
#include <QPainter>
#include <QScopedValueRollback>

namespace {

// A blank row that draws nothing and can't be chosen. The height is used as it comes; addSpacing()
// has already put it through px().
class SpacingItem : public KGalleryModelAbstractItem {
public:
    SpacingItem(int height, KGalleryAbstractModel *model)
        : KGalleryModelAbstractItem(model)
        , m_height(height)
    {
        setToNewLine(true);
    }
    QSize sizeHint(ViewType) const override { return QSize(-1, m_height); }
    void drawItem(QPainter *, const QRect &, ViewType) override { }
    bool isSelectable() const override { return false; }

private:
    int m_height;
};

}

KGalleryModelAbstractItem::KGalleryModelAbstractItem(KGalleryAbstractModel *model)
    : QObject(model)
    , m_model(model)
{
}

QSize KGalleryModelAbstractItem::sizeHint(ViewType) const
{
    const QSize icon = KQIVStyle::sizeMetric(nullptr, SizeGalleryIcon, nullptr, nullptr);
    // The text adds the height of one line but no width, so a long text doesn't widen the item.
    return QSize(icon.width(), icon.height() + (m_text.isEmpty() ? 0 : QFontMetrics(QApplication::font()).height()));
}

void KGalleryModelAbstractItem::drawItem(QPainter *painter, const QRect &rect, ViewType type)
{
    // The background comes first, so the content lies on top of it. Subclasses can replace
    // drawContent() alone and keep the frame.
    drawBackGround(painter, rect, type);
    drawContent(painter, rect, type);
}

void KGalleryModelAbstractItem::drawBackGround(QPainter *painter, const QRect &rect, ViewType)
{
    // A disabled item gets no frame, even when it is checked.
    if (m_enabled && (isHovered() || m_checked))
        drawUniformBackground(painter, rect);
}

void KGalleryModelAbstractItem::drawUniformBackground(QPainter *painter, const QRect &rect)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    // For an item both checked and hovered, the checked look wins.
    KDrawHelper::drawBackGroundPlus(painter, rect, m_checked ? c.checked : c.hover, m_checked ? c.accent : QColor(), KQIVStyle::dpiScaled(4));
}

void KGalleryModelAbstractItem::drawContent(QPainter *painter, const QRect &rect, ViewType type)
{
    KStyleOptionIconGalleryItem option;
    option.rect = rect;
    option.inlineView = type.number == ViewType::Inline;
    option.icon = m_icon;
    option.text = m_text;
    option.fontMetrics = painter->fontMetrics();
    // A disabled model greys its items without touching their own flags.
    option.state.setFlag(QStyle::State_Enabled, m_enabled && m_model->isEnable());
    QApplication::style()->drawControl(QStyle::ControlElement(ControlIconGalleryItem), &option, painter);
}

void KGalleryModelAbstractItem::setVisible(bool visible)
{
    if (visible == m_visible)
        return;
    m_visible = visible;
    // Hiding an item moves the others, so the whole set is reported rather than one status.
    Q_EMIT m_model->itemsChanged();
}

void KGalleryModelAbstractItem::setEnabled(bool enabled)
{
    if (enabled == m_enabled)
        return;
    m_enabled = enabled;
    statusChanged();
}

void KGalleryModelAbstractItem::setChecked(bool checked)
{
    if (checked == m_checked)
        return;
    m_checked = checked;
    statusChanged();
}

bool KGalleryModelAbstractItem::isHovered() const
{
    // With nothing hovered the index is -1 and element() gives null, which equals no item.
    return m_model->element(m_model->hoveredIndex()) == this;
}

void KGalleryModelAbstractItem::statusChanged()
{
    // Listeners get -1 if the item is no longer in the list.
    Q_EMIT m_model->statusChanged(m_model->indexOf(this));
}

KGalleryModelTitleItem::KGalleryModelTitleItem(const QString &text, KGalleryAbstractModel *model)
    : KGalleryModelAbstractItem(model)
{
    setText(text);
    setToNewLine(true);
}

QSize KGalleryModelTitleItem::sizeHint(ViewType) const
{
    return QSize(-1, QFontMetrics(QApplication::font()).height() + px(8));
}

void KGalleryModelTitleItem::drawItem(QPainter *painter, const QRect &rect, ViewType)
{
    QFont font = painter->font();
    font.setWeight(QFont::DemiBold);
    painter->save();
    painter->setFont(font);
    KDrawHelpFunc::drawColorText(
        painter, rect.adjusted(px(3), 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, text(), KAppSkin::instance()->color(QStringLiteral("KGalleryModelTitleItem"), QStringLiteral("text"), KAppSkin::instance()->colors().secondary));
    painter->restore();
}

KGalleryModelButtonItem::KGalleryModelButtonItem(const QString &text, KGalleryAbstractModel *model)
    : KGalleryModelAbstractItem(model)
{
    setText(text);
    setToNewLine(true);
}

QSize KGalleryModelButtonItem::sizeHint(ViewType) const
{
    return QSize(-1, px(26));
}

void KGalleryModelButtonItem::drawContent(QPainter *painter, const QRect &rect, ViewType)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    int left = px(6);
    if (!icon().isNull()) {
        // In an unscaled row from 0 to 25, center().y() is 12, so the icon covers 5 to 20 with
        // five pixels free on both sides. Without the + 1 it would sit one pixel too high.
        icon().paint(painter, QRect(rect.left() + left, rect.center().y() - px(8) + 1, px(16), px(16)), Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
        left += px(22);
    }
    KDrawHelpFunc::drawColorText(painter, rect.adjusted(left, 0, -px(4), 0), Qt::AlignVCenter | Qt::AlignLeft, text(), isEnabled() ? c.text : c.disabled);
}

KxStaticGalleryModelItem::KxStaticGalleryModelItem(KGalleryAbstractModel *model, const QString &index, const QString &value)
    : KGalleryModelAbstractItem(model)
    , m_index(index)
    , m_value(value)
{
}

KGalleryAbstractModel::KGalleryAbstractModel(IKApplication *application, QObject *parent)
    : QObject(parent)
    , m_application(application)
{
}

KGalleryAbstractModel::~KGalleryAbstractModel() = default;

int KGalleryAbstractModel::indexOf(const KGalleryModelAbstractItem *item) const
{
    return m_items.indexOf(const_cast<KGalleryModelAbstractItem *>(item));
}

void KGalleryAbstractModel::addElement(KGalleryModelAbstractItem *item)
{
    insertElement(m_items.size(), item);
}

void KGalleryAbstractModel::insertElement(int index, KGalleryModelAbstractItem *item)
{
    if (!item)
        return;
    // The model becomes the owner, whatever parent the item had before.
    item->setParent(this);
    const int at = qBound(0, index, m_items.size());
    m_items.insert(at, item);
    // Keeps the current index on the same item: with 2 current, inserting at 1 or 2 makes it 3,
    // inserting at 3 leaves it. A current index of -1 stays, because the position is at least 0.
    if (m_current >= at)
        ++m_current;
    m_hovered = -1;
    Q_EMIT itemsChanged();
}

void KGalleryAbstractModel::removeElement(int index, bool deleteIt)
{
    if (index < 0 || index >= m_items.size())
        return;
    KGalleryModelAbstractItem *item = m_items.takeAt(index);
    // With 2 current, removing 2 gives -1, removing 0 gives 1, and removing 3 changes nothing.
    if (m_current == index)
        m_current = -1;
    else if (m_current > index)
        --m_current;
    m_hovered = -1;
    // An item that isn't deleted still has the model as its parent, and dies with it unless the
    // caller gives it another.
    if (deleteIt)
        delete item;
    Q_EMIT itemsChanged();
}

void KGalleryAbstractModel::addHeader(const QString &text)
{
    addElement(new KGalleryModelTitleItem(text, this));
}

void KGalleryAbstractModel::addSpacing(int height)
{
    addElement(new SpacingItem(px(height), this));
}

void KGalleryAbstractModel::clear()
{
    // The list is emptied before the items are deleted, so code that looks at the model meanwhile
    // finds no dangling pointers.
    const QVector<KGalleryModelAbstractItem *> items = std::exchange(m_items, {});
    m_current = m_hovered = -1;
    m_dirty = true;
    qDeleteAll(items);
    Q_EMIT itemsChanged();
}

void KGalleryAbstractModel::fetchItems()
{
    // Views ask for the rest as soon as there is a first item.
    if (m_fetches || (!m_dirty && !m_items.isEmpty()))
        return;
    // prepareItems() may clear and add, and each of those emits itemsChanged. A listener that
    // calls back into here would start the filling again; the guard turns it away.
    const QScopedValueRollback<bool> guard(m_fetches, true);
    // Assigned after the call, because a clear() inside prepareItems() sets the mark again.
    m_dirty = !prepareItems();
}

void KGalleryAbstractModel::changed()
{
    Q_EMIT itemsChanged();
}

void KGalleryAbstractModel::setCurrentIndex(int index)
{
    if (index < 0 || index >= m_items.size())
        index = -1;
    if (KGalleryModelAbstractItem *before = element(m_current); before && m_current != index)
        before->setChecked(false);
    // Done even when the index stays the same, so an item unchecked directly through setChecked()
    // gets its mark back.
    if (KGalleryModelAbstractItem *now = element(index))
        now->setChecked(true);
    if (index == m_current)
        return;
    m_current = index;
    Q_EMIT currentIndexChanged(index);
}

bool KGalleryAbstractModel::canChoose(int index) const
{
    const KGalleryModelAbstractItem *item = element(index);
    return item && item->isSelectable() && item->isEnabled() && isEnable();
}

bool KGalleryAbstractModel::clickIndex(int index)
{
    if (!canChoose(index))
        return false;
    Q_EMIT indexClicked(index);
    return true;
}

bool KGalleryAbstractModel::doubleClickIndex(int index)
{
    if (!canChoose(index) || !isSignalConnected(QMetaMethod::fromSignal(&KGalleryAbstractModel::indexDblClicked)))
        return false;
    Q_EMIT indexDblClicked(index);
    return true;
}

void KGalleryAbstractModel::hoverIndex(int index)
{
    if (index == m_hovered)
        return;
    // The new index is stored before the signals go out, because isHovered() reads it while
    // listeners repaint. The old and the new item are both reported; either index may be -1.
    const int before = std::exchange(m_hovered, index);
    Q_EMIT statusChanged(before);
    Q_EMIT statusChanged(index);
    Q_EMIT indexHovered(index);
}

void KGalleryAbstractModel::copyProperty(KGalleryAbstractModel *other)
{
    // Just the column count is taken over; items and current index stay as they are.
    if (other)
        m_columns = other->m_columns;
}

void KGalleryAbstractModel::resetDeviceDependentResources()
{
    // clear() also marks the model dirty, so fetchItems() builds the items afresh. The current
    // index is -1 after clear().
    clear();
    fetchItems();
}

QColor KGalleryAbstractModel::getBackColor(bool, bool) const
{
    return KAppSkin::instance()->color(QStringLiteral("KGalleryModel"), QStringLiteral("background"), KAppSkin::instance()->colors().surface);
}
