#pragma once
#include "core/app/popup/quick_help.h"

class KCommand;

/// Floats above the bar of a selected shape whose letters this machine replaces by others.
class KxFontMissRemindContainer : public KxQuickHelpBarContainer {
    Q_OBJECT
public:
    KxFontMissRemindContainer(KCommand *command, QWidget *window);
    bool needHidding(IKShapeRange *range) override;
    void updateHelpBar() override;

private:
    /// On the screen, above the bar that helps with the shape; nowhere without one.
    QRect anchorRect() const;
};
