#pragma once
// Paints into metafiles of both kinds.
#include "core/paint/vector_file.h"

#include <memory>

namespace zpt {

/// Curves, lines and letters become filled outlines; all that isn't plain colour becomes pixels.
class MetafileDevice : public VectorDevice {
public:
    enum Kind { Enhanced, Classic };
    MetafileDevice(const QSize &size, Kind kind);
    ~MetafileDevice() override;

    /// Once all is painted.
    QByteArray file() const;
    QPaintEngine *paintEngine() const override;

private:
    class Engine;
    std::unique_ptr<Engine> m_engine;
};

}
