/*
 * Settles which linked files go along when pages or shapes are pasted elsewhere, or when output is
 * made for others. An Asker stands for the presentation that owns the links, and Gate keeps or
 * fetches the answers. A paste goes through sourceOfCopy, which finds the owner, puts the agreed
 * files into handedOn and lets the receiver keep the hyperlinks. Output goes through
 * FileForOthers, which gets its answers from askForGuesses before the writing starts and keeps the
 * result for its own lifetime.
 */
#include "vyn/application/gate/handed_on.h"

#include "core/base/real_path.h"
#include "core/layer/shell_service.h"
#include "core/markup/package.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QFileInfo>

KVPresentation *originOf(const QMimeData *data)
{
    KVPresentations *all = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; KVPresentation *presentation = all->presentationAt(i); ++i) {
        if (vynMimeData::comesFrom(data, presentation->coreDocument()))
            return presentation;
    }
    return nullptr;
}

QStringList agreedFiles(const Asker &owner, const QStringList &files)
{
    QStringList agreed;
    // An empty list never reaches Gate. Refused files drop out, so the result may be shorter than
    // the list, and its paths may be spelled differently because links are resolved.
    for (const Pass &pass : files.isEmpty() ? QVector<Pass>() : Gate::ask(owner, Wish::HandOnFile, files)) {
        if (pass)
            agreed.append(placeWithoutLinks(pass.target()));
    }
    return agreed;
}

QStringList agreedFiles(const Asker &owner)
{
    QStringList files = Gate::answersAbout(Wish::HandOnFile, owner).values();
    // A kept answer alone isn't enough: a file stays in the list only if isAllowed still grants it
    // now.
    files.erase(std::remove_if(files.begin(), files.end(), [&owner](const QString &file) { return !Gate::isAllowed(owner, Wish::HandOnFile, file); }), files.end());
    return files;
}

void askForPictures(const Asker &owner, const opc::Package *pages, WholeLinks::Source *source)
{
    source->handedOn = agreedFiles(owner, pages ? WholeLinks::unaskedPictures(*pages, *source) : QStringList());
}

Asker ownerOfCopy(const QMimeData *data)
{
    const auto *own = dynamic_cast<const vynMimeData::VynMimeData *>(data);
    KVPresentation *origin = originOf(data);
    // A closed presentation can't be found among the open ones, so its owner is named by the file
    // noted in the copied data.
    return origin ? Asker::of(origin) : Asker::ofFile(own ? own->file : QString());
}

void handOnObjects(const Asker &owner, const std::vector<drawing::AbstractShape *> &shapes, KVPresentation *receiver)
{
    if (!receiver || Gate::answersAbout(Wish::ReadInside, owner).isEmpty()) // files may be as long as a film
        return;
    for (drawing::AbstractShape *shape : vynMimeData::objectsIn(shapes)) {
        // A shape that is no object gives an empty file, which the check of its bytes skips.
        const EmbeddedFile file = KVynOleCoreObject::isObject(shape) ? KVynOleCoreObject(shape).file() : EmbeddedFile();
        if (!file.bytes.isEmpty())
            Gate::allowEmbeddedOf(owner, file.name, file.bytes, Asker::of(receiver));
    }
}

WholeLinks::Source sourceOfCopy(const QMimeData *data, IPresentation *target, const QByteArray &pages)
{
    WholeLinks::Source source = vynMimeData::sourceOfLinks(data, target);
    KVPresentation *receiver = KVApplication::getInstance()->presentations()->findByIdentity(static_cast<KPresentation *>(target)->identity());
    const Asker owner = ownerOfCopy(data);
    const auto package = opc::Package::fromBytes(pages);
    askForPictures(owner, package.get(), &source);
    QStringList clicked;
    // Hyperlinks pass on only between different presentations and to a receiver that is open here.
    // The conditions also keep a null package from being read.
    for (const QString &part : package && source.isOther && !source.isSame && receiver ? package->partNames() : QStringList()) {
        for (const opc::Relationship *way : package->relationships(part).all("hyperlink"))
            clicked.append(linkOfTarget(way->target));
    }
    if (!clicked.isEmpty())
        Gate::allowLinksOf(owner, clicked, Asker::of(receiver));
    return source;
}

QStringList askForGuesses(IKDocument *presentation, HandedOn what, const QList<drawing::AbstractShape *> &shapes)
{
    auto *asker = dynamic_cast<KVPresentation *>(presentation);
    if (!asker || what == HandedOn::Nothing)
        return {};
    // Macros may export slide after slide, or all shapes. Who left the files out would be asked for each.
    const int macro = KVApplication::getInstance()->macroStep().number;
    // Within a macro the shapes are ignored, so that exports of shape 1, then shape 2, yield the
    // same list of files and the answer below fits both.
    const QStringList files = guessedFiles(asker, what == HandedOn::PicturesAndMedia, macro ? QList<drawing::AbstractShape *>() : shapes);
    if (files.isEmpty())
        return {};
    static struct {
        int macro = 0;
        QString document;
        QStringList files, agreed;
    } last;
    const QString document = asker->coreDocument()->identity();
    // Number 0 means that no macro runs, so then nothing is reused. A refusal is reused too, as an
    // agreed list that lacks the file.
    if (macro && last.macro == macro && last.document == document && last.files == files)
        return last.agreed;
    const QStringList agreed = agreedFiles(Asker::of(presentation), files);
    last = { macro, document, files, agreed };
    if (agreed.size() < files.size() && !KVApplication::getInstance()->shellService()) { // a script runs, and nobody is there
        const QString text = QCoreApplication::translate("vyn_vynuil", "Nobody chose these files for “%1”, so they stay out of what is made of it: %2");
        zrt::reportProblem(withFile(text, asker->fullPath(), { nameList(files) }));
    }
    return agreed;
}

FileForOthers::FileForOthers(IKDocument *presentation, HandedOn what, const QList<drawing::AbstractShape *> &shapes)
{
    // Inside another such work m_written stays empty: the outer one has asked already, and its
    // list goes on counting.
    if (what != HandedOn::Nothing && !drawing::WrittenForOthers::isNow())
        m_written.emplace(askForGuesses(presentation, what, shapes));
}
