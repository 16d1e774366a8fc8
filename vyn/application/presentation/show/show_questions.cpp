// What people are asked or told before a show begins.
#include "core/app/dialog/notice_box.h"
#include "core/layer/shell_service.h"
#include "core/runtime/running_work.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/flash_objects.h"

// Tells whether the show may begin. Looking at the downloads counts as a no, and so does closing
// the box, which yields Nothing. With no download running, or without a shell service, nobody is
// asked.
bool KVPresentation::confirmCloudMediaDownloads()
{
    static const NamedText text { "Some cloud audio/video is being downloaded, but it may not play during the screening. Do you want to continue the screening?" },
        go { "Ensure" },
        details { "View Download Details" };
    enum Answer { ShowDownloads, StartShow, Nothing };
    if (!m_media || !m_media->isDownloading() || !application()->shellService())
        return true;
    KNoticeBox question { {}, text.text(), { { go.text(), StartShow }, { details.text(), ShowDownloads } }, Nothing };
    const int answer = question.ask();
    if (answer == ShowDownloads)
        Q_EMIT KRunningWorks::instance()->listWanted();
    return answer == StartShow;
}

// Only informs: the show goes on whatever is pressed.
void KVPresentation::warnFlashObjects()
{
    static const NamedText title { "Notice" },
        text { "The functionalities related to Flash Objects have been disabled. Flash Objects within this document will not be displayed when "
            "played.\nIt is recommended to insert objects in formats such as .mp4 or .gif, or utilize the built-in transition and animation "
            "features as alternatives." },
        tick { "Don't remind again" },
        button { "Ensure" };
    constexpr auto Flash = KPresentationNotices::FlashObjects;
    // The search through the document comes last, so it is spared when the notice is settled or
    // can't be shown.
    if (m_notices.isSettled(Flash) || !application()->shellService() || !hasFlashObjects(m_model.get()))
        return;
    KNoticeBox notice { title.text(), text.text(), { { button.text(), 1 } }, 0, tick.text(), false, QMessageBox::Information };
    // Without the tick nothing is settled, and the notice comes again at the next start.
    notice.ask();
    if (notice.isTicked)
        m_notices.settle(Flash);
}
