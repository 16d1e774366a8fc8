#include "vyn/application/gate/gate.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/tick_box.h"
#include "core/base/file_endings.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/link_address.h"
#include "core/base/new_file.h"
#include "core/base/real_path.h"
#include "core/base/server_files.h"
#include "core/drawing/link_folder.h"
#include "core/layer/document.h"
#include "core/layer/shell_service.h"
#include "core/runtime/dirs.h"
#include "core/runtime/file_program.h"
#include "core/runtime/gpcrypt.h"
#include "core/runtime/name_list.h"
#include "core/runtime/services.h"
#include "core/runtime/settings_store.h"
#include "core/runtime/thread_pool.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/link_target.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDataStream>
#include <QDateTime>
#include <QDesktopServices>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QUuid>

#include <algorithm>

static QString tr(const char *text)
{
    return QCoreApplication::translate("vyn_vynuil", text);
}

// ---- Who asks

/// Where people expect macros.
static bool runsMacros(const QString &path)
{
    static constexpr int kinds[] = { FormatPptm, FormatPotm, FormatPpsm, FormatSldm, FormatPpt, FormatPot, FormatPps, FormatVyd, FormatVyt, FormatVydj };
    return std::count(std::begin(kinds), std::end(kinds), int(formatOfPath(path)));
}

Asker Asker::people() { return {}; }

Asker Asker::of(IKDocument *document)
{
    Asker asker;
    asker.m_kind = Presentation;
    auto *presentation = dynamic_cast<KVPresentation *>(document);
    if (presentation && presentation->coreDocument())
        asker.m_self = presentation->coreDocument()->identity();
    if (presentation && KAxVynServer::containerOf(presentation)) {
        asker.m_inside = presentation->fullPath();
        asker.m_part = QFileInfo(asker.m_inside).fileName();
    }
    // What it was made from counts while it has no file.
    for (; presentation && presentation->coreDocument(); presentation = KAxVynServer::containerOf(presentation)) {
        const QString from = presentation->saving().source();
        asker.m_mayHaveMacros = asker.m_mayHaveMacros && (from.isEmpty() || runsMacros(from));
        asker.m_path = presentation->fullPath();
        asker.m_life = presentation->coreDocument()->identity();
        const KnownFile &file = presentation->fileLock().file();
        asker.m_hasFile = presentation->hasFile() && (file.path() != asker.m_path || file.isUntouched());
    }
    return asker;
}

QString Asker::folder() const
{
    return m_path.contains(QLatin1Char('/')) ? QFileInfo(m_path).path() : QString();
}

Asker Asker::ofAddIn(const QString &path)
{
    Asker asker;
    asker.m_kind = AddIn;
    asker.m_path = path;
    asker.m_hasFile = true;
    return asker;
}

Asker Asker::ofFile(const QString &path, const ReadContents::Digest &contents)
{
    Asker asker = ofAddIn(path);
    asker.m_kind = Presentation;
    asker.m_contents = contents;
    return asker;
}

Asker Asker::withPage(const QString &page) const
{
    Asker asker = *this;
    if (!page.isEmpty())
        asker.m_part = page;
    return asker;
}

drawing::LinkFolder *Asker::places() const
{
    KVPresentation *open = KVApplication::getInstance()->presentations()->findByIdentity(m_self);
    return open ? placesOf(open) : nullptr;
}

QString Asker::realFile(const QString &path) const
{
    const QString real = wouldCallHost(path, folder()) ? QString() : placeWithoutLinks(path);
    return real.isEmpty() ? path : real;
}

static QVector<Asker> s_running;

RunningMacros::RunningMacros(const Asker &owner) { s_running.append(owner); }
RunningMacros::~RunningMacros() { s_running.removeLast(); }
Asker RunningMacros::owner() { return s_running.isEmpty() ? Asker::people() : s_running.last(); }

// ---- What was allowed

static const QString kGroup = QStringLiteral("6.0/vyn/Allowed"), kFile = QStringLiteral("File"), kContents = QStringLiteral("Contents"), kSize = QStringLiteral("Size"), kDocument = QStringLiteral("Document");

static QString digest(const QByteArray &bytes)
{
    return QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex());
}

/// Which file lies there: nobody can set the time at which something happened to it.
struct Stamp {
    QDateTime changed;
    qint64 size = -1;
    bool operator==(const Stamp &other) const { return changed == other.changed && size == other.size; }
};
static Stamp stampOf(const QString &path)
{
    const QFileInfo file(path);
    return { file.metadataChangeTime(), file.size() };
}
/// Those whose answers hold, by their group, so that each is read only once. Disks that are told the time of a change have it read each time.
static QHash<QString, Stamp> s_known;

/// What open presentations were read from, by their life, where others may put another file in that place at any moment.
static QHash<QString, ReadContents::Digest> s_opened;

/// Which document each of them is, by its life: all versions of it bear the same.
static QHash<QString, QStringList> s_documents;

static QString groupOfContents(const QByteArray &digest) { return kGroup + QLatin1Char('/') + QString::fromLatin1(digest); }

/// Links to its folder lead to the same one. What is embedded lies in another each time.
QString Gate::placeOf(const QString &path)
{
    const QFileInfo file(path);
    if (KAxVynServer::isServedFile(path))
        return file.fileName();
    const QString folder = file.isAbsolute() ? placeWithoutLinks(file.path()) : QString();
    return folder.isEmpty() ? path : QDir(folder).filePath(file.fileName());
}

static QByteArray digestOfEmbedded(const QString &path)
{
    static QHash<QString, QPair<Stamp, QByteArray>> embedded;
    auto &[stamp, contents] = embedded[path];
    if (const Stamp now = stampOf(path); contents.isEmpty() || !(stamp == now)) {
        contents = zrt::gpcrypt::digestOfFile(path);
        stamp = now;
    }
    return contents;
}

static QString groupOf(const QString &path)
{
    return KAxVynServer::isServedFile(path) ? groupOfContents(digestOfEmbedded(path)) : kGroup + QLatin1Char('/') + digest(Gate::placeOf(path).toUtf8());
}

