#pragma once
// Paints into metafiles of both kinds.
#include <QPaintDevice>
#include <QSize>

#include <memory>

namespace zpt {

/// Curves, lines and letters become filled outlines; all that isn't plain colour becomes pixels.
class MetafileDevice : public QPaintDevice {
public:
    enum Kind { Enhanced, Classic };
    MetafileDevice(const QSize &size, Kind kind);
    ~MetafileDevice() override;

    /// Once all is painted.
    QByteArray file() const;
    QPaintEngine *paintEngine() const override;

protected:
    int metric(PaintDeviceMetric metric) const override;

private:
    class Engine;
    const QSize m_size;
    std::unique_ptr<Engine> m_engine;
};

}
