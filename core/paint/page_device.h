#pragma once
#include <QPaintDevice>

#include <memory>

class QPainter;

namespace zpt {

enum class InkColors;

/// Lends a document that is being written page by page: whoever paints a page begins and ends a painter of his own,
/// while that of the document stays active until the last page. Needed because Qt closes a document with its first
/// painter.
class PageDevice : public QPaintDevice {
public:
    /// The painter is active on the document and outlives this.
    explicit PageDevice(QPainter *document, InkColors colors = InkColors());
    ~PageDevice() override;

    QPaintEngine *paintEngine() const override;

protected:
    int metric(PaintDeviceMetric metric) const override;

private:
    class Engine;
    std::unique_ptr<Engine> m_engine;
};

}
