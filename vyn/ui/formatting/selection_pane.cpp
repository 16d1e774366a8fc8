// The pane that lists the shapes of the slide.
#include "core/app/command/command_factory.h"
#include "core/app/style/style.h"
#include "core/app/taskpane/select_shape.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_tree.h"
#include "core/edit/shape_tree_control.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/formatting/shape_kinds.h"

#include <QMenu>
#include <QPushButton>
#include <QVBoxLayout>

#include <functional>
#include <set>

namespace {

drawing::ShapeTreeControl *shownDrawing()
{
    IKVynView *view = selection::view();
    return view ? view->GetShownShapeTreeControl() : nullptr;
}

/// Groups are followed by their members. Only the kinds that people want to see.
class KxTpVynSelectShapeCommand : public KxTpSelectShapeCommand {
public:
    using KxTpSelectShapeCommand::KxTpSelectShapeCommand;
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        auto *pane = static_cast<KxTpSelectShape *>(KxTpSelectShapeCommand::createExtendedWidget(parent));
        m_filter = new QPushButton(pane);
        auto *menu = new QMenu(m_filter);
        m_filter->setMenu(menu);
        QObject::connect(menu, &QMenu::aboutToShow, pane, [this, menu, pane] { fillMenu(menu, pane); });
        pane->getWidgetVBoxLayout()->insertWidget(0, m_filter);
        return pane;
    }
    bool isUsable() override { return shownDrawing(); }
    void initShapeIdList(QList<int> &ids) override
    {
        m_shapes.clear();
        drawing::ShapeTreeControl *drawing = shownDrawing();
        if (!drawing)
            return;
        if (m_shown != drawing->getShapeTree())
            m_hidden.clear(); // another slide
        m_shown = drawing->getShapeTree();
        m_present.clear();
        const auto &shapes = drawing->getShapeTree()->children();
        for (auto model = shapes.rbegin(); model != shapes.rend(); ++model) {
            auto *shape = dynamic_cast<drawing::AbstractShape *>(*model);
            if (!shape)
                continue;
            const ShapeKind kind = shapeKindOf(shape);
            m_present.insert(kind);
            if (m_hidden.count(kind))
                continue;
            list(shape, ids);
        }
        nameFilter();
    }

private:
    void list(drawing::AbstractShape *shape, QList<int> &ids)
    {
        const int id = int(shape->id());
        ids.append(id);
        m_shapes.insert(id, { id, zbase::tv_stdptr<IUnknown>(static_cast<IKShape *>(shape)) });
        if (!shape->isGroupShape() || isFolded(id))
            return;
        const auto &members = shape->children();
        for (auto model = members.rbegin(); model != members.rend(); ++model) {
            if (auto *member = dynamic_cast<drawing::AbstractShape *>(*model))
                list(member, ids);
        }
    }
    bool showsAll() const
    {
        return std::none_of(m_present.begin(), m_present.end(), [this](ShapeKind kind) { return m_hidden.count(kind); });
    }
    void nameFilter()
    {
        QStringList names;
        for (const ShapeKind kind : m_present) {
            if (!m_hidden.count(kind))
                names.append(shapeKindName(kind));
        }
        const QString text = showsAll() ? tr("All Shapes") : names.isEmpty() ? tr("No Shapes") : names.join(QStringLiteral(", "));
        if (m_filter)
            m_filter->setText(m_filter->fontMetrics().elidedText(text, Qt::ElideRight, m_filter->width() - px(40)));
    }
    void fillMenu(QMenu *menu, KxTpSelectShape *pane)
    {
        menu->clear();
        const auto add = [=](const QString &name, bool isOn, std::function<void()> change) {
            QAction *action = menu->addAction(name);
            action->setCheckable(true);
            action->setChecked(isOn);
            QObject::connect(action, &QAction::triggered, pane, [=] {
                change();
                pane->refresh();
            });
        };
        const bool all = showsAll();
        add(tr("All Shapes"), all, [=] { m_hidden = all ? m_present : std::set<ShapeKind>(); });
        menu->addSeparator();
        for (const ShapeKind kind : m_present) {
            const bool isOn = !m_hidden.count(kind);
            add(shapeKindName(kind), isOn, [=] { isOn ? void(m_hidden.insert(kind)) : void(m_hidden.erase(kind)); });
        }
    }

    std::set<ShapeKind> m_present, m_hidden;
    const void *m_shown = nullptr; ///< compared, never used
    QPointer<QPushButton> m_filter;
};

class KxVynObjectSelectCommand : public KxObjectSelectCommand {
public:
    using KxObjectSelectCommand::KxObjectSelectCommand;
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        return (new KxTpVynSelectShapeCommand(host(), this))->createExtendedWidget(parent);
    }
    bool hasOwnDock() const override { return true; }
    /// Its look tells whether there is a pane to show.
    void update() override
    {
        KxObjectSelectCommand::update();
        if (!shownDrawing())
            setEnabled(false);
    }
};
const KCommandRegistration<KxVynObjectSelectCommand, KxMainWindow> s_command(u"KxVynObjectSelectCommand");

}
