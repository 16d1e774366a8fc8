/*
 * Keeps the items of one gallery model in numbered groups and builds the colour box out of them. A
 * group inserts its items by its number, so the order in which groups are constructed decides
 * their order in the list, whenever they are filled. A choice in the list arrives in itemChosen(),
 * which finds the group, lets the base class handle the choice and then emits the group's signal.
 * The colour box first turns the item into m_color, from which the default face, the tick in the
 * popup and the spoken text are derived.
 */
#include "core/app/gallery/color_combo.h"

#include "core/app/application/application.h"
#include "core/app/command/format_helper.h"
#include "core/app/gallery/color_snapper.h"
#include "core/app/style/draw_help.h"

#include <QEventLoop>
#include <QGuiApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

// The model itself carries the number of groups made on it, so groups created in different places
// count on from each other. An unset property reads as 0, which gives the first group the number 1
// and the next one 2.
KGalleryGroup::KGalleryGroup(KGalleryAbstractModel *model, bool separated)
    : QObject(model)
    , m_model(model)
    , m_order(model->property("groupCount").toInt() + 1)
{
    model->setProperty("groupCount", m_order);
    model->setDirty(false);
    if (separated) {
        m_separator = new KxSeparatorItem(model);
        m_separator->setGroupIndex(m_order);
        model->addElement(m_separator);
    }
}

int KGalleryGroup::indexOf(const KGalleryModelAbstractItem *item) const
{
    for (int i = 0; i < m_items.size(); ++i) {
        if (m_items[i] == item)
            return i;
    }
    return -1;
}

// Searches back from the end, past the items of later groups. With the group numbers 1, 1, 3 in
// the model, group 2 gets index 2 and group 3 gets index 3. This holds as long as the model stays
// sorted by group number.
int KGalleryGroup::place() const
{
    int at = m_model->count();
    while (at > 0 && m_model->element(at - 1)->groupIndex() > m_order)
        --at;
    return at;
}

void KGalleryGroup::pushItem(KGalleryModelAbstractItem *item)
{
    item->setGroupIndex(m_order);
    item->setVisible(m_visible);
    // The first item breaks the line, so a group doesn't continue the row of the one before it.
    if (m_items.isEmpty())
        item->setToNewLine(true);
    m_model->insertElement(place(), item);
    m_items.append(item);
}

void KGalleryGroup::popItem()
{
    if (m_items.isEmpty())
        return;
    m_model->removeElement(m_model->indexOf(m_items.takeFirst()));
    // The line break left with the removed item, so the new first one takes it over.
    if (!m_items.isEmpty())
        m_items.first()->setToNewLine(true);
}

// The separator isn't in m_items and stays. Afterwards count() is 0, so the rows of a colour group
// start afresh.
void KGalleryGroup::clear()
{
    while (!m_items.isEmpty())
        popItem();
}

void KGalleryGroup::setVisible(bool visible)
{
    // Remembered for items that are added later: pushItem() hands it on to them.
    m_visible = visible;
    if (m_separator)
        m_separator->setVisible(visible);
    for (const auto &item : m_items)
        item->setVisible(visible);
}

bool KGalleryGroup::isChecked(int index) const
{
    // The tick is the current index of the whole model, so two groups can't have one at the same
    // time. An index out of range gives a null item and counts as unchecked.
    return item(index) && m_model->currentIndex() == m_model->indexOf(item(index));
}

// Unchecking clears the current index of the gallery. Unchecking an item that isn't the current
// one returns early, so it can't take away the tick of another group.
void KGalleryGroup::setChecked(int index, bool checked, bool notify)
{
    if (!item(index) || checked == isChecked(index))
        return;
    m_model->setCurrentIndex(checked ? m_model->indexOf(item(index)) : -1);
    if (checked && notify)
        Q_EMIT itemClick(item(index));
}

bool KGalleryGroup::paintItem(QPainter *painter, const QRect &rect, int index)
{
    if (!item(index))
        return false;
    item(index)->drawContent(painter, rect, {});
    return true;
}

namespace {

/// The face of a box: what the drawer or the item's group paints there.
class GroupLineWidget : public KGalleryComboBoxLineWidget {
public:
    using KGalleryComboBoxLineWidget::KGalleryComboBoxLineWidget;

protected:
    // Tries the drawer first, then the group of the current item, and leaves the rest to the base
    // class.
    void paintEvent(QPaintEvent *event) override
    {
        QPainter painter(this);
        const auto *box = static_cast<KGalleryGroupCombobox *>(m_box);
        if (box->editFieldDraw() && box->editFieldDraw()->drawEditField(m_box, &painter, rect()))
            return;
        KGalleryModelAbstractItem *item = m_box->model() ? m_box->model()->element(m_box->currentIndex()) : nullptr;
        const KGalleryGroup *group = box->groupOf(item);
        if (group && const_cast<KGalleryGroup *>(group)->paintItem(&painter, rect(), group->indexOf(item)))
            return;
        // A widget can have just one active painter at a time, so this one ends before the base
        // class paints.
        painter.end();
        KGalleryComboBoxLineWidget::paintEvent(event);
    }
};

}