/// By the paths of embedded files, which may outlive the presentation around them.
static QHash<QString, QString> s_keysInside;

static QString keyInside(const Asker &holder) { return Gate::answersAbout(Wish::ReadInside, holder).values().value(0); }

/// What embedded files with these contents were allowed in the presentation of that key.
static QString groupInside(const QString &key, const QByteArray &contents) { return groupOfContents(contents) + QLatin1Char('.') + key; }

void Gate::lendEmbedded(const QString &path, const Asker &holder) { s_keysInside[path] = keyInside(holder); }

QString Asker::group() const
{
    if (!KAxVynServer::isServedFile(m_path))
        return groupOf(m_path) + (m_kind == AddIn ? QLatin1String("-AddIn") : QLatin1String());
    if (KVPresentation *holder = KAxVynServer::containerOf(m_path))
        Gate::lendEmbedded(m_path, Asker::of(holder));
    return groupInside(s_keysInside.value(m_path), digestOfEmbedded(m_path));
}

bool Gate::hasAnswers(const QString &path)
{
    return KAxVynServer::isServedFile(path) || KSettingsStore::user().hasGroup(kGroup + QLatin1Char('/') + digest(placeOf(path).toUtf8()));
}

void Gate::opened(IKDocument *document, const ReadContents::Digest &contents)
{
    if (auto *presentation = dynamic_cast<KVPresentation *>(document)) {
        s_opened[presentation->coreDocument()->identity()] = contents;
        s_documents[presentation->coreDocument()->identity()] = ownDocuments(presentation->properties(CustomProperties));
    }
}

static bool isAboutMacros(Wish wish) { return wish == Wish::RunMacros || wish == Wish::RunMacroOfOthers || wish == Wish::RunMacroForGuest || wish == Wish::RunAtEachStart; }

/// The name of an answer: its wish, and what that was about. Macros of an embedded presentation work with what stands beside them there, and with
/// what the presentation around them shows: a yes is about both.
static QString nameOf(const Asker &asker, Wish wish, const QString &target)
{
    const QString inside = isAboutMacros(wish) ? asker.inside() : QString();
    if (wish == Wish::OpenDocuments && KAxVynServer::isServedFile(target)) // it opens from another folder each time
        return QStringLiteral("%1-%2").arg(int(wish)).arg(QString::fromLatin1(digestOfEmbedded(target)));
    QByteArray what = inside.isEmpty() ? target.toUtf8() : digestOfEmbedded(inside) + target.toUtf8();
    if (const QFileInfo file(target); wish == Wish::HandOnFile) // next week's scan has the same name
        what += QByteArray::number(file.lastModified().toMSecsSinceEpoch()) + ' ' + QByteArray::number(file.size());
    return QStringLiteral("%1-%2").arg(int(wish)).arg(digest(what));
}

/// What an answer is about.
static QString subjectOf(const Asker &asker, Wish wish, const QString &target)
{
    const bool isAddress = wish == Wish::OpenDocuments || wish == Wish::OpenToVisitors || wish == Wish::OwnLink, isFile = isAddress || wish == Wish::ReadFile || wish == Wish::HandOnFile;
    return !isFile ? target : asker.realFile(isAddress ? QUrl(target).toLocalFile() : target);
}

static Wish wishOf(const QString &name) { return Wish(name.section(QLatin1Char('-'), 0, 0).toInt()); }

static const QString &nameOfMeanings()
{
    static const QString name = nameOf(Asker::people(), Wish::MovedLink, {});
    return name;
}

/// They may be as long as the presentation: each start reads the settings, but these only who opens it.
static QString fileOfMeanings(const QString &group) { return zrt::dirs::userData() + QLatin1String("/links/") + group.section(QLatin1Char('/'), -1).section(QLatin1Char('.'), 0, 0); }

static void keepMeanings(const QString &group, const QString &meanings)
{
    const QString path = fileOfMeanings(group);
    NewFile file(path, FileRights::OwnerOnly);
    if (meanings.isEmpty())
        QFile::remove(path);
    else if (QDir().mkpath(QFileInfo(path).path()) && SUCCEEDED(file.begin()) && SUCCEEDED(file.write(meanings.toLatin1())) && SUCCEEDED(file.prepare()))
        file.place();
}

static QString keptMeanings(const QString &group)
{
    QFile file(fileOfMeanings(group));
    return file.open(QIODevice::ReadOnly) ? QString::fromLatin1(file.readAll()) : QString();
}

static QHash<QString, QString> unpacked(const QString &meanings)
{
    QHash<QString, QString> moved;
    QDataStream stream(meanings.isEmpty() ? QByteArray() : qUncompress(QByteArray::fromBase64(meanings.toLatin1())));
    stream >> moved;
    return moved;
}

QHash<QString, QString> Gate::movedLinksAt(const QString &path) { return unpacked(keptMeanings(groupOf(path))); }

static Gate::Answers storedIn(const QString &group)
{
    Gate::Answers answers;
    if (const QString meanings = keptMeanings(group); !meanings.isEmpty())
        answers.insert(nameOfMeanings(), meanings);
    for (const QString &name : KSettingsStore::user().valueNames(group)) {
        if (name != kFile && name != kContents && name != kSize && name != kDocument)
            answers.insert(name, KSettingsStore::user().value(group, name).toString());
    }
    return answers;
}

/// Of open presentations, by their life: they may have no file to keep them with, or others may touch it meanwhile.
static QHash<QString, Gate::Answers> s_ofLife;

/// What people refused for good, by the life of what asked: it may ask anew when it is opened again.
static QHash<QString, QSet<QString>> s_refused;

static Gate::Answers only(std::initializer_list<Wish> wishes, Gate::Answers answers)
{
    for (auto answer = answers.begin(); answer != answers.end();)
        answer = std::count(wishes.begin(), wishes.end(), wishOf(answer.key())) ? std::next(answer) : answers.erase(answer);
    return answers;
}

