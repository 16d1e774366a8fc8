#pragma once
#include "core/app/taskpane/format_boxes.h"
#include "core/app/taskpane/format_fill.h"

/// Reads the background that the page in front shows, and changes that of the selected pages.
class KxVynFormatting_Background_Imp : public KxFormatting_Fill_Imp {
public:
    HRESULT changeFill(const std::function<void(drawing::Fill &)> &change) override;
};

/// The fill of shapes and their text, and of the slide's background with what only that has.
class KxVynFormatGroupContent_Fill : public KxFormatGroupContent_Fill {
    Q_OBJECT
public:
    using KxFormatGroupContent_Fill::KxFormatGroupContent_Fill;
    void initUi() override;
    void updateFillType() override;
    void updateSolidColor() override;

public Q_SLOTS:
    void cbHideBackgroundStateChanged(int state) override;
    void cbSolidColorCurrentColorChanged(KThemeColorItem color) override;

private:
    bool isBackground() const { return optionPaneType() == FormatOptionBackground; }
};

/// Ready-made fills; on the page of the background they go behind the shapes.
class KxVynPrstFillCombobox : public KxPrstFillCombobox {
    Q_OBJECT
public:
    explicit KxVynPrstFillCombobox(KxFormatGroupContent *content, QWidget *parent = nullptr);

protected:
    void applyFill(const drawing::Fill &fill) override;
};
