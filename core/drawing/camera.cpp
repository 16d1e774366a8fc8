#include "core/drawing/camera.h"

#include <QByteArray>

#include <algorithm>
#include <cmath>

namespace drawing {

namespace {

struct Camera {
    double latitude, longitude, revolution, fieldOfView; ///< degrees; without a field of view there is no perspective
};

// In the order of PrsetCameraType. Oblique cameras only slant what has depth, so a flat shape stays as it is.
constexpr Camera kCameras[CameraCount] = {
    { 35.4, -45.3, -60.2, 0 }, { 35.4, 45.3, 60.2, 0 }, { 35, 45, 0, 0 }, { -35, 45, 0, 0 }, // isometric bottom, left
    { 18, 64, 0, 0 }, { 18, -26, 0, 0 }, { -58.7, -53.5, 57.6, 0 }, // off axis 1: left, right, top
    { 18, 26, 0, 0 }, { 18, -64, 0, 0 }, { -58.7, 53.5, -57.6, 0 }, // 2
    { 58.7, -53.5, -57.6, 0 }, { -18, 64, 0, 0 }, { -18, -26, 0, 0 }, // 3: bottom, left, right
    { 58.7, 53.5, 57.6, 0 }, { -18, 26, 0, 0 }, { -18, -64, 0, 0 }, // 4
    { -35, -45, 0, 0 }, { 35, -45, 0, 0 }, { -35.4, 45.3, -60.2, 0 }, { -35.4, -45.3, 60.2, 0 }, // right, top
    {}, {}, {}, {}, {}, {}, {}, {}, {}, // legacy oblique
    {}, {}, {}, {}, {}, {}, {}, {}, {}, // legacy perspective
    {}, {}, {}, {}, {}, {}, {}, {}, // oblique
    {}, // orthographic
    { 20, 0, 0, 45 }, { 20, 20, 0, 45 }, { 20, -20, 0, 45 }, { -20, 0, 0, 45 }, // above, below
    { 10.4, 43.9, -3.6, 45 }, { 10.4, -43.9, 3.6, 45 }, { 0, 0, 0, 45 }, // contrasting, front
    { 8.1, 34.5, -2.9, 80 }, { 8.1, -34.5, 2.9, 80 }, { 4, 30, -1.5, 45 }, { 4, -30, 1.5, 45 }, // heroic
    { 0, 20, 0, 45 }, { -50.4, 0, 0, 45 }, { -35.2, 0, 0, 45 }, { 0, -20, 0, 45 }, // left, relaxed, right
};

double radians(double degrees)
{
    return degrees * 3.14159265358979323846 / 180;
}

Camera cameraOf(const Scene3D &scene)
{
    Camera camera = kCameras[qBound(0, int(scene.cameraType()), int(CameraCount) - 1)];
    if (scene.hasCameraRotation()) {
        const Rotation r = scene.cameraRotation();
        camera.latitude = r.latitude / 60000.0;
        camera.longitude = r.longitude / 60000.0;
        camera.revolution = r.revolution / 60000.0;
    }
    if (scene.hasFieldOfView() && camera.fieldOfView > 0)
        camera.fieldOfView = scene.fieldOfView().degree();
    return camera;
}

/// Oblique cameras show depth although they look straight at the shape: to which side it goes.
QPointF obliqueDirection(PrsetCameraType type)
{
    const QByteArray name = cameraNames()[qBound(0, int(type), int(CameraCount) - 1)];
    if (!name.contains("blique") && !name.startsWith("legacy"))
        return {};
    const double x = name.contains("Left") ? -1 : name.contains("Right") ? 1 : 0;
    const double y = name.contains("Top") ? -1 : name.contains("Bottom") ? 1 : 0;
    return QPointF(x, y) * 0.5;
}

/// Where on the screen a point goes that moves away from the viewer by one unit.
QPointF depthDirection(const Scene3D &scene)
{
    const QPointF oblique = obliqueDirection(scene.cameraType());
    if (!oblique.isNull())
        return oblique;
    const Camera camera = cameraOf(scene);
    const double lat = radians(camera.latitude), lon = radians(camera.longitude), rev = radians(camera.revolution);
    const double x = std::sin(lon), up = std::sin(lat) * std::cos(lon);
    return { x * std::cos(rev) - up * std::sin(rev), -(x * std::sin(rev) + up * std::cos(rev)) };
}

}

QTransform depthTransform(const Scene3D &scene, const QRectF &box, double depth, double part)
{
    if (scene.isNull())
        return {};
    const QPointF aside = obliqueDirection(scene.cameraType());
    const bool shrinks = QByteArray(cameraNames()[qBound(0, int(scene.cameraType()), int(CameraCount) - 1)]).startsWith("legacyPersp");
    if (shrinks && !aside.isNull()) {
        // Towards a point beside the shape, so that even endless depth ends on the slide.
        constexpr double EyeDistance = 14173, PointDistance = 5468; // twips
        const QPointF end = box.center() + aside * 2 * PointDistance;
        const double scale = 1 - part * depth / (EyeDistance + depth);
        return QTransform::fromTranslate(-end.x(), -end.y()) * QTransform::fromScale(scale, scale) * QTransform::fromTranslate(end.x(), end.y());
    }
    const QPointF way = depthDirection(scene) * depth * part;
    return QTransform::fromTranslate(way.x(), way.y());
}

QTransform cameraTransform(const Scene3D &scene, const QRectF &box)
{
    if (scene.isNull())
        return {};
    const Camera camera = cameraOf(scene);
    const double sinLat = std::sin(radians(camera.latitude)), cosLat = std::cos(radians(camera.latitude));
    const double sinLon = std::sin(radians(camera.longitude)), cosLon = std::cos(radians(camera.longitude));
    const double sinRev = std::sin(radians(camera.revolution)), cosRev = std::cos(radians(camera.revolution));
    // Where the plane's axes go on the screen, upwards positive, and how far towards the camera.
    const double xx = cosLon, xy = -sinLat * sinLon, xz = cosLat * sinLon;
    const double yx = 0, yy = cosLat, yz = sinLat;
    const auto turnedX = [&](double x, double y) { return x * cosRev - y * sinRev; };
    const auto turnedY = [&](double x, double y) { return x * sinRev + y * cosRev; };

    double nearness = 0;
    if (camera.fieldOfView > 0) {
        const double size = std::max(box.width() + box.height(), 1.0); // what other programs' pictures show
        nearness = 2 * std::tan(radians(qBound(1.0, camera.fieldOfView, 150.0)) / 2) / size;
        // No part of the shape may come behind the camera, nor so near that it covers the slide.
        const double reach = (std::fabs(xz) * box.width() + std::fabs(yz) * box.height()) / 2;
        nearness = std::min(nearness, 0.5 / std::max(reach, 1e-6));
    }
    // Painters count downwards: the vertical axis changes its sign on both sides.
    const QTransform seen(turnedX(xx, xy), -turnedY(xx, xy), -xz * nearness, -turnedX(yx, yy), turnedY(yx, yy),
        yz * nearness, 0, 0, 1);
    const QPointF c = box.center();
    return QTransform::fromTranslate(-c.x(), -c.y()) * seen * QTransform::fromTranslate(c.x(), c.y());
}

}
