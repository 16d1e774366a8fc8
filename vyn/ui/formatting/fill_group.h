#pragma once
#include "core/app/taskpane/format_fill.h"

/// The fill of shapes and their text, and of the slide's background with what only that has.
class KxVynFormatGroupContent_Fill : public KxFormatGroupContent_Fill {
    Q_OBJECT
public:
    using KxFormatGroupContent_Fill::KxFormatGroupContent_Fill;
    void initUi() override;
    bool offers(drawing::FillType type) const override;
    void updateFillType() override;
    void updateSolidColor() override;

public Q_SLOTS:
    void cbHideBackgroundStateChanged(int state) override;
    void cbSolidColorCurrentColorChanged(KThemeColorItem color) override;

private:
    bool isBackground() const { return optionPaneType() == FormatOptionBackground; }
};
