/*
 * Shows a red label over its parent while a show is recorded; a timer looks every 300 ms and sets
 * the visibility.
 */
#include "vyn/ui/show/recording_sign.h"

#include "core/app/style/style.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/show/video/show_capture.h"

RecordingSign::RecordingSign(QWidget *parent, Show show)
    : QLabel(tr("● Recording"), parent)
    , m_show(std::move(show))
{
    setObjectName(QStringLiteral("recordingSign"));
    setAttribute(Qt::WA_TransparentForMouseEvents);
    QFont font = this->font();
    font.setPixelSize(px(14));
    font.setBold(true);
    setFont(font);
    setStyleSheet(QStringLiteral("RecordingSign { background: #C62828; color: white; border-radius: %1px; padding: %2px %3px; }").arg(px(4)).arg(px(3)).arg(px(10)));
    adjustSize();
    connect(&m_watch, &QTimer::timeout, this, &RecordingSign::refresh);
    m_watch.start(300);
    hide();
}

void RecordingSign::refresh()
{
    const auto show = m_show();
    const auto view = zbase::queryInterface<IKView>(show.get());
    // Either kind of recording is enough. Voice is asked of the show itself, capture of the one
    // controller, by the presentation of the show's view. Without a show the label is hidden.
    setVisible(show && (show->RecordsVoice() || (view && KxVynPlayerCaptureCtrl::instance().isCapturing(view->GetPresentation()))));
}