/// People give presentations other names and places in their file manager: those that hold wherever it lies. Empty where none like it is known.
/// contents: its digest; empty: not read yet.
static Gate::Answers answersOfFormerName(const QString &path, QByteArray contents = {})
{
    KSettingsStore &store = KSettingsStore::user();
    const qint64 size = QFileInfo(path).size();
    for (const QString &name : size > 0 ? store.subgroups(kGroup) : QStringList()) {
        const QString group = kGroup + QLatin1Char('/') + name;
        const QByteArray known = store.value(group, kContents).toByteArray();
        if (known.isEmpty() || store.value(group, kSize).toLongLong() != size)
            continue;
        if (contents.isEmpty())
            contents = zrt::gpcrypt::digestOfFile(path);
        if (contents != known)
            continue;
        const Gate::Answers stored = storedIn(group);
        Gate::Answers answers = only({ Wish::ShowFile, Wish::MovedLink, Wish::OwnLink, Wish::OwnPages, Wish::OwnMacro, Wish::RunMacroForGuest }, stored);
        for (const QString &file : only({ Wish::ReadFile }, stored)) {
            if (drawing::isMarkOfLink(file)) // that picture alone
                answers.insert(nameOf(Asker::people(), Wish::ShowFile, file), file);
        }
        return answers;
    }
    return {};
}

/// Those that hold for the file as it was opened, or else as it is now.
static Gate::Answers answersWith(const QString &group, const QString &path, const ReadContents::Digest &opened)
{
    const Gate::Answers answers = storedIn(group);
    const Stamp now = stampOf(path);
    // Most files were never allowed anything, and needn't be read.
    if (answers.isEmpty() || (!opened.valid() && s_known.value(group) == now && knowsItsWriters(path)))
        return answers;
    const QByteArray allowed = KSettingsStore::user().value(group, kContents).toByteArray();
    const QByteArray contents = allowed.isEmpty() ? QByteArray() : opened.valid() ? opened.get() : zrt::gpcrypt::digestOfFile(path); // large files take a while
    if (allowed.isEmpty() || allowed != contents) { // neither is known of a file that was taken away early
        // Colleagues and other programs save it, too. Meanings and macros of people's own allow nothing, and their links go on leading there, and their buttons
        // running these macros, unless a stranger's file may have its name.
        const bool mayBeAnother = isForArrivals(QFileInfo(path).path());
        Gate::Answers left = mayBeAnother ? only({ Wish::MovedLink, Wish::OwnMacro }, answers)
                                          : only({ Wish::MovedLink, Wish::OwnMacro, Wish::OwnLink, Wish::RunMacroForGuest }, answers);
        for (auto answer = left.begin(); answer != left.end();) {
            const bool isOfOtherFile = wishOf(answer.key()) == Wish::RunMacroForGuest && answer.value().contains(QLatin1Char(':')); // named before the macro
            answer = isOfOtherFile ? left.erase(answer) : std::next(answer);
        }
        // Or people have put another one there, whose links mean what they did elsewhere.
        const Gate::Answers former = answersOfFormerName(path, contents);
        for (auto answer = former.begin(); answer != former.end(); ++answer)
            left.insert(answer.key(), answer.value());
        return left;
    }
    if (!opened.valid())
        s_known[group] = now;
    return answers;
}

Gate::Answers Gate::answersOf(const Asker &asker)
{
    if (!asker.m_hasFile || (!asker.m_life.isEmpty() && s_ofLife.contains(asker.m_life)))
        return s_ofLife.value(asker.m_life);
    Answers answers = answersWith(asker.group(), asker.m_path, asker.m_contents.valid() ? asker.m_contents : s_opened.value(asker.m_life));
    if (KAxVynServer::isServedFile(asker.m_path)) { // people's own is that wherever it lies
        const Answers anywhere = storedIn(groupOf(asker.m_path));
        KVPresentation *holder = KAxVynServer::containerOf(asker.m_path);
        const bool isInForm = !holder || !placesOf(holder) || placesOf(holder)->mayGoBack();
        answers.insert(only({ Wish::OwnPages }, anywhere));
        if (!isInForm && only({ Wish::ReadFile }, answers).isEmpty()) // earlier versions noted there what people linked in it
            answers.insert(only({ Wish::ReadFile }, anywhere));
    }
    if (!asker.m_life.isEmpty())
        s_ofLife[asker.m_life] = answers;
    return answers;
}

/// Presentations get their key with the first answer to what they hold.
static void ensureKeyInside(const Asker &holder)
{
    if (keyInside(holder).isEmpty())
        Gate::allow(holder, Wish::ReadInside, QUuid::createUuid().toString(QUuid::Id128));
}

