// The pane that lists the shapes of the slide.
#include "core/app/command/command_factory.h"
#include "core/app/taskpane/select_shape.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_tree.h"
#include "core/edit/shape_tree_control.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

drawing::ShapeTreeControl *shownDrawing()
{
    IKVynView *view = selection::view();
    return view ? view->GetShownShapeTreeControl() : nullptr;
}

/// Only the outermost shapes: members follow their group.
class KxTpVynSelectShapeCommand : public KxTpSelectShapeCommand {
public:
    using KxTpSelectShapeCommand::KxTpSelectShapeCommand;
    bool isUsable() override { return shownDrawing(); }
    void initShapeIdList(QList<int> &ids) override
    {
        m_shapes.clear();
        drawing::ShapeTreeControl *drawing = shownDrawing();
        if (!drawing)
            return;
        const auto &shapes = drawing->getShapeTree()->children();
        for (auto model = shapes.rbegin(); model != shapes.rend(); ++model) {
            auto *shape = dynamic_cast<drawing::AbstractShape *>(*model);
            if (!shape)
                continue;
            const int id = int(shape->id());
            ids.append(id);
            m_shapes.insert(id, { id, zbase::tv_stdptr<IUnknown>(static_cast<IKShape *>(shape)) });
        }
    }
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
