/*
 * Lists the shapes of a slide, so that people can select, rename, hide, fold and reorder them. The
 * command turns ids into shapes and changes them, with each change to the document inside an undo
 * step; the widget holds the rows and passes input on. refresh() compares the shapes with m_rows
 * and rebuilds the list if they differ. It runs after a toggle, a fold or a move and on idle, so
 * changes made elsewhere appear as well. Meanwhile m_filling keeps the list's own signals from
 * being taken for input.
 */
#include "core/app/taskpane/select_shape.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/style/draw_help.h"
#include "core/app/widgets/widgets.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/change_hints.h"
#include "core/layer/layer_types.h"
#include "core/layer/root_model.h"
#include "core/store/trans_guard.h"
#include "core/store/transaction_tool.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QToolButton>

namespace {

// refresh() stores these with each item; the delegate paints and tests clicks by them alone,
// without reaching for the shape.
enum Role { IdRole = Qt::UserRole, HiddenRole, DepthRole, GroupRole, FoldedRole };

/// Rows change their places by the order of the shapes alone.
class ShapeList : public QListWidget {
public:
    ShapeList(QWidget *parent, std::function<void(int row, int before)> drop)
        : QListWidget(parent)
        , m_drop(std::move(drop))
    {
        setDragDropMode(InternalMove);
        setSelectionMode(ExtendedSelection);
    }

private:
    void dropEvent(QDropEvent *event) override
    {
        const QModelIndex at = indexAt(event->pos());
        // The row before which the dragged one shall land, from 0 to count(). The upper half of
        // row 2 gives 2, its lower half 3, and the space under the last row gives count().
        const int before = !at.isValid() ? count() : at.row() + (event->pos().y() > visualRect(at).center().y());
        event->setDropAction(Qt::IgnoreAction); // or the view takes the row away
        event->accept();
        // Only the current row moves, even if several are selected.
        m_drop(currentRow(), before);
    }
    std::function<void(int, int)> m_drop;
};

/// A name with an eye at its end; groups begin with an arrow that folds them.
class ShapeDelegate : public QStyledItemDelegate {
public:
    ShapeDelegate(KxTpSelectShape *list, std::function<void(int id, bool hidden)> toggle, std::function<void(int id, bool folded)> fold)
        : QStyledItemDelegate(list)
        , m_toggle(std::move(toggle))
        , m_fold(std::move(fold))
    {
    }
    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return QSize(px(120), px(30)); }
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        const QRect row = option.rect.adjusted(px(2), 1, -px(2), -1);
        const bool hidden = index.data(HiddenRole).toBool(), selected = option.state & QStyle::State_Selected;
        // Selection wins over hovering, and in the pen below a disabled list wins over a hidden
        // shape.
        const QColor back = selected ? c.checked : option.state & QStyle::State_MouseOver ? c.hover : QColor(Qt::transparent);
        KDrawHelper::drawBackGroundPlus(painter, row, back, QColor(), px(3));
        painter->setPen(!(option.state & QStyle::State_Enabled) ? c.disabled : hidden ? c.secondary : c.text);
        const QRect text = nameRect(option.rect, index);
        if (index.data(GroupRole).toBool())
            KDrawHelper::drawIcon(painter, arrow(option.rect, index),
                KApplication::loadIcon(index.data(FoldedRole).toBool() ? QStringLiteral("arrow-right") : QStringLiteral("arrow-down")));
        painter->drawText(text, Qt::AlignVCenter, option.fontMetrics.elidedText(index.data().toString(), Qt::ElideRight, text.width()));
        KDrawHelper::drawIcon(painter, eye(option.rect), KApplication::loadIcon(hidden ? QStringLiteral("view-hidden") : QStringLiteral("view-visible")));
    }
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QWidget *editor = QStyledItemDelegate::createEditor(parent, option, index);
        editor->setAutoFillBackground(true); // covers the old name
        return editor;
    }
    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        // The editor covers the name alone, so the arrow and the eye stay in sight.
        editor->setGeometry(nameRect(option.rect, index));
    }
    // True means that the event is used up. That includes presses and double clicks on a sign: a
    // double click let through would open the name's editor.
    bool editorEvent(QEvent *event, QAbstractItemModel *, const QStyleOptionViewItem &option, const QModelIndex &index) override
    {
        if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonRelease && event->type() != QEvent::MouseButtonDblClick)
            return false;
        const auto *mouse = static_cast<QMouseEvent *>(event);
        // Signs are small, so clicks up to px(4) outside them count too.
        const auto isOn = [mouse](const QRect &sign) { return sign.adjusted(-px(4), -px(4), px(4), px(4)).contains(mouse->pos()); };
        const bool folds = index.data(GroupRole).toBool() && isOn(arrow(option.rect, index));
        if (mouse->button() != Qt::LeftButton || !(folds || isOn(eye(option.rect))))
            return false;
        const int id = index.data(IdRole).toInt();
        // Only the release acts, so one click switches once. The callbacks get the wanted state,
        // not the present one. They end in refresh(), which may rebuild the list, so index must
        // not be read after this.
        if (event->type() == QEvent::MouseButtonRelease)
            folds ? m_fold(id, !index.data(FoldedRole).toBool()) : m_toggle(id, !index.data(HiddenRole).toBool());
        return true;
    }