void Gate::keep(const Asker &asker, const Answers &answers, const QString &written, const ReadContents::Digest &contents)
{
    if (!asker.m_life.isEmpty() || !asker.m_hasFile)
        s_ofLife[asker.m_life] = answers;
    if (!asker.m_hasFile)
        return;
    KSettingsStore &store = KSettingsStore::user();
    if (KVPresentation *holder = answers.isEmpty() ? nullptr : KAxVynServer::containerOf(asker.m_path))
        ensureKeyInside(Asker::of(holder));
    const QString group = asker.group();
    // People link thousands of photos one by one.
    const QStringList stored = store.valueNames(group);
    const QSet<QString> known(stored.begin(), stored.end());
    for (const QString &name : stored) {
        if (!answers.contains(name))
            store.removeValue(group, name);
    }
    keepMeanings(group, answers.value(nameOfMeanings()));
    if (answers.isEmpty() || group.endsWith(QLatin1Char('.'))) // embedded nowhere
        return;
    store.setValue(group, kFile, placeOf(asker.m_path));
    if (const QStringList documents = s_documents.value(asker.m_life); asker.m_inside.isEmpty() && !documents.isEmpty())
        store.setValue(group, kDocument, documents.last());
    for (auto answer = answers.begin(); answer != answers.end(); ++answer) {
        const bool isSame = known.contains(answer.key()) && wishOf(answer.key()) != Wish::OwnPages; // all others are named by their values
        if (!isSame && answer.key() != nameOfMeanings())
            store.setValue(group, answer.key(), answer.value());
    }
    if (KAxVynServer::isServedFile(asker.m_path)) {
        store.setValue(group, kContents, digestOfEmbedded(asker.m_path));
        return;
    }
    store.setValue(group, kSize, QFileInfo(written).size());
    // Nobody waits for a long film. But most people save by closing the program: the window's loop has ended when this is known.
    if (const ReadContents::Digest opened = contents.valid() ? contents : s_opened.value(asker.m_life); opened.valid()) {
        const auto note = [opened, group] {
            const QByteArray digest = opened.get();
            if (KSettingsStore::user().hasGroup(group) && KSettingsStore::user().value(group, kContents).toByteArray().isEmpty()) // else it was saved meanwhile
                KSettingsStore::user().setValue(group, kContents, digest);
        };
        return opened.wait_for(std::chrono::seconds(0)) == std::future_status::ready ? note() : zavlite::KThreadPool::globalInstance()->post(note);
    }
    const Stamp now = stampOf(written);
    s_known[group] = now;
    zavlite::KThreadPool::globalInstance()->post([path = asker.m_path, group, now] {
        const QByteArray digest = zrt::gpcrypt::digestOfFile(path);
        if (stampOf(path) == now && KSettingsStore::user().hasGroup(group))
            KSettingsStore::user().setValue(group, kContents, digest);
    });
}

static void addAllowed(const QString &file, const Gate::Answers &answers, QVector<Allowed> *all)
{
    for (auto answer = answers.begin(); answer != answers.end(); ++answer) {
        const Allowed one { file, wishOf(answer.key()), answer.value() };
        if (one.wish != Wish::MovedLink && one.wish != Wish::ShowFile && one.wish != Wish::ShowSlide && one.wish != Wish::OwnPages && one.wish != Wish::PrintSheets && one.wish != Wish::OwnMacro && one.wish != Wish::ReadInside
            && !(one.wish == Wish::ReadFile && drawing::isMarkOfLink(one.target)) && !all->contains(one)) // each text of its macros has an answer
            all->append(one);
    }
}

QVector<Allowed> Gate::allowed()
{
    QVector<Allowed> all;
    KSettingsStore &store = KSettingsStore::user();
    for (const QString &name : store.subgroups(kGroup)) {
        const QString group = kGroup + QLatin1Char('/') + name;
        addAllowed(store.value(group, kFile).toString(), storedIn(group), &all);
    }
    KVPresentations *open = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; KVPresentation *presentation = open->presentationAt(i); ++i)
        addAllowed(placeOf(presentation->fullPath()), s_ofLife.value(presentation->coreDocument()->identity()), &all);
    return all;
}

/// An embedded presentation may have come from elsewhere, and guess what the one that holds it may read.
static Asker whoAnswers(const Asker &asker, Wish wish)
{
    const bool isAboutFiles = wish == Wish::ReadFile || wish == Wish::ShowFile || wish == Wish::HandOnFile || wish == Wish::MovedLink || wish == Wish::ShowSlide || wish == Wish::ReadInside;
    return isAboutFiles ? asker.alone() : asker;
}

Gate::Answers Gate::answersAbout(Wish wish, const Asker &asker)
{
    return only({ wish }, answersOf(whoAnswers(asker, wish)));
}

Gate::Answers Gate::answersOfCopy(const Asker &asker) { return only({ Wish::ReadFile, Wish::OwnLink, Wish::ReadInside, Wish::OwnMacro, Wish::RunMacroForGuest }, answersOf(asker.alone())); }

void Gate::inherit(const Asker &version, const Asker &document) { s_ofLife[version.m_life] = answersOf(document); }

static QString nameOfMadeHere() { return nameOf(Asker::people(), Wish::OwnPages, QStringLiteral("made here")); }

static QString nameOfMayGoBack() { return nameOf(Asker::people(), Wish::OwnPages, QStringLiteral("may go back")); }

/// Its value tells whether some of the links have no marks: those that earlier versions saved.
static QString nameOfMarked() { return nameOf(Asker::people(), Wish::OwnPages, QStringLiteral("marked")); }

static const QString kNotAll = QStringLiteral("not all");

static void noteAllowed(const drawing::KnownLinks &links, Gate::Answers *answers)
{
    for (const QString &one : links.allowed)
        answers->insert(nameOf(Asker::people(), Wish::ReadFile, one), one);
    if (std::any_of(answers->keyBegin(), answers->keyEnd(), [](const QString &name) { return wishOf(name) == Wish::ReadFile; }))
        answers->insert(nameOfMarked(), links.lacksMarks ? kNotAll : QString());
}

void Gate::noteLinks(const QString &path, const drawing::KnownLinks &links, Answers *answers)
{
    if (const QString ownPages = nameOf(Asker::people(), Wish::OwnPages, {}); !KAxVynServer::isServedFile(path)) { // embedded ones stay what they are
        const bool isAmongOthers = isForArrivals(QFileInfo(path).path());
        answers->remove(ownPages);
        answers->remove(nameOfMadeHere());
        answers->remove(nameOfMayGoBack());
        if (links.knowsGuests && isAmongOthers)
            answers->insert(ownPages, {});
        if (links.isMadeHere && isAmongOthers)
            answers->insert(nameOfMadeHere(), {});
        if (links.mayGoBack) // people may keep it elsewhere later
            answers->insert(nameOfMayGoBack(), {});
    }
    for (const QString &file : links.shown)
        answers->insert(nameOf(Asker::people(), Wish::ShowFile, file), file);
    noteAllowed(links, answers);
    answers->remove(nameOfMeanings());
    QByteArray meanings;
    QDataStream stream(&meanings, QIODevice::WriteOnly);
    stream << links.moved;
    if (!links.moved.isEmpty())
        answers->insert(nameOfMeanings(), QString::fromLatin1(qCompress(meanings).toBase64()));
}

