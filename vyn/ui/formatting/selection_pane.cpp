// The pane that lists the shapes of the slide.
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_combo.h"
#include "core/app/style/draw_help.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/select_shape.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/formatting/selection_filter.h"

#include <QPainter>
#include <QShortcut>
#include <QVBoxLayout>

namespace {

// Null when there is neither a slide beside the list nor a view, so callers have to check.
drawing::ShapeTreeControl *shownDrawing()
{
    // The slide beside the list goes first; the view of the selection is only the fallback.
    KVPane *slide = slideBesideList();
    IKVynView *view = slide ? slide : selection::view();
    return view ? view->GetShownShapeTreeControl() : nullptr;
}

/// What is selected there is worked on next.
void goOnInDrawing()
{
    if (KVPane *slide = slideBesideList())
        slide->ActivatePane();
}

bool canUse()
{
    // True also means that shownDrawing() is not null at this moment, which the delete keys below
    // rely on.
    return shownDrawing() && selection::mayChange();
}

/// Groups are followed by their members. Only the kinds that people want to see.
class KxTpVynSelectShapeCommand : public KxTpSelectShapeCommand {
public:
    using KxTpSelectShapeCommand::KxTpSelectShapeCommand;
    QWidget *createExtendedWidget(QWidget *parent) override;
    bool isUsable() override { return canUse(); }
    void select(int id, bool add) override
    {
        // The slide's pane is activated before the base class selects, so the selection is made
        // with that pane in front.
        goOnInDrawing();
        KxTpSelectShapeCommand::select(id, add);
    }
    // Rebuilds the ids, the kinds and their names in one pass. The filter is asked about the
    // direct children of the tree only; list() then adds the members of a listed group whatever
    // their kind.
    void initShapeIdList(QList<int> &ids) override
    {
        m_shapes.clear();
        m_kinds.clear();
        const drawing::ShapeTreeControl *drawing = shownDrawing();
        if (!drawing)
            return;
        const ShapeKindFilter *filter = currentSlideFilterState();
        const auto &shapes = drawing->getShapeTree()->children();
        // Backwards, because the last child is the top-most shape and is to be listed first.
        for (auto model = shapes.rbegin(); model != shapes.rend(); ++model) {
            auto *shape = dynamic_cast<drawing::AbstractShape *>(*model);
            if (!shape)
                continue;
            // The kind is noted before the filter is asked. Otherwise a hidden kind would vanish
            // from the pop-up and nobody could list it again.
            const ShapeKind kind = classifyShape(shape);
            if (!m_kinds.contains(kind))
                m_kinds.append(kind);
            if (!filter || filter->isKindVisible(kind))
                list(shape, ids);
        }
        // Needs the finished m_kinds, so it runs after the loop over the shapes.
        m_listedKindNames.clear();
        for (const ShapeKind kind : qAsConst(m_kinds)) {
            if (!filter || filter->isKindVisible(kind))
                m_listedKindNames.append(shapeKindName(kind));
        }
        // Equal sizes mean that nothing is hidden: with three kinds and one hidden, two names
        // stay; with none hidden, they give way to "All Shapes". A slide without shapes has 0 of 0
        // and gets "All Shapes", too.
        if (m_listedKindNames.size() == m_kinds.size())
            m_listedKindNames = QStringList(tr("All Shapes"));
        if (m_box)
            m_box->update();
    }
    /// Of the slide, from its top-most shape down.
    const QList<ShapeKind> &kinds() const { return m_kinds; }
    // Empty when each kind on the slide is hidden; the box then paints "No Shapes".
    const QStringList &listedKindNames() const { return m_listedKindNames; }

private:
    // Adds the shape, then its members from the top down, and calls itself for groups in groups.
    // For the children A and a group of B and C, the ids come out as group, C, B, A.
    void list(drawing::AbstractShape *shape, QList<int> &ids)
    {
        const int id = int(shape->id());
        ids.append(id);
        m_shapes.insert(id, { id, zbase::tv_stdptr<IUnknown>(static_cast<IKShape *>(shape)) });
        // A folded group is listed itself, but its members are left out.
        if (!shape->isGroupShape() || isFolded(id))
            return;
        const auto &members = shape->children();
        for (auto model = members.rbegin(); model != members.rend(); ++model) {
            if (auto *member = dynamic_cast<drawing::AbstractShape *>(*model))
                list(member, ids);
        }
    }

