#pragma once
#include "vyn/ui/ribbon/colors/color_commands.h"

/// Fills the background of the selected slides, or of the master that is shown.
class KxVynBackgroundColorCommand : public KxVynColorCommand {
    Q_OBJECT
public:
    KxVynBackgroundColorCommand(QObject *host, QObject *parent);
    /// A click that blackens a slide would frighten people: the button shows the choices.
    bool isTriggerable() const override { return false; }
    void updateColorIcon(const QColor &) override { }
    void update() override;
    /// No colour: the slides show the background of their layout again.
    void putColor(KxColorModel *model, const KThemeColorItem &color, bool noColor) override;
    void applyGradient(int index) override;
};