/// Films and sounds. Colleagues correct people's own talk and mail it back. Who never had that can't know which document it is.
static QStringList mediaOfVersions(const QStringList &documents)
{
    KSettingsStore &store = KSettingsStore::user();
    QStringList files;
    for (const QString &name : documents.isEmpty() ? QStringList() : store.subgroups(kGroup)) {
        const QString group = kGroup + QLatin1Char('/') + name;
        if (documents.contains(store.value(group, kDocument).toString()))
            files += only({ Wish::ReadFile, Wish::ShowFile }, storedIn(group)).values();
    }
    const auto isOther = [](const QString &file) {
        const QString kind = drawing::isMarkOfLink(file) ? QString() : kindByName(file).name();
        return !kind.startsWith(QLatin1String("video/")) && !kind.startsWith(QLatin1String("audio/"));
    };
    files.erase(std::remove_if(files.begin(), files.end(), isOther), files.end());
    return files;
}

drawing::KnownLinks Gate::linksOf(const Asker &asker)
{
    // Under another name it goes on showing what once lay beside it, and leading where people want it to. All else is asked for anew.
    const bool isRenamed = asker.m_hasFile && asker.m_inside.isEmpty() && !hasAnswers(asker.m_path);
    const Answers answers = isRenamed ? answersOfFormerName(asker.m_path) : answersOf(asker.alone());
    if (isRenamed && !answers.isEmpty())
        keep(asker, answers, asker.m_path, asker.m_contents);
    drawing::KnownLinks known;
    known.knowsGuests = answers.contains(nameOf(Asker::people(), Wish::OwnPages, {}));
    known.isMadeHere = answers.contains(nameOfMadeHere());
    known.mayGoBack = answers.contains(nameOfMayGoBack());
    known.moved = unpacked(answers.value(nameOfMeanings()));
    for (auto answer = answers.begin(); answer != answers.end(); ++answer) {
        const Wish wish = wishOf(answer.key());
        if (wish == Wish::ReadFile)
            known.allowed.append(answer.value());
        else if (wish == Wish::ShowFile)
            known.shown.append(answer.value());
    }
    const bool isNoted = answers.contains(nameOfMarked()) || std::any_of(known.allowed.begin(), known.allowed.end(), drawing::isMarkOfLink);
    known.lacksMarks = !known.allowed.isEmpty() && (!isNoted || answers.value(nameOfMarked()) == kNotAll);
    const QStringList documents = asker.m_inside.isEmpty() ? s_documents.value(asker.m_life) : QStringList();
    if (!documents.isEmpty() && !known.allowed.isEmpty() && hasAnswers(asker.m_path)) // earlier versions didn't note it
        KSettingsStore::user().setValue(asker.group(), kDocument, documents.last());
    known.shown += mediaOfVersions(documents);
    return known;
}

void Gate::takeBack(const Allowed &one)
{
    const auto isMeant = [&one](const QString &name, const QString &target) {
        return wishOf(name) == one.wish && (target == one.target || (one.wish == Wish::ReadFile && drawing::isMarkFor(target, one.target)));
    };
    KVPresentations *open = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; KVPresentation *presentation = open->presentationAt(i); ++i) {
        if (placeOf(presentation->fullPath()) != one.file)
            continue;
        if (drawing::LinkFolder *places = one.wish == Wish::ReadFile ? placesOf(presentation) : nullptr)
            places->takeBack(one.target);
        const auto own = s_ofLife.find(presentation->coreDocument()->identity());
        if (own == s_ofLife.end())
            continue;
        Answers &answers = *own;
        for (auto answer = answers.begin(); answer != answers.end();)
            answer = isMeant(answer.key(), answer.value()) ? answers.erase(answer) : std::next(answer);
    }
    KSettingsStore &store = KSettingsStore::user();
    for (const QString &name : store.subgroups(kGroup)) {
        const QString group = kGroup + QLatin1Char('/') + name;
        if (store.value(group, kFile).toString() != one.file)
            continue;
        const Answers stored = storedIn(group);
        for (auto answer = stored.begin(); answer != stored.end(); ++answer) {
            if (isMeant(answer.key(), answer.value()))
                store.removeValue(group, answer.key());
        }
        if (storedIn(group).isEmpty())
            store.removeGroup(group);
    }
}

void Gate::allow(const Asker &asker, Wish wish, const QStringList &targets)
{
    for (const QString &file : wish == Wish::ReadFile ? targets : QStringList())
        mayCallHost(file);
    if (asker.isPeople())
        return;
    const Asker own = whoAnswers(asker, wish);
    const Answers before = answersOf(own);
    Answers answers = before;
    QStringList subjects;
    for (const QString &target : targets) {
        subjects.append(subjectOf(asker, wish, target));
        answers.insert(nameOf(asker, wish, subjects.last()), wish == Wish::RunMacros ? QString() : subjects.last());
    }
    if (const drawing::LinkFolder *places = wish == Wish::ReadFile ? asker.places() : nullptr) {
        drawing::KnownLinks links = places->known();
        const auto isOther = [&subjects](const QString &mark) {
            return std::none_of(subjects.begin(), subjects.end(), [&mark](const QString &file) { return drawing::isMarkFor(mark, file); });
        };
        links.allowed.erase(std::remove_if(links.allowed.begin(), links.allowed.end(), isOther), links.allowed.end()); // albums link thousands, one by one
        noteAllowed(links, &answers);
    }
    if (answers != before)
        keep(own, answers);
}

static void keepInside(const Asker &holder, const QString &name, const QByteArray &contents, const Gate::Answers &answers)
{
    if (answers.isEmpty())
        return;
    ensureKeyInside(holder);
    KSettingsStore &store = KSettingsStore::user();
    const QByteArray known = digest(contents).toLatin1();
    const QString group = groupInside(keyInside(holder), known);
    store.setValue(group, kFile, name);
    store.setValue(group, kContents, known);
    for (auto answer = answers.begin(); answer != answers.end(); ++answer)
        store.setValue(group, answer.key(), answer.value());
}

