#include "vyn/shell/show/show_links.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/open_outside.h"
#include "core/base/notify_sink.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/show/slide_show_windows.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QPointer>
#include <QRegularExpression>
#include <QTimer>
#include <QUrl>

using zbase::tv_stdptr;

namespace {

QString text(const char *source)
{
    return QCoreApplication::translate("ShowLinks", source);
}

/// Closes a presentation that was opened only for its show.
class ClosesAfterShow : public QObject, public KxWindowCoreNotify {
public:
    ClosesAfterShow(KVPresentation *presentation, IKWindow *show)
        : KxWindowCoreNotify(show, this)
        , m_presentation(presentation)
    {
    }

protected:
    bool destroyNotify(zavNotify *) override
    {
        // Its show is ending just now.
        QMetaObject::invokeMethod(qApp, [presentation = std::exchange(m_presentation, nullptr)] {
            if (presentation && presentation->isSaved()) // else somebody has found it and works on it
                presentation->Close(VARIANT_FALSE);
        }, Qt::QueuedConnection);
        deleteLater();
        return true;
    }

private:
    tv_stdptr<KVPresentation> m_presentation;
};

bool isPresentation(const QFileInfo &file)
{
    static const QRegularExpression suffixes(
        QStringLiteral("^(pptx|pptm|ppsx|ppsm|potx|potm|ppt|pps|pot)$"), QRegularExpression::CaseInsensitiveOption);
    return suffixes.match(file.suffix()).hasMatch();
}

void showPresentation(QWidget *window, const QString &path, const QString &place)
{
    KVPresentations *all = KVApplication::getInstance()->presentations();
    tv_stdptr<KVPresentation> presentation(all->findByPath(path));
    const bool isOpen = bool(presentation);
    if (!isOpen) {
        VynOpenArgs arguments;
        arguments.readOnly = true;
        arguments.withWindow = false;
        if (FAILED(all->openFile(path, arguments, presentation.put())) || !presentation) {
            zMessageBox(window, text("“%1” can't be shown.").arg(QDir::toNativeSeparators(path)), {}, BoxWarning);
            return;
        }
    }
    // "3" or "257,3,Title"
    const QStringList parts = place.split(QLatin1Char(','));
    const int slide = parts.value(parts.size() > 1 ? 1 : 0).toInt();
    const HRESULT result = presentation->StartSlideShow(qMax(0, slide));
    vynoldapi::SlideShowWindow *show = presentation->showWindows()->activeWindow();
    if (isOpen)
        return;
    if (result == S_OK && show)
        new ClosesAfterShow(presentation.get(), show);
    else
        presentation->Close(VARIANT_FALSE);
}

}

QWidget *windowOfSpeaker(QWidget *show)
{
    QWidget *active = QApplication::activeWindow();
    return active ? active : show;
}

static void follow(QWidget *show, const QString &address, const QString &folder)
{
    const QPointer<QWidget> asking(windowOfSpeaker(show));
    const int hash = address.lastIndexOf(QLatin1Char('#'));
    QUrl target = outsideTarget(address, folder);
    QString place;
    if (!target.isLocalFile() && hash > 0) {
        const QUrl shorter = outsideTarget(address.left(hash), folder);
        if (shorter.isLocalFile() || isPresentation(QFileInfo(address.left(hash)))) {
            target = shorter.isLocalFile() ? shorter : QUrl();
            place = address.mid(hash + 1);
        }
    }
    if (target.isLocalFile() && isPresentation(QFileInfo(target.toLocalFile())))
        showPresentation(asking, target.toLocalFile(), place);
    else if (openOutside(asking, target) == OutsideFailed)
        zMessageBox(asking, text("“%1” can't be opened.").arg(address), {}, BoxWarning);
}

void followShowLink(QWidget *show, const QString &address, const QString &folder)
{
    // When the click is done: the show may end while people think about the question.
    QTimer::singleShot(0, show, [=] { follow(show, address, folder); });
}