private:
    // Each level indents by 16, and a group by 16 more for its arrow. An outermost shape starts at
    // 8, an outermost group at 24, and so do the plain shapes in it, whose names thus line up with
    // the group's.
    static int nameStart(const QModelIndex &index) { return px(8 + 16 * (index.data(DepthRole).toInt() + index.data(GroupRole).toBool())); }
    // The 34 at the right hold the eye, 16 wide and 10 from the edge, and a gap of about 8 before
    // it.
    static QRect nameRect(const QRect &row, const QModelIndex &index) { return row.adjusted(px(2) + nameStart(index), 1, -px(34), -1); }
    static QRect arrow(const QRect &row, const QModelIndex &index)
    {
        const int side = px(12);
        return QRect(row.left() + nameStart(index) - px(14), row.center().y() - side / 2 + 1, side, side);
    }
    static QRect eye(const QRect &row)
    {
        const int side = px(16);
        return QRect(row.right() - px(10) - side, row.center().y() - side / 2 + 1, side, side);
    }
    std::function<void(int, bool)> m_toggle, m_fold;
};

/// One undo step of the shape's document, under the name that people read.
void inStep(drawing::AbstractShape *shape, const QString &name, const std::function<void()> &change)
{
    // The shape must not be null and must lie in a layer, as neither is checked here; callers take
    // it from shapeOf().
    AbstractRootModel *document = shape->getLayer()->getRootModel();
    KTransToolGuard step(document ? document->transactionTool() : nullptr, name);
    change();
    // Reached only if change() returns normally.
    step.done = true;
}

}

KxTpSelectShapeCommand::KxTpSelectShapeCommand(QObject *host, QObject *parent)
    : KTriggerCommand(host, parent)
{
}

QWidget *KxTpSelectShapeCommand::createExtendedWidget(QWidget *parent)
{
    return new KxTpSelectShape(this, parent);
}

// Null means that the shape is gone or was never listed. Ids can outlive their shapes, so callers
// have to test the result each time.
drawing::AbstractShape *KxTpSelectShapeCommand::shapeOf(int id) const
{
    // An unknown id yields a default entry, which ends as null below.
    IUnknown *object = m_shapes.value(id).second.get();
    zbase::tv_stdptr<IKShape> shape;
    if (object)
        object->QueryInterface(iidOf<IKShape>(), reinterpret_cast<void **>(shape.put()));
    drawing::AbstractShape *listed = shape ? shape->coreShape() : nullptr;
    // It may have been deleted in another window, also with its group.
    return listed && listed->getRoot() ? listed : nullptr;
}

void KxTpSelectShapeCommand::put_Visible(int shapeId, oldapi::ZavTriState visible)
{
    drawing::AbstractShape *shape = shapeOf(shapeId);
    // Zero hides and any other value shows. With -1 the right side is false, so a shape that is
    // not hidden returns here and no empty undo step arises.
    if (!shape || shape->isHidden() == !int(visible))
        return;
    inStep(shape, visible ? tr("Show Shape") : tr("Hide Shape"), [&] {
        shape->setHidden(!int(visible));
        shape->notifyModelChanged(ChangeHint::Visibility);
    });
}

void KxTpSelectShapeCommand::rename(int id, const QString &name)
{
    drawing::AbstractShape *shape = shapeOf(id);
    // Blank and unchanged names are refused without a word; the list gets the true name back at a
    // later refresh().
    if (!shape || name.trimmed().isEmpty() || name == shape->getName())
        return;
    inStep(shape, tr("Rename Shape"), [&] {
        shape->setNameValue(name);
        shape->notifyModelChanged(ChangeHint::Name);
    });
}