void Gate::allowEmbedded(const Asker &holder, const QString &name, const QByteArray &contents, const QStringList &files)
{
    Answers answers;
    for (const QString &file : files)
        answers.insert(nameOf(Asker::people(), Wish::ReadFile, file), file);
    keepInside(holder, name, contents, answers);
}

void Gate::allowEmbeddedOf(const Asker &other, const QString &name, const QByteArray &contents, const Asker &holder)
{
    if (keyInside(other) == keyInside(holder))
        return;
    Answers answers = storedIn(groupInside(keyInside(other), digest(contents).toLatin1()));
    answers.remove(nameOfMeanings()); // which hold wherever it lies
    keepInside(holder, name, contents, answers);
}

static void noteOwnObject(const QString &name, const QByteArray &contents)
{
    const QString known = digest(contents), group = groupOfContents(known.toLatin1());
    KSettingsStore::user().setValue(group, kFile, name);
    KSettingsStore::user().setValue(group, kContents, known.toLatin1());
    KSettingsStore::user().setValue(group, nameOf(Asker::people(), Wish::OwnPages, {}), QString());
}

void Gate::objectChanged(const QString &name, const QByteArray &before, const QByteArray &now)
{
    if (KSettingsStore::user().valueNames(groupOfContents(digest(before).toLatin1())).contains(nameOf(Asker::people(), Wish::OwnPages, {})))
        noteOwnObject(name, now);
}

void Gate::allowEmbedded(const Asker &holder, const QString &path, const QByteArray &contents)
{
    const QFileInfo file(path);
    const Asker embedded = Asker::ofFile(path, ReadContents::of(contents));
    keepInside(holder, file.fileName(), contents, only({ Wish::ReadFile, Wish::ReadInside }, answersOf(embedded)));
    // Links that came into it from elsewhere are known where it lies, and not in what is embedded.
    if (isForArrivals(file.path()) || mayComeFromOthers(path) || !linksOf(embedded).moved.isEmpty())
        return;
    noteOwnObject(file.fileName(), contents);
}

void Gate::allowLink(const Asker &asker, const QString &address)
{
    if (drawing::LinkFolder *places = asker.places()) // it means what it says, whatever was called so in another folder
        places->moveLink(nameOfClick(address), {});
    QUrl target = namedTarget(address, asker.folder());
    if (target.isEmpty() && !leadsOut(address) && !meansSite(address) && !QFileInfo(address).suffix().isEmpty()) // menus are made before their lessons
        target = QUrl::fromLocalFile(placeOf(wholePathOfLink(address, asker.folder())));
    if (target.isLocalFile())
        allow(asker, Wish::OwnLink, target.toString(QUrl::FullyEncoded));
}

void Gate::allowLinksOf(const Asker &other, const QStringList &addresses, const Asker &asker)
{
    const Answers own = answersAbout(Wish::OwnLink, other);
    QStringList targets;
    for (const QString &address : own.isEmpty() ? QStringList() : addresses) {
        const QString target = targetOf(other, address).toString(QUrl::FullyEncoded);
        if (own.contains(nameOf(other, Wish::OwnLink, subjectOf(other, Wish::OwnLink, target))))
            targets.append(target);
    }
    allow(asker, Wish::OwnLink, targets);
}

// ---- The question

struct Question {
    QString text;
    QStringList buttons {};
    QString tick {}; ///< who ticks it isn't asked again
};

