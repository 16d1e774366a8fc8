#pragma once
#include "core/base/parameters.h"

/// What the file dialogs are told.
class KOpenSaveDlgParams : public KROStringsMapImpl {
public:
    static constexpr uint32_t SeveralFiles = 0x200, NoRecentFiles = 0x01000000; ///< among the options
    struct Wishes {
        QString title {}; ///< empty: "Open" or "Save As"
        QString filter {}; ///< "Pictures|*.png;*.jpg|All files|*.*"
        int filterIndex = 1;
        QString folder {}, fileName {}, defaultFileName {}, extension {};
        uint32_t options = 0;
    };
    void initOpenParams(const Wishes &wishes);
    void initSaveParams(const Wishes &wishes);

private:
    void addNames(const Wishes &wishes);
    void addFiles(const Wishes &wishes);
};
