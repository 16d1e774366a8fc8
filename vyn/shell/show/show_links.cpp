/*
 * Carries out a click on a link in a running show. follow() has the gate turn the address into a
 * target, splits off a place after "#" where needed, and then either plays a presentation or
 * leaves the target to Gate::open(). followShowLink() runs this from the event loop and calls
 * link.opened only after success.
 */
#include "vyn/shell/show/show_links.h"

#include "core/app/dialog/message_box.h"
#include "core/base/files.h"
#include "core/base/link_address.h"
#include "core/runtime/name_list.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/serving/play_file.h"
#include "vyn/io/filters/file_types.h"

#include <QApplication>
#include <QDir>
#include <QPointer>
#include <QTimer>
#include <QUrl>

namespace {

QString text(const char *source)
{
    return QCoreApplication::translate("ShowLinks", source);
}

bool showPresentation(QWidget *window, const QString &path, const QString &place)
{
    // The place arrives percent-encoded and is decoded only here: "a%20b" becomes "a b".
    const bool isShown = SUCCEEDED(playFile(path, QUrl::fromPercentEncoding(place.toUtf8())));
    if (!isShown)
        zMessageBox(window, withNames(text("“%1” can't be shown."), { QDir::toNativeSeparators(path) }), {}, BoxWarning);
    return isShown;
}

}

QWidget *windowOfSpeaker(QWidget *show)
{
    QWidget *active = QApplication::activeWindow();
    // No window is active while people work in another application; the show itself serves then.
    return active ? active : show;
}

/// Whether it has opened.
static bool follow(QWidget *show, const ClickedLink &link, const Asker &asker)
{
    const QString &address = link.address;
    // A window may go while a question is open, and the pointer is null then.
    const QPointer<QWidget> asking(windowOfSpeaker(show));
    const int hash = address.lastIndexOf(QLatin1Char('#'));
    const Gate::Click click = link.mayBeGuessed ? Gate::Click::OfGuest : Gate::clickOn(asker, address);
    QUrl target = Gate::targetOf(asker, address);
    QString place = target.isLocalFile() ? QUrl(address).fragment(QUrl::FullyEncoded) : QString();
    if (!target.isLocalFile() && hash > 0) {
        // The whole address was no local file, so the part before the last "#" is tried:
        // "talk.pptx#3" gives the file "talk.pptx" and the place "3".
        const QUrl shorter = Gate::targetOf(asker, address.left(hash));
        if (shorter.isLocalFile() || isShownByLinks(address.left(hash))) {
            target = shorter.isLocalFile() ? shorter : QUrl();
            place = address.mid(hash + 1);
        }
    }
    const QString file = target.toLocalFile();
    if (!file.isEmpty() && isShownByLinks(file))
        return Gate::mayShow(asker, file, asking, click) && showPresentation(asking, file, place);
    const Gate::Result result = Gate::open(asker, target.toString(QUrl::FullyEncoded), asking, click);
    // Only a failure gets a message here; other results than Opened just return false.
    if (result == Gate::Failed) {
        const QString unopened = text("“%1” can't be opened."), path = pathOfLink(address);
        // Drawn folders mean nothing to people.
        zMessageBox(asking, isDrawnName(address) ? withFile(unopened, path.section(QLatin1Char('#'), 0, 0)) : withNames(unopened, { path }), {}, BoxWarning);
    }
    return result == Gate::Opened;
}

void followShowLink(QWidget *show, const ClickedLink &link, const Asker &asker)
{
    // When the click is done: the show may end while people think about the question.
    QTimer::singleShot(0, show, [=] {
        // Works on copies of link and asker, as the caller's may be gone by now. If the show's
        // widget goes first, this isn't called.
        if (follow(show, link, asker) && link.opened)
            link.opened();
    });
}