static Question questionOf(Wish wish, const QString &asker, const QString &part, const QStringList &targets, bool isOfAddIn)
{
    const QStringList open { tr("Open"), tr("Don't Open") }, read { tr("Read"), tr("Don't Read") };
    const QString target = targets.join(QLatin1Char('\n'));
    switch (wish) {
    case Wish::OpenAddress:
        return { tr("This link leaves the presentation and opens “%1”.").arg(target), open, tr("Don't ask again for this address in this presentation") };
    case Wish::OpenFile: // others may put another one there
        return { tr("“%1” may start a program. Open it only if you know where this presentation comes from.").arg(target), open };
    case Wish::ReadFile:
        if (targets.size() > 1)
            return { tr("“%1” wants to read these files. What they hold becomes part of the presentation, and goes to everybody who gets it.\n\n%2").arg(asker, target), read };
        return { tr("“%1” wants to read “%2”. What that holds becomes part of the presentation, and goes to everybody who gets it.").arg(asker, target), read };
    case Wish::RunMacros:
        if (!part.isEmpty()) // people trust their own file, not all that they put into it
            return { tr("“%1” wants to run macros that came with “%2”, perhaps from another presentation. Macros can do whatever you can: change, read and "
                        "overwrite files. Run them only if you trust where that comes from.\n\nRun macros of “%2”?").arg(asker, part) };
        if (isOfAddIn)
            return { tr("“%1” wants to run as an add-in, with all your presentations. Macros can do whatever you can: change, read and "
                        "overwrite files. Run them only if you trust where this file comes from.\n\nRun “%1” as an add-in?").arg(asker) };
        return { tr("“%1” wants to run macros. Macros can do whatever you can: change, read and overwrite files. "
                    "Run them only if you trust where this file comes from.\n\nRun macros of “%1”?").arg(asker) };
    case Wish::RunMacroOfOthers:
        return { tr("“%1” wants to run “%2”, a macro that it doesn't bring along. Run it only if you know what it does.").arg(part.isEmpty() ? asker : part, target), // not the talk in which it lies
            { tr("Run"), tr("Don't Run") }, tr("Don't ask again for this macro in this presentation") };
    case Wish::RunAtEachStart:
        return { tr("“%1” wants macros of “%2” to run whenever this program starts, with all your presentations. Macros can do whatever you can: change, read and "
                    "overwrite files. Run them only if you trust where they come from.").arg(asker, target),
            { tr("Run at Each Start"), tr("Don't Run") } };
    case Wish::RunMacroForGuest:
        return { tr("What you clicked may be somebody else's, and wants to run “%1”. Run it only if you know what it does.").arg(target),
            { tr("Run"), tr("Don't Run") }, tr("Don't ask again for this macro in this presentation") };
    case Wish::LoadFromNear:
        return { tr("“%1” wants to load this from your computer or your network. Others can't see what is there, but pictures, sounds and films become part of the presentation, and go to everybody who gets it.\n\n%2").arg(asker, target),
            { tr("Load"), tr("Don't Load") } };
    case Wish::LoadFromWeb:
        return { tr("“%1” wants to load pictures, sounds or films from these servers. Each of them learns that somebody opened it.\n\n%2").arg(asker, target),
            { tr("Load"), tr("Don't Load") } };
    case Wish::OpenDocuments:
        return { tr("This link opens “%1”. Open it only if you know where this presentation comes from.").arg(target), open,
            tr("Don't ask again for documents of that folder in this presentation") };
    case Wish::OpenToVisitors:
        return { tr("Links in “%1” open these files. Visitors of the kiosk aren't asked: unless you allow it now, clicks on these links do nothing. Allow it only if you "
                    "know where this presentation comes from.\n\n%2").arg(asker, target),
            { tr("Allow"), tr("Don't Allow") } };
    case Wish::TakeFonts:
        return { tr("“%1” takes the fonts of its texts along. Everybody who gets it would get these of your computer, too:\n\n%2").arg(asker, target),
            { tr("Take Along"), tr("Leave Out") } };
    case Wish::HandOnFile:
        return { tr("“%1” shows or plays these files of your computer. If you take them along, everybody who gets what you make of it gets them, too.\n\n%2").arg(asker, target),
            { tr("Take Along"), tr("Leave Out") } };
    case Wish::SaveFile: // players find addresses anywhere in a film, and nobody knows all that they look for
        return { tr("This came with “%1”. Once it is saved, it opens like your own files, and may make other programs run macros or call servers. Save it only if you "
                    "know where this presentation comes from.").arg(asker),
            { tr("Save"), tr("Don't Save") }, tr("Don't ask again for files in this presentation") };
    case Wish::OwnLink:
    case Wish::ShowFile:
    case Wish::ShowSlide:
    case Wish::OwnPages:
    case Wish::PrintSheets:
    case Wish::OwnMacro:
    case Wish::ReadInside:
    case Wish::MovedLink: break;
    }
    return {};
}

/// What people have decided about macros for all files; AskAboutMacros for all other wishes.
static int levelFor(Wish wish)
{
    return isAboutMacros(wish) ? macroSecurityLevel() : int(AskAboutMacros);
}

/// People embedded it from among their own files.
static bool isOwnObject(const QString &file)
{
    return KAxVynServer::isServedFile(file) && !Gate::answersAbout(Wish::OwnPages, Asker::ofFile(file)).isEmpty();
}

bool Gate::wasAllowed(const Asker &asker, Wish wish, const QString &target)
{
    return answersOf(whoAnswers(asker, wish)).contains(nameOf(asker, wish, subjectOf(asker, wish, target)));
}

std::optional<bool> Gate::decided(const Asker &asker, Wish wish, const QString &target)
{
    const int level = levelFor(wish);
    const QString file = wish == Wish::OpenFile ? QUrl(target).toLocalFile() : QString();
    if (asker.isPeople() || (!file.isEmpty() && !wouldCallHost(file, asker.folder()) && zrt::zsafe::KProcess::checkLocalFileSafe(file)))
        return true;
    if (const drawing::LinkFolder *places = wish == Wish::SaveFile ? asker.places() : nullptr; places && places->holdsOwnFiles())
        return true;
    if (isAboutMacros(wish) && !mayMacrosRun())
        return false;
    // Also what people wrote into a file that will lose it: they try it first.
    const Answers answers = answersOf(whoAnswers(asker, wish));
    const bool isForAll = wish == Wish::OpenDocuments && answers.contains(nameOf(asker, wish, {})); // earlier versions kept it so
    // Objects that people linked show these anyway, as long as nobody else writes the presentation.
    const auto isKnownFor = [&](Wish other) { return wish == Wish::OpenDocuments && answers.contains(nameOf(asker, other, subjectOf(asker, wish, target))); };
    const bool isOwn = isKnownFor(Wish::OwnLink) || isKnownFor(Wish::ReadFile) || (wish == Wish::OpenDocuments && isOwnObject(QUrl(target).toLocalFile()));
    if (isForAll || isOwn || answers.contains(nameOf(asker, wish, subjectOf(asker, wish, target))))
        return true;
    if ((wish == Wish::RunMacros && !asker.m_mayHaveMacros) || s_refused.value(asker.m_life).contains(nameOf(asker, wish, subjectOf(asker, wish, target))))
        return false;
    return level == RunAllMacros ? std::make_optional(true) : std::nullopt;
}

/// As people see it.
static QString shown(const Asker &asker, Wish wish, const QString &target)
{
    return readableName(wish == Wish::OpenFile ? asker.realFile(QUrl(target).toLocalFile()) : subjectOf(asker, wish, target), 10 * NameLine);
}

/// To which it leads now, in folders of these. What comes later may be a stranger's.
static QStringList documentsBeside(const QStringList &agreed, const Asker &asker)
{
    const auto folderOf = [](const QString &address) { return QFileInfo(QUrl(address).toLocalFile()).path(); };
    QSet<QString> folders;
    for (const QString &address : agreed)
        folders.insert(folderOf(address));
    QStringList documents;
    KVPresentations *open = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; KVPresentation *presentation = open->presentationAt(i); ++i) {
        if (Asker::of(presentation) != asker)
            continue;
        eachAddress(presentation, [&](const QString &address) {
            const QUrl target = Gate::targetOf(asker, address);
            const QString whole = target.toString(QUrl::FullyEncoded);
            if (target.isLocalFile() && folders.contains(folderOf(whole)) && !Gate::isOfGuest(asker, address))
                documents.append(whole);
            return address;
        });
    }
    return documents;
}

