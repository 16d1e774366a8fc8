#pragma once
#include "core/app/taskpane/format_fields.h"

/// Where shapes stand on the slide, from its top left corner or from its centre.
class KxVynFormatGroupContent_Position : public KFormatFieldsContent {
    Q_OBJECT
public:
    explicit KxVynFormatGroupContent_Position(KxFormattingTp *pane, QWidget *parent = nullptr);

public Q_SLOTS:
    void onUpdateDataRequest() override;
};

/// Also fits pictures to the screen that a show runs on.
class KxVynFormatGroupContent_Size : public KxFormatGroupContent_Size {
    Q_OBJECT
public:
    explicit KxVynFormatGroupContent_Size(KxFormattingTp *pane, QWidget *parent = nullptr);
};