KGalleryGroupCombobox::KGalleryGroupCombobox(QWidget *parent, bool)
    : KGalleryComboBox(parent)
{
    setModel(new KGalleryAbstractModel(nullptr, this));
    model()->setDirty(false);
    setLineWidget(new GroupLineWidget(this));
}

void KGalleryGroupCombobox::addGroup(KGalleryGroup *group, int rows)
{
    m_groups.append(group);
    // The limit belongs to the whole box: the last group added with rows above 0 sets it, and 0
    // leaves it as it was.
    if (rows > 0)
        setMaxViewNum(rows);
}

KGalleryGroup *KGalleryGroupCombobox::groupOf(const KGalleryModelAbstractItem *item) const
{
    for (KGalleryGroup *group : m_groups) {
        // Without the test for null, a null item would match an entry whose item was deleted,
        // because a QPointer then reads as null too.
        if (item && group->indexOf(item) >= 0)
            return group;
    }
    return nullptr;
}

void KGalleryGroupCombobox::setEditFieldDraw(KxCustomComboEditFieldDraw *draw)
{
    m_draw = draw;
    lineWidget()->update();
}

void KGalleryGroupCombobox::itemChosen(int index)
{
    // Looked up before the base class acts, while the index still refers to the list that was
    // clicked.
    KGalleryModelAbstractItem *item = model()->element(index);
    KGalleryGroup *group = groupOf(item);
    KGalleryComboBox::itemChosen(index);
    if (group)
        Q_EMIT group->itemClick(item);
}

void KColorGroup::addColor(const KThemeColorItem &color, const QString &tip)
{
    auto *item = new KxColorItem(model());
    item->setColor(color);
    item->setDetail(tip.isEmpty() ? color.toQColor().name() : tip);
    item->setHSpace(px(3));
    item->setVSpace(px(3));
    // count() doesn't include this swatch yet, so the 1st, 11th and 21st begin a row, in step with
    // the ten columns of KColorCtrl.
    item->setToNewLine(count() % 10 == 0);
    pushItem(item);
}

// Compares the stored colour and also the one shown, so a theme colour is found by a plain colour
// that looks the same. The first match wins.
int KColorGroup::indexOfColor(const KThemeColorItem &color) const
{
    const QColor shown = color.toQColor();
    for (int i = 0; i < count(); ++i) {
        const auto *swatch = qobject_cast<KxColorItem *>(item(i));
        if (swatch && shown.isValid() && (swatch->getColor() == color || swatch->getColor().toQColor() == shown))
            return i;
    }
    return -1;
}

KColorCtrl::KColorCtrl(QWidget *parent)
    : KGalleryGroupCombobox(parent)
{
    model()->setColumns(10);
    makeGroups();
}

// The order of construction gives the numbers 1 to 7: automatic, scheme, palette, extra, more,
// effect, snapper. The extra group is still empty here, but its number keeps its place between the
// palette and the buttons until showPopup() fills it.
void KColorCtrl::makeGroups()
{
    const auto button = [this](const QString &text) {
        auto *group = new KGalleryGroup(model());
        group->pushItem(new KGalleryModelButtonItem(text, model()));
        addGroup(group);
        return group;
    };
    m_auto = new KGalleryGroup(model());
    m_auto->pushItem(new KxAutoColorItem(model()));
    addGroup(m_auto);
    for (KColorGroup **group : { &m_scheme, &m_palette, &m_extra }) {
        *group = new KColorGroup(model());
        addGroup(*group);
    }
    KxColorModel::forEachThemeColor([this](const KThemeColorItem &color, const QString &name) { m_scheme->addColor(color, name); });
    KxColorModel::forEachStandardColor([this](const KThemeColorItem &color, const QString &name) { m_palette->addColor(color, name); });
    m_more = button(KxColorModel::tr("More Colors..."));
    m_effect = button(KxColorModel::tr("Fill Effects..."));
    m_snapper = button(KxColorModel::tr("Pick from Screen"));
    m_effect->setVisible(false);
    m_snapper->setVisible(false);
}

KColorCombobox::KColorCombobox(QWidget *parent)
    : KColorCtrl(parent)
{
    setEditFieldDraw(KxColorRectDraw::instance());
    setMaxViewNum(20);
    setPopupWidth(px(232));
}

