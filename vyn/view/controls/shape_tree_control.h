#pragma once
#include "core/edit/shape_tree_control.h"

#include <utility>

class VynAbstractDocumentControl;
class VynShapeTree;
struct ISlideBase;

/// Acts on the shapes of one slide in one pane.
class VynShapeTreeControl : public drawing::ShapeTreeControl {
public:
    VynShapeTreeControl(VynShapeTree *tree, AbstractContext *context);
    ~VynShapeTreeControl() override;

    VynShapeTree *vynShapeTree() const;
    /// Null for pictures of slides, which have no pane.
    VynAbstractDocumentControl *documentControl();

    AbstractVisualFactory *getVisualFactory() override;
    /// Installs the tools with which shapes are edited.
    HRESULT initUilControl() override;
    /// Without tools nobody holds the pointer; to ask them would make them.
    bool isLocalOrCaptureUilLayer() override { return m_uilControl && ShapeTreeControl::isLocalOrCaptureUilLayer(); }
    HRESULT getWorkSpace(double x, double y, IKOpWorkSpace **out) override;
    drawing::KEquidistancePasteHelper *getEquidistancePasteHelper() override;
    void onSelectionChange(AbstractModel *model) override;
    HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    std::unique_ptr<QMimeData> copySelected() override;
    bool canDropText(const QMimeData *data) override;
    /// Whether people inserted a picture since this was asked last.
    bool takeInserted() { return std::exchange(m_hasInserted, false); }

private:
    class VynSessionHost;
    class WorkSpace;
    std::unique_ptr<WorkSpace> m_workSpace;
    bool m_hasInserted = false;
};

/// The width that a new text box gets, or its greatest height: a third of the page.
int defaultTextBoxExtent(ISlideBase *page, bool width);
