#pragma once
#include "core/app/popup/quick_help.h"

/// Tools beside the selected object, if it is of the kind that the bar is for.
class KxVynQuickHelpBarContainer : public KxQuickHelpBarContainer {
    Q_OBJECT
public:
    /// bar: lists the tools; its property "objects" says "chart" or "table".
    KxVynQuickHelpBarContainer(KCommand *bar, QWidget *window);
    bool needHidding(IKShapeRange *range) override;

private:
    const bool m_forCharts;
};