// Puts the shape directly behind the other one, or in front of all its siblings if other is
// negative. Both must have the same parent, so a shape can't leave or enter a group this way.
void KxTpSelectShapeCommand::moveBehind(int id, int other)
{
    drawing::AbstractShape *shape = shapeOf(id), *front = other < 0 ? nullptr : shapeOf(other);
    AbstractModel *parent = shape ? shape->getParent() : nullptr;
    if (!parent || shape == front || (front && front->getParent() != parent))
        return;
    const int from = shape->getIndex();
    // A higher index lies further in front. Taking the shape out moves later siblings down by one,
    // hence the subtraction. With A B C D at 0 to 3, A behind D goes to 2, giving B C A D; D
    // behind B goes to 1, giving A D B C.
    const int to = !front ? parent->getChildCount() - 1 : front->getIndex() - (from < front->getIndex());
    if (from != to)
        inStep(shape, tr("Order"), [&] { parent->moveChild(from, to); });
}

// Counts the parents below the shape tree: 0 for a shape directly in the tree, 1 for a member of
// an outermost group. An id whose shape is gone also gives 0.
int KxTpSelectShapeCommand::depthOf(int id) const
{
    int depth = 0;
    const AbstractModel *model = shapeOf(id);
    while (model && (model = model->getParent()) && model->getModelType() != ModelType::ShapeTree)
        ++depth;
    return depth;
}

void KxTpSelectShapeCommand::select(int id, bool add)
{
    // Without add the other listed shapes are deselected first, but not the shape itself if it is
    // selected already. An id that is not listed, such as -1, therefore just clears the selection.
    if (!add) {
        for (auto i = m_shapes.cbegin(); i != m_shapes.cend(); ++i) {
            drawing::AbstractShape *other = i.key() == id ? nullptr : shapeOf(i.key());
            if (drawing::ShapeVisual *visual = other ? other->getActiveShapeVisual() : nullptr; visual && visual->isSelected())
                visual->deselect();
        }
    }
    drawing::AbstractShape *shape = shapeOf(id);
    if (drawing::ShapeVisual *visual = shape ? shape->getActiveShapeVisual() : nullptr)
        visual->select(true);
}

KxTpSelectShape::KxTpSelectShape(KxTpSelectShapeCommand *command, QWidget *parent)
    : QWidget(parent)
    , m_command(command)
    , m_column(new QVBoxLayout(this))
    , m_label(new QLabel(tr("Shapes on this slide"), this))
    , m_list(new ShapeList(this, [this](int row, int before) { drop(row, before); }))
    , m_up(new QToolButton(this))
    , m_down(new QToolButton(this))
{
    m_column->setContentsMargins(px(12), px(6), px(12), px(12));
    m_column->setSpacing(px(8));
    m_list->setEditTriggers(QAbstractItemView::DoubleClicked | QAbstractItemView::EditKeyPressed);
    m_list->setMouseTracking(true);
    m_label->setBuddy(m_list);
    m_list->setProperty("qtspyName", QStringLiteral("TpSelectShape_list"));
    // Refreshing at once lets the eye change with the click instead of at the next idle event.
    const auto toggle = [this](int id, bool hidden) {
        m_command->put_Visible(id, oldapi::ZavTriState(hidden ? 0 : -1));
        refresh();
    };
    const auto fold = [this](int id, bool folded) {
        m_command->setFolded(id, folded);
        refresh();
    };
    m_list->setItemDelegate(new ShapeDelegate(this, toggle, fold));
    auto *all = new KLiteButton(tr("Show &All"), this), *none = new KLiteButton(tr("Hide A&ll"), this);
    m_up->setIcon(KApplication::loadIcon(QStringLiteral("arrow-up")));
    m_down->setIcon(KApplication::loadIcon(QStringLiteral("arrow-down")));
    m_up->setToolTip(tr("Bring Forward"));
    m_down->setToolTip(tr("Send Backward"));
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(all);
    buttons->addWidget(none);
    buttons->addStretch();
    for (QToolButton *button : { m_up, m_down }) {
        button->setAutoRaise(true);
        buttons->addWidget(button);
    }
    m_column->addWidget(m_label);
    m_column->addWidget(m_list, 1);
    m_column->addLayout(buttons);

    connect(all, &QPushButton::clicked, this, [this] { showAll(true); });
    connect(none, &QPushButton::clicked, this, [this] { showAll(false); });
    connect(m_up, &QToolButton::clicked, this, [this] { moveSelected(-1); });
    connect(m_down, &QToolButton::clicked, this, [this] { moveSelected(1); });
    connect(m_list, &QListWidget::itemChanged, this, [this](QListWidgetItem *item) {
        if (m_filling)
            return;
        // If the name is refused, m_rows now differs from the shape, so the next refresh()
        // rebuilds the list with the true name. If it is accepted as typed, the two agree and no
        // rebuild is needed.
        m_rows[m_list->row(item)].name = item->text(); // what is seen, whether it comes true or not
        m_command->rename(item->data(IdRole).toInt(), item->text());
    });
    connect(m_list, &QListWidget::itemSelectionChanged, this, [this] {
        if (m_filling || !m_command)
            return;
        updateButtons();
        const QList<QListWidgetItem *> chosen = m_list->selectedItems();
        if (chosen.isEmpty())
            m_command->select(-1, false);
        bool add = false;
        // exchange() gives false for the first row and true for those after it: the first call
        // replaces the slide's selection and the others add to it.
        for (const QListWidgetItem *item : chosen)
            m_command->select(item->data(IdRole).toInt(), std::exchange(add, true));
    });
    if (IKAppIdleSvr *idle = KApplication::idleSvr())
        idle->add(this, true);
    // Comes last, since it needs the delegate, the list and both buttons in place.
    refresh();
}