void KColorCombobox::init(KxCustomComboEditFieldDraw *draw, bool, bool)
{
    // Null brings back the shared colour rectangle.
    setEditFieldDraw(draw ? draw : KxColorRectDraw::instance());
}

QString KColorCombobox::spokenValue() const
{
    for (const KColorGroup *group : { m_scheme, m_palette, m_extra }) {
        if (const int index = group->indexOfColor(m_color); index >= 0)
            return group->item(index)->spokenName();
    }
    return m_color.toQColor().name();
}

bool KColorCombobox::setCurrentColor(const KThemeColorItem &color, bool notify, bool)
{
    // Whether the colour is automatic counts as well: going from an automatic black to a picked
    // black is a change, though both look the same.
    if (color == m_color && color.isAutoColor() == m_color.isAutoColor()) {
        if (notify)
            Q_EMIT sameColorSet(m_color.toQColor());
        return false;
    }
    // Stored before the signal goes out, so receivers already read the new value from
    // currentColor().
    m_color = color;
    lineWidget()->update();
    if (notify)
        Q_EMIT currentColorChanged(m_color);
    return true;
}

// Sends no signal. The drawer shows an empty face for a colour that isn't valid.
void KColorCombobox::setMixed()
{
    m_color = KThemeColorItem();
    lineWidget()->update();
}

void KColorCombobox::showPopup()
{
    constexpr int Most = 10;
    // Those that somebody took for this presentation, the latest first.
    if (IExtraColors *extra = KxFormatGetter::active().getPresentationExtraColors()) {
        // Rebuilt at each opening from a list that counts from 1. Without such a list the group
        // keeps what it had.
        m_extra->clear();
        for (int i = 1; i <= extra->Count() && m_extra->count() < Most; ++i)
            m_extra->addColor(extra->Item(i), {});
    }
    model()->clearSelectStatus();
    // The same colour can stand in several groups, but the gallery has one current item. Stopping
    // at the first match keeps a later group from taking the tick away.
    for (KColorGroup *group : { m_scheme, m_palette, m_extra }) {
        const int index = m_color.isAutoColor() ? -1 : group->indexOfColor(m_color);
        if (index >= 0) {
            group->setChecked(index, true);
            break;
        }
    }
    if (m_color.isAutoColor())
        m_auto->setChecked(0, true);
    KColorCtrl::showPopup();
}

void KColorCombobox::itemChosen(int index)
{
    KGalleryModelAbstractItem *item = model()->element(index);
    const KGalleryGroup *group = groupOf(item);
    if (const auto *swatch = qobject_cast<KxColorItem *>(item)) {
        setCurrentColor(swatch->getColor(), true);
    } else if (const auto *automatic = qobject_cast<KxAutoColorItem *>(item)) {
        setCurrentColor(automatic->getColor(), true);
    } else if (group == m_more) {
        QColor color = m_color.toQColor();
        if (KxApplication::getColor(&color, KxColorModel::tr("Colors"), false)) {
            IExtraColors *extra = KxFormatGetter::active().getPresentationExtraColors();
            // Colours that the extra or standard group already shows aren't added again. The
            // scheme group isn't asked, so a theme colour of the same look doesn't prevent it.
            if (extra && m_extra->indexOfColor(color) < 0 && m_palette->indexOfColor(color) < 0)
                extra->Add(color);
            setCurrentColor(color, true);
        }
    } else if (group == m_snapper) {
        // exec() blocks here until the user has clicked or given up; giving up leaves the colour
        // as it was.
        KxColorSnapperWidget snapper;
        if (snapper.exec())
            setCurrentColor(snapper.getSnappedColor(), true);
    }
    // Comes last, so whoever receives itemClick finds currentColor() up to date. For the fill
    // effects button this signal is all that happens beyond the base class.
    KColorCtrl::itemChosen(index);
}

KxColorRectDraw *KxColorRectDraw::instance()
{
    // One object serves all boxes. They store a plain pointer to it and don't own it.
    static KxColorRectDraw draw;
    return &draw;
}

bool KxColorRectDraw::drawEditField(KGalleryComboBox *box, QPainter *painter, const QRect &rect)
{
    // Any other kind of box gives null here. The early return below then yields false, and that
    // box paints its own face.
    const auto *colors = qobject_cast<KColorCombobox *>(box);
    const QColor color = colors ? colors->currentColor().toQColor() : QColor();
    if (!color.isValid())
        return colors; // shapes that differ show an empty face
    const QRect swatch = rect.adjusted(0, px(4), -px(2), -px(4));
    painter->setOpacity(box->isEnabled() ? 1 : 0.4);
    painter->fillRect(swatch, color);
    KDrawHelper::drawBorder(painter, swatch, KAppSkin::instance()->colors().line);
    return true;
}
