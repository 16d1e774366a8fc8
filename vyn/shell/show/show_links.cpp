#include "vyn/shell/show/show_links.h"

#include "core/app/dialog/message_box.h"
#include "core/base/notify_sink.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/show/slide_show_windows.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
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
            if (presentation)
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

/// As files write them: perhaps with escapes, perhaps from the presentation's folder.
QString localFile(const QString &address, const QString &folder)
{
    const QUrl url(address);
    const QString plain = url.isLocalFile() ? url.toLocalFile() : address;
    for (const QString &name : { plain, QUrl::fromPercentEncoding(plain.toUtf8()) }) {
        const QFileInfo file(QDir(folder), QString(name).replace(QLatin1Char('\\'), QLatin1Char('/')));
        if (file.exists())
            return file.absoluteFilePath();
    }
    return {};
}

}

void followShowLink(QWidget *show, const QString &address, const QString &folder)
{
    const QUrl url(address);
    static const QStringList web { QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("mailto"), QStringLiteral("ftp") };
    if (web.contains(url.scheme().toLower())) {
        QDesktopServices::openUrl(url);
        return;
    }
    const int hash = address.lastIndexOf(QLatin1Char('#'));
    const QString whole = localFile(address, folder);
    const QString path = whole.isEmpty() && hash > 0 ? localFile(address.left(hash), folder) : whole;
    if (path.isEmpty()) {
        // Names such as "www.example.org" are meant for the web.
        const QUrl guessed = QUrl::fromUserInput(address);
        if (web.contains(guessed.scheme()) && guessed.host().contains(QLatin1Char('.')) && !isPresentation(QFileInfo(address.left(hash))))
            QDesktopServices::openUrl(guessed);
        else
            zMessageBox(show, text("“%1” is not there any more.").arg(address), {}, BoxWarning);
        return;
    }
    const QFileInfo file(path);
    if (isPresentation(file)) {
        showPresentation(show, path, whole.isEmpty() ? address.mid(hash + 1) : QString());
        return;
    }
    // A presentation from somewhere must not start programs by itself.
    const bool isProgram = file.isFile() && (file.isExecutable() || file.suffix() == QLatin1String("desktop"));
    if (isProgram
        && zMessageBox(show, text("“%1” is a program. Start it only if you know where this presentation comes from.")
                                 .arg(QDir::toNativeSeparators(path)),
               {}, BoxYesNo | BoxWarning | BoxSecondDefault, { text("Start"), text("Don't Start") })
            != AnswerYes)
        return;
    QDesktopServices::openUrl(QUrl::fromLocalFile(path));
}
