#pragma once
// Whatever a presentation or add-in wants outside of itself is asked for here. People see who wants what, and what they allow holds for
// this file at this place only: neither for a copy elsewhere nor for another one that is put there.
#include "core/base/read_contents.h"
#include "core/runtime/pass.h"

#include <QMap>
#include <QUrl>
#include <QVector>

#include <optional>

class QWidget;
class KVPresentation;
struct IKDocument;
namespace drawing {
class LinkFolder;
struct KnownLinks;
}

/// Who wants something.
class Asker {
public:
    /// Who sits here, with all that they wrote themselves: nobody asks them about their own wishes.
    static Asker people();
    /// An embedded presentation asks as the one that holds it.
    static Asker of(IKDocument *document);
    static Asker ofAddIn(const QString &path);
    /// That isn't open. contents: what was read of it, where others may put another one in its place.
    static Asker ofFile(const QString &path, const ReadContents::Digest &contents = {});
    /// The same, with macros of one page: like those of an embedded presentation, they may have come with it from elsewhere.
    Asker withPage(const QString &page) const;
    /// As it reads files. An embedded presentation may have come from elsewhere, and guess what the one that holds it may read: so it has
    /// answers of its own, which go with what it holds wherever that is copied.
    Asker alone() const { return m_inside.isEmpty() ? *this : ofFile(m_inside); }

    /// From which its links count.
    QString folder() const;
    /// The file behind links: a packed folder may bring some to people's own, under the names of its parts.
    QString realFile(const QString &path) const;
    bool isPeople() const { return m_kind == People; }
    /// The file of an embedded presentation; empty for others.
    QString inside() const { return m_inside; }
    bool operator==(const Asker &other) const { return m_kind == other.m_kind && m_path == other.m_path && m_life == other.m_life; }
    bool operator!=(const Asker &other) const { return !(*this == other); }
    /// Neither one that lies in it nor one that holds it.
    bool isItself(const Asker &other) const { return *this == other && m_self == other.m_self; }

private:
    friend class Gate;
    enum Kind { People, Presentation, AddIn };
    Asker() = default;
    /// What its links mean; null where it isn't open.
    drawing::LinkFolder *places() const;
    /// Where its answers are kept: what people allow a presentation holds for no add-in that is made of it.
    QString group() const;

    Kind m_kind = People;
    QString m_path; ///< or the name of a presentation that has no file
    QString m_part; ///< the page or embedded presentation, for the question
    QString m_inside; ///< the file of an embedded one
    ReadContents::Digest m_contents;
    QString m_life, m_self; ///< of the open presentation, and of the one in it that asks
    bool m_hasFile = false; ///< still the one that was opened: what is allowed is kept with it
    bool m_mayHaveMacros = true; ///< by its kind of file
};

/// Settings hold the numbers.
enum class Wish {
    OpenAddress, ///< of the web, also for a page that is shown here, or a mail to somebody
    OpenFile, ///< target: its address; pictures and plain texts need no question
    ReadFile, ///< and take in what it holds
    RunMacros, ///< target: their text
    RunMacroOfOthers, ///< target: its name with that of its file
    LoadFromNear, ///< pictures, sounds, films and pages of this machine and its network
    OpenDocuments, ///< and films and sounds, in another program; in shows also what may be private; target: its address
    RunMacroForGuest, ///< a macro, for something on its pages that came from another presentation, or that may have guessed the name of its own macro;
                      ///< target: as for RunMacroOfOthers, or that name alone
    OwnLink, ///< to a document that people chose themselves: it opens unasked, and packages take it along. Never asked for
    TakeFonts, ///< of this computer, into the file; targets: their names. Allowed for all of them: no target
    MovedLink, ///< no wish at all: what links of the file mean since that lay elsewhere. It allows nothing, so it holds whoever saves the file
    LoadFromWeb, ///< pictures, sounds and films; targets: their servers
    ShowFile, ///< and neither keep nor pass on what it holds: it showed that unasked when it lay elsewhere. Never asked for
    HandOnFile, ///< that it shows or plays, to presentations that take over its pages and to files that are made of it for others
    RunAtEachStart, ///< an add-in, with all presentations; target: its file. Asked each time
    ShowSlide, ///< of its own, in objects that people linked themselves; target: the slide's number. Never asked for
    SaveFile, ///< that lies in it, such as a film, among people's own, where it opens unasked; no target
    OwnPages, ///< embedded by people from where they keep their own, so that it opens unasked and its links ask like those, or written by this program
              ///< where files of others arrive: links that aren't known as theirs are people's own. No target; never asked for
    PrintSheets, ///< into files for others, such as notes pages; target: their IPrintOption::OutputType, or InPureBlack. Never asked for
    OpenToVisitors, ///< documents, as OpenDocuments: who allows it allows that
    OwnMacro, ///< that people wrote into a presentation, whose buttons may have guessed its name; targets: the names. It allows nothing; never asked for
    ReadInside, ///< embedded files, what people allowed them there: whoever gets it back may send them again in another one. Target: the key of these
                ///< answers, which no file tells. Never asked for
};

/// On paper, letters are seen then that hide on their ground.
inline const QString InPureBlack = QStringLiteral("black");

/// Something that people allowed a file, once and for all.
struct Allowed {
    QString file; ///< its path, or the name of a presentation that has none
    Wish wish;
    QString target; ///< empty for its own macros
    bool operator==(const Allowed &other) const { return file == other.file && wish == other.wish && target == other.target; }
};