    // Each kind once, hidden ones included, in the order in which they are first met.
    QList<ShapeKind> m_kinds;
    QStringList m_listedKindNames;
    // Null until createExtendedWidget() sets it and again once the box is deleted, hence the check
    // before update().
    QPointer<QWidget> m_box;
};

/// Names the kinds that are listed; opens the list of kinds.
class KxTpVynSelectShapeComboBox : public KGalleryComboBox {
public:
    // Keeps plain pointers to the command and the pane. The command is read at each painting, so
    // it has to outlive the box.
    KxTpVynSelectShapeComboBox(KxTpVynSelectShapeCommand *command, KxTpSelectShape *pane)
        : KGalleryComboBox(pane)
        , m_shapeCommand(command)
        , m_pane(pane)
    {
        // The text is drawn by paintEvent(), so the line edit would only cover it.
        lineWidget()->hide();
        setProperty("qtspyName", QStringLiteral("SelectShapeComboBox"));
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        setMinimumHeight(px(32));
        setAccessibleName(KxTpVynSelectShapeCommand::tr("Listed kinds of shapes"));
    }
    // Spoken in full, whereas painting cuts the names to the width of the box.
    QString spokenValue() const override { return m_shapeCommand->listedKindNames().join(QLatin1String(", ")); }
    void showPopup() override
    {
        auto *popup = new KPopupWidget(this);
        popup->setAttribute(Qt::WA_DeleteOnClose);
        // Made anew for each opening, since the model's list of kinds is constant. It belongs to
        // the pop-up and goes with it when that closes.
        auto *model = new KxVynSelectShapeFilterModel(currentSlideFilterState(), m_shapeCommand->kinds(), popup);
        // The model writes to the slide's filter itself; the pane only has to be told to list
        // again.
        connect(model, &QAbstractItemModel::dataChanged, m_pane, &KxTpSelectShape::refresh);
        auto *rows = new KxVynSelectShapeFilterListView(model, this);
        rows->setFixedSize(rows->sizeHint());
        popup->setContentWidget(rows);
        popup->showAt(QRect(mapToGlobal(QPoint()), size()));
    }

protected:
    void paintEvent(QPaintEvent *event) override
    {
        KGalleryComboBox::paintEvent(event);
        // Leaves 12 units free on the left and 28 on the right: of a box 200 wide, unscaled, 160
        // remain for the names.
        const QRect room = rect().adjusted(px(12), 0, -px(28), 0);
        QString text;
        const QStringList &names = m_shapeCommand->listedKindNames();
        for (const QString &name : names) {
            const QString longer = text.isEmpty() ? name : text + QStringLiteral(", ") + name;
            // Names are added whole or not at all. The first that does not fit is replaced by
            // dots, so a box too narrow for even one name shows only the dots.
            if (fontMetrics().horizontalAdvance(longer) > room.width()) {
                text += QStringLiteral("...");
                break;
            }
            text = longer;
        }
        QPainter painter(this);
        KDrawHelpFunc::drawColorText(&painter, room, Qt::AlignLeft | Qt::AlignVCenter, names.isEmpty() ? KxTpVynSelectShapeCommand::tr("No Shapes") : text,
            isEnabled() ? KAppSkin::instance()->colors().text : KAppSkin::instance()->colors().disabled);
    }
private:
    KxTpVynSelectShapeCommand *m_shapeCommand;
    KxTpSelectShape *m_pane;
};

// The base class builds the pane, and the box and the delete keys are added to it. The base runs
// before m_box is set.
QWidget *KxTpVynSelectShapeCommand::createExtendedWidget(QWidget *parent)
{
    auto *pane = static_cast<KxTpSelectShape *>(KxTpSelectShapeCommand::createExtendedWidget(parent));
    m_box = new KxTpVynSelectShapeComboBox(this, pane);
    // Index 1 puts the box right after the first item of the layout.
    pane->getWidgetVBoxLayout()->insertWidget(1, m_box);
    // What is chosen in the list is selected on the slide.
    for (const Qt::Key key : { Qt::Key_Delete, Qt::Key_Backspace }) {
        auto *removal = new QShortcut(key, pane);
        // The keys work only while the focus is in the pane or a child of it, so that Delete keeps
        // its meaning elsewhere in the window.
        removal->setContext(Qt::WidgetWithChildrenShortcut);
        connect(removal, &QShortcut::activated, pane, [pane] {
            // Checked when the key is pressed, as the slide or the right to change it may have
            // changed since the pane was made.
            if (canUse() && !shownDrawing()->selectedShapes().isEmpty())
                shownDrawing()->exec(nullptr, CmdDeleteObject, OLECMDEXECOPT_DODEFAULT, nullptr);
            pane->refresh();
        });
    }
    return pane;
}

class KxVynObjectSelectCommand : public KxObjectSelectCommand {
public:
    using KxObjectSelectCommand::KxObjectSelectCommand;
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        // Each pane gets a command of its own, and with it its own lists of ids and kinds.
        return (new KxTpVynSelectShapeCommand(host(), this))->createExtendedWidget(parent);
    }
    bool hasOwnDock() const override { return true; }
    /// Its look tells whether there is a pane to show.
    void update() override
    {
        // The base class decides first and canUse() can only take away: what the base disabled is
        // not enabled here.
        KxObjectSelectCommand::update();
        if (!canUse())
            setEnabled(false);
    }
};
const KCommandRegistration<KxVynObjectSelectCommand, KxMainWindow> s_command(u"KxVynObjectSelectCommand");

/// Sounds are hard to hit on a slide: exactly they are selected, and the pane shows which they are.
class KxVynObjectSelectAudioCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(canUse()); }
    void onTriggered() override
    {
        // Comes before the drawing is looked up, so that the lookup already sees the activated
        // pane.
        goOnInDrawing();
        const drawing::ShapeTreeControl *drawing = shownDrawing();
        KxMainWindow *window = mainWindow();
        if (!drawing || !window)
            return;
        for (AbstractModel *model : drawing->getShapeTree()->children()) {
            auto *shape = dynamic_cast<drawing::AbstractShape *>(model);
            drawing::ShapeVisual *visual = shape ? shape->getActiveShapeVisual() : nullptr;
            // A sound that is selected already is deselected here and selected again just below;
            // shapes of other kinds stay deselected. Shapes without a visual are passed over.
            if (visual && visual->isSelected())
                visual->deselect();
            if (visual && classifyShape(shape) == ShapeKind::Audio)
                visual->select(true);
        }
        // The sounds are selected even if the window has no container for panes.
        if (window->taskpaneContainer())
            window->taskpaneContainer()->activateItem(PaneObjectSelect);
    }
};
const KCommandRegistration<KxVynObjectSelectAudioCommand, KxMainWindow> s_sounds(u"KxVynObjectSelectAudioCommand");

}