void KxTpSelectShape::refresh()
{
    if (!m_command)
        return;
    // Stands before the test for an editor, so the pane is enabled or disabled even while a name
    // is being typed.
    setEnabled(isUsable());
    // An open editor would be lost with its row, and its name is for the shape that people began with, whatever slide has come since.
    if (m_list->isPersistentEditorOpen(m_list->currentItem()))
        return;
    QList<int> ids;
    // If the pane is not usable the ids stay empty, and so the list is emptied below.
    if (isUsable())
        m_command->initShapeIdList(ids);
    QVector<Row> rows;
    for (int id : qAsConst(ids)) {
        if (const drawing::AbstractShape *shape = m_command->shapeOf(id))
            rows.append({ id, shape->getName(), shape->isHidden(), m_command->depthOf(id), shape->isGroupShape(), m_command->isFolded(id) });
    }
    // From here on items are made and selected by code. Without this flag their signals would
    // rename shapes and change the selection on the slide.
    m_filling = true;
    // Clearing the list loses its selection and current row, so it is rebuilt only for a real
    // difference.
    if (rows != m_rows) {
        m_rows = rows;
        m_list->clear();
        for (const Row &row : qAsConst(m_rows)) {
            auto *item = new QListWidgetItem(row.name, m_list);
            item->setFlags(item->flags() | Qt::ItemIsEditable);
            item->setData(IdRole, row.id);
            item->setData(HiddenRole, row.hidden);
            item->setData(DepthRole, row.depth);
            item->setData(GroupRole, row.isGroup);
            item->setData(FoldedRole, row.isFolded);
        }
    }
    // After a rebuild nothing is selected here, so any selection found below counts as new and the
    // current row is set again.
    const QList<QListWidgetItem *> before = m_list->selectedItems();
    // All at once, as neighbours: a list seeks through its selection for each row that joins.
    QItemSelection now;
    // first is where the present run of selected rows began. With rows 1, 2, 3 and 5 selected, row
    // 1 opens a range, 2 and 3 extend it, row 4 sets first to 5, and row 5 opens a second range. A
    // row that extends always has a range before it, so last() exists.
    for (int i = 0, first = 0; i < m_list->count(); ++i) {
        drawing::AbstractShape *shape = m_command->shapeOf(m_list->item(i)->data(IdRole).toInt());
        const drawing::ShapeVisual *visual = shape ? shape->getActiveShapeVisual() : nullptr;
        // The slide decides; a shape without an active visual keeps the state that its row has in
        // the list.
        if (visual ? !visual->isSelected() : !m_list->item(i)->isSelected())
            first = i + 1;
        else if (const QModelIndex row = m_list->model()->index(i, 0); first == i)
            now.append(QItemSelectionRange(row));
        else
            now.last() = QItemSelectionRange(now.last().topLeft(), row);
    }
    m_list->selectionModel()->select(now, QItemSelectionModel::ClearAndSelect);
    // Arrows and F2 mean what was selected on the slide.
    const QList<QListWidgetItem *> selected = m_list->selectedItems();
    // Leaves the current row alone while the selection is unchanged, or each idle event could pull
    // it back. NoUpdate keeps the selection that was just set.
    if (selected != before && !selected.isEmpty() && !selected.contains(m_list->currentItem()))
        m_list->setCurrentItem(selected.first(), QItemSelectionModel::NoUpdate);
    m_filling = false;
    updateButtons();
}

