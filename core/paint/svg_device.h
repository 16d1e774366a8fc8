#pragma once
// Paints into the SVG files and web pages.
#include "core/paint/vector_file.h"

#include <QHash>
#include <QPaintEngine>

#include <functional>

namespace zpt {

/// What the pictures of one file share: a picture that comes on many of them is stored once.
struct Definitions {
    /// Stores a PNG or JPEG file and answers the address, escaped for markup, under which the page finds it.
    std::function<QByteArray(const QByteArray &file, const char *suffix)> store;
    QHash<QByteArray, QByteArray> pictures; ///< element names by checksum
    int count = 0; ///< of element names
};

/// Collects SVG elements in pixels. Text comes as outlines: it looks the same where its fonts are missing.
class SvgDevice : public VectorDevice {
public:
    SvgDevice(const QSize &size, Definitions *definitions);
    ~SvgDevice() override;

    QByteArray elements() const;
    QPaintEngine *paintEngine() const override;

private:
    class Engine;
    std::unique_ptr<Engine> m_engine;
};

}
