#include "vyn/application/gate/gate.h"

#include "core/app/dialog/message_box.h"
#include "core/layer/document.h"
#include "core/layer/shell_service.h"
#include "core/runtime/settings_store.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>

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
    // What it was made from counts while it has no file.
    for (; presentation && presentation->coreDocument(); presentation = KAxVynServer::containerOf(presentation)) {
        const QString from = presentation->hasFile() ? presentation->fullPath() : presentation->saving().origin;
        asker.m_mayHaveMacros = asker.m_mayHaveMacros && (from.isEmpty() || runsMacros(from));
        asker.m_path = presentation->fullPath();
        asker.m_life = presentation->coreDocument()->identity();
        asker.m_isAsOpened = presentation->hasFile() && !presentation->fileLock().isChangedByOthers(asker.m_path);
    }
    return asker;
}

Asker Asker::ofAddIn(const QString &path)
{
    Asker asker;
    asker.m_kind = AddIn;
    asker.m_path = path;
    asker.m_isAsOpened = true;
    return asker;
}

static QVector<Asker> s_running;

RunningMacros::RunningMacros(const Asker &owner) { s_running.append(owner); }
RunningMacros::~RunningMacros() { s_running.removeLast(); }
Asker RunningMacros::owner() { return s_running.isEmpty() ? Asker::people() : s_running.last(); }

// ---- What was allowed

static const QString kGroup = QStringLiteral("6.0/vyn/Allowed"), kFile = QStringLiteral("File"), kContents = QStringLiteral("Contents");

static QString digest(const QByteArray &bytes)
{
    return QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex());
}

/// Read again only when something has happened to the file: nobody can set the time of that.
static QString digestOfFile(const QString &path)
{
    struct Known {
        QDateTime changed;
        qint64 size;
        QString digest;
    };
    static QHash<QString, Known> all;
    const QFileInfo info(path);
    Known &known = all[path];
    if (known.digest.isEmpty() || known.changed != info.metadataChangeTime() || known.size != info.size()) {
        QFile file(path);
        QCryptographicHash hash(QCryptographicHash::Sha256);
        known = { info.metadataChangeTime(), info.size(), {} };
        if (file.open(QFile::ReadOnly) && hash.addData(&file))
            known.digest = QString::fromLatin1(hash.result().toHex());
    }
    return known.digest;
}

static QString groupOf(const QString &path) { return kGroup + QLatin1Char('/') + digest(path.toUtf8()); }

/// The name of an answer: its wish, and what that was about.
static QString nameOf(Wish wish, const QString &target) { return QStringLiteral("%1-%2").arg(int(wish)).arg(digest(target.toUtf8())); }

/// Of presentations that have no file to keep them with, by their life.
static QHash<QString, Gate::Answers> s_unkept;

Gate::Answers Gate::answersOf(const Asker &asker)
{
    if (!asker.hasFile())
        return s_unkept.value(asker.m_life);
    KSettingsStore &store = KSettingsStore::user();
    const QString group = groupOf(asker.m_path);
    Answers answers;
    for (const QString &name : store.valueNames(group)) {
        if (name != kFile && name != kContents)
            answers.insert(name, store.value(group, name).toString());
    }
    // Most files were never allowed anything, and needn't be read.
    return answers.isEmpty() || store.value(group, kContents).toString() != digestOfFile(asker.m_path) ? Answers() : answers;
}

void Gate::keep(const Asker &asker, const Answers &answers)
{
    if (!asker.hasFile()) {
        s_unkept[asker.m_life] = answers;
        return;
    }
    s_unkept.remove(asker.m_life);
    KSettingsStore &store = KSettingsStore::user();
    const QString group = groupOf(asker.m_path);
    store.removeGroup(group);
    if (answers.isEmpty())
        return;
    store.setValue(group, kFile, asker.m_path);
    store.setValue(group, kContents, digestOfFile(asker.m_path));
    for (auto answer = answers.begin(); answer != answers.end(); ++answer)
        store.setValue(group, answer.key(), answer.value());
}

void Gate::allow(const Asker &asker, Wish wish, const QString &target)
{
    if (asker.isPeople())
        return;
    Answers answers = answersOf(asker);
    answers.insert(nameOf(wish, target), wish == Wish::RunMacros ? QString() : target);
    keep(asker, answers);
}

// ---- The question

/// What people have decided about macros, for all files.
enum class Decided { No, Yes, Ask };
static Decided decidedFor(Wish wish)
{
    const int level = wish == Wish::RunMacros || wish == Wish::RunMacroOfOthers ? macroSecurityLevel() : AskAboutMacros;
    return level == AskAboutMacros ? Decided::Ask : level == RunAllMacros ? Decided::Yes : Decided::No;
}

Pass Gate::ask(const Asker &asker, Wish wish, const QString &target, QWidget *parent)
{
    if (asker.isPeople())
        return Pass(target);
    const Decided decided = decidedFor(wish);
    if (decided == Decided::No)
        return {};
    // Also what people wrote into a file that will lose it: they try it first.
    if (answersOf(asker).contains(nameOf(wish, target)))
        return Pass(target);
    if (wish == Wish::RunMacros && !asker.m_mayHaveMacros)
        return {};
    if (decided == Decided::Yes)
        return Pass(target);
    if (!KVApplication::getInstance()->shellService())
        return {};
    const QString name = QDir::toNativeSeparators(asker.m_path);
    const QString question = wish == Wish::RunMacros
        ? tr("“%1” wants to run macros. Macros can do whatever you can: change, read and overwrite files. "
             "Run them only if you trust where this file comes from.\n\nRun macros of “%1”?").arg(name)
        : tr("“%1” wants to run “%2”, a macro that it doesn't bring along. Run it only if you know what it does.").arg(name, target);
    if (zMessageBox(parent, question, {}, BoxYesNo | BoxQuestion | BoxSecondDefault) != AnswerYes)
        return {};
    if (wish == Wish::RunMacros)
        allow(asker, wish, target);
    return Pass(target);
}