Pass Gate::ask(const Asker &asker, Wish wish, const QString &wanted, QWidget *parent)
{
    return ask(asker, wish, QStringList(wanted), parent).first();
}

QVector<Pass> Gate::ask(const Asker &asker, Wish wish, const QStringList &wanted, QWidget *parent)
{
    QVector<Pass> passes;
    QStringList targets = wanted, open;
    for (QString &target : targets) {
        if ((wish == Wish::OpenAddress || wish == Wish::LoadFromNear) && !asker.isPeople()) // a name before the host would pass for it
            target = QUrl(target).toString(QUrl::RemoveUserInfo | QUrl::FullyEncoded);
        const std::optional<bool> known = decided(asker, wish, target);
        passes.append(known.value_or(false) ? Pass(target) : Pass());
        if (passes.last() && wish == Wish::ReadFile)
            mayCallHost(target);
        if (!known)
            open.append(target);
    }
    open.removeDuplicates();
    if (open.isEmpty() || !KVApplication::getInstance()->shellService()) // a script runs, and nobody is there
        return passes;
    // What people have themselves comes first, whatever a stranger names before it.
    std::stable_partition(open.begin(), open.end(), [&asker, wish, home = QDir::home().canonicalPath() + QLatin1Char('/')](const QString &target) {
        return subjectOf(asker, wish, target).startsWith(home);
    });
    constexpr int MostAtOnce = 200; // nobody reads more
    for (int first = 0; first < open.size(); first += MostAtOnce) {
        const QStringList now = open.mid(first, MostAtOnce);
        QStringList names, subjects, agreed;
        for (const QString &target : now) {
            names.append(shown(asker, wish, target));
            subjects.append(subjectOf(asker, wish, target));
        }
        const Question question = questionOf(wish, readableName(QDir::toNativeSeparators(asker.m_path), 2 * NameLine), readableName(asker.m_part, 2 * NameLine), names, asker.m_kind == Asker::AddIn);
        bool isTicked = false;
        const Stamp asked = stampOf(asker.m_path);
        const uint32_t flags = BoxYesNo | BoxWarning | BoxSecondDefault | BoxOfStranger | (wish == Wish::OpenToVisitors ? uint32_t(BoxMayBeAlone) : 0);
        if (zTickBox(parent, question.text, flags, question.buttons, question.tick, &isTicked) != AnswerYes) {
            const bool isClick = wish == Wish::OpenDocuments || wish == Wish::OpenAddress; // whoever clicks again wants to be asked again
            for (const QString &target : isTicked && !isClick ? now : QStringList())
                s_refused[asker.m_life].insert(nameOf(asker, wish, subjectOf(asker, wish, target)));
            break;
        }
        for (int i = 0; i < now.size(); ++i) {
            if (subjectOf(asker, wish, now[i]) == subjects[i]) // others may have led its name to another file meanwhile
                agreed.append(now[i]);
        }
        for (int i = 0; i < targets.size(); ++i) {
            if (agreed.contains(targets[i]))
                passes[i] = Pass(targets[i]);
        }
        Asker answered = asker;
        answered.m_hasFile = asker.m_hasFile && stampOf(asker.m_path) == asked; // others may have put another one there meanwhile
        if (wish == Wish::OpenToVisitors)
            allow(answered, Wish::OpenDocuments, agreed);
        else if (isTicked || wish == Wish::RunMacros || wish == Wish::ReadFile || wish == Wish::HandOnFile)
            allow(answered, wish, wish == Wish::OpenDocuments ? agreed + documentsBeside(agreed, asker) : agreed);
    }
    return passes;
}

bool Gate::mayReach(const Asker &asker, const QString &file, QWidget *parent)
{
    return !wouldCallHost(file, asker.folder()) || ask(asker, Wish::OpenFile, QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded), parent);
}

// ---- Opening

/// The desktop opens scripts as texts. Disks of other systems call every file a program, so a look into it decides.
static bool isProgram(const QString &path)
{
    QFile file(path);
    const QByteArray start = QFileInfo(path).isExecutable() && file.open(QIODevice::ReadOnly) ? file.read(4) : QByteArray();
    // One that is called "Agenda.pdf" opens in the program for these, as on the desktop.
    const QList<QMimeType> named = QMimeDatabase().mimeTypesForFileName(path);
    const bool isNamed = std::all_of(named.begin(), named.end(), [](const QMimeType &type) { return type.inherits(QStringLiteral("application/x-executable")); });
    return isNamed && (start.startsWith("#!") || start == "\177ELF");
}

static bool openOutside(const Pass &pass, bool mayRun)
{
    const QUrl target(pass.target());
    const QString file = target.toLocalFile();
    if (mayRun && isProgram(file))
        return zrt::zsafe::KProcess::StartDetach(file, {}, QFileInfo(file).path());
    if (!file.isEmpty())
        return openInItsProgram(file);
    const PlainEnvironment plain;
    return QDesktopServices::openUrl(target);
}

Gate::Result Gate::open(const Asker &asker, const QString &address, QWidget *parent, Click click)
{
    const QUrl target = targetOf(asker, address);
    if (target.isEmpty())
        return Failed;
    const Wish wish = wishTo(asker, target, click);
    const QString wanted = target.toString(QUrl::FullyEncoded);
    // What needs no question is only shown: in a shared folder, others may put a program there at any moment.
    const bool mayRun = asker.isPeople() || (wish == Wish::OpenFile && !isAllowed(asker, wish, wanted));
    const Pass pass = ask(asker, wish, wanted, parent);
    return !pass ? Refused : openOutside(pass, mayRun) ? Opened : Failed;
}

bool Gate::openOwn(const QUrl &target) { return openOutside(Pass(target.toString(QUrl::FullyEncoded)), false); }