void KxTpSelectShape::updateButtons()
{
    // With no row or several selected, selectedRow() is -1, neighbour() passes that on, and both
    // buttons are disabled.
    m_up->setEnabled(neighbour(selectedRow(), -1) >= 0);
    m_down->setEnabled(neighbour(selectedRow(), 1) >= 0);
}

int KxTpSelectShape::selectedRow() const
{
    const QList<QListWidgetItem *> selected = m_list->selectedItems();
    return selected.size() == 1 ? m_list->row(selected.first()) : -1;
}

// Finds the next sibling in the direction of step, or -1. Deeper rows belong to groups on the way
// and are skipped; a shallower row ends the search, as the group ends there. With depths 0 1 1 0,
// row 0 going down finds row 3, while row 2 going down finds nothing.
int KxTpSelectShape::neighbour(int row, int step) const
{
    if (row < 0 || row >= m_rows.size())
        return -1;
    const int depth = m_rows[row].depth;
    int other = row + step;
    while (other >= 0 && other < m_rows.size() && m_rows[other].depth > depth)
        other += step;
    return other >= 0 && other < m_rows.size() && m_rows[other].depth == depth ? other : -1;
}

void KxTpSelectShape::moveSelected(int step)
{
    const int row = selectedRow(), other = neighbour(row, step);
    if (other < 0)
        return;
    // drop() ends in refresh(), which may replace m_rows, so the shape is found again by its id
    // and not by its row.
    const int id = m_rows[row].id;
    // drop() wants the row to land before: going up that is the neighbour itself, going down the
    // row after it.
    drop(row, step < 0 ? other : other + 1);
    const auto now = std::find_if(m_rows.cbegin(), m_rows.cend(), [id](const Row &one) { return one.id == id; });
    m_list->setCurrentRow(int(now - m_rows.cbegin()));
}

void KxTpSelectShape::drop(int row, int before)
{
    if (row < 0 || row >= m_rows.size())
        return;
    // Members stay in their group: its rows are those around that lie as deep.
    const Row moved = m_rows[row];
    // Widens from the row in both directions to the first shallower row. What lies between, from
    // first up to but not including end, are the siblings with all their members.
    int first = row, end = row;
    while (first > 0 && m_rows[first - 1].depth >= moved.depth)
        --first;
    while (end < m_rows.size() && m_rows[end].depth >= moved.depth)
        ++end;
    // The last sibling above the place of the drop is the one to lie in front. For A B C D,
    // dropping A before row 3 finds C and gives B C A D. If there is none, -1 brings the shape to
    // the front. A drop outside the group thus ends at the group's first or last place.
    int other = -1;
    for (int i = first; i < qMin(before, end); ++i) {
        if (m_rows[i].depth == moved.depth && i != row)
            other = m_rows[i].id;
    }
    m_command->moveBehind(moved.id, other);
    // Also needed if nothing moved: the rows are then compared with the shapes as they are.
    refresh();
}

void KxTpSelectShape::showAll(bool visible)
{
    drawing::AbstractShape *any = nullptr;
    // Rows can be older than the document, so the first shape that still exists serves to reach
    // the undo steps. If none is left, there is nothing to do.
    for (int i = 0; i < m_rows.size() && !any; ++i)
        any = m_command->shapeOf(m_rows[i].id);
    if (!any)
        return;
    // put_Visible() opens steps of its own inside this one, and skips shapes that are already as
    // wanted.
    inStep(any, visible ? tr("Show Shape") : tr("Hide Shape"), [&] {
        for (const Row &row : qAsConst(m_rows)) {
            // Showing takes every row, members too, since a member may be hidden by itself. Hiding
            // takes only the outermost shapes, so members keep their own state.
            if (visible || !row.depth)
                m_command->put_Visible(row.id, oldapi::ZavTriState(visible ? -1 : 0));
        }
    });
    refresh();
}

bool KxTpSelectShape::event(QEvent *event)
{
    // A pane out of sight does no work on idle. The event still goes on to the base class.
    if (int(event->type()) == IdleRefreshEvent && isVisible())
        refresh();
    return QWidget::event(event);
}
