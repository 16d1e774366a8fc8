#pragma once
// A presentation with the files that it leads to, so that it works on another computer.
#include "core/base/types.h"

#include <QString>

#include <functional>

class KVPresentation;

struct PackageRequest {
    QString location; ///< the folder in which the package is made
    QString name; ///< of the package folder, and of the archive without its ".zip"
    bool folder = true, archive = false;
};

/// Nothing of it remains when it fails or `goOn` answers false (E_ABORT). The presentation has a file and is saved.
HRESULT packagePresentation(KVPresentation *presentation, const PackageRequest &request,
    const std::function<bool(int done, int total)> &goOn);
