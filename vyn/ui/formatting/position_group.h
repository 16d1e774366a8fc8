#pragma once
#include "core/app/taskpane/format_fields.h"

/// Where shapes stand on the slide, from its top left corner or from its centre.
class KxVynFormatGroupContent_Position : public KFormatFieldsContent {
    Q_OBJECT
public:
    explicit KxVynFormatGroupContent_Position(KxFormattingTp *pane, QWidget *parent = nullptr);
    void initUi() override;

private:
    std::shared_ptr<bool> m_fromCenter;
    KxVynFormatGroupContent_Position(KxFormattingTp *pane, QWidget *parent, std::shared_ptr<bool> fromCenter);
};
