#include "vyn/application/gate/gate.h"

#include "core/base/files_beside.h"
#include "core/base/link_address.h"
#include "core/base/server_files.h"
#include "core/drawing/link_folder.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/link_target.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/import/whole_links.h"

#include <QDir>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QRegularExpression>

// Where links of presentations lead, and which of them open before an audience without a question.

QUrl Gate::targetOf(const Asker &asker, const QString &address)
{
    const drawing::LinkFolder *places = asker.places();
    return outsideTarget(places ? meaningOfClick(address, *places) : address, asker.folder());
}

bool Gate::isOfGuest(const Asker &asker, const QString &address)
{
    const drawing::LinkFolder *places = asker.places();
    const bool isOwn = asker.m_inside.isEmpty() || answersAbout(Wish::OwnPages, asker.alone()).size();
    return !isOwn || isGuessedLink(address) || (places && (places->hasMoved(nameOfClick(address)) || places->hasMoved(linkOfTarget(address))));
}

Gate::Click Gate::clickOn(const Asker &asker, const QString &address)
{
    bool saysWay = false;
    for (const QString &link : { address, address.left(address.lastIndexOf(QLatin1Char('#'))) }) {
        if (isOfGuest(asker, link))
            return Click::OfGuest;
        saysWay = saysWay || (isRelativeLink(link) && !meansSite(link) && namedTarget(link, asker.folder()).isLocalFile());
    }
    return saysWay ? Click::InShow : Click::OfGuest;
}

/// Clicks in it open that file.
static bool leadsTo(KVPresentation *presentation, const QString &file)
{
    const Asker asker = Asker::of(presentation);
    bool isNamed = false;
    eachClickedAddress(presentation, [&](const QString &address) {
        isNamed = isNamed || (Gate::targetOf(asker, address).toLocalFile() == file && !Gate::isOfGuest(asker, address));
        return address;
    });
    return isNamed;
}

/// Whoever wrote a link may have guessed what people have. Only what lies beside the presentation came along with it.
bool Gate::mayBePrivate(const Asker &asker, const QString &file, Click click)
{
    if (click != Click::InShow || QFileInfo(file).isDir()) // that shows what people have
        return click != Click::AtWork;
    if (cameWithTalk(file, asker.folder()) || cameToBackup(file, asker.m_path, cameWithTalk))
        return false;
    // Lessons lead on to others that are in the menu which opened them, and not to all that lies around it.
    KVPresentations *open = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; KVPresentation *presentation = open->presentationAt(i); ++i) {
        const bool isMenu = presentation->hasFile() && presentation->showWindows()->GetCount() && Asker::of(presentation) != asker;
        const QString folder = isMenu ? QFileInfo(presentation->fullPath()).path() : QString();
        if (!folder.isEmpty() && cameAlong(asker.m_path, folder) && cameAlong(file, folder) && leadsTo(presentation, file))
            return false;
    }
    return true;
}

bool Gate::showsUnasked(const Asker &asker, const QString &file, Click click)
{
    // Shown from a folder of ours. Archives may bring one of that name, with a way out of it.
    const bool isPartOfIt = KAxVynServer::isServedFile(QDir::cleanPath(file)) && liesBeside(file, QDir::tempPath());
    const bool isItself = asker.realFile(file) == asker.realFile(asker.m_path);
    // Lessons lead back to the talk that opened them, which the audience has seen.
    KVPresentation *open = KVApplication::getInstance()->presentations()->findByPath(file);
    const bool isOnScreen = open && open->showWindows()->GetCount();
    return isPartOfIt || isItself || isOnScreen || !mayBePrivate(asker, file, click);
}

bool Gate::mayShow(const Asker &asker, const QString &file, QWidget *parent, Click click)
{
    if (wouldCallHost(file, asker.folder()))
        return mayReach(asker, file, parent);
    return showsUnasked(asker, file, click) || ask(asker, Wish::OpenDocuments, QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded), parent);
}

/// Other programs run the macros of these, and load pictures that tell a server who opened them. Players find addresses anywhere in a film.
static bool isDocument(const QString &path)
{
    static const QRegularExpression types(QStringLiteral("^(application|audio|video)/|^text/(csv|markdown)$"));
    const QMimeDatabase all;
    const QMimeType named = all.mimeTypeForFile(path), held = all.mimeTypeForFile(path, QMimeDatabase::MatchContent); // some programs open both pictures and documents
    return named.name().contains(types) || (!held.isDefault() && held.name().contains(types));
}

Wish Gate::wishTo(const Asker &asker, const QUrl &target, Click click)
{
    const QString file = target.toLocalFile();
    if (file.isEmpty())
        return Wish::OpenAddress;
    // What may be worse is asked for each time.
    const bool isHarmless = isAllowed(asker, Wish::OpenFile, target.toString(QUrl::FullyEncoded));
    return isHarmless && (isDocument(file) || mayBePrivate(asker, file, click)) ? Wish::OpenDocuments : Wish::OpenFile;
}

void Gate::askForVisitors(KVPresentation *presentation)
{
    const Asker asker = Asker::of(presentation);
    QStringList documents;
    eachClickedAddress(presentation, [&](const QString &address) {
        const QUrl target = targetOf(asker, address);
        const QString file = target.toLocalFile(), wanted = target.toString(QUrl::FullyEncoded);
        const Click click = clickOn(asker, address);
        const bool mayAsk = wishTo(asker, target, click) == Wish::OpenDocuments;
        if (mayAsk && !(isShownByLinks(file) && showsUnasked(asker, file, click)) && !isAllowed(asker, Wish::OpenDocuments, wanted))
            documents.append(wanted);
        return address;
    });
    ask(asker, Wish::OpenToVisitors, documents);
}
