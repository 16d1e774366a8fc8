/*
 * Reports slide starts, painting times, frame rates and, in capture mode, pictures of a show;
 * framePainted() does most of it and asks for picture and objects only when a capture is due.
 */
#include "modules/player/show_monitor.h"

#include "core/base/file_units.h"

#include <QDir>

void ShowMonitor::slideBegins(int index, int effect)
{
    sendSlideStartIfNeeded(index);
    if (!effect)
        return;
    PlayerMonJsonWriter detail(QStringLiteral("\t"));
    detail.addNode(QStringLiteral("effect"), effect);
    sendTransitionStartIfNeeded(index, QLatin1Char('\t') + detail.getString() + QLatin1Char('\n'));
}

void ShowMonitor::framePainted(qint64 milliseconds, const std::function<QImage()> &picture, const std::function<QString()> &objects)
{
    const PlayerMonConfig &config = PlayerMonConfig::instance();
    if (!config.isPlayerMonOn())
        return;
    sendFrameProcessTimeIfNeeded(milliseconds);
    ++m_frames;
    if (!m_second.isValid()) {
        m_second.start();
        m_start.start();
    } else if (m_second.hasExpired(MsPerSecond)) {
        // restart() returns the time since the last report and begins the next: 30 frames in 1200
        // ms give 25.
        sendFpsIfNeeded(int(m_frames * MsPerSecond / m_second.restart()));
        m_frames = 0;
    }
    // The first frame is captured at once, later ones only after capScrElapse.
    if (config.mode != PlayerMonMode::CaptureScreen || (m_captured.isValid() && !m_captured.hasExpired(config.capScrElapse)))
        return;
    m_captured.start();
    sendTimeStampIfNeeded(m_start.elapsed());
    sendSceneClipIfNeeded(objects());
    // Numbers are padded to five digits, as in 00001.png, and go up even when no picture is saved.
    const QString path = QDir(config.capScrSaveDirectory).absoluteFilePath(QStringLiteral("%1.png").arg(++m_pictures, 5, 10, QLatin1Char('0')));
    if (!config.disableCapturePics && QDir().mkpath(config.capScrSaveDirectory) && picture().save(path))
        sendCaptureScreenClipIfNeeded(path);
}
