#pragma once
#include "core/base/types.h"

#include <QObject>

class KOffscreenInterface;
class KVPresentation;

/// Tells modules of shows without a window, so that they can take their pictures.
class OffscreenShows : public QObject {
    Q_OBJECT
public:
    static OffscreenShows &get();

Q_SIGNALS:
    void started(KOffscreenInterface *show);
};

/// The vynoldapi::OffscreenShow of a presentation.
HRESULT createOffscreenShow(KVPresentation *presentation, void **out);