class Gate {
public:
    /// Refused where nobody can answer.
    static Pass ask(const Asker &asker, Wish wish, const QString &target, QWidget *parent = nullptr);
    /// The same for many, with one question that names them all. Answers a pass for each.
    static QVector<Pass> ask(const Asker &asker, Wish wish, const QStringList &targets, QWidget *parent = nullptr);
    /// What opens here needs no question, unless its host would have to be called first.
    static bool mayReach(const Asker &asker, const QString &file, QWidget *parent = nullptr);
    enum class Click {
        AtWork,
        InShow,
        OfGuest, ///< in a show, on what may have come from elsewhere: others guess what people have
    };
    /// On that link of its, in a show. Only what a link says itself can have come along with its presentation, not what bears the same name.
    static Click clickOn(const Asker &asker, const QString &address);
    /// A presentation in a show: before an audience, what didn't come along with the asker may be private.
    static bool mayShow(const Asker &asker, const QString &file, QWidget *parent = nullptr, Click click = Click::InShow);
    /// Before its show begins at a kiosk, where visitors aren't asked: for all documents that its links open.
    static void askForVisitors(KVPresentation *presentation);
    /// Where a link of its leads: see outsideTarget.
    static QUrl targetOf(const Asker &asker, const QString &address);
    /// Whether that link may have come in with something of others, such as an embedded presentation.
    static bool isOfGuest(const Asker &asker, const QString &address);
    enum Result { Opened, Refused, Failed };
    /// Any link: in the program that the desktop has for it.
    static Result open(const Asker &asker, const QString &address, QWidget *parent = nullptr, Click click = Click::AtWork);
    /// What the program itself names: a folder, what people have just exported. False when nothing opens it.
    static bool openOwn(const QUrl &target);
    /// Without a question: people did it themselves.
    static void allow(const Asker &asker, Wish wish, const QString &target) { allow(asker, wish, QStringList(target)); }
    static void allow(const Asker &asker, Wish wish, const QStringList &targets);

    /// The same for a link that they make, as an OwnLink.
    static void allowLink(const Asker &asker, const QString &address);
    /// The same for those of these addresses that people made in the other one, whose pages they copy.
    static void allowLinksOf(const Asker &other, const QStringList &addresses, const Asker &asker);

    /// People embed this: there, and in no other presentation, it goes on showing what it may read now.
    static void allowEmbedded(const Asker &holder, const QString &name, const QByteArray &contents, const QStringList &files);
    /// The same with a file of this computer.
    static void allowEmbedded(const Asker &holder, const QString &path, const QByteArray &contents);
    /// They copy what is embedded to another presentation.
    static void allowEmbeddedOf(const Asker &other, const QString &name, const QByteArray &contents, const Asker &holder);
    /// A copy of what is embedded lies there for a moment, and may read the same.
    static void lendEmbedded(const QString &path, const Asker &holder);
    /// People wrote into what is embedded: their own stays that.
    static void objectChanged(const QString &name, const QByteArray &before, const QByteArray &now);

    /// No question would come.
    static bool isAllowed(const Asker &asker, Wish wish, const QString &target) { return decided(asker, wish, target).value_or(false); }

    /// The same where people said so, whatever the level for all files says now.
    static bool wasAllowed(const Asker &asker, Wish wish, const QString &target);

    /// Those that it may take in.
    static QStringList filesToRead(const Asker &asker) { return answersAbout(Wish::ReadFile, asker).values(); }

    /// What links of whatever lies there meant when it was saved here, without a look at it. On any thread.
    static QHash<QString, QString> movedLinksAt(const QString &path);
    /// The same, with what its links mean.
    static drawing::KnownLinks linksOf(const Asker &asker);

    /// Of all files.
    static QVector<Allowed> allowed();
    static void takeBack(const Allowed &one);
    /// As Allowed names it.
    static QString placeOf(const QString &path);

    /// What people allowed goes along when we save: taken before the new file is in its place, kept afterwards.
    using Answers = QMap<QString, QString>;
    static Answers answersOf(const Asker &asker);
    static Answers answersAbout(Wish wish, const Asker &asker);
    static Answers answersOfCopy(const Asker &asker); ///< about files that people linked, and macros of their own
    /// Another version of a document is open: it may the same. The file keeps its answers until that is saved.
    static void inherit(const Asker &version, const Asker &document);
    /// Of the file that is written there.
    static void noteLinks(const QString &path, const drawing::KnownLinks &links, Answers *answers);
    static void keep(const Asker &asker, const Answers &answers) { keep(asker, answers, asker.m_path); }
    /// Written: names the file that they are about, whatever lies in its place by now.
    static void keep(const Asker &asker, const Answers &answers, const QString &written, const ReadContents::Digest &contents = {});

    /// What a presentation was read from, or written to: its answers hold for that alone, whatever lies there when it asks. Not valid: only its
    /// owner writes there, and the file can be read when somebody asks.
    static void opened(IKDocument *document, const ReadContents::Digest &contents);
    /// That file was allowed something, on any thread: whoever opens it has to know what it holds.
    static bool hasAnswers(const QString &path);

private:
    /// Nothing when people have to be asked.
    static std::optional<bool> decided(const Asker &asker, Wish wish, const QString &target);
    static bool mayBePrivate(const Asker &asker, const QString &file, Click click);
    static bool showsUnasked(const Asker &asker, const QString &file, Click click);
    static Wish wishTo(const Asker &asker, const QUrl &target, Click click);
};

/// While it lives, macros of this owner run: what they ask for is the owner's wish.
class RunningMacros {
public:
    explicit RunningMacros(const Asker &owner);
    ~RunningMacros();
    RunningMacros(const RunningMacros &) = delete;
    /// The innermost; people where none run.
    static Asker owner();
};
