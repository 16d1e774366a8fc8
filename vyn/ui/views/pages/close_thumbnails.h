#pragma once
#include "core/app/command/command.h"

class KxVynThumbnailViewPage;

/// Makes the column beside the slide as narrow as it can be, and brings it back.
class KCloseThumbnailCommand : public KTriggerCommand {
    Q_OBJECT
public:
    explicit KCloseThumbnailCommand(KxVynThumbnailViewPage *page);
    void update() override;
    void onTriggered() override;

private:
    KxVynThumbnailViewPage *m_page;
};
