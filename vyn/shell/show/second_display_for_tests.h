#pragma once
#include <qpa/qplatformscreen.h>
#include <qpa/qwindowsysteminterface.h>

/// Beside the one that tests have. Comes with handleScreenAdded(), goes with handleScreenRemoved().
struct SecondDisplay : QPlatformScreen {
    QRect geometry() const override { return { 4000, 0, 1280, 720 }; }
    int depth() const override { return 32; }
    QImage::Format format() const override { return QImage::Format_RGB32; }
};
